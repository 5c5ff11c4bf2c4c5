// Pictures and drawing shapes. Of these, pictures are kept, in the text or floating on the page; the text of the others
// goes on in the document.
#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "document/model/StateFlags.h"
#include "editing/formatting/ShapeFormats.h"
#include "formats/builder/DrawingGroups.h"
#include "formats/native/rtf/RtfReader.h"
#include "formats/pictures/MacPicture.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

constexpr int32_t PictureFrame = 75, ShapeField = 95;
// About 728 inches at 1440 twips to the inch. Sizes, crops and shape sides are read within this
// bound, and sizes taken from pixels are held to it too.
constexpr int32_t LargestPicture = 1 << 20;  // twips

// The numbers of "8;4;(0,0);(21600,-5)" that stand in pairs.
std::vector<POINT> ParsePoints(std::u16string_view text) {
  std::vector<POINT> points;
  // Only what stands in brackets counts, so the leading 8 and 4 of the example are passed over and
  // the points (0,0) and (21600,-5) remain. A bracket that never closes ends the search.
  for (size_t open = text.find(u'('); open != std::u16string_view::npos; open = text.find(u'(', open + 1)) {
    const size_t close = text.find(u')', open), comma = text.find(u',', open);
    if (close == std::u16string_view::npos) break;
    // A missing comma is found behind the bracket or not at all (npos), and both compare as not
    // less than close. Past 10000 points the rest is dropped.
    if (comma >= close || points.size() >= 10000) continue;
    const auto number = [&](size_t from, size_t to) { return StrToIntDefW(text.substr(from, to - from), Unset); };
    const int32_t x = number(open + 1, comma), y = number(comma + 1, close);
    // A pair with one unreadable half is dropped whole, so that no point gets a made-up
    // coordinate.
    if (x != Unset && y != Unset) points.push_back({x, y});
  }
  return points;
}

}  // namespace

// --- Pictures

bool TRtfReader::BeginPicture() {
  const bool inList = IsIn(rw_listpicture);
  // Pictures don't nest, and outside the body only those of the list table are taken. On false
  // nothing has been changed or pushed.
  if (picture_ || (!Top().InBody && !inList)) return false;
  // The picture of a drawing that is kept as a shape comes a second time, for programs that know no shapes.
  if (!shape_ && builder_.InField(ShapeField) && !inList && !IsIn(rw_shptxt)) return false;
  if (shape_ && IsIn(rw_sv) && shapeProp_ == u"fillBlip") return false;  // what it is painted with
  picture_ = std::make_unique<TPicture>();
  // Inside a drawing the picture fills the drawing's own shape, and EndShape adds that to the
  // document. Otherwise it owns a new shape, which EndPicture places. Own being null is what tells
  // the two cases apart later.
  if (shape_ && !inList) {
    picture_->Shape = shape_.get();
  } else {
    picture_->Own = std::make_unique<TShape>(doc_);
    picture_->Shape = picture_->Own.get();
  }
  Push(rw_pict, tmHex);
  return true;
}

// Digits may come in pieces, so an odd one waits in HighDigit for the next call: "4" and then "d"
// give the byte 0x4d. A negative HighDigit means none is waiting. Characters that are no hex
// digits, such as line breaks, are skipped without disturbing the pair.
void TRtfReader::ReadHex(std::string_view digits) {
  if (!picture_) return;
  std::string& data = Top().Word == rw_jpegdata ? picture_->JpegData : picture_->Data;
  int high = picture_->HighDigit;
  for (const char digit : digits) {
    const int value = HexDigitValue(digit);
    if (value < 0) continue;
    if (high < 0) {
      high = value;
    } else {
      data += static_cast<char>(high << 4 | value);
      high = -1;
    }
  }
  picture_->HighDigit = high;
}

