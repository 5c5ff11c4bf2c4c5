// The automatic correction, as one types and in a pass. Lists, tables and rules: tests/shell/ProofingTest.cpp.
#include "proofing/autocorrect/Autocorrect.h"

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/text/Text.h"
#include "proofing/WordForms.h"
#include "proofing/spelling/Misspellings.h"
#include "proofing/spelling/Spellchecker.h"
#include "tests/proofing/ProofingTest.h"

namespace {

// Each test feeds text to the correction by one of two ways: Type and Typed call AutoCorrectTyped
// after single characters, while the tests of the pass run AutoCorrectDocument over a finished
// text, with TAnswers in the user's place. Results are read back with TextOf, where "|" stands for
// the end of a paragraph and "~" for the space that the correction sets beside French quotes and
// signs, or with Levels where raising and lowering matter.
class Autocorrect : public ProofingTest {
 protected:
  // Starts from an empty document, so the whole text counts as newly typed and may be corrected.
  // Text given to Make instead is there before the first key, which several tests need for the
  // opposite case.
  static std::unique_ptr<TDoc> Typed(std::string_view text, int32_t language = French) {
    auto doc = Make("", language);
    Type(*doc, text);
    return doc;
  }

  // Inserts a character first and corrects afterwards, so the correction finds the character in
  // the text already. A Backspace in the text deletes the character before the caret and calls no
  // correction; it needs a caret that isn't at the start of a paragraph, as the offset would
  // become -1.
  static void Type(TDoc& doc, std::string_view text) {
    for (const char16_t c : Utf8ToWide(text)) {
      const TDocPos before = doc.Caret;
      if (c == u'\b') {
        doc.Do.DeleteText(MakeCharFragment(before.Par, before.Offset - 1));
        continue;
      }
      doc.Do.TypeText({&c, 1});
      // After a paragraph break the caret is in the new paragraph, but the word to correct is in
      // the one just left. So the place before the break is passed for '\r', and the caret for
      // other characters.
      AutoCorrectTyped(doc, c, c == u'\r' ? before : doc.Caret);
    }
  }

  // "^" for each raised character, "v" for each lowered one.
  static std::string Levels(TDoc& doc) {
    std::string levels;
    // An offset gives the format of the character before it, hence the start at 1. The length
    // counts the paragraph's end mark, so "1er an" has length 7 and yields six signs, ".^^...".
    // The value of cpVertPos is the index into ".^v", so the order of these signs must follow the
    // values 0, raised and lowered. Only the first paragraph is read.
    for (int32_t i = 1; i < doc.GetParLength(0); i++) levels += ".^v"[doc.Pars[0]->GetPlainFormat(i)[cpVertPos]];
    return levels;
  }

