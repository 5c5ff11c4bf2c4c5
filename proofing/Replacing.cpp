#include "proofing/Replacing.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "editing/DocEditing.h"
#include "editing/generated/Index.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/Pattern.h"
#include "proofing/autocorrect/LangOptions.h"

namespace {

constexpr size_t Typed = std::u16string::npos;

// --- Looks

struct TLook {
  size_t To;  // of the found characters, the first that looks otherwise
  TCharFormat Format;
};

std::vector<TLook> ReadLooks(const TDocEditing& doc, const TFragment& range) {
  std::vector<TLook> looks;
  int32_t count = -range.Start.Offset;
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    TCharFormat format = DefaultCharFormat();
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      count += item.Length();
      if (item.Length() == 0 || count <= 0) continue;
      if (looks.empty() || looks.back().Format != format) looks.push_back({0, format});
      looks.back().To = static_cast<size_t>(count);
    }
  }
  return looks;
}

const TCharFormat& LookOf(const std::vector<TLook>& looks, size_t source) {
  return std::ranges::upper_bound(looks, source, {}, &TLook::To)->Format;
}

bool IsRaised(const std::vector<TLook>& looks, size_t source) {
  const TCharFormat& format = LookOf(looks, source);
  return format[cpVertPos] == vpSuperscript || format[cpOffset] > 0;
}

// Whether a word or number could be parted there.
bool LiesWithinWord(std::u16string_view text, size_t at) {
  return at > 0 && at < text.size() && IsCharAlphaNumericW(text[at - 1]) && IsCharAlphaNumericW(text[at]);
}

// How much stays at the beginning and end, in whole words. What comes from another place only looks the same.
std::pair<size_t, size_t> FindWordsThatStay(std::u16string_view found, const TNewText& text) {
  const std::u16string_view wanted = text.Text;
  const auto stays = [&](size_t at, size_t place) {
    const size_t source = text.Sources[at];
    return wanted[at] == found[place] && (source == Typed || source == place);
  };
  const size_t most = std::min(wanted.size(), found.size());
  size_t front = 0, back = 0;
  while (front < most && stays(front, front)) front++;
  while (LiesWithinWord(wanted, front) || LiesWithinWord(found, front)) front--;
  while (back < most - front && stays(wanted.size() - 1 - back, found.size() - 1 - back)) back++;
  while (LiesWithinWord(wanted, wanted.size() - back) || LiesWithinWord(found, found.size() - back)) back--;
  return {front, back};
}

struct TRun {  // a word, a number, or what stands between them
  enum TKind { Letters, Digits, Signs } Kind;
  std::vector<size_t> Chars;
};

void AddToRuns(std::vector<TRun>& runs, char16_t c, size_t at) {
  const TRun::TKind kind = c >= u'0' && c <= u'9' ? TRun::Digits : IsCharAlphaNumericW(c) ? TRun::Letters : TRun::Signs;
  if (runs.empty() || runs.back().Kind != kind) runs.push_back({kind, {}});
  runs.back().Chars.push_back(at);
}

