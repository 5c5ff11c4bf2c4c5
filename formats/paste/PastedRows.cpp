#include "formats/paste/PastedRows.h"

#include <algorithm>
#include <ranges>

#include "document/model/CellPadding.h"
#include "document/view/SelectedSections.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/Deletion.h"
#include "formats/native/rtf/CopyLabel.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/PastePlace.h"

namespace {

// Rows of another table come into the columns of this one by their order. What one of the two lacks is added to it.
// Titles and sums alone don't say which columns are theirs; rows that were copied beside merged cells do. What stood
// behind some columns stands behind these, however many there are. Answers how many stand before the copied ones now.
int MatchColumns(TDocFiles& doc, int par, TDoc& copy, const TCopyLabel& label) {
  const TList<TTableRow*> rows = doc.GetTableRows(par), copied = copy.GetTableRows(0);
  const int here = CountColumns(doc, par), there = label.Columns.value_or(CountColumns(copy, 0));
  const auto isWhole = [](int columns) { return [=](const TTableRow* row) { return row->CellCount() == columns; }; };
  if (std::ranges::none_of(copied, isWhole(there)) || std::ranges::none_of(rows, isWhole(here))) return 0;
  if (there > here) AddColumns(doc, par, there);
  if (there >= here) return 0;
  const int behind = std::clamp(label.ColumnsBehind.value_or(0), 0, here - there);
  const int before = label.FirstColumn.value_or(0) > 0 ? here - there - behind : 0;
  AddColumns(copy, 0, here, before);
  return before;
}

// Rows of another table take the columns of this one, if it has as many. Others, such as titles, become as wide as it.
// The text of all stands as far from the lines as that of this table.
void FitRows(const TTable& table, size_t row, const TList<TTableRow*>& copied) {
  const TRowFormat widest = **std::ranges::max_element(copied, {}, &TTableRow::CellCount);
  const TRowFormat columns = ColumnsOf(table, row, table.Rows[row].Row->LeftEdge, widest.CellCount());
  for (TTableRow* each : copied) JoinCellPadding(*each, columns);
  const auto isKnown = [&](int32_t edge) {
    return std::ranges::any_of(table.Rows, [&](const TTable::TRow& each) { return each.Row->FindColumn(edge) >= 0; });
  };
  if (SameWidth(widest.LeftEdge, columns.LeftEdge) &&
      std::ranges::all_of(widest.Cells, [&](const TTableCell& cell) { return isKnown(cell.RightEdge); }))
    return;

  const auto edgesOf = [](const TRowFormat& format) {
    std::vector<int32_t> edges = {format.LeftEdge};
    for (const TTableCell& cell : format.Cells) edges.push_back(cell.RightEdge);
    return edges;
  };
  std::vector<int32_t> from = edgesOf(widest), to = edgesOf(columns);
  if (from.size() != to.size()) {
    from = {from.front(), from.back()};
    to = {to.front(), to.back()};
  }
  const auto move = [&](int32_t& edge) {
    const auto behind = static_cast<size_t>(std::ranges::upper_bound(from, edge) - from.begin());
    const size_t i = std::clamp<size_t>(behind, 1, from.size() - 1);
    edge = to[i - 1] + MulDiv(edge - from[i - 1], to[i] - to[i - 1], std::max(1, from[i] - from[i - 1]));
  };
  for (TTableRow* each : copied) {
    move(each->LeftEdge);
    for (TTableCell& cell : each->Cells) move(cell.RightEdge);
    each->Alignment = columns.Alignment;
    each->PreferredWidth = columns.PreferredWidth;
    each->TargetWidth = table.Rows[row].Row->TargetWidth;
  }
}

// What is typed into them will look as in the next row below with such cells, or above when there is none.
void FormatAddedCells(TTableDraft& draft, int row, int before, int copied, int below) {
  const int cells = draft.Format(row).CellCount();
  int like = below;
  while (like < draft.RowCount() && draft.Format(like).CellCount() < cells) like++;
  if (like == draft.RowCount()) like = row - 1;
  if (draft.Format(like).CellCount() < cells) return;
  for (int c = 0; c < cells; c++) {
    if (c < before || c >= before + copied) draft.Text({row, c}) = draft.Text({like, c}).Blank();
  }
}

// The columns in which the rows that came have no name of their own: it wasn't copied, or stayed in the merged cell
// that they left.
std::vector<bool> FindNameless(TTableDraft& draft, int first, const TJoiningRows& rows) {
  std::vector<bool> nameless;
  for (int c = 0; c < draft.Format(first).CellCount(); c++) {
    const bool isCopied = !rows.ArePart || (c >= rows.InFront && c < rows.InFront + rows.Columns);
    nameless.push_back(std::ranges::all_of(std::views::iota(first, first + rows.Count), [&](int row) {
      const int index = draft.FindInColumn({first, c}, row);
      return index >= 0 && (!isCopied || draft.Cell({row, index}).IsMergeContinuation());
    }));
  }
  return nameless;
}

// The first row of those that were there, if it says more than a name.
int FindHeading(TTableDraft& draft, int first, const TJoiningRows& rows) {
  const int row = first == 0 ? rows.Count : 0;
  const int texts = static_cast<int>(
      std::ranges::count_if(draft.Row(row).Texts, [&](const auto& text) { return !draft.IsEmpty(text); }));
  return texts > 1 ? row : -1;
}

// Among groups, a name beside a single row stands for one, too. The heading doesn't.
bool NamesGroup(TTableDraft& draft, TCellRef at, int heading) {
  if (draft.Cell(at).VMerged) return true;
  return at.Row != heading && !draft.IsEmpty(draft.Text(at)) &&
         std::ranges::any_of(std::views::iota(1, draft.RowCount()), [&](int row) {
           const int index = draft.FindInColumn(at, row);
           return index >= 0 && draft.Cell({row, index}).VMergeFirst;
         });
}

// What the header says of cells beside merged ones.
void JoinGroups(TTableDraft& draft, int first, const TJoiningRows& rows, const std::vector<bool>& nameless,
                bool areBelow) {
  const int below = first + rows.Count;
  const bool areBack =
      rows.RowBelow != 0 && below < draft.RowCount() && draft.Row(below).Record->Handle() == rows.RowBelow;
  const auto outlasts = [&](TCellRef replaced) {
    return std::ranges::count(draft.GetSpan(replaced), below + rows.Replaced, &TCellRef::Row) > 0;
  };
  const int heading = FindHeading(draft, first, rows);
  for (int c = 0; c < draft.Row(first).CellCount(); c++) {
    const TCellRef top{first, c};
    const bool isNameless = nameless[static_cast<size_t>(c)];
    const int beside = isNameless && areBelow && !areBack ? first - 1 : below;
    const TCellRef there{beside, draft.FindInColumn(top, beside)};
    const TCellRef own = isNameless ? top : draft.FindOrigin({below - 1, draft.FindInColumn(top, below - 1)});
    if (there.Index < 0 || own.Index < 0 || draft.Cell(top).IsMergeContinuation()) continue;
    if (!isNameless && !draft.HaveSameText(own, there)) continue;
    const bool joins = rows.Replaced > 0 ? outlasts(there)
                       : isNameless      ? areBack || NamesGroup(draft, there, heading)
                                         : areBack && draft.Cell(own).VMerged;
    if (joins) draft.JoinMerge(there, own.Row, below - own.Row);
  }
}

}  // namespace

