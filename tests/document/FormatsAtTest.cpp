/*
 * Asks the model which format typing at a place would get, and what the paragraphs and characters
 * of a selection have in common. The character before a place normally decides, with exceptions at
 * the top of a column and behind links and notes. Where a selection differs, the common value is
 * Unset. A last test covers the scope that changes state flags for a while, which the link test
 * uses too.
 */
#include <gtest/gtest.h>

#include "document/model/FieldTypes.h"
#include "tests/helpers/DocBuilder.h"

TEST(FormatsAt, TheCharacterBeforeGivesTheFormat) {
  TDocModel doc;
  TDocBuilder(doc).Format({{cpItalic, 1}}).Text(u"ab").Format({{cpBold, 1}}).Par(u"cd");
  // Nothing stands before offset 0, so the first character decides. At 2 the "b" does, which is
  // not bold, although bold begins right there.
  EXPECT_EQ(doc.GetCharFormatAt({0, 0})[cpItalic], 1);
  EXPECT_EQ(doc.GetCharFormatAt({0, 2})[cpBold], 0);
  EXPECT_EQ(doc.GetCharFormatAt({0, 3})[cpBold], 1);
  const TCharFormat common = doc.GetCommonCharFormat(MakeParFragment(0, 1, 4));
  EXPECT_EQ(common[cpBold], Unset);
  EXPECT_EQ(common[cpItalic], 1);
  EXPECT_EQ(doc.GetCommonCharFormat(MakeParFragment(0, 2, 4))[cpBold], 1);
}

TEST(FormatsAt, AtTheTopOfAColumnWhatFollowsGivesTheFormat) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Special(scColumnBreak).Format({{cpBold, 1}}).Par(u"Titre");
  b.Special(scColumnBreak);
  const TField* link = b.Begin(fkField, ftHyperlink);
  b.Format({{cpUnderline, 1}, {cpItalic, 1}}).Text(u"ici").End(link).Format({{cpUnderline, 0}}).Par(u" et");
  // The character before is the column break, which has no say. In the second paragraph the link
  // follows: its italic is taken, its underline is not.
  EXPECT_EQ(doc.GetCharFormatAt({0, 1})[cpBold], 1);
  EXPECT_EQ(doc.GetCharFormatAt({1, 1})[cpItalic], 1);
  EXPECT_EQ(doc.GetCharFormatAt({1, 1})[cpUnderline], 0) << "no part of the link";
}

TEST(FormatsAt, TypingBehindALinkOrNoteDoesNotContinueIt) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Text(u"voir ");
  const TField* link = b.Begin(fkField, ftHyperlink);
  b.Format({{cpUnderline, 1}, {cpColor, 0xFF0000}}).Text(u"ici").End(link);
  b.Format({{cpUnderline, 0}, {cpColor, AutoColor}}).Text(u" et");
  const TField* note = b.Begin(fkNoteRef);
  b.Format({{cpVertPos, vpSuperscript}}).Special(scNoteMark).End(note).Format({{cpVertPos, 0}}).Par();
  EXPECT_EQ(doc.GetCharFormatAt({0, 7})[cpUnderline], 1);
  // The link covers 5 to 8, so offset 8 is right behind it and gets the format of " et".
  EXPECT_EQ(doc.GetCharFormatAt({0, 8})[cpUnderline], 0);
  EXPECT_EQ(doc.GetCharFormatAt({0, 8})[cpColor], AutoColor);
  EXPECT_EQ(doc.GetCharFormatAt({0, 12})[cpVertPos], vpBaseline);
  for (const TVertPos behind : {vpBaseline, vpSuperscript}) {  // an exponent ends at the note or goes on
    TDocModel power;
    TDocBuilder text(power);
    text.Text(u"m").Format({{cpVertPos, vpSuperscript}}).Text(u"2").Note(u"").Format({{cpVertPos, behind}}).Par(u"3");
    EXPECT_EQ(power.GetCharFormatAt({0, 3})[cpVertPos], behind);
  }
  // With this flag the exception is off, and the same offset takes the underline of the link.
  const TFlagScope plain(doc, {sfNoFieldResultFormat});
  EXPECT_EQ(doc.GetCharFormatAt({0, 8})[cpUnderline], 1);
}

TEST(FormatsAt, ParagraphsOfASelection) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Par(u"a", {{ppAlignment, paCenter}, {ppLeftIndent, 720}}).Par(u"b", {{ppLeftIndent, 720}}).Row({u"c"});
  // The selection ends in the second paragraph, so the row doesn't count. The alignments differ
  // and the indents agree.
  const TParFormat common = doc.GetCommonParFormat(MakeFragment(0, 0, 1, 1));
  EXPECT_EQ(common[ppAlignment], Unset);
  EXPECT_EQ(common[ppLeftIndent], 720);
}

TEST(StateFlags, ScopeRestoresWhateverHappenedInside) {
  TDocModel doc;
  doc.StateFlags.set(sfCaretActive);
  {
    const TFlagScope scope(doc, {sfPaintLocked}, {sfCaretActive});
    EXPECT_TRUE(doc.StateFlags[sfPaintLocked]);
    EXPECT_FALSE(doc.StateFlags[sfCaretActive]);
    // The scope goes back to the values it found at its start, whatever was done to its flags
    // inside. Flags that it wasn't given, such as sfPaginated, keep their new value.
    doc.StateFlags.reset(sfPaintLocked);
    doc.StateFlags.set(sfPaginated);
  }
  EXPECT_TRUE(doc.StateFlags[sfCaretActive]);
  EXPECT_TRUE(doc.StateFlags[sfPaginated]);
}
