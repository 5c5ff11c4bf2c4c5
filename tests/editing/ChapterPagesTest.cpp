// Wherever a chapter goes on the map, all others begin a page exactly if they did before, and so does it.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/Outline.h"
#include "editing/text/BreakFormat.h"
#include "tests/editing/TestDoc.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// How chapters begin: "n" without a page, "f" by their format, "p" behind a page break alone, "h" behind one in the
// heading, "b" behind one that ends the text in front, "s" with a section behind a break alone.
constexpr std::string_view Beginnings = "nfphbs";

// Behind the last one's text: nothing, a table, an index on a page of its own, an annex that belongs to no chapter.
// With "E", every other chapter ends with an empty line.
constexpr std::string_view Ends = "-TIAE";

// Chapter number i has a capital letter as its heading and the small one as its text, so a string
// of letters shows the order of both. Headings name their style by its index, 1, so "heading 1"
// has to be the second style made.
void WriteChapters(TDocEditing& doc, std::string_view beginnings, char end) {
  for (const auto& [id, name] : {std::pair(siNormal, u"Normal"), {siHeading1, u"heading 1"}}) {
    TStyle& style = *doc.Styles.NewStyle();
    style.Id = id;
    style.StoredName = name;
    // Bold in the style shows up any break that takes on the look of a heading.
    style.CharFormat[cpBold] = id == siHeading1;
  }
  TDocBuilder text(doc);
  for (size_t i = 0; i < beginnings.size(); i++) {
    const char16_t heading = static_cast<char16_t>(u'A' + i), body = static_cast<char16_t>(u'a' + i);
    if (beginnings[i] == 'p') text.Special(scPageBreak).Par();
    if (beginnings[i] == 's') text.SectionBreak();
    if (beginnings[i] == 'h') text.Special(scPageBreak);
    text.Par({&heading, 1}, {{ppStyle, 1}, {ppOutlineLevel, 0}, {ppPageBreakBefore, beginnings[i] == 'f'}})
        .Text({&body, 1});
    if (end == 'E' && i % 2 == 0) text.Par();
    // This break belongs to the next chapter but stands in the text of this one. After the extra
    // paragraph of an "E" it has a line to itself.
    if (i + 1 < beginnings.size() && beginnings[i + 1] == 'b') text.Special(scPageBreak);
    text.Par();
  }
  if (end == 'T') text.Row({u"t"}).Par(u"u");
  if (end == 'I') text.Special(scPageBreak).Par().Par(u"i");
  if (end == 'A') {
    // The count before the style is added is the index that it gets. The annex has no outline
    // level, so it is not listed as a heading.
    const int title = doc.Styles.Count();
    doc.Styles.NewStyle()->StoredName = u"Title";
    text.SectionBreak().Par(u"z", {{ppStyle, title}});
  }
}

// Its letters, with "|" for the beginnings of pages and "_" for empty lines.
std::string ReadPages(TDocEditing& doc) {
  std::string pages;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.IsRowEnd(par)) continue;
    // A format that asks for a page right behind a break adds none, so it gives no second bar.
    // Breaks in the text are all written, so one too many shows as "||".
    const bool begins = doc.Pars[par]->Format[ppPageBreakBefore] == 1 && !pages.empty() && pages.back() != '|';
    if (begins) pages += '|';
    for (const char16_t c : doc.Pars[par]->GetText()) {
      if (c == scPageBreak) pages += '|';
      if (c >= u'A' && c <= u'z') pages += static_cast<char>(c);
    }
    // A paragraph of length 1 holds just its mark. If a section ends with it, it counts as the
    // break and not as an empty line.
    const bool endsSection = doc.Pars[par]->GetSectionBreak();
    if (endsSection || doc.GetParLength(par) == 1) pages += endsSection ? '|' : '_';
  }
  return pages;
}

// What somebody types there is text.
bool BreaksLookLikeText(TDocEditing& doc) {
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (IsBreakAlone(*doc.Pars[par]) && doc.Pars[par]->GetPlainFormat(0)[cpBold] == 1) return false;
  }
  return true;
}

// Sections begin pages also where others come to stand in front of them.
std::string WithoutNewSections(const std::string& pages, const std::string& expected) {
  std::string rest;
  for (const char c : pages) {
    if (c != '|' || (rest.size() < expected.size() && expected[rest.size()] == '|') || rest.ends_with('|')) rest += c;
  }
  return rest;
}

