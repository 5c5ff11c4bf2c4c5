// Columns and cells that are moved or copied keep the numbers that they showed, and so do those that stay.
#include "tests/formats/PasteOutlines.h"

using namespace std::string_literals;

namespace {

// As Build does; a digit in front of a text names its list. All lists count 1. 2. 3.
void BuildNumbered(TDoc& doc, std::string_view outline) {
  std::string lists, overrides, rtf, row;
  for (const char id : {'1', '2', '3'}) {
    // The suffix makes a std::string of the literal; a char plus a plain literal would be pointer
    // arithmetic.
    lists += R"({\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}\fi-360\li360}\listid)" + (id + "}"s);
    overrides += R"({\listoverride\listid)" + (id + R"(\ls)"s) + id + "}";
  }
  int cells = 0;
  // True before the first character of each paragraph, where a digit picks the list. std::exchange
  // clears it, so the paragraph is opened once, and the marks | & / set it again.
  bool begins = true;
  for (const char c : outline) {
    if (std::exchange(begins, false)) row += R"(\pard\intbl)" + (isdigit(c) ? R"(\ls)"s + c : "") + " ";
    if (c == '|') {
      row += R"(\cell)";
      cells++;
    } else if (c == '&') {
      row += R"(\par)";
    } else if (c == '/') {
      // The \cellx of a row go in front of its content, but their number is known only here, so
      // the content is gathered in row. An outline therefore has to end with "/".
      rtf += R"(\trowd)";
      for (int cell = 1; cell <= cells; cell++) rtf += R"(\cellx)" + std::to_string(1400 * cell);
      rtf += row + R"(\row)";
      row.clear();
      cells = 0;
    } else if (!isdigit(c)) {
      row += c;
    }
    begins = c == '|' || c == '&' || c == '/';
  }
  // The paragraph "end" is the last one, which Shown leaves out.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable)" + overrides + "}" + rtf +
                            R"(\pard\plain end\par})"));
}

std::string Shown(TDoc& doc) {
  doc.RenumberLists();
  std::u16string text;
  for (int par = 0; par < doc.GetStoryEnd(stMainText); par++) {
    std::u16string number = doc.Pars[par]->GetListNumberText();
    // Makes "1" of "1.". A digit is a list in an outline but a number in the result, so "1a|/1b|/"
    // comes back as "1a|/2b|/".
    std::erase_if(number, [](char16_t c) { return c <= u' ' || c == u'.'; });
    const std::u16string own = doc.Pars[par]->GetText();
    const char16_t mark = own.back();
    // The end of a row is a paragraph of its own that holds just the mark, so it adds only "/".
    text += number + own.substr(0, own.size() - 1) + (mark == scCellEnd ? u'|' : mark == scRowEnd ? u'/' : u'&');
  }
  return WideToUtf8(text);
}

// Of the rows from one on.
void SelectColumns(TDoc& doc, int first, int last, int row = 0) {
  std::vector<int> pars;
  // Takes all paragraphs of a cell. last may lie beyond the table, as in 0 to 9 for every column.
  for (const TTable::TCell& cell : doc.GetTable(0).Cells) {
    const bool isMeant = cell.Row >= row && cell.Index >= first && cell.Index <= last;
    for (int par = cell.First; isMeant && par <= cell.Last; par++) pars.push_back(par);
  }
  SelectPars(doc, pars);
}

}  // namespace

TEST(NumbersInTables, StayWithTheirColumn) {
  // In the first table one list runs down column 0. Copied, both columns must show 1 2 3; if they
  // shared the list, it would count across them, with 1a and 2a in the first row and 3b and 4b in
  // the next.
  const struct {
    std::string Table;
    int Column, Before;
    std::string Moved, Copied;
  } cases[] = {
      {"1a|x|y|/1b|x|y|/1c|x|y|/", 0, 2, "x|1a|y|/x|2b|y|/x|3c|y|/", "1a|x|1a|y|/2b|x|2b|y|/3c|x|3c|y|/"},
      {"1|x|y|/1|x|y|/1|x|y|/", 0, 2, "x|1|y|/x|2|y|/x|3|y|/", "1|x|1|y|/2|x|2|y|/3|x|3|y|/"},
      {"1a|2b|3c|/1a|2b|3c|/", 2, 1, "1a|1c|1b|/2a|2c|2b|/", "1a|1c|1b|1c|/2a|2c|2b|2c|/"},
      {"1a&1b|2c&2d|/1e|3f|/", 1, 0, "1c&2d|1a&2b|/1f|3e|/", "1c&2d|1a&2b|1c&2d|/1f|3e|1f|/"},
      {"x|1|/x|1|/", 0, 1, "x|1|/x|2|/", "x|x|1|/x|x|2|/"},
  };
  for (const auto& [table, column, before, moved, copied] : cases) {
    for (const bool moves : {false, true}) {
      SCOPED_TRACE(table);
      TDoc doc;
      BuildNumbered(doc, table);
      const std::string was = Shown(doc);
      // Cells of the first row come first, so Before is a column of that row.
      const int place = doc.GetTable(0).Cells[static_cast<size_t>(before)].First;
      SelectColumns(doc, column, column);
      CopySelectionTo(doc, {place, 0}, moves);
      EXPECT_EQ(Shown(doc), moves ? moved : copied);
      doc.Undo();
      EXPECT_EQ(Shown(doc), was);
      doc.Redo();
      EXPECT_EQ(Shown(doc), moves ? moved : copied);
    }
  }
}

