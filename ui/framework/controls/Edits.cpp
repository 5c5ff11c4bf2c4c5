/*
 * Wraps the Windows edit field, of one line or several, and keeps its settings across the life of
 * the window. Setters store their value and pass it on if there is a window; CreateParams and
 * CreateWnd apply the stored values to a new one. DestroyWnd saves the selection for the next
 * CreateWnd. Changes of text, typed or set, come together in Change. A field may also steer a
 * linked list box with the arrow and paging keys while it keeps the focus.
 */
#include "ui/framework/controls/Edits.h"

#include "foundation/core/Published.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/Encoding.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Labels.h"

const TClassInfo& TEdit::Published() {
  static const TClassInfo info =
      Describe<This>("TEdit", TWinControl::Published(),
                     {Property("MaxLength", &This::SetMaxLength), Property("ReadOnly", &This::SetReadOnly),
                      Property("AutoSize", &This::SetAutoSize), Property("OnChange", &This::OnChange)});
  return info;
}

const TClassInfo& TMemo::Published() {
  static const TClassInfo info = Describe<This>(
      "TMemo", TEdit::Published(),
      {Property("ScrollBars", &This::SetScrollBars, {"ssNone", "ssHorizontal", "ssVertical", "ssBoth"})});
  return info;
}

int FieldHeight(const TFont& font) { return MeasureCaption(font, u"A").cy + LookPixels(8); }

TEdit::TEdit(TComponent* owner) : TWinControl(owner) {
  StyleFlags = csClickEvents | csDoubleClicks | csFixedHeight;
  SetTabStop(true);
  SetParentColor(false);
  SetSize(LookPixels(121), LookPixels(25));
  AdjustHeight();
}

void TEdit::AdjustHeight() {
  if (autoSize_) SetHeight(FieldHeight(Font));
}

void TEdit::SetAutoSize(bool value) {
  autoSize_ = value;
  // The flag follows the setting: a height that comes from the font is not free to be changed.
  StyleFlags = static_cast<uint16_t>(value ? StyleFlags | csFixedHeight : StyleFlags & ~csFixedHeight);
  AdjustHeight();
}

void TEdit::SetMaxLength(int value) {
  maxLength_ = value;
  if (HandleAllocated()) SendMessage(ExistingHandle(), EM_LIMITTEXT, static_cast<WPARAM>(value), 0);
}

void TEdit::SetReadOnly(bool value) {
  readOnly_ = value;
  if (HandleAllocated()) SendMessage(ExistingHandle(), EM_SETREADONLY, value, 0);
}

void TEdit::SetPasswordChar(char16_t value) {
  if (value == passwordChar_) return;
  passwordChar_ = value;
  if (HandleAllocated()) {
    SendMessage(ExistingHandle(), EM_SETPASSWORDCHAR, value, 0);
    Invalidate();
  }
}

void TEdit::SelectAll() { SendMessage(GetHandle(), EM_SETSEL, 0, -1); }

