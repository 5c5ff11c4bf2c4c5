// Painting the window: the visible pages are drawn into the screen's back buffer, what is selected is tinted there, and
// the result is copied to the window in one go.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/DocView.h"
#include "document/view/PagePainter.h"
#include "document/view/ShapeDrawing.h"
#include "document/view/Tinting.h"
#include "foundation/core/Host.h"
#include "foundation/core/System.h"
#include "foundation/graphics/DrawUtils.h"

namespace {

bool Painting = false;  // of any document: they share the back buffer

// Something that is set for the length of a block.
template <class T>
class TScoped {
 public:
  TScoped(T& variable, T value) : variable_(variable), before_(std::exchange(variable, value)) {}
  ~TScoped() { variable_ = before_; }
  TScoped(const TScoped&) = delete;
  TScoped& operator=(const TScoped&) = delete;

 private:
  T& variable_;
  const T before_;
};

// In the preview before printing, colours are those of paper.
class TPaletteScope {
 public:
  // Does nothing when the print palette is already in force, so that the destructor does not
  // switch it off under a print job that is still running.
  explicit TPaletteScope(bool print) : switches_(print && !ColorManager->IsPrinting()) {
    if (switches_) ColorManager->UsePrintPalette();
  }
  ~TPaletteScope() {
    if (switches_) ColorManager->UseModePalette();
  }
  TPaletteScope(const TPaletteScope&) = delete;
  TPaletteScope& operator=(const TPaletteScope&) = delete;

 private:
  const bool switches_;
};

// Polyline does not close the figure, so the last point has to repeat the first. That is why the
// handles leave the last point out; writing i + 1 also keeps an empty list from wrapping round
// below zero.
void DrawWrapOutline(HDC dc, const std::vector<POINT>& points) {
  const HPEN pen = CreatePen(PS_DOT, 1, RGB(255, 0, 0));
  const HGDIOBJ before = SelectObject(dc, pen);
  Polyline(dc, points.data(), static_cast<int>(points.size()));
  SelectObject(dc, before);
  DeleteObject(pen);
  constexpr int Size = 7;
  for (size_t i = 0; i + 1 < points.size(); i++) {
    const POINT& p = points[i];
    // From 3 before the point to 4 behind it, which makes 7 pixels with the point in the middle.
    // The smaller fill leaves a light rim of one pixel.
    RECT handle{p.x - Size / 2, p.y - Size / 2, p.x + Size / 2 + 1, p.y + Size / 2 + 1};
    FillRectWithColor(dc, handle, ColorManager->ActivePalette()[crPaper]);
    InflateRect(&handle, -1, -1);
    FillRectWithColor(dc, handle, ColorManager->ActivePalette()[crText]);
  }
}

}  // namespace

// Where the document's point 0, 0 lies in the window. Adding it turns absolute document pixels
// into window pixels; scrolling down makes it smaller.
POINT TDocView::GetTextViewOrigin() const {
  const RECT view = Window ? Window->GetTextViewRect() : RECT{};
  return {view.left - ScrollX, view.top - ScrollY};
}

// In document pixels, without scrolling. The line must be in a box, so callers that may meet one
// without test for it first.
POINT TDocView::GetLineOrigin(const TLine& line) const {
  const TBox& box = *line.Box;
  return box.GetAbsolutePixelPos({box.PixelMargins.left, box.PixelMargins.top + TwipsToPixelsY(line.Top)});
}

// Counted in pixels from the top of the line, space above included. A drop cap and an exact height
// put the baseline at four fifths of the room; otherwise the line's ascent decides.
int32_t TDocView::GetBaseline(const TLine& line) const {
  const TParFormat& format = line.Par->Format;
  const int32_t above = line.GetSpaceAbove(), spacing = format[ppLineSpacing];
  if (line.Has(lfDropCapLine) && line.Box) {
    return TwipsToPixelsY(above + (line.Box->Height() - above) * 80 / 100);
  }
  const bool multiple = format[ppLineSpacingMultiple] != 0;
  // A negative spacing is an exact height: with -300 and 100 above, the baseline is at 100 + 240 =
  // 340 twips, however large the letters are.
  if (!multiple && spacing < 0) return TwipsToPixelsY(above - spacing * 80 / 100);
  // Spacing below 240 takes height away above the letters: at 180, a text ascent of 200 loses 50.
  // The ascent is in measuring units and the space above in twips, hence the two conversions
  // below.
  const int32_t cramped = multiple && spacing < 240 ? MulDiv(line.TextAscent, 240 - spacing, 240) : 0;
  return TwipsToPixelsY(above) + MeasureToPixels(line.Ascent - cramped);
}

