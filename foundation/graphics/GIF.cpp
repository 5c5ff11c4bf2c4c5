/*
 * Reads and writes GIF files and turns their compressed pixels into bitmaps and back. A frame
 * holds the packed form, the bitmap, or both: loading fills the packed form and GetBitmap unpacks
 * it at the first request, while Add supplies a bitmap that SaveToStream packs later. Packed data
 * keeps the layout of the file, the code size first and then the blocks with their lengths, so a
 * loaded frame is saved again without being recompressed. Copies of a picture share the packed
 * data but have bitmaps of their own.
 */
#include "foundation/graphics/GIF.h"

#include "foundation/core/Errors.h"
#include "foundation/graphics/ColorReduction.h"

namespace {

// Codes have at most 12 bits.
constexpr int MaxCodes = 4096;

uint8_t ReadByte(TStream& stream) {
  uint8_t byte;
  stream.ReadBuffer(&byte, 1);
  return byte;
}
int ReadWord(TStream& stream) {
  // Read in a statement of its own, because the order in which the two sides of an operator are
  // evaluated is not fixed.
  const int low = ReadByte(stream);
  return low | ReadByte(stream) << 8;
}

std::vector<COLORREF> ReadColors(TStream& stream, int flags) {
  // The low three bits give the size: 0 stands for 2 colours, 7 for 256.
  std::vector<COLORREF> colors(size_t{2} << (flags & 7));
  for (COLORREF& color : colors) {
    uint8_t rgb[3];
    stream.ReadBuffer(rgb, 3);
    color = RGB(rgb[0], rgb[1], rgb[2]);
  }
  return colors;
}

// Appends the blocks that follow, each with its length, up to and with the empty one. What the file lacks is left out.
void ReadBlocks(TStream& stream, std::string& blocks) {
  uint8_t length;
  while (stream.Read(&length, 1) == 1) {
    // The length stays in the data, since TCodeReader needs it to find the block borders and
    // SaveToStream writes the blocks back as they are.
    blocks += static_cast<char>(length);
    if (length == 0) return;
    char content[255];
    blocks.append(content, static_cast<size_t>(std::max<int64_t>(stream.Read(content, length), 0)));
  }
}

int BitsFor(size_t colors) {
  int bits = 1;
  while ((size_t{1} << bits) < colors) bits++;
  return bits;
}

// The rows of an interlaced picture come in four passes.
int NextRow(int row, int height, bool interlaced) {
  if (!interlaced) return row + 1;
  static constexpr struct { int First, Step; } passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  // The pass follows from the row number alone, so no state is carried between calls. With a
  // height of 10 the order is 0, 8, 4, 2, 6, 1, 3, 5, 7, 9; after the last row the result is at
  // least the height. Passes that have no row in a low picture are skipped.
  int pass = row % 8 == 0 ? 0 : row % 8 == 4 ? 1 : row % 4 == 2 ? 2 : 3;
  row += passes[pass].Step;
  while (row >= height && pass < 3) row = passes[++pass].First;
  return row;
}

// Codes of 2 to 12 bits, the lowest bit first, cut into blocks of up to 255 bytes.
class TCodeReader {
 public:
  explicit TCodeReader(std::string_view blocks) : blocks_(blocks) {}
  int Read(int size) {  // -1 at the end
    while (bits_ < size) {
      // At the end of a block the next byte is a length. The empty block gives 0, which the next
      // line treats like the end of the data.
      if (left_ == 0) left_ = NextByte();
      const int byte = left_ > 0 ? NextByte() : -1;
      if (byte < 0) return -1;
      left_--;
      // New bytes go above the bits still waiting, so a code may cross bytes and blocks.
      buffer_ |= static_cast<uint32_t>(byte) << bits_;
      bits_ += 8;
    }
    const int code = static_cast<int>(buffer_ & ((1u << size) - 1));
    buffer_ >>= size;
    bits_ -= size;
    return code;
  }

 private:
  int NextByte() { return at_ < blocks_.size() ? static_cast<uint8_t>(blocks_[at_++]) : -1; }
  std::string_view blocks_;
  size_t at_ = 0;
  int left_ = 0, bits_ = 0;
  uint32_t buffer_ = 0;
};

class TCodeWriter {
 public:
  explicit TCodeWriter(std::string& blocks) : blocks_(blocks) {}
  void Write(int code, int size) {
    // At most seven bits wait from the call before, so a code of 12 bits fits easily.
    buffer_ |= static_cast<uint32_t>(code) << bits_;
    for (bits_ += size; bits_ >= 8; bits_ -= 8, buffer_ >>= 8) Put();
  }
  void Finish() {
    // The last byte is filled up with zero bits.
    if (bits_ > 0) Put();
    PutBlock();
    blocks_ += '\0';
  }

