/*
 * Keeps a metafile behind a shared image and moves it between streams, device contexts and GDI
 * handles. Copies of a TMetafile point to the same image; the size setters and ReleaseHandle go
 * through UniqueImage, which splits off a copy first, while loading and SetHandle put a new image
 * in place of the old one. A WMF is converted to an enhanced metafile on reading and back on
 * writing, so drawing deals with one kind of handle. A recording canvas passes its result to
 * SetHandle when it is destroyed.
 */
#include "foundation/graphics/Metafile.h"

#include <cstring>

#include "foundation/core/Errors.h"

namespace {

// Stands before a WMF's records and gives its size.
struct TPlaceableHeader {
  uint16_t Key[2] = {0xCDD7, 0x9AC6}, Handle = 0;
  int16_t Left = 0, Top = 0, Right = 0, Bottom = 0;
  uint16_t UnitsPerInch = 0, Reserved[2] = {}, Checksum = 0;

  bool IsValid() const { return Key[0] == 0xCDD7 && Key[1] == 0x9AC6; }
  // XOR of the ten words before Checksum, so it has to be called after the other fields have their
  // final values.
  void SetChecksum() {
    uint16_t words[11];
    std::memcpy(words, this, sizeof words);
    Checksum = 0;
    for (int i = 0; i < 10; i++) Checksum ^= words[i];
  }
};
// The struct is copied to and from files as raw bytes, so padding would shift the fields: 4 + 2 +
// 8 + 2 + 4 + 2 = 22.
static_assert(sizeof(TPlaceableHeader) == 22);

constexpr int MaxMetafileSize = 1 << 30;

// Takes the bytes from the current position to the end. Nothing left, or more than 1 GiB, ends in
// EAbort; the limit also lets the callers cast the length to UINT.
std::string ReadRest(TStream& stream) {
  const int64_t size = stream.GetSize() - stream.GetPosition();
  if (size <= 0 || size > MaxMetafileSize) throw EAbort();
  std::string bytes(static_cast<size_t>(size), '\0');
  stream.ReadBuffer(bytes.data(), size);
  return bytes;
}

const BYTE* Bytes(const std::string& text) { return reinterpret_cast<const BYTE*>(text.data()); }

}  // namespace

// Owns the GDI handle and deletes it with the last TMetafile that shares the image. It cannot be
// copied, since two owners would delete the same handle twice.
struct TMetafile::TMetafileImage {
  TMetafileImage() = default;
  ~TMetafileImage() {
    if (Handle) DeleteEnhMetaFile(Handle);
  }
  TMetafileImage(const TMetafileImage&) = delete;
  TMetafileImage& operator=(const TMetafileImage&) = delete;

  HENHMETAFILE Handle = nullptr;
  int MMWidth = 0, MMHeight = 0;
  int UnitsPerInch = 0;                     // of a WMF; 0 for an enhanced metafile
  int PendingWidth = 0, PendingHeight = 0;  // pixels, asked for before there is a picture

  // Hundredths of a millimetre in pixels of the device for which it was made. That of a WMF is a screen as all pictures
  // know it, whatever the desktop's scale.
  int ToPixels(int mm, bool horizontal) const {
    // An enhanced metafile carries the pixels and millimetres of its reference device: with 1600
    // pixels on 320 mm, 8000 hundredths give 8000 * 1600 / 32000 = 400 pixels.
    ENHMETAHEADER header;
    if (UnitsPerInch != 0) return MulDiv(mm, 96, 2540);
    if (!GetEnhMetaFileHeader(Handle, sizeof header, &header)) return 0;
    return horizontal ? MulDiv(mm, header.szlDevice.cx, header.szlMillimeters.cx * 100)
                      : MulDiv(mm, header.szlDevice.cy, header.szlMillimeters.cy * 100);
  }
};

TMetafile::TMetafile() : image_(std::make_shared<TMetafileImage>()) { transparent_ = true; }
TMetafile::~TMetafile() = default;

void TMetafile::Assign(const TPersistent* source) {
  if (!source) {
    image_ = std::make_shared<TMetafileImage>();
    Enhanced = true;
  } else if (auto* metafile = dynamic_cast<const TMetafile*>(source)) {
    image_ = metafile->image_;
    Enhanced = metafile->Enhanced;
  } else {
    TPersistent::Assign(source);
    return;
  }
  Changed();
}

TMetafile::TMetafileImage& TMetafile::UniqueImage() {
  if (image_.use_count() > 1) {
    auto copy = std::make_shared<TMetafileImage>();
    if (image_->Handle) copy->Handle = CopyEnhMetaFileW(image_->Handle, nullptr);
    copy->MMWidth = image_->MMWidth;
    copy->MMHeight = image_->MMHeight;
    copy->UnitsPerInch = image_->UnitsPerInch;
    copy->PendingWidth = image_->PendingWidth;
    copy->PendingHeight = image_->PendingHeight;
    image_ = std::move(copy);
  }
  return *image_;
}

