// Pictures as DrawingML; rules and picture bullets as VML, which alone knows them.
#include "document/model/FieldCodes.h"
#include "document/model/Pictures.h"
#include "formats/interchange/docx/Drawings.h"
#include "formats/interchange/docx/Writer.h"
#include "formats/interchange/html/Markup.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// Turns a shape into XML below a run. WriteShape sends horizontal rules to WriteRule as VML; any
// other shape is first stored as a picture through out_ and then gets a w:drawing, inline or
// anchored. WriteAnchor gives an anchored one its place and wrapping, after which both kinds share
// the steps for identity, link, aspect lock and WriteGraphic. Children are added in the sequence
// that the schema prescribes, so these steps can't be swapped freely. WritePictureBullet serves
// the numbering and is handed its part, while WriteShape uses the part of story_.
constexpr std::string_view DrawingNamespace = "/drawingml/2006/main", PictureNamespace = "/drawingml/2006/picture";

// Twips are twentieths of a point, so the remainder times 5 gives hundredths: 1234 twips are 61
// with 14 left over, written as 61.70pt. Adding 100 and cutting off the first digit keeps a
// leading zero, so that 1 left over becomes .05. A side of zero or less is left out; if both are,
// the style is empty.
std::string VmlSize(int32_t width, int32_t height) {
  std::string style;
  for (const auto& [name, twips] : {std::pair{"width", width}, {"height", height}}) {
    if (twips <= 0) continue;
    style += (style.empty() ? "" : ";") + std::string(name) + ":" + std::to_string(twips / 20);
    if (const int hundredths = twips % 20 * 5) style += "." + std::to_string(100 + hundredths).substr(1);
    style += "pt";
  }
  return style;
}

void WriteRule(TXML* run, const TShapeProps& props) {
  TXML* rule = run->AddChild("w:pict")->AddChild("v:rect");
  rule->AddAttr("style", VmlSize(props.GetProp(spRuleWidth), props.GetProp(spRuleHeight)));
  const int32_t percent = props.GetProp(spRulePercent);
  // With a width but a negative percent, 0 is written beside the width in the style. With neither,
  // the attribute is left out.
  if (percent >= 0 || props.GetProp(spRuleWidth) > 0) rule->AddAttrInt("o:hrpct", std::max(0, percent));
  // The remainder turns paJustify into 0, since a rule can stand left, centered or right but not
  // justified.
  rule->AddAttrW("o:hralign", NameOf(Alignments, props.GetProp(spRuleAlign) % paJustify));
  for (const std::string_view flag : {"o:hrstd", "o:hrnoshade", "o:hr"}) rule->AddAttr(flag, "t");
  rule->AddAttr("fillcolor", "#" + ColorText(props.GetProp(spFillColor) & 0xFFFFFF));
  rule->AddAttr("stroked", "f");
}

void AddPoint(TXML* parent, std::string_view name, const POINT& point) {
  TXML* node = parent->AddChild(name);
  node->AddAttrInt("x", point.x);
  node->AddAttrInt("y", point.y);
}

// Widens to 64 bits before it multiplies: an inch of 1440 twips is 914400 EMU, so some 3.4 million
// twips would already overflow 32 bits.
void AddExtent(TXML* parent, std::string_view name, SIZE size) {
  TXML* node = parent->AddChild(name);
  node->AddAttrInt("cx", int64_t{size.cx} * EmuPerTwip);
  node->AddAttrInt("cy", int64_t{size.cy} * EmuPerTwip);
}

void WritePosition(TXML* anchor, const TShapeProps& props, const TAxis& axis, int32_t offset) {
  TXML* position = anchor->AddChild(axis.Name);
  position->AddAttrW("relativeFrom", NameOf(axis.Origins, props.GetProp(axis.Origin)));
  // A named place wins and the offset is then ignored; the offset counts where the place is 0. The
  // schema allows one of the two, not both.
  if (const int32_t place = props.GetProp(axis.Place); place != 0) {
    position->AddChild("wp:align")->SetText(NameOf(axis.Places, place));
  } else {
    position->AddChild("wp:posOffset")->SetTextInt(int64_t{offset} * EmuPerTwip);
  }
}

