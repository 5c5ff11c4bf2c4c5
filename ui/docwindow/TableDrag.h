// A table while its handles or the borders of its cells are dragged. Only marks move on the way; the rows change when
// the button is released, in one step. Points are on the surface.
#pragma once

#include <memory>

#include "formats/Document.h"
#include "ui/docwindow/DragMarks.h"
#include "ui/docwindow/HitTest.h"

class TTableDrag {
 public:
  static std::unique_ptr<TTableDrag> Start(TDoc& doc, const THitInfo& hit, POINT point);  // null: nothing to drag there
  virtual ~TTableDrag() = default;

  void MoveTo(POINT point);
  void Commit();
  virtual TDragMarks GetMarks() const = 0;
  virtual bool IsHorizontal() const = 0;  // it only goes left and right
  RECT GetTableRect() const { return rect_; }

 protected:
  TTableDrag(TDoc& doc, const TTableBox& table);
  virtual POINT Limit(POINT way) = 0;  // how far it goes, when the mouse went so far
  virtual TRowFormats GetChangedRows() const = 0;

  TDoc& doc_;
  const int par_;  // the table's first
  RECT rect_;      // round its cells on this page
  POINT way_{};    // twips

 private:
  POINT start_{};
  TDocPos caret_;  // goes there, to what was dragged
};
