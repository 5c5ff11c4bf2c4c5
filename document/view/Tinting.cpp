/*
 * Recolours the back buffer in place: TintRegion builds a table of 256 values per colour channel,
 * then walks the region's rectangles, clipped to the screen, and looks up each pixel that the
 * pattern selects.
 */
#include "document/view/Tinting.h"

#include <algorithm>
#include <array>

std::vector<RECT> GetRegionRects(HRGN region) {
  const DWORD size = GetRegionData(region, 0, nullptr);
  // Whole 64-bit units keep the header aligned, and the extra one leaves a valid pointer when size
  // is 0.
  std::vector<uint64_t> buffer((size + 7) / 8 + 1);
  auto* data = reinterpret_cast<RGNDATA*>(buffer.data());
  if (size == 0 || GetRegionData(region, size, data) == 0) return {};
  return {data->Buffer, data->Buffer + data->rdh.nCount};
}

COLORREF LighterTint(COLORREF tint) {
  // Black becomes 208 and white stays 255: 240 gives 245, 100 gives 151 and is raised to 208.
  const auto lighter = [](int channel) { return std::max(208, channel + (255 - channel) / 3); };
  return RGB(lighter(GetRValue(tint)), lighter(GetGValue(tint)), lighter(GetBValue(tint)));
}

void TintRegion(TServiceBitmap& screen, HRGN region, COLORREF tint, TTintPattern pattern, POINT origin) {
  const int channels[] = {GetBValue(tint), GetGValue(tint), GetRValue(tint)};  // as in the pixels
  const bool dark = channels[0] + channels[1] + channels[2] < 384;
  std::array<std::array<uint32_t, 256>, 3> tables;
  for (size_t i = 0; i < 3; i++) {
    for (int v = 0; v < 256; v++) {
      // White (255) gives the tint itself. Black gives 255 on a dark tint, otherwise the channel
      // less 170.
      const int value = dark ? std::min(255, channels[i] + 255 - v) : std::max(0, channels[i] - 2 * (255 - v) / 3);
      tables[i][static_cast<size_t>(v)] = static_cast<uint32_t>(value) << 8 * i;
    }
  }
  // GDI may still hold drawing back; it must reach the bitmap before the pixels are read.
  GdiFlush();
  uint32_t before = 0xFFFFFF;  // most pixels are like the one before them
  uint32_t after = tables[0][255] | tables[1][255] | tables[2][255];
  const auto apply = [&](uint32_t& pixel) {
    if ((pixel & 0xFFFFFF) != before) {
      before = pixel & 0xFFFFFF;
      after = tables[0][before & 0xFF] | tables[1][before >> 8 & 0xFF] | tables[2][before >> 16];
    }
    pixel = after;
  };
  for (const RECT& rect : GetRegionRects(region)) {
    const RECT area = screen.ClipRect(rect);
    for (int y = area.top; y < area.bottom; y++) {
      uint32_t* row = screen.Bits + static_cast<size_t>(y) * static_cast<size_t>(screen.Width);
      if (pattern == tpSolid) {
        for (int x = area.left; x < area.right; x++) apply(row[x]);
        continue;
      }
      const int phase = y - origin.y - origin.x;
      for (int x = area.left; x < area.right; x++) {
        // Adding 6 keeps the remainder positive left of the origin: -1 gives 5.
        if (pattern == tpStripes ? ((x + phase) % 6 + 6) % 6 < 2 : ((x + phase) & 1) != 0) apply(row[x]);
      }
    }
  }
}
