// What the machine's fonts can show between them. Drawing takes a character that a font lacks from another one.
#pragma once

bool IsCharacterInstalled(char32_t code);

// Reads the list of fonts again when some were installed or removed; true then.
bool RescanFonts();
