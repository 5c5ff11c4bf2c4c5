#include "document/model/CellPadding.h"

void TakeCellPadding(TRowFormat& row, const TRowFormat& first) {
  for (size_t side = 0; side < row.CellPadding.size(); side++) {
    if (row.CellPadding[side] == first.CellPadding[side]) continue;
    for (TTableCell& cell : row.Cells) {
      if (cell.Padding[side] == Unset) cell.Padding[side] = row.CellPadding[side];
    }
  }
  row.CellPadding = first.CellPadding;
}
