// Pictures and other shapes are chosen, moved and sized with the mouse. While that goes on, frames show what will be.
#include "document/view/ShapeDrawing.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/Options.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

constexpr int SnapReach = 5;                      // pixels from the margins, where a shape that is moved stops
constexpr int32_t MinScale = 5, MaxScale = 1000;  // percent of a picture's natural size

RECT OnSurface(const TShape& shape) {
  RECT rect = shape.GetPixelRect();
  if (shape.PlacedPage) OffsetRect(&rect, shape.PlacedPage->PixelRect.left, shape.PlacedPage->PixelRect.top);
  return rect;
}

}  // namespace

// Floating shapes: true when the click was for one of them.
bool TDocForm::ClickOnShape(const THitInfo& hit, bool adds) {
  if (ClickOnWrapOutline(hit, IsKeyDown(VK_CONTROL))) return true;
  if (hit.OnAnchorMark) {
    StartWork(mwAnchorMove);
    return true;
  }
  if (hit.ShapeHandle) {
    ResizeShapes(*hit.HandleShape, hit.ShapeHandle, OnSurface(*hit.HandleShape));
    return true;
  }
  if (!hit.Shape || hit.OnSelection) return false;
  const bool selected = Doc.SelectedShapes.Contains(hit.Shape);
  if (adds) {
    selected ? static_cast<void>(Doc.SelectedShapes.Remove(hit.Shape))
             : static_cast<void>(Doc.SelectedShapes.Add(hit.Shape));
    Doc.DropWrapEditingShape();
    Doc.Repaint();
  } else if (!selected) {
    SelectShape(hit.Shape);
    const int wrap = hit.Shape->GetWrapKind();
    if (GeneralOptions.FlagsDOff & goShowWrapPoints && (wrap == wkTight || wrap == wkThrough)) {
      Doc.WrapEditingShape = hit.Shape;
    }
  }
  draggedShapes_.clear();
  for (TShape* shape : Doc.SelectedShapes) draggedShapes_.push_back({shape, OnSurface(*shape), OnSurface(*shape)});
  shapeGrab_ = ViewToDocPixels(dragPoint_);
  if (!draggedShapes_.empty()) StartWork(mwShapeMove);
  return true;
}

// A point of the outline is moved, or taken away; a press between two points makes a new one.
bool TDocForm::ClickOnWrapOutline(const THitInfo& hit, bool removes) {
  if (hit.WrapVertex < 0 && hit.WrapSegment < 0) return false;
  TShape& shape = *Doc.WrapEditingShape;
  constexpr LONG All = WrapPolygonUnits;
  wrapPolygon_ = shape.Props.HasWrapPolygon() ? shape.Props.WrapPolygon
                                              : std::vector<POINT>{{All, 0}, {All, All}, {0, All}, {0, 0}};
  if (hit.WrapVertex >= 0 && removes) {
    if (wrapPolygon_.size() <= 3) return true;
    TShapeProps props = shape.Props;
    props.WrapPolygon = wrapPolygon_;
    props.WrapPolygon.erase(props.WrapPolygon.begin() + hit.WrapVertex);
    Doc.Do.FormatShapes({{&shape, props}});
    return true;
  }
  wrapPoint_ = static_cast<size_t>(hit.WrapVertex >= 0 ? hit.WrapVertex : hit.WrapSegment + 1);
  if (hit.WrapVertex < 0) {
    wrapPolygon_.insert(wrapPolygon_.begin() + static_cast<ptrdiff_t>(wrapPoint_), hit.ShapePoint);
  }
  draggedShapes_ = {{&shape, {}, {}}};
  StartWork(mwWrapPoint);
  return true;
}

void TDocForm::ResizeShapes(TShape& shape, int handle, const RECT& rect) {
  draggedShapes_ = {{&shape, rect, rect}};  // the one that is held comes first
  if (!shape.IsInline()) {
    for (TShape* other : Doc.SelectedShapes) {
      if (other != &shape) draggedShapes_.push_back({other, OnSurface(*other), OnSurface(*other)});
    }
  }
  dragHandle_ = handle;
  shapeGrab_ = ViewToDocPixels(dragPoint_);
  widthFactor_ = heightFactor_ = 1;
  StartWork(mwShapeResize);
}

