// Drop caps: how large they get, and what edits make of them.
#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Measures.h"
#include "platform/GlyphMetrics.h"
#include "tests/editing/UndoneDoc.h"

namespace {
// Builds the request for a dropped capital of the given number of lines. It goes to FormatDropCaps
// with an empty first argument, which then works on the paragraph that holds the caret.
TDropCapRequest Lines(int lines) { return {dpDropped, lines, 0, {}}; }

// "Hier" and 200 times " et hier" make 4 + 200 * 8 = 1604 letters, enough to fill six lines beside
// the capital and to go on below it.
std::u16string LongText() {
  std::u16string text = u"Hier";
  for (int i = 0; i < 200; i++) text += u" et hier";
  return text;
}

int32_t CapitalHeight(const TCharFormat& format, int32_t size) {
  // The letter is measured at 16 times its size and the result divided again, so that rounding to
  // whole pixels costs a sixteenth as much. Size 24, in half points, is measured at 384.
  constexpr int Fine = 16;
  GLYPHEXTENT extent;
  const int32_t height = HalfPointsToFontHeight(Fine * size, MeasuringDpi);
  GetGlyphExtent(FontManager->SelectFont(format, height).Handle, u'H', extent);
  return PixelsToTwips(extent.above, MeasuringDpi) / Fine;
}

// Lines and their flags come from the layout, so the pages are made first. The line of the capital
// itself is left out, and the count is that of the text lines beside it.
int CountBeside(TUndoneDoc& doc) {
  doc.PaginateAll();
  const auto& all = doc.Pars[0]->Lines;
  return static_cast<int>(std::count_if(
      all.begin(), all.end(), [](const TLine* line) { return line->Has(lfBesideShape) && !line->Has(lfDropCapLine); }));
}
}  // namespace

TEST(DropCaps, AsManyLinesAsAskedStandBesideIt) {
  for (const TParFormat& spacing : {TParFormat{}, TParFormat{{ppAlignment, paJustify}},
                                    TParFormat{{ppLineSpacing, 360}, {ppLineSpacingMultiple, 1}},
                                    TParFormat{{ppLineSpacing, -400}, {ppLineSpacingMultiple, 0}}}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"« " + LongText(), spacing);
    // The second and third request meet the capital that the one before has made, so the same
    // paragraph sees it built, shrunk from 3 lines to 2 and enlarged to 6.
    for (const int lines : {3, 2, 6}) {
      doc.Act([&] { doc.Do.FormatDropCaps({}, Lines(lines)); });
      EXPECT_EQ(CountBeside(doc), lines) << spacing[ppLineSpacing];
    }
  }
}

TEST(DropCaps, KeepsItsLinesWhenTheTextIsResized) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(LongText());
  doc.Do.FormatDropCaps({}, Lines(3));
  // A plain format is that of the letter in front of the offset: size(1) is the capital, size(2)
  // the first letter of the text behind it.
  const auto size = [&](int32_t offset) { return doc.Pars[0]->GetPlainFormat(offset)[cpSize]; };
  const std::function<void()> resizings[] = {
      [&] {
        doc.Do.FormatFont({{cpSize, 40}, {cpOffset, 0}});
      },
      [&] { doc.Do.StepCharProperty(20, cpSize); },
  };
  for (const auto& resize : resizings) {
    doc.MarkPars(0, 0);
    const int32_t before = size(2);
    doc.Act(resize);
    EXPECT_NE(size(2), before);
    // A capital over three lines must be more than three times as large as the text. After the
    // first resizing, which sets 40, that means more than 120 and not 40 as asked for the whole
    // paragraph.
    EXPECT_GT(size(1), 3 * size(2));
    EXPECT_EQ(CountBeside(doc), 3);
  }
  doc.Mark(MakeCharFragment(0, 0));  // alone, it is as large as one likes
  doc.Act([&] { doc.Do.FormatFont({{cpSize, 40}}); });
  EXPECT_EQ(size(1), 40);
}

