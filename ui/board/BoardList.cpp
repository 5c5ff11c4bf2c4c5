/*
 * Keeps one bit for each item and builds rows or cells, scrolling and selection on that, asking
 * callbacks for an item's text or drawing. SetCount leads to Arrange, which settles the columns
 * and the scroll bar; GetItemRect and ItemAtPos then turn indexes into places and back with the
 * same numbers. Clicks and moving keys end in Choose, which changes the selection and tells
 * OnChange, while SetItemIndex and SetSelected change it silently. Events go out through Tell, so
 * they need an active document.
 */
#include "ui/board/BoardList.h"

#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/core/ControlDrag.h"

namespace {
constexpr int HintCheckTime = 200;  // milliseconds until the hint looks whether the mouse is on another item
int Padding() { return LookPixels(8); }
}  // namespace

void DrawEmptyText(TCanvas& canvas, RECT rect, std::string_view text) {
  InflateRect(&rect, -2 * Padding(), 0);
  rect.top += std::min<int>((rect.bottom - rect.top) / 3, LookPixels(48));
  canvas.Font.SetColor(Look().GrayText);
  canvas.Brush.SetStyle(bsClear);
  const std::u16string wide = Utf8ToWide(text);
  DrawTextW(canvas.GetHandle(), wide.data(), static_cast<int>(wide.size()), &rect,
            DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
}

TBoardList::TBoardList(TComponent* owner)
    : TCustomControl(owner), RowHeight(MeasureCaption(Font, u"A").cy + LookPixels(10)), bar_(new TScrollBarEx(this)) {
  StyleFlags = csAcceptsControls | csOpaque | csDoubleClicks | csCaptureMouse;
  NoEraseBackground = true;
  SetTabStop(true);
  bar_->TrackColor = DefaultColor;
  bar_->Hide();
  bar_->SetParent(this);
  // Scrolling brings other items under a resting mouse, so the hot one is looked up again.
  bar_->OnScroll = [this](TComponent*) {
    Invalidate();
    if (hot_ >= 0) SetHot(ItemAtPos(GetMousePosInControl(*this)));
  };
}

// --- Items and their places

void TBoardList::SetCount(int count) {
  // Items that remain keep their selection by index, and new ones start unselected. Whatever
  // pointed past the new end becomes -1, without a word to OnChange or OnHover.
  selected_.resize(static_cast<size_t>(count));
  for (int* index : {&current_, &anchor_, &hot_, &hovered_}) {
    if (*index >= count) *index = -1;
  }
  Arrange();
}

void TBoardList::Arrange() {
  // Sets columns_ too, so the last call decides: the first tries the full width, the second, after
  // SetVisible, what the bar leaves. With cells of 100, a width of 410, a bar of 17 and 20 items,
  // the first finds 4 columns and 5 rows; if 4 rows fit, the bar shows, and 393 gives 3 columns
  // and 7 rows.
  const auto rowsIn = [&](int width) {
    columns_ = CellWidth > 0 ? std::max(1, width / CellWidth) : 1;
    return (GetCount() + columns_ - 1) / columns_;
  };
  const bool scrolls = rowsIn(GetWidth()) > GetVisibleRows();
  bar_->SetBounds(GetWidth() - bar_->GetWidth(), 0, bar_->GetWidth(), GetHeight());
  bar_->SetVisible(scrolls);
  bar_->SetScroll(0, rowsIn(GetItemsWidth()) - 1, GetVisibleRows(), GetTopRow());
  Invalidate();
}

RECT TBoardList::GetItemRect(int index) const {
  const int width = GetItemsWidth() / columns_;
  const int left = index % columns_ * width, top = (index / columns_ - GetTopRow()) * RowHeight;
  return {left, top, left + width, top + RowHeight};
}

int TBoardList::ItemAtPos(POINT point) const {
  const int column = point.x / std::max(1, GetItemsWidth() / columns_);
  // Division rounds towards zero, so a point just left of the list would count as column 0 without
  // the first test. The last one refuses the scroll bar and the pixels left over when the columns
  // don't divide the width.
  if (point.x < 0 || point.y < 0 || point.y >= GetHeight() || column >= columns_) return -1;
  const int index = (GetTopRow() + point.y / RowHeight) * columns_ + column;
  return index < GetCount() ? index : -1;
}

void TBoardList::ScrollIntoView(int index) {
  const int row = index / columns_;
  // Moves as little as it can: with 5 visible rows, row 12 is in view for a top row from 8 to 12,
  // so 3 becomes 8 and 20 becomes 12.
  if (index >= 0) SetTopRow(std::clamp(GetTopRow(), row - GetVisibleRows() + 1, row));
}

// --- The selection

void TBoardList::SetItemIndex(int index) {
  if (index >= GetCount()) index = -1;
  std::vector<bool> selected(selected_.size());
  if (index >= 0) selected[static_cast<size_t>(index)] = true;
  if (selected != selected_) Invalidate();
  selected_ = std::move(selected);
  current_ = anchor_ = index;
}

void TBoardList::SetSelected(int index, bool value) {
  selected_[static_cast<size_t>(index)] = value;
  Invalidate();
}

std::vector<int> TBoardList::GetSelection() const {
  std::vector<int> indexes;
  for (int i = 0; i < GetCount(); i++) {
    if (IsSelected(i)) indexes.push_back(i);
  }
  return indexes;
}

void TBoardList::Choose(int index, TShiftState shift) {
  // The anchor stays, so each further Shift click draws the range from it anew: with anchor 5, a
  // click on 2 selects 2 to 5, and then one on 8 selects 5 to 8.
  if (MultiSelect && shift & ssShift && anchor_ >= 0) {
    for (int i = 0; i < GetCount(); i++) SetSelected(i, i >= std::min(anchor_, index) && i <= std::max(anchor_, index));
    current_ = index;
  } else if (MultiSelect && shift & ssCtrl) {
    SetSelected(index, !IsSelected(index));
    const std::vector<int> rest = GetSelection();
    // An item just switched off passes the current place to the last one still selected: with 2, 4
    // and 7 selected, Ctrl on 7 makes 4 current.
    current_ = anchor_ = IsSelected(index) || rest.empty() ? index : rest.back();
  } else {
    SetItemIndex(index);
  }
  ScrollIntoView(index);
  Tell(OnChange);
}

// --- Mouse and keys

void TBoardList::SetHot(int index) {
  const POINT mouse = GetMousePosInControl(*this);
  const bool moved = std::exchange(mouse_, mouse) != mouse;
  if (std::exchange(hot_, index) != index) Invalidate();
  // hovered_ keeps its old value here, so the next real move over the same item still tells
  // OnHover. Leaving the list, with -1, is told even if the position is unchanged.
  if (!moved && index >= 0) return;  // the items have come to the mouse, and nobody points at one yet
  if (std::exchange(hovered_, index) != index) Tell(OnHover, index);
}

void TBoardList::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const int index = ItemAtPos({x, y});
  pressed_.reset();
  if (index < 0 || button == mbMiddle) return;
  if (shift & ssDouble && button == mbLeft && index == current_) return Tell(OnActivate);
  SetFocus();
  if (button == mbLeft) pressed_ = POINT{x, y};
  // A right click on a selected item leaves the whole selection as it is; on another item it
  // selects first.
  if (button == mbLeft || !IsSelected(index)) Choose(index, shift);
}

