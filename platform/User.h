// Windows: classes, windows and their order, the queue of messages, input, focus, timers, painting, scroll bars, frames
// with child documents, metrics and monitors. Messages.h has the numbers, Keys.h the keyboard, Menus.h the menus.
// Everything here belongs to the user-interface thread, except SendMessage, PostMessage and IsWindow.
#pragma once

#include <functional>

#include "platform/Gdi.h"
#include "platform/Keys.h"
#include "platform/Menus.h"
#include "platform/Messages.h"
#include "platform/Types.h"

// --- Window classes ---

using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

constexpr UINT CS_VREDRAW = 0x0001, CS_HREDRAW = 0x0002, CS_DBLCLKS = 0x0008;
constexpr UINT CS_SAVEBITS = 0x0800, CS_DROPSHADOW = 0x00020000;

struct WNDCLASSW {
  UINT style = 0;
  WNDPROC lpfnWndProc = nullptr;
  HICON hIcon = nullptr;
  HCURSOR hCursor = nullptr;
  HBRUSH hbrBackground = nullptr;  // a brush, or a system colour's index + 1
  const WCHAR* lpszClassName = nullptr;
};

// Names are compared without regard to case. Returns 0 when the name is taken.
ATOM RegisterClassW(const WNDCLASSW* info);
bool GetClassInfoW(const WCHAR* name, WNDCLASSW* info);

// --- Windows ---

constexpr DWORD WS_POPUP = 0x80000000, WS_CHILD = 0x40000000, WS_MINIMIZE = 0x20000000;
constexpr DWORD WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000, WS_CLIPSIBLINGS = 0x04000000;
constexpr DWORD WS_CLIPCHILDREN = 0x02000000, WS_MAXIMIZE = 0x01000000, WS_CAPTION = 0x00C00000, WS_BORDER = 0x00800000;
constexpr DWORD WS_DLGFRAME = 0x00400000, WS_VSCROLL = 0x00200000, WS_HSCROLL = 0x00100000, WS_SYSMENU = 0x00080000;
constexpr DWORD WS_THICKFRAME = 0x00040000, WS_GROUP = 0x00020000, WS_TABSTOP = 0x00010000;
constexpr DWORD WS_MINIMIZEBOX = 0x00020000, WS_MAXIMIZEBOX = 0x00010000, WS_OVERLAPPEDWINDOW = 0x00CF0000;
constexpr DWORD WS_EX_DLGMODALFRAME = 0x00000001, WS_EX_NOPARENTNOTIFY = 0x00000004, WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020, WS_EX_MDICHILD = 0x00000040, WS_EX_TOOLWINDOW = 0x00000080;
constexpr DWORD WS_EX_WINDOWEDGE = 0x00000100, WS_EX_CLIENTEDGE = 0x00000200, WS_EX_CONTEXTHELP = 0x00000400;
constexpr DWORD WS_EX_CONTROLPARENT = 0x00010000, WS_EX_STATICEDGE = 0x00020000;
constexpr DWORD WS_EX_NOACTIVATE = 0x08000000;
constexpr int CW_USEDEFAULT = INT32_MIN;

// `menu` is the menu of a top-level window, or the id of a child window. nullptr when the class is unknown or the
// window refused (WM_NCCREATE false, WM_CREATE -1).
HWND CreateWindowExW(DWORD exStyle, const WCHAR* className, const WCHAR* title, DWORD style, int x, int y, int width,
                     int height, HWND parentOrOwner, HMENU menu, void* param);
bool DestroyWindow(HWND window);
bool IsWindow(HWND window);

LRESULT DefWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam);

constexpr int GWLP_WNDPROC = -4, GWLP_HWNDPARENT = -8, GWLP_ID = -12, GWL_STYLE = -16, GWL_EXSTYLE = -20;
constexpr int GWLP_USERDATA = -21;
intptr_t GetWindowLongPtr(HWND window, int index);
// Returns the value before.
intptr_t SetWindowLongPtr(HWND window, int index, intptr_t value);

// Values that other code hangs on a window.
bool SetPropW(HWND window, const WCHAR* name, void* value);
void* GetPropW(HWND window, const WCHAR* name);

