// Putting paragraphs into automatic lists, taking them out, and changing the lists themselves.
#include <algorithm>
#include <climits>
#include <functional>
#include <list>
#include <map>
#include <set>
#include <tuple>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/ListPatterns.h"
#include "editing/formatting/Lists.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/Memory.h"
#include "editing/undo/ParFormatStep.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Text.h"

namespace {

// Exchanges what a list definition says.
class TFormatAutoListOperation : public TSubOperation {
 public:
  TFormatAutoListOperation(TDocEditing& doc, TAutoList& list, const TAutoList& definition)
      : TSubOperation(doc), list_(list) {
    other_.AssignLevels(definition);
  }
  void Undo() override {
    TAutoList old;
    old.AssignLevels(list_);
    list_.AssignLevels(other_);
    other_.AssignLevels(old);
    Doc.StateFlags.set(sfListsStale);
    Doc.StateFlags.set(sfDocMapStale);
  }

 private:
  TAutoList& list_;
  TAutoList other_;
};

std::pair<int32_t, int32_t> IndentsOf(const TParFormat& format) {
  return {format[ppFirstIndent], format[ppLeftIndent]};
}

void SetIndents(TParFormat& format, std::pair<int32_t, int32_t> indents) {
  format.Set(ppFirstIndent, indents.first);
  format.Set(ppLeftIndent, indents.second);
}

// A bullet or number that was typed at the start of a paragraph, with the blank behind it.
struct TTypedMark {
  int32_t Length = 0;  // 0 for none
  std::u16string Number;
};

TTypedMark FindTypedMark(TPar& par) {
  const std::u16string text = par.GetText();
  const auto isBlank = [](char16_t c) { return c == scTab || c == u' ' || c == scNoBreakSpace; };
  if (text.size() < 3 || IsOrnament(text)) return {};
  static constexpr std::u16string_view bullets = u"*>•-\u2010\u2011\u2013\u2014\u2015";
  const bool bullet = bullets.find(text[0]) != std::u16string_view::npos || text[0] == scNoBreakHyphen ||
                      text[0] == scOptionalHyphen || par.GetSymbolCharIndexes().Contains(0);
  if (bullet && isBlank(text[1]) && text[2] > 32) return {2};
  const auto blank = std::find_if(text.begin(), text.end(), isBlank);
  const auto length = static_cast<int32_t>(blank - text.begin());
  if (blank == text.end() || length > 12) return {};
  std::u16string number(text.begin(), blank);
  if (ParseTypedListNumber(number).Proposals.empty()) return {};
  return {length + 1, std::move(number)};
}

// Whether what looks like numbers counts on from what stands above: 1, a, b, 2. "M. Petit" and "A. Martin" are people.
bool AreCounted(const std::vector<std::u16string>& numbers, std::u16string_view above) {
  std::map<int32_t, int32_t> reached;  // by the style of numbers
  for (const auto& last : ParseTypedListNumber(above).Proposals) reached[last.Style] = last.Start;
  int32_t before = Unset;
  int capitals = 0;
  for (const std::u16string& number : numbers) {
    const auto proposals = ParseTypedListNumber(number).Proposals;
    const auto goesOn = [&](const TTypedListNumber::TProposal& next) {
      const auto last = reached.find(next.Style);
      return (next.Start == 1 && next.Style != before) || (last != reached.end() && last->second == next.Start - 1);
    };
    if (std::ranges::none_of(proposals, goesOn)) return false;
    before = std::ranges::find_if(proposals, goesOn)->Style;
    for (const auto& next : proposals) reached[next.Style] = next.Start;
    capitals += IsUpperCaseCharW(number[0]) && number.back() == u'.';
  }
  return capitals != 1;
}

// Of each item what the list puts its own mark in the place of.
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

int LevelOf(const TPar& par) {
  const TAutoList* list = par.GetList();
  return list && !list->SingleLevel ? std::clamp(par.Format[ppListLevel], 0, TAutoList::LevelCount - 1) : 0;
}

bool StyleHasList(const TPar& par) { return par.GetStyle() && par.GetStyle()->HasList(); }

TCharFormat MarkFormat(TPar& par) { return par.GetPlainFormat(par.Length()); }

TCompoundFragment RangesOf(const TDocModel& doc, const std::vector<int>& pars) {
  TCompoundFragment ranges;
  for (size_t i = 0; i < pars.size(); i++) {
    if (i > 0 && pars[i] == pars[i - 1] + 1) {
      ranges.Last().End = doc.GetParEndPos(pars[i]);
    } else {
      ranges.Gather(doc.GetParRange(pars[i]));
    }
  }
  return ranges;
}

// For each level the indents that the list's paragraphs in a story have agreed on, or those of its definition.
using TLevelIndents = std::array<std::pair<int32_t, int32_t>, TAutoList::LevelCount>;
TLevelIndents AgreedIndents(const TDocEditing& doc, const TAutoList& list, const TFragment& story) {
  std::array<std::set<std::pair<int32_t, int32_t>>, TAutoList::LevelCount> used;
  for (const int par : doc.CollectListParagraphs(list, story.Start.Par, story.End.Par)) {
    used[static_cast<size_t>(LevelOf(*doc.Pars[par]))].insert(IndentsOf(doc.Pars[par]->Format));
  }
  TLevelIndents indents;
  for (size_t level = 0; level < indents.size(); level++) {
    const auto& own = used[list.SingleLevel ? 0 : level];
    indents[level] = own.size() == 1 ? *own.begin() : IndentsOf(list.Level(static_cast<int>(level)).ParFormat);
  }
  return indents;
}

}  // namespace

bool IntroducesList(const TDocModel& doc, int par) {
  std::u16string text = doc.Pars[par]->GetText();
  text.pop_back();
  TrimSpacesW(text);
  return !doc.Pars[par]->GetList() && text.ends_with(u':');
}

namespace {

// The next step above a paragraph, or below it, when nothing but parts of steps stands between: pictures with their
// captions, tables, bullets, notes that are indented like the step, and blank lines round them. -1 for none.
int FindStepBeyondParts(const TDocEditing& doc, int place, int direction) {
  if (doc.IsInTable(place)) return -1;
  constexpr int siCaption = 34;
  const auto edgeOf = [](const TPar& par) {
    const auto [first, left] = IndentsOf(par.Format);
    return std::min(left, left + first);
  };
  const auto isBlank = [](const TPar& par) {
    return std::ranges::all_of(par.GetText(), [](char16_t c) { return c <= u' ' || c == scNoBreakSpace; });
  };
  const auto isPicture = [&](const TPar& par) { return isBlank(par) && par.Has(pfInlineShapes | pfAnchoredShapes); };
  const auto isCaption = [&](const TPar& par, const TPar& above) {
    return (par.GetStyle() && par.GetStyle()->Id == siCaption) ||
           (isPicture(above) && par.Format[ppAlignment] == paCenter);
  };
  const TFragment story = doc.GetStoryRange(doc.GetStory(place));
  bool parts = false;
  int32_t edge = INT32_MAX;  // of the notes
  for (int index = place + direction; index >= story.Start.Par && index <= story.End.Par; index += direction) {
    const TPar& par = *doc.Pars[index];
    const TAutoList* list = par.GetList();
    const bool isClause = list && list != doc.Pars[place]->GetList() && doc.IsStyleList(*list) && !list->IsAllBullets();
    if (par.Format[ppOutlineLevel] < BodyText || isClause) return -1;  // which has steps of its own
    if (doc.IsInTable(index) || (list && (LevelOf(par) > 0 || list->IsAllBullets())) || (!list && isPicture(par))) {
      parts = true;
    } else if (list) {
      return parts && edge >= edgeOf(par) ? index : -1;
    } else if (!isBlank(par) && (index == story.Start.Par || !isCaption(par, *doc.Pars[index - 1]))) {
      edge = std::min(edge, edgeOf(par));
      const bool introduces = direction < 0 && !parts && IntroducesList(doc, index);
      if (edge <= 0 || introduces) return -1;
      parts = true;
    }
  }
  return -1;
}

std::unique_ptr<TAutoList> FirstLevelOf(const TAutoList& list) {
  auto first = std::make_unique<TAutoList>();
  first->AssignLevels(list);
  first->SingleLevel = true;
  return first;
}

// The lists of a story that look like a definition. Text can continue one that is about as near as the paragraphs of
// the list are to each other, or only parted from it by what belongs to its last step; in headers, and for bullets,
// any.
class TEqualLists {
 public:
  using TSkip = std::function<bool(const TAutoList&)>;
  enum TCompare { AllLevels, FirstLevel };
  TEqualLists(TDocEditing& doc, const TAutoList& definition, const TFragment& story, const TSkip& skip = nullptr,
              TCompare compare = AllLevels)
      : Definition(definition),
        doc_(doc),
        anyDistance_(definition.IsAllBullets() || doc.GetStory(story.Start.Par) == stHeadersFooters) {
    subItemsBefore_.resize(static_cast<size_t>(story.End.Par) + 2);
    std::map<const TAutoList*, bool> clauses;  // "1.2 Loyer" has steps of its own, and is no part of theirs
    for (int par = story.Start.Par; par <= story.End.Par; par++) {
      const auto at = static_cast<size_t>(par);
      const TAutoList* list = doc.Pars[par]->GetList();
      const auto known = clauses.try_emplace(list);
      if (known.second)
        known.first->second = list && !list->IsAllBullets() && doc.IsStyleList(*list) && !list->Equals(definition);
      subItemsBefore_[at + 1] = subItemsBefore_[at] + (LevelOf(*doc.Pars[par]) > 0 && !known.first->second);
    }
    std::map<const TAutoList*, bool> equal;
    for (int par = story.Start.Par; par <= story.End.Par; par++) {
      TAutoList* list = doc.Pars[par]->GetList();
      if (!list) continue;
      const auto known = equal.try_emplace(list);
      if (known.second)
        known.first->second = (compare == FirstLevel ? *FirstLevelOf(*list) : *list).Equals(definition) &&
                              !doc.IsStyleList(*list) && !(skip && skip(*list));
      if (known.first->second) Add(*list, par);
    }
  }

