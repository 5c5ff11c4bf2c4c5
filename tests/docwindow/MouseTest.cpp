// The mouse beyond plain clicks, and what stays in place when the view changes.
#include <random>

#include "document/model/FieldTypes.h"
#include "document/view/ReadingPlace.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/docwindow/Window.h"

namespace {

constexpr KeyModifiers Ctrl = KeyModifiers::Ctrl;

}  // namespace

TEST_F(DocFormTest, ADragGoesOnBesideThePage) {
  TDocBuilder(Doc).Pars(10, u"Une ligne");
  Open();
  // The drag ends 5 pixels from the window's left edge, where a click would select lines. As it
  // began in the text, it goes on by characters and reaches the beginning of paragraph 2.
  User.Drag(Form->GetHandle(), PointOf(5, 3), {5, PointOf(2, 0).y});
  Run();
  EXPECT_EQ(Doc.Selection[0], (TFragment{{2, 0}, {5, 3}}));
}

TEST_F(DocFormTest, ADragFromANumberSelectsText) {
  TDocBuilder(Doc).Pars(2, u"Un point");
  Open();
  Doc.SelectStory();
  Doc.Do.ApplyAutoList(TAutoList());
  Doc.ClearSelection();
  Run();
  // Measured after Run, since numbering moves the text. 10 pixels in front of the first letter
  // lies the number.
  const POINT number{PointOf(0, 0).x - 10, PointOf(0, 0).y};
  // A drag that stays within the number selects the number itself. The next one leaves it for the
  // text and has to clear that state.
  User.Drag(Form->GetHandle(), number, {number.x + 5, number.y});
  Run();
  EXPECT_TRUE(Doc.StateFlags[sfListNumberSelection]);
  User.Drag(Form->GetHandle(), number, PointOf(1, 2));
  Run();
  EXPECT_FALSE(Doc.StateFlags[sfListNumberSelection]);
  EXPECT_EQ(Doc.Selection[0], (TFragment{{0, 0}, {1, 2}}));
}

TEST_F(DocFormTest, ADoubleClickTakesTheCharacterUnderTheMouse) {
  TDocBuilder(Doc).Par(u"dit (Marie), __ puis");
  Open();
  // The offsets name the character to the right of them: 11 is the comma and not the bracket in
  // front of it, 14 the second underscore. 20 is the end of the line and takes the last word.
  const std::pair<int, const char16_t*> cases[] = {
      {5, u"Marie"}, {11, u","}, {14, u"__"}, {16, u"puis"}, {20, u"puis"}};
  for (const auto& [offset, expected] : cases) {
    // A click far away lets each case begin afresh, without the selection of the one before.
    User.Click(Form->GetHandle(), {500, 400});
    // One pixel to the right of the boundary, so that the mouse is over the character at offset
    // and not over the one in front.
    User.DoubleClick(Form->GetHandle(), {PointOf(0, offset).x + 1, PointOf(0, offset).y});
    Run();
    EXPECT_EQ(Selected(), expected);
  }
}

TEST_F(DocFormTest, ASectionBreakBehindALineIsInNobodysWay) {
  TDocBuilder(Doc).Par(u"avant").SectionBreak(sbContinuous).Par(u"ensuite");
  Open();
  // The break is paragraph 1 and shares the line of "avant" on the screen. A click to the right of
  // the text must find the end of paragraph 0 while the break is hidden, and the arrow keys pass
  // from 0 to 2 and back.
  const POINT inside = PointOf(0, 2), right{PointOf(0, 5).x + 100, inside.y}, left{PointOf(0, 0).x - 30, inside.y};
  const HWND window = Form->GetHandle();
  User.Click(window, inside);
  Run();
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 2}));
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret, (TDocPos{2, 2}));
  Key(VK_UP);
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 2}));
  User.Click(window, left);
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.GetParRange(0));
  User.Click(window, right);
  Run();
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 5}));
  ViewOptions.Flags |= voFormattingMarks;  // now the break can be seen there
  User.Click(window, right);
  Run();
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 0}));
  // The options are shared by the tests, so the flag has to go again.
  ViewOptions.Flags &= ~uint32_t{voFormattingMarks};
}

