// The COMBOBOX control: a field or a chosen item, and a list that drops down. Field and list are real windows, so that
// the program can see and change what they get.
#include <algorithm>

#include "platform/controls/ComboParts.h"
#include "platform/controls/Control.h"
#include "platform/user/Menu.h"

namespace {

// Joins an edit field and a list window into one control and keeps them in step. Handle passes
// plain list messages straight on and sends the rest to the methods here; the children report back
// by WM_COMMAND, through FromList and FromEdit. The list holds the items and the choice, while
// this class remembers what was chosen and written before the list opened, so that a cancel can
// restore both. DropDown and CloseUp frame that span, with dropped_ guarding against nested calls.
// Notices to the parent may destroy the control, so its existence is checked before work goes on.
class ComboBox : public Control {
 public:
  explicit ComboBox(Window& window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;
  // With an edit field the keyboard focus is in the child, so the control's own handle can't tell;
  // focused_ covers both.
  bool ShowsFocus() const override { return focused_; }

 protected:
  void Paint(HDC dc) override;

 private:
  DWORD Kind() const { return Self.Style & 0x3; }
  bool HasEdit() const { return Kind() != CBS_DROPDOWNLIST; }
  bool IsSimple() const { return Kind() == CBS_SIMPLE; }
  bool IsOwnerDrawn() const { return Self.Style & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE); }
  int ButtonWidth() const { return IsSimple() ? 0 : LookPixels(22); }
  RECT FieldArea() const;
  LRESULT ToList(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
    return SendMessage(list_, message, wParam, lParam);
  }
  int Current() const { return static_cast<int>(ToList(LB_GETCURSEL)); }
  std::u16string ItemText(int index) const;

  void MakeChildren();
  void PlaceChildren();
  LRESULT FindTyped(UINT search) const;
  void FollowTyping();
  void SetFieldText(const std::u16string& text);
  void DropDown();
  void CloseUp(bool choose);
  void ShowChosen();
  void FromList(WORD code);
  void FromEdit(WORD code);
  bool Key(UINT message, int key);

  HWND edit_ = nullptr, list_ = nullptr;
  // Exists only while the list is open: made at the end of DropDown, dropped by CloseUp and
  // WM_DESTROY.
  std::unique_ptr<MouseGrab> grab_;
  // changing_ is true while this class writes into the field itself, so that EN_UPDATE and
  // EN_CHANGE aren't taken for typing.
  bool dropped_ = false, changing_ = false, focused_ = false;
  bool typed_ = false;      // in the field, since the list was last open
  bool searching_ = false;  // a letter looks for its item
  int before_ = -1;         // chosen when the list dropped down
  // What a cancel writes back into the field. Typing into an open list and WM_SETTEXT renew it, so
  // a cancel undoes only what the list has put there.
  std::u16string textBefore_;
  // minVisible_ is the most rows that the list opens with; dropWidth_ is its least width, 0
  // leaving it as wide as the control.
  int minVisible_ = 30, dropWidth_ = 0;
};

// Without a client edge the frame is painted inside the client area and takes two lines from each
// side. With a width of 100, a line of 1 and a button of 22 the field runs from 2 to 76, and the
// button has the rest.
RECT ComboBox::FieldArea() const {
  RECT area = Area();
  if (!(Self.ExStyle & WS_EX_CLIENTEDGE)) InflateRect(&area, -2 * Look().Line, -2 * Look().Line);
  area.right -= ButtonWidth();
  return area;
}

// An index of -1 gives a negative length and so an empty text. The buffer has one place more for
// the closing zero that LB_GETTEXT writes, which is then taken off.
std::u16string ComboBox::ItemText(int index) const {
  LRESULT length = ToList(LB_GETTEXTLEN, static_cast<WPARAM>(index));
  if (length <= 0) return {};
  std::u16string text(static_cast<size_t>(length) + 1, u'\0');
  ToList(LB_GETTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.data()));
  text.pop_back();
  return text;
}

