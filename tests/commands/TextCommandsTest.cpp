/*
 * Runs editing commands on small documents in a test window and checks the text, caret, selection,
 * sections and history that they leave. A test builds its document or loads it from RTF, opens the
 * window, places the caret or a selection, and then executes commands, types or pastes. Positions
 * are a paragraph and an offset in it; a table row takes one paragraph for each cell and one more
 * for its end, which shifts the numbers behind it. Several tests try many commands on one document
 * and undo each, so a step that is not undone exactly also spoils the next round.
 */
#include "commands/text/ProtectionCommands.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/MultipleTyping.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/Fixtures.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

// "|" ends a paragraph; what stands between "[" and "]" is selected, or the caret is at "^".
TEST_F(CommandTest, ParagraphsAndLettersChangeAsTheirCommandsSay) {
  // A "\f" in Before is typed like a letter, makes a break, and comes back as "\b" in After. In
  // the sorting case with such a break, the lines change places but the break stays behind the
  // last of them.
  struct {
    int Command;
    const char16_t *Before, *After;
  } const cases[] = {
      {cmJoinParagraphs, u"[un|deux||trois|quatre]", u"un deux||trois quatre"},
      {cmJoinParagraphs, u"[au-|dessus -|deux]", u"au-dessus - deux"},
      {cmJoinParagraphs, u"[  La toiture de|   l'abri  |\t est|  bleue]", u"  La toiture de l'abri est bleue"},
      {cmJoinParagraphs, u"[il chante|\"Douce nuit\"|& joue 5|€, (oui|)]",
       u"il chante \"Douce nuit\" & joue 5 €, (oui)"},
      {cmSortAscending, u"[pomme|éclair|Abricot|zeste]|a", u"Abricot|éclair|pomme|zeste|a"},
      {cmSortDescending, u"[pomme|éclair|Abricot]|a", u"pomme|éclair|Abricot|a"},
      {cmSortAscending, u"[pomme|éclair]\f|a", u"éclair|pomme\b|a"},
      {cmMoveParagraphsUp, u"un|deux|tr^ois|quatre", u"un|trois|deux|quatre"},
      {cmMoveParagraphsDown, u"un|d[eux|tr]ois|quatre|cinq", u"un|quatre|deux|trois|cinq"},
      {cmMoveParagraphsUp, u"u^n|deux", u"un|deux"},
      {cmMoveParagraphsUp, u"\fu^n", u"\bun"},
      {cmMoveParagraphsDown, u"un|deu^x", u"un|deux"},
      {cmUpperCase, u"la forêt d'É^mile", u"la forêt D'ÉMILE"},
      {cmLowerCase, u"[LA FORÊT] D'ÉMILE", u"la forêt D'ÉMILE"},
      {cmLowerCase, u"[ΛΟΓΑΡΙΑΣΜΟΣ ΚΑΛΟΣ]", u"λογαριασμος καλος"},
      {cmInvertCase, u"[La Forêt]", u"lA fORÊT"},
      {cmSentenceCase, u"[LE VENT. la SNCF roule.]", u"Le vent. La SNCF roule."},
      {cmTitleCase, u"[le vent se lève]", u"Le Vent Se Lève"},
      {cmSentenceCase, u"[bonjour à l'ONU de Paris. le pH, 5 mL, l'HbA1c.]",
       u"Bonjour à l'ONU de Paris. Le pH, 5 mL, l'HbA1c."},
      {cmTitleCase, u"[l'homme de l'ONU]", u"L'Homme De L'ONU"},
      {cmTitleCase, u"[aujourd'hui, quelqu’un qu'elle voit]", u"Aujourd'hui, Quelqu’un Qu'Elle Voit"},
      {cmTitleCase, u"[Il dit oui. BONJOUR A TOUS.]", u"Il Dit Oui. Bonjour A Tous."},
      {cmDelete, u"un [mot]\u00A0: fin", u"un\x0B: fin"},
      {cmDeleteBackward, u"x😀^y", u"xy"},
      {cmDeleteLine, u"un|de^ux|trois", u"un|trois"},
      {cmDeleteToLineStart, u"un deux tr^ois", u"ois"},
      {cmDeleteToLineEnd, u"un deux tr^ois|fin", u"un deux tr|fin"},
      {cmDeletePreviousWord, u"un deux ^trois", u"un trois"},
      {cmDeletePreviousWord, u"un deux^|trois", u"un |trois"},
      {cmDeleteNextWord, u"un ^deux trois", u"un trois"},
      {cmDeleteBackward, u"un|^deux", u"undeux"},
      {cmDelete, u"un^|deux", u"undeux"},
      {cmDelete, u"un deux^", u"un deux"},
      {cmDeleteNextWord, u"un deux^", u"un deux"},
      {cmDeleteBackward, u"^un deux", u"un deux"},
      {cmInvertSelection, u"un [deux] trois", u"un deux trois"},
  };
  Doc.InitNewDocument();
  Open();
  for (const auto& item : cases) {
    Doc.SelectStory();
    // The document is shared by all cases, so the text of the case before is cleared first.
    Doc.Do.DeleteText(Doc.Selection);
    // A paragraph of -1 means that no "[" was met and there is only a caret.
    TDocPos from{-1, 0}, to;
    for (const char16_t* c = item.Before; *c; c++) {
      // The marks are not typed; they only record where the caret stands at that moment. For
      // "u[n]" the selection would run from offset 1 to offset 2.
      if (*c == u'[') from = Doc.Caret;
      if (*c == u'|') Doc.Do.TypeText(u"\r");
      if (*c == u']' || *c == u'^') to = Doc.Caret;
      // One UTF-16 unit is typed at a time, so an emoji arrives in two halves. The case with
      // "x😀^y" then shows that a single backspace takes both.
      if (std::u16string_view(u"[]^|").find(*c) == std::u16string_view::npos) Doc.Do.TypeText({c, 1});
    }
    Doc.SetCaretAt(to.Par, to.Offset);
    if (from.Par >= 0) Doc.Select(TFragment{from, to});
    ExecuteCommand(item.Command);
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) text += Doc.Pars[par]->GetText();
    // The end marks become bars again, as in the table. The last one is dropped, because the table
    // writes no bar behind its last paragraph.
    std::ranges::replace(text, char16_t{scParEnd}, u'|');
    text.pop_back();
    EXPECT_EQ(text, item.After) << item.Command;
  }
}

