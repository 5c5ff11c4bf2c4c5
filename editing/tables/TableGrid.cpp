// Rows, columns and cells are added to a table, and taken from it.
#include <algorithm>
#include <deque>
#include <map>
#include <set>

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableSelection.h"
#include "foundation/core/Host.h"

namespace {

using TRow = TTableDraft::TRow;

constexpr int32_t NarrowestCarvedColumn = 180;  // twips

void SayTooManyColumns() { Host().ShowMessageBox(TooManyColumns, bkInformation, bbOk); }

std::map<int, std::vector<int>> ByRow(const std::vector<TCellRef>& cells) {
  std::map<int, std::vector<int>> rows;
  for (const TCellRef& cell : cells) rows[cell.Row].push_back(cell.Index);
  return rows;
}

// --- Rows

// An empty row like another one. Inside a merge it belongs to that.
TRow MakeRowLike(TTableDraft& table, int source, int before) {
  TRow row = table.Row(source).Blank();
  if (before == table.RowCount()) row.ClearMerges();
  const bool showsSomething =
      std::any_of(row.Cells.begin(), row.Cells.end(), [](const TTableCell& c) { return !c.VMerged; });
  for (int c = 0; c < row.CellCount(); c++) {
    if (before > source && showsSomething) row.Cell(c).VMergeFirst = false;
    row.Text(c).Marked = true;
  }
  return row;
}

// --- Columns

// Where new cells go in one row, and the cell that they look like.
struct TInsertion {
  int Row, Index, Like, Count;
};

// All as wide as the narrowest that they look like; false when a row would get too many.
bool InsertBeside(TTableDraft& table, const std::vector<TInsertion>& places, int caretRow) {
  int32_t width = INT32_MAX;
  for (const TInsertion& place : places) {
    if (table.Row(place.Row).CellCount() + place.Count > TRowFormat::MaxCells) return false;
    width = std::min(width, table.Row(place.Row).CellWidth(place.Like));
  }
  for (const TInsertion& place : places) {
    TRow& row = table.Row(place.Row);
    TTableCell like = row.Cell(place.Like);
    if (places.size() == 1) like.VMerged = like.VMergeFirst = false;
    TTableDraft::TText text = row.Text(place.Like).BlankLikeEnd();
    text.Marked = place.Row >= caretRow;
    for (int n = 0; n < place.Count; n++) row.InsertCell(place.Index, like, text, width);
  }
  return true;
}

// Whether selected columns are wide enough, and alike in all rows, to give up the room for one more.
bool CanCarveColumn(TTableDraft& table, const std::vector<int>& columns, int32_t x) {
  const TRow& first = table.Row(0);
  const std::vector<TRow*> rows = table.AllRows();
  if (columns.empty() || first.FindBoundary(x) < 0) return false;
  const auto count = static_cast<int32_t>(columns.size());
  return std::all_of(columns.begin(), columns.end(), [&](int c) {
    const auto alike = [&](const TRow* row) {
      return c < row->CellCount() && SameWidth(row->CellRight(c), first.CellRight(c));
    };
    return int64_t{count} * first.CellWidth(c) / (count + 1) >= NarrowestCarvedColumn &&
           std::all_of(rows.begin(), rows.end(), alike);
  });
}

// Of the cells that begin at an edge; behind the last column, of those that end there.
int32_t GetNarrowestAt(TTableDraft& table, int32_t x) {
  int32_t beginning = INT32_MAX, ending = INT32_MAX;
  for (const TRow* row : table.AllRows()) {
    const int boundary = row->FindBoundary(x);
    if (boundary >= 0 && boundary < row->CellCount()) beginning = std::min(beginning, row->CellWidth(boundary));
    if (boundary > 0) ending = std::min(ending, row->CellWidth(boundary - 1));
  }
  return beginning != INT32_MAX ? beginning : ending != INT32_MAX ? ending : table.Row(0).CellWidth(0);
}

// carved: the columns that give up the room for it; with none the table grows.
void InsertColumnAt(TTableDraft& table, int32_t x, const std::vector<int>& carved) {
  const int count = static_cast<int>(carved.size());
  int32_t total = 0;
  for (const int c : carved) total += table.Row(0).CellWidth(c);
  const int32_t width = count > 0 ? total / (count + 1) : GetNarrowestAt(table, x);
  for (TRow* each : table.AllRows()) {
    TRow& row = *each;
    const int boundary = row.FindBoundary(x);
    if (boundary < 0) {  // the row moves, or the cell that lies across the place grows
      if (row.LeftEdge > x) row.LeftEdge += width;
      for (TTableCell& cell : row.Cells) cell.RightEdge += cell.RightEdge > x ? width : 0;
      continue;
    }
    for (const int c : carved) row.MoveEdges(c, MulDiv(row.CellWidth(c), count, count + 1) - row.CellWidth(c));
    const int like = std::max(boundary - 1, 0);
    row.InsertCell(boundary, row.Cell(like), row.Text(like).Blank(), width);
    row.Text(boundary).Marked = true;
  }
}

// --- Single cells

// The cell from `from` on that lies under a column, or the nearest to it.
int FindCellUnder(const TRow& row, int from, int32_t left, int32_t right) {
  int found = from;
  while (found + 1 < row.CellCount() && WidthDiff(row.CellRight(found), left) <= 0) found++;
  const bool beyond = WidthDiff(row.CellLeft(found), right) >= 0;
  return beyond && found > from ? found - 1 : found;
}

// The cell, and one in each row below it. taken: by row, how many cells from the left are spoken for. Empty when a row
// has none left and can't get another.
std::vector<TCellRef> FindWayDown(TTableDraft& table, TCellRef top, std::vector<int>& taken) {
  const int32_t left = table.Row(top.Row).CellLeft(top.Index), right = table.Row(top.Row).CellRight(top.Index);
  for (int r = top.Row + 1; r < table.RowCount(); r++) {
    if (taken[static_cast<size_t>(r)] >= TRowFormat::MaxCells) return {};
  }
  std::vector<TCellRef> way{top};
  for (int r = top.Row + 1; r < table.RowCount(); r++) {
    TRow& row = table.Row(r);
    int& from = taken[static_cast<size_t>(r)];
    if (from == row.CellCount()) {
      row.InsertCell(from, row.Cells.back(), row.Texts.back().Blank(), row.CellWidth(from - 1));
      row.Cells.back().VMerged = row.Cells.back().VMergeFirst = false;
    }
    const int index = FindCellUnder(row, from, left, right);
    from = index + 1;
    if (!row.Cell(index).IsMergeContinuation()) way.push_back({r, index});
  }
  return way;
}

// Whether the rows from one on have the same columns, and no merged cells.
bool HasPlainColumns(TTableDraft& table, int first) {
  const TRow& top = table.Row(first);
  for (int r = first; r < table.RowCount(); r++) {
    const TRow& row = table.Row(r);
    if (row.LeftEdge != top.LeftEdge || row.CellCount() != top.CellCount()) return false;
    for (int c = 0; c < row.CellCount(); c++) {
      const TTableCell& cell = row.Cells[static_cast<size_t>(c)];
      const bool narrow = SameWidth(row.CellLeft(c), cell.RightEdge);
      if (cell.RightEdge != top.CellRight(c) || narrow || cell.VMerged || cell.VMergeFirst) return false;
    }
  }
  return true;
}

// At each cell that is to be left empty, all that stands on the way from there on moves down by one.
void MoveDown(TTableDraft& table, const std::vector<TCellRef>& way, const std::set<TCellRef>& emptied) {
  std::deque<std::pair<TTableCell, TTableDraft::TText>> moving;
  for (const TCellRef at : way) {
    TTableCell& cell = table.Cell(at);
    moving.emplace_back(cell, std::move(table.Text(at)));
    auto& [look, text] = moving.front();
    look.RightEdge = cell.RightEdge;
    look.VMerged = cell.VMerged;
    look.VMergeFirst = cell.VMergeFirst;
    cell = look;
    if (emptied.contains(at)) {
      table.Text(at) = text.Blank();
      table.Text(at).Marked = true;
    } else {
      table.Text(at) = std::move(text);
      moving.pop_front();
    }
  }
}

// Each row with selected cells adds one at the bottom, into which their columns move down.
void ShiftDown(TTableDraft& table, const std::vector<TCellRef>& cells) {
  if (cells.empty()) return;
  TRow bottom = table.Row(table.RowCount() - 1).Blank();
  bottom.ClearMerges();
  const std::map<int, std::vector<int>> rows = ByRow(cells);
  if (HasPlainColumns(table, cells[0].Row)) {  // each moves in one go
    table.InsertRows(std::vector(rows.size(), std::pair(table.RowCount(), bottom)));
    std::map<int, std::set<TCellRef>> columns;
    for (const TCellRef cell : cells) columns[cell.Index].insert(cell);
    for (const auto& [column, emptied] : columns) {
      std::vector<TCellRef> way;
      for (int r = emptied.begin()->Row; r < table.RowCount(); r++) way.push_back({r, column});
      MoveDown(table, way, emptied);
    }
    return;
  }
  for (const auto& [r, indexes] : rows) {
    table.InsertRows({{table.RowCount(), bottom}});
    std::vector<int> taken(static_cast<size_t>(table.RowCount()));
    for (const int index : indexes) MoveDown(table, FindWayDown(table, {r, index}, taken), {{r, index}});
  }
}

// What stands below these cells in their columns moves up into their places; the lowest are left empty.
void ShiftUp(TTableDraft& table, std::set<TCellRef> cells) {
  while (!cells.empty()) {
    std::vector<TCellRef> way{*cells.begin()};
    for (int r = way[0].Row + 1; r < table.RowCount(); r++) {
      if (table.Row(r).Cells.empty()) continue;  // it goes
      const TCellRef below{r, table.FindInColumn(way.back(), r)};
      if (below.Index < 0) break;
      if (!table.Cell(below).IsMergeContinuation()) way.push_back(below);
    }
    const TTableDraft::TText blank = table.Text(way.back()).Blank();
    auto to = way.begin();
    for (const TCellRef from : way) {
      if (cells.erase(from) == 0) table.Text(*to++) = std::move(table.Text(from));
    }
    for (; to != way.end(); ++to) table.Text(*to) = blank;
  }
}

}  // namespace

