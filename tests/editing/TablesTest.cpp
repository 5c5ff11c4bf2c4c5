// Tables are made, changed and taken apart; each change is undone and redone exactly.
#include <gtest/gtest.h>

#include <random>

#include "document/model/FieldTypes.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableProps.h"
#include "editing/tables/TableSelection.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/EditOptions.h"
#include "tests/editing/TestDoc.h"
#include "tests/editing/UndoneDoc.h"

namespace {

// Collects characters into the last part and opens a new part at a separator, so the result has
// one part more than there are separators. An empty text gives one empty part, which lets callers
// use parts[0] and back() unchecked: "|b|" cut at '|' gives "", "b" and "".
std::vector<std::string> Cut(const std::string& text, char separator) {
  std::vector<std::string> parts(1);
  for (const char c : text) {
    if (c == separator)
      parts.emplace_back();
    else
      parts.back().push_back(c);
  }
  return parts;
}

// Written as "a|b,c/d|^/end.": "/" ends a row, "|" a cell, "," a paragraph in a cell; "^" continues the cell above,
// and what ends with "." is an ordinary paragraph. A cell is 1000 twips wide, unless ":width" follows its text.
struct TTableDoc : TTestDoc {
  // The sketch is read by nested cuts: rows at '/', cells at '|', the width at ':', paragraphs at
  // ','. The "/." added here makes an empty closing paragraph, so "a|b/c|d" becomes paragraphs 0
  // (a), 1 (b), 2 (row end), 3 (c), 4 (d), 5 (row end) and 6 (empty). Tests rely on this numbering
  // when they name a paragraph.
  explicit TTableDoc(const std::string& sketch) {
    TDocBuilder builder(*this);
    TTableRow* above = nullptr;
    for (const std::string& line : Cut(sketch + "/.", '/')) {
      // Only the last character of a line decides between paragraph and row, so a row whose last
      // cell ends with "." can't be written. Separators such as ';', ',' or a tab stay plain text
      // in an ordinary paragraph, since only rows are cut further.
      if (line.ends_with('.')) {
        builder.Par(Utf8ToWide(line.substr(0, line.size() - 1)));
        continue;
      }
      TTableRow* row = TableRows.Add(std::make_unique<TTableRow>());
      for (const std::string& cell : Cut(line, '|')) {
        const std::vector<std::string> parts = Cut(cell, ':');
        // Right edges are counted from the start of the row, not from the cell.
        // CellLeft(CellCount()) is the place where the next cell begins, so "a:500|b" from 0 gives
        // the edges 500 and 1500.
        const int32_t right = row->CellLeft(row->CellCount()) + (parts.size() > 1 ? std::stoi(parts[1]) : 1000);
        row->Cells.push_back({.RightEdge = right, .VMerged = parts[0] == "^"});
        if (parts[0] == "^") {
          // The cell above is found by its right edge, not by its number, so rows with different
          // counts of cells can be merged. A "^" therefore needs a row above it with a cell that
          // ends at the same place; in the first row above is still null.
          TTableCell& top = above->Cells[static_cast<size_t>(above->FindColumn(right))];
          // Only the topmost cell may carry VMergeFirst. In "a/^/^" the second row marks a; the
          // third finds the second row's cell already VMerged and leaves it as a continuation.
          if (!top.VMerged) top.VMerged = top.VMergeFirst = true;
        }
        // A continuation gets one empty paragraph, since its text belongs to the cell at the top.
        // The last paragraph of a cell is not closed by Par() but by the cell end, which is why
        // the loop stops one short.
        const std::vector<std::string> pars = Cut(parts[0] == "^" ? "" : parts[0], ',');
        for (size_t i = 0; i + 1 < pars.size(); i++) builder.Par(Utf8ToWide(pars[i]), {{ppInTable, 1}});
        builder.Text(Utf8ToWide(pars.back())).Tag(tkCellEnd).Close({{ppInTable, 1}});
      }
      // The end of a row is a paragraph of its own, and its tag holds the handle that leads from
      // the text to the row's format. It must follow the cells of its row.
      builder.Tag(tkRowEnd, row->Handle()).Close({{ppInTable, 1}});
      above = row;
    }
    // Rows and paragraphs were put in directly, so the document is told of its new structure
    // before a test asks it about tables or cells.
    StructureChanged();
  }

  // The reverse of the constructor. GetStoryEnd gives the number of the last paragraph, so the
  // loop leaves out the empty closing one, and the final substr drops the "/" of the last line. An
  // unchanged document thus gives back the text it was made from, which lets expected results be
  // written as sketches.
  std::string Sketch() {
    std::string text;
    for (int par = 0; par < GetStoryEnd(stMainText); par++) {
      const std::u16string own = Pars[par]->GetText();
      text += IsVMergeContinuation(par) ? "^" : "";
      text += WideToUtf8(own.substr(0, own.size() - 1));
      int32_t left = 0, right = 0;
      // Widths are written only where they differ from the 1000 twips that the constructor
      // assumes. A cell of 667 twips ends with ":667", and only its last paragraph, the one with
      // the cell end, carries the width.
      if (own.back() == scCellEnd && GetCellExtent(par, left, right) && right - left != 1000)
        text += ":" + std::to_string(right - left);
      // The order of the tests matters. A row end is recognized first, then text outside of
      // tables, then a paragraph inside a cell. What remains is a cell end, which gets a "|"
      // unless the row end follows, for that writes the "/".
      text += own.back() == scRowEnd   ? "/"
              : !IsInTable(par)        ? "./"
              : own.back() == scParEnd ? ","
              : IsRowEnd(par + 1)      ? ""
                                       : "|";
    }
    return text.substr(0, text.size() - 1);
  }

  // Two digits for each cell, its row and its place in it; one cell without a "*" only gets the caret.
  void Choose(const std::string& cells) {
    // Rows are counted in the first table of the document, wherever it begins; there must be one,
    // or the search would run past the text. The place in a row may equal the number of its cells:
    // "02" in a row of two cells means the end of that row.
    int first = 0;
    while (!IsInTable(first)) first++;
    TCompoundFragment chosen;
    for (const std::string& cell : Cut(cells, ' ')) {
      chosen.Gather(GetCellRangeByIndex(GetTable(first).Rows[static_cast<size_t>(cell[0] - '0')].First, cell[1] - '0'));
    }
    Caret = chosen[0].Start;
    // The length of the string decides, not the number of cells: "00" has two characters and
    // leaves just a caret, "00*" selects the same cell. The star itself is not read, since only
    // the first two characters of a part are used.
    Selection = cells.size() == 2 ? TCompoundFragment() : chosen;
    SelectionChanged();
  }

  // Copies the formats instead of handing out the rows, so a result taken before a change isn't
  // altered by it. It goes by paragraphs and not by tables, so after a split the rows of both
  // halves stand in one list.
  std::vector<TRowFormat> Formats() {
    std::vector<TRowFormat> rows;
    for (int par = 0; par < Pars.Count(); par++) {
      if (IsRowEnd(par)) rows.push_back(*GetTableRow(par));
    }
    return rows;
  }
  // The dump and the row formats are compared together: an undo that restored the text but forgot
  // an edge, a border or a height would otherwise go unnoticed where the dump alone doesn't show
  // it.
  auto State() { return std::pair(DumpDocument(*this), Formats()); }
  // GetParLength counts the mark at the end of the paragraph, hence the one that is taken off. An
  // empty paragraph has the length 1 and gives "".
  std::string CaretText() {
    return WideToUtf8(Pars[Caret.Par]->GetText().substr(0, static_cast<size_t>(GetParLength(Caret.Par) - 1)));
  }
};

// Takes the place of the host as long as it lives, and answers a message at once with 1 while
// keeping its text. Declared before the document in a test, it is destroyed after it, so the
// document doesn't outlive the host it reports to.
struct TMessages : THost {
  TMessages() { SetHost(this); }
  ~TMessages() override { SetHost(nullptr); }
  int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override {
    return Shown.emplace_back(text), 1;
  }
  std::vector<std::string> Shown;
};

// Stands for a click on the marker between two columns: x is the edge in twips, and the table is
// the one at paragraph 0, so the sketch must begin with a table.
void ColumnAt(TTableDoc& doc, int32_t x) {
  doc.Do.InsertAtTableMarker(0, {.Kind = TTableInsertMarker::Column, .Edge = x});
}

}  // namespace

