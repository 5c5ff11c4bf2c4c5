// Where lines and pages end. Times New Roman 12 on the default page: a line is 276 twips high, 50 fill a page.
#include <gtest/gtest.h>

#include "document/layout/DocLayout.h"
#include "document/layout/Statistics.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "foundation/managers/Tabs.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Counts main text only, so notes and headers don't disturb the expected numbers. A page past the
// end counts as 0 lines.
int LinesOnPage(TDocLayout& doc, int page) {
  return page < doc.PageCount() ? doc.Pages[static_cast<size_t>(page)]->CountLines(StorySet(stMainText)) : 0;
}

// Lays out the whole document first, so the callers need no PaginateAll of their own before they
// look at lines and boxes.
std::vector<int> LinesPerPage(TDocLayout& doc) {
  doc.PaginateAll();
  std::vector<int> lines;
  for (int i = 0; i < doc.PageCount(); i++) lines.push_back(LinesOnPage(doc, i));
  return lines;
}

// For each page the lines in its columns: text, "+" footnotes, "*" endnotes.
std::vector<std::string> ColumnsPerPage(TDocLayout& doc) {
  // The columns of successive areas are strung together without a mark between the areas: "2 1 1"
  // may be two columns and one full-width area below them. A column without main text but with
  // notes shows as "0+49"; note counts of zero are left out.
  doc.PaginateAll();
  std::vector<std::string> pages;
  for (const auto& page : doc.Pages) {
    std::string& text = pages.emplace_back();
    for (const TBox* area : *page) {
      for (const TBox* column : *area) {
        if (!text.empty()) text += ' ';
        text += std::to_string(column->CountLines(StorySet(stMainText)));
        if (const int notes = column->CountLines(StorySet(stFootnotes))) text += "+" + std::to_string(notes);
        if (const int notes = column->CountLines(StorySet(stEndnotes))) text += "*" + std::to_string(notes);
      }
    }
  }
  return pages;
}

// Unlike LinesOnPage this checks no range: the page must exist already.
TLine* FirstLine(TDocLayout& doc, int page) {
  return doc.Pages[static_cast<size_t>(page)]->FirstLine(StorySet(stMainText));
}

// On the default page 80 of these words make four lines and 60 make three, which the expected
// counts below rely on. Columns and table cells hold fewer words per line. A count of 0 gives an
// empty text.
std::u16string Words(int count) {
  std::u16string text;
  while (count-- > 0) text += u"mot ";
  return text;
}

using Counts = std::vector<int>;

}  // namespace

TEST(Pages, FiftyLinesFillAPage) {
  TDocLayout doc;
  TDocBuilder(doc).Pars(101, u"Ligne");
  EXPECT_EQ(LinesPerPage(doc), (Counts{50, 50, 1}));
  EXPECT_EQ(doc.Pars[0]->Lines[0]->Height, 276);
}

TEST(Pages, KeepWithNextAndWidows) {
  TDocLayout heading;
  // The title would be the 50th line with nothing of its successor below it, so it moves: 49
  // lines, then the title and three more.
  TDocBuilder(heading).Pars(49, u"Ligne").Par(u"Titre", {{ppKeepWithNext, 1}}).Pars(3, u"Ligne");
  EXPECT_EQ(LinesPerPage(heading), (Counts{49, 4}));

  TDocLayout widows;
  // Three of the four lines would fit below the 47, but the fourth would then stand alone on the
  // next page. The third goes along with it, which makes 47 + 2 lines and 2 lines.
  TDocBuilder(widows).Pars(47, u"Ligne").Par(Words(80), {{ppWidowControl, 1}});
  // Building the text lays nothing out; the lines exist only after LinesPerPage has paginated.
  ASSERT_EQ(widows.Pars[47]->GetLineCount(), 0);
  EXPECT_EQ(LinesPerPage(widows), (Counts{49, 2}));
  EXPECT_EQ(widows.Pars[47]->GetLineCount(), 4);
  EXPECT_EQ(FirstLine(widows, 1)->Index, 2);

  TDocLayout three;  // neither of its ends may stand alone
  // Two lines would fit and leave one alone behind them; moving a second one over would leave the
  // first alone. So the paragraph moves whole.
  TDocBuilder(three).Pars(48, u"Ligne").Par(Words(60), {{ppWidowControl, 1}});
  EXPECT_EQ(LinesPerPage(three), (Counts{48, 3}));
}

TEST(Pages, WhatKeepsTogetherForLongerThanAPageRunsOn) {
  struct TCase {
    int Before, Kept, Columns;
    std::u16string Text;  // of the paragraphs that keep with the next one
    Counts Expected;
  };
  const std::u16string three = Words(60);
  // 49 kept lines and "Fin" are exactly a page, so they leave the 20 lines above and move
  // together. With 50 kept ones the group has 51 lines and fits nowhere, so it runs on where it
  // stands: 50 and 21. With 48 lines above, where only two more would fit, the long group begins
  // on the next page instead.
  for (const TCase& test : std::initializer_list<TCase>{{20, 49, 1, u"Ligne", {20, 50}},
                                                        {20, 50, 1, u"Ligne", {50, 21}},
                                                        {48, 60, 1, u"Ligne", {48, 50, 11}},
                                                        {20, 200, 1, u"Ligne", {50, 50, 50, 50, 21}},
                                                        {0, 50, 1, three, {50, 50, 50, 1}},
                                                        {0, 50, 2, three, {100, 100, 100, 51}}}) {
    TDocLayout doc;
    // In two columns a page holds 100 lines, and the 60 words take seven lines instead of three:
    // 50 * 7 + 1 = 351 = 3 * 100 + 51.
    doc.Sections[0]->Format.ColumnCount = test.Columns;
    TDocBuilder b(doc);
    b.Pars(test.Before, u"Ligne");
    for (int i = 0; i < test.Kept; i++) b.Par(test.Text, {{ppKeepWithNext, 1}});
    b.Par(u"Fin");
    EXPECT_EQ(LinesPerPage(doc), test.Expected) << test.Before << " " << test.Kept;
  }
}

TEST(Pages, SpaceBetweenParagraphs) {
  // The space above and below belongs to the line, so the first takes 120 + 276 + 240 = 636. If
  // spaces don't add up, the larger one counts between two paragraphs, and the second takes 276 +
  // 240 = 516, which puts the third at 1152. If they do, it takes 636 again. AutoSpace is 0 above
  // the first paragraph and 100 above the second: 516, then 516 + 616 = 1132.
  for (const auto& [before, addUp, expected] : {std::tuple{120, false, Counts{0, 636, 1152}},
                                                {120, true, Counts{0, 636, 1272}},
                                                {AutoSpace, true, Counts{0, 516, 1132}}}) {
    for (const TViewMode mode : {vmPageLayout, vmDraftPartial}) {
      TDocLayout doc;
      doc.ViewMode = mode;
      doc.StateFlags.set(sfSpacesAddUp, addUp);
      TDocBuilder(doc).Pars(3, u"Ligne", {{ppSpaceBefore, before}, {ppSpaceAfter, 240}});
      doc.PaginateAll();
      std::vector<int> tops;
      for (int i = 0; i < 3; i++) tops.push_back(doc.Pars[i]->Lines[0]->Top);
      EXPECT_EQ(tops, expected) << before << " " << addUp << " " << mode;
    }
  }
}

TEST(Pages, TitlesAtTheTopOfTwoColumnsStandAtOneHeight) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  const TParFormat title{{ppSpaceBefore, 400}};
  TDocBuilder b(doc);
  b.Par(u"Titre", title).Par(u"Texte", {{ppSpaceAfter, 300}});
  b.Special(scColumnBreak).Par(u"Titre", title);
  doc.PaginateAll();
  // The column break takes the first line of paragraph 2, so its title is Lines[1], the first line
  // of the second column.
  const TLine &first = *doc.Pars[0]->Lines[0], &second = *doc.Pars[2]->Lines[1];
  // Without this check the equal heights below could come from a break that was not carried out.
  EXPECT_NE(first.Box, second.Box);
  // Top is where the line's space begins, so the space above is added to compare where the letters
  // stand.
  EXPECT_EQ(first.Top + first.GetSpaceAbove(), second.Top + second.GetSpaceAbove());
}

TEST(Pages, AFootnoteTakesItsLineAlong) {
  TDocLayout doc;
  TDocBuilder b(doc);
  // The 50th line alone would fit, but its note needs another 276 twips and 270 above it, and only
  // 14004 - 50 * 276 = 204 are left. The line therefore goes to the next page together with its
  // note.
  b.Pars(49, u"Ligne").Text(u"Appel").Note(u"Note").Par();
  EXPECT_EQ(LinesPerPage(doc), (Counts{49, 1}));
  // The main text has paragraphs 0 to 49; the footnote's paragraph stands behind them in Pars.
  const TLine* note = doc.Pars[50]->Lines[0];
  ASSERT_TRUE(note->Box);
  EXPECT_EQ(note->Box->Page->PageIndex, 1);
  EXPECT_EQ(note->Box->Parent->Margins.top, 270);
}

