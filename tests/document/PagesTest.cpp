// Where lines and pages end. Times New Roman 12 on the default page: a line is 276 twips high, 50 fill a page.
#include <gtest/gtest.h>

#include "document/layout/DocLayout.h"
#include "tests/helpers/DocBuilder.h"

namespace {

int LinesOnPage(TDocLayout& doc, int page) {
  return page < doc.PageCount() ? doc.Pages[static_cast<size_t>(page)]->CountLines(StorySet(stMainText)) : 0;
}

std::vector<int> LinesPerPage(TDocLayout& doc) {
  doc.PaginateAll();
  std::vector<int> lines;
  for (int i = 0; i < doc.PageCount(); i++) lines.push_back(LinesOnPage(doc, i));
  return lines;
}

TLine* FirstLine(TDocLayout& doc, int page) {
  return doc.Pages[static_cast<size_t>(page)]->FirstLine(StorySet(stMainText));
}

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
  TDocBuilder(heading).Pars(49, u"Ligne").Par(u"Titre", {{ppKeepWithNext, 1}}).Pars(3, u"Ligne");
  EXPECT_EQ(LinesPerPage(heading), (Counts{49, 4}));

  TDocLayout widows;
  TDocBuilder(widows).Pars(47, u"Ligne").Par(Words(80), {{ppWidowControl, 1}});
  ASSERT_EQ(widows.Pars[47]->GetLineCount(), 0);
  EXPECT_EQ(LinesPerPage(widows), (Counts{49, 2}));
  EXPECT_EQ(widows.Pars[47]->GetLineCount(), 4);
  EXPECT_EQ(FirstLine(widows, 1)->Index, 2);
}

TEST(Lines, ALongWordIsBrokenWhereItMustBe) {
  TDocLayout doc;
  TDocBuilder(doc).Par(std::u16string(200, u'a'));
  doc.PaginateAll();
  std::vector<int> counts;
  for (const TLine* line : doc.Pars[0]->Lines) counts.push_back(line->CharCount);
  EXPECT_EQ(counts, (Counts{84, 84, 33}));
}

TEST(Pages, SpaceBetweenParagraphs) {
  TDocLayout doc;
  TDocBuilder(doc).Pars(3, u"Ligne", {{ppSpaceBefore, 120}, {ppSpaceAfter, 240}});
  doc.PaginateAll();
  std::vector<int> tops;
  for (int i = 0; i < 3; i++) tops.push_back(doc.Pars[i]->Lines[0]->Top);
  EXPECT_EQ(tops, (Counts{0, 636, 1152}));
}

TEST(Pages, AFootnoteTakesItsLineAlong) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Pars(49, u"Ligne").Text(u"Appel").Note(u"Note").Par();
  EXPECT_EQ(LinesPerPage(doc), (Counts{49, 1}));
  const TLine* note = doc.Pars[50]->Lines[0];
  ASSERT_TRUE(note->Box);
  EXPECT_EQ(note->Box->Page->PageIndex, 1);
  EXPECT_EQ(note->Box->Parent->Margins.top, 270);
}

TEST(Pages, ColumnsAreBalancedBeforeAContinuousBreak) {
  TDocLayout doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder b(doc);
  b.Pars(9, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  b.Par(u"Suite");
  doc.PaginateAll();
  const TPage& page = *doc.Pages[0];
  ASSERT_EQ(page.Count(), 2);
  EXPECT_EQ((*page[0])[0]->CountLines(0), 5);
  EXPECT_EQ((*page[0])[1]->CountLines(0), 5);
  EXPECT_EQ(page[1]->Bounds.top, 2797);
}

TEST(Tables, HeaderRowsAreRepeated) {
  TDocLayout doc;
  TDocBuilder b(doc);
  TRowFormat header;
  header.HeaderRow = true;
  b.Row({u"Nom", u"Prix"}, header);
  for (int i = 0; i < 120; i++) b.Row({u"Pomme", u"12"});
  b.Par(u"Suite");
  doc.PaginateAll();
  ASSERT_EQ(doc.PageCount(), 3);
  EXPECT_FALSE(doc.Pages[0]->Has(bfRepeatsHeader));
  for (int page = 1; page < 3; page++) {
    EXPECT_TRUE(doc.Pages[static_cast<size_t>(page)]->Has(bfRepeatsHeader));
    EXPECT_EQ(FirstLine(doc, page)->Box->GetCellBox()->Bounds.top, 276);  // below the header
  }
}
