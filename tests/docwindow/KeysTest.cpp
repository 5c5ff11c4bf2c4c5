// Keys where the text is not plain: tables, headers, notes, several selections.
#include "foundation/core/Errors.h"
#include "foundation/managers/Fonts.h"
#include "tests/docwindow/Window.h"

namespace {

constexpr KeyModifiers Shift = KeyModifiers::Shift, Ctrl = KeyModifiers::Ctrl, Alt = KeyModifiers::Alt;

}  // namespace

// Three ways from a code to a character. Alt+X turns the hexadecimal digits in front of the caret
// into their character, 20ac into €, and Alt with the number pad takes decimal digits. On a
// character in a symbol font Alt+X works the other way and writes out its code.
TEST_F(DocFormTest, AltSpellsCharactersByTheirCode) {
  Open();
  Type(u"20ac");
  Key('X', Alt);
  User.KeyDown(VK_MENU);
  // The digits count as one code only while Alt stays down between KeyDown and KeyUp. 0233 is
  // decimal for hexadecimal e9, é, and the leading zero asks for the Windows code page.
  for (const int digit : {0, 2, 3, 3}) User.Key(VK_NUMPAD0 + digit);
  User.KeyUp(VK_MENU);
  Run();
  EXPECT_EQ(Text(), u"€é");

  TCharFormat normal;  // a symbol's code must be readable
  Doc.Styles[0]->ResolveFormat(&normal, nullptr);
  TRegFont* font = FontManager->GetRegFont(u"Signes");
  font->Symbol = true;
  const auto symbols = static_cast<int32_t>(font->Handle());
  // Only the é at offset 1 gets the symbol font. The € in front of it keeps its own font, so the
  // code that comes out covers offsets 1 to 4.
  Doc.Do.FormatFont(TCompoundFragment(MakeCharFragment(0, 1)), {{cpFont, symbols}});
  Key('X', Alt);
  EXPECT_EQ(Text(), u"€00e9");
  // Offset 3 is the e of 00e9. Left in the symbol font, the digits would show as signs, so they
  // have to take the font of the base style.
  EXPECT_EQ(Doc.GetCharFormatAt({0, 3})[cpFont], normal[cpFont]);
}

TEST_F(DocFormTest, AKeyWhoseCommandIsGivenUpIsNotTyped) {
  struct : TTestKeys {
    // EAbort stands for a command that the user gives up. The key counts as used all the same, so
    // no letter may follow from it.
    bool HandleHotKey(TWinControl&, TWndMessage&) override { throw EAbort(); }
  } keys;
  TDocBuilder(Doc).Par(u"Un texte");
  Open();
  // With the whole text selected, a P that came through would replace it, and the comparison at
  // the end would show that.
  Doc.SelectStory();
  TInterfaceHost& before = InterfaceHost();
  SetInterfaceHost(&keys);
  Key('P');
  // The host before has to come back, because keys lives only as long as this test.
  SetInterfaceHost(&before);
  EXPECT_EQ(Text(), u"Un texte");
}

// The mouse selects by words or lines, and Shift with a key then has to move the far end of that
// selection and not start again from the point of the click. The double click at offset 5 takes
// the word from offset 3, and the two keys lead over the space to offset 9, "deux t".
TEST_F(DocFormTest, ShiftGoesOnFromTheEndOfASelectionMadeWithTheMouse) {
  TDocBuilder(Doc).Par(u"Un deux trois").Par(u"quatre").Par(u"cinq");
  Open();
  User.DoubleClick(Form->GetHandle(), PointOf(0, 5));
  Key(VK_RIGHT, Shift | Ctrl);
  Key(VK_RIGHT, Shift);
  EXPECT_EQ(Selected(), u"deux t");
  // 30 pixels to the left of the text a click selects the whole line, so Shift+Down adds the
  // second paragraph up to its end.
  User.Click(Form->GetHandle(), {PointOf(0, 0).x - 30, PointOf(0, 0).y});
  Key(VK_DOWN, Shift);
  EXPECT_EQ(Doc.Selection[0], (TFragment{{0, 0}, Doc.GetParEndPos(1)}));
}