// Without it, its pages would look like those of the next section.
TEST_F(DocFormTest, ALineIsSelectedWithoutTheSectionBreakBehindIt) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"fin").Par(u"ensuite");
  Open();
  const POINT left{PointOf(0, 0).x - 30, PointOf(0, 0).y};
  User.Click(Form->GetHandle(), left);
  Run();
  // The break stands at offset 3, behind "fin". A single click in the margin takes the line and a
  // double click the paragraph, and both have to stop in front of it.
  EXPECT_EQ(Doc.Selection[0], MakeParFragment(0, 0, 3));
  User.DoubleClick(Form->GetHandle(), left);
  Run();
  EXPECT_EQ(Doc.Selection[0], MakeParFragment(0, 0, 3));
}

TEST_F(DocFormTest, CtrlAndADoubleClickKeepWhatIsSelected) {
  TDocBuilder(Doc).Par(u"Un mot. Deux mots. ");
  Open();
  // Tries a double click at every second pixel from the first full stop to 20 pixels behind the
  // last character. The range begins behind "Un", so that Ctrl can't be meant to take away that
  // word.
  for (POINT point = PointOf(0, 6); point.x < PointOf(0, 19).x + 20; point.x += 2) {
    Doc.Select(0, 0, 0, 2);
    User.KeyDown(VK_CONTROL);
    User.DoubleClick(Form->GetHandle(), point);
    User.KeyUp(VK_CONTROL);
    Run();
    EXPECT_TRUE(Doc.IsPosSelected({0, 0})) << point.x - PointOf(0, 0).x;
  }
}

TEST_F(DocFormTest, CtrlAddsColumnsAndTakesCellsAway) {
  TDocBuilder(Doc).Par(u"avant").Row({u"aaa", u"bbb", u"ccc"}).Row({u"ddd", u"eee", u"fff"}).Par(u"fin");
  Open();
  const HWND window = Form->GetHandle();
  // A point 40 pixels into the cell and 3 below its top edge, where a click selects the whole
  // column.
  const auto above = [&](int par) {
    const POINT corner = Form->DocToViewPixels(Doc.Pars[par]->Lines[0]->Box->GetCellBox()->GetAbsolutePixelPos({0, 0}));
    return POINT{corner.x + 40, corner.y + 3};
  };
  const auto cells = [&] {
    Run();
    std::u16string letters;
    for (const int par : {1, 2, 3, 5, 6, 7}) letters += Doc.IsPosSelected({par, 0}) ? Text(par).substr(0, 1) : u"";
    return letters;
  };
  User.Click(window, above(1));
  EXPECT_EQ(cells(), u"ad");
  // Ctrl above a column that is not selected adds it, from ad to acdf. On a selected cell it takes
  // away that cell, f, and above a wholly selected column the column, so that c remains.
  User.Click(window, above(3), MouseButton::Left, Ctrl);
  EXPECT_EQ(cells(), u"acdf");
  User.Click(window, PointOf(7, 2), MouseButton::Left, Ctrl);
  EXPECT_EQ(cells(), u"acd");
  User.Click(window, above(1), MouseButton::Left, Ctrl);
  EXPECT_EQ(cells(), u"c");
}

