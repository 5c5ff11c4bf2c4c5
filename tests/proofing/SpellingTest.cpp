// Which words are wrong; the user's dictionaries; synonyms; completion.
#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/streams/Streams.h"
#include "platform/Dictionaries.h"
#include "proofing/Completion.h"
#include "proofing/Hyphenation.h"
#include "proofing/LanguageFiles.h"
#include "proofing/Thesaurus.h"
#include "proofing/spelling/SpellOptions.h"
#include "proofing/spelling/SpellWalk.h"
#include "proofing/spelling/Spellchecker.h"
#include "tests/proofing/ProofingTest.h"

namespace {

// The tests share three helpers. Mistakes turns a text into a document, scans its first paragraph
// and flattens the findings into one string, so a single comparison covers what is found, what is
// not, and the order. Install puts a dictionary file among the program's own and makes the
// checkers read it. User reaches the user's words of the French checker.
class Spelling : public ProofingTest {
 protected:
  // Doubled words with "2", those without a checker with "?".
  static std::string Mistakes(std::string_view text, int32_t language = French) {
    const auto doc = Make(text, language);
    std::string found;
    for (const TMisspelling& mistake : ScanSpelling(*doc, 0, 0, INT32_MAX).Found) {
      // The kind is used as an index into the suffixes, so a new kind of mistake needs a suffix
      // here, at its own place. A plain mistake has none: "le le orthografe" gives "le2
      // orthografe".
      found += (found.empty() ? "" : " ") + WideToUtf8(mistake.Word) + std::array{"", "2", "?"}[mistake.Kind];
    }
    return found;
  }
  static void Install(const std::u16string& name, std::string_view bytes) {
    // The name is appended directly to the folder. The file must be written before the checkers
    // are reloaded, or they would be built from what was there before.
    SaveFileBytes(GetAppFolder(SpellingFolder) + name, bytes);
    ReloadCheckers();
  }
  // Fetched anew on each call, so that no test holds on to a checker across Install or Restart.
  // The French dictionary must be there, as the pointer isn't tested.
  static TUserWords& User() { return GetSpellcheckManager().GetChecker(French)->User; }
};

TEST_F(Spelling, FindsTheMistakesAndNoOthers) {
  // Each text stands with its expected mistakes, none where the string is empty. Elided articles
  // and the sound parts of compounds aren't reported: "arc-en-cyel" gives "cyel". Of two equal
  // words the second is the mistake, as "Le  le" gives the small "le2"; case and extra spaces
  // don't matter, but a comma between them makes them no pair, and "nous nous" is good French.
  const std::pair<const char*, const char*> cases[] = {
      {"aujourd'hui aujourd’hui l'été peut-être cœur dit-il a-t-il 'mot' jusqu' etc. 1er MP3 12,5", ""},
      {"une orthografe, l’orthografe, un arc-en-cyel", "orthografe orthografe cyel"},
      {"l'EUROPE l’OTAN l'ÉCOLE d'UNIX L'HERBE lorsqu'Hélène puisqu’Antoine", ""},
      {"l'EUROPPE lorsqu'Hélaine", "EUROPPE Hélaine"},
      {"dic¬tion¬naire", ""},
      {"http://www.exemple.fr/orthografe jeen@exemple.fr rapporr.docx /usr/shaare/x", ""},
      {"le le chat, Le  le, nous nous lavons, le, le, elle le lit", "le2 le2"},
      {"EDITION Etat", "EDITION Etat"},
  };
  for (const auto& [text, mistakes] : cases) EXPECT_EQ(Mistakes(text), mistakes) << text;
  EXPECT_EQ(Mistakes("orthografe", NoProofing), "");
  // Without a checker one entry stands for the whole text: "gani" isn't reported after "habari".
  EXPECT_EQ(Mistakes("habari gani", Swahili), "habari?");
  // A word of any such length is reported in one piece, neither skipped nor cut.
  EXPECT_EQ(Mistakes(std::string(10000, 'a')), std::string(10000, 'a'));

  // Capitals may now lack their accents: EDITION and Etat, mistakes a moment ago, pass, while the
  // small "edition" and the truly wrong ORTHOGRAFE don't.
  GetAutocorrectManager().GetLangOptions(French).Flags |= lrPlainCapitals;
  ReloadCheckers();
  EXPECT_EQ(Mistakes("EDITION Etat ETE edition ORTHOGRAFE"), "edition ORTHOGRAFE");
  // This replaces the whole set of flags instead of adding one. So ORTHOGRAFE is skipped for its
  // capitals, but the doubled "le" is no longer reported either, and "ab3c" is.
  GeneralOptions.SCFlags = scSkipCapitals;
  EXPECT_EQ(Mistakes("ORTHOGRAFE le le ab3c"), "ab3c");
}

TEST_F(Spelling, SignsBehindAWordBelongToNone) {
  TDoc doc;
  // Font f1 has the symbol character set, so its J and n are pictures. They follow the words
  // without a space; taken for letters, they would make "chatJ" and "orthografeJn".
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\deflang1036{\fonttbl{\f0 Arial;}{\f1\fcharset2 Wingdings;}}\f0\lang1036 )"
                            R"(chat{\f1 J} orthografe{\f1 Jn} {\f1 J}\par})"));
  const TSpellScan scan = ScanSpelling(doc, 0, 0, INT32_MAX);
  ASSERT_EQ(scan.Found.size(), 1u);
  EXPECT_EQ(scan.Found[0].Word, u"orthografe");
}

