// UTF-8 in both directions, shared by code pages and file names.
#pragma once

#include <string>
#include <string_view>

// One character from text at position, which moves past it. Overlong forms, values above 0x10FFFF and stray bytes give
// -1 and cost one byte. Surrogates written as characters of their own are accepted.
inline int32_t NextUtf8(std::string_view text, size_t& position) {
  const auto byte = [&](size_t i) { return i < text.size() ? static_cast<uint8_t>(text[i]) : 0; };
  const auto follows = [&](size_t i) { return (byte(i) & 0xC0) == 0x80; };
  const size_t p = position++;
  const uint8_t lead = byte(p);
  if (lead < 0x80) return lead;
  if (lead >= 0xC2 && lead < 0xE0 && follows(p + 1)) {
    position = p + 2;
    return (lead & 0x1F) << 6 | (byte(p + 1) & 0x3F);
  }
  if ((lead & 0xF0) == 0xE0 && follows(p + 1) && follows(p + 2)) {
    const int32_t code = (lead & 0x0F) << 12 | (byte(p + 1) & 0x3F) << 6 | (byte(p + 2) & 0x3F);
    if (code < 0x800) return -1;
    position = p + 3;
    return code;
  }
  if (lead >= 0xF0 && lead < 0xF5 && follows(p + 1) && follows(p + 2) && follows(p + 3)) {
    const int32_t code =
        (lead & 0x07) << 18 | (byte(p + 1) & 0x3F) << 12 | (byte(p + 2) & 0x3F) << 6 | (byte(p + 3) & 0x3F);
    if (code < 0x10000 || code > 0x10FFFF) return -1;
    position = p + 4;
    return code;
  }
  return -1;
}

inline void AppendAsUtf16(std::u16string& text, char32_t code) {
  if (code >= 0x10000) {
    text += static_cast<char16_t>(0xD7C0 + (code >> 10));
    text += static_cast<char16_t>(0xDC00 | (code & 0x3FF));
  } else {
    text += static_cast<char16_t>(code);
  }
}

inline void AppendAsUtf8(std::string& text, char32_t code) {
  if (code < 0x80) {
    text += static_cast<char>(code);
  } else if (code < 0x800) {
    text += {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F))};
  } else if (code < 0x10000) {
    text += {static_cast<char>(0xE0 | code >> 12), static_cast<char>(0x80 | (code >> 6 & 0x3F)),
             static_cast<char>(0x80 | (code & 0x3F))};
  } else {
    text += {static_cast<char>(0xF0 | code >> 18), static_cast<char>(0x80 | (code >> 12 & 0x3F)),
             static_cast<char>(0x80 | (code >> 6 & 0x3F)), static_cast<char>(0x80 | (code & 0x3F))};
  }
}

// The character at position, which moves past it; half a surrogate pair that stands alone is given as it is.
inline char32_t NextUtf16(std::u16string_view text, size_t& position) {
  const char16_t unit = text[position++];
  if ((unit & 0xFC00) != 0xD800 || position == text.size() || (text[position] & 0xFC00) != 0xDC00) return unit;
  return 0x10000 + ((unit & 0x3FFu) << 10 | (text[position++] & 0x3FFu));
}