bool SetWindowTextW(HWND window, const WCHAR* text);
std::u16string GetWindowTextW(HWND window);
std::u16string GetClassNameW(HWND window);

HWND GetParent(HWND window);  // of a top-level window: its owner
bool IsChild(HWND parent, HWND window);
constexpr UINT GW_HWNDFIRST = 0, GW_HWNDLAST = 1, GW_HWNDNEXT = 2, GW_HWNDPREV = 3, GW_OWNER = 4, GW_CHILD = 5;
HWND GetWindow(HWND window, UINT relation);
// The top-level window that holds it.
constexpr UINT GA_ROOT = 2;
HWND GetAncestor(HWND window, UINT which);
// All top-level windows, the uppermost first, until the callback answers false.
bool EnumThreadWindows(const std::function<bool(HWND)>& callback);
HWND WindowFromPoint(POINT screen);
HWND GetLastActivePopup(HWND owner);

bool IsWindowVisible(HWND window);  // with all its parents
bool IsWindowEnabled(HWND window);
bool EnableWindow(HWND window, bool enable);  // returns whether it was disabled
bool IsIconic(HWND window);
bool IsZoomed(HWND window);

constexpr int SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWMINIMIZED = 2, SW_SHOWMAXIMIZED = 3;
constexpr int SW_SHOWNOACTIVATE = 4, SW_SHOW = 5, SW_MINIMIZE = 6, SW_SHOWMINNOACTIVE = 7, SW_SHOWNA = 8;
constexpr int SW_RESTORE = 9;
bool ShowWindow(HWND window, int command);  // returns whether it was visible

inline const HWND HWND_TOP = nullptr, HWND_BOTTOM = reinterpret_cast<HWND>(1);
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(-1), HWND_NOTOPMOST = reinterpret_cast<HWND>(-2);
constexpr UINT SWP_NOSIZE = 0x0001, SWP_NOMOVE = 0x0002, SWP_NOZORDER = 0x0004, SWP_NOREDRAW = 0x0008;
constexpr UINT SWP_NOACTIVATE = 0x0010, SWP_FRAMECHANGED = 0x0020, SWP_SHOWWINDOW = 0x0040, SWP_HIDEWINDOW = 0x0080;
constexpr UINT SWP_NOCOPYBITS = 0x0100, SWP_NOSENDCHANGING = 0x0400;
bool SetWindowPos(HWND window, HWND insertAfter, int x, int y, int width, int height, UINT flags);
bool MoveWindow(HWND window, int x, int y, int width, int height, bool repaint);

struct WINDOWPLACEMENT {
  UINT flags = 0, showCmd = 0;
  POINT ptMinPosition, ptMaxPosition;
  RECT rcNormalPosition;  // a child's in its parent's client area
};
bool GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement);
bool SetWindowPlacement(HWND window, const WINDOWPLACEMENT* placement);

bool GetWindowRect(HWND window, RECT* rect);  // on the screen
bool GetClientRect(HWND window, RECT* rect);
bool ClientToScreen(HWND window, POINT* point);
bool ScreenToClient(HWND window, POINT* point);
// From one window's client area to another's; nullptr is the screen.
void MapWindowPoints(HWND from, HWND to, POINT* points, UINT count);

// --- Messages ---

// Sent from another thread, it waits until the user-interface thread has answered.
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);

constexpr UINT PM_NOREMOVE = 0, PM_REMOVE = 1;
// Takes the next message: posted, quit, input, painting, timers, in this order. Messages sent from other threads are
// answered on the way (a thread that waits without a message loop: System.h, ServeMainThreadUntil). `window` nullptr:
// of any window; first and last 0: any message.
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove);
bool GetMessage(MSG* message, HWND window, UINT first, UINT last);  // waits; false for WM_QUIT
void WaitMessage();
bool TranslateMessage(const MSG* message);  // makes characters of keys
LRESULT DispatchMessage(const MSG* message);
DWORD GetMessagePos();
LONG GetMessageTime();
// Mouse or keys are waiting in the queue: what may take long can stop.
bool GetInputState();
// For work that the user can give up: true when he has pressed Escape meanwhile. Other keys keep waiting.
bool TakeEscapeKey();

