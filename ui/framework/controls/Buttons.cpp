/*
 * Wraps the native push button, check box and radio button, and paints a group frame of its own.
 * Native clicks arrive as CN_COMMAND in TButtonControl::Dispatch and go on to the virtual
 * ButtonClicked: a push button clicks, a check box toggles, a radio button becomes checked. Check
 * boxes and radio buttons keep their state in a field and copy it to the native window; Click
 * follows from the change of state, not the other way round. Handlers may destroy a control, which
 * is why several paths ask a TControlWatch before touching the object again.
 */
#include "ui/framework/controls/Buttons.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Labels.h"

const TClassInfo& TButtonControl::Published() {
  static const TClassInfo info = Describe<This>("TButtonControl", TWinControl::Published(), {});
  return info;
}
const TClassInfo& TButton::Published() {
  static const TClassInfo info =
      Describe<This>("TButton", TButtonControl::Published(),
                     {Property("Default", &This::SetDefault), Property("Cancel", &This::Cancel),
                      Property("ModalResult", &This::ModalResult)});
  return info;
}
const TClassInfo& TCheckRadBox::Published() {
  static const TClassInfo info = Describe<This>("TCheckRadBox", TButtonControl::Published(), {});
  return info;
}
const TClassInfo& TCheckBox::Published() {
  static const TClassInfo info =
      Describe<This>("TCheckBox", TCheckRadBox::Published(),
                     {Property("AllowGrayed", &This::AllowGrayed), Property("Checked", &This::SetChecked),
                      Property("State", &This::SetState, {"cbUnchecked", "cbChecked", "cbGrayed"})});
  return info;
}
const TClassInfo& TRadioButton::Published() {
  static const TClassInfo info =
      Describe<This>("TRadioButton", TCheckRadBox::Published(), {Property("Checked", &This::SetChecked)});
  return info;
}
const TClassInfo& TGroupBox::Published() {
  static const TClassInfo info = Describe<This>("TGroupBox", TCustomControl::Published(), {});
  return info;
}

// ---- What all have in common

TButtonControl::TButtonControl(TComponent* owner) : TWinControl(owner) { StyleFlags = csDoubleClicks; }

void TButtonControl::WndProc(TWndMessage& message) {
  // The focus moves here before the native button handles the press, and clicksDisabled_ makes
  // Dispatch drop click notifications that arrive during the move. If a focus handler destroys the
  // control, not even the flag may be touched.
  if ((message.Msg == WM_LBUTTONDOWN || message.Msg == WM_LBUTTONDBLCLK) && !Focused()) {
    TControlWatch watch(this);
    clicksDisabled_ = true;
    ::SetFocus(GetHandle());
    if (watch.Gone()) return;
    clicksDisabled_ = false;
    if (!Focused()) return;  // the control that had the focus keeps it
  }
  TWinControl::WndProc(message);
}

void TButtonControl::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_COMMAND:
      if (clicksDisabled_) return;
      if (HIWORD(message.WParam) == BN_CLICKED) ButtonClicked();
      if (HIWORD(message.WParam) == BN_DOUBLECLICKED) DblClick();
      return;
    case CM_DIALOG_CHAR:
      if (!IsMnemonicKey(message.Key(), GetTextW()) || !CanTakeFocus()) break;
      message.Result = 1;
      return MnemonicPressed();
  }
  TWinControl::Dispatch(message);
}

// ---- Push buttons

TButton::TButton(TComponent* owner) : TButtonControl(owner) {
  SetSize(ScaleDialogUnit(80), ScaleDialogUnit(25));
  SetTabStop(true);
}

void TButton::CreateParams(TCreateParams& params) {
  TButtonControl::CreateParams(params);
  params.ClassName = u"BUTTON";
  active_ = default_;
  params.Style |= default_ ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON;
  // Decided from the caption at creation; Dispatch has to carry the bit over when it changes the
  // style later.
  if (params.Caption.find_first_of(u"\r\n") != std::u16string::npos) params.Style |= BS_MULTILINE;
}

