/*
 * Checks how the content of a paragraph is stored, tidied and addressed, and how a list of
 * paragraphs knows their places. Paragraphs are built by hand or with TDocBuilder and mostly
 * compared as dumps, in which tags stand in braces. Two ways of counting run through the tests:
 * units, of which a tag takes several, and positions, which text and special characters have but
 * formats do not.
 */
#include <gtest/gtest.h>

#include <random>

#include "document/model/FieldTypes.h"
#include "tests/helpers/DocBuilder.h"

TEST(Content, ControlCharactersNeverEnter) {
  TContent content;
  // The literal is split because \x1E followed directly by "b" would be read as one longer number.
  content.AddText(
      u"a\x01\x1E"
      u"b\tc\nd");
  content.AddTag(tkChar, scParEnd);
  // Left are a, b, the tab, c, a space for the line feed, d and the paragraph mark; \x01 and \x1E
  // are dropped.
  EXPECT_EQ(content.Length(), 7);
  TDocModel doc;
  doc.Pars[0]->Content = content;
  EXPECT_EQ(DumpPar(*doc.Pars[0]), "ab{tab}c d¶");
  // Read from the end it is the same.
  int positions = 0;
  // A step back takes one character, even within a run of text, or one tag, so the steps are as
  // many as the positions.
  for (int unit = content.UnitCount(); unit > 0; positions++) unit = content.ItemBefore(unit).Unit;
  EXPECT_EQ(positions, 7);
}

TEST(Par, NormalizeLeavesOnlyWhatHasAnEffect) {
  TDocModel doc;
  TDocBuilder b(doc);
  const TCharFormat bold{{cpBold, 1}}, plain{{cpBold, 0}}, italic{{cpItalic, 1}};
  b.Text(u"a").Format(bold).Format(bold).Text(u"b").Format(plain).Par();
  // Bold goes on and off before any character, which leaves no tag at all.
  b.Format(bold).Format(plain).Par(u"c");
  b.Text(u"a").Format(bold).Format(italic).Format(plain).Par(u"b");
  const TField* link = b.Begin(fkField, ftHyperlink);
  b.Text(u"x").Format(bold).End(link).Par(u"y");  // the end moves in front of the format
  // The field is empty, so both formats, the one before it and the one inside, end up behind it.
  const TField* entry = b.Format(bold).Begin(fkField, ftXE);
  b.Format(italic).End(entry).Par(u"z");
  // The note begins and ends inside the start of the bookmark, but its text lies between their
  // ends: Normalize puts the note outside and the bookmark within it. In the same way the anchor
  // below moves into the header.
  const TField* bookmark = b.Begin(fkBookmark);
  const TField* note = b.Begin(fkNote);
  b.Text(u"n").End(note).End(bookmark).Par();
  const TField* anchor = b.Begin(fkShapeAnchor);
  const TField* header = b.End(anchor).Begin(fkHeaderFooter);
  b.Text(u"h").End(header).Par();
  for (int i = 0; i < doc.Pars.Count(); i++) doc.Pars[i]->Normalize();
  EXPECT_EQ(DumpDocument(doc),
            "a{Bold 1}b{Bold 0}¶\n"
            "c¶\n"
            "a{Italic 1}b¶\n"
            "{field}x{/field}{Bold 1}y¶\n"
            "{field}{/field}{Bold 1}{Italic 1}z¶\n"
            "{note}{bookmark}n{/bookmark}{/note}¶\n"
            "{header/footer}{shape anchor}{/shape anchor}h{/header/footer}¶\n");
}

TEST(Par, PositionsAndPlainText) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Text(u"ab").Format({{cpBold, 1}}).Text(u"c").Special(scTab);
  b.Shape(100, 100);
  b.Par();
  TPar& par = *doc.Pars[0];
  EXPECT_EQ(par.GetText(), (std::u16string{u'a', u'b', u'c', scTab, scShape, scParEnd}));
  for (int i = 0; i < par.Length(); i++) EXPECT_EQ(par.GetChar(i), par.GetText()[static_cast<size_t>(i)]);
  // "ab" takes units 0 and 1 and the tag for bold the next five, so "c" begins at 7.
  EXPECT_EQ(par.CharToUnit(2), 7);  // behind the tag
  // The end of "b" is in front of the tag, so one boundary between characters has two units: 2 as
  // an end and 7 as a beginning.
  EXPECT_EQ(par.CharEndUnit(1), 2);
  // A position behind the last one is taken as the last.
  EXPECT_EQ(par.CharToUnit(par.Length()), par.CharToUnit(par.Length() - 1));
  EXPECT_EQ(par.GetLastChar(), scParEnd);
  // The number is that of the place behind a character: 2 asks for the format of "b" and 3 for
  // that of "c".
  EXPECT_EQ(par.GetPlainFormat(2)[cpBold], 0);
  EXPECT_EQ(par.GetPlainFormat(3)[cpBold], 1);
  EXPECT_TRUE(par.Has(pfInlineShapes));
}

// Makes a thousand random changes to the list and the same ones to a plain vector, then compares
// the two after every step. The seed is fixed, so a failure comes again.
TEST(ParList, KnowsThePlaceOfEachParagraphAfterAnyChange) {
  std::mt19937 random(1);
  const auto number = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
  TDocModel doc;
  TParList pars, aside;
  std::vector<TPar*> expected;
  for (int step = 0; step < 1000; step++) {
    // At most nine are taken at once and `at` may be the end, where the count can only be 0;
    // taking nothing must work too.
    const int at = number(pars.Count() + 1), count = number(std::min(pars.Count() - at, 9) + 1);
    const auto place = expected.begin() + at;
    if (step % 3 == 0) {
      aside = pars.Take(at, count);
      expected.erase(place, place + count);
      for (int i = 0; i < count; i++) EXPECT_EQ(pars.IndexOf(aside[i]), -1);
    } else if (step % 3 == 1) {
      // The pointers are noted first, because `aside` gives its paragraphs away below.
      std::vector<TPar*> back;
      for (int i = 0; i < aside.Count(); i++) back.push_back(aside[i]);
      expected.insert(place, back.begin(), back.end());
      pars.InsertList(at, std::move(aside));
    } else {
      expected.insert(place, pars.Insert(at, std::make_unique<TPar>(doc)));
    }
    ASSERT_EQ(pars.Count(), std::ssize(expected));
    for (int i = 0; i < pars.Count(); i++) {
      ASSERT_EQ(pars[i], expected[static_cast<size_t>(i)]);
      ASSERT_EQ(pars.IndexOf(pars[i]), i);
    }
  }
}
