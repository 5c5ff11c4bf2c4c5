/*
 * Draws a reduced page, or two facing ones when margins are mirrored and no section is given.
 * PaintPageMiniature clears the rectangle, stops if a measure is unset or no room is left, and
 * finds one scale for both directions. The painter works with that scale from back to front:
 * shadow, frame and paper, then either an envelope or grey lines for the text, and at last the
 * page number. It holds references to the canvas and the description, so both must outlive it.
 */
#include "document/view/PageMiniature.h"

#include <algorithm>
#include <cmath>

#include "foundation/managers/Colors.h"
#include "foundation/settings/ToolOptions.h"
#include "platform/Look.h"

namespace {

constexpr int Room = 20, PageGap = 5;  // round the pages and between two of them, pixels
constexpr TColor LineColor = 0xA0A0A0, FrameColor = 0x808080, ShadowColor = 0xC0C0C0;

class TMiniaturePainter {
 public:
  TMiniaturePainter(TCanvas& canvas, const TPageMiniature& miniature, double scale)
      : canvas_(canvas), miniature_(miniature), scale_(scale), unit_(std::max(1, ScaleFrom96Dpi(1))) {}

  // The alignment must already be resolved to left, centre or right for this page; inside and
  // outside are unknown here.
  void Page(int x, int y, const TPageSetup& setup, int numberAlignment) {
    const RECT page{x, y, x + Pixels(setup.Width), y + Pixels(setup.Height)};
    if (miniature_.Frame) {
      const bool dark = IsDarkColor(ColorManager->ActivePalette()[crPaper]);
      // Shadow, frame and paper are filled over one another, each smaller than the one before, so
      // their order matters. What remains visible is a frame of one pixel and a shadow at the
      // right and bottom.
      canvas_.FillRectWithColor(dark ? Black : ShadowColor,
                                {page.left + 2, page.top + 2, page.right + 3, page.bottom + 3});
      canvas_.FillRectWithColor(FrameColor, {page.left - 1, page.top - 1, page.right + 1, page.bottom + 1});
    }
    canvas_.FillRectWithColor(ColorManager->ActivePalette()[crPaper], page);
    if (miniature_.Text == mtEnvelope) {
      Envelope(page);
      return;
    }
    const int left = page.left + Pixels(setup.Left), top = page.top + Pixels(setup.Top);
    const int bottom = page.bottom - Pixels(setup.Bottom), height = bottom - top;
    // A heading and a footing each take a fifth of the text, in one column.
    const int band = height / 5 + 2;
    const bool heading = miniature_.Text != mtBody, footing = miniature_.Text == mtHeadingBodyAndFooting;
    const int right = page.right - Pixels(setup.Right);
    if (heading) Lines({left, top, right, top + band - 2 * unit_});
    if (footing) Lines({left, bottom - band + 2 * unit_, right, bottom});
    const RECT body{left, top + (heading ? band : 0), right, bottom - (footing ? band : 0)};
    // A count below one, such as an unset one might be, is drawn as a single column.
    const int columns = miniature_.Section ? std::max(1, miniature_.Section->ColumnCount) : 1;
    for (int i = 0; i < columns; i++) {
      RECT column = body;
      if (columns > 1) {
        const TColumnExtent extent = GetColumnExtent(*miniature_.Section, setup, i);
        column.left = left + Pixels(extent.Start);
        column.right = column.left + Pixels(extent.Width);
        if (i > 0 && miniature_.Section->SeparatorLine == 1) {
          const int middle = left + Pixels(extent.Left);
          canvas_.FillRectWithColor(FrameColor, {middle, body.top, middle + 1, body.bottom});
        }
      }
      Lines(column);
    }
    if (miniature_.PageNumber) Number(page, setup, numberAlignment);
  }

 private:
  int Pixels(int32_t twips) const { return static_cast<int>(std::lround(twips / scale_)); }

  // Grey lines; every third ends a paragraph.
  void Lines(const RECT& area) {
    // Lines and gaps are one unit high each, and a line that would not fit whole is left out. With
    // a unit of 2 the offsets are 0, 4 and 8; the last gives 8 / 2 % 6 = 4 and is shortened by 12
    // pixels. An empty or reversed area draws nothing.
    for (int offset = 0; area.top + offset + unit_ <= area.bottom; offset += 2 * unit_) {
      const int end = offset / unit_ % 6 == 4 ? area.right - 6 * unit_ : area.right;
      // In a very narrow column the shortened line would end before it begins.
      if (end > area.left) {
        canvas_.FillRectWithColor(LineColor, {area.left, area.top + offset, end, area.top + offset + unit_});
      }
    }
  }

