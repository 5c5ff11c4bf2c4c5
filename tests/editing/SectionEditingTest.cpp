// Section breaks, the scopes of section formats, linked headers, page numbers and note options.
#include "document/layout/Box.h"
#include "document/layout/FieldResults.h"
#include "document/layout/Line.h"
#include "document/layout/PicturesOnOthers.h"
#include "document/model/ShapeSize.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/JoinedSections.h"
#include "formats/paste/Copy.h"
#include "foundation/managers/Tabs.h"
#include "tests/editing/Thesis.h"
#include "tests/editing/UndoneDoc.h"
#include "tests/helpers/Answers.h"

namespace {

// A cleared request with one field set. Fields that stay cleared leave the sections as they are,
// which AnotherPaperDoesNotTurnThePages checks from the other side with a paper size alone.
TPageSetup Landscape() {
  TPageSetup request;
  ClearPageSetup(request);
  request.Landscape = 1;
  return request;
}

// A letter for each page: portrait or landscape.
std::string Orientations(TUndoneDoc& doc) {
  // An edit may have changed the pages, so they are laid out again before they are counted.
  // Sections that share a page give one letter together.
  doc.PaginateAll();
  std::string pages;
  for (const auto& page : doc.Pages) pages += page->Section->PageSetup.Landscape ? 'L' : 'P';
  return pages;
}

}  // namespace

TEST(SectionEditing, TheSectionBeforeANewBreakTakesTheHeaders) {
  TUndoneDoc doc;
  TDocBuilder(doc).Format({{cpBold, 1}}).Par(u"abcd").HeaderFooter(hsHeader, u"H");
  const TField* header = doc.Sections[0]->HeaderFooters[hsHeader];
  doc.Mark(MakeParFragment(0, 1, 3));
  doc.Act([&] { doc.Do.InsertSectionBreak(sbOddPage); });
  // In this text | ends a paragraph and § is a section break. The break has replaced the selected
  // "bc", and the header's own paragraph follows the main text.
  EXPECT_EQ(doc.Text(), "a§d|H|");
  // The format at position 1 is that of the character in front of it, here the "d" behind the
  // break, which must still be bold.
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpBold], 1);
  // The same field must stay with the first section, not a copy of it. The second has a null
  // pointer, which means that it shows the header of the section before.
  EXPECT_EQ(doc.Sections[0]->HeaderFooters[hsHeader], header);
  EXPECT_EQ(doc.Sections[1]->HeaderFooters[hsHeader], nullptr);
  // The text behind the break has to begin on an odd page, so "a" is on page 1, "d" on page 3, and
  // the blank page 2 between them counts too.
  EXPECT_EQ(Orientations(doc), "PPP");

  doc.Do.SetSectionBreak(0, sbOddPage);
  // The break is of this kind already, so the request must not count as a change. The continuous
  // one below is a change, and it brings both sections onto one page.
  EXPECT_FALSE(doc.StateFlags[sfActionChanged]);
  doc.Act([&] { doc.Do.SetSectionBreak(0, sbContinuous); });
  EXPECT_EQ(Orientations(doc), "P");
}

TEST(SectionEditing, TabStopsAreRightAgainWhenManyColumnsBecomeOne) {
  TUndoneDoc doc;
  TTabTable stops;
  for (const int position : {2268, 4536, 6804}) stops.AddStop(position);
  const int table = TabManager->AddTable(stops);
  TDocBuilder(doc).Par(u"ab", {{ppTabs, table}});
  for (const int columns : {4, 1}) {
    doc.Act([&] {
      doc.Do.Run(daFormatSections, [&] { doc.FormatSections({doc.Sections[0].get()}, {.ColumnCount = columns}); });
    });
  }
  // Indexes of tables are compared, so the paragraph must end with the very table that it began
  // with. Stops that are merely close to the old ones would not do.
  EXPECT_EQ(doc.Pars[0]->Format[ppTabs], table);
}

TEST(SectionEditing, ABreakBeforeAHeadingHasNoPageOfItsOwn) {
  for (const bool section : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"ab").Par(u"Titre", {{ppPageBreakBefore, 1}, {ppOutlineLevel, 0}});
    doc.PutCaret(1, 0);
    doc.Act([&] { section ? doc.Do.InsertSectionBreak(sbNextPage) : doc.Do.TypeText(u"\f\r"); });
    // The heading brings its own page break. If the new paragraph in front of it took that
    // property over, the break would stand on a page of its own and there would be three pages.
    EXPECT_EQ(Orientations(doc), "PP");
    EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
    EXPECT_EQ(doc.Pars[2]->Format[ppPageBreakBefore], 1);
  }
}

TEST(SectionEditing, ABreakBeforeAHeadingDoesNotHaveItsStyle) {
  TUndoneDoc doc;
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  const int heading = doc.Styles.IndexOfId(siHeading1);
  TDocBuilder(doc).Par(u"ab").Par(u"Titre", {{ppStyle, heading}}).Par(u"cd");
  // The selection begins at the start of the heading, so the break that the columns need gets a
  // paragraph of its own in front of it, at index 1.
  doc.Mark(MakeFragment(1, 0, 2, 2));
  TSectionFormat columns;
  columns.ColumnCount = 2;
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, columns); });
  ASSERT_TRUE(doc.Pars[1]->GetSectionBreak());
  EXPECT_EQ(doc.Pars[1]->GetStyle()->Id, siNormal);
  // This takes away the break's paragraph alone. The heading moves back to index 1 and must have
  // kept its style, not have received that of the break.
  doc.Act([&] { doc.Do.DeleteText(MakeFragment(1, 0, 2, 0)); });
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], heading);

  TUndoneDoc table;
  for (const int id : {siNormal, siHeading1}) table.EnsureBuiltinStyle(id);
  TDocBuilder(table).Row({u"a"}).Row({u"b"}).Par();
  // Each row here has a cell and a row end, so paragraph 2 is the cell "b". The break goes between
  // the two rows and becomes paragraph 2 itself.
  table.PutCaret(2, 0);
  // The index was found in the other document. It serves here because both got the same two styles
  // in the same order.
  table.Do.ApplyStyle(heading);
  table.Act([&] { table.Do.InsertSectionBreak(sbNextPage); });
  ASSERT_TRUE(table.Pars[2]->GetSectionBreak());
  EXPECT_EQ(table.Pars[2]->GetStyle()->Id, siNormal);
}

// As files say it: what has a heading's style is one, unless it is a break alone.
TEST(SectionEditing, ABreakAloneIsNoHeading) {
  // Each edit starts from the document built in the loop below: "ab", an empty heading, the
  // heading "Titre" that ends with a section break, and "cd". Paragraph 2 has the break, and its
  // words end at offset 5.
  const std::pair<const char*, std::function<void(TTestDoc&)>> edits[] = {
      {"Enter in the place of its text",
       [](TTestDoc& doc) {
         // The selection stops before the break, so Enter leaves the break without any words in
         // its paragraph.
         doc.Select({{0, 1}, {2, 5}});
         doc.Do.TypeText(u"\r");
       }},
      {"an empty one takes the break",
       [](TTestDoc& doc) {
         doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
         // "Titre" goes down past the end of its section. The empty heading above is then the last
         // paragraph there and has to carry the break.
         doc.Do.MoveParagraphs(false);
       }},
      {"its words go, and then the break",
       [](TTestDoc& doc) {
         doc.Do.DeleteText(MakeParFragment(2, 0, 5));
         // The second argument is the section whose look the joined one gets. With the break gone,
         // its paragraph is an ordinary empty one again.
         doc.Do.JoinSections(*doc.Sections[1], *doc.Sections[0]);
       }},
      {"its words go, and an empty line comes",
       [](TTestDoc& doc) {
         doc.Do.DeleteText(MakeParFragment(2, 0, 5));
         doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
         doc.Do.TypeText(u"\r");
       }},
      {"a page break in it gets a line of its own",
       [](TTestDoc& doc) {
         doc.InsertText(u"\f", {2, 0});
         // The page break was put in front of five letters, so six characters make up the words of
         // the paragraph.
         doc.Select({{2, 0}, {2, 6}});
         doc.Do.SplitParagraphs();
       }},
      {"a section ends with its words, and a page behind them",
       [](TTestDoc& doc) {
         doc.InsertText(u"a\f", {1, 0});
         // The caret is between the "a" and the page break, so the section ends with a word and
         // the page break begins the next one.
         doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
         doc.Do.InsertSectionBreak(sbContinuous);
       }},
      {"the end of a page is pasted over itself",
       [](TTestDoc& doc) {
         doc.InsertText(u"\f\r", {1, 0});
         // What is selected is no more than the paragraph end behind the page break.
         doc.Select({{1, 1}, {2, 0}});
         Paste(doc, CopySelection(doc));
       }},
      {"and doubled with headings in front",
       [](TTestDoc& doc) {
         doc.InsertText(u"\f\r", {3, 0});
         // The selection reaches from the empty heading over "Titre" and its break to the page
         // break that now begins paragraph 3.
         doc.Select({{1, 0}, {3, 1}});
         DuplicateSelection(doc);
       }},
  };
  for (const auto& [name, edit] : edits) {
    TTestDoc doc;
    for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
    TDocBuilder(doc).Par(u"ab").Par().SectionBreak(sbNextPage, u"Titre").Par(u"cd");
    doc.Select({{1, 0}, {2, 5}});
    doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1));
    edit(doc);
    EXPECT_EQ(FindLoss(doc), "") << name;
  }
}