void WriteWrap(TXML* anchor, const TShapeProps& props) {
  // A kind that the table lacks is written as square wrapping, and goes on to get its side below.
  const auto kind = std::ranges::find_if(WrapKinds, [&](const auto& row) { return row.second == props.WrapKind; });
  TXML* wrap = anchor->AddChild(kind != std::end(WrapKinds) ? kind->first : "wp:wrapSquare");
  if (props.WrapKind == wkNone || props.WrapKind == wkTopBottom) return;
  wrap->AddAttrW("wrapText", NameOf(WrapSides, props.WrapSide));
  if (props.WrapKind != wkTight && props.WrapKind != wkThrough) return;
  constexpr int32_t whole = WrapPolygonUnits;
  // Without a polygon of its own the shape gets its full box. The path starts at the last point
  // and then runs through the whole list, so it ends where it began: for the box, from 0,0 over
  // the other three corners back to 0,0. The list must not be empty, as back() needs a point.
  const std::vector<POINT> points =
      props.HasWrapPolygon() ? props.WrapPolygon : std::vector<POINT>{{whole, 0}, {whole, whole}, {0, whole}, {0, 0}};
  TXML* polygon = wrap->AddChild("wp:wrapPolygon");
  polygon->AddAttrInt("edited", props.HasWrapPolygon());
  AddPoint(polygon, "wp:start", points.back());
  for (const POINT& point : points) AddPoint(polygon, "wp:lineTo", point);
}

// Writes the anchor up to its wrapping; the caller must add the identity and the graphic after it.
// Distances and stacking order are unsigned in the schema, hence the cut at 0. Offsets come from
// the left and top of rect, the extent from its width and height.
TXML* WriteAnchor(TXML* drawing, const TShapeProps& props, const RECT& rect) {
  TXML* anchor = drawing->AddChild("wp:anchor");
  for (const auto& [attr, prop] : WrapDistances) anchor->AddAttrInt(attr, std::max(0, props.GetProp(prop)));
  anchor->AddAttrInt("simplePos", 0);
  anchor->AddAttrInt("relativeHeight", std::max(0, props.ZOrder));
  anchor->AddAttrInt("behindDoc", props.GetProp(spBehindDocument) > 0);
  anchor->AddAttrInt("locked", 0);
  anchor->AddAttrInt("layoutInCell", props.GetProp(spLayoutInCell) > 0);
  anchor->AddAttrInt("allowOverlap", 1);
  AddPoint(anchor, "wp:simplePos", {0, 0});
  WritePosition(anchor, props, Horizontal, rect.left);
  WritePosition(anchor, props, Vertical, rect.top);
  AddExtent(anchor, "wp:extent", {rect.right - rect.left, rect.bottom - rect.top});
  WriteWrap(anchor, props);
  return anchor;
}

TXML* AddIdentity(TXML* parent, std::string_view name, int id) {
  TXML* node = parent->AddChild(name);
  node->AddAttrInt("id", id);
  node->AddAttr("name", "");
  return node;
}

// As a URL, which is all that others take. Empty for what they would refuse.
std::string AddressOf(const THyperlink& link) {
  // Without a target the link stays within the document, as # and the anchor; without an anchor
  // either, there is no link.
  if (link.Target.empty()) return link.Anchor.empty() ? "" : "#" + html::HtmlUrlPath(link.Anchor);
  const std::string address =
      html::IsFileTarget(link.Target) ? html::HtmlUrlPath(link.Target) : html::WebAddress(link.Target);
  // An address that came out empty stays empty, so that no bare fragment is taken for a link. The
  // ampersands are unescaped because the result is a plain string and not HTML.
  return address.empty() ? address : ReplaceTextA(address + html::ForeignFragment(link.Anchor), "&amp;", "&");
}

// The same size that the placement states is repeated in the picture's own transform. The source
// rectangle has no attributes, so nothing is cropped, and the picture is stretched to fill its
// frame.
void WriteGraphic(TXML* placement, std::string_view relationship, SIZE size) {
  TXML* graphic = placement->AddChild("a:graphic");
  graphic->AddSchemaAttr("xmlns:a", DrawingNamespace);
  TXML* data = graphic->AddChild("a:graphicData");
  data->AddSchemaAttr("uri", PictureNamespace);
  TXML* picture = data->AddChild("pic:pic");
  picture->AddSchemaAttr("xmlns:pic", PictureNamespace);
  TXML* about = picture->AddChild("pic:nvPicPr");
  AddIdentity(about, "pic:cNvPr", 0);
  about->AddChild("pic:cNvPicPr");
  TXML* fill = picture->AddChild("pic:blipFill");
  fill->AddChild("a:blip")->AddAttr("r:embed", relationship);
  fill->AddChild("a:srcRect");
  fill->AddChild("a:stretch")->AddChild("a:fillRect");
  TXML* frame = picture->AddChild("pic:spPr");
  frame->AddAttr("bwMode", "auto");
  TXML* transform = frame->AddChild("a:xfrm");
  AddPoint(transform, "a:off", {0, 0});
  AddExtent(transform, "a:ext", size);
  TXML* geometry = frame->AddChild("a:prstGeom");
  geometry->AddAttr("prst", "rect");
  geometry->AddChild("a:avLst");
  frame->AddChild("a:noFill");
}

}  // namespace

