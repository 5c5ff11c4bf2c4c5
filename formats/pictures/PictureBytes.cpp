/*
 * Converts pixel rows and DIBs to PNG, reads and writes the density that PNG and JPEG files carry,
 * and edits the picture that a shape holds. PixelsToPng builds a DIB in memory and leaves the
 * encoding to DibToPng. The edits share one path: TakePixels decodes the picture and unloads it,
 * the edit makes a new bitmap, and StorePixels encodes that by the graphic's kind, so a JPEG stays
 * one and other kinds become PNG. When an edit returns early, nothing is stored.
 */
#include "formats/pictures/PictureBytes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "document/model/Shapes.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/graphics/PNG.h"
#include "foundation/graphics/TurnedBitmap.h"
#include "foundation/streams/Streams.h"

TPictureKind KindOfPicture(std::string_view bytes) {
  return bytes.starts_with("\x89PNG") ? pkPng : bytes.starts_with("\xFF\xD8") ? pkJpeg : pkNone;
}

std::string ToPng(const TGraphic& graphic) {
  TPNGImage png;
  png.Assign(&graphic);
  TMemoryStream stream;
  png.SaveToStream(stream);
  return std::string(stream.Bytes());
}

std::string DibToPng(std::string_view bytes) {
  try {
    TCustomMemoryStream dib(bytes.data(), std::ssize(bytes));
    TPNGImage picture;
    picture.ReadDIB(dib, dib.Size());
    TMemoryStream png;
    picture.SaveToStream(png);
    return std::string(png.Bytes());
  } catch (const std::exception&) {
    return std::string(bytes);
  }
}

std::string PixelsToPng(const TPixelRows& pixels, std::string_view bytes) {
  constexpr int largest = 1 << 15;
  // These names bind by position, so they must follow the order of the fields in TPixelRows.
  const auto& [width, height, bits, rowBytes, colors] = pixels;
  if (width <= 0 || height <= 0 || width > largest || height > largest) return "";
  const auto used = static_cast<size_t>((width * bits + 7) / 8);
  // Dividing instead of multiplying can't overflow, and rowBytes isn't 0 here, as used is at least
  // 1 for positive Bits.
  if (rowBytes < used || bytes.size() / rowBytes < static_cast<size_t>(height)) return "";
  std::string dib;
  const auto add = [&](uint32_t value, int size) {
    for (int i = 0; i < size; i++) dib += static_cast<char>(value >> 8 * i);
  };
  for (const int value : {40, width, height}) add(static_cast<uint32_t>(value), 4);
  add(1, 2);
  add(static_cast<uint32_t>(bits), 2);
  // The rest of the 40-byte header: no compression, and zero colors used, which means a full
  // table.
  dib.append(24, '\0');
  // So 1 << bits entries have to follow; those that Colors lacks are black. Low byte first,
  // 0xRRGGBB becomes blue, green, red, 0.
  for (size_t i = 0; bits <= 8 && i < size_t{1} << bits; i++) add(i < colors.size() ? colors[i] : 0, 4);
  for (auto row = static_cast<size_t>(height); row-- > 0;) {  // the last one first
    dib += bytes.substr(row * rowBytes, used);
    dib.append((4 - used % 4) % 4, '\0');
  }
  const std::string png = DibToPng(dib);
  return KindOfPicture(png) == pkPng ? png : "";
}

double PixelsPerInch(std::string_view bytes) {
  const auto number = [&](size_t at, size_t size) {
    uint32_t value = 0;
    for (const char c : bytes.substr(std::min(at, bytes.size()), size)) value = value << 8 | static_cast<uint8_t>(c);
    return value;
  };
  double density = 0;
  if (KindOfPicture(bytes) == pkPng) {
    const size_t at = bytes.substr(0, 4096).find("pHYs");
    // Byte 12 from the name is the unit, 1 for the meter: 3780 pixels a meter give 96 to the inch.
    if (at != std::string_view::npos && number(at + 12, 1) == 1) density = number(at + 4, 4) * 0.0254;
  } else if (KindOfPicture(bytes) == pkJpeg && bytes.substr(6, 4) == "JFIF") {
    density = number(14, 2) * (number(13, 1) == 1 ? 1 : number(13, 1) == 2 ? 2.54 : 0);
  }
  constexpr double least = 10;  // "1 to the inch" is what some write who don't know
  return density >= least ? density : 96;
}

std::string WithPixelsPerInch(std::string_view bytes, double density) {
  const auto number = [](double value, int size) {
    std::string text;
    for (int i = size; i-- > 0;) text += static_cast<char>(static_cast<uint32_t>(std::lround(value)) >> 8 * i);
    return text;
  };
  std::string written(bytes);
  if (KindOfPicture(bytes) == pkPng) {
    constexpr size_t chunkFrame = 12, headerEnd = 33;
    const size_t old = bytes.substr(0, 4096).find("pHYs");
    // The old chunk goes whole, from its length 4 bytes before the name: 9 bytes of data and 12
    // around them.
    if (old != std::string_view::npos) written.erase(old - 4, 9 + chunkFrame);
    const std::string chunk = "pHYs" + number(density / 0.0254, 4) + number(density / 0.0254, 4) + '\1';
    // The new one goes right behind the header chunk, as it must stand before the pixels. Its
    // checksum covers name and data but not the length.
    written.insert(std::min(headerEnd, written.size()),
                   number(9, 4) + chunk + number(UpdateCRC32(0, chunk.data(), chunk.size()), 4));
  } else if (KindOfPicture(bytes) == pkJpeg) {
    // The explicit length is needed because the text has zeros inside. After this, the unit and
    // both densities lie at 13 to 17 in either case.
    if (bytes.substr(6, 4) != "JFIF") written.insert(2, std::string("\xFF\xE0\0\x10JFIF\0\1\1\0\0\0\0\0\0\0", 18));
    written.replace(13, 5, '\1' + number(density, 2) + number(density, 2));
  }
  return written;
}

