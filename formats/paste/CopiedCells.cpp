/*
 * Turns copied cells into rows and puts them into a table of the document. They come either as
 * plain values or as a table at the start of the copied text, and values go first where there are
 * any. FillRows writes only into rows that exist, so AddRowsLike or AppendRows has to make room
 * before it. Those two change a draft of the table and write it back at the end.
 */
#include "formats/paste/CopiedCells.h"

#include <algorithm>

#include "editing/tables/TableBands.h"
#include "editing/tables/TableChanges.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/PastedRows.h"
#include "foundation/core/Host.h"

// Each cell gets a copy of the same paste data with only its text exchanged. The right edges just
// count cells: three values end at 1, 2 and 3.
static std::vector<TCopiedRow> RowsOfValues(const TPastedContent& content) {
  TPasteData value = content.Data;
  std::vector<TCopiedRow> rows;
  for (const std::vector<std::u16string>& texts : content.Values) {
    TCopiedRow& row = rows.emplace_back();
    for (const std::u16string& text : texts) {
      value.Text = text;
      row.Cells.push_back({value});
      row.Format.Cells.emplace_back().RightEdge = static_cast<int32_t>(row.Cells.size());  // all are as wide
    }
  }
  return rows;
}

std::vector<TCopiedRow> CopiedRows(TDocFiles& doc, const TPastedContent& content) {
  if (!content.Values.empty()) return RowsOfValues(content);
  TDoc& copy = *content.Text.Doc;
  const TTable table = copy.GetTable(0);
  // Done before the rows are copied out below, so that their formats have the fitted widths. This
  // changes the copied text itself.
  FitTableRowsToWidth(copy.GetTableRows(0), GetRoomForTable(doc), false);
  std::vector<TCopiedRow> rows;
  for (const TTable::TRow& row : table.Rows) rows.push_back({*row.Row, {}});
  for (const TTable::TCell& cell : table.Cells) {
    // The end of a row is listed among the cells, but has no place in what is copied.
    if (copy.IsRowEnd(cell.First)) continue;
    TCopiedRow& row = rows[static_cast<size_t>(cell.Row)];
    const TTableCell& look = row.Format.Cells[static_cast<size_t>(cell.Index)];
    row.Cells.push_back(
        {.From = TParBlock{cell.First, cell.Last}, .Ground = GetGround(copy.Pars[cell.Last]->Format, &look)});
  }
  return rows;
}

// Values are taken to be as wide as their first row. In a table the widest row decides: rows of 2,
// 4 and 3 cells give 3 by 4.
TGrid CopiedGrid(const TPastedContent& content) {
  if (!content.Values.empty())
    return {static_cast<int>(content.Values.size()), static_cast<int>(content.Values[0].size())};
  const TList<TTableRow*> rows = content.Text.Doc->GetTableRows(0);
  return {rows.Count(), (*std::ranges::max_element(rows, {}, &TTableRow::CellCount))->CellCount()};
}

size_t CountCopiedCells(const TPastedContent& content) {
  if (!content.Values.empty()) return content.Values.size() * content.Values[0].size();
  return static_cast<size_t>(std::ranges::count_if(content.Text.Doc->GetTable(0).Cells, [&](const TTable::TCell& cell) {
    return !cell.Continuation && !content.Text.Doc->IsRowEnd(cell.First);
  }));
}

// Content that is neither values nor a table gives an empty result, so this may be asked of any.
TValues CopiedTexts(const TPastedContent& content) {
  if (!content.Values.empty() || !content.Text.Doc || !content.Text.Doc->IsInTable(0)) return content.Values;
  const TTable& table = content.Text.Doc->GetTable(0);
  TValues texts(table.Rows.size());
  for (const TTable::TCell& cell : table.Cells) {
    if (!content.Text.Doc->IsRowEnd(cell.First))
      texts[static_cast<size_t>(cell.Row)].push_back(GetTextOfCell(*content.Text.Doc, cell.First));
  }
  return texts;
}

// Unless content is filling, the result has no entries at all, rather than one false per row.
std::vector<bool> FindBlankRows(const TPastedContent& content) {
  std::vector<bool> blank;
  if (!content.Filling) return blank;
  for (const auto& row : CopiedTexts(content)) blank.push_back(std::ranges::all_of(row, &std::u16string::empty));
  return blank;
}

// A cell without text that still shows a list number or an object gives "\r", so that it isn't
// taken for an empty one.
std::u16string GetTextOfCell(TDocFiles& doc, int par) {
  const TFragment text = GetCellText(doc, par);
  const TPar& first = *doc.Pars[par];
  const bool showsMore = IsFragmentEmpty(text) && (first.GetList() || !NamesNoObjects(first.Content));
  return showsMore ? u"\r" : doc.GetRangeText(text);
}

