// Cells, rows and columns: in tables, and out of them.
#include <set>

#include "document/layout/PicturesOnOthers.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/generated/StaleTables.h"
#include "editing/pages/SectionHeaders.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

// Cells are copied from the Letters table into the Digits table, and the outline of the target
// after the paste is compared. In an outline | ends a cell, / a row and ¶ a paragraph. Paragraph
// numbers count row ends as well: a, b and c are 0 to 2, their row end is 3 and d is 4. Most of
// the later tests follow the same path: build a document, select paragraphs, take a TPasteData,
// set a caret or a selection as the place, paste, compare.
TEST(Paste, CellsFindTheirWayIntoATable) {
  struct TCase {
    const char* What;
    std::vector<int> Copied;  // of Letters
    std::vector<int> Target;  // of Digits; one is the caret's, unless it is there twice
    const char* Result;
    TPasteMode Mode = pmPaste;
  };
  // {1, 5, 9} is the column b, e, h, and {1, 2, 5, 6} the block b, c, e, f. In Digits the cells
  // are 0, 1, 3 and 4, and 6 is the text below the table. A column has the same result from caret
  // 1 and caret 4: with its three rows it starts at the top of the two-row table, which gets a
  // third row for h.
  const TCase cases[] = {
      {"rows go above the caret's", {0, 1, 2, 3, 4, 5, 6, 7}, {4}, "1|2||/a|b|c|/d|e|f|/3|4||/end¶"},
      {"a column is a new one", {1, 5, 9}, {1}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"in whichever row", {1, 5, 9}, {4}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"a block grows the table", {1, 2, 5, 6}, {4}, "1|2|/3|b|c|/|e|f|/end¶"},
      {"one cell fills all that are selected", {5}, {0, 1, 3, 4}, "e|e|/e|e|/end¶"},
      {"a column takes more room than one cell", {1, 5, 9}, {1, 1}, "1|b|2|/3|e|4|/|h||/end¶"},
      {"a block takes more room than is selected", {1, 2, 5, 6}, {3, 4}, "1|2|/b|c|/e|f|/end¶"},
      {"rows take the place of rows", {8, 9, 10, 11}, {0, 1, 2}, "g|h|i|/3|4||/end¶"},
      {"as the content of a cell", {0, 1}, {3}, "1|2|/a¶b¶3|4|/end¶", pmCellContent},
      {"outside, cells are a table", {1, 2, 5, 6}, {6}, "1|2|/3|4|/¶b|c|/e|f|/end¶"},
      {"with others between them, too", {0, 2, 4, 6}, {6}, "1|2|/3|4|/¶a|c|/d|f|/end¶"},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(test.What);
    TDoc source, target;
    Build(source, Letters);
    Build(target, Digits);
    SelectPars(source, test.Copied);
    TPasteData data = CopySelection(source);
    data.Mode = test.Mode;
    // The number of entries decides, not their values: {1, 1} selects the cell "2", while {1} only
    // puts the caret into it.
    if (test.Target.size() > 1)
      SelectPars(target, test.Target);
    else
      target.Caret = {test.Target[0], 0};
    EXPECT_EQ(Outcome(target, [&] { Paste(target, data); }), test.Result);
  }
}

// Rows come into a table with merged cells: all have the name beside them that they had before.
TEST(Paste, CellsStayCellsInTheCurrentFormat) {
  TDoc doc;
  const std::string row = R"(\trowd\cellx900\cellx1800\intbl )";
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + row + R"(N\cell\b a\par b\b0\cell\row M\cell c\cell\row\pard x\par)" + row +
                            R"(P\cell 1\cell\row Q\cell 2\cell\row\pard end\par})"));
  // Paragraphs 1 and 2 are the two lines a and b of a single cell and 5 is c, so this is the
  // second column of the first table. The place below, 9 and 12, is the second column of the other
  // one.
  SelectPars(doc, {1, 2, 5});
  TPasteData data = CopySelection(doc);
  data.Mode = pmCurrentFormat;
  SelectPars(doc, {9, 12});
  EXPECT_TRUE(Paste(doc, data));
  EXPECT_EQ(Outline(doc), "N|a¶b|/M|c|/x¶P|a¶b|/Q|c|/end¶");
  // Paragraph 9 is now the "a" that was bold where it was copied. With pmCurrentFormat it loses
  // that, though it remains a paragraph of its own in its cell.
  EXPECT_EQ(doc.Pars[9]->GetPlainFormat(1)[cpBold], 0);

  // A selection is the place of a paste, so it is taken away once "N" is copied; otherwise the
  // caret in "c" wouldn't count. A single cell then comes as text in front of "c", with a space
  // between them, and no cell is added.
  SelectPars(doc, {0});
  data = CopySelection(doc);
  data.Mode = pmCurrentFormat;
  doc.Selection.Reset();
  doc.SetCaretAt(5, 0);
  EXPECT_TRUE(Paste(doc, data));
  EXPECT_EQ(Outline(doc), "N|a¶b|/M|N c|/x¶P|a¶b|/Q|c|/end¶") << "a single one joins the text at the caret";
}

// Row 0 is left without shading, and the rows below it alternate. The row of b goes above d: d
// moves from place 3 to place 4, so it has to change its shading, and so do e and f behind it.
// Keeping the shading that came with the row would put two alike next to each other.
TEST(Paste, RowsTakePartInTheStripesOfTheirTable) {
  TDoc doc;
  Build(doc, "a|/b|/c|/d|/e|/f|/end¶");
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  for (int row = 1; row < rows.Count(); row++) rows[row]->Cells[0].Shading = row % 2 ? 0xFF : 0xFF00;
  doc.Select(doc.GetRowRange(2));
  const TPasteData row = CopySelection(doc);
  doc.Selection.Reset();
  doc.SetCaretAt(6, 0);
  Paste(doc, row);
  const TList<TTableRow*> striped = doc.GetTableRows(0);
  ASSERT_EQ(striped.Count(), 7);
  for (int i = 1; i < 7; i++) EXPECT_EQ(striped[i]->Cells[0].Shading, i % 2 ? 0xFF : 0xFF00) << i;
}

// Whether a row is repeated depends on where it lands, not only on what it was when copied. A
// plain row above the header row joins it, and one that replaces the header row takes over its
// part.
TEST(Paste, RowsAboveTheHeaderRowOrInItsPlaceAreRepeated) {
  // A row has two paragraphs here, its cell and its row end, so the row of b goes from paragraph 2
  // to the mark of paragraph 3. The caret is a fragment without length, which lets the loop treat
  // it like the selections.
  const TFragment header = MakeFragment(0, 0, 1, 1), second = MakeFragment(2, 0, 3, 1), all = MakeFragment(0, 0, 5, 1),
                  caret = MakeCaretFragment(0, 0);
  // With b above the header row, four rows remain and the first two are repeated. When b replaces
  // that row, or all three replace themselves, the first alone is.
  const std::tuple<TFragment, TFragment, std::vector<bool>> cases[] = {{second, caret, {true, true, false, false}},
                                                                       {second, header, {true, false, false}},
                                                                       {second, all, {true}},
                                                                       {all, all, {true, false, false}}};
  for (const auto& [copied, place, expected] : cases) {
    TDoc doc;
    Build(doc, "a|/b|/c|/end¶");
    doc.GetTableRows(0)[0]->HeaderRow = true;
    doc.Select(copied);
    const TPasteData rows = CopySelection(doc);
    doc.Select(place);
    Paste(doc, rows);
    std::vector<bool> headers;
    for (const TTableRow* each : doc.GetTableRows(0)) headers.push_back(each->HeaderRow);
    EXPECT_EQ(headers, expected);
  }
}

// The paragraph is copied with its mark, and its place is selected with its mark as well. What
// that mark holds up must survive: at place 1 the paragraph in front of the table, at place 4 the
// section end, which the outline shows as §. Neither may be swallowed, and no empty paragraph may
// be left.
TEST(Paste, AParagraphTakesThePlaceOfTheLastOneOfASectionOrAboveATable) {
  for (const int place : {1, 4}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par t\par\trowd\cellx900\intbl c\cell\row\pard s\sect\pard e\par})"));
    doc.Select(doc.GetParRange(0));
    const TPasteData data = CopySelection(doc);
    doc.Select(doc.GetParRange(place));
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), place == 1 ? "a¶a¶c|/s§e¶" : "a¶t¶c|/a§e¶");
  }
}

TEST(Paste, RowsLeaveMergedCellsWhole) {
  // A row has three paragraphs, two cells and the row end, so row r begins at paragraph 3 * r. B
  // goes down over rows 1 to 3 and C over rows 4 and 5; A stands alone in row 0.
  const auto build = [](TDoc& doc) {
    Build(doc, "A|a|/B|b|/|c|/|d|/C|e|/|f|/end¶");
    for (const int row : {1, 2, 3, 4, 5}) {
      TTableCell& cell = doc.GetTableRows(0)[row]->Cells[0];
      cell.VMerged = true;
      cell.VMergeFirst = row == 1 || row == 4;
    }
    // The merge flags were written straight into the cells, so the document is told before its
    // merges are asked for.
    doc.StructureChanged();
  };
  // Pairs the text of the second cell with the name that is seen beside it, which for a hidden
  // cell is that of the cell where the merge begins. The rows of c and d thus both count with B,
  // though their own first cells are empty.
  const auto names = [](TDoc& doc) {
    std::set<std::u16string> beside;
    for (const TTable::TRow& row : doc.GetTable(0).Rows)
      beside.insert(doc.Pars[row.Last - 1]->GetText() + doc.Pars[doc.GetVMergeOriginPar(row.First)]->GetText());
    return beside;
  };
  TDoc source;
  build(source);
  const auto before = names(source);
  // One row without a merge and the two in which merges begin are copied. Each goes to all six
  // rows, once above the row and once in its place.
  for (const int copied : {0, 1, 4}) {
    source.Selection = TCompoundFragment(source.GetRowRange(3 * copied));
    const TPasteData data = CopySelection(source);
    for (int row = 0; row < 6; row++) {
      for (const bool over : {false, true}) {
        TDoc target;
        build(target);
        target.Caret = {3 * row, 0};
        if (over) target.Selection = TCompoundFragment(target.GetRowRange(3 * row));
        SCOPED_TRACE(Outcome(target, [&] { Paste(target, data); }));
        // One row came: six become seven, or remain six if it replaced one.
        EXPECT_EQ(target.GetTable(0).Rows.size(), over ? 6u : 7u);
        // The caret is expected in the row that was pasted. The paragraph before that row's end is
        // its second cell, which must hold the copied text.
        EXPECT_EQ(target.Pars[target.GetRowRange(target.Caret.Par).End.Par - 1]->GetText(),
                  source.Pars[3 * copied + 1]->GetText());
        // A pair may be missing, since a replaced row takes its own with it, but none may be new.
        // A row of B that ended up under C would give a pair the source never had.
        for (const std::u16string& pair : names(target)) EXPECT_TRUE(before.contains(pair)) << WideToUtf8(pair);
      }
    }
  }
}

