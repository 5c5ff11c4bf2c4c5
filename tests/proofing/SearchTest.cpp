// Finding and replacing.
#include "formats/paste/Copy.h"
#include "proofing/Search.h"

#include <gtest/gtest.h>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Runs searches and replacements over small documents and compares the text, formats, fields and
// notes that result. Load reads a string that begins with "{" as RTF and anything else as plain
// text; TSearch then collects its matches, which ReplaceAll changes together or Replace one at a
// time. Several tests dump the whole document before and after undoing, so that nothing a
// replacement touches on the way can stay behind. Replacing one by one goes from the last match to
// the first and must give the same as replacing all at once.
void Load(TDoc& doc, const std::string& text) {
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(doc.LoadBytes(text, text.starts_with("{") ? dfRTF : dfTXT));
}

// Reads the main text only, so notes and headers have to be checked in other ways. Paragraphs are
// parted by "\n", and the mark of the last one is cut off.
std::string TextOf(TDoc& doc) {
  std::string text = WideToUtf8(doc.GetRangeText(doc.GetMainTextRange(), stNoBreakSpace));
  std::erase(text, '\r');
  return text.substr(0, text.size() - 1);
}

TEST(Search, ReplacesAllInOneStep) {
  struct TCase {
    const char *Text, *Find, *Replace, *Result;
    int Flags = 0;
  };
  // Unless ffExactMatch is set, a replacement takes over the case of what it replaces: "CHAT"
  // gives "CHIEN". Capitals typed in the replacement are kept, so "Mail" gives "iPad" and
  // "gaspard" gives "Malo". Text just put in is not searched again: "aaa" with "a" to "aa" ends at
  // six letters. Apostrophes follow the style of the text around them. "a\nb" has two marks, so
  // doubling each gives "a\n\nb\n" once TextOf has cut the last.
  const TCase cases[] = {
      {"Chat, chat, CHAT, achat", "chat", "chien", "Chien, chien, CHIEN, achien"},
      {"Le client, le client", "le client", "l'agence Dupont", "L'agence Dupont, l'agence Dupont"},
      {"Mail", "mail", "iPad", "iPad"},
      {"Gaspard, GASPARD, gaspard", "Gaspard", "Malo", "Malo, MALO, Malo"},
      {"Martin, MARTIN", "martin", "Hervé", "Hervé, HERVÉ"},
      {"l'OTAN", "Otan", "Otan", "l'Otan"},
      {"la SNCF", "SNCF", "Société nationale", "la Société nationale"},
      {"en PDF", "pdf", "^& (joint)", "en PDF (joint)"},
      {"Chat, chat, achat, l’chat", "chat", "x", "Chat, x, achat, l’x", ffWholeWord | ffExactMatch},
      {"d’Octave, d’octave", "d'Octave", "de Basile", "de Basile, d’octave", ffExactMatch},
      {"l’un, l'un", "'", "’", "l’un, l’un", ffExactMatch},
      {"l’un, l'un", "’", "-", "l-un, l'un", ffExactMatch},
      {"l’été a été à lui", "L'ÉTÉ a", "Il", "Il été à lui"},
      {"a\n\nb\n\nc", "^p^p", "^p", "a\nb\nc"},
      {"a \t b!", "^w", "^s", "a\u00A0b!"},
      {"à 8,50\u00A0€, 8,50 €", "8,50 €", "9,20 €", "à 9,20\u00A0€, 9,20 €"},
      {"8,50\u00A0€", "\u00A0€", " €", "8,50 €"},
      {"l’eau, l'eau", "l'eau", "l'eau d'ici", "l’eau d’ici, l'eau d'ici"},
      {"l’eau, le client", "le client", "l'agence", "l’eau, l’agence"},
      {"l'eau, le client", "le client", "l'agence", "l'eau, l'agence"},
      {"l’eau, le ami", "le ([ae])", "l'\\1", "l’eau, l’ami", ffWildcards},
      {"l’eau, un mot", "mot", "'mot'", "l’eau, un 'mot'"},
      {"ΚΑΛΌΣ, καλός", "καλός", "ναι", "ΝΑΙ, ναι"},
      {"cou\u00ADpure", "coupure", "[^&]", "[coupure]"},
      {"aaa", "a", "aa", "aaaaaa"},
      {"un, deux", ",", "", "un deux"},
      {"Dupont Jean\nMartin Eve", "(<*>) (<*>)", "\\2 \\1", "Jean Dupont\nEve Martin", ffWildcards},
      {"1 22 333 a?", "[0-9]{2,}", "n", "1 n n a?", ffWildcards},
      {"AbC", "[A-Z]", "x", "xxx", ffWildcards},
      {"AbC", "[A-Z]", "x", "xbx", ffWildcards | ffExactMatch},
      {"n° 12, nº 12", "n° 12", "x", "x, x"},
      {"(a) et (b)\n(c", "\\(*\\)", "-", "- et -\n(c", ffWildcards},
      {"e\u0301t\u00E9, ete\u0301, ete", "\u00E9t\u00E9", "x", "x, ete\u0301, ete"},
      {"un \u00E9t\u00E9 e", "e\u0301", "x", "un xtx e", ffExactMatch},
      {"a\nb", "^p", "^&^p", "a\n\nb\n"},
      {"a\nb", "b^p", "^&^&", "a\nb\nb"},
      {"a\nb", "b^p", "c^p", "a\nc"},
      {"a\nb", "(b^p)", "\\1", "a\nb", ffWildcards},
      {"a\n\n\n", "^p^p", "^p", "a\n"},
  };
  for (const TCase& test : cases) {
    SCOPED_TRACE(test.Find);
    TDoc doc;
    Load(doc, test.Text);
    const std::string before = DumpDocument(doc);
    TSearch(doc, {Utf8ToWide(test.Find)}, test.Flags).ReplaceAll({Utf8ToWide(test.Replace)});
    EXPECT_EQ(TextOf(doc), test.Result);
    doc.Undo();
    // One undo has to bring back everything, formats included, however many places were replaced.
    EXPECT_EQ(DumpDocument(doc), before);
  }
}