TEST(Pages, AFootnoteIsNotTornByTheSpaceBelowIt) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Pars(46, u"Ligne").Text(u"Appel").Note(Words(30)).Par();
  doc.Pars.Last()->Format.Set(ppSpaceAfter, 280);
  doc.PaginateAll();
  const auto& lines = doc.Pars.Last()->Lines;
  ASSERT_EQ(lines.Count(), 2);
  EXPECT_EQ(lines[0]->Box, lines[1]->Box);
}

TEST(Pages, ALineStandsWhereEachOfItsFootnotesCanBegin) {
  struct TCase {
    int Before, Notes, Words;
    Counts Expected;
  };
  // Below 47 lines there is room for two lines of notes. Two short notes fit; with four the line
  // has to move. One long note can begin here and go on overleaf, but of two long ones the second
  // could not begin, so the line moves. In the last case the line is already at the top of a page
  // and stays, since moving gains nothing.
  for (const TCase& test : std::initializer_list<TCase>{
           {46, 2, 1, {47}}, {46, 4, 1, {46, 1}}, {46, 1, 200, {47, 0}}, {46, 2, 200, {46, 1}}, {0, 2, 1500, {1, 0}}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(test.Before, u"Ligne").Text(u"Appel");
    for (int i = 0; i < test.Notes; i++) b.Note(Words(test.Words));
    b.Par();
    Counts lines = LinesPerPage(doc);
    // Long notes fill further pages; only the first two matter here.
    if (lines.size() > 2) lines.resize(2);
    EXPECT_EQ(lines, test.Expected) << test.Notes << " " << test.Words;
  }
}

TEST(Pages, ColumnsAreBalancedBeforeAContinuousBreak) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  // The break ends the paragraph with the tenth line, so each column gets five. Sections[1] exists
  // only once the break is made, which is why its column count is set afterwards.
  b.Pars(9, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  b.Par(u"Suite");
  doc.PaginateAll();
  const TPage& page = *doc.Pages[0];
  ASSERT_EQ(page.Count(), 2);
  EXPECT_EQ((*page[0])[0]->CountLines(0), 5);
  EXPECT_EQ((*page[0])[1]->CountLines(0), 5);
  // The next area begins right below the balanced columns: the top margin of 1417 plus 5 * 276.
  EXPECT_EQ(page[1]->Bounds.top, 2797);
}

TEST(Pages, AnEmptyItemThatEndsASectionStandsBelowTheOneBefore) {
  TDocLayout doc;
  TDocBuilder(doc).Par(u"a").SectionBreak(sbContinuous).Par(u"b");
  doc.PaginateAll();
  const TLine &item = *doc.Pars[0]->Lines[0], &last = *doc.Pars[1]->Lines[0];
  EXPECT_EQ(last.Top, item.Top) << "a break alone takes no line";
  // With a list number the paragraph has something to show, so it now needs a line of its own
  // below the first one.
  doc.Pars[1]->Format.Set(ppList, static_cast<int32_t>(doc.NewAutoList()->Handle()));
  doc.ResetLayout();
  doc.PaginateAll();
  EXPECT_EQ(doc.Pars[1]->Lines[0]->Top, doc.Pars[0]->Lines[0]->Height);
}

TEST(Pages, ATitleAboveColumnsGoesWithThem) {
  for (const bool breakAlone : {false, true}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(49, u"Ligne");
    if (breakAlone) b.Par(u"Titre");
    b.SectionBreak(sbContinuous, breakAlone ? u"" : u"Titre");
    // Paragraph 49 is the title in both cases: it either ends with the section break itself or is
    // followed by a paragraph that holds nothing else.
    doc.Pars[49]->Format.Set(ppKeepWithNext, 1);
    doc.Sections[1]->Format.ColumnCount = 2;
    b.Pars(3, u"Ligne");
    // The title would be the 50th line, with the columns it belongs to on the next page. So it
    // moves and stands there with the three lines; a break in a paragraph of its own counts as one
    // line more.
    EXPECT_EQ(LinesPerPage(doc), (Counts{49, 4 + breakAlone}));
  }
}

// Its page ends with the note in any case.
TEST(Pages, ATitleWithAFootnoteStays) {
  for (const int before : {0, 5}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(before, u"Ligne")
        .Par(u"Titre", {{ppKeepWithNext, 1}})
        .Text(u"Auteur")
        .Note(u"Note")
        .SectionBreak(sbContinuous);
    doc.Pars[before + 1]->Format.Set(ppKeepWithNext, 1);
    doc.Sections[1]->Format.ColumnCount = 2;
    b.Pars(3, u"Ligne");
    // The title and the author's line stay with the lines before them although both are to keep
    // with what follows. The columns begin on a new page either way, so moving the title could not
    // bring them together.
    EXPECT_EQ(LinesPerPage(doc), (Counts{before + 2, 3}));
  }
}

TEST(Pages, ColumnsThatATitleLeavesAloneAreBalanced) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  // The break's paragraph makes 98 lines, 49 for each column. The title would fit below them, but
  // it leaves with the section it heads. The columns must then stay at 49 and 49 rather than be
  // filled up to 50 and 48.
  b.Pars(97, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  b.SectionBreak(sbContinuous, u"Titre");
  doc.Pars[98]->Format.Set(ppKeepWithNext, 1);
  b.Pars(3, u"Ligne");
  EXPECT_EQ(ColumnsPerPage(doc), (std::vector<std::string>{"49 49", "1 3"}));
}

// Also at the top of a page, where they have nowhere else to go.
TEST(Pages, BalancedColumnsPartNothingThatStandsTogether) {
  struct TCase {
    std::u16string First;
    TParProp Prop;
    std::string Expected;
  };
  // 35 words take four lines in a column. With the two lines after them an even split would be 3
  // and 3, but that would tear the paragraph, so it becomes 4 and 2. The last number is the single
  // line of the next section.
  for (const TCase& test : std::initializer_list<TCase>{{u"Titre", ppKeepWithNext, "2 1 1"},

                                                        {Words(35), ppKeepTogether, "4 2 1"}}) {
    TDocLayout doc;
    doc.Sections[0]->Format.ColumnCount = 2;
    TDocBuilder b(doc);
    b.Par(test.First, {{test.Prop, 1}}).Par(u"Ligne").SectionBreak(sbContinuous, u"Ligne");
    doc.Sections[1]->Format.ColumnCount = 1;
    b.Par(u"Suite");
    EXPECT_EQ(ColumnsPerPage(doc), std::vector{test.Expected}) << test.Prop;
  }
}

TEST(Pages, BalancedColumnsDontPartTheLastTwoLinesOfAParagraph) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  // 40 words take five lines in a column, so 102 lines have to be placed and two are left for the
  // second page. Balancing would give each column one of them, but widow control keeps them
  // together in the first. The second column stays empty and shows no number, and the 1 is the
  // next section.
  b.Pars(97, u"Ligne").SectionBreak(sbContinuous, Words(40));
  doc.Pars[97]->Format.Set(ppWidowControl, 1);
  doc.Sections[1]->Format.ColumnCount = 1;
  b.Par(u"Suite");
  EXPECT_EQ(ColumnsPerPage(doc), (std::vector<std::string>{"50 50", "2 1"}));
}

TEST(Pages, ColumnsAboveNotesAreBalanced) {
  struct TNote {
    // Line is the index of the text line that carries the note's reference, and Words is the
    // length of the note.
    int Line, Words;
    bool Endnote = false;
  };
  struct TCase {
    int Lines;
    std::vector<TNote> Notes;
    std::vector<std::string> Expected;
    TNotePosition Footnotes = npPageBottom;
  };
  // In a column 60 words of a note take seven lines and 20 words three. Endnotes at the section's
  // end count as text: 10 lines and 3 of the endnote are split 7 and 6. With 90 lines the first
  // column is full at 42 + 7, as 42 * 276 + 270 + 7 * 276 = 13794 and one line more would exceed
  // 14004. The note of 1200 words runs on as 48 + 49 + 37 lines.
  for (const TCase& test :
       std::initializer_list<TCase>{{10, {{8, 1}}, {"5 5+1", "1"}},  // the reference goes to the other column
                                    {10, {{0, 1}, {1, 60}, {8, 1}}, {"5+8 5+1", "1"}},
                                    {10, {{0, 60}}, {"1+7 9 1"}, npBeneathText},
                                    {10, {{0, 1}, {3, 20, true}}, {"7+1 3*3", "1"}},
                                    {90, {{0, 60}}, {"42+7 48", "1"}},  // no more room above the note
                                    {10, {{0, 1200}}, {"1+48 0+49", "5+37 4", "1"}},
                                    {120, {{0, 1}, {110, 1}}, {"48+1 50", "11 11+1", "1"}}}) {
    TDocLayout doc;
    doc.Sections[0]->Format.ColumnCount = 2;
    // Only notes set beneath the text let the next section follow on the same page; the other
    // cases expect it on a new one.
    doc.Sections[0]->FootnoteOptions.Position = test.Footnotes;
    doc.Sections[0]->EndnoteOptions.Position = npSectionEnd;
    TDocBuilder b(doc);
    for (int line = 0; line < test.Lines; line++) {
      b.Text(u"Ligne");
      for (const TNote& note : test.Notes) {
        if (note.Line == line) b.Note(Words(note.Words), note.Endnote);
      }
      // The last line gets no paragraph end here, because the section break below ends it.
      if (line < test.Lines - 1) b.Par();
    }
    b.SectionBreak(sbContinuous);
    doc.Sections[1]->Format.ColumnCount = 1;
    b.Par(u"Suite");
    EXPECT_EQ(ColumnsPerPage(doc), test.Expected);
  }
}

