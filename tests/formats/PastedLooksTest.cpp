// Styles, fonts and notes: what comes along, and what suits the document.
#include "document/model/FieldCodes.h"
#include "editing/pages/SectionHeaders.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// What new documents are made from.
struct TTemplate : TFileQuestions {
  // Sets itself as the one that answers file questions, and the destructor sets that back to null.
  // A test therefore has to keep its template alive while it loads and pastes. Two alive at once
  // would not stack: the second replaces the first, and the end of either leaves nobody to answer.
  explicit TTemplate(std::string sheet) : Sheet(std::move(sheet)) { SetFileQuestions(this); }
  ~TTemplate() override { SetFileQuestions(nullptr); }
  bool LoadDefaultTemplate(TDocFiles& into, int) override { return into.LoadBytes(Sheet); }
  // Tests load their target from these same bytes, which gives a document whose styles equal the
  // template's. Such a document has not yet said anything of its own about how its text looks.
  const std::string Sheet;
};

}  // namespace

// Reads the copied RTF before pasting, because the pasted result could not tell where the italic
// was written. The style entry has it among the overrides, the paragraph states it again beside
// \s1, and the style in the target still has to end up italic.
TEST(Paste, BuiltInStylesLeaveTheLookToTheTextAndStillArrive) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\sbasedon0\i heading 7;}}\s1\i a\par})"));
  Build(target, "end¶");
  SelectPars(source, {0});
  const TPasteData data = CopySelection(source);
  EXPECT_NE(data.Data.find(R"(\snext1{\*\stloverrides\i)"), std::string::npos) << data.Data;
  EXPECT_NE(data.Data.find(R"(\sb0\sa0\s1\ls0\i a)"), std::string::npos) << data.Data;
  ASSERT_TRUE(Paste(target, data));
  EXPECT_EQ(target.Styles[target.Pars[0]->Format[ppStyle]]->CharFormat[cpItalic], 1);
}

// What the style shares with Normal where it comes from follows Normal here, and what sets it
// apart stays. Verse and Normal both have size 40 there, so Verse gets the 20 of this document;
// its space of 200 differs from Normal's 120 and is kept, as is the italic.
TEST(Paste, AStyleThatComesWithItsTextGovernsIt) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs40\sa120 Normal;}{\s1\sbasedon0\fs40\sa200\i Verse;}}
{\s1\fs40\sa200\i a\par}})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}}\s0\fs20 end\par})"));
  SelectPars(source, {0});
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  TPar& par = *target.Pars[0];
  const TStyle& style = *target.Styles[par.Format[ppStyle]];
  EXPECT_EQ(style.StoredName, u"Verse");
  EXPECT_EQ(target.Styles[style.BasedOn]->CharFormat[cpSize], 20);
  EXPECT_EQ(style.CharFormat[cpItalic], 1);
  EXPECT_EQ(style.ParFormat[ppSpaceAfter], 200);
  // The argument is a position, and the look returned is that of the character in front of it. So
  // 1 asks for the first letter, and the length of a paragraph asks for its closing mark.
  EXPECT_EQ(par.GetPlainFormat(1)[cpSize], 20) << "which it takes from the ordinary text";
}

TEST(Paste, HeadingsThatAreThereAreNotInTheWay) {
  // In these outlines | ends a cell and / ends a row. In the first table the copied heading row
  // falls on the same one and the two empty rows are filled. In the second a filled row is in the
  // way, so the three rows come in front as they are, with their heading.
  for (const auto& [table, result] : {std::pair{"n|p|/||/||/end¶", "n|p|/x|1|/y|2|/end¶"},
                                      {"n|p|/z|3|/||/end¶", "n|p|/x|1|/y|2|/n|p|/z|3|/||/end¶"}}) {
    TDoc doc;
    Build(doc, table);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(u"n\tp\nx\t1\ny\t2\n")); }), result);
  }
}

// Into a text, a white cell and a dark one. Whoever hides white letters on paper doesn't want them to be seen
// elsewhere.
TEST(Paste, LettersCanBeReadOnWhatLiesUnderThem) {
  // Red is in the lowest byte: 255, 165, 0 becomes 0x00A5FF. By the same order the page colour
  // #000001, which is one step of blue, is 1 << 16 in the table below.
  constexpr TDocColor White = 0xFFFFFF, Orange = 0xA5FF;
  const std::string colors = R"({\colortbl;\red255\green255\blue255;\red31\green56\blue100;\red255\green165\blue0;})";
  // Gives three paragraphs to paste into: 0 on paper, 1 in a cell without shading, 2 in a cell
  // shaded with colour 2. The index of a paragraph is also the index into the expected colours.
  const std::string place =
      "{\\rtf1" + colors + R"(end\par\trowd\cellx900\clcbpat2\cellx1800\intbl\cell\cell\row\pard\par})";
  const auto page = [](const std::string& html) {
    // The header line counts itself: twelve characters and the line break make 14, which is where
    // the HTML begins. A longer header would need another number.
    return TPasteData{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + html};
  };
  const auto words = [&](const std::string& rtf) { return TPasteData{.Data = "{\\rtf1" + colors + rtf + "}"}; };
  // Goes through a loaded document and CopySelection, whereas the helper above hands over bare
  // RTF. The cases need both: white words of another program turn automatic on paper, while white
  // words hidden on paper in an own document stay white.
  const auto own = [&](const std::string& rtf, const TFragment& range) {
    TDoc source;
    EXPECT_TRUE(source.LoadBytes("{\\rtf1" + colors + rtf + "}"));
    source.Select(range);
    return CopySelection(source);
  };
  // The letters xyz and the end of the cell take up four positions. A range that ends at 2
  // therefore brings words without their dark ground, and one that ends at 4 brings the cell with
  // its shading, on which white remains right wherever it is put.
  const std::string dark = R"(\trowd\clcbpat2\cellx900\intbl\cf1 xyz\cell\row\pard end\par)";
  const struct {
    const char* What;
    TPasteData Data;
    std::array<TDocColor, 3> Colors;
  } cases[] = {
      {"dark cells of a page",
       page("<table><tr><td bgcolor=#1F3864><font color=white>x</table>"),
       {White, AutoColor, White}},
      {"words of a page", page("<span style='color:#000001'>x</span>"), {1 << 16, 1 << 16, AutoColor}},
      {"white words of another program", words("\\cf1 x"), {AutoColor, AutoColor, White}},
      {"orange ones", words("\\cf3 x"), {Orange, Orange, Orange}},
      {"own words from a dark cell", own(dark, MakeParFragment(0, 0, 2)), {AutoColor, AutoColor, White}},
      {"a dark cell itself", own(dark, MakeFragment(0, 0, 0, 4)), {White, White, White}},
      {"own words hidden on paper", own("\\cf1 xyz\\par", MakeParFragment(0, 0, 2)), {White, White, White}},
  };
  for (const auto& [what, data, expected] : cases) {
    for (int par = 0; par < 3; par++) {
      // A fresh document for each place, since a paste changes both the numbering of the
      // paragraphs and what lies under them.
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(place));
      doc.SetCaretAt(par, 0);
      ASSERT_TRUE(Paste(doc, data));
      // The pasted text begins either in the paragraph of the caret or in the one after it, so the
      // letter x decides which of the two is looked at.
      const int at = doc.Pars[par]->GetText().starts_with(u'x') ? par : par + 1;
      EXPECT_EQ(doc.Pars[at]->GetPlainFormat(1)[cpColor], expected[static_cast<size_t>(par)])
          << what << par << Outline(doc);
    }
  }
}

