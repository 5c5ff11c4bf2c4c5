/*
 * Sorts a line from the head of a letter by how it begins and what it holds. The line is first
 * folded to small letters without accents, then compared with lists of beginnings written in that
 * same form. The test for notes draws on the others: on contacts, on dates and lastly on a colon,
 * which gives away labels that no list has. Nothing is kept between calls, and one line may answer
 * to several tests.
 */
#include "formats/addresses/LetterLines.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// Lines are compared in small letters without accents.
constexpr std::u16string_view Contacts[] = {u"tel",   u"telephone", u"telecopie", u"telefon", u"telefax", u"fax",
                                            u"phone", u"gsm",       u"e-mail",    u"email",   u"courriel"};
constexpr std::u16string_view Notes[] = {
    // What it is about
    u"objet", u"concerne", u"ref", u"refs", u"reference", u"references", u"n/ref", u"v/ref", u"nos ref", u"vos ref",
    u"notre ref", u"votre ref", u"betreff", u"betrifft", u"betreft", u"ihr zeichen", u"unser zeichen", u"subject",
    u"your ref", u"our ref",
    // How it goes
    u"par", u"recommande", u"en recommande", u"lettre recommandee", u"courrier recommande", u"envoi recommande",
    u"lrar", u"lr ar", u"lr/ar", u"lr avec", u"rar", u"r.a.r", u"en main propre", u"remis en main propre", u"urgent",
    u"confidentiel", u"personnel et confidentiel", u"einschreiben", u"per einschreiben", u"per e-mail", u"per email",
    u"per fax", u"per post", u"vorab", u"personlich", u"vertraulich", u"aangetekend", u"by email", u"by e-mail",
    u"by post", u"by hand", u"by fax", u"registered mail", u"registered post", u"recorded delivery",
    u"special delivery", u"confidential", u"private and confidential", u"private & confidential",
    // What comes along
    u"copie", u"copies", u"kopie", u"copy", u"pj", u"p.j", u"piece jointe", u"pieces jointes"};
constexpr std::u16string_view Persons[] = {u"a l'attention", u"att", u"attn", u"attention", u"z. hd", u"z.hd",
                                           u"zu handen",     u"c/o", u"to",   u"an",        u"a",     u"destinataire"};
constexpr std::u16string_view Greetings[] = {u"dear",          u"sehr geehrte", u"sehr geehrter",
                                             u"sehr geehrtes", u"guten tag",    u"bonjour"};
// Entries of three letters with blanks between them: the first three letters of a word can match
// only a whole entry, as "jui" does for "juillet".
constexpr std::u16string_view Months =
    u"jan fev feb mar mrz avr apr mai may jui jun jul aou aug sep oct okt nov dec dez";

std::u16string Fold(std::u16string_view line) {
  std::u16string folded = LowerCaseW(line);
  // The curved apostrophe becomes the straight one that the lists use, so both ways of typing
  // "l'attention" match.
  for (char16_t& c : folded) c = c == u'’' ? u'\'' : StripDiacriticW(c);
  return folded;
}

// Whole words
bool BeginsWithAny(std::u16string_view folded, std::span<const std::u16string_view> beginnings) {
  // What follows the beginning must be no letter: "tel" is found in "tel. 05" but not in "telman".
  return std::ranges::any_of(beginnings, [&](std::u16string_view beginning) {
    return folded.starts_with(beginning) &&
           (folded.size() == beginning.size() || !IsCharAlphaW(folded[beginning.size()]));
  });
}

// "Castres, le 29 décembre 2026", "den 29.12.26". Streets have the names of older days: "Rue du 8 mai 1945".
bool HoldsDate(std::u16string_view folded) {
  constexpr int FirstYear = 1980, LastYear = 2099;
  struct TWord {
    std::u16string_view Text;
    int Number;
  };
  // Two empty words at each end let the loop look at the neighbours of any word without testing
  // bounds.
  std::vector<TWord> words(2);
  for (size_t from = 0, to; from < folded.size(); from = to + 1) {
    for (to = from; to < folded.size() && IsCharAlphaNumericW(folded[to]);) to++;
    const std::u16string_view word = folded.substr(from, to - from);
    const size_t digits = std::min(word.find_first_not_of(u"0123456789"), word.size());
    // Only digits at the front count, at most four: "1er" gives 1. A word without them gives 0,
    // which sends isMonth to the names.
    if (!word.empty()) words.push_back({word, StrToIntDefW(word.substr(0, std::min<size_t>(digits, 4)), 0)});
  }
  words.resize(words.size() + 2);
  const auto isDay = [](const TWord& word) { return word.Number >= 1 && word.Number <= 31; };
  const auto isMonth = [](const TWord& word) {
    return word.Number > 0 ? word.Number <= 12
                           : word.Text.size() >= 3 && Months.find(word.Text.substr(0, 3)) != Months.npos;
  };
  const auto isYear = [](const TWord& word) { return word.Number >= FirstYear && word.Number <= LastYear; };
  for (size_t i = 2; i + 2 < words.size(); i++) {
    const TWord &before = words[i - 1], &here = words[i], &next = words[i + 1];
    const bool monthFirst = isMonth(here) && isDay(next);
    if ((isDay(here) && isMonth(next)) || monthFirst) {
      // The year follows day and month, or stands in front when the month comes before the day, as
      // in "2026-12-29".
      if (isYear(words[i + 2]) || (monthFirst && isYear(before))) return true;
      // Without such a year the word in front decides: "den 29.12.26" passes by its "den". In "rue
      // du 8 mai 1945" the year is too early and "du" is neither word.
      if (before.Text == u"le" || before.Text == u"den") return true;
    }
  }
  return false;
}

}  // namespace

bool IsContact(std::u16string_view line) {
  const std::u16string folded = Fold(line);
  if (BeginsWithAny(folded, Contacts)) return true;
  return !BeginsWithAny(folded, Notes) &&  // "Par courriel : zoe@exemple.fr"
         (folded.find(u'@') != folded.npos || folded.find(u"www.") != folded.npos);
}

bool IsNoteOfLetter(std::u16string_view line) {
  const std::u16string folded = Fold(line);
  if (BeginsWithAny(folded, Notes) || IsContact(line) || HoldsDate(folded)) return true;
  // A colon makes a note of a line like "kundennummer: 4711". Persons and greetings may hold one
  // too, so "attn: mr lee" and "dear ms lee:" are left out.
  return folded.find(u':') != folded.npos && !BeginsWithAny(folded, Persons) && !BeginsWithAny(folded, Greetings);
}

bool NamesPerson(std::u16string_view line) { return BeginsWithAny(Fold(line), Persons); }

bool IsGreeting(std::u16string_view line) { return BeginsWithAny(Fold(line), Greetings); }
