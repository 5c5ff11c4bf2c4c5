/*
 * Checks what an index reads when it is built from the entries marked in a text, and what becomes
 * of its look, its sections and its entries when the document changes. A typical test loads a
 * small RTF text, inserts or updates the index field, and compares the text of that field or the
 * place of the entries. In the index texts compared, "|" ends a paragraph and "§" is a section
 * break. Page numbers depend on the layout, so an edit that moves pages shows once the index is
 * updated.
 */
#include "editing/generated/Index.h"

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/generated/StaleTables.h"
#include "editing/pages/SectionHeaders.h"
#include "foundation/managers/Tabs.h"
#include "tests/editing/Thesis.h"

namespace {

// Six pages: chat:noir stands twice on page 1 and once on page 3, chat:blanc on page 2, and école
// covers the bookmark classe, which runs from page 4 to page 6. So noir is expected as "1, 3",
// with the double counted once, and école as "4-6".
struct TAnimals : TThesis {
  TAnimals()
      : TThesis(R"(un{\xe{chat:noir}}{\xe{chat:noir}}\page deux{\xe{chat:blanc}}\page trois{\xe{chat:noir}}\page )"
                R"({\*\bkmkstart classe}quatre{\field{\*\fldinst XE "\'e9cole" \\r "classe"}}\page cinq\page six)"
                R"({\*\bkmkend classe}\par Index\par)") {
    // Behind the last page break, so that an index inserted at the caret does not push the marked
    // pages on.
    SetCaretAt(GetStoryEnd(stMainText), 0);
  }
};

TEST(Index, SortsAndGroupsEntries) {
  // \h adds the letters C and E. \r runs the subentries on in one line, with a blank before the
  // colon under 1036 but not under 1033. \b classe leaves just the entry inside that bookmark, and
  // \e puts its tab where ", " stood before the pages. \f "I." still lists these entries, which
  // carry no \f, whereas \f noms finds none and yields the message.
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"INDEX \\h \"A\"", "C|chat|blanc, 2|noir, 1, 3|E|école, 4-6|"},
      {u"INDEX \\r \\z 1036", "chat : blanc, 2; noir, 1, 3|école, 4-6|"},
      {u"INDEX \\r \\z 1033 \\f \"I.\"", "chat: blanc, 2; noir, 1, 3|école, 4-6|"},
      {u"INDEX \\e \"\t\" \\b classe", "école\t4-6|"},
      {u"INDEX \\f noms", "Aucune entrée d'index n'a été trouvée.|"},
  };
  for (const auto& [code, text] : cases) {
    TAnimals doc;
    doc.Act([&] { InsertIndex(doc, code); });
    EXPECT_EQ(doc.TextOf(ftIndex), text);
  }
}

TEST(Index, KeepsItsTextWhenItsEntriesAreInOtherFiles) {
  // The text holds no XE field, so the result saved with the field is all there is. Printing must
  // not wipe it out for want of entries, while an update that is asked for replaces it with the
  // message.
  TThesis doc(R"({\field{\*\fldinst INDEX}{\fldrslt Sabre, 14\par}}\pard Fin\par)");
  UpdateAllForPrinting(doc);
  EXPECT_EQ(doc.TextOf(ftIndex), "Sabre, 14|");
  doc.Act([&] { UpdateTablesAndFields(doc); });  // but the user wants to know
  EXPECT_EQ(doc.TextOf(ftIndex), "Aucune entrée d'index n'a été trouvée.|");
}

TEST(Index, InColumnsTakesThePlaceOfALineAtTheEndOfTheText) {
  // With columns the index needs a section of its own, so it begins and ends with a break. The
  // closing break replaces the mark of the line on which the field stood.
  TThesis doc(R"(un{\xe{chat}}\par{\field{\*\fldinst INDEX \\c "2"}{\fldrslt \'c0 mettre \'e0 jour}}\par)");
  doc.Act([&] { UpdateTablesAndFields(doc); });
  EXPECT_EQ(doc.TextOf(ftIndex), "§chat, 1§");
}

