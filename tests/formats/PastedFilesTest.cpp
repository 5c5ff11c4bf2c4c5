// Whole files, chapters and sections that come into a text: their pages, headers and breaks.
#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/generated/StaleTables.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/Outline.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/PictureWindow.h"

// Builds small documents from RTF strings, brings text, files or copied sections into them, and
// compares the marks, pages, columns, headers and formats that come out. Most tests load a target,
// place a caret or selection, act through Paste, AppendDocument, CopySelectionTo or a TOutline
// move, and read the result through Outline, Outcome or a describing lambda. In those strings ¶
// ends a paragraph and § a section, so a§b¶ is two sections of one line. Positions are paragraph
// index and character offset from zero. Files lie in the test folder under names that several
// tests share, so a test writes its file before pasting it.
TEST(Paste, AFileLooksAsTheTextOfTheDocument) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "classe.rtf");
  SaveFileBytes(name, R"({\rtf1{\stylesheet{\fs20 Normal;}{\s3\fs20 Body Text;}}\fs20 a\par\s3 b{\fs44 c}\par})");
  for (const int size : {30, 26}) {  // as the style says, or by hand
    TDoc target;
    ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{\fs30 Normal;}{\s3\fs30 Body Text;}}\fs)" +
                                 std::to_string(size) + R"( texte\par\par})"));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(target, {.Source = TPasteData::File, .Text = name}));
    // Paragraphs 1 and 2 are the pasted lines, and offset 1 reads the format of their first
    // character. The file has size 20 in its styles and its text, yet both lines must look like
    // the words of the target: 30 as its style says, or 26 where that was set by hand.
    for (const int par : {1, 2}) EXPECT_EQ(target.Pars[par]->GetPlainFormat(1)[cpSize], size) << par;
    // The letter c has 44 in a file whose style says 20, so the size sets it apart from its own
    // paragraph. It has to stay 44 whichever size the text around it takes.
    EXPECT_EQ(target.Pars[2]->GetPlainFormat(2)[cpSize], 44);
  }
}

TEST(Paste, ATextFileStandsBelowTheWordsBeforeIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lignes.txt");
  SaveFileBytes(name, "un\r\ndeux\r\n");
  // Three carets in titre¶fin¶. Behind the last letter of a line, at (0, 5) or (1, 3), the file
  // goes below and the line stays whole. Inside a line, at (1, 2), the line is cut: fi gets a mark
  // of its own, the two lines of the file follow, and n comes last.
  for (const auto& [par, offset, text] :
       {std::tuple(0, 5, "titre¶un¶deux¶fin¶"), std::tuple(1, 3, "titre¶fin¶un¶deux¶"),
        std::tuple(1, 2, "titre¶fi¶un¶deux¶n¶")}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\snext0 heading 1;}}\s1 titre\par\pard fin\par})"));
    doc.SetCaretAt(par, offset);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(Outline(doc), text);
    // In the first case paragraph 1 is un, which stands directly below a heading and must be plain
    // text, style 0, instead of a second heading. In the other two cases it is fin or fi, which
    // was plain before.
    EXPECT_EQ(doc.Pars[1]->Format[ppStyle], 0);
  }
}

// Lines that were copied may be meant as items, a file isn't.
TEST(Paste, ATextFileIsNoPartOfTheListBesideIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lignes.txt");
  SaveFileBytes(name, "x\r\ny\r\n");
  // The document is an item ab, an empty item and the plain line fin. At {0, 2} copied lines run
  // on in the item, with a space set between ab and x, while a file begins below it. At {1, 0} the
  // empty item is used up either way: copied lines become items in its place, those of a file
  // plain paragraphs.
  const struct {
    TDocPos Place;
    const char *File, *Lines;  // with a minus in front of items
  } cases[] = {{{0, 0}, "x¶y¶-ab¶-¶fin¶", "-x¶-y¶-ab¶-¶fin¶"},
               {{0, 1}, "-a¶x¶y¶-b¶-¶fin¶", "-ax¶-y¶-b¶-¶fin¶"},
               {{0, 2}, "-ab¶x¶y¶-¶fin¶", "-ab x¶-y¶-¶fin¶"},
               {{1, 0}, "-ab¶x¶y¶fin¶", "-ab¶-x¶-y¶fin¶"}};
  const std::u16string text = u"x\r\ny\r\n";
  // The same two lines come in three wrappings. The third one carries its words in Text like a
  // copy, but IsTextFile makes it count as a file, so it shares the expectation of the file on
  // disk.
  const TPasteData copied = TPasteData::FromText(text), onDisk{.Source = TPasteData::File, .Text = name},
                   open{.Source = TPasteData::PlainText, .Text = text, .IsTextFile = true};
  for (const auto& [place, file, lines] : cases) {
    for (const TPasteData* data : {&copied, &onDisk, &open}) {
      TDoc doc;
      ASSERT_TRUE(
          doc.LoadBytes(R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
                        R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1\i Exemple;}})"
                        R"(\s1\ls1\fi-360\li360\i\b ab\par\par\pard\plain fin\par})"));
      doc.SetCaretAt(place.Par, place.Offset);
      Outcome(doc, [&] { Paste(doc, *data); });
      std::u16string shown;
      for (int par = 0; par < doc.Pars.Count(); par++) {
        const bool isItem = doc.Pars[par]->GetList() != nullptr;
        std::u16string line = doc.Pars[par]->GetText();
        // GetText ends with the mark of the paragraph, which is overwritten here so that the lines
        // can be compared as readable text.
        line.back() = u'¶';
        shown += (isItem ? u"-" : u"") + line;
        // Italics and the indent of 360 belong to the items of this document. Testing list
        // membership alone would miss a pasted line that has left the list but kept its look, or
        // an item that lacks it.
        EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpItalic], isItem);
        EXPECT_EQ(doc.Pars[par]->Format[ppLeftIndent], isItem ? 360 : 0);
      }
      EXPECT_EQ(WideToUtf8(shown), data == &copied ? lines : file);
    }
  }
}

TEST(Paste, ABookmarkThatEndsWithACopiedSectionIsWhole) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un\par deux\sect\sectd {\*\bkmkstart x}trois\par{\*\bkmkend x}})"));
  // The selection holds deux with its section mark and the whole of trois, which ends with a
  // paragraph mark. In front of un this last line must close a section, so its mark becomes § in
  // the copy.
  doc.Select({{1, 0}, doc.GetParEndPos(2)});
  const TPasteData copied = CopySelection(doc);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, copied));
  EXPECT_EQ(Outline(doc), "deux§trois§un¶deux§trois¶");
  // The bookmark ended behind the mark of trois. It still has to end behind that mark once a
  // section mark has taken its place, otherwise the bookmark would be one character short.
  EXPECT_EQ(DumpPar(*doc.Pars[1]), "{bookmark}trois{section}{/bookmark}");
}

TEST(Paste, ATableThatJoinsAnotherKeepsItsWidthInFilesToo) {
  // Makes a table of one cell with its right edge at the given number of twips. In RTF
  // \trftsWidth2 counts in fiftieths of a percent, so \trwWidth5000 means 100 percent: that row is
  // as wide as the text, about 9071, while the other one has a fixed edge at 10000.
  const auto table = [](const char* width, int right) {
    return R"({\rtf1\trowd)" + std::string(width) + "\\cellx" + std::to_string(right) +
           R"(\intbl a\cell\row\pard\par})";
  };
  TDoc source, doc, again;
  ASSERT_TRUE(source.LoadBytes(table("", 10000)));
  ASSERT_TRUE(doc.LoadBytes(table(R"(\trftsWidth2\trwWidth5000)", 9071)));
  for (TDoc* each : {&source, &doc}) each->PaginateAll();
  source.Select(source.GetTableRange(0));
  doc.Caret = {2, 0};
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  doc.Do.Run(daDeleteText, [&] { doc.DeleteText({{2, 0}, {3, 0}}); });  // the line between them
  doc.PaginateAll();
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  again.PaginateAll();
  for (TDoc* each : {&doc, &again}) {
    // With the line between them gone the two tables are one, and both rows are found from
    // paragraph 0. Neither takes over the width of the other, within 5 twips, and that must also
    // hold after a round through RTF.
    const TList<TTableRow*> rows = each->GetTableRows(0);
    ASSERT_EQ(rows.Count(), 2);
    EXPECT_NEAR(rows[0]->CellRight(0), 9071, 5);
    EXPECT_NEAR(rows[1]->CellRight(0), 10000, 5);
  }
}

TEST(Paste, SongsOfSeveralFilesAllKeepTheirPages) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}Titre\par})"));
  for (int i = 0; i < 2; i++) {
    // The last paragraph is Titre in both rounds, at index 0 and then at 2, so the second song
    // goes behind the first one and in front of Titre.
    doc.Caret = {doc.Pars.Count() - 1, 0};
    ASSERT_TRUE(
        Paste(doc, TPasteData::FromRtf(
                       R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}}\s1\pagebb Chant\par\pard Vers\par})")));
  }
  // One break for each of the two songs. The heading 1 of the target asks for none, so what the
  // songs' own style said must survive in the format of the paragraphs Chant; Vers and Titre add
  // nothing to the count.
  int breaks = 0;
  for (int par = 0; par < doc.Pars.Count(); par++) breaks += doc.Pars[par]->Format[ppPageBreakBefore] == 1;
  EXPECT_EQ(breaks, 2);
}

// The style says nothing of it, and the first chapter needs no break. Where only some do, these came from elsewhere.
TEST(Paste, ALetterBeginsItsPageWhereTheOthersDoByHand) {
  using TOthers = std::array<const char*, 3>;
  // The strings are the formats of the three later headings B. Where these have breaks by hand, D
  // begins a page; where none has, D loses the break that its style and text brought; where one of
  // three has it, the document gives no clear answer and D keeps its own.
  for (const auto& [others, expected] : {std::pair(TOthers{R"(\pagebb)", R"(\pagebb)", R"(\pagebb)"}, 1),
                                         {{"", "", ""}, 0},
                                         {{R"(\pagebb)", "", ""}, 1}}) {
    TDoc doc;
    std::string text = R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 A\par\pard a\par)";
    for (const std::string other : others) text += R"(\s1)" + other + R"( B\par\pard x\par)";
    ASSERT_TRUE(doc.LoadBytes(text + "}"));
    // The list is evaluated once, before the first paste. The text has eight paragraphs then, so
    // the first place is 7, in front of the last x, and the D that is pasted there gets that
    // index.
    for (const int place : {doc.GetStoryEnd(stMainText), 0, 0}) {  // A goes on behind the second one
      doc.SetCaretAt(place, 0);
      ASSERT_TRUE(Paste(
          doc,
          TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}}\s1\pagebb D\par\pard d\par})")));
      EXPECT_EQ(doc.Pars[place]->Format[ppPageBreakBefore], expected) << others[0] << others[1] << place;
    }
  }
}

// Letters that begin pages by breaks of their own: behind the text in front, alone, in the heading, or in its format.
TEST(Paste, ALetterThatComesToOthersBeginsAPageLikeThem) {
  // Writes the letters of the text with a bar for each page that begins, whether by a break
  // character or by the paragraph format. Thus the four spellings of a break below give the same
  // string and can share one expectation.
  const auto readPages = [](const TDoc& doc) {
    std::string pages;
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      if (doc.Pars[par]->Format[ppPageBreakBefore] == 1) pages += '|';
      for (const char16_t c : doc.Pars[par]->GetText()) {
        if (c == scPageBreak || c > u' ') pages += c == scPageBreak ? '|' : static_cast<char>(c);
      }
    }
    return pages;
  };
  const std::string styles = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  const std::string heading = R"(\pard\s1\outlinelevel0 )", text = R"(\par\pard\s0 )";
  // Four ways to begin a chapter on a new page: the break ends the text before it, stands in a
  // paragraph of its own, opens the heading, or is a format of the heading. The first chapter A
  // has no break in the loaded text.
  for (const std::string& next : {R"(\page\par)" + heading, R"(\par\pard\page\par)" + heading,
                                  R"(\par)" + heading + R"(\page )", R"(\par)" + heading + R"(\pagebb )"}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(styles + heading + "A" + text + "a" + next + "B" + text + "b" + next + "C" + text + R"(c\par})"));
    // Returns the first paragraph that holds the letter. The loop has no upper bound, so it may be
    // called just for letters that occur in the document.
    const auto find = [&](char16_t letter) {
      for (int par = 0;; par++) {
        if (doc.Pars[par]->GetText().find(letter) != std::u16string::npos) return par;
      }
    };
    // In front of A the newcomer becomes the first chapter, so D needs no break but A now gets
    // one. In front of B and behind c the chapter D begins a page like the others. In front of b
    // it lands inside chapter B, between heading and text, and no break is added.
    for (const auto& [place, expected] : {std::pair(TDocPos{0, 0}, "Dd|Aa|Bb|Cc"),
                                          {{find(u'B'), 0}, "Aa|Dd|Bb|Cc"},
                                          {{find(u'c'), 1}, "Aa|Bb|Cc|Dd"},
                                          {{find(u'b'), 0}, "Aa|BDdb|Cc"}}) {
      doc.SetCaretAt(place.Par, place.Offset);
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(styles + heading + "D" + text + R"(d\par})")));
      EXPECT_EQ(readPages(doc), expected) << next;
      // One document serves the four places, so every paste is taken back before the next, and a
      // single undo must also remove the breaks that were given to neighbours such as A.
      doc.Undo();
      EXPECT_EQ(readPages(doc), "Aa|Bb|Cc") << next;
    }
  }
}

TEST(Paste, ChaptersFollowThePageBreaksOfTheStyles) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  // The file breaks pages in heading 2 and 3 and in front of the plain line c, but not in heading
  // 1. The target has it the other way round: its heading 1 breaks, while heading 2 and 3 do not.
  const std::string chapter =
      R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}{\s2\pagebb heading 2;}{\s3\pagebb heading 3;}})"
      R"(\s1 a\par\pard\s2\pagebb b\par\pard\pagebb c\par\pard\s3\pagebb d\par})";
  SaveFileBytes(name, chapter);
  for (const TPasteData& data : {TPasteData{.Source = TPasteData::File, .Text = name}, TPasteData::FromRtf(chapter)}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\stylesheet{Normal;}{\s1\pagebb heading 1;}{\s2 heading 2;}{\s3 heading 3;}}\s1\pagebb Un\par\pard\s2 Suite\par})"));
    doc.Caret = {1, 0};
    ASSERT_TRUE(Paste(doc, data));
    std::string breaks;
    for (int par = 0; par < doc.Pars.Count(); par++) breaks += doc.Pars[par]->Format[ppPageBreakBefore] ? '1' : '0';
    // By paragraph: Un, a, b, c, d, Suite. The a gains a break from the target's heading 1, and b
    // loses the one it had from its style, as Suite of the same level has none. The plain c keeps
    // its break. So does d, whose heading 3 occurs nowhere else in the target.
    EXPECT_EQ(breaks, "110110");
  }
}

TEST(Paste, WordsOfAFileThatDoesNotHyphenateStayWhole) {
  // Whole is 1 where the pasted paragraph must carry a ban on hyphenation: the target's Normal
  // forbids it, or the target hyphenates automatically and the file did not. If both hyphenate, or
  // neither does, the paragraph needs no format of its own.
  const struct {
    const char *Target, *File;
    int Whole;
  } cases[] = {
      {R"({\rtf1{\stylesheet{\hyphpar0 Normal;}}\hyphpar0 a\par})", "", 1},
      {R"({\rtf1\hyphauto1 a\par})", "", 1},
      {R"({\rtf1\hyphauto1 a\par})", R"(\hyphauto1)", 0},
      {R"({\rtf1 a\par})", "", 0},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "coupure.rtf");
  for (const auto& [target, file, whole] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(target));
    SaveFileBytes(name, R"({\rtf1)" + std::string(file) + R"({\stylesheet{Normal;}{\s1 Autre;}}\s1 b\par})");
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(doc.Pars[0]->Format[ppNoHyphenation], whole) << target << file;
  }
}

TEST(Paste, PagesWithoutHeadersShowThoseOfThePlaceAsFarFromTheEdge) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "plan.rtf");
  // A4 turned on its side, in twips, with both distances set to 0. The file has no header or
  // footer, so these zeros had no effect in it.
  SaveFileBytes(name, R"({\rtf1\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\headery0\footery0 plan\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\headery700\footery600{\header h\par}{\footer f\par}a\par\sect\par})"));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  DeleteFileW(name);
  const TPageSetup& turned = doc.GetPageSetupSection(doc.GetStoryEnd(stMainText))->PageSetup;
  // The turned page shows the header and footer of the document. With the file's distances of 0
  // they would stand at the very edge of the paper, so the 700 and 600 of the place are expected
  // together with the landscape flag of the file.
  EXPECT_EQ(std::tuple(turned.Landscape, turned.HeaderDistance, turned.FooterDistance), std::tuple(1, 700, 600));
}

TEST(Paste, PagesBehindColumnsHaveTheirOwnDistanceFromTheEdge) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  SaveFileBytes(name,
                R"({\rtf1\headery700{\header D\par}\pagebb d\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\par})");
  TDoc doc;
  // Three sections on one page: c, then x in two columns, then an empty line, joined by continuous
  // breaks (\sbknone). Each has a header distance of 0, while the letter in the file has 700 and a
  // header of its own.
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\headery0 c\sect\sectd\headery0\sbknone\cols2 x\sect\sectd\headery0\sbknone\par})"));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  DeleteFileW(name);
  const int letter = doc.GetStoryEnd(stMainText) - 1;
  EXPECT_EQ(doc.Pars[letter]->GetChar(0), u'd');
  // The d takes the place of the empty line that continued the page of c. GetPageSetupSection is
  // asked because a section behind a continuous break may lie on pages that an earlier section
  // defines; the letter must not end up with the 0 of those.
  EXPECT_EQ(doc.GetPageSetupSection(letter)->PageSetup.HeaderDistance, 700);
}

TEST(Paste, TheEmptyLineThatClosesColumnsStaysTheOnlyOne) {
  TDoc part, whole;
  part.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(part.LoadBytes(R"({\rtf1 a\sect\sectd\sbknone\cols2 b\sect\sectd\sbknone\par})"));
  Build(whole, "x¶");
  AppendDocument(whole, part);
  // The part ends with an empty line that returns from two columns to one. Appended behind x it
  // must come over once: a second ¶ would mean that closing the last section had made another
  // line.
  EXPECT_EQ(Outline(whole), "x§a§b§¶");
}

