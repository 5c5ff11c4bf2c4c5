// Keys that the user has given to a value instead of a command: to a font, a size, a colour, or a symbol to insert.
#pragma once

#include <string>
#include <vector>

#include "commands/keys/HotKeys.h"

class TDoc;
class TSettingsStorage;

struct TValueHotKey {
  enum TKind : int { FontName, FontSize, FontColor, Highlight, Symbol, KindCount } Kind;
  std::u16string Font;  // of the first kind and the last
  int32_t Value = 0;    // half-points, a colour, or the code of the symbol
  TKeyWord Key = 0;

  bool IsFor(const TValueHotKey& other) const {
    return Kind == other.Kind && Font == other.Font && Value == other.Value;
  }
  void Run(TDoc& doc) const;
};

std::u16string WithKey(const std::u16string& text, const TValueHotKey& value);  // "Arial (Ctrl+1)", if it has one

// The section that is open has a list for each kind. Lines that make no sense are left out. They come in the order in
// which they are tried: symbols first, and of each kind the last line first.
std::vector<TValueHotKey> ReadValueHotKeys(const TSettingsStorage& settings);
void WriteValueHotKeys(TSettingsStorage& settings, const std::vector<TValueHotKey>& keys);
