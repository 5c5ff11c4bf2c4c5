// A table is named by its first paragraph, which none of this moves.
#include "formats/paste/PasteCells.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <ranges>
#include <set>

#include "document/model/CellPadding.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/tables/TableBands.h"
#include "editing/tables/TableDraft.h"
#include "editing/tables/TableSelection.h"
#include "editing/tables/TableTitles.h"
#include "editing/tables/TextForTable.h"
#include "editing/text/Deletion.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/CopiedCells.h"
#include "formats/paste/FilledSelection.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/PastedColumns.h"
#include "formats/paste/PastedRows.h"
#include "formats/paste/Paster.h"
#include "formats/paste/RowsAlike.h"
#include "foundation/managers/Tabs.h"

namespace {

// A row's end, or a paragraph of text alone.
bool IsPlain(const TPar& par) {
  if (par.EndsWithMark(scRowEnd)) return par.Content.FieldTags().empty();
  return par.Format[ppList] <= 0 && NamesNoObjects(par.Content);
}

bool AreRows(TCopiedCells cells) { return cells == ccRows || cells == ccTable; }

// --- The cells there

// The first row with text that isn't selected where the copied cells would go, from the given paragraph's on. What a
// spreadsheet brings too, such as the same headings, isn't in the way.
std::optional<int> FindRowInTheWay(TDocFiles& doc, int par, const TGrid& copied, const std::vector<bool>& blank = {},
                                   const TValues& texts = {}) {
  const TTable table = doc.GetTable(par);
  const TTable::TCell start = table.CellAt(par);
  const int32_t edge = table.Rows[static_cast<size_t>(start.Row)].Row->CellLeft(start.Index);
  const TRowFormat columns = ColumnsOf(table, static_cast<size_t>(start.Row), edge, copied.Columns);
  const int32_t right = EdgeBehind(columns, edge, copied.Columns);
  const std::vector<int> selected = doc.HasSelection() ? GetSelectedCells(doc) : std::vector<int>();
  for (int i = 0; i < static_cast<int>(table.Cells.size()); i++) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(i)];
    if (cell.Row < start.Row || cell.Row >= start.Row + copied.Rows || doc.IsRowEnd(cell.First)) continue;
    const TRowFormat& row = *table.Rows[static_cast<size_t>(cell.Row)].Row;
    const auto line = static_cast<size_t>(cell.Row - start.Row);
    if (line < blank.size() && blank[line] && HasCellAcross(row, edge, right)) continue;
    const int first = CellBehind(row, edge), across = first < row.CellCount() && row.CellLeft(first) < edge;
    const int behind = first + across + CountCellsIn(row, edge, right, copied.Columns);
    if (cell.Index < first || cell.Index >= behind || std::ranges::binary_search(selected, i)) continue;
    const std::u16string text = GetTextOfCell(doc, cell.First);
    if (text.empty() || (line < texts.size() && std::ranges::find(texts[line], text) != texts[line].end())) continue;
    return cell.Row;
  }
  return std::nullopt;
}

std::optional<int> FindRowInTheWay(TDocFiles& doc, int par, const TPastedContent& content) {
  const TGrid copied = CopiedGrid(content);
  const bool knows = content.Filling && copied.Rows > 1;
  return FindRowInTheWay(doc, par, copied, FindBlankRows(content), knows ? CopiedTexts(content) : TValues());
}

// The cell from which copied ones would go over those here: the caret's, but columns that were cut from this table keep
// their rows.
int FindFirstCell(TDocFiles& doc, const TPastedContent& content) {
  const int par = doc.Caret.Par;
  const TTable table = doc.GetTable(par);
  const TTable::TCell& caret = table.CellAt(par);
  const std::optional<size_t> row =
      content.Data.Cells == ccColumns && !doc.IsRowEnd(par) ? FindFormerRow(table, content.Data) : std::nullopt;
  if (!row) return par;
  const int32_t edge = table.Rows[static_cast<size_t>(caret.Row)].Row->CellLeft(caret.Index);
  const TTable::TRow& former = table.Rows[*row];
  const int index = CellBehind(*former.Row, edge);
  return index < former.Row->CellCount() ? table.Cells[static_cast<size_t>(former.FirstCell + index)].First : par;
}

