// The rows of tables, whole or as far as a range takes their cells.
#include <algorithm>
#include <ranges>

#include "editing/tables/TableTitles.h"
#include "formats/native/rtf/RtfWriter.h"
#include "formats/paste/CellEdges.h"
#include "formats/paste/RoomForText.h"

// Text from the inside of a cell is no table.
bool TRtfWriter::KeepsRows(const TFragment& range) {
  // Rows are kept outside of tables, when the range reaches the end of the row, and when it takes
  // its first cell from start to end. A range from the middle of one cell into the next gives text
  // alone.
  const int par = range.Start.Par;
  if (!doc_.IsInTable(par) || range.End >= doc_.GetRowRange(par).End) return true;
  const TFragment cell = doc_.GetCellRange(par);
  return range.Start == cell.Start && range.End >= cell.End;
}

// Notes for pasting: which columns were taken, how many stay at either side, and what lies around
// them. Of a row with 5 cells, a copy of the cells 1 and 2 says 2 columns, from 1, with 2 behind.
void TRtfWriter::DescribeColumns(const TFragment& range) {
  const TFragment row = doc_.GetRowRange(range.Start.Par);
  const int first = doc_.GetCellIndex(range.Start.Par);
  // An end at offset 0 does not take its paragraph: 7 with offset 0 means 6. The result is held
  // inside the row here, and not before the start in the next line.
  const int end = std::min(range.End.Par - (range.End.Offset == 0), row.End.Par - 1);
  const int last = doc_.GetCellIndex(std::max(range.Start.Par, end));
  const TTableRow* record = doc_.GetTableRow(range.Start.Par);
  const int behind = record ? std::max(0, record->CellCount() - 1 - last) : 0;
  out_.Word(rw_copiedcolumns, CountColumns(doc_, range.Start.Par) - first - behind);
  if (first + behind > 0) out_.Word(rw_copiedfrom, first);
  if (behind > 0) out_.Word(rw_copiedbehind, behind);
  const TTable& table = doc_.GetTable(range.Start.Par);
  // The end of the last range counts, not of this one, as the row in question is the one below the
  // whole copy.
  const TDocPos& behindAll = options_.Range->Last().End;
  const int lastPar = std::min(table.Last, behindAll.Par - (behindAll.Offset == 0));
  // The row behind the last one copied. Where it continues merged cells, the copy may cut through
  // them, and the row is named by its handle.
  const auto below = static_cast<size_t>(table.CellAt(lastPar).Row) + 1;
  if (below < table.Rows.size() && table.Rows[below].Row &&
      std::ranges::any_of(table.Rows[below].Row->Cells, &TTableCell::IsMergeContinuation))
    out_.Word(rw_copiedbelow, static_cast<int32_t>(table.Rows[below].Row->Handle()));
  // The rest is of use only when whole columns are selected, and needs the record of the row for
  // its edges.
  if (doc_.TableSelection != ccColumns || !record) return;
  out_.Word(rw_copiedrow, static_cast<int32_t>(record->Handle()));
  const auto above = static_cast<size_t>(table.CellAt(range.Start.Par).Row);
  const auto sayAcross = [&](TRtfWord word, size_t row) {
    // For a copy from row 0, above - 1 wraps to the largest size_t and is turned away here with
    // the rows behind the table.
    if (row >= table.Rows.size() || !table.Rows[row].Row) return;
    const TTableRow& title = *table.Rows[row].Row;
    const int32_t left = record->CellLeft(first), right = record->CellRight(last);
    const int cell = CellBehind(title, left);
    if (cell < title.CellCount() && HasCellAcross(title, left, right)) out_.Word(word, cell);
  };
  sayAcross(rw_copiedunder, above - 1);
  sayAcross(rw_copiedover, below);
  const TRowsBetweenTitles rows = FindRowsBetweenTitles(doc_, table);
  const size_t heading = FindRowsBetweenTitles(doc_, table, 1).First;
  // Can be negative, so both are made signed before the subtraction: row 1 with the heading in row
  // 3 gives -2.
  if (above != heading) out_.Word(rw_copiedlower, static_cast<int32_t>(above) - static_cast<int32_t>(heading));
  // The number of title rows that the copy includes at the top: from row 0 with the first other
  // row at 2 it is 2. The next line counts those at the bottom likewise.
  if (above < rows.First) out_.Word(rw_copiedopening, static_cast<int32_t>(rows.First - above));
  if (below > rows.Behind) out_.Word(rw_copiedclosing, static_cast<int32_t>(below - rows.Behind));
}

