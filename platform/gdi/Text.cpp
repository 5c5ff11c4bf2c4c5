// Writing text with the font of a context, and its extents.
#include "platform/Accents.h"
#include "platform/gdi/Context.h"

// Reads one character at `at` and moves `at` past it and past the accents that could be joined to
// it. An 'e' followed by U+0301 becomes é if a glyph for é is found. Otherwise the accent is left
// for the next call, and Place sets it as a glyph of its own.
CharacterLook FindCharacter(const FontLook& look, const WCHAR* text, int length, int& at) {
  char32_t code = NextCode(text, length, at);
  CharacterLook letter = FindCharacter(look, code);
  // JoinAccent takes 16 bits, so a character beyond U+FFFF is never joined. After a success the
  // joined character is tried with the next accent.
  while (at < length && IsAccent(text[at]) && code < 0x10000) {
    const char16_t joined = JoinAccent(static_cast<char16_t>(code), text[at]);
    const CharacterLook whole = joined ? FindCharacter(look, joined) : CharacterLook();
    if (whole.glyph == 0) break;
    letter = whole;
    code = joined;
    ++at;
  }
  return letter;
}

namespace {

// Where a character's ink lies: its middle from the glyph's place, its edges above the baseline.
struct InkPlace {
  double center, bottom, top;
};
// Turns the face's units into those of the text. Only the horizontal middle is stretched; heights
// follow the em alone.
InkPlace InkOf(const CharacterLook& character) {
  const FontLook& look = *character.look;
  const double scale = look.em / look.face->unitsPerEm;
  const auto [left, right] = look.face->Ink(character.glyph);
  const auto [bottom, top] = look.face->InkHeight(character.glyph);
  return {(left + right) / 2.0 * scale * look.stretch, bottom * scale, top * scale};
}

// How much higher or lower an accent stands than on an x, for which it is drawn, to leave the ink of its letter free.
double RiseOn(const InkPlace& letter, const CharacterLook& accent) {
  const double em = accent.look->em, widest = em / 10, least = em / 30;  // of the gap; of what is worth it
  const InkPlace own = InkOf(accent);
  // The x tells how high the accent was drawn to stand. Without a glyph for x, `low` is 0 and the
  // branch for accents above is skipped.
  const unsigned x = accent.look->face->GlyphOf('x');
  const double low = x ? InkOf({accent.look, x}).top : 0;
  double rise = 0;
  // An accent above keeps the gap it has over an x, at most a tenth of an em. With em 30, x height
  // 15, the accent's bottom at 17 and a letter 21 high, the gap is 2 and the rise 21 + 2 - 17 = 6.
  // It is never lowered onto a small letter; accents below go the other way round.
  if (low > 0 && own.bottom > low * 0.8)
    rise = std::max(0.0, letter.top + std::clamp(own.bottom - low, 0.0, widest) - own.bottom);
  else if (own.top < 0)
    rise = std::min(0.0, letter.bottom - std::min(-own.top, widest) - own.top);
  return std::abs(rise) < least ? 0 : rise;
}

// What a text's characters come to. With advances, one for each unit, their own widths don't count.
void Place(const FontLook& look, const WCHAR* text, int length, const int* advances, std::vector<PlacedGlyph>* glyphs,
           double& width) {
  // Room for the most there can be: each round takes at least one unit and writes at most one
  // glyph. So `next` needs no check, and the vector doesn't move until it is cut at the end.
  if (glyphs) glyphs->resize(static_cast<size_t>(length));
  PlacedGlyph* next = glyphs ? glyphs->data() : nullptr;
  // Most letters are the font's own, and only their places are asked for.
  const bool simple = glyphs && advances && look.symbols.empty() && look.meanings.empty();
  // Below this there are neither accents nor surrogates, so one unit is a whole character.
  constexpr WCHAR firstAccent = 0x300;
  InkPlace letter{-look.em / 4, 0, 0};  // the one before; in front of the text there probably was one
  for (int at = 0; at < length;) {
    // A letter with an accent after it must go the long way, where the two may be joined or the
    // letter's ink is measured for the accent.
    const bool accented = at + 1 < length && IsAccent(text[at + 1]);
    if (const WCHAR code = text[at]; simple && code < firstAccent && !accented) {
      // Glyph 0 means that the font lacks the character; FindCharacter then looks further.
      if (const unsigned glyph = look.face->GlyphOf(code)) {
        *next++ = {&look, glyph, width, code};
        width += advances[at++];
        continue;
      }
    }
    // One character can take several units, a surrogate pair or joined accents, and the advances
    // of all of them are added up below.
    const int start = at;
    const CharacterLook character = FindCharacter(look, text, length, at);
    // When only the width is wanted, no ink is measured. A character without ink gets no glyph,
    // but its advance counts.
    if (glyphs && character.ink) {
      InkPlace ink = InkOf(character);
      double x = width, rise = 0;
      if (const WCHAR code = text[start]; IsAccent(code)) {
        // These accents span two letters. They are centred on the border between them, which is
        // `width`, and must clear the taller one.
        const bool onBoth = code >= 0x35C && code <= 0x362;
        // Looks ahead with a copy of `at`, so that the next letter is still read in its own turn.
        if (int after = at; onBoth && at < length)
          letter.top = std::max(letter.top, InkOf(FindCharacter(look, text, length, after)).top);
        // Puts the middle of the accent's ink over the letter's: with the letter's middle at 5 and
        // the accent's at -3, x is 8.
        x = (onBoth ? width : letter.center) - ink.center;
        rise = RiseOn(letter, character);
        // The accent now belongs to the letter's ink, so that a second one stands on top of it
        // instead of across it.
        letter.top = std::max(letter.top, ink.top + rise);
        letter.bottom = std::min(letter.bottom, ink.bottom + rise);
      } else {
        // The middle is kept from the start of the text, not from the glyph's place, because the
        // accent comes when `width` has moved on.
        letter = {width + ink.center, ink.bottom, ink.top};
      }
      *next++ = {character.look, character.glyph, x, character.code, static_cast<float>(rise)};
    }
    if (!advances)
      width += character.advance;
    else
      for (int i = start; i < at; ++i) width += advances[i];
  }
  if (glyphs) glyphs->resize(static_cast<size_t>(next - glyphs->data()));
}

// How a step along the line and a step down from it map to pixels, without the offset. A mirrored
// scale loses its sign here; with rotation or shear the map is taken as it is.
TextSpace SpaceOf(HDC dc, const Font& font) {
  const QTransform& map = dc->ToDevice();
  TextSpace space;
  // Text stays upright and readable, whichever way the coordinates run.
  if (map.type() <= QTransform::TxScale)
    space = {std::abs(map.m11()), 0, 0, std::abs(map.m22())};
  else
    space = {map.m11(), map.m12(), map.m21(), map.m22()};
  // Tenths of a degree, counterclockwise. At 900 the cosine is 0 and the sine 1, so the line runs
  // up the screen and the letters' "down" points right.
  if (int tenths = font.description.lfEscapement % 3600) {
    double angle = tenths * 3.14159265358979323846 / 1800, cosine = std::cos(angle), sine = std::sin(angle);
    // The computed cosine of a right angle is tiny but not 0; rounding makes quarter turns exact.
    if (tenths % 900 == 0) cosine = std::round(cosine), sine = std::round(sine);
    QPointF right = space.Map(cosine, -sine), down = space.Map(sine, cosine);
    space = {right.x(), right.y(), down.x(), down.y()};
  }
  return space;
}

// A bar along the line of text, between two distances below the baseline, in logical units.
void DrawBar(HDC dc, const TextRun& run, double top, double bottom, COLORREF color) {
  Brush ink;
  ink.color = color;
  if (run.space.IsUpright()) {
    QRectF area(run.origin + run.space.Map(0, top), run.origin + run.space.Map(run.width, bottom));
    // The width is the difference of rounded edges, so bars of runs that touch leave no gap. The
    // height is at least one pixel, or a thin line could vanish.
    QRect pixels(QPoint(qRound(area.left()), qRound(area.top())),
                 QSize(qRound(area.right()) - qRound(area.left()), std::max(1, qRound(area.height()))));
    dc->output->FillArea(dc, pixels, ink, PATCOPY);
    return;
  }
  QPolygonF corners;
  // The corners go round in order; another order would make the outline cross itself.
  for (QPointF corner : {QPointF(0, top), QPointF(run.width, top), QPointF(run.width, bottom), QPointF(0, bottom)})
    corners << run.origin + run.space.Map(corner.x(), corner.y());
  QPainterPath path;
  path.addPolygon(corners);
  path.closeSubpath();
  dc->output->DrawPath(dc, path, &ink, nullptr);
}

void Draw(HDC dc, int x, int y, const WCHAR* text, int length, const int* advances, bool glyphIndexes) {
  const Font& font = *dc->font;
  const FontLook& look = LookOf(font);
  TextRun run{.font = &font, .color = dc->textColor, .advances = advances};
  static std::vector<PlacedGlyph> room;  // of the run before
  // Takes over the old vector for its memory and hands it back at the end. It still holds the
  // previous glyphs: the branch for indexes clears them, Place overwrites and cuts them.
  run.glyphs.swap(room);
  if (glyphIndexes) {
    run.glyphs.clear();
    for (int i = 0; i < length; ++i) {
      // Indexes belong to this very font, so no other font is searched and no accents are placed.
      run.glyphs.push_back({&look, text[i], run.width, 0});
      run.width += advances ? advances[i] : look.Advance(text[i]);
    }
  } else {
    run.text = {text, static_cast<size_t>(length)};
    Place(look, text, length, advances, &run.glyphs, run.width);
  }
  run.space = SpaceOf(dc, font);

  UINT align = dc->textAlign;
  double ascent = look.Scaled(look.face->winAscent), descent = look.Scaled(look.face->winDescent);
  // TA_CENTER contains the bit of TA_RIGHT, and TA_BASELINE that of TA_BOTTOM, so the fuller value
  // has to be compared first.
  double before = (align & TA_CENTER) == TA_CENTER ? run.width / 2 : align & TA_RIGHT ? run.width : 0;
  double above = (align & TA_BASELINE) == TA_BASELINE ? 0 : align & TA_BOTTOM ? -descent : ascent;
  QPointF start = align & TA_UPDATECP ? QPointF(dc->position.x, dc->position.y) : QPointF(x, y);
  // The reference point goes through the whole transform, but the shift to the start of the
  // baseline goes through the text's own space, so it follows turned text.
  run.origin = dc->ToDevice().map(start) + run.space.Map(-before, above);
  if (align & TA_UPDATECP && (align & TA_CENTER) != TA_CENTER)
    dc->position.x += static_cast<LONG>(align & TA_RIGHT ? -run.width : run.width);

  // Comes before the glyphs, which it would otherwise cover.
  if (dc->backMode == OPAQUE && run.width > 0) DrawBar(dc, run, -ascent, descent, dc->backColor);
  dc->output->DrawRun(dc, run);
  if (font.description.lfUnderline || font.description.lfStrikeOut) {
    // A sixteenth of an em, but at least one pixel: at em 12 and one pixel per unit, 0.75 becomes
    // 1. The 0.001 avoids dividing by zero when the transform flattens the text.
    double thick = std::max(look.em / 16, 1 / std::max(0.001, std::hypot(run.space.yx, run.space.yy)));
    if (font.description.lfUnderline) DrawBar(dc, run, look.em * 0.1, look.em * 0.1 + thick, dc->textColor);
    if (font.description.lfStrikeOut) DrawBar(dc, run, -look.em * 0.26, -look.em * 0.26 + thick, dc->textColor);
  }
  room.swap(run.glyphs);
}

}  // namespace

