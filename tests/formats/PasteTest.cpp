// Copying and pasting, without a clipboard: the ways that a paste chooses, and that each is undone exactly.
#include <gtest/gtest.h>

#include <set>

#include "document/layout/PicturesOnOthers.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/generated/Index.h"
#include "editing/generated/StaleTables.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/undo/UndoKinds.h"
#include "formats/Document.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Paster.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// "a|b|/c|d|/end¶": cells end with a bar, rows with a stroke.
std::string Outline(TDoc& doc) {
  std::u16string text;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    for (const char16_t c : doc.Pars[par]->GetText()) {
      text += c == scCellEnd        ? u'|'
              : c == scRowEnd       ? u'/'
              : c == scParEnd       ? u'¶'
              : c == scSectionBreak ? u'§'
              : c < 32              ? u'*'
                                    : c;
    }
    const TTableRow* row = doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;
    if (row && row->CellCount() != doc.GetCellIndex(par)) text += u"(wrong count)";
  }
  return WideToUtf8(text);
}

// The other way round, for texts and tables.
void Build(TDoc& doc, std::string_view outline) {
  std::string rtf = "{\\rtf1\\ansi ";
  for (size_t from = 0; from < outline.size();) {
    const size_t end = std::min(outline.find('/', from), outline.find("¶", from));
    const std::string_view part = outline.substr(from, end - from);
    const bool row = outline[end] == '/';
    if (row) rtf += "\\trowd";
    for (int cell = 1; cell <= std::count(part.begin(), part.end(), '|'); cell++)
      rtf += "\\cellx" + std::to_string(140 * cell);
    rtf += row ? "\\pard\\intbl " : "\\pard ";
    for (const char c : part) {
      if (c == '|')
        rtf += "\\cell ";
      else
        rtf += c;
    }
    rtf += row ? "\\row " : "\\par ";
    from = end + (row ? 1 : 2);
  }
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
}

void SelectPars(TDoc& doc, const std::vector<int>& pars) {
  doc.Selection.Reset();
  for (const int par : pars) doc.Selection.Gather(doc.GetParRange(par));
  doc.NormalizeSelection(doc.Selection);
  doc.Caret = doc.Selection[0].Start;
}

// Runs an action, undoes and redoes it.
std::string Outcome(TDoc& doc, const std::function<void()>& action) {
  const std::string before = DumpDocument(doc);
  action();
  const std::string after = DumpDocument(doc), outline = Outline(doc);
  if (after == before) return outline;
  EXPECT_EQ(doc.UndoSteps.size(), 1u);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);
  doc.Redo();
  EXPECT_EQ(DumpDocument(doc), after);
  return outline;
}

constexpr const char* Letters = "a|b|c|/d|e|f|/g|h|i|/end¶";  // paragraphs 0 to 3, 4 to 7, 8 to 11, 12
constexpr const char* Digits = "1|2|/3|4|/end¶";              // 0 to 2, 3 to 5, 6

TEST(Paste, BuiltInStylesLeaveTheLookToTheTextAndStillArrive) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\sbasedon0\i heading 7;}}\s1\i a\par})"));
  Build(target, "end¶");
  SelectPars(source, {0});
  const TPasteData data = source.CopySelection();
  EXPECT_NE(data.Data.find(R"(\snext1{\*\stloverrides\i)"), std::string::npos) << data.Data;
  EXPECT_NE(data.Data.find(R"(\sb0\sa0\s1\ls0\i a)"), std::string::npos) << data.Data;
  ASSERT_TRUE(target.Paste(data));
  EXPECT_EQ(target.Styles[target.Pars[0]->Format[ppStyle]]->CharFormat[cpItalic], 1);
}

TEST(Paste, AStyleThatComesWithItsTextGovernsIt) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs40\sa120 Normal;}{\s1\sbasedon0\fs40\sa120\i Verse;}}
{\s1\fs40\sa120\i a\par}})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}}\s0\fs20 end\par})"));
  SelectPars(source, {0});
  ASSERT_TRUE(target.Paste(source.CopySelection()));
  const TPar& par = *target.Pars[0];
  const TStyle& style = *target.Styles[par.Format[ppStyle]];
  EXPECT_EQ(style.StoredName, u"Verse");
  EXPECT_EQ(target.Styles[style.BasedOn]->CharFormat[cpSize], 20);
  EXPECT_EQ(style.CharFormat[cpSize], 40);
  EXPECT_EQ(style.ParFormat[ppSpaceAfter], 120);
}

TEST(Paste, APictureKeepsItsHeightAboveTheLine) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a{\dn6 {\pict\pngblip\picwgoal300\pichgoal300 89}} b\par c\par})"));
  doc.Select(MakeParFragment(0, 1, 2));
  const TPasteData data = doc.CopySelection();
  doc.ClearSelection();
  doc.SetCaretAt(1, 1);
  ASSERT_TRUE(doc.Paste(data));
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(2)[cpOffset], -3);
}

TEST(Paste, APartOfALinkIsOne) {
  TDoc source;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1 Voir {\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt mon lien bleu}} ici\par})"));
  for (const int end : {18, 22}) {
    TDoc target;
    Build(target, "end¶");
    source.Select(MakeParFragment(0, 9, end));
    ASSERT_TRUE(target.Paste(source.CopySelection()));
    const TField* link = target.FindFieldOfType({0, 1}, ftHyperlink);
    ASSERT_TRUE(link);
    EXPECT_EQ(target.GetText(target.GetFieldRange(*link)), u"lien bleu");
  }
}

TEST(Paste, APartOfAResultIsText) {
  const auto field = [](const std::string& code, const std::string& result) {
    return "{\\field{\\*\\fldinst " + code + "}{\\fldrslt " + result + "}}";
  };
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1 Voir " + field("REF ici", "Article 1") + " et\\par " +
                               field("TOC \\\\f", "Un\\par Deux\\par ") +
                               "{\\*\\bkmkstart ici}Fin{\\*\\bkmkend ici}\\par}"));
  const std::tuple<TFragment, int, int> cases[] = {{MakeParFragment(0, 0, 12), ftRef, 0},
                                                   {MakeParFragment(0, 0, 14), ftRef, 1},
                                                   {MakeFragment(1, 0, 2, 2), ftToc, 0},
                                                   {MakeFragment(1, 0, 2, 4), ftToc, 1}};  // but its last mark
  for (const auto& [range, type, fields] : cases) {
    TDoc target;
    Build(target, "end¶");
    source.Select(range);
    ASSERT_TRUE(target.Paste(source.CopySelection()));
    EXPECT_EQ(target.CollectFields(target.GetDocumentRange(), fkField, type).Count(), fields) << range.End.Offset;
  }
}

TEST(Paste, HeadingsCountWithTheOthersUnlessTheyHadWordsOfTheirOwn) {
  using namespace std::string_literals;
  for (const auto& [number, joins] : {std::pair(u""s, true),
                                      {u"\0"s, true},
                                      {u"(\0)"s, true},
                                      {u"[\0]"s, true},
                                      {u"Article \0 –"s, false},
                                      {u"§ \0"s, false}}) {
    TDoc source, target;
    for (TDoc* doc : {&source, &target}) {
      ASSERT_TRUE(doc->LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\sbasedon0 heading 1;}}\s1 a\par})"));
      TAutoList* list = doc->NewAutoList();
      list->Levels[0].NumberText = doc == &source ? number : std::u16string(1, u'\0');
      TParFormat& heading = doc->Styles[doc->Styles.IndexOfId(siHeading1)]->ParFormat;
      heading.Set(ppList, static_cast<int32_t>(list->Handle()));
      heading.Set(ppListLevel, 0);
      doc->Pars[0]->Format.Set(ppList, heading[ppList]);
    }
    const TAdoption adopted(target, source, 0);
    const int32_t list = (*adopted.Block.Pars[0].Format)[ppList];
    EXPECT_GT(list, 0);
    EXPECT_EQ(list == target.Pars[0]->Format[ppList], joins);
  }
}

TEST(Paste, CellsFindTheirWayIntoATable) {
  struct TCase {
    const char* What;
    std::vector<int> Copied;  // of Letters
    std::vector<int> Target;  // of Digits; one is the caret's, unless it is there twice
    const char* Result;
    TPasteMode Mode = pmPaste;
  };
  const TCase cases[] = {
      {"rows go above the caret's", {0, 1, 2, 3, 4, 5, 6, 7}, {4}, "1|2|/a|b|c|/d|e|f|/3|4|/end¶"},
      {"a column is a new one", {1, 5, 9}, {1}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"in whichever row", {1, 5, 9}, {4}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"a block grows the table", {1, 2, 5, 6}, {4}, "1|2|/3|b|c|/|e|f|/end¶"},
      {"one cell fills all that are selected", {5}, {0, 1, 3, 4}, "e|e|/e|e|/end¶"},
      {"a column takes more room than one cell", {1, 5, 9}, {1, 1}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"a block takes more room than is selected", {1, 2, 5, 6}, {3, 4}, "1|2|/b|c|/e|f|/end¶"},
      {"rows take the place of rows", {8, 9, 10, 11}, {0, 1, 2}, "g|h|i|/3|4|/end¶"},
      {"as the content of a cell", {0, 1}, {3}, "1|2|/a¶b¶3|4|/end¶", pmCellContent},
      {"outside, cells are a table", {1, 2, 5, 6}, {6}, "1|2|/3|4|/b|c|/e|f|/end¶"},
      {"with others between them, too", {0, 2, 4, 6}, {6}, "1|2|/3|4|/a|c|/d|f|/end¶"},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(test.What);
    TDoc source, target;
    Build(source, Letters);
    Build(target, Digits);
    SelectPars(source, test.Copied);
    TPasteData data = source.CopySelection();
    data.Mode = test.Mode;
    if (test.Target.size() > 1)
      SelectPars(target, test.Target);
    else
      target.Caret = {test.Target[0], 0};
    EXPECT_EQ(Outcome(target, [&] { target.Paste(data); }), test.Result);
  }
}

// Rows come into a table with merged cells: all have the name beside them that they had before.
TEST(Paste, CellsStayCellsInTheCurrentFormat) {
  TDoc doc;
  const std::string row = R"(\trowd\cellx900\cellx1800\intbl )";
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + row + R"(N\cell\b a\par b\b0\cell\row M\cell c\cell\row\pard x\par)" + row +
                            R"(P\cell 1\cell\row Q\cell 2\cell\row\pard end\par})"));
  SelectPars(doc, {1, 2, 5});
  TPasteData data = doc.CopySelection();
  data.Mode = pmCurrentFormat;
  SelectPars(doc, {9, 12});
  EXPECT_TRUE(doc.Paste(data));
  EXPECT_EQ(Outline(doc), "N|a¶b|/M|c|/x¶P|a¶b|/Q|c|/end¶");
  EXPECT_EQ(doc.Pars[9]->GetPlainFormat(1)[cpBold], 0);

  SelectPars(doc, {0});
  data = doc.CopySelection();
  data.Mode = pmCurrentFormat;
  doc.Selection.Reset();
  doc.SetCaretAt(5, 0);
  EXPECT_TRUE(doc.Paste(data));
  EXPECT_EQ(Outline(doc), "N|a¶b|/M|N c|/x¶P|a¶b|/Q|c|/end¶") << "a single one joins the text at the caret";
}

TEST(Paste, ValuesAreRepeatedOnlyWhereTheyFillTheCellsEvenly) {
  for (const auto& [text, result] : {std::pair(u"a\r\nb", "a|b|/a|b|/end¶"), {u"a\r\nb\r\nc", "a|b|/c|4|/end¶"}}) {
    TDoc doc;
    Build(doc, "1|2|/3|4|/end¶");
    SelectPars(doc, {0, 1, 3, 4});
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(text)); }), result);
  }
}

TEST(Paste, ACellIsCutWithThePictureBesideIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Text(u"a").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"\tb").Par(u"c\td").Par(u"e");
  doc.Select({{0, 0}, doc.GetParEndPos(1)});
  doc.Do.TextToTable(2, u'\t');
  SelectPars(doc, {0});
  doc.DeleteMovedSelection();
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
}

TEST(Paste, RowsTakePartInTheStripesOfTheirTable) {
  TDoc doc;
  Build(doc, "a|/b|/c|/d|/e|/f|/end¶");
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  for (int row = 1; row < rows.Count(); row++) rows[row]->Cells[0].Shading = row % 2 ? 0xFF : 0xFF00;
  doc.Select(doc.GetRowRange(2));
  const TPasteData row = doc.CopySelection();
  doc.Selection.Reset();
  doc.SetCaretAt(6, 0);
  doc.Paste(row);
  const TList<TTableRow*> striped = doc.GetTableRows(0);
  ASSERT_EQ(striped.Count(), 7);
  for (int i = 1; i < 7; i++) EXPECT_EQ(striped[i]->Cells[0].Shading, i % 2 ? 0xFF : 0xFF00) << i;
}

TEST(Paste, RowsAboveTheHeaderRowOrInItsPlaceAreRepeated) {
  const TFragment header = MakeFragment(0, 0, 1, 1), second = MakeFragment(2, 0, 3, 1), all = MakeFragment(0, 0, 5, 1),
                  caret = MakeCaretFragment(0, 0);
  const std::tuple<TFragment, TFragment, std::vector<bool>> cases[] = {{second, caret, {true, true, false, false}},
                                                                       {second, header, {true, false, false}},
                                                                       {second, all, {true}},
                                                                       {all, all, {true, false, false}}};
  for (const auto& [copied, place, expected] : cases) {
    TDoc doc;
    Build(doc, "a|/b|/c|/end¶");
    doc.GetTableRows(0)[0]->HeaderRow = true;
    doc.Select(copied);
    const TPasteData rows = doc.CopySelection();
    doc.Select(place);
    doc.Paste(rows);
    std::vector<bool> headers;
    for (const TTableRow* each : doc.GetTableRows(0)) headers.push_back(each->HeaderRow);
    EXPECT_EQ(headers, expected);
  }
}

TEST(Paste, ALineTakesThePlaceOfAParagraphWithoutAnEmptyOne) {
  for (const char16_t* end : {u"", u"\r", u"\n", u"\r\n"}) {
    TDoc doc;
    Build(doc, "un¶deux¶trois¶");
    doc.Select(doc.GetParRange(1));
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(std::u16string(u"x") + end)); }), "un¶x¶trois¶");
  }
}

TEST(Paste, AParagraphTakesThePlaceOfTheLastOneOfASectionOrAboveATable) {
  for (const int place : {1, 4}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par t\par\trowd\cellx900\intbl c\cell\row\pard s\sect\pard e\par})"));
    doc.Select(doc.GetParRange(0));
    const TPasteData data = doc.CopySelection();
    doc.Select(doc.GetParRange(place));
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), place == 1 ? "a¶a¶c|/s§e¶" : "a¶t¶c|/a§e¶");
  }
}

TEST(Paste, RowsLeaveMergedCellsWhole) {
  const auto build = [](TDoc& doc) {
    Build(doc, "A|a|/B|b|/|c|/|d|/C|e|/|f|/end¶");
    for (const int row : {1, 2, 3, 4, 5}) {
      TTableCell& cell = doc.GetTableRows(0)[row]->Cells[0];
      cell.VMerged = true;
      cell.VMergeFirst = row == 1 || row == 4;
    }
    doc.StructureChanged();
  };
  const auto names = [](TDoc& doc) {
    std::set<std::u16string> beside;
    for (const TTable::TRow& row : doc.GetTable(0).Rows)
      beside.insert(doc.Pars[row.Last - 1]->GetText() + doc.Pars[doc.GetVMergeOriginPar(row.First)]->GetText());
    return beside;
  };
  TDoc source;
  build(source);
  const auto before = names(source);
  for (const int copied : {0, 1, 4}) {
    source.Selection = TCompoundFragment(source.GetRowRange(3 * copied));
    const TPasteData data = source.CopySelection();
    for (int row = 0; row < 6; row++) {
      for (const bool over : {false, true}) {
        TDoc target;
        build(target);
        target.Caret = {3 * row, 0};
        if (over) target.Selection = TCompoundFragment(target.GetRowRange(3 * row));
        SCOPED_TRACE(Outcome(target, [&] { target.Paste(data); }));
        EXPECT_EQ(target.GetTable(0).Rows.size(), over ? 6u : 7u);
        EXPECT_EQ(target.Pars[target.GetRowRange(target.Caret.Par).End.Par - 1]->GetText(),
                  source.Pars[3 * copied + 1]->GetText());
        for (const std::u16string& pair : names(target)) EXPECT_TRUE(before.contains(pair)) << WideToUtf8(pair);
      }
    }
  }
}

TEST(Paste, ACellLeavesTheMergedOneWholeThatItReplaces) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\intbl A\cell b\cell\row)"
                            R"(\trowd\clvmrg\cellx900\cellx1800\cell c\cell\row\pard end\par})"));
  SelectPars(doc, {1, 1});
  const TPasteData data = doc.CopySelection();
  doc.Selection.Reset();
  doc.Caret = {0, 0};
  doc.Paste(data);
  EXPECT_EQ(Outline(doc), "b|b|/|c|/end¶");
  EXPECT_EQ(doc.GetVMergeOriginPar(3), 0);
}

// The cell beside it, which a merge hides, is not among those that were selected.
TEST(Paste, CellsThatAMergeHidesTakeNoPlace) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\intbl A\cell b\cell\row)"
                               R"(\trowd\clvmrg\cellx900\cellx1800\cell d\cell\row)"
                               R"(\trowd\cellx900\cellx1800 E\cell f\cell\row\pard end\par})"));
  SelectPars(source, {0, 3, 6});
  Build(doc, "1|2|3|/end¶");
  SelectPars(doc, {0, 1, 2});
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(source.CopySelection()); }), "A|E|3|/end¶");
}

TEST(Paste, ATableOfHiddenCellsGetsItsRows) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\intbl\cell\row\trowd\clvmrg\cellx900\cell\row\pard end\par})"));
  doc.Paste(TPasteData::FromText(u"1\t2\n3\t4\n5\t6\n"));
  EXPECT_EQ(Outline(doc), "1|2|/3|4|/5|6|/end¶");
}

TEST(Paste, RowsCutByTheirCellsGoToTheCaret) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\cellx2700\intbl A\cell b\cell c\cell\row)"
                            R"(\trowd\clvmrg\cellx900\cellx1800\cellx2700\cell d\cell e\cell\row)"
                            R"(\cell f\cell g\cell\row\pard end\par})"));
  SelectPars(doc, {9, 10});
  const TPasteData data = doc.CopySelection();
  doc.Do.DeleteCells(dcRows);
  doc.Selection.Reset();
  doc.Caret = {5, 0};
  doc.Paste(data);
  EXPECT_EQ(Outline(doc), "A|b|c|/|f|g|/|d|e|/end¶");
  EXPECT_EQ(doc.GetVMergeOriginPar(8), 0);
}

// Below a table's columns stands a total that goes across some of them.
TEST(Paste, MovedColumnsLeaveCellsAcrossWhole) {
  const struct {
    int Column, Before;  // as they stand once it is cut
    std::string Result;
  } cases[] = {
      {1, 0, "b|a|c|d|/f|e|g|h|/Total|9|/end¶"},  {1, 1, "a|b|c|d|/e|f|g|h|/Total|9|/end¶"},
      {2, 1, "a|c|b|d|/e|g|f|h|/Total|9|/end¶"},  {1, 2, "a|c|b|d|/e|g|f|h|/Total|9|/end¶"},
      {1, 3, "a|c|d|b|/e|g|h|f|/Total|9||/end¶"}, {3, 1, "a|d|b|c|/e|h|f|g|/Total|9||/end¶"},
  };
  for (const auto& [column, before, result] : cases) {
    for (const std::string label : {"Total", ""}) {
      SCOPED_TRACE(std::to_string(column) + " before " + std::to_string(before) + label);
      TDoc doc;
      ASSERT_TRUE(
          doc.LoadBytes(R"({\rtf1\trowd\cellx900\cellx1800\cellx2700\cellx3600\intbl a\cell b\cell c\cell d\cell\row)"
                        R"( e\cell f\cell g\cell h\cell\row\trowd\cellx2700\cellx3600 )" +
                        label + R"(\cell 9\cell\row\pard end\par})"));
      SelectPars(doc, {column, column + 5, column == 3 ? 11 : 10});
      const TPasteData data = doc.CopySelection();
      ASSERT_EQ(data.Cells, ccColumns);
      doc.Do.DeleteCells(dcShiftLeft);
      doc.Selection.Reset();
      doc.Caret = {label.empty() ? before : before + 4, 0};  // the row doesn't matter
      doc.Paste(data);
      EXPECT_EQ(Outline(doc), std::string(result).replace(result.find("Total"), 5, label));
      for (const TTable::TRow& each : doc.GetTable(0).Rows) EXPECT_EQ(each.Row->Cells.back().RightEdge, 3600);
    }
  }
}

TEST(Paste, TextSelectedByTabStandsForItsCell) {
  const std::pair<std::vector<int>, const char*> cases[] = {{{1, 5, 9}, "1|b|2|/3|e|4|/|h||/end¶"},
                                                            {{5}, "1|e|/3|4|/end¶"}};
  for (const auto& [copied, result] : cases) {
    TDoc source, target;
    Build(source, Letters);
    Build(target, Digits);
    SelectPars(source, copied);
    target.Selection = MakeParFragment(1, 0, 1);
    target.Caret = {1, 0};
    EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), result);
  }
}

TEST(Paste, WhatWasCopiedBehindATableComesAlong) {
  const std::pair<const char*, const char*> cases[] = {
      {"a|b|/¶c¶", "1|2|/a|b|/3|4|/end¶"},  // other programs add an empty paragraph
      {"a|b|/c¶", "1|2|/a¶b¶c¶3|4|/end¶"},
  };
  for (const auto& [copied, result] : cases) {
    TDoc source, target;
    Build(source, copied);
    Build(target, Digits);
    source.Selection = MakeFragment(0, 0, 3, 1);
    source.Caret = {0, 0};
    target.Caret = {3, 0};
    EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), result);
  }
}

TEST(Paste, CellsKeepTheirFormatsAndParagraphs) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1\trowd\cellx900\cellx1800\pard\intbl\qc{\b a}b\par\pard\intbl{\i c}\cell d\cell\row\pard e})"));
  Build(target, Digits);
  SelectPars(source, {0, 1});
  TPasteData data = source.CopySelection();
  data.Mode = pmNewColumns;
  target.Caret = {1, 0};
  EXPECT_EQ(Outcome(target, [&] { target.Paste(data); }), "1|ab¶c|2|/3||4|/end¶");
  for (const int par : {0, 1}) EXPECT_EQ(DumpPar(*target.Pars[par + 1]), DumpPar(*source.Pars[par]));
}

