/*
 * Queues what mouse, keyboard and desktop report and turns it into window messages. AddInput
 * appends a record; TakeInput removes the oldest and either makes a message of it or only changes
 * state, posts or calls. Two key tables are kept apart: KeysNow follows records as they arrive,
 * KeysOfMessage as they are taken, so a message sees the keys of its own moment. TakeInput and
 * NextInputIsUsers read the front record unchecked, so HasInput must hold first. PostCharacters
 * later uses what TakeKey remembered of the key.
 */
#include "platform/user/Input.h"

#include <QCursor>
#include <QGuiApplication>
#include <algorithm>
#include <deque>

#include "platform/KeyPresses.h"
#include "platform/MousePresses.h"
#include "platform/Session.h"
#include "platform/System.h"
#include "platform/user/Desktop.h"
#include "platform/user/Keyboard.h"
#include "platform/user/Menu.h"
#include "platform/user/Queue.h"
#include "platform/user/Units.h"
#include "platform/user/Wayland.h"

namespace {

std::deque<InputRecord> records;

QPoint mouse;  // as of the last record taken
DWORD lastTime = 0;
// The window that the last mouse record hit without capture; MouseLeft clears it and sends
// WM_MOUSELEAVE.
HWND underMouse = nullptr;
// What the desktop says of that place counts for more than our own order of windows.
HWND mouseRoot = nullptr;     // the top-level window that is in front there, when it is known
bool mouseOutside = false;    // none of the program's windows is
HWND reportedRoot = nullptr;  // also while the mouse is held
bool pressWasKey = false;

// What the next press is compared with to find a double click. A null window means that the next
// press cannot be one.
struct {
  HWND window = nullptr;
  int button = 0;
  QPoint screen;
  DWORD time = 0;
} lastPress;

// What the key of the last key-down message types, as the desktop said.
struct {
  int key = 0;
  std::u16string characters;
  bool dead = false;
  DWORD time = 0;
} lastKey;
// Fresh presses only: neither repeats nor Shift, Ctrl and Alt count.
unsigned keyPresses = 0;
// The accent of a dead key that waits for the next character, or 0.
WCHAR pendingAccent = 0;

MSG MakeMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  return {window, message, wParam, lParam, lastTime, ToPoint(mouse)};
}

UINT ButtonMessage(int button) {
  // The release message is one above the press and the double click two above; TakeMouse counts on
  // that.
  return button == VK_LBUTTON ? WM_LBUTTONDOWN : button == VK_RBUTTON ? WM_RBUTTONDOWN : WM_MBUTTONDOWN;
}

// The deepest enabled window at the point that does not let the mouse through.
Window* WindowIn(Window& window, QPoint screen, LRESULT* part) {
  QPoint inside = screen - window.ClientOrigin();
  // Child bounds are relative to the parent's client area. The loop runs over a copy because the
  // hit tests inside call window code, which may change the list.
  if (window.State != ShowState::Minimized && QRect(QPoint(), window.Client.size()).contains(inside))
    for (Window* child : std::vector<Window*>(window.Children))
      if (child->IsVisible() && child->IsEnabled() && child->Bounds.contains(inside))
        if (Window* found = WindowIn(*child, screen, part)) return found;
  *part = Call(window, WM_NCHITTEST, 0, MAKELPARAM(screen.x(), screen.y()));
  return *part == HTTRANSPARENT ? nullptr : &window;
}

