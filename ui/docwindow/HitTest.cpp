/*
 * Finds out what lies under a point of the document window and gathers it in one THitInfo. HitTest
 * converts the point to pixels of the document's surface and goes from the page to its floating
 * shapes, boxes, tables and text, and last to the handles of a selected inline picture. The order
 * matters, since later steps read and correct what earlier ones have set. HitTestCaret fills the
 * text part of the same record for the caret, without a mouse.
 */
#include "ui/docwindow/HitTest.h"

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "document/view/ShapeDrawing.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Tables.h"
#include "ui/docwindow/DocForm.h"

namespace {

// Sizes in pixels; the first ones are given at 96 to the inch.
constexpr int VertexSize = 7, ObjectHandleSize = 8, SelectionBarWidth = 8, TableReach = 30, TableReachBelow = 15;
constexpr int ShapeBorder = 3, SegmentReach = 3;
// Boxes are tested with one pixel more than this, so that a border just outside its cell is not
// missed.
constexpr int BorderReach = 2;  // to both sides of a cell's border
constexpr int CellStrip = 4;    // at a cell's edges, where a click selects
constexpr int GapAbovePage = 5;

RECT Moved(RECT rect, POINT by) {
  OffsetRect(&rect, by.x, by.y);
  return rect;
}

RECT Grown(RECT rect, int x, int y) {
  InflateRect(&rect, x, y);
  return rect;
}

bool Holds(const RECT& rect, POINT point) { return PtInRect(&rect, point); }

// Projects the point on the segment and measures from the nearest place of it; length is the
// square of the length. From (0,0) to (10,0), the point (12,2) projects to 1.2, is held at 1, and
// lies 4 + 4 = 8 from the end, within a reach of 3 (9). A segment without length counts as its
// first point.
bool IsNearSegment(POINT point, POINT from, POINT to, int reach) {
  const double dx = to.x - from.x, dy = to.y - from.y, length = dx * dx + dy * dy;
  const double along =
      length > 0 ? std::clamp(((point.x - from.x) * dx + (point.y - from.y) * dy) / length, 0.0, 1.0) : 0;
  const double x = from.x + along * dx - point.x, y = from.y + along * dy - point.y;
  return x * x + y * y <= reach * reach;
}

}  // namespace

RECT GetBoxRect(const TBox& box) {
  // PixelRect gives only the size here; the corner is computed for the whole surface, so that
  // boxes of any depth can be compared with the same point.
  const POINT corner = box.GetAbsolutePixelPos({0, 0});
  return {corner.x, corner.y, corner.x + box.PixelRect.right - box.PixelRect.left,
          corner.y + box.PixelRect.bottom - box.PixelRect.top};
}

THitInfo TDocForm::HitTest(int x, int y, TStorySet stories) {
  THitInfo hit;
  if (!IsReady()) return hit;
  const POINT point = ViewToDocPixels({x, y});
  // Works in window coordinates and comes before the page is sought: a vertex may lie where there
  // is no page, and the function returns early then.
  HitWrapPolygon({x, y}, hit);
  HitPage(point, hit);
  // While the mouse works on something, or when certain stories are asked for, a point off the
  // pages still gets the nearest one. Otherwise it hits nothing more.
  if (hit.Page < 0 && (stories || work_ != mwNone)) HitNearestPage(point, hit);
  if (hit.Page < 0) return hit;
  // While a header or footer is edited, shapes can be hit only on the page where this is done.
  if (!Doc.EditedField || Doc.EditedPage == hit.Page) HitShapes(point, hit);
  HitBoxes(point, stories, hit);
  if (hit.Box) HitTable(point, hit);
  // Must follow HitShapes and HitTable: text can take the hit away from a shape that yields to it,
  // and can clear the cell zone.
  if (hit.LineBox) HitText(point, hit, false);
  HitObjectHandles(point, hit);
  // A shape that went into the selection with its text counts as selected text, although it
  // floats.
  if (hit.Shape && hit.Shape->AnchorPar && Doc.ShapesInSelection.Contains(hit.Shape)) {
    hit.CharPos = hit.Pos;
    hit.OnSelection = true;
  } else if (hit.Shape && !hit.ObjectHandle) {
    hit.OnSelection = false;  // it lies over what is selected
  }
  if (Doc.IsSpotMode()) hit.OutsideSpot = !hit.HasPos || !hit.InLine || !PosInFragmentClosed(hit.Pos, Doc.SpotRange);
  return hit;
}

