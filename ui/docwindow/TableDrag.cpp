/*
 * Turns a mouse drag on a table's handles or cell borders into new row formats. Start picks the
 * kind of drag from the hit and notes where the mouse began. With each move, MoveTo converts the
 * distance from there to twips, and Limit snaps and trims it into way_, from which GetMarks draws.
 * The rows stay as they were until Commit, where GetChangedRows works out their formats from way_
 * and hands them over in one step.
 */
#include "ui/docwindow/TableDrag.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/tables/TableSelection.h"
#include "platform/Keys.h"

namespace {

// Serves as the least height of a dragged row too, not only as a width.
constexpr int32_t SmallestCell = 180;  // twips

int32_t Scaled(int32_t value, double factor) { return static_cast<int32_t>(std::lround(value * factor)); }

// Like std::clamp, but what stands beyond a limit already may stay there.
int32_t Within(int32_t way, int32_t least, int32_t most) {
  // Pulling both limits to 0 also keeps them in order, as std::clamp requires. With limits of 80
  // and 500, a way of -20 gives 0 and one of 30 stays 30, so a cell that is too narrow can't
  // shrink but may grow by any amount up to 500.
  return std::clamp(way, std::min(least, 0), std::max(most, 0));
}

// The boundaries of a row's cells, from its left edge on.
using TEdges = std::vector<int32_t>;

// Holds one entry more than the row has cells: cell i lies between edges i and i + 1.
TEdges GetEdges(const TRowFormat& row) {
  TEdges edges{row.LeftEdge};
  for (const TTableCell& cell : row.Cells) edges.push_back(cell.RightEdge);
  return edges;
}

// The row comes by value, so only a copy changes. There must be one edge more than there are
// cells.
TRowFormat WithEdges(TRowFormat row, const TEdges& edges) {
  row.LeftEdge = edges[0];
  for (size_t i = 0; i < row.Cells.size(); i++) row.Cells[i].RightEdge = edges[i + 1];
  return row;
}

// A height keeps its sense: exact, or the least. One that follows the text is only set when the row grows.
int32_t ChangeHeight(int32_t height, int32_t wanted, int32_t shown) {
  // Below 0 is exact, above 0 the least, and 0 follows the text. Shown at 300, a row with 0
  // becomes 400 when 400 is wanted but stays 0 for 250; one with -300 becomes -250.
  if (height < 0) return -wanted;
  return height > 0 || wanted > shown ? wanted : 0;
}

// ---- The handles

class THandleDrag : public TTableDrag {
 public:
  THandleDrag(TDoc& doc, TTableBox& table, bool sizes) : TTableDrag(doc, table), sizes_(sizes) {
    const TBox& container = *table.GetTextContainer();
    const int32_t x = table.GetTwipsOrigin({0, 0}, &container).x;
    const RECT& cells = table.CellsRect;
    width_ = cells.right - cells.left;
    height_ = cells.bottom - cells.top;
    shownLeft_ = cells.left - table.Margins.left;
    // Rows may be indented differently and differ in their number of cells. The leftmost edge is
    // the fixed point for moving and scaling; the highest count decides how narrow the table may
    // get.
    for (const TTableRow* row : doc.GetTableRows(par_)) {
      storedLeft_ = std::min(storedLeft_, row->LeftEdge);
      mostCells_ = std::max(mostCells_, row->CellCount());
    }
    // The text of its first cells may begin where other text does.
    const int32_t padding = doc.GetTableRows(par_)[0]->CellPaddingAt(0, sideLeft);
    // Both rooms are measured to the container's margins from the cells as shown, and the padding
    // is granted on the right as well.
    roomLeft_ = x + cells.left - container.Margins.left + padding;
    roomRight_ = container.Width() - container.Margins.right - (x + cells.right) + padding;
  }

  bool IsHorizontal() const override { return !sizes_; }
  TDragMarks GetMarks() const override {
    RECT frame = rect_;
    // Moving shifts both sides, sizing only the right one and the bottom. Limit gives a move no
    // height, so the bottom then stays.
    if (!sizes_) frame.left += doc_.TwipsToPixelsX(way_.x);
    frame.right += doc_.TwipsToPixelsX(way_.x);
    frame.bottom += doc_.TwipsToPixelsY(way_.y);
    InflateRect(&frame, 2, 2);
    return {.Frames = {frame}};
  }