void TDocEditing::InsertRows(bool above) {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  if (table.RowCount() == 0) return;
  const std::vector<int> rows = GetSelectedRows(*this);
  std::vector<std::pair<int, TRow>> added;
  for (size_t end = rows.size(); end > 0;) {  // runs of rows that follow each other, from the last
    size_t first = end - 1;
    while (first > 0 && rows[first - 1] == rows[first] - 1) first--;
    const int source = above ? rows[first] : rows[end - 1];
    const int before = above ? source : source + 1;
    for (; end > first; end--) added.emplace_back(before, MakeRowLike(table, source, before));
  }
  table.InsertRows(std::move(added));
  table.WriteAndGo();
}

void TDocEditing::AppendTableRow(int par) {
  TTableDraft table(*this, par);
  if (table.RowCount() == 0) return;
  const int end = table.RowCount();
  table.InsertRows({{end, MakeRowLike(table, end - 1, end)}});
  table.WriteAndGo();
  StateFlags.set(sfScrollWithContext);
}

bool TDocEditing::CheckColumnLimit(int par) {
  const TList<TTableRow*> rows = GetTableRows(par);
  const auto full = [](const TTableRow* row) { return row->CellCount() >= TRowFormat::MaxCells; };
  if (std::none_of(rows.begin(), rows.end(), full)) return true;
  SayTooManyColumns();
  return false;
}

