#pragma once

#include <string>
#include <string_view>
#include <utility>

// An accent of its own, drawn on the letter before it; or, from U+035C to U+0362, on both letters round it.
constexpr bool IsAccent(char32_t code) {
  return code >= 0x300 && (code < 0x370 || (code >= 0x1AB0 && code < 0x1B00) || (code >= 0x1DC0 && code < 0x1E00) ||
                           (code >= 0x20D0 && code < 0x2100) || (code >= 0xFE20 && code < 0xFE30));
}

// One character for a letter and the accent behind it; 0 where there is none. The letter may have others already.
char16_t JoinAccent(char16_t letter, char16_t accent);
// The character there, as one with the accents behind it, and where those end. Some programs write them apart.
std::pair<char16_t, size_t> ReadWithAccents(std::u16string_view text, size_t at);
std::u16string WithJoinedAccents(std::u16string_view text);
