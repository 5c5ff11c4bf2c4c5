// Word binary files as we write them, and what comes back from them.
#include <gtest/gtest.h>

#include "document/model/ShapeSize.h"
#include "editing/formatting/ShapeFormats.h"
#include "formats/Document.h"
#include "formats/interchange/doc/WordFile.h"
#include "foundation/core/DocFormats.h"
#include "platform/Nls.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/Fixtures.h"

namespace worddoc {
namespace {

// The paragraph mark flag has to be set before LoadBytes, since it bears on how the bytes are
// read. A failed load is reported through EXPECT, so the caller still gets a document, filled as
// far as reading came.
std::unique_ptr<TDoc> Load(const std::string& bytes, TDocFormat format) {
  auto doc = std::make_unique<TDoc>();
  doc->StateFlags.set(sfEndWithParMark);
  EXPECT_TRUE(doc->LoadBytes(bytes, format));
  return doc;
}

std::string PictureBytes(std::u16string_view name) {
  return LoadFileBytes(Fixture("pictures/") + std::u16string(name));
}

// The number behind \bin tells the reader how many raw bytes follow the one space, so braces,
// backslashes and zeros in the picture aren't taken for RTF. It must be the exact size. Whatever
// doesn't end in .png is announced as JPEG.
std::string Picture(std::u16string_view name) {
  std::string text = std::string("{\\pict") + (name.ends_with(u".png") ? "\\pngblip" : "\\jpegblip");
  const std::string bytes = PictureBytes(name);
  return text + "\\picwgoal600\\pichgoal400\\bin" + std::to_string(bytes.size()) + " " + bytes + "}";
}

// The box is 700 - 100 = 600 by 450 - 50 = 400 twips, the size that Picture() asks for. The words
// come straight after the number 450, so they have to begin with a backslash. The four closing
// braces end \sv, \sp, \shpinst and \shp.
std::string Floating(std::string_view words, std::u16string_view picture) {
  return R"({\shp{\*\shpinst\shpleft100\shptop50\shpright700\shpbottom450)" + std::string(words) +
         R"({\sp{\sn pib}{\sv )" + Picture(picture) + "}}}}";
}

// Packs styles, lists, fields, notes, floating pictures, sections and tables into one text, so
// that a single round trip covers them together. Raw picture bytes stand in the middle of it, so
// it has to be handled by its length and not as a zero-terminated string.
std::string RichDocument() {
  std::string rtf =
      R"({\rtf1\facingp\hyphauto1\deftab600{\fonttbl{\f0 Times New Roman;}{\f1 Arial;}{\f2\fcharset2 Symbol;}})"
      R"({\colortbl;\red255;\red1\green2\blue3;\red255\green255\blue255;}{\info{\title \u1055 ?t}{\author Moi}{\*\company Nous}})"
      R"({\stylesheet{\f1\fs22{\*\stloverrides\f1\fs22} Normal;}{\s1\sbasedon0\snext0{\*\stloverrides\b\keepn\ls1} heading 1;})"
      R"({\s2\sbasedon0{\*\stloverrides\i\fi-200\li400\tx900\cbpat2\brdrb\brdrs\brdrw10\brsp40} Cit\'e9;})"
      R"({\*\cs9\super\cf1 footnote reference;}}{\*\listtable{\*\listpicture)" +
      Picture(u"rgb8.png") +
      R"(}{\list{\listlevel\levelnfc1\levelstartat4{\leveltext\'02\'00.;}\fi-360\li360\tx500\b})"
      R"({\listlevel\levelnfc4\levelfollow1\levellegal1{\leveltext\'03\'00-\'01;}\li900}\listid1})"
      R"({\list\listsimple{\listlevel\levelnfc23\levelpicture0{\leveltext\'01\'b7;}\f2}\listid2}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})"
      R"(\titlepg{\header En)" +
      Floating(R"(\shpwr3{\sp{\sn fBehindDocument}{\sv 1}})", u"rgb8.png") +
      R"(\par}{\footerf{\field{\*\fldinst PAGE}{\fldrslt 1}}\par\par})"
      R"(\pard\s1\ls1\outlinelevel0\collapsedh\fi-360\li360{\*\bkmkstart Un}Titre{\*\bkmkend Un}\par)"
      R"(\pard\ls1\ilvl1\li900 deux\par\pard\ls2 puce\par)"
      R"(\pard\sl-900\slmult0\dropcapli3\dropcapt2\dxfrtext60\fs90 L\par\pard\fs24\pagebb ettrine\par)"
      R"(\pard\s2\qj\sbauto1\sa120\sl360\slmult1\tqr\tldot\tx3000\brdrt\brdrdb\brdrw7\brdrcf2\brsp60 )"
      R"({\b\uldb\ulc2\cf2\highlight1 a}{\scaps\up6\expndtw-10\charscalex90\chcbpat2\lang1033 b}{\highlight3 c}\~\_\-\tab\line\page)"
      R"({\cs9\super\chftn}{\footnote{\cs9\super\chftn} une\par note\par}{\cs9 (*){\footnote\ftnalt{\cs9 (*)}\plain  fin}})"
      R"({\field{\*\fldinst HYPERLINK "http://a.b"}{\fldrslt x{\field{\*\fldinst PAGEREF Un}{\fldrslt 1}}}}{\xe{mot}}{\field\fldlock{\*\fldinst =1+1}{\fldrslt 2}})"
      R"({\field{\*\fldinst SYMBOL 183 \\f "Symbol"}}{\*\bkmkstart Vide}{\*\bkmkend Vide})" +
      Picture(u"colour.jpg") +
      Floating(R"(\shpwr2\shpwrk1\shpz2{\sp{\sn posrelh}{\sv 1}}{\sp{\sn posh}{\sv 2}})", u"colour.jpg") +
      R"({\field{\*\fldinst HYPERLINK "c.fr"}{\fldrslt )" +
      Floating(R"(\shpwr4\shpz1{\sp{\sn pWrapPolygonVertices}{\sv 8;3;(0,0);(900,0);(0,900)}})", u"rgba8.png") +
      R"(}}\sect\sectd\sbknone\cols2\colno1\colw3571\colsr500\colno2\colw5000\linebetcol\linemod5\pgnlcrm\pgnrestart\pgnstarts3)"
      R"(\pard{\field{\*\fldinst TOC}{\fldrslt t\par}}e\par\trowd\trhdr\trgaph70\trqc\trrh-300\trbrdrt\brdrs\brdrw20\clvmgf\clvertalb)"
      R"(\clbrdrl\brdrs\brdrw30\brdrcf2\clpadl50\clpadfl3\cellx1000\cellx3000\intbl m\cell n\cell\row)"
      R"(\trowd\trgaph70\clvmrg\cellx1000\cellx3000\intbl\cell o\par p\cell\row\pard\par\trowd)";
  // Goes on with the row that the text above opened with its last \trowd. 63 is the largest number
  // of columns Word allows. The fill alternates between colours 2 and 1, so that neighbouring
  // cells differ, and the right edges run from 100 to 6300.
  for (int cell = 1; cell <= 63; cell++)
    rtf += "\\clcbpat" + std::to_string(1 + cell % 2) + "\\cellx" + std::to_string(100 * cell);
  // A loop of its own, because RTF wants the edges of the whole row before the contents of its
  // cells.
  for (int cell = 1; cell <= 63; cell++) rtf += "\\intbl x\\cell";
  return rtf + R"(\row\pard\sect\sectd\sbkodd\lndscpsxn\pgwsxn16838\pghsxn11906{\footer Pied\par}dernier\par})";
}

TEST(DocWriter, ADocumentComesBackTheSame) {
  const auto doc = Load(RichDocument(), dfRTF);
  // These two are set on the document itself instead of through the RTF, with values other than
  // zero, so that losing them would show.
  doc->WritingTarget = {.Value = 500, .Relation = 1, .Kind = 2};
  doc->NoteSeparators = 1;
  // Taken before writing, so that the first comparison below can tell whether WriteBytes changed
  // the document it was given.
  const std::string before = DescribeDocument(*doc);
  const auto again = Load(doc->WriteBytes(dfDOC), dfDOC);
  EXPECT_EQ(FirstDifference(before, DescribeDocument(*doc)), "");
  EXPECT_EQ(FirstDifference(before, DescribeDocument(*again)), "");
  EXPECT_EQ(again->WritingTarget, doc->WritingTarget);
  EXPECT_FALSE(again->LostContent);
  // The second and third writing are compared, so what was read from a DOC must give the same
  // bytes again. EXPECT_TRUE with == keeps a failure from printing two binary files.
  const std::string second = again->WriteBytes(dfDOC);
  EXPECT_TRUE(Load(second, dfDOC)->WriteBytes(dfDOC) == second);
}

// The bookmark opens in front of the break and closes behind it, and an empty paragraph follows.
// The number of paragraphs tells whether that one was swallowed when the break was joined to what
// follows.
TEST(DocWriter, AnEmptyLineBehindAPageBreakWithABookmarkStays) {
  const auto doc = Load(R"({\rtf1 a\par{\*\bkmkstart m}\page{\*\bkmkend m}\par\par b\par})", dfRTF);
  EXPECT_EQ(Load(doc->WriteBytes(dfDOC), dfDOC)->Pars.Count(), doc->Pars.Count());
}

// LibreOffice would widen it, so that text finds room between two such gaps.
TEST(DocWriter, AnEmptyColumnBetweenTwoStaysNarrow) {
  const auto doc =
      Load(R"({\rtf1\trowd\trgaph108\cellx3000\cellx3150\cellx6000\intbl a\cell\cell b\cell\row\pard\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  // The middle column is 150 wide, too little for a gap of 108 on both sides. (150 - 23) / 2 gives
  // 63, or 3F 00 with the low byte first, behind the two bytes of the code. The length 4 is
  // needed, as the literal contains a zero.
  EXPECT_NE(bytes.find(std::string("\x02\x96\x3F\0", 4)), std::string::npos);  // (3150 - 3000 - 23) / 2
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Load(bytes, dfDOC))), "");
}

