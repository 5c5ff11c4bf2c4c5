/*
 * Keeps the properties of shapes and derives their size, wrapping and painting order from them.
 * Numbered properties live in one vector sorted by number, which SetProp keeps in order and the
 * lookups rely on. Natural size and percent scale together make the shown size: FitScale hands a
 * smaller size to SetShownSize, which may change both, and GetSize multiplies them again. A shape
 * owns its graphic, while its anchor field only points back to it.
 */
#include "document/model/Shapes.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/Pictures.h"
#include "document/model/ShapeSize.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/graphics/PNG.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"

namespace {

// Needs the numbers in ascending order; for a missing one it gives the place where it has to be
// inserted.
auto FindProp(auto& props, int32_t id) {
  return std::lower_bound(props.begin(), props.end(), id, [](const auto& prop, int32_t n) { return prop.first < n; });
}

}  // namespace

bool TShapeProps::HasProp(int32_t id) const {
  const auto place = FindProp(props_, id);
  return place != props_.end() && place->first == id;
}

int32_t TShapeProps::GetProp(int32_t id) const {
  return HasProp(id) ? FindProp(props_, id)->second : ShapePropDefault(id);
}

void TShapeProps::SetProp(int32_t id, int32_t value) {
  // These two are stored even at their default, so that HasProp can tell a value that was set from
  // none.
  const bool keepsDefault = id == spLockAspectRatio || id == spLayoutInCell;
  const auto place = FindProp(props_, id);
  const bool present = HasProp(id);
  if (value == Unset || (value == ShapePropDefault(id) && !keepsDefault)) {
    if (present) props_.erase(place);
  } else if (present) {
    place->second = value;
  } else {
    props_.insert(place, {id, value});
  }
}

bool TShapeProps::HasWrapPolygon() const {
  static const std::vector<POINT> rectangle = {
      {WrapPolygonUnits, 0}, {WrapPolygonUnits, WrapPolygonUnits}, {0, WrapPolygonUnits}, {0, 0}};
  // Two points or fewer enclose nothing and count as no polygon. The rectangle is recognised only
  // with its corners in this order.
  return WrapPolygon.size() > 2 && WrapPolygon != rectangle;
}

void TShapeProps::GetScale(int32_t& x, int32_t& y) const {
  x = UniformScale ? UniformScaleValue : ScaleX;
  y = UniformScale ? UniformScaleValue : ScaleY;
}

std::u16string TShapeProps::GetAlternativeText() const {
  return Title + (Title.empty() || Description.empty() ? u"" : u". ") + Description;
}

std::string TShapeProps::WriteRtfProps() const {
  std::string text;
  for (const auto& [id, value] : props_) {
    const std::string_view name = ShapePropName(id);
    if (!name.empty()) text += "{\\sp{\\sn " + std::string(name) + "}{\\sv " + std::to_string(value) + "}}";
  }
  return text;
}

TShape::TShape(TDocModel& doc) : Doc(&doc), Graphic(std::make_unique<TDocGraphic>(*this)) {
  Props.SetProp(spShapeType, 75);
}

TShape::~TShape() {
  // The field may point to another shape by now, and that link has to stay.
  if (AnchorField && AnchorField->Shape == this) AnchorField->Shape = nullptr;
}

int32_t TShape::GetWrapKind() const {
  // In draft wkInline turns into wkSquare too; IsInline reads the property itself and is not
  // affected.
  return Doc->IsDraft() && Props.WrapKind != wkTopBottom ? int32_t{wkSquare} : Props.WrapKind;
}

bool TShape::IsBehindText() const {
  const bool flows = Props.WrapKind == wkTight || Props.WrapKind == wkThrough;
  return Props.GetProp(spBehindDocument) > 0 || (flows && Props.HasWrapPolygon());
}

bool TShape::IsHorizontalRule() const {
  // SetProp drops defaults, so the presence of one of these three means a value other than its
  // default.
  return Props.HasProp(spRulePercent) || Props.HasProp(spRuleHeight) || Props.HasProp(spRuleWidth) ||
         Props.GetProp(spHorizRule) > 0;
}