BOOL TextOutW(HDC dc, int x, int y, const WCHAR* text, int length) {
  // A negative length is refused before the cast, which would make it huge.
  return length >= 0 && ExtTextOutW(dc, x, y, 0, nullptr, text, static_cast<UINT>(length), nullptr);
}

BOOL ExtTextOutW(HDC dc, int x, int y, UINT options, const RECT* rect, const WCHAR* text, UINT length,
                 const int* advances) {
  // Null text is fine with length 0: that is how a caller just fills the rectangle.
  if (!dc || (length && !text)) return 0;
  if (rect && options & ETO_OPAQUE) {
    QRectF area = dc->ToDevice().mapRect(QRectF(QPointF(rect->left, rect->top), QPointF(rect->right, rect->bottom)));
    Brush ground;
    ground.color = dc->backColor;
    // This QRect takes its last pixel, not the edge after it: edges at 10 and 20 give pixels 10 to
    // 19.
    dc->output->FillArea(dc,
                         QRect(QPoint(qRound(area.left()), qRound(area.top())),
                               QPoint(qRound(area.right()) - 1, qRound(area.bottom()) - 1)),
                         ground, PATCOPY);
  }
  if (!length) return 1;
  std::optional<QRegion> clip;
  bool clipped = rect && options & ETO_CLIPPED;
  if (clipped) {
    clip = dc->clip;
    IntersectClipRect(dc, rect->left, rect->top, rect->right, rect->bottom);
  }
  // Even when nothing shows, Draw has to run if it must move the current position.
  if (!dc->Visible().isEmpty() || dc->textAlign & TA_UPDATECP)
    Draw(dc, x, y, text, static_cast<int>(length), advances, options & ETO_GLYPH_INDEX);
  if (clipped) {
    // Restores the clip from before the call, including having none, and only then announces the
    // change.
    dc->clip = clip;
    dc->ClipChanged();
  }
  return 1;
}