TEST(SectionEditing, ScopesGetTheBreaksThatTheyNeed) {
  const struct {
    TApplyScope Scope;
    TFragment Range;
    // Each ¤ ends a cell or a row, so "ab" is paragraph 0, "cd" 1, the cell "x" 2, its row end 3,
    // "y" 4, its row end 5 and "ef" 6. A place inside "y" gets its break in front of the whole
    // row, as a table row cannot be cut. At the edges of the text one break is enough: selecting
    // "ab" with its end gives "LP".
    const char *Text, *Pages;
  } cases[] = {
      {apWholeDocument, MakeCaretFragment(1, 1), "ab|cd|x¤¤y¤¤ef|", "L"},
      {apFromHere, MakeCaretFragment(1, 1), "ab|c§d|x¤¤y¤¤ef|", "PL"},
      {apFromHere, MakeCaretFragment(0, 2), "ab|§cd|x¤¤y¤¤ef|", "PL"},
      {apFromHere, MakeCaretFragment(4, 1), "ab|cd|x¤¤§y¤¤ef|", "PL"},
      {apFromHere, MakeCaretFragment(6, 2), "ab|cd|x¤¤y¤¤ef§|", "PL"},
      {apSelection, MakeFragment(0, 1, 1, 1), "a§b|c§d|x¤¤y¤¤ef|", "PLP"},
      {apSelection, MakeFragment(0, 0, 0, 3), "ab|§cd|x¤¤y¤¤ef|", "LP"},
      {apSelection, MakeParFragment(2, 0, 1), "ab|cd|§x¤¤§y¤¤ef|", "PLP"},
      {apSelection, MakeParFragment(6, 1, 3), "ab|cd|x¤¤y¤¤e§f|", "PL"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Text);
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"ab").Par(u"cd").Row({u"x"}).Row({u"y"}).Par(u"ef");
    for (const int par : {3, 5}) doc.GetTableRow(par)->Cells[0].RightEdge = 2000;
    doc.Mark(test.Range);
    doc.Act([&] { doc.Do.ApplySectionFormat(test.Scope, Landscape()); });
    EXPECT_EQ(doc.Text(), test.Text);
    EXPECT_EQ(Orientations(doc), test.Pages);
    doc.Undo();
    // One undo must take back the breaks together with the turned pages, which leaves the single
    // page of the start.
    EXPECT_EQ(Orientations(doc), "P");
  }
}

TEST(SectionEditing, ABreakTakesThePlaceOfThePageBreakBesideIt) {
  const auto turn = [](TApplyScope scope) {
    return [=](TUndoneDoc& doc) { doc.Do.ApplySectionFormat(scope, Landscape()); };
  };
  const auto insert = [](TBreakKind kind) { return [=](TUndoneDoc& doc) { doc.Do.InsertSectionBreak(kind); }; };
  const struct {
    std::function<void(TUndoneDoc&)> Act;
    TFragment Range;
    // \b is a page break. A break that begins a page replaces the page break next to it, since
    // both together would leave an empty page. A continuous one begins no page, so the page break
    // stays in front of it.
    const char *Text, *Pages;
    int Caret;
  } cases[] = {
      {turn(apFromHere), MakeCaretFragment(2, 0), "ab|§cd|\b|e\bf|", "PLLL", 2},
      {turn(apFromHere), MakeCaretFragment(1, 0), "ab|§cd|\b|e\bf|", "PLLL", 2},
      {turn(apFromHere), MakeCaretFragment(4, 2), "ab|\b|cd|\b|e§f|", "PPPL", 5},
      {turn(apSelection), MakeFragment(2, 0, 2, 2), "ab|§cd|§e\bf|", "PLPP", 2},
      {insert(sbNextPage), MakeCaretFragment(2, 0), "ab|§cd|\b|e\bf|", "PPPP", 2},
      {insert(sbContinuous), MakeCaretFragment(2, 0), "ab|\b|§cd|\b|e\bf|", "PPPP", 3},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Text);
    TUndoneDoc doc;
    TDocBuilder text(doc);
    // Paragraphs 1 and 3 hold nothing but a page break, while the one in paragraph 4 stands
    // between "e" and "f". This makes four pages, and each case below still has four.
    text.Par(u"ab").Special(scPageBreak).Par().Par(u"cd").Special(scPageBreak).Par();
    text.Text(u"e").Special(scPageBreak).Par(u"f");
    doc.Mark(test.Range);
    doc.Act([&] { test.Act(doc); });
    EXPECT_EQ(doc.Text(), test.Text);
    EXPECT_EQ(Orientations(doc), test.Pages);
    // The caret stays with its text. In "ab|§cd|" the break's paragraph has replaced that of the
    // page break, so "cd" is still paragraph 2; with the continuous break there is one more in
    // front and it is 3.
    EXPECT_EQ(doc.Caret, (TDocPos{test.Caret, 0}));
  }
}

TEST(SectionEditing, NoEmptyPageStaysBetweenTurnedTextAndTheNextSection) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab").Par(u"cd").Par().Par(u"ef");
  doc.Mark(MakeCaretFragment(2, 0));
  doc.Do.InsertSectionBreak(sbNextPage);
  ASSERT_EQ(doc.Text(), "ab|cd|§|ef|");
  doc.Mark(MakeFragment(1, 0, 2, 0));
  // A break alone already stands behind "cd" and can end the turned section. A second one there
  // would leave an empty page between, so one break is added, in front of "cd".
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, Landscape()); });
  EXPECT_EQ(doc.Text(), "ab|§cd|§|ef|");
  EXPECT_EQ(Orientations(doc), "PLP");
}

TEST(SectionEditing, WhatStandsBehindASheetThatGoesBeginsAsBefore) {
  TUndoneDoc doc;
  TDocBuilder(doc).Text(u"a").SectionBreak(sbNextPage).Text(u"w").SectionBreak(sbOddPage).Par(u"b");
  doc.Mark(doc.GetParRange(1));
  doc.Act([&] { doc.Do.DeleteText(doc.GetParRange(1), dfTrailingPars); });
  EXPECT_EQ(doc.Text(), "a§b|");
  // The kind belongs to the break that ends a section. "b" stood behind an odd page break, so the
  // break left between "a" and "b" must take over that kind from the deleted one.
  EXPECT_EQ(doc.Sections[0]->Format.BreakKind, sbOddPage);
}

TEST(SectionEditing, AnotherPaperDoesNotTurnThePages) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab").Par(u"cd");
  doc.Mark(MakeCaretFragment(1, 0));
  doc.Do.ApplySectionFormat(apFromHere, Landscape());
  TPageSetup paper;
  ClearPageSetup(paper);
  paper.Width = 8000;
  paper.Height = 11000;
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, paper); });
  EXPECT_EQ(Orientations(doc), "PL");
  EXPECT_EQ(doc.Sections[0]->PageSetup.Width, 8000);
  // The request says nothing about orientation, so the second section stays landscape and takes
  // the paper sideways: its width is the 11000 of the paper's height.
  EXPECT_EQ(doc.Sections[1]->PageSetup.Width, 11000);
}

TEST(SectionEditing, ManyPlacesMakeNoMoreThanOneSection) {
  for (const int answer : {mrYes, mrNo}) {
    TUndoneDoc doc;
    TCompoundFragment places;
    // This makes 101 separate places, one letter in each paragraph. A section for each would need
    // a great many breaks, so the user is asked first.
    for (int par = 0; par <= 100; par++) {
      TDocBuilder(doc).Par(u"ab");
      places.Gather(MakeCharFragment(par, 0));
    }
    doc.SelectRanges(places);
    // It answers the question in the user's place and records it. It has to exist before the
    // request is made.
    const TAnswers answers({answer});
    doc.Do.ApplySectionFormat(apSelection, Landscape());
    EXPECT_EQ(answers.Asked.size(), 1u);
    // With yes, one section reaches from the first letter to the last place, so the first page is
    // turned and what is behind the last place forms the second section. With no, the document
    // stays as it was.
    EXPECT_EQ(Orientations(doc).find('L'), answer == mrYes ? 0 : std::string::npos);
    EXPECT_EQ(doc.Sections.size(), answer == mrYes ? 2u : 1u);
  }
}

TEST(SectionEditing, ColumnsKeepTheirLookWhenTheyBecomeUnequal) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"abc");
  TSectionFormat request{.BreakKind = Unset, .ColumnCount = 2, .Columns = {}};
  doc.Mark(MakeParFragment(0, 1, 2));
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, request); });
  // The selected "b" has become a section of its own between two continuous breaks, so there is
  // still one page.
  EXPECT_EQ(Orientations(doc), "P");
  const TSection& middle = *doc.Sections[1];
  // A copy of the column's place while both are equally wide. The reference to the section follows
  // the change below; this copy does not.
  const TColumnExtent second = middle.GetColumnExtent(1);

  // The kind of break and the number of columns are unset, so each section keeps its own. Equal
  // width is switched off without any widths being given, so these must be taken from the columns
  // as they are, to within one unit.
  request = {Unset, Unset, 0, 5, {}, 1};
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, request); });
  EXPECT_EQ(doc.Sections[0]->Format.ColumnCount, 1);
  EXPECT_EQ(middle.Format.ColumnCount, 2);
  EXPECT_EQ(middle.Format.BreakKind, sbContinuous);
  EXPECT_TRUE(!middle.Format.EqualWidth && middle.Format.SeparatorLine);
  EXPECT_NEAR(middle.GetColumnExtent(1).Start, second.Start, 1);
  EXPECT_NEAR(middle.GetColumnExtent(1).Width, second.Width, 1);
}

