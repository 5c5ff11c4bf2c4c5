// Colours as pages write them: by name, "#f00", "rgb(255 0 0 / 50%)", and in the colour spaces that browsers copy as
// they are.
#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numbers>

#include "formats/interchange/html/Css.h"
#include "formats/interchange/html/Names.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

using TTriple = std::array<double, 3>;

// From linear light to the curve of sRGB. Negative light, from colours that a screen can't show,
// takes the straight part, so pow doesn't get a negative base.
double Gamma(double light) { return light <= 0.0031308 ? 12.92 * light : 1.055 * std::pow(light, 1 / 2.4) - 0.055; }

TTriple Multiply(const std::array<TTriple, 3>& matrix, const TTriple& by) {
  TTriple product;
  for (size_t i = 0; i < 3; i++) product[i] = matrix[i][0] * by[0] + matrix[i][1] * by[1] + matrix[i][2] * by[2];
  return product;
}

// These give red, green and blue from 0 to 1.

TTriple FromHsl(const TTriple& hsl) {
  const auto channel = [&](double offset) {
    // The hue in steps of 30 degrees, from 0 up to 12. fmod keeps the sign, so 12 is added and the
    // rest taken again: -30 degrees gives -1, then 11, as 330 does.
    const double k = std::fmod(std::fmod(offset + hsl[0] / 30, 12) + 12, 12);
    // For a hue of 120, full saturation and half lightness, k is 4 for red, 0 for green and 8 for
    // blue, which gives 0, 0.5 + 0.5 = 1 and 0.
    return hsl[2] - hsl[1] * std::min(hsl[2], 1 - hsl[2]) * std::max(-1.0, std::min({k - 3, 9 - k, 1.0}));
  };
  return {channel(0), channel(8), channel(4)};
}

// The first matrix gives the cube roots of the cone responses, so they are cubed before the second
// one leads to linear red, green and blue.
TTriple FromOklab(const TTriple& lab) {
  TTriple cones = Multiply(
      {{{1, 0.3963377774, 0.2158037573}, {1, -0.1055613458, -0.0638541728}, {1, -0.0894841775, -1.2914855480}}}, lab);
  for (double& cone : cones) cone = cone * cone * cone;
  TTriple rgb = Multiply({{{4.0767416621, -3.3077115913, 0.2309699292},
                           {-1.2684380046, 2.6097574011, -0.3413193965},
                           {-0.0041960863, -0.7034186147, 1.7076147010}}},
                         cones);
  std::ranges::transform(rgb, rgb.begin(), Gamma);
  return rgb;
}

TTriple FromLab(const TTriple& lab) {
  constexpr TTriple White = {0.9642956764, 1, 0.8251046025};  // that of D50
  // Undoes the scale of Lab: a lightness of 100 without colour gives 116 / 116 = 1 for all three,
  // and so the white itself.
  const double y = (lab[0] + 16) / 116;
  TTriple xyz = {y + lab[1] / 500, y, y - lab[2] / 200};
  for (size_t i = 0; i < 3; i++) {
    // Below 6/29 the cube root of Lab is replaced by a straight line, which is undone here in the
    // same way.
    xyz[i] = White[i] * (xyz[i] > 6.0 / 29 ? xyz[i] * xyz[i] * xyz[i] : (116 * xyz[i] - 16) * 27 / 24389);
  }
  TTriple rgb = Multiply(
      {{{3.1341359, -1.6173863, -0.4906619}, {-0.9787955, 1.9162544, 0.0334427}, {0.0719554, -0.2289768, 1.4053860}}},
      xyz);
  std::ranges::transform(rgb, rgb.begin(), Gamma);
  return rgb;
}

// Lightness, chroma and a hue in degrees become lightness and the two axes of colour.
TTriple FromPolar(const TTriple& lch) {
  const double angle = lch[2] * std::numbers::pi / 180;
  return {lch[0], lch[1] * std::cos(angle), lch[1] * std::sin(angle)};
}

