// Commands that change how a document is shown leave the reader where he was.
#include "foundation/settings/SpotOptions.h"
#include "tests/commands/CommandWindow.h"

TEST_F(CommandTest, AnotherViewShowsTheSameLineAtTheSameHeight) {
  TDocBuilder(Doc).Pars(600, u"Une ligne parmi six cents").HeaderFooter(hsHeader, u"Titre");
  Open();
  Doc.PaginateAll();
  Doc.ScrollToY(PointOf(400, 0).y - 12);
  const int32_t y = PointOf(400, 0).y;
  for (const int id : {8110, 8110, 8100, 8102, 8101}) {
    ASSERT_TRUE(ExecuteCommand(id));
    Run();
    EXPECT_NEAR(PointOf(400, 0).y, y, 2) << id;
    EXPECT_EQ(Doc.Pages[0]->HeaderBox != nullptr, id != 8100 && id != 8102 && !(ViewOptions.Flags & voHideWhiteSpace))
        << id;
  }
}

TEST_F(CommandTest, TheHorizontalBarIsOfferedOnlyForAPageThatDoesNotFit) {
  Open();
  EXPECT_FALSE(IsCommandEnabled(6080));
  ExecuteParamCommand(206100, {.Value = 200});
  const int32_t height = Form->ViewRect.bottom;
  ASSERT_TRUE(ExecuteCommand(6080));
  EXPECT_GT(Form->ViewRect.bottom, height);
  ExecuteCommand(6080);
  ExecuteCommand(6170);
  EXPECT_FALSE(IsCommandEnabled(6080));
}

TEST_F(CommandTest, TheFirstSpotAsksForItsOptionsOnce) {
  Open();
  int asked = 0;
  CommandHost.EditSpotOptions = [&](uint16_t&, int32_t&) { return asked++, false; };
  ViewOptions.Spotlight |= soNeverAsked;
  ExecuteCommand(8120);
  EXPECT_FALSE(Doc.SpotMode);
  ExecuteCommand(8120);
  EXPECT_TRUE(Doc.SpotMode);
  EXPECT_EQ(asked, 1);
}