// A range that ends among the cells of a row.
void TRtfWriter::CloseCutRow(const TFragment& range) {
  // The last paragraph that the range really takes; for an empty range at the start of a paragraph
  // it lies before the start, which the next line sorts out.
  const int par = range.End.Offset > 0 ? range.End.Par : range.End.Par - 1;
  if (!withRows_ || par < range.Start.Par || !doc_.IsInTable(par) || doc_.IsRowEnd(par) || Has(soOpenLastRow)) return;
  // A range that stops inside a cell has not brought the mark of its end, so it is added; one that
  // takes the cell to its end has it.
  if (range.End < doc_.GetCellRange(par).End) out_.Word(rw_cell);
  // The next range goes on in this row, so the row stays open for it. The range must be an element
  // of ranges_ here, as its neighbour is found by address.
  if (&range != &ranges_.Last() && ShareRow(doc_, range, *(&range + 1))) return;
  out_.Word(rw_row);
  out_.Word(rw_pard);
  // \pard resets the format of the reader, and what is remembered as written has to follow.
  now_.Par = RtfDefaultParFormat();
  if (!Has(soNoParAfterTable) && range == ranges_.Last()) out_.Paragraph();
}

// Defines a row once for all ranges that take cells of it: with one range in cell 0 and one in
// cell 2, the first writes a definition of both and the second returns early.
void TRtfWriter::WriteRowDefinition(int par, const TFragment& range) {
  const TRowFormat* fitted = fittedRows_.Get(par);
  if (!fitted) return;
  std::vector<int> cells;
  // Adds the cells from the paragraph first up to the end, but none beyond the row or the cells of
  // its fitted format.
  const auto addCells = [&](int first, const TDocPos& end) {
    const int last = std::min(end.Offset > 0 ? end.Par : end.Par - 1, doc_.GetRowRange(par).End.Par);
    for (int i = doc_.GetCellIndex(first); i <= std::min(doc_.GetCellIndex(last), fitted->CellCount() - 1); i++)
      cells.push_back(i);
  };
  addCells(par, range.End);
  if (const TFragment* other = &range; other >= &ranges_[0] && other <= &ranges_.Last()) {  // else a note's
    if (other != &ranges_[0] && ShareRow(doc_, *(other - 1), range)) return;                // it is there
    while (other++ != &ranges_.Last() && ShareRow(doc_, range, *other)) addCells(other->Start.Par, other->End);
  }
  // Rows that are alike, with the same cells taken, repeat the bytes of the last definition. What
  // DefineRow writes therefore has to follow from the format and the cells alone.
  if (definition_.Cells != cells || definition_.Row != *fitted) {
    const size_t start = out_.Bytes.size();
    DefineRow(*fitted, cells);
    definition_ = {*fitted, cells, out_.Bytes.substr(start)};
  } else {
    out_.Words(definition_.Words);
  }
}