void TButton::SetDefault(bool value) {
  default_ = value;
  // Without a window there is nothing to redraw: CreateParams takes active_ from default_. With
  // one, the form gets the focus message again for its present active control, and a push button
  // that receives it works out active_ anew.
  if (!HandleAllocated()) return;
  if (TForm* form = ParentFormOf(this)) form->Perform(CM_FOCUS_CHANGED, 0, form->GetActiveControl());
}

void TButton::FitCaption() {
  const std::u16string caption = GetTextW();
  // More than three characters get a margin of 12 on either side, fewer get 6, before scaling; an
  // & counts as a character. Unscaled, a longer caption 100 wide needs 124.
  const int width = MeasureCaption(Font, caption).cx + 2 * LookPixels(caption.size() > 3 ? 12 : 6);
  SetWidth(std::max(GetWidth(), width));
}

void TButton::Click() {
  // Set before the base Click, so that what runs there finds the result in place and can replace
  // it. A button with mrNone overwrites the form's result too.
  if (TForm* form = ParentFormOf(this)) form->ModalResult = ModalResult;
  TButtonControl::Click();
}

void TButton::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CM_FOCUS_CHANGED: {
      auto* focused = message.Object<TWinControl>();
      // A focused push button takes Enter for itself; with the focus elsewhere, or nowhere, the
      // default button has it. If OK is the default, focusing Cancel makes Cancel active and OK
      // inactive, and moving on to an edit field reverses that.
      const bool active = dynamic_cast<TButton*>(focused) ? focused == this : default_;
      if (active != active_ && HandleAllocated()) {
        active_ = active;
        // BM_SETSTYLE replaces the button style as a whole, so without this bit a caption with
        // line breaks would collapse into one line.
        const DWORD multiline = GetWindowLongPtr(ExistingHandle(), GWL_STYLE) & BS_MULTILINE;
        SendMessage(ExistingHandle(), BM_SETSTYLE, multiline | (active ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON), 1);
      }
      break;
    }
    case CM_DIALOG_KEY: {
      const WORD key = message.Key();
      const bool wanted = (key == VK_RETURN && active_) || (key == VK_ESCAPE && Cancel);
      // With Shift, Ctrl or Alt held, or when the button can't take the focus, the key goes on to
      // the base class.
      if (!wanted || ShiftStateFromKeyData(message.LParam) || !CanTakeFocus()) break;
      TControlWatch watch(this);
      // True just while Click runs, so that handlers can tell a key from the mouse. If Click
      // destroyed the button, the flag is left alone.
      InDialogKey = true;
      message.Result = 1;
      Click();
      if (!watch.Gone()) InDialogKey = false;
      return;
    }
  }
  TButtonControl::Dispatch(message);
}

// ---- Check boxes and radio buttons

TCheckRadBox::TCheckRadBox(TComponent* owner) : TButtonControl(owner) { AdjustSize(); }

void TCheckRadBox::AdjustSize() {
  // Caption and font may still change during loading; EndLoading measures afterwards.
  if (State & csReading) return;
  const std::u16string caption = GetTextW();
  // An empty caption is measured as a space to get a line height, and its width is that of the box
  // alone. Otherwise, unscaled, a text 60 wide gives 22 + 4 + 60 = 86.
  const SIZE text = MeasureCaption(Font, caption.empty() ? u" " : caption);
  // The frame of the focus stands round the text.
  const int width = caption.empty() ? LookPixels(16) : LookPixels(22 + 4) + text.cx;
  SetSize(width, std::max(static_cast<int>(text.cy) + 2 * Look().Line, LookPixels(16)));
}

void TCheckRadBox::EndLoading() {
  TButtonControl::EndLoading();
  AdjustSize();
}

