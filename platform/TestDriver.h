// Plays the user in tests: moves the mouse, presses keys, types text. No screen is needed.
//
// What it makes are the same raw records that the desktop's mouse and keyboard leave, so hit tests, capture, focus,
// double clicks, keys and characters take their ordinary way through the queue. Each call only leaves records; they are
// handled when a message loop runs: the program's own, or that of RunMessages.
//
//   TestDriver user;
//   user.Click(button);                     // in its middle
//   user.Type(u"forêt");                    // characters, as an input method commits them
//   user.Key('S', KeyModifiers::Ctrl);
//   RunMessages();
//
// Steps also run inside loops that do not return by themselves (a modal form, a menu, a drag):
//
//   user.Later([&] { user.Key(VK_DOWN); });
//   user.Later([&] { user.Key(VK_RETURN); });
//   int command = TrackPopupMenuEx(...);    // returns once the steps have chosen
//
// A step runs when the queue has become empty after the step before it, so no test waits for the clock.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/User.h"

enum class MouseButton { Left, Right, Middle };

// Held while a key is pressed or a button clicked; add them up with |.
enum class KeyModifiers { None = 0, Shift = 1, Ctrl = 2, Alt = 4 };
constexpr KeyModifiers operator|(KeyModifiers a, KeyModifiers b) {
  return static_cast<KeyModifiers>(static_cast<int>(a) | static_cast<int>(b));
}

class TestDriver {
 public:
  TestDriver();
  // Lets go of everything that is still pressed, and forgets steps that have not run.
  ~TestDriver();
  TestDriver(const TestDriver&) = delete;
  TestDriver& operator=(const TestDriver&) = delete;

  // Mouse. Points are client points of the window, or screen points without one.
  void MoveTo(HWND window, POINT point);
  void MoveTo(POINT screen) { MoveTo(nullptr, screen); }
  void Press(MouseButton button = MouseButton::Left);
  void Release(MouseButton button = MouseButton::Left);
  void Click(HWND window, POINT point, MouseButton button = MouseButton::Left,
             KeyModifiers modifiers = KeyModifiers::None);
  void Click(HWND window, MouseButton button = MouseButton::Left);  // in the middle
  void DoubleClick(HWND window, POINT point);
  void Drag(HWND window, POINT from, POINT to);                          // left button, with a few moves on the way
  void Wheel(int notches, KeyModifiers modifiers = KeyModifiers::None);  // positive: away from the user

  // Keys. A key types the character that a plain keyboard gives it (letters, digits, space, punctuation).
  void Key(int virtualKey, KeyModifiers modifiers = KeyModifiers::None);
  void KeyDown(int virtualKey, KeyModifiers modifiers = KeyModifiers::None);
  void KeyUp(int virtualKey, KeyModifiers modifiers = KeyModifiers::None);
  // Text: each character comes with the key that types it where there is one, else as an input method commits it.
  void Type(std::u16string_view text);
  // A dead key: "^", "¨", "`", "´" or "~" joins with the next character typed.
  void DeadKey(WCHAR accent);

  // The desktop gives the program's activity to a window (nullptr: to another program).
  void Activate(HWND window);

  // Runs a step from inside whatever message loop runs then, in order, each when the queue has become empty.
  void Later(std::function<void()> step);
  bool StepsLeft() const;
  static inline void (*BeforeEachStep)() = nullptr;  // looks at what the user sees then
};

// Handles messages until the queue is empty and no step is left. Timers run only when they are due.
void RunMessages();

// What the screen shows of a window and its children, as 32-bit pixels; empty for one that is not shown.
struct Screenshot {
  int Width = 0, Height = 0;
  std::vector<DWORD> Pixels;  // 0xFFRRGGBB, the first row on top
  DWORD At(int x, int y) const { return Pixels[static_cast<size_t>(y) * Width + x]; }
  bool Save(const std::string& pngFile) const;
};
Screenshot TakeScreenshot(HWND window);