TEST(SectionEditing, HeadersKeepTheirTabsInTheMiddleAndAtTheRightOfTheText) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab");
  doc.PutCaret(0, 1);
  doc.Do.InsertSectionBreak(sbNextPage);
  doc.GiveSectionHeader(*doc.Sections[1], hsHeader);
  // A header has a centered stop in the middle of its section's text and a right one at the end of
  // it.
  const auto expectFit = [&](const TParFormat& format, const TSection& section) {
    const int32_t width = section.PageSetup.TextWidth();
    const TTabTable& tabs = TabManager->GetTable(format[ppTabs]);
    ASSERT_EQ(tabs.Count(), 2);
    EXPECT_EQ(tabs[0], (TTabStop{width / 2, tkCenter}));
    EXPECT_EQ(tabs[1], (TTabStop{width, tkRight}));
  };
  // The paragraph is looked up from the field at each call, as its index depends on the paragraphs
  // in front of it.
  const auto format = [&](const TField* header) { return doc.Pars[doc.GetFieldRange(*header).Start.Par]->Format; };
  TPageSetup narrow;
  ClearPageSetup(narrow);
  narrow.Left = 3000;
  doc.PutCaret(0, 0);
  // The first request changes the margin of the first section alone, and the second one turns
  // both. The headers must fit their own section after each.
  for (const auto& [scope, request] : {std::pair(apThisSection, narrow), std::pair(apWholeDocument, Landscape())}) {
    doc.Act([&] { doc.Do.ApplySectionFormat(scope, request); });
    const TSection &first = *doc.Sections[0], &second = *doc.Sections[1];
    expectFit(format(first.HeaderFooters[hsHeader]), first);
    expectFit(format(second.HeaderFooters[hsHeader]), second);
    expectFit(format(first.HeaderFooters[hsFooter]), second);  // both show it, but only this one had its width
    // The style is shared by both sections. Like the footer, it is expected to follow the second
    // one, even after the request that concerned the first alone.
    expectFit(doc.Styles[doc.Styles.IndexOfId(siHeader)]->ParFormat, second);
  }
}

TEST(SectionEditing, ASheetThatTurnsLeavesTheTabsOfOtherHeadersWhateverProgramsHaveRounded) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab");
  doc.PutCaret(0, 1);
  doc.Do.InsertSectionBreak(sbNextPage);
  doc.GiveSectionHeader(*doc.Sections[1], hsHeader);
  // One unit more than the first section has, as rounding can give. Turning this page must not
  // make the first header or the style look as if they had belonged to it.
  doc.Sections[1]->PageSetup.Width++;
  const auto tabs = [&] {
    const TParFormat& header = doc.Pars[doc.GetFieldRange(*doc.Sections[0]->HeaderFooters[hsHeader]).Start.Par]->Format;
    // Indexes of tab tables again: the first section's header and the style must keep the very
    // same tables.
    return std::pair(header[ppTabs], doc.Styles[doc.Styles.IndexOfId(siHeader)]->ParFormat[ppTabs]);
  };
  const auto before = tabs();
  doc.PutCaret(1, 0);
  doc.Act([&] { doc.Do.ApplySectionFormat(apThisSection, Landscape()); });
  EXPECT_EQ(tabs(), before);
}

TEST(SectionEditing, PricesStayInSightOnOtherPaper) {
  TUndoneDoc doc;
  const auto stopAt = [](int32_t position) {
    TTabTable tabs;
    tabs.AddStop(position, tkRight, 1);
    return TabManager->AddTable(tabs);
  };
  const int32_t width = doc.Sections[0]->PageSetup.TextWidth();
  // One stop is at the edge of the text and one well inside it. The third paragraph's stop is 567
  // short of the edge.
  TDocBuilder(doc).Par(u"Soupe\t6", {{ppTabs, stopAt(width)}}).Par(u"Vin\t3", {{ppTabs, stopAt(4000)}});
  TDocBuilder(doc).Par(u"Eau\t2", {{ppTabs, stopAt(width - 567)}});
  const auto stop = [&](int par) { return TabManager->GetTable(doc.Pars[par]->Format[ppTabs])[0].Position; };
  for (const int32_t paper : {8391, 16838}) {
    TPageSetup request;
    ClearPageSetup(request);
    request.Width = paper;
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, request); });
    // Both stops at or near the edge go to the new edge exactly, on narrower paper and then on
    // wider. The one at 4000 is no part of the edge and stays.
    for (const int par : {0, 2}) EXPECT_EQ(stop(par), doc.Sections[0]->PageSetup.TextWidth());
    EXPECT_EQ(stop(1), 4000);
  }
}

// And have their place again on the paper that they were made for.
TEST(SectionEditing, ColumnsMadeByTabsShareTheWidthOfOtherPaper) {
  TUndoneDoc doc;
  const int32_t width = doc.Sections[0]->PageSetup.TextWidth(), paper = doc.Sections[0]->PageSetup.Width;
  // The three lines differ in their last stop: at the edge, 800 short of it, and at three quarters
  // of the width.
  for (const auto& [last, kind] : {std::pair{width, tkRight}, {width - 800, tkDecimal}, {width * 3 / 4, tkLeft}}) {
    TTabTable tabs;
    for (const int32_t position : {900, width / 2}) tabs.AddStop(position);
    tabs.AddStop(last, kind);
    TDocBuilder(doc).Par(u"1\tPoire\t3 kg\t6,50", {{ppTabs, TabManager->AddTable(tabs)}});
  }
  TDocBuilder(doc).Par(u"Mme Roux", {{ppLeftIndent, width / 2}}).Par(u"vin", {{ppLeftIndent, 900}});
  TRowFormat row;
  row.PreferredWidth = 5000;
  TTabTable comma;
  comma.AddStop(width / 2, tkDecimal);
  TDocBuilder(doc).Row({u"2,5"}, row);
  // Paragraph 5 is the cell: three lines with tabs and two with indents stand in front of it. Its
  // stop is at half the width of the text.
  doc.Pars[5]->Format.Set(ppTabs, TabManager->AddTable(comma));
  doc.PaginateAll();
  const auto stops = [&](int par) {
    const TTabTable& tabs = TabManager->GetTable(doc.Pars[par]->Format[ppTabs]);
    return std::array{tabs[0].Position, tabs[1].Position, tabs[2].Position};
  };
  const std::array before = {stops(0), stops(1), stops(2)};
  for (const int32_t each : {8391, 16838, paper}) {
    TPageSetup request;
    ClearPageSetup(request);
    request.Width = each;
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, request); });
    // Positions up to 1701 stay, and what is beyond is stretched by this share. A stop at the old
    // width thus lands at 1701 + (new - 1701), the new edge. In the last round the share is 1.
    const double share = static_cast<double>(doc.Sections[0]->PageSetup.TextWidth() - 1701) / (width - 1701);
    for (size_t par = 0; par < before.size(); par++) {
      // Each round is measured against the stops of the beginning, not against the round before,
      // so small roundings may not add up to more than 3.
      const std::array now = stops(static_cast<int>(par));
      EXPECT_EQ(now[0], 900);
      for (const size_t i : {1, 2}) EXPECT_NEAR(now[i], 1701 + (before[par][i] - 1701) * share, 3);
    }
    // The indent began at the position of the second stop, half the width, and must stay in line
    // with it. The indent of 900 lies in the part that does not stretch.
    EXPECT_NEAR(doc.Pars[3]->Format[ppLeftIndent], stops(0)[1], 3);
    EXPECT_EQ(doc.Pars[4]->Format[ppLeftIndent], 900);
    const int32_t stop = TabManager->GetTable(doc.Pars[5]->Format[ppTabs])[0].Position;
    EXPECT_NEAR(stop, doc.Sections[0]->PageSetup.TextWidth() / 2, 3);
    doc.PaginateAll();
  }
}

TEST(SectionEditing, TabStopsStayInColumnsAndWideIndentsComeBack) {
  TUndoneDoc doc;
  TTabTable tabs;
  tabs.AddStop(3402);
  tabs.AddStop(7938, tkRight);
  const int prices = TabManager->AddTable(tabs);
  TDocBuilder(doc).Par(u"Poire\tle kilo\t3,10", {{ppTabs, prices}});
  const int32_t indents[] = {4000, 5000};
  for (const int32_t indent : indents) TDocBuilder(doc).Par(u"Mme Roux", {{ppLeftIndent, indent}});
  for (const int columns : {2, 5, 1}) {
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, {.BreakKind = Unset, .ColumnCount = columns}); });
    // Narrow columns leave the stops alone, even those that lie beyond their edge: the paragraph
    // keeps the same table in each round.
    EXPECT_EQ(doc.Pars[0]->Format[ppTabs], prices);
    // Two conditions are compared: the indent is below 3000 exactly when there is more than one
    // column.
    EXPECT_EQ(doc.Pars[1]->Format[ppLeftIndent]<3000, columns> 1);
  }
  // The indents were narrowed twice, for two and for five columns, and still come back to 4000 and
  // 5000 to within 5.
  for (const int par : {1, 2}) EXPECT_NEAR(doc.Pars[par]->Format[ppLeftIndent], indents[par - 1], 5);
}