  // Plays the user during a pass: gives the prepared answers in turn and keeps the questions, so a
  // test can count them and read their wording.
  struct TAnswers : TPassQuestions {
    explicit TAnswers(std::vector<TPassAnswer> answers) : Next(std::move(answers)) {}
    TPassAnswer Ask(const std::string& question, const std::u16string&) override {
      Asked.push_back(question);
      // The question has been stored already, so the size is 1 for the first one and the index 0.
      // Past the end of the list the index stays on the last answer, which is why {paAutomatic} is
      // enough for a whole pass. The list must not be empty, or the index would wrap below zero.
      return Next[std::min(Asked.size(), Next.size()) - 1];
    }
    std::vector<TPassAnswer> Next;  // the last one again and again
    std::vector<std::string> Asked;
  };
};

TEST_F(Autocorrect, AsOneTypes) {
  // Most texts end with a space, a sign or "\r" because a word is corrected when the character
  // after it comes; "BOnjour " needs its space, while in "5,5 %" the sign itself is enough. Cases
  // that must stay as typed stand next to similar ones that change: "L'alinéa (c)" keeps its
  // letter, but "3.2 (c) 2026" gets "©".
  const struct {
    const char *Typed, *Result;
    // A case without a third value is typed in French.
    int32_t Language = French;
  } cases[] = {
      {"il dit \"oui\" à l'ami. ", "Il dit «~oui~» à l’ami. "},
      {"BOnjour ", "Bonjour "},
      {"Le coeur, l'oeuvre, un coefficient, OEUF. ", "Le cœur, l’œuvre, un coefficient, ŒUF. "},
      {"Chez coeur.oeuvres@exemple.fr ou au-coeur.org, ", "Chez coeur.oeuvres@exemple.fr ou au-coeur.org, "},
      {"Des pommes, etc. et M. de Sade (assoc. loi 1901). oui ",
       "Des pommes, etc. et M. de Sade (assoc. loi 1901). Oui "},
      {"Parmis eux, PARMIS eux (c) ... ", "Parmi eux, PARMI eux (c) … "},
      {"Quoi ? rien : tant pis !", "Quoi~? Rien~: tant pis~!"},
      {"40 € et 5,5 %", "40~€ et 5,5~%"},
      {"le « Clos »; « Rucher », «", "Le «~Clos~»; «~Rucher~», «"},
      {"\"viens !\" dit-il ", "«~Viens~!~» dit-il "},
      {"En mai '68 l'\"ami\" ", "En mai ’68 l’«~ami~» "},
      {"a) un\riv. deux\r", "a) un|iv. Deux|"},
      {"quoi ? dit-il. ah ! si tu savais ! où vas-tu ? demanda Marthe. ",
       "Quoi~? dit-il. Ah~! Si tu savais~! Où vas-tu~? demanda Marthe. "},
      {"Quoi ? lui demande-t-elle. Non ! s'écrie Paul. Où ? me répond Marthe ",
       "Quoi~? lui demande-t-elle. Non~! s’écrie Paul. Où~? me répond Marthe "},
      {"Quoi ? reste-t-il du pain ? lui aussi part ! demande à Paul ! lui ? cela va ? peut-être ",
       "Quoi~? Reste-t-il du pain~? Lui aussi part~! Demande à Paul~! Lui~? Cela va~? Peut-être "},
      {"2 c. à s. de farine, 3 pers. max. par table. chez A. de Musset à 10 h. puis ",
       "2 c. à s. de farine, 3 pers. max. par table. Chez A. de Musset à 10 h. Puis "},
      {"n. m. corde, adj. et pl. dans\rv. tr. haler ", "n. m. corde, adj. et pl. dans|v. tr. haler "},
      {"Un, i. e. deux, c.-à-d. deux, p. ex. deux, av. J.-C. et, cf. art. cité, vol. et chap. cités, éd. revue. puis ",
       "Un, i. e. deux, c.-à-d. deux, p. ex. deux, av. J.-C. et, cf. art. cité, vol. et chap. cités, éd. revue. Puis "},
      {"voir p.ex. fig. 3, c.à.d. un, av.J.-C. et sur www.ex. puis ",
       "Voir p.ex. fig. 3, c.à.d. un, av.J.-C. et sur www.ex. Puis "},
      {"n. pere.\ra. un\rb. deux\rn. tr. un\rM. le maire\rIl (dort). -> lit. \"Oui\". -> non\r-> oui ",
       "n. pere.|a. Un|b. Deux|n. tr. un|M. le maire|Il (dort). → lit. «~Oui~». → non|→ oui "},
      {"x = 5, y = ax\ra = b\rf(x) = 3\rà Paris. y a\r", "x = 5, y = ax|a = b|f(x) = 3|À Paris. Y a|"},
      {"ə comme dans le. ʃa\rvɐˈda. eau ", "ə comme dans le. ʃa|vɐˈda. Eau "},
      {"əla ", "Əla ", 1068},
      {"ŋ comme ici. œ̃ non. θri. µg et. β-carotène. και ça\r", "ŋ comme ici. œ̃ non. θri. µg et. β-carotène. Και ça|"},
      {"øl ", "Øl ", 1030},
      {"x2 et y\rn_i croît\rv₀ = f(c) \r2e jour ", "x2 et y|n_i croît|v₀ = f(c) |2e jour "},
      {"v->max\rn->infini\rx->0\ry' + ay = 0\rx'(t) = v\rk-1 = 3\rk-12 = 3\rq- et q+\r",
       "v→max|n→infini|x→0|y’ + ay = 0|x’(t) = v|k-1 = 3|k-12 = 3|q- et q+|"},
      {"l'été vient. à l'école. a-t-il faim ? reste-t-il du pain ? y a-t-il de l'eau. l'ONU est là. l'\"ami\" dort. "
       "e-mail ",
       "L’été vient. À l’école. A-t-il faim~? Reste-t-il du pain~? Y a-t-il de l’eau. L’ONU est là. L’«~ami~» dort. "
       "E-mail "},
      {"Il dit \" oui \" et \"n'\", un pseudo-\"ami\" répondit :\"Non\"\r",
       "Il dit «~oui~» et «~n’~», un pseudo-«~ami~» répondit~:«~Non~»|"},
      {"Les '68ards, le rock 'n' roll des '90s\r", "Les ’68ards, le rock ’n’ roll des ’90s|"},
      {"Coeur, un AE, ", "Cœur, un AE, "},
      {"Laetitia lit (a), (b) et (c) du Markup Language, le rayon (r) ",
       "Laetitia lit (a), (b) et (c) du Markup Language, le rayon (r) "},
      {"L'alinéa (c)\rL'article L. 3.2 (c) et 4 (c)\rLe logiciel 3.2 (c) 2026\r(b) un\r\r(c) deux\r(c) 2026 ",
       "L’alinéa (c)|L’article L. 3.2 (c) et 4 (c)|Le logiciel 3.2 © 2026|(b) un||(c) deux|© 2026 "},
      {"La marque Bic(R), le (R)-carvone, Copyright (c) Rey, (c) Rey ",
       "La marque Bic®, le (R)-carvone, Copyright © Rey, (c) Rey "},
      {"mg : un\rttt habituel\rMArtineau, KMail. A. de Musset, IVe s. av. J.-C. et plan B. nous ",
       "mg~: un|ttt habituel|Martineau, KMail. A. de Musset, IVe s. av. J.-C. et plan B. Nous "},
      {"Un écran de 15\" et \"3\" ", "Un écran de 15\" et «~3~» "},
      {"Soit y\" + y = 0 et \"plan B\" ", "Soit y\" + y = 0 et «~plan B~» "},
      {"Arch. dép. des Alpes, fol. vingt. puis ", "Arch. dép. des Alpes, fol. vingt. Puis "},
      {"Led. sr. de Vigny doit 6 d. de cire, f. 12 r. et v., la cap. de la région. puis ",
       "Led. sr. de Vigny doit 6 d. de cire, f. 12 r. et v., la cap. de la région. Puis "},
      {"jean@exemple.fr ", "jean@exemple.fr "},
      {"www.exemple.fr/wiki/L'Avare, www.exemple.fr/l'1 et www.exemple.fr/a...b->c?d=\"e\"&f ",
       "www.exemple.fr/wiki/L'Avare, www.exemple.fr/l'1 et www.exemple.fr/a...b->c?d=\"e\"&f "},
      {"L'\"www.exemple.fr/a\" d'www.exemple.fr... ", "L’«~www.exemple.fr/a~» d’www.exemple.fr… "},
      {"Des CDs à 2 GHz, bONJOUR ", "Des CDs à 2 GHz, bONJOUR "},  // Caps Lock is off
      {"LEs TDs de HCl et SOx, au stade IVa, PAs 120, des BUs ",
       "Les TDs de HCl et SOx, au stade IVa, PAs 120, des BUs "},
      {"Si x != y, x := 3 ! ", "Si x != y, x := 3~! "},
      {"Soit y'' + y' = f''(x), s''(t) et f''' à 30'' ", "Soit y’’ + y’ = f’’(x), s’’(t) et f’’’ à 30’’ "},
      {"Dit ''oui'' à l''ami' ", "Dit ‘‘oui’’ à l’‘ami’ "},
      {"A <=> b --> c <- d <-> e => f -> g ---> h x<-5 ", "A ⇔ b → c ← d ↔ e ⇒ f → g ---> h x<-5 "},
      {"Il est 12345 ", "Il est 12345 "},
      {"\"it's teh 'end',\" tell 'em ", "“It’s the ‘end’,” tell ’em ", English},
      {"And i'll see if i've x(i) ", "And I’ll see if I’ve x(i) ", English},
      {"'tis --\"so\" in section 4(a)(c) ", "’Tis --“so” in section 4(a)(c) ", English},
      {"!Hola! la 1a vez en el 312 a. de C. fue ", "¡Hola! La 1ª vez en el 312 a. de C. fue ", Spanish},
      {"!Hola ! ?Y ahora ?! !Si! ", "¡Hola ! ¿Y ahora ?! ¡Si! ", Spanish},
      {"Ein \"Wort\" ", "Ein „Wort“ ", 1031},
      {"\"Der 'Ausweis' da\", 'gib's mir, wie geht's?' Hans' Rad und 'ne Uhr ",
       "„Der ‚Ausweis‘ da“, ‚gib’s mir, wie geht’s?‘ Hans’ Rad und ’ne Uhr ", 1031},
      {"Mówi (\"tak\"). ", "Mówi („tak”). ", 1045},
      {"Он сказал \"да\". ", "Он сказал «да». ", 1049},
      {"Hunde usw. gehen, d. h. laufen, bzw. sitzen ca. eine Stunde. dann ",
       "Hunde usw. gehen, d. h. laufen, bzw. sitzen ca. eine Stunde. Dann ", 1031},
  };
  for (const auto& [typed, result, language] : cases) {
    const auto doc = Typed(typed, language);
    EXPECT_EQ(TextOf(*doc), result);
    // Corrections change the length of the text before the caret, for example "..." becomes one
    // character, yet the caret must still be at the end of the last paragraph. One is taken off
    // for the end mark that Length counts.
    EXPECT_EQ(doc->Caret, (TDocPos{doc->Pars.Count() - 1, doc->Pars.Last()->Length() - 1})) << typed;
  }
}

TEST_F(Autocorrect, NoCapitalComesIntoASentence) {
  // Language numbers as Windows defines them, in the form that Make takes.
  constexpr int32_t german = 1031, dutch = 1043;
  // Points, colons and line ends after which a small letter must stay, beside those after which it
  // must not. In "8 h. à 9 h. puis" the first "h." is followed by "à" and changes nothing, while
  // the second ends the sentence and gives "Puis". After "Prendre :" the lines "sel" and "eau"
  // stay small as items, until the empty paragraph lets "je" become "Je". The language counts too:
  // the line after a greeting with a comma gets a capital in French, but not in the German and
  // Italian cases.
  const struct {
    const char *Typed, *Result;
    int32_t Language = French;
  } cases[] = {
      {"À l'av. du Lac, l'O.N.U. a dit, art. 5 let. b LTF, s.v.p. lire. puis ",
       "À l’av. du Lac, l’O.N.U. a dit, art. 5 let. b LTF, s.v.p. lire. Puis "},
      {"De 8 h. à 9 h. puis 5 fr. la pièce. la mer. le lac, mer. et jeu. après-midi ",
       "De 8 h. à 9 h. Puis 5 fr. la pièce. La mer. Le lac, mer. et jeu. après-midi "},
      {"Né le 12.3. et mort en 1998. et ", "Né le 12.3. et mort en 1998. Et "},
      {"Le 2. und 3. Mai, der IV. grosse, 1998. und\r1. erstens ",
       "Le 2. und 3. Mai, der IV. grosse, 1998. Und|1. Erstens ", german},
      {"M. ..... autorise, le .... voir. ah...\r..... francs ", "M. ..... autorise, le .... voir. ah…|..... francs "},
      {"Prendre :\rsel\reau\r\rje vous ", "Prendre~:|sel|eau||Je vous "},
      {"Il faut :\rPaul\rdes clous\r", "Il faut~:|Paul|des clous|"},
      {"Chers amis,\ril faut :\r\rde l'eau\rdu sel ;\rdu riz.\rvoir ",
       "Chers amis,|Il faut~:||de l’eau|du sel~;|du riz.|Voir "},
      {"Am 12.3. kommt er, vom 5.6. bis 7.6. haben wir 1998. dann ",
       "Am 12.3. kommt er, vom 5.6. bis 7.6. haben wir 1998. Dann ", german},
      {"Guten Tag,\r\rvielen Dank.\rich ", "Guten Tag,||vielen Dank.|Ich ", german},
      {"Caro Marco,\rcome stai ", "Caro Marco,|come stai ", 1040},
      {"Tabac : 0. alcool : 3. puis ", "Tabac~: 0. Alcool~: 3. Puis "},
      {"Écho. abdo. normale le 12 vend. an IV ", "Écho. abdo. normale le 12 vend. an IV "},
      {"Tartare *\r* servi cru ", "Tartare *|* servi cru "},
      {"Va ! a dit Paul ! a dormi Paul ! songeait-il ! eh bien ! puis ",
       "Va~! a dit Paul~! A dormi Paul~! songeait-il~! Eh bien~! Puis "},
      {"'s morgens. ijs ", "’s Morgens. IJs ", dutch},
      {"Env. du mois, 3 fois/sem. pendant un mois à 50 km/h. puis à 8h. le week-end. avec linux. c'est ",
       "Env. du mois, 3 fois/sem. pendant un mois à 50 km/h. Puis à 8h. Le week-end. Avec linux. C’est "},
      {"Il prend 5 mg/j. pendant un mois, puis 40 ml/h. en perfusion. il ",
       "Il prend 5 mg/j. pendant un mois, puis 40 ml/h. en perfusion. Il "},
      {"Du lu. au ve. dès 8 h. env. sans 5kg. de pré. il ", "Du lu. au ve. dès 8 h. env. sans 5kg. de pré. Il "},
      {"Le trés. vint.. sans Ph. de Sade. \"Viens.\" dit-il, \"oui\",\"non\" ? etc. ",
       "Le trés. vint.. sans Ph. de Sade. «~Viens.~» dit-il, «~oui~»,«~non~»~? etc. "},
      {"Le mot\"oui, dit-il\" et un écran 5\"x7\" ", "Le mot «~oui, dit-il~» et un écran 5\"x7\" "},
      {"Menu à 5 €*\r* servi cru\rou\rsans la coro. du 5, la face post. de la main ",
       "Menu à 5~€*|* servi cru|ou|Sans la coro. du 5, la face post. de la main "},
      {"Mo.–Fr. offen ", "Mo.–Fr. offen ", german},
      {"Die Bahnhofstr. und 'ne Nr. Ja! 'ne Kundennr. und ", "Die Bahnhofstr. und ’ne Nr. Ja! ’ne Kundennr. und ",
       german},
  };
  for (const auto& [typed, result, language] : cases) EXPECT_EQ(TextOf(*Typed(typed, language)), result);
}

// "|" in the text is where the caret comes to.
TEST_F(Autocorrect, OnlyWhatHasComeSinceTheCaretIsCorrected) {
  // The part of the text before typing comes from Make, so it is old text. "un coeur" followed by
  // a point stays, as nothing in the word has changed, but "parmi" followed by "s " is corrected,
  // because a letter was added to the word. A Backspace counts as a change as well: "parmisx"
  // without its "x" becomes "Parmi". An old straight quote also keeps the closing one straight.
  const struct {
    const char *Text, *Typed, *Result;
  } cases[] = {
      {"n. lion|", "\r", "n. lion|"},
      {"lion|", "\r", "lion|"},
      {"parmis|", " ", "parmis "},
      {"un coeur|", ".", "un coeur."},
      {"chat|", "s. parmis ", "Chats. Parmi "},
      {"parmi|", "s ", "Parmi "},
      {"parmis|deux", " ", "Parmi deux"},
      {"parmisx|", "\b\r", "Parmi|"},
      {"\"oui|", "\" et \"non\"", "\"oui\" et «~non~»"},
  };
  for (const auto& [text, typed, result] : cases) {
    const std::string_view all = text;
    // Cuts the caret's sign out before Make sees the text, since Make would read "|" as the end of
    // a paragraph. Every text needs exactly one.
    const auto doc = Make(std::string(all.substr(0, all.find('|'))) + std::string(all.substr(all.find('|') + 1)));
    // The place found is a byte offset in UTF-8. It serves as a character offset because these
    // texts have ASCII letters only.
    doc->SetCaretAt(0, static_cast<int32_t>(all.find('|')));
    Type(*doc, typed);
    EXPECT_EQ(TextOf(*doc), result) << text;
  }
}

TEST_F(Autocorrect, AWordWhoseLineIsJoinedAndPartedAgainStaysAsItIs) {
  // The flag doubles as the caret's paragraph: false puts the caret at the end of "lion", as
  // before a Delete, and true at the start of "fort", as before a Backspace.
  for (const bool backwards : {false, true}) {
    const auto doc = Make("lion|fort");
    doc->SetCaretAt(backwards, backwards ? 0 : 4);
    // Removes just the paragraph break, from the end of "lion" to the start of "fort". The "\r"
    // typed next restores it, and neither word may count as new for that, or "lion" would get a
    // capital.
    doc->Do.DeleteText({{0, 4}, {1, 0}});
    Type(*doc, "\r");
    EXPECT_EQ(TextOf(*doc), "lion|fort") << backwards;
  }
}

TEST_F(Autocorrect, RaisesTheEndsOfOwnAbbreviations) {
  // In these words "^^" stands before the letters to raise, so "M^^re" raises "re" and leaves "M"
  // on the line.
  for (const char16_t* word : {u"M^^re", u"v^^ve"}) GetAutocorrectManager().GetLangOptions(French).Ordinals.Add(word);
  EXPECT_EQ(Levels(*Typed("Par Mre Aubin, la vve Péan. ")), ".....^^............^^.......");
  // A small first letter in the list also matches a capital, so "Vve" is raised through "v^^ve".
  // The reverse doesn't hold: "mre" isn't matched by "M^^re", and neither is "MRE" in full
  // capitals.
  EXPECT_EQ(Levels(*Typed("Vve Ier 2e ier #e mre MRE ")), ".^^..^^..^................");
}

TEST_F(Autocorrect, LeavesEndsThatPointsRaiseAlready) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\lang1036 1{\up8\fs16 er} an 2e an\par})"));
  TAnswers user({paAutomatic});
  AutoCorrectDocument(doc, user);
  EXPECT_EQ(Levels(doc), "........^...");
}