TEST(Paste, CellsKeepTheirStylesBesideALink) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\sb40 Cellule;}}\trowd\cellx900\cellx1800\pard\intbl\s1\sb40 a\cell )"
      R"({\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt b}}\cell\row\pard\par})"));
  source.SelectRanges(MakeFragment(0, 0, 1, 2));
  Build(target, "1|2|/¶");
  target.SelectRanges(MakeFragment(0, 0, 1, 2));
  target.Paste(source.CopySelection());
  for (const int par : {0, 1}) {
    const TStyle* style = target.Pars[par]->GetStyle();
    EXPECT_EQ(style ? WideToUtf8(style->StoredName) : "", "Cellule") << par;
  }
}

TEST(Paste, TheSixtyFourthCellIsRefused) {
  struct : THost {
    std::string Said;
    int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override { return Said = text, 1; }
  } host;
  TDoc source, target;
  Build(source, Digits);
  const std::string wide = std::string(62, '|') + "/end¶";
  Build(target, wide);
  SelectPars(source, {0, 1, 3, 4});
  TPasteData data = source.CopySelection();
  data.Mode = pmNewColumns;
  SetHost(&host);
  EXPECT_EQ(Outcome(target, [&] { target.Paste(data); }), wide);
  SetHost(nullptr);
  EXPECT_NE(host.Said.find("nombre maximal de colonnes"), std::string::npos);
}

TEST(Paste, ValuesWithTabsFillCellsAndCellsGiveThem) {
  for (const TPasteData& data :
       {TPasteData::FromText(u"x\ty\r\nz\tw\r\n"), TPasteData::FromRtf("{\\rtf1 x\\tab y\\par z\\tab w}")}) {
    TDoc doc;
    Build(doc, Letters);
    SelectPars(doc, {1, 2, 5, 6});
    EXPECT_EQ(doc.CopySelectionAsText(), u"b\tc\r\ne\tf\r\n");
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), "a|x|y|/d|z|w|/g|h|i|/end¶");
    SelectPars(doc, {8, 9});
    doc.Paste(data);
    EXPECT_EQ(Outline(doc), "a|x|y|/d|z|w|/x|y|i|/z|w||/end¶") << "more values than cells go on beside and below";
  }
}

TEST(Paste, AValueInQuotesMayHaveSeveralLines) {
  const std::pair<std::u16string, std::string> cases[] = {
      {u"x\t\"y\nz\"\r\n\"\"\"u\"\"\r\n\tv\"\tw\r\n", "x|y¶z|c|/\"u\"¶*v|w|f|/g|h|i|/end¶"},
      {u"x\t\"y\n\"z\"u\tw", "x|\"y|c|/\"z\"u|w|f|/g|h|i|/end¶"}};  // these don't match
  for (const auto& [text, expected] : cases) {
    TDoc doc;
    Build(doc, Letters);
    SelectPars(doc, {0, 1, 4, 5});
    doc.Paste(TPasteData::FromText(text));
    EXPECT_EQ(Outline(doc), expected);
  }
}

// The table is a form: its lines, widths and colours stay as they are.
TEST(Paste, CellsOfASpreadsheetFillTheCellsThatAreThere) {
  const std::string table =
      "<table border=0><tr><td width=9>x</td><td bgcolor=red>y</td></tr><tr><td>z</td><td>w</td></tr></table>";
  const TPasteData copied[] = {
      {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + table},
      {.Data =
           R"({\rtf1\trowd\cellx90\cellx99\intbl x\cell y\cell\row\trowd\cellx90\cellx99 z\cell w\cell\row\pard\par})"},
      TPasteData::FromText(u"x\ty\nz\tw\n"),
      TPasteData::FromText(u"x\ty\r\nz\tw")};
  for (const TPasteData& data : copied) {
    for (const std::vector<int>& selected : {std::vector<int>{}, {1, 2, 5, 6}, {1, 2}}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(
          R"({\rtf1\trowd\clbrdrt\brdrdot\brdrw20\clcbpat1\cellx900\cellx2000\cellx3000\intbl a\cell\cell\cell\row)"
          R"(\cell\cell\cell\row\pard end\par})"));
      const auto formats = [&] {
        std::vector<std::vector<TTableCell>> all;
        for (const TTableRow* row : doc.GetTableRows(0)) all.push_back(row->Cells);
        return all;
      };
      const auto before = formats();
      doc.Caret = {1, 0};
      if (!selected.empty()) SelectPars(doc, selected);
      EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), "a|x|y|/|z|w|/end¶") << data.Data << selected.size();
      EXPECT_TRUE(formats() == before);
    }
  }
}

TEST(Paste, CopiedRowsStayRowsInOtherSelections) {
  const struct {
    const char* Copied;
    std::vector<int> Selected;
    const char* Result;
  } cases[] = {{"1|2|/3|4|/end¶", {0, 1, 2, 4, 5, 6, 8, 9, 10}, "1|2|c|/3|4|f|/g|h|i|/end¶"},
               {"1|/3|4|/end¶", {0, 1, 2, 4, 5, 6, 8, 9, 10}, "1||c|/3|4|f|/g|h|i|/end¶"},
               {"1|2|3|/4|5|6|/end¶", {0, 1, 4, 5, 8, 9}, "1|2|3|/4|5|6|/g|h|i|/end¶"},
               {"1|2|/3|4|/end¶", {0, 1, 2}, "1|2|c|/3|4||/d|e|f|/g|h|i|/end¶"}};
  for (const auto& [copied, selected, result] : cases) {
    TDoc source, doc;
    Build(source, copied);
    source.SelectRanges(MakeFragment(0, 0, source.GetTable(0).Last, 1));
    Build(doc, Letters);
    SelectPars(doc, selected);
    TPasteData data = source.CopySelection();
    data.Cells = ccSomeCells;
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), result) << copied;
  }
}

TEST(Paste, ACopiedTitleGoesAcrossTheColumnsAndLeavesNoOldTextBeside) {
  const std::string row = R"(\trowd\cellx1000\cellx2000\cellx3000\intbl )";
  for (const int rows : {2, 4}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes("{\\rtf1" + row + R"(1\cell 2\cell 3\cell\row\trowd\cellx3000 T\cell\row)" + row +
                                 R"(4\cell 5\cell 6\cell\row\pard end\par})"));
    std::string old = "{\\rtf1";
    std::vector<int> cells;
    for (int i = 0; i < rows; i++) {
      old += row + R"(a\cell b\cell c\cell\row)";
      cells.insert(cells.end(), {4 * i, 4 * i + 1, 4 * i + 2});
    }
    ASSERT_TRUE(doc.LoadBytes(old + R"(\pard end\par})"));
    SelectPars(source, {0, 1, 2, 4, 6, 7, 8});
    SelectPars(doc, cells);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(source.CopySelection()); }),
              std::string("1|2|3|/T|/4|5|6|/") + (rows == 2 ? "end¶" : "a|b|c|/end¶"));
  }
}

// "Total" goes across two columns.
TEST(Paste, ABlockIsLaidOverTheColumns) {
  const std::string row = R"(\trowd\cellx1000\cellx2000\cellx3000\cellx4000\intbl )";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1" + row +
                               R"(a\cell b\cell 1\cell x\cell\row\trowd\cellx2000\cellx3000\cellx4000 )"
                               R"(Total\cell 2\cell x\cell\row\pard end\par})"));
  SelectPars(source, {0, 1, 2, 5, 6});
  const TPasteData own = source.CopySelection();
  const TPasteData page = {.Source = TPasteData::Html,
                           .Data = "StartHTML:14\r\n<table><tr><td>a<td>b<td>1<tr><td colspan=2>Total<td>2</table>"};
  const struct {
    const TPasteData& Copied;
    bool Merged;  // the second row, as the copied one
    std::vector<int> Target;
    const char* Result;
  } cases[] = {{own, false, {0}, "a|b|1||/Total|2||/end¶"},
               {own, false, {1}, "|a|b|1|/|Total|2|/end¶"},
               {own, false, {0, 1, 2, 5, 6, 7}, "a|b|1||/Total|2||/end¶"},
               {own, true, {0}, "a|b|1||/Total|2||/end¶"},
               {page, false, {0}, "a|b|1||/Total||2||/end¶"},
               {page, false, {1}, "|a|b|1|/|Total||2|/end¶"},
               {page, false, {0, 1, 2, 5, 6, 7}, "a|b|1||/Total||2||/end¶"},
               {page, true, {0}, "a|b|1||/Total|2||/end¶"}};
  for (const auto& [copied, merged, target, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        "{\\rtf1" + row + R"(\cell\cell\cell\cell\row)" +
        (merged ? R"(\trowd\cellx2000\cellx3000\cellx4000\cell\cell\cell\row)" : R"(\cell\cell\cell\cell\row)") +
        R"(\pard end\par})"));
    doc.Caret = {target[0], 0};
    if (target.size() > 1) SelectPars(doc, target);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(copied); }), result);
    const TTableRow& last = *doc.GetTableRows(0)[1];
    EXPECT_EQ(last.CellRight(last.CellCount() - 1), 4000);
  }
}

// Whoever puts the caret into the first of the empty cells wants them filled; but rows of a table stay rows.
TEST(Paste, CellsGoIntoTheEmptyOnesThatWaitForThem) {
  const struct {
    const char* Copied;
    int Last;  // selected paragraph
    const char* Table;
    int Caret;
    const char* Result;
  } cases[] = {{"1|/2|/end¶", 3, "a||c|/d||f|/end¶", 1, "a|1|c|/d|2|f|/end¶"},
               {"1|/2|/3|/end¶", 5, "a||c|/d||f|/end¶", 1, "a|1|c|/d|2|f|/|3||/end¶"},
               {"1|/2|/end¶", 3, "a||c|/d|e|f|/end¶", 1, "1|/2|/a||c|/d|e|f|/end¶"},
               {"1|2|/3|4|/end¶", 5, "a|b|/||/||/end¶", 3, "a|b|/1|2|/3|4|/||/||/end¶"}};
  for (const auto& [copied, last, table, caret, result] : cases) {
    TDoc source, doc;
    Build(source, copied);
    source.SelectRanges(MakeFragment(0, 0, last, 1));
    Build(doc, table);
    doc.Caret = {caret, 0};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(source.CopySelection()); }), result);
  }
}

TEST(Paste, ColumnsThatValuesAddGoThroughTheTable) {
  TDoc doc;
  Build(doc, "a|b||/c|d||/e|f||/end¶");
  doc.Caret = {6, 0};
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(u"1\t2\n3\t4\n")); }), "a|b|||/c|d|1|2|/e|f|3|4|/end¶");
}

TEST(Paste, HeadingsThatAreThereAreNotInTheWay) {
  for (const auto& [table, result] : {std::pair{"n|p|/||/||/end¶", "n|p|/x|1|/y|2|/end¶"},
                                      {"n|p|/z|3|/||/end¶", "n|p|/x|1|/y|2|/n|p|/z|3|/||/end¶"}}) {
    TDoc doc;
    Build(doc, table);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(u"n\tp\nx\t1\ny\t2\n")); }), result);
  }
}

// Titles that stand across the columns belong to none of them.
TEST(Paste, AColumnThatIsFilledLeavesTheTitlesBetween) {
  const struct {
    bool Selected;  // the column; or else the caret is in its first cell below the title
    std::vector<std::u16string> Copied;
  } cases[] = {
      {true, {u"x", u"", u"y"}}, {true, {u"", u"x", u"", u"y"}}, {true, {u"x", u"y"}}, {false, {u"x", u"", u"y"}}};
  for (const auto& [selected, copied] : cases) {
    std::string table = "StartHTML:14\r\n<table>";
    std::u16string lines;
    for (const std::u16string& value : copied) {
      table += "<tr><td>" + WideToUtf8(value);
      lines += value + u"\r\n";
    }
    for (const TPasteData& data :
         {TPasteData{.Source = TPasteData::Html, .Data = table}, TPasteData::FromText(lines)}) {
      if (!selected && data.Source == TPasteData::PlainText) continue;  // lines, which one cell takes
      TDoc doc;
      ASSERT_TRUE(
          doc.LoadBytes(R"({\rtf1\trowd\cellx3000\intbl T\cell\row\trowd\cellx1000\cellx3000 a\cell\cell\row)"
                        R"(\trowd\cellx3000 U\cell\row\trowd\cellx1000\cellx3000 b\cell\cell\row\pard end\par})"));
      doc.Caret = {3, 0};
      if (selected) SelectPars(doc, {0, 3, 5, 8});
      EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), "T|/a|x|/U|/b|y|/end¶") << table << selected;
    }
  }
}

TEST(Paste, TitlesStayWhereSeveralColumnsOrAPartOfOneArePasted) {
  const std::string table =
      R"({\rtf1\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell 1\cell\cell\row\trowd\cellx3000 T\cell\row)"
      R"(\trowd\cellx1000\cellx2000\cellx3000 b\cell 2\cell\cell\row c\cell 3\cell\cell\row\pard end\par})";
  TDoc part, columns;
  ASSERT_TRUE(part.LoadBytes(table) && columns.LoadBytes(table));
  SelectPars(part, {1, 4, 7});
  const TPasteData column = part.CopySelection();
  part.Selection.Reset();
  part.Caret = {2, 0};
  EXPECT_EQ(Outcome(part, [&] { part.Paste(column); }), "a|1|1|/T|/b|2|2|/c|3||/end¶");

  SelectPars(columns, {1, 2, 4, 7, 8});
  const TPasteData values = TPasteData::FromText(u"x\ty\r\n\t\r\nz\tw\r\n");
  EXPECT_EQ(Outcome(columns, [&] { columns.Paste(values); }), "a|x|y|/T|/b|z|w|/c|3||/end¶");
}

TEST(Paste, ColumnsWithoutATitleComeBelowThatOfTheTable) {
  for (const auto& [par, result] : {std::pair(2, "T|/2|a|b|/4|c|d|/end¶"), {3, "T|/a|2|b|/c|4|d|/end¶"}}) {
    TDoc source, target;
    Build(source, Digits);
    SelectPars(source, {1, 4});
    ASSERT_TRUE(
        target.LoadBytes(R"({\rtf1\trowd\cellx2000\intbl T\cell\row\trowd\cellx1000\cellx2000 a\cell b\cell\row )"
                         R"(c\cell d\cell\row\pard end\par})"));
    target.Caret = {par, 0};
    EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), result);
  }
}

// Where nothing is selected, text is replaced by none of another program.
TEST(Paste, RowsOfASpreadsheetAreNewOnesWhereThereIsText) {
  const auto page = [](const std::string& table) {
    return TPasteData{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table>" + table + "</table>"};
  };
  const std::pair<TPasteData, const char*> cases[] = {
      {page("<tr><td>x<td>y<td>z<tr><td>u<td>v<td>w"), "a|b|c|/x|y|z|/u|v|w|/d|e|f|/g|h|i|/end¶"},
      {TPasteData::FromText(u"x\ty\tz\r\nu\tv\tw\r\n"), "a|b|c|/x|y|z|/u|v|w|/d|e|f|/g|h|i|/end¶"},
      {page("<tr><td>x<td>y"), "a|b|c|/|x|y|/d|e|f|/g|h|i|/end¶"},
      {page("<tr><td>x"), "a|b|c|/d|x e|f|/g|h|i|/end¶"}};
  for (const auto& [data, expected] : cases) {
    TDoc doc;
    Build(doc, Letters);
    doc.Caret = {5, 0};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), expected);
    for (const TTableRow* row : doc.GetTableRows(0)) EXPECT_EQ(row->CellRight(2), 420);
  }
}

TEST(Paste, RowsOfASpreadsheetFillTheEmptyOnesOfAFormFirst) {
  TDoc doc;
  Build(doc, "h|k|/||/||/T|9|/end¶");
  doc.Caret = {3, 0};
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(u"x\t1\ny\t2\nz\t3\n")); }),
            "h|k|/x|1|/y|2|/z|3|/T|9|/end¶");
}

TEST(Paste, ASpreadsheetBecomesLinesInTheBoxForAnAnswer) {
  const std::string page = "StartHTML:14\r\n<table><tr><td>x<td>y<td>z<tr><td colspan=2>u<td>v</table>";
  for (const TPasteData& data :
       {TPasteData{.Source = TPasteData::Html, .Data = page}, TPasteData::FromText(u"x\ty\tz\r\nu\tv\t\r\n")}) {
    for (const auto& [table, caret, result] : {std::tuple{"a|/end¶", TDocPos{0, 1}, "a¶x*y*z¶u*v|/end¶"},
                                               {"a|/end¶", {0, 0}, "x*y*z¶u*v¶a|/end¶"},
                                               {"a||/b||/end¶", {1, 0}, "a|x*y*z¶u*v|/b||/end¶"},
                                               {"|/end¶", {0, 0}, "x*y*z¶u*v|/end¶"}}) {
      TDoc doc;
      Build(doc, table);
      doc.Caret = caret;
      EXPECT_EQ(Outcome(doc, [&] { doc.Paste(data); }), result);
    }
  }
}

TEST(Paste, ValuesShareTheHeightOfARowToWriteIn) {
  for (const auto& [height, expected] : {std::pair{1500, 500}, {400, 400}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\trrh)" +
                              std::to_string(height) + R"(\cell\cell\row\pard end\par})"));
    doc.SetCaretAt(3, 0);
    doc.Paste(TPasteData::FromText(u"x\ty\r\nz\tw\r\nu\tv\r\n"));
    ASSERT_EQ(Outline(doc), "a|b|/x|y|/z|w|/u|v|/end¶");
    for (int row = 1; row < 4; row++) EXPECT_EQ(doc.GetTableRows(0)[row]->Height, expected);
  }
}

TEST(Paste, AmountsStandUnderEachOtherInTheBoxForAnAnswer) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\trrh1400\cellx9000\intbl\cell\row\pard end\par})"));
  doc.Paste({.Source = TPasteData::Html,
             .Data = "StartHTML:14\r\n<table><tr><td colspan=2>a<td align=right>18 450,00"
                     "<tr><td>b<td>c<td align=right>7,00</table>"});
  EXPECT_EQ(Outline(doc), "a*18 450,00¶b*c*7,00|/end¶");
  const TTabTable &above = TabManager->GetTable(doc.Pars[0]->Format[ppTabs]),
                  &below = TabManager->GetTable(doc.Pars[1]->Format[ppTabs]);
  ASSERT_EQ(above.Count(), 1);
  ASSERT_EQ(below.Count(), 2);
  EXPECT_EQ(above[0], below[1]);
  EXPECT_EQ(above[0].Kind, tkRight);
  EXPECT_EQ(below[0].Kind, tkLeft);
}

// Where the form, or what stands in it, doesn't say otherwise.
TEST(Paste, NumbersOfASpreadsheetStandAtTheRightInAnEmptyForm) {
  for (const auto& [cells, alignment] : {std::pair{R"(\cell\cell\row \cell\cell\row)", paRight},
                                         {R"(\cell\qc\cell\row\ql\cell\qc\cell\row)", paCenter},
                                         {R"(\cell\cell\row z\cell 3\cell\row)", paLeft}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1\trowd\cellx900\cellx1800\intbl a\cell b\cell\row )") + cells +
                              R"(\pard end\par})"));
    doc.SetCaretAt(3, 0);
    doc.Paste({.Source = TPasteData::Html,
               .Data = "StartHTML:14\r\n<table><tr><td>x<td align=right>1<tr><td>y<td align=right>2</table>"});
    ASSERT_TRUE(Outline(doc).starts_with("a|b|/x|1|/y|2|/")) << Outline(doc);
    for (const int par : {4, 7}) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], alignment);
  }
}

// Into a text, a white cell and a dark one. Whoever hides white letters on paper doesn't want them to be seen
// elsewhere.
TEST(Paste, LettersCanBeReadOnWhatLiesUnderThem) {
  constexpr TDocColor White = 0xFFFFFF, Orange = 0xA5FF;
  const std::string colors = R"({\colortbl;\red255\green255\blue255;\red31\green56\blue100;\red255\green165\blue0;})";
  const std::string place =
      "{\\rtf1" + colors + R"(end\par\trowd\cellx900\clcbpat2\cellx1800\intbl\cell\cell\row\pard\par})";
  const auto page = [](const std::string& html) {
    return TPasteData{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + html};
  };
  const auto words = [&](const std::string& rtf) { return TPasteData{.Data = "{\\rtf1" + colors + rtf + "}"}; };
  const auto own = [&](const std::string& rtf, const TFragment& range) {
    TDoc source;
    EXPECT_TRUE(source.LoadBytes("{\\rtf1" + colors + rtf + "}"));
    source.Select(range);
    return source.CopySelection();
  };
  const std::string dark = R"(\trowd\clcbpat2\cellx900\intbl\cf1 xyz\cell\row\pard end\par)";
  const struct {
    const char* What;
    TPasteData Data;
    std::array<TDocColor, 3> Colors;
  } cases[] = {
      {"dark cells of a page",
       page("<table><tr><td bgcolor=#1F3864><font color=white>x</table>"),
       {White, AutoColor, White}},
      {"words of a page", page("<span style='color:#000001'>x</span>"), {1 << 16, 1 << 16, AutoColor}},
      {"white words of another program", words("\\cf1 x"), {AutoColor, AutoColor, White}},
      {"orange ones", words("\\cf3 x"), {Orange, Orange, Orange}},
      {"own words from a dark cell", own(dark, MakeParFragment(0, 0, 2)), {AutoColor, AutoColor, White}},
      {"a dark cell itself", own(dark, MakeFragment(0, 0, 0, 4)), {White, White, White}},
      {"own words hidden on paper", own("\\cf1 xyz\\par", MakeParFragment(0, 0, 2)), {White, White, White}},
  };
  for (const auto& [what, data, expected] : cases) {
    for (int par = 0; par < 3; par++) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(place));
      doc.SetCaretAt(par, 0);
      ASSERT_TRUE(doc.Paste(data));
      const int at = doc.Pars[par]->GetText().starts_with(u'x') ? par : par + 1;
      EXPECT_EQ(doc.Pars[at]->GetPlainFormat(1)[cpColor], expected[static_cast<size_t>(par)])
          << what << par << Outline(doc);
    }
  }
}

