// How keys travel from the queue to the control, its form and the program's commands, and how the focus moves.
#include "foundation/settings/GeneralOptions.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/forms/Forms.h"

namespace {

bool IsArrow(WORD key) { return key >= VK_LEFT && key <= VK_DOWN; }

// What a control must ask for with WM_GETDLGCODE to get a key that else moves through the dialog; 0 for other keys.
LRESULT DialogKeyMask(WORD key) {
  switch (key) {
    case VK_TAB:
      return DLGC_WANTTAB;
    case VK_RETURN:
    case VK_EXECUTE:
    case VK_CANCEL:
      return DLGC_WANTALLKEYS;
  }
  return IsArrow(key) ? DLGC_WANTARROWS : 0;
}

// Such keys change the text that has the focus, and no other that commands would change behind the user's back.
bool IsEditingKey(WORD key) {
  return key == VK_RETURN || key == VK_DELETE || key == VK_BACK || (key == VK_INSERT && !IsKeyDown(VK_CONTROL));
}

// False when the handler has moved the focus elsewhere: the change that was going on is over.
bool SendFocusStep(TWinControl* control, UINT message) {
  const unsigned count = App->FocusChangeCount;
  if (control->HandleAllocated()) SendMessage(control->ExistingHandle(), message, 0, 0);
  return count == App->FocusChangeCount;
}

}  // namespace

// ---- Keys

void TWinControl::ReflectedKey(TWndMessage& message) {
  TControlWatch watch(this);
  TForm* form = ParentFormOf(this);
  const WORD key = message.Key();
  const auto askForm = [&](UINT question) { return form && form->Perform(question, message.WParam, message.LParam); };
  const auto runCommand = [&] {
    return !watch.Gone() && HotKeysEnabled && InterfaceHost().HandleHotKey(*this, message);
  };

  switch (message.Msg) {
    case CN_KEYDOWN:
    case CN_SYSKEYDOWN: {
      UpdateKeyboardCues(key);
      bool used = Perform(CM_CHILD_KEY, key, this);
      if (!used && !watch.Gone()) {
        const LRESULT mask = DialogKeyMask(key);
        const bool dialogKey = message.Msg == CN_SYSKEYDOWN || key == VK_ESCAPE ||
                               (mask && !Perform(CM_WANT_SPECIAL_KEY, key) && !(Perform(WM_GETDLGCODE) & mask));
        used = dialogKey && askForm(CM_DIALOG_KEY);
      }
      const bool mayCommand = message.Msg == CN_SYSKEYDOWN || !IsEditingKey(key);
      message.Result = used || watch.Gone() || (mayCommand && runCommand());
      return;
    }
    case CN_KEYUP:
      message.Result = key == VK_ESCAPE || DialogKeyMask(key) ? Perform(CM_WANT_SPECIAL_KEY, key) : 0;
      return;
    case CN_CHAR:
      message.Result = !(Perform(WM_GETDLGCODE) & DLGC_WANTCHARS) && askForm(CM_DIALOG_CHAR);
      return;
    case CN_SYSCHAR:
      message.Result = (key != ' ' && askForm(CM_DIALOG_CHAR)) || runCommand();
      return;
  }
}

bool TWinControl::HandleKeyDown(TWndMessage& message) {
  TControlWatch watch(this);
  TForm* form = ParentFormOf(this);
  if (form && form != this && form->KeyPreview && form->HandleKeyDown(message)) return true;
  if (watch.Gone()) return true;
  WORD key = message.Key();
  KeyDown(key, ShiftStateFromKeyData(message.LParam));
  if (watch.Gone()) return true;
  message.WParam = key;
  return !key;
}

bool TWinControl::HandleKeyUp(TWndMessage& message) {
  TForm* form = ParentFormOf(this);
  TControlWatch watch(this);
  if (form && form != this && form->KeyPreview && form->HandleKeyUp(message)) return true;
  if (watch.Gone()) return true;
  WORD key = message.Key();
  KeyUp(key, ShiftStateFromKeyData(message.LParam));
  if (!watch.Gone()) message.WParam = key;
  return !key;
}

bool TWinControl::HandleKeyPress(TWndMessage& message) {
  TForm* form = ParentFormOf(this);
  TControlWatch watch(this);
  if (form && form != this && form->KeyPreview && form->HandleKeyPress(message)) return true;
  if (watch.Gone()) return true;
  char16_t character = message.Key();
  KeyPress(character);
  if (!watch.Gone()) message.WParam = character;
  return !character;
}

void TWinControl::KeyDown(WORD& key, TShiftState shift) { Fire(OnKeyDown, this, key, shift); }
void TWinControl::KeyUp(WORD& key, TShiftState shift) { Fire(OnKeyUp, this, key, shift); }
void TWinControl::KeyPress(char16_t& key) { Fire(OnKeyPress, this, key); }

// ---- Keyboard cues: focus frames appear with the first Tab or arrow, underlined letters with Alt or F10

