// What becomes of cells, rows and columns of a table that are pasted into the same or another one, undone, and put
// back.
#include <set>

#include "editing/ActionKinds.h"
#include "tests/formats/PasteOutlines.h"

namespace {

std::vector<std::string> Parts(const std::string& text, char separator) {
  std::vector<std::string> parts(1);
  for (const char c : text) {
    if (c == separator)
      parts.emplace_back();
    else
      parts.back() += c;
  }
  return parts;
}

int WidthOf(const std::string& cell) {
  const std::vector<std::string> parts = Parts(cell, ':');
  return 1000 * (parts.size() > 1 ? std::stoi(parts[1]) : 1);
}

// "A|a/^|b/T:2": "^" goes on from the cell above, and a title may be several columns wide.
void BuildTable(TDoc& doc, const std::string& sketch) {
  std::string rtf = "{\\rtf1\\paperw20000\\margl1000\\margr1000 ";
  const std::vector<std::string> rows = Parts(sketch, '/');
  for (size_t r = 0; r < rows.size(); r++) {
    const std::vector<std::string> cells = Parts(rows[r], '|');
    const std::vector<std::string> below = r + 1 < rows.size() ? Parts(rows[r + 1], '|') : std::vector<std::string>();
    std::set<int> goOn;  // the edges where cells begin that are merged with those below
    for (int left = 0; const std::string& cell : below) {
      if (cell == "^") goOn.insert(left);
      left += WidthOf(cell);
    }
    std::string texts;
    int right = 0;
    rtf += "\\trowd";
    for (const std::string& cell : cells) {
      const bool goesOn = goOn.contains(right), continues = cell == "^";
      right += WidthOf(cell);
      rtf += (continues ? "\\clvmrg\\cellx" : goesOn ? "\\clvmgf\\cellx" : "\\cellx") + std::to_string(right);
      texts += (continues ? "" : Parts(cell, ':')[0]) + "\\cell ";
    }
    rtf += "\\pard\\intbl " + texts + "\\row ";
  }
  ASSERT_TRUE(doc.LoadBytes(rtf + "\\pard end\\par}"));
}

std::string SketchTable(TDoc& doc) {
  std::string text;
  for (int par = 0; doc.IsInTable(par); par++) {
    if (doc.IsRowEnd(par)) {
      text += doc.IsInTable(par + 1) ? "/" : "";
      continue;
    }
    int32_t left = 0, right = 0;
    doc.GetCellExtent(par, left, right);
    const std::u16string own = doc.Pars[par]->GetText();
    text += (doc.IsVMergeContinuation(par) ? "^" : "") + WideToUtf8(own.substr(0, own.size() - 1));
    if (const int width = (right - left + 500) / 1000; width > 1) text += ":" + std::to_string(width);
    text += doc.IsRowEnd(par + 1) ? "" : "|";
  }
  return text;
}

// Two digits are a cell, its row and its place there, "r1" is a row with its end, "c1" a column. A single cell without
// "*" only gets the caret, and "e1" puts it behind the cells of a row.
void Choose(TDoc& doc, const std::string& cells) {
  const TTable table = doc.GetTable(0);
  if (cells[0] == 'e')
    return (void)doc.SetCaretAt(table.Rows[static_cast<size_t>(cells[1] - '0')].Last, 0, INT32_MAX, cfClearSelection);
  TCompoundFragment chosen;
  for (const std::string& name : Parts(cells.substr(cells[0] == '*'), ' ')) {
    const int number = name[1] - '0';
    for (const TTable::TRow& row : table.Rows) {
      const auto index = static_cast<int>(&row - table.Rows.data());
      if (name[0] == 'r' && index == number) chosen.Gather(doc.GetRowRange(row.First));
      if (name[0] == 'c' || index == name[0] - '0') chosen.Gather(doc.GetCellRangeByIndex(row.First, number));
    }
  }
  if (cells.size() == 2 && isdigit(cells[0]))
    doc.SetCaretAt(chosen[0].Start.Par, 0, INT32_MAX, cfClearSelection);
  else if (cells[0] == 'r')
    doc.Select(chosen.GetBounds());
  else
    doc.SelectRanges(chosen);
}

constexpr const char* Plain = "p|q|r/s|t|u/v|w|x";
constexpr const char* Groups = "A|a|1/^|b|2/^|c|3/B|d|4/^|e|5";
constexpr const char* Rooms = "G|R|w|h/A|K|a|1/^|^|b|2/^|L|c|3/B|M|d|4";
constexpr const char* Footed = "p|q|r/s|t|u/v|w|x/T:2|z";
constexpr const char* Warnings = "M|a|G/^|b|^/^|c|/N|d|G/S|e|G";
constexpr const char* Hours = "Soin|Matin:2|Soir:2/^|7|9|18|20/a|1|2|3|4/b|5|6|7|8";

struct TCase {
  const char *From, *Copied, *To, *Place, *Result;
};

}  // namespace