// A press wakes the window below the mouse. False when the press is used up by that.
bool WakeByPress(Window& window, LRESULT part, UINT message) {
  HWND handle = window.Handle;
  for (Window* parent = window.Parent; parent; parent = parent->Parent) {
    QPoint inside = mouse - parent->ClientOrigin();
    Call(*parent, WM_PARENTNOTIFY, MAKEWPARAM(static_cast<int>(message), 0), MAKELPARAM(inside.x(), inside.y()));
    // Each call runs window code that may destroy the pressed window, so it is looked up again by
    // handle.
    if (!FindWindow(handle)) return false;
  }
  Window& root = window.Root();
  LRESULT answer = Call(window, WM_MOUSEACTIVATE, reinterpret_cast<WPARAM>(root.Handle),
                        MAKELPARAM(static_cast<int>(part), static_cast<int>(message)));
  if (!FindWindow(handle)) return false;
  // An answer of 0 counts as MA_ACTIVATE. MA_ACTIVATEANDEAT activates too, but the press is then
  // dropped below.
  if ((answer == MA_ACTIVATE || answer == MA_ACTIVATEANDEAT || answer == 0) && Input.Active != root.Handle)
    ActivateWindow(&root, WA_CLICKACTIVE);
  return answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT && FindWindow(handle);
}

std::optional<MSG> TakeMouse(const InputRecord& record) {
  bool press = record.What == InputRecord::Press;
  // While the mouse is held, its events come to the window that holds it, wherever it is.
  bool held = Input.Capture || MouseKeys() & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON);
  reportedRoot = record.Root;
  mouseRoot = held && !IsWayland() ? nullptr : record.Root;  // there, windows only seem to overlap
  mouseOutside = false;
  if (press) pressWasKey = false;
  // Noted before MouseKeys is called, so the message carries the state after the event: a left
  // release comes without MK_LBUTTON.
  if (record.What != InputRecord::Move) NoteKey(KeysOfMessage, record.Button, press);
  UINT message = record.What == InputRecord::Move ? WM_MOUSEMOVE : ButtonMessage(record.Button) + (press ? 0 : 1);

  // With capture there is no hit test, activation or double click. The client coordinates may be
  // negative or beyond the window.
  if (Window* captured = FindWindow(Input.Capture)) {
    QPoint inside = mouse - captured->ClientOrigin();
    if (press) lastPress = {captured->Handle, record.Button, mouse, record.Time};
    return MakeMessage(captured->Handle, message, MouseKeys(), MAKELPARAM(inside.x(), inside.y()));
  }
  LRESULT part = HTNOWHERE;
  Window* window = WindowAt(mouse, &part);
  // The old window hears that the mouse left before the new one gets anything.
  if (underMouse != HandleOf(window)) MouseLeft(window);
  MouseOverMenuBar(window, part, mouse);
  if (!window) return std::nullopt;
  HWND handle = window->Handle;
  underMouse = handle;
  if (part == HTERROR) {  // a disabled top-level window
    if (record.What != InputRecord::Release)
      Call(*window, WM_SETCURSOR, reinterpret_cast<WPARAM>(handle),
           MAKELPARAM(static_cast<int>(HTERROR), static_cast<int>(message)));
    return std::nullopt;
  }
  if (press) {
    // The times are unsigned, so the difference stays right when the tick count wraps around.
    bool again = lastPress.window == handle && lastPress.button == record.Button &&
                 record.Time - lastPress.time <= GetDoubleClickTime() &&
                 std::abs(lastPress.screen.x() - mouse.x()) <= GetSystemMetrics(SM_CXDRAG) &&
                 std::abs(lastPress.screen.y() - mouse.y()) <= GetSystemMetrics(SM_CYDRAG);
    // After a double click the window is cleared, so three quick presses give down, double click,
    // down. This is stored before WakeByPress, which may end the method early.
    lastPress = {again ? nullptr : handle, record.Button, mouse, record.Time};
    if (!WakeByPress(*window, part, message)) return std::nullopt;
    // Outside the client area a double click is reported whatever the class style says.
    if (again && (part != HTCLIENT || window->Class->Style & CS_DBLCLKS)) message += 2;
  }
  Call(*window, WM_SETCURSOR, reinterpret_cast<WPARAM>(handle),
       MAKELPARAM(static_cast<int>(part), static_cast<int>(message)));
  if (!FindWindow(handle)) return std::nullopt;
  // The messages outside the client area have the same order, so a shift is enough: WM_LBUTTONDOWN
  // 0x201 becomes 0x201 - 0x200 + 0xA0 = 0xA1, WM_NCLBUTTONDOWN. They carry the hit part and
  // screen coordinates.
  if (part != HTCLIENT)
    return MakeMessage(handle, message - WM_MOUSEMOVE + WM_NCMOUSEMOVE, static_cast<WPARAM>(part),
                       MAKELPARAM(mouse.x(), mouse.y()));
  QPoint inside = mouse - window->ClientOrigin();
  return MakeMessage(handle, message, MouseKeys(), MAKELPARAM(inside.x(), inside.y()));
}

