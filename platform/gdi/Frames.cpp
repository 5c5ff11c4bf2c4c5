// Fills and frames of rectangles.
#include "platform/gdi/Context.h"

namespace {

// A brush handle, or a COLOR_ value + 1.
HBRUSH Resolved(HBRUSH brush) {
  // Callers may pass a colour's index + 1 cast to a handle, so small values are taken as such: 6
  // becomes GetSysColorBrush(5). Null stays null and makes Fill return 0.
  auto value = reinterpret_cast<uintptr_t>(brush);
  return value && value <= COLOR_MENUBAR + 1 ? GetSysColorBrush(static_cast<int>(value) - 1) : brush;
}

int Fill(HDC dc, const RECT& rect, HBRUSH brush, DWORD operation = PATCOPY) {
  brush = Resolved(brush);
  // An empty rectangle succeeds if there is a context and a brush. FrameRect relies on this when a
  // low frame has no room for its sides.
  if (!dc || !brush || IsRectEmpty(&rect)) return dc && brush;
  HGDIOBJ old = SelectObject(dc, brush);
  PatBlt(dc, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, operation);
  SelectObject(dc, old);
  return 1;
}

}  // namespace

int FillRect(HDC dc, const RECT* rect, HBRUSH brush) { return Fill(dc, *rect, brush); }

int FrameRect(HDC dc, const RECT* rect, HBRUSH brush) {
  if (IsRectEmpty(rect)) return 0;
  auto [left, top, right, bottom] = *rect;
  // The sides leave out the top and bottom rows. `&` rather than `&&` lets all four be drawn even
  // if one fails.
  return Fill(dc, {left, top, right, top + 1}, brush) & Fill(dc, {left, bottom - 1, right, bottom}, brush) &
         Fill(dc, {left, top + 1, left + 1, bottom - 1}, brush) &
         Fill(dc, {right - 1, top + 1, right, bottom - 1}, brush);
}

BOOL InvertRect(HDC dc, const RECT* rect) { return Fill(dc, *rect, GetStockObject(BLACK_BRUSH), DSTINVERT); }

BOOL DrawFocusRect(HDC dc, const RECT* rect) {
  if (!dc || IsRectEmpty(rect)) return 0;
  // Every second pixel is turned over, counted from the device's corner, so that frames meet and vanish together.
  Brush dots;
  dots.style = BS_PATTERN;
  dots.patternWidth = dots.patternHeight = 2;
  dots.pattern = {0xFFFFFFFF, 0xFF000000, 0xFF000000, 0xFFFFFFFF};
  // The pattern is laid from the brush origin, so that is zero while drawing and put back below.
  POINT origin = std::exchange(dc->brushOrigin, {});
  QRect area = dc->ToDevice().mapRect(QRectF(ToRect(*rect))).toRect();
  int x = area.left(), y = area.top(), width = area.width(), height = area.height();
  // Inverting a pixel twice would restore it, so no corner or single row may belong to two sides.
  for (QRect side : {QRect(x, y, width, 1), QRect(x, y + height - 1, width, height > 1 ? 1 : 0),
                     QRect(x, y + 1, 1, height - 2), QRect(x + width - 1, y + 1, width > 1 ? 1 : 0, height - 2)})
    if (!side.isEmpty()) dc->output->FillArea(dc, side, dots, PATINVERT);
  dc->brushOrigin = origin;
  return 1;
}
