// Where boxes stand, in twips and on the screen, and which one lies under a point.
#include "document/layout/DocLayout.h"
#include "foundation/settings/ViewOptions.h"

namespace {

constexpr int HandleSize = 15;                      // of a table, pixels
constexpr int AnchorWidth = 14, AnchorHeight = 15;  // of the anchor mark

void Move(RECT& rect, int32_t x, int32_t y) {
  rect.left += x;
  rect.right += x;
  rect.top += y;
  rect.bottom += y;
}

}  // namespace

// The sum begins with this box's own offset and stops before the ancestor's. A null ancestor, or
// one that isn't on the way up, carries the sum through to the outermost box. The point (10, 10)
// in a box at (100, 50), whose parent stands at (0, 200), becomes (110, 260) seen from the
// grandparent.
POINT TBox::GetTwipsOrigin(POINT point, const TBox* ancestor) const {
  for (const TBox* box = this; box && box != ancestor; box = box->Parent) {
    point.x += box->Bounds.left;
    point.y += box->Bounds.top;
  }
  return point;
}

// Adds up offsets that are already rounded, so the result agrees with the PixelRects; converting
// the twips sum could differ by a pixel. Needs UpdatePixelRects to have run.
POINT TBox::GetPixelOrigin(POINT point, const TBox* ancestor) const {
  for (const TBox* box = this; box && box != ancestor; box = box->Parent) {
    point.x += box->PixelRect.left;
    point.y += box->PixelRect.top;
  }
  return point;
}

POINT TBox::GetPagePixelPos(POINT point) const { return GetPixelOrigin(point, Page); }

int32_t TBox::GetTextWidth(int par) const {
  // In the draft views the box's width counts only inside tables.
  if (Doc->IsDraft() && !Doc->IsInTable(par)) {
    if (Doc->ViewMode == vmDraftNoLayout) return Doc->GetDraftMetrics().WrapWidth;
    return Doc->GetPageSetupSection(par)->PageSetup.TextWidth();
  }
  return Width() - Margins.left - Margins.right;
}

// --- Stacking

void TBox::StackChildren() {
  int32_t y = Margins.top;
  for (TBox* child : *this) {
    // MoveBy takes a distance, so boxes that stand right already move by 0 and stacking again
    // changes nothing.
    child->MoveBy(0, y - child->Bounds.top);
    y = child->Bounds.bottom;
  }
}

void TBox::StackStoryBoxes() {
  int32_t y = Margins.top;
  for (TBox* child : *this) {
    // Boxes of other stories keep their place and leave no gap in the stack.
    if (child->Story != stMainText && child->Story != stHeadersFooters) continue;
    child->MoveBy(0, y - child->Bounds.top);
    y = child->Bounds.bottom;
  }
}

void TBox::CentreChildren() {
  if (IsEmpty()) return;
  StackChildren();
  // With a height of 1000, margins of 50 and 300 of text, 600 are free and each child moves down
  // by 300.
  const int32_t free = InnerHeight() - (Last()->Bounds.bottom - (*this)[0]->Bounds.top);
  for (TBox* child : *this) child->MoveBy(0, free / 2);
}

void TBox::BottomChildren(bool moveShapes) {
  if (IsEmpty()) return;
  int32_t y = Height() - Margins.bottom;
  for (int i = Count() - 1; i >= 0; i--) {
    TBox* child = (*this)[i];
    child->MoveBy(0, y - child->Bounds.bottom);
    y = child->Bounds.top;
  }
  // Measured from the box's upper edge; this is how far the text moved, provided that it began at
  // that edge.
  const int32_t delta = (*this)[0]->Bounds.top;
  if (!moveShapes || delta == 0) return;
  for (TShape* shape : Page->Shapes) {
    if (shape->RelativeBox || !shape->IsPlaced()) continue;
    // The anchor's line must stand in a box by now, since its Box is followed unchecked.
    const TLine* line = shape->GetAnchorLine();
    if (line->Box == this || line->Box->IsDescendantOf(this)) shape->MoveDown(delta);
  }
}

