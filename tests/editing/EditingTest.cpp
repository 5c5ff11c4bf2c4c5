// Text typed, deleted and formatted, and all of it undone to the last tag.
#include <gtest/gtest.h>

#include <functional>

#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/text/Deletion.h"
#include "editing/text/InsertCharacter.h"
#include "editing/text/LetterCase.h"
#include "editing/text/MultipleTyping.h"
#include "editing/text/SmartSpacing.h"
#include "foundation/managers/Fonts.h"
#include "tests/editing/TestDoc.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/PictureWindow.h"

// In the text that is compared, "|" is the end of a paragraph. Typing "cd" after the second undo
// drops what could be redone, and the undo that follows takes the space in front of the word too,
// which leaves "ab". Redoing everything gives "ab cd" without the space that was first typed
// behind it.
TEST(Typing, WordsAreUndoneWhole) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  Type(doc, u"ab cd ");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab |");
  doc.Redo();
  doc.Undo();
  Type(doc, u"cd");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"ab|");
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"|");
  doc.RedoAll();
  EXPECT_EQ(Text(doc), u"ab cd|");
}

TEST(LetterCase, CapitalsAreThoseOfTheLanguageOfEachLetter) {
  TTestDoc doc;
  // The runs are French (1036), Turkish (1055) and Greek (1032). The Turkish "i" keeps its dot as
  // a capital. Greek words lose their accents, but "ή" standing alone keeps it, and "Μάιος" gets a
  // diaeresis in its place. The Greek letter within the French run keeps its accent.
  const auto in = [](int32_t language) { return TCharFormat{{cpLanguage, language}}; };
  TDocBuilder(doc).Format(in(1036)).Text(u"é έi ").Format(in(1055)).Text(u"i ").Format(in(1032)).Par(
      u"Καλημέρα, πώς ή Ή ήλιος Μάιος αύριο προϊόν é");
  doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, doc.GetMainTextRange(), lcUpper); });
  EXPECT_EQ(Text(doc), u"É ΈI İ ΚΑΛΗΜΕΡΑ, ΠΩΣ Ή Ή ΗΛΙΟΣ ΜΑΪΟΣ ΑΥΡΙΟ ΠΡΟΪΟΝ É|");
}

TEST(LetterCase, ADutchWordBeginsWithBothLettersOfIJ) {
  TTestDoc doc;
  // In Dutch (1043) "ij" counts as one letter, so a word that begins with it gets two capitals,
  // "IJsland", while other words get one.
  TDocBuilder(doc).Format({{cpLanguage, 1043}}).Par(u"ijs uit ijsland");
  doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, doc.GetMainTextRange(), lcWords); });
  EXPECT_EQ(Text(doc), u"IJs Uit IJsland|");
}

TEST(LetterCase, SignsKeepTheLettersThatTheyAreMadeOf) {
  TTestDoc doc;
  // In a symbol font the code picks a drawing, so "v" and "V" are two different signs. Changing
  // the case of that run would swap the picture, whereas the text on both sides of it must change.
  const auto symbols = static_cast<int32_t>(FontManager->GetRegFont(u"Wingdings", 2)->Handle());
  TDocBuilder(doc).Text(u"thé ").Format({{cpFont, symbols}}).Text(u"v").Format(DefaultCharFormat()).Par(u" vert");
  doc.Do.Run(daChangeCase, [&] { ChangeCase(doc, doc.GetMainTextRange(), lcUpper); });
  EXPECT_EQ(Text(doc), u"THÉ v VERT|");
}

TEST(Typing, EnterSplitsAndControlCodesStayOut) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  // A return with a line feed behind it ends one paragraph, two returns end two, and the codes 1
  // and 0x1E vanish. That gives "a", "b", an empty line and "c".
  doc.Do.TypeText(u"a\r\nb\r\rc\x0001\x001E");
  EXPECT_EQ(Text(doc), u"a|b||c|");
}

TEST(Typing, EnterBeforeASectionBreakBeginsALineThatShows) {
  TTestDoc doc;
  TDocBuilder(doc).SectionBreak(sbNextPage, u"Fin").Par(u"Suite");
  doc.SetCaretAt(0, 3);
  const auto top = [&] {
    // LocatePos fills in the line of the position it is given, so it works on a copy and the caret
    // of the document stays as it was.
    TDocPos caret = doc.Caret;
    doc.LocatePos(caret);
    return doc.Pars[caret.Par]->Lines[caret.Line]->Top;
  };
  // The caret must go down one line of 276 twips with each Enter. In the end the section mark,
  // written as "\3", stands in a paragraph of its own behind the "x", and undoing joins it to
  // "Fin" again.
  for (const int32_t expected : {276, 552}) {
    Type(doc, u"\r");
    EXPECT_EQ(top(), expected);
  }
  Type(doc, u"x");
  EXPECT_EQ(Text(doc), u"Fin||x|\3Suite|");
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"Fin\3Suite|");
}

TEST(Typing, ALineThatLeavesAListBeforeASectionBreakHasNoBullet) {
  TTestDoc doc;
  TDocBuilder(doc).SectionBreak(sbNextPage, u"a").Par(u"Suite");
  doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(doc.NewAutoList()->Handle()));
  doc.SetCaretAt(0, 1);
  // The first Enter adds an item and the second, on the empty item, leaves the list. The
  // paragraphs made by it, up to the one that holds the section mark, must be outside the list
  // too.
  for (const char16_t* typed : {u"\r", u"\r", u"x"}) Type(doc, typed);
  EXPECT_EQ(Text(doc), u"a||x|\3Suite|");
  EXPECT_TRUE(doc.Pars[0]->GetList());
  for (const int par : {1, 2, 3}) EXPECT_FALSE(doc.Pars[par]->GetList());
}

TEST(Typing, EnterTakesTheNextStyleAndEndsAList) {
  TTestDoc doc;
  // The count before a style is added is the index that it will get: "Plain" is at plain and
  // "Title" at plain + 1. NextStyle can therefore point to the former.
  const int plain = doc.Styles.Count();
  doc.Styles.NewStyle()->StoredName = u"Plain";
  TStyle& title = *doc.Styles.NewStyle();
  title.StoredName = u"Title";
  title.NextStyle = plain;
  TAutoList* list = doc.NewAutoList();
  TDocBuilder builder(doc);
  builder.Par(u"Titre", {{ppStyle, plain + 1}});
  builder.Par(u"point", {{ppStyle, plain}, {ppList, static_cast<int32_t>(list->Handle())}});
  doc.SetCaretAt(1, 5);
  Type(doc, u"\r");
  EXPECT_TRUE(doc.Pars[2]->GetList());
  // The second Enter finds an empty item. It takes the item out of the list, and the paragraph
  // that it begins is no item either.
  Type(doc, u"\r");
  EXPECT_FALSE(doc.Pars[2]->GetList());
  EXPECT_FALSE(doc.Pars[3]->GetList());
  doc.SetCaretAt(0, 5);
  Type(doc, u"\r");
  EXPECT_EQ(doc.Pars[0]->Format[ppStyle], plain + 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppStyle], plain);
  doc.UndoAll();
  EXPECT_EQ(Text(doc), u"Titre|point|");
}

TEST(Typing, EnterBeginsAnotherPageOnlyForHeadingsAndWhereTheStyleDoes) {
  // The values are: whether the style itself begins a page, the level, the place of the caret in
  // "bc" and what the new paragraph must have. A break set by hand stays with the first part of
  // body text. A heading split in its middle passes it on, but not one that is left at its end,
  // since text follows there.
  for (const auto& [styled, level, offset, begins] : {std::tuple{0, int{BodyText}, 0, 0},
                                                      {0, BodyText, 1, 0},
                                                      {0, BodyText, 2, 0},
                                                      {1, BodyText, 2, 1},
                                                      {0, 0, 1, 1},
                                                      {0, 0, 2, 0}}) {
    TTestDoc doc;
    const int style = doc.Styles.Count();
    doc.Styles.NewStyle()->ParFormat.Set(ppPageBreakBefore, styled);
    TDocBuilder(doc).Par(u"a").Par(u"bc", {{ppStyle, style}, {ppOutlineLevel, level}, {ppPageBreakBefore, 1}});
    doc.SetCaretAt(1, offset);
    Type(doc, u"\r");
    EXPECT_EQ(doc.Pars[1]->Format[ppPageBreakBefore], 1) << level << offset;
    EXPECT_EQ(doc.Pars[2]->Format[ppPageBreakBefore], begins) << level << offset;
  }
}

TEST(Typing, OnlyTheFirstOfManyLinesBeginsThePage) {
  // Typing "x", "y" and "z" into "bc" gives "bx", "y" and "zc", of which the first begins the
  // page. Three returns in front of the heading give three empty lines, and both the first of them
  // and the heading begin a page.
  for (const auto& [level, offset, text, begins] :
       {std::tuple{int{BodyText}, 1, u"x\ry\rz", std::vector{0, 1, 0, 0}},
        {0, 0, u"\r\r\r", {0, 1, 0, 0, 1}}}) {  // a heading that is pushed down still begins one
    TTestDoc doc;
    TDocBuilder(doc).Par(u"a").Par(u"bc", {{ppPageBreakBefore, 1}, {ppOutlineLevel, level}});
    doc.SetCaretAt(1, offset);
    Type(doc, text);
    std::vector<int32_t> pages;
    for (int par = 0; par < doc.Pars.Count(); par++) pages.push_back(doc.Pars[par]->Format[ppPageBreakBefore]);
    EXPECT_EQ(pages, begins);
    // Undoing brings back the two paragraphs, so that the same place can take the lines in one
    // piece. From the third paragraph on none may begin a page then, not even in the heading.
    doc.UndoAll();
    doc.SetCaretAt(1, 1);
    doc.Do.TypeText(u"x\ry\rz");  // at once
    for (int par = 2; par < doc.Pars.Count(); par++) EXPECT_EQ(doc.Pars[par]->Format[ppPageBreakBefore], 0) << level;
  }
  TTestDoc empty;
  const TParFormat begins{{ppPageBreakBefore, 1}};
  TDocBuilder(empty).Par(u"", begins).Par(u"", begins);
  empty.SetCaretAt(1, 0);
  Type(empty, u"\r");
  EXPECT_EQ(empty.Pars[1]->Format[ppPageBreakBefore], 1);  // an empty page stays one
}

TEST(Typing, TextBehindAHeadingByHandIsNone) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"Titre", {{ppOutlineLevel, 1}});
  doc.SetCaretAt(0, 5);
  // The level is set on the paragraph and not by a style, so there is no next style to turn to.
  // The text typed behind it must fall back to body text all the same.
  Type(doc, u"\rtexte");
  EXPECT_EQ(doc.Pars[0]->Format[ppOutlineLevel], 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
}

// Where the user goes on behind a heading, and nothing becomes one because it stands beside it.
TEST(Typing, OnlyHeadingsAreHeadings) {
  // What is typed replaces the selection, and an "x" follows it to show where the caret went.
  // Enter over "re" leaves nothing of the title behind it, so the new line is text. Enter over "r"
  // alone leaves an "e", which is still a part of the heading, and the line becomes "#xe".
  const struct {
    TFragment Selected;
    std::u16string_view Typed, After;  // headings begin with "#"
  } cases[] = {
      {{{0, 5}, {0, 5}}, u"\r", u"#Titre|x|texte|#Fin|"},
      {{{0, 5}, {0, 5}}, u"\r\f\r", u"#Titre|#\b|x|texte|#Fin|"},
      {{{0, 3}, {0, 5}}, u"\r", u"#Tit|x|texte|#Fin|"},
      {{{0, 3}, {0, 4}}, u"\r", u"#Tit|#xe|texte|#Fin|"},
      {{{1, 0}, {2, 0}}, u"\r", u"#Titre||#xFin|"},
      {{{1, 0}, {2, 0}}, u"", u"#Titre|x|#Fin|"},
      {{{0, 5}, {0, 5}}, u"\r\x0F", u"#Titre|\6x|texte|#Fin|"},
      {{{0, 3}, {0, 3}}, u"\r\x0F", u"#Tit|#\6xre|texte|#Fin|"},
  };
  for (const auto& test : cases) {
    TTestDoc doc;
    const int plain = doc.Styles.Count(), heading = plain + 1;
    doc.Styles.NewStyle();
    // The heading names the plain style as the next one. This is what turns the line begun at the
    // end of "Titre" into text.
    doc.Styles.NewStyle()->NextStyle = plain;
    TDocBuilder builder(doc);
    builder.Par(u"Titre", {{ppStyle, heading}}).Par(u"texte", {{ppStyle, plain}}).Par(u"Fin", {{ppStyle, heading}});
    const std::string before = DumpState(doc);
    doc.Caret = test.Selected.End;
    doc.Selection = TCompoundFragment(test.Selected);
    if (test.Typed == u"\3")
      doc.Do.InsertSectionBreak(sbNextPage);
    else if (!test.Typed.empty())
      doc.Do.TypeText(test.Typed);
    doc.Do.TypeText(u"x");
    std::u16string text;
    // Writes "#" in front of the paragraphs that have the heading style. Ends of paragraphs become
    // "|" afterwards, so the text and the styles are compared in one string.
    for (int par = 0; par < doc.Pars.Count(); par++)
      text += (doc.Pars[par]->Format[ppStyle] == heading ? u"#" : u"") + doc.Pars[par]->GetText();
    std::replace(text.begin(), text.end(), char16_t{scParEnd}, u'|');
    EXPECT_EQ(text, test.After);
    doc.UndoAll();
    EXPECT_EQ(DumpState(doc), before);
  }
}

