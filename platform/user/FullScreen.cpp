/*
 * Switches a top-level window in and out of full screen through its Qt desktop window, and shows
 * or hides its menu bar. Leaving undoes both ways of entering, so it need not know which one was
 * used.
 */
#include "platform/FullScreen.h"

#include "platform/user/Desktop.h"
#include "platform/user/Wayland.h"

void EnterFullScreen(HWND handle, bool coversPanels) {
  if (!IsWayland()) ShowWindow(handle, SW_SHOWMAXIMIZED);  // there it would not get its size back
  Window* window = FindWindow(handle);
  if (!window || !window->Desktop) return;
  // Of the former states only the maximized one is kept, so that it is still there when full
  // screen ends.
  if (coversPanels || IsWayland())  // there a maximized window that drops its frame is thrown out
    window->Desktop->setWindowStates((window->Desktop->windowStates() & Qt::WindowMaximized) | Qt::WindowFullScreen);
  else
    window->Desktop->setFlag(Qt::FramelessWindowHint);
}

void LeaveFullScreen(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window || !window->Desktop) return;
  window->Desktop->setFlag(Qt::FramelessWindowHint, false);
  window->Desktop->setWindowStates(window->Desktop->windowStates() & ~Qt::WindowFullScreen);
}

void HideMenuBar(HWND handle, bool hidden) {
  Window* window = FindWindow(handle);
  if (!window || std::exchange(window->MenuBarHidden, hidden) == hidden) return;
  // Nothing moves or changes order; the call is there for SWP_FRAMECHANGED, which has the client
  // area worked out anew.
  SetWindowPos(handle, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}