// From a cell on there are empty ones for the copied ones. Rows are rows here, too, wherever the caret is: but for a
// table of fewer columns, and what is narrower than this one.
bool FillsEmptyCells(TDocFiles& doc, const TPastedContent& content, int par) {
  const TGrid copied = CopiedGrid(content);
  const TTable table = doc.GetTable(par);
  const TTable::TCell start = table.CellAt(par);
  const auto widest = std::ranges::max_element(table.Rows, {}, [](const auto& row) { return row.Row->CellCount(); });
  const int columns = widest->Row->CellCount();
  if (AreRows(content.Data.Cells)) {
    const bool narrower = WidthDiff(WidthOf(*content.Text.Doc->GetTableRow(0)), WidthOf(*widest->Row)) < 0;
    if (copied.Columns >= columns || (content.Data.Cells == ccRows && !narrower)) return false;
  } else if (content.Data.Cells != ccColumns) {
    return false;
  }
  const int before = CellBehind(*widest->Row, table.Rows[static_cast<size_t>(start.Row)].Row->CellLeft(start.Index));
  return !doc.IsRowEnd(par) && before + copied.Columns <= columns &&
         (content.Data.Cells == ccTable || start.Row + copied.Rows <= std::ssize(table.Rows)) &&
         !FindRowInTheWay(doc, par, content);
}

// Below headings alone, nothing says how rows look here: they come as they were.
bool StandsBelowHeadingAlone(TDocFiles& doc, int par) {
  const TTable& table = doc.GetTable(par);
  return par == table.Last && FindRowsBetweenTitles(doc, table).First + 1 == table.Rows.size();
}

bool HoldsText(TDocFiles& doc, const TTable& table, const TTableRow* row) {
  return std::ranges::any_of(table.Cells, [&](const TTable::TCell& cell) {
    return table.Rows[static_cast<size_t>(cell.Row)].Row == row && !doc.IsRowEnd(cell.First) &&
           !GetTextOfCell(doc, cell.First).empty();
  });
}

// The cell is one to write in, an answer in a form, say: a frame of its own; or the table has text, and far fewer
// columns than come; or no more, and the cell waits beside its label.
bool IsBoxFor(TDocFiles& doc, const TGrid& copied) {
  const TTable table = doc.GetTable(doc.Caret.Par);
  const TTable::TCell& caret = table.CellAt(doc.Caret.Par);
  const auto hasText = [&](const TTable::TCell& cell) {
    return !doc.IsRowEnd(cell.First) && !GetTextOfCell(doc, cell.First).empty();
  };
  int columns = 0;
  for (const TTable::TRow& row : table.Rows) columns = std::max(columns, row.Row->CellCount());
  const bool hasLabel = caret.Index > 0 && !hasText(caret) && hasText(*(&caret - 1));
  const bool isFrame = table.Rows.size() == 1 && columns == 1;
  return (copied.Columns >= 2 * columns && (isFrame || std::ranges::any_of(table.Cells, hasText))) ||
         (copied.Columns >= columns && hasLabel);
}

// A block comes upon another one, and doesn't fill it evenly several times.
bool IsLaidOverSelection(TDocFiles& doc, const TPastedContent& content) {
  std::map<int, int> cells;  // by selected row
  for (const TTable::TCell& cell : GetOpenCells(doc)) cells[cell.Row]++;
  if (cells.empty()) return false;  // only what merged cells hide is selected
  const TGrid copied = CopiedGrid(content);
  const int rows = static_cast<int>(cells.size()), columns = std::ranges::max(cells | std::views::values);
  const bool repeated =
      rows * columns > copied.Rows * copied.Columns && rows % copied.Rows == 0 && columns % copied.Columns == 0;
  return copied.Rows > 1 && copied.Columns > 1 && !repeated && GetSelectedColumns(doc).size() == 1;
}

// A column comes upon fewer cells, and others with text stand below: only the selected ones are filled, as rows
// between them would hold nothing else.
bool EndsAboveOthers(TDocFiles& doc, const TPastedContent& content) {
  const int par = doc.GetSelStartPos().Par;
  return CopiedGrid(content).Columns == 1 && GetOpenCells(doc).size() > 1 && doc.GetTableRow(par)->CellCount() > 1 &&
         FindRowInTheWay(doc, par, content);
}

