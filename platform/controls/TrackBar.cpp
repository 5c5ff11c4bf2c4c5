// The track bar: a thumb on a line with marks.
#include <algorithm>

#include "platform/controls/Control.h"

namespace {

// Notification codes of WM_HSCROLL and WM_VSCROLL; they are those of scroll bars.
class TrackBar : public Control {
 public:
  explicit TrackBar(Window& window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  bool IsVertical() const { return Self.Style & TBS_VERT; }
  int Length() const { return IsVertical() ? Size().height() : Size().width(); }
  int ThumbSize() const { return LookPixels(16); }
  // Gives the middle of the thumb, which keeps half its size away from both ends. With a length of
  // 216, a thumb of 16 and a range of 0..100, position 25 lies at 8 + 50 = 58. An empty range
  // divides by 1 and gives the start.
  int PlaceOf(int position) const {
    return ThumbSize() / 2 + MulDiv(Length() - ThumbSize(), position - min_, std::max(1, max_ - min_));
  }
  // The reverse of PlaceOf: in the same bar, place 58 gives 25 again. The clamp serves drags that
  // leave the bar, and the divisor stays at 1 or more even if the bar is no longer than the thumb.
  int PositionAt(int place) const {
    return std::clamp(min_ + MulDiv(place - ThumbSize() / 2, max_ - min_, std::max(1, Length() - ThumbSize())), min_,
                      max_);
  }
  // Along the bar from a, across it from b.
  RECT Place(int a1, int b1, int a2, int b2) const {
    return IsVertical() ? RECT{b1, a1, b2, a2} : RECT{a1, b1, a2, b2};
  }
  void MoveTo(int position, int code);

  int min_ = 0, max_ = 100, position_ = 0, lineSize_ = 1, pageSize_ = 20, tickFrequency_ = 1;
  bool dragging_ = false;
  // How far from the middle of the thumb the press was. With the middle at 58 and a press at 62 it
  // is 4, which is taken off each later place so that the thumb doesn't jump under the mouse.
  int grab_ = 0;
};

// Moves on behalf of the user and reports to the parent, with the code in the low word and the
// position in the high word. An unchanged position is passed over, except for the two codes that
// end a drag, which the parent must get even then. position_ is stored first, so TBM_GETPOS
// already answers with the new value during the call. The call may end the control, so callers
// check Alive() before they go on.
void TrackBar::MoveTo(int position, int code) {
  position = std::clamp(position, min_, max_);
  if (position == position_ && code != SB_ENDSCROLL && code != SB_THUMBPOSITION) return;
  position_ = position;
  Redraw();
  if (Self.Parent)
    Call(*Self.Parent, IsVertical() ? WM_VSCROLL : WM_HSCROLL, MAKEWPARAM(code, position),
         reinterpret_cast<LPARAM>(Self.Handle));
}

void TrackBar::Paint(HDC dc) {
  FillWith(dc, WM_CTLCOLORSTATIC, Area());
  int middle = (IsVertical() ? Size().width() : Size().height()) / 2, thumb = ThumbSize(), line = LookPixels(4);
  // Marks that would stand too close to be told apart are left out.
  bool marked = tickFrequency_ > 0 && PlaceOf(min_ + tickFrequency_) - PlaceOf(min_) >= LookPixels(4);
  if (marked && Self.Style & TBS_AUTOTICKS && !(Self.Style & TBS_NOTICKS)) {
    // With a height of 24, a thumb of 16 and unscaled pixels, the middle moves from 12 to 10, and
    // the marks reach from 20 to 24, just inside. The lower bound keeps the thumb from being cut
    // off at the top.
    middle = std::max(thumb / 2, std::min(middle, 2 * middle - thumb / 2 - LookPixels(6)));  // room for the marks
    HBRUSH ink = CreateSolidBrush(Look().Border);
    for (int tick = min_; tick <= max_; tick += tickFrequency_) {
      int place = PlaceOf(tick), top = middle + thumb / 2 + LookPixels(2);
      RECT mark = Place(place, top, place + Look().Line, top + LookPixels(4));
      FillRect(dc, &mark, ink);
    }
    DeleteObject(ink);
  }
  int at = PlaceOf(position_);
  FillRoundRect(dc, Place(thumb / 2, middle - line / 2, Length() - thumb / 2, middle - line / 2 + line), line / 2,
                Look().Border, Look().Border);
  COLORREF accent = Self.IsEnabled() ? (Hot || dragging_ ? Look().AccentHot : Look().Accent) : Look().GrayText;
  // At the start of the range the filled part would have no length.
  if (at > thumb / 2)
    FillRoundRect(dc, Place(thumb / 2, middle - line / 2, at, middle - line / 2 + line), line / 2, accent, accent);
  FillCircle(dc, Place(at - thumb / 2, middle - thumb / 2, at - thumb / 2 + thumb, middle - thumb / 2 + thumb), accent,
             HasFocus() ? Look().Text : accent);
}

LRESULT TrackBar::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  // The mouse's place along the bar. It means something for mouse messages only; the others use
  // lParam in their own way.
  int place = IsVertical() ? GET_Y_LPARAM(lParam) : GET_X_LPARAM(lParam);
  switch (message) {
    case TBM_GETPOS:
      return position_;
    case TBM_GETRANGEMIN:
      return min_;
    case TBM_GETRANGEMAX:
      return max_;
    case TBM_SETPOS:
      position_ = std::clamp(static_cast<int>(lParam), min_, max_);
      break;
    case TBM_SETRANGEMIN:
      // The new end may lie beyond the other one for a moment. The code behind the switch puts
      // that right before anything is drawn.
      min_ = static_cast<int>(lParam);
      break;
    case TBM_SETRANGEMAX:
      max_ = static_cast<int>(lParam);
      break;
    case TBM_SETTICFREQ:
      tickFrequency_ = static_cast<int>(wParam);
      break;
    case TBM_SETPAGESIZE:
      pageSize_ = static_cast<int>(lParam);
      break;
    case TBM_SETLINESIZE:
      lineSize_ = static_cast<int>(lParam);
      break;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      if (!HasFocus()) SetFocus(Self.Handle);
      // SetFocus runs handlers of the program, which may destroy this control, so its fields
      // aren't touched before this check.
      if (!Alive()) return 0;
      // A press beside the thumb takes it there.
      grab_ = std::abs(place - PlaceOf(position_)) <= ThumbSize() / 2 ? place - PlaceOf(position_) : 0;
      dragging_ = true;
      SetCapture(Self.Handle);
      MoveTo(PositionAt(place - grab_), SB_THUMBTRACK);
      return 0;
    case WM_MOUSEMOVE:
      if (dragging_) MoveTo(PositionAt(place - grab_), SB_THUMBTRACK);
      break;
    case WM_LBUTTONUP:
      if (!dragging_) return 0;
      // Cleared first, because ReleaseCapture sends WM_CAPTURECHANGED back into this method while
      // it runs.
      dragging_ = false;
      ReleaseCapture();
      MoveTo(position_, SB_THUMBPOSITION);
      // The parent may have destroyed the control in answer to the first message.
      if (Alive()) MoveTo(position_, SB_ENDSCROLL);
      return 0;
    case WM_CAPTURECHANGED:
      // Another window may take the capture in the middle of a drag. The thumb then stays where it
      // is, and the parent gets no closing codes.
      dragging_ = false;
      break;
    case WM_KEYDOWN:
      switch (wParam) {
        case VK_LEFT:
        case VK_UP:
          return MoveTo(position_ - lineSize_, SB_LINEUP), 0;
        case VK_RIGHT:
        case VK_DOWN:
          return MoveTo(position_ + lineSize_, SB_LINEDOWN), 0;
        case VK_PRIOR:
          return MoveTo(position_ - pageSize_, SB_PAGEUP), 0;
        case VK_NEXT:
          return MoveTo(position_ + pageSize_, SB_PAGEDOWN), 0;
        case VK_HOME:
          return MoveTo(min_, SB_TOP), 0;
        case VK_END:
          return MoveTo(max_, SB_BOTTOM), 0;
      }
      break;
    case WM_MOUSEWHEEL:
      MoveTo(position_ + WheelLines(wParam, 1) * lineSize_, SB_LINEDOWN);
      return 0;
  }
  // The messages that set something meet here after the switch; those that ask have returned
  // already. A minimum of 150 on a range of 0..100 gives 150..150 and takes the position to 150.
  // None of this is reported to the parent.
  if (message >= TBM_GETPOS && message <= TBM_SETLINESIZE) {
    max_ = std::max(min_, max_);
    position_ = std::clamp(position_, min_, max_);
    Redraw();
    return 0;
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterTrackBar() {
  RegisterClassFor(u"msctls_trackbar32", ControlProcedure<TrackBar>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
