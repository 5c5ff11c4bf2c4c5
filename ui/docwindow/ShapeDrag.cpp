// Pictures and other shapes are chosen, moved and sized with the mouse. While that goes on, frames show what will be.
#include "document/model/ShapeSize.h"
#include "document/model/StateFlags.h"
#include "document/view/ShapeDrawing.h"
#include "editing/Actions.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/GeneralOptions.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

// Lets the mouse choose, move and size shapes, edit a wrap outline and carry an anchor to another
// paragraph. A click goes through ClickOnShape, which starts a mouse work; HoldShapes then notes
// each shape with its start rectangle and a current one, the held shape first. Moves change the
// current rectangles and draw frames, leaving the shapes as they are; DropShapes and DropAnchor
// copy this state, end the mouse work and then make the change through Doc.Do. Mouse points are
// pixels of the document's surface, while the rectangles are twips relative to a page.
constexpr int32_t MinScale = 5, MaxScale = 1000;  // percent of a picture's natural size

int32_t Width(const RECT& rect) { return rect.right - rect.left; }
int32_t Height(const RECT& rect) { return rect.bottom - rect.top; }

// Where a shape of this size has its left or top when it touches an edge of a box or of its text, from either side.
void CollectSnapPlaces(const TBox& box, SIZE size, TList<int32_t>& lefts, TList<int32_t>& tops) {
  const POINT corner = box.GetTwipsOrigin({0, -box.Page->TopCut}, box.Page);
  for (const int32_t x : {0, box.Margins.left, box.Width() - box.Margins.right, box.Width()}) {
    lefts.Add(corner.x + x);
    lefts.Add(corner.x + x - size.cx);
  }
  for (const int32_t y : {0, box.Margins.top, box.Height() - box.Margins.bottom, box.Height()}) {
    tops.Add(corner.y + y);
    tops.Add(corner.y + y - size.cy);
  }
  for (const TBox* child : box) CollectSnapPlaces(*child, size, lefts, tops);
}

int32_t GetScale(int32_t length, int32_t natural) {
  // A picture 2250 wide with a natural width of 3000 gives 75. A natural size of 0 counts as 1, so
  // there is no division by zero.
  return std::clamp(MulDiv(length, 100, std::max(1, natural)), MinScale, MaxScale);
}

TDocPos GetAnchor(const TShape& shape) { return {shape.AnchorPar->GetIndex(), shape.AnchorChar}; }

// As when it is clicked: what is pasted then stands near it.
void FollowAnchor(TDocForm& form, const TShape& shape) {
  if (!shape.AnchorPar || shape.AnchorPar->GetIndex() == form.Doc.Caret.Par) return;
  // Moving the caret would otherwise drop the selection of the shape just handled.
  const TFlagScope keep(form.Doc, {sfKeepShapeSelection});
  form.MoveCaretTo(GetAnchor(shape), false);
}

// The picture on which the held shape lies, as an arrow does on a screenshot. One behind the text is the page's ground.
const TShape* FindPictureBelow(const TPage& page, const RECT& held, const TList<TShape*>& moved, bool inHeaders) {
  const POINT centre{(held.left + held.right) / 2, (held.top + held.bottom) / 2};
  const TShape* below = nullptr;
  for (TShape* shape : page.Shapes) {
    // It must be larger in both directions, contain the held shape's centre and belong to the same
    // kind of story. Shapes that move along don't count, or the group would be anchored to itself.
    const RECT& rect = shape->Rect;
    if (!shape->AnchorPar || (shape->PlacedStory == stHeadersFooters) != inHeaders || !PtInRect(&rect, centre) ||
        (shape->GetWrapKind() == wkNone && shape->IsBehindText()) || Width(rect) <= Width(held) ||
        Height(rect) <= Height(held) || moved.Contains(shape)) {
      continue;
    }
    // Of several the topmost wins; at the same height the first found stays.
    if (!below || shape->Props.ZOrder > below->Props.ZOrder) below = shape;
  }
  return below;
}

}  // namespace

