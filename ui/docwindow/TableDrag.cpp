// Tables are reshaped with the mouse: their handles move and scale them, a cell's borders set the width of its column
// and the height of its row, and the markers at their edges insert rows and columns.
#include "foundation/core/Host.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

constexpr int32_t SmallestCell = 180;  // twips

RECT OnSurface(const TBox& box) {
  const POINT corner = box.GetAbsolutePixelPos({0, 0});
  return {corner.x, corner.y, corner.x + box.PixelRect.right - box.PixelRect.left,
          corner.y + box.PixelRect.bottom - box.PixelRect.top};
}

// The boundaries of a row's cells, from its left edge on.
std::vector<int32_t> GetEdges(const TRowFormat& row) {
  std::vector<int32_t> edges{row.LeftEdge};
  for (const TTableCell& cell : row.Cells) edges.push_back(cell.RightEdge);
  return edges;
}

void SetEdges(TRowFormat& row, const std::vector<int32_t>& edges) {
  row.LeftEdge = edges[0];
  for (size_t i = 0; i < row.Cells.size(); i++) row.Cells[i].RightEdge = edges[i + 1];
}

int FindEdge(const std::vector<int32_t>& edges, int32_t x) {
  for (size_t i = 0; i < edges.size(); i++) {
    if (SameWidth(edges[i], x)) return static_cast<int>(i);
  }
  return -1;
}

// A height keeps its sense: exact, or the least. One that follows the text is only set when the row grows.
int32_t ChangeHeight(int32_t height, int32_t wanted, int32_t shown) {
  if (height < 0) return -wanted;
  return height > 0 || wanted > shown ? wanted : 0;
}

}  // namespace

bool TDocForm::ClickOnTable(const THitInfo& hit) {
  if (hit.Marker.Kind != TTableInsertMarker::None) {
    InsertAtMarker(hit);
    return true;
  }
  const bool handle = hit.OnTableMoveHandle || hit.OnTableSizeHandle;
  if ((!handle && !hit.CellBorder) || !hit.Table) return false;
  tableDrag_ = {};
  TTableDrag& drag = tableDrag_;
  drag.Par = hit.Table->FirstPar;
  Doc.LocateParEnd(Doc.GetTable(drag.Par).Last);
  drag.Bounds = drag.Frame = OnSurface(*hit.Table);
  shapeGrab_ = ViewToDocPixels(dragPoint_);
  for (TTableRow* row : Doc.GetTableRows(drag.Par)) drag.Rows.push_back(row);
  if (handle) {
    drag.Kind = hit.OnTableMoveHandle ? TTableDrag::Move : TTableDrag::Size;
    StartWork(mwTableDrag);
    return true;
  }

  const TCellBox& cell = *hit.BorderCell;
  const RECT rect = OnSurface(cell);
  TTableRow& row = *cell.Row;
  if (hit.CellBorder == THitInfo::BottomBorder) {
    drag.Kind = TTableDrag::RowHeight;
    drag.Rows = {&row};
    drag.Bounds = {drag.Bounds.left, rect.top, drag.Bounds.right, rect.bottom};
  } else {
    drag.Kind = TTableDrag::Column;
    const bool left = hit.CellBorder == THitInfo::LeftBorder;
    drag.Edge = left ? row.CellLeft(cell.CellIndex) : row.CellRight(cell.CellIndex);
    drag.Bounds.left = drag.Bounds.right = left ? rect.left : rect.right;
    // In a block of selected cells only their rows take part.
    if (Doc.HasSelection() && Doc.IsCellBlockSelection(Doc.Selection)) {
      std::erase_if(drag.Rows, [&](const TTableRow* other) {
        return std::none_of(Doc.Selection.begin(), Doc.Selection.end(), [&](const TFragment& part) {
          return IntersectFragments(part, other->RowRange).has_value();
        });
      });
    }
    std::erase_if(drag.Rows, [&](const TTableRow* other) { return FindEdge(GetEdges(*other), drag.Edge) < 0; });
    if (drag.Rows.empty()) return false;
    for (const TTableRow* other : drag.Rows) {
      const std::vector<int32_t> edges = GetEdges(*other);
      const auto at = static_cast<size_t>(FindEdge(edges, drag.Edge));
      if (at > 0) drag.Least = std::max(drag.Least, edges[at - 1] + SmallestCell);
      if (at + 1 < edges.size()) drag.Most = std::min(drag.Most, edges[at + 1] - SmallestCell);
    }
  }
  drag.Frame = drag.Bounds;
  StartWork(mwTableDrag);
  return true;
}

