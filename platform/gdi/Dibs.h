// Device-independent bitmaps as they stand in files, metafiles and callers' memory.
#pragma once

#include <optional>

#include "platform/gdi/Context.h"

struct Dib {
  Pixels pixels;
  std::vector<uint8_t> unpacked;  // what the pixels point to, when they were packed or began at an odd address
};

// Reads a header with its masks or colours, and looks at the pixels that belong to it. Nothing when they don't fit into
// the sizes given or are of an unknown kind. The pixels are those of `bits`, not a copy, and only read.
std::optional<Dib> ReadDib(const void* info, size_t infoSize, const void* bits, size_t bitsSize, UINT usage,
                           const Palette* palette);

// The bytes of a header with all that follows it before the pixels.
size_t DibInfoSize(const BITMAPINFOHEADER& header, UINT usage);

// Draws part of a bitmap; negative sizes mirror it. `bottomUp`: the part is measured from the bottom row.
void DrawDib(HDC dc, const QRect& to, const Dib& dib, const QRect& from, bool bottomUp, DWORD operation);