// A goes over both rows, with its hidden part in paragraph 3. When "b" is pasted over A, the text
// changes and the merge doesn't: paragraph 3 still has its origin in paragraph 0.
TEST(Paste, ACellLeavesTheMergedOneWholeThatItReplaces) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\intbl A\cell b\cell\row)"
                            R"(\trowd\clvmrg\cellx900\cellx1800\cell c\cell\row\pard end\par})"));
  SelectPars(doc, {1, 1});
  const TPasteData data = CopySelection(doc);
  doc.Selection.Reset();
  doc.Caret = {0, 0};
  Paste(doc, data);
  EXPECT_EQ(Outline(doc), "b|b|/|c|/end¶");
  EXPECT_EQ(doc.GetVMergeOriginPar(3), 0);
}

// The cell beside it, which a merge hides, is not among those that were selected.
TEST(Paste, CellsThatAMergeHidesTakeNoPlace) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\intbl A\cell b\cell\row)"
                               R"(\trowd\clvmrg\cellx900\cellx1800\cell d\cell\row)"
                               R"(\trowd\cellx900\cellx1800 E\cell f\cell\row\pard end\par})"));
  // Paragraph 3 is the hidden cell below A. If it counted, it would bring an empty value between A
  // and E. Without it two values meet three selected cells, and the third keeps its "3".
  SelectPars(source, {0, 3, 6});
  Build(doc, "1|2|3|/end¶");
  SelectPars(doc, {0, 1, 2});
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), "A|E|3|/end¶");
}

// The table is one column in which a single merged cell hides the second row. Three rows of two
// values are pasted with the caret where it was after loading. The hidden cell must take "3" like
// an ordinary one, and a column and a third row are added.
TEST(Paste, ATableOfHiddenCellsGetsItsRows) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\intbl\cell\row\trowd\clvmrg\cellx900\cell\row\pard end\par})"));
  Paste(doc, TPasteData::FromText(u"1\t2\n3\t4\n5\t6\n"));
  EXPECT_EQ(Outline(doc), "1|2|/3|4|/5|6|/end¶");
}

TEST(Paste, RowsCutByTheirCellsGoToTheCaret) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clvmgf\cellx900\cellx1800\cellx2700\intbl A\cell b\cell c\cell\row)"
                            R"(\trowd\clvmrg\cellx900\cellx1800\cellx2700\cell d\cell e\cell\row)"
                            R"(\cell f\cell g\cell\row\pard end\par})"));
  // Paragraphs 9 and 10 are f and g. The cell in front of them, 8, belongs to the merge of A and
  // is not among the selected ones, yet the two have to count as their whole row, both for the cut
  // and for the paste.
  SelectPars(doc, {9, 10});
  const TPasteData data = CopySelection(doc);
  doc.Do.DeleteCells(dcRows);
  doc.Selection.Reset();
  doc.Caret = {5, 0};
  Paste(doc, data);
  // The row comes back above d with an empty first cell. If f and g were taken for a block they
  // would overwrite d and e or begin in the wrong column.
  EXPECT_EQ(Outline(doc), "A|b|c|/|f|g|/|d|e|/end¶");
  // Paragraph 8 is now the first cell of the row of d and e, the last one. A still reaches down to
  // it across the row that came between.
  EXPECT_EQ(doc.GetVMergeOriginPar(8), 0);
}

// Below a table's columns stands a total that goes across some of them.
TEST(Paste, MovedColumnsLeaveCellsAcrossWhole) {
  // Before is a paragraph of the first row after the cut, when three columns are left: 0 to 2 are
  // its cells, and 3 is its row end, which puts the column behind the last one.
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
      // In the last row the total is paragraph 10 and goes across the first three columns, and 9
      // is paragraph 11 below the fourth. Column 1 is therefore {1, 6, 10}, and column 3 is {3, 8,
      // 11}.
      SelectPars(doc, {column, column + 5, column == 3 ? 11 : 10});
      const TPasteData data = CopySelection(doc);
      ASSERT_EQ(data.Cells, ccColumns);
      doc.Do.DeleteCells(dcShiftLeft);
      doc.Selection.Reset();
      // With one column cut, a row has three cells and its end, so adding 4 gives the same place
      // in the second row. The run with a label pastes from there and the one without from the
      // first row.
      doc.Caret = {label.empty() ? before : before + 4, 0};  // the row doesn't matter
      Paste(doc, data);
      // The expected outlines are written with "Total". For the empty label the word is taken out,
      // so an empty cell across the columns must keep its place and its extent just as a filled
      // one does.
      EXPECT_EQ(Outline(doc), std::string(result).replace(result.find("Total"), 5, label));
      // Cutting and pasting the column must bring all three rows back to one common right edge,
      // the 3600 that they had at first.
      for (const TTable::TRow& each : doc.GetTable(0).Rows) EXPECT_EQ(each.Row->Cells.back().RightEdge, 3600);
    }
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
    // The selection ends behind the mark of paragraph 3, the one right below the table. If that is
    // empty it is dropped and the rows go above the row of the caret. If it holds "c" the copy is
    // no longer just a table, and everything comes as paragraphs into the cell of the caret.
    source.Selection = MakeFragment(0, 0, 3, 1);
    source.Caret = {0, 0};
    target.Caret = {3, 0};
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), result);
  }
}

// A cell of two paragraphs, the first centred with a bold "a", the second with an italic "c",
// becomes a new column. The second row has nothing to put there and gets an empty cell.
TEST(Paste, CellsKeepTheirFormatsAndParagraphs) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1\trowd\cellx900\cellx1800\pard\intbl\qc{\b a}b\par\pard\intbl{\i c}\cell d\cell\row\pard e})"));
  Build(target, Digits);
  SelectPars(source, {0, 1});
  TPasteData data = CopySelection(source);
  data.Mode = pmNewColumns;
  target.Caret = {1, 0};
  EXPECT_EQ(Outcome(target, [&] { Paste(target, data); }), "1|ab¶c|2|/3||4|/end¶");
  // The new cell is behind "1", so source paragraphs 0 and 1 are found at 1 and 2. The dumps must
  // agree in full, not in their text alone.
  for (const int par : {0, 1}) EXPECT_EQ(DumpPar(*target.Pars[par + 1]), DumpPar(*source.Pars[par]));
}

// Both cells have a style that the target was not built with, and the second one's text is the
// result of a link field. The style is compared by name, since the two documents each have their
// own style objects.
TEST(Paste, CellsKeepTheirStylesBesideALink) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\sb40 Cellule;}}\trowd\cellx900\cellx1800\pard\intbl\s1\sb40 a\cell )"
      R"({\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt b}}\cell\row\pard\par})"));
  source.SelectRanges(MakeFragment(0, 0, 1, 2));
  Build(target, "1|2|/¶");
  target.SelectRanges(MakeFragment(0, 0, 1, 2));
  Paste(target, CopySelection(source));
  for (const int par : {0, 1}) {
    const TStyle* style = target.Pars[par]->GetStyle();
    EXPECT_EQ(style ? WideToUtf8(style->StoredName) : "", "Cellule") << par;
  }
}

// The target row has 62 cells, as many as there are | in its outline. Two more columns would make
// 64, so nothing at all is pasted: the outline stays as it was, without even the one column that
// would still have fitted.
TEST(Paste, TheSixtyFourthCellIsRefused) {
  // Stands in for the message box: it keeps the text and answers at once with 1, so the paste can
  // go on without a user.
  struct : THost {
    std::string Said;
    int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override { return Said = text, 1; }
  } host;
  TDoc source, target;
  Build(source, Digits);
  const std::string wide = std::string(62, '|') + "/end¶";
  Build(target, wide);
  SelectPars(source, {0, 1, 3, 4});
  TPasteData data = CopySelection(source);
  data.Mode = pmNewColumns;
  SetHost(&host);
  EXPECT_EQ(Outcome(target, [&] { Paste(target, data); }), wide);
  // The host is a local object, so it is taken out again before it goes out of scope.
  SetHost(nullptr);
  EXPECT_NE(host.Said.find("nombre maximal de colonnes"), std::string::npos);
}

