// The document follows a drag that comes near the edge of the window, the faster the farther the mouse is outside; and
// while the middle button is held, the farther it is from where that was pressed.
#include "document/model/StateFlags.h"
#include "platform/Look.h"
#include "platform/Resources.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/FakeCaret.h"
#include "ui/docwindow/TableDrag.h"
#include "ui/docwindow/rulers/Ruler.h"

namespace {

constexpr int Interval = 16;    // milliseconds
constexpr int Inset = 16;       // pixels from the edge where it begins
constexpr int DragDelay = 200;  // for text that is only carried past the edge
constexpr int ScrollMarkSize = 32;
constexpr SIZE TableReach{20, 50};  // a table that is being reshaped stays so near to the edges

}  // namespace

// A drag that begins near an edge stays there: one may select words of the last line that is seen.
RECT TDocForm::GetRestingArea() {
  RECT area = ViewRect;
  InflateRect(&area, -Inset, -Inset);
  const POINT pressed = ScreenToClient(pressPoint_);
  if (work_ != mwSelecting || !PtInRect(&ViewRect, pressed)) return area;
  constexpr int jitter = 5;
  return {std::max(ViewRect.left, std::min<LONG>(area.left, pressed.x - jitter)),
          std::max(ViewRect.top, std::min<LONG>(area.top, pressed.y - jitter)),
          std::min(ViewRect.right, std::max<LONG>(area.right, pressed.x + jitter)),
          std::min(ViewRect.bottom, std::max<LONG>(area.bottom, pressed.y + jitter))};
}

void TDocForm::StartAutoScroll() {
  const RECT inside = GetRestingArea();
  const bool rests = draggedRuler_ ? draggedRuler_->GetOvershoot(dragPoint_) == POINT{0, 0}
                                   : work_ != mwWheelScroll && PtInRect(&inside, dragPoint_);
  if (work_ == mwNone || rests) {
    autoScrollStart_ = 0;
    return RemoveTimer(tmAutoScroll);
  }
  if (autoScrollStart_ != 0) return;  // set anew, the timer would never expire while the mouse moves
  autoScrollStart_ = GetTickCountPositive();
  AddTimer(tmAutoScroll, Interval);
}

POINT TDocForm::GetAutoScrollStep() {
  if (work_ == mwWheelScroll) {
    const auto step = [](int distance) { return std::abs(distance) > WheelScrollReach ? distance / 20 : 0; };
    return {step(dragPoint_.x - scrollStart_.x), step(dragPoint_.y - scrollStart_.y)};
  }
  if (draggedRuler_) {
    const POINT beyond = draggedRuler_->GetOvershoot(dragPoint_);
    return {MulDiv(beyond.x, 5, 9), MulDiv(beyond.y, 5, 9)};
  }
  const auto step = [](int low, int high, int at) {
    return MulDiv(at - std::clamp(at, low, std::max(low, high)), 5, 9);
  };
  const RECT inside = GetRestingArea();
  return {step(inside.left, inside.right, dragPoint_.x), step(inside.top, inside.bottom, dragPoint_.y)};
}

void TDocForm::AutoScroll() {
  if (!IsReady() || work_ == mwNone) return RemoveTimer(tmAutoScroll);
  const bool carries = IsUserDraggingText() || work_ == mwShapeMove;
  if (carries && GetTickCountPositive() - autoScrollStart_ < DragDelay) return;
  const POINT step = GetAutoScrollStep();
  POINT origin{Doc.ScrollX + step.x, Doc.ScrollY + step.y};
  if (work_ == mwTableDrag) {
    const RECT& table = tableDrag_->GetTableRect();
    const int width = ViewRect.right - ViewRect.left, height = ViewRect.bottom - ViewRect.top;
    origin.x = std::clamp(origin.x, std::min(Doc.ScrollX, table.left - TableReach.cx),
                          std::max(Doc.ScrollX, table.right - width + TableReach.cx));
    origin.y = std::clamp(origin.y, std::min(Doc.ScrollY, table.top - TableReach.cy),
                          std::max(Doc.ScrollY, table.bottom - height + TableReach.cy));
    if (tableDrag_->IsHorizontal()) origin.y = Doc.ScrollY;
  }
  if (!Doc.StateFlags[sfPaginated]) Doc.Paginate(Doc.PageCount(), Doc.GetLastVisiblePage() + 1);
  Doc.ClampScrollPos(origin);
  if (origin.x == Doc.ScrollX && origin.y == Doc.ScrollY) return;
  HideCaretMarks();
  Doc.ScrollTo(origin.x, origin.y);
  DocFormHost().UserActive();
  UpdateRulers();
  if (work_ == mwWheelScroll) return;
  const WPARAM keys = static_cast<WPARAM>(MK_LBUTTON | (IsKeyDown(VK_CONTROL) ? MK_CONTROL : 0));
  Perform(WM_MOUSEMOVE, keys, PointToLParam(dragPoint_));
}

// ---- The mark of the middle button

RECT TDocForm::GetScrollMarkRect() const {
  const int half = LookPixels(ScrollMarkSize) / 2;
  return {scrollStart_.x - half, scrollStart_.y - half, scrollStart_.x + half, scrollStart_.y + half};
}

void TDocForm::PaintOver(HDC dc) {
  PaintFakeCaret(*this, dc);
  if (work_ != mwWheelScroll) return;
  const RECT mark = GetScrollMarkRect();
  const int size = mark.right - mark.left;
  for (const char* part : {"ScrollRing", "ScrollDot", "ScrollUp", "ScrollDown", "ScrollLeft", "ScrollRight"}) {
    DrawPicture(dc, mark.left, mark.top, LoadVectorPicture("cursors", part, size, size));
  }
}
