/*
 * Carries formats from one selection to another. LoadPainterCells copies the selected cells of a
 * table, row by row, into paintedRows, which keeps them until the next load or DropPainterCells.
 * ApplyFormatPainter gives the selection either a style or the formats of characters, of
 * paragraphs and, within one table, of these cells. Source and target may differ in size.
 */
#include "editing/formatting/FormatPainter.h"

#include <algorithm>

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/formatting/TypedMarks.h"
#include "editing/tables/TableSelection.h"
#include "foundation/managers/ParFormatClipboard.h"

namespace {

struct TPaintedRow {
  TRowFormat Format;  // with the cells that were selected
  bool Whole;
};
std::vector<TPaintedRow> paintedRows;

// The indexes of the selected cells, row by row.
std::vector<std::pair<TTableRow*, std::vector<size_t>>> GetCellsByRow(TDocEditing& doc) {
  std::vector<std::pair<TTableRow*, std::vector<size_t>>> rows;
  for (const int index : GetSelectedCells(doc)) {
    const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    TTableRow* row = table.Rows[static_cast<size_t>(cell.Row)].Row;
    if (!row || cell.Index >= row->CellCount()) continue;
    // Relies on the cells of a row following each other: a row that came back later would get a
    // second entry.
    if (rows.empty() || rows.back().first != row) rows.push_back({row, {}});
    rows.back().second.push_back(static_cast<size_t>(cell.Index));
  }
  return rows;
}

// Rows and cells are used in turn; the last one goes on.
template <class T>
const T& InTurn(const std::vector<T>& items, size_t turn) {
  // There must be an item. Two painted rows on four selected ones are used as 0, 1, 1, 1.
  return items[std::min(turn, items.size() - 1)];
}

void PaintRow(TRowFormat& row, const std::vector<size_t>& cells, const TPaintedRow& source) {
  if (source.Whole) {
    for (TTableCell& cell : row.Cells) {  // the row moves as a whole
      // Has to come before LeftEdge is set, as it needs the old one: when the row goes from 100 to
      // 300, a cell edge at 2100 goes to 2300, and widths stay.
      if (cell.RightEdge != Unset) cell.RightEdge += source.Format.LeftEdge - row.LeftEdge;
    }
    row.LeftEdge = source.Format.LeftEdge;
    row.Alignment = source.Format.Alignment;
    row.CellPadding = source.Format.CellPadding;
    row.KeepTogether = source.Format.KeepTogether;
    row.HeaderRow = source.Format.HeaderRow;
  }
  for (size_t turn = 0; turn < cells.size(); turn++) {
    const TTableCell& look = InTurn(source.Format.Cells, turn);
    // The continuation still takes its turn, so the looks behind it reach the cells that
    // correspond to them.
    if (look.IsMergeContinuation()) continue;
    TTableCell& cell = row.Cells[cells[turn]];
    cell.Padding = look.Padding;
    cell.VertAlign = look.VertAlign;
    cell.Borders = look.Borders;
    cell.Shading = look.Shading;
    cell.PatternColor = look.PatternColor;
    cell.ShadingPercent = look.ShadingPercent;
  }
}

}  // namespace

void DropPainterCells() { paintedRows.clear(); }

void LoadPainterCells(TDocEditing& doc) {
  paintedRows.clear();
  if (!doc.HasSelection() || !IsSelectionInOneTable(doc)) return;
  const TFragment& first = doc.Selection[0];
  // A selection that ends before its cell does is one of text, and no cells are loaded.
  if (first.End < doc.GetCellRange(first.Start.Par).End) return;
  for (const auto& [row, cells] : GetCellsByRow(doc)) {
    TPaintedRow painted{*row, cells.size() == row->Cells.size()};
    painted.Format.Cells.clear();
    for (const size_t cell : cells) painted.Format.Cells.push_back(row->Cells[cell]);
    paintedRows.push_back(std::move(painted));
  }
}

void ApplyFormatPainter(TDocEditing& doc, int style) {
  const TCompoundFragment target = NewSelectionFragment(doc);
  if (style >= 0) {
    doc.ApplyStyle(target, style);
    return DeleteRepeatedNumbers(doc, target);
  }
  doc.FormatFont(doc.Selection, TypingTool.Format);
  if (ParFormatClipboard.Valid) doc.FormatParagraphs(target, ParFormatClipboard.FormatFor(doc.GetCaretParFormat()));
  if (paintedRows.empty() || !IsSelectionInOneTable(doc)) return;
  TRowFormats rows;
  for (const auto& [row, cells] : GetCellsByRow(doc)) {
    rows.emplace_back(row, *row);
    // The row was just added, so the first one has turn 0.
    PaintRow(rows.back().second, cells, InTurn(paintedRows, rows.size() - 1));
  }
  doc.FormatTableRows(GetFirstSelectedPar(doc), std::move(rows));
}
