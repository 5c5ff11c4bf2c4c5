// What a window shows of a document, and a page on paper. The gallery (tests/gallery) shows much more to the eye.
#include <gtest/gtest.h>

#include "document/model/FieldTypes.h"
#include "document/view/PagePainter.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/SpotOptions.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// Compares a part of a page with a picture among the fixtures. One that differs is left where the test runs.
void ExpectLooksLike(TDocView& doc, const RECT& part, const std::string& name) {
  // The page is painted in full and the part then cut out of it, so `part` is in pixels of the
  // page and not of a window.
  const auto page = PaintedPage(doc, 0);
  TBitmap painted(part.right - part.left, part.bottom - part.top, pf24bit);
  painted.GetCanvas().CopyRect({0, 0, painted.GetWidth(), painted.GetHeight()}, page->GetCanvas(), part);
  TPNGImage expected;
  TFileStream file(Fixture("painting/" + name + ".png"), OpenForRead);
  if (file.IsOpen()) expected.LoadFromStream(file);
  // Half a percent of the pixels may differ: a part of 300 × 155 pixels has 46500 of them, so 231
  // differences pass and 232 fail.
  const int differences = CountDifferences(painted, expected, 60),
            allowed = painted.GetWidth() * painted.GetHeight() / 200;
  EXPECT_LT(differences, allowed) << name;
  // The bound is that of the expectation above, so a picture is written exactly when the test has
  // failed.
  if (differences >= allowed) SavePng(painted, Utf8ToWide(name + ".png"));
}

}  // namespace

// Compares one pixel on a black highlight with one on white paper, before, during and after a
// selection. Nothing is repainted by hand after Select or ClearSelection, so both must bring the
// window's picture up to date themselves.
TEST(Painting, SelectedTextIsTinted) {
  TDocView doc;
  TDocBuilder(doc).Format({{cpHighlight, 0}}).Par(u"noir").Format({{cpHighlight, AutoColor}}).Par(u" ").Par(u"fin");
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  const RECT page = doc.Pages[0]->PixelRect;
  // The text begins 1417 twips from the edges of the page, about 94 pixels at 96 dpi. From there 2
  // pixels down is in the first line and 22 in the second.
  const int x = page.left + doc.TwipsToPixelsX(1417), y = page.top + doc.TwipsToPixelsY(1417);
  EXPECT_EQ(PixelAt(window.Picture, x + 1, y + 2), 0x000000u);
  EXPECT_EQ(PixelAt(window.Picture, x + 1, y + 22), 0xFFFFFFu);
  doc.Select(0, 0, 1, 1);
  // The tint keeps two thirds of what is there and adds a fixed 30, 53 and 77: black, 0, becomes
  // just these, and white gives 170 + 30 = 200, 170 + 53 = 223 and 170 + 77 = 247 below.
  EXPECT_EQ(PixelAt(window.Picture, x + 1, y + 2), static_cast<uint32_t>(30 << 16 | 53 << 8 | 77));
  EXPECT_EQ(PixelAt(window.Picture, x + 1, y + 22), static_cast<uint32_t>(200 << 16 | 223 << 8 | 247));
  doc.ClearSelection();
  EXPECT_EQ(PixelAt(window.Picture, x + 1, y + 22), 0xFFFFFFu);
}

TEST(Painting, TheButtonOfAHeadingAtTheTopOfAColumnIsBesideItsText) {
  TDocView doc;
  doc.Sections[0]->Format.ColumnCount = 2;
  TDocBuilder(doc).Par(u"a").Special(scColumnBreak).Par(u"Titre", {{ppOutlineLevel, 0}, {ppCollapsed, 1}}).Par(u"b");
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  const auto isPainted = [&](int line) {
    // GetCollapseButton gives a place for either line, painted or not; whether there is a button
    // is read from the corner of that place.
    const RECT button = doc.GetCollapseButton(*doc.Pars[1]->Lines[line]);
    return PixelAt(window.Picture, button.left, button.top) != 0xFFFFFFu;
  };
  EXPECT_FALSE(isPainted(0));
  EXPECT_TRUE(isPainted(1));
}