TEST(Index, WithoutTextStaysAsItIsUntilItTakesItsPlace) {
  TThesis doc(R"(un{\xe{chat}}\par{\field{\*\fldinst INDEX}{\fldrslt}}\par fin\par)");
  EXPECT_EQ(Text(doc), u"un||fin|");
  doc.Act([&] { UpdateTablesAndFields(doc); });
  EXPECT_EQ(Text(doc), u"un|chat, 1|fin|");
  InsertIndex(doc, u"INDEX \\c 2", doc.Find(ftIndex));
  // fin is the last paragraph, so the one before it is the entry. Its text goes but its closing
  // mark, the last position of the paragraph, stays, because it also ends the section of the
  // index.
  const int entry = doc.GetStoryEnd(stMainText) - 1;
  doc.Do.DeleteText(MakeParFragment(entry, 0, doc.GetParLength(entry) - 1));
  EXPECT_EQ(FindLoss(doc), "");
}

TEST(Index, PageNumbersThatNeedTheWholeLineLeaveABlankBehindTheirEntry) {
  std::string pages;
  // One entry on each of 30 pages gives a list of numbers that cannot share the line of a narrow
  // column with the entry.
  for (int i = 0; i < 30; i++) pages += R"({\xe{f\'e9d\'e9ration des associations}}\page )";
  TThesis doc(pages + "\\par");
  doc.Act([&] { InsertIndex(doc, u"INDEX \\c 2 \\e \"\t\""); });
  EXPECT_TRUE(doc.TextOf(ftIndex).starts_with("§fédération des associations \t1, 2, ")) << doc.TextOf(ftIndex);
}

TEST(Index, PageNumbersLeaveABlankAlsoWhenThePagesBecomeNarrower) {
  std::string pages;
  for (int i = 0; i < 12; i++) pages += R"({\xe{f\'e9d\'e9ration}}\page )";
  TThesis doc(pages + "\\par");
  doc.Act([&] { InsertIndex(doc, u"INDEX \\e \"\t\""); });
  EXPECT_TRUE(doc.TextOf(ftIndex).starts_with("fédération\t1, ")) << doc.TextOf(ftIndex);
  // With the first margins the twelve numbers fit beside the word, so no blank stands before the
  // tab. Wider margins shorten the line until the numbers need all of it, and the update has to
  // choose again from the new width.
  doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Left = 4200, .Right = 4200}); });
  UpdateTablesAndFields(doc);
  EXPECT_TRUE(doc.TextOf(ftIndex).starts_with("fédération \t1, ")) << doc.TextOf(ftIndex);
}

TEST(Index, HasItsPagesWhenPrintedAlsoInColumnsOfItsOwn) {
  TAnimals doc;
  InsertIndex(doc, u"INDEX \\c \"2\" \\e \"\t\" \\b classe");
  const std::string before = doc.TextOf(ftIndex);
  doc.SetCaretAt(0, 0);
  // The page break moves the bookmark from pages 4-6 to 5-7, so the text kept in before is out of
  // date.
  doc.Do.TypeText(u"\f");
  UpdateAllForPrinting(doc);
  EXPECT_NE(doc.TextOf(ftIndex), before);
}

