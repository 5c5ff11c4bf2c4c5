// The colours of the current colour mode by their role, with a brush each, and a second set for paper. Document colours
// are adapted to the paper, so that texts stay legible on dark or tinted pages.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/managers/Formats.h"
#include "platform/Gdi.h"

enum TColorRole : uint8_t {
  crText,
  crSelection,
  crFormattingMarks,
  crPaper,
  crMarginLimit,
  crPageGap,
  crPageOutline,
  crRuler,
  crRulerMargins,
  crRulerCenter,
  crRulerText,
  crTabStops,
  crGreyTabStops,
  crNewTabStops,
  crPageMargin,  // the paper's colour when unset
  ColorRoleCount
};
extern const std::array<const char*, ColorRoleCount> ColorRoleNames;  // French

// What a colour mode says; -1 leaves a role its default.
class TColorScheme {
 public:
  TColorScheme() { Colors.fill(-1); }
  std::array<int32_t, ColorRoleCount> Colors;
  COLORREF GetColor(TColorRole role) const;
  std::string ToText() const;  // 8 hexadecimal digits a role, without the unset ones at the end
  void FromText(std::string_view text);
  bool operator==(const TColorScheme&) const = default;
};

class TColorPalette {
 public:
  TColorPalette() = default;
  ~TColorPalette() { FreeBrushes(); }
  TColorPalette(const TColorPalette&) = delete;
  TColorPalette& operator=(const TColorPalette&) = delete;

  COLORREF operator[](TColorRole role) const { return colors_[role]; }
  HBRUSH GetBrush(TColorRole role);
  void LoadScheme(const TColorScheme& scheme);

 private:
  void FreeBrushes();
  std::array<COLORREF, ColorRoleCount> colors_{};
  std::array<HBRUSH, ColorRoleCount> brushes_{};  // null until needed
};

class TColorManager {
 public:
  TColorManager();

  // The current colour mode; documents must be laid out and painted again.
  void LoadColorMode(const TColorScheme& scheme);
  std::function<void()> OnColorModeChange;

  TColorPalette& ActivePalette() { return *active_; }
  TColorPalette& PrintPalette() { return print_; }
  void UseModePalette() { active_ = &mode_; }
  void UsePrintPalette() { active_ = &print_; }
  bool IsPrinting() const { return active_ == &print_; }

  // A document's colour as it shows on the active paper, or on a background (AutoColor: the paper).
  COLORREF AdaptColor(TDocColor color);
  COLORREF AdaptColorOver(TDocColor color, TDocColor background);

 private:
  TColorPalette mode_, print_;
  TColorPalette* active_ = &mode_;
};

extern std::unique_ptr<TColorManager> ColorManager;  // made by InitGuiManagers

// "Rouge", "Automatique", or "RGB(1,2,3)".
std::string GetColorName(TDocColor color);

COLORREF AdaptColorToBackground(COLORREF color, COLORREF background);
double RelativeLuminance(COLORREF color);
double ContrastRatio(COLORREF a, COLORREF b);
// The colour, or white or black where it would be hard to read.
COLORREF PickReadableTextColor(COLORREF color, COLORREF background);
