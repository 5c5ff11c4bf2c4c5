/*
 * Decides which list new items should continue, from how near, how alike and how parted the lists
 * around them are. FindNeighbourList collects the equal lists of a story in a TEqualLists, asks it
 * for a near one and then for one of the headings above, and drops a result that was already over.
 * FindTouchedList goes a shorter way: it looks just at the items that the paragraphs touch, or
 * from which parts of steps separate them.
 */
#include "editing/formatting/NearLists.h"

#include <algorithm>
#include <climits>
#include <set>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"
#include "foundation/text/Text.h"

bool IntroducesList(const TDocModel& doc, int par) {
  std::u16string text = doc.Pars[par]->GetText();
  // The last character is taken off so that a colon in front of it can be found; the text must
  // have at least one.
  text.pop_back();
  TrimSpacesW(text);
  return !doc.Pars[par]->GetList() && text.ends_with(u':');
}

int FindStepBeyondParts(const TDocEditing& doc, int place, int direction) {
  if (doc.IsInTable(place)) return -1;
  constexpr int siCaption = 34;
  const auto edgeOf = [](const TPar& par) {
    // With a hanging indent the first line is the edge: left 720 and first -360 give 360. Left 720
    // and first 200 give 720.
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
    if (IsHeading(par) || isClause) return -1;  // which has steps of its own
    if (doc.IsInTable(index) || (list && (LevelOf(par) > 0 || list->IsAllBullets())) || (!list && isPicture(par))) {
      parts = true;
    } else if (list) {
      // An item counts only when more than blank lines and captions stood between, and no note
      // reaches further left than it does. With a note at 720 a step at 360 is found; with a note
      // at 300 it isn't.
      return parts && edge >= edgeOf(par) ? index : -1;
    } else if (!isBlank(par) && (index == story.Start.Par || !isCaption(par, *doc.Pars[index - 1]))) {
      edge = std::min(edge, edgeOf(par));
      // A line with a colon ends the search only while no other part has been passed on the way
      // up; further away it is a note like others. A note at the margin ends it in either
      // direction.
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

TEqualLists::TEqualLists(TDocEditing& doc, const TAutoList& definition, const TFragment& story, const TSkip& skip,
                         TCompare compare)
    : Definition(definition),
      doc_(doc),
      anyDistance_(definition.IsAllBullets() || doc.GetStory(story.Start.Par) == stHeadersFooters) {
  // A running total: entry n counts the sub-items in front of paragraph n, so Distance needs no
  // loop. The total behind the last paragraph is stored too, which is why there are two entries
  // more than End.Par.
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
    // Comparing and skipping may go through the whole document, so they run once for each list, at
    // its first paragraph.
    if (known.second)
      known.first->second = (compare == FirstLevel ? *FirstLevelOf(*list) : *list).Equals(definition) &&
                            !doc.IsStyleList(*list) && !(skip && skip(*list));
    if (known.first->second) Add(*list, par);
  }
}

void TEqualLists::Add(TAutoList& list, int par) {
  listAt_[par] = &list;
  TPlaces& places = places_[&list];
  // Pars stays sorted, and next points behind the new one. Between two others, the old gap gives
  // way to two: with 10 and 20 there and no sub-items, adding 14 takes away 10 and counts 4 and 6,
  // so Gaps goes from 1 to 2 and GapSum stays 10.
  const auto next = places.Pars.insert(std::ranges::lower_bound(places.Pars, par), par) + 1;
  const int* before = next - places.Pars.begin() > 1 ? &*(next - 2) : nullptr;
  const int* behind = next != places.Pars.end() ? &*next : nullptr;
  if (before && behind) places.CountGap(Distance(*before, *behind), -1);
  if (before) places.CountGap(Distance(*before, par), 1);
  if (behind) places.CountGap(Distance(par, *behind), 1);
  // This never shrinks, even when the reach of a list does: it only bounds the searches, and
  // isNear checks the present reach.
  farthest_ = std::max(farthest_, Reach(places));
}

// An item directly below the ranges comes first, unless one stands directly above them. Then come
// the step beyond its parts, the items up to the end of the ranges from the last one upwards, and
// those behind. The ranges must be sorted and not empty.
TAutoList* TEqualLists::FindNear(const TCompoundFragment& ranges) const {
  const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
  const auto isNear = [&](int par, const TAutoList* list) {
    if (!anyDistance_ && doc_.IsInTable(par) != doc_.IsInTable(first)) return false;  // each counts for itself
    // The first range that ends at par or behind it. If it starts no later than par, par is
    // inside; otherwise par lies in front of it and behind the range before it.
    const auto next = std::ranges::lower_bound(ranges, par, {}, [](const TFragment& range) { return range.End.Par; });
    if (next != ranges.end() && next->Start.Par <= par) return false;  // it is in the ranges
    const TPlaces& places = places_.at(list);
    const int place = (next != ranges.end() ? next : next - 1)->Start.Par;
    if (IsParted(places, par, place) || CountsRowsOfOtherTable(places, place)) return false;
    // An item above a range may be as far away as the list reaches, while one below has to follow
    // at a distance of 1, unless any distance will do.
    const int reach = Reach(places);
    return (next != ranges.end() && Distance(par, next->Start.Par) <= reach) ||
           (next != ranges.begin() && Distance((next - 1)->End.Par, par) <= (anyDistance_ ? reach : 1));
  };
  const auto next = listAt_.find(last + 1);
  if (next != listAt_.end() && Adjoin(last, last + 1) && !listAt_.contains(first - 1) && isNear(last + 1, next->second))
    return next->second;
  const auto step = listAt_.find(FindStepBeyondParts(doc_, first, -1));
  if (step != listAt_.end()) return step->second;
  const auto behind = listAt_.upper_bound(last);
  bool passed = false;  // a nearer list: one further up that is over doesn't go on behind it
  for (auto at = behind; at != listAt_.begin();) {
    --at;
    const TPlaces& places = places_.at(at->second);
    if (Distance(at->first, first) > farthest_) break;
    // Once an item above the ranges was passed without a match, a list counts only if it has an
    // item at first or behind it.
    if (passed && places.Pars.back() < first) continue;
    if (isNear(at->first, at->second)) return at->second;
    passed |=
        at->first < first && doc_.IsInTable(at->first) == doc_.IsInTable(first) && !IsParted(places, at->first, first);
  }
  for (auto at = behind; at != listAt_.end() && Distance(last, at->first) <= farthest_; ++at) {
    if (isNear(at->first, at->second)) return at->second;
  }
  return nullptr;
}

TAutoList* TEqualLists::FindOfHeadingsAbove(int par) const {
  // There is no item above the first key, so the search can stop there. Headings of the same level
  // outside these lists are passed over; a higher one ends it.
  const int level = doc_.Pars[par]->Format[ppOutlineLevel], first = listAt_.empty() ? par : listAt_.begin()->first;
  for (int above = par - 1; level < BodyText && above >= first; above--) {
    const int other = doc_.Pars[above]->Format[ppOutlineLevel];
    const auto at = listAt_.find(above);
    if (other < level) return nullptr;
    if (other == level && at != listAt_.end()) return at->second;
  }
  return nullptr;
}

void TEqualLists::TPlaces::CountGap(int distance, int by) {
  if (distance <= 1) return;
  Gaps += by;
  GapSum += by * distance;
}

int TEqualLists::Distance(int first, int second) const {
  if (second <= first) return 0;
  // Only sub-items strictly between the two are taken off: from 10 to 14, with sub-items at 11 and
  // 12, the distance is 2.
  return second - first - subItemsBefore_[static_cast<size_t>(second)] +
         subItemsBefore_[static_cast<size_t>(first) + 1];
}

bool TEqualLists::Adjoin(int par, int next) const {
  return doc_.IsInTable(par) ? doc_.InSameCell(par, next) : !doc_.IsInTable(next);
}

bool TEqualLists::HoldHeading(std::pair<int, int> pars) const {
  if (!Headings || anyDistance_) return false;
  const auto heading = std::ranges::lower_bound(*Headings, pars.first);
  return heading != Headings->end() && *heading <= pars.second;
}

bool TEqualLists::IsParted(const TPlaces& places, int par, int place) const {
  return HoldHeading(std::minmax(par, place)) && !HoldHeading({places.Pars.front(), places.Pars.back()});
}

bool TEqualLists::CountsRowsOfOtherTable(const TPlaces& places, int place) const {
  const int first = places.Pars.front(), last = places.Pars.back();
  // A single item doesn't show that a list counts rows, so it takes two, both in tables.
  if (anyDistance_ || first == last || !doc_.IsInTable(first) || !doc_.IsInTable(last)) return false;
  const TFragment table = doc_.GetTableRange(first);
  return last <= table.End.Par && (place < table.Start.Par || place > table.End.Par || !doc_.IsInTable(place));
}

int TEqualLists::Reach(const TPlaces& places) const {
  // The reach is twice the average gap: gaps of 3 and 5 give 2 * 8 / 2 = 8. A single item has no
  // gap to measure, and a list whose items all adjoin reaches just the next paragraph.
  constexpr int Everywhere = INT_MAX / 2, OfOnePar = 10;
  return anyDistance_              ? Everywhere
         : places.Pars.size() == 1 ? OfOnePar
         : places.Gaps             ? 2 * places.GapSum / places.Gaps
                                   : 1;
}

bool IsListOfOtherCell(TDocEditing& doc, const TAutoList& list, int firstPar, int lastPar) {
  std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  std::erase_if(items, [&](int par) { return par >= firstPar && par <= lastPar; });
  return items.size() > 1 && doc.IsInTable(items.front()) && doc.InSameCell(items.front(), items.back()) &&
         !doc.InSameCell(items.front(), firstPar);
}

// Whether a list was over before a paragraph, as the a) and b) of a question are when the next one begins. Lists that
// go on across such items elsewhere aren't.
static bool HasEnded(const TDocEditing& doc, const TAutoList& list, int par) {
  if (doc.IsInTable(par)) return false;
  const TFragment story = doc.GetStoryRange(doc.GetStory(par));
  const std::vector<int> items = doc.CollectListParagraphs(list, story.Start.Par, story.End.Par);
  const auto next = std::ranges::lower_bound(items, par);
  if (next == items.begin()) return false;
  const auto numbers = [&](int item) {
    const TAutoList* own = doc.Pars[item]->GetList();
    return own && own != &list && !own->IsAllBullets() ? own : nullptr;
  };
  // The other numbered lists since the last item before par. With questions at 1 and 4, a) at 2
  // and b) at 3, this holds the list of the questions when par is 5. That has no item between 2
  // and 3, but one at 1, so a) and b) are over.
  std::set<const TAutoList*> since;
  for (int item = *(next - 1) + 1; item < par; item++) since.insert(numbers(item));
  since.erase(nullptr);
  for (int item = items.front(); item < items.back() && !since.empty(); item++) {
    since.erase(numbers(item));
  }
  for (int item = items.front() - 1; item >= story.Start.Par && !since.empty(); item--) {
    if (since.contains(numbers(item))) return true;
  }
  return false;
}

TEqualLists::TSkip CountsOthers(const TDocEditing& doc, int par) {
  // The kind of the paragraph is fixed now, but the document is held by reference and must outlive
  // the result. A list without items is skipped as well.
  return [&doc, wanted = IsHeading(*doc.Pars[par])](const TAutoList& list) {
    const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
    return std::ranges::none_of(items, [&](int item) { return IsHeading(*doc.Pars[item]) == wanted; });
  };
}

TAutoList* FindNeighbourList(TDocEditing& doc, const TAutoList& definition, TCompoundFragment ranges) {
  for (TFragment& range : ranges) range = {{range.Start.Par, 0}, doc.GetParEndPos(range.End.Par)};
  ranges.Normalize();
  const TStory story = doc.GetStory(ranges.Last().End.Par);
  const bool edited = story == stHeadersFooters && doc.EditedField;
  const TFragment text = edited ? doc.GetEditedFieldRange() : doc.GetStoryRange(story);
  std::vector<int> headings;
  for (int par = text.Start.Par; par <= text.End.Par; par++) {
    if (IsHeading(*doc.Pars[par])) headings.push_back(par);
  }
  const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
  const auto countsOthers = definition.SingleLevel ? CountsOthers(doc, first) : nullptr;
  const auto skip = [&](const TAutoList& list) {
    return (countsOthers && countsOthers(list)) || (doc.IsInTable(first) && IsListOfOtherCell(doc, list, first, last));
  };
  TEqualLists lists(doc, definition, text, skip,
                    definition.SingleLevel ? TEqualLists::FirstLevel : TEqualLists::AllLevels);
  // Only the pointer is kept, so the headings must stay as they are until the searches are done.
  lists.Headings = &headings;
  TAutoList* found = lists.FindNear(ranges);
  if (!found) found = lists.FindOfHeadingsAbove(first);
  const bool ended = found && !found->IsAllBullets() && HasEnded(doc, *found, first);
  return ended ? nullptr : found;
}

std::vector<int> FindTouchedItems(TDocEditing& doc, const std::vector<int>& pars) {
  const auto touches = [&](int own, int par) {
    if (par < 0 || par >= doc.Pars.Count() || doc.GetStory(own) != doc.GetStory(par)) return false;
    return doc.Pars[par]->GetList() && (doc.IsInTable(own) ? doc.InSameCell(own, par) : !doc.IsInTable(par));
  };
  const int first = pars.front(), last = pars.back();
  std::vector<int> items;
  int level = TAutoList::LevelCount;
  // This reads the paragraph in front, so touches has to confirm first that there is one.
  const auto beginsChapter = [&](int par) { return IsHeading(*doc.Pars[par]) && !IsHeading(*doc.Pars[par - 1]); };
  // The level falls with each item taken: 2, 2, 1, 0 on the way up give the nearest 2, the 1 and
  // the 0, where the search ends.
  for (int par = first - 1; level > 0 && touches(first, par) && !beginsChapter(par + 1); par--) {
    if (LevelOf(*doc.Pars[par]) >= level) continue;
    level = LevelOf(*doc.Pars[par]);
    items.push_back(par);
  }
  for (const int par : {FindStepBeyondParts(doc, first, -1), last + 1, FindStepBeyondParts(doc, last, 1)}) {
    if (touches(last, par)) items.push_back(par);
  }
  return items;
}

TAutoList* FindTouchedList(TDocEditing& doc, const TAutoList& list, const std::vector<int>& pars,
                           const TEqualLists::TSkip& skip) {
  for (const int par : FindTouchedItems(doc, pars)) {
    TAutoList* other = doc.Pars[par]->GetList();
    // Sub-items can't be continued at the first level, but the items above them come later in the
    // same order.
    if (LevelOf(*doc.Pars[par]) > 0 || skip(*other)) continue;
    const bool lookAlike = SayTheSame(list, 0, *other, 0) && list.Level(0).CharFormat == other->Level(0).CharFormat;
    if (lookAlike || FirstLevelOf(*other)->Equals(*FirstLevelOf(list))) return other;
  }
  return nullptr;
}