// Of text that is there, only what was selected is replaced.
TEST(Paste, RowsOfASpreadsheetReplaceNoOtherTextThanTheSelected) {
  const struct {
    const char* Table;
    std::vector<int> Selected;  // one: as Tab selects its text
    const char16_t* Copied;
    const char* Result;
  } cases[] = {
      {Letters, {4}, u"x\ty\nz\tw\n", "a|b|c|/x|y||/z|w||/d|e|f|/g|h|i|/end¶"},
      {Letters, {4, 5}, u"x\ty\nz\tw\n", "a|b|c|/x|y|f|/z|w||/g|h|i|/end¶"},
      {Letters, {0, 1, 4, 5}, u"x\ty\nz\tw\nu\tv\n", "x|y|c|/z|w|f|/u|v||/g|h|i|/end¶"},
      {"a|1|2|/b|||/c||3|/d|4|5|/end¶", {1, 2}, u"x\ty\nz\tw\nu\tv\n", "a|x|y|/b|z|w|/|u|v|/c||3|/d|4|5|/end¶"},
  };
  for (const auto& [table, selected, copied, result] : cases) {
    TDoc doc;
    Build(doc, table);
    SelectPars(doc, selected);
    if (selected.size() == 1) doc.Selection = MakeParFragment(selected[0], 0, 1);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(copied)); }), result);
  }
}

TEST(Paste, ALineWithoutAnEndFillsTheCellsThatWaitForIt) {
  const struct {
    const char* Table;
    int Caret;
    std::vector<int> Selected;
    const char* Result;
  } cases[] = {{"a|||/end¶", 1, {}, "a|x|y|/end¶"},
               {"a|||/end¶", 2, {}, "a||x*y|/end¶"},
               {"a||c|/end¶", 1, {}, "a|x*y|c|/end¶"},
               {"a|b|c|/end¶", 0, {1, 2}, "a|x|y|/end¶"}};
  for (const auto& [table, caret, selected, result] : cases) {
    TDoc doc;
    Build(doc, table);
    doc.Caret = {caret, 0};
    if (!selected.empty()) SelectPars(doc, selected);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(u"x\ty")); }), result);
  }
}

TEST(Paste, CellsWithoutAFontTakeThatOfTheirPlace) {
  const std::string cells = R"({\rtf\ansi{\trowd\cellx715\cellx1599\pard\plain\intbl\qr 1\cell\b 2\cell\row}})";
  const std::string form = R"({\rtf1{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}\f1\fs18 a\par)"
                           R"(\trowd\cellx2000\cellx4000\pard\intbl\cell\cell\row\pard a\par})";
  for (const int par : {0, 1}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(form));
    doc.SetCaretAt(par, 0);
    const TCharFormat there = doc.GetCharFormatAt(doc.Caret);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::Rtf, .Data = cells}));
    for (const int cell : {par, par + 1}) {
      const TCharFormat format = doc.Pars[cell]->GetPlainFormat(1);
      EXPECT_EQ(format[cpFont], there[cpFont]);
      EXPECT_EQ(format[cpSize], 18);
      EXPECT_EQ(format[cpBold], cell - par);
    }
  }
}

TEST(Paste, ValuesThatFillATableTakeItsFont) {
  for (const auto& [own, size] : {std::pair{"", 18}, {" style='font-size:20pt'", 28}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}\trowd\cellx2000\cellx4000\intbl)"
                              R"(\f1\fs18 a\cell\cell\row b\cell\cell\row\pard\par})"));
    const TCharFormat there = doc.GetCharFormatAtOffset(0, 1);
    doc.SetCaretAt(1, 0);
    doc.Paste({.Source = TPasteData::Html,
               .Data = std::string("StartHTML:14\r\n<table><tr style='font:14pt Courier New'><td><b>1</b>"
                                   "<tr style='font:14pt Courier New'><td") +
                       own + ">2</table>"});
    const TCharFormat format = doc.Pars[1]->GetPlainFormat(1);
    EXPECT_EQ(format[cpFont] == there[cpFont], size == 18);
    EXPECT_EQ(format[cpSize], size);
    EXPECT_EQ(format[cpBold], 1);
  }
}

TEST(Paste, NothingStaysOfATableThatIsPastedOver) {
  TDoc doc;
  Build(doc, "a|b|c|/d|e|f|/g|h|i|/end¶");
  doc.Select(doc.GetTableRange(0));
  doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>1<td>2<tr><td>3<td>4</table>"});
  EXPECT_EQ(Outline(doc), "1|2||/3|4||/|||/end¶");
}

TEST(Paste, ValuesAreAsBoldAsTheirPlace) {
  for (const auto& [second, bold] : {std::pair{"{\\b 5,60}", 1}, {"5,60", 0}, {"", 0}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\trowd\\cellx2000\\intbl{\\b 12,00}\\cell\\row " + std::string(second) +
                              "\\cell\\row\\pard\\par}"));
    SelectPars(doc, {0, 2});
    doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>13,00<tr><td>5,90</table>"});
    EXPECT_EQ(Outline(doc), "13,00|/5,90|/¶");
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpBold], 1);
    EXPECT_EQ(doc.Pars[2]->GetPlainFormat(1)[cpBold], bold);
  }
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\trowd\\cellx2000\\cellx4000\\intbl\\b Total\\cell\\cell\\row\\pard\\par}"));
  doc.SetCaretAt(1, 0);
  doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>13,00</table>"});
  EXPECT_EQ(Outline(doc), "Total|13,00|/¶");
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpBold], 1);
}

TEST(Paste, OfSeveralParagraphsInANumberedCellNoneCountsAlone) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}\trowd\cellx2000\cellx4000\intbl\ls1 a\cell\pard\intbl b)"
      R"(\cell\row\intbl c\cell d\cell\row\pard end\par})"));
  ASSERT_TRUE(doc.Pars[0]->GetList());
  doc.SetCaretAt(0, 0);
  doc.Paste({.Source = TPasteData::Html,
             .Data = "StartHTML:14\r\n<table><tr><td><p>1</p><p>2</p></td><td><p>3</p><p>4</p></td></tr></table>"});
  EXPECT_EQ(Outline(doc), "1¶2|3¶4|/a|b|/c|d|/end¶");
  EXPECT_FALSE(doc.Pars[1]->GetList());
}

TEST(Paste, HeadingsLookAsTheirStyleDoesInTheDocument) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}{\s1\sbasedon0\fs40\sb300 heading 1;}}
\s1\fs40\sb300 un {\fs60 grand}\par\pard\s0\fs20 texte\par})"));
  for (const bool used : {true, false}) {
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(
        std::string(R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\fs28\i\sb100 heading 1;}})") +
        (used ? R"(\s1\fs28\i\sb100 titre\par\pard)" : "") + R"(\s0\fs24 fin\par})"));
    target.SetCaretAt(used, 0);
    source.SelectStory();
    ASSERT_TRUE(target.Paste(source.CopySelection()));
    TPar &heading = *target.Pars[used], &text = *target.Pars[used + 1];
    EXPECT_EQ(heading.GetPlainFormat(1)[cpSize], 28);
    EXPECT_EQ(heading.GetPlainFormat(1)[cpItalic], 1);
    EXPECT_EQ(heading.Format[ppSpaceBefore], 100);
    EXPECT_EQ(heading.GetPlainFormat(5)[cpSize], 60) << "given by hand";
    EXPECT_EQ(text.GetPlainFormat(1)[cpSize], 20);
  }
}

TEST(Paste, TheFirstTextSaysHowHeadingsLookUnlessTheDocumentDoes) {
  struct TTemplate : TFileQuestions {
    bool LoadDefaultTemplate(TDocFiles& into, int) override { return into.LoadBytes(Sheet); }
    std::string Sheet = R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\fs28 heading 1;})"
                        R"({\s2\sbasedon0\fs26 heading 2;}}\s0\fs24\par})";
  } questions;
  SetFileQuestions(&questions);
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}{\s1\sbasedon0\fs40 heading 1;})"
                               R"({\s2\sbasedon0\fs36 heading 2;}}\s1\fs40 un\par})"));
  source.SelectStory();
  for (const bool prepared : {false, true}) {
    std::string sheet = questions.Sheet;
    if (prepared) sheet.replace(sheet.find("28"), 2, "32");
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(sheet));
    for (int time = 0; time < 2; time++) {
      ASSERT_TRUE(target.Paste(source.CopySelection()));
      EXPECT_EQ(target.Pars[time]->GetPlainFormat(1)[cpSize], prepared ? 32 : 40) << time;
    }
    EXPECT_EQ(target.Styles[target.Styles.IndexOfId(siHeading1)]->CharFormat[cpSize], prepared ? 32 : 40);
    EXPECT_EQ(target.Styles[target.Styles.IndexOfId(siHeading1 + 1)]->CharFormat[cpSize], 36);
  }
  // Of documents that become one, the first with headings says it.
  TDoc letter, whole;
  ASSERT_TRUE(letter.LoadBytes(R"({\rtf1 deux\par})") && whole.LoadBytes(questions.Sheet));
  for (TDoc* part : {&letter, &source}) AppendDocument(whole, *part);
  EXPECT_EQ(whole.Styles[whole.Styles.IndexOfId(siHeading1)]->CharFormat[cpSize], 40);
  SetFileQuestions(nullptr);
}

TEST(Paste, HeadingsOfTheFirstTextBringTheirNumbers) {
  struct TTemplate : TFileQuestions {
    bool LoadDefaultTemplate(TDocFiles& into, int) override { return into.LoadBytes(Sheet); }
    std::string Sheet = R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2 heading 2;}}\par})";
  } questions;
  SetFileQuestions(&questions);
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
      R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'03\'00.\'01;}{\levelnumbers\'01\'03;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\stylesheet{Normal;}{\s1\ls1 heading 1;}{\s2\ls1\ilvl1 heading 2;}}\s1\ls1 un\par})"));
  source.SelectStory();
  ASSERT_TRUE(target.LoadBytes(questions.Sheet));
  for (int time = 0; time < 2; time++) ASSERT_TRUE(target.Paste(source.CopySelection()));
  target.RenumberLists();
  EXPECT_EQ(target.Pars[1]->ListNumber, 2);
  const TStyleList& styles = target.Styles;
  const TStyle &first = *styles[styles.IndexOfId(siHeading1)], &second = *styles[styles.IndexOfId(siHeading1 + 1)];
  EXPECT_EQ(first.ParFormat[ppList], target.Pars[1]->Format[ppList]);
  EXPECT_EQ(second.ParFormat[ppList], first.ParFormat[ppList]) << "though no text has it";
  EXPECT_EQ(second.ParFormat[ppListLevel], 1);
  SetFileQuestions(nullptr);
}

TEST(Paste, HeadingsOfTheFirstPageSayHowOthersOfTheirLevelLook) {
  struct TTemplate : TFileQuestions {
    bool LoadDefaultTemplate(TDocFiles& into, int) override { return into.LoadBytes(Sheet); }
    std::string Sheet = R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}{\s2\i heading 2;}}\par})";
  } questions;
  SetFileQuestions(&questions);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(questions.Sheet));
  const TPasteData page{.Source = TPasteData::Html,
                        .Data = "StartHTML:14\r\n<h1 style='color:white;background:red'>x</h1><p>y</p>"};
  for (int time = 0; time < 2; time++) ASSERT_TRUE(doc.Paste(page));
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpHighlight], 0x0000FF);
  EXPECT_TRUE(doc.Pars[2]->GetPlainFormat(1) == doc.Pars[0]->GetPlainFormat(1));
  EXPECT_EQ(doc.Styles[doc.Styles.IndexOfId(siHeading1)]->CharFormat[cpHighlight], 0x0000FF);
  EXPECT_EQ(doc.Styles[doc.Styles.IndexOfId(siHeading1 + 1)]->CharFormat[cpItalic], 1) << "the page has none of it";
  SetFileQuestions(nullptr);
}

TEST(Paste, WhatStylesTakeFromTheOrdinaryTextStaysAsThat) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\stylesheet{\fs20 Normal;}{\s2\sbasedon0\li300\fs20 List Paragraph;}{\s3\fs20 Body Text;}}\fs20 a\par\s2\li300 b\par\s3\li0 c\par})"));
  source.SelectStory();
  for (const char* normal : {R"(\fs30)", R"(\fs24)"}) {  // or the text says otherwise than its style
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(
        R"({\rtf1{\stylesheet{)" + std::string(normal) +
        R"( Normal;}{\s2\sbasedon0\li700\fs30 List Paragraph;}{\s3\fs40 Body Text;}}\fs30 t\par\par})"));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(target.Paste(source.CopySelection()));
    for (const int par : {1, 2, 3}) EXPECT_EQ(target.Pars[par]->GetPlainFormat(1)[cpSize], 20) << normal << par;
    EXPECT_EQ(target.Pars[2]->Format[ppLeftIndent], 700);
  }
}

TEST(Paste, AFileLooksAsTheStylesOfADocumentThatFollowsThem) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "classe.rtf");
  SaveFileBytes(name, R"({\rtf1{\stylesheet{\fs20 Normal;}{\s3\fs20 Body Text;}}\fs20 a\par\s3 b{\fs44 c}\par})");
  for (const int size : {30, 26}) {  // as the style says, or by hand
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{\fs30 Normal;}{\s3\fs30 Body Text;}}\fs)" +
                                 std::to_string(size) + R"( texte\par\par})"));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(target.Paste({.Source = TPasteData::File, .Text = name}));
    for (const int par : {1, 2}) EXPECT_EQ(target.Pars[par]->GetPlainFormat(1)[cpSize], size == 30 ? 30 : 20) << par;
    EXPECT_EQ(target.Pars[2]->GetPlainFormat(2)[cpSize], 44);
  }
}

TEST(Paste, HeadingsWithAnEmptyListCountWhenTheirStyleDoes) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chant.rtf");
  SaveFileBytes(name, R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc255{\leveltext\'00;}}\listid1}})"
                      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1\ls1 heading 1;}})"
                      R"(\s1\ls1 a\par\pard b\par})");
  TDoc target;
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}texte\par\par})"));
  target.SetCaretAt(1, 0);
  ASSERT_TRUE(target.Paste({.Source = TPasteData::File, .Text = name}));
  EXPECT_EQ(target.Pars[1]->GetStyle()->Id, siHeading1);
  EXPECT_FALSE(target.Pars[1]->GetList());

  TDoc listed;  // the other way round
  ASSERT_TRUE(listed.LoadFile(name));
  listed.SetCaretAt(1, 0);
  ASSERT_TRUE(
      listed.Paste(TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 c\par\pard d\par})")));
  EXPECT_EQ(Outline(listed), "a¶c¶d¶b¶");
  EXPECT_EQ(listed.Pars[1]->GetList(), listed.Pars[0]->GetList());
}

TEST(Paste, ATextFileStandsBelowTheWordsBeforeIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lignes.txt");
  SaveFileBytes(name, "un\r\ndeux\r\n");
  for (const auto& [par, offset, text] :
       {std::tuple(0, 5, "titre¶un¶deux¶fin¶"), std::tuple(1, 3, "titre¶fin¶un¶deux¶"),
        std::tuple(1, 2, "titre¶fi¶un¶deux¶n¶")}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\snext0 heading 1;}}\s1 titre\par\pard fin\par})"));
    doc.SetCaretAt(par, offset);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(Outline(doc), text);
    EXPECT_EQ(doc.Pars[1]->Format[ppStyle], 0);
  }
}

TEST(Paste, TheCurrentFormatHoldsForAPageWithoutPlainText) {
  TDoc doc;
  Build(doc, "end¶");
  doc.SetCaretAt(0, 3);
  doc.Paste(
      {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<ul><li><b>un</b><li>deux</ul>", .Mode = pmCurrentFormat});
  EXPECT_EQ(Outline(doc), "end un¶deux¶");
  EXPECT_FALSE(doc.Pars[0]->GetList() || doc.Pars[1]->GetList());
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(6)[cpBold], 0);
}

TEST(Paste, AllParagraphsThatFillACellLookLikeIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\trowd\cellx4000\cellx8000\intbl\qc a\cell b\cell\row\intbl\cell\cell\row\pard end\par})"));
  doc.SetCaretAt(3, 0);
  doc.Paste({.Source = TPasteData::Html,
             .Data = "StartHTML:14\r\n<table><tr><td><p>1</p><p>2</p></td><td><ul><li>3<li>4</ul></td></tr></table>"});
  EXPECT_EQ(Outline(doc), "a|b|/1¶2|3¶4|/end¶");
  for (const int par : {3, 4}) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paCenter);
  for (const int par : {5, 6}) EXPECT_TRUE(doc.Pars[par]->GetList());
}

TEST(Paste, RowsTakeTheColumnsOfTheTable) {
  TDoc source;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1\trowd\cellx5000\cellx6000\cellx9000\intbl x\cell y\cell z\cell\row\pard end\par})"));
  source.Selection = TCompoundFragment(source.GetRowRange(0));
  const TPasteData data = source.CopySelection();
  for (const auto& [table, edges] : {std::pair{Letters, std::vector{140, 280, 420}}, {Digits, {156, 187, 280}}}) {
    TDoc doc;
    Build(doc, table);
    EXPECT_TRUE(Outcome(doc, [&] { doc.Paste(data); }).starts_with("x|y|z|/"));
    for (int c = 0; c < 3; c++) EXPECT_NEAR(doc.GetTableRows(0)[0]->CellRight(c), edges[static_cast<size_t>(c)], 3);
  }
}

TEST(Paste, AFirstRowIsAsWideAsItsTableInAColumnOfThePage) {
  TDoc doc;
  const std::string row = R"(\trowd\trftsWidth2\trwWidth5000\cellx1500\cellx3000\pard\intbl )";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw8000\margl1000\margr1000\cols2\colsx0 )" + row + R"(a\cell b\cell\row)" +
                            row + R"(c\cell d\cell\row\pard end\par})"));
  doc.LocateParEnd(doc.GetStoryEnd(stMainText));
  doc.Select(doc.GetRowRange(3));
  const TPasteData copied = doc.CopySelection();
  doc.Selection.Reset();
  doc.SetCaretAt(0, 0);
  doc.Paste(copied);
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 3);
  for (const TTableRow* each : rows) EXPECT_NEAR(each->CellRight(1), 3000, 3);
}

TEST(Paste, CellsKeepTheColumnsOfATableWithMergedOnes) {
  const struct {
    const char* Text;
    int Caret;
    const char* Result;
  } cases[] = {{"1\t2\t3\n4\t5\t6\n7\t8\t9\n", 4, "a|b|c|/1|2|3|/4|5|6|/7|8|9|/end¶"},
               {"1\t2\n3\t4\n", 4, "a|b|c|/1|2||/3|4||/end¶"},
               {"1\t2\n3\t4\n", 5, "a|b|c|/|1|2|/|3|4|/end¶"},
               {"1\t2\n", 8, "a|b|c|/|||/1|2|/end¶"},
               {"1\t2\t3\n", 8, "a|b|c|/|||/1|2|3|/end¶"}};
  for (const auto& [text, caret, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell b\cell c\cell\row\cell\cell\cell\row)"
                      R"(\trowd\cellx2000\cellx3000\cell\cell\row\pard end\par})"));
    SelectPars(doc, {caret});
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(Utf8ToWide(text))); }), result);
    for (const TTableRow* row : doc.GetTableRows(0)) {
      for (int c = 0; c < row->CellCount(); c++) EXPECT_EQ(row->CellRight(c), 1000 * (c + 4 - row->CellCount())) << c;
    }
  }
}

TEST(Paste, IntoEveryRangeAndAsAColumn) {
  TDoc doc;
  Build(doc, "un deux¶trois¶");
  doc.Selection = MakeParFragment(0, 0, 2);
  doc.Selection.Add(MakeParFragment(1, 1, 4));
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromRtf("{\\rtf1 X}")); }), "X deux¶tXs¶");

  TDoc lines;
  Build(lines, "aa¶bb¶");
  lines.Caret = {0, 1};
  TPasteData block = TPasteData::FromText(u"1\r\n2\r\n3\r\n4");
  block.ColumnBlock = true;
  EXPECT_EQ(Outcome(lines, [&] { lines.Paste(block); }), "a1a¶b2b¶3¶4¶");
}

TEST(Paste, ATableThatJoinsAnotherKeepsItsWidthInFilesToo) {
  const auto table = [](const char* width, int right) {
    return R"({\rtf1\trowd)" + std::string(width) + "\\cellx" + std::to_string(right) +
           R"(\intbl a\cell\row\pard\par})";
  };
  TDoc source, doc, again;
  ASSERT_TRUE(source.LoadBytes(table("", 10000)));
  ASSERT_TRUE(doc.LoadBytes(table(R"(\trftsWidth2\trwWidth5000)", 9071)));
  for (TDoc* each : {&source, &doc}) each->PaginateAll();
  source.Select(source.GetTableRange(0));
  doc.Caret = {2, 0};
  ASSERT_TRUE(doc.Paste(source.CopySelection()));
  doc.PaginateAll();
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  again.PaginateAll();
  for (TDoc* each : {&doc, &again}) {
    const TList<TTableRow*> rows = each->GetTableRows(0);
    ASSERT_EQ(rows.Count(), 2);
    EXPECT_NEAR(rows[0]->CellRight(0), 9071, 5);
    EXPECT_NEAR(rows[1]->CellRight(0), 10000, 5);
  }
}

TEST(Paste, ATableBelowANarrowOneFitsTheText) {
  for (const std::string width : {"", R"(\trftsWidth2\trwWidth5000)"}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\margl1134\margr1134\trowd)" + width +
                                 R"(\cellx9638\intbl a\cell\row\pard\par})"));
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417\trowd\cellx3000\intbl a\cell\row\pard\par b\par})"));
    source.Select(source.GetTableRange(0));
    doc.SetCaretAt(2, 0);
    Outcome(doc, [&] { doc.Paste(source.CopySelection()); });
    const TList<TTableRow*> rows = doc.GetTableRows(0);
    ASSERT_EQ(rows.Count(), 2);
    EXPECT_EQ(std::pair(rows[0]->CellRight(0), rows[1]->CellRight(0)), std::pair(3000, 9072)) << width;
  }
}

TEST(Paste, SpacesComeBetweenWordsButNotIntoOne) {
  for (const auto& [at, text] : {std::pair(2, "Contracte tout¶"), std::pair(4, "Cote ntrac tout¶")}) {
    TDoc doc;
    Build(doc, "Cote tout¶");
    doc.Caret = {0, at};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromRtf(R"({\rtf1 ntrac})")); }), text);
  }
}

TEST(Paste, APieceOfAParagraphComesWithoutThePictureBesideIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Text(u"abc").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"def").Par();
  const auto holdsPicture = [&](const TFragment& range) {
    doc.Select(range);
    return doc.CopySelection().Data.find("\\shp") != std::string::npos;
  };
  EXPECT_FALSE(holdsPicture(MakeParFragment(0, 2, 5)));
  EXPECT_TRUE(holdsPicture(doc.GetParRange(0)));
  doc.Paste(TPasteData::FromRtf(R"({\rtf1 x\par})"));  // another paragraph in its place
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
}