// Finds for what is typed the characters in whose place it comes. Where other kinds of signs follow each other than
// before, it goes on like what stands in front of it, on the line.
void FindModels(std::u16string_view found, const std::vector<TLook>& looks, TNewText& text) {
  if (std::ranges::all_of(text.Sources, [](size_t source) { return source == Typed; })) {
    const auto [front, back] = FindWordsThatStay(found, text);
    for (size_t i = 0; i < front; i++) text.Sources[i] = i;
    for (size_t i = 1; i <= back; i++) text.Sources[text.Text.size() - i] = found.size() - i;
  }
  std::vector<bool> stays(found.size());
  for (const size_t source : text.Sources) {
    if (source < found.size()) stays[source] = true;
  }
  std::vector<TRun> gone, typed;
  for (size_t at = 0; at < found.size(); at++) {
    if (!stays[at]) AddToRuns(gone, found[at], at);
  }
  for (size_t at = 0; at < text.Text.size(); at++) {
    if (text.Sources[at] == Typed) AddToRuns(typed, text.Text[at], at);
  }
  if (std::ranges::equal(gone, typed, {}, &TRun::Kind, &TRun::Kind)) {
    for (size_t run = 0; run < typed.size(); run++) {
      const std::vector<size_t>&models = gone[run].Chars, &chars = typed[run].Chars;
      // In another word, what follows the common beginning has one look: it has other parts.
      const size_t end = std::min(models.size(), chars.size());
      size_t next = 0;
      while (next < end && found[models[next]] == text.Text[chars[next]]) next++;
      const size_t last = models.size() == chars.size() ? end : std::max<size_t>(next, 1);
      for (size_t i = 0; i < chars.size(); i++) text.Sources[chars[i]] = models[std::min({i, last, models.size() - 1})];
    }
  }
  const auto isOnLine = [&](size_t source) { return LookOf(looks, source)[cpVertPos] == vpBaseline; };
  for (size_t at = 0; at < text.Text.size(); at++) {
    if (text.Sources[at] != Typed) continue;
    size_t before = at;
    while (before > 1 && !LiesWithinWord(text.Text, at) && !isOnLine(text.Sources[before - 1])) before--;
    text.Sources[at] = before == 0 ? 0 : text.Sources[before - 1];
  }
}

// A word that ends with raised letters, such as "mᵈ" or "XVIᵉ", gives way to one that does so only if this is another
// ordinal, no longer than the old one, or its plural. "marchand" stands on the line.
void FitRaisedEnds(std::u16string_view found, const std::vector<TLook>& looks, const TAutocorrectLangOptions& language,
                   TNewText& text) {
  const auto wordAt = [](std::u16string_view in, size_t at) {
    size_t end = at;
    while (end < in.size() && IsCharAlphaW(in[end])) end++;
    return in.substr(at, end - at);
  };
  const auto ordinalEnd = [&](std::u16string_view word) {
    const size_t number = std::min(word.find_first_not_of(u"IVXivx"), word.size());
    return language.FindOrdinalSuffix(UpperCaseW(word.substr(0, number)) + std::u16string(word.substr(number)));
  };
  for (size_t at = 0, length = 0; at < text.Text.size(); at += std::max<size_t>(length, 1)) {
    const size_t first = text.Sources[at];
    const std::u16string_view word = wordAt(text.Text, at), old = wordAt(found, first);
    length = word.size();
    if (old.empty() || !IsRaised(looks, first + old.size() - 1) || IsRaised(looks, first)) continue;
    const size_t raised = ordinalEnd(old) > 0 ? ordinalEnd(word) : 0;
    if (raised == 0 && (length <= old.size() || (length == old.size() + 1 && word.starts_with(old)))) continue;
    for (size_t i = 0; i < length; i++) text.Sources[at + i] = i + raised < length ? first : first + old.size() - 1;
  }
}

// --- What needn't change

// Links and the marks of an index go over to the new text; what other fields show would be torn.
bool TearsField(TDocEditing& doc, const TFragment& range) {
  return std::ranges::any_of(doc.CollectFields(range, fkField), [&](const TField* field) {
    return !field->IsField(ftXE) && !field->IsField(ftHyperlink) &&
           (field->Start > range.Start || field->End < range.End);
  });
}

// Where such fields begin or end in what was found, the words that stay at its beginning and end are left alone: "Voir
// la figure 3" becomes "Cf. la figure 3", and the reference in it lives on. Answers how much was left at the end.
int32_t LeaveWordsAlone(TDocEditing& doc, TFragment& range, std::u16string_view& found, TNewText& text) {
  const int par = range.Start.Par;  // most hold no fields, and nothing is looked for in them
  if (par != range.End.Par || !doc.Pars[par]->Has(pfFields) || !TearsField(doc, range)) return 0;
  auto [front, back] = FindWordsThatStay(found, text);
  // A reference whose words are all exchanged goes: elsewhere it would show the old ones again.
  const TFragment rest = MakeParFragment(par, range.Start.Offset + static_cast<int32_t>(front),
                                         range.End.Offset - static_cast<int32_t>(back));
  const auto isReference = [&](const TField* field) {
    return (field->IsField(ftRef) || field->IsField(ftPageRef)) && doc.GetFieldRange(*field) == rest;
  };
  if (size_t& edge = front > 0 ? front : back;
      edge > 0 && std::ranges::any_of(doc.CollectFields(range, fkField), isReference))
    edge--;
  const auto exchanged = [front = front, back = back](const auto& whole) {
    return whole.substr(front, whole.size() - front - back);
  };
  found = exchanged(found);
  text.Text = exchanged(text.Text);
  text.Sources.erase(text.Sources.end() - static_cast<ptrdiff_t>(back), text.Sources.end());
  text.Sources.erase(text.Sources.begin(), text.Sources.begin() + static_cast<ptrdiff_t>(front));
  for (size_t& source : text.Sources) source -= source == Typed ? 0 : std::min(source, front);
  range.Start.Offset += static_cast<int32_t>(front);
  range.End.Offset -= static_cast<int32_t>(back);
  return static_cast<int32_t>(back);
}