TEST(Search, LettersInThePlaceOfASignAreLetters) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}}\f0 vin {\f1 T} rouge\par})"));
  // The "T" in Wingdings is searched as the sign that it shows, not as a letter. If the new
  // letters kept that font, they would be shown as signs too.
  TSearch(doc, {u"\u2744"}, 0).ReplaceAll({u"SO2"});
  TPar& par = *doc.Pars[0];
  EXPECT_EQ(par.GetText(), u"vin SO2 rouge\x2");
  // GetPlainFormat is asked with the position behind a character: 6 is the "O" of "SO2", 1 the "v"
  // of "vin".
  EXPECT_EQ(par.GetPlainFormat(6)[cpFont], par.GetPlainFormat(1)[cpFont]);
}

TEST(Search, TheParagraphBehindAReplacedOneKeepsItsStyle) {
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"^p^p", u"^p"}, {u"Un^p^p", u"Un^p"}, {u"Un^p", u"Deux^p"}, {u"^p^pDeux", u"^pDeux"}};
  for (const auto& [find, replacement] : cases) {
    SCOPED_TRACE(WideToUtf8(find));
    TDoc doc;
    Load(doc, "{\\rtf1{\\stylesheet{Normal;}{\\s1 Titre 1;}}Un\\par\\par\\s1\\qc Deux\\par\\pard trois}");
    const TParFormat title = doc.Pars[2]->Format;
    TSearch(doc, {find}, 0).ReplaceAll({replacement});
    // Counted from the end, because three of the four replacements take a paragraph away: "Deux"
    // is always the last but one, "trois" the last.
    const int last = doc.GetStoryEnd(stMainText);
    EXPECT_EQ(doc.Pars[last - 1]->Format, title);
    EXPECT_NE(doc.Pars[last]->Format, title);
  }
}

TEST(Search, QuotesOfTheTextKeepTheirStyle) {
  const std::string text =
      R"({\rtf1{\stylesheet{Normal;}{\s1 Titre 1;}}{\header Nom {\field{\*\fldinst STYLEREF 1}{\fldrslt Classe A}}\par})"
      R"({\field{\*\fldinst TOC}{\fldrslt Classe A\par}}Classe A\par voir {\field{\*\fldinst REF a}{\fldrslt Classe A}}})";
  // Empty words with a style only give the style, and so change one place. "Groupe" changes the
  // words in all four, but even then only the real heading takes the style; the table of contents,
  // the reference and the header merely quote it.
  for (const char16_t* words : {u"", u"Groupe"}) {
    TDoc doc;
    Load(doc, text);
    TSearch search(doc, {u"Classe"}, 0, TSearch::AtOnce, TSearch::WithHeaders);
    EXPECT_EQ(search.Count(), 4);
    EXPECT_EQ(search.ReplaceAll({words, {}, {}, u"Titre 1"}), *words ? 4 : 1);
    EXPECT_EQ(search.Count(), *words ? 4 : 1);
    std::string styled;
    for (int par = 0; par < doc.Pars.Count(); par++)
      styled += doc.Pars[par]->Format[ppStyle] == doc.Styles.FindStyle(u"Titre 1") ? "x" : "-";
    // The paragraphs are the table of contents, the heading, the reference and the header, in this
    // order.
    EXPECT_EQ(styled, "-x--") << WideToUtf8(words);
  }
  TDoc doc;  // unless nothing else is found
  Load(doc, text);
  TSearch table(doc, {u"Classe"}, 0);
  // Only the match in the table of contents is left, and with no other place to take the style, it
  // goes there.
  table.Keep({0});
  EXPECT_EQ(table.ReplaceAll({u"", {}, {}, u"Titre 1"}), 1);
  EXPECT_EQ(doc.Pars[0]->Format[ppStyle], doc.Styles.FindStyle(u"Titre 1"));
}

