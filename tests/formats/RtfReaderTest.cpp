// What RTF becomes: each case is a file and the document that it gives, as text (see DocBuilder.h).
#include <gtest/gtest.h>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/Pictures.h"
#include "editing/Actions.h"
#include "formats/Document.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Fonts.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Fonts and languages are left out, unless a test looks at them.
std::string Without(std::string dump, std::initializer_list<std::string_view> tags) {
  // The space behind the tag keeps a longer name that begins alike from matching. In "{Font 3}A"
  // the brace is at 7, so 8 characters go and "A" is left. The search starts again until no such
  // tag remains.
  for (const std::string_view tag : tags) {
    for (size_t from; (from = dump.find("{" + std::string(tag) + " ")) != std::string::npos;) {
      dump.erase(from, dump.find('}', from) + 1 - from);
    }
  }
  return dump;
}

// The flags have to be set before loading, because they change what the reader makes of the end of
// the file. EXPECT is used as the function returns a value, which ASSERT doesn't allow; a failed
// load is reported and the dump still compared.
std::string Read(std::string_view rtf, std::initializer_list<TDocStateFlag> flags = {}) {
  TDoc doc;
  for (const TDocStateFlag flag : flags) doc.StateFlags.set(flag);
  EXPECT_TRUE(doc.LoadBytes(rtf));
  return Without(DumpDocument(doc), {"Font", "Language"});
}

// Name becomes a part of the test's name, so it must be unique and made of letters and digits.
struct TCase {
  const char* Name;
  std::string_view Rtf;
  const char* Expected;
};

class RtfReading : public testing::TestWithParam<TCase> {};

// In the dump ¶ ends a paragraph, and its properties follow behind two blanks. A character
// property is shown where it changes, so {Bold 0} marks the return to normal. Fonts and languages
// are removed by Read, so a case can't show a fault in them.
TEST_P(RtfReading, Gives) { EXPECT_EQ(Read(GetParam().Rtf), GetParam().Expected); }