  const TAutoList& Definition;
  // When given, a list that has stayed in one chapter isn't continued in another.
  const std::vector<int>* Headings = nullptr;
  // The paragraph behind what came in. A step that brings its plain text along touches the one there.
  int Behind = -1;

  void Add(TAutoList& list, int par) {
    listAt_[par] = &list;
    TPlaces& places = places_[&list];
    const auto next = places.Pars.insert(std::ranges::lower_bound(places.Pars, par), par) + 1;
    const int* before = next - places.Pars.begin() > 1 ? &*(next - 2) : nullptr;
    const int* behind = next != places.Pars.end() ? &*next : nullptr;
    if (before && behind) places.CountGap(Distance(*before, *behind), -1);
    if (before) places.CountGap(Distance(*before, par), 1);
    if (behind) places.CountGap(Distance(par, *behind), 1);
    farthest_ = std::max(farthest_, Reach(places));
  }

  // The one that the ranges touch, the first one before their end, or else behind them; null for none. Numbers further
  // down belong to other steps: they don't change for a step that is added above, unless it touches them.
  TAutoList* FindNear(const TCompoundFragment& ranges) const {
    const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
    const auto isNear = [&](int par, const TAutoList* list) {
      if (!anyDistance_ && doc_.IsInTable(par) != doc_.IsInTable(first)) return false;  // each counts for itself
      const auto next = std::ranges::lower_bound(ranges, par, {}, [](const TFragment& range) { return range.End.Par; });
      if (next != ranges.end() && next->Start.Par <= par) return false;  // it is in the ranges
      const TPlaces& places = places_.at(list);
      const int place = (next != ranges.end() ? next : next - 1)->Start.Par;
      if (IsParted(places, par, place) || CountsRowsOfOtherTable(places, place)) return false;
      const int reach = Reach(places);
      return (next != ranges.end() && Distance(par, next->Start.Par) <= reach) ||
             (next != ranges.begin() &&
              Distance((next - 1)->End.Par, par) <= (anyDistance_ || par == Behind ? reach : 1));
    };
    for (const int next : {last + 1, Behind}) {
      const auto at = listAt_.find(next);
      if (at != listAt_.end() && next > last && Adjoin(last, next) && !listAt_.contains(first - 1) &&
          isNear(next, at->second))
        return at->second;
    }
    const auto step = listAt_.find(FindStepBeyondParts(doc_, first, -1));
    if (step != listAt_.end()) return step->second;
    const auto behind = listAt_.upper_bound(last);
    bool passed = false;  // a nearer list: one further up that is over doesn't go on behind it
    for (auto at = behind; at != listAt_.begin();) {
      --at;
      const TPlaces& places = places_.at(at->second);
      if (Distance(at->first, first) > farthest_) break;
      if (passed && places.Pars.back() < first) continue;
      if (isNear(at->first, at->second)) return at->second;
      passed |= at->first < first && doc_.IsInTable(at->first) == doc_.IsInTable(first) &&
                !IsParted(places, at->first, first);
    }
    for (auto at = behind; at != listAt_.end() && Distance(last, at->first) <= farthest_; ++at) {
      if (isNear(at->first, at->second)) return at->second;
    }
    return nullptr;
  }

  // The one that counts the headings above this one, however long their chapters are.
  TAutoList* FindOfHeadingsAbove(int par) const {
    const int level = doc_.Pars[par]->Format[ppOutlineLevel], first = listAt_.empty() ? par : listAt_.begin()->first;
    for (int above = par - 1; level < BodyText && above >= first; above--) {
      const int other = doc_.Pars[above]->Format[ppOutlineLevel];
      const auto at = listAt_.find(above);
      if (other < level) return nullptr;
      if (other == level && at != listAt_.end()) return at->second;
    }
    return nullptr;
  }

  // Whether the next item above or below the ranges is one of the list, and no heading parts them.
  bool IsNext(const TAutoList& list, const TCompoundFragment& ranges) const {
    const auto isOurs = [&](const auto& item, int place) {
      return item->second == &list && !IsParted(places_.at(&list), item->first, place);
    };
    const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
    const auto behind = listAt_.upper_bound(last), from = listAt_.lower_bound(first);
    return (from != listAt_.begin() && isOurs(std::prev(from), first)) ||
           (behind != listAt_.end() && isOurs(behind, last));
  }

 private:
  struct TPlaces {
    std::vector<int> Pars;
    int Gaps = 0, GapSum = 0;
    void CountGap(int distance, int by) {
      if (distance <= 1) return;
      Gaps += by;
      GapSum += by * distance;
    }
  };
  // In paragraphs. Sub-items belong to the item above them, whatever list they have.
  int Distance(int first, int second) const {
    if (second <= first) return 0;
    return second - first - subItemsBefore_[static_cast<size_t>(second)] +
           subItemsBefore_[static_cast<size_t>(first) + 1];
  }
  bool Adjoin(int par, int next) const {
    return doc_.IsInTable(par) ? doc_.InSameCell(par, next) : !doc_.IsInTable(next);
  }
  bool HoldHeading(std::pair<int, int> pars) const {
    if (!Headings || anyDistance_) return false;
    const auto heading = std::ranges::lower_bound(*Headings, pars.first);
    return heading != Headings->end() && *heading <= pars.second;
  }
  bool IsParted(const TPlaces& places, int par, int place) const {
    return HoldHeading(std::minmax(par, place)) && !HoldHeading({places.Pars.front(), places.Pars.back()});
  }
  bool CountsRowsOfOtherTable(const TPlaces& places, int place) const {
    const int first = places.Pars.front(), last = places.Pars.back();
    if (anyDistance_ || first == last || !doc_.IsInTable(first) || !doc_.IsInTable(last)) return false;
    const TFragment table = doc_.GetTableRange(first);
    return last <= table.End.Par && (place < table.Start.Par || place > table.End.Par || !doc_.IsInTable(place));
  }
  int Reach(const TPlaces& places) const {
    constexpr int Everywhere = INT_MAX / 2, OfOnePar = 10;
    return anyDistance_              ? Everywhere
           : places.Pars.size() == 1 ? OfOnePar
           : places.Gaps             ? 2 * places.GapSum / places.Gaps
                                     : 1;
  }

  TDocEditing& doc_;
  const bool anyDistance_;
  std::vector<int> subItemsBefore_;  // by paragraph
  std::map<int, TAutoList*> listAt_;
  std::map<const TAutoList*, TPlaces> places_;
  int farthest_ = 0;
};

void PutIntoList(TDocEditing& doc, int par, const TAutoList& list, int level, const TLevelIndents& indents) {
  TParFormat request{{ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, level}};
  const auto wanted = indents[static_cast<size_t>(level)];
  if (wanted.second != Unset) SetIndents(request, wanted);
  FormatEachParagraph(doc, doc.GetParRange(par), request);
}

// What all paragraphs of a list have in common at one level: their format, and that of their marks.
struct TLevelFormats {
  TParFormat Par;
  TCharFormat Mark;
};

std::map<int, TLevelFormats> GetListLevelFormats(TDocEditing& doc, const TAutoList& list) {
  std::map<int, TLevelFormats> levels;
  for (const int index : doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1)) {
    TPar& par = *doc.Pars[index];
    TLevelFormats& common = levels.try_emplace(LevelOf(par), TLevelFormats{par.Format, MarkFormat(par)}).first->second;
    UnsetDifferingParProps(common.Par, par.Format);
    UnsetDifferingCharProps(common.Mark, MarkFormat(par));
    for (const TParProp prop : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppInTable}) common.Par.Set(prop, Unset);
  }
  return levels;
}

}  // namespace

