#include "editing/formatting/NeighbourItems.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "document/model/ParKinds.h"
#include "editing/formatting/ItemHabits.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/NearLists.h"

namespace {

bool IsPartOfStep(const TAutoList& list, int level) { return level > 0 && list.IsNumberedLevel(level - 1); }

// A step doesn't become a bullet, nor the other way round; the parts of steps may be either.
bool MayStandFor(const TAutoList& list, int level, const TAutoList& own, int ownLevel) {
  return level >= 0 && level < (list.SingleLevel ? 1 : TAutoList::LevelCount) && ShowsNumbers(list, level) &&
         (list.IsBulletLevel(level) == own.IsBulletLevel(ownLevel) ||
          (IsPartOfStep(list, level) && IsPartOfStep(own, ownLevel)));
}

// Whether items like those of a level stand right below others like this one, or the other way round, as the questions
// of an exercise do.
bool StandBelowEachOther(TDocEditing& doc, const TPar& item, const TAutoList& list, int level) {
  const TAutoList& own = *item.GetList();
  const TFragment story = GetArea(doc);
  enum { None, Own, Other } last = None;
  for (int index = story.Start.Par; index <= story.End.Par; index++) {
    const TPar& par = *doc.Pars[index];
    if (IsHeading(par)) last = None;
    if (KindOf(par) != mkItem || par.GetList() == &own) continue;
    const auto isLike = [&](const TAutoList& other, int at) {
      return LookAlike(other, at, *par.GetList(), LevelOf(par));
    };
    const auto now = isLike(own, LevelOf(item)) ? Own : isLike(list, level) ? Other : last;
    if (last != None && now != last) return true;
    last = now;
  }
  return false;
}

// Between two steps. "a)" behind "1." may be a part of that, as is what stands further in. "Étape 3" is one of them, if
// its list has parts of steps, too, and no such steps stand below it elsewhere, as they do below "Exercice 3".
int FindLevelOfStep(TDocEditing& doc, const TPar& above, const TPar& item, const TPar& below) {
  const TAutoList &list = *item.GetList(), &there = *above.GetList();
  const int own = LevelOf(item);
  const auto isLike = [&](int level) { return list.Level(own).NumberStyle == there.Level(level).NumberStyle; };
  const auto [low, high] = std::minmax({LevelOf(above), LevelOf(below)});
  int level = std::clamp(own, low, high);
  if (!isLike(level)) level = low;
  if (!isLike(level)) return -1;
  if (TItemHabits::EdgeOf(item) > TItemHabits::EdgeOf(above) + HalfStep) return -1;
  const bool hasWords = HasWords(list.Level(own));
  if (hasWords != HasWords(there.Level(level)) &&
      ((hasWords ? list : there).SingleLevel || StandBelowEachOther(doc, item, there, level)))
    return -1;
  return level;
}

// Behind a step or one of its parts, if its list has parts there and no item of the kind that comes. What is numbered
// like the steps, and not like their parts, was a step below a chapter.
int FindLevelOfPart(const TDocEditing& doc, const TFragment& story, const TPar& above, const TPar& item) {
  const int own = LevelOf(item), level = std::min(own, LevelOf(above) + 1);
  const TAutoList& list = *above.GetList();
  if (!IsPartOfStep(*item.GetList(), own) || !IsPartOfStep(list, level)) return -1;
  const int32_t numbers = item.GetList()->Level(own).NumberStyle;
  if (numbers == list.Level(level - 1).NumberStyle && numbers != list.Level(level).NumberStyle) return -1;
  bool isUsed = false;
  for (const int par : doc.CollectListParagraphs(list, story.Start.Par, story.End.Par)) {
    const int other = LevelOf(*doc.Pars[par]);
    if (LookAlike(*item.GetList(), own, list, other)) return -1;
    isUsed |= other == level;
  }
  return isUsed ? level : -1;
}

// Whether its style has numbered others here before it came, or numbers figures.
bool CountsWithItsStyle(TDocEditing& doc, const TPar& item, const TPastedLists& came) {
  const TStyle* style = StyleHasList(item) ? item.GetStyle() : nullptr;
  const TAutoList* list = style ? FindList(doc, static_cast<uint32_t>(style->ParFormat[ppList])) : nullptr;
  const TFragment story = GetArea(doc);
  return list && (IsCaption(item) ||
                  std::ranges::any_of(doc.CollectListParagraphs(*list, story.Start.Par, story.End.Par),
                                      [&](int par) { return par < came.First || par >= came.First + came.Count; }));
}

}  // namespace

