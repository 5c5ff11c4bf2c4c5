// Bitmaps as BMP files: every header of 12 to 124 bytes, 1 to 32 bits a pixel, colour masks and run lengths. Nothing
// that a file says is believed before it is checked.
#include <bit>
#include <cstring>

#include "foundation/core/Errors.h"
#include "foundation/graphics/Bitmap.h"

namespace {

// Copies the next sizeof(T) bytes of the stream straight into a value, so T must be a plain type
// whose layout and byte order are those of the file.
template <class T>
T ReadValue(TStream& stream) {
  T value;
  stream.ReadBuffer(&value, sizeof value);
  return value;
}

// Where the bits of one colour lie in a pixel.
class TChannel {
 public:
  // The mask is taken as one unbroken group of bits: 0x03E0 gives a shift of 5 and 5 bits. A mask
  // of 0 has 32 trailing zeros, and a shift that wide is undefined, hence the 0.
  explicit TChannel(uint32_t mask)
      : mask_(mask), shift_(mask ? std::countr_zero(mask) : 0), bits_(std::popcount(mask)) {}
  uint8_t Get(uint32_t pixel) const {
    const uint32_t value = (pixel & mask_) >> shift_;
    if (bits_ == 0) return 0;
    // A wider channel keeps its top eight bits: of 10 bits, 1023 >> 2 is 255.
    if (bits_ >= 8) return static_cast<uint8_t>(value >> (bits_ - 8));
    uint32_t wide = value << (8 - bits_);
    // Repeats the bits downwards until eight are filled. With 5 bits, 31 becomes 248, and 248 |
    // 248 >> 5 is 255; 16 becomes 128, then 132. A single bit needs three rounds: 128, 192, 240,
    // 255.
    for (int filled = bits_; filled < 8; filled *= 2) wide |= wide >> filled;  // so that the highest value is 255
    return static_cast<uint8_t>(wide);
  }

 private:
  uint32_t mask_;
  int shift_, bits_;
};

// Run lengths: pairs of a count and a value; a count of 0 introduces ends of lines, jumps and pixels as they are.
// Pixels that nothing reaches keep colour 0.
class TRunReader {
 public:
  // The data and the bitmap are held by reference and must outlive the reader.
  TRunReader(const std::string& data, TBitmap& bitmap, int bits) : data_(data), bitmap_(bitmap), bits_(bits) {}

  // Ends at the mark for the end (0, 1), above the top line, or when less than a pair of bytes is
  // left. With 8 bits, the bytes 3, 5, 0, 0 put colour 5 three times and go to the next line.
  void Read() {
    while (at_ + 1 < data_.size() && y_ < bitmap_.GetHeight()) {
      const int count = Next(), value = Next();
      if (count > 0) {
        // In 4 bits the value holds two colours that take turns: a count of 5 with 0x12 gives 1,
        // 2, 1, 2, 1.
        for (int i = 0; i < count; i++) Put(bits_ == 8 ? value : i % 2 ? value & 15 : value >> 4);
      } else if (value == 0) {
        x_ = 0, y_++;
      } else if (value == 1) {
        return;
      } else if (value == 2) {
        // Both distances are unsigned, so a jump goes right and up, never back. It may leave the
        // bitmap; Put then drops what follows.
        x_ += Next();
        y_ += Next();
      } else {
        // Counts of 3 and more arrive here, since 0, 1 and 2 are taken as marks. In 4 bits a new
        // byte is fetched for every second pixel, high half first.
        for (int i = 0, byte = 0; i < value; i++) {
          if (bits_ == 8 || i % 2 == 0) byte = Next();
          Put(bits_ == 8 ? byte : i % 2 ? byte & 15 : byte >> 4);
        }
        at_ += at_ % 2;  // runs begin at whole words
      }
    }
  }

 private:
  // Past the end it yields 0, so a run or jump that is cut off cannot read outside the data.
  int Next() { return at_ < data_.size() ? static_cast<uint8_t>(data_[at_++]) : 0; }
  // y_ counts from the bottom line, scan lines from the top, hence the flip. A pixel outside the
  // bitmap is dropped, yet x_ still moves on.
  void Put(int index) {
    if (x_ < bitmap_.GetWidth() && y_ < bitmap_.GetHeight()) {
      PutIndex(bits_ == 8 ? pf8bit : pf4bit, bitmap_.GetScanLine(bitmap_.GetHeight() - 1 - y_), x_, index);
    }
    x_++;
  }

  const std::string& data_;
  TBitmap& bitmap_;
  const int bits_;
  size_t at_ = 0;
  int x_ = 0, y_ = 0;
};

// Byte arrays have no alignment, so no padding slips in after the two letters and the struct can
// be read and written as it lies in the file.
struct TFileHeader {
  char Signature[2] = {'B', 'M'};
  uint8_t FileSize[4] = {}, Reserved[4] = {}, PixelOffset[4] = {};
};
static_assert(sizeof(TFileHeader) == 14);

}  // namespace