// Cells is set to ccSomeCells although the whole table was selected. The values are laid over the
// selection from its first cell, and cells beyond the copied width and height keep their text.
TEST(Paste, CopiedRowsStayRowsInOtherSelections) {
  const struct {
    const char* Copied;
    std::vector<int> Selected;
    const char* Result;
  } cases[] = {{"1|2|/3|4|/end¶", {0, 1, 2, 4, 5, 6, 8, 9, 10}, "1|2|c|/3|4|f|/g|h|i|/end¶"},
               {"1|/3|4|/end¶", {0, 1, 2, 4, 5, 6, 8, 9, 10}, "1||c|/3|4|f|/g|h|i|/end¶"},
               {"1|2|3|/4|5|6|/end¶", {0, 1, 4, 5, 8, 9}, "1|2|3|/4|5|6|/g|h|i|/end¶"},
               {"1|2|/3|4|/end¶", {0, 1, 2}, "1|2|c|/3|4||/d|e|f|/g|h|i|/end¶"}};
  // A copied row that is shorter than the others still covers their width: "1" alone empties "b"
  // beside it, since the copy is two columns wide. Three columns over two selected ones also
  // overwrite the third. Two rows over a single selected one insert a row, so that "d|e|f" is not
  // lost.
  for (const auto& [copied, selected, result] : cases) {
    TDoc source, doc;
    Build(source, copied);
    source.SelectRanges(MakeFragment(0, 0, source.GetTable(0).Last, 1));
    Build(doc, Letters);
    SelectPars(doc, selected);
    TPasteData data = CopySelection(source);
    data.Cells = ccSomeCells;
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), result) << copied;
  }
}

// The middle row of the source is one cell across all three columns. It has to replace three old
// cells by one; "b" and "c" would otherwise still stand beside the title.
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
    // Paragraph 4 is T, and 3 and 5 are the row ends round it. Seven cells are copied, then pasted
    // over six or twelve selected ones: two rows grow to three, and of four the last is left
    // alone.
    SelectPars(source, {0, 1, 2, 4, 6, 7, 8});
    SelectPars(doc, cells);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }),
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
  const TPasteData own = CopySelection(source);
  // StartHTML gives the offset at which the markup begins. The header is "StartHTML:" with ten
  // characters, two digits and a line break of two, which makes 14. The other web tables in these
  // tests begin in the same way.
  const TPasteData page = {.Source = TPasteData::Html,
                           .Data = "StartHTML:14\r\n<table><tr><td>a<td>b<td>1<tr><td colspan=2>Total<td>2</table>"};
  // What was copied in a document gives the second row its cell across two columns. What comes
  // from a page leaves the cells of the table as they are: "Total" goes into the first of the two,
  // the next remains empty, and "2" still stands below "1". If the table already has such a cell,
  // both give the same.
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
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copied); }), result);
    // Whatever cells were joined or filled, the second row must still end at 4000, where the table
    // did before.
    const TTableRow& last = *doc.GetTableRows(0)[1];
    EXPECT_EQ(last.CellRight(last.CellCount() - 1), 4000);
  }
}

// Whoever puts the caret into the first of the empty cells wants them filled; but rows of a table stay rows.
TEST(Paste, CellsGoIntoTheEmptyOnesThatWaitForThem) {
  // In the first two cases the empty column below the caret is filled, and a third value adds a
  // row. An "e" in that column is enough to make the copy go above as rows. Copied rows as wide as
  // the table go above too, even if the cells at the caret are empty.
  const struct {
    const char* Copied;
    int Last;  // selected paragraph
    const char* Table;
    int Caret;
    const char* Result;
  } cases[] = {{"1|/2|/end¶", 3, "a||c|/d||f|/end¶", 1, "a|1|c|/d|2|f|/end¶"},
               {"1|/2|/3|/end¶", 5, "a||c|/d||f|/end¶", 1, "a|1|c|/d|2|f|/|3||/end¶"},
               {"1|/2|/end¶", 3, "a||c|/d|e|f|/end¶", 1, "1|||/2|||/a||c|/d|e|f|/end¶"},
               {"1|2|/3|4|/end¶", 5, "a|b|/||/||/end¶", 3, "a|b|/1|2|/3|4|/||/||/end¶"}};
  for (const auto& [copied, last, table, caret, result] : cases) {
    TDoc source, doc;
    Build(source, copied);
    source.SelectRanges(MakeFragment(0, 0, last, 1));
    Build(doc, table);
    doc.Caret = {caret, 0};
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), result);
  }
}

// Titles that stand across the columns belong to none of them.
TEST(Paste, AColumnThatIsFilledLeavesTheTitlesBetween) {
  // The table has titles T and U above the rows of a and b. Copied values may hold an empty line
  // for a title or none: x, "", y and x, y must both put x beside a and y beside b. Empty values
  // that meet a title don't erase it.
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
      // Without a selection, plain lines belong into the one cell with the caret, so this pair has
      // no common result with the web table and is left out.
      if (!selected && data.Source == TPasteData::PlainText) continue;  // lines, which one cell takes
      TDoc doc;
      ASSERT_TRUE(
          doc.LoadBytes(R"({\rtf1\trowd\cellx3000\intbl T\cell\row\trowd\cellx1000\cellx3000 a\cell\cell\row)"
                        R"(\trowd\cellx3000 U\cell\row\trowd\cellx1000\cellx3000 b\cell\cell\row\pard end\par})"));
      // Paragraph 3 is the empty cell beside a. The selection {0, 3, 5, 8} replaces this place and
      // takes in both titles, as they cross the selected column.
      doc.Caret = {3, 0};
      if (selected) SelectPars(doc, {0, 3, 5, 8});
      EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), "T|/a|x|/U|/b|y|/end¶") << table << selected;
    }
  }
}

// The first paste puts three cells, 1, T and 2, with the caret in the empty third column. The
// title is met in its own row and stays single, and the row of c, which nothing was copied for, is
// left alone.
TEST(Paste, TitlesStayWhereSeveralColumnsOrAPartOfOneArePasted) {
  const std::string table =
      R"({\rtf1\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell 1\cell\cell\row\trowd\cellx3000 T\cell\row)"
      R"(\trowd\cellx1000\cellx2000\cellx3000 b\cell 2\cell\cell\row c\cell 3\cell\cell\row\pard end\par})";
  TDoc part, columns;
  ASSERT_TRUE(part.LoadBytes(table) && columns.LoadBytes(table));
  SelectPars(part, {1, 4, 7});
  const TPasteData column = CopySelection(part);
  part.Selection.Reset();
  part.Caret = {2, 0};
  EXPECT_EQ(Outcome(part, [&] { Paste(part, column); }), "a|1|1|/T|/b|2|2|/c|3||/end¶");

  SelectPars(columns, {1, 2, 4, 7, 8});
  // The second line holds nothing but a tab. It takes up the row of the title, so z and w come
  // beside b and not into T.
  const TPasteData values = TPasteData::FromText(u"x\ty\r\n\t\r\nz\tw\r\n");
  EXPECT_EQ(Outcome(columns, [&] { Paste(columns, values); }), "a|x|y|/T|/b|z|w|/c|3||/end¶");
}

// The copied column is 2 and 4, without a title. Its first value belongs beside a, in the row of
// the caret, and T stays a single cell across the table, which is now one column wider.
TEST(Paste, ColumnsWithoutATitleComeBelowThatOfTheTable) {
  for (const auto& [par, result] : {std::pair(2, "T|/2|a|b|/4|c|d|/end¶"), {3, "T|/a|2|b|/c|4|d|/end¶"}}) {
    TDoc source, target;
    Build(source, Digits);
    SelectPars(source, {1, 4});
    ASSERT_TRUE(
        target.LoadBytes(R"({\rtf1\trowd\cellx2000\intbl T\cell\row\trowd\cellx1000\cellx2000 a\cell b\cell\row )"
                         R"(c\cell d\cell\row\pard end\par})"));
    target.Caret = {par, 0};
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), result);
  }
}

// S goes across the first two columns and T stands over the third, so paragraphs 1, 5 and 9 are
// one column although T is the second cell of its row. From any of the three the copy must give
// the same table: if cells were counted instead of columns, T would be matched with b.
TEST(Paste, CopiedColumnsMeetTheirRowsBesideAHeadingOverOthers) {
  for (const int caret : {1, 5, 9}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx2000\cellx3000\intbl S\cell T\cell\row\trowd\cellx1000\cellx2000)"
                              R"(\cellx3000 a\cell b\cell c\cell\row d\cell e\cell f\cell\row\pard end\par})"));
    SelectPars(doc, {1, 5, 9});
    const TPasteData column = CopySelection(doc);
    doc.Selection.Reset();
    doc.SetCaretAt(caret, 0);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, column); }), "S|T|T|/a|b|c|c|/d|e|f|f|/end¶");
  }
}

// Two values are pasted into a table of three rows. From the first row the last one gets an empty
// cell, from the second the first does. From the third there is no row left for the 4, so one is
// added with empty cells beside it.
TEST(Paste, LowerColumnsBeginInTheRowOfTheCaret) {
  for (const auto& [par, result] : {std::pair(0, "2|a|b|c|/4|d|e|f|/|g|h|i|/end¶"),
                                    {4, "|a|b|c|/2|d|e|f|/4|g|h|i|/end¶"},
                                    {8, "|a|b|c|/|d|e|f|/2|g|h|i|/4||||/end¶"}}) {
    TDoc source, target;
    Build(source, Digits);
    SelectPars(source, {1, 4});
    Build(target, Letters);
    target.Caret = {par, 0};
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), result);
  }
}

// Whose rows say nothing of it, but their cells do.
TEST(Paste, TextInPastedCellsStandsAsFarFromTheLinesAsThatOfTheTable) {
  // Both documents have the same two rows; only the words for the distance from the lines differ.
  // The source gives it for the row, the target for its cells and 0 for the row.
  const auto write = [](const std::string& row, const std::string& cell) {
    const std::string cells = row + cell + "\\cellx1000" + cell + "\\cellx2000\\intbl a\\cell b\\cell\\row ";
    return "{\\rtf1" + cells + cells + "\\pard end\\par}";
  };
  for (const auto& [mode, selects] : {std::pair(pmCells, false), {pmNewColumns, false}, {pmPaste, true}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(write("\\trowd\\trgaph108", "")));
    // Word takes \clpadt for the left side, which is why the 90 given there is what the check
    // below finds at sideLeft.
    ASSERT_TRUE(target.LoadBytes(write("\\trowd\\trgaph0", "\\clpadt90\\clpadft3\\clpadr90\\clpadfr3")));
    SelectPars(source, {1, 4});
    TPasteData data = CopySelection(source);
    data.Mode = mode;
    target.Caret = {1, 0};
    if (selects) SelectPars(target, {1, 4});
    Paste(target, data);
    // All cells are checked, those that were there and those that came. A cell that brought the
    // 108 of its own row would begin further in than the text above and below it.
    for (const TTable::TRow& row : target.GetTable(0).Rows) {
      for (int cell = 0; cell < row.Row->CellCount(); cell++) {
        EXPECT_EQ(row.Row->CellPaddingAt(cell, sideLeft), 90) << mode << cell;
      }
    }
  }
}