void TBoardList::MouseMove(TShiftState shift, int x, int y) {
  if (!(shift & ssLeft)) return SetHot(ItemAtPos({x, y}));
  if (!pressed_ || !DragThresholdExceeded(*pressed_, {x, y})) return;
  // Emptied before the event, so that one press starts one drag at most.
  pressed_.reset();
  Tell(OnDragItem);
}

void TBoardList::KeyDown(WORD& key, TShiftState shift) {
  TCustomControl::KeyDown(key, shift);
  if (!GetCount()) return;
  const int page = std::max(1, GetVisibleRows() - 1) * columns_;
  const std::pair<WORD, int> moves[] = {{VK_UP, -columns_},   {VK_DOWN, columns_},   {VK_LEFT, -1},
                                        {VK_RIGHT, 1},        {VK_PRIOR, -page},     {VK_NEXT, page},
                                        {VK_END, GetCount()}, {VK_HOME, -GetCount()}};
  for (const auto& [own, distance] : moves) {
    // The clamp makes Home and End work from anywhere: of 10 items with 3 current, End gives 13
    // and so 9, Home -7 and so 0. Ctrl is held back, because Choose would switch the item instead
    // of moving to it.
    if (key == own) return Choose(std::clamp(current_ + distance, 0, GetCount() - 1), shift & ssShift);
  }
  if (key == VK_RETURN && current_ >= 0) Tell(OnActivate);
  if (key == VK_DELETE) Tell(OnDelete);
}

