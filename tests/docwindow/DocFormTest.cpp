/*
 * Drives a document window with keys and mouse actions and checks what becomes of the document. A
 * test fills Doc with a builder or by typing, calls Open to get the window in Form, acts through
 * Key, Type and User, and reads caret, selection, text and scroll position back from Doc. After
 * mouse actions Run comes before the checks. PointOf turns a paragraph and offset into a point of
 * the window, so it is asked again once something has moved. Options and the host are shared
 * beyond one test, and the tests that change them put them back.
 */
#include "document/view/SelectionQueries.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Tables.h"
#include "tests/docwindow/Window.h"

namespace {

constexpr KeyModifiers Shift = KeyModifiers::Shift, Ctrl = KeyModifiers::Ctrl;
// Long enough to wrap in the window that Open makes; the tests on lines need a second one.
constexpr const char16_t* Story =
    u"Le vent se lève sur la forêt. Les arbres parlent entre eux, et personne ne les écoute. Il faut tenter de vivre, "
    u"dit le poète, mais la mer est loin et les lignes de ce paragraphe en remplissent plusieurs.";

}  // namespace

// ---- Typing

TEST_F(DocFormTest, CharactersAccentsAndComposedTextAreTyped) {
  Open();
  ASSERT_TRUE(Form->HasFocus());
  Type(u"La for");
  // The accent waits for the next letter, so for, the dead key and et give forêt.
  User.DeadKey(u'^');
  Type(u"et de l'\u0153uvre \U0001F332!");
  EXPECT_EQ(Text(), u"La forêt de l'\u0153uvre \U0001F332!");
  Key(VK_LEFT);
  Key(VK_LEFT);  // over both halves of the tree
  Type(u"x");
  EXPECT_EQ(Text(), u"La forêt de l'\u0153uvre x\U0001F332!");
  EXPECT_TRUE(Doc.Modified);
  EXPECT_NE(Doc.DumpPages().find("La for\u00EAt"), std::string::npos);  // it stands on the page
}

TEST_F(DocFormTest, EnterPressedAfterADeadKeyWaitsForTheCharacter) {
  Open();
  Type(u"for");
  User.DeadKey(u'^');
  User.KeyDown(VK_RETURN);
  // The key is sent without letting the window work in between. The pending accent must end up
  // neither in the first paragraph nor on the a that follows.
  User.KeyUp(VK_RETURN);
  Run();
  Type(u"a");
  EXPECT_EQ(Text(0), u"for");
  EXPECT_EQ(Text(1), u"a");
}

TEST_F(DocFormTest, CodesBecomeCharactersAndBack) {
  // X alone converts what stands before the caret, and X with digits is a hexadecimal code. Digits
  // alone are decimal: with a leading zero 0233 is é, without one 1 comes from the old OEM table
  // and gives a smiley.
  struct {
    const char16_t* Before;
    const char* Code;
    const char16_t* After;
  } const cases[] = {
      {u"voil\u00E0 e9", "X", u"voil\u00E0 \u00E9"},
      {u"12460", "X", u"1\u2460"},  // the last four
      {u"1F600", "X", u"\U0001F600"},
      {u"z", "X", u"007a"},      // a character
      {u"", "0233", u"\u00E9"},  // with Alt and the numeric pad
      {u"", "1", u"\u263A"},
      {u"", "008364", u"\u20AC"},
      {u"", "X1F600", u"\U0001F600"},
      {u"a", "X110000", u"a"},  // beyond the last character: nothing
  };
  Open();
  for (const auto& item : cases) {
    // All cases share one window, so the text of the one before has to go first.
    Doc.SelectStory();
    Doc.Do.DeleteText(Doc.Selection);
    Type(item.Before);
    Form->ConvertCharCode(item.Code);
    EXPECT_EQ(Text(), std::u16string(item.After)) << item.Code;
  }
  Form->ConvertCharCode("240");
  // The last case left an a, so the new character stands at index 1.
  EXPECT_EQ(Doc.Pars[0]->GetChar(1), scOptionalHyphen);
}

// ---- The caret

TEST_F(DocFormTest, UpAndDownKeepTheirColumn) {
  TDocBuilder(Doc).Par(u"une ligne assez longue").Par(u"court").Par().Par(u"une autre ligne assez longue");
  Open();
  // Puts the caret at offset 15, further right than the next two paragraphs reach. Their ends may
  // hold it for a while, but the column is remembered until the fourth paragraph, and on the way
  // back.
  for (int i = 0; i < 15; i++) Key(VK_RIGHT);
  const int32_t x = Doc.CaretX;
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 5}));
  Key(VK_DOWN);
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret.Par, 3);
  EXPECT_NEAR(Doc.CaretX, x, 6);
  Key(VK_UP);
  Key(VK_UP);
  Key(VK_UP);
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 15}));
  Key(VK_UP);  // the first line: nothing above
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 15}));
  // A jump sets a new column; the old one would lead to the end of court.
  Doc.SetCaretAt(0, 0);  // as a jump does
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 0}));
}

