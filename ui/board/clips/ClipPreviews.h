// What clips look like: as thumbnails, which are kept, and as the larger preview of one of them.
#pragma once

#include <map>

#include "commands/clipboard/ClipLibrary.h"
#include "foundation/graphics/Bitmap.h"

class TInlinePreviewCache {
 public:
  static constexpr int ThumbnailSize = 40, SymbolPictureSize = 30;  // at 96 pixels per inch

  // A picture, no larger than that; of a document, its first character. Null when it can't be read.
  std::shared_ptr<TBitmap> GetThumbnail(const TClipLibFolder& folder, const TClipFile& file);
  std::string GetHint(const std::u16string& path) const;  // of a picture whose thumbnail was made
  void Clear() { entries_.clear(); }

 private:
  struct TEntry {
    TClipFile File;
    SIZE PictureSize;
    std::shared_ptr<TBitmap> Thumbnail;
  };
  std::map<std::u16string, TEntry> entries_;
};

// The first page of a document without its margins: at its own size, or with the text as wide as given. Null when it
// can't be read.
std::shared_ptr<TBitmap> RenderClip(const std::u16string& path, int width = 0);