TEST_F(CommandTest, NoBookmarkHoldsParagraphsInTheirPlace) {
  Open();
  for (const auto& [command, text] : {std::pair{cmMoveParagraphsDown, u"un|deux|trois"},
                                      {cmMoveParagraphsUp, u"deux|un|trois"},
                                      {cmSortAscending, u"deux|trois|un"}}) {
    // The bookmark starts before "trois" and ends behind "deux", so each of the moves has to carry
    // a paragraph across one of its ends.
    ASSERT_TRUE(Doc.LoadBytes("{\\rtf1 un\\par{\\*\\bkmkstart b}trois\\par deux{\\*\\bkmkend b}\\par}"));
    command == cmSortAscending ? Doc.SelectStory() : Doc.SetCaretAt(command == cmMoveParagraphsUp ? 2 : 1, 0);
    // The second run has its own point. Moving up takes "deux" over two paragraphs, while "trois",
    // moved down, is last after one step and has to stay there.
    for (int i = 0; i < 2; i++) ExecuteCommand(command);
    EXPECT_EQ(Text(0) + u"|" + Text(1) + u"|" + Text(2), text) << command;
  }
}

TEST_F(CommandTest, ChaptersAreNotSortedWithoutTheirTables) {
  Open();
  // The table follows the text of chapter A and so belongs to that chapter, though the selection
  // ends in its heading.
  for (const char* behind : {"", "\\trowd\\cellx3000\\pard\\intbl t\\cell\\row\\pard z\\par"}) {
    ASSERT_TRUE(Doc.LoadBytes("{\\rtf1\\outlinelevel0 B\\par\\pard b\\par\\outlinelevel0 A\\par\\pard a\\par" +
                              std::string(behind) + "}"));
    Doc.Select({{0, 0}, {2, 1}});
    // Sorting is allowed only when nothing stands behind, because moving the chapter would
    // otherwise leave its table where it was.
    EXPECT_EQ(IsCommandEnabled(cmSortAscending), *behind == 0) << behind;
  }
}

TEST_F(CommandTest, AnEmptyHeadingStaysWhenTheLineBehindItGoes) {
  Doc.InitNewDocument();
  Doc.EnsureBuiltinStyle(siHeading1);
  const int heading = Doc.Styles.IndexOfId(siHeading1);
  Open();
  for (const int command : {cmDeleteBackward, cmDelete}) {
    Doc.Do.ApplyStyle(heading);
    // Leaves a second paragraph with the caret in it, ready for backspace. For Delete the caret
    // goes back to the empty heading, so that the same two lines are joined from the other side.
    Doc.Do.TypeText(u"\r");
    if (command == cmDelete) Doc.SetCaretAt(0, 0);
    ExecuteCommand(command);
    // A last paragraph of 0 means that the two lines have become one.
    EXPECT_EQ(Doc.GetStoryEnd(stMainText), 0);
    EXPECT_EQ(Doc.Pars[0]->Format[ppStyle], heading);
    Doc.Do.InsertSectionBreak(sbNextPage);
    ExecuteCommand(cmDeleteBackward);
    EXPECT_EQ(Doc.Pars[0]->Format[ppStyle], heading) << "the break has no style to give";
  }
}

