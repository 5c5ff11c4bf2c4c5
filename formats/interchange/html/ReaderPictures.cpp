// Pictures and horizontal rules. A picture that the user wanted and that can't be read is named.
#include <algorithm>
#include <cmath>

#include "document/model/ShapeSize.h"
#include "editing/formatting/ShapeFormats.h"
#include "editing/text/PictureRoom.h"
#include "formats/files/AfterLoad.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Reader.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

// Only the exact lower-case words count, so AddPicture lowers the align attribute before it asks.
// Whatever else comes in gives saAbsolute, which AddPicture reads as no side chosen yet.
int32_t SideOf(std::string_view value) { return value == "left" ? saNear : value == "right" ? saFar : saAbsolute; }

// The content starts after the first comma: in "data:image/png;base64,AAAA" that comma is at 21,
// and the part before it ends with ";base64", so AAAA is decoded. An address without a comma gives
// no data, since both positions are held to its length.
std::string DataOf(std::string_view address) {
  const size_t comma = std::min(address.find(','), address.size());
  const std::string data = PercentDecoded(address.substr(std::min(comma + 1, address.size())));
  return address.substr(0, comma).ends_with(";base64") ? Base64Decode(RemoveCharA(data, ' ')) : data;
}

}  // namespace

// When there are several sizes, the largest that can be had.
TReader::TPictureSource TReader::SourceOf(const TNode& image) const {
  // An address may itself contain commas, so the list is cut at a comma with a blank first. Bare
  // commas separate only if that finds no more than one candidate.
  std::vector<std::string_view> candidates = SplitAt(image.Attribute("srcset"), ", ");
  if (candidates.size() <= 1) candidates = SplitAt(image.Attribute("srcset"), ",");
  TPictureSource source{Trimmed(image.Attribute("src"))};
  double best = 0;
  for (const std::string_view candidate : candidates) {
    const size_t blank = candidate.rfind(' ');
    if (blank == candidate.npos) continue;
    const std::string_view address = Trimmed(candidate.substr(0, blank));
    const TCssLength size = ParseCssLength(candidate.substr(blank + 1), 0, 0);
    // A later candidate of equal size replaces the earlier one, and one that can't be had is
    // passed over. If none passes, src stays.
    if (size.Number <= 0 || size.Number < best || (PlaceOf(address).empty() && !address.starts_with("data:"))) continue;
    best = size.Number;
    // For "a.png 1x, b.png 2x" this ends with b.png and density 2, and AddPicture then halves its
    // natural width. Sizes in other units leave the density at 1.
    source = {address, size.Unit == "x" ? size.Number : 1};
  }
  return source;
}

// Empty for a picture that the page holds itself, and for a relative address of a page that came from nowhere.
std::u16string TReader::PlaceOf(std::string_view address) const {
  if (address.empty() || address.starts_with("data:")) return {};
  const std::u16string& source = context_.Options.Source;
  const std::u16string place = source.empty() ? Utf8ToWide(address) : ResolveUrl(source, Utf8ToWide(address));
  const bool otherHost = place.starts_with(u"//");  // by a scheme that nobody knows
  // A path from the root or an address with a scheme is kept. "a.png" without a source has
  // neither, so it comes back empty.
  return !otherHost && (place.starts_with(u'/') || !ParseUrl(place).Scheme.empty()) ? place : u"";
}

void TReader::CollectPlaces(const TNode& node, std::vector<std::u16string>& places) const {
  // Nothing below an unseen element is collected either.
  if (node.Unseen) return;
  if (node.Is("img")) places.push_back(PlaceOf(SourceOf(node).Address));
  for (const TNode* child : node.Children) CollectPlaces(*child, places);
}

// Must run before AddPicture, which looks in pictures_ under the same key, PlaceOf of the address
// that SourceOf chose.
void TReader::FetchPictures(const TNode& root) {
  std::vector<std::u16string> places;
  CollectPlaces(root, places);
  pictures_ = FetchLinkedPictures(context_, places);
}

