#include "editing/formatting/TypedMarks.h"

#include <algorithm>
#include <optional>
#include <set>

#include "document/model/Words.h"
#include "editing/DocEditing.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/Lists.h"
#include "editing/text/CaretScope.h"
#include "foundation/text/Text.h"

using namespace std::string_view_literals;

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

constexpr int32_t HighestNumber = 99;  // years are none of a list

struct TCandidate {
  int32_t Length = 0;
  std::u16string Text = {};  // "1.", "-"; empty where there is neither
  int Level = 0;             // that it says itself: "1.2.1"
  int32_t Edge = 0;          // where the paragraph begins, with the blanks in front as an indent
  bool MayBeAmount = false;  // "3" without a sign

  bool IsNumber() const { return Text.size() > 1; }
};

bool IsBlank(char16_t c) { return c == scTab || c == u' ' || c == scNoBreakSpace; }

int32_t FindEdge(const TPar& par, std::u16string_view text) {
  constexpr int32_t widthOfBlank = 60;
  const int32_t tab = par.Doc->DefaultTabInterval;
  int32_t edge = par.Format[ppLeftIndent] + par.Format[ppFirstIndent];
  for (size_t i = 0; i < text.size() && IsBlank(text[i]); i++)
    edge += text[i] == scTab ? tab - edge % tab : widthOfBlank;
  return edge;
}

TCandidate FindTypedMark(TPar& par) {
  std::u16string text = par.GetText();
  const TCandidate none{.Edge = FindEdge(par, text)};
  const auto indent = static_cast<int32_t>(std::ranges::find_if_not(text, IsBlank) - text.begin());
  text.erase(0, static_cast<size_t>(indent));
  if (text.size() < 3 || IsOrnament(text)) return none;
  static constexpr std::u16string_view bullets = u"*>•-\u2010\u2011\u2013\u2014\u2015";
  const bool bullet = bullets.find(text[0]) != std::u16string_view::npos || text[0] == scNoBreakHyphen ||
                      text[0] == scOptionalHyphen || par.GetSymbolCharIndexes().Contains(indent);
  if (bullet && IsBlank(text[1]) && text[2] > 32) return {indent + 2, text.substr(0, 1), 0, none.Edge};
  const auto blank = std::ranges::find_if(text, IsBlank);
  const auto length = static_cast<int32_t>(blank - text.begin());
  if (blank == text.end() || length > 12) return none;
  std::u16string number(text.begin(), blank);
  const int level = std::max(0, static_cast<int>(ParseLevels(number).size()) - 1);
  const bool bare = std::ranges::all_of(number, IsDigit) && !ParseLevels(number).empty();
  if (bare) number += u'.';
  if (level == 0 && ParseTypedListNumber(number).Proposals.empty()) return none;
  return {indent + length + 1, std::move(number), level, none.Edge, bare};
}

// Items beside each other, as far as they have been read.
struct TRow {
  int32_t Edge = 0;
  std::u16string Sign = {};  // the bullet, or what stands round the numbers; empty for other text
  std::vector<TTypedListNumber::TProposal> Reached = {};

  static constexpr int32_t Slack = 100;  // as between " 9." and "10."
  bool IsBeside(const TRow& next) const { return std::abs(Edge - next.Edge) <= Slack; }
  bool IsLike(const TRow& next) const { return Sign == next.Sign && IsBeside(next); }
};

// Reads items as people do: 1, a, i, ii, b, 2. What counts on, or has the same bullet, stands beside those before; what
// begins stands below them, unless it is less indented.
class TItemReader {
 public:
  TItemReader(const std::vector<TCandidate>& items, std::vector<TRow> above) {
    std::set<int32_t> edges;
    for (const TCandidate& item : items) edges.insert(item.Edge);
    lowest_ = *edges.begin();
    GoOnBelow(std::move(above));
    for (const int32_t edge : edges) {  // the first item may stand on a deeper level
      if (edge + TRow::Slack < items.front().Edge && (rows_.empty() || rows_.back().Edge + TRow::Slack < edge))
        rows_.push_back({edge, u"", {FirstAbove}});
    }
    open_ = rows_.size();
  }

  // The indents of a list don't compare with those of typed text.
  void GoOnBelow(std::vector<TRow> rows) {
    rows_ = std::move(rows);
    for (TRow& row : rows_) row.Edge = lowest_;
    open_ = rows_.size();
  }

