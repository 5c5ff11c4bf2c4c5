// What every window does with messages that its own procedure leaves alone.
#include <QIcon>
#include <algorithm>
#include <cstring>

#include "platform/FullScreen.h"
#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/Keyboard.h"
#include "platform/user/Menu.h"

namespace {

// Shared by all windows: set and used up in HandleSystemKey, and cleared in DefWindowProc by mouse
// buttons, the wheel, ordinary keys and Alt characters.
bool altAlone = false;  // Alt or F10 went down alone, and nothing else since

LRESULT GetText(const Window& window, WPARAM size, LPARAM buffer) {
  if (!size) return 0;
  // The size includes the closing zero. With a size of 4, "Hello" is cut to "Hel" and 3 is
  // returned. A size of 0 has no room even for the zero, so nothing is written.
  size_t length = std::min<size_t>(window.Text.size(), size - 1);
  auto* text = reinterpret_cast<WCHAR*>(buffer);
  std::memcpy(text, window.Text.data(), length * sizeof(WCHAR));
  text[length] = 0;
  return static_cast<LRESULT>(length);
}

void SetText(Window& window, LPARAM text) {
  // A null pointer empties the title.
  window.Text = text ? reinterpret_cast<const WCHAR*>(text) : u"";
  if (window.Desktop) window.Desktop->setTitle(QString::fromStdU16String(window.Text));
  if (HasCaption(window) && window.IsShown()) PaintFrame(window);
}

LRESULT SetIcon(Window& window, WPARAM which, HICON icon) {
  HICON& place = which == ICON_BIG ? window.BigIcon : window.SmallIcon;
  HICON before = std::exchange(place, icon);
  // Taking an icon away leaves the desktop's window with the one it had. The previous icon is
  // handed back to the caller, not destroyed.
  if (window.Desktop && icon) window.Desktop->setIcon(QPixmap::fromImage(IconImage(icon)));
  if (HasCaption(window) && window.IsShown()) PaintFrame(window);
  return reinterpret_cast<LRESULT>(before);
}

// Shapes for the frame belong to the frame; in the client area the parents may say something first.
LRESULT ChooseCursor(Window& window, WPARAM wParam, LPARAM lParam) {
  // A parent with this default procedure asks its own parent in turn, so the outermost window
  // decides first. Any true ends the search.
  if (window.Parent && Call(*window.Parent, WM_SETCURSOR, wParam, lParam)) return true;
  // Here a parent has been asked on behalf of a child; false lets the child choose for itself.
  if (reinterpret_cast<HWND>(wParam) != window.Handle) return false;
  int shape = IDC_ARROW;
  // The hit code is signed: HTERROR is negative and would not match as an unsigned word.
  switch (static_cast<int16_t>(LOWORD(static_cast<uintptr_t>(lParam)))) {
    case HTCLIENT:
      if (window.Class->Cursor) SetCursor(window.Class->Cursor);
      return window.Class->Cursor != nullptr;
    case HTERROR:
      return true;
    case HTLEFT:
    case HTRIGHT:
      shape = IDC_SIZEWE;
      break;
    case HTTOP:
    case HTBOTTOM:
      shape = IDC_SIZENS;
      break;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT:
      shape = IDC_SIZENWSE;
      break;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT:
      shape = IDC_SIZENESW;
      break;
  }
  SetCursor(LoadCursor(shape));
  return true;
}

void RunCommand(Window& window, WPARAM command, LPARAM lParam) {
  HWND handle = window.Handle;
  // The low four bits of a system command are kept for the system's own use, so 0xF032 has to
  // count as SC_MAXIMIZE, 0xF030.
  switch (command & 0xFFF0) {
    case SC_CLOSE:
      Call(window, WM_CLOSE);
      break;
    case SC_MINIMIZE:
      ShowWindow(handle, SW_MINIMIZE);
      break;
    case SC_MAXIMIZE:
      ShowWindow(handle, SW_SHOWMAXIMIZED);
      break;
    case SC_RESTORE:
      ShowWindow(handle, SW_RESTORE);
      break;
    case SC_MOVE:
      // Only child windows are moved and sized here; for a top-level window the command does
      // nothing.
      if (window.Parent) MoveOrSizeByUser(window, HTCAPTION);
      break;
    case SC_SIZE:
      if (window.Parent) MoveOrSizeByUser(window, HTBOTTOMRIGHT);
      break;
    case SC_KEYMENU: {
      const HWND root = window.Root().Handle;
      const bool hidden = window.Root().MenuBarHidden;
      // A hidden menu bar is shown while it is used by keyboard, then put back as it was.
      // Afterwards only the saved handle and flag are used, not the window itself.
      HideMenuBar(root, false);
      RunMenuBarByKey(window.Root(), static_cast<WCHAR>(lParam));
      HideMenuBar(root, hidden);  // the chosen command comes later, as a message
      break;
    }
  }
}

// Alt or F10 opens the menu bar when released, not when pressed, since only then is it known that
// no other key was meant. The press sets altAlone, and the release uses it up.
LRESULT HandleSystemKey(Window& window, UINT message, WPARAM wParam) {
  bool isAlt = wParam == static_cast<WPARAM>(VK_MENU), isF10 = wParam == static_cast<WPARAM>(VK_F10);
  if (message == WM_SYSKEYDOWN) {
    const bool joins = GetKeyState(VK_SHIFT) < 0 || GetKeyState(VK_CONTROL) < 0;  // Shift and Alt choose a keyboard
    // Any other system key clears the flag, so the F of Alt+F keeps the later release of Alt from
    // opening the bar.
    altAlone = (isAlt && !joins) || isF10;
    if (wParam == static_cast<WPARAM>(VK_F4) && GetKeyState(VK_MENU) < 0) {
      HWND root = window.Root().Handle;
      // Posted, so that the window is not closed while this key is still being handled.
      PostMessage(root, WM_SYSCOMMAND, SC_CLOSE, 0);
    }
    if (isF10 && GetKeyState(VK_SHIFT) < 0) {
      // Shift+F10 asks for the context menu, so its release must not open the menu bar as well.
      // The -1 stands in place of a mouse position.
      altAlone = false;
      Call(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(window.Handle), -1);
    }
  } else if ((isAlt || isF10) && std::exchange(altAlone, false) && static_cast<WPARAM>(LastKeyPressed()) == wParam) {
    // Other keys pressed meanwhile may have been used up before they came here.
    SendMessage(window.Root().Handle, WM_SYSCOMMAND, SC_KEYMENU, 0);
  }
  return 0;
}

void UpdateCues(Window& window, WPARAM wParam) {
  WORD flags = HIWORD(wParam), before = window.HiddenCues;
  // The low word says what to do, the high word to which cues. With 3 hidden, clearing 1 leaves 2;
  // setting 1 again gives 3.
  window.HiddenCues = LOWORD(wParam) == UIS_CLEAR ? before & ~flags : before | flags;
  if (window.HiddenCues != before) Invalidate(window, QRect(QPoint(), window.Client.size()), false);
  // The message travels down the tree, each child passing it on from here. The list is copied
  // because a handler may create or destroy children.
  for (Window* child : std::vector<Window*>(window.Children)) Call(*child, WM_UPDATEUISTATE, wParam);
}

LRESULT DefaultColors(UINT message, WPARAM dc) {
  // Edit fields and lists get the window colours, scroll bars their own, and the rest the face of
  // a button. The brush returned matches the background colour set in dc, so text and surface
  // agree.
  bool isField = message == WM_CTLCOLOREDIT || message == WM_CTLCOLORLISTBOX;
  int color = isField ? COLOR_WINDOW : message == WM_CTLCOLORSCROLLBAR ? COLOR_SCROLLBAR : COLOR_BTNFACE;
  SetTextColor(reinterpret_cast<HDC>(dc), GetSysColor(isField ? COLOR_WINDOWTEXT : COLOR_BTNTEXT));
  SetBkColor(reinterpret_cast<HDC>(dc), GetSysColor(color));
  return reinterpret_cast<LRESULT>(GetSysColorBrush(color));
}

}  // namespace