void TRtfWriter::DefineRow(const TRowFormat& row, const std::vector<int>& cells) {
  // The preferred width is that of the complete row; with some cells left out it would stretch the
  // others over it.
  const bool whole = static_cast<int>(cells.size()) == row.CellCount();
  out_.Word(rw_trowd);
  if (row.HeaderRow) out_.Word(rw_trhdr);
  if (row.KeepTogether) out_.Word(rw_trkeep);
  if (row.Alignment == 1) out_.Word(rw_trqc);
  if (row.Alignment == 2) out_.Word(rw_trqr);
  out_.Word(rw_trgaph, row.CellPadding[sideLeft]);
  out_.Word(rw_trleft, row.LeftEdge);
  if (row.Height != 0) out_.Word(rw_trrh, row.Height);
  if (whole && row.PreferredWidth > 0) out_.Raw("\\trftsWidth2\\trwWidth" + std::to_string(row.PreferredWidth));
  if (row.TableShading != AutoColor) out_.Word(rw_trcbpat, ColorIndex(row.TableShading));
  if (row.TablePatternColor != AutoColor) out_.Word(rw_trcfpat, ColorIndex(row.TablePatternColor));
  if (row.TableShadingPercent > 0) out_.Word(rw_trshdng, row.TableShadingPercent);
  static constexpr std::tuple<TRtfWord, TRtfWord, TBorderSide> paddings[] = {{rw_trpaddfb, rw_trpaddb, sideBottom},
                                                                             {rw_trpaddfl, rw_trpaddl, sideLeft},
                                                                             {rw_trpaddfr, rw_trpaddr, sideRight},
                                                                             {rw_trpaddft, rw_trpaddt, sideTop}};
  for (const auto& [unit, word, side] : paddings) {
    // The unit 3 stands for twips; without a unit readers ignore the padding.
    out_.Word(unit, 3);
    out_.Word(word, row.CellPadding[side]);
  }
  // In the order of TableBorders, which is the index here and may have no more than these six
  // sides.
  static constexpr TRtfWord rowSides[] = {rw_trbrdrl, rw_trbrdrt, rw_trbrdrr, rw_trbrdrb, rw_trbrdrh, rw_trbrdrv};
  for (size_t side = 0; side < row.TableBorders.size(); side++) {
    if (row.TableBorders[side].IsVisible()) WriteBorder(rowSides[side], row.TableBorders[side], false);
  }
  // Edges are added up from the widths of the cells taken, so that gaps close. With right edges at
  // 1000, 3000 and 4000 from a left edge of 0, the first and last cell end at 1000 and 2000.
  int32_t right = row.LeftEdge;
  for (const int index : cells) {
    const TTableCell& cell = row.Cells[static_cast<size_t>(index)];
    if (cell.VMerged) out_.Word(cell.VMergeFirst ? rw_clvmgf : rw_clvmrg);
    if (cell.RelativeWidth) out_.Word(rw_clrltvwdth);
    WriteBorder(rw_clbrdrt, cell.Borders[sideTop], false);
    WriteBorder(rw_clbrdrl, cell.Borders[sideLeft], false);
    WriteBorder(rw_clbrdrb, cell.Borders[sideBottom], false);
    WriteBorder(rw_clbrdrr, cell.Borders[sideRight], false);
    // Files have the words for left and top exchanged.
    static constexpr std::tuple<TRtfWord, TRtfWord, TBorderSide> own[] = {{rw_clpadl, rw_clpadfl, sideTop},
                                                                          {rw_clpadt, rw_clpadft, sideLeft},
                                                                          {rw_clpadb, rw_clpadfb, sideBottom},
                                                                          {rw_clpadr, rw_clpadfr, sideRight}};
    for (const auto& [word, unit, side] : own) {
      // Nothing is said for a side without a padding of its own, which leaves that of the row.
      if (cell.Padding[side] == Unset) continue;
      out_.Word(word, cell.Padding[side]);
      out_.Word(unit, 3);
    }
    if (cell.VertAlign == 1) out_.Word(rw_clvertalc);
    if (cell.VertAlign == 2) out_.Word(rw_clvertalb);
    if (cell.Shading != AutoColor) out_.Word(rw_clcbpat, ColorIndex(cell.Shading));
    if (cell.PatternColor != AutoColor) out_.Word(rw_clcfpat, ColorIndex(cell.PatternColor));
    // Unlike for the row, 0 is written too; only a negative value means that the cell states
    // nothing.
    if (cell.ShadingPercent >= 0) out_.Word(rw_clshdng, cell.ShadingPercent);
    out_.Word(rw_cellx, right += cell.RightEdge - row.CellLeft(index));
  }
}