// Indents and font sizes change with every paragraph, and the bold letter splits each into further
// runs, so neighbours can't share their formats. That is far more than one 512-byte page of
// formats holds, and the runs must still join up from page to page.
TEST(DocWriter, RunsFillManyPagesWithoutGaps) {
  std::string rtf = "{\\rtf1 ";
  for (int i = 1; i <= 400; i++)
    rtf += "\\pard\\li" + std::to_string(i) + "\\fs" + std::to_string(i + 1) + " a{\\b \\u1055 ?}\\par";
  const auto doc = Load(rtf + "}", dfRTF);
  EXPECT_EQ(FirstDifference(DumpDocument(*doc), DumpDocument(*Load(doc->WriteBytes(dfDOC), dfDOC))), "");
}

// Characters of code page 1252, such as œ and €, fit into eight bits; one Cyrillic letter turns
// the whole text into 16 bits.
TEST(DocWriter, TextIsOnePieceOfEightBitsWhereThatHoldsIt) {
  for (const auto& [text, position] :
       {std::pair{u"forêt", 0x40000C00u}, {u"cœur€", 0x40000C00u}, {u"forêtП", 0x600u}}) {
    TDoc doc;
    TDocBuilder(doc).Par(text);
    const std::string bytes = doc.WriteBytes(dfDOC);
    TWordFile file{TCompoundFile(bytes)};
    // One piece takes 1 byte of type, 4 of length, two character positions of 4 and a descriptor
    // of 8, 21 in all. A second piece would add 12.
    EXPECT_EQ(file.Block(PieceTable).Data.size(), 21u);
    // The offset lies 2 bytes into the descriptor: 1 + 4 + 8 + 2 = 15. Bit 30 marks eight-bit text
    // and doubles the offset, so 0x40000C00 means 0xC00 / 2 = 0x600, the same place where the
    // 16-bit text begins.
    EXPECT_EQ(file.Block(PieceTable).Long(15), position);
    file.ReadText();
    EXPECT_EQ(file.Text, text + std::u16string(u"\r"));
  }
}

