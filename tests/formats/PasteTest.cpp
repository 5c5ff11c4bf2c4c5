// Copying and pasting text, without a clipboard: the ways that a paste chooses, and that each is undone exactly.
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "document/view/SelectionQueries.h"
#include "editing/generated/Index.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

// Runs copy, paste, move and duplicate on documents built in memory and checks the resulting text,
// formats, fields and undo. CopySelection turns the selection of a document into a TPasteData,
// FromRtf and FromText make one directly, and Paste puts it over the target's selection or at its
// caret. So the selection has to stand before the copy is taken, and the caret or selection of the
// target before the paste. Where a test wraps its action in Outcome, it also requires that a
// change is one undo step that undoes and redoes exactly. Each test builds its own documents, and
// in many a table of cases drives a loop.
TEST(Paste, APartOfALinkIsOne) {
  TDoc source;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1 Voir {\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt mon lien bleu}} ici\par})"));
  // In "Voir mon lien bleu ici" the link covers offsets 5 to 18. From 9 to 18 the copy is "lien
  // bleu"; up to 22 it also takes " ici", which must stay outside the link that arrives. In both
  // cases "mon" is left behind and the rest is still a link.
  for (const int end : {18, 22}) {
    TDoc target;
    Build(target, "end¶");
    source.Select(MakeParFragment(0, 9, end));
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    // The target was just "end", so the copy begins at offset 0 and {0, 1} lies within "lien". The
    // assertion below has to come before the pointer is dereferenced.
    const TField* link = target.FindFieldOfType({0, 1}, ftHyperlink);
    ASSERT_TRUE(link);
    EXPECT_EQ(target.GetText(target.GetFieldRange(*link)), u"lien bleu");
  }
}

TEST(Paste, APartOfAResultIsText) {
  // Code and result go into the RTF as they are, so a backslash of the field code has to be
  // escaped twice: "\\\\f" is two backslashes in the RTF, which reads them as one, and the code
  // becomes TOC \f.
  const auto field = [](const std::string& code, const std::string& result) {
    return "{\\field{\\*\\fldinst " + code + "}{\\fldrslt " + result + "}}";
  };
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("{\\rtf1 Voir " + field("REF ici", "Article 1") + " et\\par " +
                               field("TOC \\\\f", "Un\\par Deux\\par ") +
                               "{\\*\\bkmkstart ici}Fin{\\*\\bkmkend ici}\\par}"));
  // Paragraph 0 reads "Voir Article 1 et", with the result of the REF from 5 to 14. Ending at 12
  // cuts it after "Article", so plain text is expected; ending at 14 takes all of it, and the
  // field comes along. The table of contents has the lines "Un" and "Deux" in paragraphs 1 and 2:
  // offset 2 stops within "Deux", offset 4 behind it.
  const std::tuple<TFragment, int, int> cases[] = {{MakeParFragment(0, 0, 12), ftRef, 0},
                                                   {MakeParFragment(0, 0, 14), ftRef, 1},
                                                   {MakeFragment(1, 0, 2, 2), ftToc, 0},
                                                   {MakeFragment(1, 0, 2, 4), ftToc, 1}};  // but its last mark
  for (const auto& [range, type, fields] : cases) {
    TDoc target;
    Build(target, "end¶");
    source.Select(range);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.CollectFields(target.GetDocumentRange(), fkField, type).Count(), fields) << range.End.Offset;
  }
}

TEST(Paste, ALineTakesThePlaceOfAParagraphWithoutAnEmptyOne) {
  for (const char16_t* end : {u"", u"\r", u"\n", u"\r\n"}) {
    TDoc doc;
    Build(doc, "un¶deux¶trois¶");
    // The range of a paragraph includes its mark. A text without a line end must therefore leave a
    // mark behind "x", or "trois" would be drawn up to it, and a text with one must not add a
    // second.
    doc.Select(doc.GetParRange(1));
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(std::u16string(u"x") + end)); }), "un¶x¶trois¶");
  }
}

TEST(Paste, LinesStayLinesBesideAHeadingAndLeaveNoEmptyOne) {
  // The document is the heading "T" and an empty plain paragraph. Headings has one character for
  // each paragraph of the result: the first letter of a heading, or a dot for anything else. So
  // "x¶y¶T¶¶" with "..T." says that two lines pasted in front of the heading become plain
  // paragraphs and that the heading keeps its style.
  const struct {
    int Par;
    int32_t Offset;
    const char *Text, *Outline, *Headings;
  } cases[] = {
      {0, 0, "x\r\ny\r\n", "x¶y¶T¶¶", "..T."}, {0, 0, "x\n\ny", "x¶¶y¶T¶¶", "...T."},
      {0, 1, "x\ny\n", "T x¶y¶¶", "T.."},      {1, 0, "x\n", "T¶x¶", "T."},
      {1, 0, "x\ny\n", "T¶x¶y¶", "T.."},       {1, 0, "\n", "T¶¶¶", "T.."},
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lignes.txt");
  for (const auto& test : cases) {
    for (const bool isFile : {false, true}) {
      // The one place where a file and a text differ: behind the "T" a text goes on in the
      // heading, as "T x", while the lines of a file begin a paragraph of their own. The expected
      // outline and headings are replaced for this case alone.
      const bool stands = isFile && test.Offset == 1;  // below the words
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1\pagebb\ql T\par\pard\plain\par})"));
      doc.SetCaretAt(test.Par, test.Offset);
      SaveFileBytes(name, test.Text);
      // For a file, Text holds its path and not its content, which is why the bytes are written to
      // disk beforehand.
      const TPasteData data =
          isFile ? TPasteData{.Source = TPasteData::File, .Text = name} : TPasteData::FromText(Utf8ToWide(test.Text));
      EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), stands ? "T¶x¶y¶¶" : test.Outline) << isFile;
      std::string headings;
      for (int par = 0; par < doc.Pars.Count(); par++)
        headings += IsHeading(*doc.Pars[par]) ? static_cast<char>(doc.Pars[par]->GetChar(0)) : '.';
      EXPECT_EQ(headings, stands ? "T..." : test.Headings) << test.Outline;
    }
  }
}

// One line goes into the empty heading and takes its style and size. Two lines are a text of their
// own: they are plain, and the heading "T" below moves from paragraph 1 to 2. The sizes are those
// of the RTF, 40 from the heading's \fs40 and 24 from Normal's \fs24.
TEST(Paste, AnEmptyHeadingTakesOneLineButNoMore) {
  for (const auto& [text, isHeading] : {std::pair(u"x\r\n", true), std::pair(u"x\r\ny\r\n", false)}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\fs24 Normal;}{\s1\b\fs40 heading 1;}}\s1\b\fs40\par T\par})"));
    doc.SetCaretAt(0, 0);
    Outcome(doc, [&] { Paste(doc, TPasteData::FromText(text)); });
    EXPECT_EQ(IsHeading(*doc.Pars[0]), isHeading);
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], isHeading ? 40 : 24);
    EXPECT_TRUE(IsHeading(*doc.Pars[isHeading ? 1 : 2]));
  }
}

