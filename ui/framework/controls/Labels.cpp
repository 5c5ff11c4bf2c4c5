#include "ui/framework/controls/Labels.h"

#include <algorithm>

#include "foundation/core/Published.h"
#include "platform/Controls.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Buttons.h"

const TClassInfo& TLabel::Published() {
  static const TClassInfo info =
      Describe<This>("TLabel", TWinControl::Published(),
                     {Property("Alignment", &This::SetAlignment, {"taLeftJustify", "taRightJustify", "taCenter"}),
                      Property("AutoSize", &This::SetAutoSize), Property("FocusControl", &This::SetFocusControl)});
  return info;
}
const TClassInfo& TNonDlgLabel::Published() {
  static const TClassInfo info = Describe<This>("TNonDlgLabel", TLabel::Published(), {});
  return info;
}

SIZE MeasureCaption(const TFont& font, std::u16string_view caption, UINT format, int width) {
  TCanvas canvas(ScreenDC);
  canvas.Font = font;
  RECT text{0, 0, width, 0};
  DrawTextW(canvas.GetHandle(), caption.data(), static_cast<int>(caption.size()), &text, DT_CALCRECT | format);
  canvas.UnselectObjects();
  return {text.right, text.bottom};
}

TLabel::TLabel(TComponent* owner) : TWinControl(owner) {
  StyleFlags = csCaptureMouse | csClickEvents | csOpaque | csDoubleClicks | csSkipTab;
}

void TLabel::CreateParams(TCreateParams& params) {
  TWinControl::CreateParams(params);
  params.ClassName = u"STATIC";
  constexpr DWORD styles[] = {SS_LEFT, SS_RIGHT, SS_CENTER};
  params.Style |= SS_NOTIFY | styles[alignment_];
  if (plain_) params.Style |= SS_NOPREFIX;
}

void TLabel::SetAlignment(TAlignment value) {
  if (value == alignment_) return;
  alignment_ = value;
  RecreateWnd();
}

void TLabel::SetAutoSize(bool value) {
  autoSize_ = value;
  AdjustSize();
}

void TLabel::SetFocusControl(TWinControl* control) {
  focusControl_ = control;
  if (control) WatchRemoval(control);
  FollowField();
}

void TLabel::FollowField() {
  if (focusControl_ && focusControl_->IsEditable() && !dynamic_cast<TButtonControl*>(focusControl_) &&
      GetTextW().ends_with(u':'))
    SetEnabled(focusControl_->GetEnabled());
}

void TLabel::Notification(TComponent* component, TComponentOperation operation) {
  TWinControl::Notification(component, operation);
  if (operation == opRemoved && component == focusControl_) focusControl_ = nullptr;
}

void TLabel::AdjustSize() {
  if (State & csReading || !autoSize_) return;
  const std::u16string caption = GetTextW();
  if (caption.empty()) return;
  const SIZE text = MeasureCaption(Font, caption, plain_ ? DT_NOPREFIX : DT_LEFT);
  const bool tall = std::ranges::any_of(caption, [](char16_t c) { return c >= u'À' && c <= u'Ý'; });  // than a line
  SetSize(text.cx + 4 * GetSystemMetrics(SM_CXBORDER), text.cy + (tall ? 2 * GetSystemMetrics(SM_CYBORDER) : 0));
}

void TLabel::EndLoading() {
  TWinControl::EndLoading();
  AdjustSize();
}

void TLabel::Dispatch(TWndMessage& message) {
  if (message.Msg == CM_DIALOG_CHAR && focusControl_ && GetEnabled() && !plain_ &&
      IsMnemonicKey(message.Key(), GetTextW()) && focusControl_->CanTakeFocus()) {
    message.Result = 1;
    return focusControl_->SetFocus();
  }
  if (message.Msg == CM_SIBLING_ENABLED_CHANGED) return FollowField();
  TWinControl::Dispatch(message);
  if (message.Msg == CM_TEXT_CHANGED || message.Msg == CM_FONT_CHANGED) AdjustSize();
}
