/*
 * Keeps pixels in device-independent sections that several bitmaps may hold through one shared
 * pointer. Reading goes straight to the shared image; what changes pixels in place goes through
 * Writable, which first replaces a shared image with a copy. Changes of size and format build a
 * new image in Convert, and Use puts it in place after taking the canvas off the old device
 * context. The canvas calls Writable before it draws, so drawing follows the same rule. GDI may
 * delay its drawing, so it is flushed before pixels are touched directly.
 */
#include "foundation/graphics/Bitmap.h"

#include "foundation/core/Errors.h"

namespace {

constexpr int64_t MaxPixels = 400'000'000, SmallPicture = 16'000'000;
constexpr int64_t PixelsPerByte = 8 * 1032;  // black and white, deflated

// The colours that a bitmap gets with a format of up to 8 bits: black and white, 16 usual ones, an even spread of 256.
std::vector<COLORREF> StandardPalette(int bits) {
  if (bits == 1) return {Black, White};
  std::vector<COLORREF> colors{0,        0x000080, 0x008000, 0x008080, 0x800000, 0x800080, 0x808000, 0x808080,
                               0xC0C0C0, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF};
  if (bits == 4) return colors;
  // A cube of six levels for each colour: i = 43 gives 1, 1, 1 and so RGB(51, 51, 51). With the 16
  // colours before and the 24 greys after, that makes 256.
  for (int i = 0; i < 216; i++) colors.push_back(RGB(i / 36 * 51, i / 6 % 6 * 51, i % 6 * 51));
  for (int i = 1; i <= 24; i++) colors.push_back(RGB(i * 10, i * 10, i * 10));
  return colors;
}

}  // namespace

// Each side is limited before the two are multiplied, so the product stays within 64 bits. Big
// pictures must also bring enough data: 20,000 by 20,000 pixels need at least 48,449 bytes.
void CheckPictureSize(int64_t width, int64_t height, int64_t dataSize) {
  if (width <= 0 || height <= 0 || width > MaxPixels || height > MaxPixels || width * height > MaxPixels)
    throw EAbort();
  if (width * height > SmallPicture && width * height / PixelsPerByte > dataSize) throw EAbort();
}

// The pixels, and the device context through which they are drawn on and copied.
struct TBitmap::TImage {
  // A width or height of 0 or less makes an empty image without a handle that still remembers its
  // format.
  TImage(int width, int height, TPixelFormat format, const std::vector<COLORREF>& palette = {}) : Format(format) {
    if (width <= 0 || height <= 0) return;
    if (int64_t{width} * height > MaxPixels) throw EAbort();
    Width = width;
    Height = height;
    Stride = BytesPerScanLine(width, BitsPerPixel(format));
    // Laid out like BITMAPINFO, but with room for 256 colours behind the header.
    struct {
      BITMAPINFOHEADER Header;
      uint32_t Tail[256] = {};  // masks or colours
    } info;
    info.Header.biWidth = width;
    // A negative height puts the top row first in memory, which Row relies on.
    info.Header.biHeight = -height;
    info.Header.biBitCount = static_cast<WORD>(BitsPerPixel(format));
    if (format == pf16bit) {
      info.Header.biCompression = BI_BITFIELDS;
      info.Tail[0] = 0xF800, info.Tail[1] = 0x07E0, info.Tail[2] = 0x001F;
    } else if (info.Header.biBitCount <= 8) {
      Palette = palette.empty() ? StandardPalette(info.Header.biBitCount) : palette;
      // More colours than the format can index would be lost or, beyond 256, overrun the table.
      Palette.resize(std::min(Palette.size(), size_t{1} << info.Header.biBitCount));
      std::transform(Palette.begin(), Palette.end(), info.Tail, SwapRedBlue);
    }
    void* bits = nullptr;
    // Gives two ways to the same pixels: a handle for GDI and an address for direct access.
    Handle = CreateDIBSection(nullptr, reinterpret_cast<const BITMAPINFO*>(&info), DIB_RGB_COLORS, &bits);
    if (!Handle) throw EAbort();
    Bits = static_cast<uint8_t*>(bits);
  }
  ~TImage() {
    // The context goes first, since a bitmap cannot be deleted while it is selected into one.
    FreeContext();
    if (Handle) DeleteObject(Handle);
  }
  TImage(const TImage&) = delete;
  TImage& operator=(const TImage&) = delete;