// Other programs show a mark behind the break as an empty line on the next page.
TEST(DocWriter, ABreakAloneJoinsTheTextBehindIt) {
  // The mark of a paragraph that holds just a break is left out, so "\f\r" and "b\r" become
  // "\fb\r". In front of a table the mark stays, as the third case shows. In the fourth, the
  // second \f is the end of the section.
  const std::pair<std::string, std::u16string_view> cases[] = {
      {R"(a\par\page\par\pard\s1\qc b\par)", u"a\r\fb\r"},
      {R"(\page\par\page\par\par a\par)", u"\f\f\ra\r"},
      {R"(\page\par\trowd\cellx900\intbl a\cell\row\pard b\par)", u"\f\ra\a\ab\r"},
      {R"(\page\par\sect a\par)", u"\f\fa\r"},
      {R"(a\par\pagebb\page\par\pard b\par)", u"a\r\fb\r"},
  };
  for (const auto& [rtf, text] : cases) {
    const auto doc = Load(R"({\rtf1{\stylesheet{\s1\b heading 1;}})" + rtf + "}", dfRTF);
    const std::string bytes = doc->WriteBytes(dfDOC);
    TWordFile file{TCompoundFile(bytes)};
    file.ReadText();
    EXPECT_EQ(file.Text, text) << rtf;
    // Reading has to undo the joining: the break must come back in a paragraph of its own, with
    // the text behind it keeping its style and alignment.
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Load(bytes, dfDOC))), "") << rtf;
  }
}

