/*
 * Rows are measured, cut, parted and widened here by the edges of their cells, so that copied
 * cells and those of a table can be brought onto the same columns. Edges are compared by
 * WidthDiff, not exactly, and most questions begin with CellBehind, which turns an edge into the
 * index of a cell. Some functions change bare row formats, others a table draft, which their
 * caller or AddColumns writes back.
 */
#include "formats/paste/CellEdges.h"

#include <algorithm>
#include <ranges>

#include "editing/tables/TableChanges.h"
#include "editing/tables/TableFrame.h"

int CellBehind(const TRowFormat& row, int32_t edge) {
  // A cell that ends at the edge is passed. With right edges at 100, 200 and 300, the edge 150
  // gives 1, 200 gives 2, and 300 gives 3, which is no cell any more: callers have to compare with
  // CellCount.
  int index = 0;
  while (index < row.CellCount() && WidthDiff(row.CellRight(index), edge) <= 0) index++;
  return index;
}

int32_t CellWidth(const TRowFormat& row, int index) { return row.CellRight(index) - row.CellLeft(index); }
int32_t WidthOf(const TRowFormat& row) { return row.Cells.back().RightEdge - row.LeftEdge; }

int NarrowRow(TRowFormat& row, int32_t width) {
  const int32_t beyond = WidthDiff(WidthOf(row), width);
  if (beyond <= 0) return -1;
  // The first cell that is wider than the excess gives up all of it. Widths of 100, 300 and 100
  // cut to 300 have 200 too much: the second shrinks to 100 and the third moves left with its
  // width.
  int across = 0;
  while (across < row.CellCount() && WidthDiff(CellWidth(row, across), beyond) <= 0) across++;
  // No cell can lose so much alone, so all shrink in proportion. The answer is -1 as for a row
  // that was narrow enough, since no single cell was cut.
  if (across == row.CellCount()) {
    ScaleRow(row, row.LeftEdge, WidthOf(row), width);
    return -1;
  }
  for (int c = across; c < row.CellCount(); c++) row.Cells[static_cast<size_t>(c)].RightEdge -= beyond;
  return across;
}

void TakeLook(TTableCell& cell, const TTableCell& other) {
  // The assignment below takes over the other cell's edge, too, so the own one is kept aside.
  const int32_t edge = cell.RightEdge;
  cell = other;
  cell.RightEdge = edge;
}

void PartCell(TTableDraft::TRow& row, int index, int32_t edge) {
  // In a cell from 100 to 400 parted at 250, 150 lie behind the edge. The new cell comes in with
  // that width, and moving the edges back by as much leaves the row as wide as it was.
  const int32_t behind = row.CellRight(index) - edge;
  row.InsertCell(index + 1, row.Cell(index), row.Text(index).Blank(), behind);
  row.MoveEdges(index, -behind);
}

void PartCellAt(TTableDraft::TRow& row, int32_t edge) {
  // The cell found ends beyond the edge, so only its left side is left to check: an edge between
  // two cells needs no parting.
  const int index = CellBehind(row, edge);
  if (index < row.CellCount() && WidthDiff(edge, row.CellLeft(index)) > 0) PartCell(row, index, edge);
}

TRowFormat ColumnsOf(const TTable& table, size_t row, int32_t edge, int count) {
  // A cell that the edge runs through counts as well.
  const auto columns = [&](const TTable::TRow& each) { return each.Row->CellCount() - CellBehind(*each.Row, edge); };
  if (columns(table.Rows[row]) >= count) return *table.Rows[row].Row;
  return *std::ranges::max_element(table.Rows, {}, columns)->Row;
}

int32_t EdgeBehind(const TRowFormat& columns, int32_t edge, int count) {
  // Held at the last column: with right edges at 100, 200 and 300, one column from 100 on ends at
  // 200, five end at 300.
  return columns.CellRight(std::min(CellBehind(columns, edge) + count, columns.CellCount()) - 1);
}

bool HasCellAcross(const TRowFormat& row, int32_t left, int32_t right) {
  // Only the first cell that reaches beyond the left edge is looked at.
  const int index = CellBehind(row, left);
  return index < row.CellCount() &&
         (WidthDiff(row.CellLeft(index), left) < 0 || WidthDiff(row.CellRight(index), right) > 0);
}

TEdges EdgesFrom(const TRowFormat& row, int first, int count) {
  // One more edge than cells, as LayOver expects.
  TEdges edges = {row.CellLeft(first)};
  for (int c = first; c < std::min(first + count, row.CellCount()); c++) edges.push_back(row.CellRight(c));
  return edges;
}

std::vector<int> LayOver(const TEdges& columns, const TEdges& row) {
  const int count = static_cast<int>(columns.size()) - 1, cells = static_cast<int>(row.size()) - 1;
  std::vector<int> places = {0};
  for (int c = 1; c <= cells; c++) {
    // The row is moved to where the columns begin, so only its widths matter.
    const int32_t right = row[static_cast<size_t>(c)] - row[0] + columns[0];
    // Columns at 0, 100, 200, 300 and a row at 0, 160, 300: the middles 50 and 150 lie before 160,
    // so the first cell gets two columns, the second one, and the places are 0, 2, 3.
    int place = 0;
    while (place < count && (columns[static_cast<size_t>(place)] + columns[static_cast<size_t>(place) + 1]) / 2 < right)
      place++;
    // The inner limit leaves a column for each cell still to come, the outer one gives this cell
    // at least one. With more cells than columns the outer one wins, and places go on beyond the
    // last column.
    places.push_back(std::max(std::min(place, count - (cells - c)), places.back() + 1));
  }
  return places;
}