TEST_F(DocFormTest, NavigationKeysDoWhatEveryWordProcessorDoes) {
  TDocBuilder(Doc).Par(u"Un deux, trois").Par(u"quatre").Par(u"fin");
  Open();
  // Each step goes on from the caret and selection that the one before left, so the order counts.
  // The one without a text is Ctrl+Shift+End: its selection takes in the last paragraph's mark,
  // hence offset 4 behind the three letters of fin.
  struct {
    int Key;
    KeyModifiers Modifiers;
    TDocPos Caret;
    const char16_t* Selected;
  } const steps[] = {
      {VK_RIGHT, Ctrl, {0, 3}, u""},
      {VK_RIGHT, Shift, {0, 4}, u"d"},
      {VK_RIGHT, Shift | Ctrl, {0, 7}, u"deux"},
      {VK_LEFT, KeyModifiers::None, {0, 3}, u""},  // to the selection's start
      {VK_END, Shift, {0, 14}, u"deux, trois"},
      {VK_RIGHT, KeyModifiers::None, {0, 14}, u""},
      {VK_RIGHT, KeyModifiers::None, {1, 0}, u""},
      {VK_LEFT, KeyModifiers::None, {0, 14}, u""},
      {VK_HOME, KeyModifiers::None, {0, 0}, u""},
      {VK_DOWN, Ctrl, {1, 0}, u""},
      {VK_END, Shift, {1, 6}, u"quatre"},
      {VK_UP, KeyModifiers::None, {0, 0}, u""},
      {VK_END, Ctrl, {2, 3}, u""},
      {VK_UP, Ctrl, {2, 0}, u""},
      {VK_UP, Ctrl, {1, 0}, u""},
      {VK_END, Shift | Ctrl, {2, 4}, nullptr},
      {VK_UP, Shift, {1, 2}, u"qu"},  // as wide as "fin"
      {VK_HOME, Ctrl, {0, 0}, u""},
  };
  int number = 0;
  for (const auto& step : steps) {
    Key(step.Key, step.Modifiers);
    EXPECT_EQ(Doc.Caret.Par, step.Caret.Par) << "step " << number;
    EXPECT_EQ(Doc.Caret.Offset, step.Caret.Offset) << "step " << number;
    if (step.Selected) {
      EXPECT_EQ(Selected(), step.Selected) << "step " << number;
    } else {
      EXPECT_EQ(Doc.Selection[0], (TFragment{{1, 0}, Doc.GetParEndPos(2)})) << "step " << number;
    }
    number++;
  }
}

TEST_F(DocFormTest, AParagraphSelectedInACellIsNoMoreThanThat) {
  TDocBuilder builder(Doc);
  builder.Par(u"un", {{ppInTable, 1}}).Row({u"deux"}).Par(u"fin");
  Open();
  Key(VK_HOME, Ctrl);
  Key(VK_DOWN, Shift);
  // The cell holds un and deux. The first step takes un with its mark and must not widen to the
  // whole cell.
  EXPECT_EQ(Doc.Selection[0], (TFragment{{0, 0}, Doc.GetParEndPos(0)}));
  Key(VK_DOWN, Shift);  // goes on from there
  EXPECT_GT(Doc.Selection[0].End, Doc.GetParEndPos(0));
}

TEST_F(DocFormTest, AHeadingWithTheNumberOfItsStyleIsJoinedAgain) {
  TDocBuilder(Doc).Par(u"Cuisson").Par(u"fin");
  Open();
  TStyle& style = *Doc.Styles.NewStyle();
  // The number comes from the style and not from the paragraph, and both halves of the split
  // heading have it.
  style.ParFormat.Set(ppList, static_cast<int32_t>(Doc.NewAutoList()->Handle()));
  style.ParFormat.Set(ppListLevel, 1);
  Doc.Do.ApplyStyle(style.ParFormat[ppStyle]);
  Doc.SetCaretAt(0, 3);
  Key(VK_RETURN);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 0}));
  // One press has to join the halves; it is not spent on taking the number away first.
  Key(VK_BACK);
  EXPECT_EQ(Text(), u"Cuisson");
  EXPECT_EQ(Doc.Pars.Count(), 2);
}

TEST_F(DocFormTest, HomeAndEndBelongToTheLineOnWhichTheCaretIsSeen) {
  TDocBuilder(Doc).Par(Story);
  Open();
  ASSERT_GT(Doc.Pars[0]->GetLineCount(), 1);
  const int32_t second = Doc.Pars[0]->Lines[1]->FirstChar;
  Key(VK_END);
  EXPECT_EQ(Doc.Caret.Offset, second);
  EXPECT_EQ(Doc.Caret.Line, 0);  // behind the last letter of the first line, not before the first of the second
  Key(VK_HOME);
  EXPECT_EQ(Doc.Caret.Offset, 0);
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret.Offset, second);
  EXPECT_EQ(Doc.Caret.Line, 1);
}

TEST_F(DocFormTest, PagesAreTurnedAndTheCaretStaysOnTheScreen) {
  TDocBuilder(Doc).Pars(200, u"Une ligne parmi deux cents");
  Open();
  Key(VK_DOWN);
  Key(VK_DOWN);
  // The height of the caret within the window, which turning pages should keep while both of its
  // parts change.
  const int32_t y = Doc.CaretY - Doc.ScrollY;
  Key(VK_NEXT);
  Key(VK_NEXT);
  EXPECT_GT(Doc.ScrollY, 0);
  EXPECT_NEAR(Doc.CaretY - Doc.ScrollY, y, 60);  // unless a gap between pages lies there
  const int far = Doc.Caret.Par;
  EXPECT_GT(far, 20);
  Key(VK_PRIOR);
  Key(VK_PRIOR);
  EXPECT_LE(Doc.Caret.Par, 4);
  // More pages than the document has, so the last turns must stop at the last paragraph.
  for (int i = 0; i < 30; i++) Key(VK_NEXT);
  EXPECT_EQ(Doc.Caret.Par, 199);
  EXPECT_TRUE(Doc.IsCaretVisible());
}