const TCase cases[] = {
    {"TextAndFormats",
     R"({\rtf1\ansi{\fonttbl{\f0\fcharset0 Arial;}{\f1\fcharset204 Arial;}}\f0\fs20 A\b B\b0 C\par\f1\'cf\par})",
     "{Size 20}A{Bold 1}B{Bold 0}C¶\n{Size 20}П¶\n"},
    {"FontsOfOtherMachines",
     R"({\rtf1\ansi{\fonttbl{\f0\fcharset77 Arial;}{\f1 Arial;}{\f2\fcharset89 Arial;}{\f3\fcharset254 Arial;})"
     R"({\f4\fcharset255 Arial;}}\f0\'8e\f1\'e9\f2\'80\f3\'9b\f4\'9b\par})",
     "ééА¢ø¶\n"},
    {"SymbolsOfOldFiles", R"({\rtf1\mac{\fonttbl{\f0 Times;}{\f23\ftech Symbol;}}{\f23 \'b7\'ae}\'8e\par})",
     "\u00B7\u00AEé¶\n"},
    {"ScriptsOfOldFonts",
     R"({\rtf1\ansi{\fonttbl{\f0 Arial;}{\f1 Arial CE;}{\f2\cpg1251 Arial;}{\f3\fcharset0 Arial CE;}})"
     R"(\'f1\f1\'f1\f2\'f1\f3\'f1\par})",
     "ñńсñ¶\n"},
    {"UnicodeWithFallback", R"({\rtf1\uc1 x\u233?y\u-10179?\u-8704?})", "xéy😀\n"},
    {"FallbackNeverEatsABrace", R"({\rtf1\uc3 {\u233 ?}a\par{\b\u233}b\par})", "éa¶\n{Bold 1}é{Bold 0}b¶\n"},
    {"BadHexIsText", R"({\rtf1 a\'zzb\'e9\par})", "azzbé¶\n"},
    {"GroupsGiveBack", R"({\rtf1{\qc\i a}b{\i c\par}d\par})", "{Italic 1}a{Italic 0}b{Italic 1}c¶\nd¶\n"},
    {"UnknownGroupsAndBinaryData", "{\\rtf1 a{\\*\\nobody {x\\}}\\bin3 }}{y}b\\bin2 {}c\\par}", "abc¶\n"},
    {"Symbols", R"({\rtf1 a\tab\emdash\~b\_\-\line\{c\}\par})", "a{tab}—{nbsp}b{nbhyphen}{soft}{line}{c}¶\n"},
    {"TabsThatNameTheirPlace", R"({\rtf1 a\ptablnone\pmartabqc b\ptablnone\pindtabqr c\par})", "a{tab}b{tab}c¶\n"},
    {"Paragraphs", R"({\rtf1\pard\qj\li720\fi-360\sb120\sl480\slmult1 a\par\pard b\par})",
     "a¶  FirstIndent -360  LeftIndent 720  LineSpacing 480  Alignment 3  SpaceBefore 120\nb¶\n"},
    {"Table", R"({\rtf1\trowd\cellx2000\cellx4000\pard\intbl a\cell b\cell\row\pard c\par})",
     "a{cell}  InTable 1\nb{cell}  InTable 1\n{row}  InTable 1\nc¶\n"},
    {"TextBehindTheLastCellStaysInIt", R"({\rtf1\trowd\cellx2000\pard\intbl a\cell b\par c\row\pard d\par})",
     "a¶  InTable 1\nb¶  InTable 1\nc{cell}  InTable 1\n{row}  InTable 1\nd¶\n"},
    {"RowWithoutEnd", R"({\rtf1\trowd\cellx2000\pard\intbl a\cell\pard b\par})",
     "a{cell}  InTable 1\n{row}  InTable 1\nb¶\n"},
    {"CellOutsideOfATable", R"({\rtf1 a\cell b\par})", "a¶\nb¶\n"},
    {"NestedTableBecomesText",
     R"({\rtf1\trowd\cellx2000\pard\intbl a\par\itap2 b\nestcell{\*\nesttableprops\trowd\cellx9\nestrow}{\nonesttables\par}\pard\intbl c\cell\row\pard d\par})",
     "a¶  InTable 1\nb¶  InTable 1\nc{cell}  InTable 1\n{row}  InTable 1\nd¶\n"},
    {"JoinedCells",
     R"({\rtf1\trowd\clmgf\cellx1000\clmrg\cellx2000\cellx3000\pard\intbl a\cell\cell b\cell\row\pard c\par})",
     "a{cell}  InTable 1\nb{cell}  InTable 1\n{row}  InTable 1\nc¶\n"},
    {"Footnote", R"({\rtf1 a{\super\chftn{\footnote\pard\plain{\super\chftn} n}}b\par})",
     "a{noteref}{VertPos 1}{notemark}{/noteref}{VertPos 0}b¶\n"
     "{note}{notemark}{VertPos 1}{notemark}{/notemark}{VertPos 0} n¶{/note}\n"},
    {"SectionInANoteEndsAParagraph", R"({\rtf1 a\chftn{\footnote b\sect c}\par})",
     "a{noteref}{notemark}{/noteref}¶\n{note}b¶\nc¶{/note}\n"},
    {"Header", R"({\rtf1{\header\pard h\par}a\par})", "a¶\n{header/footer}h¶{/header/footer}\n"},
    {"Field", R"({\rtf1 a{\field{\*\fldinst{ PAGE }}{\fldrslt{3}}}b{\field{\*\fldinst NOSUCH}{\fldrslt c}}\par})",
     "a{field}3{/field}bc¶\n"},
    {"SymbolWithAHexadecimalCode", R"({\rtf1{\field{\*\fldinst SYMBOL 0x4E \\f Arial}}\par})", "{field}N{/field}¶\n"},
    {"FieldOnAButton",
     R"({\rtf1{\field{\*\fldinst GOTOBUTTON m {\field{\*\fldinst PAGEREF m}{\fldrslt 3}}}}{\field{\*\fldinst MACROBUTTON x Press}}{\field{\*\fldinst gotobutton m See page 3}{\fldrslt}}\par})",
     "{field}3{/field}{field}Press{/field}{field}See page 3{/field}¶\n"},
    {"FieldWithoutAResult", R"({\rtf1 a{\field{\*\fldinst IF 1 = 2 "b" ""}{\fldrslt }}c\par})", "a{field}{/field}c¶\n"},
    {"BoxesAndListsOfForms",
     R"({\rtf1{\field{\*\fldinst{ FORMCHECKBOX }{{\*\formfield{\fftype1\ffres25{\*\ffname a}\ffdefres1}}}}{\fldrslt }})"
     R"({\field{\*\fldinst{ FORMCHECKBOX {\*\formfield{\fftype1\ffres0\ffdefres1}}}}{\fldrslt ?}}{\field{\*\fldinst FORMCHECKBOX}})"
     R"({\field{\*\fldinst{ FORMDROPDOWN }{{\*\formfield{\fftype2\ffres1{\*\ffl Lyon}{\*\ffl M\'e2con}}}}}{\fldrslt }}.\par})",
     "☒☐☐Mâcon.¶\n"},
    {"Equations",
     R"({\rtf1{\field{\*\fldinst EQ \\f(1,5;2)}}{\field{\*\fldinst EQ \\x(trois oeufs) \\* MERGEFORMAT}}{\field{\*\fldinst EQ \\f(a+\\r(3;x);\\b\\bc\\\{(y\\s\\up8(2)))}})"
     R"({\field{\*\fldinst EQ \\* "Font:MS Mincho" \\* hps10 \\o\\ad(\\s\\up 9(haut),bas)}}\par})",
     "{field}1,5/2{/field}{field}trois oeufs{/field}{field}(a+{VertPos 1}3{VertPos 0}√x)/(y{VertPos 1}2{VertPos "
     "0}){/field}{field}bas (haut){/field}¶\n"},
    {"NumbersOfParagraphs",
     R"({\rtf1{\b{\field{\*\fldinst AUTONUM}}}{\field{\*\fldinst AUTONUM}{\fldrslt}}\par{\field{\*\fldinst AUTONUM \\* ROMAN}}\par)"
     R"(\outlinelevel0{\field{\*\fldinst AUTONUMLGL}}\par\pard{\field{\*\fldinst AUTONUMLGL}}\par{\field{\*\fldinst AUTONUMLGL}}\par})",
     "{field}{Bold 1}1{/field}{field}{Bold 0}1{/field}¶\n{field}II{/field}¶\n"
     "{field}1{/field}¶  OutlineLevel 0\n{field}1.1{/field}¶\n{field}1.2{/field}¶\n"},
    {"Bookmark", R"({\rtf1 a{\*\bkmkstart m}b\par{\*\bkmkend m}c\par})", "a{bookmark}b¶{/bookmark}\nc¶\n"},
    {"DropCap", R"({\rtf1\pard\dropcapli3\dropcapt1 A\par\pard bc\par})", "{dropcap}A{/dropcap}bc¶\n"},
    {"DropCapsInNotesAndCells",
     R"({\rtf1 a\chftn{\footnote\pard\dropcapt1\fs90\up18 N\par\pard\fs20\up0 ote}\par\trowd\cellx2000\cellx4000)"
     R"(\pard\intbl\dropcapt1\fs90 O\par\pard\intbl\fs24\i n\b  part\cell\pard\intbl\dropcapt1\fs90 S\par\pard\intbl\plain\cell\row\pard b\par})",
     "a{noteref}{notemark}{/noteref}¶\n{Italic 1}On{Bold 1} part{cell}  InTable 1\nS{cell}  InTable 1\n{row}  InTable "
     "1\n"
     "b¶\n{note}{Size 20}Note¶{/note}\n"},
    {"Frames", R"({\rtf1\pard\phmrg\posxc a\par\pard\posxr\absw900 b\par\pard c\par})", "a¶  Alignment 1\nb¶\nc¶\n"},
    {"TextBox", R"({\rtf1 a{\shp{\*\shpinst{\sp{\sn shapeType}{\sv 202}}{\shptxt\pard box\par}}{\shprslt x}}b\par})",
     "box¶\nab¶\n"},
    {"PicturePaintedBehindAShape",
     R"({\rtf1 a{\shp{\*\shpinst{\sp{\sn shapeType}{\sv 75}}{\sp{\sn fillBlip}{\sv {\pict\pngblip 89}}}}}b\par})",
     "ab¶\n"},
    {"TextBoxInBoldText", R"({\rtf1{\b{\shp{\*\shpinst{\shptxt box\par}}}b}\par})", "box¶\n{Bold 1}b{Bold 0}¶\n"},
    {"TextBoxOnANewPage", R"({\rtf1\pard\pagebb a{\shp{\*\shpinst{\shptxt\pard box\par}}}b\par})",
     "box¶  PageBreakBefore 1\nab¶\n"},
    {"TextBoxInAHeader",
     R"({\rtf1{\header{\shp{\*\shpinst{\sp{\sn shapeType}{\sv 202}}{\shptxt\pard box\par}}}h\par}a\par})",
     "a¶\n{header/footer}box¶\nh¶{/header/footer}\n"},
    {"DeletedText",
     R"({\rtf1 a{\deleted b\par}{\mvf d}{\field{\*\fldinst{\deleted PAGE}}{\fldrslt{\deleted 3}}})"
     R"({\field{\*\fldinst{\deleted FORMCHECKBOX{\*\formfield\fftype1}}}}c\par})",
     "ac¶\n"},
    {"DeletedTextEndsWithItsFormat",
     R"({\rtf1 a\deleted b\par\pard\plain c\par\pard\plain\deleted\par\sect\sectd\plain d\par})",
     "ac¶\n{section}\nd¶\n"},
    {"BookmarksOfDeletedText",
     R"({\rtf1{\deleted{\*\bkmkstart x}a}b{\*\bkmkend x}c\par{\deleted{\*\bkmkstart y}a{\*\bkmkend y}}{\revised b}{\revised c}d\par)"
     R"({\deleted{\*\bkmkstart z}a{\*\bkmkend z}}b\par})",
     "{bookmark}b{/bookmark}c¶\n{bookmark}bc{/bookmark}d¶\nb¶\n"},
    {"UnicodeVersionOfADestination", R"({\rtf1{\upr{\pard x}{\*\ud{\pard y}}}z\par})", "yz¶\n"},
    {"Japanese", "{\\rtf1\\ansicpg932 \\'82\\'a0\\'83\\'5c\\'83\\\\\\par}", "あソソ¶\n"},
    {"HalvesThatLookLikeBraces", "{\\rtf1\\ansicpg932 \x84{\x84}\\par}", "км¶\n"},
    {"WordsWithoutANumber", R"({\rtf1\fs20\charscalex50 a\fs\charscalex b\par})",
     "{Size 20}{Scale 50}a{Size 24}{Scale 100}b¶\n"},
    {"StyleSheetLeftOpen", R"({\rtf1{\stylesheet{\s1 One{;}{\s2 Two;}}\pard a\par}b\par})", "a¶\nb¶\n"},
    {"CutShort", R"({\rtf1 a{\b b)", "a{Bold 1}b\n"},
};