TEST(Search, WhatIsReplacedStaysALinkAndABookmark) {
  TDoc doc;
  Load(
      doc,
      R"({\rtf1{\*\bkmkstart a}Definitions{\*\bkmkend a}\par{\field{\*\fldinst HYPERLINK "f.fr"}{\fldrslt definitions}}})");
  TSearch(doc, {u"definitions"}, 0).ReplaceAll({u"définitions"});
  EXPECT_EQ(TextOf(doc), "Définitions\ndéfinitions");
  ASSERT_TRUE(doc.FindBookmark(u"a"));
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*doc.FindBookmark(u"a"))), u"Définitions");
  EXPECT_TRUE(doc.FindFieldOfType({1, 10}, ftHyperlink));

  TDoc recipe;  // and an entry of the index, by its new name
  Load(recipe, R"({\rtf1{\xe{riz}}riz, farine {\xe{bl\'e9:tendre}}{\*\bkmkstart b}{\*\bkmkend b}de bl\'e9})");
  // A bare colon would part the entry into two levels, so the one in the new name has to be
  // escaped.
  TSearch(recipe, {u"riz"}, 0).ReplaceAll({u"orge: perl\u00E9"});
  // The second entry and the empty bookmark lie within the match. The new text says nothing of
  // "blé", so the entry keeps its name, and neither of them may go with the words.
  TSearch(recipe, {u"farine de blé"}, 0).ReplaceAll({u"semoule"});
  ASSERT_EQ(recipe.GetIndexEntries().Count(), 2);
  EXPECT_EQ(ParseXEField(recipe.GetIndexEntries()[0]->Code).Text, u"orge\\: perl\u00E9");
  EXPECT_EQ(ParseXEField(recipe.GetIndexEntries()[1]->Code).Text, u"blé:tendre");
  EXPECT_TRUE(recipe.FindBookmark(u"b"));

  TDoc manual;  // a reference goes on following its text, but a title would bring the old name back
  Load(manual,
       R"({\rtf1 Aster {\field{\*\fldinst REF x}{\fldrslt Aster}} {\field{\*\fldinst TITLE}{\fldrslt Aster}}})");
  TSearch(manual, {u"Aster"}, 0).ReplaceAll({u"Vega"});
  // The reference must not be locked to hold the new name, since its source is renamed as well.
  EXPECT_EQ(manual.FindFieldOfType({0, 7}, ftRef)->Flags & ffLocked, 0);
  EXPECT_FALSE(manual.FindFieldOfType({0, 13}, ftTitle));

  TDoc below;  // who says something else in its place wants no reference
  Load(below, R"({\rtf1 voir {\field{\*\fldinst REF f}{\fldrslt Figure 7}}})");
  TSearch(below, {u"voir Figure 7"}, 0).ReplaceAll({u"voir plus bas"});
  EXPECT_EQ(TextOf(below), "voir plus bas");
  EXPECT_FALSE(below.FindMarkOfKind({0, 8}, fkField));

  TDoc figures;  // what stays of a match leaves the fields alone that begin or end in it
  Load(
      figures,
      R"({\rtf1 Figure {\field{\*\fldinst SEQ Figure}{\fldrslt 48}}, voir {\field{\*\fldinst REF f}{\fldrslt Figure 7}}})");
  TSearch(figures, {u"Figure 48"}, 0).ReplaceAll({u"Figure 921"});
  TSearch(figures, {u"voir Figure"}, 0).ReplaceAll({u"cf. Figure"});
  EXPECT_EQ(TextOf(figures), "Figure 921, cf. Figure 7");
  // Gives the result of the field at an offset of the first paragraph, or an empty text where
  // there is none.
  const auto resultAt = [&](int32_t offset) {
    TField* field = figures.FindMarkOfKind({0, offset}, fkField);
    return field ? figures.GetText(figures.GetFieldRange(*field)) : u"";
  };
  // In "Figure 921, cf. Figure 7" the number begins at 7 and the reference at 16. Both matches cut
  // across a field's edge, yet the number's field grows to three digits and the reference keeps
  // its full result.
  EXPECT_EQ(resultAt(7), u"921");
  EXPECT_EQ(resultAt(16), u"Figure 7");

  TDoc captions;  // the same figure from another place is no number of the caption
  Load(captions, R"({\rtf1 Figure {\field{\*\fldinst SEQ Figure}{\fldrslt 4}} : s 4})");
  // Group 1 is the digit inside the field, group 2 the typed one. The typed digit comes first in
  // the new text, so offset 7 must not be in a field although the digits are alike.
  TSearch(captions, {u"Figure ([0-9]) : s ([0-9])"}, ffWildcards).ReplaceAll({u"Figure \\2.\\1 : s"});
  EXPECT_EQ(TextOf(captions), "Figure 4.4 : s");
  EXPECT_FALSE(captions.FindMarkOfKind({0, 7}, fkField));

  TDoc names;  // words that are added look like the others, and belong to the link or entry
  Load(names, R"({\rtf1{\b\fs40 Titre}\par {\xe{Aubert}}Aubert {\field{\*\fldinst HYPERLINK "f.fr"}{\fldrslt le site}})"
              R"( {\field{\*\fldinst SEQ Figure}{\fldrslt 4}}})");
  for (const auto& [from, to] : {std::pair(u"Aubert", u"Aubert-Roy"), {u"le site", u"le site web"}, {u" 4", u" 4 bis"}})
    TSearch(names, {from}, 0).ReplaceAll({to});
  EXPECT_EQ(TextOf(names), "Titre\nAubert-Roy le site web 4 bis");
  // 24 is the size RTF starts with; the 40 of the title must not spread to the words added in the
  // next paragraph.
  EXPECT_EQ(names.GetCommonCharFormat(names.GetParRange(1))[cpSize], 24);
  EXPECT_EQ(ParseXEField(names.GetIndexEntries()[0]->Code).Text, u"Aubert-Roy");
  // 21 is the last letter of "web", so the link has grown over the added word.
  EXPECT_TRUE(names.FindFieldOfType({1, 21}, ftHyperlink));
}

TEST(Search, TheNumberOfAnItemGoesWithAllOfItsText) {
  TDoc doc;
  Load(doc, R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
            R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1\fs20 un\par deux trois\par})");
  TSearchCriteria big;
  big.CharFormat[cpSize] = 40;
  // Without text the criteria give only their format. "un" is all of its item, "deux" only a part
  // of its own.
  for (const char16_t* text : {u"un", u"deux"}) TSearch(doc, {text}, 0).ReplaceAll(big);
  // 3 and 11 are the positions behind the paragraph marks, whose format the item's number follows.
  // The first mark grows with its text, the second stays at 20.
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(3)[cpSize], 40);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(11)[cpSize], 20);
}

// The letters of a symbol font are seen as signs, and found as such, or by their font.
TEST(Search, SignsAreNoLetters) {
  TDoc doc;
  Load(doc, R"({\rtf1{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}}\f0 n {\f1 n} son{\f1 n}})");
  // Counts matches, if a font is named only those set in it. The font is compared by its handle,
  // which is what cpFont holds.
  const auto count = [&](const char16_t* text, int flags = 0, const char16_t* font = nullptr) {
    TSearchCriteria criteria{text};
    if (font) criteria.CharFormat[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(font)->Handle());
    return TSearch(doc, criteria, flags).Count();
  };
  // The text is searched as "n ■ son■". So "n" is found twice, [a-z] finds n, s, o and n, and
  // "son" is a whole word although a sign follows it at once. Only by naming the font are the two
  // signs found as "n".
  EXPECT_EQ(count(u"n"), 2);
  EXPECT_EQ(count(u"[a-z]", ffWildcards), 4);
  EXPECT_EQ(count(u"son", ffWholeWord), 1);
  EXPECT_EQ(count(u"n ? s", ffWildcards), 1);
  EXPECT_EQ(count(u"■"), 2);
  EXPECT_EQ(count(u"n", 0, u"Wingdings"), 2);
}

