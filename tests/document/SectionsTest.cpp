/*
 * Checks which section a paragraph belongs to, what sections take over from each other, and how
 * page sizes and columns are brought into usable bounds. The first tests build documents with
 * section breaks and look sections up by paragraph index, before and after edits that shift those
 * indexes. The last two need no document: they pass a page setup and a section format straight to
 * the functions that clamp and divide the width.
 */
#include <gtest/gtest.h>

#include "document/view/SelectedSections.h"
#include "tests/helpers/DocBuilder.h"

TEST(Sections, RangesFollowTheBreaksAndTheEdits) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Pars(2, u"a").SectionBreak(sbContinuous, u"fin").Par(u"b").SectionBreak().Par(u"c");
  // The sections cover paragraphs 0 to 2, 3 to 4, and 5; a paragraph that holds a break still
  // belongs to the section it ends.
  TSection *a = doc.Sections[0].get(), *second = doc.Sections[1].get(), *last = doc.Sections[2].get();
  EXPECT_EQ(doc.GetSection(2), a);
  EXPECT_EQ(doc.GetSection(4), second);
  EXPECT_EQ(doc.GetSection(5), last);
  EXPECT_EQ(doc.GetPageSetupSection(3), a);  // a continuous break: one page setup
  EXPECT_EQ(doc.GetPageSetupSection(5), last);
  EXPECT_EQ(GetPageSetupGroupRange(doc, MakeCaretFragment(1, 0)).End.Par, 4);

  doc.InsertPar(3, stMainText);  // in front of "b"
  EXPECT_FALSE(doc.StateFlags[sfSectionRangesStale]);
  EXPECT_EQ(doc.GetSection(3), second);
  EXPECT_EQ(doc.GetSection(5), second);
  EXPECT_EQ(doc.GetSection(6), last);
  // The insertion made the second section 3 to 5; without the first two paragraphs it is 1 to 3,
  // and the last moves from 6 to 4.
  doc.TakePars(0, 2);
  EXPECT_EQ(doc.GetSection(0), a);
  EXPECT_EQ(doc.GetSection(1), second);
  for (const bool again : {false, true}) {  // the ranges kept by the edits are those found anew
    if (again) doc.StateFlags.set(sfSectionRangesStale);
    doc.UpdateSectionRanges();
    EXPECT_EQ(second->FirstPar, 1);
    EXPECT_EQ(second->LastPar, 3);
    EXPECT_EQ(last->LastPar, 4);
  }
}

TEST(Sections, AllMayGoOnWithTheHeadersOfTheFirst) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.HeaderFooter(hsHeader, u"haut");
  TField* header = doc.Sections[0]->HeaderFooters[hsHeader];
  b.SectionBreak().SectionBreak().Par(u"a");
  doc.UpdateSectionRanges();
  for (const auto& section : doc.Sections) section->HeaderFooters = {};
  // Only the first section holds the header now, so the third has to find it by going back over
  // both annexes.
  doc.Sections[0]->HeaderFooters[hsHeader] = header;
  for (const size_t annex : {0, 1}) doc.Sections[annex]->IsAnnex = true;  // files that came into an empty document
  EXPECT_EQ(doc.Sections[2]->GetShownHeader(hsHeader), header);
}

TEST(Sections, NotesBelongToTheirReferences) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Text(u"a").Note(u"une").SectionBreak();
  b.Text(u"b").Note(u"deux").Par();
  const int notes = doc.GetStoryStart(stFootnotes);
  EXPECT_EQ(doc.GetSection(notes), doc.Sections[0].get());
  EXPECT_EQ(doc.GetSection(notes + 1), doc.Sections[1].get());
  doc.ViewMode = vmDraftPartial;
  EXPECT_EQ(doc.GetSection(notes), doc.Sections[1].get());
}

TEST(Sections, PageSetupHoldsText) {
  TPageSetup setup;
  setup.Width = 1000;
  setup.Height = 40000;
  // With 1000 on the left, a right margin of 260 leaves 1440 - 1000 - 260 = 180 for text.
  setup.Left = setup.Right = 1000;
  ClampPageSetup(setup);
  EXPECT_EQ(setup.Width, 1440);
  EXPECT_EQ(setup.Height, 31680);
  EXPECT_EQ(setup.Right, 260);
}

TEST(Sections, Columns) {
  const TPageSetup setup;
  TSectionFormat format;
  format.ColumnCount = 3;
  // Two gaps of 720 leave three columns of 2543. The middle one starts at 2543 + 720 = 3263, and
  // its outer edges take in half a gap on either side: 2903 and 6166.
  const TColumnExtent middle = GetColumnExtent(format, setup, 1);
  EXPECT_EQ(middle.Spacing, 720);
  EXPECT_EQ(middle.Width, 2543);
  EXPECT_EQ(middle.Start, 3263);
  EXPECT_EQ(middle.Left, 2903);
  EXPECT_EQ(middle.Right, 6166);
  format.ColumnCount = 2;
  format.ColumnSpacing = 8000;
  EXPECT_EQ(GetColumnExtent(format, setup, 0).Spacing, 6349);
  for (const int32_t count : {0, -3, 1000}) {  // nonsense from a file still gives columns
    format.ColumnCount = count;
    EXPECT_GT(GetColumnExtent(format, setup, 5).Width, 0);
  }
  format.ColumnCount = 2;
  format.EqualWidth = 0;
  format.Columns[0] = {6000, 500};
  format.Columns[1] = {12000, 0};
  FitColumnsToTextWidth(format, setup);
  // The gap keeps its 500; the widths 6000 and 12000 share the remaining 8570 or so one to two.
  EXPECT_EQ(GetColumnExtent(format, setup, 1).Start, 2857 + 500);
}
