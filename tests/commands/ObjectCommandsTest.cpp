// The commands of tables, pictures and horizontal rules: why they are disabled, and what they remember.
#include "commands/tables/NewTables.h"
#include "editing/tables/TableEditing.h"
#include "editing/tables/TableSelection.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/CommandTexts.h"
#include "tests/commands/CommandWindow.h"
#include "tests/helpers/Fixtures.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

namespace {

// Empty when the command is enabled. The reason is asked for without an id, so it has to be read
// right after the check it belongs to.
std::string ReasonOf(int id) { return IsCommandEnabled(id) ? "" : GetDisabledReasonText(); }

// Selects whole paragraphs, which may lie apart, with the caret in the first one listed; the list
// must not be empty. Selection is altered directly here, so SelectionChanged has to come last.
void SelectPars(TDoc& doc, std::initializer_list<int> pars) {
  doc.SetCaretAt(*pars.begin(), 0, INT32_MAX, cfClearSelection);
  for (const int par : pars) doc.Selection.Gather(doc.GetParRange(par));
  doc.SelectionChanged();
}

}  // namespace

TEST_F(CommandTest, TableCommandsSayWhyNot) {
  TDocBuilder(Doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Row({u"e", u"f", u"g"}).Par();
  Open();
  AnswerDialogs();
  // The end of a row is a paragraph too: the rows begin at 0, 3 and 6, and paragraph 2 ends the
  // first. Here "a" and "e" are selected, with the middle row left out between them.
  SelectPars(Doc, {0, 6});
  EXPECT_EQ(ReasonOf(cmEqualizeRows), drRowsApart);
  EXPECT_EQ(ReasonOf(cmEqualizeColumns), drNoColumnBlock);
  EXPECT_EQ(ReasonOf(cmMergeCells), drCannotMerge);
  EXPECT_EQ(ReasonOf(cmHeaderRows), drNotFirstRows);
  SelectPars(Doc, {2});
  EXPECT_EQ(ReasonOf(cmMergeCells), drOnlyRowEnds);
  EXPECT_EQ(ReasonOf(cmSplitCells), drOnlyRowEnds);
  SelectPars(Doc, {0, 3});
  ASSERT_TRUE(ExecuteCommand(cmMergeCells));
  Doc.ClearSelection();
  // With nothing selected the columns of the table around the caret are meant, and its last row
  // has three cells where the first has two.
  EXPECT_EQ(ReasonOf(cmEqualizeColumns), drOtherCellCounts);

  // A merged cell may go on below the header.
  ASSERT_TRUE(ExecuteCommand(cmHeaderRows));
  EXPECT_TRUE(Doc.GetTableRows(0)[0]->HeaderRow && !Doc.GetTableRows(0)[1]->HeaderRow);
  // The same command takes the header away again.
  ASSERT_TRUE(ExecuteCommand(cmHeaderRows));
  EXPECT_FALSE(Doc.GetTableRows(0)[0]->HeaderRow);
}

TEST_F(CommandTest, ColumnsAndRowsAreThoseOfTheWholeSelection) {
  TDocBuilder(Doc).Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Row({u"g", u"h", u"i"}).Par();
  Open();
  // Three cells and a row end make four paragraphs a row, so 5 is "e", 6 is "f" and 9 is "h".
  // Cells 5 and 6 stand in two columns of three rows, which makes 6 cells; 5 and 9 stand in two
  // rows of three cells, again 6. Where first and last are the same, that paragraph is gathered
  // twice but counts once.
  const std::tuple<int, int, int, size_t> cases[] = {
      {5, 6, cmSelectColumn, 6}, {5, 5, cmSelectColumn, 3}, {5, 9, cmSelectRow, 6}, {5, 5, cmSelectRow, 3}};
  for (const auto& [first, last, command, cells] : cases) {
    SelectPars(Doc, {first, last});
    ASSERT_TRUE(ExecuteCommand(command));
    EXPECT_EQ(GetSelectedCells(Doc).size(), cells);
  }
}

TEST_F(CommandTest, TheHeaderOfAWholeColumnIsItsFirstRow) {
  TDocBuilder(Doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Row({u"e", u"f"}).Par();
  Open();
  const auto headers = [&] {
    std::string rows;
    for (const TTableRow* row : Doc.GetTableRows(0)) rows += row->HeaderRow ? 'H' : '-';
    return rows;
  };
  // The first cell of each row. Although all three rows are touched, the command switches the
  // first one alone, on, off and on again.
  SelectPars(Doc, {0, 3, 6});
  for (const char* expected : {"H--", "---", "H--"}) {
    ASSERT_TRUE(ExecuteCommand(cmHeaderRows));
    EXPECT_EQ(headers(), expected);
  }
  SelectPars(Doc, {3, 6});
  EXPECT_EQ(ReasonOf(cmHeaderRows), drNotFirstRows);
  SelectPars(Doc, {0, 3, 6});
  // The table properties must follow the same rule as the command. They are read anew after each
  // change, so that the next one starts from what the table really has.
  TTableProps props = GetTableProps(Doc);
  for (const int on : {0, 1}) {
    props.HeaderRow = on;
    SetTableProps(Doc, props);
    EXPECT_EQ(headers(), on ? "H--" : "---");
    props = GetTableProps(Doc);
  }
}

TEST_F(CommandTest, NewTablesLookLikeTheDefaultOne) {
  TDocBuilder(Doc).Par(u"a;b").Par(u"c;d").Par();
  Open();
  // The pattern is an open document under the path of the default template. Its row height of 777
  // serves as the mark by which the new table is recognised.
  TDoc pattern;
  pattern.LoadBytes("{\\rtf1\\trowd\\trrh777\\cellx900\\intbl\\cell\\row\\pard\\par}");
  pattern.FileName = GetDefaultTableTemplatePath();
  Docs.Add(&pattern);
  int asked = 0;
  CommandHost.AskNewTable = [&](TNewTable&) { return ++asked; };
  // Paragraphs 0 and 2 do not touch, so no table can be made of them and the question must not
  // even be asked.
  SelectPars(Doc, {0, 2});
  ExecuteCommand(cmInsertTable);
  EXPECT_EQ(asked, 0);

  SelectPars(Doc, {0, 1});
  ExecuteCommand(cmInsertTable);
  ASSERT_EQ(Doc.GetTableRows(0).Count(), 2);
  EXPECT_EQ(Doc.GetTableRow(0)->CellCount(), 2);
  EXPECT_EQ(Doc.GetTableRow(0)->Height, 777);
  Docs.Remove(&pattern);
}

TEST_F(CommandTest, PricesAreNotCutAtTheirCommasByThemselves) {
  // Each line with the separator that should be proposed for it. The comma in "1,20" belongs to a
  // price, so paragraphs are proposed instead; five digits after a comma, or a second comma, make
  // it a separator again.
  constexpr std::pair<const char16_t*, char16_t> lines[] = {
      {u"Pain : 1,20 €", ParagraphSeparator}, {u"Pain, beurre", u','}, {u"1999,37884", u','}, {u"1,2,3", u','}};
  TDocBuilder builder(Doc);
  for (const auto& line : lines) builder.Par(line.first);
  builder.Par();
  Open();
  char16_t proposed = 0;
  // Notes the proposal, then declines. The text thus stays as it is and the paragraph numbers hold
  // for the whole loop.
  CommandHost.AskNewTable = [&](TNewTable& table) { return proposed = table.Separator, false; };
  for (int par = 0; par < std::ssize(lines); par++) {
    SelectPars(Doc, {par, par});
    ExecuteCommand(cmInsertTable);
    EXPECT_EQ(proposed, lines[par].second) << par;
  }
}

TEST_F(CommandTest, TextThatStaysTextStaysSelectedAsItWas) {
  TDocBuilder(Doc).Par(u"Pain, beurre").Par(u"Lait, sel").Par();
  Open();
  // From inside the first paragraph to inside the second. A table takes whole paragraphs, so a
  // selection widened for the conversion would show up both after a refusal and after Undo.
  const TCompoundFragment chosen(TFragment{{0, 2}, {1, 3}});
  Doc.SelectRanges(chosen);
  CommandHost.AskNewTable = [](TNewTable&) { return false; };
  ExecuteCommand(cmInsertTable);
  EXPECT_EQ(Doc.Selection, chosen);
  CommandHost.AskNewTable = [](TNewTable&) { return true; };
  ExecuteCommand(cmInsertTable);
  ASSERT_TRUE(Doc.IsInTable(0));
  Doc.Undo();
  EXPECT_EQ(Doc.Selection, chosen);
}

TEST_F(CommandTest, TextBecomesATableOfSomeDesign) {
  TDocBuilder(Doc).Par(u"Nom\tPrix").Par(u"Accord\t85").Par(u"Cordes\t12").Par(u"Total\t97").Par();
  Open();
  const std::string before = DumpDocument(Doc);
  SelectPars(Doc, {0, 1, 2, 3});
  ConvertToTable(Doc, Fixture("../../resources/tables/Bandes bleues.rtf"));
  const TList<TTableRow*> rows = Doc.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 4);
  // Two cells and a row end make three paragraphs a row, so 4 is the second cell of the second
  // row. Its text includes the mark that ends the cell.
  EXPECT_EQ(Doc.Pars[4]->GetText(), u"85\x04");
  EXPECT_EQ(Doc.Pars[0]->GetPlainFormat(1)[cpColor], 0xFFFFFF);
  // The shading alternates below the heading: rows 1 and 3 are alike, row 2 differs.
  EXPECT_EQ(rows[1]->Cells[0].Shading, rows[3]->Cells[0].Shading);
  EXPECT_NE(rows[1]->Cells[0].Shading, rows[2]->Cells[0].Shading);
  Doc.Selection.Reset();
  Doc.Caret = {0, 0};
  Doc.Do.TableToText(u'\t');
  EXPECT_EQ(Doc.Pars[0]->GetPlainFormat(1)[cpColor], AutoColor);  // white on white
  // Two steps back, one for each conversion, must restore the text and its formatting exactly.
  Doc.Undo();
  Doc.Undo();
  EXPECT_EQ(DumpDocument(Doc), before);
}

TEST_F(CommandTest, PicturesStaySelectedWhileTheyChange) {
  TShape* picture = Doc.CreatePictureShape(Fixture("pictures/bmp24.bmp"));
  TDocBuilder(Doc).Text(u"Une ").Tag(tkShape, picture->Handle()).Par(u" image.");
  Open();
  // The picture is character 4, so the selection also holds "Une " before it and " i" after it.
  // The commands must still find the picture, and deleting it must spare the selected text.
  Doc.Select(0, 0, 0, 7);
  const TCompoundFragment selection = Doc.Selection;
  ASSERT_TRUE(ExecuteCommand(cmCopyPicture));
  EXPECT_EQ(Doc.Selection, selection);
  EXPECT_EQ(ReasonOf(cmFirstRestack), drInlinePicture);
  EXPECT_EQ(ReasonOf(cmResetWrapPoints), drNoWrapPoints);

  ASSERT_TRUE(ExecuteCommand(cmEditWrapPoints));
  // Editing the wrap points takes the picture out of the line, since an inline one has none.
  EXPECT_EQ(picture->Props.WrapKind, wkTight);
  EXPECT_EQ(Doc.WrapEditingShape, picture);
  ASSERT_TRUE(ExecuteCommand(cmFixedOnPage));
  EXPECT_EQ(GetCheckState(cmMoveWithText), csOff);
  ASSERT_TRUE(ExecuteCommand(cmFirstColorCount + 2));
  // Once the colors are reduced, the same reduction has nothing left to do and is disabled.
  EXPECT_EQ(ReasonOf(cmFirstColorCount + 2), drFewColors);
  ASSERT_TRUE(ExecuteCommand(cmDeletePicture));
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), "Une  image.¶");
}