TEST(Paste, CellsRowsAndColumnsComeAmongOthersAsAReaderExpects) {
  const TCase cases[] = {
      // A row beside a merged cell is one, the first as any other. It joins the group of its new place.
      {Groups, "01 02", Groups, "31", "A|a|1/^|b|2/^|c|3/B|a|1/^|d|4/^|e|5"},
      {Groups, "11 12", Groups, "31", "A|a|1/^|b|2/^|c|3/B|b|2/^|d|4/^|e|5"},
      {Groups, "r2", Groups, "31", "A|a|1/^|b|2/^|c|3/B|c|3/^|d|4/^|e|5"},
      {Groups, "01 02", Groups, "41", "A|a|1/^|b|2/^|c|3/B|d|4/^|a|1/^|e|5"},
      {Groups, "01 02 11 12 21 22", Groups, "41", "A|a|1/^|b|2/^|c|3/B|d|4/^|a|1/^|b|2/^|c|3/^|e|5"},
      {Groups, "r0 r1 r2", Groups, "31", "A|a|1/^|b|2/^|c|3/A|a|1/^|b|2/^|c|3/B|d|4/^|e|5"},
      {Groups, "01 02", Groups, "31 32", "A|a|1/^|b|2/^|c|3/B|a|1/^|e|5"},
      {Groups, "11 12", Groups, "r3", "A|a|1/^|b|2/^|c|3/B|b|2/^|e|5"},
      {Groups, "11 12", Groups, "r3 r4", "A|a|1/^|b|2/^|c|3/|b|2"},
      {Groups, "r0", Groups, "31 32", "A|a|1/^|b|2/^|c|3/A|a|1/B|d|4/^|e|5"},
      {Warnings, "r2", Warnings, "r1", "M|a|G/^|c|^/^|c|/N|d|G/S|e|G"},
      {"A|a|x/B|b|y/^|c|z", "r2", "M|a|G/^|b|^/N|d|G", "r1", "M|a|G/^|c|z/N|d|G"},
      // So are those beside merged cells of which some end with them, and beside a group of one; a heading is none.
      {Rooms, "12 13 22 23", Rooms, "42", "G|R|w|h/A|K|a|1/^|^|b|2/^|L|c|3/B|M|a|1/^|^|b|2/^|^|d|4"},
      {Rooms, "12 13 22 23", Rooms, "32", "G|R|w|h/A|K|a|1/^|^|b|2/^|L|a|1/^|^|b|2/^|^|c|3/B|M|d|4"},
      {Rooms, "22 23 32 33", Rooms, "12", "G|R|w|h/A|K|b|2/^|^|c|3/^|^|a|1/^|^|b|2/^|L|c|3/B|M|d|4"},
      {Rooms, "42 43", Rooms, "22", "G|R|w|h/A|K|a|1/^|^|d|4/^|^|b|2/^|L|c|3/B|M|d|4"},
      {Rooms, "02 03", Rooms, "42", "G|R|w|h/A|K|a|1/^|^|b|2/^|L|c|3/B|M|w|h"},
      {Groups, "11 12", Rooms, "22", "G|R|w|h/A|K|a|1/^|^|b|2/^|^|b|2/^|L|c|3/B|M|d|4"},
      // Elsewhere it has the cells that were seen.
      {Groups, "11 12", "p|q/s|t", "11", "p|q/b|2/s|t"},
      {Groups, "11 12", Plain, "11", "p|q|r/|b|2/s|t|u/v|w|x"},
      {Groups, "11 12", Plain, "10 11", "p|q|r/b|2|u/v|w|x"},
      {Plain, "r0", Groups, "11", "A|a|1/^|b|2/^|c|3/p|q|r/B|d|4/^|e|5"},
      {Plain, "01 02 11 12", Groups, "41", "A|a|1/^|b|2/^|c|3/B|d|4/^|q|r/^|t|u"},
      {Plain, "01 02 11 12", Groups, "r1", "A|a|1/^|q|r/^|t|u/^|c|3/B|d|4/^|e|5"},
      // Titles and sums go along into the columns of the others, and those there follow new columns.
      {"T:3/p|q|r/S:2|z", "r0 r1 r2", "a|b/c|d", "10", "a|b|/T:3/p|q|r/S:2|z/c|d|"},
      {"T:2/p|q", "r0 r1", Plain, "11", "p|q|r/T:3/p|q|/s|t|u/v|w|x"},
      {"a|b|c|d/e|f|g|h", "r1", "T:3/p|q|r/s|t|u", "21", "T:4/p|q|r|/e|f|g|h/s|t|u|"},
      // An empty cell behind a sum has no room for one.
      {"a|b/c|d", "r1", "p|q|r|s/T:2|y|", "12", "p|q|r|s/c|d||/T:2|y|"},
      // At the end of a row it comes below.
      {Plain, "r0", Plain, "e1", "p|q|r/s|t|u/p|q|r/v|w|x"},
      {Plain, "r0 r1", Plain, "e2", "p|q|r/s|t|u/v|w|x/p|q|r/s|t|u"},
      {Plain, "r0 r1 r2", Groups, "e4", "A|a|1/^|b|2/^|c|3/B|d|4/^|e|5/p|q|r/s|t|u/v|w|x"},
      {Groups, "r1", Groups, "e2", "A|a|1/^|b|2/^|c|3/^|b|2/B|d|4/^|e|5"},
      // A heading is no name of a group.
      {Groups, "r1", "T|U|V/A|a|1/^|b|2", "01", "|b|2/T|U|V/A|a|1/^|b|2"},
      // A column below a title comes in beside others, under theirs.
      {Hours, "11 21 31", Hours, "12", "Soin|Matin:3|Soir:2/^|7|7|9|18|20/a|1|1|2|3|4/b|5|5|6|7|8"},
      {Hours, "12 22 32", Hours, "33", "Soin|Matin:2|Soir:3/^|7|9|9|18|20/a|1|2|2|3|4/b|5|6|6|7|8"},
      {Hours, "11 12 21 22 31 32", Hours, "33", "Soin|Matin:2|Soir:4/^|7|9|7|9|18|20/a|1|2|1|2|3|4/b|5|6|5|6|7|8"},
      // So does one above a closing line, in whichever row the caret is.
      {Footed, "01 11 21", Footed, "20", "q|p|q|r/t|s|t|u/w|v|w|x/T:3|z"},
      {Footed, "02 12 22", Footed, "11", "p|r|q|r/s|u|t|u/v|x|w|x/T:3|z"},
      {Plain, "c0", Footed, "22", "p|q|p|r/s|t|s|u/v|w|v|x/T:2||z"},
      {Hours, "01 02", Hours, "21", "Soin|Matin:2|Soir:2/^|7|9|18|20/a|Matin|Soir|3|4/b|5|6|7|8"},
      // A longer one begins with the headings, too, and its last rows are new.
      {Plain, "c1", "T:3/a|b|c/d|e|f", "12", "T:4/a|b|q|c/d|e|t|f/||w|"},
      {Plain, "c1", "T||/a|b|c/d|e|f", "12", "T|||/a|b|q|c/d|e|t|f/||w|"},
      {Plain, "c1", "T||/a|b|c/d|e|f", "22", "T|||/a|b|q|c/d|e|t|f/||w|"},
      {"T||/p|q|r/s|t|u", "c1", "a|b|c/d|e|f", "01", "a|q|b|c/d|t|e|f"},
      {"T||/p|q|r/s|t|u", "11 21", "U||/a|b|c/d|e|f", "21", "U|||/a|q|b|c/d|t|e|f"},
      // What stands in a row beside the rest of a title or sum comes along.
      {"p|q|r/s|t|u/T:2|z", "01 02 11 12 20 21", "a|b/c|d", "01", "a|q|r|b/c|t|u|d/|T|z|"},
      {"O|V:2/^|p|c/a|1|2", "00 01 10 11 20 21", "a|b/c|d", "01", "a|O|p|b/c|a|1|d"},
      // So does a cell that it shares with another one in the middle, selected or not.
      {"p|q|r/s|t|u/v|w:2/x|y|z", "01 11 31", "a|b/c|d", "01", "a|q|b/c|t|d/|w|/|y|"},
      // Merged cells are none of several rows without those that stood beside them.
      {"h|i|j/x|A|B/y|^|^/z|c|d", "11 12 21 22 31 32", "p|q/r|s", "10", "p|q/A|B/c|d"},
      // It ends above the sums there, beside which its own comes; and leaves titles that stood over others, too.
      {Plain, "c1", "a|b|c/T:2|y", "02", "a|b|q|c/||t|/||w|/T:2||y"},
      {Footed, "02 12 22 31", "a|b|c/T:2|y", "02", "a|b|r|c/||u|/||x|/T:2|z|y"},
      {Footed, "02 12 22 31", "a|b|c/d|e|f/g|h|i/j|k|l/T:2|y", "02", "a|b|r|c/d|e|u|f/g|h|x|i/j|k||l/T:2|z|y"},
      {"T:3/p|q|r/s|t|u/S:3", "00 11 21 30", Plain, "01", "p|q|q|r/s|t|t|u/v||w|x"},
      // One as long as the table meets it row by row, whichever cells are merged; only one from below a title stays so.
      {Plain, "c2", "h:2|i/a|b|c/d|e|f", "e2", "h:2|i|r/a|b|c|u/d|e|f|x"},
      {Plain, "c2", "a|b|c/d|e|f/T:2|y", "02", "a|b|r|c/d|e|u|f/T:2|x|y"},
      {"T:3/p|q|r/s|t|u", "12 22", "T:3/h:2|i/a|b|c", "22", "T:4/h:2|r|i/a|b|u|c"},
      {"O|V:2/a|p|q/b|1|2", "11 21", "O|V:2/a|p|q/b|1|2", "20", "|O|V:2/p|a|p|q/1|b|1|2"},
      // A longer one fills the selected cells, a shorter one each column of them.
      {Plain, "c1", Plain, "02 12", "p|q|q/s|t|t/v|w|x"},
      {Plain, "01 11", Plain, "00 02 10 12", "q|q|q/t|t|t/v|w|x"},
  };
  for (const auto& [from, copied, to, place, result] : cases) {
    SCOPED_TRACE(std::string(from) + " " + copied + " to " + place);
    TDoc source, doc;
    BuildTable(source, from);
    BuildTable(doc, to);
    ASSERT_EQ(SketchTable(doc), to);
    Choose(source, copied);
    Choose(doc, place);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    EXPECT_EQ(SketchTable(doc), result);
  }
}

