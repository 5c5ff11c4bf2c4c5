#include "foundation/core/System.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/settings/SystemData.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Nls.h"
#include "platform/System.h"
#include "platform/User.h"

int UIScalePercent = 100;
char16_t ThousandSeparator = u'\xA0', DecimalSeparator = u',', ListSeparator = u';';

void StartWindowsUnit() {
  LoadSysData();
  UIScalePercent = SysData.GetInterfaceScale();
  const auto read = [](char16_t& separator, DWORD item) {
    if (const std::u16string text = GetLocaleInfoW(UserLocale, item); !text.empty()) separator = text[0];
  };
  read(ThousandSeparator, LOCALE_STHOUSAND);
  read(DecimalSeparator, LOCALE_SDECIMAL);
  read(ListSeparator, LOCALE_SLIST);
}

int ScaleByUIScale(int value, int maxPercent) {
  const int percent = maxPercent != 0 ? std::min(maxPercent, UIScalePercent) : UIScalePercent;
  return MulDiv(value, percent, 100);
}

// --- The command line

std::vector<std::u16string> CmdArgs = [] {
  std::vector<std::u16string> words = GetCommandLineWords();
  if (!words.empty()) words.erase(words.begin());
  std::erase(words, u"");
  return words;
}();

std::u16string GetCmdArg(int n) {
  if (n == 0) return GetModuleFileNameW();
  return n > 0 && n <= CmdArgCount() ? CmdArgs[static_cast<size_t>(n) - 1] : std::u16string();
}

// --- Dates

namespace {

constexpr std::chrono::sys_days FirstDay = std::chrono::year(1899) / 12 / 30;
constexpr int64_t DayLength = 24 * 60 * 60 * 1000;

constexpr std::u16string_view FirstOfMonth = u"\uE000";  // keeps its place; no text has it

bool IsLetter(char16_t c) { return (c | 0x20) >= 'a' && (c | 0x20) <= 'z'; }

// Hands the parts of a picture to change: runs of one letter, and every other character by itself. What stands in
// apostrophes stays.
template <typename T>
std::u16string ReplaceParts(std::u16string_view picture, T change) {
  std::u16string result;
  for (size_t i = 0; i < picture.size();) {
    size_t length = 1;
    if (picture[i] == '\'') {
      length = std::min(picture.find(u'\'', i + 1), picture.size() - 1) - i + 1;
      result += picture.substr(i, length);
    } else {
      while (IsLetter(picture[i]) && i + length < picture.size() && picture[i + length] == picture[i]) ++length;
      result += change(picture.substr(i, length), i);
    }
    i += length;
  }
  return result;
}

}  // namespace

TDateTime Now() { return SystemTimeToDateTime(GetLocalTime()); }

SYSTEMTIME DateTimeToSystemTime(TDateTime value) {
  // Beyond these years nothing can be shown; what is no number is no date.
  if (!(value > -600000 && value < 2900000)) return {};
  const auto time = static_cast<int64_t>(std::llround(value * DayLength));
  const int64_t days = time >= 0 ? time / DayLength : -((DayLength - 1 - time) / DayLength),
                rest = time - days * DayLength;
  const std::chrono::sys_days day = FirstDay + std::chrono::days(days);
  const std::chrono::year_month_day date = day;
  const auto word = [](int64_t number) { return static_cast<WORD>(number); };
  return {word(static_cast<int>(date.year())),
          word(static_cast<unsigned>(date.month())),
          word(std::chrono::weekday(day).c_encoding()),
          word(static_cast<unsigned>(date.day())),
          word(rest / 3600000),
          word(rest / 60000 % 60),
          word(rest / 1000 % 60),
          word(rest % 1000)};
}

TDateTime SystemTimeToDateTime(const SYSTEMTIME& time) {
  const std::chrono::sys_days day = std::chrono::year(time.wYear) / time.wMonth / time.wDay;
  const int64_t rest = ((time.wHour * 60 + time.wMinute) * 60 + time.wSecond) * int64_t{1000} + time.wMilliseconds;
  return static_cast<double>((day - FirstDay).count()) + static_cast<double>(rest) / DayLength;
}

std::u16string ExpandNamedDateFormats(std::u16string_view format) {
  return ReplaceParts(format, [](std::u16string_view part, size_t) {
    DWORD item = 0;
    if (part == u"ddddd") item = LOCALE_SSHORTDATE;
    if (part == u"dddddd") item = LOCALE_SLONGDATE;
    if (part == u"ttttt") item = LOCALE_STIMEFORMAT;
    if (part == u"/") item = LOCALE_SDATE;
    if (part == u":") item = LOCALE_STIME;
    return item != 0 ? GetLocaleInfoW(UserLocale, item) : std::u16string(part);
  });
}

std::u16string FormatDateTimeW(std::u16string_view format, LCID locale, TDateTime value) {
  const SYSTEMTIME time = DateTimeToSystemTime(value);
  std::u16string picture = ExpandNamedDateFormats(format.empty() ? u"ddddd" : format);
  if (locale == LOCALE_USER_DEFAULT) locale = UserLocale;
  if (PRIMARYLANGID(locale) == 0x0C && time.wDay == 1) {
    // The first is "1er" in front of its month's name.
    picture = ReplaceParts(picture, [&](std::u16string_view part, size_t position) {
      const std::u16string_view next = std::u16string_view(picture).substr(position + part.size());
      const bool named = part == u"d" && (next.starts_with(u" MMM") || next.starts_with(u"\u00A0MMM"));
      return std::u16string(named ? FirstOfMonth : part);
    });
  }
  if (GetLocaleInfoW(locale, LOCALE_SLANGUAGE).empty()) locale = UserLocale;
  return ReplaceTextW(GetDateTimeFormatW(locale, time, picture), FirstOfMonth, u"1er");
}

std::u16string ShortDateText(TDateTime value) { return FormatDateTimeW(u"ddddd", LOCALE_USER_DEFAULT, value); }
std::u16string ShortDateTimeText(TDateTime value) {
  return FormatDateTimeW(u"ddddd ttttt", LOCALE_USER_DEFAULT, value);
}

// --- Small things

uint32_t GetTickCountPositive() { return static_cast<uint32_t>(GetTickCount64() & 0x7FFFFFFF); }

int64_t VersionToNumber(std::string_view text) {
  int64_t sum = 0;
  for (int64_t weight = 10000000; !text.empty(); weight = weight > 1000 ? weight / 100 : 1) {
    const size_t end = std::min(text.find('.'), text.size());
    sum += weight * StrToIntDef(text.substr(0, end), 0);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return sum;
}

std::u16string GetLoginName() { return GetUserNameW(); }

POINT PointFromLParam(LPARAM value) {
  return {static_cast<int16_t>(LOWORD(static_cast<uintptr_t>(value))),
          static_cast<int16_t>(HIWORD(static_cast<uintptr_t>(value)))};
}
LPARAM PointToLParam(POINT point) { return static_cast<LPARAM>(MAKELONG(point.x, point.y)); }

void ShowErrorBox(std::string_view text) { MessageBoxW(nullptr, Utf8ToWide(text).c_str(), u"", MB_OK | MB_ICONERROR); }
