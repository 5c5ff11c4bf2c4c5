// Pixels in any usual layout (1 to 32 bits, palettes, either row order), read and written as 0xFFRRGGBB.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/Gdi.h"

struct Pixels {
  uint8_t* top = nullptr;  // the first byte of the top row
  ptrdiff_t stride = 0;    // from a row to the one below; negative when the bottom row comes first in memory
  int width = 0, height = 0;
  int depth = 32;
  uint32_t masks[3] = {0xFF0000, 0xFF00, 0xFF};  // red, green, blue, for 16 and 32 bits
  std::vector<RGBQUAD> colors;                   // for 8 bits and less

  // Whether a row is what Read would give (but for its fourth bytes).
  bool IsPlain() const { return depth == 32 && masks[0] == 0xFF0000 && masks[1] == 0xFF00 && masks[2] == 0xFF; }
  uint8_t* Row(int y) const { return top + y * stride; }
  uint32_t* PlainRow(int y) const { return reinterpret_cast<uint32_t*>(Row(y)); }

  void Read(int x, int y, int count, uint32_t* out) const;
  // Colours that a palette lacks become the nearest; a pixel whose colour doesn't change keeps its index.
  void Write(int x, int y, int count, const uint32_t* in) const;

  int ReadIndex(int x, int y) const;  // for 8 bits and less
  void WriteIndex(int x, int y, int index) const;
};

constexpr ptrdiff_t RowBytes(int width, int depth, int alignment = 32) {
  return (static_cast<ptrdiff_t>(width) * depth + alignment - 1) / alignment * (alignment / 8);
}

constexpr uint32_t PixelOf(COLORREF color) {
  return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr uint32_t PixelOf(RGBQUAD color) {
  return 0xFF000000 | static_cast<uint32_t>(color.rgbRed) << 16 | static_cast<uint32_t>(color.rgbGreen) << 8 |
         color.rgbBlue;
}
constexpr COLORREF ColorOf(uint32_t pixel) { return PixelOf(pixel) & 0xFFFFFF; }

int NearestColor(const std::vector<RGBQUAD>& colors, uint32_t pixel);

// The colours of a palette display of old (16) and a cube of 6 by 6 by 6 colours with greys (256), for pictures that
// are reduced without a palette of their own.
std::vector<RGBQUAD> StandardColors(int depth);
