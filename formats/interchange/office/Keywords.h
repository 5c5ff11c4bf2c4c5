// Tables between the words of a file and our codes.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string_view>

namespace office {

struct TKeyword {
  std::u16string_view Name;
  int32_t Code;
};
using TKeywords = std::span<const TKeyword>;

inline int32_t CodeOf(TKeywords words, std::u16string_view name, int32_t fallback) {
  const auto word = std::ranges::find(words, name, &TKeyword::Name);
  return word != words.end() ? word->Code : fallback;
}

// The first name of a code; that of the first row for a code that has none.
inline std::u16string_view NameOf(TKeywords words, int32_t code) {
  const auto word = std::ranges::find(words, code, &TKeyword::Code);
  return word != words.end() ? word->Name : words.front().Name;
}

inline bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

}  // namespace office