// Alone in its paragraph, in front of text or behind it.
TEST_F(CommandTest, ABreakGoesFromBothSidesWhereverItStands) {
  Open();
  for (const std::string text : {"un\\par\\page\\par deux", "un\\par\\page deux", "un\\page\\par deux",
                                 "un\\par\\column\\par deux", "un\\par\\column deux", "un\\column\\par deux"}) {
    ASSERT_TRUE(Doc.LoadBytes("{\\rtf1 " + text + "\\par}"));
    for (const int command : {cmDelete, cmDeleteNextWord, cmDeleteBackward, cmDeletePreviousWord}) {
      const bool forward = command == cmDelete || command == cmDeleteNextWord;
      const int last = Doc.GetStoryEnd(stMainText);
      // This is where "deux" begins: its four letters and the end mark are the last 5 characters.
      // The offset is 0 when the break stands in an earlier paragraph and 1 when it stands right
      // before the word.
      const TDocPos start{last, Doc.GetParLength(last) - 5};
      forward ? Doc.SetCaretAt(0, 2) : Doc.SetCaretAt(start.Par, start.Offset);
      ExecuteCommand(command);
      // One command has to take the break together with the paragraph end beside it, but not the
      // end that keeps the two words apart.
      EXPECT_EQ(Text(0) + u"|" + Text(1), u"un|deux") << text << command;
      // The caret stays by the word it started from: behind "un" when deleting forwards, before
      // "deux" when deleting backwards.
      EXPECT_EQ(Doc.Caret, forward ? (TDocPos{0, 2}) : (TDocPos{1, 0})) << text << command;
      // Brings the break back for the next command on the same text.
      Doc.Undo();
    }
  }
}

TEST_F(CommandTest, AColumnBreakOnAnEmptyLineIsTakenBack) {
  TDocBuilder(Doc).Par(u"un").Par().Par(u"deux");
  Open();
  Doc.SetCaretAt(1, 0);
  ExecuteCommand(cmInsertColumnBreak);
  ExecuteCommand(cmDeleteBackward);
  // Only the break goes; the empty line it was put on stays between the two words.
  EXPECT_EQ(Text(0) + u"|" + Text(1) + u"|" + Text(2), u"un||deux");
}

TEST_F(CommandTest, AHeadingThatWasPartedAndJoinedIsCitedWhole) {
  Open();
  ASSERT_TRUE(Doc.LoadBytes("{\\rtf1 {\\*\\bkmkstart _Ref1}Les prix{\\*\\bkmkend _Ref1}\\par fin\\par}"));
  for (const int command : {cmDeleteBackward, cmDelete}) {
    Doc.SetCaretAt(0, 4);
    // Parts the heading into "Les " and "prix" with the bookmark lying over both. Backspace joins
    // them from the second line, Delete from the end of the first.
    ExecuteCommand(cmInsertParagraph);
    if (command == cmDelete) Doc.SetCaretAt(0, 4);
    ExecuteCommand(command);
    // The bookmark must cover both halves again, with no paragraph end left in its text.
    EXPECT_EQ(Doc.GetText(Doc.GetFieldRange(*Doc.FindBookmark(u"_Ref1"))), u"Les prix");
    EXPECT_EQ(Doc.Caret, (TDocPos{0, 4}));
  }
  while (Doc.CanUndo()) Doc.Undo();
  // The same has to hold at the very beginning of the history, not only after each joining.
  EXPECT_EQ(Doc.GetText(Doc.GetFieldRange(*Doc.FindBookmark(u"_Ref1"))), u"Les prix");
}

TEST_F(CommandTest, EnterAtTheTopOfAPageMakesALineThere) {
  Open();
  for (const std::string text : {"un\\par\\page\\par deux", "un\\par\\page deux", "un\\page\\par deux"}) {
    ASSERT_TRUE(Doc.LoadBytes("{\\rtf1 " + text + "\\par}"));
    const int last = Doc.GetStoryEnd(stMainText);
    Doc.SetCaretAt(last, Doc.GetParLength(last) - 5);
    ExecuteCommand(cmInsertParagraph);
    EXPECT_EQ(Text(Doc.Caret.Par), u"deux") << text;
    // A length of 1 is the end mark alone: the paragraph before "deux" is the new empty line and
    // not the one with the page break.
    EXPECT_EQ(Doc.GetParLength(Doc.Caret.Par - 1), 1) << text;
  }
}