// Pairs of texts that look alike but differ in meaning. A fraction becomes "^.v", with its slash
// left on the line, and what is typed behind it must be ordinary again.
TEST_F(Autocorrect, RaisesAndLowersButNotWhatFollows) {
  EXPECT_EQ(Levels(*Typed("1er an")), ".^^...");
  EXPECT_EQ(Levels(*Typed("Le XXe an")), ".....^...");
  EXPECT_EQ(Levels(*Typed("1e-2e an")), ".^..^...");
  EXPECT_EQ(Levels(*Typed("la Ve an ")), "....^....");
  // "Ve" after "la" is an ordinal, but beside another weekday or before a date or an hour it stays
  // as it is. It is enough to look for "^" here, as an ordinal has no lowered part.
  for (const char* friday : {"Lu-Ve 8h ", "Ve 12 mai ", "Ma et Ve matin "}) {
    EXPECT_EQ(Levels(*Typed(friday)).find('^'), std::string::npos) << friday;
  }
  // The same "1e" that is raised in "1e-2e" is part of a number in "1e-3".
  EXPECT_EQ(Levels(*Typed("1e-3 an")), ".......");
  EXPECT_EQ(Levels(*Typed("2e- + 3e+ ")), "..........");
  EXPECT_EQ(Levels(*Typed("1/2 an")), "^.v...");
  EXPECT_EQ(Levels(*Typed("1/2/3 1/12 ")), "...........");
  // Two fractions joined by "du" and "au" read as dates, whereas "1/3 et 2/3" are both set as
  // fractions.
  EXPECT_EQ(Levels(*Typed("du 1/2 au 3/4 ")), "..............");
  EXPECT_EQ(Levels(*Typed("Note : 3/4 ")), "...........");
  EXPECT_EQ(Levels(*Typed("1/3 et 2/3 ")), "^.v....^.v.");
  EXPECT_EQ(Levels(*Typed("1/2 + 1/3 = 5/6 ")), "^.v...^.v...^.v.");
  EXPECT_EQ(Levels(*Typed("les 3/4, 2 3/4 ")), "....^.v....^.v.");
  EXPECT_EQ(Levels(*Typed("3/4 de litre, 2/3 d'heure ")), "^.v...........^.v.........");
  // What follows or precedes decides: "3/4 de litre" above is a fraction, but "3/4 de Paul" is
  // not, and neither is "4/5" after "Force".
  for (const char* plain : {"6/4 3/6 ", "2/3 fois ", "Pour 3/4 pers. ", "Force 4/5 ", "Foire 2/3 de 8 h ",
                            "le 2/3 de midi ", "Note : 3/4 de Paul ", "Vent 4/5 de mer "})
    EXPECT_EQ(Levels(*Typed(plain)).find('^'), std::string::npos) << plain;
  EXPECT_EQ(Levels(*Typed("1/2-1/2 ")), "........");
  EXPECT_EQ(Levels(*Typed("4,5/5 L211-1/4 ")), "...............");
  EXPECT_EQ(Levels(*Typed("www.a.fr?p=1/2 ")), "...............");
  const auto root = Typed("[A]");
  root->SetCaretAt(0, 3);
  // Works on a copy of the caret's format and changes its level only, then makes that the format
  // of the next characters. Since the user has chosen raised text, "1/2" stays raised as a whole
  // and isn't turned into a fraction with a lowered "2".
  TCharFormat raised = root->GetCaretCharFormat();
  raised[cpVertPos] = vpSuperscript;
  ChooseNextFormat(*root, raised);
  Type(*root, "1/2 ");
  EXPECT_EQ(Levels(*root), "...^^^^");
  const auto electrons = Typed("4e");
  // The sign is typed without a correction, because it must be raised before the correction sees
  // it. Type would correct straight away, with the sign still on the line. With the raised sign
  // behind it, the "e" of "4e" isn't an ordinal's ending and stays on the line.
  electrons->Do.TypeText(u"-");
  electrons->FormatFont(TCompoundFragment(MakeParFragment(0, 2, 3)), {{cpVertPos, vpSuperscript}});
  AutoCorrectTyped(*electrons, u'-', electrons->Caret);
  EXPECT_EQ(Levels(*electrons), "..^");
}

