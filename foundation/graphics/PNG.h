// PNG pictures: every colour type, depth and interlacing is read into a bitmap, which shows what is transparent on
// white. How much each pixel covers is kept beside it, for drawing and saving. Written are palette images for bitmaps
// of up to 8 bits, and RGB or RGBA for all others.
#pragma once

#include "foundation/graphics/Bitmap.h"

class TPNGImage : public TBitmap {
 public:
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TPNGImage>(); }
  void Assign(const TPersistent* source) override;  // also with the transparency of a GIF picture
  void Draw(TCanvas& canvas, const RECT& rect) override;
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) override;  // a bitmap of another format than 1, 4 and 8 bits is left at 24 bits

  // Values from 0 for what can't be seen to 255, row by row; empty when everything covers what lies under it.
  const std::vector<uint8_t>& GetAlpha() const { return alpha_; }
  void SetAlpha(std::vector<uint8_t> alpha);

 protected:
  void Changed() override;

 private:
  TBitmap& Layer();
  std::vector<uint8_t> alpha_;
  std::unique_ptr<TBitmap> layer_;  // to be drawn: 32 bits, the colours without the white; null until needed
};