TEST(Paste, TitlesSumsAndGroupsOfOtherProgramsHaveTheirOwnCells) {
  for (const auto& [table, place, result] :
       {std::tuple("h|i|j/T:3/a|b|c/S:2|d", "10", "h|i|j/U:3/x|y|1/V:2|2/G|p|3/^|q|4/T:3/a|b|c/S:2|d"),
        {"h|i|j/T:3/a|b|c/S:2|d", "e3", "h|i|j/T:3/a|b|c/S:2|d/U:3/x|y|1/V:2|2/G|p|3/^|q|4"},
        {"h|i|j/a|b|c", "10", "h|i|j/U:3/x|y|1/V:2|2/G|p|3/^|q|4/a|b|c"},
        {"h|i/a|b", "10", "h|i|/U:3/x|y|1/V:2|2/G|p|3/^|q|4/a|b|"}}) {
    TDoc doc;
    BuildTable(doc, table);
    Choose(doc, place);
    Outcome(doc, [&] {
      Paste(doc, {.Source = TPasteData::Html,
                  .Data = "StartHTML:14\r\n<table><tr><td colspan=3>U<tr><td>x<td>y<td align=right>1"
                          "<tr><td colspan=2 align=right>V<td>2"
                          "<tr><td rowspan=2>G<td>p<td>3<tr><td>q<td>4</table>"});
    });
    EXPECT_EQ(SketchTable(doc), result);
    for (int par = 0; doc.IsInTable(par); par++) {
      const char16_t first = doc.Pars[par]->GetText()[0];
      EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], first == u'V' || first == u'1' ? paRight : paLeft);
    }
  }
}

