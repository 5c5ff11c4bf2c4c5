/*
 * Reads and writes PNG streams and keeps the picture as a bitmap with one alpha value per pixel
 * beside it. TDecoder gathers the chunks, then unpacks, unfilters and stores the rows; partly
 * transparent colours are blended with white on the way, so the bitmap alone can be shown by code
 * that knows no alpha. Saving and Layer undo that blending through WithoutWhite. An empty alpha_
 * means an opaque picture, and Changed keeps the invariant that it is otherwise exactly width
 * times height long.
 */
#include "foundation/graphics/PNG.h"

#include <cstdlib>
#include <cstring>

#include "foundation/core/Errors.h"
#include "foundation/graphics/GIF.h"

namespace {

constexpr std::string_view Signature = "\x89PNG\r\n\x1A\n";
enum TColorType : uint8_t { ctGrey = 0, ctRGB = 2, ctPalette = 3, ctGreyAlpha = 4, ctRGBA = 6 };

uint32_t LoadBE32(const char* bytes) {
  const auto* b = reinterpret_cast<const uint8_t*>(bytes);
  return static_cast<uint32_t>(b[0]) << 24 | static_cast<uint32_t>(b[1]) << 16 | static_cast<uint32_t>(b[2]) << 8 |
         b[3];
}
std::string StoreBE32(uint32_t value) {
  return {static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
          static_cast<char>(value)};
}

// Predicts a byte from its neighbours: the one that is nearest to left + up - corner.
int PaethPredictor(int left, int up, int corner) {
  const int p = left + up - corner, a = std::abs(p - left), b = std::abs(p - up), c = std::abs(p - corner);
  // Ties go to left, then to up, as the format demands; another order would decode other bytes.
  // Left 10, up 20 and corner 15 give p = 15 and the distances 5, 5 and 0, so corner wins.
  return a <= b && a <= c ? left : b <= c ? up : corner;
}

// What a filter type adds to or takes from the byte at i.
int Predict(int filter, const uint8_t* row, const uint8_t* prior, int i, int pixelBytes) {
  // Left is the same channel of the pixel before, pixelBytes back; outside the picture it counts
  // as 0. Unfiltering needs row to hold restored bytes before i, filtering needs the original
  // ones.
  const int left = i >= pixelBytes ? row[i - pixelBytes] : 0;
  switch (filter) {
    case 1:
      return left;
    case 2:
      return prior[i];
    case 3:
      return (left + prior[i]) / 2;
    case 4:
      return PaethPredictor(left, prior[i], i >= pixelBytes ? prior[i - pixelBytes] : 0);
    default:
      return 0;
  }
}

void UnfilterRow(int filter, uint8_t* row, const uint8_t* prior, int count, int pixelBytes) {
  if (filter == 2) {
    for (int i = 0; i < count; i++) row[i] = static_cast<uint8_t>(row[i] + prior[i]);
  } else if (filter != 0) {
    // Works in place from left to right, because Predict reads bytes of this row that are already
    // restored. The sum wraps at 256 as the format intends: 250 + 10 gives 4.
    for (int i = 0; i < count; i++) row[i] = static_cast<uint8_t>(row[i] + Predict(filter, row, prior, i, pixelBytes));
  }
}

// --- Reading

// A PNG file's chunks, joined by type, and the way from samples to a bitmap's pixels.
class TDecoder {
 public:
  explicit TDecoder(TStream& stream) { ReadChunks(stream); }
  std::unique_ptr<TBitmap> Decode();
  std::vector<uint8_t> Alpha;  // of the decoded picture; empty for one without any

 private:
  // A picture of its own with every step-th row and column; without interlacing there is one, which has all.
  struct TPass {
    int FirstRow, FirstColumn, RowStep, ColumnStep;
  };

