#include "foundation/managers/Colors.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "foundation/managers/ColorNames.h"
#include "platform/Look.h"

std::unique_ptr<TColorManager> ColorManager;

const std::array<const char*, ColorRoleCount> ColorRoleNames{"Texte Auto",
                                                             "Sélection",
                                                             "Marques de mise en forme",
                                                             "Arrière-plan de page",
                                                             "Limite de marge de page",
                                                             "Espace intercalaire entre 2 pages",
                                                             "Contour des pages",
                                                             "Arrière-plan de la règle",
                                                             "Marges de la règle",
                                                             "Centre de la règle",
                                                             "Texte de la règle",
                                                             "Taquets de tabulation",
                                                             "Taquets de tabulation grisés",
                                                             "Nouveaux taquets de tabulation",
                                                             "Marge de page"};

namespace {

// Negative: a system colour, -1 - its index.
constexpr int32_t System(int index) { return -1 - index; }
constexpr int32_t Grey(int level) { return static_cast<int32_t>(RGB(level, level, level)); }
constexpr std::array<int32_t, ColorRoleCount> DefaultColors{System(COLOR_WINDOWTEXT),
                                                            RGB(200, 223, 247),
                                                            System(COLOR_WINDOWTEXT),
                                                            System(COLOR_WINDOW),
                                                            Grey(176),
                                                            Grey(248),
                                                            Grey(160),
                                                            Grey(240),
                                                            Grey(192),
                                                            System(COLOR_WINDOW),
                                                            System(COLOR_WINDOWTEXT),
                                                            System(COLOR_WINDOWTEXT),
                                                            Grey(160),
                                                            RGB(255, 0, 0),
                                                            System(COLOR_WINDOW)};

TColorScheme PrintScheme() {
  TColorScheme scheme;
  scheme.Colors = {0, 0xF1CDA8, 0, 0xFFFFFF, Grey(176), Grey(128), 0, -1, -1, -1, -1, -1, -1, -1, 0};
  return scheme;
}

}  // namespace

// --- Schemes and palettes

COLORREF TColorScheme::GetColor(TColorRole role) const {
  if (role == crPageMargin && Colors[role] == -1) role = crPaper;
  const int32_t color = Colors[role] != -1 ? Colors[role] : DefaultColors[role];
  if (Colors[role] != -1 || color >= 0) return static_cast<COLORREF>(color) & 0xFFFFFF;
  // The other defaults are made for light paper, which a dark interface leaves light.
  if (Look().Dark) return color == System(COLOR_WINDOW) ? 0xFFFFFF : 0;
  return GetSysColor(-1 - color);
}

std::string TColorScheme::ToText() const {
  int count = ColorRoleCount;
  while (count > 0 && Colors[static_cast<size_t>(count - 1)] == -1) count--;
  std::string text;
  for (int i = 0; i < count; i++) {
    char digits[9];
    std::snprintf(digits, sizeof digits, "%08X", static_cast<uint32_t>(Colors[static_cast<size_t>(i)]));
    text += digits;
  }
  return text;
}

void TColorScheme::FromText(std::string_view text) {
  Colors.fill(-1);
  for (size_t i = 0; i < Colors.size() && (i + 1) * 8 <= text.size(); i++) {
    Colors[i] = static_cast<int32_t>(std::strtoul(std::string(text.substr(i * 8, 8)).c_str(), nullptr, 16));
  }
}

HBRUSH TColorPalette::GetBrush(TColorRole role) {
  if (!brushes_[role]) brushes_[role] = CreateSolidBrush(colors_[role]);
  return brushes_[role];
}

void TColorPalette::LoadScheme(const TColorScheme& scheme) {
  FreeBrushes();
  for (int i = 0; i < ColorRoleCount; i++)
    colors_[static_cast<size_t>(i)] = scheme.GetColor(static_cast<TColorRole>(i));
}