TEST(Paste, RowsOfOtherProgramsTakeThePlaceOfOthersWithText) {
  for (const auto& [table, rows, result] :
       {std::tuple("h|i|j/T:3/a|b|c/d|e|f/g|k|l", "r1 r2 r3", "h|i|j/U:3/x|y|1/g|k|l"),
        {"h|i|j/a|b|c/d|e|f", "r2", "h|i|j/a|b|c/U:3/x|y|1"},
        {"h|i|j/||/||/||/a|b|c", "r1 r2 r3", "h|i|j/U||/x|y|1/||/a|b|c"}}) {
    TDoc doc;
    BuildTable(doc, table);
    Choose(doc, rows);
    const std::string page = "StartHTML:14\r\n<table><tr><td colspan=3>U<tr><td>x<td>y<td>1</table>";
    Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::Html, .Data = page}); });
    EXPECT_EQ(SketchTable(doc), result);
  }
}

TEST(Paste, RowsOnTheLineBelowATableAreRowsOfIt) {
  const std::string wide = "p:3|q:3|r:3/s:3|t:3|u:3/";
  const struct {
    const char *From, *Copied;
    std::string Result;
  } cases[] = {{Plain, "r1", wide + "s:3|t:3|u:3"},
               {"a|b/c|d", "r1", wide + "c:3|d:3|:3"},
               {"a|b|c|d/e|f|g|h", "r1", "p:3|q:3|r:3|:3/s:3|t:3|u:3|:3/e:3|f:3|g:3|h:3"},
               {Footed, "r3", wide + "T:6|z:3"},
               {Groups, "r2", wide + ":3|c:3|3:3"},
               // Other cells are a table of their own.
               {Plain, "01 02 11 12", "p:3|q:3|r:3/s:3|t:3|u:3"},
               {Plain, "c1", "p:3|q:3|r:3/s:3|t:3|u:3"}};
  for (const auto& [from, copied, result] : cases) {
    TDoc source, doc;
    BuildTable(source, from);
    BuildTable(doc, "p:3|q:3|r:3/s:3|t:3|u:3");
    Choose(source, copied);
    doc.SetCaretAt(8, 0);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    EXPECT_EQ(SketchTable(doc), result);
  }
}

