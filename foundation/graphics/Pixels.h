// Rows of pixels between the formats of bitmaps and plain numbers 0x00RRGGBB, and the search for the nearest colour of
// a palette. What every conversion of pictures is made of.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/Types.h"

// Rows hold indices of the colour table (up to 8 bits), 16-bit words, or bytes in the order blue, green, red(, unused).
enum TPixelFormat : uint8_t { pfDevice, pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit };
constexpr int BitsPerPixel(TPixelFormat format) {  // pfDevice is stored like pf32bit
  constexpr uint8_t bits[] = {32, 1, 4, 8, 16, 16, 24, 32};
  return bits[format];
}

// Between the byte orders of COLORREF and of pixels.
constexpr uint32_t SwapRedBlue(uint32_t color) {
  return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

// Finds the palette's own colours exactly; any other takes the nearest one (the sum of the differences of red, green
// and blue), which is searched once for each group of 4 x 4 x 4 colours.
class TColorLookup {
 public:
  explicit TColorLookup(const std::vector<COLORREF>& palette);
  int Lookup(uint32_t rgb);

 private:
  std::vector<uint32_t> colors_;
  std::array<int16_t, 1024> exact_;  // a hash table of indices, -1 where free
  std::vector<int16_t> cells_;       // -1 where not yet searched
};

// One pixel of a row that holds indices.
constexpr int GetIndex(TPixelFormat format, const uint8_t* row, int x) {
  return format == pf8bit   ? row[x]
         : format == pf4bit ? row[x / 2] >> (x % 2 ? 0 : 4) & 15
                            : row[x / 8] >> (7 - x % 8) & 1;
}
constexpr void PutIndex(TPixelFormat format, uint8_t* row, int x, int index) {
  const int bits = BitsPerPixel(format), shift = 8 - bits - x * bits % 8, mask = ((1 << bits) - 1) << shift;
  uint8_t& byte = row[int64_t{x} * bits / 8];
  byte = static_cast<uint8_t>((byte & ~mask) | (index << shift & mask));
}

void UnpackRow(TPixelFormat format, const std::vector<COLORREF>& palette, const uint8_t* source, int count,
               uint32_t* rgb);

class TRowPacker {
 public:
  TRowPacker(TPixelFormat format, const std::vector<COLORREF>& palette) : format_(format), lookup_(palette) {}
  void Pack(const uint32_t* rgb, int count, uint8_t* dest);  // what follows these pixels in the row stays

 private:
  TPixelFormat format_;
  TColorLookup lookup_;
};
