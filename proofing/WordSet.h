// A list of words that the user keeps, in which a typed word is looked up as CaseMatches says.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

class TWordSet {
 public:
  TWordSet() = default;
  explicit TWordSet(const std::vector<std::u16string>& words);

  void Add(std::u16string_view word);
  void Remove(std::u16string_view word);
  bool Matches(std::u16string_view typed) const;
  bool IsEmpty() const { return words_.empty(); }
  std::vector<std::u16string> List() const;

 private:
  std::multimap<std::u16string, std::u16string> words_;  // by their small letters
};
