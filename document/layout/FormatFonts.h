// The font in which a character format is set: smaller for small capitals, superscripts and subscripts.
#pragma once

#include "document/model/DocModel.h"
#include "foundation/managers/Fonts.h"

enum TFontScale {
  fsScreen,   // at 100 %
  fsZoomed,   // at the document's zoom
  fsMeasure,  // 16 times as large as on the screen: the layout's measuring units
};

struct TFormatFont {
  TSharedFont* Font = nullptr;
  int32_t Ascent = 0, Descent = 0;  // what a line gives room to: superscripts and subscripts count in full size
};

// With smallCaps the font of the lower-case letters of a format in small capitals.
TFormatFont GetFormatFont(const TDocModel& doc, const TCharFormat& format, TFontScale scale, bool smallCaps);
