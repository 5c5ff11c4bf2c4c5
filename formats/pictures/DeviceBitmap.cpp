/*
 * Turns a bitmap without a palette into a PNG by supplying the colours itself: DeviceBitmapToPng
 * checks the layout and fills a table from ColorOf, which PixelsToPng then uses.
 */
#include "formats/pictures/DeviceBitmap.h"

#include <array>
#include <cstdint>

#include "formats/pictures/PictureBytes.h"

namespace {

constexpr std::array<uint32_t, 16> Colors = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080,
                                             0x008080, 0xC0C0C0, 0x808080, 0xFF0000, 0x00FF00, 0xFFFF00,
                                             0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};

// The first and the last of 256 colours are always the same; those between were the program's own, and are lost.
uint32_t ColorOf(int bits, uint32_t index) {
  if (bits == 1) return index ? 0xFFFFFF : 0;
  if (bits == 4 || index < 8) return Colors[index];
  constexpr std::array<uint32_t, 4> more = {0xC0DCC0, 0xA6CAF0, 0xFFFBF0, 0xA0A0A4};
  if (index < 10) return more[index - 8];
  // 248 to 255 are the bright half of the 16 colours, 246 and 247 the last two of the four extra
  // ones. What lies between becomes grey: 100 gives 0x646464.
  if (index >= 248) return Colors[index - 240];
  return index >= 246 ? more[index - 244] : index * 0x010101;
}

}  // namespace

std::string DeviceBitmapToPng(const TDeviceBitmap& bitmap, std::string_view rows) {
  const auto& [width, height, rowBytes, planes, bits] = bitmap;
  if (planes != 1 || (bits != 1 && bits != 4 && bits != 8 && bits != 24)) return "";
  TPixelRows pixels{width, height, bits, static_cast<size_t>(rowBytes), {}};
  // At 24 bits the pixels hold their colours themselves, and the table stays empty.
  for (uint32_t i = 0; bits <= 8 && i < 1u << bits; i++) pixels.Colors.push_back(ColorOf(bits, i));
  return PixelsToPng(pixels, rows);
}
