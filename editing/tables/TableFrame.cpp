/*
 * Notes for each side of a table the line along its edge and the commonest one between its cells,
 * and puts lines back in their places once the grid has changed. The constructor must run before
 * the change, since it takes what is outermost then as the frame. The other methods read those
 * notes and write borders into the draft; a side without a uniform, heavier edge they leave alone.
 */
#include "editing/tables/TableFrame.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "editing/tables/TableDraft.h"

namespace {

constexpr TBorderSide Sides[] = {sideLeft, sideTop, sideRight, sideBottom};

// A merged cell has the line of its last row.
bool ReachesBottom(const TTableDraft& table, int row, int cell) {
  // The merge is followed down by its right edge. Of three rows, a cell in row 1 that row 2
  // continues reaches the bottom, but one above it in row 0 does not.
  const int32_t right = table.Format(row).CellRight(cell);
  while (++row < table.RowCount()) {
    const TRowFormat& below = table.Format(row);
    cell = below.FindColumn(right);
    if (cell < 0 || !below.Cells[static_cast<size_t>(cell)].IsMergeContinuation()) return false;
  }
  return true;
}

bool IsOuter(const TTableDraft& table, int row, int cell, TBorderSide side) {
  switch (side) {
    case sideLeft:
      return cell == 0;
    case sideTop:
      return row == 0;
    case sideRight:
      return cell == table.Format(row).CellCount() - 1;
    default:
      return ReachesBottom(table, row, cell);
  }
}

template <class TVisit>
void ForEachLine(const TTableDraft& table, TBorderSide side, TVisit visit) {
  for (int r = 0; r < table.RowCount(); r++) {
    for (int c = 0; c < table.Format(r).CellCount(); c++)
      visit(r, c, table.Format(r).Cells[static_cast<size_t>(c)].Borders[side], IsOuter(table, r, c, side));
  }
}

}  // namespace

TTableFrame::TTableFrame(const TTableDraft& table) {
  for (const TBorderSide side : Sides) {
    std::vector<std::pair<TBorder, int>> inner;  // how often each is there
    std::vector<TBorder> outer;
    ForEachLine(table, side, [&](int, int, const TBorder& line, bool isOuter) {
      if (isOuter) return outer.push_back(line);
      const auto known = std::ranges::find(inner, line, &std::pair<TBorder, int>::first);
      if (known == inner.end())
        inner.emplace_back(line, 1);
      else
        known->second++;
    });
    // A single column has no inner left or right lines: such a side keeps IsHeavier false.
    if (inner.empty() || outer.empty()) continue;
    TSide& frame = sides_[side];
    frame.Outer = outer[0];
    // Of four thin lines and two medium ones, the thin one wins; on a tie, the one met first.
    frame.Inner = std::ranges::max_element(inner, {}, &std::pair<TBorder, int>::second)->first;
    frame.IsHeavier =
        std::ranges::count(outer, outer[0]) == std::ssize(outer) && CompareBorderWeight(frame.Inner, frame.Outer) < 0;
    frame.IsAlone = std::ranges::find(inner, frame.Outer, &std::pair<TBorder, int>::first) == inner.end();
  }
}

void TTableFrame::Settle(TTableDraft& table) const {
  for (const TBorderSide side : Sides) {
    const TSide& frame = sides_[side];
    if (!frame.IsHeavier) continue;
    // Collected first, because the walk reads rows through Format, while Cell takes them apart.
    std::vector<std::pair<TCellRef, bool>> changed;
    ForEachLine(table, side, [&](int r, int c, const TBorder& line, bool isOuter) {
      const bool lacks = isOuter && CompareBorderWeight(line, frame.Outer) < 0;
      // When a column comes in at the left, the former first cells now lie inside and give up the
      // frame's line. Without IsAlone an inner cell may have had that line before, so it stays.
      if (lacks || (!isOuter && frame.IsAlone && line == frame.Outer)) changed.push_back({{r, c}, isOuter});
    });
    for (const auto& [cell, isOuter] : changed) table.Cell(cell).Borders[side] = isOuter ? frame.Outer : frame.Inner;
  }
}

void TTableFrame::Leave(TTableDraft& table) const {
  for (int r = 0; r < table.RowCount(); r++) {
    const int last = table.Format(r).CellCount() - 1;
    for (const auto& [side, cell] : {std::pair(sideLeft, 0), {sideRight, last}}) {
      TBorder& line = table.Cell({r, cell}).Borders[side];
      if (sides_[side].IsHeavier && sides_[side].IsAlone) line = sides_[side].Inner;
    }
  }
}

// Both row - 1 and row must exist. Unlike Settle, this replaces heavier lines too.
void TTableFrame::Close(TTableDraft& table, int row) const {
  const auto close = [&](int edge, TBorderSide side) {
    for (int c = 0; sides_[side].IsHeavier && c < table.Format(edge).CellCount(); c++)
      table.Cell({edge, c}).Borders[side] = sides_[side].Outer;
  };
  close(row - 1, sideBottom);
  close(row, sideTop);
}