// --- Ends of texts

// Behind the last mark of a text, and the one in front of a table, there is no paragraph to go on in.
bool IsLastOfText(TDocEditing& doc, int par) {
  return par >= doc.GetAreaEnd(par) || doc.IsInTable(par) != doc.IsInTable(par + 1);
}

TDocPos Advance(TDocEditing& doc, TDocPos pos, size_t count) {
  pos.Offset += static_cast<int32_t>(count);
  for (; pos.Offset >= doc.GetParLength(pos.Par) && !IsLastOfText(doc, pos.Par); pos.Par++)
    pos.Offset -= doc.GetParLength(pos.Par);
  return pos;
}

void Exchange(TDocEditing& doc, const TFragment& range, std::u16string_view found, TNewText text) {
  doc.Caret = range.Start;
  if (text.Text.empty()) return range.Start < range.End ? doc.DeleteText(range, dfMatch) : void();
  RenameIndexedWords(doc, range, text.Text);
  const bool onePar = range.Start.Par == range.End.Par && text.Text.find(u'\r') == text.Text.npos;
  const bool allTyped = std::ranges::all_of(text.Sources, [](size_t source) { return source == Typed; });
  const bool mixed = range.Start < range.End && doc.GetCommonCharFormat(range).HasUnset();
  if (!mixed || (allTyped && !onePar)) return doc.ReplaceText(range, text.Text, ifMatch);

  const std::vector<TLook> looks = ReadLooks(doc, range);
  FindModels(found, looks, text);
  const int32_t language = doc.GetLanguageAt(range.Start.Par, range.Start.Offset + 1);
  FitRaisedEnds(found, looks, GetAutocorrectManager().GetLangOptions(language), text);
  doc.ReplaceText(range, text.Text, ifMatch);
  const auto lookOf = [&](size_t at) { return std::ranges::upper_bound(looks, text.Sources[at], {}, &TLook::To); };
  TCharFormat given = looks[0].Format;  // to all of it, by now, if it is one paragraph
  given[cpVertPos] = vpBaseline;
  const TDocPos end = doc.Caret;
  TDocPos pos = range.Start;
  for (size_t from = 0, to = 0; from < text.Text.size() && pos < end; from = to) {
    const auto look = lookOf(from);
    while (to < text.Text.size() && lookOf(to) == look && (to == from || text.Text[to - 1] != u'\r')) to++;
    TCharFormat wanted = look->Format;
    for (int prop = 0; onePar && prop < CharPropCount; prop++) {  // a sign that its font lacks has another one
      if (wanted[TCharProp(prop)] == given[TCharProp(prop)]) wanted[TCharProp(prop)] = Unset;
    }
    const int32_t behind = pos.Offset + static_cast<int32_t>(to - from);
    if (!wanted.IsClear()) doc.FormatParText(pos.Par, pos.Offset, behind, wanted);
    pos = text.Text[to - 1] == u'\r' ? TDocPos{pos.Par + 1, 0} : TDocPos{pos.Par, behind};
  }
  doc.Caret = end;
}

}  // namespace

