/*
 * Translates runs of pixels between the way a bitmap stores them and a common form, 0xFFRRGGBB.
 * Read and Write choose by depth: indexes into a colour table up to 8 bits, three bytes at 24, a
 * direct copy for plain pixels, and channel masks for the rest. Writing to a table looks for the
 * nearest colour in it. Coordinates and counts aren't checked here, so callers must clip first.
 */
#include "platform/gdi/Pixels.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#pragma GCC optimize("O3")  // loops over pixels go through vectors

namespace {

// A channel of `bits` under `mask`, widened to 8 bits.
uint32_t Channel(uint32_t pixel, uint32_t mask) {
  // An empty mask would lead to a shift by 32, which is undefined.
  if (!mask) return 0;
  uint32_t highest = mask >> std::countr_zero(mask);
  uint64_t value = (pixel & mask) >> std::countr_zero(mask);
  // Half of highest is added to round. With mask 0xF800, highest is 31, and 16 becomes (16 * 255 +
  // 15) / 31 = 132.
  return static_cast<uint32_t>((value * 255 + highest / 2) / highest);
}

uint32_t Packed(uint32_t value, uint32_t mask) {
  if (!mask) return 0;
  uint64_t highest = mask >> std::countr_zero(mask);
  // The reverse of Channel: 132 gives (132 * 31 + 127) / 255 = 16 again, moved back under the
  // mask. The mask's bits must be contiguous.
  return static_cast<uint32_t>((value * highest + 127) / 255) << std::countr_zero(mask);
}

}  // namespace

int Pixels::ReadIndex(int x, int y) const {
  const uint8_t* row = Row(y);
  if (depth == 8) return row[x];
  if (depth == 4) return x & 1 ? row[x / 2] & 15 : row[x / 2] >> 4;
  // The leftmost pixel is the highest bit: x = 10 is bit 5 of byte 1.
  return row[x / 8] >> (7 - x % 8) & 1;
}

void Pixels::WriteIndex(int x, int y, int index) const {
  uint8_t* row = Row(y);
  if (depth == 8) {
    row[x] = static_cast<uint8_t>(index);
  } else {
    // At depth 4, x = 2 gives shift 4 and mask 0xF0 in byte 1. The other pixel in that byte must
    // survive, hence the read before the write.
    int perByte = 8 / depth, shift = (perByte - 1 - x % perByte) * depth, mask = ((1 << depth) - 1) << shift;
    row[x / perByte] = static_cast<uint8_t>((row[x / perByte] & ~mask) | (index << shift & mask));
  }
}

void Pixels::Read(int x, int y, int count, uint32_t* out) const {
  const uint8_t* row = Row(y);
  if (depth <= 8) {
    for (int i = 0; i < count; ++i) {
      size_t index = static_cast<size_t>(ReadIndex(x + i, y));
      // An index beyond the table reads as opaque black.
      out[i] = index < colors.size() ? PixelOf(colors[index]) : 0xFF000000;
    }
  } else if (depth == 24) {
    const uint8_t* pixel = row + x * 3;
    for (int i = 0; i < count; ++i, pixel += 3) out[i] = 0xFF000000 | pixel[2] << 16 | pixel[1] << 8 | pixel[0];
  } else if (IsPlain()) {
    std::memcpy(out, row + x * 4, static_cast<size_t>(count) * 4);
    // The stored top byte may hold anything, but the common form needs 0xFF.
    for (int i = 0; i < count; ++i) out[i] |= 0xFF000000;
  } else {
    for (int i = 0; i < count; ++i) {
      uint32_t pixel = 0;
      std::memcpy(&pixel, row + (x + i) * (depth / 8), static_cast<size_t>(depth / 8));
      out[i] = 0xFF000000 | Channel(pixel, masks[0]) << 16 | Channel(pixel, masks[1]) << 8 | Channel(pixel, masks[2]);
    }
  }
}