TEST(Pages, AMereBreakBehindColumnsWithANoteStaysOnTheirPage) {
  for (const bool section : {false, true}) {
    TDocLayout doc;
    doc.Sections[0]->Format.ColumnCount = 2;
    TDocBuilder b(doc);
    b.Text(u"Appel").Note(u"Note").Par().Par(u"Ligne").SectionBreak(sbContinuous, u"Ligne");
    doc.Sections[1]->Format.ColumnCount = 1;
    // The paragraph behind the columns holds just a break to the next page. It may stay below the
    // note, though real text there would begin a new page.
    section ? b.SectionBreak(sbNextPage) : b.Special(scPageBreak).Par();
    b.Par(u"Suite");
    EXPECT_EQ(ColumnsPerPage(doc), (std::vector<std::string>{"2+1 1 1", "1"})) << section;
    // The note stands at the foot of the page, so the area has to reach down there instead of
    // ending below its balanced text. The bottom margin alone is 1417.
    EXPECT_GT((*doc.Pages[0])[0]->Bounds.bottom, doc.Pages[0]->Height() - 1500);
  }
}

TEST(Pages, NoLineStandsAloneWhereAFootnoteFillsThePage) {
  // The number is how many words stand before the reference, in a paragraph of five lines. After 5
  // words the reference is in the first line, and its note would leave that line alone on the
  // page, so the whole paragraph moves. After 65 words it is in the fourth; if that line stayed,
  // the fifth would follow alone, so both go and three stay.
  for (const auto& [before, expected] : {std::pair{5, Counts{44, 5}}, {65, Counts{47, 2}}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(44, u"Ligne").Text(Words(before)).Note(Words(100)).Par(Words(90 - before), {{ppWidowControl, 1}});
    EXPECT_EQ(LinesPerPage(doc), expected) << before;
  }
}

TEST(Pages, BalancedColumnsKeepTheSpaceBelowThem) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  for (const int lines : {5, 4, 2, 4}) {
    // Line breaks give the paragraphs an exact number of lines, whatever the width of the column.
    for (int i = 1; i < lines; i++) b.Text(u"Ligne").Special(scLineBreak);
    b.Par(u"Ligne", {{ppSpaceAfter, 160}, {ppWidowControl, 1}});
  }
  b.SectionBreak(sbContinuous).Par(u"Suite");
  doc.PaginateAll();
  const TBox& area = *(*doc.Pages[0])[0];
  const TLine& last = *area[0]->LastLine();
  // The area must be at least as high as its first column, or what comes next would overlap that
  // column's last line.
  EXPECT_GE(area.Height(), last.Top + last.Height);
}

TEST(Tables, HeaderRowsAreRepeated) {
  for (const bool merged : {false, true}) {  // a cell may go on below them
    TDocLayout doc;
    TDocBuilder b(doc);
    TRowFormat row;
    row.Cells.resize(2);
    row.HeaderRow = true;
    // VMergeFirst marks the cell where a vertical merge begins; cells with VMerged alone continue
    // it. In the merged case the first column is one cell that starts in the header row and runs
    // beside all the rows below.
    row.Cells[0].VMerged = row.Cells[0].VMergeFirst = merged;
    b.Row({merged ? Words(900) : u"Nom", u"Prix"}, row);
    row.HeaderRow = row.Cells[0].VMergeFirst = false;
    for (int i = 0; i < 120; i++) b.Row({merged ? u"" : u"Pomme", u"12"}, row);
    b.Par(u"Suite");
    doc.PaginateAll();
    // The first page holds the header and 49 rows. Each later page gives one line's height to the
    // repeated header, so 49 rows follow and then the last 22 with the closing paragraph.
    ASSERT_EQ(doc.PageCount(), 3);
    EXPECT_FALSE(doc.Pages[0]->Has(bfRepeatsHeader));
    for (int page = 1; page < 3; page++) {
      EXPECT_TRUE(doc.Pages[static_cast<size_t>(page)]->Has(bfRepeatsHeader));
      EXPECT_EQ(FirstLine(doc, page)->Box->GetCellBox()->Bounds.top, 276);  // below the header
    }
  }
}

TEST(Tables, AMergedCellIsDividedAtThePagesEdge) {
  TDocLayout doc;
  TDocBuilder b(doc);
  TRowFormat row;
  row.Cells.resize(2);
  b.Pars(40, u"Ligne");
  for (int i = 0; i < 4; i++) {
    // The first cell is merged over all four rows. Only the first row has text in it, and the
    // second cells make the rows high enough to pass the ten lines left on the page.
    row.Cells[0].VMerged = true;
    row.Cells[0].VMergeFirst = i == 0;
    b.Row({i == 0 ? Words(200) : u"", Words(70)}, row);
  }
  b.Par(u"Suite");
  doc.PaginateAll();
  const auto& merged = doc.Pars[40]->Lines;
  ASSERT_EQ(doc.PageCount(), 2);
  EXPECT_EQ(merged[0]->Box->Page->PageIndex, 0);
  EXPECT_EQ(merged.Last()->Box->Page->PageIndex, 1);
  const TCellBox* rest = merged.Last()->Box->GetCellBox();
  // The part on the second page still refers to paragraph 40, where the merged cell began.
  EXPECT_EQ(rest->CellRange.Start.Par, 40);
  EXPECT_EQ(rest->Bounds.bottom, FirstLine(doc, 1)->Box->GetTableBox()->CellsRect.bottom);  // down to the last row
  // Each row has two cell paragraphs and an end mark, so 43 is the first cell of the second row,
  // which the merged cell covers.
  EXPECT_TRUE(doc.Pars[43]->Lines[0]->Box->Parent->Has(bfMergedRest));
}

