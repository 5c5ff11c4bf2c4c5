// Lengths as the user sees them, in the unit that the options choose; paper sizes, basic colours, and descriptions of
// formats in French words. Lengths are stored in twips, 1440 to the inch.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/managers/FormatTables.h"

enum TMeasureUnit : uint8_t { muCentimetres, muInches, muPoints, muPicas, muMillimetres };
TMeasureUnit GetMeasureUnit();  // the user's choice in the general options

// These convert between twips and hundredths of a unit; halves are rounded away from zero.
int32_t TwipsToUnit(int32_t twips, TMeasureUnit unit);
int32_t UnitToTwips(int32_t hundredths, TMeasureUnit unit);
inline int32_t TwipsToMeasureUnits(int32_t twips) { return TwipsToUnit(twips, GetMeasureUnit()); }
inline int32_t MeasureUnitsToTwips(int32_t hundredths) { return UnitToTwips(hundredths, GetMeasureUnit()); }
std::string_view GetUnitSuffix();              // " cm"
std::string FormatMeasurement(int32_t twips);  // "2,54 cm"
std::string DecimalText(double value);         // the shortest form, with the user's decimal separator

struct TPaperSize {
  int32_t Width, Height;  // twips
  int32_t Code;           // the printer's number of the size, 0 for none
  const char* Name;       // French; measures stand between "^"
};
constexpr int EnvelopesStart = 13, CustomPaper = 35;
extern const std::array<TPaperSize, 36> PaperSizes;       // sheets, envelopes, and the custom size
std::string GetPaperSizeName(int index, bool landscape);  // "A4 (210 x 297 mm)"; landscape the other way round
int FindPaperSize(int32_t width, int32_t height);         // in either orientation; CustomPaper when none
int FindPaperSizeFrom13(int32_t width, int32_t height);   // envelopes only, -1 when none
int GetPaperSizeCode(int32_t width, int32_t height);

extern const std::array<TDocColor, 17> BasicColors;  // automatic, then the 16 that interchange formats number
int NearestBasicColor(TDocColor color, TDocColor exclude = Unset);
bool IsNotBasicColor(TDocColor color);

extern const std::array<int32_t, 18> UnderlineCodes;  // TUnderline, in the order in which they are offered
int IndexOfUnderline(int32_t code);                   // -1 when unknown
std::string_view UnderlineName(int32_t code);

std::string DescribeBorder(const TBorderLook& border);

enum TDescribe : uint8_t {
  DescribeDefaults = 1,    // an unset font or size is given with its default value
  DescribeAbsences = 2,    // "non barré", "pas de taquets de tabulation"
  DescribeColorMarks = 4,  // colours carry their number between characters 19
  DescribeFrench = 8       // no-break spaces as French typography has them
};
// Either format may be null.
std::string DescribeFormat(const TCharFormat* charFormat, const TParFormat* parFormat, std::string_view separator,
                           int flags = 0);
