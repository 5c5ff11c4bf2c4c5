// The commands on section breaks, linked headers and drop caps.
#include "tests/commands/CommandWindow.h"

TEST_F(CommandTest, ASectionBreakIsInsertedChangedAndRemoved) {
  TDocBuilder(Doc).Par(u"Un. Deux.");
  Open();
  Doc.SetCaretAt(0, 4);
  EXPECT_FALSE(IsCommandEnabled(15650));
  ASSERT_TRUE(ExecuteCommand(3081));
  ASSERT_TRUE(ExecuteCommand(265));  // the second section lies on its side

  ExecuteCommand(7200);
  EXPECT_EQ(GetCheckState(7340), csOn);
  ASSERT_TRUE(ExecuteCommand(7340));
  EXPECT_EQ(GetCheckState(7340), csOff);
  ExecuteCommand(7340);  // nobody agrees to lose it
  EXPECT_EQ(GetCheckState(7340), csOff);
  ExecuteCommand(7200);

  Doc.SetCaretAt(0, 1);
  for (const int kind : {15653, 15652, 15650, 15651}) {
    ASSERT_TRUE(ExecuteCommand(kind));
    EXPECT_EQ(GetCheckState(kind), csOn);
  }
  for (const int join : {15641, 15642}) {
    ASSERT_TRUE(ExecuteCommand(join));
    EXPECT_EQ(Doc.Sections.size(), 1u);
    EXPECT_EQ(Doc.GetCaretPageSetup().Landscape, join == 15642);
    Doc.Undo();
  }
}

TEST_F(CommandTest, DropCapsKeepWhatTheDialogLeavesMixed) {
  TDocBuilder(Doc).Par(u"Un.").Par(u"Deux.");
  Open();
  for (const int par : {0, 1}) {
    CommandHost.EditDropCap = [&](TDropCapRequest& request, std::u16string_view) {
      return request.Lines = 2 + par, true;
    };
    Doc.SetCaretAt(par, 1);
    ASSERT_TRUE(ExecuteCommand(3595));
  }
  Doc.SelectStory();
  ExecuteCommand(15131);
  EXPECT_EQ(Doc.Selection.Count(), 2);
  CommandHost.EditDropCap = [](TDropCapRequest& request, std::u16string_view) { return request.Distance = 90, true; };
  ExecuteCommand(15130);
  for (const int par : {0, 1}) {
    EXPECT_EQ(Doc.Pars[par]->GetDropCap()->DropCap.Lines, 2 + par);
    EXPECT_EQ(Doc.Pars[par]->GetDropCap()->DropCap.Distance, 90);
  }
  ExecuteCommand(15132);
  EXPECT_EQ(Doc.FieldObjects.Count(), 0);
}
