/*
 * Writes dates as ISO text and reads them back, with SYSTEMTIME as the step between in both
 * directions. Reading strips the text down to 14 digits and cuts these at fixed places, so the
 * length must be checked before the cutting and the ranges before the final conversion. Text that
 * fails a check gives an empty optional.
 */
#include "foundation/text/IsoDates.h"

#include "platform/Nls.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

std::string DateTimeToIsoText(TDateTime value) {
  const SYSTEMTIME time = DateTimeToSystemTime(value);
  char text[64];
  std::snprintf(text, sizeof text, "%d-%.2d-%.2dT%.2d:%.2d:%.2dZ", time.wYear, time.wMonth, time.wDay, time.wHour,
                time.wMinute, time.wSecond);
  return text;
}

std::optional<TDateTime> IsoTextToDateTime(std::string_view text) {
  std::string digits(text);
  std::erase_if(digits, [](char c) { return c == ':' || c == '-'; });
  if (digits.ends_with('Z')) digits.pop_back();
  const size_t timeAt = digits.find('T');
  // Eight digits of date must precede the T; a missing T fails here too.
  if (timeAt != 8) return {};
  digits.erase(timeAt, 1);
  digits.resize(std::min(digits.find('.'), digits.size()));
  if (digits.size() != 14 || digits.find_first_not_of("0123456789") != std::string::npos) return {};

  const auto number = [&](size_t from, size_t count) {
    int value = 0;
    std::from_chars(digits.data() + from, digits.data() + from + count, value);
    return static_cast<WORD>(value);
  };
  SYSTEMTIME time{};
  time.wYear = number(0, 4), time.wMonth = number(4, 2), time.wDay = number(6, 2);
  time.wHour = number(8, 2), time.wMinute = number(10, 2), time.wSecond = number(12, 2);
  static constexpr int lengths[] = {31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  // The table allows 29 days in February, so other years are refused apart: 2000 has that day,
  // 1900 doesn't.
  const bool leapYear = time.wYear % 4 == 0 && (time.wYear % 100 != 0 || time.wYear % 400 == 0);
  if (!time.wYear || !time.wMonth || time.wMonth > 12 || !time.wDay || time.wDay > lengths[time.wMonth - 1] ||
      (time.wMonth == 2 && time.wDay == 29 && !leapYear) || time.wHour > 23 || time.wMinute > 59 || time.wSecond > 59)
    return {};
  return SystemTimeToDateTime(time);
}

// Months are 31 apart, so days of one year can't collide: 31 January adds 62, 1 February 63.
int DateToDayNumber(const SYSTEMTIME& date) { return date.wYear * 365 + date.wMonth * 31 + date.wDay; }
