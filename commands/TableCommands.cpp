/*
 * Registers the table commands: each entry ties command numbers to a check that returns Enabled or
 * a reason for refusal, to an action and, for some, to a check mark. Actions that need an answer
 * ask through CommandHost, and several keep it in GeneralOptions as the next proposal. Documents
 * are changed through Do. Changes of row and cell formats go into copies of the rows, each paired
 * with its live row. GetTableSelectionKind serves both the check and the action for deleting, so
 * the two judge a selection alike.
 */
#include "commands/TableCommands.h"

#include <algorithm>
#include <map>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/ToolCommands.h"

namespace {

// --- Inserting

TDisabledReason CanInsertTable(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // One paragraph inside a table is enough to refuse, so text that merely runs into a table is not
  // converted either.
  for (const TFragment& range : doc.NewSelectionFragment()) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (doc.IsInTable(par)) return drTables;
    }
  }
  if (!doc.HasSelection()) return CommandHost.AskTableSize ? Enabled : drNotAvailable;
  // Selection[0] stands for the whole selection only once several ranges are ruled out, so this
  // test comes before the one for marks.
  if (doc.Selection.Count() > 1) return drMultiSelection;
  if (doc.TouchesMarkRange(doc.Selection[0], false)) return drComplexMarks;
  return CommandHost.AskTextToTable ? Enabled : drNotAvailable;
}

// The selected text becomes a table, or a new one comes at the caret.
void InsertTable(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (doc.HasSelection()) {
    int columns = 1;
    char16_t separator = u'\t';
    if (CommandHost.AskTextToTable(columns, separator)) doc.Do.TextToTable(columns, separator);
    return;
  }
  int rows = GeneralOptions.InsTableRows, columns = GeneralOptions.InsTableCols;
  if (!CommandHost.AskTableSize(rows, columns)) return;
  GeneralOptions.InsTableRows = rows;
  GeneralOptions.InsTableCols = static_cast<uint8_t>(columns);
  doc.Do.InsertTable(rows, columns);
}

// --- Selecting

void Select(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // At a row end there is no cell to start from, so the first paragraph of the row stands in for
  // the caret.
  const int par = doc.IsRowEnd(doc.Caret.Par) ? doc.GetRowRange(doc.Caret.Par).Start.Par : doc.Caret.Par;
  const TTable& table = doc.GetTable(par);
  const TTable::TCell& own = table.CellAt(par);
  int32_t left = 0, right = 0;
  doc.GetCellExtent(par, left, right);
  TCompoundFragment fragments;
  if (call.Id == 15951) fragments = doc.GetCellRange(par);
  if (call.Id == 15953) fragments = doc.GetRowRange(par);
  if (call.Id == 15954) fragments = doc.GetTableRange(par);
  if (call.Id == 15952) {
    for (const TTable::TCell& cell : table.Cells) {
      const TTableRow& row = *table.Rows[static_cast<size_t>(cell.Row)].Row;
      if (cell.Index >= row.CellCount()) continue;
      // Cell edges can differ from row to row, so a column is made of the cells whose middle lies
      // strictly between the edges of the caret's cell. If that goes from 100 to 200, a cell from
      // 120 to 220 has its middle at 170 and is taken; one from 0 to 200 has it at 100 and is not.
      // The caret's own cell is recognized by its address.
      const int32_t middle = (row.CellLeft(cell.Index) + row.CellRight(cell.Index)) / 2;
      if (&cell == &own || (middle > left && middle < right))
        fragments.Gather(MakeFragment(cell.First, 0, cell.Last, doc.GetParLength(cell.Last)));
    }
  }
  doc.Selection = fragments;
  doc.SelectionChanged();
  doc.Repaint();
  ApplyToolToSelection(doc);
}

// --- Cells

TDisabledReason NeedsCells(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  return reason == Enabled && call.Doc().IsAtRowEndOnly() ? drOnlyRowEnds : reason;
}

TDisabledReason CanMerge(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  if (call.Doc().GetSelectedCells().size() < 2) return drOneCell;
  return call.Doc().GetMergeableCells().CanMerge ? Enabled : drCannotMerge;
}

void SplitCells(const TCommandCall& call) {
  int columns = GeneralOptions.SplitCellCols, rows = GeneralOptions.SplitCellRows;
  if (!CommandHost.AskSplitCells(columns, rows)) return;
  // One column and one row would change nothing: the document is left alone, and 2 columns are
  // remembered so that the next proposal is a real split.
  const bool nothing = columns == 1 && rows == 1;
  GeneralOptions.SplitCellCols = static_cast<uint8_t>(nothing ? 2 : columns);
  GeneralOptions.SplitCellRows = static_cast<uint8_t>(rows);
  if (!nothing) call.Doc().Do.SplitCells(columns, rows);
}

// Only dcShiftUp leaves open what to delete; just then the host's question and a cell to delete
// are required.
TDisabledReason CanDeleteCells(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled || GetTableSelectionKind(call.Doc()) != dcShiftUp) return reason;
  return With<&TCommandHost::AskDeleteCells, NeedsCells>(call);
}

