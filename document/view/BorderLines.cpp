/*
 * Measures the lines that make up a border and paints them one at a time. MeasureBorder turns the
 * parts of a border into pixels, lines and gaps in turn, and TBorderLines adds them up into
 * offsets from the outer edge. FillBorder paints a single such line as a plain fill, a wave or a
 * row of dashes, depending on its style.
 */
#include "document/view/BorderLines.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "document/model/BorderThickness.h"
#include "document/view/PagePainter.h"
#include "foundation/graphics/DrawUtils.h"

namespace {

// The dashes of a border's line, in its widths.
std::span<const int> GetBorderDashes(int32_t style) {
  // Strokes and gaps alternate, beginning with a stroke. The arrays are static because the
  // returned span refers to them.
  static constexpr int Dots[] = {1, 2}, Dashes[] = {5, 3}, DashDots[] = {5, 2, 1, 2},
                       DashDotDots[] = {5, 2, 1, 2, 1, 2};
  switch (style) {
    case bsDotted:
      return Dots;
    case bsDashed:
    case bsDashSmallGap:
      return Dashes;
    case bsDotDash:
    case bsDashDotStroked:
      return DashDots;
    case bsDotDotDash:
      return DashDotDots;
    default:
      return {};
  }
}

}  // namespace

// Line i has i lines and i gaps outside it. With parts 2, 1, 4 the second line starts at 3 and
// ends at 7.
int TBorderLines::Outer(int i) const { return std::accumulate(Parts.begin(), Parts.begin() + 2 * i, 0); }

TBorderLines MeasureBorder(const TDocLayout& doc, const TBorder& border) {
  TBorderLines lines;
  if (!border.IsVisible()) return lines;
  const TBorderParts parts = GetBorderParts(border);
  // Lines and gaps alternate with a line at both ends, so 3 parts make 2 lines.
  lines.Count = (parts.Count + 1) / 2;
  // No part falls below one pixel, or thin lines and the gaps between them would vanish at a small
  // scale.
  for (size_t i = 0; i < static_cast<size_t>(parts.Count); i++)
    lines.Parts[i] = std::max(1, doc.TwipsToPixelsX(parts.Widths[i]));
  return lines;
}

bool HasPattern(int32_t style) { return style == bsWave || style == bsDoubleWave || !GetBorderDashes(style).empty(); }

void TPagePainter::FillBorder(const TFill& fill) {
  const RECT& r = fill.Rect;
  if (!HasPattern(fill.Style)) return Fill(r, fill.Color);
  const int thickness = fill.Down ? r.right - r.left : r.bottom - r.top;
  if (fill.Style == bsWave || fill.Style == bsDoubleWave) {
    const int stroke = std::max(1, thickness / 3);
    const TWave wave{stroke, stroke, 6 * stroke, fill.Origin, fill.Down};
    const int middle = (fill.Down ? r.left : r.top) + thickness / 2;
    DrawWaveLine(dc_, fill.Down ? r.top : r.left, fill.Down ? r.bottom : r.right, middle, fill.Color, wave);
    return;
  }
  std::vector<int> dashes(GetBorderDashes(fill.Style).begin(), GetBorderDashes(fill.Style).end());
  for (int& length : dashes) length *= thickness;
  FillDashed(r, fill.Down, fill.Origin, dashes, fill.Color);
}
