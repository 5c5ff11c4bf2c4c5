/*
 * Checks the rules by which incoming text meets the text around it: whether it joins as words or
 * stays a paragraph, whose look wins, and which replaced line lends its look to a new one. The
 * functions get plain values instead of a document, and the expected answers stand in tables or in
 * the loops themselves.
 */
#include "editing/text/Seams.h"

#include <gtest/gtest.h>

#include <string_view>
#include <utility>
#include <vector>

TEST(Seams, WordsJoinAndParagraphsStayApart) {
  const std::pair<const char*, TPlaceForText> places[] = {
      {"empty line", {}},
      {"beginning", {.HasTextBehind = true}},
      {"sentence", {.HasTextBefore = true, .HasTextBehind = true}},
      {"end", {.HasTextBefore = true}},
      {"behind a blank", {.HasTextBefore = true, .IsBehindBlank = true}},
      {"word selected", {.HasTextBefore = true, .HasTextBehind = true, .WasText = true}},
      {"paragraph selected", {.WasText = true}},
      {"parts of two selected", {.HasTextBefore = true, .HasTextBehind = true, .WasText = true, .WasInSeveral = true}},
  };
  const struct {
    const char* What;
    TComingText Text;
    // One digit for each entry of places, in that order, so a new place needs a digit in every
    // row. "00101100" says that a marked paragraph joins in a sentence, behind a blank and over a
    // selected word.
    std::string_view Joins;  // by place
  } cases[] = {
      {"words", {.IsSingle = true}, "11111111"},
      {"words of a heading", {.IsSingle = true, .Kind = mkHeading}, "11111111"},
      {"a paragraph", {.IsSingle = true, .HasMark = true}, "00101100"},
      {"one of another program", {.IsSingle = true, .HasMark = true, .IsFromElsewhere = true}, "10111111"},
      {"a heading", {.IsSingle = true, .HasMark = true, .Kind = mkHeading}, "00000100"},
      {"an item", {.IsSingle = true, .HasMark = true, .Kind = mkItem}, "00000100"},
      {"the end of one", {.IsSingle = true, .HasMark = true, .Kind = mkItem, .FirstIsPart = true}, "10111110"},
      {"several", {.HasMark = true}, "00000000"},
      {"several, up to the last letter", {}, "00000000"},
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
    // Of the kinds tried, an item is the one whose answer depends on what stands behind.
    EXPECT_EQ(LooksAsBehind(mkItem, false, behind), behind == mkHeading || behind == mkBreak);
  }
}

TEST(Seams, LinesLookLikeThoseThatTheyReplace) {
  const struct {
    int Lines, Replaced;
    // There are Lines + 1 entries. Five lines for three give 0, 1, 1, 1, 2: the ends keep theirs
    // and the surplus repeats the middle one.
    std::vector<int> Looks;  // the last one is of what stands behind
  } cases[] = {{1, 3, {0, 3}}, {2, 3, {0, 2, 3}}, {3, 3, {0, 1, 2, 3}}, {5, 3, {0, 1, 1, 1, 2, 3}}, {2, 1, {0, 0, 1}}};
  for (const auto& [lines, replaced, looks] : cases) {
    for (int line = 0; line <= lines; line++)
      EXPECT_EQ(FindReplacedLine(line, lines, replaced), looks[static_cast<size_t>(line)]) << lines << ", " << line;
  }
}
