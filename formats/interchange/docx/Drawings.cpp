/*
 * Turns the drawing markup of a package, in both its DrawingML and its older VML form, into shape
 * properties, sizes and rectangles. Sizes and offsets come out in twips, while the rectangles that
 * describe a group keep the units of the markup. ReadPlacement fills in a shape that already has
 * its size, and for an anchored one goes on through ReadWrap and ReadPosition. The horizontal rule
 * and the picture bullet are built here as new shapes, both sized by the VML style attribute.
 * Nothing is kept between calls.
 */
#include "formats/interchange/docx/Drawings.h"

#include "editing/formatting/ShapeFormats.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/docx/Values.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

constexpr int32_t WholeWidth = 1000;  // of a rule, in tenths of a percent
constexpr size_t LongestPolygon = 10000;
// A corner and a size held to this add up to at most 2,000,000,000, which still fits in int32_t,
// so right and bottom edges can't overflow.
constexpr int32_t LongestUnits = 1'000'000'000;  // of a group

// Values hold blue in the high byte and red in the low one, so red is 0x0000FF. Names are in lower
// case because the lookup lowers its text first.
constexpr TKeyword VmlColors[] = {
    {u"black", 0x000000},  {u"silver", 0xC0C0C0}, {u"gray", 0x808080},   {u"white", 0xFFFFFF},
    {u"maroon", 0x000080}, {u"red", 0x0000FF},    {u"purple", 0x800080}, {u"fuchsia", 0xFF00FF},
    {u"green", 0x008000},  {u"lime", 0x00FF00},   {u"olive", 0x008080},  {u"yellow", 0x00FFFF},
    {u"navy", 0x800000},   {u"blue", 0xFF0000},   {u"teal", 0x808000},   {u"aqua", 0xFFFF00}};

// The divisor is made a double so that the fraction survives until rounding. One inch, 914400 EMU,
// gives 1440 twips.
int32_t EmuToTwips(std::u16string_view text) { return office::Rounded(ToNumber(text, 0) / double{EmuPerTwip}); }

// The length that "width:72pt;height:1in" has for a name. Numbers without a unit count in the units of a group.
int32_t StyleLength(std::u16string_view style, std::u16string_view name, double groupUnit = 0) {
  for (size_t from = 0; from < style.size();) {
    // When only separators remain the search gives npos, and substr would throw on that, so the
    // position is held to the end of the text.
    from = std::min(style.find_first_not_of(u" ;", from), style.size());
    const std::u16string_view item = style.substr(from, style.find(u';', from) - from);
    from += item.size();
    // The colon must follow the name directly, so "width" doesn't match an item such as
    // "width-percent:50".
    if (!item.starts_with(name) || !item.substr(name.size()).starts_with(u':')) continue;
    const auto measure = office::ParseMeasure(item.substr(name.size() + 1));
    if (!measure) return 0;
    // 72pt becomes 1440 twips. A bare number is multiplied by groupUnit and so counts as 0 unless
    // the caller passes one.
    return office::Rounded(measure->Number * (measure->Unit.empty() ? groupUnit : office::TwipsPerUnit(measure->Unit)));
  }
  return 0;
}

// The answer is the offset, 0 when it is aligned instead.
int32_t ReadPosition(TShapeProps& props, const TXML* placement, const TAxis& axis) {
  const TXML* position = placement->FindChild(axis.Name);
  for (const TXML* child : *placement) {
    // The position may be wrapped in alternatives instead of standing directly under the
    // placement. The first one found is kept.
    if (!Exists(position) && child->Name == "mc:AlternateContent") position = ChooseBranch(child)->FindChild(axis.Name);
  }
  props.SetProp(axis.Origin, CodeOf(axis.Origins, position->Attr("relativeFrom"), Unset));
  props.SetProp(axis.Place, CodeOf(axis.Places, position->FindChild("wp:align")->Text, 0));
  return EmuToTwips(position->FindChild("wp:posOffset")->Text);
}

