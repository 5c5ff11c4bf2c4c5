// Merging cells, and splitting cells and tables.
#include <algorithm>
#include <cmath>

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/formatting/Lists.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableFrame.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/CaretScope.h"

namespace {

using TRow = TTableDraft::TRow;
using TText = TTableDraft::TText;

constexpr int32_t NarrowestPart = 10;  // twips: closer edges would count as one

// The paragraphs of a cell dealt into parts; the first parts are the longer ones.
std::vector<TText> Deal(const TText& text, int parts) {
  const int count = static_cast<int>(text.Pars.size());
  std::vector<TText> dealt;
  auto next = text.Pars.begin();
  for (int part = 0; part < parts; part++) {
    const int size = count / parts + (part < count % parts);
    dealt.push_back(size > 0 ? TText{{next, next + size}} : text.Blank());
    dealt.back().Marked = true;
    next += size;
  }
  return dealt;
}

// Rows come into the span of a cell until it has so many, and share its height. The cells beside it span them too.
void WidenSpan(TTableDraft& table, TCellRef top, int rows) {
  const std::vector<TCellRef> span = table.GetSpan(top);
  const int size = static_cast<int>(span.size()), missing = rows - size;
  for (int i = size - 1; i >= 0 && missing > 0; i--) {
    const int count = missing / size + (i < missing % size);
    if (count == 0) continue;
    TRow& above = table.Row(top.Row + i);
    TRow added = above.Blank();
    added.Height = above.Height / (count + 1);
    above.Height -= added.Height * count;
    for (int c = 0; c < above.CellCount(); c++) {
      if (!above.Cell(c).VMerged) above.Cell(c).VMerged = above.Cell(c).VMergeFirst = true;
      added.Cell(c).VMerged = true;
      added.Cell(c).VMergeFirst = false;
    }
    table.InsertRows(std::vector(static_cast<size_t>(count), std::pair(top.Row + i + 1, added)));
  }
}

// The rows of a span, counted from its top, in which the parts begin: each as near as can be to an even share.
std::vector<size_t> FindPartStarts(size_t spanRows, int parts) {
  const double share = parts / static_cast<double>(spanRows);
  std::vector<size_t> starts{0};
  for (size_t row = 1; row < spanRows && static_cast<int>(starts.size()) < parts; row++) {
    const auto part = static_cast<double>(starts.size());
    const auto distance = [&](size_t at) { return std::abs(part - share * static_cast<double>(at)); };
    if (row + 1 == spanRows || distance(row) < distance(row + 1)) starts.push_back(row);
  }
  return starts;
}

// Answers the cells of all rows that the parts take.
std::vector<TCellRef> SplitIntoRows(TTableDraft& table, TCellRef top, int rows) {
  WidenSpan(table, top, rows);
  const std::vector<TCellRef> span = table.GetSpan(top);
  const std::vector<size_t> starts = FindPartStarts(span.size(), rows);
  const std::vector<TText> parts = Deal(table.Text(top), static_cast<int>(starts.size()));
  for (size_t i = 0; i < starts.size(); i++) {
    const size_t end = i + 1 < starts.size() ? starts[i + 1] : span.size();
    TTableCell& cell = table.Cell(span[starts[i]]);
    cell.VMerged = cell.VMergeFirst = end - starts[i] > 1;
    table.Text(span[starts[i]]) = parts[i];
  }
  return span;
}

void SplitIntoColumns(TRow& row, int index, int columns) {
  const int32_t width = row.CellWidth(index) / columns;
  if (row.CellCount() + columns - 1 > TRowFormat::MaxCells || width < NarrowestPart) return;
  const std::vector<TText> parts = Deal(row.Text(index), columns);
  row.Text(index) = parts[0];
  row.MoveEdges(index, -(columns - 1) * width);
  for (int c = 1; c < columns; c++) row.InsertCell(index + c, row.Cell(index), parts[static_cast<size_t>(c)], width);
}

// Of the cells that a split has selected, those for which no text was left, each with the list of the one beside it.
std::vector<TCellRef> FindEmptyParts(TDocEditing& doc) {
  const TTable& table = doc.GetTable(doc.Caret.Par);
  const auto isPart = [&](const TTable::TCell& cell) {
    return std::ranges::any_of(doc.GetPostActions().Selection, [&](const TFragment& range) {
      return range.Start.Par <= cell.First && cell.First <= range.End.Par;
    });
  };
  std::vector<TCellRef> parts;
  for (size_t i = 1; i < table.Cells.size(); i++) {
    const TTable::TCell &beside = table.Cells[i - 1], &cell = table.Cells[i];
    if (cell.Row == beside.Row && doc.GetParLength(cell.First) == 1 && cell.First == cell.Last && isPart(beside) &&
        isPart(cell) && doc.Pars[cell.First]->GetList() == doc.Pars[beside.Last]->GetList())
      parts.push_back({cell.Row, cell.Index});
  }
  return parts;
}

}  // namespace

