// Fills, frames and the edges of classic controls.
#include "platform/gdi/Context.h"

namespace {

// A brush handle, or a COLOR_ value + 1.
HBRUSH Resolved(HBRUSH brush) {
  auto value = reinterpret_cast<uintptr_t>(brush);
  return value && value <= COLOR_MENUBAR + 1 ? GetSysColorBrush(static_cast<int>(value) - 1) : brush;
}

int Fill(HDC dc, const RECT& rect, HBRUSH brush, DWORD operation = PATCOPY) {
  brush = Resolved(brush);
  if (!dc || !brush || IsRectEmpty(&rect)) return dc && brush;
  HGDIOBJ old = SelectObject(dc, brush);
  PatBlt(dc, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, operation);
  SelectObject(dc, old);
  return 1;
}

// One pixel along the chosen sides, which it takes off the rectangle.
void DrawSides(HDC dc, RECT& rect, UINT flags, int leftTop, int rightBottom) {
  HBRUSH first = GetSysColorBrush(leftTop), second = GetSysColorBrush(rightBottom);
  if (flags & BF_RIGHT) Fill(dc, {rect.right - 1, rect.top, rect.right, rect.bottom}, second);
  if (flags & BF_BOTTOM) Fill(dc, {rect.left, rect.bottom - 1, rect.right, rect.bottom}, second);
  if (flags & BF_LEFT) Fill(dc, {rect.left, rect.top, rect.left + 1, rect.bottom - (flags & BF_BOTTOM ? 1 : 0)}, first);
  if (flags & BF_TOP) Fill(dc, {rect.left, rect.top, rect.right - (flags & BF_RIGHT ? 1 : 0), rect.top + 1}, first);
  rect.left += flags & BF_LEFT ? 1 : 0;
  rect.top += flags & BF_TOP ? 1 : 0;
  rect.right -= flags & BF_RIGHT ? 1 : 0;
  rect.bottom -= flags & BF_BOTTOM ? 1 : 0;
}

// A sign made of points in tenths of a square, in the middle of the rectangle.
void DrawSign(HDC dc, const RECT& rect, std::initializer_list<QPointF> points, int color, double part, bool line) {
  double side = std::min(rect.right - rect.left, rect.bottom - rect.top) * part;
  QPolygonF polygon;
  for (QPointF point : points)
    polygon << dc->ToDevice().map(QPointF((rect.left + rect.right) / 2.0 + (point.x() - 5) * side / 10,
                                          (rect.top + rect.bottom) / 2.0 + (point.y() - 5) * side / 10));
  QPainterPath path;
  path.addPolygon(polygon);
  Brush ink;
  Pen pen;
  ink.color = pen.color = GetSysColor(color);
  pen.width = std::max(1.5, side / 7);
  dc->output->DrawPath(dc, path, line ? nullptr : &ink, line ? &pen : nullptr);
}

}  // namespace

int FillRect(HDC dc, const RECT* rect, HBRUSH brush) { return Fill(dc, *rect, brush); }

int FrameRect(HDC dc, const RECT* rect, HBRUSH brush) {
  if (IsRectEmpty(rect)) return 0;
  auto [left, top, right, bottom] = *rect;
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
  POINT origin = std::exchange(dc->brushOrigin, {});
  QRect area = dc->ToDevice().mapRect(QRectF(ToRect(*rect))).toRect();
  int x = area.left(), y = area.top(), width = area.width(), height = area.height();
  for (QRect side : {QRect(x, y, width, 1), QRect(x, y + height - 1, width, height > 1 ? 1 : 0),
                     QRect(x, y + 1, 1, height - 2), QRect(x + width - 1, y + 1, width > 1 ? 1 : 0, height - 2)})
    if (!side.isEmpty()) dc->output->FillArea(dc, side, dots, PATINVERT);
  dc->brushOrigin = origin;
  return 1;
}

BOOL FillRgn(HDC dc, HRGN region, HBRUSH brush) {
  if (!dc || !region) return 0;
  for (const QRect& part : region->region) {
    RECT rect = FromRect(part);
    if (!Fill(dc, rect, brush)) return 0;
  }
  return 1;
}