// One sketch, one choice of cells, one command and the sketch expected afterwards make a case. The
// cases hold the arithmetic of the grid: in "a|b:500/c:1500" a column left of b gets b's 500
// twips, and the wide cell below grows from 1500 to 2000 so that both rows still end together.
TEST(Tables, GridChanges) {
  using D = TTableDoc;
  // Shared widths are rounded so that nothing is lost: 200 + 300 + 1500 = 2000 becomes 667, 666
  // and 667, and a cell of 1000 split in three becomes 334, 333 and 333. Paragraphs are shared out
  // in order: five over two cells give three and two. Merging leaves out empty cells, so a, b, c
  // and "" become "a,b,c".
  const struct {
    const char *Before, *Cells;
    // The lambdas in the table capture nothing and so turn into plain function pointers. A case
    // that needs a value of its own has to write it in the lambda.
    void (*Change)(TTableDoc&);
    const char* After;
  } cases[] = {
      {"a/b/c", "00 10", [](D& d) { d.Do.InsertRows(true); }, "//a/b/c"},
      {"a/b/c", "00 20", [](D& d) { d.Do.InsertRows(true); }, "/a/b//c"},
      {"a|b/^|c", "01", [](D& d) { d.Do.InsertRows(false); }, "a|b/^|/^|c"},
      {"a|b/^|c", "11", [](D& d) { d.Do.InsertRows(false); }, "a|b/^|c/^|"},
      {"a|b/^|c", "01", [](D& d) { d.Do.InsertRows(true); }, "a|/^|b/^|c"},
      {"a|b/^|c", "00", [](D& d) { d.Do.InsertRows(true); }, "|/a|b/^|c"},
      {"a|b", "01", [](D& d) { d.Do.NextCell(); }, "a|b/|"},
      {"a/b", "00",
       [](D& d) { d.Do.InsertAtTableMarker(0, {.Kind = TTableInsertMarker::Row, .TableRow = d.GetTableRow(2)}); },
       "a//b"},
      {"a|b:500/c:1500", "01", [](D& d) { d.Do.InsertColumns(true); }, "a|:500|b:500/c:2000"},
      {"a|b|c/d:3000", "00 01", [](D& d) { d.Do.InsertColumns(false); }, "a|b|||c/d:5000"},
      {"a|b/c|d", "00 01", [](D& d) { d.Do.InsertColumns(false); }, "a|b||/c|d||"},
      {"a|b/c|d", "02", [](D& d) { d.Do.InsertColumns(true); }, "a|b|/c|d|"},
      {"a|b:500/c:1500", "00", [](D& d) { ColumnAt(d, 1000); }, "a|:500|b:500/c:2000"},
      {"a:900|b:900|c/d:900|e:900|f", "00 01 10 11", [](D& d) { ColumnAt(d, 900); },
       "a:600|:600|b:600|c/d:600|:600|e:600|f"},
      {"a/^", "00", [](D& d) { ColumnAt(d, 1000); }, "a|"},
      {"a/^", "00", [](D& d) { d.Do.InsertColumns(false); }, "a|"},
      {"a|b/c|d", "01", [](D& d) { d.Do.InsertCells(false); }, "a||b/c|d"},
      {"a|b|c/d|e|f", "00 01", [](D& d) { d.Do.InsertCells(true); }, "||c/a|b|f/d|e|"},
      {"a|b/c|d", "00 10", [](D& d) { d.Do.InsertCells(true); }, "|b/|d/a|/c|"},
      {"a|b/c:2000", "00 01", [](D& d) { d.Do.InsertCells(true); }, "|/a:2000|b:2000/c:2000|:2000"},
      {"a|b/c|d/e|f/g|h", "00 20 21", [](D& d) { d.Do.InsertCells(true); }, "|b/a|d/|/c|f/e|h/g|"},
      {"a|b/c:500|d:1500/e|f/g:500|h:1500", "01 10 21", [](D& d) { d.Do.InsertCells(true); },
       "a|/:500|b:1500/c|/e:500|d:1500/g:500|f:1500/:500|h:1500/:500|:1500"},
      {"a|b/^|c/d|e/f|g", "01 11 20", [](D& d) { d.Do.InsertCells(true); }, "a|/^|/|b/d|c/f|e/|g/|"},
      {"a|b/c/d|e/f", "00 01 20 21", [](D& d) { d.Do.InsertCells(true); }, "|/a|b/|/c|/d|e/f|"},
      {"a|b|c", "01", [](D& d) { d.Do.DeleteCells(dcShiftLeft); }, "a|c"},
      {"a|b/^|c", "00", [](D& d) { d.Do.DeleteCells(dcShiftLeft); }, "b/c"},
      {"a|b/c,x|d/e|f", "00", [](D& d) { d.Do.DeleteCells(dcShiftUp); }, "c,x|b/e|d/|f"},
      {"a|b:3000|c/d|e|f|g|h", "01 12", [](D& d) { d.Do.DeleteCells(dcShiftLeft); }, "a|b:2000|c/d|e|g|h"},
      {"a|b:2000|c/d|e|f|g", "01 02 12 13", [](D& d) { d.Do.DeleteCells(dcShiftLeft); }, "a|b/d|e"},
      {"a|b/c:2000", "01 10", [](D& d) { d.Do.DeleteCells(dcShiftLeft); }, "a/c"},
      {"a/b", "00", [](D& d) { d.Do.DeleteCells(dcShiftUp); }, "b"},
      {"a|b/c|d/e|f/g|h", "00 20 21", [](D& d) { d.Do.DeleteCells(dcShiftUp); }, "c|b/g|d/|h"},
      {"a|b/^|c/^|d", "01", [](D& d) { d.Do.DeleteCells(dcRows); }, "a|c/^|d"},
      {"x./a|b/c|d", "11", [](D& d) { d.Do.DeleteCells(dcTable); }, "x."},
      {"|b|", "00 01 02", [](D& d) { d.Do.MergeCells(); }, "b:3000"},
      {"a|b|x/c||y", "00 01 10 11", [](D& d) { d.Do.MergeCells(); }, "a,b,c:2000|x/^:2000|y"},
      {"a|b/c|d/e|f", "00 01 10 11", [](D& d) { d.Do.MergeCells(); }, "a,b,c,d:2000/e|f"},
      {"a|x/^|y/b|z", "00 20", [](D& d) { d.Do.MergeCells(); }, "a,b|x/^|y/^|z"},
      {"a,b,c,d,e", "00", [](D& d) { d.Do.SplitCells(2, 1); }, "a,b,c:500|d,e:500"},
      {"a", "00", [](D& d) { d.Do.SplitCells(3, 1); }, "a:334|:333|:333"},
      {"a,b|c", "00", [](D& d) { d.Do.SplitCells(1, 2); }, "a|c/b|^"},
      {"a,b|c,d|e", "00 01", [](D& d) { d.Do.SplitCells(1, 2); }, "a|c|e/b|d|^"},
      {"a,b,c|1/^|2/^|3/^|4/^|5", "00", [](D& d) { d.Do.SplitCells(1, 3); }, "a|1/^|2/b|3/c|4/^|5"},
      {"a,b,c|1/^|2", "00", [](D& d) { d.Do.SplitCells(1, 3); }, "a|1/b|^/c|2"},
      {"a,b|1/^|2", "00", [](D& d) { d.Do.SplitCells(2, 1); }, "a:500|b:500|1/^:500|^:500|2"},
      {"a|1/^|2/^|3", "11", [](D& d) { d.Do.SplitTable(); }, "a|1/./|2/^|3"},
      {"a/b", "00", [](D& d) { d.Do.SplitTable(); }, "./a/b"},
      {"a|b:200|c:300|d:1500", "01 02 03", [](D& d) { d.Do.EqualizeColumns(); }, "a|b:667|c:666|d:667"},
      {"a:500|b:1500/c:500|d:300|e:1200", "00 01 10 11 12", [](D& d) { d.Do.EqualizeColumns(); },
       "a:667|b:1333/c:667|d:666|e:667"},
      {"a|b|c/d:700|e:700|f:700|g:700", "10", [](D& d) { d.Do.AlignJoinedTable(4); }, "a|b|c/d:750|e:750|f:750|g:750"},
      {"a|b|c/d:1350|e:1350", "10", [](D& d) { d.Do.AlignJoinedTable(4); }, "a|b|c/d:1350|e:1350"},
      {"a|b/c:50|d:70", "10", [](D& d) { d.Do.AlignJoinedTable(3); }, "a|b/c|d"},
      {"a|b,c|d/e|f|g", "00", [](D& d) { d.Do.TableToText(u';'); }, "a;b./c;d./e;f;g."},
      {"a|b/^|d/^|f", "10 11", [](D& d) { d.Do.TableToText(ParagraphSeparator); }, "a|b/./d./|f"},
  };
  // A new document for each case, so that no undo step or selection of one reaches the next. The
  // trace names the sketch and the cells, since a failure inside the loop would otherwise show
  // only the same line for every case.
  for (const auto& test : cases) {
    SCOPED_TRACE(std::string(test.Before) + " at " + test.Cells);
    TTableDoc doc(test.Before);
    doc.Choose(test.Cells);
    // Taken after Choose(), so that just the command lies between the two states. A single Undo()
    // must lead back here, which also proves that the command is one step, however many rows it
    // touched.
    const auto before = doc.State();
    test.Change(doc);
    EXPECT_EQ(doc.Sketch(), test.After);
    EXPECT_EQ(FindFault(doc), "");
    // The second state is what Redo() is held against. Comparing sketches would not do, since
    // borders, heights and merge flags don't appear in them.
    const auto after = doc.State();
    doc.Undo();
    EXPECT_EQ(doc.State(), before);
    doc.Redo();
    EXPECT_EQ(doc.State(), after);
  }
}

// A design of the gallery: a header, bands, and a line under the last row.
TEST(Tables, PicturesShrinkIntoTheCellsThatTheirTextBecomes) {
  // "x." makes paragraphs 0 and 1, the second being the empty closing one, and the builder goes on
  // behind them. That is why the new line with the picture is paragraph 2.
  TTableDoc doc("x.");
  TDocBuilder builder(doc);
  TShape* picture = builder.Shape(4000, 2000);
  builder.Text(u";b").Par();
  doc.StructureChanged();
  TPageSetup& page = doc.Sections[0]->PageSetup;
  // Leaves 6000 twips between the margins, so two columns get about 3000 each. The picture of 4000
  // must come out below 3000, as it has to fit into its cell, but above 2000, so that it isn't
  // shrunk more than needed.
  page.Right = page.Width - page.Left - 6000;
  constexpr int par = 2;
  // Three characters are selected: the picture counts as one, then ";" and "b". The result is a
  // cell with the picture and a cell with b.
  doc.Select(par, 0, par, 3);
  doc.Do.TextToTable(2, u';');
  EXPECT_LT(picture->GetSize().cx, 3000);
  EXPECT_GT(picture->GetSize().cx, 2000);
  doc.Undo();
  // With eoShrinkPictures off, the same conversion of the same text must leave the picture at its
  // 4000 twips, though its cell is narrower. The Undo() before has brought back both the text and
  // the size.
  const TValueScope asTheyAre(EditOptions.Flags, EditOptions.Flags & ~uint32_t{eoShrinkPictures});
  doc.Select(par, 0, par, 3);
  doc.Do.TextToTable(2, u';');
  EXPECT_EQ(picture->GetSize().cx, 4000) << "as the user has chosen";
}

// A table can't carry the section break that its last line held, so a paragraph with the break has
// to remain behind the rows. Without it the two sections would run together.
TEST(Tables, OfTheLastLinesOfASectionLeaveItsEndBehindThem) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"1423;moulin").SectionBreak(sbNextPage, u"1612;pont").Par(u"Annexe");
  doc.StructureChanged();
  // GetStoryEnd is the paragraph "Annexe", the last one, so the two lines to convert stand two and
  // one before it. The 9 below is the length of "1612;pont", its break left out of the selection.
  const int first = doc.GetStoryEnd(stMainText) - 2;
  doc.Select(first, 0, first + 1, 9);
  doc.Do.TextToTable(2, u';');
  // Asked for again, since the conversion moves "Annexe" down: two lines become two rows of two
  // cells and a row end, six paragraphs, and then the one with the break. Before "Annexe" stands
  // the break, and before that the last row end.
  const int annex = doc.GetStoryEnd(stMainText);
  ASSERT_EQ(doc.Sections.size(), 2U);
  EXPECT_TRUE(doc.Pars[annex - 1]->GetSectionBreak());
  EXPECT_TRUE(doc.IsInTable(annex - 2));
}

// Rows with a picture and rows with its name alternate, and only the names are shaded. That looks
// like bands, but here the color belongs to the content: after a row is added at the top, it must
// move along with its row instead of being dealt out anew by position.
TEST(Tables, ColorsOfPicturesAndOfTheirNamesStayWithThem) {
  TTableDoc doc("x.");
  TDocBuilder builder(doc);
  for (int row = 0; row < 4; row++) {
    // The shape is put into the text before the row is built, so it lands in the first cell of
    // that row, whose own text is empty.
    if (row % 2 == 0) builder.Shape(300, 300);
    builder.Row({row % 2 ? u"nom" : u""});
  }
  builder.Par();
  doc.StructureChanged();
  constexpr int first = 2;
  for (const int row : {1, 3}) doc.GetTableRows(first)[row]->Cells[0].Shading = 0xFFEEDD;
  doc.SetCaretAt(first, 0);
  doc.Do.InsertRows(true);
  // The new row is number 0, the first picture 1 and its name 2. The shading that stood in row 1
  // is therefore looked for in row 2, and row 1 must have none.
  EXPECT_EQ(doc.GetTableRows(first)[2]->Cells[0].Shading, 0xFFEEDD);
  EXPECT_EQ(doc.GetTableRows(first)[1]->Cells[0].Shading, AutoColor);
}

// The look of a table is read as one letter for each row: h for the header's color, + for a band,
// - for none, and _ behind a row whose lower border is visible. The table begins as "h-+-+_".
// After each change the bands must still alternate and the line must stand under the last row
// alone.
TEST(Tables, BandsAndTheClosingLineFollowTheRows) {
  using D = TTableDoc;
  // A row put above the third gives "h-+-+-_": the rows below trade their colors so that two alike
  // don't meet. A row added below the header takes the header's color, as "hh-+-+_" shows, and the
  // bands start after it.
  const struct {
    const char* Cells;
    void (*Change)(D&);
    const char* Colors;
  } cases[] = {{"40", [](D& d) { d.Do.InsertRows(false); }, "h-+-+-_"},
               {"20", [](D& d) { d.Do.InsertRows(true); }, "h-+-+-_"},
               {"00", [](D& d) { d.Do.InsertRows(false); }, "hh-+-+_"},
               {"30", [](D& d) { d.Do.DeleteCells(dcRows); }, "h-+-_"},
               {"40", [](D& d) { d.Do.DeleteCells(dcRows); }, "h-+-_"},
               {"20", [](D& d) { d.Do.MoveParagraphs(false); }, "h-+-+_"}};
  for (const auto& [cells, change, colors] : cases) {
    D doc("a/b/c/d/e");
    const TList<TTableRow*> rows = doc.GetTableRows(0);
    // Row 0 gets a color of its own, rows 2 and 4 another one. With only one shaded row there
    // would be no alternation to recognize, so the sketch needs its five rows.
    for (const int row : {0, 2, 4}) rows[row]->Cells[0].Shading = row == 0 ? 0xFF0000 : 0xFFEEDD;
    rows[4]->Cells[0].Borders[sideBottom] = {10, bsSingle};
    doc.Choose(cells);
    change(doc);
    std::string found;
    for (const TRowFormat& row : doc.Formats()) {
      const TTableCell& cell = row.Cells[0];
      found += cell.Shading == 0xFF0000 ? 'h' : cell.Shading == AutoColor ? '-' : '+';
      if (cell.Borders[sideBottom].IsVisible()) found += '_';
    }
    EXPECT_EQ(found, colors) << cells;
  }
}

