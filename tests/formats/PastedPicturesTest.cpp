// Pictures that are pasted: the room that they find, and what lies on them.
#include "document/layout/PicturesOnOthers.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/PictureWindow.h"

// Follows pictures through copying, cutting, moving and pasting, and checks which of them go
// along, where they land and how large they are. Documents come from RTF or from a builder, a
// selection is set, CopySelection or a picture file gives the data, and Paste or a deletion acts
// on it. Floating pictures hang on fields in the text, so counting the fields of the main text
// tells whether one stayed or went. Sizes are in twips, and where places on the page are compared
// the document is laid out first.
TEST(Paste, APictureKeepsItsHeightAboveTheLine) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a{\dn6 {\pict\pngblip\picwgoal300\pichgoal300 89}} b\par c\par})"));
  doc.Select(MakeParFragment(0, 1, 2));
  const TPasteData data = CopySelection(doc);
  doc.ClearSelection();
  doc.SetCaretAt(1, 1);
  ASSERT_TRUE(Paste(doc, data));
  // \dn6 counts half points, so the picture hangs 3 points low, which is -3 here. It was pasted
  // behind "c", and 2 is the place behind it.
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(2)[cpOffset], -3);
}

TEST(Paste, ACellIsCutWithThePictureBesideIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Text(u"a").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"\tb").Par(u"c\td").Par(u"e");
  doc.Select({{0, 0}, doc.GetParEndPos(1)});
  // The tabs split the lines into two columns, so the "a" with its picture becomes the first cell,
  // which is then cut alone.
  doc.Do.TextToTable(2, u'\t');
  SelectPars(doc, {0});
  DeleteMovedSelection(doc);
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
}

TEST(Paste, APieceOfAParagraphComesWithoutThePictureBesideIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Text(u"abc").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"def").Par();
  // The selection that this sets stays behind. The last call leaves the whole paragraph selected,
  // and the paste below replaces just that.
  const auto holdsPicture = [&](const TFragment& range) {
    doc.Select(range);
    return CopySelection(doc).Data.find("\\shp") != std::string::npos;
  };
  // The anchor stands behind the third letter, within 2 to 5, and still the picture isn't copied.
  // It belongs to the paragraph as a whole, so only a range with the mark brings it.
  EXPECT_FALSE(holdsPicture(MakeParFragment(0, 2, 5)));
  EXPECT_TRUE(holdsPicture(doc.GetParRange(0)));
  Paste(doc, TPasteData::FromRtf(R"({\rtf1 x\par})"));  // another paragraph in its place
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
}

TEST(Paste, AParagraphInThePlaceOfWordsLeavesThePictureBesideThem) {
  for (const int32_t end : {6, 7}) {  // without the mark, and with it
    TDoc doc;
    TDocBuilder builder(doc);
    builder.Text(u"abc").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
    builder.Par(u"def").Par();
    doc.Select(MakeParFragment(0, 0, end));
    Paste(doc, TPasteData::FromRtf(R"({\rtf1 x\par})"));
    // The comparison counts as 1 or 0: the picture stays while the mark of its paragraph does, and
    // goes when the mark is replaced too.
    EXPECT_EQ(doc.CollectFieldsInRange(doc.GetMainTextRange()).Count(), end == 6);
  }
}

TEST(Paste, TextInThePlaceOfSeveralParagraphsLeavesNoneOfTheirPictures) {
  TDoc doc;
  TDocBuilder builder(doc);
  for (const char16_t* text : {u"ab", u"cd"}) {
    builder.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
    builder.Par(text);
  }
  // The range ends before the mark of "cd". Since it runs over several paragraphs, the picture of
  // the last one goes as well.
  doc.Do.ReplaceText({{0, 0}, {1, 2}}, u"x");
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
}

// Whoever selects paragraphs with the mouse leaves out the last mark, but they are cut as wholes.
TEST(Paste, SeveralParagraphsAreCopiedWithThePictureBesideTheLast) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"a");
  builder.Text(u"b").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"b").Par(u"c").Par();
  // Makes sure that the picture hangs on the second paragraph; otherwise the empty result below
  // would prove nothing.
  ASSERT_FALSE(doc.CollectFieldsInRange(doc.GetParRange(1)).IsEmpty());
  // Offset 2 is behind "bb" and before the mark, as a mouse leaves it.
  doc.Select({{0, 0}, {1, 2}});
  // The copy has to be taken before the deletion, since both work on the same selection.
  const TPasteData cut = CopySelection(doc);
  DeleteMovedSelection(doc);
  EXPECT_TRUE(doc.CollectFieldsInRange(doc.GetMainTextRange()).IsEmpty());
  EXPECT_NE(cut.Data.find("\\shp"), std::string::npos);
}