TEST(Paste, HeadingsLookAsTheirStyleDoesInTheDocument) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}{\s1\sbasedon0\fs40\sb300 heading 1;}}
\s1\fs40\sb300 un {\fs60 grand}\par\pard\s0\fs20 texte\par})"));
  // Once with a heading already in the target and once with the bare style. Both must give the
  // look of the style here, so the result may not depend on finding a heading in the text.
  for (const bool used : {true, false}) {
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(
        std::string(R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\fs28\i\sb100 heading 1;}})") +
        (used ? R"(\s1\fs28\i\sb100 titre\par\pard)" : "") + R"(\s0\fs24 fin\par})"));
    // The flag serves as a paragraph number: with "titre" in front, the paste goes to paragraph 1,
    // otherwise to 0. The two pasted paragraphs are then found at used and used + 1.
    target.SetCaretAt(used, 0);
    source.SelectStory();
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    TPar &heading = *target.Pars[used], &text = *target.Pars[used + 1];
    EXPECT_EQ(heading.GetPlainFormat(1)[cpSize], 28);
    EXPECT_EQ(heading.GetPlainFormat(1)[cpItalic], 1);
    EXPECT_EQ(heading.Format[ppSpaceBefore], 100);
    // Position 5 lies within "grand". Its 60 differs from the 40 of the heading style in the
    // source, which is what marks it as chosen by hand; the 40 of "un" is the style's and gives
    // way to 28.
    EXPECT_EQ(heading.GetPlainFormat(5)[cpSize], 60) << "given by hand";
    EXPECT_EQ(text.GetPlainFormat(1)[cpSize], 24);
  }
}

// The style of a table takes the spaces of ordinary text away, and so do notes and headers.
TEST(Paste, LinesStandAsCloselyAsThoseBesideWhichTheyCome) {
  const std::string row = R"(\trowd\cellx900\intbl x\cell\row\pard)";
  TDoc close, wide;
  ASSERT_TRUE(close.LoadBytes("{\\rtf1{\\stylesheet{Normal;}}a\\par" + row + " b\\par}"));
  ASSERT_TRUE(
      wide.LoadBytes(R"({\rtf1{\stylesheet{\sa160\sl259\slmult1 Normal;}}\sa160\sl259\slmult1 a{\chftn{\footnote)"
                     R"(\pard{\chftn} n}}\par\trowd\cellx900\intbl\sa0\sl240 x\cell\row\pard\sa160\sl259 b\par})"));
  const auto distances = [](const TDoc& doc, int par) {
    const TParFormat& format = doc.Pars[par]->Format;
    return std::pair(format[ppSpaceAfter], format[ppLineSpacing]);
  };
  // Taken once, before the loop. It stays right for the last case because every turn undoes its
  // paste.
  const int note = wide.GetStoryStart(stFootnotes);
  // Place is a paragraph of the wide document: 0 is "a", 1 the cell, 2 the end of the row, which
  // counts as a paragraph too, and 3 is "b". Expected holds the space below and the line spacing,
  // where 240 is a single line.
  const struct {
    const char* What;
    TFragment Copied;
    int Place, Length;
    std::pair<int32_t, int32_t> Expected;
  } cases[] = {{"a row among others", close.GetTableRange(1), 1, 0, {0, 240}},
               {"a table between paragraphs", close.GetTableRange(1), 0, 0, {0, 240}},
               {"text between paragraphs", close.GetParRange(0), 3, 0, {160, 259}},
               {"text in a cell", close.GetParRange(0), 1, 0, {0, 240}},
               {"text in a note", close.GetParRange(0), note, 2, {0, 240}}};
  for (const auto& [what, copied, place, offset, expected] : cases) {
    close.Select(copied);
    // Pasting at the start of the paragraph puts the new text at that same number, so the
    // distances can be read at place afterwards. In the note the offset is 2, behind its number
    // and the space.
    wide.SetCaretAt(place, offset, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(wide, CopySelection(close)));
    EXPECT_EQ(distances(wide, place), expected) << what;
    wide.Undo();
  }
}

TEST(Paste, ATableStandsAsItsStylesDoUnlessTheTablesHereDont) {
  // Builds a paragraph of ordinary text, then for each given space a table of one cell with that
  // space below its text, and a paragraph after it. Without any cells the document has no table to
  // compare with.
  const auto load = [](TDoc& doc, int spaceOfText, std::vector<int> spacesOfCells) {
    const std::string text = "\\sa" + std::to_string(spaceOfText);
    std::string rtf = "{\\rtf1{\\stylesheet{" + text + " Normal;}}" + text + " a\\par";
    for (const int space : spacesOfCells)
      rtf += "\\trowd\\cellx900\\intbl\\sa" + std::to_string(space) + " x\\cell\\row\\pard" + text + " b\\par";
    return doc.LoadBytes(rtf + "}");
  };
  // Two questions decide. Did the cell have the space of its own Normal? If not, as with 0 against
  // 160 or 300 against 0, its space is kept. If so, the tables here count: with cells of 40 and
  // 160 beside a Normal of 160, one stands as the style does, and the new cell gets 160; with 40
  // alone it gets 40.
  const struct {
    const char* What;
    int SpaceThere, SpaceOfCell, SpaceHere;
    std::vector<int> CellsHere;
    int Expected;
  } cases[] = {{"as its style", 120, 120, 0, {}, 0},
               {"as its style, which has wider lines here", 40, 40, 120, {}, 40},
               {"as its style, among tables that do", 0, 0, 160, {40, 160}, 160},
               {"as its style, among tables that don't", 120, 120, 160, {40}, 40},
               {"closer than its style", 160, 0, 120, {}, 0},
               {"wider than its style", 0, 300, 120, {40}, 300},
               {"from a document of the same styles", 160, 160, 160, {0}, 160}};
  for (const auto& [what, spaceThere, spaceOfCell, spaceHere, cellsHere, expected] : cases) {
    TDoc there, here;
    ASSERT_TRUE(load(there, spaceThere, {spaceOfCell}) && load(here, spaceHere, cellsHere));
    there.Select(there.GetTableRange(1));
    // In front of everything, so the pasted cell is paragraph 0 whatever tables the document has.
    here.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(here, CopySelection(there)));
    EXPECT_EQ(here.Pars[0]->Format[ppSpaceAfter], expected) << what;
  }
}