TEST(Paste, TextCopiedFromATextFileLooksLikeItsNewPlace) {
  // The target is "q q" and an empty paragraph, both in the italic, indented Quote style. Copying
  // 0 to 4 gives the word "deux", which goes into the line; the copies that run into the second
  // line hold a paragraph mark and stand as paragraphs of their own, even when the caret is behind
  // "q q".
  const struct {
    TFragment Copied;
    TDocPos Place;
    const char* Result;
  } cases[] = {{MakeParFragment(0, 0, 4), {0, 2}, "q deux q¶¶"},
               {MakeFragment(0, 0, 1, 5), {1, 0}, "q q¶deux mots¶trois¶"},
               {MakeFragment(0, 0, 1, 5), {0, 3}, "q q¶deux mots¶trois¶¶"},
               {MakeFragment(0, 0, 1, 5), {0, 0}, "deux mots¶trois¶q q¶¶"}};
  TDoc source;
  ASSERT_TRUE(source.LoadBytes("deux mots\ntrois\n", dfTXT));
  source.Format = dfTXT;
  // Loads the target anew for each call, so that cases don't build on each other. An ASSERT in a
  // lambda leaves the lambda and not the test, and it needs one that returns nothing.
  const auto paste = [&](TDoc& doc, const TFragment& copied, const TDocPos& place) {
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s1\i\li500 Quote;}}\s1\i\li500 q q\par\par})"));
    source.Select(copied);
    doc.SetCaretAt(place.Par, place.Offset);
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
  };
  for (const auto& [copied, place, result] : cases) {
    TDoc doc;
    paste(doc, copied, place);
    EXPECT_EQ(Outline(doc), result);
    // The format common to the whole document shows italic just when every character has it, and
    // nothing may be unset in the common paragraph format: the pasted lines can't be told from
    // those that were there.
    EXPECT_EQ(doc.GetCommonCharFormat(doc.GetDocumentRange())[cpItalic], 1) << result;
    EXPECT_FALSE(doc.GetCommonParFormat(doc.GetDocumentRange()).HasUnset()) << result;
  }
  // This changes the source for good, so it has to follow the loop, whose cases need a source
  // without any formatting. "mots" is now bold, and that must survive the paste although the
  // source is still a text file.
  source.FormatFont(MakeParFragment(0, 5, 9), {{cpBold, 1}});  // somebody has given it a look there
  TDoc doc;
  paste(doc, MakeParFragment(0, 5, 9), {0, 2});
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(3)[cpBold], 1);
}

TEST(Paste, TextMayHoldTheWordsThatDescribeACopy) {
  TDoc source, target;
  // The doubled backslash is a literal one in RTF, so the text reads "dans \copiedtext", 16
  // characters. If its words were taken for the control word of the same name, the copy would be
  // read wrongly; that the pasted word is still bold shows that it was not.
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1 dans {\b\\copiedtext}\par})"));
  Build(target, "end¶");
  source.Select(MakeParFragment(0, 0, 16));
  ASSERT_TRUE(Paste(target, CopySelection(source)));
  EXPECT_EQ(target.Pars[0]->GetPlainFormat(10)[cpBold], 1);
}

TEST(Paste, SpacesComeBetweenWordsButNotIntoOne) {
  // At 2 the caret is within "Cote", and "ntrac" closes up on both sides to "Contracte". At 4 it
  // is behind the word: a space is added in front, while the one before "tout" already serves for
  // the other side.
  for (const auto& [at, text] : {std::pair(2, "Contracte tout¶"), std::pair(4, "Cote ntrac tout¶")}) {
    TDoc doc;
    Build(doc, "Cote tout¶");
    doc.Caret = {0, at};
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromRtf(R"({\rtf1 ntrac})")); }), text);
  }
}

TEST(Paste, WordsGetTheirSpacesAndKeepTheirLook) {
  struct TCase {
    bool Whole, InCell;
    int32_t Replaced;
    const char* Result;
  };
  // Whole copies "mot" out of "un mot ici", otherwise just "mo", which counts as a piece of a word
  // and gets no space: "grasmo fin". Replaced selects the space behind "gras" itself, so the paste
  // has to supply both spaces again. The same results are expected within a table cell, where the
  // text ends with a cell mark instead of a paragraph mark.
  const TCase cases[] = {{true, false, 0, "gras mot fin¶"},
                         {false, false, 0, "grasmo fin¶"},
                         {true, true, 0, "gras mot fin|/end¶"},
                         {false, true, 0, "grasmo fin|/end¶"},
                         {true, true, 1, "gras mot fin|/end¶"}};
  for (const auto& [whole, inCell, replaced, result] : cases) {
    TDoc source, target;
    Build(source, "un mot ici¶");
    // Build hands on every character that isn't a bar or a separator, so RTF groups such as this
    // bold one work inside an outline.
    Build(target, inCell ? "{\\b gras fin}|/end¶" : "{\\b gras fin}¶");
    source.Selection = MakeParFragment(0, 3, whole ? 6 : 5);
    target.Caret = {0, 4};
    if (replaced > 0) target.Selection = MakeParFragment(0, 4, 4 + replaced);
    EXPECT_EQ(Outcome(target, [&] { Paste(target, CopySelection(source)); }), result);
    // Offset 6 is inside the word in "gras mot" and right behind its last letter in "grasmo". The
    // pasted text keeps its plain look there, while the end of the line is still bold.
    EXPECT_EQ(target.Pars[0]->GetPlainFormat(6)[cpBold], 0);
    EXPECT_EQ(target.Pars[0]->GetPlainFormat(target.GetParLength(0) - 1)[cpBold], 1);
  }
}

TEST(Paste, TheSpaceBehindABoxToTickIsText) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1{\\fonttbl{\\f0 Arial;}{\\f1\\fcharset2 Wingdings;}}{\\f1\\fs40\\'fd}\\f0  benne\\par}"));
  doc.Selection = MakeParFragment(0, 0, 1);
  const TPasteData box = CopySelection(doc);
  // Adjusting the spaces takes the one behind the box along, which leaves "benne". The paste then
  // has to bring the space back, though the copy holds nothing but the box.
  doc.Do.DeleteText(doc.Selection, dfAdjustSpaces);
  EXPECT_EQ(Outline(doc), "benne¶");
  Paste(doc, box);
  EXPECT_EQ(Outline(doc), "ý benne¶");
  // The space that comes back must have the font and size of "benne" and not those of the box,
  // which is in Wingdings and set with \fs40.
  for (const TCharProp prop : {cpFont, cpSize})
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[prop], doc.Pars[0]->GetPlainFormat(3)[prop]);
}

// By hand it breaks the page where it did.
TEST(Paste, ALetterThatTheKeyboardLacksGoesIntoItsWord) {
  TDoc doc;
  Build(doc, "clairage¶");
  // A single letter could pass for a whole word, which would get a space behind it. Here it stands
  // directly before "clairage" and must join it, without a space and without a new paragraph.
  doc.Caret = {0, 0};
  EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromText(u"É")); }), "Éclairage¶");
}

TEST(Paste, WhatIsPastedBackIsAsItWas) {
  // Each of the four paragraphs has five letters, with its mark at 5, so an end of 6 includes the
  // mark. Paragraph 0 is a bookmark, 1 a heading, 2 plain text and 3 a link; {1, 2} to {1, 6} is
  // "tre" and the mark of the heading.
  const struct {
    const char* What;
    TFragment Range;
    bool Cut;
  } cases[] = {
      {"the last paragraph", {{3, 0}, {3, 6}}, true},
      {"the last two", {{2, 0}, {3, 6}}, true},
      {"from the middle through the mark", {{1, 2}, {1, 6}}, false},
      {"the same, cut", {{1, 2}, {1, 6}}, true},
      {"into the next paragraph", {{1, 2}, {2, 2}}, false},
      {"the beginning of a bookmark", {{0, 0}, {0, 3}}, false},
      {"the same, cut", {{0, 0}, {0, 3}}, true},
      {"its end, cut", {{0, 3}, {0, 5}}, true},
      {"all of a bookmark", {{0, 0}, {0, 5}}, false},
      {"a bookmark and more", {{0, 0}, {1, 3}}, false},
      {"the beginning of a link, cut", {{3, 0}, {3, 2}}, true},
      {"its end, cut", {{3, 2}, {3, 5}}, true},
  };
  for (const auto& [what, range, cut] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}}{\*\bkmkstart a}Titre{\*\bkmkend a}\par)"
                              R"(\pard\s1\b Titre\par\pard\plain Texte\par)"
                              R"({\field{\*\fldinst HYPERLINK "http://a.fr"}{\fldrslt Trois}}\par})"));
    // The comparison is of the written text and not of an outline, so a bookmark, link or style
    // that is lost, split or doubled shows up as well as a missing letter.
    const std::string before = doc.WriteRanges(doc.GetMainTextRange());
    doc.Select(range);
    const TPasteData copy = CopySelection(doc);
    // Without the cut the selection still stands, and the paste replaces it with its own copy.
    // With the cut the place is empty, and the paste has to work out from the copy and the
    // surroundings what stood there.
    if (cut) doc.Do.DeleteText(doc.Selection, dfTrailingPars);
    Paste(doc, copy);
    EXPECT_EQ(doc.WriteRanges(doc.GetMainTextRange()), before) << what;
  }
}