void MergeCells(TDocEditing& doc) {
  const TMergeCellsInfo block = CanMergeCells(doc);
  if (!block.CanMerge()) return;
  const std::vector<TRowHeights> heights = doc.MeasureRowHeights(GetFirstSelectedPar(doc));
  TTableDraft table(doc, GetFirstSelectedPar(doc));
  if (table.RowCount() == 0) return;

  const bool severalRows = block.LastRow > block.FirstRow;
  TText gathered;  // in reading order
  std::vector<TCellRef> merged;
  for (int r = block.FirstRow; r <= block.LastRow; r++) {
    TRow& row = table.Row(r);
    const int first = std::max(0, row.FindBoundary(block.LeftEdge)),
              last = std::max(first, row.FindColumn(block.RightEdge));
    // A row whose cells are all merged has no text to give it a height: it keeps the one that it has.
    bool allMerged = severalRows;
    for (int c = 0; c < row.CellCount(); c++) {
      const TText& text = row.Text(c);
      if (c < first || c > last) {
        allMerged &= row.Cell(c).VMerged;
      } else if (!table.IsEmpty(text)) {
        gathered.Pars.insert(gathered.Pars.end(), text.Pars.begin(), text.Pars.end());
      }
    }
    if (allMerged && row.Height == 0) row.Height = heights[static_cast<size_t>(r)].Mean();

    TTableCell& cell = row.Cell(first);
    cell.RightEdge = row.CellRight(last);
    cell.Borders[sideRight] = row.Cell(last).Borders[sideRight];
    cell.VMerged = severalRows;
    cell.VMergeFirst = severalRows && r == block.FirstRow;
    if (!table.IsEmpty(row.Text(first))) row.Text(first) = row.Text(first).Blank();
    row.Cells.erase(row.Cells.begin() + first + 1, row.Cells.begin() + last + 1);
    row.Texts.erase(row.Texts.begin() + first + 1, row.Texts.begin() + last + 1);
    merged.push_back({r, first});
  }
  for (const TCellRef cell : merged)
    table.Cell(cell).Borders[sideBottom] = table.Cell(merged.back()).Borders[sideBottom];
  if (!gathered.Pars.empty()) table.Text(merged[0]) = std::move(gathered);
  table.Text(merged[0]).Marked = true;
  table.WriteAndGo(true);
}

int TDocEditing::GetMostSplitColumns() {
  TTableDraft table(*this, GetFirstSelectedPar(*this));
  if (table.RowCount() == 0) return 1;
  std::vector<int> split(static_cast<size_t>(table.RowCount()));  // by row
  int most = TRowFormat::MaxCells;
  for (const TCellRef cell : GetSelectedCellRefs(*this)) {
    if (table.Cell(cell).IsMergeContinuation()) continue;
    for (const TCellRef part : table.GetSpan(cell)) {
      const int room = TRowFormat::MaxCells - table.Row(part.Row).CellCount();
      most = std::min(most, 1 + room / ++split[static_cast<size_t>(part.Row)]);
    }
  }
  return most;
}

void SplitCells(TDocEditing& doc, int columns, int rows) {
  TTableDraft table(doc, GetFirstSelectedPar(doc));
  if (table.RowCount() == 0 || columns < 1 || rows < 1) return;
  std::vector<TCellRef> cells = GetSelectedCellRefs(doc);
  std::erase_if(cells, [&](TCellRef cell) { return table.Cell(cell).IsMergeContinuation(); });
  for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) {
    for (const TCellRef part : SplitIntoRows(table, *cell, rows))
      SplitIntoColumns(table.Row(part.Row), part.Index, columns);
  }
  table.WriteAndGo(true);
  if (columns > 1) LeaveUncounted(doc, doc.Caret.Par, FindEmptyParts(doc));
}

// An ordinary paragraph comes between the row of the caret and the one above.
void SplitTable(TDocEditing& doc) {
  const int par = GetFirstSelectedPar(doc);
  TTableDraft table(doc, par);
  if (table.RowCount() == 0) return;
  const TTable& map = doc.GetTable(par);
  const int r = map.CellAt(par).Row;
  const TTable::TRow place = map.Rows[static_cast<size_t>(r)];
  TRow& row = table.Row(r);
  for (int c = 0; c < row.CellCount(); c++) {
    const TTable::TCell& origin =
        map.Cells[static_cast<size_t>(map.Cells[static_cast<size_t>(place.FirstCell + c)].Origin)];
    if (origin.Row == r) continue;
    const int32_t right = row.CellRight(c);
    row.Cell(c) = table.Cell({origin.Row, origin.Index});
    row.Cell(c).RightEdge = right;
  }
  for (TText& text : row.Texts) text.Marked = true;
  const bool isShaded = row.Cell(0).Shading != AutoColor;
  if (r > 0) TTableFrame(table).Close(table, r);
  table.WriteAndGo();

  const int first = doc.GetRowRange(doc.Caret.Par).Start.Par;
  InsertParMark(doc, {first, 0});
  TParFormat between = doc.Pars[first]->Format;
  between.Set(ppInTable, 0);
  doc.SetParFormat(first, between);
  const TStyle* style = doc.Pars[first]->GetStyle();
  if (style && (style->IsHeading() || style->HasList()))  // an empty one would be listed or counted
    doc.ApplyStyle(doc.GetParRange(first), doc.Styles.IndexOfId(siNormal));
  RemoveListFormat(doc, doc.GetParRange(first));
  if (isShaded) doc.FormatFont(doc.GetParRange(first), {{cpColor, AutoColor}});  // white would not be seen on the paper
  if (first > 0 && doc.IsInTable(first - 1))
    doc.FormatTableRows(first - 1, {});  // it may be narrower than the whole was
  doc.NormalizeTable(first + 1);
  LeaveCaretAt(doc, {first, 0});
}
