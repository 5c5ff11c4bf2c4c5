/*
 * Gives newly pasted rows the cells of the nearest rows in the table that are divided alike.
 * LookLikeOthers adds missing columns first, then compares rows by places: the columns in which
 * their cells begin, counted from the cell where the paste starts. The changes are gathered in a
 * draft, with bands and frame read from it before the first change and applied after the last.
 * Only when the draft is written do cells get their copied alignment, as this works on paragraphs
 * of the document.
 */
#include "formats/paste/RowsAlike.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "editing/tables/TableBands.h"
#include "editing/tables/TableFrame.h"
#include "editing/tables/TableTitles.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/CopiedCells.h"
#include "formats/paste/PastePlace.h"

namespace {

using TPlaces = std::vector<int>;  // by cell, the column in which it begins; and where the last one ends

// Of the cells in these columns. None when one of them goes on beyond.
TPlaces PlacesIn(const TRowFormat& row, const TEdges& columns) {
  const int count = static_cast<int>(columns.size()) - 1, first = CellBehind(row, columns[0]);
  const int cells = CountCellsIn(row, columns[0], columns.back(), count);
  // The cells have to begin and end just where the columns do. Over three columns, a cell across
  // two and a single one give 0, 2, 3.
  if (cells == 0 || !SameWidth(row.CellLeft(first), columns[0]) ||
      !SameWidth(row.CellRight(first + cells - 1), columns.back()))
    return {};
  return LayOver(columns, EdgesFrom(row, first, cells));
}

// The nearest row of the table with cells at these places, above or below the new ones; no heading. -1 if there is
// none.
int FindAlike(const TTableDraft& draft, const TPlaces& places, const TEdges& columns, int heading, int first,
              int count) {
  // Goes outwards from the block of new rows, which is never looked at itself. For rows 3 and 4 it
  // tries 2 and 5, then 1 and 6; at the same distance, the one above wins.
  for (int distance = 1; distance < draft.RowCount(); distance++) {
    for (const int row : {first - distance, first + count - 1 + distance}) {
      if (row > heading && row < draft.RowCount() && PlacesIn(draft.Format(row), columns) == places) return row;
    }
  }
  return -1;
}

void TakeCells(TTableDraft& draft, int row, int like) {
  TTableDraft::TRow made = draft.MakeRowBeside(like, row);
  // Merges of the model row would tie the new one to a group of others. LookLikeOthers sets those
  // that the copied cells had.
  made.ClearMerges();
  TTableDraft::TRow& there = draft.Row(row);
  there.HeaderRow = false;
  there.Height = made.Height;
  there.Cells = std::move(made.Cells);
  there.Texts = std::move(made.Texts);
}

// Of a row with a cell in each column.
void JoinCells(TTableDraft::TRow& row, int first, const TPlaces& places) {
  for (int cell = 0; cell + 1 < std::ssize(places); cell++) {
    // For 0, 2, 3 the first cell takes in one neighbour, and the second is then the next in the
    // row, so places and cells stay in step. The width is read before the neighbour goes.
    for (int more = places[static_cast<size_t>(cell) + 1] - places[static_cast<size_t>(cell)]; more > 1; more--) {
      const int32_t width = row.CellWidth(first + cell + 1);
      row.RemoveCell(first + cell + 1);
      row.MoveEdges(first + cell, width);
    }
  }
}

// The cells of a row, from one on, have the alignment that they came with.
void AlignAsCopied(TDocFiles& doc, const TDoc& copy, const TCopiedRow& copied, const TTable& table, int first,
                   size_t from) {
  // Stops at the first cell without a source.
  for (size_t c = from; c < copied.Cells.size() && copied.Cells[c].From; c++) {
    const int cell = table.Cells[static_cast<size_t>(first) + c].First;
    TParFormat format = doc.Pars[cell]->Format;
    format.Set(ppAlignment, copy.Pars[copied.Cells[c].From->First]->Format[ppAlignment]);
    doc.SetParFormat(cell, format);
  }
}

}  // namespace

