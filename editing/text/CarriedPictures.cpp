/*
 * Keeps pictures that lie in front of the text in place on the pictures beneath them while an edit
 * moves or resizes those. The constructor records each such pair with both page rectangles.
 * GoAlongIn compares them with the rectangles it finds afterwards: it first brings a picture to
 * the page of the one below it, then scales its place in proportion. Both work on a finished page
 * layout, so they leave draft view for the time and lay out first. The object has to be made
 * before the change and asked to go along after it, as CarryPictures does.
 */
#include "editing/text/CarriedPictures.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/PicturesOnOthers.h"
#include "document/layout/ShapeFlow.h"
#include "editing/DocEditing.h"
#include "editing/formatting/ShapeFormats.h"

namespace {

bool IsInFront(const TShape& shape) {
  return !shape.Deleted && shape.AnchorPar && shape.Props.WrapKind == wkNone && !shape.IsBehindText();
}

// As far as the last picture, also in the middle of a change.
void LayOut(TDocEditing& doc) {
  doc.UpdateSectionRanges();
  if (doc.PostActions.FirstPage != TPostActions::None) doc.Paginate(doc.PostActions.FirstPage, 0);
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    if (!doc.Shapes[i]->Deleted && doc.Shapes[i]->AnchorPar) doc.Shapes[i]->GetAnchorLine();
  }
}

// Each edge keeps its relative distance within the carrier. A left edge at 150 on a carrier from
// 100 to 300 lands at 200 + 50 * 400 / 200 = 300 when the carrier now runs from 200 to 600. The
// carrier must have an extent, which the constructor sees to by leaving out empty ones.
RECT InProportion(const RECT& place, const RECT& whole, const RECT& now) {
  const auto along = [](int32_t at, int32_t from, int32_t to, int32_t nowFrom, int32_t nowTo) {
    return nowFrom + static_cast<int32_t>(std::lround(1.0 * (at - from) * (nowTo - nowFrom) / (to - from)));
  };
  return {along(place.left, whole.left, whole.right, now.left, now.right),
          along(place.top, whole.top, whole.bottom, now.top, now.bottom),
          along(place.right, whole.left, whole.right, now.left, now.right),
          along(place.bottom, whole.top, whole.bottom, now.top, now.bottom)};
}

TShapeProps PlacedAt(TShape& shape, RECT rect) {
  const TLine& line = *shape.GetAnchorLine();
  TBox& box = *line.Box;
  if (shape.AnchorPar->Format[ppInTable] == 1) {
    const POINT origin = box.GetTwipsOrigin({0, 0}, box.Page);
    OffsetRect(&rect, -origin.x, -origin.y);
  }
  TShapeProps props = shape.Props;
  // It may also change by what the shape is placed.
  const RECT relative = shape.RelativeFromRect(rect, box, GetTopBeforeShapes(line));
  // The shape gets its old properties back, and the changed ones go to the caller, so nothing is
  // altered before FormatShape is called.
  std::swap(shape.Props, props);
  props.RelRect = relative;
  return props;
}

}  // namespace

TCarriedPictures::TCarriedPictures(TDocEditing& doc) : doc_(doc) {
  bool any = false;
  for (int i = 0; i < doc.Shapes.Count(); i++) any |= IsInFront(*doc.Shapes[i]);
  if (!any) return;
  std::optional<TTemporaryViewMode> pages;
  if (doc.IsDraft()) pages.emplace(doc, vmPageLayout);
  LayOut(doc);
  for (const auto& [picture, below] : FindPicturesOnOthers(doc)) {
    const RECT whole = GetPictureRect(*below);
    if (IsInFront(*picture) && !below->IsBehindText() && !IsRectEmpty(&whole))
      carried_.push_back({picture, below, GetPictureRect(*picture), whole});
  }
}

bool TCarriedPictures::HasAnyOn(const TShape& picture) const {
  return std::ranges::any_of(carried_, [&](const TCarried& each) { return each.Below == &picture; });
}

void TCarriedPictures::GoAlongIn(TDocEditing& doc) const {
  if (carried_.empty()) return;
  std::optional<TTemporaryViewMode> pages;
  if (doc.IsDraft()) pages.emplace(doc, vmPageLayout);
  LayOut(doc);
  const auto isThere = [&](TShape& shape) {
    return shape.Doc == &doc && !shape.Deleted && shape.AnchorPar && shape.IsPlaced();
  };
  for (const TCarried& each : carried_) {
    TShape &picture = *each.Picture, &below = *each.Below;
    if (!IsInFront(picture) || !isThere(picture) || !isThere(below)) continue;
    if (picture.GetAnchorLine()->Box->Page == below.GetAnchorLine()->Box->Page) continue;
    MoveShapeAnchors(doc, {&picture}, {below.AnchorPar->GetIndex(), below.AnchorChar});
    // The next pair compares pages, and this move may have shifted them.
    LayOut(doc);
  }

  // The changes are applied after the loop, so a carrier that moves itself still shows its old
  // rectangle here. Its coming one is looked up instead, which works because the lowest pictures
  // stand first in the list.
  std::map<const TShape*, RECT> places;  // those to come
  std::vector<std::pair<TShape*, TShapeProps>> changes;
  for (const TCarried& each : carried_) {
    if (!IsInFront(*each.Picture) || !isThere(*each.Picture) || !isThere(*each.Below)) continue;
    const auto carrier = places.find(each.Below);
    const RECT whole = carrier == places.end() ? GetPictureRect(*each.Below) : carrier->second;
    const RECT place = places[each.Picture] = InProportion(each.Place, each.Whole, whole);
    if (place != GetPictureRect(*each.Picture)) changes.emplace_back(each.Picture, PlacedAt(*each.Picture, place));
  }
  for (const auto& [picture, props] : changes) doc.FormatShape(*picture, props);
}

void CarryPictures(TDocEditing& doc, const TCompoundFragment& pars, const std::function<void()>& change) {
  bool any = false;
  for (const TFragment& range : pars) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1) && !any; par++)
      any = doc.Pars[par]->Has(pfInlineShapes);
  }
  if (!any) return change();
  const TCarriedPictures carried(doc);
  change();
  carried.GoAlong();
}