  // The level of the next item. Nothing for what only looks like a number: "M. Petit" and "A. Martin" are people.
  std::optional<int> Read(const TCandidate& item) {
    TRow row{item.Edge, item.Text};
    size_t level = open_;
    while (level > 0 && rows_[level - 1].Edge > item.Edge + TRow::Slack) level--;
    const bool hasRow = level > 0 && rows_[level - 1].IsBeside(row);
    if (hasRow && (item.Text.empty() || rows_[level - 1].Sign.empty())) level--;
    if (hasRow && item.Text.empty()) return Open(level);
    if (item.Level > 0) {
      level = static_cast<size_t>(item.Level);
      const std::vector<int> numbers = ParseLevels(item.Text);
      while (rows_.size() < level) rows_.push_back({item.Edge, u"", {{nsArabic, numbers[rows_.size()]}}});
    } else if (item.IsNumber()) {
      const TTypedListNumber typed = ParseTypedListNumber(item.Text);
      row.Sign = typed.NumberText;
      row.Reached = typed.Proposals;
      const TPlace place = FindPlace(row, level);
      if (place.Meaning == IsNoNext) return {};
      lastStyle_ = place.Number.Style;
      level = place.Level;
      if (place.Meaning != Begins) {
        row.Reached = {place.Number};
        rows_[level] = std::move(row);
        return Open(level);
      }
    } else {
      for (size_t i = 0; i < CountReadable(); i++) {
        if (rows_[i].IsLike(row)) return Open(i);
      }
    }
    rows_.resize(level);
    rows_.push_back(std::move(row));
    return Open(level);
  }

 private:
  using TProposal = TTypedListNumber::TProposal;
  static constexpr TProposal FirstAbove{nsArabic, 1};  // of the items that are not among these

  // "i." goes on behind "h.", and begins below "h)". "4." may stand behind "2.", where an item has gone.
  enum TMeaning { GoesOn, Begins, GoesOnElsewhere, Skips, IsNoNext };
  struct TPlace {
    TMeaning Meaning = IsNoNext;
    size_t Level = 0;
    TProposal Number = {};
  };

  TPlace FindPlace(const TRow& row, size_t below) const {
    TPlace best;
    const auto offer = [&](const TPlace& place) {
      if (place.Meaning < best.Meaning) best = place;
    };
    for (const TProposal& next : row.Reached) {
      size_t first = below;
      for (size_t i = 0; i < CountReadable(); i++) {
        const bool isLike = rows_[i].IsLike(row);
        if (std::ranges::count(rows_[i].Reached, TProposal{next.Style, next.Start - 1}) > 0)
          offer({isLike ? GoesOn : GoesOnElsewhere, i, next});
        if (!isLike || std::ranges::count(rows_[i].Reached, next.Style, &TProposal::Style) == 0) continue;
        first = i;
        if (next.Style == nsArabic && next.Start <= HighestNumber) offer({Skips, i, next});
      }
      if (next.Start == 1 && (first == below || next.Style != lastStyle_)) offer({Begins, first, next});
    }
    return best;
  }

  size_t CountReadable() const { return std::min(rows_.size(), open_ + 1); }

  int Open(size_t level) {
    open_ = level + 1;
    return static_cast<int>(level);
  }

  std::vector<TRow> rows_;
  size_t open_ = 0;  // the rows behind have ended, but may go on: 1, a, b, 2, c
  int32_t lastStyle_ = Unset, lowest_ = 0;
};

// "2.1" of "Article 2.1."
std::u16string_view WithoutWords(std::u16string_view number) {
  while (!number.empty() && !IsWordLetter(number.back())) number.remove_suffix(1);
  return number.substr(number.find_last_of(u" (\u00a0") + 1);
}

// Whether numbers with several levels count: 1, 1.1, 1.2, 1.2.1, 2. "3.5 kg" is an amount, and so may be a single "1.1"
// that no 1 stands above. No amount is written "3.1."
bool AreCountedInLevels(const std::vector<TCandidate>& marks, std::u16string_view above) {
  std::vector<int> reached = ParseLevels(WithoutWords(above));
  const auto goesOn = [&](const std::vector<int>& next, bool maySkip) {
    const size_t level = next.size() - 1;
    const int step = next.back() - (level < reached.size() ? reached[level] : 0);
    return level <= reached.size() && std::equal(next.begin(), next.end() - 1, reached.begin()) &&
           (maySkip ? step > 0 : step == 1);
  };
  bool mayBeAmount = false;
  int count = 0;
  for (const TCandidate& mark : marks) {
    const std::vector<int> next = ParseLevels(mark.Text);
    if (next.empty()) continue;
    if (mark.Level > 0) {
      const bool hasSign = mark.Text.ends_with(u'.');
      if (reached.empty() || (hasSign && &mark == &marks.front() && !goesOn(next, true))) {
        mayBeAmount = !hasSign;
        reached = next;
        reached.back()--;
      }
      if (!goesOn(next, hasSign)) return false;
      count++;
    }
    reached = next;
  }
  return !mayBeAmount || count > 1;
}