TEST(Deleting, JoinsParagraphsInTheFormatOfTheFirst) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppAlignment, 1}}).Par(u"def");
  const std::string before = DumpDocument(doc);
  // From behind "a" to in front of "f", across the end of the first paragraph. The two remainders
  // form one paragraph, and its alignment is that of the part in front.
  doc.Do.DeleteText(MakeFragment(0, 1, 1, 2));
  EXPECT_EQ(Text(doc).substr(0, 3), u"af|");
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], 1);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);
}

TEST(Deleting, JoinedTextLooksLikeItsNewParagraphUntilItIsPartedAgain) {
  TTestDoc doc;
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  doc.Styles[doc.Styles.IndexOfId(siHeading1)]->CharFormat[cpBold] = 1;
  TDocBuilder(doc).Par(u"Titre").Par(u"a b c");
  doc.ApplyStyle(doc.GetParRange(0), doc.Styles.IndexOfId(siHeading1));
  doc.ApplyStyle(doc.GetParRange(1), doc.Styles.IndexOfId(siNormal));
  doc.FormatFont(MakeParFragment(1, 2, 3), {{cpBold, 1}});
  const std::string before = DumpDocument(doc);
  // The first range takes a letter on both sides of the paragraph mark, the second the mark alone.
  // The joined text must be bold throughout, as the heading is, and not only at the "b" that was
  // bold before.
  for (const TFragment& range : {MakeFragment(0, 4, 1, 1), MakeFragment(0, 5, 1, 0)}) {
    doc.Do.DeleteText(range);
    EXPECT_EQ(doc.GetCommonCharFormat(doc.GetDocumentRange())[cpBold], 1);
    // Only the first deletion is undone. The second one stays, so that the Enter below parts the
    // paragraphs at the very place where they were joined.
    if (range.End.Offset > 0) doc.Undo();
  }
  doc.Do.TypeText(u"\r");
  // Parted again, the second paragraph is back in its own style with a bold "b". The look that it
  // had as a part of the heading must have left no trace in its letters.
  EXPECT_EQ(DumpDocument(doc), before);
}

TEST(Deleting, ALineThatJoinedAnItemIsOneWhenItIsParted) {
  TTestDoc doc;
  const auto list = static_cast<int32_t>(doc.NewAutoList()->Handle());
  TDocBuilder(doc).Par(u"un", {{ppList, list}}).Par(u"deux");  // Backspace has taken its number away
  // The caret stays where the two lines were joined, so the Enter that follows splits the item
  // between "un" and "deux", and the second half is an item like the first.
  doc.Do.DeleteText(MakeFragment(0, 2, 1, 0));
  doc.Do.TypeText(u"\r");
  EXPECT_EQ(doc.Pars[1]->Format[ppList], list);
}

TEST(Deleting, AnEmptyItemTakesTextInAndLeavesTheRestAsItIs) {
  // Puts an empty item, the given paragraph and a last one into a document, and presses Backspace
  // at the start of the given one. It tells whether the first paragraph is still an item then:
  // body text joins it, but a heading, a table row or a page break takes its place.
  const auto isItemAfter = [](const std::function<void(TDocBuilder&)>& add) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Par(u"", {{ppList, static_cast<int32_t>(doc.NewAutoList()->Handle())}});
    add(builder);
    builder.Par(u"fin");
    doc.SetCaretAt(1, 0);
    doc.Do.DeleteText(MakeFragment(0, 0, 1, 0), dfListFormat | dfFirstOfEmpty);  // Backspace
    return doc.Pars[0]->GetList() != nullptr;
  };
  EXPECT_TRUE(isItemAfter([](TDocBuilder& b) { b.Par(u"texte"); }));
  EXPECT_FALSE(isItemAfter([](TDocBuilder& b) { b.Par(u"Titre", {{ppOutlineLevel, 0}}); }));
  EXPECT_FALSE(isItemAfter([](TDocBuilder& b) { b.Row({u"a", u"b"}); }));
  EXPECT_FALSE(isItemAfter([](TDocBuilder& b) { b.Special(scPageBreak).Par(); }));
}

TEST(Formatting, IndentsKeepTheLeftmostEdge) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"abc", {{ppLeftIndent, 720}});
  doc.Caret = {0, 0};
  // The edge that counts is the leftmost of all lines. It was 720, so a first line hanging by 360
  // moves the indent to 1080, and 1080 - 360 is 720 again. Asking for a left indent of 0 likewise
  // gives 360, which puts the first line at 0.
  doc.Do.FormatParagraphs(TParFormat{{ppFirstIndent, -360}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 1080);
  EXPECT_EQ(doc.Pars[0]->Format[ppFirstIndent], -360);
  doc.Do.FormatParagraphs(TParFormat{{ppLeftIndent, 0}});
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 360);
}

TEST(Formatting, TwoWordsOfOneParagraphAreUndoneAsOne) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un deux trois");
  // Both words lie in one paragraph, which is formatted once. If it were recorded once for each
  // word, a single undo might leave it centred.
  TCompoundFragment words(MakeParFragment(0, 0, 2));
  words.Add(MakeParFragment(0, 8, 13));
  doc.Do.FormatParagraphs(words, TParFormat{{ppAlignment, paCenter}});
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  doc.Undo();
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
}

TEST(Deleting, TheLastParagraphGoesWhole) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"un");
  // The bookmark begins and ends within the paragraph that is deleted. Both of its ends must go
  // along with the text, which is what FindFault looks at, and the undo must bring the paragraph
  // back behind "un".
  const TField* bookmark = builder.Begin(fkBookmark, 0, u"ici");
  builder.Text(u"deux").End(bookmark).Par(u"");
  doc.Do.DeleteText(doc.GetParRange(1), dfTrailingPars);
  EXPECT_EQ(Text(doc), u"un|");
  EXPECT_EQ(FindFault(doc), "");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"un|deux|");
}

TEST(Typing, SymbolsLoseTheirPageBeforeCodesAreLookedFor) {
  TTestDoc doc;
  TDocBuilder(doc).Format({{cpFont, static_cast<int32_t>(FontManager->GetRegFont(u"Wingdings", 2)->Handle())}}).Par();
  doc.SetCaretAt(0, 0);
  // Symbol fonts have their signs at U+F000 and above. Without that page the codes are "A", 1, 0,
  // 0x1D, a tab and a soft hyphen, and the three control codes among them must be dropped as if
  // they had been typed plainly.
  doc.Do.TypeText(u"\uF041\uF001\uF000\uF01D\uF009\uF0AD");
  EXPECT_EQ(Text(doc), u"A\t\u00AD|");
}

TEST(Typing, ASymbolGoesIntoEachSelectedRange) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  doc.Do.TypeText(u"un, deux\rtrois");
  doc.Selection = MakeParFragment(0, 0, 2);
  // Three ranges are selected: "un", "deux" and "rois". The sign replaces each of them, which
  // leaves "§, §" and "t§", and one undo must bring back all three.
  doc.Selection.Gather(MakeParFragment(0, 4, 8));
  doc.Selection.Gather(MakeParFragment(1, 1, 5));
  InsertCharacter(doc, u'§');
  EXPECT_EQ(Text(doc), u"§, §|t§|");
  doc.Undo();
  EXPECT_EQ(Text(doc), u"un, deux|trois|");
}

TEST(Typing, ASymbolIsNoPartOfTheFieldBesideItAndGoesWithItsText) {
  TTestDoc doc;
  TDocBuilder(doc).Field(fkField, ftPage, u"PAGE", u"1").Par();
  doc.SetCaretAt(0, 1);
  // Given a font, the sign goes in as a field. The caret stands at the end of the page number's
  // field, and the dump shows that field closed before the new one begins.
  InsertCharacter(doc, u'§', u"Symbol");
  EXPECT_TRUE(DumpPar(*doc.Pars[0]).starts_with("{field}1{/field}{field}")) << DumpPar(*doc.Pars[0]);
  // The link replaces the selected sign, so the field that held it must go too and not stay behind
  // empty.
  doc.Select(MakeParFragment(0, 1, 2));
  doc.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u"ici");
  EXPECT_TRUE(doc.CollectFields(doc.GetMainTextRange(), fkField, ftSymbol).IsEmpty());
}

TEST(Typing, TextBehindATickedBoxIsNoSymbol) {
  TTestDoc doc;
  const auto font = [](const char16_t* name) {
    return TCharFormat{{cpFont, static_cast<int32_t>(FontManager->GetRegFont(name)->Handle())}};
  };
  TDocBuilder(doc).Text(u"Nom ").Format(font(u"Wingdings")).Text(u"o").Format(font(u"Arial")).Par(u" Particulier");
  doc.Select(MakeParFragment(0, 4, 5));
  // The box drawn by an "o" in Wingdings gives way to a ticked one from another font. What is
  // typed behind it must have the font of "Nom", neither that of the old sign nor that of the new
  // one.
  InsertCharacter(doc, u'☒', u"DejaVu Sans");
  doc.Do.TypeText(u" oui");
  EXPECT_EQ(Text(doc), u"Nom ☒ oui Particulier|");
  EXPECT_EQ(doc.GetCharFormatAt({0, 7})[cpFont], doc.GetCharFormatAt({0, 2})[cpFont]);
}

TEST(Typing, TextBetweenTwoSignsIsTextButALetterInAGreekWordIsGreek) {
  // The letter goes between two signs of the same font. Between two Wingdings pictures it is text
  // and leaves their font. Between "a" and "b" in Symbol, which show as Greek letters, it belongs
  // to the word and keeps the font.
  for (const auto& [name, signs, stays] : {std::tuple(u"Wingdings", u"\u00FCJ", false), {u"Symbol", u"ab", true}}) {
    const auto symbols = static_cast<int32_t>(FontManager->GetRegFont(name, 2)->Handle());
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Text(u"a").Format({{cpFont, symbols}}).Text(signs);
    builder.Format({{cpFont, DefaultCharFormat()[cpFont]}}).Par(u" thé");
    doc.SetCaretAt(0, 2);
    doc.Do.TypeText(u"L");
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(3)[cpFont] == symbols, stays) << stays;
  }
}

TEST(Typing, LinesInThePlaceOfOthersLeaveTheSpaceBehindToTheLast) {
  for (const bool ended : {false, true}) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"a").Par(u"b").Par(u"c", {{ppSpaceAfter, 240}}).Par(u"d", {{ppSpaceAfter, 20}});
    // The selection ends either behind the mark of the third paragraph or in front of it, and the
    // typed text has a closing return in the first case only. Both ways must give the same five
    // paragraphs.
    doc.Selection = ended ? MakeFragment(0, 0, 3, 0) : MakeFragment(0, 0, 2, 1);
    doc.Do.TypeText(ended ? u"1\r\n2\r\n3\r\n4\r\n" : u"1\r\n2\r\n3\r\n4");
    EXPECT_EQ(Text(doc), u"1|2|3|4|d|");
    for (int par = 0; par < 5; par++)
      EXPECT_EQ(std::max(0, doc.Pars[par]->Format[ppSpaceAfter]), par < 3 ? 0 : par == 3 ? 240 : 20) << par << ended;
  }
}

TEST(Typing, ACharacterThatTheFontLacksGetsAnother) {
  constexpr char16_t Snowman = 0x2603;
  const std::vector<TRegFont*> faces = FontManager->GetFontList();
  const auto has = [](const TRegFont* face) { return face->HasCodePoint(Snowman); };
  TTestDoc doc;
  TDocBuilder(doc).Par();
  const int32_t usual = DefaultCharFormat()[cpFont];
  // The rest needs a sign that the usual font lacks and at least one installed font has. Where the
  // machine has no such pair of fonts, there is nothing to test.
  if (has(TRegFont::FromHandle(usual)) || std::none_of(faces.begin(), faces.end(), has)) GTEST_SKIP();
  doc.Do.TypeText(std::u16string{Snowman, u'a'});
  EXPECT_TRUE(has(TRegFont::FromHandle(doc.Pars[0]->GetPlainFormat(1)[cpFont])));
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpFont], usual);

  // But not a letter that only the face's stand-in lacks; and an accent stays with its letter.
  doc.Do.TypeText(u"o\u031Bổt͡ʑ\u20BD");
  for (int i = 2; i < doc.GetParLength(0); i++) EXPECT_EQ(doc.Pars[0]->GetPlainFormat(i)[cpFont], usual) << i;
  doc.SetCaretAt(0, 1);
  // The accent comes right behind the snowman and is drawn on it, so it must have the font found
  // for that sign and not the usual one.
  doc.Do.TypeText(u"\u0331a");
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpFont], doc.Pars[0]->GetPlainFormat(1)[cpFont]);
}