// ---- Scrolling

TEST_F(DocFormTest, AViewScrolledBesideTheSelectionStaysThereWhenItIsFormatted) {
  TDocBuilder(Doc).Pars(200, u"Une ligne parmi deux cents");
  Open();
  // At this zoom the view can be moved sideways far enough to leave the first words of the lines
  // outside.
  Doc.SetZoom(300);
  Doc.PaginateAll();
  // One word lies far above the others. Formatting may scroll sideways to show the selection, but
  // must not jump up to paragraph 2.
  TCompoundFragment words(MakeParFragment(2, 0, 3));
  for (const int par : {99, 100, 101}) words.Add(MakeParFragment(par, 0, 3));
  Doc.SelectRanges(words);
  Doc.ScrollTo(1200, Doc.GetLineOrigin(*Doc.Pars[100]->Lines[0]).y - 200);
  const int32_t top = Doc.ScrollY;
  ASSERT_FALSE(Doc.IsRangeVisible(words));
  Doc.Do.FormatFont({{cpBold, 1}});
  EXPECT_TRUE(Doc.IsRangeVisible(words));
  EXPECT_NEAR(Doc.ScrollY, top, 100);
}

TEST_F(DocFormTest, ATallPictureThatBeginsTheDocumentShowsItsTop) {
  TDocBuilder b(Doc);
  b.Shape(6000, 12000);
  b.Par().Pars(50, u"du texte");
  Open();
  EXPECT_EQ(Doc.ScrollY, 0);
  Key(VK_END, KeyModifiers::Ctrl);
  EXPECT_GT(Doc.ScrollY, 0);
  Key(VK_HOME, KeyModifiers::Ctrl);
  EXPECT_EQ(Doc.ScrollY, 0);
  // Going to the start shows the top of the picture; typing has to show the caret itself.
  Type(u"x");
  EXPECT_TRUE(Doc.IsCaretVisible());
}

TEST_F(DocFormTest, WheelAndThumbScrollAndTypingComesBack) {
  TDocBuilder(Doc).Pars(200, u"Une ligne parmi deux cents");
  Open();
  User.MoveTo(Form->GetHandle(), {400, 300});
  User.Wheel(-3);
  Run();
  const int32_t wheeled = Doc.ScrollY;
  EXPECT_GT(wheeled, 100);
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 0}));
  // The scroll bar lies inside the client area, five pixels from its right edge, with the thumb
  // near the top.
  const POINT thumb{Form->GetClientWidth() - 5, 40};
  User.Drag(Form->GetHandle(), thumb, {thumb.x, 300});
  Run();
  EXPECT_GT(Doc.ScrollY, 2 * wheeled);
  // Scrolling leaves the caret behind at the start, which is what makes typing come back to it.
  EXPECT_FALSE(Doc.IsCaretVisible());
  Type(u"x");
  EXPECT_TRUE(Doc.IsCaretVisible());
  EXPECT_EQ(Text(), u"xUne ligne parmi deux cents");
}

TEST_F(DocFormTest, TheCaretStaysInSightWhenTheWindowBecomesLower) {
  TDocBuilder(Doc).Pars(200, u"Une ligne parmi deux cents");
  Open();
  Doc.SetCaretAt(100, 0);
  Doc.ScrollCaretIntoView();
  const int32_t before = Doc.ScrollY;
  const int height = Form->GetHeight();
  Form->SetBounds(0, 0, Form->GetWidth(), height / 3);
  Run();
  EXPECT_TRUE(Doc.IsCaretVisible());
  EXPECT_GT(Doc.ScrollY, before);
  Form->SetBounds(0, 0, Form->GetWidth(), height);
  Run();
  EXPECT_EQ(Doc.ScrollY, before) << "a window that comes back shows what it showed";
}

// ---- The mouse

TEST_F(DocFormTest, ClicksSelectWordsParagraphsAndLines) {
  TDocBuilder(Doc).Par(u"Titre").Par(Story);
  Open();
  const HWND window = Form->GetHandle();
  const POINT word = PointOf(1, 5);  // in "vent"
  User.Click(window, word);
  Run();
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 5}));
  User.DoubleClick(window, word);
  Run();
  EXPECT_EQ(Selected(), u"vent");
  // Follows the double click at the same place, so it counts as the third and takes the paragraph.
  User.Click(window, word);  // the third
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.GetParRange(1));

  const POINT margin{PointOf(1, 0).x - 30, word.y};
  // The pointer leaves first so that the click in the margin begins a new count. There one click
  // takes the line, two the paragraph, and three the whole main text.
  User.MoveTo(window, {word.x + 100, word.y + 100});
  User.Click(window, margin);
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.Pars[1]->Lines[0]->GetFragment());
  User.DoubleClick(window, margin);
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.GetParRange(1));
  User.Click(window, margin);
  Run();
  EXPECT_EQ(Doc.Selection[0], Doc.GetMainTextRange());
}

