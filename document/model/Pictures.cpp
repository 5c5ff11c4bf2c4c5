#include "document/model/Pictures.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/Shapes.h"
#include "document/model/WrapOutline.h"
#include "foundation/files/Environment.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/GIF.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

namespace {

constexpr int64_t MemoryBudget = 256 << 20;

int64_t loadedBytes;
std::vector<TDocGraphic*> loadedPictures;
const TDocGraphic* lastDrawn;

std::string SaveToBytes(TGraphic& graphic) {
  TMemoryStream stream;
  graphic.SaveToStream(stream);
  return std::string(stream.Bytes());
}

}  // namespace

int64_t PicturesLoadedBytes() { return loadedBytes; }
bool PicturesMemoryExceeded() { return loadedBytes > MemoryBudget; }

TDocGraphic::~TDocGraphic() {
  Unload();
  if (lastDrawn == this) lastDrawn = nullptr;
  DeleteFile();
}

void TDocGraphic::DeleteFile() {
  if (!fileName_.empty()) DeleteFileW(fileName_);
  fileName_.clear();
}

void TDocGraphic::StoreData(std::string_view bytes) {
  // The page shows a photo as it lies in the file; so must the programs that get it.
  const std::string photo = Kind == pkJpeg ? WithoutOrientation(bytes) : "";
  if (Kind == pkJpeg) bytes = photo;
  std::u16string fileName;
  std::string secret;
  if (shape_.Doc->Format == dfCOD) {
    secret = bytes;
  } else {
    fileName = MakeTempFileNameOfKind(0);
    // Only a scratch file: nobody waits for the disk. It is empty already; one that is emptied goes there at once.
    TFileStream file(fileName, OpenForWrite);
    file.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
  }
  Unload();
  DeleteFile();
  pngData_.clear();
  colourCount_ = 0;
  fileName_ = std::move(fileName);
  bytes_ = std::move(secret);
}

std::string TDocGraphic::ReadData() const { return fileName_.empty() ? bytes_ : LoadFileBytes(fileName_); }

bool TDocGraphic::SameData(const TDocGraphic& other) const {
  return Kind == other.Kind && (this == &other || ReadData() == other.ReadData());
}

TGraphic* TDocGraphic::Load() {
  if (picture_ || IsEmpty()) return picture_.get();
  if (Kind == pkNone) return nullptr;
  std::unique_ptr<TGraphic> picture;
  int64_t size = 0;
  try {
    const std::string bytes = ReadData();
    size = std::ssize(bytes);
    TCustomMemoryStream stream(bytes.data(), size);
    if (Kind == pkMetafile) {
      picture = std::make_unique<TMetafile>();
      picture->LoadFromStream(stream);
    } else {
      picture = LoadPicture(stream);  // some files call a GIF a PNG
      if (dynamic_cast<TGIFImage*>(picture.get())) {
        auto png = std::make_unique<TPNGImage>();
        png->Assign(picture.get());
        picture = std::move(png);
      }
    }
    if (!picture) return nullptr;
  } catch (const std::exception&) {
    return nullptr;  // it stays in the document, and shows nothing
  }
  picture_ = std::move(picture);
  ownBytes_ = Kind == pkMetafile ? size : int64_t{3} * picture_->GetWidth() * picture_->GetHeight();
  loadedBytes += ownBytes_;
  loadedPictures.push_back(this);
  return picture_.get();
}

void TDocGraphic::Unload() {
  if (!picture_) return;
  picture_.reset();
  dimmed_.reset();
  loadedBytes -= ownBytes_;
  std::erase(loadedPictures, this);
}

SIZE TDocGraphic::GetPixelSize() {
  const bool wasLoaded = IsLoaded();
  const TGraphic* picture = Load();
  const SIZE size = picture ? SIZE{picture->GetWidth(), picture->GetHeight()} : SIZE{};
  if (!wasLoaded && PicturesMemoryExceeded()) Unload();
  return size;
}

std::unique_ptr<TBitmap> TDocGraphic::GetBitmap() {
  auto bitmap = std::make_unique<TBitmap>();
  if (TGraphic* picture = Load()) {
    if (auto* metafile = dynamic_cast<TMetafile*>(picture)) {
      RenderMetafileToBitmap(*metafile, *bitmap, shape_.GetNaturalPixelSize());
    } else {
      bitmap->Assign(picture);
    }
    bitmap->SetPixelFormat24();
  }
  return bitmap;
}

TBitmap* TDocGraphic::GetDimmed(SIZE size) {
  const bool scales = dynamic_cast<TPNGImage*>(dimmed_.get()) != nullptr;
  if (dimmed_ && (scales || (dimmed_->GetWidth() == size.cx && dimmed_->GetHeight() == size.cy))) return dimmed_.get();
  TGraphic* picture = Load();
  if (!picture) return nullptr;
  if (auto* png = dynamic_cast<TPNGImage*>(picture); png && !png->GetAlpha().empty()) {
    auto dimmed = std::make_unique<TPNGImage>();
    dimmed->Assign(png);
    LightenBitmap(*dimmed);
    dimmed->SetAlpha(png->GetAlpha());
    dimmed_ = std::move(dimmed);
    return dimmed_.get();
  }
  dimmed_ = std::make_unique<TBitmap>(size.cx, size.cy, pf24bit);
  picture->Draw(dimmed_->GetCanvas(), {0, 0, size.cx, size.cy});
  LightenBitmap(*dimmed_);
  return dimmed_.get();
}

const std::string& TDocGraphic::GetPngData() {
  if (pngData_.empty() && Kind == pkMetafile && Load()) {
    TPNGImage png;
    png.Assign(GetBitmap().get());
    pngData_ = SaveToBytes(png);
  }
  return pngData_;
}

int TDocGraphic::GetColourCount() {
  if (colourCount_ == 0 && Load()) {
    colourCount_ = static_cast<int>(CountBitmapColors(*GetBitmap()).size());
    if (PicturesMemoryExceeded()) Unload();
  }
  return colourCount_;
}

std::vector<POINT> TDocGraphic::ComputeWrapPolygon() {
  std::vector<POINT> polygon = TraceWrapPolygon(*GetBitmap());
  if (PicturesMemoryExceeded()) Unload();
  return polygon;
}

void TDocGraphic::WasDrawn() {
  useCount_++;
  const bool again = lastDrawn == this;
  lastDrawn = this;
  if (!picture_ || !PicturesMemoryExceeded()) return;
  TDocGraphic* idle = nullptr;
  for (TDocGraphic* other : loadedPictures) {
    if (other != this && (!idle || other->useCount_ < idle->useCount_)) idle = other;
  }
  const bool keep = idle && (again || idle->useCount_ < useCount_);
  (keep ? idle : this)->Unload();
}