TEST(Paste, CellsThatStandAloneAreAWholeTable) {
  for (const auto& [copied, result] : {std::pair("00 11 21 30", "T/q/t/S"), {"21 22", "t|u"}, {"r2", "s|t|u"}}) {
    TDoc source, doc;
    BuildTable(source, "T:3/p|q|r/s|t|u/S:2|z");
    // As some programs write it, each line is said of one cell only.
    for (TTableRow* row : source.GetTableRows(0)) {
      for (TTableCell& cell : row->Cells) cell.Borders[sideLeft] = cell.Borders[sideBottom] = {10, bsSingle};
      row->Cells.back().Borders[sideRight] = {10, bsSingle};
    }
    source.GetTableRow(0)->Cells[0].Borders[sideTop] = {10, bsSingle};
    Choose(source, copied);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(SketchTable(doc), result);
    const TList<TTableRow*> rows = doc.GetTableRows(0);
    for (const TTableRow* row : rows) {
      EXPECT_TRUE(row->Cells.front().Borders[sideLeft].IsVisible()) << result;
      EXPECT_TRUE(row->Cells.back().Borders[sideRight].IsVisible()) << result;
    }
    for (const TTableCell& cell : rows[0]->Cells) EXPECT_TRUE(cell.Borders[sideTop].IsVisible()) << result;
    for (const TTableCell& cell : rows.Last()->Cells) EXPECT_TRUE(cell.Borders[sideBottom].IsVisible()) << result;
  }
}

