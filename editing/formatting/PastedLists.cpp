#include "editing/formatting/PastedLists.h"

#include <algorithm>
#include <list>
#include <map>
#include <set>
#include <tuple>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/NearLists.h"
#include "editing/undo/ParFormatStep.h"

namespace {

// The items of one list that came to a place.
struct TComingItems {
  TDocEditing& Doc;
  const TAutoList& List;
  const std::vector<int>& Pars;
  const int Level;                   // the highest of theirs
  const TEqualLists& Equal;          // to theirs
  const TEqualLists::TSkip& CantBe;  // a list that came with them, or was over before
  TAutoList* const Left;             // of this document, from which they were moved or copied; null for none
  const bool Moved;
  const std::set<int>& AllPars;  // that came, also those of other lists

  int Place() const { return Pars.front(); }
};

struct TPlaceInList {
  TAutoList* List = nullptr;
  int Level = 0;  // for the highest of the items
};

// "1.1": the number of an item above is a part of it.
bool NamesArticle(const TAutoList& list, int level) {
  return level > 0 && !list.SingleLevel && list.IsNumberedLevel(level) &&
         std::ranges::any_of(list.Level(level).NumberText, [&](char16_t c) { return c < level; });
}

TPlaceInList FindItemAbove(const TComingItems& items) {
  if (items.Level == 0) return {};
  TDocEditing& doc = items.Doc;
  const int first = doc.GetStoryStart(doc.GetStory(items.Place()));
  const std::vector<int> touched = FindTouchedItems(doc, items.Pars);
  const auto hadNone = [&](const TAutoList& list) {
    return FirstLevelOf(list)->Equals(*FirstLevelOf(items.List)) &&
           !HaveSubItems(doc, doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1));
  };
  bool named = NamesArticle(items.List, items.Level);  // and below which it is: the numbers may look otherwise there
  for (int par = items.Place() - 1; par >= first; par--) {
    TAutoList* list = doc.Pars[par]->GetList();
    named &= list || !IsHeading(*doc.Pars[par]);
    if (!list || LevelOf(*doc.Pars[par]) >= items.Level || items.CantBe(*list)) continue;
    if (named && NamesArticle(*list, items.Level)) return {list, items.Level};
    if (std::ranges::count(touched, par) && hadNone(*list)) return {list, items.Level};
    if (doc.IsStyleList(*list)) return {list->Equals(items.List, TAutoList::AnyStart) ? list : nullptr, items.Level};
  }
  return {};
}

int32_t EdgeOf(const TPar& item) { return item.Format[ppFirstIndent] + item.Format[ppLeftIndent]; }

constexpr int32_t HalfStep = 180;
constexpr int32_t DeepestMainStep = 450;  // other programs put the numbers of a first level there; those further in
                                          // are parts of a step

// Items of a list that is there without them, too.
bool ArePartOfList(const TComingItems& items) {
  if (!items.Left) return false;
  const std::vector<int> others = items.Doc.CollectListParagraphs(*items.Left, 0, items.Doc.Pars.Count() - 1);
  return others.size() > (items.Moved ? 0 : items.Pars.size());
}

// "a)" and "b)" below "1.", where both begin at the same place of the line.
bool HoldsParts(const TDocEditing& doc, const TAutoList& steps, const TAutoList& parts) {
  const std::vector<int> pars = doc.CollectListParagraphs(parts, 0, doc.Pars.Count() - 1);
  return !pars.empty() && pars.front() > 0 && doc.Pars[pars.front() - 1]->GetList() == &steps;
}

// "1." and "a)", but not "Article 3".
bool IsPlainNumber(const TListLevel& level) {
  return !HasWords(level) &&
         std::ranges::count_if(level.NumberText, [](char16_t c) { return c < TAutoList::LevelCount; }) == 1;
}

// Who puts a step between others, or beside them, means one of these, however their numbers look.
bool BecomeOneOf(const TComingItems& items, const TAutoList& list, bool isBetween) {
  return items.List.IsNumberedLevel(0) && list.IsNumberedLevel(0) &&
         (isBetween || (IsPlainNumber(items.List.Level(0)) && IsPlainNumber(list.Level(0)))) && ArePartOfList(items) &&
         !HoldsParts(items.Doc, *items.Left, list);
}