// A text that is cut short shows whole, in its place.
bool TBoardList::FillHint(THintInfo& hint) {
  const int index = ItemAtPos(hint.MouseAt);
  hint.AskAgainAfter = HintCheckTime;
  hint.Identity = index + 1;
  hint.HintText = index >= 0 && ItemHint ? ItemHint(index) : "";
  if (index >= 0 && hint.HintText.empty() && ItemText) {
    const std::u16string text = ItemText(index);
    const RECT rect = GetItemRect(index);
    // The same Padding that Paint leaves on both sides of a row: in a width of 200 with a padding
    // of 8 and an indent of 20, texts wider than 164 get the hint.
    if (TextIndent + MeasureCaption(Font, text, DT_NOPREFIX).cx + 2 * Padding() > rect.right - rect.left) {
      hint.HintText = WideToUtf8(text);
      if (!CellWidth) hint.ShowAt = ClientToScreen({TextIndent, rect.top});
    }
  }
  if (hint.HintText.empty()) App->HideHint();
  return !hint.HintText.empty();
}

void TBoardList::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_KEYDOWN:  // before the program's own keys
      if (!MultiSelect || message.Key() != 'A' || ShiftStateFromKeyData(message.LParam) != ssCtrl) break;
      selected_.assign(selected_.size(), true);
      Invalidate();
      message.Result = 1;
      return Tell(OnChange);
    case WM_GETDLGCODE:
      message.Result = DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_WANTALLKEYS;
      return;
    case CM_HINT_SHOW:
      message.Result = !FillHint(*message.Object<THintInfo>());
      return;
    case CM_MOUSE_LEAVE:
      SetHot(-1);
      break;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      Invalidate();
      break;
    case WM_SIZE:
      TCustomControl::Dispatch(message);
      return Arrange();
  }
  TCustomControl::Dispatch(message);
}

// --- Looks

int TBoardList::DrawLabel(const RECT& rect, std::u16string_view text, TFontStyles style, bool gray) {
  Canvas.Font = Font;
  Canvas.Font.SetStyle(style);
  Canvas.Font.SetColor(gray ? Look().GrayText : Look().Text);
  Canvas.Brush.SetStyle(bsClear);
  const std::u16string shown = Canvas.EllipsizeTextW(text, rect.right - rect.left);
  Canvas.TextOutW(rect.left, Canvas.TextTopInRect(rect), shown);
  return rect.left + Canvas.TextWidthW(shown);
}

void TBoardList::Paint() {
  const TLook& look = Look();
  const COLORREF back = ColorToRGB(GetColor());
  Canvas.FillRectWithColor(back, GetClientRect());
  Canvas.Font = Font;
  if (current_ < 0 && Focused()) DrawFocusFrame(Canvas.GetHandle(), GetClientRect());
  if (!GetCount()) return DrawEmptyText(Canvas, GetClientRect(), EmptyText);
  for (int i = GetTopRow() * columns_; i < GetCount(); i++) {
    RECT rect = GetItemRect(i);
    // Tests the top edge, so a row that is partly in view is drawn too, though GetVisibleRows
    // doesn't count it.
    if (rect.top >= GetHeight()) break;
    InflateRect(&rect, CellWidth ? -look.Line : 0, -look.Line);
    if (IsSelected(i) || i == hot_) {
      const COLORREF fill =
          IsSelected(i) ? MixColors(back, look.Accent, look.Dark ? 80 : 44) : MixColors(back, look.Text, 14);
      FillRoundRect(Canvas.GetHandle(), rect, look.Radius, fill, i == current_ && Focused() ? look.Accent : fill);
    }
    if (!CellWidth) InflateRect(&rect, -Padding(), 0);
    if (OnDrawItem)
      OnDrawItem(i, rect);
    else
      DrawLabel(rect, ItemText(i));
  }
}