TEST(Paste, TablesAreAlignedWhenTheLineBetweenThemIsDraggedAway) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\trowd\cellx3000\intbl a\cell\row\pard b\par)"
                            R"(\trowd\cellx2000\intbl c\cell\row\pard d\par e\par})"));
  doc.Select({{2, 0}, {3, 0}});
  EXPECT_EQ(Outcome(doc, [&] { CopySelectionTo(doc, {6, 0}, true); }), "a|/c|/d¶b¶e¶");
  EXPECT_EQ(doc.GetTableRow(2)->CellRight(0), 3000);
}

TEST(Paste, CellsThatWereCutComeBackToTheirPlace) {
  const struct {
    const char *Table, *Cut, *Left, *Place;
  } cases[] = {{Groups, "01 02", "A|b|2/^|c|3/B|d|4/^|e|5", "01"},
               {Groups, "11 12", "A|a|1/^|c|3/B|d|4/^|e|5", "11"},
               {Groups, "r0 r1", "A|c|3/B|d|4/^|e|5", "01"},
               {Groups, "01 02 11 12", "A|c|3/B|d|4/^|e|5", "01"},
               {Groups, "01 02 11 12 21 22", "A||/B|d|4/^|e|5", "01"},
               {Groups, "c1 c2", "A||/^||/^||/B||/^||", "01"},
               {Groups, "c1", "A|1/^|2/^|3/B|4/^|5", "01"},
               {Plain, "r1", "p|q|r/v|w|x", "10"},
               {Plain, "11 12 21 22", "p|q|r/s||/v||", "11"},
               {Footed, "02 12 22", "p|q|/s|t|/v|w|/T:2|z", "12"}};
  for (const auto& [table, cells, left, place] : cases) {
    SCOPED_TRACE(cells);
    TDoc doc;
    BuildTable(doc, table);
    Choose(doc, cells);
    TPasteData data = CopySelection(doc);
    data.IsCut = data.IsMoved = true;
    doc.Do.Run(daDeleteText, [&] { DeleteMovedSelection(doc); });
    EXPECT_EQ(SketchTable(doc), left);
    Choose(doc, place);
    Paste(doc, data);
    EXPECT_EQ(SketchTable(doc), table);
  }
}

TEST(Paste, CellsThatMoveInTheirTableStayWhatTheyWere) {
  const struct {
    const char *Table, *Cells, *Place, *Result;
  } cases[] = {{Warnings, "r4", "30", "M|a|G/^|b|^/^|c|/S|e|G/N|d|G"},  // beside the same text, and beside none
               {Warnings, "r0", "30", "M|b|G/^|c|/M|a|G/N|d|G/S|e|G"},
               {Warnings, "r3", "00", "N|d|G/M|a|G/^|b|^/^|c|/S|e|G"},
               {Warnings, "r2", "01", "M|c|/^|a|G/^|b|^/N|d|G/S|e|G"},
               {Warnings, "r4", "11", "M|a|G/^|b|^/^|c|/S|e|G/N|d|G"},
               {Rooms, "c2 c3", "00", "w|h|G|R/a|1|A|K/b|2|^|^/c|3|^|L/d|4|B|M"},
               // Columns stay below the title, and above the sum, that they shared with others.
               {Footed, "00 10 20", "12", "q|p|r/t|s|u/w|v|x/T:2|z"},
               {"O|V:2|n/^|p|c|m/a|1|2|3", "11 21", "13", "O|V:2|n/^|c|p|m/a|2|1|3"},
               {"O|V:2|n/^|p|c|m/a|1|2|3", "12 22", "11", "O|V:2|n/^|c|p|m/a|2|1|3"},
               {"O|V:2|n/^|p|c|m/a|1|2|3", "12 22", "20", "|O|V|n/c|^|p|m/2|a|1|3"},
               // Merged cells go whole, also beside a title that stands only partly over the columns.
               {"O|V:3|n/^|p|c:2|^/a|1|2:2|3", "01 02 12 13 22 23", "20", ":2|n|O|V/c:2||^|p/2:2|3|a|1"}};
  for (const auto& [table, cells, place, result] : cases) {
    TDoc doc;
    BuildTable(doc, table);
    Choose(doc, place);
    const TDocPos target = doc.Caret;
    Choose(doc, cells);
    Outcome(doc, [&] { CopySelectionTo(doc, target, true); });
    EXPECT_EQ(SketchTable(doc), result);
  }
}