// Over themselves, and back to where they were: also by ways that know nothing of the cut, as the clipboard's history.
TEST(Paste, ParagraphsAndTablesThatComeBackStayAsTheyAre) {
  const std::string row = R"(\trowd\cellx1000\cellx2000\pard\intbl b\cell c\cell\row\pard )";
  const std::string text = R"(a\par a\par )" + row + row + R"(\par d\par )" + row + R"(g\par h\par)";
  // The same paragraphs and tables are tried as plain body text, between section breaks, in a
  // header and in a footnote. The loop below tells these apart by the first character, so a new
  // text must not begin with "{" or "x" unless it is meant for a header or footnote.
  for (const std::string& rtf : {text, R"(\sect a\par )" + row + R"(\sect )" + text,
                                 R"({\header )" + text + R"(}x\par)", R"(x{\footnote )" + text + R"(}\par)"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + rtf + "}"));
    // Headers and footnotes lie behind the main text, so their paragraphs begin one after its end.
    // The body texts start at 0. The end is that of the area in which the start lies.
    const int start = rtf[0] == '{' || rtf[0] == 'x' ? doc.GetStoryEnd(stMainText) + 1 : 0, end = doc.GetAreaEnd(start);
    const auto show = [&] { return DescribeDocument(doc); };
    const std::string before = show();
    for (int first = start; first <= end; first++) {
      for (int last = first; last <= end; last++) {
        for (const bool deletes : {false, true}) {
          if (last == end && (deletes || start > 0)) continue;  // the last mark stays
          // The header or footer around the paragraph, if there is one, is made the edited one
          // before the caret and the selection are set in it.
          doc.EditedField = doc.FindMarkOfKind({first, 0}, fkHeaderFooter);
          doc.SetCaretAt(first, 0, INT32_MAX, cfClearSelection);
          doc.Select({{first, 0}, doc.GetParEndPos(last)});
          // A selection within a single table is one of cells and not of paragraphs, so it is
          // passed over. Nothing has been changed at this point, which is why the loop can go on
          // without undoing.
          if (IsSelectionInOneTable(doc)) continue;
          const TPasteData copy = CopySelection(doc);
          if (deletes) doc.Do.DeleteText(doc.Selection, dfTrailingPars);
          Paste(doc, copy);
          EXPECT_EQ(show(), before) << rtf << ": " << first << " to " << last << (deletes ? ", deleted" : "");
          // One document serves for all ranges, so it must be back in its first state before the
          // next one; otherwise "before" would no longer be what the next paste is measured by.
          doc.UndoAll();
        }
      }
    }
  }
}

TEST(Paste, ATableTakesTheWholePlaceOfParagraphs) {
  // Paragraphs are numbered 0 "ab", 1 "c", 2 the empty one, 3 "d", 4 the cell "e", 5 its row end
  // and 6 "f". Replacing "d" puts "x" right above the table of "e", and replacing "f" puts it
  // right below: in both cases an empty paragraph has to part them, since rows that follow each
  // other directly would be one table. A place that begins within "ab" leaves "a" as a paragraph
  // above.
  const std::tuple<TFragment, const char*> cases[] = {
      {{{1, 0}, {2, 0}}, "ab¶x|/¶d¶e|/f¶"},  {{{1, 0}, {2, 1}}, "ab¶x|/d¶e|/f¶"},
      {{{0, 0}, {1, 1}}, "x|/¶d¶e|/f¶"},     {{{0, 1}, {1, 2}}, "a¶x|/¶d¶e|/f¶"},
      {{{3, 0}, {4, 0}}, "ab¶c¶¶x|/¶e|/f¶"}, {{{6, 0}, {6, 2}}, "ab¶c¶¶d¶e|/¶x|/¶"}};
  for (const auto& [place, outcome] : cases) {
    TDoc doc;
    Build(doc, "ab¶c¶¶d¶e|/f¶");
    doc.Select(place);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromRtf(R"({\rtf1\trowd\cellx900\intbl x\cell\row})")); }),
              outcome);
  }
}

TEST(Paste, ParagraphsLeaveTheSpaceWithWhichTheNextOneBegins) {
  TDoc doc;
  // Both following paragraphs begin with spaces of their own. Adjusting spaces around the pasted
  // "un" must not treat them as surplus ones, since a paragraph mark stands between.
  Build(doc, "un¶  deux¶ trois¶");
  doc.Select(doc.GetParRange(0));
  const TPasteData copy = CopySelection(doc);
  doc.Selection.Reset();
  doc.SetCaretAt(2, 0);
  Paste(doc, copy);
  EXPECT_EQ(Outline(doc), "un¶  deux¶un¶ trois¶");
}

TEST(Paste, TouchesASignAsTheTextInItsPlaceDid) {
  // Offsets 3 to 6 are "mot" in front of "(s)", and 4 to 8 are "dire" behind "(re)". In neither
  // case was there a space between word and bracket, so "page" must not bring one.
  for (const auto& [before, from, to, after] :
       {std::tuple("le mot(s) ici¶", 3, 6, "le page(s) ici¶"), {"(re)dire¶", 4, 8, "(re)page¶"}}) {
    // When the word is deleted first, nothing of it is left at the caret to show how it touched
    // the bracket. The result must still be the same as when it is replaced directly.
    for (const bool cut : {false, true}) {
      TDoc doc;
      Build(doc, before);
      doc.Select(0, from, 0, to);
      if (cut) doc.Do.DeleteText(doc.Selection, dfSpacesByWord);
      Paste(doc, TPasteData::FromText(u"page"));
      EXPECT_EQ(Outline(doc), after) << cut;
    }
  }
}

// Its section's break stayed where it was.
TEST(Paste, AChapterWithoutItsLastMarkStandsAboveTheNextOne) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 A\par\pard\plain a\par\s1 B\par\pard\plain b\sect c\par})"));
  // This takes "B" with its mark and "b" without the section break behind it, so the copy ends
  // without any mark.
  doc.Select(2, 0, 3, 1);
  const TPasteData chapter = CopySelection(doc);
  doc.Do.DeleteText(TFragment{{2, 0}, {3, 1}}, dfTrailingPars);
  // What is left of the chapter is an empty paragraph that carries the section break. It must be
  // plain text as "b" was; with the style of "B" an empty heading would remain.
  EXPECT_EQ(doc.Pars[2]->GetStyle()->Id, siNormal);
  doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, chapter));
  // The copy needs a mark behind "b", or it would run into "A" as "bA". The break stays behind
  // "a", in the empty paragraph of its own.
  EXPECT_EQ(Outline(doc), "B¶b¶A¶a¶§c¶");
}

// Behind it there is no paragraph to look at.
TEST(Paste, TheLastParagraphIsCutAndComesBack) {
  TDoc doc;
  Build(doc, "un¶deux¶");
  // The document has just the paragraphs 0 and 1, so the end {2, 0} lies behind the last one and
  // means that all of "deux" is cut, with its mark. The pasted word must then stand in a paragraph
  // of its own and not behind "un".
  doc.Do.DeleteText(TFragment{{1, 0}, {2, 0}}, dfSpacesByWord);
  Paste(doc, TPasteData::FromText(u"trois"));
  EXPECT_EQ(Outline(doc), "un¶trois¶");
}