TEST(Paste, OtherProgramsGetTheNumbersOfAListAsText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\pntext 1.}{\*\pn\pnlvlbody\pnstart1\pndec{\pntxta .}}un\par{\pntext 2.}deux\par\pard fin\par})"));
  ASSERT_TRUE(doc.Pars[0]->GetList());
  doc.Select({{0, 0}, doc.GetParEndPos(1)});
  EXPECT_EQ(doc.CopySelectionAsText(), u"1. un\r\n2. deux\r\n");
  doc.Select(MakeParFragment(1, 0, 4));
  EXPECT_EQ(doc.CopySelectionAsText(), u"deux");
}

TEST(Paste, WordsGetTheirSpacesAndKeepTheirLook) {
  struct TCase {
    bool Whole, InCell;
    int32_t Replaced;
    const char* Result;
  };
  const TCase cases[] = {{true, false, 0, "gras mot fin¶"},
                         {false, false, 0, "grasmo fin¶"},
                         {true, true, 0, "gras mot fin|/end¶"},
                         {false, true, 0, "grasmo fin|/end¶"},
                         {true, true, 1, "gras mot fin|/end¶"}};
  for (const auto& [whole, inCell, replaced, result] : cases) {
    TDoc source, target;
    Build(source, "un mot ici¶");
    Build(target, inCell ? "{\\b gras fin}|/end¶" : "{\\b gras fin}¶");
    source.Selection = MakeParFragment(0, 3, whole ? 6 : 5);
    target.Caret = {0, 4};
    if (replaced > 0) target.Selection = MakeParFragment(0, 4, 4 + replaced);
    EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), result);
    EXPECT_EQ(target.Pars[0]->GetPlainFormat(6)[cpBold], 0);
    EXPECT_EQ(target.Pars[0]->GetPlainFormat(target.GetParLength(0) - 1)[cpBold], 1);
  }
}

TEST(Paste, TheSpaceBehindABoxToTickIsText) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1{\\fonttbl{\\f0 Arial;}{\\f1\\fcharset2 Wingdings;}}{\\f1\\fs40\\'fd}\\f0  benne\\par}"));
  doc.Selection = MakeParFragment(0, 0, 1);
  const TPasteData box = doc.CopySelection();
  doc.Do.DeleteText(doc.Selection, dfAdjustSpaces);
  EXPECT_EQ(Outline(doc), "benne¶");
  doc.Paste(box);
  EXPECT_EQ(Outline(doc), "ý benne¶");
  for (const TCharProp prop : {cpFont, cpSize})
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[prop], doc.Pars[0]->GetPlainFormat(3)[prop]);
}

TEST(Paste, NotesStylesAndHeadersComeAlong) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      "{\\rtf1{\\stylesheet{Normal;}{\\s1\\i Citation;}}{\\header haut\\par}\\s1 a{\\chftn{\\footnote un}}b{\\chftn"
      "{\\footnote deux}}\\sect\\pard c\\par}"));
  ASSERT_TRUE(target.LoadBytes("{\\rtf1 x{\\chftn{\\footnote avant}} y{\\chftn{\\footnote derriere}}\\par}"));
  source.Selection = MakeFragment(0, 0, 1, 1);
  target.Caret = {0, 3};
  EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), "x* §a*b*§c¶y*¶");
  std::u16string notes;
  for (int par = target.GetStoryStart(stFootnotes); par <= target.GetStoryEnd(stFootnotes); par++)
    notes += target.GetText(target.GetParRange(par)).substr(0, 2);
  EXPECT_EQ(notes, u"avundede");
  EXPECT_EQ(target.Pars[1]->GetStyle()->StoredName, u"Citation");
  EXPECT_TRUE(GetHeaderLook(target, target.GetSection(0)->HeaderFooters[hsHeader]).IsEmpty());
  const TField* header = target.GetSection(1)->HeaderFooters[hsHeader];
  ASSERT_TRUE(header);
  EXPECT_EQ(target.GetText(target.GetFieldRange(*header)).substr(0, 4), u"haut");
}

// By hand it breaks the page where it did.
TEST(Paste, ALetterThatTheKeyboardLacksGoesIntoItsWord) {
  TDoc doc;
  Build(doc, "clairage¶");
  doc.Caret = {0, 0};
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromText(u"É")); }), "Éclairage¶");
}

TEST(Paste, SongsOfSeveralFilesAllKeepTheirPages) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}Titre\par})"));
  for (int i = 0; i < 2; i++) {
    doc.Caret = {doc.Pars.Count() - 1, 0};
    ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(
        R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}}\s1\pagebb Chant\par\pard Vers\par})")));
  }
  int breaks = 0;
  for (int par = 0; par < doc.Pars.Count(); par++) breaks += doc.Pars[par]->Format[ppPageBreakBefore] == 1;
  EXPECT_EQ(breaks, 2);
}

TEST(Paste, ChaptersFollowThePageBreaksOfTheStyles) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  const std::string chapter =
      R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2\pagebb heading 2;}{\s3\pagebb heading 3;}})"
      R"(\s1 a\par\pard\s2\pagebb b\par\pard\pagebb c\par\pard\s3\pagebb d\par})";
  SaveFileBytes(name, chapter);
  for (const TPasteData& data : {TPasteData{.Source = TPasteData::File, .Text = name}, TPasteData::FromRtf(chapter)}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}{\s2 heading 2;}{\s3 heading 3;}}\s1\pagebb Un\par\pard\s2 Suite\par})"));
    doc.Caret = {1, 0};
    ASSERT_TRUE(doc.Paste(data));
    std::string breaks;
    for (int par = 0; par < doc.Pars.Count(); par++) breaks += doc.Pars[par]->Format[ppPageBreakBefore] ? '1' : '0';
    EXPECT_EQ(breaks, "110110");
  }
}

TEST(Paste, AHeadingInACellLeavesTheTableOnItsPage) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx3000\intbl\cell\row\pard a\par})"));
  ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(
      R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}}\s1\pagebb Titre\par\pard Texte\par})")));
  EXPECT_EQ(Outline(doc), "Titre¶Texte|/a¶");
  EXPECT_EQ(doc.Pars[0]->Format[ppPageBreakBefore], 0);
}

TEST(Paste, ABuiltInStyleIsKnownByItsOtherName) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 footnote text;}}a\par})"));
  ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1 Footnote;}}\s1 b\par})")));
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siFootnoteText);
  EXPECT_EQ(doc.Styles.IndexOfName(u"Footnote"), -1);
}

TEST(Paste, WordsOfAFileThatDoesNotHyphenateStayWhole) {
  const struct {
    const char *Target, *File;
    int Whole;
  } cases[] = {
      {R"({\rtf1{\stylesheet{\hyphpar0 Normal;}}\hyphpar0 a\par})", "", 1},
      {R"({\rtf1\hyphauto1 a\par})", "", 1},
      {R"({\rtf1\hyphauto1 a\par})", R"(\hyphauto1)", 0},
      {R"({\rtf1 a\par})", "", 0},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "coupure.rtf");
  for (const auto& [target, file, whole] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(target));
    SaveFileBytes(name, R"({\rtf1)" + std::string(file) + R"({\stylesheet{Normal;}{\s1 Autre;}}\s1 b\par})");
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(doc.Pars[0]->Format[ppNoHyphenation], whole) << target << file;
  }
}

// Each digit is an item of one style, and the first number of its list; equal ones beside each other are one list.
TEST(Paste, ListsOfAStyleKeepTheNumbersThatTheyState) {
  const auto file = [](std::string_view starts) {
    std::string lists, overrides, text;
    for (size_t i = 0; i < starts.size(); i++) {
      if (i == 0 || starts[i] != starts[i - 1]) {
        const std::string id = std::to_string(i + 1);
        lists += R"({\list{\listlevel\levelnfc0\levelstartat)" + std::string(1, starts[i]) +
                 R"({\leveltext\'02\'00.;}}\listid)" + id + "}";
        overrides += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
        text += R"(\pard\s1\ls)" + id + " ";
      }
      text += R"(x\par )";
    }
    return R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable)" + overrides +
           R"(}{\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Decision;}})" + text + "}";
  };
  const struct {
    std::vector<const char*> Files;
    const char* Numbers;
    size_t Lists;
    bool InFront = false;  // each before the one that came first
  } cases[] = {
      {{"11", "33", "5"}, "1.2.3.4.5.", 1},  // they follow each other: one that is added moves all behind it
      {{"11", "1"}, "1.2.3.", 1},
      {{"11", "77", "99", "1"}, "1.2.7.8.9.10.11.", 2},
      {{"77", "7"}, "7.8.9.", 1},  // as from a copy in the same document
      {{"1", "1155"}, "1.2.3.5.6.", 2},
      {{"55", "33", "11"}, "1.2.3.4.5.6.", 1, true},
      {{"77", "33", "11"}, "1.2.3.4.7.8.", 2, true},
      {{"33", "1"}, "1.3.4.", 2, true},
      {{"11", "11"}, "1.2.3.4.", 1, true},
  };
  for (const auto& test : cases) {
    TDoc doc;
    Build(doc, "¶");
    for (const char* starts : test.Files) {
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(test.InFront ? 0 : last, test.InFront ? 0 : doc.GetParLength(last) - 1);
      ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(file(starts))));
    }
    doc.RenumberLists();
    std::u16string numbers;
    std::set<const TAutoList*> lists;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      numbers += doc.Pars[par]->GetListNumberText();
      if (doc.GetParLength(par) > 1) lists.insert(doc.Pars[par]->GetList());
    }
    std::erase_if(numbers, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(numbers), test.Numbers);
    EXPECT_EQ(lists.size(), test.Lists) << test.Numbers;
  }
}

TEST(Paste, WhatIsPastedBackIsAsItWas) {
  const struct {
    const char* What;
    TFragment Range;
    bool Cut;
  } cases[] = {
      {"the last paragraph", {{3, 0}, {3, 6}}, true},
      {"the last two", {{2, 0}, {3, 6}}, true},
      {"from the middle through the mark", {{1, 2}, {1, 6}}, false},
      {"the same, cut", {{1, 2}, {1, 6}}, true},
      {"into the next paragraph", {{1, 2}, {2, 2}}, false},
      {"the beginning of a bookmark", {{0, 0}, {0, 3}}, false},
      {"the same, cut", {{0, 0}, {0, 3}}, true},
      {"its end, cut", {{0, 3}, {0, 5}}, true},
      {"all of a bookmark", {{0, 0}, {0, 5}}, false},
      {"a bookmark and more", {{0, 0}, {1, 3}}, false},
      {"the beginning of a link, cut", {{3, 0}, {3, 2}}, true},
      {"its end, cut", {{3, 2}, {3, 5}}, true},
  };
  for (const auto& [what, range, cut] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}}{\*\bkmkstart a}Titre{\*\bkmkend a}\par)"
                              R"(\pard\s1\b Titre\par\pard\plain Texte\par)"
                              R"({\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt Trois}}\par})"));
    const std::string before = doc.WriteRanges(doc.GetMainTextRange());
    doc.Select(range);
    const TPasteData copy = doc.CopySelection();
    if (cut) doc.Do.DeleteText(doc.Selection, dfTrailingPars);
    doc.Paste(copy);
    EXPECT_EQ(doc.WriteRanges(doc.GetMainTextRange()), before) << what;
  }
}

TEST(Paste, AHeadingThatJoinedTheTextBeforeItStaysText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par\outlinelevel0 b\par\pard c\par d\par})"));
  doc.Select(2, 0, 3, 0);
  const TPasteData line = doc.CopySelection();
  doc.Do.DeleteText(MakeFragment(0, 1, 1, 0));
  doc.Select({{0, 1}, {0, 1}});
  doc.Paste(line);
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
}

TEST(Paste, TheFrameOfATableStaysOutsideOfMovedRows) {
  struct TCase {
    int Moved, Before;
    bool LinesBelowOnly;  // as in tables of which the first row alone has a line above
  };
  for (const auto& [moved, before, below] : {TCase{2, 1, false}, {0, 1, false}, {2, 0, false}, {1, 0, true}}) {
    TDoc doc;
    TDocBuilder(doc).Row({u"a"}).Row({u"b"}).Row({u"c"}).Par();
    const TBorder thin{10, bsSingle}, thick{60, bsSingle}, frame = below ? thin : thick;
    const auto rows = [&] { return doc.GetTableRows(0); };
    for (TTableRow* row : rows()) {
      row->Cells[0].Borders[sideTop] = below ? TBorder() : thin;
      row->Cells[0].Borders[sideBottom] = thin;
    }
    rows()[0]->Cells[0].Borders[sideTop] = rows().Last()->Cells[0].Borders[sideBottom] = frame;
    doc.Select(doc.GetRowRange(2 * moved));
    const TPasteData row = doc.CopySelection();
    doc.Do.DeleteCells(dcRows);
    doc.SetCaretAt(2 * before, 0, 0, cfClearSelection);
    doc.Paste(row);
    ASSERT_EQ(rows().Count(), 3);
    for (int r = 0; r < 3; r++) {
      const auto& borders = rows()[r]->Cells[0].Borders;
      EXPECT_EQ(borders[sideTop], r == 0 ? frame : below ? TBorder() : thin) << moved << before << r;
      EXPECT_EQ(borders[sideBottom], r == 2 ? frame : thin) << moved << before << r;
    }
  }
}

TEST(Paste, AFirstRowComesBackUnderTheFrame) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clbrdrt\brdrs\brdrw60\clbrdrb\brdrs\brdrw10\cellx2000\intbl a\cell\row)"
                            R"(\trowd\clbrdrt\brdrs\brdrw10\clbrdrb\brdrs\brdrw10\cellx2000\intbl b\cell\row)"
                            R"(\trowd\clbrdrt\brdrs\brdrw10\clbrdrb\brdrs\brdrw60\cellx2000\intbl c\cell\row)"
                            R"(\pard end\par})"));
  SelectPars(doc, {0, 1});
  const TPasteData row = doc.CopySelection();
  doc.Do.DeleteCells(dcRows);
  doc.Selection.Reset();
  doc.Paste(row);
  std::vector<int32_t> lines;
  for (const TTableRow* each : doc.GetTableRows(0)) lines.push_back(each->Cells[0].Borders[sideTop].Width);
  EXPECT_EQ(lines, (std::vector<int32_t>{60, 10, 10}));
}

TEST(Paste, ParagraphsLeaveTheSpaceWithWhichTheNextOneBegins) {
  TDoc doc;
  Build(doc, "un¶  deux¶ trois¶");
  doc.Select(doc.GetParRange(0));
  const TPasteData copy = doc.CopySelection();
  doc.Selection.Reset();
  doc.SetCaretAt(2, 0);
  doc.Paste(copy);
  EXPECT_EQ(Outline(doc), "un¶  deux¶un¶ trois¶");
}

TEST(Paste, TouchesASignAsTheTextInItsPlaceDid) {
  for (const auto& [before, from, to, after] :
       {std::tuple("le mot(s) ici¶", 3, 6, "le page(s) ici¶"), {"(re)dire¶", 4, 8, "(re)page¶"}}) {
    for (const bool cut : {false, true}) {
      TDoc doc;
      Build(doc, before);
      doc.Select(0, from, 0, to);
      if (cut) doc.Do.DeleteText(doc.Selection, dfSpacesByWord);
      doc.Paste(TPasteData::FromText(u"page"));
      EXPECT_EQ(Outline(doc), after) << cut;
    }
  }
}

TEST(Paste, PagesWithoutHeadersShowThoseOfThePlaceAsFarFromTheEdge) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "plan.rtf");
  SaveFileBytes(name, R"({\rtf1\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\headery0\footery0 plan\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\headery700\footery600{\header h\par}{\footer f\par}a\par\sect\par})"));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
  DeleteFileW(name);
  const TPageSetup& turned = doc.GetPageSetupSection(doc.GetStoryEnd(stMainText))->PageSetup;
  EXPECT_EQ(std::tuple(turned.Landscape, turned.HeaderDistance, turned.FooterDistance), std::tuple(1, 700, 600));
}

// Its section's break stayed where it was.
TEST(Paste, AChapterWithoutItsLastMarkStandsAboveTheNextOne) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 A\par\pard\plain a\par\s1 B\par\pard\plain b\sect c\par})"));
  doc.Select(2, 0, 3, 1);
  const TPasteData chapter = doc.CopySelection();
  doc.Do.DeleteText(TFragment{{2, 0}, {3, 1}}, dfTrailingPars);
  EXPECT_EQ(doc.Pars[2]->GetStyle()->Id, siNormal);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(doc.Paste(chapter));
  EXPECT_EQ(Outline(doc), "B¶b¶A¶a¶§c¶");
}

TEST(Paste, AListWithoutItsLastMarkStandsAboveAHeading) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}}{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}a\par b\par\pard\s1\b A\par})"));
  doc.Selection = MakeFragment(0, 0, 1, 1);
  const TPasteData items = doc.CopySelection();
  doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(doc.Paste(items));
  EXPECT_EQ(Outline(doc), "a¶b¶a¶b¶A¶");
  TPar& last = *doc.Pars[3];
  ASSERT_TRUE(last.GetList());
  EXPECT_EQ(last.GetList(), doc.Pars[2]->GetList());
  EXPECT_EQ(last.GetPlainFormat(last.Length())[cpBold], 0);  // as its number is
}

TEST(Paste, AChapterAtTheTopOfAColumnBeginsInItsFirstLine) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}}\cols2 a\par\pard\s1\outlinelevel0\column B\par C\par\pard c\par})"));
  doc.Selection = MakeFragment(2, 0, 3, 1);  // without its last mark
  const TPasteData chapter = doc.CopySelection();
  doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(doc.Paste(chapter));
  EXPECT_EQ(Outline(doc), "a¶*C¶c¶B¶C¶c¶");
  for (const int par : {1, 2, 3}) EXPECT_EQ(doc.Pars[par]->Format[ppOutlineLevel] == 0, par != 2) << par;
}

// Behind it there is no paragraph to look at.
TEST(Paste, TheLastParagraphIsCutAndComesBack) {
  TDoc doc;
  Build(doc, "un¶deux¶");
  doc.Do.DeleteText(TFragment{{1, 0}, {2, 0}}, dfSpacesByWord);
  doc.Paste(TPasteData::FromText(u"trois"));
  EXPECT_EQ(Outline(doc), "un¶trois¶");
}

// A wide section behind a high one, of which either may show the other's header.
TEST(Paste, ASectionsEndComesBackWithItsPages) {
  const auto describe = [](TDoc& doc) {
    std::string text;
    TShownHeaders shown = GetShownHeaders(doc);
    for (const auto& section : doc.Sections) {
      const TField* own = section->HeaderFooters[hsHeader];
      text += section->PageSetup.Landscape ? " wide " : " high ";
      text += section->PageSetup.TitlePage ? "title " : "";
      text += section->PageNumberStart < 0 ? "" : "from " + std::to_string(section->PageNumberStart) + " ";
      text += WideToUtf8(doc.GetText(TFragment{{section->FirstPar, 0}, doc.GetParEndPos(section->LastPar)}, stCodes) +
                         GetHeaderLook(doc, shown[section.get()][hsHeader]).Text) +
              (own ? "" : "(not its own)");
    }
    return text;
  };
  for (const auto& [first, second] :
       {std::pair("", "{\\header H2}"), {"{\\header H1}", ""}, {"{\\header H1}", "{\\header H2}"}}) {
    for (const TFragment& range : {TFragment{{1, 0}, {1, 2}}, {{0, 1}, {1, 2}}, {{1, 0}, {2, 2}}, {{0, 0}, {1, 2}}}) {
      for (const bool cut : {false, true}) {
        TDoc doc;
        ASSERT_TRUE(doc.LoadBytes(std::string("{\\rtf1\\sectd\\titlepg\\pgnrestart\\pgnstarts5") + first +
                                  "a\\par b\\sect\\sectd\\lndscpsxn\\pgwsxn16838" + second + "c\\par d\\par}"));
        const std::string before = describe(doc);
        doc.Select(range);
        const TPasteData copy = doc.CopySelection();
        if (cut) doc.Do.DeleteText(range, dfAdjustSpaces);
        doc.Paste(copy);
        EXPECT_EQ(describe(doc), before) << range.Start.Par << "," << range.Start.Offset << (cut ? " cut" : " copied");
      }
    }
  }
}

// Two lists of one style, the second of which begins anew, and items whose level is not that of their style.
TEST(Paste, ItemsWithoutTheirLastMarkAreItemsOnAnEmptyLine) {
  TDoc doc;
  Build(doc, "un¶deux¶¶");
  doc.Selection = MakeFragment(0, 0, 1, 4);
  TAutoList* list = doc.NewAutoList();
  doc.Do.ApplyOwnList(*list);
  doc.Selection = MakeFragment(0, 0, 1, 4);
  const TPasteData items = doc.CopySelection();
  doc.Selection.Reset();
  doc.Caret = {2, 0};
  ASSERT_TRUE(doc.Paste(items));
  EXPECT_EQ(Outline(doc), "un¶deux¶un¶deux¶");
  EXPECT_TRUE(doc.Pars[3]->GetList());
  EXPECT_EQ(doc.Pars[3]->GetList(), doc.Pars[2]->GetList());
}

TEST(Paste, WhatIsCutFromListsCountsAsBeforeWhenItComesBack) {
  const std::string levels = R"({\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}})"
                             R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'03\'00.\'01;}})";
  const std::string text = R"({\rtf1{\*\listtable)" + levels + R"(\listid1})" + levels +
                           R"(\listid2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})"
                           R"({\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Decision;}}\s1\ls1 a\par)"
                           R"(\ilvl1 b\par c\par\ilvl0 d\par\pard e\par\s1\ls2 f\par g\par h\par\pard i\par})";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(text));
  const auto numbers = [&] {
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++)
      shown += doc.Pars[par]->GetListNumberText() + doc.Pars[par]->GetText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    return WideToUtf8(shown);
  };
  const std::string before = "1.a1.1b1.2c2.de1.f2.g3.hi";
  ASSERT_EQ(numbers(), before);
  for (int first = 0; first < 8; first++) {
    for (int last = first; last < 8; last++) {
      doc.Select({{first, 0}, doc.GetParEndPos(last)});
      const TPasteData cut = doc.CopySelection();
      doc.Do.DeleteText(doc.Selection);
      doc.Paste(cut);
      EXPECT_EQ(numbers(), before) << first << "-" << last;
      while (doc.CanUndo()) doc.Undo();
    }
  }
}

