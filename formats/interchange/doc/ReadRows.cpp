/*
 * Builds a table's row from the sprms of the paragraph that ends it: its cells' edges and look,
 * and which of them are joined. ReadRow gives the sprms to a TRowReader in order; a definition
 * makes the cells anew, and later sprms change, insert or delete them. A cell stores only its
 * right edge, so each change of a width must move the cells behind it. What depends on several
 * sprms, such as the place of a floating table or the padding, waits in fields until Finish.
 * HasTurnedText and HasDiagonals look through the sprms without building a row.
 */
#include "formats/interchange/doc/ReadRows.h"

#include <algorithm>
#include <span>

#include "formats/interchange/doc/Structures.h"

namespace worddoc {
namespace {

constexpr size_t MostCells = 255;  // that a byte can count
// Edges are held within this distance either way, so that many moves can't add up past an int32_t.
constexpr int32_t FarthestEdge = 1 << 20;

class TRowReader {
 public:
  explicit TRowReader(bool old) : old_(old) {}

  void Apply(const TSprm& sprm);
  TLoadBuilder::TRow Finish(int32_t margin);

 private:
  void Place(int32_t margin);
  void Define(TBytes bytes);
  void MoveEdges(size_t first, int32_t distance);
  void Insert(size_t first, size_t count, int32_t width);
  void Delete(size_t first, size_t end);
  void SetWidths(size_t first, size_t end, int32_t width);
  void SetShadings(size_t first, TBytes bytes, size_t size);
  static void SetPadding(std::array<int32_t, 4>& padding, TBytes bytes);
  // Clamps end first and then first, so a range that runs past the row is cut short and one that
  // lies outside is empty. With three cells, (2, 255) gives the last and (5, 7) none. Inserting or
  // erasing cells invalidates the span.
  std::span<TTableCell> Cells(size_t first, size_t end) {
    end = std::min(end, row_.Cells.size());
    return std::span(row_.Cells).first(end).subspan(std::min(first, end));
  }
  int32_t Left(size_t cell) const { return row_.CellLeft(static_cast<int>(cell)); }