// As many rows as are selected, some of them blank, and as many columns: a title takes the place of several cells.
bool FitsAroundTitles(TDocFiles& doc, const TPastedContent& content) {
  const TGrid copied = CopiedGrid(content);
  const std::vector<bool> blank = FindBlankRows(content);
  std::map<int, int> cells;  // by selected row
  for (const TTable::TCell& cell : GetOpenCells(doc)) cells[cell.Row]++;
  if (cells.size() != blank.size()) return false;
  auto isBlank = blank.begin();
  return std::ranges::all_of(cells, [&](const auto& row) { return *isBlank++ || row.second == copied.Columns; });
}

// Whether rows of another program, with as many columns, take the place of the selected ones: unless these are the
// headings, a form, or have the same cells, which are filled.
bool TakePlaceOfRows(TDocFiles& doc, const TPastedContent& content) {
  const TTable table = doc.GetTable(doc.GetSelStartPos().Par);
  const std::vector<int> rows = GetSelectedRows(doc);
  const TValues copied = CopiedTexts(content);
  const auto recordOf = [&](int row) { return table.Rows[static_cast<size_t>(row)].Row; };
  const auto isFilled = [&](int row, const auto& texts) { return recordOf(row)->CellCount() == std::ssize(texts); };
  return content.Text.Doc && rows[0] > static_cast<int>(FindRowsBetweenTitles(doc, table).First) &&
         CopiedGrid(content).Columns == CountColumns(doc, table.First) && !std::ranges::equal(rows, copied, isFilled) &&
         std::ranges::all_of(rows, [&](int row) { return HoldsText(doc, table, recordOf(row)); });
}

// The text of a table that was selected as a whole doesn't stay beside the new one.
void ClearCellsBeyond(TDocFiles& doc, int table, const TGrid& copied) {
  const TDocPos caret = doc.Caret;
  const std::vector<TTable::TCell> cells = doc.GetTable(table).Cells;
  for (size_t i = cells.size(); i-- > 0;) {
    const bool beyond = cells[i].Row >= copied.Rows || cells[i].Index >= copied.Columns;
    if (!beyond || doc.IsRowEnd(cells[i].First)) continue;
    if (const TFragment text = GetCellText(doc, cells[i].First); !IsFragmentEmpty(text)) doc.DeleteText(text);
  }
  PlaceCaret(doc, caret);
}

// By row.
std::vector<int> MakeTabsOfRows(TDocFiles& doc, const TPastedContent& content) {
  std::vector<int> tabs;
  if (!content.Text.Doc) return tabs;
  const TTable table = content.Text.Doc->GetTable(0);
  const int32_t room = doc.GetCaretTextAreaSize().cx;
  FitTableRowsToWidth(content.Text.Doc->GetTableRows(0), room, false);
  int32_t width = room;
  for (const TTable::TRow& row : table.Rows) width = std::max(width, WidthOf(*row.Row));
  for (const TTable::TRow& row : table.Rows) {
    TTabTable stops;
    for (const TTabStop& stop : StopsOfCells(*content.Text.Doc, table, row))
      stops.AddStop(MulDiv(stop.Position - row.Row->LeftEdge, room, width), stop.Kind);
    tabs.push_back(TabManager->AddTable(stops));
  }
  return tabs;
}

// Several lines with equally many tabs are rows of cells, unless they fill the selected ones in any way.
bool TakeValuesOfLines(TPastedContent& content, size_t selected) {
  if (!content.Text.Doc) return false;
  TValues rows;
  for (int par = 0; par <= content.Text.Doc->GetStoryEnd(stMainText); par++) {
    if (!IsPlain(*content.Text.Doc->Pars[par])) return false;
    std::u16string text = content.Text.Doc->GetRangeText({{par, 0}, content.Text.Doc->GetParEndPos(par)});
    text.resize(text.find_last_not_of(u"\r\n") + 1);
    std::vector<std::u16string>& row = rows.emplace_back(1);
    for (const char16_t c : text) {
      if (c == u'\t')
        row.emplace_back();
      else
        row.back() += c;
    }
  }
  while (rows.size() > 1 && rows.back() == std::vector<std::u16string>(1)) rows.pop_back();
  const size_t columns = rows[0].size();
  if (rows.size() < 2 || columns < 2 || rows.size() * columns == selected) return false;
  if (std::ranges::any_of(rows, [&](const auto& row) { return row.size() != columns; })) return false;
  content.TakeValues(std::move(rows));
  return true;
}

