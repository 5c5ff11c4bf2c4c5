// The entries of an index follow the names that they say, when these are replaced in the text.
#include <algorithm>
#include <functional>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/generated/Index.h"
#include "editing/generated/PlainText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

using TWords = std::vector<std::u16string>;

TWords SplitWords(std::u16string_view text) {
  TWords words(1);
  for (const char16_t c : text) {
    if (c > u' ')
      words.back() += c;
    else if (!words.back().empty())
      words.emplace_back();
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

std::u16string JoinWords(const TWords& words, size_t from, size_t to) {
  std::u16string text;
  for (size_t i = from; i < to; i++) text += (i > from ? u" " : u"") + words[i];
  return text;
}

// "la proposition" and "l'énoncé" are in the index without their articles.
std::u16string_view WithoutArticle(std::u16string_view text) {
  const size_t end = text.find_first_of(u" '’");
  const bool isArticle = end < text.size() - 1 && end <= (text[end] == u' ' ? 3u : 2u) && !IsUpperCaseCharW(text[0]);
  return isArticle ? text.substr(end + 1) : text;
}

// What an entry says, on whichever level: "Koval:Jan", "Koval, Jan".
class TEntryText {
 public:
  explicit TEntryText(const std::u16string& text) : text_(text), plain_(LowerCaseW(text)) {}

  struct TPart {
    size_t From = 0, To = 0;
    bool Capital = false;  // the words that it was found by begin with one
    std::u16string Name = {};
  };
  std::optional<TPart> Find(std::u16string_view words) const {
    const std::u16string sought = TPlainText(WithMarkedColons(LowerCaseW(words))).Text;
    const std::u16string& text = plain_.Text;
    const auto joins = [&](size_t at) { return at < text.size() && IsCharAlphaNumericW(text[at]); };
    for (size_t at = 0; !sought.empty() && (at = text.find(sought, at)) != text.npos; at++) {
      const size_t end = at + sought.size();
      if (joins(at - 1) || joins(end)) continue;
      const auto placeOf = [&](size_t i) { return static_cast<size_t>(plain_.Offsets[i]); };
      return TPart{placeOf(at), placeOf(end), IsUpperCaseCharW(words[0])};
    }
    return {};
  }

  // Its words in a text give way to others. Each level says some of them: the last new word is for the last one, as
  // in "Jan Koval". Nothing changes where the new words don't tell what they stand for.
  std::u16string Renamed(std::u16string_view found, std::u16string_view name) const {
    if (const auto noun = WithoutArticle(found); !Find(found) && Find(noun)) {
      found = noun;
      name = WithoutArticle(name);
    }
    const TWords old = SplitWords(found);
    TWords words = SplitWords(name);
    if (words.empty()) return text_;
    std::vector<TPart> parts;
    if (const auto whole = Find(found)) {
      parts.push_back(*whole);
    } else {
      for (size_t end = old.size(), from; end > 0; end = from) {
        std::optional<TPart> part;
        for (from = 0; from < end && !(part = Find(JoinWords(old, from, end))); from++) {
        }
        if (!part) from = end - 1;
        const auto same = std::search(words.begin(), words.end(), old.begin() + static_cast<ptrdiff_t>(from),
                                      old.begin() + static_cast<ptrdiff_t>(end));
        if (same != words.end())
          words.erase(same, same + static_cast<ptrdiff_t>(end - from));
        else if (part)
          parts.push_back(*part);
        else
          return text_;
      }
    }
    if (parts.size() > words.size()) return text_;
    for (TPart& part : parts) {
      const size_t from = &part == &parts.back() ? 0 : words.size() - 1;
      part.Name = JoinWords(words, from, words.size());
      words.resize(from);
    }
    return With(std::move(parts));
  }

 private:
  // "Riz" becomes "Orge", also where the text says "riz" and now "orge".
  std::u16string With(std::vector<TPart> parts) const {
    std::ranges::sort(parts, std::greater(), &TPart::From);
    std::u16string text = text_;
    size_t behind = text.size();
    for (auto& [from, to, wasCapital, name] : parts) {
      if (to > behind) return text_;  // two words are said as one
      if (!wasCapital && IsUpperCaseCharW(text[from])) name[0] = UpCaseCharW(name[0]);
      text.replace(from, to - from, WithMarkedColons(name));
      behind = from;
    }
    return text;
  }

  std::u16string text_;
  TPlainText plain_;
};

// Whether a mark names a place for these words. It stands in front of the name that they belong to, or right behind it
// as other programs want it. A name goes on over what the entry says, and over words with capitals.
bool IndexesWords(const TEntryText& entry, std::u16string_view text, size_t mark, size_t from, size_t to) {
  const auto isLetter = [&](size_t at) { return at < text.size() && IsCharAlphaNumericW(text[at]); };
  const bool behind = isLetter(mark - 1) && !isLetter(mark);
  if (from < mark && mark < to) return true;
  if (behind ? mark < to : mark > from) return false;
  const std::u16string_view between = behind ? text.substr(to, mark - to) : text.substr(mark, from - mark);
  if (TEntryText(std::u16string(between)).Find(text.substr(from, to - from))) return false;  // it names that one
  return std::ranges::all_of(SplitWords(between), [&](std::u16string word) {
    const bool ends = !IsCharAlphaNumericW(word.back());
    if (ends) word.pop_back();
    const bool initial = word.size() == 1;
    return word.empty() || entry.Find(word) || (IsUpperCaseCharW(word[0]) && (!ends || initial));
  });
}

}  // namespace

void RenameIndexedWords(TDocEditing& doc, const TFragment& range, const std::u16string& name) {
  const int par = range.Start.Par;
  if (par != range.End.Par || range.Start == range.End || name.empty() || !doc.Pars[par]->Has(pfFields)) return;
  const std::u16string text = doc.Pars[par]->GetText();
  const auto from = static_cast<size_t>(range.Start.Offset), to = static_cast<size_t>(range.End.Offset);
  for (TField* field : doc.CollectFieldsInRange(doc.GetParRange(par))) {
    if (!field->IsField(ftXE) || field->Start.Par != par) continue;
    TXEOptions options = ParseXEField(field->Code);
    const TEntryText entry(options.Text);
    if (!IndexesWords(entry, text, static_cast<size_t>(field->Start.Offset), from, to)) continue;
    options.Text = entry.Renamed(std::u16string_view(text).substr(from, to - from), name);
    if (const std::u16string code = BuildXEField(options); code != field->Code) doc.EditField(*field, code);
  }
}