void TDocForm::DragTable(POINT point) {
  TTableDrag& drag = tableDrag_;
  const POINT now = ViewToDocPixels(point);
  const int32_t x = Doc.PixelsToTwips(now.x - shapeGrab_.x), y = Doc.PixelsToTwips(now.y - shapeGrab_.y);
  HideCaretMarks();
  drag.Frame = drag.Bounds;
  const auto moveX = [&](int32_t from, const TList<int32_t>& edges) {
    return SnapRulerPos(from + x, from, edges) - from;
  };
  switch (drag.Kind) {
    case TTableDrag::Move:
      drag.X = moveX(drag.Rows[0]->LeftEdge, {});
      OffsetRect(&drag.Frame, Doc.TwipsToPixelsX(drag.X), 0);
      break;
    case TTableDrag::Size: {
      const int32_t width = Doc.PixelsToTwips(drag.Bounds.right - drag.Bounds.left);
      const int32_t height = Doc.PixelsToTwips(drag.Bounds.bottom - drag.Bounds.top);
      const auto columns = static_cast<int32_t>(std::max<size_t>(1, drag.Rows[0]->Cells.size()));
      drag.X = std::max(x, columns * SmallestCell - width);
      drag.Y = std::max(y, SmallestCell - height);
      drag.Frame.right += Doc.TwipsToPixelsX(drag.X);
      drag.Frame.bottom += Doc.TwipsToPixelsY(drag.Y);
      break;
    }
    case TTableDrag::Column: {
      const TList<int32_t> edges = Doc.GetColumnEdges(Doc.GetTableRows(drag.Par), true);
      const int32_t most = IsKeyDown(VK_SHIFT) ? INT32_MAX : drag.Most;  // the cells behind go along
      const int32_t wanted = drag.Edge + moveX(drag.Edge, edges);
      drag.X = std::max(drag.Least, std::min(wanted, most)) - drag.Edge;
      OffsetRect(&drag.Frame, Doc.TwipsToPixelsX(drag.X), 0);
      break;
    }
    case TTableDrag::RowHeight:
      drag.Y = std::max(y, SmallestCell - Doc.PixelsToTwips(drag.Bounds.bottom - drag.Bounds.top));
      drag.Frame.bottom += Doc.TwipsToPixelsY(drag.Y);
      break;
  }
  InflateRect(&drag.Frame, drag.Kind == TTableDrag::Column ? 1 : 0, 0);
  ToggleDragFrames();
}

void TDocForm::DropTable() {
  const TTableDrag drag = tableDrag_;
  const bool moved = leftPressPoint_ && (drag.X != 0 || drag.Y != 0);
  const bool shift = IsKeyDown(VK_SHIFT), ctrl = IsKeyDown(VK_CONTROL);
  CancelMouse();
  if (!moved) return;
  const double widthFactor =
      1 + drag.X / std::max(1.0, double(Doc.PixelsToTwips(drag.Bounds.right - drag.Bounds.left)));
  const double heightFactor =
      1 + drag.Y / std::max(1.0, double(Doc.PixelsToTwips(drag.Bounds.bottom - drag.Bounds.top)));
  const auto scaled = [](int32_t value, double factor) { return static_cast<int32_t>(std::lround(value * factor)); };

  std::vector<std::pair<TTableRow*, TRowFormat>> rows;
  for (TTableRow* row : drag.Rows) {
    TRowFormat format = *row;
    std::vector<int32_t> edges = GetEdges(format);
    switch (drag.Kind) {
      case TTableDrag::Move:
        format.Alignment = 0;
        for (int32_t& edge : edges) edge += drag.X;
        break;
      case TTableDrag::Size: {
        format.PreferredWidth = 0;
        const int32_t left = edges[0];
        for (int32_t& edge : edges) edge = left + scaled(edge - left, widthFactor);
        if (drag.Y != 0) {
          const int32_t shown = GetRowHeight(drag.Par, *row);
          format.Height = ChangeHeight(format.Height, scaled(shown, heightFactor), shown);
        }
        break;
      }
      case TTableDrag::Column: {
        const auto at = static_cast<size_t>(FindEdge(edges, drag.Edge));
        const int32_t first = edges.front(), last = edges.back(), edge = edges[at];
        if (at == 0 || at + 1 == edges.size() || shift) format.PreferredWidth = 0;
        for (size_t i = 0; i < edges.size(); i++) {
          if (i == at || (shift && i > at)) {
            edges[i] += drag.X;
          } else if (ctrl && i < at) {  // the columns on both sides share the change
            edges[i] = first + scaled(edges[i] - first, 1 + double(drag.X) / std::max(1, edge - first));
          } else if (ctrl && i > at) {
            edges[i] = last - scaled(last - edges[i], 1 - double(drag.X) / std::max(1, last - edge));
          }
        }
        break;
      }
      case TTableDrag::RowHeight: {
        const int32_t shown = Doc.PixelsToTwips(drag.Bounds.bottom - drag.Bounds.top);
        format.Height = ChangeHeight(format.Height, shown + drag.Y, shown);
        break;
      }
    }
    SetEdges(format, edges);
    rows.emplace_back(row, std::move(format));
  }
  POINT mouse;
  GetCursorPos(&mouse);
  mouse = ScreenToClient(mouse);
  const POINT origin = Doc.GetTextViewOrigin();
  const POINT to{mouse.x - origin.x, mouse.y - origin.y};
  Doc.Do.FormatRows(drag.Par, std::move(rows), {to.x - Doc.TwipsToPixelsX(drag.X), to.y - Doc.TwipsToPixelsY(drag.Y)},
                    to);
}