bool TDocEditing::IsStyleList(const TAutoList& list) const {
  for (int i = 0; i < Styles.Count(); i++) {
    if (Styles[i]->ParFormat[ppList] == static_cast<int32_t>(list.Handle())) return true;
  }
  return false;
}

std::vector<int> TDocEditing::CollectListParagraphs(const TAutoList& list, int firstPar, int lastPar) const {
  std::vector<int> pars;
  for (int par = firstPar; par <= lastPar; par++) {
    if (Pars[par]->GetList() == &list) pars.push_back(par);
  }
  return pars;
}

bool IsOrnament(std::u16string_view text) {
  const char16_t signs[] = {text[0], u' ', scTab, scNoBreakSpace, 0};
  return text.size() > 3 && text.find_first_not_of(signs) == text.size() - 1;
}

bool IsListOfOtherCell(TDocEditing& doc, const TAutoList& list, int firstPar, int lastPar) {
  std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  std::erase_if(items, [&](int par) { return par >= firstPar && par <= lastPar; });
  return items.size() > 1 && doc.IsInTable(items.front()) && doc.InSameCell(items.front(), items.back()) &&
         !doc.InSameCell(items.front(), firstPar);
}

std::vector<int> GetItemsToBe(const TDocEditing& doc) {
  std::vector<int> pars;
  bool allEmpty = true;
  for (const TFragment& range : NewSelectionFragment(doc)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (!pars.empty() && par <= pars.back()) continue;  // several ranges may lie in one paragraph
      if (doc.GetParLength(par) > 1) allEmpty = false;
      if (!doc.IsRowEnd(par) && !StyleHasList(*doc.Pars[par])) pars.push_back(par);
    }
  }
  if (!allEmpty) std::erase_if(pars, [&](int par) { return doc.GetParLength(par) <= 1 && !doc.Pars[par]->GetList(); });
  return pars;
}

namespace {

// The further levels are those of a pattern, or else like the first one; each stands a step further in, and its text
// behind all the numbers that it repeats: "1.1.1."
std::unique_ptr<TAutoList> WithFurtherLevels(const TAutoList& list, std::pair<int32_t, int32_t> indents) {
  auto definition = std::make_unique<TAutoList>();
  definition->AssignLevels(list);
  definition->SingleLevel = false;
  SetIndents(definition->Levels[0].ParFormat, indents);
  const bool bullets = list.Levels[0].NumberStyle == nsBullet;
  const TAutoList* pattern = FindMultilevelPattern ? FindMultilevelPattern(bullets) : nullptr;
  for (int level = 1; level < TAutoList::LevelCount; level++) {
    TListLevel& next = definition->Levels[static_cast<size_t>(level)];
    next = pattern ? pattern->Level(level) : definition->Levels[0];
    constexpr int32_t step = 360, widthOfNumber = 180;
    const auto numbers = std::ranges::count_if(next.NumberText, [](char16_t c) { return c < TAutoList::LevelCount; });
    const int32_t room = widthOfNumber * std::max(0, static_cast<int32_t>(numbers) - 1);
    SetIndents(next.ParFormat, {indents.first - room, indents.second + step * level + room});
    for (char16_t& c : next.NumberText) {
      if (c == 0 && !pattern) c = static_cast<char16_t>(level);
    }
  }
  return definition;
}

void MakeMultilevel(TDocEditing& doc, TAutoList& list, std::pair<int32_t, int32_t> indents) {
  doc.Commit(std::make_unique<TFormatAutoListOperation>(doc, list, *WithFurtherLevels(list, indents)));
}

// A list whose sub-items begin with the look of the given one, with their marks at a position of the line.
std::unique_ptr<TAutoList> ForSubItems(const TAutoList& list, int firstLevel, int32_t position) {
  const auto indents = IndentsOf(list.Level(0).ParFormat);
  std::unique_ptr<TAutoList> definition = WithFurtherLevels(list, indents);
  for (int level = TAutoList::LevelCount - 1; level >= firstLevel; level--) {
    TListLevel& moved = definition->Levels[static_cast<size_t>(level)];
    moved = definition->Level(level - firstLevel);
    moved.ParFormat.Set(ppLeftIndent, moved.ParFormat[ppLeftIndent] + position - indents.first - indents.second);
    for (char16_t& c : moved.NumberText) {
      if (c < TAutoList::LevelCount) c = static_cast<char16_t>(c + firstLevel);
    }
  }
  return definition;
}

}  // namespace

