// The faces that are installed, which of them answers a description, and their measures in design units.
// Drawing their glyphs is the business of Glyphs.h.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <array>
#include <cmath>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gdi/Objects.h"

// One face of a font file. Faces stay open until the program ends.
class Face {
 public:
  std::string path;
  int index = 0;  // in its file, as FreeType counts
  int weight = FW_NORMAL;
  bool italic = false;
  bool symbol = false;  // its characters lie at U+F020 to U+F0FF

  // Design units. Descents are positive here.
  int unitsPerEm = 1000, winAscent = 0, winDescent = 0, macAscent = 0, macDescent = 0, macLineGap = 0, typoAscent = 0,
      typoDescent = 0, typoLineGap = 0, averageWidth = 0, maxWidth = 0;

  // nullptr when the file holds no usable face.
  static std::unique_ptr<Face> Open(const std::string& path, int index);
  ~Face();

  FT_Face File() const { return file_; }
  unsigned GlyphOf(char32_t code) const {  // 0: none
    const size_t page = code / 256;
    return page < glyphs_.size() && glyphs_[page] ? (*glyphs_[page])[code % 256] : FindGlyph(code);
  }
  int Advance(unsigned glyph) const;
  std::pair<int, int> Ink(unsigned glyph) const;        // left and right edge; equal when there is none
  std::pair<int, int> InkHeight(unsigned glyph) const;  // lower and upper edge, from the baseline upwards
  std::vector<uint8_t> Table(DWORD tag) const;          // a MAKEFONTTAG; the whole file for 0
  bool HasTable(DWORD tag) const;

 private:
  struct Measures {
    int advance = INT32_MIN, left = 0, right = 0;
    int16_t bottom = 0, top = 0;
  };
  const Measures& MeasuresOf(unsigned glyph) const;
  unsigned FindGlyph(char32_t code) const;

  FT_Face file_ = nullptr;
  mutable std::vector<std::unique_ptr<std::array<uint16_t, 256>>> glyphs_;  // by code / 256, filled when asked for
  mutable std::vector<Measures> measures_;
};

// FF_ROMAN or FF_SWISS, as the font's designers describe it; FF_DONTCARE if they don't.
BYTE FamilyOf(const Face& face);

// What a LOGFONTW comes to: a face, and what must be done to it.
struct FontLook {
  const Face* face = nullptr;
  double em = 0;       // logical units
  double stretch = 1;  // horizontally only
  bool embolden = false, slant = false;
  BYTE family = FF_SWISS;  // the kind of its letters: those that it lacks are taken from a face of the same kind
  enum Smoothing : uint8_t { Sharp, Grey, SubpixelRgb, SubpixelBgr } smoothing = Grey;
  std::u32string_view symbols;   // what the letters of a missing symbol font stand for; see SymbolsOf
  std::u32string_view meanings;  // the same, also for one that is installed

  int Scaled(int units) const { return static_cast<int>(std::floor(units * em / face->unitsPerEm + 0.5)); }
  int Advance(unsigned glyph) const {
    return static_cast<int>(std::floor(face->Advance(glyph) * em * stretch / face->unitsPerEm + 0.5));
  }

  int generation = 0;                                          // of the list of fonts it was found in
  mutable std::vector<std::unique_ptr<FontLook>> substitutes;  // faces that had what this one lacks
};

const FontLook& LookOf(const Font& font);

// How one character is drawn in a font.
struct CharacterLook {
  const FontLook* look = nullptr;  // the font's own, or that of a face that has the character
  unsigned glyph = 0;
  int advance = 0;    // logical units
  bool ink = true;    // false: only takes room
  char32_t code = 0;  // what it says: of a symbol font's letter, the symbol
};
CharacterLook FindCharacter(const FontLook& look, char32_t code);
// The next character of a text, with the accents behind it as far as a font has them as one glyph; `at` moves behind
// it. That font may be another than the letter's own, with a width of its own.
CharacterLook FindCharacter(const FontLook& look, const WCHAR* text, int length, int& at);

// The characters that the letters 0x20 to 0xFF of a symbol font look like; empty for other families.
std::u32string_view SymbolsOf(std::string_view lowerCaseFamily);

// The next character of a UTF-16 text; `at` moves behind it. Half a pair stands for itself.
constexpr char32_t NextCode(const WCHAR* text, int length, int& at) {
  char32_t unit = text[at++];
  if (unit >= 0xD800 && unit < 0xDC00 && at < length && text[at] >= 0xDC00 && text[at] < 0xE000)
    return 0x10000 + ((unit - 0xD800) << 10) + (text[at++] - 0xDC00u);
  return unit;
}
