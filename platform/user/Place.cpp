// Where windows are: place and size, order, visibility, minimized and maximized, parents and owners.
#include <algorithm>

#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/MDI.h"
#include "platform/user/Units.h"
#include "platform/user/Window.h"

namespace {

bool IsTopmost(const Window& window) { return window.ExStyle & WS_EX_TOPMOST; }

// A window lying outside the monitors still gets the work area of the nearest one, so maximizing
// has a rectangle to fill.
QRect WorkArea(const Window& window) {
  MONITORINFO info;
  GetMonitorInfo(MonitorFromWindow(window.Handle, MONITOR_DEFAULTTONEAREST), &info);
  return ToQRect(info.rcWork);
}

// Puts the window behind another one, or to an end of its siblings; topmost windows stay together in front.
void Reorder(Window& window, HWND insertAfter) {
  // This is the live list, front first: the erase and insert below change the real order, and
  // whoever walks it for drawing or searching sees the new one.
  auto& siblings = window.Siblings();
  if (!window.Parent) {
    if (insertAfter == HWND_TOPMOST) window.ExStyle |= WS_EX_TOPMOST;
    if (insertAfter == HWND_NOTOPMOST || insertAfter == HWND_BOTTOM) window.ExStyle &= ~WS_EX_TOPMOST;
    // Going behind a plain window costs the window its topmost flag; otherwise a topmost window
    // would end up among the plain ones.
    Window* before = FindWindow(insertAfter);
    if (before && !IsTopmost(*before)) window.ExStyle &= ~WS_EX_TOPMOST;
  }
  // The copy is compared after the insert to find out whether the order changed at all.
  std::vector<Window*> was = siblings;
  std::erase(siblings, &window);
  // Taken after the erase, because that invalidates iterators. The front is the default, used for
  // children and for topmost windows when insertAfter is not found among the siblings.
  auto place = siblings.begin();
  auto firstPlain = [&] {
    return std::find_if(siblings.begin(), siblings.end(), [](Window* other) { return !IsTopmost(*other); });
  };
  // With top-level windows A (topmost), B and C, Reorder(C, HWND_TOP) first takes C out, finds no
  // sibling to follow, and places C before the first plain window: A, C, B. A child in the same
  // case goes to the very front.
  if (insertAfter == HWND_BOTTOM)
    place = siblings.end();
  else if (auto found = std::find(siblings.begin(), siblings.end(), FindWindow(insertAfter)); found != siblings.end())
    place = found + 1;
  else if (!window.Parent && !IsTopmost(window))
    place = firstPlain();
  siblings.insert(place, &window);
  // An unchanged order ends here, so it costs no new layout version and no painting, and the owned
  // windows are not visited either.
  if (siblings == was) return;
  ++LayoutVersion;
  if (window.Parent && window.IsShown()) {
    // What it covered or uncovered is painted anew.
    InvalidateAll(window);
    for (Window* other : siblings)
      if (other != &window && other->IsVisible() && other->Bounds.intersects(window.Bounds)) InvalidateAll(*other);
  } else if (window.Desktop && window.IsVisible()) {
    // The desktop window is told just one of two things: true for every insertAfter except
    // HWND_BOTTOM, however exact the place in the list is.
    window.Desktop->Reorder(insertAfter != HWND_BOTTOM);
  }
  // Owned windows stay in front of their owner.
  if (!window.Parent && insertAfter != HWND_BOTTOM)
    for (Window* owned : std::vector<Window*>(TopLevels))
      if (owned->Owner == &window && owned->IsVisible() &&
          std::find(TopLevels.begin(), TopLevels.end(), owned) > std::find(TopLevels.begin(), TopLevels.end(), &window))
        Reorder(*owned, HWND_TOP);
}

// The area is in the parent's client coordinates, as are the children's Bounds. Visible children
// that touch it are painted whole, because what was hidden or moved away may have covered them as
// well as the parent.
void InvalidateUnder(Window& parent, const QRect& area) {
  Invalidate(parent, area, true);
  for (Window* child : parent.Children)
    if (child->IsVisible() && child->Bounds.intersects(area)) InvalidateAll(*child);
}

// The image of a top-level window, and its window on the desktop, follow the record.
void UpdateDesktop(Window& window, bool fromDesktop) {
  if (!window.Desktop) return;
  window.Desktop->ResizeImage(window.Bounds.size());
  // A change that came from the desktop needs only the new image size. Sending limits and place
  // back would answer the desktop with its own news.
  if (fromDesktop) return;
  window.Desktop->ApplySizeLimits(window);
  // Minimized and maximized places are left to setWindowStates in SetState; placing the window
  // here would work against that.
  if (window.State == ShowState::Normal) window.Desktop->Place(window);
}

void SendSizeAndMove(Window& window, const QRect& before, const QRect& clientBefore, ShowState stateBefore) {
  // The handler of WM_SIZE may destroy the window, so the handle is kept aside and looked up
  // before the window is touched again.
  HWND handle = window.Handle;
  // A change of state is reported even if the client size stayed the same, since the state travels
  // in wParam.
  if (window.Client.size() != clientBefore.size() || window.State != stateBefore) {
    WPARAM how = window.State == ShowState::Minimized   ? SIZE_MINIMIZED
                 : window.State == ShowState::Maximized ? SIZE_MAXIMIZED
                                                        : SIZE_RESTORED;
    Call(window, WM_SIZE, how, MAKELPARAM(window.Client.width(), window.Client.height()));
  }
  // WM_MOVE carries the corner of the client area, not of the frame: with Bounds at (10, 10) and
  // Client at (3, 25) it says (13, 35).
  if (FindWindow(handle) && window.Bounds.topLeft() != before.topLeft())
    Call(window, WM_MOVE, 0, MAKELPARAM(window.Bounds.x() + window.Client.x(), window.Bounds.y() + window.Client.y()));
}

// Takes new bounds: computes the client area and paints again what that asks for. Tells nobody.
void TakeBounds(Window& window, const QRect& bounds, UINT flags, bool fromDesktop) {
  QRect before = window.Bounds, clientBefore = window.Client;
  window.Bounds = bounds;
  // Normal follows Bounds only in the normal state, so the place to restore to survives minimizing
  // and maximizing.
  if (window.State == ShowState::Normal) window.Normal = bounds;
  ++LayoutVersion;
  // Client is relative to the window's own corner, so a mere move leaves it as it is and needs no
  // WM_NCCALCSIZE.
  if (before.size() != bounds.size() || flags & SWP_FRAMECHANGED) ComputeClientArea(window);
  if (!window.Parent) UpdateDesktop(window, fromDesktop);
  if (!window.IsShown() || flags & SWP_NOREDRAW) return;
  bool moved = before.topLeft() != bounds.topLeft(), resized = before.size() != bounds.size();
  // The old bounds are painted anew in the parent, since the child may no longer cover them.
  if (window.Parent && (moved || resized)) InvalidateUnder(*window.Parent, before);
  // Decides whether a new size spoils the whole client area or just adds strips: redraw styles,
  // SWP_NOCOPYBITS or a client area that shifted inside the frame ask for the whole.
  bool wholeClient = window.Class->Style & (CS_HREDRAW | CS_VREDRAW) || flags & SWP_NOCOPYBITS ||
                     window.Client.topLeft() != clientBefore.topLeft() || window.Class->Style & CS_SAVEBITS;
  // A top-level window that only moved is not painted, because its image goes along with its
  // desktop window. A moved child has to be drawn at its new place.
  if ((window.Parent && moved) || (resized && wholeClient) || flags & SWP_FRAMECHANGED) {
    InvalidateAll(window);
  } else if (resized) {
    window.FrameDirty = true;
    // Only what the client area gained is invalid: growing from 100x80 to 120x80 leaves the strip
    // from x = 100, 20 wide. Shrinking leaves an empty region, and the frame alone is drawn again.
    Invalidate(window, QRegion(QRect(QPoint(), window.Client.size())) - QRect(QPoint(), clientBefore.size()), true);
  }
}

void Show(Window& window, bool visible) {
  if (window.IsVisible() == visible) return;
  // The flip is right only after the check above, which returns when the window already is as
  // wanted.
  window.Style ^= WS_VISIBLE;
  ++LayoutVersion;
  // Children have no desktop window, so showing and hiding them is a matter of painting. When
  // hiding, the style has already changed, so InvalidateUnder passes over this window and paints
  // what lay beneath it.
  if (window.Parent) {
    if (visible)
      InvalidateAll(window);
    else if (window.Parent->IsShown())
      InvalidateUnder(*window.Parent, window.Bounds);
    return;
  }
  if (!visible) {
    if (!window.Desktop) return;
    window.Desktop->hide();
    MouseRootHidden(window.Handle);
    return;
  }
  if (window.Bounds.isEmpty()) return;  // it only stands for others
  // The desktop window is made at the first showing, so a top-level window that was never shown
  // has none, and code elsewhere must check for that.
  if (!window.Desktop) {
    window.Desktop = std::make_unique<DesktopWindow>(window);
    if (window.State == ShowState::Maximized) {  // before it was ever shown
      // The normal place is handed over before the maximized state, so that the desktop window has
      // a place to return to.
      window.Desktop->setGeometry(ToUnits(window.Normal));
      window.Desktop->setWindowStates(Qt::WindowMaximized);
    }
  }
  // Image size and invalidation come before Appear, so the window does not come up with an image
  // of an old size or old content.
  UpdateDesktop(window, false);
  InvalidateAll(window);
  window.Desktop->Appear(window);
  if (window.ExStyle & WS_EX_TOPMOST || window.Desktop->IsPopup()) window.Desktop->Reorder(true);
}

// The way of every change: the window may adjust it first, and is told afterwards. False when the window is gone.
bool ChangePlace(Window& window, HWND insertAfter, QRect bounds, UINT flags, ShowState state,
                 bool fromDesktop = false) {
  // Each message sent below may destroy the window and leave the reference dangling. The handle
  // outlives it, and FindWindow(handle) is asked after those calls.
  HWND handle = window.Handle;
  QRect before = window.Bounds, clientBefore = window.Client;
  ShowState stateBefore = window.State;
  WINDOWPOS position{handle, insertAfter, bounds.x(), bounds.y(), bounds.width(), bounds.height(), flags};
  // These flags go into the message first; the window's handler sees that place or size stays, and
  // can clear a flag to change it after all.
  if (bounds.topLeft() == before.topLeft()) position.flags |= SWP_NOMOVE;
  if (bounds.size() == before.size()) position.flags |= SWP_NOSIZE;
  // The new state and its styles are set before WM_WINDOWPOSCHANGING, so handlers already see
  // them. SWP_FRAMECHANGED forces a new client area even when the bounds happen to be equal.
  if (state != stateBefore) {
    if (stateBefore == ShowState::Normal) window.Normal = before;
    window.State = state;
    // Minimizing leaves WasMaximized alone, so it still tells what the window was before.
    if (state != ShowState::Minimized) window.WasMaximized = state == ShowState::Maximized;
    window.Style &= ~(WS_MINIMIZE | WS_MAXIMIZE);
    window.Style |= state == ShowState::Minimized ? WS_MINIMIZE : state == ShowState::Maximized ? WS_MAXIMIZE : 0;
    flags |= SWP_FRAMECHANGED;
  }
  if (!(flags & SWP_NOSENDCHANGING)) {
    CallWith(window, WM_WINDOWPOSCHANGING, 0, &position);
    if (!FindWindow(handle)) return false;
    // The flags win over the numbers: if only the size changes, SWP_NOMOVE is set, and a handler
    // that writes a new x without clearing that flag moves nothing. Negative sizes become 0.
    QRect adjusted(
        position.flags & SWP_NOMOVE ? before.topLeft() : QPoint(position.x, position.y),
        position.flags & SWP_NOSIZE ? before.size() : QSize(std::max(position.cx, 0), std::max(position.cy, 0)));
    // If the handler changed what the desktop asked for, the desktop window no longer agrees with
    // the record and has to be placed by UpdateDesktop like in any other change.
    fromDesktop &= adjusted == bounds;
    bounds = adjusted;
    // The handler's flags replace the caller's, but it cannot take away SWP_FRAMECHANGED, which a
    // change of state depends on.
    flags = position.flags | (flags & SWP_FRAMECHANGED);
  }
  if (!(flags & SWP_NOZORDER)) Reorder(window, position.hwndInsertAfter);
  if (bounds != before || flags & SWP_FRAMECHANGED) TakeBounds(window, bounds, flags, fromDesktop);
  if (flags & SWP_HIDEWINDOW && window.IsVisible()) {
    Show(window, false);
    ForgetFocus(window);
  }
  // Showing comes after order and bounds, so the window appears at its new place.
  if (flags & SWP_SHOWWINDOW) Show(window, true);
  if (!FindWindow(handle)) return false;
  constexpr UINT nothing = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER;
  // If nothing came of it, the window is not told. MoveWindow to the present place, for example,
  // ends here with SWP_NOMOVE, SWP_NOSIZE and SWP_NOZORDER all set.
  if ((flags & nothing) == nothing && !(flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW | SWP_FRAMECHANGED))) return true;
  position = {handle, insertAfter, bounds.x(), bounds.y(), bounds.width(), bounds.height(), flags};
  CallWith(window, WM_WINDOWPOSCHANGED, 0, &position);
  if (FindWindow(handle)) SendSizeAndMove(window, before, clientBefore, stateBefore);
  return FindWindow(handle);
}