TEST_F(Autocorrect, WhatIsWrittenLaterRoundRaisedFiguresIsOrdinary) {
  // From and To are offsets in the corrected first line; equal values set the caret, different
  // ones select what the typing replaces. Selecting 0 to 3 in "1/2 l 1er" and typing "1" gives "1
  // l 1er", whose first figure must not take over the raised level. At offset 3 the same caret
  // gives different levels: "kg" is ordinary, while "5" continues the number below the slash and
  // is lowered with it.
  const struct {
    const char* Text;
    int32_t From, To;
    const char *Typed, *Levels;
  } cases[] = {
      {"1/2 l 1er\r", 0, 3, "1", ".....^^"},
      {"1/2 l 1er\r", 0, 0, "2 ", "..^.v....^^"},
      {"1/2 l 1er\r", 3, 3, "kg", "^.v......^^"},
      {"1/2 l 1er\r", 3, 3, "5 ", "^.vv.....^^"},  // another figure of the same number
      {"1/2 l 1er\r", 3, 3, "\b4 de", "^.v.......^^"},
      {"1/2 l 1er\r", 9, 9, " mai", "^.v....^^...."},
      {"1/2 l 1er\r", 7, 9, "re", "^.v....^^"},
      {"1/2\r", 3, 3, "\b\b\b3", "."},
  };
  // The "\r" at the end of each text brings about the correction of its last word, so the raised
  // parts exist before the second typing. The new empty paragraph has no effect on Levels, which
  // reads the first one.
  for (const auto& [text, from, to, typed, levels] : cases) {
    const auto doc = Typed(text);
    doc->SetCaretAt(0, to);
    if (from < to) doc->Selection = MakeParFragment(0, from, to);
    Type(*doc, typed);
    EXPECT_EQ(Levels(*doc), levels) << from << typed;
    // Reads the last character typed, or what now stands before the caret, to make sure that a
    // format made ordinary again has no other property set.
    EXPECT_FALSE(doc->Pars[0]->GetPlainFormat(doc->Caret.Offset)[cpItalic]) << from << typed;
  }
}