void TDocEditing::ApplyAutoList(TAutoList& list) {
  const std::vector<int> items = GetItemsToBe(*this);
  std::set<int32_t> indents;  // of what gets a number for the first time: each depth is a level
  for (const int par : items) {
    const TParFormat& format = Pars[par]->Format;
    if (!Pars[par]->GetList()) indents.insert(format[ppLeftIndent] + format[ppFirstIndent]);
  }
  const bool deriveLevels = !list.SingleLevel && indents.size() >= 2 && indents.size() <= TAutoList::LevelCount - 1;

  const TFragment story = GetStoryRange(GetStory(Caret.Par));
  const bool hasSubItems = std::ranges::any_of(items, [&](int par) { return LevelOf(*Pars[par]) > 0; });
  if (list.SingleLevel && hasSubItems) MakeMultilevel(*this, list, AgreedIndents(*this, list, story)[0]);
  const TLevelIndents agreed = AgreedIndents(*this, list, story);
  const std::vector<int32_t> marks = GetTypedMarks(*this, items);
  for (size_t item = 0; item < items.size(); item++) {
    const int par = items[item];
    int level = LevelOf(*Pars[par]);
    if (deriveLevels && !Pars[par]->GetList()) {
      const TParFormat& old = Pars[par]->Format;
      level = static_cast<int>(std::distance(indents.begin(), indents.find(old[ppLeftIndent] + old[ppFirstIndent])));
    }
    if (const int32_t typed = marks[item]; typed > 0) {
      const TDocPos caret = Caret;
      DeleteText(MakeParFragment(par, 0, typed));
      Caret = caret;
      if (Caret.Par == par) Caret.Offset = std::max(0, Caret.Offset - typed);
      Selection.ShiftInPar({par, 0}, typed, 0);
    }
    PutIntoList(*this, par, list, level, agreed);
  }
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

namespace {

int HighestLevel(const TDocModel& doc, const std::vector<int>& pars) {
  int highest = TAutoList::LevelCount;
  for (const int par : pars) highest = std::min(highest, LevelOf(*doc.Pars[par]));
  return highest;
}

bool HaveSubItems(const TDocModel& doc, const std::vector<int>& pars) {
  return std::ranges::any_of(pars, [&](int par) { return LevelOf(*doc.Pars[par]) > 0; });
}

// Paragraphs of the first level, and what stands below them, come into the list that they touch, or from which only
// parts of steps part them, whatever it would look like on the further ones.
TAutoList* FindTouchedList(TDocEditing& doc, const TAutoList& list, const std::vector<int>& pars,
                           const TEqualLists::TSkip& skip) {
  if (HighestLevel(doc, pars) > 0) return nullptr;
  TAutoList* found = nullptr;
  int above = pars.front() - 1;
  while (above > 0 && LevelOf(*doc.Pars[above]) > 0) above--;  // sub-items may have a list of their own
  for (const auto& [own, beside] : {std::pair(pars.front(), above),
                                    {pars.front(), FindStepBeyondParts(doc, pars.front(), -1)},
                                    {pars.back(), pars.back() + 1},
                                    {pars.back(), FindStepBeyondParts(doc, pars.back(), 1)}}) {
    if (beside < 0 || beside >= doc.Pars.Count() || doc.GetStory(own) != doc.GetStory(beside)) continue;
    if (doc.IsInTable(own) ? !doc.InSameCell(own, beside) : doc.IsInTable(beside)) continue;
    TAutoList* other = doc.Pars[beside]->GetList();
    if (!other || skip(*other) || doc.IsStyleList(*other)) continue;
    if (other->Equals(list)) return other;
    if (!found && FirstLevelOf(*other)->Equals(*FirstLevelOf(list))) found = other;
  }
  return found;
}

// Whether the numbers of two levels look alike, such as the (a) of a list and that of a contract's clauses.
bool CountAlike(const TAutoList& list, int level, const TAutoList& other, int otherLevel) {
  const TListLevel &a = list.Level(level), &b = other.Level(otherLevel);
  std::u16string text = a.NumberText;
  std::ranges::replace(text, static_cast<char16_t>(level), static_cast<char16_t>(otherLevel));
  return list.IsNumberedLevel(level) && a.NumberStyle == b.NumberStyle && text == b.NumberText &&
         a.CharFormat == b.CharFormat;
}

// Steps of another program or text, whose numbers say the same but stand a little elsewhere, or on another level, count
// with the two items between which they come. Those that stand further in are steps of the item above.
TAutoList* FindListAround(TDocEditing& doc, const TAutoList& list, const std::vector<int>& pars,
                          const TEqualLists::TSkip& skip) {
  const int above = pars.front() - 1, behind = pars.back() + 1;
  if (above < 0 || behind >= doc.Pars.Count()) return nullptr;
  TAutoList* other = doc.Pars[above]->GetList();
  if (!other || other != doc.Pars[behind]->GetList() || skip(*other) || doc.IsStyleList(*other)) return nullptr;
  if (doc.IsInTable(above) ? !doc.InSameCell(above, behind) : doc.IsInTable(pars.front())) return nullptr;
  constexpr int32_t halfStep = 180;
  const auto isFurtherIn = [&](int par) {
    const auto [first, left] = IndentsOf(doc.Pars[par]->Format);
    const auto [firstAround, leftAround] = IndentsOf(doc.Pars[behind]->Format);
    return first + left > firstAround + leftAround + halfStep;
  };
  const bool alike = CountAlike(list, HighestLevel(doc, pars), *other, LevelOf(*doc.Pars[behind])) &&
                     doc.Pars[pars.front()]->Format[ppOutlineLevel] == doc.Pars[behind]->Format[ppOutlineLevel];
  return alike && !isFurtherIn(pars.front()) ? other : nullptr;
}

// Sub-items that come right below an item of a list that has had none count there.
TAutoList* FindListWithoutSubItems(TDocEditing& doc, const TAutoList& list, const std::vector<int>& pars,
                                   const TEqualLists::TSkip& skip) {
  const int above = pars.front() - 1;
  if (HighestLevel(doc, pars) == 0 || above < 0 || doc.GetStory(above) != doc.GetStory(pars.front())) return nullptr;
  if (doc.IsInTable(above) ? !doc.InSameCell(above, pars.front()) : doc.IsInTable(pars.front())) return nullptr;
  TAutoList* other = doc.Pars[above]->GetList();
  const bool fits = other && !skip(*other) && !doc.IsStyleList(*other) &&
                    FirstLevelOf(*other)->Equals(*FirstLevelOf(list)) &&
                    !HaveSubItems(doc, doc.CollectListParagraphs(*other, 0, doc.Pars.Count() - 1));
  return fits ? other : nullptr;
}

// In a text of two columns, such as a contract in two languages, each column counts for itself: the equal list in the
// cells above, or else below.
TAutoList* FindListInColumn(TDocEditing& doc, const TAutoList& list, int par, const TEqualLists::TSkip& skip) {
  if (!doc.IsInTable(par)) return nullptr;
  const TTable table = doc.GetTable(par);
  const TTable::TCell own = table.CellAt(par);
  TAutoList* below = nullptr;
  TAutoList* above = nullptr;
  for (const TTable::TCell& cell : table.Cells) {
    if (cell.Index != own.Index || cell.Row == own.Row || (cell.Row > own.Row && (above || below))) continue;
    for (int item = cell.First; item <= cell.Last; item++) {
      TAutoList* other = doc.Pars[item]->GetList();
      if (!other || skip(*other) || doc.IsStyleList(*other) || !other->Equals(list)) continue;
      (cell.Row < own.Row ? above : below) = other;
    }
  }
  TAutoList* found = above ? above : below;
  return found && !IsListOfOtherCell(doc, *found, par, par) ? found : nullptr;
}

// "1.1": the number of an item above is a part of it.
bool NamesArticle(const TAutoList& list, int level) {
  return level > 0 && !list.SingleLevel && list.IsNumberedLevel(level) &&
         std::ranges::any_of(list.Level(level).NumberText, [&](char16_t c) { return c < level; });
}

// Clauses count below the article that they come to, also where its style has the list.
TAutoList* FindListOfArticles(const TDocEditing& doc, const TAutoList& pasted, const std::vector<int>& pars) {
  const int highest = HighestLevel(doc, pars);
  const int first = doc.GetStoryStart(doc.GetStory(pars.front()));
  bool named = NamesArticle(pasted, highest);  // and below which it is: the numbers may look otherwise there
  for (int par = pars.front() - 1; highest > 0 && par >= first; par--) {
    TAutoList* list = doc.Pars[par]->GetList();
    named &= list || doc.Pars[par]->Format[ppOutlineLevel] == BodyText;
    if (!list || LevelOf(*doc.Pars[par]) >= highest) continue;
    if (named && NamesArticle(*list, highest)) return list;
    if (doc.IsStyleList(*list)) return list->Equals(pasted, TAutoList::AnyStart) ? list : nullptr;
  }
  return nullptr;
}

// Copies name their lists by the handles.
TAutoList* FindSource(const TDocEditing& doc, const TAutoList& pasted) {
  TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(pasted.Id));
  const auto isOurs = [&](const auto& own) { return own.get() == list; };
  return list != &pasted && std::ranges::any_of(doc.AutoLists, isOurs) ? list : nullptr;
}

// Articles that were numbered by hand, in the list of a style, count with those among which they come.
TAutoList* FindStyleListCopied(const TDocEditing& doc, const TAutoList& pasted, const std::vector<int>& pars,
                               const TEqualLists::TSkip& skip) {
  TAutoList* list = FindSource(doc, pasted);
  if (!list || !doc.IsStyleList(*list) || !list->Equals(pasted)) return nullptr;
  const TFragment story = doc.GetStoryRange(doc.GetStory(pars.front()));
  for (const auto& [next, step] : {std::pair(pars.front() - 1, -1), {pars.back() + 1, 1}}) {
    for (int par = next; par >= story.Start.Par && par <= story.End.Par; par += step) {
      const TAutoList* other = doc.Pars[par]->GetList();
      if (other == list) return list;
      if (other && !skip(*other)) break;
    }
  }
  return nullptr;
}

// Steps that were cut still count with those that they left, also where other text has come between. What is still
// there was only copied.
TAutoList* FindListLeft(TDocEditing& doc, const TAutoList& pasted, const std::vector<int>& pars,
                        const TEqualLists& equal) {
  TAutoList* list = FindSource(doc, pasted);
  if (!list || doc.IsInTable(pars.front()) || !equal.IsNext(*list, RangesOf(doc, pars))) return nullptr;
  std::set<std::u16string> texts;
  for (const int par : pars) texts.insert(doc.Pars[par]->GetText());
  const std::vector<int> left = doc.CollectListParagraphs(*list, 0, doc.Pars.Count() - 1);
  const bool copied = std::ranges::any_of(left, [&](int par) { return texts.contains(doc.Pars[par]->GetText()); });
  return copied ? nullptr : list;
}

// The list of the next item before or behind some paragraphs that counts in the same way. A title on the way parts
// them; items that aren't headings are parted by any text. Deeper ones may have begun anew for themselves.
TAutoList* FindAlikeList(const TDocEditing& doc, const TPar& item, int par, int step) {
  const bool byStyle = StyleHasList(item);
  const int level = item.Format[ppOutlineLevel], parting = byStyle ? std::min(level, BodyText - 1) : level;
  const TFragment story = doc.GetStoryRange(doc.GetStory(item.GetIndex()));
  for (; par >= story.Start.Par && par <= story.End.Par; par += step) {
    const TPar& other = *doc.Pars[par];
    TAutoList* list = other.GetList();
    const bool alike =
        StyleHasList(other) == byStyle && (other.Format[ppOutlineLevel] < BodyText) == (level < BodyText);
    if (list && alike && list->Equals(*item.GetList(), TAutoList::AnyStart)) {
      if (other.Format[ppListLevel] <= item.Format[ppListLevel]) return list;
      continue;
    }
    const bool isTitle = other.GetStyle() && other.GetStyle()->StoredName == u"Title";
    if (isTitle || other.Format[ppOutlineLevel] <= parting) return nullptr;
  }
  return nullptr;
}

// Whether the list was over before a paragraph that is new there, as the a) and b) of a question are when the next one
// begins. Lists that went on across such items before the new ones came still do.
bool HasEnded(const TDocEditing& doc, const TAutoList& list, int par, const std::function<bool(int)>& isNew) {
  if (doc.IsInTable(par)) return false;
  const TFragment story = doc.GetStoryRange(doc.GetStory(par));
  const std::vector<int> items = doc.CollectListParagraphs(list, story.Start.Par, story.End.Par);
  const auto next = std::ranges::lower_bound(items, par);
  if (next == items.begin()) return false;
  const auto numbers = [&](int item) {
    const TAutoList* own = doc.Pars[item]->GetList();
    return own && own != &list && !own->IsAllBullets() ? own : nullptr;
  };
  std::set<const TAutoList*> since;
  for (int item = *(next - 1) + 1; item < par; item++) since.insert(numbers(item));
  since.erase(nullptr);
  for (int item = items.front(); item < items.back() && !since.empty(); item++) {
    if (!isNew(item)) since.erase(numbers(item));
  }
  for (int item = items.front() - 1; item >= story.Start.Par && !since.empty(); item--) {
    if (since.contains(numbers(item))) return true;
  }
  return false;
}

}  // namespace

