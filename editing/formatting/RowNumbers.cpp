/*
 * Looks for the one list that numbers a column of a table: it goes through the cells that have the
 * same index as the item's own, and gives up with an empty place at the first that holds several
 * items, belongs to a second list or doesn't say the same.
 */
#include "editing/formatting/RowNumbers.h"

#include <optional>

#include "editing/formatting/ListItems.h"

// The only item of a cell; -1 when there is none, nothing when there are several.
static std::optional<int> FindOnlyItem(const TDocEditing& doc, const TTable::TCell& cell) {
  int item = -1;
  for (int par = cell.First; par <= cell.Last; par++) {
    if (!doc.Pars[par]->GetList()) continue;
    if (item >= 0) return std::nullopt;
    item = par;
  }
  return item;
}

TPlaceInList FindNumbersOfRows(TDocEditing& doc, int par, const std::function<bool(int par)>& isNew) {
  if (!doc.IsInTable(par)) return {};
  const TTable& table = doc.GetTable(par);
  const TTable::TCell& own = table.CellAt(par);
  // In a table, par must be a list item, since its list is used unchecked.
  const TAutoList& list = *doc.Pars[par]->GetList();
  const int level = LevelOf(*doc.Pars[par]);
  if (!list.IsNumberedLevel(level) || !FindOnlyItem(doc, own)) return {};
  TPlaceInList place;
  for (const TTable::TCell& cell : table.Cells) {
    if (cell.Index != own.Index || isNew(cell.First) || doc.IsRowEnd(cell.First)) continue;
    const std::optional<int> item = FindOnlyItem(doc, cell);
    if (!item) return {};
    // Cells without an item don't interrupt the column.
    if (*item < 0) continue;
    TAutoList* other = doc.Pars[*item]->GetList();
    const int otherLevel = LevelOf(*doc.Pars[*item]);
    if (!SayTheSame(list, level, *other, otherLevel) || (place.List && place.List != other)) return {};
    place = {other, otherLevel};
  }
  return place;
}