TEST_F(DocFormTest, ADoubleClickPartsAWordFromTheSignsBehindIt) {
  const TCharFormat raised{{cpVertPos, vpSuperscript}}, plain{{cpVertPos, vpBaseline}};
  TDocBuilder(Doc)
      .Text(u"Tarte")
      .Format(raised)
      .Text(u"1,3")
      .Format(plain)
      .Text(u" 5 cm")
      .Format(raised)
      .Text(u"2")
      .Par();
  Open();
  // The raised 1,3 is parted from Tarte, and Tarte from it, but the raised 2 stays with its unit:
  // cm2.
  const std::pair<int32_t, std::u16string> clicks[] = {{2, u"Tarte"}, {6, u"1,3"}, {12, u"cm2"}};
  for (const auto& [at, selected] : clicks) {
    User.MoveTo(Form->GetHandle(), {5, 5});
    // A click elsewhere clears the last selection and keeps the next double click from being
    // counted on from the one before.
    User.Click(Form->GetHandle(), PointOf(0, 9));
    const POINT point = PointOf(0, at);
    User.DoubleClick(Form->GetHandle(), {point.x + 2, point.y});
    Run();
    EXPECT_EQ(Selected(), selected);
  }
}

TEST_F(DocFormTest, TypingOverAClickedTitleLeavesTheColumnBreakInFrontOfIt) {
  Doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder(Doc).Par(u"Plat").Special(scColumnBreak).Par(u"Titre");
  Open();
  const POINT title = PointOf(1, 3);
  // A double click and a click at one place make a triple click. The paragraph's first character
  // is the column break, so the selection has to begin at offset 1, or typing would replace the
  // break too.
  User.DoubleClick(Form->GetHandle(), title);
  User.Click(Form->GetHandle(), title);
  Run();
  EXPECT_EQ(Doc.Selection[0], (TFragment{{1, 1}, Doc.GetParEndPos(1)}));
  Type(u"N");
  EXPECT_EQ(Doc.Pars[1]->GetChar(0), scColumnBreak);
}

// What indents and alignment leave free is for the caret; the margin beyond it, and the edge of a cell, select.
TEST_F(DocFormTest, AClickBeforeTheFirstLetterOfALinePutsTheCaretThere) {
  TAutoList* list = Doc.NewAutoList();
  list->Levels[0] = {.NumberText = std::u16string{0, u'.'}};
  TDocBuilder b(Doc);
  b.Par(u"centré", {{ppAlignment, paCenter}}).Par(u"à droite", {{ppAlignment, paRight}});
  b.Par(u"en retrait", {{ppLeftIndent, 2000}}).Par(u"première ligne", {{ppFirstIndent, 2000}});
  b.Par(u"numéroté", {{ppList, static_cast<int32_t>(list->Handle())}, {ppLeftIndent, 2000}, {ppFirstIndent, -300}});
  b.Row({u"a", u"Marge"}).Par(u"fin");
  // Paragraph 5 is the cell with a; centring it leaves free room in front of the letter.
  Doc.Pars[5]->Format.Set(ppAlignment, paCenter);
  Open(2600, 1500);  // room for the whole width at each zoom
  for (const int zoom : {50, 100, 300}) {
    Doc.SetZoom(zoom);
    for (const int par : {0, 1, 2, 3, 4, 5}) {
      const TBox& box = *Doc.Pars[par]->Lines[0]->Box;
      const int32_t left = Form->DocToViewPixels(box.GetAbsolutePixelPos({box.PixelMargins.left, 0})).x;
      // Halfway between the margin and the first letter, in the room that indent or alignment
      // leaves free.
      const POINT letter = PointOf(par, 0), before{(left + letter.x) / 2, letter.y};
      // Outside a table the selecting strip lies beyond the margin; in the cell it begins within
      // it, so three pixels inside still select.
      const POINT edge{left + (par == 5 ? 3 : -10), letter.y};
      // The caret starts in the last paragraph each time, so finding it at the expected place
      // proves that the click moved it.
      Doc.SetCaretAt(8, 0);
      User.Click(Form->GetHandle(), before);
      Run();
      EXPECT_EQ(Doc.Caret, (TDocPos{par, 0})) << zoom;
      EXPECT_EQ(Selected(), u"") << zoom;
      EXPECT_EQ(Form->GetCursor(), crIBeam) << zoom;
      User.Click(Form->GetHandle(), edge);
      Run();
      EXPECT_EQ(Doc.Selection[0], Doc.GetParRange(par)) << zoom;
      EXPECT_NE(Form->GetCursor(), crIBeam) << zoom;
    }
    User.Click(Form->GetHandle(), {PointOf(6, 0).x + 2, PointOf(6, 0).y});  // its cell has no margins
    Run();
    EXPECT_EQ(Doc.Caret, (TDocPos{6, 0})) << zoom;
    EXPECT_EQ(Selected(), u"") << zoom;
  }
}

