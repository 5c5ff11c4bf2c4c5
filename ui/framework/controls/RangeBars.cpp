#include "ui/framework/controls/RangeBars.h"

#include "foundation/core/Published.h"
#include "platform/Controls.h"
#include "platform/Look.h"

const TClassInfo& TRangeBar::Published() {
  static const TClassInfo info = Describe<This>("TRangeBar", TWinControl::Published(), {});
  return info;
}
const TClassInfo& TTrackBar::Published() {
  static const TClassInfo info =
      Describe<This>("TTrackBar", TRangeBar::Published(),
                     {Property("Orientation", &This::SetOrientation, {"trHorizontal", "trVertical"}),
                      Property("PageSize", &This::SetPageSize), Property("OnChange", &This::OnChange)});
  return info;
}
const TClassInfo& TProgressBar::Published() {
  static const TClassInfo info = Describe<This>("TProgressBar", TRangeBar::Published(), {});
  return info;
}
const TClassInfo& TScrollBar::Published() {
  static const TClassInfo info = Describe<This>(
      "TScrollBar", TRangeBar::Published(),
      {Property("Kind", &This::SetKind, {"sbHorizontal", "sbVertical"}), Property("OnChange", &This::OnChange)});
  return info;
}
const TClassInfo& TScrollBar95::Published() {
  static const TClassInfo info = Describe<This>("TScrollBar95", TScrollBar::Published(), {});
  return info;
}

// ---- What they have in common

void TRangeBar::SetParams(int position, int min, int max) {
  min_ = min;
  max_ = std::max(min, max);
  position_ = std::clamp(position, min_, max_);
  UpdateParams();
}

void TRangeBar::UpdateParams() {
  if (HandleAllocated()) SendParams();
}

void TRangeBar::SetVertical(bool value) {
  if (std::exchange(vertical_, value) == value) return;
  if (!IsLoading()) SetSize(GetHeight(), GetWidth());
  RecreateWnd();
}

void TRangeBar::CreateWnd() {
  TWinControl::CreateWnd();
  SendParams();
}

// ---- Track bar

TTrackBar::TTrackBar(TComponent* owner) : TRangeBar(owner, 10) {
  StyleFlags = csClickEvents;
  SetTabStop(true);
  SetSize(LookPixels(150), LookPixels(28));
}

void TTrackBar::SetPageSize(int value) {
  pageSize_ = value;
  UpdateParams();
}

void TTrackBar::SetTickFrequency(int value) {
  frequency_ = value;
  UpdateParams();
}

void TTrackBar::CreateParams(TCreateParams& params) {
  TRangeBar::CreateParams(params);
  params.ClassName = u"msctls_trackbar32";
  params.Style |= TBS_AUTOTICKS | (IsVertical() ? TBS_VERT : 0);
}

void TTrackBar::SendParams() {
  Perform(TBM_SETLINESIZE, 0, 1);
  Perform(TBM_SETPAGESIZE, 0, pageSize_);
  Perform(TBM_SETRANGEMIN, 0, GetMin());
  Perform(TBM_SETRANGEMAX, 0, GetMax());
  Perform(TBM_SETPOS, true, GetPosition());
  Perform(TBM_SETTICFREQ, static_cast<WPARAM>(frequency_));
}

void TTrackBar::Dispatch(TWndMessage& message) {
  if (message.Msg != CN_HSCROLL && message.Msg != CN_VSCROLL) return TRangeBar::Dispatch(message);
  const int position = static_cast<int>(Perform(TBM_GETPOS));
  if (position == GetPosition()) return;
  SetPosition(position);
  Fire(OnChange, this);
}

// ---- Progress bar

TProgressBar::TProgressBar(TComponent* owner) : TRangeBar(owner, 100) {
  StyleFlags |= csSkipTab;
  NoEraseBackground = true;
  SetSize(LookPixels(150), GetSystemMetrics(SM_CYHSCROLL));
}

void TProgressBar::CreateParams(TCreateParams& params) {
  TRangeBar::CreateParams(params);
  params.ClassName = u"msctls_progress32";
}

void TProgressBar::SendParams() {
  Perform(PBM_SETRANGE32, static_cast<WPARAM>(GetMin()), GetMax());
  Perform(PBM_SETPOS, static_cast<WPARAM>(GetPosition()));
}

// ---- Scroll bars

TScrollBar::TScrollBar(TComponent* owner) : TRangeBar(owner, 100) {
  StyleFlags = csDoubleClicks | csSkipTab;
  SetSize(LookPixels(150), GetSystemMetrics(SM_CYHSCROLL));
}

void TScrollBar::SetParams(int position, int min, int max) {
  const int before = GetPosition();
  TRangeBar::SetParams(position, min, max);
  if (GetPosition() == before) return;
  TControlWatch watch(this);
  NotifyChanged();
  if (!watch.Gone()) Fire(OnChange, this);
}

void TScrollBar::CreateParams(TCreateParams& params) {
  TRangeBar::CreateParams(params);
  params.ClassName = u"SCROLLBAR";
  params.Style |= IsVertical() ? SBS_VERT : SBS_HORZ;
}

void TScrollBar::SendParams() {
  SCROLLINFO info;
  info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
  info.nMin = GetMin();
  info.nMax = GetMax();
  info.nPage = static_cast<UINT>(pageSize_);
  info.nPos = GetPosition();
  SetScrollInfo(ExistingHandle(), SB_CTL, &info, true);
}

int TScrollBar::PositionAfter(int code) {
  switch (code) {
    case SB_LINEUP:
      return GetPosition() - SmallChange;
    case SB_LINEDOWN:
      return GetPosition() + SmallChange;
    case SB_PAGEUP:
      return GetPosition() - LargeChange;
    case SB_PAGEDOWN:
      return GetPosition() + LargeChange;
    case SB_TOP:
      return GetMin();
    case SB_BOTTOM:
      return GetMax();
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: {
      SCROLLINFO info;
      info.fMask = SIF_TRACKPOS;
      GetScrollInfo(ExistingHandle(), SB_CTL, &info);
      return info.nTrackPos;
    }
  }
  return GetPosition();
}

int TScrollBar::WithinReach(int position) const {
  return std::max(GetMin(), std::min(position, GetMax() - std::max(0, pageSize_ - 1)));
}

void TScrollBar::ScrollByWheel(int direction, int lines, bool page) {
  const int step = page ? LargeChange : std::min(lines * SmallChange, LargeChange);
  SetPosition(WithinReach(GetPosition() + direction * step));
}

void TScrollBar::Dispatch(TWndMessage& message) {
  if (message.Msg != CN_HSCROLL && message.Msg != CN_VSCROLL) return TRangeBar::Dispatch(message);
  const int code = LOWORD(message.WParam);
  int position = code == SB_ENDSCROLL ? GetPosition() : WithinReach(PositionAfter(code));
  TControlWatch watch(this);
  Fire(OnScroll, code, position);
  if (!watch.Gone()) SetPosition(position);
}

void TScrollBar95::SetPageSize(int value) {
  pageSize_ = std::max(0, value);
  UpdateParams();
}
