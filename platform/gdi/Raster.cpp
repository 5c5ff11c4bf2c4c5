/*
 * Puts drawing onto pixels, either those of a selected bitmap or those of a window's surface,
 * which Target describes in the same way. Areas are clipped in the context's coordinates, then
 * moved by origin_ to the target's pixels, and Touched notes the change for a surface. Fills and
 * opaque pictures are combined row by row through truth tables, while paths and blended pictures
 * go through a QPainter. Both work on a WorkArea, which gives direct access to plain pixels and
 * otherwise a copy that its destructor writes back, so a painter has to end before its WorkArea
 * does.
 */
#include "platform/gdi/Raster.h"

#include <QPainter>

#include "platform/gdi/Surface.h"

#pragma GCC optimize("O3")  // loops over pixels go through vectors

namespace {

// A raster operation is a truth table: bit P * 4 + S * 2 + D tells the result for those bits of pattern, source and
// destination.
uint8_t Table(DWORD operation) { return static_cast<uint8_t>(operation >> 16); }
// The high half of the table holds the results for P = 1, the low half those for P = 0; a pattern
// matters if they differ. 0xF0 needs one (F against 0), 0xCC doesn't (C against C).
bool UsesPattern(uint8_t table) { return ((table >> 4) ^ table) & 0x0F; }
// Compares the results for S = 1 with those for S = 0, which lie two bits lower and are picked by
// 0x33. 0xCC leaves 0x33 and needs a source, 0xF0 leaves 0.
bool UsesSource(uint8_t table) { return ((table >> 2) ^ table) & 0x33; }

// The fourth byte becomes 0xFF whatever the operation makes of it. A pixel's inputs are read
// before it is written, so dest may also be passed as source or pattern.
void CombineRow(uint8_t table, uint32_t* dest, const uint32_t* source, const uint32_t* pattern, int count) {
  constexpr uint32_t opaque = 0xFF000000;
  if (table == 0xCC) {
    for (int i = 0; i < count; ++i) dest[i] = source[i] | opaque;
  } else if (table == 0xF0) {
    for (int i = 0; i < count; ++i) dest[i] = pattern[i] | opaque;
  } else {
    // Widens the table's bits to whole masks, so that one expression without branches handles all
    // bits of a pixel. 0x5A has bits 1, 3, 4 and 6 set: d where p is 0 and ~d where p is 1, which
    // is d ^ p.
    uint32_t all[8];
    for (int bit = 0; bit < 8; ++bit) all[bit] = table >> bit & 1 ? ~0u : 0;
    for (int i = 0; i < count; ++i) {
      uint32_t p = pattern[i], s = source[i], d = dest[i];
      dest[i] = opaque | (~p & ((~s & ((~d & all[0]) | (d & all[1]))) | (s & ((~d & all[2]) | (d & all[3]))))) |
                (p & ((~s & ((~d & all[4]) | (d & all[5]))) | (s & ((~d & all[6]) | (d & all[7])))));
    }
  }
}

// Rows of 8 pixels, the leftmost in the highest bit.
constexpr uint8_t hatches[][8] = {{0, 0, 0, 0, 0xFF, 0, 0, 0},
                                  {0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08},
                                  {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01},
                                  {0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80},
                                  {0x08, 0x08, 0x08, 0x08, 0xFF, 0x08, 0x08, 0x08},
                                  {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81}};

// A brush as a row of pixels. Where a hatched brush leaves the background alone, `holes` says so.
class PatternRow {
 public:
  // A solid brush fills the row once, and At returns it unchanged. The brush is kept by reference
  // and has to outlive this object.
  PatternRow(HDC dc, const Brush& brush, int width) : dc_(dc), brush_(brush), row_(static_cast<size_t>(width)) {
    if (brush.style == BS_SOLID) std::fill(row_.begin(), row_.end(), PixelOf(brush.color));
  }
  // Takes the context's coordinates. Calls share one buffer, so a row has to be used before the
  // next is asked for.
  const uint32_t* At(int x, int y) {
    x -= dc_->brushOrigin.x;
    y -= dc_->brushOrigin.y;
    if (brush_.style == BS_HATCHED) {
      uint8_t bits = hatches[brush_.hatch][y & 7];
      for (size_t i = 0; i < row_.size(); ++i)
        row_[i] = PixelOf(bits >> (7 - ((x + static_cast<int>(i)) & 7)) & 1 ? brush_.color : dc_->backColor);
    } else if (brush_.style == BS_PATTERN) {
      // The remainder of a negative number is negative in C++, so the size is added and the
      // remainder taken again: -1 with a size of 8 becomes 7.
      auto wrap = [](int value, int size) { return (value % size + size) % size; };
      const uint32_t* pattern =
          brush_.pattern.data() + static_cast<ptrdiff_t>(wrap(y, brush_.patternHeight)) * brush_.patternWidth;
      for (size_t i = 0; i < row_.size(); ++i) {
        uint32_t pixel = pattern[wrap(x + static_cast<int>(i), brush_.patternWidth)];
        row_[i] = !brush_.monochrome ? pixel : PixelOf(pixel & 0xFFFFFF ? dc_->backColor : dc_->textColor);
      }
    }
    return row_.data();
  }

