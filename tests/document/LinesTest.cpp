// How a line is broken, aligned and measured. Times New Roman 12: an "a" is 114 measuring units wide, a blank 64.
#include <gtest/gtest.h>

#include <set>

#include "document/layout/DocLayout.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/managers/Tabs.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// The lines of a paragraph as text, at a width in twips.
std::vector<std::string> Break(std::u16string_view text, int32_t width) {
  TDocLayout doc;
  TDocBuilder(doc).Par(text);
  doc.Pars[0]->BuildLines(0, width);
  std::vector<std::string> lines;
  for (const TLine* line : doc.Pars[0]->Lines) {
    lines.push_back(WideToUtf8(
        std::u16string(text).substr(static_cast<size_t>(line->FirstChar), static_cast<size_t>(line->CharCount))));
  }
  return lines;
}

using Texts = std::vector<std::string>;
using Counts = std::vector<int>;

}  // namespace

TEST(Lines, BreakOpportunities) {
  // 900 twips are 960 measuring units, so 600 are 640. "aaaa " takes 520, and the second word
  // would make 976.
  EXPECT_EQ(Break(u"aaaa aaaa", 600), (Texts{"aaaa ", "aaaa"}));
  EXPECT_EQ(Break(u"aaaa      aaaa", 600), (Texts{"aaaa      ", "aaaa"}));  // blanks hang
  EXPECT_EQ(Break(u"aaaa-aaaa", 600), (Texts{"aaaa-", "aaaa"}));
  // The line holds about 746 units and "aa aa" needs 520, but a no-break space is no place to
  // break, so the last four letters stay together. The same goes for the no-break hyphen below.
  EXPECT_EQ(Break(u"aa aa\u00A0aa", 700), (Texts{"aa ", "aa\u00A0aa"}));
  EXPECT_EQ(Break(u"aa aa\u2011aa", 700), (Texts{"aa ", "aa\u2011aa"}));
  EXPECT_EQ(Break(u"\u4E2D\u4E2D\u4E2D", 50), (Texts{"\u4E2D", "\u4E2D", "\u4E2D"}));
  EXPECT_EQ(Break(u"aaaa", 50), (Texts{"a", "a", "a", "a"}));  // one at least
  // Each of these signs is two UTF-16 units. Even in a line that is too narrow for one, the pair
  // must not be cut.
  EXPECT_EQ(Break(u"aa\U0001F600\U0001F600", 50), (Texts{"a", "a", "\U0001F600", "\U0001F600"}));
}

TEST(Lines, HyphensAndTheNumbersOfNotesAreNoSmallCapitals) {
  std::set<int32_t> widths;
  for (const int32_t smallCaps : {0, 1}) {
    TDocLayout doc;
    TDocBuilder(doc).Format({{cpSmallCaps, smallCaps}}).Special(scNoBreakHyphen).Par();
    doc.Pars[0]->BuildLines(0, 8500);
    // The second position is where the hyphen ends. If small capitals shrank it, the set would
    // hold two widths.
    widths.insert(doc.Pars[0]->Lines[0]->Positions[1]);
  }
  EXPECT_EQ(widths.size(), 1u);
}

TEST(Lines, APictureLeavesTheWordInFrontOfItAlone) {
  for (const std::u16string before : {u"a.", u"a («"}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Text(u"aaaa " + before).Shape(8000, 900);
    b.Par();
    doc.Pars[0]->BuildLines(0, 8500);
    // The picture doesn't fit behind the text and goes to the next line. "aaaa a." stays as a
    // whole, 7 characters. Opening signs belong to what follows, so "(«" goes along with the
    // picture and "aaaa a " is again 7.
    EXPECT_EQ(doc.Pars[0]->Lines[0]->CharCount, 7) << WideToUtf8(before);
  }
}

TEST(Lines, TheWordBehindAPictureStaysWhole) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Shape(8000, 900);
  b.Par(u"Ajouter le reste");
  doc.Pars[0]->BuildLines(0, 8400);
  // The 400 twips beside the picture are too few for "Ajouter". It must move down whole, not be
  // broken by force, so the picture is alone in its line.
  EXPECT_EQ(doc.Pars[0]->Lines[0]->CharCount, 1);
}

