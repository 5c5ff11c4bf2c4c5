// A set of UTF-16 code units, asked for every character of a text: word characters, separators, punctuation.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class TCharSetW {
 public:
  TCharSetW() = default;
  explicit TCharSetW(std::u16string_view codes) { Add(codes); }

  void Add(char16_t code);
  void Add(std::u16string_view codes) {
    for (const char16_t code : codes) Add(code);
  }
  // A range with both ends inside.
  void AddRange(char16_t first, char16_t last);
  bool Contains(char16_t code) const {
    const size_t word = code / 64;
    return word < bits_.size() && (bits_[word] >> (code % 64) & 1) != 0;
  }

 private:
  std::vector<uint64_t> bits_;  // one bit a code unit, up to the highest member
};