bool TMetafile::IsEmpty() const { return !image_->Handle; }
int TMetafile::GetMMWidth() const { return image_->MMWidth; }
int TMetafile::GetMMHeight() const { return image_->MMHeight; }
int TMetafile::GetWidth() const {
  return image_->Handle ? image_->ToPixels(image_->MMWidth, true) : image_->PendingWidth;
}
int TMetafile::GetHeight() const {
  return image_->Handle ? image_->ToPixels(image_->MMHeight, false) : image_->PendingHeight;
}

void TMetafile::SetMMSize(int width, int height) {
  if (width == GetMMWidth() && height == GetMMHeight()) return;
  TMetafileImage& image = UniqueImage();
  image.MMWidth = width;
  image.MMHeight = height;
  image.PendingWidth = image.PendingHeight = 0;
  Changed();
}

void TMetafile::SetPixelSize(int width, int height) {
  if (!image_->Handle) {
    TMetafileImage& image = UniqueImage();
    image.PendingWidth = width;
    image.PendingHeight = height;
    return;
  }
  // The scale is measured on a long stretch to keep rounding small: for a WMF, 100000 hundredths
  // are 3780 pixels, so a width of 96 becomes 96 * 100000 / 3780 = 2540.
  const int horizontal = image_->ToPixels(100'000, true), vertical = image_->ToPixels(100'000, false);
  SetMMSize(MulDiv(width, 100'000, horizontal), MulDiv(height, 100'000, vertical));
}

void TMetafile::Draw(TCanvas& canvas, const RECT& rect) {
  if (!image_->Handle) return;
  // PlayEnhMetaFile counts the right and bottom edges as part of its rectangle, unlike the RECT
  // given here.
  const RECT inner{rect.left, rect.top, rect.right - 1, rect.bottom - 1};
  PlayEnhMetaFile(canvas.GetHandle(), image_->Handle, &inner);
}

// --- Handles

HENHMETAFILE TMetafile::GetHandle() const { return image_->Handle; }

void TMetafile::SetHandle(HENHMETAFILE handle) {
  auto image = std::make_shared<TMetafileImage>();
  if (handle) {
    ENHMETAHEADER header;
    // Thrown before the image takes the handle, so on failure the caller still owns it and the old
    // picture stays.
    if (!GetEnhMetaFileHeader(handle, sizeof header, &header)) throw EAbort();
    const auto extent = [](int64_t from, int64_t to) {
      // A reversed or empty frame still gives a size of 1, and 64 bits keep the subtraction from
      // overflowing.
      return static_cast<int>(std::clamp<int64_t>(to - from, 1, 10'000'000));
    };
    image->Handle = handle;
    image->MMWidth = extent(header.rclFrame.left, header.rclFrame.right);
    image->MMHeight = extent(header.rclFrame.top, header.rclFrame.bottom);
  }
  image_ = std::move(image);
  Changed();
}

// A shared image is copied first, so the other metafiles keep their picture and the caller gets a
// handle that no image deletes.
HENHMETAFILE TMetafile::ReleaseHandle() { return std::exchange(UniqueImage().Handle, nullptr); }

// --- Files

void TMetafile::LoadFromStream(TStream& stream) {
  ENHMETAHEADER header;
  const int64_t start = stream.GetPosition();
  const bool enhanced = stream.Read(&header, sizeof header) == sizeof header && header.iType == 1 &&
                        header.dSignature == ENHMETAHEADER().dSignature;
  // The look at the header has moved the position, and both readers take everything from the
  // current position on.
  stream.SetPosition(start);
  if (enhanced) {
    ReadEMF(stream);
  } else {
    ReadWMF(stream);
  }
}

void TMetafile::ReadEMF(TStream& stream) {
  const std::string bytes = ReadRest(stream);
  const HENHMETAFILE handle = SetEnhMetaFileBits(static_cast<UINT>(bytes.size()), Bytes(bytes));
  if (!handle) throw EAbort();
  Enhanced = true;
  SetHandle(handle);
}

void TMetafile::ReadWMF(TStream& stream, int64_t widthEMU, int64_t heightEMU) {
  std::string bytes = ReadRest(stream);
  TPlaceableHeader header;
  // The default key is valid; without this line, a file too short for the copy below would pass
  // IsValid and have its bytes erased.
  header.Key[0] = 0;
  if (bytes.size() > sizeof header) std::memcpy(static_cast<void*>(&header), bytes.data(), sizeof header);
  auto image = std::make_shared<TMetafileImage>();
  if (header.IsValid()) {
    bytes.erase(0, sizeof header);
    image->UnitsPerInch = header.UnitsPerInch == 0 ? 96 : header.UnitsPerInch;
    image->MMWidth = MulDiv(std::abs(header.Right - header.Left), 2540, image->UnitsPerInch);
    image->MMHeight = MulDiv(std::abs(header.Bottom - header.Top), 2540, image->UnitsPerInch);
  } else {
    const auto extent = [](int64_t emu) {
      // A size that is missing, negative or at least 1000 inches is replaced by one inch; below
      // that limit the quotient fits an int.
      const int64_t inch = 914400, size = emu > 0 && emu < inch * 1000 ? emu : inch;
      return MulDiv(static_cast<int>(size * 2540 / inch), 100, 96);
    };
    image->UnitsPerInch = 96;
    image->MMWidth = extent(widthEMU);
    image->MMHeight = extent(heightEMU);
  }
  const METAFILEPICT picture{MM_ANISOTROPIC, image->MMWidth, image->MMHeight, nullptr};
  image->Handle = SetWinMetaFileBits(static_cast<UINT>(bytes.size()), Bytes(bytes), nullptr, &picture);
  if (!image->Handle) throw EAbort();
  image_ = std::move(image);
  Enhanced = false;
  Changed();
}