// "|" parts the entries, and then the headings.
TEST(Index, HeadsGroupsByTheLettersOfItsLanguage) {
  // Which marked letters head a group of their own depends on the language. Under 1053 Å, Ä and Ö
  // come after Z, under 1029 Ch comes after H, and under 1030 Aabenraa falls under Å, while under
  // 1036 Ł, đ and Ø join L, D and O. An accent written as a combining character counts like the
  // single letter: s with U+0301 goes under Ś, и with U+0306 under Й.
  const std::tuple<int, const char16_t*, const char*> cases[] = {
      {1053, u"apa|zebra|ål|ärt|öl|ost", "A|O|Z|Å|Ä|Ö|"},
      {1045, u"cena|ćma|ser|s\u0301nieg", "C|Ć|S|Ś|"},
      {1049, u"игра|йод|и\u0306ога|ёлка|енот", "Е|И|Й|"},
      {1029, u"cena|hrad|Chata|had", "C|H|Ch|"},
      {1030, u"zebra|æble|Aabenraa|århus", "Z|Æ|Å|"},
      {1055, u"ısı|irmik", "I|İ|"},
      {1036, u"école|Edam|œuf|oie|ça|cas|Ærø|an", "A|C|E|O|"},
      {1036, u"Łódź|Lyon|đường|dzień|Øst|os", "D|L|O|"},
      {1045, u"Łódź|Lyon", "L|Ł|"},
      {1053, u"Ærø|ärt", "Ä|"},
  };
  for (const auto& [language, entries, headings] : cases) {
    TThesis doc("a\\par b\\par");
    std::u16string_view rest = entries;
    // At the last entry find gives npos: substr then takes the whole rest, end + 1 wraps to 0 so
    // that nothing is removed, and the loop ends. For ısı|irmik the first turn finds 3 and removes
    // 4 characters, the second takes irmik.
    for (size_t end = 0; end != rest.npos; rest.remove_prefix(std::min(rest.size(), end + 1))) {
      end = rest.find(u'|');
      InsertIndexEntry(doc, u"XE \"" + std::u16string(rest.substr(0, end)) + u"\"");
    }
    InsertIndex(doc, u"INDEX \\h A \\z " + NumberToText(language, pnArabic));
    std::u16string found;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      // The format holds a position in doc.Styles, not the built-in id, so the style is looked up
      // before it is compared.
      const int style = doc.Pars[par]->Format[ppStyle];
      if (doc.Styles[style]->Id == siIndexHeading) found += doc.Pars[par]->GetText();
    }
    std::ranges::replace(found, char16_t{scParEnd}, u'|');
    EXPECT_EQ(WideToUtf8(found), headings);
  }
}

TEST(Index, ShowsCrossReferencesAndMissingBookmarks) {
  TThesis doc("a\\par b\\par");
  // \b prints the page number bold, \t gives a text in place of a number, and \r names a bookmark
  // that the document does not have. The two loup entries share one line, the number first.
  for (const char16_t* code : {u"XE \"loup\" \\b", u"XE \"loup\" \\t \"Voir chien\"", u"XE \"ours\" \\r \"x\""}) {
    InsertIndexEntry(doc, code);
  }
  InsertIndex(doc, u"INDEX \\z 1036");
  EXPECT_EQ(doc.TextOf(ftIndex),
            "loup, 1. Voir chien|ours, Erreur : signet invalide (\"x\") pour l'entrée d'index à la page 1!|");
  // In "loup, 1. Voir chien" offset 7 is just behind the 1, 10 lies in Voir and 16 in chien. Voir
  // is italic, but not the entry it points to.
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(7)[cpBold], 1);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(10)[cpItalic], 1);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(16)[cpItalic], 0);
}

TEST(Index, InColumnsKeepsItsSectionsAndThePageNumbers) {
  TAnimals first;
  // Counting from 11, the six pages read 11 to 16, so école becomes 14-16.
  first.Do.SetPageNumbering({pnArabic, 11});
  first.Act([&] { InsertIndex(first, u"INDEX \\c 2"); });
  TThesis doc(first.Saved());
  const auto counts = first.Counts();
  // A new index in the place of the old one must take over its breaks too; if they were left
  // behind, the counts would grow with each turn.
  for (int i = 0; i < 3; i++) doc.Act([&] { InsertIndex(doc, u"INDEX \\c 2", doc.Find(ftIndex)); });
  EXPECT_EQ(doc.TextOf(ftIndex), "§chat|blanc, 12|noir, 11, 13|école, 14-16§");
  EXPECT_EQ(doc.Counts(), counts);
  for (size_t i = 0; i < 3; i++) {
    EXPECT_EQ(doc.Sections[i]->Format.ColumnCount, i == 1 ? 2 : 1);
    // The start at 11 belongs to the first section alone. Copied to the others, it would make the
    // numbers begin again in the middle of the document.
    EXPECT_EQ(doc.Sections[i]->PageNumberStart, i == 0 ? 11 : -1);
  }
  // The text must close up into one section that keeps the start at 11 and its single column, not
  // the two of the index.
  doc.Act([&] { DeleteIndex(doc, *doc.Find(ftIndex)); });
  ASSERT_EQ(doc.Sections.size(), 1u);
  EXPECT_EQ(doc.Sections[0]->PageNumberStart, 11);
  EXPECT_EQ(doc.Sections[0]->Format.ColumnCount, 1);
}

