// Pictures of dates and times offered for each kind of language. French times use the 24-hour clock.
#include "foundation/text/Tables.h"

namespace {

// Dates come first, 18 of them, then the times. DateFormats gives that 18 along with the array, so
// a date added or taken out here changes the number there too.
constexpr const char16_t* OtherFormats[] = {
    u"ddddd",
    u"dddddd",
    u"dd MMMM yyyy",
    u"dd/MM/yy",
    u"yyyy-MM-dd",
    u"dd-MMM-yy",
    u"dd.MM.yyyy",
    u"dd MMM. yy",
    u"MMMM yy",
    u"MMM-yy",
    u"dd/MM/yyyy HH:mm",
    u"dd/MM/yyyy HH:mm:ss",
    u"dd/MM/yyyy HH:mm tt",
    u"dd/MM/yyyy HH:mm:ss tt",
    u"dddd, dd MMMM yyyy, HH:mm",
    u"dddd, dd MMMM yyyy, hh:mm tt",
    u"dddd, dd MMMM yyyy, HH:mm:ss",
    u"dddd, dd MMMM yyyy, hh:mm:ss tt",
    // times
    u"HH:mm",
    u"HH:mm:ss",
    u"h:mm tt",
    u"h:mm:ss tt",
};

// Split like OtherFormats, after 18 dates, but with the month before the day in most pictures.
constexpr const char16_t* AmericanFormats[] = {
    u"ddddd",
    u"dddddd",
    u"MMMM dd, yyyy",
    u"dd MMMM yyyy",
    u"M/dd/yy",
    u"yyyy-MM-dd",
    u"dd-MMM-yy",
    u"M.dd.yyyy",
    u"MMM. dd, yy",
    u"MMMM yy",
    u"M/dd/yyyy HH:mm",
    u"M/dd/yyyy HH:mm:ss",
    u"M/dd/yyyy HH:mm tt",
    u"M/dd/yyyy HH:mm:ss tt",
    u"dddd, MMMM dd, yyyy, HH:mm",
    u"dddd, MMMM dd, yyyy, hh:mm tt",
    u"dddd, MMMM dd, yyyy, HH:mm:ss",
    u"dddd, MMMM dd, yyyy, hh:mm:ss tt",
    // times
    u"HH:mm",
    u"HH:mm:ss",
    u"h:mm tt",
    u"h:mm:ss tt",
};

// The times start at index 28. Words in apostrophes are literal text; without them the h of 'h'
// would be read as an hour.
constexpr const char16_t* FrenchFormats[] = {
    u"ddddd",
    u"dddddd",
    u"dd/MM/yy",
    u"'le' dd/MM/yy",
    u"dd/MM/yyyy",
    u"'le' dd/MM/yyyy",
    u"dd.MM.yyyy",
    u"dd.MM.yy",
    u"yy-MM-dd",
    u"dddd d MMMM yyyy",
    u"'le' d MMMM yyyy",
    u"dddd, 'le' d MMMM yyyy",
    u"'le' dddd d MMMM yyyy",
    u"d MMMM yyyy",
    u"dd-MMM-yyyy",
    u"dd-MMM-yy",
    u"MMMM yyyy",
    u"dd/MM/yyyy HH:mm:ss",
    u"dddd, d MMMM yyyy HH:mm:ss",
    u"dddd, d MMMM yyyy HH:mm",
    u"dddd, HH:mm",
    u"d MMMM yyyy, HH:mm",
    u"dd-MMM-yy, HH:mm",
    u"dddd, dd-MMM-yy HH:mm",
    u"dd-MMM-yy, HH:mm",
    u"dd-MMM-yy, HH:mm:ss",
    u"dddd d MMMM yyyy, HH:mm",
    u"dddd d MMMM yyyy, HH:mm:ss",
    // times
    u"HH:mm",
    u"HH:mm:ss",
    u"HH 'h' mm",
};

}  // namespace

// The low ten bits hold the language without its country: 0x0C0C & 0x3FF is 12, so Canadian French
// gives 2 as well. American English must match in full, so British English, 2057, gives 0.
int LangKind(int lang) { return (lang & 0x3FF) == 12 ? 2 : lang == 1033 ? 1 : 0; }

// Takes what LangKind returns, 0 to 2, without a check; the rows must stay in that order. The
// table is static, so the reference stays valid.
const TDateFormats& DateFormats(int langKind) {
  static constexpr TDateFormats formats[] = {{OtherFormats, 18}, {AmericanFormats, 18}, {FrenchFormats, 28}};
  return formats[langKind];
}