// An item, and those above that it belongs to.
std::vector<TRow> ReadRowsTo(const TDocEditing& doc, int last) {
  TPar& par = *doc.Pars[last];
  const TAutoList* list = par.GetList();
  if (!list) {
    const TTypedListNumber typed = ParseTypedListNumber(FindTypedMark(par).Text);
    return std::vector<TRow>(typed.Proposals.empty() ? 0 : 1, {0, typed.NumberText, typed.Proposals});
  }
  std::vector<TRow> rows(static_cast<size_t>(LevelOf(par)) + 1);
  int lowest = TAutoList::LevelCount;
  for (int item = last; item >= 0 && lowest > 0 && doc.Pars[item]->GetList() == list; item--) {
    const int level = LevelOf(*doc.Pars[item]);
    if (level >= lowest) continue;
    lowest = level;
    std::u16string sign = list->Level(level).NumberText;
    TRow& row = rows[static_cast<size_t>(level)];
    const auto isNumber = [](char16_t c) { return c < TAutoList::LevelCount; };
    if (std::ranges::count_if(sign, isNumber) == 1)  // "3." doesn't go on behind "1.1.2."
      row.Reached = {{list->Level(level).NumberStyle, doc.Pars[item]->ListNumber}};
    std::ranges::replace(sign, static_cast<char16_t>(level), u'\0');
    row.Sign = sign;
  }
  return rows;
}

// "3 Durée" is a number where "3.1 Début" stands below, and so is the next one, "4 Fin". Others are amounts.
void LeaveAmounts(std::vector<TCandidate>& marks) {
  int last = Unset;
  for (auto mark = marks.begin(); mark != marks.end(); ++mark) {
    if (!mark->MayBeAmount) continue;
    const int number = ParseLevels(mark->Text)[0];
    const auto next = std::ranges::find_if(mark + 1, marks.end(), &TCandidate::IsNumber);
    const bool hasParts = next != marks.end() && ParseLevels(next->Text) == std::vector{number, 1};
    if (hasParts || (last != Unset && number == last + 1))
      last = number;
    else
      *mark = {.Edge = mark->Edge};
  }
}

// What stood above text that was taken out of a list: "2." for "3." But "1998." is a year, "M. Petit" a person, and
// "p. 7" a page.
std::vector<TRow> ReadRowsLeftBehind(const std::vector<TCandidate>& found) {
  const std::u16string& text = found.front().Text;
  TTypedListNumber typed = ParseTypedListNumber(text);
  const bool isInitial = text.size() == 2 && IsUpperCaseCharW(text[0]) && text.back() == u'.';
  const bool isAlone = std::ranges::count_if(found, &TCandidate::IsNumber) == 1;
  if (isInitial || (isAlone && !IsDigit(text[0]))) return {};
  std::erase_if(typed.Proposals, [](const auto& number) { return number.Start > HighestNumber; });
  for (auto& number : typed.Proposals) number.Start--;
  return std::vector<TRow>(typed.Proposals.empty() ? 0 : 1, {0, typed.NumberText, typed.Proposals});
}

// The numbers with which a new list begins, for its items to keep those that were typed. "3.1" also tells that of the
// item above it, "Article 3".
std::vector<int> FindFirstNumbers(const std::vector<TCandidate>& found, const std::vector<TTypedMark>& marks) {
  const auto first = std::ranges::find_if(found, &TCandidate::IsNumber) - found.begin();
  if (first == std::ssize(found) || marks[static_cast<size_t>(first)].Length == 0) return {};
  const TCandidate& mark = found[static_cast<size_t>(first)];
  if (mark.Level > 0) {
    const std::vector<int> numbers = ParseLevels(mark.Text);
    const auto above = std::ranges::count(marks.begin(), marks.begin() + first, 0, &TTypedMark::Level);
    return first == 0 ? numbers : std::vector{std::max(1, numbers[0] + 1 - static_cast<int>(above))};
  }
  if (first > 0 || marks.front().Level > 0) return {};
  const TTypedListNumber typed = ParseTypedListNumber(mark.Text);
  return {std::ranges::min_element(typed.Proposals, {}, &TTypedListNumber::TProposal::Start)->Start};
}

}  // namespace

