/*
 * Helpers for painting by hand: clipping and hit tests, changes to regions, filled rectangles, and
 * several kinds of lines. Straight and dashed lines are made of filled rectangles, so their
 * thickness is exact; only the wave uses a pen. DrawUnderlinePreview brings these together,
 * choosing text, waves or bars by the underline kind. GDI objects made here are deleted in the
 * same function, after they have left the device context.
 */
#include "foundation/graphics/DrawUtils.h"

#include <cmath>

#include "foundation/managers/Formats.h"

namespace {

// One pixel at the usual resolution.
int Unit() { return std::max(ScreenPixelsPerInch / 96, 1); }

// The region is both source and target, so it must already exist. It stays the caller's; only the
// temporary part is deleted.
void CombineRect(const RECT& rect, HRGN region, int mode) {
  const HRGN part = CreateRectRgnIndirect(&rect);
  CombineRgn(region, region, part, mode);
  DeleteObject(part);
}

// Zero or more pieces that are repeated along a line; lengths in units.
struct TDashes {
  int Kind;
  int Period;
  struct {
    // Places that a kind does not use have length 0 and are skipped when drawing. ulDotDash, with
    // a period of 14, covers units 0 to 8 and 10 to 12 and leaves the rest empty.
    int Start, Length;
  } Pieces[3];
  int Height;
};
constexpr TDashes Dashes[] = {
    {ulDotted, 4, {{0, 1}}, 1},
    {ulDottedHeavy, 4, {{0, 1}}, 2},
    {ulDash, 12, {{0, 8}}, 1},
    {ulDashHeavy, 12, {{0, 8}}, 2},
    {ulDotDash, 14, {{0, 8}, {10, 2}}, 1},
    {ulDotDashHeavy, 14, {{0, 8}, {10, 2}}, 2},
    {ulDotDotDash, 18, {{0, 8}, {10, 2}, {14, 2}}, 1},
    {ulDotDotDashHeavy, 18, {{0, 8}, {10, 2}, {14, 2}}, 2},
    {ulLongDash, 20, {{0, 12}}, 1},
    {ulLongDashHeavy, 20, {{0, 12}}, 2},
};

}  // namespace

// --- Geometry and regions

bool IntersectRectInPlace(RECT& rect, const RECT& clip) {
  rect.left = std::max(rect.left, clip.left);
  rect.right = std::min(rect.right, clip.right);
  // Returns before top and bottom are clipped, so rect is usable only after a result of true.
  // Rectangles that merely touch have nothing in common.
  if (rect.left >= rect.right) return false;
  rect.top = std::max(rect.top, clip.top);
  rect.bottom = std::min(rect.bottom, clip.bottom);
  return rect.top < rect.bottom;
}

bool IsPointNearSegment(POINT point, POINT a, POINT b, int tolerance) {
  // length is the square of the segment's length, which is what the projection below divides by.
  const double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
  // The share of the way from a to b at which the nearest point lies, held between the ends. For a
  // (0, 0), b (10, 0) and the point (13, 4) it is 1, and the distance becomes hypot(3, 4) = 5. If
  // a and b coincide, the distance to a is measured.
  const double along = length == 0 ? 0 : std::clamp(((point.x - a.x) * dx + (point.y - a.y) * dy) / length, 0.0, 1.0);
  return std::hypot(point.x - a.x - along * dx, point.y - a.y - along * dy) <= tolerance;
}

void AddPixelToRegion(int x, int y, HRGN region) { AddRectToRegion({x, y, x + 1, y + 1}, region); }
void AddRectToRegion(const RECT& rect, HRGN region) { CombineRect(rect, region, RGN_OR); }
void ExcludeRectFromRegion(const RECT& rect, HRGN region) { CombineRect(rect, region, RGN_DIFF); }

// --- Fills and lines

void FillRectWithColor(HDC dc, const RECT& rect, COLORREF color) {
  const HBRUSH brush = CreateSolidBrush(color);
  FillRect(dc, &rect, brush);
  DeleteObject(brush);
}

void DrawEtchedHLine(TCanvas& canvas, int x1, int x2, int y) {
  canvas.FillRectWithColor(SystemColor(COLOR_BTNSHADOW), {x1, y, x2, y + 1});
  canvas.FillRectWithColor(SystemColor(COLOR_BTNHIGHLIGHT), {x1, y + 1, x2, y + 2});
}

void DrawTwoColorFrame(TCanvas& canvas, const RECT& rect, TColor topLeft, TColor bottomRight) {
  canvas.FillRectWithColor(topLeft, {rect.left, rect.top, rect.right, rect.top + 1});
  canvas.FillRectWithColor(topLeft, {rect.left, rect.top, rect.left + 1, rect.bottom});
  // Drawn after the other two sides, so the top right and bottom left corners take the second
  // colour.
  canvas.FillRectWithColor(bottomRight, {rect.right - 1, rect.top, rect.right, rect.bottom});
  canvas.FillRectWithColor(bottomRight, {rect.left, rect.bottom - 1, rect.right, rect.bottom});
}