class TCellPaster {
 public:
  TCellPaster(TDocFiles& doc, TPastedContent& content, TPaster& paster)
      : doc_(doc), content_(content), paster_(paster) {}
  void PasteAtCell(TPasteMode mode);
  void PasteOverCells();

 private:
  TDoc& Copied() const { return *content_.Text.Doc; }

  void PasteAsLines();
  void AddRowsAbove(int table, int row, int count, int like, bool joins = true);  // the merged cells of that one
  void AddRowsToFill(int inTheWay);
  void PasteBeyondCells(bool fromOne);
  TDocPos DeleteRows(const std::set<const TTableRow*>& rows);
  void PasteCells();
  int LayOverRow(TTableDraft::TRow& row, const std::vector<int32_t>& columns, const std::vector<int32_t>& from,
                 TCopiedRow& copied);

  TDocFiles& doc_;
  TPastedContent& content_;
  TPaster& paster_;
};

// --- Which way

void TCellPaster::AddRowsAbove(int table, int row, int count, int like, bool joins) {
  TTableDraft draft(doc_, table);
  const TTableBands bands(draft);
  draft.AddRows(like, row, static_cast<size_t>(count));
  if (content_.Filling) ShareHeight(draft, row, count);
  draft.SettleRows(row, count);
  if (joins) draft.JoinMergesOf(like < row ? like : like + count, row, count);
  bands.Paint(draft);
  draft.WriteAsItIs();
}

// Behind the empty rows from the caret's on, which are filled first, or above the caret's row, and like it; at its end,
// below it. They begin at the caret's cell if there is room for the copied ones behind it,
// else with the row. Merged cells there have another text, and stay whole.
void TCellPaster::AddRowsToFill(int inTheWay) {
  const TTable::TCell caret = doc_.GetTable(doc_.Caret.Par).CellAt(doc_.Caret.Par);
  const int table = doc_.GetTable(doc_.Caret.Par).First;
  const TGrid copied = CopiedGrid(content_);
  if (inTheWay > caret.Row && GetTextOfCell(doc_, caret.First).empty()) {
    const int par = doc_.Caret.Par;
    AddRowsAbove(table, inTheWay, copied.Rows - (inTheWay - caret.Row), inTheWay - 1);
    return PlaceCaret(doc_, {par, 0});
  }
  const std::vector<TTable::TRow> rows = doc_.GetTable(table).Rows;
  const auto cellsOf = [&](int row) -> const std::vector<TTableCell>& {
    return rows[static_cast<size_t>(row)].Row->Cells;
  };
  const int start = caret.Index + copied.Columns <= std::ssize(cellsOf(caret.Row)) ? caret.Index : 0;
  const auto isAmong = [&](int row, auto is) {
    return std::ranges::any_of(cellsOf(row) | std::views::drop(start) | std::views::take(copied.Columns), is);
  };
  int row = caret.Row + doc_.IsRowEnd(doc_.Caret.Par);
  while (row < std::ssize(rows) && isAmong(row, &TTableCell::IsMergeContinuation)) row++;
  const int like = row > caret.Row ? row - 1 : row;
  AddRowsAbove(table, row, copied.Rows, like, !isAmong(like, &TTableCell::VMerged));
  PlaceCaret(doc_, {doc_.GetTable(table).Rows[static_cast<size_t>(row)].First + start, 0});
  LookLikeOthers(doc_, content_, doc_.Caret.Par);
}

