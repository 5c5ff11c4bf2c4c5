// The document follows a drag that comes near the edge of the window, the faster the farther the mouse is outside.
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

constexpr int Timer = 3, Interval = 20;  // milliseconds
constexpr int Inset = 16;                // pixels from the edge where it begins
constexpr int DragDelay = 200;           // for text that is only carried past the edge
constexpr int MiddleButtonReach = 16;    // round the place where the middle button was pressed

}  // namespace

void TDocForm::StartAutoScroll() {
  RECT inside = ViewRect;
  InflateRect(&inside, -Inset, -Inset);
  const bool middle = work_ == mwWheelScroll;
  if (!middle && (work_ == mwNone || PtInRect(&inside, dragPoint_))) return RemoveTimer(Timer);
  if (autoScrollStart_ == 0) autoScrollStart_ = GetTickCountPositive();
  AddTimer(Timer, Interval);
}

void TDocForm::AutoScroll() {
  if (!IsReady() || work_ == mwNone) {
    autoScrollStart_ = 0;
    return RemoveTimer(Timer);
  }
  // Half of the way beyond the edge, each time.
  const auto step = [](int low, int high, int at) {
    return at < low ? (at - low) / 2 - 1 : at > high ? (at - high) / 2 + 1 : 0;
  };
  const bool middle = work_ == mwWheelScroll;
  RECT inside = ViewRect;
  InflateRect(&inside, -Inset, -Inset);
  if (middle) {
    inside = {scrollStart_.x - MiddleButtonReach, scrollStart_.y - MiddleButtonReach,
              scrollStart_.x + MiddleButtonReach, scrollStart_.y + MiddleButtonReach};
  }
  const bool carries = work_ == mwTextDrag || work_ == mwShapeMove;
  if (carries && GetTickCountPositive() - autoScrollStart_ < DragDelay) return;
  POINT origin{Doc.ScrollX + step(inside.left, inside.right, dragPoint_.x),
               Doc.ScrollY + step(inside.top, inside.bottom, dragPoint_.y)};
  Doc.ClampScrollPos(origin);
  if (origin.x == Doc.ScrollX && origin.y == Doc.ScrollY) return;
  Doc.ScrollTo(origin.x, origin.y);
  DocFormHost().UserActive();
  if (!middle) {
    const WPARAM keys = static_cast<WPARAM>(MK_LBUTTON | (IsKeyDown(VK_CONTROL) ? MK_CONTROL : 0));
    Perform(WM_MOUSEMOVE, keys, PointToLParam(dragPoint_));
  }
}