// Only notes down what the words say; EndPicture makes sense of it once all the data is there, so
// the words may come in nearly any order. False means that the word was not used here.
bool TRtfReader::PictureWord(TRtfWord word) {
  if (!picture_) return false;
  TPicture& picture = *picture_;
  const auto size = [&] { return Number(0, LargestPicture); };
  switch (word) {
    case rw_emfblip:
      picture.Kind = pkMetafile;
      break;
    case rw_wmetafile:
      picture.Kind = pkMetafile;
      picture.Windows = true;
      picture.MappingMode = hasNumber_ ? Number(1, 8) : 8;
      break;
    case rw_dibitmap:
      picture.Bitmap = true;
      break;
    case rw_wbitmap:
      picture.Device.emplace();  // comes before what is said of it
      break;
    case rw_wbmbitspixel:
      // The details of a device bitmap count only after its own word has created Device; without
      // it they are ignored.
      if (picture.Device) picture.Device->Bits = Number(1, 32);
      break;
    case rw_wbmplanes:
      if (picture.Device) picture.Device->Planes = Number(1, 32);
      break;
    case rw_wbmwidthbytes:
      if (picture.Device) picture.Device->RowBytes = size();
      break;
    case rw_pngblip:
      picture.Kind = pkPng;
      break;
    case rw_jpegblip:
      picture.Kind = pkJpeg;
      break;
    case rw_picw:
      picture.Width = size();
      break;
    case rw_pich:
      picture.Height = size();
      break;
    case rw_picwgoal:
      picture.GoalWidth = size();
      break;
    case rw_pichgoal:
      picture.GoalHeight = size();
      break;
    case rw_piccropl:
      picture.Cut.left = size();
      break;
    case rw_piccropt:
      picture.Cut.top = size();
      break;
    case rw_piccropr:
      picture.Cut.right = size();
      break;
    case rw_piccropb:
      picture.Cut.bottom = size();
      break;
    case rw_picscalex:
      picture.ScaleX = Number(1, 1000);
      break;
    case rw_picscaley:
      picture.ScaleY = Number(1, 1000);
      break;
    case rw_zoomtofitpage:
      picture.Shape->Props.UniformScale = true;
      break;
    default:
      return false;
  }
  return true;
}

