/*
 * Equips toolbars with mouse handlers that edit their layout, and paints the marks that go with
 * them. PrepareForEditing gives a bar its handlers according to its role: list of commands, chosen
 * bar, or one that can merely be chosen. The handlers write to the current settings and then call
 * Changed, which tells the listener through OnChange. Dragging also goes through dropMark, which
 * the drag handlers set and PaintEditingMarks reads when the bar is next painted. A bar and its
 * overflow show parts of one command list, so positions are indexes in that list and not in the
 * bar.
 */
#include "commands/toolbars/ToolbarEditing.h"

#include <algorithm>

#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/CommandBarButton.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/EdgeSizer.h"
#include "ui/framework/core/ControlDrag.h"
#include "ui/framework/forms/Forms.h"

TToolbarEditing ToolbarEditing;

namespace {

constexpr COLORREF EdgeColor = RGB(218, 68, 83);  // of what can be dragged
constexpr int GripSize = 6;                       // at 96 pixels per inch

TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }
bool IsAtSide() { return ViewOptions.ToolbarSide() != 0; }
bool IsChosen(const TCommandBar& bar) { return !bar.IsCommandList && bar.GetIndex() == ToolbarEditing.Toolbar; }
TCommandBar& BarOf(const TControl& button) { return static_cast<TCommandBar&>(*button.GetParent()); }
// An overflow bar points to the bar it belongs to; a main bar has no owner and stands for itself.
TCommandBar& MainBarOf(TCommandBar& bar) { return bar.OwnerBar ? *bar.OwnerBar : bar; }
int GetScreenWidth() { return GetScreenRect().right - GetScreenRect().left; }

// The layout is marked before OnChange fires, so the listener already finds it customised.
void Changed() {
  Settings().Customised = true;
  Fire(ToolbarEditing.OnChange);
}

// The effective width is compared, so a default that is too narrow is replaced as well, while a
// wide enough bar keeps what it has.
void MakeRoomForWidestItem(int toolbar) {
  const int least = Settings().GetMinBarWidth(toolbar);
  if (Settings().GetBarWidth(toolbar) < least) Settings().BarWidths[toolbar] = least;
}

// --- Dragging buttons

struct TDropPlace {
  int Index;  // in the toolbar's list, before which the button goes
  RECT Mark;
};

// One mark serves all bars, and null means none. Bar is just compared with the bar being painted
// and never followed, so it may outlive its bar.
struct {
  const TCommandBar* Bar = nullptr;
  RECT Rect{};
} dropMark;

// The first edit copies the list in force into the settings; later edits change that copy. The
// reference must not be kept after Changed, whose listener may replace the settings.
std::vector<int>& GetOwnList(int toolbar) {
  auto& list = Settings().CommandLists[toolbar];
  if (!list) list = std::vector(Settings().GetCommandList(toolbar));
  return *list;
}

// The place beside the nearest item of the nearest row.
TDropPlace FindDropPlace(TCommandBar& bar, int x, int y) {
  const TBarMetrics metrics = Settings().GetMetrics();
  const auto mark = [&](int left, int top) { return RECT{left, top, left + LookPixels(2), top + metrics.Button}; };
  // A bar without items keeps this place: its first list index, with the mark where the first
  // button would stand.
  TDropPlace place{bar.FirstListIndex, mark(metrics.Gap + metrics.Line, metrics.Gap)};
  std::pair nearest{INT_MAX, INT_MAX};
  for (const TControl* control : bar.PlainChildren) {
    const auto& item = static_cast<const TCommandBarButton&>(*control);
    if (item.Face == TCommandBarButton::bfDropDownArrow) continue;
    const int left = item.GetLeft(), top = item.GetTop();
    // A button and its drop-down arrow count as one item that ends at the arrow's right edge, so
    // nothing can be dropped between them.
    const int right = (item.Partner ? item.Partner : &item)->GetBoundsRect().right;
    // Pairs compare their first part first, so the row decides and the horizontal distance settles
    // it within the row. Inside an item the second part is 0. With buttons 24 high and a top of 4,
    // y = 20 is 4 away from the row's middle.
    const std::pair distance{std::abs(y - top - metrics.Button / 2), std::max({0, left - x, x - right})};
    // An equal distance is not skipped, so of two items equally near the later one wins.
    if (distance > nearest) continue;
    nearest = distance;
    // The nearer edge decides: for an item from 100 to 124, x = 108 puts the button before it and
    // x = 116 after it.
    place = x - left < right - x ? TDropPlace{item.ListIndex, mark(left - LookPixels(2), top)}
                                 : TDropPlace{item.ListIndex + 1, mark(right, top)};
  }
  return place;
}

