// Which characters a font file maps, for the table of symbols.
#pragma once

#include <vector>

#include "platform/Gdi.h"

// The characters of the font selected into dc, ascending, without control codes. The private codes of symbol fonts
// (U+F020 ...) become 32 ... A font without a readable character map is taken to have 32 to 255.
std::vector<char32_t> GetFontCodePoints(HDC dc);