TEST_F(DocFormTest, ShiftGoesOnFromASelectionThatRunsOverACollapsedHeading) {
  for (const char16_t* chapter : {u"Aa", u"Bb", u"Cc"})
    TDocBuilder(Doc).Par(chapter, {{ppOutlineLevel, 0}}).Pars(2, u"du texte");
  Open();
  // The headings are paragraphs 0, 3 and 6. Folding 3 hides 4 and 5, so a selection over
  // everything falls into two ranges, and GetBounds gives the span from the first to the last.
  Doc.ToggleCollapse(3);
  const struct {
    int Start, Key;  // Start: the end of the text at which the selection begins
    KeyModifiers Modifiers;
    TFragment Expected;  // from the first range to the last
  } cases[] = {
      {VK_HOME, VK_UP, Shift, {{0, 0}, {7, 8}}},        {VK_HOME, VK_LEFT, Shift, {{0, 0}, {8, 8}}},
      {VK_HOME, VK_UP, Shift | Ctrl, {{0, 0}, {7, 9}}}, {VK_END, VK_DOWN, Shift, {{1, 0}, {8, 8}}},
      {VK_END, VK_RIGHT, Shift, {{0, 1}, {8, 8}}},
  };
  for (const auto& [start, key, modifiers, expected] : cases) {
    Key(start, Ctrl);
    Key(start == VK_HOME ? VK_END : VK_HOME, Ctrl | Shift);
    ASSERT_EQ(Doc.Selection.Count(), 2);
    Key(key, modifiers);
    EXPECT_EQ(Doc.Selection.GetBounds(), expected) << start << " " << key;
  }
  Doc.Select({{3, 0}, {7, 4}});  // by words, from within the heading
  // The anchor lies inside the first word, as after a selection by words. Shift+Right moves the
  // end from 4 to 5, and the beginning has to stay at 0 and not shrink to the anchor at 2.
  Doc.Anchor = {3, 2};
  Key(VK_RIGHT, Shift);
  EXPECT_EQ(Doc.Selection.GetBounds(), (TFragment{{3, 0}, {7, 5}}));
}

TEST_F(DocFormTest, TheColumnOfTheCaretCountsNoMarkInFrontOfALoneSectionBreak) {
  TDocBuilder(Doc).Par(u"Table").Par().SectionBreak(sbNextPage, u"").Par(u"Introduction");
  Open();
  // Paragraph 2 holds only the break, behind the empty paragraph 1. Up leads to "Table", and the
  // caret must land in front of its first letter and not farther right by the width of a paragraph
  // mark.
  Doc.SetCaretAt(2, 0);
  Key(VK_UP);
  EXPECT_EQ(Doc.Caret, TDocPos());
}

// Whatever the height of the window, and so also when the caret's place falls between two pages.
TEST_F(DocFormTest, APageKeyNeverJumpsFartherThanAWindow) {
  TDocBuilder(Doc).Pars(400, u"Une ligne");
  Open();
  // The height from the middle of the caret to 5 pixels above the second page, a place between the
  // two pages.
  const int32_t gap = Doc.GetPageRect(1).top - 5 - (Doc.CaretY + Doc.CaretSize.cy / 2);
  // The window's frame is kept and the view gets 10/18 of the gap, because two steps of nine
  // tenths of such a view add up to exactly the gap: 2 * 0.9 * 10/18 = 1.
  Form->SetBounds(0, 0, 1000, Form->GetHeight() - Form->ViewRect.bottom + gap * 10 / 18);
  Run();
  Key(VK_NEXT);
  Key(VK_NEXT);
  EXPECT_LE(Doc.Caret.Page, 1);
  // The other bound: the caret must not get stuck at the gap either.
  EXPECT_GT(Doc.Caret.Par, 30);
}

TEST_F(DocFormTest, ABlockOfCellsGrowsAndShrinksAtItsFreeCorner) {
  // Paragraphs: 0, then rows of 1-3, 5-7 and 9-11 with their ends, then 13.
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Row({u"g", u"h", u"i"}).Par(u"fin");
  Open();
  // Spells the selected cells by their letters. Row ends are left out, as they can be selected but
  // hold no cell.
  const auto cells = [&] {
    std::u16string letters;
    for (int par = 1; par < 12; par++) letters += Doc.IsPosSelected({par, 0}) && !Doc.IsRowEnd(par) ? Text(par) : u"";
    return letters;
  };
  Doc.SetCaretAt(6, 0);
  // The fixed corner is e, and each key moves the opposite one. From eh, End takes the free corner
  // to the last column, efhi, and a second End changes nothing. Home takes it across e to the
  // first column, degh. Up then brings it back over the row of e, from efhi to ef and on to bcef.
  const std::pair<int, const char16_t*> steps[] = {
      {VK_DOWN, u"eh"}, {VK_END, u"efhi"}, {VK_END, u"efhi"},  {VK_HOME, u"degh"}, {VK_END, u"efhi"}, {VK_UP, u"ef"},
      {VK_UP, u"bcef"}, {VK_LEFT, u"be"},  {VK_LEFT, u"abde"}, {VK_DOWN, u"de"},   {VK_RIGHT, u"e"}};
  for (const auto& [key, expected] : steps) {
    Key(key, Shift);
    EXPECT_EQ(cells(), expected);
  }

  Doc.SetCaretAt(0, 2, 0, cfClearSelection);  // from outside: row by row, and back all at once
  Key(VK_DOWN, Shift);
  EXPECT_EQ(cells(), u"abc");
  Key(VK_DOWN, Shift);
  EXPECT_EQ(cells(), u"abcdef");
  Key(VK_UP, Shift);
  EXPECT_EQ(Selected(), u"ant");

  Doc.SetCaretAt(0, 0, 0, cfClearSelection);  // in front of a row, nothing of it is selected
  // Paragraphs 4, 8 and 12 are the row ends. The first Down only reaches the end of paragraph 0,
  // and each further one takes in a whole row.
  for (const int last : {0, 4, 8, 12}) {
    Key(VK_DOWN, Shift);
    EXPECT_EQ(Doc.Selection[0], (TFragment{{0, 0}, Doc.GetParEndPos(last)}));
  }
  Doc.SetCaretAt(0, 0, 0, cfClearSelection);
  Key(VK_DOWN, Shift | Ctrl);
  Key(VK_UP, Shift);
  EXPECT_FALSE(Doc.HasSelection());

  Doc.SetCaretAt(13, 0);
  // Three times Up takes in the three rows from below, and a single Down gives them all back. As
  // the caret began at offset 0, nothing remains selected.
  for (const int key : {VK_UP, VK_UP, VK_UP, VK_DOWN}) Key(key, Shift);
  EXPECT_FALSE(Doc.HasSelection());
}