 protected:
  POINT Limit(POINT way) override {
    // Positions snap, not distances: the way is added to the old position and taken off again
    // afterwards.
    const auto snapped = [](int32_t from, int32_t by) { return SnapRulerPos(from + by, from, {}) - from; };
    if (!sizes_) return {Within(snapped(shownLeft_, way.x), -roomLeft_, roomRight_), 0};
    const int32_t page = doc_.GetPageSetupSection(par_)->PageSetup.Height;
    // Every cell of the fullest row keeps the smallest width on average: four cells in a table
    // 3000 wide allow -2280. The height stays between SmallestCell and a page more than that.
    return {Within(snapped(shownLeft_ + width_, way.x), mostCells_ * SmallestCell - width_, roomRight_),
            Within(snapped(height_, way.y), SmallestCell - height_, SmallestCell - height_ + page)};
  }

  TRowFormats GetChangedRows() const override {
    const std::vector<TRowHeights> heights = doc_.MeasureRowHeights(par_);
    const int32_t highest = doc_.GetPageSetupSection(par_)->PageSetup.TextHeight();
    int32_t total = 0;
    for (const TRowHeights& height : heights) total += height.Mean();
    TRowFormats rows;
    for (TTableRow* row : doc_.GetTableRows(par_)) {
      TEdges edges = GetEdges(*row);
      for (int32_t& edge : edges) {
        // Sizing scales around the leftmost stored edge: with that at 0 and a width of 4000, a way
        // of 400 takes an edge from 1000 to 1100. Moving starts from the shown place instead: an
        // edge at 900, stored left -100, shown left 2000 and a way of 300 give 3300.
        edge = sizes_ ? storedLeft_ + Scaled(edge - storedLeft_, 1 + double(way_.x) / std::max(1, width_))
                      : edge - storedLeft_ + shownLeft_ + way_.x;
      }
      TRowFormat format = WithEdges(*row, edges);
      // The edges now hold the shown place themselves, so an alignment must not shift them once
      // more.
      if (!sizes_) format.Alignment = 0;
      // An old preferred width would contradict the scaled edges. A drag straight down leaves it
      // alone.
      if (sizes_ && way_.x != 0) format.PreferredWidth = 0;
      // The count of rows done so far is the index of this one, so each pass must append exactly
      // one. Rows measured at 0 keep their height. Of 1200 in all, a way of 300 makes a row of 400
      // into 500.
      if (const int32_t shown = heights[rows.size()].Mean(); way_.y != 0 && shown > 0) {
        const int32_t wanted =
            std::clamp(Scaled(shown, 1 + double(way_.y) / std::max(1, total)), 1, std::max(1, highest));
        // Unlike in ChangeHeight, a row that follows its text gets a least height here even when
        // the table shrinks.
        format.Height = format.Height < 0 ? -wanted : wanted;
      }
      rows.emplace_back(row, std::move(format));
    }
    return rows;
  }

 private:
  const bool sizes_;
  int32_t width_, height_;
  int32_t shownLeft_, storedLeft_ = INT32_MAX;  // they differ when the table is centred, or at the right
  int32_t roomLeft_, roomRight_;
  int mostCells_ = 1;
};

// ---- The bottom of a cell: that of the last row it spans

class TRowHeightDrag : public TTableDrag {
 public:
  TRowHeightDrag(TDoc& doc, TTableBox& box, const TCellBox& cell) : TTableDrag(doc, box), y_(GetBoxRect(cell).bottom) {
    const TTable& table = doc.GetTable(par_);
    size_t index = static_cast<size_t>(cell.Row->RowNumber);
    // Cells that a merge joins share the index of their origin in table.Cells. If a cell of row 2
    // is the origin of others in rows 3 and 4, the loop ends with row 4, whose height then
    // changes.
    const int origin = table.Rows[index].FirstCell + cell.CellIndex;
    for (const TTable::TCell& other : table.Cells) {
      if (other.Origin == origin) index = std::max(index, static_cast<size_t>(other.Row));
    }
    row_ = table.Rows[index].Row;
    shown_ = doc.MeasureRowHeights(par_)[index].Mean();
    if (shown_ == 0) shown_ = std::max(SmallestCell, std::abs(row_->Height));  // all its cells are merged
  }

