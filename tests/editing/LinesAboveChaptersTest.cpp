/*
 * Checks that an empty line above a title goes with its chapter when the chapter is moved or
 * deleted, and that the page breaks still part the chapters afterwards. WriteLetters builds the
 * same three chapters with one of four kinds of break, and ReadPages turns the document into a
 * short string in which the four look alike. So one table of moves serves them all.
 */
#include "editing/places/LinesAboveChapters.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/places/Outline.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Three letters, each on pages of its own: behind the break of a section ("s"), or one of the page, alone ("p"), at the
// end of the text ("e") or in the format of their first line ("f"). Above each title stands an empty line.
void WriteLetters(TDocEditing& doc, char kind) {
  TDocBuilder text(doc);
  for (const char16_t letter : {u'A', u'B', u'C'}) {
    const bool isFirst = letter == u'A', isLast = letter == u'C';
    if (kind == 'p' && !isFirst) text.Special(scPageBreak).Par();
    // The empty line comes before the title and carries the break of kind "f", so the break
    // belongs to the line and not to the title.
    text.Par(u"", {{ppPageBreakBefore, kind == 'f' && !isFirst}}).Par({&letter, 1}, {{ppOutlineLevel, 0}}).Text(u"x");
    if (kind == 'e' && !isLast) text.Special(scPageBreak);
    if (kind == 's' && !isLast)
      text.SectionBreak(sbNextPage);
    else
      text.Par();
  }
}

// "|" parts pages, "_" is an empty line.
std::string ReadPages(TDocEditing& doc) {
  std::string pages;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // This break comes before the paragraph, so its "|" is written ahead of the "_". The first
    // paragraph has nothing in front of it to part.
    if (par > 0 && doc.Pars[par]->Format[ppPageBreakBefore] == 1) pages += '|';
    // A length of 1 is the closing mark alone. The paragraph with a lone page break has 2 and
    // gives just "|".
    if (doc.GetParLength(par) == 1) pages += '_';
    for (const char16_t c : doc.Pars[par]->GetText()) {
      if (c >= u'A' && c <= u'z') pages += static_cast<char>(c);
      if (c == scPageBreak || c == scSectionBreak) pages += '|';
    }
  }
  return pages;
}

TEST(LinesAboveChapters, GoWithTheirChapterOnTheMap) {
  constexpr int Deleted = 4;
  const struct {
    int Chapter, Place;  // -1: to the end
    std::string_view After;
  } cases[] = {{0, -1, "_Bx|_Cx|_Ax"}, {1, 0, "_Bx|_Ax|_Cx"},   {2, 0, "_Cx|_Ax|_Bx"},   {2, 1, "_Ax|_Cx|_Bx"},
               {0, 2, "_Bx|_Ax|_Cx"},  {0, Deleted, "_Bx|_Cx"}, {1, Deleted, "_Ax|_Cx"}, {2, Deleted, "_Ax|_Bx"}};
  for (const char kind : {'s', 'p', 'e', 'f'}) {
    TDocEditing doc;
    WriteLetters(doc, kind);
    const std::string before = ReadPages(doc);
    ASSERT_EQ(before, "_Ax|_Bx|_Cx");
    // Moving A to the end is the hard case: A has a break behind it and C has none, yet the result
    // must have breaks between the letters and not at the end.
    for (const auto& [chapter, place, after] : cases) {
      const std::vector<THeading> headings = ListHeadings(doc);
      TOutline outline(doc, headings, 8);
      outline.SelectOnly(chapter);
      place == Deleted ? outline.Delete(true) : outline.MoveBefore(place);
      EXPECT_EQ(ReadPages(doc), after) << kind << chapter << place;
      // The next case starts from the same document, so the undo must bring back the breaks as
      // well as the text.
      doc.Undo();
      EXPECT_EQ(ReadPages(doc), before);
    }
  }
}

TEST(LinesAboveChapters, GoWithAWholeSectionByKeys) {
  TDocEditing doc;
  WriteLetters(doc, 's');
  const int last = doc.GetStoryEnd(stMainText);
  // The last three paragraphs are the empty line, C and x. Each call then moves them over one
  // whole section.
  doc.Selection = TCompoundFragment({{last - 2, 0}, {last, 1}});
  doc.Caret = {last, 1};
  for (const std::string_view after : {"_Ax|_Cx|_Bx", "_Cx|_Ax|_Bx"}) {
    doc.Do.MoveParagraphs(true);
    EXPECT_EQ(ReadPages(doc), after);
  }
}

TEST(LinesAboveChapters, InRunningTextBelongToNobody) {
  TDocEditing doc;
  TDocBuilder text(doc);
  // Here the empty lines follow the text without a break, so the one above B does not count as
  // part of its chapter.
  for (const char16_t letter : {u'A', u'B', u'C'}) text.Par({&letter, 1}, {{ppOutlineLevel, 0}}).Par(u"x").Par(u"");
  for (const THeading& heading : ListHeadings(doc)) EXPECT_EQ(FindChapterStart(doc, heading.Par), heading.Par);
}

}  // namespace