// Floating shapes: true when the click was for one of them.
bool TDocForm::ClickOnShape(const THitInfo& hit, bool adds) {
  if (ClickOnWrapOutline(hit, IsKeyDown(VK_CONTROL))) return true;
  shapePage_ = hit.Page;
  if (hit.OnAnchorMark) {
    StartWork(mwAnchorMove);
    return true;
  }
  if (hit.ShapeHandle) {
    ResizeShapes(*hit.HandleShape, hit.ShapeHandle, hit);
    return true;
  }
  if (!hit.Shape || hit.OnSelection) return false;
  const bool selected = Doc.SelectedShapes.Contains(hit.Shape);
  // An adding click puts the shape into the selection or takes it out. With Ctrl selected text
  // stays selected too, otherwise it is cleared.
  if (adds) {
    const TFlagScope keep(Doc, {sfKeepShapeSelection});
    const bool keepsText = IsKeyDown(VK_CONTROL);
    if (!keepsText) Doc.ClearSelection();
    if (hit.Shape->AnchorPar->GetIndex() != Doc.Caret.Par) MoveCaretTo(GetAnchor(*hit.Shape), !keepsText);
    if (selected)
      Doc.SelectedShapes.Remove(hit.Shape);
    else
      Doc.SelectedShapes.Add(hit.Shape);
    Doc.DropWrapEditingShape();
    UpdateCaretVisibility();
    Host().RequestUIUpdate();
    Doc.Repaint();
  } else if (!selected) {
    SelectShape(hit.Shape);
    const int wrap = hit.Shape->GetWrapKind();
    if (GeneralOptions.FlagsDOff & goShowWrapPoints && (wrap == wkTight || wrap == wkThrough)) {
      Doc.WrapEditingShape = hit.Shape;
    }
  }
  // A shape just taken out of the selection isn't held, though the click still counts as used.
  if (Doc.SelectedShapes.Contains(hit.Shape)) {
    HoldShapes(*hit.Shape);
    StartWork(mwShapeMove);
  }
  return true;
}

void TDocForm::HoldShapes(TShape& held) {
  // The held shape must come first: moving, sizing and dropping take entry 0 for it. Both
  // rectangles start alike, by which DropShapes sees that nothing was changed.
  draggedShapes_ = {{&held, held.Rect, held.Rect}};
  for (TShape* other : Doc.SelectedShapes) {
    if (other != &held) draggedShapes_.push_back({other, other->Rect, other->Rect});
  }
  shapeGrab_ = ViewToDocPixels(dragPoint_);
}

// A point of the outline is moved, or taken away; a press between two points makes a new one.
bool TDocForm::ClickOnWrapOutline(const THitInfo& hit, bool removes) {
  if (hit.WrapVertex < 0 && hit.WrapSegment < 0) return false;
  TShape& shape = *Doc.WrapEditingShape;
  std::vector<POINT> polygon = GetWrapPolygon(shape);
  if (hit.WrapVertex >= 0 && removes) {
    // An outline needs three points; a click to remove one of the last three is used up without
    // effect.
    if (polygon.size() <= 3) return true;
    polygon.erase(polygon.begin() + hit.WrapVertex);
    TShapeProps props = shape.Props;
    props.WrapPolygon = std::move(polygon);
    Doc.Do.FormatShapes({{&shape, props}});
    return true;
  }
  // A press on segment 2 puts the new point at index 3, behind the segment's first point. From
  // then on it is dragged like an old one.
  wrapPoint_ = static_cast<size_t>(hit.WrapVertex >= 0 ? hit.WrapVertex : hit.WrapSegment + 1);
  if (hit.WrapVertex < 0) polygon.insert(polygon.begin() + static_cast<ptrdiff_t>(wrapPoint_), hit.ShapePoint);
  // The drag works on this copy; the shape gets it in DropShapes.
  Doc.DraggedWrapPolygon = std::move(polygon);
  HoldShapes(shape);
  StartWork(mwWrapPoint);
  Doc.Repaint();
  return true;
}