TEST(Tables, ARowThatMayNotBreakMovesWhole) {
  for (const auto& [together, heads] : {std::pair(false, false), {true, false}, {false, true}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    TRowFormat row;
    row.KeepTogether = together;
    row.HeaderRow = heads;
    b.Pars(48, u"Ligne").Row({Words(200), u"x"}, row).Row({u"a", u"b"}).Par(u"Suite");
    doc.PaginateAll();
    // Two lines are free on the first page. An ordinary row begins there and goes on overleaf.
    // KeepTogether moves it whole, and so does being a header row, without any further setting.
    EXPECT_EQ(doc.Pars[48]->Lines[0]->Box->Page->PageIndex, together || heads ? 1 : 0);
    EXPECT_EQ(doc.Pars[48]->Lines.Last()->Box->Page->PageIndex, 1);
  }
}

TEST(Tables, ARowThatMayNotBreakMovesWholeBesideAMergedCell) {
  for (const bool mergedIsHigh : {false, true}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(46, u"Ligne");
    TRowFormat row;
    row.KeepTogether = true;
    row.Cells.resize(2);
    row.Cells[0].VMerged = row.Cells[0].VMergeFirst = true;
    // Four lines are left on the page. The first row fits as far as its own second cell is
    // concerned, since the merged cell may reach into the rows below.
    b.Row({Words(mergedIsHigh ? 100 : 1), u"x"}, row);
    row.Cells[0].VMergeFirst = false;
    b.Row({u"", Words(mergedIsHigh ? 1 : 100)}, row);
    b.Par(u"Suite");
    doc.PaginateAll();
    // Paragraphs 47 and 50 are the second cells of the two rows. The second row moves whether its
    // own text is high or it has to make room for the rest of the merged cell.
    EXPECT_EQ(doc.Pars[47]->Lines[0]->Box->Page->PageIndex, 0);
    EXPECT_EQ(doc.Pars[50]->Lines[0]->Box->Page->PageIndex, 1);
  }
}

// The marks behind rows count as lines.
TEST(Tables, ARowThatFitsOnNoPageBeginsBelowItsHeading) {
  const struct {
    int LinesAbove;
    bool Header;
    int Words;
    // 1500 words make 72 lines, more than a page, so the row begins below the title and the first
    // row: 1 + 1 + 48 lines and two row marks are 52, then 24 lines and "Suite" are 25. With 20
    // lines above, the title takes the table along to the next page. 1010 words make 49 lines,
    // which just fit below a repeated header, so that row moves whole: 49 and its mark are 50.
    Counts Expected;
  } cases[] = {{0, true, 1500, {52, 25}},
               {0, false, 1500, {52, 25}},
               {20, true, 1500, {20, 52, 25}},
               {0, true, 1010, {3, 50, 1}}};
  for (const auto& test : cases) {
    TDocLayout doc;
    TDocBuilder b(doc);
    TRowFormat header, row;
    header.HeaderRow = test.Header;
    row.KeepTogether = true;
    b.Pars(test.LinesAbove, u"Ligne").Par(u"Titre", {{ppKeepWithNext, 1}}).Row({u"Question"}, header);
    b.Row({Words(test.Words)}, row).Par(u"Suite");
    EXPECT_EQ(LinesPerPage(doc), test.Expected) << test.LinesAbove << ' ' << test.Header << ' ' << test.Words;
  }
}

// Also where its rows may break. One that fits on no page begins below the text.
TEST(Tables, ATableThatKeepsWithTheNextParagraphsStaysWhole) {
  // Four rows of eight lines find no room below the 30 lines but fit on a page, so the table
  // moves. At a height of 4000 the rows need 16000 twips, more than the 14004 of a page, and the
  // table begins where it stands.
  for (const auto& [height, page] : {std::pair{0, 1}, std::pair{4000, 0}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    TRowFormat row;
    row.Height = height;
    b.Pars(30, u"Ligne");
    for (int i = 0; i < 4; i++) b.Row({Words(150)}, row);
    // The property has to be on the row marks as well as on the cells, so it is set on everything
    // from paragraph 30 on.
    for (int i = 30; i < doc.Pars.Count(); i++) doc.Pars[i]->Format.Set(ppKeepWithNext, 1);
    b.Par(u"Suite");
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[30]->Lines[0]->Box->Page->PageIndex, page) << height;
  }
}

TEST(Tables, AHeadingLeavesATableThatKeepsWithItToThePagesTop) {
  for (const int above : {0, 10}) {  // with the lines above it, the table fits on no page
    TDocLayout doc;
    TDocBuilder b(doc);
    TRowFormat row;
    row.Height = 2700;
    b.Pars(above, u"Ligne");
    // Five rows take 13500 twips; ten lines and four rows take 13560. In both cases the title
    // would still fit below, but not together with "Suite", which makes 552 more than the table
    // and passes 14004. The chain has to part somewhere, and it should part in front of the title.
    for (int i = 0; i < (above > 0 ? 4 : 5); i++) b.Row({u"Photo"}, row);
    for (int i = 0; i < doc.Pars.Count(); i++) doc.Pars[i]->Format.Set(ppKeepWithNext, 1);
    // Taken before the title is added, so this is the title's index and title - 1 is the last
    // row's mark.
    const int title = doc.Pars.Count();
    b.Par(u"Titre", {{ppKeepWithNext, 1}}).Par(u"Suite");
    doc.PaginateAll();
    EXPECT_EQ(doc.PageCount(), 2);
    EXPECT_EQ(doc.Pars[title - 1]->Lines[0]->Box->Page->PageIndex, 0) << above;
    EXPECT_EQ(doc.Pars[title]->Lines[0]->Box->Page->PageIndex, 1) << above;
  }
}

TEST(Tables, NumbersStayInTheirNarrowColumn) {
  TDocLayout doc;
  TAutoList* list = doc.NewAutoList();
  list->Levels[0].NumberText = std::u16string{0, u'.'};
  TDocBuilder b(doc);
  TRowFormat row;
  // The column ends at 900, while the list asks for a left indent of 920 with the number at 560.
  // Taken literally, the text would begin outside its cell.
  row.Cells = {{.RightEdge = 900}, {.RightEdge = 4000}};
  b.Row({u"", u"Domaine"}, row).Row({u"bis", u"Domaine"}, row).Par();
  for (const int par : {0, 3}) {
    TParFormat& format = doc.Pars[par]->Format;
    format.Set(ppList, static_cast<int32_t>(list->Handle()));
    format.Set(ppLeftIndent, 920);
    format.Set(ppFirstIndent, -360);
  }
  // This builds NumberPar; it has to come before the pagination that gives it a line.
  doc.RenumberLists();
  doc.PaginateAll();
  for (const int par : {0, 3}) {
    const TLine &number = *doc.Pars[par]->NumberPar->Lines[0], &text = *doc.Pars[par]->Lines[0];
    EXPECT_GE(number.GetTwipsX(0), 0);
    EXPECT_LE(number.GetTwipsX(2), text.Width);
    EXPECT_EQ(text.CharCount, doc.GetParLength(par)) << "one word, beside its number";
    // The first item is empty and has only its end mark, so there is no text to compare with the
    // number.
    if (text.CharCount == 1) continue;
    EXPECT_LE(number.GetTwipsX(2), text.GetTwipsX(0));
    EXPECT_LE(text.GetTwipsX(3), text.Width);
  }
}

TEST(Shapes, TextFlowsOnBothSides) {
  TDocLayout doc;
  TDocBuilder b(doc);
  const TShape* shape = b.FloatingShape(2000, 1500, wkSquare, {3500, 300, 5500, 1800});
  b.Par(Words(300));
  doc.PaginateAll();
  // The shape is placed from the text's corner, so both margins of 1417 are added: 3500 + 1417 =
  // 4917 and 300 + 1417 = 1717.
  EXPECT_EQ(shape->Rect, (RECT{4917, 1717, 6917, 3217}));
  int beside = 0;
  for (const TLine* line : doc.Pars[0]->Lines) {
    const int32_t left = line->GetTwipsX(0), right = line->GetTwipsX(line->CharCount);
    // Lines that end above the shape or begin below it may use the full width.
    if (line->Top + line->Height <= 300 || line->Top >= 1800) continue;
    EXPECT_TRUE(right <= 3500 || left >= 5500) << line->Index;
    beside += left >= 5500 ? 1 : 0;
  }
  // A row of text beside the shape consists of two lines, one on each side. The shape reaches from
  // 300 to 1800 and so touches the rows from 276 to 1932, which are six.
  EXPECT_EQ(beside, 6);
}

TEST(Pages, TheSpaceBelowTheLastParagraphNeedsNoRoom) {
  for (const int note : {-1, 0, 39}) {  // the line with a footnote
    TDocLayout doc;
    // Room for 40 lines and the 39 spaces between them, and if there is a note for its line and
    // the 270 above it. The space below the 40th line has no room, yet that line has to stay on
    // the page.
    doc.Sections[0]->PageSetup.Height = 1417 * 2 + 40 * 276 + 39 * 100 + (note < 0 ? 0 : 270 + 276);
    TDocBuilder b(doc);
    for (int i = 0; i < 41; i++) {
      b.Text(u"Ligne");
      if (i == note) b.Note(u"Note");
      b.Par({}, {{ppSpaceAfter, 100}});
    }
    EXPECT_EQ(LinesPerPage(doc), (Counts{40, 1})) << note;
  }
}

TEST(Pages, ALowPageWithAFootnoteComesToAnEnd) {
  TDocLayout doc;
  // The line, the gap above the notes and the note can never share this page. The layout must
  // still come to an end, with the text on one page and the note on the next.
  doc.Sections[0]->PageSetup.Height = 1417 * 2 + 280;  // one line
  TDocBuilder b(doc);
  b.Text(u"Appel").Note(u"Note").Par();
  doc.PaginateAll();
  EXPECT_EQ(doc.PageCount(), 2);
  EXPECT_TRUE(doc.IsParPlacedToEnd(1));
}

TEST(Pages, SectionsBeginOnTheirSideOfTheSheet) {
  TDocLayout doc;
  TDocBuilder b(doc);
  // The kind of break says where the section behind it begins: "Deux" on an odd page, which leaves
  // page 2 blank, and "Trois" on an even one.
  b.SectionBreak(sbOddPage, u"Un").SectionBreak(sbEvenPage, u"Deux").Par(u"Trois").HeaderFooter(hsHeader, u"Titre");
  // The header was added to the last section. Moved to the first, it holds for the later ones too,
  // since they have none of their own.
  std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[2]->HeaderFooters);
  EXPECT_EQ(LinesPerPage(doc), (Counts{1, 0, 1, 1}));
  EXPECT_TRUE(doc.Pages[1]->IsEmpty());  // not even a header
  EXPECT_TRUE(doc.Pages[2]->HeaderBox);
}

