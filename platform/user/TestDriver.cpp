/*
 * Plays the user for tests: each action becomes input records, which Add stamps with the mouse's
 * place and the driver's own clock before handing them to AddInput. Steps given to Later wait in a
 * queue of their own; while a driver lives, RunStep hangs on WhenQueueIsEmpty and runs one step
 * for each call. The mouse's place, the clock and the steps belong to the file rather than to a
 * driver, so they are shared by whatever drivers exist. RunMessages empties the message queue, and
 * TakeScreenshot copies a window's pixels out of its root's image.
 */
#include "platform/TestDriver.h"

#include <QImage>
#include <deque>

#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/Keyboard.h"
#include "platform/user/Queue.h"

namespace {

// The driver's clock: far enough apart that two clicks are two clicks, whatever the machine does.
DWORD testTime = 100000;
// Click, Drag, KeyDown and DeadKey move the clock on by this before their first record. The other
// actions leave it alone, so their records bear the time of the action before.
constexpr DWORD betweenActions = 1000;

// On the screen, and kept between actions: a press or a turn of the wheel happens where the last
// MoveTo left it.
QPoint mouse;
std::deque<std::function<void()>> steps;

void Add(InputRecord record) {
  record.Screen = mouse;
  record.KeepApart = true;
  record.Time = testTime;
  AddInput(std::move(record));
}

int KeyOf(MouseButton button) {
  return button == MouseButton::Left ? VK_LBUTTON : button == MouseButton::Right ? VK_RBUTTON : VK_MBUTTON;
}

void AddButton(MouseButton button, bool down) {
  InputRecord record;
  record.What = down ? InputRecord::Press : InputRecord::Release;
  record.Button = KeyOf(button);
  Add(record);
}

void AddKey(int key, bool down, std::u16string characters = {}, bool dead = false) {
  InputRecord record;
  record.What = InputRecord::Key;
  record.VirtualKey = key;
  record.ScanCode = ScanCodeFor(key);
  record.Down = down;
  record.Characters = std::move(characters);
  record.Dead = dead;
  Add(record);
}

// Held in the order shift, control, alt, and let go in the same order. A value of 5 is shift and
// alt.
void HoldModifiers(KeyModifiers modifiers, bool down) {
  int held = static_cast<int>(modifiers);
  if (held & 1) AddKey(VK_SHIFT, down);
  if (held & 2) AddKey(VK_CONTROL, down);
  if (held & 4) AddKey(VK_MENU, down);
}

bool RunStep() {
  if (steps.empty()) return false;
  // The step leaves the queue before it runs, because it may itself call Later or empty the queue.
  std::function<void()> step = std::move(steps.front());
  steps.pop_front();
  if (TestDriver::BeforeEachStep) TestDriver::BeforeEachStep();
  step();
  return true;
}

}  // namespace

// There is only one hook, so drivers must not overlap: the end of one unhooks the other's steps
// too.
TestDriver::TestDriver() { WhenQueueIsEmpty = RunStep; }

TestDriver::~TestDriver() {
  steps.clear();
  WhenQueueIsEmpty = nullptr;
  for (int key = 0; key < 256; ++key)
    if (KeysNow[key] & 0x80) {
      // Mouse buttons stand in the same table as the keys, but go up with a Release record, not a
      // Key record.
      if (key == VK_LBUTTON || key == VK_RBUTTON || key == VK_MBUTTON)
        Release(key == VK_LBUTTON ? MouseButton::Left : key == VK_RBUTTON ? MouseButton::Right : MouseButton::Middle);
      else
        AddKey(key, false);
    }
}

void TestDriver::MoveTo(HWND window, POINT point) {
  ClientToScreen(window, &point);
  mouse = ToQPoint(point);
  Add({});
}

void TestDriver::Press(MouseButton button) { AddButton(button, true); }

void TestDriver::Release(MouseButton button) { AddButton(button, false); }

void TestDriver::Click(HWND window, POINT point, MouseButton button, KeyModifiers modifiers) {
  testTime += betweenActions;
  MoveTo(window, point);
  HoldModifiers(modifiers, true);
  Press(button);
  Release(button);
  HoldModifiers(modifiers, false);
}

void TestDriver::Click(HWND window, MouseButton button) {
  RECT area{};
  GetClientRect(window, &area);
  Click(window, {area.right / 2, area.bottom / 2}, button);
}