void TCheckRadBox::Dispatch(TWndMessage& message) {
  TButtonControl::Dispatch(message);
  if (message.Msg == CM_TEXT_CHANGED || message.Msg == CM_FONT_CHANGED) AdjustSize();
}

void TCheckBox::CreateParams(TCreateParams& params) {
  TCheckRadBox::CreateParams(params);
  params.ClassName = u"BUTTON";
  // BS_3STATE, unlike BS_AUTO3STATE, leaves its mark alone on a click, so state_ decides and
  // SetState must send it to the window.
  params.Style |= BS_3STATE | BS_TOP | BS_MULTILINE;
}

void TCheckBox::CreateWnd() {
  TCheckRadBox::CreateWnd();
  // A state set before the window existed, or kept while it was created again, reaches it here.
  SendMessage(ExistingHandle(), BM_SETCHECK, state_, 0);
}

// A change made by code ends in Click just like one made by the user, except while loading.
// Setting the present state does nothing, so a handler that sets it again causes no loop.
void TCheckBox::SetState(TCheckBoxState value) {
  if (value == state_) return;
  state_ = value;
  if (HandleAllocated()) SendMessage(ExistingHandle(), BM_SETCHECK, value, 0);
  if (!(State & csReading)) Click();
}

// Without AllowGrayed the state alternates between unchecked and checked. With it the round is
// unchecked, grayed, checked, unchecked; a grayed box becomes checked in either case.
void TCheckBox::Toggle() {
  SetState(state_ == cbUnchecked ? (AllowGrayed ? cbGrayed : cbChecked)
           : state_ == cbChecked ? cbUnchecked
                                 : cbChecked);
}

// Reports a change already made and doesn't toggle: calling it directly leaves state_ as it is.
void TCheckBox::Click() {
  TControlWatch watch(this);
  NotifyChanged();
  if (!watch.Gone()) TCheckRadBox::Click();
}

void TCheckBox::MnemonicPressed() {
  SetFocus();
  // If the focus was refused, the state stays as it is.
  if (Focused()) Toggle();
}

void TRadioButton::CreateParams(TCreateParams& params) {
  TCheckRadBox::CreateParams(params);
  params.ClassName = u"BUTTON";
  // Not an automatic style either: clearing the other buttons is the work of SetChecked.
  params.Style |= BS_RADIOBUTTON | BS_TOP | BS_MULTILINE;
}

void TRadioButton::CreateWnd() {
  TCheckRadBox::CreateWnd();
  SendMessage(ExistingHandle(), BM_SETCHECK, checked_, 0);
}

std::vector<TRadioButton*> TRadioButton::Group() {
  // Returning itself keeps group[0] in UpdateTabStops and the modulo in ChooseNeighbour valid
  // without a parent.
  if (!GetParent()) return {this};
  std::vector<TRadioButton*> group;
  for (TWinControl* sibling : GetParent()->TabOrderList) {
    if (auto* button = dynamic_cast<TRadioButton*>(sibling)) group.push_back(button);
  }
  return group;
}

// Tab stops at the chosen one, or at the first while none is chosen.
void TRadioButton::UpdateTabStops() {
  const std::vector<TRadioButton*> group = Group();
  const bool none = std::ranges::none_of(group, &TRadioButton::checked_);
  for (TRadioButton* button : group) button->SetTabStop(none ? button == group[0] : button->checked_);
}

void TRadioButton::SetParent(TWinControl* parent) {
  TCheckRadBox::SetParent(parent);
  UpdateTabStops();
}

// The button that becomes checked notifies and clicks; those that give way do neither. If A is
// checked and B is set, B marks itself first, then A.SetChecked(false) clears A, updates the tab
// stops and returns at !value, which also ends the recursion. That second update is needed because
// during B's own both still count as checked.
void TRadioButton::SetChecked(bool value) {
  if (value == checked_) return;
  checked_ = value;
  if (HandleAllocated()) SendMessage(ExistingHandle(), BM_SETCHECK, value, 0);
  UpdateTabStops();
  if (!value) return;
  for (TRadioButton* other : Group()) {
    if (other != this) other->SetChecked(false);
  }
  TControlWatch watch(this);
  NotifyChanged();
  if (!watch.Gone() && !(State & csReading)) Click();
}

