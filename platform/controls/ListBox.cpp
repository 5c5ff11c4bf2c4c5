// The LISTBOX control, and the drop-down list of combo boxes.
#include <algorithm>

#include "platform/MousePresses.h"
#include "platform/Nls.h"
#include "platform/controls/ComboParts.h"
#include "platform/controls/Control.h"
#include "platform/user/Input.h"

namespace {

constexpr uintptr_t scrollTimer = 1;
constexpr LCID userLocale = 0x0400;

// One class serves both the plain list and the list of a combo box; combo_ tells them apart.
// Messages enter through Handle, which changes items_, current_ and top_ by way of the methods
// below. The rule for all of them: SetCaretItem moves and shows the current row without telling
// anyone, Select also sets the selection, and Tell reports to the listener. Calls to the listener
// can run foreign code, so what follows them checks that the window is still there where it
// matters.
class ListBox : public Control {
 public:
  explicit ListBox(Window& window) : Control(window) {}
  ~ListBox() override = default;
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  void Paint(HDC dc) override;
  void TextChanged() override { UpdateScrollBars(); }

 private:
  struct Item {
    std::u16string text;
    uintptr_t data = 0;
    // Counts only in lists with several selected; the others go by current_.
    bool selected = false;
    int height = 0;  // of lists with rows of different height
  };

