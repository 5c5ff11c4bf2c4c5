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
  SIZE InlineSize(uint32_t place, POINT scale) const;  // also of one that is only linked

  // Both work once. A group has what its shapes have.
  std::vector<size_t> TakeBoxes(TBytes anchor);  // by their order in their story
  size_t OnlyBox(TBytes anchor);                 // without taking it; SIZE_MAX for none, and for groups
  struct TAnchored {
    std::vector<std::unique_ptr<TShape>> Pictures;
    RECT Group{};            // its place, if it is one
    bool Captioned = false;  // the box is the caption of the picture above it
    std::u16string Link;     // where the picture is that the file doesn't hold
    SIZE Size{};             // unless it is a group
  };
  // The text of boxes comes to stand in front of the paragraph, where pictures of their group must not cover it.
  TAnchored ReadAnchored(TBytes anchor, bool mayFloat, bool holdsText);
  bool IsPicture(TBytes anchor);                        // not in a group
  bool IsCaption(TBytes anchor, TBytes picture);        // it stands below, and the picture not in front of the text
  bool ShowTheSame(TBytes anchor, TBytes other) const;  // one picture at one place
  // What was read so far had a picture with a frame, or another brightness than its file; something else than pictures.
  bool LostLook = false, LostDrawings = false;

 private:
  struct TRecord;
  struct TDrawn {
    int32_t Type = 0, Order = 0;
    uint32_t Flags = 0;
    std::map<int32_t, int32_t> Props;
    TBytes Polygon, Description, FileName;
    std::vector<size_t> Boxes;
    RECT Place{}, Units{};  // in the group round it; its own as a group, to which those inside refer
    TBytes Group;           // the records of the group that it stands for

    int32_t Get(int32_t id) const { return Props.contains(id) ? Props.at(id) : 0; }
  };
  static std::vector<TRecord> ReadRecords(TBytes bytes);
  static uint32_t ReadShape(TBytes records, TDrawn& shape);
  void ReadGroup(TBytes records, int depth, TDrawn* outermost);
  struct TPlaced {
    TDrawn Drawn;
    RECT Place;
  };
  static void FindGrouped(TBytes records, RECT units, RECT place, int depth, std::vector<TPlaced>& found);
  static bool IsCaptionedPicture(const std::vector<TPlaced>& group);
  static int32_t BaseOf(TBytes anchor, const TDrawn& drawn, TShapeProp prop);
  static bool MayCoverText(TBytes anchor, const TDrawn& drawn);
  TDrawn* Find(TBytes anchor);
  std::unique_ptr<TShape> ReadPicture(const TDrawn& drawn, SIZE size);
  static void Float(TShape& shape, TBytes anchor, const TDrawn& drawn, const RECT& place);
  static void TakeProps(TShape& shape, const TDrawn& drawn, std::initializer_list<int32_t> ids);
  void TakeLook(TShape& shape, const TDrawn& drawn, int32_t straight);  // by whose multiples a picture may be turned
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