TEST(Typing, ASignStaysInAMissingFontAndNeverTakesOneOfSymbols) {
  constexpr char16_t Ticked = 0x2612;
  const auto handle = [](std::u16string_view name) {
    return static_cast<int32_t>(FontManager->GetRegFont(name)->Handle());
  };
  const int32_t missing = handle(u"Cases Disparues"), symbols = handle(u"Wingdings");
  // A font that is not installed keeps the sign, because nobody can tell here what it contains.
  // With the other two the sign may go to another font, but not to Wingdings, although the line
  // above is written in it.
  for (const int32_t font : {missing, symbols, handle(u"Arial")}) {
    TTestDoc doc;
    TDocBuilder(doc).Format({{cpFont, symbols}}).Par(u"o").Format({{cpFont, font}}).Par(u"o");
    doc.Selection = MakeParFragment(1, 0, 1);
    doc.Do.TypeText(std::u16string{Ticked});
    const int32_t found = doc.Pars[1]->GetPlainFormat(1)[cpFont];
    EXPECT_EQ(found == missing, font == missing);
    EXPECT_NE(found, symbols);
  }
}

TEST(Typing, TextLooksAsItsPlaceHoweverTheCaretCameThere) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"ab ").Format({{cpBold, 1}}).Text(u"gras").Format({{cpBold, 0}}).Par();
  doc.SetCaretAt(0, 7);
  ASSERT_EQ(doc.GetCaretCharFormat()[cpBold], 1);
  doc.Do.Run(daTypeText, [&] {
    // The caret is set directly, after the document has been asked for its format in the bold
    // word. The "x" must look like the plain text at its new place and not like what was found at
    // the old one.
    doc.Caret = {0, 1};
    doc.TypeText(u"x");
  });
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpBold], 0);
  EXPECT_EQ(doc.GetCaretCharFormat()[cpBold], 0);
}

TEST(Typing, TextBehindSeveralSelectedParagraphsLooksLikeThatOfTheFirst) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"ab").Format({{cpSize, 40}}).Par().Par(u"c").Par(u"d");
  doc.Selection = TCompoundFragment(doc.GetParRange(0));
  // The first and the third paragraph are selected. The letter goes to the first and looks like
  // "ab", not like its paragraph mark: the dump shows size 40 at the mark alone.
  doc.Selection.Add(doc.GetParRange(2));
  doc.Do.TypeText(u"x");
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "abx{Size 40}¶");
}

TEST(Typing, TextBesideALoneSignOfASymbolFontIsText) {
  const auto symbols = static_cast<int32_t>(FontManager->GetRegFont(u"Wingdings", 2)->Handle());
  // The digits stand for the letters in order with the paragraph mark last, 1 for the symbol font.
  // Behind the sign, "01000" means that "t" and "u" are text. In place of the sign they are text
  // too, but as large as it was. If the font was chosen by hand, both letters have it and the sign
  // follows them: "01110".
  const struct {
    int32_t From, To;
    bool Chosen;
    const char* Symbols;  // of "a¨" and "tu"
    bool Large;           // as the sign is
  } cases[] = {{2, 2, false, "01000", false},
               {1, 2, false, "0000", true},
               {1, 1, true, "01110", false},
               {1, 1, false, "00010", false}};
  for (const auto& [from, to, chosen, expected, large] : cases) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Text(u"a").Format({{cpFont, symbols}, {cpSize, 44}}).Text(u"\u00A8");
    builder.Format({{cpFont, DefaultCharFormat()[cpFont]}, {cpSize, DefaultCharFormat()[cpSize]}}).Par();
    doc.SetCaretAt(0, from);
    if (from < to) doc.Selection = MakeParFragment(0, from, to);
    if (chosen) {
      TCharFormat format = doc.GetCaretCharFormat();
      format[cpFont] = symbols;
      ChooseNextFormat(doc, format);
    }
    // The letters come one by one, since the second has to find the right font beside the first,
    // which has just been typed.
    for (const std::u16string_view key : {u"t", u"u"}) doc.Do.TypeText(key);
    std::string found;
    for (int32_t at = 1; at <= doc.GetParLength(0); at++)
      found += doc.Pars[0]->GetPlainFormat(at)[cpFont] == symbols ? '1' : '0';
    EXPECT_EQ(found, expected) << from << to << chosen;
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(from + 1)[cpSize] == 44, large) << from << to << chosen;
  }
}

TEST(Typing, TextBehindASignThatNeededAnotherFontHasThatOfTheText) {
  const auto other = static_cast<int32_t>(FontManager->GetRegFont(u"Georgia")->Handle());
  for (const bool chosen : {false, true}) {
    // Without a choice of font, the check mark counts as a sign that had to borrow one, and the
    // "t" behind it has the usual font. Where the user has chosen that font and typed the mark
    // with it, the text goes on in it.
    TTestDoc doc;
    TDocBuilder(doc).Format({{cpFont, other}}).Text(u"\u2713").Format({{cpFont, DefaultCharFormat()[cpFont]}}).Par();
    doc.SetCaretAt(0, 1);
    if (chosen) {
      TCharFormat format = doc.GetCaretCharFormat();
      format[cpFont] = other;
      ChooseNextFormat(doc, format);
      doc.Do.TypeText(u"\u2713");
    }
    doc.Do.TypeText(u"t");
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(doc.Caret.Offset)[cpFont] == other, chosen);
  }
}

TEST(Typing, ASignThatBeginsALineGivesItsFontToNoText) {
  // One font has the symbol charset, 2, and the other has 0, so the charset alone does not tell
  // that a font holds signs.
  for (const auto& [name, charset] : {std::pair(u"Wingdings", 2), std::pair(u"D050000L", 0)}) {
    const auto symbols = static_cast<int32_t>(FontManager->GetRegFont(name, charset)->Handle());
    for (const int selected : {0, 4}) {
      TTestDoc doc;
      TDocBuilder builder(doc);
      builder.Format({{cpFont, symbols}}).Text(u"\u00A8").Format({{cpFont, DefaultCharFormat()[cpFont]}}).Par(u" thé");
      doc.SetCaretAt(0, 0);
      // With 0 the letter goes in front of the sign. With 4 it replaces the sign and the three
      // characters behind it, so the first thing selected is a symbol and still passes on no font.
      if (selected > 0) doc.Selection = MakeParFragment(0, 0, selected);
      doc.Do.TypeText(u"x");
      EXPECT_NE(doc.Pars[0]->GetPlainFormat(1)[cpFont], symbols) << selected;
    }
  }
}

// With or without the space typed, too.
TEST(Deleting, AWordTypedInThePlaceOfAnotherStandsApart) {
  // Each case holds the text, the range deleted, the keys typed and the result. Deleting "fort"
  // leaves one space, and typing "bon" puts back the other. If the space is typed, as behind
  // "gros", there is no second one. An "s" typed where " gais" was joins "ami", because it ends
  // that word and does not begin a new one.
  const std::tuple<const char16_t*, TFragment, const char16_t*, const char16_t*> cases[] = {
      {u"le fort vent", MakeParFragment(0, 3, 7), u"bon", u"le bon vent"},
      {u"le fort vent", MakeParFragment(0, 3, 8), u"bon gros ", u"le bon gros vent"},
      {u"le chat (gris)", MakeParFragment(0, 3, 7), u"chien", u"le chien (gris)"},
      {u"de 20\u00A0€", MakeParFragment(0, 3, 5), u"30", u"de 30\u00A0€"},
      {u"mot(s)", MakeParFragment(0, 4, 5), u"x", u"mot(x)"},
      {u"les ami gais vont", MakeParFragment(0, 7, 12), u"s", u"les amis vont"},
      {u"les ami gais.", MakeParFragment(0, 8, 12), u"s", u"les amis."},
      {u"les amis gais.", MakeParFragment(0, 9, 13), u"vieux", u"les amis vieux."},
      {u"page 5", MakeParFragment(0, 5, 6), u"6", u"page 6"},
      {u"il dit oui encore", MakeParFragment(0, 7, 10), u"\"non\"", u"il dit \"non\" encore"},
      {u"plat du jour", MakeParFragment(0, 0, 4), u"vin (blanc)", u"vin (blanc) du jour"},
      {u"il est.", MakeParFragment(0, 3, 6), u"a", u"il a."},
      {u"par lettre.", MakeParFragment(0, 4, 10), u"e-mail", u"par e-mail."},
      {u"sarl Petit & Fils", MakeParFragment(0, 5, 10), u"Grand", u"sarl Grand & Fils"},
      {u"un\u00A0; deux\u00A0; trois", MakeParFragment(0, 5, 9), u"six", u"un\u00A0; six\u00A0; trois"},
      {u"12 p.", MakeParFragment(0, 3, 4), u"r", u"12 r."},
      {u"les amis gais.", MakeParFragment(0, 9, 14), u"là.", u"les amis là."},
      {u"le fort vent", MakeParFragment(0, 3, 7), u"bon\r", u"le bon\r\nvent"},
  };
  for (const auto& [before, range, typed, after] : cases) {
    TDocEditing doc;
    TDocBuilder(doc).Par(before);
    doc.PaginateAll();
    doc.Do.DeleteText(range, dfSpacesByWord);
    // The keys come one at a time, as the space has to be put back while the word is still being
    // written. What the first key settles may have to be changed by a later one, for instance
    // where "s" or a sign comes first.
    for (const char16_t c : std::u16string_view(typed)) doc.Do.TypeText({&c, 1});
    EXPECT_EQ(doc.GetRangeText(doc.GetDocumentRange()), std::u16string(after) + u"\r\n");
  }
}

TEST(Deleting, AWordTypedInThePlaceOfTheLastOneLooksLikeIt) {
  TDocEditing doc;
  TDocBuilder(doc)
      .Text(u"Tarte")
      .Format({{cpVertPos, vpSuperscript}})
      .Text(u"1")
      .Format({{cpVertPos, vpBaseline}})
      .Par(u" 6 €");
  doc.PaginateAll();
  // The range is "6 €" and leaves the raised "1" as the last figure in front of the caret. The new
  // price must be level with the line, as the old one was, and not raised like the footnote number
  // beside it.
  doc.Do.DeleteText(MakeParFragment(0, 7, 10), dfSpacesByWord);
  for (const char16_t c : std::u16string_view(u"7 €")) doc.Do.TypeText({&c, 1});
  EXPECT_EQ(doc.GetRangeText(doc.GetDocumentRange()), u"Tarte1 7 €\r\n");
  EXPECT_EQ(doc.GetCommonCharFormat(MakeParFragment(0, 6, 10))[cpVertPos], vpBaseline);
}

TEST(Deleting, TakesRowsWholeOrNotAtAll) {
  // In the text, "\4" ends a cell and "\5" a row. The paragraphs are "ab" (0), "c", "d" and the
  // end of their row (1 to 3), an empty one (4), "e" and its row end (5 and 6) and "f" (7). A row
  // goes if the range covers it with its end; if not, its cells are cleared or left as they are.
  const struct {
    TFragment Range;
    const char16_t* Left;
  } cases[] = {
      {MakeFragment(1, 0, 2, 2), u"ab|\4\4\5|e\4\5f|"},    // cells are emptied
      {MakeFragment(1, 1, 2, 0), u"ab|c\4d\4\5|e\4\5f|"},  // the mark of one stays
      {MakeFragment(0, 1, 1, 1), u"ab|c\4d\4\5|e\4\5f|"},  // and no text moves in
      {MakeFragment(0, 0, 3, 1), u"|e\4\5f|"},
      {MakeFragment(4, 0, 4, 1), u"ab|c\4d\4\5e\4\5f|"},  // two tables become one
      {MakeFragment(0, 1, 7, 0), u"af|"},
  };
  for (const auto& c : cases) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"ab").Row({u"c", u"d"}).Par().Row({u"e"}).Par(u"f");
    doc.Do.DeleteText(c.Range);
    EXPECT_EQ(Text(doc), c.Left);
    EXPECT_EQ(FindFault(doc), "");
  }
}

