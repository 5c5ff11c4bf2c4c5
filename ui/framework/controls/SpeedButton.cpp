/*
 * Draws and drives a button that has no window of its own, from a handful of private flags. The
 * mouse handlers, Dispatch and the setters change these flags through Set, which asks for a
 * repaint only when one really changes, and Paint turns them into a look. A click is made in
 * MouseUp: it needs a left press that began on the button (tracking_) and a release inside it
 * (mouseInside_).
 */
#include "ui/framework/controls/SpeedButton.h"

#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"

const TClassInfo& TSpeedButton::Published() {
  static const TClassInfo info = Describe<This>("TSpeedButton", TGraphicControl::Published(),
                                                {Property("Down", &This::SetDown), Property("Flat", &This::SetFlat)});
  return info;
}

TSpeedButton::TSpeedButton(TComponent* owner) : TGraphicControl(owner) {
  StyleFlags = csCaptureMouse | csDoubleClicks;
  SetSize(LookPixels(25), LookPixels(25));
}

void TSpeedButton::DescribeTo(SpokenButton& button) {
  button.Name = Hint.empty() ? GetTextW() : Utf8ToWide(Hint);
  button.Checked = down_;
  button.OpensMenu = DropArrow;
}

void TSpeedButton::Set(bool& state, bool value) {
  if (std::exchange(state, value) != value) Invalidate();
}

void TSpeedButton::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button == mbLeft) {
    Set(tracking_, true);
    Set(mouseInside_, true);
  }
  TGraphicControl::MouseDown(button, shift, x, y);
}

void TSpeedButton::MouseMove(TShiftState shift, int x, int y) {
  Set(mouseInside_, Contains(x, y));
  TGraphicControl::MouseMove(shift, x, y);
}

void TSpeedButton::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  // Handlers run by the base method may destroy the button, so the watch is asked before a member
  // is touched. Click comes last for the same reason.
  TControlWatch watch(this);
  TGraphicControl::MouseUp(button, shift, x, y);
  if (watch.Gone() || button != mbLeft || !tracking_) return;
  Set(tracking_, false);
  Set(mouseInside_, Contains(x, y));
  if (mouseInside_) Click();
}

void TSpeedButton::Dispatch(TWndMessage& message) {
  if (message.Msg == CM_TEXT_CHANGED) Invalidate();
  if (message.Msg == CM_MOUSE_LEAVE) Set(mouseInside_, false);
  TGraphicControl::Dispatch(message);
}

void TSpeedButton::Paint() {
  UINT state = GetEnabled() ? lsNormal : lsDisabled;
  // A press dragged off the button loses the pressed look, but tracking_ stays, so coming back
  // shows it again.
  if (mouseInside_) state |= tracking_ ? lsPressed : lsHot;
  if (down_) state |= lsChecked;
  const RECT client = GetClientRect();
  (flat_ ? DrawFlatFace : DrawButtonFace)(Canvas.GetHandle(), client, state);
  if (focused_) DrawFocusFrame(Canvas.GetHandle(), client);

  Canvas.Font = Font;
  if (!GetEnabled()) Canvas.Font.SetColor(Look().GrayText);
  Canvas.Brush.SetStyle(bsClear);
  const std::u16string caption = GetTextW();
  const int text = Canvas.TextWidthW(caption), sign = DropArrow || OnDrawGlyph ? LookPixels(16) : 0;
  // Caption, gap and sign are centred as one block: text 40, gap 4 and sign 16 in a width of 100
  // give left 20 and the sign at 64.
  const int gap = text && sign ? LookPixels(4) : 0, left = (client.right - text - gap - sign) / 2;
  Canvas.TextOutW(left, Canvas.TextTopInRect(client), caption);
  RECT box{0, 0, sign, sign};
  OffsetRect(&box, left + text + gap, (client.bottom - sign) / 2);
  if (DropArrow) return DrawArrow(Canvas.GetHandle(), box, arDown, ButtonTextColor(state));
  Fire(OnDrawGlyph, this, box);
}
