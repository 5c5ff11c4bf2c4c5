#include "formats/paste/Copy.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/pages/Notes.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/Deletion.h"
#include "editing/text/JoinedSections.h"
#include "editing/undo/UndoKinds.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Paster.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"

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

// A range for each run of selected cells in a row: written, those of a row are one, and together they are a table.
// Columns take a title along that stands among them, so that what is below it keeps its row.
TCompoundFragment GetCellRuns(TDocFiles& doc, TCopiedCells kind, bool withTitles = true) {
  if (kind == ccRows || kind == ccTable) return GetRowRuns(doc);
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  TCompoundFragment runs;
  int before = -2, row = -1;
  for (const int index : GetSelectedCells(doc)) {
    const int next = table.Cells[static_cast<size_t>(index)].Row;
    while (withTitles && row >= 0 && ++row < next) {
      const TTable::TCell& title = table.Cells[static_cast<size_t>(table.Rows[static_cast<size_t>(row)].FirstCell)];
      runs.Gather({{title.First, 0}, doc.GetParEndPos(title.Last)});
    }
    row = next;
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    if (index != std::exchange(before, index) + 1) runs.Gather({{cell.First, 0}, doc.GetParEndPos(cell.Last)});
    runs.Last().End = doc.GetParEndPos(cell.Last);
  }
  return runs;
}

// The lines of a column block that have nothing in its column count too, each as an empty range.
TCompoundFragment GetBlockLines(TDocFiles& doc) {
  TCompoundFragment lines = doc.Selection[0];
  for (int i = 1; i < doc.Selection.Count(); i++) {
    TDocPos above = doc.Selection[i - 1].End, below = doc.Selection[i].End;
    doc.LocatePos(above);
    doc.LocatePos(below);
    int between = below.Line - above.Line - 1;
    for (int par = above.Par; par < below.Par; par++) between += doc.Pars[par]->GetLineCount();
    while (between-- > 0) lines.Add({above, above});
    lines.Add(doc.Selection[i]);
  }
  return lines;
}

