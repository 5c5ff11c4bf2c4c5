// Pages and the boxes on them.
#include <algorithm>
#include <numeric>
#include <optional>

#include "document/layout/EditedHeader.h"
#include "document/layout/PageSides.h"
#include "document/printing/PrinterPaper.h"
#include "document/view/PagePainter.h"
#include "document/view/SelectionQueries.h"
#include "document/view/ShapeDrawing.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/settings/ViewOptions.h"

namespace {

constexpr int32_t RuleThickness = 16;  // of the lines above notes and between columns, twips

// Takes only the size from PixelRect, as its position counts from the parent; x and y are where
// the box goes on the device.
RECT BoxRect(const TBox& box, int x, int y) {
  return {x, y, x + box.PixelRect.right - box.PixelRect.left, y + box.PixelRect.bottom - box.PixelRect.top};
}

RECT Moved(RECT rect, int x, int y) {
  OffsetRect(&rect, x, y);
  return rect;
}

}  // namespace

// Without a screen bitmap the painter works for a printer: it shows no formatting marks and has no
// highlights.
TPagePainter::TPagePainter(TDocView& doc, HDC dc, const RECT& clip, TServiceBitmap* screen)
    : doc_(doc),
      dc_(dc),
      screen_(screen),
      clip_(clip),
      screenBounds_(screen ? screen->Bounds : RECT{}),
      showMarks_(screen && !doc.PrintPreview &&
                 (ViewOptions.Flags & voFormattingMarks || (doc.IsPreviewShown() && doc.Preview.WithMarks))) {
  GetViewportOrgEx(dc, &origin_);
  PrepareContext();
  if (!screen) return;
  // The bitmap's bounds are narrowed for as long as the painter lives; the destructor puts them
  // back.
  IntersectRect(&screen->Bounds, &screenBounds_, &clip);
  doc.UpdateFieldIndex();
  // The order has to match the layer numbers, since IsCellSelected and PaintShape look up a layer
  // by its index.
  highlights_ = {&doc.Selection, nullptr, doc.PrintPreview ? nullptr : &doc.ProtectedRanges,
                 doc.HasOccurrences() ? &doc.Occurrences : nullptr,
                 doc.IsFindHighlightActive() ? &doc.FindHits : nullptr};
  // A mere caret covers nothing, so it is dropped here and later code need only test for null.
  for (const TCompoundFragment*& ranges : highlights_) {
    if (ranges && ranges->IsCaretOnly()) ranges = nullptr;
  }
}

// The regions gathered by AddHighlight belong to the painter and are freed here. The text
// alignment is set to left and top, whatever it was before.
TPagePainter::~TPagePainter() {
  SetTextAlign(dc_, TA_LEFT | TA_TOP);
  if (screen_) screen_->Bounds = screenBounds_;
  for (const HRGN region : regions_) {
    if (region) DeleteObject(region);
  }
}

// --- Tools

void TPagePainter::PrepareContext() {
  SetBkMode(dc_, TRANSPARENT);
  // With this alignment the y given for a text is that of its baseline, not of its top.
  SetTextAlign(dc_, TA_LEFT | TA_BASELINE);
}

// Narrows three things together: clip_, by which boxes are skipped, the bitmap's bounds and the
// context's own clipping. Clips may be nested, but must end in reverse order, as each restores the
// context saved last.
TPagePainter::TClip::TClip(TPagePainter& painter, const RECT& rect) : painter_(painter), before_(painter.clip_) {
  IntersectRect(&painter.clip_, &before_, &rect);
  if (painter.screen_) IntersectRect(&painter.screen_->Bounds, &painter.screenBounds_, &painter.clip_);
  SaveDC(painter.dc_);
  IntersectClipRect(painter.dc_, rect.left, rect.top, rect.right, rect.bottom);
}

TPagePainter::TClip::~TClip() {
  RestoreDC(painter_.dc_, -1);
  painter_.clip_ = before_;
  // The bounds are worked out anew from the painter's full ones, since the narrowed rectangle
  // can't be widened again.
  if (painter_.screen_) IntersectRect(&painter_.screen_->Bounds, &painter_.screenBounds_, &before_);
}

COLORREF TPagePainter::AutoTextColor(bool dimmed) const {
  return dimmed ? ColorManager->AdaptColor(0xC0C0C0) : PaletteColor(crText);
}