// Whether an item is a neighbour that the others go on from: both are defined alike, or their numbers say the same in
// the same place of the line. Other programs put them a little elsewhere; between two items of a list, only a deeper
// one is a step of its own.
bool GoOnFrom(const TComingItems& items, int par, bool isBetween) {
  const TPar &first = *items.Doc.Pars[items.Place()], &other = *items.Doc.Pars[par];
  const TAutoList& list = *other.GetList();
  if (IsHeading(first) != IsHeading(other) || items.CantBe(list)) return false;
  const int level = LevelOf(other);
  if (level == 0 && items.Level == 0 && FirstLevelOf(list)->Equals(*FirstLevelOf(items.List))) return true;
  const bool says = SayTheSame(items.List, items.Level, list, level);
  const bool areMainSteps = items.Level == 0 && EdgeOf(first) <= DeepestMainStep;
  if (says && areMainSteps && (isBetween || EdgeOf(other) <= DeepestMainStep)) return true;
  const int32_t deeper = EdgeOf(first) - EdgeOf(other);
  if (deeper > HalfStep || (!isBetween && deeper < -HalfStep)) return false;
  return (says && items.List.Level(items.Level).CharFormat == list.Level(level).CharFormat) ||
         (items.Level == 0 && level == 0 && BecomeOneOf(items, list, isBetween));
}

// Who moves within a list stays there. The parts of a step may have a list of their own: a step that comes below them
// goes on with the other steps, which stand round the place.
int RankOf(const TComingItems& items, int par) {
  const TAutoList& list = *items.Doc.Pars[par]->GetList();
  if (&list == items.Left) return 0;
  const std::vector<int> all = items.Doc.CollectListParagraphs(list, 0, items.Doc.Pars.Count() - 1);
  const bool isAround = all.front() < items.Place() && all.back() > items.Pars.back();
  const bool isAlike = FirstLevelOf(list)->Equals(*FirstLevelOf(items.List));
  return isAlike && (isAround || par < items.Place()) ? 1 : isAround ? 2 : 3;
}

TPlaceInList FindNeighbour(const TComingItems& items) {
  TDocEditing& doc = items.Doc;
  std::vector<int> touched = FindTouchedItems(doc, items.Pars);
  const TAutoList* left = items.Left;
  std::map<int, int> ranks;
  for (const int par : touched) ranks[par] = RankOf(items, par);
  std::ranges::stable_sort(touched, {}, [&](int par) { return ranks[par]; });
  const auto isOnOtherSide = [&](int par, int other) {
    return (par < items.Place()) != (other < items.Place()) && doc.Pars[par]->GetList() == doc.Pars[other]->GetList();
  };
  for (const int par : touched) {
    const bool isBetween = std::ranges::any_of(touched, [&](int other) { return isOnOtherSide(par, other); });
    TAutoList* list = doc.Pars[par]->GetList();
    const bool staysWhole = items.Moved && list == left;  // and at its level
    if (GoOnFrom(items, par, isBetween)) return {list, staysWhole ? items.Level : LevelOf(*doc.Pars[par])};
  }
  return {};
}

// The equal list in the cells above, or else below.
TPlaceInList FindInColumn(const TComingItems& items) {
  TDocEditing& doc = items.Doc;
  const int par = items.Place();
  if (!doc.IsInTable(par)) return {};
  const TTable table = doc.GetTable(par);
  const TTable::TCell own = table.CellAt(par);
  TAutoList* below = nullptr;
  TAutoList* above = nullptr;
  for (const TTable::TCell& cell : table.Cells) {
    if (cell.Index != own.Index || cell.Row == own.Row || (cell.Row > own.Row && (above || below))) continue;
    for (int item = cell.First; item <= cell.Last; item++) {
      TAutoList* other = doc.Pars[item]->GetList();
      if (other && other->Equals(items.List) && !items.CantBe(*other)) (cell.Row < own.Row ? above : below) = other;
    }
  }
  TAutoList* found = above ? above : below;
  return {found && !IsListOfOtherCell(doc, *found, par, par) ? found : nullptr, items.Level};
}