void TWinControl::UpdateKeyboardCues(WORD key) {
  const bool menuKey = key == VK_MENU || key == VK_F10;
  const WORD cue = key == VK_TAB || IsArrow(key) ? UISF_HIDEFOCUS : menuKey ? UISF_HIDEACCEL : 0;
  TForm* form = cue ? ParentFormOf(this) : nullptr;
  if (cue == UISF_HIDEACCEL && form && form->GetFormStyle() == fsMDIChild) form = App->MainForm;  // it has the menu bar
  if (!form || !form->HandleAllocated() || !(form->Perform(WM_QUERYUISTATE) & cue)) return;
  form->Perform(WM_UPDATEUISTATE, MAKEWPARAM(UIS_CLEAR, cue));
  form->RedrawCues();
}

void TForm::RedrawCues() {
  RedrawWindow(ExistingHandle(), nullptr, nullptr, RDW_INVALIDATE | RDW_ALLCHILDREN);
  if (menu_) DrawMenuBar(ExistingHandle());
}

// The user may want letters always underlined (1), or never (2). True when nothing is left to do.
bool TWinControl::FilterKeyboardCues(TWndMessage& message) {
  const WORD flags = HIWORD(message.WParam);
  if (!GeneralOptions.KAccels || !(flags & UISF_HIDEACCEL)) return false;
  const WORD action = GeneralOptions.KAccels == 1 ? UIS_CLEAR : UIS_SET;
  if (flags == UISF_HIDEACCEL) {
    message.WParam = MAKEWPARAM(action, flags);
  } else {
    message.WParam = MAKEWPARAM(LOWORD(message.WParam), flags & ~UISF_HIDEACCEL);
    PostMessage(ExistingHandle(), WM_CHANGEUISTATE, MAKEWPARAM(action, UISF_HIDEACCEL), 0);
  }
  return false;
}

// ---- Focus of a control

// The focus may be on a window in it that is no control of its own: the field of a combo box.
bool TWinControl::Focused() const {
  const HWND focus = ::GetFocus();
  return handle_ && focus &&
         (focus == handle_ || (::GetParent(focus) == handle_ && !FindControl(focus) && GetParent()));
}

bool TWinControl::CanTakeFocus() {
  TForm* form = ParentFormOf(this);
  if (!form) return false;
  if (form == this) return GetVisible() && GetEnabled();
  for (TControl* control = this; control != form; control = control->GetParent()) {
    if (!control->GetVisible() || !control->GetEnabled()) return false;
  }
  return true;
}

void TWinControl::SetFocus() {
  if (Focused()) return;
  if (TForm* form = ParentFormOf(this)) {
    if (CanTakeFocus()) form->FocusControl(this);
  } else if (hostWindow_) {
    ::SetFocus(GetHandle());
  }
}

void TWinControl::FocusWithPage() {
  for (TWinControl* parent = GetParent(); parent; parent = parent->GetParent()) parent->ShowAsPage();
  SetFocus();
}

// ---- Tab order

int TWinControl::GetTabOrder() const {
  return GetParent() ? GetParent()->TabOrderList.IndexOf(const_cast<TWinControl*>(this)) : -1;
}

void TWinControl::SetTabOrder(int value) {
  if (IsLoading() && State & csReading) {
    tabOrderRead_ = value;
    return;
  }
  TWinControl* parent = GetParent();
  if (!parent) return;
  TList<TWinControl*>& list = parent->TabOrderList;
  list.Remove(this);
  list.Insert(std::clamp(value, 0, list.Count()), this);
}

void TWinControl::SetTabStop(bool value) {
  if (value == tabStop_) return;
  tabStop_ = value;
  if (handle_) {
    const intptr_t style = GetWindowLongPtr(handle_, GWL_STYLE);
    SetWindowLongPtr(handle_, GWL_STYLE, value ? style | WS_TABSTOP : style & ~intptr_t{WS_TABSTOP});
  }
  Perform(CM_TAB_STOP_CHANGED);
}

void TWinControl::GetTabOrderList(TList<TWinControl*>& list) {
  for (TWinControl* child : TabOrderList) {
    list.Add(child);
    child->GetTabOrderList(list);
  }
}

TWinControl* TWinControl::NextInTabOrder(TWinControl* current, bool goForward, bool checkTabStop, bool checkParent,
                                         bool editablesOnly) {
  TList<TWinControl*> list;
  GetTabOrderList(list);
  const int count = list.Count();
  int start = list.IndexOf(current);
  if (start < 0) start = goForward ? count - 1 : 0;
  for (int step = 1; step <= count; ++step) {
    TWinControl* control = list[(start + (goForward ? step : count - step)) % count];
    if (control->CanTakeFocus() && !(control->StyleFlags & csSkipTab) && (!checkTabStop || control->tabStop_) &&
        (!checkParent || control->GetParent() == this) && (!editablesOnly || control->IsEditable()))
      return control;
  }
  return nullptr;
}

void TWinControl::FocusNextInTabOrder(TWinControl* current, bool goForward, bool checkTabStop) {
  if (TWinControl* next = NextInTabOrder(current, goForward, checkTabStop, !checkTabStop, false)) next->SetFocus();
}