TEST(Pages, LinesAreCountedOnBesideADropCap) {
  TDocLayout doc;
  doc.Sections[0]->PageSetup.LineNumberInterval = 1;
  TDocBuilder(doc).Pars(3, u"Ligne").Field(fkDropCap, 0, {}, u"L").Par(u"igne");
  doc.PaginateAll();
  EXPECT_EQ(doc.Pars[3]->Lines.Last()->LineNumber, 4);
}

TEST(Pages, AllAreCountedWhereverTheLastFootnoteStands) {
  TDocLayout doc;
  TDocBuilder(doc).Text(u"Appel").Note(u"Note").Par().Pars(120, u"Ligne");
  // The statistics are asked for without paginating first, so they have to lay out the pages
  // themselves. The note's paragraph is the document's last but stands on the first page, which
  // must not end the count there: 48, 50 and 23 lines make three pages.
  EXPECT_EQ(ComputeStatistics(doc, doc.GetDocumentRange()).Pages, 3);
}

TEST(Pages, ADraftGetsItsLongPagesBackWithoutFloatingShapes) {
  TDocLayout doc;
  doc.ViewMode = vmDraftPartial;
  TDocBuilder b(doc);
  TShape* shape = b.Pars(400, u"Ligne").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  b.Par();
  // With a floating shape the draft is divided into pages, although it is otherwise a single long
  // one.
  ASSERT_EQ(LinesPerPage(doc).size(), 4u);
  // Release hands the shape over instead of destroying it, and the variable keeps it alive to the
  // end of the test. The anchor field still points to it and has to be cleared separately.
  const auto inHistory = doc.Shapes.Release(shape);
  shape->AnchorField->Shape = nullptr;
  doc.Pars[400]->Relayout(false);
  // Only the last page is asked for anew, yet the whole draft must become one page again.
  doc.Paginate(3, 3);
  EXPECT_EQ(LinesPerPage(doc), (Counts{401}));
}

TEST(Shapes, APictureThatBeginsALineBelongsToIt) {
  TDocLayout doc;
  TDocBuilder b(doc);
  TShape* shape = b.Text(u"Voici ").Shape(40000, 1000);
  b.Par();
  // The limits are the text area of the default page: its width of 9071 and its height of 14004.
  shape->FitScale({9071, 14004});
  EXPECT_LE(shape->GetSize().cx, 9071);
  shape->Props.ScaleX = 23;
  doc.PaginateAll();
  // The picture finds no room behind the word and begins the second line. Its place is also the
  // end of the first line, and the anchor must be looked up in the line it begins.
  EXPECT_EQ(shape->GetAnchorLine()->Index, 1);
}

TEST(Shapes, APictureSizedByTheTextFillsEachColumn) {
  for (const SIZE natural : {SIZE{240000, 60000}, SIZE{80000, 60000}, SIZE{12345, 9999}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    TShape* shape = b.Shape(natural.cx, natural.cy);
    shape->Props.UniformScale = true;
    b.Par();
    // The widths shrink and then return to 9000: the size has to come from the natural size each
    // time, or the rounding at 777 would show at the end. For example, 80000 by 60000 at a width
    // of 1300 becomes 975 high.
    for (const int32_t width : {9000, 1300, 777, 9000}) {
      TPageSetup& setup = doc.Sections[0]->PageSetup;
      setup.Width = setup.Left + setup.Right + width;
      doc.ResetLayout();
      doc.PaginateAll();
      const SIZE size = shape->GetSize();
      EXPECT_EQ(size.cx, width) << natural.cx;
      EXPECT_NEAR(size.cy, MulDiv(width, natural.cy, natural.cx), 10) << natural.cx;
    }
  }
}

TEST(Shapes, OneStandsByItsParagraphThoughThisBeginsWithADropCap) {
  for (const bool dropCap : {false, true}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(5, u"Ligne");
    if (dropCap) b.Field(fkDropCap, 0, {}, u"L");
    TShape* shape = b.FloatingShape(500, 500, wkSquare, {5000, 100, 5500, 600});
    b.Par(Words(100));
    shape->Props.SetProp(spPosRelV, byText);
    doc.PaginateAll();
    EXPECT_EQ(shape->Rect.top, doc.Sections[0]->PageSetup.Top + doc.Pars[5]->Lines.Last()->Box->Lines[5]->Top + 100)
        << dropCap;
  }
}

TEST(Shapes, OnePutInTheNextColumnCountsFromThere) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  b.Pars(50, u"Ligne");
  TShape* shape = b.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  b.Par(u"Suite");
  shape->Props.SetProp(spPosRelV, byText);
  // This is a place on the page. The layout turns it into a distance from the anchor's paragraph,
  // which is known only once the paragraph has moved to the second column.
  shape->StoredRect = {8000, 3000, 8500, 3500};
  doc.PaginateAll();
  ASSERT_EQ(doc.Pars[50]->Lines[0]->Box->GetPageContainer()->ColumnIndex, 1);
  // The paragraph stands at the top of its column, so the distance is 3000 less the top margin.
  EXPECT_EQ(shape->Props.RelRect.top, 3000 - doc.Sections[0]->PageSetup.Top);
}

TEST(Shapes, OneStaysWhereItIsPutInAFooter) {
  for (const int lines : {1, 6}) {  // the text sinks to the footer's bottom, or grows upwards
    TDocLayout doc;
    TDocBuilder(doc).Pars(60, u"Ligne");
    TDocBuilder b(doc, stHeadersFooters);
    TField* footer = doc.Sections[0]->HeaderFooters[hsFooter] = b.Begin(fkHeaderFooter);
    TShape* shape = b.FloatingShape(500, 500, wkNone, {0, 0, 500, 500});
    b.Pars(lines - 1, u"Pied").Special(scParEnd).End(footer).Close({});
    shape->Props.SetProp(spPosRelV, byText);
    // The place is given on the page, though the shape is positioned by its text. The footer's
    // text moves with its number of lines, and the shape must not move with it.
    const RECT place = shape->StoredRect = {2000, 15000, 2500, 15500};
    doc.PaginateAll();
    EXPECT_EQ(shape->Rect, place) << lines;
    // A second layout of the same footer must not shift the shape by the same distance again.
    doc.Pages[0]->LayoutHeaderFooter(footer);  // as for painting it
    EXPECT_EQ(shape->Rect, place) << lines;
  }
}

TEST(Shapes, TextBesideAPictureAsHighAsTheSheetStaysVisible) {
  enum { AnchoredInText, BeforeAPageBreak, BeforeABreakAlone, AnchoredInHeader, AnchoredInACell };
  // Indexed by the kinds above. The picture leaves no room beside it, so ordinary text goes to the
  // second page, and with the row's mark the table makes 3 + 3 lines there. Empty paragraphs and
  // breaks may stay with the picture. A picture in the header does not drive the text away: it
  // would be on the next page as well.
  const Counts expected[] = {{0, 4}, {1, 3}, {2, 3}, {4}, {0, 6}};  // lines on each page
  for (const int kind : {AnchoredInText, BeforeAPageBreak, BeforeABreakAlone, AnchoredInHeader, AnchoredInACell}) {
    TDocLayout doc;
    TDocBuilder text(doc);
    TDocBuilder b(doc, kind == AnchoredInHeader ? stHeadersFooters : stMainText);
    if (kind == AnchoredInHeader) text.Par(u"Titre");
    TField* header = kind == AnchoredInHeader ? b.Begin(fkHeaderFooter) : nullptr;
    TShape* shape = b.FloatingShape(11905, 16838, wkSquare, {0, 0, 11905, 16838});
    for (const int32_t prop : {spPosRelH, spPosRelV}) shape->Props.SetProp(prop, byPage);
    if (header) {
      b.Special(scParEnd).End(header).Close({});
      doc.Sections[0]->HeaderFooters[hsHeader] = header;
    } else if (kind == AnchoredInACell) {
      b.Row({u"Titre", u"Date"});
    } else {
      b.Par(kind == AnchoredInText ? u"Titre" : u"");
    }
    if (kind == BeforeABreakAlone) text.Special(scPageBreak);
    text.Par(u"Suite", {{ppPageBreakBefore, kind == BeforeAPageBreak}}).Pars(2, u"Ligne");
    EXPECT_EQ(LinesPerPage(doc), expected[kind]) << kind;
    EXPECT_EQ(shape->PlacedPage, doc.Pages[0].get()) << kind;
    const TLine& last = *doc.Pages.back()->LastLine(StorySet(stMainText));
    // The text must begin near the top of its page and not be pushed below the picture, out of the
    // sheet.
    EXPECT_LT(last.Box->GetTwipsOrigin({0, last.Top}, last.Box->Page).y, 4000) << kind;
  }
}