// Behind the entries of a letter, which stand in columns: mere text is one more.
TEST(Paste, TheNextLetterTakesNoColumnsThatArePartOfTheOneBefore) {
  const std::string head = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  const std::string columns = R"(\sect\sectd\sbknone\cols2\pard x\par y)";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  // The document is the letter A in one column and its entries in two. Plain z joins the entries,
  // so no section is added. A letter B starts again in one column, and a B with entries of its own
  // adds its two columns and the closing single one, giving 1 2 1 2 1.
  for (const auto& [file, expected] :
       {std::pair(std::string(R"(\pard z\par)"), "1 2 "),
        {R"(\pard\s1\outlinelevel0 B\par\pard b\par)", "1 2 1 "},
        {R"(\pard\s1\outlinelevel0 B)" + columns + R"(\sect\sectd\sbknone\pard\par)", "1 2 1 2 1 "}}) {
    SaveFileBytes(name, head + file + "}");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(head + R"(\s1\outlinelevel0 A)" + columns + "\\par}"));
    // Paragraph 2 is y, the last entry in the columns. The caret stands behind it, at the very end
    // of the document.
    doc.SetCaretAt(2, 1);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    std::string counts;
    for (const auto& section : doc.Sections) counts += std::to_string(section->Format.ColumnCount) + " ";
    EXPECT_EQ(counts, expected) << file;
  }
  DeleteFileW(name);
}

// A letter goes behind another one on the map, whose entries stand in columns, with the empty line that closes them.
TEST(Paste, BehindColumnsALetterHasItsOwnPagesAndTheEmptyEndNone) {
  const std::string heading = R"(\pard\s1\outlinelevel0 )", next = R"(\pard\s1\outlinelevel0\pagebb )";
  // Gives a letter its entries: a section of two columns on the same page, then a continuous
  // section for the empty line that closes them. The page format is repeated in both, since \sectd
  // resets what the section before had.
  const auto columns = [](const std::string& pages) {
    return R"(\sect\sectd\sbknone\cols2)" + pages + R"(\pard x\sect\sectd\sbknone)" + pages;
  };
  // First holds the letters in front of A, and Pages is the format of A and its columns.
  // HeaderDistance is expected for the letter that stands last after the move, which was the
  // first: 900 where it was set, and otherwise 720, the RTF default, rather than what A has.
  const struct {
    std::string First, Pages;  // of the last letter
    int HeaderDistance;
  } cases[] = {{R"(\headery900{\header H\par})" + next + "B", R"(\headery0)", 900},
               {heading + "B" + columns("") + next + "C", R"(\headery0\margtsxn2000)", 720},
               {heading + R"(B\par )" + next + "C", R"(\margtsxn2000{\header A\par})", 720}};
  for (const auto& [first, pages, distance] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}}\sectd)" + first +
                              R"(\sect\sectd)" + pages + next + "A" + columns(pages) + R"(\pard\par})"));
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(0);
    // Moving before -1 means behind the last chapter, so the first letter goes behind A with its
    // columns and the empty line that closes them.
    outline.MoveBefore(-1);
    doc.PaginateAll();
    // As many pages as headings: each letter begins a page, and the closing empty line, which
    // could have been pushed onto a page alone, adds none.
    EXPECT_EQ(doc.PageCount(), ssize(headings)) << first;
    EXPECT_EQ(doc.GetPageSetupSection(ListHeadings(doc).back().Par)->PageSetup.HeaderDistance, distance);
  }
}

// The last letter, whose entries stand in columns, goes to the top. The one that stood there has no break in its
// format.
TEST(Paste, EachLetterBeginsAPageAndNoneStaysEmptyWhenOneWithColumnsIsDragged) {
  const std::string heading = R"(\pard\s1\outlinelevel0 )", others = R"(\pard\s1\outlinelevel0\pagebb )";
  // The letter C ends in front of A either with a paragraph mark or with a section break. The
  // result has to be three pages in both cases, although one of them leaves a section boundary
  // behind when A is taken away.
  for (const std::string_view seam : {"\\par", "\\sect\\sectd"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})" + heading +
                              R"(B\par\pard b\par)" + others + R"(C\par\pard c)" + std::string(seam) + others +
                              R"(A\sect\sectd\sbknone\cols2\pard a\par\sect\sectd\sbknone\pard\par})"));
    // Paragraph 4 is A. The selection runs to the end of the text and so includes the columns and
    // the empty line that closes them. As A arrives in front of B, B is no longer first and needs
    // a new page although its format has no break.
    doc.Select({{4, 0}, doc.GetMainTextRange().End});
    CopySelectionTo(doc, {0, 0}, true);
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[0]->GetChar(0), u'A');
    EXPECT_EQ(doc.PageCount(), 3) << seam;
  }
}

TEST(Paste, AWidePageLeavesNoBreaksWhereItHasBeen) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par b\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11905 w\sect\sectd c\par})"));
  const std::string before = Outline(doc);
  // The wide w is moved in front of b, which cuts the first section in two, and is then moved
  // back. The § that had to be set behind a for the wide page must become ¶ again, or the text
  // would stay in pieces.
  for (const auto& [from, place, after] : {std::tuple(2, 1, std::string("a§w§b§c¶")), {1, 3, before}}) {
    doc.Select({{from, 0}, {from + 1, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_EQ(Outline(doc), after);
  }
}

TEST(Paste, TextThatAWidePageHasPartedIsStillText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\header R\par}a\par b\par c\sect\sectd{\header M\par}m\par n\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11905 w\sect\sectd o\par})"));
  ASSERT_EQ(Outline(doc), "a¶b¶c§m¶n§w§o¶");
  const auto move = [&doc](int first, int last, int place) {
    doc.Select({{first, 0}, {last + 1, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    return Outline(doc);
  };
  // The line n moves up with the wide w and joins a, whose § is needed only because w follows. The
  // end of the section with header M had been the mark of n; an empty line holds it now, shown as
  // m¶§.
  EXPECT_EQ(move(4, 5, 1), "a¶n§w§b¶c§m¶§o¶");
  EXPECT_EQ(move(1, 2, 6), "a¶b¶c§m¶n§w§o¶");  // gone on: the text is one section again
  doc.Undo();
  // Undo returns to the state after the first move, not to the loaded text. There b and c are
  // taken from behind w to the front, and a, b, c and n become one run of text that ends at the
  // wide page.
  EXPECT_EQ(move(3, 4, 1), "a¶b¶c¶n§w§m¶§o¶");  // all that was left behind the wide page
  doc.Undo();
  // Here everything between w and o goes up: b, c, m and the empty line with the section's end.
  // The n then stands behind m again, the empty line is used up, and the original outline returns.
  EXPECT_EQ(move(3, 6, 1), "a¶b¶c§m¶n§w§o¶");  // what stood between goes up: "n" is back on its pages
  // The outline alone would not show on whose pages n stands. Paragraph 4 is n, and its header
  // must be M again after it had belonged to the section of a.
  EXPECT_EQ(GetHeaderLook(doc, GetShownHeaders(doc)[doc.GetSection(4)][hsHeader]).Text, u"M");
}

// A wide section behind a high one, of which either may show the other's header.
TEST(Paste, ASectionsEndComesBackWithItsPages) {
  // Describes each section by orientation, title page, first page number, text with codes, and the
  // header it shows. It also notes whether that header is its own or taken from the section
  // before, so a header that was copied needlessly changes the string too.
  const auto describe = [](TDoc& doc) {
    std::string text;
    TShownHeaders shown = GetShownHeaders(doc);
    for (const auto& section : doc.Sections) {
      const TField* own = section->HeaderFooters[hsHeader];
      text += section->PageSetup.Landscape ? " wide " : " high ";
      text += section->PageSetup.TitlePage ? "title " : "";
      // A negative PageNumberStart means that the numbering goes on; only a restart is written.
      text += section->PageNumberStart < 0 ? "" : "from " + std::to_string(section->PageNumberStart) + " ";
      text += WideToUtf8(doc.GetText(TFragment{{section->FirstPar, 0}, doc.GetParEndPos(section->LastPar)}, stCodes) +
                         GetHeaderLook(doc, shown[section.get()][hsHeader]).Text) +
              (own ? "" : "(not its own)");
    }
    return text;
  };
  for (const auto& [first, second] :
       {std::pair("", "{\\header H2}"), {"{\\header H1}", ""}, {"{\\header H1}", "{\\header H2}"}}) {
    // The mark of b ends the first section and carries its pages. The four ranges take it with b
    // alone, with the end of a, with the line c behind it, and with the whole section. Pasting
    // over the same place, or cutting and pasting, must restore it with title page, number 5 and
    // header.
    for (const TFragment& range : {TFragment{{1, 0}, {1, 2}}, {{0, 1}, {1, 2}}, {{1, 0}, {2, 2}}, {{0, 0}, {1, 2}}}) {
      for (const bool cut : {false, true}) {
        TDoc doc;
        ASSERT_TRUE(doc.LoadBytes(std::string("{\\rtf1\\sectd\\titlepg\\pgnrestart\\pgnstarts5") + first +
                                  "a\\par b\\sect\\sectd\\lndscpsxn\\pgwsxn16838" + second + "c\\par d\\par}"));
        const std::string before = describe(doc);
        doc.Select(range);
        const TPasteData copy = CopySelection(doc);
        if (cut) doc.Do.DeleteText(range, dfAdjustSpaces);
        Paste(doc, copy);
        EXPECT_EQ(describe(doc), before) << range.Start.Par << "," << range.Start.Offset << (cut ? " cut" : " copied");
      }
    }
  }
}

// Somebody has pressed Enter before he ended the section.
TEST(Paste, TheEmptyLineOnWhichASectionEndsComesOnce) {
  const std::string text = R"({\rtf1 a\par b\par\sect c\par d\par})";
  // The copied section is a¶b¶§, whose end stands on an empty line. Replacing just a and b keeps
  // the § that is there and adds none. Replacing c and d, or the whole text, makes an empty last
  // line of it, which closes the document instead of a section.
  const std::pair<TFragment, const char*> cases[] = {
      {{{0, 0}, {2, 0}}, "a¶b¶§c¶d¶"}, {{{3, 0}, {4, 1}}, "a¶b¶§a¶b¶¶"}, {{{0, 0}, {4, 2}}, "a¶b¶¶"}};
  for (const auto& [selected, outcome] : cases) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes(text));
    doc.Select({{0, 0}, {3, 0}});
    const TPasteData section = CopySelection(doc);
    doc.Select(selected);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, section); }), outcome);
  }
  TDoc empty;  // where text of other programs ends, too
  ASSERT_TRUE(empty.LoadBytes(R"({\rtf1\par})"));
  EXPECT_EQ(Outcome(empty, [&] { Paste(empty, TPasteData::FromRtf(R"({\rtf1 a\par b\par\sect\sectd})")); }), "a¶b¶¶");
}

// Whatever its first line says.
TEST(Paste, ANewVersionOfAChapterStaysInItsSection) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "version.rtf");
  for (const std::string title : {"B", "N"}) {
    SaveFileBytes(name, R"({\rtf1 )" + title + R"(\par new\par})");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 A\sect B\par old\sect C\par})"));
    // The selection includes the § behind old, so replacing it would normally take the section's
    // end along. The file has no section of its own, and the expected outline keeps the break in
    // front of C, whether the new title equals the old one or not.
    doc.Select({{1, 0}, {3, 0}});
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), "A§" + title + "¶new§C¶");
  }
  DeleteFileW(name);
}

// "P" and "L": how the page of each section lies.
TEST(Paste, AFileKeepsPagesThatLieTheOtherWay) {
  const std::string plan = R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan)", text = R"(\sectd texte)";
  // Par serves twice: it chooses the text to start from and is the paragraph of the caret. A file
  // on upright pages alone stays text in the one section. As soon as a page lies the other way the
  // breaks around it appear, so plan between a and b gives a§plan§b with P, L, P.
  const struct {
    std::string File;
    int Par;
    const char *Outline, *Pages;
  } cases[] = {
      {text + R"(\sect)" + plan, 1, "a§texte§plan§b¶", "PPLP"},
      {text + R"(\sect)" + plan, 2, "a¶b§texte§plan¶", "PPL"},  // nothing follows
      {plan + R"(\sect)" + text, 1, "a§plan§texte§b¶", "PLPP"},
      {plan, 1, "a§plan§b¶", "PLP"},
      {text, 1, "a¶texte¶b¶", "P"},
      {plan, 0, "plan¶", "L"},
      {text, 0, "texte¶", "P"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "plan.rtf");
  for (const auto& test : cases) {
    SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838)" + test.File + R"(\par})");
    TDoc doc;
    // Index 0 is an empty document, 1 has the caret in front of b, and 2 has it on an empty last
    // line. In the first and last case the empty line is used up, and the section of the file that
    // comes last ends the text.
    constexpr const char* texts[] = {"¶", "a¶b¶", "a¶b¶¶"};
    Build(doc, texts[test.Par]);
    doc.Caret = {test.Par, 0};
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), test.Outline);
    std::string pages;
    for (const auto& section : doc.Sections) {
      const TPageSetup& page = section->PageSetup;
      pages += page.Width > page.Height ? 'L' : 'P';
    }
    EXPECT_EQ(pages, test.Pages) << test.Outline;
  }
  TDoc doc;
  Build(doc, "a¶1|2|/b¶");
  doc.Caret = {0, 1};  // not into the cell behind it
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838)" + plan + R"(\par})");
  // The page behind plan must begin with a line, and the next thing there is a table. An empty
  // paragraph is therefore made in front of it, shown as §¶1|2|/, so that plan does not slip into
  // the first cell.
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), "a§plan§¶1|2|/b¶");
}

// "/" is a page break, "|" the caret.
TEST(Paste, AFileWithPagesOfItsOwnTakesThePlaceOfThePageBreaksBesideIt) {
  // The section break does what the page break beside the caret did, so the latter goes and no
  // blank page is left. With the break behind the caret and an empty line after it, that line
  // stays as the next page. In the last case nothing stands in front of the break, and the first
  // page stays as an empty section.
  const char* cases[][2] = {
      {"a\\par/\\par |\\par", "a§plan¶"},
      {"a\\par/\\par |b\\par", "a§plan§b¶"},
      {"a|\\par/\\par b\\par", "a§plan§b¶"},
      {"a\\par|/\\par\\par", "a§plan§¶"},
      {"a/|b\\par", "a§plan§b¶"},
      {"a|/\\par b\\par", "a§plan§b¶"},
      {"/\\par |\\par", "§plan¶"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "annexe.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906\landscape plan\par})");
  for (const auto& [text, outline] : cases) {
    std::string rtf = R"({\rtf1\paperw11906\paperh16838 )" + std::string(text) + "}";
    // The caret sign is loaded as an empty bookmark, since an RTF text has no other way to name a
    // position that can be looked up after loading.
    rtf.replace(rtf.find('|'), 1, R"({\*\bkmkstart x}{\*\bkmkend x})");
    rtf.replace(rtf.find('/'), 1, "\\page ");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    // The position is read before the bookmark is deleted, because afterwards there is nothing to
    // find it by. The deletion leaves the text as the case describes it.
    doc.Caret = doc.FindBookmark(u"x")->Start;
    doc.DeleteField(*doc.FindBookmark(u"x"));
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), outline) << text;
  }
}

TEST(Paste, AnExtractHasThePagesOfItsTextAndBringsThemNowhere) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838 a\par b\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan\par c\par})"));
  for (const TDocFormat format : {dfRTF, dfDOCX}) {
    for (const int par : {0, 2}) {
      const std::u16string name = Utf8ToWide(testing::TempDir() + "extrait");
      // One character is selected: a on the upright page, or the p of plan on the turned one.
      source.SelectRanges(MakeFragment(par, 0, par, 1));
      source.WriteSelectionToFile(name, source.FileOptions(format));
      TDoc extract, target;
      ASSERT_TRUE(extract.LoadBytes(LoadFileBytes(name), format));
      const TPageSetup& page = extract.Sections[0]->PageSetup;
      EXPECT_EQ(page.Width, par == 0 ? 11906 : 16838) << format;
      EXPECT_EQ(page.Landscape != 0, par == 2) << format;
      Build(target, "a¶b¶");
      target.Caret = {1, 0};
      Paste(target, {.Source = TPasteData::File, .Text = name});
      // The file itself has the page of the text it was taken from, as checked above. Yet pasting
      // it adds no section, even for the extract from the turned page, in contrast to a file that
      // was written as a whole on such pages.
      EXPECT_EQ(target.Sections.size(), 1U) << format << par;
    }
  }
}

TEST(Paste, AnExtractHasTheHeadersOfItsPagesAndNoPageBehindThem) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\header h\par}a\sect\sectd b\par c\sect\sectd d\par})"));
  for (const TDocFormat format : {dfRTF, dfDOCX}) {
    const std::u16string name = Utf8ToWide(testing::TempDir() + "extrait");
    source.SelectRanges(MakeFragment(1, 0, 3, 0));
    source.WriteSelectionToFile(name, source.FileOptions(format));
    TDoc extract;
    ASSERT_TRUE(extract.LoadBytes(LoadFileBytes(name), format));
    // The selection ends with the § behind c. Written to a file it must be an ordinary last
    // paragraph, or the extract would have an empty page behind it.
    EXPECT_EQ(Outline(extract), "b¶c¶") << format;
    // The section of b and c has no header of its own in the source but shows h from the section
    // before. That one is not in the extract, so the header has to be written with the first
    // section there.
    EXPECT_TRUE(extract.Sections[0]->HeaderFooters[hsHeader]) << format;
  }
}

TEST(Paste, AChapterOnTurnedPagesIsCutAndPastedWithThemAlone) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838 a\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 plan\par x\sect\sectd b\par c\par d\par})"));
  const auto pages = [&] {
    std::string text;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      const TPageSetup& page = doc.GetSection(par)->PageSetup;
      // The length of a paragraph counts its mark, so 1 means an empty line, which is shown as an
      // underscore. The letter behind it tells whether the page is wider than high.
      text += std::string(1, doc.GetParLength(par) > 1 ? char(doc.Pars[par]->GetChar(0)) : '_') +
              (page.Width > page.Height ? "L " : "P ");
    }
    return text;
  };
  const std::string before = pages();
  doc.SelectRanges(MakeFragment(1, 0, 3, 0));
  const TPasteData chapter = CopySelection(doc);
  doc.Do.DeleteText(doc.Selection);
  // The two turned paragraphs are cut from between a and b, then pasted in front of b or of c. In
  // both cases the turned pages hold p and x alone, and in the second b stays on an upright page
  // before them.
  for (const auto& [par, after] : {std::pair(1, "aP pL xL bP cP dP "), {2, "aP bP pL xL cP dP "}}) {
    doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
    Paste(doc, chapter);
    EXPECT_EQ(pages(), after);
    doc.Undo();
  }
  // The pastes were undone one by one in the loop, so this last undo takes back the deletion and
  // must restore the pages as well as the words.
  doc.Undo();
  EXPECT_EQ(pages(), before);
}

