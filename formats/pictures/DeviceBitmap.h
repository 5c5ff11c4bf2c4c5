// Bitmaps as the memory of old Windows held them, and as files of its time do: without colours of their own.
#pragma once

#include <string>
#include <string_view>

struct TDeviceBitmap {
  int Width = 0, Height = 0;
  int RowBytes = 0;
  int Planes = 1, Bits = 1;  // of each pixel in a plane
};
std::string DeviceBitmapToPng(const TDeviceBitmap& bitmap, std::string_view rows);  // empty when it can't be read
