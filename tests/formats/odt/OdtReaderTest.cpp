// What ODT files become.
#include <gtest/gtest.h>

#include "document/model/FieldCodes.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/Writing.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "tests/formats/Outline.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/Packages.h"

namespace {

// One row for OdtReading: Text is the markup of an ODT body, which MakeOdt packs into a file, and
// Expected is what Outline makes of the loaded document. In that notation ¶ ends a paragraph,
// {section} stands in place of the ¶ where a section ends, and the other braces show fields,
// notes, bookmarks and headers.
struct TCase {
  const char* Name;
  std::string Text, Expected;
  // Rows that leave it out expect that nothing was lost. It is compared apart from the text, for
  // the text may be complete although something else is gone: a table gives "a¶b¶" with all its
  // words, but its cells are not kept and LostContent must say so.
  bool Lost = false;
};

class OdtReading : public testing::TestWithParam<TCase> {};

// A file that does not load ends the row at once, as an outline of a document that failed would
// say nothing. Outline and LostContent are both compared, so a failing row shows both differences
// in one run.
TEST_P(OdtReading, Gives) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeOdt(GetParam().Text), dfODT));
  EXPECT_EQ(Outline(doc), GetParam().Expected);
  EXPECT_EQ(doc.LostContent, GetParam().Lost);
}

// Blanks count inside a paragraph and are dropped around it; text:c='2' gives two of them, while a
// count of 70000 gives none. The words of a shape move behind the paragraph that holds it, hence
// "ac¶b¶" and not "ab¶c¶". Dropdown_Selected counts from 0, so 1 picks b out of a and b. An empty
// section leaves no mark, and one with text closes the paragraph before it with {section}. The
// link '#1.a|outline' finds the heading "a", though that heading carries no number here.
const TCase cases[] = {
    {"BlanksCountBelowAParagraph",
     "\n <text:p><text:meta>a <x>b</x> c</text:meta><text:s text:c='2'/>d<text:s text:c='70000'/><text:title> "
     "e</text:title></text:p>\n",
     "a b c  d{field} e{/field}¶"},
    {"ANoteOfTwoParagraphs",
     "<text:p>a<text:note text:note-class='footnote'><text:note-citation>1</text:note-citation><text:note-body>\n"
     "<text:p>b</text:p> <text:p>c</text:p></text:note-body></text:note>d</text:p>",
     "a{noteref}{notemark}{/noteref}d¶{note}{notemark}{notemark}{/notemark}b¶c¶{/note}"},
    {"TablesAreParagraphs",
     "<table:table><table:table-row><table:table-cell><text:p>a</text:p></table:table-cell>"
     "<table:table-cell><text:p>b</text:p></table:table-cell></table:table-row></table:table>",
     "a¶b¶", true},
    {"TheTextOfShapesFollowsTheirParagraph",
     "<text:p>a<draw:custom-shape> <svg:desc>no</svg:desc> <text:p>b</text:p></draw:custom-shape>c</text:p>", "ac¶b¶",
     true},
    {"WhatIsNotText",
     "<text:tracked-changes><text:p>no</text:p></"
     "text:tracked-changes><text:alphabetical-index><text:alphabetical-index-source>no"
     "</text:alphabetical-index-source><text:p>a<office:annotation><text:p>no</text:p></office:annotation></text:p></"
     "text:alphabetical-index>",
     "a¶", true},
    {"NoSectionIsEmpty",
     "<text:p>a</text:p><text:section/><text:p>b</text:p><text:section><text:p>c</text:p></text:section>",
     "a¶b{section}c¶"},
    {"AListOfAFormShowsWhatWasChosen",
     "<text:p><field:fieldmark field:type='x.FORMDROPDOWN'><field:param field:name='Dropdown_ListEntry' "
     "field:value='a'/><field:param field:name='Dropdown_ListEntry' field:value='b'/><field:param "
     "field:name='Dropdown_Selected' field:value='1'/></field:fieldmark></text:p>",
     "b¶", true},
    {"SoundsFollowTheirWord",
     "<text:p><text:ruby><text:ruby-base>a</text:ruby-base><text:ruby-text>b</text:ruby-text></text:ruby>c</text:p>",
     "a (b)c¶", true},
    {"WhatLibreOfficeCannotComputeIsAFieldAgain",
     "<text:p><field:fieldmark-start><field:param field:name='vnd.oasis.opendocument.field.code' "
     "field:value='STYLEREF A'/></field:fieldmark-start><field:fieldmark-separator/>a<field:fieldmark-end/>b</text:p>",
     "{field}a{/field}b¶"},
    {"AFixedDateIsText", "<text:p><text:date text:fixed='true'>hier</text:date></text:p>", "hier¶"},
    {"EntriesFindTheirHeadings", "<text:p><text:a xlink:href='#1.a|outline'>a</text:a></text:p><text:h>a</text:h>",
     "{field}a{/field}¶{bookmark}{/bookmark}a¶"},
};
// Name becomes part of the test's name. GoogleTest takes letters, digits and underscores there and
// wants each name once, so a new row with a blank or a name already used breaks the whole suite.
INSTANTIATE_TEST_SUITE_P(Odt, OdtReading, testing::ValuesIn(cases), [](const auto& info) { return info.param.Name; });

