// What the machine knows about languages: locale data, comparison, case, code pages, dates.
// A locale id holds the primary language (bits 0-9) and the sublanguage (bits 10-15). Ids that nothing is known about
// give empty texts.
#pragma once

#include <string>
#include <string_view>

#include "platform/Types.h"

inline constexpr LCID LOCALE_USER_DEFAULT = 0x0400;
constexpr LANGID PRIMARYLANGID(LCID locale) { return locale & 0x3FF; }
constexpr LANGID SUBLANGID(LCID locale) { return (locale & 0xFFFF) >> 10; }
constexpr LCID MAKELANGID(int primary, int sub) { return static_cast<LCID>(sub << 10 | primary); }

// The user's locale, from the environment; French where that says nothing.
LCID GetUserDefaultLCID();

enum LCTYPE : DWORD {
  LOCALE_SLANGUAGE = 0x02,  // name of the language in the user's language: "français (France)"
  LOCALE_SNATIVELANGNAME = 0x04,
  LOCALE_SLIST = 0x0C,
  LOCALE_SDECIMAL = 0x0E,
  LOCALE_STHOUSAND = 0x0F,
  LOCALE_SCURRENCY = 0x14,
  LOCALE_SDATE = 0x1D,
  LOCALE_STIME = 0x1E,
  LOCALE_SSHORTDATE = 0x1F,
  LOCALE_SLONGDATE = 0x20,
  LOCALE_STIMEFORMAT = 0x1003,
  LOCALE_IMEASURE = 0x0D,  // "0" metric, "1" inches
  LOCALE_IDEFAULTANSICODEPAGE = 0x1004,
  LOCALE_SDAYNAME1 = 0x2A,  // Monday; the others follow
  LOCALE_SABBREVDAYNAME1 = 0x31,
  LOCALE_SMONTHNAME1 = 0x38,  // January; the others follow
  LOCALE_SABBREVMONTHNAME1 = 0x44,
};
std::u16string GetLocaleInfoW(LCID locale, DWORD type);

// Comparison by the rules of a language. LOCALE_USER_DEFAULT is for names and words of the program too: "I" and "i" are
// always a pair in it, here and below. Words stand where their letters do, "arc-en-ciel" behind "arceau"; by
// SORT_STRINGSORT, hyphens and apostrophes count like any other character.
enum : DWORD { NORM_IGNORECASE = 1, NORM_IGNORENONSPACE = 2, SORT_STRINGSORT = 0x1000 };
enum : int { CSTR_LESS_THAN = 1, CSTR_EQUAL = 2, CSTR_GREATER_THAN = 3 };
int CompareStringW(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b);

// Case by the rules of a language (Turkish i). The length never changes: the capital of ß is ẞ.
enum : DWORD { LCMAP_LOWERCASE = 0x100, LCMAP_UPPERCASE = 0x200 };
std::u16string LCMapStringW(LCID locale, DWORD flags, std::u16string_view text);
char16_t LCMapCharW(LCID locale, DWORD flags, char16_t c);

bool IsCharAlphaW(char16_t c);
bool IsCharAlphaNumericW(char16_t c);
char16_t FoldToBaseLetter(char16_t c);  // é gives e; c itself when it has no simpler form

// Code pages: 874, 932, 936, 949, 950, 1250 to 1258, 10000 (Macintosh), 437, 850 and their like, 28591 to 28605, 65001.
// Bytes without a meaning become the character of the same number, mostly a C1 control, and back. What a code page
// lacks becomes its nearest look-alike, or '?'.
enum : UINT { CP_ACP = 0, CP_OEMCP = 1, CP_MACCP = 2, CP_UTF8 = 65001 };
UINT GetACP();    // of the user's locale: 1252 for French
UINT GetOEMCP();  // 850 for French
std::u16string MultiByteToWideChar(UINT codePage, std::string_view text);
std::string WideCharToMultiByte(UINT codePage, std::u16string_view text);
bool IsDBCSLeadByteEx(UINT codePage, BYTE byte);  // the first of two bytes that make one character
bool IsValidCodePage(UINT codePage);

// A font's character set and the code page it stands for; 0 when there is none.
UINT CodePageFromCharset(int charset);
int CharsetFromCodePage(UINT codePage);

struct SYSTEMTIME {
  WORD wYear = 0, wMonth = 0, wDayOfWeek = 0, wDay = 0, wHour = 0, wMinute = 0, wSecond = 0, wMilliseconds = 0;
  bool operator==(const SYSTEMTIME&) const = default;  // wDayOfWeek: 0 is Sunday
};
// A picture consists of d, M, y, g and h, H, m, s, t; text in apostrophes stays as it is. Empty for what is no date.
std::u16string GetDateTimeFormatW(LCID locale, const SYSTEMTIME& time, std::u16string_view picture);
