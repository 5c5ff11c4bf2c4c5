// Making tables, and adding to and taking from their grid.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/core/Host.h"

namespace {

// The paragraph that holds a row's end mark belongs to the table as much as the cells do, so it
// needs ppInTable too.
TParFormat RowEndFormat() {
  TParFormat format = DefaultParFormat();
  format.Set(ppInTable, 1);
  return format;
}

// Works on its own copy of the format. Without clearing these three properties, a page break
// before the paragraph at the caret would be repeated in every cell made from it.
TParFormat CellFormat(TParFormat format) {
  for (const TParProp prop : {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore}) format.Set(prop, 0);
  format.Set(ppInTable, 1);
  return format;
}

}  // namespace

// Adds one paragraph that ends in one of two marks. With rowEnd it is the row's end mark, which
// carries the handle that ties the paragraph to its TTableRow; with null it is a cell mark.
// Callers add a row's cells first and its end mark last.
TPar* TDocEditing::AddCellPar(TParList& pars, const TParFormat& format, const TCharFormat& charFormat,
                              TTableRow* rowEnd) {
  TPar* par = pars.Add(std::make_unique<TPar>(*this));
  par->Content.AddFormat(charFormat, DefaultCharFormat());
  rowEnd ? par->Content.AddTag(tkRowEnd, rowEnd->Handle()) : par->Content.AddTag(tkCellEnd);
  par->Format = format;
  return par;
}