TEST_F(DocFormTest, TheMarginSelectsTheRowBesideItAlsoBesideAMergedCell) {
  TDocBuilder(Doc).Row({u"A", u"un"}).Row({u"", u"deux"}).Par(u"fin");
  const TList<TTableRow*> rows = Doc.GetTableRows(0);
  // Column one becomes a single cell over both rows, and the second row's own paragraph there is
  // no longer shown.
  rows[0]->Cells[0].VMerged = rows[0]->Cells[0].VMergeFirst = rows[1]->Cells[0].VMerged = true;
  Open();
  for (const int row : {0, 1}) {
    // Each row takes three paragraphs with its end, so 3 * row + 1 is its second cell. The height
    // comes from there, as the first cell of row 1 has no line to aim at.
    User.Click(Form->GetHandle(), {PointOf(0, 0).x - 30, PointOf(3 * row + 1, 0).y});
    Run();
    EXPECT_EQ(Doc.Selection[0], Doc.GetRowRange(3 * row)) << row;
  }
}

TEST_F(DocFormTest, DraggingExtendsTheSelection) {
  TDocBuilder(Doc).Par(u"Un deux trois quatre cinq").Par(u"six");
  Open();
  const HWND window = Form->GetHandle();
  User.Drag(window, PointOf(0, 3), PointOf(0, 6));  // within a word: letters
  Run();
  EXPECT_EQ(Selected(), u"deu");
  // Begins in quatre and ends in trois; both are taken whole, and the caret stands at the front,
  // where the drag ended.
  User.Drag(window, PointOf(0, 16), PointOf(0, 10));  // beyond it: whole words, backwards too
  Run();
  EXPECT_EQ(Selected(), u"trois quatre");
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 8}));
  User.Click(window, PointOf(0, 2));
  // From the space at 2 into deux: the end moves on to the end of the word, so offset 5 becomes 7.
  User.Click(window, PointOf(0, 5), MouseButton::Left, Shift);
  Run();
  EXPECT_EQ(Selected(), u" deux");
  // A press on the selection might begin to carry it away, so a mere click has to clear it and
  // place the caret.
  User.Click(window, PointOf(0, 4));  // on the selection: clears it
  Run();
  EXPECT_FALSE(Doc.HasSelection());
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 4}));
  Type(u"!");
  EXPECT_EQ(Text(), u"Un d!eux trois quatre cinq");
}

TEST_F(DocFormTest, CtrlAddsRangesAndAltSelectsARectangle) {
  TDocBuilder(Doc).Par(u"abcdef ghi").Par(u"abcdef ghi").Par(u"abcdef ghi");
  Open();
  const HWND window = Form->GetHandle();
  User.DoubleClick(window, PointOf(0, 8));
  User.KeyDown(VK_CONTROL);
  // Moving in between keeps the second double click apart from the first, and Ctrl keeps the first
  // range.
  User.MoveTo(window, PointOf(1, 3));
  User.DoubleClick(window, PointOf(2, 8));
  User.KeyUp(VK_CONTROL);
  Run();
  EXPECT_EQ(Doc.Selection.Count(), 2);
  User.KeyDown(VK_MENU);
  User.Drag(window, PointOf(0, 2), PointOf(2, 4));
  User.KeyUp(VK_MENU);
  Run();
  EXPECT_TRUE(Doc.Selection.ColumnBlock);
  // One range per line, each with the letters between offsets 2 and 4.
  ASSERT_EQ(Doc.Selection.Count(), 3);
  EXPECT_EQ(Doc.Selection[1], MakeParFragment(1, 2, 4));
}

// ---- Tables

TEST_F(DocFormTest, CellsAreReachedAndSelectedByKeys) {
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"bb", u"c"}).Row({u"d", u"ee", u"f"}).Par(u"apr\u00E8s");
  Open();
  // The paragraphs are 0 avant, 1 to 3 the first row with its end at 4, 5 to 7 the second with its
  // end at 8, and 9 the text behind.
  User.Click(Form->GetHandle(), PointOf(2, 1));  // in "bb"
  Run();
  ASSERT_EQ(Doc.Caret, (TDocPos{2, 1}));
  Key(VK_DOWN);
  EXPECT_EQ(Doc.Caret.Par, 6);  // "ee": the cell below, not the next one in the text
  Key(VK_DOWN);
  EXPECT_EQ(Text(Doc.Caret.Par), u"apr\u00E8s");
  Key(VK_UP);
  Key(VK_UP);
  EXPECT_EQ(Doc.Caret.Par, 2);
  Key(VK_TAB);
  // Tab selects what the next cell holds, so typing there would replace it.
  EXPECT_EQ(Doc.Caret.Par, 3);
  EXPECT_EQ(Selected(), u"c");
  Key(VK_TAB, Shift);
  EXPECT_EQ(Selected(), u"bb");
  Key(VK_DOWN, Shift);
  EXPECT_EQ(Doc.Selection.Count(), 2);  // two cells, one below the other
}

// ---- The window

TEST_F(DocFormTest, ClosingAsksAboutChanges) {
  struct TAnswers : THost {
    int Answer = IDCANCEL, Asked = 0;
    // Counts the question first and then returns the answer set at the time.
    int ShowMessageBox(std::string_view, TMessageKind, TMessageButtons) override { return Asked++, Answer; }
  } host;
  Open();
  // An unchanged document closes without a question, so the four attempts ask three times.
  EXPECT_TRUE(Form->CloseQuery());
  Type(u"mot");
  SetHost(&host);
  EXPECT_FALSE(Form->CloseQuery());
  // Yes alone is not enough: the document still has its changes, and the window has to stay.
  host.Answer = IDYES;  // but nobody saves
  EXPECT_FALSE(Form->CloseQuery());
  host.Answer = IDNO;
  EXPECT_TRUE(Form->CloseQuery());
  EXPECT_EQ(host.Asked, 3);
  // The host is a local object and must be taken out before it goes away.
  SetHost(nullptr);
}