  void ReadChunks(TStream& stream);
  void ReadHeader();
  void MakeGammaTable();
  std::vector<COLORREF> MakePalette() const;
  bool ReadPass(TStream& data, TBitmap& bitmap, const TPass& pass);
  void StoreRow(const uint8_t* samples, uint8_t* dest, const TPass& pass, int count) const;
  uint8_t Blend(int color, int alpha) const {
    return static_cast<uint8_t>((alpha * color + 255 * (255 - alpha)) / 255);
  }
  bool IsTransparentColor(const uint8_t* sample) const;
  int IndexAt(const uint8_t* samples, int k) const;
  uint8_t AlphaAt(const uint8_t* samples, int k) const;

  std::string header_, gamma_, palette_, transparency_, data_;
  int width_ = 0, height_ = 0, depth_ = 0, channels_ = 0;
  TColorType type_ = ctGrey;
  std::array<uint8_t, 256> gammaTable_;
};

void TDecoder::ReadChunks(TStream& stream) {
  char start[8] = {};
  stream.Read(start, sizeof start);
  if (std::string_view(start, sizeof start) != Signature) throw EAbort();
  const std::pair<std::string_view, std::string*> known[] = {
      {"IHDR", &header_}, {"gAMA", &gamma_}, {"PLTE", &palette_}, {"tRNS", &transparency_}, {"IDAT", &data_}};
  const int64_t size = stream.GetSize();
  char intro[8];
  while (stream.Read(intro, sizeof intro) == sizeof intro) {
    const std::string_view type(intro + 4, 4);
    if (type == "IEND") break;
    // A length beyond the end of the stream is cut to what is left, so a truncated file still
    // gives its data and no string outgrows the stream.
    const int64_t length = std::min<int64_t>(LoadBE32(intro), size - stream.GetPosition());
    std::string* content = nullptr;
    for (const auto& [name, target] : known) {
      if (name == type) content = target;
    }
    if (content) {
      // Content is appended, since the compressed data may be spread over several IDAT chunks that
      // together form a single zlib stream.
      const size_t old = content->size();
      content->resize(old + static_cast<size_t>(length));
      stream.ReadBuffer(content->data() + old, length);
    } else {
      stream.Seek(length, FromCurrent);
    }
    stream.Seek(4, FromCurrent);  // the checksum: a damaged picture is better than none
  }
}

void TDecoder::ReadHeader() {
  if (header_.size() < 13 || data_.empty()) throw EAbort();
  const uint32_t width = LoadBE32(header_.data()), height = LoadBE32(header_.data() + 4);
  CheckPictureSize(width, height, static_cast<int64_t>(data_.size()));
  width_ = static_cast<int>(width);
  height_ = static_cast<int>(height);
  depth_ = static_cast<uint8_t>(header_[8]);
  type_ = static_cast<TColorType>(header_[9]);
  const bool small = depth_ == 1 || depth_ == 2 || depth_ == 4;
  // 8 bits go with each colour type, 16 with all but a palette, and 1, 2 or 4 with grey and
  // palette only; the switch refuses unknown types.
  bool valid =
      depth_ == 8 || (depth_ == 16 && type_ != ctPalette) || (small && (type_ == ctGrey || type_ == ctPalette));
  switch (type_) {
    case ctGrey:
    case ctPalette:
      channels_ = 1;
      break;
    case ctGreyAlpha:
      channels_ = 2;
      break;
    case ctRGB:
      channels_ = 3;
      break;
    case ctRGBA:
      channels_ = 4;
      break;
    default:
      valid = false;
  }
  if (!valid) throw EAbort();
}

void TDecoder::MakeGammaTable() {
  const double gamma = gamma_.size() >= 4 ? LoadBE32(gamma_.data()) * 0.00001 : 0;
  for (int i = 0; i < 256; i++) {
    // gAMA holds the value times 100000. 45455 gives an exponent of nearly 1 and leaves the
    // samples alone; 100000 gives 1 / 2.2 and lifts 128 to 186. Without the chunk the table maps
    // each value to itself.
    const double value = gamma > 0 ? 255 * std::pow(i / 255.0, 1 / (gamma * 2.2)) : i;
    gammaTable_[static_cast<size_t>(i)] = static_cast<uint8_t>(std::lround(value));
  }
}

std::vector<COLORREF> TDecoder::MakePalette() const {
  std::vector<COLORREF> colors;
  if (type_ == ctPalette) {
    if (palette_.empty() || palette_.size() % 3 != 0) throw EAbort();
    for (size_t i = 0; i < std::min<size_t>(palette_.size() / 3, 256); i++) {
      // tRNS may be shorter than the palette; the remaining entries are opaque.
      const int alpha = i < transparency_.size() ? static_cast<uint8_t>(transparency_[i]) : 255;
      const auto channel = [&](size_t c) {
        return Blend(gammaTable_[static_cast<uint8_t>(palette_[i * 3 + c])], alpha);
      };
      colors.push_back(RGB(channel(0), channel(1), channel(2)));
    }
  } else if (type_ == ctGrey || type_ == ctGreyAlpha) {
    const int last = (1 << std::min(depth_, 8)) - 1;
    for (int i = 0; i <= last; i++) {
      // Plain grey samples go into the bitmap raw, so their palette carries the gamma; with 2
      // bits, index 1 stands for 1 * 255 / 3 = 85. Grey with alpha is corrected in StoreRow before
      // it is blended, so its palette is an even ramp and the gamma is not applied twice.
      const int grey = type_ == ctGrey ? gammaTable_[static_cast<size_t>(MulDiv(i, 255, last))] : i;
      colors.push_back(RGB(grey, grey, grey));
    }
    if (type_ == ctGrey && depth_ <= 8 && transparency_.size() >= 2) {
      const auto index = static_cast<uint8_t>(transparency_[1]);
      if (index < colors.size()) colors[index] = White;
    }
  }
  return colors;
}

bool TDecoder::IsTransparentColor(const uint8_t* sample) const {
  if (type_ != ctRGB || transparency_.size() < 6) return false;
  const auto* key = reinterpret_cast<const uint8_t*>(transparency_.data());
  // The key holds 16 bits per channel, high byte first. Samples of 16 bits are compared in full,
  // those of 8 bits with the low bytes.
  if (depth_ == 16) return std::memcmp(key, sample, 6) == 0;
  return key[1] == sample[0] && key[3] == sample[1] && key[5] == sample[2];
}

// The sample of a picture with one channel, of up to 8 bits.
int TDecoder::IndexAt(const uint8_t* samples, int k) const {
  if (depth_ >= 8) return samples[k * depth_ / 8];
  const int bit = k * depth_;
  // The leftmost pixel lies in the highest bits: with 2 bits, sample 1 starts at bit 2 and is
  // shifted down by 8 - 2 - 2 = 4.
  return samples[bit / 8] >> (8 - depth_ - bit % 8) & ((1 << depth_) - 1);
}

uint8_t TDecoder::AlphaAt(const uint8_t* samples, int k) const {
  const int bytes = std::max(depth_ / 8, 1);
  if (type_ == ctGreyAlpha || type_ == ctRGBA) return samples[(k * channels_ + channels_ - 1) * bytes];
  if (type_ == ctRGB) return IsTransparentColor(samples + k * 3 * bytes) ? 0 : 255;
  const auto index = static_cast<size_t>(IndexAt(samples, k));
  if (type_ == ctPalette) return index < transparency_.size() ? static_cast<uint8_t>(transparency_[index]) : 255;
  if (transparency_.size() < 2) return 255;
  if (depth_ == 16) return std::memcmp(transparency_.data(), samples + k * 2, 2) == 0 ? 0 : 255;
  return index == static_cast<uint8_t>(transparency_[1]) ? 0 : 255;
}

void TDecoder::StoreRow(const uint8_t* samples, uint8_t* dest, const TPass& pass, int count) const {
  const int bytes = depth_ / 8, pixelBytes = channels_ * bytes;  // of 16 bits, the high byte comes first
  for (int k = 0, x = pass.FirstColumn; k < count; k++, x += pass.ColumnStep) {
    if (depth_ < 8) {
      PutIndex(depth_ == 1 ? pf1bit : pf4bit, dest, x, IndexAt(samples, k));
      continue;
    }
    const uint8_t* sample = samples + k * pixelBytes;
    if (channels_ == 1) {
      dest[x] = sample[0];
    } else if (channels_ == 2) {
      dest[x] = Blend(gammaTable_[sample[0]], sample[bytes]);
    } else {
      const int alpha = channels_ == 4 ? sample[3 * bytes] : IsTransparentColor(sample) ? 0 : 255;
      for (int c = 0; c < 3; c++) {
        const uint8_t color = gammaTable_[sample[c * bytes]];
        // Bitmap rows of 24 bits have blue first, PNG rows red, so channel 0 goes to offset 2.
        dest[x * 3 + 2 - c] = alpha == 255 ? color : Blend(color, alpha);
      }
    }
  }
}

// False when the data end before the last row: what was read so far stays.
bool TDecoder::ReadPass(TStream& data, TBitmap& bitmap, const TPass& pass) {
  // Columns of this pass, rounded up: a start at 4 and a step of 8 give 1 for a picture 5 wide and
  // 0 for one 4 wide. An empty pass has no bytes in the data, not even filter types, so nothing
  // may be read for it.
  const int count = (width_ - pass.FirstColumn + pass.ColumnStep - 1) / pass.ColumnStep;
  if (count <= 0 || pass.FirstRow >= height_) return true;
  const auto rowBytes = static_cast<int>((int64_t{count} * depth_ * channels_ + 7) / 8);
  const int pixelBytes = std::max(channels_ * depth_ / 8, 1);
  // Both buffers begin with the filter byte. prior is zero at the start of each pass, which is
  // what the filters expect above the first row.
  std::vector<uint8_t> row(static_cast<size_t>(rowBytes) + 1), prior(row.size());
  for (int y = pass.FirstRow; y < height_; y += pass.RowStep) {
    if (data.Read(row.data(), rowBytes + 1) != rowBytes + 1 || row[0] > 4) return false;
    UnfilterRow(row[0], row.data() + 1, prior.data() + 1, rowBytes, pixelBytes);
    StoreRow(row.data() + 1, bitmap.GetScanLine(y), pass, count);
    for (int k = 0; k < count && !Alpha.empty(); k++) {
      Alpha[static_cast<size_t>(y) * static_cast<size_t>(width_) +
            static_cast<size_t>(pass.FirstColumn + k * pass.ColumnStep)] = AlphaAt(row.data() + 1, k);
    }
    row.swap(prior);
  }
  return true;
}

std::unique_ptr<TBitmap> TDecoder::Decode() {
  // The order counts: the header sets the type and depth that MakePalette looks at, and the
  // palette colours go through the gamma table.
  ReadHeader();
  MakeGammaTable();
  const std::vector<COLORREF> palette = MakePalette();
  const TPixelFormat format = palette.empty() ? pf24bit : depth_ == 1 ? pf1bit : depth_ < 8 ? pf4bit : pf8bit;
  auto bitmap = std::make_unique<TBitmap>(width_, height_, format);
  bitmap->SetPalette(palette);
  TCustomMemoryStream packed(data_.data(), static_cast<int64_t>(data_.size()));
  TZDecompressionStream data(packed);
  static constexpr TPass all[] = {{0, 0, 1, 1}};
  static constexpr TPass interlaced[] = {{0, 0, 8, 8}, {0, 4, 8, 8}, {4, 0, 8, 4}, {0, 2, 4, 4},
                                         {2, 0, 4, 2}, {0, 1, 2, 2}, {1, 0, 2, 1}};
  const bool adam7 = header_[12] == 1;
  if (type_ == ctGreyAlpha || type_ == ctRGBA || !transparency_.empty()) {
    Alpha.assign(static_cast<size_t>(width_) * static_cast<size_t>(height_), 255);
  }
  for (int i = 0; i < (adam7 ? 7 : 1); i++) {
    // The passes follow each other in one zlib stream; once a row is missing or bad, the start of
    // later passes is lost, so the loop ends.
    if (!ReadPass(data, *bitmap, adam7 ? interlaced[i] : all[i])) break;
  }
  return bitmap;
}

// --- Writing

void WriteChunk(TStream& stream, std::string_view type, std::string_view content) {
  stream.WriteBuffer(StoreBE32(static_cast<uint32_t>(content.size())).data(), 4);
  stream.WriteBuffer(type.data(), 4);
  stream.WriteBuffer(content.data(), static_cast<int64_t>(content.size()));
  const uint32_t crc = UpdateCRC32(UpdateCRC32(0, type.data(), type.size()), content.data(), content.size());
  stream.WriteBuffer(StoreBE32(crc).data(), 4);
}

// Filters a row with the type that leaves the smallest differences. The first byte of the result is the type.
void FilterRow(const std::vector<uint8_t>& row, const std::vector<uint8_t>& prior, int pixelBytes,
               std::vector<uint8_t>& best) {
  std::vector<uint8_t> tried(row.size() + 1);
  int64_t least = INT64_MAX;
  for (uint8_t filter = 0; filter <= 4; filter++) {
    tried[0] = filter;
    int64_t sum = 0;
    for (size_t i = 0; i < row.size(); i++) {
      const int difference = row[i] - Predict(filter, row.data(), prior.data(), static_cast<int>(i), pixelBytes);
      tried[i + 1] = static_cast<uint8_t>(difference);
      // A difference is taken as signed, so that 255, which is -1, counts as 1 and not as a large
      // step.
      sum += std::abs(static_cast<int8_t>(difference));
    }
    // The first filter always beats INT64_MAX, so best gets set; on a tie the lower type stays.
    // After the swap, tried holds the caller's old buffer, whose size may differ.
    if (sum < least) least = sum, best.swap(tried), tried.resize(row.size() + 1);
  }
}

// A pixel's own colour, from what it looks like on white.
uint8_t WithoutWhite(uint32_t channel, int alpha) {
  // Blend gave alpha * colour / 255 + 255 - alpha; taking off 255 - alpha leaves the colour
  // multiplied by its alpha. 200 at alpha 128 is stored as 227 and comes back as 100. The lower
  // bound catches pixels darker than their alpha permits.
  return static_cast<uint8_t>(std::max(0, static_cast<int>(channel & 0xFF) - 255 + alpha));
}

}  // namespace