// The same words are written once with ready-made letters and once with combining marks, as ữ
// against u, U+031B and U+0303. The pages must agree to the pixel, also where letters are spaced
// or turned into capitals, since a mark must then still go with its letter.
TEST(Painting, LettersLookTheSameWithTheirAccentsApart) {
  // The faces lack some of these letters, and have their parts.
  const TCharFormat formats[] = {{}, {{cpSpacing, 60}}, {{cpSmallCaps, 1}}, {{cpAllCaps, 1}}};
  for (const TCharFormat& format : formats) {
    TDocView whole, apart;
    TDocBuilder(whole).Format({{cpSize, 20}}).Format(format).Par(u"nữa được Việt");
    TDocBuilder(apart)
        .Format({{cpSize, 20}})
        .Format(format)
        .Par(u"nu\u031B\u0303a đu\u031Bo\u031B\u0323c Vie\u0323\u0302t");
    const TPictureWindow first(whole, 1000, 700), second(apart, 1000, 700);
    // A failure names the index of the format in the array, 0 for the plain one.
    EXPECT_EQ(CountDifferences(*PaintedPage(whole, 0), *PaintedPage(apart, 0)), 0) << &format - formats;
  }
}

TEST(Painting, FieldsAreShadedWhenTheOptionsSaySo) {
  TDocView doc;
  // The field shows three no-break spaces, which leave no ink, so a pixel in it that is not white
  // can come from the shading alone.
  TDocBuilder(doc).Field(fkField, ftDate, u"DATE", u"\u00A0\u00A0\u00A0").Text(u" suite").Par();
  TPictureWindow window(doc, 1000, 700);
  const TValueScope before(GlobalOptions.View.FldShading, uint8_t{fsNever});
  const auto isShaded = [&] {
    doc.Repaint();
    const RECT page = doc.Pages[0]->PixelRect;
    const int x = page.left + doc.TwipsToPixelsX(1417), y = page.top + doc.TwipsToPixelsY(1417);
    // The point is 3 pixels into the line and so within the first of the spaces.
    return PixelAt(window.Picture, x + 3, y + 2) != 0xFFFFFF;
  };
  // The option itself is the index here, so the order of the pairs must follow the values of
  // fsNever, fsSelected and fsAlways.
  const std::pair<bool, bool> expected[] = {{false, false}, {false, true}, {true, true}};  // the caret outside, inside
  for (const uint8_t option : {fsNever, fsSelected, fsAlways}) {
    GlobalOptions.View.FldShading = option;
    doc.SetCaretAt(0, 6);
    // This must be read before the caret moves into the field, because isShaded paints with the
    // caret where it stands at the call.
    const bool outside = isShaded();
    doc.SetCaretAt(0, 1);
    EXPECT_EQ(std::pair(outside, isShaded()), expected[option]) << int{option};
  }
}

