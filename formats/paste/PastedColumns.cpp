/*
 * Puts copied columns as new cells into the table around the caret. PasteNewColumns settles the
 * edge at which they go in, LayBetweenTitles finds the table row where the copied rows begin, and
 * AddRowsAround fills the list up until copied[i] belongs to row i of the table. InsertCopied then
 * changes each row of a draft, and its answers tell FillRows where the cells went. Format, Cells
 * and Texts of a copied row share one index per cell, and a row without Cells is a gap still to be
 * filled.
 */
#include "formats/paste/PastedColumns.h"

#include <algorithm>
#include <optional>
#include <ranges>

#include "document/model/CellPadding.h"
#include "editing/tables/TableFrame.h"
#include "editing/tables/TableSelection.h"
#include "editing/tables/TableTitles.h"
#include "formats/native/rtf/CopyLabel.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/CopiedCells.h"
#include "formats/paste/Paster.h"

namespace {

// The narrowest copied row is the measure that NarrowRow gets for each of them. A negative Across
// means that no cell lies across. There must be at least one row, since an empty range has no
// minimum.
void FindCellsAcross(std::vector<TCopiedRow>& rows) {
  const int32_t width = std::ranges::min(rows | std::views::transform([](auto& row) { return WidthOf(row.Format); }));
  for (TCopiedRow& row : rows) row.Across = NarrowRow(row.Format, width);
}

// Answers where the copied cells went. What went across and stands in the row already isn't said twice; and where
// nothing else is to be said, a cell that lies across the place grows.
int InsertCopied(TDocFiles& doc, TTableDraft::TRow& row, int32_t edge, TCopiedRow& copied) {
  int index = CellBehind(row, edge);
  // CellBehind may answer the count of cells when the edge lies at the row's end, so that is
  // tested before CellLeft is asked.
  const bool inside = index < row.CellCount() && WidthDiff(edge, row.CellLeft(index)) > 0;
  int across = inside ? index : -1;
  for (int c = 0; copied.Across >= 0 && c < row.CellCount(); c++) {
    std::u16string& text = copied.Texts[static_cast<size_t>(copied.Across)];
    if (GetTextOfCell(doc, row.Text(c).Pars[0].Par) != text) continue;
    text.clear();
    copied.Cells[static_cast<size_t>(copied.Across)] = {};
    // Only the two cells that meet at the edge can grow. A match further away still empties the
    // copied text, but gets no width.
    if (!inside && (c == index || c == index - 1)) across = c;
  }
  TRowFormat& from = copied.Format;
  if (across >= 0 && std::ranges::all_of(copied.Texts, &std::u16string::empty)) {
    // The cell takes the width of all copied columns together: from a left edge of 100 to a last
    // right edge of 2100, it grows by 2000.
    row.MoveEdges(across, from.Cells.back().RightEdge - from.LeftEdge);
    copied.Cells.clear();
    return index;
  }
  // Parting makes one more cell, hence "less than": 5 cells and 3 copied ones become 9. The index
  // then moves on, so that the copied cells come between the two parts.
  if (inside && row.CellCount() + from.CellCount() < TRowFormat::MaxCells) {  // it parts, so that columns stay columns
    PartCell(row, index, edge);
    index++;
  }
  JoinCellPadding(from, row, std::max(0, index - 1));
  for (int c = 0; c < from.CellCount(); c++) {
    // Each new cell takes a blank of its left neighbour's text, which from the second on is the
    // cell inserted just before. At the row's beginning there is none to the left, so the first
    // cell serves.
    row.InsertCell(index + c, {}, row.Text(std::max(0, index + c - 1)).Blank(), CellWidth(from, c));
    TakeLook(row.Cell(index + c), from.Cells[static_cast<size_t>(c)]);
  }
  return index;
}

// An edge behind the last cell answers that cell, so that the result can be used as an index: in a
// row of three, 3 becomes 2.
int CellAt(const TRowFormat& row, int32_t edge) { return std::min(CellBehind(row, edge), row.CellCount() - 1); }

// The rows above and below the copied ones, which come to the given one, get empty cells, lest theirs leave the
// columns, and so do copied ones without any; but the titles over and under this place go on over the copied ones, too,
// and so do those over and under which they stood in this table before, though these may have but one column left.
void AddRowsAround(TDocFiles& doc, std::vector<TCopiedRow>& copied, size_t first, const TTable& table, int32_t edge,
                   const TCopyLabel& former) {
  const auto widthAt = [&](const TTable::TRow& row) { return CellWidth(*row.Row, CellAt(*row.Row, edge)); };
  // The narrowest cell found at the edge tells how wide a column is here. A row whose cell there
  // is wider by more than the misfit is treated as a title.
  const int32_t column = widthAt(*std::ranges::min_element(table.Rows, {}, widthAt)) + LargestMisfit;
  const auto countCells = [](const TCopiedRow& row) { return row.Format.CellCount(); };
  // This has to be a copy, because the loop below moves the copied rows away.
  const TRowFormat columns = std::ranges::max_element(copied, {}, countCells)->Format;
  const auto findFormer = [&](size_t i) -> std::optional<int> {
    // Just the rows next to the copied ones are asked: with first = 1 and three copied rows, these
    // are 0 and 4. The cell must still reach to the edge on one side or the other, or hold it.
    const std::optional<int32_t> cell = i + 1 == first               ? former.TitleAbove
                                        : i == first + copied.size() ? former.SumBelow
                                                                     : std::nullopt;
    const TRowFormat& row = *table.Rows[i].Row;
    const bool isThere = cell && *cell < row.CellCount() && WidthDiff(row.CellLeft(*cell), edge) <= 0 &&
                         WidthDiff(row.CellRight(*cell), edge) >= 0;
    return isThere ? cell : std::nullopt;
  };
  std::vector<TCopiedRow> all;
  for (size_t i = 0; i < std::max(first + copied.size(), table.Rows.size()); i++) {
    // A copied row without cells is one of the gaps that LayBetweenTitles puts above the sums, and
    // gets filled like the rows around.
    if (i >= first && i < first + copied.size() && !copied[i - first].Cells.empty()) {
      all.push_back(std::move(copied[i - first]));
      continue;
    }
    const TRowFormat& row = *table.Rows[i].Row;
    const std::optional<int> across = findFormer(i);
    const int beside = across.value_or(CellAt(row, edge));
    TCopiedRow& added = all.emplace_back();
    added.Format = columns;
    if (across || widthAt(table.Rows[i]) > column) {
      // The last cell keeps the right edge of all the columns, so the one that stays is as wide as
      // they are together. As its text is the title's own, InsertCopied finds it there, empties it
      // and widens the title instead of adding a cell.
      added.Format.Cells.erase(added.Format.Cells.begin(), added.Format.Cells.end() - 1);
      added.Texts = {GetTextOfCell(doc, table.Cells[static_cast<size_t>(table.Rows[i].FirstCell + beside)].First)};
      added.Across = 0;
    }
    TTableCell look = row.Cells[static_cast<size_t>(beside)];
    // Else an empty cell could become part of a vertical merge beside it.
    look.VMerged = look.VMergeFirst = false;
    for (TTableCell& cell : added.Format.Cells) TakeLook(cell, look);
    added.Texts.resize(added.Format.Cells.size());
    added.Cells.resize(added.Format.Cells.size());
  }
  copied = std::move(all);
}

bool HasOwnText(const TCopiedRow& row) {
  for (int c = 0; c < std::ssize(row.Texts); c++) {
    if (c != row.Across && !row.Texts[static_cast<size_t>(c)].empty()) return true;
  }
  return false;
}

// Copied titles are left out. A heading beside them that goes on below begins there.
void PassHeadingsOn(TCopiedRow& titles, TCopiedRow& below) {
  for (int c = 0; c < titles.Format.CellCount(); c++) {
    const int next = below.Format.FindColumn(titles.Format.CellRight(c));
    if (c == titles.Across || next < 0 || !below.Format.Cells[static_cast<size_t>(next)].IsMergeContinuation())
      continue;
    // The exchange empties the cell in the title row, so that HasOwnText afterwards counts just
    // those headings that found no place below.
    const auto from = static_cast<size_t>(c), to = static_cast<size_t>(next);
    below.Cells[to] = std::exchange(titles.Cells[from], {});
    below.Texts[to] = std::exchange(titles.Texts[from], {});
    below.Format.Cells[to].VMergeFirst = true;
  }
}

// Answers where the copied rows begin, and adds those that they need above the sums. Their own titles and sums come
// beside the ones there. Those that only stood over or under other columns, too, are left out where there are none.
size_t LayBetweenTitles(TDocFiles& doc, const TPastedContent& content, const TTable& table, size_t caret,
                        std::vector<TCopiedRow>& copied) {
  const TCopyLabel label = ReadCopyLabel(content.Data.Data);
  const bool beginWithHeading = copied[0].Across < 0 && !label.RowsBelowHeading;
  const TRowsBetweenTitles whole = FindRowsBetweenTitles(doc, table, 1);
  TRowsBetweenTitles there = FindRowsBetweenTitles(doc, table);
  if (beginWithHeading) there.First = whole.First;
  const size_t sums = table.Rows.size() - there.Behind;
  const std::optional<size_t> former = FindFormerRow(table, content.Data);
  const auto isOwn = [](const TCopiedRow& row) { return row.Across < 0; };
  const auto across = static_cast<size_t>(std::ranges::find_if(copied, isOwn) - copied.begin());
  const size_t opening = beginWithHeading ? 0 : static_cast<size_t>(label.OpeningRows.value_or(0));
  // Even if all copied rows have a cell across, one is left to stand below the titles.
  size_t titles = std::min(std::max(across, opening), copied.size() - 1);
  const bool haveTitles = across > 0 || label.OpeningRows;
  if (!former) {
    // Titles go from the top until they fit over the first row between the table's own, or until
    // one has text of its own. As titles is less than the count of rows and falls with each that
    // goes, copied[1] is there.
    for (; titles > there.First; titles--) {
      PassHeadingsOn(copied[0], copied[1]);
      if (HasOwnText(copied[0])) break;
      copied.erase(copied.begin());
    }
    titles = std::min(titles, there.First);
  }
  auto closing = static_cast<size_t>(label.ClosingRows.value_or(0));
  for (; closing > sums && !HasOwnText(copied.back()); closing--) copied.pop_back();
  if (beginWithHeading && whole.First + copied.size() == whole.Behind) closing = whole.Behind - there.Behind;
  // Count leaves out the closing rows, which meet the sums, but keeps at least one row below the
  // titles. Six copied rows with one title and one closing row give 5.
  const size_t count = copied.size() - (sums > 0 ? std::min(closing, copied.size() - titles - 1) : 0);
  const bool areLower = !haveTitles && there.First + count < there.Behind;
  // Without a former row, titles was cut down to there.First above, so this difference can't fall
  // below zero.
  const size_t first = former ? *former : areLower ? std::max(there.First, caret) : there.First - titles;
  const size_t end = first + count;
  // If first is 1, count 6 and the sums begin at row 5, two rows are added above them. If count is
  // 3, one gap is put in instead, so that the closing rows still meet the sums.
  if (sums > 0 && end > there.Behind)
    AddRowsLike(doc, content, table.First, there.Behind - 1, end - there.Behind);
  else if (sums > 0)
    copied.insert(copied.begin() + static_cast<std::ptrdiff_t>(count), there.Behind - end, TCopiedRow());
  return first;
}

}  // namespace

