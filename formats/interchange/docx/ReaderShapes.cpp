// Drawings. Of these pictures and rules are kept; of any other shape, and of groups, the pictures and the text inside.
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Pictures.h"
#include "formats/builder/DrawingGroups.h"
#include "formats/interchange/docx/Drawings.h"
#include "formats/interchange/docx/Reader.h"
#include "foundation/graphics/TurnedBitmap.h"

namespace docx {

namespace {

// "16384f" counts in parts of 65536, "0.25" stands for itself.
double ReadVmlShare(const TXML* image, std::string_view name, double otherwise = 0) {
  const auto measure = office::ParseMeasure(image->Attr(name));
  return !measure ? otherwise : measure->Unit == u"f" ? measure->Number / 65536 : measure->Number;
}

TCrop ReadVmlCrop(const TXML* image) {
  return {ReadVmlShare(image, "cropleft"), ReadVmlShare(image, "croptop"), ReadVmlShare(image, "cropright"),
          ReadVmlShare(image, "cropbottom")};
}

// A pale picture in the middle of each page, under the text.
bool IsWatermark(const TXML* shape) {
  // The four texts are searched for literally and must all be there; a style with a blank after a
  // colon isn't recognised. The minus sign after z-index is what tells that the picture lies under
  // the text.
  const std::u16string_view style = shape->Attr("style");
  const auto says = [&](std::u16string_view text) { return style.find(text) != style.npos; };
  return says(u"position:absolute") && says(u"z-index:-") && says(u"mso-position-horizontal:center") &&
         says(u"mso-position-vertical:center");
}

void PlaceWatermark(TShape& shape, const TXML* image) {
  TShapeProps& props = shape.Props;
  // The position comes from centring between the margins, so the rectangle set below starts at 0,
  // 0 and carries the size alone.
  for (const int32_t prop : {spPosH, spPosV}) props.SetProp(prop, saCentre);
  for (const int32_t prop : {spPosRelH, spPosRelV}) props.SetProp(prop, byMargins);
  props.SetProp(spBehindDocument, 1);
  props.WrapKind = wkNone;
  const SIZE size = shape.GetSize();
  props.RelRect = {0, 0, size.cx, size.cy};
  // The defaults 1 and 0 are the neutral values: a picture that states neither gain nor blacklevel
  // isn't recomputed.
  const double contrast = ReadVmlShare(image, "gain", 1), light = ReadVmlShare(image, "blacklevel");
  if (contrast != 1 || light != 0) LightenPicture(shape, contrast, light);
}

// Word for Mac offers some pictures as PDF, and in a second version that others can read.
const TXML* FillOf(const TXML* picture) {
  // A fill that stands directly in the picture wins; the branches are consulted only when there is
  // none.
  const TXML *fill = picture->FindChild("pic:blipFill"), *alternatives = picture->FindChild("mc:AlternateContent");
  return Exists(fill) ? fill : ChooseBranch(alternatives)->FindChild("pic:blipFill");
}

// DrawingML counts angles in 60000ths of a degree, so this is 5400000.
constexpr int QuarterTurn = 90 * 60000;

// What is seen of a picture and isn't in its file: a frame, a slant, an outline other than its own, a shadow, another
// brightness, colours.
bool HasLostLook(const TXML* picture) {
  // Reports a loss and changes nothing. Turns by whole quarters are left out because
  // DrawingPicture() carries them out: a rot of 10800000 passes, 2700000, which is 45 degrees,
  // doesn't.
  const TXML* props = picture->FindChild("pic:spPr");
  const std::u16string_view outline = props->FindChild("a:prstGeom")->Attr("prst");
  if ((!outline.empty() && outline != u"rect") || Exists(props->FindChild("a:custGeom"))) return true;
  if (Number(props->FindChild("a:xfrm"), "rot", 0) % QuarterTurn != 0) return true;
  if (props->FindChild("a:effectLst")->HasChildren()) return true;
  const TXML* line = props->FindChild("a:ln");
  // A line counts as a frame only if it has a fill; an a:ln that says a:noFill, or just a width,
  // draws none.
  if (Exists(line->FindChild2("a:solidFill", "a:gradFill")) || Exists(line->FindChild("a:pattFill"))) return true;
  for (const TXML* effect : *FillOf(picture)->FindChild("a:blip")) {
    if (IsOneOf(effect->Name, {"a:grayscl", "a:biLevel", "a:duotone"})) return true;
    if (effect->Name == "a:lum" && (Number(effect, "bright", 0) != 0 || Number(effect, "contrast", 0) != 0))
      return true;
  }
  return false;
}

THyperlink LinkOf(const TXML* about, const TPart& part) {
  const TXML* click = about->FindChild("a:hlinkClick");
  THyperlink link{part.Related(click->Attr("r:id")).Target, {}, std::u16string(click->Attr("tooltip"))};
  // A target within the document moves to the anchor: "#Summary" leaves an empty Target and the
  // Anchor "Summary". That is why Drawing() looks at both before it begins a field.
  if (link.Target.starts_with(u'#')) link.Anchor = std::exchange(link.Target, {}).substr(1);
  return link;
}

void ReadDescription(TShape& shape, const TXML* about) {
  shape.Props.Title = about->Attr("title");
  shape.Props.Description = about->Attr("descr");
}

// Along one side of the page.
struct TSpan {
  // Start is Unset when the anchor gives an alignment in place of an offset, or when there is no
  // anchor. From points into the XML, so a span can't outlive the tree. The 64 bits leave room for
  // adding a start and a length.
  TSpan(const TXML* anchor, std::string_view position, std::string_view size)
      : From(anchor->FindChild(position)->Attr("relativeFrom")),
        Start(anchor->FindChild(position)->FindChild("wp:posOffset")->GetTextInt(Unset)),
        Length(Number(anchor->FindChild("wp:extent"), size, 0)) {}
  // Offsets can be compared only when both are measured from the same thing, and when both exist.
  bool IsComparable(const TSpan& other) const { return From == other.From && Start != Unset && other.Start != Unset; }