TEST(Paste, ParagraphsThatTakeTheOthersPlaceLeaveTheNextOneAlone) {
  TDoc source;
  Build(source, "un¶deux¶");
  source.Select(0, 0, 1, 4);  // without the last mark
  // Three forms of the same two lines: a copy that stops before its last mark, a text without a
  // final line end and a text with one. All of them have to end as "un¶deux¶" in front of "b".
  const TPasteData copies[] = {CopySelection(source), TPasteData::FromText(u"un\rdeux"),
                               TPasteData::FromText(u"un\rdeux\r")};
  for (const TPasteData& copy : copies) {
    TDoc doc;
    Build(doc, "a¶b¶");
    // Only "b" is centred, and it isn't part of the replaced range, which ends at its beginning.
    // If "deux" were joined to it or took over its mark, the alignment would show up one paragraph
    // too early or be lost.
    doc.FormatParagraphs(TCompoundFragment(doc.GetParRange(1)), {{ppAlignment, paCenter}});
    doc.Select(0, 0, 1, 0);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, copy); }), "un¶deux¶b¶");
    EXPECT_NE(doc.Pars[1]->Format[ppAlignment], paCenter);
    EXPECT_EQ(doc.Pars[2]->Format[ppAlignment], paCenter);
  }
}

TEST(Paste, TextIsMovedAndDuplicatedInOneStep) {
  struct TCase {
    const char* Text;
    TFragment Selection;
    std::optional<TDocPos> MovedTo;  // none: duplicated
    const char* Result;
  };
  // Words take one space along: "un" moved from 0 to 13 gives "deux trois un", without a gap at
  // the start or end. Dropping a selection within itself or directly behind itself changes
  // nothing, and Outcome then asks for no undo step. Duplicating repeats the selection behind it:
  // a word gets a space, a lone mark gives an empty paragraph and a row with its end gives a
  // second row.
  const TCase cases[] = {
      {"un deux trois¶", MakeParFragment(0, 0, 2), TDocPos{0, 13}, "deux trois un¶"},
      {"un deux trois¶", MakeParFragment(0, 8, 13), TDocPos{0, 0}, "trois un deux¶"},
      {"un deux trois|/end¶", MakeParFragment(0, 3, 7), TDocPos{0, 13}, "un trois deux|/end¶"},
      {"un deux trois|/end¶", MakeParFragment(0, 8, 13), TDocPos{0, 3}, "un trois deux|/end¶"},
      {"un¶deux¶trois¶", MakeParFragment(1, 0, 5), TDocPos{0, 0}, "deux¶un¶trois¶"},
      {"un deux¶", MakeParFragment(0, 0, 4), TDocPos{0, 2}, "un deux¶"},
      {"un¶deux¶trois¶", MakeFragment(0, 0, 1, 4), TDocPos{2, 5}, "trois¶un¶deux¶"},  // without their last mark
      {"un¶deux¶trois¶", MakeFragment(0, 0, 1, 4), TDocPos{2, 0}, "un¶deux¶trois¶"},
      {"un¶deux¶trois¶", MakeFragment(1, 0, 2, 5), TDocPos{0, 0}, "deux¶trois¶un¶"},
      {"{\\u9746?} un¶", MakeParFragment(0, 0, 1), TDocPos{0, 4}, " un☒¶"},
      {"un deux¶", MakeParFragment(0, 3, 7), {}, "un deux deux¶"},
      {"5 un 34¶", MakeParFragment(0, 0, 1), TDocPos{0, 5}, "un 5 34¶"},
      {"un¶deux¶", MakeParFragment(1, 0, 5), {}, "un¶deux¶deux¶"},
      {"un¶", MakeParFragment(0, 2, 3), {}, "un¶¶"},
      {"un¶¶deux¶", MakeParFragment(0, 0, 3), {}, "un¶un¶¶deux¶"},
      {"un¶a|/end¶", MakeParFragment(0, 0, 3), {}, "un¶un¶a|/end¶"},
      {Digits, MakeFragment(0, 0, 2, 1), {}, "1|2|/1|2|/3|4|/end¶"},
  };
  for (const TCase& test : cases) {
    TDoc doc;
    Build(doc, test.Text);
    doc.Selection = test.Selection;
    doc.Caret = test.Selection.Start;
    // Both calls are one action for Outcome, so taking the text out and putting it in have to form
    // a single undo step.
    const auto action = [&] {
      if (test.MovedTo)
        CopySelectionTo(doc, *test.MovedTo, true);
      else
        DuplicateSelection(doc);
    };
    EXPECT_EQ(Outcome(doc, action), test.Result);
  }
}

TEST(Paste, MovedTextKeepsTheNameOfItsBookmark) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a m{\\*\\bkmkstart ici}o{\\*\\bkmkend ici}t b\\par}"));
  doc.Selection = MakeParFragment(0, 2, 5);
  CopySelectionTo(doc, {0, 0}, true);
  ASSERT_TRUE(doc.FindBookmark(u"ici"));
  // In "mot" the bookmark covers the "o", which was at 3 and is at 1 after the move. A move leaves
  // no second bookmark behind, so the name "ici" has to stay as it is.
  EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"ici")), MakeParFragment(0, 1, 2));
}

TEST(Paste, ReferencesInACopyLeadToWhatWasCopiedWithThem) {
  using TWay = void (*)(TDoc&);
  // Each way has to leave the copy directly before "fin", as paragraphs 2 and 3, since the checks
  // below count on these positions. The last argument of CopySelectionTo is false for a copy; true
  // would move the text.
  const std::pair<const char*, TWay> ways[] = {
      {"dropped",
       [](TDoc& doc) {
         CopySelectionTo(doc, {2, 0}, false);
       }},
      {"duplicated", [](TDoc& doc) { DuplicateSelection(doc); }},
      {"pasted",
       [](TDoc& doc) {
         const TPasteData copy = CopySelection(doc);
         doc.Selection.Reset();
         doc.Caret = {2, 0};
         Paste(doc, copy);
       }},
  };
  // The bookmark either encloses the word or is empty and stands in front of it. The empty one has
  // no text of its own by which it could be recognised in the copy.
  for (const char* target : {"{\\*\\bkmkstart a}un{\\*\\bkmkend a}", "{\\*\\bkmkstart a}{\\*\\bkmkend a}un"}) {
    for (const auto& [name, copy] : ways) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes("{\\rtf1 " + std::string(target) +
                                "\\par voir {\\field{\\*\\fldinst PAGEREF a}{\\fldrslt 1}}\\par fin\\par}"));
      doc.Select(0, 0, 2, 0);
      copy(doc);
      const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
      ASSERT_EQ(references.Count(), 2) << name;
      for (int i = 0; i < 2; i++) {
        // The name is read out of each reference and not written here, because the copied bookmark
        // can't share the name "a" with the original.
        const TField* bookmark = doc.FindBookmark(ParseBookmarkRefField(references[i]->Code).Bookmark);
        ASSERT_TRUE(bookmark) << name << target;
        // Targets stand in paragraphs 0 and 2 and the references in 1 and 3, so reference i has to
        // lead to paragraph 2 * i: the first to the original and the second to the copied text.
        EXPECT_EQ(doc.GetFieldRange(*bookmark).Start.Par, i * 2) << name << target;
      }
    }
  }
}

