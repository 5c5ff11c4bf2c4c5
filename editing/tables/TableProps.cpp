/*
 * Reads the formatting of a table and of its selected cells into one TTableProps, and applies a
 * changed one to the document. Both ways work on a TTableDraft of the rows, and Unset stands for a
 * value that the cells or rows do not share. The setter first reads the present state again and
 * compares the request with it, so that mixed or untouched values are left as they are. Borders
 * are read and written by the same walk over the cells, which keeps both sides of a line in step.
 * Changes gather in the draft until a single FormatRows action hands over the rows.
 */
#include "editing/tables/TableProps.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <set>

#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableSelection.h"

namespace {

using TCells = std::set<TCellRef>;

// The value that all share.
template <class Items, class Get>
int32_t Common(const Items& items, Get get) {
  // No items give the same answer as differing ones. Heights of 300 and 300 give 300; 300 and 400
  // give Unset.
  if (items.empty()) return Unset;
  const int32_t first = get(*items.begin());
  return std::all_of(items.begin(), items.end(), [&](const auto& item) { return get(item) == first; }) ? first : Unset;
}

TCells AllCells(TTableDraft& table) {
  TCells cells;
  for (int r = 0; r < table.RowCount(); r++) {
    for (int c = 0; c < table.Row(r).CellCount(); c++) cells.insert(cells.end(), {r, c});
  }
  return cells;
}

// Merged ones with all that they hide. Where only the ends of rows are selected, or the caret stands there, these are
// the cells before them.
TCells SelectedCells(TDocEditing& doc, TTableDraft& table) {
  std::vector<TCellRef> selected = GetSelectedCellRefs(doc);
  if (selected.empty()) {
    const std::vector<TTable::TCell>& all = doc.GetTable(GetFirstSelectedPar(doc)).Cells;
    // A touched row end is given by the index of the cell that follows it, hence the one before.
    // Its Origin is taken because the loop below skips merge continuations, and a merged cell at
    // the end of a row would otherwise be lost.
    for (const int end : GetTouchedCells(doc)) {
      const TTable::TCell& last = all[static_cast<size_t>(all[static_cast<size_t>(end - 1)].Origin)];
      selected.push_back({last.Row, last.Index});
    }
  }
  TCells cells;
  for (const TCellRef cell : selected) {
    // The span of the top cell brings in its continuations, so they need no visit of their own.
    if (table.Cell(cell).IsMergeContinuation()) continue;
    for (const TCellRef part : table.GetSpan(cell)) cells.insert(part);
  }
  return cells;
}

// The cells on the other side of one of a cell's borders.
std::vector<TCellRef> Beyond(TTableDraft& table, TCellRef cell, TBorderSide side) {
  // Beside a cell there is one neighbour at most, but above or below there may be several, as rows
  // need not have the same edges. A cell from 1000 to 3000 meets those at 1000 to 2000 and 2000 to
  // 4000 in the next row, but not one at 0 to 1000, which only touches it.
  const TRowFormat& own = table.Row(cell.Row);
  if (side == sideLeft || side == sideRight) {
    const int index = cell.Index + (side == sideLeft ? -1 : 1);
    return index < 0 || index >= own.CellCount() ? std::vector<TCellRef>() : std::vector<TCellRef>{{cell.Row, index}};
  }
  std::vector<TCellRef> cells;
  const int r = cell.Row + (side == sideTop ? -1 : 1);
  for (int c = 0; r >= 0 && r < table.RowCount() && c < table.Row(r).CellCount(); c++) {
    const bool overlaps = WidthDiff(table.Row(r).CellRight(c), own.CellLeft(cell.Index)) > 0 &&
                          WidthDiff(own.CellRight(cell.Index), table.Row(r).CellLeft(c)) > 0;
    if (overlaps) cells.push_back({r, c});
  }
  return cells;
}

// visit(line, the cell's border there, the borders of other cells that fall on it). Inside merges there is none.
template <class Visit>
void ForEachBorder(TTableDraft& table, const TCells& cells, Visit visit) {
  // A line between two cells of the set is visited twice, once from each, so a visitor must bear
  // repeats. If even one of the cells beyond is in the set, the line counts as an inner one.
  for (const TCellRef cell : cells) {
    for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
      const std::vector<TCellRef> others = Beyond(table, cell, side);
      if (side == sideTop && table.Cell(cell).IsMergeContinuation()) continue;
      if (side == sideBottom && others.size() == 1 && table.Cell(others[0]).IsMergeContinuation()) continue;
      std::vector<TBorder*> facing;
      bool inside = false;
      for (const TCellRef other : others) {
        inside |= cells.contains(other);
        // Relies on the sides being numbered round the cell, so that two further on is the
        // opposite one.
        facing.push_back(&table.Cell(other).Borders[(side + 2u) % 4]);
      }
      const size_t between = side == sideLeft || side == sideRight ? blBetweenColumns : blBetweenRows;
      visit(inside ? between : size_t{side}, table.Cell(cell).Borders[side], facing);
    }
  }
}

