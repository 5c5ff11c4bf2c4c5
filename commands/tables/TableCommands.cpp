// The table at the caret: selecting, inserting and deleting its rows, columns and cells, and their formats. New tables
// are made in NewTables.cpp.
#include "commands/tables/TableCommands.h"

#include <algorithm>
#include <map>
#include <set>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/tables/NewTables.h"
#include "commands/text/ToolCommands.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/tables/TableProps.h"
#include "editing/tables/TableSelection.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

void DropDown(const TCommandCall& call) { CommandHost.DropDown(call.Id); }

// --- Selecting

// All that the selection touches; else the caret's.
TCompoundFragment GetWholeColumns(TDoc& doc, int par) {
  std::vector<std::pair<int32_t, int32_t>> columns;
  if (doc.HasSelection() && IsSelectionInOneTable(doc)) columns = GetSelectedColumns(doc);
  // With no columns from a selection in a single table, the extent of the cell at par stands in.
  // The two names refer into the new element, so GetCellExtent fills the list directly.
  if (columns.empty()) {
    auto& [left, right] = columns.emplace_back();
    doc.GetCellExtent(par, left, right);
  }
  // A cell that spans two of the columns is found twice. The set keeps it once and puts the cells
  // in ascending order.
  std::set<int> cells;
  for (const auto& [left, right] : columns) {
    for (const int cell : GetColumnCells(doc, par, left, right)) cells.insert(cell);
  }
  return GetCellFragments(doc, par, {cells.begin(), cells.end()});
}

TCompoundFragment GetWholeRows(TDoc& doc, int par) {
  TCompoundFragment rows;
  const std::vector<int> selected =
      doc.HasSelection() && IsSelectionInOneTable(doc) ? GetSelectedRows(doc) : std::vector<int>();
  for (size_t i = 0; i < selected.size(); i++) {
    const TFragment row = doc.GetRowRange(doc.GetTable(par).Rows[static_cast<size_t>(selected[i])].First);
    // Neighbouring rows share one range: rows 1, 2 and 5 give one range over 1 and 2 and another
    // for 5. The first row always opens a range, so rows.Last() exists when the next line extends
    // it.
    if (i == 0 || selected[i] > selected[i - 1] + 1) rows.Gather(row);
    rows.Last().End = row.End;
  }
  // Nothing selected in a single table: the row at par alone.
  return selected.empty() ? doc.GetRowRange(par) : rows;
}

void Select(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The caret may stand outside the table although the selection touches it; then the first
  // selected paragraph tells which table is meant.
  const int caret = doc.IsInTable(doc.Caret.Par) ? doc.Caret.Par : GetFirstSelectedPar(doc);
  // The end of a row is a paragraph of its own that belongs to no cell. The one before it is in
  // the row's last cell.
  const int par = doc.IsRowEnd(caret) ? caret - 1 : caret;
  GetFittedTable(doc, par);
  // In a vertically merged cell the selection goes to the cell where the merge begins. The last
  // arm is for cmSelectTable, the end of the range of ids that leads here.
  doc.Selection = call.Id == cmSelectCell     ? doc.GetCellRange(doc.GetVMergeOriginPar(par))
                  : call.Id == cmSelectColumn ? GetWholeColumns(doc, par)
                  : call.Id == cmSelectRow    ? GetWholeRows(doc, par)
                                              : doc.GetTableRange(par);
  // The selection was assigned directly, so the anchor has to follow and the document has to be
  // told.
  doc.Anchor = doc.Selection[0].Start;
  doc.SelectionChanged();
  doc.Repaint();
  ApplyToolToSelection(doc);
}

// --- Cells

TDisabledReason NeedsCells(const TCommandCall& call) {
  // Row ends are in the table but not in a cell, so a selection of nothing else passes NeedsTable
  // and has to be refused here.
  const TDisabledReason reason = NeedsTable(call);
  return reason == Enabled && IsAtRowEndOnly(call.Doc()) ? drOnlyRowEnds : reason;
}

TDisabledReason CanMerge(const TCommandCall& call) {
  const TDisabledReason reason = NeedsDocument(call);
  if (reason != Enabled) return reason;
  // Indexed by the Verdict of CanMergeCells, so the order of the entries must follow its values.
  constexpr TDisabledReason reasons[] = {Enabled, "la présente sélection ne comprend pas de cellules multiples",
                                         drOnlyRowEnds, drCannotMerge};  // by verdict
  return reasons[CanMergeCells(call.Doc()).Verdict];
}

