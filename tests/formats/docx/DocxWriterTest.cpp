// What is written into DOCX files, and that it comes back.
#include <gtest/gtest.h>

#include <regex>

#include "document/model/FieldTypes.h"
#include "editing/text/PictureRoom.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "tests/formats/Outline.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/Packages.h"

namespace {

constexpr std::string_view Rich =
    R"({\rtf1\ansi\deflang1036{\fonttbl{\f0 Arial;}}{\colortbl;\red255\green0\blue0;\red1\green2\blue3;}
{\stylesheet{\f0 Normal;}{\s1\sbasedon0\snext0\b\tx500\ls1{\*\keycode\ctrl K} Mon style;}{\s2\sbasedon0\i Monstyle;}}
{\*\listtable{\list{\listlevel\levelnfc1\levelstartat3{\leveltext\'02\'00.;}\fi-360\li720}\listid1}}
{\*\listoverridetable{\listoverride\listid1\ls1}}{\info{\title Un <titre>}\wrttarg500\wrttargtype1}
{\header\pard haut {\field\fldlock{\*\fldinst PAGE}{\fldrslt 1}}\par}{\footer\pard\par}
\pard\s1\b\tx500\fi-360\li720\ls1 \u-10179?\u-8704? {\highlight1\uldb\ulc2 a\tab b}{\chcbpat2\up6  c\~}\par
\pard\plain\s2\i\brdrt\brdrs\brdrw10\sl-300\sbauto1 {\*\bkmkstart x}note{\super\chftn}{\footnote\pard\plain{\super\chftn} un\par deux\par}\par{\*\bkmkend x}
\pard\plain\dropcapli3\dropcapt1 L\par\pard\fi-300\li600 ettrine\sect\sectd\sbknone\cols2\lndscpsxn
\trowd\trhdr\clvmgf\clcbpat1\cellx2000\cellx4000\pard\intbl a\cell b\cell\row
\trowd\clvmrg\cellx2000\clbrdrb\brdrs\brdrw20\cellx3000\cellx5000\pard\intbl\cell c\cell d\cell\row
\pard {\field{\*\fldinst HYPERLINK "http://a.fr/?a&b"}{\fldrslt lien}}\page fin\par})";

// DescribeDocument turns a document into text, so two documents can be compared as strings.
// FirstDifference gives an empty string when they agree, and otherwise a failed test shows where
// they part.
TEST(DocxWriter, ADocumentComesBackAndStaysAsItWas) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(Rich));
  // The description has to be taken before writing, because the next line uses it to check that
  // WriteBytes leaves the document in memory as it was.
  const std::string before = DescribeDocument(doc), bytes = doc.WriteBytes(dfDOCX);
  EXPECT_EQ(DescribeDocument(doc), before);
  ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
  EXPECT_EQ(FirstDifference(before, DescribeDocument(again)), "");
  EXPECT_FALSE(again.LostContent);
  EXPECT_NE(again.Styles[1]->HotKey, 0u);
  EXPECT_EQ(again.WritingTarget.Value, 500);

  // The round trip alone would not notice a mistake that the writer and the reader share, so the
  // XML itself is searched as well.
  TEntries parts = Unzipped(bytes);
  for (const std::string_view text : {"😀", "<w:top w:val=\"single\" w:sz=\"4\"", "<w:position w:val=\"6\"/>",
                                      "<w:shd w:val=\"clear\" w:fill=\"010203\"/>", "w:gutter=\"0\"",
                                      "<w:pPr><w:pStyle w:val=\"Monstyle\"/><w:numPr>", "<w:pStyle w:val=\"Style0\"/>",
                                      "<w:gridSpan w:val=\"2\"/>", "<w:highlight w:val=\"none\"/>"}) {
    // The text sought is added to the message, since all the strings share this one check.
    EXPECT_NE(parts["word/document.xml"].find(text), std::string::npos) << text;
  }
}

// Both times are the same, as in a file that has never been saved before, and the time of the last
// change must be written all the same.
TEST(DocxWriter, ANewFileSaysWhenItWasSaved) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  doc.Props.Auto.Created = doc.Props.Auto.LastSaved = 46000;
  const std::string core = Unzipped(doc.WriteBytes(dfDOCX)).at("docProps/core.xml");
  EXPECT_NE(core.find("<dcterms:modified"), std::string::npos) << core;
}

TEST(DocxWriter, TheEndingSaysWhatKindOfFileItIs) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  // The document and the format stay the same in all four rounds, so the content type can depend
  // on the file name alone. One ending is in capitals, because case must not matter.
  for (const auto& [name, type] : {std::pair(u"a.docx", "wordprocessingml.document.main"),
                                   {u"a.DOTX", "wordprocessingml.template.main"},
                                   {u"a.docm", "document.macroEnabled.main"},
                                   {u"a.dotm", "template.macroEnabledTemplate.main"}}) {
    const std::string bytes = doc.WriteDocument({.Format = dfDOCX, .FileName = name});
    EXPECT_NE(Unzipped(bytes)["[Content_Types].xml"].find(type), std::string::npos) << type;
    // The kind found from the bytes and the kind found from the name have to agree: templates and
    // files with macros count as dfDOCX too.
    EXPECT_EQ(DetectFormat(bytes), dfDOCX);
    EXPECT_EQ(FormatByName(name), dfDOCX);
  }
}

