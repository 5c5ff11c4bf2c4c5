/*
 * Checks date values, date pictures, version numbers, interface scaling and packed points. The
 * date tests build their values with Date(), which passes 0 as the weekday, so a weekday in the
 * output has to come from the date itself. UserLocale and UIScalePercent are global: the test that
 * changes the first restores it, and the scaling test leaves the second at 100.
 */
#include "foundation/core/System.h"

#include <gtest/gtest.h>

#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

constexpr LCID French = 0x040C;

TDateTime Date(WORD year, WORD month, WORD day, WORD hour = 0, WORD minute = 0) {
  return SystemTimeToDateTime({year, month, 0, day, hour, minute});
}

TEST(Dates, DaysAreCountedFrom1899) {
  EXPECT_EQ(Date(1899, 12, 30), 0);
  EXPECT_EQ(Date(2024, 5, 1, 12), 45413.5);
  for (const TDateTime value : {45413.999999999, 0.25, -1.25, -400.0, 2000000.5}) {
    // SYSTEMTIME holds whole milliseconds, and 1e-8 day is 0.864 ms. 45413.999999999 lies 0.09 ms
    // before midnight: cut off at 23:59:59.999 it would be 0.91 ms out and fail, so it has to
    // round up into the next day.
    const SYSTEMTIME time = DateTimeToSystemTime(value);
    EXPECT_NEAR(SystemTimeToDateTime(time), value, 1e-8);
  }
  EXPECT_EQ(DateTimeToSystemTime(1.0 / 0.0), SYSTEMTIME{});
}

TEST(Dates, French) {
  const struct {
    std::u16string_view Format;
    std::u16string_view Text;
  } cases[] = {
      {u"dddd d MMMM yyyy HH:mm", u"mercredi 1er mai 2024 14:05"},
      {u"dd/MM/yyyy", u"01/05/2024"},
      {u"'le 'd MMM yy", u"le 1er mai 24"},
      {u"HH'h'mm", u"14h05"},
      {u"ddd d", u"mer. 1"},
      {u"d/M/yyyy", u"1/5/2024"},
      {u"d-MMMM-yy", u"1-mai-24"},
  };
  // The first of the month becomes 1er where d and a month name are parted by a space; d-MMMM, d/M
  // and ddd d keep a bare 1.
  for (const auto& c : cases) EXPECT_EQ(FormatDateTimeW(c.Format, French, Date(2024, 5, 1, 14, 5)), c.Text);
  EXPECT_EQ(FormatDateTimeW(u"d MMMM yyyy", French, Date(2024, 5, 2)), u"2 mai 2024");
  EXPECT_EQ(FormatDateTimeW(u"d MMMM", 0x0409, Date(2024, 5, 1)), u"1 May");
  EXPECT_EQ(FormatDateTimeW(u"dd", 0x7C0C, Date(2024, 5, 2)), u"02");
}

TEST(Dates, NamedFormats) {
  const LCID before = UserLocale;
  UserLocale = French;
  EXPECT_EQ(ExpandNamedDateFormats(u"ddddd ttttt"), u"dd/MM/yyyy HH:mm:ss");
  EXPECT_EQ(ShortDateTimeText(Date(2024, 5, 1, 9, 5)), u"01/05/2024 09:05:00");
  EXPECT_EQ(FormatDateTimeW(u"", LOCALE_USER_DEFAULT, Date(2024, 5, 1)), u"01/05/2024");
  UserLocale = 0x0407;  // German
  // The date separator follows the locale, but a slash in quotes is literal text.
  EXPECT_EQ(ExpandNamedDateFormats(u"dd/MM '/'"), u"dd.MM '/'");
  UserLocale = before;
}

TEST(System, SmallThings) {
  const std::pair<std::string_view, int64_t> versions[] = {
      {"4.3.9.4", 40309004},  {"4.2.0.4", 40200004}, {"4", 40000000}, {"4.x.1", 40001000}, {"", 0},
      {"1.0.0.0.7", 10000007}};
  for (const auto& [text, number] : versions) EXPECT_EQ(VersionToNumber(text), number) << text;
  UIScalePercent = 150;
  // The second argument caps the percentage: 150 is cut to 120, while the 100 below stays.
  EXPECT_EQ(ScaleByUIScale(10, 120), 12);
  EXPECT_EQ(ScaleByUIScale(10), 15);
  UIScalePercent = 100;
  EXPECT_EQ(ScaleByUIScale(10, 120), 10);
  EXPECT_EQ(PointFromLParam(PointToLParam({-3, 70})), (POINT{-3, 70}));
}

}  // namespace
