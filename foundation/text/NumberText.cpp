/*
 * Turns numbers into grouped digits, letters and Roman numerals, reads Roman and hexadecimal
 * digits back, and converts data and line breaks to and from plain text. The functions keep no
 * state between calls. They answer bad input in different ways: with a default, with NotHex, with
 * what was read so far or with an empty result.
 */
#include "foundation/text/NumberText.h"

#include <algorithm>

#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

std::string FormatGroupedNumber(int64_t number) {
  std::string text = std::to_string(number);
  const int first = number < 0 ? 1 : 0;
  // Works from the right, so earlier insertions don't move later places. Stopping above first
  // keeps a blank from following the minus sign: -123 stays as it is, -1234567 becomes "-1 234
  // 567".
  for (int i = static_cast<int>(text.size()) - 3; i > first; i -= 3) text.insert(static_cast<size_t>(i), 1, ' ');
  return text;
}

// --- Letters and Roman numerals

constexpr int LetterLimit = 32767;

std::string NumberToLetters(int number) {
  if (number <= 0) return {};
  if (number > LetterLimit) return std::to_string(number);
  // The letter is repeated, not counted on as in spreadsheet columns: 28 gives 27 / 26 + 1 = 2
  // times the letter at 27 % 26 = 1, "BB".
  return std::string(static_cast<size_t>((number - 1) / 26 + 1), static_cast<char>('A' + (number - 1) % 26));
}

std::string IntToRoman(int number) {
  if (number > LetterLimit) return std::to_string(number);
  // Must run from great to small with the subtractive pairs in between, as the loop takes each
  // value as often as it fits: 1994 gives M, CM, XC, IV.
  static constexpr std::pair<int, const char*> parts[] = {{1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"},
                                                          {90, "XC"},  {50, "L"},   {40, "XL"}, {10, "X"},   {9, "IX"},
                                                          {5, "V"},    {4, "IV"},   {1, "I"}};
  std::string text;
  for (const auto& [value, letters] : parts)
    for (; number >= value; number -= value) text += letters;
  return text;
}

int RomanToInt(std::string_view text, int defaultValue) {
  const auto value = [](char letter) {
    static constexpr int values[] = {1, 5, 10, 50, 100, 500, 1000};
    const size_t position = std::string_view("IVXLCDM").find(letter);
    return position == std::string_view::npos ? 0 : values[position];
  };
  int64_t sum = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const int current = value(text[i]), next = i + 1 < text.size() ? value(text[i + 1]) : 0;
    if (current == 0) return defaultValue;
    sum += current;
    // A smaller letter before a greater one is subtracted, and both are used up: for "IV" the sum
    // is 1, then 1 + 5 - 2 = 4, and V is skipped.
    if (next > current) {
      sum += next - 2 * current;
      ++i;
    }
  }
  // The sum has 64 bits, so a very long text is noticed here and gives the default.
  return sum > INT32_MAX ? defaultValue : static_cast<int>(sum);
}

// --- Data in digits

int HexDigitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  const char letter = LowCaseAsciiChar(digit);
  return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

int32_t HexToInt(std::string_view text) {
  if (text.empty() || text.size() > 8) return NotHex;
  int64_t value = 0;
  int shift = 0;
  // Read from the last digit, so a prefix ends the loop without harm to the value: "x1F" gives 31.
  for (size_t i = text.size(); i > 0; --i, shift += 4) {
    const int digit = HexDigitValue(text[i - 1]);
    if (digit < 0) break;
    value |= static_cast<int64_t>(digit) << shift;
  }
  return value > INT32_MAX ? NotHex : static_cast<int32_t>(value);
}

std::string BytesToHex(std::string_view bytes) {
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const char byte : bytes) {
    // Without the cast, a byte from 80 up could be negative and give an index below 0.
    text += "0123456789abcdef"[static_cast<uint8_t>(byte) >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string HexToBytes(std::string_view text) {
  std::string bytes;
  // A single digit left at the end is dropped.
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    const int high = HexDigitValue(text[i]), low = HexDigitValue(text[i + 1]);
    if (high < 0 || low < 0) break;
    bytes += static_cast<char>(high << 4 | low);
  }
  return bytes;
}

std::u16string HexToWideString(std::string_view text) {
  const std::string bytes = HexToBytes(text);
  std::u16string result;
  // The low byte comes first: "4100" gives the letter A. An odd byte at the end is dropped.
  for (size_t i = 0; i + 1 < bytes.size(); i += 2)
    result += static_cast<char16_t>(static_cast<uint8_t>(bytes[i]) | static_cast<uint8_t>(bytes[i + 1]) << 8);
  return result;
}

std::string Base64Decode(std::string_view text) {
  static constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  if (text.size() % 4 != 0) return {};
  std::string bytes;
  for (size_t i = 0; i < text.size(); i += 4) {
    const std::string_view group = text.substr(i, 4);
    const size_t digits = std::min(group.find('='), size_t{4});
    const bool last = i + 4 == text.size();
    // Only the last group may be padded, with at least two digits before the padding and nothing
    // but "=" after it.
    if (digits < 2 || (digits < 4 && (!last || group.find_first_not_of('=', digits) != group.npos))) return {};
    uint32_t value = 0;
    for (size_t j = 0; j < 4; ++j) {
      const size_t digit = j < digits ? alphabet.find(group[j]) : 0;
      if (digit == alphabet.npos) return {};
      value = value << 6 | static_cast<uint32_t>(digit);
    }
    // Padding counts as zero bits, and a group gives one byte fewer than it has digits: "TWE=" has
    // three and gives "Ma".
    for (size_t j = 0; j + 1 < digits; ++j) bytes += static_cast<char>(value >> (16 - 8 * j));
  }
  return bytes;
}

// --- Texts of several lines in one

std::string LineBreaksToPipes(std::string_view text) { return ReplaceTextA(text, "\r\n", "||"); }
std::u16string LineBreaksToPipesW(std::u16string_view text) { return ReplaceTextW(text, u"\r\n", u"||"); }
std::string PipesToLineBreaks(std::string_view text) { return ReplaceTextA(text, "||", "\r\n"); }
std::u16string PipesToLineBreaksW(std::u16string_view text) { return ReplaceTextW(text, u"||", u"\r\n"); }

std::string UseLocaleDecimalSeparator(std::string_view text) {
  const std::string separator = WideToUtf8(GetLocaleInfoW(UserLocale, LOCALE_SDECIMAL));
  std::string result;
  for (const char c : text) {
    // The separator is a string of any length, so it is appended and not written over the
    // character.
    if (c == ',' || c == '.')
      result += separator;
    else
      result += c;
  }
  return result;
}