TEST_F(DocFormTest, AnAnchorIsCarriedWithoutItsShape) {
  TDocBuilder b(Doc);
  TShape* shape = b.FloatingShape(3000, 1500, wkSquare, {4000, 0, 7000, 1500});
  b.Pars(20, u"du texte");
  Open();
  // Copied before the drag. The place is compared afterwards, and the page and pixel rectangles
  // together give a point inside the shape.
  const RECT place = shape->Rect, page = shape->PlacedPage->PixelRect, rect = shape->GetPixelRect();
  // The shape is selected first, since its anchor mark is what the mouse takes hold of next.
  User.Click(Form->GetHandle(), Form->DocToViewPixels({page.left + rect.left + 50, page.top + rect.top + 50}));
  Run();
  RECT mark;
  ASSERT_TRUE(Doc.Pages[0]->GetAnchorMarkRect(*shape->AnchorPar, mark));
  User.Drag(Form->GetHandle(), Form->DocToViewPixels({mark.left + 3, mark.top + 3}), PointOf(12, 2));
  Run();
  EXPECT_EQ(shape->AnchorPar->GetIndex(), 12);
  // The anchor is now twelve paragraphs farther down, yet the shape's rectangle must be the same.
  // A single undo brings the anchor back.
  EXPECT_EQ(shape->Rect, place);
  Key('Z', Ctrl);
  EXPECT_EQ(shape->AnchorPar->GetIndex(), 0);
}

TEST_F(DocFormTest, ShiftAddsAShapeInPlaceOfTheTextAndCtrlBesideIt) {
  TDocBuilder b(Doc);
  b.Pars(3, u"avant");
  TShape* shape = b.FloatingShape(3000, 1500, wkSquare, {4000, 0, 7000, 1500});
  b.Pars(3, u"du texte");
  Open();
  const RECT page = shape->PlacedPage->PixelRect, rect = shape->GetPixelRect();
  // Each round begins with the word "avant" selected. Shift drops it for the shape, Ctrl keeps
  // both, and in either case the caret goes to the paragraph of the anchor.
  for (const KeyModifiers key : {KeyModifiers::Shift, Ctrl}) {
    User.DoubleClick(Form->GetHandle(), PointOf(0, 2));
    User.Click(Form->GetHandle(), Form->DocToViewPixels({page.left + rect.left + 50, page.top + rect.top + 50}),
               MouseButton::Left, key);
    Run();
    EXPECT_TRUE(Doc.SelectedShapes.Contains(shape));
    EXPECT_EQ(Doc.Caret.Par, shape->AnchorPar->GetIndex());
    EXPECT_EQ(Selected(), key == Ctrl ? u"avant" : u"");
  }
}

TEST_F(DocFormTest, OfPicturesOnEachOtherAClickTakesTheOneThatIsSeen) {
  TDocBuilder b(Doc);
  const auto add = [&](int32_t order, bool behind, RECT place) {
    TShape* shape = b.FloatingShape(3000, 3000, wkNone, place);
    shape->Props.ZOrder = order;
    shape->Props.SetProp(spBehindDocument, behind);
    return shape;
  };
  // The order of adding differs from ZOrder, so only the latter can decide. The background has the
  // highest number, 3, but lies behind the text and so beneath the other three.
  const TShape* middle = add(1, false, {3000, 1000, 6000, 4000});
  const TShape* top = add(2, false, {4000, 2000, 7000, 5000});
  const TShape* bottom = add(0, false, {3500, 1500, 6500, 4500});
  const TShape* background = add(3, true, {2000, 500, 8000, 6000});
  b.Par(u"texte");
  Open();
  const POINT text = Doc.GetLineOrigin(*Doc.Pars[0]->Lines[0]);
  for (const auto& [x, y, expected] :
       {std::tuple{5000, 3000, top}, {3700, 1700, middle}, {6200, 1700, bottom}, {2500, 3000, background}}) {
    User.Click(Form->GetHandle(),
               Form->DocToViewPixels({text.x + Doc.TwipsToPixelsX(x), text.y + Doc.TwipsToPixelsY(y)}));
    Run();
    ASSERT_EQ(Doc.SelectedShapes.Count(), 1);
    EXPECT_EQ(Doc.SelectedShapes[0], expected) << x;
  }
}