// The copied cells name neither font nor size, and there is no font table that could explain them.
// They are pasted once into plain text, where they become a table, and once into the empty cells
// of one.
TEST(Paste, CellsWithoutAFontTakeThatOfTheirPlace) {
  const std::string cells = R"({\rtf\ansi{\trowd\cellx715\cellx1599\pard\plain\intbl\qr 1\cell\b 2\cell\row}})";
  const std::string form = R"({\rtf1{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}\f1\fs18 a\par)"
                           R"(\trowd\cellx2000\cellx4000\pard\intbl\cell\cell\row\pard a\par})";
  for (const int par : {0, 1}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(form));
    doc.SetCaretAt(par, 0);
    // Read before the paste, because the character at the caret is another one afterwards.
    const TCharFormat there = doc.GetCharFormatAt(doc.Caret);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Rtf, .Data = cells}));
    for (const int cell : {par, par + 1}) {
      const TCharFormat format = doc.Pars[cell]->GetPlainFormat(1);
      EXPECT_EQ(format[cpFont], there[cpFont]);
      EXPECT_EQ(format[cpSize], 18);
      // Bold was given in the copy itself and has to remain: the first cell has cell - par = 0,
      // and the second, with its \b, has 1.
      EXPECT_EQ(format[cpBold], cell - par);
    }
  }
}

// Four values come over nine selected cells. The table keeps its three rows and columns, and the
// five cells that get no value are emptied rather than left with c, f, g, h and i.
TEST(Paste, NothingStaysOfATableThatIsPastedOver) {
  TDoc doc;
  Build(doc, "a|b|c|/d|e|f|/g|h|i|/end¶");
  doc.Select(doc.GetTableRange(0));
  Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>1<td>2<tr><td>3<td>4</table>"});
  EXPECT_EQ(Outline(doc), "1|2||/3|4||/|||/end¶");
}

// The caret is in the numbered cell of a, and the row from the page goes above it. The cells that
// come hold two paragraphs each.
TEST(Paste, OfSeveralParagraphsInANumberedCellNoneCountsAlone) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}\trowd\cellx2000\cellx4000\intbl\ls1 a\cell\pard\intbl b)"
      R"(\cell\row\intbl c\cell d\cell\row\pard end\par})"));
  ASSERT_TRUE(doc.Pars[0]->GetList());
  doc.SetCaretAt(0, 0);
  Paste(doc, {.Source = TPasteData::Html,
              .Data = "StartHTML:14\r\n<table><tr><td><p>1</p><p>2</p></td><td><p>3</p><p>4</p></td></tr></table>"});
  EXPECT_EQ(Outline(doc), "1¶2|3¶4|/a|b|/c|d|/end¶");
  // Paragraph 1 is "2", the second one in the first cell. It must not take the number of the cell
  // below, or the lines of one cell would be counted as items.
  EXPECT_FALSE(doc.Pars[1]->GetList());
}

// The \qc before a is still in force for the empty cells of the second row, as no \pard follows
// it.
TEST(Paste, AllParagraphsThatFillACellLookLikeIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\trowd\cellx4000\cellx8000\intbl\qc a\cell b\cell\row\intbl\cell\cell\row\pard end\par})"));
  doc.SetCaretAt(3, 0);
  Paste(doc, {.Source = TPasteData::Html,
              .Data = "StartHTML:14\r\n<table><tr><td><p>1</p><p>2</p></td><td><ul><li>3<li>4</ul></td></tr></table>"});
  EXPECT_EQ(Outline(doc), "a|b|/1¶2|3¶4|/end¶");
  // Paragraphs 3 and 4 are 1 and 2 in the first cell. Both must be centred as the empty cell was,
  // not only the one that takes over its mark.
  for (const int par : {3, 4}) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paCenter);
  // Items of a list on the page stay items, although the cell they fill had none.
  for (const int par : {5, 6}) EXPECT_TRUE(doc.Pars[par]->GetList());
}

// The copied row has edges at 5000, 6000 and 9000, far wider than the columns it meets. In Letters
// it takes over the three that exist. In Digits, which has two, the third is added with the width
// of the others: 420 - 280 is 140 again.
TEST(Paste, RowsTakeTheColumnsOfTheTable) {
  TDoc source;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1\trowd\cellx5000\cellx6000\cellx9000\intbl x\cell y\cell z\cell\row\pard end\par})"));
  source.Selection = TCompoundFragment(source.GetRowRange(0));
  const TPasteData data = CopySelection(source);
  for (const auto& [table, edges] : {std::pair{Letters, std::vector{140, 280, 420}}, {Digits, {140, 280, 420}}}) {
    TDoc doc;
    Build(doc, table);
    EXPECT_TRUE(Outcome(doc, [&] { Paste(doc, data); }).starts_with("x|y|z|/"));
    for (int c = 0; c < 3; c++) EXPECT_NEAR(doc.GetTableRows(0)[0]->CellRight(c), edges[static_cast<size_t>(c)], 3);
  }
}

// By their order, whatever their widths; but a row with merged cells comes as it is.
TEST(Paste, TheColumnsOfCopiedRowsAndTheirTableAreThoseOfOne) {
  const auto row = [](std::vector<int> edges, const std::string& cells) {
    std::string rtf = "\\trowd";
    for (const int edge : edges) rtf += "\\cellx" + std::to_string(edge);
    return rtf + "\\pard\\intbl " + cells + "\\row";
  };
  const std::string four = row({2000, 4000, 6000, 8000}, R"(1\cell 2\cell 3\cell\qc 4\cell)");
  const std::string three = row({1000, 5000, 8000}, R"(a\cell b\cell c\cell)");
  const std::string two = row({4000, 8000}, R"(a\cell b\cell)"), total = row({6000, 8000}, R"(T\cell\qc 9\cell)");
  // Four columns above a table of three make a fourth, 2000 wide. The text is 8000 wide, so the
  // old edges 1000, 5000 and 8000 shrink to three quarters, 750, 3750 and 6000. In the last case T
  // is copied together with knowledge of the row below it in its source, where it covers three
  // columns, and keeps its edges.
  const struct {
    std::string Copied, Table;
    int Row;  // of the table, above which it goes
    const char* Result;
    std::vector<int> Edges;  // of the row that came
  } cases[] = {{three, four + four, 1, "1|2|3|4|/a|b|c||/1|2|3|4|/end¶", {2000, 4000, 6000, 8000}},
               {two, four + four, 1, "1|2|3|4|/a|b|||/1|2|3|4|/end¶", {2000, 4000, 6000, 8000}},
               {three, four + total, 1, "1|2|3|4|/a|b|c||/T|9|/end¶", {2000, 4000, 6000, 8000}},
               {four, three + three, 1, "a|b|c||/1|2|3|4|/a|b|c||/end¶", {750, 3750, 6000, 8000}},
               {four, three + two, 1, "a|b|c|/1|2|3|4|/a|b|/end¶", {2000, 4000, 6000, 8000}},
               {total + four, four + four, 1, "1|2|3|4|/T|9|/1|2|3|4|/end¶", {6000, 8000}}};
  for (const auto& [copied, table, at, result, edges] : cases) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes("{\\rtf1" + copied + "\\pard end\\par}"));
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\paperw10000\\margl1000\\margr1000" + table + "\\pard end\\par}"));
    // Only the first row is copied. A second one in the source is there to show which columns the
    // first belongs to.
    source.Selection = TCompoundFragment(source.GetRowRange(0));
    doc.Caret = doc.GetRowRange(doc.GetTable(0).Rows[static_cast<size_t>(at)].First).Start;
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), result);
    const TTableRow& came = *doc.GetTableRows(0)[at];
    for (int c = 0; c < came.CellCount(); c++)
      EXPECT_NEAR(came.CellRight(c), edges[static_cast<size_t>(c)], 3) << result;
    // The row end is Last, so Last - 1 is the last cell. Where the copied row has fewer cells than
    // the table, the added one must be centred like the last column there; otherwise the copy
    // brought its own \qc.
    const int last = doc.GetTable(0).Rows[static_cast<size_t>(at)].Last - 1;
    EXPECT_EQ(doc.Pars[last]->Format[ppAlignment], paCenter) << result;
  }
}

// "Alpha " has six characters, so offsets 6 to 10 are the word "beta". With the mark of the item
// but without its beginning it is still only text. From offset 0 it is the item, and both selected
// cells get a number.
TEST(Paste, WordsOfAnItemFillCellsAsTextAndItemsAsItems) {
  for (const auto& [copied, isItem] :
       {std::pair{TFragment{{0, 6}, {0, 10}}, false}, {{{0, 6}, {1, 0}}, false}, {{{0, 0}, {1, 0}}, true}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
        R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1 Alpha beta\par\pard m\par)"
        R"(\trowd\cellx2000\cellx4000\intbl a\cell b\cell\row\pard end\par})"));
    doc.Select(copied);
    const TPasteData copy = CopySelection(doc);
    SelectPars(doc, {2, 3});
    const std::string text = isItem ? "Alpha beta|" : "beta|";
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copy); }), "Alpha beta¶m¶" + text + text + "/end¶");
    for (const int par : {2, 3}) EXPECT_EQ(doc.Pars[par]->GetList() != nullptr, isItem);
  }
}