TEST(Paste, ThePicturesThatGoAreThoseThatAreCopied) {
  const std::string picture =
      R"({\shp{\*\shpinst\shpwr2{\sp{\sn shapeType}{\sv 75}}{\sp{\sn pib}{\sv{\pict\pngblip 89}}}}})";
  TDoc doc;
  // The pictures stand before the text, behind it at the end of a section, and alone in a
  // paragraph, so that the ranges below meet an anchor at either edge.
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 " + picture + "a\\par " + picture + "b\\par c" + picture + "\\sect\\sectd " +
                            picture + "d\\par " + picture + "\\par " + picture + "e\\par f}"));
  const auto count = [&] { return doc.CollectFieldsInRange(doc.GetMainTextRange()).Count(); };
  ASSERT_EQ(count(), 6);
  for (int first = 0; first < 6; first++) {
    for (int last = first; last < 6; last++) {
      for (const int32_t from : {0, 1}) {
        for (int32_t to = 0; to <= doc.GetParLength(last); to++) {
          // Leaves out starts at or behind the end of the paragraph and ranges that would be
          // empty. The paragraph that holds only a picture has length 1, so no range starts at 1
          // in it.
          if (from >= doc.GetParLength(first) || (first == last && to <= from)) continue;
          doc.Select({{first, from}, {last, to}});
          const std::string copy = CopySelection(doc).Data;
          int copied = 0;
          for (size_t at = copy.find("\\shpinst"); at != copy.npos; at = copy.find("\\shpinst", at + 1)) copied++;
          // Run makes the deletion a step that Undo can take back, so every range starts from the
          // same six pictures.
          doc.Do.Run(daDeleteText, [&] { DeleteMovedSelection(doc); });
          // What is left and what was copied must add up to six. Less means that a picture was
          // lost in the cut, more that one was copied and stayed as well.
          EXPECT_EQ(count() + copied, 6) << first << ':' << from << " to " << last << ':' << to;
          doc.Undo();
          ASSERT_EQ(count(), 6);
        }
      }
    }
  }
}

TEST(Paste, ABlankLineMovesWithThePictureBesideIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"a").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500})->MakeFillPicture();
  builder.Par().Par(u"b").Par();
  doc.Select(doc.GetParRange(1));
  CopySelectionTo(doc, {0, 0}, true);
  const auto pictures = doc.CollectFieldsInRange(doc.GetMainTextRange());
  // A move must leave one picture: none would mean that it was lost, two that the old one stayed.
  ASSERT_EQ(pictures.Count(), 1);
  EXPECT_EQ(doc.GetFieldRange(*pictures[0]).Start, (TDocPos{0, 0}));
}

// A caption may stand below it. But behind a letterhead, or at the end, somebody goes on writing.
TEST(Paste, ALineWithAPictureBesideItIsNoneToTake) {
  // In the middle the text goes in above the line, so its picture moves from paragraph 1 to 3. On
  // the first or last line the text goes below and the picture stays where it was. The empty line
  // itself is kept each time.
  for (const auto& [lines, place, text, picture] : std::initializer_list<std::tuple<int, int, const char*, int>>{
           {3, 1, "¶x¶y¶¶¶", 3}, {3, 0, "¶x¶y¶¶¶", 0}, {2, 1, "¶¶x¶y¶", 1}, {1, 0, "¶x¶y¶", 0}}) {
    TDoc doc;
    TDocBuilder builder(doc);
    for (int line = 0; line < lines; line++) {
      if (line == place) builder.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
      builder.Par();
    }
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1 x\par y\par})")));
    EXPECT_EQ(Outline(doc), text) << place << " of " << lines;
    EXPECT_EQ(doc.GetFieldRange(*doc.CollectFieldsInRange(doc.GetMainTextRange())[0]).Start.Par, picture);
  }
}

