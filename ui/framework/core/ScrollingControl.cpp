/*
 * Keeps for each direction a range, the extent of the contents, and a position, how far they are
 * scrolled, and moves the children when the position changes. Ranges are computed from the
 * children during alignment until one is set explicitly. A new range leads to UpdateScrollBars,
 * which decides which bars are needed and hands each its extent; the bar then limits its position
 * and scrolls through ScrollContents. Children carry their scrolled places, so calculations add
 * the position back. Two guards, rangeLock_ and updatingScrollBars_, stop resizing and bar changes
 * from calling each other endlessly.
 */
#include "ui/framework/core/ScrollingControl.h"

#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"

const TClassInfo& TControlScrollBar::Published() {
  static const TClassInfo info =
      Describe<This>("TControlScrollBar", TPersistent::Published(),
                     {Property("Increment", &This::Increment), Property("Margin", &This::Margin),
                      Property("Position", &This::SetPosition), Property("Range", &This::SetRange),
                      Property("Visible", &This::SetVisible)});
  return info;
}

const TClassInfo& TScrollingWinControl::Published() {
  static const TClassInfo info =
      Describe<This>("TScrollingWinControl", TWinControl::Published(),
                     {SubObject("HorzScrollBar", &This::HorzScrollBar),
                      SubObject("VertScrollBar", &This::VertScrollBar), Property("AutoScroll", &This::SetAutoScroll)});
  return info;
}

const TClassInfo& TScrollBox::Published() {
  static const TClassInfo info = Describe<This>("TScrollBox", TScrollingWinControl::Published(),
                                                {Property("BorderStyle", &This::SetBorder, {"bsNone", "bsSingle"})});
  return info;
}

// ---- One bar

void TControlScrollBar::SetPosition(int value) {
  // While loading, the range may not be known, so the value is kept as read. Update limits it
  // later.
  if (control_.IsLoading()) {
    position_ = value;
    return;
  }
  value = std::clamp(value, 0, maxPosition_);
  if (value != position_) {
    // Contents move against the position: going from 0 to 30 moves the children by -30.
    const int moved = position_ - value;
    // Must be set before scrolling, because ScrollContents realigns and AlignControls starts from
    // the position.
    position_ = value;
    control_.ScrollContents(vertical_ ? 0 : moved, vertical_ ? moved : 0);
  }
  const int bar = vertical_ ? SB_VERT : SB_HORZ;
  const HWND window = control_.ExistingHandle();
  if (window && GetScrollPos(window, bar) != position_) SetScrollPos(window, bar, position_, true);
}

void TControlScrollBar::SetRange(int value) {
  // The field is cleared directly, since SetAutoScroll(false) would itself call SetRange and set
  // both ranges to 0.
  control_.autoScroll_ = false;
  scaled_ = true;
  range_ = std::max(0, value);
  control_.UpdateScrollBars();
}

void TControlScrollBar::SetVisible(bool value) {
  visible_ = value;
  control_.UpdateScrollBars();
}

void TControlScrollBar::Assign(const TPersistent* source) {
  const auto* other = dynamic_cast<const TControlScrollBar*>(source);
  if (!other) return TPersistent::Assign(source);
  // Visibility and range come first: they determine the greatest position, by which SetPosition
  // limits the value.
  SetVisible(other->visible_);
  SetRange(other->range_);
  SetPosition(other->position_);
  Increment = other->Increment;
}

// Shows the bar for an extent of the window, or hides it.
void TControlScrollBar::Update(int extent) {
  // With a range of 500 and an extent of 200 the greatest position is 300. The window system
  // computes the same from nMax 500 and nPage 201: 500 - 201 + 1.
  maxPosition_ = visible_ ? std::max(0, range_ - extent) : 0;
  SCROLLINFO info;
  info.fMask = SIF_ALL;
  // An nMax of 0 lies within any page, and the window system then hides the bar.
  info.nMax = maxPosition_ ? range_ : 0;
  info.nPage = static_cast<UINT>(extent + 1);
  info.nPos = info.nTrackPos = position_;
  SetScrollInfo(control_.ExistingHandle(), vertical_ ? SB_VERT : SB_HORZ, &info, true);
  // Brings the position within the new limit. If the window has grown at the end of its contents,
  // they scroll back into it.
  SetPosition(position_);
}

// ---- Ranges and both bars

void TScrollingWinControl::SetAutoScroll(bool value) {
  if (value == autoScroll_) return;
  autoScroll_ = value;
  if (value) {
    CalcAutoRange();
  } else {
    // Ranges of 0 hide both bars and bring the contents back to their start.
    HorzScrollBar.SetRange(0);
    VertScrollBar.SetRange(0);
  }
}