 private:
  HDC dc_;
  const Brush& brush_;
  std::vector<uint32_t> row_;
};

}  // namespace

// The low four bits of mix - 1 are a truth table for P * 2 + D. It is repeated for both values of
// S, so the result needs no source. R2_COPYPEN is 13, and 12 has just the two bits for P = 1 set,
// which gives table 0xF0.
DWORD OperationOf(int mix) {
  DWORD table = 0;
  for (int bit = 0; bit < 8; ++bit)
    if ((mix - 1) >> ((bit >> 2) * 2 + (bit & 1)) & 1) table |= 1u << bit;
  return table << 16;
}

// Plain pixels are used in place, but for a painter only if their rows run downwards in memory.
// The area has to lie within the pixels, and the Pixels object has to outlive this one, which
// keeps a reference to it.
WorkArea::WorkArea(const Pixels& pixels, const QRect& area, bool forPainter) : pixels_(pixels), area_(area) {
  if (pixels.IsPlain() && (!forPainter || pixels.stride > 0)) {
    first_ = pixels.PlainRow(area.top()) + area.left();
    stride_ = pixels.stride / 4;
  } else {
    copy_.resize(static_cast<size_t>(area.width()) * static_cast<size_t>(area.height()));
    first_ = copy_.data();
    stride_ = area.width();
    for (int y = 0; y < area.height(); ++y)
      pixels.Read(area.left(), area.top() + y, area.width(), first_ + y * stride_);
  }
}

WorkArea::~WorkArea() {
  // Without a copy the changes went straight into the pixels.
  if (copy_.empty()) return;
  for (int y = 0; y < area_.height(); ++y)
    pixels_.Write(area_.left(), area_.top() + y, area_.width(), first_ + y * stride_);
}

// The image borrows the memory, so it must not be used once the WorkArea is gone.
QImage WorkArea::Image() {
  return QImage(reinterpret_cast<uchar*>(first_), area_.width(), area_.height(), stride_ * 4, QImage::Format_RGB32);
}

// The visible region arrives in the surface's pixels and is kept in the context's coordinates.
Raster::Raster(Surface* surface, QPoint origin, const QRegion& visible)
    : surface_(surface), origin_(origin), visible_(visible.translated(-origin)) {}

int Raster::Caps(int index) const {
  if (!bitmap_) return ScreenCaps(index);
  switch (index) {
    case BITSPIXEL:
      return bitmap_->pixels.depth;
    case NUMCOLORS:
      return bitmap_->pixels.depth == 1 ? 2 : -1;
    default:
      return ScreenCaps(index);
  }
}

QRect Raster::Bounds() const {
  if (surface_) return visible_.boundingRect() & surface_->image.rect().translated(-origin_);
  return bitmap_ ? QRect(0, 0, bitmap_->pixels.width, bitmap_->pixels.height) : QRect();
}

// A context on a surface takes no bitmap. The old one comes back as a bare handle, which doesn't
// keep it alive.
HBITMAP Raster::SelectBitmap(const std::shared_ptr<Bitmap>& bitmap) {
  if (surface_) return nullptr;
  HBITMAP old = bitmap_.get();
  bitmap_ = bitmap;
  return old;
}

// The result points to the real pixels and doesn't copy them. For a surface the depth and masks
// stay at their defaults, so its image has to have that layout.
Pixels Raster::Target() const {
  if (bitmap_) return bitmap_->pixels;
  Pixels pixels;
  if (surface_) {
    QImage& image = surface_->image;
    pixels.width = image.width();
    pixels.height = image.height();
    pixels.stride = image.bytesPerLine();
    pixels.top = image.bits();
  }
  return pixels;
}

