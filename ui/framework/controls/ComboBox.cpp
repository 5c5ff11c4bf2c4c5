/*
 * Wraps the Windows combo box and makes its inner edit field behave as part of the control.
 * CreateWnd puts EditWindowProc in front of the field's own procedure, and EditMessage sends keys,
 * focus and mouse messages through the control's handlers before the field sees them.
 * Notifications from the combo box itself arrive in Dispatch and go to HandleNotification, which
 * settles when an item counts as chosen. Choose and Change then tell the program. Handlers may
 * destroy the control, so a TControlWatch guards what follows them.
 */
#include "ui/framework/controls/ComboBox.h"

#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "platform/Controls.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"

namespace {
// The entries are matched by position to the fields of TItemMessages, so their order matters.
constexpr TItemMessages messages{CB_ADDSTRING, CB_INSERTSTRING,  CB_DELETESTRING, CB_RESETCONTENT, CB_GETCOUNT,
                                 CB_GETLBTEXT, CB_GETLBTEXTLEN,  CB_GETITEMDATA,  CB_SETITEMDATA,  CB_GETCURSEL,
                                 CB_SETCURSEL, CB_GETITEMHEIGHT, CB_SETITEMHEIGHT};
constexpr WCHAR ownerProperty[] = u"ComboBox";
}  // namespace

const TClassInfo& TComboBox::Published() {
  static const TClassInfo info =
      Describe<This>("TComboBox", TItemControl::Published(),
                     {Property("Style", &This::SetStyle,
                               {"csDropDown", "csSimple", "csDropDownList", "csOwnerDrawFixed", "csOwnerDrawVariable"}),
                      Property("DropDownCount", &This::DropDownCount), Property("OnChange", &This::OnChange),
                      Property("OnDropDown", &This::OnDropDown)});
  return info;
}

TComboBox::TComboBox(TComponent* owner) : TItemControl(owner, messages) {
  StyleFlags = csDoubleClicks | csFixedHeight;  // the mouse is the open list's
  SetSize(ScaleFrom96Dpi(145), ScaleFrom96Dpi(25));
}

void TComboBox::SetStyle(TComboBoxStyle value) {
  if (value == style_) return;
  style_ = value;
  // The style goes into the window only through CreateParams, so a new window is needed.
  RecreateWnd();
}

bool TComboBox::GetDroppedDown() const {
  return HandleAllocated() && SendMessage(ExistingHandle(), CB_GETDROPPEDSTATE, 0, 0);
}
void TComboBox::SetDroppedDown(bool value) { SendMessage(GetHandle(), CB_SHOWDROPDOWN, value, 0); }
void TComboBox::SelectAll() {
  if (EditWindow) SendMessage(EditWindow, EM_SETSEL, 0, -1);
}
void TComboBox::ReplaceEditTextW(std::u16string_view text) {
  if (!IsEditBox()) return;
  // Called for its effect: EditWindow is set only once the window has been created.
  GetHandle();
  // The copy gives the text its closing zero, which a view need not have. The true lets the user
  // undo the replacement.
  SendMessage(EditWindow, EM_REPLACESEL, true, reinterpret_cast<LPARAM>(std::u16string(text).c_str()));
}

void TComboBox::Clear() {
  SetTextW(u"");
  Items.Clear();
}

void TComboBox::Change() {
  TControlWatch watch(this);
  NotifyChanged();
  if (!watch.Gone()) Fire(OnChange, this);
}

void TComboBox::DropDown() {
  // The texts must be measured in the font the list shows them in.
  Canvas.Font = Font;
  int width = 0;
  const int count = Items.Count();
  for (int i = 0; i < count; ++i) width = std::max(width, Canvas.TextWidthW(Items.GetW(i)));
  // Room for the margins, and for a scroll bar when not all rows fit. At 96 dpi, a widest text of
  // 200, 40 items, 30 rows and a bar of 17 pixels give 200 + 14 + 17 = 231. Items that OnDropDown
  // adds come too late for this width.
  width += ScaleFrom96Dpi(14) + (count > DropDownCount ? GetSystemMetrics(SM_CXVSCROLL) : 0);
  SendMessage(ExistingHandle(), CB_SETDROPPEDWIDTH, static_cast<WPARAM>(std::max(width, GetWidth())), 0);
  Fire(OnDropDown, this);
}

void TComboBox::CreateParams(TCreateParams& params) {
  TItemControl::CreateParams(params);
  params.ClassName = u"COMBOBOX";
  // Indexed by style_, so it must keep the order of TComboBoxStyle.
  constexpr DWORD styles[] = {CBS_DROPDOWN, CBS_SIMPLE, CBS_DROPDOWNLIST, CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED,
                              CBS_DROPDOWNLIST | CBS_OWNERDRAWVARIABLE};
  params.Style |= CBS_AUTOHSCROLL | CBS_HASSTRINGS | styles[style_];
  if (GetSorted()) params.Style |= CBS_SORT;
  params.ExStyle |= WS_EX_CLIENTEDGE;
}

