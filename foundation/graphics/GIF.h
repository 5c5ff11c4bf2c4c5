// GIF pictures: any number of frames, each decoded when it is first shown; the current one is drawn. Animation is not
// played. The bitmap of a frame shows a transparent colour as white; GetAlpha tells where it is. Bitmaps of more than
// 256 colours are reduced when saved.
#pragma once

#include "foundation/graphics/Bitmap.h"

class TGIFImage;

class TGIFFrame {
 public:
  int Left = 0, Top = 0;
  int GetWidth() const;
  int GetHeight() const;
  TBitmap& GetBitmap();  // to look at: what was read from a file is saved as it was

 private:
  friend class TGIFImage;
  // A frame as it stands in a file; shared by copies.
  struct TGIFItem {
    std::string ImageData;  // the LZW code size and the data blocks with their end
    int Width = 0, Height = 0;
    bool Interlaced = false;
    std::vector<COLORREF> Colors;  // 2, 4, 8, ... 256 of them
    int TransparentIndex = -1;
  };
  static std::shared_ptr<TGIFItem> Read(TStream& stream, const std::vector<COLORREF>& globalColors,
                                        int transparentIndex);
  static std::shared_ptr<TGIFItem> Encode(const TBitmap& bitmap);
  std::shared_ptr<const TGIFItem> item_;  // null until read or encoded
  std::unique_ptr<TBitmap> bitmap_;       // null until needed
};

class TGIFImage : public TGraphic {
 public:
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TGIFImage>(); }
  void Assign(const TPersistent* source) override;  // a TGIFImage or a TBitmap
  void AssignTo(TPersistent& destination) const override;
  void Draw(TCanvas& canvas, const RECT& rect) override;
  bool IsEmpty() const override;
  int GetWidth() const override;
  int GetHeight() const override;
  // Damage after the first frame ends the reading with the frames that came before it.
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) override;

  int Add(const TBitmap& bitmap);  // a new frame at the end, made current; its index
  int FrameCount() const { return static_cast<int>(frames_.size()); }
  TGIFFrame& GetFrame(int index) { return *frames_[static_cast<size_t>(index)]; }
  TBitmap& GetBitmap();                   // of the current frame
  std::vector<uint8_t> GetAlpha() const;  // of its pixels, 0 or 255; empty when none is transparent
  int CurrentFrame = -1;

 private:
  TGIFFrame* Current() const;  // the first one when CurrentFrame names none; null without frames
  std::vector<std::unique_ptr<TGIFFrame>> frames_;
};
