// The life of windows: handles, creation, destruction, and what hangs on a window.
#include "platform/user/Window.h"

#include <algorithm>
#include <deque>

#include "platform/System.h"
#include "platform/user/Accessible.h"
#include "platform/user/Desktop.h"

// From front to back, with the topmost windows first.
std::vector<Window*> TopLevels;
std::shared_ptr<const WindowClass> FindClass(const WCHAR* name);

namespace {

// A handle is a slot's number and, above it, how often the slot was used: an old handle never names a new window.
constexpr int SlotBits = 16, UseMask = 0x7FFF;
struct Slot {
  Window* window = nullptr;
  int use = 0;
};
// Slot 0 is never given out, so no window's handle is null, and looking up a null handle finds no
// window.
std::vector<Slot> handleSlots(1);
// The slot that has been free longest is used first, which puts off the reuse of any one slot.
std::deque<int> freeSlots;

// Destroyed windows whose procedures may still be running.
std::vector<std::unique_ptr<Window>> destroyed;
int runningCalls = 0;

// Counts the procedures under way, nested ones included. Only when the outermost returns are the
// destroyed windows' records freed, so code further up the stack can still read them.
struct CallScope {
  CallScope() { ++runningCalls; }
  ~CallScope() {
    // The list is already empty when the records are freed, so a destructor that reaches it finds
    // it in order.
    if (--runningCalls == 0) std::exchange(destroyed, {});
  }
};

HWND TakeHandle(Window* window) {
  int slot;
  if (freeSlots.empty()) {
    slot = static_cast<int>(handleSlots.size());
    handleSlots.emplace_back();
  } else {
    slot = freeSlots.front();
    freeSlots.pop_front();
  }
  handleSlots[slot].window = window;
  // Slot 3 gives 0x10003 at its first use and 0x20003 at its second. The mask keeps the shifted
  // number within a positive int; after 0x7FFF the count starts again at 0.
  handleSlots[slot].use = (handleSlots[slot].use + 1) & UseMask;
  return reinterpret_cast<HWND>(static_cast<uintptr_t>(handleSlots[slot].use << SlotBits | slot));
}

// The use number stays as it is: until the slot is taken again, the old handle leads to a null
// window.
void GiveBackHandle(HWND handle) {
  int slot = reinterpret_cast<uintptr_t>(handle) & ((1 << SlotBits) - 1);
  handleSlots[slot].window = nullptr;
  freeSlots.push_back(slot);
}

void NotifyAncestors(Window& window, UINT event) {
  if (window.ExStyle & WS_EX_NOPARENTNOTIFY) return;
  for (Window* parent = window.Parent; parent; parent = parent->Parent)
    Call(*parent, WM_PARENTNOTIFY, MAKEWPARAM(event, static_cast<int>(window.Id)),
         reinterpret_cast<LPARAM>(window.Handle));
}

// The window hears of its end before its children, and is gone after them.
void SendDestroy(Window& window) {
  // Set before the message, so that a call of DestroyWindow from within the procedure returns
  // false instead of starting again.
  window.Destroying = true;
  Call(window, WM_DESTROY);
  // A copy, because procedures may change the list. A child destroyed meanwhile still has its
  // record, thanks to the CallScope in DestroyWindow, and its flag makes the loop pass it over.
  for (Window* child : std::vector<Window*>(window.Children))
    if (!child->Destroying) SendDestroy(*child);
}

void Remove(Window& window) {
  while (!window.Children.empty()) Remove(*window.Children.back());
  // The last message, sent while the handle still works; after it, all that is kept under the
  // handle is dropped.
  Call(window, WM_NCDESTROY);
  HWND handle = window.Handle;
  ForgetMessagesOf(handle);
  KillTimersOf(handle);
  ForgetClipboardListener(handle);
  ForgetAccessible(handle);
  std::erase(window.Siblings(), &window);
  for (Window* other : TopLevels)
    if (other->Owner == &window) other->Owner = nullptr;
  if (window.SystemMenu) DestroyMenu(window.SystemMenu);
  window.Desktop.reset();
  GiveBackHandle(handle);
  // Takes over the record that CreateWindowExW made with new. It is freed when the outermost call
  // ends.
  destroyed.emplace_back(&window);
}

}  // namespace