TEST(Paste, SectionsThatComeIntoAnotherPartIt) {
  const std::string logo = R"({\pict\pngblip\picwgoal900\pichgoal900 89})";
  for (const std::string& header : {std::string("haut"), logo}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\header )" + header + R"(\par}a\sect b\sect c\par d\par})"));
    doc.SelectRanges(MakeFragment(0, 0, 2, 0));
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
    // The line c was in the middle of the last section. The first pasted section must not absorb
    // it, so its ¶ becomes §, and d goes on behind the second one. The header, as words or as a
    // picture, has no influence on that.
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copy); }), "a§b§c§a§b§d¶") << header;
  }
}

TEST(Paste, ASectionThatHasComeStaysOneWhereverOtherChaptersGo) {
  TDoc doc;
  std::string text = R"({\rtf1\paperw11906\paperh16838)";
  // Appends one paragraph per round, with the level in front of it: comparing the first letter
  // with w gives 1 for the wide sheet and 0 for the others. So w is a subchapter of c and moves
  // along with it.
  for (const std::string end : {"a\\par", "b\\sect", "c\\sect\\sectd\\lndscpsxn\\pgwsxn16838\\pghsxn11906",
                                "w\\sect\\sectd", "d\\par", "e\\par}"})
    text += R"(\pard\outlinelevel)" + std::to_string(end[0] == 'w') + " " + end;
  ASSERT_TRUE(doc.LoadBytes(text));
  doc.Select({{2, 0}, {4, 0}});
  CopySelectionTo(doc, {1, 0}, true);
  const std::string before = Outline(doc);
  EXPECT_EQ(before, "a§c§w§b§d¶e¶");
  // Chapter and place are indexes into the headings, which now run a, c, w, b, d, e. For example
  // {5, 4} takes e in front of d, where it joins b before the section's end. The sections c and w
  // have to come through each move whole.
  const std::tuple<int, int, const char*> moves[] = {
      {5, 4, "a§c§w§b¶e§d¶"}, {1, 5, "a¶b§d§c§w§e¶"}, {4, 1, "a¶*¶d§c§w§b§e¶"}, {5, 1, "a¶e§c§w§b§d¶"}};
  for (const auto& [chapter, place, after] : moves) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    // Heading 1 is c. Folding it hides w below it, so selecting c takes the sheet along.
    outline.SetFolded(1, true);
    outline.SelectOnly(chapter);
    outline.MoveBefore(place);
    EXPECT_EQ(Outline(doc), after);
    doc.Undo();
    EXPECT_EQ(Outline(doc), before);
  }
}

// Chapters in columns, with one of a lower level, and two sections of one each.
TEST(Paste, AChapterThatWasAGuestAmongOthersHasItsOwnPagesWhenItComesBack) {
  std::string text = R"({\rtf1\sectd\cols2)";
  // Gives one paragraph per letter, with c a level lower than the rest. The first four stand in
  // two columns; \sectd resets them, so e and f are sections of one column.
  for (const std::string end : {"a\\par", "b\\par", "c\\par", "d\\sect\\sectd", "e\\sect\\sectd", "f\\par}"})
    text += R"(\pard\outlinelevel)" + std::to_string(end[0] == 'c') + " " + end;
  // Par is the chapter that leaves, Place where it is dropped, and Return where it is dropped
  // again, counted with the chapter at its other place. In There each letter is followed by its
  // columns: a between e and f has one column, as its neighbours do.
  const struct {
    int Par, Place, Return;
    const char* There;
  } moves[] = {{0, 5, 0, "b2 c2 d2 e1 a1 f1 "}, {2, 4, 2, "a2 b2 d2 c2 e1 f1 "}, {3, 0, 4, "d2 a2 b2 c2 e1 f1 "}};
  for (const auto& [par, place, back, there] : moves) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(text));
    const auto pages = [&] {
      std::string all;
      for (const THeading& heading : ListHeadings(doc)) {
        all += static_cast<char>(doc.Pars[heading.Par]->GetChar(0));
        all += std::to_string(doc.GetSection(heading.Par)->Format.ColumnCount) + " ";
      }
      return all;
    };
    doc.Select({{par, 0}, {par + 1, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_EQ(pages(), there);
    // Drops the same chapter once more without a new selection, so the first call must have left
    // it selected. Coming back, it has to take the two columns of its old neighbours instead of
    // the single one it had as a guest.
    CopySelectionTo(doc, {back, 0}, true);
    EXPECT_EQ(pages(), "a2 b2 c2 d2 e1 f1 ") << Outline(doc);
    EXPECT_EQ(doc.StoryCounts[stMainText], 6) << "no empty line";
  }
}

TEST(Paste, AChapterThatMovesToTheEdgeOfItsSectionStaysThere) {
  // Both moves go to {2, 0}, the border of the two sections in front of d. The position alone does
  // not say on which side of the § the chapter belongs: e comes from the second section and stays
  // behind the mark, a comes from the first and stays in front of it.
  for (const auto& [par, after] : {std::pair(3, "a¶b§e¶d¶"), {0, "b¶a§d¶e¶"}}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\header U\par}\pard\outlinelevel0 a\par b\sect\sectd{\header V\par}d\par e\par})"));
    doc.Select({{par, 0}, {par + 1, 0}});
    CopySelectionTo(doc, {2, 0}, true);
    EXPECT_EQ(Outline(doc), after);
  }
}

// It holds the end of the section. Another one ends the text.
TEST(Paste, TheLineBelowATableStaysWhenAPartComesBehindIt) {
  const auto move = [](TDoc& doc) { CopySelectionTo(doc, {4, 0}, true); };
  // Headings are A, B, C and D, so this moves C with its line c in front of B. It has to give the
  // same outline as dragging paragraphs 5 and 6 to paragraph 4.
  const auto moveOnMap = [](TDoc& doc) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(2);
    outline.MoveBefore(1);
  };
  for (const std::function<void(TDoc&)>& act : {std::function<void(TDoc&)>(move), {moveOnMap}}) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\trowd\cellx2000\pard\intbl t\cell\row\pard\sect)"
                              R"(\pard\outlinelevel0 B\par\pard\outlinelevel1 C\par\pard c\par)"
                              R"(\pard\outlinelevel1 D\par\pard\par})"));
    doc.Select({{5, 0}, {7, 0}});
    // The empty line below the table held the section's end. When C and c come behind it, c takes
    // over the §, and the line stays as a plain ¶ under the table.
    EXPECT_EQ(Outcome(doc, [&] { act(doc); }), "A¶t|/¶C¶c§B¶D¶¶");
  }
}

// The section's end stood alone below text when the table came in front of it.
TEST(Paste, TextBehindATableThatCameToTheEndOfASectionTakesTheLineThere) {
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard\outlinelevel1 B\par\trowd\cellx2000\pard\intbl t\cell\row)"
                    R"(\pard\outlinelevel1 C\par\pard c\par\outlinelevel0 D\par\pard d\par\pard\sect)"
                    R"(\pard\outlinelevel0 E\par\pard e\par})"));
  // Moves a range in front of the last heading, E, which begins the second section. Its paragraph
  // is looked up anew for each call, before the selection is moved.
  const auto moveToEnd = [&](int first, int next) {
    const int end = ListHeadings(doc).back().Par;
    doc.Select({{first, 0}, {next, 0}});
    CopySelectionTo(doc, {end, 0}, true);
  };
  moveToEnd(1, 4);
  moveToEnd(1, 3);
  // The first move brings B and its table to the end of the section, and the second brings C and c
  // behind that table. Here no empty line may remain below the table, since c has text and can
  // carry the section's end itself.
  EXPECT_EQ(Outcome(doc, [] {}), "A¶D¶d¶B¶t|/C¶c§E¶e¶");
}

// Letters with a heading across the page, entries in columns, and a header of their own.
TEST(Paste, ALetterThatWasPastedKeepsItsPagesOnTheMap) {
  std::string text = R"({\rtf1)";
  // A letter is two sections: the heading in one column with the header, then x and y in two
  // columns on the same page. With three paragraphs per letter, B stands at paragraph 3.
  for (const std::string name : {"A", "B", "C"}) {
    text += (name == "A" ? "" : "\\sect") + (R"(\sectd{\header )" + name) + R"(\par}\pard\outlinelevel0 )" + name +
            R"(\sect\sectd\sbknone\cols2\pard x\par y)";
  }
  TDoc letter, doc;
  ASSERT_TRUE(letter.LoadBytes(R"({\rtf1\sectd\cols2\outlinelevel0 D\par\pard z\par})"));
  ASSERT_TRUE(doc.LoadBytes(text + "\\par}"));
  const auto pages = [&] {
    std::string all;
    for (const THeading& heading : ListHeadings(doc)) {
      const TSection& section = *doc.GetSection(heading.Par);
      all += static_cast<char>(doc.Pars[heading.Par]->GetChar(0)) + std::to_string(section.Format.ColumnCount) +
             WideToUtf8(GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text) + " ";
    }
    return all;
  };
  const auto move = [&](int chapter, int before) {
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(chapter);
    outline.MoveBefore(before);
  };
  letter.SelectRanges(MakeFragment(0, 0, 1, 2));
  const TPasteData copy = CopySelection(letter);
  doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
  Paste(doc, copy);
  // The copied D was written in two columns and has no header. In front of B it gets the single
  // column of a heading and the header B, so the map then sees it as a letter like the others.
  EXPECT_EQ(pages(), "A1A D1B B1B C1C ");
  move(1, -1);
  // Moving D to the end must carry the pages it got at the first place. It shows B there, not C
  // from its new neighbour, and the move back has to restore the first state exactly.
  EXPECT_EQ(pages(), "A1A B1B C1C D1B ");
  move(3, 1);
  EXPECT_EQ(pages(), "A1A D1B B1B C1C ");
}

TEST(Paste, WordsOfAHeadingJoinTheOneThatBeginsASection) {
  // The level of the heading "b c" is tried as equal to that of e and as one below it. In both
  // cases a single word is copied, which is no chapter.
  for (const int level : {0, 1}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd\cols2\outlinelevel0 a\par\outlinelevel)" + std::to_string(level) +
                              R"( b c\par\pard d\sect\sectd\outlinelevel0 e\sect\sectd\outlinelevel0 f\par})"));
    doc.Select({{1, 0}, {1, 1}});
    CopySelectionTo(doc, {3, 0}, false);
    // The word joins the line e, with a space between them. No paragraph or section mark comes
    // along, although the target line begins a section and the source stood in two columns.
    EXPECT_EQ(Outline(doc), "a¶b c¶d§b e§f¶");
  }
}

// Three chapters, each a section with a title page ("t") and a header of its own.
TEST(Paste, AWholeSectionBringsItsPagesAndTheOthersKeepTheirs) {
  std::string text = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  for (const std::string name : {"A", "B", "C"}) {
    text += (name == "A" ? "" : "\\sect") + (R"(\sectd\titlepg{\header )" + name) + R"(\par}\pard\s1\outlinelevel0 )" +
            name + R"(\par\pard x)";
  }
  // Chapters are pairs of paragraphs, at 0, 2 and 4. Result lists the sections in their new order,
  // with t for the title page and the header, so AtA says that A has kept both.
  const struct {
    TFragment Chapter;
    int Before;
    const char* Result;
  } cases[] = {{{{0, 0}, {2, 0}}, 4, "BtB AtA CtC "},
               {{{0, 0}, {1, 1}}, 4, "BtB AtA CtC "},  // by keys up to the end of the last line
               {{{4, 0}, {5, 2}}, 0, "CtC AtA BtB "}};
  for (const auto& [chapter, before, result] : cases) {
    for (const bool dragged : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(text + "\\par}"));
      doc.Select(chapter);
      if (dragged) {
        CopySelectionTo(doc, {before, 0}, true);
      } else {
        const TPasteData copy = CopySelection(doc);
        doc.Do.Run(daDeleteText, [&] { DeleteMovedSelection(doc); });
        // The cut took two paragraphs from in front of the goal, so chapter C has moved from 4 to
        // 2. Where the goal is 0 nothing in front of it has changed.
        doc.SetCaretAt(before > 0 ? before - 2 : 0, 0, INT32_MAX, cfClearSelection);
        ASSERT_TRUE(Paste(doc, copy));
      }
      std::string pages;
      TShownHeaders shown = GetShownHeaders(doc);
      doc.UpdateSectionRanges();
      for (const auto& section : doc.Sections) {
        if (doc.GetParLength(section->FirstPar) == 1) continue;  // who has cut the last one may write on there
        pages += WideToUtf8(doc.Pars[section->FirstPar]->GetText().substr(0, 1)) +
                 (section->PageSetup.TitlePage ? "t" : "") +
                 WideToUtf8(GetHeaderLook(doc, shown[section.get()][hsHeader]).Text) + " ";
      }
      EXPECT_EQ(pages, result) << (dragged ? "dragged" : "cut");
    }
  }
}

// The letters of a dictionary: a heading, its entries in two columns, and a header. The first has no break in front.
TEST(Paste, TheSectionsAtTheTopOfATextBringTheirPages) {
  std::string letters = R"({\rtf1)";
  for (const std::string name : {"A", "B"}) {
    letters += (name == "A" ? "" : "\\sect") + (R"(\sectd{\header )" + name) + R"(\par}\pard )" + name +
               R"(\sect\sectd\sbknone\cols2 un\par deux)";
  }
  // The range up to {3, 0} is the letter A with its entries, and the one up to {5, 4} reaches the
  // end of the last entry without its mark. In the result u2A stands for the entries: first letter
  // u, two columns, and the header A, which they take from the section before.
  for (const auto& [end, result] : {std::pair{TDocPos{3, 0}, "C2C A1A u2A "}, {{5, 4}, "C2C A1A u2A B1B u2B "}}) {
    TDoc from, doc;
    ASSERT_TRUE(from.LoadBytes(letters + "\\par}"));
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd\cols2{\header C\par}C\par\par})"));
    from.Select({{0, 0}, end});
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(from)));
    std::string pages;
    doc.UpdateSectionRanges();
    for (const auto& section : doc.Sections) {
      pages += WideToUtf8(doc.Pars[section->FirstPar]->GetText().substr(0, 1)) +
               std::to_string(section->Format.ColumnCount) +
               WideToUtf8(GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text) + " ";
    }
    EXPECT_EQ(pages, result);
  }
}

// Letters with a title above two columns, each with its header; another author's has its columns from the top on.
TEST(Paste, AWholeLetterKeepsItsHeaderWhereEachHasOne) {
  const auto header = [](char name) { return std::string("{\\header ") + name + "\\par}"; };
  std::string letters = "{\\rtf1";
  for (const char name : {'A', 'B'}) {
    letters += (name == 'A' ? "" : "\\sect") + ("\\sectd" + header(name)) + "\\pard\\outlinelevel0 " + name +
               "\\sect\\sectd\\sbknone\\cols2\\pard x\\par y";
  }
  // The same letter C written in two ways: the title across the page with columns below it, or two
  // columns from the top on. The expected headers are equal for both.
  const std::string title = "{\\rtf1" + header('C') + "\\outlinelevel0 C\\sect\\sectd\\sbknone\\cols2\\pard x\\par}",
                    columns = "{\\rtf1\\cols2" + header('C') + "\\outlinelevel0 C\\par\\pard x\\par}";
  for (const auto& [place, result] : {std::pair{TDocPos{0, 0}, "CC AA BB "},
                                      {{2, 1}, "AA CC BB "},  // behind the last line of A
                                      {{3, 0}, "AA CC BB "},
                                      {{5, 1}, "AA BB CC "}}) {
    for (const std::string& letter : {title, columns}) {
      TDoc source, doc;
      ASSERT_TRUE(source.LoadBytes(letter) && doc.LoadBytes(letters + "\\par}"));
      source.SelectStory();
      doc.SetCaretAt(place.Par, place.Offset);
      ASSERT_TRUE(Paste(doc, CopySelection(source)));
      std::u16string shown;
      doc.UpdateSectionRanges();
      for (const THeading& heading : ListHeadings(doc)) {
        const TSection& section = *doc.GetSection(heading.Par);
        // Each heading must be the first line of its section, and the line below it must stand in
        // two columns. For a title across the page that is the next section, for the other form it
        // is the section of the heading itself.
        EXPECT_EQ(section.FirstPar, heading.Par);
        EXPECT_EQ(doc.GetSection(heading.Par + 1)->Format.ColumnCount, 2);
        shown += doc.Pars[heading.Par]->GetText().substr(0, 1) +
                 GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text + u" ";
      }
      EXPECT_EQ(WideToUtf8(shown), result);
    }
  }
}

TEST(Paste, AWholeSectionLeavesNoEmptyPageOfTheLineThatWasMadeForIt) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd a\par b\sect\sectd c\sect\sectd d\par})"));
  doc.Select({{0, 0}, {1, 1}});
  const TPasteData copied = CopySelection(doc);
  doc.SetCaretAt(2, 1, INT32_MAX, cfClearSelection);
  // Typing Enter behind c makes an empty line, and the caret stands on it when the sections come.
  // That line has to be used up: if it stayed, it would be a section between c and a with an empty
  // page.
  doc.Do.TypeText(u"\r");
  ASSERT_TRUE(Paste(doc, copied));
  EXPECT_EQ(Outline(doc), "a¶b§c§a¶b§d¶");
}

// The first one stands alone, and its header names it. Whoever makes room for another one between two gets no empty
// line.
TEST(Paste, ALetterBeginsItsPageAlsoBehindTheFirstOneAndOnALineOfItsOwn) {
  const auto letter = [](const std::string& name) {
    return R"(\sectd{\header Lettre )" + name + R"(\par}\outlinelevel0 )" + name + R"(\par\pard x\par)";
  };
  // In the second document the section of A ends on an empty line, to which the typed Enter adds
  // another. Neither may be left when B has come between A and C.
  for (const auto& [letters, result] :
       {std::pair(letter("A"), "A¶x§B¶x¶"), {letter("A") + "\\pard\\sect" + letter("C"), "A¶x§B¶x§C¶x¶"}}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes("{\\rtf1" + letter("B") + "}") && doc.LoadBytes("{\\rtf1" + letters + "}"));
    source.SelectStory();
    doc.SetCaretAt(1, 1);
    doc.Do.TypeText(u"\r");
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(Outline(doc), result);
  }
}