// Walks over painted borders in straight lines and notes the thickness of the black pieces it
// meets. Walks across a border give the lines of its style from outside to inside; a walk along it
// tells whether it is interrupted.
TEST(Painting, ParagraphBordersHaveTheirStyle) {
  using TPixels = std::vector<int>;  // how thick the lines are, from outside
  struct TCase {
    int32_t Style;
    TPixels Lines;
    bool Interrupted;
  };
  for (const auto& [style, lines, interrupted] : std::initializer_list<TCase>{{bsSingle, {2}, false},
                                                                              {bsDouble, {2, 2}, false},
                                                                              {bsTriple, {2, 2, 2}, false},
                                                                              {bsThinThickSmall, {2, 1}, false},
                                                                              {bsThinThickSmall + 1, {1, 2}, false},
                                                                              {bsThinThickSmall + 2, {1, 2, 1}, false},
                                                                              {bsDashed, {2}, true},
                                                                              {bsWave, {2}, true}}) {
    TBorderSet borders;
    // A single line of width 30 comes out 2 pixels thick. Only the top and the left side have a
    // border, so a walk across one of them does not meet the opposite one.
    borders[sideTop] = borders[sideLeft] = {30, style, AutoColor, 80};
    TDocView doc;
    // Two paragraphs with the same borders share one frame, so the left border goes on beyond the
    // first line, to where it is measured.
    TDocBuilder(doc).Pars(2, {}, {{ppBorders, InternBorderSet(borders)}});
    const auto page = PaintedPage(doc, 0);
    // The pieces of black that a straight line meets.
    const auto pieces = [&](int x, int y, int dx, int dy, int length) {
      TPixels found;
      // A piece begins where black follows white and grows with each further black pixel: white,
      // black, black, white, black gives {2, 1}. A walk that begins on black also opens a piece,
      // as `before` starts out false.
      for (bool before = false; length-- > 0; x += dx, y += dy) {
        const bool black = (PixelAt(*page, x, y) & 0xFF) < 0x80;
        if (black && !before) found.push_back(0);
        if (black) found.back()++;
        before = black;
      }
      return found;
    };
    const int left = doc.TwipsToPixelsX(1417), top = doc.TwipsToPixelsY(1417);
    const auto most = [&](int x, int y, int dx, int dy) {  // a gap of the pattern may be met
      // The second walk is 8 pixels further along the border: to the right when walking down,
      // further down when walking to the right. Vectors compare by their elements and an empty one
      // is the smallest, so a walk through the gap of a dashed line, {}, gives way to {2}.
      return std::max(pieces(x, y, dx, dy, 20), pieces(x + 8 * dy, y + 8 * dx, dx, dy, 20));
    };
    EXPECT_EQ(most(left + 100, top - 5, 0, 1), lines) << style;
    EXPECT_EQ(most(left - 18, top + 25, 1, 0), lines) << style;
    // Along the top border a whole line is a single piece over the 200 pixels, while dashes and
    // waves break into several.
    EXPECT_EQ(pieces(left + 50, top, 1, 0, 200).size() > 1, interrupted) << style;
  }
}

// Measures one dot of the underline. The text consists of no-break spaces, so the dots are the
// only ink.
TEST(Painting, DottedUnderlinesHaveSquareDotsAtAnySize) {
  TDocView doc;
  TDocBuilder(doc).Format({{cpSize, 120}, {cpUnderline, ulDotted}}).Par(std::u16string(20, u'\u00A0'));
  const auto page = PaintedPage(doc, 0);
  const auto isInk = [&](int x, int y) { return (PixelAt(*page, x, y) & 0xFF) < 0x80; };
  const int left = doc.TwipsToPixelsX(1417) + 50;
  // The walk down uses two columns 8 pixels apart, as one may fall between two dots. Then x leaves
  // the dot it may have hit in the middle and goes on to the left edge of the next, so that a
  // whole dot is measured. A page without ink ends both walks at its edges with a height of 0,
  // which fails below.
  int x = left, y = doc.TwipsToPixelsY(1417), width = 0, height = 0;
  while (y < page->GetHeight() - 1 && !isInk(left, y) && !isInk(left + 8, y)) y++;
  while (isInk(x, y)) x++;
  while (!isInk(x, y) && x < page->GetWidth() - 1) x++;
  while (isInk(x + width, y)) width++;
  while (isInk(x, y + height)) height++;
  // Very small dots would be square by rounding alone, so the size is checked too.
  EXPECT_GT(height, 4);
  EXPECT_EQ(width, height);
}

// Each paragraph has a page of its own with a single line. With white space hidden the body
// shrinks to about that line; the preview must show the body at full height all the same, and
// leaving it must bring back the very height from before.
TEST(Painting, ThePreviewHasWholePagesThoughWhiteSpaceIsHidden) {
  const TValueScope hidden(ViewOptions.Flags, ViewOptions.Flags | voHideWhiteSpace);
  TDocView doc;
  TDocBuilder(doc).Pars(2, u"Ligne", {{ppPageBreakBefore, 1}});
  TPictureWindow window(doc, 1000, 700);
  // The height comes from the layout, so the comma puts a new pagination in front of each reading.
  const auto bodyHeight = [&] { return doc.PaginateAll(), doc.Pages[0]->LastSectionArea()->Height(); };
  const int32_t cropped = bodyHeight();
  doc.SetPrintPreview(true);
  EXPECT_GT(bodyHeight(), 10 * cropped);
  doc.SetPrintPreview(false);
  EXPECT_EQ(bodyHeight(), cropped);
}