void TReader::NameUnreadablePictures() const {
  constexpr size_t MostShown = 8;
  if (unreadable_.empty()) return;
  std::string message = "Ces images n'ont pas pu être lues :\r";
  // With 11 names, 8 are listed and the last line counts the other 3.
  for (size_t i = 0; i < std::min(unreadable_.size(), MostShown); i++) message += "\r" + unreadable_[i];
  if (unreadable_.size() > MostShown)
    message += "\r... et " + std::to_string(unreadable_.size() - MostShown) + " de plus";
  Host().ShowMessageBox(message, bkError, bbOk);
}

void TReader::ShrinkInto(TShape& picture, SIZE room) {
  const SIZE size = picture.GetSize();
  // The tighter side decides and the 1.0 prevents enlarging: 23810 x 10000 in a room of 11905 x
  // 16838 gives 0.5, so 11905 x 5000.
  const double shrink = std::min({1.0, 1.0 * room.cx / size.cx, 1.0 * room.cy / size.cy});
  if (shrink < 1) {
    // Copied before the size changes, because RememberSize needs the earlier one.
    const TShapeProps before = picture.Props;
    SetShownSize(picture.Props, static_cast<int32_t>(std::lround(size.cx * shrink)),
                 static_cast<int32_t>(std::lround(size.cy * shrink)));
    RememberSize(picture.Props, before);
  }
  if (!picture.IsInline()) picture.Props.RelRect = {0, 0, picture.GetSize().cx, picture.GetSize().cy};
}

// A picture that keeps its proportions in a frame of others: it fills the frame, which cuts it, or stands within it.
static void FitInto(double& width, double& height, bool fills, TShape& picture) {
  // A picture of 4000 x 2000 in a frame of 3000 x 3000 has across 0.75 and down 1.5. Filling takes
  // 1.5 and cuts a quarter off the left and the right; standing within takes 0.75 and makes the
  // frame 3000 x 1500.
  const double across = width / picture.Props.NaturalWidth, down = height / picture.Props.NaturalHeight;
  const double scale = fills ? std::max(across, down) : std::min(across, down);
  if (fills) {
    const double side = (1 - across / scale) / 2, end = (1 - down / scale) / 2;
    return CropPicture(picture, {side, end, side, end});
  }
  width = picture.Props.NaturalWidth * scale;
  height = picture.Props.NaturalHeight * scale;
}