TEST(Shapes, GoToTheNextColumnWithTheirText) {
  for (const int lines : {40, 44, 49, 50, 51}) {  // a column has 50
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(lines, u"Ligne");
    TShape* shape = b.FloatingShape(1500, 1500, wkSquare, {0, 0, 1500, 1500});
    b.Par(u"Le texte de l'image");
    doc.Sections[0]->Format.ColumnCount = 2;
    // Called for the layout alone; the counts don't matter here.
    LinesPerPage(doc);
    ASSERT_TRUE(shape->IsPlaced());
    TBox& column = *shape->GetAnchorLine()->Box->GetPageContainer();
    // Up to 49 lines leave room for the anchor's line in the first column, even where the shape's
    // 1500 twips no longer fit below it. From 50 on, shape and line begin the second column
    // together.
    EXPECT_EQ(column.ColumnIndex, lines < 50 ? 0 : 1) << lines;
    EXPECT_EQ(column.ColumnIndex, shape->PlacedColumn) << lines;
    EXPECT_TRUE(shape->Rect.left >= column.Bounds.left && shape->Rect.right <= column.Bounds.right) << lines;
  }
}

TEST(Shapes, LeaveColumnsBalanced) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  b.Pars(5, u"Ligne");
  b.FloatingShape(3000, 2760, wkTopBottom, {0, 0, 3000, 2760});  // as high as ten lines
  b.Pars(14, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  b.Par(u"Suite");
  // 20 lines and a shape as high as ten make 15 for each column. The shape stands above its
  // anchor's line and takes it along, so the first column gets 6 lines and the shape, the second
  // 14 lines.
  EXPECT_EQ(ColumnsPerPage(doc), std::vector<std::string>{"6 14 1"});
}

TEST(Shapes, OfBalancedColumnsMakeTheTextAboveFlowRoundThem) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Par(Words(100)).SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 2;
  b.Pars(10, u"Ligne");
  // The shape is anchored in the eleventh of 20 lines, the top of the second column, and reaches
  // 900 above it into the section before. Its place is known only after balancing, when the text
  // above is laid out already and has to give way afterwards.
  const TShape* shape = b.FloatingShape(1500, 1000, wkSquare, {1000, -900, 2500, 100});
  b.Pars(9, u"Ligne").SectionBreak(sbContinuous, u"Ligne").Par(u"Suite");
  doc.PaginateAll();
  EXPECT_EQ(shape->PlacedColumn, 1);
  const TLine& above = *doc.Pars[0]->Lines.Last();
  const POINT place = above.Box->GetTwipsOrigin({above.Box->Margins.left, above.Top}, doc.Pages[0].get());
  // Makes sure that the shape really overlaps the text's height; otherwise the loop would prove
  // nothing.
  EXPECT_LT(shape->Rect.top, place.y);
  // Each line must end above the shape, to its left, or begin to its right. Line tops count from
  // the box, so they are moved by the known place of the last line.
  for (const TLine* line : doc.Pars[0]->Lines)
    EXPECT_TRUE(line->Top + place.y - above.Top + line->Height <= shape->Rect.top ||
                place.x + line->GetTwipsX(line->CharCount) <= shape->Rect.left ||
                place.x + line->GetTwipsX(0) >= shape->Rect.right)
        << line->Index;
}

TEST(Shapes, StandBelowColumnsThatHoldSomeToo) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  b.Par(u"Ligne");
  b.FloatingShape(3000, 2760, wkTopBottom, {0, 0, 3000, 2760});
  b.SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  b.FloatingShape(3000, 2760, wkTopBottom, {0, 0, 3000, 2760});
  b.Par(u"Suite");
  // The first shape goes to the second column with its line, and the second shape stands in the
  // area below. Both areas stay on the one page.
  EXPECT_EQ(ColumnsPerPage(doc), std::vector<std::string>{"1 1 1"});
}

TEST(Shapes, AcrossColumnsStayBelowTheTextInFrontOfThem) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Pars(47, u"Ligne");
  // The 47 lines leave 1032 twips, less than the shape's 1500, and the shape is wide enough to
  // reach over both columns. Its paragraph goes on in the second column, while the shape still
  // counts as placed in the first and must not drive the lines before it away.
  const TShape* shape = b.FloatingShape(9000, 1500, wkTopBottom, {0, 0, 9000, 1500});
  b.Par(u"Le texte de l'image");
  doc.Sections[0]->Format.ColumnCount = 2;
  LinesPerPage(doc);
  const auto column = [&](int par) { return doc.Pars[par]->Lines[0]->Box->GetPageContainer()->ColumnIndex; };
  EXPECT_EQ(column(46), 0);
  EXPECT_EQ(column(47), 1);
  EXPECT_EQ(shape->PlacedColumn, 0);
}