TEST(OdtReader, StylesListsAndPages) {
  // P inherits from B, which is defined in the other string, and asks for the page 'Bare'; that
  // request is what begins a second section. T wants half the size of its surroundings and weight
  // 400, which switches the inherited bold off. Level 2 of L displays two levels, so its number
  // has that of level 1 in front.
  const std::string automatic =
      "<style:style style:name='P' style:family='paragraph' style:parent-style-name='B' style:master-page-name='Bare'/>"
      "<style:style style:name='T' style:family='text'><style:text-properties fo:font-size='50%' "
      "fo:font-weight='400'/></style:style>"
      "<text:list-style style:name='L'><text:list-level-style-number text:level='1' style:num-format='I'/>"
      "<text:list-level-style-number text:level='2' style:num-format='a' text:display-levels='2' "
      "style:num-suffix=')'/></text:list-style>";
  // B takes 120% of the 12pt of A and inherits bold and both margins from it. The page 'Standard'
  // has a header and three columns, 'Bare' has neither. The columns are measured in shares, 1 + 2
  // + 1 = 4 of the text width.
  const std::string styles =
      "<office:styles><style:style style:name='A' style:family='paragraph'><style:text-properties fo:font-size='12pt' "
      "fo:font-weight='bold'/>"
      "<style:paragraph-properties fo:margin-left='2.54cm' fo:margin-top='10mm'/></style:style>"
      "<style:style style:name='B' style:family='paragraph' style:parent-style-name='A'><style:text-properties "
      "fo:font-size='120%'/></style:style>"
      "</office:styles><office:automatic-styles><style:page-layout style:name='M'><style:page-layout-properties>"
      "<style:columns fo:column-count='3'><style:column style:rel-width='1*'/><style:column style:rel-width='2*'/>"
      "<style:column "
      "style:rel-width='1*'/></style:columns></style:page-layout-properties></style:page-layout></"
      "office:automatic-styles>"
      "<office:master-styles><style:master-page style:name='Standard' "
      "style:page-layout-name='M'><style:header><text:p>haut</text:p>"
      "</style:header></style:master-page><style:master-page style:name='Bare'/></office:master-styles>";
  // Put into two lists. The second names no style and says continue-numbering, so it must take
  // over both the style and the count of the first.
  const std::string item =
      "<text:list-item><text:p>c</text:p><text:list><text:list-item><text:p>d</text:p></text:list-item></text:list></"
      "text:list-item>";
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeOdt("<text:p text:style-name='B'>a<text:span text:style-name='T'>b</text:span></text:p><text:p "
                            "text:style-name='P'/>"
                            "<text:list text:style-name='L'>" +
                                item + "</text:list><text:list text:continue-numbering='true'>" + item + "</text:list>",
                            automatic, styles),
                    dfODT));
  // The paragraphs are 0 "ab", 1 the empty one on 'Bare', and 2 to 5 c, d, c, d; the indexes below
  // rest on this. 'Bare' gets an area with an empty paragraph of its own, so "haut" appears once.
  EXPECT_EQ(Outline(doc), "ab{section}¶c¶d¶c¶d¶{header/footer}haut¶{/header/footer}{header/footer}¶{/header/footer}");
  TPar& first = *doc.Pars[0];
  EXPECT_EQ(doc.Styles[1]->NextStyle, 1) << "Return goes on with the style";
  // Lengths are kept in twips, 1440 to the inch: 2.54cm is 1440, and 10mm is 566.9, rounded to
  // 567. Both come from A through B.
  EXPECT_EQ(first.Format[ppLeftIndent], 1440);
  EXPECT_EQ(first.Format[ppSpaceBefore], 567);
  // Sizes are half points, and a position takes the format of the character before it: 1 is "a", 2
  // is "b". 12pt is 24, and 120% of that is 28.8, kept as 29. Half of 29 is 14.5, kept as 15; half
  // of the unrounded 28.8 would have ended at 14.
  EXPECT_EQ(first.GetPlainFormat(1)[cpSize], 29);
  EXPECT_EQ(first.GetPlainFormat(2)[cpSize], 15);
  EXPECT_EQ(first.GetPlainFormat(2)[cpBold], 0);
  // The last "d" stands below the second "c", which is II because the lists go on, and its own
  // level has begun at a again. The dot joins the two levels; level 1 has no suffix in the file.
  EXPECT_TRUE(doc.Pars[5]->GetListNumberText().starts_with(u"II.a)"));
  // The shares divide 9072 twips: one quarter is 2268, two quarters are 4536.
  const auto& columns = doc.Sections[0]->Format.Columns;
  EXPECT_EQ((std::vector{columns[0].Width, columns[1].Width, columns[2].Width}), (std::vector{2268, 4536, 2268}));
}

// Columns are filled evenly when a section break follows their last paragraph, which the outline
// shows as a second {section}. That is what a plain section gets; the attribute
// text:dont-balance-text-columns prevents it, and so does a footnote in the last paragraph.
TEST(OdtReader, ColumnsAtTheEndOfTheTextAreFilledEvenly) {
  const std::string note =
      "<text:note text:note-class='footnote'><text:note-body><text:p>n</text:p></text:note-body></text:note>";
  const struct {
    std::string Says, Last;
    bool Evenly;
  } cases[] = {{"", "b", true},
               {"text:dont-balance-text-columns='true'", "b", false},
               {"", "b" + note, false}};  // an empty page would follow them
  for (const auto& row : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p>a</text:p><text:section text:style-name='S'><text:p>" + row.Last + "</text:p></text:section>",
                "<style:style style:name='S' style:family='section'><style:section-properties " + row.Says +
                    "><style:columns fo:column-count='2'/></style:section-properties></style:style>"),
        dfODT));
    // Two truth values are compared, so the rows that are not balanced must also lack the second
    // break. What stands behind "b" is left open, since the third row has a note there.
    EXPECT_EQ(Outline(doc).starts_with("a{section}b{section}"), row.Evenly) << row.Says << row.Last;
  }
}

TEST(OdtReader, TheTextOfAnItemStandsBesideItsLabel) {
  // Twips, 567 to the centimetre. Left adds the paragraph's own margin of 1cm, the space before
  // the label and the label's width: 567 + 567 + 283 = 1417 in the first row, 567 + 0 + 567 = 1134
  // in the second, 3 x 567 = 1701 in the third. First goes back by the width of the label, but for
  // a label aligned to its end by its distance from the text, 0.5cm or 283, where the label then
  // ends.
  const struct {
    const char* Position;
    int32_t Left, First;
    int Alignment;
  } cases[] = {
      {"text:space-before='1cm' text:min-label-width='0.5cm'", 1417, -283, 0},
      {"text:min-label-width='1cm'", 1134, -567, 0},
      {"text:space-before='1cm' text:min-label-width='1cm' text:min-label-distance='0.5cm' fo:text-align='end'", 1701,
       -283, 2},
  };
  for (const auto& [position, left, first, alignment] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:list text:style-name='L'><text:list-item><text:p text:style-name='P'>a</text:p></text:list-item>"
                "</text:list>",
                "<style:style style:name='P' style:family='paragraph'><style:paragraph-properties "
                "fo:margin-left='1cm'/></style:style><text:list-style style:name='L'><text:list-level-style-bullet "
                "text:level='1' text:bullet-char='&#xF095;'><style:list-level-properties " +
                    std::string(position) +
                    "/><style:text-properties style:font-name='absente'/></text:list-level-style-bullet>"
                    "</text:list-style>"),
        dfODT));
    const TParFormat& format = doc.Pars[0]->Format;
    EXPECT_EQ(format[ppLeftIndent], left) << position;
    EXPECT_EQ(format[ppFirstIndent], first) << position;
    const TListLevel& level = doc.Pars[0]->GetList()->Level(0);
    EXPECT_EQ(level.Alignment, alignment) << position;
    // The label hangs to the left of the text, and a tab carries the text from there to the left
    // indent. Any other way to follow it would let the first line begin wherever the label ends.
    EXPECT_EQ(level.Follow, followTab) << position;
    // The character in the file, U+F095, lies in Unicode's private use area and has no meaning
    // apart from its font, so a common bullet takes its place.
    EXPECT_EQ(level.NumberText, u"•");  // nobody has that font
  }
}

