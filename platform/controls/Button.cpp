// The BUTTON control: push buttons, check boxes, radio buttons, group boxes, and buttons that the parent draws.
#include "platform/controls/Control.h"

namespace {

// Turns mouse, keyboard and BM_ messages into a pressed look, a check state and BN_CLICKED for the
// parent. Handle is the way in: a press sets tracking_, and a release while it still holds leads
// through Click, which changes the check state by BM_SETCHECK and then notifies. Painting only
// reads that state, and Paint picks the routine by the style's type bits, so a changed style shows
// at the next paint. Focus changes and notices can run the program's code, so the button's
// existence is checked before its members are used again.
class Button : public Control {
 public:
  explicit Button(Window& window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  DWORD Type() const { return Self.Style & BS_TYPEMASK; }
  bool IsPush() const { return Type() == BS_PUSHBUTTON || Type() == BS_DEFPUSHBUTTON; }
  bool IsRadio() const { return Type() == BS_RADIOBUTTON || Type() == BS_AUTORADIOBUTTON; }
  void PaintPush(HDC dc);
  void PaintChoice(HDC dc);
  void PaintGroup(HDC dc);
  void PaintByOwner(HDC dc);
  void SetPressed(bool pressed);
  void Click();

  // Changed only by BM_SETCHECK, which Click sends as well.
  WPARAM check_ = BST_UNCHECKED;
  bool pressed_ = false;   // shown as pressed
  bool tracking_ = false;  // the mouse or the space bar holds it
};

// The early return matters: mouse moves and repeated key presses call this again and again, and
// only a real change may repaint.
void Button::SetPressed(bool pressed) {
  if (pressed_ == pressed) return;
  pressed_ = pressed;
  Redraw();
}

// The handle is copied first, because the messages sent here may end with the button destroyed.
// Types without a case, such as push buttons, only notify.
void Button::Click() {
  HWND handle = Self.Handle;
  switch (Type()) {
    case BS_AUTOCHECKBOX:
      Call(Self, BM_SETCHECK, check_ == BST_CHECKED ? BST_UNCHECKED : BST_CHECKED);
      break;
    case BS_AUTO3STATE:
      // Goes round unchecked 0, checked 1, indeterminate 2: from 2, (2 + 1) % 3 is 0 again.
      Call(Self, BM_SETCHECK, (check_ + 1) % 3);
      break;
    case BS_AUTORADIOBUTTON:
      // Clears the parent's other auto radio buttons before this one is checked, so two are never
      // checked at once on the way.
      for (Window* sibling : Self.Parent->Children)
        if (sibling != &Self && sibling->Class == Self.Class && (sibling->Style & BS_TYPEMASK) == BS_AUTORADIOBUTTON)
          Call(*sibling, BM_SETCHECK, BST_UNCHECKED);
      Call(Self, BM_SETCHECK, BST_CHECKED);
      break;
  }
  if (FindWindow(handle)) Notify(BN_CLICKED);
}

void Button::PaintPush(HDC dc) {
  RECT area = Area();
  FillWith(dc, WM_CTLCOLORBTN, area);
  UINT state = State() | (pressed_ ? lsPressed : lsNormal) | (Type() == BS_DEFPUSHBUTTON ? lsDefault : lsNormal);
  if (HasFocus() && !(Self.HiddenCues & UISF_HIDEFOCUS)) state |= lsFocused;
  DrawButtonFace(dc, area, state);
  SetTextColor(dc, ButtonTextColor(state));
  SetBkMode(dc, TRANSPARENT);
  InflateRect(&area, -LookPixels(6), 0);
  UINT cues = Self.HiddenCues & UISF_HIDEACCEL ? DT_HIDEPREFIX : 0;
  int length = static_cast<int>(Self.Text.size());
  if (Self.Style & BS_MULTILINE) {
    RECT text = area;
    // DT_CALCRECT only measures. DT_VCENTER works for single lines alone, so the top is moved by
    // half the spare height: 60 pixels with 40 of text move it by 10.
    int height = DrawTextW(dc, Self.Text.c_str(), length, &text, DT_CALCRECT | DT_WORDBREAK | DT_CENTER);
    area.top += (area.bottom - area.top - height) / 2;
    DrawTextW(dc, Self.Text.c_str(), length, &area, DT_WORDBREAK | DT_CENTER | cues);
  } else {
    DrawTextW(dc, Self.Text.c_str(), length, &area, DT_SINGLELINE | DT_CENTER | DT_VCENTER | cues);
  }
}

void Button::PaintChoice(HDC dc) {
  RECT area = Area(), text = area;
  FillWith(dc, WM_CTLCOLORSTATIC, area);
  SetBkMode(dc, TRANSPARENT);
  if (!Self.IsEnabled()) SetTextColor(dc, Look().GrayText);
  int side = LookPixels(16), gap = LookPixels(6), length = static_cast<int>(Self.Text.size());
  UINT format = Self.Style & BS_MULTILINE ? DT_WORDBREAK : DT_SINGLELINE;
  text.left += side + gap;
  RECT measured = text;
  int height = length ? DrawTextW(dc, Self.Text.c_str(), length, &measured, DT_CALCRECT | format) : LineHeight();
  // The box stands in the middle of the first line.
  if (!(Self.Style & BS_TOP) || area.bottom < height + 4)
    text.top += std::max(0, static_cast<int>(area.bottom) - height) / 2;
  int line = LineHeight();
  // With a line of 20 and a box of 16 the box begins 2 pixels below the text's top. With a line of
  // 14 it would begin 1 above, and at the window's edge the next line pushes it back to 0.
  RECT box{0, text.top + (line - side) / 2, side, text.top + (line - side) / 2 + side};
  if (box.top < 0) OffsetRect(&box, 0, -box.top);
  UINT state = State() | (pressed_ ? lsPressed : lsNormal);
  if (check_ == BST_CHECKED) state |= lsChecked;
  if (check_ == BST_INDETERMINATE) state |= lsMixed;
  bool focused = HasFocus() && !(Self.HiddenCues & UISF_HIDEFOCUS);
  if (focused) state |= lsFocused;
  if (IsRadio())
    DrawRadioButton(dc, box, state);
  else
    DrawCheckBox(dc, box, state);
  UINT cues = Self.HiddenCues & UISF_HIDEACCEL ? DT_HIDEPREFIX : 0;
  DrawTextW(dc, Self.Text.c_str(), length, &text,
            format | cues | DT_NOCLIP);  // the accent of "À" stands above its line
  if (focused && length) {
    RECT rim{text.left - LookPixels(3), text.top - 1, measured.right + LookPixels(3), text.top + height + 1};
    DrawFocusFrame(dc, rim);
  }
}

// The order makes the gap in the frame: the frame runs through the middle of the caption's line,
// then the background is filled over it where the caption goes, then the text is drawn.
void Button::PaintGroup(HDC dc) {
  RECT area = Area(), frame = area;
  FillWith(dc, WM_CTLCOLORSTATIC, area);
  frame.top += LineHeight() / 2;
  FillRoundRect(dc, frame, Look().Radius, CLR_NONE, Look().Divider);
  if (Self.Text.empty()) return;
  RECT text{LookPixels(8), 0, area.right - LookPixels(8), LineHeight()}, behind = text;
  int length = static_cast<int>(Self.Text.size());
  DrawTextW(dc, Self.Text.c_str(), length, &behind, DT_CALCRECT | DT_SINGLELINE);
  InflateRect(&behind, LookPixels(4), 0);
  FillWith(dc, WM_CTLCOLORSTATIC, behind);
  SetBkMode(dc, TRANSPARENT);
  DrawTextW(dc, Self.Text.c_str(), length, &text, DT_SINGLELINE);
}

// The parent draws during the call; `draw` lives on this stack and is gone afterwards.
void Button::PaintByOwner(HDC dc) {
  FillWith(dc, WM_CTLCOLORBTN, Area());
  if (!Self.Parent) return;
  UINT state = (Self.IsEnabled() ? 0 : ODS_DISABLED) | (pressed_ ? ODS_SELECTED : 0) | (HasFocus() ? ODS_FOCUS : 0) |
               (Hot ? ODS_HOTLIGHT : 0);
  DRAWITEMSTRUCT draw{ODT_BUTTON, static_cast<UINT>(Self.Id), 0, ODA_DRAWENTIRE, state, Self.Handle, dc, Area(), 0};
  CallWith(*Self.Parent, WM_DRAWITEM, static_cast<WPARAM>(Self.Id), &draw);
}

void Button::Paint(HDC dc) {
  FontScope font(dc, Font);
  if (IsPush())
    PaintPush(dc);
  else if (Type() == BS_GROUPBOX)
    PaintGroup(dc);
  else if (Type() == BS_OWNERDRAW)
    PaintByOwner(dc);
  else
    PaintChoice(dc);
}

LRESULT Button::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  // A group box lies over the controls that it surrounds. With this style they are painted before
  // it, and HTTRANSPARENT below lets the mouse through to them.
  if (message == WM_NCCREATE && Type() == BS_GROUPBOX) Self.ExStyle |= WS_EX_TRANSPARENT;
  RECT area = Area();
  // Worked out for every message, but lParam is a point only in the mouse messages that use
  // `inside`.
  bool inside = PtInRect(&area, {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
  switch (message) {
    case WM_NCHITTEST:
      if (Type() == BS_GROUPBOX) return HTTRANSPARENT;
      break;
    case WM_GETDLGCODE:
      return IsPush() ? DLGC_BUTTON | (Type() == BS_DEFPUSHBUTTON ? DLGC_DEFPUSHBUTTON : DLGC_UNDEFPUSHBUTTON)
                      : DLGC_BUTTON | (IsRadio() ? DLGC_RADIOBUTTON : 0);
    case WM_LBUTTONDBLCLK:
      // Other types take the second press of a double click as an ordinary one, so quick clicking
      // toggles a check box each time.
      if (IsRadio() || Type() == BS_OWNERDRAW) {
        Notify(BN_DOUBLECLICKED);
        return 0;
      }
      [[fallthrough]];
    case WM_LBUTTONDOWN:
      if (!HasFocus()) SetFocus(Self.Handle);
      // SetFocus runs handlers of the program, which may have destroyed the button.
      if (!Alive()) return 0;
      SetCapture(Self.Handle);
      tracking_ = true;
      SetPressed(true);
      return 0;
    case WM_MOUSEMOVE:
      // The space bar sets tracking_ too, but without the capture, so the mouse can't disturb its
      // press. Leaving the button only lifts it; coming back presses it again.
      if (tracking_ && GetCapture() == Self.Handle) SetPressed(inside);
      break;
    case WM_LBUTTONUP:
      if (!tracking_) break;
      // Cleared before ReleaseCapture, which sends WM_CAPTURECHANGED back here. Click comes last,
      // since the button may be gone after it.
      tracking_ = false;
      if (GetCapture() == Self.Handle) ReleaseCapture();
      SetPressed(false);
      if (inside) Click();
      return 0;
    case WM_CAPTURECHANGED:
      tracking_ = false;
      SetPressed(false);
      return 0;
    case WM_KEYDOWN:
      if (wParam != static_cast<WPARAM>(VK_SPACE)) break;
      tracking_ = true;
      SetPressed(true);
      return 0;
    case WM_KEYUP:
      // Without tracking_, a space bar pressed in another window and released here would click.
      if (wParam != static_cast<WPARAM>(VK_SPACE) || !tracking_) break;
      tracking_ = false;
      SetPressed(false);
      Click();
      return 0;
    case WM_KILLFOCUS:
      if (tracking_) tracking_ = false, SetPressed(false);
      break;
    case BM_CLICK:
      Click();
      return 0;
    case BM_GETCHECK:
      return static_cast<LRESULT>(check_);
    case BM_SETCHECK:
      if (check_ != wParam) check_ = wParam, Redraw();
      return 0;
    case BM_GETSTATE:
      return static_cast<LRESULT>(check_ | (pressed_ ? BST_PUSHED : 0) | (HasFocus() ? BST_FOCUS : 0));
    case BM_SETSTATE:
      // Only the look changes; tracking_ stays as it is, so no click follows from this.
      SetPressed(wParam);
      return 0;
    case BM_SETSTYLE:
      // The low 16 bits are the button's own, the high ones the window's: 0x50010000 (child,
      // visible, tab stop) with wParam 1 gives 0x50010001.
      Self.Style = (Self.Style & 0xFFFF0000) | static_cast<DWORD>(wParam & 0xFFFF);
      Redraw();
      return 0;
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

// Must run before the first button is created. CS_DBLCLKS brings WM_LBUTTONDBLCLK, and the redraw
// flags repaint centred text when the size changes.
void RegisterButton() {
  RegisterClassFor(u"BUTTON", ControlProcedure<Button>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
