// What is selected in a table, in terms of its grid; and the way from cell to cell with the Tab key.
#include "editing/tables/TableSelection.h"

#include "document/view/SelectionQueries.h"

#include <algorithm>
#include <set>

#include "document/model/StateFlags.h"
#include "editing/tables/TableTitles.h"

namespace {

const TTable::TCell& CellOf(const TTable& table, int cell) { return table.Cells[static_cast<size_t>(cell)]; }
const TTableRow* RecordOf(const TTable& table, const TTable::TCell& cell) {
  return table.Rows[static_cast<size_t>(cell.Row)].Row;
}
// The grid has an entry for the end of a row behind its cells, with an Index not below the cell
// count. What fails this test has a record, so RecordOf can be used on it.
bool IsEndOfRow(const TTable& table, const TTable::TCell& cell) {
  return !RecordOf(table, cell) || cell.Index >= RecordOf(table, cell)->CellCount();
}
// CellAt gives a reference into Cells, so the distance from the start is the index. The paragraph
// must lie in this table.
int IndexAt(const TTable& table, int par) { return static_cast<int>(&table.CellAt(par) - table.Cells.data()); }

// The cells that are shown of these, each with those that its merge hides.
std::vector<int> WithMerges(const TTable& table, const std::vector<int>& cells) {
  std::vector<int> all;
  // Hidden cells come after the one they belong to, so the search starts at the first given cell;
  // INT_MAX skips it for an empty list. The list must be sorted. A hidden cell whose origin isn't
  // listed drops out.
  for (int c = cells.empty() ? INT_MAX : cells[0]; c < static_cast<int>(table.Cells.size()); c++) {
    if (std::binary_search(cells.begin(), cells.end(), CellOf(table, c).Origin)) all.push_back(c);
  }
  return all;
}

// Cells that stand side by side in a row.
struct TRun {
  int Row, First, Last;
};
// Cells 0, 1 and 3 of one row make two runs, 0 to 1 and 3 to 3. The cells must come in the order
// of the grid.
std::vector<TRun> GetRuns(const TTable& table, const std::vector<int>& cells) {
  std::vector<TRun> runs;
  for (const int c : cells) {
    const TTable::TCell& cell = CellOf(table, c);
    if (runs.empty() || runs.back().Row != cell.Row || runs.back().Last + 1 != cell.Index) {
      runs.push_back({cell.Row, cell.Index, cell.Index});
    }
    runs.back().Last = cell.Index;
  }
  return runs;
}
int32_t EdgeOf(const TTable& table, const TRun& run, int index) {
  return table.Rows[static_cast<size_t>(run.Row)].Row->CellLeft(index);
}

// One run in each row, and no row left out.
bool FollowEachOther(const std::vector<TRun>& runs) {
  // Two runs in one row fail as well, since the second has the same Row instead of the next.
  return std::adjacent_find(runs.begin(), runs.end(),
                            [](const TRun& a, const TRun& b) { return b.Row != a.Row + 1; }) == runs.end();
}

}  // namespace

const TTable& GetFittedTable(TDocEditing& doc, int par) {
  const TTable& table = doc.GetTable(par);
  if (table.Edges) return table;
  int32_t known = 0;
  bool unplaced = false, joined = false;  // joined: they come from places of different widths
  for (const TTable::TRow& row : table.Rows) {
    if (!row.Row) continue;
    const int32_t width = row.Row->AvailableWidth;
    unplaced |= width == 0;
    joined |= width > 0 && known > 0 && width != known;
    if (known == 0) known = width;
  }
  // Widths of 0 and 9000 fit the whole table to 9000. With 9000 and 6000 there is no common width,
  // so the section's first column decides. Rows that are placed and agree need nothing.
  if (unplaced || joined)
    doc.FitTable(par, known > 0 && !joined ? known : doc.GetSection(par)->GetColumnExtent(0).Width);
  return table;
}

