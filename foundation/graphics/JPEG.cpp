/*
 * Reads and writes JPEG pictures with libjpeg, holding a picture as compressed bytes, as a bitmap
 * or as both. Loading keeps the bytes and reads only their header; GetBitmap decodes them on first
 * need, and Compress encodes the bitmap when a file is wanted. While there are bytes, they give
 * the size and are what is saved, so turning the pixels in TurnUpright has to drop them.
 * TDecompressor and TCompressor wrap the library's calls and return false after an error in it.
 */
#include "foundation/graphics/JPEG.h"

#include <csetjmp>
#include <cstdio>  // jpeglib.h needs it

#include <jpeglib.h>

#include "foundation/core/Errors.h"
#include "foundation/graphics/TurnedBitmap.h"
#include "platform/Printing.h"

namespace {

// The library's errors raise EAbort instead of ending the process. It is C code: the way out of it is a long jump to
// the function that called it, which may own nothing that needs a destructor.
struct TErrorManager : jpeg_error_mgr {
  // The place to return to. It is dead once the function that set it has returned, so Start,
  // Begin, ReadRow and their counterparts for writing each set it anew.
  std::jmp_buf Exit;
};

jpeg_error_mgr* PrepareErrors(TErrorManager& errors) {
  jpeg_error_mgr* base = jpeg_std_error(&errors);
  base->error_exit = [](j_common_ptr info) { std::longjmp(static_cast<TErrorManager*>(info->err)->Exit, 1); };
  base->output_message = [](j_common_ptr) {};
  return base;
}

// A hostile file can hold thousands of scans over the whole picture, each as slow as the first.
constexpr int MaxScans = 500;

// To be used in the order Start, Begin, ReadRow. The destructor also works after a failed Start,
// because the struct begins zeroed and the library then finds nothing to release.
struct TDecompressor : jpeg_decompress_struct {
  TErrorManager Errors;
  jpeg_progress_mgr Progress{};

  TDecompressor() : jpeg_decompress_struct{} { err = PrepareErrors(Errors); }
  ~TDecompressor() { jpeg_destroy_decompress(this); }

  bool Start(const std::string& bytes) {
    if (setjmp(Errors.Exit)) return false;
    // Clears the struct except for err, which must already be set; progress therefore has to be
    // assigned after it.
    jpeg_create_decompress(this);
    Progress.progress_monitor = [](j_common_ptr info) {
      if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > MaxScans) info->err->error_exit(info);
    };
    progress = &Progress;
    jpeg_mem_src(this, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
    jpeg_read_header(this, TRUE);
    return true;
  }

  // False when it ends early; the rows read so far stand in target.
  bool Begin() {
    if (setjmp(Errors.Exit)) return false;
    // YCCK is turned into CMYK by the library, and that into RGB below.
    out_color_space = jpeg_color_space == JCS_GRAYSCALE                              ? JCS_GRAYSCALE
                      : jpeg_color_space == JCS_CMYK || jpeg_color_space == JCS_YCCK ? JCS_CMYK
                                                                                     : JCS_RGB;
    return jpeg_start_decompress(this);
  }
  bool ReadRow(uint8_t* row) {
    if (setjmp(Errors.Exit)) return false;
    return jpeg_read_scanlines(this, &row, 1) == 1;
  }
};

// Changes the library's order to blue, green, red. Inks are stored inverted: 255 is none.
void StoreRow(const TDecompressor& decoder, const uint8_t* source, uint8_t* dest) {
  const auto width = static_cast<size_t>(decoder.output_width);
  if (decoder.out_color_space == JCS_GRAYSCALE) {
    std::memcpy(dest, source, width);
    return;
  }
  const bool inks = decoder.out_color_space == JCS_CMYK;
  for (size_t x = 0; x < width; x++) {
    const uint8_t* pixel = source + x * (inks ? 4 : 3);
    for (size_t c = 0; c < 3; c++) {
      // Red, at c = 0, goes to the third byte. An ink is scaled by black and rounded: 200 with
      // black at 128 gives (25600 + 127) / 255 = 100.
      dest[x * 3 + 2 - c] = inks ? static_cast<uint8_t>((pixel[c] * pixel[3] + 127) / 255) : pixel[c];
    }
  }
}

std::unique_ptr<TBitmap> Decode(const std::string& bytes) {
  auto decoder = std::make_unique<TDecompressor>();
  if (!decoder->Start(bytes)) throw EAbort();
  CheckPictureSize(decoder->image_width, decoder->image_height, static_cast<int64_t>(bytes.size()));
  const bool grey = decoder->jpeg_color_space == JCS_GRAYSCALE;
  auto bitmap = std::make_unique<TBitmap>(static_cast<int>(decoder->image_width),
                                          static_cast<int>(decoder->image_height), grey ? pf8bit : pf24bit);
  // Palette entry i is grey i, so StoreRow can copy the brightness values as indexes.
  if (grey) {
    std::vector<COLORREF> ramp;
    for (int i = 0; i < 256; i++) ramp.push_back(RGB(i, i, i));
    bitmap->SetPalette(ramp);
  }
  // From here on an error in the library no longer throws: the bitmap is returned with the rows
  // read until then.
  if (!decoder->Begin()) return bitmap;
  std::vector<uint8_t> row(size_t{decoder->output_width} * static_cast<size_t>(decoder->output_components));
  for (int y = 0; y < bitmap->GetHeight() && decoder->ReadRow(row.data()); y++) {
    StoreRow(*decoder, row.data(), bitmap->GetScanLine(y));
  }
  return bitmap;
}

// To be used in the order Start, WriteRow for each row, Finish; Output and Size describe the whole
// file only after Finish. The library allocates Output with malloc and leaves it to the caller,
// hence the free.
struct TCompressor : jpeg_compress_struct {
  TErrorManager Errors;
  unsigned char* Output = nullptr;
  unsigned long Size = 0;

