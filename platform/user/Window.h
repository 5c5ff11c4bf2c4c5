// The record behind each window handle, and what the files of this folder use of each other.
// Only platform/ includes this.
//
// All windows form trees: a top-level window at the root, its child windows below. Only a root has a window of the
// desktop (Desktop.h) with one image of its whole area; its children draw on their parts of that image.
#pragma once

#include <QRect>
#include <QRegion>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/User.h"

class DesktopWindow;
class DropTarget;

struct WindowClass {
  std::u16string Name;
  UINT Style = 0;
  WNDPROC Procedure = nullptr;
  HICON Icon = nullptr;
  HCURSOR Cursor = nullptr;
  HBRUSH Background = nullptr;
};

struct ScrollBar {
  int Min = 0, Max = 0, Position = 0, TrackPosition = 0;
  int Page = 0;
  int LastPosition() const { return Max - (Page > 0 ? Page - 1 : 0); }
};

// What a standard control keeps for its window.
struct ControlData {
  virtual ~ControlData() = default;
  virtual bool ShowsFocus() const { return false; }  // by its frame
};

enum class ShowState : uint8_t { Normal, Minimized, Maximized };

struct Window {
  HWND Handle = nullptr;
  std::shared_ptr<const WindowClass> Class;
  WNDPROC Procedure = nullptr;
  DWORD Style = 0, ExStyle = 0;
  intptr_t Id = 0, UserData = 0;
  std::u16string Text;
  std::map<std::u16string, void*, std::less<>> Properties;

  Window* Parent = nullptr;       // of a child window
  Window* Owner = nullptr;        // of a top-level window
  std::vector<Window*> Children;  // the uppermost first
  QRect Bounds;                   // in the parent's client area; on the screen for a top-level window
  QRect Client;                   // within Bounds, counted from its corner
  bool MenuBarHidden = false;
  QRect Normal;  // Bounds while neither minimized nor maximized
  ShowState State = ShowState::Normal;
  bool WasMaximized = false;  // is so, or was before it was minimized

  QRegion Update;             // what is to be painted, in client coordinates
  bool EraseFirst = false;    // ... and its background too
  bool FrameDirty = false;    // the frame is to be painted
  bool RedrawLocked = false;  // WM_SETREDRAW false

  HMENU Menu = nullptr;
  HMENU SystemMenu = nullptr;
  HICON SmallIcon = nullptr, BigIcon = nullptr;
  ScrollBar Bars[2];    // SB_HORZ, SB_VERT
  WORD HiddenCues = 0;  // UISF_ flags
  DropTarget* Drop = nullptr;
  bool AcceptsFiles = false;
  bool Destroying = false;

  std::unique_ptr<ControlData> Data;
  std::unique_ptr<DesktopWindow> Desktop;  // of a top-level window that has been shown

  bool IsVisible() const { return Style & WS_VISIBLE; }
  bool IsShown() const;  // with all its parents
  bool IsEnabled() const { return !(Style & WS_DISABLED); }
  Window& Root();
  bool Contains(const Window& other) const;  // itself or a window below it
  QPoint ScreenOrigin() const;               // of Bounds
  QPoint ClientOrigin() const { return ScreenOrigin() + Client.topLeft(); }
  std::vector<Window*>& Siblings();
};

Window* FindWindow(HWND handle);  // nullptr for a handle that is not (or no longer) a window
inline HWND HandleOf(const Window* window) { return window ? window->Handle : nullptr; }

// Top-level windows, the uppermost first.
extern std::vector<Window*> TopLevels;

// Calls the window's procedure. The record stays readable until the outermost call has returned, even when the window
// was destroyed meanwhile.
LRESULT Call(Window& window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
template <typename T>
LRESULT CallWith(Window& window, UINT message, WPARAM wParam, T* record) {
  return Call(window, message, wParam, reinterpret_cast<LPARAM>(record));
}
// Sends WM_COMMAND with a notification to the parent of a control.
void NotifyParent(Window& control, WORD code);

inline QRect ToQRect(const RECT& r) { return QRect(r.left, r.top, r.right - r.left, r.bottom - r.top); }
inline RECT ToRect(const QRect& r) { return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()}; }
inline POINT ToPoint(const QPoint& p) { return {p.x(), p.y()}; }
inline QPoint ToQPoint(const POINT& p) { return QPoint(p.x, p.y); }

