/*
 * Checks which paragraphs a collapsed heading hides, and that the ranges a document remembers stay
 * right while it changes. The first two tests build small documents and ask about single
 * paragraphs. The last one makes random changes and compares the remembered ranges with ranges
 * found afresh.
 */
#include <gtest/gtest.h>

#include <random>

#include "tests/helpers/DocBuilder.h"

namespace {

struct TShownDoc : TDocModel {
  bool HasWindow() const override { return true; }
};

}  // namespace

TEST(Outline, ACollapsedHeadingHidesWhatStandsUnderIt) {
  TShownDoc doc;
  TDocBuilder b(doc);
  b.Par(u"Un", {{ppOutlineLevel, 0}, {ppCollapsed, 1}}).Text(u"texte").Note(u"cachée").Par();
  b.Par(u"Un.un", {{ppOutlineLevel, 1}, {ppCollapsed, 1}}).Row({u"a"}).Par(u"Deux", {{ppOutlineLevel, 0}}).Par(u"fin");
  using TRanges = std::vector<std::pair<int, int>>;
  // Paragraph 3 is the table cell and 4 the mark that ends its row. The collapsed heading at 2
  // adds no range of its own, as it lies within the outer one.
  EXPECT_EQ(doc.GetCollapsedRanges(), (TRanges{{1, 4}}));
  EXPECT_TRUE(doc.IsParHidden(4));
  EXPECT_FALSE(doc.IsParHidden(0));
  EXPECT_TRUE(doc.IsParHidden(doc.GetStoryStart(stFootnotes)));
  EXPECT_EQ(doc.GetVisibleParBefore(3), 0);
  // "Un" and its end mark are three characters, so position 3 is the end of the heading.
  EXPECT_EQ(doc.ClampToVisible({3, 0}), (TDocPos{0, 3}));
  EXPECT_TRUE(doc.CanCollapseHeading(5));
  EXPECT_FALSE(doc.CanCollapseHeading(6));
}

TEST(Outline, ACollapsedHeadingAlsoHidesWhatComesUnderItLater) {
  TShownDoc doc;
  TDocBuilder(doc).Par(u"Un", {{ppOutlineLevel, 0}, {ppCollapsed, 1}}).Par(u"Deux", {{ppOutlineLevel, 0}}).Par(u"fin");
  EXPECT_FALSE(doc.IsParHidden(1));
  doc.TakePars(1, 1);
  EXPECT_TRUE(doc.IsParHidden(1));
  doc.TakePars(1, 1);
  EXPECT_FALSE(doc.IsParHidden(0));
  doc.InsertPar(1, stMainText);
  EXPECT_TRUE(doc.IsParHidden(1));
}

TEST(Outline, WhatIsHiddenIsFoundAnewOnlyNearAChange) {
  // A fixed seed makes a failing step repeatable.
  std::mt19937 random(1);
  const auto number = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
  const auto makeLevel = [&](TPar& par) {
    par.Format.Set(ppOutlineLevel, number(3) ? BodyText : number(3));
    par.Format.Set(ppCollapsed, par.Format[ppOutlineLevel] < BodyText && number(2));
    par.Format.Set(ppInTable, number(9) == 0);
  };
  TShownDoc doc;
  for (int step = 0; step < 4000; step++) {
    const int count = doc.StoryCounts[stMainText], at = number(count);
    if (const int kind = number(3); kind == 0 && count > 1) {
      // At least one paragraph stays: with 5 paragraphs and at = 0, between 1 and 4 are taken.
      doc.TakePars(at, 1 + number(std::min(count - at, count - 1)));
    } else if (kind == 1 && count < 40) {
      TParList pars;
      for (int i = number(5); i >= 0; i--) makeLevel(*pars.Add(std::make_unique<TPar>(doc)));
      doc.InsertPars(number(count + 1), stMainText, std::move(pars));
    } else {
      makeLevel(*doc.Pars[at]);
      // The formats were set directly on the paragraph, so the document has to be told.
      doc.LevelsChanged(at, 1, 1);
    }
    if (number(3) == 0) continue;  // several changes before somebody asks
    const auto found = doc.GetCollapsedRanges();
    // The flag forces a full search, whose result must equal the copy taken before.
    doc.StateFlags.set(sfCollapsedRangesStale);
    ASSERT_EQ(found, doc.GetCollapsedRanges()) << step;
  }
}