// The generator takes the name of each case, so a failure and a test filter show it instead of a
// number.
INSTANTIATE_TEST_SUITE_P(All, RtfReading, testing::ValuesIn(cases), [](const auto& info) { return info.param.Name; });

// A reader that called itself for each brace would need 200000 nested calls here. None of the
// braces is closed, so the end of the file has to end the groups. The text has no \par and
// therefore no ¶.
TEST(RtfReader, DeepBracesCostNothing) {
  EXPECT_EQ(Read("{\\rtf1 " + std::string(200000, '{') + "ok"), "ok\n");
  // Each of the 50000 groups turns on what is already on, and the dump must show one change only.
  std::string bold = "{\\rtf1 ";
  for (int i = 0; i < 50000; i++) bold += "{\\b1 ";
  EXPECT_EQ(Read(bold + "ok"), "{Bold 1}ok\n");
}

// LostContent tells whether the file held something that the document doesn't show. Words about
// the file itself and a picture that can be read lose nothing. Hidden text, an unknown field, a
// note in a header and fields nested beyond measure do.
TEST(RtfReader, WhatIsSkippedIsKnown) {
  std::string deep;
  for (int i = 0; i < 100000; i++) deep += "{\\field\\ilvl1";
  const std::pair<std::string, bool> cases[] = {
      {R"(a{\*\generator x}\v0\insrsid5 b)", false},
      {R"(a{\v secret})", true},
      {R"({\field{\*\fldinst INCONNU}{\fldrslt a}})", true},
      {R"({\header a{\footnote b}})", true},
      {R"({\pict\dibitmap0 28000000010000000100000001001800000000000400000000000000000000000000000000000000ff000000})",
       false},
      {deep, true},
  };
  for (const auto& [body, lost] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 " + body + "}"));
    // The message is cut because deep is 1.3 million characters long.
    EXPECT_EQ(doc.LostContent, lost) << body.substr(0, 60);
  }
}

// The parenthesis before the note, and the star and parenthesis behind it, have the character
// style of references, \cs9. The field must cover all three and end at \cs8, so that b is plain
// text again. The n belongs to the note and not to the field.
TEST(RtfReader, AReferenceGoesOnBehindItsNote) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\*\cs9 Footnote Reference;}}a\cs9 ({\footnote n}*)\cs8 b\par})"));
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*doc.FindMarkOfKind({0, 2}, fkNoteRef))), u"(*)");
}

// The mark in the note stands before \pard\plain and so inherits \fs15, bold and superscript from
// the reference in the text. It must still get the size of the note's text, 20, and stay raised,
// while the text behind it is on the baseline.
TEST(RtfReader, TheNumberOfANoteIsAsLargeAsItsText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\generator LibreOffice/7.4}a{\super\fs15\b\chftn{\*\footnote\chftn\pard\plain\fs20 n}}\par})"));
  const int note = doc.GetStoryStart(stFootnotes);
  const TCharFormat mark = doc.Pars[note]->GetPlainFormat(1);
  EXPECT_EQ(mark[cpSize], doc.Pars[note]->GetPlainFormat(2)[cpSize]);
  EXPECT_EQ(mark[cpVertPos], vpSuperscript);
  EXPECT_EQ(doc.Pars[note]->GetPlainFormat(2)[cpVertPos], vpBaseline);
}

// \pgnid puts dashes around the page number, and this belongs to the section, not to the field.
// \sectd ends it, so the same field in the second footer gives a bare number.
TEST(RtfReader, PageNumbersKeepTheirDashes) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\sectd\pgnid{\footer{\field{\*\fldinst PAGE}{\fldrslt 1}}\par}a\page b\sect\sectd{\footer{\field{\*\fldinst PAGE}{\fldrslt 1}}\par}c\par})"));
  doc.PaginateAll();
  std::vector<std::u16string> shown;
  for (TField* field : doc.CollectFieldsInRange(doc.GetStoryRange(stHeadersFooters))) {
    // The result is computed for page 2 in both footers, so only the format of their sections can
    // make the two differ.
    if (field->IsField(ftPage)) shown.push_back(ComputeFieldResult(doc, *field, {2, nullptr, true})->Text);
  }
  EXPECT_EQ(shown, (std::vector<std::u16string>{u"- 2 -", u"2"}));
}