std::optional<MSG> TakeWheel(const InputRecord& record) {
  LRESULT part = HTNOWHERE;
  // The wheel goes to the window below the mouse, not to the focus, unless the mouse is captured.
  // Its message keeps screen coordinates.
  Window* window = Input.Capture ? FindWindow(Input.Capture) : WindowAt(mouse, &part);
  if (!window || part == HTERROR) return std::nullopt;
  return MakeMessage(window->Handle, record.Horizontal ? WM_MOUSEHWHEEL : WM_MOUSEWHEEL,
                     MAKEWPARAM(static_cast<int>(MouseKeys()), record.Turn), MAKELPARAM(mouse.x(), mouse.y()));
}

// What was pressed or let go while another window of the desktop had the keyboard was not seen here. A sticky key is
// held after it was let go.
void FollowHeldKeys(BYTE state[256], int held) {
  if (held < 0) return;
  NoteKey(state, VK_MENU, held & MOD_ALT);
  NoteKey(state, VK_CONTROL, held & MOD_CONTROL);
  NoteKey(state, VK_SHIFT, held & MOD_SHIFT);
}

std::optional<MSG> TakeKey(const InputRecord& record) {
  int key = record.VirtualKey;
  // Must be read before NoteKey overwrites the old state; it becomes bit 30 of the message data.
  bool wasDown = record.Repeats || KeysOfMessage[key & 0xFF] & 0x80;
  NoteKey(KeysOfMessage, key, record.Down);
  bool alt = KeysOfMessage[VK_MENU] & 0x80, control = KeysOfMessage[VK_CONTROL] & 0x80;
  if (record.Down) {
    if (!wasDown && key != VK_SHIFT && key != VK_CONTROL && key != VK_MENU) ++keyPresses;
    pressWasKey = true;
    lastKey = {key, record.Characters, record.Dead, record.Time};
  }
  Window* window = FindWindow(Input.Focus);
  // Ctrl with Alt makes an ordinary key message. Alt itself is named because on its release the
  // table no longer shows it down. Without a focus window the key goes to the active window as a
  // system key.
  bool system = (alt && !control) || key == VK_F10 || (key == VK_MENU && !control) || !window;
  if (!window) window = FindWindow(Input.Active);
  if (!window) return std::nullopt;
  // Repeat count 1, scan code from bit 16, Alt in bit 29, down before in bit 30, release in bit
  // 31. A fresh press of scan code 0x3E with Alt gives 0x203E0001.
  uint32_t data = 1u | static_cast<uint32_t>(record.ScanCode & 0xFF) << 16 | (alt ? 1u << 29 : 0) |
                  (wasDown ? 1u << 30 : 0) | (record.Down ? 0 : 1u << 31);
  UINT message = (system ? WM_SYSKEYDOWN : WM_KEYDOWN) + (record.Down ? 0 : 1);
  return MakeMessage(window->Handle, message, static_cast<WPARAM>(key), static_cast<LPARAM>(data));
}

void BroadcastSettings() {
  EnumThreadWindows([](HWND window) { return SendMessage(window, WM_SETTINGCHANGE, 0, 0), true; });
}

}  // namespace