// One shaded row among four doesn't make a pattern, so its color has to travel with it. The moves
// go down, down, up and up again, and the row that moved must be found shaded at places 1, 2, 1
// and 0.
TEST(Tables, ATitleAmongTheRowsIsNoBand) {
  TTableDoc doc("titres/a/b/c");
  const auto colored = [&] {
    std::string rows;
    for (const TTableRow* row : doc.GetTableRows(0)) rows += row->Cells[0].Shading == AutoColor ? '-' : '+';
    return rows;
  };
  doc.GetTableRows(0)[0]->Cells[0].Shading = 0xFFEEDD;
  doc.SetCaretAt(0, 0);
  // The caret is not set again between the moves: it has to go with the row, or the second step
  // would move another one.
  for (const auto& [up, rows] : {std::pair(false, "-+--"), {false, "--+-"}, {true, "-+--"}, {true, "+---"}}) {
    doc.Do.MoveParagraphs(up);
    EXPECT_EQ(colored(), rows);
  }
}

// Rows keep the merged cell that they share, whichever of them go or move.
TEST(Tables, WhoStandsBesideWhom) {
  // Maps the text of the last cell in each row to the text of the first cell that spans it, found
  // through the origin of the merge. row.Last is the row end, so the last cell's paragraph is the
  // one before it. Row "^|c" gives c beside "B,x".
  const auto names = [](TTableDoc& doc) {
    std::map<std::string, std::string> beside;
    for (const TTable::TRow& row : doc.GetTable(0).Rows) {
      const int name = doc.GetVMergeOriginPar(row.First);
      beside[WideToUtf8(doc.Pars[row.Last - 1]->GetText())] = WideToUtf8(doc.GetRangeText(doc.GetCellRange(name)));
    }
    return beside;
  };
  // Three ways to remove rows and two to move them. The two that call the document directly run
  // inside Do.Run, so that they too become steps that UndoAll() can take back.
  const std::function<void(TTableDoc&)> changes[] = {
      [](TTableDoc& doc) { doc.Do.DeleteCells(dcRows); },
      [](TTableDoc& doc) { doc.Do.Run(daDeleteText, [&] { doc.DeleteText(doc.Selection); }); },
      [](TTableDoc& doc) { doc.Do.Run(daDeleteText, [&] { doc.ReplaceText(doc.Selection[0], u""); }); },
      [](TTableDoc& doc) { doc.Do.MoveParagraphs(true); },
      [](TTableDoc& doc) { doc.Do.MoveParagraphs(false); },
  };
  // All ranges of rows from first to last are tried: 7 + 6 + ... + 1 = 28, times five changes.
  // Among them are those that begin or end in the middle of a merged cell, where the top of the
  // merge goes away and a row below has to take over its text.
  for (int first = 0; first < 7; first++) {
    for (int last = first; last < 7; last++) {
      for (const auto& change : changes) {
        TTableDoc doc("A|a/B,x|b/^|c/C|d/^|e/^|f/D|g");
        const auto before = names(doc);
        const auto start = doc.State();
        // A copy, because the paragraph numbers of the untouched table are needed for the
        // selection, and a later GetTable() describes the table anew.
        const std::vector<TTable::TRow> rows = doc.GetTable(0).Rows;
        doc.Select(rows[static_cast<size_t>(first)].First, 0, rows[static_cast<size_t>(last)].Last, 1);
        change(doc);
        SCOPED_TRACE(std::to_string(first) + "-" + std::to_string(last) + ": " + doc.Sketch());
        ASSERT_EQ(FindFault(doc), "");
        // Rows that were deleted may be missing, so the maps can't be compared as a whole. What is
        // left must be found before as the same pair: a person beside another shared cell, or
        // beside none, is the fault looked for.
        for (const auto& person : names(doc)) EXPECT_TRUE(std::ranges::count(before, person)) << person.first;
        doc.UndoAll();
        EXPECT_EQ(doc.State(), start);
      }
    }
  }
}

// The kind of a selection and its fitness for merging are judged apart. In "a|b/c:1001|d" one twip
// of difference still makes a column of a and c, yet they are no rectangle; a cell beside two
// halves of 500 is none either, though the outer edges of the row agree elsewhere.
TEST(Tables, WhatASelectionAmountsTo) {
  using M = TMergeCellsInfo;
  const struct {
    const char *Table, *Cells;
    TTableSelType Type;
    int Merging;
  } cases[] = {
      {"a|b/c|d", "00", tsCells, M::OneCell},
      {"a/b", "00", tsRows, M::OneCell},
      {"a/b", "00 10", tsTable, M::Possible},
      {"a|b/c|d", "02*", tsRows, M::OnlyRowEnds},
      {"a|b/c|d", "02 12", tsTable, M::OnlyRowEnds},
      {"a|b/c|d", "01 11", tsColumns, M::Possible},
      {"a|b/c|d", "00 11", tsCells, M::NoRectangle},
      {"a|b/c:1001|d", "00 10", tsColumns, M::NoRectangle},
      {"a|b/c:500|d:500|e", "00 10", tsColumns, M::NoRectangle},
      {"a|b|c", "00 02", tsColumns, M::NoRectangle},
      {"a|b:3000|c/d|e|f|g|h", "01 12", tsColumns, M::NoRectangle},
      {"a|b/^|d/e|f", "11*", tsRows, M::OneCell},
      {"a|b/^|d/e|f", "00 01", tsRows, M::NoRectangle},
  };
  for (const auto& test : cases) {
    TTableDoc doc(test.Table);
    doc.Choose(test.Cells);
    EXPECT_EQ(GetTableSelType(doc), test.Type) << test.Table << " at " << test.Cells;
    EXPECT_EQ(CanMergeCells(doc).Verdict, test.Merging) << test.Table << " at " << test.Cells;
  }
  TTableDoc doc("a|b/c/d|e");
  const int title = doc.GetTable(0).Rows[1].First;
  // Paragraph title is the single cell c, title + 1 its row end, and title + 2 the first cell of
  // the next row. The range ends before any character of that cell, so nothing but the one row is
  // selected.
  doc.Selection = TFragment{{title, 0}, {title + 2, 0}};  // with the end of its row
  EXPECT_EQ(GetTableSelType(doc), tsRows);
}

TEST(Tables, TabComesToAMergedCellOnce) {
  TTableDoc doc("a|b|c/^|d|^/^|e|f");
  doc.Choose("00");
  std::string way;
  // Five steps forward visit b, c, d, e and f. The cells that a and c cover in the lower rows are
  // passed over, so neither letter comes a second time.
  for (int i = 0; i < 5; i++) doc.Do.NextCell(), way += doc.CaretText();
  // Six steps lead back through e, d, c, b and a. The last one finds no cell before the first and
  // stays there, hence the two a's at the end of the expected way.
  for (int i = 0; i < 6; i++) doc.SelectPreviousCell(doc.Caret.Par), way += doc.CaretText();
  EXPECT_EQ(way, "bcdefedcbaa");
}

// The limit is approached from one column with 62 insertions and must hold for each way of adding
// a cell. The right edge must still be the width of the text, so new columns take their room from
// the others in a table that was made for the page.
TEST(Tables, ARowTakes63CellsAndTheTableStaysOnThePage) {
  TMessages messages;
  TTableDoc doc(".");
  doc.Do.InsertTable(2, 1);
  for (int i = 1; i < 63; i++) doc.Do.InsertColumns(false);
  ASSERT_EQ(doc.GetTableRow(0)->CellCount(), 63);
  EXPECT_EQ(doc.GetTableRow(0)->Cells.back().RightEdge, GetCaretPageSetup(doc).TextWidth());
  // At 63 cells a cell can be split into one column only, that is, not at all.
  EXPECT_EQ(doc.GetMostSplitColumns(), 1);
  const int steps = doc.UndoIndex;
  doc.Do.InsertColumns(true);
  doc.Do.InsertCells(false);
  ColumnAt(doc, 0);
  // A refused command leaves no step behind; it shows the message instead. Three attempts, by
  // column, by cell and by marker, give three messages.
  EXPECT_EQ(doc.UndoIndex, steps);
  EXPECT_EQ(messages.Shown, std::vector<std::string>(3, TooManyColumns));

  TTableDoc fixed("a|b:9000");  // not by a share of the page
  fixed.Choose("01");
  fixed.Do.InsertColumns(true);
  EXPECT_EQ(fixed.GetTableRow(0)->Cells.back().RightEdge, 10000);  // it was as wide before
}

TEST(Tables, RowsAreFormattedOnTheirGrid) {
  TTableDoc doc("a|b/^|c,d,e/f|g");
  // Moves the first edge of the third row: paragraph 8 is f, after a, b, row end, ^, c, d, e and
  // row end. A copy of the format is changed and handed over, so that the row itself changes only
  // through FormatRows.
  const auto moveEdge = [&](int32_t to) {
    TRowFormat format = *doc.GetTableRow(8);
    format.Cells[0].RightEdge = to;
    doc.Do.FormatRows(0, {{doc.GetTableRow(8), format}});
  };
  // An edge two twips off the 1000 of the rows above counts as the same and is drawn back to it,
  // so nothing changes and no step is made. Four twips off is an edge of its own and stays.
  moveEdge(1002);
  EXPECT_FALSE(doc.CanUndo());
  moveEdge(1004);
  EXPECT_EQ(doc.GetTableRow(8)->CellRight(0), 1004);

  // Row 1 holds c, d and e in three lines and is the fullest one. Its content has to be measured
  // before EqualizeRows(), since the others are to become as high as that.
  const int32_t fullest = doc.MeasureRowHeights(0)[1].Content;
  doc.Do.EqualizeRows();
  for (const TRowHeights& row : doc.MeasureRowHeights(0)) EXPECT_EQ(row.Total, fullest);

  // The second row consists of continuations only and holds nothing that could be seen.
  // NormalizeTable takes it away, gives its share of height to the row above, and clears the merge
  // flags, as no cell is left below to be covered.
  TTableDoc merged("a|b/^|^/c|d");
  merged.Do.Run(daFormatRows, [&] { EXPECT_TRUE(merged.NormalizeTable(0)); });
  EXPECT_EQ(merged.Sketch(), "a|b/c|d");
  EXPECT_EQ(merged.GetTableRow(0)->Height, 360);
  EXPECT_FALSE(merged.GetTableRow(0)->Cells[0].VMerged);
}

// Paragraph 3 is the cell that a covers, paragraph 6 the text behind the table. Typing over both
// parts of the selection replaces d; a letter put into the covered cell would be in the document
// but not to be seen.
TEST(Tables, CoveredCellsThatAreSelectedWithTextTakeNone) {
  TTableDoc doc("a|b/^|c/d.");
  doc.Select({{3, 0}, {3, 1}});
  doc.Select({{6, 0}, {6, 1}}, slAdd);
  doc.Do.TypeText(u"e");
  EXPECT_EQ(doc.Sketch(), "a|b/^|c/e.");
}

