/*
 * Decides on which level the paragraphs of a list stand, and builds the definitions that deeper
 * levels need. WithFurtherLevels makes several levels out of one, and ForSubItems starts from its
 * result and moves the look inwards. FindLevelsToTake reads the document without changing it and
 * gives one level for each joining item. StepListLevels does change it: it hands a step to
 * StepListLevel, or puts back stored formats when the step reverses the last one. These formats
 * pass from call to call through Recall and Remember.
 */
#include "editing/formatting/ListLevels.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListPatterns.h"
#include "editing/undo/Memory.h"

// The given list stays as it is. The result is a separate definition that the caller owns, and its
// first level takes the indents passed here instead of those of the list.
std::unique_ptr<TAutoList> WithFurtherLevels(const TAutoList& list, TIndents indents) {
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
    // Three numbers, as in "1.1.1.", need 2 * 180 = 360 of room. The text moves in by that and the
    // first line back, so the mark keeps its place: from indents of -360 and 720, level 2 gets
    // -720 and 1800, with its mark at 1080.
    const int32_t room = widthOfNumber * std::max(0, static_cast<int32_t>(numbers) - 1);
    SetIndents(next.ParFormat, {indents.first - room, indents.second + step * level + room});
    for (char16_t& c : next.NumberText) {
      // Characters below LevelCount stand for the number of that level. A copy of the first level
      // would show the first number again, so its 0 becomes the level itself.
      if (c == 0 && !pattern) c = static_cast<char16_t>(level);
    }
  }
  return definition;
}

void MakeMultilevel(TDocEditing& doc, TAutoList& list, TIndents indents) {
  SetDefinition(doc, list, *WithFurtherLevels(list, indents));
}

std::unique_ptr<TAutoList> ForSubItems(const TAutoList& list, int firstLevel, int32_t position) {
  const auto indents = IndentsOf(list.Level(0).ParFormat);
  std::unique_ptr<TAutoList> definition = WithFurtherLevels(list, indents);
  // From the deepest level upwards, since each takes the look of the one firstLevel above it. The
  // other way round, with a firstLevel of 2, level 4 would read a level 2 that is already
  // overwritten.
  for (int level = TAutoList::LevelCount - 1; level >= firstLevel; level--) {
    TListLevel& moved = definition->Levels[static_cast<size_t>(level)];
    moved = definition->Level(level - firstLevel);
    // With indents of -360 and 720 and a position of 1080, all moves in by 720: a left indent of
    // 720 becomes 1440, and the mark lands at 1440 - 360 = 1080.
    moved.ParFormat.Set(ppLeftIndent, moved.ParFormat[ppLeftIndent] + position - indents.first - indents.second);
    for (char16_t& c : moved.NumberText) {
      // What a level shows moves along with it: for a firstLevel of 2, the number of level 0
      // becomes that of level 2.
      if (c < TAutoList::LevelCount) c = static_cast<char16_t>(c + firstLevel);
    }
  }
  return definition;
}

// Looks through the whole document. The item itself counts when it stands on that level, and two
// paragraphs without a list are taken to share one, as both have null.
bool HasItemsLike(const TDocModel& doc, const TPar& item, int level) {
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TPar& other = *doc.Pars[par];
    if (other.GetList() == item.GetList() && other.Format[ppListLevel] == level &&
        other.Format[ppStyle] == item.Format[ppStyle])
      return true;
  }
  return false;
}

namespace {

// The heading level that a list counts on its first level, given the highest of those that join it.
int FindFirstHeadingLevel(const TDocModel& doc, const TAutoList& list, const std::vector<int>& items, int highest) {
  int first = highest, nearest = BodyText;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TPar& other = *doc.Pars[par];
    const int heading = other.Format[ppOutlineLevel], distance = std::abs(heading - highest);
    // The heading nearest to the highest one decides; of two that are equally near, the earlier in
    // the text.
    if (other.GetList() != &list || heading >= BodyText || distance >= nearest) continue;
    // The joining items say nothing about the list yet. The search needs them in ascending order.
    if (std::ranges::binary_search(items, par)) continue;
    nearest = distance;
    // A heading of outline level 3 on list level 1 means that the list counts from 2. The result
    // is at most highest, so no joining heading gets a negative level.
    first = std::min(highest, heading - LevelOf(other));
  }
  return first;
}

}  // namespace