int TEdit::GetSelStart() {
  DWORD start = 0, end = 0;
  // The pointers receive whole 32-bit positions; the message's own result has only 16 bits for
  // each.
  SendMessage(GetHandle(), EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
  return static_cast<int>(start);
}

int TEdit::GetSelLength() {
  DWORD start = 0, end = 0;
  SendMessage(GetHandle(), EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
  return static_cast<int>(end - start);
}

std::u16string TEdit::GetSelTextW() {
  return GetTextW().substr(static_cast<size_t>(GetSelStart()), static_cast<size_t>(GetSelLength()));
}

// Start and end are the same, so this empties the selection. Set the start first and the length
// after it.
void TEdit::SetSelStart(int position) { SendMessage(GetHandle(), EM_SETSEL, static_cast<WPARAM>(position), position); }

void TEdit::SetSelLength(int length) {
  const int start = GetSelStart();
  // Start 3 and length 4 select from 3 up to, not including, 7.
  SendMessage(GetHandle(), EM_SETSEL, static_cast<WPARAM>(start), start + length);
  SendMessage(GetHandle(), EM_SCROLLCARET, 0, 0);
}

void TEdit::ReplaceSelection(std::u16string_view text) {
  SendMessage(GetHandle(), EM_REPLACESEL, true, reinterpret_cast<LPARAM>(std::u16string(text).c_str()));
}

void TEdit::EndLoading() {
  TWinControl::EndLoading();
  AdjustHeight();
}

void TEdit::Change() {
  TControlWatch watch(this);
  NotifyChanged();
  if (!watch.Gone()) Fire(OnChange, this);
}

void TEdit::CreateParams(TCreateParams& params) {
  TWinControl::CreateParams(params);
  params.ClassName = u"EDIT";
  params.Style |= ES_AUTOHSCROLL | ES_AUTOVSCROLL;
  if (passwordChar_) params.Style |= ES_PASSWORD;
  if (readOnly_) params.Style |= ES_READONLY;
  params.ExStyle |= WS_EX_CLIENTEDGE;
}

void TEdit::CreateWnd() {
  // Filling the new window with its text may send EN_CHANGE, which Dispatch must not report as a
  // change by the user.
  const TValueScope creating(creating_, true);
  TWinControl::CreateWnd();
  // Puts back the selection that DestroyWnd saved, so a recreation does not move the caret.
  Perform(EM_SETSEL, static_cast<WPARAM>(keptStart_), keptStart_ + keptLength_);
  if (maxLength_) SetMaxLength(maxLength_);
  if (passwordChar_) SendMessage(ExistingHandle(), EM_SETPASSWORDCHAR, passwordChar_, 0);
  AdjustHeight();
}

void TEdit::DestroyWnd() {
  // Must come before the base call, while there is still a window to ask.
  keptStart_ = GetSelStart();
  keptLength_ = GetSelLength();
  TWinControl::DestroyWnd();
}

void TEdit::KeyDown(WORD& key, TShiftState shift) {
  TWinControl::KeyDown(key, shift);
  // A handler that used up the key has set it to 0, and the list then stays as it is.
  if (!LinkedList || !key) return;
  const bool end = key == VK_HOME || key == VK_END;
  if (!end && key != VK_UP && key != VK_DOWN && key != VK_PRIOR && key != VK_NEXT) return;
  // Home and End work on the list only with Ctrl, since alone they move the caret in the text. The
  // other keys must come without any modifier.
  if (shift != (end ? ssCtrl : 0)) return;
  TListBox& list = *LinkedList;
  const int count = list.Items.Count();
  if (!count) return;  // the typed text stays
  const int index = list.GetItemIndex(), top = list.GetTopIndex(), rows = list.VisibleRows();
  const int typed = list.Items.IndexOfW(GetTextW());
  // A selection scrolled out of sight, or none at all (-1), does not serve as a starting point:
  // the first visible item is taken instead.
  if (index < top || index >= top + rows) {
    list.SetItemIndex(top);
    SetTextW(list.GetSelectedTextW());
  } else if (typed >= 0 && typed != index) {
    // The typed text names another item, so the first key press only goes there. The next one
    // moves on from it.
    list.SetItemIndex(typed);
  } else {
    int next = index;
    switch (key) {
      case VK_UP:
        next = index - 1;
        break;
      case VK_DOWN:
        next = index + 1;
        break;
      case VK_PRIOR:
        next = index - (rows - 1);
        break;
      case VK_NEXT:
        next = index + rows - 1;
        break;
      case VK_HOME:
        next = 0;
        break;
      default:
        next = count - 1;
    }
    // With 30 items, 10 rows and item 12 selected, a page down gives 21 and a page up 3, so one
    // row stays in view. From item 25 a page down would give 34 and is held at 29.
    next = std::clamp(next, 0, count - 1);
    if (next != index) {
      list.SetItemIndex(next);
      if (key != VK_UP && key != VK_DOWN) list.SetTopIndex(next);
      list.Click();
    }
  }
  // Posted, so that the text is selected after the present key has been dealt with. Setting the
  // key to 0 then keeps the field from moving its caret.
  PostMessage(GetHandle(), EM_SETSEL, 0, -1);
  key = 0;
}

void TEdit::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_COMMAND:
      if (HIWORD(message.WParam) == EN_CHANGE && !creating_) Change();
      return;
    case CM_TEXT_CHANGED: {
      TControlWatch watch(this);
      TWinControl::Dispatch(message);
      // A field of one line that has a window tells by itself.
      if (!HandleAllocated() || GetWindowLongPtr(ExistingHandle(), GWL_STYLE) & ES_MULTILINE) Change();
      if (watch.Gone() || !ShowClippedHint) return;
      // Rewritten at each change of text: the whole text when it is wider than the control,
      // otherwise empty.
      Hint = MeasureCaption(Font, GetTextW(), DT_NOPREFIX).cx > GetWidth() ? GetCaption() : std::string();
      return;
    }
    case CM_ENTER:
      if (AutoSelect) SelectAll();  // a press on the text goes on to put the caret there
      break;
    case CM_FONT_CHANGED:
      TWinControl::Dispatch(message);
      // While loading, the height waits for EndLoading.
      if (!IsLoading()) AdjustHeight();
      return;
  }
  TWinControl::Dispatch(message);
}

// ---- Several lines

TMemo::TMemo(TComponent* owner) : TEdit(owner) {
  // Comes before the size, so that the height is no longer tied to one line of the font.
  SetAutoSize(false);
  SetSize(LookPixels(185), LookPixels(89));
}

void TMemo::SetScrollBars(TScrollStyle value) {
  if (value == scrollBars_) return;
  scrollBars_ = value;
  RecreateWnd();
}

void TMemo::CreateParams(TCreateParams& params) {
  TEdit::CreateParams(params);
  // ES_AUTOHSCROLL would stop long lines from wrapping, so it returns only together with a
  // horizontal scroll bar.
  params.Style = (params.Style & ~ES_AUTOHSCROLL) | ES_MULTILINE;
  if (scrollBars_ & ssHorizontal) params.Style |= WS_HSCROLL | ES_AUTOHSCROLL;
  if (scrollBars_ & ssVertical) params.Style |= WS_VSCROLL;
}

void TMemo::KeyPress(char16_t& key) {
  TEdit::KeyPress(key);
  if (GetReadOnly() && key == VK_RETURN) key = 0;
}

void TMemo::Dispatch(TWndMessage& message) {
  TEdit::Dispatch(message);
  // Taken away after the base has answered, so that Tab moves on to the next control. A read-only
  // memo also leaves keys such as Enter and Escape to the dialog.
  if (message.Msg == WM_GETDLGCODE) message.Result &= ~(DLGC_WANTTAB | (GetReadOnly() ? DLGC_WANTALLKEYS : 0));
}