TBlockLook GetLook(TTableDraft& table, const TCells& cells) {
  TBlockLook look;
  look.Shading = Common(cells, [&](TCellRef cell) { return table.Cell(cell).Shading; });
  // The heavier visible border of those that meet on a line is taken as the one shown. It comes by
  // value here, so reading leaves the draft alone.
  ForEachBorder(table, cells, [&](size_t line, TBorder shown, const std::vector<TBorder*>& facing) {
    for (const TBorder* other : facing) {
      if (CompareBorderWeight(*other, shown) > 0 && other->IsVisible()) shown = *other;
    }
    // All invisible borders become the same blank one, or leftover colours and widths would make
    // them look mixed.
    if (!shown.IsVisible()) shown = {};
    // The first border found on a line is kept; a later one that differs turns the style to Unset,
    // which marks the line as mixed.
    if (!std::exchange(look.Has[line], true)) look.Lines[line] = shown;
    if (look.Lines[line] != shown) look.Lines[line].Style = Unset;
  });
  return look;
}

// Both tests are needed: Unset would overwrite mixed values, and an unchanged value may have been
// read from the first row alone, while other rows hold another.
void Change(auto& value, int32_t was, int32_t wanted) {
  if (wanted != Unset && wanted != was) value = static_cast<std::remove_reference_t<decltype(value)>>(wanted);
}

void SetLook(TTableDraft& table, const TCells& cells, const TBlockLook& was, const TBlockLook& wanted) {
  for (const TCellRef cell : cells) Change(table.Cell(cell).Shading, was.Shading, wanted.Shading);
  ForEachBorder(table, cells, [&](size_t line, TBorder& own, const std::vector<TBorder*>& facing) {
    const TBorder& border = wanted.Lines[line];
    if (border.Style == Unset || border == was.Lines[line]) return;
    own = border;
    // The facing borders get the same value, or a heavier one there would still win in GetLook,
    // even over a border just removed.
    for (TBorder* other : facing) *other = border;
  });
}

using TEdges = std::pair<int32_t, int32_t>;

TEdges EdgesOf(const TRowFormat& row, int index) { return {row.CellLeft(index), row.CellRight(index)}; }

// Without those that go across others of them.
TCells WithoutTitles(TTableDraft& table, TCells cells) {
  // Cells are compared only with others of the set: with 0 to 4000 above 0 to 2000 and 2000 to
  // 4000 the wide one goes, but selected by itself it stays. Edges are also tested against
  // themselves, so GoesAcross must deny that case.
  std::set<TEdges> all, titles;
  for (const TCellRef cell : cells) all.insert(EdgesOf(table.Format(cell.Row), cell.Index));
  for (const TEdges& edges : all) {
    if (std::ranges::any_of(all, [&](const TEdges& other) { return GoesAcross(edges, other); })) titles.insert(edges);
  }
  std::erase_if(cells, [&](TCellRef cell) { return titles.contains(EdgesOf(table.Format(cell.Row), cell.Index)); });
  return cells;
}