TEST(Lines, AreTheSameOnEveryScreen) {
  std::set<std::pair<int32_t, int32_t>> measures;
  for (const int dpi : {96, 120, 144, 192}) {
    // The scope sets the resolution back after each round, so other tests don't inherit it.
    const TValueScope screen(ScreenPixelsPerInch, dpi);
    TDocLayout doc;
    TDocBuilder(doc).Format({{cpSize, 22}}).Par(std::u16string(80, u'e'));
    doc.Pars[0]->BuildLines(0, 10000);
    const TLine& line = *doc.Pars[0]->Lines[0];
    measures.emplace(line.GetTwipsX(80), line.Height);
  }
  EXPECT_EQ(measures.size(), 1u);
}

namespace {

struct TSyllables : THyphenator {  // "pa-pa-pa"
  // Layout asks the global Hyphenator, so the object registers itself and must live until the
  // lines are built. The destructor takes it out again for the tests that follow.
  TSyllables() { Hyphenator = this; }
  ~TSyllables() override { Hyphenator = nullptr; }
  std::vector<int> GetBreakPositions(int32_t, std::u16string_view word) override {
    std::vector<int> breaks;
    // A break is possible after every second letter but not at the end of the word: eight letters
    // give 2, 4 and 6.
    for (int i = 2; i < static_cast<int>(word.size()); i += 2) breaks.push_back(i);
    return breaks;
  }
};

}  // namespace

TEST(Lines, Hyphenation) {
  const TSyllables syllables;
  struct TCase {
    std::u16string_view Text;
    bool Automatic;
    Counts Chars;  // on each line
    bool Hyphen;
  };
  for (const TCase& test :
       std::initializer_list<TCase>{{u"pa pa papapapa", true, {8, 7}, true},
                                    {u"pa pa papapapa", false, {6, 9}, false},
                                    {u"pa pa PAPAPAPA", true, {6, 6, 3}, false},          // capitals are left whole
                                    {u"pa pa www.papapa.fr", true, {6, 7, 7}, false}}) {  // and addresses
    TDocLayout doc;
    doc.Hyphenation = {test.Automatic, false, 0, 0};
    TDocBuilder(doc).Par(test.Text);
    doc.Pars[0]->BuildLines(0, 1000);
    Counts counts;
    for (const TLine* line : doc.Pars[0]->Lines) counts.push_back(line->CharCount);
    EXPECT_EQ(counts, test.Chars) << WideToUtf8(test.Text);
    // The capitals and the address are too long for a line and are broken by force. That adds no
    // hyphen and doesn't set the flag.
    EXPECT_EQ(doc.Pars[0]->Lines[0]->Has(lfHyphenEnd), test.Hyphen) << WideToUtf8(test.Text);
  }
}

TEST(Lines, Alignment) {
  TDocLayout doc;
  TDocBuilder b(doc);
  for (const int32_t alignment : {paLeft, paCenter, paRight, paJustify})
    b.Par(u"aa aa aaaaaaaaa", {{ppAlignment, alignment}});
  // A line of 960 units holds "aa aa ", 520 without its last blank: 440 are free.
  const std::vector<std::vector<int32_t>> expected = {{0, 114, 228, 292, 406, 520, 584},
                                                      {220, 334, 448, 512, 626, 740, 804},
                                                      {440, 554, 668, 732, 846, 960, 1024},
                                                      {0, 114, 228, 732, 846, 960, 1024}};
  // Centring puts half of the free 440, 220, in front, and right alignment all of it. Justified,
  // the one blank between the words takes it: the second word moves from 292 to 732. The last
  // blank hangs beyond 960, to 1024.
  for (int i = 0; i < 4; i++) {
    doc.Pars[i]->BuildLines(0, 900);
    const TLine& line = *doc.Pars[i]->Lines[0];
    std::vector<int32_t> positions;
    for (int n = 0; n <= line.CharCount; n++) positions.push_back(line.Positions[n]);
    EXPECT_EQ(positions, expected[static_cast<size_t>(i)]);
  }
}

TEST(Lines, RightAlignedNumbersEndAtOnePlace) {
  TDocLayout doc;
  TAutoList* list = doc.NewAutoList();
  list->Levels[0] = {.NumberStyle = nsLowerRoman, .Alignment = 2, .NumberText = std::u16string{0, u'.'}};
  TDocBuilder b(doc);
  for (int i = 0; i < 3; i++) {
    b.Par(u"x", {{ppList, static_cast<int32_t>(list->Handle())}, {ppLeftIndent, 1440}, {ppFirstIndent, -360}});
  }
  // The numbers i., ii. and iii. have to exist before the lines are built, because NumberPar is
  // measured below.
  doc.RenumberLists();
  std::set<int32_t> starts, ends;  // in front of the tab
  for (int i = 0; i < 3; i++) {
    doc.Pars[i]->BuildLines(0, 9000);
    const TLine& number = *doc.Pars[i]->NumberPar->Lines[0];
    starts.insert(number.Positions[0]);
    // The last character of the number is the tab, so its beginning is the end of the visible
    // number. Three widths must give three starts and one end.
    ends.insert(number.Positions[number.CharCount - 1]);
  }
  EXPECT_EQ(starts.size(), 3u);
  EXPECT_EQ(ends.size(), 1u);
}

