/*
 * Puts a watcher in front of App->OnMessage while the form is shown, and takes it away when a
 * message ends the showing. outerWatcher_ keeps the handler that was there before and also tells
 * whether the form is watching, so a second Dismiss does nothing.
 */
#include "ui/framework/forms/PassingForm.h"

#include "ui/framework/App.h"
#include "ui/framework/Screen.h"

TPassingForm::TPassingForm(TComponent* owner, bool eatsKeys) : TShadowedForm(owner), eatsKeys_(eatsKeys) {
  ShowTopmostNoActivate = true;
  SetAutoScroll(false);
  SetColor(SystemColor(COLOR_BTNFACE));
}

// The handler in App->OnMessage holds this form's pointer and must not outlive it.
TPassingForm::~TPassingForm() { StopWatching(); }

void TPassingForm::CreateParams(TCreateParams& params) {
  TShadowedForm::CreateParams(params);
  params.ExStyle |= WS_EX_NOACTIVATE | WS_EX_TOOLWINDOW;
}

void TPassingForm::ShowAt(RECT bounds) {
  MoveInto(bounds, GetWorkArea());
  SetBoundsRect(bounds);
  outerWatcher_ = std::exchange(App->OnMessage, [this](MSG& message, bool& handled) { Watch(message, handled); });
  SetVisible(true);
}

void TPassingForm::StopWatching() {
  if (outerWatcher_) App->OnMessage = *std::exchange(outerWatcher_, {});
}

void TPassingForm::Dismiss() {
  if (!outerWatcher_) return;
  StopWatching();
  Hide();
  Release();
}

void TPassingForm::Watch(MSG& message, bool& handled) {
  // Copied because Dismiss empties outerWatcher_ before the message is passed on below.
  const auto outer = *outerWatcher_;
  const UINT kind = message.message;
  const bool key = kind == WM_KEYDOWN || kind == WM_SYSKEYDOWN;
  const bool click =
      kind == WM_LBUTTONDOWN || kind == WM_RBUTTONDOWN || kind == WM_MBUTTONDOWN || kind == WM_NCLBUTTONDOWN;
  if (key || (click && !ContainsControl(FindControl(message.hwnd)))) {
    // A letter key closes the form and still reaches the focused window unless eatsKeys_ is set; a
    // click beside it is passed on in either case.
    handled = key && (eatsKeys_ || message.wParam == VK_ESCAPE);
    Dismiss();
  }
  if (!handled) Fire(outer, message, handled);
}

void TPassingForm::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_MOUSEACTIVATE) {
    message.Result = MA_NOACTIVATE;
    return;
  }
  if (message.Msg == WM_ACTIVATEAPP && !message.WParam) Dismiss();
  TShadowedForm::Dispatch(message);
}