 private:
  void Put() {
    block_ += static_cast<char>(buffer_);
    if (block_.size() == 255) PutBlock();
  }
  void PutBlock() {
    // A block of length 0 would mark the end of the data, so none may be written before Finish
    // does it.
    if (block_.empty()) return;
    blocks_ += static_cast<char>(block_.size());
    blocks_ += block_;
    block_.clear();
  }
  std::string& blocks_;
  std::string block_;
  uint32_t buffer_ = 0;
  int bits_ = 0;
};

// Every code stands for a string of pixels: another code's string and one pixel more. put takes the pixels in the order
// of the file and answers false when there is no room for more.
template <class TPut>
void Unpack(std::string_view data, TPut put) {
  if (data.empty()) return;
  // The first byte is the number of bits per pixel. With 2, the codes 0 to 3 are pixels, 4 clears
  // the table, 5 ends the data and 6 is the first string; reading starts with 3 bits. The clamp
  // keeps the code size between 3 and 12 bits.
  const int minimum = std::clamp<int>(static_cast<uint8_t>(data[0]), 2, 11), clear = 1 << minimum, end = clear + 1;
  TCodeReader reader(data.substr(1));
  int prefix[MaxCodes];
  uint8_t last[MaxCodes], pixels[MaxCodes];
  int size = minimum + 1, next = end + 1, previous = -1;
  uint8_t first = 0;  // of the previous string
  while (true) {
    const int code = reader.Read(size);
    if (code < 0 || code == end) return;
    if (code == clear) {
      size = minimum + 1, next = end + 1, previous = -1;
      continue;
    }
    // A code may be at most one ahead of the table, and the first one after a clear must be a
    // plain pixel.
    if (code > next || (previous < 0 && code >= clear)) return;  // damaged
    int count = 0, part = code;
    // The writer may use a string right after making it, one step before it is known here. Such a
    // string is the previous one plus that one's own first pixel. The entry set here only holds
    // the place; it gets its value once the chain below has been followed.
    if (code == next) pixels[count++] = first, part = previous;  // the string that is being made
    // The chain runs from the last pixel to the first, so pixels is filled backwards and handed
    // out from its end.
    for (; part > end; part = prefix[part]) pixels[count++] = last[part];
    pixels[count++] = first = static_cast<uint8_t>(part);
    if (code == next) pixels[0] = first;
    while (count > 0) {
      if (!put(pixels[--count])) return;
    }
    // The first code after a clear has no predecessor and makes no string. When the table is full,
    // reading goes on with the strings it has until a clear comes.
    if (previous >= 0 && next < MaxCodes) {
      prefix[next] = previous;
      last[next++] = first;
      // When next reaches 8, three bits no longer hold it and the codes grow to four.
      if (next == 1 << size && size < 12) size++;
    }
    previous = code;
  }
}

// The strings met so far, as pairs of a code and a pixel.
class TStringTable {
 public:
  TStringTable() { Clear(); }
  void Clear() { keys_.fill(-1); }
  int* Find(int prefix, int pixel) {  // the code, or where to put it (-1)
    const int key = prefix << 8 | pixel;
    // The top 14 bits of the product give a slot from 0 to 16383. Pack clears the table before a
    // quarter of it is used, so the search always meets the pair or a free slot.
    size_t slot = static_cast<uint32_t>(key) * 0x9E3779B1u >> 18;
    while (keys_[slot] >= 0 && keys_[slot] != key) slot = (slot + 1) % keys_.size();
    // The pair is entered at once, without a code; the caller has to store one through the pointer
    // or clear the table.
    if (keys_[slot] < 0) keys_[slot] = key, codes_[slot] = -1;
    return &codes_[slot];
  }

