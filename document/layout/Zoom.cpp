// Lengths of the document on the screen, at the zoom.
#include <algorithm>

#include "document/layout/DocLayout.h"

namespace {

// Halves go up; what is negative is cut off towards zero.
int32_t Scale(int64_t value, int64_t numerator, int64_t denominator) {
  // Multiplied in 64 bits, so the product of a length and a resolution cannot overflow before it
  // is divided.
  const int64_t product = value * numerator;
  return static_cast<int32_t>((product >= 0 ? product + denominator / 2 : product) / denominator);
}

}  // namespace

int32_t TDocLayout::TwipsToPixelsX(int32_t twips) const { return Scale(twips, DpiX, 1440); }
int32_t TDocLayout::TwipsToPixelsY(int32_t twips) const { return Scale(twips, DpiY, 1440); }

// Each edge is scaled by itself, not the width, so rectangles that share an edge in twips share it
// in pixels too.
RECT TDocLayout::TwipsRectToPixels(const RECT& rect) const {
  return {TwipsToPixelsX(rect.left), TwipsToPixelsY(rect.top), TwipsToPixelsX(rect.right), TwipsToPixelsY(rect.bottom)};
}

int32_t TDocLayout::TwipsPercentToPixelsX(int32_t twips, int32_t percent) const {
  // 144000 is 1440 twips times 100 percent, so there is one rounding only: 720 twips at 150
  // percent and 96 DPI give 72 pixels.
  return Scale(twips, int64_t{percent} * DpiX, 144000);
}
int32_t TDocLayout::TwipsPercentToPixelsY(int32_t twips, int32_t percent) const {
  return Scale(twips, int64_t{percent} * DpiY, 144000);
}

int32_t TDocLayout::PixelsToTwips(int32_t pixels) const { return MulDiv(pixels, 1440, DpiY); }
int32_t TDocLayout::ScaleByZoom(int32_t value) const { return Zoom == 100 ? value : Scale(value, Zoom, 100); }
int32_t TDocLayout::HalfPointsToFontHeight(int32_t halfPoints) const {
  // 144 half points make an inch, so 24 of them at 96 DPI give -16. Windows takes a negative
  // height as that of the characters; at least 3 pixels remain.
  return -std::max(3, Scale(halfPoints, DpiY, 144));
}
