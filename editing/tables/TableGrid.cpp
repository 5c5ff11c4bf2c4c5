// Rows, columns and cells are added to a table, and taken from it.
#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <set>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/NearLists.h"
#include "editing/tables/TableBands.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableFrame.h"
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
  TRow row = table.MakeRowBeside(source, before);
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

std::vector<TCellRef> CellsOf(const std::vector<TInsertion>& places) {
  std::vector<TCellRef> cells;
  for (const TInsertion& place : places) {
    for (int n = 0; n < place.Count; n++) cells.push_back({place.Row, place.Index + n});
  }
  return cells;
}

// All as wide as the narrowest that they look like, which is the answer; none when a row would get too many.
std::optional<int32_t> InsertBeside(TTableDraft& table, const std::vector<TInsertion>& places, int caretRow) {
  int32_t width = INT32_MAX;
  for (const TInsertion& place : places) {
    if (table.Row(place.Row).CellCount() + place.Count > TRowFormat::MaxCells) return {};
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
  return width;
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

// The width of the narrowest cell that begins at an edge; behind the last column, of those that end there.
int32_t GetNarrowestAt(TTableDraft& table, int32_t x) {
  int32_t beginning = INT32_MAX, ending = INT32_MAX;
  for (const TRow* row : table.AllRows()) {
    const int boundary = row->FindBoundary(x);
    if (boundary >= 0 && boundary < row->CellCount()) beginning = std::min(beginning, row->CellWidth(boundary));
    if (boundary > 0) ending = std::min(ending, row->CellWidth(boundary - 1));
  }
  return beginning != INT32_MAX ? beginning : ending != INT32_MAX ? ending : table.Row(0).CellWidth(0);
}

int FindNearBoundary(const TRow& row, int32_t x) {
  int nearest = 0;
  const auto distance = [&](int index) { return std::abs(row.CellLeft(index) - x); };
  for (int index = 1; index <= row.CellCount(); index++) {
    if (distance(index) < distance(nearest)) nearest = index;
  }
  return distance(nearest) <= LargestMisfit ? nearest : -1;
}

// carved: the columns that give up the room for it; with none the table grows. The answer are the new cells.
std::vector<TCellRef> InsertColumnAt(TTableDraft& table, int32_t x, const std::vector<int>& carved) {
  const int count = static_cast<int>(carved.size());
  int32_t total = 0;
  for (const int c : carved) total += table.Row(0).CellWidth(c);
  const int32_t width = count > 0 ? total / (count + 1) : GetNarrowestAt(table, x);
  std::vector<TCellRef> added;
  for (int r = 0; r < table.RowCount(); r++) {
    TRow& row = table.Row(r);
    const int boundary = FindNearBoundary(row, x);
    if (boundary < 0) {
      row.MakeRoom(x, width);
      continue;
    }
    for (const int c : carved) row.MoveEdges(c, MulDiv(row.CellWidth(c), count, count + 1) - row.CellWidth(c));
    const int like = std::max(boundary - 1, 0);
    row.InsertCell(boundary, row.Cell(like), row.Text(like).Blank(), width);
    row.Text(boundary).Marked = true;
    added.push_back({r, boundary});
  }
  return added;
}

// --- Single cells

// The cell from `from` on that lies under a column, or the nearest to it.
int FindCellUnder(const TRow& row, int from, int32_t left, int32_t right) {
  int found = from;
  while (found + 1 < row.CellCount() && WidthDiff(row.CellRight(found), left) <= 0) found++;
  const bool beyond = WidthDiff(row.CellLeft(found), right) >= 0;
  return beyond && found > from ? found - 1 : found;
}

// The ways down from selected cells. Each leads through one cell of every row; those that begin in the same row never
// meet.
class TWaysDown {
 public:
  int Add(const TRow& row, const std::vector<int>& selected);  // the number of the first way; the others follow
  // Goes to any row. False when all ways lead through the same cells as where it was before.
  bool Enter(const TRow& row);
  const std::vector<int>& Cells() const { return cells_; }  // by way, in the row entered
  int CellsNeeded() const { return needed_; }               // may be more than the row has

 private:
  using TColumns = std::vector<std::pair<int32_t, int32_t>>;  // left and right edges
  std::map<TColumns, int> first_;                             // rows with the same columns share their ways
  std::vector<int> cells_;
  std::vector<int32_t> edges_;  // of the row entered
  int needed_ = 0;
};

int TWaysDown::Add(const TRow& row, const std::vector<int>& selected) {
  TColumns columns;
  for (const int c : selected) columns.emplace_back(row.CellLeft(c), row.CellRight(c));
  const auto [known, isNew] = first_.emplace(std::move(columns), static_cast<int>(cells_.size()));
  if (isNew) cells_.resize(cells_.size() + selected.size());
  return known->second;
}

bool TWaysDown::Enter(const TRow& row) {
  std::vector<int32_t> edges{row.LeftEdge};
  for (const TTableCell& cell : row.Cells) edges.push_back(cell.RightEdge);
  if (edges == edges_) return false;
  edges_ = std::move(edges);
  const std::vector<int> before = cells_;
  needed_ = 0;
  for (const auto& [columns, first] : first_) {
    auto way = cells_.begin() + first;
    int from = 0;
    for (const auto& [left, right] : columns) {
      *way = from < row.CellCount() ? FindCellUnder(row, from, left, right) : from;
      from = *way++ + 1;
    }
    needed_ = std::max(needed_, from);
  }
  return cells_ != before;
}

// A selected cell that is to be left empty: all that stands on its way moves down by one.
struct TShift {
  TCellRef Cell;
  int Way, LastRow;
};

// What a shift has taken out of one cell, and brings to the next.
struct TMoving {
  TTableCell Look;
  TTableDraft::TText Text;
};

// Puts it into a cell, which keeps its edges and merges, and takes what was there.
void ChangePlaces(TRow& row, int c, TMoving& moving) {
  TTableCell& cell = row.Cell(c);
  moving.Look.RightEdge = cell.RightEdge;
  moving.Look.VMerged = cell.VMerged;
  moving.Look.VMergeFirst = cell.VMergeFirst;
  std::swap(cell, moving.Look);
  std::swap(row.Text(c), moving.Text);
}

// One shift after the other. The row gets more cells where it has too few.
void PassOneByOne(TRow& row, TWaysDown& ways, std::span<const TShift> shifts,
                  const std::vector<std::unique_ptr<TMoving>>& moving) {
  bool grown = false;
  for (size_t i = 0; i < shifts.size(); i++) {
    if (grown && shifts[i].Cell.Row != shifts[i - 1].Cell.Row) {
      ways.Enter(row);
      grown = false;
    }
    const int c = ways.Cells()[static_cast<size_t>(shifts[i].Way)];
    if (c >= TRowFormat::MaxCells) continue;
    while (c >= row.CellCount()) {
      const int count = row.CellCount();
      row.InsertCell(count, row.Cells.back(), row.Texts.back().Blank(), row.CellWidth(count - 1));
      row.Cells.back().VMerged = row.Cells.back().VMergeFirst = false;
      grown = true;
    }
    if (!row.Cell(c).IsMergeContinuation()) ChangePlaces(row, c, *moving[i]);
  }
}

// All shifts, as if one were done after the other; but each row is visited once, by all that is moving. Those that come
// through the same cell stand in a queue, in their order. Each would take what the one before has left there: so the
// cell gets what the last one brings, the first one takes what was in the cell, and the others need not be touched.
// Only where ways part or meet must they queue anew.
void MoveDown(TTableDraft& table, const std::vector<TShift>& shifts, TWaysDown& ways) {
  // What is moving, by the cell that it passed last.
  std::vector<std::deque<std::unique_ptr<TMoving>>> queues(size_t{2} * TRowFormat::MaxCells);
  std::vector<int> passed = ways.Cells();
  const auto queueOf = [&](const TShift& shift) -> auto& {
    return queues[static_cast<size_t>(passed[static_cast<size_t>(shift.Way)])];
  };
  size_t ended = 0, begun = 0;  // those between are under way
  for (int r = shifts.empty() ? table.RowCount() : shifts[0].Cell.Row; r < table.RowCount(); r++) {
    TRow& row = table.Row(r);
    for (; ended < begun && shifts[ended].LastRow < r; ended++) queueOf(shifts[ended]).pop_front();

    if (ways.Enter(row) || ways.CellsNeeded() > row.CellCount()) {
      const std::span underWay(shifts.begin() + ended, shifts.begin() + begun);
      std::vector<std::unique_ptr<TMoving>> each;
      for (const TShift& shift : underWay) {
        each.push_back(std::move(queueOf(shift).front()));
        queueOf(shift).pop_front();
      }
      PassOneByOne(row, ways, underWay, each);
      passed = ways.Cells();
      for (size_t i = 0; i < each.size(); i++) queueOf(underWay[i]).push_back(std::move(each[i]));
    } else {
      for (int c = 0; c < row.CellCount(); c++) {
        auto& queue = queues[static_cast<size_t>(c)];
        if (queue.empty() || row.Cell(c).IsMergeContinuation()) continue;
        ChangePlaces(row, c, *queue.back());
        queue.push_front(std::move(queue.back()));
        queue.pop_back();
      }
    }

    for (; begun < shifts.size() && shifts[begun].Cell.Row == r; begun++) {
      const int c = shifts[begun].Cell.Index;
      auto blank = std::make_unique<TMoving>(row.Cell(c), row.Text(c).Blank());
      blank->Text.Marked = true;
      ChangePlaces(row, c, *blank);
      queueOf(shifts[begun]).push_back(std::move(blank));
    }
  }
}

// Each row with selected cells adds one at the bottom, into which their columns move down.
void ShiftDown(TTableDraft& table, const std::vector<TCellRef>& cells) {
  if (cells.empty()) return;
  const std::map<int, std::vector<int>> rows = ByRow(cells);
  int end = table.RowCount();
  TRow bottom = table.Row(end - 1).Blank();
  bottom.ClearMerges();
  table.InsertRows(std::vector(rows.size(), std::pair(end, bottom)));

  TWaysDown ways;
  std::vector<TShift> shifts;
  for (const auto& [r, indexes] : rows) {
    int way = ways.Add(table.Row(r), indexes);
    for (const int index : indexes) shifts.push_back({{r, index}, way++, end});
    end++;
  }
  // A cell stays as it is when a row below it can't get another one.
  std::vector<int> lowestFull(ways.Cells().size(), -1);
  for (int r = end - 1; r > cells[0].Row; r--) {
    if (!ways.Enter(table.Row(r)) || ways.CellsNeeded() <= TRowFormat::MaxCells) continue;
    for (size_t way = 0; way < lowestFull.size(); way++) {
      if (ways.Cells()[way] >= TRowFormat::MaxCells) lowestFull[way] = std::max(lowestFull[way], r);
    }
  }
  std::erase_if(shifts, [&](const TShift& s) { return s.Cell.Row < lowestFull[static_cast<size_t>(s.Way)]; });
  MoveDown(table, shifts, ways);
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

// Cells that go across columns which are to be deleted, and beyond, stay: they only lose that part of their width.
std::vector<std::pair<TCellRef, int32_t>> TakeCellsAcross(TTableDraft& table,
                                                          const std::vector<std::pair<int32_t, int32_t>>& columns,
                                                          std::vector<TCellRef>& cells) {
  std::vector<std::pair<TCellRef, int32_t>> across;
  for (const TCellRef at : cells) {
    const std::pair edges(table.Row(at.Row).CellLeft(at.Index), table.Row(at.Row).CellRight(at.Index));
    if (GoesBeyond(edges, columns)) across.emplace_back(at, GetWidthIn(edges, columns));
  }
  for (const auto& [at, width] : across) std::erase(cells, at);
  return across;
}

// What comes to the edge of the table takes over its frame there, unless it has a heavier line.
void TakeFrame(TBorder& border, const TBorder& frame) {
  if (CompareBorderWeight(border, frame) < 0) border = frame;
}

void TakeFrame(TRow& row, const TRowFormat& gone, TBorderSide side) {
  for (int c = 0; c < row.CellCount(); c++) {
    const int32_t middle = (row.CellLeft(c) + row.CellRight(c)) / 2;
    int there = 0;
    while (there < gone.CellCount() - 1 && gone.CellRight(there) <= middle) there++;
    TakeFrame(row.Cell(c).Borders[side], gone.Cells[static_cast<size_t>(there)].Borders[side]);
  }
}

}  // namespace

void LeaveUncounted(TDocEditing& doc, int par, const std::vector<TCellRef>& cells) {
  const TTable table = doc.GetTable(par);
  TCompoundFragment counted;
  for (const TCellRef cell : cells) {
    const auto at = static_cast<size_t>(table.Rows[static_cast<size_t>(cell.Row)].FirstCell + cell.Index);
    const TPar& text = *doc.Pars[table.Cells[at].First];
    if (text.GetList() && text.GetList()->IsNumberedLevel(text.Format[ppListLevel]))
      counted.Gather(doc.GetParRange(table.Cells[at].First));
  }
  if (!counted.IsCaretOnly()) RemoveListFormat(doc, counted);
}

namespace {

// Rows that show nothing go when the table is written.
void WriteWithNewCells(TDocEditing& doc, int par, TTableDraft& table, const std::vector<TCellRef>& added) {
  const int start = doc.GetTable(par).First;
  const TList<TTableRow*> rows = doc.GetTableRows(start);
  table.WriteAndGo();
  std::map<const TTableRow*, int> now;
  for (const TTableRow* row : doc.GetTableRows(start)) now.emplace(row, static_cast<int>(now.size()));
  std::vector<TCellRef> cells;
  for (const TCellRef cell : added) {
    if (const auto row = now.find(rows[cell.Row]); row != now.end()) cells.push_back({row->second, cell.Index});
  }
  LeaveUncounted(doc, start, cells);
}

// New rows stand from the caret's on. Where the cell above has a list for itself, so has the new one.
void BeginListsOfCells(TDocEditing& doc, int rows) {
  const TTable table = doc.GetTable(doc.Caret.Par);
  const int firstRow = table.CellAt(doc.Caret.Par).Row;
  const auto isNew = [&](const TTable::TCell& cell) { return cell.Row >= firstRow && cell.Row < firstRow + rows; };
  int first = doc.Caret.Par, last = first;
  for (const TTable::TCell& cell : table.Cells) {
    if (isNew(cell)) last = cell.Last;
  }
  for (const TTable::TCell& cell : table.Cells) {
    const TAutoList* list = isNew(cell) ? doc.Pars[cell.First]->GetList() : nullptr;
    if (!list || doc.IsStyleList(*list) || !IsListOfOtherCell(doc, *list, first, last)) continue;
    TAutoList& own = *doc.NewAutoList();
    own.AssignWithPictures(*list, doc);
    TParFormat format = doc.Pars[cell.First]->Format;
    format.Set(ppList, static_cast<int32_t>(own.Handle()));
    doc.SetParFormat(cell.First, format);
  }
}

}  // namespace

void InsertRows(TDocEditing& doc, bool above) {
  TTableDraft table(doc, GetFirstSelectedPar(doc));
  if (table.RowCount() == 0) return;
  const std::vector<int> rows = GetSelectedRows(doc);
  const TTableBands bands(table);
  for (size_t end = rows.size(); end > 0;) {  // runs of rows that follow each other, from the last
    size_t first = end - 1;
    while (first > 0 && rows[first - 1] == rows[first] - 1) first--;
    const int source = above ? rows[first] : rows[end - 1], before = above ? source : source + 1;
    // Above a merged cell that is selected itself there is no other place than outside of it.
    const bool joins = !above || std::ranges::none_of(GetSelectedCellRefs(doc), [&](TCellRef cell) {
      return cell.Row == source && table.Cell(cell).VMergeFirst;
    });
    std::vector<std::pair<int, TRow>> added;
    for (; end > first; end--)  // the lowest first
      added.emplace(above ? added.begin() : added.end(), before, MakeRowLike(table, source, before));
    const int count = static_cast<int>(added.size());
    table.InsertRows(std::move(added));
    if (joins) table.JoinMergesOf(above ? source + count : source, before, count);
  }
  bands.Paint(table);
  table.WriteAndGo();
  BeginListsOfCells(doc, static_cast<int>(rows.size()));
}

void AppendTableRow(TDocEditing& doc, int par) {
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return;
  const int end = table.RowCount();
  const TTableBands bands(table);
  table.InsertRows({{end, MakeRowLike(table, end - 1, end)}});
  bands.Paint(table);
  table.WriteAndGo();
  BeginListsOfCells(doc, 1);
  doc.StateFlags.set(sfScrollWithContext);
}

namespace {

// False, with a message, when one more cell in any row would be too many.
bool CheckColumnLimit(TDocEditing& doc, int par) {
  const TList<TTableRow*> rows = doc.GetTableRows(par);
  const auto full = [](const TTableRow* row) { return row->CellCount() >= TRowFormat::MaxCells; };
  if (std::none_of(rows.begin(), rows.end(), full)) return true;
  SayTooManyColumns();
  return false;
}

}  // namespace

void InsertAtTableMarker(TDocEditing& doc, int par, const TTableInsertMarker& marker) {
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return;
  const TTableBands bands(table);
  std::vector<TCellRef> added;
  if (marker.Kind == TTableInsertMarker::Row) {
    const TList<TTableRow*> rows = doc.GetTableRows(par);
    const auto before = static_cast<int>(std::find(rows.begin(), rows.end(), marker.TableRow) - rows.begin());
    table.InsertRows({{before, MakeRowLike(table, std::min(before, table.RowCount() - 1), before)}});
    bands.Paint(table);
  } else {
    if (!CheckColumnLimit(doc, par)) return;
    const TTableSelType type =
        doc.GetTableRange(GetFirstSelectedPar(doc)) == doc.GetTableRange(par) ? GetTableSelType(doc) : tsCells;
    std::vector<int> columns;
    if (doc.HasSelection() && (type == tsColumns || type == tsTable)) columns = ByRow(GetSelectedCellRefs(doc))[0];
    if (!CanCarveColumn(table, columns, marker.Edge)) columns.clear();
    const TTableFrame frame(table);
    added = InsertColumnAt(table, marker.Edge, columns);
    frame.Settle(table);
  }
  WriteWithNewCells(doc, par, table, added);
  if (marker.Kind == TTableInsertMarker::Row) BeginListsOfCells(doc, 1);
}

bool InsertColumns(TDocEditing& doc, bool left) {
  const int par = GetFirstSelectedPar(doc);
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return false;
  const std::vector<TCellRef> cells = GetSelectedCellRefs(doc);
  std::vector<TInsertion> places;
  std::vector<TRow*> others;
  int32_t x = 0;
  int count = 1;
  if (cells.empty()) {  // only the ends of rows
    for (int r = 0; r < table.RowCount(); r++)
      places.push_back({r, table.Row(r).CellCount(), table.Row(r).CellCount() - 1, 1});
  } else {
    // The row where least is selected tells the columns: a title above them goes on beyond.
    const std::map<int, std::vector<int>> rows = ByRow(cells);
    const auto& [row, columns] = *std::ranges::min_element(rows, {}, [&](const auto& selected) {
      int32_t width = 0;
      for (const int c : selected.second) width += table.Row(selected.first).CellWidth(c);
      return width;
    });
    if (IsCellBlockSelection(doc, doc.Selection)) count = static_cast<int>(columns.size());
    x = table.Row(row).CellLeft(left ? columns.front() : columns.back() + 1);
    for (int r = 0; r < table.RowCount(); r++) {
      const int index = FindNearBoundary(table.Row(r), x), like = left ? index : index - 1;
      if (index >= 0 && like >= 0 && like < table.Row(r).CellCount())
        places.push_back({r, index, like, count});
      else
        others.push_back(&table.Row(r));
    }
  }
  const TTableFrame frame(table);
  const std::optional<int32_t> width = InsertBeside(table, places, cells.empty() ? 0 : cells[0].Row);
  if (!width) {
    SayTooManyColumns();
    return false;
  }
  frame.Settle(table);
  for (TRow* row : others) row->MakeRoom(x, count * *width);
  WriteWithNewCells(doc, par, table, CellsOf(places));
  return true;
}

void InsertCells(TDocEditing& doc, bool shiftDown) {
  const int par = GetFirstSelectedPar(doc);
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return;
  std::vector<TCellRef> cells = GetSelectedCellRefs(doc);
  if (shiftDown && !cells.empty()) {
    std::erase_if(cells, [&](TCellRef cell) { return table.Cell(cell).IsMergeContinuation(); });
    ShiftDown(table, cells);
    return table.WriteAndGo(true);
  }
  std::vector<TInsertion> places;
  for (const auto& [r, indexes] : ByRow(cells))
    places.push_back({r, indexes[0], indexes[0], static_cast<int>(indexes.size())});
  if (cells.empty()) {
    for (const int r : GetSelectedRows(doc))
      places.push_back({r, table.Row(r).CellCount(), table.Row(r).CellCount() - 1, 1});
  }
  for (const TInsertion& place : places) {
    if (!InsertBeside(table, {place}, 0)) return SayTooManyColumns();
  }
  WriteWithNewCells(doc, par, table, CellsOf(places));
}

void TDocEditing::DeleteCells(TDeleteCells mode) {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  const std::vector<int> rows = GetSelectedRows(*this);
  if (table.RowCount() == 0 || rows.empty()) return;
  std::vector<TCellRef> cells = GetSelectedCellRefs(*this);
  const std::vector<TCellRef> whole = mode == dcShiftLeft ? GetCellsOfWholeColumns(*this) : std::vector<TCellRef>();
  std::vector<std::pair<TCellRef, int32_t>> across;
  if (!whole.empty()) {
    cells = whole;
    across = TakeCellsAcross(table, GetSelectedColumns(*this), cells);
  }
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
  for (const auto& [at, width] : across) table.Row(at.Row).MoveEdges(at.Index, -width);

  std::map<int, std::vector<int>> selected = ByRow(cells);
  for (int r = 0; r < table.RowCount() && mode == dcTable; r++) selected[r];
  for (const int r : rows) selected[r];  // perhaps only the end of one
  std::set<TCellRef> emptied;
  const TRowFormat top = table.Row(0), bottom = table.Row(table.RowCount() - 1);
  const TTableBands bands(table);
  for (const auto& [r, indexes] : selected) {
    TRow& row = table.Row(r);
    const TBorder left = row.Cells.front().Borders[sideLeft], right = row.Cells.back().Borders[sideRight];
    if (mode == dcRows || mode == dcTable || static_cast<int>(indexes.size()) == row.CellCount()) {
      if (mode != dcTable) table.PassMergesOn(r, r);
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
    if (mode != dcShiftLeft) continue;
    TakeFrame(row.Cells.front().Borders[sideLeft], left);
    TakeFrame(row.Cells.back().Borders[sideRight], right);
  }
  ShiftUp(table, std::move(emptied));
  const bool topGoes = table.Row(0).Cells.empty(), bottomGoes = table.Row(table.RowCount() - 1).Cells.empty();
  table.RemoveRowsWithoutCells();
  bands.Paint(table);
  if (table.RowCount() > 0) {
    if (topGoes) TakeFrame(table.Row(0), top, sideTop);
    if (bottomGoes) TakeFrame(table.Row(table.RowCount() - 1), bottom, sideBottom);
    caret.Row = std::min(caret.Row, table.RowCount() - 1);
    TRow& row = table.Row(caret.Row);
    for (int c = std::min(caret.Index, row.CellCount() - 1); c < row.CellCount(); c++) row.Text(c).Marked = true;
  }
  table.WriteAndGo();
}