TEST_F(Autocorrect, AnAddressBecomesALink) {
  const auto doc = Typed("www.exemple.fr/a-b. Fin");
  EXPECT_EQ(TextOf(*doc), "www.exemple.fr/a-b. Fin");
  const TField* link = doc->FindFieldOfType({0, 3}, ftHyperlink);
  ASSERT_TRUE(link);
  EXPECT_EQ(ParseHyperlinkField(link->Code).Target, u"http://www.exemple.fr/a-b");
  // Offset 22 reads the "F" of "Fin", which must not carry on the look of the link.
  EXPECT_EQ(doc->Pars[0]->GetPlainFormat(22)[cpUnderline], ulNone);
}

TEST_F(Autocorrect, OnlyANewAddressBecomesALink) {
  // Pasted text counts as new and gets its link at the next space. An address that was in the
  // document before stays plain text, even though the same space is typed behind it.
  for (const bool pasted : {false, true}) {
    const auto doc = Make(pasted ? "" : "www.exemple.fr");
    // Running the insertion as daPaste gives it the kind of action that a paste has, without
    // needing a clipboard.
    if (pasted) doc->Do.Run(daPaste, [&] { doc->TypeText(u"www.exemple.fr"); });
    doc->SetCaretAt(0, 14);
    Type(*doc, " ");
    EXPECT_EQ(doc->FindFieldOfType({0, 3}, ftHyperlink) != nullptr, pasted);
  }
}

TEST_F(Autocorrect, AnIndexIsNoPartOfAWord) {
  const auto doc = Make("PVn");
  // Raises the "n", which leaves "PV" as the word. Read as one word, "PVn" would look like two
  // capitals typed by mistake, as in "BOnjour".
  doc->Do.FormatFont(MakeCharFragment(0, 2), {{cpVertPos, vpSuperscript}});
  doc->SetCaretAt(0, 3);
  doc->Do.TypeText(u" ");
  AutoCorrectTyped(*doc, u' ', doc->Caret);
  EXPECT_EQ(TextOf(*doc), "PVn ");
}

TEST_F(Autocorrect, NoSentenceEndsWithRaisedLetters) {
  const auto doc = Make("Mre Mie");
  // The two numbers are the offsets where the words begin; the two letters after each capital are
  // raised. "Mie." then reads as an abbreviation, so its point doesn't end the sentence and "le"
  // stays small. The spelling check must not report such words either.
  for (const int word : {0, 4})
    doc->Do.FormatFont(MakeParFragment(0, word + 1, word + 3), {{cpVertPos, vpSuperscript}});
  EXPECT_TRUE(ScanSpelling(*doc, 0, 0, INT32_MAX).Found.empty());
  doc->SetCaretAt(0, 7);
  Type(*doc, ". le ");
  EXPECT_EQ(TextOf(*doc), "Mre Mie. le ");
}

TEST_F(Autocorrect, ACenturyInSmallCapitalsBeginsALineAsItIs) {
  // No character follows "xvie" yet, so it isn't corrected before the small capitals and the
  // raised "e" are set. The space typed afterwards must leave it without a capital, even at the
  // start of the paragraph.
  const auto doc = Typed("xvie");
  doc->Do.FormatFont(MakeParFragment(0, 0, 3), {{cpSmallCaps, 1}});
  doc->Do.FormatFont(MakeCharFragment(0, 3), {{cpVertPos, vpSuperscript}});
  doc->SetCaretAt(0, 4);
  Type(*doc, " siècle, huile ");
  EXPECT_EQ(TextOf(*doc), "xvie siècle, huile ");
}

// "<" is Backspace, "|" sets the caret back by a character.
TEST_F(Autocorrect, ACorrectedAddressLeadsWhereItSays) {
  // The first space makes the link, and what follows edits the address. In the first case 8 of 15
  // characters are deleted, which leaves "jean@ex", and "emple.fr " completes it. In the last one
  // the caret goes back from 18 to 14 and a space cuts off "est", so the link has to shrink.
  const std::pair<const char*, const char*> cases[] = {
      {"jean@exmple.fr <<<<<<<<emple.fr ", "mailto:jean@exemple.fr"},
      {"jean@exmple.fr <<<<<<<<<<<@exemple.fr ", "mailto:jean@exemple.fr"},
      {"Mail:jean@exemple.fr ", "mailto:jean@exemple.fr"},
      {"Mail : p.o'neil@exemple.fr ", "mailto:p.o'neil@exemple.fr"},
      {"Chez d'info@exemple.fr ", "mailto:info@exemple.fr"},
      {"www.exemple.f |r", "http://www.exemple.fr"},
      {"www.exemple.fr |/contact", "http://www.exemple.fr/contact"},
      {"www.exmple.fr ||||||||e", "http://www.exemple.fr"},
      {"www.exemple.frest |||| ", "http://www.exemple.fr"},
  };
  for (const auto& [typed, target] : cases) {
    const auto doc = Make("", French);
    // Type can't be used here, as it would insert "|" and "<" as text. These two signs just move
    // or delete and skip the correction, which runs again with the next real character.
    for (const char16_t c : Utf8ToWide(typed)) {
      const TDocPos caret = doc->Caret;
      if (c == u'|') doc->SetCaretAt(0, caret.Offset - 1);
      if (c == u'<') doc->Do.DeleteText(MakeCharFragment(0, caret.Offset - 1));
      if (c == u'|' || c == u'<') continue;
      doc->Do.TypeText({&c, 1});
      AutoCorrectTyped(*doc, c, doc->Caret);
    }
    const TList<TField*> links = doc->CollectFields(doc->GetMainTextRange(), fkField, ftHyperlink);
    // One link must remain: the correction of an address may neither add a second link nor leave
    // the text without one. The test stops here otherwise, because the next lines read the first
    // entry.
    ASSERT_EQ(links.Count(), 1) << typed;
    EXPECT_EQ(ParseHyperlinkField(links[0]->Code).Target, Utf8ToWide(target)) << typed;
    EXPECT_TRUE(Utf8ToWide(target).ends_with(doc->GetText(doc->GetFieldRange(*links[0])))) << typed;
  }
}

