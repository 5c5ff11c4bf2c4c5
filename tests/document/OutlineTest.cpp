#include <gtest/gtest.h>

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
  EXPECT_EQ(doc.GetCollapsedRanges(), (TRanges{{1, 4}}));
  EXPECT_TRUE(doc.IsParHidden(4));
  EXPECT_FALSE(doc.IsParHidden(0));
  EXPECT_TRUE(doc.IsParHidden(doc.GetStoryStart(stFootnotes)));
  EXPECT_EQ(doc.GetVisibleParBefore(3), 0);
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