TEST(Tables, RowsStayAsHighAsTheirLineOfText) {
  const struct {
    const char *Table, *Cells;
    void (*Change)(TDocEditing& doc);
  } cases[] = {
      {"a||/d|e|f", "00 01 02", [](TDocEditing& doc) { doc.Do.MergeCells(); }},
      {"a||c/d|e|^", "00 01", [](TDocEditing& doc) { doc.Do.MergeCells(); }},
      {"a,b|c/d|e", "00", [](TDocEditing& doc) { doc.Do.SplitCells(1, 2); }},
  };
  for (const auto& test : cases) {
    TTableDoc doc(test.Table);
    doc.PaginateAll();
    // The last row has one line of text, so its height is the measure for the others. Merging must
    // not add lines for empty cells, and "a,b" split into two rows must leave one line in each.
    const int32_t line = doc.MeasureRowHeights(0).back().Total;
    ASSERT_GT(line, 0);
    doc.Choose(test.Cells);
    test.Change(doc);
    doc.PaginateAll();
    for (const TRowHeights& row : doc.MeasureRowHeights(0)) EXPECT_EQ(row.Total, line) << doc.Sketch();
  }
}

// Builds "1/2" as a fraction from "12": raised 1, italic slash, lowered 2. The row that NextCell()
// adds begins in paragraph 2, behind the cell and its row end, and must take over neither the
// slant nor the raised or lowered position.
TEST(Tables, ANewRowBelowAFractionIsNotSlantedAsItsSlashIs) {
  TTableDoc doc("12");
  doc.SetCaretAt(0, 1, INT32_MAX, cfClearSelection);
  doc.Do.TypeText(u"/");
  doc.FormatFont(MakeParFragment(0, 0, 1), {{cpVertPos, vpSuperscript}});
  doc.FormatFont(MakeParFragment(0, 1, 2), {{cpItalic, 1}});
  doc.FormatFont(MakeParFragment(0, 2, 3), {{cpVertPos, vpSubscript}});
  doc.Do.NextCell();
  EXPECT_EQ(doc.Pars[2]->GetPlainFormat(0)[cpItalic], 0);
  EXPECT_EQ(doc.Pars[2]->GetPlainFormat(0)[cpVertPos], vpBaseline);
}

TEST(Tables, TheFrameStaysOutsideOfNewColumns) {
  // Two widths tell the outer line, 40, from the inner ones, 10. After a column has been added at
  // the left or right edge, the four cells may show 40 only at the very left and very right; a
  // copied neighbor would bring its frame into the table.
  const TBorder frame{40, bsSingle}, thin{10, bsSingle};
  for (const bool left : {true, false}) {
    TTableDoc doc("a|b|c/d|e|f");
    for (TTableRow* row : doc.GetTableRows(0)) {
      for (TTableCell& cell : row->Cells) cell.Borders.fill(thin);
      row->Cells.front().Borders[sideLeft] = row->Cells.back().Borders[sideRight] = frame;
    }
    doc.Choose(left ? "00" : "02");
    doc.Do.InsertColumns(left);
    for (const TRowFormat& row : doc.Formats()) {
      for (int c = 0; c < 4; c++) {
        const auto& borders = row.Cells[static_cast<size_t>(c)].Borders;
        EXPECT_EQ(borders[sideLeft], c == 0 ? frame : thin) << left << c;
        EXPECT_EQ(borders[sideRight], c == 3 ? frame : thin) << left << c;
      }
    }
  }
}

TEST(Tables, TheFrameStaysWhereRowsComeGoOrMove) {
  // The thick line of 40 is heavier than the frame of 20, the dotted one of 10 lighter. With both,
  // a result can't be right just because the heavier or the lighter line happened to win at the
  // edge.
  const TBorder frame{20, bsSingle}, dotted{10, bsDotted}, thick{40, bsSingle};
  const struct {
    const char* Cells;
    void (*Change)(TTableDoc&);
    TBorder Between;
  } cases[] = {
      {"20", [](TTableDoc& d) { d.Do.NextCell(); }, dotted},
      {"00 10", [](TTableDoc& d) { d.Do.InsertRows(true); }, dotted},
      {"10 20", [](TTableDoc& d) { d.Do.InsertRows(false); }, dotted},
      {"00", [](TTableDoc& d) { d.Do.InsertRows(false); }, dotted},
      {"20", [](TTableDoc& d) { d.Do.InsertRows(true); }, dotted},
      {"20", [](TTableDoc& d) { d.Do.NextCell(); }, thick},
      {"00", [](TTableDoc& d) { d.Do.DeleteCells(dcRows); }, dotted},
      {"20", [](TTableDoc& d) { d.Do.DeleteCells(dcRows); }, dotted},
      {"10", [](TTableDoc& d) { d.Do.MoveParagraphs(true); }, dotted},
      {"10", [](TTableDoc& d) { d.Do.MoveParagraphs(false); }, dotted},
  };
  for (const auto& [cells, change, between] : cases) {
    TTableDoc doc("a/b/c");
    // All rows first get the inner line above and below; then the top of the first row and the
    // bottom of the last become frame. Paragraph 4 is c, since each row of one cell takes two
    // paragraphs.
    for (TTableRow* row : doc.GetTableRows(0)) row->Cells[0].Borders = {frame, between, frame, between};
    doc.GetTableRow(0)->Cells[0].Borders[sideTop] = doc.GetTableRow(4)->Cells[0].Borders[sideBottom] = frame;
    doc.Choose(cells);
    const auto before = doc.State();
    change(doc);
    const std::vector<TRowFormat> rows = doc.Formats();
    EXPECT_EQ(rows.front().Cells[0].Borders[sideTop], frame);
    EXPECT_EQ(rows.back().Cells[0].Borders[sideBottom], frame);
    for (size_t row = 1; row < rows.size(); row++) {
      const TBorder &above = rows[row - 1].Cells[0].Borders[sideBottom], &below = rows[row].Cells[0].Borders[sideTop];
      // The line between two rows belongs to both, to the bottom of one cell and the top of the
      // next. The heavier of the two counts, so the rows may store different borders as long as
      // the line that results is the inner one.
      EXPECT_EQ(CompareBorderWeight(above, below) < 0 ? below : above, between) << cells << " " << row;
    }
    doc.Undo();
    EXPECT_EQ(doc.State(), before);
  }
}

// One cell of this width, in a table that is as wide as the text.
static TRowFormat RowOfWidth(int32_t width) {
  TRowFormat format;
  format.Cells.resize(1);
  format.Cells[0].RightEdge = width;
  // Every such row asks for the full width, even one whose edge stands at half of it. The edge
  // alone therefore doesn't tell what the row is meant to be, which is what the two tests below
  // depend on.
  format.PreferredWidth = FullTableWidth;
  return format;
}

TEST(Tables, ARowThatGoesToOtherPagesTakesItsWidthAlong) {
  TTestDoc doc;
  const int32_t room = doc.Sections[0]->PageSetup.TextWidth();
  TDocBuilder(doc)
      .Row({u"large"}, RowOfWidth(room))
      .Row({u"étroit"}, RowOfWidth(room / 2))
      .Par(u"texte")
      .SectionBreak()
      .Par(u"fin");
  doc.PaginateAll();
  // Paragraph 2 is the first cell of the second row, behind "large" and its row end. The selection
  // reaches from there over the text and the section break to the last paragraph, so the row
  // arrives above "large" together with the end of its section.
  doc.Select({{2, 0}, doc.GetParEndPos(doc.GetStoryEnd(stMainText))});
  doc.Do.MoveParagraphs(true);
  EXPECT_EQ(Text(doc).substr(0, 6), u"étroit");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Tables, RowsThatAreLeftBelowNewTextKnowTheirWidth) {
  TTestDoc doc;
  const int32_t room = doc.Sections[0]->PageSetup.TextWidth();
  TDocBuilder(doc).Par(u"texte").Row({u"large"}, RowOfWidth(room)).Row({u"étroit"}, RowOfWidth(room / 2)).Par(u"fin");
  doc.PaginateAll();
  // Replaces "texte" and the whole first row, whose row end is paragraph 2. The narrow row is then
  // the first of its table and can no longer be measured against a row above it.
  doc.Do.ReplaceText({{0, 0}, doc.GetParEndPos(2)}, u"x", ifNone);
  EXPECT_EQ(Text(doc).substr(0, 8), u"x|étroit");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Tables, TheFrameIsWholeBelowMergedCellsAndRoundBothHalves) {
  const TBorder frame{40, bsSingle}, thin{10, bsSingle};
  // Thin lines everywhere, then frame along the top of the first row and the bottom of the third.
  // Row 2 stops being the last one in the first half of the test, and row 1 becomes the first one
  // in the second half.
  const auto makeDoc = [&](TTableDoc& doc) {
    for (TTableRow* row : doc.GetTableRows(0)) {
      for (TTableCell& cell : row->Cells) cell.Borders = {thin, thin, thin, thin};
    }
    for (TTableCell& cell : doc.GetTableRows(0)[0]->Cells) cell.Borders[sideTop] = frame;
    for (TTableCell& cell : doc.GetTableRows(0)[2]->Cells) cell.Borders[sideBottom] = frame;
  };
  TTableDoc doc("a|b/c|d/e|f");
  makeDoc(doc);
  doc.Choose("10 20");
  doc.Do.MergeCells();
  // With the lower two cells of the first column merged, the frame below them is held by a covered
  // cell. Tab in the last cell adds a row, and the frame has to move down to it in both columns,
  // leaving thin lines in the rows of the merge.
  doc.Choose("21");
  doc.Do.NextCell();
  std::vector<TRowFormat> rows = doc.Formats();
  for (size_t c = 0; c < 2; c++) {
    EXPECT_EQ(rows[1].Cells[c].Borders[sideBottom], thin) << c;
    EXPECT_EQ(rows[2].Cells[c].Borders[sideBottom], thin) << c;
    EXPECT_EQ(rows[3].Cells[c].Borders[sideBottom], frame) << c;
  }

  TTableDoc whole("a|b/c|d/e|f");
  makeDoc(whole);
  whole.Choose("11");
  whole.Do.SplitTable();
  // Formats() lists the rows of both tables one after the other: rows[0] is the upper table,
  // rows[1] and rows[2] the lower one. The cut needs a closing frame above it and an opening one
  // below, while the line inside the lower table stays thin.
  rows = whole.Formats();
  for (size_t c = 0; c < 2; c++) {
    EXPECT_EQ(rows[0].Cells[c].Borders[sideBottom], frame) << c;
    EXPECT_EQ(rows[1].Cells[c].Borders[sideTop], frame) << c;
    EXPECT_EQ(rows[1].Cells[c].Borders[sideBottom], thin) << c;
  }
}

// The row has the header flag and the line at the top, both of which depend on its place. One move
// down and one up must restore the formats exactly, by moving and not by undoing.
TEST(Tables, AHeaderRowThatIsMovedDownAndUpIsOneStill) {
  TTableDoc doc("a|b/c|d/e|f");
  doc.GetTableRow(0)->HeaderRow = true;
  doc.GetTableRow(0)->Cells[0].Borders[sideTop] = {20, bsSingle};
  doc.Choose("00");
  const auto before = doc.Formats();
  doc.Do.MoveParagraphs(false);
  EXPECT_EQ(doc.Sketch().substr(0, 3), "c|d");
  doc.Do.MoveParagraphs(true);
  EXPECT_EQ(doc.Formats(), before);
}

TEST(Tables, ABookmarkGoesWithTheRowThatBeginsIt) {
  TTableDoc doc("a|b/c|d");
  // The bookmark runs from the start of a to the end of c, which is paragraph 3. When a's row
  // moves below c's, the end would lie before the start; the bookmark goes with its start instead
  // and covers a alone, now in paragraph 3.
  doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, u"x"), {{0, 0}, {3, 1}});
  doc.Choose("00");
  doc.Do.MoveParagraphs(false);
  EXPECT_EQ(doc.Sketch(), "c|d/a|b");
  ASSERT_TRUE(doc.FindBookmark(u"x"));
  EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"x")), MakeParFragment(3, 0, 1));
}