// Checks that rounding to pixels does not add up from line to line.
TEST(Painting, PagesAndLinesStandWhereTheirTwipsSay) {
  TDocView doc;
  // The last of the 101 lines has to come onto a third page for the three tops expected below.
  TDocBuilder(doc).Pars(101, u"Ligne");
  doc.PaginateAll();
  TPictureWindow window(doc, 1000, 700);
  std::vector<int> tops, heights;
  for (const auto& page : doc.Pages) tops.push_back(page->PixelRect.top);
  for (int i = 0; i < 5; i++) heights.push_back(doc.Pars[i]->Lines[0]->GetPixelHeight());
  EXPECT_EQ(tops, (std::vector<int>{10, 1143, 2276}));
  // These are the heights of lines of 18.4 pixels when their edges are rounded and not the heights
  // themselves: edges at 18.4, 36.8, 55.2, 73.6 and 92 become 18, 37, 55, 74 and 92. Five heights
  // rounded singly would be 18 each and end at 90.
  EXPECT_EQ(heights, (std::vector<int>{18, 19, 18, 19, 18}));
}

// What is painted piece by piece is what one paint gives.
TEST(Painting, ScrollingAndPartialPaintsLeaveTheSamePicture) {
  TDocView doc;
  TDocBuilder b(doc);
  b.Format({{cpSize, 96}}).Par(u"Titre").Format({{cpSize, 20}}).SectionBreak(sbContinuous);
  // The size runs through 20, 24 and so on to 44 and begins again, and every other paragraph is
  // italic, so neighbouring lines differ in height and slanted letters may reach out of their
  // boxes.
  for (int i = 0; i < 90; i++) b.Format({{cpItalic, i % 2}, {cpSize, 20 + i % 7 * 4}}).Par(u"fjord Ägypten, « jäger »");
  for (int i = 0; i < 20; i++) b.Row({u"ici", u"là"});
  b.Par();
  TPictureWindow window(doc, 900, 500);
  doc.Repaint();
  // Steps of a few pixels leave most of the window's 500 pixels in view, as from 18 to 37; from
  // 110 to 1500 nothing of the old view remains. Both directions occur.
  for (const int y : {18, 37, 300, 280, 160, 110, 1500, 1410, 0}) {
    doc.ScrollTo(0, y);
    doc.Select(y / 20, 2, y / 20 + 3, 5);
    // The second selection is smaller than the first, so tint has to be taken away as well as
    // added: at 300, paragraphs 15 to 18 shrink to 15 and 16.
    doc.Select(y / 20, 4, y / 20 + 1, 5);
    TBitmap before;
    // The copy holds what scrolling and selecting have left; it must be taken before Repaint
    // paints over it.
    before.Assign(&window.Picture);
    doc.Repaint();
    EXPECT_EQ(CountDifferences(before, window.Picture), 0) << "scrolled to " << y;
  }
}

// A cell counts as selected whole when the selection takes in its end mark. The text is put in
// after the first paint, so the place of the mark must be the new one, 7, and not that of the
// empty cell.
TEST(Painting, ACellIsTintedWholeOnlyWithItsMarkAlsoAfterTyping) {
  TDocView doc;
  TDocBuilder(doc).Row({u"", u""}).Par();
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  TContent typed;
  typed.AddText(u"bonjour");
  doc.Pars[0]->Content.Insert(0, typed);
  // The insertion goes straight into the content, so the document has to be told of it before
  // lines are asked for.
  doc.ParChanged(*doc.Pars[0]);
  const POINT cell = doc.GetLineOrigin(*doc.Pars[0]->Lines[0]);
  doc.Select(0, 0, 0, 3);
  // This point is 200 pixels into the cell, to the right of "bonjour", where only a tint of the
  // whole cell can reach.
  EXPECT_EQ(PixelAt(window.Picture, cell.x + 200, cell.y + 5), 0xFFFFFFu);
  // "bonjour" has seven characters, so an end at 8 includes the mark.
  doc.Select(0, 0, 0, 8);
  EXPECT_NE(PixelAt(window.Picture, cell.x + 200, cell.y + 5), 0xFFFFFFu);
}

