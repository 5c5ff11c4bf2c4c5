// Selected shapes by keyboard: arrows move them, with Shift they size them, Tab goes on to the next one.
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "foundation/core/System.h"
#include "ui/docwindow/DocForm.h"

namespace {

constexpr int32_t Step = 20, LargeStep = 160;  // twips
constexpr int64_t LargeAfter = 2000;           // milliseconds of holding the key
// Sizing may not take the shorter side below 360 twips, a quarter inch, nor the longer one above
// 31680, which is 22 inches.
constexpr int32_t Smallest = 360, Largest = 31680;

}  // namespace

// True means the key is used up, even if no shape could change; false leaves it to the caller. A
// modifier other than Shift makes it false.
bool TDocForm::HandleShapeKey(int key, TShiftState shift) {
  if (Doc.PrintPreview || Doc.HasSelection() || Doc.SelectedShapes.IsEmpty() || shift & ~ssShift) return false;
  if (key == VK_TAB) {
    SelectNextShape(shift & ssShift);
    return true;
  }
  if (key < VK_LEFT || key > VK_DOWN) return false;
  const int64_t now = GetTickCountPositive();
  // Zero stands for a key not yet held, so the clock has to be positive. Repeats keep the first
  // time, and after 2000 ms the step goes from 20 to 160 twips.
  if (keys_.NudgeStart == 0) keys_.NudgeStart = now;
  const int32_t step = now - keys_.NudgeStart > LargeAfter ? LargeStep : Step;

  if (!shift && Doc.IsDraft()) {  // there a shape stands left, in the middle or right
    std::vector<TShapeChange> changes;
    if (key == VK_UP || key == VK_DOWN) return true;
    for (TShape* shape : Doc.SelectedShapes) {
      TShapeProps props = shape->Props;
      // From 3, the right arrow gives 4, which is clamped to 3, so a shape at the edge stays
      // there.
      props.SetProp(spPosH, std::clamp(int{shape->DraftAlign} + (key == VK_LEFT ? -1 : 1), 1, 3));
      changes.push_back({shape, props});
    }
    Doc.Do.FormatShapes(changes);
    return true;
  }
  std::vector<TShapePlace> places;
  for (TShape* shape : Doc.SelectedShapes) {
    RECT rect = shape->Rect;
    if (!shift) {
      OffsetRect(&rect,
                 key == VK_LEFT    ? -step
                 : key == VK_RIGHT ? step
                                   : 0,
                 key == VK_UP     ? -step
                 : key == VK_DOWN ? step
                                  : 0);
    } else {  // round its middle, in its proportions
      // At 2880 by 1440 the ratio is 2, so a step of 20 adds 40 at the left and right and 20 above
      // and below: 2960 by 1480. A height of zero counts as 1, which avoids a division by zero.
      const double ratio = double(rect.right - rect.left) / std::max<LONG>(1, rect.bottom - rect.top);
      const int sign = key == VK_RIGHT || key == VK_UP ? 1 : -1;
      InflateRect(&rect, sign * static_cast<int>(std::lround(step * ratio)), sign * step);
      const LONG width = rect.right - rect.left, height = rect.bottom - rect.top;
      // A shape that would pass a limit keeps its size while the others still change.
      if (std::min(width, height) < Smallest || std::max(width, height) > Largest) continue;
    }
    places.push_back({shape, rect});
  }
  if (places.empty()) return true;
  const TPar* par = Doc.SelectedShapes[0]->AnchorPar;
  const TDocPos anchor{par ? par->GetIndex() : Doc.Caret.Par, Doc.SelectedShapes[0]->AnchorChar};
  Doc.Do.PlaceShapes(places, shift ? nullptr : &anchor);
  return true;
}

// Goes through the shapes in the order in which one reads, from page to page and round again.
void TDocForm::SelectNextShape(bool back) {
  // The list is built from the pages, so all of them have to exist first.
  Doc.PaginateAll();
  const TFragment reach = GetTextAndNotesRange(Doc);
  TList<TShape*> shapes;
  for (const auto& page : Doc.Pages) {
    TList<TShape*> here;
    for (TShape* shape : page->Shapes) {
      if (shape->AnchorPar && PosInFragmentClosed({shape->AnchorPar->GetIndex(), 0}, reach)) here.Add(shape);
    }
    std::stable_sort(here.begin(), here.end(), [](const TShape* a, const TShape* b) {
      return std::pair(a->Rect.top, a->Rect.left) < std::pair(b->Rect.top, b->Rect.left);
    });
    for (TShape* shape : here) shapes.Add(shape);
  }
  const int current = shapes.IndexOf(Doc.SelectedShapes[0]);
  if (current < 0 || shapes.Count() < 2) return;
  // Going back adds the count less one, so the index never turns negative: with 4 shapes, 0 goes
  // to 3.
  TShape* next = shapes[(current + (back ? shapes.Count() - 1 : 1)) % shapes.Count()];
  SelectShape(next);
  if (!next->PlacedPage) return;
  RECT rect = next->GetPixelRect();
  OffsetRect(&rect, next->PlacedPage->PixelRect.left, next->PlacedPage->PixelRect.top);
  const POINT origin = Doc.GetScrollPosForRect(rect, spMinimal);
  Doc.ScrollTo(origin.x, origin.y);
}