// A button at index 3 would stay where it is if dropped at 3 or 4, so both are refused. One from
// the list of commands is a new copy and may go anywhere. Other sources belong to the chosen
// toolbar, so the indexes are of the same list.
bool MayDrop(const TCommandBarButton& button, int index) {
  return BarOf(button).IsCommandList || index < button.ListIndex || index > button.ListIndex + 1;
}

void Drop(const TCommandBarButton& button, int toolbar, int index) {
  std::vector<int>& list = GetOwnList(toolbar);
  if (!BarOf(button).IsCommandList) {
    list.erase(list.begin() + button.ListIndex);
    // Taking the button out moves what follows one place down. Moving from 2 to 5 therefore
    // inserts at 4, while moving from 5 to 2 still inserts at 2.
    index -= button.ListIndex < index;
  }
  list.insert(list.begin() + index, static_cast<int>(button.Tag));
  MakeRoomForWidestItem(toolbar);
  Changed();
}

// The target is the bar or one of its buttons.
void AcceptButtons(TControl& target, TCommandBar& bar) {
  const auto find = [&target, &bar](int x, int y) {
    // The mouse position is relative to the target, which may be a button, so it goes by way of
    // the screen to the bar's coordinates.
    const POINT at = bar.ScreenToClient(target.ClientToScreen({x, y}));
    return FindDropPlace(bar, at.x, at.y);
  };
  target.OnDragOver = [find, &bar](TControl*, TPersistent* source, int x, int y, TDragState state, bool& accept) {
    const auto* button = dynamic_cast<TCommandBarButton*>(source);
    const TDropPlace place = find(x, y);
    accept = button && MayDrop(*button, place.Index);
    // A refused place and a drag that leaves both clear the mark; the bar is repainted either way,
    // so an old mark goes away.
    dropMark = {accept && state != dsLeave ? &bar : nullptr, place.Mark};
    bar.Invalidate();
  };
  target.OnDragDrop = [find, &bar](TControl*, TPersistent* source, int x, int y) {
    Drop(static_cast<TCommandBarButton&>(*source), bar.GetIndex(), find(x, y).Index);
  };
}

// Letting it go there takes the button off its toolbar.
bool IsOffItsBar(const TControl& button, POINT screen) {
  TCommandBar& bar = MainBarOf(BarOf(button));
  RECT bounds = GetBoundsOnScreen(bar);
  InflateRect(&bounds, GetBarMargin(), GetBarMargin());
  // Without an open overflow the rectangle is empty and contains no point, so the bar's own bounds
  // decide.
  const RECT overflow = bar.GetOpenOverflow() ? GetBoundsOnScreen(*bar.GetOpenOverflow()) : RECT{};
  return !bar.IsCommandList && !PtInRect(&bounds, screen) && !PtInRect(&overflow, screen);
}

class TCommandBarDragControlObject : public TDragControlObject {
 public:
  using TDragControlObject::TDragControlObject;

  int GetDragCursor(bool accepted, int x, int y) override {
    return accepted ? crDragText : IsOffItsBar(*Control, {x, y}) ? crDragRmv : crNo;
  }

  void Finished(TControl*, int, int, bool accepted) override {
    Control->GetParent()->Invalidate();
    POINT mouse;
    GetCursorPos(&mouse);
    // If the left button is still down, the drag ended without letting go, so the toolbar button
    // must stay on its bar.
    const bool givenUp = IsKeyDown(VK_LBUTTON);
    if (accepted || givenUp || !IsOffItsBar(*Control, mouse)) return;
    std::vector<int>& list = GetOwnList(BarOf(*Control).GetIndex());
    list.erase(list.begin() + static_cast<TCommandBarButton*>(Control)->ListIndex);
    Changed();
  }
};

void MakeDraggable(TControl& button) {
  button.DragStart = true;
  button.OnDragStart = [](TControl* sender, TDragObject*& object) {
    // The drag object has to outlive this handler. The static one is kept until the next drag,
    // whose emplace destroys it and builds another.
    static std::optional<TCommandBarDragControlObject> dragged;
    object = &dragged.emplace(sender);
    sender->GetParent()->Invalidate();
  };
}

// --- Widths