TEST(Painting, ACellIsTintedOnLaterPagesOnlyWhileItIsSelected) {
  std::u16string text;
  // 4500 characters in a narrow cell make its row run on to the second page, where the short cell
  // beside it goes on without text.
  for (int i = 0; i < 900; i++) text += u"long ";
  TRowFormat header;
  header.HeaderRow = true;
  TDocView doc;
  TDocBuilder(doc).Row({u"titre", u""}, header).Row({u"court", text}).Par();
  TPictureWindow window(doc, 1000, 700);
  doc.PaginateAll();
  doc.ScrollTo(0, doc.Pages[1]->PixelRect.top);
  // A row takes a paragraph for each cell and one for its end, so 0 is "titre" in the repeated
  // header and 3 is "court". Both have five letters, and 6 includes the mark.
  for (const int cell : {0, 3}) {
    doc.Repaint();
    TBitmap before;
    before.Assign(&window.Picture);
    doc.Select(cell, 0, cell, 6);
    EXPECT_NE(CountDifferences(before, window.Picture), 0) << cell;
    doc.ClearSelection();
    EXPECT_EQ(CountDifferences(before, window.Picture), 0) << cell;
  }
}

// Paints the second page twice, with and without a text in the merged cell of the header. Nothing
// else differs, so equal pictures would mean that the repeated header leaves this text out.
TEST(Painting, ARepeatedHeaderShowsTheTextOfAMergedCellThatGoesOnBelow) {
  TBitmap pages[2];
  for (const bool titled : {false, true}) {
    TRowFormat header, below;
    header.HeaderRow = true;
    header.Cells.resize(2);
    header.Cells[0].VMerged = header.Cells[0].VMergeFirst = true;
    header.Cells[0].VertAlign = 2;
    below.Cells.resize(2);
    // The merged cell begins in the header and goes on in this row, which stays on the first page;
    // the header is repeated without it.
    below.Cells[0].VMerged = true;
    below.Height = 2000;
    TDocView doc;
    TDocBuilder b(doc);
    b.Row({titled ? u"titre" : u"", u"x"}, header).Row({u"", u"y"}, below);
    for (int i = 0; i < 60; i++) b.Row({u"", u"z"});
    b.Par();
    TPictureWindow window(doc, 1000, 700);
    doc.PaginateAll();
    doc.ScrollTo(0, doc.Pages[1]->PixelRect.top);
    doc.Repaint();
    pages[titled].Assign(&window.Picture);
  }
  EXPECT_NE(CountDifferences(pages[0], pages[1]), 0);
}

// The shape is anchored in the first paragraph, so a selection of that paragraph takes it in. In
// front of the text it is tinted as a whole, also beside the third paragraph, which is not
// selected; behind the text its pixel there stays as it was.
TEST(Painting, TextOnAPictureIsTintedOnlyWhereItIsSelected) {
  for (const bool behind : {false, true}) {
    TDocView doc;
    TDocBuilder b(doc);
    TShape* shape = b.FloatingShape(3000, 3000, wkNone, {0, 0, 3000, 3000});
    shape->Props.SetProp(spBehindDocument, behind);
    b.Pars(3, u"mot");
    TPictureWindow window(doc, 1000, 700);
    doc.Repaint();
    const POINT unselected = doc.GetLineOrigin(*doc.Pars[2]->Lines[0]);
    const auto pixel = [&] { return PixelAt(window.Picture, unselected.x + 100, unselected.y + 5); };
    const auto before = pixel();
    doc.Select(0, 0, 1, 0);
    EXPECT_EQ(pixel() == before, behind);
  }
}

