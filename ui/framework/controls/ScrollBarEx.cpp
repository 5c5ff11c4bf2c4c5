#include "ui/framework/controls/ScrollBarEx.h"

#include "foundation/core/Published.h"
#include "platform/Look.h"

namespace {
constexpr int RepeatTimer = 1, RepeatTime = 50, RepeatDelay = 10;  // milliseconds, steps before the first repetition
}

const TClassInfo& TScrollBarEx::Published() {
  static const TClassInfo info = Describe<This>("TScrollBarEx", TCustomControl::Published(), {});
  return info;
}

TScrollBarEx::TScrollBarEx(TComponent* owner, bool vertical) : TCustomControl(owner), Vertical(vertical) {
  NoEraseBackground = true;
  StyleFlags = csCaptureMouse | csOpaque;
  const int thickness = GetSystemMetrics(SM_CXVSCROLL);
  SetSize(thickness, thickness);
}

void TScrollBarEx::SetBounds(int left, int top, int width, int height) {
  const bool resized = width != GetWidth() || height != GetHeight();
  TCustomControl::SetBounds(left, top, width, height);
  if (!resized) return;
  LayOut();
  Invalidate();
}

void TScrollBarEx::SetParts(uint8_t parts) {
  if (parts == wanted_) return;
  wanted_ = parts;
  LayOut();
  Invalidate();
}

void TScrollBarEx::SetScroll(int min, int max, int pageSize, int position) {
  max = std::max(min, max);
  pageSize = std::clamp(pageSize, 0, max - min + 1);
  position = std::clamp(position, min, std::max(min, max - pageSize + 1));
  if (min == min_ && max == max_ && pageSize == page_ && position == position_) return;
  min_ = min;
  max_ = max;
  page_ = pageSize;
  position_ = position;
  LayOut();
  Invalidate();
}

void TScrollBarEx::SetPosition(int value) {
  value = std::clamp(value, min_, GetLastPosition());
  if (value == position_) return;
  position_ = value;
  LayOut();
  Invalidate();
  Fire(OnScroll, this);
}

// Goes from the far end backwards: the corner, the buttons, the arrow; what is left between the arrows is the track.
void TScrollBarEx::LayOut() {
  rects_.fill({});
  const int length = Vertical ? GetHeight() : GetWidth(), thickness = Vertical ? GetWidth() : GetHeight();
  const auto span = [&](int from, int to) {
    return Vertical ? RECT{0, from, thickness, to} : RECT{from, 0, to, thickness};
  };
  int room = length - 2 * thickness, end = length;
  const auto place = [&](TScrollBarPart part) {
    rects_[part] = span(end - thickness, end);
    end -= thickness;
  };
  const auto wants = [&](TScrollBarPart part) { return (wanted_ >> part & 1) != 0; };
  if (wants(sbCorner) && room >= thickness) {
    place(sbCorner);
    room -= thickness;
  }
  const bool middle = wants(sbButton2) && room >= 3 * thickness;
  for (const TScrollBarPart button : {sbButton3, sbButton2, sbButton1}) {
    if (!wants(button) || (button == sbButton2 && !middle) || room < thickness) continue;
    place(button);
    room -= thickness;
  }
  const int arrow = std::min(thickness, end / 2);
  rects_[sbFirstArrow] = span(0, arrow);
  rects_[sbLastArrow] = span(end - arrow, end);
  const int track = end - 2 * arrow, range = max_ - min_ + 1, last = GetLastPosition();
  if (track <= 0) return;
  rects_[sbTrack] = span(arrow, end - arrow);
  if (last <= min_ || track < thickness) return;
  const int thumb = std::min(track, std::max(thickness * 3 / 2, MulDiv(track, page_, range)));
  travel_ = track - thumb;
  const int start = arrow + MulDiv(travel_, position_ - min_, last - min_);
  rects_[sbThumb] = span(start, start + thumb);
}

TScrollBarPart TScrollBarEx::PartAt(POINT point) const {
  for (const TScrollBarPart part :
       {sbThumb, sbFirstArrow, sbLastArrow, sbTrack, sbButton1, sbButton2, sbButton3, sbCorner}) {
    if (PtInRect(&rects_[part], point)) return part;
  }
  return sbNoPart;
}

// ---- The mouse

void TScrollBarEx::MouseDown(TMouseButton button, TShiftState, int x, int y) {
  mouse_ = {x, y};
  const TScrollBarPart part = PartAt(mouse_);
  if (button != mbLeft || part == sbNoPart || part == sbCorner) return;
  pressed_ = hot_ = part;
  Invalidate();
  if (part == sbThumb) {
    grab_ = Along(mouse_) - (Vertical ? rects_[sbThumb].top : rects_[sbThumb].left);
    return Fire(OnThumb, this);
  }
  if (part > sbLastArrow) return;
  ticks_ = 0;
  SetTimer(GetHandle(), RepeatTimer, RepeatTime, nullptr);
  Step();
}