void TPagePainter::Fill(const RECT& rect, COLORREF color) {
  if (screen_) {
    screen_->FillRect(rect, color);
  } else {
    FillRectWithColor(dc_, rect, color);
  }
}

// Merges fills of the same colour and style that touch or overlap along a whole side, then paints
// what remains. So {0, 0, 100, 20} and {0, 20, 100, 40} become one fill 40 high, and a pattern
// runs on without a break.
void TPagePainter::FillJoined(const TFills& fills) {
  TFills joined;
  for (const TFill& fill : fills) {
    joined.push_back(fill);
    const auto join = [&] {
      const RECT& b = joined.back().Rect;
      // Goes backwards from the newest fill. The merged one keeps the newest place in the order,
      // and so is painted after those that came between.
      for (size_t i = joined.size() - 1; i-- > 0;) {
        RECT& a = joined[i].Rect;
        const bool stacked = a.left == b.left && a.right == b.right && a.top <= b.bottom && b.top <= a.bottom;
        const bool abreast = a.top == b.top && a.bottom == b.bottom && a.left <= b.right && b.left <= a.right;
        const bool alike = joined[i].Color == joined.back().Color && joined[i].Style == joined.back().Style;
        if (!alike || !(stacked || abreast)) continue;
        // Copied before the erase, which moves the elements and leaves a and b unusable.
        const RECT both{std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                        std::max(a.bottom, b.bottom)};
        joined.erase(joined.begin() + static_cast<ptrdiff_t>(i));
        joined.back().Rect = both;
        return true;
      }
      return false;
    };
    while (join()) continue;
  }
  for (const TFill& fill : joined) FillBorder(fill);
}

// Strokes and gaps in turn.
void TPagePainter::FillDashed(const RECT& line, bool down, int origin, std::span<const int> dashes, COLORREF color) {
  const int from = down ? line.top : line.left, to = down ? line.bottom : line.right;
  const int period = std::accumulate(dashes.begin(), dashes.end(), 0);
  // The last start of the pattern at or before the line's beginning, so that pieces with the same
  // origin stay in step. From 10 with origin 3 and period 6 it is 9. The second remainder is for a
  // line that begins before the origin, where the first is negative. The dashes must add up to
  // more than zero.
  int at = from - ((from - origin) % period + period) % period;
  for (size_t i = 0; at < to; at += dashes[i], i = (i + 1) % dashes.size()) {
    // A stroke that begins before the line or runs past its end is cut to it.
    const int start = std::max(at, from), end = std::min(at + dashes[i], to);
    if (i % 2 != 0 || start >= end) continue;
    Fill(down ? RECT{line.left, start, line.right, end} : RECT{start, line.top, end, line.bottom}, color);
  }
}

void TPagePainter::Frame(const RECT& r, int thickness, COLORREF color) {
  Fill({r.left, r.top, r.right, r.top + thickness}, color);
  Fill({r.left, r.bottom - thickness, r.right, r.bottom}, color);
  // The upright strips leave out the corners, which the strips above and below have already
  // filled.
  Fill({r.left, r.top + thickness, r.left + thickness, r.bottom - thickness}, color);
  Fill({r.right - thickness, r.top + thickness, r.right, r.bottom - thickness}, color);
}

// Right and bottom edges are exclusive, so a rectangle that merely touches the clip counts as
// outside. The slack widens it on all sides.
bool TPagePainter::IsOutside(const RECT& rect, int slack) const {
  return rect.right + slack <= clip_.left || rect.left - slack >= clip_.right || rect.bottom + slack <= clip_.top ||
         rect.top - slack >= clip_.bottom;
}

// Only gathers the area of a layer, cut to the present clip; nothing is painted here. The region
// is created with the first rectangle, so an unused layer stays null.
void TPagePainter::AddHighlight(int layer, const RECT& rect) {
  RECT visible;
  if (!IntersectRect(&visible, &rect, &clip_)) return;
  HRGN& region = regions_[static_cast<size_t>(layer)];
  if (!region) region = CreateRectRgn(0, 0, 0, 0);
  AddRectToRegion(visible, region);
}

// --- A page

