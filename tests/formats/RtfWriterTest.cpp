// All that the reader understands is written again, and parts of a document are documents of their own.
#include <gtest/gtest.h>

#include <random>

#include "document/layout/FormerRules.h"
#include "document/model/FieldTypes.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PrintPositions.h"

namespace {

// Reads a whole RTF file into a new document, with the flag set before the load. EXPECT_TRUE
// stands here because the ASSERT macros return without a value and can't be used in a function
// that returns one; after a failed load the document is still handed back and the test goes on.
std::unique_ptr<TDoc> Read(std::string_view rtf) {
  auto doc = std::make_unique<TDoc>();
  doc->StateFlags.set(sfEndWithParMark);
  EXPECT_TRUE(doc->LoadBytes(rtf));
  return doc;
}

// "|" ends a paragraph, "]" a cell, "/" a row.
std::u16string Outline(TDoc& doc) {
  // Each mark is replaced by one visible character, so positions in the outline are those of the
  // text. The mark at the end of a row counts as a paragraph of its own, which is why "]/" follows
  // the last cell.
  std::u16string text;
  for (int par = 0; par < doc.Pars.Count(); par++) text += doc.Pars[par]->GetText();
  for (char16_t& c : text) c = c == scParEnd ? u'|' : c == scCellEnd ? u']' : c == scRowEnd ? u'/' : c;
  return text;
}

// The flag is set on the model after the load and must come through the file alone: the second
// document knows nothing of the first but its bytes.
TEST(RtfWriter, TheRulesOfFormerWordFilesComeBack) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  doc.StateFlags.set(sfFormerRules);
  ASSERT_TRUE(again.LoadBytes(doc.WriteDocument({.ToMemory = false, .Flags = soCopy})));
  EXPECT_TRUE(again.StateFlags[sfFormerRules]);
}

TEST(RtfWriter, NothingThatWasReadIsLost) {
  // Each body is put straight behind "{\rtf1" and closed with a brace. A body may begin with a
  // letter, as the digit already ends the control word: "\rtf1a" is "\rtf1" and the text "a". Raw
  // strings without a comma between them make one case.
  const std::string cases[] = {
      // Letters of several scripts, in two fonts; the euro has another byte in the Cyrillic page.
      R"({\fonttbl{\f0 Arial;}{\f1 Courier New;}}\uc0\f0 \u1055 \u8364 \'e9{\f1 \u8364}\u1055 \u322 \'e9\u20013 \u945\par)",
      R"({\info{\title \uc0\u1055 \'e9t\'e9}{\doccomm une\par deux}}a\par)",
      R"({\colortbl;\red255\green255\blue0;\red1\green2\blue3;}{\highlight1 a}\chcbpat2 b\highlight1 c\highlight0 d\par)",
      // A style that takes away what its base has.
      R"({\colortbl;\red9;}{\stylesheet{\s1\tx900\cbpat1\brdrt\brdrs\brdrw10 A;}{\s2\sbasedon1 B;}}\s2 a\par)",
      R"(\aendnotes\ftnstart5\ftnrstpg{\*\ftnsep\par}a\chftn{\footnote\ftnalt\chftn b\par\par}\sect\sectd\sftnstart1\sftnrstcont c\par)",
      R"({\stylesheet{\*\cs9\super footnote reference;}}a{\cs9 (**){\footnote{\cs9 (**)} note}} b\par)",
      R"({\colortbl;\red9;\blue9;}\trowd\trbrdrh\brdrs\brdrw20\trcbpat1\trcfpat2\trshdng500\clcfpat2\clshdng2500\clpadl50)"
      R"(\cellx900\intbl a\cell\row\pard b\par)",
      R"(\sl-900\slmult0\dropcapli3\dropcapt2\dxfrtext60 L\par\pard ettrine\par)",
      R"(a\chftn{\footnote\chftn b{\xe c}{\*\bkmkstart m}{\*\bkmkend m}}\par)",
      R"(a{\field{\*\fldinst HYPERLINK "x"}{\fldrslt\b b\par\qc c{\*\bkmkstart m}}}d{\*\bkmkend m}\par)",
  };
  for (const std::string& body : cases) {
    const std::unique_ptr<TDoc> doc = Read("{\\rtf1" + body + "}");
    // Both ways of writing must describe the same document when read again. FirstDifference gives
    // an empty string where the two descriptions agree, and the file itself is printed where they
    // don't.
    for (const bool toMemory : {false, true}) {
      const std::string rtf = doc->WriteDocument({.ToMemory = toMemory});
      EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "") << rtf;
    }
  }
}