// The list of the next item before or behind some paragraphs that counts in the same way. A title on the way parts
// them; items that aren't headings are parted by any text. Deeper ones may have begun anew for themselves: theirs is it
// only when there is no other.
TAutoList* FindAlikeList(const TDocEditing& doc, const TPar& item, int par, int step) {
  const bool byStyle = StyleHasList(item);
  const int level = item.Format[ppOutlineLevel], parting = byStyle ? std::min(level, BodyText - 1) : level;
  const TFragment story = doc.GetStoryRange(doc.GetStory(item.GetIndex()));
  TAutoList* ofDeeper = nullptr;
  for (; par >= story.Start.Par && par <= story.End.Par; par += step) {
    const TPar& other = *doc.Pars[par];
    TAutoList* list = other.GetList();
    const bool alike = StyleHasList(other) == byStyle && IsHeading(other) == IsHeading(item);
    if (list && alike && list->Equals(*item.GetList(), TAutoList::AnyStart)) {
      if (other.Format[ppListLevel] <= item.Format[ppListLevel]) return list;
      if (!ofDeeper) ofDeeper = list;
      continue;
    }
    const bool isTitle = other.GetStyle() && other.GetStyle()->StoredName == u"Title";
    if (isTitle || other.Format[ppOutlineLevel] <= parting) break;
  }
  return ofDeeper;
}

TPlaceInList FindAmongHeadings(const TComingItems& items) {
  const TPar& heading = *items.Doc.Pars[items.Place()];
  TAutoList* found = IsHeading(heading) ? FindAlikeList(items.Doc, heading, items.Place() - 1, -1) : nullptr;
  return {found && found->Equals(items.List) && !items.CantBe(*found) ? found : nullptr, items.Level};
}

TPlaceInList FindNear(const TComingItems& items) {
  TAutoList* found = items.Equal.FindNear(RangesOf(items.Doc, items.Pars), items.Left);
  return {found && !items.CantBe(*found) ? found : nullptr, items.Level};
}

// Whether the next item above or below is one of the list that they left, however far it is. Those that say something
// else are passed over, and so are deeper ones of others.
bool AreNextToList(const TComingItems& items) {
  const TDocEditing& doc = items.Doc;
  const TFragment story = doc.GetStoryRange(doc.GetStory(items.Place()));
  for (const auto& [start, step] : {std::pair(items.Pars.front() - 1, -1), {items.Pars.back() + 1, 1}}) {
    for (int par = start; par >= story.Start.Par && par <= story.End.Par; par += step) {
      const TAutoList* list = items.AllPars.contains(par) ? nullptr : doc.Pars[par]->GetList();
      const int level = list ? LevelOf(*doc.Pars[par]) : 0;
      if (list == items.Left) return true;
      if (!list || level > items.Level) continue;
      const bool isAlike = SayTheSame(items.List, items.Level, *list, level) || list->Equals(items.List);
      if (level < items.Level || isAlike) break;
    }
  }
  return false;
}

// Unless items of others part them from the rest of it. Copies are one more of those that have a name, as exercises.
TPlaceInList FindListLeft(const TComingItems& items) {
  if (!items.Left || items.CantBe(*items.Left)) return {};
  const bool isWhole = items.Doc.CollectListParagraphs(*items.Left, 0, items.Doc.Pars.Count() - 1).empty();
  const bool goesOn = items.Moved ? isWhole || AreNextToList(items)
                                  : HasWords(items.List.Level(0)) && items.Equal.CountsAt(*items.Left, items.Place());
  return {goesOn ? items.Left : nullptr, items.Level};
}

// Where items belong, the first answer counts. "|" stands round those that come.
constexpr TPlaceInList (*Searches[])(const TComingItems&) = {
    FindItemAbove,      // 1. |1.1 1.2| 2.        to the item above them, which may have had no such items
    FindNeighbour,      // 1. 2. |3.| 4.          to those that they touch, also beyond a picture or a note
    FindInColumn,       // |1. a 1. b| 2. a 2. b  each to its own column of a table
    FindAmongHeadings,  // 1 text |2 text| 3      to the other chapters, however long these are
    FindListLeft,       // |1.| text text 2.      to those from which they were moved
    FindNear,           // 1. text |2.|           to an equal list that isn't farther than its own items from each other
};

TPlaceInList FindPlace(const TComingItems& items) {
  for (const auto search : Searches) {
    const TPlaceInList place = search(items);
    if (!place.List) continue;
    const bool stylesFit = !items.Doc.IsStyleList(items.List) || place.List->Equals(items.List);
    return stylesFit ? place : TPlaceInList();
  }
  return {};
}