void TBitmap::LoadFromStream(TStream& stream) {
  const int64_t size = stream.GetSize() - stream.GetPosition();
  // SaveToStream writes nothing for an empty bitmap, so nothing to read gives an empty bitmap
  // back.
  if (size == 0) {
    Assign(nullptr);
    return;
  }
  const auto header = ReadValue<TFileHeader>(stream);
  if (header.Signature[0] != 'B' || header.Signature[1] != 'M') throw EAbort();
  uint32_t offset;
  std::memcpy(&offset, header.PixelOffset, 4);
  // The file counts the offset from its own beginning, ReadDIB from behind these 14 bytes: 54
  // becomes 40. Anything below 14 becomes 0, which stands for no offset.
  ReadDIB(stream, size - 14, offset < 14 ? 0 : int64_t{offset} - 14);
}

// Decodes into a bitmap of its own and takes over its pixels at the very end, so an exception on
// the way leaves this bitmap as it was. Both size and pixelOffset count from the stream's position
// on entry.
void TBitmap::ReadDIB(TStream& stream, int64_t size, int64_t pixelOffset) {
  const int64_t start = stream.GetPosition();
  BITMAPINFOHEADER header;
  header.biSize = ReadValue<uint32_t>(stream);
  const bool old = header.biSize == 12;
  if (old) {
    header.biWidth = ReadValue<uint16_t>(stream);
    header.biHeight = ReadValue<uint16_t>(stream);
    header.biPlanes = ReadValue<uint16_t>(stream);
    header.biBitCount = ReadValue<uint16_t>(stream);
  } else {
    if (header.biSize < 40 || header.biSize > 1024) throw EAbort();
    // The size field has been read already; the other 36 of the 40 bytes go in behind it.
    stream.ReadBuffer(reinterpret_cast<char*>(&header) + 4, 36);
  }
  const int bits = header.biBitCount;
  // A negative height means that the top row comes first. It is widened before abs, because the
  // lowest 32-bit value has no positive counterpart in 32 bits.
  const int64_t width = header.biWidth, height = std::abs(int64_t{header.biHeight});
  const bool runs = header.biCompression == (bits == 8 ? BI_RLE8 : BI_RLE4) && (bits == 8 || bits == 4);
  const bool masked = header.biCompression == BI_BITFIELDS && (bits == 16 || bits == 32);
  if (header.biPlanes != 1) throw EAbort();
  // Must come before the palette, rows and image are allocated, as their sizes follow from these
  // numbers.
  CheckPictureSize(width, height, size);
  if (bits != 1 && bits != 4 && bits != 8 && bits != 16 && bits != 24 && bits != 32) throw EAbort();
  if (header.biCompression != BI_RGB && !runs && !masked) throw EAbort();

  // Red, green and blue when the file brings no masks: 5 bits each in 16-bit pixels, 8 bits each
  // in the others.
  uint32_t masks[3] = {bits == 16 ? 0x7C00u : 0xFF0000u, bits == 16 ? 0x03E0u : 0xFF00u, bits == 16 ? 0x1Fu : 0xFFu};
  if (masked) stream.ReadBuffer(masks, sizeof masks);  // longer headers have them in the same place
  // Skips the rest of a longer header. With one of exactly 40 bytes the masks lie behind it, and
  // going back to its end would make them be read again as what follows.
  if (header.biSize > 40) stream.SetPosition(start + header.biSize);

  std::vector<COLORREF> palette;
  if (bits <= 8) {
    const uint32_t most = 1u << bits;
    // 0 means a full palette. The cap keeps it within the format: a 4-bit file that claims 20
    // colours gets 16.
    palette.resize(header.biClrUsed == 0 ? most : std::min(header.biClrUsed, most));
    for (COLORREF& color : palette) {
      uint8_t entry[4];
      stream.ReadBuffer(entry, old ? 3 : 4);
      color = RGB(entry[2], entry[1], entry[0]);
    }
  }
  // A file says where its pixels begin; on the clipboard they follow the colours.
  if (pixelOffset >= stream.GetPosition() - start && pixelOffset < size) {
    stream.SetPosition(start + pixelOffset);
  } else if (bits > 8 && pixelOffset == 0) {
    stream.SetPosition(stream.GetPosition() + int64_t{std::min(header.biClrUsed, 256u)} * 4);
  }

  const int stride = BytesPerScanLine(width, bits);
  const int64_t left = std::max<int64_t>(size - (stream.GetPosition() - start), 0);
  // 16-bit pixels are widened to 24 bits. The other depths keep theirs, so for up to 8 bits and
  // for 24 the rows of file and bitmap have the same length and can be copied whole.
  const TPixelFormat format = bits == 1    ? pf1bit
                              : bits == 4  ? pf4bit
                              : bits == 8  ? pf8bit
                              : bits == 32 ? pf32bit
                                           : pf24bit;
  TBitmap result(static_cast<int>(width), static_cast<int>(height), format);
  result.SetPalette(palette);
  const std::vector<uint8_t*> rows = result.GetScanLineList();
  // A new bitmap is white. Rows that runs skip or a short file never reaches must hold zeros
  // instead.
  for (uint8_t* row : rows) std::memset(row, 0, static_cast<size_t>(BytesPerScanLine(width, BitsPerPixel(format))));

  if (runs) {
    std::string data(static_cast<size_t>(left), 0);
    // Shortened to what really arrived, so that the reader doesn't take the zeros behind it for
    // marks.
    data.resize(static_cast<size_t>(std::max<int64_t>(stream.Read(data.data(), left), 0)));
    TRunReader(data, result, bits).Read();
  } else {
    const TChannel red(masks[0]), green(masks[1]), blue(masks[2]);
    std::vector<uint8_t> line(static_cast<size_t>(stride));
    for (size_t i = 0; i < rows.size(); i++) {
      // Without this a short read would leave the end of the previous row in the line.
      std::fill(line.begin(), line.end(), 0);
      const int64_t got = stream.Read(line.data(), stride);
      // Rows normally come bottom first: of 10 rows, the first read goes to row 9.
      uint8_t* row = rows[header.biHeight < 0 ? i : rows.size() - 1 - i];
      if (bits <= 8 || bits == 24) {
        std::memcpy(row, line.data(), line.size());
      } else {
        const int step = bits / 8, out = BitsPerPixel(format) / 8;
        for (int x = 0; x < width; x++) {
          uint32_t pixel = 0;
          std::memcpy(&pixel, &line[static_cast<size_t>(x * step)], static_cast<size_t>(step));
          // Blue lies first in memory. The fourth byte of a 32-bit pixel stays 0 from the clearing
          // above.
          row[x * out] = blue.Get(pixel);
          row[x * out + 1] = green.Get(pixel);
          row[x * out + 2] = red.Get(pixel);
        }
      }
      if (got < stride) break;  // cut off: the rest stays black
    }
  }
  Use(result.image_);
  Changed();
}