TEST(OdtReader, ANumberHasTheLevelsOfItsListFormat) {
  // loext:num-list-format decides alone which levels are shown: "%2%)" gives "a)" without the I,
  // although text:display-levels asks for two. Text around the placeholders is kept, also a sign
  // beyond ASCII. The first pair gives the type of the list; the braces after it are converted to
  // that type.
  for (const auto& [format, number] : {std::pair("%2%)", u"a)"), {"§ %1%-%2%", u"§ I-a"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:list text:style-name='L'><text:list-item><text:p>a</text:p><text:list><text:list-item>"
                "<text:p>b</text:p></text:list-item></text:list></text:list-item></text:list>",
                "<text:list-style style:name='L'><text:list-level-style-number text:level='1' style:num-format='I'/>"
                "<text:list-level-style-number text:level='2' style:num-format='a' text:display-levels='2' "
                "loext:num-list-format='" +
                    std::string(format) + "'/></text:list-style>"),
        dfODT));
    EXPECT_TRUE(doc.Pars[1]->GetListNumberText().starts_with(number)) << format;
  }
}

TEST(OdtReader, ANumberKeepsItsLeadingZero) {
  TDoc doc;
  // The format is a sample of numbers and not a single sign. The start at 9 matters, for a number
  // of two digits would look the same with or without the leading zero.
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:list text:style-name='L'><text:list-item><text:p>a</text:p></text:list-item></text:list>",
              "<text:list-style style:name='L'><text:list-level-style-number text:level='1' "
              "style:num-format='01, 02, 03, ...' text:start-value='9'/></text:list-style>"),
      dfODT));
  EXPECT_TRUE(doc.Pars[0]->GetListNumberText().starts_with(u"09"));
}

TEST(OdtReader, TheOutlineNumbersHeadingsUnlessTheySayOtherwise) {
  // H and U are headings through their default outline level, N is a plain paragraph style. U,
  // like P among the automatic styles, brings a style:list-style-name attribute of its own and
  // leaves the outline by it. The outline gives level 1 a margin of 1in, which is checked along
  // with the numbers.
  const std::string styles =
      "<office:styles><style:style style:name='H' style:family='paragraph' style:default-outline-level='1'/>"
      "<style:style style:name='U' style:family='paragraph' style:default-outline-level='1' style:list-style-name=''/>"
      "<style:style style:name='N' style:family='paragraph'/><text:outline-style style:name='Outline'>"
      "<text:outline-level-style text:level='1' style:num-format='1'><style:list-level-properties "
      "text:list-level-position-and-space-mode='label-alignment'><style:list-level-label-alignment "
      "fo:margin-left='1in'/></style:list-level-properties></text:outline-level-style></text:outline-style>"
      "</office:styles>";
  const std::string automatic =
      "<style:style style:name='P' style:family='paragraph' style:parent-style-name='H' style:list-style-name=''/>"
      "<text:list-style style:name='L'><text:list-level-style-number text:level='1' style:num-format='A'/>"
      "</text:list-style>";
  // What the heading says, the list around it, and its number. The rows become one document and
  // share one count, so their order matters: 1, then three headings that neither show a number nor
  // use one up, then 2, then 7 by a restart. L counts for itself from A, so the list named
  // 'Outline', which is the outline itself, goes on with 8.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"text:style-name='H'", "", "1 "},
      {"text:style-name='P'", "", ""},
      {"text:style-name='U'", "", ""},
      {"text:style-name='H' text:is-list-header='true'", "", ""},
      {"text:style-name='N'", "", "2 "},
      {"text:style-name='H' text:restart-numbering='true' text:start-value='7'", "", "7 "},
      {"text:style-name='H'", "L", "A "},
      {"text:style-name='H'", "Outline", "8 "}};
  std::string text;
  for (const auto& [heading, list, number] : cases) {
    // The level stands on the heading itself, so a paragraph style that is no heading, such as N,
    // is numbered as well.
    const std::string node = "<text:h text:outline-level='1' " + heading + ">a</text:h>";
    text += list.empty()
                ? node
                : "<text:list text:style-name='" + list + "'><text:list-item>" + node + "</text:list-item></text:list>";
  }
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeOdt(text, automatic, styles), dfODT));
  // Paragraph i belongs to row i, because each row adds exactly one paragraph, in a list or not.
  for (int i = 0; i < std::ssize(cases); i++) {
    EXPECT_EQ(WideToUtf8(doc.Pars[i]->GetListNumberText()), std::get<2>(cases[i])) << i;
    // The indent of the outline, 1in or 1440, is lost together with the number where a style opts
    // out, as in rows 1 and 2. Row 3, a list header, loses its number and keeps the indent, and
    // row 6 keeps it too, since L says nothing about a position.
    EXPECT_EQ(doc.Pars[i]->Format[ppLeftIndent], i == 1 || i == 2 ? 0 : 1440) << i;
  }
}

TEST(OdtReader, AStyleNumbersItsParagraphsAsItSays) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p text:style-name='S'>a</text:p><text:list text:style-name='L'><text:list-item>"
              "<text:p text:style-name='S'>b</text:p></text:list-item></text:list>",
              "",
              "<office:styles><style:style style:name='S' style:family='paragraph' style:list-style-name='L'/>"
              "<text:list-style style:name='L'><text:list-level-style-number text:level='1' style:num-format='a'/>"
              "</text:list-style></office:styles>"),
      dfODT));
  // Both paragraphs have the style S, which names the list L. While reading, that alone does not
  // number a paragraph; it must also stand in a list.
  EXPECT_EQ(doc.Pars[0]->GetListNumberText(), u"");
  EXPECT_EQ(doc.Pars[1]->GetListNumberText(), u"a ");
  // Given by hand, the same style does number its paragraph. The first one now becomes a, so the
  // second moves from a to b without being touched. The index of S is taken from the second
  // paragraph.
  doc.ApplyStyle(doc.GetParRange(0), doc.Pars[1]->Format[ppStyle], true);
  EXPECT_EQ(doc.Pars[1]->GetListNumberText(), u"b ");
}

TEST(OdtReader, NumbersBeginAnewWhereAnItemSaysSo) {
  // The item that begins anew holds two paragraphs, and an item gives its number to the first of
  // them.
  const std::string item = "<text:list-item><text:p>a</text:p></text:list-item>",
                    anew = "<text:list-item text:start-value='5'><text:p>a</text:p><text:p>b</text:p></text:list-item>";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeOdt("<text:list text:style-name='L'>" + item + anew + item + "</text:list>",
                                    "<text:list-style style:name='L'><text:list-level-style-number text:level='1' "
                                    "style:num-format='1'/></text:list-style>"),
                            dfODT));
  std::string numbers;
  for (int i = 0; i < doc.Pars.Count(); i++) numbers += WideToUtf8(doc.Pars[i]->GetListNumberText()) + "|";
  // Read as 1, 5, no number for the second paragraph of the item, and 6: the list goes on from the
  // new start and not from its old count.
  EXPECT_EQ(numbers, "1 |5 ||6 |");
}