  // Made on first use and kept until FreeContext. An empty image has none and gives null.
  HDC GetContext() {
    if (!context_ && Handle) {
      context_ = CreateCompatibleDC(nullptr);
      oldBitmap_ = SelectObject(context_, Handle);
    }
    return context_;
  }
  void FreeContext() {
    if (!context_) return;
    SelectObject(context_, oldBitmap_);
    DeleteDC(context_);
    context_ = nullptr;
  }
  // The row isn't checked: it must be from 0 to Height - 1, and the image must not be empty.
  uint8_t* Row(int row) const { return Bits + static_cast<size_t>(row) * static_cast<size_t>(Stride); }

  const TPixelFormat Format;
  int Width = 0, Height = 0, Stride = 0;
  std::vector<COLORREF> Palette;
  HBITMAP Handle = nullptr;  // null for an empty bitmap
  uint8_t* Bits = nullptr;

 private:
  HDC context_ = nullptr;
  HGDIOBJ oldBitmap_ = nullptr;
};

class TBitmap::TBitmapCanvas : public TCanvas {
 public:
  explicit TBitmapCanvas(TBitmap& bitmap) : bitmap_(bitmap) {}

 protected:
  // If the pixels are shared, Writable swaps the image and takes away the canvas's context; the
  // canvas then asks CreateHandle for one on the new pixels.
  void Changing() override {
    bitmap_.Writable();
    TCanvas::Changing();
  }
  void Changed() override {
    bitmap_.Changed();
    TCanvas::Changed();
  }
  void CreateHandle() override { SetHandle(bitmap_.Writable().GetContext()); }

 private:
  TBitmap& bitmap_;
};

// --- Construction and sharing

TBitmap::TBitmap() : image_(std::make_shared<TImage>(0, 0, pfDevice)) {}
// Starts empty in the wanted format; growing from there lets Convert paint the whole area white.
TBitmap::TBitmap(int width, int height, TPixelFormat format) : image_(std::make_shared<TImage>(0, 0, format)) {
  SetSize(width, height);
}
TBitmap::~TBitmap() = default;

// The canvas must let go first: dropping the last reference to the old image deletes the context
// it draws on.
void TBitmap::Use(std::shared_ptr<TImage> image) {
  if (canvas_) canvas_->SetHandle(nullptr);
  image_ = std::move(image);
}

void TBitmap::Assign(const TPersistent* source) {
  if (!source) {
    // Emptying keeps the pixel format for a later SetSize.
    Use(std::make_shared<TImage>(0, 0, image_->Format));
  } else if (auto* bitmap = dynamic_cast<const TBitmap*>(source)) {
    // No pixels are copied here; whichever bitmap changes first makes its own copy in Writable.
    Use(bitmap->image_);
    TransparentColor = bitmap->TransparentColor;
  } else {
    TPersistent::Assign(source);
    return;
  }
  Changed();
}

// The reference holds until the next Use. After b.Assign(&a) the count is 2; the first to write
// gets a copy and leaves the other as sole owner.
TBitmap::TImage& TBitmap::Writable() {
  if (image_.use_count() > 1) Use(Convert(GetWidth(), GetHeight(), image_->Format, image_->Palette));
  return *image_;
}

// A new image with this one's pixels in its top left corner.
std::shared_ptr<TBitmap::TImage> TBitmap::Convert(int width, int height, TPixelFormat format,
                                                  const std::vector<COLORREF>& palette) {
  auto image = std::make_shared<TImage>(width, height, format, palette);
  const int columns = std::min(image->Width, GetWidth()), rows = std::min(image->Height, GetHeight());
  // Takes the palette from the new image, not the parameter, which may be empty or too long.
  TRowPacker packer(format, image->Palette);
  // Wide enough for either image: the background fills the new width, GetRow unpacks the old one
  // whole.
  std::vector<uint32_t> row(static_cast<size_t>(std::max(image->Width, GetWidth())));
  // If either side grows, the whole new image is painted first and the old pixels are laid over
  // it.
  if (columns < image->Width || rows < image->Height) {
    const COLORREF background = canvas_ ? ColorToRGB(canvas_->Brush.GetColor()) : White;
    std::fill(row.begin(), row.end(), SwapRedBlue(background));
    for (int y = 0; y < image->Height; y++) packer.Pack(row.data(), image->Width, image->Row(y));
  }
  GdiFlush();
  // Formats below 8 bits are left out because a row may end inside a byte: 3 black and white
  // pixels would count as 3 / 8 = 0 bytes. With a different palette the same index would mean
  // another colour.
  const bool sameBytes = format == image_->Format && format >= pf8bit && image->Palette == image_->Palette;
  for (int y = 0; y < rows; y++) {
    if (sameBytes) {
      std::memcpy(image->Row(y), image_->Row(y), static_cast<size_t>(columns * BitsPerPixel(format) / 8));
    } else {
      GetRow(y, row.data());
      packer.Pack(row.data(), columns, image->Row(y));
    }
  }
  return image;
}