TEST(DocxWriter, WhatOthersLeftInTheFileComesBack) {
  TDoc doc, back;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\field{\*\fldinst DOCPROPERTY nombre}{\fldrslt 1}}\par})"));
  // The first value looks like markup and has to be escaped in the XML to come back as text. The
  // second is a number, and its type must be kept with it, or it would come back as a string.
  doc.FileProperties = {{u"ZOTERO_PREF_1", u"<style/>", "vt:lpwstr"}, {u"Nombre", u"3", "vt:i4"}};
  ASSERT_TRUE(back.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  ASSERT_EQ(back.FileProperties.size(), 2u);
  EXPECT_EQ(back.FileProperties[0].Text, u"<style/>");
  EXPECT_EQ(back.FileProperties[1].Type, "vt:i4");
  EXPECT_EQ(back.FileProperties[1].Text, u"3");
}

// The second caption shows its number, the third another one.
TEST(DocxWriter, ACorrectedNumberIsLockedOnlyWhenOthersWouldChangeIt) {
  // Each caption is locked in the source. A lock that is missing after the round trip was
  // therefore left out on purpose, because counting gives the same number.
  const auto caption = [](const std::string& number) {
    return R"({\field\fldlock{\*\fldinst SEQ Figure}{\fldrslt )" + number + R"(}}\par )";
  };
  TDoc doc, back;
  // Counting gives 1, 2, 3 while the captions show 1, 2, 7. The first two need no lock; the third
  // would turn into 3 at the next update elsewhere.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + caption("1") + caption("2") + caption("7") + "}"));
  ASSERT_TRUE(back.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  back.UpdateFieldIndex();
  ASSERT_EQ(back.Fields.Count(), 3);
  // The index i is also the place of the caption in the text, so the lock is expected at 2 and
  // nowhere else.
  for (int i = 0; i < 3; i++) EXPECT_EQ((back.Fields[i]->Flags & ffLocked) != 0, i == 2) << i;
}

// Others would put a break alone on a page of its own.
TEST(DocxWriter, ABreakBehindAFullPageBelongsToTheNextParagraph) {
  // The page leaves 3200 - 400 - 400 = 2400 twips for text and a line is exactly 240 high, so ten
  // lines fill it and five leave room for the line with the break.
  for (const bool isFull : {true, false}) {
    TDoc doc;
    const std::string line = "\\sl-240\\slmult0 a\\par ";
    std::string text = R"({\rtf1\paperw8000\paperh3200\margt400\margb400\margl400\margr400 )";
    for (int i = 0; i < (isFull ? 10 : 5); i++) text += line;
    ASSERT_TRUE(doc.LoadBytes(text + R"(\page\par b\par})"));
    doc.PaginateAll();
    // Two pages in both cases: here the break behind the tenth line does not get a page to itself.
    // That is the layout the file has to reproduce in other programs.
    ASSERT_EQ(doc.PageCount(), 2);
    TDoc back;
    ASSERT_TRUE(back.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
    const int last = back.GetStoryEnd(stMainText);
    // With ten lines the paragraph of the break is gone and "b" follows the lines directly, at
    // index 10. With five lines it stays, at index 5, and "b" is at index 6.
    EXPECT_EQ(last, isFull ? 10 : 6);
    // The break that was dropped must live on as a property of "b", or the second page would be
    // lost. Where the break was kept, the property would add another page.
    EXPECT_EQ(back.Pars[last]->Format[ppPageBreakBefore], isFull);
  }
}

// LibreOffice hides what stands there, unless the file keeps to the former rules.
TEST(DocxWriter, TextBehindTheRightIndentIsSeenByOthers) {
  // The text area is 11906 - 2 * 1417 = 9072 twips wide, and the right indent of 1134 ends the
  // lines at 7938. A tab at 9000 lies behind that, so the file asks for the rules of mode 14. A
  // tab at 7000, or none at all, leaves it at 15.
  for (const auto& [tab, mode] : {std::pair("\\tqr\\tx9000", "14"), {"\\tqr\\tx7000", "15"}, {"", "15"}}) {
    TDoc doc;
    // The space in front of "Soupe" ends the last control word, whichever it is, and does not
    // become part of the text.
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\paperw11906\\margl1417\\margr1417\\pard\\ri1134" + std::string(tab) +
                              " Soupe\\tab 11,00\\par}"));
    doc.PaginateAll();
    const std::string settings = Unzipped(doc.WriteBytes(dfDOCX)).at("word/settings.xml");
    EXPECT_NE(settings.find("w:val=\"" + std::string(mode) + "\""), std::string::npos) << tab;
  }
}

