// How far the ink of a character reaches.
#pragma once

#include "platform/Types.h"

struct GLYPHEXTENT {
  int above = 0, below = 0;  // the baseline, in logical units; negative when it stays on the other side
};

// False when no font has the character.
bool GetGlyphExtent(HFONT font, char32_t code, GLYPHEXTENT& extent);