// Else it came back before the document is printed, in the place of what was typed there.
TEST(Index, InColumnsGoesWithAllOfItsEntries) {
  for (const bool typedOver : {false, true}) {
    TAnimals doc;
    InsertIndex(doc, u"INDEX \\c 2");
    const TFragment index = doc.GetFieldRange(*doc.Find(ftIndex));
    // A range that ends at offset 0 holds nothing of that paragraph, so the last one of the index
    // is the one before: an end at {5, 0} gives 4, an end at {5, 3} gives 5.
    const int last = index.End.Par - (index.End.Offset == 0);
    // The first paragraph of the index ends with the opening break, so the entries begin one
    // further down. They stop in front of the closing mark.
    const TFragment entries{{index.Start.Par + 1, 0}, {last, doc.GetParLength(last) - 1}};
    doc.Act([&] {
      doc.Select(entries);
      typedOver ? doc.Do.TypeText(u"x") : doc.Do.DeleteText(entries);
    });
    EXPECT_EQ(doc.Find(ftIndex), nullptr);
  }
}

TEST(Index, InColumnsKeepsAnEntryWithTheFirstOneUnderIt) {
  // With the heading M the index has nine lines, and Moulin is the fourth, close to where two even
  // columns part.
  TThesis doc(R"({\xe{Marin:Alice}}{\xe{Moulin:Berthe}}{\xe{Moulin:Carole}}{\xe{Moulin:Denise}}{\xe{Moulin:Emma}})"
              R"({\xe{Moulin:Flore}}un\par)");
  doc.Act([&] { InsertIndex(doc, u"INDEX \\h A \\c 2"); });
  doc.PaginateAll();
  // The search has no bound; it relies on Moulin being in the index.
  int par = 0;
  while (!doc.Pars[par]->GetText().starts_with(u"Moulin")) par++;
  EXPECT_EQ(doc.Pars[par]->Lines[0]->Box, doc.Pars[par + 1]->Lines[0]->Box);
}

TEST(Index, InColumnsKeepsThePageLayoutThatItWasGiven) {
  TAnimals first;
  first.Act([&] { InsertIndex(first, u"INDEX \\c 2"); });
  // The section of the index gets a landscape page and three columns with a line between them, and
  // new pages begin in front of it and behind it.
  first.Do.Run(daFormatSections, [&] {
    first.SetPageParams({.Landscape = 1}, {first.Sections[1].get()});
    for (const int before : {0, 1}) first.SetSectionBreakType(first.Sections[size_t(before)]->LastPar, sbNextPage);
    first.FormatSections({first.Sections[1].get()}, {.ColumnCount = 3, .SeparatorLine = 1});
  });
  TThesis doc(first.Saved());
  // These are copies, so they keep the first settings while the index is inserted again and again.
  const std::vector<TSectionSettings> given{*doc.Sections[0], *doc.Sections[1], *doc.Sections[2]};
  for (const char16_t* code : {u"INDEX \\c 2", u"INDEX \\c 2", u"INDEX \\c 4"}) {
    doc.Act([&] { InsertIndex(doc, code, doc.Find(ftIndex)); });
    ASSERT_EQ(doc.Sections.size(), 3u);
    for (size_t i = 0; i < 3; i++) {
      TSectionSettings wanted = given[i];
      // code[9] is the digit behind \c. Asking for 2 once more brings nothing new, so the three
      // columns set by hand stay; 4 is a new number and wins.
      if (i == 1 && code[9] == u'4') wanted.Format.ColumnCount = 4;
      EXPECT_EQ(doc.Sections[i]->PageSetup, wanted.PageSetup) << i;
      EXPECT_EQ(doc.Sections[i]->Format.BreakKind, wanted.Format.BreakKind) << i;
      EXPECT_EQ(doc.Sections[i]->Format.ColumnCount, wanted.Format.ColumnCount) << i;
      EXPECT_EQ(doc.Sections[i]->Format.SeparatorLine, wanted.Format.SeparatorLine) << i;
    }
  }
}