using TIMERPROC = void (*)(HWND window, UINT message, uintptr_t id, DWORD time);
// Without a window a new id is made and returned. With a procedure, DispatchMessage calls it.
uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure);
bool KillTimer(HWND window, uintptr_t id);

// --- Focus, activation and the mouse ---

HWND SetFocus(HWND window);  // returns the window that had it
HWND GetFocus();
HWND SetActiveWindow(HWND window);
HWND GetActiveWindow();
bool SetForegroundWindow(HWND window);
HWND GetForegroundWindow();  // nullptr while another program is in front

HWND SetCapture(HWND window);
HWND GetCapture();
bool ReleaseCapture();

bool GetCursorPos(POINT* point);
UINT GetDoubleClickTime();

constexpr int IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_CROSS = 32515, IDC_SIZENWSE = 32642;
constexpr int IDC_SIZENESW = 32643, IDC_SIZEWE = 32644, IDC_SIZENS = 32645, IDC_SIZEALL = 32646, IDC_NO = 32648;
constexpr int IDC_HAND = 32649;
HCURSOR LoadCursor(int systemCursor);
// From 32-bit pixels with premultiplied alpha, the first row on top.
HCURSOR CreateCursor(int hotX, int hotY, int width, int height, const DWORD* pixels);
bool DestroyCursor(HCURSOR cursor);
HCURSOR SetCursor(HCURSOR cursor);  // returns the one before; nullptr hides it
HCURSOR GetCursor();

// --- The caret: one for the program, in the window that has the focus ---

// With a bitmap, its colours are inverted into the window (white shows); without, a bar of the given size. It starts
// hidden.
bool CreateCaret(HWND window, HBITMAP bitmap, int width, int height);
bool DestroyCaret();
bool ShowCaret(HWND window);
bool HideCaret(HWND window);
bool SetCaretPos(int x, int y);
bool GetCaretPos(POINT* point);

// --- Painting ---

struct PAINTSTRUCT {
  HDC hdc = nullptr;
  bool fErase = false;  // the background is still to be painted
  RECT rcPaint;
};
HDC BeginPaint(HWND window, PAINTSTRUCT* paint);
void EndPaint(HWND window, const PAINTSTRUCT* paint);

bool InvalidateRect(HWND window, const RECT* rect, bool erase);  // nullptr: the whole client area
int GetUpdateRgn(HWND window, HRGN region, bool erase);
bool UpdateWindow(HWND window);  // paints now what is invalid

constexpr UINT RDW_INVALIDATE = 0x0001, RDW_ERASE = 0x0004, RDW_VALIDATE = 0x0008;
constexpr UINT RDW_ALLCHILDREN = 0x0080, RDW_UPDATENOW = 0x0100, RDW_FRAME = 0x0400;
bool RedrawWindow(HWND window, const RECT* rect, HRGN region, UINT flags);

constexpr UINT SW_SCROLLCHILDREN = 0x0001, SW_INVALIDATE = 0x0002, SW_ERASE = 0x0004;
// Moves what the window shows. What is uncovered goes to `updateRegion` and `updateRect` when they are given, and is
// invalidated with SW_INVALIDATE. SW_SCROLLCHILDREN takes the child windows along, all or those that `scroll` touches.
int ScrollWindowEx(HWND window, int dx, int dy, const RECT* scroll, const RECT* clip, HRGN updateRegion,
                   RECT* updateRect, UINT flags);
// The same for the whole client area with its child windows.
bool ScrollWindow(HWND window, int dx, int dy);

// --- Scroll bars: a window's own, or a control's (SB_CTL) ---

constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2;
constexpr UINT SIF_RANGE = 0x0001, SIF_PAGE = 0x0002, SIF_POS = 0x0004, SIF_DISABLENOSCROLL = 0x0008;
constexpr UINT SIF_TRACKPOS = 0x0010, SIF_ALL = 0x0017;
struct SCROLLINFO {
  UINT fMask = 0;
  int nMin = 0, nMax = 0;
  UINT nPage = 0;
  int nPos = 0, nTrackPos = 0;
};
// A bar whose page covers its range disappears, or is disabled with SIF_DISABLENOSCROLL. Returns the position.
int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, bool redraw);
bool GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
int SetScrollPos(HWND window, int bar, int position, bool redraw);
int GetScrollPos(HWND window, int bar);

// --- A frame window with child documents: class "MDICLIENT" inside the frame, its children made by WM_MDICREATE ---

struct CLIENTCREATESTRUCT {
  HMENU hWindowMenu;
  UINT idFirstChild;
};
constexpr DWORD MDIS_ALLCHILDSTYLES = 0x0001;
LRESULT DefFrameProc(HWND frame, HWND client, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT DefMDIChildProc(HWND child, UINT message, WPARAM wParam, LPARAM lParam);
// Ctrl+F4, Ctrl+F6 and Ctrl+Tab of the child windows.
bool TranslateMDISysAccel(HWND client, const MSG* message);

// --- Metrics, settings and monitors ---

constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4, SM_CXBORDER = 5;
constexpr int SM_CYBORDER = 6, SM_CYMENU = 15, SM_CXICON = 11, SM_CYICON = 12, SM_CXCURSOR = 13, SM_CYCURSOR = 14;
constexpr int SM_CXSIZE = 30, SM_CYSIZE = 31, SM_CXFRAME = 32, SM_CYFRAME = 33, SM_CXSMICON = 49, SM_CYSMICON = 50;
constexpr int SM_CXEDGE = 45, SM_CYEDGE = 46, SM_CXDRAG = 68, SM_CYDRAG = 69, SM_CXMENUCHECK = 71, SM_CYMENUCHECK = 72;
int GetSystemMetrics(int metric);

struct NONCLIENTMETRICSW {
  int iBorderWidth, iScrollWidth, iScrollHeight, iCaptionWidth, iCaptionHeight;
  LOGFONTW lfCaptionFont;
  int iMenuWidth, iMenuHeight;
  LOGFONTW lfMenuFont, lfStatusFont, lfMessageFont;
};
// `value` points to: BOOL, except DWORD for the caret's width, UINT for the wheel's lines, RECT for the work area,
// NONCLIENTMETRICSW for the metrics.
constexpr UINT SPI_GETNONCLIENTMETRICS = 0x0029, SPI_GETWORKAREA = 0x0030, SPI_GETSNAPTODEFBUTTON = 0x005F;
constexpr UINT SPI_GETWHEELSCROLLLINES = 0x0068, SPI_GETKEYBOARDCUES = 0x100A, SPI_GETCARETWIDTH = 0x2006;
bool SystemParametersInfo(UINT action, void* value);

constexpr DWORD MONITOR_DEFAULTTONULL = 0, MONITOR_DEFAULTTOPRIMARY = 1, MONITOR_DEFAULTTONEAREST = 2;
constexpr DWORD MONITORINFOF_PRIMARY = 1;
struct MONITORINFO {
  RECT rcMonitor, rcWork;
  DWORD dwFlags = 0;
};
HMONITOR MonitorFromWindow(HWND window, DWORD flags);
HMONITOR MonitorFromPoint(POINT point, DWORD flags);
bool GetMonitorInfo(HMONITOR monitor, MONITORINFO* info);
bool EnumDisplayMonitors(const std::function<bool(HMONITOR)>& callback);

// --- The last resort when nothing else can tell the user ---

constexpr UINT MB_OK = 0x0000, MB_OKCANCEL = 0x0001, MB_ABORTRETRYIGNORE = 0x0002, MB_YESNOCANCEL = 0x0003;
constexpr UINT MB_YESNO = 0x0004, MB_RETRYCANCEL = 0x0005;
constexpr UINT MB_ICONERROR = 0x0010, MB_ICONQUESTION = 0x0020, MB_ICONWARNING = 0x0030, MB_ICONINFORMATION = 0x0040;
constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;
int MessageBoxW(HWND owner, const WCHAR* text, const WCHAR* caption, UINT type);