TEST(Lines, TextDoesNotTouchANumberThatFillsItsRoom) {
  const auto measure = [](int32_t room) {  // the number, and the gap behind it
    TDocLayout doc;
    TAutoList* list = doc.NewAutoList();
    list->Levels[0].NumberText = {u'\0', u'.'};
    const auto handle = static_cast<int32_t>(list->Handle());
    TDocBuilder(doc).Par(u"x", {{ppList, handle}, {ppLeftIndent, room}, {ppFirstIndent, -room}});
    doc.PaginateAll();
    const TLine& number = *doc.Pars[0]->NumberPar->Lines[0];
    return std::pair(number.GetTwipsX(2), number.GetTwipsX(3) - number.GetTwipsX(2));
  };
  const int32_t width = measure(600).first;
  // Five twips would look like touching, so the text moves on to a later place. A gap of 40 is
  // enough and stays as it is.
  EXPECT_GE(measure(width + 5).second, 100);
  EXPECT_NEAR(measure(width + 40).second, 40, 5);
}

// A right stop is for the price at the end of the line.
TEST(Lines, TextBehindAWideNumberStaysInFrontOfARightStop) {
  TDocLayout doc;
  TAutoList* list = doc.NewAutoList();
  list->Levels[0] = {.NumberStyle = nsArabic, .NumberText = u"nombre" + std::u16string{0, u'.'}};
  TTabTable stops;
  stops.AddStop({6000, tkRight, 0});
  TDocBuilder(doc).Par(u"x", {{ppList, static_cast<int32_t>(list->Handle())},
                              {ppLeftIndent, 360},
                              {ppFirstIndent, -360},
                              {ppTabs, TabManager->AddTable(stops)}});
  doc.RenumberLists();
  doc.Pars[0]->BuildLines(0, 9000);
  // "nombre1." is wider than the hanging indent of 360, so its text needs another place. The next
  // stop is the right one at 6000, which must not be taken for that.
  EXPECT_LT(doc.Pars[0]->Lines[0]->GetTwipsX(0), 3000);
}

