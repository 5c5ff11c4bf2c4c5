// The menu bar of a top-level window. When a document window fills the frame, the bar also holds that window's buttons.
#include <algorithm>

#include "platform/Look.h"
#include "platform/user/Desktop.h"
#include "platform/user/MDI.h"
#include "platform/user/Menu.h"

namespace {

struct BarEntry {
  HWND window = nullptr;
  int entry = -1;
  bool operator==(const BarEntry&) const = default;
};
BarEntry hot, selected;  // under the mouse; chosen while the menu runs

// Places the entries from left to right, in more rows when the window is narrow. Returns the height.
int LayOut(Window& window, int width) {
  HMENU menu = window.Menu;
  int rowHeight = GetSystemMetrics(SM_CYMENU), margin = LookPixels(4);
  int right = width - DocumentButtonsWidth(window);
  int x = margin, y = 0;
  for (size_t i = 0; i < menu->Entries.size(); ++i) {
    QSize size = MeasureEntry(menu, static_cast<int>(i), window.Handle, true);
    if (!IsMenu(menu) || i >= menu->Entries.size()) break;
    rowHeight = std::max(rowHeight, size.height());
    if (x + size.width() > right && x > margin) x = margin, y += rowHeight;
    menu->Entries[i].Area = QRect(x, y, size.width(), rowHeight);
    x += size.width();
  }
  return y + rowHeight;
}

}  // namespace

int MenuBarHeight(Window& window) {
  if (window.Parent || window.MenuBarHidden || !IsMenu(window.Menu) || window.Menu->Entries.empty()) return 0;
  return LayOut(window, window.Bounds.width());
}

void DrawMenuBarOf(Window& window, HDC dc) {
  int height = MenuBarHeight(window);
  RECT bar{0, 0, window.Bounds.width(), height};
  FillRect(dc, &bar, window.Menu->Background ? window.Menu->Background : GetSysColorBrush(COLOR_MENUBAR));
  UINT cues = window.HiddenCues & UISF_HIDEACCEL ? ODS_NOACCEL : 0;
  for (size_t i = 0; IsMenu(window.Menu) && i < window.Menu->Entries.size(); ++i) {
    const BarEntry one{window.Handle, static_cast<int>(i)};
    UINT state = one == selected ? ODS_SELECTED : cues | (one == hot ? ODS_HOTLIGHT : 0);
    DrawEntry(window.Menu, one.entry, window.Handle, true, dc, state);
  }
  DrawDocumentButtons(window, dc, height);
}

void DrawMenuBarEntry(Window& window, int index, UINT state) {
  selected = state & ODS_SELECTED ? BarEntry{window.Handle, index} : BarEntry{};
  if (!IsMenu(window.Menu) || index < 0 || index >= GetMenuItemCount(window.Menu)) return;
  HDC dc = GetWindowDC(window.Handle);
  RECT area = ToRect(window.Menu->Entries[index].Area);
  FillRect(dc, &area, window.Menu->Background ? window.Menu->Background : GetSysColorBrush(COLOR_MENUBAR));
  UINT cues = window.HiddenCues & UISF_HIDEACCEL && !(state & ODS_SELECTED) ? ODS_NOACCEL : 0;
  DrawEntry(window.Menu, index, window.Handle, true, dc, state | cues);
  ReleaseDC(window.Handle, dc);
}

int MenuBarEntryAt(Window& window, QPoint screen) {
  QPoint point = screen - window.ScreenOrigin();
  if (!IsMenu(window.Menu) || !MenuBarHeight(window)) return -1;
  for (size_t i = 0; i < window.Menu->Entries.size(); ++i)
    if (window.Menu->Entries[i].Area.contains(point)) return static_cast<int>(i);
  return -1;
}

void MouseOverMenuBar(Window* window, LRESULT part, QPoint screen) {
  HWND handle = window && part == HTMENU ? window->Handle : nullptr;
  int entry = handle ? MenuBarEntryAt(*window, screen) : -1;
  if ((handle == hot.window && entry == hot.entry) || IsMenuRunning()) return;
  auto before = std::exchange(hot, {handle, entry});
  if (Window* old = FindWindow(before.window)) DrawMenuBarEntry(*old, before.entry, 0);
  if (entry >= 0) DrawMenuBarEntry(*window, entry, ODS_HOTLIGHT);
}

HMENU GetMenu(HWND handle) {
  Window* window = FindWindow(handle);
  return window && !window->Parent ? window->Menu : nullptr;
}

bool SetMenu(HWND handle, HMENU menu) {
  Window* window = FindWindow(handle);
  if (!window || window->Parent) return false;
  window->Menu = menu;
  SetWindowPos(handle, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
  return true;
}

bool DrawMenuBar(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window || !window->IsShown()) return false;
  // Entries may have come, gone, or need another row. The window is told of its new size only while it has the old one.
  const QRect client = window->Client;
  ComputeClientArea(*window);
  if (std::exchange(window->Client, client) != client)
    SetWindowPos(handle, nullptr, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
  else
    PaintFrame(*window);
  return true;
}
