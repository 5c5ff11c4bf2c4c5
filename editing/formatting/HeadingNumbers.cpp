/*
 * Carries the numbers that headings got by hand through a change of their outline level.
 * KeepHeadingNumbers first finds the number that each heading will have and the items that count
 * below it, then runs the change, and then gives out the numbers and shifts the items. The search
 * has to come first, as it reads the lists and levels that the change may replace.
 */
#include "editing/formatting/HeadingNumbers.h"

#include <algorithm>

#include "document/model/ParKinds.h"
#include "editing/DocEditing.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/StyleLook.h"
#include "editing/undo/ParFormatStep.h"

namespace {

// How the list of a heading numbers those of another level: as it does the others there. Else by that level, where its
// levels are those of headings; a list of one level counts on. Among others without any it has no number.
TParFormat FindNumberOfLevel(const TDocEditing& doc, int heading, int level) {
  const TParFormat& own = doc.Pars[heading]->Format;
  const TAutoList* list = doc.Pars[heading]->GetList();
  if (!list) return {};
  TParFormat number;
  bool hasOthers = false, haveNumbers = false;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    const TParFormat& other = doc.Pars[par]->Format;
    if (other[ppOutlineLevel] != level) continue;
    hasOthers = true;
    haveNumbers |= doc.Pars[par]->GetList() && ShowsNumbers(other);
    if (other[ppList] != own[ppList]) continue;
    for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent, ppTabs})
      number.Set(prop, other[prop]);
    return number;
  }
  // The two flags differ only where the level has headings of which none shows a number. A list of
  // several levels helps only if this heading stood on the list level of its outline level.
  if (hasOthers != haveNumbers || (!list->SingleLevel && own[ppListLevel] != own[ppOutlineLevel])) return {};
  number = {{ppList, own[ppList]}, {ppListLevel, list->SingleLevel ? 0 : level}};
  // Indents that were set by hand stay: they follow the list only if they were those of its old
  // level.
  if (IndentsOf(own) == IndentsOf(list->Level(own[ppListLevel]).ParFormat))
    SetIndents(number, IndentsOf(list->Level(level).ParFormat));
  return number;
}

// The text below a heading that counts in its list, on deeper levels.
std::vector<int> FindItemsBelow(const TDocModel& doc, int heading) {
  const TPar& above = *doc.Pars[heading];
  std::vector<int> items;
  // With the heading itself as the last one the loop doesn't run, and there are no items.
  const int last = above.GetList() && IsHeading(above) ? doc.GetStoryEnd(doc.GetStory(heading)) : heading;
  for (int par = heading + 1; par <= last && !IsHeading(*doc.Pars[par]); par++) {
    const TPar& item = *doc.Pars[par];
    if (item.GetList() == above.GetList() && LevelOf(item) > LevelOf(above)) items.push_back(par);
  }
  return items;
}

void ShiftItems(TDocEditing& doc, const std::vector<int>& items, int levels) {
  if (items.empty() || levels == 0) return;
  const TAutoList& list = *doc.Pars[items.front()]->GetList();
  // Read before the loop, since each item that moves could change what the list agrees on.
  const TLevelIndents indents = AgreedIndents(doc, list, doc.GetDocumentRange());
  for (const int par : items) {
    const int level = std::clamp(LevelOf(*doc.Pars[par]) + levels, 0, TAutoList::LevelCount - 1);
    // An item with its number from a style gets the style of the new level, but not one that would
    // make a heading of it.
    const int style = StyleHasList(*doc.Pars[par]) ? doc.Styles.IndexOfListLevel(list.Handle(), level) : -1;
    if (style >= 0 && GetOutlineLevel(*doc.Styles[style]) == BodyText)
      doc.ApplyStyle(doc.GetParRange(par), style);
    else
      PutIntoList(doc, par, list, level, indents);
  }
}

}  // namespace

void KeepHeadingNumbers(TDocEditing& doc, const TCompoundFragment& ranges, int level,
                        const std::function<void()>& change) {
  if (level >= BodyText) return change();
  std::vector<std::pair<int, TParFormat>> numbers;
  struct TItemsBelow {
    int Heading, Level;
    const TAutoList* List;
    std::vector<int> Pars;
  };
  std::vector<TItemsBelow> below;
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TPar& heading = *doc.Pars[par];
      if (heading.GetList() && IsHeading(heading) && !StyleHasList(heading))
        numbers.emplace_back(par, FindNumberOfLevel(doc, par, level));
    }
    const TPar& last = *doc.Pars[range.End.Par];
    below.push_back({range.End.Par, LevelOf(last), last.GetList(), FindItemsBelow(doc, range.End.Par)});
  }
  change();
  for (const auto& [par, number] : numbers) {
    if (!StyleHasList(*doc.Pars[par]) && !number.IsClear()) FormatEachParagraph(doc, doc.GetParRange(par), number);
  }
  for (TItemsBelow& items : below) {
    const auto left = [&](int par) { return doc.Pars[par]->GetList() != items.List; };
    std::erase_if(items.Pars, left);
    // A heading that went from level 0 to 1 moves items on levels 1 and 2 to 2 and 3. If it left
    // the list, they stay.
    if (!left(items.Heading)) ShiftItems(doc, items.Pars, LevelOf(*doc.Pars[items.Heading]) - items.Level);
  }
}
