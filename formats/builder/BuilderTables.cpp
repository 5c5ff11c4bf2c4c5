// The rows of tables. Rows without an end, cells without a row and text behind the last cell are all put in order here,
// so that nothing of the text is lost.
#include <algorithm>

#include "formats/builder/DrawingGroups.h"
#include "formats/builder/LoadBuilder.h"

namespace {

constexpr int32_t WidestTable = 31680, NewCellWidth = 720;

TParFormat InCell(TParFormat format) {
  format.Set(ppInTable, 1);
  return format;
}

bool IsBlank(const TPar& par) {
  return std::all_of(par.Content.begin(), par.Content.end(), [](const TContentItem& item) {
    return item.IsText() ? item.Text.find_first_not_of(u' ') == std::u16string_view::npos : item.Length() == 0;
  });
}

}  // namespace

TTableCell CellWithoutBorders() {
  TTableCell cell;
  for (TBorder& border : cell.Borders) border.Style = 0;
  return cell;
}

TRowFormat RowWithoutBorders() {
  TRowFormat row;
  for (TBorder& border : row.TableBorders) border.Style = 0;
  return row;
}

bool TLoadBuilder::HasParsBehindCells() const {
  // If the last cell ends at paragraph 4 and the story has seven, the last still open, 5 < 6 finds
  // one behind the cells. With six there is none.
  return story_.CellsEnded > 0 && story_.LastCellPar + 1 < Filler.Story().Count() - Filler.IsOpen();
}

void TLoadBuilder::EndCell(const TParFormat& format) {
  EndPar(InCell(format));
  CloseCell();
}

void TLoadBuilder::CloseCell() {
  // Beyond MaxCells the text is kept as paragraphs behind the last cell, and EndRow() takes them
  // into it.
  if (story_.FlatTables || story_.CellsEnded >= TRowFormat::MaxCells) return;
  TParList& story = Filler.Story();
  // The cell end needs a closed paragraph in the table that ends no cell yet. Two cell ends in
  // succession therefore give an empty paragraph for the second cell, not two marks on one.
  if (Filler.IsOpen() || story.Count() == 0 || story.Last()->Format[ppInTable] != 1 ||
      !story.Last()->EndsWithMark(scParEnd)) {
    EndPar(CellParFormat());
  }
  SetMark(*story.Last(), tkCellEnd);
  // Some programs mark only the last paragraph of a cell as one of a table.
  for (int i = story_.LastCellPar + 1; story_.CellsEnded > 0 && i < story.Count(); i++)
    story[i]->Format.Set(ppInTable, 1);
  // The loop above leaves out the first cell: with LastCellPar at -1, as WriteRow() leaves it, the
  // whole story up to here would become part of the table.
  story_.CellsEnded++;
  story_.LastCellPar = story.Count() - 1;
}

// A blank paragraph in front of the row end is dropped, text without any cell becomes a cell, and
// text behind the last cell is taken into that cell. A row without cells is not written.
void TLoadBuilder::EndRow(const TParFormat& format) {
  if (story_.FlatTables) return;
  TParList& story = Filler.Story();
  if (Filler.IsOpen() && IsBlank(Filler.Par())) {
    // Marks that ended here go with the last cell.
    if (story_.LastCellPar >= 0) {
      for (const TContentItem& item : Filler.Par().Content) {
        // Only the field marks are saved from the blank paragraph, so that no field loses its
        // begin or end.
        if (item.IsField()) story[story_.LastCellPar]->Content.AddTag(item.Kind, item.Value);
      }
      Filler.Drop();
    } else if (Filler.Par().Content.IsEmpty()) {
      Filler.Drop();
    }
  }
  if (Filler.IsOpen()) {
    if (story_.CellsEnded == 0)
      EndCell(format);
    else
      EndPar(InCell(format));
  }
  if (story_.CellsEnded == 0) return;
  // Text behind the last cell stays in it.
  const int last = story.Count() - 1;
  // The cell end moves down to the last paragraph, so the number of cell ends still equals
  // CellsEnded. With the cell ending at 4 and text up to 6, paragraph 4 gets a plain end, 6 the
  // cell end, and 4 to 6 are marked as in the table.
  if (last > story_.LastCellPar) {
    SetMark(*story[story_.LastCellPar], tkChar, scParEnd);
    SetMark(*story[last], tkCellEnd);
    for (int i = story_.LastCellPar; i <= last; i++) story[i]->Format.Set(ppInTable, 1);
    story_.LastCellPar = last;
  }
  WriteRow(story.Count());
}

void TLoadBuilder::AbandonRow() {
  // Unlike in EndRow(), what follows the last cell stays behind the table.
  if (story_.CellsEnded > 0) WriteRow(story_.LastCellPar + 1);
}

