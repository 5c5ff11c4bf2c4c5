#include "editing/formatting/TypedMarks.h"

#include <algorithm>
#include <map>

#include "editing/DocEditing.h"
#include "editing/formatting/Lists.h"
#include "foundation/text/Text.h"

namespace {

// "1.2.1" has three numbers, "1." one. Those of amounts and dates, as "1.05" and "12.05.2024", are none of a list.
std::vector<int> ParseLevels(std::u16string_view text) {
  if (text.ends_with(u'.') || text.ends_with(u')')) text.remove_suffix(1);
  std::vector<int> levels;
  for (size_t from = 0; from <= text.size();) {
    const size_t to = std::min(text.find(u'.', from), text.size());
    const std::u16string_view number = text.substr(from, to - from);
    const bool digits = std::ranges::all_of(number, [](char16_t c) { return c >= u'0' && c <= u'9'; });
    if (number.empty() || number.size() > 2 || number[0] == u'0' || !digits) return {};
    levels.push_back(StrToIntDefW(number, 0));
    from = to + 1;
  }
  return levels;
}

struct TCandidate {
  int32_t Length = 0;
  std::u16string Number;  // empty for a bullet
  int Level = 0;
};

TCandidate FindTypedMark(TPar& par) {
  std::u16string text = par.GetText();
  const auto isBlank = [](char16_t c) { return c == scTab || c == u' ' || c == scNoBreakSpace; };
  const auto indent = static_cast<int32_t>(std::ranges::find_if_not(text, isBlank) - text.begin());
  text.erase(0, static_cast<size_t>(indent));
  if (text.size() < 3 || IsOrnament(text)) return {};
  static constexpr std::u16string_view bullets = u"*>•-\u2010\u2011\u2013\u2014\u2015";
  const bool bullet = bullets.find(text[0]) != std::u16string_view::npos || text[0] == scNoBreakHyphen ||
                      text[0] == scOptionalHyphen || par.GetSymbolCharIndexes().Contains(indent);
  if (bullet && isBlank(text[1]) && text[2] > 32) return {indent + 2};
  const auto blank = std::find_if(text.begin(), text.end(), isBlank);
  const auto length = static_cast<int32_t>(blank - text.begin());
  if (blank == text.end() || length > 12) return {};
  std::u16string number(text.begin(), blank);
  const int level = std::max(0, static_cast<int>(ParseLevels(number).size()) - 1);
  if (level == 0 && ParseTypedListNumber(number).Proposals.empty()) return {};
  return {indent + length + 1, std::move(number), level};
}

// Whether what looks like numbers counts on from what stands above: 1, a, i, ii, b, 2. "M. Petit" and "A. Martin" are
// people.
bool AreCounted(const std::vector<std::u16string>& numbers, std::u16string_view above) {
  struct TReached {
    int32_t Number;
    std::u16string Text;  // as of a typed number
  };
  std::map<int32_t, TReached> reached;  // by the style of numbers
  const auto reach = [&](const TTypedListNumber& typed) {
    for (const auto& [style, number] : typed.Proposals) reached.try_emplace(style, number, typed.NumberText);
  };
  reach(ParseTypedListNumber(above));
  int32_t before = Unset;
  int capitals = 0;
  for (const std::u16string& number : numbers) {
    const TTypedListNumber typed = ParseTypedListNumber(number);
    enum { GoesOn, Begins, GoesOnWithOtherSigns, IsNoNext };  // "i." goes on behind "h.", and begins below "h)"
    const auto meaning = [&](const TTypedListNumber::TProposal& next) {
      const auto last = reached.find(next.Style);
      const bool goesOn = last != reached.end() && last->second.Number == next.Start - 1;
      if (goesOn && last->second.Text == typed.NumberText) return GoesOn;
      if (next.Start == 1 && next.Style != before) return Begins;
      return goesOn ? GoesOnWithOtherSigns : IsNoNext;
    };
    const auto& meant = *std::ranges::min_element(typed.Proposals, {}, meaning);
    if (meaning(meant) == IsNoNext) return false;
    reach(typed);
    reached[meant.Style] = {meant.Start, typed.NumberText};
    before = meant.Style;
    capitals += IsUpperCaseCharW(number[0]) && number.back() == u'.';
  }
  return capitals != 1;
}

// The same of numbers with several levels: 1, 1.1, 1.2, 1.2.1, 2. "3.5 kg" is an amount, and so may be a single "1.1"
// that no 1 stands above.
bool AreCountedInLevels(const std::vector<TCandidate>& marks, std::u16string_view above) {
  std::vector<int> reached = ParseLevels(above);
  bool begins = false;
  int count = 0;
  for (const TCandidate& mark : marks) {
    const std::vector<int> next = ParseLevels(mark.Number);
    if (next.empty()) continue;
    if (mark.Level > 0) {
      const auto level = static_cast<size_t>(mark.Level);
      if (reached.empty()) {
        begins = true;
        reached.assign(level, 1);
      }
      const int before = level < reached.size() ? reached[level] : 0;
      if (level > reached.size() || !std::equal(next.begin(), next.end() - 1, reached.begin())) return false;
      if (next.back() != before + 1) return false;
      count++;
    }
    reached = next;
  }
  return !begins || count > 1;
}

}  // namespace

std::vector<TTypedMark> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items) {
  std::vector<TCandidate> found;
  std::vector<std::u16string> numbers;
  for (const int par : items) {
    found.push_back(FindTypedMark(*doc.Pars[par]));
    if (!found.back().Number.empty() && found.back().Level == 0) numbers.push_back(found.back().Number);
  }
  std::u16string above;
  if (!items.empty() && items.front() > 0) {
    TPar& par = *doc.Pars[items.front() - 1];
    above = par.GetList() ? par.GetListNumberText() : FindTypedMark(par).Number;
    while (above.ends_with(u' ')) above.pop_back();
  }
  const bool counted = AreCounted(numbers, above), inLevels = counted && AreCountedInLevels(found, above);
  std::vector<TTypedMark> marks;
  for (const TCandidate& mark : found) {
    const bool goes = mark.Number.empty() || (mark.Level > 0 ? inLevels : counted);
    marks.push_back(goes ? TTypedMark{mark.Length, mark.Level} : TTypedMark());
  }
  return marks;
}