// A heading, and items of a style that brings the list along.
TEST(Paste, ChaptersThatAreGatheredCountTogetherWithTheirItems) {
  constexpr const char* deeper = R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00\'01;}})";
  const auto file = [](const std::string& list, const std::string& styles) {
    return R"({\rtf1{\*\listtable{\list)" + list +
           R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;})" + styles;
  };
  const std::string heading = R"({\s1\ls1{\*\stloverrides\ls1} heading 1;})";
  const auto chapter = [&](const std::string& style, const char* text = R"(\s1\ls1 x\par\pard)") {
    return file(R"({\listlevel\levelnfc3\levelstartat1{\leveltext\'01\'00;}})" + std::string(deeper),
                heading + R"({\s2\ls1\ilvl1{\*\stloverrides\ls1\ilvl1} )" + style + ";}}") +
           text + R"(\s2\ls1\ilvl1 x\par x\par})";
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  SaveFileBytes(name, chapter("Question"));
  const TPasteData copy = TPasteData::FromRtf(chapter("Question")), other = TPasteData::FromRtf(chapter("Demande"));
  const TPasteData inserted{.Source = TPasteData::File, .Text = name};
  const TPasteData fromItem = TPasteData::FromRtf(chapter("Question", R"(\s2\ls1\ilvl1 x\par\pard\s1\ls1 x\par\pard)"));
  const std::u16string withoutItems = Utf8ToWide(testing::TempDir() + "titres.rtf");
  SaveFileBytes(withoutItems, file(R"({\listlevel\levelnfc3\levelstartat1{\leveltext\'01\'00;}})", heading + "}") +
                                  R"(\s1\ls1 x\par\pard x\par x\par x\par})");
  const TPasteData headings{.Source = TPasteData::File, .Text = withoutItems};
  const std::string plain = R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}})", number = R"({\listlevel\levelnfc0)";
  const std::string simple = file(R"(\listsimple)" + number + R"(\levelstartat1{\leveltext\'01\'00;}})", heading + "}");
  const std::string levels = file(number + R"(\levelstartat1{\leveltext\'01\'00;}})" + deeper, heading + "}");
  const struct {
    std::string Target;
    std::vector<TPasteData> Chapters;
    const char* Numbers;
  } cases[] = {
      {plain, {copy, copy, copy}, "A A1 A2 B B1 B2 C C1 C2 "},
      {plain, {inserted, inserted, inserted}, "A A1 A2 B B1 B2 C C1 C2 "},
      {plain, {headings, headings, headings}, "A B C "},
      {plain, {copy, other, copy}, "A A1 A2 B B1 B2 C C1 C2 "},
      {levels + R"(\s1\ls1 x\par\pard)", {copy, copy}, "1 2 21 22 3 31 32 "},
      {levels + R"(\s1\ls1 x\par\pard)", {fromItem}, "1 11 2 21 22 "},
      {simple + R"(\s1\ls1 x\par\pard)", {copy, copy}, "1 A A1 A2 B B1 B2 "},
  };
  for (const auto& [target, chapters, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(target + R"(\par})"));
    for (const TPasteData& data : chapters) {
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, doc.GetParLength(last) - 1);
      ASSERT_TRUE(doc.Paste(data));
    }
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    EXPECT_EQ(WideToUtf8(shown), numbers);
  }
}

TEST(Paste, AnArticleNumberedByHandCountsWithThoseAroundIt) {
  const auto lease = [](const char* indents, std::string text) {
    return R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'01\'00;}{\levelnumbers\'01;})" +
           std::string(indents) +
           R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
           R"({\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})" +
           text + "}";
  };
  const std::string article = R"(\pard\s1\outlinelevel0\ls1 x\par\pard texte\par)";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(lease(R"(\fi-1411\li1411)", article + article)));
  doc.SetCaretAt(2, 0);
  ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(lease(R"(\fi-1417\li1417)", article))));
  doc.RenumberLists();
  std::u16string shown;
  for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
  EXPECT_EQ(shown, u"1 2 3 ");
}

// "h" is a heading, "x" an item of one style, whose lists begin anew behind anything else. "|" is the place.
TEST(Paste, ListsOfAStyleBeginUnderTheirHeadingAsTheOthersDo) {
  const auto file = [](std::string_view text, int numbers) {
    std::string overrides, pars;
    for (size_t i = 0; i < text.size(); i++) {
      const std::string id = std::to_string(i + 1);
      overrides +=
          R"({\listoverride\listid7\listoverridecount1{\lfolevel\listoverridestartat\levelstartat1}\ls)" + id + "}";
      if (text[i] == 'x') pars += i == 0 || text[i - 1] != 'x' ? R"(\pard\s1\ls)" + id + R"( x\par )" : R"(x\par )";
      if (text[i] == 'h') pars += R"(\pard\s2\outlinelevel0 Titre\par )";
      if (text[i] == '.') pars += R"(\pard texte\par )";
    }
    return R"({\rtf1{\*\listtable{\list{\listlevel\levelstartat1\levelnfc)" + std::to_string(numbers) +
           R"({\leveltext\'02\'00.;}}\listid7}}{\*\listoverridetable)" + overrides +
           R"(}{\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Clause;}{\s2\outlinelevel0 heading 1;}})" + pars +
           "}";
  };
  constexpr int digits = 0, letters = 4;
  const struct {
    const char *Doc, *File;
    int Style;
    const char* Numbers;
  } cases[] = {
      {"hxx|hxx", "hxx", letters, "a.b.a.b.a.b."}, {"h|hxx", "hxx", letters, "a.b.a.b."},
      {"hxx|.", "hxx", letters, "a.b.a.b."},       {"hxx|hxx", "hxx", digits, "1.2.1.2.1.2."},
      {"hxx|.", "hxx", digits, "1.2.3.4."},  // as references do
      {"hx|xhxx", "x", letters, "a.b.c.a.b."},
  };
  for (const auto& test : cases) {
    std::string text = test.Doc;
    const auto place = static_cast<int>(text.find('|'));
    text.erase(text.begin() + place);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(file(text, test.Style)));
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(file(test.File, test.Style))));
    doc.RenumberLists();
    std::u16string numbers;
    for (int par = 0; par < doc.Pars.Count(); par++) numbers += doc.Pars[par]->GetListNumberText();
    std::erase_if(numbers, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(numbers), test.Numbers) << test.Doc << " " << test.File;
  }
}

// "P" and "L": how the page of each section lies.
TEST(Paste, AFileKeepsPagesThatLieTheOtherWay) {
  const std::string plan = R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan)", text = R"(\sectd texte)";
  const struct {
    std::string File;
    int Par;
    const char *Outline, *Pages;
  } cases[] = {
      {text + R"(\sect)" + plan, 1, "a¶texte§plan§b¶", "PLP"},  // the line before has no pages of its own
      {text + R"(\sect)" + plan, 2, "a¶b¶texte§plan¶", "PL"},   // nothing follows
      {plan + R"(\sect)" + text, 1, "a§plan§texte¶b¶", "PLP"},
      {plan, 1, "a§plan§b¶", "PLP"},
      {text, 1, "a¶texte¶b¶", "P"},
      {plan, 0, "plan¶", "L"},
      {text, 0, "texte¶", "P"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "plan.rtf");
  for (const auto& test : cases) {
    SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838)" + test.File + R"(\par})");
    TDoc doc;
    constexpr const char* texts[] = {"¶", "a¶b¶", "a¶b¶¶"};
    Build(doc, texts[test.Par]);
    doc.Caret = {test.Par, 0};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), test.Outline);
    std::string pages;
    for (const auto& section : doc.Sections) {
      const TPageSetup& page = section->PageSetup;
      pages += page.Width > page.Height ? 'L' : 'P';
    }
    EXPECT_EQ(pages, test.Pages) << test.Outline;
  }
  TDoc doc;
  Build(doc, "a¶1|2|/b¶");
  doc.Caret = {0, 1};  // not into the cell behind it
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838)" + plan + R"(\par})");
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), "a§plan§¶1|2|/b¶");
}

// "/" is a page break, "|" the caret.
TEST(Paste, AFileWithPagesOfItsOwnTakesThePlaceOfThePageBreaksBesideIt) {
  const char* cases[][2] = {
      {"a\\par/\\par |\\par", "a§plan¶"},
      {"a\\par/\\par |b\\par", "a§plan§b¶"},
      {"a|\\par/\\par b\\par", "a§plan§b¶"},
      {"a\\par|/\\par\\par", "a§plan§¶"},
      {"a/|b\\par", "a§plan§b¶"},
      {"a|/\\par b\\par", "a§plan§b¶"},
      {"/\\par |\\par", "§plan¶"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "annexe.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906\landscape plan\par})");
  for (const auto& [text, outline] : cases) {
    std::string rtf = R"({\rtf1\paperw11906\paperh16838 )" + std::string(text) + "}";
    rtf.replace(rtf.find('|'), 1, R"({\*\bkmkstart x}{\*\bkmkend x})");
    rtf.replace(rtf.find('/'), 1, "\\page ");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    doc.Caret = doc.FindBookmark(u"x")->Start;
    doc.DeleteField(*doc.FindBookmark(u"x"));
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), outline) << text;
  }
}

TEST(Paste, AnExtractHasThePagesOfItsTextAndBringsThemNowhere) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838 a\par b\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan\par c\par})"));
  for (const TDocFormat format : {dfRTF, dfDOCX}) {
    for (const int par : {0, 2}) {
      const std::u16string name = Utf8ToWide(testing::TempDir() + "extrait");
      source.SelectRanges(MakeFragment(par, 0, par, 1));
      source.WriteSelectionToFile(name, source.FileOptions(format));
      TDoc extract, target;
      ASSERT_TRUE(extract.LoadBytes(LoadFileBytes(name), format));
      const TPageSetup& page = extract.Sections[0]->PageSetup;
      EXPECT_EQ(page.Width, par == 0 ? 11906 : 16838) << format;
      EXPECT_EQ(page.Landscape != 0, par == 2) << format;
      Build(target, "a¶b¶");
      target.Caret = {1, 0};
      target.Paste({.Source = TPasteData::File, .Text = name});
      EXPECT_EQ(target.Sections.size(), 1U) << format << par;
    }
  }
}

TEST(Paste, AnExtractHasTheHeadersOfItsPagesAndNoPageBehindThem) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\header h\par}a\sect\sectd b\par c\sect\sectd d\par})"));
  for (const TDocFormat format : {dfRTF, dfDOCX}) {
    const std::u16string name = Utf8ToWide(testing::TempDir() + "extrait");
    source.SelectRanges(MakeFragment(1, 0, 3, 0));
    source.WriteSelectionToFile(name, source.FileOptions(format));
    TDoc extract;
    ASSERT_TRUE(extract.LoadBytes(LoadFileBytes(name), format));
    EXPECT_EQ(Outline(extract), "b¶c¶") << format;
    EXPECT_TRUE(extract.Sections[0]->HeaderFooters[hsHeader]) << format;
  }
}

TEST(Paste, AChapterOnTurnedPagesIsCutAndPastedWithThemAlone) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838 a\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan\par x\sect\sectd b\par c\par d\par})"));
  const auto pages = [&] {
    std::string text;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      const TPageSetup& page = doc.GetSection(par)->PageSetup;
      text += std::string(1, doc.GetParLength(par) > 1 ? char(doc.Pars[par]->GetChar(0)) : '_') +
              (page.Width > page.Height ? "L " : "P ");
    }
    return text;
  };
  const std::string before = pages();
  doc.SelectRanges(MakeFragment(1, 0, 3, 0));
  const TPasteData chapter = doc.CopySelection();
  doc.Do.DeleteText(doc.Selection);
  for (const auto& [par, after] : {std::pair(1, "aP pL xL bP cP dP "), {2, "aP bP pL xL cP dP "}}) {
    doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    doc.Paste(chapter);
    EXPECT_EQ(pages(), after);
    doc.Undo();
  }
  doc.Undo();
  EXPECT_EQ(pages(), before);
}

TEST(Paste, SectionsWithTheHeadersOfThePlaceBeginNoPage) {
  const std::string logo = R"({\pict\pngblip\picwgoal900\pichgoal900 89})";
  for (const std::string& header : {std::string("haut"), logo}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\header )" + header + R"(\par}a\sect b\sect c\par d\par})"));
    doc.SelectRanges(MakeFragment(0, 0, 2, 0));
    const TPasteData copy = doc.CopySelection();
    doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(copy); }), "a§b§c¶a§b§d¶") << header;
  }
}

TEST(Paste, AFileSaysThatItsHeadersStayBehind) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chant.rtf");
  SaveFileBytes(name, R"({\rtf1{\header haut\par}un\par deux\par})");
  for (const char* text : {"¶", "a¶"}) {
    TDoc doc;
    Build(doc, text);
    EXPECT_EQ(PasteInto(doc, {.Source = TPasteData::File, .Text = name}), ptWithoutHeaders) << text;
  }
}

TEST(Paste, TheTextRoundAFileWithOtherPagesKeepsItsHeaders) {
  const char* header = R"({\header haut\par})";
  const struct {
    const char *Header, *File, *Outline, *Headers;
  } cases[] = {
      {header, R"({\header carte\par}{\footer bas\par}x\par)", "a§x§b¶", "haut,;carte,bas;haut,;"},
      {header, R"({\header carte\par}x\par)", "a§x§b¶", "haut,;carte,;haut,;"},
      {"", R"({\header carte\par}x\par)", "a§x§b¶", ",;carte,;,;"},
      {header, R"(x\par)", "a§x§b¶", "haut,;haut,;haut,;"},
      {header, R"(x\sect\sectd\pgwsxn11906\pghsxn16838{\header carte\par}y\par)", "a§x§y§b¶",
       "haut,;haut,;carte,;haut,;"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "carte.rtf");
  const auto listHeaders = [](TDoc& doc) {
    std::u16string headers;
    doc.UpdateSectionRanges();
    for (const auto& section : doc.Sections) {
      for (const THeaderSlot slot : {hsHeader, hsFooter})
        headers += GetHeaderLook(doc, section->GetShownHeader(slot)).Text + (slot == hsHeader ? u"," : u";");
    }
    return WideToUtf8(headers);
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.File);
    SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906\landscape )" + std::string(test.File) + "}");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838 )" + std::string(test.Header) + R"(a\par b\par})"));
    doc.Caret = {1, 0};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), test.Outline);
    EXPECT_EQ(listHeaders(doc), test.Headers);
    EXPECT_EQ(doc.Sections.front()->GetShownHeader(hsHeader), doc.Sections.back()->GetShownHeader(hsHeader));
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc reopened;
      ASSERT_TRUE(reopened.LoadBytes(doc.WriteDocument({.Format = format}), format));
      EXPECT_EQ(listHeaders(reopened), test.Headers) << format;
    }
    doc.Do.Run(daDeleteText, [&] { doc.DeleteText(MakeFragment(1, 0, 2, 0)); });
    doc.UpdateSectionRanges();
    EXPECT_EQ(GetHeaderLook(doc, doc.Sections.back()->GetShownHeader(hsHeader)).Text, *test.Header ? u"haut" : u"");
  }
}

TEST(Paste, SectionsOnOnePageKeepTheirLineNumbers) {
  const std::string text = R"({\rtf1 a\par\sect\sectd\sbknone\linemod5 b\par c\par\sect\sectd\sbknone de\par f\par})";
  const std::pair<const char*, std::function<void(TDoc&)>> changes[] = {
      {"pasted over itself",
       [](TDoc& doc) {
         const int first = doc.Sections[1]->FirstPar, last = doc.Sections[1]->LastPar;
         doc.Select(first, 0, last + 1, 1);
         Outcome(doc, [&] { doc.Paste(doc.CopySelection()); });
       }},
      {"break and back", [](TDoc& doc) {
         const int par = doc.Sections[1]->FirstPar;
         doc.Do.Run(daSetSectionBreak, [&] { doc.InsertSectionBreak(sbNextPage, {par + 1, 0}); });
         doc.Do.Run(daDeleteText, [&] { doc.DeleteText(MakeFragment(par + 1, 0, par + 2, 0)); });
       }}};
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(text));
    doc.UpdateSectionRanges();
    change(doc);
    ASSERT_EQ(doc.Sections.size(), 3u);
    doc.UpdateSectionRanges();
    std::vector<int32_t> intervals;
    for (const auto& section : doc.Sections) intervals.push_back(section->PageSetup.LineNumberInterval);
    EXPECT_EQ(intervals, (std::vector<int32_t>{0, 5, 0}));
  }
}

TEST(Paste, APartBringsTheFontsAndColoursOfItsOwnTextOnly) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier;}{\f2 Georgia;}}{\colortbl;\red9;\green9;\blue9;\red7;}\f1\cf1 a\par)"
      R"(\f0\cf2 b{\footnote\f2\cf3 n}\par\trowd\clcbpat4\cellx900\clcbpat1\cellx1800\pard\intbl c\cell d\cell\row})"));
  SelectPars(source, {1, 2, 3, 4});
  const TPasteData part = source.CopySelection();
  EXPECT_EQ(part.Data.find("Courier"), std::string::npos);
  target.Paste(part);
  EXPECT_EQ(DumpPar(*target.Pars[0]), DumpPar(*source.Pars[1]));
  EXPECT_EQ(DumpPar(*target.Pars[target.GetStoryStart(stFootnotes)]),
            DumpPar(*source.Pars[source.GetStoryStart(stFootnotes)]));
  ASSERT_TRUE(target.IsInTable(1));
  EXPECT_EQ(target.GetTableRow(1)->Cells[0].Shading, source.GetTableRow(2)->Cells[0].Shading);
}

TEST(Paste, TextWithColumnsTakesTheMarginsOfItsNewPages) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\margl1134 a\sect\sectd\sbknone\cols2 b\sect\sectd\sbknone c\par})"));
  source.Select(0, 0, 2, 0);
  for (const char* text : {"x\\par y", ""}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\margl1417 " + std::string(text) + "\\par}"));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    Outcome(doc, [&] { doc.Paste(source.CopySelection()); });
    EXPECT_GT(doc.Sections.size(), 2U);
    for (const auto& section : doc.Sections) EXPECT_EQ(section->PageSetup.Left, 1417) << text;
  }
}

TEST(Paste, AWholeDocumentBringsItsPageIntoAnEmptyOne) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1\\paperw9000{\\header haut\\par}un\\par deux\\par}"));
  for (const int first : {0, 1}) {  // all, or the end alone
    source.Select(first, 0, 1, source.GetParLength(1));
    TDoc target;
    Build(target, "¶");
    Outcome(target, [&] { target.Paste(source.CopySelection()); });
    EXPECT_EQ(target.Sections[0]->PageSetup.Width == 9000, first == 0);
    EXPECT_EQ(target.Sections[0]->HeaderFooters[hsHeader] != nullptr, first == 0);
  }
  TDoc chosen;  // whose page the user has set up for it
  Build(chosen, "¶");
  TPageSetup wide;
  ClearPageSetup(wide);
  wide.Width = 12000;
  chosen.Do.PageSetup(wide, GetRangeSections(chosen, chosen.GetMainTextRange()));
  source.Select(0, 0, 1, source.GetParLength(1));
  chosen.Paste(source.CopySelection());
  EXPECT_EQ(chosen.Sections[0]->PageSetup.Width, 12000);
}

TEST(Paste, ALetterheadStaysOnThePagesOfWhatComesIn) {
  const std::string end = R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 deux\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  for (const std::string file :
       {R"({\rtf1 un\par})", R"({\rtf1{\header haut\par}un\par})", R"({\rtf1{\header haut\par}un)"}) {
    for (const bool copied : {false, true}) {
      SCOPED_TRACE(file + (copied ? " copied" : ""));
      TDoc source, target, whole;
      const std::string bytes = file + (file.ends_with('}') ? "" : end);
      SaveFileBytes(name, bytes);
      ASSERT_TRUE(source.LoadBytes(bytes));
      source.SelectStory();
      for (TDoc* doc : {&target, &whole}) ASSERT_TRUE(doc->LoadBytes(R"({\rtf1{\header cabinet\par}\pard\par})"));
      ASSERT_TRUE(target.Paste(copied ? source.CopySelection() : TPasteData{.Source = TPasteData::File, .Text = name}));
      for (const auto& [section, headers] : GetShownHeaders(target))
        EXPECT_EQ(GetHeaderLook(target, headers[hsHeader]).Text, u"cabinet");
      AppendDocument(whole, source);  // but documents that become one are all as they were
      TShownHeaders shown = GetShownHeaders(whole);
      EXPECT_EQ(GetHeaderLook(whole, shown[whole.Sections[0].get()][hsHeader]).Text,
                file.find("header") == file.npos ? u"" : u"haut");
    }
  }
}

TEST(Paste, ParagraphsThatTakeTheOthersPlaceLeaveTheNextOneAlone) {
  TDoc source;
  Build(source, "un¶deux¶");
  source.Select(0, 0, 1, 4);  // without the last mark
  const TPasteData copies[] = {source.CopySelection(), TPasteData::FromText(u"un\rdeux"),
                               TPasteData::FromText(u"un\rdeux\r")};
  for (const TPasteData& copy : copies) {
    TDoc doc;
    Build(doc, "a¶b¶");
    doc.FormatParagraphs(TCompoundFragment(doc.GetParRange(1)), {{ppAlignment, paCenter}});
    doc.Select(0, 0, 1, 0);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(copy); }), "un¶deux¶b¶");
    EXPECT_NE(doc.Pars[1]->Format[ppAlignment], paCenter);
    EXPECT_EQ(doc.Pars[2]->Format[ppAlignment], paCenter);
  }
}

TEST(Paste, FilesWithAndWithoutOtherFootersOnEvenPagesKeepThem) {
  const char *facing = R"(\facingp{\footerl\pard L\par}{\footerr\pard R\par})", *plain = R"({\footer\pard P\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "livret.rtf");
  const std::string turned = R"({\rtf1\paperw16838\paperh11906\landscape)";
  const auto listFooters = [](TDoc& doc) {
    std::u16string footers;
    TShownHeaders shown = GetShownHeaders(doc);
    const bool faces = doc.Sections[0]->PageSetup.EvenOddHeaders;
    for (const auto& section : doc.Sections) {
      for (const THeaderSlot slot : {hsFooter, faces ? hsEvenFooter : hsFooter})
        footers += GetHeaderLook(doc, shown[section.get()][slot]).Text;
    }
    return WideToUtf8(footers);
  };
  for (const bool isFacing : {false, true}) {
    const auto load = [&](TDoc& doc) {
      return doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838)" + std::string(isFacing ? facing : plain) +
                           R"(\pard a\par})");
    };
    const std::string file = turned + (isFacing ? plain : facing) + R"(\pard x\par})";
    TDoc doc, whole, part;
    ASSERT_TRUE(load(doc) && load(whole) && part.LoadBytes(file));
    SaveFileBytes(name, file);
    doc.SetCaretAt(0, 1);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), "a§x¶");
    EXPECT_EQ(listFooters(doc), isFacing ? "RLPP" : "PPRL");
    whole.SetCaretAt(0, 1);
    AppendDocument(whole, part);
    EXPECT_EQ(listFooters(whole), isFacing ? "RLPP" : "PPRL");
  }
}