  // Owner-drawn lists without LBS_HASSTRINGS keep just a number per item, in data, and their text
  // stays empty.
  bool HasStrings() const { return Self.Style & LBS_HASSTRINGS || !IsOwnerDrawn(); }
  bool IsOwnerDrawn() const { return Self.Style & (LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE); }
  bool IsVariable() const { return Self.Style & LBS_OWNERDRAWVARIABLE; }
  bool IsMultiple() const { return Self.Style & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
  bool IsExtended() const { return Self.Style & LBS_EXTENDEDSEL; }
  bool HasColumns() const { return Self.Style & LBS_MULTICOLUMN; }
  // A combo's list that has a parent is not a popup: it handles the mouse like a plain list but
  // still reports to the combo.
  bool Drops() const { return combo_ && !Self.Parent; }
  int Count() const { return static_cast<int>(items_.size()); }
  bool IsItem(int index) const { return index >= 0 && index < Count(); }

  int RowHeight(int index) const { return IsVariable() && IsItem(index) ? items_[index].height : rowHeight_; }
  // Whole rows only, and at least 1, as it is used as a divisor: a height of 100 with rows of 16
  // gives 6.
  int RowsInColumn() const { return std::max(1, Size().height() / std::max(1, rowHeight_)); }
  // Half the width serves until LB_SETCOLUMNWIDTH sets a positive one.
  int ColumnWidth() const { return columnWidth_ > 0 ? columnWidth_ : std::max(1, Size().width() / 2); }
  int VisibleRows() const;  // whole ones, from the first shown
  QRect ItemRect(int index) const;
  int ItemAt(QPoint point, bool nearest) const;

  // Can be null, so callers test it before they send anything.
  Window* Listener() const { return combo_ ? FindWindow(combo_) : Self.Parent; }
  void Tell(WORD code);
  UINT ListenerId() const;
  int Measure(int index);

  int Add(LPARAM value, int at);
  void Remove(int index);
  int Find(std::u16string_view text, int after, bool whole) const;
  void Select(int index, bool tell);
  void SelectRange(int from, int to);
  void SetCaretItem(int index);
  void SetTop(int index);
  void ShowItem(int index);
  void UpdateScrollBars();
  void Press(QPoint point);
  void PressOutside(QPoint point);
  void DragTo(QPoint point);
  void Release(QPoint point);
  bool Key(int key);
  void Type(WCHAR character);
  void Scroll(int code);

  std::vector<Item> items_;
  int rowHeight_ = 0;
  int columnWidth_ = 0;
  // First item shown. With columns, SetTop rounds it down to the first item of a column.
  int top_ = 0;
  int current_ = -1;  // selected, or with the focus in lists with several selected
  // The end of a range that stays put while Shift or the mouse moves the other; -1 until an item
  // is chosen.
  int anchor_ = -1;
  // wantsBar_ remembers WS_VSCROLL from creation, as the style bit itself is cleared. ownHeight_
  // says that LB_SETITEMHEIGHT fixed the row height, which then isn't measured again.
  bool wantsBar_ = false, ownHeight_ = false;
  bool pressed_ = false, changedByMouse_ = false;
  HWND combo_ = nullptr;
  // The run of letters being typed, and the run before the last pause, which shows whether a word
  // is typed again.
  std::u16string typed_, typedBefore_;
  DWORD typedTime_ = 0;
  int found_ = -1;  // by what was typed
};

UINT ListBox::ListenerId() const {
  if (!combo_) return static_cast<UINT>(Self.Id);
  Window* combo = FindWindow(combo_);
  return combo ? static_cast<UINT>(combo->Id) : 0;
}

// A combo box hears every code; a parent hears them only if the list has LBS_NOTIFY.
void ListBox::Tell(WORD code) {
  if (combo_)
    SendMessage(combo_, WM_COMMAND, MAKEWPARAM(static_cast<int>(ListenerId()), code),
                reinterpret_cast<LPARAM>(Self.Handle));
  else if (Self.Style & LBS_NOTIFY)
    Notify(code);
}

// Asks the listener for a height in owner-drawn lists, offering a default it may overwrite. An
// index of -1 asks for the height shared by all rows; it is no item, so its data goes out as 0.
int ListBox::Measure(int index) {
  Window* listener = Listener();
  if (!IsOwnerDrawn() || !listener) return LineHeight() + LookPixels(6);
  MEASUREITEMSTRUCT measure{combo_ ? ODT_COMBOBOX : ODT_LISTBOX,
                            ListenerId(),
                            static_cast<UINT>(index),
                            0,
                            static_cast<UINT>(LineHeight() + LookPixels(4)),
                            IsItem(index) ? items_[index].data : 0};
  CallWith(*listener, WM_MEASUREITEM, ListenerId(), &measure);
  // A reply of 0 or less becomes 1, so rows always take some room.
  return std::max(1, static_cast<int>(measure.itemHeight));
}

// Example with heights 20, 30 and 40 in a window of 60: 20 + 30 fits, 90 doesn't, so 2. A first
// row taller than the window still counts as 1.
int ListBox::VisibleRows() const {
  if (!IsVariable()) return std::max(1, Size().height() / std::max(1, rowHeight_));
  int rows = 0, height = 0;
  while (top_ + rows < Count() && height + items_[top_ + rows].height <= Size().height())
    height += items_[top_ + rows++].height;
  return std::max(1, rows);
}

// Gives the place relative to top_, also for items above or left of what is shown, which then have
// negative coordinates.
QRect ListBox::ItemRect(int index) const {
  if (HasColumns()) {
    int rows = RowsInColumn(), place = index - top_;
    // Rounds down for negative places too, which plain division wouldn't. With 4 rows, place -1
    // gives column -1 and row 3, the bottom of the column to the left.
    int column = place >= 0 ? place / rows : -((rows - 1 - place) / rows);
    return QRect(column * ColumnWidth(), (place - column * rows) * rowHeight_, ColumnWidth(), rowHeight_);
  }
  int y = 0;
  if (IsVariable()) {
    // At most one of these loops runs: the first adds the heights from top_ down to the item, the
    // second subtracts those from the item up to top_.
    for (int i = top_; i < index && i < Count(); ++i) y += items_[i].height;
    for (int i = index; i < top_; ++i) y -= items_[i].height;
  } else {
    y = (index - top_) * rowHeight_;
  }
  return QRect(0, y, Size().width(), RowHeight(index));
}

// With nearest, a point off the rows still yields an item, which lets a drag outside the window
// scroll; without it, such a point gives -1.
int ListBox::ItemAt(QPoint point, bool nearest) const {
  if (HasColumns() && point.x() >= 0) {
    int row = std::clamp(point.y() / std::max(1, rowHeight_), 0, RowsInColumn() - 1);
    // With 5 rows, columns 100 wide and top_ at 0, a point at x 230 in row 2 is item 2 * 5 + 2 =
    // 12.
    int index = top_ + point.x() / ColumnWidth() * RowsInColumn() + row;
    return index < Count() ? index : nearest ? Count() - 1 : -1;
  }
  // The row before the first shown, so that a drag above the window scrolls up a row at a time.
  if (point.y() < 0) return nearest ? std::max(0, top_ - 1) : -1;
  for (int index = top_; index < Count(); ++index) {
    QRect rect = ItemRect(index);
    if (point.y() < rect.y() + rect.height()) return index;
    if (rect.y() > Size().height()) break;
  }
  if (!nearest) return -1;
  // The first row that isn't wholly in sight, so a drag far below scrolls on. An empty list gives
  // -1.
  return std::min(Count() - 1, top_ + VisibleRows());
}

// Must run after a change of the size, the font or the number of items. It measures the row height
// first, because the ranges below depend on it.
void ListBox::UpdateScrollBars() {
  if (!ownHeight_ && !IsVariable()) rowHeight_ = Measure(-1);
  if (HasColumns()) {
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
    // Counted in columns, not items: 23 items in 5 rows make 5 columns, so the range ends at 4.
    info.nMax = std::max(0, (Count() + RowsInColumn() - 1) / RowsInColumn() - 1);
    info.nPage = static_cast<UINT>(std::max(1, Size().width() / ColumnWidth()));
    info.nPos = top_ / RowsInColumn();
    SetScrollInfo(Self.Handle, SB_HORZ, &info, true);
  } else if (wantsBar_) {
    int rows = VisibleRows();
    SCROLLINFO info;
    info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS;
    info.nMax = std::max(0, Count() - 1);
    info.nPage = static_cast<UINT>(Count() ? std::min(rows, Count()) : 1);
    info.nPos = top_;
    SetScrollInfo(Self.Handle, SB_VERT, &info, true);
  }
}

void ListBox::SetTop(int index) {
  // Keeps the last page full: 20 items with 8 visible can't scroll beyond 12. Columns may scroll
  // until the last one comes first.
  int last = HasColumns() ? Count() - 1 : Count() - VisibleRows();
  if (IsVariable()) {  // as far as the last row is whole
    last = Count() - 1;
    // Walks back from the end while rows fit. Heights 10, 20, 30 and 40 in 80: 40 + 30 fits, 20
    // more doesn't, so the last top is item 2.
    for (int height = last >= 0 ? items_[last].height : 0;
         last > 0 && height + items_[last - 1].height <= Size().height();)
      height += items_[--last].height;
  }
  index = std::clamp(index, 0, std::max(0, last));
  if (HasColumns()) index -= index % RowsInColumn();
  // Nothing is redrawn when the place stays the same, so callers that changed the items call
  // Redraw themselves.
  if (index == top_) return;
  top_ = index;
  if (HasColumns())
    SetScrollPos(Self.Handle, SB_HORZ, top_ / RowsInColumn(), true);
  else if (wantsBar_)
    SetScrollPos(Self.Handle, SB_VERT, top_, true);
  Redraw();
}

void ListBox::ShowItem(int index) {
  if (!IsItem(index)) return;
  if (index < top_) return SetTop(index);
  if (HasColumns()) {
    int columns = std::max(1, Size().width() / ColumnWidth()), rows = RowsInColumn();
    // With 3 columns of 5 rows shown from 0, item 17 lies in column 3, so the top becomes (3 - 3 +
    // 1) * 5 = 5 and its column is the last in sight.
    if (index >= top_ + columns * rows) SetTop((index / rows - columns + 1) * rows);
    return;
  }
  // Rows of different height scroll one by one until the item fits. Equal rows jump: item 12 with
  // 5 visible puts 8 on top.
  while (top_ < index && ItemRect(index).y() + RowHeight(index) > Size().height()) {
    int before = top_;
    SetTop(IsVariable() ? top_ + 1 : index - VisibleRows() + 1);
    // SetTop may refuse to go further; without this the loop wouldn't end.
    if (top_ == before) break;
  }
}

int ListBox::Add(LPARAM value, int at) {
  Item item;
  if (HasStrings())
    item.text = reinterpret_cast<const WCHAR*>(value);
  else
    item.data = static_cast<uintptr_t>(value);
  // Only a negative place is sorted. LB_INSERTSTRING passes a real one, which holds even in lists
  // with LBS_SORT.
  if (at < 0 && Self.Style & LBS_SORT) {
    auto before = [&](const Item& a, const Item& b) {
      if (HasStrings()) return CompareStringW(userLocale, NORM_IGNORECASE, a.text, b.text) == CSTR_LESS_THAN;
      COMPAREITEMSTRUCT compare{ODT_LISTBOX, ListenerId(), Self.Handle, 0, a.data, 0, b.data, userLocale};
      Window* listener = Listener();
      return listener && static_cast<int>(CallWith(*listener, WM_COMPAREITEM, ListenerId(), &compare)) < 0;
    };
    // An item equal to others goes behind them. The search relies on the items being in order
    // already.
    at = static_cast<int>(std::upper_bound(items_.begin(), items_.end(), item, before) - items_.begin());
  }
  if (at < 0 || at > Count()) at = Count();
  items_.insert(items_.begin() + at, std::move(item));
  // Only after the insertion, as Measure reads the item's data from the list.
  if (IsVariable()) items_[at].height = Measure(at);
  // The current item moves down with its row: inserting at 2 turns a current_ of 2 into 3.
  if (current_ >= at) ++current_;
  // While redrawing is off, the bars wait for WM_SETREDRAW to turn it on, which spares the work
  // for each item of a long fill.
  if (!Self.RedrawLocked) UpdateScrollBars();
  Redraw();
  return at;
}

// The index must be valid. Scroll bars and drawing are left to the caller, so that many items can
// go in a row.
void ListBox::Remove(int index) {
  // Taken out before the listener hears of it, so a listener that looks at the list no longer
  // finds the item there.
  Item gone = std::move(items_[index]);
  items_.erase(items_.begin() + index);
  if (current_ == index) current_ = -1;
  if (current_ > index) --current_;
  if (Window* listener = Listener(); listener && IsOwnerDrawn() && gone.data) {
    DELETEITEMSTRUCT removed{combo_ ? ODT_COMBOBOX : ODT_LISTBOX, ListenerId(), static_cast<UINT>(index), Self.Handle,
                             gone.data};
    CallWith(*listener, WM_DELETEITEM, ListenerId(), &removed);
  }
}

// Searches the items behind after, wraps round and tries after itself last: with 5 items and after
// at 3, the order is 4, 0, 1, 2, 3. Case is ignored.
int ListBox::Find(std::u16string_view text, int after, bool whole) const {
  for (int step = 1; step <= Count(); ++step) {
    int index = (std::max(after, -1) + step) % Count();
    std::u16string_view item = items_[index].text;
    // Equal lengths turn the comparison of beginnings below into one of whole texts.
    if (whole ? item.size() != text.size() : item.size() < text.size()) continue;
    if (CompareStringW(userLocale, NORM_IGNORECASE, item.substr(0, text.size()), text) == CSTR_EQUAL) return index;
  }
  return -1;
}

void ListBox::SetCaretItem(int index) {
  current_ = index;
  ShowItem(index);
  Redraw();
}

// An index that is no item clears the selection. In lists with several selected, all others are
// dropped and the anchor moves here.
void ListBox::Select(int index, bool tell) {
  if (!IsItem(index)) index = -1;
  if (IsMultiple()) {
    for (Item& item : items_) item.selected = false;
    if (index >= 0) items_[index].selected = true;
    anchor_ = index;
  }
  bool changed = current_ != index;
  SetCaretItem(index);
  // With several selected, other items may have lost their mark although current_ stayed, so it is
  // told regardless.
  if (tell && (changed || IsMultiple())) Tell(LBN_SELCHANGE);
}

// Either order works: from 7 to 3 marks 3 to 7, unmarks the rest and leaves the caret on 3. The
// anchor isn't touched, so the next range can start there again.
void ListBox::SelectRange(int from, int to) {
  for (int i = 0; i < Count(); ++i) items_[i].selected = i >= std::min(from, to) && i <= std::max(from, to);
  SetCaretItem(to);
}

// It closes the list, and goes on to what it was on, unless that is the combo box, which would open it again.
void ListBox::PressOutside(QPoint point) {
  RECT combo{};
  GetWindowRect(combo_, &combo);
  QPoint screen = point + Self.ClientOrigin();
  if (!ToQRect(combo).contains(screen) && !Self.Bounds.contains(screen)) RepeatLastPress();
  Tell(LBN_SELCANCEL);
}

void ListBox::Press(QPoint point) {
  if (Drops()) {
    if (!QRect(QPoint(), Size()).contains(point)) {
      // The scroll bar lies outside the client area, so the point is turned into window
      // coordinates to compare with it.
      QPoint inWindow = point + Self.Client.topLeft();
      QRect bar = ScrollBarArea(Self, SB_VERT);
      if (bar.contains(inWindow)) {
        TrackScrollBar(Self, SB_VERT, point + Self.ClientOrigin());
        // Tracking can end with the list destroyed or hidden; only one still in use takes the
        // mouse again, to notice presses outside.
        if (Alive() && Self.IsVisible()) SetCapture(Self.Handle);
        return;
      }
      return PressOutside(point);
    }
    pressed_ = true;
    // Just moves the current row; the choice is made on release.
    return DragTo(point);
  }
  HWND handle = Self.Handle;
  if (!HasFocus()) SetFocus(handle);
  // SetFocus runs handlers of other windows, which may destroy this one.
  if (!Alive()) return;
  int index = ItemAt(point, false);
  pressed_ = changedByMouse_ = true;
  SetCapture(handle);
  // Lets a drag go on scrolling while the mouse rests outside the window and sends no moves.
  SetTimer(handle, scrollTimer, 50, nullptr);
  if (index < 0) return;
  bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
  // Extends from the anchor, or starts at the pressed item if there is none.
  if (IsExtended() && shift) return SelectRange(anchor_ < 0 ? index : anchor_, index);
  if (IsMultiple() && (control || !IsExtended())) {
    items_[index].selected = !items_[index].selected;
    anchor_ = index;
    return SetCaretItem(index);
  }
  // Not told yet: Release sends one LBN_SELCHANGE for the whole press and drag.
  Select(index, false);
}

void ListBox::DragTo(QPoint point) {
  if (Drops()) {
    // Without a button down, the row under the mouse is followed only inside the list; with it,
    // the nearest row is taken, which scrolls.
    int index = ItemAt(point, pressed_);
    bool inside = QRect(QPoint(), Size()).contains(point);
    if (index >= 0 && (inside || pressed_) && index != current_) SetCaretItem(index);
    return;
  }
  if (!pressed_ || !Count()) return;
  int index = ItemAt(point, true);
  if (index == current_ || index < 0) return;
  // Lists with LBS_MULTIPLESEL alone ignore drags, since each press there toggles one item.
  if (IsExtended())
    SelectRange(anchor_ < 0 ? index : anchor_, index);
  else if (!IsMultiple())
    Select(index, false);
}

void ListBox::Release(QPoint point) {
  // Read and cleared first, because ReleaseCapture leads to WM_CAPTURECHANGED, which clears
  // pressed_ as well.
  bool wasPressed = std::exchange(pressed_, false);
  if (Drops()) {
    // The release of the press that opened the list chooses nothing.
    if (wasPressed && QRect(QPoint(), Size()).contains(point)) Tell(LBN_SELCHANGE);
    return;
  }
  if (!wasPressed) return;
  if (GetCapture() == Self.Handle) ReleaseCapture();
  if (std::exchange(changedByMouse_, false) && Alive()) Tell(LBN_SELCHANGE);
}

// Returns false for keys it has no use for, which Handle then passes on to Control.
bool ListBox::Key(int key) {
  if (!Count()) return false;
  // A page is one row short of what is visible, so a row of the old page stays in sight.
  int index = std::max(0, current_), page = std::max(1, VisibleRows() - 1);
  switch (key) {
    case VK_UP:
      index = current_ - 1;
      break;
    case VK_DOWN:
      // Counts from current_ itself, so with nothing current (-1) it arrives at item 0, not 1.
      index = current_ + 1;
      break;
    case VK_LEFT:
      index -= HasColumns() ? RowsInColumn() : 1;
      break;
    case VK_RIGHT:
      index += HasColumns() ? RowsInColumn() : 1;
      break;
    case VK_PRIOR:
      index -= page;
      break;
    case VK_NEXT:
      index += page;
      break;
    case VK_HOME:
      index = 0;
      break;
    case VK_END:
      index = Count() - 1;
      break;
    case VK_SPACE:
      if (!IsMultiple() || !IsItem(current_)) return false;
      items_[current_].selected = !items_[current_].selected;
      anchor_ = current_;
      Redraw();
      Tell(LBN_SELCHANGE);
      return true;
    default:
      return false;
  }
  index = std::clamp(index, 0, Count() - 1);
  bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
  if (IsExtended() && shift) {
    SelectRange(anchor_ < 0 ? index : anchor_, index);
    Tell(LBN_SELCHANGE);
  } else if (IsMultiple() && (control || !IsExtended())) {
    SetCaretItem(index);
  } else {
    Select(index, true);
  }
  return true;
}

// Letters typed quickly one after the other look for the first item that starts with them. Typed again, they look for
// the next one; so does one letter again and again.
void ListBox::Type(WCHAR character) {
  if (character < ' ' || !HasStrings()) return;
  DWORD now = static_cast<DWORD>(GetMessageTime());
  if (now - typedTime_ > 1000) typedBefore_ = std::exchange(typed_, {});
  if (character == ' ' && typed_.empty()) return;
  typedTime_ = now;
  typed_ += character;
  const bool same = typed_.size() > 1 && typed_.find_first_not_of(character) == std::u16string::npos;
  const bool again = current_ == found_ && typedBefore_.starts_with(typed_);
  int before = again ? current_ - 1 : -1;
  if (same || (again && typed_ == typedBefore_)) before = current_;
  const int index = Find(same ? typed_.substr(0, 1) : typed_, before, false);
  if (index < 0) return;
  found_ = index;
  Select(index, true);
}

void ListBox::Scroll(int code) {
  SCROLLINFO info;
  info.fMask = SIF_TRACKPOS;
  GetScrollInfo(Self.Handle, HasColumns() ? SB_HORZ : SB_VERT, &info);
  int line = HasColumns() ? RowsInColumn() : 1,
      page = HasColumns() ? line * std::max(1, Size().width() / ColumnWidth()) : VisibleRows();
  switch (code) {
    case SB_LINEUP:
      SetTop(top_ - line);
      break;
    case SB_LINEDOWN:
      SetTop(top_ + line);
      break;
    case SB_PAGEUP:
      SetTop(top_ - page);
      break;
    case SB_PAGEDOWN:
      SetTop(top_ + page);
      break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      SetTop(info.nTrackPos * line);
      break;
    case SB_TOP:
      SetTop(0);
      break;
    case SB_BOTTOM:
      SetTop(Count());
      break;
  }
}

void ListBox::Paint(HDC dc) {
  RECT area = Area();
  FontScope font(dc, Font);
  FillWith(dc, WM_CTLCOLORLISTBOX, area);
  COLORREF color = Self.IsEnabled() ? GetTextColor(dc) : Look().GrayText;
  bool active = HasFocus() || Drops();
  HBRUSH band = CreateSolidBrush(active ? Look().Selection : Look().InactiveSelection);
  SetBkMode(dc, TRANSPARENT);
  Window* listener = Listener();
  for (int index = top_; index < Count(); ++index) {
    QRect place = ItemRect(index);
    if (HasColumns() ? place.x() >= area.right : place.y() >= area.bottom) break;
    if (!HasColumns() && index > top_ && place.y() + place.height() > area.bottom) break;  // it ends with a whole row
    RECT rect = ToRect(place);
    bool selected = IsMultiple() ? items_[index].selected : index == current_;
    if (IsOwnerDrawn() && listener) {
      UINT state = (selected ? ODS_SELECTED : 0) | (index == current_ && HasFocus() ? ODS_FOCUS : 0) |
                   (Self.IsEnabled() ? 0 : ODS_DISABLED) | (Self.HiddenCues & UISF_HIDEFOCUS ? ODS_NOFOCUSRECT : 0);
      DRAWITEMSTRUCT draw{combo_ ? ODT_COMBOBOX : ODT_LISTBOX,
                          ListenerId(),
                          static_cast<UINT>(index),
                          ODA_DRAWENTIRE,
                          state,
                          combo_ ? combo_ : Self.Handle,
                          dc,
                          rect,
                          items_[index].data};
      int saved = SaveDC(dc);
      IntersectClipRect(dc, rect.left, rect.top, rect.right, rect.bottom);
      CallWith(*listener, WM_DRAWITEM, ListenerId(), &draw);
      RestoreDC(dc, saved);
      if (!Alive() || index >= Count()) break;
      continue;
    }
    if (selected) FillRect(dc, &rect, band);
    SetTextColor(dc, selected && active ? Look().SelectionText : color);
    RECT text = rect;
    text.left += LookPixels(6);
    text.right -= LookPixels(2);
    DrawTextW(dc, items_[index].text.c_str(), static_cast<int>(items_[index].text.size()), &text,
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_EXPANDTABS | (HasColumns() ? DT_END_ELLIPSIS : 0));
    if (!selected && index == current_ && HasFocus() && !(Self.HiddenCues & UISF_HIDEFOCUS)) DrawFocusFrame(dc, rect);
  }
  DeleteObject(band);
}

LRESULT ListBox::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
  int index = static_cast<int>(wParam);
  auto* text = reinterpret_cast<const WCHAR*>(lParam);
  switch (message) {
    case WM_NCCREATE: {
      auto* create = reinterpret_cast<const CREATESTRUCTW*>(lParam);
      if (Self.Class->Name == dropListClass) combo_ = static_cast<HWND>(create->lpCreateParams);
      wantsBar_ = Self.Style & WS_VSCROLL;
      Self.Style &= ~(WS_VSCROLL | WS_HSCROLL);  // they come when there is something to scroll
      return Control::Handle(message, wParam, lParam);
    }
    case WM_CREATE:
      UpdateScrollBars();
      return 0;
    case WM_SIZE:
      if (rowHeight_) UpdateScrollBars(), SetTop(top_);
      break;
    case WM_DESTROY:
      while (IsOwnerDrawn() && Count()) Remove(Count() - 1);
      break;
    case WM_SETREDRAW: {
      LRESULT result = Control::Handle(message, wParam, lParam);
      if (wParam) UpdateScrollBars();
      return result;
    }
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      Control::Handle(message, wParam, lParam);
      Tell(message == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
      return 0;
    case WM_MOUSEACTIVATE:
      if (Drops()) return MA_NOACTIVATE;
      break;
    case WM_LBUTTONDBLCLK:
      if (Drops()) return Press(point), 0;
      if (ItemAt(point, false) >= 0) Tell(LBN_DBLCLK);
      return 0;
    case WM_LBUTTONDOWN:
      return Press(point), 0;
    case WM_MOUSEMOVE:
      DragTo(point);
      break;
    case WM_LBUTTONUP:
      return Release(point), 0;
    case WM_RBUTTONDOWN:
      if (Drops() && !QRect(QPoint(), Size()).contains(point)) PressOutside(point);
      break;
    case WM_TIMER:
      if (pressed_) {
        POINT mouse;
        GetCursorPos(&mouse);
        ScreenToClient(Self.Handle, &mouse);
        if (!QRect(QPoint(), Size()).contains(ToQPoint(mouse))) DragTo(ToQPoint(mouse));
      }
      return 0;
    case WM_CAPTURECHANGED:
      KillTimer(Self.Handle, scrollTimer);
      if (!Drops()) pressed_ = false;
      break;
    case WM_MOUSEWHEEL: {
      if (!HasColumns() && Count() <= VisibleRows()) break;
      SetTop(top_ + (HasColumns() ? WheelLines(wParam, 1) * RowsInColumn() : WheelLines(wParam, 3)));
      return 0;
    }
    case WM_KEYDOWN:
      if (Key(index)) return 0;
      break;
    case WM_CHAR:
      Type(static_cast<WCHAR>(wParam));
      return 0;
    case WM_VSCROLL:
    case WM_HSCROLL:
      Scroll(LOWORD(wParam));
      return 0;

    case LB_ADDSTRING:
      return Add(lParam, -1);
    case LB_INSERTSTRING:
      return Add(lParam, index < 0 ? Count() : index);
    case LB_DELETESTRING:
      if (!IsItem(index)) return LB_ERR;
      Remove(index);
      UpdateScrollBars();
      SetTop(top_);
      Redraw();
      return Count();
    case LB_RESETCONTENT:
      while (Count()) Remove(Count() - 1);
      current_ = anchor_ = -1;
      top_ = 0;
      UpdateScrollBars();
      Redraw();
      return 0;
    case LB_GETCOUNT:
      return Count();
    case LB_GETTEXTLEN:
      return IsItem(index) ? static_cast<LRESULT>(items_[index].text.size()) : LB_ERR;
    case LB_GETTEXT: {
      if (!IsItem(index)) return LB_ERR;
      const std::u16string& item = items_[index].text;
      std::copy_n(item.c_str(), item.size() + 1, reinterpret_cast<WCHAR*>(lParam));
      return static_cast<LRESULT>(item.size());
    }
    case LB_GETITEMDATA:
      return IsItem(index) ? static_cast<LRESULT>(items_[index].data) : LB_ERR;
    case LB_SETITEMDATA:
      if (!IsItem(index)) return LB_ERR;
      items_[index].data = static_cast<uintptr_t>(lParam);
      return 0;
    case LB_GETCURSEL:
      return current_;
    case LB_SETCURSEL:
      Select(index, false);
      return current_;
    case LB_GETSEL:
      return !IsItem(index) ? LB_ERR : IsMultiple() ? items_[index].selected : index == current_;
    case LB_SETSEL: {
      int item = static_cast<int>(lParam);
      if (!IsMultiple() || (item >= Count())) return LB_ERR;
      for (int i = 0; i < Count(); ++i)
        if (item < 0 || i == item) items_[i].selected = wParam;
      if (item >= 0 && wParam) current_ = anchor_ = item;
      Redraw();
      return 0;
    }
    case LB_GETSELCOUNT:
      if (!IsMultiple()) return LB_ERR;
      return std::count_if(items_.begin(), items_.end(), [](const Item& item) { return item.selected; });
    case LB_GETTOPINDEX:
      return top_;
    case LB_SETTOPINDEX:
      SetTop(index);
      return 0;
    case LB_FINDSTRING:
      return Find(text, index, false);
    case LB_FINDSTRINGEXACT:
      return Find(text, index, true);
    case LB_SELECTSTRING: {
      int found = Find(text, index, false);
      if (found >= 0) Select(found, false);
      return found;
    }
    case LB_SETCOLUMNWIDTH:
      columnWidth_ = index;
      UpdateScrollBars();
      Redraw();
      return 0;
    case LB_GETITEMRECT:
      if (!IsItem(index) && index != 0) return LB_ERR;
      *reinterpret_cast<RECT*>(lParam) = ToRect(ItemRect(index));
      return 0;
    case LB_GETITEMHEIGHT:
      return RowHeight(index);
    case LB_SETITEMHEIGHT:
      if (IsVariable() && IsItem(index))
        items_[index].height = static_cast<int>(lParam);
      else
        rowHeight_ = std::max(1, static_cast<int>(lParam)), ownHeight_ = true;
      UpdateScrollBars();
      Redraw();
      return 0;
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterListBox() {
  RegisterClassFor(u"LISTBOX", ControlProcedure<ListBox>, CS_DBLCLKS, IDC_ARROW);
  RegisterClassFor(dropListClass, ControlProcedure<ListBox>, CS_DBLCLKS | CS_SAVEBITS | CS_DROPSHADOW, IDC_ARROW);
}
