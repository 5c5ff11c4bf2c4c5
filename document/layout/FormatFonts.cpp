/*
 * Picks a shared font at a reduced percentage of the size, with line metrics that ignore the
 * reduction for raised text.
 */
#include "document/layout/FormatFonts.h"

#include <algorithm>

#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Measures.h"

namespace {

TSharedFont& Select(const TCharFormat& format, int32_t percent) {
  // Size 24 gives 384, and at 65 percent 250.
  const int32_t size = 16 * std::clamp(format[cpSize], 1, 3276);
  return FontManager->SelectFont(format, HalfPointsToFontHeight(MulDiv(size, percent, 100), MeasuringDpi));
}

}  // namespace

TFormatFont GetFormatFont(const TCharFormat& format, bool smallCaps) {
  TSharedFont& full = Select(format, smallCaps ? 80 : 100);
  TFormatFont result{&full, full.Ascent, full.Descent};
  if (format[cpVertPos] == vpSuperscript || format[cpVertPos] == vpSubscript) {
    // 52 is 65 percent of 80: both reductions apply.
    result.Font = &Select(format, smallCaps ? 52 : 65);
  }
  return result;
}