void ComboBox::MakeChildren() {
  HWND handle = Self.Handle;
  DWORD rows = LBS_NOTIFY | WS_VSCROLL;
  if (Self.Style & CBS_HASSTRINGS) rows |= LBS_HASSTRINGS;
  if (Self.Style & CBS_SORT) rows |= LBS_SORT;
  if (Self.Style & CBS_OWNERDRAWFIXED) rows |= LBS_OWNERDRAWFIXED;
  if (Self.Style & CBS_OWNERDRAWVARIABLE) rows |= LBS_OWNERDRAWVARIABLE;
  if (HasEdit())
    edit_ = CreateWindowExW(0, u"EDIT", nullptr,
                            WS_CHILD | WS_VISIBLE | ES_INCOMBO | (Self.Style & CBS_AUTOHSCROLL ? ES_AUTOHSCROLL : 0), 0,
                            0, 0, 0, handle, nullptr, nullptr);
  // A simple box keeps its list inside as a child. Otherwise the list is a popup, as a child would
  // be cut off at the control's edge, and WS_EX_NOACTIVATE leaves the program's window active.
  if (IsSimple())
    list_ =
        CreateWindowExW(0, dropListClass, nullptr, WS_CHILD | WS_VISIBLE | rows, 0, 0, 0, 0, handle, nullptr, handle);
  else
    list_ = CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_TOPMOST | WS_EX_NOACTIVATE, dropListClass, nullptr,
                            WS_POPUP | WS_BORDER | rows, 0, 0, 0, 0, handle, nullptr, handle);
  if (edit_ && !Self.Text.empty()) SetWindowTextW(edit_, Self.Text.c_str());
  PlaceChildren();
}

// Places the list only for a simple box, where it gets what the field's line leaves over. A list
// that drops down gets its place in DropDown.
void ComboBox::PlaceChildren() {
  RECT field = FieldArea();
  if (IsSimple()) {
    int height = LineHeight() + LookPixels(8);
    MoveWindow(list_, field.left, field.top + height, field.right - field.left,
               std::max(0, static_cast<int>(field.bottom) - height), true);
    field.bottom = field.top + height;
  }
  if (edit_) MoveWindow(edit_, field.left, field.top, field.right - field.left, field.bottom - field.top, true);
}

// The item that the field's text names (LB_FINDSTRINGEXACT) or begins (LB_FINDSTRING).
LRESULT ComboBox::FindTyped(UINT search) const {
  std::u16string typed = GetWindowTextW(edit_);
  // -1 searches from the first item. An empty field finds nothing, so FollowTyping may read the
  // last character once something is found.
  return typed.empty() ? LB_ERR : ToList(search, static_cast<WPARAM>(-1), reinterpret_cast<LPARAM>(typed.c_str()));
}

// An open list marks the item that the typed text names or begins. "2" doesn't begin "20".
void ComboBox::FollowTyping() {
  // Noted even while the list is closed, because DropDown and Key ask for it later.
  typed_ = true;
  if (!dropped_) return;
  textBefore_ = GetWindowTextW(edit_);
  LRESULT item = FindTyped(LB_FINDSTRINGEXACT);
  const LRESULT near = item >= 0 ? item : FindTyped(LB_FINDSTRING);
  if (near >= 0) ToList(LB_SETTOPINDEX, static_cast<WPARAM>(near));
  const auto isDigit = [](WCHAR c) { return c >= u'0' && c <= u'9'; };
  // "Ar" marks "Arial". With "2" typed and only "20" in the list, the 2 and the 0 after it are
  // both digits, so item stays LB_ERR: the list scrolls there but marks nothing. If the item is no
  // longer than the text, the index meets the closing zero, which is no digit.
  if (near >= 0 && !(isDigit(textBefore_.back()) && isDigit(ItemText(static_cast<int>(near))[textBefore_.size()])))
    item = near;
  ToList(LB_SETCURSEL, static_cast<WPARAM>(item));
}