// Gives null for a slot that doesn't exist and for a handle from an earlier use: once slot 3 is at
// 0x20003, 0x10003 finds nothing.
Window* FindWindow(HWND handle) {
  uintptr_t value = reinterpret_cast<uintptr_t>(handle), slot = value & ((1 << SlotBits) - 1);
  if (slot >= handleSlots.size() || handleSlots[slot].use != static_cast<int>(value >> SlotBits)) return nullptr;
  return handleSlots[slot].window;
}

// The window and all its ancestors must be visible, and no ancestor minimized. That the window
// itself is minimized doesn't matter.
bool Window::IsShown() const {
  for (const Window* window = this; window; window = window->Parent)
    if (!window->IsVisible() || (window->Parent && window->Parent->State == ShowState::Minimized)) return false;
  return true;
}

Window& Window::Root() {
  Window* window = this;
  while (window->Parent) window = window->Parent;
  return *window;
}

// A window contains itself.
bool Window::Contains(const Window& other) const {
  for (const Window* window = &other; window; window = window->Parent)
    if (window == this) return true;
  return false;
}

// Bounds count from the parent's client area. A child at (10, 10), in a parent at (100, 100) whose
// client area starts at (4, 24), lies at (114, 134).
QPoint Window::ScreenOrigin() const {
  QPoint origin = Bounds.topLeft();
  for (const Window* parent = Parent; parent; parent = parent->Parent)
    origin += parent->Bounds.topLeft() + parent->Client.topLeft();
  return origin;
}

std::vector<Window*>& Window::Siblings() { return Parent ? Parent->Children : TopLevels; }

// The procedure may destroy the window, and if this was the outermost call the record is gone as
// well. Keep the handle and look it up again before using the window afterwards.
LRESULT Call(Window& window, UINT message, WPARAM wParam, LPARAM lParam) {
  CallScope scope;
  return window.Procedure(window.Handle, message, wParam, lParam);
}

void NotifyParent(Window& control, WORD code) {
  // Taken beforehand, since the parent may destroy the control while it handles the command.
  const HWND handle = control.Handle;
  if (control.Parent)
    Call(*control.Parent, WM_COMMAND, MAKEWPARAM(static_cast<int>(control.Id), code),
         reinterpret_cast<LPARAM>(control.Handle));
  TellChange(handle);
}

