// Headings are moved and deleted with what belongs to them.
#include "editing/places/Outline.h"

#include <gtest/gtest.h>

#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DocBuilder.h"

namespace {

class HeadingsTest : public testing::Test {
 protected:
  // A digit is a heading of that level, "T" a table, "S" a section break, any other letter body text.
  void Write(std::u16string_view pars) {
    TDocBuilder builder(Doc);
    for (const char16_t& c : pars) {
      if (c == u'T') builder.Row({u"T"});
      if (c == u'S') builder.SectionBreak(sbNextPage, u"S");
      if (c != u'T' && c != u'S') builder.Par({&c, 1}, {{ppOutlineLevel, c <= u'9' ? c - u'1' : BodyText}});
    }
  }
  TOutline Choose(std::vector<int> indexes, int deepest = 8) {
    Headings = ListHeadings(Doc);
    TOutline outline(Doc, Headings, deepest);
    outline.SelectOnly(-1);
    for (const int index : indexes) outline.SetSelected(index, true);
    return outline;
  }
  std::u16string Text() {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      if (!Doc.IsRowEnd(par)) text += Doc.GetParLength(par) > 1 ? Doc.Pars[par]->GetChar(0) : u'_';
    }
    return text;
  }

  TDocEditing Doc;
  std::vector<THeading> Headings;
};

TEST_F(HeadingsTest, AFoldedHeadingMovesWithItsBranchAnUnfoldedOneWithItsBody) {
  Write(u"1a2b1c");
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Text(), u"2b1c1a");
  EXPECT_EQ(Doc.Caret.Par, 4);
  Doc.Undo();
  TOutline outline = Choose({0});
  outline.SetFolded(0, true);
  outline.MoveBefore(-1);
  EXPECT_EQ(Text(), u"1c1a2b");
  EXPECT_EQ(Choose({}).GetRows().size(), 2u) << "it is still folded";
  Doc.Undo();
  EXPECT_EQ(Text(), u"1a2b1c");
  Choose({0}).MoveBefore(2);
  EXPECT_FALSE(Doc.CanUndo()) << "it is there already";
}

TEST_F(HeadingsTest, SeveralHeadingsComeTogether) {
  Write(u"1a1b1c1d1e");
  Choose({0, 4}).MoveBefore(2);
  EXPECT_EQ(Text(), u"1b1a1e1c1d");
}

TEST_F(HeadingsTest, TheTextStillEndsWithAParagraph) {
  Write(u"1T1S1c");
  Choose({0}).MoveBefore(-1);
  EXPECT_EQ(Text(), u"1S1c1T_");
  Doc.Undo();
  Choose({2}).MoveBefore(0);
  EXPECT_EQ(Text(), u"1c1T1S_");
  EXPECT_EQ(Doc.Sections.size(), 2u);
}

TEST_F(HeadingsTest, AChapterInColumnsKeepsThemForItself) {
  Write(u"1aS1bS1c1d1e");
  Doc.Sections[1]->Format.ColumnCount = 2;
  const auto columns = [&] {
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) {
      if (Doc.GetSection(par)->Format.ColumnCount == 2)
        text += Doc.GetParLength(par) > 1 ? Doc.Pars[par]->GetChar(0) : u'_';
    }
    return text;
  };
  for (const auto& [before, text] : {std::pair(3, u"1aS1c1bS1d1e"), {-1, u"1aS1c1d1e1bS_"}, {0, u"1bS1aS1c1d1e"}}) {
    Choose({1}).MoveBefore(before);
    EXPECT_EQ(Text(), text);
    EXPECT_EQ(columns(), u"1bS");
    Doc.Undo();
    EXPECT_EQ(columns(), u"1bS");
    EXPECT_EQ(Doc.Sections.size(), 3u);
  }
}

TEST_F(HeadingsTest, WithOneLevelShownTheNextChapterIsSpared) {
  Write(u"1a2b1c");
  Choose({0}, 0).Delete(true);
  EXPECT_EQ(Text(), u"1c");
}

TEST_F(HeadingsTest, AMoveCutsNoTable) {
  TDocBuilder(Doc).Par(u"1", {{ppOutlineLevel, 0}}).Row({u"a", u"b"}).Par(u"c");
  Doc.Do.FormatParagraphs(Doc.GetParRange(2), {{ppOutlineLevel, 0}});
  Doc.ClearUndo();
  const TAnswers answers({});
  Choose({0}).MoveBefore(-1);
  Choose({1}).MoveBefore(0);
  EXPECT_EQ(answers.Asked.size(), 2u);
  EXPECT_FALSE(Doc.CanUndo());
}

}  // namespace
