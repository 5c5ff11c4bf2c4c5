// What the machine's fonts can show between them. Drawing takes a character that a font lacks from another one.
#pragma once

#include <string_view>

bool IsCharacterInstalled(char32_t code);
bool IsFaceInstalled(std::u16string_view name);  // itself, and not only another one that stands in for it

// Reads the list of fonts again when some were installed or removed; true then.
bool RescanFonts();