void AddInput(InputRecord record) {
  // The reported modifiers come first, so that the record's own key has the last word.
  FollowHeldKeys(KeysNow, record.Held);
  if (record.What == InputRecord::Key) NoteKey(KeysNow, record.VirtualKey, record.Down);
  if (record.What == InputRecord::Press || record.What == InputRecord::Release)
    NoteKey(KeysNow, record.Button, record.What == InputRecord::Press);
  // Only the last record may be replaced, which keeps the order around other events: move, move,
  // press, move becomes move, press, move. The newest place or geometry is the one that stays.
  if (!records.empty() && records.back().What == record.What && records.back().Root == record.Root &&
      !record.KeepApart && (record.What == InputRecord::Move || record.What == InputRecord::Geometry))
    records.back() = std::move(record);
  else
    records.push_back(std::move(record));
}

namespace {

bool sessionEnded = false;

void TellSessionEnd(bool ends, LPARAM how = 0) {
  EnumThreadWindows([=](HWND window) { return SendMessage(window, WM_ENDSESSION, ends, how), true; });
}

}  // namespace

bool QueryEndSession(bool mayAsk) {
  // The enumeration stops at the first window that refuses and then returns false.
  const bool agreed = EnumThreadWindows([mayAsk](HWND window) {
    return SendMessage(window, WM_QUERYENDSESSION, 0, mayAsk ? 0 : ENDSESSION_CRITICAL) != 0;
  });
  // Windows that had already agreed learn that the session goes on after all.
  if (!agreed) TellSessionEnd(false);
  return agreed;
}

void EndSession(bool screenGone) {
  // Set before the windows are told, so their handlers already see it.
  sessionEnded = true;
  TellSessionEnd(true, screenGone ? ENDSESSION_CRITICAL : 0);
}

bool IsSessionEnded() { return sessionEnded; }

bool HasInput() { return !records.empty(); }

bool NextInputIsUsers() {
  const InputRecord::Kind kind = records.front().What;
  // Relies on the order of Kind: Move, Press, Release and Wheel must stay its first four values.
  return kind <= InputRecord::Wheel || kind == InputRecord::Key || kind == InputRecord::Text;
}

std::optional<MSG> TakeInput() {
  InputRecord record = std::move(records.front());
  // Taken off before it is handled, because handling runs window code that may itself add or take
  // input.
  records.pop_front();
  // A record without a time leaves the time of the one before in force.
  if (record.Time) lastTime = record.Time;
  FollowHeldKeys(KeysOfMessage, record.Held);
  // The window may have gone since the record was queued; then this is null, and geometry and
  // close records do nothing.
  Window* root = FindWindow(record.Root);
  switch (record.What) {
    case InputRecord::Move:
    case InputRecord::Press:
    case InputRecord::Release:
      mouse = record.Screen;
      return TakeMouse(record);
    case InputRecord::Enter:
      mouseOutside = false;
      mouseRoot = Input.Capture ? nullptr : record.Root;
      mouse = record.Screen;
      break;
    case InputRecord::Leave:
      mouseOutside = true;
      // The window that holds the mouse still gets its events, so it is not told that the mouse
      // left.
      if (Input.Capture) break;
      MouseLeft(nullptr);
      MouseOverMenuBar(nullptr, HTNOWHERE, mouse);
      break;
    case InputRecord::Wheel:
      mouse = record.Screen;
      return TakeWheel(record);
    case InputRecord::Key:
      return TakeKey(record);
    case InputRecord::Text:
      // One message for each UTF-16 unit, so a character beyond the basic plane arrives as two.
      for (WCHAR unit : record.Characters) PostMessage(Input.Focus, WM_CHAR, unit, 1);
      break;
    case InputRecord::Activation:
      DesktopActivated(record.Root);
      break;
    case InputRecord::Geometry:
      if (root) GeometryFromDesktop(*root, record.Bounds, record.State);
      break;
    case InputRecord::Close:
      // A disabled window, such as one below a modal dialog, is not closed from the desktop.
      if (root && root->IsEnabled()) PostMessage(record.Root, WM_SYSCOMMAND, SC_CLOSE, 0);
      break;
    case InputRecord::Settings:
      BroadcastSettings();
      break;
  }
  return std::nullopt;
}

int LastKeyPressed() { return lastKey.key; }

unsigned CountKeyPresses() { return keyPresses; }

