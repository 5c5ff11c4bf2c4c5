// What belongs to editing a page and is never printed: limits of the margins, labels of the header being edited,
// handles of tables and shapes, the anchor of the selected shapes.
#include <algorithm>

#include "document/layout/PageSides.h"
#include "document/view/PagePainter.h"
#include "document/view/ShapeDrawing.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"

namespace {

// At least one, so that thicknesses and gaps built from it cannot shrink to nothing.
int Unit() { return std::max(1, ScaleFrom96Dpi(1)); }

RECT Moved(RECT rect, int x, int y) {
  OffsetRect(&rect, x, y);
  return rect;
}

// The pages' text limits in window pixels.
struct TLimits {
  int Left, Right, Top, Bottom;
};
// The result is in window pixels because area is the page's rectangle in the window. A header or
// footer box replaces the section's margin on its side: its rectangle counts from the page's top,
// so a header box ending at 90 on a page drawn at 200 puts the upper limit at 290. Without a box
// the margin from the page setup is used.
TLimits GetLimits(const TDocView& doc, const TPage& page, const RECT& area) {
  const TPageSetup& setup = page.Section->PageSetup;
  const TSideMargins sides = GetSideMargins(page);
  return {
      area.left + doc.TwipsToPixelsX(sides.Left), area.right - doc.TwipsToPixelsX(sides.Right),
      area.top + (page.HeaderBox ? int{page.HeaderBox->PixelRect.bottom} : doc.TwipsToPixelsY(setup.Top)),
      page.FooterBox ? area.top + int{page.FooterBox->PixelRect.top} : area.bottom - doc.TwipsToPixelsY(setup.Bottom)};
}

// Searches depth first and tests a box before its children, so that tables nested in cells are
// reached too. Where an outer and an inner table begin at the same paragraph, the outer one is
// returned. The result is null when no part of the table is below this box.
TTableBox* FindTable(TBox& box, int firstPar) {
  for (TBox* child : box) {
    if (child->Kind == bkTable && static_cast<TTableBox*>(child)->FirstPar == firstPar) {
      return static_cast<TTableBox*>(child);
    }
    if (TTableBox* found = FindTable(*child, firstPar)) return found;
  }
  return nullptr;
}

}  // namespace

void TPagePainter::PaintPageMarks(TPage& page, const RECT& area) {
  if (doc_.ViewMode == vmPageLayout && !page.HasNoLines()) {
    if (ViewOptions.Flags & voMarginLimits) PaintBoundaries(page, area);
    if (doc_.EditedField) PaintHeaderLabels(page, area);
  }
  if (doc_.CurrentTableBox) PaintTableHandles(page, area);
  PaintShapeHandles(page, area);
  // The mark's rectangle is in the coordinates of page.PixelRect, so it is moved by the distance
  // between that rectangle and the place where the page is being drawn.
  PaintAnchorMark(page, area.left - page.PixelRect.left, area.top - page.PixelRect.top);
}

void TPagePainter::PaintBoundaries(const TPage& page, const RECT& area) {
  const TLimits limits = GetLimits(doc_, page, area);
  const auto pattern = GeneralOptions.FlagsDOff & goWideMarginDots ? TServiceBitmap::DotPairs : TServiceBitmap::FarDots;
  const COLORREF color = PaletteColor(crMarginLimit);
  // The lines stand one unit outside the text on both sides, so that they do not run through its
  // first and last letters.
  screen_->DrawPatternVLine(limits.Left - Unit(), area.top, area.bottom - 1, pattern, color);
  screen_->DrawPatternVLine(limits.Right + Unit(), area.top, area.bottom - 1, pattern, color);
  // While a header or footer is edited, PaintHeaderLabels draws the horizontal lines instead,
  // along the edges of their boxes.
  if (ViewOptions.Flags & voHideWhiteSpace || doc_.EditedField) return;
  const int top = limits.Top - 2 * Unit();  // above the border of a table that begins the page
  screen_->DrawPatternHLine(area.left, area.right - 1, top, pattern, color);
  screen_->DrawPatternHLine(area.left, area.right - 1, limits.Bottom + Unit(), pattern, color);
}

