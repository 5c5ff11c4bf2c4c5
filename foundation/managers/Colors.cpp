/*
 * Resolves a scheme's values by role into plain RGB colours, and fits document colours to the
 * paper they are shown on. LoadScheme asks TColorScheme::GetColor for every role, so a palette
 * holds finished colours until the next load. The manager keeps one palette for the screen and one
 * for print; its active pointer decides whose paper AdaptColor goes by, so the palette must be
 * chosen before adapting. The adapting itself is arithmetic on linear light, luminance and
 * contrast, without state.
 */
#include "foundation/managers/Colors.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "foundation/managers/ColorNames.h"
#include "platform/Look.h"

std::unique_ptr<TColorManager> ColorManager;

// Indexed by TColorRole, so the order must follow the enum. A role added there without a name here
// still compiles and leaves a null pointer at the end.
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
// In the order of TColorRole too. COLOR_WINDOW, index 5, is stored as -6 and looked up when a
// scheme is loaded.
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

// Paper is white and text black whatever the screen's mode; the ruler and tab stop roles stay -1
// and get the defaults. Numbers are in COLORREF order, blue first: 0xF1CDA8 is RGB(168,205,241).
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
  // Unset roles at the end are dropped, so a scheme with nothing set gives an empty text. Those
  // between set ones must stay, as FFFFFFFF, since FromText goes by position.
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

// Roles beyond the text's end stay unset, and an incomplete last group is ignored: 20 digits fill
// two roles.
void TColorScheme::FromText(std::string_view text) {
  Colors.fill(-1);
  for (size_t i = 0; i < Colors.size() && (i + 1) * 8 <= text.size(); i++) {
    Colors[i] = static_cast<int32_t>(std::strtoul(std::string(text.substr(i * 8, 8)).c_str(), nullptr, 16));
  }
}

// The palette owns the brush and LoadScheme deletes it, so callers must neither delete it nor keep
// it past a new scheme.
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
  // The binary search needs ColorNames sorted by rising Color. It stops at the first entry not
  // below the colour, hence the test for equality.
  const auto name = std::lower_bound(std::begin(ColorNames), std::end(ColorNames), color,
                                     [](const TColorName& entry, TDocColor value) { return entry.Color < value; });
  if (name != std::end(ColorNames) && name->Color == color) return name->Name;
  const auto rgb = static_cast<COLORREF>(color);
  char text[32];
  std::snprintf(text, sizeof text, "RGB(%d,%d,%d)", GetRValue(rgb), GetGValue(rgb), GetBValue(rgb));
  return text;
}

namespace {

// From an sRGB channel of 0 to 255 to linear light of 0 to 1. The darkest channels lie on a
// straight piece, up to 10; from 11 on the power applies.
double Linear(int channel) {
  const double c = channel / 255.0;
  return c <= 0.03928 ? c / 12.92 : std::pow((c + 0.055) / 1.055, 2.4);
}

int FromLinear(double c) {
  c = std::clamp(c, 0.0, 1.0);
  return static_cast<int>(std::lround(255 * (c <= 0.0031308 ? c * 12.92 : 1.055 * std::pow(c, 1 / 2.4) - 0.055)));
}

double Luminance(const std::array<double, 3>& light) {
  return 0.2126 * light[0] + 0.7152 * light[1] + 0.0722 * light[2];
}

std::array<double, 3> LightOf(COLORREF color) {
  return {Linear(GetRValue(color)), Linear(GetGValue(color)), Linear(GetBValue(color))};
}

// Of the same hue: the pure colour is darkened, or mixed with white.
COLORREF WithLuminance(COLORREF color, double wanted) {
  std::array<double, 3> light = LightOf(color);
  const double strongest = std::ranges::max(light);
  // Scales the strongest channel to 1, which keeps the hue. Black has none and is treated as a
  // grey, so it starts from white.
  for (double& channel : light) channel = strongest > 0 ? channel / strongest : 1;
  const double pure = Luminance(light);
  for (double& channel : light) {
    // Luminance is linear in the channels, so both ways meet the wanted value before rounding.
    // Pure red has 0.2126; for 0.6063 it goes halfway to white, as 0.3937 / 0.7874 = 0.5, and ends
    // as RGB(255,188,188).
    if (wanted <= pure)
      channel *= wanted / pure;
    else
      channel += (1 - channel) * (wanted - pure) / (1 - pure);
  }
  return RGB(FromLinear(light[0]), FromLinear(light[1]), FromLinear(light[2]));
}

}  // namespace

// On light paper a colour is an ink, through which the paper shows. On dark paper a grey keeps its contrast, so that
// black becomes white; a colour stays as it is where it can be read, else it gets lighter.
COLORREF AdaptColorToBackground(COLORREF color, COLORREF background) {
  constexpr double Readable = 4.5;
  if (!IsDarkColor(background)) {
    // Multiplying leaves colours on white paper unchanged; a channel of 200 on one of 240 gives
    // 188.
    return RGB(GetRValue(color) * GetRValue(background) / 255, GetGValue(color) * GetGValue(background) / 255,
               GetBValue(color) * GetBValue(background) / 255);
  }
  const auto [weakest, strongest] = std::minmax({GetRValue(color), GetGValue(color), GetBValue(color)});
  // 0 for greys, 1 for the purest colours. The root lifts weak tints: a spread of 64 already
  // counts about 0.5.
  const double chroma = std::sqrt((strongest - weakest) / 255.0);  // pastels count as colours
  const double ofGrey = ContrastRatio(color, 0xFFFFFF);
  // A colour keeps its own contrast with the paper if that is enough, else it is raised to 4.5, or
  // to its contrast with white where that is less.
  const double ofColor = std::max(ContrastRatio(color, background), std::min(ofGrey, Readable));
  const double contrast = std::pow(ofGrey, 1 - chroma) * std::pow(ofColor, chroma);
  // Solves ContrastRatio for the lighter luminance. On black paper, black has contrast 21 and gets
  // 0.05 * 21 - 0.05 = 1, which is white; pure blue is raised from 2.4 to 4.5 and gets 0.175.
  return WithLuminance(color, std::min(1.0, (RelativeLuminance(background) + 0.05) * contrast - 0.05));
}

double RelativeLuminance(COLORREF color) { return Luminance(LightOf(color)); }

double ContrastRatio(COLORREF a, COLORREF b) {
  const double first = RelativeLuminance(a), second = RelativeLuminance(b);
  return (std::max(first, second) + 0.05) / (std::min(first, second) + 0.05);
}

COLORREF PickReadableTextColor(COLORREF color, COLORREF background) {
  const double own = ContrastRatio(color, background), white = ContrastRatio(0xFFFFFF, background),
               black = ContrastRatio(0, background);
  if (own >= 3 || own > std::max(white, black)) return color;
  // The contrasts of white and black with a background multiply to 21, so the better one is at
  // least about 4.58, more than that of a colour rejected below 3.
  return black > white ? 0 : 0xFFFFFF;
}