// Nobody needs to select the last mark. A line may stand above the title, and that may be formatted by hand.
TEST(Paste, ALetterKeepsItsHeaderInFrontOfTheOnlyOneAndBehindIt) {
  for (const char* above : {R"(\outlinelevel0 )", R"(z\par\outlinelevel0 )", R"(\b )"}) {
    const auto letter = [&](const std::string& name) {
      return R"({\rtf1{\header Lettre )" + name + R"(\par}\pard )" + above + name + R"(\par\pard\plain x\par})";
    };
    for (const bool isBehind : {false, true}) {
      for (const bool withMark : {false, true}) {
        TDoc source, doc;
        ASSERT_TRUE(source.LoadBytes(letter("B")) && doc.LoadBytes(letter("A")));
        const int last = doc.GetStoryEnd(stMainText);
        // Without the mark the selection ends at offset 1, behind x; with it, at offset 2. Both
        // have to count as the whole letter and bring its header.
        source.Select({{0, 0}, {last, 1 + withMark}});
        doc.SetCaretAt(isBehind ? last : 0, isBehind);
        ASSERT_TRUE(Paste(doc, CopySelection(source)));
        std::u16string headers;
        doc.UpdateSectionRanges();
        // Each letter ends with the title and then x, so the line before the last one is the
        // title, even where z stands above it. Taking the first line instead would give z.
        for (const auto& section : doc.Sections)
          headers += doc.Pars[section->LastPar - 1]->GetText().substr(0, 1) +
                     GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text + u" ";
        EXPECT_EQ(WideToUtf8(headers), isBehind ? "ALettre A BLettre B " : "BLettre B ALettre A ") << above << withMark;
      }
    }
  }
}

TEST(Paste, AChapterThatIsDraggedBehindSeveralHasTheirHeader) {
  const auto section = [](const std::string& header, const std::string& chapters) {
    std::string text = R"(\sectd{\header )" + header + R"(\par})";
    // Writes the chapters of one section, each a heading and an x. The paragraph mark between them
    // is added in front of every letter but the first, so the letters of one call must differ.
    for (const char c : chapters)
      text += std::string(c == chapters[0] ? "" : "\\par") + R"(\pard\outlinelevel0 )" + c + R"(\par\pard x)";
    return text;
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1)" + section("R", "AB") + "\\sect" + section("S", "CD") + "\\sect" +
                            section("T", "E") + R"(\par})"));
  doc.Select({{0, 0}, {2, 0}});
  CopySelectionTo(doc, {8, 0}, true);
  EXPECT_EQ(Outline(doc), "B¶x§C¶x¶D¶x¶A¶x§E¶x¶");
  doc.UpdateSectionRanges();
  // Paragraph 6 is A, which now stands behind C and D in the section with the header S. It takes
  // that header instead of bringing R, because a section here holds several chapters and does not
  // belong to one.
  EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(6)->GetShownHeader(hsHeader)).Text, u"S");
}

// A copy calls its style by the level.
TEST(Paste, ChaptersGoOnWithTheRunningHeadOfThePlace) {
  // A book of two chapters in two sections whose header is a STYLEREF field. Such a field shows
  // the text of the nearest heading in that style, so one header serves every chapter.
  const auto book = [](const std::string& first, const std::string& second) {
    return R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\outlinelevel0 heading 1;}}{\header {\field{\*\fldinst STYLEREF "heading 1"})"
           R"({\fldrslt x}}\par}\pard\s1\outlinelevel0 )" +
           first + R"(\par\pard x\sect\sectd\pard\s1\outlinelevel0 )" + second + R"(\par\pard x\par})";
  };
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(book("C", "D")) && doc.LoadBytes(book("A", "B")));
  source.SelectStory();
  doc.SetCaretAt(3, 1);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  EXPECT_EQ(Outline(doc), "A¶x§B¶x§C¶x§D¶x¶");
  // Compares the fields themselves, not their text: the four sections must show the one header of
  // the first. A copy from the source would read the same but would be another field.
  for (const auto& section : doc.Sections)
    EXPECT_EQ(section->GetShownHeader(hsHeader), doc.Sections[0]->HeaderFooters[hsHeader]);
}

// The margins of the report are others; behind the annex of one subject the next one begins.
TEST(Paste, ADecisionGoesOnWithTheTextOfItsSubjectNotWithAnAnnex) {
  const std::string wide = R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header annexe\par}w)";
  const std::string paper = R"({\rtf1\paperw11906\paperh16838)",
                    text = R"({\header sujet\par}\outlinelevel0 S\par\outlinelevel1 d\par\pard t)",
                    next = R"(\sect\sectd{\header autre\par}\outlinelevel0 N\par})";
  TDoc minutes;
  ASSERT_TRUE(minutes.LoadBytes(paper + R"({\header mars\par}x\par\outlinelevel1 e\par\pard u)" + wide +
                                R"(\sect\sectd{\header mars\par}\outlinelevel1 f\par\pard v\par})"));
  // In the first report an annex stands behind the subject, and f from the minutes comes behind it
  // on upright pages. In the second, e and u come with their own annex: they go on in the section
  // of t, and just the wide w becomes a section.
  const struct {
    std::string Report;
    TFragment Decision;
    const char* Result;
  } cases[] = {{text + wide + next, {{4, 0}, {5, 0}}, "S¶d¶t§w§f§N¶"},
               {text + next, {{1, 0}, {4, 0}}, "S¶d¶t¶e¶u§w§N¶"}};
  for (const auto& [report, decision, result] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(paper + R"(\margl1700\margr1700)" + report));
    minutes.Select(decision);
    const int next = doc.GetStoryEnd(stMainText);
    const TDocPos places[] = {{next, 0}, {next - 1, 1}};  // in front of the next subject, or behind the last line
    for (const TDocPos& place : places) {
      // Compares addresses to recognise the first of the two places. Before the second one the
      // paste is undone, so that both start from the same report.
      if (&place != places) doc.Undo();
      doc.SetCaretAt(place.Par, place.Offset);
      ASSERT_TRUE(Paste(doc, CopySelection(minutes)));
      EXPECT_EQ(Outline(doc), result);
    }
    doc.UpdateSectionRanges();
    // Leaves out the last paragraph, which belongs to the next subject. On the lines before it a
    // wide page and the header annexe go together, and the rest must be upright under sujet: f
    // too, though it follows the annex and came from minutes headed mars.
    for (int par = 0; par < doc.GetStoryEnd(stMainText); par++) {
      const TSection& section = *doc.GetSection(par);
      const bool isAnnex = doc.Pars[par]->GetChar(0) == u'w';
      EXPECT_EQ(section.PageSetup.Width, isAnnex ? 16838 : 11906) << result << par;
      EXPECT_EQ(GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text, isAnnex ? u"annexe" : u"sujet")
          << result << par;
    }
  }
}

TEST(Paste, ASheetOfOneLineAtTheEndOfTheTextGoesAlongWithItsChapter) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\outlinelevel0 a\par\pard x\sect\sectd\outlinelevel0 b\par\pard y)"
                    R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\par})"));
  // Goes from b to the end of w without the last mark. The section of w has no § at all, as it
  // ends with the text, so its wide page has to be recognised by the selected line.
  doc.Select({{2, 0}, {4, 1}});
  const TPasteData copy = CopySelection(doc);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, copy));
  EXPECT_EQ(Outline(doc), "b¶y§w§a¶x§b¶y§w¶");
  // Paragraph 2 is the w that came in front of a. It has got a § there and must be as wide as in
  // the source.
  EXPECT_EQ(doc.GetSection(2)->PageSetup.Width, 16838);
}

TEST(Paste, APartOrAPrefaceFindsThePagesOfItsPlace) {
  const std::string paper = R"({\rtf1\paperw11906\paperh16838 )", wide = R"(\lndscpsxn\pgwsxn16838\pghsxn11906)";
  const auto section = [](const std::string& header, const std::string& text, const std::string& pages = "") {
    return "\\sectd" + pages + "{\\header " + header + "\\par}" + text;
  };
  const auto heading = [](const char* title, int level = 0) {
    return "\\pard\\outlinelevel" + std::to_string(level) + " " + title;
  };
  const std::string part = paper + heading("p", 1) + "\\par\\pard q\\par" + heading("r", 1) + "\\par}",
                    preface = paper + section("P", heading("P") + "\\par\\pard q\\par}"),
                    next = "\\sect" + section("N", heading("N") + "\\par\\pard n\\par}");
  const struct {
    std::string Document;
    TDocPos Place;
    // A reference, not a copy: the loop below compares addresses to learn which of the two texts
    // comes.
    const std::string& Comes;
    const char *Result, *Header;
    int Columns;
  } cases[] = {
      {section("", "c") + next, {1, 0}, part, "c§p¶q¶N¶n¶", "N", 1},  // behind a cover
      {section("T", "t") + "\\sect" + section("A", heading("A")) + next, {0, 0}, preface, "P¶q§t§A§N¶n¶", "P", 1},
      {section("S", heading("S")) + "\\sect" + section("W", heading("W"), wide) + next,
       {2, 0},
       part,
       "S§W§p¶q¶N¶n¶",
       "N",
       1},
      {section("A", heading("A")) + "\\sect\\sectd\\sbknone\\cols2" + heading("e", 1) + "\\par\\pard f" + next,
       {2, 1},
       part,
       "A§e¶f¶p¶q§N¶n¶",
       "A",
       2}};
  for (const auto& [document, place, comes, result, header, columns] : cases) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(comes) && doc.LoadBytes(paper + document));
    // The part is selected without r, so that it is a piece of a longer text. The preface is taken
    // whole, which is why it may bring its header P while the part has to use the pages of its
    // place.
    if (&comes == &part) source.Select({{0, 0}, {2, 0}});
    if (&comes != &part) source.SelectStory();
    doc.SetCaretAt(place.Par, place.Offset);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(Outline(doc), result);
    doc.UpdateSectionRanges();
    // Looks for the first line that begins with p or P, which is the heading of what has come.
    // There is no bound, as both texts have one.
    int par = 0;
    while (LowerCaseW(doc.Pars[par]->GetText())[0] != u'p') par++;
    EXPECT_EQ(WideToUtf8(GetHeaderLook(doc, doc.GetSection(par)->GetShownHeader(hsHeader)).Text), header) << result;
    EXPECT_EQ(doc.GetSection(par)->Format.ColumnCount, columns) << result;
  }
}

TEST(Paste, BehindASheetAPartBeginsThePageOnWhichTheNextChapterRunsOn) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\sectd\outlinelevel0 A\par\pard a\sect)"
                            R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\sect\sectd\outlinelevel0 B\par\pard b\par)"
                            R"(\outlinelevel0 C\par\pard c\par})"));
  doc.SetCaretAt(3, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel1 p\par\pard q\par})")));
  // Behind the wide w a page begins anyway, and p takes it. No § is expected between q and B,
  // since in this text a chapter such as C also runs on behind the one before it.
  EXPECT_EQ(Outline(doc), "A¶a§w§p¶q¶B¶b¶C¶c¶");
}

TEST(Paste, FilesThatComeToSeveralPlacesEachHaveThePagesThere) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "article.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838 x\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\sectd{\header A\par}\outlinelevel0 A\par\pard a\sect)"
                            R"(\sectd{\header B\par}\outlinelevel0 B\par\pard b\par})"));
  // The paragraph numbers count the lines already added: after the first x, 4 is b, and the third
  // file goes in front of it again, behind B and the second x. Each file is plain text of the
  // section it lands in, so the document keeps its two sections.
  for (const int place : {1, 4, 4}) {
    doc.SetCaretAt(place, 0);
    const TUndoNameScope step(doc, ukInsertFile);
    Paste(doc, {.Source = TPasteData::File, .Text = name});
  }
  EXPECT_EQ(Outline(doc), "A¶x¶a§B¶x¶x¶b¶");
}

TEST(Paste, ASheetGoesWithItsChapterUnderTheHeaderOfAnotherPart) {
  for (const std::string header : {"", R"({\header P\par})"}) {  // many programs store a copy for each section
    for (const bool cut : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(
          R"({\rtf1\paperw11906\paperh16838{\header P\par}\outlinelevel0 P\par\outlinelevel1 c\par\pard t)"
          R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906)" +
          header + R"(\pard w\sect\sectd{\header Q\par}\outlinelevel0 Q\par\outlinelevel1 d\par\pard u\par)" +
          R"(\outlinelevel1 e\par})"));
      const std::vector<THeading> headings = ListHeadings(doc);
      // Headings are P, c, Q, d and e. The chapter c, with t and the wide w, goes in front of e
      // once by a dragged selection and once through the map. The next heading, Q, marks where it
      // ends.
      if (cut) {
        doc.Select({{headings[1].Par, 0}, {headings[2].Par, 0}});
        CopySelectionTo(doc, {headings[4].Par, 0}, true);
      } else {
        TOutline outline(doc, headings, 8);
        outline.SelectOnly(1);
        outline.MoveBefore(4);
      }
      // Counts the wide sheets that were found, so that a lost or doubled w fails the test instead
      // of skipping the checks in the loop.
      int sheets = 0;
      for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
        if (doc.Pars[par]->GetChar(0) != u'w') continue;
        EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(par)->GetShownHeader(hsHeader)).Text, u"Q") << header << cut;
        EXPECT_EQ(doc.GetSection(par)->PageSetup.Width, 16838);
        sheets++;
      }
      EXPECT_EQ(sheets, 1);
    }
  }
}

// Below the title of the text, in its section.
TEST(Paste, TheFirstChapterTakesItsHeaderAlongOnTheMapAndLeavesTheTitle) {
  // In each pair of the result the first letter is the heading and the second its header. A must
  // arrive under its own header A, at the end for -1 and in front of C for 2, although it shared
  // the section with the line titre.
  for (const auto& [before, result] : {std::pair(-1, "BB CC AA "), {2, "BB AA CC "}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\header A\par}titre\par\outlinelevel0 A\par\pard a\sect\sectd{\header B\par}\outlinelevel0 B\par)"
        R"(\pard b\sect\sectd{\header C\par}\outlinelevel0 C\par\pard c\par})"));
    const std::vector<THeading> headings = ListHeadings(doc);
    TOutline outline(doc, headings, 8);
    outline.SelectOnly(0);
    outline.MoveBefore(before);
    std::u16string shown;
    for (const THeading& heading : ListHeadings(doc)) {
      shown += doc.Pars[heading.Par]->GetText().substr(0, 1) +
               GetHeaderLook(doc, doc.GetSection(heading.Par)->GetShownHeader(hsHeader)).Text + u" ";
    }
    EXPECT_EQ(WideToUtf8(shown), result);
  }
}

TEST(Paste, AFileWithNotesIsRefusedInANote) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "notes.rtf");
  SaveFileBytes(name, R"({\rtf1 a{\chftn{\footnote\chftn  n}}\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 b{\chftn{\footnote\chftn  m}}\par})"));
  // Supplies the answer OK to the one message that is expected, and records what was asked.
  const TAnswers answers({mrOk});
  doc.SetCaretAt(doc.GetStoryStart(stFootnotes), 2);
  Paste(doc, {.Source = TPasteData::File, .Text = name});
  EXPECT_EQ(answers.Asked.size(), 1u);
  // Refusing must happen before anything is changed: there is no step to undo, not even an empty
  // one.
  EXPECT_FALSE(doc.CanUndo());
}

TEST(Paste, WordsOfATitleComeToTheCaretAlsoAtTheEndOfASection) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\outlinelevel0 A\par\pard a\sect\sectd\outlinelevel0 B\par\pard b\par})"));
  doc.Select({{0, 0}, {0, 1}});
  const TPasteData word = CopySelection(doc);
  doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, word));
  // One word was copied from the heading, without its mark. At the end of a it is added with a
  // space in front and takes nothing of the heading with it, and the § of the line stays where it
  // was.
  EXPECT_EQ(Outline(doc), "A¶a A§B¶b¶");
}

// Behind it the next part begins, on an odd page.
TEST(Paste, TheLastChapterOfAPartThatIsReplacedKeepsItsSheetAndLeavesTheNextPartItsPages) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\paperw11906\paperh16838{\header P\par}\outlinelevel0 P\par\outlinelevel1 c\par\pard t)"
      R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\sect\sectd\sbkodd{\header Q\par}\outlinelevel0 Q\par})"));
  doc.Select({{1, 0}, {4, 0}});
  ASSERT_TRUE(Paste(doc, CopySelection(doc)));
  doc.UpdateSectionRanges();
  const int last = doc.GetStoryEnd(stMainText);
  EXPECT_EQ(doc.GetSection(3)->PageSetup.Width, 16838);
  // Paragraph 3 is the sheet w, and Q has to begin its own section behind it. Without that border
  // the last line would have run on in what was pasted.
  EXPECT_EQ(doc.GetSection(last)->FirstPar, last);
  // The kind of a break is kept in the section that the break ends, so the odd page on which Q
  // begins is read from the last but one section. That section was replaced with the selection,
  // hence the danger of losing it.
  EXPECT_EQ(doc.Sections.end()[-2]->Format.BreakKind, sbOddPage);
  EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(last)->GetShownHeader(hsHeader)).Text, u"Q");
}

TEST(Paste, ANewVersionInFrontOfAChapterHasThePagesOfThat) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "version.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838\outlinelevel0 N\par\pard n\par})");
  // The middle chapter has ordinary pages, two columns, or a wider left margin. The file has none
  // of these, and the comparison with the section of B below shows whether N has taken them over.
  for (const std::string pages : {"", "\\cols2", "\\marglsxn3000"}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header A\par}\outlinelevel0 A\par\pard a\sect\sectd)" + pages +
                      R"({\header B\par}\outlinelevel0 B\par\pard b\sect\sectd{\header C\par}\outlinelevel0 C\par})"));
    doc.SetCaretAt(2, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    // Each chapter of this document is a section, so the file N becomes one too instead of being
    // put at the head of the section of B.
    EXPECT_EQ(Outline(doc), "A¶a§N¶n§B¶b§C¶");
    const TSection &own = *doc.GetSection(2), &next = *doc.GetSection(4);
    EXPECT_EQ(GetHeaderLook(doc, own.GetShownHeader(hsHeader)).Text, u"B");
    EXPECT_EQ(std::pair(own.Format.ColumnCount, own.PageSetup.Left),
              std::pair(next.Format.ColumnCount, next.PageSetup.Left));
  }
}