 private:
  std::array<int, 16384> keys_, codes_;
};

std::string Pack(const TBitmap& bitmap, int bits) {
  // Two colours also use a minimum of 2, so that the clear and end codes stay apart from the
  // pixels.
  const int minimum = std::max(bits, 2), clear = 1 << minimum, end = clear + 1;
  std::string data(1, static_cast<char>(minimum));
  TCodeWriter writer(data);
  auto strings = std::make_unique<TStringTable>();
  int size = minimum + 1, next = end + 1, current = -1;
  writer.Write(clear, size);
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    const uint8_t* row = bitmap.ReadScanLine(y);
    for (int x = 0; x < bitmap.GetWidth(); x++) {
      const int pixel = GetIndex(bitmap.GetPixelFormat(), row, x);
      if (current < 0) {
        current = pixel;
        continue;
      }
      int* code = strings->Find(current, pixel);
      if (*code >= 0) {
        current = *code;
        continue;
      }
      // The longest known string ends here. It is written, and the pixel that did not fit begins
      // the next one.
      writer.Write(current, size);
      current = pixel;
      if (next == MaxCodes) {
        writer.Write(clear, size);
        strings->Clear();
        size = minimum + 1, next = end + 1;
      } else {
        // Tested before the new code is given out, because Unpack makes each string one code later
        // than this loop. Testing after next++ would widen the codes one step too early, and the
        // reader would lose its place.
        if (next == 1 << size) size++;
        *code = next++;
      }
    }
  }
  if (current >= 0) writer.Write(current, size);
  // The reader makes one more string after the last code, so the end code may already need the
  // greater width.
  if (next == 1 << size && size < 12) size++;
  writer.Write(end, size);
  writer.Finish();
  return data;
}

}  // namespace

// --- Frames

std::shared_ptr<TGIFFrame::TGIFItem> TGIFFrame::Read(TStream& stream, const std::vector<COLORREF>& globalColors,
                                                     int transparentIndex) {
  auto item = std::make_shared<TGIFItem>();
  item->Width = ReadWord(stream);
  item->Height = ReadWord(stream);
  const int flags = ReadByte(stream);
  item->Interlaced = (flags & 0x40) != 0;
  item->Colors = flags & 0x80 ? ReadColors(stream, flags) : globalColors;
  if (item->Colors.empty()) item->Colors = {Black, White};
  if (transparentIndex >= 0 && transparentIndex < static_cast<int>(item->Colors.size())) {
    // The transparent entry becomes white, so the frame shows white there when it is drawn without
    // its alpha.
    item->Colors[static_cast<size_t>(transparentIndex)] = White;
    item->TransparentIndex = transparentIndex;
  }
  item->ImageData += static_cast<char>(ReadByte(stream));
  ReadBlocks(stream, item->ImageData);
  return item;
}

std::shared_ptr<TGIFFrame::TGIFItem> TGIFFrame::Encode(const TBitmap& source) {
  auto bitmap = std::make_unique<TBitmap>();
  bitmap->Assign(&source);
  if (BitsPerPixel(source.GetPixelFormat()) > 8) {
    CompactBitmapColors(*bitmap);  // loses nothing where 256 colours are enough
    // Reduced from the source itself, to the 256 entries that 7 bits stand for.
    if (BitsPerPixel(bitmap->GetPixelFormat()) > 8) bitmap = ReduceColors(source, 7);
  }
  int highest = 1;
  // The highest index in use, not the length of the palette, sets the size. If it is 4, three bits
  // are needed and the palette is brought to 8 entries; two entries are the least.
  for (int y = 0; y < bitmap->GetHeight(); y++) {
    const uint8_t* row = bitmap->ReadScanLine(y);
    for (int x = 0; x < bitmap->GetWidth(); x++)
      highest = std::max(highest, GetIndex(bitmap->GetPixelFormat(), row, x));
  }
  const int bits = BitsFor(static_cast<size_t>(highest) + 1);
  auto item = std::make_shared<TGIFItem>();
  item->Width = bitmap->GetWidth();
  item->Height = bitmap->GetHeight();
  item->Colors = bitmap->GetPalette();
  item->Colors.resize(size_t{1} << bits);
  item->ImageData = Pack(*bitmap, bits);
  return item;
}

// The packed form is asked first, so the size is known without unpacking.
int TGIFFrame::GetWidth() const { return item_ ? item_->Width : bitmap_ ? bitmap_->GetWidth() : 0; }
int TGIFFrame::GetHeight() const { return item_ ? item_->Height : bitmap_ ? bitmap_->GetHeight() : 0; }