// Whole: what 100 % of each part is.
constexpr struct TNotation {
  // What stands before the numbers. For "color(" this includes the colour space, as only a blank
  // parts it from them.
  std::string_view Name;
  TTriple Whole;
  TTriple (*ToRgb)(const TTriple&);
} Notations[] = {
    {"rgb",
     {255, 255, 255},
     [](const TTriple& rgb) {
       return TTriple{rgb[0] / 255, rgb[1] / 255, rgb[2] / 255};
     }},
    {"color(srgb", {1, 1, 1}, [](const TTriple& rgb) { return rgb; }},
    {"hsl", {360, 1, 1}, FromHsl},
    {"oklab", {1, 0.4, 0.4}, FromOklab},
    {"oklch", {1, 0.4, 360}, [](const TTriple& lch) { return FromOklab(FromPolar(lch)); }},
    {"lab", {100, 125, 125}, FromLab},
    {"lch", {100, 150, 360}, [](const TTriple& lch) { return FromLab(FromPolar(lch)); }},
};

// Nothing for one that can't be seen.
std::optional<TDocColor> Mixed(const TTriple& rgb, double opacity, bool opaque) {
  // This comes before the test of opaque, so a colour that is wholly transparent stays nothing
  // even where transparency is to be ignored.
  if (opacity <= 0) return std::nullopt;
  if (opaque) opacity = 1;
  TDocColor color = 0;
  for (size_t i = 0; i < 3; i++) {
    // Mixes with white: "rgb(255 0 0 / 50%)" keeps red at 1 and lifts green and blue to 0.5, which
    // is 128 of 255. Red goes into the lowest byte, so the result is 0x8080FF.
    const double light = 1 - std::min(1.0, opacity) * (1 - std::clamp(rgb[i], 0.0, 1.0));
    color |= static_cast<TDocColor>(std::lround(light * 255)) << 8 * i;
  }
  return color;
}

std::optional<TDocColor> ParseHexColor(std::string_view digits, bool opaque) {
  // The digits for each part, or 0 for a length that no colour has.
  const size_t each = digits.size() == 3 || digits.size() == 4 ? 1 : digits.size() == 6 || digits.size() == 8 ? 2 : 0;
  std::array<double, 4> parts = {0, 0, 0, 1};
  for (size_t i = 0; each && i < digits.size() / each; i++) {
    const char* end = digits.data() + (i + 1) * each;
    int part = 0;
    if (std::from_chars(end - each, end, part, 16).ptr != end) return std::nullopt;
    // A single digit stands for itself doubled: "f" is 15 / 15, just as "ff" is 255 / 255. A
    // fourth part is the opacity.
    parts[i] = part / (each == 1 ? 15.0 : 255.0);
  }
  return each ? Mixed({parts[0], parts[1], parts[2]}, parts[3], opaque) : std::nullopt;
}

}  // namespace

std::optional<TDocColor> ParseCssColor(std::string_view value, bool opaque) {
  if (value.starts_with('#')) return ParseHexColor(value.substr(1), opaque);
  const size_t open = value.find(value.starts_with("color(") ? ' ' : '(');
  if (open == value.npos || !value.ends_with(')')) return ColorNamed(value);
  std::string_view name = value.substr(0, open);
  // The old names with an "a" take the same parts as those without, since a fourth part is allowed
  // for every notation.
  if (name == "rgba" || name == "hsla") name.remove_suffix(1);
  const auto notation = std::ranges::find(Notations, name, &TNotation::Name);
  if (notation == std::end(Notations)) return std::nullopt;

  // Commas and the slash become blanks, so "255, 0, 0, 0.5" and "255 0 0 / 50%" both split into
  // four parts. The parts point into this copy, which has to live as long as they do.
  std::string list(value.substr(open + 1, value.size() - open - 2));
  std::ranges::replace_if(
      list, [](char c) { return c == ',' || c == '/'; }, ' ');
  const std::vector<std::string_view> parts = SplitCssValue(list);
  if (parts.size() != 3 && parts.size() != 4) return std::nullopt;
  std::array<double, 4> numbers = {0, 0, 0, 1};
  for (size_t i = 0; i < parts.size(); i++) {
    const TCssLength part = ParseCssLength(parts[i] == "none" ? "0" : parts[i], 0, 0);
    if (!part.Valid) return std::nullopt;
    // A percentage is taken of the notation's whole, or of 1 for the opacity: the "50%" in
    // "rgb(50% 0 0)" becomes 127.5. Otherwise the bare number counts, so "120deg" is 120.
    numbers[i] = part.Unit == "%" ? part.Number / 100 * (i < 3 ? notation->Whole[i] : 1) : part.Number;
  }
  return Mixed(notation->ToRgb({numbers[0], numbers[1], numbers[2]}), numbers[3], opaque);
}

}  // namespace html