  void Number(const RECT& page, const TPageSetup& setup, int alignment) {
    const int left = page.left + Pixels(setup.Left), right = page.right - Pixels(setup.Right);
    // A block of 2 by 3 pixels stands for the number, in the middle of the upper or lower margin:
    // with a top margin of 20 pixels it covers 9 to 12.
    const int x = alignment == 0 ? left : alignment == 1 ? (left + right) / 2 - 1 : right - 2;
    const int y = miniature_.PageNumber->AtTop ? page.top + Pixels(setup.Top) / 2 - 1
                                               : page.bottom - Pixels(setup.Bottom) / 2 - 2;
    canvas_.FillRectWithColor(ColorManager->ActivePalette()[crText], {x, y, x + 2, y + 3});
  }

  void Envelope(const RECT& page) {
    const int width = page.right - page.left, height = page.bottom - page.top;
    // Positions are ten-thousandths of the envelope's size, so 5000 on a width of 200 is pixel
    // 100. Three rows of four dashes stand for the address, each dash 4 units long with 2 units
    // between.
    const auto address = [&](int32_t left, int32_t top) {
      const int x = page.left + MulDiv(width, left, 10000), y = page.top + MulDiv(height, top, 10000);
      for (int line = 0; line < 3; line++) {
        for (int dash = 0; dash < 4; dash++) {
          const int from = x + dash * 6 * unit_, at = y + line * 3 * unit_;
          canvas_.FillRectWithColor(LineColor, {from, at, from + 4 * unit_, at + unit_});
        }
      }
    };
    address(EnvelopeOptions.DA_Left, EnvelopeOptions.DA_Top);
    if (EnvelopeOptions.ShowReturnAddress) address(EnvelopeOptions.RA_Left, EnvelopeOptions.RA_Top);
    // On an envelope of 160 by 80 pixels the stamp is 15 wide, 8 from the right edge and 4 from
    // the top.
    const int side = (width + height) / 16, right = page.right - width / 20, top = page.top + height / 20;
    const RECT stamp{right - side, top, right, top + side};
    canvas_.FillRectWithColor(FrameColor, stamp);
    canvas_.FillRectWithColor(ColorManager->ActivePalette()[crPaper],
                              {stamp.left + 1, stamp.top + 1, stamp.right - 1, stamp.bottom - 1});
  }

  TCanvas& canvas_;
  const TPageMiniature& miniature_;
  const double scale_;  // twips a pixel
  const int unit_;
};

}  // namespace

void PaintPageMiniature(TCanvas& canvas, const RECT& rect, const TPageMiniature& miniature) {
  // Comes before the early returns, so that an old picture is wiped out even when no new one can
  // be drawn.
  canvas.FillRect(rect);
  // Gives the caller's brush back on every way out, the early returns included.
  struct TKeepBrush {
    explicit TKeepBrush(TCanvas& canvas) : Canvas(canvas), Before(canvas.Brush) {}
    ~TKeepBrush() { Canvas.Brush = Before; }
    TCanvas& Canvas;
    const TBrush Before;
  } const keep(canvas);
  const TPageSetup& setup = miniature.PageSetup;
  for (const int32_t value :
       {setup.Width, setup.Height, setup.Left, setup.Right, setup.Top, setup.Bottom, setup.MirrorMargins}) {
    if (value == Unset) return;
  }
  const bool facing = setup.MirrorMargins == 1 && !miniature.Section;
  const int width = rect.right - rect.left - Room - (facing ? PageGap : 0), height = rect.bottom - rect.top - Room;
  if (width <= 0 || height <= 0) return;
  // The larger ratio wins, so that the pages fit both ways. A page of 11906 by 16838 twips in 100
  // by 120 pixels gives 119.1 and 140.3; at 140.3 it becomes 85 by 120.
  const double scale = std::max((facing ? 2.0 : 1.0) * setup.Width / width, 1.0 * setup.Height / height);
  TMiniaturePainter painter(canvas, miniature, scale);
  const int pageWidth = static_cast<int>(std::lround(setup.Width / scale));
  const int total = facing ? 2 * pageWidth + PageGap : pageWidth;
  int x = (rect.left + rect.right - total) / 2;
  const int y = (rect.top + rect.bottom - static_cast<int>(std::lround(setup.Height / scale))) / 2;

  // Inside is where the two pages meet.
  const int alignment = miniature.PageNumber ? miniature.PageNumber->Alignment : 0;
  // Inside (3) is right on the left page and left on the right page; outside (4) is the reverse. A
  // single page is treated as a right one.
  const auto onPage = [&](bool left) { return alignment < 3 ? alignment : (alignment == 3) == left ? 2 : 0; };
  if (facing) {
    // A copy, since the right page still needs the margins as they were given.
    TPageSetup mirrored = setup;
    std::swap(mirrored.Left, mirrored.Right);
    painter.Page(x, y, mirrored, onPage(true));
    x += pageWidth + PageGap;
  }
  painter.Page(x, y, setup, onPage(false));
}
