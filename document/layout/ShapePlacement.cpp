// Where a floating shape stands on its page, worked out from its anchor and from what it is aligned with, and the room
// that it takes from the text.
#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/DocLayout.h"
#include "document/layout/Line.h"
#include "document/layout/LineFormatter.h"
#include "document/layout/PageSides.h"
#include "document/layout/ShapeFlow.h"
#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "document/model/Shapes.h"
#include "document/model/StateFlags.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"
#include "foundation/text/Tables.h"

namespace {

// One direction of the page: what shapes are placed by.
struct TAxis {
  int32_t Align, Relative;
  int32_t NearMargin, FarMargin;  // or the heights of header and footer
  int32_t Page;                   // its width or height
};

// The lower edge of a shape of a size; absolute is its distance when it is not aligned.
int32_t PlaceAlong(const TAxis& axis, int32_t size, int32_t absolute) {
  // On a page of 12000 with margins of 1500, a shape of 2000 centred between the margins begins at
  // 1500 + (9000 - 2000) / 2 = 5000, and at the far side at 8500. Not aligned, a distance of 300
  // gives 1800. A Relative that isn't one of these three counts from the whole page.
  int32_t from = 0, to = axis.Page;  // the page's edges
  if (axis.Relative == byMargins) {
    from = axis.NearMargin;
    to = axis.Page - axis.FarMargin;
  } else if (axis.Relative == byNearMargin) {
    to = axis.NearMargin;
  } else if (axis.Relative == byFarMargin) {
    from = axis.Page - axis.FarMargin;
  }
  switch (axis.Align) {
    case saNear:
      return from;
    case saCentre:
      return from + (to - from - size) / 2;
    case saFar:
      return to - size;
    default:
      return absolute + from;
  }
}

// What a shape is placed by, with inside and outside told apart by the side of the book.
struct TReferences {
  TReferences(const TShape& shape, const TBox& box) {
    const TPage& page = *box.Page;
    const bool firstSide = !IsLeftPage(page);
    const bool inTable = shape.AnchorPar && shape.AnchorPar->Format[ppInTable] == 1;
    X.Align = shape.Props.GetProp(spPosH);
    Y.Align = shape.Props.GetProp(spPosV);
    // In tables and in the draft views a shape goes by its text, whatever its properties say.
    X.Relative = Y.Relative = byText;
    if (!inTable && !page.Doc->IsDraft()) {
      X.Relative = shape.Props.GetProp(spPosRelH);
      Y.Relative = shape.Props.GetProp(spPosRelV);
      // On a right page the inside is the near margin, on a left page the far one. From here on no
      // inside or outside is left, which PlaceAlong doesn't know.
      if (X.Relative == byInside) X.Relative = firstSide ? byNearMargin : byFarMargin;
      if (X.Relative == byOutside) X.Relative = firstSide ? byFarMargin : byNearMargin;
      if (Y.Relative == byInside) Y.Relative = firstSide ? byNearMargin : byFarMargin;
      if (Y.Relative == byOutside) Y.Relative = firstSide ? byFarMargin : byNearMargin;
      // In headers and footers the space between the margins isn't used. A shape that is centred
      // or at the far side goes by the whole page; the others, unless in a cell's first part, go
      // by the top margin, whose area begins at the page's edge.
      if (Y.Relative == byMargins && box.Story == stHeadersFooters && (Y.Align > saNear || !box.InCellFirstPart())) {
        Y.Relative = Y.Align > saNear ? byPage : byNearMargin;
      }
    }
    const TSideMargins sides = GetSideMargins(page);
    X.NearMargin = sides.Left;
    X.FarMargin = sides.Right;
    X.Page = page.Width();
    // Y.Relative has to be settled by now. Between the margins, the real heights of header and
    // footer count; otherwise the margins of the page setup do.
    Y.NearMargin = Y.Relative == byMargins ? page.GetHeaderHeight() : page.Section->PageSetup.Top;
    Y.FarMargin = Y.Relative == byMargins ? page.GetFooterHeight() : page.Section->PageSetup.Bottom;
    Y.Page = page.Height();
  }
  TAxis X, Y;
};

int32_t GetFlowWidth(const TBox& box) {
  TDocLayout& doc = *box.Doc;
  if (doc.ViewMode == vmDraftNoLayout) return doc.GetDraftMetrics().WrapWidth;
  if (doc.ViewMode == vmDraftPartial) return box.Page->Section->PageSetup.TextWidth();
  return box.Width() - box.Margins.left - box.Margins.right;
}

// From the line box's text to the page, or within the box for a shape in a table.
POINT GetTextOrigin(const TShape& shape, TBox& box, int32_t top) {
  POINT origin{box.Margins.left, box.Margins.top + top};
  // A shape in a table keeps to the coordinates of its box, as GetFlowAreas expects it.
  if (shape.AnchorPar->Format[ppInTable] == 1) return origin;
  if (TBox* container = box.GetTextContainer()) container->StackStoryBoxes();
  return box.GetTwipsOrigin(origin, box.Page);
}

// The paragraph's first line in the column of the box; null when it begins with the next line.
const TLine* GetFirstLineInColumn(const TPar& par, TBox& box) {
  TBox* column = box.GetTextContainer();
  for (const TLine* line : par.Lines) {
    if (line->Has(lfDropCapLine)) continue;  // stands in a box of its own
    if (line->Box && line->Box->Page == box.Page && line->Box->GetTextContainer() == column) return line;
  }
  return nullptr;
}

int32_t GetParTop(const TShape& shape, TBox& box, int32_t top0) {
  // A top that the caller knows goes first. Otherwise it is that of the paragraph's first line in
  // this column, or, when none stands here yet, the place where the next line will go.
  if (top0 != Unset) return top0;
  const TLine* first = GetFirstLineInColumn(*shape.AnchorPar, box);
  return first ? first->Top : box.UsedHeight;
}

// In the draft views a shape stands left, right or in the middle, wherever it is nearest.
TShapeAlign GetDraftAlign(const TShape& shape, const RECT& rect, const TBox& box, int32_t width) {
  // Counted in 64 bits, so that sums of large coordinates don't overflow. In a width of 9000, with
  // the box at 0 and no margins, a shape from 6500 to 8500 is 6500 from the left and 500 from the
  // right, so it stands right. The middle is open only to shapes with text just above and below.
  const int64_t toLeft = std::abs(int64_t{rect.left});
  const int64_t toRight = std::abs(int64_t{rect.right} + box.Bounds.left + box.Margins.right - width);
  const int64_t toCentre =
      shape.GetWrapKind() == wkTopBottom ? std::abs((int64_t{rect.left} + rect.right - width) / 2) : INT64_MAX;
  if (toRight < toLeft && toRight < toCentre) return saFar;
  return toLeft <= toCentre ? saNear : saCentre;
}

}  // namespace