TEST_F(DocFormTest, AClickOnASelectedPictureLeavesItSelected) {
  TDocBuilder b(Doc);
  b.Text(u"ab").Shape(1500, 1500);
  b.Par(u"cd");
  Open();
  Doc.Select(Doc.GetParRange(0));
  const POINT left = PointOf(0, 2), right = PointOf(0, 3);
  for (const uint32_t dragging : {uint32_t{eoDragDrop}, uint32_t{0}}) {
    // The scope ends with each round and gives the option back its former value, also when the
    // test fails midway.
    const TValueScope<uint32_t> option(EditOptions.Flags, (EditOptions.Flags & ~uint32_t{eoDragDrop}) | dragging);
    // The first click narrows the selection from the paragraph to the picture at offset 2. The
    // second meets a picture that is already selected alone and must change nothing, with dragging
    // of text switched on or off.
    for (int i = 0; i < 2; i++) {
      User.Click(Form->GetHandle(), {(left.x + right.x) / 2, left.y});
      Run();
      EXPECT_EQ(Doc.Selection, TCompoundFragment(MakeCharFragment(0, 2)));
    }
  }
}

TEST_F(DocFormTest, AClickBesideASmallSelectedPictureGoesToTheText) {
  TDocBuilder b(Doc);
  // 210 twips are 14 pixels at 96 dpi, so the places next to the picture are only a few pixels
  // from its edges.
  b.Text(u"a").Shape(210, 210);
  b.Par(u"gluten").Par(u"L lait");
  Open();
  const POINT left = PointOf(0, 1), right = PointOf(0, 2);
  // One point is 4 pixels to the right of the picture in the same line, the other in the line
  // below. The picture is selected anew before each, so that both clicks have something to leave.
  for (const auto& [point, par] : {std::pair{POINT{right.x + 4, right.y}, 0}, {PointOf(1, 1), 1}}) {
    User.Click(Form->GetHandle(), {(left.x + right.x) / 2, left.y});
    Run();
    ASSERT_EQ(Doc.Selection, TCompoundFragment(MakeCharFragment(0, 1)));
    User.Click(Form->GetHandle(), point);
    Run();
    EXPECT_FALSE(Doc.HasSelection());
    EXPECT_EQ(Doc.Caret.Par, par);
  }
}

TEST_F(DocFormTest, ALineEndsInFrontOfItsPageBreak) {
  TDocBuilder(Doc).Par(u"avant").Text(u"fin").Special(scPageBreak).Par().Special(scPageBreak).Par().Par(u"suite");
  // Low pages, 4000 twips or about 267 pixels at 96 dpi, keep the text behind a break within reach
  // of a click.
  Doc.Sections[0]->PageSetup.Height = 4000;
  Open();
  // Paragraph 1 has its break behind "fin", at offset 3, and paragraph 2 begins with one, at 0.
  // The caret has to stop in front of it, as behind it the next page begins.
  for (const auto& [par, end] : {std::pair{1, 3}, {2, 0}}) {
    User.Click(Form->GetHandle(), {PointOf(par, end).x + 200, PointOf(par, end).y});
    Run();
    EXPECT_EQ(Doc.Caret, (TDocPos{par, end}));
    Doc.SetCaretAt(par, 0);
    Key(VK_END);
    EXPECT_EQ(Doc.Caret, (TDocPos{par, end}));
  }
  Doc.SetCaretAt(0, 5);
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 3}));
}

TEST_F(DocFormTest, OnlyAClickOnItsButtonFoldsAChapter) {
  TDocBuilder(Doc).Par(u"Titre", {{ppOutlineLevel, 0}, {ppSpaceBefore, 1000}}).Par(u"texte");
  Open();
  const TLine& line = *Doc.Pars[0]->Lines[0];
  const RECT button = Doc.GetCollapseButton(line);
  const POINT middle = Form->DocToViewPixels({(button.left + button.right) / 2, (button.top + button.bottom) / 2});
  const int top = Form->DocToViewPixels({0, Doc.GetLineOrigin(line).y}).y;
  // All three clicks have the x of the button, and only the last one its height: above the line
  // and just below its top nothing may fold. The click that folds comes last, because it changes
  // the state.
  for (const auto& [y, folded] : {std::pair<LONG, int>{top - 20, 0}, {top + 4, 0}, {middle.y, 1}}) {
    User.Click(Form->GetHandle(), {middle.x, y});
    Run();
    EXPECT_EQ(Doc.Pars[0]->Format[ppCollapsed] > 0, folded) << y;
  }
}