// The cells of all rows that stand in the selected columns; those behind them move, and titles across them go along.
void SetColumnWidths(TTableDraft& table, const TCells& selected, int32_t width) {
  // One cell stands for each pair of edges, so a column selected in several rows is counted once
  // and does not widen a title repeatedly.
  std::map<TEdges, TCellRef> columns;
  for (const TCellRef cell : WithoutTitles(table, selected))
    columns.emplace(EdgesOf(table.Row(cell.Row), cell.Index), cell);
  std::map<TCellRef, int32_t> changes;
  for (const auto& [edges, cell] : columns) {
    for (int r = 0; r < table.RowCount(); r++) {
      const TTableDraft::TRow& row = table.Row(r);
      if (const int index = table.FindInColumn(cell, r); index >= 0) {
        changes[{r, index}] = width - row.CellWidth(index);
        continue;
      }
      for (int c = 0; c < row.CellCount(); c++) {
        // A title adds up the changes of the columns below it: two of 1000 set to 1500 widen a
        // title of 2000 by 500 twice, to 3000.
        if (GoesAcross(EdgesOf(row, c), edges)) changes[{r, c}] += width - (edges.second - edges.first);
      }
    }
  }
  // Applied only now, because the searches above compare edges that moving would shift.
  for (const auto& [cell, by] : changes) table.Row(cell.Row).MoveEdges(cell.Index, by);
}

// The selected columns keep their widths, and the others share what the table has left.
void FitOtherColumns(TTableDraft& table, const TCells& selected, int32_t width) {
  constexpr int32_t narrowest = 100;
  std::set<TEdges> kept;
  for (const TCellRef cell : WithoutTitles(table, selected)) kept.insert(EdgesOf(table.Row(cell.Row), cell.Index));
  int32_t left = INT32_MAX, right = INT32_MIN, count = 0;
  for (const TRowFormat* row : table.AllRows()) {
    left = std::min(left, row->LeftEdge);
    right = std::max(right, row->Cells.back().RightEdge);
    count = std::max(count, row->CellCount());
  }
  // The width that kept columns take up left of x. The running end stops overlapping ones from
  // being counted twice.
  const auto keptBefore = [&](int32_t x) {
    int32_t sum = 0, end = left;
    for (const auto& [from, to] : kept) {
      sum += std::max(0, std::min(to, x) - std::max(from, end));
      end = std::max(end, to);
    }
    return sum;
  };
  const int32_t all = keptBefore(right), rest = right - left - all, wanted = width - all;
  // Nothing is done if the kept columns leave almost nothing to stretch, which also keeps rest
  // from being zero as a divisor, or if the others would become too narrow.
  if (rest < narrowest || wanted < narrowest * count) return;
  const auto move = [&](int32_t& edge) {
    const int32_t before = keptBefore(edge);
    // Only the part outside kept columns is scaled. In a table from 0 to 5000 with 1000 to 3000
    // kept, a width of 8000 doubles the rest: the edges 1000, 3000 and 5000 go to 2000, 4000 and
    // 8000, and the kept column is still 2000 wide.
    edge = left + before + MulDiv(edge - left - before, wanted, rest);
  };
  for (TTableDraft::TRow* row : table.AllRows()) {
    move(row->LeftEdge);
    for (TTableCell& cell : row->Cells) move(cell.RightEdge);
  }
}

void SetPlaceAndWidth(TTableDraft& table, const TTableProps& was, const TTableProps& wanted) {
  const auto changes = [&](int32_t TTableProps::*value) {
    return wanted.*value != Unset && wanted.*value != was.*value;
  };
  // Rows that begin behind a column of others stay there; all others begin together, also those of joined tables.
  const std::vector<TTableDraft::TRow*> rows = table.AllRows();
  // Worked out for all rows before any is changed, since the test looks at the edges of the
  // others. With rows beginning at 0, 100 and 1000, the last at a column edge of the first, a
  // wanted 200 moves them by 200, 100 and 200.
  std::vector<int32_t> moves;
  for (const TTableDraft::TRow* row : rows) {
    const bool behindColumn = std::ranges::any_of(
        rows, [&](const TTableDraft::TRow* other) { return other->FindBoundary(row->LeftEdge) > 0; });
    moves.push_back(wanted.LeftEdge - (behindColumn ? was.LeftEdge : row->LeftEdge));
  }
  for (size_t r = 0; r < rows.size(); r++) {
    TTableDraft::TRow& row = *rows[r];
    if (changes(&TTableProps::ColumnWidth)) row.PreferredWidth = 0;  // or it would not stay as it was asked for
    // Comes after the reset above, so that a preferred width asked for together with a column
    // width still holds.
    Change(row.PreferredWidth, was.PreferredWidth, wanted.PreferredWidth);
    Change(row.Alignment, was.Alignment, wanted.Alignment);
    if (changes(&TTableProps::Width) && was.Width > 0) ScaleRow(row, was.LeftEdge, was.Width, wanted.Width);
    if (changes(&TTableProps::LeftEdge)) {
      row.LeftEdge += moves[r];
      row.MoveEdges(0, moves[r]);
    }
    for (size_t side = 0; side < row.CellPadding.size(); side++)
      Change(row.CellPadding[side], was.Padding[side], wanted.Padding[side]);
  }
}