void TBitmap::Changed() { TGraphic::Changed(); }

// --- Size and format

int TBitmap::GetWidth() const { return image_->Width; }
int TBitmap::GetHeight() const { return image_->Height; }
bool TBitmap::IsEmpty() const { return !image_->Handle; }
TPixelFormat TBitmap::GetPixelFormat() const { return image_->Format; }
const std::vector<COLORREF>& TBitmap::GetPalette() const { return image_->Palette; }

void TBitmap::SetSize(int width, int height) {
  if (width == GetWidth() && height == GetHeight()) return;
  Use(Convert(width, height, image_->Format, image_->Palette));
  Changed();
}

void TBitmap::SetPixelFormat(TPixelFormat format, const std::vector<COLORREF>& palette) {
  if (format == image_->Format && palette.empty()) return;
  // The old palette stays if it fits: 16 colours survive a change to 8 bits, but 256 don't fit
  // into 4 bits, and the empty palette passed on then brings the standard colours.
  const bool keepsPalette = palette.empty() && image_->Palette.size() <= size_t{1} << BitsPerPixel(format);
  Use(Convert(GetWidth(), GetHeight(), format, keepsPalette ? image_->Palette : palette));
  Changed();
}

void TBitmap::SetPalette(const std::vector<COLORREF>& colors) {
  if (IsEmpty() || BitsPerPixel(image_->Format) > 8 || colors == image_->Palette) return;
  // The colour table belongs to the image, so a shared one would change the colours of other
  // bitmaps too.
  TImage& image = Writable();
  image.Palette = colors;
  image.Palette.resize(std::min(colors.size(), size_t{1} << BitsPerPixel(image.Format)));
  std::array<RGBQUAD, 256> entries;
  for (size_t i = 0; i < image.Palette.size(); i++) {
    entries[i] = {GetBValue(image.Palette[i]), GetGValue(image.Palette[i]), GetRValue(image.Palette[i]), 0};
  }
  // GDI changes the table of the section selected into a context, which is why one is needed here.
  SetDIBColorTable(image.GetContext(), 0, static_cast<UINT>(entries.size()), entries.data());
  Changed();
}

// --- Pixels

uint8_t* TBitmap::GetScanLine(int row) {
  GdiFlush();
  return Writable().Row(row);
}

const uint8_t* TBitmap::ReadScanLine(int row) const {
  GdiFlush();
  return image_->Row(row);
}

// The first call separates shared pixels, so the pointers all lead into the same image.
std::vector<uint8_t*> TBitmap::GetScanLineList() {
  std::vector<uint8_t*> rows(static_cast<size_t>(GetHeight()));
  for (int y = 0; y < GetHeight(); y++) rows[static_cast<size_t>(y)] = GetScanLine(y);
  return rows;
}

// rgb must have room for a whole row, GetWidth() values.
void TBitmap::GetRow(int row, uint32_t* rgb) const {
  UnpackRow(image_->Format, image_->Palette, ReadScanLine(row), image_->Width, rgb);
}

// --- Drawing

TCanvas& TBitmap::GetCanvas() {
  if (!canvas_) canvas_ = std::make_unique<TBitmapCanvas>(*this);
  return *canvas_;
}

// A bitmap can be selected into one context at a time, so the bitmap's own is given up for the
// caller's use. The canvas gets a new one when it next draws.
HBITMAP TBitmap::GetHandle() {
  TImage& image = Writable();
  if (canvas_) canvas_->SetHandle(nullptr);
  image.FreeContext();
  return image.Handle;
}

