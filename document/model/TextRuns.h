// Where a stretch of text ends in the units of a paragraph's content (Content.h). Long paragraphs are searched all the
// time, so many units are looked at in one go.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>

class TPar;

// The length of the text with which the units begin, up to the next tag or their end.
inline size_t TextRunLength(std::u16string_view units) {
  constexpr size_t Block = 64;
  size_t at = 0;
  for (; at + Block <= units.size(); at += Block) {
    uint16_t tags = 0;
    for (size_t i = 0; i < Block; i++) tags |= static_cast<uint16_t>(units[at + i] == 0);
    if (tags != 0) break;
  }
  return std::min(units.find(u'\0', at), units.size());
}

// A part of a paragraph's plain text (TPar::GetText), which is read no farther.
std::u16string ReadText(const TPar& par, int32_t from, int32_t to);