void TDocForm::DragShapes(POINT point) {
  const POINT now = ViewToDocPixels(point);
  POINT by{now.x - shapeGrab_.x, now.y - shapeGrab_.y};
  HideCaretMarks();
  const RECT first = draggedShapes_[0].Start;
  if (work_ == mwWrapPoint) {
    THitInfo hit;
    HitWrapPolygon(point, hit);
    wrapPolygon_[wrapPoint_] = hit.ShapePoint;
    draggedShapes_[0].Now = {now.x - SnapReach, now.y - SnapReach, now.x + SnapReach, now.y + SnapReach};
  } else if (work_ == mwShapeMove) {
    // The edges of the text hold a shape that comes near.
    const TShape& shape = *draggedShapes_[0].Shape;
    if (shape.PlacedPage && !Doc.IsDraft()) {
      const TPage& page = *shape.PlacedPage;
      const TSideMargins sides = GetPageSideMargins(page.Section->PageSetup, page.PageIndex);
      const int left = page.PixelRect.left + Doc.TwipsToPixelsX(sides.Left);
      const int right = page.PixelRect.right - Doc.TwipsToPixelsX(sides.Right);
      const int reach = ScaleFrom96Dpi(SnapReach);
      if (std::abs(first.left + by.x - left) <= reach) by.x = left - first.left;
      if (std::abs(first.right + by.x - right) <= reach) by.x = right - first.right;
    }
    for (TDraggedShape& dragged : draggedShapes_) {
      dragged.Now = dragged.Start;
      OffsetRect(&dragged.Now, by.x, by.y);
    }
  } else {
    const bool left = dragHandle_ == 1 || dragHandle_ == 4 || dragHandle_ == 6, top = dragHandle_ <= 3;
    const bool wide = dragHandle_ != 2 && dragHandle_ != 7, high = dragHandle_ != 4 && dragHandle_ != 5;
    const double width = std::max<int>(1, first.right - first.left),
                 height = std::max<int>(1, first.bottom - first.top);
    widthFactor_ = wide ? std::max(0.0, (width + (left ? -by.x : by.x)) / width) : 1;
    heightFactor_ = high ? std::max(0.0, (height + (top ? -by.y : by.y)) / height) : 1;
    for (TDraggedShape& dragged : draggedShapes_) dragged.Now = GetResized(*dragged.Shape, dragged.Start);
    if (const TShape& shape = *draggedShapes_[0].Shape; shape.IsInline()) {
      const RECT size = draggedShapes_[0].Now;
      const auto percent = [&](int pixels, int32_t natural) {
        return std::to_string(MulDiv(Doc.PixelsToTwips(pixels), 100, std::max(1, natural))) + "%";
      };
      DocFormHost().ShowStatusText("Échelle : largeur = " + percent(size.right - size.left, shape.Props.NaturalWidth) +
                                   ", hauteur = " + percent(size.bottom - size.top, shape.Props.NaturalHeight));
    }
  }
  ToggleDragFrames();
}

// A rectangle on the surface, as the handle has made it.
RECT TDocForm::GetResized(const TShape& shape, const RECT& start) const {
  const RECT twips{0, 0, Doc.PixelsToTwips(start.right - start.left), Doc.PixelsToTwips(start.bottom - start.top)};
  const RECT sized = GetResizedRect(shape, twips, dragHandle_, widthFactor_, heightFactor_);
  return {start.left + Doc.TwipsToPixelsX(sized.left), start.top + Doc.TwipsToPixelsY(sized.top),
          start.left + Doc.TwipsToPixelsX(sized.right), start.top + Doc.TwipsToPixelsY(sized.bottom)};
}

// Drawn twice they vanish, so a painting of the document must find none.
void TDocForm::ToggleDragFrames() {
  const HDC dc = GetDrawingDC();
  const int saved = SaveDC(dc);
  IntersectClipRect(dc, ViewRect.left, ViewRect.top, ViewRect.right, ViewRect.bottom);
  const POINT origin = DocToViewPixels({0, 0});
  const auto draw = [&](RECT frame) {
    OffsetRect(&frame, origin.x, origin.y);
    DrawFocusRect(dc, &frame);
  };
  if (work_ == mwTableDrag) draw(tableDrag_.Frame);
  for (const TDraggedShape& dragged : draggedShapes_) draw(dragged.Now);
  RestoreDC(dc, saved);
  ReleaseDrawingDC(dc);
  framesShown_ = !framesShown_;
}