void TRtfReader::EndPicture() {
  // Taking the picture out of the member first ends it on every path below, so the next
  // BeginPicture is not refused. A shape that was not placed is freed on return.
  const std::unique_ptr<TPicture> picture = std::move(picture_);
  TShape& shape = *picture->Shape;
  TShapeProps& props = shape.Props;
  // Hands the shape over, so it has to be the last step: shape and props refer into it. A picture
  // inside a drawing stays where it is for EndShape, and one in deleted text is dropped.
  const auto place = [&] {
    if (!picture->Own || state_.Deleted) return;
    if (IsIn(rw_listpicture)) {
      listPictures_.emplace_back(std::move(picture->Own));
    } else {
      if (InNote()) MarkNote(false);
      Build().AddShape(std::move(picture->Own));
    }
  };
  props.ScaleX = picture->ScaleX;
  props.ScaleY = picture->ScaleY;
  if (props.UniformScale) props.UniformScaleValue = picture->ScaleX;
  props.NaturalWidth = picture->GoalWidth;
  props.NaturalHeight = picture->GoalHeight;
  // A rule draws its own picture, so the data that came with it is not looked at, even if it is
  // empty or broken.
  if (shape.IsHorizontalRule()) {
    InitHorizRuleProps(props);
    shape.MakeFillPicture();
    return place();
  }

  // The conversions come before the kind is determined, since they replace the data and leave Kind
  // alone; the check of the bytes further down then finds what they produced.
  if (picture->Bitmap) picture->Data = DibToPng(picture->Data);
  if (picture->Device) {
    // Width and height have words of their own that may follow the one that created Device, so
    // they are filled in only now.
    picture->Device->Width = picture->Width;
    picture->Device->Height = picture->Height;
    const std::string png = DeviceBitmapToPng(*picture->Device, picture->Data);
    if (!png.empty()) picture->Data = png;
  }
  // Tried only when neither a word nor the bytes themselves tell the kind.
  if (picture->Kind < 0 && KindOfPicture(picture->Data) == pkNone) {
    if (std::string found = ReadMacPicture(picture->Data); !found.empty()) picture->Data = std::move(found);
  }
  // Separate JPEG data wins over whatever else the group held.
  if (!picture->JpegData.empty()) {
    picture->Kind = pkJpeg;
    picture->Data = std::move(picture->JpegData);
  }
  // Clearing Windows matters for the size too: a PNG announced as a metafile must not have its
  // width read as hundredths of a millimetre below.
  if (const TPictureKind found = KindOfPicture(picture->Data); found != pkNone) {  // whatever the file calls it
    picture->Kind = found;
    picture->Windows = false;
  }
  // An empty picture vanishes silently; only data that can't be understood is reported as lost.
  if (picture->Kind < 0 || picture->Data.empty()) {
    if (!picture->Data.empty()) Lose(lkPictures);
    return;
  }
  TDocGraphic& graphic = *shape.Graphic;
  graphic.Kind = TPictureKind(picture->Kind);
  graphic.IsWindowsMetafile = picture->Windows;
  graphic.MappingMode = picture->MappingMode;
  graphic.SourceWidth = picture->Width;
  graphic.SourceHeight = picture->Height;
  graphic.StoreData(picture->Data);
  if (props.NaturalWidth <= 0 || props.NaturalHeight <= 0) {
    // A metafile says its size in hundredths of a millimetre, other pictures in pixels.
    if (picture->Windows && picture->Width > 0 && picture->Height > 0) {
      // 2540 hundredths of a millimetre are one inch, or 1440 twips.
      props.NaturalWidth = MulDiv(picture->Width, 1440, 2540);
      props.NaturalHeight = MulDiv(picture->Height, 1440, 2540);
    } else {
      const SIZE pixels = graphic.GetPixelSize();
      // 15 twips to the pixel means 96 pixels to the inch, so 200 pixels become 3000 twips.
      // Limiting before multiplying keeps the product in range.
      props.NaturalWidth = std::min(pixels.cx, LargestPicture / 15) * 15;
      props.NaturalHeight = std::min(pixels.cy, LargestPicture / 15) * 15;
      props.ScaleX = props.ScaleY = 100;
    }
    // Both sizes must be positive from here on, because the crop is divided by them. One inch
    // square stands in for an unknown size.
    if (props.NaturalWidth <= 0 || props.NaturalHeight <= 0) props.NaturalWidth = props.NaturalHeight = 1440;
  }
  const double width = props.NaturalWidth, height = props.NaturalHeight;
  // The cuts become fractions of the natural size: 720 twips off the left of a picture 2880 wide
  // are 0.25.
  const TCrop crop = {picture->Cut.left / width, picture->Cut.top / height, picture->Cut.right / width,
                      picture->Cut.bottom / height};
  if (crop.Any()) {
    Lose();  // what can't be seen
    CropPicture(shape, crop);
  }
  // For a picture in a drawing EndShape reports the line, so it is not reported twice.
  if (picture->Own && props.GetProp(spLine) > 0) Lose(lkPictureLook);
  place();
}

// --- Shapes