TEST(Search, EntriesOfTheIndexFollowTheNamesThatTheySay) {
  // An entry changes only if it belongs to the replaced words and says them. Each level follows
  // its own part of a name: "Koval:Jan" with "Jan Koval" to "Jan de la Tour" becomes "de la
  // Tour:Jan". An article is left out, so "l’essai" gives "essai". "noms:Paul" does not say the
  // name, and the entry of Anna Koval lies outside the match for Jan, so both stay.
  const struct {
    const char* Text;
    const char16_t *Find, *Replace;
    const char* Entries;
  } cases[] = {
      {R"(Anne {\xe{Dupont:Anne}}Dupont, {\xe{noms:Paul}}Dupont)", u"dupont", u"Durand", "Durand:Anne|noms:Paul|"},
      {R"({\xe{Koval:Jan}}Jan Koval, {\xe{Koval}}Koval)", u"Koval", u"Kowal", "Kowal:Jan|Kowal|"},
      {R"({\xe{Koval, Jan}}Jan Koval, {\xe{Koval}}Jan M. Koval)", u"Koval", u"Kowal", "Kowal, Jan|Kowal|"},
      {R"({\xe{Koval}}Jan Maria Koval, Jan Koval{\xe{Koval:Jan}})", u"Koval", u"Kowal", "Kowal|Kowal:Jan|"},
      {R"(la {\xe{preuve}}preuve)", u"la preuve", u"l’essai", "essai|"},
      {R"({\xe{eau}}l'eau)", u"l'eau", u"le vin", "vin|"},
      {R"({\xe{Koval:Jan}}Jan Koval)", u"Jan Koval", u"Jean-Baptiste Kowalczyk", "Kowalczyk:Jean-Baptiste|"},
      {R"({\xe{Koval:Jan}}Jan Koval)", u"Jan Koval", u"Jan de la Tour", "de la Tour:Jan|"},
      {R"({\xe{Koval:Jan}}Jan Koval)", u"Jan Koval", u"Koval Jan", "Koval:Jan|"},
      {R"({\xe{Koval:Jan Jan}}Jan Jan Koval)", u"Jan Jan Koval", u"Jean Koval", "Koval:Jean|"},
      {R"({\xe{Koval:Anna}}Anna Koval et Jan Koval)", u"Jan Koval", u"Jan Kowal", "Koval:Anna|"},
  };
  for (const auto& [text, find, replacement, expected] : cases) {
    SCOPED_TRACE(std::string(text) + " " + WideToUtf8(replacement));
    TDoc doc;
    Load(doc, std::string("{\\rtf1 ") + text + "}");
    const std::string before = DumpDocument(doc);
    TSearch(doc, {find}, 0).ReplaceAll({replacement});
    std::u16string entries;
    for (const TField* entry : doc.GetIndexEntries()) entries += ParseXEField(entry->Code).Text + u"|";
    EXPECT_EQ(WideToUtf8(entries), expected);
    doc.UndoAll();
    EXPECT_EQ(DumpDocument(doc), before);
  }
}

TEST(Search, AnIndexedWordTakesItsEntryBehindABreak) {
  for (const char16_t* replacement : {u"^p^&", u"^m^&", u"^n^&", u"^m^&^m"}) {
    TDoc doc;
    Load(doc, R"({\rtf1 Un\par{\xe{Riz}}Riz au lait, du {\xe{Riz}}riz})");
    TSearch(doc, {u"riz"}, 0).ReplaceAll({replacement});
    // "iz" at 1 means that the entry stands right before the "R" or "r". Left in front of the
    // break, it would point to the end of the page or paragraph before.
    for (const TField* entry : doc.GetIndexEntries())
      EXPECT_TRUE(doc.GetText({entry->Start, doc.GetParEndPos(entry->Start.Par)}).find(u"iz") == 1);
  }
}

TEST(Search, WhatWasFoundKeepsItsNotesAndFormats) {
  TDoc doc;
  Load(doc, R"({\rtf1 un {\b gros}{\super\chftn{\footnote\chftn note}} chat, un gros chat})");
  const int bold = doc.Pars[0]->GetPlainFormat(4)[cpBold];
  // Only the second "gros chat" matches: in the first, a note and a space stand between the words,
  // and "?" is one character.
  TSearch(doc, {u"gros?chat"}, ffWildcards).ReplaceAll({u"« ^& »"});
  TSearch(doc, {u"gros*chat,"}, ffWildcards).ReplaceAll({u"(^&^p)"});
  // The step before made "(gros chat," and a paragraph mark. Group 1 leaves out the bracket and
  // the comma, but has to carry the bold word and its note.
  TSearch(doc, {u"\\((*),"}, ffWildcards).ReplaceAll({u"<\\1>"});
  // The end of a story is its last paragraph, not the one behind it, so a difference of 0 means
  // one note.
  EXPECT_EQ(doc.GetStoryEnd(stFootnotes) - doc.GetStoryStart(stFootnotes), 0);
  EXPECT_EQ(TextOf(doc), "un <gros chat>\n) un « gros chat »");
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(5)[cpBold], bold);
  // Both places match, but swapping the groups of the first would move its note, so that place is
  // left alone and not counted.
  EXPECT_EQ(TSearch(doc, {u"(gros*) (chat)"}, ffWildcards).ReplaceAll({u"\\2 \\1"}), 1);
  EXPECT_EQ(TextOf(doc), "un <gros chat>\n) un « chat gros »") << "the one with the note stays";
}

TEST(Search, NoteIsNoCharacterThatAWildcardStandsFor) {
  TDoc doc;
  Load(doc, R"({\rtf1 2.1 Classe\par chapitre 42.{\super\chftn{\footnote\chftn note}} Le})");
  // In "42." the note stands between the full stop and the space. If it counted as a character,
  // both patterns would also match there and give 2.
  for (const std::u16string pattern : {u"2.? ", u"2.[!a] "}) EXPECT_EQ(TSearch(doc, {pattern}, ffWildcards).Count(), 1);
}