TEST(Index, InColumnsLeavesAnEmptySectionBehindItItsHeader) {
  // The section behind the index is one empty line. If the closing break took the place of that
  // line, as it may at the end of a text, header B would go with it.
  TThesis doc(
      R"({\header A\par}un{\xe{chat}}\par{\field{\*\fldinst INDEX \\c "2"}{\fldrslt \sect\sectd\sbknone\cols2 x\sect}})"
      R"(\sectd{\header B\par}\pard\par)");
  doc.Act([&] { UpdateTablesAndFields(doc); });
  EXPECT_EQ(doc.TextOf(ftIndex), "§chat, 1§");
  EXPECT_EQ(GetHeaderLook(doc, doc.Sections.back()->GetShownHeader(hsHeader)).Text, u"B");
}

TEST(Index, CountsThePagesThatItTakesItself) {
  TThesis doc("texte\\par");
  // 80 entries fill more than a page. The index stands in front of the text and pushes it to page
  // 2, so numbers taken before the index had its lines would say 1.
  for (int i = 100; i < 180; i++) InsertIndexEntry(doc, u"XE mot" + NumberToText(i, pnArabic));
  doc.Act([&] { InsertIndex(doc, u"INDEX"); });
  EXPECT_TRUE(doc.TextOf(ftIndex).starts_with("mot100, 2|"));
}

TEST(Index, MarksWholeWordsOnceAParagraph) {
  TThesis doc(R"(achat, chat et chat\par ch\'e2teau, chats, Chat\par Le chat\par Chat noir\par chat-huant\par)");
  // The table with three columns is passed over. In the one with two, chat is listed twice and the
  // first row counts, hence félin and not non.
  TThesis list(R"(\trowd\cellx900\cellx1800\cellx2700\intbl a\cell b\cell c\cell\row\pard\par)"
               R"(\trowd\cellx900\cellx1800\intbl chat\cell f\'e9lin\cell\row\intbl chat\cell non\cell\row\pard\par)");
  std::vector<TIndexWord> words;
  EXPECT_FALSE(ReadConcordance(doc, words));
  ASSERT_TRUE(ReadConcordance(list, words));
  // The three are chat at offset 7 of the first paragraph, "Le chat", and "Chat noir", whose
  // capital is due to its place. achat, chats, chat-huant and the Chat behind a comma do not
  // count.
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, words), 3); });
  EXPECT_EQ(doc.GetIndexEntries()[0]->Start, (TDocPos{0, 7}));
  EXPECT_EQ(doc.GetIndexEntries()[1]->Code, u"XE \"félin\"");
  EXPECT_EQ(MarkIndexEntries(doc, words), 0);
  InsertIndex(doc, u"INDEX");
  // félin now stands in the index itself, and text there is not marked.
  EXPECT_EQ(MarkIndexEntries(doc, {{u"félin", u"XE x"}}), 0);
}