// Edges must rise from left to right. The second, 1500, lies before the first, so that cell gets
// some place behind 2000. The last cell is only 30 wide but keeps its edge of 4030, as this is
// still in order.
TEST(RtfReader, RowsHaveTheirEdges) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\trowd\trgaph70\cellx2000\cellx1500\clvmgf\cellx4000\cellx4030\pard\intbl a\cell b\cell c\cell\cell\row\pard d\par})"));
  const TTableRow* row = doc.GetTableRow(0);
  ASSERT_TRUE(row);
  ASSERT_EQ(row->CellCount(), 4);
  EXPECT_EQ(row->CellRight(0), 2000);
  EXPECT_GT(row->CellRight(1), 2000);
  EXPECT_EQ(row->CellRight(2), 4000);
  EXPECT_EQ(row->CellRight(3), 4030);
  EXPECT_TRUE(row->Cells[2].VMergeFirst);
  EXPECT_EQ(row->CellPadding[sideLeft], 70);
  // Edges of 0 say nothing, but the row gives its whole width in twips: 4000 for two cells makes
  // 2000 each.
  TDoc unmeasured;
  ASSERT_TRUE(unmeasured.LoadBytes(
      R"({\rtf1\trowd\trftsWidth3\trwWidth4000\cellx0\cellx0\pard\intbl a\cell b\cell\row\pard d\par})"));
  EXPECT_EQ(unmeasured.GetTableRow(0)->CellRight(0), 2000);
  EXPECT_EQ(unmeasured.GetTableRow(0)->CellRight(1), 4000);
}

// The text is 11906 - 1134 - 567 = 10205 wide. A row that is far wider is scaled to it: 16379 *
// 10205 / 65534 gives 2551. With \trleft709 the indent stays and only the rest is scaled: 709 +
// 31556 * 9496 / 65534 gives 5282. The third row, which ends at 31680, is left alone unless
// LibreOffice wrote the file; then 16000 becomes 5154.
TEST(RtfReader, RowsOfWebPagesFillTheText) {
  const std::string rows =
      R"(\paperw11906\margl1134\margr567\trowd\cellx16379\cellx65534\intbl a\cell b\cell\row)"
      R"(\trowd\trleft709\cellx32265\cellx66243\intbl a\cell b\cell\row\trowd\cellx16000\cellx31680\intbl a\cell b\cell\row)"
      R"(\pard c\par})";
  for (const auto& [start, expected] :
       {std::pair{R"({\rtf1)", "2551 10205 5282 10205 16000 31680 "},
        {R"({\rtf1{\*\generator LibreOffice/7.4;})", "2551 10205 5282 10205 5154 10205 "}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(start + rows));
    // The edges of all three rows go into one string, so a missing row or cell also shows as a
    // difference.
    std::string edges;
    for (const TTable::TRow& row : doc.GetTable(0).Rows) {
      for (const TTableCell& cell : row.Row->Cells) edges += std::to_string(cell.RightEdge) + " ";
    }
    EXPECT_EQ(edges, expected);
  }
}

// The file has no word for landscape. For LibreOffice the sizes alone decide: 16838 wide and 11906
// high lies, the reverse stands. The second section must be judged by its own paper.
TEST(RtfReader, PaperOfLibreOfficeLiesAsItIsWide) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\generator LibreOffice/7.4;}\paperw16838\paperh11906 a\par)"
                            R"(\sect\sectd\pgwsxn11906\pghsxn16838 b\par})"));
  EXPECT_EQ(doc.Sections[0]->PageSetup.Landscape, 1);
  EXPECT_EQ(doc.Sections[1]->PageSetup.Landscape, 0);
}

// Rows often repeat the definition of the row before, but likeness must not be taken for sameness.
// The third row lacks the border of the second, \trkeep holds for one row only, and \cellx20005
// begins with all of \cellx2000. The last row defines three cells and fills two, and still has
// three.
TEST(RtfReader, RowsThatBeginAlikeAreTheirOwn) {
  // Some programs begin a new line anywhere.
  const std::string divided = "\\clbrdrt\n\\brdrs\\brdrw20\\cellx1000\\cellx2000";
  // The views point into divided, which therefore has to outlive the array. The line break in it
  // lies between two words and mustn't end the definition.
  const std::string_view definitions[] = {divided,
                                          divided,
                                          R"(\cellx1000\cellx2000)",
                                          R"(\cellx1000\cellx2000\trkeep)",
                                          R"(\cellx1000\cellx2000)",
                                          R"(\cellx1000\cellx20005)",
                                          R"(\cellx1000\cellx2000\cellx3000)"};
  std::string rtf = "{\\rtf1", edges;
  for (const std::string_view words : definitions)
    rtf.append("\\trowd").append(words).append("\\intbl\\cell\\cell\\row");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(rtf + "\\pard\\par}"));
  for (const TTable::TRow& row : doc.GetTable(0).Rows) {
    // Each row is written with its edges, then "line" for a visible top border, then "whole" if it
    // isn't to be divided, so one comparison covers what could be carried over from the row
    // before.
    for (const TTableCell& cell : row.Row->Cells) edges += std::to_string(cell.RightEdge) + " ";
    if (row.Row->Cells[0].Borders[sideTop].IsVisible()) edges += "line";
    edges += row.Row->KeepTogether ? "whole|" : "|";
  }
  EXPECT_EQ(edges, "1000 2000 line|1000 2000 line|1000 2000 |1000 2000 whole|1000 2000 |1000 20005 |1000 2000 3000 |");
}

// Mine is based on heading 1 and repeats its bold, so only what differs is stored: size 30 and the
// indent. The list goes from \ls1 over the override to list 7. Its text has a length of 2, the
// place of the number and a full stop, and starts at 3.
TEST(RtfReader, StylesAndLists) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{\fs20 Normal;}{\s2\sbasedon0\b\fs20 heading 1;}{\s5\li720\sbasedon2\snext0\b\fs30 Mine;}})"
      R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat3{\leveltext\'02\'00.;}\li360\fi-360}\listid7}})"
      R"({\*\listoverridetable{\listoverride\listid7\ls1}}\pard\s5\ls1 a\par\pard\s2 b\par})"));
  const TStyle& mine = *doc.Styles[doc.Pars[0]->Format[ppStyle]];
  EXPECT_EQ(mine.StoredName, u"Mine");
  EXPECT_EQ(mine.CharFormat[cpSize], 30);
  EXPECT_EQ(mine.CharFormat[cpBold], Unset);  // its base has it
  EXPECT_EQ(mine.ParFormat[ppLeftIndent], 720);
  EXPECT_EQ(doc.Styles[mine.BasedOn]->Id, siHeading1);
  EXPECT_EQ(doc.Pars[0]->GetListNumberText(), u"3. ");
  // The file gives no outline level; it comes from the name of the style.
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], 0);
}