// All cells of columns between the titles above and below, which are rows of fewer cells: they come as columns, too,
// and leave theirs to the titles.
bool AreColumnsBetweenTitles(TDocFiles& doc) {
  const std::vector<int> rows = GetSelectedRows(doc), selected = GetSelectedCells(doc);
  const auto columns = GetSelectedColumns(doc);
  if (columns.size() != 1 || rows.size() == 1) return false;
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  const int whole = std::ranges::max(rows | std::views::transform([&](int row) { return CountCells(table, row); }));
  std::vector<int> between;
  for (const int c : GetColumnCells(doc, GetFirstSelectedPar(doc), columns[0].first, columns[0].second)) {
    const int row = table.Cells[static_cast<size_t>(c)].Row;
    if (row >= rows.front() && row <= rows.back())
      between.push_back(c);
    else if (CountCells(table, row) >= whole)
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

// The selection holds the mark behind the range, but that stays with its section.
bool LeavesSectionEnd(const TDocFiles& doc, const TDocPos& end) {
  return end.Offset > 0 && end < doc.Selection.Last().End && doc.Pars[end.Par]->GetSectionBreak();
}

// Whether a paragraph has text on both sides of a position. Nobody sees the blanks at its ends.
bool PartsText(TDocFiles& doc, const TDocPos& pos) {
  if (pos.Offset == 0 || doc.IsInTable(pos.Par)) return false;
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  const auto isText = [](char16_t c) { return !CodeOrBlankChars.Contains(c); };
  const auto place = text.begin() + pos.Offset;
  return std::any_of(text.begin(), place, isText) && std::any_of(place, text.end(), isText);
}

TPasteData Copy(TDocFiles& doc, const TCompoundFragment& ranges) {
  const TCopiedCells cells = GetCopiedCells(doc);
  doc.TableSelection = cells;
  const bool wholePars = doc.StateFlags[sfWholeParSelection] || LeavesSectionEnd(doc, ranges.Last().End);
  const TFragment all = ranges.GetBounds();
  return {
      .Data = doc.WriteRanges(ranges, soWithoutAnchored | (wholePars ? soWholePars : soNone)),
      .Cells = cells,
      .ColumnBlock = doc.HasSelection() && doc.Selection.ColumnBlock,
      .FirstIsPart = PartsText(doc, all.Start),
      .LastIsPart = PartsText(doc, all.End),
      .PartialWords = !doc.HasSingleSelection() || IsSingleObjectSelected(doc) || !AreWholeWords(doc, doc.Selection),
      .Own = true};
}

// What is selected stays in the text: a copy of it needs other names for its bookmarks.
std::optional<TPastedContent> ReadFor(TDocFiles& doc, const TDocPos& place, const TPasteData& data) {
  const TValueScope selection(doc.Selection, TCompoundFragment());
  const TValueScope caret(doc.Caret, place);
  return ReadContent(doc, data);
}

// What was read for one place comes to another. It is read once more when that is of another kind, or when the text has
// moved: the names of the bookmarks that went are free again.
void PasteRead(TDocFiles& doc, TPastedContent& content, const TPasteData& data) {
  std::optional<TPastedContent> again;
  if (data.IsMoved || !content.IsFor(doc)) {
    again = ReadContent(doc, data);
    if (!again) throw EAbort();
  }
  TPaster(doc, again ? *again : content).Run();
}

}  // namespace

TCompoundFragment GetCopiedRanges(TDocFiles& doc) {
  if (const TCopiedCells cells = GetCopiedCells(doc); cells != ccNone) return GetCellRuns(doc, cells);
  if (doc.Selection.ColumnBlock) return GetBlockLines(doc);
  TCompoundFragment ranges = doc.Selection;
  doc.ExtendOverFollowingCollapsed(ranges);
  ranges[0] = LeaveNoteMark(doc, ranges[0]);
  for (TFragment& range : ranges) range = WithoutSectionEnd(doc, range, TRangeUse::Copied);
  return ranges;
}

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

TPasteData CopySelection(TDocFiles& doc) { return Copy(doc, GetCopiedRanges(doc)); }

// The cells of a row are separated by tabs, as spreadsheets want them.
std::u16string CopySelectionAsText(TDocFiles& doc, bool withNumbers) {
  const TCompoundFragment ranges = GetCopiedRanges(doc);
  const bool cells = GetCopiedCells(doc) != ccNone;
  const TFragment all = ranges.GetBounds();
  std::u16string text;
  std::vector<std::u16string> parts = GatherTexts(doc, ranges, withNumbers && all.Start.Par < all.End.Par);
  for (std::u16string& part : parts) {
    if (cells) part.back() = u'\n';
    text += part;
    if (!part.ends_with(u'\n') && &part != &parts.back()) text += u'\n';
  }
  std::u16string lines;
  for (const char16_t c : text) {
    if (c == u'\n')
      lines += u"\r\n";
    else
      lines += c;
  }
  return lines;
}

void DeleteMovedSelection(TDocFiles& doc) {
  if (GoesWithItsCells(doc)) return doc.DeleteCells(GetCopiedCells(doc) == ccColumns ? dcShiftLeft : dcRows);
  doc.Selection = GetOwnCellsOfColumns(doc);
  SelectLastMark(doc);
  doc.ExtendOverFollowingCollapsed(doc.Selection);
  doc.Selection[0] = LeaveNoteMark(doc, doc.Selection[0]);
  const TFragment last = doc.Selection.Last();
  if (last.End >= doc.GetMainTextRange().End && last.Start.Offset == 0 && doc.GetStory(last.Start.Par) == stMainText)
    LeaveLastSections(doc, last.Start.Par);
  doc.DeleteText(doc.Selection,
                 dfTrailingPars | dfClearCells | (EditOptions.Flags & eoSmartSpacing ? dfSpacesByWord : dfNone));
}

// The place is held by a bookmark while the text goes, which may lie before it, behind it, or on both sides.
void CopySelectionTo(TDocFiles& doc, const TDocPos& place, bool move) {
  const TCompoundFragment shown = doc.Selection;
  if (move && shown.ContainsPosClosed(place)) return;
  if (move) SelectLastMark(doc);
  const TCompoundFragment source = doc.Selection;
  const bool leavesTable = move && !doc.IsInTable(place.Par);
  if (leavesTable) doc.Selection = GetOwnCellsOfColumns(doc);  // a heading across them stays
  const TCopiedCells cells = GetCopiedCells(doc);
  TPasteData data = leavesTable && cells != ccNone ? Copy(doc, GetCellRuns(doc, cells, false)) : CopySelection(doc);
  data.Select = true;
  doc.Selection = shown;
  std::optional<TPastedContent> content = ReadFor(doc, place, data);
  if (!content) return;  // nothing goes that could not come back
  doc.Do.Run(
      daCopyFragmentsTo,
      [&] {
        TDocPos target = place;
        if (move) {
          TField* mark = doc.NewField(fkBookmark, 0, u"\x01");
          mark->Flags = ffHidden;
          doc.InsertFieldMarks(*mark, {place, doc.GetParEndPos(place.Par)});
          doc.Selection = source;
          // Rows that only show merged cells now are still those to which columns come back.
          std::optional<TFlagScope> restructuring;
          if (cells == ccColumns && doc.IsInTable(place.Par) &&
              doc.GetTableRange(place.Par) == doc.GetTableRange(source[0].Start.Par))
            restructuring.emplace(doc, std::initializer_list{sfTableRestructuring});
          DeleteMovedSelection(doc);
          restructuring.reset();
          target = doc.FieldObjects.Contains(mark) ? doc.GetFieldRange(*mark).Start : doc.Caret;
          if (doc.FieldObjects.Contains(mark)) doc.DeleteField(*mark);
        }
        doc.Selection.Reset();
        doc.Caret = target;
        data.IsMoved = move;
        PasteRead(doc, *content, data);
      },
      move ? std::optional(ukMove) : std::nullopt);
}

void DuplicateSelection(TDocFiles& doc) {
  TPasteData data = CopySelection(doc);
  data.Select = true;
  TCompoundFragment whole = doc.Selection;
  doc.ExtendOverFollowingCollapsed(whole);
  const TDocPos end = whole[0].End;
  std::optional<TPastedContent> content = ReadFor(doc, end, data);
  if (!content) return;
  const auto duplicate = [&] {
    // Behind the last paragraph, and before a table, there is no place yet: one is made, and taken away again.
    const bool behindMark = end.Offset == doc.GetParLength(end.Par);
    const bool needsPlace = behindMark && !doc.IsInTable(end.Par) &&
                            (end.Par == GetCaretStoryRange(doc).End.Par || doc.IsInTable(end.Par + 1));
    doc.Selection.Reset();
    if (needsPlace) doc.InsertText(u"\r", {end.Par, end.Offset - 1});
    doc.Caret = behindMark ? TDocPos{doc.GetVMergeOriginPar(end.Par + 1), 0} : end;
    PasteRead(doc, *content, data);
    if (!needsPlace || doc.Caret.Offset > 0) return;
    const bool isCopy = doc.Caret.Par == end.Par + 1;  // of a mark alone
    const TDocPos last = doc.GetParEndPos(doc.Caret.Par - !isCopy);
    if (!isCopy) doc.DeleteText(doc.GetParRange(doc.Caret.Par), dfTrailingPars);
    doc.GetPostActions().Selection = TFragment{{end.Par + 1, 0}, last};
    doc.GetPostActions().Caret = doc.Caret = {last.Par, last.Offset - 1};
  };
  doc.Do.Run(daCopyFragmentsTo, duplicate, ukDuplicate);
}
