// The up-down control: two small arrows beside a field.
#include <algorithm>

#include "platform/controls/Control.h"

namespace {

constexpr uintptr_t repeatTimer = 1;

// Counts position_ up or down while an arrow is held and reports each step to the parent as
// WM_VSCROLL. A press takes the capture and starts the timer; losing the capture, for whatever
// reason, is the one place that ends the press.
class UpDown : public Control {
 public:
  explicit UpDown(Window& window) : Control(window) {}

  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
    // Which arrow the mouse is on. It is meaningful for mouse messages only.
    int half = GET_Y_LPARAM(lParam) < Size().height() / 2 ? 1 : -1;
    switch (message) {
      case UDM_SETRANGE:
        // The upper end comes in the low word. The casts to 16 bits keep the sign, so 0xFFF6 is
        // read as -10.
        max_ = static_cast<int16_t>(LOWORD(static_cast<uintptr_t>(lParam)));
        min_ = static_cast<int16_t>(HIWORD(static_cast<uintptr_t>(lParam)));
        return 0;
      case UDM_SETPOS:
        return std::exchange(position_, std::clamp(static_cast<int>(static_cast<int16_t>(lParam)), min_, max_));
      case UDM_GETPOS:
        return position_;
      case WM_LBUTTONDOWN:
      case WM_LBUTTONDBLCLK:
        SetCapture(Self.Handle);
        pressed_ = half;
        Redraw();
        // The timer starts before the first step: if the parent's answer to that step takes the
        // capture away, WM_CAPTURECHANGED still finds a timer to stop.
        SetTimer(Self.Handle, repeatTimer, 350, nullptr);
        Step();
        return 0;
      case WM_MOUSEMOVE:
        if (half != hotHalf_) hotHalf_ = half, Redraw();
        break;
      case WM_TIMER:
        // Setting the same timer again replaces it, so after the first wait of 350 milliseconds
        // the steps follow every 50.
        SetTimer(Self.Handle, repeatTimer, 50, nullptr);
        if (pressed_) Step();
        return 0;
      case WM_LBUTTONUP:
        // This brings WM_CAPTURECHANGED, which clears pressed_ and stops the timer.
        if (pressed_) ReleaseCapture();
        return 0;
      case WM_CAPTURECHANGED:
        pressed_ = 0;
        KillTimer(Self.Handle, repeatTimer);
        Redraw();
        return 0;
    }
    return Control::Handle(message, wParam, lParam);
  }

 protected:
  void Paint(HDC dc) override {
    RECT area = Area();
    FillWith(dc, WM_CTLCOLORSTATIC, area);
    DrawFieldFrame(dc, area, Self.IsEnabled() ? lsNormal : lsDisabled);
    for (int half : {1, -1}) {
      RECT part = area;
      (half > 0 ? part.bottom : part.top) = area.bottom / 2;
      RECT face = part;
      InflateRect(&face, -2 * Look().Line, -Look().Line);
      if (Self.IsEnabled())
        DrawFlatFace(dc, face, pressed_ == half ? lsPressed : Hot && hotHalf_ == half ? lsHot : lsNormal);
      DrawArrow(dc, part, half > 0 ? arUp : arDown, Self.IsEnabled() ? Look().Text : Look().GrayText);
    }
  }

 private:
  // pressed_ is 1 or -1 and serves as the step itself. At an end of the range the position stays,
  // but the parent is still told.
  void Step() {
    position_ = std::clamp(position_ + pressed_, min_, max_);
    if (Self.Parent)
      Call(*Self.Parent, WM_VSCROLL, MAKEWPARAM(SB_THUMBPOSITION, position_), reinterpret_cast<LPARAM>(Self.Handle));
  }

  int min_ = 0, max_ = 100, position_ = 0;
  int pressed_ = 0, hotHalf_ = 0;  // 1 up, -1 down
};

}  // namespace

void RegisterUpDown() {
  RegisterClassFor(u"msctls_updown32", ControlProcedure<UpDown>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