TEST(Paste, TheFirstTextSaysHowHeadingsLookUnlessTheDocumentDoes) {
  const TTemplate model(R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\fs28 heading 1;})"
                        R"({\s2\sbasedon0\fs26 heading 2;}}\s0\fs24\par})");
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs20 Normal;}{\s1\sbasedon0\fs40 heading 1;})"
                               R"({\s2\sbasedon0\fs36 heading 2;}}\s1\fs40 un\par})"));
  source.SelectStory();
  // A target whose heading 1 still equals the template's 28 takes the 40 of the first text. One
  // that was prepared with 32 has spoken for itself and keeps it.
  for (const bool prepared : {false, true}) {
    std::string sheet = model.Sheet;
    if (prepared) sheet.replace(sheet.find("28"), 2, "32");
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(sheet));
    // The second paste finds a document that has headings by now, and must come out like the
    // first.
    for (int time = 0; time < 2; time++) {
      ASSERT_TRUE(Paste(target, CopySelection(source)));
      EXPECT_EQ(target.Pars[time]->GetPlainFormat(1)[cpSize], prepared ? 32 : 40) << time;
    }
    EXPECT_EQ(target.Styles[target.Styles.IndexOfId(siHeading1)]->CharFormat[cpSize], prepared ? 32 : 40);
    // Heading 2 is untouched in both turns, for only the 28 was replaced. It therefore takes the
    // source's 36, although the copied text has no heading of that level.
    EXPECT_EQ(target.Styles[target.Styles.IndexOfId(siHeading1 + 1)]->CharFormat[cpSize], 36);
  }
  // Of documents that become one, the first with headings says it.
  TDoc letter, whole;
  ASSERT_TRUE(letter.LoadBytes(R"({\rtf1{\stylesheet{\fs30\sa90 Normal;}}\fs30\sa90 deux\par})") &&
              whole.LoadBytes(model.Sheet));
  // The letter comes first but has no heading styles, so it must not settle how headings look.
  // That is left to the second part with its 40, where the template had 28.
  for (TDoc* part : {&letter, &source}) AppendDocument(whole, *part);
  EXPECT_EQ(whole.Styles[whole.Styles.IndexOfId(siHeading1)]->CharFormat[cpSize], 40);
}

TEST(Paste, InAnEmptyDocumentTheSameTextLooksTheSameEachTime) {
  const TTemplate model(R"({\rtf1{\stylesheet{\fs22 Normal;}}\fs22\par})");
  const std::string letter = R"({\rtf1{\stylesheet{\fs24\sa120 Normal;}}\fs24\sa120 mot\par})";
  // Pasting a file passes its path in the Text field, so the letter has to exist on disk as well
  // as in memory.
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  SaveFileBytes(name, letter);
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(letter));
  source.SelectStory();
  // Three ways of bringing a letter whose look lies in its Normal, which turn the document's own
  // Normal from 22 to 24. The last brings text without a stylesheet: its 40 belongs to the text
  // alone, and Normal stays at 22.
  const struct {
    const char* What;
    std::function<void(TDoc&)> Bring;
    int32_t Size, SpaceBelow, Normal;
  } cases[] = {
      {"copied", [&](TDoc& doc) { Paste(doc, CopySelection(source)); }, 24, 120, 24},
      {"a file", [&](TDoc& doc) { Paste(doc, {.Source = TPasteData::File, .Text = name}); }, 24, 120, 24},
      {"one of several", [&](TDoc& doc) { AppendDocument(doc, source); }, 24, 120, 24},
      {"formatted by hand", [](TDoc& doc) { Paste(doc, {.Data = R"({\rtf1\fs40 mot\par mot\par})"}); }, 40, 0, 22}};
  for (const auto& [what, bring, size, below, normal] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(model.Sheet));
    // The caret goes in front of the last paragraph's mark after each turn, so the second text is
    // added behind the first and meets a document that is no longer empty.
    for (int time = 0; time < 2; time++) {
      bring(doc);
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, doc.GetParLength(last) - 1, INT32_MAX, cfClearSelection);
    }
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpSize], size) << what << par;
      EXPECT_EQ(doc.Pars[par]->Format[ppSpaceAfter], below) << what << par;
    }
    EXPECT_EQ(doc.Styles[0]->CharFormat[cpSize], normal) << what;
  }
}

TEST(Paste, HeadingsOfTheFirstTextBringTheirNumbers) {
  const TTemplate model(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2 heading 2;}}\par})");
  TDoc source, target;
  // The first level is numbered like "1." and the second like "1.1", both in list 1, and the two
  // heading styles point to these levels. The text itself uses only heading 1, and its size of 60
  // is not in the style.
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
      R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'03\'00.\'01;}{\levelnumbers\'01\'03;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\stylesheet{Normal;}{\s1\ls1 heading 1;}{\s2\ls1\ilvl1 heading 2;}}\s1\ls1\fs60 un\par})"));
  source.SelectStory();
  ASSERT_TRUE(target.LoadBytes(model.Sheet));
  // Pasted twice so that the second heading can show the number 2. It would be 1 again if each
  // paste had brought a list of its own.
  for (int time = 0; time < 2; time++) ASSERT_TRUE(Paste(target, CopySelection(source)));
  target.RenumberLists();
  EXPECT_EQ(target.Pars[1]->ListNumber, 2);
  EXPECT_EQ(target.Pars[0]->GetPlainFormat(3)[cpSize], 60) << "the mark, from which the number has its look";
  const TStyleList& styles = target.Styles;
  const TStyle &first = *styles[styles.IndexOfId(siHeading1)], &second = *styles[styles.IndexOfId(siHeading1 + 1)];
  EXPECT_EQ(first.ParFormat[ppList], target.Pars[1]->Format[ppList]);
  EXPECT_EQ(second.ParFormat[ppList], first.ParFormat[ppList]) << "though no text has it";
  // Levels count from 0, so this is the second one, as \ilvl1 says in the source.
  EXPECT_EQ(second.ParFormat[ppListLevel], 1);
}