// ---- Dragging

TEST_F(DocFormTest, ADoubleClickTakesAWholeValue) {
  TDocBuilder(Doc).Par(u"Hb 12,8 g/dL, 3. CHF 1’250.50, 1 250,00 €");
  Open();
  // Offset 7 lies just behind the last digit of 12,8 and still belongs to it. Apostrophe, point,
  // comma and the space between thousands are inside a value; the comma that follows it is not.
  for (const auto& [at, value] :
       {std::pair(4, u"12,8"), {7, u"12,8"}, {22, u"1’250.50"}, {28, u"1’250.50"}, {33, u"1 250,00"}}) {
    Key(VK_HOME);
    User.DoubleClick(Form->GetHandle(), PointOf(0, at));
    Run();
    EXPECT_EQ(Selected(), value) << at;
  }
}

TEST_F(DocFormTest, ADoubleClickTakesAWholeWordWithItsApostrophe) {
  TDocBuilder(Doc).Format({{cpLanguage, 0x40C}}).Par(u"d'aujourd’hui qu'il");
  TDocBuilder(Doc).Format({{cpLanguage, 0x809}}).Par(u"'We don’t'");
  Open();
  // With this setting the elided d' and qu' are cut off, but the apostrophes in aujourd’hui and
  // don’t hold their words together. The quotation mark at either end of the English text is left
  // out.
  SetApostrophesSeparate(true);
  const std::tuple<int, int, std::u16string> cases[] = {
      {0, 4, u"aujourd’hui"}, {0, 12, u"aujourd’hui"}, {0, 18, u"il"}, {1, 2, u"We"}, {1, 5, u"don’t"}};
  for (const auto& [par, at, word] : cases) {
    Key(VK_HOME);
    User.DoubleClick(Form->GetHandle(), PointOf(par, at));
    Run();
    EXPECT_EQ(Selected(), word) << at;
  }
  SetApostrophesSeparate(false);
}

// Whole cells take the place of others: a triple click takes the text, and leaves that of the cell where it is dropped.
TEST_F(DocFormTest, ATripleClickTakesAParagraphAndNotItsCell) {
  TDocBuilder(Doc).Row({u"un", u"a"}).Par();
  Doc.SetCaretAt(1, 1);
  // The return parts the second cell into a and cd, which become paragraphs 1 and 2, with the row
  // end at 3.
  Doc.Do.TypeText(u"\rcd");
  Open();
  // The order matters: un comes last, so it is still selected when the drag below begins on it.
  for (const auto& [par, text] : {std::pair(2, u"cd"), {0, u"un"}}) {
    User.DoubleClick(Form->GetHandle(), PointOf(par, 1));
    User.Click(Form->GetHandle(), PointOf(par, 1));
    Run();
    EXPECT_EQ(Selected(), text);
  }
  User.Drag(Form->GetHandle(), PointOf(0, 1), PointOf(2, 2));
  Run();
  // Dropped behind cd, un becomes a paragraph of its own in the same cell, and cd is kept.
  EXPECT_EQ(Text(2) + u"/" + Text(3), u"cd/un");
}

TEST_F(DocFormTest, SelectedTextIsCarriedToAnotherPlace) {
  TDocBuilder(Doc).Par(u"Un deux trois quatre").Par(u"cinq");
  Open();
  const HWND window = Form->GetHandle();
  User.DoubleClick(window, PointOf(0, 4));
  // Begins inside the selected word, so it carries the word instead of selecting. The spaces are
  // set right on both sides: no double one stays behind, and none is missing at the new place.
  User.Drag(window, PointOf(0, 5), PointOf(0, 13));
  Run();
  EXPECT_EQ(Text(), u"Un trois deux quatre");
  EXPECT_EQ(Selected(), u"deux");
  Key('Z', Ctrl);  // one step
  EXPECT_EQ(Text(), u"Un deux trois quatre");

  User.KeyDown(VK_CONTROL);
  // Nothing is selected anew, so undoing must have brought back the selection of deux. With Ctrl
  // the word is copied, and a space is put between it and cinq.
  User.Drag(window, PointOf(0, 5), PointOf(1, 0));
  User.KeyUp(VK_CONTROL);
  Run();
  EXPECT_EQ(Text(), u"Un deux trois quatre");
  EXPECT_EQ(Text(1), u"deux cinq");
}

