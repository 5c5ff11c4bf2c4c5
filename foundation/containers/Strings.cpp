/*
 * Builds string lists on a few operations that a concrete list provides, such as count, get,
 * insert and delete. The UTF-8 forms convert and call their W forms. Changes of many strings run
 * inside a TUpdateScope, and a counter passes only the outermost begin and end on to the list.
 * Loading turns bytes into UTF-16 and ends in SetTextW; saving goes through GetText. TStringList
 * replaces several general versions with direct access to items_, and while sorted_ is set it
 * relies on the order for binary search.
 */
#include "foundation/containers/Strings.h"

#include "foundation/core/Published.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

// Keeps controls from repainting while a list changes, also when an exception leaves.
class TUpdateScope {
 public:
  explicit TUpdateScope(TStrings& strings) : strings_(strings) { strings_.BeginUpdate(); }
  ~TUpdateScope() { strings_.EndUpdate(); }
  TUpdateScope(const TUpdateScope&) = delete;

 private:
  TStrings& strings_;
};

// The cheap exact test comes first and settles the matter when case counts.
bool SameText(std::u16string_view a, std::u16string_view b, bool caseSensitive) {
  return a == b || (!caseSensitive && CompareTextW(a, b) == 0);
}

}  // namespace

// --- TStrings

int TStrings::AddW(std::u16string_view text) {
  const int index = GetCount();
  InsertW(index, text);
  return index;
}

void TStrings::PutW(int index, std::u16string_view text) {
  if (GetW(index) == text) return;
  // Delete loses the object, so it is fetched first and put back with the new text.
  const intptr_t object = GetObject(index);
  Delete(index);
  InsertObjectW(index, text, object);
}

void TStrings::Exchange(int i, int j) {
  const TUpdateScope update(*this);
  const std::u16string text = GetW(i);
  const intptr_t object = GetObject(i);
  PutW(i, GetW(j));
  PutObject(i, GetObject(j));
  PutW(j, text);
  PutObject(j, object);
}

int TStrings::IndexOfW(std::u16string_view text) const {
  const TSortLocaleScope sortLocale(static_cast<LCID>(Locale));
  const int count = GetCount();
  for (int i = 0; i < count; ++i)
    if (SameText(GetW(i), text, CaseSensitive)) return i;
  return -1;
}

int TStrings::IndexOfPrefixW(std::u16string_view beginning) const {
  const TSortLocaleScope sortLocale(static_cast<LCID>(Locale));
  const int count = GetCount();
  for (int i = 0; i < count; ++i) {
    const std::u16string text = GetW(i);
    if (text.size() >= beginning.size() &&
        SameText(std::u16string_view(text).substr(0, beginning.size()), beginning, CaseSensitive))
      return i;
  }
  return -1;
}

int TStrings::IndexOfObject(intptr_t object) const {
  const int count = GetCount();
  for (int i = 0; i < count; ++i)
    if (GetObject(i) == object) return i;
  return -1;
}

void TStrings::Assign(const TPersistent* source) {
  const auto* const strings = dynamic_cast<const TStrings*>(source);
  if (!strings) return TPersistent::Assign(source);
  // Clear would empty the source too.
  if (strings == this) return;
  const TUpdateScope update(*this);
  Clear();
  AddStrings(*strings);
}

bool TStrings::ReadExtraProperty(std::string_view name, const TFormValue& value) {
  if (!name.empty() && name != "Strings") return false;
  const TUpdateScope update(*this);
  Clear();
  for (const TFormValue& item : value.AsList()) Add(item.AsText());
  return true;
}

std::string TStrings::Get(int index) const { return WideToUtf8(GetW(index)); }
void TStrings::Put(int index, std::string_view text) { PutW(index, Utf8ToWide(text)); }
int TStrings::Add(std::string_view text) { return AddW(Utf8ToWide(text)); }
void TStrings::Insert(int index, std::string_view text) { InsertW(index, Utf8ToWide(text)); }
int TStrings::IndexOf(std::string_view text) const { return IndexOfW(Utf8ToWide(text)); }

int TStrings::AddObject(std::string_view text, intptr_t object) { return AddObjectW(Utf8ToWide(text), object); }

int TStrings::AddObjectW(std::u16string_view text, intptr_t object) {
  // A sorted list chooses the place itself, so the object must go to the index that AddW returns.
  const int index = AddW(text);
  PutObject(index, object);
  return index;
}

void TStrings::InsertObject(int index, std::string_view text, intptr_t object) {
  InsertObjectW(index, Utf8ToWide(text), object);
}

void TStrings::InsertObjectW(int index, std::u16string_view text, intptr_t object) {
  InsertW(index, text);
  PutObject(index, object);
}

void TStrings::Move(int from, int to) {
  if (from == to) return;
  const std::u16string text = GetW(from);
  const intptr_t object = GetObject(from);
  Delete(from);
  // The target counts places as they were before the removal: with A B C D, Move(0, 2) deletes A
  // and inserts it at 1, giving B A C D.
  InsertObjectW(from < to ? to - 1 : to, text, object);
}