// The sign of the height carries the rule: 400 is at least 400, -400 is exactly 400, and 0 is
// automatic.
THeightRule RuleOf(const TRowFormat& row) {
  return row.Height == 0 ? hrAutomatic : row.Height > 0 ? hrAtLeast : hrExactly;
}

// Rule and size are changed apart, so a row of -400 asked only for hrAtLeast becomes 400 and keeps
// its size. A size of 0 stays automatic under any rule.
void SetHeight(TRowFormat& row, const TTableProps& was, const TTableProps& wanted) {
  int32_t rule = RuleOf(row), height = std::abs(row.Height);
  Change(rule, was.HeightRule, wanted.HeightRule);
  Change(height, was.Height, wanted.Height);
  row.Height = rule == hrAutomatic ? 0 : rule == hrExactly ? -height : height;
}

// Who only stands in a table wants none of its rows to be torn at the end of a page.
std::vector<int> GetRowsToKeepTogether(TDocEditing& doc, const TTableDraft& table) {
  if (doc.HasSelection()) return GetSelectedRows(doc);
  std::vector<int> rows(static_cast<size_t>(table.RowCount()));
  std::iota(rows.begin(), rows.end(), 0);
  return rows;
}

}  // namespace

std::vector<int> GetRowsToHead(TDocEditing& doc) {
  const TList<TTableRow*> records = doc.GetTableRows(GetFirstSelectedPar(doc));
  std::vector<int> rows = GetSelectedRows(doc);
  // If only some rows are selected, they are the answer. With the whole table selected it is the
  // rows that are header rows already, or the first if there are none.
  if (rows.empty() || static_cast<int>(rows.size()) < records.Count()) return rows;
  std::erase_if(rows, [&](int row) { return !records[row]->HeaderRow; });
  return rows.empty() ? std::vector{0} : rows;
}

bool CanBecomeHeaderRows(TDocEditing& doc) {
  const TList<TTableRow*> records = doc.GetTableRows(GetFirstSelectedPar(doc));
  const std::vector<int> rows = GetRowsToHead(doc);
  // The last row cannot be a header, unless it is also the first.
  if (rows.empty() || (rows.back() > 0 && rows.back() >= records.Count() - 1)) return false;
  const bool together = rows.back() - rows.front() + 1 == static_cast<int>(rows.size());
  // Header rows must run from the top without a gap: the chosen rows are adjacent, and begin at
  // row 0 or right below a header row.
  return together && (rows.front() == 0 || records[rows.front() - 1]->HeaderRow);
}

