/*
 * Holds the table that gives each rule its option flag, its finder and its caption, and the site
 * on which the finders work. A caller moves the site to an offset and calls Find, which returns a
 * correction with a closure and leaves the document as it is. Only the site's Apply runs that
 * closure, then reads the paragraph again and shifts Offset and WordEnd. Text, languages and the
 * current word are copies, so a change made past the site needs a Reread before the next question.
 */
#include "proofing/autocorrect/Rules.h"

#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "editing/text/LetterCase.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Tables.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

// Indexed by the rule itself. A row without a caption relies on the Question of its corrections or
// on SpecialLangTable, and a null Find makes the rule find nothing.
constexpr struct TRuleInfo {
  TRule Rule;
  uint16_t Flag;  // 0: the options of the language decide
  TFinding (*Find)(TRuleSite& site);
  const char* Caption = "";
} Rules[RuleCount] = {
    {arReplace, acReplace, FindReplacement},
    {arTwoCapitals, acTwoCapitals, FindTwoCapitals, "Deux majuscules initiales - Corriger"},
    {arCapsLock, acCapsLock, FindCapsLock, "Utilisation erronée de la touche vERR.mAJ. - Corriger"},
    {arSentenceCapital, acSentenceCapital, FindSentenceStart, "Caractère en début de phrase - Mettre en majuscule"},
    {arQuotes, 0, FindQuote},
    {arTurnedQuote, 0, FindTurnedQuote},
    {arExtraSpaces, acSpaces, FindExtraSpaces, "Espace(s) ou tabulation(s) superflue(s) - Supprimer"},
    {arMissingSpace, acSpaces, FindMissingSpace, "Espace manquante - Insérer une espace"},
    {arNoBreakSpace, acSpaces, FindBreakableSpace, "Remplacer l'espace ordinaire\rpar une espace insécable"},
    {arOrdinal, acOrdinals, FindOrdinal, "Ordinal - Mettre l'abréviation en exposant"},
    {arFraction, acFractions, FindFraction, "Fraction - Mettre en indice et exposant (½)"},
    {arAddress, acAddresses, FindAddress, "Adresse Internet - la convertir en hyperlien"},
    {arList, acLists, FindTypedList, "Le listage automatique remplace le listage manuel"},
    {arLanguage1, 0, FindLigatureOrSpanishOrdinal},
    {arLanguage2, 0, FindDigitGroupsOrInvertedMark},
    {arLanguage3, 0, nullptr},  // an option of the spell checker
    {arTable, acTables, FindTypedTable},
    {arRule, acRules, FindTypedRule, "Remplacer 3 tirets par une ligne horizontale"},
    {arRepeatedLabel, acLists, FindRepeatedLabel},
};
// Rules[rule] is read without a search, so a row out of order would run another rule's finder;
// here it stops the build.
static_assert([] {
  for (int i = 0; i < RuleCount; i++) {
    if (Rules[i].Rule != i) return false;
  }
  return true;
}());

}  // namespace

bool IsAmong(std::u16string_view word, std::u16string_view words) {
  // The blanks around both sides keep parts of words from matching: "er" is in "s er ern", but "e"
  // is not.
  const std::u16string all = u" " + std::u16string(words) + u" ";
  return !word.empty() && all.find(u" " + std::u16string(word) + u" ") != all.npos;
}

std::string GetAutoCorrectRuleText(TRule rule, const TRuleSite& site) {
  if (rule != arLanguage1 && rule != arLanguage2) return Rules[rule].Caption;
  // The two rules of a language have different texts in each, so the language at the site picks
  // the row: arLanguage1 reads option 0, arLanguage2 option 1.
  const TSpecialLang& special = SpecialLangTable[static_cast<size_t>(IndexOfSpecialLang(site.Options().Language))];
  return special.Options[static_cast<size_t>(rule - arLanguage1)];
}

TRuleSite::TRuleSite(TDocEditing& doc, TDocPos pos, bool typing)
    : Doc(doc), Par(pos.Par), Typing(typing), Offset(pos.Offset) {
  // LanguageBefore reads the map that Reread fills, so the order matters.
  Reread();
  Language = LanguageBefore(Offset);
}

void TRuleSite::Reread() {
  TPar& par = *Doc.Pars[Par];
  par.Normalize();
  Text = par.GetText();
  word_.reset();
  // The entry at 0 is there even without a language tag, so LanguageBefore finds one at or before
  // any offset it looks up.
  languages_ = {{0, DefaultCharFormat()[cpLanguage]}};
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    if (item.IsTag(cpLanguage)) languages_[offset] = static_cast<int32_t>(item.Value);
    offset += item.Length();
  }
}

// Asked at every word: the paragraph itself would read its content from the start each time.
int32_t TRuleSite::LanguageBefore(int32_t offset) const {
  // The language is that of the sign before the offset. With a tag at 5, offset 5 asks for sign 4
  // and still gets the old language; offset 6 gets the new one.
  return std::prev(languages_.upper_bound(std::max(0, std::min(offset - 1, Mark()))))->second;
}