void TBitmap::SaveToStream(TStream& stream) {
  if (IsEmpty()) return;
  const size_t colors = GetPalette().size(), masks = GetPixelFormat() == pf16bit ? 3 : 0;
  // The two headers take 54 bytes; 256 colours make it 1078, the three masks of a 16-bit bitmap
  // 66.
  const auto offset = static_cast<uint32_t>(14 + 40 + 4 * (colors + masks));
  const auto size =
      offset + static_cast<uint32_t>(BytesPerScanLine(GetWidth(), BitsPerPixel(GetPixelFormat())) * GetHeight());
  TFileHeader header;
  std::memcpy(header.FileSize, &size, 4);
  std::memcpy(header.PixelOffset, &offset, 4);
  stream.WriteBuffer(&header, sizeof header);
  WriteDIB(stream);
}

void TBitmap::WriteDIB(TStream& stream) {
  if (IsEmpty()) return;
  const int stride = BytesPerScanLine(GetWidth(), BitsPerPixel(GetPixelFormat()));
  BITMAPINFOHEADER header;
  header.biWidth = GetWidth();
  header.biHeight = GetHeight();
  header.biBitCount = static_cast<WORD>(BitsPerPixel(GetPixelFormat()));
  header.biCompression = GetPixelFormat() == pf16bit ? BI_BITFIELDS : BI_RGB;
  header.biSizeImage = static_cast<DWORD>(stride * GetHeight());
  header.biClrUsed = static_cast<DWORD>(GetPalette().size());
  stream.WriteBuffer(&header, sizeof header);
  if (GetPixelFormat() == pf16bit) {
    // These must match the masks with which TImage makes 16-bit pixels. Without them ReadDIB would
    // assume 5 bits for green instead of 6.
    const uint32_t masks[3] = {0xF800, 0x07E0, 0x001F};
    stream.WriteBuffer(masks, sizeof masks);
  }
  for (const COLORREF color : GetPalette()) {
    // A COLORREF has red in its lowest byte, the file wants blue first: red, 0x0000FF, is written
    // as the bytes 0, 0, 255, 0.
    const uint32_t entry = SwapRedBlue(color);
    stream.WriteBuffer(&entry, 4);
  }
  // The height in the header is positive, so the bottom row has to come first.
  for (int y = GetHeight() - 1; y >= 0; y--) stream.WriteBuffer(ReadScanLine(y), stride);
}