TEST(Paste, HeadingsOfTheFirstPageSayHowOthersOfTheirLevelLook) {
  const TTemplate model(R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}{\s2\i heading 2;}}\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(model.Sheet));
  const TPasteData page{.Source = TPasteData::Html,
                        .Data = "StartHTML:14\r\n<h1 style='color:white;background:red'>x</h1><p>y</p>"};
  // Each paste adds a heading and a paragraph, so the second heading is paragraph 2. It has to
  // equal the first in its whole character format, not just in the background.
  for (int time = 0; time < 2; time++) ASSERT_TRUE(Paste(doc, page));
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpHighlight], 0x0000FF);
  EXPECT_TRUE(doc.Pars[2]->GetPlainFormat(1) == doc.Pars[0]->GetPlainFormat(1));
  EXPECT_EQ(doc.Styles[doc.Styles.IndexOfId(siHeading1)]->CharFormat[cpHighlight], 0x0000FF);
  EXPECT_EQ(doc.Styles[doc.Styles.IndexOfId(siHeading1 + 1)]->CharFormat[cpItalic], 1) << "the page has none of it";
}

TEST(Paste, AHeadingOfAPageThatTheDocumentLacksLooksAsInTheTemplateButNoLargerThanThoseAboveIt) {
  const TTemplate model(R"({\rtf1{\stylesheet{\fs22 Normal;}{\s1\fs40 heading 1;}{\s2\b\fs28\sb90 heading 2;}}\par})");
  // The first number is the size of heading 1 in the document, the second what the new headings
  // get. The template wants 28 for level 2: below a heading of 24 that comes down to 24, below one
  // of 36 it remains 28.
  for (const auto& [size, wanted] : {std::pair(24, 24), {36, 28}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\fs22 Normal;}{\s1\i\fs)" + std::to_string(size) +
                              R"( heading 1;}}\fs22 a\par})"));
    doc.SetCaretAt(0, 1);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<h2>x</h2><h4>y</h4><p>z</p>"}));
    // Level 4 takes the look of level 2 here, including the bold and the space of 90. The italic
    // of the document's own heading 1 must not spread to either of them.
    for (const int par : {1, 2}) {  // the template has no fourth level
      const TCharFormat chars = doc.Pars[par]->GetPlainFormat(1);
      EXPECT_EQ(chars[cpSize], wanted) << par;
      EXPECT_TRUE(chars[cpBold] == 1 && chars[cpItalic] == 0) << par;
      EXPECT_EQ(doc.Pars[par]->Format[ppSpaceBefore], 90) << par;
      EXPECT_EQ(doc.Pars[par]->Format[ppKeepWithNext], 1) << par;
    }
  }
}

TEST(Paste, WhatStylesTakeFromTheOrdinaryTextStaysAsThat) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\stylesheet{\fs20 Normal;}{\s2\sbasedon0\li300\fs20 List Paragraph;}{\s3\fs20 Body Text;}}\fs20 a\par\s2\li300 b\par\s3\li0 c\par})"));
  // With Normal at 30 the visible text agrees with its style, so Body Text keeps the 40 it has
  // here. With Normal at 36 the text is still seen at 30, and then the three pasted paragraphs all
  // become 30.
  source.SelectStory();
  // Where all ordinary text looks otherwise than its style says, it is followed as it is seen.
  for (const auto& [normal, sizes] : {std::pair{R"(\fs30)", std::array{30, 30, 40}}, {R"(\fs36)", {30, 30, 30}}}) {
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(
        R"({\rtf1{\stylesheet{)" + std::string(normal) +
        R"( Normal;}{\s2\sbasedon0\li700\fs30 List Paragraph;}{\s3\fs40 Body Text;}}\fs30 t\par\par})"));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    for (const int par : {1, 2, 3})
      EXPECT_EQ(target.Pars[par]->GetPlainFormat(1)[cpSize], sizes[static_cast<size_t>(par - 1)]) << normal << par;
    EXPECT_EQ(target.Pars[2]->Format[ppLeftIndent], 700);
  }
}

TEST(Paste, OrdinaryTextTakesTheStyleOfThatHereWhicheverNameItHadWhereItComesFrom) {
  // Spaces below say which style a paragraph has; "d" stands in a cell, and "e" as somebody chose.
  const std::string normal =
      R"({\rtf1{\stylesheet{\sa10 Normal;}{\s1\sbasedon0\li300\sa10 Quote;}}\sa10 a\par\s1\li300 b\par
\pard\sa10 c\par\trowd\cellx3000\pard\intbl\sa10 d\cell\row\pard\sa77 e\par})";
  // The counterpart of the document above: here ordinary text is in Body Text with 30 below,
  // Normal has 20 and serves the cell, and Quote is based on Body Text. The last paragraph has 20
  // where its style says 30, so that is a choice made by hand.
  const std::string body =
      R"({\rtf1{\stylesheet{\sa20 Normal;}{\s1\sbasedon2\li300\sa30 Quote;}{\s2\sbasedon0\sa30 Body Text;}}