// Where a window goes when it is minimized, maximized or restored.
QRect PlaceFor(Window& window, ShowState state) {
  if (state == ShowState::Normal) {
    if (!(window.ExStyle & WS_EX_MDICHILD)) return window.Normal;
    // Its room may have become smaller meanwhile.
    const QSize room = window.Parent->Client.size(), size = window.Normal.size().boundedTo(room);
    return {std::clamp(window.Normal.x(), 0, room.width() - size.width()),
            std::clamp(window.Normal.y(), 0, room.height() - size.height()), size.width(), size.height()};
  }
  if (state == ShowState::Maximized) {
    QRect whole = window.Parent ? QRect(QPoint(), window.Parent->Client.size()) : WorkArea(window);
    // The whole area is only a proposal: the handler of WM_GETMINMAXINFO may write another size
    // and position, and those two are what is used. The track sizes are filled in but not read
    // here.
    MINMAXINFO limits{{}, {whole.width(), whole.height()}, {whole.x(), whole.y()}, {1, 1}, {INT32_MAX, INT32_MAX}};
    CallWith(window, WM_GETMINMAXINFO, 0, &limits);
    return QRect(limits.ptMaxPosition.x, limits.ptMaxPosition.y, limits.ptMaxSize.x, limits.ptMaxSize.y);
  }
  // A minimized top-level window keeps its bounds; making it disappear is the desktop's part.
  if (!window.Parent) return window.Bounds;
  // Along the lower edge of the parent, one beside the other.
  int height = GetSystemMetrics(SM_CYCAPTION) + 2 * FrameThickness(window.Style & ~WS_MAXIMIZE, window.ExStyle, false);
  // At least one column, or a parent narrower than one minimized window would lead to a division
  // by zero below.
  int width = 6 * height, columns = std::max(1, window.Parent->Client.width() / width);
  for (int place = 0;; ++place) {
    // Places fill rows from the bottom up. With height 30, width 180 and a parent of 400x300 there
    // are two columns: (0, 270), (180, 270), then (0, 240). The search ends because finitely many
    // siblings can block finitely many places.
    QRect free(place % columns * width, window.Parent->Client.height() - (place / columns + 1) * height, width, height);
    if (std::ranges::none_of(window.Parent->Children, [&](Window* sibling) {
          return sibling != &window && sibling->IsVisible() && sibling->State == ShowState::Minimized &&
                 sibling->Bounds.intersects(free);
        })) {
      return free;
    }
  }
}