// The field is a window of its own: what it gets goes through the control first.
void TComboBox::CreateWnd() {
  EditWindow = nullptr;
  // Read before the new window is made, so that typed text which belongs to no item survives a
  // recreation.
  const std::u16string typed = GetTextW();
  TItemControl::CreateWnd();
  if (IsEditBox() && !typed.empty()) SetTextW(typed);
  COMBOBOXINFO info;
  SendMessage(ExistingHandle(), CB_GETCOMBOBOXINFO, 0, reinterpret_cast<LPARAM>(&info));
  if (!info.hwndItem) return;
  EditWindow = info.hwndItem;
  // The property comes before the new procedure, which finds its control through it and answers 0
  // without it.
  SetPropW(EditWindow, ownerProperty, this);
  editProc_ =
      reinterpret_cast<WNDPROC>(SetWindowLongPtr(EditWindow, GWLP_WNDPROC, reinterpret_cast<intptr_t>(EditWindowProc)));
}

LRESULT TComboBox::EditWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  auto* combo = static_cast<TComboBox*>(GetPropW(window, ownerProperty));
  if (!combo) return 0;
  // Kept in a local, since the control may be gone by the time the field's own procedure is
  // called.
  const WNDPROC before = combo->editProc_;
  if (combo->IsDestroying()) return CallWindowProc(before, window, message, wParam, lParam);
  TControlWatch watch(combo);
  TWndMessage record{message, wParam, lParam, 0};
  try {
    // True from EditMessage means the field must not see the message. If a handler destroyed the
    // control, the field is not called either.
    if (combo->EditMessage(record) || watch.Gone()) return record.Result;
  } catch (...) {
    // An exception must not travel through Windows' own code, which called this procedure.
    App->HandleException(combo);
    return 0;
  }
  // The handlers may have changed the key in the record, so WParam is taken from there.
  const LRESULT result = CallWindowProc(before, window, message, record.WParam, lParam);
  if (watch.Gone()) return result;
  // Fired after the field has worked, so that a handler finds the pasted text in place.
  if (message == WM_PASTE) Fire(combo->OnPaste, combo);
  if (message == WM_LBUTTONDBLCLK) combo->DblClick();
  return result;
}

bool TComboBox::EditMessage(TWndMessage& message) {
  switch (message.Msg) {
    case CN_KEYDOWN:
    case CN_KEYUP:
    case CN_CHAR:
    case CN_SYSKEYDOWN:
    case CN_SYSCHAR:
      message.Result = Perform(message.Msg, message.WParam, message.LParam);
      return true;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: {
      TForm* form = ParentFormOf(this);
      // The form sees the key first, and the control only if the form has not used it up.
      return (form && form->PreviewChildKey(this, message)) || HandleKeyDown(message);
    }
    case WM_KEYUP:
    case WM_SYSKEYUP:
      return HandleKeyUp(message);
    case WM_CHAR:
      return HandleKeyPress(message);
    case WM_SETFOCUS:  // by a click in the field: the form learns that the control has the focus
      if (App->LastFocusedControl != this) Perform(WM_SETFOCUS);
      return false;
    case WM_MOUSEMOVE:
      App->HintMouseMessage(this, message);
      return false;
    case WM_RBUTTONUP:
      // With a menu of its own the control takes the message, and the field's standard menu does
      // not appear. Without one the field goes on as usual.
      if (!GetContextMenu()) return false;
      Perform(message.Msg, message.WParam, message.LParam);
      return true;
  }
  return false;
}

void TComboBox::Choose() {
  if (GetItemIndex() < 0) return;
  // Set before Click and Change, so that their handlers read the text of the chosen item.
  if (IsEditBox()) SetTextW(GetSelectedTextW());
  TControlWatch watch(this);
  Click();
  if (!watch.Gone()) Change();
}

void TComboBox::HandleNotification(WORD code) {
  switch (code) {
    case CBN_SELCHANGE:
      // Moving through the open list only notes the item. It is chosen when the list closes.
      if (GetDroppedDown()) trackedIndex_ = GetItemIndex();
      break;
    case CBN_DBLCLK:
      return DblClick();
    case CBN_EDITCHANGE:
      return Change();
    case CBN_DROPDOWN:
      trackedIndex_ = -1;
      cancelled_ = false;
      SendMessage(ExistingHandle(), CB_SETMINVISIBLE, static_cast<WPARAM>(std::max(1, DropDownCount)), 0);
      return DropDown();
    case CBN_SELENDOK:
      // Forgotten before choosing, so that the CBN_CLOSEUP to come does not choose the item a
      // second time.
      trackedIndex_ = -1;
      return Choose();
    case CBN_SELENDCANCEL:
      cancelled_ = true;
      break;
    case CBN_CLOSEUP:
      // What was chosen with the keys holds, however the list was closed.
      if (const int index = std::exchange(trackedIndex_, -1); std::exchange(cancelled_, false) && index >= 0) {
        SetItemIndex(index);
        Choose();
      }
      break;
  }
}

void TComboBox::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_COMMAND:
      return HandleNotification(HIWORD(message.WParam));
    case CM_CANCEL_MODE:
      // Activity in another control closes the list; the control's own leaves it open.
      if (message.Object<TControl>() != this && GetDroppedDown()) SetDroppedDown(false);
      return;
    case CM_ENTER:
      SelectAll();  // a press on the text goes on to put the caret there
      break;
  }
  TItemControl::Dispatch(message);
}