// The page table is first pasted below the other one and then copied again, so its rows come from
// a document when they go above a. The margins of that table are given once for the row and once
// for the cells, and both must lead to the same result.
TEST(Paste, RowsOfAWebTableStandInLineWithThoseOfAnother) {
  constexpr const char* Web =
      "StartHTML:14\r\n<table border=1><tr><td>x<td>y<tr><td style='padding-top:9px'>z<td>w</table>";
  const std::string ofCell = R"(\clpadl100\clpadfl3\clpadt100\clpadft3\clpadr100\clpadfr3)";
  for (const std::string& margins :
       {std::string(R"(\trgaph100\cellx2000\cellx5000)"), ofCell + R"(\cellx2000)" + ofCell + R"(\cellx5000)"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd)" + margins + R"(\intbl a\cell b\cell\row\pard m\par\pard\par})"));
    doc.SetCaretAt(4, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = Web}));
    // The pasted table begins at paragraph 4, where the caret was: a, b, their row end and m come
    // before it.
    doc.Select(doc.GetTableRange(4));
    const TPasteData rows = CopySelection(doc);
    doc.SetCaretAt(0, 0, 0, cfClearSelection);
    Paste(doc, rows);
    ASSERT_TRUE(Outline(doc).starts_with("x|y|/z|w|/a|b|/m¶"));
    const TList<TTableRow*> now = doc.GetTableRows(0);
    for (const int row : {0, 1}) {
      for (const int cell : {0, 1}) {
        for (const TBorderSide side : {sideLeft, sideTop, sideRight, sideBottom}) {
          // The page gave just one distance itself, the top of z. Its 9 pixels are 135 twips, at
          // 15 to a pixel, and have to survive. All others must be those of the row of a and b,
          // now row 2.
          const bool own = row == 1 && cell == 0 && side == sideTop;
          EXPECT_EQ(now[row]->CellPaddingAt(cell, side), own ? 135 : now[2]->CellPaddingAt(cell, side)) << margins;
        }
      }
    }
  }
}

// The page is 8000 wide with margins of 1000, and its two columns have no space between them, so
// each is 3000 wide. The rows are as wide as that, given as 5000 fiftieths of a percent. The last
// row is pasted in front of the first and must be measured against the column, not the 6000 of the
// page.
TEST(Paste, AFirstRowIsAsWideAsItsTableInAColumnOfThePage) {
  TDoc doc;
  const std::string row = R"(\trowd\trftsWidth2\trwWidth5000\cellx1500\cellx3000\pard\intbl )";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw8000\margl1000\margr1000\cols2\colsx0 )" + row + R"(a\cell b\cell\row)" +
                            row + R"(c\cell d\cell\row\pard end\par})"));
  // Lays the text out to its end before the row is copied, so that its place in the columns is
  // known.
  doc.LocateParEnd(doc.GetStoryEnd(stMainText));
  doc.Select(doc.GetRowRange(3));
  const TPasteData copied = CopySelection(doc);
  doc.Selection.Reset();
  doc.SetCaretAt(0, 0);
  Paste(doc, copied);
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 3);
  for (const TTableRow* each : rows) EXPECT_NEAR(each->CellRight(1), 3000, 3);
}

// The last row has two cells, the first across two columns. Values that need both columns split
// it, as 7, 8 and 9 do. Two values pasted into that row itself fit its two cells, and it stays as
// it is.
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
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(Utf8ToWide(text))); }), result);
    for (const TTableRow* row : doc.GetTableRows(0)) {
      // Rows of three cells must end at 1000, 2000 and 3000. With two cells the index moves on by
      // one, and the edges are 2000 and 3000: the wide cell is the first.
      for (int c = 0; c < row->CellCount(); c++) EXPECT_EQ(row->CellRight(c), 1000 * (c + 4 - row->CellCount())) << c;
    }
  }
}

TEST(Paste, IntoEveryRangeAndAsAColumn) {
  TDoc doc;
  Build(doc, "un deux¶trois¶");
  // Two ranges are selected, "un" and the "roi" of "trois". The text replaces both, and the
  // letters round them stay.
  doc.Selection = MakeParFragment(0, 0, 2);
  doc.Selection.Add(MakeParFragment(1, 1, 4));
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromRtf("{\\rtf1 X}")); }), "X deux¶tXs¶");

  TDoc lines;
  Build(lines, "aa¶bb¶");
  lines.Caret = {0, 1};
  TPasteData block = TPasteData::FromText(u"1\r\n2\r\n3\r\n4");
  block.ColumnBlock = true;
  EXPECT_EQ(Outcome(lines, [&] { Paste(lines, block); }), "a1a¶b2b¶3¶4¶");
}

// As rows of a larger one.
static TPasteData CopyRows(TDoc& source) {
  source.Select(source.GetTableRange(0));
  TPasteData copied = CopySelection(source);
  // The kind is set by hand. With ccRows a paste right below a table continues that table, while
  // ccTable would keep the copy apart with an empty paragraph.
  copied.Cells = ccRows;
  return copied;
}

// The caret is in the paragraph that follows the table, so the row becomes its second one. It
// gives up its own distances and its edges 4600 and 9200 for those of the table, which also begins
// 57 further left.
TEST(Paste, RowsRightBelowATableLookAsItsRows) {
  TDoc source, doc;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1\trowd\trpaddl108\trpaddfl3\cellx4600\cellx9200\intbl c\cell d\cell\row\pard\par})"));
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\trleft-57\trpaddl57\trpaddfl3\trpaddt57\trpaddft3\cellx3000\cellx9000)"
                            R"(\intbl a\cell b\cell\row\pard\par})"));
  doc.SetCaretAt(3, 0);
  Outcome(doc, [&] { Paste(doc, CopyRows(source)); });
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 2);
  EXPECT_EQ(rows[1]->CellPadding, rows[0]->CellPadding);
  EXPECT_EQ(std::tuple(rows[1]->LeftEdge, rows[1]->CellRight(0), rows[1]->CellRight(1)), std::tuple(-57, 3000, 9000));
}

// The source text is 11906 - 2 * 1134 = 9638 wide, and the table fills it. Here the text is 11906
// - 2 * 1417 = 9072, and the table must fill that, not take the 3000 of the narrow one above. Its
// width is given once by the edge alone and once as a share of the text.
TEST(Paste, ATableBelowANarrowOneFitsTheText) {
  for (const std::string width : {"", R"(\trftsWidth2\trwWidth5000)"}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\margl1134\margr1134\trowd)" + width +
                                 R"(\cellx9638\intbl a\cell\row\pard\par})"));
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417\trowd\cellx3000\intbl a\cell\row\pard\par b\par})"));
    source.Select(source.GetTableRange(0));
    doc.SetCaretAt(2, 0);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), "a|/¶a|/¶b¶");
    EXPECT_EQ(std::pair(doc.GetTableRow(0)->CellRight(0), doc.GetTableRow(3)->CellRight(0)), std::pair(3000, 9072))
        << width;
  }
}

// Tables that touch would become one, so a paragraph has to remain or be added between them. With
// ccTable the empty one stays above x and another comes below it. As ccRows, x joins the table of
// a, and the table of b is still kept away.
TEST(Paste, ATableStaysApartFromThoseAboveAndBelow) {
  const struct {
    const char* Source;
    TCopiedCells Cells;
    const char* Result;
  } cases[] = {{"x|/y¶", ccNone, "a|/¶x|/y¶b|/end¶"},
               {"y¶x|/end¶", ccNone, "a|/y¶x|/¶b|/end¶"},
               {"x|/end¶", ccTable, "a|/¶x|/¶b|/end¶"},
               {"x|/end¶", ccRows, "a|/x|/¶b|/end¶"}};
  for (const auto& [text, cells, result] : cases) {
    TDoc source, doc;
    Build(source, text);
    Build(doc, "a|/¶b|/end¶");
    // If the copy is meant to be just a table it ends with the row end, paragraph 1. Otherwise it
    // goes on to paragraph 2, which is y or, in the second case, the end of the row of x.
    const int last = source.IsInTable(0) && cells != ccNone ? 1 : 2;
    source.Select(TFragment{{0, 0}, source.GetParEndPos(last)});
    TPasteData copied = CopySelection(source);
    copied.Cells = cells;
    doc.SetCaretAt(2, 0);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copied); }), result);
  }
}

// The caret is behind the page break and in front of b. The break, shown as *, needs a paragraph
// of its own, as a table can't begin in the middle of one; taken into the cell it would no longer
// divide the pages in front of the table.
TEST(Paste, ATableBehindAPageBreakLeavesItOutOfItsCells) {
  for (const TCopiedCells cells : {ccTable, ccRows, ccSomeCells}) {
    TDoc source, doc;
    Build(source, "x|/end¶");
    source.Select(source.GetTableRange(0));
    TPasteData copied = CopySelection(source);
    copied.Cells = cells;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par\page b\par})"));
    doc.SetCaretAt(1, 1);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copied); }), "a¶*¶x|/b¶");
  }
}

// The heading style asks for a new page before the paragraph. In the first cell that would push
// the whole table onto the next page, so the property must be 0 there, while both paragraphs
// arrive.
TEST(Paste, AHeadingInACellLeavesTheTableOnItsPage) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx3000\intbl\cell\row\pard a\par})"));
  ASSERT_TRUE(
      Paste(doc, TPasteData::FromRtf(
                     R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}}\s1\pagebb Titre\par\pard Texte\par})")));
  EXPECT_EQ(Outline(doc), "Titre¶Texte|/a¶");
  EXPECT_EQ(doc.Pars[0]->Format[ppPageBreakBefore], 0);
}