SIZE TShape::GetSize() const {
  int32_t x, y;
  Props.GetScale(x, y);
  return {MulDiv(Props.NaturalWidth, x, 100), MulDiv(Props.NaturalHeight, y, 100)};
}

SIZE TShape::GetNaturalPixelSize() const {
  const auto pixels = [](int32_t twips) { return std::clamp(MulDiv(twips, ScreenPixelsPerInch, 1440), 1, 4000); };
  return {pixels(Props.NaturalWidth), pixels(Props.NaturalHeight)};
}

int32_t TShape::GetScaleToFit(SIZE room) const {
  // Rounds down, so that the scaled side stays within the room: 1000 twips for a natural 3000 give
  // 33 %, which is 990.
  const auto percent = [](int64_t length, int32_t natural) { return length * 100 / std::max(1, natural); };
  const int64_t scale = std::min(percent(room.cx, Props.NaturalWidth), percent(room.cy, Props.NaturalHeight));
  return static_cast<int32_t>(std::clamp<int64_t>(scale, 0, INT32_MAX));
}

void TShape::FitScale(SIZE room, bool always) {
  if (!always && !(EditOptions.Flags & eoShrinkPictures)) return;
  const int32_t width = Props.NaturalWidth, height = Props.NaturalHeight;
  Props.ScaleX = Props.ScaleY = 100;
  if (width <= room.cx && height <= room.cy) return;
  // Compares room.cx / width with room.cy / height without dividing, in 64 bits because the
  // products can exceed 32. For 2000 x 1000 in a room of 1000 x 800, 1000000 <= 1600000: the width
  // decides, and the result is 1000 x 500.
  if (int64_t{room.cx} * height <= int64_t{room.cy} * width)
    SetShownSize(Props, room.cx, MulDiv(height, room.cx, width));
  else
    SetShownSize(Props, MulDiv(width, room.cy, height), room.cy);
}

void TShape::MakeFillPicture() {
  TPNGImage png;
  png.SetPixelFormat24();
  png.SetSize(1, 1);
  // A negative value counts as 0, which is black.
  const int32_t color = std::max(0, Props.GetProp(spFillColor));
  uint8_t* pixel = png.GetScanLine(0);
  pixel[0] = GetBValue(static_cast<COLORREF>(color));
  pixel[1] = GetGValue(static_cast<COLORREF>(color));
  pixel[2] = GetRValue(static_cast<COLORREF>(color));
  TMemoryStream stream;
  png.SaveToStream(stream);
  Graphic->Kind = pkPng;
  Graphic->StoreData(stream.Bytes());
}

bool TShape::MovesWithText(TShapeProp reference) const { return FollowsText(Props.GetProp(reference)); }

void TShape::MoveDown(int32_t delta) {
  // A Rect within RelativeBox is measured from that box, so it needs no shift of its own.
  if (RelativeBox || !MovesWithText(spPosRelV)) return;
  Rect.top += delta;
  Rect.bottom += delta;
}

std::unique_ptr<TShape> CopyShape(const TShape& source, TDocModel& doc) {
  auto copy = std::make_unique<TShape>(doc);
  copy->Props = source.Props;
  copy->StoredRect = source.StoredRect;
  copy->DraftAlign = source.DraftAlign;
  const TDocGraphic& picture = *source.Graphic;
  copy->Graphic->Kind = picture.Kind;
  copy->Graphic->IsWindowsMetafile = picture.IsWindowsMetafile;
  copy->Graphic->MappingMode = picture.MappingMode;
  copy->Graphic->SourceWidth = picture.SourceWidth;
  copy->Graphic->SourceHeight = picture.SourceHeight;
  // A picture without data leaves the copy with just the fields set above.
  if (const std::string data = picture.ReadData(); !data.empty()) copy->Graphic->StoreData(data);
  return copy;
}

bool PaintsBefore(const TShape& a, const TShape& b) {
  // With equal ZOrder in the same layer neither comes before the other, as a sort requires.
  const bool headerA = a.PlacedStory == stHeadersFooters, headerB = b.PlacedStory == stHeadersFooters;
  return headerA != headerB ? headerA : a.Props.ZOrder < b.Props.ZOrder;
}
