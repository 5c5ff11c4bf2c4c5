/*
 * Keeps one 32-bit bitmap selected in a device context, so that GDI calls on DC and direct writes
 * through Bits reach the same pixels. The fills, frames and patterns end in loops over Bits, after
 * their area has been cut to Bounds. EnsureSize replaces the bitmap when more room is needed, and
 * with it Bits and Bounds, so neither may be remembered across that call.
 */
#include "foundation/graphics/ServiceBitmap.h"

#include "platform/User.h"

TServiceBitmap* ServiceBitmap = nullptr;

namespace {

constexpr int Margin = 32;

uint32_t ToPixel(TColor color) {
  const COLORREF rgb = ColorToRGB(color);
  return static_cast<uint32_t>(GetRValue(rgb) << 16 | GetGValue(rgb) << 8 | GetBValue(rgb));
}

// Never below 1, since DrawPattern divides by it.
int LineThickness() { return std::max(1, ScaleFrom96Dpi(1)); }

// One character a step.
constexpr std::string_view patterns[] = {"# ", "#  ", "#    ", "#  #    ", "## ##   "};

}  // namespace

TServiceBitmap::TServiceBitmap() {
  DC = CreateCompatibleDC(nullptr);
  SetBkMode(DC, TRANSPARENT);
  EnsureSize(GetSystemMetrics(SM_CXSCREEN) + Margin, GetSystemMetrics(SM_CYSCREEN) + Margin);
}

TServiceBitmap::~TServiceBitmap() {
  // A bitmap can't be deleted while it is selected, so the context first gets back the one it was
  // created with.
  SelectObject(DC, oldBitmap_);
  DeleteDC(DC);
  DeleteObject(bitmap_);
}

void TServiceBitmap::EnsureSize(int width, int height) {
  if (width <= Width && height <= Height) return;
  Width = std::max(width, Width);
  Height = std::max(height, Height);
  BITMAPINFO info{};
  info.bmiHeader.biWidth = Width;
  // A negative height puts the top row first. With 4 bytes per pixel rows need no padding, and row
  // y starts at Bits + y * Width.
  info.bmiHeader.biHeight = -Height;
  info.bmiHeader.biBitCount = 32;
  void* bits = nullptr;
  const HBITMAP bitmap = CreateDIBSection(DC, &info, DIB_RGB_COLORS, &bits);
  if (!bitmap) throw std::bad_alloc();
  const HGDIOBJ before = SelectObject(DC, bitmap);
  // The old bitmap is free to be deleted now that the new one is selected. The first time, what
  // was selected before is kept for the destructor instead.
  if (bitmap_) {
    DeleteObject(bitmap_);
  } else {
    oldBitmap_ = before;
  }
  bitmap_ = bitmap;
  Bits = static_cast<uint32_t*>(bits);
  Bounds = {0, 0, Width, Height};
}

RECT TServiceBitmap::ClipRect(const RECT& rect) const {
  RECT clipped;
  IntersectRect(&clipped, &rect, &Bounds);
  return clipped;
}

void TServiceBitmap::FillRect(const RECT& rect, TColor color) {
  const RECT area = ClipRect(rect);
  if (IsRectEmpty(&area)) return;
  // GDI may still hold back earlier drawing calls; without the flush they could land on top of the
  // pixels written here.
  GdiFlush();
  const uint32_t pixel = ToPixel(color);
  for (int y = area.top; y < area.bottom; ++y)
    std::fill_n(Bits + static_cast<size_t>(y) * Width + area.left, area.right - area.left, pixel);
}

void TServiceBitmap::FrameRect(const RECT& rect, TColor color) {
  FillArea(rect.left, rect.top, rect.right, rect.top + 1, color);
  FillArea(rect.left, rect.top, rect.left + 1, rect.bottom, color);
  FillArea(rect.right - 1, rect.top, rect.right, rect.bottom, color);
  FillArea(rect.left, rect.bottom - 1, rect.right, rect.bottom, color);
}

void TServiceBitmap::FrameRectThick(const RECT& rect, TColor color) {
  RECT frame = rect;
  for (int i = LineThickness(); i > 0; --i) {
    FrameRect(frame, color);
    // Each further frame lies one pixel inside the last, so the thickness never grows beyond rect.
    InflateRect(&frame, -1, -1);
  }
}

void TServiceBitmap::SetPixel(int x, int y, TColor color) { FillBox(x, y, 1, 1, color); }

void TServiceBitmap::DrawPatternHLine(int startX, int endX, int y, TPattern pattern, TColor color) {
  DrawPattern({startX, y, endX + 1, y + LineThickness()}, false, pattern, color);
}

void TServiceBitmap::DrawPatternVLine(int x, int startY, int endY, TPattern pattern, TColor color) {
  DrawPattern({x, startY, x + LineThickness(), endY + 1}, true, pattern, color);
}

// The pattern starts with the line, also where that is clipped.
void TServiceBitmap::DrawPattern(const RECT& line, bool vertical, TPattern pattern, TColor color) {
  const RECT area = ClipRect(line);
  if (IsRectEmpty(&area)) return;
  GdiFlush();
  const uint32_t pixel = ToPixel(color);
  // The enum's value is the index, so TPattern and patterns must keep the same order.
  const std::string_view steps = patterns[pattern];
  const int step = LineThickness(), start = vertical ? line.top : line.left;
  for (int y = area.top; y < area.bottom; ++y) {
    uint32_t* row = Bits + static_cast<size_t>(y) * Width;
    for (int x = area.left; x < area.right; ++x) {
      // Counted from the line's own start, not the clipped one. With "#  " and a thickness of 2,
      // pixels 0 and 1 are drawn, 2 to 5 left out, and 6 and 7 drawn.
      const auto at = static_cast<size_t>(((vertical ? y : x) - start) / step);
      if (steps[at % steps.size()] == '#') row[x] = pixel;
    }
  }
}