void SetState(Window& window, ShowState state) {
  if (window.State == state) return;
  if (window.State == ShowState::Normal) window.Normal = window.Bounds;
  if (!ChangePlace(window, nullptr, PlaceFor(window, state), SWP_NOZORDER | SWP_NOACTIVATE, state)) return;
  // The record has the new state before the desktop window gets it, so if minimizing is reported
  // back, GeometryFromDesktop finds nothing new and sends no second WM_SIZE. Minimizing adds to
  // the present desktop states; the other two replace them.
  if (window.Desktop)
    window.Desktop->setWindowStates(state == ShowState::Minimized ? window.Desktop->windowStates() | Qt::WindowMinimized
                                    : state == ShowState::Maximized ? Qt::WindowMaximized
                                                                    : Qt::WindowNoState);
}

}  // namespace

// The window's own procedure decides the frame: it gets the window's rectangle with its corner at
// (0, 0) and shrinks it. For 200x150, a frame of 3 at the sides and below and 25 on top leaves (3,
// 25) with 194x122.
void ComputeClientArea(Window& window) {
  NCCALCSIZE_PARAMS params{};
  params.rgrc[0] = ToRect(QRect(QPoint(), window.Bounds.size()));
  CallWith(window, WM_NCCALCSIZE, 0, &params);
  window.Client = ToQRect(params.rgrc[0]);
  // A window smaller than its frame would get a negative client size; it becomes 0 instead.
  if (window.Client.width() < 0) window.Client.setWidth(0);
  if (window.Client.height() < 0) window.Client.setHeight(0);
  ++LayoutVersion;
}