// Of procedures that were put together, the sheets are gathered at the end.
TEST(Paste, ASheetThatGoesBehindAnotherOneLiesAsItDid) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "soin.rtf");
  const std::string procedure = R"({\rtf1\paperw11906\paperh16838\outlinelevel0 a\par\pard x\sect\sectd\lndscpsxn)"
                                R"(\pgwsxn16838\pghsxn11906\outlinelevel1 w\par\pard y\par})";
  SaveFileBytes(name, procedure);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(procedure));
  doc.SetCaretAt(3, 1);
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  EXPECT_EQ(Outline(doc), "a¶x§w¶y§a¶x§w¶y¶");
  // Takes the first sheet, w and y, to the end of the text, behind the sheet of the second
  // procedure. Two wide sheets then follow each other, and each stays a section with its own
  // width; paragraphs 4 and 6 are their first lines.
  doc.Select({{2, 0}, {3, 1}});
  CopySelectionTo(doc, {7, 1}, true);
  EXPECT_EQ(Outline(doc), "a¶x§a¶x§w¶y§w¶y¶");
  for (const int par : {4, 6}) EXPECT_EQ(doc.GetSection(par)->PageSetup.Width, 16838);
}

// The second stands in front of a wide sheet, the third behind it.
TEST(Paste, ChosenChaptersBeginAsTheyDidAlsoBehindASheet) {
  TDoc source;
  const std::string chapter = R"(\outlinelevel0 a\par\pard x)", odd = R"(\sect\sectd\sbkodd)";
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\paperh16838)" + chapter + odd + chapter +
                               R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w)" + odd + chapter + odd + chapter +
                               "\\par}"));
  // Once the third chapter alone, which goes behind a¶x¶, and once the first and the third
  // together into an empty document. The lambda is needed because the second range has to be added
  // to a finished object.
  for (const TCompoundFragment& chapters : {TCompoundFragment(TFragment{{5, 0}, {7, 0}}), [] {
                                              TCompoundFragment all(TFragment{{0, 0}, {2, 0}});
                                              all.Add({{5, 0}, {7, 0}});
                                              return all;
                                            }()}) {
    TDoc doc;
    Build(doc, chapters.Count() == 1 ? "a¶x¶" : "¶");
    if (chapters.Count() == 1) doc.SetCaretAt(1, 1);
    source.SelectRanges(chapters);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(Outline(doc), "a¶x§a¶x¶");
    // The odd page on which the third chapter began is kept in the section in front of it. In the
    // source that is the wide w, which is not copied, so the kind of break has to be carried over
    // to the section now in front.
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, sbOddPage);
  }
}

// With a wide table in it; the report has pages like those of the minutes, but another header.
TEST(Paste, ACorrectedDecisionLeavesTheReportItsHeader) {
  const std::string sheet = R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\sect\sectd v\par\outlinelevel0 c\par})";
  TDoc minutes;
  ASSERT_TRUE(minutes.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header mars\par}\outlinelevel0 a\par b\par\pard t)" +
                                sheet));
  // The same four lines are replaced in two ways. Either they are deleted first and the paste
  // meets an empty place, or the paste itself removes the selection.
  for (const bool first : {true, false}) {  // deleted, or pasted over
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header livre\par}\outlinelevel0 a\par b\par\pard t)" + sheet));
    const TFragment decision{{1, 0}, {5, 0}};
    minutes.Select(decision);
    doc.Select(decision);
    if (first) doc.Do.DeleteText(decision, dfNone);
    ASSERT_TRUE(Paste(doc, CopySelection(minutes)));
    EXPECT_EQ(Outline(doc), "a¶b¶t§w§v¶c¶");
    // The minutes have the header mars on equal pages. The first section of the report keeps
    // livre, although its end, the mark of t, was among the lines that were replaced.
    EXPECT_EQ(GetHeaderLook(doc, doc.GetSection(0)->GetShownHeader(hsHeader)).Text, u"livre");
  }
}

// The contents are numbered i, ii; the text begins with 1.
TEST(Paste, TheFirstChapterBeginsWithTheNumberOfItsPlaceWhateverStandsInFront) {
  // Either b is taken in front of a, or a is taken behind b. The two moves make the same text and
  // so must lead to the same page numbers.
  for (const auto& [chapter, place] : {std::pair{TFragment{{2, 0}, {3, 0}}, 1}, {{{1, 0}, {2, 0}}, 3}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd\pgnrestart\pgnstarts1\pgnlcrm i\sect\sectd\pgnrestart\pgnstarts1)"
                              R"({\header A\par}\outlinelevel0 a\sect\sectd{\header B\par}\outlinelevel0 b)"
                              R"(\sect\sectd{\header C\par}\outlinelevel0 c\par})"));
    doc.Select(chapter);
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_EQ(Outline(doc), "i§b§a§c¶");
    doc.UpdateSectionRanges();
    std::string numbers;
    for (const auto& section : doc.Sections) numbers += section->PageNumberStart < 0 ? "-" : "1";
    // The contents i and the first chapter begin with 1, and a and c count on. The restart was set
    // on a; it has passed to b, because it belongs to the place behind the contents.
    EXPECT_EQ(numbers, "11--");
  }
}

TEST(Paste, AWideSheetWithoutHeadersLeavesTheSectionBehindItsOwn) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "mur.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906\landscape x\par})");
  // In front of b the sheet follows the pages of a and shows A; in front of c it shows B. The
  // sections behind it must still show their own headers and not what the sheet shows.
  for (const auto& [par, headers] : {std::pair{1, "A A B C "}, {2, "A B B C "}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\sectd{\header A\par}a\sect\sectd{\header B\par}b)"
                              R"(\sect\sectd{\header C\par}c\par})"));
    doc.SetCaretAt(par, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    std::u16string shown;
    doc.UpdateSectionRanges();
    for (const auto& section : doc.Sections) {
      shown += GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text + u" ";
      // The sheet has no header field of its own, it just goes on with the one before. The other
      // three sections keep theirs, so none of them has lost it to the sheet.
      EXPECT_EQ(doc.Pars[section->FirstPar]->GetText()[0] != u'x', section->HeaderFooters[hsHeader] != nullptr);
    }
    EXPECT_EQ(WideToUtf8(shown), headers);
  }
}

TEST(Paste, LettersWithoutHeaderAreSectionsWhereEachLetterIsOne) {
  const auto letter = [](const std::string& name) {
    return R"(\sectd{\header Dictionnaire, lettre )" + name + R"(\par}{\outlinelevel0 )" + name + R"(\par}a\par )";
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1)" + letter("A") + R"(\sect)" + letter("B") + R"(\sect)" + letter("C") + "}"));
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  // The dictionary has three sections, and each round adds one: 4, 5, 6. From the second round on
  // the letter in front is one that was pasted, which must count as a letter with a section too.
  for (size_t sections = 4; sections < 7; sections++) {
    SaveFileBytes(name, R"({\rtf1{\outlinelevel0 D\par}d\par})");
    const int end = doc.GetStoryEnd(stMainText);
    doc.SetCaretAt(end, doc.GetParLength(end) - 1, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(doc.Sections.size(), sections);
  }
}

TEST(Paste, ALetterBehindTheTitlePageIsLikeTheNextOne) {
  const std::string columns = R"(\sect\sectd\cols2{\header Dictionnaire\par})", title = R"({\outlinelevel0 )";
  TDoc doc, letter;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd{\header\par}Titre)" + columns + title + R"(B\par}b)" + columns + title +
                            R"(C\par}c\par})"));
  ASSERT_TRUE(letter.LoadBytes(R"({\rtf1\sectd\cols2{\header Lettre\par})" + title + R"(A\par}a\par})"));
  letter.Select(letter.GetMainTextRange());
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, CopySelection(letter)));
  doc.UpdateSectionRanges();
  const TSection& section = *doc.GetSection(1);
  EXPECT_EQ(doc.Pars[1]->GetText().substr(0, 1), u"A");
  EXPECT_EQ(section.Format.ColumnCount, 2);
  // The letters B and C share the header Dictionnaire and two columns. The pasted A lies behind a
  // title page without header text; it follows the next letter and gives up its own header Lettre.
  EXPECT_EQ(GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text, u"Dictionnaire");
}

TEST(Paste, ACoverWithoutHeaderKeepsNoneInFrontOfTheFirstLetter) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "couverture.rtf");
  SaveFileBytes(name, R"({\rtf1\sectd Titre\sect\sectd{\header Avant-propos\par}Texte\par})");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\sectd{\header Lettre A\par}{\outlinelevel0 A\par}a\par})"));
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  doc.UpdateSectionRanges();
  std::u16string headers;
  for (const auto& section : doc.Sections) headers += GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text + u"|";
  // The first bar has nothing in front of it: the title page of the file shows no header, neither
  // Lettre A of the document nor the Avant-propos that follows it.
  EXPECT_EQ(headers, u"|Avant-propos|Lettre A|");
}

// By section, the header that it has; "-": it goes on with the one before, and "=" holds no heading.
TEST(Paste, ALetterGetsAHeaderOfItsOwnWhereTheOthersHaveSuch) {
  const std::string styles = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  SaveFileBytes(name, styles + R"(\s1\outlinelevel0 D\par\pard d\par})");
  // Place is the index of the section in front of whose chapter the new one comes. In ABC the
  // chapter at C gets a header C of its own, so the result has two. In AB- the sections already
  // share B, and the newcomer shares it too. In H-- the new first section holds H, and the old one
  // goes on with it.
  for (const auto& [sections, place, expected] : {std::tuple("ABC", 2, "ABCC"),
                                                  {"ABC", 0, "AABC"},
                                                  {"ABC=", 2, "ABCC-"},
                                                  {"AB-", 2, "AB--"},
                                                  {"ABA", 2, "ABAA"},
                                                  {"H--", 0, "H---"}}) {
    std::string text;
    for (const char c : std::string(sections)) {
      text += (text.empty() ? "" : "\\sect") + std::string("\\sectd");
      // The signs - and = come before A in the character table, so this test leaves both without a
      // header. Only = also loses its heading in the line below.
      if (c >= 'A') text += std::string("{\\header ") + c + "\\par}";
      text += std::string("\\pard") + (c == '=' ? " " : "\\s1\\outlinelevel0 T\\par\\pard ") + "t";
    }
    for (const bool isFile : {true, false}) {  // or another one like that in front of which it comes
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(styles + text + "\\par}"));
      const int par = doc.Sections[static_cast<size_t>(place)]->FirstPar;
      doc.Select({{par, 0}, {par + 2, 0}});
      const TPasteData copy = CopySelection(doc);
      doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
      ASSERT_TRUE(Paste(doc, isFile ? TPasteData{.Source = TPasteData::File, .Text = name} : copy));
      std::string headers;
      doc.UpdateSectionRanges();
      for (const auto& section : doc.Sections) {
        const TField* own = section->HeaderFooters[hsHeader];
        headers += own ? WideToUtf8(GetHeaderLook(doc, own).Text) : "-";
      }
      EXPECT_EQ(headers, expected) << sections << isFile;
    }
  }
}

// PasteInto reports what became of the pasted pages, so the loss of a header can be told to the
// user.
TEST(Paste, AFileSaysThatItsHeadersStayBehind) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chant.rtf");
  SaveFileBytes(name, R"({\rtf1{\header haut\par}un\par deux\par})");
  for (const char* text : {"¶", "a¶"}) {
    TDoc doc;
    Build(doc, text);
    EXPECT_EQ(PasteInto(doc, {.Source = TPasteData::File, .Text = name}), ptWithoutHeaders) << text;
  }
  // The file has the header haut. Where the document shows bas that header is lost and reported;
  // where it already shows haut nothing is missing, and the result is ptAll.
  for (const auto& [header, result] : {std::pair("bas", ptWithoutHeaders), {"haut", ptAll}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\header )" + std::string(header) + R"(\par}a\par b\par})"));
    doc.SetCaretAt(1, 0);
    EXPECT_EQ(PasteInto(doc, {.Source = TPasteData::File, .Text = name}), result) << header;
  }
}

TEST(Paste, TheTextRoundAFileWithOtherPagesKeepsItsHeaders) {
  const char* header = R"({\header haut\par})";
  // Headers lists, by section, header and footer as "header,footer;". In the third case the
  // document has no header, and the text behind the map must show an empty one again instead of
  // going on with carte.
  const struct {
    const char *Header, *File, *Outline, *Headers;
  } cases[] = {
      {header, R"({\header carte\par}{\footer bas\par}x\par)", "a§x§b¶", "haut,;carte,bas;haut,;"},
      {header, R"({\header carte\par}x\par)", "a§x§b¶", "haut,;carte,;haut,;"},
      {"", R"({\header carte\par}x\par)", "a§x§b¶", ",;carte,;,;"},
      {header, R"(x\par)", "a§x§b¶", "haut,;haut,;haut,;"},
      {header, R"(x\sect\sectd\pgwsxn11906\pghsxn16838{\header carte\par}y\par)", "a§x§y§b¶",
       "haut,;haut,;carte,;haut,;"},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "carte.rtf");
  const auto listHeaders = [](TDoc& doc) {
    std::u16string headers;
    doc.UpdateSectionRanges();
    for (const auto& section : doc.Sections) {
      for (const THeaderSlot slot : {hsHeader, hsFooter})
        headers += GetHeaderLook(doc, section->GetShownHeader(slot)).Text + (slot == hsHeader ? u"," : u";");
    }
    return WideToUtf8(headers);
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.File);
    SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906\landscape )" + std::string(test.File) + "}");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838 )" + std::string(test.Header) + R"(a\par b\par})"));
    doc.Caret = {1, 0};
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), test.Outline);
    EXPECT_EQ(listHeaders(doc), test.Headers);
    // The text in front of the file and the text behind it show one and the same field, so an edit
    // of the header changes both sides. A copy would pass the comparison of texts above.
    EXPECT_EQ(doc.Sections.front()->GetShownHeader(hsHeader), doc.Sections.back()->GetShownHeader(hsHeader));
    // The three formats store headers in their own ways, so the list is compared again after
    // writing and loading in each of them.
    for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
      TDoc reopened;
      ASSERT_TRUE(reopened.LoadBytes(doc.WriteDocument({.Format = format}), format));
      EXPECT_EQ(listHeaders(reopened), test.Headers) << format;
    }
    // Takes out the line x with its section mark. The text that closes the document must still
    // find the header haut, or none where there was none.
    doc.Do.Run(daDeleteText, [&] { doc.DeleteText(MakeFragment(1, 0, 2, 0)); });
    doc.UpdateSectionRanges();
    EXPECT_EQ(GetHeaderLook(doc, doc.Sections.back()->GetShownHeader(hsHeader)).Text, *test.Header ? u"haut" : u"");
  }
}

TEST(Paste, SectionsOnOnePageKeepTheirLineNumbers) {
  const std::string text = R"({\rtf1 a\par\sect\sectd\sbknone\linemod5 b\par c\par\sect\sectd\sbknone de\par f\par})";
  const std::pair<const char*, std::function<void(TDoc&)>> changes[] = {
      {"pasted over itself",
       [](TDoc& doc) {
         const int first = doc.Sections[1]->FirstPar, last = doc.Sections[1]->LastPar;
         // Selects the whole middle section and the first letter of the next one, so its § is
         // inside the selection and comes back from the copy.
         doc.Select(first, 0, last + 1, 1);
         Outcome(doc, [&] { Paste(doc, CopySelection(doc)); });
       }},
      {"break and back", [](TDoc& doc) {
         const int par = doc.Sections[1]->FirstPar;
         // Sets a new break in front of c and deletes the paragraph that holds it. The two halves
         // of the middle section have to become one again with the interval 5, and the neighbours
         // stay at 0.
         doc.Do.Run(daSetSectionBreak, [&] { doc.InsertSectionBreak(sbNextPage, {par + 1, 0}); });
         doc.Do.Run(daDeleteText, [&] { doc.DeleteText(MakeFragment(par + 1, 0, par + 2, 0)); });
       }}};
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(text));
    doc.UpdateSectionRanges();
    change(doc);
    ASSERT_EQ(doc.Sections.size(), 3u);
    doc.UpdateSectionRanges();
    std::vector<int32_t> intervals;
    for (const auto& section : doc.Sections) intervals.push_back(section->PageSetup.LineNumberInterval);
    EXPECT_EQ(intervals, (std::vector<int32_t>{0, 5, 0}));
  }
}

TEST(Paste, APartBringsTheFontsAndColoursOfItsOwnTextOnly) {
  TDoc source, target;
  // Each part uses its own font and colour: a has Courier, b Arial, and the note Georgia, while
  // the cells have colours 4 and 1 of the table. Leaving out a means that the entries used by the
  // rest may get other numbers in the copy.
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier;}{\f2 Georgia;}}{\colortbl;\red9;\green9;\blue9;\red7;}\f1\cf1 a\par)"
      R"(\f0\cf2 b{\footnote\f2\cf3 n}\par\trowd\clcbpat4\cellx900\clcbpat1\cellx1800\pard\intbl c\cell d\cell\row})"));
  SelectPars(source, {1, 2, 3, 4});
  const TPasteData part = CopySelection(source);
  EXPECT_EQ(part.Data.find("Courier"), std::string::npos);
  Paste(target, part);
  // The dumps are compared instead of the numbers in the RTF, because the font and colour tables
  // of the copy may be ordered differently and must still lead to the same look.
  EXPECT_EQ(DumpPar(*target.Pars[0]), DumpPar(*source.Pars[1]));
  EXPECT_EQ(DumpPar(*target.Pars[target.GetStoryStart(stFootnotes)]),
            DumpPar(*source.Pars[source.GetStoryStart(stFootnotes)]));
  ASSERT_TRUE(target.IsInTable(1));
  // The first cell c is paragraph 1 in the target and 2 in the source, since a was not copied. Its
  // shading is the fourth colour, which would go wrong if the colours were renumbered for the text
  // alone.
  EXPECT_EQ(target.GetTableRow(1)->Cells[0].Shading, source.GetTableRow(2)->Cells[0].Shading);
}

TEST(Paste, TextWithColumnsTakesTheMarginsOfItsNewPages) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\margl1134 a\sect\sectd\sbknone\cols2 b\sect\sectd\sbknone c\par})"));
  source.Select(0, 0, 2, 0);
  for (const char* text : {"x\\par y", ""}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\margl1417 " + std::string(text) + "\\par}"));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    EXPECT_GT(doc.Sections.size(), 2U);
    // The source has a left margin of 1134, and its sections of columns must arrive as sections.
    // Their margins are those of the target, 1417, also where the target was an empty document.
    for (const auto& section : doc.Sections) EXPECT_EQ(section->PageSetup.Left, 1417) << text;
  }
}