void TScrollingWinControl::CalcAutoRange() {
  if (!autoScroll_ || rangeLock_) return;
  int width = 0, height = 0, right = 0, bottom = 0;
  for (int i = 0; i < GetControlCount(); ++i) {
    const TControl& child = *GetControl(i);
    if (!child.GetVisible()) continue;
    if (child.GetAlign() == alNone) {
      // Left and Top are scrolled places, so the position is added: a child at 20, 50 wide, with
      // the position at 100 reaches to 170.
      width = std::max(width, HorzScrollBar.position_ + child.GetLeft() + child.GetWidth() + HorzScrollBar.Margin);
      height = std::max(height, VertScrollBar.position_ + child.GetTop() + child.GetHeight() + VertScrollBar.Margin);
    } else if (child.GetAlign() == alRight) {
      // Children aligned right or at the bottom move with the edge, so only their thickness
      // counts, added to the reach of the unaligned ones. Other alignments add nothing.
      right += child.GetWidth();
    } else if (child.GetAlign() == alBottom) {
      bottom += child.GetHeight();
    }
  }
  // Alignment comes here each time, so an unchanged range must end it without touching the bars.
  if (width + right == HorzScrollBar.range_ && height + bottom == VertScrollBar.range_) return;
  // Written directly, because SetRange would turn the automatic range off.
  HorzScrollBar.range_ = width + right;
  VertScrollBar.range_ = height + bottom;
  UpdateScrollBars();
}

void TScrollingWinControl::UpdateScrollBars() {
  // Showing or hiding a bar changes the client area, which sends WM_SIZE and leads back here while
  // the first call is still at work.
  if (!HandleAllocated() || updatingScrollBars_ || IsDestroying()) return;
  const TValueScope updating(updatingScrollBars_, true);
  // The client area as it is without any bar.
  const RECT client = GetClientRect();
  // The style tells which bars are shown now; their thickness is added back to the client area.
  const intptr_t style = GetWindowLongPtr(ExistingHandle(), GWL_STYLE);
  const int thicknessX = GetSystemMetrics(SM_CXVSCROLL), thicknessY = GetSystemMetrics(SM_CYHSCROLL);
  const int width = client.right + (style & WS_VSCROLL ? thicknessX : 0);
  const int height = client.bottom + (style & WS_HSCROLL ? thicknessY : 0);
  // Each bar takes room from the other.
  bool vertical = VertScrollBar.visible_ && VertScrollBar.range_ > height;
  // The vertical bar is judged twice. With 200 by 200 pixels, bars of 17 and contents of 250 by
  // 190, it isn't needed at first; the horizontal bar then leaves 183 in height, and it is.
  const bool horizontal = HorzScrollBar.visible_ && HorzScrollBar.range_ > width - (vertical ? thicknessX : 0);
  vertical = VertScrollBar.visible_ && VertScrollBar.range_ > height - (horizontal ? thicknessY : 0);
  HorzScrollBar.Update(width - (vertical ? thicknessX : 0));
  VertScrollBar.Update(height - (horizontal ? thicknessY : 0));
}

void TScrollingWinControl::AlignControls(TControl* moved, RECT& rect) {
  CalcAutoRange();
  const RECT client = GetClientRect();
  // Aligned children are laid out in the whole contents, not the window: position 50, range 500
  // and a client width of 200 give -50 to 450.
  rect = {-HorzScrollBar.position_, -VertScrollBar.position_, 0, 0};
  rect.right = rect.left + std::max(HorzScrollBar.range_, static_cast<int>(client.right));
  rect.bottom = rect.top + std::max(VertScrollBar.range_, static_cast<int>(client.bottom));
  TWinControl::AlignControls(moved, rect);
}

void TScrollingWinControl::ScrollInView(const RECT& rect) {
  const RECT client = GetClientRect();
  const auto scroll = [](TControlScrollBar& bar, int low, int high, int extent) {
    const int position = bar.GetPosition();
    if (low < position) {
      bar.SetPosition(low);
    } else if (high > position + extent) {
      // At position 100 with an extent of 200, a part from 250 to 400 scrolls by 100, just until
      // its end shows. One from 250 to 700 scrolls by 150 only, to its beginning.
      bar.SetPosition(position + std::min(high - position - extent, low - position));  // the beginning stays in view
    }
  };
  scroll(HorzScrollBar, rect.left, rect.right, client.right);
  scroll(VertScrollBar, rect.top, rect.bottom, client.bottom);
}

void TScrollingWinControl::ScrollByWheel(int direction, int lines, bool page) {
  const int step = page ? static_cast<int>(GetClientRect().bottom) : lines * VertScrollBar.Increment;
  VertScrollBar.SetPosition(VertScrollBar.position_ + direction * step);
}