void Raster::Touched(const QRect& area) {
  if (!surface_ || area.isEmpty()) return;
  // Asked before the area is added, so that `changed` is called once when the region stops being
  // empty, and not again for further drawing until it has been emptied.
  bool first = surface_->dirty.isEmpty();
  surface_->dirty += area;
  // Keeps the region simple, at the price of marking more than was touched.
  if (surface_->dirty.rectCount() > 64) surface_->dirty = surface_->dirty.boundingRect();
  if (first && surface_->changed) surface_->changed();
}

void Raster::FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) {
  // Operations that ignore the pattern, such as inverting the destination, still work with a null
  // brush.
  if (brush.style == BS_NULL && UsesPattern(Table(operation))) return;
  const Pixels target = Target();
  if (brush.style != BS_SOLID || operation != PATCOPY || !target.IsPlain()) {
    Combine(dc, area, brush, operation);
    return;
  }
  for (const QRect& part : dc->Visible()) {
    QRect pixels = (part & area).translated(origin_) & QRect(0, 0, target.width, target.height);
    for (int y = pixels.top(); y <= pixels.bottom(); ++y)
      std::fill_n(target.PlainRow(y) + pixels.left(), pixels.width(), PixelOf(brush.color));
    Touched(pixels);
  }
}

void Raster::Combine(HDC dc, const QRect& area, const Brush& brush, DWORD operation, const QImage* source,
                     QPoint sourceAt, const QImage* mask, QPoint maskAt, DWORD otherwise) {
  const Pixels target = Target();
  if (!target.width || area.isEmpty()) return;
  uint8_t table = Table(operation), other = Table(otherwise);
  if ((UsesSource(table) || (mask && UsesSource(other))) && !source) return;
  // Without a source, what the operation reads as one doesn't matter.
  bool patterned = UsesPattern(table) || (mask && UsesPattern(other));
  std::vector<uint32_t> kept;
  for (QRect part : dc->Visible()) {
    part &= area;
    QRect pixels = part.translated(origin_) & QRect(0, 0, target.width, target.height);
    if (pixels.isEmpty()) continue;
    // The target's edges may have cut the part, and the places in source, mask and pattern are all
    // counted from its corner.
    part = pixels.translated(-origin_);
    int count = part.width();
    WorkArea work(target, pixels);
    PatternRow pattern(dc, brush, patterned ? count : 0);
    for (int y = 0; y < part.height(); ++y) {
      uint32_t* row = work.Row(pixels.top() + y) + pixels.left();
      // An unused pattern still needs readable memory, and the row itself serves, since the table
      // ignores its bits.
      const uint32_t* paint = patterned ? pattern.At(part.left(), part.top() + y) : row;
      const uint32_t* from = row;
      // With the source at (10, 5), a part that starts at (12, 7) begins with pixel 2 of row 2.
      // The source needs 32 bits per pixel.
      if (source)
        from = reinterpret_cast<const uint32_t*>(source->constScanLine(part.top() + y - sourceAt.y())) + part.left() -
               sourceAt.x();
      // The second operation also starts from the old pixels, so they are saved before the first
      // overwrites them.
      if (mask) kept.assign(row, row + count);
      CombineRow(table, row, from, paint, count);
      if (!mask) continue;
      CombineRow(other, kept.data(), source ? from : kept.data(), paint, count);
      const uchar* bits = mask->constScanLine(part.top() + y - maskAt.y());
      for (int i = 0, x = part.left() - maskAt.x(); i < count; ++i, ++x)
        if (!(bits[x / 8] >> (7 - x % 8) & 1)) row[i] = kept[static_cast<size_t>(i)];
    }
    Touched(pixels);
  }
}

void Raster::Paint(HDC dc, const std::function<void(QPainter&)>& draw) {
  const Pixels target = Target();
  QRegion visible = dc->Visible().translated(origin_) & QRect(0, 0, target.width, target.height);
  if (visible.isEmpty()) return;
  QRect area = visible.boundingRect();
  {
    // At the end of this block the painter ends first and the work area writes back last, before
    // Touched reports the change.
    WorkArea work(target, area, true);
    QImage image = work.Image();
    QPainter painter(&image);
    painter.translate(origin_ - area.topLeft());
    // A single rectangle needs no clipping, as the image ends at its edges.
    if (visible.rectCount() > 1) painter.setClipRegion(visible.translated(-origin_));
    painter.setRenderHint(QPainter::Antialiasing, target.depth > 8);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, target.depth > 8);
    draw(painter);
  }
  Touched(area);
}

