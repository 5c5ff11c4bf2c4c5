// The active window, the focus, the capture, and which windows take input at all.
#include <QGuiApplication>
#include <algorithm>
#include <cstring>

#include "platform/user/Accessible.h"
#include "platform/user/Activation.h"
#include "platform/user/Desktop.h"
#include "platform/user/Keyboard.h"

// Message handlers called from here may change this state or destroy windows. That is why the
// functions below compare it again and look handles up anew after such calls.
FocusState Input;

namespace {

// The flag changes before the messages go out, so handlers already see the new state. The comma
// expression yields true to keep the enumeration going.
void TellActivity(bool active) {
  Input.ProgramActive = active;
  EnumThreadWindows([active](HWND window) { return SendMessage(window, WM_ACTIVATEAPP, active, 0), true; });
}

void MoveFocus(HWND handle) {
  HWND before = Input.Focus;
  if (before == handle) return;
  // The new focus is recorded before WM_KILLFOCUS is sent. If that handler moves the focus itself,
  // the nested call has done the work, and this one must not send WM_SETFOCUS to a window that no
  // longer has it.
  Input.Focus = handle;
  if (Window* window = FindWindow(before)) Call(*window, WM_KILLFOCUS, reinterpret_cast<WPARAM>(handle));
  if (Input.Focus != handle) return;  // moved on meanwhile
  if (Window* window = FindWindow(handle)) Call(*window, WM_SETFOCUS, reinterpret_cast<WPARAM>(before));
  if (Input.Focus == handle) TellFocus(handle);
}

// Who takes over when a top-level window goes: its owner, or the next one that can.
Window* Successor(const Window& window) {
  // Popups are left out, as are hidden, disabled and minimized windows. Owners are tried from the
  // nearest outwards, then the top-level windows in their order.
  auto able = [&](Window* other) {
    return other != &window && other->IsVisible() && other->IsEnabled() && other->Desktop &&
           !other->Desktop->IsPopup() && other->State != ShowState::Minimized;
  };
  for (Window* owner = window.Owner; owner; owner = owner->Owner)
    if (able(owner)) return owner;
  auto found = std::find_if(TopLevels.begin(), TopLevels.end(), able);
  return found == TopLevels.end() ? nullptr : *found;
}

bool CanHaveFocus(const Window& window) {
  // One disabled or dying window anywhere up the chain is enough to bar the focus.
  for (const Window* level = &window; level; level = level->Parent)
    if (!level->IsEnabled() || level->Destroying) return false;
  return true;
}

}  // namespace

void ActivateWindow(Window* window, WPARAM how) {
  HWND before = Input.Active, handle = HandleOf(window);
  // This comes before the comparison with the active window, so that a window already active here
  // still comes to the front when the desktop's focus is elsewhere.
  if (window && window->Desktop && !window->Desktop->IsPopup() &&
      QGuiApplication::focusWindow() != window->Desktop.get())
    BringToFront(*window->Desktop);
  if (before == handle) return;
  if (Window* old = FindWindow(before)) {
    // The old window is told while it is still the active one. If its handler activates another,
    // that choice stands and this call gives up.
    Call(*old, WM_NCACTIVATE, false, reinterpret_cast<LPARAM>(handle));
    if (Input.Active != before) return;
    if (FindWindow(before)) Call(*old, WM_ACTIVATE, WA_INACTIVE, reinterpret_cast<LPARAM>(handle));
    if (Input.Active != before) return;
  }
  Input.Active = handle;
  if (!window) return;
  if (!Input.ProgramActive) TellActivity(true);
  if (Input.Active != handle || !FindWindow(handle)) return;
  RaiseWindow(*window);
  Call(*window, WM_NCACTIVATE, true, reinterpret_cast<LPARAM>(before));
  if (Input.Active != handle || !FindWindow(handle)) return;
  Call(*window, WM_ACTIVATE, how, reinterpret_cast<LPARAM>(before));
  if (Input.Active != handle || !FindWindow(handle)) return;
  // A window that handles the message without giving the focus to anyone has it itself.
  Window* focus = FindWindow(Input.Focus);
  if (!focus || !window->Contains(*focus)) MoveFocus(handle);
}

void DesktopActivated(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window) {
    if (!Input.ProgramActive) return;
    EndMenu();
    if (Window* captured = FindWindow(Input.Capture)) Call(*captured, WM_CANCELMODE);
    ReleaseCapture();
    // The low bit, the toggle state, stays and the pressed bit goes: 0x81 becomes 0x01.
    for (BYTE& key : KeysNow) key &= 1;  // keys released elsewhere are not heard of
    std::memcpy(KeysOfMessage, KeysNow, sizeof KeysNow);
    // The windows hear of it in order: first the active one loses activation, then all hear
    // WM_ACTIVATEAPP, and the focus goes last.
    ActivateWindow(nullptr, WA_INACTIVE);
    TellActivity(false);
    MoveFocus(nullptr);
    return;
  }
  ForgetReleasedKeys();
  if (!window->IsEnabled()) {  // a modal window is in front of it
    if (Window* other = FindWindow(GetLastActivePopup(handle)); other && other != window && other->IsEnabled())
      ActivateWindow(other, WA_ACTIVE);
    else if (Window* next = Successor(*window))
      ActivateWindow(next, WA_ACTIVE);
    return;
  }
  // A list or menu of its own that is open stays the active window.
  if (Window* active = FindWindow(Input.Active); active && active->Desktop && active->Desktop->IsPopup())
    for (Window* owner = active->Owner; owner; owner = owner->Owner)
      if (owner == window) return;
  ActivateWindow(window, WA_ACTIVE);
}

