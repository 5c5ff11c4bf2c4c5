// Merging and splitting cells and tables, and turning tables into text and back.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/managers/Tabs.h"

// The selected cells, when they fill a rectangle.
TCellBlock TDocEditing::GetMergeableCells() {
  // First finds the box around all selected cells, then checks that the selected cells of each row
  // reach both its sides. Edges of 1000 to 3000 in one row and 1000 to 2500 in the next give a box
  // up to 3000, which the second row fails. CanMerge is set only at the end.
  TCellBlock block;
  if (!HasSelection() || !IsSelectionInOneTable()) return block;
  const int par = Selection[0].Start.Par;
  LocateParEnd(GetTable(par).Last);
  const TTable& table = GetTable(par);
  const std::vector<int> cells = GetSelectedCells();
  // One cell alone has nothing to merge with.
  if (cells.size() < 2) return block;
  for (const int c : cells) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
    const TTableRow& row = *table.Rows[static_cast<size_t>(cell.Row)].Row;
    block.FirstRow = std::min(block.FirstRow, cell.Row);
    block.LastRow = std::max(block.LastRow, cell.Row);
    block.Left = std::min(block.Left, row.CellLeft(cell.Index));
    block.Right = std::max(block.Right, row.CellRight(cell.Index));
  }
  for (int r = block.FirstRow; r <= block.LastRow; r++) {
    const TTableRow& row = *table.Rows[static_cast<size_t>(r)].Row;
    int32_t left = INT32_MAX, right = INT32_MIN;
    int count = 0;
    for (const int c : cells) {
      const TTable::TCell& cell = table.Cells[static_cast<size_t>(c)];
      if (cell.Row != r) continue;
      left = std::min(left, row.CellLeft(cell.Index));
      right = std::max(right, row.CellRight(cell.Index));
      count++;
    }
    // A row between the first and the last without a selected cell fails as well.
    if (count == 0 || left != block.Left || right != block.Right) return {};
  }
  block.CanMerge = true;
  return block;
}

// Length 1 is the cell mark alone. An anchored shape does not show in the length, so it is asked
// for separately; otherwise a merge would drop a cell that holds only a shape.
bool TDocEditing::IsCellEmpty(const TTable::TCell& cell) {
  Pars[cell.First]->Normalize();
  return cell.First == cell.Last && GetParLength(cell.First) == 1 && !Pars[cell.First]->Has(pfAnchoredShapes);
}

// Gives new paragraphs with the same content and format, and an empty list if last is before
// first. A copied row end keeps its handle, so it still refers to the same TTableRow.
TParList TDocEditing::CopyPars(int first, int last) {
  TParList pars;
  for (int p = first; p <= last; p++) {
    TPar* copy = pars.Add(std::make_unique<TPar>(*this));
    copy->Content = Pars[p]->Content;
    copy->Format = Pars[p]->Format;
  }
  return pars;
}

// The mark at the end of a paragraph becomes another one.
void TDocEditing::SetEndMark(TPar& par, int kind, uint32_t value) {
  // Goes back over items that are not one character long, such as format changes, to the last one
  // that is, and puts the new tag in its place. What stands behind it stays behind it.
  for (int32_t unit = par.Content.UnitCount(); unit > 0;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    if (item.Length() == 1) {
      par.Content.Delete(item.Unit, TContent::TagUnits);
      par.Content.InsertTag(item.Unit, kind, value);
      par.ContentChanged();
      return;
    }
    unit = item.Unit;
  }
}

