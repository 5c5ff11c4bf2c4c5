// The light, dark and tinted look of the interface: each mode has a paper colour and a scheme of colours by role. Also
// the colours that pickers offer.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "foundation/managers/Colors.h"

class TSettingsStorage;

struct TColorMode {
  int32_t PaperColor = 0xFFFFFF;
  TColorScheme Scheme;
  bool operator==(const TColorMode&) const = default;
};

struct TColorModes {
  std::array<TColorMode, 3> Modes;  // light, dark, the user's
  uint8_t Current = 0;
  bool FollowSystem = true;  // light or dark as the desktop is
  bool operator==(const TColorModes&) const = default;
};
extern TColorModes ColorModes;  // copy it to be able to go back
const std::array<TColorMode, 3>& BuiltinColorModes();

struct TNamedScheme {
  std::string Name;
  TColorScheme Scheme;
};
const std::vector<TNamedScheme>& GetBuiltinColorSchemes();

bool IsSystemDarkMode();
// Makes a mode current and gives its colours to the colour manager; whoever shows colours is told by the manager.
void SelectColorMode(int mode);

extern std::vector<TDocColor> ColorPalette;  // offered by the pickers; the automatic colour comes first
extern int32_t MoreCols;
extern std::array<TDocColor, 16> CustomColors;  // of the colour dialog; -1 for none
const std::vector<TDocColor>& BuiltinPalette();

void LoadColorOptions(TSettingsStorage& storage);
void SaveColorOptions(TSettingsStorage& file);
