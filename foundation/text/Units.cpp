/*
 * Converts lengths from twips to the unit the options choose and back, and looks up paper sizes,
 * basic colours and underlines in fixed tables. Lengths go through integer hundredths of a unit,
 * scaled by the fraction that the unit's row of a table gives; text is made only at the end.
 * Paper, colour and underline lookups scan their tables from the front and answer with an index,
 * so the order of the rows matters to callers and to parallel tables. The chosen unit is read from
 * the general options at each call, so a change there shows at once.
 */
#include "foundation/text/Units.h"

#include <cstdio>
#include <cstdlib>

#include "foundation/core/System.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"

const TFormatTables* FormatTables;

// --- Lengths

namespace {

// Hundredths of a unit = twips * Numerator / Denominator.
struct TUnit {
  // Both fit in whole numbers because an inch is 1440 twips and 2.54 cm: 1440 * 127 / 720 = 254
  // hundredths of a centimetre.
  int Numerator, Denominator;
  const char* Suffix;
  bool Whole;  // shown without decimals
};
// Indexed by TMeasureUnit, so the rows must keep the order of that enumeration.
constexpr TUnit Units[] = {
    {127, 720, " cm", false}, {5, 72, "\"", false}, {5, 1, " pt", true}, {5, 12, " pi", false}, {127, 72, " mm", true}};

}  // namespace

// Fifteen significant digits hide the binary error of a fraction such as 2.54, and %g drops
// trailing zeros, so 2.50 gives "2.5" before the separator is exchanged.
std::string DecimalText(double value) {
  char text[40];
  std::snprintf(text, sizeof text, "%.15g", value);
  std::string result = text;
  if (const size_t point = result.find('.'); point != std::string::npos) {
    // The separator is a UTF-16 character and may take several bytes in UTF-8, hence a replacement
    // of text and not of one char.
    result.replace(point, 1, WideToUtf8({&DecimalSeparator, 1}));
  }
  return result;
}

// A stored number outside the enumeration is clamped to its nearest end, which keeps every index
// into Units within the table.
TMeasureUnit GetMeasureUnit() {
  const int unit = GeneralOptions.Measurements;
  return unit < muCentimetres ? muCentimetres : unit > muMillimetres ? muMillimetres : static_cast<TMeasureUnit>(unit);
}

int32_t TwipsToUnit(int32_t twips, TMeasureUnit unit) {
  // A hundredth of a millimetre is finer than a twip: the width of A4 would be 209.99.
  if (unit == muMillimetres) return TwipsToUnit(twips, muCentimetres) * 10;
  // For 11905 twips, the width of A4, centimetres give 2099.9, rounded to 2100; times 10 that is
  // 21000, or 210.00 mm.
  return MulDiv(twips, Units[unit].Numerator, Units[unit].Denominator);
}
// The same fraction upside down. A round trip need not return the same number: 11905 twips become
// 2100 hundredths of a centimetre, and these become 11906 twips.
int32_t UnitToTwips(int32_t hundredths, TMeasureUnit unit) {
  return MulDiv(hundredths, Units[unit].Denominator, Units[unit].Numerator);
}

std::string_view GetUnitSuffix() { return Units[GetMeasureUnit()].Suffix; }

std::string FormatMeasurement(int32_t twips) {
  const int32_t hundredths = TwipsToMeasureUnits(twips);
  const bool whole = Units[GetMeasureUnit()].Whole;
  // Whole units are rounded, not cut: 30 twips are 150 hundredths of a point and show as "2 pt".
  // With decimals, 1440 twips give 254 and then 2.54 cm.
  return (whole ? std::to_string(MulDiv(hundredths, 1, 100)) : DecimalText(hundredths / 100.0)) +
         std::string(GetUnitSuffix());
}

// --- Paper