// A list that had no sub-items has them as they look in the list from which they come. True when it changed.
bool TakeFurtherLevels(TDocEditing& doc, TAutoList& list, const TAutoList& source, const std::vector<int>& pars,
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
  SetDefinition(doc, list, definition);
  return true;
}

// File formats round the same indents in their own ways: 1 cm is 562 twips or 567. A list that differs from one of the
// document in nothing else, and in nothing that shows, becomes like that.
void TakeRoundingOfDocument(const TDocEditing& doc, TAutoList& pasted, const TEqualLists::TSkip& isPasted) {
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

// The styles that came with a list count in the one that it joins, and so do their paragraphs.
void TakeStylesAlong(TDocEditing& doc, const TAutoList& from, const TAutoList& to) {
  if (!doc.IsStyleList(from)) return;
  TStyleChange change(doc.Styles);
  for (int i = 0; i < change.Styles.Count(); i++) {
    if (change.Styles[i]->ParFormat[ppList] != static_cast<int32_t>(from.Handle())) continue;
    change.Styles[i]->ParFormat.Set(ppList, static_cast<int32_t>(to.Handle()));
    change.Changed(i);
  }
  doc.ModifyStyles(std::move(change));
}

// What joins a list takes the indents there, and so changes nothing about them.
using TKnownIndents = std::map<const TAutoList*, TLevelIndents>;

// Those whose numbers the list doesn't have stay together, each clause for itself, and bullets stay bullets. What comes
// from this very list stands where it stood on the line.
void Join(const TComingItems& items, const TPlaceInList& place, const TFragment& area, TKnownIndents& known) {
  TDocEditing& doc = items.Doc;
  TakeStylesAlong(doc, items.List, *place.List);
  if (place.Level == items.Level && TakeFurtherLevels(doc, *place.List, items.List, items.Pars, area))
    known.erase(place.List);
  const auto indents = known.try_emplace(place.List);
  if (indents.second) indents.first->second = AgreedIndents(doc, *place.List, area);
  TLevelIndents asTheyAre;
  asTheyAre.fill({Unset, Unset});
  const bool comesBack = place.Level == items.Level && items.Left == place.List;
  TAutoList* own = nullptr;
  for (const int par : items.Pars) {
    const int level = LevelOf(*doc.Pars[par]);
    const int wanted = std::clamp(level + place.Level - items.Level, 0, TAutoList::LevelCount - 1);
    const bool hasNoParts = place.List->SingleLevel && wanted > place.Level;
    if (items.List.IsNumberedLevel(level) && (hasNoParts || doc.BuildLevelNumberText(*place.List, wanted).empty())) {
      if (!own) (own = doc.NewAutoList())->AssignLevels(items.List);
      FormatEachParagraph(doc, doc.GetParRange(par), {{ppList, static_cast<int32_t>(own->Handle())}});
      continue;
    }
    own = nullptr;
    const bool staysBullet = items.List.IsBulletLevel(level) && !place.List->IsBulletLevel(wanted);
    if (!staysBullet) PutIntoList(doc, par, *place.List, wanted, comesBack ? asTheyAre : indents.first->second);
  }
}

bool IsNumberedByStyle(const TPar& par) {
  return par.GetStyle() && par.GetStyle()->ParFormat[ppList] == par.Format[ppList];
}

// Each list that came continues one that was there, or that came to a place served before. Lists that came together
// stay apart.
void Merge(TDocEditing& doc, std::vector<std::vector<TAutoList*>> pasted, bool moved) {
  if (pasted.empty()) return;
  std::ranges::reverse(pasted);  // the last place was served first
  const TFragment area = doc.EditedField ? doc.GetEditedFieldRange() : doc.GetMainTextRange();
  std::map<const TAutoList*, std::vector<int>> parsOf;
  for (const auto& lists : pasted) {
    for (const TAutoList* list : lists) parsOf[list];
  }
  std::vector<int> headings;
  std::set<int> newPars;
  for (int par = area.Start.Par; par <= area.End.Par; par++) {
    if (IsHeading(*doc.Pars[par])) headings.push_back(par);
    const auto own = parsOf.find(doc.Pars[par]->GetList());
    if (own == parsOf.end()) continue;
    newPars.insert(par);
    if (!IsNumberedByStyle(*doc.Pars[par])) own->second.push_back(par);
  }

  const TDocPos caret = doc.GetPostActions().Caret;
  const TCompoundFragment selection = doc.GetPostActions().Selection;
  std::set<const TAutoList*> waiting;
  for (const auto& own : parsOf) waiting.insert(own.first);
  const auto isWaiting = [&](const TAutoList& list) { return waiting.contains(&list); };
  for (const auto& lists : pasted) {
    for (TAutoList* list : lists) TakeRoundingOfDocument(doc, *list, isWaiting);
  }
  const auto isNew = [&](int par) { return newPars.contains(par); };
  std::list<TEqualLists> kinds;
  TKnownIndents indents;
  for (const auto& lists : pasted) {
    std::vector<std::tuple<TEqualLists*, TAutoList*, const std::vector<int>*>> served;
    for (TAutoList* list : lists) {
      const std::vector<int>& pars = parsOf[list];
      if (pars.empty()) continue;
      auto kind = std::ranges::find_if(kinds, [&](const TEqualLists& known) { return known.Definition.Equals(*list); });
      if (kind == kinds.end()) {
        kind = kinds.emplace(kinds.end(), doc, *list, area, isWaiting);
        kind->Headings = &headings;
        kind->Behind = caret.Offset == 0 ? caret.Par : -1;
      }
      std::map<const TAutoList*, bool> known;
      const TEqualLists::TSkip cantBe = [&](const TAutoList& other) {
        const auto entry = known.try_emplace(&other);
        if (entry.second) entry.first->second = isWaiting(other) || HasEnded(doc, other, pars.front(), isNew);
        return entry.first->second;
      };
      TAutoList* left = FindList(doc, static_cast<uint32_t>(list->Id));
      const TComingItems items{doc, *list, pars, HighestLevel(doc, pars), *kind, cantBe, left, moved, newPars};
      const TPlaceInList place = FindPlace(items);
      served.emplace_back(&*kind, place.List ? place.List : list, &pars);
      if (place.List) Join(items, place, area, indents);
    }
    for (const auto& [kind, list, pars] : served) {
      for (const int par : *pars) kind->Add(*list, par);
    }
    for (const TAutoList* list : lists) waiting.erase(list);
  }
  doc.GetPostActions().Caret = caret;
  doc.GetPostActions().Selection = selection;
}

}  // namespace