TEST_F(CommandTest, ASectionBreakBeforeATableCanBeDeleted) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"un").Row({u"a", u"b"}).Par(u"fin");
  Open();
  for (const bool selected : {false, true}) {
    Doc.SetCaretAt(0, 2);
    // The break is the one character behind "un", so it is deleted once from the caret and once as
    // a selection.
    if (selected) Doc.Select(0, 2, 0, 3);
    ExecuteCommand(cmDelete);
    EXPECT_EQ(Doc.Sections.size(), 1u);
    EXPECT_EQ(Text(0), u"un");
    // The table begins right behind "un", which has to keep a paragraph end of its own so that it
    // does not run into the first cell.
    EXPECT_TRUE(Doc.IsInTable(1));
    Doc.Undo();
  }
}

TEST_F(CommandTest, BehindAPageBreakATableGoesOnAtTheTop) {
  TDocBuilder(Doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  Open();
  // Paragraph 4 is the cell "d", the second of its row. The break cannot stand inside a row, so it
  // goes before the whole row.
  Doc.SetCaretAt(4, 0);
  ExecuteCommand(cmInsertPageBreak);
  EXPECT_EQ(Doc.Pars[3]->GetChar(0), scPageBreak);
  EXPECT_EQ(Text(4), u"c");
  // The break's paragraph has moved the row on by one, so 4 is now "c": the caret goes to the
  // beginning of the row, not back to its old cell.
  EXPECT_EQ(Doc.Caret, (TDocPos{4, 0}));
}

TEST_F(CommandTest, ATitleAcrossStaysWhereAColumnIsTypedOver) {
  TRowFormat title;
  // The title has a single cell as wide as the two cells of the other rows together, so it lies
  // across the column that is selected below.
  title.Cells.resize(1);
  title.Cells[0].RightEdge = 2000;
  TRowFormat row;
  row.Cells.resize(2);
  row.Cells[0].RightEdge = 1000;
  row.Cells[1].RightEdge = 2000;
  TDocBuilder(Doc).Row({u"titre"}, title).Row({u"a", u"b"}, row).Row({u"c", u"d"}, row).Par();
  Open();
  Doc.SetCaretAt(3, 0);
  ExecuteCommand(cmSelectColumn);
  ASSERT_TRUE(TypeAtAllPlaces(Doc, u"x"));
  EXPECT_EQ(Text(0), u"titre");
  // Paragraphs 3 and 6 are the cells "b" and "d", the second column. Both get the letter, while
  // the title is not part of the selection.
  EXPECT_EQ(Text(3) + Text(6), u"xx");
}

TEST_F(CommandTest, ReturnGoesIntoEachSelectedCellAsLettersDo) {
  TDocBuilder(Doc).Row({u"a", u"b", u"c"}).Par();
  Open();
  Doc.Select({{0, 0}, Doc.GetParEndPos(1)});
  ExecuteCommand(cmInsertParagraph);
  // Each of the two selected cells loses its letter and gets a second empty paragraph, which makes
  // four of them, and so "c" moves from 2 to 4.
  EXPECT_EQ(Text(0) + Text(1) + Text(2) + Text(3), u"");
  EXPECT_EQ(Text(4), u"c");
}

TEST_F(CommandTest, TheTextsRoundADeletedSectionBreakStayApart) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"un").Par(u"deux", {{ppAlignment, paCenter}});
  Open();
  for (const int command : {cmDeleteBackward, cmDelete, cmDeletePreviousWord, cmDeleteNextWord}) {
    // Commands that delete forwards start behind "un", the others before "deux"; both places touch
    // the same break.
    const TDocPos caret = command == cmDelete || command == cmDeleteNextWord ? TDocPos{0, 2} : TDocPos{1, 0};
    Doc.SetCaretAt(caret.Par, caret.Offset);
    ExecuteCommand(command);
    EXPECT_EQ(Doc.Sections.size(), 1u);
    EXPECT_EQ(Text(0), u"un");
    // The paragraphs are not joined, so "deux" stays centred and does not take over the alignment
    // of "un".
    EXPECT_EQ(Doc.Pars[1]->Format[ppAlignment], paCenter);
    EXPECT_EQ(Doc.Caret, caret);
    Doc.Undo();
    EXPECT_EQ(Doc.Sections.size(), 2u);
  }
}