// The second paragraph is moved two levels down, to the third, which none of these lists
// describes. It is made from the deepest level there is: with one level it shows 1. again, with
// letters it shows a), and where the second level reads 1.1 the pattern goes on to 1.1.1.
TEST(RtfReader, DeeperItemsHaveNumbersAlsoWhereTheFileDescribesFewerLevels) {
  const std::string first = R"({\listlevel\levelnfc0{\leveltext\'02\'00.;}\fi-360\li720})";
  for (const auto& [levels, number] : {std::pair(first, u"1. "),
                                       {first + R"({\listlevel\levelnfc4{\leveltext\'02\'01);}})", u"a) "},
                                       {first + R"({\listlevel\levelnfc0{\leveltext\'03\'00.\'01;}})", u"1.1.1 "}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list\listhybrid)" + levels +
                              R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}}\pard\ls1 a\par b\par})"));
    // The step works on the paragraph with the caret, b, so a stays on the first level.
    doc.Caret = {1, 0};
    for (int level = 1; level <= 2; level++) doc.Do.StepListLevel(1);
    EXPECT_EQ(doc.Pars[1]->GetListNumberText(), number);
  }
}

// Each \pn describes the numbering from its paragraph on. The second paragraph has only the shown
// number and no \pn, yet it goes on in the list of the first as II. The bullet and the later
// decimal numbers are lists of their own.
TEST(RtfReader, OldNumberingBecomesOneList) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\pard{\pntext 1.\tab}{\*\pn\pnlvlbody\pnucrm\pnstart1{\pntxta .}}a\par)"
                            R"({\pntext 2.\tab}b\par\pard{\*\pn\pnlvlblt\pnf1{\pntxtb\'B7}}c\par)"
                            R"(\pard d\par{\*\pn\pnlvlblt{\pntxtb o}}e\par\pard{\*\pn\pndec{\pntxta .}}f\par})"));
  EXPECT_EQ(doc.Pars[1]->GetListNumberText(), u"II. ");
  EXPECT_EQ(doc.Pars[2]->NumberPar->GetText(), u"·\t");
  EXPECT_EQ(doc.Pars[5]->GetListNumberText(), u"1. ");  // not the bullet of the paragraph before
}

// Without shown numbers each kind counts on, past other kinds too: the third 1 gives 3. Where the
// file shows them, they decide: the last (a) begins again instead of becoming (c), and 10. behind
// 1. makes the next one 11. With \pnprev the number of the level above is put in front, as in 1.A.
TEST(RtfReader, OldNumberingKeepsItsNumbers) {
  const std::map<char, std::string> kinds = {{'1', R"(\pnlvlbody\pndec{\pntxta .})"},
                                             {'a', R"(\pnlvlbody\pnlcltr{\pntxtb (}{\pntxta )})"},
                                             {'H', R"(\pnlvl1\pndec{\pntxta .})"},
                                             {'h', R"(\pnlvl2\pnprev\pnucltr{\pntxta .})"}};
  // The kinds of the paragraphs (a blank: plain text), what the file says that they show, and what they do show.
  const std::tuple<std::string_view, std::vector<std::string>, std::u16string_view> cases[] = {
      {"11aa1", {}, u"1. 2. (a) (b) 3. "},
      {"1aa1a", {"1.", "(a)", "(b)", "2.", "(a)"}, u"1. (a) (b) 2. (a) "},
      {"Hh hH", {"1.", "1.A.", "", "1.B.", "2."}, u"1. 1.A. 1.B. 2. "},
      {"H1Hh", {"1.", "1.", "2.", "2.A."}, u"1. 1. 2. 2.A. "},
      {"11 1", {"1.", "10.", "", "11."}, u"1. 10. 11. "},
  };
  for (const auto& [pars, numbers, expected] : cases) {
    std::string rtf = "{\\rtf1";
    for (size_t i = 0; i < pars.size(); i++) {
      // The first case has no shown numbers, so this writes none for it.
      if (i < numbers.size()) rtf += "{\\pntext\\pard\\plain " + numbers[i] + "\\tab}";
      // The blank or the brace ends the word \pard; without it the x would be read as a part of
      // the word. A letter that isn't in kinds throws.
      rtf += "\\pard" + (pars[i] == ' ' ? " " : "{\\*\\pn" + kinds.at(pars[i]) + "}") + "x\\par";
    }
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
    std::u16string shown;
    for (int par = 0; par < std::ssize(pars); par++) shown += doc.Pars[par]->GetListNumberText();
    EXPECT_EQ(shown, expected) << pars;
  }
}

// Text without \f has the font of \deff1, Courier New, and so has text whose \f9 isn't in the
// table. Numbers of fonts are names and not positions.
TEST(RtfReader, TheDefaultFontIsTheOneThatTheFileNames) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\deff1{\fonttbl{\f0 Arial;}{\f1 Courier New;}}a{\f0 b}{\f9 c}\par})"));
  EXPECT_EQ(FontManager->FontOf(doc.GetCharFormatAtOffset(0, 1))->Name, u"Courier New");
  EXPECT_EQ(FontManager->FontOf(doc.GetCharFormatAtOffset(0, 2))->Name, u"Arial");
  EXPECT_EQ(FontManager->FontOf(doc.GetCharFormatAtOffset(0, 3))->Name, u"Courier New");
  // The only font listed is for symbols, and no default is named. Plain text must not get it, or
  // its letters would show as signs.
  TDoc bullets;
  ASSERT_TRUE(bullets.LoadBytes(R"({\rtf1{\fonttbl{\f1 Symbol;}}a\par})"));
  EXPECT_FALSE(FontManager->FontOf(bullets.GetCharFormatAtOffset(0, 1))->Symbol);
}

// In the character set of the Macintosh, B7 is a summation sign. In a symbol font it is the code
// of the bullet, so it mustn't be converted, neither in a list table nor in the older \pn.
TEST(RtfReader, BulletsOfAMacintoshAreSymbols) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\mac{\fonttbl{\f0 Times;}{\f3\fcharset2 Symbol;}})"
      R"({\*\listtable{\list{\listlevel\levelnfc23{\leveltext\'01\'b7;}\f3}\listid7}})"
      R"({\*\listoverridetable{\listoverride\listid7\ls1}}\ls1 a\par\pard{\*\pn\pnlvlblt\pnf3{\pntxtb\'b7}}b\par})"));
  for (int par = 0; par < 2; par++) EXPECT_EQ(doc.Pars[par]->NumberPar->GetText(), u"·\t") << par;
}

// 61623 is 0xF0B7, which is B7 moved to the private range where codes of symbol fonts are kept.
// The level names no font or one that isn't in the table, so this code alone shows that the font
// has to be Symbol.
TEST(RtfReader, BulletsWhoseFontTheFileLacksAreSymbols) {
  for (const char* font : {"", "\\f9"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Times;}}{\*\listtable{\list{\listlevel\levelnfc23)"
                              R"({\leveltext \'01\u61623 ?;}{\levelnumbers;})" +
                              std::string(font) +
                              R"(\li720}\listid7}}{\*\listoverridetable{\listoverride\listid7\ls1}}\ls1 a\par})"));
    const TListLevel& level = doc.Pars[0]->GetList()->Level(0);
    EXPECT_EQ(level.NumberText, u"\u00B7") << font;
    EXPECT_EQ(FontManager->FontOf(level.CharFormat)->Name, u"Symbol") << font;
  }
}

