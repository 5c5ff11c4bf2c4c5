// Values with tabs, as spreadsheets give them.
#include "editing/pages/SectionHeaders.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Copy.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

// The lines are dealt out one cell after another, row by row. Two lines go into four cells exactly
// twice, so they repeat. With three lines the fourth cell would start a round that can't be
// finished, so it keeps its 4.
TEST(Paste, ValuesAreRepeatedOnlyWhereTheyFillTheCellsEvenly) {
  for (const auto& [text, result] : {std::pair(u"a\r\nb", "a|b|/a|b|/end¶"), {u"a\r\nb\r\nc", "a|b|/c|4|/end¶"}}) {
    TDoc doc;
    Build(doc, "1|2|/3|4|/end¶");
    // The end of a row counts as a paragraph of its own: 0 and 1 are the cells of the first row, 2
    // is its end, and the second row starts at 3.
    SelectPars(doc, {0, 1, 3, 4});
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(text)); }), result);
  }
}

// In Letters, paragraphs 1, 5 and 9 are b, e and h, the middle column. Pasted over the selected 2,
// this column goes in before that cell, and the third value gets a new row whose other cells are
// empty. A single copied cell, as 5 is, replaces the selected text instead.
TEST(Paste, TextSelectedByTabStandsForItsCell) {
  const std::pair<std::vector<int>, const char*> cases[] = {{{1, 5, 9}, "1|b|2|/3|e|4|/|h||/end¶"},
                                                            {{5}, "1|e|/3|4|/end¶"}};
  for (const auto& [copied, result] : cases) {
    TDoc source, target;
    Build(source, Letters);
    Build(target, Digits);
    SelectPars(source, copied);
    // This selects the one character of paragraph 1 rather than the cell as SelectPars would.
    target.Selection = MakeParFragment(1, 0, 1);
    target.Caret = {1, 0};
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), result);
  }
}

// The text and the RTF hold the same two rows of two values and must give the same result, so both
// go through the same steps.
TEST(Paste, ValuesWithTabsFillCellsAndCellsGiveThem) {
  for (const TPasteData& data :
       {TPasteData::FromText(u"x\ty\r\nz\tw\r\n"), TPasteData::FromRtf("{\\rtf1 x\\tab y\\par z\\tab w}")}) {
    TDoc doc;
    Build(doc, Letters);
    SelectPars(doc, {1, 2, 5, 6});
    EXPECT_EQ(CopySelectionAsText(doc), u"b\tc\r\ne\tf\r\n");
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), "a|x|y|/d|z|w|/g|h|i|/end¶");
    // The first paste is still in the document here. Paragraphs 8 and 9 are g and h: x and y
    // replace them, i stays, and z and w get a new row with an empty third cell.
    SelectPars(doc, {8, 9});
    Paste(doc, data);
    EXPECT_EQ(Outline(doc), "a|x|y|/d|z|w|/x|y|i|/z|w||/end¶") << "more values than cells go on beside and below";
  }
}

// A quote at the start of a value opens it and, inside, two quotes stand for one, while line ends
// become paragraphs and tabs stay tabs. This holds only if the closing quote is followed by a tab
// or a line end. In the second case z or u follows it, so the quotes are plain characters and the
// line end divides rows.
TEST(Paste, AValueInQuotesMayHaveSeveralLines) {
  const std::pair<std::u16string, std::string> cases[] = {
      {u"x\t\"y\nz\"\r\n\"\"\"u\"\"\r\n\tv\"\tw\r\n", "x|y¶z|c|/\"u\"¶*v|w|f|/g|h|i|/end¶"},
      {u"x\t\"y\n\"z\"u\tw", "x|\"y|c|/\"z\"u|w|f|/g|h|i|/end¶"}};  // these don't match
  for (const auto& [text, expected] : cases) {
    TDoc doc;
    Build(doc, Letters);
    SelectPars(doc, {0, 1, 4, 5});
    Paste(doc, TPasteData::FromText(text));
    EXPECT_EQ(Outline(doc), expected);
  }
}