bool HasText(TDocFiles& doc, const TTableDraft::TRow& row, int cell, const std::u16string& text) {
  const TTableDraft::TParRef& par = row.Texts[static_cast<size_t>(cell)].Pars[0];
  return par.Kind == TTableDraft::TParRef::Itself && GetTextOfCell(doc, par.Par) == text;
}

// Digits must be at least as many as the letters a to z, capitals included through the bit 0x20:
// "12 kg" passes with two against two.
static bool IsNumber(std::u16string_view text) {  // "45,00 €", but not "3 mars"
  const auto countBetween = [&](char16_t first, char16_t last, int bits) {
    return std::ranges::count_if(text, [=](char16_t c) { return (c | bits) >= first && (c | bits) <= last; });
  };
  const auto digits = countBetween(u'0', u'9', 0);
  return digits > 0 && digits >= countBetween(u'a', u'z', 0x20);
}

// One number below the first row is enough. The first row is left out, so a year as a heading
// doesn't make a column of names one of numbers.
std::set<int> FindColumnsOfNumbers(TDocFiles& doc, const TTable& table) {
  std::set<int> columns;
  for (const TTable::TCell& cell : table.Cells) {
    if (cell.Row > 0 && !doc.IsRowEnd(cell.First) && IsNumber(GetTextOfCell(doc, cell.First)))
      columns.insert(cell.Index);
  }
  return columns;
}

// Cells are only collected in the loop and filled together at the end, since their indexes refer
// to the table as it was read at the start. The fills point into copied, which must stay unchanged
// until then. There has to be an index for each copied row: the column where it begins.
void FillRows(TDocFiles& doc, TPastedContent& content, TPaster& paster, int table, size_t first,
              const std::vector<int>& indexes, const std::vector<TCopiedRow>& copied) {
  const TTable now = doc.GetTable(table);
  const std::set<int> numbers = FindColumnsOfNumbers(doc, now);
  std::vector<TFill> fills;
  std::vector<TCellRef> empty;  // what looks like a number beside them is none of theirs
  for (size_t row = 0; row < copied.size() && first + row < now.Rows.size(); row++) {  // one that showed nothing went
    const TTable::TRow& place = now.Rows[first + row];
    const std::vector<TCellText>& texts = copied[row].Cells;
    // A row that doesn't fit is left out whole, not cut: three texts from index 2 need five cells.
    if (indexes[row] + std::ssize(texts) > place.Row->CellCount()) continue;
    for (size_t i = 0; i < texts.size(); i++) {
      const size_t cell = static_cast<size_t>(place.FirstCell + indexes[row]) + i;
      if (texts[i].IsThere) continue;
      fills.push_back({cell, &texts[i], !content.Filling, !numbers.contains(now.Cells[cell].Index)});
      if (!texts[i].From && !content.Filling)
        empty.push_back({static_cast<int>(first + row), indexes[row] + static_cast<int>(i)});
    }
  }
  FillCells(doc, content, paster, table, std::move(fills));
  LeaveUncounted(doc, table, empty);
}

// The height is read once, since the first row is itself changed in the loop. 900 over three rows
// gives 300 each, while anything below 840 stays as it is.
void ShareHeight(TTableDraft& draft, int first, int count) {
  constexpr int32_t SeveralLines = 840;
  const int32_t height = draft.Row(first).Height;
  for (int row = first; row < first + count && height >= SeveralLines; row++) draft.Row(row).Height = height / count;
}

void AddRowsLike(TDocFiles& doc, const TPastedContent& content, int table, size_t row, size_t count) {
  TTableDraft draft(doc, table);
  // Read before the rows are added and painted after it, so that the new rows don't disturb the
  // pattern that is to go on.
  const TTableBands bands(draft);
  const int like = static_cast<int>(row), added = static_cast<int>(count);
  draft.AddRows(like, like + 1, count);
  draft.JoinMergesOf(like, like + 1, added);
  // One more than was added, as the row that served as the model shares its height too.
  if (content.Filling) ShareHeight(draft, like, added + 1);
  bands.Paint(draft);
  draft.WriteAsItIs();
}

// The count is that of all rows wanted, not of those to add: 5 for a table of 3 adds two like the
// last. A table that is long enough stays as it is.
void AppendRows(TDocFiles& doc, const TPastedContent& content, int table, size_t count) {
  const size_t end = doc.GetTable(table).Rows.size();
  if (count > end) AddRowsLike(doc, content, table, end - 1, count - end);
}

void SayTooManyCells() { Host().ShowMessageBox(TooManyColumns, bkInformation, bbOk); }