TEST_F(DocFormTest, EnterOnASelectedRowAddsOneBelow) {
  TDocBuilder(Doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par(u"fin");
  Open();
  Doc.SelectRanges(TCompoundFragment(Doc.GetRowRange(0)));
  Key(VK_RETURN);
  ASSERT_EQ(Doc.GetTable(0).Rows.size(), 3u);
  EXPECT_EQ(Text(0) + Text(1) + Text(3) + Text(4) + Text(6) + Text(7), u"abcd");
  // The joined text reads abcd wherever the empty row stands. The caret in paragraph 3 shows that
  // the new row is the middle one and that typing goes on in its first cell.
  EXPECT_EQ(Doc.Caret, (TDocPos{3, 0}));
}

TEST_F(DocFormTest, ABlockOfCellsTakesInAMergedOneAndGoesOnBesideIt) {
  TRowFormat other;
  for (const int32_t right : {2000, 4000, 6000}) other.Cells.push_back({.RightEdge = right});
  other.Cells[0].VMerged = true;
  // Copied after VMerged is set, so the first row has both flags: it belongs to the merged cell
  // and begins it.
  TRowFormat first = other;
  first.Cells[0].VMergeFirst = true;
  TDocBuilder(Doc)
      .Row({u"a", u"b", u"c"}, first)
      .Row({u"", u"d", u"e"}, other)
      .Row({u"", u"f", u"g"}, other)
      .Par(u"fin");
  Open();
  Doc.SetCaretAt(6, 0);
  // The fixed corner is e in the second row. The second Left reaches the merged cell, which begins
  // in the first row, so the block grows up to there. The paragraphs 4 and 8, which continue that
  // cell, are empty and add no letter.
  const std::pair<int, const char16_t*> steps[] = {{VK_LEFT, u"de"},   {VK_LEFT, u"abcde"}, {VK_DOWN, u"de"},
                                                   {VK_DOWN, u"defg"}, {VK_UP, u"de"},      {VK_UP, u"abcde"}};
  for (const auto& [key, expected] : steps) {
    Key(key, Shift);
    std::u16string letters;
    for (int par = 0; par < 12; par++) letters += Doc.IsPosSelected({par, 0}) && !Doc.IsRowEnd(par) ? Text(par) : u"";
    EXPECT_EQ(letters, expected);
  }
}

TEST_F(DocFormTest, LinesAreSelectedThroughATableAndOnBehindIt) {
  TRowFormat other;
  for (const int32_t right : {2000, 4000}) other.Cells.push_back({.RightEdge = right});
  other.Cells[0].VMerged = true;
  TRowFormat first = other, plain = other;
  first.Cells[0].VMergeFirst = true;
  plain.Cells[0].VMerged = false;
  TDocBuilder(Doc).Par(u"un").Row({u"a", u"b"}, first).Row({u"", u"c"}, other).Row({u"d", u"e"}, plain).Par(u"deux");
  TDocBuilder(Doc).Par(u"trois").Par(u"fin");
  Open();
  // Rows end at paragraphs 3, 6 and 9 and begin at 1, 4 and 7. From outside the table each step
  // takes in one row, in either direction, whether cells are merged or not. From inside, at c in
  // paragraph 5, the first step reaches only the cell e, 8, the next one completes the rows up to
  // 9, and then the text behind follows.
  const struct {
    TDocPos Start;
    int Key;
    std::vector<int> Ends;  // the first or last paragraph of the selection after each step
  } cases[] = {
      {{0, 1}, VK_DOWN, {3, 6, 9, 10, 11}}, {{11, 1}, VK_UP, {10, 7, 4, 1, 0}}, {{5, 0}, VK_DOWN, {8, 9, 10, 11}}};
  for (const auto& [start, key, ends] : cases) {
    Doc.SetCaretAt(start.Par, start.Offset, 0, cfClearSelection);
    for (const int end : ends) {
      Key(key, Shift);
      const TFragment bounds = Doc.Selection.GetBounds();
      EXPECT_EQ(key == VK_DOWN ? bounds.End.Par : bounds.Start.Par, end) << start.Par;
    }
  }
}

TEST_F(DocFormTest, ABlockOfCellsStaysInItsColumnBehindATitle) {
  TRowFormat columns, title;
  for (const int32_t right : {2000, 4000, 6000}) columns.Cells.push_back({.RightEdge = right});
  title.Cells.push_back({.RightEdge = 6000});
  TDocBuilder(Doc).Row({u"a", u"b", u"c"}, columns).Row({u"T"}, title).Row({u"d", u"e", u"f"}, columns).Par(u"fin");
  Open();
  Doc.SetCaretAt(1, 0);
  // The title is a single cell as wide as all three columns. The way from b through it has to end
  // in e, which needs the column of the start and not that of the title.
  for (int i = 0; i < 2; i++) Key(VK_DOWN, Shift);
  std::u16string letters;
  for (const int par : {0, 1, 2, 4, 6, 7, 8}) letters += Doc.IsPosSelected({par, 0}) ? Text(par) : u"";
  EXPECT_EQ(letters, u"bTe");
}

TEST_F(DocFormTest, ArrowsGoFromHeaderToHeaderAndEscapeLeaves) {
  TDocBuilder(Doc).Pars(120, u"Le texte");
  Open();
  Doc.SetCaretAt(2, 3);
  Doc.ToggleHeaderFooterEditing();
  Type(u"Titre");
  Key(VK_UP);
  EXPECT_EQ(Doc.EditedPage, 0);
  Key(VK_DOWN);
  EXPECT_EQ(Doc.EditedPage, 1);
  // The second page shows the same header, so the caret keeps its place behind the five letters of
  // Titre.
  EXPECT_EQ(Doc.Caret.Offset, 5);
  EXPECT_TRUE(Doc.IsCaretVisible());
  Key(VK_UP);
  EXPECT_EQ(Doc.EditedPage, 0);
  Key(VK_ESCAPE);
  EXPECT_FALSE(Doc.EditedField);
  EXPECT_EQ(Doc.Caret, (TDocPos{2, 3}));
}

TEST_F(DocFormTest, EscapeLeadsFromANoteToBehindItsReference) {
  Open();
  Type(u"mot");
  Doc.Do.InsertNote(false);
  Type(u"la note");
  ASSERT_TRUE(Doc.IsNotePar(Doc.Caret.Par));
  Key(VK_ESCAPE);
  // The reference takes one character behind the three of "mot", at offset 3, so behind it is
  // offset 4.
  EXPECT_EQ(Doc.Caret, (TDocPos{0, 4}));
}

TEST_F(DocFormTest, TypingGoesIntoAllSelectedRangesUntilTheCaretMoves) {
  TDocBuilder(Doc).Par(u"un chat, un chat").Par(u"le chat dort").Row({u"a", u"b"}).Row({u"", u"d"}).Par(u"fin");
  Open();
  Doc.Select(MakeParFragment(0, 3, 7));
  for (const TFragment& range : {MakeParFragment(0, 12, 16), MakeParFragment(1, 3, 7)}) {
    // Without remembering the ranges selected so far, adding the next one would have nothing to
    // build on.
    Doc.RememberSelection();
    Doc.Select(range, slAdd);
  }
  Type(u"l");
  // One undo has to bring back the text in all three places and the three ranges with it, since
  // "lion" then goes into each of them again.
  Key('Z', Ctrl);
  EXPECT_EQ(Text(0) + Text(1), u"un chat, un chatle chat dort");
  Type(u"lion");
  EXPECT_EQ(Text(0) + Text(1), u"un lion, un lionle lion dort");
  Key(VK_HOME);
  Type(u"x");
  EXPECT_EQ(Text(0) + Text(1), u"xun lion, un lionle lion dort");

  // A block of four cells, one of them empty: each gets the text, and "fin" behind the table stays
  // as it is.
  Doc.Select(2, 0, 6, 1);
  Type(u"ok");
  EXPECT_EQ(Text(2) + Text(3) + Text(5) + Text(6) + Text(8), u"okokokokfin");
}