void FillBackground(Window& window, HDC dc) {
  if (!window.Class->Background) return;
  RECT client{0, 0, window.Client.width(), window.Client.height()};
  FillRect(dc, &client, window.Class->Background);
}

// Parents hear of wheel, help, context menu and mouse activation through the calls to
// window.Parent below; a parent's own procedure may stop the climb by not coming here. A handle
// that no longer belongs to a window gives 0.
LRESULT DefWindowProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* found = FindWindow(handle);
  if (!found) return 0;
  Window& window = *found;
  // Mouse moves lie just below this range and do not count, so a trembling hand doesn't spoil a
  // lone Alt.
  if ((message >= WM_LBUTTONDOWN && message <= WM_MOUSELAST) || message == WM_KEYDOWN) altAlone = false;
  switch (message) {
    case WM_NCCREATE: {
      auto* create = reinterpret_cast<const CREATESTRUCTW*>(lParam);
      if (create->lpszName) window.Text = create->lpszName;
      // In Win32, false here would call off the creation of the window.
      return true;
    }
    case WM_NCCALCSIZE: {
      auto* params = reinterpret_cast<NCCALCSIZE_PARAMS*>(lParam);
      // The rectangle comes in as the window's and goes out as the client area's.
      params->rgrc[0] = ToRect(ClientAreaOf(window, ToQRect(params->rgrc[0]).size()));
      return 0;
    }
    case WM_NCHITTEST:
      return HitTestFrame(window, QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
    case WM_NCPAINT:
      PaintFrame(window);
      return 0;
    case WM_NCACTIVATE:
      // The caption looks different when active, so it is painted anew; true lets the change go
      // ahead.
      if (HasCaption(window) && window.IsShown()) PaintFrame(window);
      return true;
    case WM_NCLBUTTONDOWN:
      PressFrame(window, static_cast<LRESULT>(wParam), QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
      return 0;
    case WM_NCLBUTTONDBLCLK:
      // On a caption without a maximize box the double click does nothing. Elsewhere on the frame
      // it counts as another press, so that quick clicks are not lost.
      if (wParam == HTCAPTION && window.Style & WS_MAXIMIZEBOX)
        Call(window, WM_SYSCOMMAND, window.State == ShowState::Normal ? SC_MAXIMIZE : SC_RESTORE);
      else if (wParam != HTCAPTION)
        PressFrame(window, static_cast<LRESULT>(wParam), QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
      return 0;
    case WM_GETTEXTLENGTH:
      return static_cast<LRESULT>(window.Text.size());
    case WM_GETTEXT:
      return GetText(window, wParam, lParam);
    case WM_SETTEXT:
      SetText(window, lParam);
      return true;
    case WM_GETICON:
      return reinterpret_cast<LRESULT>(wParam == ICON_BIG ? window.BigIcon : window.SmallIcon);
    case WM_SETICON:
      return SetIcon(window, wParam, reinterpret_cast<HICON>(lParam));
    case WM_PAINT: {
      PAINTSTRUCT paint;
      // Nothing is drawn, but the pair is needed: in Win32 it marks the area as painted, and
      // without it WM_PAINT would keep coming.
      BeginPaint(handle, &paint);
      EndPaint(handle, &paint);
      return 0;
    }
    case WM_ERASEBKGND:
      FillBackground(window, reinterpret_cast<HDC>(wParam));
      // False tells the caller that the background is still to be erased.
      return window.Class->Background != nullptr;
    case WM_SETREDRAW:
      window.RedrawLocked = !wParam;
      // Whatever changed while drawing was locked has not been shown, so everything is drawn
      // again.
      if (wParam) InvalidateAll(window);
      return 0;
    case WM_CLOSE:
      DestroyWindow(handle);
      return 0;
    case WM_QUERYENDSESSION:
      return true;
    case WM_ACTIVATE:
      // A minimized window may become active but gets no keyboard focus.
      if (LOWORD(wParam) != WA_INACTIVE && window.State != ShowState::Minimized) SetFocus(handle);
      return 0;
    case WM_MOUSEACTIVATE:
      // The window's own style comes before the parents' opinion; a window without a parent is
      // activated.
      if (window.ExStyle & WS_EX_NOACTIVATE) return MA_NOACTIVATE;
      return window.Parent ? Call(*window.Parent, message, wParam, lParam) : MA_ACTIVATE;
    case WM_SETCURSOR:
      return ChooseCursor(window, wParam, lParam);
    case WM_CANCELMODE:
      // Only the window that holds the mouse has something to cancel.
      if (GetCapture() != handle) return 0;
      CancelMenu();
      ReleaseCapture();
      return 0;
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL:
      return window.Parent ? Call(*window.Parent, message, wParam, lParam) : 0;
    case WM_RBUTTONUP: {
      POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
      // WM_CONTEXTMENU carries screen coordinates, while the button message counts from the client
      // area. The handle stays that of the clicked window, however far up the message climbs.
      ClientToScreen(handle, &point);
      Call(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(handle), MAKELPARAM(point.x, point.y));
      return 0;
    }
    case WM_CONTEXTMENU:
    case WM_HELP:
      return window.Parent ? Call(*window.Parent, message, wParam, lParam) : 0;
    case WM_KEYDOWN:
      if (wParam == static_cast<WPARAM>(VK_F1)) {
        HELPINFO help{sizeof help, 1, static_cast<int>(window.Id), handle, 0, {}};
        GetCursorPos(&help.MousePos);
        CallWith(window, WM_HELP, 0, &help);
      }
      return 0;
    case WM_KEYUP:
      if (wParam == static_cast<WPARAM>(VK_APPS)) Call(window, WM_CONTEXTMENU, reinterpret_cast<WPARAM>(handle), -1);
      return 0;
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
      return HandleSystemKey(window, message, wParam);
    case WM_SYSCHAR:
      // The letter has used the Alt key, so its release must not open the bar again. Space and
      // control characters such as Escape open no menu.
      altAlone = false;
      if (wParam > ' ') SendMessage(window.Root().Handle, WM_SYSCOMMAND, SC_KEYMENU, static_cast<LPARAM>(wParam));
      return 0;
    case WM_SYSCOMMAND:
      RunCommand(window, wParam, lParam);
      return 0;
    case WM_CHANGEUISTATE:
      // Cues start hidden, unless the window was opened with the keyboard.
      if (LOWORD(wParam) == UIS_INITIALIZE)
        wParam = MAKEWPARAM(window.Owner && LastPressWasKey() ? UIS_CLEAR : UIS_SET, HIWORD(wParam));
      // The change starts at the root, so that the whole window tree shows the same cues.
      Call(window.Root(), WM_UPDATEUISTATE, wParam);
      return 0;
    case WM_UPDATEUISTATE:
      UpdateCues(window, wParam);
      return 0;
    case WM_QUERYUISTATE:
      return window.HiddenCues;
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
      return DefaultColors(message, wParam);
  }
  return 0;
}