// Gives grid indexes in ascending order without duplicates, ends of rows included. The functions
// below rely on that order for their binary searches.
std::vector<int> GetTouchedCells(TDocEditing& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  if (table.Cells.empty()) return {};
  if (!doc.HasSelection()) return {IndexAt(table, doc.Caret.Par)};
  std::vector<int> cells;
  for (const TFragment& range : doc.Selection) {
    if (IsFragmentEmpty(range)) continue;
    // A range from the end of paragraph 5 to offset 0 of paragraph 8 touches 6 and 7 alone.
    const int first = range.Start.Par + (range.Start.Offset >= doc.GetParLength(range.Start.Par));
    const int last = std::min(range.End.Par - (range.End.Offset == 0), table.Last);
    if (first > last || last < table.First) continue;
    for (int c = IndexAt(table, first), end = IndexAt(table, last); c <= end; c++) cells.push_back(c);
  }
  std::ranges::sort(cells);
  const auto rest = std::ranges::unique(cells);
  cells.erase(rest.begin(), rest.end());
  return cells;
}

// A row whose end alone is selected is listed too. As the touched cells are sorted, comparing with
// the last entry is enough to avoid duplicates.
std::vector<int> GetSelectedRows(TDocEditing& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::vector<int> rows;
  for (const int c : GetTouchedCells(doc)) {
    if (rows.empty() || rows.back() != CellOf(table, c).Row) rows.push_back(CellOf(table, c).Row);
  }
  return rows;
}

// Hidden cells of merges stay in. With the row ends gone, every cell left has a record.
std::vector<int> GetSelectedCells(TDocEditing& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::vector<int> cells = GetTouchedCells(doc);
  std::erase_if(cells, [&](int c) { return IsEndOfRow(table, CellOf(table, c)); });
  return cells;
}

std::vector<TCellRef> GetSelectedCellRefs(TDocEditing& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::vector<TCellRef> cells;
  for (const int c : GetSelectedCells(doc)) cells.push_back({CellOf(table, c).Row, CellOf(table, c).Index});
  return cells;
}

std::vector<int> GetColumnCells(TDocEditing& doc, int par, int32_t left, int32_t right) {
  const TTable& table = GetFittedTable(doc, par);
  std::vector<int> cells;
  for (int c = 0; c < static_cast<int>(table.Cells.size()); c++) {
    const TTable::TCell& cell = CellOf(table, c);
    if (IsEndOfRow(table, cell)) continue;
    const TTableRow& row = *RecordOf(table, cell);
    const int32_t from = std::max(left, row.CellLeft(cell.Index)), to = std::min(right, row.CellRight(cell.Index));
    if (WidthDiff(to, from) <= 0) continue;
    // An overlap within LargestMisfit counts only if it fills the column or the cell. So very
    // narrow ones are found, while a neighbour that is slightly out of line isn't.
    if (to - from > LargestMisfit ||
        WidthDiff(to - from, std::min(right - left, row.CellRight(cell.Index) - row.CellLeft(cell.Index))) == 0)
      cells.push_back(c);
  }
  return cells;
}

TCompoundFragment GetCellFragments(TDocEditing& doc, int par, const std::vector<int>& cells) {
  const TTable& table = doc.GetTable(par);
  TCompoundFragment fragments;
  for (const int c : cells) fragments.Gather(doc.GetCellRange(CellOf(table, c).First));
  return fragments;
}

// The row whose selected cells are narrowest in sum tells the columns, for a title or merged cell
// over them would claim more. With 0 to 9000 selected above 3000 to 6000, the answer is 3000 to
// 6000. Cells side by side make one pair of edges.
std::vector<std::pair<int32_t, int32_t>> GetSelectedColumns(TDocEditing& doc) {
  const TTable& table = GetFittedTable(doc, GetFirstSelectedPar(doc));
  std::vector<std::pair<int32_t, int32_t>> narrowest, columns;
  const auto widthOf = [](const auto& edges) {
    int32_t width = 0;
    for (const auto& [left, right] : edges) width += right - left;
    return width;
  };
  const std::vector<TRun> runs = GetRuns(table, GetSelectedCells(doc));
  for (size_t i = 0; i < runs.size(); i++) {
    columns.emplace_back(EdgeOf(table, runs[i], runs[i].First), EdgeOf(table, runs[i], runs[i].Last + 1));
    if (i + 1 < runs.size() && runs[i + 1].Row == runs[i].Row) continue;
    if (narrowest.empty() || WidthDiff(widthOf(columns), widthOf(narrowest)) < 0) narrowest = columns;
    columns.clear();
  }
  return narrowest;
}

