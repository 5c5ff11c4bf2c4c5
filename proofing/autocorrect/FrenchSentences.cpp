// In French a sentence may go on behind "?" and "!", with those who have spoken: "Quoi ? dit-il", "Où ? lui demande
// Marthe". So it does behind a full stop in quotation marks. What tells is the verb, which has its subject behind it,
// and the pronoun that a hyphen joins to it.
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
constexpr TWords Auxiliaries = {u"a", u"ai", u"ont", u"avait", u"avaient", u"est", u"sont", u"était", u"étaient"};

// Other verbs tell who has spoken in the past tense only: "Reste-t-il du pain ?" begins a sentence.
constexpr TWords SpeakingVerbs = {
    u"affirmer",  u"ajouter",   u"annoncer",  u"assurer",  u"avouer",     u"balbutier",  u"chuchoter", u"conclure",
    u"continuer", u"crier",     u"demander",  u"dire",     u"déclarer",   u"exclamer",   u"expliquer", u"grogner",
    u"gronder",   u"gémir",     u"hurler",    u"insister", u"interroger", u"lancer",     u"marmonner", u"murmurer",
    u"objecter",  u"observer",  u"ordonner",  u"penser",   u"plaisanter", u"poursuivre", u"protester", u"préciser",
    u"remarquer", u"reprendre", u"répliquer", u"répondre", u"répéter",    u"rétorquer",  u"songer",    u"souffler",
    u"soupirer",  u"supplier",  u"écrier",    u"écrire",   u"étonner"};

bool IsEndMark(char16_t c) { return c == u'?' || c == u'!'; }

bool IsOneOf(std::u16string_view word, const TWords& words) { return std::ranges::count(words, word) > 0; }

// "s'écria-t-elle", in its parts.
struct TVerb {
  std::u16string Word;
  bool HasObject = false, IsInverted = false;

  TVerb(std::u16string_view compound, int32_t language) : Word(compound.substr(0, compound.find(u'-'))) {
    const size_t elided = ElisionLength(Word, language), hyphen = compound.rfind(u'-');
    HasObject = elided > 0 && IsOneOf(Word.substr(0, elided), ElidedObjects);
    if (HasObject) Word.erase(0, elided);
    IsInverted = hyphen != compound.npos && IsOneOf(compound.substr(hyphen + 1), Subjects);
  }
  bool IsAuxiliary() const { return IsOneOf(Word, Auxiliaries); }
};

bool TellsWhoSpoke(TSpellchecker& checker, const TVerb& verb, bool hasObject, bool hasAuxiliary) {
  bool isPast = false, speaks = false, isOrder = false;
  for (const std::u16string& reading : checker.Readings(verb.Word)) {
    const auto has = [&](const char16_t* term) { return reading.find(term) != reading.npos; };
    if (has(u"po:mg")) return false;  // "cela" is a verb too, but not here
    const bool tells = std::ranges::any_of(SpeakingVerbs, [&](std::u16string_view infinitive) {
      return (reading + u' ').find(u"st:" + std::u16string(infinitive) + u' ') != reading.npos;
    });
    if (hasAuxiliary && tells && has(u"po:ppas")) return true;
    isOrder |= has(u"po:impe");
    if (hasAuxiliary || (!verb.IsInverted && !has(u"po:3"))) continue;
    const bool did = !verb.IsInverted && has(u"st:faire ") && has(u"po:iimp");  // "faisait l'autre"
    isPast |= did || has(u"po:ipsi");
    speaks |= tells;
  }
  return isPast || (speaks && (verb.IsInverted || hasObject || !isOrder));
}

// "lui", "s'est", "a-t-il": they begin a sentence, or go on with who has spoken. What follows tells.
bool AwaitsVerb(const TRuleSite& site, TWordBounds word) {
  const std::u16string text = NormalizeWord(word.In(site.Text));
  return IsOneOf(text, Objects) || TVerb(text, site.Language).IsAuxiliary();
}

// "Lui ?": nothing will follow the word that has been waited for.
TWordBounds FindLoneWord(const TRuleSite& site) {
  int32_t end = site.Offset - 1;
  if (!IsEndMark(site.At(end))) return {};
  while (BlankChars.Contains(site.At(end - 1))) end--;
  const TWordBounds word{FindWordAround(site.Text, end, true).From, end};
  return AwaitsVerb(site, word) ? word : TWordBounds();
}

}  // namespace

TWordBounds FindFirstWord(const TRuleSite& site, TWordBounds ended) {
  const TWordBounds word = ended.IsEmpty() ? FindLoneWord(site) : ended;
  if (word.IsEmpty()) return {};
  const TWordBounds compound = FindWordAround(site.Text, word.From, true);
  const TVerb verb(NormalizeWord(compound.In(site.Text)), site.Language);
  bool hasObject = verb.HasObject, hasAuxiliary = false;
  int32_t from = compound.From;
  while (site.At(from - 1) == u' ') {
    const TWordBounds before = FindWordAround(site.Text, from - 1, true);
    if (before.IsEmpty() || !AwaitsVerb(site, before)) break;
    const bool isObject = IsOneOf(before.In(site.Text), Objects);
    (isObject ? hasObject : hasAuxiliary) = true;
    from = before.From;
  }

  int32_t mark = from - 1;
  while (mark >= 0 && (CodeOrBlankChars.Contains(site.At(mark)) || QuoteChars.Contains(site.At(mark)))) mark--;
  const bool quotes = std::any_of(site.Text.begin() + mark + 1, site.Text.begin() + from,
                                  [](char16_t c) { return QuoteChars.Contains(c); });
  if (!IsEndMark(site.At(mark)) && !(quotes && site.At(mark) == u'.')) return ended;
  const char16_t next = site.At(compound.To);
  const bool waits = next == u' ' && site.Offset == word.To + 1 && AwaitsVerb(site, compound);
  if (next == u'-' || IsApostropheChar(next) || waits) return {};
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(site.Language);
  const bool goesOn = checker && TellsWhoSpoke(*checker, verb, hasObject, hasAuxiliary);
  return goesOn ? TWordBounds() : FindWordAround(site.Text, from);
}