// The text has no bar in front, as whether one belongs there depends on the place where the
// chapter ends up.
struct TChapter {
  bool BeginsPage;
  std::string Text;
};

// Index 0 for the second argument means that the head of the text has not changed. Otherwise it is
// the new place of the chapter that used to be first, which takes on the page of the one now in
// front. The very first chapter gets no bar, since the text begins a page anyway.
std::string Join(std::vector<TChapter> chapters, size_t first) {
  if (first > 0 && first < chapters.size()) chapters[first].BeginsPage |= chapters[0].BeginsPage;  // they change parts
  std::string pages;
  for (const auto& [begins, text] : chapters) pages += (begins && !pages.empty() ? "|" : "") + text;
  return pages;
}

TEST(ChapterPages, BeginWhereTheyDidWhateverIsMovedOrDeleted) {
  // The number is read as four digits: the first chapter has 2 kinds, as nothing stands in front
  // of it, and the others have 6. For example, 100 gives 0, 2, 2 and 1, which is "nppf".
  for (int kinds = 0; kinds < 2 * 6 * 6 * 6; kinds++) {
    const std::string beginnings{Beginnings[kinds % 2], Beginnings[kinds / 2 % 6], Beginnings[kinds / 12 % 6],
                                 Beginnings[kinds / 72]};
    const bool hasSections = beginnings.find('s') != std::string::npos;
    for (const char end : Ends) {
      if (end == 'E' && hasSections) continue;  // an empty line may take the break of a section in
      TDocEditing doc;
      WriteChapters(doc, beginnings, end);
      // Format the whole paragraph, with its mark and any page break in it, so that a break parted
      // from its heading would carry the bold along.
      for (const THeading& heading : ListHeadings(doc))
        doc.FormatParText(heading.Par, 0, doc.GetParLength(heading.Par), {{cpBold, 1}});
      const std::string before = ReadPages(doc);
      const std::string annex = end == 'A' ? "|z" : "";
      std::vector<TChapter> chapters;
      for (size_t i = 0; i < beginnings.size(); i++) {
        const size_t start = before.find(static_cast<char>('A' + i)), next = before.find(static_cast<char>('B' + i));
        // In "Aa|BbCcDd" chapter A starts at 0 and B at 3; the bar at 2 is left out, so A is "Aa".
        // The last chapter runs to the end, less the annex, which must stay put when that chapter
        // moves.
        const size_t stop = next == std::string::npos ? before.size() - annex.size() : next - (before[next - 1] == '|');
        chapters.push_back({beginnings[i] != 'n', before.substr(start, stop - start)});
      }
      for (int from = 0; from < 4; from++) {
        for (int place = 0; place <= 5; place++) {  // the last one: it is deleted
          // In front of itself or of the next chapter it would not move at all. Place 4 is the end
          // of the text.
          if (place == from || place == from + 1) continue;
          const std::vector<THeading> headings = ListHeadings(doc);
          TOutline outline(doc, headings, 8);
          outline.SelectOnly(from);
          std::vector<TChapter> moved = chapters;
          moved.erase(moved.begin() + from);
          if (place == 5) {
            outline.Delete(true);
            // After a deletion the caret is at the heading that followed, and the last chapter has
            // none behind it.
            EXPECT_TRUE(from == 3 || doc.Pars[doc.Caret.Par]->GetChar(doc.Caret.Offset) == u'B' + from) << beginnings;
          } else {
            outline.MoveBefore(place == 4 ? -1 : place);
            // Taking the chapter out has moved later places down by one: A before place 2 goes in
            // at index 1, which gives B, A, C, D.
            moved.insert(moved.begin() + place - (place > from), chapters[static_cast<size_t>(from)]);
            EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetChar(doc.Caret.Offset), u'A' + from);
          }
          // A chapter moved to the top pushes the former first one to index 1. If the first one
          // itself moves, it ends at the place less one: A sent to the end, place 4, is at index
          // 3. In other cases, and after a deletion, 0 leaves the pages as they are.
          const size_t first = from > 0 ? place == 0 : place < 5 ? static_cast<size_t>(place) - 1 : 0;
          const std::string expected = Join(moved, first) + annex;
          std::string pages = ReadPages(doc);
          if (hasSections) pages = WithoutNewSections(pages, expected);
          EXPECT_TRUE(BreaksLookLikeText(doc)) << beginnings << end << " " << from << " to " << place;
          EXPECT_EQ(pages, expected) << beginnings << end << " " << from << " to " << place;
          // One step back must undo the whole move. The next round uses the same document, so a
          // difference ends the test here.
          doc.Undo();
          ASSERT_EQ(ReadPages(doc), before);
        }
      }
    }
  }
}