void GeometryFromDesktop(Window& window, const QRect& bounds, ShowState state) {
  if (!window.Desktop || !window.IsVisible()) return;
  // The bounds given for a minimized window are not taken, so the record keeps the last real ones.
  // Coming back differs in state and therefore goes through ChangePlace.
  if (state == ShowState::Minimized) {
    if (window.State != state) {
      window.State = state;
      Call(window, WM_SIZE, SIZE_MINIMIZED);
    }
    return;
  }
  // News that matches the record is dropped, which ends the exchange when the desktop merely
  // confirms a place it was given.
  if (bounds != window.Bounds || state != window.State)
    ChangePlace(window, nullptr, bounds, SWP_NOZORDER | SWP_NOACTIVATE, state, true);
}

bool SetWindowPos(HWND handle, HWND insertAfter, int x, int y, int width, int height, UINT flags) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  QRect bounds(flags & SWP_NOMOVE ? window->Bounds.topLeft() : QPoint(x, y),
               flags & SWP_NOSIZE ? window->Bounds.size() : QSize(std::max(width, 0), std::max(height, 0)));
  // A window destroyed by its own handlers still counts as success; false is for a handle that was
  // unknown from the start.
  if (!ChangePlace(*window, insertAfter, bounds, flags, window->State)) return true;
  // Asked after the change, because SWP_SHOWWINDOW may just have made the window visible. Children
  // are not activated this way.
  bool activates = !(flags & (SWP_NOACTIVATE | SWP_HIDEWINDOW)) && !window->Parent && window->IsVisible();
  if (activates) ActivateWindow(window, WA_ACTIVE);
  return true;
}

bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint) {
  return SetWindowPos(window, nullptr, x, y, width, height,
                      SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0 : SWP_NOREDRAW));
}

bool ShowWindow(HWND handle, int command) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  bool wasVisible = window->IsVisible(), visible = command != SW_HIDE;
  // WM_SHOWWINDOW goes out before anything changes, and only if the visibility will change. The
  // result of ShowWindow is the earlier visibility, not success.
  if (visible != wasVisible) {
    Call(*window, WM_SHOWWINDOW, visible);
    if (!FindWindow(handle)) return wasVisible;
  }
  if (command == SW_HIDE) {
    Show(*window, false);
    ForgetFocus(*window);
    return wasVisible;
  }
  // The state is set before the window is shown, so it first appears in its final form. Commands
  // not named here, such as SW_SHOW and SW_SHOWNA, leave the state alone.
  if (command == SW_SHOWMAXIMIZED)
    SetState(*window, ShowState::Maximized);
  else if (command == SW_MINIMIZE || command == SW_SHOWMINIMIZED || command == SW_SHOWMINNOACTIVE)
    SetState(*window, ShowState::Minimized);
  else if (command == SW_RESTORE && window->State == ShowState::Minimized && ComesBackMaximized(*window))
    SetState(*window, ShowState::Maximized);
  else if (command == SW_SHOWNORMAL || command == SW_RESTORE || command == SW_SHOWNOACTIVATE)
    SetState(*window, ShowState::Normal);
  if (!FindWindow(handle)) return wasVisible;
  Show(*window, true);
  // These commands neither raise nor activate the window.
  bool quiet =
      command == SW_SHOWNA || command == SW_SHOWNOACTIVATE || command == SW_SHOWMINNOACTIVE || command == SW_MINIMIZE;
  if (!quiet && !window->Parent) {
    Reorder(*window, HWND_TOP);
    if (!(window->ExStyle & WS_EX_NOACTIVATE)) ActivateWindow(window, WA_ACTIVE);
  }
  if (command == SW_MINIMIZE) ForgetFocus(*window);
  return wasVisible;
}

