// What all proofing tools mean by a word, and the forms in which they compare it and give it back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/text/PrimaryLanguages.h"

bool IsApostropheChar(char16_t code);
bool IsElisionLang(int32_t language);  // "l'eau" is two words in it
bool IsWordLetter(char16_t code);      // a letter, a digit, an accent on its own, or an optional hyphen

// Offsets in the plain text of a paragraph.
struct TWordBounds {
  int32_t From = 0, To = 0;
  bool IsEmpty() const { return From == To; }
  std::u16string_view In(std::u16string_view text) const {
    return text.substr(static_cast<size_t>(From), static_cast<size_t>(To - From));
  }
};
// The letters round an offset, with the apostrophes between them; as a compound, also with the hyphens.
TWordBounds FindWordAround(std::u16string_view text, int32_t offset, bool compound = false);

// The letter there, as one with its accents, and where those end. The stress marks of Cyrillic words, which no
// dictionary knows, are passed over.
std::pair<char16_t, size_t> ReadLetter(std::u16string_view word, size_t at);
// The word without optional hyphens, with one kind of apostrophe and of hyphen, and with letters and accents joined.
std::u16string NormalizeWord(std::u16string_view word);
// The length of "l'" or "jusqu'" in front of a word; 0 when there is none.
size_t ElisionLength(std::u16string_view word, int32_t language);

bool IsInCapitals(std::u16string_view word);  // it has letters, and no small one
// An entry of a list stands for itself and for its capitals; one in small letters for every way to write it.
bool CaseMatches(std::u16string_view typed, std::u16string_view entry);
// All in capitals or with a capital in front, when the model is.
std::u16string WithCaseOf(std::u16string_view model, std::u16string text);
std::u16string WithApostrophe(std::u16string text, char16_t apostrophe);