// False means that nothing was added to the text. Only a picture whose bytes were there but
// couldn't be read goes into unreadable_.
bool TReader::AddPicture(const TNode& node, const TDeclarations& declarations, const TElementLook& look) {
  const auto [address, density] = SourceOf(node);
  auto shape = std::make_unique<TShape>(context_.Doc);
  const bool own = address.starts_with("data:");
  const auto fetched = pictures_.find(PlaceOf(address));
  if (!own && fetched == pictures_.end()) return false;  // the user didn't want it, or it isn't there
  if (!SetPicture(*shape, own ? DataOf(address) : fetched->second)) {
    const std::string_view name = own ? node.Attribute("alt") : address;
    // A data address without alt is named by its beginning, such as "data:image/png", not by all
    // its content.
    unreadable_.emplace_back(name.empty() ? address.substr(0, address.find_first_of(";,")) : name);
    return false;
  }

  TShapeProps& props = shape->Props;
  // Zero stands for a side that the page doesn't state.
  double width = 0, height = 0, most = room_.cx;
  std::string fit = "fill";
  int32_t side = SideOf(LowerCaseAsciiA(node.Attribute("align")));
  for (const auto& [name, value] : declarations) {
    const TCssLength length = look.Length(value);
    const double limit = length.Unit == "%" ? room_.cx * length.Number / 100 : length.Twips;
    if (name == "width") width = std::max(0, length.Twips);
    if (name == "height") height = std::max(0, length.Twips);
    // A percentage is taken of the room's width, so 50% of 11905 allows 5952.5 at most.
    if (limit > 0 && (name == "max-width" || (name == "width" && length.Unit == "%"))) most = limit;
    if (name == "float") side = SideOf(value);
    if (name == "object-fit") fit = value;
  }
  if (node.Parent->Is("a")) {  // blogs let the link float
    for (const auto& [name, value] : DeclarationsOf(*node.Parent, rules_, false)) {
      // The link's float counts only while the picture has no side of its own.
      if (name == "float" && side == saAbsolute) side = SideOf(value);
    }
  }
  // The density matters only when neither side is stated. Then a missing side follows from the
  // other: with a natural size of 3000 x 2000, a height of 1000 gives a width of 1500.
  if (width == 0 && height == 0) width = props.NaturalWidth / density;
  if (width == 0) width = height * props.NaturalWidth / props.NaturalHeight;
  if (height == 0) height = width * props.NaturalHeight / props.NaturalWidth;
  if (fit != "fill") FitInto(width, height, fit == "cover", *shape);
  const double shrink = std::min(1.0, most / width);
  // Copied after FitInto, so that it has the same cropping; it carries the size before shrinking
  // to RememberSize.
  TShapeProps full = props;
  SetShownSize(full, static_cast<int32_t>(std::lround(width)), static_cast<int32_t>(std::lround(height)));
  SetShownSize(props, static_cast<int32_t>(std::lround(width * shrink)),
               static_cast<int32_t>(std::lround(height * shrink)));
  RememberSize(props, full);
  props.SetProp(spLockAspectRatio, 1);
  props.Title = Utf8ToWide(node.Attribute("title"));
  props.Description = Utf8ToWide(node.Attribute("alt"));
  if (side) {
    props.WrapKind = wkSquare;
    props.SetProp(spPosH, side);
    props.SetProp(spPosRelH, 0);
  }
  // So far only the width was limited; this also holds the height to the room.
  ShrinkInto(*shape, room_);
  // The index of the last span, or 0 while the row has none. The pointer is taken before the shape
  // moves to the builder.
  if (inRow_) rows_.back().Pictures.emplace_back(std::max<size_t>(1, rows_.back().Spans.size()) - 1, shape.get());
  AddOpenBreak();
  const TShape& added = *shape;
  builder_.AddShape(std::move(shape));
  if (added.AnchorField && builder_.OpenField()) added.AnchorField->Code = builder_.OpenField()->Code;
  return true;
}

void TReader::AddRule(const TNode& node, const TDeclarations& declarations, const TElementLook& look) {
  // Percentages of a rule are in tenths: 1000 is the whole width, and 62.5% becomes 625.
  constexpr int32_t WholeWidth = 1000, Grey = 0x808080, Highest = 31680;
  auto shape = std::make_unique<TShape>(context_.Doc);
  TShapeProps& props = shape->Props;
  const std::string align = LowerCaseAsciiA(node.Attribute("align"));
  props.SetProp(spRulePercent, WholeWidth);
  props.SetProp(spFillColor, Grey);
  props.SetProp(spRuleAlign, align == "left" ? paLeft : align == "right" ? paRight : paCenter);
  for (const auto& [name, value] : declarations) {
    const TCssLength length = look.Length(value);
    if (name == "color") props.SetProp(spFillColor, ParseCssColor(value).value_or(Grey));
    if (name == "height" && length.Twips > 1) props.SetProp(spRuleHeight, std::min(length.Twips, Highest));
    if (name == "width" && length.Twips > 0) {
      props.SetProp(spRuleWidth, std::min<int32_t>(length.Twips, room_.cx));
      // A width in twips replaces the percentage, which would otherwise still be the whole width
      // set above.
      props.SetProp(spRulePercent, 0);
    } else if (name == "width" && length.Unit == "%" && length.Number >= 1 && length.Number <= 100) {
      props.SetProp(spRulePercent, static_cast<int32_t>(std::lround(length.Number * 10)));
    }
  }
  InitHorizRuleProps(props);
  builder_.AddShape(std::move(shape));
}

}  // namespace html
