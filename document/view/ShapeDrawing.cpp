/*
 * Paints rules and pictures into device rectangles, and works out the geometry for selecting,
 * sizing and wrapping them. DrawShape chooses between a rule, a labelled frame and the picture
 * itself. GetResizedRect turns the handle numbers that GetShapeHandles gives out back into edges,
 * so both must keep the same numbering. Sizing works in twips, painting and handles in pixels.
 * GetWrapPolygon gives points in parts of WrapPolygonUnits, which GetWrapPolygonPixels scales to a
 * rectangle.
 */
#include "document/view/ShapeDrawing.h"

#include <algorithm>
#include <cmath>

#include "document/layout/DocLayout.h"
#include "document/model/Pictures.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/GeneralOptions.h"
#include "platform/User.h"

namespace {

constexpr int HandleSize = 8;

const TDocLayout& LayoutOf(const TShape& shape) { return static_cast<const TDocLayout&>(*shape.Doc); }

void DrawRule(const TShape& shape, HDC dc, RECT rect, bool dimmed, TDocColor background) {
  const TDocLayout& doc = LayoutOf(shape);
  // The bar leaves 50 twips free above and below: a natural height of 160 gives a bar of 60 twips,
  // and a very low one still gets 1 pixel.
  rect.top += doc.TwipsToPixelsY(50);
  rect.bottom = rect.top + std::max(1, doc.TwipsToPixelsY(shape.Props.NaturalHeight - 100));
  const TDocColor fill = std::max(0, shape.Props.GetProp(spFillColor));
  COLORREF color = background == AutoColor ? ColorManager->AdaptColor(fill) : static_cast<COLORREF>(fill);
  if (dimmed) color = static_cast<COLORREF>(LightenColor(static_cast<TColor>(color)));
  const HBRUSH brush = CreateSolidBrush(color);
  FillRect(dc, &rect, brush);
  DeleteObject(brush);
}

void DrawPictureFrame(const TDocLayout& doc, HDC dc, RECT rect) {
  constexpr int Twips = 160;  // 8 points
  TColorPalette& palette = ColorManager->ActivePalette();
  FrameRect(dc, &rect, palette.GetBrush(crPageOutline));
  InflateRect(&rect, -1, -1);
  LOGFONTW description;
  GetObjectW(GetStockObject(DEFAULT_GUI_FONT), sizeof description, &description);
  description.lfHeight = -std::max(1, doc.TwipsToPixelsY(Twips));
  const HFONT font = CreateFontIndirectW(&description);
  const int saved = SaveDC(dc);
  SelectObject(dc, font);
  SetTextColor(dc, palette[crText]);
  SetBkMode(dc, TRANSPARENT);
  SetTextAlign(dc, TA_LEFT | TA_TOP);
  DrawTextW(dc, u"Image", -1, &rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
  // The font must be out of the dc before it is deleted, so the saved state comes back first.
  RestoreDC(dc, saved);
  DeleteObject(font);
}

// Four bars along the inside of a rectangle's edges.
void AddBars(std::vector<RECT>& bars, const RECT& r, int thickness) {
  bars.push_back({r.left, r.top, r.right, r.top + thickness});
  bars.push_back({r.left, r.bottom - thickness, r.right, r.bottom});
  bars.push_back({r.left, r.top, r.left + thickness, r.bottom});
  bars.push_back({r.right - thickness, r.top, r.right, r.bottom});
}

}  // namespace

void DrawShape(TShape& shape, HDC dc, const RECT& rect, bool onScreen, bool dimmed, TDocColor background) {
  if (shape.IsHorizontalRule()) {
    DrawRule(shape, dc, rect, dimmed, background);
    return;
  }
  const SIZE size{rect.right - rect.left, rect.bottom - rect.top};
  if (size.cx <= 0 || size.cy <= 0) return;
  if (onScreen && GeneralOptions.FlagsDOff & goPictureFrames && shape.Doc->HasWindow() && !LayoutOf(shape).PrintPreview)
    return DrawPictureFrame(LayoutOf(shape), dc, rect);
  TDocGraphic& graphic = *shape.Graphic;
  // Dimming goes before the form for the screen. Otherwise, off the screen, the picture is loaded
  // without regard to size. Where nothing comes back, nothing is drawn and WasDrawn isn't called.
  TGraphic* picture = dimmed ? graphic.GetDimmed(size) : onScreen ? graphic.GetShown(size) : graphic.Load();
  if (!picture) return;
  TCanvas canvas(dc);
  picture->Draw(canvas, rect);
  canvas.UnselectObjects();
  graphic.WasDrawn();
}

std::vector<RECT> GetSelectionFrame(const TShape& shape, const RECT& rect) {
  std::vector<RECT> frame;
  if (shape.IsHorizontalRule() || shape.Props.UniformScale) {
    AddBars(frame, rect, shape.IsHorizontalRule() ? 1 : 2);
    return frame;
  }
  AddBars(frame, rect, 1);
  // These squares lie inside the rectangle: from 0 to 100 they begin at 0, 46 and 92.
  const int xs[] = {rect.left, (rect.left + rect.right - HandleSize) / 2, rect.right - HandleSize};
  const int ys[] = {rect.top, (rect.top + rect.bottom - HandleSize) / 2, rect.bottom - HandleSize};
  for (const int y : ys) {
    for (const int x : xs) {
      if (x != xs[1] || y != ys[1]) frame.push_back({x, y, x + HandleSize, y + HandleSize});
    }
  }
  return frame;
}

std::vector<TShapeHandle> GetShapeHandles(const RECT& rect) {
  const auto places = [](int low, int high, int out[3]) {
    const int centre = low + (high - low) / 2;
    // From 0 to 100 the handles begin at -3, 46 and 95. Round a narrow shape the outer ones move
    // apart, so that they don't overlap: from 0 to 10 the places are -11, 1 and 13.
    out[0] = std::min(low - HandleSize / 2 + 1, centre - 2 * HandleSize);
    out[1] = centre - HandleSize / 2;
    out[2] = std::max(high - HandleSize / 2 - 1, centre + HandleSize);
  };
  int xs[3], ys[3];
  places(rect.left, rect.right, xs);
  places(rect.top, rect.bottom, ys);
  std::vector<TShapeHandle> handles;
  int number = 0;
  for (int row = 0; row < 3; row++) {
    for (int column = 0; column < 3; column++) {
      if (row == 1 && column == 1) continue;
      // Counted before the skips, so that a handle keeps its number: a shape narrower than 24
      // pixels lacks 2 and 7, but still has 8.
      number++;
      if (column == 1 && rect.right - rect.left < 3 * HandleSize) continue;
      if (row == 1 && rect.bottom - rect.top < 3 * HandleSize) continue;
      handles.push_back({number, {xs[column], ys[row], xs[column] + HandleSize, ys[row] + HandleSize}});
    }
  }
  return handles;
}

RECT GetResizedRect(const TShape& shape, const RECT& start, int handle, double widthFactor, double heightFactor) {
  static constexpr int32_t Smallest = 72;
  const bool left = handle == 1 || handle == 4 || handle == 6, right = handle == 3 || handle == 5 || handle == 8;
  const bool top = handle <= 3, bottom = handle >= 6;
  // With the proportions locked, a corner uses the larger factor for both directions: 1.2 and 0.9
  // become 1.2. A handle in the middle of a side still stretches one direction only.
  if ((left || right) && (top || bottom) && shape.Props.GetProp(spLockAspectRatio) > 0) {
    widthFactor = heightFactor = std::max(widthFactor, heightFactor);
  }
  const auto scale = [](int32_t length, double factor) {
    // The lower limit also catches a factor of 0 or below, so the rectangle can't turn over.
    return std::max(Smallest, static_cast<int32_t>(std::lround(length * factor)));
  };
  const int32_t width = scale(start.right - start.left, widthFactor);
  const int32_t height = scale(start.bottom - start.top, heightFactor);
  RECT rect = start;
  // The edge opposite the handle stays: dragging the left edge of 0 to 1440 at factor 0.5 moves it
  // to 720.
  if (left) rect.left = rect.right - width;
  if (right) rect.right = rect.left + width;
  if (top) rect.top = rect.bottom - height;
  if (bottom) rect.bottom = rect.top + height;
  return rect;
}

std::vector<POINT> GetWrapPolygon(const TShape& shape) {
  if (shape.Props.HasWrapPolygon()) return shape.Props.WrapPolygon;
  return {{WrapPolygonUnits, 0}, {WrapPolygonUnits, WrapPolygonUnits}, {0, WrapPolygonUnits}, {0, 0}};
}

std::vector<POINT> GetWrapPolygonPixels(std::vector<POINT> polygon, const RECT& rect) {
  for (POINT& point : polygon) {
    point.x = rect.left + MulDiv(rect.right - rect.left, point.x, WrapPolygonUnits);
    point.y = rect.top + MulDiv(rect.bottom - rect.top, point.y, WrapPolygonUnits);
  }
  // front() needs at least one point, so an empty polygon must not come here.
  polygon.push_back(polygon.front());
  return polygon;
}
