/*
 * Checks how numbers become words, ordinals, letters, Roman numerals and grouped digits, and how
 * hex and Base64 text is decoded. The tests pass tables or single values to free functions and
 * compare whole results, so no state goes from one test to the next. Zero, the largest int and
 * malformed text stand beside everyday values and fix what a caller gets when there is no proper
 * answer.
 */
#include <gtest/gtest.h>

#include "foundation/text/NumberText.h"

namespace {

// Spanish is a bare primary language id, while the others carry a sublanguage above the low ten
// bits, as in 1031 = 1024 + 7. Both forms have to work.
constexpr int German = 1031, English = 1033, Spanish = 10, French = 1036;

// The French rows pin the plural s: 80 and 200 have it, but 81, 201 and 280000 lose it because
// another numeral or "mille" follows.
TEST(NumberText, Words) {
  const struct {
    int Number, Language;
    const char* Words;
  } cases[] = {
      {0, French, "Zéro"},
      {21, French, "Vingt et un"},
      {71, French, "Soixante et onze"},
      {72, French, "Soixante-douze"},
      {80, French, "Quatre-vingts"},
      {81, French, "Quatre-vingt-un"},
      {99, French, "Quatre-vingt-dix-neuf"},
      {200, French, "Deux cents"},
      {201, French, "Deux cent un"},
      {1000, French, "Mille"},
      {280000, French, "Deux cent quatre-vingt mille"},
      {2000001, French, "Deux millions un"},
      {1001, English, "One thousand one"},
      {40, English, "Forty"},
      {2147483647, English,
       "Two billion one hundred forty-seven million four hundred eighty-three thousand six hundred forty-seven"},
      {17, German, "Siebzehn"},
      {21, German, "Einundzwanzig"},
      {100, German, "Hundert"},
      {1100, German, "Eintausendeinhundert"},
      {21001, German, "Einundzwanzigtausendeins"},
      {1100, Spanish, "Mil cien"},
      {101, Spanish, "Ciento uno"},
      {500, Spanish, "Quinientos"},
      {31031, Spanish, "Treinta y un mil treinta y uno"},
  };
  for (const auto& [number, language, words] : cases) EXPECT_EQ(words, NumberToWords(number, language)) << number;
}

TEST(NumberText, Ordinals) {
  const struct {
    int Number, Language;
    const char *Short, *Words;
  } cases[] = {
      {1, French, "1er", "Premier"},
      {2, French, "2e", "Deuxième"},
      {5, French, "5e", "Cinquième"},
      {9, French, "9e", "Neuvième"},
      {21, French, "21e", "Vingt et unième"},
      {80, French, "80e", "Quatre-vingtième"},
      {300, French, "300e", "Trois centième"},
      {11, English, "11th", "Eleventh"},
      {22, English, "22nd", "Twenty-second"},
      {40, English, "40th", "Fortieth"},
      {100, English, "100th", "One hundredth"},
      {1, German, "1.", "Erste"},
      {20, German, "20.", "Zwanzigste"},
      {2, Spanish, "2º", "Dos"},
  };
  for (const auto& [number, language, ordinal, words] : cases) {
    EXPECT_EQ(ordinal, NumberToOrdinal(number, language));
    EXPECT_EQ(words, NumberToOrdinalWords(number, language));
  }
}

TEST(NumberText, LettersAndRomanNumerals) {
  // Letters repeat after Z: 28 gives (28 - 1) % 26 = 1, so B, written 27 / 26 + 1 = 2 times.
  // Beyond the range both functions fall back to plain digits.
  for (const auto& [number, letters, roman] : {std::tuple{0, "", ""},
                                               {26, "Z", "XXVI"},
                                               {28, "BB", "XXVIII"},
                                               {53, "AAA", "LIII"},
                                               {40000, "40000", "40000"}}) {
    EXPECT_EQ(letters, NumberToLetters(number));
    EXPECT_EQ(roman, IntToRoman(number));
  }
  // The fallback of -1 lies outside the range, so a numeral that is refused cannot pass for a
  // right one.
  for (int number = 1; number < 4000; ++number) ASSERT_EQ(number, RomanToInt(IntToRoman(number), -1));
  EXPECT_EQ(-1, RomanToInt("mcm", -1));
}

TEST(NumberText, DataInDigits) {
  for (const auto& [text, value] : {std::pair{"1A", 26},
                                    {"G1", 1},
                                    {"", NotHex},
                                    {"123456789", NotHex},
                                    {"80000000", NotHex},
                                    {"7fffffff", INT32_MAX}})
    EXPECT_EQ(value, HexToInt(text)) << text;
  // One misplaced sign empties the whole result: "TQ==TWFu" does not even give the "M" of its
  // first group.
  for (const auto& [text, bytes] : {std::pair{"TWE=", "Ma"},
                                    {"TWFu", "Man"},
                                    {"TQ==", "M"},
                                    {"TWE", ""},
                                    {"T=E=", ""},
                                    {"TQ==TWFu", ""},
                                    {"TW u", ""},
                                    {"====", ""}})
    EXPECT_EQ(bytes, Base64Decode(text)) << text;
  // Each character is two bytes, low byte first: E9 00 is U+00E9 and AC 20 is U+20AC.
  EXPECT_EQ(u"é€", HexToWideString("E900AC20"));
}

TEST(NumberText, GroupsOfThousands) {
  EXPECT_EQ("1 234 567", FormatGroupedNumber(1234567));
  // The minus sign does not count as a digit, so no separator follows it.
  EXPECT_EQ("-123", FormatGroupedNumber(-123));
  EXPECT_EQ("999", FormatGroupedNumber(999));
}

}  // namespace
