/*
 * Moves padding between rows and their cells when rows join a table or a table is read as a whole.
 * An Unset cell follows its row, so a row's value can change without moving text only if the cells
 * that relied on it get the old value first.
 */
#include "document/model/CellPadding.h"

#include <algorithm>
#include <map>

void TakeCellPadding(TRowFormat& row, const TRowFormat& first) {
  for (size_t side = 0; side < row.CellPadding.size(); side++) {
    if (row.CellPadding[side] == first.CellPadding[side]) continue;
    for (TTableCell& cell : row.Cells) {
      // Must come before the row's own value is replaced. If the row has 100 and the first row 50,
      // Unset cells get 100 and keep their look; cells with a value of their own are left alone.
      if (cell.Padding[side] == Unset) cell.Padding[side] = row.CellPadding[side];
    }
  }
  row.CellPadding = first.CellPadding;
}

void JoinCellPadding(TRowFormat& row, const TRowFormat& beside, int from) {
  if (row.CellPadding == beside.CellPadding) return;
  row.CellPadding = beside.CellPadding;
  for (size_t c = 0; c < row.Cells.size(); c++) {
    // Cells beyond the last column take the padding of the last one. The row beside must have at
    // least one cell.
    const TTableCell& column = beside.Cells[std::min(static_cast<size_t>(from) + c, beside.Cells.size() - 1)];
    for (size_t side = 0; side < row.CellPadding.size(); side++) {
      if (row.Cells[c].Padding[side] == Unset) row.Cells[c].Padding[side] = column.Padding[side];
    }
  }
}

void GatherCellPadding(std::span<TTableRow* const> rows) {
  for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
    std::map<int32_t, int> cells;  // by padding
    for (const TTableRow* row : rows) {
      for (int c = 0; c < row->CellCount(); c++) cells[row->CellPaddingAt(c, side)]++;
    }
    if (cells.empty()) continue;
    // On a tie the smaller padding wins, as the map is in ascending order and the first maximum is
    // taken.
    const int32_t usual = std::ranges::max_element(cells, {}, [](const auto& each) { return each.second; })->first;
    for (TTableRow* row : rows) {
      for (int c = 0; c < row->CellCount(); c++) {
        const int32_t padding = row->CellPaddingAt(c, side);
        row->Cells[static_cast<size_t>(c)].Padding[side] = padding == usual ? Unset : padding;
      }
      // Set only after the last cell of the row has been read, since CellPaddingAt may fall back
      // on this value.
      row->CellPadding[side] = usual;
    }
  }
}