// The moving row passes the text u, joins the second table above its header, and then goes below
// it. The header has to keep its flag although another row stood above it for a while, and the
// guest must not pick it up.
TEST(Tables, ARowThatMovesThroughAnotherTableLeavesItItsHeader) {
  TTableDoc doc("a|b/u./c|d/e|f");
  TTableRow* header = doc.GetTableRow(4);
  header->HeaderRow = true;
  doc.Choose("00");
  const auto before = doc.State();
  for (const char* sketch : {"u./a|b/c|d/e|f", "u./c|d/a|b/e|f"}) {
    doc.Do.MoveParagraphs(false);
    EXPECT_EQ(doc.Sketch(), sketch);
  }
  EXPECT_TRUE(header->HeaderRow);
  // In "u./c|d/a|b/e|f" paragraph 4 is a, so this is the row that was moved. The pointer header
  // still names the row of c and d, since rows keep their objects when they move.
  EXPECT_FALSE(doc.GetTableRow(4)->HeaderRow);
  for (int i = 0; i < 2; i++) doc.Do.MoveParagraphs(true);
  EXPECT_EQ(doc.State(), before);
}

TEST(Tables, RowsAddedBelowTheHeaderAreNoHeaders) {
  TTableDoc doc("a|b");
  doc.GetTableRow(0)->HeaderRow = true;
  doc.SetCaretAt(1, 0);
  doc.Do.NextCell();
  EXPECT_EQ(doc.Sketch(), "a|b/|");
  EXPECT_TRUE(doc.Formats()[0].HeaderRow);
  EXPECT_FALSE(doc.Formats()[1].HeaderRow);
}

TEST(Tables, ALastColumnThatGoesLeavesItsLine) {
  TTableDoc doc("a|b|c/d|e|f");
  const TBorder frame{20, bsSingle};
  // Only the third cells have the line at their right. When their column goes, the second cells
  // become the last ones and must take it over, or the table would be open at that side.
  for (TTableRow* row : doc.GetTableRows(0)) row->Cells[2].Borders[sideRight] = frame;
  doc.Choose("02 12");
  doc.Do.DeleteCells(dcShiftLeft);
  for (const TTableRow* row : doc.GetTableRows(0)) EXPECT_EQ(row->Cells[1].Borders[sideRight], frame);
}

TEST(Tables, AChangeToOneRowMendsTheOthers) {
  TTableDoc doc("a|b/c|d/e|f/^|g/^|h/i|j/k|l");
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  // Header rows have to be an unbroken run from the top. Rows 0 and 1 form it, while row 5 stands
  // alone and must lose its flag as soon as the table is changed.
  rows[0]->HeaderRow = rows[1]->HeaderRow = rows[5]->HeaderRow = true;
  // Row 6 is given an edge two twips off the 1000 of the others and a padding of its own.
  // Inserting a row below it must bring both back in line with the table.
  rows[6]->Cells[0].RightEdge = 1002;
  rows[6]->CellPadding[sideLeft] = 50;
  doc.Choose("60");
  doc.Do.InsertRows(false);
  EXPECT_TRUE(rows[1]->HeaderRow);
  EXPECT_FALSE(rows[5]->HeaderRow);
  EXPECT_EQ(rows[6]->CellRight(0), 1000);
  EXPECT_EQ(rows[6]->CellPadding, rows[0]->CellPadding);

  // Rows 3 and 4 hold the continuations of e. Once they are gone, e covers nothing and must not be
  // left marked as merged. Then the header flag is taken from row 0, and row 1 can't keep its own,
  // because the run has lost its start.
  doc.Choose("31 41");
  doc.Do.DeleteCells(dcRows);
  EXPECT_FALSE(rows[2]->Cells[0].VMerged);
  TRowFormat first = *rows[0];
  first.HeaderRow = false;
  doc.Do.FormatRows(0, {{rows[0], first}});
  EXPECT_FALSE(rows[1]->HeaderRow);
}

TEST(Tables, NewOnesStandApartAndLookLikeTheirTemplate) {
  TTableDoc pattern("a|b/c|d/e|f");
  pattern.GetTableRow(0)->Cells[1].Shading = 0xFF;
  pattern.GetTableRow(3)->Height = 500;
  pattern.FormatFont(pattern.GetCellRange(0), {{cpBold, 1}, {cpSize, 90}});
  // The template is taken from a table of three rows and two columns and laid over one of four and
  // three. First and last row and column keep their part, and the inner ones repeat: the shading
  // of the last column goes to column 2, the height of 500 to rows 1 and 2.
  const TTableTemplate look = pattern.GetTableTemplate();

  TTableDoc doc("x");
  // Paragraph 2 stands directly below the table "x". A new table here would join the old one, so
  // an ordinary paragraph has to remain between them and the new rows begin at 3.
  doc.Caret = {2, 0};
  doc.Do.InsertTable(4, 3, &look);
  ASSERT_FALSE(doc.IsInTable(2));
  const TList<TTableRow*> rows = doc.GetTableRows(3);
  EXPECT_EQ(rows[0]->Cells[1].Shading, AutoColor);
  EXPECT_EQ(rows[0]->Cells[2].Shading, 0xFF);
  EXPECT_EQ(std::tuple(rows[0]->Height, rows[1]->Height, rows[2]->Height, rows[3]->Height), std::tuple(0, 500, 500, 0));
  // The bold type comes along with the template but the size of 90 does not: the dump of the first
  // new cell shows Bold alone.
  EXPECT_EQ(DumpPar(*doc.Pars[3]), "{Bold 1}{cell}  InTable 1");
  EXPECT_FALSE(doc.IsInTable(doc.Pars.Count() - 1));
}

TEST(Tables, TextTypedBesideARowLooksLikeItsCell) {
  TTableDoc doc("a/b");
  doc.FormatFont(doc.GetCellRange(2), {{cpBold, 1}});
  // Paragraph 1 is the end of the first row, where no text can stand. What is typed there goes to
  // the front of the next cell, paragraph 2, and takes its bold type.
  doc.SetCaretAt(1, 0);
  doc.Do.TypeText(u"x");
  EXPECT_EQ(DumpPar(*doc.Pars[2]), "{Bold 1}xb{cell}  InTable 1");
  doc.SetCaretAt(1, 0);
  EXPECT_EQ(doc.GetCaretCharFormat()[cpBold], 1);
  doc.Do.FormatFont({{cpItalic, 1}});
  // A format chosen at this place must survive until the typing, though the text lands in another
  // paragraph: y is italic as well as bold, and "xb" behind it stays as it was.
  doc.Do.TypeText(u"y");
  EXPECT_EQ(DumpPar(*doc.Pars[2]), "{Bold 1}{Italic 1}y{Italic 0}xb{cell}  InTable 1");
}

// What is typed over whole rows takes the place of no cell, and never joins those below.
TEST(Tables, WhatIsWrittenOverRowsHasAPlaceOfItsOwn) {
  const struct {
    const char* Before;
    // Both ends count row ends as paragraphs: in "u./a|b/c|d" 0 to 3 means u, a, b and their row
    // end. The text gets its own paragraph, so "x./c|d" follows and not "xc|d"; if a table begins
    // the document and no text is selected with it, x goes into a cell.
    int First, Last;  // paragraphs
    const char* After;
  } cases[] = {
      {"a|b/c|d", 0, 2, "ax|b/c|d"},  {"a|b/c|d/u.", 0, 5, "ax|b/c|d/u."}, {"a/c/u.", 0, 1, "x/c/u."},
      {"u./a|b/c|d", 0, 3, "x./c|d"}, {"u./a|b/v.", 0, 3, "x./v."},        {"a|b/u./c|d/e|f", 0, 6, "x./e|f"},
      {"a|b/u./v.", 0, 3, "x./v."},   {"a|b/c|d/.", 3, 6, "a|b/x."},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Before);
    TTableDoc doc(test.Before);
    const auto before = doc.State();
    doc.Selection = TCompoundFragment({{test.First, 0}, doc.GetParEndPos(test.Last)});
    doc.SelectionChanged();
    doc.Do.TypeText(u"x");
    EXPECT_EQ(doc.Sketch(), test.After);
    doc.Undo();
    EXPECT_EQ(doc.State(), before);
  }
}

TEST(Tables, TypingInACellThatTabSelectedLeavesNoEmptyLineInIt) {
  TTableDoc doc("a|b,|c");
  // The cell holds b and an empty paragraph, and the tab key selects both. Typing has to replace
  // the paragraph mark between them too, or the cell would end as "x,".
  ASSERT_TRUE(doc.NextCell(0));
  doc.Do.TypeText(u"x");
  EXPECT_EQ(doc.Sketch(), "a|x|c");
}

// The text stands right below the table, so the new row joins it and looks to its neighbor for a
// format. The row above is a shaded header, and neither the flag nor the color may be taken over.
TEST(Tables, RowsMadeFromTextBelowAHeadingAreNoHeadings) {
  TTableDoc doc("a|b/c;d.");
  doc.GetTableRow(0)->HeaderRow = true;
  for (TTableCell& cell : doc.GetTableRow(0)->Cells) cell.Shading = 0xFF;
  doc.Select(3, 0, 3, 3);
  doc.Do.TextToTable(2, u';');
  EXPECT_EQ(doc.Sketch(), "a|b/c|d");
  EXPECT_FALSE(doc.GetTableRow(3)->HeaderRow);
  EXPECT_EQ(doc.GetTableRow(3)->Cells[0].Shading, AutoColor);
}

TEST(Tables, TheRowsIntoWhichACellIsSplitShareItsHeight) {
  TTableDoc doc("a|b/c|d");
  // A negative height is an exact one. Two rows out of one get -750 each, so the table stays as
  // high as before and b still fits beside them. After the split the second half begins at
  // paragraph 3.
  doc.GetTableRow(0)->Height = -1500;
  doc.Choose("00");
  doc.Do.SplitCells(1, 2);
  EXPECT_EQ(doc.GetTableRow(0)->Height, -750);
  EXPECT_EQ(doc.GetTableRow(3)->Height, -750);
}

// A first character can differ from the rest of a cell: a raised figure, or a ticked box in a font
// of its own. Both runs make the whole cell bold and then change character 0 alone; the new row
// may show only the bold type.
TEST(Tables, ANewRowLooksLikeTheTextAboveNotLikeItsFirstFigureOrTickedBox) {
  for (const bool ticked : {false, true}) {
    TTableDoc doc("ab");
    doc.SetCaretAt(0, 0);
    if (ticked) doc.Do.TypeText(u"☒");
    doc.FormatFont(doc.GetCellRange(0), {{cpBold, 1}});
    TCharFormat first{{cpVertPos, vpSuperscript}};
    if (ticked) first = {{cpFont, static_cast<int32_t>(FontManager->GetRegFont(u"DejaVu Sans")->Handle())}};
    doc.FormatFont(MakeParFragment(0, 0, 1), first);
    doc.SetCaretAt(0, 0);
    doc.Do.InsertRows(false);
    EXPECT_EQ(DumpPar(*doc.Pars[2]), "{Bold 1}{cell}  InTable 1") << ticked;
  }
}