int CountCellsIn(const TRowFormat& row, int32_t edge, int32_t right, int count) {
  int cells = 0;
  for (int c = 0; c < row.CellCount(); c++)
    cells += WidthDiff(row.CellLeft(c), edge) >= 0 && WidthDiff(row.CellLeft(c), right) < 0;
  return std::min(cells, count);
}

// At the end of the row, empty, and like the last one.
static void AddCell(TTableDraft::TRow& row, int32_t width) {
  const int last = row.CellCount() - 1;
  TTableCell cell = row.Cell(last);
  // A copy that stayed merged would belong to the cells above or below instead of being an empty
  // one.
  cell.VMerged = cell.VMergeFirst = false;
  row.InsertCell(last + 1, cell, row.Text(last).Blank(), width);
}

void WidenRows(TTableDraft& draft, int32_t edge) {
  const std::vector<TTableDraft::TRow*> rows = draft.AllRows();
  const TRowFormat widest =
      **std::ranges::max_element(rows, {}, [](const auto* row) { return row->Cells.back().RightEdge; });
  for (TTableDraft::TRow* row : rows) {
    // Rows that end elsewhere, shorter or already longer, are left alone.
    if (WidthDiff(row->Cells.back().RightEdge, edge) != 0) continue;
    for (int c = CellBehind(widest, edge); c < widest.CellCount() && row->CellCount() < TRowFormat::MaxCells; c++)
      AddCell(*row, CellWidth(widest, c));
  }
}

void StandAlone(const TList<TTableRow*>& copied, TCopiedCells kind) {
  if (kind == ccColumns) {
    FitTableRowsToWidth(copied, copied[0]->AvailableWidth, false);
    // The narrowest row is the measure, so a title that reached over other columns is cut to it.
    // The rows have to be fitted before, as that may change their widths.
    const int32_t width = std::ranges::min(copied | std::views::transform([](auto* row) { return WidthOf(*row); }));
    for (TTableRow* row : copied) {
      row->PreferredWidth = 0;
      NarrowRow(*row, width);
    }
  }
  const auto close = [](TTableCell& cell, TBorderSide side, TBorderSide opposite) {
    // A line of its own stays; a missing one is taken from the opposite side of the same cell.
    if (!cell.Borders[side].IsVisible()) cell.Borders[side] = cell.Borders[opposite];
  };
  for (TTableRow* row : copied) {
    if (kind == ccRows) break;  // they have both sides of the table
    close(row->Cells.front(), sideLeft, sideRight);
    close(row->Cells.back(), sideRight, sideLeft);
  }
  for (TTableCell& cell : copied[0]->Cells) close(cell, sideTop, sideBottom);
  for (TTableCell& cell : copied.Last()->Cells) close(cell, sideBottom, sideTop);
}

void AddColumns(TDocEditing& doc, int par, int count, int before) {
  TTableDraft draft(doc, par);
  const TTableFrame frame(draft);
  const std::vector<TTableDraft::TRow*> rows = draft.AllRows();
  // A copy, because the row it comes from grows in the loop below.
  const TRowFormat widest = **std::ranges::max_element(rows, {}, &TTableDraft::TRow::CellCount);
  // New columns are as wide as the average one: 600 over four cells gives 150.
  const int32_t width = WidthOf(widest) / widest.CellCount();
  const int added = count - widest.CellCount();
  std::vector<TCellRef> cells;
  for (int r = 0; r < draft.RowCount(); r++) {
    TTableDraft::TRow& row = *rows[static_cast<size_t>(r)];
    // A title over all columns gets wider by all that are added, and no cell more.
    if (row.CellCount() == 1 && widest.CellCount() > 1) {
      row.MoveEdges(0, added * width);
      continue;
    }
    for (int c = 0; c < added; c++) {
      // The index is noted before the cell goes in. In front, each goes in at 0 and pushes the
      // earlier ones right, so together they end at 0 to before - 1; behind, the old count is the
      // index of the new cell.
      cells.push_back({r, c < before ? c : row.CellCount()});
      if (c < before)
        row.InsertCell(0, TTableCell(row.Cell(0)), row.Text(0).Blank(), width);
      else
        AddCell(row, width);
    }
  }
  frame.Settle(draft);
  draft.WriteAsItIs();
  LeaveUncounted(doc, par, cells);
}

int FirstOpenPar(const TTable& table, size_t row) {
  for (auto cell = table.Cells.begin() + table.Rows[row].FirstCell; cell->First < table.Rows[row].Last; ++cell) {
    // When all cells of the row go on from above, the row's first paragraph has to do.
    if (!cell->Continuation) return cell->First;
  }
  return table.Rows[row].First;
}
