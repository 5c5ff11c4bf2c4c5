/*
 * Measures how far a character's ink reaches above and below the baseline, in logical units, in
 * whichever face FindCharacter chose for it.
 */
#include "platform/GlyphMetrics.h"

#include "platform/gdi/Fonts.h"

bool GetGlyphExtent(HFONT font, char32_t code, GLYPHEXTENT& extent) {
  const CharacterLook character = FindCharacter(LookOf(*static_cast<const Font*>(font)), code);
  if (!character.ink || character.glyph == 0) return false;
  const FontLook& look = *character.look;
  if (FT_Load_Glyph(look.face->File(), character.glyph, FT_LOAD_NO_SCALE) != 0) return false;
  const FT_Glyph_Metrics& metrics = look.face->File()->glyph->metrics;
  extent.above = look.Scaled(static_cast<int>(metrics.horiBearingY));
  // Positive below the baseline: height 900 and bearing 700 leave 200 units.
  extent.below = look.Scaled(static_cast<int>(metrics.height - metrics.horiBearingY));
  return true;
}
