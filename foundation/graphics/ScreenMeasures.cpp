/*
 * Converts lengths by whole-number ratios, with 64-bit products where twips are multiplied, and
 * scales dialog sizes by the measured height of the interface font.
 */
#include "foundation/graphics/ScreenMeasures.h"

#include <utility>

#include "foundation/graphics/Canvas.h"

int PixelsToTwips(int pixels, int dpi) { return MulDiv(pixels, 1440, dpi); }

// At 96 dpi a pixel is 15 twips: 8 twips give 768 / 1440, rounded up to 1. Negative lengths are
// cut toward zero.
int TwipsToPixels(int twips, int dpi) {
  const int64_t product = int64_t{twips} * dpi;
  return static_cast<int>(product / 1440 + (product % 1440 >= 720));
}

int TwipsToPixelsZoom(int twips, int percent) {
  const int64_t product = int64_t{twips} * percent * ScreenPixelsPerInch;
  return static_cast<int>(product / 144000 + (product % 144000 > 71999));
}

int HalfPointsToFontHeight(int halfPoints, int dpi) {
  const int product = halfPoints * dpi;
  return -(product / 144 + (product % 144 > 71));
}

int GetInterfaceFontUnit() {
  static int unit = 0, measuredAt = 0;
  // The font is measured again only after ScreenPixelsPerInch has changed.
  if (std::exchange(measuredAt, ScreenPixelsPerInch) != ScreenPixelsPerInch) unit = TCanvas(ScreenDC).TextHeight();
  return unit;
}

int ScaleDialogUnit(int value) {
  const int unit = GetInterfaceFontUnit();
  return unit < 14 ? value : MulDiv(value, unit, 13);
}

int ScalePercent(int value, int percent) { return MulDiv(value, percent, 100); }