bool TRtfReader::BeginShape(TRtfWord word) {
  // The innermost shape or group around this one. A group may hold further shapes, a single shape
  // may not. The result is looked at only while shape_ is set, as otherwise the search may have
  // found nothing.
  const auto outer = std::find_if(frames_.rbegin(), frames_.rend(),
                                  [](const TFrame& frame) { return frame.Word == rw_shp || frame.Word == rw_shpgrp; });
  if ((shape_ && outer->Word == rw_shp) || !Top().InBody || state_.Deleted) return false;
  // The enclosing shape and its units wait on the stack until EndShape takes them back. The entry
  // is pushed even where no shape is made, so that each end finds its own. For an outermost shape
  // the saved pointer is null.
  shapeGroups_.push_back({std::move(shape_), std::exchange(groupUnits_, {})});
  // In notes a shape's picture stands in the text.
  if (!InNote() && !doc_.StateFlags[sfPasteIntoNote]) {
    shape_ = std::make_unique<TShape>(doc_);
    if (const TShape* group = shapeGroups_.back().Shape.get()) shape_->Props = group->Props;  // it stands as that does
    // The type and the outline belong to the group alone. If the type were inherited, EndShape
    // would judge the member by it.
    shape_->Props.RemoveProp(spShapeType);
    shape_->Props.WrapPolygon.clear();
  }
  placeInGroup_ = {};
  // Reset only for the outermost, so that what a group says about standing in the text holds for
  // its members.
  if (shapeGroups_.size() == 1) inText_ = false;
  Push(word, tmIgnore);
  return true;
}

bool TRtfReader::ShapeWord(TRtfWord word) {
  if (!shape_) return false;
  TShapeProps& props = shape_->Props;
  RECT& page = shape_->StoredRect;
  // Unlike the sizes of pictures these may be negative, for shapes left of or above what they are
  // measured from.
  const auto side = [&](auto& value) { value = Number(-LargestPicture, LargestPicture); };
  switch (word) {
    case rw_shpleft:
      side(props.RelRect.left);
      break;
    case rw_shptop:
      side(props.RelRect.top);
      break;
    case rw_shpright:
      side(props.RelRect.right);
      break;
    case rw_shpbottom:
      side(props.RelRect.bottom);
      break;
    case rw_shpleftpg:
      side(page.left);
      break;
    case rw_shptoppg:
      side(page.top);
      break;
    case rw_shprightpg:
      side(page.right);
      break;
    case rw_shpbottompg:
      side(page.bottom);
      break;
    case rw_shpwr:
      props.WrapKind = Number(0, 5);
      break;
    case rw_shpwrk:
      props.WrapSide = Number(0, 3);
      break;
    case rw_shpz:
      props.ZOrder = Number(0, INT32_MAX);
      break;
    case rw_shpfblwtxt:
      props.SetProp(spBehindDocument, number_ == 1);
      break;
    case rw_shpbxignore:  // a property says it, or it is the usual one
      props.SetProp(spPosRelH, Unset);
      break;
    case rw_shpbyignore:
      props.SetProp(spPosRelV, Unset);
      break;
    default:
      // The first table holds the horizontal bases, the second the vertical ones.
      for (const bool down : {false, true}) {
        for (const TRtfValue& base : RtfShapeBases[down]) {
          if (base.Word != word) continue;
          props.SetProp(down ? spPosRelV : spPosRelH, base.Value);
          return true;
        }
      }
      return false;
  }
  return true;
}

void TRtfReader::SetShapeProp(const std::u16string& value) {
  // Properties in the picture's own group go to the picture's shape, all others to the open
  // drawing.
  const bool ofPicture = picture_ && IsIn(rw_picprop);
  TShape* shape = ofPicture ? picture_->Shape : shape_.get();
  if (!shape) return;
  const std::string name = WideToUtf8(shapeProp_);
  const int id = ShapePropId(name);
  if (name == "wzDescription") {
    shape->Props.Description = value;
  } else if (name == "pictureBrightness" || name == "pictureContrast") {
    // Neither setting is kept, so a value other than the usual one is reported as a loss. An
    // unreadable value passes for the usual one.
    const int32_t usual = name == "pictureContrast" ? 0x10000 : 0;
    if (StrToIntDefW(value, usual) != usual) Lose(lkPictureLook);
  } else if (ofPicture && name == "rotation") {
    if (StrToIntDefW(value, 0) != 0) Lose(lkPictureLook);
  } else if (id == spWrapPolygonVertices) {
    shape->Props.WrapPolygon = ParsePoints(value);
  } else if (name == "fPseudoInline") {
    inText_ = value == u"1";
  } else if (!ofPicture && SetPlaceInGroup(name, StrToIntDefW(value, 0))) {
    return;
  } else if (id > 0 && id != spPib) {
    std::u16string number = value;
    TrimSpacesW(number);
    if (const int32_t parsed = StrToIntDefW(number, Unset); parsed != Unset) shape->Props.SetProp(id, parsed);
  }
}

