/*
 * Checks how paragraph and character formats, records in which each property may be unset, store,
 * combine and compare their values. Filling, overriding and unsetting change the first record in
 * place, so the second test follows one record through all steps.
 */
#include "foundation/managers/Formats.h"

#include <gtest/gtest.h>

TEST(Formats, MeasuresAreClampedAndNeverTurnIntoUnset) {
  TParFormat f;
  f.Set(ppLeftIndent, 40000);
  // The lower limit is -32767, one above the lowest 16-bit number.
  f.Set(ppFirstIndent, -32768);
  f.Set(ppOutlineLevel, 300);
  f.Set(ppStyle, 40000);
  EXPECT_EQ(f[ppLeftIndent], 32767);
  EXPECT_EQ(f[ppFirstIndent], -32767);
  EXPECT_EQ(f[ppOutlineLevel], 127);
  EXPECT_EQ(f[ppStyle], 40000);
  EXPECT_TRUE(f[ppAlignment] == Unset);
}

TEST(Formats, RecordsCombine) {
  TCharFormat style{{cpBold, 1}, {cpSize, 30}};
  // Filling adds the italic but leaves the size at 30; overriding then makes it 20.
  FillUnsetCharProps(style, {{cpSize, 20}, {cpItalic, 1}});
  EXPECT_EQ(style, (TCharFormat{{cpBold, 1}, {cpSize, 30}, {cpItalic, 1}}));
  OverrideCharProps(style, {{cpSize, 20}});
  UnsetDifferingCharProps(style, {{cpSize, 20}, {cpBold, 0}, {cpItalic, 1}});
  EXPECT_EQ(style, (TCharFormat{{cpSize, 20}, {cpItalic, 1}}));
  EXPECT_TRUE(style.HasUnset());
  EXPECT_FALSE(DefaultCharFormat().HasUnset());
}

TEST(Formats, DifferenceKeepsIndentsAndSpacingTogether) {
  struct {
    TParFormat own, base, rest;
  } cases[] = {
      {{{ppFirstIndent, 0}, {ppLeftIndent, 720}}, {{ppFirstIndent, 0}, {ppLeftIndent, 0}}, {{ppLeftIndent, 720}}},
      {{{ppFirstIndent, 360}, {ppLeftIndent, 720}},
       {{ppFirstIndent, 0}, {ppLeftIndent, 720}},
       {{ppFirstIndent, 360}, {ppLeftIndent, 720}}},
      {{{ppLineSpacing, 240}, {ppLineSpacingMultiple, 0}},
       {{ppLineSpacing, 240}, {ppLineSpacingMultiple, 1}},
       {{ppLineSpacing, 240}, {ppLineSpacingMultiple, 0}}},
      {DefaultParFormat(), DefaultParFormat(), {}},
  };
  for (auto& c : cases) {
    // A first indent that differs keeps the equal left indent beside it, and the line spacing
    // stays with its multiple. A first indent that is equal is dropped, though the left one
    // differs.
    UnsetEqualParProps(c.own, c.base);
    EXPECT_EQ(c.own, c.rest);
  }
}