RECT TDocView::GetCollapseButton(const TLine& line) const {
  const TBox& box = *line.Box;
  const POINT origin = box.GetAbsolutePixelPos({box.PixelMargins.left, box.PixelMargins.top});
  int left = line.GetPixelX(0);
  // A list number may stand further left than the text, and the button must clear both.
  if (line.ShowsListNumber()) left = std::min(left, line.Par->NumberPar->Lines[0]->GetPixelX(0));
  const int size = ScaleFrom96Dpi(13);
  const int middle = TwipsToPixelsY(line.Top) + GetBaseline(line) - MeasureToPixels(line.TextAscent) * 3 / 10;
  // Two button widths before the text leave one width free between them: with a size of 13 and
  // text at 100, the button covers 74 to 87.
  const int x = origin.x + left - 2 * size, y = origin.y + middle - size / 2;
  return {x, y, x + size, y + size};
}

// To be called when a box goes away, or PageMarks.cpp would go on reading the old one as the
// current table.
void TDocView::BoxGone(TBox* box) {
  if (box == CurrentTableBox) CurrentTableBox = nullptr;
}

// --- Any device

void TDocView::PaintPage(int index, HDC dc, int x, int y) {
  // Pages are laid out on demand. The index is tested again afterwards, as the document may end
  // before that page.
  if (index >= PageCount()) Paginate(PageCount(), index);
  if (index < 0 || index >= PageCount()) return;
  TPage& page = *Pages[static_cast<size_t>(index)];
  // The pixel rectangles hold for one resolution. They are worked out again when the page was last
  // arranged for another, as when printing follows painting on the screen.
  if (page.ArrangedDpi != DpiY) {
    page.UpdatePixelRects();
    page.ArrangedDpi = DpiY;
  }
  const RECT& size = page.PixelRect;
  TPagePainter painter(*this, dc, {x, y, x + size.right - size.left, y + size.bottom - size.top});
  painter.PaintPage(page, x, y);
}

// --- The window