TEST_F(DocFormTest, FoldingAChapterBehindABreakLeavesTheCaretInItsHeading) {
  TDocBuilder(Doc).Special(scPageBreak).Par(u"Titre", {{ppOutlineLevel, 0}}).Par(u"texte");
  Open();
  Doc.SetCaretAt(0, 3);
  // The break at offset 0 fills the first line, so the heading with its button is the second,
  // Lines[1].
  const RECT button = Doc.GetCollapseButton(*Doc.Pars[0]->Lines[1]);
  Doc.ScrollToY(button.top - 100);
  User.Click(Form->GetHandle(),
             Form->DocToViewPixels({(button.left + button.right) / 2, (button.top + button.bottom) / 2}));
  Run();
  EXPECT_GT(Doc.Pars[0]->Format[ppCollapsed], 0);
  // Offset 1 is the first place behind the break. At 0 the caret would stand on the page before
  // the heading.
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 1}));
}

// The gaps between pages don't grow with the zoom, which shows far down in a document.
TEST_F(DocFormTest, ZoomingKeepsTheTextUnderTheMouse) {
  TDocBuilder(Doc).Pars(2000, u"Une ligne parmi deux mille autres");
  Open();
  Doc.PaginateAll();
  Doc.SetCaretAt(1900, 10);
  Doc.ScrollCaretIntoView(spMiddle);
  const POINT point = PointOf(1900, 10);
  // Three steps in and four out, so the zoom passes its starting value and ends one step below it.
  // The mouse point stays the same throughout, so small errors of the single steps would add up.
  for (const bool in : {true, true, true, false, false, false, false}) {
    Form->ZoomAtPoint(&point, in, 25);
    EXPECT_NEAR(PointOf(1900, 10).y, point.y, 6) << Doc.Zoom;
  }
}

TEST_F(DocFormTest, ZoomingOutAndInLeadsBack) {
  const auto zoom = [&](bool in) {
    for (int step = 0; step < 8; step++) Form->ZoomAtPoint(nullptr, in, 10);
  };
  for (const int pages : {5, 30}) {  // the last row isn't full
    while (Doc.PageCount() < pages) {
      // The window is opened once. The second round goes on with the same document and adds pages
      // to the five it has.
      if (!Form) Open();
      Doc.SetCaretAt(0, 0);
      // Typed at the very beginning, so each round pushes the others down by a page. A page takes
      // two paragraphs, which is why page n is reached at paragraph 2 * n.
      Doc.Do.TypeText(u"Une page\r\f");
      Doc.PaginateAll();
    }
    for (int page = 0; page < pages; page++) {
      Doc.SetCaretAt(2 * page, 0);
      Doc.ScrollCaretIntoView(spMiddle);
      const int32_t before = Doc.ScrollY;
      // Eight steps out, then eight in. The caret has to be visible after both, but the old scroll
      // position is asked for only at the end.
      for (const bool in : {false, true}) {
        zoom(in);
        EXPECT_TRUE(Doc.IsCaretVisible()) << page << in;
      }
      EXPECT_NEAR(Doc.ScrollY, before, 2) << page;
    }
    Doc.SetCaretAt(0, 0);
    for (const TViewMode view : {vmDraftNoLayout, vmPageLayout}) {  // who reads elsewhere keeps his place, too
      Doc.SetViewMode(view);
      // The caret stays at the beginning while the window shows what lies one window farther down.
      // Zooming must then keep to the text in view and not jump to the caret.
      Doc.ScrollToY(Doc.ViewHeight);
      const int32_t before = Doc.ScrollY;
      zoom(false);
      zoom(true);
      EXPECT_NEAR(Doc.ScrollY, before, 2) << view;
    }
    zoom(false);
    Doc.SetCaretAt(2, 0);  // who clicks on a small page wants to see it larger
    zoom(true);
    EXPECT_TRUE(Doc.IsCaretVisible());
  }
}

