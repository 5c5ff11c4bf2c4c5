/*
 * Holds the colour modes, the palette of the pickers and the custom colours, and moves them to and
 * from the settings. Saving leaves out what equals the built-in values, so loading first resets to
 * these and then lays the stored values over them. Loading sets just the number of the current
 * mode; it is SelectColorMode that hands a scheme to the colour manager.
 */
#include "foundation/settings/ColorModes.h"

#include <cstring>

#include "foundation/settings/Settings.h"
#include "platform/System.h"

std::vector<TDocColor> ColorPalette;
int32_t MoreCols = 0;
std::array<TDocColor, 16> CustomColors = [] {
  std::array<TDocColor, 16> colors;
  colors.fill(-1);
  return colors;
}();

TColorModes& ColorModes() {
  static TColorModes modes;
  return modes;
}

void SelectColorMode(int mode) {
  ColorModes().Current = static_cast<uint8_t>(mode);
  // Without a colour manager the choice is still recorded, but no scheme is loaded.
  if (ColorManager) ColorManager->LoadColorMode(ColorModes().Modes[static_cast<size_t>(mode)].Scheme);
}

namespace {

std::string ColorBytes(const TDocColor* colors, size_t count) {
  return {reinterpret_cast<const char*>(colors), count * sizeof(TDocColor)};
}

void LoadPalette(TSettingsStorage& storage) {
  ColorPalette = {AutoColor};
  // The same entry is read as text, for the "?" mark and the length check, and as bytes, for the
  // colours.
  const std::string stored = storage.ReadString("ColPal"), bytes = storage.ReadBinary("ColPal");
  if (stored == "?") return;  // the user has removed them all
  // A colour takes 4 bytes, or 8 characters of text: 24 characters that read as 12 bytes give
  // three colours after the automatic one. A missing or uneven entry brings the built-in palette.
  if (bytes.size() < 4 || stored.size() % 8 != 0) {
    ColorPalette.insert(ColorPalette.end(), BuiltinPalette().begin(), BuiltinPalette().end());
  } else {
    ColorPalette.resize(1 + bytes.size() / 4);
    std::memcpy(&ColorPalette[1], bytes.data(), (ColorPalette.size() - 1) * 4);
  }
}

void SavePalette(TSettingsStorage& file) {
  // The automatic colour in front isn't counted or stored, as LoadPalette puts it back. An empty
  // palette needs its "?", because a missing entry stands for the built-in one.
  const size_t count = ColorPalette.empty() ? 0 : ColorPalette.size() - 1;
  if (count == 0)
    file.WriteString("ColPal", "?");
  else if (!std::equal(ColorPalette.begin() + 1, ColorPalette.end(), BuiltinPalette().begin(), BuiltinPalette().end()))
    file.WriteBinary("ColPal", ColorBytes(&ColorPalette[1], count));
}

}  // namespace

void LoadColorOptions(TSettingsStorage& storage) {
  storage.OpenSection("ColorScheme");
  TColorModes& modes = ColorModes();
  modes = {};
  if (storage.Version() >= 40307000) {
    for (size_t i = 0; i < modes.Modes.size(); ++i) {
      const std::string name = "Mode" + std::to_string(i);
      TColorMode& mode = modes.Modes[i];
      mode.InterfaceColor = static_cast<COLORREF>(storage.ReadInt(name + "UI", static_cast<int>(mode.InterfaceColor)));
      if (storage.Has(name + "CS")) mode.Scheme.FromText(storage.ReadString(name + "CS"));
    }
    // The low byte is the mode, the next one tells whether to follow the desktop. So 2 is the
    // third mode, fixed, and the default 0x100 follows the desktop; a mode above 2 becomes 0.
    const int packed = storage.ReadInt("ColorMode", 0x100);
    modes.Current = static_cast<uint8_t>((packed & 0xFF) <= 2 ? packed : 0);
    modes.FollowSystem = (packed >> 8 & 0xFF) != 0;
  } else if (storage.Has("Colors2")) {
    // Before there were modes, the user had one scheme: it becomes the third.
    TColorScheme scheme;
    scheme.FromText(storage.ReadString("Colors2"));
    // An old scheme that equals the default one is no choice of the user's, so the desktop goes on
    // deciding.
    if (scheme != TColorScheme()) {
      modes.Modes[2] = {0xFFFFFF, scheme};
      modes.Current = 2;
      modes.FollowSystem = false;
    }
  }
  if (modes.FollowSystem) modes.Current = DesktopIsDark() ? 1 : 0;

  LoadPalette(storage);
  MoreCols = storage.ReadInt("MoreCols");
  CustomColors.fill(-1);
  const std::string custom = storage.ReadBinary("ColDlg_CustCols");
  // A shorter entry leaves the remaining colours at -1, a longer one is cut to the size of the
  // array.
  std::memcpy(CustomColors.data(), custom.data(), std::min(custom.size(), sizeof CustomColors));
}

void SaveColorOptions(TSettingsStorage& file) {
  file.OpenSection("ColorScheme");
  const TColorModes& modes = ColorModes();
  for (size_t i = 0; i < modes.Modes.size(); ++i) {
    const std::string name = "Mode" + std::to_string(i);
    const TColorMode &mode = modes.Modes[i], &builtin = BuiltinColorModes()[i];
    if (mode.InterfaceColor != builtin.InterfaceColor) file.WriteInt(name + "UI", mode.InterfaceColor);
    if (mode.Scheme != builtin.Scheme) file.WriteString(name + "CS", mode.Scheme.ToText());
  }
  // While the desktop decides, the mode of the day is not the user's choice.
  const int packed = modes.FollowSystem ? 0x100 : modes.Current;
  if (packed != 0x100) file.WriteInt("ColorMode", packed);

  SavePalette(file);
  if (MoreCols) file.WriteInt("MoreCols", MoreCols);
  std::string custom = ColorBytes(CustomColors.data(), CustomColors.size());
  // Bytes of 0xFF at the end are dropped, since loading fills the array with -1, which is the same
  // bytes. When all 16 colours are unset, npos + 1 gives 0 and nothing is written.
  custom.resize(custom.find_last_not_of('\xFF') + 1);
  if (!custom.empty()) file.WriteBinary("ColDlg_CustCols", custom);
}