TEST(Paste, ATitleAmongRowsBesideNamesGoesWithThem) {
  TDoc doc;
  BuildTable(doc, "h|i|j/A|a|1/^|b|2/T:3/B|c|3/S:2|6");
  Choose(doc, "11 12 21 22 30 41 42");
  Outcome(doc, [&] { CopySelectionTo(doc, {21, 0}, true); });
  EXPECT_EQ(SketchTable(doc), "h|i|j/A||/B||/S:2|6/A|a|1/^|b|2/T:3/B|c|3");
}

TEST(Paste, RowsWithATextOfTheirOwnGoPastMergedCells) {
  const auto paste = [](const TPasteData& data) {
    TDoc doc;
    BuildTable(doc, Groups);
    Choose(doc, "11");
    Outcome(doc, [&] { Paste(doc, data); });
    return SketchTable(doc);
  };
  EXPECT_EQ(paste(TPasteData::FromText(u"x\ty\tz\n")), "A|a|1/^|b|2/^|c|3/x|y|z/B|d|4/^|e|5");
  TDoc source;  // a number is one, too
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}\trowd\cellx1000\cellx2000\cellx3000)"
      R"(\intbl\ls1\cell\pard\intbl y\cell z\cell\row\pard\intbl\cell\cell\cell\row\pard end\par})"));
  Choose(source, "r0");
  EXPECT_EQ(paste(CopySelection(source)), "A|a|1/^|b|2/^|c|3/|y|z/B|d|4/^|e|5");
}

// Two tables whose rows are numbered, with a list for each or one for both.
TEST(Paste, NumbersOfRowsCountWithThoseOfTheirTable) {
  const auto table = [](int list, const std::string& texts) {
    std::string rtf;
    for (const char text : texts)
      rtf += "\\trowd\\cellx900\\cellx1800\\pard\\intbl\\ls" + std::to_string(list) + " \\cell\\pard\\intbl " + text +
             "\\cell\\row";
    return rtf + "\\pard t\\par ";
  };
  const std::string numbers = R"({\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}})";
  const std::string head = R"({\rtf1{\*\listtable{\list)" + numbers + R"(\listid1}{\list)" + numbers +
                           R"(\listid2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
  const auto see = [](TDoc& doc) {
    doc.RenumberLists();
    std::u16string seen;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      if (doc.IsRowEnd(par) || !doc.IsInTable(par)) continue;
      const std::u16string text =
          doc.Pars[par]->GetList() ? doc.Pars[par]->NumberPar->GetText() : doc.Pars[par]->GetText();
      seen += text.substr(0, text.size() - 1);
    }
    return WideToUtf8(seen);
  };
  const struct {
    int SecondList, Row, Place;  // paragraphs: where the row begins, and where it goes
    bool Moves;
    const char* Result;
  } cases[] = {{2, 7, 6, true, "1.a2.b3.c1.d"},  // on the line below the first table
               {2, 0, 10, true, "1.b1.c2.a3.d"},
               {1, 0, 7, false, "1.a2.b3.a4.c5.d"}};
  for (const auto& [second, row, place, moves, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(head + table(1, "ab") + table(second, "cd") + "}"));
    doc.Select(doc.GetRowRange(row));
    Outcome(doc, [&] { CopySelectionTo(doc, {place, 0}, moves); });
    EXPECT_EQ(see(doc), result);
  }
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(head + table(1, "ab") + table(2, "cde") + "}"));
  doc.Select(doc.GetTableRange(0));
  TPasteData rows = CopySelection(doc);
  doc.Select({{10, 0}, {15, 1}});
  Outcome(doc, [&] { Paste(doc, rows); });
  EXPECT_EQ(see(doc), "1.a2.b1.c2.a3.b") << "over the last two";
}