TEST_F(CommandTest, ADeletedBreakTurnsNoPagesBeforeAWideOneOrBehindIt) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"a").SectionBreak(sbNextPage, u"w").Par(u"b");
  Doc.Sections[1]->PageSetup.Landscape = 1;
  Open();
  // The first two places touch the break between "a" and "w", the last two the one between "w" and
  // "b". At offset 0 the break is deleted backwards, elsewhere forwards.
  for (const TDocPos caret : {TDocPos{1, 0}, {0, 1}, {2, 0}, {1, 1}}) {
    Doc.SetCaretAt(caret.Par, caret.Offset);
    ExecuteCommand(caret.Offset == 0 ? cmDeleteBackward : cmDelete);
    ASSERT_EQ(Doc.Sections.size(), 2u);
    // Whichever break goes, "w" joins a neighbour and its page becomes upright; neither "a" nor
    // "b" may turn landscape for it.
    for (const auto& section : Doc.Sections) EXPECT_EQ(section->PageSetup.Landscape, 0);
    EXPECT_EQ(Text(0) + Text(1) + Text(2), u"awb");
    EXPECT_EQ(Doc.Caret, caret);
    Doc.Undo();
    EXPECT_EQ(Doc.Sections[1]->PageSetup.Landscape, 1);
  }
}

TEST_F(CommandTest, TextThatGoesAcrossTheEndOfASectionTurnsNoPagesInFront) {
  // The first section holds "a" and "b", the second "cd" and "e", the third "f". The second and
  // third are wide.
  TDocBuilder(Doc).Par(u"a").SectionBreak(sbNextPage, u"b").Par(u"cd").SectionBreak(sbNextPage, u"e").Par(u"f");
  for (const size_t wide : {1, 2}) Doc.Sections[wide]->PageSetup.Landscape = 1;
  // Only the second section gets a header of its own; the third shows the same one because it has
  // none.
  Doc.GiveSectionHeader(*Doc.Sections[1], hsHeader);
  Doc.InsertText(u"H", Doc.GetFieldRange(*Doc.Sections[1]->HeaderFooters[hsHeader]).Start);
  Open();
  const auto headerOf = [&](size_t i) { return GetHeaderLook(Doc, Doc.Sections[i]->GetShownHeader(hsHeader)).Text; };
  const std::function<void()> ways[] = {[] { ExecuteCommand(cmDelete); }, [] { ExecuteCommand(cmCut); },
                                        [&] { Doc.Do.TypeText(u"x"); }};
  for (const auto& way : ways) {
    // Takes "b", the break behind it and "c", so that the rest of the second section joins the
    // first.
    Doc.Select({{1, 0}, {2, 1}});
    way();
    ASSERT_EQ(Doc.Sections.size(), 2u);
    // The joined section keeps the page and the empty header of the first, although what stands at
    // its end came from the second.
    EXPECT_EQ(Doc.Sections[0]->PageSetup.Landscape, 0);
    EXPECT_EQ(headerOf(0), u"");
    EXPECT_EQ(headerOf(1), u"H");  // which it had from the section that is gone
    Doc.Undo();
    EXPECT_EQ(Doc.Sections.size(), 3u);
  }
}

TEST_F(CommandTest, ATableIsCopiedCutAndPasted) {
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b"}).Row({u"c", u"d"}).Par(u"après");
  Open();
  Doc.Select(Doc.GetRowRange(1));
  ExecuteCommand(cmCopy);
  EXPECT_TRUE(IsCommandEnabled(cmPaste));
  Doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmPaste);
  // The row was pasted before "avant", so the document now begins with a table, and that table has
  // one row only.
  EXPECT_TRUE(Doc.IsInTable(0));
  EXPECT_EQ(Doc.GetTable(0).Rows.size(), 1u);
  Doc.Undo();
  Doc.Select(Doc.GetTableRange(1));
  ExecuteCommand(cmCut);  // the table goes, not only its text
  EXPECT_EQ(Text(0), u"avant");
  EXPECT_EQ(Text(1), u"après");
}

