// PNG pictures: every colour type, depth and interlacing is read into a bitmap, with transparency laid over white.
// Written are palette images for bitmaps of up to 8 bits and RGB for all others.
#pragma once

#include "foundation/graphics/Bitmap.h"

class TPNGImage : public TBitmap {
 public:
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TPNGImage>(); }
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) override;  // a bitmap of another format than 1, 4 and 8 bits is left at 24 bits
};
