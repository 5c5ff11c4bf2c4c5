// Icons, and pictures for the rest of the platform layer.
#include <QFontDatabase>
#include <QPainter>

#include "platform/gdi/Context.h"
#include "platform/gdi/Surface.h"

// Owns its pixels, apart from the bitmaps it was made of.
struct HICON_ {
  QImage image;  // ARGB32_Premultiplied
  QImage mask;   // Format_Mono; 1 leaves the background
  ICONINFO info;
};

HICON CreateIconIndirect(const ICONINFO* info) {
  auto color = ObjectAs<Bitmap>(info->hbmColor), mask = ObjectAs<Bitmap>(info->hbmMask);
  if (!mask && !color) return nullptr;
  const Pixels& pixels = color ? color->pixels : mask->pixels;
  // Without colours the mask holds two pictures, one above the other: what stays, and white or black.
  int height = color ? pixels.height : pixels.height / 2;
  if (height <= 0) return nullptr;
  auto icon = std::make_unique<HICON_>();
  icon->info = *info;
  // The icon keeps copies of the pixels, so it must not hold on to the caller's bitmaps.
  icon->info.hbmColor = icon->info.hbmMask = nullptr;
  icon->image = QImage(pixels.width, height, QImage::Format_ARGB32);
  icon->mask = QImage(pixels.width, height, QImage::Format_Mono);
  if (icon->image.isNull()) return nullptr;
  icon->mask.fill(0);
  uint8_t lowest = 255, highest = 0;
  for (int y = 0; y < height; ++y) {
    auto row = reinterpret_cast<uint32_t*>(icon->image.scanLine(y));
    // For a mask alone, the picture is the lower half.
    pixels.Read(0, color ? y : y + height, pixels.width, row);
    if (!color || !pixels.IsPlain()) continue;
    std::copy_n(pixels.PlainRow(y), pixels.width, row);
    for (int x = 0; x < pixels.width; ++x) {
      lowest = std::min(lowest, static_cast<uint8_t>(row[x] >> 24));
      highest = std::max(highest, static_cast<uint8_t>(row[x] >> 24));
    }
  }
  // The top bytes count as opacity only if they differ somewhere. All 0 or all 255 says nothing,
  // and the mask decides instead. Without colours, 255 < 0 is false as well.
  bool opacity = lowest < highest;
  for (int y = 0; y < height; ++y) {
    auto row = reinterpret_cast<uint32_t*>(icon->image.scanLine(y));
    for (int x = 0; x < pixels.width; ++x) {
      // Pixels beyond the mask's edge, or without a one-bit mask, stay opaque.
      bool out = opacity ? row[x] >> 24 == 0
                         : mask && x < mask->pixels.width && y < mask->pixels.height && mask->pixels.depth == 1 &&
                               mask->pixels.ReadIndex(x, y);
      // Format_Mono has its leftmost pixel in the highest bit: x = 10 is 0x20 in byte 1.
      if (out) icon->mask.scanLine(y)[x / 8] |= static_cast<uchar>(0x80 >> x % 8);
      if (!opacity) row[x] = out ? 0 : row[x] | 0xFF000000;
    }
  }
  // Comes last, since the loops above work on colours not yet multiplied by opacity.
  icon->image.convertTo(QImage::Format_ARGB32_Premultiplied);
  return icon.release();
}

BOOL DestroyIcon(HICON icon) {
  delete icon;
  return icon != nullptr;
}

BOOL DrawIconEx(HDC dc, int x, int y, HICON icon, int width, int height, UINT, HBRUSH ground, UINT flags) {
  if (!dc || !icon) return 0;
  // 0 means the icon's own size.
  if (!width) width = icon->image.width();
  if (!height) height = icon->image.height();
  // Painted first, so that it shows through where the icon is clear.
  if (ground) {
    RECT area{x, y, x + width, y + height};
    FillRect(dc, &area, ground);
  }
  Picture picture{icon->image, icon->image.rect(), true};
  if ((flags & DI_NORMAL) == DI_MASK) picture.image = icon->mask.convertToFormat(QImage::Format_RGB32);
  // RGB32 has no opacity, so the whole rectangle is painted. With both flags or neither, the image
  // keeps its opacity.
  if ((flags & DI_NORMAL) == DI_IMAGE) picture.image = icon->image.convertToFormat(QImage::Format_RGB32);
  // The matrix stretches the unit square to width by height at (x, y), then applies the context's
  // own mapping.
  dc->output->DrawPicture(dc, QTransform(width, 0, 0, height, x, y) * dc->ToDevice(), picture, SRCCOPY);
  return 1;
}

QImage IconImage(HICON icon) { return icon ? icon->image : QImage(); }

// Gives a copy without opacity, or a null image if the handle is no bitmap.
QImage BitmapImage(HBITMAP handle) {
  auto bitmap = ObjectAs<Bitmap>(handle);
  if (!bitmap) return {};
  QImage image(bitmap->pixels.width, bitmap->pixels.height, QImage::Format_RGB32);
  for (int y = 0; y < image.height(); ++y)
    bitmap->pixels.Read(0, y, image.width(), reinterpret_cast<uint32_t*>(image.scanLine(y)));
  return image;
}