// The second press has the same time and place as the first, which two calls of Click would set
// apart by betweenActions.
void TestDriver::DoubleClick(HWND window, POINT point) {
  Click(window, point);
  Press();
  Release();
}

void TestDriver::Drag(HWND window, POINT from, POINT to) {
  testTime += betweenActions;
  MoveTo(window, from);
  Press();
  constexpr int moves = 4;
  // Multiplying before dividing keeps the last move exactly on the target: over a distance of 10
  // the moves reach 2, 5, 7 and 10.
  for (int i = 1; i <= moves; ++i)
    MoveTo(window, {from.x + (to.x - from.x) * i / moves, from.y + (to.y - from.y) * i / moves});
  Release();
}

void TestDriver::Wheel(int notches, KeyModifiers modifiers) {
  HoldModifiers(modifiers, true);
  InputRecord record;
  record.What = InputRecord::Wheel;
  record.Turn = notches * WHEEL_DELTA;
  Add(record);
  HoldModifiers(modifiers, false);
}

void TestDriver::KeyDown(int virtualKey, KeyModifiers modifiers) {
  testTime += betweenActions;
  HoldModifiers(modifiers, true);
  AddKey(virtualKey, true);
}

// Needs the modifiers that KeyDown was given, or some of them stay held.
void TestDriver::KeyUp(int virtualKey, KeyModifiers modifiers) {
  AddKey(virtualKey, false);
  HoldModifiers(modifiers, false);
}

void TestDriver::Key(int virtualKey, KeyModifiers modifiers) {
  KeyDown(virtualKey, modifiers);
  KeyUp(virtualKey, modifiers);
}

void TestDriver::Type(std::u16string_view text) {
  for (WCHAR character : text) {
    int16_t key = character == '\n' ? VK_RETURN : VkKeyScanExW(character, GetKeyboardLayout());
    // The low byte is the key and the high byte the modifiers, 1 being shift: 0x0141 is typed as
    // shift and key 0x41. A character that no key gives, or that needs control or alt, goes in as
    // a Text record instead.
    if (key != -1 && HIBYTE(static_cast<uintptr_t>(key)) <= 1) {
      Key(LOBYTE(static_cast<uintptr_t>(key)),
          HIBYTE(static_cast<uintptr_t>(key)) ? KeyModifiers::Shift : KeyModifiers::None);
      continue;
    }
    InputRecord record;
    record.What = InputRecord::Text;
    record.Characters = character;
    Add(record);
  }
}

void TestDriver::DeadKey(WCHAR accent) {
  testTime += betweenActions;
  AddKey(VK_OEM_6, true, std::u16string(1, accent), true);
  AddKey(VK_OEM_6, false);
}

void TestDriver::Activate(HWND window) {
  InputRecord record;
  record.What = InputRecord::Activation;
  record.Root = window;
  Add(record);
}

void TestDriver::Later(std::function<void()> step) { steps.push_back(std::move(step)); }

bool TestDriver::StepsLeft() const { return !steps.empty(); }

void RunMessages() {
  MSG message;
  while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
    if (message.message == WM_QUIT) {
      // Posted again, so that an outer message loop also learns that it must end.
      PostQuitMessage(static_cast<int>(message.wParam));
      return;
    }
    TranslateMessage(&message);
    DispatchMessage(&message);
  }
}

Screenshot TakeScreenshot(HWND handle) {
  Screenshot shot;
  Window* window = FindWindow(handle);
  UpdateWindow(handle);
  if (!window || !window->IsShown() || !window->Root().Desktop) return shot;
  // The image belongs to the root window, so the place on the screen is counted from the root's
  // corner.
  QRect area(window->ScreenOrigin() - window->Root().Bounds.topLeft(), window->Bounds.size());
  QImage picture = window->Root().Desktop->Image.image.copy(area);
  shot.Width = picture.width();
  shot.Height = picture.height();
  for (int y = 0; y < shot.Height; ++y) {
    auto* row = reinterpret_cast<const DWORD*>(picture.constScanLine(y));
    // The rows follow each other without padding, which Save relies on when it gives Width * 4
    // bytes a line.
    for (int x = 0; x < shot.Width; ++x) shot.Pixels.push_back(row[x] | 0xFF000000);
  }
  return shot;
}

bool Screenshot::Save(const std::string& pngFile) const {
  return QImage(reinterpret_cast<const uchar*>(Pixels.data()), Width, Height, Width * 4, QImage::Format_RGB32)
      .save(QString::fromStdString(pngFile), "PNG");
}
