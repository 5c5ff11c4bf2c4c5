/*
 * Places the floating shapes that are anchored in a line and finds out which areas they take from
 * the lines beside them. PlaceShapes gives a shape its rectangle and enters it in the page's list,
 * from which GetFlowAreas then reads. A rectangle counts from the page, but for a shape in a table
 * from the box of its cell, which GetFlowAreas notes in RelativeBox. LeaveRowShapes turns it into
 * a place on the page, and from then on the shape counts as one outside tables.
 */
#include "document/layout/ShapeFlow.h"

#include "document/layout/PageSides.h"

namespace {

void Move(RECT& rect, int32_t x, int32_t y) {
  rect.left += x;
  rect.right += x;
  rect.top += y;
  rect.bottom += y;
}

// Edges that only touch don't overlap: 0 to 100 and 100 to 200 stand beside each other.
bool Overlap(const RECT& a, const RECT& b) {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// Shapes of the same cell, or for a paragraph outside tables all that are not in one.
class TNeighbours {
 public:
  TNeighbours(const TPage& page, int par) : page_(page), inCell_(page.Doc->IsInTable(par)) {
    if (inCell_) cell_ = page.Doc->GetCellRange(par);
  }
  bool InCell() const { return inCell_; }
  bool Has(const TShape& shape) const {
    if (inCell_ != CountsInCell(shape, page_)) return false;
    if (!inCell_) return true;
    const int anchor = shape.AnchorPar->GetIndex();
    return anchor >= cell_.Start.Par && anchor <= cell_.End.Par;
  }

 private:
  const TPage& page_;
  bool inCell_;
  TFragment cell_;
};

void AddShapeAreas(TShape& shape, const RECT& rect, const TBox& box, std::vector<RECT>& areas) {
  const int32_t left = box.Margins.left, top = box.Margins.top;
  const int32_t kind = shape.GetWrapKind();
  if ((kind == wkTight || kind == wkThrough) && shape.Props.HasWrapPolygon()) {
    for (RECT area : shape.GetWrapRects()) {
      // GetWrapRects counts in units of 8 from the shape's corner: 10 to 25 becomes 80 to 200
      // before it is moved to the shape.
      area = {area.left * 8, area.top * 8, area.right * 8, area.bottom * 8};
      Move(area, rect.left, rect.top);
      shape.ApplyWrapSides(area, *box.Page);
      Move(area, -left, -top);
      areas.push_back(area);
    }
    return;
  }
  RECT area = rect;
  shape.ApplyWrapSides(area, *box.Page);
  // The margins come off last, because ApplyWrapSides may set an edge to 0 or to the page's width,
  // which counts from the box's outer edge.
  Move(area, -left, -top);
  areas.push_back(area);
}

int ColumnOf(TBox& box) { return box.GetPageContainer() ? box.GetPageContainer()->ColumnIndex : -1; }

// Where a reader or the mouse has put it on the page, counted from its text.
void TakeStoredPlace(TShape& shape, TBox& box, int32_t top) {
  const RECT& stored = shape.StoredRect;
  // Equal edges mean that nothing was stored in that direction. The two directions are
  // independent: one that was not stored keeps both its place and its relative value.
  const bool horizontal = stored.left != stored.right, vertical = stored.top != stored.bottom;
  if (!horizontal && !vertical) return;
  if (horizontal) shape.Rect.left = stored.left, shape.Rect.right = stored.right;
  if (vertical) shape.Rect.top = stored.top, shape.Rect.bottom = stored.bottom;
  const RECT relative = shape.RelativeFromRect(shape.Rect, box, top);
  RECT& kept = shape.Props.RelRect;
  if (horizontal) kept.left = relative.left, kept.right = relative.right;
  if (vertical) kept.top = relative.top, kept.bottom = relative.bottom;
}

void PlaceShape(TShape& shape, TBox& box, const TLine& line, const TNeighbours& neighbours) {
  TPage& page = *box.Page;
  // The first line begins where the box is filled to. For a later line, Unset makes the placement
  // look up the top of the paragraph.
  const int32_t top = line.Index == 0 ? box.UsedHeight : Unset;
  shape.RelativeBox = nullptr;
  shape.PlacedStory = box.Story;
  shape.PlacedColumn = ColumnOf(box);
  shape.Rect = shape.PlaceFromRelative(shape.Props.RelRect, box, top);
  TakeStoredPlace(shape, box, top);
  if (page.Doc->IsDraft()) {  // they never cover each other
    for (int i = 0; i < page.Shapes.Count(); i++) {
      const RECT& other = page.Shapes[i]->Rect;
      if (!neighbours.Has(*page.Shapes[i]) || !Overlap(shape.Rect, other)) continue;
      // Goes below the other one and then compares with all of them again, since the new place may
      // meet one that was passed before. An overlap means that the other's bottom is lower than
      // this top, so each move goes down and the search ends.
      Move(shape.Rect, 0, other.bottom - shape.Rect.top);
      i = -1;
    }
  }
  // A cell grows with its content, so nothing limits the shape downwards there. Half of INT_MAX
  // leaves the differences in KeepInside room.
  const bool endless = neighbours.InCell() || box.InCellFirstPart();
  // One that leaves the text alone may lie across the borders of its cell.
  if (!neighbours.InCell() || shape.GetWrapKind() != wkNone)
    KeepInside(shape.Rect, neighbours.InCell() ? box.Width() : page.Width(), endless ? INT_MAX / 2 : page.Height());
  shape.AnchorLineStart = line.FirstChar;
  shape.PlacedPage = &page;
  page.Shapes.Add(&shape);
}

// A header's picture that fills the page stands on all of them: the text has to go over it.
bool IsBackground(const TShape& shape, const TPage& page) {
  if (shape.PlacedStory != stHeadersFooters) return false;
  const TPageSetup& setup = page.Section->PageSetup;
  const TSideMargins sides = GetSideMargins(page);
  // The distance kept from the text counts as part of the picture here.
  RECT area = shape.Rect;
  shape.ApplyWrapSides(area, page);
  return area.left <= sides.Left && area.right >= page.Width() - sides.Right && area.top <= setup.Top &&
         area.bottom >= page.Height() - setup.Bottom;
}

// One that keeps the text off its sides does so in the columns that it lies in.
bool LiesInOtherColumn(const TShape& shape, TBox& box) {
  if (box.Story != stMainText || box.Doc->IsDraft()) return false;
  const RECT& column = box.GetPageContainer()->Bounds;
  return shape.Rect.right <= column.left || shape.Rect.left >= column.right;
}

}  // namespace

void KeepInside(RECT& rect, int32_t width, int32_t height) {
  // With a limit of 100, -30 to 50 moves by 30, and 80 to 120 by -20. One that is too large, 40 to
  // 160, moves only by -40 and then begins at 0. A move right stops where the far edge would pass
  // the limit.
  const auto shift = [](int32_t from, int32_t to, int32_t limit) {
    if (from < 0) return std::max(0, std::min(-from, limit - to));
    return to > limit ? -std::min(to - limit, from) : 0;
  };
  Move(rect, shift(rect.left, rect.right, width), shift(rect.top, rect.bottom, height));
}

bool CountsInCell(const TShape& shape, const TPage& page) {
  return shape.AnchorPar->Format[ppInTable] == 1 && shape.RelativeBox != &page;
}

void LeaveRowShapes(TPage& page, int par) {
  const TFragment row = page.Doc->GetRowRange(par);
  for (TShape* shape : page.Shapes) {
    const int anchor = shape->AnchorPar->GetIndex();
    // Without a RelativeBox no lines have been laid beside the shape in a cell yet, and there is
    // no origin to count from.
    if (!shape->RelativeBox || anchor < row.Start.Par || anchor > row.End.Par) continue;
    // Has to be asked before RelativeBox becomes the page, as it is the cell's box that gives the
    // way there.
    const POINT origin = shape->RelativeBox->GetTwipsOrigin({0, 0}, &page);
    Move(shape->Rect, origin.x, origin.y);
    shape->RelativeBox = &page;
  }
}

std::vector<RECT> GetFlowAreas(TBox& box, int par, int32_t& bottom) {
  std::vector<RECT> areas;
  TPage& page = *box.Page;
  if (!page.Shapes.IsEmpty() && (box.Story == stMainText || box.Story == stHeadersFooters)) {
    // The boxes of the container are stacked first, so that the origin read next is that of their
    // final places.
    box.GetTextContainer()->StackStoryBoxes();
    const POINT origin = box.GetTwipsOrigin({0, 0}, &page);
    const TNeighbours neighbours(page, par);
    for (TShape* shape : page.Shapes) {
      if (!neighbours.Has(*shape) || (!neighbours.InCell() && LiesInOtherColumn(*shape, box))) continue;
      RECT rect = shape->Rect;
      if (neighbours.InCell()) {
        // The rectangle of a cell's shape already counts from this box. It is noted for
        // LeaveRowShapes, which has to convert it.
        shape->RelativeBox = &box;
        bottom = std::max(bottom, int32_t{rect.bottom});
      } else {
        Move(rect, -origin.x, -origin.y);
      }
      if (shape->GetWrapKind() != wkNone && !IsBackground(*shape, page)) AddShapeAreas(*shape, rect, box, areas);
    }
  }
  for (const TBox* child : box) {
    // A drop cap stands in a child box of its own, and the lines go round it as they do round a
    // shape.
    if (!child->Has(bfDropCap)) continue;
    areas.push_back(child->Bounds);
    Move(areas.back(), -box.Margins.left, -box.Margins.top);
  }
  // What ends above the next line is out of its way.
  std::erase_if(areas, [&](const RECT& area) {
    return area.bottom <= box.UsedHeight || area.right <= 0 || area.left >= box.Width();
  });
  return areas;
}

// One that left its text no room: that is still to come, perhaps several pages later.
static bool StandsOnPageBefore(const TPage& page, TShape* shape) {
  for (int i = page.PageIndex - 1; i >= 0; i--) {
    const TPage& before = *page.Doc->Pages[static_cast<size_t>(i)];
    if (before.Shapes.Contains(shape)) return true;
    // A page with main text is still searched itself, but ends the way back: only pages without
    // such text are passed over.
    if (before.FirstLine(StorySet(stMainText))) return false;
  }
  return false;
}

bool PlaceShapes(TBox& box, const TLine& line) {
  const TList<TShape*>& shapes = line.Par->AnchoredShapes();
  if (shapes.IsEmpty()) return false;
  TPage& page = *box.Page;
  const TNeighbours neighbours(page, line.Par->GetIndex());
  bool placed = false;
  for (TShape* shape : shapes) {
    // A shape on the page's list isn't placed again. When the lines are laid out anew because of
    // it, it no longer counts as a new one, and the layout can go on.
    if (page.Shapes.Contains(shape) || shape->AnchorChar < line.FirstChar || shape->AnchorChar >= line.EndChar() ||
        (box.Story == stMainText && StandsOnPageBefore(page, shape)))
      continue;
    PlaceShape(*shape, box, line, neighbours);
    placed = true;
  }
  return placed;
}

void SettleStoredPlaces(TPage& page) {
  for (TShape* shape : page.Shapes) {
    // The line may have gone on to the next page, which isn't made before this one is.
    const TLine* line = shape->IsPlaced() ? shape->GetAnchorLine() : nullptr;
    if (line && line->Box && line->Box->Page == &page && ColumnOf(*line->Box) != shape->PlacedColumn) {
      // TakeStoredPlace is wanted only for the relative place, counted from the new column. The
      // shape itself stays where it is on the page.
      const RECT place = shape->Rect;
      TakeStoredPlace(*shape, *line->Box, GetTopBeforeShapes(*line));
      shape->Rect = place;
    }
    // Cleared for all shapes, also those whose column is the same: a stored place is used for one
    // layout only.
    shape->StoredRect = {};
  }
}

int32_t GetTopBeforeShapes(const TLine& line) {
  if (line.Index > 0) return Unset;
  int32_t top = 0;
  // The lowest bottom of the lines above in the box, not simply that of the last. Lines that end
  // at 240 and 480 give 480; without any it is 0.
  for (int i = 0; i < line.BoxIndex; i++) top = std::max(top, line.Box->Lines[i]->Top + line.Box->Lines[i]->Height);
  return top;
}