TEST(Paste, ReferencesLeadToNoNamesakeInADocumentFromTheSameTemplate) {
  using TTitles = std::array<std::string, 3>;
  // Builds three titles with the bookmarks t0 to t2, then in paragraph 3 a reference to t1, and an
  // empty paragraph. Two documents loaded this way have the same names over different texts.
  const auto load = [](TDoc& doc, const TTitles& titles) {
    std::string rtf = "{\\rtf1 ";
    for (int i = 0; i < 3; i++) {
      const std::string name = "t" + std::to_string(i) + "}";
      rtf += "{\\*\\bkmkstart " + name + titles[static_cast<size_t>(i)] + "{\\*\\bkmkend " + name + "\\par ";
    }
    return doc.LoadBytes(rtf + "voir {\\field{\\*\\fldinst PAGEREF t1}{\\fldrslt 1}}\\par\\par}");
  };
  const TTitles one{"Prix Un", "Lieu Un", "Date Un"}, two{"Prix Deux", "Lieu Deux", "Date Deux"};
  struct TCase {
    TTitles Place;
    std::vector<int> Copied;  // paragraphs, one by one
    const char16_t* Target;   // empty: there is none
  };
  // The source is "two". Its reference alone, pasted into "one", must lead nowhere, as t1 means
  // "Lieu Un" there. With paragraph 1 pasted as well, before or after, it leads to "Lieu Deux". In
  // a document with the same titles it finds its target at once, and where just the middle title
  // differs it takes the one that stands there now, "Site".
  const TCase cases[] = {
      {one, {3}, u""},
      {one, {1, 3}, u"Lieu Deux"},
      {one, {3, 1}, u"Lieu Deux"},
      {two, {3}, u"Lieu Deux"},
      {{"Prix Deux", "Site", "Date Deux"}, {3}, u"Site"},  // another version of the text
  };
  for (const TCase& test : cases) {
    TDoc source, doc;
    ASSERT_TRUE(load(source, two) && load(doc, test.Place));
    // The paragraphs come in separate pastes, each at the end of the document. What one of them
    // brings must therefore still be known when the next one comes.
    for (const int par : test.Copied) {
      source.Select(source.GetParRange(par));
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(doc, CopySelection(source)));
    }
    const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
    ASSERT_EQ(references.Count(), 2);
    // Everything is pasted behind the document's own reference, so that is the first in the list
    // and the pasted one the second.
    TField* target = doc.FindBookmark(ParseBookmarkRefField(references[1]->Code).Bookmark);
    EXPECT_EQ(target ? doc.GetText(doc.GetFieldRange(*target)) : u"", test.Target) << test.Place[1];
  }
}

TEST(Paste, AReferenceThatComesLaterFollowsItsTextToItsNewName) {
  TDoc source, doc;
  const auto load = [](TDoc& text, const std::string& title) {
    return text.LoadBytes(R"({\rtf1{\*\bkmkstart _Ref100})" + title + R"({\*\bkmkend _Ref100}\par )" +
                          R"(voir {\field{\*\fldinst PAGEREF _Ref100}{\fldrslt 1}}\par\par})");
  };
  ASSERT_TRUE(load(source, "Le moulin") && load(doc, "Le lavoir"));
  // First the title and then the reference, in two pastes. The document already has a _Ref100 over
  // "Le lavoir", so the title can't keep its name, and the second paste has to know under which
  // one "Le moulin" stands now.
  for (const int par : {0, 1}) {
    source.Select(source.GetParRange(par));
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
  }
  const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
  ASSERT_EQ(references.Count(), 2);
  const TField* target = doc.FindBookmark(ParseBookmarkRefField(references[1]->Code).Bookmark);
  ASSERT_TRUE(target);
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*target)), u"Le moulin");
}

TEST(Paste, AReferenceThatComesFirstWaitsForItsOwnText) {
  TDoc source, other, doc;
  const auto load = [](TDoc& text, const std::string& title) {
    return text.LoadBytes(R"({\rtf1 voir {\field{\*\fldinst PAGEREF _Ref100}{\fldrslt 1}}\par{\*\bkmkstart _Ref100})" +
                          title + R"({\*\bkmkend _Ref100}\par})");
  };
  ASSERT_TRUE(load(source, "Cantine") && load(other, "Lavoir"));
  const auto bring = [&](TDoc& from, int first, int last) {
    from.Select({{first, 0}, from.GetParEndPos(last)});
    doc.SetCaretAt(1, 0);  // in front of what came before
    return Paste(doc, CopySelection(from));
  };
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 Rapport\par\par})"));
  // The reference of "source" comes first and finds no target. Then "other" brings its own _Ref100
  // with reference and text, which the waiting one must not take. The last paste brings "Cantine",
  // to which it belongs. As each paste goes above the earlier ones, the reference to "Lavoir"
  // stands first in the end.
  ASSERT_TRUE(bring(source, 0, 0) && bring(other, 0, 1) && bring(source, 1, 1));
  std::u16string targets;
  for (const TField* field : doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef)) {
    const TField* target = doc.FindBookmark(ParseBookmarkRefField(field->Code).Bookmark);
    targets += target ? doc.GetText(doc.GetFieldRange(*target)) + u" " : u"- ";
  }
  EXPECT_EQ(WideToUtf8(targets), "Lavoir Cantine ");
}

TEST(Paste, TheNameOfABookmarkComesOnceWithTheTextOverWhichItIsPasted) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 {\\*\\bkmkstart ici}un{\\*\\bkmkend ici}\\par deux\\par}"));
  // The copy holds the whole document, including the bookmark of the paragraph that it is going to
  // replace. As that one goes in the same paste, the name is free again, and exactly one bookmark
  // may remain: neither none nor a second one.
  const TPasteData all = TPasteData::FromRtf(doc.WriteBytes(dfRTF));
  doc.Select(doc.GetParRange(0));
  ASSERT_TRUE(Paste(doc, all));
  EXPECT_EQ(doc.CollectFields(doc.GetDocumentRange(), fkBookmark).Count(), 1);
}

// "-": no step takes its place.
TEST(Paste, ReferencesToStepsLeadToThoseThatTakeTheirPlace) {
  const auto load = [](TDoc& doc, std::u16string_view steps, const std::string& name) {
    std::string rtf = R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
                      R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}} Soin\par)";
    for (const char16_t step : steps) {
      const std::string mark = name + char(step) + "}";
      rtf += "\\pard\\ls1{\\*\\bkmkstart " + mark + char(step) + "{\\*\\bkmkend " + mark + "\\par";
    }
    return doc.LoadBytes(rtf + "\\pard fin\\par}");
  };
  // The document has the steps a, b and c, and the copy replaces a and b. With equal counts and
  // new texts they pair up by position, so "ena" leads to x and "enb" to y. Steps with the same
  // text are found by it, also in reverse order as in "ba". In "xa" the step a is found and
  // nothing is left for b, and with three steps for two no pairing is made.
  for (const auto& [steps, targets] : {std::pair(u"xy", "x y "), {u"ba", "a b "}, {u"xa", "a - "}, {u"xyz", "- - "}}) {
    TDoc source, doc;
    ASSERT_TRUE(load(source, steps, "de") && load(doc, u"abc", "en"));
    // Step i is paragraph i + 1, below the title "Soin". The end lies at the start of the
    // paragraph behind the last step, so its mark is taken along.
    source.Select({{1, 0}, {1 + static_cast<int>(std::u16string_view(steps).size()), 0}});
    doc.Select({{1, 0}, {3, 0}});
    Outcome(doc, [&] { Paste(doc, CopySelection(source)); });
    std::string now;
    for (const char16_t* name : {u"ena", u"enb"}) {
      const TField* target = doc.FindBookmark(name);
      now += target ? WideToUtf8(doc.GetText(doc.GetFieldRange(*target))) + " " : "- ";
    }
    EXPECT_EQ(now, targets);
  }
}

