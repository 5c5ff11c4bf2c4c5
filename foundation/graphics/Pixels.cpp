/*
 * Turns rows of any pixel format into numbers 0x00RRGGBB and back, so that a conversion needs only
 * one step in each direction. UnpackRow reads indices through the palette; TRowPacker finds them
 * again with TColorLookup. The lookup first tries a hash table of the palette's own colours and
 * then a table of coarse cells, which it fills as colours are asked for. Using one packer for a
 * whole picture keeps those answers from row to row.
 */
#include "foundation/graphics/Pixels.h"

#include <cstdlib>
#include <cstring>

namespace {

// The product wraps at 32 bits and its upper 10 bits are kept, giving 0 to 1023, the slots of
// exact_.
size_t HashColor(uint32_t rgb) { return rgb * 0x9E3779B1u >> 22; }

int Distance(uint32_t a, uint32_t b) {
  return std::abs(static_cast<int>(a >> 16) - static_cast<int>(b >> 16)) +
         std::abs(static_cast<int>(a >> 8 & 0xFF) - static_cast<int>(b >> 8 & 0xFF)) +
         std::abs(static_cast<int>(a & 0xFF) - static_cast<int>(b & 0xFF));
}

// The upper bits are repeated below, so that the full range is reached: 31 becomes 248 + 7 = 255,
// 16 becomes 128 + 4 = 132, and 0 stays 0.
uint32_t Widen5(uint32_t value) { return value << 3 | value >> 2; }
uint32_t Widen6(uint32_t value) { return value << 2 | value >> 4; }

uint16_t LoadWord(const uint8_t* source) { return static_cast<uint16_t>(source[0] | source[1] << 8); }

}  // namespace

// Collisions move on to the next slot. A colour that occurs twice keeps its first index, but still
// enters colors_, whose positions must match the palette. Searches end at a match or a free slot,
// so the palette needs fewer than 1024 different colours.
TColorLookup::TColorLookup(const std::vector<COLORREF>& palette) {
  exact_.fill(-1);
  for (const COLORREF color : palette) {
    const auto index = static_cast<int16_t>(colors_.size());
    colors_.push_back(SwapRedBlue(color));
    size_t slot = HashColor(colors_.back());
    while (exact_[slot] >= 0 && colors_[static_cast<size_t>(exact_[slot])] != colors_.back())
      slot = (slot + 1) % exact_.size();
    if (exact_[slot] < 0) exact_[slot] = index;
  }
}

int TColorLookup::Lookup(uint32_t rgb) {
  for (size_t slot = HashColor(rgb); exact_[slot] >= 0; slot = (slot + 1) % exact_.size()) {
    if (colors_[static_cast<size_t>(exact_[slot])] == rgb) return exact_[slot];
  }
  if (cells_.empty()) cells_.assign(size_t{1} << 18, -1);
  // Six bits of each part choose the cell: 0x102030 gives 4, 8 and 12, hence 4 * 4096 + 8 * 64 +
  // 12 = 16908. The first colour asked for in a cell decides the answer for all others there that
  // aren't in the palette. Among equally near colours the lowest index wins.
  int16_t& cell = cells_[(rgb >> 18 & 63) << 12 | (rgb >> 10 & 63) << 6 | (rgb >> 2 & 63)];
  if (cell < 0) {
    cell = 0;
    int best = INT32_MAX;
    for (size_t i = 0; i < colors_.size(); i++) {
      if (const int distance = Distance(colors_[i], rgb); distance < best)
        best = distance, cell = static_cast<int16_t>(i);
    }
  }
  return cell;
}

void UnpackRow(TPixelFormat format, const std::vector<COLORREF>& palette, const uint8_t* source, int count,
               uint32_t* rgb) {
  const auto color = [&palette](int index) {
    // An index beyond the palette gives black instead of reading past its end.
    return static_cast<size_t>(index) < palette.size() ? SwapRedBlue(palette[static_cast<size_t>(index)]) : 0;
  };
  for (int x = 0; x < count; x++) {
    switch (format) {
      case pf1bit:
      case pf4bit:
      case pf8bit:
        rgb[x] = color(GetIndex(format, source, x));
        break;
      case pf15bit: {
        const uint32_t pixel = LoadWord(source + x * 2);
        rgb[x] = Widen5(pixel >> 10 & 31) << 16 | Widen5(pixel >> 5 & 31) << 8 | Widen5(pixel & 31);
        break;
      }
      case pf16bit: {
        const uint32_t pixel = LoadWord(source + x * 2);
        rgb[x] = Widen5(pixel >> 11) << 16 | Widen6(pixel >> 5 & 63) << 8 | Widen5(pixel & 31);
        break;
      }
      case pf24bit:
        rgb[x] = static_cast<uint32_t>(source[x * 3 + 2] << 16 | source[x * 3 + 1] << 8 | source[x * 3]);
        break;
      case pfDevice:
      case pf32bit:
        rgb[x] = static_cast<uint32_t>(source[x * 4 + 2] << 16 | source[x * 4 + 1] << 8 | source[x * 4]);
        break;
    }
  }
}

void TRowPacker::Pack(const uint32_t* rgb, int count, uint8_t* dest) {
  for (int x = 0; x < count; x++) {
    const uint32_t color = rgb[x];
    switch (format_) {
      case pf1bit:
      case pf4bit:
      case pf8bit:
        PutIndex(format_, dest, x, lookup_.Lookup(color));
        break;
      case pf15bit:
      case pf16bit: {
        const uint32_t red = color >> 19 & 31, blue = color >> 3 & 31;
        // Lower bits are cut off, not rounded: 0xFF8040 becomes 31, 32 and 8 in 16 bits, thus
        // 0xFC08, stored as 08 FC.
        const uint32_t pixel = format_ == pf15bit ? red << 10 | (color >> 11 & 31) << 5 | blue
                                                  : red << 11 | (color >> 10 & 63) << 5 | blue;
        dest[x * 2] = static_cast<uint8_t>(pixel);
        dest[x * 2 + 1] = static_cast<uint8_t>(pixel >> 8);
        break;
      }
      case pf24bit:
        dest[x * 3] = static_cast<uint8_t>(color);
        dest[x * 3 + 1] = static_cast<uint8_t>(color >> 8);
        dest[x * 3 + 2] = static_cast<uint8_t>(color >> 16);
        break;
      case pfDevice:
      case pf32bit: {
        const uint32_t pixel = color | 0xFF000000;
        std::memcpy(dest + x * 4, &pixel, 4);
        break;
      }
    }
  }
}