THitInfo TDocForm::HitTestCaret() {
  THitInfo hit;
  if (!IsReady()) return hit;
  // Page, line and box are taken from the caret itself. Shapes, tables and zones are not looked
  // for, and their fields keep their initial values.
  hit.Pos = Doc.Caret;
  hit.Page = Doc.Caret.Page;
  const TLine& line = *Doc.Pars[Doc.Caret.Par]->Lines[Doc.Caret.Line];
  hit.Box = hit.LineBox = line.Box;
  if (hit.LineBox) HitText({Doc.CaretX, Doc.CaretY}, hit, true);
  return hit;
}

// ---- Pages

void TDocForm::HitPage(POINT point, THitInfo& hit) {
  // One page more on either side than is visible, within those that exist. Without pages the loop
  // doesn't run and hit.Page stays negative.
  const int first = std::max(0, Doc.GetFirstVisiblePage() - 1);
  const int last = std::min(Doc.PageCount() - 1, Doc.GetLastVisiblePage() + 1);
  for (int index = first; index <= last; index++) {
    const RECT page = Doc.GetPageRect(index);
    if (Doc.IsDraft()) {
      if (point.y >= page.top && point.y < page.bottom) hit.Page = index;
    } else {
      // The strip above a page that begins within 10 pixels of the surface's top is 10 high,
      // others have 5. It reaches one pixel into the page and is tested before the page, so that a
      // hit in it leaves hit.Page unset.
      const int gap =
          !(ViewOptions.Flags & voHideWhiteSpace) && page.top <= 2 * GapAbovePage ? 2 * GapAbovePage : GapAbovePage;
      if (!Doc.PrintPreview && Holds({page.left, page.top - gap, page.right, page.top + 1}, point)) {
        hit.InPageGap = true;
        return;
      }
      if (Holds(page, point)) hit.Page = index;
    }
    if (hit.Page >= 0) return;
  }
  // A draft has no places between pages: a point that no page held goes to the last page when it
  // is below the first one's top, else to the first.
  if (Doc.IsDraft() && Doc.PageCount() > 0) hit.Page = point.y > Doc.GetPageRect(0).top ? Doc.PageCount() - 1 : 0;
}

void TDocForm::HitNearestPage(POINT point, THitInfo& hit) {
  std::pair nearest{INT32_MAX, INT32_MAX};
  const int last = std::min(Doc.PageCount() - 1, Doc.GetLastVisiblePage() + 1);
  for (int index = std::clamp(Doc.GetFirstVisiblePage() - 1, 0, std::max(0, last)); index <= last; index++) {
    const RECT page = Doc.GetPageRect(index);
    // Pairs compare the vertical distance first. A page 300 pixels to the side in the same row,
    // (0,300), wins over one straight below at (200,0). Of equal distances the earlier page stays.
    const std::pair distance{std::max({0, page.top - point.y, point.y - page.bottom}),
                             std::max({0, page.left - point.x, point.x - page.right})};
    if (distance >= nearest) continue;
    nearest = distance;
    hit.Page = index;
  }
  // HitPage may have found the gap before; now that a page is chosen, this no longer holds.
  hit.InPageGap = false;
}

// ---- Floating shapes

static bool IsAbove(const TShape& a, const TShape& b) {
  // On the same side of the text the one painted later is above; otherwise the one in front of the
  // text is.
  return a.IsBehindText() == b.IsBehindText() ? PaintsBefore(b, a) : b.IsBehindText();
}