void TPagePainter::PaintPage(TPage& page, int x, int y) {
  const RECT area = BoxRect(page, x, y);
  if (IsOutside(area)) return;
  const bool layout = doc_.ViewMode == vmPageLayout;
  // The margins are coloured first, so that headers and shapes come to lie on them.
  if (OnScreen() && layout && !doc_.PrintPreview && !page.HasNoLines()) PaintMargins(page, area);

  std::optional<TEditedHeaderLayout> elsewhere;
  const bool headerShapes = std::any_of(page.Shapes.begin(), page.Shapes.end(),  // they may stand anywhere on it
                                        [](const TShape* shape) { return shape->PlacedStory == stHeadersFooters; });
  for (TField* field : {page.HeaderField, page.FooterField}) {
    const TBox* box = field == page.HeaderField ? page.HeaderBox : page.FooterBox;
    if (!field || !box || (!headerShapes && IsOutside(Moved(box->PixelRect, x, y)))) continue;
    if (field == doc_.EditedField) {
      // On the page where it is being edited the header is left as it stands. On other pages it is
      // laid out just for this painting, with elsewhere held until the function ends.
      if (page.PageIndex == doc_.EditedPage) continue;
      elsewhere.emplace(doc_);
    }
    page.LayoutHeaderFooter(field);
  }

  {
    RECT printable = area;
    if (OnScreen() && doc_.PrintPreview) {
      // The preview cuts off what the default printer couldn't put on paper. Elsewhere the whole
      // page is the limit.
      const RECT border = doc_.TwipsRectToPixels(GetMinMargins(page.Section->PageSetup));
      printable = {area.left + border.left, area.top + border.top, area.right - border.right,
                   area.bottom - border.bottom};
    }
    const TClip clip(*this, printable);
    for (TShape* shape : page.Shapes) {
      // Set anew for each painting, because PaintShape relies on it; when printing it is false.
      shape->AnchorSelected = OnScreen() && doc_.ShapesInSelection.Contains(shape);
    }
    // The same header is painted on many pages, but its cells may show a highlight only on the
    // page where it is edited. The body is set free again below.
    highlightsText_ = doc_.EditedField && doc_.EditedPage == page.PageIndex;
    // From the bottom up: shapes behind the header's text, that text, shapes in front of it, and
    // then the same three for the body, which may thus cover the header.
    PaintShapes(page, x, y, true, true);
    for (TBox* box : {page.HeaderBox, page.FooterBox}) {
      if (box) PaintBox(*box, x + box->PixelRect.left, y + box->PixelRect.top);
    }
    PaintShapes(page, x, y, true, false);
    highlightsText_ = true;
    if (!OnScreen() || !doc_.EditedField || !doc_.HidesBodyText) {
      PaintShapes(page, x, y, false, true);
      for (TBox* box : page) {
        // The header and footer are among the page's children too, and have been painted above.
        if (box != page.HeaderBox && box != page.FooterBox) {
          PaintBox(*box, x + box->PixelRect.left, y + box->PixelRect.top);
        }
      }
      PaintShapes(page, x, y, false, false);
    }
    if (OnScreen() && !doc_.PrintPreview) PaintPageMarks(page, area);
  }

  if (elsewhere) {
    TBox* box = doc_.EditedField == page.HeaderField ? page.HeaderBox : page.FooterBox;
    // The lines laid out for this painting are removed only now, after the boxes were painted from
    // them.
    box->DeleteChildren();
  }
}