// Each row's cells within the block become one cell. The text of all of them goes into the
// topmost, and the others are left with an empty paragraph. Paragraphs and row formats are
// prepared from a copy of the table and replaced together.
void TDocEditing::MergeCells() {
  const TCellBlock block = GetMergeableCells();
  if (!block.CanMerge) return;
  const int firstPar = GetTable(Selection[0].Start.Par).First;
  {
    const TFlagScope running(*this, {sfTableRestructuring, sfRawTableEdit});
    const TTable table = GetTable(firstPar);
    const bool vertical = block.LastRow > block.FirstRow;
    TParList gathered;  // the text of all cells, in reading order
    struct TPlace {
      int First, Last;
      TParList Pars;
    };
    std::vector<TPlace> places;
    TRowFormats formats;
    TBorder bottom;
    for (int r = block.FirstRow; r <= block.LastRow; r++) {
      const TTable::TRow& row = table.Rows[static_cast<size_t>(r)];
      TRowFormat format = *row.Row;
      // Narrows the row to the cells within the block. With edges 0, 1000, 2000, 3000, 4000 and a
      // block from 1000 to 3000, first becomes 1 and last 2.
      int first = 0, last = format.CellCount() - 1;
      while (first < last && WidthDiff(format.CellRight(first), block.Left) <= 0) first++;
      while (last > first && WidthDiff(format.CellLeft(last), block.Right) >= 0) last--;
      TPlace place{table.Cells[static_cast<size_t>(row.FirstCell + first)].First,
                   table.Cells[static_cast<size_t>(row.FirstCell + last)].Last,
                   {}};
      for (int c = first; c <= last; c++) {
        const TTable::TCell& cell = table.Cells[static_cast<size_t>(row.FirstCell + c)];
        // Empty cells are left out, so that they don't add blank paragraphs to the merged text.
        if (!IsCellEmpty(cell)) gathered.InsertList(gathered.Count(), CopyPars(cell.First, cell.Last));
      }
      AddCellPar(place.Pars, Pars[place.First]->Format, Pars[place.First]->GetPlainFormat(0));
      places.push_back(std::move(place));

      // Copied before the erase, since the merged cell takes its right edge and right border from
      // it.
      const TTableCell rightmost = format.Cells[static_cast<size_t>(last)];
      format.Cells.erase(format.Cells.begin() + first + 1, format.Cells.begin() + last + 1);
      TTableCell& merged = format.Cells[static_cast<size_t>(first)];
      merged.RightEdge = rightmost.RightEdge;
      merged.Borders[sideRight] = rightmost.Borders[sideRight];
      // Only a merge over several rows needs these flags: all its cells are VMerged, and the top
      // one is also VMergeFirst. Within one row both are cleared.
      merged.VMerged = vertical;
      merged.VMergeFirst = vertical && r == block.FirstRow;
      // Overwritten in each row, so after the loop it holds the border of the lowest one, which is
      // then given to the merged cell in every row.
      bottom = merged.Borders[sideBottom];
      formats.emplace_back(row.Row, std::move(format));
    }
    for (auto& [row, format] : formats) {
      for (TTableCell& cell : format.Cells) {
        if (SameWidth(cell.RightEdge, block.Right)) cell.Borders[sideBottom] = bottom;
      }
    }
    if (gathered.Count() > 0) {
      // Cell marks inside the gathered text would cut it into several cells, so they become
      // paragraph ends; only the last paragraph closes the cell. If nothing was gathered, the
      // first place keeps its empty paragraph.
      for (int i = 0; i + 1 < gathered.Count(); i++) SetEndMark(*gathered[i], tkChar, scParEnd);
      SetEndMark(*gathered.Last(), tkCellEnd, 0);
      places[0].Pars = std::move(gathered);
    }
    // The cells between those of two rows stay as they are.
    TParList all;
    for (size_t i = 0; i < places.size(); i++) {
      all.InsertList(all.Count(), std::move(places[i].Pars));
      // From behind the merged cells of one row to those of the next, which includes the row's end
      // mark.
      if (i + 1 < places.size()) all.InsertList(all.Count(), CopyPars(places[i].Last + 1, places[i + 1].First - 1));
    }
    ReplaceWithCopies(places.front().First, places.back().Last, std::move(all));
    // Comes after the text, when each row has as many cells as its new format.
    FormatTableRows(firstPar, std::move(formats));
    Caret = {places[0].First, 0};
  }
  const TDocPos caret = Caret;
  NormalizeTable(firstPar);
  Caret = caret;
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = TCompoundFragment(GetCellRange(Caret.Par));
}