// The first list of old OpenOffice files is number 0, which elsewhere stands for none.
TEST(RtfReader, AListMayBeNumberZero) {
  // The paragraph says \ls0 both times. If an override has the number 0, this is its list; if the
  // only override is 1, the paragraph has none.
  const std::string list = R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid7}})";
  for (const auto& [number, shown] : {std::pair("0", u"1. "), {"1", u""}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(list + R"({\*\listoverridetable{\listoverride\listid7\ls)" + number + R"(}}\ls0 a\par})"));
    EXPECT_EQ(doc.Pars[0]->GetListNumberText(), shown);
  }
}

// Letters that repeat after z would grow by one for each 26 and reach some 77 million here. So
// large a number is written in digits, though the file asks for letters.
TEST(RtfReader, HugeListNumbersAreDigits) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc4\levelstartat2000000000{\leveltext\'01\'00;}}\listid7}})"
      R"({\*\listoverridetable{\listoverride\listid7\ls1}}\ls1 a\par})"));
  EXPECT_EQ(doc.Pars[0]->GetListNumberText(), u"2000000000 ");
}

// Columns belong to a section and are reset to one by \sectd, while the paper comes from the
// document and holds for both. The last \sect ends the file and begins no third section.
TEST(RtfReader, Sections) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\paperw10000\paperh12000\margl500\cols2 a\sect\sectd\sbknone\marglsxn900 b\par\sect })"));
  ASSERT_EQ(doc.Sections.size(), 2u);
  // \sbknone is written in the second section, but the kind of break is kept with the section
  // before it.
  EXPECT_EQ(doc.Sections[0]->Format.BreakKind, sbContinuous);
  EXPECT_EQ(doc.Sections[0]->Format.ColumnCount, 2);
  EXPECT_EQ(doc.Sections[1]->Format.ColumnCount, 1);
  EXPECT_EQ(doc.Sections[1]->PageSetup.Width, 10000);
  EXPECT_EQ(doc.Sections[1]->PageSetup.Left, 900);
}

// The left margin that is stored includes the binding: 1000 + 300 = 1300, also behind \sectd. A
// margin of the section's own gives 500 + 300 = 800, and a binding of 0 leaves 1000.
TEST(RtfReader, TheBindingIsAPartOfTheMargin) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\gutter300\margl1000 a\sect\sectd b\sect\sectd\marglsxn500 c\sect\sectd\guttersxn0 d\par})"));
  std::vector<int32_t> margins;
  for (const auto& section : doc.Sections) margins.push_back(section->PageSetup.Left);
  EXPECT_EQ(margins, (std::vector{1300, 1300, 800, 1000}));
}

TEST(RtfReader, Pictures) {
  // One red pixel.
  const std::string png =
      "89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de0000000c49444154789c63f8cfc0000003010100c9fe92"
      "ef0000000049454e44ae426082";
  // The picture in the text counts once, since the \nonshppict behind it is a copy for older
  // readers. The second one comes from a shape, with its place given in the shape's own words.
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a{\\*\\shppict{\\pict\\pngblip\\picwgoal300\\pichgoal200\\picscalex5000 " + png +
                            "}}{\\nonshppict{\\pict\\wmetafile8 "
                            "00}}{\\shp{\\*\\shpinst\\shpleft100\\shptop0\\shpright400\\shpbottom50\\shpwr3"
                            "{\\sp{\\sn shapeType}{\\sv 75}}{\\sp{\\sn pib}{\\sv{\\pict\\wmetafile8 " +
                            png + "}}}}}\\par}"));
  EXPECT_EQ(DumpPar(*doc.Pars[0]).substr(0, 40), "a{shape}{shape anchor}{/shape anchor}¶");
  ASSERT_EQ(doc.Shapes.Count(), 2);
  const TShapeProps& inText = doc.Shapes[0]->Props;
  EXPECT_EQ(inText.NaturalWidth, 300);
  // The file asks for 5000, and the scale stops at 1000.
  EXPECT_EQ(inText.ScaleX, 1000);
  EXPECT_EQ(doc.Shapes[1]->Graphic->Kind, pkPng);  // which the file called a metafile
  // No size is given for it, so the one pixel counts as 1440 / 96 = 15 twips.
  EXPECT_EQ(doc.Shapes[1]->Props.NaturalWidth, 15);
  EXPECT_EQ(doc.Shapes[1]->Props.WrapKind, wkNone);
  EXPECT_EQ(doc.Shapes[1]->Props.RelRect.right, 400);

  // In a field of its own one stands in the text, with the size of its shape, when it says so or stands on the line.
  for (const auto& [place, said, inText] : std::initializer_list<std::tuple<std::string, std::string, bool>>{
           {"\\shpleft0\\shptop-600\\shpright800\\shpbottom0", "", true},
           {"\\shpleft0\\shptop0\\shpright800\\shpbottom600", "{\\sp{\\sn fPseudoInline}{\\sv 1}}", true},
           {"\\shpleft5000\\shptop0\\shpright5800\\shpbottom600", "", false}}) {
    // A shape whose bottom is at 0 stands on the line, and fPseudoInline says the same outright.
    // The third has neither and stays beside the text. The size comes from the edges, here 800 by
    // 600, also where the top is -600.
    TDoc own;
    ASSERT_TRUE(own.LoadBytes("{\\rtf1 a{\\field{\\*\\fldinst SHAPE }{\\fldrslt{\\shp{\\*\\shpinst" + place + said +
                              "{\\sp{\\sn shapeType}{\\sv 75}}{\\sp{\\sn pib}{\\sv{\\pict\\pngblip " + png +
                              "}}}}}}}\\par}"));
    ASSERT_EQ(own.Shapes.Count(), 1);
    EXPECT_EQ(own.Shapes[0]->IsInline(), inText) << place;
    if (inText) {
      EXPECT_EQ(own.Shapes[0]->GetSize(), (SIZE{800, 600})) << place;
    }
  }

  // The picture stands in the text of a shape that isn't a picture itself, and one shape must come
  // of the two.
  TDoc boxed;
  ASSERT_TRUE(boxed.LoadBytes(
      "{\\rtf1 a{\\field{\\*\\fldinst SHAPE }{\\fldrslt{\\shp{\\*\\shpinst{\\sp{\\sn shapeType}{\\sv 1}}"
      "{\\shptxt{\\*\\shppict{\\pict\\pngblip " +
      png + "}}\\par}}}}}\\par}"));
  EXPECT_EQ(boxed.Shapes.Count(), 1);

  // This writes the four edges of a shape as properties, such as relLeft. The values have to come
  // in the order of the names: left, top, right, bottom.
  const auto sides = [](const std::string& of, const std::array<int, 4>& values) {
    std::string props;
    for (int i = 0; const char* side : {"Left", "Top", "Right", "Bottom"})
      props += "{\\sp{\\sn " + of + side + "}{\\sv " + std::to_string(values[i++]) + "}}";
    return props;
  };
  TDoc grouped;  // the inner group is the right half of the outer one, the picture the lower half of that
  // The outer group is 2000 wide on a page of 6000 without margins, and posh 3 puts it at the
  // right, from 4000 to 6000. Its own scale runs from 10 to 30, so the inner group at 20 begins at
  // 5000. There the scale runs from 0 to 4, and a picture from 2 to 4 covers the heights 500 to
  // 1000.
  ASSERT_TRUE(grouped.LoadBytes(
      "{\\rtf1\\paperw6000\\margl0\\margr0 a{\\shpgrp{\\*\\shpinst\\shpleft1000\\shptop0\\shpright3000\\shpbottom1000"
      "\\shpwr3{\\sp{\\sn posh}{\\sv 3}}" +
      sides("group", {10, 10, 30, 20}) + "{\\shpgrp{\\*\\shpinst" + sides("rel", {20, 10, 30, 20}) +
      sides("group", {0, 0, 4, 4}) + "{\\shp{\\*\\shpinst" + sides("rel", {0, 2, 4, 4}) +
      "{\\sp{\\sn shapeType}{\\sv 75}}{\\sp{\\sn pib}{\\sv{\\pict\\pngblip " + png + "}}}}}}}}}b\\par}"));
  EXPECT_EQ(DumpPar(*grouped.Pars[0]), "a{shape anchor}{/shape anchor}b¶");
  ASSERT_EQ(grouped.Shapes.Count(), 1);
  EXPECT_EQ(grouped.Shapes[0]->Props.RelRect, (RECT{5000, 500, 6000, 1000}));  // at the right edge
  EXPECT_EQ(grouped.Shapes[0]->Props.WrapKind, wkNone);
}