// In a cell all that floats is placed by its text.
void TLoadBuilder::AlignGroupsInRow(const TTableRow& row, int index) {
  const TPageSetup& page = Section().PageSetup;
  // The walk goes backwards from the last paragraph of the row, and each cell end takes one off.
  // In a row of three, the paragraph at index - 1 belongs to cell 2. It stops at the row above, at
  // text outside the table, or before cell 0.
  int cell = row.CellCount();
  for (int par = index - 1; par >= 0; par--) {
    const TPar& inCell = *Filler.Story()[par];
    cell -= inCell.EndsWithMark(scCellEnd);
    if (cell < 0 || inCell.Format[ppInTable] != 1 || inCell.EndsWithMark(scRowEnd)) return;
    // Without measured edges the cells share the text evenly: three cells in 9000 get 3000 each,
    // before the padding is taken off.
    const int32_t edges =
        row.CellRight(cell) == Unset ? page.TextWidth() / row.CellCount() : row.CellRight(cell) - row.CellLeft(cell);
    const int32_t width = edges - row.CellPaddingAt(cell, sideLeft) - row.CellPaddingAt(cell, sideRight);
    for (const TContentItem& item : inCell.Content) {
      const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      const auto grouped = field ? groups_.find(field->Shape) : groups_.end();
      if (grouped == groups_.end()) continue;
      TShapeProps& props = field->Shape->Props;
      // Set before AlignWithGroup(), which reads both as what it aligns to.
      for (const TShapeProp base : {spPosRelH, spPosRelV}) props.SetProp(base, byText);
      AlignWithGroup(props, grouped->second.Place, page, width);
      groups_.erase(grouped);
    }
  }
}

// Brings cells and paragraphs to the same number, in whichever of the two some are missing, then
// puts the row end at index, right behind the last cell. AlignGroupsInRow() comes after the
// joining, when the widths are final.
void TLoadBuilder::WriteRow(int index) {
  TParList& story = Filler.Story();
  auto row = std::make_unique<TTableRow>(Row.Format);
  std::vector<TTableCell>& cells = row->Cells;
  if (row->CellCount() > TRowFormat::MaxCells) cells.resize(TRowFormat::MaxCells);
  const bool measured = !cells.empty();  // else the cells share the width of the text
  while (static_cast<int>(cells.size()) < story_.CellsEnded) {
    const int32_t left = cells.empty() ? row->LeftEdge : cells.back().RightEdge;
    cells.push_back(CellWithoutBorders());
    // After a right edge of 31200 the new cell ends at 31680, not at 31920.
    if (measured) cells.back().RightEdge = std::min(left + NewCellWidth, WidestTable);
  }
  // If the format has four cells and only two have ended, two empty ones are inserted.
  for (; story_.CellsEnded < static_cast<int>(cells.size()); story_.CellsEnded++) {
    TPar* par = story.Insert(index++, std::make_unique<TPar>(doc_));
    par->Content.AddTag(tkCellEnd);
    par->Format = CellParFormat();
  }
  // Cells that were joined with the one to their left: an empty one vanishes, and leaves it its width.
  int par = index - 1;
  // Goes from right to left, so that erasing a cell does not shift the indexes, in cells and in
  // Row.Joined, of those still to come.
  for (size_t i = cells.size(); i-- > 0;) {
    const int last = par;
    do par--;
    while (par >= 0 && !story[par]->EndsWithMark(scCellEnd) && !story[par]->EndsWithMark(scRowEnd));
    const bool joined = i > 0 && i < Row.Joined.size() && Row.Joined[i];
    // Only a cell with a single paragraph that holds nothing but its end may vanish; with text in
    // it, it remains a cell.
    if (!joined || last - par != 1 || story[last]->Length() != 1) continue;
    // Of two cells that end at 2000 and 5000, the first now ends at 5000 and has the right border
    // of the second.
    cells[i - 1].RightEdge = cells[i].RightEdge;
    cells[i - 1].Borders[sideRight] = cells[i].Borders[sideRight];
    cells.erase(cells.begin() + static_cast<ptrdiff_t>(i));
    for (const TContentItem& item : story[last]->Content) {
      if (item.IsField() && last > 0) story[last - 1]->Content.AddTag(item.Kind, item.Value);
    }
    story.Delete(last);
    index--;
  }
  if (!groups_.empty()) AlignGroupsInRow(*row, index);
  TPar* end = story.Insert(index, std::make_unique<TPar>(doc_));
  end->Content.AddTag(tkRowEnd, doc_.TableRows.Add(std::move(row))->Handle());
  end->Format = CellParFormat();
  context_.HasTables = true;
  // Both are reset for the next row; AbandonRow() would otherwise write this one again.
  story_.CellsEnded = 0;
  story_.LastCellPar = -1;
}