namespace {

// The pixels of a shape's picture; a metafile becomes some.
std::unique_ptr<TBitmap> TakePixels(TShape& shape) {
  constexpr int32_t sharper = 3;  // than the screen
  TShapeProps& props = shape.Props;
  const int32_t width = props.NaturalWidth, height = props.NaturalHeight;
  // A metafile's natural size is tripled just while its pixels are made, and put back below.
  if (shape.Graphic->Kind == pkMetafile) {
    props.NaturalWidth *= sharper;
    props.NaturalHeight *= sharper;
  }
  std::unique_ptr<TBitmap> pixels = shape.Graphic->GetBitmap();
  shape.Graphic->Unload();
  props.NaturalWidth = width;
  props.NaturalHeight = height;
  return pixels;
}

void StorePixels(TDocGraphic& graphic, const TBitmap& pixels) {
  if (graphic.Kind == pkJpeg) {
    TJPEGImage jpeg;
    jpeg.Assign(&pixels);
    TMemoryStream stream;
    jpeg.SaveToStream(stream);
    return graphic.StoreData(stream.Bytes());
  }
  graphic.Kind = pkPng;
  graphic.IsWindowsMetafile = false;
  graphic.StoreData(ToPng(pixels));
}

}  // namespace

void CropPicture(TShape& shape, const TCrop& crop) {
  TShapeProps& props = shape.Props;
  const std::unique_ptr<TBitmap> whole = TakePixels(shape);
  const auto share = [](double cut, int side) {
    return static_cast<int>(std::lround(std::clamp(cut, 0.0, 1.0) * side));
  };
  // With 400 pixels, Left 0.25 and Right 0.1 keep columns 100 to 359.
  const int left = share(crop.Left, whole->GetWidth()),
            right = whole->GetWidth() - share(crop.Right, whole->GetWidth());
  const int top = share(crop.Top, whole->GetHeight()),
            bottom = whole->GetHeight() - share(crop.Bottom, whole->GetHeight());
  if (left >= right || top >= bottom || (right - left == whole->GetWidth() && bottom - top == whole->GetHeight()))
    return;
  TBitmap seen(right - left, bottom - top, pf24bit);
  for (int row = 0; row < seen.GetHeight(); row++) {
    // The offsets count 3 bytes a pixel, so the decoded bitmap must have 24 bits.
    std::copy_n(whole->ReadScanLine(top + row) + 3 * left, 3 * seen.GetWidth(), seen.GetScanLine(row));
  }
  props.NaturalWidth = std::max(1, MulDiv(props.NaturalWidth, seen.GetWidth(), whole->GetWidth()));
  props.NaturalHeight = std::max(1, MulDiv(props.NaturalHeight, seen.GetHeight(), whole->GetHeight()));
  StorePixels(*shape.Graphic, seen);
}

void TurnPicture(TShape& shape, int orientation) {
  if (orientation == 1) return;
  const std::unique_ptr<TBitmap> lying = TakePixels(shape);
  if (lying->IsEmpty()) return;
  StorePixels(*shape.Graphic, *TurnedBitmap(*lying, orientation));
  if (!SwapsSides(orientation)) return;
  TShapeProps& props = shape.Props;
  std::swap(props.NaturalWidth, props.NaturalHeight);
  std::swap(props.ScaleX, props.ScaleY);
  // Has to come after the swap, to follow the new ScaleX.
  props.UniformScaleValue = props.ScaleX;
}

void LightenPicture(TShape& shape, double contrast, double light) {
  const std::unique_ptr<TBitmap> picture = TakePixels(shape);
  if (picture->IsEmpty()) return;
  // Values are looked up here, not computed again for each pixel. Contrast 0.5 and light 0.25 take
  // 0 to 128 and leave 255 at 255.
  std::array<uint8_t, 256> lighter;
  for (int i = 0; i < 256; i++)
    lighter[static_cast<size_t>(i)] =
        static_cast<uint8_t>(std::lround(std::clamp((i / 255.0 - 0.5) * contrast + 0.5 + light, 0.0, 1.0) * 255));
  const std::unique_ptr<TBitmap> pixels = TurnedBitmap(*picture, 1);
  for (uint8_t* row : pixels->GetScanLineList()) {
    for (int i = 0; i < 3 * pixels->GetWidth(); i++) row[i] = lighter[row[i]];
  }
  StorePixels(*shape.Graphic, *pixels);
}