  bool IsHorizontal() const override { return false; }
  TDragMarks GetMarks() const override { return {.Lines = {{false, y_ + doc_.TwipsToPixelsY(way_.y)}}}; }

 protected:
  POINT Limit(POINT way) override {
    const int32_t page = doc_.GetPageSetupSection(par_)->PageSetup.TextHeight();
    // The new height lies between SmallestCell and the text height of a page, unless the row was
    // beyond these already.
    return {0, Within(SnapRulerPos(shown_ + way.y, shown_, {}) - shown_, SmallestCell - shown_, page - shown_)};
  }

  TRowFormats GetChangedRows() const override {
    TRowFormat format = *row_;
    format.Height = ChangeHeight(format.Height, shown_ + way_.y, shown_);
    return {{row_, format}};
  }

 private:
  const int y_;
  TTableRow* row_;
  int32_t shown_;
};

// ---- The side of a cell. With Shift the cells behind it go along; with Ctrl those on each side share the change.

class TColumnDrag : public TTableDrag {
 public:
  TColumnDrag(TDoc& doc, TTableBox& box, const TCellBox& cell, bool left)
      : TTableDrag(doc, box),
        x_(left ? GetBoxRect(cell).left : GetBoxRect(cell).right),
        edge_(left ? cell.Row->CellLeft(cell.CellIndex) : cell.Row->CellRight(cell.CellIndex)),
        snapEdges_(doc.GetColumnEdges(doc.GetTableRows(par_), true)) {
    // Needs edge_, and fills rows_ and cutsMerge_, which are initialised only after the members in
    // the list above.
    TakeRows();
  }
  // Must hold before the drag is used, since AreRowsFlush reads the first row.
  bool HasRows() const { return !rows_.empty(); }

  bool IsHorizontal() const override { return true; }
  TDragMarks GetMarks() const override { return {.Lines = {{true, x_ + doc_.TwipsToPixelsX(way_.x)}}}; }

 protected:
  POINT Limit(POINT way) override {
    // The keys are read at each move, so the mode may change on the way; Shift wins over Ctrl.
    // GetChangedRows relies on the mode that way_ was last limited for.
    mode_ = IsKeyDown(VK_SHIFT) ? Push : IsKeyDown(VK_CONTROL) ? Share : Plain;
    // Where a merge reaches into rows that stay as they are, only the border itself moves. Sharing
    // also needs rows with common outer edges.
    if (cutsMerge_ || (mode_ == Share && !AreRowsFlush())) mode_ = Plain;
    int32_t least = -doc_.PixelsToTwips(x_), most = doc_.PixelsToTwips(doc_.ViewWidth - x_);
    for (const TRow& row : rows_) {
      // The tightest row decides for all. At a row's outer left edge no cell shrinks on the way
      // left, and in Push mode none does on the way right, so there only the view's sides limit
      // the border.
      if (row.At > 0) least = std::max(least, -GetRoom(row, GetGivers(row, true)));
      if (row.At < row.Row->CellCount() && mode_ != Push) most = std::min(most, GetRoom(row, GetGivers(row, false)));
    }
    return {Within(SnapRulerPos(edge_ + way.x, edge_, snapEdges_) - edge_, least, most), 0};
  }

  TRowFormats GetChangedRows() const override {
    TRowFormats changed;
    for (const TRow& row : rows_) {
      TEdges edges = GetEdges(*row.Row);
      const auto at = static_cast<size_t>(row.At);
      for (size_t i = at; i < (mode_ == Push ? edges.size() : at + 1); i++) edges[i] += way_.x;
      // The outer edges stay and the others are rebuilt inwards from both sides; the cells next to
      // the border absorb the rounding. Widths 1000 and 2000 before it and 3000 behind become
      // 1100, 2200 and 2700 for a way of 300.
      if (mode_ == Share) {
        for (size_t i = 1; i < at; i++) edges[i] = edges[i - 1] + GetNewWidth(row, int(i) - 1);
        for (size_t i = edges.size() - 1; i > at + 1; i--) edges[i - 1] = edges[i] - GetNewWidth(row, int(i) - 1);
      }
      TRowFormat format = WithEdges(*row.Row, edges);
      // Only these cases change the width of the whole row; an inner border just shifts it between
      // cells.
      if (at == 0 || at + 1 == edges.size() || mode_ == Push) format.PreferredWidth = 0;
      changed.emplace_back(row.Row, std::move(format));
    }
    return changed;
  }