// A colour mode may give the margins a colour of their own; the corners are a little darker.
void TPagePainter::PaintMargins(TPage& page, const RECT& area) {
  const COLORREF color = PaletteColor(crPageMargin);
  // When margin and paper have the same colour there is nothing to set apart.
  if (color == PaletteColor(crPaper)) return;
  const TPageSetup& setup = page.Section->PageSetup;
  const TSideMargins sides = GetSideMargins(page);
  const int left = area.left + doc_.TwipsToPixelsX(sides.Left), right = area.right - doc_.TwipsToPixelsX(sides.Right);
  int top = area.top, bottom = area.bottom;
  // With the white space hidden, or a header being edited, top and bottom stay at the page's edges
  // and only the sides are coloured.
  if (!(ViewOptions.Flags & voHideWhiteSpace) && !doc_.EditedField) {
    top += page.HeaderBox ? page.HeaderBox->PixelRect.bottom : doc_.TwipsToPixelsY(setup.Top);
    bottom = page.FooterBox ? area.top + page.FooterBox->PixelRect.top : bottom - doc_.TwipsToPixelsY(setup.Bottom);
    bottom++;
  }
  const auto corner = [color](int shift) {
    const int channel = static_cast<int>(color >> shift & 0xFF);
    // Channels from 64 up go down by 4 and lower ones go up by 4, so none leaves its range: 0x40
    // becomes 0x3C and 0x3F becomes 0x43.
    return static_cast<COLORREF>(channel >= 64 ? channel - 4 : channel + 4) << shift;
  };
  const COLORREF corners = color == 0xFFFFFF ? color : corner(0) | corner(8) | corner(16);
  Fill({left, area.top, right, top}, color);
  Fill({left, bottom, right, area.bottom}, color);
  Fill({area.left, top, left, bottom}, color);
  Fill({right, top, area.right, bottom}, color);
  for (const auto& [y1, y2] : {std::pair(int{area.top}, top), std::pair(bottom, int{area.bottom})}) {
    Fill({area.left, y1, left, y2}, corners);
    Fill({right, y1, area.right, y2}, corners);
  }
}

// --- Boxes

void TPagePainter::PaintBox(TBox& box, int x, int y) {
  if (box.Has(bfMergedRest) || box.PixelRect.bottom <= box.PixelRect.top) return;
  // Letters and borders may reach a little out of their box.
  if (IsOutside(BoxRect(box, x, y), 40)) return;
  // A table's cells are painted here; its borders are left to PaintChildren of the box around it.
  if (box.Kind == bkTable) {
    PaintTable(static_cast<TTableBox&>(box), x, y);
    return;
  }
  if (!box.Lines.IsEmpty()) PaintLines(box, x, y);
  PaintChildren(box, x, y);
  PaintNoteSeparator(box, x, y);
  if (box.Has(bfSectionArea) && box.TextBottom > 0) PaintColumnLines(box, x, y);
}

// Half of a table's outer borders lies on what stands next to it: they come last.
void TPagePainter::PaintChildren(TBox& box, int x, int y) {
  for (TBox* child : box) PaintBox(*child, x + child->PixelRect.left, y + child->PixelRect.top);
  for (TBox* child : box) {
    const RECT rect = Moved(child->PixelRect, x, y);
    // Leaves out the same boxes as PaintBox does, or borders would appear round a table that
    // wasn't painted.
    if (child->Kind != bkTable || child->Has(bfMergedRest) || rect.bottom <= rect.top || IsOutside(rect, 40)) continue;
    auto& table = static_cast<TTableBox&>(*child);
    // The cells are placed again from the same corner, so the borders fall on the repeated header
    // rows as well.
    PaintBorders(table, PlaceCells(table, rect.left, rect.top), OnScreen() && IsParDimmed(doc_, table.FirstPar));
  }
}

// First what lies under the text of all lines, so that no letter is cut where it reaches into the next line.
void TPagePainter::PaintLines(TBox& box, int x, int y) {
  x += box.PixelMargins.left;
  y += box.PixelMargins.top;
  // Looked up once for the box, since its lines all lie in the same cell.
  const TDocColor cellShading = GetCellShading(box.GetCellBox());
  std::vector<TPlace> places;
  for (TLine* line : box.Lines) {
    // Both edges are converted from twips on their own, rather than adding a rounded height, so
    // that adjoining lines meet without a gap or overlap.
    const int top = y + doc_.TwipsToPixelsY(line->Top), bottom = y + doc_.TwipsToPixelsY(line->Top + line->Height);
    // Lines run downwards, so the first that lies wholly below the clip ends the search. The
    // ascent and 5 pixels allow for letters that reach above their line.
    if (top - Pixels(line->Ascent) - 5 >= clip_.bottom) break;
    if (bottom + Pixels(line->Descent) + 5 > clip_.top) places.push_back(PlaceLine(*line, x, top, cellShading));
  }
  TFills shading, lines;
  for (const TPlace& place : places) AddParShading(place, shading);
  // Shading is collected over all the lines and joined, so neighbouring lines of one colour are
  // filled as a single area.
  FillJoined(shading);
  for (const TPlace& place : places) PaintBackground(place);
  for (const TPlace& place : places) PaintText(place);
  for (const TPlace& place : places) AddParLines(place, lines);
  // The paragraphs' lines come after the text and are joined too, which lets dashes run on from
  // one line of text to the next.
  FillJoined(lines);
  for (const TPlace& place : places) PaintDecorations(place);
}