void RaiseWindow(Window& window) { Reorder(window, HWND_TOP); }

bool IsWindowVisible(HWND handle) {
  Window* window = FindWindow(handle);
  for (; window; window = window->Parent)
    if (!window->IsVisible()) return false;
  // The loop ends with a null pointer both for an unknown handle and after passing the topmost
  // parent, so a second lookup tells the two apart.
  return FindWindow(handle);
}

bool IsIconic(HWND handle) {
  Window* window = FindWindow(handle);
  return window && window->State == ShowState::Minimized;
}

bool IsZoomed(HWND handle) {
  Window* window = FindWindow(handle);
  return window && window->State == ShowState::Maximized;
}

bool GetWindowPlacement(HWND handle, WINDOWPLACEMENT* placement) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  // The rectangle comes from Normal, not Bounds, so a maximized or minimized window reports where
  // it would be restored.
  UINT command = window->State == ShowState::Minimized   ? SW_SHOWMINIMIZED
                 : window->State == ShowState::Maximized ? SW_SHOWMAXIMIZED
                                                         : SW_SHOWNORMAL;
  *placement = {0, command, {-1, -1}, {-1, -1}, ToRect(window->Normal)};
  return true;
}

bool SetWindowPlacement(HWND handle, const WINDOWPLACEMENT* placement) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  QRect normal = ToQRect(placement->rcNormalPosition);
  // A window in the normal state moves at once; otherwise the rectangle is just remembered for the
  // next restore.
  if (window->State == ShowState::Normal)
    SetWindowPos(handle, nullptr, normal.x(), normal.y(), normal.width(), normal.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
  else
    window->Normal = normal;
  // A hidden window in the normal state stays hidden when SW_SHOWNORMAL is asked for; other
  // combinations go on to ShowWindow.
  if (FindWindow(handle) &&
      (placement->showCmd != SW_SHOWNORMAL || window->State != ShowState::Normal || window->IsVisible()))
    ShowWindow(handle, static_cast<int>(placement->showCmd));
  return true;
}