TEST_F(Autocorrect, TheSourceOfAPageStaysAsItIsTyped) {
  for (const std::u16string name : {u"/a/Page.HTML", u"/a/notes.txt"}) {
    const auto doc = Make("", French);
    doc->Format = dfTXT;
    doc->FileName = name;
    Type(*doc, "<a href=\"b\"> --> 1/2 ");
    // Compares two truths: the text is unchanged exactly when the name ends in HTML. The same text
    // in notes.txt must be corrected, which shows that the file's extension makes the difference
    // and not the plain text format. The capitals in the name check that case doesn't matter.
    EXPECT_EQ(TextOf(*doc) == "<a href=\"b\"> --> 1/2 ", name.ends_with(u"HTML")) << TextOf(*doc);
  }
}

TEST_F(Autocorrect, ValuesInATableAreNoListItems) {
  const std::string table = R"({\rtf1\trowd\cellx2000\cellx4000\intbl > 60\cell - 2,5\cell\row\pard fin\par})";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(table));
  TAnswers user({paAutomatic});
  AutoCorrectDocument(doc, user);
  // The two cells are paragraphs of their own, and the character 4 ends each of them. As list
  // items they would lose ">" and "-" from their text.
  EXPECT_EQ(doc.Pars[0]->GetText() + doc.Pars[1]->GetText(), u"> 60\4- 2,5\4");
}

TEST_F(Autocorrect, ThePassLeavesNothingToDoInTheItemsOfANewList) {
  TDoc models;
  const TAutoList& numbers = *models.NewAutoList();
  // Replaces the shared source of list models by one that offers the same numbering for any kind
  // of list. The function refers to a local variable, so the former source must be put back before
  // the test ends, or later tests would call it with a dangling reference.
  const auto before = std::exchange(AutoformatModels.Lists, [&](TListKind) { return std::vector{&numbers}; });
  const auto doc = Make("Il faut|a. premier point|b. deuxième point");
  // The first run must report changes and the second none, so the pass may not find new work in
  // its own result. The marks "a." and "b." have left the text by then, and the capitals must come
  // in the same run as the list.
  for (const bool again : {false, true}) {
    TAnswers user({paAutomatic});
    EXPECT_EQ(AutoCorrectDocument(*doc, user) == 0, again);
    EXPECT_EQ(TextOf(*doc), "Il faut|Premier point|Deuxième point");
  }
  AutoformatModels.Lists = before;
}

TEST_F(Autocorrect, ItemsOfOneSentenceKeepTheirSmallLetters) {
  TDoc models;
  const TAutoList& numbers = *models.NewAutoList();
  const auto before = std::exchange(AutoformatModels.Lists, [&](TListKind) { return std::vector{&numbers}; });
  // Both marks turn into numbering and leave the text. The semicolon shows that the item is part
  // of a longer sentence, so "lait" stays small there, while the item without it gets a capital.
  for (const auto& [typed, result] : {std::pair{"a) lait\r", "Lait|"}, {"a) lait ;\r", "lait~;|"}})
    EXPECT_EQ(TextOf(*Typed(typed)), result);
  AutoformatModels.Lists = before;
}

TEST_F(Autocorrect, OneUndoLeavesWhatWasTypedAndItStaysSo) {
  const auto doc = Typed("coeur,");
  EXPECT_EQ(TextOf(*doc), "Cœur,");
  // The capital and the "œ" come back in a single step, and the comma that was typed stays.
  doc->Undo();
  EXPECT_EQ(TextOf(*doc), "coeur,");
  doc->Do.TypeText(u" ");
  // The space would normally bring about a correction. It must return false here, since the user
  // has just refused that change by undoing it.
  EXPECT_FALSE(AutoCorrectTyped(*doc, u' ', doc->Caret));
}

TEST_F(Autocorrect, TheFactoryListReplacesNoWordAndMakesNoMistake) {
  // Needs a French spellchecker to be present, as the pointer is used without a test.
  TSpellchecker& checker = *GetSpellcheckManager().GetChecker(French);
  for (const auto& [key, pair] : GetAutocorrectManager().GetLangOptions(French).Replacements()) {
    // Entries with signs, such as "(c)", aren't words that a spellchecker could judge.
    if (!std::ranges::all_of(key, IsWordLetter)) continue;
    EXPECT_FALSE(checker.CheckWord(key)) << WideToUtf8(key);
    // Goes through the words of the replacement one by one. The space added at the end makes sure
    // that the search finds one for the last word too, so each round erases a word with its space
    // until nothing is left.
    for (std::u16string rest = pair.To + u' '; !rest.empty(); rest.erase(0, rest.find(u' ') + 1)) {
      EXPECT_TRUE(checker.CheckWord(rest.substr(0, rest.find(u' ')))) << WideToUtf8(pair.To);
    }
  }
}

TEST_F(Autocorrect, ShortenedNamesBeginASentence) {
  // The replacement is written in small letters and with a straight apostrophe. The result must
  // still get the capital at the start of a sentence and the curved apostrophe, as typed words do.
  GetAutocorrectManager().GetLangOptions(French).SetReplacement({u"ca", u"conseil d'administration"});
  EXPECT_EQ(TextOf(*Typed("ca refuse. Le ca vote. ca accepte.")),
            "Conseil d’administration refuse. Le conseil d’administration vote. Conseil d’administration accepte.");
  GetAutocorrectManager().GetLangOptions(French).SetReplacement({u"ttt", u"traitement"});
  // The point after a replaced word still ends the sentence, so "il" becomes "Il". Inside an
  // address the same letters must stay.
  EXPECT_EQ(TextOf(*Typed("Il suit son ttt. il va bien.")), "Il suit son traitement. Il va bien.");
  EXPECT_EQ(TextOf(*Typed("Voir ttt@ttt.fr, ")), "Voir ttt@ttt.fr, ");
}

TEST_F(Autocorrect, TheSettingsKeepOnlyTheChanges) {
  // This pointer is for the changes made before Restart; afterwards the options are asked for
  // again through Typed.
  TAutocorrectLangOptions* options = &GetAutocorrectManager().GetLangOptions(French);
  options->SetReplacement({u"mme", u"M^^me\u00A0"});
  options->RemoveReplacement(u"(c)");
  options->RemoveReplacement(u" ;");
  for (const char16_t* word : {u"dép.", u"a."}) options->Abbreviations.Add(word);
  options->Flags |= lrDigitGroups;
  Restart();
  // The size limit catches a settings file that holds the whole list instead of the differences
  // from the factory settings.
  EXPECT_LT(GetFileInfo(GetSettingsFilePath()).Size, 3000);
  // Checks both additions and removals after the restart. "dép." and "a." no longer end a sentence
  // or take a capital, and the digits are grouped. "(c)" stays and " ;" keeps its ordinary space
  // because their entries were removed, while " !" and "(r)" are still replaced.
  EXPECT_EQ(TextOf(*Typed("Le dép. de 1234567 Copyright (c) Bic(r)\ra. joli ; oui ! ")),
            "Le dép. de 1~234~567 Copyright (c) Bic®|a. joli ; oui~! ");
  // "mme" has become "Mme" with its own space behind it, so there are five signs: the "M", two
  // raised letters, the space and the comma.
  EXPECT_EQ(Levels(*Typed("mme,")), ".^^..");
}