TEST(Search, WhatIsAddedBehindTheLastMarkOfATextStaysInThatText) {
  // Text added behind a mark goes to the front of the next paragraph, as in "zzb". In front of a
  // table or at the end of the text there is none to take it, so it gets a paragraph of its own.
  // The marks that end the note, the header and the cell are not replaced, hence the counts.
  const struct {
    const char16_t *Find, *Replace, *Result;
    int Count;
  } cases[] = {
      {u"fin^p", u"^&zz", u"un|fin|zz|a fin|zzb|fin|zz|note fin|tête fin|", 3},
      {u"fin^p", u"^&^p", u"un|fin||a fin||b|fin||note fin|tête fin|", 3},
      {u"^p", u"^&-", u"un|-fin|-|a fin|-b|fin|-|note fin|tête fin|", 4},
      {u"fin^p", u"zz^p", u"un|zz|a zz|b|zz|note fin|tête fin|", 3},
  };
  for (const auto& [find, replacement, expected, count] : cases) {
    for (const bool atOnce : {true, false}) {
      SCOPED_TRACE(WideToUtf8(find) + " " + WideToUtf8(replacement));
      TDoc doc;
      Load(doc,
           "{\\rtf1{\\header t\\'eate fin\\par}un{\\footnote note fin}\\par fin\\par"
           "\\trowd\\cellx900\\intbl a fin\\par b\\cell\\row\\pard fin\\par}");
      const std::string before = DumpDocument(doc);
      TSearch search(doc, {find}, 0, TSearch::AtOnce, TSearch::WithHeaders);
      int replaced = atOnce ? search.ReplaceAll({replacement}) : 0;
      // Goes backwards, so that a replacement does not move the places still to come.
      for (int i = search.Count(); !atOnce && i-- > 0;) replaced += search.Replace(i, {replacement});
      EXPECT_EQ(replaced, count);
      std::u16string text;
      // The end of a table row is a paragraph too; it is left out to keep the expected strings
      // short.
      for (int par = 0; par < doc.Pars.Count(); par++)
        if (!doc.IsRowEnd(par)) text += doc.GetParTextWithLabel(par) + u"|";
      EXPECT_EQ(text, expected);
      doc.UndoAll();
      EXPECT_EQ(DumpDocument(doc), before);
    }
  }
}

TEST(Search, EachPartOfTheNewTextKeepsItsLook) {
  // The new text is matched with the old part by part. In "Mme" to "Mlle" the "M" stays plain and
  // the rest takes the bold of "me"; in "un gros chat" to "deux petits chiens" the word in the
  // middle stays bold. A raised ending remains raised only if the new text still has such an
  // ending: "Mlle" to "Mme" keeps it, "md" to "marchand" does not. "\\12" is group 1 and then a 2,
  // as a group has one digit.
  const struct {
    const char *Text, *Find, *Replace, *Result;  // "_" stands before each character that is bold or raised
  } cases[] = {
      {"x{\\b 1} et x{\\b 1}", "x1", "y23", "y_2_3 et y_2_3"},
      {"M{\\b me} A, un {\\b gros} chat", "Mme", "Mlle", "M_l_l_e A, un _g_r_o_s chat"},
      {"un {\\b gros} chat", "un gros chat", "deux petits chiens", "deux _p_e_t_i_t_s chiens"},
      {"CO{\\b 2}", "CO2", "H2O", "H2O"},
      {"{\\b Dupont} Jean", "(<*>) (<*>)", "\\2, \\1", "Jean, _D_u_p_o_n_t"},
      {"{\\b Dupont}\\par Jean\\par fin", "(Du*)^p(J*)^p", "\\2^p\\1^p", "Jean|_D_u_p_o_n_t|fin"},
      {"n{\\b 1}a", "(n)1(a)", "\\12\\2", "n_2a"},
      {"x{\\b 1}\\par fin", "x1^p", "y2^p", "y_2|fin"},
      {"un,{\\b\\par}fin", ",^pf", ".^pF", "un.|Fin"},
      {"un{\\b\\par}fin", "^p", ".^p", "un.|fin."},
      {"{\\b un}\\par deux\\par trois", "^p", ".^p", "_u_n_.|deux.|trois."},
      {"m{\\super d}, lab{\\up6 r}", "md, labr", "marchand, laboureur", "marchand, laboureur"},
      {"n{\\super o} 2, M{\\super lle} A", "no 2, Mlle", "nos 2, Mme", "n_o_s 2, M_m_e A"},
      {"\\lang1036 XVI{\\super e} s.", "XVIe", "XVIIIe", "XVIII_e s."},
      {"M{\\super r} A, 1{\\super r}", "([M1])r", "\\1onsieur", "Monsieur A, 1_o_n_s_i_e_u_r"},
      {"m{\\super d}, {\\super d}", "md", "^& (sic)", "m_d (sic), _d"},
      {"in{\\b hib}iteur", "inhibiteur", "bloquant", "bloquant"},
      {"12 m{\\super 2}.", "m2", "m2 habitables", "12 m_2 habitables."},
      {"{\\super 1} Voir la page", "1 Voir", "1 Lire", "_1 Lire la page"},
  };
  for (const auto& [text, find, replacement, expected] : cases) {
    TDoc doc;
    Load(doc, "{\\rtf1 " + std::string(text) + "\\par}");
    const std::string before = DumpDocument(doc);
    // A bracket in the text to find is what turns wildcards on for a case.
    TSearch(doc, {Utf8ToWide(find)}, strchr(find, '(') ? ffWildcards : 0).ReplaceAll({Utf8ToWide(replacement)});
    std::string result;
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      result += par ? "|" : "";
      for (int32_t at = 0; at < doc.GetParLength(par) - 1; at++) {
        const TCharFormat format = doc.Pars[par]->GetPlainFormat(at + 1);
        result += format[cpBold] || format[cpVertPos] || format[cpOffset] ? "_" : "";
        result += static_cast<char>(doc.Pars[par]->GetChar(at));
      }
    }
    EXPECT_EQ(result, expected) << find;
    doc.Undo();
    EXPECT_EQ(DumpDocument(doc), before);
  }
}