// The part that took its place there does, but no other chapter of its own level.
TEST(ChapterPages, AChapterThatComesBackFromTheTopOfTheTextBeginsNone) {
  const TParFormat part{{ppOutlineLevel, 0}, {ppPageBreakBefore, 1}}, chapter{{ppOutlineLevel, 1}};
  TTestDoc doc;
  TDocBuilder(doc).Par(u"A", part).Par(u"a", chapter).Par(u"b", chapter).Par(u"B", part).Par(u"c", chapter);
  // "b" goes above "A" and then, now heading 0, in front of "B", which is heading 3. The list is
  // made anew because each move changes the numbers.
  for (const auto& [from, place] : {std::pair(2, 0), {0, 3}}) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(from);
    outline.MoveBefore(place);
  }
  // Here a bar is the mark of a paragraph, so a page break left behind would show as a further
  // character.
  EXPECT_EQ(Text(doc), u"A|a|b|B|c|");
}

// Entries are parts of letters. One that stands above the first letter takes no page from it when it comes back.
TEST(ChapterPages, AnEntryThatComesBackFromAboveTheFirstLetterLeavesItItsPage) {
  const TParFormat letter{{ppOutlineLevel, 0}, {ppPageBreakBefore, 1}}, entry{{ppOutlineLevel, 1}};
  TTestDoc doc;
  TDocBuilder(doc).Par(u"t").Par(u"A", letter).Par(u"a", entry).Par(u"b", entry).Par(u"C", letter);
  for (const auto& [from, place] : {std::pair(1, 0), {0, 2}}) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(from);
    outline.MoveBefore(place);
    // "A" is paragraph 2 while the entry stands above it, and paragraph 1 after the entry has come
    // back; the place, 0 or 2, tells which.
    EXPECT_EQ(doc.Pars[2 - place / 2]->Format[ppPageBreakBefore], 1);
  }
  EXPECT_EQ(Text(doc), u"t|A|a|b|C|");
}

// Empty cells are no empty lines between the page's beginning and a heading.
TEST(ChapterPages, NoneBeginsInsideOfATable) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  TTestDoc doc;
  TDocBuilder(doc).SectionBreak(sbNextPage).Par(u"", heading).Row({u"", u"a"}).Par(u"b", heading);
  // This is the cell with "a". With the empty heading in front of it, "b" is heading 2.
  doc.Pars[3]->Format.Set(ppOutlineLevel, 0);
  const std::vector<THeading> headings = ListHeadings(doc);
  TOutline outline(doc, headings, 8);
  outline.SelectOnly(2);
  outline.MoveBefore(0);
  // "\3" ends a section, "\4" a cell and "\5" a row. "b" arrives right behind the section break,
  // and no page break appears in front of the empty heading or in a cell.
  EXPECT_EQ(Text(doc), u"\3b||\4a\4\5|");
}

// Chapters that go and come back past a wide page leave no break of it behind, neither with text in front of them nor
// behind a cover.
TEST(ChapterPages, TextInFrontOfTheFirstOneStaysAsItWasWhenTheyComeBack) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  for (const bool hasCover : {false, true}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"z");
    if (hasCover) text.Special(scPageBreak).Par();
    text.Par(u"A", heading).Par(u"a").Par(u"B", heading).SectionBreak(sbNextPage, u"b").Par(u"W", heading).Par(u"w");
    doc.Sections[1]->PageSetup.Landscape = 1;
    const std::u16string before = Text(doc);
    // Each call lists the headings again, so chapter and place count in the order that the call
    // before has left.
    const auto move = [&doc](int chapter, int place) {
      const std::vector<THeading> headings = ListHeadings(doc);
      TOutline outline(doc, headings, 8);
      outline.SelectOnly(chapter);
      outline.MoveBefore(place);
    };
    // The wide "W" goes to the top and back to the end; after that "A" goes to the end and
    // returns. Both ways must restore the text to the character, section breaks included.
    move(2, 0);
    move(0, -1);
    EXPECT_EQ(Text(doc), before) << hasCover;
    move(0, -1);
    move(2, 0);
    EXPECT_EQ(Text(doc), before) << hasCover;
  }
}