// The break moves across the paragraph mark to the start of the next paragraph. It stays where it
// is if that paragraph has its own page break before it, or if there is none to take it.
TEST(DocWriter, ABreakBehindTextBeginsTheNextParagraph) {
  const std::pair<std::string, std::u16string_view> cases[] = {
      {R"(a\page\par b\par)", u"a\r\fb\r"},
      {R"(a\page\par\pagebb b\par)", u"a\f\rb\r"},
      {R"(a\page\par)", u"a\f\r"},
  };
  for (const auto& [rtf, text] : cases) {
    const std::string bytes = Load("{\\rtf1 " + rtf + "}", dfRTF)->WriteBytes(dfDOC);
    TWordFile file{TCompoundFile(bytes)};
    file.ReadText();
    EXPECT_EQ(file.Text, text) << rtf;
  }
}

// Others would see the heading's own break as taken back.
TEST(DocWriter, ABreakBeforeAHeadingThatBeginsAPageIsSaidOnce) {
  const std::string bytes = Load(R"({\rtf1 a\par\page\par\pagebb b\par})", dfRTF)->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  EXPECT_EQ(file.Text, u"a\rb\r");
  // Index 1 is "b", so the paragraph that held just the break is gone, and the format alone starts
  // the page.
  EXPECT_EQ(Load(bytes, dfDOC)->Pars[1]->Format[ppPageBreakBefore], 1);
}

// The section's end would stand on a page of its own.
TEST(DocWriter, ABreakAtTheEndOfASectionIsWrittenWhereTheNextOneGoesOn) {
  // Where the next section starts a page anyway, the one \f left is the section's end. In the
  // continuous case there are two, the break and the end, since dropping the break would lose the
  // new page.
  const std::tuple<std::string, TBreakKind, std::u16string_view> cases[] = {
      {R"(a\par\page\sect b\par)", sbNextPage, u"a\r\fb\r"},
      {R"(a\page\sect b\par)", sbOddPage, u"a\fb\r"},
      {R"(\cols2 a\par\page\sect\sectd b\par)", sbContinuous, u"a\r\f\fb\r"},
  };
  for (const auto& [rtf, kind, text] : cases) {
    const auto doc = Load(R"({\rtf1 )" + rtf + "}", dfRTF);
    // Set after loading, so it replaces whatever kind the RTF gave this section.
    doc->Sections[0]->Format.BreakKind = kind;
    const std::string bytes = doc->WriteBytes(dfDOC);
    TWordFile file{TCompoundFile(bytes)};
    file.ReadText();
    EXPECT_EQ(file.Text, text) << rtf;
  }
}