TEST(OdtReader, ACoverHasItsOwnHeaderAndThePagesBehindItTheirs) {
  const std::string pages =
      "<office:master-styles><style:master-page style:name='Cover' "
      "style:next-style-name='Standard'/><style:master-page "
      "style:name='Standard'><style:footer><text:p>bas</text:p></style:footer></style:master-page></"
      "office:master-styles>";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p text:style-name='P'>a</text:p>",
              "<style:style style:name='P' style:family='paragraph' style:master-page-name='Cover'/>", pages),
      dfODT));
  // 'Cover' names 'Standard' as the page behind it, so a single section with a title page holds
  // them both. The footer belongs to the pages that follow, and the slot of the first page stays
  // null, as the cover has no footer of its own.
  EXPECT_TRUE(doc.Sections[0]->PageSetup.TitlePage);
  EXPECT_TRUE(doc.Sections[0]->HeaderFooters[hsFooter]);
  EXPECT_FALSE(doc.Sections[0]->HeaderFooters[hsFirstFooter]);
}

// A page of a master page, and what its header and footer say.
std::string MasterPage(const std::string& name, const std::string& next, const std::string& header,
                       const std::string& others = {}) {
  // The strings go into the markup as they are, so they must not hold an apostrophe or a "<". The
  // layout is named 'L' throughout; tests about margins or the usage of a page define it, the rest
  // leave it undefined. Further elements, such as a header for the first page, go behind the
  // common header.
  return "<style:master-page style:name='" + name + "' style:next-style-name='" + next +
         "' style:page-layout-name='L'><style:header><text:p>" + header + "</text:p></style:header>" + others +
         "</style:master-page>";
}

// Looks at the first section and the first paragraph of its area. A slot without an area gives the
// same empty text as an area without words, so a caller cannot tell the two apart by this.
std::string HeaderText(TDoc& doc, THeaderSlot slot) {
  const TField* area = doc.Sections[0]->HeaderFooters[slot];
  if (!area) return "";
  std::u16string text = doc.Pars[NoteBodyRange(doc, *area).Start.Par]->GetText();
  // The text of a paragraph may hold control characters, which would spoil a comparison with plain
  // words.
  std::erase_if(text, [](char16_t c) { return c < u' '; });
  return WideToUtf8(text);
}

TEST(OdtReader, WhiteTextKeepsTheColourOfItsCell) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt(
          "<table:table><table:table-row><table:table-cell table:style-name='C'><text:p>a</text:p></table:table-cell>"
          "<table:table-cell><text:p>b</text:p></table:table-cell></table:table-row></table:table>",
          "<style:style style:name='C' style:family='table-cell'><style:table-cell-properties "
          "fo:background-color='#0000ff'/></style:style>"),
      dfODT));
  // Tables become paragraphs, so the fill of a cell has nowhere to go but the shading of its text;
  // without it, white words on a blue cell would stand on white paper. Colours are kept with red
  // in the lowest byte, hence #0000ff is 0xFF0000.
  EXPECT_EQ(doc.Pars[0]->Format[ppShading], 0xFF0000);
  EXPECT_EQ(doc.Pars[1]->Format[ppShading], AutoColor);
}

TEST(OdtReader, PagesGoOnBehindAPageBreak) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeOdt("<text:p text:style-name='P'>a</text:p><text:p text:style-name='Q'>b</text:p>"
                            "<table:table table:style-name='T'><text:p>c</text:p></table:table>",
                            "<style:style style:name='P' style:family='paragraph' style:master-page-name='Other'/>"
                            "<style:style style:name='Q' style:family='paragraph'><style:paragraph-properties "
                            "fo:break-before='page'/></style:style><style:style style:name='T' style:family='table'>"
                            "<style:table-properties fo:break-before='page'/></style:style>",
                            "<office:master-styles>" + MasterPage("Standard", "", "no") +
                                MasterPage("Other", "", "yes") + "</office:master-styles>"),
                    dfODT));
  // The first paragraph asks for 'Other', so the document begins on that page instead of
  // 'Standard', and no section comes before it. The page breaks behind it change neither the
  // master page nor the section, which is why the header stays "yes".
  ASSERT_EQ(doc.Sections.size(), 1u);
  EXPECT_EQ(HeaderText(doc, hsHeader), "yes");
  EXPECT_EQ(doc.Pars[1]->Format[ppPageBreakBefore], 1);
  // A break before a table belongs to the table's style, and passes to the first paragraph of its
  // text.
  EXPECT_EQ(doc.Pars[2]->Format[ppPageBreakBefore], 1);
}

TEST(OdtReader, AParagraphMayBeginAColumn) {
  for (const bool columns : {false, true}) {  // where there are any
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:section text:style-name='S'><text:p>a</text:p><text:p text:style-name='P'>b</text:p>"
                "</text:section>",
                "<style:style style:name='P' style:family='paragraph'><style:paragraph-properties "
                "fo:break-before='column'/></style:style><style:style style:name='S' style:family='section'>"
                "<style:section-properties><style:columns fo:column-count='" +
                    std::string(columns ? "2" : "1") + "'/></style:section-properties></style:style>"),
        dfODT));
    // The break is a character in front of the paragraph's text and not one of its properties. A
    // section of a single column must not get one.
    EXPECT_EQ(doc.Pars[1]->GetChar(0) == scColumnBreak, columns);
  }
}

// An update must not show another page, nor the name of a chapter for its number.
TEST(OdtReader, NumbersOfPagesAndChaptersStayWhatTheyAre) {
  // The element with its attributes, the text it shows, and the codes expected. An empty list
  // means that the text stays and no field is made. Number and name of a chapter together need two
  // fields, as each code gives one of them.
  const std::tuple<const char*, const char*, std::vector<std::u16string>> cases[] = {
      {"page-number text:select-page='current'", "4", {u"PAGE"}},
      {"page-number text:select-page='next'", "4", {}},
      {"page-number text:page-adjust='2'", "4", {}},
      {"chapter text:display='name'", "Le vin", {u"STYLEREF \"Heading 1\""}},
      {"chapter text:display='number'", "2", {u"STYLEREF \"Heading 1\" \\n"}},
      {"chapter text:display='number-and-name'",
       "2 Le vin",
       {u"STYLEREF \"Heading 1\" \\n", u"STYLEREF \"Heading 1\""}},
  };
  for (const auto& [element, text, codes] : cases) {
    TDoc doc;
    // The closing tag takes the name without attributes, so "page-number text:page-adjust='2'" is
    // cut at its first blank.
    const std::string name = std::string(element).substr(0, std::string_view(element).find(' '));
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p><text:" + std::string(element) + ">" + text + "</text:" + name + "></text:p>"), dfODT));
    // The words of the file remain whether or not a field encloses them, so reading does not
    // compute them anew.
    EXPECT_EQ(WideToUtf8(doc.GetParTextWithLabel(0)), text);
    std::vector<std::u16string> found;
    for (const TField* field : doc.CollectFields(doc.GetMainTextRange(), fkField)) found.push_back(field->Code);
    EXPECT_EQ(found, codes) << element;
  }
}