void Raster::DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) {
  const Pixels target = Target();
  double reach = outline ? std::max(1.0, outline->width) * 2 : 0;
  QRect area = path.controlPointRect().adjusted(-reach, -reach, reach, reach).toAlignedRect() & Bounds();
  if (area.isEmpty() || !dc->Visible().intersects(area)) return;
  // Few colours, or bits to mix: every pixel is in or out.
  if (dc->mix != R2_COPYPEN) {
    // The path is drawn unsmoothed on a transparent image. Pixels with any alpha then form the
    // mask that tells Combine where the mix applies.
    QImage shape(area.size(), QImage::Format_ARGB32_Premultiplied);
    shape.fill(0);
    QPainter painter(&shape);
    painter.translate(-area.topLeft());
    PaintPath(painter, dc, path, fill, outline, false);
    painter.end();
    QImage covered(area.size(), QImage::Format_Mono);
    covered.fill(0);
    for (int y = 0; y < area.height(); ++y)
      for (int x = 0; x < area.width(); ++x)
        if (qAlpha(shape.pixel(x, y))) covered.scanLine(y)[x / 8] |= static_cast<uchar>(0x80 >> x % 8);
    Brush none;
    // The shape's own colours take the place of the pattern.
    DWORD mixed = 0;
    // As in OperationOf, but the mix's table is read with S * 2 + D. R2_XORPEN is 7, and 6 gives
    // table 0x66, source XOR destination.
    for (int bit = 0; bit < 8; ++bit)
      if ((dc->mix - 1) >> ((bit >> 1 & 1) * 2 + (bit & 1)) & 1) mixed |= 1u << bit;
    // The last operation has table 0xAA, which yields D and so leaves pixels outside the shape as
    // they are.
    Combine(dc, area, none, mixed << 16, &shape, area.topLeft(), &covered, area.topLeft(), 0x00AA0029);
    return;
  }
  QRect pixels = area.translated(origin_) & QRect(0, 0, target.width, target.height);
  if (pixels.isEmpty()) return;
  {
    WorkArea work(target, pixels, true);
    QImage image = work.Image();
    QPainter painter(&image);
    painter.translate(origin_ - pixels.topLeft());
    const QRegion& visible = dc->Visible();
    if (visible.rectCount() > 1 || !visible.boundingRect().contains(area)) painter.setClipRegion(visible);
    PaintPath(painter, dc, path, fill, outline, target.depth > 8);
  }
  Touched(pixels);
}

void Raster::DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) {
  if (picture.area.isEmpty()) return;
  bool transparent = picture.image.hasAlphaChannel();
  if (place.type() > QTransform::TxScale) {
    Paint(dc, [&](QPainter& painter) {
      painter.setTransform(place, true);
      painter.drawImage(QRectF(0, 0, 1, 1), picture.image, picture.area);
    });
    return;
  }
  // `place` maps the unit square to the picture's place. Its edges are rounded, not its size, so
  // neighbours meet without a gap: 10.4 to 20.6 covers pixels 10 to 20.
  QRectF unit = place.mapRect(QRectF(0, 0, 1, 1));
  QRect area(QPoint(qRound(unit.left()), qRound(unit.top())),
             QPoint(qRound(unit.right()) - 1, qRound(unit.bottom()) - 1));
  QRect shown = area & dc->Visible().boundingRect();
  if (shown.isEmpty()) return;

  QImage image = picture.image;
  QRect source = picture.area;
  if (place.m11() < 0 || place.m22() < 0) {
    image = image.copy(source).mirrored(place.m11() < 0, place.m22() < 0);
    source.moveTo(0, 0);
  }
  QPoint at = area.topLeft() - source.topLeft();
  // Only the part that shows is stretched, so a huge enlargement costs no more than what is
  // visible of it. The new image begins at that part's corner.
  if (area.size() != source.size()) {
    image = Stretched(image, source, area.size(), shown.translated(-area.topLeft()), picture.smooth);
    at = shown.topLeft();
  }
  if (!transparent) {
    Combine(dc, shown, *dc->brush, operation, &image, at);
    return;
  }
  Paint(dc, [&](QPainter& painter) { painter.drawImage(at, image, image.rect()); });
}