TEST_F(Spelling, TheStressMarksOfCyrillicWordsAreNoLetters) {
  Install(u"ru.aff", "SET UTF-8\n");
  // A .dic file begins with the number of its words.
  Install(u"ru.dic", "2\nмой\nсёла\n");
  // The breve and the diaeresis make letters, й and ё, and count; the acute accent is mere stress
  // and is ignored in the lookup. So the first three words are known, while the last two are read
  // as "мои" and "села", which the dictionary lacks. They are reported with their accents, as they
  // stand in the text.
  EXPECT_EQ(Mistakes("мо\u0301и\u0306 мо\u0301й се\u0308ла\u0301 мо\u0301и се\u0301ла", 1049), "мо\u0301и се\u0301ла");
}

TEST_F(Spelling, ALongParagraphIsCheckedInParts) {
  std::string text;
  for (int i = 0; i < 60; i++) {
    // The run of a's grows from 0 to 3481 characters, so that the borders of the parts fall at
    // ever different places: inside words, addresses and pairs, and many times within one word.
    text +=
        "le le chat, l’orthografe jeen@exemple.fr/a " + std::string(static_cast<size_t>(i * i), 'a') + " un  un arc. ";
  }
  const auto doc = Make(text, French);
  using TPlaces = std::set<std::tuple<int32_t, int32_t, int>>;
  // A set, because a word that crosses a border may be found from both sides and must count once.
  const auto scan = [&](TPlaces& places, int32_t from, int32_t to) {
    for (const TMisspelling& mistake : ScanSpelling(*doc, 0, from, to).Found)
      places.emplace(mistake.Span.Pos.Offset, mistake.Span.Length, mistake.Kind);
  };
  TPlaces whole, parts;
  scan(whole, 0, INT32_MAX);
  for (int32_t from = 0; from < doc->GetParLength(0); from += 97) scan(parts, from, from + 97);
  // Two empty sets would be equal too. The doubled "le" and "un" and "orthografe" give 180 places
  // in 60 rounds; more than 200 means that the long runs are found as well.
  EXPECT_GT(whole.size(), 200u);
  EXPECT_EQ(whole, parts);
}