void TDocView::Paint(HDC dc, HRGN region) {
  if (!Window) return;
  if (Painting) {  // asked for from inside a paint: its own comes afterwards
    ScheduleRepaint(0);
    return;
  }
  const RECT view = Window->GetTextViewRect();
  // The region's bounding box, cut to the text view, limits the drawing; without a region it is
  // the whole view.
  RECT clip = view;
  if (region) {
    GetRgnBox(region, &clip);
    IntersectRect(&clip, &clip, &view);
  }
  if (IsRectEmpty(&clip)) return;
  const int pagesBefore = PageCount();
  bool centred = false;
  {
    const TScoped mark(Painting, true);
    const TPaletteScope palette(PrintPreview);
    const TFlagScope caret(*this, {}, {sfCaretActive});
    Window->HideCaretMarks();
    if (!ServiceBitmap) ServiceBitmap = new TServiceBitmap;
    // Measured from the window's corner and not from the view's, so that the same coordinates
    // serve in the buffer and in the window.
    ServiceBitmap->EnsureSize(view.right, view.bottom);
    if (IsSpotMode()) SpotRange = ComputeSpotRange();
    StateFlags.reset(sfSpotReduced);
    // All that will show is made first: more pages may stand otherwise in their rows.
    while (!StateFlags[sfPaginated] && GetLastVisiblePage() >= PageCount()) Paginate(PageCount(), GetLastVisiblePage());
    PaintPages(clip);

    RECT band;
    if (IsSpotMode() && GetSpotBand(band)) {
      // Centring is tried when the spot is stale. If it moves the view, what was just drawn stands
      // in the wrong place and is not copied.
      centred = StateFlags[sfSpotStale] && CentreSpot(band);
      if (!centred) DimOutside(*ServiceBitmap, clip, band);
    }
    // Cleared before the second Paint, which would otherwise try to centre again and could call
    // itself once more.
    StateFlags.reset(sfSpotStale);

    if (!centred) {
      Window->PaintOver(ServiceBitmap->DC);
      const HDC target = dc ? dc : Window->GetDrawingDC();
      // The buffer was drawn over the whole bounding box; this keeps the copy to the region
      // itself. GDI works with a copy of the region, so the caller still owns the handle.
      if (region) SelectClipRgn(target, region);
      BitBlt(target, clip.left, clip.top, clip.right - clip.left, clip.bottom - clip.top, ServiceBitmap->DC, clip.left,
             clip.top, SRCCOPY);
      if (region) SelectClipRgn(target, nullptr);
      // A context fetched here is given back here, while one that was passed in stays with the
      // caller.
      if (!dc) Window->ReleaseDrawingDC(target);
    }
  }
  if (centred) {
    // Without arguments, because after the move the old clip no longer tells what has changed.
    Paint();
    Window->RecreateCaret();
    return;
  }
  if (StateFlags[sfCaretActive] && Window->HasFocus()) Window->UpdateCaretVisibility();
  // Drawing may have laid out further pages. What depends on their number is told after the
  // picture is complete.
  if (PageCount() == pagesBefore) return;
  PagesArranged();
  Host().RequestUIUpdate();
}

// Paints into the back buffer.
void TDocView::PaintPages(const RECT& clip) {
  TServiceBitmap& screen = *ServiceBitmap;
  TColorPalette& palette = ColorManager->ActivePalette();
  screen.FillRect(clip, palette[IsDraft() ? crPaper : crPageGap]);
  // Pairs with RestoreDC at the end, which takes back the clip set on the next line.
  const int saved = SaveDC(screen.DC);
  IntersectClipRect(screen.DC, clip.left, clip.top, clip.right, clip.bottom);
  {
    // Lives until the tinting is done, since the highlight regions gathered during PaintPage are
    // read from it.
    TPagePainter painter(*this, screen.DC, clip, &screen);
    for (int i = GetFirstVisiblePage(); i <= std::min(GetLastVisiblePage(), PageCount() - 1); i++) {
      TPage& page = *Pages[static_cast<size_t>(i)];
      const POINT origin = GetTextViewOrigin();
      RECT area = page.PixelRect;
      OffsetRect(&area, origin.x, origin.y);
      if (!IsDraft()) {
        RECT frame = area;
        InflateRect(&frame, 1, 1);
        screen.FrameRect(frame, palette[crPageOutline]);
        screen.FillRect(area, palette[crPaper]);
      }
      painter.PaintPage(page, area.left, area.top);
    }

    const POINT origin = GetTextViewOrigin();
    const COLORREF tint = palette[crSelection], lighter = LighterTint(tint);
    static constexpr TTintPattern Patterns[HighlightCount] = {tpSolid, tpSolid, tpStripes, tpDots, tpDots};
    // Tinting waits until all visible pages are drawn, so one region can cover a selection that
    // runs over several. The selection and the frames of shapes get the full tint, the other
    // layers the lighter one.
    for (int layer = 0; layer < HighlightCount; layer++) {
      const HRGN area = painter.GetHighlight(layer);
      if (!area) continue;
      TintRegion(screen, area, layer <= hlShapeFrames ? tint : lighter, Patterns[layer], origin);
      if (layer != hlSelection || !Preview.IsFramed()) continue;
      const HRGN inner = CreateRectRgn(0, 0, 0, 0);  // what lies two pixels inside on all sides
      CombineRgn(inner, area, nullptr, RGN_COPY);
      // The shifts add up: the area stands at 2, 0, then -2, 0, then 0, 2 and then 0, -2. What is
      // common to all four and the original is the inner part.
      for (const POINT& shift : {POINT{2, 0}, POINT{-4, 0}, POINT{2, 2}, POINT{0, -4}}) {
        OffsetRgn(area, shift.x, shift.y);
        CombineRgn(inner, inner, area, RGN_AND);
      }
      // Brings the area back to where it began. The inner part is then taken out of it, which
      // leaves a border two pixels wide.
      OffsetRgn(area, 0, 2);
      CombineRgn(area, area, inner, RGN_DIFF);
      for (const RECT& rect : GetRegionRects(area)) screen.FillRect(rect, palette[crNewTabStops]);
      // Made here and so deleted here; area was lent by the painter and is not.
      DeleteObject(inner);
    }
    if (WrapEditingShape && SelectedShapes.Count() == 1 && !PrintPreview && WrapEditingShape->PlacedPage) {
      RECT rect = WrapEditingShape->GetPixelRect();
      const RECT& page = WrapEditingShape->PlacedPage->PixelRect;
      OffsetRect(&rect, origin.x + page.left, origin.y + page.top);
      // While the outline is being dragged, the points under way are shown instead of the shape's
      // own.
      const bool dragged = !DraggedWrapPolygon.empty();
      DrawWrapOutline(screen.DC,
                      GetWrapPolygonPixels(dragged ? DraggedWrapPolygon : GetWrapPolygon(*WrapEditingShape), rect));
    }
  }
  // After the tinting, so that these bars keep their plain red even inside a selection.
  PaintOvertypePlaces();
  RestoreDC(screen.DC, saved);
}

