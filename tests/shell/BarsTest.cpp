// The status bar, and where the toolbars lie.
#include "commands/Commands.h"
#include "commands/toolbars/CommandBarBand.h"
#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Units.h"
#include "shell/statusbar/StatusBar.h"
#include "tests/shell/ShellTest.h"
#include "ui/ParagraphCommandIds.h"

namespace {

POINT MiddleOf(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

}  // namespace

TEST_F(ShellTest, PanelsCountTheTextOrTheSelection) {
  // Bits 0 to 19 are set, one for each panel number as in 1u << pnPage below, so the panels read
  // here are switched on.
  const TValueScope all(ViewOptions.SBarPanels3, 0xFFFFFu);
  std::string rtf = "{\\rtf1\\margt1417 ";
  // A hundred paragraphs of three words give the 300 words expected below.
  for (int i = 0; i < 100; i++) rtf += "un deux trois\\par ";
  ASSERT_TRUE(Documents.OpenFile(WriteFile("mots.rtf", rtf + "}")));
  TDoc& doc = *ActiveDocument();
  TStatusBar& bar = *Form.StatusBar;
  Wait(1000);
  EXPECT_EQ(bar.GetPanelText(pnWords), "Mots : 300");
  EXPECT_EQ(bar.GetPanelText(pnModified), "");
  // \margt is given in twips. With the caret in the first line, the distance shown is the top
  // margin itself.
  EXPECT_EQ(bar.GetPanelText(pnLine), "à " + FormatMeasurement(1417) + "  Li. 1  Col. 1");
  // From behind "un " in paragraph 0 to behind "un" in paragraph 70 there are 2 + 69 * 3 + 1 = 210
  // words.
  doc.Select(0, 3, 70, 2);
  Wait(1000);
  EXPECT_EQ(bar.GetPanelText(pnWords), "Mots : 210");

  doc.SetViewMode(vmDraftPartial);
  doc.SetCaretAt(80, 4, INT32_MAX, cfClearSelection);
  User.Type(u"x");
  Wait();
  EXPECT_EQ(bar.GetPanelText(pnLine), "Li. 81   Col. 6");
  EXPECT_EQ(bar.GetPanelText(pnModified), "Modifié");
  doc.SetViewMode(vmPageLayout);
  GlobalOptions.ViewMode = vmPageLayout;

  bar.SetAlign(alNone);
  bar.SetWidth(500);
  // 500 pixels don't hold the whole set. A panel that is left out has a rectangle whose right edge
  // is 0.
  EXPECT_EQ(bar.GetPanelRect(pnWords).right, 0);
  EXPECT_GT(bar.GetPanelRect(pnPage).right, 0);
  EXPECT_NEAR(bar.GetPanelRect(pnColorMode).right, 500, 8);
}

TEST_F(ShellTest, WritingTargetCountsBeyondItsGoalAndDownAgain) {
  const TValueScope shown(ViewOptions.SBarPanels3, 1u << pnWritingTarget);
  TDoc& doc = *Documents.NewDocument();
  TStatusBar& bar = *Form.StatusBar;
  doc.Do.TypeText(u"déjà là ");
  Wait();
  // These inputs are queued before the click, so that they are waiting when the panel asks for the
  // goal. The number has to come before the Return that confirms it.
  User.Later([&] { User.Key(VK_SPACE); });
  User.Later([&] { User.Key(VK_TAB); });
  User.Later([&] { User.Type(u"10"); });
  User.Later([&] { User.Key(VK_RETURN); });
  User.Click(bar.GetHandle(), MiddleOf(bar.GetPanelRect(pnWritingTarget)));
  Wait();
  doc.Do.TypeText(u"a b c d ");
  doc.Select(0, 0, 0, 2);
  Wait(1000);
  // The two words that stood there before the goal was set don't count, and the selection of two
  // characters doesn't narrow the count.
  EXPECT_EQ(bar.GetPanelText(pnWritingTarget), "   4 mots sur 10   ");
  doc.ClearSelection();
  doc.Do.TypeText(u" e f g h i j k ");
  Wait(1000);
  // Seven more words make 4 + 7 = 11. The count isn't cut off at the goal.
  EXPECT_EQ(bar.GetPanelText(pnWritingTarget), "   11 mots sur 10   ");
  // One undo takes back the whole typed text, so the count falls straight to 4.
  doc.Undo();
  Wait(1000);
  EXPECT_EQ(bar.GetPanelText(pnWritingTarget), "   4 mots sur 10   ");

  ViewOptions.SBarPanels3 |= 1u << pnPage | 1u << pnWords;
  bar.SetAlign(alNone);
  // The bar ends where the panel ends, without room to spare. Even with no goal the panel has to
  // keep its place, or there would be nothing to click.
  bar.SetWidth(bar.GetPanelRect(pnWritingTarget).right);
  doc.WritingTarget = {};  // the next one is set there too
  Wait();
  EXPECT_GT(bar.GetPanelRect(pnWritingTarget).right, 0);
}

TEST_F(ShellTest, SliderSetsTheZoom) {
  TDoc& doc = *Documents.NewDocument();
  Wait();
  const RECT slider = Form.StatusBar->GetPanelRect(pnZoomSlider);
  const POINT middle = MiddleOf(slider);
  // The order matters, since the clicks start from the zoom that the one before left. Five pixels
  // from the right end one more step stays at 500, and five from the left end a step leads from
  // 100 to 90.
  const std::pair<int, int> clicks[] = {{slider.right - 22, 500},
                                        {slider.right - 5, 500},
                                        {slider.left + 21, 10},
                                        {middle.x, 100},
                                        {slider.left + 5, 90}};
  for (const auto& [x, zoom] : clicks) {
    User.Click(Form.StatusBar->GetHandle(), {x, middle.y});
    Wait();
    EXPECT_EQ(doc.Zoom, zoom) << x - slider.left;
  }
  // The press sets 500 from the 90 left by the last click. Without Escape, moving to the middle
  // would drag the zoom to 100.
  User.MoveTo(Form.StatusBar->GetHandle(), {slider.right - 22, middle.y});
  User.Press();
  User.Key(VK_ESCAPE);  // lets go of the thumb
  User.MoveTo(Form.StatusBar->GetHandle(), middle);
  User.Release();
  Wait();
  EXPECT_EQ(doc.Zoom, 500);
}

TEST_F(ShellTest, ToolbarsComeWithWhatTheCaretIsIn) {
  // The mask 0x3FFFFC00 covers bits 10 to 29. Toolbars with other bits are ignored, whatever their
  // state.
  constexpr uint32_t bullets = 1u << 16, table = 1u << 19, contextBars = 0x3FFFFC00;
  TDoc& doc = *Documents.NewDocument();
  // The comma makes the wait come first, so the mask is read after the toolbars have followed the
  // caret.
  const auto shown = [&] { return Wait(), Form.CommandBars->GetVisibleMask() & contextBars; };
  EXPECT_EQ(shown(), 0u);
  doc.Do.InsertTable(2, 2);
  EXPECT_EQ(shown(), table);
  ExecuteCommand(cmBullets);
  EXPECT_EQ(shown(), table | bullets);
}

TEST_F(ShellTest, ToolbarsLieAtTheirSideOrOverTheText) {
  // The options are scoped as a whole, because both ToolbarsSide and ToolbarsShown change below.
  const TValueScope options(ViewOptions, ViewOptions);
  TDocForm& window = Documents.FormOf(*Documents.NewDocument());
  TCommandBarBand& band = *Form.CommandBars;
  // 1 is the left side, 2 the right and 0 the top. The top comes last because the part with the
  // mouse needs the band there.
  for (const uint8_t side : {1, 2, 0}) {
    ViewOptions.ToolbarsSide = side;
    Form.UpdateUI();
    const POINT text = Form.ScreenToClient(window.GetClientOrigin());
    EXPECT_EQ(text.x, side == 1 ? band.GetThickness() : 0);
    EXPECT_EQ(text.y, side == 0 ? band.GetThickness() : 0);
    EXPECT_EQ(window.GetWidth(), Form.GetClientRect().right - (side ? band.GetThickness() : 0));
  }
  ViewOptions.ToolbarsShown = 2;
  Form.RequestUpdate();
  for (const int y : {300, 5, 300}) {
    User.MoveTo(Form.GetHandle(), {2, y});
    Wait();
    EXPECT_EQ(band.GetVisible(), y == 5);
    // The band shown for the mouse lies over the window, which keeps its place at the top of the
    // form.
    EXPECT_EQ(window.GetClientOrigin().y, Form.GetClientOrigin().y);
  }
}

TEST_F(ShellTest, WritingTimeComesBackWithTheFile) {
  const TValueScope all(ViewOptions.SBarPanels3, 0xFFFFFu);
  const std::u16string name = WriteFile("roman.rtf", "{\\rtf1 x\\par}");
  ASSERT_TRUE(Documents.OpenFile(name));
  // 3,725,000 ms are 3725 s, or 1 h 2 min 5 s. 7450 characters in that time make 7450 * 60 / 3725
  // = 120 a minute.
  ActiveDocument()->EditingTime = 3'725'000;
  ActiveDocument()->TypedChars = 7450;
  ActiveDocument()->SaveFile(name, dfRTF);
  // With the document closed, the figures below can only come from the file.
  Documents.CloseAll();
  ASSERT_TRUE(Documents.OpenFile(name));
  Wait();
  EXPECT_EQ(Form.StatusBar->GetPanelText(pnWritingTime), "01:02:05");
  EXPECT_EQ(Form.StatusBar->GetPanelText(pnWritingSpeed), "120 car./min");
}
