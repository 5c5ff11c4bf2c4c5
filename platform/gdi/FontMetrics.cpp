// The measures of a context's font, its tables, and character sets.
#include <cstring>

#include "platform/gdi/Context.h"

#include FT_TRUETYPE_TABLES_H

// Answers questions about the font selected in a context by resolving it through LookOf and
// turning the face's design units into the context's sizes. Vertical measures go through the
// look's Scaled, while the text metrics also apply the stretch to widths. The outline metrics
// start from the text metrics and add what the font file's own tables say. Raw table bytes and the
// pairing of character sets with code pages are served as well, the latter without a font. The
// kind of letters is read from the PANOSE bytes, where serif styles run from 2 to 10 and sans from
// 11 to 15.
BYTE FamilyOf(const Face& face) {
  constexpr int Text = 2, FirstSerif = 2, FirstSans = 11, LastSans = 15;
  const auto* table = face.File() ? static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face.File(), FT_SFNT_OS2)) : nullptr;
  if (!table || table->panose[0] != Text || table->panose[1] < FirstSerif || table->panose[1] > LastSans) {
    return FF_DONTCARE;
  }
  return table->panose[1] < FirstSans ? FF_ROMAN : FF_SWISS;
}

BOOL GetTextMetricsW(HDC dc, TEXTMETRICW* metrics) {
  if (!dc) return 0;
  const LOGFONTW& asked = dc->font->description;
  const FontLook& look = LookOf(*dc->font);
  const Face& face = *look.face;
  TEXTMETRICW& m = *metrics;
  m = {};
  m.tmAscent = look.Scaled(face.winAscent);
  m.tmDescent = look.Scaled(face.winDescent);
  m.tmHeight = m.tmAscent + m.tmDescent;
  // What the cell has beyond the em: a cell of 20 with an em of 18 leaves 2.
  m.tmInternalLeading = m.tmHeight - static_cast<LONG>(std::lround(look.em));
  // The line gap counts only as far as the Windows cell hasn't used it up already. With a gap of
  // 67 and both cells 1854 + 434, all 67 units remain; if the Windows cell is 100 units taller,
  // the result is negative and becomes 0.
  int gap = face.macLineGap - (face.winAscent + face.winDescent - face.macAscent - face.macDescent);
  m.tmExternalLeading = look.Scaled(std::max(0, gap));
  // Only widths take the stretch; heights are left to Scaled.
  auto width = [&](int units) {
    return static_cast<LONG>(std::lround(units * look.em * look.stretch / face.unitsPerEm));
  };
  m.tmAveCharWidth = width(face.averageWidth);
  m.tmMaxCharWidth = width(face.maxWidth);
  m.tmWeight = look.embolden ? FW_BOLD : face.weight;
  m.tmDigitizedAspectX = GetDeviceCaps(dc, LOGPIXELSX);
  m.tmDigitizedAspectY = GetDeviceCaps(dc, LOGPIXELSY);
  // Symbol fonts keep their characters in the private area from 0xF000 on, so their range is given
  // there.
  m.tmFirstChar = face.symbol ? 0xF020 : 0x20;
  m.tmLastChar = face.symbol ? 0xF0FF : 0xFFFC;
  m.tmDefaultChar = 0x1F;
  m.tmBreakChar = 0x20;
  m.tmItalic = look.slant || face.italic ? 255 : 0;
  m.tmUnderlined = asked.lfUnderline;
  m.tmStruckOut = asked.lfStrikeOut;
  bool fixed = face.File() && FT_IS_FIXED_WIDTH(face.File());
  // A family named in the description goes before what the font file says.
  const int family = asked.lfPitchAndFamily & 0xF0 ? asked.lfPitchAndFamily & 0xF0 : FamilyOf(face);
  // TMPF_FIXED_PITCH is set for variable pitch, the reverse of what it is called; programs for
  // Windows expect that.
  m.tmPitchAndFamily =
      static_cast<BYTE>((fixed ? FF_MODERN : family) | (fixed ? 0 : TMPF_FIXED_PITCH) | TMPF_VECTOR | TMPF_TRUETYPE);
  // Text whose symbol font is replaced by another still counts as symbol text, because its codes
  // keep their symbol meaning. Otherwise the set asked for is given back, with the default one
  // reported as ANSI.
  m.tmCharSet = face.symbol || !look.symbols.empty() ? SYMBOL_CHARSET
                : asked.lfCharSet == DEFAULT_CHARSET ? ANSI_CHARSET
                                                     : asked.lfCharSet;
  return 1;
}