void TPNGImage::LoadFromStream(TStream& stream) {
  TDecoder decoder(stream);
  const std::unique_ptr<TBitmap> bitmap = decoder.Decode();
  Assign(bitmap.get());
  // Has to follow Assign, which leaves no alpha when the source is a plain TBitmap.
  SetAlpha(std::move(decoder.Alpha));
}

void TPNGImage::Assign(const TPersistent* source) {
  // Taken before the pixels change and set after them, since Changed drops an array that does not
  // fit the current size.
  std::vector<uint8_t> alpha;
  if (auto* png = dynamic_cast<const TPNGImage*>(source)) alpha = png->alpha_;
  if (auto* gif = dynamic_cast<const TGIFImage*>(source)) alpha = gif->GetAlpha();
  TBitmap::Assign(source);
  SetAlpha(std::move(alpha));
}

void TPNGImage::SetAlpha(std::vector<uint8_t> alpha) {
  const bool covers = std::all_of(alpha.begin(), alpha.end(), [](uint8_t share) { return share == 255; });
  alpha_ = covers ? std::vector<uint8_t>() : std::move(alpha);
  Changed();
}

void TPNGImage::Changed() {
  // The layer is made from pixels and alpha together, so a change to either makes it stale.
  layer_.reset();
  if (alpha_.size() != static_cast<size_t>(GetWidth()) * static_cast<size_t>(GetHeight())) alpha_.clear();
  TBitmap::Changed();
}