  TCompressor() : jpeg_compress_struct{} { err = PrepareErrors(Errors); }
  ~TCompressor() {
    jpeg_destroy_compress(this);
    std::free(Output);
  }
  bool Start(int width, int height) {
    if (setjmp(Errors.Exit)) return false;
    jpeg_create_compress(this);
    jpeg_mem_dest(this, &Output, &Size);
    image_width = static_cast<JDIMENSION>(width);
    image_height = static_cast<JDIMENSION>(height);
    input_components = 3;
    in_color_space = JCS_RGB;
    // Chooses its settings by in_color_space, which must be set before. It also sets a quality, so
    // jpeg_set_quality has to follow.
    jpeg_set_defaults(this);  // brightness at full size, colours at half of it
    jpeg_set_quality(this, 90, TRUE);
    jpeg_start_compress(this, TRUE);
    return true;
  }
  bool WriteRow(uint8_t* row) {
    if (setjmp(Errors.Exit)) return false;
    return jpeg_write_scanlines(this, &row, 1) == 1;
  }
  bool Finish() {
    if (setjmp(Errors.Exit)) return false;
    jpeg_finish_compress(this);
    return true;
  }
};

std::string Encode(const TBitmap& bitmap) {
  auto encoder = std::make_unique<TCompressor>();
  if (!encoder->Start(bitmap.GetWidth(), bitmap.GetHeight())) throw EAbort();
  std::vector<uint32_t> pixels(static_cast<size_t>(bitmap.GetWidth()));
  std::vector<uint8_t> row(pixels.size() * 3);
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    bitmap.GetRow(y, pixels.data());
    for (size_t x = 0; x < pixels.size(); x++) {
      // GetRow gives red in bits 16 to 23 and the library wants red first: 0xFF8000 becomes 255,
      // 128, 0.
      for (size_t c = 0; c < 3; c++) row[x * 3 + c] = static_cast<uint8_t>(pixels[x] >> (16 - 8 * c));
    }
    if (!encoder->WriteRow(row.data())) throw EAbort();
  }
  if (!encoder->Finish()) throw EAbort();
  return {reinterpret_cast<const char*>(encoder->Output), encoder->Size};
}

// Where the camera has noted the picture's orientation: the byte of entry 0x112 of the first table of a TIFF file
// within the JPEG file. 0 when it hasn't.
size_t FindOrientation(std::string_view file) {
  const auto word = [&file](size_t at, bool low) {
    if (at + 2 > file.size()) return 0;
    const auto a = static_cast<uint8_t>(file[at]), b = static_cast<uint8_t>(file[at + 1]);
    return low ? b << 8 | a : a << 8 | b;
  };
  // Walks the segments that follow the two-byte start marker. A length counts its own two bytes
  // but not the marker's, hence the 2 added. The walk ends at the picture data (0xFFDA) or past
  // the end of the file, where word gives 0.
  for (size_t at = 2; word(at, false) >= 0xFFC0 && word(at, false) != 0xFFDA;
       at += 2 + static_cast<size_t>(std::max(2, word(at + 2, false)))) {
    if (word(at, false) != 0xFFE1 || file.substr(std::min(at + 4, file.size()), 6) != std::string_view("Exif\0\0", 6))
      continue;
    // Skips the marker, the length and the six Exif bytes. A segment at 2 has its TIFF header at
    // 12; a table offset of 8 then puts the table at 20, its first entry at 22 and that entry's
    // value byte at 30, or at 31 when high bytes come first.
    const size_t start = at + 10;
    const bool low = word(start, false) == 0x4949;
    const size_t table = start + static_cast<size_t>(word(start + (low ? 4 : 6), low));  // always near the start
    for (int i = 0; i < word(table, low); i++) {
      const size_t entry = table + 2 + static_cast<size_t>(i) * 12, value = entry + (low ? 8 : 9);
      if (word(entry, low) == 0x112) return value < file.size() ? value : 0;
    }
    return 0;
  }
  return 0;
}