bool GetWindowRect(HWND handle, RECT* rect) {
  Window* window = FindWindow(handle);
  if (window) *rect = ToRect(QRect(window->ScreenOrigin(), window->Bounds.size()));
  return window;
}

bool GetClientRect(HWND handle, RECT* rect) {
  Window* window = FindWindow(handle);
  if (window) *rect = {0, 0, window->Client.width(), window->Client.height()};
  return window;
}

bool ClientToScreen(HWND handle, POINT* point) {
  Window* window = FindWindow(handle);
  if (window) *point = ToPoint(ToQPoint(*point) + window->ClientOrigin());
  return window;
}

bool ScreenToClient(HWND handle, POINT* point) {
  Window* window = FindWindow(handle);
  if (window) *point = ToPoint(ToQPoint(*point) - window->ClientOrigin());
  return window;
}

// Goes by way of the screen. A handle that FindWindow does not know leaves the point as it is, so
// it stands for screen coordinates. With client origins (100, 50) and (30, 20), the point (5, 5)
// becomes (105, 55) and then (75, 35).
void MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
  for (UINT i = 0; i < count; ++i) {
    ClientToScreen(from, &points[i]);
    ScreenToClient(to, &points[i]);
  }
}

// A top-level window has no parent and answers with its owner, if there is one.
HWND GetParent(HWND handle) {
  Window* window = FindWindow(handle);
  return window ? HandleOf(window->Parent ? window->Parent : window->Owner) : nullptr;
}

bool IsChild(HWND parentHandle, HWND handle) {
  Window* parent = FindWindow(parentHandle);
  Window* window = FindWindow(handle);
  return parent && window && parent != window && parent->Contains(*window);
}

HWND GetWindow(HWND handle, UINT relation) {
  Window* window = FindWindow(handle);
  if (!window) return nullptr;
  if (relation == GW_OWNER) return HandleOf(window->Owner);
  if (relation == GW_CHILD) return window->Children.empty() ? nullptr : window->Children.front()->Handle;
  auto& siblings = window->Siblings();
  if (relation == GW_HWNDFIRST) return siblings.front()->Handle;
  if (relation == GW_HWNDLAST) return siblings.back()->Handle;
  // The siblings run from front to back, so the previous one lies nearer to the front. Relations
  // not handled above are answered like GW_HWNDNEXT.
  auto place = std::find(siblings.begin(), siblings.end(), window);
  if (relation == GW_HWNDPREV) return place == siblings.begin() ? nullptr : place[-1]->Handle;
  return place + 1 == siblings.end() ? nullptr : place[1]->Handle;
}

HWND GetAncestor(HWND handle, UINT which) {
  Window* window = FindWindow(handle);
  return window ? window->Root().Handle : nullptr;
}

bool EnumThreadWindows(const std::function<bool(HWND)>& callback) {
  // Handles are copied first, because the callback may create, destroy or reorder windows. Those
  // gone by their turn are skipped.
  std::vector<HWND> handles;
  for (Window* window : TopLevels) handles.push_back(window->Handle);
  for (HWND handle : handles)
    if (FindWindow(handle) && !callback(handle)) return false;
  return true;
}

HWND GetLastActivePopup(HWND handle) {
  Window* owner = FindWindow(handle);
  if (!owner) return nullptr;
  // Each window is followed up its chain of owners, starting with itself, so popups of popups
  // count and the owner itself can be the answer.
  for (Window* window : TopLevels)  // the one that was active last is in front
    for (Window* above = window; above; above = above->Owner)
      if (above == owner && window->IsVisible() && !(window->ExStyle & WS_EX_NOACTIVATE)) return window->Handle;
  return handle;
}