BOOL DrawEdge(HDC dc, RECT* rect, UINT edge, UINT flags) {
  if (!dc) return 0;
  RECT inner = *rect;
  if (flags & (BF_FLAT | BF_MONO)) {
    int color = flags & BF_MONO ? COLOR_WINDOWFRAME : COLOR_BTNSHADOW;
    if (edge & 3) DrawSides(dc, inner, flags, color, color);
    if (edge & 12)
      DrawSides(dc, inner, flags, flags & BF_MONO ? COLOR_WINDOW : COLOR_BTNFACE,
                flags & BF_MONO ? COLOR_WINDOW : COLOR_BTNFACE);
  } else {
    bool soft = flags & BF_SOFT;
    if (edge & BDR_RAISEDOUTER)
      DrawSides(dc, inner, flags, soft ? COLOR_BTNHIGHLIGHT : COLOR_3DLIGHT, COLOR_3DDKSHADOW);
    if (edge & BDR_SUNKENOUTER)
      DrawSides(dc, inner, flags, soft ? COLOR_3DDKSHADOW : COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT);
    if (edge & BDR_RAISEDINNER) DrawSides(dc, inner, flags, soft ? COLOR_3DLIGHT : COLOR_BTNHIGHLIGHT, COLOR_BTNSHADOW);
    if (edge & BDR_SUNKENINNER) DrawSides(dc, inner, flags, soft ? COLOR_BTNSHADOW : COLOR_3DDKSHADOW, COLOR_3DLIGHT);
  }
  if (flags & BF_MIDDLE) Fill(dc, inner, GetSysColorBrush(COLOR_BTNFACE));
  if (flags & BF_ADJUST) *rect = inner;
  return 1;
}

BOOL DrawFrameControl(HDC dc, RECT* rect, UINT type, UINT state) {
  if (!dc) return 0;
  RECT inner = *rect;
  int color = state & DFCS_INACTIVE ? COLOR_GRAYTEXT : COLOR_BTNTEXT;
  UINT kind = state & 0xFF;
  bool box = type == DFC_BUTTON && kind < DFCS_BUTTONPUSH;
  if (type != DFC_MENU)
    DrawEdge(dc, &inner, box || state & DFCS_PUSHED ? EDGE_SUNKEN : EDGE_RAISED,
             BF_RECT | BF_ADJUST | (box ? 0u : BF_MIDDLE | BF_SOFT) | (state & DFCS_FLAT ? BF_FLAT : 0));
  if (box) Fill(dc, inner, GetSysColorBrush(state & (DFCS_INACTIVE | DFCS_PUSHED) ? COLOR_BTNFACE : COLOR_WINDOW));
  bool check =
      (box && state & DFCS_CHECKED && kind != DFCS_BUTTONRADIO) || (type == DFC_MENU && kind == DFCS_MENUCHECK);
  bool bullet =
      (box && state & DFCS_CHECKED && kind == DFCS_BUTTONRADIO) || (type == DFC_MENU && kind == DFCS_MENUBULLET);
  if (check) {
    DrawSign(dc, inner, {{1, 5}, {4, 8}, {9, 2}}, color, 0.9, true);
  } else if (bullet) {
    DrawSign(dc, inner, {{5, 2.5}, {7.5, 5}, {5, 7.5}, {2.5, 5}}, color, 1, false);
  } else if (type == DFC_MENU || type == DFC_SCROLL) {
    if (type == DFC_MENU || kind == DFCS_SCROLLRIGHT)
      DrawSign(dc, inner, {{3.5, 1.5}, {7, 5}, {3.5, 8.5}}, color, 0.7, false);
    else if (kind == DFCS_SCROLLUP)
      DrawSign(dc, inner, {{1.5, 6.5}, {5, 3}, {8.5, 6.5}}, color, 0.7, false);
    else if (kind == DFCS_SCROLLLEFT)
      DrawSign(dc, inner, {{6.5, 1.5}, {3, 5}, {6.5, 8.5}}, color, 0.7, false);
    else
      DrawSign(dc, inner, {{1.5, 3.5}, {5, 7}, {8.5, 3.5}}, color, 0.7, false);
  } else if (type == DFC_CAPTION) {
    if (kind == DFCS_CAPTIONCLOSE) {
      DrawSign(dc, inner, {{2, 2}, {8, 8}}, color, 0.8, true);
      DrawSign(dc, inner, {{8, 2}, {2, 8}}, color, 0.8, true);
    } else if (kind == DFCS_CAPTIONMIN) {
      DrawSign(dc, inner, {{2, 8}, {8, 8}}, color, 0.8, true);
    } else {
      DrawSign(dc, inner, {{2, 2}, {8, 2}, {8, 8}, {2, 8}, {2, 2}}, color, 0.8, true);
    }
  }
  if (state & DFCS_ADJUSTRECT) *rect = inner;
  return 1;
}