TEST(Painting, AThinBorderLeavesTheAccentsOfCapitals) {
  TDocView doc;
  TDocBuilder(doc).Row({u"", u""}).Row({u"", u""}).Par();
  // The second row begins at paragraph 3, after two cells and a row end. Its borders are set
  // before the window exists, so the first layout already has them.
  for (TTableCell& cell : doc.GetTableRow(3)->Cells) cell.Borders[sideTop] = {10, bsSingle, AutoColor};
  TPictureWindow window(doc, 1000, 700);
  doc.Repaint();
  const POINT line = doc.GetLineOrigin(*doc.Pars[3]->Lines[0]);
  // The border takes the pixel row just above the line and leaves the line's own first row free,
  // which tall accents need.
  EXPECT_NE(PixelAt(window.Picture, line.x + 50, line.y - 1), 0xFFFFFFu);
  EXPECT_EQ(PixelAt(window.Picture, line.x + 50, line.y), 0xFFFFFFu);
}

// With top lines alone, the last row on the first page has nothing below it; with bottom lines
// alone, the first row on the second page has nothing above it. In both cases the line of the
// neighbouring row on the other page must close the table.
TEST(Painting, ATableIsClosedWhereThePageCutsItThoughOnlyOneOfTheRowsHasTheLine) {
  for (const TBorderSide side : {sideTop, sideBottom}) {
    TDocView doc;
    TDocBuilder b(doc);
    for (int i = 0; i < 80; i++) b.Row({u""});
    b.Par();
    for (TTableRow* row : doc.GetTableRows(0)) {
      row->Cells[0].Borders = {};
      row->Cells[0].Borders[side] = {20, bsSingle, AutoColor};
    }
    const TPictureWindow window(doc, 1000, 700);
    doc.PaginateAll();
    ASSERT_EQ(doc.PageCount(), 2);
    int lines = 0;
    for (int page = 0; page < 2; page++) {
      const auto picture = PaintedPage(doc, page);
      const int x = doc.TwipsToPixelsX(3000);
      // A line is counted where white changes to another colour, so its thickness does not matter.
      for (int y = 20; y < picture->GetHeight() - 20; y++)
        lines += PixelAt(*picture, x, y) != 0xFFFFFFu && PixelAt(*picture, x, y - 1) == 0xFFFFFFu;
    }
    EXPECT_EQ(lines, 81) << "80 of the rows, and that where the page cuts them once more";
  }
}

// The hundred letters wrap once and a line break follows, which makes three lines with the caret,
// at 90, in the middle one. The point looked at is 20 pixels left of the text, where no letter is:
// it is white in the light and darker elsewhere.
TEST(Painting, TheSpotLightsTheCaretsLineAlone) {
  const TValueScope<uint16_t> options(ViewOptions.Spotlight, soDim4);
  const TValueScope height(ViewOptions.SpotlightH, {});
  TDocView doc;
  TDocBuilder(doc).Text(std::u16string(100, u'a')).Special(scLineBreak).Par(u"fin");
  TPictureWindow window(doc, 1000, 700);
  doc.SpotMode = true;
  doc.SetCaretAt(0, 90);
  doc.Repaint();
  ASSERT_EQ(doc.Pars[0]->GetLineCount(), 3);
  for (const TLine* line : doc.Pars[0]->Lines) {
    const POINT origin = doc.GetLineOrigin(*line);
    EXPECT_EQ(PixelAt(window.Picture, origin.x - 20, origin.y + 9) == 0xFFFFFFu, line->Index == 1) << line->Index;
  }
}

// The caret is placed while the pages are gone. As they come back the centred row grows wider and
// its first page moves, and the caret has to move along. In the second half pages disappear, and a
// window scrolled to the end must come back to the new end.
TEST(Painting, CaretAndWindowFollowPagesThatComeAndGo) {
  TDocView doc;
  TDocBuilder(doc).Pars(400, u"Ligne");
  doc.StateFlags.set(sfCaretActive);
  TPictureWindow window(doc, 1000, 150);
  doc.SetZoom(10);
  doc.FreePages();
  doc.SetCaretAt(0, 0);
  doc.PaginateAll();  // they all fit in the first row, which is centred
  EXPECT_EQ(doc.CaretX, doc.GetLineOrigin(*doc.Pars[0]->Lines[0]).x);

  doc.SetZoom(100);
  doc.ScrollToY(INT32_MAX);
  doc.TakePars(1, 399);
  doc.Paginate(0, 0);
  // The window is 150 pixels high, so this is the last place where it is still filled by the
  // document.
  EXPECT_EQ(doc.ScrollY, doc.ViewHeight - 150);
}