// The table is a form: its lines, widths and colours stay as they are.
TEST(Paste, CellsOfASpreadsheetFillTheCellsThatAreThere) {
  const std::string table =
      "<table border=0><tr><td width=9>x</td><td bgcolor=red>y</td></tr><tr><td>z</td><td>w</td></tr></table>";
  // StartHTML is the offset at which the page begins: 14 is the length of that header line with
  // its line end. Whoever lengthens the header must change the number too. The four sources carry
  // the same two rows of two, the last one without a final line end.
  const TPasteData copied[] = {
      {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + table},
      {.Data =
           R"({\rtf1\trowd\cellx90\cellx99\intbl x\cell y\cell\row\trowd\cellx90\cellx99 z\cell w\cell\row\pard\par})"},
      TPasteData::FromText(u"x\ty\nz\tw\n"),
      TPasteData::FromText(u"x\ty\r\nz\tw")};
  for (const TPasteData& data : copied) {
    // With no selection only the caret in cell 1 gives the place. With {1, 2} just the first row
    // is selected, yet z and w still go into the empty cells below it, so all three give one
    // result.
    for (const std::vector<int>& selected : {std::vector<int>{}, {1, 2, 5, 6}, {1, 2}}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(
          R"({\rtf1\trowd\clbrdrt\brdrdot\brdrw20\clcbpat1\cellx900\cellx2000\cellx3000\intbl a\cell\cell\cell\row)"
          R"(\cell\cell\cell\row\pard end\par})"));
      // The cells are copied by value. Keeping the row pointers would compare the rows with
      // themselves after the paste.
      const auto formats = [&] {
        std::vector<std::vector<TTableCell>> all;
        for (const TTableRow* row : doc.GetTableRows(0)) all.push_back(row->Cells);
        return all;
      };
      const auto before = formats();
      doc.Caret = {1, 0};
      if (!selected.empty()) SelectPars(doc, selected);
      EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), "a|x|y|/|z|w|/end¶") << data.Data << selected.size();
      EXPECT_TRUE(formats() == before);
    }
  }
}

// The caret is in the last cell of the middle row, so 2 and 4 need a fourth column. The row above
// the caret gets an empty cell for it as well, which keeps the rows equally long.
TEST(Paste, ColumnsThatValuesAddGoThroughTheTable) {
  TDoc doc;
  Build(doc, "a|b||/c|d||/e|f||/end¶");
  doc.Caret = {6, 0};
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(u"1\t2\n3\t4\n")); }), "a|b|||/c|d|1|2|/e|f|3|4|/end¶");
}

// Where nothing is selected, text is replaced by none of another program.
TEST(Paste, RowsOfASpreadsheetAreNewOnesWhereThereIsText) {
  // Paragraph 5 is e, in the middle of a row. Full rows go in above that row. A row of two starts
  // in the column of the caret, so its first cell is empty. A single value is no row: it goes into
  // the text, with a space before e. Paragraphs 7 and 11 are row ends, where new rows follow
  // behind and start in the first column.
  const auto page = [](const std::string& table) {
    return TPasteData{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table>" + table + "</table>"};
  };
  const std::tuple<TPasteData, int, const char*> cases[] = {
      {page("<tr><td>x<td>y<td>z<tr><td>u<td>v<td>w"), 5, "a|b|c|/x|y|z|/u|v|w|/d|e|f|/g|h|i|/end¶"},
      {TPasteData::FromText(u"x\ty\tz\r\nu\tv\tw\r\n"), 5, "a|b|c|/x|y|z|/u|v|w|/d|e|f|/g|h|i|/end¶"},
      {page("<tr><td>x<td>y"), 5, "a|b|c|/|x|y|/d|e|f|/g|h|i|/end¶"},
      {page("<tr><td>x"), 5, "a|b|c|/d|x e|f|/g|h|i|/end¶"},
      {page("<tr><td>x<td>y<td>z"), 7, "a|b|c|/d|e|f|/x|y|z|/g|h|i|/end¶"},  // behind a row
      {TPasteData::FromText(u"x\ty\r\nu\tv\r\n"), 11, "a|b|c|/d|e|f|/g|h|i|/x|y||/u|v||/end¶"}};
  for (const auto& [data, caret, expected] : cases) {
    TDoc doc;
    Build(doc, Letters);
    doc.Caret = {caret, 0};
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), expected);
    // New rows must share the right edge of the table, also where they got fewer values than it
    // has columns.
    for (const TTableRow* row : doc.GetTableRows(0)) EXPECT_EQ(row->CellRight(2), 420);
  }
}

// Three rows meet two empty ones. The first two fill these, and only z and 3 need a new row, which
// goes in before T and not at the end of the table.
TEST(Paste, RowsOfASpreadsheetFillTheEmptyOnesOfAFormFirst) {
  TDoc doc;
  Build(doc, "h|k|/||/||/T|9|/end¶");
  doc.Caret = {3, 0};
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(u"x\t1\ny\t2\nz\t3\n")); }),
            "h|k|/x|1|/y|2|/z|3|/T|9|/end¶");
}