bool LastPressWasKey() { return pressWasKey; }

bool LastPressWasLeft() { return !pressWasKey && lastPress.button == VK_LBUTTON; }

HWND LastMouseRoot() { return reportedRoot; }

// The desktop may have put it elsewhere than we think: what lies below is known when the mouse next enters a window.
void MouseRootHidden(HWND root) {
  if (!IsWayland() || root != reportedRoot) return;
  // Set at once, so that WindowFromPoint answers null from now on; WM_MOUSELEAVE follows when the
  // record is taken.
  mouseOutside = true;
  InputRecord record;
  record.What = InputRecord::Leave;
  AddInput(record);
}

static bool IsOwnWindowAt(QPoint screen) { return IsHeadless() || QGuiApplication::topLevelAt(ToUnits(screen)); }

void RepeatLastPress() {
  // Does nothing when the press was on another program's window.
  if (!IsOwnWindowAt(lastPress.screen)) return;
  InputRecord record;
  record.What = InputRecord::Press;
  // Elsewhere the root stays null, and WindowAt goes by our own order of windows.
  if (IsWayland()) record.Root = reportedRoot;
  record.Screen = lastPress.screen;
  record.Button = lastPress.button;
  record.Time = lastPress.time;
  lastPress.window = nullptr;  // it is no double click
  // Goes to the front, ahead of all that waits, and past AddInput, so KeysNow stays as it is.
  records.push_front(record);
}

void AskDesktopForMouse() {
  mouse = ToPixels(QCursor::pos());
  // Qt tells only the place, not which window is in front there, so an older answer must not be
  // used.
  mouseRoot = nullptr;
  mouseOutside = !IsOwnWindowAt(mouse);
}

bool PostCharacters(const MSG& message) {
  bool system = message.message == WM_SYSKEYDOWN;
  if (message.message != WM_KEYDOWN && !system) return false;
  int key = static_cast<int>(message.wParam);
  std::u16string characters;
  bool dead = false;
  // The desktop's characters belong to the last key taken, so key and time must both match the
  // message. Otherwise the keyboard layout is asked, with the keys as of the message; a negative
  // count means a dead key.
  if (lastKey.key == key && lastKey.time == message.time && !lastKey.characters.empty()) {
    characters = lastKey.characters;
    dead = lastKey.dead;
  } else {
    WCHAR buffer[4];
    int count = ToUnicodeEx(static_cast<UINT>(key), KeysOfMessage, buffer, 4, GetKeyboardLayout());
    dead = count < 0;
    characters.assign(buffer, static_cast<size_t>(std::abs(count)));
  }
  // With Ctrl only the control characters count, and Del types nothing. AltGr is neither Ctrl nor Alt here.
  bool control = KeysOfMessage[VK_CONTROL] & 0x80;
  // Ctrl+C types 0x03 and passes; a printable character with Ctrl posts nothing, and false is
  // returned.
  if (control && !characters.empty() && characters[0] >= ' ' && characters[0] != 0x7F) return false;
  if (characters.empty() || key == VK_DELETE) return false;
  if (dead) {
    pendingAccent = characters[0];
    PostMessage(message.hwnd, system ? WM_SYSDEADCHAR : WM_DEADCHAR, characters[0], message.lParam);
    return true;
  }
  // A control character drops a waiting accent without joining it. A key without characters has
  // returned above and leaves the accent waiting.
  if (pendingAccent && characters[0] >= ' ') characters = JoinAccent(pendingAccent, characters);
  pendingAccent = 0;
  for (WCHAR unit : characters) {
    PostMessage(message.hwnd, system ? WM_SYSCHAR : WM_CHAR, system ? LatinLetterFor(unit) : unit, message.lParam);
  }
  return true;
}

DWORD MouseKeys() {
  // Bit 0x80 of a table entry means that the key is down.
  auto flag = [](int key, WPARAM value) { return KeysOfMessage[key] & 0x80 ? static_cast<DWORD>(value) : 0u; };
  return flag(VK_LBUTTON, MK_LBUTTON) | flag(VK_RBUTTON, MK_RBUTTON) | flag(VK_MBUTTON, MK_MBUTTON) |
         flag(VK_SHIFT, MK_SHIFT) | flag(VK_CONTROL, MK_CONTROL);
}