// Chapters with wide sheets behind them, below a title: the first one says nothing of the others.
TEST(ChapterPages, ASheetThatGoesToAnotherBeginsAPageAndSoDoesTheNextChapter) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  TTestDoc doc;
  TDocBuilder(doc)
      .Par(u"z")
      .Par(u"A", heading)
      .SectionBreak(sbNextPage, u"a")
      .Par(u"V", heading)
      .SectionBreak(sbNextPage, u"v")
      .Par(u"B", heading)
      .SectionBreak(sbNextPage, u"b")
      .Par(u"W", heading)
      .Par(u"w");
  // "V" and "W" are the wide ones. When "V" comes to stand in front of "W", a section break must
  // still part them, and "B" has to follow "a" behind a break as well.
  for (const size_t sheet : {1, 3}) doc.Sections[sheet]->PageSetup.Landscape = 1;
  const std::vector<THeading> headings = ListHeadings(doc);
  TOutline outline(doc, headings, 8);
  outline.SelectOnly(1);
  outline.MoveBefore(3);
  EXPECT_EQ(Text(doc), u"z|A|a\3B|b\3V|v\3W|w|");
}

TEST(ChapterPages, TheTitleOfTheTextStandsAboveWhateverChapterComesFirst) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  // The first two moves reach the same order by different ways, "B" upwards or "A" downwards, and
  // must give the same pages: "B" joins the title "z", and "A" begins a page that it did not have
  // before.
  for (const auto& [chapter, place, after] : {std::tuple(1, 0, u"zB|A|C"), {0, 2, u"zB|A|C"}, {0, -1, u"zB|C|A"}}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"z").Par(u"A", heading).SectionBreak(sbNextPage, u"a").Par(u"B", heading);
    text.SectionBreak(sbNextPage, u"b").Par(u"C", heading).Par(u"c");
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(chapter);
    outline.MoveBefore(place);
    // The title is no heading, so its letter is put in by hand before the list.
    std::u16string pages = doc.Pars[0]->GetText().substr(0, 1);
    for (const THeading& one : ListHeadings(doc))
      pages += (BeginsPage(doc, one.Par) ? u"|" : u"") + doc.Pars[one.Par]->GetText().substr(0, 1);
    EXPECT_EQ(pages, after);
  }
}

// "M" and "S" are parts. The section that begins with one of them holds the next chapters, too: it stays where it was.
TEST(ChapterPages, PartsLeaveTheSectionOfSeveralAndTakeNoPagesOfAnother) {
  const TParFormat heading{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
  // Without headers, "S" leaves for the end and the section goes on with "B" behind the same
  // break. With headers, "S" moves up in front of "B" and must land behind the break, in the
  // section with header "b" and not in that of "M".
  for (const bool hasHeader : {false, true}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"A", heading).SectionBreak(sbNextPage, u"a").Par(u"M", part).SectionBreak(sbNextPage, u"m");
    if (hasHeader)
      text.Par(u"B", heading).Par(u"b").Par(u"S", part).Par(u"s");
    else
      text.Par(u"S", part).Par(u"s").Par(u"B", heading).Par(u"b");
    if (hasHeader) {
      text.HeaderFooter(hsHeader, u"m");
      // The builder gives a header to the last section. Swapping hands it to section 1 and leaves
      // the last one free for its own.
      std::swap(doc.Sections[1]->HeaderFooters, doc.Sections[2]->HeaderFooters);
      text.HeaderFooter(hsHeader, u"b");
    }
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(hasHeader ? 3 : 2);
    outline.MoveBefore(hasHeader ? 2 : -1);
    EXPECT_EQ(Text(doc), hasHeader ? u"A|a\3M|m\3S|s|B|b|" : u"A|a\3M|m\3B|b|S|s|");
  }
}