TEST(Paste, TheFrameOfATableStaysOutsideOfMovedRows) {
  struct TCase {
    // After the cut two rows are left at paragraphs 0 and 2, and paragraph 4 is the line below the
    // table. Before is therefore doubled, as Moved is for the three rows at 0, 2 and 4.
    int Moved, Before;    // 2: on the line below the table
    bool LinesBelowOnly;  // as in tables of which the first row alone has a line above
  };
  for (const auto& [moved, before, below] :
       {TCase{2, 1, false}, {0, 1, false}, {2, 0, false}, {1, 0, true}, {0, 2, false}}) {
    TDoc doc;
    TDocBuilder(doc).Row({u"a"}).Row({u"b"}).Row({u"c"}).Par();
    // The frame is thick and the lines inside are thin. In the other kind all lines are thin, but
    // just the first row has one above it, so a row that moves up must give that line to its new
    // place.
    const TBorder thin{10, bsSingle}, thick{60, bsSingle}, frame = below ? thin : thick;
    const auto rows = [&] { return doc.GetTableRows(0); };
    for (TTableRow* row : rows()) {
      row->Cells[0].Borders[sideTop] = below ? TBorder() : thin;
      row->Cells[0].Borders[sideBottom] = thin;
    }
    rows()[0]->Cells[0].Borders[sideTop] = rows().Last()->Cells[0].Borders[sideBottom] = frame;
    doc.Select(doc.GetRowRange(2 * moved));
    const TPasteData row = CopySelection(doc);
    doc.Do.DeleteCells(dcRows);
    doc.SetCaretAt(2 * before, 0, 0, cfClearSelection);
    Paste(doc, row);
    ASSERT_EQ(rows().Count(), 3);
    // The lines belong to the place, not to the row. If c with its thick lower line goes above b,
    // that line must be thin there, and b, now the last row, gets the thick one.
    for (int r = 0; r < 3; r++) {
      const auto& borders = rows()[r]->Cells[0].Borders;
      EXPECT_EQ(borders[sideTop], r == 0 ? frame : below ? TBorder() : thin) << moved << before << r;
      EXPECT_EQ(borders[sideBottom], r == 2 ? frame : thin) << moved << before << r;
    }
  }
}

TEST(Paste, RowsLeaveTheFrameOfTheirTable) {
  // Gives two equal rows whose outer left and right lines have the given width, while the lines
  // between the two cells are 10 wide.
  const auto table = [](int frame) {
    const std::string width = std::to_string(frame);
    const std::string row = "\\trowd\\clbrdrl\\brdrs\\brdrw" + width +
                            "\\clbrdrr\\brdrs\\brdrw10\\cellx2000\\clbrdrl\\brdrs\\brdrw10\\clbrdrr\\brdrs\\brdrw" +
                            width + "\\cellx4000\\intbl a\\cell b\\cell\\row";
    return "{\\rtf1" + row + row + "\\pard end\\par}";
  };
  for (const int there : {10, 60}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(table(40)));
    ASSERT_TRUE(doc.LoadBytes(table(there)));
    source.Select(source.GetRowRange(0));
    doc.SetCaretAt(3, 0);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    // The caret was in the second row, so the pasted one is row 1. Its frame was 40 wide where it
    // came from and must now be that of the table, once narrower and once wider, or the side of
    // the table would be broken at this row.
    const std::vector<TTableCell>& cells = doc.GetTableRows(0)[1]->Cells;
    EXPECT_EQ(cells[0].Borders[sideLeft].Width, there);
    EXPECT_EQ(cells[1].Borders[sideRight].Width, there);
  }
}

// The first row is cut, which makes b the first, and pasted back without moving the caret.
// Afterwards a must have the thick upper line again, and b must have a thin one, whatever it was
// given while it stood at the top.
TEST(Paste, AFirstRowComesBackUnderTheFrame) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\clbrdrt\brdrs\brdrw60\clbrdrb\brdrs\brdrw10\cellx2000\intbl a\cell\row)"
                            R"(\trowd\clbrdrt\brdrs\brdrw10\clbrdrb\brdrs\brdrw10\cellx2000\intbl b\cell\row)"
                            R"(\trowd\clbrdrt\brdrs\brdrw10\clbrdrb\brdrs\brdrw60\cellx2000\intbl c\cell\row)"
                            R"(\pard end\par})"));
  SelectPars(doc, {0, 1});
  const TPasteData row = CopySelection(doc);
  doc.Do.DeleteCells(dcRows);
  doc.Selection.Reset();
  Paste(doc, row);
  std::vector<int32_t> lines;
  for (const TTableRow* each : doc.GetTableRows(0)) lines.push_back(each->Cells[0].Borders[sideTop].Width);
  EXPECT_EQ(lines, (std::vector<int32_t>{60, 10, 10}));
}

TEST(Paste, AChapterAtTheTopOfAColumnBeginsInItsFirstLine) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}}\cols2 a\par\pard\s1\outlinelevel0\column B\par C\par\pard c\par})"));
  // Takes C and c, the latter without its paragraph mark, so the paste has to supply the end of
  // that paragraph before B follows.
  doc.Selection = MakeFragment(2, 0, 3, 1);  // without its last mark
  const TPasteData chapter = CopySelection(doc);
  // The caret is behind the column break and in front of B. The break, shown as *, stays where it
  // is, so the chapter begins with C at the top of the column and B moves down.
  doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, chapter));
  EXPECT_EQ(Outline(doc), "a¶*C¶c¶B¶C¶c¶");
  // Paragraphs 1 to 3 are C, c and B. C and B are headings of the first level, and the c between
  // them is not: neither neighbour may pass its level on when B is split from its break.
  for (const int par : {1, 2, 3}) EXPECT_EQ(doc.Pars[par]->Format[ppOutlineLevel] == 0, par != 2) << par;
}

// The first update fills the table of contents with entries for Un and Deux, paragraphs 0 and 1,
// in front of abc. The next one writes these entries anew, and text pasted among them would
// vanish. It has to be moved behind the table. In the last case the selection also reaches into
// abc, which loses its a, while the entries come back.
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
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1 c\par d\par})")));
    UpdateTablesAndFields(doc);
    EXPECT_EQ(Outline(doc), "Un*1¶Deux*1¶" + std::string(text) + "Un¶Deux¶");
  }
}

// The selected character is the mark between x and y. It goes, which joins the two entries, but
// the pasted paragraphs are not put in its place: they follow after the end of the field.
TEST(Paste, OverTheEndOfAnEntryTextComesBehindTheTable) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\field{\*\fldinst TOC}{\fldrslt x\par y}}\par})"));
  doc.Select(MakeCharFragment(0, 1));
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1 c\par d\par})")));
  EXPECT_EQ(Outline(doc), "xy¶c¶d¶");
}

// The copy ends in front of the paragraph mark, so the word and its note reference, shown as *,
// join the "1" with a space.
TEST(Paste, ANotePastedIntoACellIsNoCellItself) {
  TDoc source, target;
  TDocBuilder(source).Text(u"mot").Note(u"une note").Par();
  Build(target, Digits);
  source.Selection = MakeFragment(0, 0, 0, source.GetParLength(0) - 1);
  EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), "mot* 1|2|/3|4|/end¶");
  ASSERT_GT(target.Pars.Count(), target.StoryCounts[stMainText]);
  // Notes are kept behind the main text, so the number of main paragraphs is the index of the
  // first note paragraph. It must not be given the table properties of the cell that its reference
  // went into.
  EXPECT_FALSE(target.IsInTable(target.StoryCounts[stMainText]));
}

// The initial is a framed paragraph of its own in the source. The flag tells the reader that the
// text is bound for a table, so it must be set before the bytes are loaded. The letter then joins
// the paragraph it belongs to.
TEST(Paste, ADropCapIsALetterLikeOthersInACell) {
  TDoc doc;
  doc.LoadBytes(R"({\rtf1\pard\dropcapli3\dropcapt1\fs90\dn18 O\par\pard\fs24\up0 n part\par})");
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc pasted;
    pasted.StateFlags.set(sfPasteIntoTable);
    ASSERT_TRUE(pasted.LoadBytes(doc.WriteBytes(format), format));
    TPar& par = *pasted.Pars[0];
    EXPECT_EQ(par.GetText(), u"On part\x2") << format;
    // Compares the format behind the O with that behind "On ". If they are equal, the large size
    // and the lowered position of the initial are gone, in all three formats.
    EXPECT_EQ(par.GetPlainFormat(1), par.GetPlainFormat(3)) << format;
  }
}

// An indent of 5000 leaves room on a page with 9072 of text and is kept. Two columns share that
// width, and the cell is itself 5000 wide, so there the text would have no room and the indent
// becomes 0.
TEST(Paste, IndentsLeaveRoomForTheTextInACellOrColumn) {
  for (const auto& [page, par, left] : {std::tuple(R"(\pard a\par\par)", 1, 5000),
                                        {R"(\cols2\pard a\par\par)", 1, 0},
                                        {R"(\trowd\cellx5000\pard\intbl\cell\row\pard\par)", 0, 0}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\li5000 adresse\par})"));
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417 )" + std::string(page) + "}"));
    source.SelectStory();
    target.SetCaretAt(par, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.Pars[par]->Format[ppLeftIndent], left) << page;
  }
}

TEST(Paste, ATableOfAWidePageFitsOnANarrowerOne) {
  const std::string table = R"(\trowd\cellx5000\cellx13000\pard\intbl a\cell b\cell\row\pard c\par})";
  // The table is 13000 wide. On the landscape page the text has 16838 - 2834 = 14004, and nothing
  // changes. Upright it has 9072, and in two columns with a space of 708 each has (9072 - 708) / 2
  // = 4182.
  for (const auto& [page, right] : {std::pair(R"(\paperw16838\paperh11906)", 13000),
                                    {R"(\paperw11906\paperh16838)", 9072},
                                    {R"(\paperw11906\paperh16838\cols2\colsx708)", 4182}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw16838\paperh11906 titre\par)" + table));
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1\margl1417\margr1417)" + std::string(page) + R"( a\par\par})"));
    source.Select(0, 0, 4, 0);
    target.SetCaretAt(1, 0);
    Outcome(target, [&] { Paste(target, CopySelection(source)); });
    ASSERT_TRUE(target.IsInTable(2));
    EXPECT_NEAR(target.GetTableRow(2)->CellRight(1), right, 3);
  }
}