void TCellBox::AlignChildren() {
  if (IsEmpty()) return;
  const TTableCell* cell = Cell();
  const int align = cell ? cell->VertAlign : 0;
  // Undoes an earlier alignment, so that the test below sees where the text ends when it begins at
  // the top.
  StackChildren();
  if (Last()->Bounds.bottom > Height() - Margins.bottom) return;  // a row of fixed height cuts off the text's end
  if (align == 1) CentreChildren();
  if (align == 2) BottomChildren(false);
}

const TTableCell* TCellBox::Cell() const {
  return CellIndex >= 0 && CellIndex < Row->CellCount() ? &Row->Cells[static_cast<size_t>(CellIndex)] : nullptr;
}

void TCellBox::GetExtent(int32_t& left, int32_t& right) const {
  // The row's end gets an empty extent far to the right. Twice this value still fits into 32 bits.
  constexpr int32_t Nowhere = 0x3FFFFFFF;
  left = Cell() ? Row->CellLeft(CellIndex) : Nowhere;
  right = Cell() ? Row->CellRight(CellIndex) : Nowhere;
}

// --- On the screen

void TBox::UpdatePixelRects() {
  PixelRect = Doc->TwipsRectToPixels(Bounds);
  PixelMargins = Doc->TwipsRectToPixels(Margins);
  if (Parent) {
    // The parent's rectangle must be up to date, hence parents go before children. The limits are
    // its width and height, because a child's coordinates count from the parent's corner.
    const RECT& outer = Parent->PixelRect;
    PixelRect.right = std::min(PixelRect.right, outer.right - outer.left);
    PixelRect.bottom = std::min(PixelRect.bottom, outer.bottom - outer.top);
  }
  if (Kind == bkTable) static_cast<TTableBox*>(this)->UpdateHandles();
  for (TBox* child : *this) child->UpdatePixelRects();
}

void TTableBox::UpdateHandles() {
  CellsPixelRect = Doc->TwipsRectToPixels(CellsRect);
  const POINT origin = GetPagePixelPos({0, 0});
  if (Has(bfTableStart)) {  // left of and above the table, but never off the page
    const bool cropped = Doc->IsDraft() || (ViewOptions.Flags & voHideWhiteSpace);
    MoveHandle = {CellsPixelRect.left - HandleSize, CellsPixelRect.top - HandleSize, CellsPixelRect.left,
                  CellsPixelRect.top};
    // The handle is relative to the table, the limits to the page. With the table at 5 and the
    // handle's left at -15 it would begin at -10 on the page, so it moves right by 10.
    Move(MoveHandle, std::max(0, -(origin.x + MoveHandle.left)),
         std::max(0, (cropped ? Page->PixelMargins.top : 0) - (origin.y + MoveHandle.top)));
  }
  if (Has(bfTableEnd)) {
    const int size = HandleSize / 2 + 1;
    ResizeHandle = {CellsPixelRect.right, CellsPixelRect.bottom, CellsPixelRect.right + size,
                    CellsPixelRect.bottom + size};
    const RECT& page = Page->PixelRect;
    Move(ResizeHandle, std::min(0, page.right - page.left - (origin.x + ResizeHandle.right)),
         std::min(0, page.bottom - page.top - (origin.y + ResizeHandle.bottom)));
  }
}

// --- Under a point