bool TShape::IsPlaced() const {
  if (!AnchorPar || !AnchorPar->IsPlaced()) return false;
  // It isn't enough that the paragraph is placed: it may go on to a page that doesn't exist yet,
  // and then the anchor's line has no box.
  return AnchorPar->Lines[AnchorPar->LineAtOffset(AnchorChar, INT_MAX)]->Box != nullptr;
}

TLine* TShape::GetAnchorLine() {
  auto& doc = static_cast<TDocLayout&>(*Doc);
  // Lays out further pages until the anchor's line has its box. Callers have to expect null: the
  // text may be hidden, or the document may end without placing it.
  while (!IsPlaced()) {
    if (doc.StateFlags[sfPaginated]) return nullptr;  // its text is hidden
    const int pages = doc.PageCount();
    doc.Paginate(pages, pages + 7);
    // No page was added, so another round would change nothing and the loop would not end. The
    // call to itself returns at once, as the shape is placed by then.
    if (doc.PageCount() == pages) return IsPlaced() ? GetAnchorLine() : nullptr;
  }
  return AnchorPar->Lines[AnchorPar->LineAtOffset(AnchorChar, INT_MAX)];
}

RECT TShape::PlaceFromRelative(const RECT& relRect, TBox& box, int32_t top0) {
  RECT rect = relRect;
  // If one edge is missing, the whole rectangle is worthless: the shape's own size is used, from
  // 0.
  if (rect.left == Unset || rect.top == Unset || rect.right == Unset || rect.bottom == Unset) {
    const SIZE size = GetSize();
    rect = {0, 0, size.cx, size.cy};
  }
  // Taken before anything moves. The steps below change only left and top, and the other two edges
  // follow from these at the end.
  const int32_t width = rect.right - rect.left, height = rect.bottom - rect.top;
  TReferences by(*this, box);
  if (Doc->IsDraft()) {
    const int32_t flowWidth = GetFlowWidth(box);
    // The draft views know left, middle and right only; another alignment is replaced by the
    // nearest of them. Vertically the shape begins at the top of its paragraph.
    if (by.X.Align <= saAbsolute || by.X.Align > saFar) by.X.Align = GetDraftAlign(*this, rect, box, flowWidth);
    DraftAlign = static_cast<uint8_t>(by.X.Align);
    by.Y.Align = saAbsolute;
    rect.top = 0;
  }

  if (FollowsText(by.X.Relative)) {
    // In a width of 9000 with indents of 500 and 1000, a shape of 2000 stands at 500, 3500 or
    // 6000. The middle is that of the whole width, without regard to the indents. In the draft
    // views indents don't count at all.
    const bool indents = !Doc->IsDraft();
    const int32_t from = indents ? AnchorPar->Format[ppLeftIndent] : 0;
    const int32_t to = GetFlowWidth(box) - (indents ? AnchorPar->Format[ppRightIndent] : 0);
    if (by.X.Align == saNear) rect.left = from;
    if (by.X.Align == saCentre) rect.left = (GetFlowWidth(box) - width) / 2;
    if (by.X.Align == saFar) rect.left = to - width;
  } else if (by.X.Relative == byPage && (by.X.Align == saNear || by.X.Align == saFar)) {
    rect.left = by.X.Align == saNear ? by.X.NearMargin - width : by.X.Page - by.X.FarMargin;  // beside the text
  } else {
    rect.left = PlaceAlong(by.X, width, rect.left);
  }
  if (FollowsText(by.Y.Relative)) {
    // Counted from the paragraph's top: a shape 600 high begins 300 above it when centred and 600
    // above it at the far side.
    if (by.Y.Align == saCentre) rect.top = -height / 2;
    if (by.Y.Align == saFar) rect.top = -height;
  } else {
    rect.top = PlaceAlong(by.Y, height, rect.top);
  }

  // Each direction may follow the text or the page, so the origin is added only to the one that
  // still counts from the text.
  if (FollowsText(by.X.Relative) || FollowsText(by.Y.Relative)) {
    const POINT origin = GetTextOrigin(*this, box, GetParTop(*this, box, top0));
    if (FollowsText(by.X.Relative)) rect.left += origin.x;
    if (FollowsText(by.Y.Relative)) rect.top += origin.y;
  }
  rect.right = rect.left + width;
  rect.bottom = rect.top + height;
  return rect;
}

