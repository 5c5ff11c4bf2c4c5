/*
 * Turns packed, upside-down or foreign pixel memory into Pixels views, and copies between such
 * views and bitmap objects. ReadDib is the centre: it checks a header, unpacks RLE data and builds
 * a view through Layout. CreateDIBSection and SetDIBits rest on it, while GetDIBits uses Layout
 * directly to write into the caller's buffer. Rows stored bottom first get a negative stride, so
 * the copying loops count from the top. Between different formats a row travels as 32-bit values,
 * by Read on one side and Write on the other. IsSane comes before Layout, since it bounds the
 * sizes multiplied there.
 */
#include "platform/gdi/Dibs.h"

#include <climits>
#include <cstring>

#include "platform/gdi/Context.h"

namespace {

// Passed when the caller can't tell a size: as the largest value it gets through the comparisons
// with what a header needs. For packed pixels ReadDib takes biSizeImage instead.
constexpr size_t unknownSize = SIZE_MAX;

// Packed rows (BI_RLE8 and BI_RLE4), the bottom one first, as one index a byte.
std::vector<uint8_t> Unpack(const uint8_t* bytes, size_t size, int width, int height, bool nibbles) {
  // Starts as zeros, so pixels that the data jumps over or doesn't reach have index 0.
  std::vector<uint8_t> indexes(static_cast<size_t>(width) * static_cast<size_t>(height));
  int x = 0, y = 0;
  // Drops what falls outside the picture but still moves on, so a run too long for its row can't
  // spill into the next one.
  auto put = [&](int index) {
    if (x < width && y < height)
      indexes[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)] =
          static_cast<uint8_t>(index);
    ++x;
  };
  size_t at = 0;
  // `at` can end one past `size` when the padding of a last odd stretch is missing. `at < size`
  // goes first because the unsigned difference would wrap.
  while (y < height && at < size && size - at >= 2) {
    int count = bytes[at], value = bytes[at + 1];
    at += 2;
    if (count) {
      // In the nibble form the halves of the byte take turns, the high one first: 5 times 0x12
      // gives 1, 2, 1, 2, 1.
      for (int i = 0; i < count; ++i) put(!nibbles ? value : i & 1 ? value & 15 : value >> 4);
    } else if (value == 0) {
      x = 0, ++y;
    } else if (value == 1) {
      break;
    } else if (value == 2) {
      if (size - at < 2) break;
      // A jump to the right and up. `y` may pass the top here, which ends the loop.
      x += bytes[at];
      y += bytes[at + 1];
      at += 2;
    } else {
      // A stretch of `value` separate pixels, padded to an even number of bytes: 5 nibbles fill 3
      // bytes, and `at` moves on by 4.
      size_t length = nibbles ? static_cast<size_t>(value + 1) / 2 : static_cast<size_t>(value);
      if (size - at < length) break;
      for (int i = 0; i < value; ++i)
        put(!nibbles ? bytes[at + static_cast<size_t>(i)]
            : i & 1  ? bytes[at + static_cast<size_t>(i) / 2] & 15
                     : bytes[at + static_cast<size_t>(i) / 2] >> 4);
      at += (length + 1) & ~size_t{1};
    }
  }
  return indexes;
}

bool IsKnownDepth(int depth) {
  return depth == 1 || depth == 4 || depth == 8 || depth == 16 || depth == 24 || depth == 32;
}

// Looks at memory in the layout of a header, which must be a known one without packing.
Pixels Layout(const BITMAPINFOHEADER& header, const uint32_t* masks, void* bits) {
  Pixels pixels;
  pixels.width = header.biWidth;
  pixels.height = std::abs(header.biHeight);
  pixels.depth = header.biBitCount;
  pixels.stride = RowBytes(pixels.width, pixels.depth);
  pixels.top = static_cast<uint8_t*>(bits);
  // Bottom row first: the view starts at the last row in memory and steps backwards. With 4 rows
  // of 12 bytes, `top` is 36 bytes in and the stride is -12.
  if (header.biHeight > 0) {
    pixels.top += pixels.stride * (pixels.height - 1);
    pixels.stride = -pixels.stride;
  }
  static constexpr uint32_t plain[] = {0xFF0000, 0xFF00, 0xFF}, fifteen[] = {0x7C00, 0x03E0, 0x001F};
  std::copy_n(masks ? masks : pixels.depth == 16 ? fifteen : plain, 3, pixels.masks);
  return pixels;
}