// LibreOffice would give what follows it the look of what stands in front.
TEST(DocxWriter, TheTextOfAFormIsKnownAsSuch) {
  TDoc doc, back;
  // Bold text stands in front of the field and plain text behind it, so a look that spreads from
  // one to the other would show in the comparison below.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 {\b Nom :} {\field{\*\fldinst FORMTEXT}{\fldrslt a}}, fin\par})"));
  const std::string bytes = doc.WriteBytes(dfDOCX);
  EXPECT_NE(Unzipped(bytes).at("word/document.xml").find("<w:ffData><w:textInput/></w:ffData>"), std::string::npos);
  ASSERT_TRUE(back.LoadBytes(bytes, dfDOCX));
  EXPECT_FALSE(back.LostContent);
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(back)), "");
}

// The two shapes have the same picture data but are separate objects in the text. The data is
// shared in the package, while the identifiers of the drawings must differ.
TEST(DocxWriter, EqualPicturesAreStoredOnceAndEachHasItsId) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  for (int i = 0; i < 2; i++) {
    TShape* shape = doc.CreatePictureShape(Fixture("pictures/rgb8.png"));
    // 1440 twips at 50 percent are 720 twips, or half an inch. DrawingML counts 914400 units to
    // the inch, hence the 457200 sought below.
    shape->Props.NaturalWidth = 1440;
    shape->Props.ScaleX = 50;
    doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
  }
  const std::string bytes = doc.WriteBytes(dfDOCX);
  TEntries parts = Unzipped(bytes);
  // A second image part would mean that the same bytes had been stored again for the second shape.
  EXPECT_TRUE(parts.contains("word/media/image1.png") && !parts.contains("word/media/image2.png"));
  for (const std::string_view text : {"cx=\"457200\"", "<wp:docPr id=\"1\"", "<wp:docPr id=\"2\""}) {
    EXPECT_NE(parts["word/document.xml"].find(text), std::string::npos) << text;
  }
  ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
  EXPECT_EQ(again.Shapes[1]->GetSize().cx, 720);
}

// The file has to carry the natural size of a picture besides the size shown. Without it, a
// picture once made smaller could not grow again after loading.
TEST(DocxWriter, APictureThatWasShrunkIntoItsColumnGrowsWithIt) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw3000\margl1000\margr1000 a\par})"));
  TShape* shape = doc.CreatePictureShape(Fixture("pictures/rgb8.png"));
  shape->Props.NaturalWidth = shape->Props.NaturalHeight = 1600;
  // The column is 3000 - 2 * 1000 = 1000 twips wide, so the picture of 1600 is reduced to 1000
  // before it is put into the text.
  FitNewPicture(*shape, GetPictureRoom(doc, 0));
  doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  // A small tolerance is allowed, as the size goes through a scale and through the units of the
  // file.
  EXPECT_NEAR(again.Shapes[0]->GetSize().cx, 1000, 10);
  again.PaginateAll();
  // The columns must be noted before the page is made wider, because FitPictures is given the old
  // ones to judge the pictures by.
  const TPictureColumns before = GetPictureColumns(again, 0, 0);
  again.Sections[0]->PageSetup.Width = 5000;
  FitPictures(again, before);
  // The new column has 5000 - 2000 = 3000 twips, but the picture stops at its natural 1600 and is
  // not stretched to fill it.
  EXPECT_NEAR(again.Shapes[0]->GetSize().cx, 1600, 20);
}

// There are two cases here: a symbol in running text, and a symbol as the mark of a footnote,
// which stands in the main text and again in the note.
TEST(DocxWriter, ASymbolIsWrittenOnceAndStaysAField) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Symbol;}}{\stylesheet{\*\cs9\super footnote reference;}})"
      R"(111 {\field{\*\fldinst SYMBOL 109 \\f "Symbol"}}g{\cs9{\field{\*\fldinst SYMBOL 42 \\f "Symbol"}})"
      R"({\footnote\plain{\cs9{\field{\*\fldinst SYMBOL 42 \\f "Symbol"}}} n}}\par})"));
  const std::string bytes = doc.WriteBytes(dfDOCX), text = Unzipped(bytes)["word/document.xml"];
  // 109 is 6D in hexadecimal, and symbol fonts have their characters from F000 on, hence F06D. The
  // tag is not closed at once, unlike those of plain symbols in the next test, so something that
  // belongs to the field can stand inside.
  EXPECT_NE(text.find("<w:sym w:font=\"Symbol\" w:char=\"F06D\">"), std::string::npos) << text;
  // The field code must not be written beside the symbol, or other programs would meet the
  // character twice.
  EXPECT_EQ(text.find("fldChar"), std::string::npos);
  ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
}

// Other programs show a plain letter for what is only a letter in a symbol font. The last two would be taken for a
// no-break space and an optional hyphen.
TEST(DocxWriter, TheLettersOfSymbolFontsAreSymbolsWhateverTheyComeFrom) {
  TDoc doc;
  // The byte A8 stands once in Arial, where it is a diaeresis, and once in Wingdings, where it is
  // a picture. The final \~ is a real no-break space even within the Symbol font, and must not
  // become a symbol.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}{\f2\fcharset2 Symbol;}})"
                            R"(\'a8{\f1 \'a8 \'fe}{\f2\'a0\'ad\~}\par})"));
  for (const TDocFormat format : {dfDOCX, dfDOC, dfRTF}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
    // The XML is made from the document that was read back, so a character that lost its kind on
    // the way through DOC or RTF shows up here too.
    const std::string text = Unzipped(again.WriteBytes(dfDOCX))["word/document.xml"];
    for (const std::string_view part :
         {"<w:t>¨</w:t>", "\"Wingdings\" w:char=\"F0A8\"/><w:t xml:space=\"preserve\"> </w:t><w:sym",
          "\"Symbol\" w:char=\"F0A0\"/><w:sym w:font=\"Symbol\" w:char=\"F0AD\"/><w:t>\u00A0</w:t>"}) {
      EXPECT_NE(text.find(part), std::string::npos) << part << "\n" << text;
    }
  }
}