TEST_F(DocFormTest, EveryZoomShowsTheCaretsLineFromItsFirstLetter) {
  TDocBuilder(Doc).Pars(600, u"Une ligne parmi six cents autres, aussi longue que la page est large, ou presque");
  Open(1140, 590);
  Doc.PaginateAll();
  // No percentage, but a mark for the case that opens the print preview instead of setting a zoom.
  constexpr int Preview = -1;
  for (const auto& [mode, percent] : {std::pair{zmPercent, Preview},
                                      {zmTwoPages, 0},
                                      {zmWholePage, 0},
                                      {zmPageWidth, 0},
                                      {zmPercent, 200},
                                      {zmPercent, 65}}) {
    for (const TViewMode view : {vmPageLayout, vmDraftPartial}) {
      for (const int par : {40, 90, 150, 290, 599}) {
        Doc.SetViewMode(view);
        // Each case starts from 100 % with the caret in the middle, so that none depends on where
        // the one before has scrolled.
        Doc.ZoomMode = zmPercent;
        Doc.SetZoom(100);
        Doc.SetCaretAt(par, 10);
        Doc.ScrollCaretIntoView(spMiddle);
        Doc.ZoomMode = mode;
        if (percent == Preview)
          Doc.SetPrintPreview(true);
        else
          Doc.SetZoom(percent);
        const std::string where = "mode " + std::to_string(mode) + ", " + std::to_string(percent) + " %, view " +
                                  std::to_string(view) + ", paragraph " + std::to_string(par);
        EXPECT_TRUE(Doc.IsCaretVisible()) << where;
        // The lines are nearly as wide as the page, so a large zoom could show the caret and yet
        // cut off the beginning of its line on the left.
        EXPECT_GE(PointOf(par, 0).x, 0) << where;
        if (ShowsWholePages(Doc)) {
          // Where whole pages are shown, the caret's page has to begin at the top of the window,
          // between 0 and 20 pixels below its edge.
          EXPECT_NEAR(Doc.GetPageRect(Doc.Caret.Page).top - Doc.ScrollY, 10, 10) << where;
        }
        Doc.SetPrintPreview(false);
      }
    }
  }
  // Where the caret is elsewhere, the first line of the window counts.
  Doc.SetViewMode(vmDraftPartial);
  Doc.SetCaretAt(0, 0);
  Doc.ScrollToY(Doc.GetLineOrigin(*Doc.Pars[290]->Lines[0]).y);
  Doc.SetPrintPreview(true);
  EXPECT_TRUE(Doc.IsRangeVisible(Doc.GetParRange(290)));
  Doc.SetPrintPreview(false);
}