// "En-tête de section 2" above the text being edited, and whether it is the previous section's.
void TPagePainter::PaintHeaderLabels(TPage& page, const RECT& area) {
  const TPageSetup& setup = page.Section->PageSetup;
  const TLine* firstLine = page.FirstLine(StorySet(stMainText));
  // A page counts as the section's first when its main text begins with character 0 of the
  // section's first paragraph. A page on which that paragraph merely goes on fails the test on
  // FirstChar, and a page without main text fails on the null line.
  const bool titlePage = setup.TitlePage == 1 && firstLine && firstLine->FirstChar == 0 &&
                         firstLine->Par->GetIndex() == page.Section->FirstPar;
  // The first page takes precedence over left and right, so a section with both settings names its
  // opening page by the former. Both settings are compared with 1, so other values count as off.
  const std::string kind = titlePage                   ? " de première page"
                           : setup.EvenOddHeaders != 1 ? ""
                           : IsLeftPage(page)          ? " de page paire"
                                                       : " de page impaire";
  const bool limits = ViewOptions.Flags & voMarginLimits;
  const TLimits text = GetLimits(doc_, page, area);
  const int left = (limits ? text.Left : int{area.left}) + 10, right = (limits ? text.Right : int{area.right}) - 10;

  // A negative lfHeight asks GDI for the height of the characters without their internal leading.
  // The font is made anew for each call and belongs to this method until its end.
  const HFONT font = [&] {
    LOGFONTW description;
    GetObjectW(GetStockObject(DEFAULT_GUI_FONT), sizeof description, &description);
    description.lfHeight = -ScaleFrom96Dpi(doc_.Zoom <= 50 ? 9 : 11);
    return CreateFontIndirectW(&description);
  }();
  const HGDIOBJ before = SelectObject(dc_, font);
  SetTextColor(dc_, PaletteColor(crText));
  TEXTMETRICW metrics;
  GetTextMetricsW(dc_, &metrics);
  for (const bool footer : {false, true}) {
    const TBox* box = footer ? page.FooterBox : page.HeaderBox;
    if (!box) continue;
    const int top = area.top + box->PixelRect.top, bottom = area.top + box->PixelRect.bottom;
    for (const int y : {top - Unit(), bottom}) {
      screen_->DrawPatternHLine(area.left, area.right - 1, y, TServiceBitmap::FarDots, PaletteColor(crFormattingMarks));
    }
    std::string label = (footer ? "Pied de page" : "En-tête") + kind;
    // The shorter word avoids saying page twice: "Pied de première page", not "Pied de page de
    // première page".
    if (footer && !kind.empty()) label = "Pied" + kind;
    if (doc_.Sections.size() > 1) label += " de section " + std::to_string(page.HeaderSection->Index + 1);
    // A baseline and not an upper edge, so the context must align text by its baseline. With a
    // unit of 1, a header box at 100 and a descent of 3 give 95; a footer box ending at 200 and an
    // ascent of 11 give 213. The label thus stays clear of the dotted line on either side.
    const int baseline =
        footer ? bottom + 2 * Unit() + int{metrics.tmAscent} : top - 2 * Unit() - int{metrics.tmDescent};
    const auto widthOf = [&](std::u16string_view text) {
      SIZE size;
      GetTextExtentPoint32W(dc_, text.data(), static_cast<int>(text.size()), &size);
      return int{size.cx};
    };
    const std::u16string wide = Utf8ToWide(label);
    TextOutW(dc_, left, baseline, wide.data(), static_cast<int>(wide.size()));

    const TField* shown = footer ? page.FooterField : page.HeaderField;
    const auto& own = page.HeaderSection->HeaderFooters;
    // The second label is for a field that is shown here but is missing from the section's own
    // list, which means that it is taken over from elsewhere. Without a field there is nothing to
    // say.
    if (!shown || std::find(own.begin(), own.end(), shown) != own.end()) continue;
    const std::u16string_view same = u"Identique au précédent";
    const int start = right - widthOf(same), height = metrics.tmHeight;
    // One text height must remain free between the two labels. With left at 110, a label 150 wide
    // and a height of 14, the second may start at 274 or further right.
    const bool beside = left + widthOf(wide) + height <= start;  // else on a line of its own, away from the text
    TextOutW(dc_, beside ? start : left,
             baseline + (beside   ? 0
                         : footer ? height
                                  : -height),
             same.data(), static_cast<int>(same.size()));
  }
  // The old font has to be selected again first, as GDI does not delete an object that is still
  // selected in a context.
  SelectObject(dc_, before);
  DeleteObject(font);
}

// --- Tables

