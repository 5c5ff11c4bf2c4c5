// The page of the headings, under mouse and keys.
#include "foundation/settings/ViewOptions.h"
#include "ui/board/pages/HeadingsPage.h"

#include "commands/Commands.h"
#include "editing/Actions.h"
#include "tests/shell/ShellTest.h"
#include "ui/ViewCommandIds.h"

namespace {

// Opens a document of six paragraphs, of which 0, 2 and 4 are headings and 1, 3 and 5 their body.
// Unfolded, the map therefore has three rows: Un, Sous below it, and Deux. The tests act on the
// map with mouse and keys or on the document with commands, and call Wait so that the other side
// can follow.
class HeadingsPageTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    Documents.OpenFile(WriteFile(
        "plan.rtf",
        R"({\rtf1\pard\outlinelevel0 Un\par\pard a\par\pard\outlinelevel1 Sous\par\pard b\par\pard\outlinelevel0 Deux\par\pard c\par})"));
    Doc = Documents.Active;
    // The page exists only once its pane is shown, so the pointer is fetched after this and
    // checked before a test uses it.
    ShowPaneOnItsBoard(pnHeadings);
    Wait();
    Map = ShownPage<THeadingsPage>(pnHeadings);
    ASSERT_TRUE(Map);
  }
  void TearDown() override {
    // The view options are global, so the board is switched off again for the tests that follow.
    ViewOptions.ControlBoardShown = false;
    ShellTest::TearDown();
  }
  // A point well to the right in the row, away from the fold mark, which is hit at x = 9.
  POINT Row(int row) { return {70, Map->GetList().GetItemRect(row).top + 5}; }
  // Drags a row by x and y pixels from the point that Row gives.
  void Drag(int row, int x, int y) {
    User.Drag(Map->GetList().GetHandle(), Row(row), {Row(row).x + x, Row(row).y + y});
    Wait();
  }

  TDoc* Doc;
  THeadingsPage* Map;
};

TEST_F(HeadingsPageTest, ItFollowsTheCaretAndLeadsIt) {
  EXPECT_EQ(Map->GetAsText(), u"Un\r\n\tSous\r\nDeux");
  Doc->SetCaretAt(3, 0);
  Wait();
  // Paragraph 3 is body text under Sous, so the row of that heading is chosen.
  EXPECT_EQ(Map->GetList().GetSelection(), std::vector{1});
  User.Click(Map->GetList().GetHandle(), Row(2));
  // The click has put the caret before the heading and the focus into the text, so what is typed
  // lands there.
  User.Type(u"Les ");
  Wait();
  EXPECT_EQ(Map->GetAsText(), u"Un\r\n\tSous\r\nLes Deux");
  Doc->SelectStory();
  Doc->Do.DeleteText(Doc->Selection);
  User.Click(Map->GetList().GetHandle(), Row(2));  // before the map has heard of it
  Wait();
  EXPECT_LE(Map->GetList().GetCount(), 1);
}

TEST_F(HeadingsPageTest, KeysChooseAndFoldAHeadingPressItsButtonsAndGoToIt) {
  Doc->SetCaretAt(3, 0);
  Map->GetList().SetFocus();
  // Each step goes on from the last, beginning at row 1, where the caret's heading is. Up goes to
  // Un, Left folds it and hides Sous, which leaves two rows, and Right brings the third back.
  const struct {
    WORD Key;
    int Rows, Chosen;
  } steps[] = {{VK_UP, 3, 0}, {VK_LEFT, 2, 0}, {VK_RIGHT, 3, 0}, {VK_END, 3, 2}, {VK_UP, 3, 1}};
  for (const auto& [key, rows, chosen] : steps) {
    User.Key(key);
    Wait();
    EXPECT_EQ(Map->GetList().GetCount(), rows) << key;
    EXPECT_EQ(Map->GetList().GetSelection(), std::vector{chosen}) << key;
  }
  User.Key(VK_TAB);
  User.Key(VK_RETURN);  // the first of them: a level up
  Wait();
  EXPECT_EQ(Map->GetAsText(), u"Un\r\nSous\r\nDeux");
  Map->GetList().SetFocus();
  User.Key(VK_END);
  User.Key(VK_RETURN);
  User.Type(u"Les ");
  Wait();
  EXPECT_EQ(Map->GetAsText(), u"Un\r\nSous\r\nLes Deux");
}