void TCellPaster::PasteAsLines() {
  const std::vector<int> tabs = MakeTabsOfRows(doc_, content_);
  if (content_.Values.empty()) content_.TakeValuesOfCells();
  std::u16string text;
  const auto countEnds = [&] { return static_cast<int>(std::ranges::count(text, u'\r')); };
  std::vector<int> lines;  // where each row begins
  for (const std::vector<std::u16string>& row : content_.Values) {
    if (!text.empty() || doc_.Caret.Offset > 0) text += u'\r';
    lines.push_back(countEnds());
    for (const std::u16string& value : row) text += value + u'\t';
    text.resize(text.find_last_not_of(u'\t') + 1);
  }
  if (doc_.Caret.Offset < doc_.GetParLength(doc_.Caret.Par) - 1) text += u'\r';
  paster_.PasteAtCaret(TPasteData::FromText(text), paster_.FlagsAtOnePlace());
  const int first = doc_.Caret.Par - countEnds();
  for (size_t i = 0; i < tabs.size(); i++) {
    TParFormat format = doc_.Pars[first + lines[i]]->Format;
    format.Set(ppTabs, tabs[i]);
    doc_.SetParFormat(first + lines[i], format);
  }
}

void TCellPaster::PasteAtCell(TPasteMode mode) {
  const int par = doc_.Caret.Par, table = doc_.GetTable(par).First;
  std::optional<int> inTheWay;
  doc_.LocateParEnd(doc_.GetTable(par).Last);  // cells get their edges when they are laid out
  if (!content_.IsWholeTable()) {
    mode = pmCellContent;
  } else if (mode == pmPaste && content_.Filling && content_.Text.Doc && StandsBelowHeadingAlone(doc_, par)) {
    content_.Filling.reset();
    mode = pmNewRows;
  } else if (mode == pmPaste && content_.Filling && doc_.IsRowEnd(par)) {
    inTheWay = doc_.GetTable(par).CellAt(par).Row;
    mode = pmCells;
  } else if (mode == pmPaste && content_.Filling && IsBoxFor(doc_, CopiedGrid(content_))) {
    return PasteAsLines();
  } else if (mode == pmPaste && content_.Filling && (inTheWay = FindRowInTheWay(doc_, par, content_))) {
    if (CountCopiedCells(content_) == 1) {
      if (!content_.Values.empty()) {
        content_.Data.Text = content_.Values[0][0];
        if (!content_.Data.Text.empty()) paster_.PasteAtCaret(content_.Data, paster_.FlagsAtOnePlace());
        return;
      }
      const TTable::TCell cell = Copied().GetTable(0).Cells[0];
      paster_.PasteAtCaret(content_.Piece({{cell.First, 0}, {cell.Last, Copied().GetParLength(cell.Last) - 1}}),
                           paster_.FlagsAtOnePlace());
      return;
    }
    mode = pmCells;
  } else if (mode == pmPaste) {
    const int first = FindFirstCell(doc_, content_);
    const bool fills = FillsEmptyCells(doc_, content_, first);
    mode = content_.Data.Cells == ccSomeCells || content_.Filling || fills ? pmCells
           : content_.Data.Cells == ccColumns                              ? pmNewColumns
                                                                           : pmNewRows;
    if (fills && first != par) PlaceCaret(doc_, {first, 0});
  }
  if (mode == pmCellContent) return paster_.PasteText();
  {
    const TFlagScope restructuring(doc_, {sfTableRestructuring});
    if (inTheWay) AddRowsToFill(*inTheWay);
    if (mode == pmNewRows) {
      const TTableRow* row = doc_.GetTableRow(par);
      const auto hasText = [&] { return HoldsText(doc_, doc_.GetTable(doc_.Caret.Par), row); };
      const bool hadText = hasText();
      PasteRows(doc_, content_);
      if (hadText && !hasText()) PlaceCaret(doc_, DeleteRows({row}));  // it only had the name of a group
    } else if (mode == pmNewColumns && content_.Values.empty())
      PasteNewColumns(doc_, content_, paster_);
    else
      PasteCells();
  }
  const TDocPos caret = doc_.Caret;
  const bool shorter = doc_.NormalizeTable(table);
  PlaceCaret(doc_, shorter ? TDocPos{table, 0} : caret);
}

