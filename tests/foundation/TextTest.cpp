/*
 * Checks language tags, script classes and encodings, then the searching, trimming, casing and
 * comparing of strings. Tables of inputs and expected results carry the longer tests. Positions
 * count from 1, with 0 for not found. SortLocale is shared state: the comparisons by locale run
 * inside a TSortLocaleScope, which puts the earlier value back when it ends.
 */
#include "foundation/text/Text.h"

#include <gtest/gtest.h>

#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

TEST(Encoding, LanguageTags) {
  // A decimal number is taken as the locale itself. An unknown country falls back to the language
  // for fr-XX, but kok-XX gives 0, as do malformed and unknown tags.
  const struct {
    std::string_view Tag;
    LCID Locale;
  } cases[] = {{"fr-FR", 0x040C}, {"1036", 1036},         {"fr-XX", 0x040C},      {"kok-XX", 0},  {"f-FR", 0},
               {"ko-KR", 0x0412}, {"es-ES-ts", 0x40A},    {"fr", 0x040C},         {"", 0},        {"zz-ZZ", 0},
               {"br-FR", 0x047E}, {"sr-Latn-RS", 0x241A}, {"zh-Hans-CN", 0x0804}, {"zh", 0x0804}, {"none-none", 0},
               {"x-none", 0}};
  for (const auto& c : cases) EXPECT_EQ(LangTagToLcid(c.Tag), c.Locale) << c.Tag;
  EXPECT_EQ(LcidToLangTag(0x040C), "fr-FR");
  // A locale without a tag is written as its decimal number, 0x1234 being 4660, a form that
  // LangTagToLcid accepts.
  EXPECT_EQ(LcidToLangTag(0x1234), "4660");
  EXPECT_EQ(LcidToLangTag(0x0804), "zh-CN");
  int offered = 0;
  for (LCID language = 0x401; language < 0x6000; language++) {  // those behind are languages without a country
    if (GetLocaleInfoW(language, LOCALE_SLANGUAGE).empty()) continue;
    const std::string tag = LcidToLangTag(language);
    offered++;
    // A tag that starts with a digit would be the decimal fallback, which also reads back
    // correctly; the first condition makes sure that a real tag was found.
    EXPECT_TRUE(tag[0] > '9' && LangTagToLcid(tag) == language) << language << " " << tag;
  }
  // Without this the loop would pass even if no locale had a name and nothing had been compared.
  EXPECT_GT(offered, 200);
}

TEST(Encoding, ScriptOfACharacter) {
  // The class goes by character and not by alphabet: Œ and € share 3 with the letter a, while the
  // Latin letters Ł, ı and Ā get 1, 5 and 8. Ideographs and emoji give 0, and so does 0x450,
  // although the Cyrillic 0x416 gives 2.
  const std::pair<char32_t, int> cases[] = {{0x152, 3}, {0x141, 1}, {0x416, 2},  {0x4E00, 0},  {'a', 3},
                                            {0x3B1, 4}, {0x131, 5}, {0x5D0, 6},  {0x628, 7},   {0x100, 8},
                                            {0xFF, 3},  {0x450, 0}, {0x20AC, 3}, {0x1F600, 0}, {1746, 7}};
  for (const auto& [code, scriptClass] : cases) EXPECT_EQ(CharScriptClass(code), scriptClass) << static_cast<int>(code);
}

TEST(Encoding, SortLocaleIsRestored) {
  const LCID before = SortLocale;
  // 0 and 0x0476 end up as 1033, and the bare language 12 (0x0C) is completed to 0x040C. The scope
  // ends with each round, so the next one starts from the earlier locale.
  const std::pair<LCID, LCID> cases[] = {{0, 1033}, {0x0476, 1033}, {12, 0x040C}, {0x0407, 0x0407}};
  for (const auto& [pushed, current] : cases) {
    const TSortLocaleScope scope(pushed);
    EXPECT_EQ(SortLocale, current);
  }
  EXPECT_EQ(SortLocale, before);
}

TEST(Encoding, SmallConversions) {
  // Plain ASCII gets no mark; one character beyond it is enough to need one.
  EXPECT_EQ(AddUtf8Bom("abc"), "abc");
  EXPECT_EQ(AddUtf8Bom("é"), "\xEF\xBB\xBFé");
  EXPECT_EQ(StripAccelerators(u"&Fichier"), u"Fichier");
  // A doubled ampersand stands for a real one, and a lone one at the end is dropped.
  EXPECT_EQ(StripAccelerators(u"A && B&"), u"A & B");
  EXPECT_EQ(MacRomanToAnsi("\x8E\xC9\xD1z"), "\xE9\x85\x97z");
  EXPECT_EQ(WideToUtf8(u"é€😀"), "é€😀");
  std::string text;
  AppendUtf8(text, 0x1F600);
  EXPECT_EQ(text, "😀");
}