TEST_F(HeadingsPageTest, HeadingsAreDraggedDownAndSideways) {
  const std::u16string before = TextOf(*Doc);
  User.Click(Map->GetList().GetHandle(), {9, Row(0).y});
  Wait();
  ASSERT_EQ(Map->GetList().GetCount(), 2);
  // Two row heights down is past Deux. Un is folded at this point, so Sous must travel with it, as
  // unfolding the map then shows.
  Drag(0, 0, 2 * Map->GetList().RowHeight);
  EXPECT_EQ(Map->GetAsText(), u"Deux\r\nUn");
  ExecuteCommand(cmUnfoldMap);
  EXPECT_EQ(Map->GetAsText(), u"Deux\r\nUn\r\n\tSous");
  Doc->Undo();
  Wait();
  // A single undo must take back the whole move.
  EXPECT_EQ(TextOf(*Doc), before);

  ExecuteCommand(cmUnfoldMap);
  Drag(1, -60, 0);
  EXPECT_EQ(Map->GetAsText(), u"Un\r\nSous\r\nDeux") << "no higher than the first level";
  EXPECT_FALSE(IsCommandEnabled(cmPromoteHeadings));
  EXPECT_TRUE(ExecuteCommand(cmDeleteHeadingsWithBody));
  // Sous goes with its one paragraph of body, so four of the six are left.
  EXPECT_EQ(Doc->Pars.Count(), 4);
}

TEST_F(HeadingsPageTest, AHeadingThatComesUnderAFoldedOneStaysChosen) {
  ExecuteCommand(cmFoldMap);
  Wait();
  User.Click(Map->GetList().GetHandle(), Row(1));
  Wait();
  ASSERT_TRUE(ExecuteCommand(cmDemoteHeadings));
  Wait();
  // Deux moves below Un, which was folded. Un has to unfold, or the chosen heading would vanish
  // from the map.
  EXPECT_EQ(Map->GetAsText(), u"Un\r\n\tSous\r\n\tDeux");
  EXPECT_EQ(Map->GetList().GetSelection(), std::vector{2});
}

TEST_F(HeadingsPageTest, FoldingAllHidesNoHeadingsThatComeLater) {
  ExecuteCommand(cmFoldMap);
  Wait();
  Doc->Do.FormatParagraphs(Doc->GetParRange(5), {{ppOutlineLevel, 1}});
  Wait();
  // Paragraph 5 becomes a heading below Deux after everything was folded. It is shown, while Sous
  // stays hidden under Un.
  EXPECT_EQ(Map->GetAsText(), u"Un\r\nDeux\r\n\tc");
}

TEST_F(HeadingsPageTest, WhatCannotGoDeeperSaysWhetherTheMapEndsThere) {
  for (const auto& [deepest, reason] : {std::pair(0, "affiche actuellement"), {8, "rétrogradés"}}) {
    ViewOptions.DocMapLvls = deepest;
    // Eight steps are enough to take a heading from level 0 to level 8, the deepest one tried
    // here.
    for (int i = 0; i < 8; i++) ExecuteCommand(cmDemoteHeadings);
    EXPECT_FALSE(IsCommandEnabled(cmDemoteHeadings));
    // The reason is read right after IsCommandEnabled, as it takes no command number of its own.
    // Levels count from 1 in the text and from 0 in the option, so 8 reads "de niveau 9".
    EXPECT_NE(GetDisabledReasonText().find("de niveau " + std::to_string(deepest + 1)), std::string::npos);
    EXPECT_NE(GetDisabledReasonText().find(reason), std::string::npos);
  }
}

TEST_F(HeadingsPageTest, SeveralChosenHeadingsStaySoUntilTheCaretMoves) {
  const auto chosen = [&] {
    Wait();
    return Map->GetList().GetSelection();
  };
  const auto choose = [&] {
    User.Click(Map->GetList().GetHandle(), Row(0));
    User.Click(Map->GetList().GetHandle(), Row(2), MouseButton::Left, KeyModifiers::Ctrl);
    EXPECT_EQ(chosen(), (std::vector{0, 2}));
  };
  choose();
  User.Type(u"x");
  // Typing leaves only the heading with the caret, whereas the commands below must keep both rows.
  EXPECT_EQ(chosen(), std::vector{2});
  choose();
  for (const int command : {cmDemoteHeadings, cmPromoteHeadings, cmSelectHeadings}) {
    ASSERT_TRUE(ExecuteCommand(command));
    EXPECT_EQ(chosen(), (std::vector{0, 2}));
  }
  Doc->SetCaretAt(3, 0);
  EXPECT_EQ(chosen(), std::vector{1});
}

TEST_F(HeadingsPageTest, WhatComesBackIsNotSelectedBesideTheCaret) {
  for (const int row : {0, 1}) {
    User.Click(Map->GetList().GetHandle(), Row(row));
    Wait();
    for (int i = 0; i < 2; i++) {  // the second time takes no more than the first
      ExecuteCommand(cmDeleteHeadingsWithBody);
      Wait();
      // Only the heading and its own body go, not the headings below it: for Un these are
      // paragraphs 0 and 1, for Sous 2 and 3. If undo left more selected than the one row, the
      // second round would delete more and the count would fall below four.
      EXPECT_EQ(Doc->Pars.Count(), 4);
      Doc->Undo();
      Wait();
      EXPECT_EQ(Map->GetList().GetSelection(), std::vector{row});
    }
    ExecuteCommand(cmHeadingsToBody);
    Wait();
    Doc->Undo();
    Wait();
    EXPECT_EQ(Map->GetList().GetSelection(), std::vector{row});
  }
}

}  // namespace