// LibreOffice 7.4 crashes on an index of one type that has headings or runs on; of an RTF file it loses the headers.
// Other programs show nothing else of it.
TEST(DocxWriter, TheTextOfAButtonGoesIntoItsCode) {
  // The button shows its result in this program, while others show the text in its code. The first
  // button has a label, [Poids], which gives way to [82 kg]; the second has none, so its result is
  // added behind the target m.
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\field{\*\fldinst MACROBUTTON NoMacro [Poids]}{\fldrslt [82 kg]}}{\field{\*\fldinst GOTOBUTTON m}{\fldrslt p. 3}}\par})"));
  for (const TDocFormat format : {dfDOCX, dfDOC, dfRTF}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    again.UpdateFieldIndex();
    ASSERT_EQ(again.Fields.Count(), 2);
    EXPECT_EQ(again.Fields[0]->Code, u"MACROBUTTON NoMacro [82 kg]");
    EXPECT_EQ(again.Fields[1]->Code, u"GOTOBUTTON m p. 3");
  }
}

// The index is written with two codes: the full one, from which this program restores the field,
// and a shorter one for others, without \\h and \\r.
TEST(DocxWriter, AnIndexOfOneTypeHasASimplerCodeForOtherPrograms) {
  TDoc doc, again, fromRtf;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\field{\*\fldinst INDEX \\h "A" \\r \\z "1036" \\f "n"}{\fldrslt A\par b, 1\par}}\pard c\par})"));
  const std::string bytes = doc.WriteBytes(dfDOCX), text = Unzipped(bytes)["word/document.xml"];
  // If the fallback is missing, find gives npos, which substr would answer with an exception.
  // Limiting it to the length gives an empty string, so the check fails and prints the text.
  const size_t fallback = std::min(text.find("<mc:Fallback>"), text.size());
  EXPECT_TRUE(text.substr(fallback).starts_with(
      R"(<mc:Fallback><w:instrText xml:space="preserve"> INDEX \z "1036" \f "n" </w:instrText>)"))
      << text;
  ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");

  const std::string rtf = doc.WriteBytes(dfRTF);
  // RTF readers take their code from \fldinst, so the short one stands there. The comparison below
  // still demands the full code, which must therefore be kept elsewhere in the file.
  EXPECT_NE(rtf.find(R"({\*\fldinst{ INDEX \\z "1036" \\f "n" }})"), std::string::npos) << rtf;
  ASSERT_TRUE(fromRtf.LoadBytes(rtf));
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(fromRtf)), "");
}

// Else LibreOffice loses the page on which the title of the index stands, and its columns.
TEST(DocxWriter, AnIndexStandsBetweenItsBreaks) {
  // The title may be absent, may share its paragraph with the start of the index, or may have a
  // paragraph of its own. The place of the first break differs each time.
  for (const char* title : {"", "Index", "Index\\par"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        std::string(R"({\rtf1\cols2 a\sect )") + title +
        R"({\field{\*\fldinst INDEX \\c "3"}{\fldrslt \sect\sectd\sbknone\cols3 a, 1\par b, 1\sect}}\sectd\sbknone c\par})"));
    for (const TDocFormat format : {dfDOCX, dfRTF}) {
      const std::string bytes = doc.WriteBytes(format);
      const std::string text = format == dfRTF ? bytes : Unzipped(bytes)["word/document.xml"];
      const size_t entry = text.find("a, 1"), last = text.find("b, 1");
      const std::string_view start = format == dfRTF ? "\\sect\\" : "<w:p>";  // behind the break
      const std::string_view end = format == dfRTF ? "}}\\sect\\" : "\"end\"/></w:r></w:p>";
      // Searching backwards from the first entry, the field code must come later than the last
      // break. The field then begins behind the break, right at its entries, although in the
      // document the break is part of the field.
      EXPECT_LT(text.rfind(start, entry), text.rfind("INDEX", entry)) << text;
      // The same at the other end: the field must be closed before the next break or paragraph
      // begins. If the closing text is not found, npos makes the comparison fail.
      EXPECT_LT(text.find(end, last), text.find(start, last)) << text;
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(bytes, format));
      // Reading has to undo the shift and take the breaks into the field again, or the two
      // descriptions would differ.
      EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
    }
  }
}