// Builds the whole table in a list of its own and puts it in with one ReplacePars. A table of 2
// rows and 3 columns is 8 paragraphs: three cells and an end mark for each row.
void TDocEditing::InsertTable(int rows, int columns) {
  TDocPos pos = HasSelection() ? Selection.Last().End : Caret;
  // Behind the last row this leads to the paragraph below the table. Behind any other row it is
  // still a cell, and the next line ends the call.
  if (IsRowEnd(pos.Par)) pos = {pos.Par + 1, 0};
  if (IsInTable(pos.Par)) return;  // tables don't hold tables
  const TStory story = GetStory(pos.Par);
  // The character format is taken before splitAt changes the text, so that the cells get the one
  // at the original place.
  UpdateInsertFormat(pos);
  const TCharFormat charFormat = InsertFormat;
  const auto splitAt = [&](const TDocPos& place) {
    TTextBlock block;
    block.EndPar();
    InsertBlock(std::move(block), place);
  };
  // A table begins a paragraph of its own, apart from a table above, and an ordinary paragraph follows it.
  if (pos.Offset > 0 || (pos.Par > 0 && IsInTable(pos.Par - 1) && !IsInTable(pos.Par))) {
    // The length counts the paragraph's mark, so a place at or past the end moves back to just
    // before it: with length 4, offset 4 becomes 3. The table then goes in front of the second
    // half, which may be empty.
    const bool atEnd = pos.Offset >= GetParLength(pos.Par);
    splitAt(atEnd ? TDocPos{pos.Par, GetParLength(pos.Par) - 1} : pos);
    pos = {pos.Par + 1, 0};
  }
  if (pos.Par > GetStoryEnd(story)) pos = {GetStoryEnd(story), 0};

  const TTableTemplate pattern = GetTableTemplate();
  // Maps a row or column of the new table to one of the pattern: first to first, last to last, and
  // the next-to-last repeats as needed. With 4 pattern rows and 6 new ones, the rows take 0, 1, 2,
  // 2, 2, 3.
  const auto pick = [](size_t count, int index, int of) -> size_t {
    const int n = static_cast<int>(count);
    return static_cast<size_t>(index == 0 ? 0 : index == of - 1 ? n - 1 : std::max(0, std::min(index, n - 2)));
  };
  const TParFormat cellFormat = CellFormat(Pars[pos.Par]->Format);
  TParList pars;
  for (int r = 0; r < rows; r++) {
    TRowFormat format;
    format.PreferredWidth = 5000;
    format.CellPadding = {108, 0, 108, 0};
    format.Cells.resize(static_cast<size_t>(columns));
    const size_t patternRow = pattern.Rows.empty() ? 0 : pick(pattern.Rows.size(), r, rows);
    if (!pattern.Rows.empty()) {
      // Alignment, left edge and preferred width come from the first pattern row for every row, so
      // that the rows line up. The rest comes from the row's own counterpart.
      const TRowFormat& first = pattern.Rows[0].Format;
      const TRowFormat& own = pattern.Rows[patternRow].Format;
      format.Alignment = first.Alignment;
      format.LeftEdge = first.LeftEdge;
      format.PreferredWidth = first.PreferredWidth;
      format.Height = own.Height;
      format.CellPadding = own.CellPadding;
      format.KeepTogether = own.KeepTogether;
      format.HeaderRow = own.HeaderRow;
    }
    for (int c = 0; c < columns; c++) {
      TTableCell& cell = format.Cells[static_cast<size_t>(c)];
      // These borders stay only where the pattern has no rows, or its row has no cells.
      for (TBorder& border : cell.Borders) border = {10, 1, AutoColor, 0};
      TParFormat parFormat = cellFormat;
      if (!pattern.Rows.empty() && !pattern.Rows[patternRow].Format.Cells.empty()) {
        const size_t patternCell = pick(pattern.Rows[patternRow].Format.Cells.size(), c, columns);
        const TTableCell& own = pattern.Rows[patternRow].Format.Cells[patternCell];
        cell.Padding = own.Padding;
        cell.VertAlign = own.VertAlign;
        cell.Borders = own.Borders;
        cell.Shading = own.Shading;
      }
      AddCellPar(pars, parFormat, charFormat);
    }
    AddCellPar(pars, RowEndFormat(), DefaultCharFormat(), TableRows.Add(std::make_unique<TTableRow>(format)));
  }
  // A count of 0 takes nothing away: the paragraph at pos.Par moves down and follows the table.
  ReplacePars(pos.Par, 0, std::move(pars));
  Caret = {pos.Par, 0};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

// An empty row like another one, in front of a paragraph.
void TDocEditing::InsertRowLike(int sourcePar, int before, bool merges) {
  const TTable& table = GetTable(sourcePar);
  const TTable::TRow source = table.Rows[static_cast<size_t>(table.CellAt(sourcePar).Row)];
  TRowFormat format = *source.Row;
  // A row outside the merged cells must not carry their flags, or it would count as a part of
  // them. Inside the table they stay, and the new row continues the merge.
  if (!merges) {
    for (TTableCell& cell : format.Cells) cell.VMerged = cell.VMergeFirst = false;
  }
  TParList pars;
  for (int c = 0; c < format.CellCount(); c++) {
    // Only the formats at the start of the cell's first paragraph are taken over, not its text.
    const int first = table.Cells[static_cast<size_t>(source.FirstCell + c)].First;
    AddCellPar(pars, Pars[first]->Format, Pars[first]->GetPlainFormat(0));
  }
  AddCellPar(pars, RowEndFormat(), DefaultCharFormat(), TableRows.Add(std::make_unique<TTableRow>(format)));
  ReplacePars(before, 0, std::move(pars));
  Caret = {before, 0};
}

// Adds as many rows as are selected, each run of neighbours getting its new rows on its own upper
// or lower side. The cells are normalized once, after all rows are in.
void TDocEditing::InsertRows(bool above) {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  {
    const TFlagScope running(*this, {sfTableRestructuring});
    const std::vector<int> rows = GetSelectedRows();
    // For rows 1, 2 and 5 the runs are 5, then 1 and 2. Going from the last keeps the row numbers
    // of the earlier runs valid.
    for (size_t end = rows.size(); end > 0;) {  // runs of rows that follow each other, from the last
      size_t first = end - 1;
      while (first > 0 && rows[first - 1] == rows[first] - 1) first--;
      for (size_t i = first; i < end; i++) {
        const TTable& table = GetTable(par);
        // The table is fetched anew each time because the last insertion changed it. Above,
        // rows[first] is by then the row just added, which is as good a model; below, the source
        // keeps its number.
        const TTable::TRow& source = table.Rows[static_cast<size_t>(above ? rows[first] : rows[end - 1])];
        const int before = above ? source.First : source.Last + 1;
        const bool inside = above ? source.First > table.First : source.Last < table.Last;
        InsertRowLike(source.First, before, inside);
      }
      end = first;
    }
  }
  // InsertRowLike left the caret in the row added last, which belongs to the topmost run. It is
  // put back there after normalizing.
  const TDocPos caret = Caret;
  NormalizeTable(caret.Par);
  Caret = caret;
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

// Finds one vertical edge x and adds cells in each row that has a cell border there; rows without
// one stay as they are. All that is needed from the table is gathered before the first paragraph
// changes, and false is returned with nothing changed.
bool TDocEditing::InsertColumns(bool left) {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  LocateParEnd(GetTable(par).Last);
  const std::vector<int> selected = GetSelectedCells();
  const TTable& table = GetTable(par);
  const bool atEnd = selected.empty();  // only the marks at the rows' ends
  int count = 1;
  int32_t x = 0;
  if (!atEnd) {
    const TTable::TCell& first = table.Cells[static_cast<size_t>(selected.front())];
    const TTable::TCell* last = &first;
    for (const int c : selected) {
      const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
      if (cell.Row == first.Row) last = &cell;
    }
    // As many columns as the selection covers in its first row: cells 1 to 3 give 3. Without a
    // block of cells it stays at 1.
    if (HasSelection() && IsCellBlockSelection(Selection)) count = last->Index - first.Index + 1;
    const TTableRow& row = *table.Rows[static_cast<size_t>(first.Row)].Row;
    x = left ? row.CellLeft(first.Index) : row.CellRight(last->Index);
  }

  // In each row: the cell in front of which the new ones go, and the one that they look like.
  struct TPlace {
    size_t Row;
    int Index, Like;
  };
  std::vector<TPlace> places;
  int32_t width = INT32_MAX;
  for (size_t r = 0; r < table.Rows.size(); r++) {
    const TTableRow& row = *table.Rows[r].Row;
    int index = atEnd ? row.CellCount() : -1;
    for (int c = 0; c <= row.CellCount() && index < 0; c++) {
      // Border 0 is the row's left edge and border c the right edge of cell c - 1, so index runs
      // from 0 to CellCount, the latter meaning behind the last cell.
      if (SameWidth(c == 0 ? row.LeftEdge : row.CellRight(c - 1), x)) index = c;
    }
    if (index < 0) continue;
    const int like = std::clamp(left && !atEnd ? index : index - 1, 0, row.CellCount() - 1);
    places.push_back({r, index, like});
    // The narrowest model cell sets the width for all rows, so that the new edges stand below each
    // other.
    width = std::min(width, row.CellRight(like) - row.CellLeft(like));
    if (row.CellCount() + count <= TRowFormat::MaxCells) continue;
    Host().ShowMessageBox(
        "Cette opération dépasserait le nombre maximal de colonnes autorisé dans une ligne de tableau.", 2, 4);
    return false;
  }
  TRowFormats formats;
  const int firstPar = table.First;
  std::vector<std::pair<int, TParList>> added;  // by paragraph, from the last row
  for (size_t i = places.size(); i-- > 0;) {
    const TPlace& place = places[i];
    const TTable::TRow& tableRow = table.Rows[place.Row];
    TRowFormat format = *tableRow.Row;
    const int likePar = table.Cells[static_cast<size_t>(tableRow.FirstCell + place.Like)].Last;
    TParList pars;
    for (int n = 0; n < count; n++) {
      AddCellPar(pars, Pars[likePar]->Format, Pars[likePar]->GetPlainFormat(GetParLength(likePar)));
    }
    // With Index equal to CellCount this entry is the row's end mark, so the cells go in front of
    // that mark.
    added.emplace_back(table.Cells[static_cast<size_t>(tableRow.FirstCell + place.Index)].First, std::move(pars));
    const TTableCell like = format.Cells[static_cast<size_t>(place.Like)];
    const int32_t start = format.CellLeft(place.Index);
    for (size_t c = static_cast<size_t>(place.Index); c < format.Cells.size(); c++)
      format.Cells[c].RightEdge += count * width;
    for (int n = count; n > 0; n--) {
      // Each insertion pushes the one before to the right, so the edges are given from the last.
      // With start 2000, width 1000 and count 2, the edge 4000 goes in first, then 3000 in front
      // of it.
      const auto at = format.Cells.insert(format.Cells.begin() + place.Index, like);
      at->RightEdge = start + n * width;
    }
    formats.emplace_back(tableRow.Row, std::move(format));
  }
  const TFlagScope running(*this, {sfTableRestructuring});
  // The list runs from the last row up, so an insertion does not move the places still to come.
  // The row formats follow once the cells they describe are there.
  for (auto& [before, pars] : added) ReplacePars(before, 0, std::move(pars));
  FormatTableRows(firstPar, std::move(formats));
  {
    // Takes the flag off again while the table is normalized, as InsertRows does by leaving its
    // scope first.
    const TFlagScope done(*this, {}, {sfTableRestructuring});
    NormalizeTable(firstPar);
  }
  Caret = {firstPar, 0};
  if (!places.empty()) {
    const TTable& now = GetTable(firstPar);
    Caret = {now.Cells[static_cast<size_t>(now.Rows[places[0].Row].FirstCell + places[0].Index)].First, 0};
  }
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
  return true;
}

// Collects the paragraphs to delete and the new row formats from a copy of the table, then carries
// them out. For dcShiftUp the remaining cells are filled from below afterwards.
void TDocEditing::DeleteCells(TDeleteCells mode) {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  if (!IsInTable(par)) return;
  const int firstPar = GetTable(par).First;
  const auto place = [&] {
    // The table may have been the last thing in the document, so the place is kept within the
    // paragraphs that are left.
    const int at = std::min(firstPar, Pars.Count() - 1);
    Caret = {at, 0};
    GetPostActions().Caret = Caret;
    GetPostActions().Selection.Reset();
  };
  if (mode == dcTable) {
    DeletePars(firstPar, GetTable(par).Last);
    return place();
  }
  std::vector<int> rows = GetSelectedRows(), cells = GetSelectedCells();
  int caretRow = rows.empty() ? 0 : rows.front();
  {
    const TFlagScope running(*this, {sfTableRestructuring, sfRawTableEdit});
    const TTable table = GetTable(par);
    const auto cellsIn = [&](int row) {
      return std::count_if(cells.begin(), cells.end(),
                           [&](int c) { return table.Cells[static_cast<size_t>(c)].Row == row; });
    };
    if (mode != dcRows) {  // only what is selected whole goes as a row
      std::erase_if(rows, [&](int r) { return cellsIn(r) < table.Rows[static_cast<size_t>(r)].Row->CellCount(); });
    }
    TRowFormats formats;
    std::vector<std::pair<int, int>> gone;  // paragraphs
    std::vector<std::pair<int, TContent>> passed;
    // Rows and the cells in them are taken from the last, so the ranges in gone are in falling
    // order and each deletion leaves the others valid.
    for (int r = static_cast<int>(table.Rows.size()) - 1; r >= 0; r--) {
      const TTable::TRow& row = table.Rows[static_cast<size_t>(r)];
      if (std::find(rows.begin(), rows.end(), r) != rows.end()) {
        gone.emplace_back(row.First, row.Last);
        continue;
      }
      if (mode != dcShiftLeft) continue;
      TRowFormat format = *row.Row;
      for (size_t i = cells.size(); i-- > 0;) {
        const TTable::TCell& cell = table.Cells[static_cast<size_t>(cells[i])];
        if (cell.Row != r) continue;
        // The cells behind close the gap. With right edges 1000, 2500 and 4000, taking out the
        // middle cell (1500 wide) brings the last edge to 2500.
        const int32_t width = format.CellRight(cell.Index) - format.CellLeft(cell.Index);
        format.Cells.erase(format.Cells.begin() + cell.Index);
        for (size_t c = static_cast<size_t>(cell.Index); c < format.Cells.size(); c++)
          format.Cells[c].RightEdge -= width;
        gone.emplace_back(cell.First, cell.Last);
      }
      if (format.CellCount() != row.Row->CellCount()) formats.emplace_back(row.Row, std::move(format));
    }
    for (const auto& [first, last] : gone) DeletePars(first, last);
    if (!formats.empty() && IsInTable(std::min(firstPar, Pars.Count() - 1)))
      FormatTableRows(firstPar, std::move(formats));
    if (mode == dcShiftUp) {
      std::erase_if(cells, [&](int c) {
        return std::find(rows.begin(), rows.end(), table.Cells[static_cast<size_t>(c)].Row) != rows.end();
      });
      // Lower cells go first. If two neighbours in a column are selected, starting with the upper
      // one would move the lower one's text up and keep it.
      for (size_t i = cells.size(); i-- > 0;) {
        const TTable::TCell& cell = table.Cells[static_cast<size_t>(cells[i])];
        // Row numbers date from before the deletion: if row 1 is gone, a cell of row 3 is now in
        // row 2.
        const auto goneAbove = std::count_if(rows.begin(), rows.end(), [&](int r) { return r < cell.Row; });
        ShiftCellsUp(firstPar, cell.Row - static_cast<int>(goneAbove), cell.Index);
      }
    }
  }
  if (firstPar < Pars.Count() && IsInTable(firstPar)) NormalizeTable(firstPar);
  place();
  if (IsInTable(Caret.Par)) {
    const TTable& table = GetTable(Caret.Par);
    // If the rows at the caret's old place are gone from the end, it goes to the last row left.
    caretRow = std::min(caretRow, static_cast<int>(table.Rows.size()) - 1);
    Caret = {table.Rows[static_cast<size_t>(caretRow)].First, 0};
    GetPostActions().Caret = Caret;
  }
}

// What stands below a cell in its column moves up by one; the lowest is left empty.
void TDocEditing::ShiftCellsUp(int firstPar, int row, int index) {
  // A copy, since the table changes with each step. The edges identify the column, because its
  // cell index can differ from row to row.
  const TRowFormat column = *GetTable(firstPar).Rows[static_cast<size_t>(row)].Row;
  const int32_t left = column.CellLeft(index), right = column.CellRight(index);
  const auto cellAt = [&](int r, int c) {
    const TTable& now = GetTable(firstPar);
    return now.Cells[static_cast<size_t>(now.Rows[static_cast<size_t>(r)].FirstCell + c)];
  };
  const auto emptyCell = [&](const TTable::TCell& cell) {
    TParList pars;
    AddCellPar(pars, Pars[cell.Last]->Format, Pars[cell.Last]->GetPlainFormat(0));
    return pars;
  };
  for (; row + 1 < static_cast<int>(GetTable(firstPar).Rows.size()); row++) {
    const TRowFormat& below = *GetTable(firstPar).Rows[static_cast<size_t>(row) + 1].Row;
    const int next = below.FindColumn(right);
    // The column ends where the row below has no cell with the same two edges, or only the
    // continuation of a merged one.
    if (next < 0 || below.CellLeft(next) != left || below.Cells[static_cast<size_t>(next)].IsMergeContinuation()) break;
    const TTable::TCell to = cellAt(row, index), from = cellAt(row + 1, next);
    // Rebuilds the stretch between both cells: the lower text, everything between as it was, then
    // an empty cell. For A, B, C the column becomes B, empty, C and then B, C, empty.
    TParList pars = CopyPars(from.First, from.Last);
    pars.InsertList(pars.Count(), CopyPars(to.Last + 1, from.First - 1));
    pars.InsertList(pars.Count(), emptyCell(from));
    ReplaceWithCopies(to.First, from.Last, std::move(pars));
    index = next;
  }
  const TTable::TCell last = cellAt(row, index);
  // For a cell with nothing to move up, this is the step that empties it.
  ReplaceWithCopies(last.First, last.Last, emptyCell(last));
}

// A cell that continues a merged one selects the merged cell's origin. The selection stops before
// the cell mark, and the caret goes to the start.
void TDocEditing::SelectCell(int par) {
  const TFragment cell = GetCellRange(GetVMergeOriginPar(par));
  const TDocPos end{cell.End.Par, GetParLength(cell.End.Par) - 1};
  const TFlagScope quiet(*this, {sfNoSelectionRepaint});
  Select(cell.Start.Par, 0, end.Par, end.Offset, slNoUpdate);
  SetCaretAt(cell.Start.Par, 0);
  ScrollCaretIntoView(spWithContext);
  Repaint();
}

bool TDocEditing::NextCell(int par) {
  const TTable& table = GetTable(par);
  // CellAt returns a reference into Cells, so the pointer difference is the cell's index. Row end
  // marks have entries there too and are skipped. With no cell left, false is returned and the
  // selection stays.
  for (size_t c = static_cast<size_t>(&table.CellAt(par) - table.Cells.data()) + 1; c < table.Cells.size(); c++) {
    if (IsRowEnd(table.Cells[c].First) || table.Cells[c].Continuation) continue;
    SelectCell(table.Cells[c].First);
    return true;
  }
  return false;
}

void TDocEditing::SelectPreviousCell(int par) {
  const TTable& table = GetTable(par);
  // A signed index, so that the first cell gives -1 and the loop does not run.
  for (ptrdiff_t c = &table.CellAt(par) - table.Cells.data() - 1; c >= 0; c--) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
    if (IsRowEnd(cell.First) || cell.Continuation) continue;
    return SelectCell(cell.First);
  }
}

void TDocEditing::AppendTableRow(int par) {
  const TTable::TRow last = GetTable(par).Rows.back();
  // The row is copied out before the insertion. Below the last row there is nothing to stay merged
  // with, so the flags are dropped.
  InsertRowLike(last.First, last.Last + 1, false);
  StateFlags.set(sfScrollWithContext);
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}