void ContinueWithItems(TDocEditing& doc, const TParFormat& item, int firstPar, int lastPar) {
  const TAutoList& list = *TAutoList::FromHandle(static_cast<uint32_t>(item[ppList]));
  const int level = item[ppListLevel];
  if (item[ppOutlineLevel] < BodyText) return;  // chapters are numbered for themselves
  std::vector<int> items;
  for (int par = firstPar; par <= lastPar; par++) {
    const TAutoList* own = doc.Pars[par]->GetList();
    if (own == &list) continue;
    if (!own || LevelOf(*doc.Pars[par]) != 0) return;
    const int32_t style = own->Level(0).NumberStyle, wanted = list.Level(level).NumberStyle;
    if (style != wanted && !(IsBulletStyle(style) && IsBulletStyle(wanted))) return;
    items.push_back(par);
  }
  const TLevelIndents indents = AgreedIndents(doc, list, doc.GetStoryRange(doc.GetStory(firstPar)));
  const TPostActions after = doc.GetPostActions();
  const TDocPos caret = doc.Caret;
  for (const int par : items) PutIntoList(doc, par, list, level, indents);
  doc.Caret = caret;
  doc.GetPostActions().Caret = after.Caret;
  doc.GetPostActions().Selection = after.Selection;
}

bool LacksItsArticle(const TDocEditing& doc, const TAutoList& list, int first, int last) {
  return NamesArticle(list, HighestLevel(doc, doc.CollectListParagraphs(list, first, last)));
}

// A list that had no sub-items has them as they look in the list from which they come. True when it changed.
static bool TakeFurtherLevels(TDocEditing& doc, TAutoList& list, const TAutoList& source, const std::vector<int>& pars,
                              const TFragment& area) {
  if (!HaveSubItems(doc, pars) || doc.IsStyleList(list)) return false;
  if (HaveSubItems(doc, doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1))) return false;
  const TLevelIndents indents = AgreedIndents(doc, source, area);
  TAutoList definition;
  definition.AssignLevels(source);
  definition.Levels[0] = list.Levels[0];
  for (size_t level = 1; level < indents.size(); level++)
    SetIndents(definition.Levels[level].ParFormat, indents[level]);
  if (definition.Equals(list)) return false;
  doc.Commit(std::make_unique<TFormatAutoListOperation>(doc, list, definition));
  return true;
}

// File formats round the same indents in their own ways: 1 cm is 562 twips or 567. A list that differs from one of the
// document in nothing else, and in nothing that shows, becomes like that.
static void TakeRoundingOfDocument(const TDocEditing& doc, TAutoList& pasted,
                                   const std::function<bool(const TAutoList&)>& isPasted) {
  constexpr int32_t rounding = 10;
  for (const auto& other : doc.AutoLists) {
    if (isPasted(*other) || !other->Equals(pasted, TAutoList::StylesOnly)) continue;
    TAutoList rounded;
    rounded.AssignLevels(pasted);
    for (size_t i = 0; i < rounded.Levels.size(); i++) {
      const TListLevel& there = other->Levels[i];
      TListLevel& level = rounded.Levels[i];
      if (level.NumberStyle == nsNone) level = there;
      for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
        const int32_t wanted = there.ParFormat[indent];
        if (std::abs(int64_t{level.ParFormat[indent]} - wanted) <= rounding) level.ParFormat.Set(indent, wanted);
      }
    }
    if (rounded.Equals(*other)) return pasted.AssignLevels(rounded);
  }
}

// Each list that was pasted continues one that was there, or that came to a place served before. Lists that came
// together stay apart.
void MergePastedLists(TDocEditing& doc) {
  std::vector<std::vector<TAutoList*>> pasted = std::exchange(doc.PastedLists, {});
  if (pasted.empty()) return;
  std::ranges::reverse(pasted);  // the last place was served first
  const TFragment area = doc.EditedField ? doc.GetEditedFieldRange() : doc.GetMainTextRange();
  std::map<const TAutoList*, std::vector<int>> parsOf;
  for (const auto& lists : pasted) {
    for (const TAutoList* list : lists) parsOf[list];
  }
  std::vector<int> headings;
  for (int par = area.Start.Par; par <= area.End.Par; par++) {
    if (const auto own = parsOf.find(doc.Pars[par]->GetList()); own != parsOf.end()) own->second.push_back(par);
    if (doc.Pars[par]->Format[ppOutlineLevel] < BodyText) headings.push_back(par);
  }

  const TDocPos caret = doc.GetPostActions().Caret;
  const TCompoundFragment selection = doc.GetPostActions().Selection;
  const auto isPasted = [&](const TAutoList& list) { return parsOf.contains(&list); };
  for (const auto& lists : pasted) {
    for (TAutoList* list : lists) TakeRoundingOfDocument(doc, *list, isPasted);
  }
  std::set<int> newPars;
  for (const auto& own : parsOf) newPars.insert(own.second.begin(), own.second.end());
  const auto isNew = [&](int par) { return newPars.contains(par); };
  std::list<TEqualLists> kinds;
  std::map<const TAutoList*, TLevelIndents> agreed;  // what joins a list takes them, and so changes nothing about them
  for (const auto& lists : pasted) {
    std::vector<std::tuple<TEqualLists*, TAutoList*, const std::vector<int>*>> served;
    for (TAutoList* list : lists) {
      const std::vector<int>& pars = parsOf[list];
      if (pars.empty() || doc.IsStyleList(*list)) continue;
      auto kind = std::ranges::find_if(kinds, [&](const TEqualLists& known) { return known.Definition.Equals(*list); });
      if (kind == kinds.end()) {
        kind = kinds.emplace(kinds.end(), doc, *list, area, isPasted);
        kind->Headings = &headings;
        kind->Behind = caret.Offset == 0 ? caret.Par : -1;
      }
      TAutoList* neighbour = FindListWithoutSubItems(doc, *list, pars, isPasted);
      if (!neighbour) neighbour = FindListOfArticles(doc, *list, pars);
      if (!neighbour) neighbour = FindStyleListCopied(doc, *list, pars, isPasted);
      const auto isOver = [&](const TAutoList& other) {
        return isPasted(other) || HasEnded(doc, other, pars.front(), isNew);
      };
      if (!neighbour) neighbour = FindTouchedList(doc, *list, pars, isOver);
      int deeper = 0;  // than in the text from which they come
      if (!neighbour && (neighbour = FindListAround(doc, *list, pars, isOver)))
        deeper = LevelOf(*doc.Pars[pars.back() + 1]) - HighestLevel(doc, pars);
      if (!neighbour) neighbour = FindListInColumn(doc, *list, pars.front(), isPasted);
      if (!neighbour && doc.Pars[pars.front()]->Format[ppOutlineLevel] < BodyText) {  // however long the chapters are
        TAutoList* above = FindAlikeList(doc, *doc.Pars[pars.front()], pars.front() - 1, -1);
        const auto isAbove = [&](const auto& other) { return std::get<TAutoList*>(other) == above; };
        if (above && above->Equals(*list) && !isPasted(*above) && std::ranges::none_of(served, isAbove))
          neighbour = above;
      }
      if (!neighbour) neighbour = kind->FindNear(RangesOf(doc, pars));
      if (!neighbour) neighbour = FindListLeft(doc, *list, pars, *kind);
      if (neighbour && HasEnded(doc, *neighbour, pars.front(), isNew)) neighbour = nullptr;
      served.emplace_back(&*kind, neighbour ? neighbour : list, &pars);
      if (!neighbour) continue;
      if (deeper == 0 && TakeFurtherLevels(doc, *neighbour, *list, pars, area)) agreed.erase(neighbour);
      const auto indents = agreed.try_emplace(neighbour);
      if (indents.second) indents.first->second = AgreedIndents(doc, *neighbour, area);
      TAutoList* own = nullptr;  // of the steps of one clause whose numbers the neighbour doesn't have
      for (const int par : pars) {
        const int level = LevelOf(*doc.Pars[par]);
        const int wanted = std::min(level + deeper, TAutoList::LevelCount - 1);
        if (list->IsNumberedLevel(level) && doc.BuildLevelNumberText(*neighbour, wanted).empty()) {
          if (!own) (own = doc.NewAutoList())->AssignLevels(*list);
          FormatEachParagraph(doc, doc.GetParRange(par), {{ppList, static_cast<int32_t>(own->Handle())}});
          continue;
        }
        own = nullptr;
        const bool staysBullet = list->IsBulletLevel(level) && !neighbour->IsBulletLevel(wanted);
        if (!staysBullet) PutIntoList(doc, par, *neighbour, wanted, indents.first->second);
      }
    }
    for (const auto& [kind, list, pars] : served) {
      for (const int par : *pars) kind->Add(*list, par);
    }
  }
  doc.GetPostActions().Caret = caret;
  doc.GetPostActions().Selection = selection;
}