void TDocForm::ResizeShapes(TShape& shape, int handle, const THitInfo& hit) {
  HoldShapes(shape);
  shapePage_ = hit.Page;
  // An inline shape stands in the text, so its rectangle is made from where it is seen on the page
  // and its size. It replaces what HoldShapes noted, and with it any other selected shapes.
  if (shape.IsInline()) {
    const RECT page = Doc.GetPageRect(hit.Page);
    const int32_t left = Doc.PixelsToTwips(hit.ObjectRect.left - page.left);
    const int32_t top = Doc.PixelsToTwips(hit.ObjectRect.top - page.top);
    const RECT rect{left, top, left + shape.GetSize().cx, top + shape.GetSize().cy};
    draggedShapes_ = {{&shape, rect, rect}};
  }
  dragHandle_ = handle;
  StartWork(mwShapeResize);
}

// ---- While the button is held. Points are on the surface.

void TDocForm::DragShapes(POINT point) {
  if (work_ == mwWrapPoint) {
    THitInfo hit;
    HitWrapPolygon(point, hit);
    Doc.DraggedWrapPolygon[wrapPoint_] = hit.ShapePoint;
    return Doc.Repaint();
  }
  if (work_ == mwShapeMove)
    MoveShapes(ViewToDocPixels(point));
  else
    SizeShapes(ViewToDocPixels(point));
  TDragMarks marks;
  for (const TDraggedShape& dragged : draggedShapes_) {
    // A floating shape that is sized stays on its own page, which can differ among the selected
    // ones. Moved shapes are shown on the page under the mouse, and inline ones on the page of the
    // click.
    const TPage* own = work_ == mwShapeResize && !dragged.Shape->IsInline() ? dragged.Shape->PlacedPage : nullptr;
    const RECT page = own ? own->PixelRect : Doc.GetPageRect(shapePage_);
    marks.Frames.push_back(Doc.TwipsRectToPixels(dragged.Now));
    OffsetRect(&marks.Frames.back(), page.left, page.top);
  }
  ShowDragMarks(std::move(marks));
}

// The one under the mouse if it has text, else the last such.
TPage* TDocForm::FindPageForShapes(POINT point) {
  const int last = std::min(Doc.GetLastVisiblePage(), Doc.PageCount() - 1);
  for (int index = Doc.GetFirstVisiblePage(); index <= last && !Doc.EditedField; index++) {
    const TPage& page = *Doc.Pages[static_cast<size_t>(index)];
    if (PtInRect(&page.PixelRect, point) && page.FirstLine(StorySet(stMainText))) shapePage_ = index;
  }
  // Kept within the present pages, as their number may have changed since the click.
  return Doc.Pages[static_cast<size_t>(std::clamp(shapePage_, 0, Doc.PageCount() - 1))].get();
}

// Where the picture below a moved shape has its own; else at the line that begins at the point, or else the nearest
// above it, or else below. The mark shows there.
std::optional<TDocPos> TDocForm::FindAnchor(TPage& page, POINT point) {
  const auto showMark = [&](int par) {
    // Repaints when the mark goes to another paragraph, not on every move.
    if (std::exchange(Doc.DraggedAnchorPar, par) != par) Doc.Repaint();
  };
  const TShape* below = nullptr;
  // Reads the current rectangle of the held shape, so MoveShapes must have set it before. When
  // just the anchor is dragged, pictures below don't count.
  if (work_ == mwShapeMove && !Doc.IsDraft())
    below = FindPictureBelow(page, draggedShapes_[0].Now, Doc.SelectedShapes, Doc.EditedField != nullptr);
  if (below) {
    const TDocPos anchor = GetAnchor(*below);
    showMark(anchor.Par);
    return anchor;
  }
  const TStorySet story = StorySet(Doc.EditedField ? stHeadersFooters : stMainText);
  TBox* area = !Doc.EditedField ? &page : page.HeaderField == Doc.EditedField ? page.HeaderBox : page.FooterBox;
  if (!area) return std::nullopt;
  const POINT corner = area->GetAbsolutePixelPos({0, 0});
  const TLine* best = nullptr;
  // Lines at or above the point come before those below it, then the nearer one wins: for a point
  // at 500, a line at 480 beats both 300 and 505.
  const auto rank = [&](const TLine& line) {
    const int below = Doc.GetLineOrigin(line).y - point.y;
    return std::pair(below > 0, std::abs(below));
  };
  // The box under the point is searched first, and the whole area if that gave no line.
  for (const TBox* box : {area->HitTest(point.x - corner.x, point.y - corner.y, story), area}) {
    TList<TLine*> lines;
    if (box && !best) box->CollectLines(story, lines);
    for (const TLine* line : lines) {
      // The end of a table row can't carry an anchor here.
      if (!Doc.IsRowEnd(line->Par->GetIndex()) && (!best || rank(*line) < rank(*best))) best = line;
    }
  }
  if (!best) return std::nullopt;
  const int par = best->Par->GetIndex();
  showMark(par);
  // Normally the anchor goes to the paragraph's start. If the paragraph has run on into another
  // box, it goes to the start of the line found, so that it lies in the same box as the shape.
  return TDocPos{par, Doc.IsDraft() || best->Box == best->Par->Lines[0]->Box ? 0 : best->FirstChar};
}

