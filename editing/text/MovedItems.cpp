#include "editing/text/MovedItems.h"

#include <algorithm>
#include <ranges>

#include "document/model/ParKinds.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/PastedLists.h"
#include "editing/undo/Memory.h"
#include "editing/undo/ParFormatStep.h"

namespace {

bool IsIn(int par, const TParBlock& block) { return block.First <= par && par <= block.Last; }

std::vector<int32_t> ListsOf(const TDocEditing& doc, const std::vector<int>& items) {
  std::vector<int32_t> lists;
  for (const int par : items) lists.push_back(doc.Pars[par]->Format[ppList]);
  return lists;
}

// Whether they touch an item of the one list that all of them have: who moves within a list stays what it was there,
// also among steps of another level that look the same.
bool StayInList(const TDocEditing& doc, const TParBlock& moved) {
  const auto allAreOf = [&](const TAutoList* list) {
    const auto isOther = [&](int par) { return doc.Pars[par]->GetList() != list; };
    return list && std::ranges::none_of(std::views::iota(moved.First, moved.Last + 1), isOther);
  };
  return (moved.First > 0 && allAreOf(doc.Pars[moved.First - 1]->GetList())) ||
         (moved.Last < doc.GetStoryEnd(stMainText) && allAreOf(doc.Pars[moved.Last + 1]->GetList()));
}

}  // namespace

void CountMovedItems(TDocEditing& doc, const TParBlock& moved, const TParBlock& passed, TFirstLists first) {
  if (passed.First > passed.Last) return;
  std::vector<int> items;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->GetList()) items.push_back(par);
  }
  const auto others = std::ranges::stable_partition(items, [&](int par) { return IsIn(par, moved); });
  const TFirstLists now{items.size() - others.size(), ListsOf(doc, items)};
  if (first.Moved != now.Moved || first.Lists.size() != now.Lists.size()) first = now;  // other paragraphs move

  // Text that moves between items parts them elsewhere: those that it passes belong to the list on their side then.
  const bool parts = static_cast<int>(now.Moved) <= moved.Last - moved.First;
  std::vector<int> parted;
  for (size_t i = 0; i < items.size(); i++) {
    const int par = items[i];
    const bool joined = first.Lists[i] != now.Lists[i];  // after a key before
    if (joined) FormatEachParagraph(doc, doc.GetParRange(par), {{ppList, first.Lists[i]}});
    const bool isPassed = parts && IsIn(par, passed) && !IsHeading(*doc.Pars[par]) && !doc.IsInTable(par);
    if (i >= now.Moved && (joined || isPassed)) parted.push_back(par);
  }
  if (!parted.empty()) {
    for (const TFragment& run : RangesOf(doc, parted)) CountPassedItems(doc, {run.Start.Par, run.End.Par}, moved);
  }
  if (!StayInList(doc, moved)) CountAmongNeighbours(doc, moved.First, moved.Last);
  if (ListsOf(doc, items) != first.Lists) Remember(doc, std::move(first));
}