void ComboBox::DropDown() {
  if (dropped_ || IsSimple() || !Self.IsEnabled()) return;
  HWND handle = Self.Handle;
  // Taken before CBN_DROPDOWN, whose handler may fill the list anew. dropped_ is set before it
  // too, so a nested DropDown returns at once and a handler that closes the list is noticed below.
  before_ = Current();
  dropped_ = true;
  const bool typed = std::exchange(typed_, false);  // the program may now make the list anew
  Notify(CBN_DROPDOWN);
  if (!FindWindow(handle) || !dropped_) return;
  textBefore_ = edit_ ? GetWindowTextW(edit_) : u"";
  if (edit_) {
    LRESULT named = FindTyped(LB_FINDSTRINGEXACT);
    // Only typed text is completed, not text that the program has set. With "Ari" typed, the list
    // marks "Arial" and the field shows it; textBefore_ was read earlier and still holds "Ari" for
    // a cancel.
    const bool completes = named < 0 && typed;
    if (completes) named = FindTyped(LB_FINDSTRING);
    ToList(LB_SETCURSEL, static_cast<WPARAM>(named));
    if (completes) ShowChosen();
  }
  // 100 items with a limit of 30 give 30 rows, and an empty list still gets one. The inner max
  // keeps the bounds of clamp in order when the limit is 0. Heights are summed row by row, since
  // owner-drawn rows may differ.
  int count = static_cast<int>(ToList(LB_GETCOUNT)), rows = std::clamp(count, 1, std::max(1, minVisible_)), height = 0;
  for (int i = 0; i < rows; ++i) height += static_cast<int>(ToList(LB_GETITEMHEIGHT, static_cast<WPARAM>(i)));
  RECT own;
  GetWindowRect(handle, &own);
  MONITORINFO monitor;
  GetMonitorInfo(MonitorFromWindow(handle, MONITOR_DEFAULTTONEAREST), &monitor);
  const RECT& screen = monitor.rcWork;
  int border = 2 * GetSystemMetrics(SM_CXBORDER), width = std::max(static_cast<int>(own.right - own.left), dropWidth_);
  int below = screen.bottom - own.bottom, above = own.top - screen.top;
  height += border;
  // Opens upwards only if it doesn't fit below and there is more room above. A height of 300 with
  // 200 below and 500 above goes up whole; with 150 above it stays below, cut to 200.
  bool upwards = height > below && above > below;
  height = std::min(height, upwards ? above : below);
  // Moves the list left until its right edge fits, but never past the left edge of the work area:
  // at 1850, 200 wide, on a screen ending at 1920, it starts at 1720.
  int left = std::max(static_cast<int>(screen.left),
                      std::min(static_cast<int>(own.left), static_cast<int>(screen.right) - width));
  SetWindowPos(list_, HWND_TOPMOST, left, upwards ? own.top - height : own.bottom, width, height, SWP_NOACTIVATE);
  ShowWindow(list_, SW_SHOWNA);
  // How far the list can scroll depends on its height, so the chosen item is brought to the top
  // only now that the size is set.
  int current = Current();
  ToList(LB_SETTOPINDEX, static_cast<WPARAM>(std::max(0, current)));
  ToList(LB_SETCURSEL, static_cast<WPARAM>(current));
  // With the capture the list also gets the clicks outside it.
  SetCapture(list_);
  grab_ = std::make_unique<MouseGrab>();
  Redraw();
}

void ComboBox::CloseUp(bool choose) {
  if (!dropped_) return;
  HWND handle = Self.Handle;
  // Compared before anything below can restore the old choice.
  bool changed = Current() != before_;
  Notify(choose ? CBN_SELENDOK : CBN_SELENDCANCEL);
  if (!FindWindow(handle) || !dropped_) return;
  // Cleared before the capture is released and the list hidden: should either lead back here, the
  // first line returns.
  dropped_ = false;
  grab_.reset();
  if (GetCapture() == list_) ReleaseCapture();
  ShowWindow(list_, SW_HIDE);
  if (!choose && Current() != before_) ToList(LB_SETCURSEL, static_cast<WPARAM>(before_));
  if (choose) ShowChosen();
  if (!choose && edit_ && GetWindowTextW(edit_) != textBefore_) SetFieldText(textBefore_);
  Redraw();
  Notify(CBN_CLOSEUP);
  // Follows CBN_CLOSEUP, and only when the choice differs from the one before opening.
  if (choose && changed && FindWindow(handle)) Notify(CBN_SELCHANGE);
}

// The flag spans the call because the field sends its notices while the text is being set.
void ComboBox::SetFieldText(const std::u16string& text) {
  changing_ = true;
  SetWindowTextW(edit_, text.c_str());
  changing_ = false;
  if (Input.Focus == edit_) SendMessage(edit_, EM_SETSEL, 0, -1);
}

// The chosen item's text goes into the field, where it is selected.
void ComboBox::ShowChosen() {
  // Without a chosen item the field keeps its text; who wants it empty must clear it.
  if (int index = Current(); edit_ && index >= 0) SetFieldText(ItemText(index));
  Redraw();
}

void ComboBox::FromList(WORD code) {
  if (code == LBN_SELCANCEL) return CloseUp(false);
  if (code == LBN_DBLCLK) return Notify(CBN_DBLCLK);
  if (code != LBN_SELCHANGE) return;
  // In an open list a click chooses and closes, while an item found by a letter is only reported
  // and the list stays open. The lines below also serve a letter typed at a closed list without a
  // field.
  if (dropped_) return searching_ ? Notify(CBN_SELCHANGE) : CloseUp(true);
  ShowChosen();  // a simple combo box
  Notify(CBN_SELENDOK);
  if (Alive()) Notify(CBN_SELCHANGE);
}

