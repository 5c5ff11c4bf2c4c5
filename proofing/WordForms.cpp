/*
 * Brings words into one form for comparison, and gives a replacement the capitals and apostrophes
 * wanted. NormalizeWord goes through a word by ReadLetter, which answers each letter with the
 * place where the next one begins.
 */
#include "proofing/WordForms.h"

#include <algorithm>

#include "document/model/Content.h"
#include "foundation/text/Text.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

std::pair<char16_t, size_t> ReadLetter(std::u16string_view word, size_t at) {
  constexpr char16_t stress = u'\u0301';
  const auto [letter, end] = ReadWithAccents(word, at);
  // The bool counts as 0 or 1, so end moves past the mark only behind a Cyrillic letter.
  const bool stressed = letter >= 0x400 && letter < 0x530 && end < word.size() && word[end] == stress;
  return {letter, end + stressed};
}

std::u16string NormalizeWord(std::u16string_view word) {
  std::u16string normal;
  normal.reserve(word.size());
  for (size_t at = 0; at < word.size();) {
    const auto [c, end] = ReadLetter(word, at);
    at = end;
    if (c == scOptionalHyphen) continue;
    normal += IsApostropheChar(c) ? u'\'' : IsHyphenChar(c) ? u'-' : c == scNoBreakSpace ? u'\u00A0' : c;
  }
  return normal;
}

size_t ElisionLength(std::u16string_view word, int32_t language) {
  constexpr size_t LongestArticle = 6;  // "quoiqu'"; the apostrophe of "aujourd'hui" joins
  const auto apostrophe = static_cast<size_t>(std::ranges::find_if(word, IsApostropheChar) - word.begin());
  // "l'arbre" has its apostrophe at 1 and gives 2; "aujourd'hui" has it at 7, beyond the limit.
  // Without one, the index is the word's size, which fails the first test.
  const bool elides = apostrophe + 1 < word.size() && apostrophe <= LongestArticle && IsElisionLang(language);
  return elides ? apostrophe + 1 : 0;
}

bool IsInCapitals(std::u16string_view word) {
  return std::ranges::any_of(word, IsUpperCaseCharW) && std::ranges::none_of(word, IsLowerCaseCharW);
}

bool CaseMatches(std::u16string_view typed, std::u16string_view entry) {
  // Only the case is judged: the caller must already have found the letters equal, as TWordSet
  // does by its key.
  return typed == entry || IsAllLowerW(entry) || IsAllUpperW(typed);
}

std::u16string WithCaseOf(std::u16string_view model, std::u16string text) {
  if (model.empty() || text.empty()) return text;
  // One capital doesn't show that all are wanted: "I" turns "we" into "We", "IT" into "WE".
  if (IsInCapitals(model) && std::ranges::count_if(model, IsUpperCaseCharW) > 1) return UpperCaseW(text);
  if (IsUpperCaseCharW(model[0])) text[0] = UpCaseCharW(text[0]);
  return text;
}

std::u16string WithApostrophe(std::u16string text, char16_t apostrophe) {
  std::ranges::replace_if(text, IsApostropheChar, apostrophe);
  return text;
}