TEST(Deleting, ASectionLeavesTheHeadersThatTheNextOneShowed) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.HeaderFooter(hsHeader, u"premier").HeaderFooter(hsFooter, u"pied").SectionBreak(sbNextPage, u"un");
  std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[1]->HeaderFooters);
  builder.HeaderFooter(hsHeader, u"second").Par(u"deux");
  // Replaces the section mark by a space, which joins the two sections. The second had a header of
  // its own and showed the footer of the first. The joined section must go on showing "second" and
  // "pied", and "premier" goes.
  doc.Do.ReplaceText(MakeFragment(0, 2, 1, 0), u" ", ifCorrects);
  EXPECT_EQ(Text(doc) + Text(doc, stHeadersFooters), u"un deux|pied|second|");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Deleting, TextTypedInThePlaceOfTheLastParagraphIsOneLikeIt) {
  for (const auto& [typed, text] : {std::pair(u"f", u"un\r\nf\r\n"), {u" f", u"un f\r\n"}, {u", f", u"un, f\r\n"}}) {
    TDocEditing doc;
    TDocBuilder builder(doc);
    builder.Par(u"un");
    builder.Par(u"fin", {{ppAlignment, paRight}});
    doc.PaginateAll();
    // The last paragraph goes with its mark, and what is typed next decides what it was. A letter
    // begins a paragraph again, aligned to the right as the old one. A space or a comma goes on
    // behind "un".
    doc.Do.DeleteText(TFragment{{1, 0}, {1, 4}}, dfTrailingPars);
    // The empty range at the caret sets the look of what will be typed. It must outlast the step
    // that brings the paragraph back.
    doc.FormatFont(TFragment{doc.Caret, doc.Caret}, {{cpItalic, 1}});
    doc.Do.TypeText(typed);
    EXPECT_EQ(doc.Pars[doc.Caret.Par]->GetPlainFormat(doc.Caret.Offset)[cpItalic], 1) << "chosen for it";
    EXPECT_EQ(doc.GetRangeText(doc.GetDocumentRange()), text);
    EXPECT_EQ(doc.Pars[doc.Pars.Count() - 1]->Format[ppAlignment], doc.Pars.Count() > 1 ? paRight : paLeft);
  }
}

TEST(Deleting, TextTypedInThePlaceOfTheLastChapterIsText) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"un").Par(u"titre", {{ppOutlineLevel, 0}}).Par(u"fin");
  // Takes the heading and the text below it. The new paragraph stands for both, so it must be body
  // text, though the first one that went was a heading.
  doc.Do.DeleteText(TFragment{{1, 0}, doc.GetParEndPos(2)}, dfTrailingPars);
  doc.Do.TypeText(u"f");
  EXPECT_EQ(Text(doc), u"un|f|");
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
}

TEST(Typing, ABlockBehindAHeadingLeavesItsBreakAlone) {
  TTestDoc doc;
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  TDocBuilder(doc).Text(u"Titre").SectionBreak().Par(u"z");
  doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1));
  doc.SetCaretAt(0, 5);
  TTextBlock block;
  // The block holds nothing but the end of a paragraph. Put behind "Titre", it leaves the section
  // mark in a second paragraph, which must not be a heading just because it was split off from
  // one.
  block.EndPar();
  doc.Do.InsertBlock(block);
  EXPECT_EQ(doc.Pars[0]->Format[ppOutlineLevel], 0);
  EXPECT_EQ(doc.Pars[1]->Format[ppOutlineLevel], BodyText);
}

TEST(Deleting, EverythingLeavesAPlainParagraph) {
  TTestDoc doc;
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  TDocBuilder builder(doc);
  builder.Par(u"a").Text(u"b").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"", {{ppStyle, doc.Styles.IndexOfId(siHeading1)}});
  // The last paragraph is a heading, and its mark is the one that is left. It must return to the
  // normal style, and the floating shape must go with the field that anchors it.
  doc.Do.DeleteText(doc.GetMainTextRange(), dfTrailingPars);
  EXPECT_EQ(Text(doc), u"|");
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siNormal);
  EXPECT_EQ(doc.FieldObjects.Count() + doc.Shapes.Count(), 0);
}

TEST(Deleting, ABlankLineGoesWithoutThePictureBesideIt) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"a").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par().Par(u"b");
  // The anchor stands in the blank line. It is not a part of what the user sees as the line, so it
  // moves to the start of "b", which is then paragraph 1.
  doc.Do.DeleteText(doc.GetParRange(1));
  EXPECT_EQ(Text(doc), u"a|b|");
  ASSERT_EQ(doc.FieldObjects.Count(), 1);
  EXPECT_EQ(doc.GetFieldRange(*doc.FieldObjects[0]).Start, (TDocPos{1, 0}));
}

TEST(Deleting, APictureStaysBesideItsParagraphWhateverBecomesOfTheWords) {
  // Makes a paragraph with a picture anchored between "bcd" and "efg", changes it and counts the
  // pictures left. Removing or replacing its words keeps the picture, with its anchor no further
  // than behind the first letter. Removing the paragraph with its mark takes the picture too.
  const auto check = [](const std::function<void(TTestDoc&)>& change, int pictures) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Par(u"a").Text(u"bcd").FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
    builder.Par(u"efg").Par(u"h");
    change(doc);
    ASSERT_EQ(doc.FieldObjects.Count(), pictures);
    if (pictures == 0) return;
    EXPECT_LE(doc.GetFieldRange(*doc.FieldObjects[0]).Start, (TDocPos{1, 1}));
  };
  check([](TTestDoc& doc) { doc.Do.DeleteText(MakeParFragment(1, 1, 5)); }, 1);
  check([](TTestDoc& doc) { doc.Do.ReplaceText(doc.GetParRange(1), u"x"); }, 1);
  check([](TTestDoc& doc) { doc.Do.DeleteText(doc.GetParRange(1)); }, 0);
}

TEST(Deleting, AnEmptiedLineGoesOnInItsLookUntilItGoesToo) {
  for (const bool lineGoes : {false, true}) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Par(u"a").Format({{cpBold, 1}}).Text(u"b").Format({{cpBold, 0}}).Par().Par(u"d");
    doc.Select(1, 0, 1, 1);
    doc.Do.DeleteText(doc.Selection);
    // With the line gone as well, the caret stands in front of "d", and "c" must look like that
    // plain text. If the line is only emptied, the bold look of "b" waits there for the next
    // letter.
    if (lineGoes) doc.Do.DeleteText(doc.GetParRange(1));
    doc.Do.TypeText(u"c");
    EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpBold], !lineGoes);
  }
}

TEST(Deleting, AllOfTheTextBeginsAnewButAHeaderGoesOnInItsLook) {
  for (const bool inHeader : {false, true}) {
    TTestDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    TDocBuilder(doc).Par(u"a").HeaderFooter(hsHeader, u"b");
    // Moves the caret into the header, so that SelectStory takes the header's text and not the
    // main text. Once emptied, the main text starts plain and to the left, while the header keeps
    // its bold letters and its right alignment.
    if (inHeader) doc.ToggleHeaderFooterEditing();
    doc.SelectStory();
    doc.Do.FormatFont({{cpBold, 1}});
    doc.Do.FormatParagraphs({{ppAlignment, paRight}});
    doc.Do.DeleteText(doc.Selection);
    doc.Do.TypeText(u"c");
    TPar& par = *doc.Pars[doc.Caret.Par];
    EXPECT_EQ(par.GetText().front(), u'c');
    EXPECT_EQ(par.GetPlainFormat(1)[cpBold], inHeader);
    EXPECT_EQ(par.Format[ppAlignment], inHeader ? paRight : paLeft);
  }
}

TEST(Deleting, TheTextAtTheTopOfAColumnLeavesItsLook) {
  TTestDoc doc;
  TDocBuilder(doc).Special(scColumnBreak).Format({{cpBold, 1}}).Text(u"b").Format({{cpBold, 0}}).Par();
  // Selects the letter behind the break. The "c" typed in its place must be bold as the "b" was,
  // though the break, now the nearest sign in front of it, is not.
  doc.Select(0, 1, 0, 2);
  doc.Do.DeleteText(doc.Selection);
  doc.Do.TypeText(u"c");
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(2)[cpBold], 1);
}

TEST(Spacing, FollowsTheLanguage) {
  constexpr int32_t French = 1036, English = 1033;
  const struct {
    int32_t Language;
    std::u16string Text;  // "X" gives way to the next
    const char16_t *Inserted, *Result;
  } cases[] = {
      {French, u"un X deux", u"", u"un deux|"},    {French, u"un X.", u"", u"un.|"},
      {French, u"X deux", u"", u"deux|"},          {French, u"un X : deux", u"", u"un : deux|"},
      {English, u"on X : two", u"", u"on : two|"}, {English, u"End.  X two", u"", u"End.  two|"},
      {French, u"unXdeux", u"et", u"un et deux|"}, {French, u"(X)", u"et", u"(et)|"},
      {French, u"\"X\"", u"et", u"\"et\"|"},       {French, u"l’X", u"eau", u"l’eau|"},
      {French, u"a\tX\tb", u"et", u"a\tet\tb|"},   {French, u"12X", u":30", u"12:30|"},
      {French, u"un X deux", u"→", u"un → deux|"}, {French, u"unX", u" ✓", u"un ✓|"},
      {French, u"un  X  b", u"et", u"un  et  b|"}, {French, u"porte-X", u"clé", u"porte-clé|"},
      {French, u"X-il", u"dit", u"dit-il|"},       {French, u"-X", u"clé", u"- clé|"},
  };
  // This setting belongs to the language and outlives the document, so it is put back at the end;
  // otherwise later tests would see it. The checks in between do not leave the loop, so that line
  // is reached even when one of them fails.
  GetSeamPunctuation(English).TwoSpacesAfterSentence = true;
  for (const auto& c : cases) {
    TTestDoc doc;
    TDocBuilder(doc).Format({{cpLanguage, c.Language}}).Par(c.Text);
    const TFragment range = MakeCharFragment(0, static_cast<int32_t>(c.Text.find(u'X')));
    // An empty text means that "X" is deleted, any other that it is replaced. "un X." without its
    // word closes up to "un.", while French keeps the space in front of the colon. Put in for the
    // "X" of "unXdeux", "et" gets a space on both sides.
    if (*c.Inserted)
      doc.Do.ReplaceText(range, c.Inserted, ifAdjustSpaces);
    else
      doc.Do.DeleteText(range, dfAdjustSpaces);
    EXPECT_EQ(WideToUtf8(Text(doc)), WideToUtf8(c.Result));
  }
  GetSeamPunctuation(English).TwoSpacesAfterSentence = false;
}

TEST(Spacing, LeavesAnswersNumbersAndAddressesAsTheyAre) {
  // Figures that join to one number stay together: "20" and "27" give "2027". So do the parts of a
  // path or an address. A "#" begins a word of its own and gets a space in front of it.
  const struct {
    const char16_t *Text, *Inserted, *Result;  // "[…]" gives way to the next
  } cases[] = {
      {u"Durée : [3] ans", u"……", u"Durée : …… ans|"},
      {u"Durée : [3] ans", u"…", u"Durée : … ans|"},
      {u"le dossier []", u"/home/ben/photos", u"le dossier /home/ben/photos|"},
      {u"le fichier []", u".htaccess", u"le fichier .htaccess|"},
      {u"un []", u", deux", u"un, deux|"},
      {u"Exercice 20[__]", u"27", u"Exercice 2027|"},
      {u"12,[]", u"50", u"12,50|"},
      {u"12[]0", u",5", u"12,50|"},
      {u"12 [345 ]678", u"9", u"12 9 678|"},
      {u"|[__]|__| ans", u"3", u"|3|__| ans|"},
      {u"c=[]", u"d", u"c=d|"},
      {u"c[]", u"= d", u"c = d|"},
      {u"C:\\[]", u"temp", u"C:\\temp|"},
      {u"contact[]", u"@moulin.fr", u"contact@moulin.fr|"},
      {u"un[]", u"#mot", u"un #mot|"},
      {u"http://www.[]", u"moulin.fr", u"http://www.moulin.fr|"},
      {u"www.[]fr", u"moulin.", u"www.moulin.fr|"},
      {u"à a@moulin.fr[]", u"avant lundi", u"à a@moulin.fr avant lundi|"},
      {u"voir []ici", u"www.moulin.fr", u"voir www.moulin.fr ici|"},
      {u"12[ et ]34", u"", u"12 34|"},
      {u"arc-[en]-ciel", u"", u"arc--ciel|"},
      {u"www.[le.]moulin.fr", u"", u"www.moulin.fr|"},
      {u"le fichier [lisez].txt", u"", u"le fichier .txt|"},
  };
  for (const auto& c : cases) {
    TTestDoc doc;
    std::u16string text = c.Text;
    // Both places are found before the brackets are taken out. The closing one counts one less,
    // because the opening one in front of it goes. In "Durée : [3] ans" they are at 8 and 10,
    // which gives the range from 8 to 9 around the "3".
    const auto from = static_cast<int32_t>(text.find(u'[')), to = static_cast<int32_t>(text.find(u']')) - 1;
    std::erase_if(text, [](char16_t sign) { return sign == u'[' || sign == u']'; });
    TDocBuilder(doc).Format({{cpLanguage, 1036}}).Par(text);
    if (*c.Inserted)
      doc.Do.ReplaceText(MakeParFragment(0, from, to), c.Inserted, ifAdjustSpaces);
    else
      doc.Do.DeleteText(MakeParFragment(0, from, to), dfSpacesByWord);
    EXPECT_EQ(WideToUtf8(Text(doc)), WideToUtf8(c.Result));
  }
}