// Of each chapter, or of parts of it on the same page: how many columns it has. One is a wide page.
TEST(Paste, AChapterHasTheColumnsOfItsPlace) {
  // A digit is one chapter with that many columns, + adds a part on the same page, and w is a wide
  // page. The 3 put between two 1s becomes 1, giving 111, and 1+3 keeps both parts, giving 2132. A
  // 2 at the end of 22 runs on in the last section and adds none.
  const struct {
    const char *Chapter, *Document;
    int Before;  // the end, when there are no more
    const char* Result;
  } cases[] = {{"1", "22", 1, "222"},   {"1", "22", 0, "222"},    {"3", "11", 1, "111"},  {"3", "1", 1, "1"},
               {"2", "22", 2, "22"},    {"2", "221", 2, "2221"},  // as the one before, which looked like it
               {"1", "221", 2, "2211"}, {"1+3", "22", 1, "2132"}, {"1", "22w", 2, "222w"}};
  const std::string head = R"({\rtf1\paperw11906\paperh16838{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})",
                    picture = R"({\pict\pngblip\picwgoal9000\pichgoal900 89})";
  // Turns such a string into RTF: each sign becomes a section with a heading a and a line b,
  // except that a part behind + is continuous and has just the b. The second argument is added to
  // the format of every section.
  const auto write = [&](const std::string& columns, const std::string& more) {
    std::string text;
    for (size_t i = 0; i < columns.size(); i++) {
      if (columns[i] == '+') continue;
      const bool goesOn = i > 0 && columns[i - 1] == '+';
      const std::string pages =
          columns[i] == 'w' ? R"(\lndscpsxn\pgwsxn16838\pghsxn11906)" : std::string(R"(\cols)") + columns[i];
      text += (i > 0 ? R"(\sect\sectd)" : R"(\sectd)") + pages + more +
              (goesOn ? R"(\sbknone\pard b)" : R"(\pard\s1 a\par\pard b)");
    }
    return head + text + R"(\par})";
  };
  const auto describe = [](TDoc& doc) {
    doc.UpdateSectionRanges();
    std::string columns;
    for (const auto& section : doc.Sections) {
      const bool isWide = section->PageSetup.Width > section->PageSetup.Height;
      columns += isWide ? "w" : std::to_string(section->Format.ColumnCount);
      // Set to 5 in the document and not in the chapter, so every section, including the new ones,
      // must have taken the line numbers of the document.
      EXPECT_EQ(section->PageSetup.LineNumberInterval, 5);
    }
    return columns;
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  for (const auto& [chapter, document, before, result] : cases) {
    for (const bool copied : {false, true}) {
      SCOPED_TRACE(std::string(chapter) + " into " + document + (copied ? ", copied" : ""));
      TDoc source, doc;
      const std::string bytes = write(chapter, chapter == std::string("1") ? picture : "");
      SaveFileBytes(name, bytes);
      ASSERT_TRUE(source.LoadBytes(bytes) && doc.LoadBytes(write(document, R"(\linemod5)")));
      source.SelectStory();
      const int end = doc.GetStoryEnd(stMainText);
      // A chapter has two paragraphs, so chapter n begins at 2n. For 22 and 2 that would be 4
      // while the last index is 3; the caret then goes behind the last letter.
      doc.SetCaretAt(std::min(before * 2, end), before * 2 > end ? 1 : 0);
      Outcome(doc, [&] {
        Paste(doc, copied ? CopySelection(source) : TPasteData{.Source = TPasteData::File, .Text = name});
      });
      EXPECT_EQ(describe(doc), result);
      for (int i = 0; i < doc.Shapes.Count(); i++) {
        const int par = doc.Shapes[i]->AnchorPar->GetIndex();
        // The picture is 9000 twips wide, more than one column of a page with two. It has to
        // shrink to the column it lands in, with 1 left for rounding.
        EXPECT_LE(doc.Shapes[i]->GetSize().cx, doc.GetSection(par)->GetColumnExtent(0).Width + 1);
      }
      for (const TDocFormat format : {dfRTF, dfDOCX}) {
        TDoc reopened;
        ASSERT_TRUE(reopened.LoadBytes(doc.WriteDocument({.Format = format}), format));
        EXPECT_EQ(describe(reopened), result) << format;
      }
    }
  }
}

// The chapter before it begins with a title page, and with number 1: that is its own.
TEST(Paste, AChapterBeforeAWidePageCountsOn) {
  TDoc source, doc;
  const std::string head = R"({\rtf1\paperw11906\paperh16838{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  ASSERT_TRUE(source.LoadBytes(head + R"(\s1 x\par\pard y\par})"));
  ASSERT_TRUE(doc.LoadBytes(head + R"(\s1 a\sect\sectd\pgnrestart\pgnstarts1\titlepg{\header haut\par}\s1 b)"
                                   R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header large\par}\s1 c\par})"));
  source.SelectStory();
  doc.SetCaretAt(2, 0);
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), "a§b§x¶y§c¶");
  const TSection& section = *doc.GetSection(2);
  // The chapter x stands between b and the wide c and goes on from b. It shows the header haut,
  // but the restart at 1 and the title page must not come twice; -1 means that the numbering runs
  // on.
  EXPECT_EQ(section.PageNumberStart, -1);
  EXPECT_EQ(section.PageSetup.TitlePage, 0);
  EXPECT_EQ(GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text, u"haut");
}

TEST(Paste, AWholeDocumentBringsItsPageIntoAnEmptyOne) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1\\paperw9000{\\header haut\\par}un\\par deux\\par}"));
  // Starting from paragraph 0 the whole document is copied and brings its paper width of 9000 and
  // its header. From paragraph 1 it is a part that ends the text, and the empty target keeps its
  // own page.
  for (const int first : {0, 1}) {  // all, or the end alone
    source.Select(first, 0, 1, source.GetParLength(1));
    TDoc target;
    Build(target, "¶");
    Outcome(target, [&] { Paste(target, CopySelection(source)); });
    EXPECT_EQ(target.Sections[0]->PageSetup.Width == 9000, first == 0);
    EXPECT_EQ(target.Sections[0]->HeaderFooters[hsHeader] != nullptr, first == 0);
  }
  TDoc chosen;  // whose page the user has set up for it
  Build(chosen, "¶");
  TPageSetup wide;
  ClearPageSetup(wide);
  // Set after the fields were cleared, so the width is the one value given. It makes the page of
  // an empty document a chosen one, which the whole text that is pasted next may not replace.
  wide.Width = 12000;
  chosen.Do.PageSetup(wide, GetRangeSections(chosen, chosen.GetMainTextRange()));
  source.Select(0, 0, 1, source.GetParLength(1));
  Paste(chosen, CopySelection(source));
  EXPECT_EQ(chosen.Sections[0]->PageSetup.Width, 12000);
}

// Each chapter has a wide sheet, behind which it runs on, and the next one begins on the same page.
TEST(Paste, ChaptersThatRunOnBehindASheetAreTextOnBothSidesOfIt) {
  std::string rtf = R"({\rtf1\paperw11906\paperh16838 x\par)";
  for (const std::string chapter : {"a", "b", "c"})
    rtf += R"(\pard\outlinelevel0 )" + chapter +
           R"(\par\pard 1\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 2\sect\sectd 3\par)";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(rtf + "}"));
  ASSERT_EQ(Outline(source), "x¶a¶1§2§3¶b¶1§2§3¶c¶1§2§3¶");
  for (const int chapter : {0, 1, 2}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\outlinelevel0 m\par n\par})"));
    source.Select({{1 + chapter * 4, 0}, source.GetParEndPos(4 + chapter * 4)});
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    // The two § belong to the wide sheet 2. Before a and behind 3 the marks are ¶, so the chapter
    // is text of the document on both sides of its sheet, and n follows on the same page.
    EXPECT_EQ(Outline(doc), "m¶" + std::string(1, "abc"[chapter]) + "¶1§2§3¶n¶");
  }
}

// The second section is one text with the first: a wide sheet parts them.
TEST(Paste, ChaptersOfOneTextThatComeTogetherShowTheSameHeader) {
  const std::string head = R"({\rtf1\paperw11906\paperh16838{\header )";
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(head +
                               R"(firme\par}\outlinelevel0 a\par\pard 1\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 2)"
                               R"(\sect\sectd\outlinelevel0 b\par c\par d\par})"));
  ASSERT_EQ(Outline(source), "a¶1§2§b¶c¶d¶");
  // Takes the chapter a with its sheet and the chapter c, and skips b between them. In the source,
  // c is behind the sheet and shows firme just because its section goes on with the first one.
  TCompoundFragment chapters(MakeFragment(0, 0, 3, 0));
  chapters.Add(MakeFragment(4, 0, 5, 0));
  source.SelectRanges(chapters);
  TDoc notes;
  // Makes notes a collection of clips. Copying from there has to give the same result as copying
  // straight from the source, though the pieces have been through another document.
  notes.StateFlags.set(sfClipNotesDoc);
  ASSERT_TRUE(Paste(notes, CopySelection(source)));
  notes.SelectStory();
  for (const auto& [header, byNotes] : {std::pair("autre", false), {"firme", false}, {"autre", true}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(head + header + R"(\par}\outlinelevel0 m\par n\par})"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(byNotes ? notes : source)));
    EXPECT_EQ(Outline(doc), header == std::string("firme") ? "m§a¶1§2§c¶n¶" : "m§a¶1§2§c§n¶");  // on pages like theirs
    doc.UpdateSectionRanges();
    for (int par = 0; par < 6; par++) {
      const TField* shown = doc.GetSection(par)->GetShownHeader(hsHeader);
      // Paragraphs 0 and 5 are m and n of the target. The four between them came from the source,
      // c included, and show firme, although the section that held this header is the one of a.
      EXPECT_EQ(WideToUtf8(GetHeaderLook(doc, shown).Text), par == 0 || par == 5 ? header : "firme") << par;
    }
  }
}

// Whoever copies all that stands there copies no section for that.
TEST(Paste, ChaptersBehindASheetAreTextUnlessTheirHeaderIsAnother) {
  const std::string page = R"({\rtf1\paperw11906\paperh16838)";
  // An empty header of the chapters is no reason for pages of their own, even though the target
  // has another margin. Equal headers are none either. Just firme against autre gives b and c a
  // section between m and n.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"({\header\par})", R"(\margl900{\header autre\par})", "m¶b¶c¶n¶"},
      {R"({\header firme\par})", R"({\header firme\par})", "m¶b¶c¶n¶"},
      {R"({\header firme\par})", R"({\header autre\par})", "m§b¶c§n¶"},
  };
  for (const auto& [own, others, expected] : cases) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(page + own +
                                 R"(a\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header feuille\par}w)" +
                                 R"(\sect\sectd)" + own + R"(\outlinelevel0 b\par c\par})"));
    ASSERT_TRUE(doc.LoadBytes(page + others + R"(\outlinelevel0 m\par n\par})"));
    source.Select({{2, 0}, source.GetMainTextRange().End});
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(Outline(doc), expected) << own << others;
  }
}

// Two chapters, a with b and then c, with the wide sheet w between them and no headers. The two
// sections of upright pages are thus one text that the sheet has parted.
constexpr char TextAroundSheet[] =
    R"({\rtf1\paperw11906\paperh16838\outlinelevel0 a\par b\sect\sectd\lndscpsxn\pgwsxn16838)"
    R"(\pghsxn11906\pard w\sect\sectd\outlinelevel0 c\par})";

TEST(Paste, ChaptersWithoutHeadersAreTextAlsoInFrontOfASheet) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(TextAroundSheet));
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\margl900{\header autre\par}\outlinelevel0 m\par n\par})"));
  // Includes the § of b, which stands there for the sheet that follows. The copy must not take it
  // for a section of its own, so no § is expected in the target, whose margin and header differ.
  source.Select({{0, 0}, {2, 0}});
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  EXPECT_EQ(Outline(doc), "m¶a¶b¶n¶");
}

TEST(Paste, AChapterComesAsTextInFrontOfOneThatOnlyFollowsASheet) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(TextAroundSheet));
  doc.Select({{0, 0}, {1, 0}});
  CopySelectionTo(doc, {3, 0}, true);
  // The text behind the sheet begins a page because of the sheet, not because c is a section by
  // itself. So a is set in front of c with a plain ¶, and b keeps the § that the sheet needs.
  EXPECT_EQ(Outline(doc), "b§w§a¶c¶");
}

TEST(Paste, TheTitleOfTheTextStandsAboveWhateverChapterComesFirst) {
  // Taking b up to paragraph 1 and taking a down to 5 lead to one text. The title z stays first in
  // the first section, and the chapter that comes to the front stands below it on the same page.
  for (const auto& [from, to] : {std::pair(3, 1), {1, 5}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1 z\par\outlinelevel0 a\par\pard x\sect\outlinelevel0 b\par\pard x\sect\outlinelevel0 c\par\pard x\par})"));
    doc.Select({{from, 0}, {from + 2, 0}});
    CopySelectionTo(doc, {to, 0}, true);
    EXPECT_EQ(Outline(doc), "z¶b¶x§a¶x§c¶x¶") << from;
  }
}

TEST(Paste, AWideSheetOfAFileStandsBesideThatOfAChapter) {
  const std::string wide = R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\outlinelevel1 )";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "feuille.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838)" + wide + R"(v\par})");
  // In front of b the sheet v lands behind w, and at the end it lands behind x. Both neighbours
  // are wide pages like its own, yet v is set apart from them by a § and does not run on.
  for (const auto& [place, after] : {std::pair(2, "a§w§v§b§x¶"), {3, "a§w§b§x§v¶"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\outlinelevel0 a\sect)" + wide +
                              R"(w\sect\sectd\outlinelevel0 b\sect)" + wide + R"(x\par})"));
    doc.SetCaretAt(place, place == 3);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(Outline(doc), after);
  }
}

// The notes have other margins than the text.
TEST(Paste, APartOfTheClipNotesGoesOnInFrontOfASheet) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\margl900\outlinelevel0 a\par\outlinelevel1 b\par b\sect)"
                            R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\outlinelevel1 w\par})"));
  doc.SetCaretAt(2, 1);
  TPasteData notes = TPasteData::FromRtf(R"({\rtf1\paperw11906\paperh16838\outlinelevel1 c\par\pard x\par})");
  // Marks the text as taken from the collected clips. It has another margin than the document,
  // which must not matter: c and x go on behind b, and the last of them takes over the § in front
  // of the sheet.
  notes.IsCollected = true;
  ASSERT_TRUE(Paste(doc, notes));
  EXPECT_EQ(Outline(doc), "a¶b¶b¶c¶x§w¶");
}

TEST(Paste, AChapterBeginsAPageWhereAllOthersDoBehindSheets) {
  TDoc doc;
  std::string text = R"({\rtf1\paperw11906\paperh16838\outlinelevel0 a\par\pard a)";
  for (const std::string next : {"b", "c"})
    text +=
        R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\pard w\sect\sectd\outlinelevel0 )" + next + R"(\par\pard x)";
  ASSERT_TRUE(doc.LoadBytes(text + R"(\par})"));
  doc.Select({{0, 0}, {1, 1}});
  // The copy of a comes in front of c, directly behind the second wide sheet, so its page begins
  // there without a mark of its own. No § stands between it and c; they stay in one section.
  CopySelectionTo(doc, {6, 0}, false);
  EXPECT_EQ(Outline(doc), "a¶a§w§b¶x§w§a¶a¶*¶c¶x¶");
}

TEST(Paste, AChapterRunsOnWithThoseThatFollowAWidePage) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\outlinelevel0 a)"
                            R"(\sect\sectd b\par c\par d\par})"));
  doc.Select({{2, 0}, {3, 0}});
  CopySelectionTo(doc, {1, 0}, true);
  // Behind the wide a the lines b, c and d are one text. Placed first there, c needs no section
  // against b, though it stands at the section's beginning.
  EXPECT_EQ(Outline(doc), "a§c¶b¶d¶");
}

// Two wards with headers of their own: "p" and "q" are procedures with a sheet. On the map, and dragged.
TEST(Paste, OfAChapterOnlyTheSheetBringsPagesIntoAnotherSection) {
  const std::string sheet = R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header )", ward = R"(\sectd{\header )";
  // Headings are a, p, b and q. The second string has the header of each paragraph: in the first
  // move q and r change from B to A with their new ward, while the sheet w between them keeps X.
  const std::tuple<int, int, const char*, const char*> moves[] = {{3, 1, "a¶q§w§r¶p§v§s§b¶", "AAXAAVAB"},
                                                                  {1, 3, "a§b¶p§v§s¶q§w§r¶", "ABBVBBXB"},
                                                                  {3, 2, "a¶p§v§s¶q§w§r§b¶", "AAVAAXAB"}};
  for (const auto& [chapter, place, expected, headers] : moves) {
    for (const bool dragged : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838)" + ward +
                                R"(A\par}\outlinelevel0 a\par\outlinelevel1 p)" + sheet + R"(V\par}\pard v\sect)" +
                                ward + R"(A\par}s\sect)" + ward + R"(B\par}\outlinelevel0 b\par\outlinelevel1 q)" +
                                sheet + R"(X\par}\pard w\sect)" + ward + R"(B\par}r\par})"));
      const std::vector<THeading> headings = ListHeadings(doc);
      const auto parOf = [&](int index) { return headings[static_cast<size_t>(index)].Par; };
      if (dragged) {
        // The last chapter runs to the end of the text, as no heading follows it. The chapter p
        // ends in front of b, which is heading 2.
        doc.Select({{parOf(chapter), 0}, chapter == 3 ? doc.GetMainTextRange().End : TDocPos{parOf(2), 0}});
        CopySelectionTo(doc, {parOf(place), 0}, true);
      } else {
        TOutline outline(doc, headings, 8);
        outline.SelectOnly(chapter);
        outline.MoveBefore(place);
      }
      EXPECT_EQ(Outline(doc), expected) << dragged;
      doc.UpdateSectionRanges();
      std::string shown;
      for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++)
        shown += WideToUtf8(GetHeaderLook(doc, doc.GetSection(par)->GetShownHeader(hsHeader)).Text);
      EXPECT_EQ(shown, headers) << dragged;
    }
  }
}

TEST(Paste, AChapterOfATextThatWasAddedAtTheEndStaysInIt) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\header un\par}\outlinelevel0 a\sect\sectd\annex{\header deux\par}b\par c\par d\par})"));
  doc.Select({{1, 0}, {2, 0}});
  const TPasteData chapter = CopySelection(doc);
  doc.SetCaretAt(3, 1, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, chapter));
  doc.UpdateSectionRanges();
  // Two sections as before: the chapter b was copied within the second one and pasted at its end,
  // and it must not become a third.
  EXPECT_EQ(doc.Sections.size(), 2u);
}