  const bool old_;
  TRowFormat row_ = RowWithoutBorders();
  // Define, Insert and Delete change this together with row_.Cells, so that both count the same
  // cells.
  std::vector<bool> joined_;  // for each cell: with the one to its left
  int32_t gap_ = 0;           // half of that between the texts of two cells
  std::array<int32_t, 4> padding_ = {Unset, Unset, Unset, Unset};
  int32_t place_ = 0;  // of a table that floats: a distance, or one of the values below
  bool fromPage_ = false;
};

// After the count come count + 1 edges of two bytes, then for each cell a block of five parts:
// flags and four borders. A part is 2 bytes in old files and 4 in others. With three cells the
// blocks start at 9, so the second is at 9 + 10 = 19 or 9 + 20 = 29.
void TRowReader::Define(TBytes bytes) {
  const size_t count = bytes.Byte(0), cellsAt = 3 + 2 * count, borderSize = old_ ? 2 : 4;
  row_.LeftEdge = bytes.Short(1);
  row_.Cells.assign(count, CellWithoutBorders());
  joined_.assign(count, false);
  for (size_t i = 0; i < count; i++) {
    TTableCell& cell = row_.Cells[i];
    // An edge that runs back to the left would give a negative width; the cell gets none instead.
    cell.RightEdge = std::max<int32_t>(bytes.Short(3 + 2 * i), Left(i));
    const TBytes look{bytes.Part(cellsAt + i * 5 * borderSize, 5 * borderSize)};
    for (size_t side = 0; side < 4; side++) {
      cell.Borders[FileSides[side]] = ReadBorder({look.Part((side + 1) * borderSize, borderSize)});
    }
    constexpr unsigned joinedBit = 2;
    joined_[i] = look.Word(0) & joinedBit;
    const unsigned flags = old_ ? 0 : look.Word(0);
    cell.VMerged = flags & 0x60;
    cell.VMergeFirst = flags & 0x40;
    cell.VertAlign = static_cast<uint8_t>((flags >> 7 & 3) % 3);
    cell.RelativeWidth = flags >> 14 == 1;
  }
}

// The right edges of a cell and of those behind it.
void TRowReader::MoveEdges(size_t first, int32_t distance) {
  for (TTableCell& cell : Cells(first, MostCells)) {
    cell.RightEdge = std::clamp(cell.RightEdge + distance, -FarthestEdge, FarthestEdge);
  }
}

// A place past the end appends, and the row never gets more than MostCells. The new cells start
// with no width and SetWidths spreads them: two of 500 put at 1 between edges 1000 and 2000 give
// 1000, 1500, 2000 and 3000.
void TRowReader::Insert(size_t first, size_t count, int32_t width) {
  first = std::min(first, row_.Cells.size());
  count = std::min(count, MostCells - row_.Cells.size());
  TTableCell cell = CellWithoutBorders();
  cell.RightEdge = Left(first);
  row_.Cells.insert(row_.Cells.begin() + static_cast<ptrdiff_t>(first), count, cell);
  joined_.insert(joined_.begin() + static_cast<ptrdiff_t>(first), count, false);
  SetWidths(first, first + count, width);
}

void TRowReader::Delete(size_t first, size_t end) {
  const auto count = std::ssize(Cells(first, end));
  if (count == 0) return;
  // While the cells are still there, taking away their width moves those behind them up: edges
  // 1000, 2000, 3000 without the middle cell become 1000 and 2000.
  SetWidths(first, end, 0);
  const auto from = row_.Cells.begin() + static_cast<ptrdiff_t>(first);
  row_.Cells.erase(from, from + count);
  const auto flag = joined_.begin() + static_cast<ptrdiff_t>(first);
  joined_.erase(flag, flag + count);
}

void TRowReader::SetWidths(size_t first, size_t end, int32_t width) {
  const std::span<TTableCell> cells = Cells(first, end);
  if (cells.empty()) return;
  // The cells behind keep their widths, as they move by as much as the last changed edge did.
  const int32_t before = cells.back().RightEdge;
  int32_t edge = Left(first);
  for (TTableCell& cell : cells) cell.RightEdge = edge = std::min(edge + std::max(0, width), FarthestEdge);
  MoveEdges(end, edge - before);
}

void TRowReader::SetShadings(size_t first, TBytes bytes, size_t size) {
  size_t at = 0;
  // Only as many cells as the operand has whole entries for; the others keep their shading.
  for (TTableCell& cell : Cells(first, first + bytes.Data.size() / size)) {
    cell.Shading = ReadShading({bytes.Part(std::exchange(at, at + size), size)}).Color();
  }
}

void TRowReader::SetPadding(std::array<int32_t, 4>& padding, TBytes bytes) {
  for (size_t side = 0; side < 4; side++) {
    if (bytes.Byte(2) >> side & 1) padding[FileSides[side]] = std::max<int32_t>(0, bytes.Short(4));
  }
}

void TRowReader::Apply(const TSprm& sprm) {
  constexpr int inPercent = 2;
  const TBytes bytes = sprm.Operand;
  const size_t first = bytes.Byte(0), end = bytes.Byte(1);  // of the sprms that name cells
  if (const int side = sprm.IndexIn(sprmTBrcCv, 4); side >= 0) {
    for (size_t i = 0; TTableCell & cell : Cells(0, bytes.Data.size() / 4)) {
      if (const uint32_t color = bytes.Long(4 * i++); color != UINT32_MAX)
        cell.Borders[FileSides[side]].Color = FullColor(color);
    }
  }
  if (const auto* part = std::ranges::find(CellShadingSprms, sprm.Code); part != std::end(CellShadingSprms)) {
    SetShadings(static_cast<size_t>(part - CellShadingSprms) * CellsPerShadingSprm, bytes, 10);
  }
  switch (sprm.Code) {
    case sprmTJc80:
      row_.Alignment = sprm.Int() <= 2 ? sprm.Int() : 0;
      break;
    case sprmTDxaLeft:
      // The value is where the text begins, so the edge is gap_ further left: 0 with a gap of 108
      // gives -108. The cells move before LeftEdge changes, as the distance is measured from the
      // old one.
      MoveEdges(0, sprm.Signed() - gap_ - row_.LeftEdge);
      row_.LeftEdge = sprm.Signed() - gap_;
      break;
    case sprmTDxaGapHalf:
      // The text stays where it is when the gap grows: from 0 to 108 the edge goes 108 to the
      // left. Without cells there is no edge to correct yet.
      if (!row_.Cells.empty()) row_.LeftEdge += gap_ - sprm.Signed();
      gap_ = sprm.Signed();
      break;
    case sprmTFCantSplit80:
    case sprmTFCantSplit:
      row_.KeepTogether = sprm.Value() != 0;
      break;
    case sprmTTableHeader:
      row_.HeaderRow = sprm.Value() != 0;
      break;
    case sprmTTableBorders80:
    case sprmTTableBorders:
      for (size_t i = 0, size = bytes.Data.size() / 6; i < 6; i++) {
        row_.TableBorders[i < 4 ? size_t{FileSides[i]} : i] = ReadBorder({bytes.Part(i * size, size)});
      }
      break;
    case sprmTDyaRowHeight:
      row_.Height = sprm.Signed();
      break;
    case sprmTDefTable:
      return Define(bytes);
    case sprmTDefTableShd80:
      return SetShadings(0, bytes, 2);
    case sprmTVertMerge:
      for (TTableCell& cell : Cells(first, first + 1)) {
        cell.VMerged = bytes.Byte(1) != 0;
        cell.VMergeFirst = bytes.Byte(1) == 3;
      }
      break;
    case sprmTVertAlign:
      for (TTableCell& cell : Cells(first, end)) cell.VertAlign = bytes.Byte(2) % 3;
      break;
    case sprmTSetBrc:
      for (TTableCell& cell : Cells(first, end)) {
        for (size_t side = 0; side < 4; side++) {
          if (bytes.Byte(2) >> side & 1) cell.Borders[FileSides[side]] = ReadBorder({bytes.Part(3, 8)});
        }
      }
      break;
    case sprmTCellPadding:
      for (TTableCell& cell : Cells(first, end)) SetPadding(cell.Padding, bytes);
      break;
    case sprmTCellPaddingDefault:
      return SetPadding(padding_, bytes);
    case sprmTSetShdTable:
      row_.TableShading = ReadShading(bytes).Color();
      break;
    case sprmTCellBrcType:
      for (size_t i = 0; TTableCell & cell : Cells(0, bytes.Data.size() / 4)) {
        for (size_t side = 0; side < 4; side++) cell.Borders[FileSides[side]].Style = bytes.Byte(i++);
      }
      break;
    case sprmTTableWidth:
      row_.PreferredWidth = bytes.Byte(0) == inPercent ? std::max<int32_t>(0, bytes.Short(1)) : 0;
      break;
    case sprmTInsert:
      return Insert(first, bytes.Byte(1), bytes.Short(2));
    case sprmTDelete:
      return Delete(first, end);
    case sprmTMerge:
    case sprmTSplit:
      // The first cell of the range isn't joined to the one before it: a merge with first 1 and
      // end 4 joins cells 2 and 3 to cell 1.
      for (size_t i = first + 1; i < std::min(end, joined_.size()); i++) joined_[i] = sprm.Code == sprmTMerge;
      break;
    case sprmTDxaCol:
      return SetWidths(first, end, bytes.Short(2));
    case sprmTPc:
      fromPage_ = sprm.Int() >> 6 == 2;
      break;
    case sprmTDxaAbs:
      place_ = sprm.Signed();
      break;
  }
}

// A table that floats stands in the text here, but as far to the side as it did.
void TRowReader::Place(int32_t margin) {
  // Runs after all sprms, because the distance and what it is measured from come separately. 2000
  // from the page with a margin of 1440 moves the row by 560.
  if (place_ == AtCentre || place_ == AtRight) {
    row_.Alignment = place_ == AtCentre ? 1 : 2;
  } else if (place_ != AtInside && place_ != AtOutside) {
    const int32_t distance = place_ - (fromPage_ ? margin : 0);
    row_.LeftEdge += distance;
    MoveEdges(0, distance);
  }
}

TLoadBuilder::TRow TRowReader::Finish(int32_t margin) {
  Place(margin);
  // The gap gives the padding at the sides, and what sprmTCellPaddingDefault set goes over it.
  row_.CellPadding[sideLeft] = row_.CellPadding[sideRight] = std::max(0, gap_);
  for (size_t side = 0; side < 4; side++) {
    if (padding_[side] != Unset) row_.CellPadding[side] = padding_[side];
  }
  if (row_.CellCount() > TRowFormat::MaxCells) {
    // The right edge of the row is saved before resize drops the cell that has it.
    row_.Cells[TRowFormat::MaxCells - 1].RightEdge = row_.Cells.back().RightEdge;
    row_.Cells.resize(TRowFormat::MaxCells);
  }
  return {row_, joined_};
}

}  // namespace

TLoadBuilder::TRow ReadRow(const TSprms& sprms, bool old, int32_t margin) {
  TRowReader reader(old);
  for (const TSprm& sprm : sprms) reader.Apply(sprm);
  return reader.Finish(margin);
}

bool HasTurnedText(const TSprms& sprms) {
  constexpr unsigned turned = 0x1C;  // of a cell's flags, which the definition of a row has behind the edges
  for (const TSprm& sprm : sprms) {
    const TBytes bytes = sprm.Operand;
    if (sprm.Code == sprmTTextFlow && bytes.Short(2) != 0) return true;
    for (size_t cell = 0; sprm.Code == sprmTDefTable && cell < bytes.Byte(0); cell++) {
      if (bytes.Word(3 + 2 * size_t{bytes.Byte(0)} + 20 * cell) & turned) return true;
    }
  }
  return false;
}

bool HasDiagonals(const TSprms& sprms) {
  constexpr unsigned diagonals = 0x30;  // of the sides that a border is set for
  return std::ranges::any_of(sprms, [](const TSprm& sprm) {
    const TBytes bytes = sprm.Operand;
    // A sprm can also set a diagonal to a border that draws nothing, so the bits alone don't
    // count.
    return sprm.Code == sprmTSetBrc && bytes.Byte(2) & diagonals && DrawsLine({bytes.Part(3, 8)});
  });
}

}  // namespace worddoc