\s2\sa30 a\par\s1\li300 b\par\pard\s2\sa30 c\par\trowd\cellx3000\pard\intbl\sa20 d\cell\row\pard\s2\sa20 e\par})";
  // From the first document to the second, the 10 of ordinary text becomes 30, the cell gets
  // Normal's 20 and the chosen 77 stays. On the way back the first four become 10 and the chosen
  // 20 stays. The fifth number is a filler for the end of the row, which the loop leaves out.
  for (const auto& [from, to, spaces] : {std::tuple{normal, body, std::array{30, 30, 30, 20, 0, 77}},
                                         {body, normal, {10, 10, 10, 10, 0, 20}},
                                         {body, body, {30, 30, 30, 20, 0, 20}}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(from) && target.LoadBytes(to));
    source.SelectStory();
    target.SetCaretAt(0, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    for (const int par : {0, 1, 2, 3, 5}) {
      EXPECT_EQ(target.Pars[par]->Format[ppSpaceAfter], spaces[static_cast<size_t>(par)]) << from << to << par;
    }
    // Six paragraphs were pasted in front, so number 6 is the first one the target had. Equal
    // style numbers show that the new text joined the ordinary text of this document.
    EXPECT_EQ(target.Pars[0]->Format[ppStyle], target.Pars[6]->Format[ppStyle]) << from << to;
  }
}

TEST(Paste, ALongListIsNoOrdinaryText) {
  TDoc target;
  // The list item is in Normal and much longer than the single letter in Body Text. If items
  // counted by their length, Normal would win and the pasted x would stay in it.
  ASSERT_TRUE(target.LoadBytes(
      R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s2\sbasedon0\sa30 Body Text;}})"
      R"(\s2\sa30 a\par\pard\s0\ls1 a long item\par})"));
  const std::u16string name = Utf8ToWide(testing::TempDir() + "texte.rtf");
  SaveFileBytes(name, R"({\rtf1{\stylesheet{Normal;}}x\par y\par})");
  target.SetCaretAt(0, 0);
  ASSERT_TRUE(Paste(target, {.Source = TPasteData::File, .Text = name}));
  EXPECT_EQ(target.Pars[0]->GetStyle()->StoredName, u"Body Text");
}

TEST(Paste, BodyTextThatStandsOutIsNoOrdinaryText) {
  TDoc target;
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{Normal;}}a\par})"));
  // The counterpart to turning Body Text into the ordinary style of the target: here that style is
  // bold and Normal is not, so replacing it would lose something the reader sees. Both style and
  // bold have to arrive.
  ASSERT_TRUE(Paste(target, {.Data = R"({\rtf1{\stylesheet{Normal;}{\s2\sbasedon0\b Body Text;}}\s2\b x\par y\par})"}));
  EXPECT_EQ(target.Pars[0]->GetStyle()->StoredName, u"Body Text");
  EXPECT_EQ(target.Pars[0]->GetPlainFormat(1)[cpBold], 1);
}

TEST(Paste, TextOfUnknownOriginStaysInNormalWhereADocumentHasBothStyles) {
  const std::string sheet = R"({\rtf1{\stylesheet{Normal;}{\s2\sbasedon0 Body Text;}})";
  // With an address in Normal the target uses both styles, and text that came in Normal is left
  // there. Without it the letter's Body Text is the one style in use, and the new text joins it.
  for (const auto& [address, expected] : {std::pair{"an address\\par", u"Normal"}, {"", u"Body Text"}}) {
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(sheet + R"(\s2 the text of a letter\par\pard )" + address + "}"));
    ASSERT_TRUE(Paste(target, {.Data = sheet + R"( x\par y\par})"}));
    EXPECT_EQ(target.Pars[0]->GetStyle()->StoredName, expected);
  }
}

TEST(Paste, ANewLevelOfHeadingsIsLikeTheOneAboveItAsItWasThere) {
  // An empty second argument leaves out heading 2, both as a style and in the text, where the
  // second paragraph is then plain at size 20.
  const auto load = [](TDoc& doc, const std::string& first, const std::string& second) {
    return doc.LoadBytes(
        R"({\rtf1{\colortbl;\red9\green0\blue0;\red0\green9\blue0;}{\stylesheet{\fs20 Normal;}{\s1\sbasedon0)" + first +
        " heading 1;}" + (second.empty() ? "" : "{\\s2\\sbasedon0" + second + " heading 2;}") + "}\\s1" + first +
        " a\\par\\pard\\plain" + (second.empty() ? "\\fs20" : "\\s2" + second) + " b\\par}");
  };
  // Heading 1 has 40 in the source and 32 in the target. A heading 2 of 36 would be larger than
  // the level above it here and comes down to 28; one of 24 is smaller already and keeps its size.
  for (const auto& [second, size] : {std::pair{36, 28}, {24, 24}}) {
    TDoc source, target;
    ASSERT_TRUE(load(source, R"(\b\fs40\cf1)", R"(\b\i\cf1\fs)" + std::to_string(second)) &&
                load(target, R"(\fs32\cf2)", ""));
    // Copies the second heading alone. What it had in common with heading 1 must therefore be
    // known from the source's styles, since no heading 1 is among the pasted text.
    source.Select(source.GetParRange(1));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    const TCharFormat above = target.Pars[0]->GetPlainFormat(1), now = target.Pars[1]->GetPlainFormat(1);
    EXPECT_EQ(now[cpSize], size) << "smaller than the level above";
    EXPECT_EQ(now[cpColor], above[cpColor]);
    EXPECT_EQ(now[cpBold], 0) << "both were, and the one here isn't";
    EXPECT_EQ(now[cpItalic], 1) << "its own";
  }
}

TEST(Paste, AStyleWithoutABaseHasInCommonWithOrdinaryTextWhatItHadThere) {
  // The style names no base, yet 20 equals Normal's 20 in the source and so becomes the 30 of
  // Normal here. A size of 28 was the style's own and stays.
  for (const auto& [own, expected] : {std::pair{20, 30}, {28, 28}}) {
    TDoc source, target;
    const std::string size = R"(\fs)" + std::to_string(own);
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\fs20 Normal;}{\s3)" + size + R"( No Spacing;}}\s3)" + size +
                                 R"( a\par})") &&
                target.LoadBytes(R"({\rtf1{\stylesheet{\fs30 Normal;}}\fs30 b\par})"));
    source.SelectStory();
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.Pars[0]->GetPlainFormat(1)[cpSize], expected);
  }
}

