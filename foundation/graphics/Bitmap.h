// Bitmaps of 1 to 32 bits a pixel with direct access to their rows, a canvas, and a mask for transparency.
// Copies share their pixels until one of them is about to change.
#pragma once

#include "foundation/graphics/Picture.h"

// Rows hold indices of the colour table (up to 8 bits), 16-bit words, or bytes in the order blue, green, red(, unused).
enum TPixelFormat : uint8_t { pfDevice, pf1bit, pf4bit, pf8bit, pf15bit, pf16bit, pf24bit, pf32bit };
int BitsPerPixel(TPixelFormat format);  // pfDevice is stored like pf32bit

constexpr int BytesPerScanLine(int64_t pixels, int bitsPerPixel) {
  return static_cast<int>((pixels * bitsPerPixel + 31) / 32 * 4);
}

// No picture may ask for more memory than this many pixels, whatever its header says.
constexpr int64_t MaxPicturePixels = 400'000'000;

class TBitmap : public TGraphic {
 public:
  TBitmap();
  TBitmap(int width, int height, TPixelFormat format = pfDevice);  // white
  ~TBitmap() override;

  void Assign(const TPersistent* source) override;  // shares the pixels; null empties
  std::unique_ptr<TGraphic> NewInstance() const override { return std::make_unique<TBitmap>(); }

  int GetWidth() const override;
  int GetHeight() const override;
  bool IsEmpty() const override;
  void SetSize(int width, int height);  // what is new is filled with the canvas's brush, or white
  TPixelFormat GetPixelFormat() const;
  void SetPixelFormat(TPixelFormat format);
  void SetPixelFormat24() { SetPixelFormat(pf24bit); }
  bool IsMonochrome() const { return GetPixelFormat() == pf1bit; }
  void SetMonochrome(bool value) { SetPixelFormat(value ? pf1bit : pfDevice); }

  // Row 0 is the top. Writing to the rows of a bitmap whose pixels are shared is safe: it gets its own first.
  uint8_t* GetScanLine(int row);
  const uint8_t* ReadScanLine(int row) const;
  std::vector<uint8_t*> GetScanLineList();

  // At most 256 colours for formats of up to 8 bits; empty for the others.
  std::vector<COLORREF> GetPalette() const;
  void SetPalette(const std::vector<COLORREF>& colors);

  TCanvas& GetCanvas();
  HBITMAP GetHandle();  // stays the bitmap's; may be drawn on
  HBITMAP ReleaseHandle();
  void SetHandle(HBITMAP handle);     // takes it over
  void AssignHandle(HBITMAP handle);  // takes a copy
  void Draw(TCanvas& canvas, const RECT& rect) override;
  void StretchDrawTo(TBitmap& dest);  // smoothly, onto the whole of dest

  // DefaultColor means the colour of the bottom-left pixel.
  TColor TransparentColor = DefaultColor;
  COLORREF GetTransparentColor() const;
  HBITMAP GetMaskHandle();      // monochrome: white where the transparent colour is
  void MakeMask(TColor color);  // turns this bitmap into the mask of a colour

  void LoadFromStream(TStream& stream) override;  // a BMP file
  void SaveToStream(TStream& stream) override;
  void ReadDIB(TStream& stream, int64_t size, int64_t pixelOffset = 0);  // a BMP file without its first 14 bytes
  void WriteDIB(TStream& stream);                                        // as the clipboard and resources hold them
  void LoadFromResourceName(std::string_view name);

  // A separable cubic filter; dest is a 24-bit bitmap of the wanted size.
  void ResampleTo(TBitmap& dest, bool sharpen);
  std::unique_ptr<TBitmap> ResizedCopy(int width, int height, bool sharpen);

  struct TImage;

 protected:
  void Changed() override;

 private:
  class TBitmapCanvas;
  TImage& Writable();  // the pixels, no longer shared
  void NewImage(int width, int height, TPixelFormat format);
  std::shared_ptr<TImage> image_;
  std::unique_ptr<TBitmapCanvas> canvas_;
  HBITMAP mask_ = nullptr;  // null when it must be made anew
};

// Draws source without the pixels that are white in mask; both have the same size.
void TransparentStretchBlt(HDC dest, const RECT& destRect, HDC source, const RECT& sourceRect, HBITMAP mask);