// Links the new window among its siblings first, then sends WM_NCCREATE, WM_CREATE, WM_SIZE and
// WM_MOVE, tells a child's ancestors, and shows the window last. Any of these procedures may
// destroy it, hence the look at the handle after each. The result is null for an unknown class, a
// child without a parent, or a window that refused or didn't survive.
HWND CreateWindowExW(DWORD exStyle, const WCHAR* className, const WCHAR* title, DWORD style, int x, int y, int width,
                     int height, HWND parentOrOwner, HMENU menu, void* param) {
  auto windowClass = FindClass(className);
  Window* related = FindWindow(parentOrOwner);
  bool isChild = style & WS_CHILD;
  if (!windowClass || (isChild && !related)) return nullptr;
  if (!isChild && !(style & WS_POPUP)) style |= WS_CAPTION | WS_CLIPSIBLINGS;

  auto* window = new Window;
  window->Handle = TakeHandle(window);
  window->Class = windowClass;
  window->Procedure = windowClass->Procedure;
  // These three wait for ShowWindow at the end, which does the work that goes with them.
  window->Style = style & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE);
  window->ExStyle = exStyle;
  if (isChild) {
    window->Parent = related;
    window->HiddenCues = related->HiddenCues;
    // For a child the menu argument carries its number.
    window->Id = reinterpret_cast<intptr_t>(menu);
  } else {
    // An owner is always a top-level window: if a child is given, its root is taken.
    window->Owner = related ? &related->Root() : nullptr;
    window->Menu = menu;
  }
  if (!isChild && (x == CW_USEDEFAULT || width == CW_USEDEFAULT)) {
    RECT work{};
    SystemParametersInfo(SPI_GETWORKAREA, &work);
    QRect area = ToQRect(work);
    // With a work area of 1920 by 1040 at the origin, the window lies at (120, 65) and measures
    // 1440 by 780. A default x also replaces y, and a default width the height.
    if (x == CW_USEDEFAULT) x = area.x() + area.width() / 16, y = area.y() + area.height() / 16;
    if (width == CW_USEDEFAULT) width = area.width() * 3 / 4, height = area.height() * 3 / 4;
  }
  window->Bounds = window->Normal = QRect(x, y, std::max(width, 0), std::max(height, 0));
  // The whole window for now; ComputeClientArea sets it once WM_NCCREATE has been accepted.
  window->Client = QRect(QPoint(), window->Bounds.size());

  auto& siblings = window->Siblings();
  // Other children go to the bottom. MDI children and top-level windows come to the front, though
  // behind the topmost ones unless they are topmost themselves.
  if (isChild && !(exStyle & WS_EX_MDICHILD))
    siblings.push_back(window);  // below its elder siblings
  else if (exStyle & WS_EX_TOPMOST)
    siblings.insert(siblings.begin(), window);
  else
    siblings.insert(
        std::find_if(siblings.begin(), siblings.end(), [](Window* other) { return !(other->ExStyle & WS_EX_TOPMOST); }),
        window);
  ++LayoutVersion;

  HWND handle = window->Handle;
  // The procedure sees the style as it was asked for, WS_VISIBLE included, and the place and size
  // with defaults filled in.
  CREATESTRUCTW create{param, menu,      parentOrOwner, height, width, y, x, static_cast<LONG>(style),
                       title, className, exStyle};
  // A refusal here removes the window without WM_DESTROY, whereas -1 from WM_CREATE takes the full
  // way through DestroyWindow.
  if (!CallWith(*window, WM_NCCREATE, 0, &create)) {
    if (FindWindow(handle)) Remove(*window);
    return nullptr;
  }
  if (!FindWindow(handle)) return nullptr;
  ComputeClientArea(*window);
  if (CallWith(*window, WM_CREATE, 0, &create) == -1) {
    DestroyWindow(handle);
    return nullptr;
  }
  if (!FindWindow(handle)) return nullptr;
  Call(*window, WM_SIZE, SIZE_RESTORED, MAKELPARAM(window->Client.width(), window->Client.height()));
  if (!FindWindow(handle)) return nullptr;
  Call(*window, WM_MOVE, 0, MAKELPARAM(window->Bounds.x(), window->Bounds.y()));
  if (!FindWindow(handle)) return nullptr;
  if (isChild) NotifyAncestors(*window, WM_CREATE);
  if (!FindWindow(handle)) return nullptr;
  if (style & (WS_MINIMIZE | WS_MAXIMIZE) && (isChild || style & WS_VISIBLE))
    ShowWindow(handle, style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : SW_SHOWMINNOACTIVE);
  else if (style & WS_VISIBLE)
    ShowWindow(handle, SW_SHOW);
  return FindWindow(handle) ? handle : nullptr;
}

bool DestroyWindow(HWND handle) {
  Window* window = FindWindow(handle);
  if (!window || window->Destroying) return false;
  if (!window->Parent) {
    // Owned windows go first. Destroying one may take others with it, so each pointer from the
    // copy is looked for in the live list before it is followed.
    for (Window* owned : std::vector<Window*>(TopLevels))
      if (FindWindow(handle) && std::find(TopLevels.begin(), TopLevels.end(), owned) != TopLevels.end() &&
          owned->Owner == window)
        DestroyWindow(owned->Handle);
  } else {
    NotifyAncestors(*window, WM_DESTROY);
  }
  // Gone by the hand of a procedure that was just called, which still counts as success.
  if (!FindWindow(handle)) return true;
  if (window->IsVisible()) ShowWindow(handle, SW_HIDE);
  if (!FindWindow(handle)) return true;
  ForgetFocus(*window);
  CaretWindowGone(*window);
  if (!FindWindow(handle)) return true;
  CallScope scope;  // the records outlive this function even when it was called from outside
  SendDestroy(*window);
  Remove(*window);
  ++LayoutVersion;
  return true;
}