TTableProps GetTableProps(TDocEditing& doc) {
  TTableDraft table(doc, GetFirstSelectedPar(doc));
  TTableProps props{};
  if (table.RowCount() == 0) return props;
  int32_t left = INT32_MAX, right = INT32_MIN;
  for (const TRowFormat* row : table.AllRows()) {
    left = std::min(left, row->LeftEdge);
    right = std::max(right, row->Cells.back().RightEdge);
  }
  // For alignment, preferred width and padding the first row speaks for the whole table.
  props.Alignment = table.Row(0).Alignment;
  props.LeftEdge = left;
  props.Width = right - left;
  props.PreferredWidth = table.Row(0).PreferredWidth;
  props.Padding = table.Row(0).CellPadding;
  props.TableLook = GetLook(table, AllCells(table));

  const std::vector<int> rows = GetSelectedRows(doc);
  props.HeightRule = Common(rows, [&](int r) { return RuleOf(table.Row(r)); });
  props.Height = Common(rows, [&](int r) { return std::abs(table.Row(r).Height); });
  props.KeepTogether = Common(GetRowsToKeepTogether(doc, table), [&](int r) { return table.Row(r).KeepTogether; });
  props.HeaderRow = Common(GetRowsToHead(doc), [&](int r) { return table.Row(r).HeaderRow; });
  // Rows that are headers, even if only some of them, can be changed wherever they stand, so that
  // the setting can be taken off again.
  props.CanBeHeader = props.HeaderRow != 0 || CanBecomeHeaderRows(doc);

  const TCells cells = SelectedCells(doc, table);
  const TCells own = WithoutTitles(table, cells);
  const int32_t first = own.empty() ? Unset : table.Row(own.begin()->Row).CellWidth(own.begin()->Index);
  // A width that WidthDiff counts as equal to the first is read as the first, so tiny differences
  // do not make the columns mixed.
  props.ColumnWidth =
      Common(own, [&](TCellRef cell) { return first + WidthDiff(table.Row(cell.Row).CellWidth(cell.Index), first); });
  props.VertAlign = Common(cells, [&](TCellRef cell) { return table.Cell(cell).VertAlign; });
  for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
    props.CellPadding[side] =
        Common(cells, [&](TCellRef cell) { return table.Row(cell.Row).CellPaddingAt(cell.Index, side); });
  }
  props.CellsLook = GetLook(table, cells);
  return props;
}

void SetTableProps(TDocEditing& doc, const TTableProps& request) {
  const TTableProps was = GetTableProps(doc);
  TTableDraft table(doc, GetFirstSelectedPar(doc));
  if (table.RowCount() == 0) return;
  const TCells cells = SelectedCells(doc, table);
  SetLook(table, AllCells(table), was.TableLook, request.TableLook);
  // After the whole table's look, so that the cells' own changes win on the lines where both
  // apply.
  SetLook(table, cells, was.CellsLook, request.CellsLook);
  SetPlaceAndWidth(table, was, request);
  if (request.ColumnWidth != Unset && request.ColumnWidth != was.ColumnWidth) {  // after the table's, which scales them
    // The new widths must be in place before FitOtherColumns, which keeps the selected columns as
    // it finds them. If no new table width is asked for, the table grows or shrinks with its
    // columns.
    SetColumnWidths(table, cells, request.ColumnWidth);
    if (request.PreferredWidth > 0 && request.PreferredWidth != was.PreferredWidth) {
      const int32_t room = table.Row(0).Record->AvailableWidth;
      // The preferred width is a share of the available one: half of FullTableWidth gives half the
      // room.
      FitOtherColumns(table, cells, MulDiv(room, request.PreferredWidth, FullTableWidth));
    } else if (request.Width != was.Width) {
      FitOtherColumns(table, cells, request.Width);
    }
  }
  for (const int r : GetSelectedRows(doc)) SetHeight(table.Row(r), was, request);
  for (const int r : GetRowsToKeepTogether(doc, table))
    Change(table.Row(r).KeepTogether, was.KeepTogether, request.KeepTogether);
  for (const int r : GetRowsToHead(doc)) Change(table.Row(r).HeaderRow, was.HeaderRow, request.HeaderRow);
  for (const TCellRef at : cells) {
    TTableCell& cell = table.Cell(at);
    Change(cell.VertAlign, was.VertAlign, request.VertAlign);
    for (size_t side = 0; side < cell.Padding.size(); side++) {
      Change(cell.Padding[side], was.CellPadding[side], request.CellPadding[side]);
      // The row's padding has its new value by now. A changed cell padding equal to it is stored
      // as Unset instead of as a copy.
      if (request.CellPadding[side] != was.CellPadding[side] &&
          cell.Padding[side] == table.Row(at.Row).CellPadding[side])
        cell.Padding[side] = Unset;
    }
  }
  TRowFormats rows;
  for (const TTableDraft::TRow* row : table.AllRows()) rows.emplace_back(row->Record, *row);
  doc.Do.FormatRows(GetFirstSelectedPar(doc), std::move(rows));
}
