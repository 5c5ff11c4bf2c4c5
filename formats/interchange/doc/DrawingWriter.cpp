/*
 * Writes pictures as Escher records, in two ways. WriteInlinePicture answers a block that is
 * complete in itself: a header, the shape and the picture's bytes. Floating pictures pass through
 * TDrawingWriter instead: AddAnchor gives each a number and lists it for the main text or the
 * headers, then WriteDrawingGroup puts their bytes into the main stream and answers the records
 * that refer to them. Both ways share the helpers that make and describe a blip. Anchors must all
 * be added before WriteDrawingGroup, those of the main text first, since the numbers of the
 * headers begin behind theirs.
 */
#include "formats/interchange/doc/DrawingWriter.h"

#include <algorithm>

#include "document/model/Pictures.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/streams/Bytes.h"
#include "foundation/streams/Streams.h"

namespace worddoc {
namespace {

constexpr int32_t LongestSide = 31680;  // twips
// The upper half marks bits as given, the lower half holds them. NoLine thus gives bit 8 as off,
// and Unlocked gives four locks as off, of which AspectLocked can be switched on again.
constexpr uint32_t NoLine = 0x80000, Unlocked = 0x00E10000;
enum TShapeFlag { IsGroup = 1, IsOutermost = 4, HasAnchor = 0x200, IsBackground = 0x400, HasType = 0x800 };

struct TBlip {
  int Type;
  std::string Record;
};

std::string Deflated(std::string_view bytes) {
  TMemoryStream packed;
  TZCompressionStream stream(packed);
  stream.Write(bytes.data(), std::ssize(bytes));
  stream.Finish();
  return std::string(packed.Bytes());
}

TBlip MakeMetafileBlip(TShape& shape) {
  constexpr int deflated = 0, noFilter = 0xFE, emuPerTwip = 635;
  const bool enhanced = !shape.Graphic->IsWindowsMetafile;
  const std::string picture = shape.Graphic->ReadData(), packed = Deflated(picture);
  const SIZE size{shape.Props.NaturalWidth, shape.Props.NaturalHeight};
  TEscherRecord record(enhanced ? rtEmf : rtWmf, 0, enhanced ? 0x3D4 : 0x216);
  record.Data.Zeros(PictureIdSize).Long(picture.size());
  if (enhanced) {
    record.Data.Add(TBytes{picture}.Part(8, 16));  // its own bounds
  } else {
    // Takes the same 16 bytes as the bounds above, here made of the natural size with its corner
    // at 0, 0.
    record.Data.Long(0).Long(0).Long(size.cx).Long(size.cy);
  }
  // Multiplied in 64 bits, so that a large side doesn't overflow: 1440 twips, an inch, become
  // 914400.
  record.Data.Long(int64_t{size.cx} * emuPerTwip).Long(int64_t{size.cy} * emuPerTwip);
  record.Data.Long(packed.size()).Byte(deflated).Byte(noFilter).Add(packed);
  TByteWriter bytes;
  record.WriteTo(bytes);
  return {enhanced ? 2 : 3, std::move(bytes.Data)};
}

// PNG and JPEG keep their bytes; a GIF that its file called a PNG is drawn.
std::string PictureBytes(TDocGraphic& graphic) {
  std::string bytes = graphic.ReadData();
  return KindOfPicture(bytes) == pkNone && graphic.Load() ? ToPng(*graphic.GetBitmap()) : bytes;
}

TBlip MakeBlip(TShape& shape) {
  TDocGraphic& graphic = *shape.Graphic;
  if (graphic.Kind == pkMetafile) return MakeMetafileBlip(shape);
  const std::string picture = PictureBytes(graphic);
  const bool jpeg = KindOfPicture(picture) == pkJpeg;
  TEscherRecord record(jpeg ? rtJpeg : rtPng, 0, jpeg ? 0x46A : 0x6E0);
  record.Data.Zeros(PictureIdSize + 1).Add(picture);
  // The bitmap may go, as `picture` holds a copy of the bytes.
  if (PicturesMemoryExceeded()) graphic.Unload();
  TByteWriter bytes;
  record.WriteTo(bytes);
  return {jpeg ? 5 : 6, std::move(bytes.Data)};
}

// Comes to 36 bytes, StoredPictureSize. A floating picture passes its offset in the main stream as
// `place`; an inline one passes 0, because its record follows within the same stored record.
void DescribeBlip(TEscherRecord& stored, const TBlip& blip, size_t users, size_t place) {
  stored.Data.Byte(blip.Type)
      .Byte(blip.Type)
      .Zeros(PictureIdSize + 2)
      .Long(blip.Record.size())
      .Long(users)
      .Long(place)
      .Long(0);
}

// `picture` counts from 1: the position in the store for a floating shape, and 1 in an inline
// block, which holds a single picture.
void AddPictureProps(TEscherRecord& table, const TShapeProps& props, size_t picture) {
  table.AddProperty(spLockBits, Unlocked | (props.GetProp(spLockAspectRatio) > 0 ? AspectLocked : 0));
  table.AddProperty(spPib | NamesPicture, static_cast<int64_t>(picture));
}

void AddProps(TEscherRecord& table, const TShapeProps& props, int32_t first, int32_t last) {
  for (const auto& [id, value] : props.Props()) {
    if (id >= first && id <= last) table.AddProperty(id, value);
  }
}

// The answer goes behind all properties.
std::string AddDescription(TEscherRecord& table, const TShapeProps& props) {
  const std::u16string text = props.GetAlternativeText();
  if (text.empty()) return {};
  TByteWriter bytes;
  bytes.Utf16(text).Word(0);
  // The property itself has only the length in bytes, with the closing zero: "cat" gives 3 * 2 + 2
  // = 8.
  table.AddProperty(spDescription | HasData, static_cast<int64_t>(bytes.Size()));
  return std::move(bytes.Data);
}

void AddFloatingProps(TEscherRecord& shape, const TShapeProps& props, size_t picture) {
  TEscherRecord& table = shape.AddChild(rtProperties, 3);
  AddPictureProps(table, props, picture);
  table.AddProperty(spPib + 2, 2);  // no link to a file
  AddProps(table, props, spFillColor, spFillColor);
  const std::string description = AddDescription(table, props);
  TByteWriter polygon;
  if (props.HasWrapPolygon()) {
    // Three words go in front: the number of points twice, and the 8 bytes that each takes. The
    // first point is repeated at the end to close the outline, hence the + 1: four points are
    // written as five, in 6 + 40 bytes.
    polygon.Word(props.WrapPolygon.size() + 1).Word(props.WrapPolygon.size() + 1).Word(8);
    for (const POINT& point : props.WrapPolygon) polygon.Long(point.x).Long(point.y);
    polygon.Long(props.WrapPolygon[0].x).Long(props.WrapPolygon[0].y);
    table.AddProperty(spWrapPolygonVertices | HasData, static_cast<int64_t>(polygon.Size()));
  }
  AddProps(table, props, spWrapDistLeft, spPosRelV);
  const bool inFront = props.WrapKind == wkNone && props.GetProp(spBehindDocument) <= 0;
  const uint32_t outOfCell = props.GetProp(spLayoutInCell) == 0 ? InCell << 16 : 0;
  // In front of the text, two bits are given as off; any other wrapping gives BehindText as on. A
  // shape that isn't laid out in its cell also has InCell given as off, so one behind the text
  // gets 0x80200020.
  table.AddProperty(spGroupBits, (inFront ? 0x600000 : BehindText << 16 | BehindText) | outOfCell);
  // The data must follow all properties of the table, in the order of the properties that announce
  // it: description, then polygon.
  table.Data.Add(description).Add(polygon.Data);

  // Where other programs look for its place.
  TEscherRecord& third = shape.AddChild(rtThirdProperties, 3);
  for (const int32_t id : {spPosH, spPosRelH, spPosV, spPosRelV}) third.AddProperty(id, props.GetProp(id));
}

void AddBackground(TEscherRecord& drawing, size_t number) {
  TEscherRecord& shape = drawing.AddChild(rtShape, TEscherRecord::Container);
  shape.AddChild(rtShapeData, 2, Rectangle).Data.Long(number).Long(HasAnchor | IsBackground | HasType);
  TEscherRecord& table = shape.AddChild(rtProperties, 3);
  constexpr std::pair<int, uint32_t> unseen[] = {
      {spFillBits, 0x100000}, {459, 0}, {spLineBits, NoLine}, {772, 9}, {831, 0x10001}};
  for (const auto& [id, value] : unseen) table.AddProperty(id, value);
  shape.AddChild(rtClientData, 0).Data.Long(1);
}

// What stands in front of the records of a picture in the text; its first number is left for the size of all.
TByteWriter PictureHeader(const TShape& shape) {
  constexpr int32_t ofRecords = 100, usualRuleHeight = 30;
  const TShapeProps& props = shape.Props;
  int32_t height = props.NaturalHeight, scaleX, scaleY;
  props.GetScale(scaleX, scaleY);
  if (shape.IsHorizontalRule()) {
    height = props.GetProp(spRuleHeight);
    if (height < 2 || height > LongestSide) height = usualRuleHeight;
  }
  // One that is too large for the file's numbers is written smaller, and scaled up.
  const int64_t longest = std::max({props.NaturalWidth, height, LongestSide});
  TByteWriter header;
  header.Long(0).Word(PictureHeaderSize).Word(ofRecords).Zeros(20);
  const auto perMille = [&](int64_t scale) {
    // Scales come in percent. With a longest side of 63360 twips, twice the limit, 100 percent
    // becomes 2000 per mille and the side is stored as 31680, which amounts to the same size.
    // Rounding up keeps the stored side within the limit; the lower bound of 1 prevents a division
    // by zero below, the upper one fits a word.
    return std::clamp<int64_t>((scale * 10 * longest + LongestSide - 1) / LongestSide, 1, UINT16_MAX);
  };
  for (const auto& [side, scale] : {std::pair<int64_t, int64_t>{props.NaturalWidth, scaleX}, {height, scaleY}}) {
    header.Word(std::min<int64_t>(side * scale * 10 / perMille(scale), LongestSide));
  }
  for (const int64_t scale : {scaleX, scaleY}) header.Word(perMille(scale));
  // 45 bytes are written by now, and Align fills them up to the 68 that the header states as its
  // size.
  header.Zeros(8).Byte(props.UniformScale).Align(PictureHeaderSize);
  return header;
}

}  // namespace

// An inline rule needs no picture, since WriteInlinePicture draws it as a rectangle. A floating
// one does, because WriteDrawing makes a blip for every shape.
bool CanWriteShape(TShape& shape) {
  TDocGraphic& graphic = *shape.Graphic;
  if (shape.IsHorizontalRule() && shape.IsInline()) return true;
  return graphic.Kind == pkMetafile ? !graphic.ReadData().empty() : graphic.Kind != pkNone;
}

std::string WriteInlinePicture(TShape& shape) {
  const TShapeProps& props = shape.Props;
  constexpr int anyNumber = 1025;  // of a shape without one, other programs ignore the size
  const bool rule = shape.IsHorizontalRule();
  TEscherRecord record(rtShape, TEscherRecord::Container);
  record.AddChild(rtShapeData, 2, rule ? Rectangle : PictureFrame).Data.Long(anyNumber).Long(HasAnchor | HasType);
  TEscherRecord& table = record.AddChild(rtProperties, 3);
  if (!rule) AddPictureProps(table, props, 1);
  AddProps(table, props, spFillColor, spFillColor);
  if (rule) table.AddProperty(spFillBits, 0x100010);
  table.AddProperty(spLineBits, NoLine);
  // AddDescription adds its property before the text that it answers is appended, so this has to
  // stay behind the last AddProperty of the table.
  table.Data.Add(AddDescription(table, props));
  if (rule) {
    TEscherRecord& third = record.AddChild(rtThirdProperties, 3);
    AddProps(third, props, spRulePercent, spRuleWidth);
    third.AddProperty(spGroupBits, RuleBits << 16 | RuleBits);
  }
  record.AddChild(rtClientAnchor, 0).Data.Long(rule ? 0x80000000 : 0);

  TByteWriter block = PictureHeader(shape);
  record.WriteTo(block);
  if (!rule) {
    const TBlip blip = MakeBlip(shape);
    TEscherRecord stored(rtStoredPicture, 2, blip.Type);
    DescribeBlip(stored, blip, 0, 0);
    stored.Data.Add(blip.Record);
    stored.WriteTo(block);
  }
  // Only now is the size known; it includes the header and this number itself.
  block.SetLong(0, block.Size());
  return std::move(block.Data);
}

// --- Floating shapes

void TDrawingWriter::AddAnchor(TShape& shape, size_t cp, bool inHeader) {
  if (inHeader && headers_.Shapes.empty()) {
    // The headers start at a cluster of their own: if main_.Next is 1030, First becomes 2048 and
    // the first shape 2049. A later anchor in the main text could run into these numbers.
    headers_.First = (main_.Next / NumbersPerCluster + 1) * NumbersPerCluster;
    headers_.Next = headers_.First + 1;
  }
  TDrawing& drawing = inHeader ? headers_ : main_;
  const TShapeProps& props = shape.Props;
  const RECT& rect = props.RelRect;
  const auto origin = [&](int32_t id) { return std::clamp(props.GetProp(id), 0, 2); };  // the shape knows more of them
  TByteWriter& anchor = drawing.Anchors.Add(cp);
  anchor.Long(drawing.Next).Long(rect.left).Long(rect.top).Long(rect.right).Long(rect.bottom);
  // The origins have two bits each, which is why they are clamped to 0 to 2. Origins 1 across and
  // 2 down give 2 | 16 = 18.
  anchor.Word(origin(spPosRelH) << 1 | origin(spPosRelV) << 3 | props.WrapKind << 5 | props.WrapSide << 9 |
              (props.GetProp(spBehindDocument) > 0) << 14);
  anchor.Long(0);
  // The number is the one just written to the anchor and ties the two together. Only the pointer
  // is kept, so the shape must live until WriteDrawingGroup is done.
  drawing.Shapes.emplace_back(drawing.Next++, &shape);
}

TEscherRecord TDrawingWriter::WriteDrawing(const TDrawing& drawing, size_t id, size_t& pictures, TEscherRecord& store,
                                           TByteWriter& mainStream) {
  TEscherRecord record(rtDrawing, TEscherRecord::Container);
  record.AddChild(rtDrawingData, 0, id).Data.Long(drawing.Shapes.size() + 1).Long(drawing.Next - 1);
  // References to children stay valid while more are added, as a record keeps them in a std::list.
  TEscherRecord& group = record.AddChild(rtGroup, TEscherRecord::Container);
  TEscherRecord& outermost = group.AddChild(rtShape, TEscherRecord::Container);
  outermost.AddChild(rtGroupData, 1).Data.Zeros(16);
  outermost.AddChild(rtShapeData, 2).Data.Long(drawing.First).Long(IsGroup | IsOutermost);

  auto shapes = drawing.Shapes;  // their order is that in which they lie on each other
  // Sorts a copy, since the anchors keep the order of the text. Shapes of equal ZOrder stay in the
  // order in which they were added.
  std::ranges::stable_sort(shapes, {}, [](const auto& each) { return each.second->Props.ZOrder; });
  for (const auto& [number, shape] : shapes) {
    const TBlip blip = MakeBlip(*shape);
    // The offset is taken before the bytes are added. Each shape adds one entry to the store and
    // raises `pictures` by one, so that its number matches the position of its entry.
    DescribeBlip(store.AddChild(rtStoredPicture, 2, blip.Type), blip, 1, mainStream.Size());
    mainStream.Add(blip.Record);
    TEscherRecord& written = group.AddChild(rtShape, TEscherRecord::Container);
    written.AddChild(rtShapeData, 2, PictureFrame).Data.Long(number).Long(HasAnchor | HasType);
    AddFloatingProps(written, shape->Props, ++pictures);
    written.AddChild(rtClientAnchor, 0).Data.Long(0);
    written.AddChild(rtClientData, 0).Data.Long(1);
  }
  return record;
}

std::string TDrawingWriter::WriteDrawingGroup(TByteWriter& mainStream) const {
  const size_t drawings = headers_.Shapes.empty() ? 1 : 2, shapes = main_.Shapes.size() + headers_.Shapes.size();
  TByteWriter clusters;  // for each its drawing, and how many of its numbers are taken
  for (const TDrawing* drawing : {&main_, &headers_}) {
    // A First of 0 means that there are no headers. If Next is exactly 2048, the cluster there is
    // listed with 0 numbers taken, and AddAnchor likewise skips it for the headers; thus the
    // position in this list always tells which numbers a cluster covers.
    for (size_t first = drawing->First; first != 0 && first <= drawing->Next; first += NumbersPerCluster) {
      clusters.Long(drawing == &main_ ? drawings : 1).Long(std::min(drawing->Next - first, NumbersPerCluster));
    }
  }
  const size_t clusterCount = clusters.Size() / 8;
  TEscherRecord group(rtDrawingGroup, TEscherRecord::Container);
  TByteWriter& data = group.AddChild(rtDrawingGroupData, 0).Data;
  data.Long(std::max<size_t>(4, clusterCount + 1) * NumbersPerCluster).Long(clusterCount + 1);
  // Each drawing has one shape more than its pictures, the group round them.
  data.Long(shapes + drawings).Long(drawings).Add(clusters.Data);
  TEscherRecord& store = group.AddChild(rtPictureStore, TEscherRecord::Container, shapes);

  // The drawings are collected apart, because making them fills the store, which has to be
  // complete when `group` is written in front of them.
  TByteWriter behind;
  size_t pictures = 0;
  TEscherRecord main = WriteDrawing(main_, drawings, pictures, store, mainStream);
  // This number is free, as main_ starts with Next two above First.
  AddBackground(main, main_.First + 1);
  main.WriteTo(behind.Byte(0));
  // Must come after the main drawing: `pictures` counts on through both, which share one store.
  if (drawings > 1) WriteDrawing(headers_, 1, pictures, store, mainStream).WriteTo(behind.Byte(1));
  TByteWriter block;
  group.WriteTo(block);
  return block.Add(behind.Data).Data;
}

}  // namespace worddoc