TEST_F(Spelling, ASuggestionReplacesOnlyTheWordThatStillStandsThere) {
  const auto doc = Make("Son orthografe.");
  // Offset 8 lies inside "orthografe", which begins at 4.
  doc->SetCaretAt(0, 8);
  const TMisspelling mistake = CheckCaretWord(*doc).value();
  EXPECT_EQ(GetSuggestions(mistake).at(0), u"orthographe");
  // From the n of "Son" into the wrong word. Typing x over this selection leaves "Soxografe.", so
  // the mistake found before no longer matches its place and must not be replaced; after Undo it
  // matches again.
  doc->Select(0, 2, 0, 8);
  EXPECT_FALSE(CheckCaretWord(*doc));  // it must hold the whole selection
  doc->Do.TypeText(u"x");
  EXPECT_FALSE(ReplaceMisspelling(*doc, mistake, u"orthographe"));
  doc->Undo();
  EXPECT_TRUE(ReplaceMisspelling(*doc, mistake, u"orthographe"));
  EXPECT_EQ(TextOf(*doc), "Son orthographe.");
}

TEST_F(Spelling, AWordAddedFromTheStartOfASentenceIsKnownInsideOneToo) {
  const auto doc = Make("Zorglubez tous. Un Veltrano. ZORG.");
  std::string added;
  for (const TMisspelling& mistake : ScanSpelling(*doc, 0, 0, INT32_MAX).Found) {
    // The entry depends on the place in the text, hence the document as an argument. "Zorglubez"
    // owes its capital to the start of the sentence and loses it; "Veltrano" has its own; "ZORG"
    // also begins a sentence but is written in capitals throughout and stays.
    added += WideToUtf8(GetEntryToAdd(*doc, mistake)) + " ";
  }
  EXPECT_EQ(added, "zorglubez Veltrano ZORG ");
}

TEST_F(Spelling, AddedWordsOutliveTheProgramAndIgnoredOnesDoNot) {
  User().NewDictionary();
  User().AddToUserDictionary(0, u"Veltrano");
  // A pair of words as an entry permits this doubling, which would otherwise be reported as "le2".
  User().AddToUserDictionary(0, u"le le");
  User().IgnoreWord(u"zorglub");
  const char* text = "Veltrano, VELTRANO, veltrano d’Veltrano Zorglub le le";
  // An entry with a capital also covers the word in full capitals and behind an elision, but not
  // in small letters. The ignored "zorglub" covers "Zorglub".
  EXPECT_EQ(Mistakes(text), "veltrano");
  Restart();
  EXPECT_EQ(Mistakes(text, 2060), "veltrano Zorglub");  // in Belgium too
  EXPECT_EQ(GetSpellcheckManager().GetChecker(French)->Suggest(u"Veltarno").at(0), u"Veltrano");
}

TEST_F(Spelling, TheLikelyFrenchWordIsSuggestedFirst) {
  // Forgotten accents, apostrophes, double letters and final letters, and oe for œ. Being
  // somewhere in the list isn't enough: the wanted word must come first, with the capital that was
  // typed.
  const std::pair<const char16_t*, const char16_t*> slips[] = {{u"deliberation", u"délibération"},
                                                               {u"Quil", u"Qu'il"},
                                                               {u"lhopital", u"l'hôpital"},
                                                               {u"oedeme", u"œdème"},
                                                               {u"dosier", u"dossier"},
                                                               {u"ca", u"ça"},
                                                               {u"apres", u"après"},
                                                               {u"meme", u"même"},
                                                               {u"troi", u"trois"},
                                                               {u"dout", u"doute"},
                                                               {u"temp", u"temps"},
                                                               {u"Enfan", u"Enfant"}};
  for (const auto& [typed, wanted] : slips)
    EXPECT_EQ(GetSpellcheckManager().GetChecker(French)->Suggest(typed).at(0), wanted);
}