TTableSelType GetTableSelType(TDocEditing& doc) {
  if (!IsSelectionInOneTable(doc)) return tsCells;
  const int par = GetFirstSelectedPar(doc);
  const TTable& table = GetFittedTable(doc, par);
  const std::vector<int> rows = GetSelectedRows(doc), cells = GetSelectedCells(doc);
  const TTableSelType whole = rows.size() == table.Rows.size() ? tsTable : tsRows;
  if (!doc.HasSelection()) return doc.GetTableRow(par) && doc.GetTableRow(par)->CellCount() == 1 ? whole : tsCells;
  // Nothing but row ends is selected, which stands for their rows.
  if (cells.empty()) return whole;
  if (!IsCellBlockSelection(doc, doc.Selection)) return tsCells;
  // The only cell of a row, without the row's end, is a box whose text is meant.
  if (cells.size() == 1 && doc.GetTableRow(par)->CellCount() == 1 && doc.Selection.Count() == 1 &&
      doc.Selection[0].End.Par <= CellOf(table, cells[0]).Last)
    return tsCells;

  // What a merge hides counts as selected with its neighbours, and so does a merged cell that other rows share; but not
  // one beside titles.
  const auto isShared = [&](int c) {
    if (CellOf(table, c).Continuation) return true;
    // The merge must reach into a row that isn't selected and has as many cells as the one where
    // it begins.
    const TTable::TCell& last = CellOf(table, WithMerges(table, {c}).back());
    return !std::ranges::binary_search(rows, last.Row) &&
           RecordOf(table, last)->CellCount() == RecordOf(table, CellOf(table, c))->CellCount();
  };
  const auto isCovered = [&](int row) {
    for (int c = table.Rows[static_cast<size_t>(row)].FirstCell; !IsEndOfRow(table, CellOf(table, c)); c++) {
      if (!std::ranges::binary_search(cells, c) && !isShared(c)) return false;
    }
    return true;
  };
  const auto isHidden = [&](int c) { return CellOf(table, c).Continuation; };
  // Comes before the test for columns, which a selection of the whole table would pass as well.
  if (std::all_of(rows.begin(), rows.end(), isCovered)) return whole;

  // A set keeps the order of the grid, which the comparison with shown needs, and takes a cell
  // once even if it lies in several columns.
  std::set<int> columns;
  for (const auto& [left, right] : GetSelectedColumns(doc)) {
    for (const int c : GetColumnCells(doc, par, left, right)) columns.insert(c);
  }
  std::vector<int> shown = cells;
  std::erase_if(shown, isHidden);
  std::erase_if(columns, isHidden);
  // Hidden cells are gone from both sides, so it doesn't matter whether the selection happened to
  // include them.
  return std::equal(columns.begin(), columns.end(), shown.begin(), shown.end()) ? tsColumns : tsCells;
}

// Here left and right say how far the cell sticks out of the column. It must cover the column
// within the tolerance and stick out clearly on at least one side. A cell from 0 to 6000 over a
// column from 3000 to 6000 has 3000 and 0, and goes across if LargestMisfit is below 3000.
bool GoesAcross(const std::pair<int32_t, int32_t>& cell, const std::pair<int32_t, int32_t>& column) {
  const int32_t left = column.first - cell.first, right = cell.second - column.second;
  return std::min(left, right) >= -LargestMisfit && std::max(left, right) > LargestMisfit;
}

int32_t GetWidthIn(const std::pair<int32_t, int32_t>& cell, const std::vector<std::pair<int32_t, int32_t>>& columns) {
  int32_t width = 0;
  for (const auto& [left, right] : columns)
    width += std::max(0, std::min(cell.second, right) - std::max(cell.first, left));
  return width;
}