TEST(Paste, WordsOfALinkThatComeBackIntoItAreAPartOfIt) {
  const std::string address = "{\\field{\\*\\fldinst HYPERLINK \"http://a.fr/\"}{\\fldrslt ";
  // "le " is copied from the start of the link, which covers 5 to 28. Dropped at 9 or 22 it is
  // inside, and at 28 directly at its end: it belongs to the same link. At 31 it lands within
  // "demain" and becomes a second one.
  for (const auto& [to, links] : {std::pair{9, 1}, {22, 1}, {28, 1}, {31, 2}}) {  // the last behind it, and farther off
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 Voir " + address + "le grand rapport annuel}} demain\\par}"));
    doc.Selection = MakeParFragment(0, 5, 8);
    CopySelectionTo(doc, {0, to}, false);
    EXPECT_EQ(doc.CollectFields(doc.GetDocumentRange(), fkField, ftHyperlink).Count(), links) << to;
  }
  TDoc whole;
  ASSERT_TRUE(whole.LoadBytes("{\\rtf1 Voir " + address + "le grand rapport}}\\par}"));
  // "Voir le" begins in front of the link and ends within it. Pasted over itself, it has to be
  // joined to the rest of the link again, or there would be two.
  whole.Selection = MakeParFragment(0, 0, 7);
  Paste(whole, CopySelection(whole));
  EXPECT_EQ(whole.CollectFields(whole.GetDocumentRange(), fkField, ftHyperlink).Count(), 1);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 Voir " + address + "http://a.fr/}}\\par}"));
  doc.Selection = MakeParFragment(0, 7, 14);
  const TPasteData cut = CopySelection(doc);
  doc.Do.DeleteText(doc.Selection);
  Paste(doc, cut);
  ASSERT_EQ(doc.CollectFields(doc.GetDocumentRange(), fkField, ftHyperlink).Count(), 1);
  EXPECT_EQ(ParseHyperlinkField(doc.FindFieldOfType({0, 6}, ftHyperlink)->Code).Target, u"http://a.fr/");
}

TEST(Paste, WhatIsCutAndPutBackStandsAsBefore) {
  constexpr std::u16string_view text = u"(4, 7, 12) 02 99 12, PCR < 5";
  // The pieces are "7", "12", "99" and "PCR", each beside commas, brackets or spaces. The cut
  // closes up the spaces by word, and the paste has to find out which of them were there.
  for (const auto& [from, to] : {std::pair(4, 5), {7, 9}, {14, 16}, {21, 24}}) {
    TDoc doc;
    TDocBuilder(doc).Par(text);
    doc.Selection = TCompoundFragment(MakeParFragment(0, from, to));
    const TPasteData data = CopySelection(doc);
    doc.Do.DeleteText(doc.Selection, dfSpacesByWord);
    Paste(doc, data);
    EXPECT_EQ(doc.GetRangeText(doc.GetParRange(0)), std::u16string(text) + u"\r\n") << from;
  }
}

// A long paragraph is in pieces while many places in it change. One place after the other is the plain way.
TEST(Paste, ManyPlacesOfALongParagraphChangeLikeOneAfterTheOther) {
  using TEdit = std::function<void(TDoc&)>;
  const auto paste = [](std::string_view rtf) -> TEdit {
    // The text is copied into the closure, since the edits are kept in the array and run later.
    return [rtf = std::string(rtf)](TDoc& doc) {
      TPasteData data = TPasteData::FromRtf(rtf);
      data.PartialWords = true;
      Paste(doc, data);
    };
  };
  const TEdit edits[] = {
      paste("{\\rtf1 un {\\b mot}}"),
      paste("{\\rtf1\\pard\\qc un\\par\\pard\\li300 deux\\par trois}"),
      paste("{\\rtf1\\pard un\\par\\pard\\qr deux\\par}"),
      paste("{\\rtf1 {\\*\\bkmkstart m}un{\\*\\bkmkend m}}"),
      [](TDoc& doc) { doc.Do.DeleteText(doc.Selection, dfAdjustSpaces); },
      [](TDoc& doc) { doc.Do.ProtectSelection(); },
      [](TDoc& doc) { InsertIndexEntry(doc, u"XE \"mot\""); },
  };
  std::string rtf = "{\\rtf1\\pard\\qj Avant\\par\\pard\\li200 ";
  // Makes a paragraph of over 6000 characters: twelve times "ici" and 300 letters, four bold words
  // and three fields with results of 900 letters. The changing formats and fields let a place that
  // is cut or put together wrongly show up in the dump.
  for (int i = 0; i < 12; i++) {
    rtf += "{\\i ici} " + std::string(i % 3 == 0 ? "{\\b gras }" : "") + std::string(300, 'm') + " ";
    if (i % 4 == 0) rtf += "{\\field{\\*\\fldinst AUTHOR}{\\fldrslt " + std::string(900, 'n') + "}}";
  }
  rtf += "\\par\\pard\\qr Apr ici\\par}";
  for (const TEdit& edit : edits) {
    SCOPED_TRACE(&edit - edits);
    TDoc atOnce, oneByOne;
    TCompoundFragment places;
    for (TDoc* doc : {&atOnce, &oneByOne}) {
      doc->StateFlags.set(sfEndWithParMark);
      ASSERT_TRUE(doc->LoadBytes(rtf));
    }
    for (int par = 0; par < atOnce.Pars.Count(); par++) {
      const std::u16string text = atOnce.Pars[par]->GetText();
      // The places are looked up in one document and used in both, which works because both were
      // loaded from the same text. Besides the twelve in the long paragraph there is one in the
      // last.
      for (size_t at = text.find(u"ici"); at != text.npos; at = text.find(u"ici", at + 1)) {
        places.Gather(MakeParFragment(par, static_cast<int32_t>(at), static_cast<int32_t>(at) + 3));
      }
    }
    // From the last place to the first, so that an edit doesn't shift the offsets of those still
    // to come.
    for (int i = places.Count(); i-- > 0;) {
      oneByOne.SelectRanges(places[i]);
      edit(oneByOne);
    }
    atOnce.SelectRanges(places);
    // Only this document goes through Outcome, as the other one has a step for each place. What is
    // compared below is thus the state after undo and redo, with the caret.
    Outcome(atOnce, [&] { edit(atOnce); });
    EXPECT_EQ(DumpDocument(atOnce), DumpDocument(oneByOne));
    EXPECT_EQ(atOnce.Caret, oneByOne.Caret);
  }
}

TEST(Paste, ADocumentOrATitleBeginsALineBehindTheWordsOfOthers) {
  // With the style, two paragraphs are copied of which the first is a title; without it, the whole
  // story of the source. Either is enough to begin below "eau" instead of going on behind it, and
  // "eau" must not take over the centring of "un".
  for (const char* style : {"", R"(\s1 )"}) {
    TDoc doc, source;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\qc Title;}})" + std::string(style) +
                                 R"(\qc un\par\pard deux\par trois\par})"));
    Build(doc, "eau¶");
    if (*style)
      source.Select(0, 0, 2, 0);
    else
      source.SelectStory();
    doc.SetCaretAt(0, 3);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_TRUE(Outline(doc).starts_with("eau¶un¶deux¶")) << Outline(doc);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  }
}

// As those that are typed there, and wherever the bookmark ends.
TEST(Paste, ABookmarkHoldsTheParagraphsThatTakeThePlaceOfItsOwn) {
  for (const char* end : {R"(texte{\*\bkmkend m}\par fin\par})", R"(texte\par{\*\bkmkend m}fin\par})"}) {
    // With 2 the selection ends behind "texte" and leaves its mark, with 3 it takes the mark as
    // well. Together with the two ends of the bookmark this makes four ways in which the edges of
    // selection and bookmark lie to each other.
    for (const int last : {2, 3}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par{\*\bkmkstart m}Titre\par )" + std::string(end)));
      doc.Select(MakeFragment(1, 0, last, last == 2 ? 5 : 0));
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\b neuf\par\b0 et plus\par})")));
      ASSERT_TRUE(doc.FindBookmark(u"m"));
      // The 13 characters are "neuf", a line end of two and "et plus". What follows is cut off,
      // because a bookmark that ended in "fin" may reach further.
      EXPECT_EQ(doc.GetRangeText(doc.GetFieldRange(*doc.FindBookmark(u"m"))).substr(0, 13), u"neuf\r\net plus");
      doc.Undo();
      EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"m")).Start, (TDocPos{1, 0}));
    }
  }
}

