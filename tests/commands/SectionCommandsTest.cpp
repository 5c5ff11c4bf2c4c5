// The commands on section breaks, linked headers and drop caps.
#include "document/view/SelectedSections.h"
#include "formats/paste/Copy.h"
#include "tests/commands/CommandWindow.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ViewCommandIds.h"

TEST_F(CommandTest, ASectionBreakIsInsertedChangedAndRemoved) {
  TDocBuilder(Doc).Par(u"Un. Deux.");
  Open();
  Doc.SetCaretAt(0, 4);
  // There is no break yet whose kind could be changed.
  EXPECT_FALSE(IsCommandEnabled(cmBreakContinuous));
  ASSERT_TRUE(ExecuteCommand(cmInsertNextPageBreak));
  ASSERT_TRUE(ExecuteCommand(cmOrientation));  // the second section lies on its side

  ExecuteCommand(cmHeaderFooter);
  // The header of a new section starts out linked to the one before. The first command parts them
  // without being refused; the second would link them again.
  EXPECT_EQ(GetCheckState(cmSameAsPrevious), csOn);
  ASSERT_TRUE(ExecuteCommand(cmSameAsPrevious));
  EXPECT_EQ(GetCheckState(cmSameAsPrevious), csOff);
  ExecuteCommand(cmSameAsPrevious);  // nobody agrees to lose it
  EXPECT_EQ(GetCheckState(cmSameAsPrevious), csOff);
  // Leaves the header again, so that what follows works on the body text.
  ExecuteCommand(cmHeaderFooter);

  // The first section ends with the break, so the caret stands there while its kind is changed.
  // Each kind has to replace the one before and show as checked.
  Doc.SetCaretAt(0, 1);
  for (const int kind : {cmBreakOddPage, cmBreakEvenPage, cmBreakContinuous, cmBreakNextPage}) {
    ASSERT_TRUE(ExecuteCommand(kind));
    EXPECT_EQ(GetCheckState(kind), csOn);
  }
  for (const int join : {cmRemoveBreakKeepPrevious, cmRemoveBreakKeepNext}) {
    ASSERT_TRUE(ExecuteCommand(join));
    EXPECT_EQ(Doc.Sections.size(), 1u);
    // Only the second section is landscape. Keeping the previous section's format leaves an
    // upright page, keeping the next one's a landscape page. Undo brings back both sections for
    // the second round.
    EXPECT_EQ(GetCaretPageSetup(Doc).Landscape, join == cmRemoveBreakKeepNext);
    Doc.Undo();
  }
}

TEST_F(CommandTest, DropCapsKeepWhatTheDialogLeavesMixed) {
  TDocBuilder(Doc).Par(u"Un.").Par(u"Deux.");
  Open();
  for (const int par : {0, 1}) {
    CommandHost.EditDropCap = [&](TDropCapRequest& request, std::u16string_view) {
      // The comma stores the lines and then returns true, as if the dialog had been accepted.
      // Paragraph 0 gets 2 lines and paragraph 1 gets 3, so that the two differ later.
      return request.Lines = 2 + par, true;
    };
    Doc.SetCaretAt(par, 1);
    ASSERT_TRUE(ExecuteCommand(cmInsertDropCap));
  }
  Doc.SelectStory();
  ExecuteCommand(cmSelectDropCap);
  EXPECT_EQ(Doc.Selection.Count(), 2);
  const int32_t last = Doc.GetLastOperationId();
  // The dialog is accepted with nothing altered, which must not start a new operation even though
  // the two drop caps differ.
  CommandHost.EditDropCap = [](TDropCapRequest&, std::u16string_view) { return true; };
  ExecuteCommand(cmDropCapFormat);
  EXPECT_EQ(Doc.GetLastOperationId(), last) << "nothing was changed";
  // Only the distance is set. The lines are mixed, 2 and 3, and each drop cap must keep its own
  // number.
  CommandHost.EditDropCap = [](TDropCapRequest& request, std::u16string_view) { return request.Distance = 90, true; };
  ExecuteCommand(cmDropCapFormat);
  for (const int par : {0, 1}) {
    EXPECT_EQ(Doc.Pars[par]->GetDropCap()->DropCap.Lines, 2 + par);
    EXPECT_EQ(Doc.Pars[par]->GetDropCap()->DropCap.Distance, 90);
  }
  ExecuteCommand(cmDeleteDropCap);
  EXPECT_EQ(Doc.FieldObjects.Count(), 0);
}

TEST_F(CommandTest, NothingPartsADropCapFromItsWord) {
  TDocBuilder(Doc).Par(u"Un.").Par(u"Voici").Par(u"Voila").Par(u"Fin.");
  Open();
  for (const int par : {1, 2}) {
    Doc.SetCaretAt(par, 0);
    Doc.Do.FormatDropCaps({}, {dpDropped, 2, 0, {}});
  }
  const std::function<void()> edits[] = {
      [] { ExecuteCommand(cmInsertParagraph); },
      [] { ExecuteCommand(cmInsertPageBreak); },
      [] { ExecuteCommand(cmInsertNextPageBreak); },
      [&] { Doc.Do.InsertTable(1, 1); },
      [&] { Doc.Do.ApplySectionFormat(apFromHere, TSectionFormat{.ColumnCount = 2}); },
      [&] { Paste(Doc, TPasteData::FromText(u"Deux.\r\n")); },
      [&] {
        // The selection runs from behind the first letter of "Voici" to behind that of "Voila", so
        // both of its ends would cut a drop cap from its word.
        Doc.Selection = TCompoundFragment(MakeFragment(1, 1, 2, 1));
        Doc.SelectionChanged();
        Doc.Do.ApplySectionFormat(apSelection, TSectionFormat{.ColumnCount = 2});
      },
  };
  for (const auto& edit : edits) {
    Doc.SetCaretAt(1, 1);  // where the first line begins
    edit();
    // Without this check an edit that did nothing would pass, as both words would still be whole.
    EXPECT_TRUE(Doc.StateFlags[sfActionChanged]);
    int whole = 0;
    // A word is whole when its paragraph has a drop cap and a length of 6, five letters and the
    // end mark. All paragraphs are searched because the edits shift their numbers.
    for (int par = 0; par < Doc.Pars.Count(); par++) whole += Doc.Pars[par]->GetDropCap() && Doc.GetParLength(par) == 6;
    // The difference of the pointers is the index of the failing edit, counted from 0.
    EXPECT_EQ(whole, 2) << &edit - edits;
    Doc.Undo();
  }
}