void TRuleSite::MoveTo(int32_t offset, bool afterSeparator) {
  Offset = offset;
  Language = LanguageBefore(Offset);
  const int32_t end = offset - afterSeparator;
  // In "mot, " the place 4 behind the comma gives end 3, between "t" and the comma, so the word
  // ends at 3. The place 5 gives end 4, behind no letter, and so -1.
  WordEnd = IsWordLetter(At(end - 1)) && !IsWordLetter(At(end)) ? end : -1;
  word_.reset();
}

// Text without a language is no prose: sounds, or the lines of a program. Lists and tables there are may be.
TFinding TRuleSite::Find(TRule rule) {
  // These rules look at the paragraph as a whole, so they also run where the language is
  // NoProofing.
  const bool ofPar = rule == arList || rule >= arTable;
  if (Language == NoProofing && !ofPar) return {};
  const TRuleInfo& info = Rules[rule];
  // A flag of 0 passes this test whatever the options are.
  return info.Find && (AutocorrectOptions.Flags & info.Flag) == info.Flag ? info.Find(*this) : TFinding();
}

void TRuleSite::Apply(const TCorrection& correction) {
  const int32_t before = Mark();
  {
    const TFlagScope plain(Doc, {sfKeepLanguage});
    correction.Apply();
  }
  Reread();
  const int32_t grown = Mark() - before;
  // Only a change that begins before the place moves it; one that begins at it leaves it in front
  // of the new text.
  if (correction.From < Offset) Offset = std::clamp(Offset + grown, 0, Mark());
  if (correction.From >= WordEnd) return;
  // The end moves by the growth, then back over what isn't a letter. When a word from 4 to 6
  // becomes a single sign, the end goes from 6 to 5, then to 4, and there to -1: no word is left.
  WordEnd = std::min(std::max(WordEnd, correction.To) + grown, Mark());
  while (WordEnd >= 0 && !IsWordLetter(At(WordEnd - 1))) WordEnd = WordEnd > correction.From ? WordEnd - 1 : -1;
}

TWordBounds TRuleSite::Word() const {
  if (WordEnd <= 0) return {};
  if (word_) return *word_;
  const TWordBounds word{FindWordAround(Text, WordEnd).From, WordEnd};
  // The empty result is remembered too. word_ belongs to WordEnd, so whoever sets WordEnd by hand
  // has to do it after Reread has dropped word_.
  return *(word_ = Options().Exceptions.Matches(word.In(Text)) || IsSymbolAt(word.From) ? TWordBounds() : word);
}

bool TRuleSite::IsKnownWord(std::u16string_view word) const {
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(Language);
  // Also false when the language has no checker; a caller to whom that matters has to ask for the
  // checker itself.
  return checker && checker->CheckWord(NormalizeWord(word));
}

bool TRuleSite::IsSymbolAt(int32_t offset) const { return Doc.Pars[Par]->GetSymbolCharIndexes().Contains(offset); }

bool TRuleSite::IsInField(int32_t offset, int type) const {
  return Doc.FindFieldOfType({Par, offset}, type) != nullptr;
}

bool TRuleSite::IsInAddress(int32_t offset) const { return GetUrlOrPathAt(Doc, {Par, offset}).Length > 0; }

bool TRuleSite::ContinuesAddress(int32_t sign) const {
  int32_t end = sign;
  while (AddressTrailChars.Contains(At(end - 1))) end--;
  const TDocSpan address = GetUrlOrPathAt(Doc, {Par, end});
  if (address.Length == 0 || CodeOrBlankChars.Contains(At(sign))) return false;
  const std::u16string_view before = TWordBounds{address.Pos.Offset, std::max(address.Pos.Offset, sign)}.In(Text);
  const size_t scheme = before.find(u"//");
  return before.find_first_of(u"/?#", scheme == before.npos ? 0 : scheme + 2) != before.npos;
}

TCorrection TRuleSite::Replacing(int32_t from, int32_t to, std::u16string text) const {
  // The closure keeps its own range and text, but its offsets are those of now: it has to run
  // before anything else changes the paragraph.
  return {from, to, [&doc = Doc, range = MakeParFragment(Par, from, to), text = std::move(text)] {
            if (text.empty())
              doc.DeleteText(range, dfCorrects);
            else
              doc.ReplaceText(range, text, ifCorrects);
          }};
}

TCorrection TRuleSite::ChangingCase(int32_t from, int32_t to, int letterCase) const {
  return {from, to, [&doc = Doc, range = MakeParFragment(Par, from, to), letterCase] {
            ChangeCase(doc, range, TLetterCase(letterCase));
          }};
}

bool TRuleSite::HasFormat(int32_t from, int32_t to, const TCharFormat& format) const {
  const TCharFormat common = Doc.GetCommonCharFormat(MakeParFragment(Par, from, to));
  // Lays the wanted format over the common one; if that changes nothing, the text has it already.
  TCharFormat wanted = common;
  OverrideCharProps(wanted, format);
  return wanted == common;
}
