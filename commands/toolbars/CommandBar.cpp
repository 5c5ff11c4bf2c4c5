/*
 * Lays out the commands of one toolbar as buttons and boxes in rows, and runs the timer that opens
 * and closes the overflow for what found no room. Populate turns a command list into child
 * controls and keeps the remainder in hidden_, from which GetOverflow makes a form with an inner
 * bar when it is first needed. Questions about items, focus and open menus are passed on to that
 * inner bar. Mouse messages start the timer through TrackOverflow, each tick runs StepOverflow,
 * and the timer is stopped once that returns false.
 */
#include "commands/toolbars/CommandBar.h"

#include <algorithm>

#include "commands/toolbars/CommandBarButton.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/CommandBoxes.h"
#include "commands/toolbars/ToolbarEditing.h"
#include "commands/toolbars/ToolbarManager.h"
#include "formats/Document.h"
#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "ui/BarCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/menus/Menus.h"

namespace {

// The overflow opens when the mouse has been on the bar for some ticks, and closes when it has been away.
constexpr int OverflowTimer = 1, TickLength = 50, TicksToOpen = 3, TicksToClose = 5;

const TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }

}  // namespace

// The bounds of a control are relative to the client area of its parent, so the control must have
// a parent here.
RECT GetBoundsOnScreen(TControl& control) {
  RECT bounds = control.GetBoundsRect();
  const POINT origin = control.GetParent()->GetClientOrigin();
  OffsetRect(&bounds, origin.x, origin.y);
  return bounds;
}

const TClassInfo& TCommandBar::Published() {
  static const TClassInfo info = Describe<This>("TCommandBar", TCustomControl::Published(), {});
  return info;
}

// A new bar is empty and hidden. Populate gives it controls and a size, and the owner shows it
// afterwards.
TCommandBar::TCommandBar(TWinControl* parent, int toolbar) : TCustomControl(parent) {
  Tag = toolbar;
  StyleFlags = csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  SetVisible(false);
  SetParent(parent);
}

// --- The controls

void TCommandBar::Populate(std::span<const int> commands, int rows, int width) {
  // The old overflow was made from the old hidden_, so it goes too. Notification sets overflow_ to
  // null when the form is removed, and GetOverflow can then make a new one from the new list.
  CloseOverflow();
  delete overflow_;
  while (GetControlCount()) delete GetControl(GetControlCount() - 1);

  const TBarMetrics metrics = Settings().GetMetrics();
  const bool wraps = HasOverflow || rows > 1;
  const int start = metrics.Line;
  int x = start, row = 0;
  size_t next = 0;
  while (next < commands.size()) {
    const int entry = commands[next];
    const bool endsRow = entry == BarNewRow || (entry == cmBarLineBreak && !IsCommandList);
    const int itemWidth = GetItemWidth(entry), listIndex = FirstListIndex + static_cast<int>(next);
    if (!endsRow && (x == start || !wraps || x + itemWidth + 2 * metrics.Gap <= width - start)) {
      AddItem(entry, listIndex, x + metrics.Gap, metrics.HeightOfRows(row), itemWidth);
      x += itemWidth + metrics.Gap;
      next++;
      continue;
    }
    if (endsRow && entry == cmBarLineBreak && CustomizingToolbars) {  // also in a full row there is something to grasp
      // Near the right edge the mark moves left until it is at least an arrow's width wide, even
      // if it then covers part of the last item.
      const int end = width - start - metrics.Gap, left = std::min(x + metrics.Gap, end - metrics.Arrow);
      AddItem(entry, listIndex, left, metrics.HeightOfRows(row), std::min(itemWidth, end - left));
    }
    // A break is used up here, while an item that merely found no room stays at next and is tried
    // again in the new row, or goes to the overflow.
    next += endsRow;
    // BarNewRow starts a row even beyond the row limit. A line break in the last row ends the
    // layout instead: with one row, the list A, line break, B places A and leaves B for the
    // overflow.
    if (row + 1 >= rows && entry != BarNewRow) break;
    x = start;
    row++;
  }
  hidden_.clear();
  if (HasOverflow) hidden_.assign(commands.begin() + static_cast<ptrdiff_t>(next), commands.end());
  // An empty list gets no rows and thus no height, although row + 1 would be 1.
  if (rows == AnyRows) rows = commands.empty() ? 0 : row + 1;
  SetSize(wraps ? width : std::max(width, GetUsedWidth()), rows ? metrics.HeightOfRows(rows) : 0);
}

