// The program and its machine: the command line, dates and times, the interface's scale.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/Types.h"

// --- The interface's scale: 100 to 150 percent, chosen by the user, in force from the next start

extern int UIScalePercent;
int ScaleByUIScale(int value, int maxPercent = 0);  // maxPercent caps the scale; 0 does not

// --- The command line

extern std::vector<std::u16string> CmdArgs;  // without the program's name and without empty words
inline int CmdArgCount() { return static_cast<int>(CmdArgs.size()); }
std::u16string GetCmdArg(int n);  // 0 is the program's full path; empty when there are fewer

// --- Dates: days since 30 December 1899, the fraction is the time of day, local time

struct SYSTEMTIME;
using TDateTime = double;
TDateTime Now();
SYSTEMTIME DateTimeToSystemTime(TDateTime value);
TDateTime SystemTimeToDateTime(const SYSTEMTIME& time);

// Besides d, M, y, h, H, m, s, t: ddddd and dddddd are the user's short and long date, ttttt the time, "/" and ":" the
// user's separators. Text in apostrophes stays. In French the first day of a month is "1er". An empty format is ddddd.
std::u16string FormatDateTimeW(std::u16string_view format, LCID locale, TDateTime value);
std::u16string ShortDateText(TDateTime value);
std::u16string ShortDateTimeText(TDateTime value);
std::u16string ExpandNamedDateFormats(std::u16string_view format);  // puts the user's formats in place of their names

// The signs of the user's locale; French until the program has started.
extern char16_t ThousandSeparator, DecimalSeparator, ListSeparator;

// --- Small things

uint32_t GetTickCountPositive();                 // milliseconds; never above 0x7FFFFFFF
int64_t VersionToNumber(std::string_view text);  // "4.3.9.4" gives 40309004
std::u16string GetLoginName();
void ShowErrorBox(std::string_view text);  // the last resort, when nothing else can report an error

POINT PointFromLParam(LPARAM value);
LPARAM PointToLParam(POINT point);
