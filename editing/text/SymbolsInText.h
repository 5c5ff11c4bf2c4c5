// Signs of symbol fonts, such as boxes to tick, among words.
#pragma once

#include "editing/DocEditing.h"

// What is typed beside a sign of a symbol font, such as a box to tick, or in its place, looks like the text round it.
// In its place, it is as large as the sign: a ticked box beside empty ones. Only letters make words in such a font:
// "αβγ".
void LeaveSymbols(TCharFormat& format, TPar& par, int32_t sign, bool replaces);