void TPagePainter::PaintNoteSeparator(const TBox& box, int x, int y) {
  const bool footnotes = box.Story == stFootnotes && doc_.NoteSeparators & FootnoteSeparator;
  const bool endnotes = box.Story == stEndnotes && doc_.NoteSeparators & EndnoteSeparator;
  // The rule is drawn in the notes' top margin, so without such a margin there is no room for it.
  // The notes must also stand directly in a box flagged as a page container.
  if (!(footnotes || endnotes) || !box.Parent || !box.Parent->Has(bfPageContainer) || box.PixelMargins.top <= 0) return;
  const int thickness = std::max(1, doc_.TwipsToPixelsY(RuleThickness));
  const int width = box.PixelRect.right - box.PixelRect.left - box.PixelMargins.left - box.PixelMargins.right;
  // Centred in the height of the top margin.
  const int left = x + box.PixelMargins.left, top = y + (box.PixelMargins.top - thickness) / 2;
  // 2880 twips are two inches; a narrower box limits the rule to its own width.
  Fill({left, top, left + std::min(width, doc_.TwipsToPixelsX(2880)), top + thickness},
       AutoTextColor(OnScreen() && !doc_.PrintPreview));
}

void TPagePainter::PaintColumnLines(const TBox& area, int x, int y) {
  const int thickness = OnScreen() ? 1 : std::max(1, doc_.TwipsToPixelsX(RuleThickness));
  const COLORREF color = AutoTextColor(OnScreen() && !doc_.PrintPreview && doc_.EditedField);
  // One line fewer than there are columns: the last has none on its right.
  for (int i = 0; i + 1 < area.Count(); i++) {
    const RECT& column = area[i]->PixelRect;
    // Centred on the column's right edge: a line of 3 dots starts 2 to the left of it.
    const int left = x + column.right - (thickness + 1) / 2, top = y + column.top;
    Fill({left, top, left + thickness, top + doc_.TwipsToPixelsY(area.TextBottom)}, color);
  }
}

// --- Tables

TDocColor TPagePainter::GetCellShading(const TCellBox* cell) const {
  const TTableCell* record = cell ? cell->Cell() : nullptr;
  // AutoColor tells the callers that there is no ground to fill, and also stands for a missing
  // cell.
  if (!record || record->Shading == AutoColor || record->Shading == Unset) return AutoColor;
  const bool dimmed = OnScreen() && IsParDimmed(doc_, cell->Row->RowRange.End.Par);
  return dimmed ? static_cast<TDocColor>(LightenColor(static_cast<TColor>(record->Shading))) : record->Shading;
}

bool TPagePainter::IsCellSelected(const TCellBox& cell, int layer) const {
  const TCompoundFragment* ranges = highlights_[static_cast<size_t>(layer)];
  // A cell is marked as a whole once the ranges contain its end position, with their own ends
  // included.
  return ranges && highlightsText_ && ranges->ContainsPosClosed(cell.CellRange.End);
}

// Rows of a fixed height cut off what doesn't fit, and so does the width of a cell.
bool TPagePainter::Overflows(TCellBox& cell) const {
  // A negative height stands for a fixed one.
  if (cell.Row && cell.Row->Height < 0) return true;
  TList<TLine*> lines;
  cell.CollectLines(0, lines);
  return std::any_of(lines.begin(), lines.end(), [&](const TLine* line) {
    // Only lines of paragraphs with inline shapes are measured; such a line is too wide when its
    // last character ends beyond the line's width.
    return line->Par->Has(pfInlineShapes) && line->GetTwipsX(line->CharCount - 1) > line->Width;
  });
}

