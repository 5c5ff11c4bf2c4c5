// Two panes on one document.
#include "foundation/settings/ViewOptions.h"
#include "tests/docwindow/Window.h"

namespace {

// Inside, the window is 604 pixels high: 600 for the panes and 4 for the bar. Ratios count in
// ten-thousandths, so a bar at 180 gives 180 / 600 = 3000. All paragraphs are alike, so offsets 4
// to 9 are "ligne" in each.
class SplitViewTest : public DocFormTest {
 protected:
  void SetUp() override {
    // Areas are compared by their heights, so the panes must lie one above the other before the
    // split is switched on.
    ViewOptions.Flags &= ~voSplitVertically;
    TDocBuilder(Doc).Pars(200, u"Une ligne de texte");
    Open();
    Form->SetClientHeight(604);
    Form->Split.Toggle();
    Run();
  }
  void TearDown() override { ViewOptions = {}; }
  TSplitView::TAreas Areas() { return Form->Split.Divide(Form->GetClientRect()); }
  // The click makes that pane the active one, so a second call leads back to the first pane.
  void ClickOtherPane() {
    User.Click(Form->GetHandle(), {300, Areas().Inactive.top + 50});
    Run();
  }
  // Both ends lie one pixel below the bar's top, which therefore lands exactly at the height asked
  // for.
  void DragBar(int to) {
    User.Drag(Form->GetHandle(), {300, Areas().Bar.top + 1}, {300, to + 1});
    Run();
  }
};

TEST_F(SplitViewTest, TheBarSharesTheRoom) {
  EXPECT_EQ(Form->Split.GetRatio(), 5000);
  DragBar(180);
  EXPECT_EQ(Form->Split.GetRatio(), 3000);
  EXPECT_EQ(Form->ViewRect.bottom, 180);
  ClickOtherPane();
  EXPECT_EQ(Form->ViewRect.bottom - Form->ViewRect.top, 420);
  // The ratio stops at a fifth and at four fifths, however far the bar is drawn.
  DragBar(2);
  EXPECT_EQ(Form->Split.GetRatio(), 2000);
  DragBar(600);
  EXPECT_EQ(Form->Split.GetRatio(), 8000);

  // Given up half way, it lies between the panes again.
  const RECT bar = Areas().Bar;
  User.MoveTo(Form->GetHandle(), {300, bar.top + 1});
  User.Press();
  User.MoveTo(Form->GetHandle(), {300, 200});
  Run();
  TControl* held = GetCaptureControl();
  ASSERT_TRUE(held);
  EXPECT_NE(held->GetTop(), bar.top);
  held->Perform(WM_CANCELMODE);
  EXPECT_EQ(held->GetTop(), bar.top);
  EXPECT_EQ(Form->Split.GetRatio(), 8000);
}

TEST_F(SplitViewTest, EachPaneKeepsItsViewAndItsSelectionFollowsTheText) {
  Doc.SetViewMode(vmDraftNoLayout);
  Doc.SetZoom(150);
  Doc.Select(MakeParFragment(150, 4, 9));
  Doc.SetCaretAt(150, 9);
  const int32_t scrolled = Doc.ScrollY;
  ClickOtherPane();
  EXPECT_EQ(Doc.ViewMode, vmPageLayout);
  EXPECT_EQ(Doc.Zoom, 100);
  EXPECT_EQ(Doc.ScrollY, 0);
  Type(u"a");
  Key(VK_RETURN);
  const TDocPos caret = Doc.Caret;
  // Refreshing brings the other pane up to date and must give the document back with the view and
  // caret of the active one.
  Form->Split.Refresh();
  EXPECT_EQ(Doc.ViewMode, vmPageLayout);
  EXPECT_EQ(Doc.Caret, caret);

  // This point is in the upper pane. The wheel makes that one active, which brings back its own
  // view; its selection is now one paragraph lower, 151, because of the Return typed above it.
  User.MoveTo(Form->GetHandle(), {300, 50});
  User.Wheel(-1);
  Run();
  EXPECT_EQ(Doc.ViewMode, vmDraftNoLayout);
  EXPECT_EQ(Doc.Zoom, 150);
  EXPECT_EQ(Doc.ScrollY, scrolled + 48);
  EXPECT_EQ(Doc.Selection[0], MakeParFragment(151, 4, 9));
}

TEST_F(SplitViewTest, TheFirstClickInTheOtherPanePlacesTheCaret) {
  ClickOtherPane();
  const THitInfo hit = Form->HitTest(300, Form->ViewRect.top + 50);
  // Were this the start of the text, the caret could be there without any click.
  EXPECT_GT(hit.Pos.Par + hit.Pos.Offset, 0);
  EXPECT_EQ(Doc.Caret, hit.Pos);
}

TEST_F(SplitViewTest, TheFirstClickInTheOtherPaneBeginsADoubleAndATripleClick) {
  // The point is worked out for the upper pane and moved down by the top of the lower one, which
  // shows the same lines.
  const POINT word{PointOf(1, 6).x, PointOf(1, 6).y + Areas().Inactive.top};
  User.DoubleClick(Form->GetHandle(), word);
  Run();
  EXPECT_EQ(Doc.Selection[0], MakeParFragment(1, 4, 9));
  User.Click(Form->GetHandle(), word);
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.GetParRange(1));
}

TEST_F(SplitViewTest, TheOtherCaretSurvivesTheLossOfAllText) {
  Doc.Select(MakeParFragment(150, 4, 9));
  Doc.SetCaretAt(150, 9);
  ClickOtherPane();
  Key('A', KeyModifiers::Ctrl);
  Key(VK_DELETE);
  // The upper pane still remembers paragraph 150, which is gone by now.
  Form->Split.Refresh();
  ClickOtherPane();
  EXPECT_FALSE(Doc.HasSelection());
  Type(u"x");
  EXPECT_EQ(Doc.GetRangeText(Doc.GetMainTextRange(), stPlain).substr(0, 1), u"x");
}

TEST_F(SplitViewTest, TheOtherPaneShowsEditsAndLeavesAHeaderOpen) {
  const auto picture = [&] {
    Form->Split.Refresh();
    Run();
    const Screenshot shot = TakeScreenshot(Form->GetHandle());
    return std::vector(shot.Pixels.end() - 250 * shot.Width, shot.Pixels.end());
  };
  const auto before = picture();
  EXPECT_TRUE(picture() == before);
  Doc.ToggleHeaderFooterEditing();
  Type(u"En-tête");
  EXPECT_FALSE(picture() == before);
  EXPECT_TRUE(Doc.EditedField);
  Type(u"!");
  EXPECT_EQ(Text(Doc.Caret.Par), u"En-tête!");
}

TEST_F(SplitViewTest, TextIsCarriedIntoTheOtherPane) {
  Doc.SetCaretAt(30, 0);
  // This must be asked while the upper pane is active, since points are worked out for the active
  // view.
  const POINT target = PointOf(29, 0);
  ClickOtherPane();
  Doc.Select(MakeParFragment(1, 0, 4));
  User.MoveTo(Form->GetHandle(), PointOf(1, 2));
  User.Press();
  User.MoveTo(Form->GetHandle(), {300, 100});
  User.MoveTo(Form->GetHandle(), target);
  User.Release();
  Run();
  EXPECT_EQ(Text(1), u"ligne de texte");
  EXPECT_EQ(Text(29), u"Une Une ligne de texte");
}

}  // namespace
