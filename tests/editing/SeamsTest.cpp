#include "editing/text/Seams.h"

#include <gtest/gtest.h>

#include <string_view>
#include <utility>

TEST(Seams, WordsJoinAndParagraphsStayApart) {
  const std::pair<const char*, TPlaceForText> places[] = {
      {"empty line", {}},
      {"beginning", {.HasTextBehind = true}},
      {"sentence", {.HasTextBefore = true, .HasTextBehind = true}},
      {"end", {.HasTextBefore = true}},
      {"behind a blank", {.HasTextBefore = true, .IsBehindBlank = true}},
      {"word selected", {.HasTextBefore = true, .HasTextBehind = true, .WasText = true}},
      {"paragraph selected", {.WasText = true}},
  };
  const struct {
    const char* What;
    TComingText Text;
    std::string_view Joins;  // by place
  } cases[] = {
      {"words", {.IsSingle = true}, "1111111"},
      {"words of a heading", {.IsSingle = true, .Kind = mkHeading}, "1111111"},
      {"a paragraph", {.IsSingle = true, .HasMark = true}, "0010110"},
      {"one of another program", {.IsSingle = true, .HasMark = true, .IsFromElsewhere = true}, "1011111"},
      {"a heading", {.IsSingle = true, .HasMark = true, .Kind = mkHeading}, "0000010"},
      {"an item", {.IsSingle = true, .HasMark = true, .Kind = mkItem}, "0000010"},
      {"the end of one", {.IsSingle = true, .HasMark = true, .Kind = mkItem, .FirstIsPart = true}, "1111111"},
      {"several", {.HasMark = true}, "0000000"},
      {"several, up to the last letter", {}, "0000000"},
  };
  for (const auto& [what, text, joins] : cases) {
    for (size_t i = 0; i < joins.size(); i++)
      EXPECT_EQ(AreWords(text, places[i].second), joins[i] == '1') << what << ", " << places[i].first;
  }
}

TEST(Seams, WhatIsEmptyGivesItsLookToNothingButAnItemToText) {
  for (const TParKind behind : {mkText, mkHeading, mkItem, mkBreak}) {
    EXPECT_FALSE(LooksAsBehind(mkText, true, behind));
    EXPECT_TRUE(LooksAsBehind(mkText, false, behind));
    EXPECT_TRUE(LooksAsBehind(mkHeading, false, behind));
    EXPECT_EQ(LooksAsBehind(mkItem, false, behind), behind == mkHeading || behind == mkBreak);
  }
}