void TDocForm::HitShapes(POINT point, THitInfo& hit) {
  const TPage& page = *Doc.Pages[static_cast<size_t>(hit.Page)];
  const POINT inPage{point.x - page.PixelRect.left, point.y - page.PixelRect.top};
  if (!Doc.SelectedShapes.IsEmpty() && !Doc.PrintPreview) {
    const TPar* anchor = Doc.SelectedShapes[0]->AnchorPar;
    RECT mark;
    // The mark is compared with the point on the surface, while the shapes below are compared with
    // the point inside the page.
    hit.OnAnchorMark = anchor && page.GetAnchorMarkRect(*anchor, mark) && Holds(mark, point);
  }
  const TFragment reach = GetTextAndNotesRange(Doc);
  for (int i = page.Shapes.Count() - 1; i >= 0; i--) {
    TShape* shape = page.Shapes[i];
    const RECT rect = shape->GetPixelRect();
    const bool selected = Doc.SelectedShapes.Contains(shape);
    // A shape whose anchor lies outside this range can't be hit, but its handles still can when it
    // is selected.
    const bool reachable = shape->AnchorPar && PosInFragmentClosed({shape->AnchorPar->GetIndex(), 0}, reach);
    if (reachable && Holds(rect, inPage) && (!hit.Shape || IsAbove(*shape, *hit.Shape))) hit.Shape = shape;
    // Handles are tried even if the point is outside the shape, since they reach over its edge.
    // The first selected shape with a handle there keeps it, and none has any while a wrap polygon
    // is edited.
    if (!selected || hit.HandleShape || Doc.WrapEditingShape) continue;
    for (const TShapeHandle& handle : GetShapeHandles(rect)) {
      if (!Holds(handle.Rect, inPage)) continue;
      hit.ShapeHandle = handle.Number;
      hit.HandleShape = shape;
    }
  }
}

void TDocForm::HitWrapPolygon(POINT client, THitInfo& hit) {
  TShape* shape = Doc.WrapEditingShape;
  if (!shape || Doc.SelectedShapes.Count() != 1 || Doc.PrintPreview || !shape->PlacedPage) return;
  const RECT& page = shape->PlacedPage->PixelRect;
  // The shape's place is relative to its page, so the page's corner is converted to the window
  // first, where the mouse is given.
  const RECT rect = Moved(shape->GetPixelRect(), DocToViewPixels({page.left, page.top}));
  const std::vector<POINT> points = GetWrapPolygonPixels(GetWrapPolygon(*shape), rect);
  const int half = ScaleFrom96Dpi(VertexSize) / 2, reach = ScaleFrom96Dpi(SegmentReach);
  // Each step takes the segment from i to i + 1. Five points give the segments 3 to 0; the last
  // point only ends a segment and is no vertex of its own. Where several match, the highest number
  // wins.
  for (int i = static_cast<int>(points.size()) - 2; i >= 0; i--) {
    const POINT from = points[static_cast<size_t>(i)], to = points[static_cast<size_t>(i) + 1];
    if (hit.WrapVertex < 0 && std::abs(client.x - from.x) <= half && std::abs(client.y - from.y) <= half) {
      hit.WrapVertex = i;
    }
    if (hit.WrapSegment < 0 && IsNearSegment(client, from, to, reach)) hit.WrapSegment = i;
  }
  // The point relative to the shape, in the units of the polygon: 50 pixels into a width of 200 is
  // a quarter of WrapPolygonUnits. Outside the shape it is negative or larger than the whole. max
  // guards against a shape without size.
  hit.ShapePoint = {MulDiv(client.x - rect.left, WrapPolygonUnits, std::max(1, int(rect.right - rect.left))),
                    MulDiv(client.y - rect.top, WrapPolygonUnits, std::max(1, int(rect.bottom - rect.top)))};
}

// ---- Boxes

