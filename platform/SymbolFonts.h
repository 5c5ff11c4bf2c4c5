// Symbol fonts from before Unicode, which have pictures in the places of letters.
#pragma once

#include <string>
#include <string_view>

// The character that such a letter looks like; 0 when there is none, or the font isn't known.
char32_t CharacterOfSymbol(std::u16string_view font, char16_t letter);

// Also of one that files and other programs take for a text font, as it says so itself.
bool IsKnownSymbolFont(std::u16string_view font);

// A text in such a font, for those who don't have it: letters that look like no character stay.
std::u16string TextOfSymbols(std::u16string_view font, std::u16string_view letters);