TEST(Lines, PositionsMayLieAnywhere) {
  std::vector<int32_t> expected{0};  // some letters are wide, or reach back
  for (int32_t i = 0; i < 600; i++) {
    // Steps of up to 299 alternate with steps back of 40, and one jump at 300 is as wide as
    // NoWidthLimit. Whatever way the positions are stored must hold them all exactly, also after
    // the move to negative values.
    expected.push_back(expected.back() + (i % 100 == 50 ? -40 : i == 300 ? NoWidthLimit : i % 300));
  }
  TLinePositions positions;
  positions.Assign(expected);
  positions.Move(-70'000);
  for (int32_t& x : expected) x -= 70'000;
  std::vector<int32_t> read(expected.size());
  positions.Read(read);
  EXPECT_EQ(read, expected);
  // A width is the next position minus this one and may be negative. The last position has no next
  // one, so the loop ends before it.
  for (size_t n = 0; n + 1 < expected.size(); n++) {
    EXPECT_EQ(positions[static_cast<int32_t>(n)], expected[n]);
    EXPECT_EQ(positions.WidthAt(static_cast<int32_t>(n)), expected[n + 1] - expected[n]);
  }
}

TEST(Lines, Tabs) {
  TTabTable stops;
  stops.AddStop(1000, tkLeft);
  stops.AddStop(3000, tkRight);
  stops.AddStop(5000, tkCenter);
  TDocLayout doc;
  TDocBuilder b(doc);
  // Tabs are the characters 0, 3, 6 and 9 with two letters between them. Boundary 1 is behind the
  // first tab, 6 behind the second "aa", and 7 and 9 enclose the third.
  b.Special(scTab).Text(u"aa").Special(scTab).Text(u"aa").Special(scTab).Text(u"aa").Special(scTab);
  b.Par(u"a", {{ppTabs, TabManager->AddTable(stops)}});
  doc.Pars[0]->BuildLines(0, 9000);
  const TLine& line = *doc.Pars[0]->Lines[0];
  EXPECT_EQ(line.GetTwipsX(1), 1000);
  EXPECT_EQ(line.GetTwipsX(6), 3000);                            // ends there
  EXPECT_NEAR(line.GetTwipsX(7) + line.GetTwipsX(9), 10000, 2);  // in the middle
  // No stop is left behind 5000, so the defaults at multiples of 720 apply: 5760 is the eighth.
  EXPECT_EQ(line.GetTwipsX(10), 5760);                           // the next default stop
}

// Underlined, they are lines to write on.
TEST(Lines, ARowOfTabsEndsWithTheLine) {
  TDocLayout doc;
  TDocBuilder b(doc);
  for (int i = 0; i < 9; i++) b.Special(scTab);
  b.Par(u"");
  doc.Pars[0]->BuildLines(0, 3000);
  ASSERT_EQ(doc.Pars[0]->GetLineCount(), 2);
  // Four tabs reach 2880, and the fifth would go to 3600. It stays in the line and is cut at 3000,
  // so the underline runs to the edge. The other four fit in the second line.
  EXPECT_NEAR(doc.Pars[0]->Lines[0]->GetTwipsX(5), 3000, 2);
}

TEST(Lines, TextBeforeAStopBeyondTheRightIndentReachesToIt) {
  TTabTable stops;
  stops.AddStop(4000, tkRight);
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Text(std::u16string(10, u'a')).Special(scTab).Par(u"12", {{ppTabs, TabManager->AddTable(stops)}});
  TPar& par = *doc.Pars[0];
  // The first layout has no limit and just measures the ten letters. The second leaves 20 twips
  // behind them, too few for the number, and still must not break the line.
  par.BuildLines(0, NoWidthLimit);
  const int32_t text = par.Lines[0]->GetTwipsX(10);
  par.BuildLines(0, text + 20);
  ASSERT_EQ(par.GetLineCount(), 1);
  // Ten letters, the tab and two digits make 13, the end of the number. It stands at the stop
  // although the line is narrower than that.
  EXPECT_EQ(par.Lines[0]->GetTwipsX(13), 4000);
}

// However much room the line leaves: a page number never stands at the left, without its leader.
TEST(Lines, ATabGoesToTheNextLineWithTheTextBehindIt) {
  constexpr int32_t Width = 5000;
  for (const TTabKind kind : {tkRight, tkLeft}) {
    TTabTable stops;
    stops.AddStop(kind == tkRight ? Width : Width / 2, kind);
    // The lengths run from text that leaves much room to text that fills the line, so the tab
    // meets the edge in many ways.
    for (size_t length = 40; length < 90; length++) {
      TDocLayout doc;
      TDocBuilder b(doc);
      b.Text(std::u16string(20, u'a') + u' ' + std::u16string(length - 21, u'i')).Special(scTab);
      b.Par(u"12", {{ppTabs, TabManager->AddTable(stops)}});
      doc.Pars[0]->BuildLines(0, Width);
      const TLine& last = *doc.Pars[0]->Lines[doc.Pars[0]->GetLineCount() - 1];
      // The paragraph ends with the two digits and its mark, so Length() - 3 is the first digit.
      // Counted from the last line it must be above 0, which means that something, at least the
      // tab, stands in front of it there.
      const int32_t number = doc.Pars[0]->Length() - 3 - last.FirstChar;
      EXPECT_GT(number, 0) << length;
      EXPECT_TRUE(kind == tkLeft || std::abs(last.GetTwipsX(number + 2) - Width) <= 2) << length;
    }
  }
}

// So it is where another column or cell begins.
TEST(Lines, AStopForAmountsBesideThePaperIsTheMargin) {
  for (const TTabKind kind : {tkRight, tkDecimal}) {
    TTabTable stops;
    stops.AddStop(9000, kind);
    TDocLayout doc;
    TDocBuilder(doc).Special(scTab).Par(u"12", {{ppTabs, TabManager->AddTable(stops)}});
    for (const auto& [paper, columns, inTable, end] :
         {std::tuple{11906, 1, 0, 9000}, {8391, 1, 0, 5600}, {11906, 2, 0, 5600}, {11906, 1, 1, 5600}}) {
      // One document serves all cases, so each sets the paper, the columns and the table flag
      // again. The stop at 9000 holds where it lies on the paper of a single column outside a
      // table. Otherwise the amount ends at the width, 5600.
      doc.GetPageSetupSection(0)->PageSetup.Width = paper;
      doc.Sections[0]->Format.ColumnCount = columns;
      doc.Pars[0]->Format.Set(ppInTable, inTable);
      doc.Pars[0]->BuildLines(0, 5600);
      EXPECT_EQ(doc.Pars[0]->Lines[0]->GetTwipsX(3), end);
    }
  }
}

// A cell's amounts stand at their comma without a tab.
TEST(Lines, CellsStandAtTheirOnlyStopIfItIsDecimal) {
  constexpr int32_t Stop = 1500, Width = 3000;
  using TStops = std::vector<std::pair<int32_t, TTabKind>>;
  const TStops decimal{{Stop, tkDecimal}};
  struct TCase {
    std::u16string_view Text;
    TStops Stops;
    TParFormat Format;
    int Line, Boundary;  // of which the place is told
    int32_t X;
  };
  // Boundary 2 of "aa,a" is in front of the comma, which stands at the stop. Without a comma the
  // number ends there: in "1 250 a" that is boundary 5, as the blank belongs to the number.
  // Another alignment, a second stop, another kind or a stop beyond the cell leaves the text where
  // it would be anyway.
  const TCase cases[] = {
      {u"aa,a", decimal, {}, 0, 2, Stop},
      {u"aa", decimal, {}, 0, 2, Stop},
      {u"n 12 a", decimal, {}, 0, 4, Stop},  // as if it had decimals
      {u"1 250 a", decimal, {}, 0, 5, Stop},
      {u"", decimal, {}, 0, 0, Stop},  // where the caret waits
      {u"aa,a", decimal, {{ppAlignment, paRight}}, 0, 4, Width},
      {u"aa,a", {{Stop, tkDecimal}, {2000, tkLeft}}, {}, 0, 0, 0},
      {u"aa,a", {{Stop, tkRight}}, {}, 0, 0, 0},
      {u"aa,a", {{Width + 500, tkDecimal}}, {}, 0, 0, 0},
      {u"a\ta,a", decimal, {}, 0, 0, 0},  // it has a tab
      {u"a\ta,a", decimal, {}, 0, 3, Stop},
      {u"a,aaaaaaaa aaaaaaaa", decimal, {}, 0, 19, Width},            // it doesn't reach into the next cell
      {u"aaaaaaaaa aaaaaaaaa aaaaaaa a,a", decimal, {}, 1, 1, Stop},  // every line does so
  };
  for (const TCase& one : cases) {
    TTabTable stops;
    for (const auto& [position, kind] : one.Stops) stops.AddStop(position, kind);
    TParFormat format = one.Format;
    // The rule depends on both values, so they are added to a copy of the case's own format.
    format.Set(ppInTable, 1);
    format.Set(ppTabs, TabManager->AddTable(stops));
    TDocLayout doc;
    TDocBuilder b(doc);
    for (const char16_t code : one.Text) {
      if (code == u'\t')
        b.Special(scTab);
      else
        b.Text({&code, 1});
    }
    // The paragraph is closed by the end of a cell and not by a paragraph mark, as in a real
    // table.
    b.Tag(tkCellEnd).Close(format);
    doc.Pars[0]->BuildLines(0, Width);
    ASSERT_GT(doc.Pars[0]->GetLineCount(), one.Line);
    EXPECT_NEAR(doc.Pars[0]->Lines[one.Line]->GetTwipsX(one.Boundary), one.X, 2) << WideToUtf8(one.Text);
  }
}

TEST(Lines, Heights) {
  struct TCase {
    int32_t Multiple, Spacing, Size, Height;
  };
  // One line of this font is 276. With Multiple set, 240 is single spacing, so 480 doubles it to
  // 552 and 1 leaves a height of 1. Without it a negative value is exact, even under letters of
  // size 144. A positive one is a minimum: 400 raises the line and 100 doesn't.
  for (const auto& [multiple, spacing, size, height] : std::initializer_list<TCase>{{1, 240, 24, 276},
                                                                                    {1, 480, 24, 552},
                                                                                    {1, 1, 24, 1},
                                                                                    {0, -200, 144, 200},
                                                                                    {0, 400, 24, 400},
                                                                                    {0, 100, 24, 276},
                                                                                    {0, 0, 24, 276}}) {
    TDocLayout doc;
    TDocBuilder b(doc);
    b.Format({{cpSize, size}}).Par(u"a", {{ppLineSpacingMultiple, multiple}, {ppLineSpacing, spacing}});
    doc.Pars[0]->BuildLines(0, 9000);
    EXPECT_EQ(doc.Pars[0]->Lines[0]->Height, height) << multiple << " " << spacing;
  }
}

TEST(Lines, APictureIsNotDoubledByDoubleSpacing) {
  TDocLayout doc;
  TDocBuilder b(doc);
  b.Shape(1000, 2000);
  b.Par({}, {{ppLineSpacing, 480}});
  doc.Pars[0]->BuildLines(0, 9000);
  // Doubling the picture would make at least 4000. The limit leaves room for the picture and a
  // little text spacing.
  EXPECT_LT(doc.Pars[0]->Lines[0]->Height, 2400);
}

TEST(Lines, CharactersUnderThePointer) {
  TDocLayout doc;
  TDocBuilder(doc).Par(u"aaaa aaaa");
  doc.Zoom = 200;
  doc.DpiX *= 2;
  doc.Pars[0]->BuildLines(0, 600);
  const auto& lines = doc.Pars[0]->Lines;
  // An "a" is about 107 twips, which at 192 pixels to the inch are 14.25. The doubled DpiX already
  // covers the zoom of 200, which must not be multiplied in again.
  EXPECT_EQ(lines[0]->GetPixelX(1), 14);
  EXPECT_EQ(lines[0]->CharIndexAtX(-5), 0);
  EXPECT_EQ(lines[0]->CharIndexAtX(6), 0);
  EXPECT_EQ(lines[0]->CharIndexAtX(7), 1);  // half-way counts for the later one
  // Far to the right the caret goes behind the blank that ends the line, since that line has no
  // paragraph mark.
  EXPECT_EQ(lines[0]->CharIndexAtX(999), 5);
  EXPECT_EQ(lines[1]->CharIndexAtX(999), 4);  // before the paragraph mark
  // Offset 5 is the end of the first line as well as the start of the second. The earlier line is
  // the default, and the second argument asks for the later one.
  EXPECT_EQ(doc.Pars[0]->LineAtOffset(5), 0);
  EXPECT_EQ(doc.Pars[0]->LineAtOffset(5, 1), 1);
  EXPECT_EQ(doc.Pars[0]->LineAtOffset(6), 1);
}

TEST(Lines, ALongWordIsBrokenWhereItMustBe) {
  TDocLayout doc;
  TDocBuilder(doc).Par(std::u16string(200, u'a'));
  doc.PaginateAll();
  std::vector<int> counts;
  for (const TLine* line : doc.Pars[0]->Lines) counts.push_back(line->CharCount);
  // Between the margins of 1417 the page has 9071 twips, room for 84 letters of about 107. The
  // last line has 32 letters and the paragraph mark.
  EXPECT_EQ(counts, (std::vector<int>{84, 84, 33}));
}

TEST(Lines, ANumberStandsRightBeforeItsTextHoweverThatIsAligned) {
  for (const int alignment : {paLeft, paCenter, paRight}) {
    TDocLayout doc;
    TAutoList* list = doc.NewAutoList();
    list->Levels[0].NumberText = std::u16string(u"Figure ") + u'\0' + u" :";
    const auto handle = static_cast<int32_t>(list->Handle());
    TDocBuilder(doc).Par(u"a", {{ppList, handle}, {ppAlignment, alignment}});
    doc.PaginateAll();
    // The second round looks at the same paragraph after it was aligned left and laid out again,
    // so the number has to move along with its text.
    for (int i = 0; i < 2; i++) {
      const TLine &line = *doc.Pars[0]->Lines[0], &number = *doc.Pars[0]->NumberPar->Lines[0];
      EXPECT_EQ(number.GetTwipsX(number.CharCount), line.GetTwipsX(0));
      const int32_t before = number.GetTwipsX(0), behind = line.Width - line.GetTwipsX(1);
      const int now = i == 0 ? alignment : paLeft;
      // Number and text are aligned as one piece. Left, the gap before the number is about 0, and
      // right, the gap behind the text. Centred, the two gaps are equal.
      EXPECT_NEAR(now == paLeft ? before : now == paRight ? behind : before - behind, 0, 20);
      doc.Pars[0]->Format.Set(ppAlignment, paLeft);
      doc.Pars[0]->Relayout(true, line.Width);
    }
  }
}