TEST(Paste, ItemsThatStoodCloseToEachOtherDoSoHere) {
  const auto list = [](int space, const std::string& style) {
    const std::string look = R"(\sa)" + std::to_string(space);
    return R"({\rtf1{\stylesheet{)" + look + " Normal;}" + style +
           R"(}{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}\fi-200\li500}\listid1}})"
           R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
           look + R"( a\par\ls1\fi-200\li500 b\par\pard)" + look + R"( c\par})";
  };
  const std::string items = R"({\s1\sbasedon0\li500\sa90\contextualspace List Paragraph;})";
  // Items with no space between them would be pushed apart by a Normal of 90, so they take List
  // Paragraph, whose contextual spacing closes the gap between neighbours of one style. Items that
  // had 60 between them need no such help, nor do those that come to a Normal of 0.
  for (const auto& [spaceThere, spaceHere, expected] :
       {std::tuple{0, 90, u"List Paragraph"}, {60, 90, u"Normal"}, {0, 0, u"Normal"}}) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(list(spaceThere, "")) && target.LoadBytes(list(spaceHere, items)));
    source.SelectStory();
    target.SetCaretAt(0, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.Pars[1]->GetStyle()->StoredName, expected) << spaceThere << spaceHere;
    EXPECT_EQ(target.Pars[1]->Format[ppLeftIndent], 500);
    EXPECT_TRUE(target.Pars[1]->GetList());
    EXPECT_EQ(target.Pars[2]->GetStyle()->StoredName, u"Normal");
  }
}

TEST(Paste, AClauseLooksTheSameWithAndWithoutTheTextAboveIt) {
  const auto contract = [](const std::string& letters) {
    return R"({\rtf1{\stylesheet{\fs24 Normal;}{\s2)" + letters + " Clause;}}" + letters +
           R"( texte\par\s2 clause\par})";
  };
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(contract(R"(\fs20)")));
  // From 0 the text above is copied too and the clause lands in paragraph 1; from 1 the clause
  // comes alone and lands in paragraph 0. Hence 1 - first below.
  for (const int first : {0, 1}) {
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(contract(R"(\fs30)")));
    source.Select({{first, 0}, source.GetParRange(1).End});
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.Pars[1 - first]->GetText(), u"clause\2");
    EXPECT_EQ(target.Pars[1 - first]->GetPlainFormat(1)[cpSize], 30) << first;
  }
}

// Somebody has formatted a whole letter by hand: that is how its ordinary text looks, whatever the style says.
TEST(Paste, TextLooksAsOrdinaryTextIsSeen) {
  const std::string plain = R"({\rtf1{\stylesheet{\fs22 Normal;}}\fs22 )",
                    letter = R"({\rtf1{\stylesheet{\fs24 Normal;}}\fs20 )";
  const std::string text = R"(texte {\b gras} {\fs60 grand}\par})";
  // Size is what ordinary words must have afterwards. The letter's style says 24 but its text is
  // seen at 20, so 20 counts in both directions. In the last case the only text is a title of 48,
  // which is not taken for ordinary text, and the style's 24 applies.
  const struct {
    const char* What;
    std::string Source, Target;
    int Size;
  } cases[] = {{"text that comes to the letter", plain + text, letter + R"(lettre\par\par})", 20},
               {"text of the letter", letter + text, plain + R"(texte\par\par})", 22},
               {"text below a title that was enlarged", plain + text, letter + R"(\fs48 Titre\par\par})", 24}};
  for (const auto& [what, from, to, size] : cases) {
    TDoc source, target;
    ASSERT_TRUE(source.LoadBytes(from) && target.LoadBytes(to));
    source.SelectStory();
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    TPar& par = *target.Pars[1];
    EXPECT_EQ(par.GetPlainFormat(1)[cpSize], size) << what;
    EXPECT_EQ(par.GetPlainFormat(8)[cpSize], size) << what;
    // Position 8 is within "gras" and 13 within "grand". The bold word must follow the new size
    // and keep its bold, so what is given by hand is judged property by property.
    EXPECT_EQ(par.GetPlainFormat(8)[cpBold], 1) << what;
    EXPECT_EQ(par.GetPlainFormat(13)[cpSize], 60) << what << ", given by hand";
  }
}

TEST(Paste, NotesStylesAndHeadersComeAlong) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(
      "{\\rtf1{\\stylesheet{Normal;}{\\s1\\i Citation;}}{\\header haut\\par}\\s1 a{\\chftn{\\footnote un}}b{\\chftn"
      "{\\footnote deux}}\\sect\\pard c\\par}"));
  ASSERT_TRUE(target.LoadBytes("{\\rtf1 x{\\chftn{\\footnote avant}} y{\\chftn{\\footnote derriere}}\\par}"));
  source.Selection = MakeFragment(0, 0, 1, 1);
  target.Caret = {0, 3};
  // The * stands for a note and § for the end of a section. A section end is added in front of the
  // pasted text, which keeps the copied header from reaching back over "x".
  EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), "x* §a*b*§c¶y*¶");
  std::u16string notes;
  for (int par = target.GetStoryStart(stFootnotes); par <= target.GetStoryEnd(stFootnotes); par++)
    notes += target.GetText(target.GetParRange(par)).substr(0, 2);
  // Two letters of each note, in order: avant, un, deux, derriere. The pasted notes have to lie
  // between the two that were there, just as their marks do in the text.
  EXPECT_EQ(notes, u"avundede");
  EXPECT_EQ(target.Pars[1]->GetStyle()->StoredName, u"Citation");
  EXPECT_TRUE(GetHeaderLook(target, target.GetSection(0)->HeaderFooters[hsHeader]).IsEmpty());
  const TField* header = target.GetSection(1)->HeaderFooters[hsHeader];
  ASSERT_TRUE(header);
  EXPECT_EQ(target.GetText(target.GetFieldRange(*header)).substr(0, 4), u"haut");
}

TEST(Paste, ABuiltInStyleIsKnownByItsOtherName) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 footnote text;}}a\par})"));
  // "Footnote" is another name of the built-in "footnote text". The two must meet in one style,
  // found by its id, and no second style of the other name may be added.
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1 Footnote;}}\s1 b\par})")));
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siFootnoteText);
  EXPECT_EQ(doc.Styles.IndexOfName(u"Footnote"), -1);
}

TEST(Paste, AHeadingThatJoinedTheTextBeforeItStaysText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par\outlinelevel0 b\par\pard c\par d\par})"));
  doc.Select(2, 0, 3, 0);
  const TPasteData line = CopySelection(doc);
  // Removes nothing but the mark between "a" and "b", so the former heading becomes part of the
  // first paragraph. The line is then pasted at the seam, which parts them again, and no outline
  // level may come back with it.
  doc.Do.DeleteText(MakeFragment(0, 1, 1, 0));
  doc.Select({{0, 1}, {0, 1}});
  Paste(doc, line);
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
}