void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar) {
  // The a) and b) of a question, and the steps of a chapter, stay its own when it takes them along.
  const auto isOfMovedItem = [&](const TAutoList& list) {
    const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
    int parent = firstPar;
    while (parent < items.front() && !doc.Pars[parent]->GetList() &&
           doc.Pars[parent]->Format[ppOutlineLevel] == BodyText)
      parent++;
    return parent < items.front() && items.back() <= lastPar;
  };
  std::map<const TAutoList*, TAutoList*> joined;
  for (int par = firstPar; par <= lastPar; par++) {
    TAutoList* own = doc.Pars[par]->GetList();
    if (!own || own->IsAllBullets()) continue;
    const auto [entry, isNew] = joined.try_emplace(own, own);
    if (isNew && !isOfMovedItem(*own)) {
      TAutoList* before = FindAlikeList(doc, *doc.Pars[par], firstPar - 1, -1);
      TAutoList* behind = FindAlikeList(doc, *doc.Pars[par], lastPar + 1, 1);
      if (before != own && behind != own && (before || behind)) entry->second = before ? before : behind;
    }
    if (entry->second != own)
      FormatEachParagraph(doc, doc.GetParRange(par), {{ppList, static_cast<int32_t>(entry->second->Handle())}});
  }
}

bool TDocEditing::ListCoveredBySelection(const TAutoList& list, int32_t level) {
  std::vector<int> pars = CollectListParagraphs(list, 0, Pars.Count() - 1);
  if (pars.empty()) return false;
  if (level != Unset && !list.SingleLevel) std::erase_if(pars, [&](int par) { return LevelOf(*Pars[par]) != level; });
  const TCompoundFragment ranges = NewSelectionFragment(*this);
  return std::all_of(pars.begin(), pars.end(), [&](int par) {
    return std::any_of(ranges.begin(), ranges.end(),
                       [&](const TFragment& range) { return range.Start.Par <= par && par <= range.End.Par; });
  });
}

namespace {

// The indents of a neighbour that is in no list, or else of the style.
std::pair<int32_t, int32_t> PlainIndentsNear(TDocEditing& doc, int first, int last) {
  const TFragment story = doc.GetStoryRange(doc.GetStory(first));
  const int32_t style = doc.Pars[first]->Format[ppStyle];
  const auto plain = [&](int par) {
    return !doc.Pars[par]->GetList() && doc.Pars[par]->Format[ppStyle] == style && !doc.IsRowEnd(par);
  };
  if (first > story.Start.Par && plain(first - 1)) return IndentsOf(doc.Pars[first - 1]->Format);
  if (last < story.End.Par && plain(last + 1)) return IndentsOf(doc.Pars[last + 1]->Format);
  for (int par = first - 1; par >= story.Start.Par; par--) {
    if (plain(par)) return IndentsOf(doc.Pars[par]->Format);
  }
  for (int par = last + 1; par <= story.End.Par; par++) {
    if (plain(par)) return IndentsOf(doc.Pars[par]->Format);
  }
  TParFormat format = DefaultParFormat();
  if (const TStyle* own = doc.Pars[first]->GetStyle()) own->ResolveFormat(nullptr, &format);
  return IndentsOf(format);
}

}  // namespace

void RemoveListFormat(TDocEditing& doc, const TCompoundFragment& ranges) {
  bool changed = false;
  for (const TFragment& range : ranges) {
    for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
      const TParFormat old = doc.Pars[first]->Format;
      const auto same = [&](int par) {
        return doc.Pars[par]->Format[ppList] == old[ppList] && doc.Pars[par]->Format[ppStyle] == old[ppStyle];
      };
      for (last = first; last < range.End.Par && same(last + 1);) last++;
      const TStyle* style = doc.Pars[first]->GetStyle();
      if (!doc.Pars[first]->GetList() || (style && style->HasList())) continue;
      TParFormat request;
      request.Set(ppList, 0);
      request.Set(ppListLevel, 0);
      if (!doc.StateFlags[sfConvertingListToText]) SetIndents(request, PlainIndentsNear(doc, first, last));
      FormatEachParagraph(doc, TFragment{{first, 0}, doc.GetParEndPos(last)}, request);
      changed = true;
    }
  }
  if (!changed) return;
  doc.GetPostActions().Selection = doc.Selection;
  doc.GetPostActions().Caret = doc.Caret;
}

namespace {

// Whether a list counts headings only and the paragraph isn't one, or the other way round: numbered steps don't go on
// with the number of the title above them.
TEqualLists::TSkip CountsOthers(const TDocEditing& doc, int par) {
  const auto isHeading = [&doc](int item) { return doc.Pars[item]->Format[ppOutlineLevel] < BodyText; };
  return [&doc, isHeading, wanted = isHeading(par)](const TAutoList& list) {
    const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
    return std::ranges::none_of(items, [&](int item) { return isHeading(item) == wanted; });
  };
}

// To continue; null for none.
TAutoList* FindNeighbourList(TDocEditing& doc, const TAutoList& definition, TCompoundFragment ranges) {
  for (TFragment& range : ranges) range = {{range.Start.Par, 0}, doc.GetParEndPos(range.End.Par)};
  ranges.Normalize();
  const TStory story = doc.GetStory(ranges.Last().End.Par);
  const bool edited = story == stHeadersFooters && doc.EditedField;
  const TFragment text = edited ? doc.GetEditedFieldRange() : doc.GetStoryRange(story);
  std::vector<int> headings;
  for (int par = text.Start.Par; par <= text.End.Par; par++) {
    if (doc.Pars[par]->Format[ppOutlineLevel] != BodyText) headings.push_back(par);
  }
  const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
  const auto countsOthers = definition.SingleLevel ? CountsOthers(doc, first) : nullptr;
  const auto skip = [&](const TAutoList& list) {
    return (countsOthers && countsOthers(list)) || (doc.IsInTable(first) && IsListOfOtherCell(doc, list, first, last));
  };
  TEqualLists lists(doc, definition, text, skip,
                    definition.SingleLevel ? TEqualLists::FirstLevel : TEqualLists::AllLevels);
  lists.Headings = &headings;
  TAutoList* found = lists.FindNear(ranges);
  if (!found) found = lists.FindOfHeadingsAbove(first);
  const bool ended = found && !found->IsAllBullets() && HasEnded(doc, *found, first, [](int) { return false; });
  return ended ? nullptr : found;
}

}  // namespace

void FormatAutoList(TDocEditing& doc, TAutoList& list, const TAutoList& definition) {
  TAutoList old;
  old.AssignLevels(list);
  if (list.Equals(definition)) return;
  const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  if (definition.SingleLevel && std::ranges::any_of(items, [&](int par) { return LevelOf(*doc.Pars[par]) > 0; }))
    return FormatAutoList(doc, list, *WithFurtherLevels(definition, IndentsOf(definition.Level(0).ParFormat)));
  doc.Commit(std::make_unique<TFormatAutoListOperation>(doc, list, definition));
  const TLevelIndents agreed = AgreedIndents(doc, list, doc.GetDocumentRange());
  for (const int par : items) {
    const int level = LevelOf(*doc.Pars[par]);
    const TParFormat& format = list.Level(level).ParFormat;
    if (old.SingleLevel != list.SingleLevel || IndentsOf(old.Level(level).ParFormat) != IndentsOf(format)) {
      doc.FormatParagraphs(doc.GetParRange(par), format);
    } else if (!StyleHasList(*doc.Pars[par])) {
      PutIntoList(doc, par, list, level, agreed);
    }
  }
  doc.GetPostActions().Selection = doc.Selection;
  doc.GetPostActions().Caret = doc.Caret;
}