TEST(Spacing, APictureTakesTheSpaceWithItThatPartedItFromTheText) {
  struct TCase {
    const char16_t *Before, *Behind, *Result;
  };
  for (const TCase& c : {TCase{u"un ", u" deux", u"un deux|"}, TCase{u"un ", u".", u"un.|"}, TCase{u"", u" un", u"un|"},
                         TCase{u"un", u"deux", u"undeux|"}, TCase{u"un ", u"deux", u"un deux|"}}) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Text(c.Before);
    // The picture is one sign in the text and stands right behind the first part, so the length of
    // that part is its place. Of two spaces around it one goes, but no space is put in between
    // "un" and "deux" where there was none.
    const auto at = static_cast<int32_t>(std::u16string_view(c.Before).size());
    builder.Shape(300, 300);
    builder.Par(c.Behind);
    doc.Do.DeleteText(MakeCharFragment(0, at), dfSpacesByWord);
    EXPECT_EQ(Text(doc), c.Result);
  }
}

TEST(Spacing, ALineUnderAWordEndsWithIt) {
  for (const int32_t first : {0, 1}) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Format({{cpUnderline, first}}).Text(u"un").Format({{cpUnderline, 1 - first}}).Text(u"trois");
    builder.Format({{cpUnderline, 0}}).Par();
    doc.SetCaretAt(0, 2);
    doc.InsertText(u"deux", {0, 2}, DefaultCharFormat(), ifAdjustSpaces);
    ASSERT_EQ(Text(doc), u"un deux trois|");
    // In "un deux trois" the spaces are the signs 2 and 7, and a plain format is read one place
    // further on. Both spaces are put in beside an underlined word, and neither may carry on its
    // line.
    for (const int32_t blank : {2, 7}) EXPECT_EQ(doc.Pars[0]->GetPlainFormat(blank + 1)[cpUnderline], 0) << first;
  }
}

TEST(Spacing, AWordLeavesOneSpaceInABookmarkToo) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  const TField* mark = builder.Begin(fkBookmark, 0, u"ici");
  builder.Text(u"un X deux").End(mark).Par();
  // The bookmark surrounds the whole text. Its tags must not hide the two spaces around "X" from
  // each other, or both of them would stay.
  doc.Do.DeleteText(MakeCharFragment(0, 3), dfSpacesByWord);
  EXPECT_EQ(Text(doc), u"un deux|");
}

TEST(Spacing, ALinkThatLosesAWordBeginsAndEndsWithWords) {
  struct TCase {
    int32_t From, To;
    const char16_t* Left;
  };
  // Three letters, "a, ", stand in front of the link, so the ranges are its first, second and
  // third word. When an outer word goes, the space beside it within the link goes too, and the
  // spaces outside the link stay.
  for (const auto& [from, to, left] : {TCase{3, 5, u"deux trois"}, {6, 10, u"un trois"}, {11, 16, u"un deux"}}) {
    TTestDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a, {\field{\*\fldinst HYPERLINK "a.fr"}{\fldrslt un deux trois}} fin\par})"));
    doc.Do.DeleteText(MakeParFragment(0, from, to), dfSpacesByWord);
    const TList<TField*> links = doc.CollectFields(doc.GetMainTextRange(), fkField, ftHyperlink);
    ASSERT_EQ(links.Count(), 1);
    EXPECT_EQ(doc.GetText(doc.GetFieldRange(*links[0])), left);
    EXPECT_EQ(Text(doc), u"a, " + std::u16string(left) + u" fin|");
  }
}

TEST(Spacing, MarksAndLinksCountForNoSpaces) {
  for (const int type : {0, int{ftXE}, int{ftHyperlink}}) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    // Puts the text into a bookmark when the type is 0 and into a field of that type otherwise.
    // The mark is returned so that its range can be read after the deletions.
    const auto marked = [&](std::u16string_view text) {
      const TField* mark = builder.Begin(type ? fkField : fkBookmark, type, u"a");
      builder.Text(text).End(mark);
      return mark;
    };
    builder.Text(u"un ");
    marked(u"X");
    builder.Text(u" deuxX");
    const TField* last = marked(u"trois");
    builder.Par();
    doc.Do.DeleteText(MakeCharFragment(0, 3), dfSpacesByWord);
    // By now the text is "un deuxXtrois", and the "X" at 7 parts two words. The space that
    // replaces it must go in front of the mark around "trois" and not into it.
    doc.Do.DeleteText(MakeCharFragment(0, 7), dfAdjustSpaces);
    EXPECT_EQ(Text(doc), u"un deux trois|");
    EXPECT_EQ(doc.GetText(doc.GetFieldRange(*last)), u"trois");
  }
}

TEST(Editing, WordsDeletedAtTheStartOfALineLeaveTheCaretThere) {
  TTestDoc doc;
  std::u16string text;
  for (int i = 0; i < 40; i++) text += u"mots ";
  TDocBuilder(doc).Par(text);
  doc.PaginateAll();
  const int32_t second = doc.Pars[0]->Lines[1]->FirstChar;
  doc.Select(0, second, 0, second + 5);
  doc.Do.DeleteText(doc.Selection, dfAdjustSpaces);
  EXPECT_EQ(doc.Caret, (TDocPos{0, second}));
  // The place at the start of the second line is also the end of the first. The offset alone does
  // not tell them apart, so the line is checked as well.
  EXPECT_EQ(doc.Caret.Line, 1);
}

TEST(Paragraphs, AreSortedInFrontOfTheEndsOfSectionsAndCells) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // Setting ppInTable puts "f" into the cell that "e" closes. Paragraphs are sorted within their
  // section or cell, and the marks "\3" and "\4" stay at the end of it, behind whichever text
  // comes last there.
  builder.Par(u"d").SectionBreak(sbNextPage, u"c").Par(u"f", {{ppInTable, 1}}).Row({u"e"}).Par(u"b").Par(u"a");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"c|d\3e|f\4\5a|b|");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Paragraphs, AreSortedAsTheirLanguageDoes) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // The language is Polish (0x415), in which "ć" is a letter that comes after "c". So "ćma"
  // follows "czas"; with the accent ignored it would stand in front of it.
  for (const char16_t* text : {u"ćma", u"czas", u"ciało"}) builder.Format({{cpLanguage, 0x415}}).Par(text);
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"ciało|czas|ćma|");
}

TEST(Paragraphs, AreSortedByTheirFirstColumn) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // The first column ends at a tab or, as in the next loop, at a line break. It decides before the
  // rest is looked at: "cale" comes before "calé" although "adj." comes before "n. f.".
  for (const char16_t* text : {u"calé\tadj.", u"mur\tn. m.", u"cale\tn. f."}) builder.Par(text);
  for (const char16_t* word : {u"bâcler", u"bac"}) builder.Text(word).Tag(tkChar, scLineBreak).Par(u"v.");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"bac\av.|bâcler\av.|cale\tn. f.|calé\tadj.|mur\tn. m.|");
}

TEST(Paragraphs, AreSortedInFrontOfTheEmptyOnesBehindThem) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"b").Par(u"").Par(u"a").Par(u"").Par(u" ");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  // The empty line between "b" and "a" is sorted and comes first. The two blank ones at the end
  // are not sorted, and stay behind the text in their order.
  EXPECT_EQ(Text(doc), u"|a|b|| |");
}

TEST(Paragraphs, OfAChapterAreSortedWithIt) {
  for (const int first : {0, 1, 2}) {  // its letter and a line of text stay in front
    TTestDoc doc;
    TDocBuilder builder(doc);
    builder.Par(u"M", {{ppOutlineLevel, 0}}).Par(u"texte");
    for (const char16_t* word : {u"mur", u"bac"})
      builder.Par(word, {{ppOutlineLevel, 1}}).Par(u"sens").Par(u"emploi", {{ppOutlineLevel, 2}}).Par(u"exemple");
    builder.Par(u"C", {{ppOutlineLevel, 0}}).Par(u"cale");
    // The selection ends within "bac", whose lines below it are not selected. They go along with
    // it all the same, and the next chapter stays where it is. The three starts differ in whether
    // the letter "M" and the line of text are selected too.
    doc.Select(first, 0, 6, 2);
    doc.Do.SortParagraphs(false);
    EXPECT_EQ(Text(doc), u"M|texte|bac|sens|emploi|exemple|mur|sens|emploi|exemple|C|cale|") << first;
  }
}

TEST(Paragraphs, AreSortedBelowTheirHeading) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"D").Par(u"E", {{ppOutlineLevel, 0}}).Par(u"errer").Par(u"(s')enfaler");
  doc.Select(1, 0, 3, 2);
  // The heading is selected with its lines and stays in front of them in both directions;
  // otherwise they would end up above it.
  for (const bool descending : {false, true}) {
    doc.Do.SortParagraphs(descending);
    EXPECT_EQ(Text(doc), descending ? u"D|E|errer|(s')enfaler|" : u"D|E|(s')enfaler|errer|");
  }
}

TEST(Paragraphs, OfSortedChaptersEachGoOnBeginningAPage) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  for (const char16_t* letter : {u"C", u"A", u"B"})
    builder.Par(letter, {{ppOutlineLevel, 0}, {ppPageBreakBefore, *letter != u'C'}}).Par(u"texte");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"A|texte|B|texte|C|texte|");
  std::string breaks;
  // Before sorting, "C" came first and was the one chapter without a page break. Afterwards "A"
  // comes first and has none, while "B" and "C" do: the break goes with the place, not with the
  // chapter.
  for (const int par : {0, 2, 4}) breaks += std::to_string(doc.Pars[par]->Format[ppPageBreakBefore]);
  EXPECT_EQ(breaks, "011");
}

TEST(Paragraphs, ThatAreSortedLeaveTheEndOfTheirPageBehindThem) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  for (const char16_t* word : {u"b", u"a"}) builder.Par(word, {{ppOutlineLevel, 1}}).Par(u"sens");
  builder.Special(scPageBreak).Par().Par(u"C", {{ppOutlineLevel, 0}});
  // Ends in front of the paragraph that holds the page break. That paragraph lies under "a", the
  // last heading sorted, but it must not move up with "a": the page still has to end behind the
  // whole group.
  doc.Select(0, 0, 3, 2);
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"a|sens|b|sens|\b|C|");
}

TEST(Paragraphs, OfTwoListsThatAreSortedIntoEachOtherCountAsOne) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  for (const auto* words : {u"ac", u"bd"}) {
    TAutoList* list = doc.NewAutoList();
    // The zero marks the place of the number of level 0, so the items read "1.", "2." and so on.
    // With "a" and "c" in one list and "b" and "d" in the other, "d" would be "2." if the lists
    // stayed apart. As one list they reach "4.".
    list->Levels[0].NumberText = {u'\0', u'.'};
    for (int i = 0; i < 2; i++)
      builder.Par(std::u16string(1, words[i]), {{ppList, static_cast<int32_t>(list->Handle())}});
  }
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[3]->GetListNumberText().substr(0, 2), u"4.");
}

TEST(Paragraphs, AreSortedByTheirFurtherColumns) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // In the first column "Petit" and "petit" count as equal, so the second one decides and "Anna"
  // comes first. Numbers there are compared by value and with their sign: -12, -3, 7, 10.
  for (const char16_t* text : {u"Petit\tZoé", u"petit\tAnna", u"U 15\t+7", u"U 15\t-12", u"U 15\t-3", u"U 15\t10"})
    builder.Par(text);
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"petit\tAnna|Petit\tZoé|U 15\t-12|U 15\t-3|U 15\t+7|U 15\t10|");
}

TEST(Paragraphs, AreSortedByTheNumbersInThem) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // A space, breaking or not, may part the thousands, and a comma the decimals: "1 250,5" has the
  // value 1250.5. A hyphen at the start is a minus, but in "2026-9" it parts two numbers, so 9
  // comes before 10 there.
  for (const char16_t* text : {u"page 10", u"1\u00A0250,50 €", u"2026-10", u"12 345,00 €", u"1 250,5 €", u"987,00 €",
                               u"2026-9", u"page 9", u"-3", u"-12,5"})
    builder.Par(text);
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(WideToUtf8(Text(doc)),
            "-12,5|-3|987,00 €|1 250,5 €|1\u00A0250,50 €|2026-9|2026-10|12 345,00 €|page 9|page 10|");
}