TEST_F(CommandTest, AWordTakesOneSpaceAtMostWithItAndBringsItBack) {
  // Where the word has a lone space beside it, that space goes with it, so that "un MOT deux" does
  // not end up with two. Longer runs are kept as somebody's alignment: "un   MOT deux" loses only
  // the single space behind the word, and "Nom     MOT     Date" keeps all ten. A no-break space
  // or a tab is left alone.
  const struct {
    std::u16string_view Text, Left;
  } cases[] = {
      {u"un MOT deux", u"un deux"},
      {u"Nom     MOT     Date", u"Nom          Date"},
      {u"un MOT   deux", u"un   deux"},
      {u"un   MOT deux", u"un   deux"},
      {u"Nom :     MOT", u"Nom :     "},
      {u"un MOT.", u"un."},
      {u"MOT deux", u"deux"},
      {u"un MOT", u"un"},
      {u"fin.  MOT   ", u"fin.     "},
      {u"(MOT deux)", u"(deux)"},
      {u"« MOT »", u"« »"},
      {u"«\u00A0MOT\u00A0»", u"«\u00A0\u00A0»"},
      {u"\u2192 MOT \u2190", u"\u2192  \u2190"},
      {u"a\tMOT b", u"a\tb"},
  };
  TDocBuilder builder(Doc);
  for (const auto& c : cases) builder.Par(c.Text);
  Open();
  for (int par = 0; par < std::ssize(cases); par++) {
    const std::u16string before = Text(par);
    const auto at = static_cast<int32_t>(before.find(u"MOT"));
    Doc.Select(MakeParFragment(par, at, at + 3));
    ExecuteCommand(cmCut);
    EXPECT_EQ(WideToUtf8(Text(par)), WideToUtf8(cases[par].Left));
    ExecuteCommand(cmPaste);
    // Pasting at the same place has to restore the space that went, so that cutting and pasting
    // back changes nothing.
    EXPECT_EQ(WideToUtf8(Text(par)), WideToUtf8(before));
  }
}

TEST_F(CommandTest, SortingOffersToSelectTheDuplicates) {
  TDocBuilder(Doc).Par(u"b").Par(u"a").Par(u"b").Par();
  Open();
  // Answers the question whether the duplicates are to be selected.
  const TAnswers answers({mrYes});
  Doc.Select(0, 0, 3, 0);
  ExecuteCommand(cmSortAscending);
  // Sorted, the lines are "a", "b", "b". Only the second "b" is selected, so deleting the
  // selection would leave one of each.
  EXPECT_EQ(Doc.Selection, Doc.GetParRange(2));
}

TEST_F(CommandTest, BookmarksAreVisitedRoundAndRoundOutsideOfHeaders) {
  TDocBuilder(Doc).Field(fkBookmark, 0, u"un", u"a").Par().Field(fkBookmark, 0, u"deux", u"b").Par(u"fin");
  Open();
  Doc.ToggleHeaderFooterEditing();
  // This bookmark lies in the header. If it were visited, the next one after the body's last would
  // be this one and not "un".
  Doc.Do.InsertBookmark(u"tête");
  Doc.ToggleHeaderFooterEditing();
  // The caret is behind both bookmarks of the body, so the search for the next one starts over at
  // the first, and going back from there leads round to the last.
  Doc.SetCaretAt(1, 3);
  ExecuteCommand(cmNextBookmark);
  EXPECT_EQ(Doc.LastBookmark, u"un");
  ExecuteCommand(cmPreviousBookmark);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 0}));
}

TEST_F(CommandTest, WhatChangesTheSelectionPaintsAllOfIt) {
  TDocBuilder b(Doc);
  // The large letter is a drop cap and reaches beside the lines that follow, so a selection that
  // touches it changes more of the picture than its own line.
  const TField* dropCap = b.Par(u"Un deux trois").Begin(fkDropCap);
  b.Format({{cpSize, 100}}).Text(u"Q").End(dropCap).Format({{cpSize, 24}}).Par(u"uatre").Par(u"cinq");
  Open();
  Type(u"x");
  const std::function<void()> changes[] = {[&] { Doc.Select(1, 0, 1, 3); }, [&] { Doc.Select(1, 1, 2, 4); },
                                           [&] { ExecuteCommand(cmUndo); }};
  for (const auto& change : changes) {
    change();
    Run();
    // What the change painted by itself is kept and then compared with a complete repaint. A
    // difference means that some part was not painted anew. The messages are run before each
    // picture so that the painting is done.
    const Screenshot shown = TakeScreenshot(Form->GetHandle());
    Doc.Repaint();
    Run();
    EXPECT_TRUE(shown.Pixels == TakeScreenshot(Form->GetHandle()).Pixels);
  }
}

