#include "ui/framework/controls/ListBox.h"

#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "platform/Controls.h"
#include "ui/framework/App.h"

namespace {
constexpr TItemMessages messages{LB_ADDSTRING, LB_INSERTSTRING,  LB_DELETESTRING, LB_RESETCONTENT, LB_GETCOUNT,
                                 LB_GETTEXT,   LB_GETTEXTLEN,    LB_GETITEMDATA,  LB_SETITEMDATA,  LB_GETCURSEL,
                                 LB_SETCURSEL, LB_GETITEMHEIGHT, LB_SETITEMHEIGHT};
}

const TClassInfo& TListBox::Published() {
  static const TClassInfo info =
      Describe<This>("TListBox", TItemControl::Published(),
                     {Property("Style", &This::SetStyle, {"lbStandard", "lbOwnerDrawFixed", "lbOwnerDrawVariable"}),
                      Property("MultiSelect", &This::SetMultiSelect), Property("Columns", &This::SetColumns)});
  return info;
}

TListBox::TListBox(TComponent* owner) : TItemControl(owner, messages) {
  SetSize(ScaleFrom96Dpi(121), ScaleFrom96Dpi(97));
}

LRESULT TListBox::Send(UINT message, int wParam, LPARAM lParam) {
  return SendMessage(GetHandle(), message, static_cast<WPARAM>(wParam), lParam);
}

void TListBox::SetStyle(TListBoxStyle value) {
  if (value == style_) return;
  style_ = value;
  RecreateWnd();
}

void TListBox::SetMultiSelect(bool value) {
  if (value == multiSelect_) return;
  multiSelect_ = value;
  RecreateWnd();
}

void TListBox::SetExtendedSelect(bool value) {
  if (std::exchange(extendedSelect_, value) != value) RecreateWnd();
}

void TListBox::SetColumns(int value) {
  if (value == columns_) return;
  const bool sameStyle = value && columns_;
  columns_ = value;
  if (sameStyle)
    UpdateColumnWidth();
  else
    RecreateWnd();
}

void TListBox::UpdateColumnWidth() {
  if (columns_ > 0 && HandleAllocated() && GetWidth() > 4) Send(LB_SETCOLUMNWIDTH, (GetWidth() - 4) / columns_);
}

void TListBox::SetItemIndex(int index) {
  if (!HandleAllocated() || !multiSelect_) return TItemControl::SetItemIndex(index);
  if (index == GetItemIndex() && (index < 0 || GetSelCount())) return;
  Send(LB_SETSEL, false, -1);
  if (index < 0) return;
  Send(LB_SETSEL, true, index);
  SetTopIndex(CalcTopIndexToShow(index));
}

int TListBox::GetSelCount() { return multiSelect_ ? static_cast<int>(Send(LB_GETSELCOUNT)) : GetItemIndex() >= 0; }
bool TListBox::GetSelected(int index) { return Send(LB_GETSEL, index) > 0; }
void TListBox::SetSelected(int index, bool value) { Send(LB_SETSEL, value, index); }
void TListBox::SelectAll() { Send(LB_SETSEL, true, -1); }
int TListBox::GetTopIndex() { return static_cast<int>(Send(LB_GETTOPINDEX)); }
void TListBox::SetTopIndex(int index) {
  if (index != GetTopIndex()) Send(LB_SETTOPINDEX, index);
}
int TListBox::VisibleRows() { return std::max(1, GetClientHeight() / std::max(1, GetItemHeight())); }

int TListBox::CalcTopIndexToShow(int index) { return std::clamp(GetTopIndex(), index - VisibleRows() + 1, index); }

RECT TListBox::GetItemRect(int index) {
  RECT rect;
  const int count = Items.Count();
  if (index == 0 || index < count) {
    Send(LB_GETITEMRECT, index, reinterpret_cast<LPARAM>(&rect));
  } else if (index == count) {
    Send(LB_GETITEMRECT, index - 1, reinterpret_cast<LPARAM>(&rect));
    OffsetRect(&rect, 0, rect.bottom - rect.top);
  }
  return rect;
}