TEST(Paragraphs, AreSortedWhateverKeepsTheirWordsTogether) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Text(u"Annexe").Special(scNoBreakSpace).Par(u"3").Par(u"Annexe 1").Par(u"Annexe 4");
  // Signs that keep words together count as the plain space or hyphen they look like, and an
  // optional hyphen counts as nothing. In the result they appear as codes: "\v" for the space,
  // "\f" for the hyphen and "\xF" for the optional one.
  builder.Text(u"An").Special(scOptionalHyphen).Text(u"nexe").Special(scNoBreakSpace).Par(u"2");
  for (const char16_t* end : {u"tard b", u"tard"}) builder.Text(u"couche").Special(scNoBreakHyphen).Par(end);
  builder.Par(u"couche-tard a");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"Annexe 1|An\xFnexe\v2|Annexe\v3|Annexe 4|couche\ftard|couche-tard a|couche\ftard b|");
}

TEST(Paragraphs, AreSortedWhateverSignStandsInFrontOfThem) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Shape(100, 100);
  builder.Par(u" Filet").Par(u"Agneau").Par(u"Chapon");
  doc.SelectStory();
  doc.Do.SortParagraphs(false);
  // The picture and the space behind it do not count, so the paragraph is sorted by "Filet" and
  // comes last. Its text still begins with the sign of the picture, which is why the word is
  // searched for.
  EXPECT_NE(doc.Pars[2]->GetText().find(u"Filet"), std::u16string::npos);
}

TEST(Paragraphs, AreSortedByTheDatesInThem) {
  // The language decides whether the day or the month comes first, and which names of months are
  // known. Of years with two figures, 68 and 69 come before 06. Lines without a year go by month
  // and then day: "15/01" before "3/02". Other figures with a slash go by the first number, as
  // "8,5/10", "9/10" and "10/10" do.
  const struct {
    int32_t Language;
    std::vector<std::u16string> Lines;
    const char* Sorted;
  } cases[] = {
      {0x40C,
       {u"31/01/2003", u"1er mars 1971", u"02/02/1970", u"12 avril 1971, Lyon", u"5/2/1970", u"10.11.12", u"1/2 tarif"},
       "1/2 tarif|10.11.12|02/02/1970|5/2/1970|1er mars 1971|12 avril 1971, Lyon|31/01/2003|"},
      {0x40C, {u"05/07/06", u"12/10/68", u"14/07/69"}, "12/10/68|14/07/69|05/07/06|"},
      {0x40C,
       {u"10 févr. 2027", u"7 avr. 2027", u"3 janv. 2027", u"3-fev-26"},
       "3-fev-26|3 janv. 2027|10 févr. 2027|7 avr. 2027|"},
      {0x40C,
       {u"Mardi 3 février 14 h", u"Lundi 12 janvier 18 h", u"12 janv.", u"20 mars", u"sam. 10/01"},
       "sam. 10/01|12 janv.|Lundi 12 janvier 18 h|Mardi 3 février 14 h|20 mars|"},
      {0x40C, {u"3/02", u"12/01", u"dim. 1/03", u"15/01"}, "12/01|15/01|3/02|dim. 1/03|"},
      {0x40C, {u"12/8", u"11/7", u"13/7", u"14/10"}, "11/7|12/8|13/7|14/10|"},
      {0x40C,
       {u"14 h 30 Judo", u"9 h 30 Gym", u"9 h Yoga", u"14h Foot", u"10 haies"},
       "9 h Yoga|9 h 30 Gym|10 haies|14h Foot|14 h 30 Judo|"},
      {0x40C, {u"10/10", u"8,5/10", u"9/10"}, "8,5/10|9/10|10/10|"},
      {0x40C, {u"06.12.34.56.78", u"02.47.10.11.12"}, "02.47.10.11.12|06.12.34.56.78|"},
      {0x409, {u"12/31/2026", u"1/15/2027", u"2/1/2026"}, "2/1/2026|12/31/2026|1/15/2027|"},
      {0x407, {u"3. Mai 2026", u"1. Juni 2026", u"24.12.2025"}, "24.12.2025|3. Mai 2026|1. Juni 2026|"},
  };
  for (const auto& [language, lines, sorted] : cases) {
    TTestDoc doc;
    TDocBuilder builder(doc);
    for (const std::u16string& line : lines) builder.Format({{cpLanguage, language}}).Par(line);
    doc.SelectStory();
    doc.Do.SortParagraphs(false);
    EXPECT_EQ(WideToUtf8(Text(doc)), sorted);
  }
}

TEST(Paragraphs, WithPicturesAreNoDuplicates) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  for (const bool picture : {false, true, true, false}) {
    if (picture) builder.Shape(300, 300);
    builder.Par(picture ? u"" : u"un");
  }
  doc.SelectStory();
  // Answers the question that sorting asks when it finds the same paragraph twice, so it has to
  // stand before the call. Two paragraphs hold "un" and two hold a picture. One "un" must be
  // selected as the duplicate, and no picture, though neither has any text.
  const TAnswers answers({mrYes});
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(doc.Selection.Count(), 1);
  EXPECT_EQ(doc.GetText(doc.Selection[0]), u"un\r\n");
}

TEST(Paragraphs, AreSortedWithTheItemsBelowThem) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  const auto list = static_cast<int32_t>(doc.NewAutoList()->Handle());
  for (const auto& [text, level] :
       {std::pair(u"seul", 1), {u"tuf", 0}, {u"est", 1}, {u"bel", 2}, {u"aven", 0}, {u"sous", 1}})
    builder.Par(text, {{ppList, list}, {ppListLevel, level}});
  // The selection ends in "aven", and "sous" below it goes along. The items sorted are those of
  // level 0 with what lies under them. "seul" has level 1 but no item above it, so it stays in
  // front.
  doc.Select(0, 0, 4, 2);  // without the last one below
  doc.Do.SortParagraphs(false);
  EXPECT_EQ(Text(doc), u"seul|aven|sous|tuf|est|bel|");
}

TEST(Paragraphs, MoveAsRowsAndWithWhatIsCollapsedUnderThem) {
  TTestDoc doc;
  TDocBuilder(doc)
      .Par(u"a")
      .Par(u"T", {{ppOutlineLevel, 0}, {ppCollapsed, 1}})
      .Par(u"b")
      .Par(u"U", {{ppOutlineLevel, 0}})
      .Row({u"c"})
      .Row({u"d"})
      .Par();
  const TPictureWindow window(doc, 200, 150);
  // Paragraph 4 is the cell of "c", so its whole row changes places with the row of "d". The
  // second move takes the closed heading "T" up with its hidden "b", and the caret goes along to
  // the start of the document.
  doc.SetCaretAt(4, 0);
  doc.Do.MoveParagraphs(false);
  doc.SetCaretAt(1, 0, 0, cfClearSelection);
  doc.Do.MoveParagraphs(true);
  EXPECT_EQ(Text(doc), u"T|b|a|U|d\4\5c\4\5|");
  EXPECT_EQ(doc.Caret, TDocPos());
}

TEST(Paragraphs, TakeAlongWhatTheirHeadingHadToShow) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"a").Par(u"b").Par(u"T", {{ppOutlineLevel, 0}, {ppCollapsed, 1}}).Par(u"c");
  const TPictureWindow window(doc, 200, 150);
  doc.SetCaretAt(2, 0);
  // After the first move "b" stands behind "c" and so under "T" as well. The second move must
  // still take "c" along, as it was what the heading hid, and leave "b" behind.
  for (const std::u16string_view text : {u"a|T|c|b|", u"T|c|a|b|"}) {
    doc.Do.MoveParagraphs(true);
    EXPECT_EQ(Text(doc), text);
  }

  TTestDoc down;
  TDocBuilder(down).Par(u"T", {{ppOutlineLevel, 0}, {ppCollapsed, 1}}).Par(u"c").Par(u"U", {{ppOutlineLevel, 0}});
  TDocBuilder(down).Par(u"d").Par(u"e").Par(u"V", {{ppOutlineLevel, 0}});
  const TPictureWindow shown(down, 200, 150);
  down.SetCaretAt(0, 0);
  // Going down, the pair first passes the heading "U" alone, as its text is in view, and then one
  // line at a time. "c" stays with "T" through all three moves, even when other lines have come
  // under the heading.
  for (const std::u16string_view text : {u"U|T|c|d|e|V|", u"U|d|T|c|e|V|", u"U|d|e|T|c|V|"}) {
    down.Do.MoveParagraphs(false);
    EXPECT_EQ(Text(down), text);
  }
}

TEST(Paragraphs, UndoClosesTheHeadingsThatAnEditHasOpened) {
  TTestDoc doc;
  TDocBuilder(doc)
      .Par(u"a")
      .Par(u"T", {{ppOutlineLevel, 0}, {ppCollapsed, 1}})
      .Par(u"b")
      .Par(u"U", {{ppOutlineLevel, 0}});
  const TPictureWindow window(doc, 200, 150);
  const std::function<void()> edits[] = {
      [&] {
        doc.Do.DeleteText({{0, 1}, {1, 0}});
      },
      [&] { doc.Do.TypeText(u"\r"); },  // behind the hidden text
      [&] {
        doc.Do.FormatParagraphs(doc.GetParRange(3), {{ppOutlineLevel, BodyText}});
      },
  };
  for (const auto& edit : edits) {
    doc.SetCaretAt(1, 1, 0, cfClearSelection);
    edit();
    EXPECT_TRUE(doc.GetCollapsedRanges().empty());
    doc.Undo();
    // The pair gives the first and last hidden paragraph, here "b" at 2 in both places. The edits
    // leave nothing hidden; undoing must hide it again and redoing must show it.
    EXPECT_EQ(doc.GetCollapsedRanges(), (std::vector{std::pair(2, 2)}));
    doc.Redo();
    EXPECT_TRUE(doc.GetCollapsedRanges().empty());
    // Brings back the closed heading, which the next edit in the list needs to begin with.
    doc.Undo();
  }
}

TEST(Paragraphs, FormatsOfHeadingsLeaveWhatIsCollapsedUnderThem) {
  TTestDoc doc;
  TDocBuilder(doc)
      .Par(u"T", {{ppOutlineLevel, 0}, {ppCollapsed, 1}})
      .Par(u"b")
      .Par(u"U", {{ppOutlineLevel, 0}})
      .Par(u"c");
  const TPictureWindow window(doc, 200, 150);
  const auto bold = [&](int par) { return doc.Pars[par]->GetPlainFormat(1)[cpBold] == 1; };
  // Ends within "U", so the selection shows two headings with hidden text between them. That text
  // is not in view and must stay as it is. The second selection reaches into "c", visible text,
  // and then the hidden paragraph between is formatted too.
  doc.Select({{0, 0}, {2, 1}});
  doc.Do.FormatFont({{cpBold, 1}});
  EXPECT_TRUE(bold(0) && !bold(1) && bold(2) && !bold(3));
  doc.Undo();
  doc.Select({{0, 0}, {3, 1}});
  doc.Do.FormatFont({{cpBold, 1}});
  EXPECT_TRUE(bold(0) && bold(1) && bold(2) && bold(3)) << "text was selected too";
  TCompoundFragment headings(doc.GetParRange(0));
  headings.Gather(doc.GetParRange(2));
  // Closes "U" as well, so that both headings hide text when they are selected. Selecting their
  // paragraphs whole opens them, and the "X" typed at both places replaces the headings and leaves
  // "b" and "c".
  doc.ToggleCollapse(2);
  doc.SelectRanges(headings);
  EXPECT_TRUE(doc.GetCollapsedRanges().empty()) << "what is deleted then is seen";
  EXPECT_TRUE(TypeAtAllPlaces(doc, u"X"));
  EXPECT_EQ(Text(doc), u"X|b|X|c|") << "no hidden text lies between headings that a search selects";
}

TEST(Paragraphs, FromOneTableToTheNextGoTogether) {
  for (const bool up : {true, false}) {
    TTestDoc doc;
    TDocBuilder(doc).Row({u"a"}).Row({u"b"}).Par(u"c").Row({u"d"}).Row({u"e"}).Par();
    const TPictureWindow window(doc, 200, 150);
    // From the second row of the first table to the end of the first row of the second: "b", "c"
    // and "d" move as one piece. Upwards they pass the row of "a", downwards that of "e", and the
    // row passed joins the table on the other side.
    doc.Select({{2, 0}, doc.GetParEndPos(6)});
    doc.Do.MoveParagraphs(up);
    EXPECT_EQ(Text(doc), up ? u"b\4\5c|d\4\5a\4\5e\4\5|" : u"a\4\5e\4\5b\4\5c|d\4\5|");
    doc.Undo();
    EXPECT_EQ(Text(doc), u"a\4\5b\4\5c|d\4\5e\4\5|");
  }
}