std::vector<TTypedMark> GetTypedMarks(const TDocEditing& doc, const std::vector<int>& items, const TAutoList& list) {
  if (items.empty()) return {};
  std::u16string above;
  std::vector<TRow> rows;
  bool belong = false;  // to an item above
  if (items.front() > 0) {
    TPar& par = *doc.Pars[items.front() - 1];
    above = par.GetList() ? par.GetListNumberText() : FindTypedMark(par).Text;
    rows = ReadRowsTo(doc, items.front() - 1);
    belong = par.GetList() == &list;
  }
  std::vector<TCandidate> found;
  for (const int par : items) found.push_back(FindTypedMark(*doc.Pars[par]));
  LeaveAmounts(found);
  const bool inLevels = AreCountedInLevels(found, above);
  for (TCandidate& mark : found) {
    if (mark.Level > 0 && !inLevels) mark = {.Edge = mark.Edge};
  }
  TItemReader reader(found, std::move(rows));
  if (!TItemReader(reader).Read(found.front())) reader = TItemReader(found, ReadRowsLeftBehind(found));
  std::vector<TTypedMark> marks;
  bool counted = true;
  int capitals = 0, highest = belong ? 0 : TAutoList::LevelCount;
  for (size_t i = 0; i < items.size(); i++) {
    const TCandidate& mark = found[i];
    const TPar& par = *doc.Pars[items[i]];
    if (par.GetList() && mark.Text.empty()) {
      reader.GoOnBelow(ReadRowsTo(doc, items[i]));
      marks.push_back({0, LevelOf(par)});
      highest = std::min(highest, marks.back().Level);
      continue;
    }
    const std::optional<int> level = reader.Read(mark);
    counted &= level.has_value();
    capitals += mark.Level == 0 && mark.IsNumber() && IsUpperCaseCharW(mark.Text[0]) && mark.Text.back() == u'.';
    marks.push_back({mark.Length, level.value_or(0)});
    highest = std::min(highest, mark.Level > 0 ? 0 : marks.back().Level);
  }
  counted &= capitals != 1;
  for (size_t i = 0; i < marks.size(); i++) {
    if (!counted && found[i].IsNumber()) marks[i].Length = 0;
    marks[i].Level = counted ? marks[i].Level - highest : 0;
  }
  marks.front().Numbers = FindFirstNumbers(found, marks);
  return marks;
}

void DeleteTypedMark(TDocEditing& doc, int par, int32_t length) {
  const TDocPos caret = doc.Caret;
  doc.DeleteText(MakeParFragment(par, 0, length));
  doc.Caret = caret;
  if (doc.Caret.Par == par) doc.Caret.Offset = std::max(0, doc.Caret.Offset - length);
  for (TFragment& range : doc.Selection) {  // one that ended in the number still reaches this paragraph
    if (range.Start.Par < par && range.End.Par == par) range.End.Offset = std::max(range.End.Offset, length + 1);
  }
  doc.Selection.ShiftInPar({par, 0}, length, 0);
  LeaveCaretAndSelection(doc);
}

static int32_t FindRepeatedNumber(TPar& par) {
  std::u16string number = par.GetListNumberText();
  while (!number.empty() && !IsWordLetter(number.back())) number.pop_back();
  const TCandidate typed = FindTypedMark(par);
  if (typed.IsNumber() && !typed.MayBeAmount && WithoutWords(typed.Text) == WithoutWords(number)) return typed.Length;
  const std::u16string text = par.GetText();
  if (WithoutWords(number) == number || !LowerCaseW(text).starts_with(LowerCaseW(number))) return 0;
  const auto behind = text.begin() + std::ssize(number);
  const auto isSign = [](char16_t c) { return IsBlank(c) || u".:-\u2013\u2014"sv.find(c) != u""sv.npos; };
  const auto title = std::find_if_not(behind, text.end(), isSign);
  const bool isApart = std::any_of(behind, title, IsBlank) && *title > u' ';  // not "Article 2.1"
  return isApart ? static_cast<int32_t>(title - text.begin()) : 0;
}

void DeleteRepeatedNumbers(TDocEditing& doc, const TCompoundFragment& pars) {
  for (const TFragment& range : pars) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const int32_t length = doc.Pars[par]->GetList() ? FindRepeatedNumber(*doc.Pars[par]) : 0;
      if (length > 0) DeleteTypedMark(doc, par, length);
    }
  }
}