RECT TShape::RelativeFromRect(const RECT& rect, TBox& box, int32_t top0) {
  // The distances below are counted from the top of the paragraph, not from a line, and in a table
  // from the text in any case. The properties are changed to agree, or the next PlaceFromRelative
  // would add the distances to something else.
  for (const int32_t prop : {spPosRelH, spPosRelV}) {
    if (Props.GetProp(prop) == byLine || AnchorPar->Format[ppInTable] == 1) Props.SetProp(prop, byText);
  }
  TReferences by(*this, box);
  POINT origin = GetTextOrigin(*this, box, GetParTop(*this, box, top0));
  by.X.Align = by.Y.Align = saAbsolute;
  // With no size, no distance and no alignment, PlaceAlong returns where the area begins. With a
  // margin of 1500, a left edge at 1800 becomes 300, from which PlaceFromRelative gets 1800 again.
  if (!FollowsText(by.X.Relative)) origin.x = PlaceAlong(by.X, 0, 0);
  if (!FollowsText(by.Y.Relative)) origin.y = PlaceAlong(by.Y, 0, 0);
  return {rect.left - origin.x, rect.top - origin.y, rect.right - origin.x, rect.bottom - origin.y};
}

void TShape::ConvertPlacement(bool toFloating) {
  if (toFloating) {
    TLine* line = GetAnchorLine();
    if (!line) return;
    const SIZE size = GetSize();
    const int32_t left = line->GetTwipsX(AnchorChar - line->FirstChar);
    // In a line that is no higher than the picture, exactly its top: a hair above would push the line before it aside.
    const TLine* first = GetFirstLineInColumn(*AnchorPar, *line->Box);
    int32_t parTop = GetTopBeforeShapes(*line);  // the text may go back up beside those that had no room for both
    // Unset means that the line isn't the paragraph's first, and then the first one in this column
    // gives the top.
    if (parTop == Unset) parTop = first ? first->Top : line->Top;
    // The picture stands on the baseline, and one higher than the ascent begins at the top of the
    // line's text. With a line at 1000, 100 above it, an ascent of 800, a height of 600 and a
    // paragraph top of 900, this is 1000 + 100 + 200 - 900 = 400.
    const int32_t top = line->Top + line->GetSpaceAbove() + std::max(0, ToTwips(line->Ascent) - size.cy) - parTop;
    Props.RelRect = {left, top, left + size.cx, top + size.cy};
    // An alignment that the shape already has stays. Otherwise it takes that of its paragraph, so
    // that a centred picture remains centred.
    if (!Props.HasProp(spPosH)) {
      const int32_t alignment = AnchorPar->Format[ppAlignment];
      Props.SetProp(spPosH, alignment == paCenter ? saCentre : alignment == paRight ? saFar : saAbsolute);
    }
    Props.SetProp(spPosV, saAbsolute);
    Props.SetProp(spPosRelH, byText);
    Props.SetProp(spPosRelV, byText);
    Props.SetProp(spLayoutInCell, 1);
    Props.UniformScale = false;
    return;
  }
  // Copied before RelRect is reset below, since the size that was shown is taken from it.
  const RECT placed = Props.RelRect;
  const SIZE pixels = Graphic->GetPixelSize();
  // A picture of 200 by 100 pixels gets 3000 by 1500. A direction in which it reports no pixels
  // gets 1440.
  Props.NaturalWidth = pixels.cx > 0 ? pixels.cx * 15 : 1440;
  Props.NaturalHeight = pixels.cy > 0 ? pixels.cy * 15 : 1440;
  if (placed.left != Unset && placed.right > placed.left && placed.bottom > placed.top) {
    SetShownSize(Props, placed.right - placed.left, placed.bottom - placed.top);
  }
  Props.RelRect = TShapeProps::Nowhere;
  // Goes through a copy, because RemoveProp changes the list itself. Properties without a name are
  // left alone.
  for (const auto& [prop, value] : std::vector(Props.Props())) {
    if (prop != spLockAspectRatio && prop < spFullWidth && !ShapePropName(prop).empty()) Props.RemoveProp(prop);
  }
}

