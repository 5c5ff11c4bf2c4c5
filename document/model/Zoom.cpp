// Lengths of the document on the screen, at the zoom.
#include <algorithm>

#include "document/model/DocModel.h"

namespace {

// Halves go up; what is negative is cut off towards zero.
int32_t Scale(int64_t value, int64_t numerator, int64_t denominator) {
  // The product is taken in 64 bits, so long lengths don't overflow. At 96 dpi 8 twips give (768 +
  // 720) / 1440 = 1 pixel, but -8 give -768 / 1440 = 0.
  const int64_t product = value * numerator;
  return static_cast<int32_t>((product >= 0 ? product + denominator / 2 : product) / denominator);
}

}  // namespace

int32_t TDocModel::TwipsToPixelsX(int32_t twips) const { return Scale(twips, DpiX, 1440); }
int32_t TDocModel::TwipsToPixelsY(int32_t twips) const { return Scale(twips, DpiY, 1440); }

RECT TDocModel::TwipsRectToPixels(const RECT& rect) const {
  return {TwipsToPixelsX(rect.left), TwipsToPixelsY(rect.top), TwipsToPixelsX(rect.right), TwipsToPixelsY(rect.bottom)};
}

// A single division by 1440 * 100 rounds once, where applying the percentage first would round
// twice.
int32_t TDocModel::TwipsPercentToPixelsX(int32_t twips, int32_t percent) const {
  return Scale(twips, int64_t{percent} * DpiX, 144000);
}
int32_t TDocModel::TwipsPercentToPixelsY(int32_t twips, int32_t percent) const {
  return Scale(twips, int64_t{percent} * DpiY, 144000);
}

int32_t TDocModel::PixelsToTwips(int32_t pixels) const { return MulDiv(pixels, 1440, DpiY); }
int32_t TDocModel::ScaleByZoom(int32_t value) const { return Zoom == 100 ? value : Scale(value, Zoom, 100); }
// An inch has 144 half points. GDI takes a negative height as that of the characters, not of the
// cell: 24 half points at 96 dpi give -16. Tiny sizes stop at -3.
int32_t TDocModel::HalfPointsToFontHeight(int32_t halfPoints) const {
  return -std::max(3, Scale(halfPoints, DpiY, 144));
}