bool IsWindow(HWND window) { return FindWindow(window); }

// Opens no CallScope: a procedure that passes a message on is already inside the one that Call
// opened.
LRESULT CallWindowProc(WNDPROC procedure, HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return procedure(window, message, wParam, lParam);
}

intptr_t GetWindowLongPtr(HWND handle, int index) {
  Window* window = FindWindow(handle);
  if (!window) return 0;
  switch (index) {
    case GWLP_WNDPROC:
      return reinterpret_cast<intptr_t>(window->Procedure);
    case GWLP_HWNDPARENT:
      return reinterpret_cast<intptr_t>(HandleOf(window->Parent ? window->Parent : window->Owner));
    case GWLP_ID:
      return window->Id;
    case GWL_STYLE:
      return static_cast<intptr_t>(window->Style);
    case GWL_EXSTYLE:
      return static_cast<intptr_t>(window->ExStyle);
    case GWLP_USERDATA:
      return window->UserData;
  }
  return 0;
}

intptr_t SetWindowLongPtr(HWND handle, int index, intptr_t value) {
  Window* window = FindWindow(handle);
  if (!window) return 0;
  intptr_t before = GetWindowLongPtr(handle, index);
  switch (index) {
    case GWLP_WNDPROC:
      window->Procedure = reinterpret_cast<WNDPROC>(value);
      break;
    case GWLP_HWNDPARENT:
      // Changes only the owner, never the parent, though reading the same index gives a child's
      // parent.
      window->Owner = FindWindow(reinterpret_cast<HWND>(value));
      if (window->Desktop) window->Desktop->FollowOwner(*window);
      break;
    case GWLP_ID:
      window->Id = value;
      break;
    case GWLP_USERDATA:
      window->UserData = value;
      break;
    case GWL_EXSTYLE:
      window->ExStyle = static_cast<DWORD>(value);
      break;
    case GWL_STYLE: {
      // Visibility goes through ShowWindow, so that what lies below is painted.
      DWORD changed = window->Style ^ static_cast<DWORD>(value);
      // Flips the bits that differ, except visibility, which ShowWindow changes below.
      window->Style ^= changed & ~WS_VISIBLE;
      if (changed & WS_VISIBLE) ShowWindow(handle, value & WS_VISIBLE ? SW_SHOWNA : SW_HIDE);
      break;
    }
  }
  return before;
}

bool SetPropW(HWND handle, const WCHAR* name, void* value) {
  Window* window = FindWindow(handle);
  if (window) window->Properties[name] = value;
  return window;
}

// A property set to null looks the same as one never set.
void* GetPropW(HWND handle, const WCHAR* name) {
  Window* window = FindWindow(handle);
  if (!window) return nullptr;
  auto found = window->Properties.find(std::u16string_view(name));
  return found == window->Properties.end() ? nullptr : found->second;
}

bool SetWindowTextW(HWND window, const WCHAR* text) {
  return SendMessage(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text));
}

std::u16string GetWindowTextW(HWND window) {
  // The length leaves out the closing zero, so one more is reserved, and the count that WM_GETTEXT
  // returns cuts it off: "abc" needs 4 and ends as 3.
  std::u16string text(SendMessage(window, WM_GETTEXTLENGTH, 0, 0) + 1, u'\0');
  text.resize(SendMessage(window, WM_GETTEXT, text.size(), reinterpret_cast<LPARAM>(text.data())));
  return text;
}

std::u16string GetClassNameW(HWND handle) {
  Window* window = FindWindow(handle);
  return window ? window->Class->Name : std::u16string();
}
