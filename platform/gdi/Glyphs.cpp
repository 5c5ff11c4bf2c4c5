/*
 * Turns glyphs into pictures, keeps them, and blends runs of text into a raster's pixels.
 * Raster::DrawRun asks GlyphsFor for the set of a look and direction, and that set's Picture for a
 * glyph at a quarter of a pixel; Render makes it with FreeType if it isn't kept yet. Blend then
 * mixes the pictures into each visible part. Very high text takes another way, through OutlineOf
 * to a path. The sets and their byte count are shared by all rasters, and DrawRun holds pointers
 * into them, so TrimGlyphs must run before a run's first lookup.
 */
#include "platform/gdi/Glyphs.h"

#include FT_OUTLINE_H

#include <cstring>
#include <list>

#include "platform/gdi/Raster.h"

namespace {

// Loads a glyph's outline in pixels (26.6, y upwards). Upright text is fitted to the rows of pixels, which keeps its
// widths; its colours at the edges say how.
bool LoadOutline(const FontLook& look, const TextSpace& space, unsigned glyph, bool fitted) {
  FT_Face file = look.face->File();
  if (!file || !FT_IS_SCALABLE(file)) return false;
  // The lengths of the space's two axes are its scale, whatever its direction. The direction
  // itself is applied at the end, by the matrix.
  double width = std::hypot(space.xx, space.xy) * look.em * look.stretch,
         height = std::hypot(space.yx, space.yy) * look.em;
  constexpr double most = 20000;
  FT_F26Dot6 across = std::lround(std::clamp(width, 0.1, most) * 64),
             up = std::lround(std::clamp(height, 0.1, most) * 64);
  // At 72 dots per inch a point is a pixel, so sizes in 1/64 pixel can be passed as they are.
  if (FT_Set_Char_Size(file, across, up, 72, 72)) return false;
  fitted &= space.IsUpright();
  FT_Int32 flags = FT_LOAD_NO_BITMAP | (!fitted                             ? FT_LOAD_NO_HINTING
                                        : look.smoothing == FontLook::Sharp ? FT_LOAD_TARGET_MONO
                                                                            : FT_LOAD_TARGET_LIGHT);
  if (FT_Load_Glyph(file, glyph, flags) || file->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return false;
  FT_Outline& outline = file->glyph->outline;
  if (look.embolden) {
    // At an em of 20 pixels (1280) strokes grow by 49/64 pixel across and 24/64 up. The growth
    // goes upwards, so half of it, 12/64, is taken back to spread it over both edges.
    FT_Outline_EmboldenXY(&outline, across / 26, up / 52);
    FT_Outline_Translate(&outline, 0, -up / 104);
  }
  // 0x3600 / 0x10000 is about 0.21: a point 10 pixels above the baseline moves 2.1 to the right.
  // This comes before the turning, so that the slant follows the baseline.
  FT_Matrix matrix{0x10000, look.slant ? 0x3600 : 0, 0, 0x10000};
  if (look.slant) FT_Outline_Transform(&outline, &matrix);
  // The lengths above have lost their signs, so mirrored text needs the matrix too.
  if (!space.IsUpright() || space.xx < 0 || space.yy < 0) {
    auto fixed = [](double value, double length) { return length ? std::lround(value / length * 0x10000) : 0; };
    double right = std::hypot(space.xx, space.xy), down = std::hypot(space.yx, space.yy);
    // Divided by their lengths, the axes give direction without scaling a second time. The mixed
    // terms change sign because FreeType counts y upwards and the device downwards.
    matrix = {fixed(space.xx, right), fixed(-space.yx, down), fixed(-space.xy, right), fixed(space.yy, down)};
    FT_Outline_Transform(&outline, &matrix);
  }
  return true;
}

// A list, because sets must keep their addresses while others are added or moved to the front.
std::list<GlyphSet> sets;  // the last used first
size_t cachedBytes = 0;

}  // namespace

// On failure the picture stays empty, with width 0, which DrawRun skips. Picture keeps empty ones
// too, so a failing glyph isn't tried again each time.
GlyphPicture GlyphSet::Render(unsigned glyph, int quarter) const {
  GlyphPicture picture;
  FT_Face file = look_.face->File();
  if (!file) return picture;
  if (!FT_IS_SCALABLE(file)) {
    // Pictures of one size (emoji): scaled to the em.
    if (FT_Select_Size(file, 0) || FT_Load_Glyph(file, glyph, FT_LOAD_COLOR)) return picture;
    const FT_Bitmap& bitmap = file->glyph->bitmap;
    if (FT_Load_Glyph(file, glyph, FT_LOAD_COLOR | FT_LOAD_RENDER) || bitmap.pixel_mode != FT_PIXEL_MODE_BGRA)
      return picture;
    // y_ppem is in 1/64 pixel, hence the 64: an em of 20 pixels from pictures of 100 (6400) gives
    // 20 * 64 / 6400 = 0.2.
    double scale = std::hypot(space_.yx, space_.yy) * look_.em * 64 / file->available_sizes[0].y_ppem;
    // This image only borrows FreeType's buffer, which the next glyph loaded into the face may
    // overwrite.
    QImage image(bitmap.buffer, static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows), bitmap.pitch,
                 QImage::Format_ARGB32_Premultiplied);
    QSize size(qRound(image.width() * scale), qRound(image.height() * scale));
    if (size.isEmpty()) return picture;
    image = Stretched(image, image.rect(), size, QRect(QPoint(), size), true);
    picture = {qRound(file->glyph->bitmap_left * scale),
               qRound(file->glyph->bitmap_top * scale),
               size.width(),
               size.height(),
               GlyphPicture::Colors,
               {}};
    // Rows of 4-byte pixels need no padding, so the image's bytes already have the layout that
    // Blend reads.
    picture.bytes.assign(image.constBits(), image.constBits() + image.sizeInBytes());
    return picture;
  }