TEST(Search, MarksThatComeAndGoLeaveTheLookOfHeadings) {
  // A mark has a look of its own. When the empty paragraph goes, the plain mark of "un" must not
  // turn bold; when "A" and "26" are joined, the paragraph ends in a plain mark although the one
  // behind "26" was bold.
  const struct {
    const char *Text, *Find, *Replace, *Result;  // "_" stands before each bold character, "¶" for a mark
  } cases[] = {
      {"{\\*\\listtable{\\list{\\listlevel\\levelnfc0{\\leveltext\\'01\\'00;}{\\levelnumbers\\'01;}}\\listid1}}"
       "{\\*\\listoverridetable{\\listoverride\\listid1\\listoverridecount0\\ls1}}\\ls1 un\\par\\pard\\par{\\b D\\par}",
       "^p^p", "^p", "un¶_D_¶"},
      {"{\\b A}\\par{\\b 26\\par}", "^p26", "26", "_A_2_6¶"},
  };
  for (const auto& [text, find, replacement, expected] : cases) {
    TDoc doc;
    Load(doc, "{\\rtf1 " + std::string(text) + "}");
    TSearch(doc, {Utf8ToWide(find)}, 0).ReplaceAll({Utf8ToWide(replacement)});
    std::string result;
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      // Unlike the test above, this goes up to the mark itself, which is the point here.
      for (int32_t at = 0; at < doc.GetParLength(par); at++) {
        result += doc.Pars[par]->GetPlainFormat(at + 1)[cpBold] ? "_" : "";
        result += at < doc.GetParLength(par) - 1 ? std::string(1, static_cast<char>(doc.Pars[par]->GetChar(at))) : "¶";
      }
    }
    EXPECT_EQ(result, expected) << find;
  }
}

TEST(Search, ReplacesInLongParagraphsAsOneByOne) {
  std::string text = "{\\rtf1 ";
  // Mixes bold and italic runs, bookmarks, alignments and empty paragraphs, so that a slip in
  // carrying formats or places along shows in the dump.
  for (int i = 0; i < 90; i++) {
    text += i % 7 == 0    ? "{\\b gras} et \\par"
            : i % 11 == 0 ? "{\\*\\bkmkstart s}un{\\*\\bkmkend s} signet\\qc\\par"
                          : "";
    text += i % 5 == 0
                ? "\\par\\ql "
                : " une ligne de {\\i texte} qui va jusqu'au bout de la page, mais encore un peu plus loin\\par ";
  }
  const TSearchCriteria titled{u"phrase", {{cpColor, 0xFF}}, {{ppAlignment, 1}}, u"Titre 1"};
  const std::pair<const char16_t*, TSearchCriteria> cases[] = {
      {u"^p", {u" "}}, {u"^p", {u""}},          {u"^p^p", {u"^p"}}, {u"e", {u"un"}},
      {u" ", {u"^p"}}, {u"ligne", {u"phrase"}}, {u"ligne", titled}, {u"de", {u"^p", {}, {{ppAlignment, 1}}}}};
  for (const auto& [find, replacement] : cases) {
    SCOPED_TRACE(WideToUtf8(find));
    std::string results[2];
    for (const bool atOnce : {false, true}) {
      TDoc doc;
      Load(doc, text);
      const std::string before = DumpDocument(doc);
      // Joining all paragraphs makes the text long, and the middle one of the seven "signet" is
      // then replaced by a mark to part it in two. Searches for marks skip this, as they need the
      // many paragraphs.
      if (find[0] != u'^') {  // two long paragraphs
        TSearch(doc, {u"^p"}, 0).ReplaceAll({u" "});
        TSearch places(doc, {u"signet"}, 0);
        places.Replace(places.Count() / 2, {u"^p"});
      }
      TSearch search(doc, {find}, 0);
      // With only a few places, the comparison of the two ways would say little.
      ASSERT_GT(search.Count(), 15);
      if (atOnce) search.ReplaceAll(replacement);
      for (int i = search.Count(); !atOnce && i-- > 0;) search.Replace(i, replacement);
      results[atOnce] = DumpDocument(doc);
      doc.UndoAll();
      // The dump was taken before the paragraphs were joined, so undoing has to take back that
      // preparation too.
      EXPECT_EQ(DumpDocument(doc), before);
    }
    // Replacing all at once may take any short cut, but not one that shows in the document.
    EXPECT_EQ(results[0], results[1]);
  }
}

TEST(Search, EscapeTakesBackWhatIsReplaced) {
  TDoc doc;
  std::string text;
  for (int i = 0; i < 600; i++) text += i % 9 ? "mot " : "mot\n";
  Load(doc, text);
  const std::string before = DumpDocument(doc);
  // Each look at this clock finds a second more gone, so the work seems long without the test
  // having to wait. It captures nothing, as it has to turn into a plain function pointer.
  const auto slow = [] {
    static uint64_t time = 0;
    return time += 1000;
  };
  const TValueScope<uint64_t (*)()> clock(ProgressClock, slow);  // short work leaves the key alone
  // The key waits before the work begins, so the replacement meets it on the way.
  keybd_event(VK_ESCAPE, 0);
  EXPECT_THROW(TSearch(doc, {u" "}, 0).ReplaceAll({u"^p"}), EAbort);
  EXPECT_EQ(DumpDocument(doc), before);
  // What was already replaced is taken back and leaves no step, as if nothing had been started.
  EXPECT_FALSE(doc.CanUndo());
  // The key was used up by the first attempt, so the same replacement now runs to its end.
  TSearch(doc, {u" "}, 0).ReplaceAll({u"^p"});
  EXPECT_TRUE(doc.CanUndo());
}

