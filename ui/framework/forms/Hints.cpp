/*
 * Draws the hint window and times it for the application. Mouse messages choose HintTarget and
 * start a timer; when it expires, the control is asked through CM_HINT_SHOW, then the text is
 * measured, placed and shown, and the same timer later hides it or asks again. There is one
 * target, one timer and one window at a time, so a new hint first cancels the one before.
 */
#include "ui/framework/forms/Hints.h"

#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Forms.h"

// ---- The window

namespace {

constexpr UINT HintFormat = DT_LEFT | DT_WORDBREAK | DT_NOPREFIX;
int HintMargin() { return LookPixels(6); }

}  // namespace

// Measures one word at a time. A word that is too wide is cut after the characters that fit and
// the rest goes round again: 25 equally wide characters with room for 10 become 10, 10 and 5. When
// not even one fits, the word is copied whole, or start would not advance.
std::u16string BreakLongWords(HDC dc, const std::u16string& text, int maxWidth) {
  std::u16string result;
  for (size_t start = 0; start < text.size();) {
    size_t end = std::min(text.find_first_of(u" \n", start), text.size());
    SIZE size;
    int fit = 0;
    GetTextExtentExPointW(dc, text.data() + start, static_cast<int>(end - start), maxWidth, &fit, nullptr, &size);
    if (fit > 0 && size.cx > maxWidth) {
      result.append(text, start, static_cast<size_t>(fit)) += u'\n';
      start += static_cast<size_t>(fit);
    } else {
      if (end < text.size()) ++end;
      result.append(text, start, end - start);
      start = end;
    }
  }
  return result;
}

const TClassInfo& THintWindow::Published() {
  static const TClassInfo info = Describe<This>("THintWindow", TCustomControl::Published(), {});
  return info;
}

THintWindow::THintWindow(TComponent* owner) : TCustomControl(owner) {
  Canvas.Brush.SetStyle(bsClear);
  SetVisible(false);
}

void THintWindow::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  params.Style = WS_POPUP;
  params.ExStyle = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST;
  params.ClassStyle = CS_SAVEBITS | CS_DROPSHADOW;
  params.WndParent = App ? App->Handle : nullptr;
}

// Paint has to use the same breaking, margins and HintFormat, otherwise the text wraps differently
// from what is measured here.
RECT THintWindow::CalcHintRect(int maxWidth, const std::string& text) {
  const HDC dc = Canvas.GetHandle();
  const std::u16string broken = BreakLongWords(dc, Utf8ToWide(text), maxWidth);
  RECT rect{0, 0, maxWidth, 0};
  DrawTextW(dc, broken.data(), static_cast<int>(broken.size()), &rect, HintFormat | DT_CALCRECT);
  return {0, 0, rect.right + 2 * HintMargin(), rect.bottom + 2 * LookPixels(4)};
}

void THintWindow::ActivateHint(RECT rect, const std::string& text) {
  MoveInto(rect, GetScreenRect());
  // The same text already stands at the same place: moving and repainting it would only flicker.
  if (text == Hint && rect == GetBoundsRect() && HandleAllocated() && IsWindowVisible(ExistingHandle())) return;
  Hint = text;
  SetWindowPos(GetHandle(), HWND_TOPMOST, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top,
               SWP_SHOWWINDOW | SWP_NOACTIVATE);
  UpdateBounds();
  Repaint();
}

void THintWindow::Paint() {
  RECT client = GetClientRect();
  FillRoundRect(Canvas.GetHandle(), client, 0, ColorToRGB(GetColor()), Look().Border);
  InflateRect(&client, -HintMargin(), -LookPixels(4));
  Canvas.Font.SetColor(SystemColor(COLOR_INFOTEXT));
  const std::u16string text = BreakLongWords(Canvas.GetHandle(), Utf8ToWide(Hint), client.right - client.left);
  DrawTextW(Canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &client, HintFormat);
}

void THintWindow::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_NCHITTEST) {
    // The mouse goes through to the window below, so the hint does not come between the cursor and
    // its control.
    message.Result = HTTRANSPARENT;
  } else if (message.Msg == WM_ERASEBKGND) {
    message.Result = 1;
  } else {
    TCustomControl::Dispatch(message);
  }
}

bool THintWindow::IsHintMessage(const MSG& message) const {
  const UINT number = message.message;
  const auto isIn = [number](UINT first, UINT last) { return number >= first && number <= last; };
  // The button range starts just after WM_MOUSEMOVE: moving in a client area does not count,
  // releasing a button does.
  return isIn(WM_KEYFIRST, WM_KEYLAST) || isIn(WM_LBUTTONDOWN, WM_MOUSEWHEEL) ||
         isIn(WM_NCMOUSEMOVE, WM_NCMBUTTONDBLCLK) || number == CM_ACTIVATE || number == CM_DEACTIVATE ||
         number == CM_APP_SYS_COMMAND || number == WM_COMMAND;
}

// ---- When and where: the mouse rests on a control, the timer runs, the control is asked