// The title of "c" goes in front of that of "b", and back.
TEST(ChapterPages, ATitleThatComesBackToItsPartsHasTheirHeader) {
  const TParFormat heading{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
  TTestDoc doc;
  TDocBuilder text(doc);
  for (const char16_t name : {u'a', u'b', u'c'}) {
    const std::u16string letter(1, name);
    // Each letter has three headings, a title and two parts, so the title of "c" is number 6 and
    // that of "b" is 3.
    text.Par(letter, heading).Par(letter, part).Par(letter).Par(letter, part);
    name == u'c' ? text.Par(letter) : text.SectionBreak(sbNextPage, letter);
  }
  for (size_t section : {0, 1, 2}) {
    text.HeaderFooter(hsHeader, std::u16string(1, static_cast<char16_t>(u'a' + section)));
    if (section < 2) doc.Sections[section]->HeaderFooters.swap(doc.Sections.back()->HeaderFooters);
  }
  // After the first move the title of "c" is number 3, and its own first part is still number 7,
  // so the second move puts it back there.
  for (const auto& [chapter, place] : {std::pair(6, 3), {3, 7}}) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(chapter);
    outline.MoveBefore(place);
  }
  std::string headers;
  for (const THeading& one : ListHeadings(doc))
    headers += WideToUtf8(GetHeaderLook(doc, GetShownHeaders(doc)[doc.GetSection(one.Par)][hsHeader]).Text);
  // Nine headings, one letter for each: a title that came back to the wrong side of a section
  // break would show the header of its neighbour.
  EXPECT_EQ(headers, "aaabbbccc");
}

// "m" holds columns, or stands in them, and "e" behind them. Either goes into the next chapter, and back.
TEST(ChapterPages, PartsBesideColumnsAreTextOfWhateverChapterTheyComeTo) {
  const TParFormat heading{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
  for (const bool inColumns : {false, true}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"A", heading);
    if (!inColumns) text.Par(u"m", part);
    // Continuous breaks enclose the columns, so section 1 has them and section 2 goes on below on
    // the same page. Neither gets a header of its own, and both show "1" from the first section.
    text.SectionBreak(sbContinuous, u"a");
    if (inColumns) text.Par(u"m", part);
    text.Par(u"x").SectionBreak(sbContinuous, u"y").Par(u"e", part).SectionBreak(sbNextPage, u"f");
    text.Par(u"B", heading).Par(u"b").Par(u"i", part).Par(u"j").Par(u"s", part).Par(u"t");
    doc.Sections[1]->Format.ColumnCount = 2;
    text.HeaderFooter(hsHeader, u"1");
    doc.Sections[0]->HeaderFooters.swap(doc.Sections[3]->HeaderFooters);
    text.HeaderFooter(hsHeader, u"2");
    // The headings, with "'" in columns, behind the header below which they stand.
    const auto read = [&] {
      std::string pages, last;
      for (const THeading& one : ListHeadings(doc)) {
        const TSection& section = *doc.GetSection(one.Par);
        const std::string header = WideToUtf8(GetHeaderLook(doc, GetShownHeaders(doc)[&section][hsHeader]).Text);
        if (BeginsPage(doc, one.Par)) pages += '|';
        // The header is written only where it differs from that of the heading before, so
        // "1Ame|2Bis" has "1" over the first three headings and "2" over the rest.
        if (std::exchange(last, header) != header) pages += header;
        pages += WideToUtf8(doc.Pars[one.Par]->GetText().substr(0, 1)) + (section.Format.ColumnCount > 1 ? "'" : "");
      }
      return pages;
    };
    const auto move = [&](int from, int before) {
      const std::vector<THeading> headings = ListHeadings(doc);
      TOutline outline(doc, headings, 8);
      outline.SelectOnly(from);
      outline.MoveBefore(before);
      return read();
    };
    const std::string whole = inColumns ? "1Am'e|2Bis" : "1Ame|2Bis";
    EXPECT_EQ(read(), whole);
    // "e" is heading 2 and goes in front of "s", heading 5. It then shows header "2" and begins no
    // page. As number 4 it returns to place 2, in front of "B".
    EXPECT_EQ(move(2, 5), inColumns ? "1Am'|2Bies" : "1Am|2Bies");
    EXPECT_EQ(move(4, 2), whole);
    // "m" takes its columns along if it stood in them, and must bring them back when it returns to
    // place 1.
    EXPECT_EQ(move(1, 5), inColumns ? "1Ae|2Bim's" : "1Ae|2Bims");
    EXPECT_EQ(move(4, 1), whole);
  }
}