TEST_F(CommandTest, WhatIsTypedOverASelectionIsAStepOfItsOwn) {
  Open();
  Type(u"Bonjour");
  Doc.Select(MakeParFragment(0, 6, 7));
  Type(u"xy");
  // Replacing the "r" with "xy" must not melt into the word typed before: the first undo brings
  // back "Bonjour" whole, and only the second empties the line.
  const std::pair<int, std::u16string_view> steps[] = {
      {cmUndo, u"Bonjour"}, {cmUndo, u""}, {cmRedo, u"Bonjour"}, {cmRedo, u"Bonjouxy"}};
  for (const auto& [command, text] : steps) {
    ExecuteCommand(command);
    EXPECT_EQ(Text(), text);
  }
}

TEST_F(CommandTest, TypingAtSeveralPlacesEndsOnlyWhenItsBeginningIsUndone) {
  TDocBuilder(Doc).Par(u"a, b");
  Open();
  // With this option off, one undo takes back a single letter and not a word. The old options
  // return at the end of the test.
  const TValueScope options(EditOptions.Flags, EditOptions.Flags & ~eoUndoWords);
  TCompoundFragment ranges = MakeParFragment(0, 0, 1);
  ranges.Add(MakeParFragment(0, 3, 4));
  Doc.SelectRanges(ranges);
  Type(u"xy");
  // Takes the "y" back at both places, and typing has to go on at both afterwards.
  ExecuteCommand(cmUndo);
  Type(u"z");
  EXPECT_EQ(Text(), u"xz, xz");
  ExecuteCommand(cmDeleteBackward);
  ExecuteCommand(cmDeleteBackward);
  Type(u"😀");
  // One backspace removes the whole emoji, though it consists of two UTF-16 units, and it does so
  // at each place.
  ExecuteCommand(cmDeleteBackward);
  Type(u"u");
  EXPECT_EQ(Text(), u"u, u");
  // Behind the first "u" the comma is deleted. Behind the second there is only the end mark of the
  // paragraph.
  ExecuteCommand(cmDelete);  // a mark stays
  EXPECT_EQ(Text(), u"u u");
  ExecuteCommand(cmUndo);
  // The first undo returns the comma, the second removes the "u". The places outlast both, as the
  // next letter shows.
  ExecuteCommand(cmUndo);
  Type(u"v");
  EXPECT_EQ(Text(), u"v, v");
  ExecuteCommand(cmUndoAll);
  EXPECT_EQ(Text(), u"a, b");
  // Only now, with the very first letter undone, are the places given up.
  EXPECT_TRUE(Doc.OvertypePlaces.empty());
}

TEST_F(CommandTest, RangesAreProtectedAndFreed) {
  TDocBuilder(Doc).Par(u"un deux trois");
  Open();
  TCompoundFragment ranges = MakeParFragment(0, 0, 2);
  // The ranges are "un" and "trois"; "deux" between them stays free.
  ranges.Add(MakeParFragment(0, 8, 13));
  Doc.SelectRanges(ranges);
  ExecuteCommand(cmProtectSelection);
  EXPECT_EQ(GetCheckState(cmProtectSelection), csOn);
  EXPECT_EQ(Doc.ProtectedRanges, ranges);
  ExecuteCommand(cmProtectSelection);
  EXPECT_EQ(GetCheckState(cmProtectSelection), csOff);

  // Takes back the freeing, so both ranges are protected again for what follows.
  Doc.Undo();
  // Stands in for the choice among the protected ranges and picks the last one. The original
  // function returns when the test ends.
  const TValueScope board(ChosenProtectedMarks, decltype(ChosenProtectedMarks)([](TDoc& doc) {
                            TList<TField*> last;
                            last.Add(doc.ProtectedMarks.Last());
                            return last;
                          }));
  Doc.SetCaretAt(0, 3, 0, cfClearSelection);
  ExecuteCommand(cmCopyProtected);
  ExecuteCommand(cmPaste);
  ExecuteCommand(cmDeleteProtected);
  // "trois" is copied to offset 3 with a space behind it. Then the last range, the "trois" at the
  // end, is deleted, and the space in front of it stays.
  EXPECT_EQ(Text(), u"un trois deux ");
}

TEST_F(CommandTest, TheLastParagraphOfASectionIsCopiedWhole) {
  TDocBuilder(Doc).SectionBreak(sbNextPage, u"a").Par(u"b");
  Open();
  Doc.SetCaretAt(0, 1);
  ExecuteCommand(cmSelectParagraph);
  ExecuteCommand(cmCopy);
  Doc.SetCaretAt(1, 0, 0, cfClearSelection);
  ExecuteCommand(cmPaste);
  // The copy of "a" comes in as a paragraph of its own and does not run into "b".
  EXPECT_EQ(Doc.Pars.Count(), 3);
  EXPECT_EQ(Doc.Pars[1]->GetText(), u"a\2");
}

