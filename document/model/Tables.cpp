/*
 * Works out the geometry of table rows: which padding or column applies, where a dragged edge
 * snaps, and how rows are fitted to the width at hand. Fitting first spreads the cells of rows
 * with Unset edges, then scales each run of rows that share a TargetWidth; what one call leaves in
 * the rows steers the next. TTable::CellAt stands apart: it finds the cell of a paragraph,
 * beginning at the cell it found last.
 */
#include "document/model/Tables.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/text/Units.h"
#include "platform/Types.h"

int32_t TRowFormat::CellPaddingAt(int index, TBorderSide side) const {
  // An own padding of 0 counts as set; only Unset falls back to the row.
  const int32_t own = Cells[static_cast<size_t>(index)].Padding[side];
  return own == Unset ? CellPadding[side] : own;
}

int TRowFormat::FindColumn(int32_t rightEdge) const {
  for (int i = 0; i < CellCount(); i++) {
    if (SameWidth(CellRight(i), rightEdge)) return i;
  }
  return -1;
}

int32_t SnapToColumnEdge(int32_t value, const TList<int32_t>& edges) {
  for (int i = edges.Count() - 1; i >= 0; i--) {
    if (SameWidth(edges[i], value)) return edges[i];
  }
  return value;
}

int32_t SnapRulerPos(int32_t pos, int32_t extra, const TList<int32_t>& edges) {
  // Half a division of the ruler, by TMeasureUnit: 1/8 cm, 1/16 inch, 3 points, half a pica, 1 mm.
  static constexpr double steps[] = {1440 / 2.54 / 8, 90, 60, 120, 1440 / 25.4};
  const double step = steps[GetMeasureUnit()];
  const auto gridTwips = static_cast<int32_t>(std::nearbyint(std::nearbyint(pos / step) * step));
  const int32_t grid = MeasureUnitsToTwips(TwipsToMeasureUnits(gridTwips));

  int32_t result = grid;
  // Any edge nearer than 96 twips beats the grid, even a closer grid line: with pos 130 and grid
  // 90, an edge at 200 is 70 away and wins. Each edge taken lowers the tolerance, so the nearest
  // stays, and on a tie the one considered first.
  int64_t tolerance = std::max<int64_t>(96, std::abs(int64_t{pos} - grid));
  const auto consider = [&](int32_t edge) {
    const int64_t distance = std::abs(int64_t{pos} - edge);
    if (edge == Unset || distance >= tolerance) return;
    tolerance = distance;
    result = edge;
  };
  consider(extra);
  for (int i = edges.Count() - 1; i >= 0; i--) consider(edges[i]);
  return result;
}

// The width of the first row counts for all.
static void ScaleToPreferredWidth(std::span<TTableRow* const> rows, int32_t width) {
  const int32_t preferred = rows[0]->PreferredWidth;
  int64_t left = INT32_MAX, right = INT32_MIN;
  for (const TTableRow* row : rows) {
    left = std::min<int64_t>(left, row->LeftEdge);
    if (row->CellCount() > 0) right = std::max<int64_t>(right, row->CellRight(row->CellCount() - 1));
  }
  if (preferred <= 0 || right <= left) return;
  // 5000 is the whole width: 2500 of 9000 twips gives 4500.
  const int32_t target = MulDiv(width, preferred, 5000);
  // Rows may be narrower than their table, the others of which were fitted already: then the last fit tells.
  constexpr int64_t Rounding = 20;
  const int32_t last = rows[0]->TargetWidth;
  // With a last fit of 9000 and rows spanning 6000, the scale is taken from 9000; at 6010 the
  // difference is mere rounding and the span itself counts.
  const int64_t from = last - (right - left) > Rounding ? last : right - left;
  const double factor = static_cast<double>(target) / static_cast<double>(from);
  const auto move = [&](int32_t& edge) {
    const auto moved =
        static_cast<int32_t>(static_cast<double>(left) + std::nearbyint(static_cast<double>(edge - left) * factor));
    if (!SameWidth(moved, edge)) edge = moved;
  };
  for (TTableRow* row : rows) {
    if (row->PreferredWidth <= 0 || row->TargetWidth == target) continue;
    move(row->LeftEdge);
    for (TTableCell& cell : row->Cells) move(cell.RightEdge);
    row->TargetWidth = target;
  }
}

void FitTableRowsToWidth(const TList<TTableRow*>& rows, int32_t width, bool scale) {
  for (TTableRow* row : rows) {
    const int count = row->CellCount();
    // One unset edge respreads the whole row: three cells over 9000 from 0 end at 3000, 6000 and
    // 9000. A row without cells never gets to the division.
    if (std::any_of(row->Cells.begin(), row->Cells.end(), [](const TTableCell& c) { return c.RightEdge == Unset; })) {
      for (int i = 0; i < count; i++) {
        row->Cells[static_cast<size_t>(i)].RightEdge = row->LeftEdge + MulDiv(width, i + 1, count);
      }
      row->AvailableWidth = row->TargetWidth = width;
    }
  }
  // Tables that have become one were fitted apart, and keep their widths.
  for (int first = 0, next = 0; scale && first < rows.Count(); first = next) {
    while (next < rows.Count() && rows[next]->TargetWidth == rows[first]->TargetWidth) next++;
    // The span holds at least the row at first, which rows[0] relies on.
    ScaleToPreferredWidth(std::span(rows.begin() + first, rows.begin() + next), width);
  }
  for (TTableRow* row : rows) row->AvailableWidth = width;
}

const TTable::TCell& TTable::CellAt(int par) const {
  for (size_t i = lastAsked_; i < std::min(lastAsked_ + 2, Cells.size()); i++) {
    if (par < Cells[i].First || par > Cells[i].Last) continue;
    lastAsked_ = i;
    return Cells[i];
  }
  // Needs Cells in ascending order and not empty. With cells beginning at 10, 12 and 15, paragraph
  // 13 gets the one from 12; a paragraph before the first cell gets the first.
  const auto next =
      std::upper_bound(Cells.begin(), Cells.end(), par, [](int p, const TCell& c) { return p < c.First; });
  lastAsked_ = static_cast<size_t>(next - Cells.begin()) - (next == Cells.begin() ? 0 : 1);
  return Cells[lastAsked_];
}
