/*
 * Keeps the bytes of a picture on disk or in memory, decodes them on demand, and derives other
 * forms from them: a copy in the shown size, a dimmed one, PNG bytes, a colour count. Load and
 * Unload keep a list and a byte total that all pictures share. WasDrawn is told of a drawing and
 * unloads one picture when that total is over the budget. StoreData replaces the bytes and drops
 * whatever came from the old ones.
 */
#include "document/model/Pictures.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/Shapes.h"
#include "document/model/WrapOutline.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Environment.h"
#include "foundation/graphics/ColorReduction.h"
#include "foundation/graphics/GIF.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

namespace {

constexpr int64_t MemoryBudget = 256 << 20;

// The sum of ownBytes_ over loadedPictures: Load adds to both, Unload takes from both.
int64_t loadedBytes;
std::vector<TDocGraphic*> loadedPictures;
// Only compared, never followed. The destructor clears it, or a new object at the same address
// would pass for the one drawn last.
const TDocGraphic* lastDrawn;

// Copies in the size in which pictures are shown are small, and stay when the pictures have to go: the oldest make
// room.
constexpr int64_t ShownBudget = 64 << 20;
int64_t shownBytes;
std::vector<TDocGraphic*> shownPictures;

int64_t BytesOf(const TBitmap& bitmap) { return int64_t{4} * bitmap.GetWidth() * bitmap.GetHeight(); }

std::string SaveToBytes(TGraphic& graphic) {
  TMemoryStream stream;
  graphic.SaveToStream(stream);
  return std::string(stream.Bytes());
}

// A metafile is judged by its bytes, any other picture by its pixels: for a size of 100 by 100,
// one of 200 by 200 is just not slow, one of 201 by 200 is.
bool IsSlow(const TGraphic& picture, int64_t bytes, SIZE size) {
  constexpr int64_t longMetafile = 50'000, moreThanShown = 4;
  if (dynamic_cast<const TMetafile*>(&picture)) return bytes > longMetafile;
  return int64_t{picture.GetWidth()} * picture.GetHeight() > moreThanShown * size.cx * size.cy;
}

std::unique_ptr<TBitmap> DrawnOn(COLORREF ground, TGraphic& picture, SIZE size) {
  auto bitmap = std::make_unique<TBitmap>(size.cx, size.cy, pf32bit);
  TCanvas& canvas = bitmap->GetCanvas();
  const RECT all{0, 0, size.cx, size.cy};
  const HBRUSH brush = CreateSolidBrush(ground);
  FillRect(canvas.GetHandle(), &all, brush);
  DeleteObject(brush);
  picture.Draw(canvas, all);
  return bitmap;
}

// What shows through differs on a black and on a white ground.
std::unique_ptr<TBitmap> CopyInSize(TGraphic& picture, SIZE size) {
  std::unique_ptr<TBitmap> onWhite = DrawnOn(RGB(255, 255, 255), picture, size);
  const auto* png = dynamic_cast<const TPNGImage*>(&picture);
  // Without transparency the ground can't show through, and the first drawing will do.
  if (!dynamic_cast<const TMetafile*>(&picture) && !(png && !png->GetAlpha().empty())) return onWhite;
  const std::unique_ptr<TBitmap> onBlack = DrawnOn(RGB(0, 0, 0), picture, size);
  const auto width = static_cast<size_t>(size.cx);
  std::vector<uint32_t> light(width), dark(width);
  std::vector<uint8_t> alpha;
  for (int y = 0; y < size.cy; y++) {
    onWhite->GetRow(y, light.data());
    onBlack->GetRow(y, dark.data());
    for (size_t x = 0; x < width; x++) {
      const auto green = [](uint32_t rgb) { return static_cast<int>(rgb >> 8 & 0xFF); };
      // Where the picture hides the ground both greens are equal, which gives 255. Where it draws
      // nothing they are 255 and 0, which gives 0. Greens of 200 on white and 100 on black give
      // 155.
      alpha.push_back(static_cast<uint8_t>(std::clamp(255 - green(light[x]) + green(dark[x]), 0, 255)));
    }
  }
  auto copy = std::make_unique<TPNGImage>();
  copy->Assign(onWhite.get());
  copy->SetAlpha(std::move(alpha));
  return copy;
}

}  // namespace

int64_t PicturesLoadedBytes() { return loadedBytes; }
bool PicturesMemoryExceeded() { return loadedBytes > MemoryBudget; }

TDocGraphic::~TDocGraphic() {
  // This and the next call take the object out of the shared lists, which hold bare pointers that
  // WasDrawn and GetShown follow.
  Unload();
  ForgetShown();
  if (lastDrawn == this) lastDrawn = nullptr;
  DeleteFile();
}

void TDocGraphic::DeleteFile() {
  // The stream lets go of the file before the file is deleted.
  file_.reset();
  if (!fileName_.empty()) DeleteFileW(fileName_);
  fileName_.clear();
}