void TRadioButton::MnemonicPressed() {
  SetFocus();
  if (Focused()) SetChecked(true);
}

// The arrow keys move the focus through the group, and the choice with it.
void TRadioButton::ChooseNeighbour(bool next) {
  std::vector<TRadioButton*> group = Group();
  // This button stays in the list even if it can't take the focus, since its place is the starting
  // point.
  std::erase_if(group, [this](TRadioButton* button) { return button != this && !button->CanTakeFocus(); });
  const auto place = static_cast<size_t>(std::ranges::find(group, this) - group.begin());
  // Adding size - 1 steps back without going below zero: of three buttons, back from 0 is (0 + 2)
  // % 3 = 2 and forward from 2 is 3 % 3 = 0. A lone button lands on itself.
  group[(place + (next ? 1 : group.size() - 1)) % group.size()]->MnemonicPressed();
}

void TRadioButton::Dispatch(TWndMessage& message) {
  // The key codes run Left, Up, Right, Down, so one range covers the four arrows, and from
  // VK_RIGHT on they mean forward.
  if (message.Msg != CN_KEYDOWN || message.Key() < VK_LEFT || message.Key() > VK_DOWN)
    return TCheckRadBox::Dispatch(message);
  message.Result = 1;
  UpdateKeyboardCues(message.Key());
  ChooseNeighbour(message.Key() >= VK_RIGHT);
}

// ---- The frame round a group

TGroupBox::TGroupBox(TComponent* owner) : TCustomControl(owner) {
  StyleFlags = csAcceptsControls | csCaptureMouse | csClickEvents | csDoubleClicks | csParentBackground | csSkipTab;
}

// Keeps aligned children below the caption line and off the frame. With text 16 high, 0,0,200,100
// becomes 2,18,198,98; the caption's line is reserved even when it is empty.
void TGroupBox::AlignControls(TControl* moved, RECT& rect) {
  Canvas.Font = Font;
  rect.top += Canvas.TextHeight();
  InflateRect(&rect, -2, -2);
  TCustomControl::AlignControls(moved, rect);
}

void TGroupBox::Paint() {
  Canvas.Font = Font;
  Canvas.Brush.SetColor(GetColor());
  const std::u16string caption = GetTextW();
  const int height = Canvas.TextHeight();
  RECT frame = GetClientRect(), text;
  // The top edge runs through the middle of the caption. The order matters: the frame first, then
  // the background over the stretch behind the text, then the text in that gap.
  frame.top += height / 2;
  FillRoundRect(Canvas.GetHandle(), frame, Look().Radius, CLR_NONE, Look().Divider);
  if (caption.empty()) return;
  DrawTextW(Canvas.GetHandle(), caption.c_str(), static_cast<int>(caption.size()), &text, DT_CALCRECT | DT_SINGLELINE);
  OffsetRect(&text, LookPixels(10), 0);
  RECT behind = text;
  InflateRect(&behind, LookPixels(4), 0);
  Canvas.FillRect(behind);
  const HDC dc = Canvas.GetHandle();
  SetBkMode(dc, TRANSPARENT);
  if (!GetEnabled()) SetTextColor(dc, Look().GrayText);
  DrawTextW(dc, caption.c_str(), static_cast<int>(caption.size()), &text, DT_SINGLELINE | DT_HIDEPREFIX);
}

void TGroupBox::Dispatch(TWndMessage& message) {
  TCustomControl::Dispatch(message);
  if (message.Msg == CM_TEXT_CHANGED) {
    Invalidate();
    Realign();
  } else if (message.Msg == WM_SIZE) {
    // The frame depends on the whole size, so a strip repainted at the new edge would leave the
    // old border standing inside.
    Invalidate();
  }
}