// Into columns, in which the cell's paragraphs are dealt in order. Rows: the cells beside the new ones span them.
void TDocEditing::SplitCells(int columns, int rows) {
  // Splits each selected cell into rows first and then each of these parts into columns. The grid
  // is normalized once at the end.
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  if (!IsInTable(par)) return;
  LocateParEnd(GetTable(par).Last);
  const int firstPar = GetTable(par).First;
  const TDocPos start{GetCellRange(par).Start.Par, 0};
  const std::vector<int> cells = GetSelectedCells();
  {
    const TFlagScope running(*this, {sfTableRestructuring, sfRawTableEdit});
    const TTable table = GetTable(firstPar);
    // From the last cell, so that the positions the copied table holds for earlier cells stay true
    // while later ones are split.
    for (size_t i = cells.size(); i-- > 0;) {
      const TTable::TCell& cell = table.Cells[static_cast<size_t>(cells[i])];
      // The continuation of a merged cell has no text of its own to deal out.
      if (cell.Continuation) continue;
      SplitCellRows(cell, rows);
      for (int r = std::max(1, rows) - 1; r >= 0; r--) {
        const TTable& now = GetTable(cell.First);
        // Copied out of the fresh table, because SplitCellColumns changes that table while it uses
        // the cell. The new rows have as many cells as the old one, so the index is the same in
        // each part.
        const TTable::TCell part =
            now.Cells[static_cast<size_t>(now.Rows[static_cast<size_t>(cell.Row + r)].FirstCell + cell.Index)];
        SplitCellColumns(part, columns);
      }
    }
  }
  NormalizeTable(firstPar);
  Caret = start;
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

// The paragraphs of a cell dealt into parts, each ending with a cell mark; the first parts are the longer ones.
std::vector<TParList> TDocEditing::DealPars(const TTable::TCell& cell, int parts) {
  const int count = cell.Last - cell.First + 1;
  std::vector<TParList> dealt;
  for (int part = 0, par = cell.First; part < parts; part++) {
    // 7 paragraphs in 3 parts give 3, 2 and 2. With 2 paragraphs the sizes are 1, 1 and 0, and the
    // last part gets an empty cell. parts must not be 0.
    const int size = count / parts + (part < count % parts);
    TParList pars = size > 0 ? CopyPars(par, par + size - 1) : TParList();
    if (size == 0) AddCellPar(pars, Pars[cell.Last]->Format, Pars[cell.Last]->GetPlainFormat(0));
    // The last paragraph of an earlier part ended with an ordinary mark until now; without a cell
    // mark the parts would run together.
    SetEndMark(*pars.Last(), tkCellEnd, 0);
    dealt.push_back(std::move(pars));
    par += size;
  }
  return dealt;
}

void TDocEditing::SplitCellColumns(const TTable::TCell& cell, int columns) {
  if (columns < 2) return;
  TTableRow* row = GetTableRow(cell.First);
  TRowFormat format = *row;
  // Beyond the limit the cell stays whole, before anything has changed.
  if (format.CellCount() + columns - 1 > TRowFormat::MaxCells) return;
  const auto at = static_cast<size_t>(cell.Index);
  const int32_t right = format.CellRight(cell.Index), part = (right - format.CellLeft(cell.Index)) / columns;
  const TTableCell pattern = format.Cells[at];
  format.Cells.insert(format.Cells.begin() + cell.Index, static_cast<size_t>(columns) - 1, pattern);
  // Edges are counted back from the right one, so that it stays exact and the first column takes
  // the rest of the division. A cell from 0 to 1000 in 3 columns has part 333 and edges 334, 667
  // and 1000.
  for (int c = 0; c < columns; c++)
    format.Cells[at + static_cast<size_t>(c)].RightEdge = right - (columns - 1 - c) * part;
  std::vector<TParList> dealt = DealPars(cell, columns);
  TParList pars = std::move(dealt[0]);
  for (size_t i = 1; i < dealt.size(); i++) pars.InsertList(pars.Count(), std::move(dealt[i]));
  ReplaceWithCopies(cell.First, cell.Last, std::move(pars));
  TRowFormats formats;
  formats.emplace_back(row, std::move(format));
  FormatTableRows(cell.First, std::move(formats));
}

// The split cell gets real cells in the new rows, while its neighbours are merged downwards over
// them. Splitting B of A, B, C in two gives the rows A, B1, C and a continuation, B2, a
// continuation.
void TDocEditing::SplitCellRows(const TTable::TCell& cell, int rows) {
  if (rows < 2) return;
  const TTable::TRow row = GetTable(cell.First).Rows[static_cast<size_t>(cell.Row)];
  std::vector<TParList> dealt = DealPars(cell, rows);
  TRowFormat below = *row.Row, own = *row.Row;
  for (int c = 0; c < own.CellCount(); c++) {
    if (c == cell.Index) continue;
    TTableCell& beside = own.Cells[static_cast<size_t>(c)];
    // A neighbour that is merged already keeps its flags, since it may itself continue a cell from
    // above.
    if (!beside.VMerged) beside.VMerged = beside.VMergeFirst = true;
    below.Cells[static_cast<size_t>(c)].VMerged = true;
    below.Cells[static_cast<size_t>(c)].VMergeFirst = false;
  }
  // Both halves must stand alone, or the lower one would be taken for a continuation and its text
  // not shown as a cell of its own.
  own.Cells[static_cast<size_t>(cell.Index)].VMerged = own.Cells[static_cast<size_t>(cell.Index)].VMergeFirst = false;
  below.Cells[static_cast<size_t>(cell.Index)].VMerged = below.Cells[static_cast<size_t>(cell.Index)].VMergeFirst =
      false;
  TParList added;
  // Copies, like row above, so that they outlast the changes to the table.
  const std::vector<TTable::TCell> cells = GetTable(cell.First).Cells;
  for (size_t part = 1; part < dealt.size(); part++) {
    for (int c = 0; c < below.CellCount(); c++) {
      const TPar& like = *Pars[cells[static_cast<size_t>(row.FirstCell + c)].First];
      if (c == cell.Index) {
        added.InsertList(added.Count(), std::move(dealt[part]));
      } else {
        // A continuation still needs a paragraph of its own, as every cell of a row does.
        AddCellPar(added, like.Format, DefaultCharFormat());
      }
    }
    AddCellPar(added, Pars[row.Last]->Format, DefaultCharFormat(), TableRows.Add(std::make_unique<TTableRow>(below)));
  }
  // From the split cell to the row's end mark: the first part, the untouched rest of the row, then
  // the new rows.
  TParList all = std::move(dealt[0]);
  all.InsertList(all.Count(), CopyPars(cell.Last + 1, row.Last));
  all.InsertList(all.Count(), std::move(added));
  ReplaceWithCopies(cell.First, row.Last, std::move(all));
  TRowFormats formats;
  formats.emplace_back(row.Row, std::move(own));
  FormatTableRows(cell.First, std::move(formats));
}

// An ordinary paragraph comes between the row of the caret and the one above.
void TDocEditing::SplitTable() {
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  if (!IsInTable(par)) return;
  // A copy, because row is used for its paragraph numbers after the table has been cut in two.
  const TTable table = GetTable(par);
  const TTable::TRow& row = table.Rows[static_cast<size_t>(table.CellAt(par).Row)];
  TRowFormat format = *row.Row;
  for (int c = 0; c < format.CellCount(); c++) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(row.FirstCell + c)];
    if (!cell.Continuation) continue;
    const TTable::TCell& origin = table.Cells[static_cast<size_t>(cell.Origin)];
    const int32_t right = format.CellRight(c);
    // The cell's origin stays in the upper table, so the cell takes over the origin's format with
    // its merge flags and begins the merged cell anew. Only its own right edge is kept.
    format.Cells[static_cast<size_t>(c)] =
        table.Rows[static_cast<size_t>(origin.Row)].Row->Cells[static_cast<size_t>(origin.Index)];
    format.Cells[static_cast<size_t>(c)].RightEdge = right;
  }
  TRowFormats formats;
  formats.emplace_back(row.Row, std::move(format));
  FormatTableRows(row.First, std::move(formats));
  TParList pars;
  TPar* between = pars.Add(std::make_unique<TPar>(*this));
  between->Content.AddFormat(Pars[row.First]->GetPlainFormat(0), DefaultCharFormat());
  between->Content.AddTag(tkChar, scParEnd);
  // The new paragraph takes the number row.First and pushes the lower table down by one, so that
  // table now begins at row.First + 1.
  ReplacePars(row.First, 0, std::move(pars));
  if (row.First > 0) NormalizeTable(row.First - 1);
  NormalizeTable(row.First + 1);
  Caret = {row.First, 0};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

