// What the automatic correction does in each language. The lists begin as resources/txt/Autocorrect_N.txt has them, N
// being the primary language; the settings keep only what the user has changed.
#pragma once

#include <map>
#include <string>

#include "editing/text/SmartSpacing.h"
#include "proofing/WordSet.h"

class TSettingsStorage;

// The options of SpecialLangTable, by their place there.
enum TLangRule : uint8_t {
  lrLigatures = 1,  // French
  lrDigitGroups = 2,
  lrPlainCapitals = 4,
  lrSpanishOrdinals = 1,
  lrInvertedMarks = 2,
};

struct TReplaceText_Pair {
  std::u16string From, To;  // in To, what follows "^^" is raised
  bool IsFactory = false;   // of the program, not of the user
};

class TAutocorrectLangOptions {
 public:
  explicit TAutocorrectLangOptions(int primaryLanguage);  // as the program comes

  int Language;
  uint8_t Flags = 0;  // TLangRule
  bool AllowQuotes = true;
  bool NonbrSpcs = false;
  TWordSet Abbreviations;  // "etc.": no sentence ends with them
  TWordSet Exceptions;     // never corrected
  TWordSet Ordinals;       // "1^^er"; "#" is any number, or its first digits; the user's may be others, as "M^^re"
  TWordSet GoodDoubles;    // "nous nous"

  TSeamPunctuation& Signs() const { return GetSeamPunctuation(Language); }
  bool Applies(int language, TLangRule rule) const { return Language == language && Flags & rule; }

  // The keys are what is replaced, in small letters.
  const std::map<std::u16string, TReplaceText_Pair>& Replacements() const { return replacements_; }
  void SetReplacement(TReplaceText_Pair pair);
  void RemoveReplacement(std::u16string_view from);
  void LearnReplacement(std::u16string_view mistake, std::u16string_view word);  // whatever its case here
  const TReplaceText_Pair* FindReplacement(std::u16string_view typed) const;
  size_t LongestReplaced() const { return longest_; }

  bool IsAbbreviation(std::u16string_view word) const {
    return Abbreviations.Matches(word) || maybeEnds_.Matches(word);
  }
  // Behind "av." always; behind "8 h." and "4.1." with the words of a list.
  bool GoesOnBehind(std::u16string_view word, std::u16string_view next) const;
  // "3/4" is a date in "du 3/4", and a number in "page 3/4".
  bool AnnouncesNoFraction(std::u16string_view word) const { return noFractions_.Matches(word); }

  char16_t GetQuote(bool single, bool closing) const;
  char16_t ApostropheFor(std::u16string_view word) const;    // the one that it has, or that typing would give
  size_t FindOrdinalSuffix(std::u16string_view word) const;  // its length; 0 for a word that is no ordinal
  size_t FindRaisedEnd(std::u16string_view word) const;      // likewise, also of the user's abbreviations

  void Load(TSettingsStorage& storage);
  void Save(TSettingsStorage& file) const;

 private:
  std::vector<std::u16string> ReplacementLines() const;
  void AddReplacementLine(std::u16string_view line);

  std::map<std::u16string, TReplaceText_Pair> replacements_;
  TWordSet maybeEnds_, goesOn_, noFractions_;
  size_t longest_ = 0;
};

class TAutocorrectManager {
 public:
  TAutocorrectLangOptions& GetLangOptions(int32_t language);
  void LoadSettings(TSettingsStorage& storage);
  void SaveSettings(TSettingsStorage& file) const;

 private:
  std::map<int, TAutocorrectLangOptions> languages_;
};

TAutocorrectManager& GetAutocorrectManager();