TEST_F(DocFormTest, PicturesAreSizedAndMoved) {
  TDocBuilder b(Doc);
  b.Text(u"ab");
  TShape* inText = b.Shape(1500, 1500);
  b.Par(u" cd").Pars(10, u"du texte");
  TShape* onPage = b.FloatingShape(3000, 1500, wkSquare, {2000, 0, 5000, 1500});
  b.Par(u"ancre").Pars(20, u"du texte");
  Open();
  const HWND window = Form->GetHandle();
  // The picture is one character of the text, at offset 2 behind ab.
  POINT picture = PointOf(0, 2);
  User.Click(window, {picture.x + 50, picture.y});
  Run();
  ASSERT_TRUE(IsSingleObjectSelected(Doc));
  const RECT rect = Form->HitTest(picture.x + 50, picture.y).ObjectRect;
  const POINT corner = Form->DocToViewPixels({rect.right, rect.bottom});
  User.Drag(window, corner, {corner.x + 100, corner.y + 100});  // from 100 to 200 pixels
  Run();
  EXPECT_NEAR(inText->Props.ScaleX, 200, 5);
  EXPECT_NEAR(inText->Props.ScaleY, 200, 5);
  Key('Z', Ctrl);
  EXPECT_EQ(inText->Props.ScaleX, 100);

  // The rectangle is relative to the page that holds the shape. It is looked up again at each
  // call, as the shape moves.
  const auto place = [&] {
    const RECT at = onPage->GetPixelRect();
    return Form->DocToViewPixels(
        {onPage->PlacedPage->PixelRect.left + at.left, onPage->PlacedPage->PixelRect.top + at.top});
  };
  const POINT before = place();
  // Moves by 40 and 80 pixels; the first 50 only make sure that the press is on the shape and not
  // on its edge.
  User.Drag(window, {before.x + 50, before.y + 50}, {before.x + 90, before.y + 130});
  Run();
  EXPECT_NEAR(place().x, before.x + 40, 4);  // on the grid
  EXPECT_NEAR(place().y, before.y + 80, 4);
  EXPECT_TRUE(Doc.SelectedShapes.Contains(onPage));
  Key('Z', Ctrl);
  EXPECT_NEAR(place().y, before.y, 2);

  User.Click(window, {before.x + 50, before.y + 50});
  Run();
  const RECT start = onPage->Rect;
  Key(VK_RIGHT);
  Key(VK_RIGHT);
  // Two presses move the shape by 40 units in all. With Shift an arrow changes its size instead,
  // here the height by 40.
  EXPECT_EQ(onPage->Rect.left, start.left + 40);
  Key(VK_UP, Shift);
  EXPECT_EQ(onPage->Rect.bottom - onPage->Rect.top, start.bottom - start.top + 40);
}

TEST_F(DocFormTest, BordersAndMarkersReshapeATable) {
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Par(u"apr\u00E8s");
  Open();
  const HWND window = Form->GetHandle();
  // Gives the rectangle of a paragraph's cell in window pixels. It goes through the paragraph's
  // first line each time, because a changed table may be laid out in other boxes.
  const auto cell = [&](int par) {
    TBox* box = Doc.Pars[par]->Lines[0]->Box->GetCellBox();
    const POINT corner = Form->DocToViewPixels(box->GetAbsolutePixelPos({0, 0}));
    return RECT{corner.x, corner.y, corner.x + box->PixelRect.right - box->PixelRect.left,
                corner.y + box->PixelRect.bottom - box->PixelRect.top};
  };
  const RECT a = cell(1), c = cell(3);
  // Only the edge between a and b moves: b gives up what a gains, so c begins where it did.
  User.Drag(window, {a.right, a.top + 8}, {a.right + 60, a.top + 8});  // between two columns
  Run();
  EXPECT_NEAR(cell(1).right, a.right + 60, 6);
  EXPECT_EQ(cell(5).right, cell(1).right);  // in all rows
  EXPECT_EQ(cell(3).left, c.left);          // the others stay
  Key('Z', Ctrl);
  EXPECT_EQ(cell(1).right, a.right);

  const int shown = a.bottom - a.top;
  User.Drag(window, {a.left + 30, a.bottom}, {a.left + 30, a.bottom + 40});
  Run();
  EXPECT_NEAR(cell(1).bottom - cell(1).top, shown + 40, 3);

  // Measured only now, since the row above has become 40 pixels higher and pushed this one down.
  const RECT d = cell(5);
  User.MoveTo(window, {d.left + 30, d.top + 8});
  User.Click(window, {d.left - 1, d.top});  // the marker between the rows
  Run();
  EXPECT_EQ(Doc.GetTable(1).Rows.size(), 3u);
  // The new row stands between the two old ones and is empty.
  EXPECT_EQ(Text(Doc.GetTable(1).Rows[1].First), u"");
}

TEST_F(DocFormTest, TheOutlineOfAShapeIsEditedPointByPoint) {
  TDocBuilder b(Doc);
  TShape* shape = b.FloatingShape(3000, 1500, wkTight, {2000, 0, 5000, 1500});
  b.Pars(20, u"du texte");
  Open();
  // With this option a click on the shape opens its outline for editing, so it is set before the
  // click.
  GeneralOptions.FlagsDOff |= goShowWrapPoints;
  const HWND window = Form->GetHandle();
  RECT rect = shape->GetPixelRect();
  OffsetRect(&rect, shape->PlacedPage->PixelRect.left, shape->PlacedPage->PixelRect.top);
  const POINT origin = Form->DocToViewPixels({rect.left, rect.top});
  User.Click(window, {origin.x + 50, origin.y + 50});
  Run();
  ASSERT_EQ(Doc.WrapEditingShape, shape);
  const int width = rect.right - rect.left;
  // Point 0 is the top right corner. Dragging it to the middle of the top edge moves it without
  // adding one.
  User.Drag(window, {origin.x + width, origin.y}, {origin.x + width / 2, origin.y});
  Run();
  ASSERT_EQ(shape->Props.WrapPolygon.size(), 4u);
  EXPECT_NEAR(shape->Props.WrapPolygon[0].x, WrapPolygonUnits / 2, 200);
  User.Drag(window, {origin.x, origin.y + 50}, {origin.x + 20, origin.y + 50});  // a new point in the left edge
  Run();
  EXPECT_EQ(shape->Props.WrapPolygon.size(), 5u);
  // A click on the lower edge, without any dragging, also makes a point.
  User.Click(window, {origin.x + 60, origin.y + rect.bottom - rect.top});
  Run();
  EXPECT_EQ(shape->Props.WrapPolygon.size(), 6u);
  GeneralOptions.FlagsDOff &= ~uint32_t{goShowWrapPoints};
}