Window* WindowAt(QPoint screen, LRESULT* part) {
  auto covers = [&](const Window* window) {
    return window && window->IsVisible() && window->State != ShowState::Minimized && window->Bounds.contains(screen);
  };
  auto floats = [](const Window* window) { return window->Desktop && window->Desktop->IsPopup(); };
  // The desktop's word on the front window holds only for the place where the mouse is; for other
  // points our own order decides.
  Window* front = screen == mouse ? FindWindow(mouseRoot) : nullptr;
  // A popup is not taken as the front window, since the loop below lets popups through in any
  // case.
  if (!covers(front) || floats(front)) front = nullptr;
  for (Window* window : std::vector<Window*>(TopLevels)) {
    // With a known front window, all others but popups are passed over, even those that come
    // earlier in our order.
    if (!covers(window) || (front && window != front && !floats(window))) continue;
    // A disabled top-level window ends the search, so nothing below it gets the mouse. HTERROR
    // tells the callers.
    if (!window->IsEnabled()) {
      *part = HTERROR;
      return window;
    }
    if (Window* found = WindowIn(*window, screen, part)) return found;
  }
  return nullptr;
}

void MouseLeft(Window* except) {
  Window* window = FindWindow(underMouse);
  // Cleared before the call, so a handler that comes back here does not send WM_MOUSELEAVE twice.
  underMouse = nullptr;
  if (window && window != except) Call(*window, WM_MOUSELEAVE);
}

HWND WindowFromPoint(POINT screen) {
  if (mouseOutside && ToQPoint(screen) == mouse) return nullptr;
  if (!IsWayland() && !IsOwnWindowAt(ToQPoint(screen))) return nullptr;  // nobody tells while the mouse is held
  LRESULT part;
  return HandleOf(WindowAt(ToQPoint(screen), &part));
}

bool GetCursorPos(POINT* point) {
  // No moves arrive while the mouse is outside, so the desktop is asked for the place.
  if (mouseOutside) mouse = ToPixels(QCursor::pos());
  *point = ToPoint(mouse);
  return true;
}

// The place of the last record taken, with x in the low and y in the high 16 bits.
DWORD GetMessagePos() { return MAKELONG(mouse.x(), mouse.y()); }

LONG GetMessageTime() { return static_cast<LONG>(lastTime); }

bool GetInputState() {
  constexpr uint64_t lookEvery = 2;  // milliseconds
  static uint64_t looked = 0;
  // Programs may call this in a tight loop, so the desktop is pumped at most once in two
  // milliseconds; in between only the queue is looked at.
  if (const uint64_t now = GetTickCount64(); now - looked >= lookEvery) {
    PumpDesktop(0);
    looked = now;
  }
  return std::any_of(records.begin(), records.end(), [](const InputRecord& record) {
    return record.What == InputRecord::Key || record.What == InputRecord::Text || record.What == InputRecord::Press ||
           record.What == InputRecord::Release || record.What == InputRecord::Wheel;
  });
}

bool TakeEscapeKey() {
  PumpDesktop(0);
  // Removes every waiting Escape press but leaves the releases and all other input in the queue.
  return std::erase_if(records, [](const InputRecord& record) {
           return record.What == InputRecord::Key && record.VirtualKey == VK_ESCAPE && record.Down;
         }) > 0;
}

void keybd_event(BYTE key, DWORD flags) {
  InputRecord record;
  record.What = InputRecord::Key;
  record.VirtualKey = key;
  record.ScanCode = ScanCodeFor(key);
  record.Down = !(flags & KEYEVENTF_KEYUP);
  record.Time = static_cast<DWORD>(GetTickCount64());
  // No characters are given, so PostCharacters gets them from the keyboard layout.
  AddInput(record);
}