// The cases give one picture format of old Windows and three forms of that of the Macintosh. In
// each the first pixel of the top line is light and the eighth dark, so swapped colours, a wrong
// start of the data or wrong unpacking show.
TEST(RtfReader, BitmapsOfOldSystems) {
  const std::string frame = "0000000000020008", area = frame + frame + "0000", line = "0000000000010040";
  const std::string colors =
      "8020" + frame + "0000000400000000004800000048000000100020000300080000000000000000" + "00000000";
  const std::string row = "0cfdfffd00fdfffd00fdfffd00";
  const std::pair<const char*, std::string> cases[] = {
      {"wbitmap0\\wbmbitspixel1\\wbmplanes1\\wbmwidthbytes2\\picw8\\pich2", "f0000f00"},
      {"macpict", "0000" + frame + "1101900002" + area.substr(0, 16) + area + "0f00f000ff"},
      {"macpict", "0000" + line + "1101980008" + line + line + line + "000004fd0ffdf0ff"},
      {"macpict",
       "0000" + frame + "001102ff0c00" + std::string(48, '0') + "009a000000ff" + colors + area + row + row + "00ff"}};
  for (const auto& [kind, bytes] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a{\\pict\\" + std::string(kind) + " " + bytes + "}\\par}"));
    ASSERT_EQ(doc.Shapes.Count(), 1) << kind << bytes;
    const std::unique_ptr<TBitmap> pixels = doc.Shapes[0]->Graphic->GetBitmap();
    EXPECT_EQ(pixels->GetScanLine(0)[0], 0xFF) << bytes;
    // A pixel takes three bytes, so the eighth begins at 7 * 3.
    EXPECT_EQ(pixels->GetScanLine(0)[7 * 3], 0) << bytes;
  }
}

// \plain sets the text back to the language of the header. If this has none, the Normal style
// gives 1031. If it has one, it wins over the style, also where 255 means no proofing.
TEST(RtfReader, TheNormalStyleGivesTheLanguageWhenTheHeaderDoesNot) {
  for (const auto& [header, language] : {std::pair{"", 1031}, {"\\deflang1040", 1040}, {"\\deflang255", NoProofing}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(std::string("{\\rtf1") + header + R"({\stylesheet{\s0\lang1031 Normal;}}\pard\plain a\par})"));
    EXPECT_EQ(doc.GetCharFormatAt({0, 0})[cpLanguage], language);
  }
  // Without a header or a style to give one, the language is that of the default format.
  TDoc old;  // none says one: it is the user's
  ASSERT_TRUE(old.LoadBytes("{\\rtf1\\pard\\plain a\\par}"));
  EXPECT_EQ(old.GetCharFormatAt({0, 0})[cpLanguage], DefaultCharFormat()[cpLanguage]);
}

TEST(RtfReader, ABoxIsFourBorders) {
  const std::string box = Read(R"({\rtf1\pard\box\brdrs\brdrw10\brsp40 a\par})");
  EXPECT_EQ(box, Read(R"({\rtf1\pard\brdrt\brdrs\brdrw10\brsp40\brdrl\brdrs\brdrw10\brsp40\brdrb\brdrs\brdrw10\brsp40)"
                      R"(\brdrr\brdrs\brdrw10\brsp40 a\par})"));
  // A reader that knew neither way of writing borders would give the same for both, so the result
  // must also differ from plain text.
  EXPECT_NE(box, "a¶\n");
}

// The first \sect follows a finished paragraph directly, so its own paragraph is empty. It takes
// no number and b is 2, unless \listtext shows that one stood there; then it counts and the last
// is 4.
TEST(RtfReader, ASectionBreakAloneIsNoHeadingAndNoItemUnlessItShowsANumber) {
  for (const auto& [label, expected] : {std::pair("", u"1. 2. 3. "), {R"({\listtext 2.})", u"1. 2. 3. 4. "}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
        R"({\*\listoverridetable{\listoverride\listid1\ls1}}\pard\ls1{\listtext 1.}a\par)" +
        std::string(label) + R"(\sect b\sect c\par})"));
    doc.PaginateAll();
    std::u16string numbers;
    for (int par = 0; par < 4; par++) numbers += doc.Pars[par]->GetListNumberText();
    EXPECT_EQ(numbers, expected);
  }
  // The empty paragraph still has \s1 in force, but would stand as an empty heading in an outline.
  // The b behind the break is a heading again.
  TDoc headings;
  ASSERT_TRUE(headings.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 a\par\sect b\par})"));
  EXPECT_EQ(headings.Pars[1]->Format[ppOutlineLevel], BodyText);
  EXPECT_EQ(headings.Pars[2]->Format[ppOutlineLevel], 0);
}

