// A face of a font file: its characters, tables and measures.
#include <algorithm>

#include "platform/gdi/Fonts.h"

#include FT_TRUETYPE_TABLES_H

namespace {

// Opens font files with FreeType and answers questions about their glyphs, measures and raw
// tables. Face::Open picks a character map and settles the line measures, going from general
// values to those of the font's own tables and then to fallbacks. Glyph numbers and glyph measures
// are looked up when first needed and kept in glyphs_ and measures_, which const methods fill too.
// All faces share the one library made here at the first call.
FT_Library Library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    FT_Init_FreeType(&made);
    return made;
  }();
  return library;
}

// Type 1 files only say how far their largest signs reach. Lines of text need room for its letters, and an em at least.
void MeasureLetters(Face& face) {
  int top = 0, bottom = 0;
  for (const char32_t letter : {U'\u00C9', U'H', U'g', U'p', U'('}) {
    // Heights count upwards from the baseline, so bottom is zero or negative.
    const auto [lower, upper] = face.InkHeight(face.GlyphOf(letter));
    bottom = std::min(bottom, lower);
    top = std::max(top, upper);
  }
  face.macDescent = face.winDescent = face.typoDescent = -bottom;
  // Ascent and descent together make at least an em. With 1000 units, a bottom of -220 and a top
  // of 700, the ascent becomes 780.
  face.macAscent = face.winAscent = face.typoAscent = std::max(top, face.unitsPerEm + bottom);
  face.macLineGap = 0;
}

}  // namespace

std::unique_ptr<Face> Face::Open(const std::string& path, int index) {
  auto face = std::make_unique<Face>();
  if (FT_New_Face(Library(), path.c_str(), index, &face->file_)) return nullptr;
  FT_Face file = face->file_;
  face->path = path;
  face->index = index;
  // Faces with only bitmaps have no units per em, and later calculations need a number above zero.
  face->unitsPerEm = file->units_per_EM ? file->units_per_EM : 1000;
  if (FT_Select_Charmap(file, FT_ENCODING_UNICODE)) {
    // FreeType returns 0 on success, hence the negation. If there is no symbol map either, the
    // file's first map serves.
    face->symbol = !FT_Select_Charmap(file, FT_ENCODING_MS_SYMBOL);
    if (!face->symbol && file->num_charmaps) FT_Set_Charmap(file, file->charmaps[0]);
  }

  face->macAscent = face->winAscent = face->typoAscent = file->ascender;
  face->macDescent = face->winDescent = face->typoDescent = -file->descender;
  // FreeType's descender is negative below the baseline, while the descents here are positive. A
  // height of 1200 with 900 and -200 leaves a gap of 100.
  face->macLineGap = std::max(0, file->height - file->ascender + file->descender);
  face->maxWidth = file->max_advance_width;
  if (auto* horizontal = static_cast<TT_HoriHeader*>(FT_Get_Sfnt_Table(file, FT_SFNT_HHEA))) {
    face->macAscent = horizontal->Ascender;
    face->macDescent = -horizontal->Descender;
    face->macLineGap = horizontal->Line_Gap;
    face->maxWidth = horizontal->advance_Width_Max;
  }
  auto* measures = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(file, FT_SFNT_OS2));
  // FreeType marks a missing OS/2 table with version 0xFFFF.
  if (measures && measures->version != 0xFFFF) {
    face->winAscent = measures->usWinAscent;
    face->winDescent = measures->usWinDescent;
    face->typoAscent = measures->sTypoAscender;
    face->typoDescent = -measures->sTypoDescender;
    face->typoLineGap = measures->sTypoLineGap;
    face->averageWidth = measures->xAvgCharWidth;
  }
  // Has to follow the general values, which it replaces, and needs the character map and
  // unitsPerEm to be set.
  if (!FT_IS_SFNT(file) && FT_IS_SCALABLE(file)) MeasureLetters(*face);
  if (face->winAscent + face->winDescent <= 0) face->winAscent = face->unitsPerEm;
  if (face->averageWidth <= 0) face->averageWidth = std::max(1, face->Advance(face->GlyphOf('x')));
  return face;
}

Face::~Face() {
  if (file_) FT_Done_Face(file_);
}

