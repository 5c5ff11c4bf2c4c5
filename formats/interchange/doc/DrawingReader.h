// Pictures in the text, and what is drawn on the pages: of that, pictures are kept, and the texts of boxes.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "formats/DocFiles.h"
#include "formats/interchange/doc/WordFile.h"
#include "formats/pictures/PictureBytes.h"

namespace worddoc {

class TDrawingReader {
 public:
  TDrawingReader(TDocFiles& doc, const TWordFile& file);

  // Null when there is none that can be read. A scale is in thousandths, 0 for the picture's own.
  std::unique_ptr<TShape> ReadInlinePicture(uint32_t place, POINT scale);

  struct TAnchored {
    std::unique_ptr<TShape> Picture;
    std::vector<size_t> Boxes;  // by their order in their story; a group has those of its shapes
  };
  TAnchored ReadAnchored(TBytes anchor, bool mayFloat);
  bool ShowTheSame(TBytes anchor, TBytes other) const;  // one picture at one place
  bool LostLook = false;  // a picture read so far has a frame, or another brightness than its file

 private:
  struct TRecord;
  struct TDrawn {
    int32_t Type = 0, Order = 0;
    std::map<int32_t, int32_t> Props;
    TBytes Polygon, Description;
    std::vector<size_t> Boxes;

    int32_t Get(int32_t id) const { return Props.contains(id) ? Props.at(id) : 0; }
  };
  static std::vector<TRecord> ReadRecords(TBytes bytes);
  static uint32_t ReadShape(TBytes records, TDrawn& shape);
  void ReadGroup(TBytes records, int depth, TDrawn* outermost);
  void TakeProps(TShape& shape, const TDrawn& drawn, std::initializer_list<int32_t> ids);
  static TCrop ReadCrop(const TDrawn& drawn);
  void Crop(TShape& shape, const TCrop& crop);
  bool ReadBlip(TShape& shape, TBytes stored, bool mayBeElsewhere);
  bool StoreMetafile(TShape& shape, std::string_view bytes, bool enhanced);
  static bool StorePixels(TShape& shape, std::string_view bytes);
  bool StoreMacPicture(TShape& shape, std::string_view bytes);
  bool Afford(size_t size);
  std::string_view PictureOf(uint32_t number) const;

  TDocFiles& doc_;
  const TWordFile& file_;
  std::vector<TBytes> pictures_;       // of the drawn shapes, which count them from 1
  std::map<uint32_t, TDrawn> shapes_;  // by their numbers
  size_t budget_;                      // bytes: a small file can name one large picture very often
};

}  // namespace worddoc
