#include "editing/text/Seams.h"

#include <gtest/gtest.h>

TEST(Seams, WordsJoinAndParagraphsStayApart) {
  constexpr TPlaceForText emptyLine{}, beginning{.HasTextBehind = true}, sentence{true, true, false},
      end{.HasTextBefore = true}, behindBlank{true, false, true};
  const struct {
    const char* What;
    TComingText Text;
    bool OnEmptyLine, AtBeginning, InSentence, AtEnd, BehindBlank;
  } cases[] = {
      {"words", {true, false, mkText}, true, true, true, true, true},
      {"words of a heading", {true, false, mkHeading}, true, true, true, true, true},
      {"a paragraph", {true, true, mkText}, false, false, true, false, true},
      {"a heading", {true, true, mkHeading}, false, false, false, false, false},
      {"an item", {true, true, mkItem}, false, false, false, false, false},
      {"several", {false, true, mkText}, false, false, false, false, false},
      {"several, up to the last letter", {false, false, mkText}, false, false, false, false, false},
  };
  for (const auto& [what, text, onEmptyLine, atBeginning, inSentence, atEnd, isBehindBlank] : cases) {
    EXPECT_EQ(AreWords(text, emptyLine), onEmptyLine) << what;
    EXPECT_EQ(AreWords(text, beginning), atBeginning) << what;
    EXPECT_EQ(AreWords(text, sentence), inSentence) << what;
    EXPECT_EQ(AreWords(text, end), atEnd) << what;
    EXPECT_EQ(AreWords(text, behindBlank), isBehindBlank) << what;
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
