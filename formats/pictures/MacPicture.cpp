/*
 * Walks through the drawing codes of a PICT and gives back the one picture among them.
 * ReadMacPicture reads codes through a TScanner that ReadBitmap shares, so ReadBitmap has to
 * consume exactly the bytes of its bitmap for the next code to be found. A bitmap is kept until
 * the end code confirms that nothing else is drawn, while a JPEG is returned at once. An empty
 * result means that the drawing doesn't qualify.
 */
#include "formats/pictures/MacPicture.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "formats/pictures/PictureBytes.h"

namespace {

// Numbers have their high byte first. Behind the end there are zeros.
class TScanner {
 public:
  explicit TScanner(std::string_view bytes) : bytes_(bytes) {}
  uint32_t Number(size_t size) {
    uint32_t number = 0;
    for (size_t i = 0; i < size; i++, at_++) number = number << 8 | (at_ < bytes_.size() ? uint8_t(bytes_[at_]) : 0);
    return number;
  }
  // The position moves by the full size even past the end, so a cut-off file gives short parts and
  // then AtEnd.
  std::string_view Part(size_t size) {
    const std::string_view part = bytes_.substr(std::min(at_, bytes_.size()), size);
    at_ += size;
    return part;
  }
  void Align() { at_ += at_ % 2; }
  bool AtEnd() const { return at_ >= bytes_.size(); }

 private:
  std::string_view bytes_;
  size_t at_ = 0;
};

// Bytes that repeat are stored once, with their count.
std::string Unpack(std::string_view packed, size_t size) {
  // A count of 0 to 127 is followed by one more byte than it says, a negative one by a byte to
  // repeat: 02 41 42 43 FE 44 gives 41 42 43 44 44 44. -128 is passed over.
  std::string bytes;
  for (size_t at = 0; at < packed.size() && bytes.size() < size;) {
    const auto count = static_cast<int8_t>(packed[at++]);
    if (count >= 0) {
      bytes += packed.substr(std::min(at, packed.size()), count + 1u);
      at += count + 1u;
    } else if (count != INT8_MIN && at < packed.size()) {
      bytes.append(1u - count, packed[at++]);
    }
  }
  if (bytes.size() > size) bytes.resize(size);
  return bytes;
}

std::string ReadBitmap(TScanner& file, uint32_t code) {
  enum { region = 1, packed = 8, direct = 0x9A, hasColors = 0x8000, byComponents = 4 };
  if ((code & ~1u) == direct) file.Number(4);
  const uint32_t flags = file.Number(2), rowBytes = flags & 0x3FFF;
  const uint32_t top = file.Number(2), left = file.Number(2), bottom = file.Number(2), right = file.Number(2);
  const auto width = static_cast<int16_t>(right - left), height = static_cast<int16_t>(bottom - top);
  uint32_t bits = 1, packing = 0, components = 1;
  TPixelRows pixels{.Colors = {0xFFFFFF, 0}};
  if (flags & hasColors) {
    file.Number(2);
    packing = file.Number(2);
    file.Part(14);
    bits = file.Number(2);
    components = file.Number(2);
    file.Part(14);
    if ((code & ~1u) != direct) {
      file.Part(6);
      pixels.Colors.assign(file.Number(2) + 1, 0);
      for (uint32_t& color : pixels.Colors) {
        file.Number(2);
        // Of 16 bits a channel the high 8 count: FFFF 8000 0000 becomes 0xFF8000.
        for (int channel = 0; channel < 3; channel++) color = color << 8 | file.Number(2) >> 8;
      }
    }
  }
  const bool inColors = bits == 1 || bits == 4 || bits == 8;
  const bool full = bits == 32 && packing == byComponents && (components == 3 || components == 4);
  if (width <= 0 || height <= 0 || !(inColors || full) || rowBytes * 8 < width * bits) return "";
  file.Part(18);  // where it comes from and goes to, and how
  if (code & region) file.Part(file.Number(2) - 2u);

  const size_t side = static_cast<size_t>(width);
  std::string rows;
  for (int row = 0; row < height; row++) {
    const bool plain = rowBytes < 8 || !(code & packed);
    // Packed rows have their length before them, in two bytes when a row is over 250 bytes long.
    const std::string_view stored = file.Part(plain ? rowBytes : file.Number(rowBytes > 250 ? 2 : 1));
    const size_t size = full ? components * side : rowBytes;
    const std::string bytes = plain ? std::string(stored) : Unpack(stored, size);
    if (bytes.size() < size) return "";
    if (!full) rows += bytes;
    for (size_t x = 0; full && x < side; x++) {
      // A full-color row has its channels one after another. They are woven into blue, green, red,
      // and of four the first is left out: with a width of 100, pixel 5 then takes bytes 305, 205
      // and 105.
      for (size_t channel = components; channel-- > components - 3;) rows += bytes[channel * side + x];
    }
  }
  pixels.Width = width;
  pixels.Height = height;
  pixels.Bits = full ? 24 : static_cast<int>(bits);
  pixels.RowBytes = full ? 3 * side : rowBytes;
  return PixelsToPng(pixels, rows);
}

}  // namespace

std::string ReadMacPicture(std::string_view bytes) {
  enum {
    nothing = 0,
    clip = 1,
    highlight = 0x1E,
    note = 0xA0,
    longNote = 0xA1,
    end = 0xFF,
    header = 0xC00,
    film = 0x8200
  };
  TScanner file(bytes);
  file.Part(10);  // its size and frame
  // 0x11 in the first byte means codes of one byte; otherwise codes have two bytes and begin at
  // even positions.
  const bool first = file.Number(1) == 0x11;
  file.Part(first ? 1 : 3);  // the version
  std::string found;
  while (!file.AtEnd()) {
    if (!first) file.Align();
    const uint32_t code = file.Number(first ? 1 : 2);
    if (code == end) return found;
    if (code == nothing || code == highlight) continue;
    if (code == clip) {
      file.Part(file.Number(2) - 2u);
    } else if (code == note || code == longNote) {
      file.Number(2);
      if (code == longNote) file.Part(file.Number(2));
    } else if (code == header && !first) {
      file.Part(24);
    } else if (code >= 0x90 && code <= 0x9B && found.empty()) {
      found = ReadBitmap(file, code);
      if (found.empty()) return "";
    } else if (code == film && found.empty() && bytes.find("jpeg") == bytes.rfind("jpeg")) {  // in one piece
      const std::string_view data = file.Part(file.Number(4));
      return std::string(data.substr(std::min(data.find("\xFF\xD8\xFF"), data.size())));
    } else {
      // The length of an unknown code isn't known, so nothing behind it can be read. A second
      // picture ends here too.
      return "";
    }
  }
  return "";
}