TBitmap& TGIFFrame::GetBitmap() {
  if (bitmap_) return *bitmap_;
  // Set before the size is checked: if the check throws, later calls return this empty bitmap and
  // do not try again.
  bitmap_ = std::make_unique<TBitmap>();
  if (!item_) return *bitmap_;
  CheckPictureSize(item_->Width, item_->Height, static_cast<int64_t>(item_->ImageData.size()));
  const int bits = BitsFor(item_->Colors.size());
  const TPixelFormat format = bits == 1 ? pf1bit : bits <= 4 ? pf4bit : pf8bit;
  bitmap_ = std::make_unique<TBitmap>(item_->Width, item_->Height, format);
  bitmap_->SetPalette(item_->Colors);
  int x = 0, y = 0;
  uint8_t* row = bitmap_->GetScanLine(0);
  Unpack(item_->ImageData, [&](uint8_t pixel) {
    // The row changes only when another pixel arrives, so no row is fetched after the last one.
    // Surplus pixels make the function return false, which ends the unpacking.
    if (x == item_->Width) {
      x = 0;
      y = NextRow(y, item_->Height, item_->Interlaced);
      if (y >= item_->Height) return false;
      row = bitmap_->GetScanLine(y);
    }
    PutIndex(format, row, x++, pixel);
    return true;
  });
  return *bitmap_;
}

// --- The picture

void TGIFImage::Assign(const TPersistent* source) {
  if (source == this) return;
  if (auto* gif = dynamic_cast<const TGIFImage*>(source)) {
    frames_.clear();
    for (const auto& frame : gif->frames_) {
      auto copy = std::make_unique<TGIFFrame>();
      copy->Left = frame->Left;
      copy->Top = frame->Top;
      // Shared and not copied, unlike the bitmap below.
      copy->item_ = frame->item_;
      if (frame->bitmap_) {
        copy->bitmap_ = std::make_unique<TBitmap>();
        copy->bitmap_->Assign(frame->bitmap_.get());
      }
      frames_.push_back(std::move(copy));
    }
    CurrentFrame = gif->CurrentFrame;
  } else if (auto* bitmap = dynamic_cast<const TBitmap*>(source); bitmap || !source) {
    frames_.clear();
    CurrentFrame = -1;
    if (bitmap) Add(*bitmap);
  } else {
    TPersistent::Assign(source);
    return;
  }
  Changed();
}

void TGIFImage::AssignTo(TPersistent& destination) const {
  if (!dynamic_cast<TBitmap*>(&destination)) return;
  // Unpacking on demand changes the frame, hence the cast on a const picture.
  destination.Assign(IsEmpty() ? nullptr : &const_cast<TGIFImage*>(this)->GetBitmap());
}

int TGIFImage::Add(const TBitmap& bitmap) {
  auto frame = std::make_unique<TGIFFrame>();
  frame->bitmap_ = std::make_unique<TBitmap>();
  frame->bitmap_->Assign(&bitmap);
  frames_.push_back(std::move(frame));
  return CurrentFrame = FrameCount() - 1;
}

TGIFFrame* TGIFImage::Current() const {
  if (frames_.empty()) return nullptr;
  // A CurrentFrame outside the range, such as the -1 of an emptied picture, selects the first
  // frame.
  return frames_[CurrentFrame > 0 && CurrentFrame < FrameCount() ? static_cast<size_t>(CurrentFrame) : 0].get();
}

TBitmap& TGIFImage::GetBitmap() {
  // An empty frame is added so that there is a bitmap to return a reference to.
  if (frames_.empty()) Add(TBitmap());
  return Current()->GetBitmap();
}

std::vector<uint8_t> TGIFImage::GetAlpha() const {
  TGIFFrame* frame = Current();
  std::vector<uint8_t> alpha;
  // An empty result means that the frame has no transparent colour; otherwise there is one byte
  // per pixel, row by row.
  if (!frame || !frame->item_ || frame->item_->TransparentIndex < 0) return alpha;
  const TBitmap& bitmap = frame->GetBitmap();
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    const uint8_t* row = bitmap.ReadScanLine(y);
    for (int x = 0; x < bitmap.GetWidth(); x++) {
      alpha.push_back(GetIndex(bitmap.GetPixelFormat(), row, x) == frame->item_->TransparentIndex ? 0 : 255);
    }
  }
  return alpha;
}

void TGIFImage::Draw(TCanvas& canvas, const RECT& rect) {
  if (!IsEmpty()) canvas.StretchDraw(rect, &GetBitmap());
}
bool TGIFImage::IsEmpty() const { return GetWidth() == 0; }
int TGIFImage::GetWidth() const { return Current() ? Current()->GetWidth() : 0; }
int TGIFImage::GetHeight() const { return Current() ? Current()->GetHeight() : 0; }