TEST(Paste, APictureStandsBesideAnEmptyFieldNotRoundIt) {
  TDoc doc;
  TDocBuilder builder(doc);
  TShape* shape = builder.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  shape->MakeFillPicture();
  builder.Par(u"a").Par();
  doc.SelectedShapes.Add(shape);
  const TPasteData data = CopySelection(doc);
  doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  // The field has no text yet, so its start and end are one place, and the picture is pasted at
  // just that place.
  doc.Do.InsertFieldObject(*doc.NewField(fkField, ftTitle, u"TITLE"));
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, data));
  doc.Props.Title = u"Titre";
  // Now the field gets text. Had the anchor been put round it, its range would have grown with the
  // title, so an empty range shows that it stands beside.
  doc.Do.UpdateFields(doc.GetMainTextRange(), ftTitle);
  ASSERT_EQ(doc.Shapes.Count(), 2);
  EXPECT_TRUE(IsFragmentEmpty(doc.GetFieldRange(*doc.Shapes[1]->AnchorField)));
}

TEST(Paste, APictureShrinksIntoItsCell) {
  TDoc doc;
  Build(doc, Digits);
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Picture, .Data = LoadFileBytes(Fixture("pictures/bmp24.bmp"))}));
  EXPECT_LE(doc.Shapes[0]->GetSize().cx, 140);
  // Bytes that are no picture must make Paste return false.
  EXPECT_FALSE(Paste(doc, {.Source = TPasteData::Picture, .Data = "no picture"}));
}

TEST(Paste, ACopiedPictureKeepsItsScaleUnlessItIsTooLarge) {
  constexpr struct {
    int32_t Scale;
    bool Shrinking;
    int32_t Pasted;
  } cases[] = {{30, true, 30}, {150, true, 150}, {900, true, 100}, {900, false, 900}};
  for (const auto& [scale, shrinking, pasted] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Picture, .Data = LoadFileBytes(Fixture("pictures/bmp24.bmp"))}));
    TShapeProps& props = doc.Shapes[0]->Props;
    // A natural size of 2000 makes the scales easy to follow: 150 percent is 3000, which fits,
    // while 900 percent is 18000, which is too wide. That one comes back to 100 percent rather
    // than to the largest scale that would fit.
    props.NaturalWidth = props.NaturalHeight = 2000;
    props.ScaleX = props.ScaleY = scale;
    doc.Select(MakeCharFragment(0, 0));
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(0, 2, 0, cfClearSelection);
    // The scope puts the flags back at the end of each case. With Shrinking true the mask changes
    // nothing, so those cases need the option to be on already.
    const TValueScope option(EditOptions.Flags,
                             EditOptions.Flags & ~uint32_t{shrinking ? 0u : uint32_t{eoShrinkPictures}});
    ASSERT_TRUE(Paste(doc, copy));
    EXPECT_EQ(doc.GetShapeAt({0, 2})->Props.ScaleX, pasted) << scale;
  }
}

TEST(Paste, ACopyOfAPictureGrowsWithItsCellAsItDoes) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1\\trowd\\cellx4500\\cellx9000\\pard\\intbl{\\pict\\pngblip\\picwgoal4000\\pichgoal2000 89}"
                    "\\cell\\cell\\row\\pard\\par}"));
  doc.PaginateAll();
  const auto setWidths = [&](int32_t width) {
    TTableRow& row = *doc.GetTableRow(0);
    TRowFormat format = row;
    // Right edges are counted from the start of the row, so a width of 2000 gives 2000 and 4000.
    for (const int cell : {0, 1}) format.Cells[static_cast<size_t>(cell)].RightEdge = width * (cell + 1);
    doc.Do.FormatRows(0, {{&row, format}});
  };
  // The picture of 4000 is squeezed into 2000 before it is copied. The copy must still know its
  // full width, or it couldn't grow back to 4000 when the cells widen to 4500.
  setWidths(2000);
  doc.Select(MakeCharFragment(0, 0));
  const TPasteData copy = CopySelection(doc);
  doc.SetCaretAt(1, 0, 0, cfClearSelection);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_LE(doc.GetShapeAt({1, 0})->GetSize().cx, 2000);
  setWidths(4500);
  for (const int cell : {0, 1}) EXPECT_EQ(doc.GetShapeAt({cell, 0})->GetSize().cx, 4000) << cell;
}