const std::array<TPaperSize, 36> PaperSizes{{
    {16838, 23811, 8, "A3 (^297^ x ^420^ mm)"},
    {11905, 16838, 9, "A4 (^210^ x ^297^ mm)"},
    {8391, 11905, 11, "A5 (^148^ x ^210^ mm)"},
    {14173, 20069, 12, "B4 (^250^ x ^353^ mm)"},
    {10318, 14570, 13, "B5 (^182^ x ^257^ mm)"},
    {12240, 15840, 1, "US Letter (^8 1/2^ x ^11^ in.)"},
    {12240, 20160, 5, "US Legal (^8 1/2^ x ^14^ in.)"},
    {24480, 31680, 0, "US C Sheet (^17^ x ^22^ in.)"},
    {15840, 24480, 3, "US Tabloid (^11^ x ^17^ in.)"},
    {17280, 25920, 6, "US Ledger Extra (^12^ x ^18^ in.)"},
    {10440, 15120, 7, "US Executive (^7 1/4^ x ^10 1/2^ in.)"},
    {12240, 18720, 14, "US Folio (^8 1/4^ x ^13^ in.)"},
    {12189, 15591, 15, "US Quarto (^8 1/2^ x ^10 13/16^ in.)"},
    {18369, 25965, 29, "Env. C3 (^324^ x ^458^ mm)"},
    {12983, 18369, 30, "Env. C4 (^229^ x ^324^ mm)"},
    {9184, 12983, 28, "Env. C5 (^162^ x ^229^ mm)"},
    {6463, 9184, 31, "Env. C6 (^114^ x ^162^ mm)"},
    {6463, 12983, 32, "Env. C65 (^114^ x ^229^ mm)"},
    {14173, 20013, 33, "Env. B4 (^250^ x ^353^ mm)"},
    {9978, 14173, 34, "Env. B5 (^176^ x ^250^ mm)"},
    {7087, 9978, 35, "Env. B6 (^125^ x ^176^ mm)"},
    {12472, 17575, 0, "Env. A4 (^220^ x ^312^ mm)"},
    {8787, 12472, 0, "Env. A5 (^156^ x ^220^ mm)"},
    {6236, 8787, 0, "Env. A6 (^110^ x ^156^ mm)"},
    {6236, 12472, 27, "Env. E65 ou DL (^110^ x ^220^ mm)"},
    {8787, 12643, 0, "Env. M5 (^155^ x ^223^ mm)"},
    {6350, 12643, 0, "Env. M65 (^112^ x ^223^ mm)"},
    {6236, 13039, 36, "Env. Italie (^110^ x ^230^ mm)"},
    {5580, 12780, 19, "US Env. 9 (^3 7/8^ x ^8 7/8^ in.)"},
    {5940, 13680, 20, "US Env. 10 (^4 1/8^ x ^9 1/2^ in.)"},
    {6480, 14940, 21, "US Env. 11 (^4 1/2^ x ^10 3/8^ in.)"},
    {6840, 15840, 22, "US Env. 12 (^4 3/4^ x ^11^ in.)"},
    {7200, 16560, 23, "US Env. 14 (^5^ x ^11 1/2^ in.)"},
    {5580, 10800, 37, "US Env. 7 3/4 (^3 7/8^ x ^7 1/2^ in.)"},
    {5220, 9360, 38, "US Env 6 3/4 (^3 5/8^ x ^6 1/2^ in.)"},
    {-1, -1, 0, "Taille personnalisée"},
}};

namespace {

// Answers the first row from the given one on that fits in either orientation, or -1.
int FindPaperSizeBetween(int first, int32_t width, int32_t height) {
  // Twenty twips of tolerance on each side absorb rounding, such as 11906 for the 11905 of A4. The
  // subtraction is done in 64 bits so that extreme values can't overflow.
  const auto near = [](int32_t a, int32_t b) { return std::abs(int64_t{a} - b) <= 20; };
  // Stops before the custom row, whose -1 by -1 would otherwise match a size near zero.
  for (int i = first; i < CustomPaper; i++) {
    const TPaperSize& size = PaperSizes[static_cast<size_t>(i)];
    if ((near(size.Width, width) && near(size.Height, height)) ||
        (near(size.Width, height) && near(size.Height, width)))
      return i;
  }
  return -1;
}

}  // namespace

