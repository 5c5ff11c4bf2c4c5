/*
 * Checks the lookup tables for word separators, field keywords, style names and shape properties,
 * and the French date pictures. Lookups are tried from name to number and back, with names in
 * other letter cases. Whether apostrophes separate words is a global setting, so the first test
 * ends by switching it off again.
 */
#include <gtest/gtest.h>

#include "foundation/core/System.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

TEST(Tables, WhatEndsAWord) {
  SetApostrophesSeparate(false);
  for (const char16_t code : std::u16string_view(u"aéЖ7'’\u0301")) EXPECT_FALSE(IsWordSeparator(code)) << int(code);
  for (const char16_t code : std::u16string_view(u" -,²»…\u00A0")) EXPECT_TRUE(IsWordSeparator(code)) << int(code);
  SetApostrophesSeparate(true);
  EXPECT_TRUE(IsWordSeparator(u'’'));
  SetApostrophesSeparate(false);
  {
    // While this object lives, a hyphen belongs to the word and a slash still ends it, as suits
    // file paths.
    const TPathWords paths;
    EXPECT_FALSE(IsWordSeparator(u'-'));
    EXPECT_TRUE(IsWordSeparator(u'/'));
  }
  EXPECT_TRUE(IsPunctSeparator(u'-'));
  EXPECT_FALSE(IsPunctSeparator(u' '));
}

TEST(Tables, LookUpsInBothDirections) {
  // A number without a keyword gives "?", which must look up as -1; the others must lead back to
  // themselves.
  for (int number = 0; number < 96; ++number)
    EXPECT_EQ(FieldKeyword(number) == "?" ? -1 : number, FieldNumber(FieldKeyword(number)));
  EXPECT_EQ(4, FieldNumber("ex"));
  EXPECT_EQ("MERGEFORMAT", EnglishFormatWord(u"FUSIONFORMAT"));
  for (int id = 0; id < BuiltinStyleCount; ++id) ASSERT_STRNE("", BuiltinStyleNamesFr[id]);
  EXPECT_EQ(7, BuiltinStyleByEnglishName(u"heading 7"));
  // The capital Ê has to match too, so ignoring case must reach beyond ASCII.
  EXPECT_EQ(31, BuiltinStyleByFrenchName(u"EN-TÊTE"));
  EXPECT_EQ(385, ShapePropId("FILLCOLOR"));
  EXPECT_EQ("shapeType", ShapePropName(1));
  EXPECT_EQ(INT32_MIN, ShapePropDefault(443));
}

// Every picture must give a text that a French reader accepts, and an afternoon must not look like a morning.
TEST(Tables, FrenchDatesAndTimes) {
  const TDateTime afternoon = SystemTimeToDateTime({2024, 5, 3, 1, 14, 5, 0, 0});
  EXPECT_EQ(u"mercredi 1er mai 2024 14:05", FormatDateTimeW(u"dddd d MMMM yyyy HH:mm", 1036, afternoon));
  const TLangDateTimeFormatInfo french(1036);
  // The sample time is 14:05, so a twelve-hour picture, which would start with 2 or 02, fails
  // here.
  for (const auto& format : french.GetFormatList(TLangDateTimeFormatInfo::Times, false))
    EXPECT_TRUE(FormatDateTimeW(format.Text, 1036, afternoon).starts_with(u"14")) << format.Index;
}

}  // namespace