void LookLikeOthers(TDocFiles& doc, const TPastedContent& content, int par) {
  const std::vector<TCopiedRow> copied = CopiedRows(doc, content);
  const int count = CopiedGrid(content).Columns, rows = static_cast<int>(copied.size());
  const TTable::TCell start = doc.GetTable(par).CellAt(par);
  // The number of the table's first paragraph stays the same when columns are added, so the table
  // can be found again by it.
  const int wanted = start.Index + count, table = doc.GetTable(par).First;
  const TList<TTableRow*> there = doc.GetTableRows(par);
  const int known = (*std::ranges::max_element(there, {}, &TTableRow::CellCount))->CellCount();
  if (known < wanted && wanted <= TRowFormat::MaxCells) AddColumns(doc, par, wanted);
  const TTable before = doc.GetTable(table);
  const int32_t edge = before.Rows[static_cast<size_t>(start.Row)].Row->CellLeft(start.Index);
  const TRowFormat widest = ColumnsOf(before, static_cast<size_t>(start.Row), edge, TRowFormat::MaxCells);
  const TEdges columns = EdgesFrom(widest, CellBehind(widest, edge), count);
  // There are too few columns if the row would have needed more than MaxCells, as none were added
  // then.
  if (std::ssize(columns) <= count) return;
  const auto countCells = [](const TCopiedRow& row) { return row.Format.CellCount(); };
  const TEdges from = EdgesFrom(std::ranges::max_element(copied, {}, countCells)->Format, 0, count);
  TPlaces all(columns.size());
  std::iota(all.begin(), all.end(), 0);

  TTableDraft draft(doc, before.First);
  const TTableBands bands(draft);
  const TTableFrame frame(draft);
  const int heading = static_cast<int>(FindRowsBetweenTitles(doc, before).First);
  std::map<int, size_t> aligned;  // by row, the first cell for which no other says how it is
  for (int i = 0; i < rows; i++) {
    const int row = start.Row + i;
    if (std::ranges::any_of(draft.Format(row).Cells, &TTableCell::VMerged)) continue;  // it belongs to a group
    const TRowFormat& own = copied[static_cast<size_t>(i)].Format;
    const TPlaces places = LayOver(from, EdgesFrom(own, 0, own.CellCount()));
    const auto find = [&](const TPlaces& wanted) {
      return FindAlike(draft, wanted, columns, heading, start.Row, rows);
    };
    // Without a row divided alike, one with a cell in every column will do: its cells are joined
    // afterwards to match the copied ones.
    const int alike = find(places), like = alike < 0 ? find(all) : alike;
    if (like < 0) continue;
    TakeCells(draft, row, like);
    const int first = CellBehind(draft.Row(row), edge);
    if (alike < 0) JoinCells(draft.Row(row), first, places);
    // Columns just added have no model for their alignment. If the table had 4 and the paste
    // begins at index 3, the copied alignment holds from the first cell at place 1 or later;
    // without a row alike, it holds from cell 0.
    aligned[i] =
        alike < 0 ? 0 : static_cast<size_t>(std::ranges::lower_bound(places, known - start.Index) - places.begin());
    for (int c = 0; c < own.CellCount(); c++) {
      const TTableCell& cell = own.Cells[static_cast<size_t>(c)];
      draft.Cell({row, first + c}).VMerged = cell.VMerged;
      draft.Cell({row, first + c}).VMergeFirst = cell.VMergeFirst;
    }
  }
  frame.Settle(draft);
  bands.Paint(draft);
  draft.WriteAsItIs();

  // Fetched anew, as the draft has changed the rows and cells since the table was copied to
  // before.
  const TTable now = doc.GetTable(before.First);
  if (!content.Text.Doc) aligned.clear();  // plain text has none
  for (const auto& [i, cell] : aligned) {
    const TTable::TRow& row = now.Rows[static_cast<size_t>(start.Row + i)];
    const int first = row.FirstCell + CellBehind(*row.Row, edge);
    AlignAsCopied(doc, *content.Text.Doc, copied[static_cast<size_t>(i)], now, first, cell);
  }
  PlaceCaret(doc, doc.GetCellRangeByIndex(now.Rows[static_cast<size_t>(start.Row)].First, start.Index).Start);
}