void DeleteCells(const TCommandCall& call) {
  // From GetTableSelectionKind, dcShiftUp means that the user must choose; after the question it
  // is one of the two answers.
  TDeleteCells kind = GetTableSelectionKind(call.Doc());
  if (kind == dcShiftUp) {
    bool left = true;
    if (!CommandHost.AskDeleteCells(left)) return;
    kind = left ? dcShiftLeft : dcShiftUp;
  }
  call.Doc().Do.DeleteCells(kind);
}

// The rows of the selected cells, with a change to each of these.
TRowFormats ChangeCells(TDoc& doc, const std::function<void(TTableCell&)>& change) {
  const TTable& table = doc.GetTable(doc.GetFirstSelectedPar());
  // Keyed by row, so that two selected cells of one row change the same copy: try_emplace copies
  // the row the first time and finds that copy the second. The map also yields the rows in
  // ascending order.
  std::map<int, TRowFormat> formats;
  for (const int index : doc.GetSelectedCells()) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    const auto row = formats.try_emplace(cell.Row, *table.Rows[static_cast<size_t>(cell.Row)].Row).first;
    change(row->second.Cells[static_cast<size_t>(cell.Index)]);
  }
  TRowFormats rows;
  // The live rows stay unchanged until a caller passes these pairs on, so a caller may also drop
  // them.
  for (auto& [row, format] : formats) rows.emplace_back(table.Rows[static_cast<size_t>(row)].Row, std::move(format));
  return rows;
}

constexpr int FirstAlignment = 16120;  // three rows of three: top to bottom, left to right

// A number holds both directions: 16125 is place 5, so 5 / 3 = 1 is the middle row and 5 % 3 = 2
// the right column. The vertical part belongs to the cell, the horizontal one to its paragraphs,
// hence two changes within one Run.
void AlignCells(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int place = call.Id - FirstAlignment;
  doc.Do.Run(daFormatRows, [&] {
    // The table is copied and the texts are gathered before any formatting, so neither depends on
    // what FormatTableRows does to the document's own table.
    const TTable table = doc.GetTable(doc.GetFirstSelectedPar());
    TCompoundFragment texts;
    for (const int index : doc.GetSelectedCells()) {
      const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
      texts.Gather(MakeFragment(cell.First, 0, cell.Last, doc.GetParLength(cell.Last)));
    }
    TRowFormats rows = ChangeCells(doc, [&](TTableCell& cell) { cell.VertAlign = static_cast<uint8_t>(place / 3); });
    doc.FormatTableRows(table.First, std::move(rows));
    doc.FormatParagraphs(texts, {{ppAlignment, place % 3}});
  });
}

// The vertical part must match in each selected cell, the horizontal one only at the caret.
// ChangeCells is used just to visit the cells: the lambda alters nothing and the copies are
// dropped.
TCheckState HasAlignment(const TCommandCall& call) {
  if (NeedsCells(call) != Enabled) return csOff;
  TDoc& doc = call.Doc();
  const int place = call.Id - FirstAlignment;
  if (doc.CaretParFormat[ppAlignment] != place % 3) return csOff;
  bool all = true;
  ChangeCells(doc, [&](TTableCell& cell) { all = all && cell.VertAlign == place / 3; });
  return all ? csOn : csOff;
}

void SetCellColor(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int par = doc.GetFirstSelectedPar();
  doc.Do.FormatRows(par, ChangeCells(doc, [&](TTableCell& cell) { cell.Shading = call.Param.Value; }));
}

// --- Rows and columns

TDisabledReason CanEqualizeRows(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // With a selection its rows are counted, without one those of the whole table, and the reason
  // given differs accordingly.
  if (doc.HasSelection()) return doc.GetSelectedRows().size() < 2 ? drOneRowSelected : Enabled;
  return doc.GetTable(doc.Caret.Par).Rows.size() < 2 ? drOneRow : Enabled;
}

TDisabledReason CanEqualizeColumns(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  const TTable& table = call.Doc().GetTable(call.Doc().GetFirstSelectedPar());
  const auto hasSeveral = [](const TTable::TRow& row) { return row.Row->CellCount() > 1; };
  return std::any_of(table.Rows.begin(), table.Rows.end(), hasSeveral) ? Enabled : drOneCellPerRow;
}

// The selected rows can head the table when they are its first ones, or follow those that do.
TDisabledReason CanHeadTable(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  const TTable& table = doc.GetTable(doc.GetFirstSelectedPar());
  const std::vector<int> rows = doc.GetSelectedRows();
  const auto isHeader = [&](int row) { return table.Rows[static_cast<size_t>(row)].Row->HeaderRow; };
  // A single header row in the selection is enough, wherever it lies, so that existing header rows
  // can be switched off again.
  if (std::any_of(rows.begin(), rows.end(), isHeader)) return Enabled;
  // Ascending rows without gaps: 2, 3, 4 give 4 - 2 + 1 = 3, which is their number, while 2 and 4
  // give 3 against 2. Row 0 is tested before the row above is looked up, so the index never
  // becomes -1.
  const bool together = !rows.empty() && rows.back() - rows.front() + 1 == static_cast<int>(rows.size());
  return together && (rows.front() == 0 || isHeader(rows.front() - 1)) ? Enabled : drNotFirstRows;
}