TEST(Paste, OfSeveralFilesNoneStandsUnderTheHeaderOfAnother) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "offre.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838{\header C\par}\pard c\par})");
  for (const bool behindOther : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1\paperw11906\paperh16838{\header A\par}\pard a\sect\sectd{\header B\par}\pard b\par\par})"));
    doc.SetCaretAt(2, 0);
    doc.Paste({.Source = TPasteData::File, .Text = name, .BehindOther = behindOther});
    TShownHeaders shown = GetShownHeaders(doc);
    EXPECT_EQ(GetHeaderLook(doc, shown[doc.GetSection(2)][hsHeader]).Text, behindOther ? u"C" : u"B");
    EXPECT_EQ(GetHeaderLook(doc, shown[doc.GetSection(1)][hsHeader]).Text, u"B");
  }
}

TEST(Paste, BehindATurnedFileTheDocumentGoesOnWithItsOwnPages) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "classe.rtf");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\margl1000{\header A\par}\pard a\par})"));
  for (const char* pages : {R"(\paperw16838\paperh11906)", R"(\paperw11906\paperh16838\margl600)"}) {
    SaveFileBytes(name, std::string(R"({\rtf1)") + pages + R"({\header B\par}\pard b\par})");
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), doc.GetParLength(doc.GetStoryEnd(stMainText)) - 1);
    const TUndoNameScope step(doc, ukInsertFile);
    doc.Paste({.Source = TPasteData::File, .Text = name});
  }
  ASSERT_EQ(doc.Sections.size(), 3u);
  EXPECT_GT(doc.Sections[1]->PageSetup.Width, doc.Sections[1]->PageSetup.Height);
  const TSection& last = *doc.Sections[2];
  EXPECT_EQ(last.PageSetup.Left, 1000);
  TShownHeaders shown = GetShownHeaders(doc);
  EXPECT_EQ(GetHeaderLook(doc, shown[&last][hsHeader]).Text, u"A");
}

TEST(Paste, AFileWithoutHeadersShowsThoseOfTheBookAndNotOfTheFileBeforeIt) {
  const std::string sheet = R"({\rtf1\paperw11906\paperh16838)", turned = R"(\sect\sectd\pgwsxn16838\pghsxn11906 )";
  const std::u16string trip = Utf8ToWide(testing::TempDir() + "voyage.rtf"), lesson = trip + u"2.rtf";
  SaveFileBytes(trip, sheet + R"({\header V\par}v)" + turned + R"(w\sect\sectd x\par})");
  SaveFileBytes(lesson, sheet + R"(c\par})");
  for (const int par : {0, 1, 2}) {  // before the texts of the book, between them, and at its end
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(sheet + R"({\header L\par}a\par b\par\par})"));
    doc.SetCaretAt(par, 0);
    for (const std::u16string& file : {trip, lesson, trip, lesson}) {
      const TUndoNameScope name(doc, ukInsertFile);
      ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = file}));
    }
    std::string headers;
    TShownHeaders shown = GetShownHeaders(doc);
    for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
      if (doc.GetParLength(i) == 1) continue;
      headers += WideToUtf8(doc.GetText(doc.GetParRange(i), stPlain).substr(0, 1)) +
                 WideToUtf8(GetHeaderLook(doc, shown[doc.GetPageSetupSection(i)][hsHeader]).Text) + " ";
    }
    const std::string files = "vV wV xV cL vV wV xV cL ", texts = "aL bL ";
    const size_t before = static_cast<size_t>(par) * 3;
    EXPECT_EQ(headers, texts.substr(0, before) + files + texts.substr(before));
  }
}

TEST(Paste, AFileDoesNotGoWithTheTableInWhichTheCaretStood) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  for (const auto& [code, type] : {std::pair("TOC", ftToc), {"INDEX", ftIndex}, {R"(INDEX \\c 2)", ftIndex}}) {
    for (const char* behind : {"", R"(\pard\plain b\par)"}) {
      SaveFileBytes(name, *behind ? "c\nd\n" : R"({\rtf1 c\par d\par})");
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\pard\s1 Un{\xe x}{\xe y}\par Trois\par)"
                                R"(\pard\plain{\field{\*\fldinst )" +
                                std::string(code) + R"(}{\fldrslt x\par y\par}})" + behind + "}"));
      UpdateTablesAndFields(doc);
      const auto table = [&] {
        return doc.GetFieldRange(*doc.CollectFields(doc.GetMainTextRange(), fkField, type)[0]);
      };
      doc.SetCaretAt(table().End.Par - 1, 1);
      ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
      const std::u16string text = doc.GetRangeText(doc.GetMainTextRange());
      EXPECT_NE(text.find(u'c'), text.npos);
      EXPECT_EQ(doc.GetRangeText(table()).find(u'c'), text.npos) << code << behind;
    }
  }
}

TEST(Paste, ParagraphsAreNotLostInATableOfContents) {
  using TCase = std::pair<TFragment, const char*>;  // the place, and what the next update leaves
  for (const auto& [place, text] :
       {TCase{{{1, 0}, {1, 0}}, "c¶d¶abc¶"}, {{{0, 2}, {1, 1}}, "c¶d¶abc¶"}, {{{1, 1}, {2, 1}}, "c¶d¶bc¶"}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}{\field{\*\fldinst TOC}{\fldrslt x\par y\par}})"
                      R"(\pard\plain abc\par\pard\s1 Un\par Deux\par})"));
    UpdateTablesAndFields(doc);
    doc.SetCaretAt(place.Start.Par, place.Start.Offset);
    if (place.Start != place.End) doc.Select(place);
    ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(R"({\rtf1 c\par d\par})")));
    UpdateTablesAndFields(doc);
    EXPECT_EQ(Outline(doc), "Un*1¶Deux*1¶" + std::string(text) + "Un¶Deux¶");
  }
}

TEST(Paste, ColumnsInFrontOfAFileWithItsOwnPagesStayLevel) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "tableau.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906 t\par})");
  for (const int par : {2, 3}) {  // on the empty line below the columns, and before the text behind them
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\cols2 a\par b\par\sect\sectd\sbknone c\par})"));
    doc.SetCaretAt(par, 0);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
    doc.PaginateAll();
    EXPECT_NE(doc.Pars[0]->Lines[0]->Box, doc.Pars[1]->Lines[0]->Box) << par;
    EXPECT_EQ(doc.Pages.size(), 3U) << par;
  }
}

TEST(Paste, DocumentsThatBecomeOneKeepTheirPages) {
  TDoc whole;
  Build(whole, "¶");
  const char* parts[] = {R"({\footer A\par}a\sect\sectd b)", "c", R"({\footer D\par}d)", R"({\footer D\par}e)"};
  for (const char* part : parts) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\paperw11906\\paperh16838 " + std::string(part) + "\\par}"));
    AppendDocument(whole, doc);
  }
  std::string footers;
  TShownHeaders shown = GetShownHeaders(whole);
  for (int par = 0; par <= whole.GetStoryEnd(stMainText); par++) {
    const TField* footer = shown[whole.GetPageSetupSection(*whole.GetSection(par))][hsFooter];
    footers += WideToUtf8(whole.GetText(whole.GetParRange(par), stPlain).substr(0, 1)) +
               (footer ? WideToUtf8(whole.GetText(whole.GetFieldRange(*footer), stPlain)) : "-");
  }
  EXPECT_EQ(footers, "aA bA c dD eD ");
}

TEST(Paste, OfANoteInANoteNothingStays) {
  TDoc source, target;
  TDocBuilder(source).Text(u"mot").Note(u"une note").Text(u" fin").Par();
  TDocBuilder(target).Text(u"a").Note(u"dans").Par();
  source.Selection = MakeFragment(0, 0, 0, source.GetParLength(0) - 1);
  const int note = target.GetStoryStart(stFootnotes);
  target.SetCaretAt(note, target.GetParLength(note) - 1);
  target.Paste(source.CopySelection());
  EXPECT_EQ(target.Pars[note]->GetText().substr(1), std::u16string(u" dans mot fin") + char16_t{scParEnd});
}

TEST(Paste, NotesBeginAsThoseOfTheDocument) {
  const std::string raised = R"(a{\super\chftn{\footnote{\super\chftn} n}}\par )";
  const std::string plain = R"(a{\super\chftn{\footnote\pard\plain{\chftn}\tab n}}\par )";
  for (const auto& [own, other] : {std::pair(raised, plain), {plain, raised}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 " + own + own + "}"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(doc.Paste(TPasteData::FromRtf("{\\rtf1 " + other + "}")));
    const int first = doc.GetStoryStart(stFootnotes);
    ASSERT_EQ(doc.GetStoryEnd(stFootnotes), first + 2);
    EXPECT_EQ(doc.Pars[first + 1]->GetText(), doc.Pars[first]->GetText());
    EXPECT_EQ(doc.Pars[first + 1]->GetPlainFormat(1)[cpVertPos], doc.Pars[first]->GetPlainFormat(1)[cpVertPos]);
  }
  // Without any notes here, a tab needs its indents.
  const std::string indented =
      R"({\rtf1{\stylesheet{\s1\fi-300\li300 footnote text;}}a{\super\chftn{\footnote\pard\plain\s1)"
      R"(\fi-300\li300{\chftn}\tab n}}\par b\par})";
  for (const std::string indents : {"", "\\fi-300\\li300"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1{\\stylesheet{\\s1" + indents + " footnote text;}}c\\par}"));
    doc.SetCaretAt(0, 1);
    ASSERT_TRUE(doc.Paste(TPasteData::FromRtf(indented)));
    EXPECT_EQ(doc.Pars[doc.GetStoryStart(stFootnotes)]->GetChar(1), indents.empty() ? u' ' : char16_t{scTab});
  }
}

TEST(Paste, TheTextOfANoteLeavesItsNumberThere) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a{\\chftn{\\footnote{\\chftn} un}}\\par}"));
  const int note = doc.GetStoryStart(stFootnotes);
  doc.Selection = MakeParFragment(note, 0, doc.GetParLength(note) - 1);
  doc.CopySelectionTo({0, 0}, true);
  EXPECT_EQ(Outline(doc), "un a*¶");
  EXPECT_EQ(doc.Pars[note]->GetChar(0), scNoteMark);
}

TEST(Paste, ANotePastedIntoACellIsNoCellItself) {
  TDoc source, target;
  TDocBuilder(source).Text(u"mot").Note(u"une note").Par();
  Build(target, Digits);
  source.Selection = MakeFragment(0, 0, 0, source.GetParLength(0) - 1);
  EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), "mot* 1|2|/3|4|/end¶");
  ASSERT_GT(target.Pars.Count(), target.StoryCounts[stMainText]);
  EXPECT_FALSE(target.IsInTable(target.StoryCounts[stMainText]));
}

TEST(Paste, ADropCapIsALetterLikeOthersInACell) {
  TDoc doc;
  doc.LoadBytes(R"({\rtf1\pard\dropcapli3\dropcapt1\fs90\dn18 O\par\pard\fs24\up0 n part\par})");
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc pasted;
    pasted.StateFlags.set(sfPasteIntoTable);
    ASSERT_TRUE(pasted.LoadBytes(doc.WriteBytes(format), format));
    TPar& par = *pasted.Pars[0];
    EXPECT_EQ(par.GetText(), u"On part\x2") << format;
    EXPECT_EQ(par.GetPlainFormat(1), par.GetPlainFormat(3)) << format;
  }
}

TEST(Paste, IndentsLeaveRoomForTheTextInACellOrColumn) {
  for (const auto& [page, par, left] : {std::tuple(R"(\pard a\par\par)", 1, 5000),
                                        {R"(\cols2\pard a\par\par)", 1, 0},
                                        {R"(\trowd\cellx5000\pard\intbl\cell\row\pard\par)", 0, 0}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\li5000 adresse\par})"));
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417 )" + std::string(page) + "}"));
    source.SelectStory();
    target.SetCaretAt(par, 0);
    ASSERT_TRUE(target.Paste(source.CopySelection()));
    EXPECT_EQ(target.Pars[par]->Format[ppLeftIndent], left) << page;
  }
}

TEST(Paste, ATableOfAWidePageFitsOnANarrowerOne) {
  const std::string table = R"(\trowd\cellx5000\cellx13000\pard\intbl a\cell b\cell\row\pard c\par})";
  for (const auto& [page, right] : {std::pair(R"(\paperw16838\paperh11906)", 13000),
                                    {R"(\paperw11906\paperh16838)", 9072},
                                    {R"(\paperw11906\paperh16838\cols2\colsx708)", 4182}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw16838\paperh11906 titre\par)" + table));
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1\margl1417\margr1417)" + std::string(page) + R"( a\par\par})"));
    source.Select(0, 0, 4, 0);
    target.SetCaretAt(1, 0);
    Outcome(target, [&] { target.Paste(source.CopySelection()); });
    ASSERT_TRUE(target.IsInTable(2));
    EXPECT_NEAR(target.GetTableRow(2)->CellRight(1), right, 3);
  }
}

TEST(Paste, ATableThatFitsItsTextFitsThatOfItsPlace) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "large.rtf");
  for (const auto& [edge, there] : {std::pair(9638, 9072), {9708, 9142}, {10000, 10000}, {8000, 8000}}) {
    const std::string rtf = R"({\rtf1\paperw11906\margl1134\margr1134 titre\par\trowd\trgaph70\cellx4000\cellx)" +
                            std::to_string(edge) + R"(\intbl a\cell b\cell\row\pard c\par})";
    SaveFileBytes(name, rtf);
    TDoc source;
    ASSERT_TRUE(source.LoadBytes(rtf));
    source.Select(0, 0, 4, 0);
    for (const TPasteData& content : {source.CopySelection(), {.Source = TPasteData::File, .Text = name}}) {
      TDoc target;
      ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417 a\par\par})"));
      target.SetCaretAt(1, 0);
      Outcome(target, [&] { target.Paste(content); });
      ASSERT_TRUE(target.IsInTable(2));
      EXPECT_EQ(target.GetTableRow(2)->CellRight(1), there);
    }
  }
}

TEST(Paste, APictureShrinksIntoItsCell) {
  TDoc doc;
  Build(doc, Digits);
  ASSERT_TRUE(
      doc.Paste({.Source = TPasteData::Picture, .Data = LoadFileBytes(Utf8ToWide(FIXTURES "/pictures/bmp24.bmp"))}));
  EXPECT_LE(doc.Shapes[0]->GetSize().cx, 140);
  EXPECT_FALSE(doc.Paste({.Source = TPasteData::Picture, .Data = "no picture"}));
}

TEST(Paste, ACopiedPictureKeepsItsScaleUnlessItIsTooLarge) {
  constexpr struct {
    int32_t Scale;
    bool Shrinking;
    int32_t Pasted;
  } cases[] = {{30, true, 30}, {150, true, 150}, {900, true, 100}, {900, false, 900}};
  for (const auto& [scale, shrinking, pasted] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
    ASSERT_TRUE(
        doc.Paste({.Source = TPasteData::Picture, .Data = LoadFileBytes(Utf8ToWide(FIXTURES "/pictures/bmp24.bmp"))}));
    TShapeProps& props = doc.Shapes[0]->Props;
    props.NaturalWidth = props.NaturalHeight = 2000;
    props.ScaleX = props.ScaleY = scale;
    doc.Select(MakeCharFragment(0, 0));
    const TPasteData copy = doc.CopySelection();
    doc.SetCaretAt(0, 2, 0, cfClearSelection);
    const TValueScope option(EditOptions.Flags,
                             EditOptions.Flags & ~uint32_t{shrinking ? 0u : uint32_t{eoShrinkPictures}});
    ASSERT_TRUE(doc.Paste(copy));
    EXPECT_EQ(doc.GetShapeAt({0, 2})->Props.ScaleX, pasted) << scale;
  }
}

TEST(Paste, ACopyOfAPictureGrowsWithItsCellAsItDoes) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1\\trowd\\cellx4500\\cellx9000\\pard\\intbl{\\pict\\pngblip\\picwgoal4000\\pichgoal2000 89}"
                    "\\cell\\cell\\row\\pard\\par}"));
  doc.PaginateAll();
  const auto setWidths = [&](int32_t width) {
    TTableRow& row = *doc.GetTableRow(0);
    TRowFormat format = row;
    for (const int cell : {0, 1}) format.Cells[static_cast<size_t>(cell)].RightEdge = width * (cell + 1);
    doc.Do.FormatRows(0, {{&row, format}});
  };
  setWidths(2000);
  doc.Select(MakeCharFragment(0, 0));
  const TPasteData copy = doc.CopySelection();
  doc.SetCaretAt(1, 0, 0, cfClearSelection);
  ASSERT_TRUE(doc.Paste(copy));
  EXPECT_LE(doc.GetShapeAt({1, 0})->GetSize().cx, 2000);
  setWidths(4500);
  for (const int cell : {0, 1}) EXPECT_EQ(doc.GetShapeAt({cell, 0})->GetSize().cx, 4000) << cell;
}

TEST(Paste, AChapterComesBehindWhatTheHeadingInFrontOfItHides) {
  for (const bool last : {false, true}) {
    TDoc source, target;
    Build(source, "A¶a¶");
    Build(target, last ? "T¶x¶" : "T¶x¶U¶");
    for (TDoc* doc : {&source, &target}) doc->Pars[0]->Format.Set(ppOutlineLevel, 0);
    if (!last) target.Pars[2]->Format.Set(ppOutlineLevel, 0);
    const TPictureWindow window(target, 200, 150);
    target.ToggleCollapse(0);
    target.SetCaretAt(0, 1);
    SelectPars(source, {0, 1});
    EXPECT_EQ(Outcome(target, [&] { target.Paste(source.CopySelection()); }), last ? "T¶x¶A¶a¶" : "T¶x¶A¶a¶U¶");
    EXPECT_TRUE(target.IsParHidden(1));
  }
}

TEST(Paste, CellsThatStayAsTheyWereLookSelectedNoMore) {
  TDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  const auto isTinted = [&] {
    const POINT cell = doc.GetLineOrigin(*doc.Pars[3]->Lines[0]);
    return PixelAt(window.Picture, cell.x + 100, cell.y + 5) != 0xFFFFFF;
  };
  for (const char* pasted : {"only the first one changes", "all are there"}) {
    doc.Select(doc.GetTableRange(0));
    EXPECT_TRUE(isTinted());
    ASSERT_TRUE(doc.Paste(TPasteData::FromText(u"x\tb\nc\td\n")));
    EXPECT_FALSE(isTinted()) << pasted;
  }
}

TEST(Paste, PicturesInTextFindRoomInTheColumn) {
  TDoc source, target;
  ASSERT_TRUE(
      source.LoadBytes("{\\rtf1\\paperw9000\\margl1000\\margr1000 a{\\pict\\pngblip\\picwgoal7000\\pichgoal900 89}\\par"
                       "{\\pict\\pngblip\\picwgoal7500\\pichgoal900 89}\\par}"));
  source.Selection = TFragment{{0, 0}, source.GetParEndPos(1)};
  ASSERT_TRUE(target.LoadBytes("{\\rtf1\\paperw9000\\margl1000\\margr1000\\cols2 b\\par}"));
  Outcome(target, [&] { target.Paste(source.CopySelection()); });
  EXPECT_EQ(target.GetShapeAt({0, 1})->GetSize().cx, target.Sections[0]->GetColumnExtent(0).Width);
  EXPECT_EQ(target.GetShapeAt({1, 0})->GetSize().cx, 7500);  // it was too wide at home
}

TEST(Paste, APictureOfAHeaderThatStaysBehindIsNoPartOfTheStep) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "entete.rtf");
  SaveFileBytes(name, R"({\rtf1\titlepg{\headerf{\pict\pngblip\picwgoal8000\pichgoal900 89}\par}un\par deux\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\cols2 a\par\par})"));
  const std::string before = DescribeDocument(doc);
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(doc.Paste({.Source = TPasteData::File, .Text = name}));
  for (int i = 0; i < 9; i++) TDoc().LoadBytes(before);  // in its place in memory
  doc.Undo();
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), before), "");
}

// Wherever it comes from, it is fitted once.
TEST(Paste, APictureFillsThePlaceThatItComesTo) {
  const std::string narrow = "\\paperw9000\\margl1000\\margr1000 ", wide = "\\paperw17000\\margl1000\\margr1000 ",
                    picture = "{\\pict\\pngblip\\picwgoal7000\\pichgoal900 89}",
                    row = "\\trowd\\trftsWidth2\\trwWidth5000\\cellx7500\\cellx15000\\intbl";
  const struct {
    std::string Source;
    int From;  // up to the second place of its first paragraph, or with all of its table
    std::string Target;
    int Par, Width;
  } cases[] = {{narrow + "a" + picture, 1, narrow + row + "\\cell\\cell\\row\\pard", 0, 3500},
               {narrow + "a" + picture, 0, narrow + row + "\\cell\\cell\\row\\pard", 0, 3500},
               {narrow + "a" + picture, 1, wide + row + "\\cell\\cell\\row\\pard", 0, 7000},
               {narrow + "a" + picture, 0, wide + "\\cols2{\\header h\\par}", 1, 7000},
               {narrow + "a" + picture, 0, narrow + "\\li2000 ab", 0, 5000},
               {narrow + "a" + picture, 0, narrow + "\\li4500 signature", 0, 2500},
               {wide + "a{\\pict\\pngblip\\picwgoal14000\\pichgoal900 89}\\par b", 0, narrow, 0, 7000},
               {wide + row + picture + "\\cell\\cell\\row\\pard", -1, narrow, 0, 3500}};
  for (const auto& [from, start, to, par, width] : cases) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes("{\\rtf1" + from + "\\par}") && target.LoadBytes("{\\rtf1" + to + "\\par}"));
    source.Selection = start < 0 ? TFragment{{0, 0}, {3, 0}} : MakeParFragment(0, start, 2);
    target.SetCaretAt(par, 0);
    Outcome(target, [&] { target.Paste(source.CopySelection()); });
    EXPECT_NEAR(target.Shapes[0]->GetSize().cx, width, 2) << from << start << to;
  }
}

TEST(Paste, AnArrowStaysOnTheScreenshotThatShrinksIntoItsCell) {
  TDoc source, target;
  TDocBuilder text(source);
  text.FloatingShape(500, 500, wkNone, {1000, 800, 1500, 1300})->MakeFillPicture();
  TShape& screenshot = *text.Shape(2000, 2000);
  screenshot.Props.ScaleX = 200;  // a stretched one stays so
  screenshot.MakeFillPicture();
  text.Par();
  source.Selection = source.GetParRange(0);
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\trowd\cellx3000\cellx6000\intbl\cell\cell\row\pard\par})"));
  target.SetCaretAt(0, 0);
  Outcome(target, [&] { target.Paste(source.CopySelection()); });
  target.PaginateAll();
  ASSERT_EQ(target.Shapes.Count(), 2);
  const bool arrowFirst = !target.Shapes[0]->IsInline();
  const RECT arrow = GetPictureRect(*target.Shapes[!arrowFirst]), whole = GetPictureRect(*target.Shapes[arrowFirst]);
  const int32_t width = whole.right - whole.left;
  EXPECT_LT(width, 3001);
  EXPECT_NEAR(whole.bottom - whole.top, width / 2, 2);
  EXPECT_NEAR(arrow.left - whole.left, width / 4, 2);
  EXPECT_NEAR(arrow.right - whole.left, width * 3 / 8, 2);
  EXPECT_NEAR(arrow.top - whole.top, width / 5, 2);
}

