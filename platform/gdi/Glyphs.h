// Pictures of glyphs for the screen, kept for the next time.
#pragma once

#include "platform/gdi/Context.h"

struct GlyphPicture {
  int left = 0, top = 0;  // of the picture against the glyph's origin; top counts upwards
  int width = 0, height = 0;
  enum Kind : uint8_t { Coverage, Subpixels, Colors } kind = Coverage;
  std::vector<uint8_t>
      bytes;  // rows without padding: 1 byte a pixel, 3, or 4 (premultiplied blue, green, red, opacity)
};

// All glyphs of a face in one size and direction. A glyph may start at a quarter of a pixel (0 to 3).
class GlyphSet {
 public:
  const GlyphPicture& Picture(unsigned glyph, int quarter);

 private:
  friend GlyphSet& GlyphsFor(const FontLook& look, const TextSpace& space);
  GlyphPicture Render(unsigned glyph, int quarter) const;

  FontLook look_;
  TextSpace space_;
  std::vector<std::unique_ptr<std::array<std::unique_ptr<GlyphPicture>, 256>>> pages_;  // by glyph * 4 + quarter
};

// The set and its pictures are valid until the next TrimGlyphs.
GlyphSet& GlyphsFor(const FontLook& look, const TextSpace& space);

// Lets go of all sets when they have become many. Called before a run, never in the middle of one.
void TrimGlyphs();