// Else its next update would add others.
TEST(DocxWriter, AnIndexThatEndsWithAnEmptyLineKeepsItsBreaks) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 a{\field{\*\fldinst INDEX \\c "3"}{\fldrslt \sect\sectd\sbknone\cols3 a, 1\par\sect}}\sectd\sbknone c\par})"));
  for (const TDocFormat format : {dfDOCX, dfRTF}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    const TField& index = *again.CollectFields(again.GetMainTextRange(), fkField, ftIndex)[0];
    // The field begins behind "a" in paragraph 0, with the first break, and goes to the end of
    // paragraph 2, the empty line that carries the second break. Were that line left outside, the
    // closing break would be lost to the field.
    EXPECT_EQ(again.GetFieldRange(index), (TFragment{{0, 1}, again.GetParEndPos(2)}));
  }
}

TEST(DocxWriter, TwoIndexesWithOneBreakBetweenThemKeepTheirEntries) {
  TDoc doc;
  // The breaks stand outside the fields here, and a single one serves as the end of the first
  // index and the start of the second.
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 a\par\sect\sectd\sbknone\cols2{\field{\*\fldinst INDEX \\c 2}{\fldrslt b, 1}})"
      R"(\sect\sectd\sbknone\cols2{\field{\*\fldinst INDEX \\c 2}{\fldrslt c, 1}}\sect\sectd\sbknone d\par})"));
  for (const TDocFormat format : {dfDOCX, dfRTF}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    const TField& second = *again.CollectFields(again.GetMainTextRange(), fkField, ftIndex)[1];
    // Paragraph 2 is "b, 1", four characters long, so the range begins right behind them with the
    // shared break. It ends with the break behind "c, 1".
    EXPECT_EQ(again.GetFieldRange(second), (TFragment{{2, 4}, again.GetParEndPos(3)}));  // with its breaks
  }
}

// LibreOffice loses a break at the start of a paragraph when a field follows.
TEST(DocxWriter, SomethingStandsBetweenABreakAndAField) {
  TDoc doc;
  // Four breaks, of which two need help: the one before the entry for b, and the page break before
  // the PAGE field, where a bookmark in between does not count as content. In the third case the
  // letter c already follows the break, and in the fourth the break is not at the start of its
  // paragraph.
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1 a\par\column{\xe{b}}b\par\page{\*\bkmkstart x}{\field{\*\fldinst PAGE}{\fldrslt 2}})"
                    R"({\*\bkmkend x}\par\column c{\xe{c}}\par d\column{\xe{e}}e\par})"));
  for (const TDocFormat format : {dfDOCX, dfRTF}) {
    const std::string bytes = doc.WriteBytes(format);
    const std::string text = format == dfRTF ? bytes : Unzipped(bytes)["word/document.xml"];
    // An optional hyphen does the job, as it is invisible unless a line breaks there.
    const std::string_view hyphen = format == dfRTF ? "\\-" : "<w:softHyphen/>";
    size_t count = 0;
    for (size_t at = 0; (at = text.find(hyphen, at)) != text.npos; at++) count++;
    EXPECT_EQ(count, 2u) << text;
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(bytes, format));
    // The hyphens are for others and have to vanish on loading, or they would pile up in the text
    // with each save.
    EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
  }
}

// It takes them for one.
TEST(DocxWriter, SomethingStandsBetweenTwoPageBreaks) {
  TDoc doc, again;
  // Breaks in a row occur both behind text and in a paragraph that holds nothing else.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\page\page\page b\par\page\page\par c\par})"));
  const std::string bytes = doc.WriteBytes(dfDOCX), text = Unzipped(bytes)["word/document.xml"];
  EXPECT_EQ(text.find(R"(<w:br w:type="page"/><w:br)"), text.npos) << text;
  ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
  EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
}

TEST(DocxWriter, TheBookmarkOfANoteEnclosesItsReference) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a{\super\chftn}{\footnote{\super\chftn} n}\par})"));
  const TField* reference = doc.FindMarkOfKind({0, 1}, fkNoteRef);
  // The bookmark is put exactly around the mark of the note. The two belong at the same place in
  // the text, so the order in which they are written decides whether the bookmark still encloses
  // anything.
  doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, u"x"), doc.GetFieldRange(*reference));
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX))["word/document.xml"];
  EXPECT_LT(text.find("<w:bookmarkStart"), text.find("<w:footnoteReference")) << text;
  EXPECT_GT(text.find("<w:bookmarkEnd"), text.find("<w:footnoteReference")) << text;
}

TEST(DocxWriter, TheBookmarkOfATableEndsWithIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 a\par\trowd\cellx900\intbl b\cell\row\trowd\cellx900\intbl c\cell\row\pard d\par e\par})"));
  // The end of a row is a paragraph too: "b" is 1, its row end 2, "c" 3, its row end 4 and "d" 5.
  // The range thus ends at the very start of "d", directly behind the table.
  const TFragment table = MakeFragment(1, 0, 5, 0);
  doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, u"x"), table);
  for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    const TFragment found = again.GetFieldRange(*again.Fields[0]);
    EXPECT_EQ(found.Start, table.Start) << format;
    // The end may move back into the last row end, paragraph 4, as not every format need give the
    // same position there, but it must not reach into "d".
    EXPECT_LE(found.End, table.End) << format;
    EXPECT_GE(found.End.Par, 4) << format;
  }
}