// Splits the name at its end: "groupLeft" sets the left side of the units for the members of this
// group, "relLeft" the left side of this shape within the group around it. Other names with such
// an ending give false and stay ordinary properties.
bool TRtfReader::SetPlaceInGroup(std::string_view prop, int32_t value) {
  constexpr std::pair<std::string_view, int32_t RECT::*> sides[] = {
      {"Left", &RECT::left}, {"Top", &RECT::top}, {"Right", &RECT::right}, {"Bottom", &RECT::bottom}};
  for (const auto& [name, side] : sides) {
    if (!prop.ends_with(name)) continue;
    prop.remove_suffix(name.size());
    if (prop == "group") groupUnits_.*side = value;
    const TShapeGroup& group = shapeGroups_.back();
    if (prop == "rel" && group.Shape) {
      placeInGroup_.*side = value;
      // The sides come one at a time, so this is worked out anew for each and is right once the
      // fourth has arrived. The units of the group must have been read before its members begin.
      shape_->Props.RelRect = PlaceInGroup(placeInGroup_, group.Units, group.Shape->Props.RelRect);
    }
    return prop == "group" || prop == "rel";
  }
  return false;
}

// The state around the shape is restored before anything can return, which keeps the stack in step
// with BeginShape. A group itself adds nothing; its members were added as they ended.
void TRtfReader::EndShape(TRtfWord word) {
  std::unique_ptr<TShape> shape = std::move(shape_);
  shape_ = std::move(shapeGroups_.back().Shape);
  groupUnits_ = shapeGroups_.back().Units;
  shapeGroups_.pop_back();
  if (word == rw_shpgrp) return;
  // Entry 0 holds the null saved by the outermost group, so entry 1 is that group when groups are
  // nested. With a single group it is already back in shape_, and for a shape outside groups this
  // is null.
  const TShape* outermost = shapeGroups_.size() > 1 ? shapeGroups_[1].Shape.get() : shape_.get();
  if (!shape) return Lose();  // in a note: a drawing, or the place of a picture
  TShapeProps& props = shape->Props;
  // A shape that names no type may still hold a picture, so the type alone doesn't rule it out.
  const bool isPicture = !props.HasProp(spShapeType) || props.GetProp(spShapeType) == PictureFrame;
  if (!isPicture || shape->Graphic->Kind == pkNone) return Lose(isPicture ? lkOther : lkDrawings);
  if (props.GetProp(spLine) > 0) Lose(lkPictureLook);
  props.SetProp(spShapeType, PictureFrame);
  if (props.WrapKind <= 0) props.WrapKind = wkSquare;
  // LibreOffice writes all drawings in such a field: those in the text stand on its line.
  const RECT& place = outermost ? outermost->Props.RelRect : props.RelRect;
  // Nothing reaches below the line or starts right of its origin, as with left 0, top -1440 and
  // bottom 0. For members the place of the whole group decides, but the size below is their own.
  const bool onLine = place.left <= 0 && place.bottom <= 0;
  if (builder_.InField(ShapeField) && (inText_ || onLine)) {
    const int32_t width = props.RelRect.right - props.RelRect.left, height = props.RelRect.bottom - props.RelRect.top;
    props.WrapKind = wkInline;
    if (width > 0 && height > 0) SetShownSize(props, width, height);
  }
  Build().AddShape(std::move(shape), outermost ? outermost->Props.RelRect : RECT());
}