 private:
  struct TRow {
    TTableRow* Row;
    int At;                     // the cells before the border
    std::vector<int> Selected;  // of its cells
    int32_t Width(int cell) const { return Row->CellRight(cell) - Row->CellLeft(cell); }
  };

  // The rows that have the border; in a block of selected cells only its rows, and those that merges join to them.
  void TakeRows() {
    // Cells selected in another table don't narrow the choice of rows.
    const bool block = doc_.HasSelection() && IsCellBlockSelection(doc_, doc_.Selection) &&
                       doc_.GetTable(GetFirstSelectedPar(doc_)).First == par_;
    const std::vector<TCellRef> selected = block ? GetSelectedCellRefs(doc_) : std::vector<TCellRef>();
    const TTable& table = doc_.GetTable(par_);
    std::vector<TRow> all;
    for (const TTable::TRow& row : table.Rows) {
      const TEdges edges = GetEdges(*row.Row);
      const auto found = std::ranges::find_if(edges, [&](int32_t edge) { return SameWidth(edge, edge_); });
      // Edge i has i cells before it, so the index serves as At; -1 marks a row without this
      // border.
      all.push_back({row.Row, found == edges.end() ? -1 : static_cast<int>(found - edges.begin())});
    }
    for (const TCellRef cell : selected) all[static_cast<size_t>(cell.Row)].Selected.push_back(cell.Index);

    // Tells whether a row hangs on the one above, through a merged cell on either side of the
    // border.
    const auto continues = [](const TRow& row) {
      const auto is = [&](int cell) {
        return cell >= 0 && cell < row.Row->CellCount() &&
               row.Row->Cells[static_cast<size_t>(cell)].IsMergeContinuation();
      };
      return row.At >= 0 && (is(row.At - 1) || is(row.At));
    };
    std::vector<bool> taken(all.size());
    for (auto first = all.begin(); first != all.end();) {
      // A run of rows joined by merges is taken or left as a whole. If only row 1 is selected and
      // row 2 continues a merge at the border, both are taken.
      const auto end = std::find_if_not(first + 1, all.end(), continues);
      const bool takes = std::any_of(first, end, [&](const TRow& row) { return !block || !row.Selected.empty(); });
      for (; first != end; ++first) {
        if (!takes || first->At < 0) continue;
        rows_.push_back(*first);
        taken[static_cast<size_t>(first - all.begin())] = true;
      }
    }
    // Finds merges with one end in a taken row and the other in a row left out.
    for (const TTable::TCell& cell : table.Cells) {
      cutsMerge_ |=
          taken[static_cast<size_t>(cell.Row)] != taken[static_cast<size_t>(table.Cells[size_t(cell.Origin)].Row)];
    }
    // Selected columns count only if they are the same in all the rows; otherwise Share spreads
    // the change over all cells of a side.
    const bool columns = std::ranges::all_of(rows_, [&](const TRow& row) { return row.Selected == rows_[0].Selected; });
    for (TRow& row : rows_) {
      if (!columns) row.Selected.clear();
    }
  }

  bool AreRowsFlush() const {
    const TEdges first = GetEdges(*rows_[0].Row);
    return std::ranges::all_of(rows_, [&](const TRow& row) {
      return SameWidth(row.Row->LeftEdge, first.front()) && SameWidth(GetEdges(*row.Row).back(), first.back());
    });
  }

  // The cells on one side whose widths change.
  std::vector<int> GetGivers(const TRow& row, bool before) const {
    // The caller must know that there is a cell on that side: At is 0 at the left edge and the
    // cell count at the right one.
    if (mode_ != Share) return {before ? row.At - 1 : row.At};
    std::vector<int> all, selected;
    for (int cell = before ? 0 : row.At; cell < (before ? row.At : row.Row->CellCount()); cell++) {
      all.push_back(cell);
      if (std::ranges::count(row.Selected, cell)) selected.push_back(cell);
    }
    return selected.empty() ? all : selected;
  }