TEST_F(Spelling, TheWalkGoesRoundThroughTheNotes) {
  TDoc doc;
  TDocBuilder(doc)
      .Format({{cpLanguage, French}})
      .Par(u"Unn motz ici.")
      .Text(u"Deuxx motz et et troiss motz")
      .Note(u" Notte")
      .Par();
  doc.FormatFont(doc.GetDocumentRange(), {{cpLanguage, French}});
  // Offset 20 is inside "troiss", which is still reported whole. From there the walk goes on to
  // the end, through the note, and then from the top back to its start.
  TSpellWalk walk(doc, TDocPos{1, 20});
  std::string seen;
  while (const auto mistake = walk.Next()) {
    seen += WideToUtf8(mistake->Word) + " ";
    // The two other "motz" don't appear in what was seen, since they are replaced without being
    // reported.
    if (mistake->Word == u"motz") walk.ReplaceAlways(*mistake, u"paroles");
    // An empty replacement takes out the second "et" and the space that parted the two.
    if (mistake->Kind == TMisspelling::Doubled) walk.Replace(*mistake, {});
  }
  EXPECT_EQ(seen, "troiss motz Notte Unn Deuxx et ");
  // The replacements before the starting place shift it, and the walk must still end there. The
  // text is compared by its beginning because the note comes after it.
  EXPECT_TRUE(TextOf(doc).starts_with("Unn paroles ici.|Deuxx paroles et troiss paroles")) << TextOf(doc);
}

TEST_F(Spelling, WhatIsAlwaysReplacedIsReplacedEverywhereThoughTheWalkEndsBefore) {
  TDoc doc;
  TDocBuilder(doc).Par(u"Un motz.").Par(u"Deuxx motz.");
  doc.FormatFont(doc.GetDocumentRange(), {{cpLanguage, French}});
  TSpellWalk walk(doc, TDocPos());
  walk.ReplaceAlways(*walk.Next(), u"mot");
  // The second "motz" lies behind "Deuxx", where the walk never came, so ending it has to do the
  // rest.
  walk.End();
  EXPECT_TRUE(TextOf(doc).starts_with("Un mot.|Deuxx mot.")) << TextOf(doc);
}

TEST_F(Spelling, TheUsersFilesAreReadInTheirOwnEncoding) {
  Install(u"sw.aff", "SET ISO8859-15\nTRY \xE9\n");
  // In ISO 8859-15 the byte BD is œ, while in ISO 8859-1 it is a fraction; "œil" is known only if
  // the declared encoding is used.
  Install(u"sw.dic", "2\ncaf\xE9\n\xBDil\n");
  // The letters ż and ł don't exist in that encoding, so the word can't even be passed on to the
  // dictionary as it is, and counts as a mistake.
  EXPECT_EQ(Mistakes("café œil cafe żółw", Swahili), "cafe żółw");
  EXPECT_EQ(Mistakes("cafe\u0301 cafe\u0300", Swahili), "cafe\u0300");  // the accent is a character of its own
  EXPECT_EQ(GetSpellcheckManager().GetChecker(Swahili)->Suggest(u"cafe").at(0), u"café");
  // The literal is split because 1 and b are hexadecimal digits and would be drawn into the
  // escape. The pattern allows a break between é and b.
  Install(u"hyph_sw.dic",
          "ISO8859-1\n\xE9"
          "1b\n");
  EXPECT_EQ(GetHyphManager().GetBreakPositions(Swahili, u"ééébbb"), std::vector{3});
  // The result counts the characters of the text as given: with two accents standing apart, the
  // same break comes at 5 instead of 3.
  EXPECT_EQ(GetHyphManager().GetBreakPositions(Swahili, u"e\u0301ée\u0301bbb"), std::vector{5});
}

TEST_F(Spelling, GermanJoinsSmallWordsWithAnApostrophe) {
  constexpr int32_t german = 1031;
  Install(u"de_DE.aff", "SET UTF-8\n");
  Install(u"de_DE.dic", "5\nwie\ngeht\nauf\nFrage\nAuto\n");
  // "geht's", "auf’m" and "'ne" pass though the word list has none of them. Without its apostrophe
  // "ne" is wrong, and a noun such as "Auto" takes no 's.
  EXPECT_EQ(Mistakes("Wie geht's auf’m Auto 'ne Frage ne Auto's", german), "ne Auto's");
}