TEST(Tables, TextBecomesCells) {
  // The cases cover what a separator may look like: missing cells are filled up, surplus
  // separators stay in the last cell, spaces round a cell go, and quotes protect a separator in
  // "b; \"c\"". A quote that isn't closed as expected for the line is plain text only where the
  // sketch shows it so.
  const struct {
    const char* Text;
    TFragment Range;
    int Columns;
    char16_t Separator;
    const char* After;
  } cases[] = {
      {"a;b;c;d./e.", MakeFragment(0, 0, 1, 2), 3, u';', "a|b|c;d/e||"},
      {"a./b./c.", MakeFragment(0, 0, 2, 1), 2, ParagraphSeparator, "a|b/c|"},
      {"ab;c./d;ef.", MakeFragment(0, 1, 1, 3), 2, u';', "ab|c/d|ef"},  // whole lines
      {"xa\t\t\tby.", MakeFragment(0, 1, 0, 6), 2, u'\t', "x./a|b/y."},
      {"a\t\tc\td.", MakeFragment(0, 0, 0, 7), 2, u'\t', "a|\tc\td"},  // b is missing, c and d stay what they are
      {"a–b—c.", MakeFragment(0, 0, 0, 6), 3, u'-', "a|b|c"},
      {"a; b ;  c d.", MakeFragment(0, 0, 0, 12), 3, u';', "a|b|c d"},
      {"a;\"b; \"\"c\"\"\"./d;e.", MakeFragment(0, 0, 1, 3), 2, u';', "a|b; \"c\"/d|e"},
      {"a;b.", MakeFragment(0, 0, 1, 1), 2, u';', "a|b"},  // as Ctrl+A selects it
      {"a;\"b;c\"./d.", MakeFragment(0, 0, 1, 1), 3, u';', "a|\"b|c\"/d||"},
  };
  for (const auto& test : cases) {
    TTableDoc doc(test.Text);
    TPageSetup& page = doc.Sections[0]->PageSetup;
    // The page gets 1000 twips for each column, so the cells of the result have the width that
    // Sketch() leaves out, and the expected texts need no widths.
    page.Right = page.Width - page.Left - 1000 * test.Columns;
    doc.Select(test.Range);
    doc.Do.TextToTable(test.Columns, test.Separator);
    EXPECT_EQ(doc.Sketch(), test.After);
    doc.Undo();
    EXPECT_EQ(doc.Sketch(), test.Text);
  }
  TTableDoc link("x.");
  TDocBuilder(link).Text(u"a ; ").Field(fkField, ftHyperlink, u"HYPERLINK \"u\"", u" b ").Text(u" ; c").Par();
  link.StructureChanged();
  // The pieces have 4 + 3 + 4 = 11 characters, so the selection ends behind c. The spaces round b
  // are inside the link and must go without the link: its cell still has both field marks.
  link.Select(2, 0, 2, 11);
  link.Do.TextToTable(3, u';');
  EXPECT_EQ(DumpPar(*link.Pars[2]), "a{cell}  InTable 1");
  EXPECT_EQ(DumpPar(*link.Pars[3]), "{field}b{/field}{cell}  InTable 1");
  EXPECT_EQ(DumpPar(*link.Pars[4]), "c{cell}  InTable 1");

  // A row made directly below a table takes the edges of the row above, 500 and 2000, instead of
  // two equal halves. On the way back the first edge turns into the tab stop at 500, and the
  // centering of one cell doesn't become that of the whole line.
  TTableDoc below("a:500|b:1500/c d.");
  below.Select(3, 0, 3, 3);
  below.Do.TextToTable(2, u' ');
  EXPECT_EQ(below.Sketch(), "a:500|b:1500/c:500|d:1500");
  below.Pars[0]->Format.Set(ppAlignment, paCenter);
  below.Do.TableToText(u'\t');
  EXPECT_TRUE(TabManager->GetTable(below.Pars[1]->Format[ppTabs]).HasStopAt(500));
  EXPECT_EQ(below.Pars[0]->Format[ppAlignment], paLeft);

  TTableDoc prices("Vin\ta\t9,50.");
  TTabTable stops;
  // Tab stops turn into alignments: text before the first stop is left, the centered stop gives a
  // centered cell and the decimal one a right-aligned cell. The stops themselves must go from the
  // cells. Back as text, the decimal stop has become a right one, since only the alignment was
  // kept.
  for (const TTabStop& stop : {TTabStop{900, tkCenter}, {3000, tkDecimal}}) stops.AddStop(stop);
  prices.Pars[0]->Format.Set(ppTabs, TabManager->AddTable(stops));
  prices.Select(0, 0, 0, 10);
  prices.Do.TextToTable(3, u'\t');
  for (const auto& [par, alignment] : {std::pair{0, paLeft}, {1, paCenter}, {2, paRight}}) {
    EXPECT_EQ(prices.Pars[par]->Format[ppAlignment], alignment);
    EXPECT_EQ(prices.Pars[par]->Format[ppTabs], 0);
  }
  prices.Do.TableToText(u'\t');
  const TTabTable& back = TabManager->GetTable(prices.Pars[0]->Format[ppTabs]);
  ASSERT_EQ(back.Count(), 2);
  EXPECT_TRUE(back[0].Kind == tkCenter && back[1].Kind == tkRight);

  TTableDoc doc("x.");
  TDocBuilder builder(doc);
  // Things that can't stand in a cell: a drop cap, a page break and a section break. The initial
  // becomes an ordinary letter, the page break a line break, and the second section disappears.
  builder.Field(fkDropCap, 0, u"", u"I").Text(u"l").Special(scPageBreak).SectionBreak(sbNextPage, u"a").Par(u"b");
  doc.StructureChanged();
  doc.Select(2, 0, 3, 2);
  doc.Do.TextToTable(2, ParagraphSeparator);
  EXPECT_EQ(DumpPar(*doc.Pars[2]), "Il{line}a{cell}  InTable 1");
  EXPECT_EQ(doc.Sections.size(), 1u);
  // Paragraphs 0 and 1 come from the sketch, 2 and 3 are the two cells, 4 is the row end and 5 the
  // ordinary paragraph that has to follow a table at the end.
  EXPECT_EQ(doc.Pars.Count(), 6);
}

TEST(Tables, ABreakInAHeadingsStyleBecomesACellThatIsTheSameInAFile) {
  TTestDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  doc.EnsureBuiltinStyle(siHeading1);
  TDocBuilder(doc).SectionBreak().Par(u"a");
  doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1));
  doc.Do.TextToTable(1, ParagraphSeparator);
  EXPECT_TRUE(doc.IsInTable(0));
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Tables, TheEndOfALineGoesTogetherWithTheRowsBelowIt) {
  const std::string before = "abc./d|e/f|g/h.";
  for (const bool typed : {false, true}) {
    TTableDoc doc(before);
    // The selection runs from behind "a" to the end of the first row, whose row end is paragraph
    // 3. The rest of the line and the row go, but "a" must keep its own paragraph mark; without it
    // the text would flow into the cell f.
    doc.Select(0, 1, 3, 1);
    if (typed)
      doc.Do.ReplaceText(doc.Selection[0], u"x");
    else
      doc.Do.DeleteText(doc.Selection);
    EXPECT_EQ(doc.Sketch(), typed ? "ax./f|g/h." : "a./f|g/h.");
    doc.Undo();
    EXPECT_EQ(doc.Sketch(), before);
  }
}

TEST(Tables, CellsHaveNeitherIndentsNorFrameOfTheTextThatTheyComeFrom) {
  TBorderSet frame;
  for (TBorder& border : frame.Borders) border = {20, bsSingle, 0, 80};
  for (const bool fromText : {false, true}) {
    TTableDoc doc("a;b.");
    doc.FormatParagraphs(
        doc.GetParRange(0),
        {{ppFirstIndent, 300}, {ppLeftIndent, 1700}, {ppRightIndent, 500}, {ppBorders, InternBorderSet(frame)}});
    doc.Select(0, 0, 0, fromText ? 3 : 0);
    // Both ways of making a table start from the same indented and framed paragraph. Paragraph 1
    // is the second cell, and its dump may show nothing but InTable.
    fromText ? doc.Do.TextToTable(2, u';') : doc.Do.InsertTable(1, 2);
    EXPECT_EQ(DumpPar(*doc.Pars[1]), fromText ? "b{cell}  InTable 1" : "{cell}  InTable 1");
  }
}

TEST(Tables, TheOnlyCellOfARowIsNoRow) {
  TTableDoc doc("a/b");
  // The range ends with the text of the only cell, before its row end, and so counts as cells.
  // GetRowRange takes in the row end as well, and that is what makes it a row.
  doc.Select({{0, 0}, doc.GetParEndPos(0)});
  EXPECT_EQ(GetTableSelType(doc), tsCells);
  doc.Select(doc.GetRowRange(0));
  EXPECT_EQ(GetTableSelType(doc), tsRows);
}

TEST(Tables, NumbersOfListsAreTheSameInATableAndAsText) {
  const struct {
    const char* Table;
    // Numbers of the paragraphs that are in the list, with row ends counted: in "a|b/c|d" c is 3
    // and d is 4. A number in the middle of a line can't be a list number, so it is written out as
    // text, and the others of that table with it: "1. a;2. b./3. c;d.".
    std::vector<int> Items;
    const char* Text;
  } cases[] = {{"a|b,c|d/.", {1, 2}, "a;1. b./2. c;d./."},
               {"a|b/c|d/.", {0, 1, 3}, "1. a;2. b./3. c;d./."},
               {"a|b/c|d/.", {1, 4}, "a;1. b./c;2. d./."}};
  for (const auto& [table, items, text] : cases) {
    TTableDoc doc(table);
    TAutoList& list = *doc.NewAutoList();
    list.SingleLevel = true;
    list.Levels[0].NumberStyle = nsArabic;
    list.Levels[0].NumberText = {u'\0', u'.'};
    for (const int par : items) doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
    // The list was set in the formats directly, past the editing commands, so the count has to be
    // marked as stale by hand. Otherwise the numbers written out could be those from before.
    doc.StateFlags.set(sfListsStale);
    doc.SetCaretAt(0, 0);
    doc.Do.TableToText(u';');
    EXPECT_EQ(doc.Sketch(), text);
    for (const int par : {0, 1}) EXPECT_EQ(doc.Pars[par]->GetList(), nullptr) << text;

    for (const int par : {0, 1}) doc.Pars[par]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
    doc.Select(0, 0, 1, 1);
    doc.Do.TextToTable(3, u';');
    // Each line gives three cells and a row end, so the rows begin at 0 and 4. Only these first
    // cells take the number of the line; an empty or later cell with one would be counted too.
    for (int par = 0; par < 8; par++) EXPECT_EQ(doc.Pars[par]->GetList() != nullptr, par % 4 == 0) << par;
  }
}

TEST(Tables, NumbersOfAFooterThatBeginsWithOneStayInIt) {
  TTableDoc doc("x.");
  TDocBuilder(doc).HeaderFooter(hsFooter, u"a;b");
  doc.UpdateSectionRanges();
  const int par = doc.GetStoryStart(stHeadersFooters);
  doc.SetCaretAt(par, 0);
  doc.Do.TextToTable(2, u';');
  TAutoList& list = *doc.NewAutoList();
  list.Levels[0].NumberText = {u'\0', u'.'};
  for (const int cell : {par, par + 1}) doc.Pars[cell]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
  doc.StateFlags.set(sfListsStale);
  doc.Do.TableToText(u';');
  // The number of the first cell is written in front of a, right at the start of the footer. The
  // footer's range must still begin at position 0 of that paragraph, or the number would fall out
  // of it.
  EXPECT_EQ(doc.GetFieldRange(*doc.Sections[0]->HeaderFooters[hsFooter]).Start, (TDocPos{par, 0}));
}