  static int32_t Sum(const TRow& row, const std::vector<int>& cells) {
    int32_t sum = 0;
    for (const int cell : cells) sum += row.Width(cell);
    return sum;
  }

  // What they can give until the narrowest is as small as a cell gets.
  static int32_t GetRoom(const TRow& row, const std::vector<int>& cells) {
    // All shrink by one factor, so the narrowest sets the limit. Widths 360 and 720 can give 540
    // of their 1080, which leaves 180 and 360. A cell below the minimum makes the room negative,
    // which Within turns into 0.
    int32_t narrowest = INT32_MAX;
    for (const int cell : cells) narrowest = std::min(narrowest, row.Width(cell));
    return Sum(row, cells) - MulDiv(Sum(row, cells), SmallestCell, std::max(1, narrowest));
  }

  int32_t GetNewWidth(const TRow& row, int cell) const {
    const bool before = cell < row.At;
    const std::vector<int> givers = GetGivers(row, before);
    if (!std::ranges::count(givers, cell)) return row.Width(cell);
    return Scaled(row.Width(cell), 1 + double(before ? way_.x : -way_.x) / std::max(1, Sum(row, givers)));
  }

  const int x_;
  const int32_t edge_;  // as the rows have it
  const TList<int32_t> snapEdges_;
  std::vector<TRow> rows_;
  bool cutsMerge_ = false;  // a cell of these rows reaches into others
  enum { Plain, Push, Share } mode_ = Plain;
};

}  // namespace

TTableDrag::TTableDrag(TDoc& doc, const TTableBox& table)
    : doc_(doc), par_(table.FirstPar), rect_(table.CellsPixelRect) {
  const POINT corner = table.GetAbsolutePixelPos({0, 0});
  OffsetRect(&rect_, corner.x, corner.y);
}

std::unique_ptr<TTableDrag> TTableDrag::Start(TDoc& doc, const THitInfo& hit, POINT point) {
  if (!hit.Table) return nullptr;
  std::unique_ptr<TTableDrag> drag;
  if (hit.OnTableMoveHandle || hit.OnTableSizeHandle) {
    drag = std::make_unique<THandleDrag>(doc, *hit.Table, !hit.OnTableMoveHandle);
  } else if (hit.CellBorder == THitInfo::BottomBorder) {
    drag = std::make_unique<TRowHeightDrag>(doc, *hit.Table, *hit.BorderCell);
  } else if (hit.CellBorder) {
    auto column =
        std::make_unique<TColumnDrag>(doc, *hit.Table, *hit.BorderCell, hit.CellBorder == THitInfo::LeftBorder);
    // Without a row that has this border there is no drag.
    if (column->HasRows()) drag = std::move(column);
  }
  if (!drag) return nullptr;
  drag->start_ = point;
  const bool handle = hit.OnTableMoveHandle || hit.OnTableSizeHandle;
  // The caret is to go to the end of the dragged cell's last line, or of the table's on this page
  // for a handle or a cell without lines. BorderCell is not read for handles.
  const TLine* last = handle ? nullptr : hit.BorderCell->LastLine();
  if (!last) last = hit.Table->LastLine();
  drag->caret_ = {last->Par->GetIndex(), last->FirstChar + last->CharIndexAtX(INT32_MAX)};
  return drag;
}

void TTableDrag::MoveTo(POINT point) {
  // Measured from the start each time, so rounding doesn't add up and going back gives 0 again.
  way_ = Limit({doc_.PixelsToTwips(point.x - start_.x), doc_.PixelsToTwips(point.y - start_.y)});
}

void TTableDrag::Commit() {
  if (way_ == POINT{0, 0}) return;
  const POINT end{start_.x + doc_.TwipsToPixelsX(way_.x), start_.y + doc_.TwipsToPixelsY(way_.y)};
  const TFlagScope still(doc_, {sfNoCaretScroll});
  // A selection that starts in this table survives, so a block of cells stays selected; otherwise
  // the caret moves to the dragged place before the rows change.
  const bool selected = doc_.HasSelection() && PosInFragment(doc_.GetSelStartPos(), doc_.GetTableRange(par_));
  if (!selected) doc_.SetCaretAt(caret_.Par, caret_.Offset, INT32_MAX, cfClearSelection);
  doc_.Do.FormatRows(par_, GetChangedRows(), start_, end);
}