void TDocForm::HideCaretMarks() {
  if (framesShown_) ToggleDragFrames();
}

void TDocForm::DropShapes() {
  const std::vector<TDraggedShape> dragged = draggedShapes_;
  const bool outline = work_ == mwWrapPoint;
  const bool moves = work_ == mwShapeMove, changed = leftPressPoint_ && dragged[0].Now != dragged[0].Start;
  CancelMouse();
  if (!changed) return;
  TShape& held = *dragged[0].Shape;
  if (outline) {
    TShapeProps props = held.Props;
    props.WrapPolygon = wrapPolygon_;
    return Doc.Do.FormatShapes({{&held, props}});
  }
  if (held.IsInline()) {
    TShapeProps props = held.Props;
    const auto scale = [&](int pixels, int32_t natural) {
      return std::clamp(MulDiv(Doc.PixelsToTwips(pixels), 100, std::max(1, natural)), MinScale, MaxScale);
    };
    const RECT now = dragged[0].Now;
    props.UniformScale = false;
    props.ScaleX = scale(now.right - now.left, props.NaturalWidth);
    props.ScaleY = scale(now.bottom - now.top, props.NaturalHeight);
    return Doc.Do.FormatShapes({{&held, props}});
  }

  // On the page where the shape was let go; its anchor is the line there.
  int pageIndex = held.PlacedPage ? held.PlacedPage->PageIndex : 0;
  const POINT corner = DocToViewPixels({dragged[0].Now.left, dragged[0].Now.top});
  const THitInfo hit = HitTest(std::clamp(corner.x, ViewRect.left, ViewRect.right - 1),
                               std::clamp(corner.y, ViewRect.top, ViewRect.bottom - 1),
                               StorySet(Doc.EditedField ? stHeadersFooters : stMainText));
  if (moves && hit.Page >= 0 && hit.HasPos) pageIndex = hit.Page;
  const RECT& page = Doc.Pages[static_cast<size_t>(pageIndex)]->PixelRect;
  std::vector<TShapePlace> places;
  for (const TDraggedShape& shape : dragged) {
    RECT place = shape.Now;
    OffsetRect(&place, -page.left, -page.top);
    places.push_back({shape.Shape,
                      {Doc.PixelsToTwips(place.left), Doc.PixelsToTwips(place.top), Doc.PixelsToTwips(place.right),
                       Doc.PixelsToTwips(place.bottom)}});
  }
  TDocPos anchor = held.AnchorPar ? TDocPos{held.AnchorPar->GetIndex(), held.AnchorChar} : Doc.Caret;
  if (hit.HasPos && !Doc.IsInTable(hit.Pos.Par)) {
    const TLine& line = *Doc.Pars[hit.Pos.Par]->Lines[hit.Pos.Line];
    anchor = {hit.Pos.Par, line.Index == 0 ? 0 : line.FirstChar};
  }
  Doc.Do.PlaceShapes(places, moves ? &anchor : nullptr);
}

// ---- The anchor alone: the shapes stay where they are, and belong to another paragraph

void TDocForm::DragAnchor(const THitInfo& hit) {
  if (!hit.HasPos || hit.Pos.Par == Doc.DraggedAnchorPar || Doc.IsInTable(hit.Pos.Par)) return;
  if (Doc.GetStory(hit.Pos.Par) != Doc.GetStory(Doc.SelectedShapes[0]->AnchorPar->GetIndex())) return;
  Doc.DraggedAnchorPar = hit.Pos.Par;
  Doc.Repaint();
}

void TDocForm::DropAnchor() {
  const TDocPos anchor{Doc.DraggedAnchorPar, 0};
  CancelMouse();
  if (anchor.Par < 0 || anchor.Par == Doc.SelectedShapes[0]->AnchorPar->GetIndex()) return;
  Doc.Do.MoveShapeAnchors(TList<TShape*>(Doc.SelectedShapes), anchor);
}
