// JPEG pictures: the file's bytes are kept as they were read and decoded when the pixels are first needed; a picture
// made from a bitmap is encoded when it is saved. Copies share the bytes.
#pragma once

#include "foundation/graphics/Bitmap.h"

class TJPEGImage : public TGraphic {
 public:
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TJPEGImage>(); }
  void Assign(const TPersistent* source) override;  // a TJPEGImage or a TBitmap
  void AssignTo(TPersistent& destination) const override;
  void Draw(TCanvas& canvas, const RECT& rect) override;
  bool IsEmpty() const override;
  int GetWidth() const override;
  int GetHeight() const override;
  void LoadFromStream(TStream& stream) override;  // reads the header only
  void SaveToStream(TStream& stream) override;
  void TurnUpright();          // as the camera has noted that the picture wants to be seen
  TBitmap& GetBitmap() const;  // grey pictures have 8 bits and a grey palette, all others 24

 private:
  struct TJPEGData {
    std::string Bytes;
    int Width = 0, Height = 0;
    bool IsCommon = false;  // of a kind that every program can show
  };
  void Compress();
  std::shared_ptr<const TJPEGData> data_;    // null until loaded or compressed
  mutable std::unique_ptr<TBitmap> bitmap_;  // null until needed
};

// The bytes of a file, but nobody turns the picture as the camera has noted it.
std::string WithoutOrientation(std::string_view file);
