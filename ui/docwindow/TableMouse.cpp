// Tables are reshaped with the mouse: their handles move and scale them, a cell's borders set the width of its column
// and the height of its row, and the markers at their edges insert rows and columns.
#include "editing/Actions.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/TableDrag.h"

bool TDocForm::ClickOnTable(const THitInfo& hit) {
  if (hit.Marker.Kind != TTableInsertMarker::None) {
    InsertAtMarker(hit);
    return true;
  }
  tableDrag_ = TTableDrag::Start(Doc, hit, ViewToDocPixels(dragPoint_));
  if (!tableDrag_) return false;
  StartWork(mwTableDrag);
  ShowDragMarks(tableDrag_->GetMarks());
  return true;
}

void TDocForm::DragTable(POINT point) {
  tableDrag_->MoveTo(ViewToDocPixels(point));
  ShowDragMarks(tableDrag_->GetMarks());
}

void TDocForm::DropTable() {
  const std::unique_ptr<TTableDrag> drag = std::move(tableDrag_);
  CancelMouse();
  drag->Commit();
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
    const RECT first = GetBoxRect(*row.Cells[0]);
    if (atRow(first, first.top, row.Cells[0]->Row)) return;
  }
  if (table.Rows.empty() || table.Rows.back().Cells.empty()) return;
  const TTableBox::TRow& last = table.Rows.back();
  const RECT corner = GetBoxRect(*last.Cells[0]);
  if (table.Has(bfTableEnd) && atRow(corner, corner.bottom, nullptr)) {
    marker.Length = GetBoxRect(*last.Cells.back()).right - corner.left + 2;
    return;
  }
  for (TCellBox* cell : table.Rows[0].Cells) {
    const RECT rect = GetBoxRect(*cell);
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