TEST_F(CommandTest, EachSelectedCellGetsAPicture) {
  TDocBuilder(Doc).Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Par();
  Open();
  const std::u16string one = Fixture("pictures/bmp24.bmp");
  const std::u16string other = Fixture("pictures/bmp1.bmp");
  CommandHost.AskFiles = [&](TFileQuestion) { return std::vector{one, other}; };
  // Two cells of three are selected, for two files. The third must keep its letter.
  Doc.Select({{0, 0}, Doc.GetParEndPos(1)});
  ASSERT_TRUE(ExecuteCommand(cmInsertPicture));
  const auto pictureIn = [&](int par) { return Doc.Pars[par]->GetText()[0] == scShape; };
  EXPECT_TRUE(pictureIn(0) && pictureIn(1) && !pictureIn(2));
  // The picture and the end of the cell: the letter was replaced, not pushed aside.
  EXPECT_EQ(Doc.GetParLength(0), 2);
  // Both pictures go in one step.
  Doc.Undo();
  EXPECT_EQ(Doc.Pars[0]->GetText()[0], u'a');
  EXPECT_EQ(Doc.Pars[1]->GetText()[0], u'b');
}

TEST_F(CommandTest, APictureAmongInsertedFilesIsOne) {
  Open();
  CommandHost.AskFiles = [](TFileQuestion) {
    return std::vector{Fixture("pictures/bmp24.bmp"), Fixture("pictures/bmp1.bmp")};
  };
  ASSERT_TRUE(ExecuteCommand(cmInsertFile));
  // Picture files come in as pictures, in paragraphs of their own, not as text.
  EXPECT_EQ(DumpDocument(Doc), "{Size 20}{shape}¶\n{Size 20}{shape}¶\n");
}