// Real toolbars take their widths from the settings, which may differ for each toolbar. The
// command list of the dialog has only plain buttons, and boxes that are as wide as their caption
// plus room for the arrow.
int TCommandBar::GetItemWidth(int entry) {
  if (!IsCommandList) return Settings().GetItemWidth(GetIndex(), entry);
  if (!IsBoxCommand(entry)) return Settings().GetMetrics().Button;
  return MeasureCaption(Font, Utf8ToWide(GetCommandHint(entry))).cx + LookPixels(32);
}

void TCommandBar::AddItem(int entry, int listIndex, int left, int top, int width) {
  const TBarMetrics metrics = Settings().GetMetrics();
  // Real combo boxes exist only outside customising; during it a button with the face of a box
  // takes their place. UpdateButtonStates relies on this split when it casts the children.
  if (IsBoxCommand(entry) && !CustomizingToolbars) {
    const int height = std::min(metrics.Button, LookPixels(26));
    auto* box = new TCommandBarComboBox(this, entry);
    box->SetBounds(left, top + (metrics.Button - height) / 2, width, height);
    return;
  }
  const auto face = entry == cmBarSeparator   ? TCommandBarButton::bfSeparator
                    : entry == cmBarLineBreak ? TCommandBarButton::bfLineBreak
                    : IsBoxCommand(entry)     ? TCommandBarButton::bfBox
                                              : TCommandBarButton::bfCommand;
  // A command with a menu becomes two controls that point to each other as Partner. Both carry the
  // same Tag, and the main button is made first so that FindItem comes to it before the arrow.
  const bool arrow = HasDropDownArrow(entry) && !IsCommandList;
  auto* button = new TCommandBarButton(this, entry, face);
  button->ListIndex = listIndex;
  button->SetBounds(left, top, arrow ? metrics.Button : width, metrics.Button);
  if (!arrow) return;
  button->Partner = new TCommandBarButton(this, entry, TCommandBarButton::bfDropDownArrow);
  button->Partner->Partner = button;
  button->Partner->ListIndex = listIndex;
  button->Partner->SetBounds(left + metrics.Button, top, metrics.Arrow, metrics.Button);
}

int TCommandBar::GetUsedWidth() const {
  int right = 0;
  for (int i = 0; i < GetControlCount(); i++) right = std::max<int>(right, GetControl(i)->GetBoundsRect().right);
  return right + Settings().GetMetrics().Gap + Look().Line;
}

void TCommandBar::UpdateButtonStates() {
  for (TControl* button : PlainChildren) static_cast<TCommandBarButton*>(button)->UpdateState();
  for (TWinControl* box : WindowChildren) static_cast<TCommandBarComboBox*>(box)->UpdateState();
  // The frames around the boxes are painted by the bar itself, outside the bounds of the boxes, so
  // a change of this state has to repaint the bar. Otherwise nothing is redrawn.
  const bool painter = !WindowChildren.IsEmpty() && ServesFormatPainter(cmSetFont);
  if (painter != std::exchange(painter_, painter)) Invalidate();
  if (IsOverflowOpen()) overflow_->UpdateContent();
}

bool TCommandBar::HasItem(int command) const {
  for (int i = 0; i < GetControlCount(); i++) {
    if (GetControl(i)->Tag == command) return true;
  }
  return std::ranges::count(hidden_, command);
}

TControl* TCommandBar::FindItem(int command) {
  for (int i = 0; i < GetControlCount(); i++) {
    if (GetControl(i)->Tag == command) return GetControl(i);
  }
  // The visible controls have been searched by now, so HasItem can only be true for a hidden
  // command. The overflow is made if need be, but not opened.
  return HasItem(command) ? GetOverflow().Bar->FindItem(command) : nullptr;
}

// Asks for the window handle only if there is one, so that a mere question doesn't create the
// window.
bool TCommandBar::HasFocusInside() const {
  return (HandleAllocated() && IsChild(ExistingHandle(), GetFocus())) ||
         (overflow_ && overflow_->Bar->HasFocusInside());
}

bool TCommandBar::HasOpenMenu() const {
  const TControl* button = GetToolbarManager().OpenMenuButton;
  if (button && ContainsControl(button)) return true;
  for (const TWinControl* box : WindowChildren) {
    if (static_cast<const TCommandBarComboBox*>(box)->GetDroppedDown()) return true;
  }
  return overflow_ && overflow_->Bar->HasOpenMenu();
}

void TCommandBar::Paint() {
  Canvas.FillRectWithColor(Look().Window, GetClientRect());
  if (CustomizingToolbars) return PaintEditingMarks(*this);
  for (const TWinControl* box : WindowChildren) {
    if (!ServesFormatPainter(static_cast<int>(box->Tag))) continue;
    RECT frame = box->GetBoundsRect();
    InflateRect(&frame, Look().Line, Look().Line);
    DrawPainterFrame(Canvas.GetHandle(), frame);
  }
}

