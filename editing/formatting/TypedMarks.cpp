#include "editing/formatting/TypedMarks.h"

#include <algorithm>
#include <map>

#include "editing/DocEditing.h"
#include "editing/formatting/Lists.h"
#include "foundation/text/Text.h"

namespace {

// A bullet or number that was typed at the start of a paragraph, with the blanks round it.
struct TTypedMark {
  int32_t Length = 0;  // 0 for none
  std::u16string Number;
};

TTypedMark FindTypedMark(TPar& par) {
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
  if (ParseTypedListNumber(number).Proposals.empty()) return {};
  return {indent + length + 1, std::move(number)};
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

}  // namespace

std::vector<int32_t> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items) {
  std::vector<TTypedMark> marks;
  std::vector<std::u16string> numbers;
  for (const int par : items) {
    marks.push_back(FindTypedMark(*doc.Pars[par]));
    if (!marks.back().Number.empty()) numbers.push_back(marks.back().Number);
  }
  std::u16string above;
  if (!items.empty() && items.front() > 0) {
    TPar& par = *doc.Pars[items.front() - 1];
    above = par.GetList() ? par.GetListNumberText() : FindTypedMark(par).Number;
    while (above.ends_with(u' ')) above.pop_back();
  }
  const bool counted = AreCounted(numbers, above);
  std::vector<int32_t> lengths;
  for (const TTypedMark& mark : marks) lengths.push_back(mark.Number.empty() || counted ? mark.Length : 0);
  return lengths;
}