int32_t GetRoomForTable(TDocFiles& doc) {
  const TTable& table = GetFittedTable(doc, doc.GetSelStartPos().Par);
  return table.Rows.empty() ? GetCaretPageSetup(doc).TextWidth() : table.Rows[0].Row->AvailableWidth;
}

TJoiningRows FitToTable(TDocFiles& doc, int par, TDoc& copy, const TPasteData& data, size_t replaced) {
  const TTable& table = GetFittedTable(doc, par);
  const int first = table.First;
  const bool areBelow = doc.IsRowEnd(par);
  const auto row = static_cast<size_t>(table.CellAt(par).Row);
  const TList<TTableRow*> rows = copy.GetTableRows(0);
  const int columns = (*std::ranges::max_element(rows, {}, &TTableRow::CellCount))->CellCount();
  FitTableRowsToWidth(rows, table.Rows[0].Row->AvailableWidth, false);
  const TCopyLabel label = ReadCopyLabel(data.Data);
  const int inFront = replaced == table.Rows.size() ? 0 : MatchColumns(doc, first, copy, label);
  FitRows(doc.GetTable(first), row, rows);
  TTableDraft coming(copy, 0);
  TTableFrame(coming).Leave(coming);
  coming.WriteAsItIs();
  TTableDraft before(doc, first);
  return {.Table = first,
          .Count = rows.Count(),
          .Columns = columns,
          .InFront = inFront,
          .Replaced = static_cast<int>(replaced),
          .AreBelow = areBelow,
          .ArePart = label.FirstColumn.has_value(),
          .RowBelow = data.IsMoved ? static_cast<uint32_t>(label.RowBelow.value_or(0)) : 0,
          .Bands = TTableBands(before),
          .Frame = TTableFrame(before)};
}