// RTF asks a style to repeat what it inherits, so what is missing has its default: size 24, no
// colour. LibreOffice leaves it out, and there the style must take size 22, colours, kerning and
// hyphenation from Normal, on which it is based.
TEST(RtfReader, LibreOfficeLeavesOutSomeOfWhatIsInherited) {
  for (const auto& [generator, size, unhyphenated, shading, kerning] :
       {std::tuple("LibreOffice/7.4", 22, 1, 0xFF, 2), {"Other", 24, 0, AutoColor, 0}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        std::string(R"({\rtf1{\colortbl;\red255\green0\blue0;})"
                    R"({\stylesheet{\s0\fs22\hyphpar0\cbpat1\cf1\kerning1 Normal;}{\s1\sbasedon0\i Text;}})"
                    R"({\*\generator )") +
        generator + R"(}\pard\plain\s1\i a\par\pard\plain\s1\hyphpar1\i a\par})"));
    TCharFormat chars;
    TParFormat pars;
    doc.Pars[0]->GetStyle()->ResolveFormat(&chars, &pars);
    // Both are checked: what the style comes to, and what the text really has, which \plain set
    // back before.
    for (const TCharFormat& format : {chars, doc.Pars[0]->GetPlainFormat(0)}) {
      EXPECT_EQ(format[cpSize], size);
      // One value serves for text and background, as both are colour 1, red, whose value is 0xFF
      // because red is the lowest byte.
      EXPECT_EQ(format[cpColor], shading);
      EXPECT_EQ(format[cpKerning], kerning);
    }
    for (const TParFormat& format : {pars, doc.Pars[0]->Format}) {
      EXPECT_EQ(format[ppNoHyphenation], unhyphenated);
      EXPECT_EQ(format[ppShading], shading);
    }
    // What a paragraph says itself wins over its style, whichever program wrote it.
    EXPECT_EQ(doc.Pars[1]->Format[ppNoHyphenation], 0);
  }
}

// The level has an indent of 567 and the style 720, and LibreOffice writes the sum, 1287. The
// list's own 567 must be left of it. If another \li720 follows, this is meant for the paragraph
// and stays.
TEST(RtfReader, LibreOfficeAddsTheIndentOfAnItemsStyleToThatOfItsList) {
  for (const auto& [words, indent] : {std::pair(R"(\li720\ls1\li1287)", 567), {R"(\li720\ls1\li1287\li720)", 720}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext \'02\'00.;})"
                                          R"({\levelnumbers\'01;}\fi-283\li567}\listid1}})"
                                          R"({\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})"
                                          R"({\*\generator LibreOffice/7.4}\pard\plain)") +
                              words + R"(\fi-283 a\par})"));
    EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], indent) << words;
  }
}

// LibreOffice may leave out \ilvl. Then the level is the one whose left and first-line indents
// both match: 709 with -283 is the second. 709 with 0 matches none and stays on the first, and an
// \ilvl that is there wins over the indents.
TEST(RtfReader, LibreOfficeSaysTheLevelOfAnItemByItsIndents) {
  for (const auto& [words, level] : {std::pair(R"(\ls1\li567\fi-567)", 0),
                                     {R"(\ls1\li709\fi-283)", 1},
                                     {R"(\ls1\li709\fi0)", 0},
                                     {R"(\ilvl0\ls1\li709\fi-283)", 0}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(std::string(R"({\rtf1{\*\listtable{\list)"
                                  R"({\listlevel\levelnfc0{\leveltext \'01\'00;}{\levelnumbers\'01;}\fi-567\li567})"
                                  R"({\listlevel\levelnfc4{\leveltext \'01\'01;}{\levelnumbers\'01;}\fi-283\li709})"
                                  R"(\listid1}}{\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})"
                                  R"({\*\generator LibreOffice/7.4}\pard\plain)") +
                      words + R"( a\par})"));
    EXPECT_EQ(doc.Pars[0]->Format[ppListLevel], level) << words;
  }
}

// The style itself has no list in the file. It gets one only if LibreOffice wrote the file and
// each paragraph of that style has the number: one without \ls1 is enough against it. The b
// between them has another style and doesn't count.
TEST(RtfReader, LibreOfficeNumbersTheParagraphsOfAHeadingsStyleAndNotTheStyle) {
  for (const auto& [generator, second, numbered] :
       {std::tuple("LibreOffice/7.4", "\\ls1", true), {"LibreOffice/7.4", "", false}, {"Other", "\\ls1", false}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\outlinelevel0 heading 1;}})"
                                          R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;})"
                                          R"({\levelnumbers\'01;}}\listid1}}{\*\listoverridetable)"
                                          R"({\listoverride\listid1\ls1}}{\*\generator )") +
                              generator + R"(}\pard\s1\ls1 a\par\pard\s0 b\par\pard\s1)" + second + R"( c\par})"));
    EXPECT_EQ(doc.Pars[0]->GetStyle()->HasList(), numbered) << generator << second;
  }
}

// The \par behind the field closes a paragraph whose \qr stood in groups that have ended, so by
// the braces it is centred again. For LibreOffice the inner alignment counts. Its \par before
// \sect also ends the same paragraph as the break, where others have an empty one in between:
// three paragraphs instead of four.
TEST(RtfReader, LibreOfficeEndsParagraphsBeforeTheirSectionAndBehindTheirField) {
  for (const auto& [generator, pars, alignment] : {std::tuple("LibreOffice/7.4", 3, paRight), {"Other", 4, paCenter}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string(R"({\rtf1{\*\generator )") + generator +
                              R"(}\pard\qc {\field{\*\fldinst TOC}{\fldrslt {{\b Table}\par\pard\qr {{A\tab 1}}}}}\par)"
                              R"(\sect\sectd\sbknone\pard b\par})"));
    EXPECT_EQ(doc.Pars.Count(), pars);
    EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], alignment);
    EXPECT_EQ(doc.Sections.size(), 2);
  }
}

// With this flag the document ends in a paragraph mark, even if the file is empty. A table at the
// end gets a paragraph behind it, so there is a place for the caret outside the table.
TEST(RtfReader, WhatAWindowNeeds) {
  EXPECT_EQ(Read("{\\rtf1 a}", {sfEndWithParMark}), "a¶\n");
  EXPECT_EQ(Read("{\\rtf1}", {sfEndWithParMark}), "¶\n");
  EXPECT_EQ(Read("{\\rtf1\\trowd\\cellx900\\intbl a\\cell\\row}", {sfEndWithParMark}),
            "a{cell}  InTable 1\n{row}  InTable 1\n¶\n");
}

}  // namespace
