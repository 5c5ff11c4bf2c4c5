/*
 * Keeps words under their small letters, so that spellings which differ only in capitals share a
 * key and are told apart by the stored form. Words are normalized on the way in and before each
 * comparison.
 */
#include "proofing/WordSet.h"

#include <algorithm>

#include "foundation/text/Text.h"
#include "proofing/WordForms.h"

TWordSet::TWordSet(const std::vector<std::u16string>& words) {
  for (const std::u16string& word : words) Add(word);
}

void TWordSet::Add(std::u16string_view word) {
  // The multimap would take the same spelling twice; removing it first prevents that.
  Remove(word);
  const std::u16string normal = NormalizeWord(word);
  if (!normal.empty()) words_.emplace(LowerCaseW(normal), normal);
}

void TWordSet::Remove(std::u16string_view word) {
  const std::u16string normal = NormalizeWord(word);
  const auto [first, last] = words_.equal_range(LowerCaseW(normal));
  const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second == normal; });
  if (found != last) words_.erase(found);
}

bool TWordSet::Matches(std::u16string_view typed) const {
  if (words_.empty()) return false;
  const std::u16string normal = NormalizeWord(typed);
  const auto [first, last] = words_.equal_range(LowerCaseW(normal));
  // With only "Polish" kept, "POLISH" matches and "polish" doesn't.
  return std::any_of(first, last, [&](const auto& entry) { return CaseMatches(normal, entry.second); });
}

std::vector<std::u16string> TWordSet::List() const {
  std::vector<std::u16string> words;
  for (const auto& [key, word] : words_) words.push_back(word);
  return words;
}