// ---- Headers

TEST_F(DocFormTest, ADoubleClickOpensTheHeaderAndLeavesIt) {
  TDocBuilder(Doc).Pars(120, u"Le texte");
  Open();
  const HWND window = Form->GetHandle();
  User.Click(window, PointOf(1, 3));
  Run();
  // Sixty pixels above the first line of the text, which is in the page's top margin.
  const POINT margin{PointOf(0, 0).x + 10, PointOf(0, 0).y - 60};
  User.DoubleClick(window, margin);
  Run();
  ASSERT_TRUE(Doc.EditedField);
  Type(u"Page de garde");
  EXPECT_EQ(Text(Doc.Caret.Par), u"Page de garde");
  EXPECT_EQ(Doc.GetStory(Doc.Caret.Par), stHeadersFooters);
  const POINT behindTitle = Form->DocToViewPixels({Doc.CaretX, Doc.CaretY});
  EXPECT_LT(behindTitle.y, PointOf(0, 0).y);
  User.DoubleClick(window, PointOf(4, 4));
  Run();
  EXPECT_FALSE(Doc.EditedField);
  EXPECT_EQ(Doc.Caret.Par, 4);
  User.DoubleClick(window, behindTitle);
  Run();
  ASSERT_TRUE(Doc.EditedField);
  // The double click behind the title places the caret after its 13 characters instead of
  // selecting a word.
  EXPECT_EQ(Doc.Caret.Offset, 13);
  User.DoubleClick(window, PointOf(4, 4));
  Run();
  Type(u"x");
  // The double click that left the header did not select texte either, or the x would have
  // replaced it.
  EXPECT_EQ(Text(4), u"Le txexte");
  while (Doc.CanUndo()) Doc.Undo();
  // Undoing everything also takes away the header that the first double click had made.
  EXPECT_EQ(Doc.StoryCounts[stHeadersFooters], 0);
  EXPECT_FALSE(Doc.Sections[0]->HeaderFooters[hsHeader]);
}

TEST_F(DocFormTest, ADoubleClickThatLeavesTheHeaderMovesNoPage) {
  TDocBuilder(Doc).Pars(120, u"Le texte");
  Open();
  Doc.ToggleHeaderFooterEditing(nullptr, 1);  // the caret of the text stays on the first page
  Doc.ScrollTo(0, Doc.Pages[1]->PixelRect.top);
  Run();
  // The fourth paragraph from the top of the second page, away from the page's edge.
  const int par = Doc.Pages[1]->FirstLine(StorySet(stMainText))->Par->GetIndex() + 3;
  const POINT clicked = PointOf(par, 4);
  User.DoubleClick(Form->GetHandle(), clicked);
  Run();
  EXPECT_FALSE(Doc.EditedField);
  EXPECT_EQ(Doc.Caret.Par, par);
  // The same letter must still be at the same point: going back to the caret on the first page
  // would have scrolled the view.
  EXPECT_EQ(PointOf(par, 4), clicked);
}

TEST_F(DocFormTest, ADoubleClickAtTheFootOpensTheFooterThoughThereIsNone) {
  TDocBuilder(Doc).Par(u"a");
  Open();
  Doc.SetZoom(50);
  Run();
  // The foot of the page has to be in the window before it can be clicked.
  Doc.ScrollTo(0, Doc.Pages[0]->PixelRect.bottom);
  Run();
  const RECT page = Doc.Pages[0]->PixelRect;
  User.DoubleClick(Form->GetHandle(), Form->DocToViewPixels({(page.left + page.right) / 2, page.bottom - 20}));
  Run();
  ASSERT_TRUE(Doc.EditedField);
  EXPECT_EQ(Doc.EditedField, Doc.Pages[0]->FooterField);
}

TEST_F(DocFormTest, TypingOverAWholeHeaderStaysInIt) {
  Open();
  Type(u"Le texte");
  Doc.ToggleHeaderFooterEditing();
  ASSERT_TRUE(Doc.EditedField);
  Type(u"Ancien");
  // Selects the header's text alone; the main text is checked at the end to be as it was.
  Key('A', Ctrl);
  Type(u"Nouveau");
  EXPECT_TRUE(Doc.EditedField);
  EXPECT_EQ(Text(Doc.Caret.Par), u"Nouveau");
  Key('A', Ctrl);
  Key(VK_DELETE);
  EXPECT_EQ(Text(Doc.Caret.Par), u"");
  // Emptying the header leaves its paragraph in place, and the count for the headers stays what it
  // is while they are edited.
  EXPECT_EQ(Doc.StoryCounts[stHeadersFooters], HeaderSlotCount);
  EXPECT_EQ(Text(0), u"Le texte");
}
