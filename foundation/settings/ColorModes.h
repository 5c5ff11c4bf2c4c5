// The looks of the program: light, dark, and the user's own. Each has the colour of the interface, from which
// platform/Look.h makes all others, and a scheme for documents and rulers. Also the colours that pickers offer.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "foundation/managers/Colors.h"

class TSettingsStorage;

struct TColorMode {
  COLORREF InterfaceColor = 0xFFFFFF;
  TColorScheme Scheme;
  bool operator==(const TColorMode&) const = default;
};
const std::array<TColorMode, 3>& BuiltinColorModes();

struct TColorModes {
  std::array<TColorMode, 3> Modes = BuiltinColorModes();
  uint8_t Current = 0;
  bool FollowSystem = true;  // light or dark as the desktop is
  bool operator==(const TColorModes&) const = default;
};
TColorModes& ColorModes();  // copy it to be able to go back
// Makes a mode current and hands its scheme to the colour manager. Whoever shows colours hears of it from there.
void SelectColorMode(int mode);

struct TNamedScheme {
  std::string Name;
  TColorScheme Scheme;
};
const std::vector<TNamedScheme>& GetBuiltinColorSchemes();

extern std::vector<TDocColor> ColorPalette;  // offered by the pickers; the automatic colour comes first
const std::vector<TDocColor>& BuiltinPalette();
extern int32_t MoreCols;
extern std::array<TDocColor, 16> CustomColors;  // of the colour dialog; -1 for none

void LoadColorOptions(TSettingsStorage& storage);
void SaveColorOptions(TSettingsStorage& file);