HBITMAP TBitmap::ReleaseHandle() {
  const HBITMAP handle = GetHandle();
  // GetHandle has made the image unshared, so no other bitmap loses its handle. Cleared here, it
  // escapes the image's destructor and belongs to the caller.
  image_->Handle = nullptr;
  Assign(nullptr);
  return handle;
}

void TBitmap::AssignHandle(HBITMAP handle) {
  BITMAP source;
  if (!handle || GetObjectW(handle, sizeof source, &source) == 0) {
    Assign(nullptr);
    return;
  }
  // A nonzero bmBits marks a section with its own pixels, which becomes 32 bits deep unless it has
  // 1 or 24; a device bitmap takes the device format.
  const TPixelFormat format = source.bmBitsPixel == 1    ? pf1bit
                              : source.bmBitsPixel == 24 ? pf24bit
                              : source.bmBits            ? pf32bit
                                                         : pfDevice;
  auto image = std::make_shared<TImage>(source.bmWidth, std::abs(source.bmHeight), format);
  const HDC dc = CreateCompatibleDC(nullptr);
  const HGDIOBJ old = SelectObject(dc, handle);
  BitBlt(image->GetContext(), 0, 0, image->Width, image->Height, dc, 0, 0, SRCCOPY);
  // Takes the caller's bitmap out of the context again, so that it can be selected elsewhere or
  // deleted.
  SelectObject(dc, old);
  DeleteDC(dc);
  Use(std::move(image));
  Changed();
}

void TBitmap::SetHandle(HBITMAP handle) {
  // Its own handle is already in place; going on would replace the image and then delete a handle
  // that is no longer its to delete.
  if (handle && handle == image_->Handle) return;
  AssignHandle(handle);
  if (handle) DeleteObject(handle);
}

void TBitmap::Draw(TCanvas& canvas, const RECT& rect) {
  if (IsEmpty()) return;
  if (transparent_) {
    DrawWithout(GetTransparentColor(), canvas.GetHandle(), rect, {0, 0, GetWidth(), GetHeight()});
    return;
  }
  const HDC dc = canvas.GetHandle();
  // HALFTONE averages pixels when shrinking; black and white pictures drop lines instead.
  const int oldMode = SetStretchBltMode(dc, IsMonochrome() ? COLORONCOLOR : HALFTONE);
  StretchBlt(dc, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, image_->GetContext(), 0, 0,
             GetWidth(), GetHeight(), SRCCOPY);
  SetStretchBltMode(dc, oldMode);
}

void TBitmap::StretchDrawTo(TBitmap& dest) {
  dest.GetCanvas().StretchDraw({0, 0, dest.GetWidth(), dest.GetHeight()}, this);
}

COLORREF TBitmap::GetTransparentColor() const {
  if (TransparentColor != DefaultColor) return ColorToRGB(TransparentColor);
  if (IsEmpty() || IsMonochrome()) return White;
  uint32_t corner = 0;
  // A width of 1 unpacks just the first pixel of the bottom row.
  UnpackRow(image_->Format, image_->Palette, ReadScanLine(GetHeight() - 1), 1, &corner);
  return SwapRedBlue(corner);
}

void TBitmap::DrawWithout(COLORREF color, HDC dc, const RECT& dest, const RECT& source) const {
  if (IsEmpty()) return;
  TImage opaque(GetWidth(), GetHeight(), pf32bit);
  std::vector<uint32_t> row(static_cast<size_t>(GetWidth()));
  for (int y = 0; y < GetHeight(); y++) {
    GetRow(y, row.data());
    // Rows have red in the high byte, a COLORREF in the low one, hence the swap. A match becomes
    // 0, alpha included; 0x123456 otherwise becomes 0xFF123456, fully opaque.
    for (uint32_t& pixel : row) pixel = pixel == SwapRedBlue(color) ? 0 : pixel | 0xFF000000;
    std::memcpy(opaque.Row(y), row.data(), row.size() * 4);
  }
  AlphaBlend(dc, dest.left, dest.top, dest.right - dest.left, dest.bottom - dest.top, opaque.GetContext(), source.left,
             source.top, source.right - source.left, source.bottom - source.top, {});
}

void TBitmap::LoadFromResourceName(std::string_view name) {
  TResourceStream stream(name, "bitmap");
  LoadFromStream(stream);
}