RECT TShape::GetWrapBounds() const {
  RECT bounds = Rect;
  if (!Props.HasWrapPolygon()) return bounds;
  // The vertices are fractions of the shape's size and may lie outside of it, so the bounds can
  // only grow beyond the rectangle.
  for (const POINT& vertex : Props.WrapPolygon) {
    const LONG x = Rect.left + MulDiv(Rect.right - Rect.left, vertex.x, WrapPolygonUnits);
    const LONG y = Rect.top + MulDiv(Rect.bottom - Rect.top, vertex.y, WrapPolygonUnits);
    bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x), std::max(bounds.bottom, y)};
  }
  return bounds;
}

void TShape::ApplyWrapSides(RECT& rect, const TPage& page) const {
  const int32_t kind = GetWrapKind();
  const auto distance = [&](int32_t prop) { return Props.GetProp(prop) / EmuPerTwip; };
  if (kind == wkSquare || kind == wkTight || kind == wkThrough) {
    rect.left -= distance(spWrapDistLeft);
    rect.right += distance(spWrapDistRight);
  }
  // With tight and through, the distances above and below aren't added.
  if (kind == wkTopBottom || kind == wkSquare) {
    rect.top -= distance(spWrapDistTop);
    rect.bottom += distance(spWrapDistBottom);
  }
  // The centre is that of the shape, not of the rectangle passed in. The many areas of one polygon
  // therefore all leave the same side to the text.
  const int32_t width = page.Width(), centre = Rect.left + (Rect.right - Rect.left) / 2;
  const bool all = kind == wkTopBottom;
  // A side without text is closed up to the page's edge. On a page of 12000 with the centre at
  // 3000, the larger side is the right one, so the left is closed. Exactly in the middle, both
  // stay open.
  if (all || Props.WrapSide == wsRight || (Props.WrapSide == wsLarger && centre < width / 2)) rect.left = 0;
  if (all || Props.WrapSide == wsLeft || (Props.WrapSide == wsLarger && centre > width / 2)) rect.right = width;
}