// Unlike GoesAcross, this takes the columns together and doesn't ask that one be covered. A cell
// from 0 to 9000 has 6000 inside the columns 0 to 3000 and 3000 to 6000, and 3000 outside. Where
// less than the tolerance is inside, that part is the limit.
bool GoesBeyond(const std::pair<int32_t, int32_t>& cell, const std::vector<std::pair<int32_t, int32_t>>& columns) {
  const int32_t inside = GetWidthIn(cell, columns);
  return inside > 0 && cell.second - cell.first - inside > std::min(LargestMisfit, inside);
}

// The list is empty unless the selection amounts to whole columns: no cell of theirs may be
// missing, and no selected one may lie outside.
std::vector<TCellRef> GetCellsOfWholeColumns(TDocEditing& doc) {
  if (!IsCellBlockSelection(doc, doc.Selection)) return {};
  const int par = GetFirstSelectedPar(doc);
  const TTable& table = GetFittedTable(doc, par);
  const auto columns = GetSelectedColumns(doc);
  std::set<int> all;
  for (const auto& [left, right] : columns) {
    for (const int c : GetColumnCells(doc, par, left, right)) all.insert(c);
  }
  const std::vector<int> selected = GetSelectedCells(doc);
  const size_t titles = FindRowsBetweenTitles(doc, table).First;
  const auto isMissing = [&](int c) {
    const TTable::TCell& cell = CellOf(table, c);
    if (cell.Continuation || std::ranges::binary_search(selected, c)) return false;
    if (static_cast<size_t>(cell.Row) < titles && IsEmptyCell(doc, cell)) return false;  // beside a title
    const TTableRow& row = *RecordOf(table, cell);
    return std::ranges::none_of(columns, [&](const auto& edges) {
      return GoesAcross({row.CellLeft(cell.Index), row.CellRight(cell.Index)}, edges);
    });
  };
  std::vector<TCellRef> cells;
  if (std::ranges::any_of(all, isMissing) || !std::ranges::includes(all, selected)) return cells;
  // This takes in the cells that isMissing excused, such as hidden ones and those that go across,
  // although they may not be selected.
  for (const int c : all) cells.push_back({CellOf(table, c).Row, CellOf(table, c).Index});
  return cells;
}

// Takes out of a selection of columns the cells that reach over their borders; a selection of
// another kind comes back as it is. With moves, the columns are judged together by GoesBeyond,
// otherwise one by one by GoesAcross.
TCompoundFragment GetOwnCellsOfColumns(TDocEditing& doc, bool moves) {
  if (!doc.HasSelection()) return doc.Selection;
  const TTableSelType type = GetTableSelType(doc);
  if (type != tsColumns && (type != tsCells || !IsCellBlockSelection(doc, doc.Selection))) return doc.Selection;
  const int par = GetFirstSelectedPar(doc);
  const TTable& table = doc.GetTable(par);
  const auto columns = GetSelectedColumns(doc);
  const auto goesAcross = [&](int c) {
    const TTable::TCell& cell = CellOf(table, c);
    const TTableRow& row = *RecordOf(table, cell);
    const std::pair own(row.CellLeft(cell.Index), row.CellRight(cell.Index));
    return moves ? GoesBeyond(own, columns)
                 : std::ranges::any_of(columns, [&](const auto& edges) { return GoesAcross(own, edges); });
  };
  // Of a part of a column, the selection passes over what stands between; its ends are meant.
  std::vector<int> cells = GetSelectedCells(doc);
  const auto first = std::ranges::find_if_not(cells, goesAcross);
  const auto last = std::find_if_not(cells.rbegin(), cells.rend(), goesAcross);
  // When all cells go across, taking them out would leave nothing.
  if (first == cells.end()) return doc.Selection;
  // From whole columns, crossing cells are dropped anywhere; otherwise only between the first and
  // last cell that keep within, so those at the ends stay selected.
  const int from = type == tsColumns ? 0 : *first, to = type == tsColumns ? INT_MAX : *last;
  const auto gone = std::erase_if(cells, [&](int c) { return c >= from && c <= to && goesAcross(c); });
  return gone == 0 ? doc.Selection : GetCellFragments(doc, par, cells);
}