void TStrings::AddStrings(const TStrings& source) {
  const TUpdateScope update(*this);
  const int count = source.GetCount();
  for (int i = 0; i < count; ++i) AddObjectW(source.GetW(i), source.GetObject(i));
}

void TStrings::AssignIfChanged(const TStrings& source) {
  // Only the joined texts are compared; lists that differ just in their objects count as equal.
  if (GetTextW() != source.GetTextW()) Assign(&source);
}

std::string TStrings::GetText() const { return WideToUtf8(GetTextW()); }

std::u16string TStrings::GetTextW() const {
  std::u16string text;
  const int count = GetCount();
  for (int i = 0; i < count; ++i) {
    if (i > 0) text += u"\r\n";
    text += GetW(i);
  }
  return text;
}

void TStrings::SetText(std::string_view text) { SetTextW(Utf8ToWide(text)); }

void TStrings::SetTextW(std::u16string_view text) {
  const TUpdateScope update(*this);
  Clear();
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
    AddW(text.substr(0, end));
    // The character at end is CR or LF, so the sum 13 + 10 is reached only if the other one
    // follows. CR LF and LF CR thus make one break, CR CR two: a CR LF LF b gives "a", "" and "b".
    const bool pair = end + 1 < text.size() && text[end] + text[end + 1] == u'\r' + u'\n';
    text.remove_prefix(std::min(end + (pair ? 2 : 1), text.size()));
  }
}

std::string TStrings::GetSingleLineText() const { return LineBreaksToPipes(GetText()); }
std::u16string TStrings::GetSingleLineTextW() const { return LineBreaksToPipesW(GetTextW()); }

void TStrings::LoadFromFile(std::u16string_view fileName) { LoadFromBytes(LoadFileBytes(fileName)); }

void TStrings::LoadFromStream(TStream& stream) {
  std::string bytes(static_cast<size_t>(std::max<int64_t>(stream.GetSize() - stream.GetPosition(), 0)), '\0');
  // Cuts off what Read did not fill; a negative result counts as nothing read.
  bytes.resize(
      static_cast<size_t>(std::max<int64_t>(stream.Read(bytes.data(), static_cast<int64_t>(bytes.size())), 0)));
  LoadFromBytes(bytes);
}

void TStrings::LoadFromBytes(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) return SetText(bytes.substr(3));
  // Other programs write UTF-8 without the mark. Text of a code page is never UTF-8 by chance.
  const std::u16string text = Utf8ToWide(bytes);
  // Bytes that come back unchanged from UTF-16 are taken as UTF-8, which includes plain ASCII;
  // otherwise the code page decides.
  if (WideToUtf8(text) == bytes) return SetTextW(text);
  SetTextW(CodePageToWide(bytes, Locale ? LocaleAnsiCodePage(static_cast<LCID>(Locale)) : UserAnsiCodePage));
}

void TStrings::LoadFromResource(std::string_view name) { SetText(FindResource("txt", name)); }

void TStrings::SaveToFile(std::u16string_view fileName) const { SaveFileBytes(fileName, AddUtf8Bom(GetText())); }

void TStrings::SaveToStream(TStream& stream) const {
  const std::string bytes = AddUtf8Bom(GetText());
  stream.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
}

// --- TStringList

TStringList& TStringList::operator=(const TStringList& other) {
  // The count of open updates is left out: it belongs to the runs of changes on this list alone.
  CaseSensitive = other.CaseSensitive;
  Ordinal = other.Ordinal;
  Locale = other.Locale;
  items_ = other.items_;
  sorted_ = other.sorted_;
  return *this;
}

void TStringList::SetSorted(bool sorted) {
  // This comes before the flag is set, since Sort does nothing in a list marked as sorted.
  if (sorted && !sorted_) Sort();
  sorted_ = sorted;
}

void TStringList::Sort() {
  if (sorted_) return;
  const TSortLocaleScope sortLocale(static_cast<LCID>(Locale));
  std::stable_sort(items_.begin(), items_.end(), [this](const TItem& a, const TItem& b) {
    return Ordinal ? a.Text < b.Text : CompareStrLocaleW(a.Text, b.Text) < 0;
  });
}

bool TStringList::Find(std::string_view text, int& index) const { return FindW(Utf8ToWide(text), index); }

// Gives the first place whose string does not come before text: in a list of a and c, the search
// for b sets index to 1 and returns false. The items must already stand in the order that compare
// follows, or the halving goes astray.
bool TStringList::FindW(std::u16string_view text, int& index) const {
  const TSortLocaleScope sortLocale(static_cast<LCID>(Locale));
  const auto compare = [this](std::u16string_view a, std::u16string_view b) {
    return Ordinal ? a.compare(b) : CaseSensitive ? CompareStrLocaleW(a, b) : CompareTextW(a, b);
  };
  const auto place =
      std::lower_bound(items_.begin(), items_.end(), text,
                       [&](const TItem& item, std::u16string_view sought) { return compare(item.Text, sought) < 0; });
  index = static_cast<int>(place - items_.begin());
  return place != items_.end() && compare(place->Text, text) == 0;
}