void TApp::HintMouseMessage(TControl* control, TWndMessage& message) {
  TControl* found = FindControlAtPos(control->ClientToScreen(message.Point()), true);
  // Without a current target, even a control with an empty Hint is accepted, because it may supply
  // its text in CM_HINT_SHOW. With one, it only ends the hint of the other control.
  if (!found || (found->Hint.empty() && HintTarget && found != HintTarget)) return CancelHint();
  if (found == HintTarget) return;
  // CancelHint clears the flag, so it is kept and put back. Going from A, whose hint was shown,
  // over B to C thus keeps the short delay, even if B had no time to show its own.
  const bool quick = hintShownRecently_;
  CancelHint();
  hintShownRecently_ = quick;
  HintTarget = found;
  StartHintTimer(quick ? HintQuickDelay : HintDelay, false);
}

void TApp::StartHintTimer(int milliseconds, bool hides) {
  // SetTimer without a window makes a new timer at each call, so the old one must be stopped or
  // both would fire.
  StopHintTimer();
  hintTimerHides_ = hides;
  hintTimer_ = SetTimer(nullptr, 0, static_cast<UINT>(milliseconds), [](HWND, UINT, uintptr_t, DWORD) {
    if (App) App->HintTimerExpired();
  });
}

void TApp::StopHintTimer() {
  if (hintTimer_) KillTimer(nullptr, std::exchange(hintTimer_, 0));
}

void TApp::HintTimerExpired() {
  // System timers repeat; stopping it first makes this one fire once.
  StopHintTimer();
  if (hintTimerHides_) return HideHint();
  POINT cursor;
  GetCursorPos(&cursor);
  if (HintTarget && HintTarget == MainForm) {
    // The main window's own area has no hint, only its frame may have.
    const RECT client = MainForm->GetClientRect();
    if (PtInRect(&client, MainForm->ScreenToClient(cursor))) return CancelHint();
  }
  ActivateHint(cursor);
}

void TApp::ActivateHint(POINT cursor) {
  hintShownRecently_ = false;
  THintInfo info;
  const bool mayShow = HintTarget && IsThreadWindowActive() && !GetCapture() &&
                       (HintTarget == MainForm || FindControlAtPos(cursor, true) == HintTarget);
  if (mayShow) {
    const RECT screen = GetScreenRect();
    info.AskedControl = HintTarget;
    // With a cursor 32 pixels high the hint starts 19 pixels below the cursor position. On a
    // screen 1920 wide, MaxWidth becomes 768.
    info.ShowAt = {cursor.x, cursor.y + GetSystemMetrics(SM_CYCURSOR) * 3 / 5};
    info.MaxWidth = (screen.right - screen.left) * 4 / 10;
    info.MouseAt = HintTarget->ScreenToClient(cursor);
    info.HideAfter = HintDuration;
    info.HintText = HintTarget->Hint;
    TControlWatch watch(HintTarget);
    // A result other than 0 forbids the hint. The handler may free the control, hence the watch.
    hintShownRecently_ = !HintTarget->Perform(CM_HINT_SHOW, 0, &info);
    if (watch.Gone()) return;
  }
  if (!mayShow || !hintShownRecently_ || info.HintText.empty()) {
    if (info.AskAgainAfter > 0) return StartHintTimer(info.AskAgainAfter, false);
    return CancelHint();
  }

  // In French a colon belongs to the word before it.
  for (size_t at = 0; (at = info.HintText.find(" :", at)) != std::string::npos;) info.HintText.replace(at, 1, "\u00A0");
  if (hintClass_ != info.HintClass) {
    HintWindow.reset(info.HintClass());
    hintClass_ = info.HintClass;
  }
  RECT rect = HintWindow->CalcHintRect(info.MaxWidth, info.HintText);
  if (!info.KeepRect) {
    const POINT origin = HintTarget->GetClientOrigin();
    const int gap = LookPixels(5), width = rect.right;
    if (info.PlaceBeside) {
      OffsetRect(&rect, origin.x + HintTarget->GetWidth() + gap, info.BesideAtCursor ? cursor.y : origin.y);
      // Example: a control at x 1800, 100 wide, with a gap of 5 and a hint of 200 would reach 2105
      // on a screen ending at 1920. The hint moves to 1595 and ends at 1795, again 5 from the
      // control.
      if (rect.right > GetScreenRect().right - 2) OffsetRect(&rect, origin.x - gap - width - rect.left, 0);
    } else if (info.PlaceAbove) {
      OffsetRect(&rect, info.ShowAt.x, origin.y - rect.bottom - gap);
    } else {
      OffsetRect(&rect, info.ShowAt.x, info.ShowAt.y);
    }
  }
  if (!HintWindow->Tag || HintWindow->Tag != info.Identity) {
    HintWindow->SetColor(SystemColor(COLOR_INFOBK));
    HintWindow->Tag = info.Identity;
    HintWindow->ActivateHint(rect, info.HintText);
  }
  if (info.AskAgainAfter > 0) {
    StartHintTimer(info.AskAgainAfter, false);
  } else {
    StartHintTimer(info.HideAfter, true);
  }
}

void TApp::HideHint() {
  if (!HintWindow) return;
  if (HintWindow->HandleAllocated()) ShowWindow(HintWindow->ExistingHandle(), SW_HIDE);
  // Without the old identity the same hint can be shown again. HintTarget stays, so a hint that
  // has timed out does not return while the mouse remains on its control.
  HintWindow->Tag = 0;
}

void TApp::CancelHint() {
  if (!HintTarget) return;
  HideHint();
  HintTarget = nullptr;
  hintShownRecently_ = false;
  StopHintTimer();
}
