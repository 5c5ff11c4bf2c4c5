// The used part of a font, as a PDF file holds it.
#pragma once

#include <QByteArray>
#include <map>
#include <vector>

#include "platform/gdi/Fonts.h"

struct PdfFont {
  explicit PdfFont(const Face& face);

  const Face& face;
  bool postscript;                      // its outlines are of the PostScript kind, and embedded whole
  std::map<unsigned, char32_t> glyphs;  // the used ones, with the character that each stands for

  // Notes a glyph as used, and answers its width.
  double Use(unsigned glyph, char32_t code) {
    return glyph < used_.size() && used_[glyph].width > 0 ? used_[glyph].width : Add(glyph, code);
  }
  // Whether a used glyph stands for a character. The one for missing characters stands for none.
  bool Says(unsigned glyph, char32_t code) const { return glyph < used_.size() && used_[glyph].code == code; }

  bool CanEmbed() const;
  // How wide a glyph is, in thousandths of the em.
  double Width(unsigned glyph) const { return face.Advance(glyph) * 1000.0 / face.unitsPerEm; }
  QByteArray Name() const;        // "XYZABC+Liberation-Serif": a subset has six letters before its name
  QByteArray File() const;        // the font file
  QByteArray Widths() const;      // [ 36 [ 722 667 ] ... ]
  QByteArray Characters() const;  // the map from glyphs to text, so that text can be found and copied

 private:
  double Add(unsigned glyph, char32_t code);
  struct Used {
    double width = 0;  // until its character is known
    char32_t code = 0;
  };
  std::vector<Used> used_;  // by glyph
};