int TListBox::ItemAtPos(POINT point) {
  const RECT client = GetClientRect();
  if (!PtInRect(&client, point)) return -1;
  for (int i = GetTopIndex(); i < Items.Count(); ++i) {
    const RECT rect = GetItemRect(i);
    if (PtInRect(&rect, point)) return i;
    if (!columns_ && rect.top > client.bottom) break;
  }
  return -1;
}

void TListBox::CreateParams(TCreateParams& params) {
  TItemControl::CreateParams(params);
  params.ClassName = u"LISTBOX";
  params.Style |= WS_VSCROLL | WS_HSCROLL | LBS_NOTIFY | LBS_HASSTRINGS;
  if (style_) params.Style |= style_ == lbOwnerDrawFixed ? LBS_OWNERDRAWFIXED : LBS_OWNERDRAWVARIABLE;
  if (GetSorted()) params.Style |= LBS_SORT;
  if (multiSelect_) params.Style |= extendedSelect_ ? LBS_EXTENDEDSEL : LBS_MULTIPLESEL;
  if (columns_) params.Style |= LBS_MULTICOLUMN;
  params.ExStyle |= WS_EX_CLIENTEDGE;
}

void TListBox::CreateWnd() {
  TItemControl::CreateWnd();
  UpdateColumnWidth();
  if (const int current = GetItemIndex(); keptSelection_.size() > 1) {
    for (const int index : keptSelection_) SetSelected(index, true);
    if (current >= 0) SetSelected(current, true);
  }
  keptSelection_.clear();
  if (keptTop_) SetTopIndex(std::exchange(keptTop_, 0));
}

void TListBox::DestroyWnd() {
  for (int i = 0; i < Items.Count(); ++i) {
    if (GetSelected(i)) keptSelection_.push_back(i);
  }
  keptTop_ = GetTopIndex();
  TItemControl::DestroyWnd();
}

void TListBox::UpdateHint(POINT mouse) {
  const int index = ItemAtPos(mouse);
  Canvas.Font = Font;
  std::u16string text = index < 0 ? u"" : Items.GetW(index);
  if (index >= 0 && Canvas.TextWidthW(text) + ScaleFrom96Dpi(6) <= GetClientWidth()) text.clear();
  const std::string hint = WideToUtf8(text);
  if (hint == Hint) return;
  Hint = hint;
  App->CancelHint();
}

// A list decides for itself when a press starts a drag: first it selects.
void TListBox::WndProc(TWndMessage& message) {
  if (!DragStart || message.Msg != WM_LBUTTONDOWN) return TItemControl::WndProc(message);
  StateFlags |= stLeftButtonDown;
  Dispatch(message);
}

void TListBox::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_COMMAND:
      if (HIWORD(message.WParam) == LBN_SELCHANGE) {
        TControlWatch watch(this);
        NotifyChanged();
        if (!watch.Gone()) Click();
      } else if (HIWORD(message.WParam) == LBN_DBLCLK) {
        DblClick();
      }
      return;
    case CN_KEYDOWN:
      if (SelectAllKey && message.Key() == 'A' && ShiftStateFromKeyData(message.LParam) == ssCtrl) {
        if (Items.Count()) {
          SelectAll();
          Click();
        }
        message.Result = 1;
        return;
      }
      if (EnterIsDblClick && message.Key() == VK_RETURN && GetItemIndex() >= 0) {
        message.Result = 1;
        return DblClick();
      }
      break;
    case WM_SIZE:
      TItemControl::Dispatch(message);
      return UpdateColumnWidth();
    case WM_MOUSEMOVE:
      if (ShowClippedHints) UpdateHint(message.Point());
      break;
    case WM_LBUTTONDOWN:
      IndexBeforeClick = GetItemIndex();
      // Several selected items are dragged as they are.
      if (DragStart && multiSelect_ && (!IsKeyDown(VK_SHIFT) || IsKeyDown(VK_CONTROL))) {
        const int index = ItemAtPos(message.Point());
        if (index >= 0 && GetSelected(index)) return BeginDrag(false);
      }
      if (DragStart) {
        TControlWatch watch(this);
        HandleDefault(message);
        if (!watch.Gone() && (!multiSelect_ || (!IsKeyDown(VK_SHIFT) && !IsKeyDown(VK_CONTROL)))) BeginDrag(false);
        return;
      }
      break;
  }
  TItemControl::Dispatch(message);
}
