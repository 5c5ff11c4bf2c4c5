// Fewer colours for smaller pictures, and the conversions between kinds of pictures.
#pragma once

#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/graphics/Metafile.h"
#include "foundation/graphics/PNG.h"

// The distinct colours of a bitmap as 0x00RRGGBB, sorted. Counting stops when there are more than 256.
std::vector<uint32_t> CountBitmapColors(const TBitmap& bitmap);

// Stores a bitmap of at most 256 colours with a palette of 1, 4 or 8 bits, without any loss; others are left at 24
// bits. With as8Bit, 3 to 16 colours take 8 bits too.
void CompactBitmapColors(TBitmap& bitmap, bool as8Bit = false);

// An 8-bit copy with a palette of 2^(bits + 1) entries, dithered from 64 colours on; bits 0 gives black and white.
// progress hears of every finished row.
std::unique_ptr<TBitmap> ReduceColors(const TBitmap& bitmap, int bits, const std::function<void(int)>& progress = {});

constexpr int DefaultLightening = 7;  // tenths of the way to white
TColor LightenColor(TColor color, int factor = DefaultLightening);
void LightenBitmap(TBitmap& bitmap, int factor = DefaultLightening);

// A size of 0 means the metafile's own.
void RenderMetafileToBitmap(const TMetafile& metafile, TBitmap& bitmap, SIZE size = {});
void MetafileToJPEG(const TMetafile& metafile, TJPEGImage& jpeg, SIZE size = {});
void BitmapToMetafile(TBitmap& bitmap, TMetafile& metafile);

// The part of a rendered page that holds more than paper, with a border of 5 pixels.
RECT TrimBitmapMargins(const TBitmap& bitmap, COLORREF paper);