TEST_F(Autocorrect, ThePassMendsSpacesAndQuotes) {
  // A null result means that the text must come out unchanged. These cases hold signs that look
  // like wrong spacing but aren't, such as the brackets in "élève(s)" or the interval "]0;1[".
  // Unlike the correction while typing, the pass also mends "bONJOUR".
  const std::pair<const char*, const char*> cases[] = {
      {"un  mot ,puis( un autre ) \t", "Un mot, puis (un autre)"},
      {"Il dit \"oui\" et « non »", "Il dit «~oui~» et «~non~»"},
      {"Quoi?Rien;tant pis !", "Quoi~? Rien~; tant pis~!"},
      {"Sous AVK ,vu pour OMI .Pas de lésion", "Sous AVK, vu pour OMI. Pas de lésion"},
      {"À 12:30, 3,5 élève(s) de la S.N.C.F. lisent c.-à-d. lettre.txt peut-être.", nullptr},
      {"Sur ]0;1[ et ]0~; 1], ou [a;b[ et ]−∞~; +∞[ aussi.", nullptr},
      {"Le phonème /p/ et le mot /il e la/, le fichier .txt et l’autre.", nullptr},
      {"Les étudiant(e)s inscrit(e)s doivent (re)lire le(s) mot(s).", nullptr},
      {"En C++ ou C#, *bher- et +3, x=-1, f(x), sin(x), @lea et Mot®.", nullptr},
      {"Oui / non , et( après )[un  mot ; deux]?!", "Oui / non, et (après) [un mot~; deux]~?!"},
      {"Ah!Oh! « Oui »? « Non »: 'Match' a dit \" oui \" , \"n'\", puis :\"non\", '90s et '68.",
       "Ah~! Oh~! «~Oui~»~? «~Non~»~: ‘Match’ a dit «~oui~», «~n’~», puis~: «~non~», ’90s et ’68."},
      {"Le mot\"oui\"et \"non\".", "Le mot «~oui~» et «~non~»."},
      {"«Oui» et («non»)", "«~Oui~» et («~non~»)"},
      {"Il y en a 3 mol.L-1, 2 g.L-1", nullptr},
      {"Il dit «~…et alors~?~»", nullptr},
      {"C ' est l 'ami d ' Anne", "C’est l’ami d’Anne"},
      {"Le groupe C 'Nord' joue", "Le groupe C ‘Nord’ joue"},
      {"3 + ... = 7 = ..., rock 'n' roll, Guns N' Roses", "3 + … = 7 = …, rock ’n’ roll, Guns N’ Roses"},
      {"M.Rey,directeur .Il part(ici)et L' ami", "M. Rey, directeur. Il part(ici)et L’ami"},
      {"Anne Rey, Ph.D. et M.Sc., rit~:p et pleure~:'( chez elle~:o", nullptr},
      {"Ctrl+C, N+1, 12–15, Paris–Lyon, $5, 3 M$, (0)22, 220 V / 50 Hz, [ ] non, un, deux, …", nullptr},
      {"Fait le … à Lille", nullptr},
      {"Dans C:\\Temp, /home, ./run, .NET, initrd.gz, exemple.ch, README.Debian, A1:E10 et HH:MM.", nullptr},
      {"bONJOUR l'oeuvre parmis", "Bonjour l’œuvre parmi"},
      {"L'allocation de l'ARE :( est due.", "L’allocation de l’ARE~:( est due."},
      {"Voir www.exemple.fr/bONJOUR/l'oeuvre?a:b;c et 'www.exemple.fr/a'.",
       "Voir www.exemple.fr/bONJOUR/l'oeuvre?a:b;c et ‘www.exemple.fr/a’."},
      {"Quoi~? lui dit-il. Non~! reste-t-il du pain~? nous partons.",
       "Quoi~? lui dit-il. Non~! Reste-t-il du pain~? Nous partons."},
  };
  for (const auto& [text, result] : cases) {
    const auto doc = Make(text);
    TAnswers user({paAutomatic});
    AutoCorrectDocument(*doc, user);
    EXPECT_EQ(TextOf(*doc), result ? result : text);
    // A pass that changed something is a single step to undo. Where nothing was to change, no step
    // may have been recorded, which the last check shows for both kinds of case.
    if (result) doc->Undo();
    EXPECT_EQ(TextOf(*doc), text);
    EXPECT_FALSE(doc->CanUndo());
  }
}

TEST_F(Autocorrect, ThePassLinksAddressesWithoutTheirArticleAndQuotes) {
  const auto doc = Make("Chez d'info@exemple.fr, 'jean@exemple.fr' ou jeanne.d'arc@exemple.fr.", French);
  TAnswers user({paAutomatic});
  AutoCorrectDocument(*doc, user);
  std::u16string targets;
  // Joins the targets in the order of the text, each with a space behind it. The size of the
  // literal counts its closing zero, so one is taken off to cut exactly the seven characters of
  // "mailto:". The "d'" before "info" and the quotes stay outside, but the apostrophe inside
  // "jeanne.d'arc" belongs to the address.
  for (const TField* link : doc->CollectFields(doc->GetMainTextRange(), fkField, ftHyperlink))
    targets += ParseHyperlinkField(link->Code).Target.substr(std::size("mailto:") - 1) + u" ";
  EXPECT_EQ(targets, u"info@exemple.fr jean@exemple.fr jeanne.d'arc@exemple.fr ");
}

TEST_F(Autocorrect, ThePassKeepsTheSpaceBeforeALeadingApostrophe) {
  constexpr int32_t german = 1031, dutch = 1043;
  // The pass joins "l 'ami" to "l’ami", but an apostrophe that stands for something left out at
  // the start of a word must keep the space before it. The spaces just inside the English quotes
  // do go.
  const struct {
    const char *Text, *Result;
    int32_t Language;
  } cases[] = {
      {"L’été ’36 et les ’68ards", "L’été ’36 et les ’68ards", French},
      {"Das ist ’ne gute Idee", "Das ist ’ne gute Idee", german},
      {"Hij is in ’t huis", "Hij is in ’t huis", dutch},
      {"He said \" Come on! \" and left in ’69", "He said “Come on!” and left in ’69", English},
  };
  for (const auto& [text, result, language] : cases) {
    const auto doc = Make(text, language);
    TAnswers user({paAutomatic});
    AutoCorrectDocument(*doc, user);
    EXPECT_EQ(TextOf(*doc), result);
  }
}