// Asks which way the other cells go, beginning with the last answer.
bool AskShift(const std::function<bool(bool&)>& ask, TGeneralFlag flag, bool& answer) {
  // The flag is both the proposal and the memory: it is read before asking and written only if the
  // user confirms, so cancelling keeps the last answer.
  answer = GeneralOptions.Flags & flag;
  if (!ask(answer)) return false;
  GeneralOptions.Flags = answer ? GeneralOptions.Flags | flag : GeneralOptions.Flags & ~uint32_t{flag};
  return true;
}

void InsertCells(const TCommandCall& call) {
  // AskShift fills in down before it asks, so the variable is set whenever the branch is taken.
  if (bool down; AskShift(CommandHost.AskInsertCells, gfShiftCellsDown, down)) call.Doc().Do.InsertCells(down);
}

void SplitCells(const TCommandCall& call) {
  int columns = LastChoices.SplitCellCols, rows = LastChoices.SplitCellRows;
  if (!CommandHost.AskSplitCells(columns, rows, call.Doc().GetMostSplitColumns())) return;
  // One column by one row would split nothing, so the document stays untouched, and 2 columns are
  // stored to make the next proposal a real split.
  const bool nothing = columns == 1 && rows == 1;
  LastChoices.SplitCellCols = static_cast<uint8_t>(nothing ? 2 : columns);
  LastChoices.SplitCellRows = static_cast<uint8_t>(rows);
  if (!nothing) call.Doc().Do.SplitCells(columns, rows);
}

TDisabledReason CanDeleteCells(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  // Only dcShiftUp makes DeleteCells ask a question. Whole rows, whole columns or the table can
  // thus be deleted without the host's dialog, and without the test for cells.
  if (reason != Enabled || GetTableSelectionKind(call.Doc()) != dcShiftUp) return reason;
  return With<&TCommandHost::AskDeleteCells, NeedsCells>(call);
}

void DeleteCells(const TCommandCall& call) {
  TDeleteCells kind = GetTableSelectionKind(call.Doc());
  // Here dcShiftUp means that the direction is still open; the answer settles it. The other kinds
  // go through as they are.
  if (kind == dcShiftUp) {
    bool left;
    if (!AskShift(CommandHost.AskDeleteCells, gfShiftCellsLeft, left)) return;
    kind = left ? dcShiftLeft : dcShiftUp;
  }
  call.Doc().Do.DeleteCells(kind);
}

// The rows of the selected cells, with a change to each of these.
TRowFormats ChangeCells(TDoc& doc, const std::function<void(TTableCell&)>& change) {
  // Works on copies of the row formats, so the table itself doesn't change; the caller has to hand
  // the result to FormatRows or FormatTableRows.
  const TTable& table = GetFittedTable(doc, GetFirstSelectedPar(doc));
  std::map<int, TRowFormat> formats;
  for (const int index : GetSelectedCells(doc)) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    // The first cell of a row brings in a copy of the row's format; for later cells try_emplace
    // returns that same copy, so their changes add up.
    const auto row = formats.try_emplace(cell.Row, *table.Rows[static_cast<size_t>(cell.Row)].Row).first;
    change(row->second.Cells[static_cast<size_t>(cell.Index)]);
  }
  TRowFormats rows;
  for (auto& [row, format] : formats) rows.emplace_back(table.Rows[static_cast<size_t>(row)].Row, std::move(format));
  return rows;
}

void AlignCells(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The ids run through a grid of three columns: place 5 gives VertAlign 5 / 3 = 1 and ppAlignment
  // 5 % 3 = 2. HasAlignment reads them the same way, so the order of the ids matters to both.
  const int place = call.Id - cmFirstCellAlignment;
  doc.Do.Run(daFormatRows, [&] {
    const int par = GetFirstSelectedPar(doc);
    // The text ranges are taken before the rows are reformatted; the horizontal alignment belongs
    // to the paragraphs, the vertical one to the cells.
    const TCompoundFragment texts = GetCellFragments(doc, par, GetSelectedCells(doc));
    TRowFormats rows = ChangeCells(doc, [&](TTableCell& cell) { cell.VertAlign = static_cast<uint8_t>(place / 3); });
    doc.FormatTableRows(par, std::move(rows));
    doc.FormatParagraphs(texts, {{ppAlignment, place % 3}});
  });
}