// Fields, drop caps and notes begin and end anywhere between formats that change: what the writer leaves out, the
// reader must have.
TEST(RtfWriter, WhatTheReaderHasIsKnown) {
  // The numbers of mt19937 are laid down by the standard, and no library distribution is used, so
  // a seed stands for the same document everywhere. One more or one less draw shifts all that
  // follow, and a seed noted earlier then makes another document.
  for (unsigned seed = 0; seed < 1000; seed++) {
    std::mt19937 random(seed);
    // Gives 0 to count - 1, so count must be above zero. below(4) == 0 is true about once in four
    // times.
    const auto below = [&](int count) { return static_cast<int32_t>(random() % static_cast<unsigned>(count)); };
    TDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    doc.EnsureBuiltinStyle(siHeading1);
    TDocBuilder text(doc);
    // Hyperlinks that have begun and not ended, the innermost last. The list outlives runs and
    // paragraphs, so a field may begin in one paragraph and end in a later one.
    std::vector<const TField*> open;
    // One piece of text with what may change around it. A field begun here has at least "ab" in it
    // before it can end, and at most one ends in each run. The draws inside braces are made from
    // left to right, as the language demands for such lists, so the format too depends on the seed
    // alone.
    const auto run = [&] {
      if (below(2)) text.Format({{cpBold, below(2)}, {cpSize, 20 + 4 * below(2)}, {cpVertPos, below(2)}});
      if (below(4) == 0) open.push_back(text.Begin(fkField, ftHyperlink, u"HYPERLINK \"a.fr\""));
      if (below(6) == 0) text.Field(fkField, ftXE, u"XE a", u"");
      text.Text(u"ab");
      if (below(8) == 0) text.Note(u"note", below(2));
      // The comma keeps both steps under the condition: the field begun last is ended, then taken
      // off the list.
      if (!open.empty() && below(3) == 0) text.End(open.back()), open.pop_back();
    };
    for (int par = 0; par < 6; par++) {
      // The drop cap comes before the runs, so it stands first in its paragraph. A hyperlink may
      // begin inside it and is not ended with it: cap ends behind the "L" while the field stays
      // open, and the two overlap instead of being nested.
      if (below(4) == 0) {
        TField* cap = text.Begin(fkDropCap);
        cap->DropCap = {1, 3, 0, below(2) ? -500 : 0};
        if (below(2)) open.push_back(text.Begin(fkField, ftHyperlink, u"HYPERLINK \"b.fr\""));
        text.Text(u"L").End(cap);
      }
      // The start value is drawn once, 0 to 3, and the loop goes down to 0 inclusive, which makes
      // one to four runs.
      for (int i = below(4); i >= 0; i--) run();
      // Fields still open end in the last paragraph, in front of its mark, so that none is left
      // without an end when the document is written.
      if (par == 5) {
        for (; !open.empty(); open.pop_back()) text.End(open.back());
      }
      TParFormat format;
      for (const TParProp prop :
           {ppPageBreakBefore, ppKeepWithNext, ppKeepTogether, ppAlignment, ppSuppressLineNumbers, ppStyle}) {
        if (below(3) == 0) format.Set(prop, 1);
      }
      if (format[ppStyle] == 1) format.Set(ppOutlineLevel, 0);
      if (below(4) == 0) format.Set(ppLeftIndent, 300);
      if (below(4) == 0) format.Set(ppShading, 255);
      text.Par({}, format);
    }
    // ASSERT stops at the first seed that differs, since a thousand files would bury the message.
    // The seed is printed right in front of the file.
    const std::string rtf = doc.WriteBytes(dfRTF);
    ASSERT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(*Read(rtf))), "") << seed << rtf;
  }
}