void ForgetFocus(Window& window) {
  HWND handle = window.Handle;
  Window* captured = FindWindow(Input.Capture);
  // Releasing the capture sends a message whose handler may destroy the window, hence the lookup
  // that follows.
  if (captured && window.Contains(*captured)) ReleaseCapture();
  if (!FindWindow(handle)) return;
  Window* focus = FindWindow(Input.Focus);
  bool hasFocus = focus && window.Contains(*focus);
  if (Input.Active == handle && !window.Parent) {
    Window* next = Successor(window);
    // Without a successor, a visible window that isn't being destroyed stays active.
    if (next || !window.IsVisible() || window.Destroying) ActivateWindow(next, WA_ACTIVE);
    // Activating the successor normally moves the focus there. Only if it is still inside this
    // window is it taken away.
    if (hasFocus && FindWindow(handle) && Input.Active != handle) {
      focus = FindWindow(Input.Focus);
      if (focus && window.Contains(*focus)) MoveFocus(nullptr);
    }
  } else if (hasFocus) {
    // A child hands the focus to its parent, or to nobody if the parent can't have it.
    MoveFocus(window.Parent && CanHaveFocus(*window.Parent) ? window.Parent->Handle : nullptr);
  }
}

HWND SetFocus(HWND handle) {
  HWND before = Input.Focus;
  Window* window = FindWindow(handle);
  if (handle && (!window || !CanHaveFocus(*window))) return nullptr;
  if (window) {
    Window& root = window->Root();
    // The top-level window must be active before the focus moves. A handler may prevent that or
    // destroy the window, and then the call fails.
    if (Input.Active != root.Handle) ActivateWindow(&root, WA_ACTIVE);
    if (!FindWindow(handle) || Input.Active != root.Handle) return nullptr;
  }
  MoveFocus(handle);
  return before;
}

HWND GetFocus() { return Input.Focus; }

HWND SetActiveWindow(HWND handle) {
  HWND before = Input.Active;
  Window* window = FindWindow(handle);
  // Only top-level windows can be activated; a null handle leaves none active.
  if (handle && (!window || window->Parent)) return nullptr;
  ActivateWindow(window, WA_ACTIVE);
  return before;
}

HWND GetActiveWindow() { return Input.Active; }

bool SetForegroundWindow(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  ActivateWindow(&window->Root(), WA_ACTIVE);
  return true;
}

HWND GetForegroundWindow() { return Input.ProgramActive ? Input.Active : nullptr; }

HWND SetCapture(HWND handle) {
  HWND before = Input.Capture;
  if (handle && !FindWindow(handle)) return nullptr;
  // The change is recorded before the former holder is told, so its handler sees the new state,
  // and a release from within it tells nobody twice.
  Input.Capture = handle;
  if (before != handle)
    if (Window* window = FindWindow(before)) Call(*window, WM_CAPTURECHANGED, 0, reinterpret_cast<LPARAM>(handle));
  return before;
}

HWND GetCapture() { return Input.Capture; }

bool ReleaseCapture() {
  HWND before = Input.Capture;
  Input.Capture = nullptr;
  if (Window* window = FindWindow(before)) Call(*window, WM_CAPTURECHANGED);
  return true;
}

bool IsWindowEnabled(HWND handle) {
  Window* window = FindWindow(handle);
  return window && window->IsEnabled();
}

bool EnableWindow(HWND handle, bool enable) {
  Window* window = FindWindow(handle);
  if (!window) return false;
  bool wasEnabled = window->IsEnabled();
  // The result is whether the window was disabled before, also when nothing changes.
  if (wasEnabled == enable) return !wasEnabled;
  // The window can end what it has under way while it still takes input. Its handler may destroy
  // it, so the handle is checked next.
  if (!enable) Call(*window, WM_CANCELMODE);
  if (!FindWindow(handle)) return false;
  // Flipping the bit is right only because the call has returned already when the state was the
  // wanted one.
  window->Style ^= WS_DISABLED;
  if (!enable) {
    Window* captured = FindWindow(Input.Capture);
    if (captured && window->Contains(*captured)) ReleaseCapture();
    Window* focus = FindWindow(Input.Focus);
    // A disabled child gives up the focus; a top-level window keeps it here, until another is
    // activated.
    if (focus && window->Contains(*focus) && window->Parent) MoveFocus(nullptr);
  }
  if (FindWindow(handle)) Call(*window, WM_ENABLE, enable);
  return !wasEnabled;
}
