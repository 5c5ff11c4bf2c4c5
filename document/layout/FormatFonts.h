// The font in which a character format is set: smaller for small capitals, superscripts and subscripts.
// Its size is that of the layout's measuring units, 16 times the screen's; text is drawn with the same fonts, scaled.
#pragma once

#include "foundation/managers/Fonts.h"

struct TFormatFont {
  TSharedFont* Font = nullptr;
  int32_t Ascent = 0, Descent = 0;  // what a line gives room to: superscripts and subscripts count in full size
};

// With smallCaps the font of the lower-case letters of a format in small capitals.
TFormatFont GetFormatFont(const TCharFormat& format, bool smallCaps);