const std::vector<RECT>& TShape::GetWrapRects() {
  // Worked out once and kept until the list is emptied. The rectangles count from the shape's
  // corner, so moving it doesn't make them wrong, but another size or polygon would.
  if (!wrapRects_.empty()) return wrapRects_;
  std::vector<POINT> vertices;
  for (const POINT& vertex : Props.WrapPolygon) {
    // In units of 8, which AddShapeAreas multiplies back: a vertex in the middle of a width of
    // 4000 is at 250.
    vertices.push_back({MulDiv(Rect.right - Rect.left, vertex.x, WrapPolygonUnits * 8),
                        MulDiv(Rect.bottom - Rect.top, vertex.y, WrapPolygonUnits * 8)});
  }
  const HRGN region = CreatePolygonRgn(vertices.data(), static_cast<int>(vertices.size()), WINDING);
  // The first call only tells the size. The buffer holds at least a whole RGNDATA, so that its
  // header can be read.
  const DWORD size = GetRegionData(region, 0, nullptr);
  std::vector<uint8_t> bytes(std::max<size_t>(size, sizeof(RGNDATA)));
  const auto data = reinterpret_cast<RGNDATA*>(bytes.data());
  const bool read = GetRegionData(region, size, data) != 0;
  DeleteObject(region);
  // The list is still empty: the text then runs as if the shape weren't there, and the next call
  // tries again.
  if (!read) return wrapRects_;

  // Rectangles below each other with nearly the same sides become one: few rectangles keep wrapping quick.
  const RECT* rects = data->Buffer;
  for (DWORD i = 0; i < data->rdh.nCount; i++) {
    const RECT& next = rects[i];
    // Equal sides are joined at any height, others only if they differ by at most 4 and the lower
    // rectangle is no higher than 4. So 12 to 48 with a height of 2 joins 10 to 50, but not with a
    // height of 6. The upper one keeps its sides, so that small steps don't add up.
    const auto above = std::find_if(wrapRects_.rbegin(), wrapRects_.rend(), [&](const RECT& r) {
      if (r.bottom != next.top) return false;
      const bool same = r.left == next.left && r.right == next.right;
      return same ||
             (std::abs(r.left - next.left) <= 4 && std::abs(r.right - next.right) <= 4 && next.bottom - next.top <= 4);
    });
    if (above == wrapRects_.rend()) {
      wrapRects_.push_back(next);
    } else {
      above->bottom = next.bottom;
    }
  }
  if (GetWrapKind() != wkTight) return wrapRects_;
  // Tight: no text in the gaps between parts that stand side by side.
  const size_t parts = wrapRects_.size();
  // The number of parts is fixed beforehand, as the gaps are appended to the same list and must
  // not be paired themselves.
  for (size_t a = 0; a < parts; a++) {
    // Counts on the order from top to bottom: the first part that begins below this one ends the
    // search.
    for (size_t b = a + 1; b < parts && wrapRects_[b].top < wrapRects_[a].bottom; b++) {
      const bool inOrder = wrapRects_[a].left < wrapRects_[b].left;
      // Copies, since push_back may move the elements.
      const RECT left = wrapRects_[inOrder ? a : b], right = wrapRects_[inOrder ? b : a];
      // Between 0 to 10 and 30 to 40, with heights from 0 to 20 and 5 to 25, the gap is 10 to 30
      // across and 5 to 20 down.
      const RECT gap{left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)};
      if (gap.left < gap.right && gap.top < gap.bottom) wrapRects_.push_back(gap);
    }
  }
  return wrapRects_;
}

RECT TShape::GetPixelRect() const { return static_cast<const TDocLayout*>(Doc)->TwipsRectToPixels(Rect); }