void TColorPalette::FreeBrushes() {
  for (HBRUSH& brush : brushes_) {
    if (brush) DeleteObject(brush);
    brush = nullptr;
  }
}

// --- The manager

TColorManager::TColorManager() {
  mode_.LoadScheme(TColorScheme());
  print_.LoadScheme(PrintScheme());
}

void TColorManager::LoadColorMode(const TColorScheme& scheme) {
  mode_.LoadScheme(scheme);
  print_.LoadScheme(PrintScheme());  // some of its colours are the system's
  if (OnColorModeChange) OnColorModeChange();
}

COLORREF TColorManager::AdaptColor(TDocColor color) {
  return AdaptColorToBackground(static_cast<COLORREF>(color) & 0xFFFFFF, (*active_)[crPaper]);
}

COLORREF TColorManager::AdaptColorOver(TDocColor color, TDocColor background) {
  const COLORREF paper = background == AutoColor ? (*active_)[crPaper] : static_cast<COLORREF>(background) & 0xFFFFFF;
  return AdaptColorToBackground(static_cast<COLORREF>(color) & 0xFFFFFF, paper);
}

// --- Colours by themselves

std::string GetColorName(TDocColor color) {
  if (color == AutoColor) return "Automatique";
  const auto name = std::lower_bound(std::begin(ColorNames), std::end(ColorNames), color,
                                     [](const TColorName& entry, TDocColor value) { return entry.Color < value; });
  if (name != std::end(ColorNames) && name->Color == color) return name->Name;
  const auto rgb = static_cast<COLORREF>(color);
  char text[32];
  std::snprintf(text, sizeof text, "RGB(%d,%d,%d)", GetRValue(rgb), GetGValue(rgb), GetBValue(rgb));
  return text;
}

// Each channel keeps its distance from white as its distance from the paper: below it, or above it on dark paper. What
// cannot be shown in one channel is taken from those that have room.
COLORREF AdaptColorToBackground(COLORREF color, COLORREF background) {
  const bool dark = GetRValue(background) + GetGValue(background) + GetBValue(background) < 384;
  int carry = 0;
  const auto adapt = [&](bool spend) {
    int channels[3];
    for (int i = 2; i >= 0; i--) {  // blue, green, red
      const int distance = 255 - static_cast<int>(color >> i * 8 & 0xFF);
      const int paper = static_cast<int>(background >> i * 8 & 0xFF);
      int channel;
      if (dark && paper + distance < 256) {
        channel = paper >= 32 ? paper + distance : std::min(255, paper + distance * 250 / 100);
      } else if (paper < distance) {
        channel = paper > 128 ? 0 : std::min(255, paper + distance);
        if (!spend) carry += paper > 128 ? distance - paper : paper + distance - channel;
      } else {
        channel = paper - distance;
        if (spend && paper != distance) {
          const int spent = std::min(channel, carry);
          channel -= spent;
          carry -= spent;
        }
      }
      channels[i] = channel;
    }
    return RGB(channels[0], channels[1], channels[2]);
  };
  const COLORREF adapted = adapt(false);
  return carry < 1 ? adapted : adapt(true);
}

double RelativeLuminance(COLORREF color) {
  const auto linear = [](int channel) {
    const double c = channel / 255.0;
    return c <= 0.03928 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(GetRValue(color)) + 0.7152 * linear(GetGValue(color)) + 0.0722 * linear(GetBValue(color));
}

double ContrastRatio(COLORREF a, COLORREF b) {
  const double first = RelativeLuminance(a), second = RelativeLuminance(b);
  return (std::max(first, second) + 0.05) / (std::min(first, second) + 0.05);
}

COLORREF PickReadableTextColor(COLORREF color, COLORREF background) {
  const double own = ContrastRatio(color, background), white = ContrastRatio(0xFFFFFF, background),
               black = ContrastRatio(0, background);
  if (own >= 3 || own > std::max(white, black)) return color;
  return black > white ? 0 : 0xFFFFFF;
}