TEST(Tables, TextFindsItsPlaceOnPagesAgainBehindATable) {
  TTableDoc doc("a./b./c.");
  TStyle& style = *doc.Styles.NewStyle();
  // The style asks for three things that concern places on a page and make no sense in a cell. In
  // the table they are switched off in paragraph 2, which is b; as text again, b must have exactly
  // the format it had, with no trace of the switching.
  for (const TParProp prop : {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore}) style.ParFormat.Set(prop, 1);
  doc.ApplyStyle(doc.GetParRange(1), doc.Styles.Count() - 1);
  const TParFormat before = doc.Pars[1]->Format;
  doc.Select(0, 0, 2, 1);
  doc.Do.TextToTable(1, ParagraphSeparator);
  EXPECT_EQ(doc.Pars[2]->Format[ppKeepWithNext], 0);
  doc.Do.TableToText(ParagraphSeparator);
  EXPECT_TRUE(doc.Pars[1]->Format == before);
}

TEST(Tables, AnInvertedSelectionHoldsWhenItIsFormatted) {
  TTableDoc doc("a|b|c/d|e|f/.");
  // The middle column, b and e, is selected. Its inverse is a, c, d and f and the text behind the
  // table. Formatting must hand back these same five parts, not one range that would include the
  // column again.
  doc.Choose("01 11");
  doc.InvertSelection();
  const TCompoundFragment inverted = doc.Selection;
  EXPECT_EQ(inverted.Count(), 5);  // with the text behind the table
  doc.Do.FormatFont({{cpItalic, 1}});
  EXPECT_EQ(doc.Selection, inverted);
}

TEST(Tables, ATitleAcrossAColumnIsNotItsOwn) {
  TTableDoc doc("titre:2000/a|b/c|d");
  doc.Choose("10 20");
  // The selection is kept as the expected result, then chosen again with the title that spans both
  // columns. GetOwnCellsOfColumns has to drop the title, above the column as well as between its
  // cells, because a change to the column shouldn't reach the one beside it.
  const TCompoundFragment own = doc.Selection;
  doc.Choose("00 10 20");
  EXPECT_EQ(GetOwnCellsOfColumns(doc), own);

  TTableDoc parts("a|b/titre:2000/c|d/e|f");
  parts.Choose("00 20");
  const TCompoundFragment around = parts.Selection;
  parts.Choose("00 10 20");
  EXPECT_EQ(GetOwnCellsOfColumns(parts), around);
  parts.Choose("10 20");
  EXPECT_EQ(GetOwnCellsOfColumns(parts), parts.Selection);  // it was chosen for itself
}

TEST(Tables, ANewColumnLooksLikeTheTextBesideItAndNotLikeItsMark) {
  TTableDoc doc("prix/a");
  // Characters 0 to 4 are the letters of "prix"; the mark that ends the cell stays plain. The new
  // cell is empty and has to go by the letters, though the mark is nearest to it.
  doc.FormatFont(MakeParFragment(0, 0, 4), {{cpBold, 1}});
  doc.Choose("00");
  doc.Do.InsertColumns(false);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(0)[cpBold], 1);
}

TEST(Tables, NewColumnsStandBesideTheSelectedOnesAndNotBesideTheirTitle) {
  for (const bool left : {false, true}) {
    TTableDoc doc("titre:3000/a|b|c");
    // The title of 3000 and b are selected. The new column stands beside b, the narrower choice,
    // and the title only grows by 1000; going by the title's edges would put the column outside of
    // the table.
    doc.Choose("00 11");
    doc.Do.InsertColumns(left);
    EXPECT_EQ(doc.Sketch(), left ? "titre:4000/a||b|c" : "titre:4000/a|b||c");
  }
}

TEST(Tables, ColumnsComeInWhereTheCaretStandsBehindTheSelectedRow) {
  TTableDoc doc("a|1/^|2");
  doc.Choose("10 11");
  // The caret is moved out of the table while the second row stays selected. The command must go
  // by the selection: two selected cells bring two columns, and the new cells beside the covered
  // one are merged downwards like it.
  doc.Caret = doc.GetParEndPos(doc.GetStoryEnd(stMainText));
  doc.Do.InsertColumns(true);
  EXPECT_EQ(doc.Sketch(), "||a|1/^|^|^|2");
}

TEST(Tables, ANewColumnBesideNumbersIsNotCounted) {
  for (const bool left : {false, true}) {
    TTableDoc doc("a|x/b|y");
    doc.Choose("00 10");
    // a and b are numbered 1 and 2. Empty cells that joined the list would shift those numbers, so
    // the new column must stay out of it, on whichever side it comes.
    doc.Do.ApplyAutoList(TAutoList());
    doc.Choose("00");
    doc.Do.InsertColumns(left);
    ASSERT_EQ(doc.Sketch(), left ? "|a|x/|b|y" : "a||x/b||y");
    // With three columns the rows begin at paragraphs 0 and 4. For left the new cell is the first
    // of the row and the numbered one the second, otherwise the reverse.
    for (const int row : {0, 4}) {
      EXPECT_EQ(doc.Pars[row]->GetList() != nullptr, !left);
      EXPECT_EQ(doc.Pars[row + 1]->GetList() != nullptr, left);
    }
    doc.Do.InsertRows(false);
    // A new row, unlike a new column, continues the list: its cell in the numbered column, at 5 or
    // at 4, has to have a number.
    EXPECT_TRUE(doc.Pars[left ? 5 : 4]->GetList());
  }
}

TEST(Tables, WhatAMergeHidesIsInNoListButARowBelowIs) {
  TTableDoc doc("a|x/b|y");
  doc.Choose("00 10");
  doc.Do.ApplyAutoList(TAutoList());
  doc.Do.MergeCells();
  doc.Choose("11");
  doc.Do.NextCell();
  ASSERT_EQ(doc.Sketch(), "a,b|x/^|y/|");
  // In "a,b|x/^|y/|" paragraph 4 is the covered cell and 7 the first cell of the new row. A number
  // on the covered one would be counted without being seen, while the new row goes on with the
  // list that the merged cell shows.
  EXPECT_FALSE(doc.Pars[4]->GetList());
  EXPECT_TRUE(doc.Pars[7]->GetList());
}

TEST(Tables, TheLineBetweenTheHalvesHasNoNumber) {
  TTableDoc doc("a/b");
  doc.Choose("00 10");
  doc.Do.ApplyAutoList(TAutoList());
  doc.Choose("10");
  doc.Do.SplitTable();
  ASSERT_EQ(doc.Sketch(), "a/./b");
  // Paragraph 2 is the line between the two tables. It is made beside numbered cells but must not
  // take a number, or b would move on by one.
  EXPECT_FALSE(doc.Pars[2]->GetList());
  EXPECT_TRUE(doc.Pars[3]->GetList());
}

TEST(Tables, TheLineBetweenTheHalvesIsReadable) {
  TTableDoc doc("a/b");
  // The cell has a shading under white letters. The line made above it has no shading, so white
  // text there could not be read; it has to fall back to AutoColor while b keeps its white.
  doc.GetTableRows(0)[1]->Cells[0].Shading = 0x800000;
  doc.FormatFont(doc.GetParRange(2), {{cpColor, 0xFFFFFF}, {cpBold, 1}});
  doc.Choose("10");
  doc.Do.SplitTable();
  EXPECT_EQ(doc.Pars[2]->GetPlainFormat(1)[cpColor], AutoColor);
  EXPECT_EQ(doc.Pars[3]->GetPlainFormat(1)[cpColor], 0xFFFFFF);
}

TEST(Tables, AHeaderKeepsATableAtItsStart) {
  TTableDoc doc("x.");
  TDocBuilder(doc).HeaderFooter(hsHeader, u"titre");
  doc.StructureChanged();
  doc.PaginateAll();
  doc.ToggleHeaderFooterEditing();
  // The caret stands at the start of the header, where the table goes in. Each command after it
  // adds or removes text exactly at that border, and each must leave the header field beginning
  // there, not behind the table.
  const TDocPos start = doc.Caret;
  doc.Do.InsertTable(2, 2);
  doc.Do.InsertColumns(true);
  doc.Do.InsertRows(true);
  doc.Do.DeleteCells(dcRows);
  doc.Do.SplitTable();
  ASSERT_TRUE(doc.EditedField);
  EXPECT_EQ(doc.GetEditedFieldRange().Start, start);
  // Two rows, one added above and one deleted leave two. Splitting the table adds a paragraph but
  // no row.
  EXPECT_EQ(doc.TableRows.Count(), 2);
}

TEST(Tables, PropertiesChangeOnlyWhatWasAskedFor) {
  TTableDoc doc(".");
  doc.Do.InsertTable(3, 3);
  doc.Choose("11");
  const int steps = doc.UndoIndex;
  // Properties are read, changed and written back as a whole. Writing them back unchanged must not
  // make a step, so SetTableProps has to compare with what is there and act on the differences
  // only.
  TTableProps props = GetTableProps(doc);
  SetTableProps(doc, props);
  EXPECT_EQ(doc.UndoIndex, steps);

  props.PreferredWidth = FullTableWidth / 2;
  props.CellsLook.Lines[sideLeft] = {};
  props.HeightRule = hrExactly;
  props.Height = 700;
  SetTableProps(doc, props);
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  EXPECT_NEAR(rows[2]->CellRight(2), GetCaretPageSetup(doc).TextWidth() / 2, 1);
  EXPECT_FALSE(rows[1]->Cells[0].Borders[sideRight].IsVisible());  // or it would still be drawn
  // Only the row with the caret gets the height; an exact height is stored as a negative number,
  // so 700 becomes -700.
  EXPECT_EQ(std::pair(rows[0]->Height, rows[1]->Height), std::pair(0, -700));
  props = GetTableProps(doc);
  // After one vertical line has been removed, the lines between columns no longer agree, which is
  // reported as Unset. Lines between rows were not touched and are still seen as one.
  EXPECT_EQ(props.TableLook.Lines[blBetweenColumns].Style, Unset);
  EXPECT_TRUE(props.TableLook.Lines[blBetweenRows].IsVisible());

  props.ColumnWidth = 6000;
  SetTableProps(doc, props);
  // A column width concerns the column in every row, so it is checked in row 0, though the caret
  // is in row 1.
  EXPECT_EQ(rows[0]->CellRight(1) - rows[0]->CellLeft(1), 6000);
}

TEST(Tables, RowsAreKeptTogetherInTheWholeTableOrInTheSelectedRows) {
  for (const bool selected : {false, true}) {
    TTableDoc doc("a|b/c|d/e|f");
    // A caret alone stands for the whole table, selected rows just for themselves. In both cases
    // reading the property back gives 1, since it is read from the same rows that it was written
    // to.
    selected ? doc.Choose("00 10") : doc.SetCaretAt(0, 0);
    TTableProps props = GetTableProps(doc);
    props.KeepTogether = 1;
    SetTableProps(doc, props);
    EXPECT_EQ(GetTableProps(doc).KeepTogether, 1);
    std::string kept;
    for (const TRowFormat& row : doc.Formats()) kept += row.KeepTogether ? 'x' : '-';
    EXPECT_EQ(kept, selected ? "xx-" : "xxx");
  }
}

TEST(Tables, AColumnIsAsWideAsAskedForWhenTheTableIsChangedToo) {
  TTableDoc doc("a|b/c|d");
  doc.Choose("00 01 10 11");
  TTableProps props = GetTableProps(doc);
  // Width and column width are asked for together and have to hold together: two columns of 1500
  // make the 3000. Applying the column first and then stretching the table to 3000 would change
  // the column again.
  props.Width = 3000;
  props.ColumnWidth = 1500;
  SetTableProps(doc, props);
  EXPECT_EQ(doc.Sketch(), "a:1500|b:1500/c:1500|d:1500");

  TTableDoc other("titre:3000/a|b|c");
  other.Choose("11");
  props = GetTableProps(other);
  // The chosen column takes its 1500 from the 6000 and the other two share the rest: (6000 - 1500)
  // / 2 = 2250. The title follows the full width.
  props.Width = 6000;
  props.ColumnWidth = 1500;
  SetTableProps(other, props);
  EXPECT_EQ(other.Sketch(), "titre:6000/a:2250|b:1500|c:2250");
  props = GetTableProps(other);
  props.PreferredWidth = FullTableWidth;
  props.ColumnWidth = 2000;
  SetTableProps(other, props);
  EXPECT_EQ(GetTableProps(other).ColumnWidth, 2000);
  EXPECT_NEAR(GetTableProps(other).Width, GetCaretPageSetup(other).TextWidth(), 1);
}