TEST(Paragraphs, ATableThatMeetsOneInNarrowColumnsHasItsShareOfThem) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a"}).SectionBreak(sbContinuous).Row({u"b"}).Par();
  doc.Sections[1]->Format.ColumnCount = 3;
  for (const int par : {0, 3}) doc.GetTableRow(par)->PreferredWidth = par == 0 ? 2000 : 5000;
  doc.PaginateAll();
  const int32_t column = doc.GetTableRow(3)->CellRight(0);
  doc.SetCaretAt(0, 0);
  doc.Do.MoveParagraphs(false);
  ASSERT_EQ(Text(doc), u"\3a\4\5b\4\5|");
  doc.PaginateAll();
  // The widths 2000 and 5000 are shares, so the row moved in must take 2000/5000 = 2/5 of the
  // width that the row already there has in its column. One twip of rounding is allowed.
  EXPECT_NEAR(doc.GetTableRow(1)->CellRight(0), column * 2 / 5, 1);
  EXPECT_EQ(doc.GetTableRow(3)->CellRight(0), column);
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Paragraphs, ANarrowRowThatStaysBehindGoesOnBeingNarrow) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a"}).Row({u"b"}).SectionBreak(sbNextPage, u"c").Par(u"d").Par();
  doc.PaginateAll();
  for (TTableRow* row : doc.GetTableRows(0)) {
    row->PreferredWidth = FullTableWidth;
    row->TargetWidth = row->AvailableWidth;
  }
  // The first row is half as wide as its width setting says. While the second row stands below it,
  // the table is still full; once that row has moved away, the setting of the one left must become
  // half, or the row would widen.
  doc.GetTableRow(0)->Cells[0].RightEdge /= 2;
  doc.Select({{2, 0}, {4, 1}});
  doc.Do.MoveParagraphs(false);
  ASSERT_FALSE(doc.IsInTable(2));
  EXPECT_EQ(doc.GetTableRow(0)->PreferredWidth, FullTableWidth / 2);
}

TEST(Paragraphs, LeaveTheBreakOfASectionThatOthersBegin) {
  // The section mark stands behind "b", yet it does not belong to it. Moving up, "b" leaves the
  // mark to "a". Moving down, it passes the mark and comes in front of "c" without taking the mark
  // along.
  for (const auto& [up, text] : {std::pair(true, u"b|a\3c|"), {false, u"a\3b|c|"}}) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"a").SectionBreak(sbNextPage, u"b").Par(u"c");
    const TPictureWindow window(doc, 200, 150);
    doc.SetCaretAt(1, 0);
    doc.Do.MoveParagraphs(up);
    EXPECT_EQ(Text(doc), text);
    doc.Undo();
    EXPECT_EQ(Text(doc), u"a|b\3c|");
  }
}

// Nobody sees whether it stands alone, in front of text, or behind it. Capitals are headings.
TEST(Paragraphs, PassABreakLikeAParagraphWhereverItStands) {
  const struct {
    std::u16string_view Text;
    char16_t Moved;
    bool Up;
    std::u16string_view After;
  } moves[] = {{u"ab*cd", u'c', true, u"abc*d"},  {u"ab*cd", u'b', false, u"a*bcd"}, {u"ab*cd", u'c', false, u"ab*dc"},
               {u"ab*cd", u'b', true, u"ba*cd"},  {u"ab*cd", u'd', true, u"ab*dc"},  {u"ab*Td", u'b', false, u"a*Tbd"},
               {u"ab*Td", u'd', true, u"abd*T"},  {u"ab*Td", u'T', true, u"a*Tbd"},  {u"aS*Td", u'T', true, u"aT*Sd"},
               {u"aS*Td", u'S', false, u"aT*Sd"}, {u"ab*Td", u'T', false, u"abd*T"}, {u"a*bc", u'a', false, u"*abc"}};
  for (const char16_t code : {char16_t{scColumnBreak}, char16_t{scPageBreak}}) {
    // The three ways a break can stand. "ab*cd" becomes "a|b|*|c|d|" with the break alone,
    // "a|b|*c|d|" with it in front of text, and "a|b*|c|d|" with it behind text.
    for (const std::u16string_view shape : {u"*|", u"*", u""}) {
      const auto write = [&](std::u16string_view text) {
        std::u16string pars;
        for (const char16_t c : text) {
          if (c != u'*')
            pars += {c, u'|'};
          else if (shape.empty())
            pars.insert(pars.size() - 1, 1, u'*');
          else
            pars += shape;
        }
        return pars;
      };
      for (const auto& [text, moved, up, after] : moves) {
        if (shape.empty() && after[0] == u'*') continue;  // no text is left in front of it
        TTestDoc doc;
        TDocBuilder builder(doc);
        int32_t level = BodyText;
        for (const char16_t c : write(text)) {
          if (c == u'*') {
            // The break is bold and the text is not, so that the check after the move can tell
            // whether the break has kept its own look.
            builder.Format({{cpBold, 1}}).Special(TSpecialChar(code)).Format({{cpBold, 0}});
          } else if (c == u'|') {
            builder.Par(u"", {{ppOutlineLevel, level}});
            level = BodyText;
          } else {
            builder.Text({&c, 1});
            if (c < u'a') level = 0;
          }
        }
        const TPictureWindow window(doc, 200, 150);
        // Looks for the first paragraph with the sign. The loop has no other end, so the sign has
        // to be in the document; the letters differ from each other to make the place certain.
        const auto find = [&](char16_t c) {
          TDocPos pos;
          while (doc.Pars[pos.Par]->GetText().find(c) == std::u16string::npos) pos.Par++;
          pos.Offset = static_cast<int32_t>(doc.Pars[pos.Par]->GetText().find(c));
          return pos;
        };
        const std::u16string before = Text(doc);
        doc.SetCaretAt(find(moved).Par, find(moved).Offset);
        doc.Do.MoveParagraphs(up);
        std::u16string now = Text(doc);
        std::ranges::replace(now, code, u'*');
        EXPECT_EQ(now, write(after)) << char(moved) << (up ? " up" : " down");
        EXPECT_EQ(doc.Caret, find(moved));
        EXPECT_EQ(doc.Pars[find(code).Par]->GetPlainFormat(find(code).Offset + 1)[cpBold], 1) << "the break's look";
        // A move in the other direction must undo the first one by itself. For "ab*cd", "c" goes
        // up past the break to "abc*d" and down again.
        doc.Do.MoveParagraphs(!up);
        EXPECT_EQ(Text(doc), before) << "the other key takes it back";
        doc.UndoAll();
        EXPECT_EQ(Text(doc), before);
      }
    }
  }
}

TEST(Paragraphs, GiveABreakInFrontOfThemNoneOfTheirShading) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"a").Par(u"b", {{ppShading, 0xF0F0E0}});
  doc.SetCaretAt(1, 0);
  doc.Do.InsertSectionBreak(sbContinuous);
  EXPECT_EQ(Text(doc), u"a|\3b|");
  // The break inserted in front of "b" stands in a paragraph of its own. Made from the shaded
  // paragraph, it would show a coloured stripe if it took over the shading.
  EXPECT_EQ(doc.Pars[1]->Format[ppShading], AutoColor);
  EXPECT_EQ(doc.Pars[2]->Format[ppShading], 0xF0F0E0);
}

// The number of the last one takes the colour of the link.
TEST(Paragraphs, AreAllPaintedWhenOneOfThemHasANewNumber) {
  TTestDoc doc;
  const auto list = static_cast<int32_t>(doc.NewAutoList()->Handle());
  TDocBuilder(doc).Row({u"a", u"b"}).Row({u"c", u"d"}).Par(u"e");
  // Paragraphs 3 and 4 are the cells of the second row, and both lie within the selection made
  // below.
  for (const int par : {3, 4}) doc.Pars[par]->Format.Set(ppList, list);
  TPictureWindow window(doc, 200, 150);
  doc.Select(0, 0, 4, 1);
  doc.Repaint();
  doc.Do.InsertHyperlink(u"HYPERLINK \"a.fr\"", u"");
  TBitmap shown;
  // The picture as the edit has left it is copied, because the full repaint that follows draws
  // over it. If the two differ, the edit has left a place unpainted that it changed.
  shown.Assign(&window.Picture);
  doc.Repaint();
  EXPECT_EQ(CountDifferences(shown, window.Picture), 0);
}

TEST(Paragraphs, ComeOutFromUnderAHeadingWhoseLevelTheyTake) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"T", {{ppOutlineLevel, 0}}).Pars(3, u"x");
  const TPictureWindow window(doc, 200, 150);
  doc.ToggleCollapse(0);
  ASSERT_FALSE(doc.Pars[2]->IsPlaced());
  // The paragraph lies hidden under "T". With the same level as "T" it is no longer under it, so
  // it must get a place on the page without anyone opening the heading.
  doc.Do.FormatParagraphs(TCompoundFragment(doc.GetParRange(2)), {{ppOutlineLevel, 0}});
  EXPECT_TRUE(doc.Pars[2]->IsPlaced());
}

TEST(Paragraphs, BeginBehindWhatTheHeadingInFrontOfThemHides) {
  const std::pair<std::function<void(TTestDoc&)>, std::u16string_view> cases[] = {
      {[](TTestDoc& doc) { doc.Do.TypeText(u"\r"); }, u"T|x|y|U|"},
      {[](TTestDoc& doc) { doc.Do.TypeText(u"\r\f\r"); }, u"T|x|\x8|y|U|"},
      {[](TTestDoc& doc) { doc.Do.InsertSectionBreak(sbNextPage); }, u"T|x\3y|U|"},
      {[](TTestDoc& doc) { doc.Do.InsertTable(1, 1); }, u"T|x|y\4\5|U|"},
  };
  for (const auto& [insert, text] : cases) {
    TTestDoc doc;
    TDocBuilder(doc)
        .Format({{cpBold, 1}})
        .Par(u"T", {{ppOutlineLevel, 0}})
        .Format({{cpBold, 0}, {cpVertPos, vpSuperscript}})
        .Text(u"x")
        .Format({{cpVertPos, vpBaseline}})
        .Par()
        .Par(u"U", {{ppOutlineLevel, 0}});
    const TPictureWindow window(doc, 200, 150);
    doc.ToggleCollapse(0);
    // The caret stands at the end of the closed heading. What is put in there must not split "T"
    // from the text that it hides, so it has to come behind the "x".
    doc.SetCaretAt(0, 1);
    insert(doc);
    doc.Do.TypeText(u"y");
    EXPECT_EQ(Text(doc), text);
    for (int par = 1; doc.Pars[par]->GetChar(0) != u'U'; par++) {
      EXPECT_TRUE(doc.Pars[par]->IsPlaced() || doc.IsRowEnd(par));
      for (int32_t at = 1; at <= doc.GetParLength(par); at++)
        EXPECT_EQ(doc.Pars[par]->GetPlainFormat(at)[cpBold], 0) << "it looks like the text, not like the heading";
      // The "x" is raised and its paragraph mark is not. What is typed follows the plain mark, so
      // the raised letter must stay the only one.
      EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpVertPos] == vpSuperscript, doc.Pars[par]->GetChar(0) == u'x');
    }
  }
}

TEST(Paragraphs, LeaveAndRejoinThePagesUnderTheirHeading) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"T", {{ppOutlineLevel, 0}}).Par(u"t", {{ppOutlineLevel, 1}}).Pars(100, u"x");
  const TPictureWindow window(doc, 200, 150);
  doc.SetCaretAt(90, 0);
  doc.ToggleCollapse(1);
  // The inner heading is closed first and the outer one around it, so paragraph 90 is hidden
  // twice. The caret stood there and must come out at the start of the heading. Opening that
  // paragraph again has to undo both, or it would get no page.
  doc.ToggleCollapse(0);
  EXPECT_EQ(doc.PageCount(), 1);
  EXPECT_EQ(doc.Caret, TDocPos());
  EXPECT_TRUE(doc.ExpandCollapsed(doc.GetParRange(90)));
  EXPECT_GT(doc.PageCount(), 1);
}

TEST(Deleting, LeavesTheLastMarkBehindItsPageBreak) {
  TTestDoc doc;
  TDocBuilder(doc).Text(u"a").Special(scPageBreak).Par().Par(u"b");
  doc.PaginateAll();
  doc.Do.DeleteText(MakeFragment(1, 0, 1, 2), dfTrailingPars);
  // The main text now ends with paragraph 0. Its mark stands behind the page break, so the second
  // page must be there although it holds no text.
  ASSERT_EQ(doc.GetStoryEnd(stMainText), 0);
  doc.PaginateAll();
  EXPECT_EQ(doc.PageCount(), 2);
}