TEST(DropCaps, KeepsItsLinesWhenTheyArePartedOrTakeAnotherStyle) {
  TUndoneDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  doc.EnsureBuiltinStyle(siHeading1);
  TDocBuilder(doc).Par(LongText());
  doc.Do.FormatDropCaps({}, Lines(3));
  doc.Act([&] { doc.Do.FormatParagraphs({{ppLineSpacing, 480}, {ppLineSpacingMultiple, 1}}); });
  EXPECT_EQ(CountBeside(doc), 3);
  // Read after the change of line spacing, so that the comparison at the end shows what the style
  // alone has done to the capital.
  const int32_t size = doc.Pars[0]->GetPlainFormat(1)[cpSize];
  doc.Act([&] { doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1)); });
  EXPECT_EQ(CountBeside(doc), 3);
  EXPECT_NE(doc.Pars[0]->GetPlainFormat(1)[cpSize], size);
}

TEST(DropCaps, FollowsTheFontOfItsStyleAndKeepsAColourOfItsOwn) {
  constexpr int32_t Own = 255, OfStyle = 7;
  TUndoneDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Par(LongText());
  // The text takes style 0, the index that is overridden and reported as changed below. With
  // another index the change would not reach this paragraph.
  doc.Do.ApplyStyle(0);
  doc.Do.FormatDropCaps({}, Lines(3));
  // The colour is put on the letter by hand, the font is not. That is why the font of the style
  // must pass through to the capital while its colour stays 255, and the text beside it turns to
  // 7.
  doc.Do.FormatFont(MakeCharFragment(0, 0), {{cpColor, Own}});
  const auto font = static_cast<int32_t>(FontManager->GetRegFont(u"Courier New")->Handle());
  TStyleChange change(doc.Styles);
  OverrideCharProps(change.Styles[0]->CharFormat, {{cpFont, font}, {cpColor, OfStyle}});
  change.Changed(0);
  doc.Act([&] { doc.Do.ModifyStyles(change); });
  const TCharFormat letter = doc.Pars[0]->GetPlainFormat(1), text = doc.Pars[0]->GetPlainFormat(2);
  EXPECT_EQ(letter[cpFont], font);
  EXPECT_EQ(letter[cpColor], Own);
  EXPECT_EQ(text[cpColor], OfStyle);
  EXPECT_EQ(CountBeside(doc), 3);
}

TEST(DropCaps, ReachesTheTopOfTheCapitalsBesideIt) {
  for (const char16_t* name : {u"Liberation Serif", u"Caladea"}) {  // the latter claims much room above its letters
    TUndoneDoc doc;
    TDocBuilder(doc).Format({{cpFont, static_cast<int32_t>(FontManager->GetRegFont(name)->Handle())}}).Par(LongText());
    doc.Do.FormatDropCaps({}, Lines(2));
    doc.PaginateAll();
    const TCharFormat letter = doc.Pars[0]->GetPlainFormat(1), text = doc.Pars[0]->GetPlainFormat(2);
    // From the foot of the second line up to the top of the capitals in the first is one line
    // height and one capital. With a line of 276 twips and capitals of 160 the letter must reach
    // 436.
    const int32_t wanted = doc.Pars[0]->Lines[1]->Height + CapitalHeight(text, text[cpSize]);
    // Sizes are whole half points, so the chosen one may fall just short. The next size up must
    // reach the height, or the letter was made too small.
    EXPECT_GE(CapitalHeight(letter, letter[cpSize] + 1), wanted) << WideToUtf8(name);
  }
}

TEST(DropCaps, APictureThatJoinsTheTextComesBehindIt) {
  TUndoneDoc doc;
  TDocBuilder text(doc);
  TShape* shape = text.FloatingShape(900, 900, wkSquare, {0, 0, 900, 900});
  text.Par(LongText());
  doc.Do.FormatDropCaps({}, Lines(3));
  TShapeProps props = shape->Props;
  props.WrapKind = wkInline;
  doc.Act([&] { doc.Do.FormatShapes({{shape, props}}); });
  // The capital keeps place 0 and the picture comes to stand at 1. The line below compares the
  // picture's sign with the letter behind it: both must have the size of the text.
  EXPECT_EQ(shape->AnchorChar, 1);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpSize], doc.Pars[0]->GetPlainFormat(3)[cpSize]);
}

TEST(DropCaps, AStyleTakenFromItIsThatOfTheText) {
  TUndoneDoc doc;
  doc.EnsureBuiltinStyle(siNormal);
  TDocBuilder(doc).Format({{cpSize, 30}}).Par(u"Hier");
  doc.Do.FormatDropCaps({}, Lines(3));
  // Once with the caret beside the capital and once with the capital selected. Its large size and
  // its offset were made for it alone, so the style must get 30 and no offset.
  for (const TFragment& place : {MakeCaretFragment(0, 0), MakeCharFragment(0, 0)}) {
    doc.Mark(place);
    doc.Do.UpdateStyle();
    EXPECT_EQ(doc.Styles[0]->CharFormat[cpSize], 30);
    EXPECT_EQ(doc.Styles[0]->CharFormat[cpOffset], Unset);
  }
}