  std::u16string_view From;
  int64_t Start, Length;
};

bool StandsBelow(const TXML* box, const TXML* picture) {
  // Half of the box may overlap the picture: over a picture from 0 to 1000, a box at 800 with a
  // height of 400 has its middle at 1000 and still counts as below. Sideways, boxes that merely
  // touch are apart, but if the horizontal positions can't be compared they are taken not to be.
  const TSpan top(box, "wp:positionV", "cy"), above(picture, "wp:positionV", "cy");
  const TSpan left(box, "wp:positionH", "cx"), beside(picture, "wp:positionH", "cx");
  const bool isApart = left.IsComparable(beside) &&
                       (left.Start >= beside.Start + beside.Length || beside.Start >= left.Start + left.Length);
  return top.IsComparable(above) && top.Start + top.Length / 2 >= above.Start + above.Length && !isApart;
}

bool HoldsText(const TXML* node) {
  for (const TXML* child : *node) {
    if (child->Name == "w:t" || HoldsText(child)) return true;
  }
  return false;
}

// The text of a group comes to stand in front of the paragraph, where the group's pictures may lie over it.
bool MayCoverItsText(const TXML* anchor) {
  // Drawing() passes no placement on when this is true, so the pictures of the group don't float.
  // An offset of 0 or more from the paragraph means the group starts no higher than the paragraph
  // does, which rules the danger out.
  const TSpan top(anchor, "wp:positionV", "cy");
  const bool isBelow = top.From == u"paragraph" && top.Start >= 0;  // Unset is less
  return Exists(anchor->FindChild("wp:wrapNone")) && !IsTrue(anchor->Attr("behindDoc")) && !isBelow &&
         HoldsText(anchor);
}

// A group of a picture and the box below it, and nothing else that would be kept.
bool IsCaptionedPicture(const TXML* group) {
  const TXML *picture = group->FindChild("pic:pic"), *box = group->FindChild("wps:wsp");
  const auto placeOf = [](const TXML* shape, std::string_view props) {
    return shape->FindChild(props)->FindChild("a:xfrm");
  };
  const TXML *above = placeOf(picture, "pic:spPr"), *below = placeOf(box, "wps:spPr");
  // Widened to 64 bits because starts and lengths are added below.
  const auto lengthOf = [](const TXML* place) { return int64_t{Number(place->FindChild("a:ext"), "cy", 0)}; };
  const auto topOf = [](const TXML* place) { return int64_t{Number(place->FindChild("a:off"), "y", 0)}; };
  int shapes = 0;
  // Children whose names end in "Pr" are properties; the rest count as shapes. Exactly two,
  // together with the checks for a picture and a text box, leave no room for a third that would be
  // dropped unseen.
  for (const TXML* child : *group) shapes += !child->Name.ends_with("Pr");
  // The same rule of half the box as in StandsBelow(): a picture of height 3000 at 0 and a box of
  // height 600 at 2800 fit, as 3100 isn't less than 3000.
  return shapes == 2 && Exists(above) && Exists(box->FindChild("wps:txbx")) &&
         topOf(below) + lengthOf(below) / 2 >= topOf(above) + lengthOf(above);
}

// Goes only into runs, insertions and the chosen branch of alternatives. It doesn't look inside a
// drawing it has found, so those nested in a text box aren't counted with the paragraph's own.
void CollectDrawings(const TXML* node, std::vector<const TXML*>& drawings) {
  for (const TXML* child : *node) {
    if (child->Name == "w:drawing")
      drawings.push_back(child);
    else if (child->Name == "mc:AlternateContent")
      CollectDrawings(ChooseBranch(child), drawings);
    else if (IsOneOf(child->Name, {"w:r", "w:ins"}))
      CollectDrawings(child, drawings);
  }
}

}  // namespace

// The text of a box comes to stand in front of the paragraph. A picture above the box goes there with it, unless it
// would cover the text, or there are others, which may stand beside it.
void TReader::FindCaption(const TXML* par) {
  // Cleared first, as the returns below would otherwise leave the pair of an earlier paragraph in
  // force.
  at_.Figure = at_.Caption = nullptr;
  std::vector<const TXML*> drawings, pictures;
  CollectDrawings(par, drawings);
  const auto dataOf = [](const TXML* drawing) {
    return drawing->FindChild2("wp:anchor", "wp:inline")->FindChild("a:graphic")->FindChild("a:graphicData");
  };
  std::ranges::copy_if(drawings, std::back_inserter(pictures),
                       [&](const TXML* drawing) { return Exists(dataOf(drawing)->FindChild("pic:pic")); });
  // Only a lone picture qualifies. One that text doesn't wrap around stays where it is, since it
  // could lie over the caption.
  if (pictures.size() != 1 || Exists(pictures[0]->FindChild("wp:anchor")->FindChild("wp:wrapNone"))) return;
  // The first matching box in document order is taken. An inline picture has no anchor and thus no
  // offset, so no box stands below it.
  const auto box = std::ranges::find_if(drawings, [&](const TXML* drawing) {
    return Exists(dataOf(drawing)->FindChild("wps:wsp")->FindChild("wps:txbx")) &&
           StandsBelow(drawing->FindChild("wp:anchor"), pictures[0]->FindChild("wp:anchor"));
  });
  if (box == drawings.end()) return;
  at_.Figure = pictures[0];
  at_.Caption = *box;
}

// Null also for a picture outside of the package: that one is added as a link.
std::unique_ptr<TShape> TReader::Picture(std::u16string_view id, SIZE size, const TCrop& crop, int orientation) {
  // When null comes back, the link has been added, the loss noted, or there was no target at all.
  // Callers just stop and add nothing more.
  const TRelationship& related = at_.Part->Related(id);
  if (related.External) {
    builder_.AddLinkedPicture(office::Unescaped(related.Target), size.cx, size.cy);
    return nullptr;
  }
  std::unique_ptr<TShape> shape = parts_.ReadPicture(related.Target);
  if (!shape) {
    if (!related.Target.empty()) builder_.Lose(lkPictures);
    return nullptr;
  }
  // The crop is given in shares of the picture as stored, so it must be applied before the size is
  // set and the picture turned.
  if (crop.Any()) {
    builder_.Lose();  // what can't be seen
    CropPicture(*shape, crop);
  }
  SetStatedSize(*shape, size.cx, size.cy);
  TurnPicture(*shape, orientation);
  return shape;
}

std::unique_ptr<TShape> TReader::DrawingPicture(const TXML* picture, SIZE size, bool floats) {
  const TXML *fill = FillOf(picture), *turn = picture->FindChild("pic:spPr")->FindChild("a:xfrm");
  const TXML* seen = fill->FindChild("a:srcRect");
  // The sides are given in thousandths of a percent: 25000 cuts off a quarter, 0.25.
  const auto cut = [&](std::string_view side) { return Number(seen, side, 0) / 100000.0; };
  if (HasLostLook(picture)) builder_.Lose(lkPictureLook);
  // The angle is rounded to the nearest quarter turn: 3000000 is 0.56 of one and gives 1.
  // HasLostLook() has noted the difference by then.
  const int orientation = OrientationOf(IsTrue(turn->Attr("flipH")), IsTrue(turn->Attr("flipV")),
                                        office::Rounded(Number(turn, "rot", 0) / double{QuarterTurn}));
  const TXML* blip = fill->FindChild("a:blip");
  // A picture that is only linked is added inside Picture(), which returns null, so Place() is
  // never reached and the floating position gets lost.
  if (floats && !blip->HasAttr("r:embed") && blip->HasAttr("r:link")) builder_.Lose(lkPicturePlaces);
  return Picture(blip->Attr(blip->HasAttr("r:embed") ? "r:embed" : "r:link"), size,
                 {cut("l"), cut("t"), cut("r"), cut("b")}, orientation);
}

void TReader::Drawing(const TXML* node) {
  const TXML* placement = node->FindChild2("wp:inline", "wp:anchor");
  const TXML* data = placement->FindChild("a:graphic")->FindChild("a:graphicData");
  const TXML* picture = data->FindChild("pic:pic");
  const SIZE size = ReadExtent(placement->FindChild("wp:extent"));
  if (!Exists(picture)) {
    const bool isChart = Exists(data->FindChild2("c:chart", "dgm:relIds")) || Exists(data->FindChild("cx:chart"));
    builder_.Lose(isChart ? lkObjects : lkDrawings);
    // figure_ hands the picture over to the text box that the walk of the contents is about to
    // meet. It must be set before ShapeContents().
    if (node == at_.Caption) figure_ = at_.Figure;
    const TXML* group = data->FindChild("wpg:wgp");
    // Without a group the units are the drawing's own extent in EMU, so that contents stated in
    // EMU come out in twips at their true size.
    const RECT units = Exists(group) ? ReadPlace(group->FindChild("wpg:grpSpPr")->FindChild("a:xfrm"))
                                     : RECT{0, 0, size.cx * EmuPerTwip, size.cy * EmuPerTwip};
    ShapeContents(node, {units, {0, 0, size.cx, size.cy}, MayCoverItsText(placement) ? nullptr : placement});
    // Clearing figure_ while taking it keeps the picture from being added twice. This call takes
    // the way for pictures below, as FindCaption() chose a drawing that holds one.
    if (const TXML* figure = std::exchange(figure_, nullptr)) Drawing(figure);  // the box is empty
    return;
  }
  const TXML* about = placement->FindChild("wp:docPr");
  std::unique_ptr<TShape> shape = DrawingPicture(picture, size, placement->Name == "wp:anchor");
  const THyperlink link = LinkOf(about, *at_.Part);
  if (!shape) return;
  Place(*shape, placement, {0, 0, size.cx, size.cy});
  ReadDescription(*shape, about);
  // An inline picture within a hyperlink field already belongs to that link and gets no second
  // field. A floating one gets its own, even there.
  const bool linked =
      (!link.Target.empty() || !link.Anchor.empty()) && !(shape->IsInline() && builder_.InField(ftHyperlink));
  if (linked) builder_.BeginField(BuildHyperlinkField(link));
  builder_.AddShape(std::move(shape));
  if (linked) builder_.EndField();
}

void TReader::Place(TShape& shape, const TXML* placement, const RECT& place) {
  ReadPlacement(shape, placement, place);
  // In a paragraph with a left indent, a picture that stands at that indent is given an absolute
  // position, and its rectangle is shifted to begin at 0 with its width unchanged.
  if (at_.LeftIndent <= 0 || !StandsAtIndent(shape.Props)) return;
  shape.Props.SetProp(spPosH, saAbsolute);
  OffsetRect(&shape.Props.RelRect, -shape.Props.RelRect.left, 0);
}

// What the contents of an element stand in.
TReader::TGroup TReader::GroupOf(const TXML* node, const TGroup& outer) {
  // Empty outer units mark the outermost group, whose size comes from its style. A nested one is
  // carried over from the outer units to the outer place. The placement isn't passed on for VML.
  if (node->Name == "v:group") {
    const SIZE size = ReadVmlSize(node);
    const bool isOutermost = IsRectEmpty(&outer.Units);
    return {ReadVmlUnits(node),
            isOutermost ? RECT{0, 0, size.cx, size.cy} : PlaceInGroup(ReadVmlPlace(node), outer.Units, outer.Place)};
  }
  const TXML* transform = node->FindChild("wpg:grpSpPr")->FindChild("a:xfrm");
  if (!Exists(transform)) return outer;
  // The group's inner coordinates become the units for its children, while its own rectangle is
  // converted with those of the outer group. An element without a transform leaves the outer
  // values in force.
  return {ReadPlace(transform, true), PlaceInGroup(ReadPlace(transform), outer.Units, outer.Place), outer.Placement};
}

void TReader::ShapeContents(const TXML* node, const TGroup& outer) {
  const TGroup group = GroupOf(node, outer);
  for (const TXML* child : *node) {
    const std::string_view name = child->Name;
    // A text box isn't searched further here: TextBox() walks its content as a story, with
    // paragraphs of its own.
    if (name == "w:txbxContent") {
      TextBox(child, group);
    } else if (name == "pic:pic") {
      GroupedPicture(child, group);
    } else if (name == "wpg:wgp" && IsCaptionedPicture(child)) {
      // The picture waits in figure_ so that TextBox() can put it above the caption. Only the box
      // is walked, or else the picture would be read again as a child of the group.
      figure_ = child->FindChild("pic:pic");
      const TGroup inner = GroupOf(child, group);
      ShapeContents(child->FindChild("wps:wsp"), inner);
      if (const TXML* picture = std::exchange(figure_, nullptr)) GroupedPicture(picture, inner);  // the box is empty
    } else if (name == "mc:AlternateContent") {
      // Alternatives describe the same shape in several ways; walking more than one would double
      // its text and pictures.
      ShapeContents(ChooseBranch(child), group);
    } else if (name != "v:shapetype") {
      // A VML element is a shape when it stands in a v:group or directly in something that isn't
      // VML. Inside a shape, elements such as v:imagedata or v:textbox are its parts, but the walk
      // still goes on through them to find text.
      if (name.starts_with("v:") && (node->Name == "v:group" || !node->Name.starts_with("v:"))) VmlShape(child, group);
      ShapeContents(child, group);
    }
  }
}

void TReader::GroupedPicture(const TXML* picture, const TGroup& group) {
  // The place in the group gives the size in twips. Without a placement Place() is skipped and the
  // picture isn't positioned.
  const RECT place =
      PlaceInGroup(ReadPlace(picture->FindChild("pic:spPr")->FindChild("a:xfrm")), group.Units, group.Place);
  std::unique_ptr<TShape> shape = DrawingPicture(picture, {place.right - place.left, place.bottom - place.top}, true);
  if (!shape) return;
  if (group.Placement) Place(*shape, group.Placement, place);
  shape->Props.WrapPolygon.clear();  // it was the group's
  ReadDescription(*shape, picture->FindChild("pic:nvPicPr")->FindChild("pic:cNvPr"));
  const SIZE whole = group.Placement ? ReadExtent(group.Placement->FindChild("wp:extent")) : SIZE();
  builder_.AddShape(std::move(shape), {0, 0, whole.cx, whole.cy});
}

void TReader::VmlShape(const TXML* node, const TGroup& group) {
  const TXML* image = node->FindChild("v:imagedata");
  if (!image->HasAttr("r:id")) {
    // Without picture data the shape is either a horizontal rule, which is kept, or a drawing
    // whose loss is noted. Text inside it is still found, as ShapeContents() goes on into the
    // shape afterwards.
    std::unique_ptr<TShape> rule = ReadHorizontalRule(doc_, node);
    return rule ? builder_.AddShape(std::move(rule)) : builder_.Lose(lkDrawings);
  }
  const bool watermark = builder_.InHeader() && IsWatermark(node);
  if (!watermark && node->Attr("style").find(u"position:absolute") != std::u16string_view::npos)
    builder_.Lose();  // it stands in the text
  SIZE size = ReadVmlSize(node);
  // Inside a group the style gives measures in the group's units, so the size has to be converted;
  // outside, the size from the style holds.
  if (!IsRectEmpty(&group.Units)) {
    const RECT place = PlaceInGroup(ReadVmlPlace(node), group.Units, group.Place);
    size = {place.right - place.left, place.bottom - place.top};
  }
  std::unique_ptr<TShape> shape = Picture(image->Attr("r:id"), size, ReadVmlCrop(image), 1);
  if (!shape) return;
  if (watermark) PlaceWatermark(*shape, image);
  shape->Props.Description = node->Attr("alt");
  if (node->FindChild("o:lock")->Attr("aspectratio") == u"t") shape->Props.SetProp(spLockAspectRatio, 1);
  builder_.AddShape(std::move(shape));
}

void TReader::TextBox(const TXML* content, const TGroup& group) {
  builder_.Lose(lkDrawings);
  // Returning before anything is begun leaves figure_ set, which is how the callers learn that
  // they must add the picture themselves.
  if (!content->HasChildren()) return;
  if (!builder_.BeginTextBox(InCell(), group.Place.right - group.Place.left)) return;
  if (figure_ && figure_->Name == "pic:pic") {  // of a group: it gets a paragraph of its own above the caption
    // The picture's paragraph takes its alignment from the first paragraph of the caption,
    // completed so that a value from its style counts too. Keeping it with the next holds picture
    // and caption on one page.
    TParFormat caption, format = sheets_.CompleteParFormat({}, {});
    sheets_.ReadParProps(caption, content->FindChild("w:p")->FindChild("w:pPr"));
    format.Set(ppAlignment, sheets_.CompleteParFormat(caption, {})[ppAlignment]);
    format.Set(ppKeepWithNext, 1);
    // The group is passed without its placement, so the picture stands in this new paragraph and
    // doesn't float.
    GroupedPicture(std::exchange(figure_, nullptr), {group.Units, group.Place});
    builder_.EndPar(format);
  }
  Story(*at_.Part, content);
}

}  // namespace docx