// The thumb moves by a line, or by a page until it has come under the mouse.
void TScrollBarEx::Step() {
  const TScrollBarPart part = PartAt(mouse_);
  if (part != pressed_) return;
  if (part == sbTrack) {
    const bool before = Along(mouse_) < (Vertical ? rects_[sbThumb].top : rects_[sbThumb].left);
    SetPosition(position_ + (before ? -PageStep() : PageStep()));
  } else {
    SetPosition(position_ + (part == sbFirstArrow ? -SmallChange : SmallChange));
  }
}

void TScrollBarEx::ScrollByWheel(int direction, int lines, bool page) {
  SetPosition(position_ + direction * (page ? PageStep() : std::min(lines * SmallChange, PageStep())));
}

void TScrollBarEx::MouseMove(TShiftState, int x, int y) {
  mouse_ = {x, y};
  if (pressed_ == sbThumb) {
    const int track = Vertical ? rects_[sbTrack].top : rects_[sbTrack].left;
    if (travel_ <= 0) return;
    const int before = position_;
    SetPosition(min_ + MulDiv(Along(mouse_) - track - grab_, GetLastPosition() - min_, travel_));
    if (position_ != before) Fire(OnThumb, this);
    return;
  }
  const TScrollBarPart part = PartAt(mouse_);
  const TScrollBarPart hot = pressed_ == sbNoPart || part == pressed_ ? part : sbNoPart;
  if (hot == hot_) return;
  hot_ = hot;
  Invalidate();
}

void TScrollBarEx::MouseUp(TMouseButton, TShiftState, int x, int y) {
  const TScrollBarPart part = pressed_;
  if (part == sbNoPart) return;
  const bool clicked = part >= sbButton1 && PartAt({x, y}) == part;
  TControlWatch watch(this);
  EndPress();
  if (!watch.Gone() && clicked && OnButton) OnButton(part);
}

void TScrollBarEx::EndPress() {
  if (pressed_ == sbNoPart) return;
  pressed_ = sbNoPart;
  if (HandleAllocated()) KillTimer(ExistingHandle(), RepeatTimer);
  Invalidate();
  Fire(OnEndScroll, this);
}

void TScrollBarEx::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_TIMER:
      if (++ticks_ > RepeatDelay) Step();
      return;
    case CM_MOUSE_LEAVE:
      if (hot_ != sbNoPart && pressed_ == sbNoPart) {
        hot_ = sbNoPart;
        Invalidate();
      }
      break;
    case WM_CAPTURECHANGED:
      if (message.LParam && reinterpret_cast<HWND>(message.LParam) != ExistingHandle()) EndPress();
      break;
    case WM_CANCELMODE:
      TCustomControl::Dispatch(message);
      return EndPress();
  }
  TCustomControl::Dispatch(message);
}

// ---- Looks

void TScrollBarEx::Paint() {
  Canvas.FillRectWithColor(TrackColor == DefaultColor ? GetColor() : TrackColor, GetClientRect());
  const HDC dc = Canvas.GetHandle();
  const auto state = [&](TScrollBarPart part) {
    return UINT{part == pressed_ || part == down_      ? lsPressed
                : part == hot_ && pressed_ == sbNoPart ? lsHot
                                                       : lsNormal};
  };
  const bool scrolls = !IsRectEmpty(&rects_[sbThumb]);
  const COLORREF sign = Look().ScrollPressed, quiet = scrolls ? sign : Look().Divider;
  DrawArrow(dc, rects_[sbFirstArrow], Vertical ? arUp : arLeft, quiet);
  DrawArrow(dc, rects_[sbLastArrow], Vertical ? arDown : arRight, quiet);
  if (scrolls) {
    RECT thumb = rects_[sbThumb];
    const int side = (Vertical ? GetWidth() : GetHeight()) / 4;
    InflateRect(&thumb, Vertical ? -side : 0, Vertical ? 0 : -side);
    DrawScrollThumb(dc, thumb, state(sbThumb));
  }
  for (const TScrollBarPart button : {sbButton1, sbButton2, sbButton3}) {
    const RECT& rect = rects_[button];
    if (IsRectEmpty(&rect)) continue;
    DrawFlatFace(dc, rect, state(button));
    if (button == sbButton2) {
      const int dot = LookPixels(6), x = (rect.left + rect.right - dot) / 2, y = (rect.top + rect.bottom - dot) / 2;
      FillCircle(dc, {x, y, x + dot, y + dot}, CLR_NONE, sign);
      continue;
    }
    for (const int shift : {-LookPixels(2), LookPixels(2)}) {
      RECT half = rect;
      OffsetRect(&half, 0, shift);
      DrawArrow(dc, half, button == sbButton1 ? arUp : arDown, sign);
    }
  }
}