// In the first case u and v go on below 1a as 2 and 3, while x shows no number although it covers
// a numbered cell. In the third a single cell fills both rows. In the last the cells had no
// numbers, so u and v count for themselves beside the column of a.
TEST(NumbersInTables, AreThoseOfTheCellsThatArePastedOver) {
  const struct {
    std::string From, Table;
    int First, Last, Row;  // of the cells there; all others come
    std::string Then;
  } cases[] = {
      {"1u|x|/1v|x|/", "1a|2b|y|/1a|2b|y|/1a|2b|y|/", 0, 1, 1, "1a|1b|y|/2u|x|y|/3v|x|y|/"},
      {"1u|/1v|/", "x|y|/x|y|/x|y|/", 0, 0, 1, "x|y|/1u|y|/2v|y|/"},
      {"1u|/", "1a|y|/1a|y|/1a|y|/", 0, 0, 1, "1a|y|/2u|y|/3u|y|/"},
      {"1u|/1v|/", "1a|y|/1a|y|/1a|y|/", 1, 1, 0, "1a|1u|/2a|2v|/3a|y|/"},
  };
  for (const auto& [from, table, first, last, row, then] : cases) {
    SCOPED_TRACE(from + " " + table);
    TDoc source, doc;
    BuildNumbered(source, from);
    SelectColumns(source, 0, 9);
    BuildNumbered(doc, table);
    SelectColumns(doc, first, last, row);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    EXPECT_EQ(Shown(doc), then);
  }
}

TEST(NumbersInTables, GoOnWhenSeveralItemsFillCells) {
  TDoc source, doc;
  BuildNumbered(source, "1a&1b&1c|/");
  // Ends in front of the mark of the cell, so three paragraphs are copied and not a cell. Each of
  // the selected cells then gets one.
  source.Select({{0, 0}, {2, 1}});
  BuildNumbered(doc, "x|y|/x|y|/x|y|/");
  SelectColumns(doc, 1, 1);
  Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
  EXPECT_EQ(Shown(doc), "x|1a|/x|2b|/x|3c|/");
}

// New cells would be counted if they looked like those beside them.
TEST(NumbersInTables, AreNotShownByCellsThatOnlyFillUpTheColumns) {
  // What comes has two rows or one and the table has three, so the new column ends in one or two
  // empty cells.
  for (const auto& [from, result] : {std::pair("u|/v|/", "u|1a|/v|2b|/|3c|/"), {"1u|/", "1u|1a|/|2b|/|3c|/"}}) {
    TDoc source, doc;
    BuildNumbered(source, from);
    SelectColumns(source, 0, 0);
    BuildNumbered(doc, "1a|/1b|/1c|/");
    TPasteData data = CopySelection(source);
    data.Mode = pmNewColumns;
    doc.SetCaretAt(0, 0);
    Outcome(doc, [&] { Paste(doc, data); });
    EXPECT_EQ(Shown(doc), result);
  }
}

// Each decision has its votes below it.
TEST(NumbersInTables, GoOnBelowAnItemThatMovesWithItsTable) {
  const std::string votes = R"(\trowd\cellx900\pard\intbl v\cell\row)", item = R"(\pard\ls1 )";
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
                    item + R"(a\par)" + votes + item + R"(b\par)" + votes + R"(\pard end\par})"));
  // Paragraphs 0 to 2 are a, its vote and the end of the row, 3 to 5 the same for b. The list
  // counts by place, so b becomes 1 and a becomes 2.
  doc.Select({{3, 0}, {6, 0}});
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(Shown(doc), "1b&v|/2a&v|/");
}

TEST(NumbersInTables, RunOnFromTableToTableWhereTheseChangePlaces) {
  const auto table = [](const std::string& name) {
    // The x keeps the tables apart from each other.
    return R"(\trowd\cellx900\pard\intbl N\cell\row\pard\intbl\ls1 )" + name + R"(\cell\row\pard x\par)";
  };
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
                    table("a") + table("b") + R"(\pard end\par})"));
  // Takes the first table without its x, and 10 is the last paragraph. One list counts through
  // both tables, so b, now above, becomes 1 and a becomes 2.
  doc.Select({{0, 0}, {4, 0}});
  CopySelectionTo(doc, {10, 0}, true);
  EXPECT_EQ(Shown(doc), "x&N|/1b|/x&N|/2a|/");
}
