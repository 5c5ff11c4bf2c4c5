/*
 * Turns the drawings of a document into the model's shapes. The constructor goes through the
 * drawing records once and fills two tables: shapes by number, and the store's pictures, which
 * shapes name by position. Later calls hand in an anchor, whose first four bytes are a shape's
 * number, and get pictures, text boxes or answers about the placement. Pictures inside the text
 * don't use these tables; they are read from a place in the data stream. All picture bytes draw on
 * one budget, and what can't be kept is noted in flags.
 */
#include "formats/interchange/doc/DrawingReader.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "editing/formatting/ShapeFormats.h"
#include "formats/builder/DrawingGroups.h"
#include "formats/interchange/doc/Escher.h"
#include "formats/interchange/doc/Structures.h"
#include "formats/pictures/MacPicture.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/graphics/TurnedBitmap.h"

namespace worddoc {
namespace {

constexpr int DeepestGroup = 32;
constexpr size_t LargestMetafile = 64 << 20, MostPolygonPoints = 10000;
constexpr int32_t LargestMeasure = 1 << 20;
constexpr int32_t UsualContrast = 0x10000, QuarterTurn = 90 << 16, WholeTurn = 4 * QuarterTurn;
constexpr uint32_t HasLine = 8;
constexpr size_t PictureSizeAt = 20, PicturePlaceAt = 28;  // in what the store says of a picture

std::string Inflate(std::string_view packed) {
  TCustomMemoryStream source(packed.data(), std::ssize(packed));
  TZDecompressionStream stream(source);
  std::string bytes;
  char buffer[1 << 14];
  for (int64_t count; (count = stream.Read(buffer, sizeof buffer)) > 0;) {
    // Stops as soon as the limit is passed, so a small input can't fill the memory. Afford then
    // refuses the empty answer.
    if (bytes.append(buffer, static_cast<size_t>(count)).size() > LargestMetafile) return {};
  }
  return bytes;
}

bool IsWindowsMetafile(TBytes bytes) {
  constexpr uint32_t placeable = 0x9AC6CDD7;
  constexpr int headerWords = 9;
  return bytes.Long(0) == placeable || bytes.Word(2) == headerWords;
}

constexpr size_t NaturalSizeAt = 0x1C, ScaleAt = 0x20;  // in front of a picture in the text

// The scale given by the caller goes before the block's own, each side for itself; 0 means that
// none was given. The result lies between a hundredth and ten times the length: 1440 at 500 gives
// 720.
SIZE ScaledSize(TBytes block, SIZE natural, POINT scale) {
  const auto scaled = [&](int32_t length, int32_t perMille, size_t own) {
    return MulDiv(length, std::clamp<int32_t>(perMille != 0 ? perMille : block.Word(own), 10, 10000), 1000);
  };
  return {scaled(natural.cx, scale.x, ScaleAt), scaled(natural.cy, scale.y, ScaleAt + 2)};
}

RECT ReadRect(TBytes bytes) {
  const auto side = [&](size_t at) { return static_cast<int32_t>(bytes.Long(at)); };
  return {side(0), side(4), side(8), side(12)};
}

RECT ReadPlace(TBytes anchor) {
  const auto measure = [&](size_t at) {
    return std::clamp(static_cast<int32_t>(anchor.Long(at)), -LargestMeasure, LargestMeasure);
  };
  return {measure(4), measure(8), measure(12), measure(16)};
}

std::vector<POINT> ReadPolygon(TBytes array) {
  // The number of points isn't read but follows from the length: behind the six bytes of the
  // header, 16 more hold four points of two 16-bit halves.
  const size_t size = array.Word(4) == 8 ? 8 : 4;
  std::vector<POINT> points;
  for (size_t at = 6; at + size <= array.Data.size() && points.size() < MostPolygonPoints; at += size) {
    const auto number = [&](size_t from) {
      return size == 4 ? array.Short(from)
                       : std::clamp(static_cast<int32_t>(array.Long(from)), -LargestMeasure, LargestMeasure);
    };
    points.push_back({number(at), number(at + size / 2)});
  }
  return points;
}

}  // namespace

// Instance is the upper twelve bits of the first word: 0x0F23 gives 0xF2. It is the type in a
// shape's data and the count in a list of properties.
struct TDrawingReader::TRecord {
  uint16_t Type, Instance;
  TBytes Data;
  TBytes Rest;  // its data, and all behind it
};

// A byte that begins no record is passed over: one stands in front of each drawing.
std::vector<TDrawingReader::TRecord> TDrawingReader::ReadRecords(TBytes bytes) {
  std::vector<TRecord> records;
  for (size_t at = 0; at + RecordHeaderSize <= bytes.Data.size();) {
    if (bytes.Word(at + 2) < rtDrawingGroup) {
      at++;
      continue;
    }
    const TBytes rest{bytes.Part(at + RecordHeaderSize, bytes.Data.size())};
    records.push_back(
        {bytes.Word(at + 2), static_cast<uint16_t>(bytes.Word(at) >> 4), {rest.Part(0, bytes.Long(at + 4))}, rest});
    at += RecordHeaderSize + records.back().Data.Data.size();
  }
  return records;
}

TDrawingReader::TDrawingReader(TDocFiles& doc, const TWordFile& file)
    : doc_(doc), file_(file), budget_((512 << 20) + file.Main.Data.size() + file.Data.Data.size()) {
  for (const TRecord& top : ReadRecords(file.Block(DrawingGroup))) {
    for (const TRecord& record : ReadRecords(top.Data)) {
      if (top.Type == rtDrawing && record.Type == rtGroup) ReadGroup(record.Data, 0, nullptr);
      if (top.Type != rtDrawingGroup || record.Type != rtPictureStore) continue;
      // Kept in the order of the store and not yet read, since shapes name a picture by its
      // position, counted from 1.
      for (const TRecord& picture : ReadRecords(record.Data)) pictures_.push_back(picture.Data);
    }
  }
}

// The answer is its number.
uint32_t TDrawingReader::ReadShape(TBytes records, TDrawn& shape) {
  uint32_t number = 0;
  for (const TRecord& record : ReadRecords(records)) {
    if (record.Type == rtShapeData) {
      shape.Type = record.Instance;
      shape.Flags = record.Data.Long(4);
      number = record.Data.Long(0);
    }
    if (record.Type == rtGroupData) shape.Units = ReadRect(record.Data);
    if (record.Type == rtPlaceInGroup) shape.Place = ReadRect(record.Data);
    if (record.Type != rtProperties && record.Type != rtMoreProperties && record.Type != rtThirdProperties) continue;
    const size_t count = std::min<size_t>(record.Instance, record.Data.Data.size() / 6);
    // Entries of six bytes come first, then the data of those that have some, in the same order.
    // With three entries the data begins at 18; if the first one has 10 bytes, the next one's
    // begin at 28.
    for (size_t i = 0, dataAt = 6 * count; i < count; i++) {
      const unsigned id = record.Data.Word(6 * i);
      const uint32_t value = record.Data.Long(6 * i + 2);
      if (id & HasData) {
        if ((id & 0x3FFF) == spWrapPolygonVertices) shape.Polygon = {record.Data.Part(dataAt, value)};
        if ((id & 0x3FFF) == spDescription) shape.Description = {record.Data.Part(dataAt, value)};
        if ((id & 0x3FFF) == spFileName) shape.FileName = {record.Data.Part(dataAt, value)};
        dataAt += value;
      } else {
        int32_t& prop = shape.Props[id & 0x3FFF];
        // Several lists can carry these bits, so they are gathered; any other property is replaced
        // by the later value.
        prop = static_cast<int32_t>(value) | (id == spGroupBits ? prop : 0);
      }
    }
  }
  return number;
}

// The group at depth 0 is the drawing itself. The first shape of any other stands for the group.
void TDrawingReader::ReadGroup(TBytes records, int depth, TDrawn* outermost) {
  // Only shapes without an outermost one enter the table. Those deeper in a group just give it
  // their text boxes, while their pictures are found later by FindGrouped in the group's records.
  // Nothing is added to the table while outermost points into it.
  for (const TRecord& record : ReadRecords(records)) {
    if (record.Type == rtGroup && depth < DeepestGroup) ReadGroup(record.Data, depth + 1, outermost);
    if (record.Type != rtShape) continue;
    TDrawn read{.Order = static_cast<int32_t>(shapes_.size())};
    const uint32_t number = ReadShape(record.Data, read);
    // The box number stands in the upper half and counts from 1: 0x30000 is box 3, kept as 2; 0
    // means none.
    const size_t box = static_cast<uint32_t>(read.Get(spTextBox)) >> 16;
    if (depth > 0 && !outermost) read.Group = records;
    TDrawn& owner = outermost ? *outermost : shapes_.emplace(number, std::move(read)).first->second;
    if (box > 0) owner.Boxes.push_back(box - 1);
    if (depth > 0) outermost = &owner;
  }
}

// Each group's first shape sets the units and the place by which the rest of the group is
// measured, so it must come first. Both are passed by value: what a group sets holds for its
// members and inner groups but not for its neighbours.
void TDrawingReader::FindGrouped(TBytes records, RECT units, RECT place, int depth, std::vector<TPlaced>& found) {
  bool stands = true;
  for (const TRecord& record : ReadRecords(records)) {
    if (record.Type == rtGroup && depth < DeepestGroup) FindGrouped(record.Data, units, place, depth + 1, found);
    if (record.Type != rtShape) continue;
    TDrawn drawn;
    ReadShape(record.Data, drawn);
    const RECT own = PlaceInGroup(drawn.Place, units, place);
    if (std::exchange(stands, false)) {
      units = drawn.Units;
      place = own;
    } else {
      found.push_back({std::move(drawn), own});
    }
  }
}

// --- The bytes of pictures

bool TDrawingReader::Afford(size_t size) {
  // The budget covers all pictures of the document, and one shown several times is charged each
  // time. A refused size takes nothing, so a smaller picture may still pass.
  if (size == 0 || size > budget_) return false;
  budget_ -= size;
  return true;
}

bool TDrawingReader::StoreMetafile(TShape& shape, std::string_view bytes, bool enhanced) {
  if (!Afford(bytes.size())) return false;
  TDocGraphic& graphic = *shape.Graphic;
  graphic.Kind = pkMetafile;
  graphic.IsWindowsMetafile = !enhanced;
  graphic.StoreData(bytes);
  return true;
}

// Callers have to call Afford before, as this charges nothing. Bytes in a known format are kept as
// they are; others go through SetPicture.
bool TDrawingReader::StorePixels(TShape& shape, std::string_view bytes) {
  TDocGraphic& graphic = *shape.Graphic;
  graphic.Kind = KindOfPicture(bytes);
  if (graphic.Kind == pkNone) return SetPicture(shape, bytes, psAsStored);
  graphic.StoreData(bytes);
  return true;
}

bool TDrawingReader::StoreMacPicture(TShape& shape, std::string_view bytes) {
  if (!Afford(bytes.size())) return false;
  const std::string pixels = ReadMacPicture(bytes);
  return !pixels.empty() && StorePixels(shape, pixels);
}

// A stored picture has a fixed part and a name in front, and the picture's record follows, or
// stands in the main stream at the place given. Only pictures of the store may look there.
bool TDrawingReader::ReadBlip(TShape& shape, TBytes stored, bool mayBeElsewhere) {
  constexpr size_t nameSizeAt = 33, metafileHeaderSize = 34;
  const size_t size = stored.Long(PictureSizeAt) != 0 ? stored.Long(PictureSizeAt) : stored.Data.size();
  TBytes blip{stored.Part(StoredPictureSize + stored.Byte(nameSizeAt), size)};
  if (mayBeElsewhere && blip.Data.empty()) blip.Data = file_.Main.Part(stored.Long(PicturePlaceAt), size);
  const size_t ids = blip.Word(0) & 0x10 ? 2 : 1;
  const TBytes data{blip.Part(RecordHeaderSize + ids * PictureIdSize, size)};
  const uint16_t type = blip.Word(2);
  if (type == rtEmf || type == rtWmf || type == rtMacPicture) {
    // This hides the parameter of the same name. Byte 32 of the metafile's header is 0 when the
    // bytes behind it are packed.
    const std::string_view stored = data.Part(metafileHeaderSize, size);
    const std::string bytes = data.Byte(32) == 0 ? Inflate(stored) : std::string(stored);
    return type == rtMacPicture ? StoreMacPicture(shape, bytes) : StoreMetafile(shape, bytes, type == rtEmf);
  }
  const std::string_view bytes = data.Part(1, size);
  if ((type != rtPng && type != rtJpeg && type != rtCmykJpeg && type != rtDib) || !Afford(bytes.size())) return false;
  return type == rtDib ? StorePixels(shape, DibToPng(bytes)) : StorePixels(shape, bytes);
}

// --- Shapes

void TDrawingReader::TakeProps(TShape& shape, const TDrawn& drawn, std::initializer_list<int32_t> ids) {
  for (const int32_t id : ids) {
    if (drawn.Props.contains(id)) shape.Props.SetProp(id, drawn.Get(id));
  }
}

// The last parameter is the angle whose multiples are no loss: a whole turn inside the text, where
// nothing is turned, and a quarter for ReadPicture, which turns the picture itself.
void TDrawingReader::TakeLook(TShape& shape, const TDrawn& drawn, int32_t straight) {
  TakeProps(shape, drawn, {spLockAspectRatio});
  const auto locks = static_cast<uint32_t>(drawn.Get(spLockBits));
  // The upper half of such bits says which ones the file states, the lower half their values. With
  // nothing stated, the lock is set for pictures but not for rules.
  const bool stated = locks & AspectLocked << 16, rule = drawn.Get(spGroupBits) & IsRule;
  if (stated ? locks & AspectLocked : !rule) shape.Props.SetProp(spLockAspectRatio, 1);
  shape.Props.Description = UpToNul(ReadUtf16(drawn.Description.Data));
  const auto line = static_cast<uint32_t>(drawn.Get(spLineBits));
  const bool changed = drawn.Get(spRotation) % straight != 0 || drawn.Get(spBrightness) != 0 ||
                       (drawn.Props.contains(spContrast) && drawn.Get(spContrast) != UsualContrast);
  LostLook |= drawn.Type == PictureFrame && (changed || (line & line >> 16 & HasLine));
}

// In the order top, bottom, left, right; in parts of 65536.
TCrop TDrawingReader::ReadCrop(const TDrawn& drawn) {
  // TCrop wants left, top, right, bottom. 16384 is a quarter of the side.
  const auto cut = [&](int32_t id) { return drawn.Get(spCropFirst + id) / 65536.0; };
  return {cut(2), cut(0), cut(3), cut(1)};
}

void TDrawingReader::Crop(TShape& shape, const TCrop& crop) {
  if (!crop.Any()) return;
  doc_.LostContent = true;  // what can't be seen
  CropPicture(shape, crop);
}

// Null if no picture can be had. A block has its length, the length of its header, the mode and
// the sizes in front, then the picture: bare in the modes 1 to 8, made of records from 100 on.
std::unique_ptr<TShape> TDrawingReader::ReadInlinePicture(uint32_t place, POINT scale) {
  enum { modeAt = 6, sourceAt = 8, cropAt = 0x24, flagsAt = 0x2C, frameAt = 0x2F };
  enum { lastMappingMode = 8, ofRecords = 100, ofNamedRecords = 102 };
  const TBytes block{file_.Data.Part(place, file_.Data.Long(place))};
  TBytes data{block.Part(block.Word(4), block.Data.size())};
  const int mode = block.Word(modeAt);
  auto shape = std::make_unique<TShape>(doc_);
  TShapeProps& props = shape->Props;
  bool read = false;
  TCrop crop;
  if (mode >= 1 && mode <= lastMappingMode) {
    const bool isMetafile = IsWindowsMetafile(data);
    read = isMetafile ? StoreMetafile(*shape, data.Data, false) : StoreMacPicture(*shape, data.Data);
    shape->Graphic->MappingMode = mode;
  } else if (mode >= ofRecords && !file_.Old) {
    if (mode == ofNamedRecords) data.Data = data.Part(1 + data.Byte(0), data.Data.size());
    // The shape's record comes first, with the look and the crop, then the picture. The loop ends
    // at the first record that is no shape.
    for (const TRecord& record : ReadRecords(data)) {
      if (record.Type == rtStoredPicture) read = ReadBlip(*shape, record.Rest, false);
      if (record.Type != rtShape) break;
      TDrawn drawn;
      ReadShape(record.Data, drawn);
      crop = ReadCrop(drawn);
      TakeProps(*shape, drawn, {spFillColor, spRulePercent, spRuleAlign, spRuleHeight, spRuleWidth});
      TakeLook(*shape, drawn, WholeTurn);
      if (drawn.Get(spGroupBits) & IsRule) props.SetProp(spHorizRule, 1);
    }
  }
  if (shape->IsHorizontalRule()) {
    InitHorizRuleProps(props);
    shape->MakeFillPicture();
  } else if (!read) {
    return nullptr;
  }
  LostLook |= !file_.Old && block.Byte(frameAt) != 0 && block.Byte(frameAt) != 0xFF;
  shape->Graphic->SourceWidth = block.Word(sourceAt);
  shape->Graphic->SourceHeight = block.Word(sourceAt + 2);
  // At least 1, since the crop below divides by these. 100 cut from a width of 400 are 0.25.
  props.NaturalWidth = std::max<int32_t>(1, block.Word(NaturalSizeAt));
  props.NaturalHeight = std::max<int32_t>(1, block.Word(NaturalSizeAt + 2));
  const auto cut = [&](size_t at, int32_t side) { return block.Short(cropAt + at) / static_cast<double>(side); };
  const TCrop cropHere = {cut(0, props.NaturalWidth), cut(2, props.NaturalHeight), cut(4, props.NaturalWidth),
                          cut(6, props.NaturalHeight)};
  if (!crop.Any()) crop = cropHere;
  const int32_t width = props.NaturalWidth, height = props.NaturalHeight;
  Crop(*shape, crop);
  if (!cropHere.Any()) {  // then the scales give the size of what is seen, else that of the whole picture
    props.NaturalWidth = width;
    props.NaturalHeight = height;
  }
  const SIZE shown = ScaledSize(block, {props.NaturalWidth, props.NaturalHeight}, scale);
  SetShownSize(props, shown.cx, shown.cy);
  props.UniformScale = (block.Byte(flagsAt) & 15) == 1;
  return shape;
}

SIZE TDrawingReader::InlineSize(uint32_t place, POINT scale) const {
  const TBytes block{file_.Data.Part(place, file_.Data.Long(place))};
  return ScaledSize(block, {block.Word(NaturalSizeAt), block.Word(NaturalSizeAt + 2)}, scale);
}

// Null also for what is drawn otherwise.
std::unique_ptr<TShape> TDrawingReader::ReadPicture(const TDrawn& drawn, SIZE size) {
  // Pictures are counted from 1. A 0, for none, wraps round to the largest number and fails the
  // test below.
  const size_t picture = static_cast<uint32_t>(drawn.Get(spPib)) - 1u;
  if (drawn.Type != PictureFrame || picture >= pictures_.size()) return nullptr;
  auto shape = std::make_unique<TShape>(doc_);
  if (!ReadBlip(*shape, pictures_[picture], true)) return nullptr;
  // Turns go in whole quarters: 270 degrees are 3, 100 degrees are 1, and TakeLook notes that the
  // rest is lost.
  const int orientation = OrientationOf(drawn.Flags & FlippedAcross, drawn.Flags & FlippedDown,
                                        static_cast<int>(std::lround(drawn.Get(spRotation) / double{QuarterTurn})));
  TShapeProps& props = shape->Props;
  // The crop is measured on the picture before it is turned. One shown at 300 by 200 after a
  // quarter turn therefore starts as 200 by 300, is cropped, then turned.
  props.NaturalWidth = SwapsSides(orientation) ? size.cy : size.cx;
  props.NaturalHeight = SwapsSides(orientation) ? size.cx : size.cy;
  TakeLook(*shape, drawn, QuarterTurn);
  Crop(*shape, ReadCrop(drawn));
  TurnPicture(*shape, orientation);
  props.NaturalWidth = size.cx;  // of what is seen
  props.NaturalHeight = size.cy;
  return shape;
}

void TDrawingReader::Float(TShape& shape, TBytes anchor, const TDrawn& drawn, const RECT& place) {
  const int flags = anchor.Word(20), wrap = flags >> 5 & 15, side = flags >> 9 & 15;
  if (wrap == wkInline) return;
  TShapeProps& props = shape.Props;
  props.WrapKind = wrap <= wkThrough ? wrap : wkSquare;
  props.RelRect = place;
  props.WrapSide = side <= wsLarger ? side : wsBoth;
  props.ZOrder = drawn.Order;
  props.WrapPolygon = ReadPolygon(drawn.Polygon);
  // These come from the anchor and must be set before TakeProps, which puts the drawing's own
  // bases over them. Flags 0x44 give 2 across, 0 down and a wrapping of 2.
  props.SetProp(spPosRelH, flags >> 1 & 3);
  props.SetProp(spPosRelV, flags >> 3 & 3);
  props.SetProp(spBehindDocument, flags >> 14 & 1);
  const auto bits = static_cast<uint32_t>(drawn.Get(spGroupBits));
  if (bits >> 16 & InCell) props.SetProp(spLayoutInCell, (bits & InCell) != 0);
  TakeProps(shape, drawn,
            {spWrapDistLeft, spWrapDistTop, spWrapDistRight, spWrapDistBottom, spPosH, spPosRelH, spPosV, spPosRelV});
}

// True for a group of two: a picture, and a text box whose middle lies at or below the picture's
// bottom edge. With the edge at 500, a box from 480 to 560 counts, as its middle is 520.
bool TDrawingReader::IsCaptionedPicture(const std::vector<TPlaced>& group) {
  if (group.size() != 2) return false;
  const bool pictureFirst = group[0].Drawn.Type == PictureFrame;
  const TPlaced &picture = group[pictureFirst ? 0 : 1], &box = group[pictureFirst ? 1 : 0];
  return picture.Drawn.Type == PictureFrame && box.Drawn.Get(spTextBox) != 0 &&
         (box.Place.top + box.Place.bottom) / 2 >= picture.Place.bottom;
}

int32_t TDrawingReader::BaseOf(TBytes anchor, const TDrawn& drawn, TShapeProp prop) {
  return drawn.Props.contains(prop) ? drawn.Get(prop) : anchor.Word(20) >> (prop == spPosRelH ? 1 : 3) & 3;
}

// Only what has no wrapping and isn't behind the text can cover it. Something placed from the text
// and not above its start doesn't count.
bool TDrawingReader::MayCoverText(TBytes anchor, const TDrawn& drawn) {
  const int flags = anchor.Word(20);
  const bool isBelow = BaseOf(anchor, drawn, spPosRelV) == byText && static_cast<int32_t>(anchor.Long(8)) >= 0;
  return (flags >> 5 & 15) == wkNone && !(flags >> 14 & 1) && !isBelow;
}

TDrawingReader::TDrawn* TDrawingReader::Find(TBytes anchor) {
  constexpr uint32_t numbersPerDrawing = 1024;
  const uint32_t number = anchor.Long(0);
  auto found = shapes_.find(number);
  // An anchor's number may lie one block of 1024 above that of its shape: 2050 is looked for as
  // 1026 if it isn't found itself.
  if (found == shapes_.end() && number > numbersPerDrawing) found = shapes_.find(number - numbersPerDrawing);
  return found == shapes_.end() ? nullptr : &found->second;
}

bool TDrawingReader::IsPicture(TBytes anchor) {
  const TDrawn* drawn = Find(anchor);
  return drawn && drawn->Type == PictureFrame && drawn->Get(spPib) != 0;
}

bool TDrawingReader::IsCaption(TBytes anchor, TBytes picture) {
  const TDrawn *drawn = Find(anchor), *above = Find(picture);
  if (!drawn || !above || (picture.Word(20) >> 5 & 15) == wkNone) return false;
  const auto isComparable = [&](TShapeProp align, TShapeProp base) {
    return drawn->Get(align) == saAbsolute && above->Get(align) == saAbsolute &&
           BaseOf(anchor, *drawn, base) == BaseOf(picture, *above, base);
  };
  const RECT box = ReadPlace(anchor), place = ReadPlace(picture);
  // Sideways the two are compared only if both are placed from the same base; otherwise they
  // aren't held to be apart. Downwards the same base is required.
  const bool isApart = isComparable(spPosH, spPosRelH) && (box.left >= place.right || place.left >= box.right);
  return isComparable(spPosV, spPosRelV) && (box.top + box.bottom) / 2 >= place.bottom && !isApart;
}

// Ask before TakeBoxes or ReadAnchored for this anchor, as they empty what is tested here.
// SIZE_MAX stands for none, for several and for a group.
size_t TDrawingReader::OnlyBox(TBytes anchor) {
  const TDrawn* drawn = Find(anchor);
  return drawn && drawn->Group.Data.empty() && drawn->Boxes.size() == 1 ? drawn->Boxes[0] : SIZE_MAX;
}

std::vector<size_t> TDrawingReader::TakeBoxes(TBytes anchor) {
  TDrawn* drawn = Find(anchor);
  return drawn ? std::exchange(drawn->Boxes, {}) : std::vector<size_t>();
}

TDrawingReader::TAnchored TDrawingReader::ReadAnchored(TBytes anchor, bool mayFloat, bool holdsText) {
  const RECT whole = ReadPlace(anchor);
  TDrawn* drawn = Find(anchor);
  TAnchored anchored;
  std::vector<TPlaced> all;
  // The group's records are taken out, so its pictures are read only once.
  const TBytes group{drawn ? std::exchange(drawn->Group, {}) : TBytes()};
  if (!group.Data.empty()) {
    FindGrouped(group, {}, whole, 0, all);
    drawn->Polygon = {};  // no picture's own
    anchored.Group = whole;
    anchored.Captioned = holdsText && IsCaptionedPicture(all);
    if (anchored.Captioned || (holdsText && MayCoverText(anchor, *drawn))) mayFloat = false;
  } else if (drawn) {
    all.push_back({*drawn, whole});
    if (drawn->Type == PictureFrame && drawn->Get(spPib) == 0) anchored.Link = UpToNul(ReadUtf16(drawn->FileName.Data));
    anchored.Size = {whole.right - whole.left, whole.bottom - whole.top};
  }
  for (const auto& [picture, place] : all) {
    auto shape = ReadPicture(picture, {std::max(1, place.right - place.left), std::max(1, place.bottom - place.top)});
    if (!shape) continue;
    // Each picture of a group gets its own place, but wrapping and order come from the group.
    if (mayFloat) Float(*shape, anchor, *drawn, place);
    anchored.Pictures.push_back(std::move(shape));
  }
  // A group counts as lost even when its pictures were kept, since its other shapes aren't taken
  // over.
  LostDrawings |= (anchored.Pictures.empty() && anchored.Link.empty()) || !group.Data.empty();
  return anchored;
}

// Its bytes in the main stream; none of a shape that is no picture, or has its picture elsewhere.
std::string_view TDrawingReader::PictureOf(uint32_t number) const {
  const auto shape = shapes_.find(number);
  if (shape == shapes_.end() || shape->second.Type != PictureFrame) return {};
  const size_t picture = static_cast<uint32_t>(shape->second.Get(spPib)) - 1u;
  if (picture >= pictures_.size()) return {};
  return file_.Main.Part(pictures_[picture].Long(PicturePlaceAt), pictures_[picture].Long(PictureSizeAt));
}

// The shapes' numbers, the first four bytes of the anchors, may differ; the rest must agree. The
// pictures are compared byte by byte, so two copies count as the same, while shapes without a
// picture don't.
bool TDrawingReader::ShowTheSame(TBytes anchor, TBytes other) const {
  const std::string_view picture = PictureOf(anchor.Long(0));
  return anchor.Part(4, AnchorSize) == other.Part(4, AnchorSize) && !picture.empty() &&
         picture == PictureOf(other.Long(0));
}

}  // namespace worddoc