// ---- Scaling

void TScrollingWinControl::ScaleScrollBars(int multiplier, int divisor) {
  for (TControlScrollBar* bar : {&HorzScrollBar, &VertScrollBar}) {
    if (multiplier != divisor) {
      // Back to the start first, so that the children are scaled from their unscrolled places.
      // ChangeScale therefore calls this before it scales them.
      bar->SetPosition(0);
      // An automatic range follows from the scaled children. During loading only a range that was
      // set explicitly is multiplied.
      if (!autoScroll_ && (bar->scaled_ || !IsLoading())) bar->SetRange(MulDiv(bar->range_, multiplier, divisor));
    }
    // SetRange has just set the mark again; it is cleared so that the same range isn't scaled
    // twice while loading.
    bar->scaled_ = false;
  }
}

void TScrollingWinControl::ChangeScale(int multiplier, int divisor) {
  ScaleScrollBars(multiplier, divisor);
  TWinControl::ChangeScale(multiplier, divisor);
}

// ---- The window

void TScrollingWinControl::CreateParams(TCreateParams& params) {
  TWinControl::CreateParams(params);
  // Without these styles a change of size doesn't repaint the whole window.
  params.ClassStyle &= ~(CS_HREDRAW | CS_VREDRAW);
}

void TScrollingWinControl::CreateWnd() {
  TWinControl::CreateWnd();
  UpdateScrollBars();
}

void TScrollingWinControl::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_SIZE) {
    {
      // Resizing realigns the children, and AlignControls would compute the ranges in the midst of
      // it. The lock is a count, so nested resizing keeps it.
      const TValueScope locked(rangeLock_, rangeLock_ + 1);
      TWinControl::Dispatch(message);
    }
    if (HorzScrollBar.visible_ || VertScrollBar.visible_) UpdateScrollBars();
    return;
  }
  // lParam is zero for the window's own bars. A scroll bar that is a control passes its window and
  // goes on to TWinControl, which reflects it.
  if ((message.Msg == WM_HSCROLL || message.Msg == WM_VSCROLL) && !message.LParam) {
    const bool vertical = message.Msg == WM_VSCROLL;
    TControlScrollBar& bar = vertical ? VertScrollBar : HorzScrollBar;
    if (bar.visible_) return ScrollBy(bar, LOWORD(message.WParam));
  }
  TWinControl::Dispatch(message);
}

void TScrollingWinControl::ScrollBy(TControlScrollBar& bar, int code) {
  const RECT client = GetClientRect();
  const int page = bar.vertical_ ? client.bottom : client.right;
  // The horizontal codes have the same values as the vertical ones, so one switch serves both.
  // SetPosition limits each result, and other codes do nothing.
  switch (code) {
    case SB_LINEUP:
      return bar.SetPosition(bar.position_ - bar.Increment);
    case SB_LINEDOWN:
      return bar.SetPosition(bar.position_ + bar.Increment);
    case SB_PAGEUP:
      return bar.SetPosition(bar.position_ - page);
    case SB_PAGEDOWN:
      return bar.SetPosition(bar.position_ + page);
    case SB_TOP:
      return bar.SetPosition(0);
    case SB_BOTTOM:
      return bar.SetPosition(bar.maxPosition_);
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: {
      SCROLLINFO info;  // the message has room for 16 bits only
      info.fMask = SIF_TRACKPOS;
      GetScrollInfo(ExistingHandle(), bar.vertical_ ? SB_VERT : SB_HORZ, &info);
      return bar.SetPosition(info.nTrackPos);
    }
  }
}

// ---- TScrollBox

TScrollBox::TScrollBox(TComponent* owner) : TScrollingWinControl(owner) {
  StyleFlags = csAcceptsControls | csCaptureMouse | csClickEvents | csDoubleClicks;
}

void TScrollBox::SetBorder(bool value) {
  if (value == border_) return;
  border_ = value;
  // The edge is a style given in CreateParams, so the window is made anew.
  RecreateWnd();
}

void TScrollBox::CreateParams(TCreateParams& params) {
  TScrollingWinControl::CreateParams(params);
  params.ClassStyle |= CS_HREDRAW | CS_VREDRAW;
  if (border_) params.ExStyle |= WS_EX_CLIENTEDGE;
}

void TScrollBox::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_GETDLGCODE) {
    message.Result = DLGC_WANTARROWS;
    return;
  }
  if (message.Msg == WM_NCHITTEST) return HandleDefault(message);
  TScrollingWinControl::Dispatch(message);
  // The base class held the ranges locked during the message, so they are brought up to date
  // afterwards.
  if (message.Msg == WM_SIZE) CalcAutoRange();
}