void TDocView::PaintOvertypePlaces() {
  const POINT view = GetTextViewOrigin();
  for (const TDocPos& place : OvertypePlaces) {
    // Places may point at paragraphs that are no longer there or have no lines yet; both must be
    // ruled out before Lines is read.
    if (place.Par >= Pars.Count() || !Pars[place.Par]->IsPlaced()) continue;
    const TLine& line = *Pars[place.Par]->Lines[Pars[place.Par]->LineAtOffset(place.Offset, INT32_MAX)];
    if (!line.Box) continue;
    const POINT origin = GetLineOrigin(line);
    // Held within the line, so that an offset outside it shows at the nearest end.
    const int x = view.x + origin.x + line.GetPixelX(std::clamp(place.Offset - line.FirstChar, 0, line.CharCount));
    const int y = view.y + origin.y;
    FillRectWithColor(ServiceBitmap->DC, {x, y, x + ScaleFrom96Dpi(2), y + line.GetPixelHeight()},
                      ColorManager->AdaptColor(RGB(255, 0, 0)));
  }
}

void TDocView::Repaint() {
  if (StateFlags[sfPaintLocked] || !Window) return;
  Paint();
  if (!StateFlags[sfDeferWindowUpdate]) Window->UpdateRulers();
}

void TDocView::ScheduleRepaint(int milliseconds) {
  // Zero and negative values are stored as they are and not as a time. The sum is made in 64 bits,
  // so a large tick count cannot overflow.
  RepaintDeadline = milliseconds <= 0 ? milliseconds : int64_t{GetTickCountPositive()} + milliseconds;
  StateFlags.set(sfRepaintScheduled);
}

// --- Only some text