TEST(Paste, AMarkIsOneBreak) {
  const struct {
    TFragment Copied, Place;
    const char* Result;
  } cases[] = {
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 2, 1, 2), "un¶de¶ux¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 0, 1, 0), "un¶¶deux¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 4, 1, 4), "un¶deux¶¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(2, 0, 2, 0), "un¶deux¶¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(3, 3, 3, 3), "un¶deux¶¶fin¶¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 2, 2, 0), "un¶de¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 0, 2, 0), "un¶¶¶fin¶"},
      {MakeFragment(0, 2, 1, 0), MakeFragment(1, 2, 3, 1), "un¶de¶in¶"},
      {MakeFragment(0, 1, 1, 0), MakeFragment(1, 0, 1, 0), "un¶n¶deux¶¶fin¶"},
      {MakeFragment(0, 1, 1, 0), MakeFragment(1, 2, 3, 1), "un¶den¶in¶"},
  };
  for (const auto& [copied, place, result] : cases) {
    TDoc doc;
    Build(doc, "un¶deux¶¶fin¶");
    doc.Select(copied);
    const TPasteData data = CopySelection(doc);
    doc.Selection.Reset();
    doc.Caret = place.Start;
    if (place.Start < place.End) doc.Select(place);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, data); }), result)
        << copied.Start.Offset << ", " << place.Start.Par << ":" << place.Start.Offset;
  }
}

TEST(Paste, AParagraphStandsAboveTheRestOfTheLastOneThatItReplaces) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un deux\par\qc trois quatre\par})"));
  const TPasteData data = TPasteData::FromRtf(R"({\rtf1\b neuf\par})");
  // The selection ends at 6 in "trois quatre", behind the space, so "quatre" remains. It must
  // stand below "neuf" and keep its own centring. From 3 on, "un " remains above as well, in its
  // own paragraph.
  for (const auto& [from, outline] : {std::pair{0, "neuf¶quatre¶"}, {3, "un ¶neuf¶quatre¶"}}) {
    doc.Select(MakeFragment(0, from, 1, 6));
    ASSERT_TRUE(Paste(doc, data));
    EXPECT_EQ(Outline(doc), outline);
    EXPECT_EQ(doc.Pars[doc.GetStoryEnd(stMainText)]->Format[ppAlignment], paCenter) << from;
    doc.Undo();
  }
}

TEST(Paste, AParagraphLeavesTheWordsBehindWhichItComesAsTheyAre) {
  // The copied line is centred and comes with its mark, once empty and once with a word. In both
  // cases it goes below "eau", which stays left-aligned, and no further empty paragraph may
  // follow.
  for (const char* line : {"", "mot"}) {
    TDoc doc, source;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1\qc )" + std::string(line) + R"(\par\par})"));
    Build(doc, "eau¶");
    source.Select(0, 0, 1, 0);
    doc.SetCaretAt(0, 3);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(Outline(doc), "eau¶" + std::string(line) + "¶");
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
    EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paCenter);
  }
}

TEST(Paste, TextsThatComeOneByOneAreStillPartedByTheEmptyLineBehindThem) {
  for (const auto& [text, result] : {std::pair("a¶b¶¶c¶", "t¶a¶b¶¶a¶b¶¶¶"), {"a¶x|/¶c¶", "t¶a¶x|/¶a¶x|/¶¶"}}) {
    TDoc source, target;
    Build(source, text);
    Build(target, "t¶¶");
    source.Select({{0, 0}, {source.GetStoryEnd(stMainText), 0}});
    target.SetCaretAt(1, 0);
    // The caret isn't set again, so the second copy goes where the first paste left it. The empty
    // line at the end of the copy has to stay between the two, even though the target has an empty
    // paragraph of its own there.
    for (int i = 0; i < 2; i++) ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(Outline(target), result);
  }
}

TEST(Paste, TheLastParagraphIsAsItWasOnAnEmptyLineAlsoWithoutItsMark) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc a\par\qj\li300 b\par\pard\qr\par c\par})"));
  // The copy is "a" with its mark and "b" without. Paragraph 2 is empty and aligned right; {3, 1}
  // is the end of "c". In both places "b" has to arrive justified as in the source, instead of
  // taking the alignment that it finds.
  for (const auto& [par, offset, alignment] : {std::tuple(2, 0, paJustify), {3, 1, paJustify}}) {
    doc.Select(0, 0, 1, 1);
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(par, offset, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
    EXPECT_EQ(doc.Pars[doc.Caret.Par]->Format[ppAlignment], alignment);
    doc.Undo();
  }
}

// "T" and "U" are headings, "i" and "j" items, all else is text.
TEST(Paste, FromTheEndOfALineComeTheParagraphsBelowItOnly) {
  // A copy from {0, 1} begins with the mark of the heading "T" and holds none of its words. That
  // mark is just the break before "a": pasted behind "c" it gives "c¶a¶b¶", without an empty
  // paragraph and without a heading. The same goes for the marks of list items.
  const struct {
    TFragment Copied;
    TDocPos Place;
    const char* Outline;
  } cases[] = {{{{0, 1}, {2, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶a¶b¶U¶"},   {{{0, 1}, {2, 2}}, {5, 1}, "T¶a¶b¶i¶j¶c¶a¶b¶U¶"},
               {{{0, 1}, {2, 1}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶a¶b¶"},   {{{0, 1}, {1, 1}}, {6, 0}, "T¶a¶b¶i¶j¶c¶a¶U¶"},
               {{{3, 1}, {4, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶j¶U¶"},     {{{3, 1}, {4, 1}}, {1, 0}, "T¶j¶a¶b¶i¶j¶c¶U¶"},
               {{{2, 1}, {4, 1}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶i¶j¶"},   {{{1, 0}, {1, 2}}, {3, 1}, "T¶a¶b¶i¶a¶j¶c¶U¶"},
               {{{2, 0}, {4, 1}}, {5, 1}, "T¶a¶b¶i¶j¶c¶b¶i¶j¶U¶"}, {{{1, 0}, {2, 0}}, {6, 1}, "T¶a¶b¶i¶j¶c¶U¶a¶"}};
  for (const auto& [copied, place, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}})"
                      R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
                      R"(\s1 T\par\pard a\par b\par{\ls1 i\par j\par}\pard c\par\s1 U\par})"));
    doc.Select(copied);
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
    EXPECT_EQ(Outline(doc), outline);
    for (int i = 0; i < doc.Pars.Count(); i++) {
      const char16_t text = doc.Pars[i]->GetChar(0);
      // The letters tell what each paragraph must be, so this finds a heading style or a list
      // number that has wandered to a neighbour although the outline is right.
      EXPECT_EQ(doc.Pars[i]->GetStyle()->IsHeading(), text == u'T' || text == u'U') << outline << i;
      EXPECT_EQ(doc.Pars[i]->GetList() != nullptr, text == u'i' || text == u'j') << outline << i;
    }
  }
}

TEST(Paste, AReplacedParagraphLeavesNeitherAnEmptyOneNorTheNextSectionOpen) {
  const TPasteData line = TPasteData::FromText(u"x\r\n"), words = TPasteData::FromRtf("{\\rtf1 x}"),
                   par = TPasteData::FromRtf("{\\rtf1 x\\par}");
  // The document is "a¶b§c¶d¶". Offset 2 is behind the mark, so the range of paragraph 1 includes
  // the section break: "x" takes the place of "b", and the break has to stay. In the first case
  // just "a" is selected, and the line end of "x" must not add to the mark that is still there.
  const struct {
    TFragment Selected;
    TPasteData Data;
    const char* Outcome;
  } cases[] = {
      {MakeParFragment(0, 0, 1), line, "x¶b§c¶d¶"},  // without its mark
      {MakeParFragment(1, 0, 2), words, "a¶x§c¶d¶"},
      {MakeParFragment(1, 0, 2), TPasteData::FromText(u"x"), "a¶x§c¶d¶"},
      {MakeParFragment(3, 0, 2), par, "a¶b§c¶x¶"},  // the last mark can't go
  };
  for (const auto& c : cases) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par b\\sect c\\par d\\par}"));
    doc.Select(c.Selected);
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, c.Data); }), c.Outcome);
  }
}