// A double click on the edge asks for the width 0, the default.
TEdgeSizer& MakeSizable(TControl& control, int least, int most, const std::function<void(int width)>& store) {
  control.StyleFlags |= csDoubleClicks;
  TEdgeSizer& sizer = control.GetEdgeSizer();
  sizer.Enabled = true;
  sizer.AlignOverride = alLeft;
  sizer.ExtraWidth = LookPixels(GripSize) - 2;
  sizer.MinWidth = least;
  sizer.MaxWidth = most;
  sizer.HintAtCursor = true;
  sizer.OnSizeText = [](int pixels) { return std::to_string(pixels) + " pixels"; };
  sizer.OnDblClick = [store](TControl*) { store(0); };
  // A drag that ends at the old width stores nothing, so it doesn't turn a default into a fixed
  // width.
  sizer.OnResized = [store](TControl* sized, int width) {
    if (width != sized->GetWidth()) store(width);
  };
  return sizer;
}

// All toolbars at a side share one width; otherwise each has its own. A width dragged to exactly
// the default is stored as 0, so it goes on following the default. Storing the same value again
// doesn't count as a change.
void BarResized(int toolbar, int width) {
  int& stored = IsAtSide() ? Settings().SideWidth : Settings().BarWidths[toolbar];
  if (!IsAtSide() && width == Settings().DefaultBarWidth(toolbar)) width = 0;
  if (std::exchange(stored, width) != width) Changed();
}

void ComboResized(int toolbar, int command, int width) {
  Settings().SetComboWidth(toolbar, command, width);
  // A wider box may no longer fit a bar of fixed width, so the bar grows with it. At a side the
  // shared width is left as it is.
  if (!IsAtSide()) MakeRoomForWidestItem(toolbar);
  Changed();
}

// At a side the main bar alone carries the edge, as its width is that of the whole side; elsewhere
// an overflow bar can be dragged too.
bool HasSizableWidth(const TCommandBar& bar) { return IsAtSide() ? !bar.OwnerBar : bar.GetIndex() != tbHelp; }

void MakeWidthSizable(TCommandBar& bar) {
  const int toolbar = bar.GetIndex();
  auto& band = static_cast<TCommandBarBand&>(*MainBarOf(bar).GetParent());
  // At a side the bar may take up to a third of the width of the band's parent; elsewhere the
  // screen is the limit.
  TEdgeSizer& sizer = MakeSizable(bar, IsAtSide() ? band.GetMinSideWidth() : Settings().GetMinBarWidth(toolbar),
                                  IsAtSide() ? band.GetParent()->GetClientWidth() / 3 : GetScreenWidth(),
                                  [toolbar](int width) { BarResized(toolbar, width); });
  // A bar at the right grows to the left, so its movable edge is the left one, where
  // PaintEditingMarks also draws it.
  if (MainBarOf(bar).RightSide) sizer.AlignOverride = alRight;
  const RECT whole = GetBoundsOnScreen(band);
  sizer.BarTop = whole.top;
  sizer.BarBottom = std::max(whole.bottom, GetBoundsOnScreen(bar).bottom);
}

// --- The rows of a bar at a side

void SetSideRows(int toolbar, int rows) {
  if (std::exchange(Settings().SideRows[toolbar], rows) != rows) Changed();
}