// Zero in biClrUsed stands for a full table, and more entries than the depth can address are cut.
// At 4 bits, 0 and 20 both give 16, and 5 gives 5.
DWORD ColorCount(const BITMAPINFOHEADER& header) {
  if (header.biBitCount > 8) return 0;
  DWORD most = 1u << header.biBitCount;
  return header.biClrUsed ? std::min(header.biClrUsed, most) : most;
}

bool IsSane(const BITMAPINFOHEADER& header) {
  // Widened first, because the lowest 32-bit height has no positive counterpart in an int. That
  // height then fails the 2^31 limit, so std::abs on biHeight is defined once this has passed.
  int64_t height = std::abs(int64_t{header.biHeight});
  return header.biWidth > 0 && height > 0 && IsKnownDepth(header.biBitCount) &&
         RowBytes(header.biWidth, header.biBitCount) * height < int64_t{1} << 31;
}

}  // namespace

// Masks count separately behind a 40-byte header; a longer one has them inside biSize. With 40
// bytes, depth 8 and biClrUsed 0, the result is 40 + 256 * 4 = 1064, or 40 + 256 * 2 = 552 for
// palette indexes.
size_t DibInfoSize(const BITMAPINFOHEADER& header, UINT usage) {
  DWORD colors = header.biBitCount <= 8 ? ColorCount(header) : std::min<DWORD>(header.biClrUsed, 256);
  size_t masks = header.biCompression == BI_BITFIELDS && header.biSize == 40 ? 12 : 0;
  return header.biSize + masks + colors * (usage == DIB_PAL_COLORS ? 2 : header.biSize == 12 ? 3 : 4);
}

// The result points into `bits`, or into its own `unpacked` buffer. So `bits` must outlive it, and
// a Dib may be moved, which keeps the buffer's address, but the pixels of a copy would still point
// into the first one.
std::optional<Dib> ReadDib(const void* info, size_t infoSize, const void* bits, size_t bitsSize, UINT usage,
                           const Palette* palette) {
  auto bytes = static_cast<const uint8_t*>(info);
  BITMAPINFOHEADER header;
  if (infoSize < 12) return {};
  std::memcpy(&header.biSize, bytes, 4);
  if (header.biSize == 12) {
    // The 12-byte header has 16-bit fields: width, height, planes and depth. They are unsigned, so
    // such a picture is bottom-up.
    uint16_t old[4];
    std::memcpy(old, bytes + 4, 8);
    header.biWidth = old[0];
    header.biHeight = old[1];
    header.biBitCount = old[3];
  } else if (header.biSize >= 40 && infoSize >= 40) {
    std::memcpy(&header, bytes, 40);
  } else {
    return {};
  }
  // The colour table is part of this sum, which keeps the loop over the colours at the end within
  // infoSize.
  if (!IsSane(header) || header.biSize > infoSize || DibInfoSize(header, usage) > infoSize) return {};

  Dib dib;
  const uint8_t* after = bytes + header.biSize;
  uint32_t masks[3];
  bool masked = header.biCompression == BI_BITFIELDS && header.biBitCount > 8;
  if (masked) {
    std::memcpy(masks, bytes + 40, 12);
    if (header.biSize == 40) after += 12;
  }
  if (header.biCompression == BI_RLE8 || header.biCompression == BI_RLE4) {
    if (header.biHeight < 0 || header.biBitCount != (header.biCompression == BI_RLE8 ? 8 : 4)) return {};
    // The length of packed data doesn't follow from width and height, so without a known size
    // biSizeImage is the bound.
    size_t size = bitsSize == unknownSize ? header.biSizeImage : bitsSize;
    dib.unpacked = Unpack(static_cast<const uint8_t*>(bits), size, header.biWidth, header.biHeight,
                          header.biCompression == BI_RLE4);
    dib.pixels.width = header.biWidth;
    dib.pixels.height = header.biHeight;
    dib.pixels.depth = 8;
    dib.pixels.stride = -ptrdiff_t{header.biWidth};
    dib.pixels.top = dib.unpacked.data() + ptrdiff_t{header.biWidth} * (header.biHeight - 1);
  } else if (header.biCompression == BI_RGB || masked) {
    size_t needed = static_cast<size_t>(RowBytes(header.biWidth, header.biBitCount)) *
                    static_cast<size_t>(std::abs(header.biHeight));
    if (needed > bitsSize) return {};
    if (reinterpret_cast<uintptr_t>(bits) % sizeof(uint32_t) != 0) {  // rows are read as numbers
      const auto* from = static_cast<const uint8_t*>(bits);
      dib.unpacked.assign(from, from + needed);
      bits = dib.unpacked.data();
    }
    dib.pixels = Layout(header, masked ? masks : nullptr, const_cast<void*>(bits));
  } else {
    return {};
  }

  for (DWORD i = 0; i < ColorCount(header); ++i) {
    RGBQUAD color;
    if (usage == DIB_PAL_COLORS) {
      // The table holds 16-bit numbers of palette entries instead of colours; entry 3 is read 6
      // bytes into it.
      WORD index = 0;
      std::memcpy(&index, after + i * 2, 2);
      if (palette && index < palette->entries.size()) {
        PALETTEENTRY entry = palette->entries[index];
        color = {entry.peBlue, entry.peGreen, entry.peRed, 0};
      }
    } else {
      std::memcpy(&color.rgbBlue, after + i * (header.biSize == 12 ? 3 : 4), 3);
    }
    dib.pixels.colors.push_back(color);
  }
  return dib;
}

