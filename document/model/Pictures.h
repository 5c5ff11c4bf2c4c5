// The picture of a shape. It lies in a temporary file, which stays open so that nobody can take it away, and is in
// memory only while it is used: documents may hold many large pictures, and those drawn least go first when all of them
// together take more than 256 MB.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Formats.h"
#include "platform/Gdi.h"

class TFileStream;
class TGraphic;
class TShape;

enum TPictureKind : uint8_t { pkMetafile, pkPng, pkJpeg, pkNone = 255 };

class TDocGraphic {
 public:
  explicit TDocGraphic(TShape& shape) : shape_(shape) {}
  ~TDocGraphic();
  TDocGraphic(const TDocGraphic&) = delete;
  TDocGraphic& operator=(const TDocGraphic&) = delete;

  TPictureKind Kind = pkNone;
  // How a metafile was given, for the writers.
  bool IsWindowsMetafile = false;
  int32_t MappingMode = 8;
  int32_t SourceWidth = 0, SourceHeight = 0;

  // Stores the bytes of a picture file. Set Kind first.
  void StoreData(std::string_view bytes);
  std::string ReadData() const;                                 // the file's bytes; empty when there are none
  const std::u16string& FileName() const { return fileName_; }  // empty for a picture of an encrypted document
  bool SameData(const TDocGraphic& other) const;

  // The picture, loaded when necessary; null when it can't be read. Valid until the next call for any picture.
  TGraphic* Load();
  void Unload();
  bool IsLoaded() const { return picture_ != nullptr; }
  SIZE GetPixelSize();                   // 0, 0 when unknown
  std::unique_ptr<TBitmap> GetBitmap();  // 24 bits; a metafile at its shape's natural size
  // What to draw at a size in pixels, again and again: the picture itself, or a copy in that size where it has far more
  // pixels, or many records. Null when it can't be read.
  TGraphic* GetShown(SIZE size);
  TBitmap* GetDimmed(SIZE size);    // light, at a size; null when the picture can't be read
  const std::string& GetPngData();  // of a metafile, rendered once
  int GetColourCount();             // counted once; more than 256 give 257

  // The picture's outline as vertices of a wrap polygon; that of the whole rectangle for a picture without one.
  std::vector<POINT> ComputeWrapPolygon();

  // Counts the use, and keeps the budget: afterwards this or another picture may be unloaded.
  void WasDrawn();

 private:
  bool IsEmpty() const { return fileName_.empty() && bytes_.empty(); }
  void DeleteFile();
  void ForgetShown();
  TShape& shape_;
  std::u16string fileName_;
  std::unique_ptr<TFileStream> file_;
  std::string bytes_;  // instead of the file, as when nobody else may ever read them
  std::unique_ptr<TGraphic> picture_;
  std::unique_ptr<TBitmap> dimmed_, shown_;  // at the size last asked for
  std::string pngData_;
  int64_t ownBytes_ = 0;
  int useCount_ = 0;
  int colourCount_ = 0;
};

// What all loaded pictures take together, and whether that is too much.
int64_t PicturesLoadedBytes();
bool PicturesMemoryExceeded();