void TStringList::SetCount(int count) { items_.resize(static_cast<size_t>(count)); }

void TStringList::Remove(std::string_view text) { RemoveW(Utf8ToWide(text)); }

void TStringList::RemoveW(std::u16string_view text) {
  if (const int index = IndexOfW(text); index >= 0) Delete(index);
}

// A part that begins with code 16 takes 16 - 13 = 3 characters from the same part of the line
// before: after "carpet", code 16 and "t" give "cart". The lines must be worked from first to
// last, because previous holds parts already expanded. The codes start above TAB, LF and CR, so
// they cannot be mistaken for separators.
void TStringList::ExpandFrontCoding() {
  std::u16string previous[2];
  for (TItem& item : items_) {
    const size_t tab = item.Text.find(u'\t');
    std::u16string parts[2] = {item.Text.substr(0, tab), tab == item.Text.npos ? u"" : item.Text.substr(tab + 1)};
    for (int i = 0; i < 2; ++i)
      if (&item != &items_[0] && !parts[i].empty() && parts[i][0] >= 14 && parts[i][0] <= 31)
        parts[i] = previous[i].substr(0, parts[i][0] - 13u) + parts[i].substr(1);
    item.Text = parts[0];
    if (tab != item.Text.npos) item.Text += u'\t' + parts[1];
    previous[0] = std::move(parts[0]);
    previous[1] = std::move(parts[1]);
  }
}

// With the entry "house" before it, code 18 followed by "s" becomes "houses", as 18 - 13 = 5.
void TStringList::ExpandFrontCodingInCommaLists() {
  std::u16string previous;
  for (TItem& item : items_) {
    std::u16string line;
    for (std::u16string_view rest = item.Text; !rest.empty();) {
      const size_t comma = std::min(rest.find(u','), rest.size());
      std::u16string entry(rest.substr(0, comma));
      // Asked before the cut, while rest still starts where the line does for the first entry,
      // which gets no comma.
      if (rest.data() != item.Text.data()) line += u',';
      rest.remove_prefix(std::min(comma + 1, rest.size()));
      if (!entry.empty() && entry[0] >= 14 && entry[0] <= 31)
        entry = previous.substr(0, entry[0] - 13u) + entry.substr(1);
      line += entry;
      previous = std::move(entry);
    }
    item.Text = std::move(line);
  }
}

// Sorting brings equal names together, so comparing neighbours is enough, and each name's object
// remembers its index in this list. For a/x, b/y and c/x the result is 0 and 2.
TList<int> TStringList::FindDuplicateFileNames() const {
  TStringList names;
  // Without a slash rfind gives npos, and npos + 1 is 0, so the whole string is the name.
  for (int i = 0; i < Count(); ++i)
    names.AddObjectW(std::u16string_view((*this)[i]).substr((*this)[i].rfind(u'/') + 1), i);
  names.Sort();
  TList<int> duplicates;
  const auto same = [&names](int i, int j) {
    return i >= 0 && j < names.Count() && CompareOrdinalW(names[i], names[j], true) == 0;
  };
  for (int i = 0; i < names.Count(); ++i)
    if (same(i - 1, i) || same(i, i + 1)) duplicates.Add(static_cast<int>(names.GetObject(i)));
  return duplicates;
}

// The string goes exactly where told, also in a sorted list; AddW finds the place that keeps the
// order.
void TStringList::InsertW(int index, std::u16string_view text) {
  items_.insert(items_.begin() + index, {std::u16string(text), 0});
}

void TStringList::Delete(int index) { items_.erase(items_.begin() + index); }

int TStringList::AddW(std::u16string_view text) {
  int index = Count();
  // Only the index matters here, not whether text was found, so duplicates are kept.
  if (sorted_) FindW(text, index);
  InsertW(index, text);
  return index;
}

void TStringList::PutW(int index, std::u16string_view text) { items_[static_cast<size_t>(index)].Text = text; }

void TStringList::Exchange(int i, int j) { std::swap(items_[static_cast<size_t>(i)], items_[static_cast<size_t>(j)]); }

int TStringList::IndexOfW(std::u16string_view text) const {
  if (!sorted_) return TStrings::IndexOfW(text);
  int index;
  return FindW(text, index) ? index : -1;
}

// Searches from the end, so of several equal objects it finds the last, where TStrings finds the
// first.
int TStringList::IndexOfObject(intptr_t object) const {
  int index = Count() - 1;
  while (index >= 0 && GetObject(index) != object) --index;
  return index;
}