TEST(Index, ACapitalThatAWordOwesToItsPlaceMeansNothing) {
  TThesis doc(R"(Ail\par un ail. L'Ail\par Un plat : ail\par Ail\par)");
  // The selected Ail begins a paragraph, so its capital says nothing, and ail is found in all four
  // paragraphs. The one at {1, 10} follows "L'" and has a capital of its own, so the next line
  // leaves out "Un plat : ail" and finds three.
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{u"Ail", u"XE a", TDocPos{0, 0}}}), 4); });
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{u"Ail", u"XE b", TDocPos{1, 10}}}), 3); });

  TThesis listed(R"(du lait\par une pierre de Pierre\par une rose. Rose dort\par)");  // but names keep theirs
  // Words from a list have no place to judge by. Lait finds lait, as the text has no other; Pierre
  // passes over pierre and takes the name at 14; Rose and rose, both listed, get one mark each.
  MarkIndexEntries(listed, {{u"Lait", u"XE l"}, {u"Pierre", u"XE p"}, {u"Rose", u"XE R"}, {u"rose", u"XE r"}});
  ASSERT_EQ(listed.GetIndexEntries().Count(), 4);
  for (const auto& [index, start] : {std::pair(0, TDocPos{0, 3}), {1, {1, 14}}, {2, {2, 4}}, {3, {2, 10}}})
    EXPECT_EQ(listed.GetIndexEntries()[index]->Start, start);
}

TEST(Index, WhatWasSelectedIsMarkedAlsoInACompound) {
  TThesis doc(R"(Mme Saint-Clair parle, puis Clair\par Clair note\par Saint-Clair vote, Clairon non\par)");
  // Offset 10 is the Clair in Saint-Clair, so compounds count and the third paragraph is marked
  // too. Offset 28 is the Clair that stands alone, and then just the first two paragraphs match.
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{u"Clair", u"XE a", TDocPos{0, 10}}}), 3); });
  EXPECT_EQ(doc.GetIndexEntries()[0]->Start, (TDocPos{0, 10}));
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{u"Clair", u"XE b", TDocPos{0, 28}}}), 2); });
  EXPECT_EQ(doc.GetIndexEntries()[1]->Start, (TDocPos{0, 28}));
}

TEST(Index, AnEntryMayHoldAColon) {
  TThesis doc(R"(Je vis, je meurs : je me br\'fble\par)");
  // A plain colon parts an entry from its subentry, so those of the text get a backslash. The
  // index prints them without it.
  const std::u16string line = u"Je vis, je meurs : je me brûle", code = BuildXEField({WithMarkedColons(line)});
  EXPECT_EQ(code, u"XE \"Je vis, je meurs \\: je me brûle\"");
  // meurs lies inside the longer line, which is already taken, so one mark is set and not two.
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{line, code}, {u"meurs", u"XE \"mort:fin\""}}), 1); });
  EXPECT_EQ(FindIndexedWords(doc, code, {0, 0}), MakeParFragment(0, 0, 30));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  InsertIndex(doc, u"INDEX");
  EXPECT_EQ(doc.TextOf(ftIndex), "Je vis, je meurs : je me brûle, 1|");
}

TEST(Index, MarksAWordWithEitherApostropheAndBlank) {
  TThesis doc(R"(Jean L'H\'f4te du Bourg\par Anne L\rquote H\'f4te du\~Bourg\par)");
  for (const char16_t* word : {u"L’Hôte du Bourg", u"L'Hôte du\u00A0Bourg"})
    doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{word, std::u16string(u"XE ") + word}}), 2); });
}

TEST(Index, MarksAWordAlsoWhereItsAccentsStandApart) {
  TThesis doc(R"(Un me\u769?decin, m\'e9decin\par Le m\'e9\-decin\par Des me\u769?decins\par)");
  for (const char16_t* word : {u"médecin", u"me\u0301decin"})
    doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{word, std::u16string(u"XE ") + word}}), 2); });
  const TDocPos start = doc.GetIndexEntries()[0]->Start;
  EXPECT_EQ(start, (TDocPos{0, 3}));
  // Eight characters for a word of seven letters, since the accent counts as one here: 3 to 11.
  EXPECT_EQ(FindIndexedWords(doc, u"XE médecin", start), MakeParFragment(0, 3, 11));
  doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
  InsertIndex(doc, u"INDEX");
  EXPECT_EQ(doc.TextOf(ftIndex), "médecin, 1|");
}