// Paragraphs are counted with the row marks: x is 0, aa to cc are 1 to 3, the first row mark is 4,
// dd to ff are 5 to 7, the second mark 8, y is 9, gg and hh 10 and 11, ii and jj 12 and 13, the
// third mark 14 and z 15. A fragment is given as paragraph and character of its begin, then of its
// end.
TEST(RtfWriter, APartOfATableIsATableOrText) {
  const std::string row = R"(\trowd\cellx1000\cellx3000\cellx6000\pard\intbl )";
  const auto doc =
      Read(R"({\rtf1 x\par)" + row + R"(aa\cell bb\cell cc\cell\row)" + row +
           R"(dd\cell ee\cell ff\cell\row\pard y\par)" + row + R"(gg\par hh\cell ii\cell jj\cell\row\pard z\par})");
  const auto written = [&](const TCompoundFragment& range) { return Read(doc->WriteDocument({.Range = range})); };
  // Within one cell only text is taken. From the second "a" into bb, the cell mark between becomes
  // a paragraph end. A range that begins in front of the table keeps the cells, and the cut one is
  // closed by marks for its cell and row.
  EXPECT_EQ(Outline(*written(MakeFragment(2, 0, 2, 1))), u"b|");
  EXPECT_EQ(Outline(*written(MakeFragment(1, 1, 2, 1))), u"a|b|");
  EXPECT_EQ(Outline(*written(MakeFragment(0, 0, 2, 1))), u"x|aa]b]/|");
  // Two ranges in one fragment are judged apart: the letter from a cell becomes a plain paragraph,
  // while the range from gg to the row mark, paragraph 14, stays a table. Paragraph 1 of the
  // result is gg and must lie in it.
  TCompoundFragment wordAndTable = MakeFragment(2, 0, 2, 1);
  wordAndTable.Add(MakeFragment(10, 0, 14, 1));
  EXPECT_EQ(Outline(*written(wordAndTable)), u"b|gg|hh]ii]jj]/|");
  EXPECT_TRUE(written(wordAndTable)->IsInTable(1));
  // The second and third cells of two rows, taken as a block. Without the first column, which ends
  // at 1000, the right edges of 3000 and 6000 move to 2000 and 5000.
  TCompoundFragment columns = MakeFragment(2, 0, 3, 3);
  columns.Add(MakeFragment(6, 0, 7, 3));
  const auto block = written(columns);
  EXPECT_EQ(Outline(*block), u"bb]cc]/ee]ff]/|");
  EXPECT_EQ(block->GetTableRow(0)->CellRight(0), 2000);
  EXPECT_EQ(block->GetTableRow(0)->CellRight(1), 5000);
}

// Other programs would read such a code as symbols, and a carriage return as a blank.
TEST(RtfWriter, CodesOfSymbolsStandInAFontOfLetters) {
  // In the raw string "\\f" is two characters of backslash, which RTF reads as one, so the field
  // code holds the switch \f. The first "m" is a letter in a symbol font, the second symbol is a
  // field with the code 109; both must come back as they were.
  const auto doc = Read(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Symbol;}}{\f1 m}{\field{\*\fldinst SYMBOL 109 \\f "Symbol"}}g\par b\par})");
  const std::string rtf = doc->WriteBytes(dfRTF);
  EXPECT_NE(rtf.find(R"(\f0{\field{\*\fldinst{ SYMBOL)"), std::string::npos) << rtf;
  EXPECT_EQ(rtf.find("\\\r"), std::string::npos);
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  // This font has its pictures in the places of letters; other programs show nothing of it when it is called symbolic.
  const std::string stars = Read(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 D050000L;}}a{\f1 H}\par})")->WriteBytes(dfRTF);
  EXPECT_NE(stars.find(R"(\fcharset0 D050000L;})"), std::string::npos) << stars;
}

TEST(RtfWriter, SymbolsAreFieldsForOthersAndTextHere) {
  const auto doc = Read(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}}{\f1\b \'fc a}b\par})");
  // The byte \'fc is 252 in decimal. The field is written with an empty result, and the comparison
  // below shows that the reader makes text of it again and doesn't keep a field.
  const std::string rtf = doc->WriteBytes(dfRTF);
  EXPECT_NE(rtf.find(R"( SYMBOL 252 \\f "Wingdings" }}{\fldrslt}})"), std::string::npos) << rtf;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
}

// Other programs have spaces of their own for built-in styles, make no table of contents of headings without a level,
// and don't find a symbol by a hexadecimal number.
TEST(RtfWriter, WhatOtherProgramsWouldTakeOtherwiseIsSaid) {
  const auto doc = Read(
      R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2\sbasedon1\outlinelevel9 TOC Heading;}}\s1{\field{\*\fldinst SYMBOL 0xFC \\f Arial}{\fldrslt x}}\par})");
  const std::string rtf = doc->WriteBytes(dfRTF);
  // The spaces stand in front of the \stloverrides group and not in it; only the level is repeated
  // there. The file read gives heading 1 no level, yet 0 is written. Level 9 is that of body text,
  // so the heading of the table stays out of it.
  EXPECT_NE(rtf.find(R"(\sb0\sa0\outlinelevel0{\*\stloverrides\outlinelevel0} heading 1)"), std::string::npos) << rtf;
  EXPECT_NE(rtf.find(R"(\outlinelevel9{\*\stloverrides\outlinelevel9} TOC Heading)"), std::string::npos) << rtf;
  EXPECT_NE(rtf.find(R"(SYMBOL 252 \\f Arial)"), std::string::npos) << rtf;
}

