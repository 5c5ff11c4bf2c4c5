// Block copies between contexts, with raster operations, masks and transparency.
#include <QPainter>

#include "platform/gdi/Dibs.h"
#include "platform/gdi/Raster.h"
#include "platform/gdi/Surface.h"

#pragma GCC optimize("O3")  // loops over pixels go through vectors

namespace {

// Moves rectangles of pixels from one context to another. A copy describes its target as a map of
// the unit square, rounds its source to whole pixels, gathers those with Taken into a Picture and
// hands that to the target's output together with the raster operation. StretchBlt, which also
// serves BitBlt, tries CopyRows first for unscaled plain copies and passes operations without a
// source on to PatBlt. Taken can read only from a Raster; for other sources its image stays null,
// which callers test before they draw.
bool NeedsSource(DWORD operation) {
  uint8_t table = static_cast<uint8_t>(operation >> 16);
  // Bits of the table that lie two apart differ only in the source, so the operation needs one if
  // any such pair differs. 0xCC (SRCCOPY) gives 0x33, which is not zero; 0xF0 (PATCOPY) gives 0.
  return ((table >> 2) ^ table) & 0x33;
}

// Where a rectangle in logical units lies on the device, as a map of the unit square.
QTransform Place(HDC dc, int x, int y, int width, int height) {
  // Qt applies the left factor first: the unit square is sized and moved in logical units, then
  // taken to the device.
  return QTransform(width, 0, 0, height, x, y) * dc->ToDevice();
}

// The same for a source that may run the other way round: what is mirrored twice isn't mirrored.
QTransform MirroredPlace(HDC dc, int x, int y, int width, int height, bool across, bool down) {
  // A negative size flips the direction once more, so a BitBlt with a negative width, which is
  // negative on both sides, comes out unmirrored.
  across ^= width < 0;
  down ^= height < 0;
  QTransform place = Place(dc, std::min(x, x + width), std::min(y, y + height), std::abs(width), std::abs(height));
  // The flip happens inside the unit square, u becoming 1 - u, so the rectangle itself stays put.
  // With x = 20 and width = -10 the place covers 10 to 20, and the picture's left edge lands on
  // 20.
  return QTransform(across ? -1 : 1, 0, 0, down ? -1 : 1, across ? 1 : 0, down ? 1 : 0) * place;
}

// Rounds the edges, not the size, so rectangles that share an edge neither overlap nor leave a
// gap. Edges at 0.4 and 2.6 become 0 and 3, and as QRect stores its last pixel, that is 2. An area
// whose edges round to the same number comes out empty.
QRect OnGrid(const QTransform& place) {
  QRectF area = place.mapRect(QRectF(0, 0, 1, 1));
  return QRect(QPoint(qRound(area.left()), qRound(area.top())),
               QPoint(qRound(area.right()) - 1, qRound(area.bottom()) - 1));
}

bool IsMonochrome(const Output& output) {
  auto bitmap = output.SelectedBitmap();
  return bitmap && bitmap->IsMonochrome();
}

// The part of a source's area that shows in the target, with the pixels beside it that smoothing looks at. Paper takes
// pictures whole.
QRect NeededPart(HDC dc, const QTransform& place, const QRect& area) {
  if (place.type() > QTransform::TxScale || !dynamic_cast<Raster*>(dc->output.get())) return area;
  // Goes from device pixels back to the unit square and on to source pixels. If 100 source pixels
  // are drawn 200 wide from 0 and only 50 to 60 shows, this gives 25 to 30, widened below to 23 to
  // 32.
  const QTransform toSource = place.inverted() * QTransform(area.width(), 0, 0, area.height(), area.left(), area.top());
  return toSource.mapRect(QRectF(dc->Visible().boundingRect())).toAlignedRect().adjusted(-2, -2, 2, 2) & area;
}

// What a copy from one context takes to the other: pixels outside of the needed part are anything.
Picture Taken(HDC dc, HDC source, const QRect& area, const QRect& needed, bool alpha = false) {
  Picture picture;
  auto* raster = dynamic_cast<Raster*>(source->output.get());
  if (!raster) return picture;
  const Pixels pixels = raster->Target();
  // From here on the rectangle counts in the bitmap's own pixels, cut to those that exist.
  QRect inside = needed.translated(raster->Origin()) & QRect(0, 0, pixels.width, pixels.height);
  if (inside.isEmpty()) return picture;
  picture.image = QImage(area.size(), alpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
  if (picture.image.isNull()) return picture;
  // QImage leaves new memory unset. It is cleared only if part of the needed area lies beyond the
  // bitmap, because otherwise the loop writes every needed pixel.
  if (inside.size() != needed.size()) picture.image.fill(alpha ? Qt::transparent : Qt::black);
  bool fromOne = IsMonochrome(*source->output), toOne = IsMonochrome(*dc->output);
  uint32_t text = PixelOf(dc->textColor), ground = PixelOf(dc->backColor), marked = PixelOf(source->backColor);
  // Where the first pixel read belongs in the picture, which is as large as the whole area even if
  // only a part of it is filled.
  QPoint offset = inside.topLeft() - raster->Origin() - area.topLeft();
  for (int y = 0; y < inside.height(); ++y) {
    uint32_t* row = reinterpret_cast<uint32_t*>(picture.image.scanLine(offset.y() + y)) + offset.x();
    // Copies the pixels as they are to keep their alpha, and passes over the colour changes for
    // monochrome bitmaps.
    if (alpha && pixels.IsPlain()) {
      std::copy_n(pixels.PlainRow(inside.top() + y) + inside.left(), inside.width(), row);
      continue;
    }
    pixels.Read(inside.left(), inside.top() + y, inside.width(), row);
    // From one bit to colours, white pixels take the target's background colour and the others its
    // text colour.
    if (fromOne && !toOne)
      for (int x = 0; x < inside.width(); ++x) row[x] = row[x] & 0xFFFFFF ? ground : text;
    // From colours to one bit, pixels in the source's background colour become white and all
    // others black.
    if (toOne && !fromOne)
      for (int x = 0; x < inside.width(); ++x) row[x] = row[x] == marked ? 0xFFFFFFFF : 0xFF000000;
  }
  picture.area = picture.image.rect();
  // A monochrome target has no shades between its two colours, so smoothing is left out for it.
  picture.smooth = dc->stretchMode == HALFTONE && !toOne;
  return picture;
}

// The plain copy of pixels that need no change, also from a bitmap to itself.
bool CopyRows(HDC dc, const QRect& area, HDC source, QPoint from) {
  auto* to = dynamic_cast<Raster*>(dc->output.get());
  auto* taken = dynamic_cast<Raster*>(source->output.get());
  if (!to || !taken || dc->Visible().rectCount() != 1) return false;
  const Pixels target = to->Target(), pixels = taken->Target();
  if (!target.width || !target.IsPlain() || !pixels.IsPlain()) return false;
  // With both origins at 0, copying from (5, 5) to an area at (10, 20) gives (-5, -15), so target
  // pixel (10, 20) reads (5, 5).
  QPoint shift = from + taken->Origin() - area.topLeft() - to->Origin();  // from target pixels to source pixels
  QRect changed =
      (area & dc->Visible().boundingRect()).translated(to->Origin()) & QRect(0, 0, target.width, target.height);
  // An empty rectangle is never contained, so it ends here as done. One that reaches beyond the
  // source is refused, as Taken fills in what is missing.
  if (!QRect(0, 0, pixels.width, pixels.height).contains(changed.translated(shift))) return changed.isEmpty();
  int first = 0, last = changed.height(), step = 1;
  // Within one bitmap, moving content down has to start at the last row, or rows would be
  // overwritten before they are read. Overlap inside a row is left to memmove.
  if (pixels.top == target.top && shift.y() < 0) first = last - 1, last = -1, step = -1;
  for (int y = first; y != last; y += step) {
    uint32_t* row = target.PlainRow(changed.top() + y) + changed.left();
    const uint32_t* pixel = pixels.PlainRow(changed.top() + y + shift.y()) + changed.left() + shift.x();
    if (pixels.top == target.top) {
      std::memmove(row, pixel, static_cast<size_t>(changed.width()) * 4);
    } else {
      // Between different bitmaps the top byte is set, so the target's pixels are opaque whatever
      // the source held there.
      for (int x = 0; x < changed.width(); ++x) row[x] = pixel[x] | 0xFF000000;
    }
  }
  to->Touched(changed);
  return true;
}

}  // namespace

BOOL BitBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, DWORD operation) {
  return StretchBlt(dc, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

BOOL StretchBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, DWORD operation) {
  if (!dc) return 0;
  if (!NeedsSource(operation)) return PatBlt(dc, x, y, width, height, operation);
  if (!source) return 0;
  QTransform place = MirroredPlace(dc, x, y, width, height, sourceWidth < 0, sourceHeight < 0);
  QRect from = OnGrid(Place(source, sourceX, sourceY, sourceWidth, sourceHeight));
  if (from.isEmpty() || !width || !height) return 1;
  // Only upright, unmirrored targets can be compared with the source by size and cut to what
  // shows.
  if (place.type() <= QTransform::TxScale && place.m11() > 0 && place.m22() > 0) {
    QRect area = OnGrid(place);
    if (!area.intersects(dc->Visible().boundingRect())) return 1;
    // The third byte of the operation is its table, and 0xCC is the plain copy.
    if (area.size() == from.size() && (operation >> 16) == 0xCC) {
      if (CopyRows(dc, area, source, from.topLeft())) return 1;
      // Only what shows needs to be taken.
      QRect shown = area & dc->Visible().boundingRect();
      // Moves the source by as much as was cut from the target: if the area starts at 100 and
      // shows from 130, reading starts 30 pixels further right. The new place is already in device
      // pixels and so bypasses ToDevice.
      from = shown.translated(from.topLeft() - area.topLeft());
      place = QTransform(shown.width(), 0, 0, shown.height(), shown.left(), shown.top());
    }
  }
  Picture picture = Taken(dc, source, from, NeededPart(dc, place, from));
  if (!picture.image.isNull()) dc->output->DrawPicture(dc, place, picture, operation);
  return 1;
}

void DrawDib(HDC dc, const QRect& to, const Dib& dib, const QRect& from, bool bottomUp, DWORD operation) {
  const Pixels& pixels = dib.pixels;
  QRect area = from.normalized();
  // A negative width runs left from x: x = 10 and width = -4 mean columns 6 to 9. It is worked out
  // here because normalized() treats QRect's inclusive right edge in its own way.
  if (from.width() < 0) area = QRect(from.x() + from.width(), area.y(), -from.width(), area.height());
  if (from.height() < 0) area = QRect(area.x(), from.y() + from.height(), area.width(), -from.height());
  // Bitmaps whose bottom row comes first are measured from there.
  if (bottomUp) area.moveTop(pixels.height - area.top() - area.height());
  // Read gets only rows and columns that the bitmap has.
  area &= QRect(0, 0, pixels.width, pixels.height);
  if (area.isEmpty()) return;
  Picture picture{QImage(area.size(), QImage::Format_RGB32), QRect(QPoint(), area.size()), dc->stretchMode == HALFTONE};
  if (picture.image.isNull()) return;
  for (int y = 0; y < area.height(); ++y)
    pixels.Read(area.left(), area.top() + y, area.width(), reinterpret_cast<uint32_t*>(picture.image.scanLine(y)));
  // The pixels were read in forward order, so the signs of the source's size are passed on to
  // mirror the picture here.
  dc->output->DrawPicture(
      dc, MirroredPlace(dc, to.x(), to.y(), to.width(), to.height(), from.width() < 0, from.height() < 0), picture,
      operation);
}

BOOL PatBlt(HDC dc, int x, int y, int width, int height, DWORD operation) {
  if (!dc || NeedsSource(operation)) return 0;
  QTransform place = Place(dc, x, y, width, height);
  if (place.type() <= QTransform::TxScale) {
    // However small it is drawn, a line stays a line.
    QRect area = OnGrid(place);
    // A width of 1 scaled to 0.3 rounds to nothing and is drawn 1 pixel wide, but a width of 0
    // stays empty.
    if (width) area.setWidth(std::max(1, area.width()));
    if (height) area.setHeight(std::max(1, area.height()));
    dc->output->FillArea(dc, area, *dc->brush, operation);
  } else {
    // A turned or sheared rectangle is no QRect any more, so it is filled as a polygon.
    QPainterPath path;
    path.addPolygon(place.map(QPolygonF(QRectF(0, 0, 1, 1))));
    dc->output->DrawPath(dc, path, dc->brush.get(), nullptr);
  }
  return 1;
}

BOOL MaskBlt(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, HBITMAP mask, int maskX,
             int maskY, DWORD operation) {
  auto bits = ObjectAs<Bitmap>(mask);
  if (!dc || !source) return 0;
  // Without a mask only the foreground operation counts, so the top byte with the background one
  // is removed.
  if (!bits) return BitBlt(dc, x, y, width, height, source, sourceX, sourceY, operation & 0xFFFFFF);
  QRect area = OnGrid(Place(dc, x, y, width, height));
  const QRect from = OnGrid(Place(source, sourceX, sourceY, width, height));
  Picture picture = Taken(dc, source, from, from);
  // Pixels are matched one to one with the mask, so source and target must have the same size in
  // device pixels.
  if (picture.image.isNull() || picture.image.size() != area.size()) return 0;
  QImage chosen(area.size(), QImage::Format_Mono);
  chosen.fill(0);
  const Pixels& pixels = bits->pixels;
  // The mask must have one bit a pixel and cover the whole area, as the loops below don't check
  // each position again.
  if (pixels.depth != 1 || maskX < 0 || maskY < 0 || maskX + area.width() > pixels.width ||
      maskY + area.height() > pixels.height)
    return 0;
  // Format_Mono keeps the leftmost pixel in the highest bit: column 10 is bit 0x20 of byte 1.
  for (int row = 0; row < area.height(); ++row)
    for (int column = 0; column < area.width(); ++column)
      if (pixels.ReadIndex(maskX + column, maskY + row))
        chosen.scanLine(row)[column / 8] |= static_cast<uchar>(0x80 >> column % 8);
  // Both tables are brought to the place where a normal operation has its own. 0xAACC0020 gives
  // 0xCC0000 where the mask is set and 0xAA0000, which keeps the target, elsewhere.
  DWORD foreground = operation & 0xFF0000, background = operation >> 8 & 0xFF0000;
  if (auto* raster = dynamic_cast<Raster*>(dc->output.get())) {
    raster->Combine(dc, area, *dc->brush, foreground, &picture.image, area.topLeft(), &chosen, area.topLeft(),
                    background);
    return 1;
  }
  // Paper and metafiles can leave pixels out, and copy the others.
  bool copiesMarked = foreground == 0xCC0000 && background == 0xAA0000;
  bool copiesOthers = foreground == 0xAA0000 && background == 0xCC0000;
  if (!copiesMarked && !copiesOthers) return 0;
  // RGB32 has no alpha, so the format has to change before pixels can be made transparent.
  picture.image = picture.image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
  for (int row = 0; row < area.height(); ++row)
    for (int column = 0; column < area.width(); ++column)
      if ((chosen.pixelIndex(column, row) != 0) != copiesMarked) picture.image.setPixel(column, row, 0);
  dc->output->DrawPicture(dc, Place(dc, x, y, width, height), picture, SRCCOPY);
  return 1;
}

BOOL AlphaBlend(HDC dc, int x, int y, int width, int height, HDC source, int sourceX, int sourceY, int sourceWidth,
                int sourceHeight, BLENDFUNCTION blend) {
  if (!dc || !source || width < 0 || height < 0 || sourceWidth < 0 || sourceHeight < 0) return 0;
  const QTransform place = Place(dc, x, y, width, height);
  const QRect from = OnGrid(Place(source, sourceX, sourceY, sourceWidth, sourceHeight));
  Picture picture = Taken(dc, source, from, NeededPart(dc, place, from), blend.AlphaFormat == AC_SRC_ALPHA);
  if (picture.image.isNull()) return 0;
  // Drawing onto a transparent image scales colour and alpha together, as premultiplied pixels
  // need. A constant of 128 leaves about half of each.
  if (blend.SourceConstantAlpha != 255) {
    QImage faded(picture.image.size(), QImage::Format_ARGB32_Premultiplied);
    faded.fill(0);
    QPainter painter(&faded);
    painter.setOpacity(blend.SourceConstantAlpha / 255.0);
    painter.drawImage(0, 0, picture.image);
    // Ends painting before the image is assigned, because QImage makes a deep copy of one that is
    // still being painted on.
    painter.end();
    picture.image = faded;
  }
  picture.smooth = true;
  dc->output->DrawPicture(dc, place, picture, SRCCOPY);
  return 1;
}

BOOL GdiFlush() { return 1; }

void PaintOn(HDC dc, const std::function<void(QPainter&)>& draw) {
  if (!dc) return;
  dc->output->Paint(dc, [&](QPainter& painter) {
    // Combines with the transform the output has already set instead of replacing it, so `draw`
    // works in logical units.
    painter.setTransform(dc->ToDevice(), true);
    draw(painter);
  });
}
