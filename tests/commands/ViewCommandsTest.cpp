// Commands that change how a document is shown leave the reader where he was.
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "ui/CommandIds.h"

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
    EXPECT_EQ(Doc.Pages[0]->HeaderBox != nullptr,
              id != cmDraftView && id != cmPlainDraftView && !(ViewOptions.Flags & voHideWhiteSpace))
        << id;
  }
}

TEST_F(CommandTest, TheHorizontalBarIsOfferedOnlyForAPageThatDoesNotFit) {
  Open();
  EXPECT_FALSE(IsCommandEnabled(cmHorizontalScrollBar));
  ExecuteParamCommand(cmSetZoom, {.Value = 200});
  const int32_t height = Form->ViewRect.bottom;
  ASSERT_TRUE(ExecuteCommand(cmHorizontalScrollBar));
  EXPECT_GT(Form->ViewRect.bottom, height);
  ExecuteCommand(cmHorizontalScrollBar);
  ExecuteCommand(cmZoomPageWidth);
  EXPECT_FALSE(IsCommandEnabled(cmHorizontalScrollBar));
}

TEST_F(CommandTest, TheFirstSpotAsksForItsOptionsOnce) {
  Open();
  int asked = 0;
  CommandHost.EditSpotOptions = [&](uint16_t&, int32_t&) { return asked++, false; };
  ViewOptions.Spotlight |= soNeverAsked;
  ExecuteCommand(cmSpot);
  EXPECT_FALSE(Doc.SpotMode);
  ExecuteCommand(cmSpot);
  EXPECT_TRUE(Doc.SpotMode);
  EXPECT_EQ(asked, 1);
}