// In other programs it would take its whole row to the next page. It is a heading again when it comes back.
TEST(DocxWriter, AHeadingInACellKeepsWithNothingUnlessItsRowDoes) {
  TDoc doc;
  // Four cases: "a" keeps but "b" in the same row does not; "c" is all its row has; "d" stands
  // outside a table; "f" is a heading whose row also holds "g".
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{\s1\keepn heading 1;}}\trowd\cellx900\intbl\keepn a\par\pard\intbl b\cell\row)"
      R"(\trowd\cellx900\pard\intbl\keepn c\cell\row\pard\keepn d\par\pard e\par)"
      R"(\trowd\cellx900\intbl\s1\keepn f\par\pard\intbl g\cell\row\pard h\par})"));
  for (const TDocFormat format : {dfDOCX, dfDOC}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteDocument({.Format = format, .ToMemory = false}), format));
    std::string kept;
    for (int par = 0; par < again.Pars.Count(); par++) kept += again.Pars[par]->Format[ppKeepWithNext] == 1 ? '1' : '0';
    // There are 11 paragraphs, row ends included. "c" (3) and "d" (5) keep as before, "a" (0)
    // loses it, and the heading "f" (7) has it again after loading.
    EXPECT_EQ(kept, "00010101000") << format;
  }
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX))["word/document.xml"];
  // The style heading 1 keeps with the next paragraph, so leaving the property out would not help:
  // the file has to switch it off explicitly.
  EXPECT_NE(text.find("<w:keepNext w:val=\"0\"/>"), text.npos) << text;
}

// Some programs show the result of a field in the look of its end.
TEST(DocxWriter, AFieldEndsInItsFormat) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a{\field{\*\fldinst PAGE}{\fldrslt\fs90 1}}b\par})"));
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX))["word/document.xml"];
  // The last run that starts before the end mark is the run that holds it, and its size must be
  // that of the result. \fs90 and w:sz both count half-points.
  const size_t end = text.find("w:fldCharType=\"end\""), run = text.rfind("<w:r>", end);
  ASSERT_NE(end, std::string::npos);
  EXPECT_NE(text.substr(run, end - run).find("<w:sz w:val=\"90\"/>"), std::string::npos) << text;
}

// Without it, some programs hyphenate such text in the language of the document.
TEST(DocxWriter, HyphensAreAllowedOnlyWhereTheyWereNot) {  // else LibreOffice sets them
  TDoc doc;
  for (const int id : {int{siNormal}, int{siHeading1}}) doc.EnsureBuiltinStyle(id);
  // The second style allows hyphens both times. That needs saying when its base forbids them (1);
  // when the base allows them too (0), the property must stay out.
  for (const int base : {0, 1}) {
    doc.Styles[0]->ParFormat.Set(ppNoHyphenation, base);
    doc.Styles[1]->BasedOn = 0;
    doc.Styles[1]->ParFormat.Set(ppNoHyphenation, 0);
    const std::string styles = Unzipped(doc.WriteBytes(dfDOCX))["word/styles.xml"];
    EXPECT_EQ(styles.find("<w:suppressAutoHyphens w:val=\"0\"") != styles.npos, base == 1) << styles;
  }
}

// LibreOffice would number them.
TEST(DocxWriter, LinesOfHeadersAndNotesHaveNoNumbers) {
  for (const bool numbered : {false, true}) {
    TDoc doc, again;
    ASSERT_TRUE(doc.LoadBytes(std::string("{\\rtf1\\linemod") + (numbered ? "1" : "0") +
                              R"({\header h\par}a{\super\chftn}{\footnote{\super\chftn} b}\par})"));
    const std::string bytes = doc.WriteBytes(dfDOCX);
    for (const auto& [name, text] : Unzipped(bytes)) {
      const bool says = text.find("<w:suppressLineNumbers/>") != text.npos;
      // The property belongs in the header and the footnotes, and even there only if the main text
      // is numbered. It must not appear in the document part, whose lines are the ones to be
      // counted.
      EXPECT_EQ(says, numbered && (name == "word/footnotes.xml" || name.starts_with("word/header"))) << name;
    }
    ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
    // It was added for others and must not come back as formatting of the paragraphs.
    for (int par = 0; par < again.Pars.Count(); par++) EXPECT_NE(again.Pars[par]->Format[ppSuppressLineNumbers], 1);
  }
}

// The counterpart of the test above: here the property is the document's own, set in the styles,
// so it must not be taken for the writer's addition and dropped on loading.
TEST(DocxWriter, HeadersKeepTheLineNumbersOfTheBaseOfTheirStyle) {
  TDoc doc, again;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1{\\stylesheet{Normal;}{\\s1\\sbasedon0\\noline Base;}"
                    "{\\s2\\sbasedon1\\noline{\\*\\stloverrides} Own;}}{\\header\\pard\\s2\\noline h\\par}a\\par}"));
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  for (const TDoc* each : {&doc, &again}) {
    // The paragraph behind the end of the main text is the first of the next story, here the
    // header.
    EXPECT_EQ(each->Pars[each->GetStoryEnd(stMainText) + 1]->Format[ppSuppressLineNumbers], 1);
  }
}