void ReplaceWithLooks(TDocEditing& doc, const TFragment& range, std::u16string_view found, TNewText text) {
  text.Sources.resize(text.Text.size(), Typed);
  TFragment changing = range;
  const int32_t behind = LeaveWordsAlone(doc, changing, found, text);
  Exchange(doc, changing, found, std::move(text));
  doc.Caret.Offset += behind;
}

void ReplaceUpToMark(TDocEditing& doc, TFragment range, std::u16string_view found, TNewText text) {
  const TDocPos mark{range.End.Par, doc.GetParLength(range.End.Par) - 1};
  const bool last = IsLastOfText(doc, mark.Par), endsWithMark = text.Text.ends_with(u'\r');
  const bool keepsMark = last ? !text.Text.empty() : endsWithMark && range.Start.Par == mark.Par;
  if (range.End <= mark || !keepsMark) return ReplaceWithLooks(doc, range, found, std::move(text));
  range.End = mark;
  if (endsWithMark) {
    text.Text.pop_back();
    found.remove_suffix(1);
  }
  ReplaceWithLooks(doc, range, found, std::move(text));
  if (!last) doc.Caret = {doc.Caret.Par + 1, 0};
}

void ReplaceBetween(TDocEditing& doc, const TFragment& range, std::u16string_view found, size_t from,
                    const std::vector<TReplacementPart>& parts,
                    const std::function<void(std::u16string_view)>& typeOn) {
  const bool partlyRaised = range.Start < range.End && doc.GetCommonCharFormat(range)[cpVertPos] == Unset;
  std::vector<TFragment> between;
  TDocPos start = range.Start;
  for (const TReplacementPart& part : parts) {
    const bool last = &part == &parts.back();
    between.push_back({start, last ? range.End : Advance(doc, range.Start, part.From - from)});
    if (!last) start = Advance(doc, range.Start, part.To - from);
  }
  doc.Caret = range.End;
  int parsBehind = 0, charsBehind = 0;  // the end of the text, that of the paragraph
  const auto storyEnd = [&] { return doc.GetStoryEnd(doc.GetStory(range.Start.Par)); };
  for (size_t i = parts.size(); i-- > 0;) {
    TFragment& gap = between[i];
    const size_t pasted = std::min(parts[i].Typed.find(ClipboardPlace), parts[i].Typed.size());
    std::u16string typed = parts[i].Typed.substr(0, pasted);
    const std::u16string_view rest = std::u16string_view(parts[i].Typed).substr(pasted);
    if (gap.Start < gap.End) {
      size_t begin = i == 0 ? 0 : parts[i - 1].To - from;
      const bool raised = doc.Pars[gap.Start.Par]->GetPlainFormat(gap.Start.Offset + 1)[cpVertPos] == vpSuperscript;
      if (raised && i > 0 && gap.Start.Offset > 0 && LiesWithinWord(found, begin) && IsCharAlphaW(found[begin - 1])) {
        typed.insert(0, 1, found[--begin]);  // the end of a word can only be judged with the letter in front of it
        gap.Start.Offset--;
      }
      ReplaceUpToMark(doc, gap, found.substr(begin, parts[i].From - from - begin), {typed, {}});
    } else if (!parts[i].Typed.empty()) {
      if (gap.Start.Offset == doc.GetParLength(gap.Start.Par)) {  // a paragraph of its own
        gap.Start.Offset--;
        typed.insert(0, 1, u'\r');
        if (rest.empty() && typed.ends_with(u'\r')) typed.pop_back();
      }
      TCharFormat format = GetFormatThere(doc, {gap.Start.Par, gap.Start.Offset + (i == 0)});
      if (partlyRaised && !typed.empty() && !IsCharAlphaNumericW(typed[0])) format[cpVertPos] = vpBaseline;
      doc.Caret = gap.Start;
      if (!typed.empty()) doc.InsertText(typed, gap.Start, format, ifMatch);
    }
    typeOn(rest);
    if (i + 1 < parts.size()) continue;
    parsBehind = storyEnd() - doc.Caret.Par;
    charsBehind = doc.GetParLength(doc.Caret.Par) - doc.Caret.Offset;
  }
  const int par = storyEnd() - parsBehind;
  doc.Caret = {par, doc.GetParLength(par) - charsBehind};
}