TEST(Painting, ADrawnCaretIsTheCaretsPicture) {
  TDocView doc;
  TDocBuilder(doc).Par();
  TPictureWindow window(doc, 1000, 700);
  doc.SetCaretAt(0, 0);
  doc.Repaint();
  // Inverting turns white into black and black into white again, so the caret stays visible after
  // an odd number of calls.
  for (const uint32_t color : {0x000000u, 0xFFFFFFu}) {  // the second call takes it away
    doc.InvertCaret(window.GetDrawingDC());
    EXPECT_EQ(PixelAt(window.Picture, doc.CaretX, doc.CaretY + 5), color);
  }
}

TEST(Painting, AFailedPaintDoesNotBlockTheNext) {
  // HideCaretMarks is called in the course of a Repaint, so a window can fail there or ask for
  // another paint from within the first.
  struct TFailingWindow : TPictureWindow {
    using TPictureWindow::TPictureWindow;
    void HideCaretMarks() override {
      if (Nested) doc->Repaint();
      if (Fails) throw std::runtime_error("no caret");
    }
    bool Fails = false, Nested = false;
    TDocView* doc = nullptr;
  };
  TDocView doc;
  TDocBuilder(doc).Par(u"Texte");
  TFailingWindow window(doc, 300, 200);
  // Set after the construction, which is early enough because `doc` is read only once Nested is
  // true.
  window.doc = &doc;
  window.Fails = true;
  EXPECT_THROW(doc.Repaint(), std::runtime_error);
  window.Fails = false;
  window.Nested = true;
  // The flag and the counter are cleared so that what is checked below comes from the second
  // Repaint alone.
  doc.StateFlags.reset(sfRepaintScheduled);
  window.Paints = 0;
  doc.Repaint();
  // The nested call must return without painting, otherwise it would come to HideCaretMarks again
  // and again. It leaves a scheduled repaint behind instead.
  EXPECT_EQ(window.Paints, 1);
  EXPECT_TRUE(doc.StateFlags[sfRepaintScheduled]);
}

TEST(Painting, LooksAsBefore) {
  TDocView texts;
  TDocBuilder b(texts);
  // A format holds until another one replaces it, so each is switched off by hand before the next
  // piece.
  b.Text(u"Le ").Format({{cpBold, 1}}).Text(u"phare ").Format({{cpBold, 0}, {cpUnderline, ulSingle}}).Text(u"de la");
  b.Format({{cpUnderline, ulNone}, {cpSmallCaps, 1}})
      .Text(u" Baie")
      .Format({{cpSmallCaps, 0}, {cpVertPos, vpSuperscript}});
  b.Text(u"2").Format({{cpVertPos, vpBaseline}, {cpHighlight, 0xFFFF}}).Par(u" jaune");
  TBorderSet borders;
  for (TBorder& border : borders.Borders) border = {20, bsSingle, 0x0000FF, 80};
  const int32_t frame = InternBorderSet(borders);
  b.Par(u"Encadré", {{ppBorders, frame}, {ppShading, 0xF0F0E0}, {ppSpaceBefore, 100}});
  // The same borders and shading as in the paragraph above, so that the two stand in one frame.
  b.Par(u"avec le suivant", {{ppBorders, frame}, {ppShading, 0xF0F0E0}, {ppSpaceAfter, 100}});
  TRowFormat row;
  for (int i = 0; i < 3; i++) {
    TTableCell cell;
    cell.RightEdge = 1200 * (i + 1);
    // The middle cell has wider borders than its neighbours, so at the edges they share two widths
    // meet.
    cell.Borders.fill({i == 1 ? 45 : 10, bsSingle, AutoColor, 0});
    row.Cells.push_back(cell);
  }
  b.Row({u"un", u"deux", u"trois"}, row).Row({u"quatre", u"cinq", u"six"}, row).Par();
  ExpectLooksLike(texts, {80, 85, 380, 240}, "texts");
}