TEST(SectionEditing, WideTablesStayOnNarrowerPaper) {
  TUndoneDoc doc;
  const int32_t width = doc.Sections[0]->PageSetup.TextWidth(), paper = doc.Sections[0]->PageSetup.Width;
  for (const int32_t column : {width / 2, 1500}) {
    TRowFormat row;
    // Edges count from the start of the row, so the second one is twice the column: the first
    // table is as wide as the text, the second 3000.
    for (const int32_t edge : {column, 2 * column}) row.Cells.emplace_back().RightEdge = edge;
    TDocBuilder(doc).Row({u"a", u"b"}, row).Par();
  }
  doc.PaginateAll();
  for (const int32_t each : {8391, paper}) {
    TPageSetup request;
    ClearPageSetup(request);
    request.Width = each;
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, request); });
    doc.PaginateAll();
    EXPECT_NEAR(doc.GetTableRow(0)->Cells[1].RightEdge, doc.Sections[0]->PageSetup.TextWidth(), 4);
    // The first table has paragraphs 0 to 2 and an empty one behind it, so paragraph 4 is in the
    // second. A table narrower than the text does not follow the paper.
    EXPECT_EQ(doc.GetTableRow(4)->Cells[1].RightEdge, 3000);
  }
}

TEST(SectionEditing, NewHeadersHaveTheTabsOfTheirPagesWhereverTheirStyleComesFrom) {
  TUndoneDoc doc;
  doc.EnsureBuiltinStyle(siHeader);
  TTabTable tabs;
  for (const TTabStop& stop : {TTabStop{4819, tkCenter}, {9638, tkRight}}) tabs.AddStop(stop);
  // The style's stops are made for a text width of 9638, with 4819 as its middle. The new header
  // must have stops for its own page in its own format, whatever the style says.
  doc.Styles[doc.Styles.IndexOfId(siHeader)]->ParFormat.Set(ppTabs, TabManager->AddTable(tabs));
  doc.GiveSectionHeader(*doc.Sections[0], hsHeader);
  const int header = doc.GetFieldRange(*doc.Sections[0]->HeaderFooters[hsHeader]).Start.Par;
  EXPECT_EQ(TabManager->GetTable(doc.Pars[header]->Format[ppTabs])[1].Position, doc.Sections[0]->PageSetup.TextWidth());
}

TEST(SectionEditing, NewHeadersStandWherePrintersReach) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"a");
  // A reference into the section, so the values below are set directly and the actions find them
  // as if a file had brought them.
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  setup.Bottom = 1134;
  setup.FooterDistance = 0;
  doc.Act([&] { doc.Do.InsertPageNumbers({.InFooter = true}); });
  EXPECT_EQ(setup.FooterDistance, 567);

  // The footer now exists with its page number, while editing the headers has yet to make a
  // header. The new header gets a distance, and the footer keeps the 0 that was set for it.
  setup.HeaderDistance = setup.FooterDistance = 0;
  doc.LeaveHeaderFooter();
  doc.ToggleHeaderFooterEditing();
  EXPECT_GT(setup.HeaderDistance, 0);
  EXPECT_EQ(setup.FooterDistance, 0) << "somebody has placed its number there";
}

TEST(SectionEditing, NumbersOnTheOutsideLeaveAllPagesEquallyHigh) {
  TUndoneDoc doc;
  // Three pages show the first, the even and the odd kind, since numbers on the outside that skip
  // the first page need all three.
  TDocBuilder(doc).Pars(3, u"a", {{ppPageBreakBefore, 1}});
  // The text begins close to the top of the page. Headers that took up room on some pages would
  // push the text down there.
  doc.Sections[0]->PageSetup.Top = 567;
  doc.Act([&] { doc.Do.InsertPageNumbers({.InFooter = true, .Alignment = pgOutside, .OnFirstPage = false}); });
  doc.LeaveHeaderFooter();
  doc.PaginateAll();
  for (const auto& page : doc.Pages) {
    const TLine& line = *page->FirstLine(StorySet(stMainText));
    EXPECT_EQ(line.Box->GetTwipsOrigin({0, 0}, page.get()).y, 567) << page->PageIndex;
  }
}

TEST(SectionEditing, ABreakLeavesThePageNumbersAsTheyAre) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab").Par(u"cd");
  doc.Sections[0]->PageNumberStart = 5;
  doc.Mark(MakeParFragment(1, 0, 1));
  doc.Act([&] { doc.Do.InsertSectionBreak(sbNextPage); });
  doc.PaginateAll();
  EXPECT_EQ(GetPageNumberText(doc, 0), u"5");
  // The first section starts at 5. A start copied into the new section would show 5 again; without
  // one the count goes on to 6.
  EXPECT_EQ(GetPageNumberText(doc, 1), u"6");
}

TEST(SectionEditing, ColumnsBelowATitleNumberTheirPages) {
  TUndoneDoc doc;
  TDocBuilder(doc).SectionBreak(sbContinuous, u"Titre").Par(u"Article");
  doc.PutCaret(1, 0);
  // The caret is in the second section, but the page begins in the first one. The start has to be
  // set so that their common page shows it.
  doc.Act([&] { doc.Do.SetPageNumbering({.Format = Unset, .Start = 45}); });
  doc.PaginateAll();
  EXPECT_EQ(GetPageNumberText(doc, 0), u"45");
}

TEST(SectionEditing, PicturesThatHadRoomFindItInTheColumns) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  const TShape& fitted = *b.Shape(9000, 3000);
  b.Par();
  const TShape& small = *b.Shape(1000, 3000);
  b.Par();
  // This one is too wide even for a single column. It had no room before, so it keeps its 20000 in
  // three columns too.
  const TShape& wide = *b.Shape(20000, 3000);
  b.Par();
  const TShape& indented = *b.Shape(2000, 1000);
  b.Par(u"", {{ppLeftIndent, 1000}});
  TShape& halved = *b.Shape(10000, 3000);
  // Shown at half its size, so 5000 of its 10000 count when the room is measured.
  halved.Props.ScaleX = halved.Props.ScaleY = 50;
  b.Par();
  TShape& photo = *b.Shape(80000, 60000);
  // Its scale was fitted to the column, so it has to have exactly the width of the column after
  // each change, wider or narrower.
  photo.FitScale({doc.Sections[0]->GetColumnExtent(0).Width, 20000});
  b.Par();
  TShape& sized = *b.Shape(80000, 60000);
  SetShownSize(sized.Props, 8400, 6300);
  b.Par();
  doc.PaginateAll();
  const auto setColumns = [&](int count) {
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, {.BreakKind = Unset, .ColumnCount = count}); });
    EXPECT_EQ(photo.GetSize().cx, doc.Sections[0]->GetColumnExtent(0).Width);
  };
  setColumns(3);
  EXPECT_LT(halved.GetSize().cx, 5000);
  // Going back by way of two columns checks that the old sizes are still known after more than one
  // step.
  setColumns(2);
  setColumns(1);  // and back to what they were
  EXPECT_EQ(fitted.GetSize().cx, 9000);
  EXPECT_EQ(small.GetSize().cx, 1000);
  EXPECT_EQ(indented.GetSize().cx, 2000);
  EXPECT_EQ(halved.GetSize().cx, 5000);
  EXPECT_EQ(sized.GetSize().cx, 8400);
  setColumns(3);
  const SIZE size = fitted.GetSize();
  EXPECT_LE(size.cx, doc.Sections[0]->GetColumnExtent(0).Width);
  // Width and height shrink together: 9000 by 3000 is three to one, give or take rounding.
  EXPECT_NEAR(size.cx, 3 * size.cy, 3);
  EXPECT_EQ(small.GetSize().cx, 1000);
  EXPECT_EQ(wide.GetSize().cx, 20000);
  // The paragraph's indent of 1000 takes its part of the column, so the picture gets what is left.
  EXPECT_EQ(indented.GetSize().cx, doc.Sections[0]->GetColumnExtent(0).Width - 1000);
  doc.Act([&] { doc.Do.PageSetup({.Width = 6000, .Height = 9000}, {doc.Sections[0].get()}); });
  EXPECT_LE(fitted.GetSize().cx, doc.Sections[0]->GetColumnExtent(0).Width);
}

TEST(SectionEditing, PicturesThatWereMadeForAColumnKeepTheirSize) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  doc.Sections[0]->Format.ColumnCount = 2;
  TShape& figure = *b.Shape(20000, 10000);
  const SIZE size{doc.Sections[0]->GetColumnExtent(0).Width, 2000};
  // The picture gets the column's width as its size while the section has two columns. Nothing has
  // shrunk it since, so one wide column is no reason to enlarge it.
  SetShownSize(figure.Props, size.cx, size.cy);
  b.Par();
  doc.PaginateAll();
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, {.BreakKind = Unset, .ColumnCount = 1}); });
  EXPECT_EQ(figure.GetSize().cx, size.cx);
}