TEST_F(CommandTest, ARuleGetsAParagraphOfItsOwn) {
  TDocBuilder(Doc).Par(u"ab");
  Open();
  AnswerDialogs();
  Doc.SetCaretAt(0, 1);
  ASSERT_TRUE(ExecuteCommand(cmInsertRule));
  EXPECT_EQ(DumpDocument(Doc), "a¶\n{shape}¶\nb¶\n");
  EXPECT_EQ(Doc.GetShapeAt({1, 0})->Props.GetProp(spRuleHeight), 90);
  // With everything selected, deleting the rule removes the shape alone; its emptied paragraph and
  // the letters stay.
  Doc.SelectStory();
  ASSERT_TRUE(ExecuteCommand(cmDeleteRule));
  EXPECT_EQ(DumpDocument(Doc), "a¶\n¶\nb¶\n");
}

TEST_F(CommandTest, ARuleBesideAHeadingIsNone) {
  // The count before the style is added is the index the new style gets.
  const int heading = Doc.Styles.Count();
  Doc.Styles.NewStyle()->NextStyle = 0;
  TDocBuilder(Doc).Par(u"ab", {{ppStyle, heading}});
  Open();
  AnswerDialogs();
  // The styles expected after inserting at the start, inside and at the end of "ab". The rule's
  // paragraph has style 0 in all three, and the pieces of the heading keep theirs. At either end
  // no empty heading is left over.
  for (const auto& [offset, styles] :
       {std::pair{0, std::vector{0, heading}}, {1, {heading, 0, heading}}, {2, {heading, 0}}}) {
    Doc.SetCaretAt(0, offset);
    ASSERT_TRUE(ExecuteCommand(cmInsertRule));
    std::vector<int> found;
    for (int par = 0; par < Doc.Pars.Count(); par++) found.push_back(Doc.Pars[par]->Format[ppStyle]);
    EXPECT_EQ(found, styles) << offset;
    // Each offset needs the undivided "ab" again, so one Undo must also rejoin what the rule
    // split.
    Doc.Undo();
    EXPECT_EQ(DumpDocument(Doc), "ab¶\n") << offset;
  }
}
