#pragma once

#include "foundation/managers/Fonts.h"
#include "platform/SymbolFonts.h"

// Text in such a font is pictures, whatever letters the document holds.
inline bool IsSymbolFormat(const TCharFormat& format) {
  const TRegFont& font = *FontManager->FontOf(format);
  return font.Symbol || IsKnownSymbolFont(font.Name);
}