TEST(Search, GoesRoundThroughTextCellsAndNotes) {
  TDoc doc;
  Load(doc, "{\\rtf1 or{\\chftn{\\footnote or}}\\par\\trowd\\cellx900\\intbl or\\cell\\row\\pard fin\\par}");
  const TSearch search(doc, {u"or"}, 0);
  ASSERT_EQ(search.Count(), 3);
  // Moving the selection to each match leads on to the next: the text, the cell, the note, then
  // the text again. Going back from the first one likewise leads to the last.
  for (const int expected : {0, 1, 2, 0}) {
    ASSERT_EQ(search.IndexOfNext(true), expected);
    doc.Selection = search.GetRange(expected);
  }
  EXPECT_EQ(search.IndexOfNext(false), 2);
  EXPECT_EQ(TSearch(doc, {u"^f"}, 0).Count(), 1);
  EXPECT_EQ(TSearch(doc, {u"^e"}, 0).Count(), 0);
}

TEST(Search, ReplacesInHeadersTooAndCountsWhatItReplaced) {
  TDoc doc;
  Load(doc, "{\\rtf1{\\header or un}{\\footer or}or{\\chftn{\\footnote or}}\\par}");
  const std::string before = DumpDocument(doc);
  TSearch search(doc, {u"or"}, 0, TSearch::AtOnce, TSearch::WithHeaders);
  // One each in the header, the footer, the text and the note.
  EXPECT_EQ(search.ReplaceAll({u"argent"}), 4);
  const int header = doc.GetStoryStart(stHeadersFooters);
  EXPECT_EQ(doc.Pars[header]->GetText().substr(0, 9), u"argent un");
  // The end of one story and the start of the next are neighbours in the list of paragraphs, but
  // no match may reach across.
  EXPECT_EQ(TSearch(doc, {u"^pargent"}, 0, TSearch::AtOnce, TSearch::WithHeaders).Count(), 0) << "one text at a time";
  EXPECT_EQ(doc.GetStory(doc.Caret.Par), stMainText);
  doc.Undo();
  EXPECT_EQ(DumpDocument(doc), before);

  TSearch marks(doc, {u"^p"}, 0, TSearch::AtOnce, TSearch::WithHeaders);
  EXPECT_EQ(marks.Count(), 4);
  EXPECT_LE(marks.ReplaceAll({u"x"}), 1);  // notes, headers and footers keep their ends
  // Even where "x" was put in, the text needs a mark at its end, so there are still four.
  EXPECT_EQ(TSearch(doc, {u"^p"}, 0, TSearch::AtOnce, TSearch::WithHeaders).Count(), 4);
}

TEST(Search, CountsNoMarkThatStaysInFrontOfATable) {
  TDoc doc;
  Load(doc, "{\\rtf1 un\\par deux\\par\\trowd\\cellx2000\\intbl x\\cell\\row\\pard fin\\par}");
  // The mark behind "deux" has to stay because a table follows, and the last one because it ends
  // the text. Only the one behind "un" goes, and the count must not claim more.
  EXPECT_EQ(TSearch(doc, {u"^p"}, 0).ReplaceAll({u""}), 1);
  EXPECT_EQ(TextOf(doc).substr(0, 7), "undeux\n");
}

TEST(Search, FindsItsPlacesInAHeaderThatShowsAnotherPageMeanwhile) {
  TDoc doc;
  // Twelve paragraphs, each on a page of its own, so that the page number can have one digit or
  // two.
  TDocBuilder(doc).Pars(12, u"x", {{ppPageBreakBefore, 1}});
  TDocBuilder text(doc, stHeadersFooters);
  TField* header = doc.Sections[0]->HeaderFooters[hsHeader] = text.Begin(fkHeaderFooter);
  text.Field(fkField, ftPage, u"PAGE", u"1").Text(u" or ").Field(fkField, ftPage, u"PAGE", u"1").Text(u" fin");
  text.Special(scParEnd).End(header).Close({});
  doc.PaginateAll();
  UpdateHeaderFields(doc, *header, 0);
  TSearch search(doc, {u"or"}, 0, TSearch::AtOnce, TSearch::WithHeaders);
  // On the first page the header reads "1 or 1 fin", on the twelfth "12 or 12 fin". The match
  // begins one character further on now, and an offset kept from the search would miss it.
  UpdateHeaderFields(doc, *header, 11);
  EXPECT_EQ(doc.GetText(search.GetRange(0)), u"or");
  EXPECT_EQ(search.ReplaceAll({u"argent"}), 1);
  UpdateHeaderFields(doc, *header, 0);
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*header), stPlain), u"1 argent 1 fin ");
}

TEST(Search, FindsAndGivesFormats) {
  TDoc doc;
  Load(doc, "{\\rtf1 un {\\b deux} un {\\b un}\\par}");
  const TCharFormat bold{{cpBold, 1}};
  EXPECT_EQ(TSearch(doc, {u"un", bold}, 0).Count(), 1);
  // An empty text with a format matches every stretch that has it. The replacement has formats but
  // no text, so the words stay and only their look changes.
  TSearch(doc, {u"", bold}, 0).ReplaceAll({u"", {{cpBold, 0}, {cpItalic, 1}}});
  EXPECT_EQ(TextOf(doc), "un deux un un");
  EXPECT_EQ(TSearch(doc, {u"", bold}, 0).Count(), 0);
  EXPECT_EQ(TSearch(doc, {u"", {{cpItalic, 1}}}, 0).GetRange(0), MakeParFragment(0, 3, 7));
}