// "b" and "e" stand on the pages of one firm, and "c" on its own: in a new document nobody knows whose they are.
TEST(Paste, ChaptersThatComeWithThePagesOfAnotherShowNoHeaderInANewDocument) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\header un\par}\outlinelevel0 a\par b\sect\sectd\marglsxn900{\header autre\par}c\sect\sectd)"
      R"({\header un\par}d\par e\par})"));
  // Two ranges: b and c with their section marks, and e alone without its mark.
  TCompoundFragment chapters(MakeFragment(1, 0, 3, 0));
  chapters.Add(MakeFragment(4, 0, 4, 1));
  source.SelectRanges(chapters);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  doc.UpdateSectionRanges();
  std::string shown;
  for (int par = 0; par < 3; par++)
    shown += WideToUtf8(GetHeaderLook(doc, doc.GetSection(par)->GetShownHeader(hsHeader)).Text) + "|";
  // The c came with its complete section and shows autre. The lines b and e are parts of sections
  // with the header un; in the empty document they show none, and e must not go on with autre
  // either.
  EXPECT_EQ(shown, "|autre||");
}

// Of a chapter they belong to the place.
TEST(Paste, AWholeTextBringsItsTitlePageAndTheNumberWithWhichItBegins) {
  for (const bool all : {false, true}) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\titlepg\pgnrestart\pgnstarts5 a\par b\sect\sectd c\par d\par})"));
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 x\par\par})"));
    // For the whole text the selection is replaced by SelectStory above. The first section alone,
    // a and b, counts as a chapter: its title page and its start at 5 are then dropped, which is 0
    // and -1 here.
    source.Select({{0, 0}, {all ? 3 : 2, 0}});
    if (all) source.SelectStory();
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    const TSection& first = *doc.GetSection(1);
    EXPECT_EQ(first.PageSetup.TitlePage, all);
    EXPECT_EQ(first.PageNumberStart, all ? 5 : -1);
  }
}

// A heading over the columns of its text, of which the last paragraph stays behind.
TEST(Paste, ATitleGoesOnWithItsColumns) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 x\sect\sectd A\sect\sectd\sbknone\cols2 a\par b\sect\sectd B\sect\sectd\sbknone\cols2 c\par\par})"));
  // Takes the heading A, its § and the first line of the columns, but not b, in which the section
  // of columns ends. The copy therefore has to know the columns without having their mark.
  doc.Select({{1, 0}, {3, 0}});
  const TPasteData copy = CopySelection(doc);
  doc.Selection.Reset();
  for (const int place : {4, 8}) {
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, copy));
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[place]->GetText()[0], u'A');
    // The break between heading and text must still be a continuous one. If it had become a page
    // break, the heading would stand alone on its page.
    EXPECT_EQ(FindPageOf(doc, {place, 0}), FindPageOf(doc, {place + 1, 0})) << place;
  }
}

TEST(Paste, PiecesOfSeveralSectionsBringThePagesOfNone) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\header un\par}a\par b\sect\sectd{\header deux\par}c\par d\par})"));
  // Two separate lines from two sections with the headers un and deux. Neither section is copied
  // whole and they disagree, so the lines arrive as text of the empty document, without a header.
  SelectPars(source, {1, 3});
  Build(target, "¶");
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  EXPECT_EQ(Outline(target), "b¶d¶");
  EXPECT_FALSE(target.Sections[0]->HeaderFooters[hsHeader]);
}

TEST(Paste, ChaptersBringTheirPagesWithoutTheTitleAboveThem) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\paperh16838 z\sect titre\par\pard\outlinelevel0 a\par\pard b)"
                               R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 c\par})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw16838\paperh11906\landscape x\par\par})"));
  // Selects a and b with the § behind them, which is the section without its title. That still
  // suffices to bring its upright page into a document on wide paper, where x is given a § to end
  // the wide part.
  source.Select({{2, 0}, {4, 0}});
  target.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  ASSERT_EQ(Outline(target), "x§a¶b¶");
  EXPECT_EQ(target.GetSection(1)->PageSetup.Width, 11906);
}

TEST(Paste, ChaptersWithoutTheTitleOfTheirTextAreAPartOfIt) {
  TDoc source, target;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header mars\par}titre\par\outlinelevel0 a\par\pard b)"
                       R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\sect\sectd v\par\outlinelevel0 c\par})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\paperh16838 x\par\par})"));
  source.Select({{1, 0}, {5, 1}});
  target.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  EXPECT_EQ(Outline(target), "x¶a¶b§w§v¶c¶");
  // Paragraphs 0, 1 and 4 are x, a and v. The title was left out, so the chapters are a part of
  // their text: they join the target without the header mars, on both sides of the sheet w.
  for (const int par : {0, 1, 4}) EXPECT_TRUE(ShowsNone(target, *target.GetSection(par), false)) << par;
}

// One chapter with a header of its own after the other, and one that has none.
TEST(Paste, ChaptersThatAreCollectedAtTheEndOfATextDoNotGoOnWithEachOthersPages) {
  TDoc source, other, target;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1{\header A\par}\outlinelevel0 a\par\sect\sectd{\header B\par}\outlinelevel0 b\par})"));
  ASSERT_TRUE(other.LoadBytes(R"({\rtf1\outlinelevel0 c\par\pard d\par})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\header L\par}\outlinelevel0 x\par\pard\par})"));
  const std::pair<TDoc&, TFragment> chapters[] = {{source, {{0, 0}, {2, 0}}}, {other, {{0, 0}, {1, 2}}}};
  // The two chapters come twice in turn at the end of the text: a brings its header A, and c has
  // none. Each time c and d must go back to L of the target, and not show the A in front of them.
  for (const int chapter : {0, 1, 0, 1}) {
    auto& [doc, range] = chapters[chapter];
    doc.Select(range);
    const int end = target.GetStoryEnd(stMainText);
    target.SetCaretAt(end, target.GetParLength(end) - 1);
    ASSERT_TRUE(Paste(target, CopySelection(doc)));
  }
  target.UpdateSectionRanges();
  TShownHeaders shown = GetShownHeaders(target);
  std::u16string headers;
  for (int par = 0; par <= target.GetStoryEnd(stMainText); par++) {
    if (target.GetParLength(par) == 1) continue;
    headers += target.GetText(target.GetParRange(par), stPlain).substr(0, 1) +
               GetHeaderLook(target, shown[target.GetSection(par)][hsHeader]).Text + u" ";
  }
  EXPECT_EQ(headers, u"xL aA cL dL aA cL dL ");
}

TEST(Paste, AChapterBehindOneThatEndsWithASheetHasThePagesInFrontOfThat) {
  TDoc source, other, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header firme\par}\outlinelevel0 a\par\pard b\sect)"
                               R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 w\sect\sectd\outlinelevel0 y\par})"));
  ASSERT_TRUE(other.LoadBytes(R"({\rtf1\outlinelevel0 c\par\pard d\par})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\paperh16838 livre\par\par})"));
  source.Select({{0, 0}, {3, 0}});
  target.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  // The second round works on a copy that was written and loaded again. What tells the text from
  // the sheet must therefore be found in the saved document too, not just in the state left by the
  // first paste.
  for (const bool isSaved : {false, true}) {
    TDoc saved;
    ASSERT_TRUE(saved.LoadBytes(target.WriteBytes(dfRTF)));
    TDoc& doc = isSaved ? saved : target;
    const int end = doc.GetStoryEnd(stMainText);
    doc.SetCaretAt(end, doc.GetParLength(end) - 1);
    other.SelectStory();
    ASSERT_TRUE(Paste(doc, CopySelection(other)));
    const auto widthAt = [&](int par) { return doc.GetPageSetupSection(par)->PageSetup.Width; };
    // The old last line was the wide sheet and stays wide; the new last line is upright again.
    // Behind a sheet the pages in front of it go on, here those of the book.
    EXPECT_EQ(std::pair(widthAt(end), widthAt(doc.GetStoryEnd(stMainText))), std::pair(16838, 11906));
    EXPECT_TRUE(ShowsNone(doc, *doc.Sections.back(), false)) << "the header of the book, not of the chapter in front";
    if (!isSaved) doc.Undo();
  }
}

TEST(Paste, AChapterWithItsSheetHasThePagesOfTheTextBehindAnotherSheet) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1\paperw11906\paperh16838\outlinelevel0 x\par a\par\pard b\sect)"
                               R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\header feuille\par}w\sect\sectd y\par})"));
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header livre\par}x\par\par})"));
  source.Select({{1, 0}, {4, 0}});
  for (int time = 0; time < 2; time++) {
    const int end = target.GetStoryEnd(stMainText);
    target.SetCaretAt(end, target.GetParLength(end) - 1);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
  }
  EXPECT_EQ(Outline(target), "x¶a¶b§w§a¶b§w¶");
  // Paragraph 4 is the second a, which stands behind the first sheet w. It must take page and
  // header from the text in front of that sheet, livre, and not the header feuille of the sheet.
  const TSection& text = *target.GetSection(4);
  EXPECT_EQ(target.GetPageSetupSection(text)->PageSetup.Width, 11906);
  EXPECT_EQ(GetHeaderLook(target, text.GetShownHeader(hsHeader)).Text, u"livre");
}

TEST(Paste, AFileWithoutALastMarkComesWholeIntoALine) {
  const std::u16string path = Utf8ToWide(testing::TempDir() + "sans-marque.rtf");
  for (const bool hasMark : {false, true}) {
    SaveFileBytes(path, hasMark ? R"({\rtf1 bois\par})" : R"({\rtf1 bois})");
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un  deux\par})"));
    // The caret stands between the two spaces of the line. A file of one paragraph goes in as
    // words, with or without a mark at its end, and neither a line break nor a further space is
    // added.
    doc.SetCaretAt(0, 3);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = path}));
    EXPECT_EQ(Outline(doc), "un bois deux¶") << hasMark;
  }
}

TEST(Paste, TheLastChapterLeftBelowATitleIsAPartWhereSectionsHoldSeveral) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\header un\par}\pard\outlinelevel0 a\par b\sect\sectd{\header deux\par}\pard titre\par)"
                    R"(\pard\outlinelevel0 c\par\pard d\par})"));
  doc.Select({{3, 0}, {4, 1}});
  CopySelectionTo(doc, {1, 0}, true);
  // The lines c and d were the whole rest of their section below its title. Since the first
  // section holds two chapters, they come into it as text with ¶, and titre stays behind with the
  // header of its section.
  EXPECT_EQ(Outline(doc), "a¶c¶d¶b§titre¶");
}

TEST(Paste, PartsOfSectionsBringTheirOwnPagesIntoAnEmptyDocument) {
  TDoc source, target;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\header un\par}{\footer pied\par}x\sect\sectd{\header deux\par}a\par b)"
                               R"(\sect\sectd\marglsxn900{\header trois\par}c\par d\par})"));
  // Begins with b in the middle of the second section and ends behind c in the third. Neither
  // section is complete, but the selection crosses from one to the other, and both bring their
  // pages.
  source.Select({{2, 0}, {4, 0}});
  Build(target, "¶");
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  TShownHeaders shown = GetShownHeaders(target);
  std::u16string headers;
  for (const auto& section : target.Sections) {
    for (const THeaderSlot slot : {hsHeader, hsFooter})
      headers += GetHeaderLook(target, shown[section.get()][slot]).Text + u" ";
  }
  // The footer pied stands in the first section of the source, from which nothing is copied. The
  // others show it from there, so it has to come along with them.
  EXPECT_EQ(headers, u"deux pied trois pied ");
  EXPECT_EQ(target.Sections.back()->PageSetup.Left, 900);
}

TEST(Paste, ALetterheadStaysOnThePagesOfWhatComesIn) {
  const std::string end = R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 deux\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  for (const std::string file :
       {R"({\rtf1 un\par})", R"({\rtf1{\header haut\par}un\par})", R"({\rtf1{\header haut\par}un)"}) {
    for (const bool copied : {false, true}) {
      SCOPED_TRACE(file + (copied ? " copied" : ""));
      TDoc source, target, whole;
      // A text that ends with a brace is complete. The third one is left open and gets a second
      // section on a wide page, so the letterhead is also tested with sections that come in.
      const std::string bytes = file + (file.ends_with('}') ? "" : end);
      SaveFileBytes(name, bytes);
      ASSERT_TRUE(source.LoadBytes(bytes));
      source.SelectStory();
      for (TDoc* doc : {&target, &whole}) ASSERT_TRUE(doc->LoadBytes(R"({\rtf1{\header cabinet\par}\pard\par})"));
      ASSERT_TRUE(Paste(target, copied ? CopySelection(source) : TPasteData{.Source = TPasteData::File, .Text = name}));
      // In each section of the result the header is that of the empty letter, even where the file
      // had haut and pages that lie the other way.
      for (const auto& [section, headers] : GetShownHeaders(target))
        EXPECT_EQ(GetHeaderLook(target, headers[hsHeader]).Text, u"cabinet");
      AppendDocument(whole, source);  // but documents that become one are all as they were
      TShownHeaders shown = GetShownHeaders(whole);
      EXPECT_EQ(GetHeaderLook(whole, shown[whole.Sections[0].get()][hsHeader]).Text,
                file.find("header") == file.npos ? u"" : u"haut");
    }
  }
}

TEST(Paste, FilesWithAndWithoutOtherFootersOnEvenPagesKeepThem) {
  const char *facing = R"(\facingp{\footerl\pard L\par}{\footerr\pard R\par})", *plain = R"({\footer\pard P\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "livret.rtf");
  const std::string turned = R"({\rtf1\paperw16838\paperh11906\landscape)";
  const auto listFooters = [](TDoc& doc) {
    std::u16string footers;
    TShownHeaders shown = GetShownHeaders(doc);
    // Separate headers for even pages are a setting that is read from the first section for the
    // whole document. If it is on, the even footer is listed behind the ordinary one, otherwise
    // the ordinary one twice.
    const bool faces = doc.Sections[0]->PageSetup.EvenOddHeaders;
    for (const auto& section : doc.Sections) {
      for (const THeaderSlot slot : {hsFooter, faces ? hsEvenFooter : hsFooter})
        footers += GetHeaderLook(doc, shown[section.get()][slot]).Text;
    }
    return WideToUtf8(footers);
  };
  for (const bool isFacing : {false, true}) {
    const auto load = [&](TDoc& doc) {
      return doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838)" + std::string(isFacing ? facing : plain) +
                           R"(\pard a\par})");
    };
    const std::string file = turned + (isFacing ? plain : facing) + R"(\pard x\par})";
    TDoc doc, whole, part;
    ASSERT_TRUE(load(doc) && load(whole) && part.LoadBytes(file));
    SaveFileBytes(name, file);
    doc.SetCaretAt(0, 1);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), "a§x¶");
    // The letters are R and L for facing pages and P for a common footer. When a text with P meets
    // one that has both, it must show P on even pages as well, which needs a second footer there.
    // So PPRL has four letters from two slots in two sections.
    EXPECT_EQ(listFooters(doc), isFacing ? "RLPP" : "PPRL");
    whole.SetCaretAt(0, 1);
    AppendDocument(whole, part);
    EXPECT_EQ(listFooters(whole), isFacing ? "RLPP" : "PPRL");
  }
}

TEST(Paste, OfSeveralFilesNoneStandsUnderTheHeaderOfAnother) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "offre.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw11906\paperh16838\margl1000{\header C\par}\pard c\par})");
  // BehindOther says that the file follows another one that has just come. It then brings its own
  // header C. Without it the file takes the place in the section of b and shows B.
  for (const bool behindOther : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1\paperw11906\paperh16838{\header A\par}\pard a\sect\sectd{\header B\par}\pard b\par\par})"));
    doc.SetCaretAt(2, 0);
    Paste(doc, {.Source = TPasteData::File, .Text = name, .BehindOther = behindOther});
    TShownHeaders shown = GetShownHeaders(doc);
    EXPECT_EQ(GetHeaderLook(doc, shown[doc.GetSection(2)][hsHeader]).Text, behindOther ? u"C" : u"B");
    EXPECT_EQ(GetHeaderLook(doc, shown[doc.GetSection(1)][hsHeader]).Text, u"B");
    // The header may come from the file, but the margin of 1000 does not: the pages stay those of
    // the document in both cases.
    EXPECT_EQ(doc.GetSection(2)->PageSetup.Left, doc.Sections[0]->PageSetup.Left);
  }
}

TEST(Paste, FilesKeepTheirHeadersBehindOneThatEndsWithAWidePage) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "procédure.rtf");
  const std::string sheet = R"({\rtf1\paperw11906\paperh16838{\header )";
  const std::string wide = R"(\lndscpsxn\pgwsxn16838\pghsxn11906)";
  // The header of the document, which may be empty, and the format of the last section of the
  // first file, upright or wide.
  for (const auto& [own, last] : {std::pair{"", std::string()}, {"", wide}, {"A", wide}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(sheet + own + R"(\par}\pard a\par\par})"));
    doc.SetCaretAt(1, 0);
    for (const std::string& file : {sheet + R"(B\par}\pard b\sect\sectd)" + last + R"({\header W\par}\pard w\par})",
                                    sheet + R"(C\par}\pard c\par})", sheet + R"(D\par}\pard d\par})"}) {
      SaveFileBytes(name, file);
      EXPECT_EQ(PasteInto(doc, {.Source = TPasteData::File, .Text = name, .BehindOther = true}), ptAll);
    }
    std::u16string headers;
    TShownHeaders shown = GetShownHeaders(doc);
    for (const auto& section : doc.Sections) headers += GetHeaderLook(doc, shown[section.get()][hsHeader]).Text;
    // The letters are the headers of the sections in order. The file C comes behind the header W
    // of the section before it, and D behind C, and each must show its own. An empty own header
    // adds no letter.
    EXPECT_EQ(WideToUtf8(headers), own + std::string("BWCD")) << last;
  }
}

TEST(Paste, SectionsThatReplaceAnotherLeaveNoEmptyPageOfIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitres.rtf");
  SaveFileBytes(name, R"({\rtf1{\header X\par}\pard x\sect\sectd{\header Y\par}\pard y\par})");
  TDoc doc;  // whose last section shows the header of the one before it
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\header A\par}\pard a\sect\sectd{\header B\par}\pard b\par b\sect\sectd c\par})"));
  // Selects both lines b up to the end of the second, whose mark ends the section with the header
  // B.
  doc.Select({{1, 0}, doc.GetParEndPos(2)});
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), "a§x§y§c¶");
  std::u16string headers;
  TShownHeaders shown = GetShownHeaders(doc);
  for (int par = 0; par < 4; par++) headers += GetHeaderLook(doc, shown[doc.GetSection(par)][hsHeader]).Text;
  // The last section had no header and showed B from the section before it. That section has been
  // replaced by x and y, so c must get B itself, or it would show Y.
  EXPECT_EQ(WideToUtf8(headers), "AXYB");
}

