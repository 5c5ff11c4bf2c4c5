// The record behind each menu handle, and how entries are measured and drawn. Only platform/ includes this.
#pragma once

#include "platform/user/Window.h"

struct MenuEntry {
  UINT Type = 0, State = 0, Id = 0;
  HMENU Submenu = nullptr;
  uintptr_t Data = 0;
  std::u16string Text;
  QRect Area;  // in the window that shows it

  bool IsSeparator() const { return Type & MFT_SEPARATOR; }
  bool IsEnabled() const { return !(State & MFS_GRAYED) && !IsSeparator(); }
};

struct HMENU_ {
  std::vector<MenuEntry> Entries;
  HBRUSH Background = nullptr;
};

// Where entries are drawn: a popup or a menu bar. `owner` hears WM_MEASUREITEM and WM_DRAWITEM.
QSize MeasureEntry(HMENU menu, int index, HWND owner, bool onBar);
void DrawEntry(HMENU menu, int index, HWND owner, bool onBar, HDC dc, UINT state);

// The entry that a letter chooses by its mark "&", or by its first letter; -1 for none.
int EntryForLetter(HMENU menu, WCHAR letter, int after);

int MenuBarEntryAt(Window& window, QPoint screen);  // -1 for none
void DrawMenuBarEntry(Window& window, int index, UINT state);
void MouseOverMenuBar(Window* window, LRESULT part, QPoint screen);

void CancelMenu();  // takes the open one off the screen at once

// While a menu or a drop-down list is open, mouse events outside the program come here too.
class MouseGrab {
 public:
  MouseGrab();
  ~MouseGrab();
  MouseGrab(const MouseGrab&) = delete;

 private:
  HWND grabbed_ = nullptr;
};
