// A scroll bar that the program draws itself. Beside arrows, track and thumb it may have buttons at its far end and an
// empty corner, where it meets another bar. Its owner places it and hears when the position changes.
#pragma once

#include <array>

#include "ui/framework/core/CustomControl.h"

enum TScrollBarPart : uint8_t {
  sbFirstArrow,
  sbTrack,
  sbThumb,
  sbLastArrow,
  sbButton1,
  sbButton2,
  sbButton3,
  sbCorner,
  ScrollBarPartCount,
  sbNoPart = ScrollBarPartCount
};
// A set of parts: 1 << part.
constexpr uint8_t ScrollBarArrows = 0x0F, ScrollBarButtons = 0x70, ScrollBarCorner = 0x80;

class TScrollBarEx : public TCustomControl {
  PUBLISHED(TScrollBarEx)

 public:
  explicit TScrollBarEx(TComponent* owner = nullptr, bool vertical = true);

  const bool Vertical;
  int SmallChange = 1;                               // what the arrows move
  int LargeChange = 0;                               // and a press on the track; 0: nine tenths of a page
  TColor TrackColor = SystemColor(COLOR_SCROLLBAR);  // DefaultColor: the parent's
  int GetMin() const { return min_; }
  int GetMax() const { return max_; }  // the last place that can be seen, at the far end of the page
  int GetPageSize() const { return page_; }
  int GetPosition() const { return position_; }
  int GetLastPosition() const { return std::max(min_, max_ - page_ + 1); }
  void SetPosition(int value);                                   // clamped; tells OnScroll when it changed
  void SetScroll(int min, int max, int pageSize, int position);  // tells nobody
  void SetParts(uint8_t parts);                                  // which ones are wanted; some go when there is no room
  RECT GetPartRect(TScrollBarPart part) const { return rects_[part]; }
  TScrollBarPart PartAt(POINT point) const;
  void KeepDown(TScrollBarPart button) { down_ = button, Invalidate(); }  // while what it has opened shows
  bool IsThumbHeld() const { return pressed_ == sbThumb; }

  TNotifyEvent OnScroll;  // the position is another one
  TNotifyEvent OnThumb;   // the thumb was taken or moved
  TNotifyEvent OnEndScroll;
  std::function<void(TScrollBarPart button)> OnButton;

  void SetBounds(int left, int top, int width, int height) override;
  TWheelKind GetWheelKind() const override { return wkScrolls; }
  void ScrollByWheel(int direction, int lines, bool page) override;

 protected:
  void Paint() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void LayOut();
  int PageStep() const { return LargeChange ? LargeChange : std::max(page_ * 9 / 10, SmallChange); }
  void Step();
  void EndPress();
  int Along(POINT point) const { return Vertical ? point.y : point.x; }

  uint8_t wanted_ = ScrollBarArrows;
  std::array<RECT, ScrollBarPartCount> rects_{};
  int min_ = 0, max_ = 0, page_ = 0, position_ = 0;
  int travel_ = 0;  // of the thumb, pixels
  TScrollBarPart hot_ = sbNoPart, pressed_ = sbNoPart, down_ = sbNoPart;
  int grab_ = 0;  // where the thumb is held, from its beginning
  POINT mouse_;
  int ticks_ = 0;
};