TEST(Deleting, LeavesNoHeightsOfWhatIsGone) {
  TBorderSet borders;
  for (TBorder& border : borders.Borders) border = {20, bsSingle, 0, 80};
  const TParFormat framed{{ppBorders, InternBorderSet(borders)}};
  for (const bool header : {false, true}) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"a").Par(u"b", framed).Par(u"c", framed).Par(u"d");
    TDocBuilder b(doc, stHeadersFooters);
    TField* field = doc.Sections[0]->HeaderFooters[hsHeader] = b.Begin(fkHeaderFooter);
    b.Pars(9, u"H").Text(u"I").Special(scParEnd).End(field).Close({});
    const auto pages = [&] {
      doc.PaginateAll();
      return doc.DumpPages();
    };
    const std::string before = pages();
    // The four main paragraphs come first, so the header begins at 4, and the range takes four of
    // its ten lines. In the other case the first of two framed paragraphs goes, and the frame of
    // the second has to close at its top.
    doc.Do.DeleteText(header ? MakeFragment(4, 0, 8, 0) : MakeFragment(1, 0, 2, 0));
    const std::string after = pages();
    EXPECT_NE(after, before);
    // Throws the pages away and wraps everything anew. The quick layout after the deletion must
    // give the same result as this full one, or it has kept a height that no longer holds.
    doc.FreePages();
    doc.RewrapAll();
    EXPECT_EQ(after, pages());
    doc.Undo();
    EXPECT_EQ(pages(), before);
  }
}

TEST(Deleting, CellsAreClearedInFrontOfRowsThatGo) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Par().Row({u"c"}).Par();
  doc.SetCaretAt(0, 1);
  doc.Do.TypeText(u"\r\r\r\r\r");
  // Five returns fill the first cell to paragraphs 0 to 5, so "c" has moved to 9 and its row ends
  // at 10. The first range can only be cleared, as the rest of its row stays, while the second
  // takes a row whole. Both are given in the numbers from before the deletion.
  TCompoundFragment ranges(TFragment{{0, 0}, doc.GetParEndPos(5)});
  ranges.Add(MakeFragment(9, 0, 11, 0));
  ASSERT_EQ(doc.Pars.Count(), 12);
  doc.Do.DeleteText(ranges);
  EXPECT_EQ(FindFault(doc), "");
  EXPECT_EQ(doc.GetParLength(0), 1);
}

TEST(Replacing, ATableGoesOnAsWideAsTheRowsThatAreLeft) {
  TTestDoc doc;
  TRowFormat narrow, wide;
  for (const int32_t edge : {1000, 2000}) narrow.Cells.emplace_back().RightEdge = edge;
  for (const int32_t edge : {1000, 4000}) wide.Cells.emplace_back().RightEdge = edge;
  narrow.PreferredWidth = wide.PreferredWidth = 2205;
  TDocBuilder(doc).Row({u"a", u"b"}, narrow).Row({u"c", u"d"}, wide).Par(u"e");
  doc.PaginateAll();
  ASSERT_EQ(FindFault(doc), "");
  // The range is the row of "c" and "d" with its end, the wider one of the table. The row left
  // over reaches to 2000 and not to 4000, and the table must agree with it afterwards.
  doc.Do.ReplaceText(MakeFragment(3, 0, 6, 0), u"f");
  EXPECT_EQ(FindFault(doc), "");
}

TEST(Typing, FiguresInThePlaceOfRaisedOnesAndBesideThemAreRaised) {
  // "^" stands for a raised sign. A figure in place of a raised one is raised and a letter is not.
  // Behind the raised "7", a comma is raised with the figure that follows it, but level with the
  // line if a space comes next. After the short word "m" the comma and the figure are not raised.
  const struct {
    std::u16string_view Word;
    bool Deletes;
    const char16_t* Typed;
    std::string Levels;
  } cases[] = {{u"Tarte", true, u"3", ".....^"},
               {u"Tarte", true, u"s", "......"},
               {u"Tarte", false, u",3", ".....^^^"},
               {u"Tarte", false, u", 3", ".....^..."},
               {u"m", false, u",3", ".^.."}};
  for (const auto& [word, deletes, typed, levels] : cases) {
    TTestDoc doc;
    TDocBuilder(doc).Text(word).Format({{cpVertPos, vpSuperscript}}).Text(u"7").Format({{cpVertPos, vpBaseline}}).Par();
    const auto place = static_cast<int32_t>(word.size());
    // Behind the raised figure if it stays, and in front of it if it is deleted next.
    doc.SetCaretAt(0, place + !deletes);
    if (deletes) doc.Do.DeleteText(MakeCharFragment(0, place));
    for (const char16_t c : std::u16string_view(typed)) doc.Do.TypeText({&c, 1});
    std::string shown;
    for (int32_t at = 1; at < doc.GetParLength(0); at++)
      shown += doc.Pars[0]->GetPlainFormat(at)[cpVertPos] == vpSuperscript ? '^' : '.';
    EXPECT_EQ(shown, levels) << place << deletes;
  }
}

TEST(Typing, OverParagraphsMakesOneLikeTheFirst) {
  // The ranges begin in "a" and end behind "bc", behind its mark, at the start of "d", or within
  // "bc". In the first three nothing of the heading is left, and the paragraph is body text like
  // the first. In the last, "c" remains, and with it the heading's level.
  for (const auto& [end, level] :
       {std::pair{TDocPos{1, 2}, BodyText}, {{1, 3}, BodyText}, {{2, 0}, BodyText}, {{1, 1}, 0}}) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"a").Par(u"bc", {{ppOutlineLevel, 0}}).Par(u"d");
    TTextBlock word;
    word.Tail.AddText(u"e");
    const std::function<void()> ways[] = {[&] { doc.Do.TypeText(u"e"); }, [&] { doc.Do.InsertBlock(word); }};
    for (const auto& write : ways) {
      doc.Select({{0, 0}, end});
      write();
      EXPECT_EQ(doc.Pars[0]->Format[ppOutlineLevel], level) << end.Par << "," << end.Offset;
      EXPECT_EQ(doc.Pars.Count(), 2);
      doc.Undo();
    }
  }
}

TEST(Typing, OverTheTextBehindABreakLeavesItsMark) {
  TTestDoc doc;
  TDocBuilder b(doc);
  b.Special(scColumnBreak).Text(u"a").Par().Par(u"b");
  // Takes the text behind the column break and the mark of the paragraph. The mark must stay
  // nevertheless; without it "b" would be drawn up to the break.
  doc.Select({{0, 1}, doc.GetParEndPos(0)});
  doc.Do.TypeText(u"c");
  EXPECT_EQ(doc.Pars.Count(), 2);
}

TEST(Typing, WhereParagraphsWereEmptiedLooksLikeTheFirst) {
  for (const bool endSection : {false, true}) {
    TTestDoc doc;
    TDocBuilder(doc).Par(u"ab").Par(u"cd", {{ppAlignment, paRight}}).Par(u"e");
    doc.Caret = {1, 2};
    if (endSection) doc.Do.InsertSectionBreak(sbNextPage);
    // Both texts and the mark between them are selected, so the mark left over is that of the
    // right-aligned paragraph, or the section break behind it. The new text must be aligned to the
    // left as the first paragraph was.
    doc.Select({{0, 0}, {1, 2}});
    doc.Do.DeleteText(doc.Selection[0]);
    doc.Do.TypeText(u"f");
    EXPECT_EQ(doc.Pars[0]->GetText()[0], u'f');
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paLeft);
  }
}

TEST(Deleting, AHeadingThatGoesWithItsTextLeavesNone) {
  for (const int last : {0, 1}) {
    TTestDoc doc;
    doc.EnsureBuiltinStyle(siNormal);
    TDocBuilder(doc).Par(u"ab", {{ppOutlineLevel, 1}}).Par(u"cd").Par(u"e");
    doc.FormatFont(doc.GetParRange(0), {{cpBold, 1}});
    // With 0 the title alone is deleted, and what is typed is a new title, bold as before. With 1
    // the text below goes too, and what is typed stands for both: body text without the bold look.
    doc.Do.DeleteText(TFragment{{0, 0}, {last, 2}}, dfTrailingPars);
    doc.Do.TypeText(u"f");
    EXPECT_EQ(doc.Pars[0]->Format[ppOutlineLevel], last == 0 ? 1 : BodyText) << "its title alone is written anew";
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpBold], last == 0);
  }
}

TEST(Typing, OverTheTextOfAFrameLeavesTheFrame) {
  // Both ends lie behind the end of the row, so the whole one-celled table is selected. Typing
  // over it replaces the text in the cell and leaves the cell around it.
  for (const TDocPos end : {TDocPos{1, 1}, TDocPos{2, 0}}) {
    TTestDoc doc;
    TDocBuilder(doc).Row({u"a"}).Par(u"b");
    doc.Select({{0, 0}, end});
    doc.Do.TypeText(u"c");
    EXPECT_EQ(Text(doc), u"c\4\5b|");
  }
}

TEST(Deleting, TablesThatAreJoinedShareTheirColumns) {
  TTestDoc doc;
  TDocBuilder(doc).Row({u"a", u"b"}).Par().Row({u"c", u"d"}).Par();
  doc.PaginateAll();
  doc.GetTableRow(4)->Cells[0].RightEdge = 1000;
  // Removes the empty line between the tables, which makes them one. The edge of the lower row,
  // put at 1000 to differ from the upper one, must fall in line with that of the first row.
  doc.Do.DeleteText(doc.GetParRange(3));
  EXPECT_EQ(doc.GetTableRow(3)->CellRight(0), doc.GetTableRow(0)->CellRight(0));
  doc.Undo();
  EXPECT_EQ(doc.GetTableRow(3)->CellRight(0), 1000);
}

TEST(Shapes, OneThatJoinsTheTextLeavesTheAnchorOfAnother) {
  TTestDoc doc;
  TDocBuilder text(doc);
  TShape* shapes[2];
  for (TShape*& shape : shapes) shape = text.FloatingShape(900, 900, wkSquare, {0, 0, 900, 900});
  text.Par(u"abc");
  TContent content = doc.Pars[0]->Content;  // pasting may leave one round the other
  // The content begins with start and end of the first shape's anchor, then those of the second.
  // The first end is taken out and put in again behind the other three tags, so the second anchor
  // lies within the first. The assertion makes sure that this nesting is valid before the inner
  // shape joins the text.
  const uint32_t outer = content.ItemAt(TContent::TagUnits).Value;
  content.Delete(TContent::TagUnits, TContent::TagUnits);
  content.InsertTag(3 * TContent::TagUnits, tkFieldEnd, outer);
  doc.SetParContent(0, std::move(content));
  ASSERT_EQ(FindFault(doc), "");
  TShapeProps props = shapes[1]->Props;
  props.WrapKind = wkInline;
  doc.Do.FormatShapes({{shapes[1], props}});
  EXPECT_EQ(FindFault(doc), "");
}

// A line too high for the rest of the page stands two pages further on, behind one that holds the picture alone.
TEST(Shapes, TextThatShrinksComesBackFromBehindThem) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Pars(10, u"Ligne");
  builder.FloatingShape(5000, 7000, wkTopBottom, {0, 0, 5000, 7000});
  builder.Par(u"I");
  doc.PaginateAll();
  // 800 half points are 400 points, or 8000 twips, which is more than the page has left below the
  // ten lines. After the undo the line must be looked for on the first page again, and the two
  // pages behind it must go.
  doc.Do.FormatFont(TCompoundFragment(doc.GetParRange(10)), {{cpSize, 800}});
  doc.PaginateAll();
  ASSERT_EQ(doc.PageCount(), 3);
  doc.Undo();
  doc.PaginateAll();
  EXPECT_EQ(doc.PageCount(), 1);
}

TEST(Repaint, LettersThatAreHigherThanTheirLineShowWhole) {
  TTestDoc doc;
  // Lines of 100 twips are much lower than their letters, so these reach into the lines above and
  // below. What is typed must be painted beyond its own line, and the copy taken before the full
  // repaint shows whether it was.
  const TParFormat tight{{ppLineSpacing, -100}, {ppLineSpacingMultiple, 0}};
  TDocBuilder(doc).Par(u"un", tight).Par(u"deux", tight).Par(u"", tight).Par(u"quatre", tight);
  const TPictureWindow window(doc, 300, 200);
  doc.SetCaretAt(2, 0);
  doc.Repaint();
  Type(doc, u"Été");
  TBitmap shown;
  shown.Assign(&window.Picture);
  doc.Repaint();
  EXPECT_EQ(CountDifferences(shown, window.Picture), 0);
}
