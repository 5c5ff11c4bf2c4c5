// The symbols that the user keeps at hand in the symbol dialog.
#pragma once

#include <string>
#include <vector>

struct TFontChar {
  std::u16string Font;  // empty: that of the text
  char32_t Code = 0;
  bool operator==(const TFontChar&) const = default;
};

extern std::vector<TFontChar> FavoriteSymbols;
void KeepFavoriteSymbols();  // at the start: reads them from the settings, and has them written there