namespace {

struct THit {
  TStorySet Stories;
  bool AnyBox;
  TBox* Best = nullptr;
  int Depth = -1;    // of the nearest box round it that contains the point
  int Distance = 0;  // per axis, added
};

// Zero for positions from 0 to size - 1. With size 10, position 9 gives 0, 10 gives 1 and -3 gives
// 3.
int AxisDistance(int position, int size) { return position < 0 ? -position : std::max(0, position - size + 1); }

// A box that is passed over takes its whole subtree with it. containingDepth is handed down, so a
// box that misses the point still ranks by the innermost box round it that contains it: below the
// text of a cell, that cell's lines win over nearer ones in the next cell.
void Visit(TBox* box, int x, int y, int depth, int containingDepth, THit& hit) {
  if (box->Has(bfMergedRest) || (hit.Stories != 0 && box->Story != NoStory && !(hit.Stories & StorySet(box->Story))))
    return;
  const RECT& rect = box->PixelRect;
  x -= rect.left;
  y -= rect.top;
  const int distance = AxisDistance(x, rect.right - rect.left) + AxisDistance(y, rect.bottom - rect.top);
  if (distance == 0) containingDepth = depth;
  if (hit.AnyBox || !box->Lines.IsEmpty()) {
    // Children come after their parent and siblings from last to first, so a deeper box replaces
    // its parent, and on a tie the earlier sibling wins.
    if (distance == 0 || !hit.Best || containingDepth > hit.Depth ||
        (containingDepth == hit.Depth && distance <= hit.Distance)) {
      hit.Best = box;
      hit.Depth = containingDepth;
      hit.Distance = distance;
    }
  }
  for (int i = box->Count() - 1; i >= 0; i--) Visit((*box)[i], x, y, depth + 1, containingDepth, hit);
}

}  // namespace

// The point counts from this box's corner. The box itself is not a candidate, and the result is
// null when nothing below it qualifies.
TBox* TBox::HitTest(int x, int y, TStorySet stories, bool anyBox) {
  THit hit{stories, anyBox};
  for (int i = Count() - 1; i >= 0; i--) Visit((*this)[i], x, y, 0, -1, hit);
  return hit.Best;
}

// --- The anchor of the selected shapes

bool TPage::GetAnchorMarkRect(const TPar& par, RECT& rect) const {
  const int first = FirstLineOfPar(par.GetIndex());
  if (first == INT_MAX) return false;
  TLine* line = par.Lines[first];
  int32_t left = line->GetPixelX(0);
  if (line->ShowsListNumber()) {
    TLine* number = par.NumberPar->Lines[0];
    // The number stands left of the text, so the mark has to clear its width too.
    left -= number->GetPixelX(number->CharCount) - number->GetPixelX(0);
  }
  const TBox& box = *line->Box;
  const POINT origin = box.GetPagePixelPos({box.PixelMargins.left, box.PixelMargins.top});
  const int32_t width = PixelRect.right - PixelRect.left, height = PixelRect.bottom - PixelRect.top;
  left -= AnchorWidth * 8 / 3;
  // In a table the limit applies before the origin is added, so the mark may reach 4 pixels left
  // of the cell's text area. Elsewhere the limits are those of the page.
  if (par.Format[ppInTable] == 1) left = std::max(left, -AnchorWidth / 3);
  left += origin.x;
  if (par.Format[ppInTable] != 1) left = std::max(AnchorWidth / 3, std::min(left, width - AnchorWidth));
  int32_t top = Doc->TwipsToPixelsY(line->Top + line->GetSpaceAbove()) + origin.y;
  top = std::max(0, std::min(top, height - AnchorHeight));
  rect = {left, top, left + AnchorWidth, top + AnchorHeight};
  for (int i = Shapes.Count() - 1; i >= 0; i--) {
    const RECT shape = Shapes[i]->GetPixelRect();
    if (rect.left >= shape.right || shape.left >= rect.right || rect.top >= shape.bottom || shape.top >= rect.bottom)
      continue;
    // Leaves the mark at least its own width left of the shape: at 100 with a shape from 80 on, it
    // moves by 20 + 28 to 52 and ends at 66. The next shapes are tested against the new place.
    Move(rect, -(std::abs(rect.left - shape.left) + 2 * AnchorWidth), 0);
    if (rect.left < AnchorWidth / 3) Move(rect, AnchorWidth / 3 - rect.left, 0);
  }
  // Up to here everything counted from the page's corner; now it becomes a place on the surface.
  Move(rect, PixelRect.left, PixelRect.top);
  return true;
}