// The index must lie within PaperSizes; it isn't checked.
std::string GetPaperSizeName(int index, bool landscape) {
  // The two measures stand between "^": "A4 (^210^ x ^297^ mm)".
  std::vector<std::string> parts{""};
  for (const char* c = PaperSizes[static_cast<size_t>(index)].Name; *c; ++c) {
    if (*c == '^') {
      parts.emplace_back();
    } else {
      parts.back() += *c;
    }
  }
  // Four marks make five parts, with the measures at 1 and 3, so A4 becomes "A4 (297 x 210 mm)".
  // The custom size has no marks, stays in one part and is left as it is.
  if (landscape && parts.size() == 5) std::swap(parts[1], parts[3]);
  std::string name;
  for (const std::string& part : parts) name += part;
  return name;
}

int FindPaperSize(int32_t width, int32_t height) {
  const int index = FindPaperSizeBetween(0, width, height);
  return index < 0 ? CustomPaper : index;
}
int FindPaperSizeFrom13(int32_t width, int32_t height) { return FindPaperSizeBetween(EnvelopesStart, width, height); }
// An unknown size lands on the custom row and so gives 0, as do the known sizes that have no
// number.
int GetPaperSizeCode(int32_t width, int32_t height) {
  return PaperSizes[static_cast<size_t>(FindPaperSize(width, height))].Code;
}

// --- Colours and underlines

const std::array<TDocColor, 17> BasicColors{AutoColor, 0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF,
                                            0x0000FF,  0x00FFFF, 0xFFFFFF, 0x800000, 0x808000, 0x008000,
                                            0x800080,  0x000080, 0x008080, 0x808080, 0xC0C0C0};

// Nearest means the smallest sum of the differences in the three colour bytes: 0x7F7F7F is 3 away
// from 0x808080 and gives 15. The automatic colour has no such bytes to compare and keeps index 0.
int NearestBasicColor(TDocColor color, TDocColor exclude) {
  if (color == AutoColor) return 0;
  const auto difference = [color](TDocColor other, int shift) {
    return std::abs((color >> shift & 0xFF) - (other >> shift & 0xFF));
  };
  int nearest = 1, best = INT32_MAX;
  for (int i = 1; i <= 16; i++) {
    const TDocColor basic = BasicColors[static_cast<size_t>(i)];
    const int distance = difference(basic, 0) + difference(basic, 8) + difference(basic, 16);
    // On a tie the earlier colour stays. The excluded colour is passed over unless it was asked
    // for exactly: 0xF0F0F0 without white gives 16, the light grey, but white itself still gives
    // white.
    if (distance < best && (basic != exclude || color == exclude)) best = distance, nearest = i;
  }
  return nearest;
}

// The automatic colour counts as basic, since it finds itself at index 0.
bool IsNotBasicColor(TDocColor color) { return color != BasicColors[static_cast<size_t>(NearestBasicColor(color))]; }

const std::array<int32_t, 18> UnderlineCodes{
    ulNone,         ulSingle,          ulWords,      ulDouble,   ulDotted,      ulThick,
    ulDash,         ulDotDash,         ulDotDotDash, ulWave,     ulDottedHeavy, ulDashHeavy,
    ulDotDashHeavy, ulDotDotDashHeavy, ulWaveHeavy,  ulLongDash, ulDoubleWave,  ulLongDashHeavy};

int IndexOfUnderline(int32_t code) {
  for (size_t i = 0; i < UnderlineCodes.size(); i++) {
    if (UnderlineCodes[i] == code) return static_cast<int>(i);
  }
  return -1;
}

std::string_view UnderlineName(int32_t code) {
  // Parallel to UnderlineCodes: a code added or moved there needs its name at the same place here.
  static constexpr const char* names[] = {"pas de soulignage",
                                          "soulignage simple",
                                          "soulignage des mots",
                                          "soulignage double",
                                          "soulignage en pointillé",
                                          "soulignage épais",
                                          "tirets de soulignage",
                                          "soulignage trait-point",
                                          "soulignage trait-point-point",
                                          "soulignage onduleux",
                                          "soulignage en pointillé épais",
                                          "tirets de soulignage épais",
                                          "soulignage trait-point épais",
                                          "soulignage trait-point-point épais",
                                          "soulignage onduleux épais",
                                          "longs tirets de soulignage",
                                          "soulignage onduleux double",
                                          "longs tirets de soulignage épais"};
  const int index = IndexOfUnderline(code);
  // An unknown code gets the general word, which also keeps -1 from being used as an index.
  return index < 0 ? "soulignage" : names[index];
}