void TGIFImage::LoadFromStream(TStream& stream) {
  char header[6];
  stream.ReadBuffer(header, sizeof header);
  if (std::string_view(header, 3) != "GIF") throw EAbort();
  // Collected apart, so that a file that fails leaves the present picture as it was.
  std::vector<std::unique_ptr<TGIFFrame>> frames;
  try {
    const int screenWidth = ReadWord(stream), screenHeight = ReadWord(stream), flags = ReadByte(stream);
    stream.Seek(2, FromCurrent);  // the background and the shape of pixels
    const std::vector<COLORREF> colors = flags & 0x80 ? ReadColors(stream, flags) : std::vector<COLORREF>();
    int transparentIndex = -1;
    for (char kind = '\0'; kind != ';';) {
      kind = static_cast<char>(ReadByte(stream));
      if (kind == '!') {
        const int label = ReadByte(stream);
        std::string blocks;
        ReadBlocks(stream, blocks);
        const bool control = label == 0xF9 && blocks.size() >= 5;
        // blocks[0] is the length of the block, so the flags are at 1 and the transparent index is
        // at 4.
        if (control) transparentIndex = blocks[1] & 1 ? static_cast<uint8_t>(blocks[4]) : -1;
      } else if (kind == ',') {
        auto frame = std::make_unique<TGIFFrame>();
        frame->Left = ReadWord(stream);
        frame->Top = ReadWord(stream);
        auto item = TGIFFrame::Read(stream, colors, transparentIndex);
        if (item->Width == 0) item->Width = screenWidth;
        if (item->Height == 0) item->Height = screenHeight;
        frame->item_ = std::move(item);
        frames.push_back(std::move(frame));
        // The control block applies only to the image that follows it.
        transparentIndex = -1;
      } else if (kind != '\0') {
        break;
      }
    }
  } catch (const EAbort&) {
    // The file ends too early: what came before is kept.
  }
  if (frames.empty()) throw EAbort();
  // Unpacks the first frame before frames_ is replaced, so an error in doing so still leaves the
  // old picture in place.
  frames.front()->GetBitmap();
  frames_ = std::move(frames);
  CurrentFrame = 0;
  Changed();
}

void TGIFImage::SaveToStream(TStream& stream) {
  int width = 0, height = 0;
  for (const auto& frame : frames_) {
    // Frames that were loaded already have their packed form and are written with it.
    if (!frame->item_) frame->item_ = TGIFFrame::Encode(*frame->bitmap_);
    // The screen is made large enough to hold every frame at its offset.
    width = std::max(width, frame->Left + frame->GetWidth());
    height = std::max(height, frame->Top + frame->GetHeight());
  }
  if (width > 0xFFFF || height > 0xFFFF) throw EAbort();
  std::string file = "GIF89a";
  const auto addWord = [&file](int value) { file += {static_cast<char>(value), static_cast<char>(value >> 8)}; };
  const auto addColors = [&file](const std::vector<COLORREF>& colors) {
    for (const COLORREF color : colors) {
      file += {static_cast<char>(GetRValue(color)), static_cast<char>(GetGValue(color)),
               static_cast<char>(GetBValue(color))};
    }
  };
  addWord(width);
  addWord(height);
  // The first frame's colours become the common table, and only frames with other colours bring
  // their own.
  const std::vector<COLORREF> colors = frames_.empty() ? std::vector<COLORREF>() : frames_.front()->item_->Colors;
  const int bits = BitsFor(colors.size());
  // For 256 colours, bits is 8 and the byte is 0x80 | 0x70 | 7 = 0xF7; the lowest three bits are
  // what ReadColors takes the table size from.
  file += static_cast<char>(colors.empty() ? 0 : 0x80 | (bits - 1) << 4 | (bits - 1));
  file.append(2, '\0');
  addColors(colors);
  for (const auto& frame : frames_) {
    const TGIFFrame::TGIFItem& item = *frame->item_;
    const bool own = item.Colors != colors;
    if (item.TransparentIndex >= 0) {
      file += {'!', '\xF9', 4, 1, 0, 0, static_cast<char>(item.TransparentIndex), 0};
    }
    file += ',';
    for (const int value : {frame->Left, frame->Top, item.Width, item.Height}) addWord(value);
    file += static_cast<char>((own ? 0x80 | (BitsFor(item.Colors.size()) - 1) : 0) | (item.Interlaced ? 0x40 : 0));
    if (own) addColors(item.Colors);
    file += item.ImageData;
  }
  file += ';';
  // The file is put together in memory first, so a picture that is too large throws before
  // anything reaches the stream.
  stream.WriteBuffer(file.data(), static_cast<int64_t>(file.size()));
}