// separator: a character between the cells of a row, or 0 for a paragraph each.
void TDocEditing::TableToText(char16_t separator) {
  // Copies the paragraphs of the cells, leaves out the row ends and turns the cell marks into
  // separators or paragraph ends. Cells a, b, c with ';' become one paragraph a;b;c; with 0 they
  // become three.
  const int par = HasSelection() ? Selection[0].Start.Par : Caret.Par;
  if (!IsInTable(par)) return;
  const TTable table = GetTable(par);
  TParList pars;
  for (size_t r = 0; r < table.Rows.size(); r++) {
    const TTable::TRow& row = table.Rows[r];
    bool joins = false;  // the text before goes on in this paragraph
    for (int p = row.First; p < row.Last; p++) {
      const bool cellEnd = Pars[p]->EndsWithMark(scCellEnd);
      TParList copied = CopyPars(p, p);
      TPar& copy = *copied[0];
      copy.Format.Set(ppInTable, 0);
      // The last cell of a row gets no separator but a paragraph end, so each row ends its own
      // line. Paragraph ends within a cell stay.
      if (cellEnd && separator && p + 1 < row.Last) {
        SetEndMark(copy, tkChar, scParEnd);
        const int32_t mark = copy.CharToUnit(copy.Length() - 1);
        copy.Content.Delete(mark, TContent::TagUnits);
        copy.Content.AddText({&separator, 1});
      } else if (cellEnd) {
        SetEndMark(copy, tkChar, scParEnd);
      }
      if (joins) {
        // What follows begins with the default format, as every paragraph does.
        TCharFormat current = DefaultCharFormat();
        // Going through all format changes gives the format in force at the end of the text so
        // far; the switch back to the default is written from there. Without it the next cell's
        // text would take on that format. The joined paragraph keeps the paragraph format of its
        // first part.
        for (const TContentItem& item : pars.Last()->Content) {
          if (item.IsProp()) current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
        }
        pars.Last()->Content.AddFormat(DefaultCharFormat(), current);
        pars.Last()->Content.Add(copy.Content);
        pars.Last()->ContentChanged();
      } else {
        pars.InsertList(pars.Count(), std::move(copied));
      }
      joins = cellEnd && separator && p + 1 < row.Last;
    }
  }
  // Counted before the list is moved away, as the selection below needs it.
  const int count = pars.Count();
  {
    const TFlagScope running(*this, {sfTableRestructuring, sfRawTableEdit});
    ReplaceWithCopies(table.First, table.Last, std::move(pars));
  }
  Caret = {table.First, 0};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = TCompoundFragment(TFragment{Caret, GetParEndPos(table.First + count - 1)});
}