HBITMAP CreateDIBSection(HDC dc, const BITMAPINFO* info, UINT usage, void** bits) {
  if (bits) *bits = nullptr;
  const BITMAPINFOHEADER& header = info->bmiHeader;
  bool masked = header.biCompression == BI_BITFIELDS && header.biBitCount > 8;
  if (header.biSize < 40 || !IsSane(header) || (header.biCompression != BI_RGB && !masked)) return nullptr;
  std::shared_ptr<Bitmap> bitmap = NewBitmap(header.biWidth, std::abs(header.biHeight), header.biBitCount);
  if (!bitmap) return nullptr;
  // ReadDib describes the new memory by the caller's header. The memory has to begin at a multiple
  // of four: otherwise ReadDib would point the pixels to a copy that ends with `described`.
  auto described =
      ReadDib(info, unknownSize, bitmap->memory.get(), unknownSize, usage, dc ? dc->palette.get() : nullptr);
  if (!described) return nullptr;
  // A header may bring fewer colours than the depth can address. The full table gives each index
  // an entry, and lets SetDIBColorTable reach it.
  described->pixels.colors.resize(header.biBitCount <= 8 ? size_t{1} << header.biBitCount : 0);
  bitmap->pixels = std::move(described->pixels);
  bitmap->section = true;
  bitmap->header = header;
  bitmap->header.biSize = 40;
  bitmap->header.biSizeImage = static_cast<DWORD>(std::abs(bitmap->pixels.stride) * bitmap->pixels.height);
  if (bits) *bits = bitmap->memory.get();
  return Publish(bitmap);
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits) {
  int depth = static_cast<int>(bitsPerPixel);
  if (planes != 1 || !IsKnownDepth(depth)) return nullptr;
  std::shared_ptr<Bitmap> bitmap = NewBitmap(width, height, depth == 1 ? 1 : 32);
  if (!bitmap) return nullptr;
  if (bits) {
    Pixels given;
    given.width = width;
    given.height = height;
    given.depth = depth;
    // Rows given here end on 16-bit boundaries, not on the 32-bit ones of a DIB: 3 pixels of 24
    // bits take 10 bytes instead of 12.
    given.stride = RowBytes(width, depth, 16);
    given.top = static_cast<uint8_t*>(const_cast<void*>(bits));
    if (depth == 16) given.masks[0] = 0xF800, given.masks[1] = 0x07E0, given.masks[2] = 0x001F;
    if (depth <= 8) given.colors = StandardColors(depth);
    std::vector<uint32_t> row(static_cast<size_t>(width));
    for (int y = 0; y < height; ++y) {
      if (depth == 32) {  // with its fourth bytes: they may be the opacity of an icon
        std::memcpy(bitmap->pixels.Row(y), given.Row(y), static_cast<size_t>(width) * 4);
        continue;
      }
      given.Read(0, y, width, row.data());
      bitmap->pixels.Write(0, y, width, row.data());
    }
  }
  return Publish(bitmap);
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
  auto selected = dc ? dc->output->SelectedBitmap() : nullptr;
  return Publish(NewBitmap(std::max(1, width), std::max(1, height), selected && selected->IsMonochrome() ? 1 : 32));
}

