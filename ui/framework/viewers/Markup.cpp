/*
 * Strips markup characters from foreign text and adapts text colours to their background.
 */
#include "ui/framework/viewers/Markup.h"

#include "foundation/managers/Colors.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"

std::u16string WithoutMarkup(std::u16string_view text) {
  std::u16string plain;
  for (const char16_t c : text) {
    if (c >= u' ') {
      plain += c == u'^' ? u'\u02C6' : c;
    } else if (c >= u'\t' && c <= u'\r') {
      // A pair of CR and LF gives two blanks.
      plain += u' ';
    }
  }
  return plain;
}

std::string WithoutMarkup(std::string_view text) { return WideToUtf8(WithoutMarkup(Utf8ToWide(text))); }

COLORREF ReadableOn(COLORREF background, COLORREF color) {
  constexpr double enough = 3.8;
  const COLORREF opposite = IsDarkColor(background) ? RGB(255, 255, 255) : RGB(0, 0, 0);
  // After eight steps the colour is taken as it is, even with too little contrast.
  for (int step = 0; step < 8 && ContrastRatio(color, background) < enough; ++step)
    color = MixColors(color, opposite, 48);
  return color;
}