void TDocGraphic::StoreData(std::string_view bytes) {
  // The page shows a photo as it lies in the file; so must the programs that get it.
  const std::string photo = Kind == pkJpeg ? WithoutOrientation(bytes) : "";
  if (Kind == pkJpeg) bytes = photo;
  std::u16string fileName;
  std::unique_ptr<TFileStream> file;
  std::string kept;
  if (shape_.Doc->Format == dfCOD) {
    kept = bytes;
  } else {
    fileName = MakeTempFileNameOfKind(0);
    // Only a scratch file: nobody waits for the disk. It is empty already; one that is emptied goes there at once.
    TFileStream(fileName, OpenForWrite).WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
    file = std::make_unique<TFileStream>(fileName, OpenForRead | ShareDenyWrite);
    if (!file->IsOpen()) {  // too many are open
      // fileName_ will still name the file that was written, so DeleteFile removes it later, while
      // ReadData finds no stream and takes bytes_.
      file.reset();
      kept = bytes;
    }
  }
  // Up to here only locals were filled: the old data survives an exception above, and the bytes
  // given may even lie in bytes_.
  Unload();
  ForgetShown();
  DeleteFile();
  pngData_.clear();
  colourCount_ = 0;
  fileName_ = std::move(fileName);
  file_ = std::move(file);
  bytes_ = std::move(kept);
}

std::string TDocGraphic::ReadData() const {
  if (!file_) return bytes_;
  std::string bytes(static_cast<size_t>(file_->GetSize()), 0);
  file_->SetPosition(0);
  // Cut to the count that was read, so that a short read leaves no zeros at the end.
  bytes.resize(static_cast<size_t>(file_->Read(bytes.data(), std::ssize(bytes))));
  return bytes;
}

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
  // Members and totals change only once decoding has succeeded. After a failure nothing is
  // counted, and the next call tries again.
  picture_ = std::move(picture);
  // Remembered, because Unload must subtract exactly what was added. A metafile counts the size of
  // its data, other pictures three bytes a pixel: 1000 by 800 make 2,400,000.
  ownBytes_ = Kind == pkMetafile ? size : int64_t{3} * picture_->GetWidth() * picture_->GetHeight();
  loadedBytes += ownBytes_;
  loadedPictures.push_back(this);
  return picture_.get();
}

// The dimmed copy goes too, though the total doesn't count it. The stored bytes, the shown copy,
// the PNG data and the colour count stay, since they can be used without the decoded picture.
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
  // A picture loaded just to be measured goes again when memory is short; one that was loaded
  // before stays.
  if (!wasLoaded && PicturesMemoryExceeded()) Unload();
  return size;
}

std::unique_ptr<TBitmap> TDocGraphic::GetBitmap() {
  // Never null: for a picture that can't be read the bitmap is returned as constructed.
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

TGraphic* TDocGraphic::GetShown(SIZE size) {
  // A fitting copy answers without Load, so the picture itself may stay unloaded while it is
  // drawn.
  if (shown_ && shown_->GetWidth() == size.cx && shown_->GetHeight() == size.cy) return shown_.get();
  ForgetShown();
  TGraphic* picture = Load();
  if (!picture || !IsSlow(*picture, ownBytes_, size)) return picture;
  shown_ = CopyInSize(*picture, size);
  shownBytes += BytesOf(*shown_);
  // The newest copy stands last, so the loop drops the oldest from the front. It stops at this
  // picture even when its copy alone is over the budget, because that copy is about to be
  // returned.
  shownPictures.push_back(this);
  while (shownBytes > ShownBudget && shownPictures.front() != this) shownPictures.front()->ForgetShown();
  return shown_.get();
}

void TDocGraphic::ForgetShown() {
  if (!shown_) return;
  // Before the reset, since the size is read from the copy itself.
  shownBytes -= BytesOf(*shown_);
  std::erase(shownPictures, this);
  shown_.reset();
}

TBitmap* TDocGraphic::GetDimmed(SIZE size) {
  // A dimmed PNG keeps its own size and its alpha, and serves for every size asked; a plain bitmap
  // was drawn for one size only.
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
  // Only a metafile gets data here, other kinds return an empty string. Empty also means not yet
  // rendered, so a failed attempt is repeated.
  if (pngData_.empty() && Kind == pkMetafile && Load()) {
    TPNGImage png;
    png.Assign(GetBitmap().get());
    pngData_ = SaveToBytes(png);
  }
  return pngData_;
}

int TDocGraphic::GetColourCount() {
  // 0 stands for not yet counted, and is also the answer when the picture can't be loaded.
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
  // A picture drawn from its shown copy may not be loaded: its use counts, but there is nothing to
  // free.
  if (!picture_ || !PicturesMemoryExceeded()) return;
  TDocGraphic* idle = nullptr;
  for (TDocGraphic* other : loadedPictures) {
    // Among equal counts the one loaded first is taken.
    if (other != this && (!idle || other->useCount_ < idle->useCount_)) idle = other;
  }
  // One picture goes per call. With 5 uses for the idle one and 3 for this, this one goes; if it
  // is drawn again straight away, it stays and the idle one goes. When no other is loaded, this
  // one goes.
  const bool keep = idle && (again || idle->useCount_ < useCount_);
  (keep ? idle : this)->Unload();
}