// Answers where the cell is now at which the caret stands.
TDocPos TCellPaster::DeleteRows(const std::set<const TTableRow*>& rows) {
  const TTableRow* there = doc_.GetTableRow(doc_.Caret.Par);
  const int cell = doc_.GetCellIndex(doc_.Caret.Par), table = doc_.GetTable(doc_.Caret.Par).First;
  TCompoundFragment selected;
  for (const TTable::TRow& row : doc_.GetTable(table).Rows) {
    if (rows.contains(row.Row)) selected.Gather({{row.First, 0}, doc_.GetParEndPos(row.Last)});
  }
  doc_.Selection = selected;
  const int before = doc_.Pars.Count();
  doc_.DeleteCells(dcRows);
  // The items that came above them find their lists later, by their distance from the end.
  for (TPastedLists& came : doc_.PastedLists) came.First -= before - doc_.Pars.Count();
  for (const TTable::TRow& row : doc_.GetTable(table).Rows) {
    if (row.Row == there) return doc_.GetCellRangeByIndex(row.First, cell).Start;
  }
  return {table, 0};
}

void TCellPaster::PasteOverCells() {
  const TFragment bounds = doc_.Selection.GetBounds();
  const bool wholeText = bounds == GetCellText(doc_, bounds.Start.Par);  // as Tab selects it
  if (!IsCellBlockSelection(doc_, doc_.Selection) && !(wholeText && content_.IsWholeTable()))
    return paster_.PasteIntoRanges();
  const int table = doc_.GetTable(bounds.Start.Par).First;
  TDocPos place = bounds.Start;
  const bool wholeRows = doc_.Selection.Count() == 1 && bounds.Start == doc_.GetRowRange(bounds.Start.Par).Start &&
                         bounds.End == doc_.GetRowRange(bounds.End.Par).End;
  if (!content_.IsWholeTable()) {
    if (doc_.InSameCell(bounds.Start.Par, bounds.End.Par)) return paster_.PasteIntoRanges();
    if (!TakeValuesOfLines(content_, GetOpenCells(doc_).size()))
      return FillSelectedWithParagraphs(doc_, content_, paster_);
  }
  const bool areRows = content_.Filling ? TakePlaceOfRows(doc_, content_) : AreRows(content_.Data.Cells);
  if (wholeRows && areRows) {  // they take the place of rows
    std::set<const TTableRow*> replaced;
    const std::vector<int> rows = GetSelectedRows(doc_);
    for (const int row : rows) replaced.insert(doc_.GetTable(table).Rows[static_cast<size_t>(row)].Row);
    PlaceCaret(doc_, bounds.Start);
    if (content_.Filling) {
      AddRowsToFill(rows[0]);
      PasteCells();
    } else {
      PasteRows(doc_, content_, replaced.size());
    }
    place = DeleteRows(replaced);
  } else if (const size_t selected = GetOpenCells(doc_).size();
             IsLaidOverSelection(doc_, content_) ||
             (CountCopiedCells(content_) > selected && !FitsAroundTitles(doc_, content_) &&
              !EndsAboveOthers(doc_, content_))) {
    const bool all = bounds == doc_.GetTableRange(table) && selected > 1;
    const TGrid copied = CopiedGrid(content_);
    PasteBeyondCells(selected == 1);
    if (all) ClearCellsBeyond(doc_, table, copied);
    return;
  } else {
    FillSelectedWithCells(doc_, content_, paster_);
  }
  const bool shorter = doc_.NormalizeTable(table);
  PlaceCaret(doc_, shorter ? TDocPos{table, 0} : place);
}

// The cells that are more than the selected ones have their place beside and below. Where text stands there that isn't
// selected, new rows come in: before it, or for all when it stands beside.
void TCellPaster::PasteBeyondCells(bool fromOne) {
  const std::vector<TTable::TCell> cells = GetOpenCells(doc_);
  const int par = cells.empty() ? doc_.Selection[0].Start.Par : cells[0].First, table = doc_.GetTable(par).First;
  const int first = doc_.GetTable(par).CellAt(par).Row, behind = GetSelectedRows(doc_).back() + 1;
  const std::optional<int> inTheWay = FindRowInTheWay(doc_, par, content_);
  PlaceCaret(doc_, {par, 0});
  const TTable& there = doc_.GetTable(par);
  const bool isWider = there.CellAt(par).Index + CopiedGrid(content_).Columns > doc_.GetTableRow(par)->CellCount();
  if ((fromOne && !content_.Filling) || (inTheWay && *inTheWay < behind) || (isWider && AreRows(content_.Data.Cells)))
    return PasteAtCell(pmPaste);
  if (inTheWay) {
    AddRowsAbove(table, *inTheWay, CopiedGrid(content_).Rows - (*inTheWay - first), *inTheWay - 1);
    PlaceCaret(doc_, {par, 0});
  }
  PasteAtCell(pmCells);
}

