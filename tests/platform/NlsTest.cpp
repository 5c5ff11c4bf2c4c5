/*
 * Checks conversions between code pages and UTF-16, locale data, keyboard layouts, date formats,
 * sorting and case mapping against fixed texts. Most tests walk a table of cases through one or
 * two calls and name the failing case. The expected values take the user's language to be French,
 * which shows in the names of languages and in the fallbacks for keyboards and numbers. Some tests
 * steer the code through environment variables, which the whole process shares, so they unset them
 * or go back to the "us" layout before they end.
 */
#include "platform/Nls.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include "platform/Keys.h"

namespace {

// These fit in the low 16 bits, which is why they can be compared with the low word of a keyboard
// layout further down.
constexpr LCID French = 0x040C, English = 0x0409, German = 0x0407, Russian = 0x0419, Turkish = 0x041F;

TEST(CodePages, KnownTextsBothWays) {
  // Both directions must match exactly, so a text belongs here only if its bytes are the ones that
  // writing chooses. Some literals are split because a hex escape swallows every hex digit after
  // it: the d after \xF3 would become part of the number.
  const struct {
    UINT Page;
    std::string_view Bytes;
    std::u16string_view Text;
  } cases[] = {
      {1250,
       "\x8A\xB3\xF3"
       "d\x9F",
       u"Šłódź"},
      {1251, "\xCF\xF0\xE8\xE2\xE5\xF2", u"Привет"},
      {1252, "\x80 \x9Cuf \x93\xE9t\xE9\x94", u"€ œuf “été”"},
      {1253, "\xC1\xE8\xDE\xED\xE1", u"Αθήνα"},
      {1254, "\xDD\xFE\x20\xF0", u"İş ğ"},
      {1255, "\xF9\xEC\xE5\xED", u"שלום"},
      {1256, "\xD3\xE1\xC7\xE3", u"سلام"},
      {1257, "\xD0\xF8\xE7", u"Šųē"},
      {1258, "\xD0\xF0", u"Đđ"},
      {874, "\xA1\xD2", u"กา"},
      {932, "\x93\xFA\x96{\x8C\xEA\xB1", u"日本語ｱ"},
      {936, "\xD6\xD0\xCE\xC4", u"中文"},
      {949, "\xC7\xD1\xB1\xDB", u"한글"},
      {950, "\xA4\xA4\xA4\xE5", u"中文"},
      {10000, "\x8E\xA5\xDB", u"é•€"},
      {850, "\x82\x87", u"éç"},
      {437, "\x82\xE1", u"éß"},
      {28605, "\xA4", u"€"},
      {65001, "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80", u"aé€😀"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(MultiByteToWideChar(c.Page, c.Bytes), c.Text) << c.Page;
    EXPECT_EQ(WideCharToMultiByte(c.Page, c.Text), c.Bytes) << c.Page;
  }
}

TEST(CodePages, EveryByteSurvivesAsText) {
  for (const UINT page : {1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258, 874}) {
    std::string bytes;
    // Stops before 0xA0, so it covers ASCII and the range where these pages differ from plain
    // control characters. The zero byte is in the middle of the data too, so lengths must be
    // passed on and not found by a terminator.
    for (int i = 0; i < 0xA0; ++i) bytes += static_cast<char>(i);
    const std::u16string text = MultiByteToWideChar(page, bytes);
    ASSERT_EQ(text.size(), bytes.size());
    EXPECT_EQ(WideCharToMultiByte(page, text), bytes) << page;
  }
  // Bytes to which this page gives no character become the control characters of the same number,
  // and so can be written back.
  EXPECT_EQ(MultiByteToWideChar(1252, "\x81\x8D\x8F\x90\x9D"), u"\u0081\u008D\u008F\u0090\u009D");
}

TEST(CodePages, WhatIsLackingBecomesALookAlike) {
  // The emoji is two UTF-16 units but costs one question mark, and the non-breaking hyphen becomes
  // a plain one. The expected text is split because two question marks and a hyphen in a row form
  // a trigraph where those are still read.
  EXPECT_EQ(WideCharToMultiByte(1252, u"āĉ中😀\u2011"),
            "ac?"
            "?-");
  EXPECT_EQ(WideCharToMultiByte(1251, u"été"), "ete");
  EXPECT_EQ(WideCharToMultiByte(932, u"é「"), "e\x81\x75");
}

TEST(CodePages, DamagedUtf8CostsOneCharacter) {
  const struct {
    std::string_view Bytes;
    std::u16string_view Text;
  } cases[] = {
      {"\x80"
       "ABC",
       u"ABC"},
      {"A\xC3", u"A"},
      {"A\xE2\x82", u"A"},
      {"\xF0\x9F\x98"
       "AB",
       u"AB"},
      {"\xC0\xAF\xC1\x81/", u"/"},  // overlong forms hide characters from whoever checks
      {"\xF4\x90\x80\x80z", u"z"},
      {"\xED\xA0\xBD\xED\xB8\x80", u"😀"},  // as old files have it
  };
  // F4 90 80 80 would be 0x110000, one past the last code point. The pair ED A0 BD, ED B8 80 holds
  // the surrogates D83D and DE00, which join into one emoji.
  for (const auto& c : cases) EXPECT_EQ(MultiByteToWideChar(CP_UTF8, c.Bytes), c.Text);
  const std::u16string half = {u'a', 0xD83D, u'b'};
  EXPECT_EQ(MultiByteToWideChar(CP_UTF8, WideCharToMultiByte(CP_UTF8, half)), half);
}

TEST(Locales, DataOfKnownLanguages) {
  // Language names come in the user's French, whatever locale is asked about. Day names count from
  // Monday, so the first plus 6 is Sunday. Locales that share a primary language can still differ
  // in code page: 0x0C1A has 1251 and 0x081A has 1250, so the whole number has to be looked up.
  const struct {
    LCID Locale;
    DWORD Type;
    std::u16string_view Text;
  } cases[] = {
      {French, LOCALE_SLANGUAGE, u"Français (France)"},
      {English, LOCALE_SLANGUAGE, u"Anglais (États-Unis)"},
      {French, LOCALE_SDECIMAL, u","},
      {English, LOCALE_SDECIMAL, u"."},
      {French, LOCALE_SLIST, u";"},
      {French, LOCALE_SSHORTDATE, u"dd/MM/yyyy"},
      {French, LOCALE_SLONGDATE, u"dddd d MMMM yyyy"},
      {French, LOCALE_STIMEFORMAT, u"HH:mm:ss"},
      {English, LOCALE_STIMEFORMAT, u"h:mm:ss tt"},
      {German, LOCALE_SDATE, u"."},
      {French, LOCALE_SDAYNAME1, u"lundi"},
      {French, LOCALE_SDAYNAME1 + 6, u"dimanche"},
      {French, LOCALE_SMONTHNAME1 + 7, u"août"},
      {French, LOCALE_IDEFAULTANSICODEPAGE, u"1252"},
      {Russian, LOCALE_IDEFAULTANSICODEPAGE, u"1251"},
      {0x0411, LOCALE_IDEFAULTANSICODEPAGE, u"932"},
      {0x0404, LOCALE_IDEFAULTANSICODEPAGE, u"950"},
      {0x0804, LOCALE_IDEFAULTANSICODEPAGE, u"936"},
      {0x0C1A, LOCALE_IDEFAULTANSICODEPAGE, u"1251"},
      {0x0C01, LOCALE_SDECIMAL, u"."},  // Egypt has a sign of its own, which goes with digits of its own
      {0x081A, LOCALE_IDEFAULTANSICODEPAGE, u"1250"},
      {English, LOCALE_IMEASURE, u"1"},
      {French, LOCALE_IMEASURE, u"0"},
      // Numbers that nobody has.
      {0x7C0C, LOCALE_SLANGUAGE, u""},
      {0x04FF, LOCALE_SLANGUAGE, u""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(GetLocaleInfoW(c.Locale, c.Type), c.Text) << std::hex << c.Locale << " " << c.Type;
}

TEST(Locales, TheUserMaySetNumbersMeasuresAndDatesApart) {
  // Text is expected while the variable is set, Usual once it is gone. In the last case both are
  // the same: a setting for dates must not touch the decimal sign.
  const struct {
    const char *Name, *Value;
    DWORD Type;
    std::u16string_view Text, Usual;
  } cases[] = {
      {"LC_NUMERIC", "de_CH.UTF-8", LOCALE_SDECIMAL, u".", u","},
      {"LC_MEASUREMENT", "en_US.UTF-8", LOCALE_IMEASURE, u"1", u"0"},
      {"LC_TIME", "de_DE.UTF-8", LOCALE_SDATE, u".", u"/"},
      {"LC_TIME", "en_US.UTF-8", LOCALE_SDECIMAL, u",", u","},
  };
  for (const auto& c : cases) {
    setenv(c.Name, c.Value, 1);
    EXPECT_EQ(GetLocaleInfoW(GetUserDefaultLCID(), c.Type), c.Text) << c.Name;
    unsetenv(c.Name);
    // Asking again at once shows that no answer from before the change is kept.
    EXPECT_EQ(GetLocaleInfoW(GetUserDefaultLCID(), c.Type), c.Usual) << c.Name;
  }
}

TEST(Locales, AKeyboardOfSeveralLanguagesIsForTheUsers) {
  // Layouts that serve several languages, such as "us" or "ch", yield the user's French; "de" or
  // "ru" yield their own. A variant counts as well: "rs" is Cyrillic, "rs(latin)" is not.
  const std::pair<const char*, LCID> cases[] = {
      {"us", French},  {"ch", French}, {"cm", French},        {"fr", French}, {"de", German},
      {"ru", Russian}, {"rs", 0x0C1A}, {"rs(latin)", 0x081A}, {"ge", 0x0437}, {"in(tam)", 0x0449}};
  for (const auto& [keyboard, language] : cases) {
    setenv("XKB_DEFAULT_LAYOUT", keyboard, 1);
    EXPECT_EQ(GetKeyboardLayoutList().at(0) & 0xFFFF, language) << keyboard;
  }
  // Every change of the variable is followed by a call for the list, this last one included, so
  // the next test begins with "us".
  setenv("XKB_DEFAULT_LAYOUT", "us", 1);
  GetKeyboardLayoutList();
}

TEST(Locales, KeysThatTypeNoLatinLetterKeepTheirPlaceInAnotherLayout) {
  // The first Latin layout after the typed one names the key. The Russian ц sits where a French
  // keyboard has Z; the Greek ς sits in the same place but is W, because "us" comes before "fr".
  // With "ru" alone the user's French layout decides, so ф is Q.
  struct {
    const char* keyboard;
    char16_t typed;
    int key;
  } cases[] = {{"ru,fr", u'ц', 'Z'}, {"gr,us,fr", u'ς', 'W'}, {"gr,de", u'υ', 'Z'}, {"ru", u'ф', 'Q'}};  // in France
  for (const auto& c : cases) {
    setenv("XKB_DEFAULT_LAYOUT", c.keyboard, 1);
    // The high byte of the result would hold Shift and the like, so equality also says that the
    // key is pressed alone.
    EXPECT_EQ(VkKeyScanExW(c.typed, GetKeyboardLayoutList().at(0)), c.key) << c.keyboard;
  }
  setenv("XKB_DEFAULT_LAYOUT", "us", 1);
  GetKeyboardLayoutList();
}

TEST(Locales, DatesAndTimes) {
  // The third number is the day of the week, counted from Sunday as 0, and the day of the month
  // follows it: Wednesday 1 May.
  const SYSTEMTIME time{2024, 5, 3, 1, 14, 5, 9, 0};
  EXPECT_EQ(GetDateTimeFormatW(French, time, u"dddd d MMMM yyyy HH:mm"), u"mercredi 1 mai 2024 14:05");
  // Inside quotes a doubled quote stands for one apostrophe, and spaces in the format are kept.
  EXPECT_EQ(GetDateTimeFormatW(French, time, u"ddd dd/MM/yy 'd''ici' "), u"mer. 01/05/24 d'ici ");
  // Russian puts the month in the genitive after a day, but in its basic form when it stands
  // without one.
  EXPECT_EQ(GetDateTimeFormatW(Russian, time, u"d MMMM"), u"1 мая");
  EXPECT_EQ(GetDateTimeFormatW(Russian, time, u"MMMM yyyy"), u"май 2024");
  EXPECT_EQ(GetDateTimeFormatW(English, time, u"h:mm:ss tt"), u"2:05:09 PM");
  EXPECT_EQ(GetDateTimeFormatW(French, time, u"HH'h'mm"), u"14h05");
  // Midnight is 12 on the twelve-hour clock and 0 on the other.
  EXPECT_EQ(GetDateTimeFormatW(French, SYSTEMTIME{2024, 5, 3, 1}, u"hh H"), u"12 0");
  // Month 0 and day 0 are no date, which gives an empty text.
  EXPECT_EQ(GetDateTimeFormatW(French, SYSTEMTIME{}, u"dddd"), u"");
}

TEST(Locales, SortingFollowsTheLanguage) {
  const auto sorted = [](LCID locale, std::vector<std::u16string> words, DWORD flags = 0) {
    // Only "less" counts as true; equal words give false both ways, as std::sort demands.
    std::sort(words.begin(), words.end(),
              [&](const auto& a, const auto& b) { return CompareStringW(locale, flags, a, b) == CSTR_LESS_THAN; });
    return words;
  };
  using TWords = std::vector<std::u16string>;
  EXPECT_EQ(sorted(French, {u"zéro", u"Été", u"été", u"eau", u"œuf", u"etc"}),
            (TWords{u"eau", u"etc", u"été", u"Été", u"œuf", u"zéro"}));
  // Hyphens are passed over at first: arc-en-ciel is compared as arcenciel and so follows arceau.
  // Only between otherwise equal words do they decide, which puts coop before co-op.
  EXPECT_EQ(sorted(French, {u"co-op", u"arc-en-ciel", u"arceau", u"coop", u"arc", u"arcade"}),
            (TWords{u"arc", u"arcade", u"arceau", u"arc-en-ciel", u"coop", u"co-op"}));
  EXPECT_EQ(sorted(0x041D, {u"ö", u"z", u"å"}), (TWords{u"z", u"å", u"ö"}));  // Swedish
  EXPECT_EQ(CompareStringW(French, NORM_IGNORECASE, u"ÉTÉ", u"été"), CSTR_EQUAL);
  // Ignoring case leaves accents in force; the next line needs the second flag to drop them.
  EXPECT_EQ(CompareStringW(French, NORM_IGNORECASE, u"ete", u"été"), CSTR_LESS_THAN);
  EXPECT_EQ(CompareStringW(French, NORM_IGNORECASE | NORM_IGNORENONSPACE, u"ETE", u"été"), CSTR_EQUAL);
  EXPECT_NE(CompareStringW(French, SORT_STRINGSORT, u"coop", u"co-op"), CSTR_EQUAL);
}

TEST(Locales, CaseKeepsTheLength) {
  // Results keep their number of units: ß becomes the single capital ẞ and not SS, and the
  // ligature ﬁ stays, as its capitals would be two letters.
  EXPECT_EQ(LCMapStringW(French, LCMAP_UPPERCASE, u"straße été ﬁ ǆ µg"), u"STRAẞE ÉTÉ ﬁ Ǆ µG");
  EXPECT_EQ(LCMapStringW(French, LCMAP_LOWERCASE, u"ÀÉΣЖ𐐀"), u"àéσж𐐨");
  EXPECT_EQ(LCMapStringW(Turkish, LCMAP_UPPERCASE, u"ıi"), u"Iİ");
  EXPECT_EQ(LCMapStringW(Turkish, LCMAP_LOWERCASE, u"Iİ"), u"ıi");
  EXPECT_EQ(FoldToBaseLetter(u'é'), u'e');
  EXPECT_EQ(FoldToBaseLetter(u'e'), u'e');
  // A combining accent counts as a letter, so that a word written with one is not broken apart.
  EXPECT_TRUE(IsCharAlphaW(u'œ') && IsCharAlphaW(0x0301) && !IsCharAlphaW(u'7') && IsCharAlphaNumericW(u'7'));
  EXPECT_TRUE(IsCharAlphaNumericW(u'₂') && !IsCharAlphaNumericW(u'⑦'));
  EXPECT_FALSE(IsCharAlphaNumericW(u'’') || IsCharAlphaNumericW(u' ') || IsCharAlphaNumericW(0xD83D));
}

}  // namespace