HBITMAP CreateDIBitmap(HDC dc, const BITMAPINFOHEADER* header, DWORD init, const void* bits, const BITMAPINFO* info,
                       UINT usage) {
  HBITMAP bitmap = CreateCompatibleBitmap(nullptr, header->biWidth, std::abs(header->biHeight));
  if (!bitmap || !(init & CBM_INIT)) return bitmap;
  if (SetDIBits(dc, bitmap, 0, static_cast<UINT>(std::abs(header->biHeight)), bits, info, usage)) return bitmap;
  // The handle already exists, so a failed fill has to delete it or it would leak.
  DeleteObject(bitmap);
  return nullptr;
}

int SetDIBits(HDC dc, HBITMAP handle, UINT start, UINT lines, const void* bits, const BITMAPINFO* info, UINT usage) {
  auto bitmap = ObjectAs<Bitmap>(handle);
  // The lines given count as a bitmap of their own.
  if (!bitmap || !lines || lines > INT_MAX) return 0;
  std::vector<uint8_t> part(DibInfoSize(info->bmiHeader, usage));
  std::memcpy(part.data(), info, part.size());
  bool packed = info->bmiHeader.biCompression == BI_RLE8 || info->bmiHeader.biCompression == BI_RLE4;
  int all = std::abs(info->bmiHeader.biHeight), count = std::min(static_cast<int>(lines), all);
  // Plain lines get a header copy whose height is their number, with the sign kept for the row
  // order. Packed data can't be cut by rows and is read whole.
  if (!packed) {
    LONG height = info->bmiHeader.biHeight < 0 ? -count : count;
    std::memcpy(part.data() + offsetof(BITMAPINFOHEADER, biHeight), &height, 4);
  }
  auto dib = ReadDib(part.data(), part.size(), bits, unknownSize, usage, dc ? dc->palette.get() : nullptr);
  if (!dib) return 0;
  int top = packed ? 0 : info->bmiHeader.biHeight < 0 ? static_cast<int>(start) : all - static_cast<int>(start) - count;
  const Pixels& pixels = bitmap->pixels;
  int width = std::min(pixels.width, dib->pixels.width);
  std::vector<uint32_t> row(static_cast<size_t>(width));
  for (int y = 0; y < dib->pixels.height; ++y) {
    if (top + y < 0 || top + y >= pixels.height) continue;
    dib->pixels.Read(0, y, width, row.data());
    pixels.Write(0, top + y, width, row.data());
  }
  return count;
}