// Behind a section that ends with an empty paragraph, LibreOffice would take that one's.
TEST(DocxWriter, TheRightIndentIsNamedBesideTheLeft) {
  TDoc doc;
  // No right indent is given, so its value is 0. It must be written although it is the default.
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\li500\\fi-500 a\\par}"));
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX))["word/document.xml"];
  EXPECT_NE(text.find("w:right=\"0\""), std::string::npos) << text;
}

TEST(DocxWriter, LibreOfficeKnowsHowTheNumbersOfNotesLook) {
  // The reference in the text is raised both times; what changes is the number inside the note.
  // The extra style is needed when that number is not raised, and must stay out otherwise.
  for (const auto& [number, named] : {std::pair("\\chftn", true), {"{\\super\\chftn}", false}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes("{\\rtf1{\\stylesheet{Normal;}{\\*\\cs9\\super footnote reference;}}"
                      "a{\\super\\chftn}{\\footnote\\pard\\plain " +
                      std::string(number) + " b}\\par}"));
    const std::string styles = Unzipped(doc.WriteBytes(dfDOCX))["word/styles.xml"];
    EXPECT_EQ(styles.find("\"Footnote Characters\"") != std::string::npos, named) << styles;
  }
}

TEST(DocxWriter, TextInNoLanguageSaysSo) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\lang1024 b\par})"));
  TEntries parts = Unzipped(doc.WriteBytes(dfDOCX));
  std::string& text = parts["word/document.xml"];
  // \lang1024 stands for text without proofing. This flag is taken out by hand to show that the
  // language written beside it is enough to recognise such text.
  const std::string flag = "<w:noProof/>";
  ASSERT_NE(text.find(flag), std::string::npos) << text;
  text.erase(text.find(flag), flag.size());
  ASSERT_TRUE(again.LoadBytes(Zipped(parts), dfDOCX));
  EXPECT_EQ(again.GetLanguageAt(0, 2), NoProofing);
}

TEST(DocxWriter, VectorPicturesStayVectors) {
  for (const auto& [name, part] :
       {std::pair{u"vector.emf", "word/media/image1.emf"}, {u"vector.wmf", "word/media/image1.wmf"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
    TShape* shape = doc.CreatePictureShape(Fixture("pictures/") + std::u16string(name));
    if (std::u16string_view(name).ends_with(u"wmf")) {  // as RTF and DOC hold it
      shape->Graphic->IsWindowsMetafile = true;
      // A placeable WMF file begins with a header of 22 bytes in front of the metafile proper,
      // which is cut off here.
      shape->Graphic->StoreData(LoadFileBytes(Fixture("pictures/") + std::u16string(name)).substr(22));
    }
    doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
    const std::string bytes = doc.WriteBytes(dfDOCX);
    // Only the end of the part is compared, because a header may stand in front of the stored
    // data.
    EXPECT_TRUE(Unzipped(bytes)[part].ends_with(shape->Graphic->ReadData()));
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(bytes, dfDOCX));
    EXPECT_EQ(again.Shapes[0]->Graphic->Kind, pkMetafile);
    EXPECT_EQ(again.Shapes[0]->GetSize().cx, shape->GetSize().cx);
  }
}

TEST(DocxWriter, AMissingFontSaysWhatItLookedLike) {
  TDoc doc;
  // \froman and \fprq2 describe the font as one with serifs and variable width, from which others
  // can choose a substitute.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0\froman\fprq2 Nulle Part;}}\f0 a\par})"));
  const std::string fonts = Unzipped(doc.WriteBytes(dfDOCX))["word/fontTable.xml"];
  EXPECT_NE(fonts.find("<w:font w:name=\"Nulle Part\"><w:family w:val=\"roman\"/><w:pitch w:val=\"variable\"/>"),
            std::string::npos)
      << fonts;
}

TEST(DocxWriter, NumbersThatOnlyOthersShowKeepTheirKind) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc31{\leveltext\'02\'00.;}}{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1 a\par})"));
  const std::string lists = Unzipped(doc.WriteBytes(dfDOCX))["word/numbering.xml"];
  for (const std::string_view kind : {"ideographZodiac", "bullet"}) {
    // The closing quote is left out of the search, so a longer name that begins with the same word
    // would match too.
    EXPECT_NE(lists.find("<w:numFmt w:val=\"" + std::string(kind)), std::string::npos) << lists;
  }
}

TEST(DocxWriter, AnIndexAtTheEndOfAnItemLeavesItsNumberAlone) {
  TDoc doc;
  // The subscript runs on to the end of the paragraph, so the paragraph mark has it as well. The
  // number of the item must stay on the line.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel{\leveltext\'02\'00.;}}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1 N\sub e\par})"));
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX)).at("word/document.xml");
  EXPECT_GT(text.find("<w:vertAlign"), text.find("</w:pPr>")) << "others make the number like the mark";
  // If the property were missing altogether, find would give npos and the comparison above would
  // hold for the wrong reason.
  EXPECT_NE(text.find("<w:vertAlign"), text.npos);
}