  if (!LoadOutline(look_, space_, glyph, true)) return picture;
  FT_GlyphSlot slot = file->glyph;
  // A quarter is 16/64 pixel. The shift follows the fitting, so all four pictures of a glyph have
  // the same shape.
  FT_Outline_Translate(&slot->outline, quarter * 16, 0);
  bool subpixels = look_.smoothing >= FontLook::SubpixelRgb;
  FT_Render_Mode mode = look_.smoothing == FontLook::Sharp ? FT_RENDER_MODE_MONO
                        : subpixels                        ? FT_RENDER_MODE_LCD
                                                           : FT_RENDER_MODE_NORMAL;
  if (FT_Render_Glyph(slot, mode)) return picture;
  const FT_Bitmap& bitmap = slot->bitmap;
  int bytes = static_cast<int>(bitmap.width), rows = static_cast<int>(bitmap.rows);
  picture.left = slot->bitmap_left;
  picture.top = slot->bitmap_top;
  // For subpixels FreeType counts the width in bytes, three to a pixel.
  picture.width = subpixels ? bytes / 3 : bytes;
  picture.height = rows;
  picture.kind = subpixels ? GlyphPicture::Subpixels : GlyphPicture::Coverage;
  picture.bytes.resize(static_cast<size_t>(bytes) * static_cast<size_t>(rows));
  uint8_t* out = picture.bytes.data();
  for (int y = 0; y < rows; ++y, out += bytes) {
    // FreeType's rows may be padded, so they are found by pitch; ours follow each other closely.
    const uint8_t* row = bitmap.buffer + y * bitmap.pitch;
    if (mode == FT_RENDER_MODE_MONO) {
      // One bit a pixel, highest first: pixel 10 is bit 5 of byte 1. It becomes 0 or 255, so that
      // Blend can treat it as coverage.
      for (int x = 0; x < bytes; ++x) out[x] = row[x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
    } else {
      std::copy_n(row, bytes, out);
      // FreeType delivers red first; for screens with blue first the outer two shares change
      // places.
      if (look_.smoothing == FontLook::SubpixelBgr)
        for (int x = 0; x + 2 < bytes; x += 3) std::swap(out[x], out[x + 2]);
    }
  }
  return picture;
}

const GlyphPicture& GlyphSet::Picture(unsigned glyph, int quarter) {
  // A page holds 64 glyphs at four quarters. Glyph 100 at quarter 2 has index 402: page 1, place
  // 146.
  size_t index = glyph * 4 + static_cast<unsigned>(quarter), page = index / 256;
  if (page >= pages_.size()) pages_.resize(page + 1);
  if (!pages_[page]) pages_[page] = std::make_unique<std::array<std::unique_ptr<GlyphPicture>, 256>>();
  std::unique_ptr<GlyphPicture>& picture = (*pages_[page])[index % 256];
  if (!picture) {
    // Each picture has its own allocation, so references to it stay valid when pages_ grows.
    picture = std::make_unique<GlyphPicture>(Render(glyph, quarter));
    cachedBytes += picture->bytes.size() + sizeof *picture;
  }
  return *picture;
}

void TrimGlyphs() {
  // The limits are 256 sets or 32 MiB of pictures. A single run may go beyond them, as nothing is
  // dropped until the next call.
  if (sets.size() < 256 && cachedBytes <= 32 << 20) return;
  sets.clear();
  cachedBytes = 0;
}

GlyphSet& GlyphsFor(const FontLook& look, const TextSpace& space) {
  auto matches = [&](const GlyphSet& set) {
    const FontLook& known = set.look_;
    // Everything that changes Render's result must be compared here and copied below, or text
    // would get pictures made for another look.
    return known.face == look.face && known.em == look.em && set.space_ == space && known.stretch == look.stretch &&
           known.embolden == look.embolden && known.slant == look.slant && known.smoothing == look.smoothing;
  };
  auto found = std::find_if(sets.begin(), sets.end(), matches);
  if (found == sets.end()) {
    // The fields are copied one by one because a FontLook owns its substitutes through unique_ptr
    // and can't be copied whole.
    GlyphSet& made = sets.emplace_front();
    made.look_.face = look.face;
    made.look_.em = look.em;
    made.look_.stretch = look.stretch;
    made.look_.embolden = look.embolden;
    made.look_.slant = look.slant;
    made.look_.smoothing = look.smoothing;
    made.space_ = space;
  } else if (found != sets.begin()) {
    // Splicing moves the node itself, so references to the set and its pictures remain good.
    sets.splice(sets.begin(), sets, found);
  }
  return sets.front();
}

QPainterPath OutlineOf(const FontLook& look, const TextSpace& space, unsigned glyph) {
  QPainterPath path;
  path.setFillRule(Qt::WindingFill);
  // Not fitted to the pixel rows: the shape keeps its designed proportions.
  if (!LoadOutline(look, space, glyph, false)) return path;
  FT_Outline_Funcs functions{};
  // Static, so that the callbacks can use it without a capture, which FreeType's plain function
  // pointers don't allow. It turns 1/64 pixels into pixels and y downwards.
  static auto point = [](const FT_Vector* p) { return QPointF(p->x / 64.0, -p->y / 64.0); };
  functions.move_to = [](const FT_Vector* to, void* made) {
    // FreeType doesn't report the end of a contour, so the next one's start closes it, and the
    // last is closed after the loop.
    static_cast<QPainterPath*>(made)->closeSubpath();
    static_cast<QPainterPath*>(made)->moveTo(point(to));
    return 0;
  };
  functions.line_to = [](const FT_Vector* to, void* made) {
    static_cast<QPainterPath*>(made)->lineTo(point(to));
    return 0;
  };
  functions.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* made) {
    static_cast<QPainterPath*>(made)->quadTo(point(control), point(to));
    return 0;
  };
  functions.cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* made) {
    static_cast<QPainterPath*>(made)->cubicTo(point(first), point(second), point(to));
    return 0;
  };
  FT_Outline_Decompose(&look.face->File()->glyph->outline, &functions, &path);
  path.closeSubpath();
  return path;
}