// LibreOffice takes what Normal says from all other styles, also where it isn't what their base says.
TEST(RtfWriter, TheFontOfTheTextIsThatOfTheWholeFile) {
  const auto doc = Read(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\stylesheet{\f0\fs24 Normal;}{\s1\f1 A;}{\s2\sbasedon1\f0 B;}}\s2\f0 b\par})");
  const std::string rtf = doc->WriteBytes(dfRTF);
  // "\deff" has five characters, so at points to the number behind it, which runs to the next
  // backslash. The writer may number fonts as it likes, therefore the test takes the number from
  // the file. The last font entry opened before the name Arial must be the one with this number.
  const size_t at = rtf.find(R"(\deff)") + 5, arial = rtf.find(" Arial;");
  const std::string font = R"(\f)" + rtf.substr(at, rtf.find('\\', at) - at);
  EXPECT_EQ(rtf.rfind(R"({\f)", arial), rtf.rfind("{" + font + R"(\)", arial)) << rtf;
  // Normal doesn't name it, but where no style comes back to it.
  EXPECT_LT(rtf.find(" Normal;}"), rtf.find(font + R"(\fs)", arial)) << rtf;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  // Style B now takes Courier New from A, and no style returns to the font of Normal any more.
  // Only then may Normal name the font itself, so the first mention with a size moves in front of
  // its name.
  doc->Styles[2]->CharFormat[cpFont] = Unset;
  const std::string plain = doc->WriteBytes(dfRTF);
  EXPECT_GT(plain.find(" Normal;}"), plain.find(font + R"(\fs)", plain.find(" Arial;"))) << plain;
  // Marks of notes would have the size and font that LibreOffice likes.
  EXPECT_NE(plain.find(font + R"(\fs24\super)"), std::string::npos) << plain;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(plain))), "");
}

// A heading that a table of contents and a reference lead to. Bookmarks of other lengths stay as they are nested.
TEST(RtfWriter, OfTwoBookmarksOnOneTextTheFirstEndsFirst) {
  const auto doc = Read(
      R"({\rtf1 {\*\bkmkstart A}x{\*\bkmkstart B}{\*\bkmkstart C}b{\*\bkmkend C}{\*\bkmkend B}{\*\bkmkend A}\par})");
  // B and C cover the same "b" and begin in this order, so B ends first, although the file read
  // had C end first. A is longer, since it also holds "x", and still closes behind both.
  const std::string rtf = doc->WriteBytes(dfRTF);
  EXPECT_NE(rtf.find(R"(b{\*\bkmkend B}{\*\bkmkend C}{\*\bkmkend A}\par)"), std::string::npos) << rtf;
  // An empty bookmark is finished before the longer ones begin at the same place. Otherwise its
  // end would fall between their starts and the text.
  const auto empty = Read(
      R"({\rtf1 {\*\bkmkstart A}{\*\bkmkstart B}{\*\bkmkstart C}{\*\bkmkend C}x{\*\bkmkend B}{\*\bkmkend A}\par})");
  EXPECT_NE(empty->WriteBytes(dfRTF).find(R"({\*\bkmkend C}{\*\bkmkstart A}{\*\bkmkstart B}x)"), std::string::npos);
}

// When the field of a table ends later, other programs count the title of the next table among its entries, or lose the
// page numbers of its section.
TEST(RtfWriter, ATableOfContentsEndsWithItsLastEntry) {
  for (const std::string next : {R"({\field{\*\fldinst TOC \\c F}{\fldrslt c\par}}\par})", R"(\sect c\par})"}) {
    const auto doc = Read(R"({\rtf1{\field{\*\fldinst TOC}{\fldrslt a\par b\par}})" + next);
    const std::string rtf = doc->WriteDocument({.ToMemory = true});
    // In the file read the field ends behind the mark of "b", in the one written in front of it:
    // the two braces close the result and the field. That the descriptions agree shows that the
    // reader puts the end back behind the mark.
    EXPECT_NE(rtf.find(R"(b}}\par)"), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
}

// Other programs go on with the style's own format, also of its base, behind a word that takes all back.
TEST(RtfWriter, WhatAStyleSaysIsTakenBackInSoManyWords) {
  const auto doc = Read(R"({\rtf1{\stylesheet{Normal;}{\s1\qc\sl480\slmult1\caps\ls1 A;}{\s2\sbasedon1 B;}})"
                        R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid7}})"
                        R"({\*\listoverridetable{\listoverride\listid7\ls1}}a\par\pard\s1 b\par})");
  // The paragraph names style A but has none of its format, because \pard took it back and \s1
  // alone doesn't bring it. The list is switched off here by hand. So the writer must deny each
  // thing: with \slmult1 a value of 240 is one line, against the two lines of 480 in the style.
  doc->Pars[1]->Format.Set(ppList, 0);
  const std::string rtf = doc->WriteBytes(dfRTF);
  EXPECT_NE(rtf.find(R"(\sl240\slmult1\ql\s1\ls0\caps0 b)"), std::string::npos) << rtf;
  EXPECT_NE(rtf.find(R"(\caps0\sl240\slmult1\ql\ls0{\*\stloverrides)"), std::string::npos) << rtf;

  const auto names =
      Read(R"({\rtf1{\stylesheet{Normal;}{\s1\li850 Cue;}{\s2\sbasedon1\li0 Name;}}a\par\pard\s2 b\par})");
  const std::string said = names->WriteBytes(dfRTF);
  // The indent of zero is already what style Name says, and still stands at the paragraph, because
  // its base says 850.
  EXPECT_NE(said.find(R"(\li0\s2 b)"), std::string::npos) << said;

  const std::string languages =
      Read(R"({\rtf1{\stylesheet{\lang2057 Normal;}{\s1 A;}}\s1 a\par\pard\s0\lang1036 b\par})")->WriteBytes(dfRTF);
  EXPECT_NE(languages.find(R"(\lang1036 b)"), std::string::npos) << languages;
}