void TPagePainter::PaintTableHandles(TPage& page, const RECT& area) {
  TTableBox* table = doc_.CurrentTableBox;
  const bool here = table->Page == &page;
  // A table that runs over several pages has a box on each; the parts are recognised by their
  // common first paragraph.
  if (!here) table = FindTable(page, table->FirstPar);
  if (!table) return;
  // The insert marker takes the place of the handles. It is drawn with the page that holds the
  // current box, so that the table's other pages do not repeat it.
  if (doc_.TableInsertMarker.Kind != TTableInsertMarker::None) {
    if (here) PaintInsertMarker(page);
    return;
  }
  const COLORREF red = ColorManager->AdaptColor(0xFF);
  // The handles' rectangles count from the table's corner. They need the table's place on the page
  // and then the page's place in the window.
  const POINT origin = table->GetPagePixelPos({0, 0});
  const int t = Unit();
  if (doc_.ViewMode == vmPageLayout && table->Has(bfTableStart)) {
    const RECT r = Moved(table->MoveHandle, area.left + origin.x, area.top + origin.y);
    Fill(r, PaletteColor(crPaper));
    const int middle = (r.top + r.bottom) / 2;
    // A bar with a short upright near either end. In a handle from 0 to 13 with a unit of 1, the
    // bar runs from 2 to 11 and the uprights stand at 3 and 9, reaching one pixel above and below
    // it.
    Fill({r.left + 2 * t, middle, r.right - 2 * t, middle + t}, red);
    Fill({r.left + 3 * t, middle - t, r.left + 4 * t, middle + 2 * t}, red);
    Fill({r.right - 4 * t, middle - t, r.right - 3 * t, middle + 2 * t}, red);
    Frame(r, t, red);
  }
  if (table->Has(bfTableEnd)) {
    const RECT r = Moved(table->ResizeHandle, area.left + origin.x, area.top + origin.y);
    Fill(r, PaletteColor(crPaper));
    Frame(r, t, red);
  }
}

// A button with a plus sign, and a double line where a row or column would go.
void TPagePainter::PaintInsertMarker(TPage& page) {
  const TTableInsertMarker& marker = doc_.TableInsertMarker;
  const COLORREF red = ColorManager->AdaptColor(0xFF), paper = PaletteColor(crPaper);
  // The side of the button, in pixels. The arms of the plus run from 5 to 15 and lie t on either
  // side of 10, so marker.Rect must have this size for the plus to be centred.
  constexpr int A = 20;
  const int t = Unit();
  // Used without any shift, unlike the handles above: the marker's rectangle is already in window
  // pixels.
  const RECT& r = marker.Rect;
  Fill(r, paper);
  Frame(r, 2 * t, red);
  Fill({r.left + A / 4, r.top + A / 2 - t, r.left + A / 4 + A / 2, r.top + A / 2 + t}, red);
  Fill({r.left + A / 2 - t, r.top + A / 4, r.left + A / 2 + t, r.top + A / 4 + A / 2}, red);

  // Three strips, each 2 t thick, centred on the given line: with t at 1 they cover -3 to -1 in
  // red, -1 to 1 in the paper's colour and 1 to 3 in red. The middle one covers whatever border
  // was there.
  const auto bands = [&](int x1, int y1, int x2, int y2, bool vertical) {
    for (int i = 0; i < 3; i++) {
      const int from = (2 * i - 3) * t, to = from + 2 * t;
      Fill(vertical ? RECT{x1 + from, y1, x1 + to, y2} : RECT{x1, y1 + from, x2, y1 + to}, i == 1 ? paper : red);
    }
  };
  if (marker.Kind == TTableInsertMarker::Row) {
    // Begins under the button's frame, which is 2 t thick, so that no gap shows between the two.
    const int x = r.right - 2 * t, y = (r.top + r.bottom) / 2;
    if (!marker.TableRow) {
      bands(x, y, x + marker.Length, y, false);
      return;
    }
    const TTableRow& row = *marker.TableRow;
    int from = x;
    for (int i = 0; i < row.CellCount(); i++) {
      const int right = r.right + doc_.TwipsToPixelsX(row.CellRight(i) - row.LeftEdge);
      // A cell that continues a merged one gets no line, as no row boundary passes through it. The
      // next piece still has to start at its own left edge, so from moves on in either case.
      if (!row.Cells[static_cast<size_t>(i)].IsMergeContinuation()) bands(from, y, right, y, false);
      from = right;
    }
    return;
  }
  const POINT scroll = doc_.GetTextViewOrigin();
  const int x = r.left + A / 2;
  for (TBox* child : *doc_.CurrentTableBox) {
    auto* cell = child->Kind == bkCell ? static_cast<TCellBox*>(child) : nullptr;
    if (!cell || !cell->IsDrawn()) continue;
    int32_t left, right;
    cell->GetExtent(left, right);
    // An inner boundary is found as the right edge of the cell before it. Left edges count for the
    // first cell of a row alone, or the same boundary would be drawn twice.
    const bool atRight = SameWidth(right, marker.Edge), atLeft = cell->CellIndex == 0 && SameWidth(left, marker.Edge);
    if (!atRight && !atLeft) continue;
    const POINT top = cell->GetAbsolutePixelPos({0, 0});
    const int y = top.y + scroll.y, height = cell->PixelRect.bottom - cell->PixelRect.top;
    // In the first row the line begins 2 t higher, above the upper edge of the cell.
    bands(x, y - (cell->Has(bfFirstRow) ? 2 * t : 0), x, y + height, true);
  }
}