// Each paragraph becomes a row, cut at the separator; with none (0) so many paragraphs make a row.
void TDocEditing::TextToTable(int columns, char16_t separator) {
  const TCompoundFragment ranges = NewSelectionFragment();
  const int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
  // All paragraphs are checked before anything changes: one in a table, a note, another story or
  // with a section break stops the whole conversion.
  for (int par = first; par <= last; par++) {
    if (IsInTable(par) || IsNotePar(par) || Pars[par]->EndsWithMark(scSectionBreak) || GetStory(par) != GetStory(first))
      return;
  }
  columns = std::clamp(columns, 1, TRowFormat::MaxCells);
  TParList pars;
  TRowFormat format;
  format.PreferredWidth = 5000;
  format.CellPadding = {108, 0, 108, 0};
  format.Cells.resize(static_cast<size_t>(columns));
  for (TTableCell& cell : format.Cells) {
    for (TBorder& border : cell.Borders) border = {10, 1, AutoColor, 0};
  }
  TParFormat cellFormat, rowEnd = DefaultParFormat();
  rowEnd.Set(ppInTable, 1);
  // Fills the row up with empty cells, so that it has as many as its format. They take cellFormat
  // as it is at that moment, that of the paragraph handled last.
  const auto closeRow = [&](int cells) {
    for (; cells < columns; cells++) AddCellPar(pars, cellFormat, DefaultCharFormat());
    AddCellPar(pars, rowEnd, DefaultCharFormat(), TableRows.Add(std::make_unique<TTableRow>(format)));
  };
  int cells = 0;
  for (int par = first; par <= last; par++) {
    cellFormat = Pars[par]->Format;
    for (const TParProp prop : {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore}) cellFormat.Set(prop, 0);
    cellFormat.Set(ppInTable, 1);
    const auto closeCell = [&](TContent content) {
      TPar* cell = pars.Add(std::make_unique<TPar>(*this));
      cell->Content = std::move(content);
      cell->Content.AddTag(tkCellEnd);
      cell->Format = cellFormat;
      cells++;
    };
    const std::u16string text = Pars[par]->GetText();
    TContent content;
    int32_t from = 0;
    const auto take = [&](int32_t to) {  // the text up to there, with the format that is in force at its start
      content.AddFormat(Pars[par]->GetPlainFormat(from + 1), DefaultCharFormat());
      // Starts right behind the separator, so that format changes before the next character are
      // copied too.
      const int32_t unit = from == 0 ? 0 : Pars[par]->CharEndUnit(from - 1), end = Pars[par]->CharToUnit(to);
      content.Add(Pars[par]->Content.Copy(unit, end - unit));
    };
    // The end mark is not searched, and the last column takes what is left, separators included:
    // a;b;c;d in 3 columns gives a, b and c;d.
    for (int32_t at = 0; separator && at + 1 < static_cast<int32_t>(text.size()) && cells + 1 < columns; at++) {
      if (text[static_cast<size_t>(at)] != separator) continue;
      take(at);
      closeCell(std::exchange(content, {}));
      from = at + 1;
    }
    // One less than the text, because closeCell adds a cell mark in place of the paragraph's own.
    take(static_cast<int32_t>(text.size()) - 1);
    closeCell(std::move(content));
    // Without a separator a row is closed when it is full or the text ends: 5 paragraphs in 2
    // columns make 3 rows, the last with an empty cell.
    if (separator || cells == columns || par == last) closeRow(std::exchange(cells, 0));
  }
  const int count = pars.Count();
  ReplaceWithCopies(first, last, std::move(pars));
  // A table at the end of its story gets an ordinary paragraph behind it. The story is passed
  // along, since what stands at that place, if anything, belongs to another one.
  if (first + count >= Pars.Count() || GetStory(first + count) != GetStory(first)) {
    TParList end;
    end.Add(std::make_unique<TPar>(*this))->Content.AddTag(tkChar, scParEnd);
    ReplacePars(first + count, 0, std::move(end), GetStory(first));
  }
  Caret = {first, 0};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = TCompoundFragment(GetTableRange(first));
}
