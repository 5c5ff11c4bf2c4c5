// Bitmaps of 1 to 32 bits a pixel with direct access to their rows, and a canvas to draw on.
// Copies share their pixels until one of them is about to change.
#pragma once

#include "foundation/graphics/Picture.h"
#include "foundation/graphics/Pixels.h"

constexpr int BytesPerScanLine(int64_t pixels, int bitsPerPixel) {
  return static_cast<int>((pixels * bitsPerPixel + 31) / 32 * 4);
}

// Raises EAbort for a size without pixels, for one beyond all reason, and for a big one that dataSize bytes of a file
// cannot fill however well they are packed: no header may cost more memory than its file is worth.
void CheckPictureSize(int64_t width, int64_t height, int64_t dataSize);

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
  // Pixels take the nearest colour of a palette (the usual colours when none is given).
  void SetPixelFormat(TPixelFormat format, const std::vector<COLORREF>& palette = {});
  void SetPixelFormat24() { SetPixelFormat(pf24bit); }
  bool IsMonochrome() const { return GetPixelFormat() == pf1bit; }
  void SetMonochrome(bool value) { SetPixelFormat(value ? pf1bit : pfDevice); }

  // Row 0 is the top. Writing to the rows of a bitmap whose pixels are shared is safe: it gets its own first.
  uint8_t* GetScanLine(int row);
  std::vector<uint8_t*> GetScanLineList();
  const uint8_t* ReadScanLine(int row) const;
  void GetRow(int row, uint32_t* rgb) const;  // as 0x00RRGGBB, whatever the format

  // At most 256 colours for formats of up to 8 bits; none for the others. Pixels keep their index when it changes.
  const std::vector<COLORREF>& GetPalette() const;
  void SetPalette(const std::vector<COLORREF>& colors);

  TCanvas& GetCanvas();
  HBITMAP GetHandle();  // stays the bitmap's; may be drawn on
  HBITMAP ReleaseHandle();
  void SetHandle(HBITMAP handle);     // takes it over
  void AssignHandle(HBITMAP handle);  // takes a copy
  void Draw(TCanvas& canvas, const RECT& rect) override;
  void StretchDrawTo(TBitmap& dest);  // smoothly, onto the whole of dest

  // DefaultColor means the colour of the bottom-left pixel. It is left out in drawing when the bitmap is transparent.
  TColor TransparentColor = DefaultColor;
  COLORREF GetTransparentColor() const;
  // Stretches a part of the bitmap onto a device context and leaves out the pixels of one colour.
  void DrawWithout(COLORREF color, HDC dc, const RECT& dest, const RECT& source) const;

  void LoadFromStream(TStream& stream) override;  // a BMP file
  void SaveToStream(TStream& stream) override;
  // The same without the file's first 14 bytes, as the clipboard holds it.
  void ReadDIB(TStream& stream, int64_t size, int64_t pixelOffset = 0);
  void WriteDIB(TStream& stream);
  void LoadFromResourceName(std::string_view name);

  // A separable cubic filter; dest is a 24-bit bitmap of the wanted size.
  void ResampleTo(TBitmap& dest, bool sharpen);
  std::unique_ptr<TBitmap> ResizedCopy(int width, int height, bool sharpen);

 protected:
  void Changed() override;

 private:
  struct TImage;
  class TBitmapCanvas;
  TImage& Writable();  // the pixels, no longer shared
  void Use(std::shared_ptr<TImage> image);
  std::shared_ptr<TImage> Convert(int width, int height, TPixelFormat format, const std::vector<COLORREF>& palette);
  std::shared_ptr<TImage> image_;
  std::unique_ptr<TBitmapCanvas> canvas_;
};