// Of each paragraph its letter and the header of its pages, which is that of "W" on the wide ones.
TEST(Paste, WhatReplacesSectionsStandsWhereTheFirstBeganAndLeavesNothingOfThem) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\header S\par}s\sect t\par})"));
  source.Select({{0, 0}, {1, 0}});
  const TPasteData text = TPasteData::FromRtf(R"({\rtf1 x\par y\par})"), section = CopySelection(source);
  // Each result is given for a plain text, x and y, and for a copied section s with the header S.
  // Plain text takes the pages on which the selection began: from {1, 0} to {4, 0} both b and w
  // vanish, and x and y show B. A section brings its own pages instead.
  const struct {
    TFragment Selected;
    const char *WithText, *WithSection;
  } cases[] = {{{{1, 0}, {4, 0}}, "aA xB yB dD ", "aA sS dD "},
               {{{1, 0}, {2, 0}}, "aA xB yB bB wW dD ", "aA sS bB wW dD "},
               {{{2, 0}, {4, 0}}, "aA bB xB yB dD ", "aA bB sS dD "},
               {{{2, 0}, {3, 1}}, "aA bB xB yB dD ", "aA bB sS dD "},
               {{{0, 0}, {3, 0}}, "xA yA wW dD ", "sS wW dD "},
               {{{3, 0}, {4, 2}}, "aA bB bB xW yW ", "aA bB bB sS "}};
  for (const auto& [selected, withText, withSection] : cases) {
    for (const bool whole : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\header A\par}a\sect\sectd{\header B\par}b\par b\sect)"
                                R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11905{\header W\par}w\sect)"
                                R"(\sectd{\header D\par}d\par})"));
      doc.Select(selected);
      Outcome(doc, [&] { Paste(doc, whole ? section : text); });
      std::string pages;
      TShownHeaders shown = GetShownHeaders(doc);
      for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
        const TSection* on = doc.GetSection(par);
        const std::u16string header = GetHeaderLook(doc, shown[on][hsHeader]).Text;
        pages += WideToUtf8(doc.Pars[par]->GetText().substr(0, 1) + header) + " ";
        // The header W and the wide page have to stay together. A line that shows one without the
        // other has taken half of its pages from the wrong section.
        EXPECT_EQ(on->PageSetup.Width > on->PageSetup.Height, header == u"W") << selected.Start.Par << pages;
      }
      EXPECT_EQ(pages, whole ? withSection : withText) << selected.Start.Par << " to " << selected.End.Par;
    }
  }
}

TEST(Paste, BehindATurnedFileTheDocumentGoesOnWithItsOwnPages) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "classe.rtf");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\margl1000{\header A\par}\pard a\par})"));
  // Two files come one behind the other at the end. The first is turned, and the second is upright
  // with a margin of 600 instead of 1000.
  for (const char* pages : {R"(\paperw16838\paperh11906)", R"(\paperw11906\paperh16838\margl600)"}) {
    SaveFileBytes(name, std::string(R"({\rtf1)") + pages + R"({\header B\par}\pard b\par})");
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), doc.GetParLength(doc.GetStoryEnd(stMainText)) - 1);
    const TUndoNameScope step(doc, ukInsertFile);
    Paste(doc, {.Source = TPasteData::File, .Text = name});
  }
  ASSERT_EQ(doc.Sections.size(), 3u);
  EXPECT_GT(doc.Sections[1]->PageSetup.Width, doc.Sections[1]->PageSetup.Height);
  // The third section holds the text of the second file. It stands behind the turned pages but has
  // the margin 1000 and the header A of the document, not 600 or B of the files.
  const TSection& last = *doc.Sections[2];
  EXPECT_EQ(last.PageSetup.Left, 1000);
  TShownHeaders shown = GetShownHeaders(doc);
  EXPECT_EQ(GetHeaderLook(doc, shown[&last][hsHeader]).Text, u"A");
}

TEST(Paste, AFileWithoutHeadersShowsThoseOfTheBookAndNotOfTheFileBeforeIt) {
  const std::string sheet = R"({\rtf1\paperw11906\paperh16838)", turned = R"(\sect\sectd\pgwsxn16838\pghsxn11906 )";
  const std::u16string trip = Utf8ToWide(testing::TempDir() + "voyage.rtf"), lesson = trip + u"2.rtf";
  SaveFileBytes(trip, sheet + R"({\header V\par}v)" + turned + R"(w\sect\sectd x\par})");
  SaveFileBytes(lesson, sheet + R"(c\par})");
  for (const int par : {0, 1, 2}) {  // before the texts of the book, between them, and at its end
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(sheet + R"({\header L\par}a\par b\par\par})"));
    doc.SetCaretAt(par, 0);
    // The caret is set once, before the loop. Each file goes on where the one before has left it,
    // so the order in the result is that of this list.
    for (const std::u16string& file : {trip, lesson, trip, lesson}) {
      const TUndoNameScope name(doc, ukInsertFile);
      ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = file}));
    }
    std::string headers;
    TShownHeaders shown = GetShownHeaders(doc);
    for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
      if (doc.GetParLength(i) == 1) continue;
      headers += WideToUtf8(doc.GetText(doc.GetParRange(i), stPlain).substr(0, 1)) +
                 WideToUtf8(GetHeaderLook(doc, shown[doc.GetPageSetupSection(i)][hsHeader]).Text) + " ";
    }
    const std::string files = "vV wV xV cL vV wV xV cL ", texts = "aL bL ";
    // An entry such as "aL " has three characters, so this cuts the expected string of the book's
    // own lines where the files were inserted: before a, between a and b, or behind both.
    const size_t before = static_cast<size_t>(par) * 3;
    EXPECT_EQ(headers, texts.substr(0, before) + files + texts.substr(before));
  }
}

// Of each paragraph its first letter, and the header that its page shows.
static std::string ListHeaders(TDoc& doc) {
  std::string found;
  TShownHeaders shown = GetShownHeaders(doc);
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // An empty line has length 1, its mark, and gives no letter. Just its header is written, which
    // lets the callers see an empty section, such as "B ", that is still waiting for its text.
    const std::u16string letter = doc.GetParLength(par) > 1 ? doc.Pars[par]->GetText().substr(0, 1) : u"";
    found += WideToUtf8(letter + GetHeaderLook(doc, shown[doc.GetPageSetupSection(par)][hsHeader]).Text) + " ";
  }
  return found;
}

// Somebody has made them for the authors of the chapters that will come.
TEST(Paste, WhatComesIntoAnEmptySectionHasItsHeaderAndPages) {
  const std::string styles = R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})";
  const std::string chapter = R"(\s1\outlinelevel0 X\par\pard x\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  SaveFileBytes(name, styles + R"({\header brouillon\par})" + chapter);
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(styles + chapter));
  source.Select(source.GetMainTextRange());
  const TPasteData copy = CopySelection(source);
  // A capital is a finished section and a small letter an empty one with that header. In Abc the
  // chapter at 1 fills b, while c stays empty and appears as "C ". The header brouillon of the
  // file appears nowhere.
  for (const auto& [authors, place, expected] : {std::tuple("aBC", 0, "XA xA TB tB TC tC "),  // small: still empty
                                                 {"AbC", 1, "TA tA XB xB TC tC "},
                                                 {"ABc", 2, "TA tA TB tB XC xC "},
                                                 {"Abc", 1, "TA tA XB xB C "},
                                                 {"Abc", 2, "TA tA B XC xC "}}) {
    for (const bool isWide : {false, true}) {
      std::string text;
      for (const char c : std::string(authors)) {
        text += (text.empty() ? "" : "\\sect") + std::string("\\sectd");
        if (isWide && c >= 'a') text += R"(\pgwsxn16838\pghsxn11906)";
        // Clearing the bit 0x20 turns a small letter into its capital, so b gives the header B.
        text += std::string("{\\header ") + static_cast<char>(c & ~0x20) + "\\par}\\pard";
        text += c >= 'a' ? " " : R"(\s1\outlinelevel0 T\par\pard t)";
      }
      for (const TPasteData& data : {copy, TPasteData{.Source = TPasteData::File, .Text = name}}) {
        TDoc doc;
        ASSERT_TRUE(doc.LoadBytes(styles + text + "\\par}"));
        const TSection& section = *doc.Sections[static_cast<size_t>(place)];
        // Copied by value, since the paste may change or replace the section that the reference
        // points to.
        const TPageSetup pages = section.PageSetup;
        doc.SetCaretAt(section.FirstPar, 0);
        ASSERT_TRUE(Paste(doc, data));
        // The caret is left behind what was pasted, so the paragraph before it is the last one of
        // the chapter. It must have the width that the empty section had, upright or wide.
        const int32_t width = doc.GetPageSetupSection(doc.Caret.Par - 1)->PageSetup.Width;
        EXPECT_EQ(width, pages.Width) << authors;
        EXPECT_EQ(ListHeaders(doc), expected) << authors << isWide << (data.Source == TPasteData::File);
      }
    }
  }
}

TEST(Paste, AChapterWithASheetLeavesNothingOfTheEmptySectionThatItFills) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  for (const bool hasHeader : {false, true}) {
    SaveFileBytes(name, std::string(R"({\rtf1\paperw11906\paperh16838)") +
                            (hasHeader ? R"({\header brouillon\par})" : "") +
                            R"(x\sect\sectd\pgwsxn16838\pghsxn11906 w\par})");
    TDoc doc;
    // The middle section is two empty lines, the second of which carries its end. Both have to go
    // when x and the wide w fill it, and both new sections show its header B.
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838{\header A\par}a\sect\sectd{\header B\par}\pard\par)"
                              R"(\sect\sectd{\header C\par}\pard c\par})"));
    doc.SetCaretAt(doc.Sections[1]->FirstPar, 0);
    EXPECT_EQ(PasteInto(doc, {.Source = TPasteData::File, .Text = name}), hasHeader ? ptWithoutHeaders : ptAll);
    EXPECT_EQ(ListHeaders(doc), "aA xB wB cC ");
  }
}

TEST(Paste, FilesThatComeOneBehindTheOtherHaveTheColumnsOfTheBook) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "journal.rtf");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par\par})"));
  // The first file has a header and two sections, the second two columns, and the third neither.
  // At the end every section must have one column like the book, and the last must not show the
  // header H of the first file.
  for (const char* text : {R"({\header H\par}b\sect\sectd c\par)", R"(\cols2 d\par)", R"(e\par)"}) {
    SaveFileBytes(name, R"({\rtf1 )" + std::string(text) + "}");
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), doc.GetParLength(doc.GetStoryEnd(stMainText)) - 1);
    const TUndoNameScope step(doc, ukInsertFile);
    Paste(doc, {.Source = TPasteData::File, .Text = name});
  }
  for (const auto& section : doc.Sections) EXPECT_EQ(section->Format.ColumnCount, 1);
  TShownHeaders shown = GetShownHeaders(doc);
  EXPECT_TRUE(GetHeaderLook(doc, shown[doc.Sections.back().get()][hsHeader]).IsEmpty());
}

TEST(Paste, AFileDoesNotGoWithTheTableInWhichTheCaretStood) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  for (const auto& [code, type] : {std::pair("TOC", ftToc), {"INDEX", ftIndex}, {R"(INDEX \\c 2)", ftIndex}}) {
    for (const char* behind : {"", R"(\pard\plain b\par)"}) {
      // The content is a plain text or an RTF, depending on the case, although the name ends in
      // rtf in both.
      SaveFileBytes(name, *behind ? "c\nd\n" : R"({\rtf1 c\par d\par})");
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\pard\s1 Un{\xe x}{\xe y}\par Trois\par)"
                                R"(\pard\plain{\field{\*\fldinst )" +
                                std::string(code) + R"(}{\fldrslt x\par y\par}})" + behind + "}"));
      UpdateTablesAndFields(doc);
      // Asks for the range anew at each call, because updating the fields and pasting both move
      // its borders.
      const auto table = [&] {
        return doc.GetFieldRange(*doc.CollectFields(doc.GetMainTextRange(), fkField, type)[0]);
      };
      // Puts the caret behind the first letter of the last line that belongs to the table or
      // index. The file must come into the document, but outside the range of the field.
      doc.SetCaretAt(table().End.Par - 1, 1);
      ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
      const std::u16string text = doc.GetRangeText(doc.GetMainTextRange());
      EXPECT_NE(text.find(u'c'), text.npos);
      EXPECT_EQ(doc.GetRangeText(table()).find(u'c'), text.npos) << code << behind;
    }
  }
}

TEST(Paste, WhatComesInFrontOfTheFirstEntryStandsInFrontOfItsIndex) {
  for (const char* code : {"INDEX", R"(INDEX \\c 2)"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un{\xe x}{\xe y}\par{\field{\*\fldinst )" + std::string(code) +
                              R"(}{\fldrslt x\par}}\pard fin\par})"));
    UpdateTablesAndFields(doc);
    // Skips to the first line of the index, which begins with the entry x and a comma. The index
    // has just been built, so the line exists.
    int entry = 0;
    while (!doc.Pars[entry]->GetText().starts_with(u"x,")) entry++;
    doc.SetCaretAt(entry, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Rtf, .Data = R"({\rtf1 c\par})"}));
    // Updating builds the index anew. Text that had been put inside its result would be replaced
    // by that, so finding c in front of the first entry afterwards shows that it stands outside.
    UpdateTablesAndFields(doc);
    const std::u16string text = doc.GetRangeText(doc.GetMainTextRange());
    EXPECT_LT(text.find(u'c'), text.find(u"x,")) << code;
  }
}

TEST(Paste, ColumnsInFrontOfAFileWithItsOwnPagesStayLevel) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "tableau.rtf");
  SaveFileBytes(name, R"({\rtf1\paperw16838\paperh11906 t\par})");
  for (const int par : {2, 3}) {  // on the empty line below the columns, and before the text behind them
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\cols2 a\par b\par\sect\sectd\sbknone c\par})"));
    doc.SetCaretAt(par, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    doc.PaginateAll();
    // Lines a and b must be in different boxes, that is, one in each column. Columns are levelled
    // in front of a continuous break; if the page break for the file ended the section of columns
    // directly, both lines would stand in the first one.
    EXPECT_NE(doc.Pars[0]->Lines[0]->Box, doc.Pars[1]->Lines[0]->Box) << par;
    // The columns, the wide page of the file, and the text behind it: three pages, with no empty
    // one from the line that closed the columns.
    EXPECT_EQ(doc.Pages.size(), 3U) << par;
  }
}

TEST(Paste, DocumentsThatBecomeOneKeepTheirPages) {
  TDoc whole;
  Build(whole, "¶");
  // The second document has no footer, and the last two have the same one. They are appended in
  // turn to an empty document.
  const char* parts[] = {R"({\footer A\par}a\sect\sectd b)", "c", R"({\footer D\par}d)", R"({\footer D\par}e)"};
  for (const char* part : parts) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\paperw11906\\paperh16838 " + std::string(part) + "\\par}"));
    AppendDocument(whole, doc);
  }
  std::string footers;
  TShownHeaders shown = GetShownHeaders(whole);
  for (int par = 0; par <= whole.GetStoryEnd(stMainText); par++) {
    const TField* footer = shown[whole.GetPageSetupSection(*whole.GetSection(par))][hsFooter];
    // A minus would mean that no footer field is found. The expected "c " has neither minus nor
    // text, so the section of c shows a footer that is empty, which keeps the A of the section
    // before from running on.
    footers += WideToUtf8(whole.GetText(whole.GetParRange(par), stPlain).substr(0, 1)) +
               (footer ? WideToUtf8(whole.GetText(whole.GetFieldRange(*footer), stPlain)) : "-");
  }
  EXPECT_EQ(footers, "aA bA c dD eD ");
}

TEST(Paste, OnlyAFileOfOneParagraphJoinsTheWordsBeforeIt) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "suite.rtf");
  // A single paragraph goes in as words behind "eau ", and the line keeps its own format, left
  // instead of centred. Two paragraphs begin on a line below, and the line in front of them stays
  // as it was.
  for (const auto& [text, outline] :
       {std::pair(R"(\qc un\par)", "eau un¶"), {R"(\qc un\par deux\par)", "eau ¶un¶deux¶"}}) {
    SaveFileBytes(name, R"({\rtf1 )" + std::string(text) + "}");
    TDoc doc;
    Build(doc, "eau ¶");
    doc.SetCaretAt(0, 4);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::File, .Text = name}); }), outline);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  }
}

TEST(Paste, TheNotesOfOneTextLookAlikeWhereverItsSectionsComeFrom) {
  const std::string here = R"({\rtf1\ftnbj\aenddoc\aftnnrlc\ftnnar\sectd\saftnnrlc\sftnnar a\par b\par})";
  const std::string comes = R"({\rtf1\ftnbj\aendnotes\aftnnar\ftnnauc\sectd\saftnnar\sftnnauc\sftnrstpg c\par)"
                            R"(\sect\sectd\saftnnar\sftnnauc\sftnrstpg d\par})";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitres.rtf");
  SaveFileBytes(name, comes);
  // Three ways for the same sections: from a copy, from a file, and by appending the document. The
  // file was written from the same string from which the other document is loaded.
  const std::function<void(TDoc&, TDoc&)> ways[] = {
      [](TDoc& doc, TDoc& other) { Paste(doc, CopySelection(other)); },
      [&](TDoc& doc, TDoc&) { Paste(doc, {.Source = TPasteData::File, .Text = name}); },
      [](TDoc& doc, TDoc& other) { AppendDocument(doc, other); }};
  for (const auto& bring : ways) {
    for (const int par : {1, 2}) {
      TDoc doc, other;
      ASSERT_TRUE(doc.LoadBytes(here) && other.LoadBytes(comes));
      // Copies the settings before anything comes in, as the section itself may change. The two
      // checks that follow make sure that the note formats really differ, or the comparison at the
      // end would prove nothing.
      const TSectionSettings wanted = *doc.Sections[0];
      ASSERT_NE(wanted.FootnoteOptions, other.Sections[0]->FootnoteOptions);
      ASSERT_NE(wanted.EndnoteOptions, other.Sections[0]->EndnoteOptions);
      other.SelectStory();
      // The document ends with paragraph 1, so both rounds use that line: the first in front of b,
      // the second behind it. The sections come into the middle of the text and then to its end.
      doc.SetCaretAt(std::min(par, doc.GetStoryEnd(stMainText)), par == 1 ? 0 : 1);
      bring(doc, other);
      EXPECT_GT(doc.Sections.size(), 1u);
      for (const auto& section : doc.Sections) {
        EXPECT_EQ(section->FootnoteOptions, wanted.FootnoteOptions) << par;
        EXPECT_EQ(section->EndnoteOptions, wanted.EndnoteOptions) << par;
      }
    }
  }
}