bool TDocEditing::FormatListLevel(bool larger, bool apply) {
  constexpr int32_t LeastStep = 4, Smallest = 8, Largest = 144;  // half-points
  std::map<uint32_t, std::set<int>> used;                        // levels, by list
  for (const TFragment& range : NewSelectionFragment(*this)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (const TAutoList* list = Pars[par]->GetList()) used[list->Handle()].insert(LevelOf(*Pars[par]));
    }
  }
  // A level without a size of its own has those of its paragraphs' marks.
  const auto sizeOf = [&](const TAutoList& list, int level) {
    int32_t size = list.Level(level).CharFormat[cpSize];
    if (size != Unset) return size;
    for (const int par : CollectListParagraphs(list, 0, Pars.Count() - 1)) {
      if (LevelOf(*Pars[par]) != level) continue;
      const int32_t mark = MarkFormat(*Pars[par])[cpSize];
      size = size == Unset ? mark : larger ? std::max(size, mark) : std::min(size, mark);
    }
    return size;
  };
  bool changes = false;
  for (const auto& [handle, levels] : used) {
    TAutoList& list = *TAutoList::FromHandle(handle);
    TAutoList definition;
    definition.AssignLevels(list);
    for (const int level : levels) {
      const int32_t size = sizeOf(list, level), step = std::max(LeastStep, MulDiv(size, 15, 100));
      const int32_t next = larger ? std::min(size + step, Largest) : std::max(size - step, Smallest);
      if (larger ? next > size : next < size) definition.Levels[static_cast<size_t>(level)].CharFormat[cpSize] = next;
    }
    if (definition.Equals(list)) continue;
    changes = true;
    if (apply) Commit(std::make_unique<TFormatAutoListOperation>(*this, list, definition));
  }
  return changes;
}

namespace {

// The selection gets its own copy.
void SplitAutoList(TDocEditing& doc, const TAutoList& list) {
  const std::map<int, TLevelFormats> formats = GetListLevelFormats(doc, list);
  TAutoList* copy = doc.NewAutoList();
  copy->AssignWithPictures(list, doc);
  doc.ApplyAutoList(*copy);
  for (const int par : doc.CollectListParagraphs(*copy, 0, doc.Pars.Count() - 1)) {
    const auto common = formats.find(LevelOf(*doc.Pars[par]));
    if (common == formats.end()) continue;
    doc.FormatParagraphs(doc.GetParRange(par), common->second.Par);
    doc.FormatParText(par, doc.GetParLength(par) - 1, doc.GetParLength(par), common->second.Mark);
  }
}

void RemoveAutoList(TDocEditing& doc, const TAutoList& list) {
  const std::vector<int> pars = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  std::vector<std::pair<int32_t, int32_t>> indents;
  for (const int par : pars) indents.push_back(IndentsOf(doc.Pars[par]->Format));
  TStyleChange change(doc.Styles);
  for (int i = 0; i < doc.Styles.Count(); i++) {
    if (doc.Styles[i]->ParFormat[ppList] != static_cast<int32_t>(list.Handle())) continue;
    change.Styles[i]->ParFormat.Set(ppList, 0);
    change.Styles[i]->ParFormat.Set(ppListLevel, Unset);
    change.Changed(i);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
  if (pars.empty()) return;
  RemoveListFormat(doc, RangesOf(doc, pars));
  for (size_t i = 0; doc.StateFlags[sfConvertingListToText] && i < pars.size(); i++) {
    TParFormat request{{ppList, 0}, {ppListLevel, 0}};  // whatever their style says
    SetIndents(request, indents[i]);
    doc.FormatParagraphs(doc.GetParRange(pars[i]), request);
  }
  doc.GetPostActions().Selection.Reset();
  doc.GetPostActions().Caret =
      doc.GetStory(pars[0]) == doc.GetStory(doc.Caret.Par) && !doc.EditedField ? TDocPos{pars[0], 0} : doc.Caret;
}

// What the numbers show becomes ordinary text.
void ConvertListNumbersToText(TDocEditing& doc, const TAutoList& list) {
  doc.RenumberLists();
  std::vector<std::pair<int, TTextBlock>> numbers;
  for (const int par : doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1)) {
    const TPar* number = doc.Pars[par]->NumberPar.get();
    if (!number || number->Length() == 0) continue;
    TContent& text = numbers.emplace_back(par, TTextBlock()).second.Tail;
    text.AddFormat(DefaultCharFormat(), TCharFormat());
    for (const TContentItem& item : number->Content) {
      if (item.IsText()) {
        text.AddText(item.Text);
      } else if (item.IsTag(tkShape)) {
        TShape* picture = doc.Shapes.Add(CopyShape(*TShape::FromHandle(item.Value), doc));
        picture->Props.UniformScale = false;
        picture->Props.ScaleX = picture->Props.ScaleY = number->PictureScale;
        text.AddTag(tkShape, picture->Handle());
      } else {
        text.AddTag(item.Kind, item.Value);
      }
    }
    text.AddFormat(DefaultCharFormat(), TCharFormat());  // the paragraph's own tags count from there
  }
  TDocPos caret = doc.Caret;
  for (auto& [par, block] : numbers) {
    if (caret.Par == par) caret.Offset += block.Tail.Length();
    if (TField* dropCap = doc.Pars[par]->GetDropCap()) RemoveDropCap(doc, *dropCap);
    doc.InsertBlock(std::move(block), {par, 0});
  }
  doc.Selection.Reset();
  doc.Caret = caret;
  const TFlagScope keepIndents(doc, {sfConvertingListToText});
  RemoveAutoList(doc, list);
  doc.GetPostActions().Selection.Reset();
  doc.GetPostActions().Caret = doc.Caret;
}

// The list in which a paragraph finds itself on another level. Bullets among numbers are a list of their own: an item
// that leaves them counts with the numbers, and one that comes to stand among them becomes a bullet. Those that move
// together, from a first paragraph on, stay to each other as they were.
TAutoList* ListOnLevel(const TDocModel& doc, int par, int level, int firstMoved) {
  TAutoList *own = doc.Pars[par]->GetList(), *joined = nullptr;
  const bool inwards = level > doc.Pars[par]->Format[ppListLevel];
  const int first = doc.GetStoryStart(doc.GetStory(par));
  for (int before = par - 1; before >= first && doc.Pars[before]->EndsWithMark(scParEnd); before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    const int32_t there = doc.Pars[before]->Format[ppListLevel];
    if (!list) break;
    if (there < level) return inwards && joined && list == own ? joined : own;
    if (there > level || joined) continue;
    joined = list;
    if (!inwards) return before >= firstMoved ? own : joined;
  }
  return own;
}

// Sub-items look like those of the items before: a), where the list itself would have 2.1.
TAutoList* ListLikeEarlierSubItems(TDocEditing& doc, int par, int level) {
  TAutoList* own = doc.Pars[par]->GetList();
  const std::vector<int> items = doc.CollectListParagraphs(*own, doc.GetStoryStart(doc.GetStory(par)), par);
  for (int before = par - 1; before > items.front(); before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    if (!list || LevelOf(*doc.Pars[before]) != level) continue;
    if (list == own || list->IsBulletLevel(level) || doc.IsStyleList(*list)) return list;
    TAutoList* anew = doc.NewAutoList();
    anew->AssignWithPictures(*list, doc);
    return anew;
  }
  return own;
}

// One level deeper or higher, for the paragraphs of the ranges that are in a list. They take the indents that the user
// has given to all paragraphs of their new level.
void StepListLevel(TDocEditing& doc, const TCompoundFragment& ranges, int delta) {
  const auto key = [&](int par) { return std::pair(doc.Pars[par]->GetList(), doc.Pars[par]->Format[ppListLevel]); };
  std::map<std::pair<TAutoList*, int32_t>, std::map<std::pair<int32_t, int32_t>, int>> used;  // indents, how often
  const auto count = [&](int first, int last, int by) {
    for (int par = first; par <= last; par++) {
      if (!doc.Pars[par]->GetList()) continue;
      auto& indents = used[key(par)];
      const auto own = indents.try_emplace(IndentsOf(doc.Pars[par]->Format)).first;
      if ((own->second += by) == 0) indents.erase(own);
    }
  };
  count(0, doc.Pars.Count() - 1, 1);
  const auto step = [&](int first, int last) {
    const TFragment run{{first, 0}, doc.GetParEndPos(last)};
    const int level = doc.Pars[first]->Format[ppListLevel] + delta;
    if (!doc.Pars[first]->GetList() || level < 0 || level >= TAutoList::LevelCount) return;
    TAutoList* list = ListOnLevel(doc, first, level, ranges[0].Start.Par);
    if (delta > 0 && list == doc.Pars[first]->GetList() && !doc.IsStyleList(*list))
      list = ListLikeEarlierSubItems(doc, first, level);
    const TStyle* own = doc.Pars[first]->GetStyle();
    if (const int style = doc.Styles.IndexOfListLevel(list->Handle(), level); style >= 0 && own->HasList())
      return doc.ApplyStyle(run, style);
    if (list->SingleLevel && level > 0) MakeMultilevel(doc, *list, IndentsOf(doc.Pars[first]->Format));
    TParFormat request = list->Level(level).ParFormat;
    if (const auto& indents = used[{list, level}]; indents.size() == 1) SetIndents(request, indents.begin()->first);
    request.Set(ppList, list->Handle());
    request.Set(ppListLevel, level);
    doc.FormatParagraphs(run, request);
  };
  int done = -1;  // two ranges may share a paragraph
  for (const TFragment& range : ranges) {
    for (int first = std::max(range.Start.Par, done + 1); first <= range.End.Par; first = done + 1) {
      for (done = first; done < range.End.Par && key(done + 1) == key(first);) done++;
      count(first, done, -1);
      step(first, done);
      count(first, done, 1);
    }
  }
}

// What the items were before each of the steps that followed each other.
struct TLevelSteps {
  struct TStep {
    int Delta;
    std::vector<std::pair<int, TParFormat>> Items;
  };
  std::vector<TStep> Steps;
};

// The way back is the way there, whatever list an item joined on it.
void StepOrTakeBack(TDocEditing& doc, const TCompoundFragment& ranges, int delta) {
  TLevelSteps past = Recall<TLevelSteps>(doc).value_or(TLevelSteps());
  TLevelSteps::TStep now{delta, {}};
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) now.Items.emplace_back(par, doc.Pars[par]->Format);
  }
  const auto isSamePar = [](const auto& a, const auto& b) { return a.first == b.first; };
  if (!past.Steps.empty() && past.Steps.back().Delta == -delta &&
      std::ranges::equal(past.Steps.back().Items, now.Items, isSamePar)) {
    for (const auto& [par, format] : past.Steps.back().Items) doc.SetParFormat(par, format);
    past.Steps.pop_back();
  } else {
    StepListLevel(doc, ranges, delta);
    const auto hasOtherStyle = [&](const auto& item) {
      return doc.Pars[item.first]->Format[ppStyle] != item.second[ppStyle];
    };
    if (std::ranges::any_of(now.Items, hasOtherStyle)) return;  // its way back is that of the styles
    past.Steps.push_back(std::move(now));
  }
  Remember(doc, std::move(past));
}