// Splitting side by side doesn't divide the height as splitting into rows does. The row stays at
// 0, the automatic height, and so follows its text when the two lines part.
TEST(Tables, ARowWhoseCellIsSplitIntoColumnsStaysAsHighAsItsText) {
  TTableDoc doc("a,b|c");
  doc.Choose("00");
  doc.Do.SplitCells(2, 1);
  EXPECT_EQ(doc.GetTableRows(0)[0]->Height, 0);
}

TEST(Tables, ColumnsThatDifferByAHairBetweenRowsAreOne) {
  // The first edges are 1000 and 1110, 110 twips apart, and the others agree. b and e are taken as
  // one column, and a column inserted beside e must add one cell to each row, not another one for
  // the narrow gap.
  const std::string rows = "a:1000|b:2000|c/d:1110|e:1890|f";
  TTableDoc doc(rows);
  doc.Choose("01 11");
  EXPECT_EQ(GetTableSelType(doc), tsColumns);
  doc.Do.DeleteCells(dcShiftLeft);
  EXPECT_EQ(doc.Sketch(), "a|c/d:1110|f");
  doc.Undo();
  doc.SetCaretAt(5, 0);  // "e"
  InsertColumns(doc, true);
  EXPECT_EQ(doc.GetTableRows(0)[0]->CellCount(), 4);
  EXPECT_EQ(doc.GetTableRows(0)[1]->CellCount(), 4);
}

TEST(Tables, ATitleGoesAlongWithTheWidthOfAColumn) {
  // Selecting the title too must not change what is meant by the column's width: it is read as
  // 1000, not 3000. Widening b by 500 widens the title from 3000 to 3500, so that the rows end
  // together.
  for (const char* selected : {"11", "00 11"}) {  // one cell, or the column as its command selects it
    TTableDoc doc("titre:3000/a|b|c");
    doc.Choose(selected);
    TTableProps props = GetTableProps(doc);
    EXPECT_EQ(props.ColumnWidth, 1000);
    props.ColumnWidth = 1500;
    SetTableProps(doc, props);
    EXPECT_EQ(doc.Sketch(), "titre:3500/a|b:1500|c");
  }
}

TEST(Tables, RowsOfOtherWidthsHaveThemAgainWhenColumnsOfTextAreUndone) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  doc.PaginateAll();
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  for (TTableRow* row : rows) {
    row->PreferredWidth = FullTableWidth;
    row->TargetWidth = row->AvailableWidth;
  }
  // The second row is made 2000 twips narrower than the first, though both prefer the full width.
  // This difference is what has to come back after the rows were squeezed into a column of text.
  rows[1]->Cells[1].RightEdge -= 2000;
  const int32_t width = rows[1]->CellRight(1);
  TRowFormats taller{{rows[0], *rows[0]}};
  taller[0].second.Height = 900;
  doc.Do.FormatRows(0, taller);
  // Two columns of text leave each row less than half of its width. The rows are refitted by the
  // pagination, not by the command itself, so after UndoAll() the text has to be paginated again;
  // a few twips of rounding are allowed.
  doc.Do.Run(daFormatSections, [&] { doc.FormatSections({doc.Sections[0].get()}, {.ColumnCount = 2}); });
  doc.PaginateAll();
  EXPECT_LT(rows[1]->CellRight(1), width / 2);
  doc.UndoAll();
  doc.PaginateAll();
  EXPECT_NEAR(rows[1]->CellRight(1), width, 5);
}

TEST(Tables, RowsOfJoinedTablesBeginTogetherAndKeepTheirMargins) {
  TTableDoc doc("a|b/c|d/.");
  TTableRow& lower = *doc.GetTableRows(0)[1];
  // The second row begins 300 twips further left, with its edges moved by the same amount, so its
  // cells keep their widths. A new left edge of 100 must bring both rows to the same start, again
  // without changing widths or the second row's padding of 170.
  lower.LeftEdge -= 300;
  for (TTableCell& cell : lower.Cells) cell.RightEdge -= 300;
  lower.CellPadding[sideTop] = 170;
  const int32_t width = lower.CellRight(1) - lower.CellLeft(1);
  TTableProps props = GetTableProps(doc);
  props.LeftEdge = 100;
  SetTableProps(doc, props);
  for (const TTableRow* row : doc.GetTableRows(0)) {
    EXPECT_EQ(row->LeftEdge, 100);
    EXPECT_EQ(row->CellRight(1) - row->CellLeft(1), width);
    EXPECT_EQ(row->CellPaddingAt(0, sideTop), row == &lower ? 170 : 0);
  }
}

TEST(Tables, BehindARowThePropertiesAreThoseOfItsLastCell) {
  TTableDoc doc("a|b/c|^/.");
  // The caret is at the end of the last row, where no cell is. The cell before it is a
  // continuation of b, so the shading has to reach the whole merged cell: b above and the covered
  // part below, which are the second and the fourth in the list.
  doc.SetCaretAt(doc.GetTable(0).Last, 0);
  TTableProps props = GetTableProps(doc);
  EXPECT_EQ(props.ColumnWidth, 1000);
  props.CellsLook.Shading = 0xFF;
  SetTableProps(doc, props);
  std::vector<TDocColor> colors;
  for (const TRowFormat& row : doc.Formats()) {
    for (const TTableCell& cell : row.Cells) colors.push_back(cell.Shading);
  }
  EXPECT_EQ(colors, std::vector<TDocColor>({AutoColor, 0xFF, AutoColor, 0xFF}));
}

// Whatever is done to the grid short of deleting, all letters stay in sight and merged cells lie above each other.
TEST(Tables, RandomChangesKeepTextAndMerges) {
  // TABLE_SEEDS in the environment sets the number of runs for a longer search; without it there
  // are 60. A run depends on its seed alone, so a failure can be repeated from the seed in the
  // trace.
  const int seeds = std::getenv("TABLE_SEEDS") ? std::atoi(std::getenv("TABLE_SEEDS")) : 60;
  for (int seed = 0; seed < seeds; seed++) {
    std::mt19937 random(static_cast<unsigned>(seed));
    const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
    TTableDoc doc("a|b,c|d/^|e|f/g|h:2000/i|j|k");
    // Odd seeds use tables that prefer the full width, even ones tables with a width of their own,
    // as new columns find their room in different ways.
    for (TTableRow* row : doc.GetTableRows(0)) row->PreferredWidth = seed % 2 * FullTableWidth;
    doc.PaginateAll();
    const auto start = doc.State();
    for (int step = 0; step < 14; step++) {
      const TTable table = doc.GetTable(0);
      const int from = table.Cells[static_cast<size_t>(below(table.Cells.size()))].First;
      // The caret goes to the top of a merge when a covered cell was drawn. In two steps of three
      // a selection of up to nine paragraphs follows, which may end inside a row or cut through a
      // merge.
      doc.SetCaretAt(doc.GetVMergeOriginPar(from), 0, INT32_MAX, cfClearSelection);
      if (below(3) > 0) doc.Select(from, 0, std::min(table.Last, from + below(9)), 1);
      // Eight entries, two of them merging, so that merged cells are frequent enough to meet the
      // other commands. Nothing here deletes, which is why the letters can be checked after each
      // step.
      const std::function<void()> changes[] = {
          [&] { doc.Do.InsertRows(below(2)); },
          [&] { doc.Do.InsertColumns(below(2)); },
          [&] { doc.Do.InsertCells(below(2)); },
          [&] { ColumnAt(doc, doc.GetTableRow(from)->CellLeft(doc.GetCellIndex(from))); },
          [&] { doc.Do.MergeCells(); },
          [&] { doc.Do.MergeCells(); },
          [&] { doc.Do.SplitCells(1 + below(2), 1 + below(3)); },
          [&] { doc.Do.EqualizeColumns(); },
      };
      changes[below(std::size(changes))]();
      std::string letters = doc.Sketch();
      SCOPED_TRACE("seed " + std::to_string(seed) + ": " + letters);
      // Separators, widths and "^" are dropped and the letters sorted, since merging and shifting
      // cells may change their order. A letter that is lost or doubled still shows.
      std::erase_if(letters, [](char c) { return !std::isalpha(c); });
      std::sort(letters.begin(), letters.end());
      ASSERT_EQ(letters, "abcdefghijk");
      const TTable& now = doc.GetTable(0);
      for (const TTable::TCell& cell : now.Cells) {
        if (!cell.Continuation) continue;
        int32_t left = 0, right = 0, originLeft = 0, originRight = 0;
        doc.GetCellExtent(cell.First, left, right);
        doc.GetCellExtent(doc.GetVMergeOriginPar(cell.First), originLeft, originRight);
        // A covered cell must have the left and right edges of the cell it continues, and the
        // length 1, its end mark alone. Text in it would be hidden.
        ASSERT_TRUE(SameWidth(left, originLeft) && SameWidth(right, originRight) && doc.GetParLength(cell.First) == 1);
      }
    }
    doc.SetCaretAt(doc.GetTable(0).Rows[static_cast<size_t>(below(doc.GetTable(0).Rows.size()))].First, 0, INT32_MAX,
                   cfClearSelection);
    const std::string whole = doc.Sketch();
    // Splitting and deleting come last, as they break the rule that all letters stay in one table.
    // One of the four ways to delete is drawn by its number.
    if (below(2))
      doc.Do.SplitTable();
    else
      doc.Do.DeleteCells(TDeleteCells(below(4)));
    ASSERT_EQ(FindFault(doc), "") << seed << ": " << whole << " " << doc.Sketch();
    const auto end = doc.State();
    // Up to fifteen steps are taken back at once and then done again, so a step that undoes itself
    // wrongly is also caught when it only harms the one before it.
    doc.UndoAll();
    ASSERT_EQ(doc.State(), start) << seed;
    doc.RedoAll();
    ASSERT_EQ(doc.State(), end) << seed;
  }
}

TEST(Tables, PicturesShrinkAndGrowWithTheirCells) {
  for (const bool inserts : {false, true}) {
    TUndoneDoc doc;
    TDocBuilder b(doc);
    const TShape& photo = *b.Shape(4000, 2000);
    b.Row({u"", u"b"}).Par();
    TTableRow& row = *doc.GetTableRow(0);
    // The cell is 4500 wide and the picture 4000, so it fits before anything happens. It shrinks
    // either because the cell is narrowed to 3000 or because a new column takes its share of the
    // 9000.
    row.Cells[0].RightEdge = 4500;
    row.Cells[1].RightEdge = 9000;
    doc.PaginateAll();
    doc.Act([&] {
      TRowFormat format = row;
      format.Cells[0].RightEdge = 3000;
      if (inserts)
        doc.Do.InsertColumns(false);
      else
        doc.Do.FormatRows(0, {{&row, format}});
    });
    EXPECT_LT(photo.GetSize().cx, 4000) << inserts;
    EXPECT_LE(photo.GetSize().cx, doc.GetTableRow(0)->Cells[0].RightEdge) << inserts;
    // First narrower still, then far wider than the picture was. Shrinking twice must not lose the
    // first size: at 8000 the picture is back at 4000 by 2000.
    for (const int32_t width : {1500, 8000}) {
      TRowFormat format = row;
      format.Cells[0].RightEdge = width;
      doc.Act([&] { doc.Do.FormatRows(0, {{&row, format}}); });
    }
    EXPECT_EQ(photo.GetSize().cx, 4000) << inserts;  // and no larger than it was
    EXPECT_EQ(photo.GetSize().cy, 2000) << inserts;
  }
}
