// All formats of a book are classes in one sheet, with their lengths in em, so that readers can choose the size.
// Paragraphs have a level: that of their heading, up to 6, or 0.
#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "foundation/managers/Formats.h"

namespace epub {

constexpr int LevelCount = 7;
constexpr int32_t UsualSize = 22;  // half-points

std::string TwipsToEm(int32_t twips, int32_t size = UsualSize);
std::string TagOf(int level);
TCharFormat NormalizeEbookCharFormat(TCharFormat format);

class TStyleSheet {
 public:
  void SetBase(int level, TCharFormat format);  // its most frequent one; before any class is asked for

  int32_t SizeOf(int level) const { return bases_[static_cast<size_t>(level)][cpSize]; }

  // They answer the name of a class, which is added when it is new.
  std::string ParClass(int level, const TParFormat& format, const std::string& more = {});  // more declarations
  std::string ItemClass(TParFormat format, std::string_view type, const std::string& more);
  std::string RunClass(int level, const TCharFormat& format, int32_t lineSpacing);  // empty: it needs none
  std::string Class(const std::string& prefix, std::string css);

  int32_t Outdent = 0;  // how far the text stands out at the left, in twips

  struct TFontFile {
    std::string Name, Path;  // in the book, and on this machine
  };
  // missing: the fonts that the book should hold, and that this machine has no file of.
  std::string Text(std::vector<TFontFile>& embedded, std::set<std::u16string>& missing) const;

 private:
  std::string EmbedFonts(std::vector<TFontFile>& embedded, std::set<std::u16string>& missing) const;
  std::array<TCharFormat, LevelCount> bases_;                     // clear for a level without paragraphs
  std::map<std::string, std::map<std::string, size_t>> classes_;  // their numbers, by prefix and declarations
  std::set<std::pair<std::u16string, size_t>> faces_;             // with 1 for bold and 2 for italic
};

}  // namespace epub