// "Il comprend :" begins numbers of its own, unless the list behind is that already.
bool AreIntroduced(const TDocEditing& doc, const TAutoList& definition, const std::vector<int>& items) {
  if (items.empty() || definition.IsAllBullets()) return false;
  const TFragment story = doc.GetStoryRange(doc.GetStory(items.front()));
  if (items.front() == story.Start.Par || !IntroducesList(doc, items.front() - 1)) return false;
  const TAutoList* behind = items.back() < story.End.Par ? doc.Pars[items.back() + 1]->GetList() : nullptr;
  return !behind || doc.CollectListParagraphs(*behind, story.Start.Par, story.End.Par).front() < items.front();
}

TAutoList& ContinuedOrNew(TDocEditing& doc, const TAutoList& definition) {
  const bool begins = AreIntroduced(doc, definition, GetItemsToBe(doc));
  TAutoList* found = begins ? nullptr : FindNeighbourList(doc, definition, NewSelectionFragment(doc));
  if (found) return *found;
  TAutoList& list = *doc.NewAutoList();
  list.AssignWithPictures(definition, doc);
  return list;
}

// The list of the item to which a sub-item belongs.
TAutoList* ListOfParent(const TDocEditing& doc, int par) {
  const int first = doc.GetStoryStart(doc.GetStory(par)), level = LevelOf(*doc.Pars[par]);
  for (int before = par - 1; before >= first && doc.Pars[before]->EndsWithMark(scParEnd); before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    if (list && LevelOf(*doc.Pars[before]) < level) return list;
  }
  return nullptr;
}

// Sub-items count with the item above them when it is numbered in the wanted way, unless they do already: then they are
// to look different from now on.
TAutoList& ListToApply(TDocEditing& doc, const TAutoList& definition) {
  const std::vector<int> items = GetItemsToBe(doc);
  if (!definition.SingleLevel || items.empty()) return ContinuedOrNew(doc, definition);
  const auto levelOf = [&](int par) { return LevelOf(*doc.Pars[par]); };
  const int highest = *std::ranges::min_element(items, {}, levelOf);
  if (levelOf(highest) == 0) {
    const bool begins = AreIntroduced(doc, definition, items);
    TAutoList* touched = begins || HaveSubItems(doc, items)
                             ? nullptr
                             : FindTouchedList(doc, definition, items, CountsOthers(doc, items.front()));
    return touched ? *touched : ContinuedOrNew(doc, definition);
  }
  TAutoList* parents = ListOfParent(doc, highest);
  const bool bullets = definition.IsBulletLevel(0);
  const auto fits = [&](int par) {
    return doc.Pars[par]->GetList() != parents && parents->IsBulletLevel(levelOf(par)) == bullets;
  };
  if (parents && !doc.IsStyleList(*parents) && FirstLevelOf(*parents)->Equals(*FirstLevelOf(definition)) &&
      std::ranges::all_of(items, fits)) {
    return *parents;
  }
  const auto [first, left] = IndentsOf(doc.Pars[highest]->Format);
  return ContinuedOrNew(doc, *ForSubItems(definition, levelOf(highest), first + left));
}

}  // namespace

// --- The actions

void TDocActions::ApplyOwnList(TAutoList& list) {
  Run(daApplyAutoList, [&] { CarryPictures(doc_, Target(), [&] { doc_.ApplyAutoList(list); }); });
}

void TDocActions::FormatListLevel(bool larger) {
  Run(daFormatListLevel, [&] { doc_.FormatListLevel(larger, true); });
}

// Numbers alone in cells that are too narrow for their indents stand at the edge: other programs would wrap them.
static std::unique_ptr<TAutoList> FitToCells(TDocEditing& doc, const TAutoList& definition) {
  auto fitted = std::make_unique<TAutoList>();
  fitted->AssignLevels(definition);
  const std::vector<int> items = GetItemsToBe(doc);
  const int32_t indent = definition.Level(0).ParFormat[ppLeftIndent];
  const bool areNarrow = !items.empty() && std::ranges::all_of(items, [&](int par) {
    return doc.IsInTable(par) && doc.GetParLength(par) == 1 && GetPictureRoom(doc, par).cx <= indent;
  });
  if (!areNarrow) return fitted;
  SetIndents(fitted->Levels[0].ParFormat, {});
  fitted->Levels[0].Follow = followNothing;
  return fitted;
}

void TDocActions::ApplyAutoList(const TAutoList& definition) {
  const auto apply = [&] { doc_.ApplyAutoList(ListToApply(doc_, *FitToCells(doc_, definition))); };
  Run(daApplyAutoList, [&] { CarryPictures(doc_, Target(), apply); });
}

void TDocActions::RemoveListFormat() {
  const auto remove = [&] { ::RemoveListFormat(doc_, NewSelectionFragment(doc_)); };
  Run(daRemoveListFormat, [&] { CarryPictures(doc_, Target(), remove); });
}

void TDocActions::StepListLevel(int delta) {
  const auto step = [&] { StepOrTakeBack(doc_, NewSelectionFragment(doc_), delta); };
  Run(
      daStepParProperty, [&] { CarryPictures(doc_, Target(), step); }, ukList);
}

void TDocActions::FormatAutoList(TAutoList& list, const TAutoList& definition) {
  Run(daFormatAutoList, [&] { ::FormatAutoList(doc_, list, definition); });
}

void TDocActions::SplitAutoList(const TAutoList& list) {
  Run(daSplitAutoList, [&] { ::SplitAutoList(doc_, list); });
}

void TDocActions::RemoveAutoList(const TAutoList& list) {
  Run(daRemoveAutoList, [&] { ::RemoveAutoList(doc_, list); });
}

void TDocActions::ListNumbersToText(const TAutoList& list) {
  Run(daListNumbersToText, [&] { ConvertListNumbersToText(doc_, list); });
}