TEST(OdtReader, BreaksMayStandBehindAParagraphOrATable) {
  for (const std::string_view kind : {"page", "column"}) {
    TDoc doc;
    // Continues "<style:paragraph" or "<style:table" below and also closes the style. One string
    // thus serves both kinds, but each of them must be opened right in front of it.
    const std::string breaks = "-properties fo:break-after='" + std::string(kind) + "'/></style:style>";
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt(
            "<text:section text:style-name='S'><text:p text:style-name='P'>a</text:p><text:p>b</text:p><table:table "
            "table:style-name='T'><text:p>c</text:p><text:p>d</text:p></table:table><text:p>e</text:p></text:section>",
            "<style:style style:name='P' style:family='paragraph'><style:paragraph" + breaks +
                "<style:style style:name='T' style:family='table'><style:table" + breaks +
                "<style:style style:name='S' style:family='section'><style:section-properties><style:columns "
                "fo:column-count='2'/></style:section-properties></style:style>"),
        dfODT));
    // The text is a, b, then a table of c and d, then e. A break behind something becomes a break
    // before what follows, so it is looked for at b (1) and e (4), and must be missing at the
    // other three, also inside the table.
    for (int par = 0; par < 5; par++) {
      const bool begins =
          kind == "page" ? doc.Pars[par]->Format[ppPageBreakBefore] == 1 : doc.Pars[par]->GetChar(0) == scColumnBreak;
      EXPECT_EQ(begins, par == 1 || par == 4) << kind << par;
    }
  }
}

// A page of 21 x 29.7 cm, or one that is turned.
std::string PageLayout(const std::string& name, const std::string& top, bool turned = false) {
  // Turning swaps width and height and leaves the top margin alone. The other margins are not
  // given.
  return "<style:page-layout style:name='" + name + "'><style:page-layout-properties fo:page-width='" +
         (turned ? "29.7cm" : "21cm") + "' fo:page-height='" + (turned ? "21cm" : "29.7cm") + "' fo:margin-top='" +
         top + "'/></style:page-layout>";
}

// The layouts handed in must define 'C' for the cover and 'S' for the pages behind it, since the
// master pages refer to them by these names.
std::string CoveredPages(const std::string& layouts) {
  return "<office:automatic-styles>" + layouts +
         "</office:automatic-styles><office:master-styles><style:master-page style:name='Cover' "
         "style:next-style-name='Standard' style:page-layout-name='C'/><style:master-page style:name='Standard' "
         "style:page-layout-name='S'/></office:master-styles>";
}

// Paragraphs of the style P begin on the page 'Cover'. It is an automatic style and goes in front
// of others in the same string.
constexpr const char* OnCover = "<style:style style:name='P' style:family='paragraph' style:master-page-name='Cover'/>";

TEST(OdtReader, TheTextOfAFirstPageBeginsWhereItsMarginsSay) {
  // Tried both ways round, so that a first page with the larger margin and one with the smaller
  // are both covered.
  for (const auto& [cover, others] : {std::pair{"6cm", "2cm"}, {"2cm", "6cm"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p text:style-name='P'>a</text:p><text:p text:style-name='B'>b</text:p>",
                std::string(OnCover) + "<style:style style:name='B' style:family='paragraph'>"
                                       "<style:paragraph-properties fo:break-before='page'/></style:style>",
                CoveredPages(PageLayout("C", cover) + PageLayout("S", others))),
        dfODT));
    // Pages of the same paper share a section even if their top margins differ; a cover on turned
    // paper gets one of its own.
    EXPECT_EQ(doc.Sections.size(), 1u);
    // Pages exist once the text is laid out, and the check of their number keeps the indexes below
    // within bounds.
    doc.PaginateAll();
    ASSERT_EQ(doc.PageCount(), 2);
    for (const int page : {0, 1}) {
      // 6cm is 3402 twips and 2cm is 1134. The view makes this a comparison of characters, where
      // the bare pointers would compare addresses. The tolerance of 40 twips is 2pt, far less than
      // the 2268 between the two margins.
      const double wanted = std::string_view(page == 0 ? cover : others) == "6cm" ? 3402 : 1134;
      EXPECT_NEAR(doc.Pages[static_cast<size_t>(page)]->GetHeaderHeight(), wanted, 40) << cover << page;
    }
  }
}

TEST(OdtReader, LeftAndRightPagesMayMirrorEachOther) {
  // A layout that sets nothing but its side margins, so the two pages differ in these alone.
  const auto layout = [](const char* name, const char* left, const char* right) {
    return "<style:page-layout style:name='" + std::string(name) + "'><style:page-layout-properties fo:margin-left='" +
           left + "' fo:margin-right='" + right + "'/></style:page-layout>";
  };
  // The two pages name each other as next, and their margins are the same with the sides
  // exchanged: 2in and 1in, then 1in and 2in. Both conditions together make them a mirrored pair.
  const std::string pages =
      "<office:automatic-styles>" + layout("R", "2in", "1in") + layout("L", "1in", "2in") +
      "</office:automatic-styles><office:master-styles><style:master-page style:name='Standard' "
      "style:next-style-name='Left' style:page-layout-name='R'/><style:master-page style:name='Left' "
      "style:next-style-name='Standard' style:page-layout-name='L'/></office:master-styles>";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeOdt("<text:p>a</text:p>", "", pages), dfODT));
  EXPECT_FALSE(doc.LostContent);
  EXPECT_TRUE(doc.Sections[0]->PageSetup.MirrorMargins);
  // The margin of the page where the text begins, 'Standard' with 2in or 2880, is kept as it is;
  // the pages opposite get it exchanged. Nothing is lost by this, as the pair is fully described.
  EXPECT_EQ(doc.Sections[0]->PageSetup.Left, 2880);
}

TEST(OdtReader, AFirstPageOfAnotherPaperIsASectionOfItsOwn) {
  // The cover lies on turned paper and the rest on upright. A section has one size of paper, so
  // these cannot share one as two margins can.
  const std::string pages = CoveredPages(PageLayout("C", "2cm", true) + PageLayout("S", "2cm"));
  // Three ways to learn where the first page ends: a soft break between paragraphs, a soft break
  // within one, and a page break from a style. Sections end with whole paragraphs, so for the
  // break between b and c the entire paragraph moves to the second section.
  for (const char* next : {"<text:soft-page-break/><text:p>b</text:p>", "<text:p>b<text:soft-page-break/>c</text:p>",
                           "<text:p text:style-name='B'>b</text:p>"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p text:style-name='P'>a</text:p><text:p>a</text:p>" + std::string(next),
                std::string(OnCover) + "<style:style style:name='B' style:family='paragraph'>"
                                       "<style:paragraph-properties fo:break-before='page'/></style:style>",
                pages),
        dfODT));
    ASSERT_EQ(doc.Sections.size(), 2u) << next;
    // Two paragraphs stay on the cover, so the last index is 1 in all three cases.
    EXPECT_EQ(doc.Sections[0]->LastPar, 1);
    // The turned paper is wider than high, the pages behind it are higher than wide. Comparing
    // both sections also shows that neither took the size of the other.
    EXPECT_GT(doc.Sections[0]->PageSetup.Width, doc.Sections[0]->PageSetup.Height);
    EXPECT_LT(doc.Sections[1]->PageSetup.Width, doc.Sections[1]->PageSetup.Height);
  }
}