// --- Shapes

void TPagePainter::PaintShapeHandles(const TPage& page, const RECT& area) {
  // While a header or footer is edited, handles appear on the page where that is done and not on
  // the others.
  if (doc_.EditedField && doc_.EditedPage != page.PageIndex) return;
  const COLORREF color = PaletteColor(crSelection), paper = PaletteColor(crPaper);
  for (TShape* shape : doc_.SelectedShapes) {
    if (!page.Shapes.Contains(shape)) continue;
    const RECT rect = Moved(shape->GetPixelRect(), area.left, area.top);
    screen_->FrameRectThick(rect, color);
    // Worked out from the rectangle that has already been moved, so the handles need no shift of
    // their own.
    for (const TShapeHandle& handle : GetShapeHandles(rect)) {
      Fill(handle.Rect, paper);
      Frame(handle.Rect, 2, color);
    }
  }
}

void TPagePainter::PaintAnchorMark(const TPage& page, int dx, int dy) {
  RECT mark;
  if (doc_.SelectedShapes.IsEmpty()) return;
  // An anchor being dragged shows at the paragraph under way; a negative number means that none is
  // dragged, and the first selected shape decides.
  const TPar* anchor =
      doc_.DraggedAnchorPar >= 0 ? doc_.Pars[doc_.DraggedAnchorPar] : doc_.SelectedShapes[0]->AnchorPar;
  if (!anchor || !page.GetAnchorMarkRect(*anchor, mark)) return;
  OffsetRect(&mark, dx, dy);
  // The drawing is seven units wide and is laid out in half units round c, the left edge of the
  // shank. With a mark 14 wide, u is 2, h is 1 and c lies 6 from the left, so offsets run from -6
  // to 8.
  const int u = (mark.right - mark.left) / 7, h = u / 2;
  const int c = (mark.left + mark.right) / 2 - h, top = mark.top, bottom = mark.bottom;
  // Inverting keeps the mark visible on any ground, but the pieces must not overlap: a pixel
  // inverted twice has its old colour back.
  const auto invert = [&](int x1, int x2, int y1, int y2) {
    const RECT rect{c + x1, y1, c + x2, y2};
    InvertRect(dc_, &rect);
  };
  invert(0, u, top, top + h);                 // the ring's top,
  invert(0, u, top + h + u, bottom - 3 * h);  // the shank,
  invert(-h, u + h, bottom - 3 * h, bottom);  // and its base
  // Two pieces of equal size on either side of the shank, with Left and Right counted from c. With
  // h at 1 and u at 2, the second entry covers -3 to -1 and 3 to 5, which mirror each other about
  // the shank from 0 to 2.
  struct TPair {
    int Left, Right, Width, Top, Height;
  };
  const TPair pairs[] = {
      {-h, u, h, top + h, u},                     // sides of the ring
      {-3 * h, u + h, 2 * h, bottom - 2 * h, h},  // the arms
      {-4 * h, u + h, 3 * h, bottom - 3 * h, h},
      {-5 * h, u + 2 * h, 3 * h, bottom - 4 * h, h},
      {-5 * h, u + 3 * h, 2 * h, bottom - 5 * h, h},
      {-6 * h, u + 4 * h, 2 * h, bottom - 6 * h, h},
      {-6 * h, u + 3 * h, 3 * h, bottom - 7 * h, h},  // the barbs
      {-6 * h, u + 5 * h, h, bottom - 8 * h, h},
  };
  for (const TPair& pair : pairs) {
    invert(pair.Left, pair.Left + pair.Width, pair.Top, pair.Top + pair.Height);
    invert(pair.Right, pair.Right + pair.Width, pair.Top, pair.Top + pair.Height);
  }
}