void TWinControl::ChooseFirstControl() {
  TWinControl* first = NextInTabOrder(nullptr, true, true, false, true);
  if (!first) first = NextInTabOrder(nullptr, true, false, false, true);
  if (TForm* form = ParentFormOf(this)) form->SetActiveControl(first);
}

// ---- Focus within and between forms

void TForm::FocusControl(TWinControl* control) {
  const bool byItself = active_ && control != activeControl_;
  SetActiveControl(control);
  if (!byItself) SetFocus();
}

void TForm::SetActiveControl(TWinControl* control) {
  if (control == activeControl_) return;
  activeControl_ = control == this ? nullptr : control;
  if (!IsLoading() && active_) SetWindowFocus();
}

void TForm::SetWindowFocus() {
  TWinControl* control = activeControl_ ? activeControl_ : this;
  const HWND window = control->GetHandle();
  ::SetFocus(window);
  if (::GetFocus() == window) SendMessage(window, CM_UI_ACTIVATE, 0, 0);
}

void TForm::SetActive(bool value) {
  active_ = value;
  if (!value) return;
  if (!activeControl_) activeControl_ = NextInTabOrder(nullptr, true, true, false, true);
  if (!activeControl_ && modal_) activeControl_ = NextInTabOrder(nullptr, true, true, false, false);
  SetWindowFocus();
}

void TForm::SetFocus() {
  // A document stays the active one while the focus is in a bar of its frame.
  const bool inside = App->ActiveForm == this && ::GetFocus();
  if ((!active_ || !inside) && CanTakeFocus()) SetWindowFocus();
}

void TForm::DefocusControl(TWinControl* control, bool removing) {
  if (removing && control->ContainsControl(enteredControl_)) enteredControl_ = control->GetParent();
  if (!control->ContainsControl(activeControl_)) return;
  // In a dialog the keyboard goes on with the next control.
  const bool goesOn = !removing && modal_ && active_;
  activeControl_ = goesOn ? NextInTabOrder(activeControl_, true, true, false, false) : nullptr;
  if (activeControl_) SetWindowFocus();
}

bool TForm::FocusArrived(TWinControl* control) {
  ++App->FocusChangeCount;
  activeControl_ = control == this ? nullptr : control;
  // When the frame is next activated, the focus returns to the document and not to a bar that once had it.
  if (formStyle_ == fsMDIChild && App->MainForm) App->MainForm->activeControl_ = nullptr;
  App->LastFocusedControl = control;
  App->ActiveForm = this;
  App->Forms.Remove(this);
  App->Forms.Insert(0, this);

  if (control->StateFlags & stFocusing) return false;
  struct TFocusingScope {
    explicit TFocusingScope(TWinControl* control) : Control(control), Watch(control) {
      control->StateFlags |= stFocusing;
    }
    ~TFocusingScope() {
      if (!Watch.Gone()) Control->StateFlags &= static_cast<uint16_t>(~stFocusing);
    }
    TWinControl* Control;
    TControlWatch Watch;
  } focusing(control);

  if (App->ActivatedForm != this) {
    TForm* left = std::exchange(App->ActivatedForm, nullptr);
    if (left && !SendFocusStep(left, CM_DEACTIVATE)) return false;
    App->ActivatedForm = this;
    if (!SendFocusStep(this, CM_ACTIVATE)) return false;
  }

  if (!enteredControl_) enteredControl_ = this;
  const TWinControl* before = enteredControl_;
  // What is left has been left before its handler runs: should that move the focus, the new change starts from here.
  while (enteredControl_ && !enteredControl_->ContainsControl(control)) {
    TWinControl* left = enteredControl_;
    enteredControl_ = left->GetParent();
    if (!SendFocusStep(left, CM_EXIT)) return false;
  }
  while (enteredControl_ && enteredControl_ != control) {
    TWinControl* next = control;
    while (next->GetParent() != enteredControl_) next = next->GetParent();
    enteredControl_ = next;
    if (!SendFocusStep(next, CM_ENTER)) return false;
  }
  if (enteredControl_ != before) Perform(CM_FOCUS_CHANGED, 0, control);
  return true;
}

void TForm::SendCancelMode(TControl* sender) {
  if (active_ && activeControl_) activeControl_->Perform(CM_CANCEL_MODE, 0, sender);
  if (TForm* child = GetActiveMDIChild()) child->SendCancelMode(sender);
}

// Tab and arrows move through the form; other keys are offered to its controls (default button, Escape, accelerators).
void TForm::DialogKey(TWndMessage& message) {
  const WORD key = message.Key();
  const bool alt = IsKeyDown(VK_MENU);
  if (!alt && key == VK_TAB && !IsKeyDown(VK_CONTROL)) {
    FocusNextInTabOrder(activeControl_, !IsKeyDown(VK_SHIFT), true);
    message.Result = 1;
  } else if (!alt && IsArrow(key) && activeControl_ && activeControl_->GetParent()) {
    activeControl_->GetParent()->FocusNextInTabOrder(activeControl_, key == VK_RIGHT || key == VK_DOWN, false);
    message.Result = 1;
  } else {
    TWinControl::Dispatch(message);
  }
}