TEST(Text, Replacing) {
  // Searching from the front would give "ba" instead.
  EXPECT_EQ(ReplaceTextA("aaa", "aa", "b"), "ab");  // from the end
  // The inserted dots must not be searched again, or the replacing would not end.
  EXPECT_EQ(ReplaceTextA("a.b.c", ".", "..."), "a...b...c");
  EXPECT_EQ(ReplaceTextW(u"abc", u"", u"x"), u"abc");
  EXPECT_EQ(ReplaceTextW(u"", u"a", u"x"), u"");
  EXPECT_EQ(ReplaceTextW(u"ab", u"ab", u""), u"");
  EXPECT_EQ(RemoveCharW(u"a&b&", u'&'), u"ab");
}

TEST(Text, Parts) {
  EXPECT_EQ(CharPosA("fr-FR", '-'), 3);
  EXPECT_EQ(PosW(u"", u"abc"), 0);
  EXPECT_EQ(PosW(u"c", u"abc"), 3);
  // Counts and positions outside the string are clamped, so callers need no check of their own.
  EXPECT_EQ(LeftStrW(u"abc", -1), u"");
  EXPECT_EQ(LeftStrW(u"abc", 9), u"abc");
  EXPECT_EQ(CopyFromW(u"abc", 0), u"abc");
  EXPECT_EQ(CopyFromW(u"abc", 9), u"");
  std::u16string text = u"  \ta b  ";
  TrimSpacesW(text);
  // Trimming takes spaces but stops at a tab, so the space behind it would stay as well.
  EXPECT_EQ(text, u"\ta b");
  // The whole string must be a number that fits an int; a leading space and one sign are allowed.
  // Otherwise the default, here 99, comes back.
  const std::pair<std::string_view, int> numbers[] = {{"12", 12}, {" -5", -5}, {"+7", 7},         {"", 99},
                                                      {"4x", 99}, {"+-1", 99}, {"9999999999", 99}};
  for (const auto& [digits, value] : numbers) EXPECT_EQ(StrToIntDef(digits, 99), value) << digits;
}

TEST(Text, WordsAndTheirCase) {
  const struct {
    std::u16string_view Word;
    // Capitalized means that lower case follows a first character that is not lower case itself,
    // which lets 1er count. Mixed means a capital further in beside small letters, so PARIS is
    // neither.
    bool Capitalized, Mixed;
  } cases[] = {{u"Paris", true, false},   {u"1er", true, false},     {u"PARIS", false, false}, {u"paris", false, false},
               {u"eXemple", false, true}, {u"ExEmple", false, true}, {u"Élan", true, false},   {u"", false, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(IsCapitalizedWordW(c.Word), c.Capitalized) << c.Word.size();
    EXPECT_EQ(IsMixedCaseWordW(c.Word), c.Mixed) << c.Word.size();
  }
  // The word as a whole starts with a small l, so this holds because the apostrophe, straight or
  // curly, starts a new word.
  EXPECT_TRUE(HasCapitalizedWordW(u"l'Europe"));
  EXPECT_TRUE(HasCapitalizedWordW(u"l’Europe"));
  EXPECT_FALSE(HasCapitalizedWordW(u"la GRANDE europe"));
  EXPECT_TRUE(HasMixedCaseWordW(u"un porte-CLés"));
}

TEST(Text, Comparisons) {
  EXPECT_LT(CompareStrAsciiNoCase("abc", "ABCD"), 0);
  EXPECT_GT(CompareStrAsciiNoCase("abd", "ABC"), 0);
  // Case is ignored for ASCII letters alone, so é and É stay different here.
  EXPECT_FALSE(SameTextAscii("é", "É"));
  const TSortLocaleScope french(0x040C);
  EXPECT_EQ(CompareTextW(u"ÉTÉ", u"été"), 0);
  EXPECT_LT(CompareStrLocale("été", "Été"), 0);
  EXPECT_LT(CompareStrLocaleNoCase("étude", "zèbre"), 0);
  EXPECT_EQ(CompareOrdinalW(u"Éa", u"éA", true), 0);
  // Ordinal order goes by code, which puts é behind z, while the locale order above sorts étude
  // before zèbre.
  EXPECT_GT(CompareOrdinalW(u"é", u"z", true), 0);
}

}  // namespace