int TCommandBar::GetCursorAt(int x, int y) { return IsOnRowGrip(*this, {x, y}) ? crSizeNS : crArrow; }

void TCommandBar::BeginHover() {
  hoverStart_ = GetTickCount64();
  TrackOverflow();
}

int TCommandBar::GetHoverTime() const {
  // The difference is cut off at INT_MAX, since the tick count has 64 bits and the result is an
  // int.
  return static_cast<int>(std::min<uint64_t>(GetTickCount64() - hoverStart_, INT_MAX));
}

// --- The overflow

TExtCommandBarForm& TCommandBar::GetOverflow() {
  if (!overflow_) overflow_ = new TExtCommandBarForm(*this, hidden_);
  return *overflow_;
}

bool TCommandBar::IsOverflowOpen() const { return overflow_ && overflow_->GetVisible(); }

// Closes the overflows of the sibling bars first, so that opening one leaves no other open in the
// same parent. The tick count starts again from zero for the later closing.
void TCommandBar::OpenOverflow() {
  if (!HasOverflow) return;
  for (TWinControl* other : GetParent()->WindowChildren) {
    if (auto* bar = dynamic_cast<TCommandBar*>(other); bar && bar != this) bar->CloseOverflow();
  }
  ticks_ = 0;
  GetOverflow().Open();
  TrackOverflow();
}

void TCommandBar::CloseOverflow() {
  ticks_ = 0;
  if (overflow_) overflow_->Hide();
}

// Setting a timer with the same window and number replaces the running one, so repeated calls
// don't pile up timers; they only begin the current tick anew.
void TCommandBar::TrackOverflow() {
  if (HasOverflow && HandleAllocated()) SetTimer(ExistingHandle(), OverflowTimer, TickLength, nullptr);
}

bool TCommandBar::IsMouseInside() {
  POINT mouse;
  GetCursorPos(&mouse);
  const TControl* control = FindControlAtPos(mouse, true);
  return control && (ContainsControl(control) || (IsOverflowOpen() && overflow_->ContainsControl(control)));
}

// True while another tick is needed.
bool TCommandBar::StepOverflow() {
  if (CustomizingToolbars) return false;  // that of the chosen bar stays open, and no other opens
  const HWND window = ExistingHandle();
  if (!IsWindowVisible(window) || !IsWindowEnabled(GetAncestor(window, GA_ROOT)) || !IsThreadWindowActive()) {
    CloseOverflow();
    return false;
  }
  const bool open = IsOverflowOpen();
  POINT mouse;
  GetCursorPos(&mouse);
  // An open menu or list, or the focus in the overflow, holds everything as it is but keeps the
  // timer running. The mouse position is noted so that the bar doesn't open just because a menu
  // closed over a mouse that never moved.
  if (HasOpenMenu() || (open && overflow_->Bar->HasFocusInside())) {
    ticks_ = 0;
    mouseLeft_ = mouse;
    return true;
  }
  // The overflow already matches the mouse: open and inside, or closed and outside. The timer may
  // stop, as the next enter or leave message starts it again.
  if (IsMouseInside() == open) {
    ticks_ = 0;
    return false;
  }
  const bool otherMenu = PopupList->InMenuLoop || GetToolbarManager().OpenMenuButton;
  if (open) {
    // A menu elsewhere closes the overflow at once. Otherwise five ticks of 50 ms must pass, about
    // a quarter of a second, and ticks with a captured mouse don't count.
    if (otherMenu || (!GetCapture() && ++ticks_ >= TicksToClose)) CloseOverflow();
  } else if (mouse == mouseLeft_) {
    return false;  // something was chosen by key: the user may be typing
  } else {
    const TDoc* doc = GetCommandTargetDoc();
    // While a menu is open elsewhere or something is being dragged, the ticks don't count, but the
    // timer goes on, so the overflow can still open afterwards.
    const bool busy = otherMenu || GetCapture() || (doc && doc->IsUserDragging());
    if (!busy && ++ticks_ >= TicksToOpen) OpenOverflow();
  }
  return true;
}

void TCommandBar::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_TIMER) {
    if (!StepOverflow()) KillTimer(ExistingHandle(), OverflowTimer);
    return;
  }
  if (message.Msg == CM_MOUSE_ENTER) BeginHover();
  if (message.Msg == CM_MOUSE_LEAVE && IsOverflowOpen()) TrackOverflow();
  TCustomControl::Dispatch(message);
}

// The overflow lies in the main window, which may free it first.
void TCommandBar::Notification(TComponent* component, TComponentOperation operation) {
  if (operation == opRemoved && component == overflow_) overflow_ = nullptr;
  TCustomControl::Notification(component, operation);
}