TEST(Search, WhatIsTakenAwayByItsColourLeavesNoEmptyParagraph) {
  TDoc doc;
  Load(doc,
       "{\\rtf1{\\colortbl;\\red0\\green0\\blue255;} un\\par{\\cf1 deux\\par}{\\cf1 trois}\\par {\\cf1 qua}tre\\par}");
  // The colour has red in its lowest byte, so blue is 0xFF0000. A replacement with neither text
  // nor format deletes.
  TSearch(doc, {u"", {{cpColor, 0xFF0000}}}, 0).ReplaceAll({});
  // The mark behind "deux" is blue and goes with its word. The one behind "trois" is not, so that
  // paragraph stays, empty.
  EXPECT_EQ(TextOf(doc), " un\n\ntre");
}

TEST(Search, AMarkThatIsFoundFormatsItsOwnParagraphOnly) {
  TDoc doc;
  Load(doc, "{\\rtf1 ###\\par un\\par}");
  // The mark in the new text stands for the one that was found. Centring the paragraph behind it
  // as well would be the easy mistake.
  TSearchCriteria replacement{u"* * *^p"};
  replacement.ParFormat.Set(ppAlignment, paCenter);
  TSearch(doc, {u"###^p"}, 0).ReplaceAll(replacement);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paLeft);
}

TEST(Search, BadPatternsAreToldAndSlyOnesEnd) {
  TDoc doc;
  Load(doc, std::string(300, 'a'));
  for (const char16_t* pattern : {u"^", u"^z", u"[a", u"[]", u"(a", u"a)", u"@", u"a{2", u"a{3,2}", u"<{2}"}) {
    EXPECT_THROW(TSearch(doc, {pattern}, ffWildcards), TPatternError) << WideToUtf8(pattern);
  }
  EXPECT_THROW(TSearch(doc, {u"a"}, 0).ReplaceAll({u"^#"}), TPatternError);
  // Neither the bad patterns nor the bad replacement may have touched the text before they were
  // refused.
  EXPECT_FALSE(doc.Modified);
  // There is no "b", and nine stars over 300 letters can be shared out in a vast number of ways.
  // Trying each of them would hardly end.
  EXPECT_EQ(TSearch(doc, {u"*a*a*a*a*a*a*a*a*b"}, ffWildcards).Count(), 0);
}

}  // namespace

TEST(Search, PastesTheClipboardAsTheReplacement) {
  TDoc doc;
  Load(doc, "a X b X");
  TSearch search(doc, {.Text = u"X"}, 0);
  search.Clipboard = TPasteData::FromRtf("{\\rtf1 {\\b gras}}");
  // "^c" is the clipboard and "^^" a plain caret, so what is left of "^^c" is the text "^c".
  search.ReplaceAll({.Text = u"(^c)^^c"});
  EXPECT_EQ(TextOf(doc), "a (gras)^c b (gras)^c");
  EXPECT_EQ(doc.GetCommonCharFormat(MakeParFragment(0, 3, 7))[cpBold], 1);
  // The bold of the pasted word covers 3 to 7 only; the brackets and the text between keep the
  // look of the document.
  EXPECT_EQ(doc.GetCommonCharFormat(MakeParFragment(0, 7, 14))[cpBold], 0);
  doc.Undo();
  EXPECT_EQ(TextOf(doc), "a X b X");
}

TEST(Search, AFloatingPictureOnTheClipboardComesAlone) {
  for (const std::u16string_view replacement : {u"^c", u"^c^&"}) {
    TDoc source, doc;
    TDocBuilder builder(source);
    TShape& shape = *builder.FloatingShape(500, 500, wkNone, {0, 0, 500, 500});
    shape.MakeFillPicture();
    builder.Par();
    // The shape is selected and not its paragraph, so the copy brings no text along.
    source.SelectedShapes.Add(&shape);
    Load(doc, "a X b X");
    TSearch search(doc, {.Text = u"X"}, 0);
    search.Clipboard = CopySelection(source);
    search.ReplaceAll({std::u16string(replacement)});
    // With "^c" alone both X give way to the picture, which adds no character to the line; with
    // "^&" they stay.
    EXPECT_EQ(TextOf(doc), replacement == u"^c" ? "a  b " : "a X b X");
    // One copy of the picture for each X.
    EXPECT_EQ(doc.Shapes.Count(), 2);
  }
}

TEST(Search, WhatStaysBesideTheClipboardKeepsItsNotesAndStyle) {
  const std::string text =
      R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\i Titre;}}\pard\s1\i Un {\b gros}{\super\chftn{\footnote\chftn note}} )"
      R"(chat\par\pard\s0 fin\par})";
  // Count is 0 where the replacement is refused. Text is the first paragraph alone; "fin" has to
  // follow it in any case.
  struct TCase {
    std::u16string_view Find, Replace;
    int Count;
    std::string_view Text;
  };
  // The note stands behind "gros". "^&" keeps it where it is. In the fourth case it lies between
  // the groups and is dropped with the words there; in the last it is inside group 2, which would
  // have to move, so nothing is replaced.
  for (const TCase& c : {TCase{u"Un*chat", u"^c^&", 1, "XUn gros chat"},
                         {u"Un*chat", u"^&(^c) ^c", 1, "Un gros chat(X) X"},
                         {u"Un*chat^p", u"^c^&", 1, "XUn gros chat"},
                         {u"(Un)*(chat)", u"\\2^c\\1", 1, "chatXUn"},
                         {u"(Un)(*chat)", u"\\2^c\\1", 0, "Un gros chat"}}) {
    TDoc doc;
    Load(doc, text);
    TSearch search(doc, {std::u16string(c.Find)}, ffWildcards);
    search.Clipboard = TPasteData::FromText(u"X");
    EXPECT_EQ(search.ReplaceAll({std::u16string(c.Replace)}), c.Count);
    EXPECT_EQ(TextOf(doc), std::string(c.Text) + "\nfin");
    // The note is gone only where the words around it were not kept.
    EXPECT_EQ(doc.StoryCounts[stFootnotes], c.Text != "chatXUn");
    EXPECT_EQ(doc.Pars[0]->Format[ppStyle], doc.Styles.FindStyle(u"Titre"));
  }
}