TEST(DocWriter, SaysHowDistancesCountAndWhereNoBorderIs) {
  const auto doc = Load(R"({\rtf1\brdrb\brdrs\brdrw10 a\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  EXPECT_EQ(file.Block(Settings).Data.size(), 544u);
  file.ReadText();
  // The RTF names just a bottom border, yet the top one must be there too, with the value 0 that
  // says there is none. The assertion below keeps the iterator from being read when nothing was
  // found.
  const TSprms sprms = file.ParSprms(0);
  const auto top = std::ranges::find(sprms, sprmPBrc80, &TSprm::Code);
  ASSERT_NE(top, sprms.end());
  EXPECT_EQ(top->Value(), 0u);
}

TEST(DocWriter, ARowThatStaysWholeSaysSoToOldAndNewPrograms) {
  const std::string bytes = Load(R"({\rtf1\trowd\trkeep\cellx900\intbl a\cell\row})", dfRTF)->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // The text is "a", the cell's mark and the row's mark, so position 2 is the row's end, which
  // carries the formats of the row.
  for (const TSprmCode code : {sprmTFCantSplit80, sprmTFCantSplit})
    EXPECT_TRUE(std::ranges::count(file.ParSprms(2), code, &TSprm::Code)) << code;
}

// LibreOffice loses the formats of text whose run goes on to the mark in front of a table.
TEST(DocWriter, TheMarkInFrontOfATableHasARunOfItsOwn) {
  const std::string table = R"(\trowd\cellx2000\intbl\plain c\cell\row)";
  // CharSprms fills in the formats at a position and returns where their run ends. In "ab\r" the
  // text must therefore end at 2 and the mark at 3, even in the first case, where both look alike
  // and could have been one run.
  for (const auto& [text, uniform] : {std::pair{R"(\fs44 ab\par)", true}, {R"(\fs44 a\b b\par)", false}}) {
    // The inner brackets matter: text is a plain pointer, and it must meet the std::string table
    // first, as two pointers can't be added.
    const std::string bytes = Load("{\\rtf1\\pard" + (text + table) + "}", dfRTF)->WriteBytes(dfDOC);
    TWordFile file{TCompoundFile(bytes)};
    file.ReadText();
    TSprms ofText, ofMark;
    EXPECT_EQ(file.CharSprms(1, ofText), 2u) << text;
    EXPECT_EQ(file.CharSprms(2, ofMark), 3u) << text;
    EXPECT_EQ(ofMark.empty(), !uniform) << text;
  }
}

// Nor does it keep those of a run that reaches from one section into another.
TEST(DocWriter, TheMarkBetweenSectionsHasARunOfItsOwn) {
  // The text is "ab\fcd\r". Position 2 is the section's mark, which has the same size as "ab" but
  // must still begin a new run there.
  const std::string bytes = Load(R"({\rtf1\pard\fs44 ab\sect\sbknone cd\par})", dfRTF)->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  TSprms sprms;
  EXPECT_EQ(file.CharSprms(0, sprms), 2u);
  EXPECT_EQ(file.CharSprms(2, sprms), 3u);
}

// LibreOffice loses such a break, unless there is text before.
TEST(DocWriter, AColumnBreakThatBeginsASectionHasTextForOthers) {
  const auto doc = Load(R"({\rtf1 a\sect\sbknone\cols2\column b\par\column c\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // The 0x1F is an optional hyphen, which normally doesn't show, put in before the column break
  // (0x0E) that opens the section. The later break follows text and gets none. Reading drops the
  // hyphen again, or the descriptions would differ. The literal is split because "b" and "c" would
  // count as hex digits of \x0E.
  EXPECT_EQ(file.Text,
            u"a\f\x1F\x0E"
            u"b\r\x0E"
            u"c\r");
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Load(bytes, dfDOC))), "");
}

// Other programs number headings apart from what names the same list once more.
TEST(DocWriter, AStyleInheritsItsPlaceInAListAsItsParagraphsDo) {
  const auto doc = Load(R"({\rtf1{\stylesheet{\s1\ls1 heading 1;}{\s2\sbasedon1\ls1 Deux;}})"
                        R"({\*\listtable{\list{\listlevel{\leveltext\'02\'00.;}}\listid1}})"
                        R"({\*\listoverridetable{\listoverride\listid1\ls1}}\s1\ls1 a\par\s2\ls1 b\par})",
                        dfRTF);
  // The bytes as they would stand in the style sheet: the code for the list, then list number 1.
  const std::string bytes = doc->WriteBytes(dfDOC), list = TByteWriter().Word(sprmPIlfo).Word(1).Data;
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // Position 2 is the "b" of "a\rb\r". Its list is the one its style already has, so the paragraph
  // doesn't repeat it.
  EXPECT_EQ(std::ranges::count(file.ParSprms(2), sprmPIlfo, &TSprm::Code), 0);
  const std::string_view sheet = file.Block(StyleSheet).Data;
  // First and last place agree if the list is named once, by the base style and not again by the
  // one built on it. They would also agree if it were missing, which the next check rules out.
  EXPECT_EQ(sheet.find(list), sheet.rfind(list));
  EXPECT_NE(sheet.find(list), sheet.npos);
}

