// Locale data by number: names, separators, pictures of dates and times, and the texts they give.
#include <unicode/udat.h>
#include <unicode/uloc.h>
#include <unicode/ulocdata.h>
#include <unicode/unum.h>

#include <QLocale>
#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>

#include "platform/Nls.h"
#include "platform/nls/Locale.h"

namespace {

// "fr_FR" for the language, or for what a variable of its own may set apart: "LC_NUMERIC". Empty where the environment
// says "C", "POSIX" or nothing.
std::string ReadUserLocale(const char* category = nullptr) {
  // The first variable that is set and not empty decides. "C" ends the search instead of passing
  // it on, so LC_ALL=C hides whatever LANG says.
  for (const char* name : {"LC_ALL", category, "LANG"}) {
    const char* value = name ? std::getenv(name) : nullptr;
    if (value == nullptr || *value == 0) continue;
    std::string locale = value;
    // "fr_FR.UTF-8" and "fr_FR@euro" both become "fr_FR".
    locale = locale.substr(0, locale.find_first_of(".@"));
    if (locale == "C" || locale == "POSIX") break;
    return locale;
  }
  return {};
}

// Names the variable that may override the user's locale for one kind of data. Null means that the
// data follows the locale id alone, as the names of days and months do.
const char* CategoryOf(DWORD type) {
  switch (type) {
    case LOCALE_SLIST:
    case LOCALE_SDECIMAL:
    case LOCALE_STHOUSAND:
      return "LC_NUMERIC";
    case LOCALE_SCURRENCY:
      return "LC_MONETARY";
    case LOCALE_IMEASURE:
      return "LC_MEASUREMENT";
    case LOCALE_SDATE:
    case LOCALE_STIME:
    case LOCALE_SSHORTDATE:
    case LOCALE_SLONGDATE:
    case LOCALE_STIMEFORMAT:
      return "LC_TIME";
    default:
      return nullptr;
  }
}

// Everything that pictures need, in the words of one language.
struct TDateNames {
  std::u16string Days[7], ShortDays[7];                // Sunday first
  std::u16string Months[12], ShortMonths[12];          // after a day: "мая"
  std::u16string LoneMonths[12], LoneShortMonths[12];  // alone: "май"
  std::u16string AmPm[2], Era;
};

// A symbol longer than the buffer counts as a failure and gives an empty text.
std::u16string Symbol(const UDateFormat* format, UDateFormatSymbolType type, int index) {
  UErrorCode error = U_ZERO_ERROR;
  UChar buffer[128];
  const int32_t length = udat_getSymbols(format, type, index, buffer, 128, &error);
  return U_SUCCESS(error) ? std::u16string(buffer, static_cast<size_t>(length)) : std::u16string();
}

// Filled once for each id under the lock and not changed afterwards. Entries are never erased and
// a map does not move them, so the reference stays good after the lock is released.
const TDateNames& GetDateNames(LCID locale) {
  static std::mutex mutex;
  static std::map<LCID, TDateNames> all;
  const std::lock_guard lock(mutex);
  // The entry exists before ICU is asked. If opening the format fails, its empty names are kept,
  // and later calls return them without another try.
  const auto [place, added] = all.try_emplace(locale);
  TDateNames& names = place->second;
  if (!added) return names;
  UErrorCode error = U_ZERO_ERROR;
  UDateFormat* format = udat_open(UDAT_SHORT, UDAT_SHORT, IcuLocale(locale).c_str(), nullptr, 0, nullptr, 0, &error);
  if (U_FAILURE(error)) return names;
  for (int i = 0; i < 7; ++i) {
    // ICU counts weekdays from 1 for Sunday, while the arrays here start at 0.
    names.Days[i] = Symbol(format, UDAT_WEEKDAYS, i + 1);
    names.ShortDays[i] = Symbol(format, UDAT_SHORT_WEEKDAYS, i + 1);
  }
  for (int i = 0; i < 12; ++i) {
    names.Months[i] = Symbol(format, UDAT_MONTHS, i);
    names.ShortMonths[i] = Symbol(format, UDAT_SHORT_MONTHS, i);
    names.LoneMonths[i] = Symbol(format, UDAT_STANDALONE_MONTHS, i);
    names.LoneShortMonths[i] = Symbol(format, UDAT_STANDALONE_SHORT_MONTHS, i);
  }
  for (int i = 0; i < 2; ++i) names.AmPm[i] = Symbol(format, UDAT_AM_PMS, i);
  // In the Gregorian calendar era 0 is the one before Christ and 1 the present one.
  names.Era = Symbol(format, UDAT_ERAS, 1);
  udat_close(format);
  return names;
}

// ICU's picture of a date or a time, in the letters of ours.
std::u16string GetPicture(const std::string& locale, UDateFormatStyle time, UDateFormatStyle date) {
  UErrorCode error = U_ZERO_ERROR;
  UDateFormat* format = udat_open(time, date, locale.c_str(), nullptr, 0, nullptr, 0, &error);
  if (U_FAILURE(error)) return {};
  UChar buffer[256];
  const int32_t length = udat_toPattern(format, false, buffer, 256, &error);
  udat_close(format);
  if (U_FAILURE(error)) return {};
  const std::u16string_view pattern(buffer, static_cast<size_t>(length));
  std::u16string picture;
  bool quoted = false;
  for (size_t i = 0; i < pattern.size();) {
    const char16_t c = pattern[i];
    size_t run = 1;
    while (i + run < pattern.size() && pattern[i + run] == c) ++run;
    i += run;
    const bool letter = (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
    // An odd run of apostrophes opens or closes a quotation; a doubled one is a literal apostrophe
    // and leaves the state alone. The apostrophes are copied too, so that Expand can tell quoted
    // words from fields.
    if (c == '\'' && run % 2 != 0) quoted = !quoted;
    if (!letter || quoted) {
      picture.append(run, c == 0x202F ? u' ' : c);  // not every font has the narrow blank
    } else if (c == 'y' || c == 'u') {
      // ICU's single "y" means the whole year, but here it would show only the last two digits, so
      // all runs except "yy" become "yyyy".
      picture.append(run == 2 ? 2 : 4, 'y');
    } else if (c == 'E' || c == 'c') {
      // "d" serves for both the day's number and its name here. At least three are written, so
      // that a weekday is not read as a number.
      picture.append(run == 4 ? 4 : 3, 'd');
    } else if (c == 'L') {
      picture.append(run, 'M');
    } else if (c == 'a' || c == 'b' || c == 'B') {
      picture += u"tt";
    } else if (c == 'G') {
      picture += u"gg";
    } else {
      // The letters for days, months, hours, minutes and seconds mean the same in both notations.
      picture.append(run, c);
    }
  }
  return picture;
}

// Takes a single unit, the first that is not an ASCII letter: "dd/MM/yyyy" gives "/", and "d. M.
// yyyy" gives "." without the blank.
std::u16string FirstSeparator(std::u16string_view picture) {
  for (const char16_t c : picture) {
    if (!((c | 0x20) >= 'a' && (c | 0x20) <= 'z')) return std::u16string(1, c);
  }
  return {};
}

// Every start asks for separators. Qt has them at hand; ICU would have to prepare all that belongs to numbers. Numbers
// are written in European digits; separators that go with others have no place among them.
std::u16string Separator(const std::string& locale, QString (QLocale::*symbol)() const, const char16_t* european) {
  const QLocale data(locale.c_str());
  if (data.zeroDigit() != u"0") return european;
  const QString text = (data.*symbol)();
  return text == u'\x202F' ? u"\xA0" : text.toStdU16String();  // not every font has the narrow blank
}
std::u16string DecimalSign(const std::string& locale) { return Separator(locale, &QLocale::decimalPoint, u"."); }

std::u16string CurrencySymbol(const std::string& locale) {
  UErrorCode error = U_ZERO_ERROR;
  UNumberFormat* format = unum_open(UNUM_DECIMAL, nullptr, 0, locale.c_str(), nullptr, &error);
  if (U_FAILURE(error)) return {};
  UChar buffer[32];
  const int32_t length = unum_getSymbol(format, UNUM_CURRENCY_SYMBOL, buffer, 32, &error);
  unum_close(format);
  return U_SUCCESS(error) ? std::u16string(buffer, static_cast<size_t>(length)) : std::u16string();
}

std::u16string LanguageName(const std::string& locale, const char* inLocale) {
  UErrorCode error = U_ZERO_ERROR;
  UChar buffer[256];
  const int32_t length = uloc_getDisplayName(locale.c_str(), inLocale, buffer, 256, &error);
  if (U_FAILURE(error) || length == 0) return {};
  std::u16string name(buffer, static_cast<size_t>(length));
  // Many languages write their own names small; "français (France)" becomes "Français (France)".
  // Reading name[0] relies on the check for an empty name above.
  name[0] = LCMapCharW(LOCALE_USER_DEFAULT, LCMAP_UPPERCASE, name[0]);
  return name;
}

// The codes have a blank on either side, at both ends of the list too. The search includes those
// blanks, so that "rs" is not found inside "prs".
struct TLanguagePage {
  const char* Languages;
  UINT Ansi, Oem;
};
// Languages that are not written in Western European letters.
constexpr TLanguagePage LanguagePages[] = {{" cs hu pl ro sk sl sq hr bs tk ", 1250, 852},
                                           {" be bg mk ru uk kk ky mn tg tt sah ba ", 1251, 866},
                                           {" el ", 1253, 737},
                                           {" tr az uz ", 1254, 857},
                                           {" he yi ", 1255, 862},
                                           {" ar fa ur ps ug sd prs ", 1256, 720},
                                           {" et lt lv ", 1257, 775},
                                           {" vi ", 1258, 1258},
                                           {" th ", 874, 874},
                                           {" ja ", 932, 932},
                                           {" ko ", 949, 949}};

// The order matters: Chinese goes by region and Serbian by script before the table is asked, which
// knows only languages. Whatever is left counts as Western European.
UINT DefaultPage(LCID locale, bool oem) {
  const std::string name = IcuLocale(locale);
  const std::string language = name.substr(0, name.find('_'));
  // Adding 1 to npos wraps to 0, so each term is true only if its region was found. Taiwan, Hong
  // Kong and Macau get the page for traditional characters.
  if (language == "zh") return name.find("TW") + 1 || name.find("HK") + 1 || name.find("MO") + 1 ? 950 : 936;
  // The script outranks the language: "uz_Cyrl_UZ" gets 1251 here, where the table would give it
  // 1254. Serbian without a script counts as Cyrillic.
  if (name.find("Cyrl") != std::string::npos || name == "sr_RS" || name == "sr_BA") return oem ? 855 : 1251;
  // Only Serbian in Latin letters gets this far.
  if (language == "sr") return oem ? 852 : 1250;
  for (const TLanguagePage& entry : LanguagePages) {
    if (std::string_view(entry.Languages).find(" " + language + " ") != std::string::npos) {
      return oem ? entry.Oem : entry.Ansi;
    }
  }
  return !oem ? 1252 : name == "en_US" ? 437 : 850;
}

std::u16string ToText(unsigned number) {
  const std::string digits = std::to_string(number);
  return {digits.begin(), digits.end()};
}

// Pads with zeros but never cuts: 7 in two digits gives "07", 2024 in two digits stays "2024".
void AppendNumber(std::u16string& text, unsigned value, size_t digits) {
  const std::u16string number = ToText(value);
  if (number.size() < digits) text.append(digits - number.size(), '0');
  text += number;
}

// Walks through a picture: quoted text and other characters are copied, each run of one letter of letters goes to
// field.
template <typename TField>
std::u16string Expand(std::u16string_view picture, std::u16string_view letters, TField field) {
  // Quotes are handled before letters, so a letter inside them never reaches field. A quotation
  // that is not closed runs to the end of the picture.
  std::u16string text;
  for (size_t i = 0; i < picture.size();) {
    const char16_t c = picture[i];
    if (c == '\'') {
      for (++i; i < picture.size(); ++i) {
        if (picture[i] == '\'') {
          if (i + 1 >= picture.size() || picture[i + 1] != '\'') break;
          ++i;  // two apostrophes inside quotes are one
        }
        text += picture[i];
      }
      ++i;
      continue;
    }
    size_t run = 1;
    while (i + run < picture.size() && picture[i + run] == c) ++run;
    i += run;
    if (letters.find(c) == std::u16string_view::npos) {
      // "d MMM. yyyy" with the month "janv." would otherwise show two points. One is dropped from
      // the run when the text already ends with one.
      const bool doubled = c == u'.' && text.ends_with(u'.');  // a shortened month may have its own
      text.append(run - doubled, c);
    } else {
      // Field appends to the text itself, and the run's length tells it which form to write.
      field(text, c, run);
    }
  }
  return text;
}

}  // namespace

std::string IcuLocale(LCID locale) {
  // Both 0 and the default id stand for the user's own locale, so callers need not resolve either
  // first.
  if (locale == LOCALE_USER_DEFAULT || locale == 0) locale = GetUserDefaultLCID();
  if (locale == 0x040C) return "fr_FR";
  UErrorCode error = U_ZERO_ERROR;
  char name[ULOC_FULLNAME_CAPACITY];
  const int32_t length = uloc_getLocaleForLCID(locale, name, sizeof name, &error);
  if (U_FAILURE(error) || length == 0) return {};
  return {name, static_cast<size_t>(length)};
}

// Read once and kept, so later changes to the environment have no effect. With nothing usable
// there, the answer is 0x040C, French of France.
LCID GetUserDefaultLCID() {
  // The initializer must not call IcuLocale, which can come back here for the default while this
  // value is still being made.
  static const LCID locale = [] {
    const std::string name = ReadUserLocale();
    // The mask keeps the language id and drops the sort order above it. An id without a
    // sublanguage, such as 0x0007, then becomes 0x0407.
    const LCID id = name.empty() ? 0 : uloc_getLCID(name.c_str()) & 0xFFFF;
    // A country without a number, such as Tunisia, goes with the first one of its language.
    return id == 0 ? 0x040C : SUBLANGID(id) == 0 ? MAKELANGID(PRIMARYLANGID(id), 1) : id;
  }();
  return locale;
}

// The page follows the user's locale as first read and stays the same for the whole run.
UINT GetACP() {
  static const UINT page = DefaultPage(GetUserDefaultLCID(), false);
  return page;
}

UINT GetOEMCP() {
  static const UINT page = DefaultPage(GetUserDefaultLCID(), true);
  return page;
}

// Gives an empty text for an unknown id or type. The id picks the names of days and months and the
// code page; the rest is looked up by ICU name, which a variable of the environment may replace.
std::u16string GetLocaleInfoW(LCID locale, DWORD type) {
  if (locale == LOCALE_USER_DEFAULT) locale = GetUserDefaultLCID();
  std::string name = IcuLocale(locale);
  // ICU answers a number that nobody has with its plain language.
  if (name.empty() || (SUBLANGID(locale) != 0 && (uloc_getLCID(name.c_str()) & 0xFFFF) != (locale & 0xFFFF))) return {};
  // Only the user's own locale is open to this. With LANG=en_US and LC_NUMERIC=de_DE the decimal
  // sign is a comma, while names stay English; asking for another id ignores the environment.
  if (const char* category = locale == GetUserDefaultLCID() ? CategoryOf(type) : nullptr) {
    if (const std::string own = ReadUserLocale(category); !own.empty()) name = own;
  }
  // Loaded only for types in this range, since building the names is costly. The branches below
  // use the pointer unchecked, so their types must lie inside it.
  const TDateNames* names = type >= LOCALE_SDAYNAME1 && type < 0x50 ? &GetDateNames(locale) : nullptr;
  // The types start with Monday and the array with Sunday: offset 0 gives index 1, and offset 6
  // wraps to 0.
  if (type >= LOCALE_SDAYNAME1 && type < LOCALE_SDAYNAME1 + 7) return names->Days[(type - LOCALE_SDAYNAME1 + 1) % 7];
  if (type >= LOCALE_SABBREVDAYNAME1 && type < LOCALE_SABBREVDAYNAME1 + 7) {
    return names->ShortDays[(type - LOCALE_SABBREVDAYNAME1 + 1) % 7];
  }
  // A month asked for by itself takes the form that stands alone.
  if (type >= LOCALE_SMONTHNAME1 && type < LOCALE_SMONTHNAME1 + 12) return names->LoneMonths[type - LOCALE_SMONTHNAME1];
  if (type >= LOCALE_SABBREVMONTHNAME1 && type < LOCALE_SABBREVMONTHNAME1 + 12) {
    return names->LoneShortMonths[type - LOCALE_SABBREVMONTHNAME1];
  }
  switch (type) {
    case LOCALE_SLANGUAGE:
      return LanguageName(name, "fr");
    case LOCALE_SNATIVELANGNAME:
      return LanguageName(name, name.c_str());
    case LOCALE_SLIST:
      // The list separator must differ from the decimal sign, or "1,5,2" could not be told apart;
      // with a decimal comma it is a semicolon.
      return DecimalSign(name) == u"," ? u";" : u",";
    case LOCALE_SDECIMAL:
      return DecimalSign(name);
    case LOCALE_STHOUSAND:
      return Separator(name, &QLocale::groupSeparator, u",");
    case LOCALE_SCURRENCY:
      return CurrencySymbol(name);
    case LOCALE_SDATE:
      // Taken from the short date's picture, so it agrees with what LOCALE_SSHORTDATE gives.
      return FirstSeparator(GetPicture(name, UDAT_NONE, UDAT_SHORT));
    case LOCALE_STIME:
      return FirstSeparator(GetPicture(name, UDAT_SHORT, UDAT_NONE));
    case LOCALE_SSHORTDATE:
      return GetPicture(name, UDAT_NONE, UDAT_SHORT);
    case LOCALE_SLONGDATE:
      return GetPicture(name, UDAT_NONE, UDAT_FULL);
    case LOCALE_STIMEFORMAT:
      return GetPicture(name, UDAT_MEDIUM, UDAT_NONE);
    case LOCALE_IDEFAULTANSICODEPAGE:
      return ToText(DefaultPage(locale, false));
    case LOCALE_IMEASURE: {
      UErrorCode error = U_ZERO_ERROR;
      // Only the American system gives "1". The British mixture counts as metric, and so does a
      // failed query.
      return ulocdata_getMeasurementSystem(name.c_str(), &error) == UMS_US ? u"1" : u"0";
    }
    default:
      return {};
  }
}

// The month and the weekday are checked because they index the arrays of names; a value out of
// range gives an empty text. The weekday is taken from the caller and not worked out from the
// date.
std::u16string GetDateTimeFormatW(LCID locale, const SYSTEMTIME& time, std::u16string_view picture) {
  if (time.wMonth < 1 || time.wMonth > 12 || time.wDayOfWeek > 6) return {};
  const TDateNames& names = GetDateNames(locale);
  // A month takes the form that goes with a day when the picture shows the day's number.
  bool hasDay = false;
  // This first pass only looks, and its text is thrown away. "d MMMM" gives "5 мая" but "MMMM
  // yyyy" gives "май 2024"; "dddd" is a name and does not count, nor does a quoted "d".
  Expand(picture, u"d", [&](std::u16string&, char16_t, size_t run) { hasDay = hasDay || run <= 2; });
  const size_t month = time.wMonth - 1u;
  // On the twelve-hour clock both 0 and 12 show as 12, and 13 shows as 1.
  const unsigned hour = time.wHour, half = hour % 12 == 0 ? 12 : hour % 12;
  return Expand(picture, u"dMyghHmst", [&](std::u16string& text, char16_t c, size_t run) {
    // Longer runs, such as "HHH", still pad to two digits only.
    const size_t digits = std::min<size_t>(run, 2);
    switch (c) {
      case 'g':
        text += names.Era;
        break;
      case 'y':
        // For 2007, "y" gives "7", "yy" gives "07", and any longer run gives "2007".
        AppendNumber(text, run <= 2 ? time.wYear % 100u : time.wYear, run <= 2 ? run : 4);
        break;
      case 'h':
        AppendNumber(text, half, digits);
        break;
      case 'H':
        AppendNumber(text, hour, digits);
        break;
      case 'm':
        AppendNumber(text, time.wMinute, digits);
        break;
      case 's':
        AppendNumber(text, time.wSecond, digits);
        break;
      case 't':
        // The comparison serves as the index, 0 before noon and 1 from noon on. A single "t" keeps
        // only the first unit.
        text += names.AmPm[hour >= 12].substr(0, run == 1 ? 1 : std::u16string::npos);
        break;
      case 'd':
        if (run <= 2) AppendNumber(text, time.wDay, run);
        if (run > 2) text += (run == 3 ? names.ShortDays : names.Days)[time.wDayOfWeek];
        break;
      case 'M':
        if (run <= 2) AppendNumber(text, time.wMonth, run);
        // Three letters give the short name and more give the full one, each in the form that the
        // first pass chose.
        if (run == 3) text += (hasDay ? names.ShortMonths : names.LoneShortMonths)[month];
        if (run > 3) text += (hasDay ? names.Months : names.LoneMonths)[month];
        break;
      default:
        break;
    }
  });
}