void ComboBox::FromEdit(WORD code) {
  switch (code) {
    case EN_SETFOCUS:
      if (std::exchange(focused_, true)) break;
      RedrawWithFrame();
      Notify(CBN_SETFOCUS);
      break;
    case EN_KILLFOCUS:
      // Going to the control itself or to its list isn't leaving: the control hands the focus back
      // to the field.
      if (Input.Focus == Self.Handle || Input.Focus == list_) break;
      focused_ = false;
      RedrawWithFrame();
      CloseUp(false);
      if (Alive()) Notify(CBN_KILLFOCUS);
      break;
    case EN_UPDATE:
      if (!changing_) Notify(CBN_EDITUPDATE);
      break;
    case EN_CHANGE:
      if (changing_) break;
      // Before the notice, so that the program already finds the matching item marked when it
      // asks.
      FollowTyping();
      Notify(CBN_EDITCHANGE);
      break;
  }
}

// Returns true when the key is used up; otherwise Handle passes it on to Control.
bool ComboBox::Key(UINT message, int key) {
  bool alt = message == WM_SYSKEYDOWN;
  if (key == VK_F4 || (alt && (key == VK_DOWN || key == VK_UP))) {
    if (dropped_)
      CloseUp(true);
    else
      DropDown();
    return true;
  }
  if (alt) return false;
  if (dropped_ && key == VK_TAB) {  // chooses, then goes its usual way, unless the choice has led elsewhere
    // The list is closed by the time the posted Tab arrives, so it takes its ordinary way. If a
    // handler has moved the focus, no Tab is posted, or it would lead on from the wrong window.
    const HWND focus = Input.Focus;
    CloseUp(true);
    if (Input.Focus == focus) PostMessage(focus, WM_KEYDOWN, VK_TAB, 0);
    return true;
  }
  if (dropped_ && (key == VK_RETURN || key == VK_ESCAPE)) {
    // What was typed counts more than the item that it only begins.
    if (typed_ && FindTyped(LB_FINDSTRINGEXACT) < 0) ToList(LB_SETCURSEL, static_cast<WPARAM>(-1));
    CloseUp(key == VK_RETURN);
    return true;
  }
  int count = static_cast<int>(ToList(LB_GETCOUNT)), index = Current();
  // The first step from a typed beginning leads to its item.
  const LRESULT begun = edit_ && typed_ && (key == VK_UP || key == VK_DOWN) ? FindTyped(LB_FINDSTRING) : -1;
  if (begun >= 0 && FindTyped(LB_FINDSTRINGEXACT) < 0) {
    typed_ = false;
    ToList(LB_SETCURSEL, static_cast<WPARAM>(-1));
    // Starts one beside the item so that the step below lands on it: for item 4, Down goes from 3
    // and Up from 5. The mark is cleared first, else an item already marked would end the key at
    // the comparison with Current.
    index = static_cast<int>(begun) + (key == VK_UP ? 1 : -1);
  }
  switch (key) {
    case VK_UP:
      --index;
      break;
    case VK_DOWN:
      ++index;
      break;
    case VK_PRIOR:
      index -= 8;
      break;
    case VK_NEXT:
      index += 8;
      break;
    case VK_HOME:
      // With the list closed, Home and End belong to the caret in the field.
      if (HasEdit() && !dropped_) return false;
      index = 0;
      break;
    case VK_END:
      if (HasEdit() && !dropped_) return false;
      index = count - 1;
      break;
    default:
      return false;
  }
  // Also keeps clamp from getting -1 as its upper bound.
  if (!count) return true;
  index = std::clamp(index, 0, count - 1);
  if (index == Current()) return true;
  ToList(LB_SETCURSEL, static_cast<WPARAM>(index));
  ShowChosen();
  // With the list closed each step is a finished choice; with it open, CBN_SELENDOK waits for
  // CloseUp.
  if (!dropped_) Notify(CBN_SELENDOK);
  if (Alive()) Notify(CBN_SELCHANGE);
  return true;
}