// While the lower edge is dragged, a line shows where the bar would end.
void MakeRowsSizable(TCommandBar& bar) {
  // The count changes at the middle of a button. With buttons of 24 and gaps of 4, y = 43 gives 55
  // / 28 = 1 row and y = 44 gives 2. Above the bar it is still 1.
  const auto rowsAt = [](int y) {
    const TBarMetrics metrics = Settings().GetMetrics();
    return std::max(1, (y + metrics.Button / 2) / (metrics.Button + metrics.Gap));
  };
  // The three handlers hold copies of this shared pointer, so they see the same line. A line that
  // isn't null means that a drag is going on.
  const auto line = std::make_shared<TWinControl*>(nullptr);
  bar.OnMouseMove = [=, &bar](TControl*, TShiftState, int, int y) {
    if (!*line) return;
    const POINT at = (*line)->GetParent()->ScreenToClient(
        bar.ClientToScreen({0, Settings().GetMetrics().HeightOfRows(rowsAt(y)) - LookPixels(2)}));
    (*line)->SetBounds(at.x, at.y, bar.GetWidth(), LookPixels(2));
    (*line)->BringToFront();
  };
  bar.OnMouseDown = [=, &bar](TControl*, TMouseButton button, TShiftState shift, int x, int y) {
    if (button != mbLeft || *line || !IsOnRowGrip(bar, {x, y})) return;
    // A double click stores 0, which gives the number of rows back to the default, and starts no
    // drag.
    if (shift & ssDouble) return SetSideRows(bar.GetIndex(), 0);
    *line = new TWinControl(&bar);
    (*line)->SetColor(Look().Accent);
    (*line)->SetParent(ParentFormOf(&bar));
  };
  bar.OnMouseUp = [=, &bar](TControl*, TMouseButton button, TShiftState, int, int y) {
    if (button != mbLeft || !*line) return;
    // The line is removed however the drag ends, and the shared pointer is cleared with it, so a
    // later press can start anew.
    delete std::exchange(*line, nullptr);
    const bool givenUp = IsKeyDown(VK_LBUTTON);
    // The comparison is with the rows now shown, so a mere click on the grip doesn't fix a default
    // number.
    if (!givenUp && rowsAt(y) != Settings().GetSideRowCount(bar.GetIndex())) SetSideRows(bar.GetIndex(), rowsAt(y));
  };
}

}  // namespace

bool CanResizeToolbar(int toolbar) { return toolbar >= 0 && (toolbar != tbHelp || IsAtSide()); }

bool IsOnRowGrip(TCommandBar& bar, POINT at) {
  return IsChosen(bar) && IsAtSide() && !bar.OwnerBar && at.y >= bar.GetHeight() - LookPixels(GripSize);
}

// The order of the cases matters: the list of commands just gives buttons away, a bar that isn't
// chosen just takes the click that chooses it, and what follows is for the chosen toolbar. The
// handlers keep a reference to the bar, so they must not outlive it.
void PrepareForEditing(TCommandBar& bar) {
  const int toolbar = bar.GetIndex();
  bar.StyleFlags |= csCaptureMouse | csClickEvents;
  if (bar.IsCommandList) {
    for (TControl* button : bar.PlainChildren) MakeDraggable(*button);
    return;
  }
  if (!IsChosen(bar)) {
    bar.OnClick = [toolbar](TComponent*) { Fire(ToolbarEditing.OnChoose, toolbar); };
    // The buttons cover most of the bar and get the clicks there, so they need the bar's handler
    // in place of their own.
    for (TControl* button : bar.PlainChildren) {
      button->StyleFlags |= csCaptureMouse | csClickEvents;
      button->OnClick = bar.OnClick;
    }
    return;
  }
  if (toolbar != tbDocuments) AcceptButtons(bar, bar);
  for (TControl* button : bar.PlainChildren) {
    MakeDraggable(*button);
    AcceptButtons(*button, bar);
    const int command = static_cast<int>(button->Tag);
    if (IsBoxCommand(command))
      MakeSizable(*button, 2 * GetSystemMetrics(SM_CXVSCROLL), GetScreenWidth() / 4,
                  [=](int width) { ComboResized(toolbar, command, width); });
  }
  if (HasSizableWidth(bar)) MakeWidthSizable(bar);
  if (bar.OwnerBar) return;
  if (IsAtSide()) MakeRowsSizable(bar);
  bar.OpenOverflow();
  // The overflow is opened so that its buttons can be edited too. This call goes no deeper, since
  // an overflow bar has an owner and returns above.
  if (TExtCommandBarForm* overflow = bar.GetOpenOverflow()) PrepareForEditing(*overflow->Bar);
}

void PaintEditingMarks(TCommandBar& bar) {
  if (!IsChosen(bar)) return;
  const int width = bar.GetWidth(), height = bar.GetHeight(), edge = LookPixels(2);
  FillRoundRect(bar.Canvas.GetHandle(), {0, 0, width, height}, 0, CLR_NONE, Look().Accent);
  if (HasSizableWidth(bar)) {
    const int left = MainBarOf(bar).RightSide ? 0 : width - edge;
    bar.Canvas.FillRectWithColor(EdgeColor, {left, 0, left + edge, height});
  }
  // The point at the very bottom lies on the grip whenever the bar has one, so this asks whether
  // there is a grip at all.
  if (IsOnRowGrip(bar, {0, height})) bar.Canvas.FillRectWithColor(EdgeColor, {0, height - edge, width, height});
  if (dropMark.Bar == &bar) bar.Canvas.FillRectWithColor(Look().Text, dropMark.Rect);
}
