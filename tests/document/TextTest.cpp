/*
 * Checks what the reader and the keyboard make of a paragraph's characters: how special characters
 * are written out in each text form, where words, numbers, paths and sentences begin and end, and
 * what title a text suggests. Each test builds a small document and asks for a position or range
 * by paragraph and offset. The language stored with the characters takes part in several answers,
 * so some tests format the same kind of text differently.
 */
#include <gtest/gtest.h>

#include "document/model/Words.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "document/view/WordSteps.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// The paragraph is alone in a new document, so only its characters and their format can decide
// where the sentence ends.
std::u16string Sentence(std::u16string_view text, int offset, const TCharFormat& format = {}) {
  TDocModel doc;
  TDocBuilder(doc).Format(format).Par(text);
  return doc.GetText(GetSentenceAt(doc, {0, offset}), stPlain);
}

// A story, which begins with the same letters, is none of these flags.
static_assert(!std::is_convertible_v<TStory, TSpanTextFlags> && !std::is_convertible_v<int, TSpanTextFlags>);

}  // namespace

TEST(Text, SpecialCharactersAsTheReaderWantsThem) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Text(u"a^\t")
      .Special(scNoBreakSpace)
      .Special(scNoBreakHyphen)
      .Special(scOptionalHyphen)
      .Special(scLineBreak)
      .Par(u"b");
  const TFragment all = doc.GetDocumentRange();
  EXPECT_EQ(doc.GetRangeText(all), u"a^\t -\r\nb\r\n");
  // Tab, no-break space, line break and paragraph mark each become a space, and the optional
  // hyphen vanishes. In codes the caret itself is doubled, so that it cannot be read as the start
  // of one.
  EXPECT_EQ(doc.GetRangeText(all, stPlain), u"a^  - b ");
  EXPECT_EQ(doc.GetRangeText(all, stCodes), u"a^^^t\u00A0\u2011^lb^p");
  EXPECT_EQ(doc.GetRangeText(all, stNames), u"a^<tabulation> -<saut de ligne>b");
  b.Par(u"c");
  EXPECT_EQ(doc.GetText(doc.GetDocumentRange()), u"a^\t -\r\nb");  // of the first paragraph, without its mark
  b.Note(u"").Note(u"", true).Row({u"d"});
  // The two references read ^f and ^e in codes, and cell ends add nothing; plain text leaves the
  // references out.
  EXPECT_EQ(doc.GetRangeText({{2, 0}, {4, 1}}, stCodes), u"^f^ed");
  EXPECT_EQ(doc.GetText(MakeParFragment(2, 0, 2), stPlain), u"");
}

TEST(Text, PathsOfWindowsAreNoWords) {
  TDocView doc;
  TDocBuilder(doc).Par(u"Dans C:\\Utilisateurs\\Paul, et \\\\serveur\\plans ou a:b");
  // The path runs from 5 to 25 and stops before the comma. The colon in a:b is not enough without
  // a backslash.
  EXPECT_EQ(GetFilePathAt(doc, {0, 12}), (TDocSpan{{0, 5}, 20}));
  EXPECT_EQ(GetFilePathAt(doc, {0, 32}), (TDocSpan{{0, 30}, 15}));
  EXPECT_EQ(GetFilePathAt(doc, {0, 51}).Length, 0);
}