TEST(Paste, PicturesInTextFindRoomInTheColumn) {
  TDoc source, target;
  ASSERT_TRUE(
      source.LoadBytes("{\\rtf1\\paperw9000\\margl1000\\margr1000 a{\\pict\\pngblip\\picwgoal7000\\pichgoal900 89}\\par"
                       "{\\pict\\pngblip\\picwgoal7500\\pichgoal900 89}\\par}"));
  source.Selection = TFragment{{0, 0}, source.GetParEndPos(1)};
  ASSERT_TRUE(target.LoadBytes("{\\rtf1\\paperw9000\\margl1000\\margr1000\\cols2 b\\par}"));
  Outcome(target, [&] { Paste(target, CopySelection(source)); });
  // The text at home is 9000 less two margins of 1000, so a picture of 7000 just fitted there and
  // is fitted to the narrower column here.
  EXPECT_EQ(target.GetShapeAt({0, 1})->GetSize().cx, target.Sections[0]->GetColumnExtent(0).Width);
  EXPECT_EQ(target.GetShapeAt({1, 0})->GetSize().cx, 7500);  // it was too wide at home
}

TEST(Paste, APictureOfAHeaderThatStaysBehindIsNoPartOfTheStep) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "entete.rtf");
  // The wide picture is in the header of the first page. Only the text of the file comes over, so
  // undoing the paste mustn't deal with that picture.
  SaveFileBytes(name, R"({\rtf1\titlepg{\headerf{\pict\pngblip\picwgoal8000\pichgoal900 89}\par}un\par deux\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\cols2 a\par\par})"));
  const std::string before = DescribeDocument(doc);
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  // These documents take up memory that the dropped picture gave back. A step that still pointed
  // to it would then be likely to find something else there when it is undone.
  for (int i = 0; i < 9; i++) TDoc().LoadBytes(before);  // in its place in memory
  doc.Undo();
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), before), "");
}

// Wherever it comes from, it is fitted once.
TEST(Paste, APictureFillsThePlaceThatItComesTo) {
  // The text is 7000 wide on the narrow paper and 15000 on the wide one. The table fills its full
  // width with two equal cells, so a cell has 3500 or 7500. An indent takes its part too: 7000
  // less 2000 leaves 5000.
  const std::string narrow = "\\paperw9000\\margl1000\\margr1000 ", wide = "\\paperw17000\\margl1000\\margr1000 ",
                    picture = "{\\pict\\pngblip\\picwgoal7000\\pichgoal900 89}",
                    row = "\\trowd\\trftsWidth2\\trwWidth5000\\cellx7500\\cellx15000\\intbl";
  const struct {
    std::string Source;
    int From;  // up to the second place of its first paragraph, or with all of its table
    std::string Target;
    int Par, Width;
  } cases[] = {{narrow + "a" + picture, 1, narrow + row + "\\cell\\cell\\row\\pard", 0, 3500},
               {narrow + "a" + picture, 0, narrow + row + "\\cell\\cell\\row\\pard", 0, 3500},
               {narrow + "a" + picture, 1, wide + row + "\\cell\\cell\\row\\pard", 0, 7000},
               {narrow + "a" + picture, 0, wide + "\\cols2{\\header h\\par}", 1, 7000},
               {narrow + "a" + picture, 0, narrow + "\\li2000 ab", 0, 5000},
               {narrow + "a" + picture, 0, narrow + "\\li4500 signature", 0, 2500},
               {wide + "a{\\pict\\pngblip\\picwgoal14000\\pichgoal900 89}\\par b", 0, narrow, 0, 7000},
               {wide + row + picture + "\\cell\\cell\\row\\pard", -1, narrow, 0, 3500}};
  for (const auto& [from, start, to, par, width] : cases) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes("{\\rtf1" + from + "\\par}") && target.LoadBytes("{\\rtf1" + to + "\\par}"));
    // A start below 0 takes the two cells, the end of the row and so the whole table. The others
    // end behind the picture, with the "a" before it or without, and the width must be the same
    // both ways.
    source.Selection = start < 0 ? TFragment{{0, 0}, {3, 0}} : MakeParFragment(0, start, 2);
    target.SetCaretAt(par, 0);
    Outcome(target, [&] { Paste(target, CopySelection(source)); });
    EXPECT_NEAR(target.Shapes[0]->GetSize().cx, width, 2) << from << start << to;
  }
}

