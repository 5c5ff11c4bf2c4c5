// The forms in which the proofing tools compare words and give them back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "document/model/Words.h"
#include "foundation/text/PrimaryLanguages.h"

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