// Finds those of its neighbours too.
unsigned Face::FindGlyph(char32_t code) const {
  // Glyph 0 stands for a missing character.
  if (!file_ || code > 0x10FFFF) return 0;
  // U+4E2D is on page 0x4E, at place 0x2D. The list grows only up to the highest page asked for,
  // and pages not yet needed stay null.
  size_t page = code / 256;
  if (page >= glyphs_.size()) glyphs_.resize(page + 1);
  glyphs_[page] = std::make_unique<std::array<uint16_t, 256>>();
  for (unsigned i = 0; i < 256; ++i) {
    FT_UInt glyph = FT_Get_Char_Index(file_, page * 256 + i);
    // Symbol fonts often keep their signs from U+F000 on, so 0x41 is also tried as 0xF041.
    if (!glyph && symbol && page == 0) glyph = FT_Get_Char_Index(file_, 0xF000 + i);
    (*glyphs_[page])[i] = static_cast<uint16_t>(glyph);
  }
  return (*glyphs_[page])[code % 256];
}

const Face::Measures& Face::MeasuresOf(unsigned glyph) const {
  static const Measures none{0, 0, 0, 0, 0};
  if (!file_ || glyph >= static_cast<unsigned>(file_->num_glyphs)) return none;
  // Sized only once, so references handed out earlier stay valid.
  if (measures_.empty()) measures_.resize(static_cast<size_t>(file_->num_glyphs));
  Measures& found = measures_[glyph];
  // INT32_MIN marks a glyph not measured yet. It is replaced by zeros before loading, so a glyph
  // that fails to load isn't tried again.
  if (found.advance == INT32_MIN) {
    found = none;
    if (FT_IS_SCALABLE(file_)) {
      // Without scaling, the metrics come in font units. A top of 700 and a height of 900 put the
      // bottom at -200.
      if (!FT_Load_Glyph(file_, glyph, FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_TRANSFORM)) {
        const FT_Glyph_Metrics& metrics = file_->glyph->metrics;
        found = {static_cast<int>(metrics.horiAdvance), static_cast<int>(metrics.horiBearingX),
                 static_cast<int>(metrics.horiBearingX + metrics.width),
                 static_cast<int16_t>(metrics.horiBearingY - metrics.height),
                 static_cast<int16_t>(metrics.horiBearingY)};
      }
    } else if (file_->num_fixed_sizes && !FT_Select_Size(file_, 0) && !FT_Load_Glyph(file_, glyph, FT_LOAD_DEFAULT)) {
      // Pictures instead of outlines: measured at their only size.
      double scale = unitsPerEm * 64.0 / std::max<FT_Pos>(64, file_->available_sizes[0].y_ppem) / 64;
      found.advance = static_cast<int>(file_->glyph->metrics.horiAdvance * scale);
      found.right = found.advance;
    }
  }
  return found;
}

int Face::Advance(unsigned glyph) const { return MeasuresOf(glyph).advance; }

std::pair<int, int> Face::Ink(unsigned glyph) const {
  const Measures& measures = MeasuresOf(glyph);
  return {measures.left, measures.right};
}

std::pair<int, int> Face::InkHeight(unsigned glyph) const {
  const Measures& measures = MeasuresOf(glyph);
  return {measures.bottom, measures.top};
}

namespace {

// FreeType wants the first letter in the highest byte.
FT_ULong TableName(DWORD tag) { return (tag & 0xFF) << 24 | (tag & 0xFF00) << 8 | (tag >> 8 & 0xFF00) | tag >> 24; }

}  // namespace

bool Face::HasTable(DWORD tag) const {
  FT_ULong size = 0;
  // Without a buffer and with a size of 0, FreeType only reports the table's length.
  return file_ && !FT_Load_Sfnt_Table(file_, TableName(tag), 0, nullptr, &size) && size > 0;
}

std::vector<uint8_t> Face::Table(DWORD tag) const {
  // 'OS/2' arrives as 0x322F534F and becomes 0x4F532F32. A tag of 0 stays 0, which FreeType takes
  // as the whole file.
  const FT_ULong name = TableName(tag);
  FT_ULong size = 0;
  // The first call asks for the length and the second one reads. An empty result can mean a
  // missing table, an empty one or a failed read.
  if (!file_ || FT_Load_Sfnt_Table(file_, name, 0, nullptr, &size)) return {};
  std::vector<uint8_t> bytes(size);
  if (size && FT_Load_Sfnt_Table(file_, name, 0, bytes.data(), &size)) return {};
  return bytes;
}