TBitmap& TPNGImage::Layer() {
  if (layer_) return *layer_;
  layer_ = std::make_unique<TBitmap>(GetWidth(), GetHeight(), pf32bit);
  std::vector<uint32_t> row(static_cast<size_t>(GetWidth()));
  // Needs an alpha value for each pixel: the pointer runs through the array in step with the rows,
  // so Draw looks at alpha_.empty() first.
  const uint8_t* alpha = alpha_.data();
  for (int y = 0; y < GetHeight(); y++) {
    GetRow(y, row.data());
    for (uint32_t& pixel : row) {
      const int share = *alpha++;
      pixel = static_cast<uint32_t>(share) << 24 | static_cast<uint32_t>(WithoutWhite(pixel >> 16, share)) << 16 |
              static_cast<uint32_t>(WithoutWhite(pixel >> 8, share)) << 8 | WithoutWhite(pixel, share);
    }
    std::memcpy(layer_->GetScanLine(y), row.data(), row.size() * 4);
  }
  return *layer_;
}

void TPNGImage::Draw(TCanvas& canvas, const RECT& rect) {
  if (alpha_.empty()) return TBitmap::Draw(canvas, rect);
  AlphaBlend(canvas.GetHandle(), rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top,
             Layer().GetCanvas().GetHandle(), 0, 0, GetWidth(), GetHeight(), {});
}

