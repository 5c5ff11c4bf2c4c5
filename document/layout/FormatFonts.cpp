#include "document/layout/FormatFonts.h"

#include "foundation/graphics/ScreenMeasures.h"

namespace {

int32_t FontHeight(const TDocModel& doc, int32_t size, int32_t percent, TFontScale scale) {
  if (scale == fsMeasure) size *= 16;
  size = MulDiv(size, percent, 100);
  return scale == fsZoomed ? doc.HalfPointsToFontHeight(size) : HalfPointsToFontHeight(size);
}

}  // namespace

TFormatFont GetFormatFont(const TDocModel& doc, const TCharFormat& format, TFontScale scale, bool smallCaps) {
  const int32_t size = std::clamp(format[cpSize], 1, 3276);
  TSharedFont& full = FontManager->SelectFont(format, FontHeight(doc, size, smallCaps ? 80 : 100, scale));
  TFormatFont result{&full, full.Ascent, full.Descent};
  if (format[cpVertPos] == vpSuperscript || format[cpVertPos] == vpSubscript) {
    result.Font = &FontManager->SelectFont(format, FontHeight(doc, size, smallCaps ? 52 : 65, scale));
  }
  return result;
}
