/*
 * Checks which lines of a letter are taken for the address of the person it is written to. FindIn
 * turns a one-line sketch into a document, passes it with the caret and the sender's own address
 * to FindAddressee, and writes the answer back in the notation of the sketch. The table pairs
 * sketches with the answers due, an empty one meaning that no addressee may be found. A new layout
 * of letter is covered by adding a pair.
 */
#include "formats/addresses/Addressee.h"

#include <gtest/gtest.h>

#include "tests/helpers/DocBuilder.h"

namespace {

// "/" ends a paragraph, "|" a cell, "+" a line, "#" a page, "%" a section; ">" is a tab, "^" the caret.
std::string FindIn(std::string_view letter) {
  TDocModel doc;
  TDocBuilder builder(doc);
  // A "^" gives offset 0 wherever it is written, so the caret of "Zoé/^3 rue X" stands at the head
  // of a paragraph. Sketches without it leave the caret as it was made.
  TDocPos caret;
  // The added "/" closes the last paragraph, so a sketch need not end with one; if it does, an
  // empty paragraph follows.
  for (const char16_t c : Utf8ToWide(letter) + u"/") {
    if (c == u'/')
      builder.Par();
    else if (c == u'|')
      builder.Tag(tkCellEnd).Close({{ppInTable, 1}});
    else if (c == u'+' || c == u'>' || c == u'#')
      builder.Special(c == u'+' ? scLineBreak : c == u'>' ? scTab : scPageBreak);
    else if (c == u'%')
      builder.SectionBreak();
    else if (c == u'^')
      caret = {doc.Pars.Count(), 0};
    else
      builder.Text({&c, 1});
  }
  // The last argument is the sender's own address. A letter that shows only this one must give an
  // empty answer, as the case of Jo Grand does.
  std::string found = WideToUtf8(FindAddressee(doc, caret, u"Jo Grand\r\n1 quai Bas\r\n01130 Nantua"));
  // Line ends come back as "/", so that answers can be compared with the sketches. The loop ends
  // because what is put in never holds a line end.
  for (size_t at; (at = found.find("\r\n")) != found.npos;) found.replace(at, 2, "/");
  return found;
}

TEST(Addressee, StandsAtTheHeadOfTheLetter) {
  // An address higher up gives way to a later one: Al in Grenoble is passed over for Zoé in Lyon.
  // Columns made with tabs are read downwards, so "3 rue X", "69003 LYON" and "FRANCE" join though
  // other text stands between them. Five digits alone prove nothing, as "12500 euros" and "61005
  // Pot de miel" show. An attention line moves up behind the name. With several letters the caret
  // chooses, and a page without an address gives nothing; behind a single letter it gives that
  // letter's addressee.
  const struct {
    const char *Letter, *Addressee;
  } cases[] = {
      {"Zoé Petit/3 rue X/69003 LYON/Tél. 04 00 00 00 00//Bonjour", "Zoé Petit/3 rue X/69003 LYON"},
      {"Herrn Max Müller/Hauptstr. 5/79098 Freiburg/ALLEMAGNE//Texte",
       "Herrn Max Müller/Hauptstr. 5/79098 Freiburg/ALLEMAGNE"},
      {"Zoé/1250 Route du Port/97410 SAINT-PIERRE/LA RÉUNION/", "Zoé/1250 Route du Port/97410 SAINT-PIERRE/LA RÉUNION"},
      {"Mairie/CS 70001/69 003 LYON CEDEX", "Mairie/CS 70001/69 003 LYON CEDEX"},
      {"Hôtel du Lac/4 rue du Pont/2800 Delémont/SUISSE", "Hôtel du Lac/4 rue du Pont/2800 Delémont/SUISSE"},
      {"Zoé/1250 Route de Genève/1000 Lausanne", "Zoé/1250 Route de Genève/1000 Lausanne"},
      {"Zoé/Rue Haute 2/B-1000 Bruxelles", "Zoé/Rue Haute 2/B-1000 Bruxelles"},
      {"Ann Lee/2 High Street/London SW1A 2AA/UNITED KINGDOM", "Ann Lee/2 High Street/London SW1A 2AA/UNITED KINGDOM"},
      {"Ann Lee/2 Main Street/Springfield, IL 62701", "Ann Lee/2 Main Street/Springfield, IL 62701"},
      // Sender and addressee
      {"Al/2 rue Y/38000 Grenoble//Zoé/Rue Haute 2/1000 Bruxelles//Madame,//Voici.//Al/2 rue Y/38000 Grenoble",
       "Zoé/Rue Haute 2/1000 Bruxelles"},
      {"Al/2 rue Y/38000 Grenoble/Zoé/3 rue X/69003 LYON", "Zoé/3 rue X/69003 LYON"},
      {"École>>Mme Zoé/12, chemin Y>3 rue X/01130 Nantua>69003 LYON/Tél. 04 00>FRANCE/",
       "Mme Zoé/3 rue X/69003 LYON/FRANCE"},
      {"École+2 rue Y+01130 Nantua|Zoé+3 rue X+69003 LYON|Voici.", "Zoé/3 rue X/69003 LYON"},
      {"Jo Grand/1 quai Bas/01130 Nantua//Texte", ""},
      {"Zoé,/3 rue X,/69003 LYON//Madame,/j'ai reçu vos/12500 euros.", "Zoé,/3 rue X,/69003 LYON"},
      // What stands round them
      {"Albi, le 29 décembre 2026/Zoé/3 rue du 8 mai 1945/69003 LYON/Objet : bail/Madame,/Merci./Al/2 rue Y/81000 ALBI",
       "Zoé/3 rue du 8 mai 1945/69003 LYON"},
      {"Al>Albi, le 29.12.26/2 rue Y>Par courriel : z@x.fr/81000 ALBI>Zoé/>3 rue X/>69003 LYON",
       "Zoé/3 rue X/69003 LYON"},
      {"Recommandé avec AR/Mairie/3 rue X/69003 LYON/À l’attention de Mme Petit/Vos réf. AB",
       "Mairie/À l’attention de Mme Petit/3 rue X/69003 LYON"},
      {"Monsieur le Maire,/Hôtel de Ville/69003 LYON//Monsieur le Maire,",
       "Monsieur le Maire,/Hôtel de Ville/69003 LYON"},
      {"Kanzlei Roth · Markt 1 · 79100 Freiburg/Max Müller/Hauptstr. 5/79098 Freiburg/Freiburg, den 29.12.26",
       "Max Müller/Hauptstr. 5/79098 Freiburg"},
      {"Max Müller>Kanzlei Roth/Hauptstr. 5>Markt 1/79098 Freiburg>79100 Freiburg/>Telefon 0761 1234",
       "Max Müller/Hauptstr. 5/79098 Freiburg"},
      {"Zoé/Avenue Louise 12, 1050 Bruxelles/Concerne : bail", "Zoé/Avenue Louise 12, 1050 Bruxelles"},
      {"December 29, 2026/Ann Lee/2 Elm St/Boston, MA 02108/Dear Ms. Lee:/Thanks/Al/2 rue Y/81000 ALBI",
       "Ann Lee/2 Elm St/Boston, MA 02108"},
      // Articles
      {"Zoé/3 rue X/69003 LYON//Qté|Article|Total|24|61005 Pot de miel|156,00|", "Zoé/3 rue X/69003 LYON"},
      {"Zoé/3 rue X/69003 LYON//Qté>Article>Total/24>61005 Pot de miel>156,00", "Zoé/3 rue X/69003 LYON"},
      {"Zoé/3 rue X/69003 LYON//Article>Total/61005 Pot de miel>156,00", "Zoé/3 rue X/69003 LYON"},
      // Several letters; what is enclosed with the only one
      {"Al/2 rue Y/38000 Grenoble//^Un#Zoé/3 rue X/69003 LYON//Deux", "Al/2 rue Y/38000 Grenoble"},
      {"Al/2 rue Y/38000 Grenoble//Un#Zoé/3 rue X/69003 LYON//^Deux", "Zoé/3 rue X/69003 LYON"},
      {"Al/2 rue Y/38000 Grenoble//Un%Zoé/^3 rue X/69003 LYON//Deux", "Zoé/3 rue X/69003 LYON"},
      {"Al/2 rue Y/38000 Grenoble//Un%Zoé/3 rue X/69003 LYON//Deux#^Tarifs", ""},
      {"Al/2 rue Y/38000 Grenoble//Un#^Tarifs", "Al/2 rue Y/38000 Grenoble"},
  };
  for (const auto& [letter, addressee] : cases) EXPECT_EQ(FindIn(letter), addressee) << letter;
}

}  // namespace
