// Signs of symbol fonts, such as boxes to tick, among words.
#pragma once

#include "document/view/DocView.h"

// Arrows, boxes, "✓", "①", emoji: most text fonts lack them, and they stand in another.
bool IsRareSign(char16_t c);

// What is typed beside a sign of a symbol font, such as a box to tick, or in its place, looks like the text round it.
// In its place, it is as large as the sign: a ticked box beside empty ones. Only letters make words in such a font:
// "αβγ". Beside a rare sign it has the font of the text, too.
void LeaveSymbols(TCharFormat& format, TPar& par, int32_t sign, bool replaces);