TEST(OdtReader, ATableOfContentsKnowsItsLevelsAndStyles) {
  // Begins in the middle of a tag: it adds an attribute to the source element opened below, then
  // closes that element. The style name is in encoded form, with _20_ for a blank.
  const std::string styles =
      " text:use-index-source-styles='true'><text:index-source-styles text:outline-level='1'>"
      "<text:index-source-style "
      "text:style-name='Ma_20_Figure'/></text:index-source-styles></text:table-of-content-source>";
  // The source, then levels and styles as read back from the field's code. Without styles, the 2
  // of the outline level comes through. With them, the list of styles carries everything: the
  // extra style at level 1 and, unless the outline is switched off, Heading 1 and Heading 2 by
  // name. Levels then reads 3.
  const std::tuple<std::string, int, const char16_t*> cases[] = {
      {"/>", 2, u""},
      {" text:use-outline-level='false'" + styles, 3, u"Ma Figure,1"},
      {styles, 3, u"Ma Figure,1,Heading 1,1,Heading 2,2"}};
  for (const auto& [source, levels, names] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(MakeOdt("<text:table-of-content><text:table-of-content-source text:outline-level='2'" + source +
                              "<text:index-body><text:p>a</text:p></text:index-body></text:table-of-content>"),
                      dfODT));
    // The index of fields must be brought up to date before Fields is read; the check of the count
    // then guards the access to its first entry.
    doc.UpdateFieldIndex();
    ASSERT_EQ(doc.Fields.Count(), 1);
    EXPECT_EQ(ParseTocField(doc.Fields[0]->Code).Levels, levels);
    EXPECT_EQ(ParseTocField(doc.Fields[0]->Code).Styles, names);
  }
}

TEST(OdtReader, IndexEntriesReferencesAndNumbersOfCaptionsAreFields) {
  TDoc doc;
  // The marks with start and end enclose their entry, and its text is gathered across a span while
  // the footnote between is left out. The other entries bring theirs in string-value.
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p><text:alphabetical-index-mark text:key1='a:b' text:string-value='c'/>"
              "<text:alphabetical-index-mark-start text:id='1'/>Le <text:span>Roux</text:span>"
              "<text:note text:id='n' text:note-class='footnote'>"
              "<text:note-body><text:p>n</text:p></text:note-body></text:note>"
              "<text:alphabetical-index-mark-end text:id='1'/> dit<text:user-index-mark text:index-name='Lieux' "
              "text:string-value='d'/> <text:bookmark-ref text:reference-format='page' text:ref-name='e'>7"
              "</text:bookmark-ref><text:reference-ref text:reference-format='text' text:ref-name='f g'>h"
              "</text:reference-ref> <text:note-ref text:reference-format='text' text:ref-name='n'>1</text:note-ref>"
              "<text:sequence text:name='Figure' style:num-format='1'>1</text:sequence></text:p>"),
      dfODT));
  EXPECT_FALSE(doc.LostContent);
  doc.UpdateFieldIndex();
  std::u16string codes;
  // Footnotes are in the same index of fields with a kind of their own and have to be passed over
  // here.
  for (const TField* field : doc.Fields) codes += field->Kind == fkField ? field->Code + u"|" : u"";
  // The colon within the key 'a:b' is escaped, because a bare one parts an entry from its
  // subentry: key a:b with c below it is a\:b:c. A target with a blank stands in quotes, and one
  // without does not. The entry for another index keeps that index's name behind \f.
  EXPECT_EQ(WideToUtf8(codes),
            R"(XE "a\:b:c"|XE "Le Roux"|XE "d" \f "Lieux"|PAGEREF e \h|REF "f g" \h|NOTEREF _Refn \h|)"
            R"(SEQ Figure \* Arabic|)");
  // A sequence-ref as bare as this does not pass silently: its loss is reported, whereas the
  // references above left the flag clear.
  ASSERT_TRUE(doc.LoadBytes(MakeOdt("<text:p><text:sequence-ref>1</text:sequence-ref></text:p>"), dfODT));
  EXPECT_TRUE(doc.LostContent);
}

TEST(OdtReader, PageNumbersBeginAnewWhereAPageSaysSo) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeOdt("<text:p>a</text:p><text:p text:style-name='P'>b</text:p>",
                                    "<style:style style:name='P' style:family='paragraph' "
                                    "style:master-page-name='Other'><style:paragraph-properties "
                                    "style:page-number='3'/></style:style>",
                                    "<office:master-styles>" + MasterPage("Standard", "", "a") +
                                        MasterPage("Other", "", "b") + "</office:master-styles>"),
                            dfODT));
  // The page number belongs to the section, so the paragraph with another master page must open
  // one before the number 3 can be set. The first section is not the one that restarts.
  ASSERT_EQ(doc.Sections.size(), 2u);
  EXPECT_EQ(doc.Sections[1]->PageNumberStart, 3);
}

TEST(OdtReader, LeftPagesAndRightPagesNameEachOtherAndACoverNamesThem) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p text:style-name='P'>a</text:p>",
              "<style:style style:name='P' style:family='paragraph' style:master-page-name='Cover'/>",
              "<office:master-styles>" +
                  MasterPage("Cover", "Left", "no", "<style:header-first><text:p>cover</text:p></style:header-first>") +
                  MasterPage("Left", "Right", "left") + MasterPage("Right", "Left", "right") +
                  "</office:master-styles>"),
      dfODT));
  // The cover has a common header "no" and one for the first page, "cover"; the latter wins. Of
  // the two pages that follow each other in turn, the one named Left fills the slot for even pages
  // and Right the usual one.
  EXPECT_EQ(HeaderText(doc, hsFirstHeader), "cover");
  EXPECT_EQ(HeaderText(doc, hsEvenHeader), "left");
  EXPECT_EQ(HeaderText(doc, hsHeader), "right");
  EXPECT_TRUE(doc.Sections[0]->PageSetup.EvenOddHeaders);
}

TEST(OdtReader, MarginsAreMirroredAndKeepTheDistanceFromTheHeader) {
  // dynamic-spacing tells whether a growing header may use up the gap below it. The header's least
  // height is 0, so its one line of text has to find room somewhere.
  for (const bool growsIntoGap : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p>a</text:p>", "",
                "<office:automatic-styles><style:page-layout style:name='L' style:page-usage='mirrored'>"
                "<style:page-layout-properties "
                "fo:margin-top='1in'/><style:header-style><style:header-footer-properties fo:min-height='0in' "
                "fo:margin-bottom='0.5in' style:dynamic-spacing='" +
                    std::string(growsIntoGap ? "true" : "false") +
                    "'/></style:header-style></style:page-layout></office:automatic-styles><office:master-styles>" +
                    MasterPage("Standard", "", "a") + "</office:master-styles>"),
        dfODT));
    const TPageSetup& page = doc.Sections[0]->PageSetup;
    EXPECT_EQ(page.MirrorMargins, 1);
    // In the file the top margin ends where the header begins, so that 1in becomes the distance of
    // the header, 1440, and not the top of the text.
    EXPECT_EQ(page.HeaderDistance, 1440);
    // The text begins below margin, header and gap. 1440 + 720 is 2160, and 200 more stands for
    // the least a line adds. Without dynamic spacing Top lies beyond 2360; with it the line takes
    // its height out of the gap, and Top must stay at or below that.
    EXPECT_EQ(page.Top > 1440 + 720 + 200, !growsIntoGap) << page.Top;  // with the height of a line
  }
}