// The first entry of WrapKinds that the anchor contains decides, and the rest are not looked at.
// With none present the wrap stays square.
void ReadWrap(TShapeProps& props, const TXML* anchor) {
  props.WrapKind = wkSquare;
  for (const auto& [name, kind] : WrapKinds) {
    const TXML* wrap = anchor->FindChild(name);
    if (!Exists(wrap)) continue;
    props.WrapKind = kind;
    props.WrapSide = CodeOf(WrapSides, wrap->Attr("wrapText"), wsBoth);
    for (const TXML* point : *wrap->FindChild("wp:wrapPolygon")) {
      const auto coordinate = [&](std::string_view attr) {
        return std::clamp(Number(point, attr, 0), -10 * WrapPolygonUnits, 10 * WrapPolygonUnits);
      };
      // Only wp:lineTo points are kept, not wp:start, and points beyond the limit are dropped.
      if (point->Name == "wp:lineTo" && props.WrapPolygon.size() < LongestPolygon) {
        props.WrapPolygon.push_back({coordinate("x"), coordinate("y")});
      }
    }
    // Points that don't make up a polygon are discarded, so no partial outline stays behind.
    if (!props.HasWrapPolygon()) props.WrapPolygon.clear();
    return;
  }
}

}  // namespace

SIZE ReadExtent(const TXML* extent) { return {EmuToTwips(extent->Attr("cx")), EmuToTwips(extent->Attr("cy"))}; }

// Lengths without a unit come out as 0 here, since no group unit is passed.
SIZE ReadVmlSize(const TXML* shape) {
  return {StyleLength(shape->Attr("style"), u"width"), StyleLength(shape->Attr("style"), u"height")};
}

// With whole set this is the coordinate space a group gives its children, otherwise the place of
// the object itself. Numbers are not converted to twips.
RECT ReadPlace(const TXML* transform, bool whole) {
  const TXML* corner = transform->FindChild(whole ? "a:chOff" : "a:off");
  const TXML* size = transform->FindChild(whole ? "a:chExt" : "a:ext");
  const auto number = [](const TXML* node, std::string_view attr) {
    return std::clamp(Number(node, attr, 0), -LongestUnits, LongestUnits);
  };
  const int32_t left = number(corner, "x"), top = number(corner, "y");
  return {left, top, left + number(size, "cx"), top + number(size, "cy")};
}

// Bare numbers count one for one in the units of the enclosing group: "left:100;width:50" gives a
// left of 100 and a right of 150.
RECT ReadVmlPlace(const TXML* shape) {
  const auto length = [&](std::u16string_view name) { return StyleLength(shape->Attr("style"), name, 1); };
  const int32_t left = length(u"left"), top = length(u"top");
  return {left, top, left + length(u"width"), top + length(u"height")};
}