TEST(DropCaps, StandsWhereAHangingIndentBegins) {
  constexpr int32_t Hanging = 1500;
  TUndoneDoc doc;
  // The first line begins at 1500 - 1500 = 0 and the others at 1500. The capital takes the place
  // at 0, so the line beside it starts between the two, and the next one at the indent.
  TDocBuilder(doc).Par(LongText(), {{ppLeftIndent, Hanging}, {ppFirstIndent, -Hanging}});
  doc.Do.FormatDropCaps({}, Lines(3));
  doc.PaginateAll();
  const auto& lines = doc.Pars[0]->Lines;
  EXPECT_LT(lines[1]->GetTwipsX(0), Hanging);  // goes on with the word
  EXPECT_EQ(lines[2]->GetTwipsX(0), Hanging);
}

TEST(DropCaps, StandBelowEachOtherInShortParagraphs) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"Hier").Par(u"Demain");
  for (const int par : {0, 1}) {
    doc.PutCaret(par, 0);
    doc.Do.FormatDropCaps({}, Lines(3));
  }
  doc.PaginateAll();
  const RECT &first = doc.Pars[0]->Lines[0]->Box->Bounds, &second = doc.Pars[1]->Lines[0]->Box->Bounds;
  // One line of text is lower than a capital of three lines, so the second paragraph would begin
  // beside the first capital if its own were not pushed below the box of the other.
  EXPECT_GE(second.top, first.bottom);
  EXPECT_EQ(doc.Pars[1]->Lines[1]->Top, second.top);
}

TEST(DropCaps, KeepsItsLookWhenRebuiltOrTypedOver) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u"Hier");
  const auto look = [&] { return doc.Pars[0]->GetPlainFormat(1); };
  doc.Do.FormatDropCaps({}, Lines(3));
  doc.Do.FormatFont(MakeCharFragment(0, 0), {{cpColor, 255}});
  const int32_t size = look()[cpSize];
  // Unset leaves that part of the request as it is: the capital grows from 3 lines to 4 and keeps
  // its colour.
  doc.Do.FormatDropCaps({}, {Unset, 4, Unset, {}});
  const TCharFormat rebuilt = look();
  EXPECT_GT(rebuilt[cpSize], size);
  EXPECT_EQ(rebuilt[cpColor], 255);

  doc.Mark(MakeCharFragment(0, 0));
  // Of the two letters typed over the capital, "Q" takes its place and look, and "u" goes into the
  // text, which gives "Quier" once the capital is removed.
  doc.Act([&] { doc.Do.TypeText(u"Qu"); });
  ASSERT_TRUE(doc.Pars[0]->GetDropCap());
  EXPECT_EQ(look(), rebuilt);
  doc.Act([&] { doc.Do.RemoveDropCaps(); });
  EXPECT_EQ(DumpDocument(doc), "Quier¶\n");
}

TEST(DropCaps, WhatIsPutInFrontJoinsItOrStandsAbove) {
  for (const std::string inserted : {"letter", "Enter", "picture"}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"Hier");
    doc.Do.FormatDropCaps({}, Lines(3));
    doc.PutCaret(0, 0);
    const int32_t large = doc.Pars[0]->GetPlainFormat(0)[cpSize];
    doc.Act([&] {
      if (inserted != "picture") return doc.Do.TypeText(inserted == "Enter" ? u"\r" : u"«");
      TTextBlock block;
      // The picture gets the format at the caret, which is that of the large letter. Even so it
      // must stand in a paragraph of its own above, at the usual size of 24.
      block.Tail.AddWholeFormat(doc.GetCaretCharFormat());
      block.Tail.AddTag(tkShape, doc.Shapes.Add(std::make_unique<TShape>(doc))->Handle());
      doc.Do.InsertBlock(block);
    });
    EXPECT_EQ(doc.Pars.Count(), inserted == "letter" ? 1 : 2) << inserted;
    EXPECT_TRUE(doc.Pars.Last()->GetDropCap()) << inserted;
    EXPECT_EQ(doc.Pars.Last()->GetPlainFormat(0)[cpSize], large) << inserted;
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], inserted == "letter" ? large : 24) << inserted;
  }
}