TEST_F(Spelling, DamagedFilesCountAsMissing) {
  std::string noise;
  // A generator with a fixed start, so each run gets the same noise and a failure can be repeated.
  // The unsigned product wraps around by definition.
  for (uint32_t i = 0, x = 1; i < 20000; i++) noise += static_cast<char>((x = x * 1103515245 + 12345) >> 16);
  for (const auto* name : {u"sw.aff", u"sw.dic", u"hyph_sw.dic", u"th_sw_v2.dat", u"th_sw_v2.idx"})
    Install(name, noise);
  EXPECT_EQ(Mistakes("habari", Swahili), "habari?");
  EXPECT_FALSE(GetSpellcheckManager().HasChecker(Swahili));
  EXPECT_TRUE(GetHyphManager().GetBreakPositions(Swahili, u"habari").empty());
  EXPECT_TRUE(GetThesaurus().LookUp(u"habari", Swahili).empty());
  EXPECT_NE(DescribeMissingFile(ldSpelling, Swahili).find("endommagé"), std::string::npos);

  // Files that begin well.
  Install(u"is.aff", "SET UTF-8\n" + noise);
  Install(u"is.dic", "100\n" + noise);
  // The index promises 100 entries and has one. Its 6 is the right offset, just behind the six
  // bytes of the first line, so the lookup does reach the entry in the other file, which claims
  // two billion meanings.
  Install(u"th_is_v2.idx", "UTF-8\n100\nhús|6\n");
  Install(u"th_is_v2.dat", "UTF-8\nhús|2000000000\n" + noise);
  // There is no question mark, so a checker was opened; it merely doesn't know the word.
  EXPECT_EQ(Mistakes("hús", 1039), "hús");
  EXPECT_TRUE(GetThesaurus().LookUp(u"hús", 1039).empty());
  EXPECT_TRUE(GetThesaurus().LookUp(u"orð", 1039).empty());
}

// What the libraries don't survive.
TEST_F(Spelling, FilesOfWhichOneLineIsDamagedCountAsMissingToo) {
  const std::u16string folder = GetAppFolder(SpellingFolder);
  // AM defines numbered aliases for the data behind a word. The first dictionary refers to one by
  // its number and opens; the second has the same affixes but writes the data out. In the third,
  // FF is no valid UTF-8.
  struct {
    const char *Affixes, *Words;
    bool Opens;
  } dictionaries[] = {{"SET UTF-8\nAM 1\nAM st:x\n", "1\ncheval\t1\n", true},
                      {"SET UTF-8\nAM 1\nAM st:x\n", "1\ncheval st:cheval\n", false},
                      {"SET UTF-8\nKEY azerty|qs\xFF\n", "1\ncheval\n", false}};
  for (const auto& test : dictionaries) {
    Install(u"sw.aff", test.Affixes);
    Install(u"sw.dic", test.Words);
    EXPECT_EQ(TSpellingDictionary::Open(folder + u"sw.dic") != nullptr, test.Opens) << test.Affixes << test.Words;
  }
  // The numbers after a replacement are its start and length. In "ck" two letters can be replaced
  // from the first on; "ll" doesn't have the three that the second line wants.
  for (const auto& [patterns, opens] :
       {std::pair("UTF-8\nc1k/k=k,1,2\nNEXTLEVEL\n", true), std::pair("UTF-8\nl1l/ll=l,1,3\nNEXTLEVEL\n", false),
        std::pair("UTF-8\na% 0666\n", false)}) {
    std::string text = patterns;
    // The percent sign stands for 97 letters, which makes a line of 103 characters and keeps the
    // table readable.
    if (const size_t place = text.find('%'); place != text.npos) text.replace(place, 1, std::string(97, 'b'));
    Install(u"hyph_sw.dic", text);
    EXPECT_EQ(THyphenPatterns::Open(folder + u"hyph_sw.dic") != nullptr, opens) << patterns;
  }
}