void TDocForm::HitBoxes(POINT point, TStorySet stories, THitInfo& hit) {
  TPage& page = *Doc.Pages[static_cast<size_t>(hit.Page)];
  const int x = point.x - page.PixelRect.left, y = point.y - page.PixelRect.top;
  if (!Doc.IsDraft() && !Doc.PrintPreview && !(ViewOptions.Flags & voHideWhiteSpace)) {
    const TPageSetup& setup = page.Section->PageSetup;
    // Without a header or footer box the page margins of the setup tell where these areas end and
    // begin. When white space is hidden, no point counts as lying in them.
    const int headerEnd = page.HeaderBox ? page.HeaderBox->PixelRect.bottom : Doc.TwipsToPixelsY(setup.Top);
    const int footerStart =
        page.FooterBox ? page.FooterBox->PixelRect.top : Doc.TwipsToPixelsY(setup.Height - setup.Bottom);
    hit.InMargin = y < headerEnd || y >= footerStart;
    if (hit.InMargin) hit.HeaderFooter = y < headerEnd ? page.HeaderField : page.FooterField;
  }
  // A selection made with the mouse stays in the story where it began, unless the caller has named
  // others.
  if (!stories && IsMouseSelecting()) stories = StorySet(Doc.GetStory(Doc.Anchor.Par));
  hit.Box = page.HitTest(x, y, stories, true);
  if (!hit.Box) return;
  if (Doc.EditedField && stories == StorySet(stHeadersFooters)) {  // a drag stays in the one that is edited
    TBox* edited = page.HeaderField == Doc.EditedField ? page.HeaderBox : page.FooterBox;
    // On another page the box under the point remains set but LineBox does not, so no text place
    // is found and the drag can't leave the edited one.
    if (hit.Page != Doc.EditedPage || !edited) return;
    hit.Box = hit.LineBox = edited->HitTest(x - edited->PixelRect.left, y - edited->PixelRect.top, stories);
    return;
  }
  if (stories) {
    hit.LineBox = page.HitTest(x, y, stories);
  } else if (Doc.EditedField) {
    // While a header or footer is edited, the main text gives no text place, nor do the header and
    // footer of other pages.
    if (hit.HeaderFooter == Doc.EditedField && hit.Page == Doc.EditedPage)
      hit.LineBox = page.HitTest(x, y, StorySet(stHeadersFooters));
  } else if (!hit.HeaderFooter) {
    hit.LineBox = page.HitTest(x, y, StorySet(stMainText) | StorySet(stFootnotes) | StorySet(stEndnotes));
  }
  // The text found for the whole page may belong to another box than the one under the point. The
  // box itself is searched first then, with the point relative to its corner; if it holds no text,
  // the earlier find stays.
  if (hit.LineBox && hit.LineBox != hit.Box && !hit.LineBox->IsDescendantOf(hit.Box)) {
    const POINT corner = hit.Box->GetAbsolutePixelPos({0, 0});
    if (TBox* inside = hit.Box->HitTest(point.x - corner.x, point.y - corner.y, stories)) hit.LineBox = inside;
  }
}

// ---- Tables

namespace {

bool IsDimmed(const TDoc& doc, const TBox& box) {
  // The first line decides for the whole box; a box without lines is not dimmed.
  const TLine* line = box.FirstLine();
  return line && IsParDimmed(doc, line->Par->GetIndex());
}

// The border of a drawn cell under the point; later ones lie on top.
void FindCellBorder(TBox& box, POINT point, THitInfo& hit) {
  for (int i = box.Count() - 1; i >= 0 && !hit.BorderCell; i--) {
    TBox* child = box[i];
    if (!Holds(Grown(GetBoxRect(*child), BorderReach + 1, BorderReach + 1), point)) continue;
    // Tables inside the cell go first, so that the border of an inner cell wins over that of the
    // cell around it.
    FindCellBorder(*child, point, hit);
    if (hit.BorderCell || child->Kind != bkCell) continue;
    auto* cell = static_cast<TCellBox*>(child);
    if (!cell->IsDrawn()) continue;
    const RECT rect = GetBoxRect(*cell);
    // An edge at 100 takes 98 to 101.
    const auto near = [&](int32_t edge, int32_t at) { return at >= edge - BorderReach && at < edge + BorderReach; };
    // The sides leave out the top and bottom ends, where the bottom border is meant. The top edge
    // is not tested at all: it gives no border of this cell.
    const bool beside = point.y >= rect.top + 2 && point.y < rect.bottom - BorderReach;
    if (near(rect.bottom, point.y) && point.x >= rect.left && point.x < rect.right) {
      hit.CellBorder = THitInfo::BottomBorder;
    } else if (beside && near(rect.right, point.x)) {
      hit.CellBorder = THitInfo::RightBorder;
    } else if (beside && near(rect.left, point.x)) {
      hit.CellBorder = THitInfo::LeftBorder;
    } else {
      continue;
    }
    hit.BorderCell = cell;
  }
}

}  // namespace

