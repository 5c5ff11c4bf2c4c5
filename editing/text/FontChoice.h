// The font for each character of a text that is inserted: the one asked for wherever it has the character, else one
// that has.
#pragma once

#include <cstdint>
#include <map>

class TDocModel;
struct TRegFont;

class TFontChoice {
 public:
  // current: the font of what stands before the text.
  TFontChoice(const TDocModel& doc, int32_t font, int32_t current) : doc_(doc), wanted_(font), current_(current) {}

  int32_t Choose(char32_t character);  // a value of cpFont; the current font from now on
  // A symbol font's characters come from other programs with U+F000 added to their codes.
  char16_t PlainCode(char16_t code) const;

 private:
  bool Has(int32_t font, char32_t character);
  bool StaysInWanted(char32_t character);
  int32_t FindSubstitute(char32_t character);

  const TDocModel& doc_;
  const int32_t wanted_;
  int32_t current_;
  std::map<std::pair<int32_t, char32_t>, bool> known_;  // asking a font takes time
};