TEST_F(Spelling, AMissingDictionaryNamesItsPackage) {
  // The quotation marks are part of what is sought, so that a longer package name doesn't pass.
  EXPECT_NE(DescribeMissingFile(ldSpelling, Swahili).find("\"hunspell-sw\""), std::string::npos);
  EXPECT_NE(DescribeMissingFile(ldSynonyms, 5129).find("\"mythes-en-us\""), std::string::npos);  // New Zealand
}

TEST_F(Spelling, SynonymsTakeTheCaseOfTheWord) {
  // The plural leads to the entry of the singular. A count of exactly 1 also rules out that a
  // synonym is listed twice.
  for (const auto* word : {u"maison", u"Maisons"}) {
    EXPECT_EQ(std::ranges::count(GetThesaurus().LookUp(word, French).at(0).Synonyms, u"demeure"), 1);
  }
  // The synonym is always passed in small letters and takes its capitals from the word replaced.
  // The full stop and the elided article stay.
  const std::pair<const char*, const char*> cases[] = {
      {"Maison", "Demeure"}, {"MAISON", "DEMEURE"}, {"maison.", "demeure."}, {"l’asile", "l’demeure"}};
  for (const auto& [text, result] : cases) {
    const auto doc = Make(text);
    doc->SetCaretAt(0, 3);
    ReplaceBySynonym(*doc, FindWordToLookUp(*doc), u"demeure");
    EXPECT_EQ(TextOf(*doc), result);
  }
}

TEST_F(Spelling, WordsAreCompletedButThoseOfSecretDocumentsAreNotKept) {
  const auto offered = [](std::string_view text) {
    const auto doc = Make(text);
    // The length of a paragraph includes its mark, so the caret comes just before it, behind the
    // last letter. Without an offer nothing is accepted, and the result is empty.
    doc->SetCaretAt(0, doc->GetParLength(0) - 1);
    const TCompletions offer = GetCompletions(*doc);
    return AcceptCompletion(*doc, offer, 0) ? TextOf(*doc) : "";
  };
  // The word is collected while the document still has its first format; the one it has when it
  // closes decides. Saving comes before closing, so a word written out too early would show up
  // after the restart.
  const auto type = [](std::string_view word, TDocFormat atTheEnd) {
    const auto doc = Make(word);
    CollectTypedWord(*doc, {0, doc->GetParLength(0) - 1});
    doc->Format = atTheEnd;
    GetCompletionManager().SaveWords();
    GetCompletionManager().DocumentClosed(*doc);
  };
  type("L’Anticonstitutionnellement", dfRTF);
  type("Confidentiellement", dfCOD);
  type("orthografiquement", dfRTF);
  // The space in front is dropped and the straight apostrophe becomes a curly one, as the offer
  // below shows. The longest entry has 63 characters.
  EXPECT_TRUE(AddToWordCompletion(French, u" Veuillez agréer l'expression"));
  EXPECT_TRUE(AddToWordCompletion(French, std::u16string(63, u'z')));
  EXPECT_FALSE(AddToWordCompletion(French, std::u16string(64, u'z')));
  Restart();
  GetSpellcheckManager().GetChecker(French);
  EXPECT_EQ(offered("Antic"), "Anticonstitutionnellement");
  EXPECT_EQ(offered("Un anti"), "");  // a whole word
  // An entry of several words is matched across the space, not just by the word at the caret.
  EXPECT_EQ(offered("Veuillez ag"), "Veuillez agréer l’expression");
  EXPECT_EQ(offered("confid"), "");
  EXPECT_EQ(offered("orthog"), "");
}

}  // namespace