void TPNGImage::SaveToStream(TStream& stream) {
  // A palette is written only for an opaque picture; there is no tRNS chunk, so alpha turns
  // indexed pixels into RGBA.
  const bool indexed = BitsPerPixel(GetPixelFormat()) <= 8 && alpha_.empty();
  const size_t channels = alpha_.empty() ? 3 : 4;
  stream.WriteBuffer(Signature.data(), static_cast<int64_t>(Signature.size()));
  std::string header = StoreBE32(static_cast<uint32_t>(GetWidth())) + StoreBE32(static_cast<uint32_t>(GetHeight()));
  header += static_cast<char>(indexed ? BitsPerPixel(GetPixelFormat()) : 8);
  header += static_cast<char>(indexed ? ctPalette : alpha_.empty() ? ctRGB : ctRGBA);
  header.append(3, '\0');
  WriteChunk(stream, "IHDR", header);
  if (indexed) {
    std::string palette;
    for (const COLORREF color : GetPalette()) {
      for (const BYTE channel : {GetRValue(color), GetGValue(color), GetBValue(color)})
        palette += static_cast<char>(channel);
    }
    WriteChunk(stream, "PLTE", palette);
  }

  TMemoryStream packed;
  {
    TZCompressionStream data(packed, 6);
    const size_t rowBytes = indexed ? static_cast<size_t>(GetWidth() * BitsPerPixel(GetPixelFormat()) + 7) / 8
                                    : static_cast<size_t>(GetWidth()) * channels;
    std::vector<uint8_t> row(rowBytes), prior(rowBytes), filtered(rowBytes + 1);
    std::vector<uint32_t> pixels(static_cast<size_t>(GetWidth()));
    for (int y = 0; y < GetHeight(); y++) {
      if (indexed) {  // differences of indices mean nothing
        // filtered[0] keeps its initial 0, the type of an unfiltered row.
        std::memcpy(filtered.data() + 1, ReadScanLine(y), rowBytes);
      } else {
        GetRow(y, pixels.data());
        for (size_t x = 0; x < pixels.size(); x++) {
          const int alpha = alpha_.empty() ? 255 : alpha_[static_cast<size_t>(y) * pixels.size() + x];
          for (size_t c = 0; c < 3; c++) {
            const int own = WithoutWhite(pixels[x] >> (16 - 8 * c), alpha);
            // Undoes the multiplication by alpha: 100 at alpha 128 gives 199, where 200 may have
            // been before, as rounding costs a little. Alpha 0 has no colour left and must not be
            // a divisor; it becomes white.
            row[x * channels + c] = static_cast<uint8_t>(alpha == 0 ? 255 : std::min(255, own * 255 / alpha));
          }
          if (channels == 4) row[x * 4 + 3] = static_cast<uint8_t>(alpha);
        }
        FilterRow(row, prior, static_cast<int>(channels), filtered);
        row.swap(prior);
      }
      data.WriteBuffer(filtered.data(), static_cast<int64_t>(filtered.size()));
    }
    // packed is read only after Finish and the end of this block, when the compressed data are
    // complete.
    data.Finish();
  }
  WriteChunk(stream, "IDAT", packed.Bytes());
  WriteChunk(stream, "IEND", {});
}
