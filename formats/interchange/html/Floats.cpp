/*
 * Measures where pictures stand in one pass of page layout and answers from those numbers how a
 * page can place them with CSS. The constructor needs its order: FindClearing compares the places
 * that FindPlaces has measured, and FindTextBeside asks SideOf and LiesOnAnother, which read them
 * too. The layout is freed before anyone can ask, so places_ holds plain rectangles and edges. A
 * picture without an entry there gets a default answer from SideOf, while PlaceOnAnother and
 * OutdentOf need the entry.
 */
#include "formats/interchange/html/Floats.h"

#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/PicturesOnOthers.h"
#include "formats/interchange/html/Markup.h"

namespace html {
TFloats::TFloats(TDoc& doc) {
  if (doc.HasFloatingShapes()) {
    doc.PaginateAll();
    FindPlaces(doc);
    FindClearing(doc);
    doc.FreeLayout();
  }
  // Runs without a layout too, for drop caps need none, and SideOf answers saNear for pictures
  // that have no place.
  FindTextBeside(doc);
}

void TFloats::FindPlaces(TDoc& doc) {
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape* shape = doc.Shapes[i];
    if (shape->Deleted || shape->IsHorizontalRule() || !shape->IsPlaced()) continue;
    const TLine& line = *shape->GetAnchorLine();
    const TBox& box = *line.Box;
    if (box.Story == stHeadersFooters) continue;
    POINT text = box.GetTwipsOrigin({box.Margins.left, box.Margins.top}, box.Page);
    int32_t right = text.x + box.Width() - box.Margins.left - box.Margins.right;
    if (shape->Props.WrapKind == wkTopBottom) {  // its place is that of a line
      const TParFormat& format = shape->AnchorPar->Format;
      text.x += std::max(0, format[ppLeftIndent]);
      right -= std::max(0, format[ppRightIndent]);
    }
    // With INT32_MIN StandsUnderText holds wherever the picture is, as some text of its paragraph
    // comes before the anchor's line.
    const int32_t firstLine =
        shape->AnchorPar->OnlyBreaksBefore(line.FirstChar) ? text.y + line.Top + line.Height : INT32_MIN;
    places_[shape] = {GetPictureRect(*shape), text.x, right, firstLine, box.Page->PageIndex};
  }
  // Comes after the loop, for it adds to places that are already measured; LyingOn relies on the
  // order kept in lying_.
  for (const auto& [picture, below] : FindPicturesOnOthers(doc)) {
    places_[picture].Below = below;
    lying_.push_back(picture);
  }
}

TShapeAlign TFloats::SideOf(const TShape& picture) const {
  constexpr int32_t Hair = 20;
  const auto found = places_.find(&picture);
  if (found == places_.end()) return saNear;
  const auto& [rect, left, right, firstLine, page, below] = found->second;
  const bool between = picture.Props.WrapKind == wkTopBottom;
  if (!between && picture.Props.WrapSide == wsLeft) return saFar;  // that of the text
  if (!between && picture.Props.WrapSide == wsRight) return saNear;
  const int32_t toLeft = std::abs(rect.left - left), toRight = std::abs(right - rect.right);
  // Half the difference of the two gaps is the distance from the middle. Gaps of 3000 and 2900
  // give 50, less than either, so the picture is centred; INT32_MAX rules that out beside text.
  const int32_t toCentre = between ? std::abs(rect.left - left - (right - rect.right)) / 2 : INT32_MAX;
  if (toCentre < std::min(toLeft, toRight)) return saCentre;
  // The right must win by more than 20 twips: gaps of 3000 and 2990 still give saNear.
  return toRight + Hair < toLeft ? saFar : saNear;
}

bool TFloats::StandsUnderText(const TShape& picture) const {
  const auto found = places_.find(&picture);
  return found != places_.end() && picture.Props.WrapKind == wkTopBottom &&
         found->second.FirstLine <= found->second.Rect.top;
}

bool TFloats::LiesOnAnother(const TShape& picture) const {
  const auto found = places_.find(&picture);
  return found != places_.end() && found->second.Below;
}

std::vector<TShape*> TFloats::LyingOn(const TShape& picture) const {
  std::vector<TShape*> lying;
  std::ranges::copy_if(lying_, std::back_inserter(lying),
                       [&](const TShape* shape) { return places_.at(shape).Below == &picture; });
  return lying;
}