HRGN TDocView::GetTextRegion(const TCompoundFragment& fragments) {
  const HRGN region = CreateRectRgn(0, 0, 0, 0);
  const POINT origin = GetTextViewOrigin();
  const RECT view = Window->GetTextViewRect();
  const auto addBand = [&](int top, int bottom) {  // over the whole width: letters, numbers and frames stick out
    AddRectToRegion({view.left, top + origin.y - 3, view.right, bottom + origin.y + 3}, region);
  };
  for (int i = GetFirstVisiblePage(); i <= std::min(GetLastVisiblePage(), PageCount() - 1); i++) {
    TPage& page = *Pages[static_cast<size_t>(i)];
    const auto addBox = [&](TBox& box) {
      const int top = box.GetAbsolutePixelPos({0, 0}).y;
      addBand(top, top + box.PixelRect.bottom - box.PixelRect.top);
    };
    // Cells also show where they have no lines: selected as a whole, beside those that go on, and in repeated headers.
    const auto addCells = [&](const auto& self, TBox& box) -> void {
      for (TBox* child : box) self(self, *child);
      // A cell belongs to the fragments when they contain its end position, which holds even if
      // none of its lines is on this page.
      if (box.Kind == bkCell && fragments.ContainsPosClosed(static_cast<TCellBox&>(box).CellRange.End)) addBox(box);
      const auto* table = box.Kind == bkTable ? static_cast<TTableBox*>(&box) : nullptr;
      // From here on it concerns later parts of a table that repeat its header rows. The header's
      // lines belong to the first part, so the line search below would miss a change in them.
      if (!table || !table->PreviousPart || table->HeaderHeight == 0) return;
      const TFragment headers{{table->FirstPar, 0}, GetParEndPos(table->HeaderLastPar)};
      if (std::ranges::any_of(fragments, [&](auto& each) { return IntersectFragments(each, headers).has_value(); }))
        addBox(box);
    };
    addCells(addCells, page);
    const auto addLine = [&](const TLine& line) {
      int first, last;
      if (!line.FindSelectedFragments(fragments, first, last)) return;
      // In a cell the whole cell is added and not just the line, as its ground is tinted too when
      // it is selected as a whole.
      if (TCellBox* cell = line.Box->GetCellBox()) {
        addBox(*cell);
      } else {
        const int top = GetLineOrigin(line).y, baseline = top + GetBaseline(line);
        addBand(std::min(top, baseline - MeasureToPixels(line.Ascent)),  // more than its height when that is exact
                std::max(top + line.GetPixelHeight(), baseline + MeasureToPixels(line.Descent)));
      }
    };
    TList<TLine*> lines;
    page.CollectLines(0, lines);
    for (const TLine* line : lines) {
      addLine(*line);
      const TLine& before = *line->Par->Lines[0];
      if (line->Index == 1 && before.Has(lfDropCapLine) && before.Box) addLine(before);
    }
    for (const TShape* shape : page.Shapes) {
      // A shape without an anchor paragraph gets -1 and an empty length, so that GetParLength is
      // not asked about a paragraph that does not exist.
      const int anchor = shape->AnchorPar ? shape->AnchorPar->GetIndex() : -1;
      const TFragment place = MakeParFragment(anchor, 0, anchor < 0 ? 0 : GetParLength(anchor));
      const bool changes = std::any_of(fragments.begin(), fragments.end(),
                                       [&](const TFragment& f) { return IntersectFragments(f, place).has_value(); });
      if (!changes) continue;
      const RECT rect = shape->GetPixelRect();
      addBand(page.PixelRect.top + rect.top - 8, page.PixelRect.top + rect.bottom + 8);
    }
  }
  return region;
}

// With painting locked, Repaint returns at once; in spot mode it paints the whole window, because
// the dimming reaches beyond the changed text.
void TDocView::RepaintFragment(const TCompoundFragment& fragments) {
  if (!Window || fragments.IsCaretOnly()) return;
  if (StateFlags[sfPaintLocked] || IsSpotMode()) {
    Repaint();
    return;
  }
  const HRGN region = GetTextRegion(fragments);
  RECT box;
  // An empty region means that nothing visible has changed. Paint uses the region only while it
  // runs, so it can be deleted right afterwards.
  if (GetRgnBox(region, &box) != NULLREGION) Paint(nullptr, region);
  DeleteObject(region);
}

// Selection must already hold the new bounds. Only the difference is painted: going from 10–20 to
// 15–30 leaves 10–15 and 20–30, while equal bounds leave no part at all.
void TDocView::RepaintSelectionChange(const TFragment& oldBounds) {
  TFragment parts[2];
  const int count = XorFragments(parts[0], parts[1], oldBounds, Selection.GetBounds());
  TCompoundFragment changed;
  for (int i = 0; i < count; i++) changed.Gather(parts[i]);
  RepaintFragment(changed);
}