// The cells of the table, with those of the header rows that are repeated.
std::vector<TPagePainter::TCellPlace> TPagePainter::PlaceCells(TTableBox& table, int x, int y) {
  std::vector<TCellPlace> cells;
  // A table continued from an earlier page borrows the header cells of its very first part, so the
  // chain is followed back to the start.
  if (table.PreviousPart && table.HeaderHeight > 0) {
    TTableBox* start = table.PreviousPart;
    while (start->PreviousPart) start = start->PreviousPart;
    // That part may lie on a page last arranged for another resolution, and its rectangles would
    // then not fit those of this page.
    if (start->Page->ArrangedDpi != doc_.DpiY) {
      start->Page->UpdatePixelRects();
      start->Page->ArrangedDpi = doc_.DpiY;
    }
    const int dx = table.PixelMargins.left - start->PixelMargins.left;
    const int dy = table.PixelMargins.top - start->PixelMargins.top;  // either may have made way for a floating shape
    int bottom = 0;
    for (TBox* child : *start) {
      auto* cell = child->Kind == bkCell ? static_cast<TCellBox*>(child) : nullptr;
      if (!cell || !cell->IsDrawn() || cell->Row->RowRange.End.Par > table.HeaderLastPar) continue;
      cells.push_back({cell, Moved(cell->PixelRect, x + dx, y + dy)});
      // Only cells that end within the header rows tell where the header ends. If that is at 60, a
      // merged cell reaching down to 200 is cut to 60.
      if (cell->MergeLastRow < table.HeaderRows) bottom = std::max<int>(bottom, cells.back().Rect.bottom);
    }
    for (TCellPlace& place : cells)
      place.Rect.bottom = std::min<int>(place.Rect.bottom, bottom);  // one may go on below
  }
  for (TBox* child : table) {
    auto* cell = child->Kind == bkCell ? static_cast<TCellBox*>(child) : nullptr;
    if (cell && cell->IsDrawn()) cells.push_back({cell, Moved(cell->PixelRect, x, y)});
  }
  return cells;
}

void TPagePainter::PaintTable(TTableBox& table, int x, int y) {
  for (TBox* child : table) {
    // Cells that are drawn are left to the list below, which also has the header cells of another
    // part. Those not drawn are visited only while marks are shown.
    if (child->Kind != bkCell || (showMarks_ && !static_cast<TCellBox*>(child)->IsDrawn()))
      PaintBox(*child, x + child->PixelRect.left, y + child->PixelRect.top);
  }
  const std::vector<TCellPlace> cells = PlaceCells(table, x, y);
  // All grounds come before any contents, or a cell's ground would cover letters that reach over
  // from its neighbour.
  PaintCellGrounds(cells);
  for (const TCellPlace& place : cells) PaintCell(place);
}

void TPagePainter::PaintCellGrounds(const std::vector<TCellPlace>& cells) {
  TFills fills;
  for (const TCellPlace& place : cells) {
    const TDocColor shading = GetCellShading(place.Cell);
    if (shading != AutoColor && !IsOutside(place.Rect)) fills.push_back({place.Rect, static_cast<COLORREF>(shading)});
  }
  FillJoined(fills);
}

void TPagePainter::PaintCell(const TCellPlace& place) {
  TCellBox& cell = *place.Cell;
  if (IsOutside(place.Rect, 40)) return;
  // Done before the clip is narrowed; the whole cell is highlighted, not just its text.
  for (int layer = 0; layer < HighlightCount; layer++) {
    if (IsCellSelected(cell, layer)) AddHighlight(layer, place.Rect);
  }
  // Stays in force until the function ends, and is set up only for cells whose contents may stick
  // out.
  std::optional<TClip> clip;
  // True for a repeated header cell that PlaceCells has shortened.
  const bool cut = place.Rect.bottom - place.Rect.top < cell.PixelRect.bottom - cell.PixelRect.top;
  if (cut || Overflows(cell)) clip.emplace(*this, place.Rect);
  int y = place.Rect.top;
  if (cut && !cell.IsEmpty()) {  // text in the middle or at the bottom goes up until it is seen
    const int hidden = cell.Last()->PixelRect.bottom + cell.PixelMargins.bottom - (place.Rect.bottom - y);
    // Goes up by what is hidden, but no further than the room above the first child. In a cell cut
    // to 60 without margins, text from 90 to 110 has 50 hidden and moves to 40 to 60.
    y -= std::clamp<int>(hidden, 0, std::max<int>(0, cell[0]->PixelRect.top - cell.PixelMargins.top));
  }
  PaintChildren(cell, place.Rect.left, y);
}

// --- Floating shapes