TEST(Paste, OfANoteInANoteNothingStays) {
  TDoc source, target;
  TDocBuilder(source).Text(u"mot").Note(u"une note").Text(u" fin").Par();
  TDocBuilder(target).Text(u"a").Note(u"dans").Par();
  source.Selection = MakeFragment(0, 0, 0, source.GetParLength(0) - 1);
  const int note = target.GetStoryStart(stFootnotes);
  target.SetCaretAt(note, target.GetParLength(note) - 1);
  Paste(target, CopySelection(source));
  // The first character is the number of the note itself and is skipped. The copied words arrive
  // with a space before them, but the note mark that stood between them is gone, as a note cannot
  // hold another.
  EXPECT_EQ(target.Pars[note]->GetText().substr(1), std::u16string(u" dans mot fin") + char16_t{scParEnd});
}

TEST(Paste, NotesBeginAsThoseOfTheDocument) {
  const std::string raised = R"(a{\super\chftn{\footnote{\super\chftn} n}}\par )";
  const std::string plain = R"(a{\super\chftn{\footnote\pard\plain{\chftn}\tab n}}\par )";
  const std::string dotted = R"(a{\super\chftn{\footnote\pard\plain{\chftn}. n}}\par )";
  // The document has two notes of its own kind and the pasted one lands between them. As they
  // share the word "n", comparing whole texts compares what follows the number: a space, a tab or
  // a dot. The check of the vertical position covers the number itself.
  for (const auto& [own, other] : {std::pair(raised, plain), {plain, raised}, {raised, dotted}, {dotted, plain}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 " + own + own + "}"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf("{\\rtf1 " + other + "}")));
    const int first = doc.GetStoryStart(stFootnotes);
    ASSERT_EQ(doc.GetStoryEnd(stFootnotes), first + 2);
    EXPECT_EQ(doc.Pars[first + 1]->GetText(), doc.Pars[first]->GetText());
    EXPECT_EQ(doc.Pars[first + 1]->GetPlainFormat(1)[cpVertPos], doc.Pars[first]->GetPlainFormat(1)[cpVertPos]);
  }
  // Without any notes here, a tab needs its indents.
  const std::string indented =
      R"({\rtf1{\stylesheet{\s1\fi-300\li300 footnote text;}}a{\super\chftn{\footnote\pard\plain\s1)"
      R"(\fi-300\li300{\chftn}\tab n}}\par b\par})";
  // The tab is kept if the footnote style here has the hanging indent that it leads to, and
  // becomes a space if it has not.
  for (const std::string indents : {"", "\\fi-300\\li300"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1{\\stylesheet{\\s1" + indents + " footnote text;}}c\\par}"));
    doc.SetCaretAt(0, 1);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(indented)));
    EXPECT_EQ(doc.Pars[doc.GetStoryStart(stFootnotes)]->GetChar(1), indents.empty() ? u' ' : char16_t{scTab});
  }
}

TEST(Paste, TheTextOfANoteLeavesItsNumberThere) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a{\\chftn{\\footnote{\\chftn} un}}\\par}"));
  const int note = doc.GetStoryStart(stFootnotes);
  // The selection starts in front of the note's number, yet the number must stay behind: the text
  // above gets the words alone, and the note still begins with its mark.
  doc.Selection = MakeParFragment(note, 0, doc.GetParLength(note) - 1);
  CopySelectionTo(doc, {0, 0}, true);
  EXPECT_EQ(Outline(doc), "un a*¶");
  EXPECT_EQ(doc.Pars[note]->GetChar(0), scNoteMark);

  TDoc several;
  ASSERT_TRUE(
      several.LoadBytes("{\\rtf1 a{\\chftn{\\footnote{\\chftn} un}} b{\\chftn{\\footnote{\\chftn} deux}}\\par}"));
  const int first = several.GetStoryStart(stFootnotes);
  // Runs from the first note into the second and stops before the last mark. Both numbers are left
  // out, and "deux" still gets a paragraph of its own in front of "a".
  several.Selection = TFragment{{first, 0}, {first + 1, several.GetParLength(first + 1) - 1}};
  CopySelectionTo(several, {0, 0}, false);
  EXPECT_EQ(Outline(several), "un¶deux¶a* b*¶");
}

TEST(Paste, AChapterComesBehindWhatTheHeadingInFrontOfItHides) {
  for (const bool last : {false, true}) {
    TDoc source, target;
    Build(source, "A¶a¶");
    Build(target, last ? "T¶x¶" : "T¶x¶U¶");
    for (TDoc* doc : {&source, &target}) doc->Pars[0]->Format.Set(ppOutlineLevel, 0);
    if (!last) target.Pars[2]->Format.Set(ppOutlineLevel, 0);
    const TPictureWindow window(target, 200, 150);
    target.ToggleCollapse(0);
    target.SetCaretAt(0, 1);
    SelectPars(source, {0, 1});
    // The caret is behind the collapsed T, but the chapter may not come between T and its hidden
    // x. It goes behind x, and in front of U where there is one.
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), last ? "T¶x¶A¶a¶" : "T¶x¶A¶a¶U¶");
    EXPECT_TRUE(target.IsParHidden(1));
  }
}

TEST(Paste, PlainTextBehindAnExponentIsOrdinary) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 30 m{\\super 2}\\par}"));
  // Behind the raised 2, which is the fifth character. Text typed there could well go on raised;
  // pasted plain text must start on the baseline, as positions 5 and 6 show on either side of the
  // seam.
  doc.SetCaretAt(0, 5);
  Paste(doc, {.Source = TPasteData::PlainText, .Text = u" et demi"});
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(5)[cpVertPos], vpSuperscript);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(6)[cpVertPos], vpBaseline);
}

TEST(Paste, AHeadingPastedOverTheWordsOfOneLeavesNoEmptyOne) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain a\par\s1 U\par b\par})"));
  doc.SelectRanges(MakeFragment(0, 0, 1, 0));
  const TPasteData heading = CopySelection(doc);
  // The copy holds T with its paragraph mark, while the selection holds U without its own. Taking
  // both marks would leave an empty heading behind the new T.
  doc.Select(2, 0, 2, 1);
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, heading); }), "T¶a¶T¶b¶");
}