TEST(SectionEditing, PicturesFindRoomInTheColumnsToWhichTheyMove) {
  // GetSection takes the index of a paragraph, not of a section. It is asked after the edit, when
  // the picture may stand in another section.
  const auto columnOf = [](TDocModel& doc, const TShape& shape) {
    return doc.GetSection(shape.AnchorPar->GetIndex())->GetColumnExtent(0).Width;
  };
  using TWay = void (*)(TUndoneDoc&);
  // The picture comes into narrower text in three ways: it moves up into the section with columns,
  // its section is joined to that one, or its own page becomes smaller.
  const TWay ways[] = {
      [](TUndoneDoc& doc) { doc.Do.MoveParagraphs(true); },
      [](TUndoneDoc& doc) { doc.Do.JoinSections(*doc.Sections[1], *doc.Sections[0]); },
      [](TUndoneDoc& doc) { doc.Do.ApplySectionFormat(apSelection, TPageSetup{.Width = 6000, .Height = 9000}); },
  };
  for (const TWay way : ways) {
    TUndoneDoc doc;
    TDocBuilder b(doc);
    // The third way begins with one section, as the request makes the section for the picture
    // itself. The other two need a break in front of the picture.
    if (way == ways[2])
      b.Par(u"a");
    else
      b.SectionBreak(sbNextPage, u"a");
    const TShape& photo = *b.Shape(9000, 3000);
    b.Par().Par(u"b");
    if (way != ways[2]) doc.Sections[0]->Format.ColumnCount = 2;
    doc.PaginateAll();
    doc.Selection = MakeParFragment(1, 0, 1);
    doc.Act([&] { way(doc); });
    // Without this the next check would say little: the column must really be narrower than the
    // picture was.
    EXPECT_LT(columnOf(doc, photo), 9000);
    EXPECT_EQ(photo.GetSize().cx, columnOf(doc, photo)) << (way == ways[0]) << (way == ways[1]);
  }
}

TEST(SectionEditing, PicturesBesideTheTextStayAtTheirSideOfIt) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  const TPageSetup old = doc.Sections[0]->PageSetup;
  // The picture is 2000 wide, so its right side lies exactly at the edge of the text.
  const int32_t right = old.TextWidth() - 2000;
  const TShape& atLeft = *b.FloatingShape(2000, 1000, wkSquare, {0, 0, 2000, 1000});
  const TShape& atRight = *b.FloatingShape(2000, 1000, wkSquare, {right, 0, right + 2000, 1000});
  b.Par(u"a");
  TDocBuilder header(doc, stHeadersFooters);
  const TShape& logo = *header.FloatingShape(2000, 1000, wkSquare, {right, 0, right + 2000, 1000});
  header.Par();
  doc.PaginateAll();
  const auto setPage = [&](int32_t width) {
    // The height stays as it was, so that nothing but the width can move the pictures.
    doc.Act([&] { doc.Do.PageSetup({.Width = width, .Height = old.Height}, {doc.Sections[0].get()}); });
    EXPECT_EQ(logo.Props.RelRect.right, doc.Sections[0]->PageSetup.TextWidth());
    EXPECT_EQ(atLeft.Props.RelRect.left, 0);
    EXPECT_EQ(atRight.Props.RelRect.right, doc.Sections[0]->PageSetup.TextWidth());
  };
  setPage(old.Width - 2000);
  setPage(old.Width);
}

// An arrow in front of a screenshot points to the same spot on pages of any size.
TEST(SectionEditing, PicturesThatLieOnOthersGoAlongWithThem) {
  // The page setup of a new document, copied before that document goes away.
  const TPageSetup old = TDocEditing().Sections[0]->PageSetup;
  const auto share = [](TShape& arrow, TShape& screenshot) {
    const RECT on = GetPictureRect(arrow), whole = GetPictureRect(screenshot);
    // Edges are given in percent of the screenshot: 1000 into a width of 4000 is 25. Whole
    // percents hide the small roundings of scaling, so the lists can be compared exactly.
    const auto percent = [](int32_t part, int32_t of) { return MulDiv(100, part, of); };
    const int32_t width = whole.right - whole.left, height = whole.bottom - whole.top;
    return std::vector{percent(on.left - whole.left, width), percent(on.top - whole.top, height),
                       percent(on.right - whole.left, width), percent(on.bottom - whole.top, height)};
  };
  for (const int linesBefore : {0, 18}) {  // these send the screenshot to the next page, but not the arrow's anchor
    for (const bool floats : {false, true}) {
      TUndoneDoc doc;
      TDocBuilder b(doc);
      for (int i = 0; i < linesBefore; i++) b.Par(u"a");
      // The screenshot either floats at the right edge, 4000 wide, or stands in the line and fills
      // the width of the text.
      const int32_t width = floats ? 4000 : old.TextWidth(), left = floats ? old.TextWidth() - width : 0;
      TShape& arrow = *b.FloatingShape(500, 500, wkNone, {left + 1000, 1000, left + 1500, 1500});
      arrow.Props.ZOrder = 1;
      b.Par(u"b");
      TShape& screenshot =
          floats ? *b.FloatingShape(width, 4000, wkSquare, {left, 0, left + width, 4000}) : *b.Shape(width, 4000);
      screenshot.MakeFillPicture();
      b.Par(u"c");
      doc.PaginateAll();
      const std::vector<int> before = share(arrow, screenshot);
      const RECT place = arrow.Rect;
      const auto setPage = [&](int32_t pageWidth, int32_t height) {
        doc.Act([&] { doc.Do.PageSetup({.Width = pageWidth, .Height = height}, {doc.Sections[0].get()}); });
        doc.PaginateAll();
        // The arrow's anchor is in the paragraph before, which may stay on the page in front. The
        // arrow still has to be on the page of the screenshot's line.
        EXPECT_EQ(arrow.PlacedPage, screenshot.GetAnchorLine()->Box->Page) << linesBefore << floats;
        EXPECT_EQ(share(arrow, screenshot), before) << linesBefore << floats;
      };
      setPage(old.Width - 3000, 8400);
      setPage(old.Width, old.Height);
      // On the old paper the arrow is back in its old place, not just at the same share of the
      // screenshot.
      EXPECT_NEAR(arrow.Rect.left, place.left, 2);
      EXPECT_NEAR(arrow.Rect.bottom, place.bottom, 2);
    }
  }
}

TEST(SectionEditing, ABreakThatIsTakenBackLeavesTheFirstPageNumber) {
  for (const int32_t offset : {0, 1}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"ab");
    doc.Sections[0]->PageNumberStart = 5;
    doc.SetCaretAt(0, offset);
    doc.Act([&] { doc.Do.InsertSectionBreak(sbNextPage); });
    // With offset 0 the first section has nothing but the break, and with 1 it has the "a" too.
    // The start of 5 must survive even when none of that section's text does.
    doc.Act([&] { doc.Do.DeleteText(MakeFragment(0, offset, 1, 0)); });
    EXPECT_EQ(doc.Sections[0]->PageNumberStart, 5);
  }
}

TEST(SectionEditing, JoinedSectionsLookLikeTheModel) {
  for (const bool firstIsModel : {true, false}) {
    TUndoneDoc doc;
    TDocBuilder(doc)
        .SectionBreak(sbNextPage, u"a")
        .Par(u"b")
        .HeaderFooter(hsHeader, u"H1")
        .HeaderFooter(hsFooter, u"F1");
    // The builder puts headers into the last section. The swap gives H1 and F1 to the first one,
    // so that H2 can then be the second's own.
    std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[1]->HeaderFooters);
    TDocBuilder(doc).HeaderFooter(hsHeader, u"H2");
    doc.Sections[1]->PageSetup.Landscape = 1;
    doc.Sections[0]->PageNumberStart = 5;
    // The truth value serves as an index. When the first is the model, the call is for section 1
    // with section 0 as the model, and otherwise the other way round.
    doc.Act([&] { doc.Do.JoinSections(*doc.Sections[firstIsModel], *doc.Sections[!firstIsModel]); });
    // The start comes from the first section whichever is the model, since its text still begins
    // the pages.
    EXPECT_EQ(doc.Sections[0]->PageNumberStart, 5);
    // With the second as the model its own H2 replaces H1, but F1 stays: that section had no
    // footer of its own and showed the one before.
    EXPECT_EQ(doc.Text(), firstIsModel ? "a|b|H1|F1|" : "a|b|F1|H2|");
    EXPECT_EQ(Orientations(doc), firstIsModel ? "P" : "L");
    EXPECT_TRUE(doc.Pages[0]->HeaderField && doc.Pages[0]->FooterField);
  }
}

TEST(SectionEditing, PagesBehindJoinedSectionsKeepTheHeaderThatTheyShowed) {
  TThesis doc(R"({\header A\par}a\sect{\header B\par}b\sect c\sect d\par)");
  // The section of "b" owns header B, and "c" and "d" show it without having one. Once "b" takes
  // the look of "a", header B has to pass on to "c", from which "d" takes it.
  doc.Act([&] { doc.Do.JoinSections(*doc.Sections[1], *doc.Sections[0]); });
  std::u16string shown;
  for (const auto& section : doc.Sections) shown += GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text;
  EXPECT_EQ(shown, u"ABB");
  EXPECT_EQ(doc.StoryCounts[stHeadersFooters], 2);
}