TEST(OdtReader, LinesAreNumberedOnAllPagesButNotWhereAParagraphSaysSo) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p>a</text:p><text:p text:style-name='P'>b</text:p>",
              "<style:style style:name='P' style:family='paragraph' style:master-page-name='Bare'>"
              "<style:paragraph-properties text:number-lines='false'/></style:style>",
              "<office:styles><text:linenumbering-configuration text:increment='5' text:offset='1in'/></office:styles>"
              "<office:master-styles><style:master-page style:name='Bare'/></office:master-styles>"),
      dfODT));
  // The file sets line numbers once for the whole text, while the document keeps them for each
  // section. The second paragraph begins another page and so another section, which must have the
  // interval 5 and the distance of 1in as well.
  for (const auto& section : doc.Sections) {
    const TPageSetup& page = section->PageSetup;
    EXPECT_EQ((std::vector{page.LineNumberInterval, page.LineNumberDistance, page.LineNumberRestart}),
              (std::vector<int32_t>{5, 1440, lnContinuous}));
  }
  // Compared with "not 1", because a paragraph that says nothing need not hold a plain 0.
  EXPECT_NE(doc.Pars[0]->Format[ppSuppressLineNumbers], 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppSuppressLineNumbers], 1);
}

TEST(OdtReader, BordersSpacingAndWhatEverybodyKnows) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:p text:style-name='P'>a</text:p><text:p text:style-name='Title'><text:span "
              "text:style-name='Emphasis'>b</text:span></text:p><text:list "
              "text:style-name='L'><text:list-item><text:p>c</text:p></text:list-item></text:list>"
              "<text:h text:outline-level='2'>d</text:h>",
              "<style:style style:name='P' style:family='paragraph'><style:paragraph-properties "
              "style:contextual-spacing='true' fo:border='none' fo:border-top='1pt double #ff0000' fo:padding='2pt'/>"
              "<style:text-properties fo:hyphenate='true'/></style:style><text:list-style style:name='L'/>"),
      dfODT));
  // Hyphenation is a setting of the whole document, and one paragraph style that asks for it is
  // enough to turn it on.
  EXPECT_TRUE(doc.Hyphenation.Automatic);
  const TParFormat& format = doc.Pars[0]->Format;
  EXPECT_EQ(format[ppContextualSpacing], 1);
  const TBorderSet& borders = GetBorderSet(format[ppBorders]);
  // fo:border='none' stands for all sides and fo:border-top makes an exception for one, so the top
  // is visible and the left is not. Red comes out as 0x0000FF, with red in the lowest byte, and
  // the padding of 2pt is 40 twips.
  EXPECT_EQ(borders[sideTop], (TBorder{6, bsDouble, 0x0000FF, 40}));
  EXPECT_FALSE(borders[sideLeft].IsVisible());
  // The file uses Title, Emphasis and a heading of level 2 without defining them, and they still
  // look as these names suggest: 28pt, italic and 16pt, in half points 56, 1 and 32.
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpSize], 56);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpItalic], 1);
  // The list style has no levels at all, and the item is numbered nevertheless.
  EXPECT_TRUE(doc.Pars[2]->GetListNumberText().starts_with(u"1."));
  EXPECT_EQ(doc.Pars[3]->GetPlainFormat(1)[cpSize], 32);
}

TEST(OdtReader, APictureIsTurnedAsItsFrameSays) {
  // The angle is in radians, a quarter turn: a frame of 1440 by 720 twips then takes up 720 by
  // 1440. The second row has no transform and keeps its sides.
  for (const auto& [transform, width] : {std::pair{"rotate (-1.5707963) translate (1in 0in)", 720}, {"", 1440}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p><draw:frame text:anchor-type='as-char' svg:width='1in' svg:height='0.5in' draw:transform='" +
                    std::string(transform) +
                    "'><draw:image xlink:href='a.png'/><svg:title>A</svg:title><svg:desc>Une image"
                    "</svg:desc></draw:frame></text:p>",
                "", "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
        dfODT));
    EXPECT_EQ(doc.Shapes[0]->GetSize().cx, width);
    // The sides add up to 2160 whichever way the picture lies, so the height follows from the
    // width.
    EXPECT_EQ(doc.Shapes[0]->GetSize().cy, 2160 - width);
    // Title and description are two elements in the file and one text here, joined by a full stop.
    EXPECT_EQ(doc.Shapes[0]->Props.GetAlternativeText(), u"A. Une image");
    EXPECT_FALSE(doc.LostContent);
  }
}

TEST(OdtReader, ACaptionStandsBelowAPictureThatLeavesNoRoomBesideIt) {
  // Both texts begin with the same character and go on with the caption. Where the text may not
  // run beside the picture, \a comes between them; with 'parallel' it must be missing, as the
  // caption may then stand at the side.
  for (const auto& [wrap, text] : {std::pair{"none", u"\n\a1 : a"}, {"parallel", u"\n1 : a"}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(MakeOdt("<text:p><draw:frame draw:style-name='F' text:anchor-type='paragraph'><draw:image "
                              "xlink:href='a.png'/></draw:frame><text:sequence text:name='Figure'>1"
                              "</text:sequence> : a</text:p>",
                              "<style:style style:name='F' style:family='graphic'><style:graphic-properties "
                              "style:vertical-pos='top' style:wrap='" +
                                  std::string(wrap) + "'/></style:style>",
                              "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
                      dfODT));
    EXPECT_TRUE(doc.Pars[0]->GetText().starts_with(text)) << wrap;
  }
}

TEST(OdtReader, APictureBulletIsAsHighAsItsListSays) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeOdt("<text:list text:style-name='L'><text:list-item><text:p>a</text:p></text:list-item></text:list>",
              "<text:list-style style:name='L'><text:list-level-style-image text:level='1' xlink:href='a.png'>"
              "<style:list-level-properties fo:height='17pt'/></text:list-level-style-image></text:list-style>",
              "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
      dfODT));
  // The bullet's height is expressed as the character size of its level. 17pt would be 34 half
  // points, so the 40 shows that the height is not copied as it stands.
  EXPECT_EQ(doc.Pars[0]->GetList()->Levels[0].CharFormat[cpSize], 40);
}