// Deleted lines leave their look to the text that stood behind them, not to what comes in their place.
TEST(Paste, WhatComesInThePlaceOfDeletedLinesLooksLikeItself) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 one\par two and more\par old\par{\b another one}\par})"));
  SelectPars(doc, {0, 1});
  const TPasteData data = CopySelection(doc);
  // Takes "old", its mark and the 11 letters of "another one", which leaves an empty paragraph
  // that still has the bold look. The pasted lines end with the 12 letters of "two and more", and
  // the range checked below covers them to the last.
  doc.Do.DeleteText(TFragment{{2, 0}, {3, 11}});
  ASSERT_TRUE(Paste(doc, data));
  EXPECT_EQ(doc.GetCommonCharFormat(TFragment{{2, 0}, {3, 12}})[cpBold], 0);
}

TEST(Paste, WhatIsTypedBelowATableAtTheEndOfAHeadingLooksAsItsStyle) {
  const std::string sheet = R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\sbasedon0\snext0\fs30\b heading 1;}})";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(sheet + R"(\fs24 a\par\trowd\cellx900\intbl b\cell\row\pard\par})"));
  // One heading has the style, the other just an outline level with the same letters. For both,
  // the paragraph that remains below the table must not go on as a heading of 30 and bold, whether
  // the whole text or the table alone was pasted.
  for (const std::string heading : {R"(\s1)", R"(\outlinelevel0)"}) {
    for (const TFragment& range : {source.GetMainTextRange(), source.GetTableRange(1)}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(sheet + heading + R"(\fs30\b T\par})"));
      source.Select(range);
      doc.SetCaretAt(0, 1);
      ASSERT_TRUE(Paste(doc, CopySelection(source)));
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, 0);
      doc.Do.TypeText(u"c");
      EXPECT_EQ(doc.Pars[last]->GetPlainFormat(1)[cpSize], 24) << heading << Outline(doc);
      EXPECT_EQ(doc.Pars[last]->GetPlainFormat(1)[cpBold], 0) << heading << Outline(doc);
    }
  }
}

TEST(Paste, ASentenceOfANoteIsAsLargeAsTheTextToWhichItComes) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\fs20 footnote text;}}\fs24 a{\chftn{\footnote)"
                            R"(\pard\plain\s1\fs20{\chftn} mot}}\par})"));
  const int note = doc.GetStoryStart(stFootnotes);
  doc.Select(MakeParFragment(note, 2, 5));
  const TPasteData words = CopySelection(doc);
  doc.SetCaretAt(0, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, words));
  // The copied word was "mot" without the space before it; pasting adds one to part it from "a".
  // The 20 it had was that of the note style, so it gives way to the 24 of the text.
  EXPECT_EQ(doc.Pars[0]->GetText().substr(0, 5), u"a mot");
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(4)[cpSize], 24);
}

// They have no text yet whose look would count.
TEST(Paste, TheClipNotesHandOnWhatWasAStyle) {
  const TTemplate model(R"({\rtf1{\stylesheet{\fs22 Normal;}}\fs22\par})");
  TDoc source, notes, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{\fs24 Normal;}}\fs24 mot {\fs60 grand}\par})"));
  ASSERT_TRUE(notes.LoadBytes(model.Sheet));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{\fs30 Normal;}}\fs30 a\par\par})"));
  // Marks the document in between as clip notes. The word of 24 has to pass through it as ordinary
  // text: taken for a size given by hand, it would reach the target as 24 and not as 30.
  notes.StateFlags.set(sfClipNotesDoc);
  source.Select(MakeParFragment(0, 0, 9));
  ASSERT_TRUE(Paste(notes, CopySelection(source)));
  notes.SelectStory();
  target.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(target, CopySelection(notes)));
  EXPECT_EQ(target.Pars[1]->GetPlainFormat(1)[cpSize], 30);
  EXPECT_EQ(target.Pars[1]->GetPlainFormat(6)[cpSize], 60) << "given by hand";
}

TEST(Paste, OrdinaryTextInANoteHasItsSize) {
  for (const bool whole : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s0\fs24 Normal;}{\s1\fs20 footnote text;}}\fs24 a{\fs40 b}\par )"
                              R"(c{\chftn{\footnote\pard\plain\s1\fs20{\chftn} n}}\par})"));
    // Either the two letters without their mark, which join the note's own paragraph, or the whole
    // paragraph, which becomes one of its own behind it. That is why the result is looked up at
    // note + whole.
    doc.Select({{0, 0}, whole ? TDocPos{1, 0} : TDocPos{0, 2}});
    const TPasteData words = CopySelection(doc);
    const int note = doc.GetStoryStart(stFootnotes);
    doc.Selection.Reset();
    doc.SetCaretAt(note, doc.GetParLength(note) - 1);
    ASSERT_TRUE(Paste(doc, words));
    TPar& par = *doc.Pars[note + whole];
    // The length includes the closing mark, so this position asks for "a" and the next one for
    // "b". The first takes the 20 of the note, the second keeps its 40.
    EXPECT_EQ(par.GetPlainFormat(par.Length() - 2)[cpSize], 20) << whole;
    EXPECT_EQ(par.GetPlainFormat(par.Length() - 1)[cpSize], 40) << "given by hand";
  }
}

// Bold, italic, ordinary with a bold word, and ordinary before bold text.
TEST(Paste, TheLastNumberLooksAsItDidWithAndWithoutItsMark) {
  for (int last = 1; last < 4; last++) {
    for (const bool withMark : {false, true}) {
      for (const int32_t place : {0, 1}) {
        TDoc doc;
        ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
                                  R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1\b a\par\b0\i b\par)"
                                  R"(\i0 c{\b d}\par{\b e}\par\pard t\par})"));
        // Two items are copied, up to the last one's mark or just past it. Without the mark, the
        // look of the number has to come along in some other way than with the text.
        doc.Select({{last - 1, 0}, withMark ? TDocPos{last + 1, 0} : TDocPos{last, doc.GetParLength(last) - 1}});
        const TPasteData items = CopySelection(doc);
        doc.SetCaretAt(4, place, INT32_MAX, cfClearSelection);
        ASSERT_TRUE(Paste(doc, items));
        // In front of "t" the two items become paragraphs 4 and 5, behind it 5 and 6, hence 5 +
        // place. The originals lie above the paste and keep their numbers, so they can be compared
        // directly.
        TPar &was = *doc.Pars[last], &now = *doc.Pars[5 + place];
        ASSERT_EQ(now.GetText(), was.GetText());
        EXPECT_EQ(now.GetPlainFormat(now.Length()), was.GetPlainFormat(was.Length())) << last << withMark << place;
      }
    }
  }
}