void TDocForm::MoveShapes(POINT point) {
  const TDraggedShape& held = draggedShapes_[0];
  TPage& page = *FindPageForShapes(point);
  // The grab is measured from the page the shape came from, the mouse from the page it is over
  // now. Grabbed 200 pixels below the top of one page and held 200 below the top of the next, the
  // shape keeps its height on the page.
  const RECT from = held.Shape->PlacedPage ? held.Shape->PlacedPage->PixelRect : page.PixelRect;
  TList<int32_t> lefts, tops;
  CollectSnapPlaces(page, {Width(held.Start), Height(held.Start)}, lefts, tops);
  const int32_t x = Doc.PixelsToTwips(point.x - page.PixelRect.left - (shapeGrab_.x - from.left));
  const int32_t y = Doc.PixelsToTwips(point.y - page.PixelRect.top - (shapeGrab_.y - from.top));
  const POINT corner{SnapRulerPos(held.Start.left + x, held.Start.left, lefts),
                     SnapRulerPos(held.Start.top + y, held.Start.top, tops)};
  // The others move by the same snapped distance as the held one, so the group keeps its
  // arrangement.
  for (TDraggedShape& dragged : draggedShapes_) {
    dragged.Now = dragged.Start;
    OffsetRect(&dragged.Now, corner.x - held.Start.left, corner.y - held.Start.top);
  }
  // Comes after the loop because FindAnchor looks at the moved rectangle. It starts from the
  // snapped corner, not from the mouse.
  shapeAnchor_ = FindAnchor(
      page, {page.PixelRect.left + Doc.TwipsToPixelsX(corner.x), page.PixelRect.top + Doc.TwipsToPixelsY(corner.y)});
}