// In shares of the other one, which readers of books make smaller.
std::string TFloats::PlaceOnAnother(const TShape& picture) const {
  const TPlace& place = places_.at(&picture);
  const RECT &rect = place.Rect, &whole = places_.at(place.Below).Rect;
  // A size of 0 would divide by zero without max. A picture 1000 wide that begins 500 inside one
  // 4000 wide gets left 12.5% and width 25%.
  const auto share = [](int32_t part, int32_t of) { return DecimalNumber(part * 100.0 / std::max(1, of), 2) + "%"; };
  const int32_t width = whole.right - whole.left, height = whole.bottom - whole.top;
  return "position:absolute;left:" + share(rect.left - whole.left, width) +
         ";top:" + share(rect.top - whole.top, height) + ";width:" + share(rect.right - rect.left, width) +
         ";height:" + share(rect.bottom - rect.top, height);
}

int32_t TFloats::OutdentOf(const TShape& picture) const {
  const TPlace& place = places_.at(&picture);
  return place.Left - place.Rect.left;
}

void TFloats::FindClearing(TDoc& doc) {
  std::map<TShapeAlign, std::pair<const TPlace*, int>> above;  // and the paragraph
  for (int par = 0; par <= doc.GetStoryEnd(stEndnotes); par++) {
    for (const auto& [kind, handle] : doc.Pars[par]->Content.FieldTags()) {
      const TShape* shape = TField::FromHandle(handle)->Shape;
      const auto found = places_.find(shape);
      if (kind != tkFieldBegin || found == places_.end() || found->second.Below) continue;
      if (shape->Props.WrapKind == wkTopBottom) continue;
      const TPlace& place = found->second;
      const TShapeAlign side = SideOf(*shape);
      const auto [last, lastPar] = std::exchange(above[side], {&place, par});
      if (!last) continue;
      const bool apart = place.Page != last->Page || place.Left != last->Left;
      // Heights on another page or in another column can't be compared, so these count as below.
      // After a bottom of 3000, a top of 3200 clears and one of 2800 doesn't.
      if (apart || place.Rect.top >= last->Rect.bottom) clearing_.insert(shape);
      // A paragraph that holds both pictures can't wait for the first one. On the same page a
      // FirstLine of INT32_MIN never makes it wait.
      if (par > lastPar && (apart || place.FirstLine > last->Rect.bottom)) clearingPars_[par].insert(side);
    }
  }
}

std::string TFloats::ClearOf(const TShape& picture) const {
  if (!clearing_.contains(&picture)) return {};
  return SideOf(picture) == saFar ? "clear:right" : "clear:left";
}

std::string TFloats::ClearOf(int par) const {
  const auto found = clearingPars_.find(par);
  if (found == clearingPars_.end()) return {};
  return found->second.size() > 1 ? "clear:both" : found->second.contains(saFar) ? "clear:right" : "clear:left";
}

// Text needs the least height when each paragraph is one line.
void TFloats::FindTextBeside(TDoc& doc) {
  int32_t height = 0;  // of what still floats
  for (int par = 0; par <= doc.GetStoryEnd(stEndnotes); par++) {
    TPar& text = *doc.Pars[par];
    // Sizes are in half-points, so ten times one is the height of the letters in twips, without
    // any spacing: 24 gives 240.
    const int32_t line = 10 * std::min(text.GetPlainFormat(0)[cpSize], text.GetPlainFormat(text.Length())[cpSize]);
    for (const auto& [kind, handle] : text.Content.FieldTags()) {
      const TField& field = *TField::FromHandle(handle);
      if (field.Kind == fkDropCap) height = std::max(height, 2 * line * field.DropCap.Lines);
      TShape* shape = field.Shape;
      if (!shape || shape->Props.WrapKind == wkTopBottom || LiesOnAnother(*shape) || SideOf(*shape) != saNear) continue;
      height = std::max<int32_t>(height, shape->GetSize().cy + shape->Props.GetProp(spWrapDistBottom) / EmuPerTwip);
    }
    // Asked before the line is taken off, so the paragraph of the anchor counts. A height of 1000
    // with lines of 240 marks five paragraphs, the last with 40 left.
    if (height > 0) besideFloats_.insert(par);
    height -= line;
  }
}

}  // namespace html
