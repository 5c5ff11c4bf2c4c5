// The progress bar.
#include <algorithm>

#include "platform/controls/Control.h"

namespace {

// Draws a bar filled in proportion to position_. Both messages that write the fields clamp
// position_ into min_..max_, so Paint scales it without further checks.
class ProgressBar : public Control {
 public:
  explicit ProgressBar(Window& window) : Control(window) {}

  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
    int before = position_;
    switch (message) {
      case PBM_SETRANGE32:
        min_ = static_cast<int>(wParam);
        // An upper end below the lower one shrinks the range to a single value: 10 and 5 give
        // 10..10.
        max_ = std::max(min_, static_cast<int>(lParam));
        position_ = std::clamp(position_, min_, max_);
        Redraw();
        return 0;
      case PBM_GETPOS:
        return position_;
      case PBM_SETPOS:
        position_ = std::clamp(static_cast<int>(wParam), min_, max_);
        if (position_ == before) return before;
        Redraw();
        UpdateWindow(Self.Handle);  // whoever works has no time for messages
        return before;
    }
    return Control::Handle(message, wParam, lParam);
  }

 protected:
  void Paint(HDC dc) override {
    RECT area = Area();
    FillWith(dc, WM_CTLCOLORSTATIC, area);
    int height = std::min(static_cast<int>(area.bottom), LookPixels(8));
    RECT track{0, (area.bottom - height) / 2, area.right, (area.bottom - height) / 2 + height};
    FillRoundRect(dc, track, height / 2, Look().Divider, Look().Divider);
    // In a range of 0..200, position 50 fills 75 of 300 pixels. An empty range counts as 0, since
    // MulDiv can't divide by zero.
    int width = max_ > min_ ? MulDiv(area.right, position_ - min_, max_ - min_) : 0;
    if (width <= 0) return;
    // A fill narrower than the track's height would have no room for its rounded ends.
    track.right = std::max(width, height);
    FillRoundRect(dc, track, height / 2, Look().Accent, Look().Accent);
  }

 private:
  int min_ = 0, max_ = 100, position_ = 0;
};

}  // namespace

void RegisterProgressBar() {
  RegisterClassFor(u"msctls_progress32", ControlProcedure<ProgressBar>, CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
