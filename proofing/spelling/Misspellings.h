// The mistakes of a text: unknown words and doubled ones. Addresses, file names, symbols and text without a language
// have none.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "document/model/Positions.h"

class TDocEditing;
class TDocView;
class TSpellchecker;

struct TMisspelling {
  enum TKind { Unknown, Doubled, NoChecker } Kind;
  TDocSpan Span;        // of a doubled word: the second one
  std::u16string Word;  // as it stands there
  int32_t Language;

  std::u16string Entry() const;  // what a dictionary must hold to accept it: "le le" for a doubled word
  bool StillStandsIn(TDocView& doc) const;
};

struct TSpellScan {
  std::vector<TMisspelling> Found;   // in order; of each language without a checker its first word
  int Unchecked = 0;                 // how many words have no checker
  TSpellchecker* Awaited = nullptr;  // not loaded yet: the words of its language were passed over
};

struct TScanOptions {
  bool Waits = true;                 // for the dictionaries that it needs
  TSpellchecker* Checker = nullptr;  // for all words, whatever their languages
};

// The words of a paragraph that touch a range.
TSpellScan ScanSpelling(TDocView& doc, int par, int32_t from, int32_t to, TScanOptions options = {});

// The word that holds the caret, or the whole selection. NoChecker is only said of a selected one.
std::optional<TMisspelling> CheckCaretWord(TDocView& doc);

// What to add to a dictionary: a word that only has its capital from the beginning of a sentence goes without.
std::u16string GetEntryToAdd(TDocView& doc, const TMisspelling& mistake);

// Suggestions have the apostrophes that the user types; a doubled word has none.
std::vector<std::u16string> GetSuggestions(const TMisspelling& mistake);

// An empty text deletes the word, a doubled one with the blanks before it. False, and nothing happens, when the word no
// longer stands there.
bool ReplaceMisspelling(TDocEditing& doc, const TMisspelling& mistake, std::u16string_view text);