// In each of these cells the values become text: a paragraph for each row, with a tab between
// values. The paragraphs go before or behind the text that is there, depending on the caret, and
// an empty cell gets no empty paragraph besides them.
TEST(Paste, ASpreadsheetBecomesLinesInTheBoxForAnAnswer) {
  // Both sources end in u*v: the cell over two columns gives one tab, not two, and the empty value
  // behind the last tab of the text leaves none behind.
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
      EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), result);
    }
  }
}

// Three rows come from one empty row. A height of 1500 is divided into 500 for each. A height of
// 400 isn't divided into 133: the new rows each have the full 400.
TEST(Paste, ValuesShareTheHeightOfARowToWriteIn) {
  for (const auto& [height, expected] : {std::pair{1500, 500}, {400, 400}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\trrh)" +
                              std::to_string(height) + R"(\cell\cell\row\pard end\par})"));
    doc.SetCaretAt(3, 0);
    Paste(doc, TPasteData::FromText(u"x\ty\r\nz\tw\r\nu\tv\r\n"));
    // The heights are read by row number, so the test stops here unless rows 1 to 3 exist.
    ASSERT_EQ(Outline(doc), "a|b|/x|y|/z|w|/u|v|/end¶");
    for (int row = 1; row < 4; row++) EXPECT_EQ(doc.GetTableRows(0)[row]->Height, expected);
  }
}

// The first line has one tab and the second two, as a spans two columns. Both amounts must still
// end at the same place, so the only stop of the first line equals the second stop of the other.
TEST(Paste, AmountsStandUnderEachOtherInTheBoxForAnAnswer) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\trrh1400\cellx9000\intbl\cell\row\pard end\par})"));
  Paste(doc, {.Source = TPasteData::Html,
              .Data = "StartHTML:14\r\n<table><tr><td colspan=2>a<td align=right>18 450,00"
                      "<tr><td>b<td>c<td align=right>7,00</table>"});
  EXPECT_EQ(Outline(doc), "a*18 450,00¶b*c*7,00|/end¶");
  // A paragraph holds only the key of its tab stops, and TabManager gives the table for it.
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
  // The second cell of the rows decides. Where it is empty and says nothing, the right alignment
  // of the copied numbers stays. Where it is centred, they are centred. Where the row below holds
  // a 3 at the left, they follow that.
  for (const auto& [cells, alignment] : {std::pair{R"(\cell\cell\row \cell\cell\row)", paRight},
                                         {R"(\cell\qc\cell\row\ql\cell\qc\cell\row)", paCenter},
                                         {R"(\cell\cell\row z\cell 3\cell\row)", paLeft}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1\trowd\cellx900\cellx1800\intbl a\cell b\cell\row )") + cells +
                              R"(\pard end\par})"));
    doc.SetCaretAt(3, 0);
    Paste(doc, {.Source = TPasteData::Html,
                .Data = "StartHTML:14\r\n<table><tr><td>x<td align=right>1<tr><td>y<td align=right>2</table>"});
    // Only the beginning is compared, since the row with z and 3 stays behind the new ones in the
    // last case. Paragraphs 4 and 7 are then the numbers 1 and 2.
    ASSERT_TRUE(Outline(doc).starts_with("a|b|/x|1|/y|2|/")) << Outline(doc);
    for (const int par : {4, 7}) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], alignment);
  }
}

// At the end of a heading they look like the rows below it, or as they came.
TEST(Paste, RowsOfOtherProgramsAreNoHeadings) {
  // Paragraph 2 is the end of the heading row, so the new rows go in behind it. They must not take
  // over its repetition, shading or centring. With a row below, the numbers are at the right as
  // its 3 is; without one they keep the alignment from the page.
  for (const std::string below : {R"(\trowd\cellx900\cellx1800\pard\intbl z\cell\qr 3\cell\row)", ""}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\colortbl;\red9\green9\blue9;}\trowd\trhdr\clcbpat1\cellx900\clcbpat1\cellx1800)"
                      R"(\pard\intbl\qc a\cell b\cell\row)" +
                      below + R"(\pard end\par})"));
    doc.SetCaretAt(2, 0);
    const std::string row = "<tr><td>x<td align=right>1";
    Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table>" + row + row}); });
    ASSERT_TRUE(Outline(doc).starts_with("a|b|/x|1|/x|1|/")) << Outline(doc);
    // Paragraphs 3 and 6 are the first cells of the two new rows, and the ones after them the
    // numbers.
    for (const int par : {3, 6}) {
      EXPECT_FALSE(doc.GetTableRow(par)->HeaderRow);
      EXPECT_EQ(doc.GetTableRow(par)->Cells[0].Shading, AutoColor);
      EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paLeft);
      EXPECT_EQ(doc.Pars[par + 1]->Format[ppAlignment], paRight);
    }
  }
}