void TakePlaceOfItem(TDocEditing& doc, const TPastedLists& came, const TPlaceInList& item) {
  const int end = came.First + came.Count;
  int first = came.First;
  while (first < end && KindOf(*doc.Pars[first]) == mkText) first++;
  if (!item.List || first == end || CountsWithItsStyle(doc, *doc.Pars[first], came)) return;
  const TAutoList* own = doc.Pars[first]->GetList();
  if (std::ranges::find(came.Lists, own) == came.Lists.end()) return;
  const int level = LevelOf(*doc.Pars[first]), deeper = item.Level - level;
  const TFragment story = GetArea(doc);
  if (!MayStandFor(*item.List, item.Level, *own, level) ||
      (!LookAlike(*own, level, *item.List, item.Level) &&
       doc.CollectListParagraphs(*item.List, story.Start.Par, story.End.Par).empty()))
    return;
  std::vector<int> steps;
  for (int par = first; par < end; par++) {
    if (doc.Pars[par]->GetList() == own && !IsHeading(*doc.Pars[par])) steps.push_back(par);
  }
  for (const int par : steps) {  // parts look as they did where steps have none here
    if (const int old = LevelOf(*doc.Pars[par]); old > level) TakeLevel(doc, *item.List, old + deeper, *own, old);
  }
  const TLevelIndents indents = AgreedIndents(doc, *item.List, story);
  for (const int par : steps) {
    const int old = LevelOf(*doc.Pars[par]);
    if (MayStandFor(*item.List, old + deeper, *own, old)) PutIntoList(doc, par, *item.List, old + deeper, indents);
  }
}

TPlaceInList FindPlaceBetweenItems(TDocEditing& doc, const TPastedLists& came) {
  const TFragment story = GetArea(doc);
  const int first = came.First, next = first + came.Count, end = doc.GetAreaEnd(first);
  if (came.Count == 0 || first <= story.Start.Par || next > end + 1) return {};
  const TPar& item = *doc.Pars[first];
  if (KindOf(item) != mkItem) return {};
  const auto placeAt = [&](TAutoList* list, int level) {
    const bool isOther = level >= 0 && !LookAlike(*item.GetList(), LevelOf(item), *list, level);
    return isOther ? TPlaceInList{list, level} : TPlaceInList();
  };
  const TPar& above = *doc.Pars[first - 1];
  if (KindOf(above) == mkItem && above.GetList() != item.GetList()) {
    const int level = FindLevelOfPart(doc, story, above, item);
    if (level >= 0) return placeAt(above.GetList(), level);
  }
  if (IntroducesList(doc, first - 1)) return {};
  std::vector<TAutoList*> touched;  // lists
  const auto isItem = [&](int par) { return par >= story.Start.Par && par <= end && KindOf(*doc.Pars[par]) == mkItem; };
  for (int par = first - 1; isItem(par); par--) touched.push_back(doc.Pars[par]->GetList());
  if (isItem(next)) touched.push_back(doc.Pars[next]->GetList());
  for (TAutoList* list : touched) {
    if (list == item.GetList()) continue;
    const auto findStep = [&](int par, int direction) -> const TPar* {
      for (; par >= story.Start.Par && par <= end && !IsHeading(*doc.Pars[par]); par += direction) {
        if (doc.Pars[par]->GetList() == list) return doc.Pars[par];
      }
      return nullptr;
    };
    const TPar *before = findStep(first - 1, -1), *behind = findStep(next, 1);
    if (!before || !behind) continue;
    const int level = FindLevelOfStep(doc, *before, item, *behind);
    const bool touchesBoth = before == doc.Pars[first - 1] && behind == doc.Pars[next];
    return touchesBoth || level < 0 || !StandBelowEachOther(doc, item, *list, level) ? placeAt(list, level)
                                                                                     : TPlaceInList();
  }
  return {};
}