// It goes to the top of its chapter, or onto the high pages behind that.
TEST(ChapterPages, APartThatComesBackBelowATableStandsThereAsBefore) {
  const TParFormat heading{{ppOutlineLevel, 0}}, part{{ppOutlineLevel, 1}};
  // The part "c" is heading 2. It goes in front of "b", heading 1, and returns as number 1 to
  // place 3, in front of "e"; or it goes to the end and returns as number 3 to place 2.
  for (const auto& [there, from, back] : {std::tuple(1, 1, 3), {-1, 3, 2}}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"a", heading).Par(u"b", part).Row({u"t"}).Par(u"c", part).SectionBreak(sbNextPage, u"d");
    text.Par(u"e", heading).Par(u"f");
    doc.Sections[0]->PageSetup.Landscape = 1;
    const int count = doc.Pars.Count();
    for (const auto& [chapter, place] : {std::pair(2, there), {from, back}}) {
      const std::vector<THeading> headings = ListHeadings(doc);
      TOutline outline(doc, headings, 8);
      outline.SelectOnly(chapter);
      outline.MoveBefore(place);
    }
    // The same number of paragraphs means that no empty one was left between the table and the
    // part. The wide section must still end with "d", the text of the part that came back.
    EXPECT_EQ(doc.Pars.Count(), count);
    EXPECT_EQ(doc.Sections.size(), 2u);
    EXPECT_EQ(doc.Pars[doc.Sections[0]->LastPar]->GetText().substr(0, 1), u"d");
  }
}

// On the backs of their chapters stand wide sheets.
TEST(ChapterPages, OnlyChaptersOnOddPagesGoOnBeginningThere) {
  const TParFormat heading{{ppOutlineLevel, 0}};
  for (const auto& [chapter, place] : {std::pair(0, 2), {1, 0}, {1, 3}, {2, 0}, {3, 2}, {0, -1}, {2, -1}}) {
    TTestDoc doc;
    TDocBuilder text(doc);
    text.Par(u"A", heading).SectionBreak(sbNextPage, u"a").Par(u"V", heading).SectionBreak(sbOddPage, u"v");
    text.Par(u"B", heading).SectionBreak(sbNextPage, u"b").Par(u"W", heading).Par(u"w");
    // Swapping width and height makes wide sheets of "V" and "W".
    for (const size_t sheet : {1, 3})
      std::swap(doc.Sections[sheet]->PageSetup.Width, doc.Sections[sheet]->PageSetup.Height);
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(chapter);
    outline.MoveBefore(place);
    for (const THeading& one : ListHeadings(doc)) {
      if (one.Par == 0) continue;
      const bool isSheet = doc.Pars[one.Par]->GetChar(0) > u'B';
      // The kind of a break is kept with the section in front of it, so the section that ends
      // before a heading tells how the heading begins. The sheets have letters above "B".
      EXPECT_EQ(doc.GetSection(one.Par - 1)->Format.BreakKind, isSheet ? sbNextPage : sbOddPage)
          << chapter << place << one.Par;
    }
  }
}

TEST(ChapterPages, SelectedTextTakesTheNextBreakOnlyWhenItBeginsAPageItself) {
  for (const std::string beginnings : {"nnpp", "nnbb"}) {
    TDocEditing doc;
    WriteChapters(doc, beginnings, '-');
    const std::vector<THeading> headings = ListHeadings(doc);
    // The range of "B" ends with the break that begins the page of "C". As "B" begins no page,
    // that break is left out and the range ends in its text, one paragraph below the heading. "C"
    // begins a page, so its range keeps the break in front of "D".
    for (const size_t chapter : {1, 2}) {
      const TFragment range{{headings[chapter].Par, 0}, doc.GetParEndPos(headings[chapter + 1].Par - 1)};
      const TFragment taken = WithoutBreakBehind(doc, range);
      EXPECT_EQ(taken == range, chapter == 2);
      EXPECT_TRUE(taken == range || taken.End.Par == range.Start.Par + 1);
    }
  }
}

}  // namespace

TEST(ChapterPages, ALinkAtTheEndOfAMovedChapterHoldsNoOtherText) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"A", {{ppOutlineLevel, 0}}).SectionBreak(sbNextPage, u"a").Par(u"B", {{ppOutlineLevel, 0}}).Par(u"lien");
  TField* link = doc.NewField(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"");
  // Offsets 0 to 4 are "lien" and 4 to 5 is the mark of the paragraph. Once "B" stands first, the
  // link must hold just the four letters, now in paragraph 1, and nothing of "A" behind it.
  doc.InsertFieldMarks(*link, {{3, 0}, {3, 5}});  // with its mark
  const std::vector<THeading> headings = ListHeadings(doc);
  TOutline outline(doc, headings, BodyText - 1);
  outline.SelectOnly(1);
  outline.MoveBefore(0);
  EXPECT_EQ(doc.GetFieldRange(*link), MakeParFragment(1, 0, 4));
}