// The line with a picture's anchor finds no room on the first page.
TEST(Shapes, NothingStaysAloneInFrontOfThem) {
  struct TCase {
    int Lines, Headings, WordsBefore, WordsBehind;
    bool Together;
    Counts Expected;
  };
  // In the first two cases headings move along with the anchor's line, but 50 headings fill a page
  // and have to be parted from it. With 30 words before the anchor it is in the second line, so
  // the first moves too, and a heading above as well. With 75 it is in the fourth, and the third
  // goes along: 47 + 2 and 2. The last two cases move the paragraph whole.
  for (const TCase& test : std::initializer_list<TCase>{{49, 1, 0, 1, false, {49, 2}},
                                                        {47, 3, 0, 80, false, {47, 7}},
                                                        {0, 50, 0, 1, false, {50, 1}},
                                                        {49, 0, 30, 50, false, {49, 4}},
                                                        {48, 1, 30, 50, false, {48, 5}},
                                                        {47, 0, 75, 5, false, {49, 2}},
                                                        {48, 0, 55, 5, false, {48, 3}},
                                                        {48, 0, 50, 30, true, {48, 4}}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Pars(test.Lines, u"Ligne").Pars(test.Headings, u"Titre", {{ppKeepWithNext, 1}}).Text(Words(test.WordsBefore));
    b.FloatingShape(500, 500, wkNone, {0, 0, 500, 500});
    b.Par(Words(test.WordsBehind), {{ppWidowControl, 1}, {ppKeepTogether, test.Together}});
    EXPECT_EQ(LinesPerPage(doc), test.Expected) << test.Lines << " " << test.Headings << " " << test.WordsBefore;
  }
}

// What takes several lines beside a picture may be a single one on the next page.
TEST(Shapes, NoSingleLineFollowsThemOnTheNextPage) {
  for (const auto& [words, expected] : std::initializer_list<std::pair<int, Counts>>{{17, {47, 1}}, {80, {50, 4}}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    // The shape leaves a strip of 2000 at the left for the text, from the top of the page to its
    // 50th line. The 47 short lines fit into it, so three narrow lines remain for the last
    // paragraph.
    b.FloatingShape(8000, 13800, wkSquare, {2000, 0, 10000, 13800});
    b.Pars(47, u"Ligne").Par(Words(words), {{ppWidowControl, 1}});
    EXPECT_EQ(LinesPerPage(doc), expected) << words;
  }
}

TEST(Shapes, PicturesInTheTextKeepToTheirColumnAndLeaveNoHoles) {
  struct TCase {
    RECT Floating;              // from the paragraph
    std::vector<int32_t> Tops;  // of the pictures in the text
  };
  for (const TCase& test : std::initializer_list<TCase>{{{0, 1000, 900, 2700}, {2700, 4590}},      // no room beside it
                                                        {{3275, 1000, 5795, 2700}, {0, 1890}}}) {  // another column
    TDocLayout doc;
    doc.Sections[0]->Format.ColumnCount = 3;
    TDocBuilder b(doc);
    b.FloatingShape(900, 1700, wkSquare, test.Floating);
    for (int i = 0; i < 2; i++) b.Shape(2500, 1890);
    b.Par();
    doc.PaginateAll();
    const auto& lines = doc.Pars[0]->Lines;
    ASSERT_EQ(lines.Count(), 2);
    for (int i = 0; i < 2; i++) {
      // The first shape leaves too little width for a picture of 2500, and the 1000 above it are
      // too low for one of 1890. So the pictures start at its lower edge: 2700 and 2700 + 1890.
      // The second shape lies in another column and must not matter here.
      EXPECT_EQ(lines[i]->Top, test.Tops[static_cast<size_t>(i)]);
      EXPECT_EQ(lines[i]->GetTwipsX(0), 0);
    }
  }
}

TEST(Shapes, TextAboveAndBelowOneLeavesNoHoleInTheOtherColumns) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  b.FloatingShape(2000, 1500, wkTopBottom, {0, 0, 2000, 1500});
  b.Par(Words(1000));
  doc.PaginateAll();
  const TBox& area = *(*doc.Pages[0])[0];
  // The shape pushes down the text of its own column only; the second column starts at its top.
  EXPECT_EQ(area[0]->FirstLine()->Top, 1500);
  EXPECT_EQ(area[1]->FirstLine()->Top, 0);
}

TEST(Shapes, ADropCapStandsBesideThemOrBelow) {
  // The second shape begins 400 down: a line of text would fit above it, but the big letter
  // doesn't. The third leaves only 571 twips beside it, so letter and text go below.
  for (const RECT& floating : {RECT{0, 0, 3000, 2500}, RECT{0, 400, 3000, 2500}, RECT{0, 0, 8500, 2500}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    const TShape* shape = b.FloatingShape(3000, 2500, wkSquare, floating);
    const TField* cap = b.Begin(fkDropCap);
    b.Format({{cpSize, 99}}).Text(u"L").End(cap).Format({{cpSize, 24}}).Par(Words(200));
    doc.PaginateAll();
    const TLine &letter = *doc.Pars[0]->Lines[0], &text = *doc.Pars[0]->Lines[1];
    // The letter and the text stand in different boxes, so both are compared by their place on the
    // page.
    const auto placeOf = [&](const TLine& line) {
      const TBox& box = *line.Box;
      return box.GetTwipsOrigin({box.Margins.left + line.GetTwipsX(0), box.Margins.top + line.Top}, doc.Pages[0].get());
    };
    const POINT at = placeOf(letter), next = placeOf(text);
    EXPECT_TRUE(at.x >= shape->Rect.right || at.y >= shape->Rect.bottom) << floating.top << " " << floating.right;
    EXPECT_GE(next.x, at.x + letter.GetTwipsX(1));
    EXPECT_EQ(next.y, at.y);
  }
}

TEST(Shapes, TextBehindATabStandsAtItsStopBesideThem) {
  struct TCase {
    TTabKind Kind;
    int32_t Stop, Shape;
    int32_t Edge;  // where the text begins, or ends
  };
  for (const auto& [kind, stop, left, edge] :
       std::initializer_list<TCase>{{tkLeft, 5000, 1500, 5000},
                                    {tkRight, 9000, 1500, 9000},
                                    {tkRight, 3500, 3000, 2820}}) {  // in front of the shape
    TTabTable stops;
    stops.AddStop(stop, kind);
    TDocLayout doc;
    TDocBuilder b(doc);
    b.FloatingShape(1500, 1200, wkSquare, {left, 0, left + 1500, 1200});
    b.Text(u"Or").Special(scTab).Par(u"mille deux cents euros", {{ppTabs, TabManager->AddTable(stops)}});
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[0]->GetLineCount(), 1) << stop;
    const TLine& line = *doc.Pars[0]->Lines[0];
    // Offset 3 is the first character behind "Or" and the tab. For a right stop the place in front
    // of the paragraph's end mark is measured.
    EXPECT_NEAR(line.GetTwipsX(kind == tkLeft ? 3 : line.CharCount - 1), edge, 2);
  }
}

TEST(Shapes, FirstLinesKeepTheirIndentBesideThem) {
  struct TCase {
    int32_t Left, First;
    bool Tab;
    int32_t Top = 0;
  };
  // With a top of 60 the shape begins a little below the first line's top, which must flow round
  // it all the same.
  for (const TCase& test : {TCase{0, 400, false}, TCase{400, -400, false}, TCase{400, -400, true},
                            TCase{0, 400, false, 60}, TCase{400, -400, false, 60}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.FloatingShape(3000, 1200, wkSquare, {0, test.Top, 3000, test.Top + 1200});
    if (test.Tab) b.Text(u"1.").Special(scTab);
    b.Par(Words(20), {{ppLeftIndent, test.Left}, {ppFirstIndent, test.First}});
    doc.PaginateAll();
    const TLine &first = *doc.Pars[0]->Lines[0], &second = *doc.Pars[0]->Lines[1];
    ASSERT_TRUE(second.Has(lfBesideShape));
    // Behind the tab the text begins at the left indent, so it stands exactly above the second
    // line; without a tab the two differ by the first line's indent.
    EXPECT_NEAR(first.GetTwipsX(test.Tab ? 3 : 0) - second.GetTwipsX(0), test.Tab ? 0 : test.First, 2);
    // Whichever line starts further left begins right beside the shape, at 3000 plus the distance
    // of 180.
    EXPECT_NEAR(std::min(first.GetTwipsX(0), second.GetTwipsX(0)), 3180, 2);
  }
}

TEST(Pages, HighHeadersAndFootersMakeTheTextGiveWay) {
  TDocLayout doc;
  TDocBuilder(doc).Pars(60, u"Ligne");
  for (const THeaderSlot slot : {hsHeader, hsFooter}) {
    TDocBuilder b(doc, stHeadersFooters);
    TField* field = doc.Sections[0]->HeaderFooters[slot] = b.Begin(fkHeaderFooter);
    // 24 lines are 6624 twips, far more than a margin of 1417, so the text between header and
    // footer has to shrink on both sides.
    b.Pars(24, u"Adresse").Special(scParEnd).End(field).Close({});
  }
  doc.PaginateAll();
  const TPage& page = *doc.Pages.back();  // where the headers' lines stand
  const auto topOf = [&](const TLine* line) { return line->Box->GetTwipsOrigin({0, line->Top}, &page).y; };
  EXPECT_GE(topOf(page.FirstLine(StorySet(stMainText))), topOf(page.HeaderBox->LastLine()) + 276);
  EXPECT_LE(topOf(page.LastLine(StorySet(stMainText))) + 276, topOf(page.FooterBox->FirstLine()));
  // The footer grows upwards and keeps its distance of 720 from the sheet's edge.
  EXPECT_LE(topOf(page.FooterBox->LastLine()) + 276, page.Height() - 720);
}

TEST(Pages, DraftsHaveOneEndlessPage) {
  TDocLayout doc;
  doc.ViewMode = vmDraftPartial;
  TDocBuilder b(doc);
  b.Text(u"a").Special(scPageBreak).Text(u"b").Note(u"Note").Par().Pars(200, u"Ligne");
  // The first paragraph takes three lines here, as the page break divides it without beginning a
  // page; 200 more make 203.
  EXPECT_EQ(LinesPerPage(doc), (Counts{203}));
  EXPECT_EQ(doc.Pages[0]->Height(), 126720);
  EXPECT_EQ(doc.Pages[0]->CountLines(StorySet(stFootnotes)), 1);
}

TEST(Pages, HeadersByPage) {
  TDocLayout doc;
  doc.Sections[0]->PageSetup.TitlePage = doc.Sections[0]->PageSetup.EvenOddHeaders = 1;
  TDocBuilder b(doc);
  b.Pars(160, u"Ligne")
      .HeaderFooter(hsFirstHeader, u"Titre")
      .HeaderFooter(hsEvenHeader, u"Pair")
      .HeaderFooter(hsHeader, u"Impair");
  doc.PaginateAll();
  ASSERT_EQ(doc.PageCount(), 4);
  const auto& slots = doc.Sections[0]->HeaderFooters;
  // 160 lines make four pages. The title page has its own header even though its number is odd;
  // after it even and odd ones alternate.
  const THeaderSlot expected[] = {hsFirstHeader, hsEvenHeader, hsHeader, hsEvenHeader};
  for (size_t i = 0; i < 4; i++) EXPECT_EQ(doc.Pages[i]->HeaderField, slots[expected[i]]);
}

TEST(Pages, AHeadingInTheHeaderHasItsRoomOnTheRightPages) {
  for (const THeaderSlot slot : {hsHeader, hsFooter}) {
    TDocLayout doc;
    // The header begins 720 below the edge, and 720 + 276 = 996. A second line in it therefore
    // takes room from the text.
    doc.Sections[0]->PageSetup.Top = doc.Sections[0]->PageSetup.Bottom = 996;  // one line
    doc.Styles.NewStyle();
    const int style = doc.Styles.NewStyle()->ParFormat[ppStyle];
    doc.Styles[style]->StoredName = u"Titre";
    TDocBuilder b(doc);
    const std::u16string wide = Words(30);  // two lines
    for (const std::u16string& heading : {std::u16string(u"Un"), wide, std::u16string(u"Trois")})
      b.Par(heading, {{ppStyle, style}, {ppPageBreakBefore, 1}}).Pars(50, u"Ligne");
    // On the third page it has room only while it isn't shown there.
    b.Par(wide, {{ppStyle, style}, {ppKeepTogether, 1}});
    TDocBuilder area(doc, stHeadersFooters);
    TField* field = doc.Sections[0]->HeaderFooters[slot] = area.Begin(fkHeaderFooter);
    area.Field(fkField, ftStyleRef, u"STYLEREF Titre \\l", u"?").Special(scParEnd).End(field).Close({});
    // With one line in the header a page holds 53 lines, with two only 52. After "Trois" and its
    // 50 lines the last heading's two lines would just fit. But the header shows the last heading
    // of the page, would grow to two lines and leave room for 52, so the heading has to go to the
    // fourth page.
    EXPECT_EQ(LinesPerPage(doc), (Counts{51, 52, 51, 2})) << slot;
    for (const auto& page : doc.Pages) {
      // The pages share one field, whose lines stand on one page at a time, so it is laid out for
      // each page before its lines are measured.
      page->LayoutHeaderFooter(field);  // as for painting it
      const auto topOf = [&](const TLine* line) { return line->Box->GetTwipsOrigin({0, line->Top}, page.get()).y; };
      const TLine* above = slot == hsHeader ? page->HeaderBox->LastLine() : page->LastLine(StorySet(stMainText));
      const TLine* below = slot == hsHeader ? page->FirstLine(StorySet(stMainText)) : page->FooterBox->FirstLine();
      EXPECT_LE(topOf(above) + 276, topOf(below)) << slot << " " << page->PageIndex;
    }
    EXPECT_TRUE(doc.LayOutInPlace(*doc.Pars[1]));
    EXPECT_FALSE(doc.LayOutInPlace(*doc.Pars[0]));  // what is typed there may need room in the header, too
  }
}

// The title's page, another 1 and 2, and a chapter that begins on an odd page.
TEST(Pages, TheNumberNotTheSheetTellsLeftFromRight) {
  TDocLayout doc;
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  setup.MirrorMargins = setup.EvenOddHeaders = 1;
  setup.Left = 2000;
  setup.Right = 1000;
  TDocBuilder b(doc);
  b.SectionBreak(sbNextPage, u"Titre").Text(u"Un").Special(scPageBreak).Text(u"Deux").SectionBreak(sbOddPage);
  b.Par(u"Trois").HeaderFooter(hsEvenHeader, u"Pair").HeaderFooter(hsHeader, u"Impair");
  std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[2]->HeaderFooters);
  doc.Sections[1]->PageNumberStart = 1;
  for (const int start : {1, 2}) {
    // Starting at 1, the pages count 1, 1, 2, 3. Starting at 2, "Deux" is on page 3, so a blank
    // page has to come before "Trois", which needs an odd number: 1, 2, 3, blank, 5.
    doc.Sections[1]->PageNumberStart = start;
    doc.ResetLayout();
    doc.PaginateAll();
    std::string sides;
    for (const auto& page : doc.Pages) {
      const TLine* line = page->FirstLine(StorySet(stMainText));
      // The even header tells a left page. There the margins are swapped, so the left one is the
      // 1000 that is set for the right.
      const bool left = page->HeaderField == doc.Sections[0]->HeaderFooters[hsEvenHeader];
      sides += !line ? '-' : left ? 'L' : 'R';
      // The blank page has no line and no margins to compare.
      if (!line) continue;
      EXPECT_EQ(line->Box->GetPageContainer()->Margins.left, left ? 1000 : 2000);
    }
    EXPECT_EQ(sides, start == 1 ? "RRLR" : "RLR-R");
  }
}

TEST(Positions, LocatingLaysOutNoFurtherThanNeeded) {
  TDocLayout doc;
  TDocBuilder(doc).Pars(2000, u"Ligne");
  TDocPos pos{120, 3};
  doc.LocatePos(pos);
  EXPECT_EQ(pos.Page, 2);
  // 2000 lines are 40 pages, but only those up to the wanted line are made.
  EXPECT_EQ(doc.PageCount(), 3);
  pos = {160, 0};
  doc.LocatePos(pos);
  EXPECT_EQ(doc.PageCount(), 6);
  EXPECT_FALSE(doc.StateFlags[sfPaginated]);
}

namespace {

// A window of fixed size, so that visible pages and the fitting zoom can be given as exact
// numbers.
struct TShownDoc : TDocLayout {
  SIZE GetWindowSize() const override { return {1000, 700}; }
  bool HasWindow() const override { return true; }
};

}  // namespace

TEST(Positions, WhatACollapsedHeadingHidesIsOpenedWhenItIsLookedFor) {
  TShownDoc doc;
  TDocBuilder(doc)
      .Par(u"Titre", {{ppOutlineLevel, 0}, {ppCollapsed, 1}})
      .Pars(100, u"Ligne")
      .Par(u"Suite", {{ppOutlineLevel, 0}});
  doc.StateFlags.set(sfCollapsedRangesStale);
  // Only the two headings are left on the page; the 100 lines between them take no room.
  EXPECT_EQ(LinesPerPage(doc), (Counts{2}));
  TDocPos pos{60, 0};
  doc.LocatePos(pos);
  EXPECT_EQ(pos.Page, 1);
  // The hidden paragraph has a place only when its heading is open, so looking for it changes the
  // document. It is the 61st line then and stands on the second page.
  EXPECT_EQ(doc.Pars[0]->Format[ppCollapsed], 0);
}

TEST(Notes, KeepTheirNumbersBehindACollapsedHeading) {
  for (const TNoteRestart restart : {nrContinuous, nrEachSection}) {
    TShownDoc doc;
    TDocBuilder text(doc);
    text.Text(u"a").Note(u"").Note(u"", true).Par().Par(u"Titre", {{ppOutlineLevel, 0}, {ppCollapsed, 1}});
    text.Text(u"b").Note(u"").Note(u"", true).SectionBreak().Text(u"c").Note(u"").Note(u"").Note(u"", true).Par();
    text.Par(u"Suite", {{ppOutlineLevel, 0}}).Text(u"d").Note(u"").Note(u"", true).Par();
    for (const auto& section : doc.Sections)
      section->FootnoteOptions.Restart = section->EndnoteOptions.Restart = restart;
    doc.StateFlags.set(sfCollapsedRangesStale);
    const auto marks = [&] {
      // Thrown away before each look, so that the marks come from a fresh layout and not from the
      // one before.
      doc.FreeLayout();
      doc.PaginateAll();
      std::u16string all;
      for (const TField* note : doc.CollectFields(doc.GetMainTextRange(), fkNoteRef)) all += note->MarkText + u" ";
      return all;
    };
    const std::u16string folded = marks();
    doc.ToggleCollapse(1);
    EXPECT_EQ(folded, marks());
    // Hidden notes count too: there are five footnotes and four endnotes. The section ends behind
    // "b", so with a restart three and two remain for the second one.
    EXPECT_TRUE(folded.ends_with(restart == nrContinuous ? u"5 iv " : u"3 ii "));
  }
}

TEST(Surface, PagesStandInRows) {
  TShownDoc doc;
  TDocBuilder(doc).Pars(120, u"Ligne");
  doc.PaginateAll();
  std::vector<int> tops;
  for (int i = 0; i < 3; i++) tops.push_back(doc.GetPageRect(i).top);
  // In pixels a page is 1123 high with a gap of 10: 10 + 1123 + 10 = 1143.
  EXPECT_EQ(tops, (Counts{10, 1143, 2276}));
  // The window then shows 1200 to 1900, which lies within the second page.
  doc.ScrollY = 1200;
  EXPECT_EQ(doc.GetFirstVisiblePage(), 1);
  EXPECT_EQ(doc.GetLastVisiblePage(), 1);
  doc.ZoomMode = zmPageWidth;
  EXPECT_EQ(doc.GetFitZoom(), 123);  // 980 of 793.7 pixels
  doc.ZoomMode = zmTwoPages;
  doc.ArrangePages();
  EXPECT_LT(doc.GetPageRect(0).top, doc.GetPageRect(1).top);
  EXPECT_EQ(doc.GetPageRect(1).top, doc.GetPageRect(2).top);  // the title page stands alone
}

TEST(Surface, TheBoxUnderAPoint) {
  TDocLayout doc;
  TDocBuilder(doc).Par(u"Avant").Row({u"a", u"b"}).Par(u"Suite");
  doc.PaginateAll();
  TPage& page = *doc.Pages[0];
  const auto lineAt = [&](int x, int y) { return page.HitTest(x, y, 0)->Lines[0]->Par->GetIndex(); };
  EXPECT_EQ(lineAt(200, 0), 0);  // above everything: the nearest
  // In pixels the first line ends at about 113 and the table row at about 131, so 120 lies in the
  // row. The cells meet near the middle of the text, between 200 and 500.
  EXPECT_EQ(lineAt(200, 120), 1);
  EXPECT_EQ(lineAt(500, 120), 2);
  // Below the last line the nearest one is found again. Its index is 4 because the row's end mark
  // is paragraph 3.
  EXPECT_EQ(lineAt(200, 1100), 4);
}