TEST(DropCaps, WordsPutInFrontBeginWithIt) {
  for (const bool atOnce : {false, true}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(u"Hier");
    doc.Do.FormatDropCaps({}, Lines(3));
    doc.PutCaret(0, 0);
    const std::u16string words = u"Il est venu ";
    if (atOnce) doc.Act([&] { doc.Do.TypeText(words); });
    for (size_t i = 0; !atOnce && i < words.size(); i++) doc.Do.TypeText(words.substr(i, 1));
    ASSERT_TRUE(doc.Pars[0]->GetDropCap()) << atOnce;
    EXPECT_EQ(doc.GetFieldRange(*doc.Pars[0]->GetDropCap()), MakeCharFragment(0, 0)) << atOnce;
    // "Il est venu Hier" has 16 letters. The first is the capital, so offsets 2 to 16 cover the
    // rest, with the "H" that was large before.
    for (int at = 2; at <= 16; at++) EXPECT_EQ(doc.Pars[0]->GetPlainFormat(at)[cpSize], 24) << atOnce << at;
  }
}

TEST(DropCaps, PassesTheBreakInFrontOfAColumnWhole) {
  TUndoneDoc doc;
  TDocBuilder b(doc);
  b.Par(u"Hier").Special(scColumnBreak).Par(u"b").Par(u"c");
  doc.Do.FormatDropCaps({}, Lines(3));
  doc.Act([&] { doc.Do.MoveParagraphs(false); });
  // The paragraph goes down past the break but not into the text behind it, so the break is left
  // alone in the first paragraph and the capital begins the second.
  EXPECT_EQ(doc.Pars[0]->GetText(), (std::u16string{scColumnBreak, scParEnd}));
  EXPECT_TRUE(doc.Pars[1]->GetDropCap());
  EXPECT_EQ(doc.Caret.Par, 1);
}

TEST(DropCaps, ATitleThatComesInFrontLeavesNoLargeLetterInTheLine) {
  TUndoneDoc doc;
  TDocBuilder(doc).Field(fkField, ftTitle, u"TITLE", u"").Par(u"Viens");
  doc.Do.FormatDropCaps({}, Lines(3));
  ASSERT_TRUE(doc.Pars[0]->GetDropCap());
  doc.Props.Title = u"Lettre ";
  doc.Act([&] { doc.Do.UpdateFields(doc.GetMainTextRange(), ftTitle); });
  // "Lettre " and "Viens" make 12 letters. The field was empty when "V" became large; now that its
  // text comes first, no letter may keep the large size.
  for (int at = 1; at <= 12; at++) EXPECT_EQ(doc.Pars[0]->GetPlainFormat(at)[cpSize], 24) << at;
}

TEST(DropCaps, AQuotationMarkComesWithItsLetter) {
  // Signs in front of the first letter count with it, and so does a space between them: "— V" is
  // 3. Where no letter follows, as in the last pair, the first sign stands alone.
  for (const auto& [text, count] :
       {std::pair(u"«\u00A0Viens\u00A0»", 3), {u"“Viens”", 2}, {u"— Viens", 3}, {u"Viens", 1}, {u"« »", 1}}) {
    TUndoneDoc doc;
    TDocBuilder(doc).Par(text);
    doc.Do.FormatDropCaps({}, Lines(2));
    ASSERT_TRUE(doc.Pars[0]->GetDropCap());
    EXPECT_EQ(doc.GetFieldRange(*doc.Pars[0]->GetDropCap()).End.Offset, count);
  }
}

TEST(DropCaps, OnlyALetterOfTheMainTextGetsOne) {
  TUndoneDoc doc;
  TDocBuilder(doc).Par(u" blanc").Par(u"\ttab").Par().Row({u"cellule"}).Text(u" ").Note(u"note").Par();
  for (int par = 0; par < doc.Pars.Count(); par++) {
    doc.PutCaret(par, 0);
    doc.Do.FormatDropCaps({}, Lines(3));
  }
  // The loop also visits the cell, the end of its row and the note. Nothing to undo means that no
  // request has changed a paragraph.
  EXPECT_FALSE(doc.CanUndo());
}