TEST(DocxWriter, ANumberBelongsToTheStyleThatOthersHaveItFrom) {
  TDoc doc;
  // Both styles name the list, but Deux is based on Un and would have it from there anyway. The
  // level in the file therefore has to name Un, even though the paragraph uses Deux.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s1\ls1 Un;}{\s2\sbasedon1\ls1 Deux;}})"
                            R"({\*\listtable{\list{\listlevel{\leveltext\'02\'00.;}}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}}\s2\ls1 a\par})"));
  const std::string lists = Unzipped(doc.WriteBytes(dfDOCX))["word/numbering.xml"];
  EXPECT_NE(lists.find("<w:pStyle w:val=\"Un\"/>"), std::string::npos) << lists;
}

// For other programs, each level begins anew below an outer item.
TEST(DocxWriter, NumbersThatCountThroughChaptersDoSoAlsoWhereOthersReadThem) {
  TDoc doc;
  std::string rtf = R"({\rtf1{\*\listtable{\list{\listlevel\levelstartat1{\leveltext\'02\'00.;}})"
                    R"({\listlevel\levelstartat1\levelnorestart1{\leveltext\'02D\'01;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  // The levels 0, 1, 1, 0, 1 give 1., D1, D2, 2., D3: the inner level goes on counting behind the
  // second outer item instead of starting again at D1.
  for (const char level : std::string_view("01101")) rtf += std::string(R"(\pard\ls1\ilvl)") + level + R"( a\par)";
  ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
  // The numbers of all five paragraphs are joined into one string, after they have been counted
  // anew, so that two documents can be compared at once.
  const auto numbersOf = [](TDoc& read) {
    std::string numbers;
    read.RenumberLists();
    for (int par = 0; par < 5; par++) numbers += WideToUtf8(read.Pars[par]->GetListNumberText());
    return numbers;
  };
  const std::string before = numbersOf(doc);
  TEntries parts = Unzipped(doc.WriteBytes(dfDOCX));
  TDoc again, other;
  ASSERT_TRUE(again.LoadBytes(Zipped(parts), dfDOCX));
  EXPECT_EQ(numbersOf(again), before);
  // However the items are divided for other programs, the first two must belong to one list again
  // after loading.
  EXPECT_EQ(again.Pars[0]->GetList(), again.Pars[1]->GetList());
  std::string& lists = parts["word/numbering.xml"];
  // What tells this program or newer readers not to restart is removed, so that the file is read
  // as a simpler program would read it. The numbers must still come out the same.
  lists = std::regex_replace(lists, std::regex("<w:lvlRestart[^>]*>|<!--.*?-->"), "");
  ASSERT_TRUE(other.LoadBytes(Zipped(parts), dfDOCX));
  EXPECT_EQ(numbersOf(other), before);
}

TEST(DocxWriter, WordsGalleryOffersTheStylesThatAreChosenByHand) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2 Clause;}{\s3 toc 1;}{\s4 header;}}a\par})"));
  const std::string styles = Unzipped(doc.WriteBytes(dfDOCX))["word/styles.xml"];
  // Styles that the user picks are offered; those that programs apply on their own, for contents
  // and headers, are not.
  for (const auto& [name, offered] :
       {std::pair("Normal", true), {"heading 1", true}, {"Clause", true}, {"toc 1", false}, {"header", false}}) {
    const size_t start = styles.find("<w:name w:val=\"" + std::string(name) + "\"/>"),
                 end = styles.find("</w:style>", start);
    ASSERT_NE(start, std::string::npos) << name;
    // The search is limited to the text between the name and the end of this one style, or the
    // mark of a later style would be found.
    EXPECT_EQ(styles.substr(start, end - start).find("<w:qFormat/>") != std::string::npos, offered) << name;
  }
}

// Some readers draw a line wherever one is named.
TEST(DocxWriter, NoLineBetweenParagraphsIsNamedWhereThereIsNone) {
  TDoc doc;
  // There is no \pard between the paragraphs, so both have the same borders and form one box. That
  // is where a line between them could be expected.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\brdrt\brdrs\brdrw10\brdrb\brdrs\brdrw10 a\par b\par})"));
  const std::string text = Unzipped(doc.WriteBytes(dfDOCX))["word/document.xml"];
  EXPECT_NE(text.find("<w:bottom w:val=\"single\""), std::string::npos) << text;
  EXPECT_EQ(text.find("w:between"), std::string::npos) << text;
}

TEST(DocxWriter, ARangeIsADocumentOfItsOwn) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 un deux\\par trois\\par}"));
  // The range takes "deux" from position 3 to 7 and the paragraph mark, up to 8. As a file of its
  // own it ends with that mark. With soInsert another, empty paragraph follows, so the mark of
  // "deux" is not the last one in the file.
  for (const TSaveFlag flags : {soNone, soInsert}) {
    TDoc part;
    ASSERT_TRUE(part.LoadBytes(
        doc.WriteDocument({.Format = dfDOCX, .Flags = flags, .Range = TFragment{{0, 3}, {0, 8}}}), dfDOCX));
    EXPECT_EQ(Outline(part), flags ? "deux¶¶" : "deux¶");
  }
}

}  // namespace
