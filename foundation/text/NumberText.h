// Numbers as texts and back: grouped, Roman, as letters, in words and as ordinals in four languages; hexadecimal and
// Base64 data; texts of several lines that are stored in one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

std::string FormatGroupedNumber(int64_t number);  // "1 234 567"

// Above 32767 these give digits; below 1 nothing.
std::string NumberToLetters(int number);  // 1 A, 26 Z, 27 AA, 28 BB
std::string IntToRoman(int number);       // upper case
// Upper case only; anything else gives the default.
int RomanToInt(std::string_view text, int defaultValue);

// The primary language counts: German, English, Spanish, Danish...; any other is French.
std::string NumberToOrdinal(int number, int lang);       // "1er", "22nd"
std::string NumberToWords(int number, int lang);         // "Soixante et onze"
std::string NumberToOrdinalWords(int number, int lang);  // "Vingt et unième"

int HexDigitValue(char digit);  // -1 for anything else
constexpr int32_t NotHex = INT32_MIN;
int32_t HexToInt(std::string_view text);  // 1 to 8 digits read from the right; NotHex for none, too many or too great
std::string BytesToHex(std::string_view bytes);  // lower case
std::string HexToBytes(std::string_view text);   // stops at the first character that is no digit
std::u16string HexToWideString(std::string_view text);

// Standard alphabet with padding, no blanks; anything else gives an empty result.
std::string Base64Decode(std::string_view text);

// A text of several lines in a value of one: "||" stands for each CR LF.
std::string LineBreaksToPipes(std::string_view text);
std::u16string LineBreaksToPipesW(std::u16string_view text);
std::string PipesToLineBreaks(std::string_view text);
std::u16string PipesToLineBreaksW(std::u16string_view text);

// Every comma and full stop becomes the decimal separator of the user's language.
std::string UseLocaleDecimalSeparator(std::string_view text);

// Finds the most frequent of many records, each added with a weight. Of equals, the one that got there first.
template <typename Record>
class TFrequencyMemList {
 public:
  void Add(const Record& record, int weight) {
    int index = IndexOf(record);
    if (index < 0) {
      index = static_cast<int>(entries_.size());
      entries_.push_back({record, 0});
    }
    entries_[static_cast<size_t>(index)].Weight += weight;
    if (entries_[static_cast<size_t>(index)].Weight > maxWeight_) {
      maxWeight_ = entries_[static_cast<size_t>(index)].Weight;
      maxIndex_ = index;
    }
  }
  int IndexOf(const Record& record) const {
    int index = static_cast<int>(entries_.size()) - 1;
    while (index >= 0 && !(entries_[static_cast<size_t>(index)].Value == record)) --index;
    return index;
  }
  // Null when nothing was added.
  const Record* MostFrequent() const {
    return maxWeight_ > 0 ? &entries_[static_cast<size_t>(maxIndex_)].Value : nullptr;
  }

 private:
  struct TEntry {
    Record Value;
    int Weight;
  };
  std::vector<TEntry> entries_;
  int maxWeight_ = 0, maxIndex_ = 0;
};