UINT GetOutlineTextMetricsW(HDC dc, UINT size, OUTLINETEXTMETRICW* metrics) {
  if (!dc) return 0;
  // Without a buffer, the answer is the size that one needs.
  if (!metrics) return sizeof *metrics;
  const FontLook& look = LookOf(*dc->font);
  const Face& face = *look.face;
  // Filled here in full and copied at the end, so that a caller with a shorter buffer gets the
  // first part and nothing is written past it.
  OUTLINETEXTMETRICW m;
  m.otmSize = sizeof m;
  GetTextMetricsW(dc, &m.otmTextMetrics);
  m.otmEMSquare = static_cast<UINT>(face.unitsPerEm);
  m.otmAscent = look.Scaled(face.typoAscent);
  // Faces hold descents as positive numbers, while this structure wants them below the baseline as
  // negative ones.
  m.otmDescent = -look.Scaled(face.typoDescent);
  m.otmLineGap = static_cast<UINT>(look.Scaled(face.typoLineGap));
  m.otmMacAscent = look.Scaled(face.macAscent);
  m.otmMacDescent = -look.Scaled(face.macDescent);
  m.otmMacLineGap = static_cast<UINT>(look.Scaled(face.macLineGap));
  m.otmsCharSlopeRise = 1;
  if (FT_Face file = face.File()) {
    // Font coordinates grow upwards, so yMax is the top of the rectangle and yMin its bottom.
    m.otmrcFontBox = {look.Scaled(static_cast<int>(file->bbox.xMin)), look.Scaled(static_cast<int>(file->bbox.yMax)),
                      look.Scaled(static_cast<int>(file->bbox.xMax)), look.Scaled(static_cast<int>(file->bbox.yMin))};
    m.otmsUnderscorePosition = look.Scaled(file->underline_position);
    m.otmsUnderscoreSize = look.Scaled(file->underline_thickness);
    auto* table = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(file, FT_SFNT_OS2));
    // FreeType uses version 0xFFFF for a font without an OS/2 table.
    if (table && table->version != 0xFFFF) {
      std::memcpy(&m.otmPanoseNumber, table->panose, sizeof m.otmPanoseNumber);
      m.otmfsSelection = table->fsSelection;
      m.otmfsType = table->fsType;
      m.otmsXHeight = static_cast<UINT>(look.Scaled(table->sxHeight));
      m.otmsCapEmHeight = static_cast<UINT>(look.Scaled(table->sCapHeight));
      m.otmsStrikeoutSize = static_cast<UINT>(look.Scaled(table->yStrikeoutSize));
      m.otmsStrikeoutPosition = look.Scaled(table->yStrikeoutPosition);
      m.otmptSubscriptSize = {look.Scaled(table->ySubscriptXSize), look.Scaled(table->ySubscriptYSize)};
      m.otmptSubscriptOffset = {look.Scaled(table->ySubscriptXOffset), look.Scaled(table->ySubscriptYOffset)};
      m.otmptSuperscriptSize = {look.Scaled(table->ySuperscriptXSize), look.Scaled(table->ySuperscriptYSize)};
      m.otmptSuperscriptOffset = {look.Scaled(table->ySuperscriptXOffset), look.Scaled(table->ySuperscriptYOffset)};
    }
  }
  UINT count = std::min<UINT>(size, sizeof m);
  std::memcpy(metrics, &m, count);
  return count;
}

DWORD GetFontData(HDC dc, DWORD table, DWORD offset, void* buffer, DWORD size) {
  if (!dc) return GDI_ERROR;
  std::vector<uint8_t> bytes = LookOf(*dc->font).face->Table(table);
  // An offset right at the end is allowed and gives 0 bytes. One beyond it is refused, as the
  // subtraction below would wrap around.
  if (bytes.empty() || offset > bytes.size()) return GDI_ERROR;
  DWORD rest = static_cast<DWORD>(bytes.size()) - offset;
  // Without a buffer, this tells how many bytes there are from the offset on.
  if (!buffer) return rest;
  rest = std::min(rest, size);
  std::memcpy(buffer, bytes.data() + offset, rest);
  return rest;
}

BOOL TranslateCharsetInfo(DWORD value, CHARSETINFO* info, DWORD flags) {
  static constexpr struct {
    BYTE charset;
    WORD codePage;
    BYTE bit;  // in a font's signature
  } sets[] = {{ANSI_CHARSET, 1252, 0},   {EASTEUROPE_CHARSET, 1250, 1},  {RUSSIAN_CHARSET, 1251, 2},
              {GREEK_CHARSET, 1253, 3},  {TURKISH_CHARSET, 1254, 4},     {HEBREW_CHARSET, 1255, 5},
              {ARABIC_CHARSET, 1256, 6}, {BALTIC_CHARSET, 1257, 7},      {VIETNAMESE_CHARSET, 1258, 8},
              {THAI_CHARSET, 874, 16},   {SHIFTJIS_CHARSET, 932, 17},    {GB2312_CHARSET, 936, 18},
              {HANGUL_CHARSET, 949, 19}, {CHINESEBIG5_CHARSET, 950, 20}, {JOHAB_CHARSET, 1361, 21},
              {SYMBOL_CHARSET, 42, 31}};
  for (const auto& set : sets) {
    // The value is a code page with TCI_SRCCODEPAGE and is taken as a character set with other
    // flags.
    if (value != (flags == TCI_SRCCODEPAGE ? set.codePage : set.charset)) continue;
    *info = {set.charset, set.codePage, {}};
    // Bit 2 for Russian gives 4. The one is unsigned because the symbol set uses bit 31; the rest
    // of the signature stays zero.
    info->fs.fsCsb[0] = 1u << set.bit;
    return 1;
  }
  return 0;
}