void TDocEditing::InsertAtTableMarker(int par, const TTableInsertMarker& marker) {
  TTableDraft table(*this, par);
  if (table.RowCount() == 0) return;
  if (marker.Kind == TTableInsertMarker::Row) {
    const TList<TTableRow*> rows = GetTableRows(par);
    const auto before = static_cast<int>(std::find(rows.begin(), rows.end(), marker.TableRow) - rows.begin());
    table.InsertRows({{before, MakeRowLike(table, std::min(before, table.RowCount() - 1), before)}});
  } else {
    if (!CheckColumnLimit(par)) return;
    const TTableSelType type =
        GetTableRange(GetFirstSelectedPar(*this)) == GetTableRange(par) ? GetTableSelType(*this) : tsCells;
    std::vector<int> columns;
    if (HasSelection() && (type == tsColumns || type == tsTable)) columns = ByRow(GetSelectedCellRefs(*this))[0];
    if (!CanCarveColumn(table, columns, marker.Edge)) columns.clear();
    InsertColumnAt(table, marker.Edge, columns);
  }
  table.WriteAndGo();
}

bool TDocEditing::InsertColumns(bool left) {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  if (table.RowCount() == 0) return false;
  const std::vector<TCellRef> cells = GetSelectedCellRefs(*this);
  std::vector<TInsertion> places;
  if (cells.empty()) {  // only the ends of rows
    for (int r = 0; r < table.RowCount(); r++)
      places.push_back({r, table.Row(r).CellCount(), table.Row(r).CellCount() - 1, 1});
  } else {
    const std::vector<int> columns = ByRow(cells).begin()->second;
    const int count = IsCellBlockSelection(*this, Selection) ? static_cast<int>(columns.size()) : 1;
    const int32_t x = table.Row(cells[0].Row).CellLeft(left ? columns.front() : columns.back() + 1);
    for (int r = 0; r < table.RowCount(); r++) {
      const int index = table.Row(r).FindBoundary(x), like = left ? index : index - 1;
      if (like >= 0 && like < table.Row(r).CellCount()) places.push_back({r, index, like, count});
    }
  }
  if (!InsertBeside(table, places, cells.empty() ? 0 : cells[0].Row)) {
    SayTooManyColumns();
    return false;
  }
  table.WriteAndGo();
  return true;
}

