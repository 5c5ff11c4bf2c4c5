#include "formats/paste/SelectedCells.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/tables/TableSelection.h"
#include "editing/tables/TableTitles.h"
#include "formats/DocFiles.h"
#include "formats/paste/CellEdges.h"

namespace {

int CountCells(const TTable::TRow& row) { return row.Row ? row.Row->CellCount() : 0; }  // null: its end is missing
int CountCells(const TTable& table, int row) { return CountCells(table.Rows[static_cast<size_t>(row)]); }

// Whole rows have all their cells, so that each has its place in its column; but for the merged cells beside them that
// weren't selected, in front and behind.
TCompoundFragment GetRowRuns(TDocFiles& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const std::vector<int> rows = GetSelectedRows(doc), cells = GetSelectedCells(doc);
  int before = INT_MAX, behind = INT_MAX;
  for (const int row : rows) {
    const int first = table.Rows[static_cast<size_t>(row)].FirstCell, count = CountCells(table, row);
    const auto isBeside = [&](int c) {
      return !std::ranges::binary_search(cells, table.Cells[static_cast<size_t>(first + c)].Origin);
    };
    int left = 0, right = 0;
    while (left < count && isBeside(left)) left++;
    while (right < count && isBeside(count - 1 - right)) right++;
    before = std::min(before, left);
    behind = std::min(behind, right);
  }
  TCompoundFragment runs;
  for (const int row : rows) {
    const int first = table.Rows[static_cast<size_t>(row)].FirstCell, count = CountCells(table, row);
    const bool isPart = before + behind < count;
    const TTable::TCell& left = table.Cells[static_cast<size_t>(first + (isPart ? before : 0))];
    const TTable::TCell& right = table.Cells[static_cast<size_t>(first + count - 1 - (isPart ? behind : 0))];
    runs.Gather({{left.First, 0}, doc.GetParEndPos(right.Last)});
  }
  return runs;
}

// All cells of columns between the titles above and below: they come as columns, too, and leave theirs to the titles.
bool AreColumnsBetweenTitles(TDocFiles& doc) {
  const std::vector<int> rows = GetSelectedRows(doc), selected = GetSelectedCells(doc);
  const auto columns = GetSelectedColumns(doc);
  if (columns.size() != 1 || rows.size() == 1) return false;
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const TRowsBetweenTitles whole = FindRowsBetweenTitles(doc, table);
  std::vector<int> between;
  for (const int c : GetColumnCells(doc, GetFirstSelectedPar(doc), columns[0].first, columns[0].second)) {
    const int row = table.Cells[static_cast<size_t>(c)].Row;
    if (row >= rows.front() && row <= rows.back())
      between.push_back(c);
    else if (row >= static_cast<int>(whole.First) && row < static_cast<int>(whole.Behind))
      return false;
  }
  return between == selected;
}

// All that rows have beside merged cells, which name groups of them: it comes as rows, too, and leaves theirs to the
// names when it is cut. In their column, a cell in front of a single row is a name as well, unless it is the heading;
// and the corner beside titles is none.
bool AreRowsBesideMergedCells(TDocFiles& doc) {
  const std::vector<int> selected = GetSelectedCells(doc), rows = GetSelectedRows(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const auto rowOf = [&](const TTable::TCell& cell) { return table.Rows[static_cast<size_t>(cell.Row)].Row; };
  const auto isHeading = [&](const TTable::TCell& cell) {
    const auto isAlike = [&](const TTable::TRow& row) { return CountCells(row) == CountCells(table, cell.Row); };
    return std::ranges::find_if(table.Rows, isAlike) - table.Rows.begin() == cell.Row;
  };
  const auto edgesOf = [&](const TTable::TCell& cell) {
    return std::pair(rowOf(cell)->CellLeft(cell.Index), rowOf(cell)->CellRight(cell.Index));
  };
  std::set<int> names;
  std::set<std::pair<int32_t, int32_t>> columns;
  for (const TTable::TCell& cell : table.Cells) {
    const TTable::TCell& first = table.Cells[static_cast<size_t>(cell.Origin)];
    if (!cell.Continuation || CountCells(table, first.Row) != CountCells(table, cell.Row)) continue;
    names.insert(cell.Origin);
    if (!isHeading(first)) columns.insert(edgesOf(first));
  }
  return std::ranges::all_of(rows, [&](int row) {
    const int first = table.Rows[static_cast<size_t>(row)].FirstCell;
    bool inFront = true;
    for (int c = first; c < first + CountCells(table, row); c++) {
      const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
      if (std::ranges::binary_search(selected, c))
        inFront = false;
      else if (!names.contains(cell.Origin) && !(inFront && !isHeading(cell) && columns.contains(edgesOf(cell))))
        return false;
    }
    return true;
  });
}

// Without these columns, some rows would only show merged cells of others, and go: there were none to come back to.
bool HoldRowsApart(TDocFiles& doc) {
  const std::vector<int> selected = GetSelectedCells(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  return std::ranges::any_of(table.Rows, [&](const TTable::TRow& row) {
    int others = 0, hidden = 0;
    for (int c = row.FirstCell; c < row.FirstCell + CountCells(row); c++) {
      if (std::ranges::binary_search(selected, c)) continue;
      others++;
      hidden += table.Cells[static_cast<size_t>(c)].Continuation;
    }
    return others > 0 && hidden == others;
  });
}

}  // namespace

TCopiedCells GetCopiedCells(TDocFiles& doc) {
  if (!IsCellBlockSelection(doc, doc.Selection) || IsRowEndOnlySelection(doc)) return ccNone;
  const TTableSelType type = GetTableSelType(doc);
  const bool oneRow = doc.GetTable(GetFirstSelectedPar(doc)).Rows.size() == 1;  // its cells are meant, not its columns
  const bool oneCell = GetTouchedCells(doc).size() == 1;  // and not the row or column that it fills beside others
  if ((oneRow && type <= tsColumns) || (oneCell && type != tsTable)) return ccSomeCells;
  if (type != tsCells) return TCopiedCells(type);
  if (!GetCellsOfWholeColumns(doc).empty() || AreColumnsBetweenTitles(doc)) return ccColumns;
  return AreRowsBesideMergedCells(doc) ? ccRows : ccSomeCells;
}

bool GoesWithItsCells(TDocFiles& doc) {
  const TCopiedCells cells = GetCopiedCells(doc);
  if (cells == ccNone || cells == ccSomeCells) return false;
  if (cells == ccColumns && !doc.StateFlags[sfTableRestructuring] && HoldRowsApart(doc)) return false;
  return GetTableSelType(doc) != tsCells || !GetCellsOfWholeColumns(doc).empty();
}

std::vector<int> FindRowsBelowNames(TDocFiles& doc) {
  if (GetCopiedCells(doc) != ccRows || GoesWithItsCells(doc)) return {};
  const std::vector<int> selected = GetSelectedCells(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::vector<int> rows = GetSelectedRows(doc);
  std::erase_if(rows, [&](int row) {
    const int first = table.Rows[static_cast<size_t>(row)].FirstCell;
    return std::ranges::any_of(std::views::iota(first, first + CountCells(table, row)), [&](int c) {
      return !table.Cells[static_cast<size_t>(c)].Continuation && !std::ranges::binary_search(selected, c);
    });
  });
  return rows;
}

TCompoundFragment GetCellRuns(TDocFiles& doc, TCopiedCells kind, bool withTitles) {
  if (kind == ccRows || kind == ccTable) return GetRowRuns(doc);
  const auto columns = GetSelectedColumns(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  TCompoundFragment runs;
  int before = -2, row = -1;
  for (const int index : GetSelectedCells(doc)) {
    const int next = table.Cells[static_cast<size_t>(index)].Row;
    while (withTitles && row >= 0 && ++row < next) {
      const TTable::TRow& between = table.Rows[static_cast<size_t>(row)];
      if (!between.Row) continue;
      const int across = std::min(CellBehind(*between.Row, columns[0].first), between.Row->CellCount() - 1);
      const TTable::TCell& title = table.Cells[static_cast<size_t>(between.FirstCell + across)];
      runs.Gather({{title.First, 0}, doc.GetParEndPos(title.Last)});
    }
    row = next;
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    if (index != std::exchange(before, index) + 1) runs.Gather({{cell.First, 0}, doc.GetParEndPos(cell.Last)});
    runs.Last().End = doc.GetParEndPos(cell.Last);
  }
  return runs;
}