void ComboBox::Paint(HDC dc) {
  RECT area = Area(), field = FieldArea();
  FontScope font(dc, Font);
  UINT state = State() | (focused_ || HasFocus() ? lsFocused : lsNormal);
  if (Self.ExStyle & WS_EX_CLIENTEDGE)
    FillWith(dc, WM_CTLCOLOREDIT, area);
  else
    DrawFieldFrame(dc, area, state);
  COLORREF ink = Self.IsEnabled() ? Look().Text : Look().GrayText;
  if (!IsSimple()) {
    RECT button = area;
    button.left = field.right;
    DrawArrow(dc, button, dropped_ ? arUp : arDown, ink);
  }
  if (HasEdit()) return;
  int index = Current();
  if (IsOwnerDrawn() && Self.Parent) {
    UINT itemState = ODS_COMBOBOXEDIT | (Self.IsEnabled() ? 0 : ODS_DISABLED);
    LRESULT data = ToList(LB_GETITEMDATA, static_cast<WPARAM>(index));
    DRAWITEMSTRUCT draw{
        ODT_COMBOBOX, static_cast<UINT>(Self.Id),  static_cast<UINT>(index), ODA_DRAWENTIRE, itemState, Self.Handle, dc,
        field,        static_cast<uintptr_t>(data)};
    // The clip keeps the parent's drawing off the button and the frame, and RestoreDC takes back
    // whatever it changed in the DC.
    int saved = SaveDC(dc);
    IntersectClipRect(dc, field.left, field.top, field.right, field.bottom);
    CallWith(*Self.Parent, WM_DRAWITEM, static_cast<WPARAM>(Self.Id), &draw);
    RestoreDC(dc, saved);
    return;
  }
  std::u16string text = ItemText(index);
  field.left += LookPixels(5);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, ink);
  DrawTextW(dc, text.c_str(), static_cast<int>(text.size()), &field,
            DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

LRESULT ComboBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  // Messages to the list that differ only in their number.
  static constexpr struct {
    UINT combo, list;
  } forwarded[] = {{CB_DELETESTRING, LB_DELETESTRING},   {CB_GETCOUNT, LB_GETCOUNT},
                   {CB_GETCURSEL, LB_GETCURSEL},         {CB_GETLBTEXT, LB_GETTEXT},
                   {CB_GETLBTEXTLEN, LB_GETTEXTLEN},     {CB_ADDSTRING, LB_ADDSTRING},
                   {CB_INSERTSTRING, LB_INSERTSTRING},   {CB_FINDSTRING, LB_FINDSTRING},
                   {CB_GETITEMDATA, LB_GETITEMDATA},     {CB_SETITEMDATA, LB_SETITEMDATA},
                   {CB_GETITEMHEIGHT, LB_GETITEMHEIGHT}, {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
                   {CB_SETITEMHEIGHT, LB_SETITEMHEIGHT}};
  for (const auto& pair : forwarded)
    if (pair.combo == message) {
      LRESULT result = ToList(pair.list, wParam, lParam);
      // Either may concern the item shown in the field.
      if (message == CB_DELETESTRING || message == CB_SETITEMDATA) Redraw();
      return result;
    }
  bool fromList = reinterpret_cast<HWND>(lParam) == list_;
  switch (message) {
    case WM_CREATE:
      MakeChildren();
      return 0;
    case WM_SIZE:
      PlaceChildren();
      break;
    case WM_DESTROY:
      grab_.reset();
      dropped_ = false;
      // A popup is no child and isn't destroyed along with the children.
      if (!IsSimple()) DestroyWindow(list_);
      break;
    case WM_SETFONT:
      for (HWND child : {edit_, list_}) SendMessage(child, message, wParam, lParam);
      // Control takes the font before PlaceChildren runs, because the field's height in a simple
      // box comes from LineHeight.
      Control::Handle(message, wParam, lParam);
      PlaceChildren();
      return 0;
    case WM_ENABLE:
      if (edit_) EnableWindow(edit_, wParam);
      break;
    case WM_SETREDRAW:
      ToList(message, wParam);
      break;
    case WM_GETDLGCODE:
      // In a dialog, Return and Escape would go to its default and cancel buttons. An open list
      // asks for all keys, so that Key gets them.
      return DLGC_WANTARROWS | DLGC_WANTCHARS | (dropped_ ? DLGC_WANTALLKEYS : 0);
    case WM_SETTEXT:
      if (!edit_) return CB_ERR;
      changing_ = true;
      SendMessage(edit_, message, wParam, lParam);
      // Text from the program isn't typed: it won't be completed, and textBefore_ takes it over so
      // that a cancel doesn't bring back older text.
      changing_ = typed_ = false;
      textBefore_ = GetWindowTextW(edit_);
      return true;
    case WM_GETTEXTLENGTH:
      return edit_ ? SendMessage(edit_, message, 0, 0) : static_cast<LRESULT>(ItemText(Current()).size());
    case WM_GETTEXT: {
      if (edit_) return SendMessage(edit_, message, wParam, lParam);
      // Without a field the chosen item is the text. It is copied to the window's own, from which
      // Control then answers.
      Self.Text = ItemText(Current());
      break;
    }
    case WM_SETFOCUS:
      // The notice to the parent comes from the field's EN_SETFOCUS, so none is sent here.
      // WM_KILLFOCUS likewise leaves it to EN_KILLFOCUS.
      if (edit_) return SetFocus(edit_), 0;
      Control::Handle(message, wParam, lParam);
      if (!std::exchange(focused_, true)) Notify(CBN_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      if (edit_) return 0;
      focused_ = false;
      CloseUp(false);
      if (!Alive()) return 0;
      Control::Handle(message, wParam, lParam);
      Notify(CBN_KILLFOCUS);
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      SetFocus(edit_ ? edit_ : Self.Handle);
      if (Alive()) {
        if (dropped_)
          CloseUp(false);
        else
          DropDown();
      }
      return 0;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      if (Key(message, static_cast<int>(wParam))) return 0;
      break;
    case WM_CHAR: {
      if (edit_) break;
      int before = Current();
      // Makes FromList leave an open list open while letters look for an item.
      searching_ = true;
      ToList(WM_CHAR, wParam, lParam);  // tells by LBN_SELCHANGE
      searching_ = false;
      if (Current() != before) Redraw();
      return 0;
    }
    case WM_MOUSEWHEEL:
      if (dropped_) return ToList(message, wParam, lParam);
      break;
    case WM_COMMAND:
      if (fromList)
        FromList(HIWORD(wParam));
      else
        FromEdit(HIWORD(wParam));
      return 0;
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORSTATIC:
      if (Self.Parent) return Call(*Self.Parent, message, wParam, lParam);
      break;
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
    case WM_DELETEITEM:
    case WM_COMPAREITEM:  // of the list
      if (Self.Parent) return Call(*Self.Parent, message, wParam, lParam);
      break;
    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO:
      return edit_ ? SendMessage(edit_, message, wParam, lParam) : 0;

    case CB_RESETCONTENT:
      ToList(LB_RESETCONTENT);
      if (edit_) SetFieldText(u"");  // which nobody has typed
      Redraw();
      return 0;
    case CB_SETCURSEL:
      ToList(LB_SETCURSEL, wParam);
      // ShowChosen leaves the field alone when nothing is chosen, so -1 has to empty it here.
      if (Current() < 0 && edit_) SetWindowTextW(edit_, u"");
      ShowChosen();
      return Current();
    case CB_SELECTSTRING: {
      LRESULT found = ToList(LB_SELECTSTRING, wParam, lParam);
      if (found >= 0) ShowChosen();
      return found;
    }
    case CB_LIMITTEXT:
      return edit_ ? SendMessage(edit_, EM_LIMITTEXT, wParam, 0) : 0;
    case CB_GETEDITSEL:
      return edit_ ? SendMessage(edit_, EM_GETSEL, wParam, lParam) : CB_ERR;
    case CB_SETEDITSEL:
      if (!edit_) return CB_ERR;
      // The two words are read as signed: 0 and 0xFFFF become 0 and -1, which selects everything.
      return SendMessage(edit_, EM_SETSEL, static_cast<WPARAM>(GET_X_LPARAM(lParam)), GET_Y_LPARAM(lParam));
    case CB_SHOWDROPDOWN:
      if (wParam)
        DropDown();
      else
        CloseUp(false);
      return true;
    case CB_GETDROPPEDSTATE:
      return dropped_;
    case CB_SETDROPPEDWIDTH:
      dropWidth_ = static_cast<int>(wParam);
      return dropWidth_;
    case CB_SETMINVISIBLE:
      minVisible_ = static_cast<int>(wParam);
      return true;
    case CB_GETCOMBOBOXINFO: {
      auto* info = reinterpret_cast<COMBOBOXINFO*>(lParam);
      RECT field = FieldArea(), button = Area();
      button.left = field.right;
      *info = {field, button, Self.Handle, edit_, list_};
      return true;
    }
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

// The rest of the code here is in an unnamed namespace, so this is the way in. The EDIT and list
// classes must be registered too before a combo box is created, as MakeChildren makes windows of
// them.
void RegisterComboBox() {
  RegisterClassFor(u"COMBOBOX", ControlProcedure<ComboBox>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