TDocPos SettleInTable(TDocFiles& doc, const TJoiningRows& rows, int par) {
  const int first = doc.GetTable(par).CellAt(par).Row;
  TTableDraft draft(doc, rows.Table);
  if (draft.RowCount() == 0) return {par, 0};
  for (int added = first; first > 0 && added < first + rows.Count; added++)  // the first row may be one of titles
    FormatAddedCells(draft, added, rows.InFront, rows.Columns, first + rows.Count);
  const std::vector<bool> nameless = FindNameless(draft, first, rows);
  const int row = draft.SettleRows(first, rows.Count, rows.Replaced);
  JoinGroups(draft, row, rows, nameless, rows.AreBelow || row > first);
  rows.Frame.Settle(draft);
  rows.Bands.Paint(draft);  // a line that was of another frame would tell of sums
  draft.WriteAsItIs();
  const TTable& now = doc.GetTable(rows.Table);
  const int cell = now.Rows[static_cast<size_t>(row)].FirstCell + rows.InFront;
  const TTable::TCell& pasted = now.Cells[static_cast<size_t>(cell)];
  return {pasted.Continuation ? FirstOpenPar(now, static_cast<size_t>(row)) : pasted.First, 0};
}

void FitRowsBelow(TDocFiles& doc, int par, TDoc& copy) {
  const TTable& table = GetFittedTable(doc, par);
  const TList<TTableRow*> rows = copy.GetTableRows(0);
  FitTableRowsToWidth(rows, table.Rows[0].Row->AvailableWidth, false);
  FitRows(table, table.Rows.size() - 1, rows);
}

void PasteRows(TDocFiles& doc, TPastedContent& content, size_t replaced) {
  TDoc& text = *content.Text.Doc;
  const TJoiningRows rows = FitToTable(doc, doc.Caret.Par, text, content.Data, replaced);
  const TDocPos place = rows.AreBelow ? TDocPos{doc.Caret.Par + 1, 0} : doc.GetRowRange(doc.Caret.Par).Start;
  const int behind = text.GetTable(0).Last + 1;
  if (behind <= text.GetStoryEnd(stMainText)) DeletePars(text, behind, behind);
  TAdoption adoption(doc, text, place.Par, content.Data.IsMoved ? loMoved : loCopied);
  doc.InsertBlock(std::move(adoption.Block), place);
  adoption.Finish();
  PlaceCaret(doc, SettleInTable(doc, rows, place.Par));
}