TEST(Paste, AnArrowThatIsSelectedWithItsScreenshotIsCopiedWithIt) {
  TDoc doc;
  TDocBuilder text(doc);
  TShape* beside = text.FloatingShape(500, 500, wkNone, {1000, 800, 1500, 1300});
  TShape* screenshot = text.Shape(4000, 2000);
  text.Par();
  TShape* below = text.FloatingShape(500, 500, wkNone, {1000, -1200, 1500, -700});
  text.Par(u"Figure");
  for (TShape* shape : {beside, screenshot, below}) shape->MakeFillPicture();
  doc.PaginateAll();
  const int32_t top = below->Rect.top - beside->Rect.top;
  for (const bool wholePar : {false, true}) {
    doc.Select(wholePar ? doc.GetParRange(0) : MakeCharFragment(0, 0));
    for (const bool withArrows : {true, false}) {
      doc.SelectedShapes = withArrows ? TList<TShape*>{beside, below} : TList<TShape*>{};
      TDoc copy;
      ASSERT_TRUE(copy.Paste(doc.CopySelection()));
      ASSERT_EQ(copy.Shapes.Count(), (withArrows ? 3 : 1) + (wholePar && !withArrows));
      std::vector<int32_t> tops;
      copy.PaginateAll();
      for (int i = 0; i < copy.Shapes.Count(); i++) {
        if (!copy.Shapes[i]->IsInline()) tops.push_back(copy.Shapes[i]->Rect.top);
      }
      if (!withArrows) continue;
      EXPECT_EQ(std::abs(tops[0] - tops[1]), std::abs(top)) << wholePar;
    }
  }
}

TEST(Paste, APreparedItemBlendsIn) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\fs40\\i ab\\par}"));
  doc.SetCaretAt(0, 1);
  ChooseNextFormat(doc, doc.CaretCharFormat);  // as after Enter
  doc.Paste({.Data = "{\\rtf1\\b\\fs20 X\\b0 Y}", .Prepared = piBlend, .PartialWords = true});
  const TCharFormat format = doc.Pars[0]->GetPlainFormat(2);
  EXPECT_EQ(std::tuple(format[cpBold], format[cpItalic], format[cpSize]), std::tuple(1, 1, 40));
}

TEST(Paste, APreparedTableAboveAHeadingLooksLikeText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\fs22 Normal;}{\s1\fs40\qc heading 1;}}\s1\fs40\qc a\par})"));
  doc.Paste({.Data = R"({\rtf1\trowd\cellx1000\cellx2000\pard\intbl x\cell y\cell\row})", .Prepared = piBlend});
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(0)[cpSize], 22);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  TPar& heading = *doc.Pars[doc.Pars.Count() - 1];
  EXPECT_EQ(heading.GetPlainFormat(0)[cpSize], 40);
  EXPECT_EQ(heading.Format[ppAlignment], paCenter);
}

// Only what is in no list takes the indents of the place, if that has any. The last paragraph, too, looks like itself.
TEST(Paste, APreparedItemKeepsItsListsAndItsLastParagraph) {
  const std::string list = R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
                           R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  const std::string item = R"(\ls1\fi-360\li720 b\par})", centred = R"(\qc\li900 b\par})";
  for (const auto& [last, indent] : {std::pair(item, 500), {centred, 500}, {centred, 0}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\li)" + std::to_string(indent) + R"(\par})"));
    doc.Paste({.Data = list + R"(\ls1\fi-360\li720 a\par\pard)" + last, .Prepared = piBlend});
    ASSERT_EQ(doc.Pars.Count(), 2);
    const TParFormat &first = doc.Pars[0]->Format, &second = doc.Pars[1]->Format;
    const bool listed = last.starts_with("\\ls1");
    EXPECT_EQ(std::tuple(first[ppFirstIndent], first[ppLeftIndent]), std::tuple(-360, 720));
    EXPECT_EQ(doc.Pars[1]->GetList(), listed ? doc.Pars[0]->GetList() : nullptr);
    EXPECT_EQ(std::tuple(second[ppFirstIndent], second[ppLeftIndent]),
              listed ? std::tuple(-360, 720) : std::tuple(0, indent ? indent : 900));
    EXPECT_EQ(second[ppAlignment], listed ? paLeft : paCenter);
  }
}

TEST(Paste, ThePreparedListBetweenTheItemsOfAnotherCountsByItself) {
  const auto list = [](const char* items) {
    return R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
           R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
           std::string(items);
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(list(R"(\ls1 a\par b\par})")));
  doc.SetCaretAt(1, 0);
  doc.Paste({.Data = list(R"(t\par\ls1 x\par y\par\pard u})"), .Prepared = piBlend});
  EXPECT_EQ(Outline(doc), "a¶t¶x¶y¶u¶b¶");
  for (const auto& [par, number] : {std::pair(0, u'1'), {2, u'1'}, {3, u'2'}, {5, u'2'}}) {
    EXPECT_EQ(doc.Pars[par]->GetListNumberText()[0], number) << par;
  }
}

// Though they stand further in there.
TEST(Paste, ItemsOfAnotherTextThatTakeThePlaceOfOneGoOnWithItsNumber) {
  const auto list = [](const std::string& indent, const std::string& items) {
    return R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}\fi-300\li)" +
           indent + R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}}\ls1\fi-300\li)" + indent + " " +
           items + "}";
  };
  for (const auto& [last, prepared] : {std::pair("", piNone), {"[Nom]", piNone}, {"", piBlend}, {"[Nom]", piBlend}}) {
    TDoc doc, other;
    ASSERT_TRUE(doc.LoadBytes(list("400", "a\\par " + std::string(last) + "\\par\\pard t\\par")));
    ASSERT_TRUE(other.LoadBytes(list("900", "x\\par y\\par")));
    other.Select(other.GetMainTextRange());
    TPasteData copy = other.CopySelection();
    copy.Prepared = prepared;
    doc.SetCaretAt(1, 0);
    if (*last) doc.Select(MakeParFragment(1, 0, doc.GetParLength(1) - 1));
    ASSERT_TRUE(doc.Paste(copy));
    doc.RenumberLists();
    EXPECT_EQ(doc.Pars[1]->GetListNumberText()[0], u'2') << last << int(prepared);
    EXPECT_EQ(doc.Pars[2]->GetListNumberText()[0], u'3') << last << int(prepared);
  }
}

TEST(Paste, APreparedItemOfSeveralParagraphsStandsAboveTheText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc t\par\par})"));
  const TPasteData item{.Data = R"({\rtf1 a\par b\par})", .Prepared = piBlend};
  doc.Paste(item);
  EXPECT_EQ(Outline(doc), "a¶b¶t¶¶");
  doc.SetCaretAt(3, 0);
  doc.Paste(item);
  EXPECT_EQ(Outline(doc), "a¶b¶t¶a¶b¶");
  for (int par = 0; par < doc.Pars.Count(); par++) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paCenter) << par;
}

TEST(Paste, ParagraphsOfAPreparedItemKeepTheLookOfTheirOwnStyle) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s0 Normal;}}\s0\qc\sb400\b t\par\par})"));
  doc.SetCaretAt(1, 0);
  doc.Paste({.Data = R"({\rtf1{\stylesheet{\s0 Normal;}{\s1 Remède;}}\s1 a\par b\par})", .Prepared = piBlend});
  EXPECT_EQ(Outline(doc), "t¶a¶b¶");
  for (const int par : {1, 2}) {
    EXPECT_EQ(doc.Pars[par]->Format[ppSpaceBefore], 0) << par;
    EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paLeft) << par;
    EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpBold], 0) << par;
  }
}

TEST(Paste, APreparedItemTakesItsOrdinaryLettersFromThePlaceAlsoInOtherStyles) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\fs20 t\par\par})"));
  doc.SetCaretAt(1, 0);
  doc.Paste(
      {.Data =
           R"({\rtf1{\stylesheet{\fs24 Normal;}{\s1\fs24\li500 Liste;}{\s2\b\fs40 heading 1;}{\s3\sbasedon0\fs24 Cas;}})"
           R"(\s2\b\fs40 a\par\pard\plain\fs24 b\par\s3 c\par d})",
       .Prepared = piBlend});
  for (const auto& [par, size] : {std::pair(1, 40), {2, 20}, {3, 20}, {4, 20}}) {
    EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpSize], size) << par;  // also that of the mark
  }
}

TEST(Paste, PlainTextBehindAnExponentIsOrdinary) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 30 m{\\super 2}\\par}"));
  doc.SetCaretAt(0, 5);
  doc.Paste({.Source = TPasteData::PlainText, .Text = u" et demi"});
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(5)[cpVertPos], vpSuperscript);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(6)[cpVertPos], vpBaseline);
}

TEST(Paste, TextIsMovedAndDuplicatedInOneStep) {
  struct TCase {
    const char* Text;
    TFragment Selection;
    std::optional<TDocPos> MovedTo;  // none: duplicated
    const char* Result;
  };
  const TCase cases[] = {
      {"un deux trois¶", MakeParFragment(0, 0, 2), TDocPos{0, 13}, "deux trois un¶"},
      {"un deux trois¶", MakeParFragment(0, 8, 13), TDocPos{0, 0}, "trois un deux¶"},
      {"un deux trois|/end¶", MakeParFragment(0, 3, 7), TDocPos{0, 13}, "un trois deux|/end¶"},
      {"un deux trois|/end¶", MakeParFragment(0, 8, 13), TDocPos{0, 3}, "un trois deux|/end¶"},
      {"un¶deux¶trois¶", MakeParFragment(1, 0, 5), TDocPos{0, 0}, "deux¶un¶trois¶"},
      {"un deux¶", MakeParFragment(0, 0, 4), TDocPos{0, 2}, "un deux¶"},
      {"{\\u9746?} un¶", MakeParFragment(0, 0, 1), TDocPos{0, 4}, " un☒¶"},
      {"un deux¶", MakeParFragment(0, 3, 7), {}, "un deux deux¶"},
      {"5 un 34¶", MakeParFragment(0, 0, 1), TDocPos{0, 5}, "un 5 34¶"},
      {"un¶deux¶", MakeParFragment(1, 0, 5), {}, "un¶deux¶deux¶"},
      {"un¶a|/end¶", MakeParFragment(0, 0, 3), {}, "un¶un¶a|/end¶"},
      {Digits, MakeFragment(0, 0, 2, 1), {}, "1|2|/1|2|/3|4|/end¶"},
  };
  for (const TCase& test : cases) {
    TDoc doc;
    Build(doc, test.Text);
    doc.Selection = test.Selection;
    doc.Caret = test.Selection.Start;
    const auto action = [&] {
      if (test.MovedTo)
        doc.CopySelectionTo(*test.MovedTo, true);
      else
        doc.DuplicateSelection();
    };
    EXPECT_EQ(Outcome(doc, action), test.Result);
  }
}

TEST(Paste, AHeadingAcrossStaysWhereColumnsOrTheirCellsAreMovedOut) {
  const auto row = [](const char* cells) {
    return "\\cellx1000\\cellx2000\\pard\\intbl " + std::string(cells) + "\\row";
  };
  const std::string rtf = "{\\rtf1\\trowd" + row("1\\cell 2\\cell") +
                          "\\trowd\\cellx2000\\pard\\intbl titre\\cell\\row\\trowd" + row("3\\cell 4\\cell") +
                          "\\trowd" + row("5\\cell 6\\cell") + "\\pard fin\\par}";
  for (const auto& [pars, moved] : {std::pair(std::vector{1, 3, 6, 9}, "1|/titre|/3|/5|/2|/4|/6|/fin¶"),
                                    std::pair(std::vector{1, 3, 6}, "1||/titre|/3||/5|6|/2|/4|/fin¶")}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    SelectPars(doc, pars);
    doc.CopySelectionTo({11, 0}, true);
    EXPECT_EQ(Outline(doc), moved);
  }
}

TEST(Paste, AColumnKeepsItsRowsRoundATitleAmongThem) {
  const std::string row = "\\trowd\\cellx1000\\cellx2000\\pard\\intbl ";
  const std::string rtf = "{\\rtf1" + row + "1\\cell 2\\cell\\row\\trowd\\cellx2000\\pard\\intbl titre\\cell\\row" +
                          row + "3\\cell 4\\cell\\row\\pard fin\\par}";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(rtf));
  SelectPars(doc, {1, 6});  // as a click above it does
  const TPasteData column = doc.CopySelection();
  EXPECT_EQ(Outcome(doc, [&] { doc.Do.DeleteCells(dcShiftLeft); }), "1|/titre|/3|/fin¶");
  TDoc other;
  ASSERT_TRUE(other.LoadBytes(rtf));
  EXPECT_EQ(Outcome(other, [&] { other.Paste(column); }), "2|1|2|/titre|/4|3|4|/fin¶");
}

TEST(Paste, ACardFromATableOfOneRowTakesThePlaceOfOne) {
  for (const char* row : {"X\\cell\\row", "X\\cell Y\\cell\\row"}) {
    TDoc source, doc;
    ASSERT_TRUE(
        source.LoadBytes("{\\rtf1\\trowd\\cellx900\\cellx1800\\pard\\intbl " + std::string(row) + "\\pard\\par}"));
    source.Select(source.GetCellRange(0));
    const std::string cards = "\\trowd\\cellx900\\cellx1800\\pard\\intbl a\\cell b\\cell\\row";
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + cards + cards + "\\pard fin\\par}"));
    doc.SetCaretAt(3, 0);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(source.CopySelection()); }), "a|b|/X|b|/fin¶");
  }
}

TEST(Paste, OverPartOfACellWordsAndAnotherCellStayInTheirLine) {
  const std::string rtf = "{\\rtf1\\trowd\\cellx9000\\pard\\intbl un deux trois\\par quatre\\cell\\row\\pard fin\\par}";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1\\trowd\\cellx900\\cellx1800\\pard\\intbl X\\cell Y\\cell\\row\\pard\\par}"));
  source.Select(source.GetCellRange(0));
  const struct {
    TFragment Selected;
    TPasteData Pasted;
    const char* Result;
  } cases[] = {{MakeParFragment(0, 3, 7), source.CopySelection(), "un X trois¶quatre|/fin¶"},
               {MakeFragment(0, 0, 1, 0), TPasteData::FromText(u"X"), "X¶quatre|/fin¶"},
               {MakeFragment(0, 0, 1, 0), source.CopySelection(), "X¶quatre|/fin¶"}};
  for (const auto& [selected, pasted, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    doc.Select(selected);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(pasted); }), result);
  }
}

TEST(Paste, OverLinesOfACellNothingIsLostAndNoEmptyOneStays) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      "{\\rtf1 P\\par\\trowd\\cellx900\\cellx1800\\pard\\intbl X\\par Y\\cell Z\\cell\\row\\pard\\par}"));
  const auto copy = [&](const TFragment& range, TPasteMode mode = pmPaste) {
    source.Select(range);
    TPasteData data = source.CopySelection();
    data.Mode = mode;
    return data;
  };
  const TPasteData line = copy(source.GetParRange(0)), cell = copy(source.GetCellRange(1)),
                   plainCell = copy(source.GetCellRange(1), pmCurrentFormat),
                   page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>P</p><p>Q</p>"};
  const struct {
    TFragment Selected;
    TPasteData Pasted;
    const char* Result;
  } cases[] = {{MakeParFragment(0, 0, 2), line, "P¶b|/fin¶"},
               {MakeParFragment(1, 0, 1), line, "a ¶P|/fin¶"},
               {MakeFragment(0, 0, 1, 1), line, "P|/fin¶"},
               {MakeParFragment(0, 0, 2), TPasteData::FromText(u"P\r\n"), "P¶b|/fin¶"},
               {MakeParFragment(3, 0, 3), TPasteData::FromText(u"P\r\n"), "a ¶b|/P¶"},
               {MakeParFragment(0, 0, 2), cell, "X¶Y¶b|/fin¶"},
               {MakeFragment(0, 0, 1, 0), cell, "X¶Y¶b|/fin¶"},
               {MakeParFragment(0, 0, 2), plainCell, "X¶Y¶b|/fin¶"},
               {MakeParFragment(0, 2, 2), page, "a ¶P¶Q¶b|/fin¶"}};
  for (const auto& [selected, pasted, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\trowd\\cellx9000\\pard\\intbl a \\par b\\cell\\row\\pard fin\\par}"));
    doc.Select(selected);
    doc.Caret = selected.End;
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(pasted); }), result);
  }
}

TEST(Paste, MovedTextKeepsTheNameOfItsBookmark) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a m{\\*\\bkmkstart ici}o{\\*\\bkmkend ici}t b\\par}"));
  doc.Selection = MakeParFragment(0, 2, 5);
  doc.CopySelectionTo({0, 0}, true);
  ASSERT_TRUE(doc.FindBookmark(u"ici"));
  EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"ici")), MakeParFragment(0, 1, 2));
}

TEST(Paste, WordsOfALinkThatComeBackIntoItAreAPartOfIt) {
  const std::string address = "{\\field{\\*\\fldinst HYPERLINK \"http://a.fr/\"}{\\fldrslt ";
  for (const auto& [to, links] : {std::pair{9, 1}, {22, 1}, {28, 1}, {31, 2}}) {  // the last behind it, and farther off
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 Voir " + address + "le grand rapport annuel}} demain\\par}"));
    doc.Selection = MakeParFragment(0, 5, 8);
    doc.CopySelectionTo({0, to}, false);
    EXPECT_EQ(doc.CollectFields(doc.GetDocumentRange(), fkField, ftHyperlink).Count(), links) << to;
  }
  TDoc whole;
  ASSERT_TRUE(whole.LoadBytes("{\\rtf1 Voir " + address + "le grand rapport}}\\par}"));
  whole.Selection = MakeParFragment(0, 0, 7);
  whole.Paste(whole.CopySelection());
  EXPECT_EQ(whole.CollectFields(whole.GetDocumentRange(), fkField, ftHyperlink).Count(), 1);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 Voir " + address + "http://a.fr/}}\\par}"));
  doc.Selection = MakeParFragment(0, 7, 14);
  const TPasteData cut = doc.CopySelection();
  doc.Do.DeleteText(doc.Selection);
  doc.Paste(cut);
  ASSERT_EQ(doc.CollectFields(doc.GetDocumentRange(), fkField, ftHyperlink).Count(), 1);
  EXPECT_EQ(ParseHyperlinkField(doc.FindFieldOfType({0, 6}, ftHyperlink)->Code).Target, u"http://a.fr/");
}

TEST(Paste, WhatIsCutAndPutBackStandsAsBefore) {
  constexpr std::u16string_view text = u"(4, 7, 12) 02 99 12, PCR < 5";
  for (const auto& [from, to] : {std::pair(4, 5), {7, 9}, {14, 16}, {21, 24}}) {
    TDoc doc;
    TDocBuilder(doc).Par(text);
    doc.Selection = TCompoundFragment(MakeParFragment(0, from, to));
    const TPasteData data = doc.CopySelection();
    doc.Do.DeleteText(doc.Selection, dfSpacesByWord);
    doc.Paste(data);
    EXPECT_EQ(doc.GetRangeText(doc.GetParRange(0)), std::u16string(text) + u"\r\n") << from;
  }
}

// A long paragraph is in pieces while many places in it change. One place after the other is the plain way.
TEST(Paste, ManyPlacesOfALongParagraphChangeLikeOneAfterTheOther) {
  using TEdit = std::function<void(TDoc&)>;
  const auto paste = [](std::string_view rtf) -> TEdit {
    return [rtf = std::string(rtf)](TDoc& doc) {
      TPasteData data = TPasteData::FromRtf(rtf);
      data.PartialWords = true;
      doc.Paste(data);
    };
  };
  const TEdit edits[] = {
      paste("{\\rtf1 un {\\b mot}}"),
      paste("{\\rtf1\\pard\\qc un\\par\\pard\\li300 deux\\par trois}"),
      paste("{\\rtf1\\pard un\\par\\pard\\qr deux\\par}"),
      paste("{\\rtf1 {\\*\\bkmkstart m}un{\\*\\bkmkend m}}"),
      [](TDoc& doc) { doc.Do.DeleteText(doc.Selection, dfAdjustSpaces); },
      [](TDoc& doc) { doc.Do.ProtectSelection(); },
      [](TDoc& doc) { InsertIndexEntry(doc, u"XE \"mot\""); },
  };
  std::string rtf = "{\\rtf1\\pard\\qj Avant\\par\\pard\\li200 ";
  for (int i = 0; i < 12; i++) {
    rtf += "{\\i ici} " + std::string(i % 3 == 0 ? "{\\b gras }" : "") + std::string(300, 'm') + " ";
    if (i % 4 == 0) rtf += "{\\field{\\*\\fldinst AUTHOR}{\\fldrslt " + std::string(900, 'n') + "}}";
  }
  rtf += "\\par\\pard\\qr Apr ici\\par}";
  for (const TEdit& edit : edits) {
    SCOPED_TRACE(&edit - edits);
    TDoc atOnce, oneByOne;
    TCompoundFragment places;
    for (TDoc* doc : {&atOnce, &oneByOne}) {
      doc->StateFlags.set(sfEndWithParMark);
      ASSERT_TRUE(doc->LoadBytes(rtf));
    }
    for (int par = 0; par < atOnce.Pars.Count(); par++) {
      const std::u16string text = atOnce.Pars[par]->GetText();
      for (size_t at = text.find(u"ici"); at != text.npos; at = text.find(u"ici", at + 1)) {
        places.Gather(MakeParFragment(par, static_cast<int32_t>(at), static_cast<int32_t>(at) + 3));
      }
    }
    for (int i = places.Count(); i-- > 0;) {
      oneByOne.SelectRanges(places[i]);
      edit(oneByOne);
    }
    atOnce.SelectRanges(places);
    Outcome(atOnce, [&] { edit(atOnce); });
    EXPECT_EQ(DumpDocument(atOnce), DumpDocument(oneByOne));
    EXPECT_EQ(atOnce.Caret, oneByOne.Caret);
  }
}

}  // namespace