void TDocForm::HitTable(POINT point, THitInfo& hit) {
  hit.Cell = hit.Box->GetCellBox();
  TTableBox* own = hit.Box->GetTableBox();
  if (hit.Cell && !IsDimmed(Doc, *hit.Cell)) {
    const RECT cell = GetBoxRect(*hit.Cell);
    if (Holds(cell, point) && !hit.Cell->HasNoLines()) {
      // The cell counts as selected only when one range of the selection contains it completely.
      const TFragment range = Doc.GetCellRange(hit.Cell->FirstLine()->Par->GetIndex());
      hit.OnSelection = Doc.Selection.IndexOfContaining(range) >= 0 && Doc.HasSelection();
    }
    // Four pixels wide, starting two inside the edge: for a cell at 100 these are 102 to 105.
    // HitText clears it again where text is reached.
    hit.InCellZone = Holds({cell.left + 2, cell.top + 1, cell.left + 2 + CellStrip, cell.bottom - 1}, point);
    const int32_t above = std::clamp(Doc.ScaleByZoom(CellStrip), CellStrip / 2, CellStrip);  // hardly over the text
    // Selecting columns starts from the top of the first row, and there only from the part of a
    // cell where it begins, not from its continuation.
    hit.InColumnZone = hit.Cell->Has(bfFirstRow) && hit.Cell->Has(bfCellFirstPart) &&
                       Holds({cell.left + 1, cell.top + 1, cell.right - 1, cell.top + 1 + above}, point);
  }

  // The table under the mouse keeps its handles until the mouse is well away from it.
  TTableBox* current = Doc.CurrentTableBox;
  const int reach = ScaleFrom96Dpi(TableReach), below = ScaleFrom96Dpi(TableReachBelow);
  // The current table holds on up to 30 pixels to the sides and 15 above and below, at 96 to the
  // inch, on its own page only. A new one is taken only level with it, within the same reach to
  // the sides.
  const bool keeps = current && current->Page == Doc.Pages[static_cast<size_t>(hit.Page)].get() &&
                     Holds(Grown(GetBoxRect(*current), reach, below), point);
  hit.Table = keeps ? current : own && Holds(Grown(GetBoxRect(*own), reach, 0), point) ? own : nullptr;
  if (!hit.Table || IsDimmed(Doc, *hit.Table)) {
    hit.Table = nullptr;
    return;
  }
  TTableBox& table = *hit.Table;
  const RECT bounds = GetBoxRect(table);
  for (const TTableBox::TRow& row : table.Rows) {
    // The row zone lies left of the row and ends 5 pixels before its first cell.
    if (row.Cells.empty() || point.x >= GetBoxRect(*row.Cells[0]).left - 5) continue;
    // Merged cells reach over other rows, and over pages; one that begins in this row tells where it stands.
    const auto topOfText = [](const TCellBox* cell) { return cell->HasNoLines() ? INT_MIN : cell->Bounds.top; };
    TCellBox* own = *std::ranges::max_element(row.Cells, {}, topOfText);
    const RECT place = GetBoxRect(*own);
    if (point.y < place.top || point.y >= place.bottom) continue;
    hit.InRowZone = true;
    // The point is outside the cells here, so this replaces what the box gave and lets later steps
    // know which row is meant.
    hit.Cell = own;
  }
  FindCellBorder(table, point, hit);

  const POINT corner{bounds.left, bounds.top};
  // Both handles are stored relative to the table's corner. A table split over pages has several
  // boxes: the one where it starts has the handle for moving, the one where it ends that for
  // sizing.
  if (table.Has(bfTableStart) && !Doc.IsDraft() && Holds(Moved(table.MoveHandle, corner), point)) {
    hit.OnTableMoveHandle = true;
    return;
  }
  if (table.Has(bfTableEnd) && Holds(Moved(table.ResizeHandle, corner), point)) {
    hit.OnTableSizeHandle = true;
  }
  HitTableMarker(point, hit);
}

// ---- Pictures in the text