// As it is shown; 0 when the row is on no page.
int32_t TDocForm::GetRowHeight(int par, const TTableRow& row) const {
  for (const TTable::TRow& entry : Doc.GetTable(par).Rows) {
    if (entry.Row != &row) continue;
    const TPar& first = *Doc.Pars[entry.First];
    TCellBox* cell = first.IsPlaced() ? first.Lines[0]->Box->GetCellBox() : nullptr;
    return cell ? cell->Height() : 0;
  }
  return 0;
}

// ---- Markers: beside the top of a row, and above the boundary of two columns

void TDocForm::HitTableMarker(POINT point, THitInfo& hit) {
  constexpr int Reach = 3, Size = 20;
  TTableInsertMarker& marker = hit.Marker;
  const POINT view = DocToViewPixels(point);
  if (Doc.TableInsertMarker.Kind != TTableInsertMarker::None && hit.Table == Doc.CurrentTableBox &&
      PtInRect(&Doc.TableInsertMarker.Rect, view)) {
    marker = Doc.TableInsertMarker;  // it stays while the mouse is on its button
    return;
  }
  TTableBox& table = *hit.Table;
  const auto atRow = [&](const RECT& cell, int y, TTableRow* row) {
    if (std::abs(y - point.y) > Reach || point.x > cell.left || cell.left - point.x > Reach) return false;
    const POINT corner = DocToViewPixels({cell.left, y});
    marker.Kind = TTableInsertMarker::Row;
    marker.Rect = {corner.x - Size, corner.y - Size / 2, corner.x, corner.y + Size / 2};
    marker.TableRow = row;
    return true;
  };
  for (const TTableBox::TRow& row : table.Rows) {
    if (row.Cells.empty()) continue;
    const RECT first = OnSurface(*row.Cells[0]);
    if (atRow(first, first.top, row.Cells[0]->Row)) return;
  }
  if (table.Rows.empty() || table.Rows.back().Cells.empty()) return;
  const TTableBox::TRow& last = table.Rows.back();
  const RECT corner = OnSurface(*last.Cells[0]);
  if (table.Has(bfTableEnd) && atRow(corner, corner.bottom, nullptr)) {
    marker.Length = OnSurface(*last.Cells.back()).right - corner.left + 2;
    return;
  }
  for (TCellBox* cell : table.Rows[0].Cells) {
    const RECT rect = OnSurface(*cell);
    if (point.y > rect.top || rect.top - point.y > Reach) continue;
    for (const bool left : {true, false}) {
      const LONG x = left ? rect.left : rect.right;
      if (std::abs(x - point.x) > Reach || (left && cell->CellIndex > 0)) continue;
      int32_t from, to;
      cell->GetExtent(from, to);
      const POINT top = DocToViewPixels({x, rect.top});
      marker.Kind = TTableInsertMarker::Column;
      marker.Rect = {top.x - Size / 2, top.y - Size, top.x + Size / 2, top.y};
      marker.Edge = left ? from : to;
      return;
    }
  }
}

void TDocForm::InsertAtMarker(const THitInfo& hit) {
  Doc.TableInsertMarker = {};
  Doc.Do.InsertAtTableMarker(hit.Table->FirstPar, hit.Marker);
}