TEST(Paste, ATableThatFillsAWidePageDoesSoAgainWhenItComesBack) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838\margl1417\margr1417 a\par b\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 c\par)"
      R"(\trowd\cellx7000\cellx14004\intbl t\cell u\cell\row\pard d\par e\par})"));
  // The second step continues from the first. The table is moved from the landscape section to the
  // upright one, where it shrinks from 14004 to 9072, and then back from paragraph 1 to the end,
  // where it must fill the 14004 again and not stay narrow.
  for (const auto& [from, place, width] : {std::tuple(3, 1, 9072), {1, 7, 14004}}) {
    doc.Select({{from, 0}, {from + 4, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_NEAR(doc.TableRows[0]->CellRight(1), width, 3);
  }
}

TEST(Paste, ATableThatFitsItsTextFitsThatOfItsPlace) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "large.rtf");
  // The text of the source is 9638 wide. An edge at 9638 fits it and becomes 9072; one at 9708
  // goes beyond it by the 70 of \trgaph and becomes 9142, again 70 beyond. Tables of 10000 and
  // 8000 don't fit the text, and their widths are left alone.
  for (const auto& [edge, there] : {std::pair(9638, 9072), {9708, 9142}, {10000, 10000}, {8000, 8000}}) {
    const std::string rtf = R"({\rtf1\paperw11906\margl1134\margr1134 titre\par\trowd\trgaph70\cellx4000\cellx)" +
                            std::to_string(edge) + R"(\intbl a\cell b\cell\row\pard c\par})";
    SaveFileBytes(name, rtf);
    TDoc source;
    ASSERT_TRUE(source.LoadBytes(rtf));
    source.Select(0, 0, 4, 0);
    // Copied cells and a file inserted whole must be fitted alike, so the same document is also
    // saved and pasted from its name.
    for (const TPasteData& content : {CopySelection(source), {.Source = TPasteData::File, .Text = name}}) {
      TDoc target;
      ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\margl1417\margr1417 a\par\par})"));
      target.SetCaretAt(1, 0);
      Outcome(target, [&] { Paste(target, content); });
      ASSERT_TRUE(target.IsInTable(2));
      EXPECT_EQ(target.GetTableRow(2)->CellRight(1), there);
    }
  }
}

TEST(Paste, CellsThatStayAsTheyWereLookSelectedNoMore) {
  TDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  // Looks at a point a little inside the cell of c, right of its text; any colour but white means
  // that the selection is still drawn there.
  const auto isTinted = [&] {
    const POINT cell = doc.GetLineOrigin(*doc.Pars[3]->Lines[0]);
    return PixelAt(window.Picture, cell.x + 100, cell.y + 5) != 0xFFFFFF;
  };
  // The first paste changes a to x and finds b, c and d as they were; the second finds all four.
  // Cells without a change give no reason to be drawn again by themselves, yet the selection is
  // gone and its tint has to go as well.
  for (const char* pasted : {"only the first one changes", "all are there"}) {
    doc.Select(doc.GetTableRange(0));
    EXPECT_TRUE(isTinted());
    ASSERT_TRUE(Paste(doc, TPasteData::FromText(u"x\tb\nc\td\n")));
    EXPECT_FALSE(isTinted()) << pasted;
  }
}

// The caret is in the heading, but the cells must not look like it: they get the size 22 and the
// left alignment of Normal. The heading, now the last paragraph, keeps its 40 and stays centred.
TEST(Paste, APreparedTableAboveAHeadingLooksLikeText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\fs22 Normal;}{\s1\fs40\qc heading 1;}}\s1\fs40\qc a\par})"));
  Paste(doc, {.Data = R"({\rtf1\trowd\cellx1000\cellx2000\pard\intbl x\cell y\cell\row})", .Prepared = piBlend});
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(0)[cpSize], 22);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  TPar& heading = *doc.Pars[doc.Pars.Count() - 1];
  EXPECT_EQ(heading.GetPlainFormat(0)[cpSize], 40);
  EXPECT_EQ(heading.Format[ppAlignment], paCenter);
}

TEST(Paste, AHeadingAcrossStaysWhereColumnsOrTheirCellsAreMovedOut) {
  const auto row = [](const char* cells) {
    return "\\cellx1000\\cellx2000\\pard\\intbl " + std::string(cells) + "\\row";
  };
  const std::string rtf = "{\\rtf1\\trowd" + row("1\\cell 2\\cell") +
                          "\\trowd\\cellx2000\\pard\\intbl titre\\cell\\row\\trowd" + row("3\\cell 4\\cell") +
                          "\\trowd" + row("5\\cell 6\\cell") + "\\pard fin\\par}";
  // Paragraph 3, the title across both columns, is selected in both cases and neither leaves nor
  // comes along. If the whole second column is moved, the table becomes narrower. If only a part
  // of it is, empty cells stay behind, and 6 keeps its place.
  for (const auto& [pars, moved] : {std::pair(std::vector{1, 3, 6, 9}, "1|/titre|/3|/5|/¶2|/4|/6|/fin¶"),
                                    std::pair(std::vector{1, 3, 6}, "1||/titre|/3||/5|6|/¶2|/4|/fin¶")}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    SelectPars(doc, pars);
    CopySelectionTo(doc, {11, 0}, true);
    EXPECT_EQ(Outline(doc), moved);
  }
}

TEST(Paste, AHeadingThatStandsOverOtherColumnsTooStaysWhenTheyAreMoved) {
  const auto row = [](const char* edges, const char* cells) {
    return "\\trowd" + std::string(edges) + "\\pard\\intbl " + cells + "\\row";
  };
  const char* columns = "\\cellx1000\\cellx2000\\cellx3000";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + row("\\cellx1000\\cellx3000", "1\\cell titre\\cell") +
                            row(columns, "2\\cell 3\\cell 4\\cell") + row(columns, "5\\cell 6\\cell 7\\cell") +
                            row("\\cellx2000\\cellx3000", "somme\\cell 8\\cell") + "\\pard fin\\par" +
                            row("\\cellx1000", "a\\cell") + row("\\cellx1000", "b\\cell") + "\\pard fin\\par}"));
  // Paragraph 1, the title, stands over the second and third columns, of which only the second is
  // moved. It stays over the 4 and 7 that remain, and a copy of it goes along. The moved cells 1,
  // 2, 3, 5 and 6 are left empty, since the row with "somme" isn't part of the selection.
  SelectPars(doc, {0, 1, 3, 4, 7, 8});
  CopySelectionTo(doc, {15, 0}, true);
  // Three rows came beside a table of two, so a third is added with an empty cell below b.
  EXPECT_EQ(Outline(doc), "|titre|/||4|/||7|/somme|8|/fin¶1|titre|a|/2|3|b|/5|6||/fin¶");
}

// The title between the two cells is not in the selection. The copy must still know that a row lay
// between 2 and 4, or 4 would be pasted beside the title instead of beside 3.
TEST(Paste, AColumnKeepsItsRowsRoundATitleAmongThem) {
  const std::string row = "\\trowd\\cellx1000\\cellx2000\\pard\\intbl ";
  const std::string rtf = "{\\rtf1" + row + "1\\cell 2\\cell\\row\\trowd\\cellx2000\\pard\\intbl titre\\cell\\row" +
                          row + "3\\cell 4\\cell\\row\\pard fin\\par}";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(rtf));
  SelectPars(doc, {1, 6});  // as a click above it does
  const TPasteData column = CopySelection(doc);
  EXPECT_EQ(Outcome(doc, [&] { doc.Do.DeleteCells(dcShiftLeft); }), "1|/titre|/3|/fin¶");
  TDoc other;
  ASSERT_TRUE(other.LoadBytes(rtf));
  EXPECT_EQ(Outcome(other, [&] { Paste(other, column); }), "2|1|2|/titre|/4|3|4|/fin¶");
}

// The column of b and d has a title above it in its own table, the other table has none. b must
// begin in the first row there, without leaving a row free for the title, and the third row gets
// an empty cell.
TEST(Paste, AColumnFromBelowATitleBeginsWithTheOtherTable) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx2000\intbl T\cell\row\trowd\cellx1000\cellx2000 a\cell b\cell\row )"
                            R"(c\cell d\cell\row\pard x\par\trowd\cellx1000\cellx2000\intbl 1\cell 2\cell\row )"
                            R"(3\cell 4\cell\row 5\cell 6\cell\row\pard end\par})"));
  SelectPars(doc, {3, 6});
  CopySelectionTo(doc, {9, 0}, true);
  EXPECT_EQ(Outline(doc), "T|/a|/c|/x¶b|1|2|/d|3|4|/|5|6|/end¶");
}

// The first source row has just one cell, the second has two, and the cell X is copied from each.
// Both must count as a single cell that replaces the a at the caret, not as a row that goes above
// it.
TEST(Paste, ACardFromATableOfOneRowTakesThePlaceOfOne) {
  for (const char* row : {"X\\cell\\row", "X\\cell Y\\cell\\row"}) {
    TDoc source, doc;
    ASSERT_TRUE(
        source.LoadBytes("{\\rtf1\\trowd\\cellx900\\cellx1800\\pard\\intbl " + std::string(row) + "\\pard\\par}"));
    source.Select(source.GetCellRange(0));
    const std::string cards = "\\trowd\\cellx900\\cellx1800\\pard\\intbl a\\cell b\\cell\\row";
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + cards + cards + "\\pard fin\\par}"));
    doc.SetCaretAt(3, 0);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), "a|b|/X|b|/fin¶");
  }
}