int GetDIBits(HDC dc, HBITMAP handle, UINT start, UINT lines, void* bits, BITMAPINFO* info, UINT usage) {
  auto bitmap = ObjectAs<Bitmap>(handle);
  if (!bitmap || !info || info->bmiHeader.biSize < 40) return 0;
  const Pixels& pixels = bitmap->pixels;
  BITMAPINFOHEADER& header = info->bmiHeader;
  // Without a buffer and a depth this only asks what the bitmap is like. biSize survives the
  // clearing, because it tells how long the caller's header is.
  if (!bits && !header.biBitCount) {
    DWORD size = header.biSize;
    header = {};
    header.biSize = size;
    header.biWidth = pixels.width;
    header.biHeight = pixels.height;
    header.biBitCount = static_cast<WORD>(pixels.depth);
    header.biCompression = bitmap->section ? bitmap->header.biCompression : BI_RGB;
    header.biSizeImage = static_cast<DWORD>(RowBytes(pixels.width, pixels.depth) * pixels.height);
    return pixels.height;
  }
  if (!IsSane(header) || (header.biCompression != BI_RGB && header.biCompression != BI_BITFIELDS)) return 0;
  header.biSizeImage = static_cast<DWORD>(RowBytes(header.biWidth, header.biBitCount) * std::abs(header.biHeight));

  auto* after = reinterpret_cast<uint8_t*>(info) + header.biSize;
  uint32_t masks[3];
  bool masked = header.biCompression == BI_BITFIELDS && header.biBitCount > 8;
  if (masked) {
    static constexpr uint32_t sixteen[] = {0xF800, 0x07E0, 0x001F}, plain[] = {0xFF0000, 0xFF00, 0xFF};
    std::copy_n(pixels.depth == header.biBitCount ? pixels.masks : header.biBitCount == 16 ? sixteen : plain, 3, masks);
    std::memcpy(reinterpret_cast<uint8_t*>(info) + 40, masks, 12);
  }
  std::vector<RGBQUAD> colors;
  if (header.biBitCount <= 8) {
    bool chosen = dc && !dc->palette->stock;
    // When the depth has room for the bitmap's indexes, its own table goes out, and the loop below
    // can copy indexes unchanged. A deeper bitmap needs other colours to be matched against.
    if (pixels.depth <= header.biBitCount) {
      colors = pixels.colors;
    } else if (chosen) {
      for (PALETTEENTRY entry : dc->palette->entries) colors.push_back({entry.peBlue, entry.peGreen, entry.peRed, 0});
    } else {
      colors = StandardColors(header.biBitCount);
    }
    colors.resize(size_t{1} << header.biBitCount);
    for (WORD i = 0; i < colors.size(); ++i) {
      if (usage == DIB_PAL_COLORS)
        std::memcpy(after + i * 2, &i, 2);
      else
        std::memcpy(after + i * 4, &colors[i], 4);
    }
    header.biClrUsed = 0;
  }
  if (!bits) return std::abs(header.biHeight);

  int all = std::abs(header.biHeight);
  if (start >= static_cast<UINT>(all)) return 0;
  int count = static_cast<int>(std::min(lines, static_cast<UINT>(all) - start));
  BITMAPINFOHEADER part = header;
  part.biHeight = header.biHeight < 0 ? -count : count;
  Pixels out = Layout(part, masked ? masks : nullptr, bits);
  out.colors = colors;
  int top = header.biHeight < 0 ? static_cast<int>(start) : all - static_cast<int>(start) - count;
  // Rows count from the header's top; a bitmap of another height has its own.
  int shift = header.biHeight < 0 ? 0 : pixels.height - all;
  int width = std::min(pixels.width, out.width);
  std::vector<uint32_t> row(static_cast<size_t>(width));
  for (int y = 0; y < count; ++y) {
    // For a bottom-up header of 100 rows and a bitmap of 60, `shift` is -40: the buffer's top 40
    // rows have no source and keep what they held, but still count in the result.
    int from = top + y + shift;
    if (from < 0 || from >= pixels.height) continue;
    if (pixels.depth <= 8 && out.depth >= pixels.depth && out.depth <= 8) {
      for (int x = 0; x < width; ++x) out.WriteIndex(x, y, pixels.ReadIndex(x, from));
    } else if (pixels.depth == 32 && out.depth == 32 && pixels.IsPlain() && out.IsPlain()) {
      std::memcpy(out.Row(y), pixels.Row(from), static_cast<size_t>(width) * 4);  // with the fourth bytes
    } else {
      pixels.Read(0, from, width, row.data());
      out.Write(0, y, width, row.data());
    }
  }
  return count;
}

UINT SetDIBColorTable(HDC dc, UINT start, UINT count, const RGBQUAD* colors) {
  auto bitmap = dc ? dc->output->SelectedBitmap() : nullptr;
  // Above 8 bits the table is empty, so this test refuses such sections too, and the subtraction
  // below can't wrap.
  if (!bitmap || !bitmap->section || start >= bitmap->pixels.colors.size()) return 0;
  count = std::min(count, static_cast<UINT>(bitmap->pixels.colors.size()) - start);
  std::copy_n(colors, count, bitmap->pixels.colors.begin() + start);
  return count;
}