void DrawDottedHLine(HDC dc, int x1, int x2, COLORREF color, int y) {
  // x2 is included: from 0 to 10 there are dots at 0, 5 and 10. The pattern starts at x1, so its
  // phase moves with the line.
  for (int x = x1; x <= x2; x += 5) FillRectWithColor(dc, {x, y, x + 1, y + Unit()}, color);
}
void DrawDottedVLine(HDC dc, int x, int y1, int y2, COLORREF color) {
  for (int y = y1; y <= y2; y += 5) FillRectWithColor(dc, {x, y, x + Unit(), y + 1}, color);
}

void DrawWaveLine(HDC dc, int x1, int x2, int y, COLORREF color, const TWave& wave) {
  // At least 1, because the step is a divisor below.
  const int step = std::max(wave.Period / 2, 1), thickness = wave.Thickness, half = thickness / 2;
  const bool flat = std::min({thickness, wave.Period, wave.Amplitude}) >= 3;
  // Division rounds towards zero, which is too far right when x1 lies before the origin; the next
  // line corrects that. With origin 10, x1 5 and step 3 it gives -1, that is x 7, and then -2,
  // that is x 4.
  int index = (x1 - wave.PhaseOrigin) / step;  // of the turning point at or before x1
  if (wave.PhaseOrigin + index * step > x1) index--;
  std::vector<POINT> points;
  for (bool last = false; !last; index++) {
    const int x = wave.PhaseOrigin + index * step;
    // The first turning point beyond x2 is still added, so the line reaches the end and the
    // clipping cuts it there.
    last = x > x2;
    // The side depends on the index counted from PhaseOrigin and not from x1, so a wave drawn in
    // several pieces continues without a break.
    const int side = index % 2 == 0 ? 1 : -1;
    if (flat) {  // a sharp turn of a thick line would stand out
      const int level = y + side * (wave.Amplitude - half);
      points.push_back({x + 1 - half, level});
      points.push_back({x + thickness - 1, level});
    } else {
      points.push_back({x, y + side * wave.Amplitude});
    }
  }
  const int saved = SaveDC(dc);
  RECT area{x1, y - 2 * wave.Amplitude - thickness - 1, x2, y + 2 * wave.Amplitude + thickness + 2};
  if (wave.Down) {
    area = {area.top, area.left, area.bottom, area.right};
    for (POINT& point : points) std::swap(point.x, point.y);
  }
  IntersectClipRect(dc, area.left, area.top, area.right, area.bottom);
  const HPEN pen = CreatePen(PS_SOLID, thickness, color);
  SelectObject(dc, pen);
  Polyline(dc, points.data(), static_cast<int>(points.size()));
  // Takes the pen out of the device context, which must happen before it is deleted, and lifts the
  // clipping.
  RestoreDC(dc, saved);
  DeleteObject(pen);
}

void DrawUnderlinePreview(TCanvas& canvas, const RECT& rect, int kind, bool centred) {
  const int unit = Unit(), middle = (rect.top + rect.bottom) / 2;
  const auto bar = [&](int left, int right, int top, int height) {
    // Cut at the right edge, so a dash that begins inside the rect does not run out of it.
    canvas.FillRect({left, top, std::min(right, static_cast<int>(rect.right)), top + height});
  };
  if (kind == ulNone || kind == ulWords) {
    const std::u16string_view text = kind == ulNone ? u"Aucun(e)" : u"Mots seuls";
    const HDC dc = canvas.GetHandle();
    const int oldMode = SetBkMode(dc, TRANSPARENT);
    const int left = centred ? (rect.left + rect.right - canvas.TextWidthW(text)) / 2 : rect.left;
    ::TextOutW(dc, left, canvas.TextTopInRect(rect), text.data(), static_cast<int>(text.size()));
    SetBkMode(dc, oldMode);
  } else if (kind == ulWave || kind == ulWaveHeavy || kind == ulDoubleWave) {
    const TWave wave{kind == ulWaveHeavy ? 2 * unit : unit, unit, 6 * unit, rect.left};
    const COLORREF color = ColorToRGB(canvas.Brush.GetColor());
    // A double wave is two waves, each two units from the middle; any other has no spread and is
    // drawn once.
    const int spread = kind == ulDoubleWave ? 2 * unit : 0;
    DrawWaveLine(canvas.GetHandle(), rect.left, rect.right, middle - spread, color, wave);
    if (spread) DrawWaveLine(canvas.GetHandle(), rect.left, rect.right, middle + spread, color, wave);
  } else if (kind == ulDouble) {
    // With a unit of 1 the bars lie at middle - 1 and middle + 1, leaving one free unit between
    // them.
    bar(rect.left, rect.right, middle - unit * 3 / 2, unit);
    bar(rect.left, rect.right, middle - unit * 3 / 2 + 2 * unit, unit);
  } else {
    for (const TDashes& dashes : Dashes) {
      if (dashes.Kind != kind) continue;
      const int height = dashes.Height * unit;
      for (int x = rect.left; x < rect.right; x += dashes.Period * unit) {
        for (const auto& piece : dashes.Pieces) {
          const int left = x + piece.Start * unit;
          if (piece.Length > 0 && left < rect.right) bar(left, left + piece.Length * unit, middle - height / 2, height);
        }
      }
      return;
    }
    // Kinds without an entry in the table of dashes end here as a solid line.
    const int height = kind == ulThick ? 2 * unit : unit;
    bar(rect.left, rect.right, middle - height / 2, height);
  }
}