void TDocEditing::InsertCells(bool shiftDown) {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  if (table.RowCount() == 0) return;
  std::vector<TCellRef> cells = GetSelectedCellRefs(*this);
  if (shiftDown && !cells.empty()) {
    std::erase_if(cells, [&](TCellRef cell) { return table.Cell(cell).IsMergeContinuation(); });
    ShiftDown(table, cells);
    return table.WriteAndGo(true);
  }
  std::vector<TInsertion> places;
  for (const auto& [r, indexes] : ByRow(cells))
    places.push_back({r, indexes[0], indexes[0], static_cast<int>(indexes.size())});
  if (cells.empty()) {
    for (const int r : GetSelectedRows(*this))
      places.push_back({r, table.Row(r).CellCount(), table.Row(r).CellCount() - 1, 1});
  }
  for (const TInsertion& place : places) {
    if (!InsertBeside(table, {place}, 0)) return SayTooManyColumns();
  }
  table.WriteAndGo();
}

void TDocEditing::DeleteCells(TDeleteCells mode) {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  const std::vector<int> rows = GetSelectedRows(*this);
  if (table.RowCount() == 0 || rows.empty()) return;
  std::vector<TCellRef> cells = GetSelectedCellRefs(*this);
  TCellRef caret = cells.empty() || mode == dcRows ? TCellRef{rows[0], 0} : cells[0];
  if (mode == dcShiftLeft) {  // a merged cell goes whole, or not at all
    std::vector<TCellRef> spans;
    for (const TCellRef cell : cells) {
      if (table.Cell(cell).IsMergeContinuation()) continue;
      for (const TCellRef part : table.GetSpan(cell)) spans.push_back(part);
    }
    std::sort(spans.begin(), spans.end());
    cells = std::move(spans);
  }

  std::map<int, std::vector<int>> selected = ByRow(cells);
  for (int r = 0; r < table.RowCount() && mode == dcTable; r++) selected[r];
  for (const int r : rows) selected[r];  // perhaps only the end of one
  std::set<TCellRef> emptied;
  for (const auto& [r, indexes] : selected) {
    TRow& row = table.Row(r);
    if (mode == dcRows || mode == dcTable || static_cast<int>(indexes.size()) == row.CellCount()) {
      row.Cells.clear();
      continue;
    }
    for (auto index = indexes.rbegin(); index != indexes.rend(); ++index) {
      if (mode == dcShiftLeft) {
        row.RemoveCell(*index);
      } else if (!row.Cell(*index).IsMergeContinuation()) {
        emptied.insert({r, *index});
      }
    }
  }
  ShiftUp(table, std::move(emptied));
  table.RemoveRowsWithoutCells();
  if (table.RowCount() > 0) {
    caret.Row = std::min(caret.Row, table.RowCount() - 1);
    TRow& row = table.Row(caret.Row);
    for (int c = std::min(caret.Index, row.CellCount() - 1); c < row.CellCount(); c++) row.Text(c).Marked = true;
  }
  table.WriteAndGo();
}