TEST(OdtReader, TheSpacesOfTwoParagraphsAddUpUnlessTheFileSaysOtherwise) {
  const std::string styles =
      "<office:styles><style:style style:name='Standard' style:family='paragraph'><style:paragraph-properties "
      "fo:margin-top='10pt' fo:margin-bottom='5pt'/></style:style></office:styles>";
  // The margins are 10pt above and 5pt below, 200 and 100 twips. Between two paragraphs they add
  // up to 300 if the setting is true, otherwise the larger one, 200, holds.
  for (const auto& [value, distance] : {std::pair{"true", 300}, {"false", 200}}) {
    const std::string settings =
        "<s><office:settings><config:config-item-set config:name='ooo:configuration-settings'><config:config-item "
        "config:name='AddParaTableSpacing'>" +
        std::string(value) + "</config:config-item></config:config-item-set></office:settings></s>";
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeOdt("<text:p>a</text:p><text:p>b</text:p><text:p>c</text:p>", "", styles, {{"settings.xml", settings}}),
        dfODT));
    // SpaceBefore and SpaceAfter are results of the layout and are read after it.
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[1]->SpaceBefore + doc.Pars[0]->SpaceAfter, distance);
    // The setting works on the distance in the layout alone; the paragraph's own format keeps its
    // 200 in both cases, so the style is not altered to reach the sum.
    EXPECT_EQ(doc.Pars[1]->Format[ppSpaceBefore], 200);
  }
}

// Else a document that they join has two styles for the same, which other programs take for one.
TEST(OdtReader, StylesWithNamesOfTheirOwnAreTheBuiltInOnes) {
  // Gives the stored style names of the main text in order, each with a bar behind it. Paragraphs
  // of other stories, such as notes and headers, are not counted in.
  const auto names = [](std::string_view bytes, TDocFormat format) {
    TDoc doc;
    EXPECT_TRUE(doc.LoadBytes(bytes, format));
    std::string all;
    for (int i = 0; i < doc.StoryCounts[stMainText]; i++) all += WideToUtf8(doc.Pars[i]->GetStyle()->StoredName) + "|";
    return all;
  };
  const auto style = [](const std::string& name, const std::string& shown = {}) {
    return "<style:style style:family='paragraph' style:name='" + name + "' style:display-name='" + shown + "'/>";
  };
  // Each style is a case. N is displayed as "Endnote Text", which is the name "Endnote" would
  // otherwise be given, so that one has to keep its own. "Caption" and "caption" differ in their
  // first letter alone, and the text uses the second.
  const std::string styles = "<office:styles>" + style("Text_20_body", "Text body") + style("Footnote") +
                             style("Contents_20_2", "Contents 2") + style("Endnote") + style("N", "Endnote Text") +
                             style("Caption") + style("caption") + "</office:styles>";
  std::string text;
  for (const char* name : {"Text_20_body", "Footnote", "Contents_20_2", "Endnote", "N", "caption"})
    text += "<text:p text:style-name='" + std::string(name) + "'>a</text:p>";
  EXPECT_EQ(names(MakeOdt(text, "", styles), dfODT), "Body Text|Footnote Text|TOC 2|Endnote|Endnote Text|Caption|");

  // Two halves with the generator's name between them. The style "Footnote" is taken for the
  // built-in one when that name fits, and stays as it is under an unknown generator, where
  // somebody may have made a style so called.
  const std::string rtf = R"({\rtf1{\stylesheet{Normal;}{\s1 Footnote;}}{\*\generator )", end = R"(}\s1 a\par})";
  EXPECT_EQ(names(rtf + "LibreOffice/7.4" + end, dfRTF), "Footnote Text|");
  EXPECT_EQ(names(rtf + "x" + end, dfRTF), "Footnote|");
  // In DOCX the name "Figure Index 1" is enough, with no word about the program that wrote the
  // file.
  EXPECT_EQ(names(MakeDocx("<w:p><w:pPr><w:pStyle w:val='F'/></w:pPr></w:p>",
                           {{"word/styles.xml",
                             "<w:styles><w:style w:type='paragraph' w:styleId='F'><w:name w:val='Figure Index 1'/>"
                             "</w:style></w:styles>"}}),
                  dfDOCX),
            "Table of Figures|");
  // Of two styles of one name, that in use keeps it, and the other one goes.
  for (const std::string other : {"caption", R"(L\'e9gende)"}) {
    const std::string captions = R"({\rtf1{\stylesheet{Normal;}{\s1 Caption;}{\s2 )" + other + ";}}";
    for (const std::string used : {R"(\s1)", R"(\s2)"}) {
      EXPECT_EQ(names(captions + used + R"( a\par})", dfRTF), "Caption|");
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(captions + used + R"( a\par})"));
      // Normal and Caption are left, whichever of the two was in use; the unused one must not stay
      // behind under another name.
      EXPECT_EQ(doc.Styles.Count(), 2);
    }
    // When the text uses both, neither can go. The first keeps the name and the second gets a new
    // one, so the two paragraphs remain distinct.
    EXPECT_EQ(names(captions + R"(\s1 a\par\s2 b\par})", dfRTF), "Caption|Style 1|");
  }
}

TEST(OdtReader, ATextMayBeginOnALeftPage) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeOdt("<text:p>a</text:p>", "",
                            "<office:automatic-styles><style:page-layout style:name='L' style:page-usage='left'/>"
                            "</office:automatic-styles><office:master-styles>" +
                                MasterPage("Standard", "", "a") + "</office:master-styles>"),
                    dfODT));
  // Even numbers lie on left pages, so a text whose page is meant for the left begins with 2.
  EXPECT_EQ(doc.Sections[0]->PageNumberStart, 2);
}

TEST(OdtReader, IsKnownByItsTypeAndRefusedWithoutItsText) {
  EXPECT_EQ(DetectFormat(MakeOdt("")), dfODT);
  // The mimetype entry alone decides, since this package has no text in it. The variant for web
  // pages counts as ODT too, while a spreadsheet falls back to plain text and does not reach this
  // reader.
  EXPECT_EQ(DetectFormat(Zipped({{"mimetype", "application/vnd.oasis.opendocument.text-web"}})), dfODT);
  EXPECT_EQ(DetectFormat(Zipped({{"mimetype", "application/vnd.oasis.opendocument.spreadsheet"}})), dfTXT);
  // A right type is no promise that the text can be read: a content.xml that is not XML makes
  // loading fail instead of giving an empty document.
  EXPECT_FALSE(TDoc().LoadBytes(MakeOdt("", "", "", {{"content.xml", "\x81\x02 garbage"}}), dfODT));
  // The manifest marks content.xml as encrypted. Loading must then fail, even though the package
  // itself can be opened.
  const std::string manifest = "<m><e manifest:full-path='content.xml'><manifest:encryption-data/></e></m>";
  EXPECT_FALSE(TDoc().LoadBytes(MakeOdt("", "", "", {{"META-INF/manifest.xml", manifest}}), dfODT));
}

}  // namespace