TEST(SectionEditing, ATitlePageGoesOnIntoTheNextSection) {
  for (const int section : {0, 1}) {
    TUndoneDoc doc;
    TDocBuilder(doc).SectionBreak(sbContinuous, u"a").Par(u"b");
    TPageSetup request;
    ClearPageSetup(request);
    request.TitlePage = 1;
    doc.PutCaret(section, 0);
    doc.Act([&] { doc.Do.ApplySectionFormat(apThisSection, request); });
    // A title page has to begin a page. For the second section the break in front of it must
    // therefore change; the first one already begins a page, and its break stays continuous.
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, section == 0 ? sbContinuous : sbNextPage);
  }
}

TEST(SectionEditing, WidePagesInTheTextBeginWithoutATitlePage) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"a").Par(u"b").Par(u"c").HeaderFooter(hsFirstHeader, u"Titre").HeaderFooter(hsHeader, u"H");
  doc.Sections[0]->PageSetup.TitlePage = 1;
  const auto titles = [&] {
    doc.PaginateAll();
    std::string pages;
    for (const auto& page : doc.Pages)
      pages += page->HeaderField == doc.Sections[0]->HeaderFooters[hsHeader] ? 'H' : 'T';
    return pages;
  };
  doc.MarkPars(1, 1);
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, Landscape()); });
  // The request makes three sections out of one. The new ones must not copy the title page
  // setting, or the letters would be "THT" or "TTT".
  EXPECT_EQ(titles(), "THH");
  doc.Act([&] { doc.Do.DeleteText(MakeFragment(1, 0, 2, 0)); });  // the first break
  EXPECT_EQ(titles(), "TH");
}

TEST(SectionEditing, ABreakBehindTheTitlePageMakesNoSecondOne) {
  for (const bool chapters : {false, true}) {  // of which each begins with one
    TUndoneDoc doc;
    TDocBuilder b(doc);
    b.Par(u"Titre").Par(u"Chapitre");
    if (chapters) {
      b.SectionBreak(sbNextPage).Par(u"Chapitre");
      doc.Sections[1]->PageSetup.TitlePage = 1;
    }
    doc.Sections[0]->PageSetup.TitlePage = 1;
    doc.SetCaretAt(1, 0);
    doc.Act([&] { doc.Do.InsertSectionBreak(sbNextPage); });
    EXPECT_EQ(doc.GetSection(0)->PageSetup.TitlePage, 1);
    // The new section gets a title page when the one behind it has one as well, as then each
    // chapter begins so. A lone title page stays the only one.
    EXPECT_EQ(doc.GetSection(2)->PageSetup.TitlePage, chapters);
  }
}

TEST(SectionEditing, ChaptersThatBecomeSectionsAllBeginWithATitlePage) {
  for (const bool cover : {false, true}) {
    TUndoneDoc doc;
    // Either the document begins with a heading, as the new section will, or with a cover in body
    // text. In the first case the title page belongs to a chapter, and the next chapter gets one
    // too.
    TDocBuilder(doc).Par(u"Un", {{ppOutlineLevel, cover ? BodyText : 0}}).Par(u"a").Par(u"Deux", {{ppOutlineLevel, 0}});
    doc.Sections[0]->PageSetup.TitlePage = 1;
    doc.SetCaretAt(2, 0);
    doc.Act([&] { doc.Do.InsertSectionBreak(sbOddPage); });
    ASSERT_EQ(doc.Sections.size(), 2u);
    EXPECT_EQ(doc.Sections[1]->PageSetup.TitlePage, !cover);
  }
}

TEST(SectionEditing, TextBelowATitleBecomesNoTitlePageWhenABreakInItGoes) {
  TUndoneDoc doc;
  TDocBuilder(doc).SectionBreak(sbContinuous, u"Titre").SectionBreak(sbContinuous, u"a").Par(u"b");
  doc.Sections[0]->PageSetup.TitlePage = 1;
  // The deleted range is the break behind the "a" alone. The text below the title shares its page
  // and must not take over the title page setting of the section above.
  doc.Act([&] { doc.Do.DeleteText(MakeFragment(1, 1, 2, 0)); });
  EXPECT_EQ(doc.Text(), "Titre§ab|");
  EXPECT_EQ(doc.Sections[1]->PageSetup.TitlePage, 0);
}

TEST(SectionEditing, BehindALetterTheNextOneHasItsLetterheadToo) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"Lettre").HeaderFooter(hsFirstHeader, u"Dr Maurel");
  doc.Sections[0]->PageSetup.TitlePage = 1;
  // The caret is behind the last letter, so the new section is empty and starts another letter. A
  // break in front of existing text, as in the tests above, gives no such copy by itself.
  doc.SetCaretAt(0, 6);
  doc.Do.InsertSectionBreak(sbNextPage);
  EXPECT_EQ(doc.Sections[1]->PageSetup.TitlePage, 1);
}

TEST(SectionEditing, HeadersGoWithTheTextOfTheirSection) {
  TUndoneDoc doc;
  TDocBuilder(doc).SectionBreak(sbNextPage, u"Lettre").Par(u"Enveloppe").HeaderFooter(hsHeader, u"H1");
  std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[1]->HeaderFooters);
  TDocBuilder(doc).HeaderFooter(hsHeader, u"H2");
  // The selection goes from the first break to the end of the text, so the second section loses
  // all its words. Its header H2 must go with it, and H1 stay.
  doc.Select({{0, 6}, doc.GetParEndPos(1)});
  doc.Act([&] { doc.Do.DeleteText(doc.Selection, dfTrailingPars); });
  EXPECT_EQ(doc.Text(), "Lettre|H1|");
}

TEST(SectionEditing, ABlockTakesThePlaceOfTheEndOfAWidePage) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"a").SectionBreak().SectionBreak(sbNextPage, u"b").Par(u"c");
  // The break alone in paragraph 1 is there to begin the wide page.
  doc.Pars[1]->Flags |= pfEndsForOthers | pfAddedForOthers;  // only for that page
  doc.Sections[1]->PageSetup.Landscape = 1;
  // The selected character is the break behind "b". When the block replaces it there is no wide
  // page any more, so the break in front has to go too, and no section break is left in the text.
  doc.Select(MakeCharFragment(2, 1));
  TTextBlock block;
  block.Tail.AddText(u"x");
  block.EndPar();
  doc.Do.InsertBlock(block);
  EXPECT_EQ(Text(doc), u"a|bx|c|");
}

TEST(SectionEditing, PagesThatArePastedAtTheEndBringNoHeadersIntoACellSelectedWithIt) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a"}).SectionBreak(sbNextPage, u"un").Par(u"deux").HeaderFooter(hsHeader, u"H");
  doc.Select({{2, 0}, doc.GetParEndPos(3)});
  const TPasteData copied = CopySelection(doc);
  doc.Selection = MakeParFragment(0, 0, 1);
  // The copied text has a section break in it. It is pasted into the cell and into the last
  // paragraph at once, and a cell cannot hold a section.
  doc.Selection.Add(MakeParFragment(3, 0, 4));
  ASSERT_TRUE(Paste(doc, copied));
  EXPECT_EQ(FindFault(doc), "");
}

TEST(SectionEditing, SelectedCellsGetOneSectionForTheirTable) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"a").Row({u"b", u"c"}).Row({u"d", u"e"}).Row({u"f", u"g"}).Par(u"h");
  doc.Selection = doc.GetCellRange(1);
  // The six cells are separate ranges; paragraphs 3, 6 and 9 are the row ends between them. They
  // must give one section around the table, with "a" in front and "h" behind: three in all.
  for (const int par : {2, 4, 5, 7, 8}) doc.Selection.Add(doc.GetCellRange(par));
  TSectionFormat request = doc.Sections[0]->Format;
  request.ColumnCount = 2;
  doc.Act([&] { doc.Do.ApplySectionFormat(apSelection, request); });
  EXPECT_EQ(doc.Sections.size(), 3u);
  EXPECT_EQ(doc.GetTableRows(doc.Sections[1]->FirstPar).Count(), 3);
}

TEST(SectionEditing, TextThatIsLeftKeepsItsPages) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"a").SectionBreak(sbContinuous, u"b").Par(u"cd");
  doc.Sections[0]->PageSetup.TitlePage = doc.Sections[0]->PageSetup.Landscape = 1;
  // The selection takes "b", the break and the "c". The first section still has its "a", so its
  // setup holds for the "d" that joins it.
  doc.Select({{1, 0}, {2, 1}});
  doc.Act([&] { doc.Do.DeleteText(doc.Selection); });
  EXPECT_EQ(doc.Text(), "a|d|");
  EXPECT_EQ(doc.Sections[0]->PageSetup.TitlePage, 1);
  EXPECT_EQ(Orientations(doc), "L");
}

TEST(SectionEditing, TextThatIsReplacedUpToTheNextSectionLeavesTheLookOfThat) {
  TUndoneDoc doc;
  TDocBuilder(doc).SectionBreak(sbNextPage, u"ab").Par(u"c");
  doc.FormatParText(1, 0, 1, {{cpBold, 1}});
  // The replaced range ends where the next section begins. The break stays behind the new "x", so
  // "c" keeps its own section and its bold.
  doc.Act([&] { doc.Do.ReplaceText({{0, 1}, {1, 0}}, u"x"); });
  EXPECT_EQ(doc.Text(), "ax§c|");
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpBold], 1);
}