TCheckState HasAlignment(const TCommandCall& call) {
  if (NeedsCells(call) != Enabled) return csOff;
  TDoc& doc = call.Doc();
  const int place = call.Id - cmFirstCellAlignment;
  // The horizontal alignment is judged at the caret alone, the vertical one in each selected cell.
  if (doc.GetCaretParFormat()[ppAlignment] != place % 3) return csOff;
  bool all = true;
  // ChangeCells serves only to visit the cells: the callback changes nothing, and the returned
  // formats are dropped.
  ChangeCells(doc, [&](TTableCell& cell) { all = all && cell.VertAlign == place / 3; });
  return all ? csOn : csOff;
}

void SetCellColor(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int par = GetFirstSelectedPar(doc);
  doc.Do.FormatRows(par, ChangeCells(doc, [&](TTableCell& cell) { cell.Shading = call.Param.Value; }));
}

// --- Rows and columns

TDisabledReason CanEqualizeRows(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  // Without a selection the command means the whole table, which needs at least two rows.
  if (!doc.HasSelection())
    return doc.GetTable(doc.Caret.Par).Rows.size() < 2 ? "le tableau ne contient qu'une seule ligne" : Enabled;
  const std::vector<int> rows = GetSelectedRows(doc);
  if (rows.size() < 2) return "il n'y a qu'une seule ligne de sélectionnée";
  // The numbers ascend, so rows without a gap span exactly their count: 2, 3, 4 give 4 - 2 + 1 =
  // 3, while 2 and 4 span 3 but are only two.
  return rows.back() - rows.front() + 1 == static_cast<int>(rows.size()) ? Enabled : drRowsApart;
}

// Cells that are merged downwards must go on lying above each other.
TDisabledReason CanEqualizeColumns(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  if (doc.HasSelection()) return GetEqualizableBlock(doc).empty() ? drNoColumnBlock : Enabled;
  const TTable& table = GetFittedTable(doc, doc.Caret.Par);
  const TList<TTableRow*> rows = doc.GetTableRows(doc.Caret.Par);
  // One row with several cells is enough to give the command something to do.
  if (std::none_of(rows.begin(), rows.end(), [](const TTableRow* row) { return row->CellCount() > 1; }))
    return "il n'y a qu'une seule cellule par ligne dans ce tableau";
  // Without cells merged downwards, each row can be changed without regard to the others, so the
  // comparison below isn't needed.
  if (std::none_of(table.Cells.begin(), table.Cells.end(), [](const TTable::TCell& cell) { return cell.Continuation; }))
    return Enabled;
  for (const TTableRow* row : rows) {
    // Equal counts are checked first, so that the loop below can use the same index in both rows.
    if (row->CellCount() != rows[0]->CellCount()) return drOtherCellCounts;
    // A row of n cells has n + 1 edges; the <= includes the right one of the last cell.
    for (int c = 0; c <= row->CellCount(); c++) {
      if (!SameWidth(row->CellLeft(c), rows[0]->CellLeft(c)))
        return "ce tableau contient des cellules fusionnées verticalement, et les bordures des cellules ne sont pas "
               "identiques sur toutes les lignes";
    }
  }
  return Enabled;
}

TDisabledReason CanHeadTable(const TCommandCall& call) {
  const TDisabledReason reason = NeedsTable(call);
  if (reason != Enabled) return reason;
  TDoc& doc = call.Doc();
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const std::vector<int> rows = GetRowsToHead(doc);
  const auto isHeader = [&](int row) { return table.Rows[static_cast<size_t>(row)].Row->HeaderRow; };
  // One header row among them is enough, even if the rows couldn't become headers now: the command
  // must remain available to switch it off.
  return std::any_of(rows.begin(), rows.end(), isHeader) || CanBecomeHeaderRows(doc) ? Enabled : drNotFirstRows;
}

TCheckState HeadsTable(const TCommandCall& call) {
  if (CanHeadTable(call) != Enabled) return csOff;
  TDoc& doc = call.Doc();
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const std::vector<int> rows = GetRowsToHead(doc);
  const auto headers = std::count_if(rows.begin(), rows.end(),
                                     [&](int row) { return table.Rows[static_cast<size_t>(row)].Row->HeaderRow; });
  // Some but not all gives csMixed, which ToggleHeaderRows treats like off.
  return headers == 0 ? csOff : headers == static_cast<int>(rows.size()) ? csOn : csMixed;
}