void TMetafile::SaveToStream(TStream& stream) {
  if (!image_->Handle) return;
  if (!Enhanced) {
    WriteWMF(stream);
    return;
  }
  std::string bytes(GetEnhMetaFileBits(image_->Handle, 0, nullptr), '\0');
  GetEnhMetaFileBits(image_->Handle, static_cast<UINT>(bytes.size()), reinterpret_cast<BYTE*>(bytes.data()));
  stream.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
}

void TMetafile::WriteWMF(TStream& stream) {
  TPlaceableHeader header;
  // The box has 16 bits: big pictures take coarser units.
  int units = image_->UnitsPerInch == 0 ? 1440 : image_->UnitsPerInch;
  while (units > 1 && MulDiv(std::max(image_->MMWidth, image_->MMHeight), units, 2540) > INT16_MAX) units /= 2;
  // With 1440 units to the inch, 100000 hundredths of a millimetre would be 56693, above 32767; at
  // 720 units they are 28346 and fit.
  header.UnitsPerInch = static_cast<uint16_t>(units);
  header.Right = static_cast<int16_t>(MulDiv(image_->MMWidth, units, 2540));
  header.Bottom = static_cast<int16_t>(MulDiv(image_->MMHeight, units, 2540));
  header.SetChecksum();
  std::string bytes(GetWinMetaFileBits(image_->Handle, 0, nullptr, MM_ANISOTROPIC, ScreenDC), '\0');
  if (bytes.empty()) throw EAbort();
  GetWinMetaFileBits(image_->Handle, static_cast<UINT>(bytes.size()), reinterpret_cast<BYTE*>(bytes.data()),
                     MM_ANISOTROPIC, ScreenDC);
  stream.WriteBuffer(&header, sizeof header);
  stream.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
}

std::string WithPlaceableHeader(std::string_view wmf, int widthTwips, int heightTwips) {
  TPlaceableHeader header;
  // The key as it lies in a file, low byte first: records that already have a header are returned
  // unchanged.
  if (wmf.starts_with("\xD7\xCD\xC6\x9A")) return std::string(wmf);
  int units = 1440;
  while (units > 1 && MulDiv(std::max(widthTwips, heightTwips), units, 1440) > INT16_MAX) units /= 2;
  header.UnitsPerInch = static_cast<uint16_t>(units);
  header.Right = static_cast<int16_t>(MulDiv(widthTwips, units, 1440));
  header.Bottom = static_cast<int16_t>(MulDiv(heightTwips, units, 1440));
  header.SetChecksum();
  std::string bytes(sizeof header, '\0');
  std::memcpy(bytes.data(), &header, sizeof header);
  return bytes.append(wmf);
}

// --- Recording

TMetafileCanvas::TMetafileCanvas(TMetafile& metafile, HDC referenceDC) : metafile_(metafile) {
  const HDC reference = referenceDC ? referenceDC : ScreenDC;
  // The metafile's own size, else the pixels asked for, else the whole device.
  const auto extent = [reference](int mm, int pixels, int deviceMM, int devicePixels) {
    // Hundredths of a millimetre, as CreateEnhMetaFileW wants its frame: 400 pixels on a device of
    // 320 mm and 1600 pixels are 400 * 32000 / 1600 = 8000.
    const int whole = GetDeviceCaps(reference, deviceMM) * 100;
    return mm > 0 ? mm : pixels > 0 ? MulDiv(pixels, whole, GetDeviceCaps(reference, devicePixels)) : whole;
  };
  const RECT frame{0, 0, extent(metafile.GetMMWidth(), metafile.GetWidth(), HORZSIZE, HORZRES),
                   extent(metafile.GetMMHeight(), metafile.GetHeight(), VERTSIZE, VERTRES)};
  SetHandle(CreateEnhMetaFileW(reference, nullptr, &frame, nullptr));
}

TMetafileCanvas::~TMetafileCanvas() {
  const HDC dc = GetHandle();
  // The canvas lets go of the DC before CloseEnhMetaFile ends it. The metafile has to outlive the
  // canvas, as it gets its new picture only here.
  SetHandle(nullptr);
  if (const HENHMETAFILE recording = CloseEnhMetaFile(dc)) metafile_.SetHandle(recording);
}