std::vector<int> FindLevelsToTake(const TDocModel& doc, const TAutoList& list, const std::vector<int>& items,
                                  const std::vector<TTypedMark>& typed) {
  // Null is entered for items without a list, so a mixture of listed and plain items has more than
  // one entry.
  std::set<const TAutoList*> lists;
  std::set<int32_t> indents;  // of text that gets a number for the first time
  bool showLevels = false;
  int highest = BodyText;
  const auto edgeOf = [](const TPar& item) { return item.Format[ppLeftIndent] + item.Format[ppFirstIndent]; };
  const auto headingOf = [](const TPar& item) { return std::min<int>(item.Format[ppOutlineLevel], BodyText); };
  for (const int par : items) {
    const TPar& item = *doc.Pars[par];
    lists.insert(item.GetList());
    showLevels |= item.GetList() && !item.GetList()->SingleLevel && ShowsNumbers(item.Format);
    highest = std::min(highest, headingOf(item));
    if (!item.GetList() && headingOf(item) == BodyText) indents.insert(edgeOf(item));
  }
  // Then neither headings nor indents have a say, but marks typed in front of plain text still do.
  const bool stay = list.SingleLevel || (lists.size() == 1 && showLevels);
  const bool byMark = std::ranges::any_of(typed, [](const TTypedMark& mark) { return mark.Length > 0; });
  // Indents count when no typed mark tells more. The set is sorted, so with edges at 0, 360 and
  // 720, text at 360 takes level 1.
  const bool byIndent = !stay && !byMark && indents.size() >= 2 && indents.size() < TAutoList::LevelCount;
  const int first = stay || highest == BodyText ? BodyText : FindFirstHeadingLevel(doc, list, items, highest);
  std::vector<int> levels;
  int above = -1, firstBelow = -1;  // the new level of the last heading, and the old one of the first item below it
  for (size_t i = 0; i < items.size(); i++) {
    const TPar& item = *doc.Pars[items[i]];
    int level = LevelOf(item);
    // Once there is a mark, typed must have an entry for each item, in the same order.
    if (byMark && !item.GetList() && headingOf(item) == BodyText) level = typed[i].Level;
    if (byIndent && !item.GetList() && headingOf(item) == BodyText)
      level = static_cast<int>(std::distance(indents.begin(), indents.find(edgeOf(item))));
    if (first < BodyText && headingOf(item) < BodyText) {
      above = level = headingOf(item) - first;
      firstBelow = -1;
    } else if (above >= 0) {
      // Items below a heading keep their distance from the first of them: old levels 0, 1, 0 below
      // a heading on new level 1 become 2, 3, 2. One that stood higher than the first comes level
      // with it.
      if (firstBelow < 0) firstBelow = level;
      level = above + 1 + std::max(0, level - firstBelow);
    }
    levels.push_back(std::clamp(level, 0, TAutoList::LevelCount - 1));
  }
  return levels;
}

namespace {

// The list in which a paragraph finds itself on another level: its own, where that has such items. Bullets among
// numbers are a list of their own: an item that leaves them counts with the numbers, and one that comes to stand among
// them becomes a bullet. Those that move together, from a first paragraph on, stay to each other as they were.
TAutoList* ListOnLevel(const TDocModel& doc, int par, int level, int firstMoved) {
  TAutoList *own = doc.Pars[par]->GetList(), *joined = nullptr;
  const bool inwards = level > doc.Pars[par]->Format[ppListLevel];
  const int first = doc.GetStoryStart(doc.GetStory(par));
  for (int before = par - 1; before >= first && doc.Pars[before]->EndsWithMark(scParEnd); before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    const int32_t there = doc.Pars[before]->Format[ppListLevel];
    if (!list || IsHeading(*doc.Pars[before]) != IsHeading(*doc.Pars[par])) break;
    // A higher item ends the group of siblings. Outwards, the list found among them is taken;
    // inwards, only if this higher item is of the paragraph's own list, as the siblings are then
    // its sub-items.
    if (there < level) return joined && (!inwards || list == own) ? joined : own;
    if (there > level) continue;
    if (list == own || (!inwards && before >= firstMoved)) return own;
    if (!joined) joined = list;
  }
  return joined && !inwards ? joined : own;
}

// Sub-items look like those of the items before: a), where the list itself would have 2.1.
TAutoList* ListLikeEarlierSubItems(TDocEditing& doc, int par, int level) {
  TAutoList *own = doc.Pars[par]->GetList(), *subItems = nullptr;
  const int first = doc.CollectListParagraphs(*own, doc.GetStoryStart(doc.GetStory(par)), par).front();
  for (int before = par - 1; before >= first; before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    if (!list || IsHeading(*doc.Pars[before]) != IsHeading(*doc.Pars[par])) continue;
    const int there = LevelOf(*doc.Pars[before]);
    if (there == level && !subItems) subItems = list;
    if (there >= level) continue;
    if (list == own && subItems) break;
    subItems = nullptr;  // of another list
  }
  if (!subItems || subItems == own) return own;
  if (subItems->IsBulletLevel(level) || doc.IsStyleList(*subItems)) return subItems;
  // Numbers get a list of their own with the same look, so that they do not count on from the
  // earlier sub-items.
  TAutoList* anew = doc.NewAutoList();
  anew->AssignWithPictures(*subItems, doc);
  return anew;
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
      // Indents that nobody uses any more are erased, so that one remaining entry means agreement.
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
    // Where the style brings the list and the new level has a style too, the paragraphs change
    // their style, which keeps style and level together.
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
      // The step changes list or level, so the run leaves the counts under its old key and returns
      // under its new one, where later runs find it.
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

}  // namespace

void StepListLevels(TDocEditing& doc, const TCompoundFragment& ranges, int delta) {
  TLevelSteps past = Recall<TLevelSteps>(doc).value_or(TLevelSteps());
  TLevelSteps::TStep now{delta, {}};
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) now.Items.emplace_back(par, doc.Pars[par]->Format);
  }
  const auto isSamePar = [](const auto& a, const auto& b) { return a.first == b.first; };
  // After +1, a -1 on the same paragraphs brings back the stored formats, with the former list and
  // indents. Several steps unwind one at a time, the last first.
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