// A missing entry and a value of 0 count as 1, upright; values above 8 count as 8.
int ReadOrientation(std::string_view file) {
  const size_t at = FindOrientation(file);
  return at == 0 ? 1 : std::clamp<int>(static_cast<uint8_t>(file[at]), 1, 8);
}

}  // namespace

std::string WithoutOrientation(std::string_view file) {
  std::string plain(file);
  if (ReadOrientation(file) != 1) plain[FindOrientation(file)] = 1;
  return plain;
}

void TJPEGImage::TurnUpright() {
  const int orientation = data_ ? ReadOrientation(data_->Bytes) : 1;
  if (orientation == 1) return;
  // GetBitmap may still have to decode the bytes, so this comes before they are dropped. With
  // data_ gone, the next save encodes the turned pixels.
  std::unique_ptr<TBitmap> upright = TurnedBitmap(GetBitmap(), orientation);
  data_.reset();
  bitmap_ = std::move(upright);
  Changed();
}

void TJPEGImage::Assign(const TPersistent* source) {
  if (auto* jpeg = dynamic_cast<const TJPEGImage*>(source)) {
    data_ = jpeg->data_;
    bitmap_.reset();
    if (!data_ && jpeg->bitmap_) {
      bitmap_ = std::make_unique<TBitmap>();
      bitmap_->Assign(jpeg->bitmap_.get());
    }
  } else if (auto* bitmap = dynamic_cast<const TBitmap*>(source); bitmap || !source) {
    data_.reset();
    bitmap_ = std::make_unique<TBitmap>();
    bitmap_->Assign(bitmap);
  } else {
    TPersistent::Assign(source);
    return;
  }
  Changed();
}

void TJPEGImage::AssignTo(TPersistent& destination) const {
  if (dynamic_cast<TBitmap*>(&destination)) destination.Assign(&GetBitmap());
}

void TJPEGImage::Draw(TCanvas& canvas, const RECT& rect) {
  if (data_ && data_->IsCommon && PrintJpeg(canvas.GetHandle(), rect, data_->Bytes)) return;
  canvas.StretchDraw(rect, &GetBitmap());
}
bool TJPEGImage::IsEmpty() const { return !data_ && (!bitmap_ || bitmap_->IsEmpty()); }
int TJPEGImage::GetWidth() const { return data_ ? data_->Width : bitmap_ ? bitmap_->GetWidth() : 0; }
int TJPEGImage::GetHeight() const { return data_ ? data_->Height : bitmap_ ? bitmap_->GetHeight() : 0; }

// Takes everything from the current position to the end of the stream; if nothing is there, the
// picture becomes empty. An unreadable header throws before data_ is replaced, so the former
// picture stays.
void TJPEGImage::LoadFromStream(TStream& stream) {
  auto data = std::make_shared<TJPEGData>();
  const int64_t size = std::max<int64_t>(stream.GetSize() - stream.GetPosition(), 0);
  data->Bytes.resize(static_cast<size_t>(size));
  stream.ReadBuffer(data->Bytes.data(), size);
  if (size > 0) {
    auto decoder = std::make_unique<TDecompressor>();
    if (!decoder->Start(data->Bytes)) throw EAbort();
    data->Width = static_cast<int>(decoder->image_width);
    data->Height = static_cast<int>(decoder->image_height);
    data->IsCommon =
        !decoder->arith_code && (decoder->jpeg_color_space == JCS_GRAYSCALE || decoder->jpeg_color_space == JCS_YCbCr);
  }
  data_ = size > 0 ? std::move(data) : nullptr;
  bitmap_.reset();
  Changed();
}

void TJPEGImage::SaveToStream(TStream& stream) {
  // Loaded bytes are written back unchanged; only a picture without them is encoded. An empty one
  // writes nothing.
  Compress();
  if (data_) stream.WriteBuffer(data_->Bytes.data(), static_cast<int64_t>(data_->Bytes.size()));
}

// The bitmap stays beside the new bytes, so GetBitmap goes on giving the pixels without the losses
// of compression.
void TJPEGImage::Compress() {
  if (data_ || IsEmpty()) return;
  auto data = std::make_shared<TJPEGData>();
  data->Bytes = Encode(*bitmap_);
  data->Width = bitmap_->GetWidth();
  data->Height = bitmap_->GetHeight();
  data->IsCommon = true;
  data_ = std::move(data);
}

TBitmap& TJPEGImage::GetBitmap() const {
  if (!bitmap_) bitmap_ = data_ ? Decode(data_->Bytes) : std::make_unique<TBitmap>();
  return *bitmap_;
}