BOOL GetTextExtentPoint32W(HDC dc, const WCHAR* text, int length, SIZE* size) {
  if (!dc || length < 0) return 0;
  const FontLook& look = LookOf(*dc->font);
  double width = 0;
  // Without glyphs and advances this only adds up widths. The sum loses its fraction in `size`.
  Place(look, text, length, nullptr, nullptr, width);
  *size = {static_cast<LONG>(width), look.Scaled(look.face->winAscent) + look.Scaled(look.face->winDescent)};
  return 1;
}

BOOL GetTextExtentExPointW(HDC dc, const WCHAR* text, int length, int maxExtent, int* fit, int* extents, SIZE* size) {
  if (!dc || length < 0) return 0;
  const FontLook& look = LookOf(*dc->font);
  int width = 0;
  if (fit) *fit = 0;
  for (int at = 0; at < length;) {
    int start = at;
    width += FindCharacter(look, text, length, at).advance;
    // Units of one character share the same extent, the one after the whole character.
    if (extents) std::fill(extents + start, extents + at, width);
    // Counts units, but stops only between characters. With advances of 6 and maxExtent 13 the
    // extents are 6, 12, 18 and `fit` is 2. The extents go on to the end of the text regardless.
    if (fit && width <= maxExtent) *fit = at;
  }
  if (size) *size = {width, look.Scaled(look.face->winAscent) + look.Scaled(look.face->winDescent)};
  return 1;
}