TEST(Paste, OverPartOfACellWordsAndAnotherCellStayInTheirLine) {
  const std::string rtf = "{\\rtf1\\trowd\\cellx9000\\pard\\intbl un deux trois\\par quatre\\cell\\row\\pard fin\\par}";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1\\trowd\\cellx900\\cellx1800\\pard\\intbl X\\cell Y\\cell\\row\\pard\\par}"));
  source.Select(source.GetCellRange(0));
  // The cell of the target holds two paragraphs. Offsets 3 to 7 are the word "deux", and X takes
  // its place within the line. From (0, 0) to (1, 0) the first paragraph is selected with its
  // mark; X must then get an end of its own, or it would run into "quatre".
  const struct {
    TFragment Selected;
    TPasteData Pasted;
    const char* Result;
  } cases[] = {{MakeParFragment(0, 3, 7), CopySelection(source), "un X trois¶quatre|/fin¶"},
               {MakeFragment(0, 0, 1, 0), TPasteData::FromText(u"X"), "X¶quatre|/fin¶"},
               {MakeFragment(0, 0, 1, 0), CopySelection(source), "X¶quatre|/fin¶"}};
  for (const auto& [selected, pasted, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    doc.Select(selected);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, pasted); }), result);
  }
}

TEST(Paste, OverLinesOfACellNothingIsLostAndNoEmptyOneStays) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      "{\\rtf1 P\\par\\trowd\\cellx900\\cellx1800\\pard\\intbl X\\par Y\\cell Z\\cell\\row\\pard\\par}"));
  // Selects in the same source again for each copy. That is possible since each TPasteData is made
  // before the next selection.
  const auto copy = [&](const TFragment& range, TPasteMode mode = pmPaste) {
    source.Select(range);
    TPasteData data = CopySelection(source);
    data.Mode = mode;
    return data;
  };
  const TPasteData line = copy(source.GetParRange(0)), cell = copy(source.GetCellRange(1)),
                   plainCell = copy(source.GetCellRange(1), pmCurrentFormat),
                   page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>P</p><p>Q</p>"};
  // Offsets 0 to 2 are "a " without its mark, and (1, 0) includes it; a cell of two lines gives
  // the same outline for both. A pasted "P" with its own mark must not leave an empty line before
  // b, and from the end of "a " the page starts a new line.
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
    // The caret is put at the end of the selection. For the last case, which selects nothing, this
    // is the place of the paste.
    doc.Caret = selected.End;
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, pasted); }), result);
  }
}

TEST(Paste, RowsAndSectionsThatArePastedOverGoFirst) {
  // The selection goes from the table through "milieu" up to the start of "fin". The table has to
  // be removed before the text comes, or x would land in its first cell.
  TDoc doc;
  Build(doc, "a|b|/milieu¶fin¶");
  doc.Select(0, 0, 4, 0);
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromRtf("{\\rtf1 x\\par}")); }), "x¶fin¶");
  EXPECT_FALSE(doc.IsInTable(0));

  // In the first case one row is replaced by one. In the second the selection begins behind the
  // "u" of "un" and takes the whole table with it, so the pasted row needs a new table below that
  // rest.
  const std::tuple<const char*, TFragment, const char*> places[] = {
      {"a|b|/c|d|/¶", MakeFragment(3, 0, 6, 0), "a|b|/3|4|/¶"},
      {"un¶a|b|/c|d|/fin¶", MakeFragment(0, 1, 7, 0), "u¶3|4|/fin¶"}};
  for (const auto& [before, selected, after] : places) {
    TDoc source, votes;
    Build(source, "1|2|/3|4|/¶");
    Build(votes, before);
    source.Select(3, 0, 6, 0);
    votes.SelectRanges(selected);
    EXPECT_EQ(Outcome(votes, [&] { Paste(votes, CopySelection(source)); }), after);
  }

  const std::string sections = "{\\rtf1{\\header h\\par}un\\sect{\\header i\\par}deux\\par}";
  TDoc other;
  ASSERT_TRUE(other.LoadBytes(sections));
  // Selected are the n, the section end and the d. The old section end must go and that of the
  // copy come, so that one § is left, with "eux" as what remains of the second paragraph.
  other.Select(0, 1, 1, 1);
  EXPECT_EQ(Outcome(other, [&] { Paste(other, TPasteData::FromRtf(sections)); }), "u¶un§deux¶eux¶");
}

TEST(Paste, FromTheEndOfAHeadingNoEmptyOneComesIntoACell) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard a\par)"
                            R"(\trowd\cellx2000\pard\intbl x\cell\row\pard b\par})"));
  // The selection begins behind T, so the heading gives nothing but its mark. Pasted behind x,
  // this ends the paragraph of x, and a follows as the last one of the cell, without an empty
  // heading between them.
  doc.Select(0, 1, 1, 1);
  const TPasteData copy = CopySelection(doc);
  doc.SetCaretAt(2, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(doc.Pars[2]->GetChar(0), u'x');
  EXPECT_EQ(doc.Pars[3]->GetChar(0), u'a');
  EXPECT_FALSE(doc.Pars[3]->GetStyle()->IsHeading());
  // Paragraph 4 is the row end, which shows that the cell got just one paragraph more.
  EXPECT_TRUE(doc.IsRowEnd(4));
}

// The second cell has no visible text, only the field of an index entry, and must not be taken for
// empty. Two fields are counted afterwards, the one that was there and its copy.
TEST(Paste, ACellThatHoldsOnlyAnIndexEntryBringsIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx900\cellx1800\pard\intbl a\cell{\xe{b}}\cell\row\pard c\par})"));
  SelectPars(doc, {0, 1});
  const TPasteData copy = CopySelection(doc);
  doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(doc.CollectFields(doc.GetMainTextRange(), fkField, ftXE).Count(), 2);
}

// The copied text has a size of 20 and takes the 30 of the empty cells it fills. The note comes
// with 16, which isn't that of the cell text, and must not be changed along with it.
TEST(Paste, NotesOfCellsFromOtherProgramsKeepTheirSize) {
  const std::string row = R"(\trowd\cellx900\cellx1800\pard\intbl )";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1" + row + R"(\fs30 a\cell b\cell\row)" + row + R"(\cell\cell\row\pard c\par})"));
  doc.SetCaretAt(3, 0);
  const std::string note = R"({\super\chftn{\footnote\pard\fs16 note}})";
  ASSERT_TRUE(Paste(doc, {.Data = "{\\rtf1" + row + R"(\fs20 d\cell e)" + note + R"(\cell\row})"}));
  EXPECT_EQ(doc.Pars[3]->GetPlainFormat(1)[cpSize], 30);
  const int last = doc.GetStoryRange(stFootnotes).Start.Par;
  EXPECT_EQ(doc.Pars[last]->GetPlainFormat(doc.GetParLength(last) - 1)[cpSize], 16);
}

// A column of numbers has no letters, and is no empty one.
TEST(Paste, AColumnComesInFrontOfNumbers) {
  TDoc doc;
  std::string rtf = R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  for (const char* word : {"a", "b"})
    rtf += R"(\trowd\cellx900\cellx1800\cellx2700\pard\intbl\ls1\cell\pard\intbl )" + std::string(word) +
           R"(\cell\pard\intbl c\cell\row)";
  ASSERT_TRUE(doc.LoadBytes(rtf + "\\pard fin\\par}"));
  // The cells in front of a and b have no text, only a number. Other empty columns are filled from
  // the caret, as CellsGoIntoTheEmptyOnesThatWaitForThem shows, but here the copy must become a
  // new column in front.
  SelectPars(doc, {1, 5});
  const TPasteData copy = CopySelection(doc);
  doc.Selection.Reset();
  doc.SetCaretAt(0, 0);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(Outline(doc), "a||a|c|/b||b|c|/fin¶");
  // The numbered cells have moved on by one column, to paragraphs 1 and 6, and are still in their
  // list.
  EXPECT_TRUE(doc.Pars[1]->GetList() && doc.Pars[6]->GetList());
}

// What names objects comes anew for each cell; notes stand in the order of their references.
TEST(Paste, CellsBringTheirNotesBetweenThoseOfOthers) {
  // Gives a cell whose note has the same letter as its text, so that the order of the notes can be
  // read from the cells they belong to.
  const auto cell = [](const std::string& text) {
    return text + R"({\super\chftn}{\footnote\pard {\super\chftn} )" + text + R"(}\cell )";
  };
  const std::string row = R"(\trowd\cellx900\cellx1800\cellx2700\pard\intbl )";
  const std::string rtf = R"({\rtf1 )" + row + cell("a") + cell("b") + R"(c\cell\row )" + row + cell("d") + cell("e") +
                          R"(f\cell\row\pard end\par})";
  // Paragraphs 0, 1, 4 and 5 are a, b, d and e with a note each; c and f have none. With a and d
  // in front of c, the rows read a, b, a, c and d, e, d, f, and the notes abaded. Where cells are
  // replaced, their notes go too: a and d over b and e leave aadd.
  const struct {
    std::vector<int> Copied, Over;  // paragraphs; in front of one, or in the place of several
    std::string Notes;
  } cases[] = {
      {{0, 4}, {2}, "abaded"}, {{1, 5}, {0}, "babede"}, {{0}, {1, 2, 5, 6}, "aaadaa"}, {{0, 4}, {1, 5}, "aadd"}};
  for (const auto& [copied, over, notes] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    SelectPars(doc, copied);
    const TPasteData data = CopySelection(doc);
    if (over.size() > 1) {
      SelectPars(doc, over);
    } else {
      doc.Selection.Reset();
      doc.SetCaretAt(over[0], 0);
    }
    Outcome(doc, [&] { Paste(doc, data); });
    std::u16string shown;
    // A note begins with its number and a space, so the character behind the first space is its
    // letter. They are put together in the order in which the notes are stored.
    for (int par = doc.GetStoryStart(stFootnotes); par <= doc.GetStoryEnd(stFootnotes); par++)
      shown += doc.Pars[par]->GetText().substr(doc.Pars[par]->GetText().find(u' ') + 1, 1);
    EXPECT_EQ(WideToUtf8(shown), notes);
  }
}