void ToggleHeaderRows(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Off and mixed become on if the rows may be headers. If they may not, the result is off, so a
  // stray header row can still be cleared.
  const bool on = HeadsTable(call) != csOn && CanBecomeHeaderRows(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  TRowFormats rows;
  for (const int index : GetRowsToHead(doc)) {
    TTableRow* row = table.Rows[static_cast<size_t>(index)].Row;
    // The pair holds the row and a copy of its format; HeaderRow changes only in the copy, and
    // FormatRows below applies it.
    rows.emplace_back(row, *row);
    rows.back().second.HeaderRow = on;
  }
  doc.Do.FormatRows(table.First, std::move(rows));
}

void ToText(const TCommandCall& call) {
  constexpr uint8_t paragraphs = 2;  // as the settings name a paragraph mark
  // The setting is a single byte: 2 stands for a paragraph mark, any other value is the separator
  // character itself.
  char16_t separator =
      LastChoices.TableToText_CellSep == paragraphs ? ParagraphSeparator : LastChoices.TableToText_CellSep;
  if (!CommandHost.AskTableToText(separator)) return;
  // A character above 255 doesn't fit in the setting. It is used this time, and the previous
  // choice remains stored.
  if (separator <= UINT8_MAX)
    LastChoices.TableToText_CellSep = separator ? static_cast<uint8_t>(separator) : paragraphs;
  call.Doc().Do.TableToText(separator);
}

void EditProperties(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.LocateParEnd(doc.GetTable(GetFirstSelectedPar(doc)).Last);
  TTableProps props = GetTableProps(doc);
  // True only for a block of cells short of the whole table, so that the dialog can tell the two
  // cases apart.
  const bool cellsSelected = IsCellBlockSelection(doc, doc.Selection) && GetTableSelType(doc) != tsTable;
  // The host edits a copy of the properties; the table changes only when it confirms.
  if (CommandHost.EditTableProps(props, cellsSelected)) SetTableProps(doc, props);
}

}  // namespace

TDeleteCells GetTableSelectionKind(TDocEditing& doc) {
  // The array is indexed by TTableSelType and must keep its order.
  constexpr TDeleteCells kinds[] = {dcShiftUp, dcShiftLeft, dcRows, dcTable};  // by TTableSelType
  const TTableSelType type = GetTableSelType(doc);
  // Cells that make up whole columns give dcShiftLeft at once, so DeleteCells doesn't ask; the
  // remaining cells can only close up sideways.
  return type == tsCells && !GetCellsOfWholeColumns(doc).empty() ? dcShiftLeft : kinds[type];
}

void AddTableCommands() {
  using Host = TCommandHost;
  // Where a command depends on a function of the host, With names that function next to the
  // ordinary test. CanInsertTable and CanDeleteCells do this themselves, as they have more to
  // check. The two entries with Numbers rely on their ids being consecutive.
  static const TCommand commands[] = {
      {{cmInsertTable}, CanInsertTable, InsertTable},
      {{cmInsertRowsAbove}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertRows(true); }},
      {{cmInsertRowsBelow}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertRows(false); }},
      {{cmInsertColumnsLeft}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertColumns(true); }},
      {{cmInsertColumnsRight}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.InsertColumns(false); }},
      {{cmInsertCells}, With<&Host::AskInsertCells, NeedsTable>, InsertCells},
      {{cmInsertInTable, cmSelectInTable, cmCellAlignment}, With<&Host::DropDown, NeedsTable>, DropDown},
      {{cmCellColor}, With<&Host::DropDown, NeedsCells>, DropDown},
      {Numbers(cmSelectCell, cmSelectTable), NeedsTable, Select},
      {{cmTableProps}, With<&Host::EditTableProps, NeedsTable>, EditProperties},
      {{cmMergeCells}, CanMerge, [](const TCommandCall& call) { call.Doc().Do.MergeCells(); }},
      {{cmSplitCells}, With<&Host::AskSplitCells, NeedsCells>, SplitCells},
      {{cmSplitTable}, NeedsTable, [](const TCommandCall& call) { call.Doc().Do.SplitTable(); }},
      {Numbers(cmFirstCellAlignment, cmLastCellAlignment), NeedsCells, AlignCells, HasAlignment},
      {{cmDeleteCells}, CanDeleteCells, DeleteCells},
      {{cmEqualizeRows}, CanEqualizeRows, [](const TCommandCall& call) { call.Doc().Do.EqualizeRows(); }},
      {{cmEqualizeColumns}, CanEqualizeColumns, [](const TCommandCall& call) { call.Doc().Do.EqualizeColumns(); }},
      {{cmTableToText}, With<&Host::AskTableToText, NeedsTable>, ToText},
      {{cmHeaderRows}, CanHeadTable, ToggleHeaderRows, HeadsTable},
      {{cmSetCellColor}, NeedsCells, SetCellColor},
  };
  AddCommands(commands);
}