// LibreOffice keeps the style of the cell before, indents numbered paragraphs like their list, and loses what a style
// says behind another one.
TEST(RtfWriter, WhatLibreOfficeTakesFromElsewhereIsSaidAnew) {
  const std::string head =
      R"({\rtf1{\stylesheet{Normal;}{\s1\b\ls1 A;}}{\*\listtable{\list{\listlevel\levelnfc0)"
      R"({\leveltext\'02\'00.;}\fi-360\li720}\listid7}}{\*\listoverridetable{\listoverride\listid7\ls1}})";
  const std::pair<std::string, std::string> cases[] = {
      {R"(\trowd\cellx900\cellx1800\intbl\s1 a\cell\pard\intbl b\cell\row\pard c\par})", R"(\s0\intbl b\cell)"},
      {R"(\pard\ls1 a\par})", R"(\fi0\li0\ls1)"},
      {R"(a\par})", R"(\fi0\li0\ls1\ilvl0{\*\stloverrides)"},
      {R"(\pard\s1 a\par\pard b\par})", R"(\pard\plain)"},
      {R"(m\super 2\par\nosupersub b\par})", R"(m{\super 2\par)"},
      {R"(\pard\ls1 a {\b b}\par})", R"({\b b}{\upr{\u8203 }{\*\ud}}\par)"},
      {R"(m\super 2{\sub 3\par}\nosupersub b\par})", R"(m{\super 2}{\sub 3\par)"},
      {R"(\pard\cols2 a\column\par b\par})", R"(a\column{\upr{\u8203 }{\*\ud}}\par)"},
      {R"(\pard\cols2\dropcapli3\dropcapt1 A\par\pard b\par})", "\\phcol"},
      {R"(a\sect\sectd\sbknone\cols2\pard\dropcapli3\dropcapt1 A\par\pard b\par})", R"({\upr{\fs2\par}{\*\ud}}\pard)"},
      {R"(\pard a\page\par b\par})", R"(a{\upr{\par}{\*\ud}}\page\par)"},
      {R"(a\chftn{\footnote\chftn b\par}\sect\sectd c\par})", R"(\sectfullsaved{\upr{\chftnsep}{\*\ud}})"},
      {R"(m\super 2{\*\bkmkstart k}{\*\bkmkend k}\par\nosupersub b\par})", R"(\nosupersub{\super\par)"},
      {R"(\pard\widctlpar a\sect b\par})", "\\sectfullsaved\\pard\\plain\\f0\\fs24\r\n\\widctlpar b"},
  };
  for (const auto& [body, said] : cases) {
    const auto doc = Read(head + body);
    // The search begins at the style sheet, as one of the cases expects its words there. The
    // second variable is made from the first, so their order matters.
    const std::string rtf = doc->WriteBytes(dfRTF), text = rtf.substr(rtf.find("\\stylesheet"));
    EXPECT_NE(text.find(said), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
}

// There LibreOffice loses them.
TEST(RtfWriter, BreaksInAParagraphBehindATableHaveTextForOthers) {
  const std::string table = R"(\trowd\cellx900\pard\intbl a\cell\row\pard )";
  // A size of \fs2 is one point, as the unit is half a point, so the paragraph added in front of a
  // table takes hardly any height. The last two cases have a section break between tables.
  const std::pair<std::string, const char*> cases[] = {
      {R"(b\page c\page d\par})", R"(b{\upr{\par}{\*\ud}}\page c{\upr{\par}{\*\ud}}\page d)"},
      {R"(b\page\par c\par})", R"(b{\upr{\par}{\*\ud}}\page\par)"},
      {R"(\page\par\par c\par})", R"({\upr{\par}{\*\ud}}\page\par)"},
      {R"(b\par )" + table + R"(\sect )" + table + R"(\par})", R"({\upr{\u8203 }{\*\ud}}\sect)"},
      {R"(\sect )" + table + R"(\par})", R"({\upr{\fs2\u8203 }{\*\ud}}\trowd)"},
  };
  for (const auto& [text, said] : cases) {
    const auto doc = Read("{\\rtf1 " + table + text);
    const std::string rtf = doc->WriteBytes(dfRTF);
    EXPECT_NE(rtf.find(said), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
}

// It heeds what is said where a paragraph begins; for others its end counts.
TEST(RtfWriter, APageBreakBehindATableIsSaidTwice) {
  const std::string table = R"({\rtf1\trowd\cellx900\intbl a\cell\row\pard )";
  for (const std::string text : {R"(\page b\par})", R"(\page\par b\par})"}) {
    const auto doc = Read(table + text);
    const std::string rtf = doc->WriteBytes(dfRTF);
    // The search for "\pagebb" also finds the head of "\pagebboff", but that lies seven characters
    // behind end, so the comparison holds only if the word was said earlier too. A missing end
    // would be the largest number and pass it, hence the second check.
    const size_t begin = rtf.find("\\pagebb"), end = rtf.find(R"( b\pard\pagebboff\par)");
    EXPECT_LT(begin, end) << rtf;
    EXPECT_NE(end, std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
  // Without a table in front the break is not written as a property of the paragraph at all.
  EXPECT_EQ(Read(R"({\rtf1 a\par\page b\par})")->WriteBytes(dfRTF).find("\\pagebb"), std::string::npos);
}

// It takes a break in a section that goes on for the section's end, and drops one in front of an empty last paragraph.
TEST(RtfWriter, APageBreakBetweenSectionsThatGoOnStaysOneForLibreOffice) {
  // In a continuous section the kind of break is changed to a page for the one \page and back
  // again. The fourth case has the break in the first section, which isn't continuous, and there
  // it stays a plain \page.
  const std::string page = R"(\sbkpage\page\sbknone)", text = R"({\upr{\u8203 }{\*\ud}}\sect)",
                    next = R"(\sect\sectd\sbknone )";
  const std::pair<std::string, std::string> cases[] = {
      {"a" + next + R"(\page\par b)" + next + R"(c\par})", page + R"(\par)"},
      {R"(a\page\par)" + next + R"(c\par})", text},
      {"a" + next + R"(b\page c\par})", "b" + page + " c"},
      {R"(a\page b)" + next + R"(c\par})", R"(a\page b\sect)"},
      {R"(a\par\page\sect c\par})", R"(\page\sect)"},
  };
  for (const auto& [body, said] : cases) {
    const auto doc = Read(R"({\rtf1 )" + body);
    const std::string rtf = doc->WriteBytes(dfRTF);
    EXPECT_NE(rtf.find(said), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "") << rtf;
  }
  const auto typed = Read(R"({\rtf1\cols2 a\par\page\sect\sectd c\par})");  // files have no such break
  typed->Sections[0]->Format.BreakKind = sbContinuous;
  EXPECT_NE(typed->WriteBytes(dfRTF).find(R"(\page)" + text), std::string::npos);
}

TEST(RtfWriter, TextAndItsStyleAreNotShadedWithOneColour) {
  // Yellow is among the fixed highlight colours and is written as \highlight, pink is not and
  // stays a background.
  for (const auto& [color, text] : {std::pair(R"(\red255\green192\blue203;)", R"(\chcbpat1 a)"),
                                    std::pair(R"(\red255\green255\blue0;)", R"(\highlight1 a)")}) {
    const auto doc = Read(std::string(R"({\rtf1{\colortbl;)") + color +
                          R"(}{\stylesheet{Normal;}{\s1\chcbpat1 Cue;}}\pard\s1\chcbpat1 a\par})");
    const std::string rtf = doc->WriteBytes(dfRTF);
    // The style keeps its look by other means: a shading of 10000 is a hundred per cent of the
    // foreground colour, which covers the background, so that may name another entry of the colour
    // table.
    EXPECT_NE(rtf.find(R"(\chshdng10000\chcfpat1\chcbpat2)"), std::string::npos) << rtf;
    EXPECT_NE(rtf.find(text), std::string::npos) << rtf;
    EXPECT_EQ(Read(rtf)->Styles[1]->CharFormat[cpHighlight], doc->Styles[1]->CharFormat[cpHighlight]);
  }
}

TEST(RtfWriter, TablesAreWrittenAsOnThePageAndStayAsTheyAre) {
  const auto doc = Read(R"({\rtf1\paperw10000\margl1000\margr1000\trowd\trftsWidth2\trwWidth5000\cellx1000\cellx2000)"
                        R"(\intbl a\cell b\cell\row\pard\par})");
  // A width of 5000 in the unit of \trftsWidth2, fiftieths of a per cent, is the full width: 10000
  // less two margins of 1000 is 8000. The edge at 2000 is therefore written as 8000, while the
  // document keeps its own number.
  EXPECT_NE(doc->WriteBytes(dfRTF).find("\\cellx8000"), std::string::npos);
  EXPECT_EQ(doc->GetTableRow(0)->CellRight(1), 2000);
}

// A complete \pict group with its own closing brace. It serves as the value of pib in shapes and,
// by itself, as a picture in the text.
constexpr char Png[] =
    R"({\pict\pngblip 89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de0000000c49444154789c63f8)"
    R"(cfc0000003010100c9fe92ef0000000049454e44ae426082})";

// LibreOffice hides the text in front of a picture, puts text at the sides of others, or cuts them to their ink, unless
// it is told so.
TEST(RtfWriter, PicturesStandToTheTextAsTheyDoHere) {
  // Where the expected words end in \shpz, nothing may stand between them and the kind of
  // wrapping. In the third case \shpbyignore sends the reader to the property posrelv, which isn't
  // given, so \shpbypage doesn't count and the paragraph is written. The polygon of the fourth has
  // five points, in a square of 21600 units.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"\\shpwr1", "", "\\shpwr1\\shpz"},
      {"\\shpwr1", R"({\sp{\sn posrelv}{\sv 1}})", "\\shpbxcolumn\\shpbxignore\\shpbypage\\shpbyignore"},
      {"\\shpwr1\\shpbxmargin\\shpbypage\\shpbyignore", "", R"(\shpbxmargin\shpbxignore\shpbypara\shpbyignore)"},
      {"\\shpwr2\\shpwrk1", "", "\\shpwr2\\shpwrk1\\shpz"},
      {"\\shpwr3\\shpfblwtxt1", "", "\\shpwr3\\shpfblwtxt1\\shpz"},
      {"\\shpwr4", "", "{\\sn pWrapPolygonVertices}{\\sv 8;5;(21600,0);(21600,21600);"},
      {"\\shpwr5", "", "\\shpwr5\\shpwrk0\\shpz"},
  };
  for (const auto& [kind, props, said] : cases) {
    const auto doc = Read(std::string(R"({\rtf1{\shp{\*\shpinst\shpright900\shpbottom900)") + kind + props +
                          R"({\sp{\sn pib}{\sv )" + Png + R"(}}}}a\par})");
    const std::string rtf = doc->WriteBytes(dfRTF);
    EXPECT_NE(rtf.find(said), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
}

// LibreOffice knows neither alignment nor, up and down, margins.
TEST(RtfWriter, PicturesAlsoSayWhereTheyStandOnThePage) {
  // Sideways the place counts from the margin: 8000 of text less 900 of picture gives 7100. Up and
  // down it counts from the top of the page: 10000 less the margin of 1000 and the height of 900
  // gives 8100. Without alignment the top of 0 at the margin becomes 1500, and posrelv changes
  // from margin to page to match.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"({\sp{\sn posh}{\sv 3}}{\sp{\sn posv}{\sv 3}})", R"(\shpleft7100\shptop8100\shpright8000\shpbottom9000)",
       R"({\sn posrelv}{\sv 0})"},
      {"", R"(\shpleft0\shptop1500\shpright900\shpbottom2400)", R"({\sn posrelv}{\sv 1})"},
  };
  for (const auto& [props, place, base] : cases) {
    const auto doc =
        Read(std::string(R"({\rtf1\paperw10000\paperh10000\margl1000\margr1000\margb1000\margt1500{\shp{\*\shpinst)"
                         R"(\shpleft0\shptop0\shpright900\shpbottom900\shpwr2{\sp{\sn posrelh}{\sv 0}})"
                         R"({\sp{\sn posrelv}{\sv 0}}{\sp{\sn pib}{\sv )") +
             Png + "}}" + props + "}}a\\par}");
    doc->PaginateAll();
    const std::string rtf = doc->WriteBytes(dfRTF);
    for (const char* said : {place, base, R"(\shpbxmargin\shpbxignore\shpbypage\shpbyignore)"})
      EXPECT_NE(rtf.find(said), std::string::npos) << rtf;
    EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
  }
}

TEST(RtfWriter, AlignedPicturesInCellsSayWhereTheyStandInThem) {
  const auto doc =
      Read(std::string(R"({\rtf1\trowd\trgaph100\cellx3000\cellx6000\pard\intbl a\cell b\par{\shp{\*\shpinst)"
                       R"(\shpleft0\shptop0\shpright900\shpbottom900\shpwr2{\sp{\sn posh}{\sv 3}})"
                       R"({\sp{\sn posv}{\sv 1}}{\sp{\sn pib}{\sv )") +
           Png + R"(}}}}c\cell\row\pard\par})");
  doc->PaginateAll();
  const std::string rtf = doc->WriteBytes(dfRTF);
  // The second cell is 3000 wide and loses 100 at each side, which leaves 2800. Aligned right, a
  // picture of 900 begins at 1900.
  EXPECT_NE(rtf.find(R"(\shpleft1900\shptop0\shpright2800\shpbottom900)"), std::string::npos) << rtf;
  EXPECT_NE(rtf.find(R"(\shpbxcolumn\shpbxignore\shpbypara\shpbyignore)"), std::string::npos) << rtf;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
}

// LibreOffice takes each "\pard" there for one more paragraph.
TEST(RtfWriter, TheRowBehindAPictureTakesNoFormatBack) {
  const std::string row = R"(\trowd\cellx3000\cellx6000\pard\intbl)";
  const std::string picture =
      std::string(R"({\shp{\*\shpinst\shpright900\shpbottom900{\sp{\sn pib}{\sv )") + Png + "}}}}";
  const auto doc =
      Read(R"({\rtf1)" + row + R"( a\cell )" + picture + R"(b\cell\row)" + row +
           R"(\keepn c\par\pard\intbl d\cell\qc )" + picture + R"(e\cell\row)" + row +
           R"(\keepn{\field{\*\fldinst HYPERLINK "x"}{\fldrslt f\par\pard\intbl g}}\cell h\cell\row\pard\par})");
  const std::string rtf = doc->WriteBytes(dfRTF);
  // Behind the first "\row", whose four characters are skipped, the next "\trowd" opens the second
  // row. The part up to "\qc" holds "c" with \keepn and "d" without it. No \pard may stand there,
  // yet the comparison below demands that "d" doesn't take \keepn over.
  const size_t second = rtf.find("\\trowd", rtf.find("\\row") + 4);
  const std::string cells = rtf.substr(second, rtf.find("\\qc", second) - second);
  EXPECT_NE(cells.find(" d\\cell"), std::string::npos) << rtf;
  EXPECT_EQ(cells.find("\\pard"), std::string::npos) << rtf;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
}

// LibreOffice loses those that stand in the frame.
TEST(RtfWriter, PicturesOfAParagraphWithADropCapStandInFrontOfItsFrame) {
  const auto doc = Read(std::string(R"({\rtf1\pard\dropcapli3\dropcapt1{\shp{\*\shpinst\shpright900\shpbottom900)"
                                    R"({\sp{\sn pib}{\sv )") +
                        Png + R"(}}}}L\par\pard a\par})");
  const std::string rtf = doc->WriteBytes(dfRTF);
  // The order in the file differs from that in the document, where the picture is in the paragraph
  // of the "L"; the comparison shows that reading brings it back there.
  EXPECT_LT(rtf.find("\\shpinst"), rtf.find("\\dropcapli")) << rtf;
  EXPECT_EQ(FirstDifference(DescribeDocument(*doc), DescribeDocument(*Read(rtf))), "");
}

// A file that says nothing of it locks them.
TEST(RtfWriter, ProportionsThatAreFreeStayFree) {
  const auto doc = Read(std::string("{\\rtf1") + Png + "\\par}");
  ASSERT_EQ(doc->Shapes.Count(), 1);
  // Unset in the model means free, but silence in a file means locked. The writer must therefore
  // say zero, and that is what is found after reading.
  doc->Shapes[0]->Props.SetProp(spLockAspectRatio, Unset);
  EXPECT_EQ(Read(doc->WriteBytes(dfRTF))->Shapes[0]->Props.GetProp(spLockAspectRatio), 0);
}

// LibreOffice raises the numbers in the notes otherwise.
TEST(RtfWriter, WhereNumbersOfNotesArePlainTheStyleOfReferencesHasAnotherName) {
  // The number in the text is raised both times; look changes only the one inside the note. The
  // other name appears just where look is empty.
  for (const std::string look : {"\\super", ""}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes("{\\rtf1{\\stylesheet{\\*\\cs9\\super\\b footnote reference;}}a{\\cs9\\super\\chftn"
                      "{\\footnote\\pard\\plain{" +
                      look + "\\chftn} n}}\\par}"));
    EXPECT_EQ(doc.WriteBytes(dfRTF).find("Footnote Anchor;") != std::string::npos, look.empty());
    // The other name is for the file only: after reading, from either format, the description must
    // be that of the first document.
    for (const TDocFormat format : {dfRTF, dfDOC}) {
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      EXPECT_EQ(FirstDifference(DescribeDocument(doc), DescribeDocument(again)), "");
    }
  }
}

}  // namespace