TEST(SectionEditing, TextInFrontOfDeletedSectionsKeepsItsPagesAndItsEnd) {
  for (const int32_t from : {0, 1}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"a").SectionBreak(sbNextPage, u"bc").SectionBreak(sbNextPage, u"d").Par(u"e");
    doc.Sections[1]->PageSetup.Landscape = 1;
    // The first section loses part or all of its last paragraph, the wide section goes entirely,
    // and a break must remain in front of "e". The page of "a" stays portrait.
    doc.Act([&] { doc.Do.DeleteText({{1, from}, {3, 0}}); });
    EXPECT_EQ(doc.Text(), from == 0 ? "a|§e|" : "a|b§e|");
    EXPECT_EQ(Orientations(doc), "PP");
  }
}

TEST(SectionEditing, WhatBeganAPageBehindDeletedColumnsStillDoes) {
  for (const int columns : {1, 2}) {  // in front of them
    for (const bool turned : {true, false}) {
      TUndoneDoc doc;
      TDocBuilder(doc).SectionBreak(sbContinuous, u"a").SectionBreak(sbNextPage, u"b").Par(u"c");
      doc.Sections[0]->Format.ColumnCount = columns;
      doc.Sections[2]->PageSetup.Landscape = turned;
      doc.Act([&] { doc.Do.DeleteText({{1, 0}, {2, 0}}); });
      EXPECT_EQ(Orientations(doc), turned ? "PL" : "PP");
      // With one column the break in front of "c" takes over the kind of the deleted one. With two
      // it stays continuous, as that is what makes columns equally long, and "c" has to begin its
      // page in another way.
      EXPECT_EQ(doc.Sections[0]->Format.BreakKind, columns == 1 ? sbNextPage : sbContinuous) << "columns stay level";
      EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetChar(0), u'c');
    }
  }
}

TEST(SectionEditing, ColumnsStayLevelWhenThePageBehindThemIsTurned) {
  for (const bool selected : {false, true}) {
    TUndoneDoc doc;
    TDocBuilder(doc).SectionBreak(sbContinuous, u"a").Special(scPageBreak).Par().Par(u"c");
    doc.Sections[0]->Format.ColumnCount = 2;
    // The same paragraph is either selected or just has the caret, which asks for a section of its
    // own or for a change of the existing one.
    selected ? doc.MarkPars(2, 2) : doc.PutCaret(2, 1);
    doc.Act([&] { doc.Do.ApplySectionFormat(selected ? apSelection : apThisSection, Landscape()); });
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, sbContinuous);
    EXPECT_EQ(Orientations(doc), "PL") << doc.Text();
    // The page break in front may go or change its paragraph, so the place is checked by its
    // letter and not by its index.
    EXPECT_EQ(doc.Pars[doc.GetSelStartPos().Par]->GetChar(0), u'c');
  }
}

TEST(SectionEditing, PagesLookAlikeWhateverTheirNumbers) {
  // The number given is the stored result of a field, which layout computes anew. The last
  // comparison has the same digit as plain text, and that is a real difference.
  const auto footer = [](const std::string& number) {
    return R"({\footer - {\field{\*\fldinst PAGE}{\fldrslt )" + number + R"(}}\par})";
  };
  const auto lookAlike = [](const std::string& first, const std::string& second) {
    TThesis doc(first + R"(a\sect\sbknone )" + second + R"(b\par)");
    return LookAlike(doc, *doc.Sections[0], *doc.Sections[1]);
  };
  EXPECT_TRUE(lookAlike(footer("1"), footer("2")));
  EXPECT_FALSE(lookAlike(footer("1"), R"({\footer - 1\par})"));
}

TEST(SectionEditing, APageShowsTheHeaderOfTheSectionInWhichItBegins) {
  TThesis doc(R"({\header A\par}a\sect\sbknone{\header B\par}b\page c\sect\sbkpage d\par)");
  doc.PaginateAll();
  // "a" and "b" share the first page, "c" follows a page break, and "d" begins the third.
  ASSERT_EQ(doc.PageCount(), 3);
  // The first page begins in the first section and shows A, although B's section starts on it as
  // well. The last section has no header of its own and shows B too.
  for (const int page : {0, 1, 2})
    EXPECT_EQ(doc.Pages[static_cast<size_t>(page)]->HeaderField, doc.Sections[page > 0]->HeaderFooters[hsHeader]);
}

TEST(SectionEditing, WhatIsMovedUpByKeysFromBehindColumnsTakesNothingElseAlong) {
  TThesis doc(R"(a\sect\sbknone\cols2 b\par c\sect\sbknone d\sect\sbknone\cols2 e\sect\sbknone\par)");
  doc.Selection = TCompoundFragment({{3, 0}, doc.GetMainTextRange().End});
  doc.Caret = doc.Selection[0].End;
  // The three steps take "d" and "e" past "c", "b" and "a", one paragraph at a time.
  for (int i = 0; i < 3; i++) doc.Do.MoveParagraphs(true);
  std::u16string text = Text(doc);
  // Breaks and paragraph ends are dropped, as the order of the letters is what matters here.
  std::erase_if(text, [](char16_t c) { return c < u'a' || c > u'z'; });
  EXPECT_EQ(text, u"deabc");
}

TEST(SectionEditing, ColumnsGoWithAllTheirText) {
  TThesis doc(R"(a\par b\par\sect\sbknone\cols2 c\par d\par\sect\sbkpage e\par)");
  // The range goes from "b" to the end of "d", so the columns lose all their words while the empty
  // paragraph with their break remains. What is left must be in one column, and "e" still begin a
  // page.
  doc.Act([&] { doc.Do.DeleteText({{1, 0}, {4, 1}}); });
  EXPECT_EQ(doc.GetSection(0)->Format.ColumnCount, 1) << "those behind the text in front";
  EXPECT_EQ(doc.GetSection(0)->Format.BreakKind, sbNextPage);
}

TEST(SectionEditing, VisitingAHeaderIsNoChange) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab");
  doc.PaginateAll();
  doc.ToggleHeaderFooterEditing();
  ASSERT_TRUE(doc.EditedField);
  // Opening the headers creates empty ones, which can be undone but must not make the document
  // count as modified.
  EXPECT_FALSE(doc.Modified);
  doc.Do.TypeText(u"x");
  EXPECT_TRUE(doc.Modified);
  for (int i = 0; i < 2; i++) {  // the letter, then the empty headers
    doc.Undo();
    EXPECT_FALSE(doc.Modified);
  }
  // The first redo brings back the empty headers, the second the letter, and it is the letter that
  // counts as a change.
  doc.Redo();
  EXPECT_FALSE(doc.Modified);
  doc.Redo();
  EXPECT_TRUE(doc.Modified);
}

TEST(SectionEditing, AnUnlinkedFooterIsACopyAndGoesWhenLinkedAgain) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab");
  doc.Do.InsertPageNumbers({});
  doc.Do.TypeText(u"p.");
  doc.LeaveHeaderFooter();
  doc.PutCaret(0, 1);
  doc.Do.InsertSectionBreak(sbNextPage);
  doc.PaginateAll();
  doc.ToggleHeaderFooterEditing(doc.Pages[0]->FooterField, 0);
  // There is no section in front of the first one to link to.
  EXPECT_FALSE(doc.CanLinkHeader());
  doc.EnterHeaderFooterEditing(doc.Pages[1]->FooterField, 1);
  ASSERT_TRUE(doc.IsHeaderInherited());
  const std::string linked = doc.Text();
  const std::string footer = DumpPar(*doc.Pars[doc.Caret.Par]);
  EXPECT_NE(footer.find("p.{field}"), footer.npos) << footer;

  doc.Do.LinkToPrevious();
  // The call works both ways. Here the footer was inherited, so the section gets a copy of its
  // own, and editing goes on in that copy with the caret in a paragraph that looks the same.
  EXPECT_EQ(doc.EditedField, doc.Sections[1]->HeaderFooters[hsFooter]);
  EXPECT_EQ(DumpPar(*doc.Pars[doc.Caret.Par]), footer);
  doc.Do.TypeText(u"II ");
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*doc.Pages[0]->FooterField)).substr(0, 2), u"p.");
  doc.Act([&] { doc.Do.LinkToPrevious(); });
  // Linking again removes the copy together with the "II " typed into it, so the text is as long
  // as it was before the copy.
  EXPECT_EQ(doc.Text().size(), linked.size());
  EXPECT_EQ(doc.Sections[1]->HeaderFooters[hsFooter], nullptr);
  doc.UndoAll();
  EXPECT_EQ(doc.Text(), "ab|");
}