void MergePastedLists(TDocEditing& doc) { Merge(doc, std::exchange(doc.PastedLists, {}), false); }
void MergeMovedLists(TDocEditing& doc, std::vector<TAutoList*> lists) { Merge(doc, {std::move(lists)}, true); }

void JoinNeighbours(TDocEditing& doc, int firstPar, int lastPar) {
  const TPar& first = *doc.Pars[firstPar];
  const TAutoList* own = first.GetList();
  if (!own || own->IsAllBullets()) return;
  const TAutoList* before = FindAlikeList(doc, first, firstPar - 1, -1);
  const TAutoList* behind = FindAlikeList(doc, first, lastPar + 1, 1);
  if ((!before && !behind) || before == own || behind == own) return;
  FormatEachParagraph(doc, RangesOf(doc, doc.CollectListParagraphs(*own, firstPar, lastPar)),
                      {{ppList, static_cast<int32_t>((before ? before : behind)->Handle())}});
}

void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar) {
  std::set<const TAutoList*> known;
  std::vector<TAutoList*> coming;
  for (int par = firstPar; par <= lastPar; par++) {
    const TPar& item = *doc.Pars[par];
    const TAutoList* list = item.GetList();
    if (!list || known.contains(list)) continue;
    if (StyleHasList(item) || doc.IsStyleList(*list)) {
      if (par == firstPar || IsHeading(item)) JoinNeighbours(doc, par, lastPar);
    } else {
      TAutoList* copy = coming.emplace_back(doc.NewAutoList());
      copy->AssignWithPictures(*list, doc);
      copy->Id = static_cast<int32_t>(list->Handle());
      FormatEachParagraph(doc, RangesOf(doc, doc.CollectListParagraphs(*list, par, lastPar)),
                          {{ppList, static_cast<int32_t>(copy->Handle())}});
    }
    known.insert(item.GetList());
  }
  if (!coming.empty()) MergeMovedLists(doc, std::move(coming));
}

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