TEST_F(CommandTest, APastedPictureHidesNoOtherAndTakesTheFormatOfItsPlace) {
  TDocBuilder text(Doc);
  TShape* original = text.FloatingShape(1000, 1000, wkNone, {2000, 2000, 3000, 3000});
  // Placed relative to the page, the copy would land exactly on the original, whichever paragraph
  // it is anchored to.
  original->Props.SetProp(spPosRelV, 1);  // to the page
  for (TShape* shape : {original, text.Par(u"texte").Shape(300, 300)}) {
    SetPicture(*shape, LoadFileBytes(Fixture("pictures/bmp24.bmp")));
  }
  text.Format({{cpBold, 1}}).Par(u"gras");
  Open();
  Doc.Select(Doc.GetParRange(0));
  const TPasteData paragraph = CopySelection(Doc);
  Doc.SetCaretAt(1, 0, 0, cfClearSelection);
  Paste(Doc, paragraph);
  ASSERT_EQ(Doc.Pars[1]->AnchoredShapes().Count(), 1);
  const TShape* copy = Doc.Pars[1]->AnchoredShapes()[0];
  // The copy is moved by 180 both ways, so that the original still shows from under it.
  EXPECT_EQ(copy->Rect.left - original->Rect.left, 180);
  EXPECT_EQ(copy->Rect.top - original->Rect.top, 180);
  EXPECT_EQ(Doc.Caret, (TDocPos{2, 0}));
  Doc.Undo();
  // The paste was a single step, the moving of the picture included.
  EXPECT_FALSE(Doc.CanUndo());

  // The inline picture is the first character of paragraph 1. Its copy goes to offset 3, behind
  // the picture and "gr", and the original must stay at 0.
  Doc.Select(1, 0, 1, 1);
  TPasteData picture = CopySelection(Doc);
  picture.AtCaret = true;
  Doc.SetCaretAt(1, 3);
  Paste(Doc, picture);
  EXPECT_TRUE(Doc.GetShapeAt({1, 0}) && Doc.GetShapeAt({1, 3}));
  EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(4)[cpBold], 1);
  Paste(Doc, {.Source = TPasteData::Link, .Text = u"https://a.fr"});
  EXPECT_EQ(ParseHyperlinkField(Doc.FindFieldOfType({1, 6}, ftHyperlink)->Code).Target, u"https://a.fr");
}

TEST_F(CommandTest, APictureCopiedAloneStandsBesideItsNewParagraph) {
  TDocBuilder text(Doc);
  TShape* original = text.FloatingShape(1000, 1000, wkSquare, {0, 100, 1000, 1100});
  SetPicture(*original, LoadFileBytes(Fixture("pictures/bmp24.bmp")));
  text.Pars(20, u"texte");
  Open();
  Doc.SelectedShapes.Add(original);
  ExecuteCommand(cmCopy);
  Doc.SetCaretAt(15, 0);
  ExecuteCommand(cmPaste);
  ASSERT_EQ(Doc.Pars[15]->AnchoredShapes().Count(), 1);
  // The place relative to the paragraph is unchanged, so the copy stands beside paragraph 15 as
  // the original stands beside its own.
  EXPECT_EQ(Doc.Pars[15]->AnchoredShapes()[0]->Props.RelRect, original->Props.RelRect);
}

TEST_F(CommandTest, UndoingADragOfRowsScrollsToItsPlace) {
  TDocBuilder(Doc).Pars(100, u"texte").Row({u"a", u"b"}).Par();
  Open();
  // Taking the origin of the text away from the point in the window gives a place in the document,
  // which stays the same however far it is scrolled.
  const POINT origin = Doc.GetTextViewOrigin(), cell = PointOf(101, 0), place{cell.x - origin.x, cell.y - origin.y};
  TRowFormat row = *Doc.GetTableRow(100);
  row.Cells[0].RightEdge -= 500;
  // Paragraph 100 is the first cell, far below the window. The same place is given for both
  // directions, and making the change must not scroll by itself.
  Doc.Do.FormatRows(100, {{Doc.GetTableRow(100), row}}, place, place);
  EXPECT_EQ(Doc.ScrollY, 0);
  Doc.Undo();
  // Undo has to scroll far enough that the row's place lies below the top edge and no more than
  // 700 from it.
  EXPECT_TRUE(Doc.ScrollY < place.y && place.y <= Doc.ScrollY + 700) << Doc.ScrollY;
}