TEST(Paste, AnArrowStaysOnTheScreenshotThatShrinksIntoItsCell) {
  TDoc source, target;
  TDocBuilder text(source);
  text.FloatingShape(500, 500, wkNone, {1000, 800, 1500, 1300})->MakeFillPicture();
  TShape& screenshot = *text.Shape(2000, 2000);
  // At 200 percent the screenshot is 4000 wide and 2000 high, so its height must still be half its
  // width after it has shrunk.
  screenshot.Props.ScaleX = 200;  // a stretched one stays so
  screenshot.MakeFillPicture();
  text.Par();
  source.Selection = source.GetParRange(0);
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\trowd\cellx3000\cellx6000\intbl\cell\cell\row\pard\par})"));
  target.SetCaretAt(0, 0);
  Outcome(target, [&] { Paste(target, CopySelection(source)); });
  target.PaginateAll();
  ASSERT_EQ(target.Shapes.Count(), 2);
  // The order of the two shapes isn't taken for granted: the one that isn't inline is the arrow,
  // and the flag serves as the index of the other.
  const bool arrowFirst = !target.Shapes[0]->IsInline();
  const RECT arrow = GetPictureRect(*target.Shapes[!arrowFirst]), whole = GetPictureRect(*target.Shapes[arrowFirst]);
  const int32_t width = whole.right - whole.left;
  EXPECT_LT(width, 3001);
  EXPECT_NEAR(whole.bottom - whole.top, width / 2, 2);
  // The arrow ran from 1000 to 1500 across a width of 4000, which is 1/4 and 3/8, and its top at
  // 800 is 1/5 of that width. The same shares after the paste show that it shrank and moved with
  // the screenshot.
  EXPECT_NEAR(arrow.left - whole.left, width / 4, 2);
  EXPECT_NEAR(arrow.right - whole.left, width * 3 / 8, 2);
  EXPECT_NEAR(arrow.top - whole.top, width / 5, 2);
}

TEST(Paste, AnArrowThatIsSelectedWithItsScreenshotIsCopiedWithIt) {
  TDoc doc;
  TDocBuilder text(doc);
  TShape* beside = text.FloatingShape(500, 500, wkNone, {1000, 800, 1500, 1300});
  TShape* screenshot = text.Shape(4000, 2000);
  text.Par();
  TShape* below = text.FloatingShape(500, 500, wkNone, {1000, -1200, 1500, -700});
  text.Par(u"Figure");
  for (TShape* shape : {beside, screenshot, below}) shape->MakeFillPicture();
  doc.PaginateAll();
  // The arrows hang on different paragraphs, so their distance on the page is measured here, to be
  // compared with that in the copy.
  const int32_t top = below->Rect.top - beside->Rect.top;
  for (const bool wholePar : {false, true}) {
    doc.Select(wholePar ? doc.GetParRange(0) : MakeCharFragment(0, 0));
    for (const bool withArrows : {true, false}) {
      doc.SelectedShapes = withArrows ? TList<TShape*>{beside, below} : TList<TShape*>{};
      TDoc copy;
      ASSERT_TRUE(Paste(copy, CopySelection(doc)));
      // With the arrows selected there are three shapes, and the one beside isn't doubled when its
      // whole paragraph is selected too. Without them, the whole paragraph still brings the arrow
      // anchored in it, which makes two, and the single character brings the screenshot alone.
      ASSERT_EQ(copy.Shapes.Count(), (withArrows ? 3 : 1) + (wholePar && !withArrows));
      std::vector<int32_t> tops;
      copy.PaginateAll();
      for (int i = 0; i < copy.Shapes.Count(); i++) {
        if (!copy.Shapes[i]->IsInline()) tops.push_back(copy.Shapes[i]->Rect.top);
      }
      // Without the selected arrows there are fewer than two floating shapes, so there is no
      // distance to measure.
      if (!withArrows) continue;
      // The shapes may come in either order, so only the size of the distance counts.
      EXPECT_EQ(std::abs(tops[0] - tops[1]), std::abs(top)) << wholePar;
    }
  }
}