TMergeCellsInfo CanMergeCells(TDocEditing& doc) {
  if (!doc.HasSelection() || !IsSelectionInOneTable(doc)) return {TMergeCellsInfo::OneCell};
  const TTable& table = GetFittedTable(doc, GetFirstSelectedPar(doc));
  const std::vector<int> cells = GetSelectedCells(doc);
  if (cells.empty()) return {TMergeCellsInfo::OnlyRowEnds};
  if (std::count_if(cells.begin(), cells.end(), [&](int c) { return !CellOf(table, c).Continuation; }) < 2) {
    return {TMergeCellsInfo::OneCell};
  }
  const std::vector<TRun> runs = GetRuns(table, WithMerges(table, cells));
  const int32_t left = EdgeOf(table, runs[0], runs[0].First), right = EdgeOf(table, runs[0], runs[0].Last + 1);
  // Edges are compared exactly, without the tolerance of GetColumnCells: a row that is off by one
  // twip spoils the rectangle.
  const bool flush = std::all_of(runs.begin(), runs.end(), [&](const TRun& run) {
    return EdgeOf(table, run, run.First) == left && EdgeOf(table, run, run.Last + 1) == right;
  });
  if (!flush || !FollowEachOther(runs)) return {TMergeCellsInfo::NoRectangle};
  return {TMergeCellsInfo::Possible, runs[0].Row, runs.back().Row, left, right};
}

std::vector<int> GetEqualizableBlock(TDocEditing& doc) {
  if (!IsCellBlockSelection(doc, doc.Selection)) return {};
  const TTable& table = GetFittedTable(doc, GetFirstSelectedPar(doc));
  const std::vector<int> selected = GetSelectedCells(doc);
  // A hidden cell at the top belongs to a merge that begins outside.
  std::vector<int> cells = WithMerges(table, selected);
  if (!std::includes(cells.begin(), cells.end(), selected.begin(), selected.end())) return {};
  const std::vector<TRun> runs = GetRuns(table, cells);
  const auto several = [](const TRun& run) { return run.Last > run.First; };
  // Some row needs two cells side by side, or there is nothing to even out. An empty block ends
  // here as well, so runs[0] exists below.
  if (!FollowEachOther(runs) || std::none_of(runs.begin(), runs.end(), several)) return {};
  if (std::none_of(cells.begin(), cells.end(), [&](int c) { return CellOf(table, c).Continuation; })) return cells;

  const auto edges = [&](const TRun& run) {
    std::vector<int32_t> all;
    for (int i = run.First; i <= run.Last + 1; i++) all.push_back(EdgeOf(table, run, i));
    return all;
  };
  const auto likeFirst = [&](const TRun& run) { return edges(run) == edges(runs[0]); };
  // With a merge inside, rows that differ in any edge are refused, as dividing them one by one
  // could pull the parts of the merge out of line.
  return std::all_of(runs.begin(), runs.end(), likeFirst) ? cells : std::vector<int>();
}

// --- Tab and Shift+Tab. A merged cell lies on the way once, in the row where it begins.

bool TDocEditing::SelectNeighbourCell(int par, int step) {
  const TTable& table = GetTable(par);
  const int count = static_cast<int>(table.Cells.size());
  if (count == 0) return false;
  int at = IndexAt(table, par);
  // Row ends and hidden cells are stepped over. Running off either end of the table returns false
  // before the selection or the caret is touched.
  do {
    at += step;
    if (at < 0 || at >= count) return false;
  } while (IsEndOfRow(table, CellOf(table, at)) || CellOf(table, at).Continuation);

  const TTable::TCell cell = CellOf(table, at);  // laying out may make the table anew
  const TFlagScope quiet(*this, {sfNoSelectionRepaint});
  // The selection stops one position short of the length of the cell's last paragraph; the caret
  // then goes to the start of the cell.
  Select(cell.First, 0, cell.Last, GetParLength(cell.Last) - 1, slNoUpdate);
  SetCaretAt(cell.First, 0);
  ScrollCaretIntoView(spWithContext);
  Repaint();
  return true;
}