TEST(Index, TheLongestEntryTakesThePlace) {
  TThesis doc(R"(Gratin de pommes de terre\par Des pommes de terre, deux pommes de terre, une tarte aux pommes\par)");
  // Inside "pommes de terre" the shorter word is not marked, even at offset 26, where the longer
  // one has had its mark for this paragraph. So pommes gets its mark at 57.
  doc.Act([&] { EXPECT_EQ(MarkIndexEntries(doc, {{u"pommes", u"XE p"}, {u"pommes de terre", u"XE t"}}), 3); });
  const std::pair<TDocPos, const char16_t*> entries[] = {{{0, 10}, u"XE t"}, {{1, 4}, u"XE t"}, {{1, 57}, u"XE p"}};
  for (int i = 0; i < 3; i++) {
    EXPECT_EQ(doc.GetIndexEntries()[i]->Start, entries[i].first);
    EXPECT_EQ(doc.GetIndexEntries()[i]->Code, entries[i].second);
  }
}

TEST(Index, AnEntryGoesWithItsWords) {
  // riz is 3 to 6, crème fraîche 10 to 23. The entry goes when its words are deleted whole (3 to
  // 7), or when a new text replaces more than them (3 to 9, "riz et"). It stays when they are
  // replaced exactly, when a part of them remains, or when just the text beside them goes.
  const struct {
    int Mark, From, To;
    const char16_t* Text;
    int Left;
  } cases[] = {
      {3, 3, 6, u"orge", 1}, {3, 3, 7, u"", 0},         {3, 0, 3, u"", 1},        {3, 3, 4, u"R", 1},
      {3, 4, 6, u"", 1},     {3, 3, 6, u"Riz rond", 1}, {6, 3, 6, u"orge", 1},    {6, 6, 9, u"", 1},
      {10, 10, 15, u"", 1},  {10, 10, 23, u"", 0},      {10, 10, 23, u"lait", 1}, {3, 3, 9, u"lait", 0},
  };
  for (const auto& [mark, from, to, text, left] : cases) {
    SCOPED_TRACE(testing::Message() << mark << ": " << from << "-" << to);
    TThesis doc(R"(du riz et cr\'e8me fra\'eeche\par)");
    doc.SetCaretAt(0, mark);
    InsertIndexEntry(doc, mark == 10 ? u"XE \"crème fraîche\"" : u"XE riz");
    const TFragment range = MakeParFragment(0, from, to);
    if (*text)
      doc.Do.ReplaceText(range, text);
    else
      doc.Do.DeleteText(range);
    EXPECT_EQ(doc.GetIndexEntries().Count(), left);
    // One undo takes back the edit but not the insertion of the entry, which must stand at its old
    // place again.
    doc.Undo();
    ASSERT_EQ(doc.GetIndexEntries().Count(), 1);
    EXPECT_EQ(doc.GetIndexEntries()[0]->Start, (TDocPos{0, mark}));
  }
}

TEST(Index, PageNumbersStandAtTheRightOfShortEntriesToo) {
  TThesis doc("\\par");
  InsertIndexEntry(doc, u"XE a");
  InsertIndex(doc, u"INDEX \\e \"\t\"");
  doc.PaginateAll();
  const TFragment index = doc.GetFieldRange(*doc.Find(ftIndex));
  // In "a", tab, "1" offset 2 is the page number. With an ordinary tab stop behind so short an
  // entry it would stand far to the left of 5000 twips.
  EXPECT_GT(doc.Pars[index.Start.Par]->Lines[0]->GetPixelX(2), doc.TwipsToPixelsX(5000));
}