// What each language sets in front of its signs: while one types, and in a text that has them without or with spaces.
TEST_F(Autocorrect, SpacesBeforeSignsFollowTheLanguage) {
  // The same sentence without and with spaces before its signs, so that both adding and removing
  // can be seen.
  const char *tight = "\"Oui\": 5%! Un; deux? \"Non\"", *spaced = "\"Oui\" : 5 % ! Un ; deux ? \"Non\"";
  const char *french = "«~Oui~»~: 5~%~! Un~; deux~? «~Non~»", *english = "“Oui”: 5%! Un; deux? “Non”";
  // Typed and Spaced start from the same text but may differ: in English the typed spaces stay as
  // they are, while the pass takes them away. In Canadian French the pass sets a space before ":"
  // and "%" but adds none before ";", "?" and "!", though it keeps those it finds. German and
  // Italian keep a space before "%" without adding one.
  const struct {
    int32_t Language;
    const char *Typed, *Tight, *Spaced;
  } cases[] = {
      {French, french, french, french},
      {4108, french, french, french},                              // Switzerland
      {3084, french, "«~Oui~»~: 5~%! Un; deux? «~Non~»", french},  // Canada
      {English, "“Oui” : 5 % ! Un ; deux ? “Non”", english, english},
      {1031, "„Oui“ : 5 % ! Un ; deux ? „Non“", "„Oui“: 5%! Un; deux? „Non“", "„Oui“: 5 %! Un; deux? „Non“"},
      {1040, "“Oui” : 5 % ! Un ; deux ? “Non”", english, "“Oui”: 5 %! Un; deux? “Non”"},
  };
  for (const auto& [language, typed, fromTight, fromSpaced] : cases) {
    EXPECT_EQ(TextOf(*Typed(spaced, language)), typed) << language;
    for (const bool hasSpaces : {false, true}) {
      const auto doc = Make(hasSpaces ? spaced : tight, language);
      TAnswers user({paAutomatic});
      AutoCorrectDocument(*doc, user);
      EXPECT_EQ(TextOf(*doc), hasSpaces ? fromSpaced : fromTight) << language;
    }
  }
}

TEST_F(Autocorrect, ThePassLeavesUnitsAndLinesToFillIn) {
  TDoc doc;
  // The units have capitals in places where a word would be corrected. The tab with a dotted
  // leader and the underlined tab draw lines to write on, so the space in front of them must not
  // be treated as a slip.
  const std::string text = R"(TSH 2 mU/l, 5 mM\par\tldot\tx5000 Nom~:\tab\par\pard Date~:{\ul\tab}\par)";
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\lang1036 )" + text + "}"));
  TAnswers user({paAutomatic});
  EXPECT_EQ(AutoCorrectDocument(doc, user), 0) << TextOf(doc);
}

TEST_F(Autocorrect, ThePassLeavesRaisedSignsAndTextWithoutALanguage) {
  const auto formula = Make("Na+ et Ca(OH)2 ici");
  // Offsets 2 and 13 are the "+" and the last figure of the formulas. Once raised, they belong to
  // what is before them and need no spaces of their own.
  for (const int32_t at : {2, 13}) formula->Do.FormatFont(MakeCharFragment(0, at), {{cpVertPos, vpSuperscript}});
  // Holds straight quotes, wrong spaces and "coeur", each of which the pass would change in a
  // French text, but in text marked as without a language it must leave them.
  const auto sounds = Make("\"a\" , b( c )  coeur", NoProofing);
  for (TDoc* doc : {formula.get(), sounds.get()}) {
    const std::string before = TextOf(*doc);
    TAnswers user({paAutomatic});
    EXPECT_EQ(AutoCorrectDocument(*doc, user), 0);
    EXPECT_EQ(TextOf(*doc), before);
  }
  EXPECT_EQ(TextOf(*Typed("\"a\" BOnjour ", NoProofing)), "\"a\" BOnjour ");
}

TEST_F(Autocorrect, EachAnswerOfThePass) {
  const char* text = "Un dasn, un avce, un dasn.|deux mots. trois";
  // The text offers five changes: "dasn" twice, "avce", and the capitals of "deux" and "trois". An
  // answer for always covers later changes of the same sort, so the second "dasn" and the second
  // capital aren't asked about, which leaves three questions. After paAutomatic nothing more is
  // asked, but an earlier paRejectAlways still holds for "dasn". Cancelling returns -1 and keeps
  // what was accepted before it.
  const struct {
    std::vector<TPassAnswer> Answers;
    const char* Result;
    int Changes;
    size_t Questions;
  } cases[] = {
      {{paAccept}, "Un dans, un avec, un dans.|Deux mots. Trois", 5, 5},
      {{paAcceptAlways}, "Un dans, un avec, un dans.|Deux mots. Trois", 5, 3},
      {{paReject}, text, 0, 5},
      {{paRejectAlways}, text, 0, 3},
      {{paRejectAlways, paAutomatic}, "Un dasn, un avec, un dasn.|Deux mots. Trois", 3, 2},
      {{paAccept, paReject, paAccept, paCancel}, "Un dans, un avce, un dans.|deux mots. trois", -1, 4},
  };
  for (const auto& [answers, result, changes, questions] : cases) {
    const auto doc = Make(text);
    TAnswers user(answers);
    EXPECT_EQ(AutoCorrectDocument(*doc, user), changes);
    EXPECT_EQ(TextOf(*doc), result);
    EXPECT_EQ(user.Asked.size(), questions);
    EXPECT_EQ(user.Asked[0], "Remplacer\r\"dasn\" par\r\"dans\"");
    // A refused change must not stay behind as a step to redo.
    EXPECT_FALSE(doc->CanRedo());
    // Takes back the whole pass at once, including one that was cancelled halfway.
    doc->Undo();
    EXPECT_EQ(TextOf(*doc), text);
  }
}

TEST_F(Autocorrect, ThePassBeginsAtTheCaretsParagraphOrKeepsToTheSelection) {
  const auto doc = Make("un|deux|trois");
  doc->SetCaretAt(1, 2);
  // The two accepted changes go to "deux" and "trois", as the pass begins at the caret's
  // paragraph. Any further question is met by paCancel, so "un" above the caret stays small.
  TAnswers user({paAccept, paAccept, paCancel});
  AutoCorrectDocument(*doc, user);
  EXPECT_EQ(TextOf(*doc), "un|Deux|Trois");
  doc->Undo();
  // The selection ends at the very start of the second paragraph and so holds nothing of it. Even
  // with all changes accepted, "deux" must stay small.
  doc->Select(0, 0, 1, 0);
  TAnswers all({paAutomatic});
  AutoCorrectDocument(*doc, all);
  EXPECT_EQ(TextOf(*doc), "Un|deux|trois");
}

}  // namespace
