// Margins, indents, tab stops and columns on the rulers.
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/docwindow/Window.h"
#include "tests/helpers/Answers.h"
#include "ui/docwindow/rulers/Ruler.h"

namespace {

// Sets the shared settings before a window exists and finds things on the rulers by what the mouse
// would hit there, so the tests name zones and not pixels. Distances are in pixels and results in
// twips: at 96 dpi a pixel is 15 twips, and in centimetres a drag of 38 pixels, 570 twips, comes
// out as 567, one centimetre.
class RulersTest : public DocFormTest {
 protected:
  void SetUp() override {
    NormalControls.HorizontalRuler = NormalControls.VerticalRuler = true;
    GeneralOptions.Measurements = muCentimetres;
    CurrentTabKind = tkLeft;
  }
  void TearDown() override { NormalControls = {}; }

  void OpenA4() {
    TPageSetup& page = Doc.Sections[0]->PageSetup;
    page.Width = 11906;
    page.Left = page.Right = 1417;
    Open();
    Doc.SelectionChanged();
  }
  // Brings the rulers up to date before each search, so callers ask again after every change. The
  // search ends only at a ruler of the wanted direction, which must therefore be shown, as SetUp
  // asks.
  TRuler& Ruler(bool vertical = false) {
    Form->UpdateRulers();
    for (int i = 0;; i++) {
      auto* ruler = dynamic_cast<TRuler*>(Form->GetControl(i));
      if (ruler && ruler->Vertical == vertical) return *ruler;
    }
  }
  TRulerFace Face() { return TRulerFace(Ruler().GetState()); }
  // Goes through the ruler column by column and gives the leftmost point of the zone. A zone that
  // isn't found fails the test and gives {0, 0}.
  POINT Find(TRulerZone zone, bool vertical = false) {
    const TRuler& ruler = Ruler(vertical);
    const TRulerFace face(ruler.GetState());
    for (int x = 0; x < ruler.GetWidth(); x++) {
      for (int y = 0; y < ruler.GetHeight(); y++) {
        if (face.HitTest({x, y}).Zone == zone) return {x, y};
      }
    }
    ADD_FAILURE() << "no zone " << int{zone};
    return {};
  }
  void Drag(TRulerZone zone, int x, int y = 0, bool vertical = false) {
    const POINT from = Find(zone, vertical);
    User.Drag(Ruler(vertical).GetHandle(), from, {from.x + x, from.y + y});
    Run();
  }
  const TTabTable& Tabs() { return TabManager->GetTable(Doc.Pars[0]->Format[ppTabs]); }
};

TEST_F(RulersTest, TheHangingMarkerLeavesTheFirstLineWhereItIs) {
  TDocBuilder(Doc).Par(u"texte", {{ppLeftIndent, 567}});
  OpenA4();
  // Taking hold of a marker and letting it go in place must leave no step to undo.
  Drag(rzHangingIndent, 0);
  EXPECT_FALSE(Doc.CanUndo());
  Drag(rzHangingIndent, 38);
  EXPECT_EQ(Doc.Pars[0]->Format[ppLeftIndent], 1134);
  // The left indent grows from 567 to 1134, so the first line needs -567 to stay at 567. Both
  // changes make one step to undo.
  EXPECT_EQ(Doc.Pars[0]->Format[ppFirstIndent], -567);
  EXPECT_EQ(Doc.UndoSteps.size(), 1u);
}

TEST_F(RulersTest, AMarginStopsBeforeTheOtherAndEscapeLeavesIt) {
  TDocBuilder(Doc).Par(u"texte", {{ppLeftIndent, 567}});
  OpenA4();
  const POINT edge = Find(rzLeftMarginEdge);
  User.MoveTo(Ruler().GetHandle(), edge);
  User.Press();
  User.MoveTo(Ruler().GetHandle(), {edge.x + 100, edge.y});
  User.Key(VK_ESCAPE);
  User.Release();
  Run();
  EXPECT_FALSE(Doc.CanUndo());
  EXPECT_EQ(Ruler().GetState().PageSetup.Left, 1417);
  Drag(rzLeftMarginEdge, 700);
  // 700 pixels would lead past the right margin, which begins at 11906 - 1417 = 10489. The left
  // one stops 180 twips before it.
  EXPECT_EQ(Doc.Sections[0]->PageSetup.Left, 10309);
  const int32_t top = Doc.Sections[0]->PageSetup.Top;
  Drag(rzTopMarginEdge, 0, 38, true);
  EXPECT_NEAR(Doc.Sections[0]->PageSetup.Top, top + 567, 40);
}

TEST_F(RulersTest, OnAMirroredPageTheLeftBoundarySetsTheRightMargin) {
  TDocBuilder(Doc).Pars(90, u"texte", {{ppLeftIndent, 567}});
  Doc.Sections[0]->PageSetup.MirrorMargins = 1;
  OpenA4();
  Doc.SetCaretAt(80, 0);
  ASSERT_EQ(Doc.Caret.Page, 1);
  Drag(rzLeftMarginEdge, 38);
  EXPECT_EQ(Doc.Sections[0]->PageSetup.Left, 1417);
  // On the second page the margins change sides, so the boundary on the left belongs to Right:
  // 1417 + 567 = 1984.
  EXPECT_EQ(Doc.Sections[0]->PageSetup.Right, 1984);
}

TEST_F(RulersTest, TabStopsComeWithAClickAndGoWhenDraggedOff) {
  TDocBuilder(Doc).Par(u"texte");
  OpenA4();
  const auto click = [&](POINT point) {
    User.Click(Ruler().GetHandle(), point);
    Run();
  };
  // A click in the corner changes the kind of the next tab stop, and the stop set after it has to
  // be of that kind.
  click({10, 10});
  click({Face().PlaceOf(1701), 8});
  ASSERT_EQ(Tabs().Count(), 1);
  EXPECT_EQ(Tabs()[0].Position, 1701);
  EXPECT_EQ(Tabs()[0].Kind, CurrentTabKind);
  EXPECT_NE(CurrentTabKind, tkLeft);
  Drag(rzTabStop, 38);
  EXPECT_EQ(Tabs()[0].Position, 2268);
  // 80 pixels down is off the ruler, which removes the stop.
  Drag(rzTabStop, 0, 80);
  EXPECT_EQ(Tabs().Count(), 0);

  TTabTable full;
  for (int i = 1; i <= TTabTable::MaxStops; i++) full.AddStop(100 * i, tkLeft);
  SetTabStops(Doc, full);
  const TAnswers answers({});
  click({Face().PlaceOf(8000), 8});
  EXPECT_EQ(answers.Asked, std::vector<std::string>{"Taquets de tabulation trop nombreux."});
}

TEST_F(RulersTest, TheGapBetweenColumnsIsDragged) {
  TDocBuilder(Doc).Par(u"texte", {{ppRightIndent, 567}});
  Doc.Sections[0]->Format.ColumnCount = 2;
  OpenA4();
  Drag(rzColumnEnd, -19);
  // Dragging one edge by 19 pixels, 285 twips, widens the gap on both sides, as the columns stay
  // equally wide: about 567 in all, added to 720.
  EXPECT_NEAR(Doc.Sections[0]->Format.ColumnSpacing, 720 + 567, 75);
}

TEST_F(RulersTest, TypingDoesNotRepaintAnUnchangedRuler) {
  TDocBuilder(Doc).Par(u"texte");
  OpenA4();
  Ruler();
  // Lets the first painting pass before the counter is attached.
  Run();
  int paintings = 0;
  Ruler().OnAfterPaint = [&](TWinControl*, HDC) { paintings++; };
  Type(u"encore du texte");
  Ruler();
  Run();
  EXPECT_EQ(paintings, 0);
  Doc.Do.FormatParagraphs({{ppLeftIndent, 567}});
  Ruler();
  Run();
  // The new indent moves a marker, so the ruler is painted again, and only once.
  EXPECT_EQ(paintings, 1);
}

}  // namespace