TEST(Text, WordWiseMovement) {
  TDocView doc;
  TDocBuilder(doc).Par(u"un, deux  trois").Par(u"fin");
  const auto next = [&](int offset) { return GetNextWordStart(doc, {0, offset}); };
  const auto previous = [&](int offset) { return GetPrevWordStart(doc, {0, offset}); };
  // The comma is a stop of its own, at 2, but spaces are passed over together with what precedes
  // them. At a paragraph's end the step leads into the next one.
  EXPECT_EQ(next(0), (TDocPos{0, 2}));
  EXPECT_EQ(next(2), (TDocPos{0, 4}));
  EXPECT_EQ(next(5), (TDocPos{0, 10}));
  EXPECT_EQ(next(15), (TDocPos{1, 0}));
  EXPECT_EQ(previous(10), (TDocPos{0, 4}));
  EXPECT_EQ(previous(2), (TDocPos{0, 0}));
  EXPECT_EQ(GetPrevWordStart(doc, {1, 0}), (TDocPos{0, 15}));
  EXPECT_EQ(GetPrevWordStart(doc, {0, 0}), (TDocPos{0, 0}));
  EXPECT_EQ(GetWordAt(doc, {0, 6}), (TDocSpan{{0, 4}, 4}));

  TDocView address;  // is one step
  TDocBuilder(address).Par(u"Sur www.exemple.fr/a ici");
  EXPECT_EQ(GetNextWordStart(address, {0, 4}), (TDocPos{0, 21}));
  for (const int from : {21, 20, 10}) EXPECT_EQ(GetPrevWordStart(address, {0, from}), (TDocPos{0, 4})) << from;

  TDocView value;  // a number is one step
  TDocBuilder(value).Par(u"Hb 12,8 g, 5");
  for (const int from : {3, 5, 6}) EXPECT_EQ(GetNextWordStart(value, {0, from}), (TDocPos{0, 8})) << from;
  for (const int from : {8, 7, 6, 5}) EXPECT_EQ(GetPrevWordStart(value, {0, from}), (TDocPos{0, 3})) << from;
  EXPECT_EQ(GetNextWordStart(value, {0, 8}), (TDocPos{0, 9}));

  // The marks fall at 1, 5, 11 and 15, the separators inside 1 250,00 and 12 000 000. The spaces
  // in 2024 120 and in the groups that begin with 06 and 079 join nothing.
  constexpr std::u16string_view numbers = u"1 250,00 12 000\u00A0000 en 2024 120 ou 06 12 34 ou 079 123 45 67";
  std::u16string within;
  for (int32_t at = 0; at < std::ssize(numbers); at++) within += IsWithinNumber(numbers, at) ? u'^' : u' ';
  EXPECT_EQ(within, u" ^   ^     ^   ^" + std::u16string(within.size() - 16, u' '));
}

TEST(Text, ElidedWordsAreWhole) {
  for (const auto& [language, whole] : {std::pair(0x40C, true), {0x409, false}}) {
    TDocView doc;
    TDocBuilder(doc).Format({{cpLanguage, language}}).Par(u"l’ami dort");
    // Offsets 2 to 5 hold ami. In French the elided article is a word of its own, so ami is whole;
    // in English the apostrophe ties them together.
    EXPECT_EQ(IsWholeWordRange(doc, MakeParFragment(0, 2, 5)), whole) << language;
  }
}

TEST(Text, Sentences) {
  EXPECT_EQ(Sentence(u"Il est là. Elle part !  Où ?", 13), u"Elle part !");
  EXPECT_EQ(Sentence(u"Il est là. Elle part !  Où ?", 2), u"Il est là.");
  // The full stop before a closing quotation mark ends a sentence, but dots followed by a small
  // letter do not. Likewise a number that opens the paragraph stays with its sentence.
  EXPECT_EQ(Sentence(u"Il dit: «Va.» Il part... et revient. Fin", 18), u"Il part... et revient.");
  EXPECT_EQ(Sentence(u"Voir i.e. ici. Fin", 0), u"Voir i.e. ici.");
  EXPECT_EQ(Sentence(u"1. Un début. Suite", 5), u"1. Un début.");
  EXPECT_EQ(Sentence(u"Πώς σας λένε; ναι", 14, {{cpLanguage, 0x408}}), u"ναι");  // a Greek question
  EXPECT_EQ(Sentence(u"Un mot ; un autre", 0), u"Un mot ; un autre");
}

TEST(Text, TitleFromTheFirstSentence) {
  TDocModel doc;
  TDocBuilder(doc).Par().Par(u"Projet: quoi ? Suite");
  // The empty first paragraph is skipped and the question mark dropped. A file name also loses its
  // colon, but keeps the folder and extension it had; an empty document keeps the whole name.
  EXPECT_EQ(doc.MakeTitleFromText(u"/tmp/Doc01.rtf", false), u"/tmp/Projet quoi.rtf");
  EXPECT_EQ(doc.MakeTitleFromText(u"x", true), u"Projet: quoi");
  TDocModel empty;
  EXPECT_EQ(empty.MakeTitleFromText(u"/tmp/Doc01.rtf", false), u"/tmp/Doc01.rtf");
}