// The place of an inline shape on the surface; pos has been located.
RECT TDocForm::GetObjectRect(const TShape& shape, const TDocPos& pos) const {
  const TLine& line = *Doc.Pars[pos.Par]->Lines[pos.Line];
  if (!line.Box) return {};
  const POINT text = Doc.GetLineOrigin(line);
  const SIZE size = shape.GetSize();
  // The picture stands on the baseline of its line, lifted by the character offset. One point is
  // 20 twips, so an offset of 6 lifts it by 120; an unset one counts as 0.
  const int32_t left = text.x + line.GetPixelX(pos.Offset - line.FirstChar);
  const int32_t raised = Doc.Pars[pos.Par]->GetPlainFormat(pos.Offset + 1)[cpOffset];  // points
  const int32_t bottom = text.y + Doc.GetBaseline(line) - (raised == Unset ? 0 : Doc.TwipsToPixelsY(20 * raised));
  return {left, bottom - Doc.TwipsToPixelsY(size.cy), left + Doc.TwipsToPixelsX(size.cx), bottom};
}

// The handles of the selected one reach beyond it, over the text around; those of a small one hardly do.
void TDocForm::HitObjectHandles(POINT point, THitInfo& hit) {
  if (!IsSingleObjectSelected(Doc)) return;
  TDocPos pos = Doc.Selection[0].Start;
  TShape* shape = Doc.GetShapeAt(pos);
  if (!shape || shape->IsHorizontalRule() || !Doc.Pars[pos.Par]->IsPlaced()) return;
  if (shape->Props.UniformScale) return;  // it is as large as its page allows
  // The line is set beyond any real one and determined anew by LocatePos. GetObjectRect takes the
  // line by this index, so it must not be called before.
  pos.Line = INT32_MAX;
  Doc.LocatePos(pos);
  const RECT rect = GetObjectRect(*shape, pos);
  // The area grows by an eighth on each side: 10 pixels for a picture 80 wide, only 2 for one of
  // 16.
  if (!Holds(Grown(rect, (rect.right - rect.left) / 8, (rect.bottom - rect.top) / 8), point)) return;
  int32_t nearest = ScaleFrom96Dpi(ObjectHandleSize);
  for (const TShapeHandle& handle : GetShapeHandles(rect)) {
    const int32_t x = std::abs((handle.Rect.left + handle.Rect.right) / 2 - point.x);
    const int32_t y = std::abs((handle.Rect.top + handle.Rect.bottom) / 2 - point.y);
    // Takes the handle whose centre is nearest, by the larger of the two distances. nearest starts
    // as the greatest reach allowed and shrinks with each find.
    if (std::max(x, y) > nearest) continue;
    nearest = std::max(x, y);
    hit.ObjectHandle = handle.Number;
  }
  if (!hit.ObjectHandle) return;
  hit.Object = shape;
  hit.ObjectRect = rect;
  // A handle wins over everything found before, so the marks of text, cells and rows are taken
  // back.
  hit.OnSelection = true;
  hit.InSelectionBar = false;
  // A cell as large as its picture has its borders there.
  hit.CellBorder = THitInfo::NoBorder;
  hit.BorderCell = nullptr;
  hit.InCellZone = hit.InColumnZone = hit.InRowZone = false;
}

// ---- Text

namespace {

// A piece beside a floating shape, or a lone section break.
bool StandsOnRowOfPrevious(const TLine& line) {
  return line.Has(lfJoinedPrevious) || (line.Has(lfBesideShape) && !line.Has(lfRowStart));
}

// The place from where on the line wins over what stands left of it: a break that can't be seen never does.
int32_t StartOnRow(const TLine& line) {
  const bool unseen = line.Has(lfJoinedPrevious) && !(ViewOptions.Flags & voFormattingMarks);
  return unseen ? INT32_MAX : line.GetPixelX(0);
}

}  // namespace