TCheckState HeadsTable(const TCommandCall& call) {
  if (CanHeadTable(call) != Enabled) return csOff;
  TDoc& doc = call.Doc();
  const TTable& table = doc.GetTable(doc.GetFirstSelectedPar());
  const std::vector<int> rows = doc.GetSelectedRows();
  const auto headers = std::count_if(rows.begin(), rows.end(),
                                     [&](int row) { return table.Rows[static_cast<size_t>(row)].Row->HeaderRow; });
  return headers == 0 ? csOff : headers == static_cast<int>(rows.size()) ? csOn : csMixed;
}

void ToggleHeaderRows(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // A mixed selection counts as off: the first use makes all its rows header rows, the next one
  // clears them.
  const bool on = HeadsTable(call) != csOn;
  const TTable& table = doc.GetTable(doc.GetFirstSelectedPar());
  TRowFormats rows;
  for (const int index : doc.GetSelectedRows()) {
    TTableRow* row = table.Rows[static_cast<size_t>(index)].Row;
    rows.emplace_back(row, *row);
    rows.back().second.HeaderRow = on;
  }
  doc.Do.FormatRows(table.First, std::move(rows));
}

void ToText(const TCommandCall& call) {
  constexpr uint8_t paragraphs = 2;  // as the settings name a paragraph mark
  // The setting holds 2 where the question uses a null character, so the value is translated here
  // and back again below; a tab is 9 in both.
  char16_t separator = GeneralOptions.TableToText_CellSep == paragraphs ? u'\0' : GeneralOptions.TableToText_CellSep;
  if (!CommandHost.AskTableToText(separator)) return;
  GeneralOptions.TableToText_CellSep = separator ? static_cast<uint8_t>(separator) : paragraphs;
  call.Doc().Do.TableToText(separator);
}

}  // namespace

TDeleteCells GetTableSelectionKind(TDocEditing& doc) {
  if (!doc.HasSelection() || !doc.IsCellBlockSelection(doc.Selection)) return dcShiftUp;
  const TTable& table = doc.GetTable(doc.Selection[0].Start.Par);
  const std::vector<int> rows = doc.GetSelectedRows();
  const size_t cells = doc.GetSelectedCells().size();
  size_t cellsOfRows = 0;
  // Added up row by row, since rows can differ in their number of cells. With 3 rows of 4 cells,
  // 12 selected cells are the table, 8 in two rows are dcRows, 6 spread over all three rows give
  // dcShiftLeft, and 3 in one row give dcShiftUp.
  for (const int row : rows) cellsOfRows += static_cast<size_t>(table.Rows[static_cast<size_t>(row)].Row->CellCount());
  const bool allRows = rows.size() == table.Rows.size();
  if (cells == cellsOfRows) return allRows ? dcTable : dcRows;
  return allRows ? dcShiftLeft : dcShiftUp;
}

void AddTableCommands() {
  using Host = TCommandHost;
  // The nine alignment numbers must stay consecutive, because their handlers calculate with the
  // distance from FirstAlignment. Select compares single numbers instead, so a number added to its
  // entry needs a case there too.
  static const TCommand commands[] = {
      {{15900}, CanInsertTable, InsertTable},
      {{15910}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertRows(true); }},
      {{15911}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertRows(false); }},
      {{15920}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertColumns(true); }},
      {{15921}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertColumns(false); }},
      {{15940, 15950, 16170},
       With<&Host::DropDown, NeedsTable>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{15951, 15952, 15953, 15954}, NeedsTable, Select},
      {{16110}, CanMerge, [](const TCommandCall& call) { call.Doc().Do.MergeCells(); }},
      {{16111}, With<&Host::AskSplitCells, NeedsCells>, SplitCells},
      {{16112}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.SplitTable(); }},
      {Numbers(FirstAlignment, FirstAlignment + 8), NeedsCells, AlignCells, HasAlignment},
      {{16150}, CanDeleteCells, DeleteCells},
      {{16155}, CanEqualizeRows, [](const TCommandCall& call) { call.Doc().Do.EqualizeRows(); }},
      {{16156}, CanEqualizeColumns, [](const TCommandCall& call) { call.Doc().Do.EqualizeColumns(); }},
      {{16160}, With<&Host::AskTableToText, NeedsTable>, ToText},
      {{16190}, CanHeadTable, ToggleHeaderRows, HeadsTable},
      {{215100}, NeedsCells, SetCellColor},
  };
  AddCommands(commands);
}