void TWriter::WriteShape(TXML* run, TShape& shape) {
  const TShapeProps& props = shape.Props;
  if (shape.IsHorizontalRule()) return WriteRule(run, props);
  // Stored before the drawing is added, so that a picture that yields no relationship leaves no
  // empty w:drawing in the run.
  const std::string relationship = out_.AddPicture(*story_->Part, shape);
  if (relationship.empty()) return;
  TXML *drawing = run->AddChild("w:drawing"), *placement;
  SIZE size = shape.GetSize();
  if (shape.IsInline()) {
    placement = drawing->AddChild("wp:inline");
    // Without these some readers keep a distance from the text.
    for (const auto& [attr, prop] : WrapDistances) placement->AddAttrInt(attr, 0);
    AddExtent(placement, "wp:extent", size);
  } else {
    // If a single edge is unset the rectangle is useless as a whole, and the shape's own size at
    // 0,0 takes its place. Below, size is taken from the rectangle, so that the graphic agrees
    // with the extent of the anchor.
    RECT rect = props.RelRect;
    if (rect.left == Unset || rect.top == Unset || rect.right == Unset || rect.bottom == Unset)
      rect = {0, 0, size.cx, size.cy};
    size = {rect.right - rect.left, rect.bottom - rect.top};
    // A copy, so that the move to the indent doesn't reach the document. With an indent of 720 and
    // a left edge of 100 the rectangle shifts by 620: its left edge lands on 720 and its width
    // stays.
    TShapeProps placed = props;
    const int32_t indent = shape.AnchorPar ? shape.AnchorPar->Format[ppLeftIndent] : 0;
    if (indent > 0 && StandsAtIndent(props)) {
      placed.SetProp(spPosH, saAbsolute);
      OffsetRect(&rect, indent - rect.left, 0);
    }
    placement = WriteAnchor(drawing, placed, rect);
  }
  // Raised before use, so that no two drawings counted here share an id.
  TXML* about = AddIdentity(placement, "wp:docPr", ++drawingCount_);
  if (!props.Description.empty()) about->AddAttrW("descr", props.Description);
  if (!props.Title.empty()) about->AddAttrW("title", props.Title);
  // A shape without a field is parsed as empty code; an empty address then adds neither a click
  // nor a relationship.
  const THyperlink link = ParseHyperlinkField(shape.AnchorField ? shape.AnchorField->Code : u"");
  if (const std::string address = AddressOf(link); !address.empty()) {
    TXML* click = about->AddChild("a:hlinkClick");
    click->AddSchemaAttr("xmlns:a", DrawingNamespace);
    click->AddAttr("r:id", out_.AddLink(*story_->Part, address));
    if (!link.Tooltip.empty()) click->AddAttrW("tooltip", link.Tooltip);
  }
  // Written if the property is set at all, so that an explicit "off" differs from one that was
  // never chosen.
  if (props.HasProp(spLockAspectRatio)) {
    TXML* locks = placement->AddChild("wp:cNvGraphicFramePr")->AddChild("a:graphicFrameLocks");
    locks->AddSchemaAttr("xmlns:a", DrawingNamespace);
    locks->AddAttrInt("noChangeAspect", props.GetProp(spLockAspectRatio) > 0);
  }
  WriteGraphic(placement, relationship, size);
  if (props.UniformScale) AddOwnItem(placement, "vlt:zoomToFitPage", "1");
  for (const auto& [item, prop] : FullSize) {
    if (props.HasProp(prop)) AddOwnItem(placement, item, std::to_string(props.GetProp(prop)));
  }
}

void TWriter::WritePictureBullet(TOutputPart& part, TXML* parent, TShape& shape) {
  TXML* node = parent->AddChild("w:pict")->AddChild("v:shape");
  node->AddAttr("style", VmlSize(shape.GetSize().cx, shape.GetSize().cy));
  // The relationship must belong to the part that holds the bullet. If there is none, the sized
  // shape stays without an image, and the bullet's entry in the numbering still exists.
  const std::string relationship = out_.AddPicture(part, shape);
  if (relationship.empty()) return;
  TXML* image = node->AddChild("v:imagedata");
  image->AddAttr("r:id", relationship);
  image->AddAttr("o:title", "");
}

}  // namespace docx