void TDocForm::HitText(POINT point, THitInfo& hit, bool atCaret) {
  const TBox& box = *hit.LineBox;
  if (box.Lines.IsEmpty()) return;
  // Places in the line count from inside the box's margins; x and y are relative to this corner
  // from here on.
  const POINT text = box.GetAbsolutePixelPos({box.PixelMargins.left, box.PixelMargins.top});
  int32_t x = point.x - text.x;
  const int32_t y = point.y - text.y;

  TLine* line = nullptr;
  if (atCaret) {
    line = Doc.Pars[Doc.Caret.Par]->Lines[Doc.Caret.Line];
    // At the caret, x comes from the caret's character and the point given has no influence on the
    // line.
    x = line->GetPixelX(std::clamp(Doc.Caret.Offset - line->FirstChar, 0, line->CharCount));
  } else {
    // Goes up from the last line to one that begins at or above the point: with tops at 0, 20 and
    // 40, y = 25 gives the second. Above the first line it is the first, below the last the last.
    // The second loop then goes left among pieces that share a row.
    int index = box.Lines.Count() - 1;
    while (index > 0 && Doc.TwipsToPixelsY(box.Lines[index]->Top) > y) index--;
    while (index > 0 && StandsOnRowOfPrevious(*box.Lines[index]) && x < StartOnRow(*box.Lines[index])) index--;
    line = box.Lines[index];
  }
  TPar& par = *line->Par;
  const int parIndex = par.GetIndex();
  // Set even if the point is beside or below the text; InLine and InLineExtent tell whether it
  // really is on the line. LineX keeps the x from before it is limited to the line.
  hit.HasPos = true;
  hit.LineX = x;
  hit.InLineExtent = hit.InLine = true;
  const bool numbered = line->ShowsListNumber();
  const int32_t start = line->GetPixelX(0), end = line->GetPixelX(line->CharCount);
  if (!atCaret) {
    const int32_t top = Doc.TwipsToPixelsY(line->Top);
    hit.InLine = y >= top && y < top + line->GetPixelHeight();
    if (x > end) {
      hit.InLineExtent = false;
      x = end;
    } else if (x < start) {
      hit.InLineExtent = false;
      // Close to the text a click still belongs to it: 8 pixels at 96 to the inch, or 4 before a
      // list number, so that more of the number can be clicked.
      const int reach = ScaleFrom96Dpi(SelectionBarWidth) / (numbered ? 2 : 1);
      if (start - x > reach) {
        int32_t numberStart = start;
        if (numbered) {
          const TLine& number = *par.NumberPar->Lines[0];
          // The number ends where the text starts. With the text at 40 and a number 18 wide, x
          // from 23 to 35 hits it at 96 to the inch, as the last 4 pixels belong to the text.
          numberStart -= number.GetPixelX(number.CharCount) - number.GetPixelX(0);
          hit.OnListNumber = GeneralOptions.FlagsDOn & goClickableListNumbers && x > numberStart;
        }
        if (!hit.OnListNumber && line->HasVisibleContent() && Doc.CanCollapseHeading(parIndex)) {
          const RECT button = Doc.GetCollapseButton(*line);
          const int near = (button.right - button.left) / 2;
          hit.OnCollapseButton =
              hit.InLine && Holds({button.left, button.top - near, button.right + near, button.bottom + near}, point);
        }
      }
      // What an indent or the alignment leaves free belongs to the text, and so does a cell up to its edges.
      const bool inMargin = std::min(start, 0) - x > reach && !Doc.IsInTable(parIndex);
      // The selection bar is counted from the column's edge at 0, or from the text if that begins
      // further left. With text at 40, x = -9 is in it and x = -5 is not. A list number or
      // collapse button counts as part of it, also inside the column.
      hit.InSelectionBar = inMargin || hit.OnListNumber || hit.OnCollapseButton;
      x = start;
    }
  }

  // The first character that begins at the point or right of it.
  int32_t index = 0;
  while (index < line->CharCount && line->GetPixelX(index) < x) index++;
  const int32_t caretIndex = atCaret ? std::clamp(Doc.Caret.Offset - line->FirstChar, 0, line->CharCount) : index;
  // True when x is inside a character. With characters at 0, 10 and 20, x = 13 gives index 2, so
  // the one under the point is 1; x = 10 gives index 1, exactly its start, and needs no step back.
  const bool between = !atCaret && index > 0 && x < line->GetPixelX(index);
  const int32_t pos = atCaret ? caretIndex : line->CharIndexAtX(x);
  const int32_t character = std::min(between ? index - 1 : caretIndex, std::max(0, line->CharCount - 1));
  // Pos is where a caret would go, CharPos the character under the point, at most the last of the
  // line. PrevCharPos is the one before the boundary: the same as CharPos inside a character, the
  // left neighbour exactly at a start.
  hit.Pos = {parIndex, line->FirstChar + pos, hit.Page, line->Index};
  hit.CharPos = {parIndex, line->FirstChar + character, hit.Page, line->Index};
  hit.PrevCharPos = {parIndex, line->FirstChar + std::clamp(caretIndex - 1, 0, character), hit.Page, line->Index};
  // A blank before the place leads to nothing; -1 says so and is tested when notes are sought.
  if (BlankChars.Contains(par.GetChar(hit.PrevCharPos.Offset))) hit.PrevCharPos.Offset = -1;
  if (atCaret) {
    hit.OnSelection = Doc.HasSelection();
  } else if (hit.InLine && hit.InLineExtent && Doc.HasSelection() && !Doc.StateFlags[sfListNumberSelection]) {
    // Added to what HitTable found: a selected cell stays selected where this character alone
    // would not be.
    hit.OnSelection |= Doc.IsPosSelected(hit.CharPos);
  }
  if (!hit.InLine) return;

  if (par.Format[ppOutlineLevel] < 9 && par.Format[ppOutlineLevel] >= 0 && !Doc.IsInTable(parIndex) &&
      Doc.GetStory(parIndex) == stMainText) {
    // Set for the levels 0 to 8, before the line's extent is tested, so it holds beside the
    // heading's text too.
    hit.HoverPar = &par;
  }
  if (!hit.InLineExtent) return;
  hit.InCellZone = false;  // text that begins at the very edge of its cell can be reached
  hit.Url = GetUrlAt(Doc, hit.Pos);
  // The place just behind an address still finds it but isn't on it: one at 10 with length 5 ends
  // before 15.
  hit.OnUrl = hit.Url.Length > 0 && hit.Pos.Offset < hit.Url.Pos.Offset + hit.Url.Length;
  // Paragraphs without fields are spared the search. One that is not normalized is searched in any
  // case, as its flag alone isn't relied on.
  if (par.Has(pfFields) || !par.Has(pfNormalized)) {
    static const TFieldTypes Quiet = FieldTypes({ftIndex, ftToc, ftHyperlink});
    hit.Field = Doc.FindFieldAt(hit.CharPos, fkField, TDoc::Any, Quiet);
    hit.LinkField = Doc.FindFieldOfType(hit.CharPos, ftHyperlink);
    // The character before the place is preferred, so that a note mark is also found from just
    // behind it.
    const TDocPos note = hit.PrevCharPos.Offset >= 0 ? hit.PrevCharPos : hit.CharPos;
    hit.NoteRef = Doc.FindMarkOfKind(note, fkNoteRef);
    if (Doc.IsNotePar(parIndex)) hit.NoteMark = Doc.FindMarkOfKind(note, fkNoteMark);
  }

  if (par.GetChar(hit.CharPos.Offset) == scShape) {
    hit.Object = Doc.GetShapeAt(hit.CharPos);
    if (hit.Object) hit.ObjectRect = GetObjectRect(*hit.Object, hit.CharPos);
  }

  // A shape that the text covers, or surrounds closely, does not hide it.
  if (hit.Shape && !IsKeyDown(VK_MENU)) {
    const int wrap = hit.Shape->GetWrapKind();
    // Reached only with the point on the line's text, so beside the text such a shape keeps the
    // hit. Holding Alt keeps it for the shape everywhere.
    const bool yields =
        hit.Shape->IsBehindText() || ((wrap == wkTight || wrap == wkThrough) && hit.Shape->Props.HasWrapPolygon());
    const TPage& page = *Doc.Pages[static_cast<size_t>(hit.Page)];
    const RECT inner = Grown(hit.Shape->GetPixelRect(), -ScaleFrom96Dpi(ShapeBorder), -ScaleFrom96Dpi(ShapeBorder));
    // A selected shape can still be taken by its border, 3 pixels wide at 96 to the inch, even
    // where text lies on it.
    const bool onBorder = Doc.SelectedShapes.Contains(hit.Shape) &&
                          !Holds(inner, {point.x - page.PixelRect.left, point.y - page.PixelRect.top});
    if (yields && !onBorder) hit.Shape = nullptr;
  }
}
