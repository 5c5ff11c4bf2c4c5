/*
 * Finds pictures without text wrapping that lie on other pictures, and names for each the one it
 * covers most. Placed shapes outside headers and footers are grouped by page and sorted in drawing
 * order, so each needs comparing only with those before it. Shapes must have been laid out, as
 * rectangles of inline ones come from their anchor line and its box.
 */
#include "document/layout/PicturesOnOthers.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/layout/LineFormatter.h"
#include "document/model/Pictures.h"

namespace {

// What is drawn later lies on what is drawn before.
auto DrawingOrder(const TShape& shape) {
  // Behind the text, in it, before it. ZOrder decides only among floating shapes; inline ones all
  // rank equal.
  const int layer = shape.IsInline() ? 1 : shape.IsBehindText() ? 0 : 2;
  return std::tuple(layer, shape.IsInline() ? 0 : shape.Props.ZOrder);
}

int64_t CommonArea(const RECT& a, const RECT& b) {
  const int64_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
  // The product needs 64 bits: sides of 50000 twips already give 2500000000.
  const int64_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  return width > 0 && height > 0 ? width * height : 0;
}

}  // namespace

RECT GetPictureRect(TShape& picture) {
  if (!picture.IsInline()) return picture.Rect;
  const TLine& line = *picture.GetAnchorLine();
  const TBox& box = *line.Box;
  const POINT text = box.GetTwipsOrigin({box.Margins.left, box.Margins.top}, box.Page);
  const SIZE size = picture.GetSize();
  const int32_t left = text.x + line.GetTwipsX(picture.AnchorChar - line.FirstChar);
  // An inline picture stands on the baseline, and its height reaches up from there.
  const int32_t bottom = text.y + line.Top + line.GetSpaceAbove() + ToTwips(line.Ascent);
  return {left, bottom - size.cy, left + size.cx, bottom};
}

std::vector<TPictureOnAnother> FindPicturesOnOthers(TDocLayout& doc) {
  struct TPlaced {
    TShape* Shape;
    RECT Rect;
  };
  std::map<int, std::vector<TPlaced>> pages;
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape* shape = doc.Shapes[i];
    if (shape->Deleted || shape->IsHorizontalRule() || !shape->IsPlaced()) continue;
    const TBox& box = *shape->GetAnchorLine()->Box;
    if (box.Story != stHeadersFooters) pages[box.Page->PageIndex].push_back({shape, GetPictureRect(*shape)});
  }
  std::vector<TPictureOnAnother> found;
  for (auto& [page, placed] : pages) {
    // Stable, so shapes of equal rank keep their order in doc.Shapes.
    std::ranges::stable_sort(placed, {}, [](const TPlaced& each) { return DrawingOrder(*each.Shape); });
    for (auto each = placed.begin(); each != placed.end(); ++each) {
      if (each->Shape->Props.WrapKind != wkNone) continue;
      TShape* most = nullptr;
      int64_t largest = 0;
      for (auto below = placed.begin(); below != each; ++below) {
        const int64_t area = CommonArea(each->Rect, below->Rect);
        // On equal areas the one drawn first stays, and mere touching counts as no overlap.
        if (area <= largest || below->Shape->Graphic->GetPixelSize().cx <= 0) continue;
        most = below->Shape;
        largest = area;
      }
      if (most) found.push_back({each->Shape, most});
    }
  }
  return found;
}
