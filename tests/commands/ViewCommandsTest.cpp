// Commands that change how a document is shown leave the reader where he was.
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "ui/FileCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"

// The height of paragraph 400 is read again after the scroll, so each view is compared with where
// the line really landed.
TEST_F(CommandTest, AnotherViewShowsTheSameLineAtTheSameHeight) {
  TDocBuilder(Doc).Pars(600, u"Une ligne parmi six cents").HeaderFooter(hsHeader, u"Titre");
  Open();
  Doc.PaginateAll();
  Doc.ScrollToY(PointOf(400, 0).y - 12);
  const int32_t y = PointOf(400, 0).y;
  for (const int id : {cmWhiteSpace, cmWhiteSpace, cmDraftView, cmPlainDraftView, cmPageView}) {
    ASSERT_TRUE(ExecuteCommand(id));
    Run();
    EXPECT_NEAR(PointOf(400, 0).y, y, 2) << id;
    // What is expected comes from the flag as it stands after the command, so the same check
    // serves both states of the white space.
    EXPECT_EQ(Doc.Pages[0]->HeaderBox != nullptr,
              id != cmDraftView && id != cmPlainDraftView && !(ViewOptions.Flags & voHideWhiteSpace))
        << id;
  }
}

TEST_F(CommandTest, WhoLeavesThePreviewIsWhereHeWasBefore) {
  TDocBuilder(Doc).Pars(200, u"Le vent se lève");
  Open();
  Doc.SetCaretAt(30, 3);
  Doc.ScrollCaretIntoView(spMiddle);
  for (const int32_t selected : {0, 4}) {
    // From offset 3, four characters are "vent"; with 0 the selection is empty and the caret alone
    // marks the place.
    Doc.Select(30, 3, 30, 3 + selected);
    const TDocPos caret = Doc.Caret;
    const int32_t top = Doc.ScrollY;
    ExecuteCommand(cmPrintPreview);
    Key(VK_NEXT);
    Key(VK_NEXT);
    // Without this, a preview that ignored the keys would pass as well.
    EXPECT_GT(Doc.Caret.Par, 60);
    ExecuteCommand(cmPrintPreview);
    EXPECT_EQ(Doc.Caret, caret);
    EXPECT_EQ(Selected(), std::u16string(u"vent").substr(0, static_cast<size_t>(selected)));
    EXPECT_EQ(Doc.ScrollY, top);
    EXPECT_TRUE(Doc.IsCaretVisible());
  }
  // The place stays with its text.
  ExecuteCommand(cmPrintPreview);
  Doc.SetCaretAt(0, 0, 0, cfClearSelection);
  // A hundred paragraph ends typed before everything push paragraph 30 down to 130, and the
  // selection of the last pass must move along.
  Doc.Do.TypeText(std::u16string(100, u'\r'));
  ExecuteCommand(cmPrintPreview);
  EXPECT_EQ(Selected(), u"vent");
  EXPECT_EQ(Doc.Caret.Par, 130);
  EXPECT_TRUE(Doc.IsCaretVisible());
}

TEST_F(CommandTest, TheHorizontalBarIsOfferedOnlyForAPageThatDoesNotFit) {
  Open();
  EXPECT_FALSE(IsCommandEnabled(cmHorizontalScrollBar));
  ExecuteParamCommand(cmSetZoom, {.Value = 200});
  const int32_t height = Form->ViewRect.bottom;
  ASSERT_TRUE(ExecuteCommand(cmHorizontalScrollBar));
  // A higher view means that the bar was there and the command has hidden it.
  EXPECT_GT(Form->ViewRect.bottom, height);
  ExecuteCommand(cmHorizontalScrollBar);
  ExecuteCommand(cmZoomPageWidth);
  EXPECT_FALSE(IsCommandEnabled(cmHorizontalScrollBar));
}

TEST_F(CommandTest, TheFirstSpotAsksForItsOptionsOnce) {
  Open();
  int asked = 0;
  // Counts the call and answers no: the first spot does not start, yet the second command must not
  // ask again.
  CommandHost.EditSpotOptions = [&](uint16_t&, int32_t&) { return asked++, false; };
  ViewOptions.Spotlight |= soNeverAsked;
  ExecuteCommand(cmSpot);
  EXPECT_FALSE(Doc.SpotMode);
  ExecuteCommand(cmSpot);
  EXPECT_TRUE(Doc.SpotMode);
  EXPECT_EQ(asked, 1);
}