void Pixels::Write(int x, int y, int count, const uint32_t* in) const {
  uint8_t* row = Row(y);
  if (depth <= 8) {
    uint32_t last = 0;
    int nearest = -1;
    for (int i = 0; i < count; ++i) {
      uint32_t pixel = in[i] | 0xFF000000;
      size_t old = static_cast<size_t>(ReadIndex(x + i, y));
      // A pixel that already shows the colour keeps its index. This matters when a table has a
      // colour twice, as StandardColors(8) has black at 0 and 16: a search would turn 16 into 0.
      if (old < colors.size() && PixelOf(colors[old]) == pixel) continue;
      // Runs of one colour need a single search.
      if (nearest < 0 || pixel != last) nearest = NearestColor(colors, last = pixel);
      WriteIndex(x + i, y, nearest);
    }
  } else if (depth == 24) {
    uint8_t* pixel = row + x * 3;
    for (int i = 0; i < count; ++i, pixel += 3) {
      pixel[0] = static_cast<uint8_t>(in[i]);
      pixel[1] = static_cast<uint8_t>(in[i] >> 8);
      pixel[2] = static_cast<uint8_t>(in[i] >> 16);
    }
  } else if (IsPlain()) {
    uint32_t* pixel = reinterpret_cast<uint32_t*>(row) + x;
    for (int i = 0; i < count; ++i) pixel[i] = in[i] | 0xFF000000;
  } else {
    for (int i = 0; i < count; ++i) {
      uint32_t pixel =
          Packed(in[i] >> 16 & 0xFF, masks[0]) | Packed(in[i] >> 8 & 0xFF, masks[1]) | Packed(in[i] & 0xFF, masks[2]);
      std::memcpy(row + (x + i) * (depth / 8), &pixel, static_cast<size_t>(depth / 8));
    }
  }
}

// Compares squared distances. The first of equal colours wins, an exact match ends the search, and
// an empty table gives 0.
int NearestColor(const std::vector<RGBQUAD>& colors, uint32_t pixel) {
  int best = 0, distance = INT32_MAX;
  for (size_t i = 0; i < colors.size() && distance; ++i) {
    int red = colors[i].rgbRed - static_cast<int>(pixel >> 16 & 0xFF);
    int green = colors[i].rgbGreen - static_cast<int>(pixel >> 8 & 0xFF);
    int blue = colors[i].rgbBlue - static_cast<int>(pixel & 0xFF);
    int far = red * red + green * green + blue * blue;
    if (far < distance) distance = far, best = static_cast<int>(i);
  }
  return best;
}

// Gives 2 colours for depth 1, 16 up to depth 4 and 256 beyond. The order matters, because bitmaps
// store indexes into it.
std::vector<RGBQUAD> StandardColors(int depth) {
  auto color = [](int red, int green, int blue) {
    return RGBQUAD{static_cast<BYTE>(blue), static_cast<BYTE>(green), static_cast<BYTE>(red)};
  };
  std::vector<RGBQUAD> colors;
  if (depth == 1) return {color(0, 0, 0), color(255, 255, 255)};
  // The bits of i switch red, green and blue on at half strength. Index 7 is light grey instead,
  // as the darker grey comes at 8.
  for (int i = 0; i < 8; ++i) {
    if (i == 7)
      colors.push_back(color(192, 192, 192));
    else
      colors.push_back(color(i & 1 ? 128 : 0, i & 2 ? 128 : 0, i & 4 ? 128 : 0));
  }
  colors.push_back(color(128, 128, 128));
  for (int i = 1; i < 8; ++i) colors.push_back(color(i & 1 ? 255 : 0, i & 2 ? 255 : 0, i & 4 ? 255 : 0));
  if (depth <= 4) return colors;
  // A cube of 6 levels a channel at 16 to 231: i = 100 gives 102, 204, 204.
  for (int i = 0; i < 216; ++i) colors.push_back(color(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
  while (colors.size() < 256) {
    // Fills 232 to 255 with greys from 10 to 240.
    int grey = static_cast<int>(colors.size() - 231) * 10;
    colors.push_back(color(grey, grey, grey));
  }
  return colors;
}