TEST_F(DocFormTest, RandomKeysAndClicksKeepCaretAndSelectionInTheText) {
  TDocBuilder b(Doc);
  b.FloatingShape(1500, 1500, wkSquare, {4000, 0, 5500, 1500});
  b.Pars(3, u"Le vent se lève, il faut tenter de vivre. ").Row({u"a", u"bb bb", u""}).Row({u"d", u"e"}).Par();
  b.Row({u"f", u"g"}).Pars(60, u"Une ligne");
  Open();
  Doc.SetCaretAt(1, 2);
  Doc.Do.InsertNote(false);
  const int steps = std::getenv("STEPS") ? std::atoi(std::getenv("STEPS")) : 600;  // more, for a longer search
  // The number of steps is also the seed, so a run with the same STEPS repeats the same keys and
  // clicks, and the step in a failure message can be found again.
  std::mt19937 random(static_cast<unsigned>(steps));
  const auto pick = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  const auto point = [&] { return POINT{60 + pick(700), 5 + pick(380)}; };
  for (int step = 0; step < steps; step++) {
    const auto modifiers = static_cast<KeyModifiers>(pick(4));
    if (step == steps / 2) {  // from now on in two panes, with rulers
      NormalControls.HorizontalRuler = NormalControls.VerticalRuler = true;
      Form->Split.Toggle();
    }
    // Cases 14 to 17 need two panes and come up only after the split. 5 to 13, and 17, fall to the
    // default, so most steps are keys.
    switch (pick(Form->IsSplit() ? 18 : 14)) {
      case 0:
        User.Click(Form->GetHandle(), point(), MouseButton::Left, modifiers);
        break;
      case 1:
        User.DoubleClick(Form->GetHandle(), point());
        break;
      case 2:
        if (pick(2)) User.KeyDown(pick(2) ? VK_CONTROL : VK_MENU);
        User.Drag(Form->GetHandle(), point(), point());
        // Both keys are released whichever was pressed, if any, so that none stays down for the
        // steps that follow.
        User.KeyUp(VK_CONTROL);
        User.KeyUp(VK_MENU);
        break;
      case 3:
        if (pick(2))
          User.Type(u"x");
        else
          User.Key('Z', Ctrl);
        break;
      case 4:
        if (pick(2))
          User.Key(VK_ESCAPE);
        else
          Doc.ScrollToY(0);
        break;
      case 14:
        if (pick(2))
          Form->Split.Refresh();
        else
          Form->Split.SwitchPane(pick(2));
        break;
      case 15:
        Doc.LeaveHeaderFooter();
        Doc.SetViewMode(TViewMode(pick(3)));
        break;
      case 16:
        User.Drag(Form->GetHandle(), {100 + pick(800), 5 + pick(18)}, point());
        break;
      default:
        // Relies on the order of the key codes: Left, Up, Right, Down follow each other, as do
        // Page Up, Page Down, End, Home. Arrows come three times out of four.
        User.Key(pick(4) ? VK_LEFT + pick(4) : VK_PRIOR + pick(4), modifiers);
    }
    Run();
    ASSERT_LT(Doc.Caret.Par, Doc.Pars.Count()) << step;
    // The length counts the paragraph mark, so without a selection the caret stands at most in
    // front of it. With one it may also stand behind it, which the bool adds as 1.
    ASSERT_LT(Doc.Caret.Offset, Doc.GetParLength(Doc.Caret.Par) + Doc.HasSelection()) << step;
    ASSERT_LT(Doc.Caret.Line, Doc.Pars[Doc.Caret.Par]->GetLineCount()) << step;
    // Both directions count: a field is being edited exactly while the caret is in a header or
    // footer.
    ASSERT_EQ(Doc.GetStory(Doc.Caret.Par) == stHeadersFooters, Doc.EditedField != nullptr) << step;
    ASSERT_FALSE(Doc.IsUserDragging()) << step;
  }
  // The rulers switched on halfway are a shared setting and must not reach the next test.
  NormalControls = {};
}

TEST_F(DocFormTest, HintsTellWhereLinksAndNotesLeadAndElsewhereAskNoMore) {
  TDocBuilder(Doc)
      .Field(fkField, ftHyperlink, u"HYPERLINK \\l \"perdu\"", u"lien")
      .Text(u" mot")
      .Note(u"La note")
      .Par();
  Open();
  const std::pair<int, std::string> cases[] = {
      {1, "#perdu\n\nCtrl+Clic pour suivre cet hyperlien"}, {6, ""}, {8, "La note"}};
  for (const auto& [offset, expected] : cases) {
    THintInfo info;
    info.MouseAt = {PointOf(0, offset).x + 2, PointOf(0, offset).y};
    Form->Perform(CM_HINT_SHOW, 0, &info);
    EXPECT_EQ(info.HintText, expected);
    // Only where there is a hint may a time be set for asking again. Over plain text it has to
    // stay zero or less.
    EXPECT_EQ(info.AskAgainAfter > 0, !expected.empty());
  }
}