TEST(DocWriter, DatesAreKeptToTheMinute) {
  const TDateTime date = SystemTimeToDateTime({.wYear = 2024, .wMonth = 3, .wDay = 5, .wHour = 14, .wMinute = 7});
  // From the lowest bit: minute 7 in 6 bits, hour 14 in 5, day 5 in 5, month 3 in 4, and year 2024
  // - 1900 = 124 in 9. That is 7 + (14 << 6) + (5 << 11) + (3 << 16) + (124 << 20). The weekday
  // bits on top stay 0, though this was a Tuesday.
  EXPECT_EQ(DateTimeToDttm(date), 0x07C32B87u);
  EXPECT_EQ(DttmToDateTime(0x07C32B87), date);
  EXPECT_EQ(DateTimeToDttm(0), 0u);
}

TEST(DocWriter, HugePicturesAreScaledRulesStayRulesAndMetafilesVectors) {
  TDoc doc;
  TDocBuilder builder(doc);
  TShape *huge = builder.Shape(0, 0), *rule = builder.Shape(9000, 30), *drawn = builder.Shape(0, 0);
  builder.Par();
  // An assertion, as the checks below read the pictures' data and would fail without them.
  ASSERT_TRUE(SetPicture(*huge, PictureBytes(u"rgb8.png")) && SetPicture(*drawn, PictureBytes(u"vector.emf")));
  huge->Props.NaturalWidth = 63360;
  huge->Props.NaturalHeight = 31680;
  rule->Props.SetProp(spRulePercent, 500);
  rule->Props.SetProp(spFillColor, 0x123456);
  InitHorizRuleProps(rule->Props);
  const std::string bytes = doc.WriteBytes(dfDOC);
  const TWordFile file{TCompoundFile(bytes)};
  // The two sizes share 32 bits, width in the low half and height in the high one. 63360 by 31680
  // is written as half of that, and the scale of 2000 thousandths in the next check doubles it
  // again.
  EXPECT_EQ(file.Data.Long(0x1C), 31680u | 15840u << 16);
  EXPECT_EQ(file.Data.Long(0x20), 2000u | 2000u << 16);
  const auto again = Load(bytes, dfDOC);
  ASSERT_EQ(again->Shapes.Count(), 3);
  EXPECT_EQ(again->Shapes[0]->GetSize().cx, 63360);
  EXPECT_EQ(again->Shapes[1]->Props, rule->Props);
  // The same bytes back mean that the metafile was stored as it is and not drawn into a bitmap.
  EXPECT_EQ(again->Shapes[2]->Graphic->ReadData(), drawn->Graphic->ReadData());
  EXPECT_FALSE(again->LostContent);

  // 1984 is no whole number of thousandths, neither of the natural width 63360 (31.3) nor of its
  // half (62.6). The shown size must come back exactly all the same, without rounding.
  SetShownSize(huge->Props, 1984, 992);
  EXPECT_EQ(Load(doc.WriteBytes(dfDOC), dfDOC)->Shapes[0]->GetSize(), (SIZE{1984, 992}));
}

// The mark is a SYMBOL field instead of an automatic number, and stands both in the text and at
// the start of the note. Both have to be recognised as the note's mark.
TEST(DocWriter, ASymbolIsTheMarkOfANote) {
  const auto doc = Load(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Symbol;}}{\stylesheet{\*\cs9\super footnote reference;}})"
      R"(a{\cs9{\field{\*\fldinst SYMBOL 42 \\f "Symbol"}}{\footnote\plain{\cs9{\field{\*\fldinst SYMBOL 42 \\f "Symbol"}}} n}} b\par})",
      dfRTF);
  const auto again = Load(doc->WriteBytes(dfDOC), dfDOC);
  ASSERT_EQ(again->Pars.Count(), 2);
  EXPECT_EQ(again->Pars[1]->GetText(), doc->Pars[1]->GetText());
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*again)), "");
  EXPECT_FALSE(again->LostContent);
}

