// One character that no key types, as one step of the history.
#pragma once

#include <string_view>

class TDocEditing;

// Inserts a character at the caret, or in the place of each selected range. It has a font of its own when one is named;
// what is typed next is in that of the text again.
void InsertCharacter(TDocEditing& doc, char32_t code, std::u16string_view fontName = {});