TEST(Paste, RowsAndSectionsThatArePastedOverGoFirst) {
  TDoc doc;
  Build(doc, "a|b|/milieu¶fin¶");
  doc.Select(0, 0, 4, 0);
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(TPasteData::FromRtf("{\\rtf1 x\\par}")); }), "x¶fin¶");
  EXPECT_FALSE(doc.IsInTable(0));

  const std::string sections = "{\\rtf1{\\header h\\par}un\\sect{\\header i\\par}deux\\par}";
  TDoc other;
  ASSERT_TRUE(other.LoadBytes(sections));
  other.Select(0, 1, 1, 1);
  EXPECT_EQ(Outcome(other, [&] { other.Paste(TPasteData::FromRtf(sections)); }), "u¶un§deux¶eux¶");
}

TEST(Paste, WhatJoinsTheWordsOfAnItemBelongsToIt) {
  const std::string page = "StartHTML:0000000020<p style='text-align:center'>un</p>";
  for (const int offset : {4, 0}) {
    TDoc doc;
    Build(doc, "eau ¶");
    TAutoList* list = doc.NewAutoList();
    doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list->Handle()));
    doc.SetCaretAt(0, offset);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::Html, .Data = page}));
    EXPECT_EQ(Outline(doc), offset > 0 ? "eau un¶" : "un¶eau ¶");
    EXPECT_EQ(doc.Pars[0]->GetList(), offset > 0 ? list : nullptr);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], offset > 0 ? paLeft : paCenter);
  }
}

TEST(Paste, ADocumentOrATitleBeginsALineBehindTheWordsOfOthers) {
  for (const char* style : {"", R"(\s1 )"}) {
    TDoc doc, source;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\qc Title;}})" + std::string(style) +
                                 R"(\qc un\par\pard deux\par trois\par})"));
    Build(doc, "eau¶");
    if (*style)
      source.Select(0, 0, 2, 0);
    else
      source.SelectStory();
    doc.SetCaretAt(0, 3);
    ASSERT_TRUE(doc.Paste(source.CopySelection()));
    EXPECT_TRUE(Outline(doc).starts_with("eau¶un¶deux¶")) << Outline(doc);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  }
}

TEST(Paste, AParagraphLeavesTheWordsBehindWhichItComesAsTheyAre) {
  for (const char* line : {"", "mot"}) {
    TDoc doc, source;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\qc )" + std::string(line) + R"(\par\par})"));
    Build(doc, "eau¶");
    source.Select(0, 0, 1, 0);
    doc.SetCaretAt(0, 3);
    ASSERT_TRUE(doc.Paste(source.CopySelection()));
    EXPECT_EQ(Outline(doc), "eau¶" + std::string(line) + "¶");
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
    EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paCenter);
  }
}

// Of a form: a title of 15 points, a cell of 9 with a style of its own, and text.
TEST(Paste, WhatAPageDoesntSayComesFromThePlace) {
  const std::string form = R"({\rtf1{\stylesheet{\fs19 Normal;}{\s1\fs18 Case;}}{\b\fs30 Titre }\par)"
                           R"(\trowd\cellx2000\cellx4000\pard\intbl\s1\fs18\cell\cell\row\pard\plain\fs19 a\par})";
  const struct {
    int Par;
    const char* Page;
    int32_t Size, Bold;
    const char16_t* Style;
  } cases[] = {{0, "<span>x</span>", 30, 1, u"Normal"},
               {0, "<span style='font-size:10pt;font-weight:400'>x</span>", 20, 0, u"Normal"},
               {0, "<p>x</p><p>y</p>", 19, 0, u"Normal"},
               {1, "<span>x</span>", 18, 0, u"Case"},
               {1, "<html><head></head>\n<body>\n<p>x</p>\n</body></html>", 18, 0, u"Case"},
               {1, "<p style='font-size:200%'>x</p>", 36, 0, u"Case"},
               {1, "<table><tr><td>x<td>y</table>", 18, 0, u"Case"}};
  for (const auto& [par, page, size, bold, style] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(form));
    doc.SetCaretAt(par, doc.GetParLength(par) - 1);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + std::string(page)}));
    TPar& pasted = *doc.Pars[par + (std::string(page).ends_with("<p>y</p>") ? 1 : 0)];  // several stand below
    const TCharFormat format = pasted.GetPlainFormat(static_cast<int32_t>(pasted.GetText().find(u'x')) + 1);
    EXPECT_EQ(format[cpSize], size) << par << page;
    EXPECT_EQ(format[cpBold], bold) << par << page;
    EXPECT_EQ(doc.Pars[par]->GetStyle()->StoredName, style) << par << page;
  }
}

// Pasted behind the words of a heading.
TEST(Paste, HeadingsStayApartFromWhatAPageBringsBehindThem) {
  const std::pair<const char*, const char*> cases[] = {{"<ul><li>un<li>deux</ul>", "Titre¶un¶deux¶fin¶"},
                                                       {"<h2>un</h2><p>deux</p>", "Titre¶un¶deux¶fin¶"},
                                                       {"<table><tr><td>un<td>deux</table>", "Titre¶un|deux|/fin¶"},
                                                       {"<p>un</p><p>deux</p>", "Titre¶un¶deux¶fin¶"},
                                                       {"<p>un</p>", "Titre un¶fin¶"}};
  for (const auto& [page, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 Titre\par\pard\plain fin\par})"));
    doc.SetCaretAt(0, 5);
    EXPECT_EQ(
        Outcome(doc, [&] { doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + std::string(page)}); }),
        outline);
    EXPECT_TRUE(doc.Pars[0]->GetStyle()->IsHeading());
    EXPECT_FALSE(doc.Pars[0]->GetList());
  }
}

TEST(Paste, ParagraphsOfAPageLeaveNoEmptyLineInTheirCell) {
  for (const bool selected : {false, true}) {
    TDoc doc;
    Build(doc, Digits);
    doc.SetCaretAt(1, 1);
    if (selected) doc.Selection = MakeParFragment(1, 0, 1);
    const TPasteData page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<ul><li>un<li>deux</ul>"};
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(page); }), selected ? "1|un¶deux|/3|4|/end¶" : "1|2¶un¶deux|/3|4|/end¶");
    EXPECT_TRUE(doc.Pars[2]->GetList());
  }
}

TEST(Paste, AParagraphOfAPageJoinsTheClauseThatItComesTo) {
  for (const auto& [text, range, result] : {std::tuple("bb¶", TFragment{{0, 0}, {0, 2}}, "x y¶"),
                                            {"bb¶", TFragment{{0, 1}, {0, 1}}, "bx yb¶"},
                                            {"¶", TFragment{{0, 0}, {0, 0}}, "x y¶"},
                                            {"bb¶c¶", TFragment{{0, 1}, {1, 0}}, "bx y¶c¶"}}) {
    for (const char* end : {"", "<br class='Apple-interchange-newline'>"}) {
      TDoc doc;
      Build(doc, text);
      TAutoList* list = doc.NewAutoList();
      doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list->Handle()));
      doc.Select(range);
      doc.Caret = range.End;
      doc.Paste(
          {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>x y</p>" + std::string(end), .PartialWords = true});
      EXPECT_EQ(Outline(doc), result);
      EXPECT_EQ(doc.Pars[0]->GetList(), list);
    }
  }
}

// As Chromium copies them, as Firefox does, and from a word processor in the browser; behind a heading and in its
// words.
TEST(Paste, HeadingsOfAPageLookLikeThoseOfTheDocumentButForTheirSize) {
  const std::string look = "style='color: rgb(16, 20, 24); font: 18px Arial; -webkit-text-stroke-width: 0px'";
  const struct {
    TDocPos Place;
    std::string Page;
    int32_t Size;
  } cases[] = {{{1, 0}, "<h1>x</h1><p>y</p>", 48},
               {{1, 0}, "<h1 " + look + ">x</h1><p>y</p>", 27},
               {{1, 0}, "<h1><span style='font-size:20pt;font-weight:400;color:#222'>x</span></h1><p>y</p>", 40},
               {{1, 0}, "<h2>x</h2><p>y</p>", 36},  // there is none of its level here
               {{0, 5}, "<span " + look + ">x</span>", 30},
               {{0, 5}, "<p " + look + ">x</p><br class='Apple-interchange-newline'>", 30},
               {{0, 5}, "<p>x</p>", 30}};
  for (const auto& [place, page, size] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red0\green128\blue0;})"
                              R"({\stylesheet{\f0 Normal;}{\s1\f1\i\cf1\fs30\qc\sb100 heading 1;}})"
                              R"(\s1\f1\i\cf1\fs30\qc\sb100 Titre\par\pard\plain\f0 fin\par})"));
    doc.SetCaretAt(place.Par, place.Offset);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + page}));
    TPar& par = *doc.Pars[place.Par];
    TCharFormat wanted = doc.Pars[0]->GetPlainFormat(1);
    wanted[cpSize] = size;
    EXPECT_TRUE(par.GetPlainFormat(static_cast<int32_t>(par.GetText().find(u'x')) + 1) == wanted) << page;
    if (par.Format[ppStyle] != doc.Pars[0]->Format[ppStyle]) continue;
    EXPECT_EQ(par.Format[ppAlignment], paCenter) << page;
    EXPECT_EQ(par.Format[ppSpaceBefore], 100) << page;
  }
}

TEST(Paste, ParagraphsOfAPageLeaveNoEmptyItemAndNoFontOfAHeading) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\stylesheet{\f0 Normal;}{\s1\f1 heading 1;}})"
      R"({\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}\f0 a\par\par b\par\pard\s1\f1 A\par})"));
  const TPasteData page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>x</p><p>y</p>"};
  doc.SetCaretAt(3, 0);
  ASSERT_TRUE(doc.Paste(page));
  EXPECT_EQ(doc.Pars[3]->GetPlainFormat(1)[cpFont], doc.Pars[0]->GetPlainFormat(1)[cpFont]);
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(doc.Paste(page));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶x¶y¶A¶");

  doc.SetCaretAt(6, 0);
  ASSERT_TRUE(
      doc.Paste({.Source = TPasteData::Rtf, .Data = R"({\rtf\ansi\trowd\cellx715\pard\plain\intbl 1\cell\row})"}));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶x¶y¶1|/A¶");
  EXPECT_EQ(doc.Pars[6]->GetPlainFormat(1)[cpFont], doc.Pars[0]->GetPlainFormat(1)[cpFont]);
}

// Two paragraphs of another program, right-aligned, behind the words of a centred one; items behind an item.
TEST(Paste, TextOfOtherProgramsLeavesTheParagraphBeforeItAsItIs) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc\sa100 a\par b\par})"));
  doc.SetCaretAt(0, 1);
  ASSERT_TRUE(doc.Paste({.Data = R"({\rtf1{\*\generator LibreOffice/7;}\qr x\par y\par})"}));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶");
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[0]->Format[ppSpaceAfter], 100);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paRight);
}

TEST(Paste, ItemsOfAPageGoOnWithTheListThatTheyComeTo) {
  const struct {
    const char *Page, *Numbers;
  } cases[] = {{"<ol><li>x</li><li>y</li></ol>", "1.2.3."},
               {"<ol type=a><li>x</li><li>y</li></ol>", "1.a.b."},
               {"<ol><li>x<ol><li>y</li></ol></li></ol>", "1.1.1."},
               {"<ol><li>x</li></ol><p>y</p>", "1.1."}};
  for (const auto& [page, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}\li500 a\par\par\pard end\par})"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(doc.Paste({.Source = TPasteData::Html, .Data = "StartHTML:0000000020" + std::string(page)}));
    EXPECT_EQ(Outline(doc), "a¶x¶y¶end¶");
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << page;
  }
}

// A spreadsheet says nothing of fonts and colours; each column here has its own.
TEST(Paste, ValuesTakeFontSizeAndColourOfEachCell) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red200\green0\blue0;}\trowd\cellx2000)"
                    R"(\cellx4000\pard\intbl\f0\fs18 a\cell\f1\fs30\cf1 b\cell\row\pard\plain end\par})"));
  const TCharFormat before = doc.Pars[1]->GetPlainFormat(1);
  doc.Selection.Reset();
  for (const int cell : {0, 1}) doc.Selection.Gather(doc.GetParRange(cell));
  doc.Caret = {0, 0};
  ASSERT_TRUE(
      doc.Paste({.Data = R"({\rtf\ansi\trowd\cellx1000\cellx2000\pard\plain\intbl 1\cell 2\cell\row\pard\plain})"}));
  EXPECT_EQ(Outline(doc), "1|2|/end¶");
  const TCharFormat after = doc.Pars[1]->GetPlainFormat(1);
  for (const TCharProp prop : {cpFont, cpSize, cpColor}) EXPECT_EQ(after[prop], before[prop]) << prop;
}

TEST(Paste, TheLastParagraphIsAsItWasOnAnEmptyLineAlsoWithoutItsMark) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc a\par\qj\li300 b\par\pard\qr\par c\par})"));
  for (const auto& [par, offset, alignment] : {std::tuple(2, 0, paJustify), {3, 1, paJustify}}) {
    doc.Select(0, 0, 1, 1);
    const TPasteData copy = doc.CopySelection();
    doc.SetCaretAt(par, offset, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(doc.Paste(copy));
    EXPECT_EQ(doc.Pars[doc.Caret.Par]->Format[ppAlignment], alignment);
    doc.Undo();
  }
}

// "T" and "U" are headings, "i" and "j" items, all else is text.
TEST(Paste, FromTheEndOfALineComeTheParagraphsBelowItOnly) {
  const struct {
    TFragment Copied;
    TDocPos Place;
    const char* Outline;
  } cases[] = {{{{0, 1}, {2, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶a¶b¶U¶"},   {{{0, 1}, {2, 2}}, {5, 1}, "T¶a¶b¶i¶j¶c¶a¶b¶U¶"},
               {{{0, 1}, {2, 1}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶a¶b¶"},   {{{0, 1}, {1, 1}}, {6, 0}, "T¶a¶b¶i¶j¶c¶a¶U¶"},
               {{{3, 1}, {4, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶j¶U¶"},     {{{3, 1}, {4, 1}}, {1, 0}, "T¶j¶a¶b¶i¶j¶c¶U¶"},
               {{{2, 1}, {4, 1}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶i¶j¶"},   {{{1, 0}, {1, 2}}, {3, 1}, "T¶a¶b¶i¶a¶j¶c¶U¶"},
               {{{2, 0}, {4, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶b¶i¶j¶U¶"}, {{{1, 0}, {2, 0}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶a¶"}};
  for (const auto& [copied, place, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}})"
                      R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
                      R"(\s1 T\par\pard a\par b\par{\ls1 i\par j\par}\pard c\par\s1 U\par})"));
    doc.Select(copied);
    const TPasteData copy = doc.CopySelection();
    doc.SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(doc.Paste(copy));
    EXPECT_EQ(Outline(doc), outline);
    for (int i = 0; i < doc.Pars.Count(); i++) {
      const char16_t text = doc.Pars[i]->GetChar(0);
      EXPECT_EQ(doc.Pars[i]->GetStyle()->IsHeading(), text == u'T' || text == u'U') << outline << i;
      EXPECT_EQ(doc.Pars[i]->GetList() != nullptr, text == u'i' || text == u'j') << outline << i;
    }
  }
}

TEST(Paste, AParagraphStandsBelowAnItemWhateverComesBelow) {
  for (const std::string below :
       {R"(\sect\pard b\par})", R"(\par})", R"(\par\trowd\cellx2000\pard\plain\intbl x\cell\row\pard b\par})"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}i)" + below));
    const int count = doc.Pars.Count();
    doc.Select(doc.GetParRange(0));
    const TPasteData copy = doc.CopySelection();
    doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(doc.Paste(copy));
    EXPECT_TRUE(doc.Pars[1]->GetList());
    EXPECT_EQ(doc.Pars[1]->GetText(), u"i\2");
    EXPECT_EQ(doc.Pars[2]->GetChar(0), u'a');
    EXPECT_FALSE(doc.Pars[2]->GetList());
    EXPECT_EQ(doc.Pars.Count(), count + 1) << below;
  }
}

TEST(Paste, FromTheEndOfAHeadingNoEmptyOneComesIntoACell) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard a\par)"
                            R"(\trowd\cellx2000\pard\intbl x\cell\row\pard b\par})"));
  doc.Select(0, 1, 1, 1);
  const TPasteData copy = doc.CopySelection();
  doc.SetCaretAt(2, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(doc.Paste(copy));
  EXPECT_EQ(doc.Pars[2]->GetChar(0), u'x');
  EXPECT_EQ(doc.Pars[3]->GetChar(0), u'a');
  EXPECT_FALSE(doc.Pars[3]->GetStyle()->IsHeading());
  EXPECT_TRUE(doc.IsRowEnd(4));
}

TEST(Paste, AHeadingPastedOverTheWordsOfOneLeavesNoEmptyOne) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain a\par\s1 U\par b\par})"));
  doc.SelectRanges(MakeFragment(0, 0, 1, 0));
  const TPasteData heading = doc.CopySelection();
  doc.Select(2, 0, 2, 1);
  EXPECT_EQ(Outcome(doc, [&] { doc.Paste(heading); }), "T¶a¶T¶b¶");
}

TEST(Paste, AReplacedParagraphLeavesNeitherAnEmptyOneNorTheNextSectionOpen) {
  const TPasteData line = TPasteData::FromText(u"x\r\n"), words = TPasteData::FromRtf("{\\rtf1 x}"),
                   par = TPasteData::FromRtf("{\\rtf1 x\\par}");
  const struct {
    TFragment Selected;
    TPasteData Data;
    const char* Outcome;
  } cases[] = {
      {MakeParFragment(0, 0, 1), line, "x¶b§c¶d¶"},  // without its mark
      {MakeParFragment(1, 0, 2), words, "a¶x§c¶d¶"},
      {MakeParFragment(1, 0, 2), TPasteData::FromText(u"x"), "a¶x§c¶d¶"},
      {MakeParFragment(3, 0, 2), par, "a¶b§c¶x¶"},  // the last mark can't go
  };
  for (const auto& c : cases) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par b\\sect c\\par d\\par}"));
    doc.Select(c.Selected);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(c.Data); }), c.Outcome);
  }
}

TEST(Paste, ASentenceStaysOneWhenAWordOfItIsReplaced) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain u\par})"));
  for (const auto& [copied, outcome] : {std::pair(0, "a T c¶"), {1, "a ¶T¶u¶c¶"}}) {
    TDoc doc;
    Build(doc, "a b c¶");
    source.Select(MakeFragment(0, 0, copied, 2));
    doc.Select(MakeParFragment(0, 2, 3));
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste(source.CopySelection()); }), outcome);
    EXPECT_EQ(doc.Pars[0]->Format[ppStyle], 0);  // no heading
  }
}

// Cut from one place, pasted behind the words of another.
TEST(Paste, WhatIsMovedBehindWordsLeavesThemAlone) {
  const struct {
    int First, Behind, Par, Offset;
    const char* Outline;
  } cases[] = {{0, 2, 1, 1, "b ¶c¶T¶a¶"}, {0, 1, 1, 2, "a¶b ¶T¶c¶"}, {1, 3, 0, 1, "T¶a¶b ¶c¶"}};
  for (const auto& [first, behind, par, offset, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain a\par b \par c\par})"));
    doc.SelectRanges(MakeFragment(first, 0, behind, 0));
    const TPasteData data = doc.CopySelection();
    doc.Do.DeleteText(doc.Selection);
    doc.SetCaretAt(par, offset, INT32_MAX, cfClearSelection);
    doc.Paste(data);
    EXPECT_EQ(Outline(doc), outline);
    for (int i = 0; i < doc.Pars.Count(); i++)
      EXPECT_EQ(doc.Pars[i]->GetStyle()->IsHeading(), doc.Pars[i]->GetChar(0) == u'T') << i;
  }
}

TEST(Paste, OnlyAFileOfOneParagraphJoinsTheWordsBeforeIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "suite.rtf");
  for (const auto& [text, outline] :
       {std::pair(R"(\qc un\par)", "eau un¶"), {R"(\qc un\par deux\par)", "eau ¶un¶deux¶"}}) {
    SaveFileBytes(name, R"({\rtf1 )" + std::string(text) + "}");
    TDoc doc;
    Build(doc, "eau ¶");
    doc.SetCaretAt(0, 4);
    EXPECT_EQ(Outcome(doc, [&] { doc.Paste({.Source = TPasteData::File, .Text = name}); }), outline);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  }
}

// Pasted twice, each time behind a text of its own or beside a list.
TEST(Paste, ListsFromElsewhereGoOnWhereTheyTouchOnly) {
  const std::string list = R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                           R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  const auto by = [&](const std::string& program) {
    return R"({\rtf1{\*\generator )" + program + ";}" + list + R"(Page\par\pard\ls1 un\par})";
  };
  const std::string own = by(GetProgramAndVersion());
  const std::u16string name = Utf8ToWide(testing::TempDir() + "liste.rtf");
  SaveFileBytes(name, own);
  const struct {
    TPasteData Data;
    const char* Numbers;
  } cases[] = {
      {{.Source = TPasteData::Html, .Data = "StartHTML:0000000020<p>Page</p><ol><li>un</ol>"}, "1.1."},
      {{.Source = TPasteData::Html, .Data = "StartHTML:0000000020<ol><li>un</ol>"}, "1.2."},
      {{.Source = TPasteData::File, .Text = name}, "1.1."},
      {{.Data = by("LibreOffice/7")}, "1.1."},
      {{.Data = own}, "1.1."},
  };
  for (const auto& [data, numbers] : cases) {
    TDoc doc;
    Build(doc, "¶");
    for (int i = 0; i < 2; i++) {
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, doc.GetParLength(last) - 1);
      ASSERT_TRUE(doc.Paste(data));
    }
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << WideToUtf8(data.Text) << data.Data;
  }
}

// Copied here or in another document, and pasted behind a text or into an item.
TEST(Paste, CopiedListsGoOnAtADistanceInTheirDocumentOnly) {
  const std::string text =
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\ls1 un\par deux\par}\pard Texte\par\par{\ls1 trois\par\par}})";
  const TFragment items{{0, 0}, {1, 4}}, textAndItem{{2, 0}, {4, 5}};
  const struct {
    bool Here;
    TFragment Copied;
    int Place;
    const char* Numbers;
  } cases[] = {{true, items, 3, "1.2.3.4.5.6."},
               {false, items, 3, "1.2.3.4.5.6."},
               {false, items, 5, "1.2.3.4.5."},
               {false, {{2, 0}, {5, 0}}, 0, "1.1.2.3.4."},
               {false, textAndItem, 5, "1.2.3.1."}};
  for (const auto& [here, copied, place, numbers] : cases) {
    TDoc doc, other;
    ASSERT_TRUE(doc.LoadBytes(text) && other.LoadBytes(text));
    TDoc& source = here ? doc : other;
    source.Selection = copied;
    const TPasteData copy = source.CopySelection();
    doc.Selection.Reset();
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(doc.Paste(copy));
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << here << place;
  }
}