namespace {

// How much ink a pixel gets for its share of coverage, from 0 to 256, once for each channel. Light text on a dark
// ground would look thin if the share were simply taken; dark text on a light ground looks right.
using Inks = std::array<uint64_t, 256>;
// Half coverage, share 128, gives 129 of 256 for black text and 159 for white. An entry holds its
// number four times, 16 bits each, for BlendRow to use as a vector.
const Inks& InkTable(uint32_t color) {
  constexpr uint64_t everyChannel = 0x0001000100010001;
  static const auto tables = [] {
    std::array<Inks, 16> made;
    for (size_t level = 0; level < made.size(); ++level)
      for (size_t share = 0; share < 256; ++share)
        made[level][share] =
            everyChannel *
            static_cast<uint64_t>(std::lround(256 * std::pow(share / 255.0, 1 / (1 + level / 15.0 * 0.45))));
    return made;
  }();
  // Brightness weighs red 2, green 5 and blue 1, then 0 to 255 is cut to 16 levels: white gives
  // 255 >> 4 = 15.
  return tables[((color >> 16 & 0xFF) * 2 + (color >> 8 & 0xFF) * 5 + (color & 0xFF)) / 8 >> 4];
}

// Two pixels at once: their channels in 16 bits, where ground * (256 - ink) + color * ink just fits.
using Bytes = uint8_t __attribute__((vector_size(8)));
using Words = uint16_t __attribute__((vector_size(16)));

void BlendRow(uint32_t* row, const uint8_t* shares, int count, uint32_t color, const Inks& inks) {
  using Two = uint64_t __attribute__((vector_size(16)));
  uint32_t twice[] = {color, color};
  Bytes bytes;
  std::memcpy(&bytes, twice, 8);
  const Words paint = __builtin_convertvector(bytes, Words);
  auto blend = [&](uint32_t* pixels, uint64_t first, uint64_t second, size_t size) {
    std::memcpy(&bytes, pixels, size);
    Words ink = reinterpret_cast<Words>(Two{first, second});
    // At most 255 * 256 = 65280, so a 16-bit lane can't overflow. Ink 256 replaces the ground
    // completely.
    bytes = __builtin_convertvector((__builtin_convertvector(bytes, Words) * (256 - ink) + paint * ink) >> 8, Bytes);
    std::memcpy(pixels, &bytes, size);
  };
  int x = 0;
  for (; x + 1 < count; x += 2) blend(row + x, inks[shares[x]], inks[shares[x + 1]], 8);
  // The last pixel of an odd count goes alone: 4 bytes are read and written, so nothing behind the
  // row is touched.
  if (x < count) blend(row + x, inks[shares[x]], 0, 4);
}

constexpr int largestGlyph = 400;  // pixels; higher text is drawn as shapes

struct InkedGlyph {
  const GlyphPicture* picture;
  int left, top;
};

void Blend(const InkedGlyph& glyph, WorkArea& work, const QRect& area, uint32_t color) {
  const GlyphPicture& picture = *glyph.picture;
  // QRect's right and bottom are the last pixels inside, hence the + 1 to get exclusive ends.
  int left = std::max(glyph.left, area.left()), right = std::min(glyph.left + picture.width, area.right() + 1);
  int top = std::max(glyph.top, area.top()), bottom = std::min(glyph.top + picture.height, area.bottom() + 1);
  if (left >= right) return;
  const Inks& inks = InkTable(color);
  for (int y = top; y < bottom; ++y) {
    uint32_t* row = work.Row(y);
    // In pixels, not bytes: row 3 of a picture 8 wide, with 2 columns cut off at the left, starts
    // at 3 * 8 + 2 = 26. Each kind multiplies it by its bytes per pixel.
    ptrdiff_t start = static_cast<ptrdiff_t>(y - glyph.top) * picture.width + left - glyph.left;
    if (picture.kind == GlyphPicture::Coverage) {
      BlendRow(row + left, picture.bytes.data() + start, right - left, color, inks);
    } else if (picture.kind == GlyphPicture::Subpixels) {
      const uint8_t* share = picture.bytes.data() + start * 3;
      for (int x = left; x < right; ++x, share += 3) {
        auto channel = [&](int shift, uint8_t part) {
          int ground = row[x] >> shift & 0xFF, wanted = color >> shift & 0xFF;
          // The mask takes one of the four copies; 9 bits, as ink reaches 256. Signed, because the
          // colour may be darker than the ground: from 200 to 0 at ink 128 gives 100.
          return static_cast<uint32_t>(ground + (wanted - ground) * static_cast<int>(inks[part] & 0x1FF) / 256)
                 << shift;
        };
        row[x] = 0xFF000000 | channel(16, share[0]) | channel(8, share[1]) | channel(0, share[2]);
      }
    } else {
      const uint8_t* pixel = picture.bytes.data() + start * 4;
      for (int x = left; x < right; ++x, pixel += 4) {
        auto channel = [&](int shift, uint8_t part) {
          // The part is already multiplied by its opacity, so only the ground is weakened: 100 at
          // opacity 128 over 255 gives 100 + 127 = 227. The run's colour plays no role here.
          return (part + (row[x] >> shift & 0xFF) * (255u - pixel[3]) / 255) << shift;
        };
        row[x] = 0xFF000000 | channel(16, pixel[2]) | channel(8, pixel[1]) | channel(0, pixel[0]);
      }
    }
  }
}

}  // namespace