// The note opens with an empty paragraph and has its number in the second, so the number can't be
// assumed to be the note's first character.
TEST(DocWriter, ANoteMayHaveItsNumberInALaterParagraph) {
  const auto doc = Load(R"({\rtf1 a{\super\chftn}{\footnote\par{\super\chftn} b} c\par})", dfRTF);
  const auto again = Load(doc->WriteBytes(dfDOC), dfDOC);
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*again)), "");
}

// What a section inherits is written again behind one that began in the middle of a page, and read as inherited.
TEST(DocWriter, HeadersBehindAContinuousSection) {
  const auto doc =
      Load(R"({\rtf1{\header Haut\par}a\sect\sectd\sbknone b\sect\sectd\sbkpage c\sect\sectd\sbkpage d\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // The first \r is the header's own mark, the second closes the stored text. Headers that a
  // section merely inherits take up no text, so the two copies stand side by side.
  EXPECT_NE(file.Text.find(u"Haut\r\rHaut\r\r"), std::u16string::npos);
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Load(bytes, dfDOC))), "");
}

TEST(DocWriter, TheFirstSectionBeginsOnPageOne) {
  const auto doc = Load(R"({\rtf1 a\sect\sectd\sbkeven b\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC), evenPage("\x09\x30\x03");
  const size_t found = bytes.find(evenPage);
  EXPECT_NE(found, bytes.npos);
  // The bytes must occur a single time, for one section of the two. The search goes on one byte
  // behind the first find.
  EXPECT_EQ(bytes.find(evenPage, found + 1), bytes.npos);
}

// Else LibreOffice forgets how the text above looks, and doesn't balance its columns.
TEST(DocWriter, ASectionEndsWithItsTextAndTheLookOfThat) {
  const auto doc = Load(R"({\rtf1\cols2\qr a\par\pard\sect\sectd\sbknone b\par})", dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // The RTF has an empty left-aligned paragraph between "a" and the section's end. Neither its
  // mark nor that of "a" is written: the section's \f ends the paragraph of "a", which therefore
  // has to keep its right alignment.
  EXPECT_TRUE(file.Text.starts_with(u"a\fb"));
  EXPECT_EQ(Load(bytes, dfDOC)->Pars[0]->Format[ppAlignment], paRight);
}

// Else LibreOffice shows the text before an index without its columns.
TEST(DocWriter, AnIndexBeginsWithinItsColumns) {
  const auto doc = Load(
      R"({\rtf1\cols2 a\par{\field{\*\fldinst INDEX \\c "3"}{\fldrslt \sect\sectd\sbknone\cols3 a, 1\sect}}\sectd\sbknone\cols2 b\par})",
      dfRTF);
  const std::string bytes = doc->WriteBytes(dfDOC);
  TWordFile file{TCompoundFile(bytes)};
  file.ReadText();
  // In the RTF the field opens before the \sect that starts the three columns. In the file its
  // opening character 0x13 comes directly behind the section's end, and reading has to put it back
  // where it was.
  EXPECT_NE(file.Text.find(u"\f\x13 INDEX"), std::u16string::npos);
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Load(bytes, dfDOC))), "");
}

TEST(DocWriter, ASelectionOfSeveralRanges) {
  const auto doc = Load(R"({\rtf1 un {\b deux} trois\par quatre\chftn{\footnote\chftn note}\par})", dfRTF);
  // Characters 3 up to but not including 7 of "un deux trois" are "deux". The second range is the
  // whole next paragraph.
  TCompoundFragment ranges = MakeParFragment(0, 3, 7);
  ranges.Add(doc->GetParRange(1));
  const auto part = Load(doc->WriteDocument({.Format = dfDOC, .Range = ranges}), dfDOC);
  ASSERT_EQ(part->Pars.Count(), 3);
  // "deux" gets a paragraph mark (\2) though the range ended before one. The note lies in neither
  // range, but comes along as the third paragraph because its reference (\x10) is in the second.
  EXPECT_EQ(part->Pars[0]->GetText() + part->Pars[1]->GetText() + part->Pars[2]->GetText(),
            u"deux\2quatre\x10\2\x10note\2");
  EXPECT_EQ(part->Pars[0]->GetPlainFormat(1)[cpBold], 1);
}

}  // namespace
}  // namespace worddoc