RECT ReadVmlUnits(const TXML* group) {
  const auto pair = [&](std::string_view attr, int32_t otherwise) {
    const std::u16string_view text = group->Attr(attr);
    const size_t comma = std::min(text.find(u','), text.size());
    const auto number = [&](std::u16string_view part) {
      return std::clamp(ToNumber(part, otherwise), -LongestUnits, LongestUnits);
    };
    // Without a comma the first part is the whole text and the second is empty, so a coordsize of
    // "21600" gives 21600 by 1000. The inner min keeps substr from starting past the end.
    return POINT{number(text.substr(0, comma)), number(text.substr(std::min(comma + 1, text.size())))};
  };
  const POINT corner = pair("coordorigin", 0), size = pair("coordsize", 1000);
  return {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

// The shape must have its size before this call, because RelRect is built from GetSize. The place
// adds its corner to the offsets, and its extent shows whether the shape is turned.
void ReadPlacement(TShape& shape, const TXML* placement, const RECT& place) {
  TShapeProps& props = shape.Props;
  const TXML* locks = placement->FindChild("wp:cNvGraphicFramePr")->FindChild("a:graphicFrameLocks");
  if (locks->HasAttr("noChangeAspect")) props.SetProp(spLockAspectRatio, IsTrue(locks->Attr("noChangeAspect")));
  props.UniformScale = Exists(placement->FindChild("vlt:zoomToFitPage"));
  const auto read = [&](std::string_view item) { return placement->FindChild(item)->GetTextInt(0); };
  // The full size is taken only when every item of it is positive; otherwise none of its
  // properties is set.
  if (std::ranges::all_of(FullSize, [&](const auto& row) { return read(row.first) > 0; })) {
    for (const auto& [item, prop] : FullSize) props.SetProp(prop, std::min(read(item), LongestLength));
  }
  // Wrapping, order and position are read only for anchored drawings; others keep what is set
  // above.
  if (placement->Name != "wp:anchor") return;

  props.SetProp(spBehindDocument, IsTrue(placement->Attr("behindDoc")));
  if (placement->HasAttr("layoutInCell")) props.SetProp(spLayoutInCell, IsTrue(placement->Attr("layoutInCell")));
  props.ZOrder = std::max(0, Number(placement, "relativeHeight", 0));
  for (const auto& [attr, prop] : WrapDistances) props.SetProp(prop, Number(placement, attr, Unset));
  ReadWrap(props, placement);
  int32_t left = ReadPosition(props, placement, Horizontal) + place.left;
  int32_t top = ReadPosition(props, placement, Vertical) + place.top;
  const SIZE size = shape.GetSize(), frame = {place.right - place.left, place.bottom - place.top};
  // A frame with width and height swapped is a quarter turn. For a shape of 400 by 200 in a frame
  // of 200 by 400, left moves by -100 and top by 100, which puts both centres on the same point.
  if (frame.cx == size.cy && frame.cy == size.cx) {  // turned round its centre
    left += (frame.cx - size.cx) / 2;
    top += (frame.cy - size.cy) / 2;
  }
  props.RelRect = {left, top, left + size.cx, top + size.cy};
}

bool StandsAtIndent(const TShapeProps& props) {
  return props.GetProp(spPosH) == saNear && FollowsText(props.GetProp(spPosRelH));
}

// Gives null for a shape that isn't marked as a rule, so the caller can go on to read it as
// something else.
std::unique_ptr<TShape> ReadHorizontalRule(TDocModel& doc, const TXML* shape) {
  if (shape->Attr("o:hr") != u"t") return nullptr;
  auto rule = std::make_unique<TShape>(doc);
  TShapeProps& props = rule->Props;
  const SIZE size = ReadVmlSize(shape);
  if (size.cx > 0) props.SetProp(spRuleWidth, std::min(size.cx, LongestLength));
  if (size.cy > 0) props.SetProp(spRuleHeight, std::min(size.cy, LongestLength));
  // Counted in tenths of a percent, so 500 is half the width; a missing value means the full
  // width.
  props.SetProp(spRulePercent, std::clamp(Number(shape, "o:hrpct", WholeWidth), 0, WholeWidth));
  props.SetProp(spRuleAlign, CodeOf(Alignments, shape->Attr("o:hralign"), paLeft));
  const std::u16string_view fill = shape->Attr("fillcolor");
  // Text may follow the six digits, as in "#ff0000 [3204]", and is ignored. Anything else is
  // looked up by name, and an unknown name gives black.
  const bool hex = fill.starts_with(u'#') && fill.size() > 6;
  props.SetProp(spFillColor, hex ? ToColor(fill.substr(1, 6)) : CodeOf(VmlColors, LowerCaseW(fill), 0));
  InitHorizRuleProps(props);
  rule->MakeFillPicture();
  return rule;
}

// The relationship id is resolved against the numbering part, as ids are local to the part that
// uses them. The result is null when no picture could be read.
std::unique_ptr<TShape> ReadPictureBullet(TParts& parts, const TPart& numbering, const TXML* bullet) {
  const TXML* alternatives = bullet->FindChild("mc:AlternateContent");
  const TXML* shape =
      (Exists(alternatives) ? ChooseBranch(alternatives) : bullet)->FindChild("w:pict")->FindChild("v:shape");
  std::unique_ptr<TShape> picture =
      parts.ReadPicture(numbering.Related(shape->FindChild("v:imagedata")->Attr("r:id")).Target);
  const SIZE size = ReadVmlSize(shape);
  if (picture) SetStatedSize(*picture, size.cx, size.cy);
  return picture;
}

}  // namespace docx