// --- At the caret

// The row gets its cells where the copied ones lie over the columns from the edge on, and these the texts that go with
// the row's. Cells of other programs merge none here. Answers the first one's index.
int TCellPaster::LayOverRow(TTableDraft::TRow& row, const std::vector<int32_t>& columns,
                            const std::vector<int32_t>& from, TCopiedRow& copied) {
  const int count = static_cast<int>(columns.size()) - 1, cells = copied.Format.CellCount();
  const auto cellsThere = [&] { return CountCellsIn(row, columns[0], columns.back(), count); };
  const int at = CellBehind(row, columns[0]);
  const bool alike = at < row.CellCount() && SameWidth(row.CellLeft(at), columns[0]) && cellsThere() == cells;
  if (!alike && cellsThere() < count) {  // some are merged
    PartCellAt(row, columns[0]);
    PartCellAt(row, columns.back());
  }
  const int index = CellBehind(row, columns[0]), there = cellsThere();
  std::vector<int> starts(static_cast<size_t>(there) + 1);  // the columns where the row's cells begin
  std::iota(starts.begin(), starts.end(), 0);
  std::vector<int> places = starts;
  if (!alike) places = LayOver(from, EdgesFrom(copied.Format, 0, cells));
  if (!alike && there > 0 && there < count) starts = LayOver(columns, EdgesFrom(row, index, there));
  for (const int place : places) {
    const auto next = std::ranges::lower_bound(starts, place);
    if (next == starts.end() || *next == place) continue;
    const int cell = index + static_cast<int>(next - starts.begin()) - 1;
    PartCell(row, cell, std::clamp(columns[static_cast<size_t>(place)], row.CellLeft(cell), row.CellRight(cell)));
    starts.insert(next, place);
  }
  for (; starts.back() < places.back(); starts.push_back(starts.back() + 1)) {
    const int at = index + static_cast<int>(starts.size()) - 1, beside = std::max(0, at - 1);
    const auto column = static_cast<size_t>(starts.back());
    TTableCell cell;
    if (content_.Filling) cell = row.Cell(beside);
    cell.Padding = row.Cell(beside).Padding;
    cell.VMerged = cell.VMergeFirst = false;
    row.InsertCell(at, cell, row.Text(beside).Blank(),
                   content_.Filling ? row.CellWidth(beside) : from[column + 1] - from[column]);
  }

  std::vector<TCellText> texts;
  for (size_t i = 0; i + 1 < starts.size(); i++) {
    const auto place = std::ranges::find(places, starts[i]);
    const auto c = static_cast<size_t>(place - places.begin());
    texts.emplace_back();
    if (c >= copied.Cells.size()) continue;
    texts.back() = std::move(copied.Cells[c]);
    const int cell = index + static_cast<int>(i);
    texts.back().Replaces = row.Text(cell).Pars[0].Kind == TTableDraft::TParRef::Itself;
    texts.back().IsThere = content_.Filling && HasText(doc_, row, cell, copied.Texts[c]);
    if (content_.Filling) continue;
    while (starts[i + 1] < places[c + 1]) {
      const int32_t width = row.CellWidth(cell + 1);
      row.RemoveCell(cell + 1);
      row.MoveEdges(cell, width);
      starts.erase(starts.begin() + static_cast<std::ptrdiff_t>(i) + 1);
    }
  }
  copied.Cells = std::move(texts);
  return index;
}

// Where all cells of a row go on from the one above, as copied ones may without those that stood beside them, Write
// takes it away.
static bool ShowsNothing(TTableDraft& draft, int row) {
  return std::ranges::all_of(draft.Row(row).Cells, &TTableCell::IsMergeContinuation) &&
         std::ranges::all_of(draft.Row(row).Texts, [&](const auto& text) { return draft.IsEmpty(text); });
}

