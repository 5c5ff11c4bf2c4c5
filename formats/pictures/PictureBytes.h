// The bytes of pictures, for readers and writers, which decode one only where they have to.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "document/model/Pictures.h"

TPictureKind KindOfPicture(std::string_view bytes);  // PNG or JPEG, by the first bytes; else pkNone
std::string ToPng(const TGraphic& graphic);
std::string DibToPng(std::string_view bytes);  // bytes that are no bitmap stay as they are
// Pixels as they lie in memory: from the top, and in each byte from the left.
struct TPixelRows {
  int Width = 0, Height = 0, Bits = 1;
  size_t RowBytes = 0;
  std::vector<uint32_t> Colors;  // 0xRRGGBB, of up to eight bits; pixels of 24 are blue, green, red
};
std::string PixelsToPng(const TPixelRows& pixels, std::string_view bytes);  // empty when that is no picture
double PixelsPerInch(std::string_view bytes);                               // as the file says; 96 when it doesn't
std::string WithPixelsPerInch(std::string_view bytes, double density);      // of a PNG or JPEG; others stay as they are
// Gives a shape the picture of a file that the user inserts: as large as the file says, and keeping its proportions.
bool SetInsertedPicture(TShape& shape, std::string_view bytes);

// What an author has cut off a picture, as shares of its width and height.
struct TCrop {
  double Left = 0, Top = 0, Right = 0, Bottom = 0;
  bool Any() const { return Left > 0 || Top > 0 || Right > 0 || Bottom > 0; }
};
// Leaves of a shape's picture, and of its natural size, what is to be seen. Nothing happens to one that can't be read.
void CropPicture(TShape& shape, const TCrop& crop);
// Turns a shape's picture, and its size, in one of the ways of TurnedBitmap.h.
void TurnPicture(TShape& shape, int orientation);
// Less contrast, and more light, as shares of the whole: for a picture that text stands on.
void LightenPicture(TShape& shape, double contrast, double light);