// --- Place.cpp ---
void ComputeClientArea(Window& window);
void RaiseWindow(Window& window);
void GeometryFromDesktop(Window& window, const QRect& bounds, ShowState state);

// --- Painting.cpp ---
extern unsigned LayoutVersion;  // counts the changes of place, order and visibility
// The part of a window that can be seen, in its root's image.
QRegion VisibleRegion(Window& window, bool withFrame);
void Invalidate(Window& window, const QRegion& region, bool erase);  // in client coordinates
void InvalidateAll(Window& window);                                  // with its frame and its children
Window* FindWindowToPaint();
void FillBackground(Window& window, HDC dc);

// --- Focus.cpp ---
struct FocusState {
  HWND Active = nullptr, Focus = nullptr, Capture = nullptr;
  bool ProgramActive = false;
};
extern FocusState Input;
void ActivateWindow(Window* window, WPARAM how);
void DesktopActivated(HWND window);  // nullptr: another program is in front
void ForgetFocus(Window& window);    // it was hidden, disabled or is being destroyed

// --- Frame.cpp: what lies round the client area ---
QRect ClientAreaOf(const Window& window, QSize size);
int FrameThickness(DWORD style, DWORD exStyle, bool topLevel);
bool HasCaption(const Window& window);
int MenuBarHeight(Window& window);
LRESULT HitTestFrame(Window& window, QPoint screen);
void PaintFrame(Window& window);
void PressFrame(Window& window, LRESULT part, QPoint screen);
void MoveOrSizeByUser(Window& window, LRESULT part);

// --- ScrollBars.cpp ---
struct ScrollBarData : ControlData {
  ScrollBar Bar;
};
struct ScrollBarParts {
  QRect First, Last, Track, Thumb;
};
ScrollBarParts LayOutScrollBar(const ScrollBar& bar, QRect area, bool vertical);
enum class ScrollPart { None, First, Last, Thumb, Before, After };
ScrollPart ScrollPartAt(const ScrollBarParts& parts, QPoint point, bool vertical);
HBRUSH ScrollBarBrush(const Window& window);  // in a field or a list, their own colour
void DrawScrollBar(HDC dc, const Window& window, const ScrollBar& bar, QRect area, bool vertical, ScrollPart hot,
                   ScrollPart pressed);
// Follows a press on a bar until its release; `area` on the screen.
void TrackScrollBar(Window& window, int which, QPoint screen);
QRect ScrollBarArea(const Window& window, int which);  // within Bounds; empty without a bar

// --- Caret.cpp ---
QRect CaretPlaceOn(const Window& root);  // in the root's image; empty while it is elsewhere
QRect CaretRectOn(const Window& root);   // empty too while it is not to be seen
void DrawCaretOn(class QPainter& painter, const QRect& rect);
void BlinkCaret();
int CaretWait();  // milliseconds to the next blink, -1 without a caret
void CaretWindowGone(Window& window);

// --- Timers in Queue.cpp, and others that must forget a window ---
void KillTimersOf(HWND window);
void ForgetMessagesOf(HWND window);
void ForgetClipboardListener(HWND window);

// --- Cursor.cpp ---
void ShowCursorFor(Window& root);

// --- MenuBar.cpp, MenuLoop.cpp ---
void DrawMenuBarOf(Window& window, HDC dc);
void RunMenuBar(Window& window, QPoint screen);      // a press on the bar
void RunMenuBarByKey(Window& window, WCHAR letter);  // 0: the first entry, without opening it
bool IsMenuRunning();

// Registers the standard controls (Controls.h) and MDICLIENT.
void RegisterStandardClasses();
void RegisterClassFor(const WCHAR* name, WNDPROC procedure, UINT style, int cursor);
