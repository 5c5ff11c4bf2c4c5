// In French a sentence may go on behind "?" and "!", with those who have spoken: "Quoi ? dit-il", "Où ? lui demande
// Marthe". What tells is the verb, which has its subject behind it, and the pronoun that a hyphen joins to it.
#include <algorithm>

#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "proofing/autocorrect/Rules.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

using TWords = std::initializer_list<std::u16string_view>;

constexpr TWords Subjects = {u"il", u"elle", u"on", u"ils", u"elles", u"je"};
constexpr TWords Objects = {u"me", u"te", u"se", u"lui", u"leur", u"nous", u"vous"};
constexpr TWords ElidedObjects = {u"m'", u"t'", u"s'", u"l'"};

// Other verbs tell who has spoken in the past tense only: "Reste-t-il du pain ?" begins a sentence.
constexpr TWords SpeakingVerbs = {
    u"affirmer",  u"ajouter",  u"annoncer", u"avouer",    u"chuchoter",  u"conclure",  u"continuer", u"crier",
    u"demander",  u"dire",     u"déclarer", u"exclamer",  u"expliquer",  u"hurler",    u"insister",  u"interroger",
    u"lancer",    u"murmurer", u"objecter", u"observer",  u"poursuivre", u"protester", u"remarquer", u"reprendre",
    u"répliquer", u"répondre", u"répéter",  u"rétorquer", u"souffler",   u"soupirer",  u"écrier",    u"étonner"};

bool IsEndMark(char16_t c) { return c == u'?' || c == u'!'; }

bool IsOneOf(std::u16string_view word, const TWords& words) { return std::ranges::count(words, word) > 0; }

bool TellsWhoSpoke(TSpellchecker& checker, const std::u16string& compound, bool hasObject) {
  std::u16string verb = compound.substr(0, compound.find(u'-'));
  if (const size_t elided = ElisionLength(verb, checker.Language)) {
    if (!IsOneOf(verb.substr(0, elided), ElidedObjects)) return false;
    hasObject = true;
    verb.erase(0, elided);
  }
  const size_t hyphen = compound.rfind(u'-');
  const bool inverted = hyphen != compound.npos && IsOneOf(compound.substr(hyphen + 1), Subjects);
  bool isPast = false, speaks = false, isOrder = false;
  for (const std::u16string& reading : checker.Readings(verb)) {
    const auto has = [&](const char16_t* term) { return reading.find(term) != reading.npos; };
    if (has(u"po:mg")) return false;  // "cela" is a verb too, but not here
    isOrder |= has(u"po:impe");
    if (!inverted && !has(u"po:3")) continue;
    isPast |= has(u"po:ipsi");
    speaks |= std::ranges::any_of(SpeakingVerbs, [&](std::u16string_view infinitive) {
      return (reading + u' ').find(u"st:" + std::u16string(infinitive) + u' ') != reading.npos;
    });
  }
  return isPast || (speaks && (inverted || hasObject || !isOrder));
}

// "Lui ?": nothing will follow the pronoun that has been waited for.
TWordBounds FindLonePronoun(const TRuleSite& site) {
  int32_t end = site.Offset - 1;
  if (!IsEndMark(site.At(end))) return {};
  while (BlankChars.Contains(site.At(end - 1))) end--;
  const TWordBounds word{FindWordAround(site.Text, end).From, end};
  return IsOneOf(word.In(site.Text), Objects) ? word : TWordBounds();
}

}  // namespace

TWordBounds FindFirstWord(const TRuleSite& site, TWordBounds ended) {
  const TWordBounds word = ended.IsEmpty() ? FindLonePronoun(site) : ended;
  if (word.IsEmpty()) return {};
  const auto in = [&](TWordBounds bounds) { return bounds.In(site.Text); };
  const TWordBounds compound = FindWordAround(site.Text, word.From, true);
  TWordBounds first = FindWordAround(site.Text, compound.From);
  const TWordBounds before = FindWordAround(site.Text, first.From - 1);
  const bool hasObject = site.At(first.From - 1) == u' ' && IsOneOf(in(before), Objects);
  if (hasObject) first = before;

  int32_t mark = first.From - 1;
  while (mark >= 0 && (CodeOrBlankChars.Contains(site.At(mark)) || QuoteChars.Contains(site.At(mark)))) mark--;
  if (!IsEndMark(site.At(mark))) return ended;
  const char16_t next = site.At(compound.To);
  const bool pronounWaits = next == u' ' && site.Offset == word.To + 1 && IsOneOf(in(word), Objects);
  if (next == u'-' || IsApostropheChar(next) || pronounWaits) return {};
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(site.Language);
  const bool goesOn = checker && TellsWhoSpoke(*checker, NormalizeWord(in(compound)), hasObject);
  return goesOn ? TWordBounds() : first;
}