void TDocForm::SizeShapes(POINT point) {
  const TDraggedShape& held = draggedShapes_[0];
  const TShapeProps& props = held.Shape->Props;
  const bool inText = held.Shape->IsInline();
  // The handles are numbered by rows: 1 to 3 along the top, 4 and 5 at the left and right, 6 to 8
  // along the bottom. So 2 and 7 change the height alone, 4 and 5 the width alone.
  const bool left = dragHandle_ == 1 || dragHandle_ == 4 || dragHandle_ == 6, top = dragHandle_ <= 3;
  const bool wide = dragHandle_ != 2 && dragHandle_ != 7, high = dragHandle_ != 4 && dragHandle_ != 5;
  // A length of 2000 twips pulled out by 500 gives 1.25. Pulled past the opposite side it stops at
  // 0. Inline shapes aren't snapped.
  const auto factor = [&](int32_t length, int pixels) {
    const int32_t wanted = std::max(0, length + Doc.PixelsToTwips(pixels));
    return double(inText ? wanted : SnapRulerPos(wanted, length, {})) / std::max(1, length);
  };
  // At the left or top side a move towards smaller coordinates enlarges the shape, hence the
  // swapped difference.
  double x = wide ? factor(Width(held.Start), left ? shapeGrab_.x - point.x : point.x - shapeGrab_.x) : 1;
  double y = high ? factor(Height(held.Start), top ? shapeGrab_.y - point.y : point.y - shapeGrab_.y) : 1;
  if (inText) {
    const auto limit = [](double value, int32_t length, int32_t natural) {
      // The factor that would make the shape one percent of its natural size. With 4000 natural
      // and 2000 at the start it is 0.02, so factors from 0.1 to 20 are allowed, which is 5 to
      // 1000 percent.
      const double percent = std::max(1, natural) / 100.0 / std::max(1, length);
      return std::clamp(value, MinScale * percent, MaxScale * percent);
    };
    const auto limitX = [&](double value) { return limit(value, Width(held.Start), props.NaturalWidth); };
    const auto limitY = [&](double value) { return limit(value, Height(held.Start), props.NaturalHeight); };
    const bool together = wide && high && props.GetProp(spLockAspectRatio) > 0;
    // At a corner with locked proportions the larger factor counts for both. The limits are
    // applied once more below, since the one for the height can push the width out of its own.
    if (together) x = y = limitY(limitX(std::max(x, y)));
    if (wide) x = limitX(x);
    if (high) y = limitY(y);
  }
  for (TDraggedShape& dragged : draggedShapes_)
    dragged.Now = GetResizedRect(*dragged.Shape, dragged.Start, dragHandle_, x, y);
  if (!inText) return;
  DocFormHost().ShowStatusText("Échelle : largeur = " + std::to_string(GetScale(Width(held.Now), props.NaturalWidth)) +
                               "%, hauteur = " + std::to_string(GetScale(Height(held.Now), props.NaturalHeight)) + "%");
}

void TDocForm::DropShapes() {
  // CancelMouse clears all of this, so it is copied first; the dragged outline is read before it
  // too.
  const std::vector<TDraggedShape> dragged = draggedShapes_;
  const std::optional<TDocPos> anchor = shapeAnchor_;
  const TMouseWork work = work_;
  TShape& held = *dragged[0].Shape;
  TShapeProps props = held.Props;
  if (work == mwWrapPoint && Doc.DraggedWrapPolygon != GetWrapPolygon(held)) props.WrapPolygon = Doc.DraggedWrapPolygon;
  CancelMouse();
  if (work == mwWrapPoint) return Doc.Do.FormatShapes({{&held, props}});
  // Rectangles are relative to the page, so the same one on another page is still a move.
  const bool otherPage = held.PlacedPage && held.PlacedPage->PageIndex != shapePage_ && work == mwShapeMove;
  if (dragged[0].Now == dragged[0].Start && !otherPage) return;
  if (held.IsInline()) {
    // The sides may have been sized differently, so width and height no longer share one scale.
    props.UniformScale = false;
    SetShownSize(props, Width(dragged[0].Now), Height(dragged[0].Now));
    return Doc.Do.FormatShapes({{&held, props}});
  }
  std::vector<TShapePlace> places;
  for (const TDraggedShape& shape : dragged) places.push_back({shape.Shape, shape.Now});
  const TDocPos place = anchor.value_or(GetAnchor(held));
  // Sizing passes no anchor, so that it asks for no new one.
  Doc.Do.PlaceShapes(places, work == mwShapeMove ? &place : nullptr);
  FollowAnchor(*this, held);
}

// ---- The anchor alone: the shapes stay where they are, and belong to another paragraph

void TDocForm::DragAnchor(POINT point) {
  // While this goes on, FindAnchor shows the mark at the paragraph that would get the anchor.
  const POINT onSurface = ViewToDocPixels(point);
  shapeAnchor_ = FindAnchor(*FindPageForShapes(onSurface), onSurface);
}

void TDocForm::DropAnchor() {
  const std::optional<TDocPos> anchor = shapeAnchor_;
  CancelMouse();
  // Nothing is done when no line was found or the anchor came back to its old place. At least one
  // shape must be selected here; the first one's anchor stands for the group, and the selected
  // shapes go to the new place together.
  if (!anchor || *anchor == GetAnchor(*Doc.SelectedShapes[0])) return;
  Doc.Do.MoveShapeAnchors(TList<TShape*>(Doc.SelectedShapes), *anchor);
  FollowAnchor(*this, *Doc.SelectedShapes[0]);
}