// Over the cells that are there.
void TCellPaster::PasteCells() {
  const std::vector<bool> blank = FindBlankRows(content_);
  TValues texts = CopiedTexts(content_);
  std::vector<TCopiedRow> copied = CopiedRows(doc_, content_);
  for (size_t i = 0; i < copied.size(); i++) copied[i].Texts = std::move(texts[i]);
  const TTable before = doc_.GetTable(doc_.Caret.Par);
  const TTable::TCell start = before.CellAt(doc_.Caret.Par);
  const auto first = static_cast<size_t>(start.Row);
  const int32_t edge = before.Rows[first].Row->CellLeft(start.Index);
  const auto countCells = [](const TCopiedRow& row) { return row.Format.CellCount(); };
  const TRowFormat widest = std::ranges::max_element(copied, {}, countCells)->Format;
  const int count = widest.CellCount();
  for (size_t i = 0; i < copied.size(); i++) {
    const TTableRow& row = *before.Rows[std::min(first + i, before.Rows.size() - 1)].Row;
    if (CellBehind(row, edge) + count > TRowFormat::MaxCells) return SayTooManyCells();
  }
  const TRowFormat like = ColumnsOf(before, first, edge, count);
  const TEdges from = EdgesFrom(widest, 0, count);
  TEdges columns = EdgesFrom(like, CellBehind(like, edge), count);
  columns[0] = edge;
  AppendRows(doc_, content_, before.First, first + copied.size());
  TTableDraft draft(doc_, before.First);
  std::vector<int> indexes;
  for (size_t i = 0; i < copied.size(); i++) {
    TTableDraft::TRow& row = draft.Row(static_cast<int>(first + i));
    // A title that was copied with a column stands in its place already when the column is pasted beside.
    const auto isTitleHere = [&, &title = copied[i].Texts[0]] {
      return !content_.Filling && copied[i].Texts.size() == 1 && !title.empty() &&
             HasText(doc_, row, CellBehind(row, edge), title);
    };
    if (HasCellAcross(row, edge, columns.back()) && ((i < blank.size() && blank[i]) || isTitleHere())) {
      copied[i].Cells.clear();
      indexes.push_back(0);
      continue;
    }
    TRowFormat looks = copied[i].Format;
    const int index = indexes.emplace_back(LayOverRow(row, columns, from, copied[i]));
    JoinCellPadding(looks, row, index);
    for (int c = 0; c < looks.CellCount() && !content_.Filling; c++) {
      TTableCell &cell = row.Cell(index + c), look = looks.Cells[static_cast<size_t>(c)];
      // What goes into a merged cell leaves it whole, unless more comes below.
      if (cell.VMergeFirst && i + 1 == copied.size() && !look.VMerged) look.VMerged = look.VMergeFirst = true;
      TakeLook(cell, look);
    }
  }
  if (content_.Filling && std::ssize(columns) <= count) WidenRows(draft, columns.back());
  for (size_t i = copied.size(); i-- > 0;) {
    if (!ShowsNothing(draft, static_cast<int>(first + i))) continue;
    copied.erase(copied.begin() + static_cast<std::ptrdiff_t>(i));
    indexes.erase(indexes.begin() + static_cast<std::ptrdiff_t>(i));
  }
  draft.Write();
  FillRows(doc_, content_, paster_, before.First, first, indexes, copied);
}

}  // namespace

void PasteAtCell(TDocFiles& doc, TPastedContent& content, TPaster& paster, TPasteMode mode) {
  TCellPaster(doc, content, paster).PasteAtCell(mode);
}

void PasteOverCells(TDocFiles& doc, TPastedContent& content, TPaster& paster) {
  TCellPaster(doc, content, paster).PasteOverCells();
}

bool HasCellsForLine(TDocFiles& doc, int count) {
  if (!IsSelectionInOneTable(doc)) return false;
  if (doc.HasSelection() && GetOpenCells(doc).size() > 1) return true;
  const int par = doc.GetSelStartPos().Par;
  const TTable table = doc.GetTable(par);
  doc.LocateParEnd(table.Last);  // cells get their edges when they are laid out
  const TTable::TCell cell = table.CellAt(par);
  const TRowFormat& row = *table.Rows[static_cast<size_t>(cell.Row)].Row;
  return !doc.IsRowEnd(par) && cell.Index + count <= row.CellCount() && !FindRowInTheWay(doc, par, {1, count});
}