TEST(Index, PageNumbersStayAtTheMarginOfTheirColumn) {
  TAnimals doc;
  InsertIndex(doc, u"INDEX \\c 2 \\e \"\t\"");
  doc.SetCaretAt(0, 0);
  InsertIndex(doc, u"INDEX \\e \"\t\"");
  const auto check = [&] {
    for (const TField* index : doc.CollectFields(doc.GetMainTextRange(), fkField, ftIndex)) {
      // In columns the first paragraph is the one with the opening break, so the entry looked at
      // is the second.
      const int entry = doc.GetFieldRange(*index).Start.Par + 1;
      EXPECT_EQ(TabManager->GetTable(doc.Pars[entry]->Format[ppTabs])[0].Position,
                doc.GetSection(entry)->GetColumnExtent(0).Width);
    }
  };
  for (const int32_t margin : {3000, 1000}) {
    doc.Act([&] { doc.Do.ApplySectionFormat(apWholeDocument, TPageSetup{.Left = margin, .Right = margin}); });
    // The tab stops have to follow the new margins before the indexes are updated here, and again
    // after the update.
    check();
    doc.SetCaretAt(0, 0);
    doc.Do.TypeText(u"\f");
    UpdateTablesAndFields(doc);
    check();
  }
}

TEST(Index, KeepsTheLookThatItWasGiven) {
  TAnimals doc;
  InsertIndex(doc, u"INDEX \\h A \\e \"\t\"");
  doc.Selection = doc.GetMainTextRange();
  doc.Do.FormatFont({{cpSize, 40}});
  doc.Do.FormatParagraphs({{ppSpaceAfter, 80}});
  const TField* index = doc.Find(ftIndex);
  // This is the heading C. Its italic must not spread to the entries, and its page break must stay
  // with the first paragraph alone.
  doc.Selection = TCompoundFragment(MakeParFragment(doc.GetFieldRange(*index).Start.Par, 0, 1));
  doc.Do.FormatFont({{cpItalic, 1}});  // one of the letters, not all
  doc.Do.FormatParagraphs({{ppPageBreakBefore, 1}});
  doc.Selection.Reset();
  doc.SetCaretAt(0, 0);
  InsertIndexEntry(doc, u"XE zèbre");
  doc.Do.TypeText(u"\f");
  UpdateAllForPrinting(doc);
  // The page break typed at the start moves each number on by one. zèbre was marked at the same
  // place and goes behind the break, to page 2.
  EXPECT_EQ(doc.TextOf(ftIndex), "C|chat|blanc\t3|noir\t2, 4|E|école\t5-7|Z|zèbre\t2|");
  const TFragment range = doc.GetFieldRange(*doc.Find(ftIndex));
  const TCharFormat look = doc.GetCommonCharFormat(range);
  EXPECT_EQ(look[cpSize], 40);
  EXPECT_EQ(look[cpItalic], 0);
  for (int par = range.Start.Par; par < range.End.Par; par++) {
    EXPECT_EQ(doc.Pars[par]->Format[ppSpaceAfter], 80);
    EXPECT_EQ(doc.Pars[par]->Format[ppPageBreakBefore], par == range.Start.Par);
  }
}

TEST(Index, AnEntryStaysBehindItsWordWhenTheTextGoesOn) {
  for (const char* text : {"beurre\\par", "beurre frais\\par"}) {
    // The mark stands behind its word. If it moved on with the caret, a new page would give beurre
    // the wrong number.
    for (const char16_t* next : {u"\r", u"\f", u"!"}) {
      TThesis doc(text);
      doc.SetCaretAt(0, 6);
      InsertIndexEntry(doc, u"XE beurre");
      doc.Do.TypeText(next);
      EXPECT_EQ(doc.GetIndexEntries()[0]->Start, (TDocPos{0, 6}));
    }
  }
  TThesis doc("le beurre\\par");  // and in front of it when that is parted from other text
  doc.SetCaretAt(0, 3);
  InsertIndexEntry(doc, u"XE beurre");
  doc.Do.TypeText(u"\r");
  EXPECT_EQ(doc.GetIndexEntries()[0]->Start, (TDocPos{1, 0}));
}

}  // namespace