// The row is known by its handle and not by its number, so it is still found when rows above it
// have come or gone since.
std::optional<size_t> FindFormerRow(const TTable& table, const TPasteData& data) {
  if (!data.IsMoved) return std::nullopt;
  const auto handle = static_cast<uint32_t>(ReadCopyLabel(data.Data).FirstRow.value_or(0));
  const auto row = std::ranges::find(table.Rows, handle, [](const TTable::TRow& each) { return each.Row->Handle(); });
  if (row == table.Rows.end()) return std::nullopt;
  return static_cast<size_t>(row - table.Rows.begin());
}

void PasteNewColumns(TDocFiles& doc, TPastedContent& content, TPaster& paster) {
  TValues texts = CopiedTexts(content);
  std::vector<TCopiedRow> copied = CopiedRows(doc, content);
  for (size_t i = 0; i < copied.size(); i++) copied[i].Texts = std::move(texts[i]);
  FindCellsAcross(copied);

  TTable before = doc.GetTable(doc.Caret.Par);
  const TTable::TCell caret = before.CellAt(doc.Caret.Par);
  int32_t edge = before.Rows[static_cast<size_t>(caret.Row)].Row->CellLeft(caret.Index);
  for (const TTable::TRow& row : before.Rows) {  // whose rows needn't begin at the same place
    // In the first column, the leftmost beginning counts: of rows that begin at 0 and at -108, the
    // edge is -108.
    if (caret.Index == 0) edge = std::min(edge, row.Row->LeftEdge);
  }
  const int columns =
      std::ranges::max(copied | std::views::transform([](const TCopiedRow& row) { return row.Format.CellCount(); }));
  // This must come before LayBetweenTitles, which may already add rows to the document.
  for (const TTable::TRow& row : before.Rows) {
    if (row.Row->CellCount() + columns > TRowFormat::MaxCells) return SayTooManyCells();
  }
  const size_t first = LayBetweenTitles(doc, content, before, static_cast<size_t>(caret.Row), copied);
  // Read anew, since rows may have been added.
  before = doc.GetTable(before.First);
  AddRowsAround(doc, copied, first, before, edge,
                content.Data.IsMoved ? ReadCopyLabel(content.Data.Data) : TCopyLabel());
  // Each copied row needs a row in the draft, so the table must be long enough before that is
  // made.
  AppendRows(doc, content, before.First, copied.size());
  TTableDraft draft(doc, before.First);
  // Made while the draft is still as it was in the document; Settle comes when all cells are in.
  const TTableFrame frame(draft);
  std::vector<int> indexes;
  for (size_t i = 0; i < copied.size(); i++)
    indexes.push_back(InsertCopied(doc, draft.Row(static_cast<int>(i)), edge, copied[i]));
  frame.Settle(draft);
  draft.Write();
  FillRows(doc, content, paster, before.First, 0, indexes, copied);
}