// Of text that is there, only what was selected is replaced.
TEST(Paste, RowsOfASpreadsheetReplaceNoOtherTextThanTheSelected) {
  // A selection inside one cell replaces nothing when rows are pasted: d stays and the rows go in
  // above it. Selected cells are replaced, and what goes beyond them fills empty cells or gets new
  // rows. In the last case the cells beside b are empty and take z and w, but the 3 beside c is
  // text, so u and v get a row of their own.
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
    // This narrows the selection from the cell to its one character.
    if (selected.size() == 1) doc.Selection = MakeParFragment(selected[0], 0, 1);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(copied)); }), result);
  }
}

// Without a line end, x and y fill cells only if there are two empty ones from the caret on, or
// two selected ones. Otherwise they stay one text with a tab in it, as where c already stands in
// the second cell. Nothing is added to the table.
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
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(u"x\ty")); }), result);
  }
}

TEST(Paste, ValuesThatFillATableTakeItsFont) {
  // Sizes are in half points: \fs18 is 9 points, and 14 points are 28. If the copied values agree
  // in font and size, they take those of the table. If one has a size of its own, here 20 points,
  // the copied fonts mean something and are kept for the first value too. Bold is kept in both
  // cases.
  for (const auto& [own, size] : {std::pair{"", 18}, {" style='font-size:20pt'", 28}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}}\trowd\cellx2000\cellx4000\intbl)"
                              R"(\f1\fs18 a\cell\cell\row b\cell\cell\row\pard\par})"));
    const TCharFormat there = doc.GetCharFormatAtOffset(0, 1);
    doc.SetCaretAt(1, 0);
    Paste(doc, {.Source = TPasteData::Html,
                .Data = std::string("StartHTML:14\r\n<table><tr style='font:14pt Courier New'><td><b>1</b>"
                                    "<tr style='font:14pt Courier New'><td") +
                        own + ">2</table>"});
    const TCharFormat format = doc.Pars[1]->GetPlainFormat(1);
    EXPECT_EQ(format[cpFont] == there[cpFont], size == 18);
    EXPECT_EQ(format[cpSize], size);
    EXPECT_EQ(format[cpBold], 1);
  }
}

TEST(Paste, ValuesAreAsBoldAsTheirPlace) {
  // Paragraphs 0 and 2 are the two cells, with a row end between them. Each value follows its own
  // place: the bold of 12,00 doesn't spread to a plain or empty cell below it.
  for (const auto& [second, bold] : {std::pair{"{\\b 5,60}", 1}, {"5,60", 0}, {"", 0}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\trowd\\cellx2000\\intbl{\\b 12,00}\\cell\\row " + std::string(second) +
                              "\\cell\\row\\pard\\par}"));
    SelectPars(doc, {0, 2});
    Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>13,00<tr><td>5,90</table>"});
    EXPECT_EQ(Outline(doc), "13,00|/5,90|/¶");
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpBold], 1);
    EXPECT_EQ(doc.Pars[2]->GetPlainFormat(1)[cpBold], bold);
  }
  // An empty cell can be bold too: \b is still in force at the second \cell, so the amount beside
  // Total becomes bold.
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\trowd\\cellx2000\\cellx4000\\intbl\\b Total\\cell\\cell\\row\\pard\\par}"));
  doc.SetCaretAt(1, 0);
  Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<table><tr><td>13,00</table>"});
  EXPECT_EQ(Outline(doc), "Total|13,00|/¶");
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpBold], 1);
}

// A spreadsheet says nothing of fonts and colours; each column here has its own.
TEST(Paste, ValuesTakeFontSizeAndColourOfEachCell) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red200\green0\blue0;}\trowd\cellx2000)"
                    R"(\cellx4000\pard\intbl\f0\fs18 a\cell\f1\fs30\cf1 b\cell\row\pard\plain end\par})"));
  // The format has to be read before the paste replaces the b that carries it.
  const TCharFormat before = doc.Pars[1]->GetPlainFormat(1);
  doc.Selection.Reset();
  for (const int cell : {0, 1}) doc.Selection.Gather(doc.GetParRange(cell));
  doc.Caret = {0, 0};
  ASSERT_TRUE(
      Paste(doc, {.Data = R"({\rtf\ansi\trowd\cellx1000\cellx2000\pard\plain\intbl 1\cell 2\cell\row\pard\plain})"}));
  EXPECT_EQ(Outline(doc), "1|2|/end¶");
  const TCharFormat after = doc.Pars[1]->GetPlainFormat(1);
  for (const TCharProp prop : {cpFont, cpSize, cpColor}) EXPECT_EQ(after[prop], before[prop]) << prop;
}
