// The rules of the automatic correction. Each looks at one place of a paragraph and says what it would change; whoever
// asked decides, and applies it inside an action.
#pragma once

#include <map>
#include <optional>

#include "editing/DocEditing.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/LangOptions.h"

// The order is that in which rules are tried.
enum TRule : int {
  arReplace,
  arTwoCapitals,
  arCapsLock,
  arSentenceCapital,
  arQuotes,
  arTurnedQuote,
  arExtraSpaces,
  arMissingSpace,
  arNoBreakSpace,
  arOrdinal,
  arFraction,
  arAddress,
  arList,
  arLanguage1,  // those of SpecialLangTable
  arLanguage2,
  arLanguage3,
  arTable,
  arRule,
  arRepeatedLabel,
  RuleCount
};

struct TCorrection {
  int32_t From, To;  // what it changes in the paragraph
  std::function<void()> Apply;
  std::string Question;  // where the rule's own caption doesn't say enough
  std::u16string Entry;  // of the list of replacements
};
using TFinding = std::optional<TCorrection>;

// The place that the rules look at: mostly behind a separator, which may have ended a word.
class TRuleSite {
 public:
  TRuleSite(TDocEditing& doc, TDocPos pos, bool typing);

  TDocEditing& Doc;
  const int Par;
  const bool Typing;
  int32_t Offset;
  int32_t WordEnd = -1;  // of the word that ends here, or at the separator before; -1 for none
  std::u16string Text;   // of the paragraph
  int32_t Language;

  TFinding Find(TRule rule);                  // nothing also when the rule is switched off
  void Apply(const TCorrection& correction);  // the offsets stay with their text
  void MoveTo(int32_t offset, bool afterSeparator);
  void Reread();

  // --- For the rules
  const TAutocorrectLangOptions& Options() const { return GetAutocorrectManager().GetLangOptions(Language); }
  char16_t At(int32_t offset) const { return offset >= 0 && offset <= Mark() ? Text[static_cast<size_t>(offset)] : 0; }
  int32_t Mark() const { return static_cast<int32_t>(Text.size()) - 1; }
  TSeams Seams() const { return {Text, Language}; }
  TWordBounds Word() const;  // empty also for an exception, and in a symbol font
  bool IsKnownWord(std::u16string_view word) const;
  bool IsSymbolAt(int32_t offset) const;
  bool IsInField(int32_t offset, int type = TDocModel::Any) const;
  bool IsInAddress(int32_t offset) const;     // or in a file's name
  bool ContinuesAddress(int32_t sign) const;  // which may not have ended: "exemple.org/L'", but not "exemple.org'"

  TCorrection Replacing(int32_t from, int32_t to, std::u16string text) const;
  TCorrection ChangingCase(int32_t from, int32_t to, int letterCase) const;
  bool HasFormat(int32_t from, int32_t to, const TCharFormat& format) const;

 private:
  int32_t LanguageBefore(int32_t offset) const;

  std::map<int32_t, int32_t> languages_;     // by the offset from which they hold
  mutable std::optional<TWordBounds> word_;  // most rules ask for it
};

std::string GetAutoCorrectRuleText(TRule rule, const TRuleSite& site);

bool IsAmong(std::u16string_view word, std::u16string_view words);  // with blanks between them

// WordRules.cpp
TFinding FindReplacement(TRuleSite& site);
TFinding FindTwoCapitals(TRuleSite& site);
TFinding FindCapsLock(TRuleSite& site);
TFinding FindSentenceStart(TRuleSite& site);
TFinding FindOrdinal(TRuleSite& site);
TFinding FindFraction(TRuleSite& site);
TFinding FindAddress(TRuleSite& site);
TFinding FindLigatureOrSpanishOrdinal(TRuleSite& site);
TFinding FindDigitGroupsOrInvertedMark(TRuleSite& site);

// FrenchSentences.cpp: where "?" and "!" stand in the middle of one
// The word to begin the sentence with, when this one has ended; empty while what follows "?" or "!" may belong to it.
TWordBounds FindFirstWord(const TRuleSite& site, TWordBounds ended);

// SignRules.cpp
// That of "o'neil@exemple.fr" and "jeanne.d'arc@exemple.fr", but not of "d'info@exemple.fr".
bool IsApostropheOfMail(const TRuleSite& site, int32_t at);
TFinding FindQuote(TRuleSite& site);
TFinding FindTurnedQuote(TRuleSite& site);  // behind what was typed after it
TFinding FindExtraSpaces(TRuleSite& site);
TFinding FindMissingSpace(TRuleSite& site);
TFinding FindBreakableSpace(TRuleSite& site);

// ParagraphRules.cpp: at the end of a paragraph
bool IsMarkOfNote(const TRuleSite& site);  // "* servi avec des frites", with "Tartare*" further up
TFinding FindTypedList(TRuleSite& site);
TFinding FindTypedTable(TRuleSite& site);
TFinding FindTypedRule(TRuleSite& site);
TFinding FindRepeatedLabel(TRuleSite& site);  // a bullet or number that the item has already