BOOL GetCharABCWidthsW(HDC dc, UINT first, UINT last, ABC* widths) {
  if (!dc || last < first) return 0;
  const FontLook& look = LookOf(*dc->font);
  // `last` is included, so `widths` needs last - first + 1 entries. The counter is wider than
  // WCHAR and gets past 0xFFFF.
  for (char32_t code = first; code <= last; ++code, ++widths) {
    CharacterLook character = FindCharacter(look, code);
    auto [left, right] = character.ink ? character.look->face->Ink(character.glyph) : std::pair(0, 0);
    double scale = character.look->em * character.look->stretch / character.look->face->unitsPerEm;
    // Rounded outwards so that the ink lies inside. Ink from 0.55 to 4.55 gives 0 and 5. The three
    // widths add up to the advance, and the last is negative where ink sticks out beyond it.
    int from = static_cast<int>(std::floor(left * scale)), to = static_cast<int>(std::ceil(right * scale));
    if (left == right) from = 0, to = character.advance;
    *widths = {from, static_cast<UINT>(to - from), character.advance - to};
  }
  return 1;
}

DWORD GetGlyphIndicesW(HDC dc, const WCHAR* text, int count, WORD* glyphs, DWORD flags) {
  if (!dc || count < 0) return GDI_ERROR;
  // Only the font's own face is asked, as an index from another font would mean nothing to the
  // caller.
  const Face& face = *LookOf(*dc->font).face;
  WORD missing = flags & GGI_MARK_NONEXISTING_GLYPHS ? 0xFFFF : 0;
  for (int at = 0; at < count;) {
    int start = at;
    unsigned glyph = face.GlyphOf(NextCode(text, count, at));
    // Must come before the glyph is stored: the first unit is then overwritten, and the second of
    // a surrogate pair keeps 0xFFFF.
    std::fill(glyphs + start, glyphs + at, 0xFFFF);
    glyphs[start] = glyph ? static_cast<WORD>(glyph) : missing;
  }
  return static_cast<DWORD>(count);
}