TEST(SectionEditing, PageNumbersReplaceOnlyPageNumbers) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"ab").HeaderFooter(hsHeader, u"Titre");
  doc.Do.InsertPageNumbers({false});
  // The header already has text that is no page number, so the request leaves it alone and makes
  // no step to undo.
  EXPECT_FALSE(doc.CanUndo());
  doc.Do.InsertPageNumbers({});
  doc.Do.InsertPageNumbers({true, pgOutside, false});
  const TSection& section = *doc.Sections[0];
  // It finds the first paragraph of any of the slots, headers as well as footers.
  const auto footer = [&](int slot) { return doc.Pars[doc.GetFieldRange(*section.HeaderFooters[slot]).Start.Par]; };
  EXPECT_TRUE(section.PageSetup.EvenOddHeaders && section.PageSetup.TitlePage);
  // The paragraph end counts, so a length of 2 is a single number: the second request replaced the
  // one that the first had inserted. The first page's footer has a length of 1 and is empty.
  EXPECT_EQ(footer(hsFooter)->Length(), 2);
  EXPECT_EQ(footer(hsFooter)->Format[ppAlignment], paRight);
  EXPECT_EQ(footer(hsEvenFooter)->Format[ppAlignment], paLeft);
  EXPECT_EQ(footer(hsFirstFooter)->Length(), 1);
  // Separate first and even pages would show no title any more, so their new headers must be given
  // the words of the existing one.
  for (const int header : {hsFirstHeader, hsEvenHeader}) EXPECT_EQ(footer(header)->GetText().substr(0, 5), u"Titre");
  doc.Undo();
  doc.Undo();
  EXPECT_EQ(doc.Text(), "ab|Titre|");
}

TEST(SectionEditing, AFormatOfFootnoteMarksLeavesEndnotesAlone) {
  TUndoneDoc doc;
  TDocBuilder(doc).Text(u"a").Note(u"bas").Note(u"fin", true).Par();
  const TSection& section = *doc.Sections[0];
  TNoteFormats formats{section.FootnoteOptions, section.EndnoteOptions, doc.FootnoteRefFormat, doc.EndnoteRefFormat};
  doc.Do.ApplySectionFormat(apWholeDocument, formats);
  // These are the values that the document has already, so nothing may be recorded.
  EXPECT_FALSE(doc.CanUndo());
  formats.FootnoteRefFormat[cpBold] = 1;
  formats.FootnoteOptions.StartAt = 7;
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, formats); });
  const auto bold = [&](int par, int offset) { return doc.Pars[par]->GetPlainFormat(offset + 1)[cpBold]; };
  // The four places are the footnote's and the endnote's marks in the text, then the marks at the
  // start of the two notes. The bold format is for footnotes alone, in both places.
  EXPECT_EQ(std::vector({bold(0, 1), bold(0, 2), bold(1, 0), bold(2, 0)}), std::vector({1, 0, 1, 0}));
  EXPECT_EQ(doc.FindMarkOfKind({0, 1}, fkNoteRef)->MarkText, u"7");

  const auto position = [&] { return doc.Pars[1]->GetPlainFormat(1)[cpVertPos]; };
  const int32_t raised = position();
  doc.FormatParText(1, 0, 1, {{cpVertPos, vpSubscript}});
  // The formats are the same as those just applied. This flag makes them go to the marks
  // nevertheless, and it is what undoes the subscript set by hand.
  formats.FormatsAllMarks = true;
  doc.Do.ApplySectionFormat(apWholeDocument, formats);
  EXPECT_EQ(position(), raised);
}

TEST(SectionEditing, NoteOptionsLeaveToEachSectionWhatTheyDontSay) {
  TUndoneDoc doc;
  TDocBuilder(doc).Text(u"a").SectionBreak().Text(u"b").Par();
  doc.Sections[1]->FootnoteOptions.NumberStyle = nsLowerLetters;
  TNoteFormats formats{{Unset, Unset, Unset, nrEachPage},
                       {Unset, nsUpperRoman, Unset, Unset},
                       doc.FootnoteRefFormat,
                       doc.EndnoteRefFormat};
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, formats); });
  for (const int section : {0, 1}) {
    const TNoteOptions& options = doc.Sections[static_cast<size_t>(section)]->FootnoteOptions;
    // The number style was unset for footnotes, so Arabic and letters stay side by side. The one
    // that was set is for endnotes.
    EXPECT_EQ(options.NumberStyle, section == 0 ? nsArabic : nsLowerLetters);
    EXPECT_EQ(options.Restart, nrEachPage);
  }
}

TEST(SectionEditing, UndoingPropertiesKeepsTheAutomaticOnes) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par();
  TDocProps props;
  props.Title = u"Essai";
  doc.Do.SetDocProps(props);
  // Set directly, outside any action, as when the document counts its own revisions. Undo and redo
  // bring the title back and forth but must leave this alone.
  doc.Props.Auto.Revision = 4;
  doc.Undo();
  EXPECT_EQ(doc.Props.Title, u"");
  doc.Redo();
  EXPECT_EQ(doc.Props.Title, u"Essai");
  EXPECT_EQ(doc.Props.Auto.Revision, 4);
}

// They fill the page, or have a footnote at its foot.
TEST(SectionEditing, OnlyTextBelowFullColumnsBeginsAPage) {
  for (const bool note : {false, true}) {
    TTestDoc doc;
    doc.Sections[0]->Format.ColumnCount = 2;
    TDocBuilder builder(doc);
    if (note) builder.Text(u"Appel").Note(u"Note").Par();
    builder.Pars(note ? 3 : 99, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
    doc.Sections[1]->Format.ColumnCount = 1;
    builder.Par();
    const auto countPages = [&] {
      doc.PaginateAll();
      return doc.PageCount();
    };
    EXPECT_EQ(countPages(), 1) << note;
    // The empty line behind the columns: 0 to 98 and the one with the break make 100 paragraphs,
    // while with a note there are the caller, three lines and the one with the break.
    doc.SetCaretAt(note ? 5 : 100, 0);
    doc.Do.TypeText(u"a");
    // An empty last line may stay on the full page. As soon as it has a letter, it needs room and
    // begins the second page.
    EXPECT_EQ(countPages(), 2) << note;
    doc.Undo();
    EXPECT_EQ(countPages(), 1) << note;
  }
}

TEST(SectionEditing, AnEmptyLineBetweenFullColumnsAndTheNextPageNeedsNone) {
  TTestDoc doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder builder(doc);
  builder.Pars(99, u"Ligne").SectionBreak(sbContinuous, u"Ligne");
  doc.Sections[1]->Format.ColumnCount = 1;
  builder.Par().Par(u"Suite", {{ppPageBreakBefore, 1}});
  const auto pageOfLine = [&] {
    doc.PaginateAll();
    return doc.Pars[100]->Lines[0]->Box->Page->PageIndex;
  };
  EXPECT_EQ(pageOfLine(), 0);
  // The empty line is paragraph 100. While the next one begins a page by itself, the line can stay
  // with the columns; without that property it has to go along with the text behind it.
  doc.Do.FormatParagraphs(doc.GetParRange(101), {{ppPageBreakBefore, 0}});
  EXPECT_EQ(pageOfLine(), 1);
  doc.Undo();
  EXPECT_EQ(pageOfLine(), 0);
  EXPECT_EQ(doc.PageCount(), 2);
}

// Its file says no level: the style does, but not where the break stands alone.
TEST(SectionEditing, ABreakInTheStyleOfHeadingsIsNoneUntilItGoes) {
  const auto build = [](TTestDoc& doc, const std::function<void(TDocBuilder&, const TParFormat&)>& fill) {
    for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
    TDocBuilder text(doc);
    fill(text, {{ppStyle, doc.Styles.IndexOfId(siHeading1)}, {ppOutlineLevel, 0}});
  };
  TTestDoc moved, left, deleted, table;
  build(moved, [](TDocBuilder& text, const TParFormat& heading) {
    text.SectionBreak(sbNextPage, u"a").Par(u"b").Par(u"", heading).SectionBreak(sbNextPage, u"c").Par(u"d");
  });
  moved.SetCaretAt(4, 0);
  moved.Do.MoveParagraphs(true);
  // \3 is a section break. The "d" has gone up past "c" and its break, and the empty heading now
  // holds a break alone, which must not count as a heading.
  ASSERT_EQ(Text(moved), u"a\3b|\3d\3c|");
  EXPECT_EQ(moved.Pars[2]->Format[ppOutlineLevel], BodyText);

  for (TTestDoc* doc : {&left, &deleted, &table}) {
    build(*doc, [](TDocBuilder& text, const TParFormat& heading) { text.Par(u"a").SectionBreak().Par(u"b", heading); });
    // The break gets the style of the heading but the level of body text, as reading a file would
    // give it. The three documents begin alike and differ in the edit.
    doc->Pars[1]->Format = doc->Pars[2]->Format;
    doc->Pars[1]->Format.Set(ppOutlineLevel, BodyText);
    doc->SetCaretAt(1, 0);
  }
  left.Select({{2, 0}, {2, 1}});
  left.Do.MoveParagraphs(true);
  ASSERT_EQ(Text(left), u"b\3a||");
  // "b" has gone to the other side of the break, and the paragraph that held the break is left
  // empty. It must not turn into a heading through its style.
  EXPECT_EQ(left.Pars[2]->GetStyle()->Id, siNormal);
  deleted.Do.DeleteText({{1, 0}, deleted.GetParEndPos(2)});
  ASSERT_EQ(Text(deleted), u"a||");
  // Here the deleted range ends in the heading "b", so the empty paragraph that stays is the
  // heading's and has its level again.
  EXPECT_EQ(deleted.Pars[1]->Format[ppOutlineLevel], 0);
  table.Do.InsertTable(1, 1);
  EXPECT_EQ(table.Pars[1]->GetStyle()->Id, siNormal) << "a cell that looks like a heading";
}