void TPagePainter::PaintShapes(TPage& page, int x, int y, bool headers, bool behind) {
  if (page.Shapes.IsEmpty() && !page.Has(bfRepeatsHeader)) return;
  struct TPainted {
    TShape* Shape;
    RECT Rect;
  };
  std::vector<TPainted> shapes;
  const auto add = [&](TShape* shape, int dx, int dy) {
    // PaintPage asks once for each pairing of headers and behind, so a shape is taken in just one
    // of the four passes.
    if ((shape->PlacedStory == stHeadersFooters) != headers || shape->IsBehindText() != behind) return;
    shapes.push_back({shape, Moved(shape->GetPixelRect(), x + dx, y + dy)});
  };
  for (TShape* shape : page.Shapes) add(shape, 0, 0);

  // Shapes anchored in header rows are repeated with them.
  if (page.Has(bfRepeatsHeader) && !headers) {
    // The lambda gets itself as an argument in order to call itself; it goes down through all
    // boxes, so tables inside cells are found too.
    const auto visit = [&](const auto& self, TBox& box) -> void {
      auto* table = box.Kind == bkTable ? static_cast<TTableBox*>(&box) : nullptr;
      for (TBox* child : box) self(self, *child);
      if (!table || !table->PreviousPart || table->HeaderHeight == 0) return;
      TTableBox* start = table->PreviousPart;
      while (start->PreviousPart) start = start->PreviousPart;
      // The margins are included, as in PlaceCells, so that shapes shift by the same amount as the
      // header cells they belong to.
      const auto corner = [](const TBox* part) {
        return part->GetPagePixelPos({part->PixelMargins.left, part->PixelMargins.top});
      };
      const POINT from = corner(start), to = corner(table);
      for (TShape* shape : start->Page->Shapes) {
        const int anchor = shape->AnchorPar ? shape->AnchorPar->GetIndex() : -1;
        // A shape without an anchor gets -1 and drops out. One that already stands on this page
        // has been added above and mustn't come twice.
        if (anchor < table->FirstPar || anchor >= table->HeaderLastPar || page.Shapes.Contains(shape)) continue;
        // A shape whose vertical position doesn't follow the text keeps its place on the page,
        // across as well as down.
        const bool moves = shape->MovesWithText(spPosRelV);
        add(shape, moves ? to.x - from.x : 0, moves ? to.y - from.y : 0);
      }
    };
    visit(visit, page);
  }
  // Stable, so that shapes of equal rank keep the order in which they were added, with the page's
  // own before the repeated ones.
  std::stable_sort(shapes.begin(), shapes.end(),
                   [](const TPainted& a, const TPainted& b) { return PaintsBefore(*a.Shape, *b.Shape); });
  const RECT area = BoxRect(page, x, y);
  for (const TPainted& painted : shapes) PaintShape(*painted.Shape, painted.Rect, area);
}

void TPagePainter::PaintShape(TShape& shape, const RECT& rect, const RECT& page) {
  if (IsOutside(rect, 20)) return;
  if (shape.AnchorSelected && highlights_[hlSelection]) {
    // A darker frame round the tinted picture. Under text there is only the frame, as that text isn't selected.
    RECT r = rect;
    InflateRect(&r, 8, 8);
    if (!shape.IsBehindText() || shape.GetWrapKind() != wkNone) AddHighlight(hlSelection, r);
    // The frame is cut to the page before its strips are made, so that a shape reaching over the
    // edge still shows all four sides.
    if (IntersectRect(&r, &r, &page)) {
      constexpr int Width = 6;
      AddHighlight(hlShapeFrames, {r.left, r.top, r.right, r.top + Width});
      AddHighlight(hlShapeFrames, {r.left, r.bottom - Width, r.right, r.bottom});
      AddHighlight(hlShapeFrames, {r.left, r.top + Width, r.left + Width, r.bottom - Width});
      AddHighlight(hlShapeFrames, {r.right - Width, r.top + Width, r.right, r.bottom - Width});
    }
  }
  const bool dimmed = OnScreen() && shape.AnchorPar && IsParDimmed(doc_, shape.AnchorPar->GetIndex());
  DrawShape(shape, dc_, rect, OnScreen(), dimmed);
  // Drawing a shape may leave other settings in the context, while the text that follows needs a
  // transparent background and baseline alignment.
  PrepareContext();
}