TEST(Paste, AnEmptyLineGoesWithTheParagraphsAndTablesAboveItThatAreReplaced) {
  const std::pair<const char*, int> texts[] = {{"a¶¶z¶", 2}, {"a¶¶¶z¶", 3}, {"a¶b|c|/¶z¶", 5}, {"b|c|/¶z¶", 4}};
  const std::pair<const char*, const char*> copies[] = {
      {"{\\rtf1 x\\par y\\par}", "x¶y¶z¶"}, {"{\\rtf1 x\\par y}", "x¶y¶z¶"}, {"{\\rtf1 x\\par}", "x¶z¶"}};
  for (const auto& [text, below] : texts) {
    for (const auto& [copy, outcome] : copies) {
      TDoc doc;
      Build(doc, text);
      doc.Select(0, 0, below, 0);
      EXPECT_EQ(Outcome(doc, [&] { Paste(doc, TPasteData::FromRtf(copy)); }), outcome) << text;
    }
  }
}

// Whole lines that keys select reach up to the next section. Its end belongs to the paragraphs in front of them, too.
TEST(Paste, TheEndOfASectionGoesOnlyWithAllOfItOrWithTextOnBothSides) {
  const auto erase = [](TDoc& doc) { doc.Do.DeleteText(doc.Selection, dfTrailingPars); };
  const auto move = [](TDoc& doc) { CopySelectionTo(doc, {0, 0}, true); };
  const auto copy = [](TDoc& doc) { CopySelectionTo(doc, {0, 0}, false); };
  const auto copyBelow = [](TDoc& doc) { CopySelectionTo(doc, {doc.GetStoryEnd(stMainText), 0}, false); };
  const auto type = [](TDoc& doc) { doc.Do.TypeText(u"x"); };
  const auto paste = [](TDoc& doc) { Paste(doc, TPasteData::FromRtf("{\\rtf1 x}")); };
  // In "a\par b\sect cd" the range {1, 0} to {2, 0} is "b" and the break. Erasing leaves the break
  // in an empty paragraph, and moving "b" away hands it to "a". From {0, 0} the whole section is
  // taken, so its break goes or is copied with it. A range that begins behind text and ends before
  // or within text, as {0, 1} to {2, 0}, joins both sides to "acd".
  const struct {
    const char* Text;
    TFragment Selected;
    std::function<void(TDoc&)> Act;
    const char* Outcome;
  } cases[] = {
      {"a\\par b\\sect cd", {{1, 0}, {2, 0}}, erase, "a¶§cd¶"},
      {"a\\par b\\sect cd", {{1, 0}, {2, 0}}, move, "b¶a§cd¶"},
      {"a\\par b\\sect cd", {{1, 0}, {2, 0}}, copy, "b¶a¶b§cd¶"},
      {"a\\par b\\sect cd", {{1, 0}, {2, 0}}, type, "a¶x§cd¶"},
      {"a\\par b\\sect cd", {{1, 0}, {2, 0}}, paste, "a¶x§cd¶"},
      {"a\\par b\\par\\sect cd", {{1, 0}, {3, 0}}, erase, "a¶§cd¶"},  // it stands alone
      {"a\\par b\\par\\sect cd", {{1, 0}, {3, 0}}, move, "b¶a¶§cd¶"},
      {"a\\par b\\par\\sect cd", {{1, 0}, {3, 0}}, copy, "b¶a¶b¶§cd¶"},
      {"a\\par b\\par\\sect cd", {{1, 0}, {3, 0}}, paste, "a¶x§cd¶"},
      {"a\\par\\par\\sect cd", {{1, 0}, {3, 0}}, erase, "a¶§cd¶"},  // nor with an empty line
      {"a\\par b\\sect cd", {{0, 0}, {2, 0}}, erase, "cd¶"},
      {"a\\par b\\sect cd", {{0, 0}, {2, 0}}, copyBelow, "a¶b§a¶b§cd¶"},
      {"a\\par b\\sect cd", {{1, 0}, {2, 1}}, erase, "a¶d¶"},
      {"a\\par\\sect cd", {{1, 0}, {2, 0}}, erase, "a¶cd¶"},
      {"a\\par\\sect cd", {{0, 1}, {2, 0}}, erase, "acd¶"},
  };
  for (const auto& c : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(std::string("{\\rtf1 ") + c.Text + "\\par}"));
    doc.Select(c.Selected);
    EXPECT_EQ(Outcome(doc, [&] { c.Act(doc); }), c.Outcome) << c.Text << " " << c.Selected.Start.Par;
  }
}

TEST(Paste, ASentenceStaysOneWhenAWordOfItIsReplaced) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain u\par})"));
  // With 0 the copy is the heading "T" and its mark, which replace "b" as a mere word within the
  // line. With 1 the paragraph "u" comes along: then the line is split, "T" and "u" stand between
  // its halves, and "c" loses the space in front of it.
  for (const auto& [copied, outcome] : {std::pair(0, "a T c¶"), {1, "a ¶T¶u¶c¶"}}) {
    TDoc doc;
    Build(doc, "a b c¶");
    source.Select(MakeFragment(0, 0, copied, 2));
    doc.Select(MakeParFragment(0, 2, 3));
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, CopySelection(source)); }), outcome);
    EXPECT_EQ(doc.Pars[0]->Format[ppStyle], 0);  // no heading
  }
}

// Cut from one place, pasted behind the words of another.
TEST(Paste, WhatIsMovedBehindWordsLeavesThemAlone) {
  // The paragraphs from First up to, but not including, Behind are cut; Par and Offset count in
  // what is left. In the first case "T" and "a" go, so {1, 1} is the end of "c". In the second,
  // offset 2 is behind the space of "b ", which must stay.
  const struct {
    int First, Behind, Par, Offset;
    const char* Outline;
  } cases[] = {{0, 2, 1, 1, "b ¶c¶T¶a¶"}, {0, 1, 1, 2, "a¶b ¶T¶c¶"}, {1, 3, 0, 1, "T¶a¶b ¶c¶"}};
  for (const auto& [first, behind, par, offset, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 T\par\pard\plain a\par b \par c\par})"));
    doc.SelectRanges(MakeFragment(first, 0, behind, 0));
    const TPasteData data = CopySelection(doc);
    doc.Do.DeleteText(doc.Selection);
    doc.SetCaretAt(par, offset, INT32_MAX, cfClearSelection);
    Paste(doc, data);
    EXPECT_EQ(Outline(doc), outline);
    for (int i = 0; i < doc.Pars.Count(); i++)
      EXPECT_EQ(doc.Pars[i]->GetStyle()->IsHeading(), doc.Pars[i]->GetChar(0) == u'T') << i;
  }
}

TEST(Paste, SelectedRowEndsAreNoPlace) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1 a\par\trowd\cellx900\intbl b\cell\row\pard c\par\trowd\cellx900\intbl d\cell\row\pard e\par})"));
  ASSERT_TRUE(doc.IsRowEnd(2) && doc.IsRowEnd(5));
  // Both selected ranges hold nothing but the end of a row, where no text can stand. The paste has
  // to leave them alone and go to the caret instead, to the start of "e" in paragraph 6.
  doc.Selection = MakeParFragment(2, 0, 1);
  doc.Selection.Add(MakeParFragment(5, 0, 1));
  doc.Caret = {6, 0};
  EXPECT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1 x\par})")));
  EXPECT_EQ(doc.Pars[6]->GetText()[0], u'x');
}