void Raster::DrawRun(HDC dc, const TextRun& run) {
  const Pixels target = Target();
  if (run.glyphs.empty() || !target.width) return;
  // Glyphs as high as a window are drawn as shapes: keeping them would fill the memory.
  double height = std::hypot(run.space.yx, run.space.yy) * run.glyphs[0].look->em;
  // The first glyph's look decides for the whole run.
  if (height > largestGlyph) {
    QPainterPath path;
    // Winding, so that glyphs which overlap in the common path don't cut holes into each other.
    path.setFillRule(Qt::WindingFill);
    for (const PlacedGlyph& placed : run.glyphs)
      path.addPath(OutlineOf(*placed.look, run.space, placed.glyph)
                       .translated(run.origin + run.space.Map(placed.x, -placed.rise)));
    Brush ink;
    ink.color = run.color;
    DrawPath(dc, path, &ink, nullptr);
    return;
  }

  TrimGlyphs();
  // Static to reuse its memory from run to run; it is used by one run at a time.
  static std::vector<InkedGlyph> inked;
  inked.clear();
  int left = INT32_MAX, top = INT32_MAX, right = INT32_MIN, bottom = INT32_MIN;
  const FontLook* look = nullptr;
  GlyphSet* glyphs = nullptr;
  for (const PlacedGlyph& placed : run.glyphs) {
    // The set is looked up again only when the look changes from one glyph to the next.
    if (placed.look != look) glyphs = &GlyphsFor(*(look = placed.look), run.space);
    double x = run.origin.x() + placed.x * run.space.xx - placed.rise * run.space.yx;
    double y = run.origin.y() + placed.x * run.space.xy - placed.rise * run.space.yy;
    // Rounded to quarters: x = 10.3 gives 41, pixel 10 and quarter 1. The shift and mask also hold
    // left of zero: -0.3 gives -1, pixel -1 and quarter 3.
    int quarters = static_cast<int>(std::floor(x * 4 + 0.5));
    const GlyphPicture& picture = glyphs->Picture(placed.glyph, quarters & 3);
    if (!picture.width) continue;
    InkedGlyph glyph{&picture, (quarters >> 2) + picture.left + origin_.x(),
                     static_cast<int>(std::floor(y + 0.5)) - picture.top + origin_.y()};
    inked.push_back(glyph);
    left = std::min(left, glyph.left);
    top = std::min(top, glyph.top);
    right = std::max(right, glyph.left + picture.width);
    bottom = std::max(bottom, glyph.top + picture.height);
  }
  if (inked.empty()) return;
  QRect bounds = QRect(QPoint(left, top), QPoint(right - 1, bottom - 1)) & QRect(0, 0, target.width, target.height);
  if (bounds.isEmpty()) return;
  for (const QRect& part : dc->Visible()) {
    // Visible parts get the same origin_ as the glyphs above, so both are in the target's pixels.
    QRect area = part.translated(origin_) & bounds;
    if (area.isEmpty()) continue;
    WorkArea work(target, area);
    for (const InkedGlyph& glyph : inked) Blend(glyph, work, area, PixelOf(run.color));
    Touched(area);
  }
}
