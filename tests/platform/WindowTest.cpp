// Windows driven as a user would drive them, without a screen.
#include <gtest/gtest.h>

#include <QGuiApplication>
#include <QWindow>
#include <algorithm>
#include <optional>
#include <thread>

#include "platform/Clipboard.h"
#include "platform/Controls.h"
#include "platform/TestDriver.h"

namespace {

// A message as it reached the window procedure, kept with its window so that tests can tell
// several windows apart.
struct Seen {
  HWND window;
  UINT message;
  WPARAM wParam;
  LPARAM lParam;
};
// In order of arrival, for all windows of the class TestWindow. Tests clear it before the step
// they want to look at.
std::vector<Seen> seen;
// Answers a message in place of the default procedure.
std::function<std::optional<LRESULT>(const Seen&)> answer;

// Records the message first, then lets the current test answer it. An answer without a value
// leaves it to the default procedure, so a test can watch messages without changing what happens.
LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  seen.push_back({window, message, wParam, lParam});
  if (answer)
    if (auto result = answer(seen.back())) return *result;
  return DefWindowProc(window, message, wParam, lParam);
}

// Gives a test a visible frame at (100, 100) and a driver that plays the user. The frame and the
// children of class TestWindow report to Procedure; controls such as EDIT have procedures of their
// own and leave no trace in the record.
class Windows : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSW info;
    info.lpfnWndProc = Procedure;
    info.lpszClassName = u"TestWindow";
    info.style = CS_DBLCLKS;
    // A system colour in place of a brush is passed as its number plus one.
    info.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_BTNFACE + 1);
    info.hCursor = LoadCursor(IDC_ARROW);
    RegisterClassW(&info);
    frame = CreateWindowExW(0, u"TestWindow", u"Cadre", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 400, 300, nullptr,
                            nullptr, nullptr);
    RunMessages();
    // The messages of creation and first display are dropped, so that a test starts with an empty
    // record.
    seen.clear();
  }
  void TearDown() override {
    // The answer refers to local variables of the test, which are gone by now, and destroying the
    // frame sends messages. So it has to be cleared first.
    answer = nullptr;
    DestroyWindow(frame);
    RunMessages();
  }
  HWND MakeChild(const WCHAR* name, int x, int y, int width, int height, DWORD style = 0) {
    return CreateWindowExW(0, name, u"", WS_CHILD | WS_VISIBLE | style, x, y, width, height, frame, nullptr, nullptr);
  }

  TestDriver user;
  HWND frame = nullptr;
};

// The numbers of the messages that a window got, of those asked about.
std::vector<UINT> Order(std::initializer_list<UINT> wanted) {
  std::vector<UINT> order;
  for (const Seen& s : seen)
    if (std::find(wanted.begin(), wanted.end(), s.message) != wanted.end()) order.push_back(s.message);
  return order;
}

// Counts over all recorded windows, not just the frame.
int Count(UINT message) { return static_cast<int>(Order({message}).size()); }

}  // namespace

// Only of a dialog is the desktop told whose it is.
TEST_F(Windows, AnOwnedWindowThatCanBeMaximizedIsADialogToo) {
  // Without WS_CHILD the frame becomes the owner of a top-level window, not its parent.
  const HWND owned = CreateWindowExW(0, u"TestWindow", u"Ouvrir", WS_CAPTION | WS_MAXIMIZEBOX | WS_VISIBLE, 150, 150,
                                     300, 200, frame, nullptr, nullptr);
  const QWindowList windows = QGuiApplication::topLevelWindows();
  EXPECT_TRUE(std::ranges::any_of(
      windows, [](const QWindow* window) { return window->title() == "Ouvrir" && window->type() == Qt::Dialog; }));
  DestroyWindow(owned);
}

TEST_F(Windows, TheLastResortMessageStandsOverItsOwner) {
  RECT owner, box;
  GetWindowRect(frame, &owner);
  // MessageBoxW returns only when the box is closed, so the measuring and the Return key are
  // queued beforehand and run while it is open.
  user.Later([&] {
    GetWindowRect(GetActiveWindow(), &box);
    user.Key(VK_RETURN);
  });
  EXPECT_EQ(MessageBoxW(frame, u"Erreur", u"", MB_OK), IDOK);
  EXPECT_LT(box.right - box.left, owner.right - owner.left);
  // Left plus right is twice the middle, so the middles are compared without losing half a pixel
  // to a division.
  EXPECT_NEAR(box.left + box.right, owner.left + owner.right, 1);
  EXPECT_NEAR(box.top + box.bottom, owner.top + owner.bottom, 1);
}

TEST_F(Windows, TypedTextReachesTheFieldWithFocus) {
  HWND edit = MakeChild(u"EDIT", 10, 10, 200, 24);
  SetFocus(edit);
  user.Type(u"for");
  // The dead key gives nothing by itself; it joins the next letter typed, and the two become ê.
  user.DeadKey(u'^');
  user.Type(u"et d'été, 1 200 €");
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"forêt d'été, 1 200 €");
}

TEST_F(Windows, WhileTheProgramOnlyPaintsKeysWaitForTheFieldToCome) {
  user.Type(u"tôt");
  InvalidateRect(frame, nullptr, true);
  // Takes paint messages and nothing else from the queue, as a program does that redraws during
  // long work. The default procedure validates the window, which ends the loop.
  for (MSG message; PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE);) DispatchMessage(&message);
  EXPECT_GT(Count(WM_PAINT), 0);
  // The field is made after the typing. The letters reach it only if the painting above left the
  // keys waiting.
  HWND edit = MakeChild(u"EDIT", 10, 10, 200, 24);
  SetFocus(edit);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"tôt");
}

TEST_F(Windows, TheProgramSeesAKeyBeforeTheFieldAndMaySwallowIt) {
  // Static, because a lambda without captures, the only kind that turns into a plain function
  // pointer, could not reach a local variable.
  static WNDPROC original;
  HWND edit = MakeChild(u"EDIT", 10, 10, 200, 24);
  original = reinterpret_cast<WNDPROC>(SetWindowLongPtr(
      edit, GWLP_WNDPROC, reinterpret_cast<intptr_t>(+[](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        // The message stops here, so the field doesn't learn of the letter. The others go on to
        // the field's own procedure.
        if (message == WM_CHAR && wParam == 'x') return LRESULT{0};
        return CallWindowProc(original, window, message, wParam, lParam);
      })));
  SetFocus(edit);
  user.Type(u"axbx");
  RunMessages();
  // A character sent directly passes the same way as the typed ones, so a, b and c remain.
  SendMessage(edit, WM_CHAR, 'c', 1);
  EXPECT_EQ(GetWindowTextW(edit), u"abc");
}

TEST_F(Windows, PasteReachesTheField) {
  HWND edit = MakeChild(u"EDIT", 10, 10, 200, 24);
  std::u16string text = u"collé\r\nseconde ligne";
  ASSERT_TRUE(OpenClipboard(frame));
  EmptyClipboard();
  // The clipboard takes bytes, so the length is twice the number of units.
  SetClipboardData(CF_UNICODETEXT, std::string(reinterpret_cast<const char*>(text.data()), text.size() * 2));
  CloseClipboard();
  SetFocus(edit);
  user.Key('V', KeyModifiers::Ctrl);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"collé");  // a field of one line takes the first
}

TEST_F(Windows, PressesBecomeClicksAndDoubleClicksOfTheWindowBelow) {
  HWND child = MakeChild(u"TestWindow", 20, 30, 100, 50);
  RunMessages();
  seen.clear();
  user.Click(child, {5, 6});
  user.Click(child, {5, 6});  // long after the first: not a double click
  user.DoubleClick(child, {7, 8});
  RunMessages();
  // A simple click is a press and a release. In a double click the second press comes as
  // WM_LBUTTONDBLCLK in place of WM_LBUTTONDOWN, which makes eight messages for the three calls.
  EXPECT_EQ(Order({WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK}),
            (std::vector<UINT>{WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP,
                               WM_LBUTTONDBLCLK, WM_LBUTTONUP}));
  auto press = std::find_if(seen.begin(), seen.end(), [](const Seen& s) { return s.message == WM_LBUTTONDOWN; });
  EXPECT_EQ(press->window, child);
  // The position counts from the child's corner, not the frame's.
  EXPECT_EQ(press->lParam, MAKELPARAM(5, 6));
  EXPECT_EQ(press->wParam, MK_LBUTTON);
}

TEST_F(Windows, TheCaptorGetsTheMouseEvenIfItCapturesWhileTheReleaseWaits) {
  HWND child = MakeChild(u"TestWindow", 20, 30, 100, 50);
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    // Captured while the press is handled, when the driver has already been asked for the whole
    // drag.
    if (s.message == WM_LBUTTONDOWN) SetCapture(child);
    if (s.message == WM_LBUTTONUP) ReleaseCapture();
    return std::nullopt;
  };
  RunMessages();
  seen.clear();
  user.Drag(child, {5, 5}, {300, 200});
  RunMessages();
  auto release = std::find_if(seen.begin(), seen.end(), [](const Seen& s) { return s.message == WM_LBUTTONUP; });
  ASSERT_NE(release, seen.end());
  EXPECT_EQ(release->window, child);
  // The drag ends far outside the child, which is 100 by 50, and the position still counts from
  // its corner.
  EXPECT_EQ(release->lParam, MAKELPARAM(300, 200));
  EXPECT_EQ(Count(WM_CAPTURECHANGED), 1);
  EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(Windows, ActivationAndFocusComeInTheirOrder) {
  // Made without WS_VISIBLE, so that it is activated by ShowWindow, after the record was cleared.
  HWND second =
      CreateWindowExW(0, u"TestWindow", u"Second", WS_OVERLAPPEDWINDOW, 150, 150, 200, 100, nullptr, nullptr, nullptr);
  RunMessages();
  seen.clear();
  ShowWindow(second, SW_SHOW);
  std::vector<std::pair<HWND, UINT>> order;
  for (const Seen& s : seen)
    if (s.message == WM_NCACTIVATE || s.message == WM_ACTIVATE || s.message == WM_SETFOCUS || s.message == WM_KILLFOCUS)
      order.emplace_back(s.window, s.message);
  // The old window is deactivated before the new one is activated, and the focus moves last.
  EXPECT_EQ(order, (std::vector<std::pair<HWND, UINT>>{{frame, WM_NCACTIVATE},
                                                       {frame, WM_ACTIVATE},
                                                       {second, WM_NCACTIVATE},
                                                       {second, WM_ACTIVATE},
                                                       {frame, WM_KILLFOCUS},
                                                       {second, WM_SETFOCUS}}));
  DestroyWindow(second);
  // With the active window gone, activation and focus return to the frame.
  EXPECT_EQ(GetActiveWindow(), frame);
  EXPECT_EQ(GetFocus(), frame);

  // Another program comes to the front, and goes again.
  seen.clear();
  user.Activate(nullptr);
  RunMessages();
  EXPECT_EQ(GetForegroundWindow(), nullptr);
  EXPECT_EQ(GetFocus(), nullptr);
  user.Activate(frame);
  RunMessages();
  EXPECT_EQ(GetFocus(), frame);
  // The program hears that it is left before the focus goes, and that it is back before the focus
  // returns.
  EXPECT_EQ(Order({WM_ACTIVATEAPP, WM_SETFOCUS, WM_KILLFOCUS}),
            (std::vector<UINT>{WM_ACTIVATEAPP, WM_KILLFOCUS, WM_ACTIVATEAPP, WM_SETFOCUS}));
}

TEST_F(Windows, ADisabledWindowIsToldOfAPressWithoutGettingIt) {
  EnableWindow(frame, false);
  seen.clear();
  user.Click(frame, {50, 50});
  RunMessages();
  EXPECT_EQ(Count(WM_LBUTTONDOWN), 0);
  auto cursor = std::find_if(seen.begin(), seen.end(), [](const Seen& s) {
    // The low word says that the press hit a window that can't take it, the high word which mouse
    // message it was.
    return s.message == WM_SETCURSOR && s.lParam == MAKELPARAM(HTERROR, WM_LBUTTONDOWN);
  });
  EXPECT_NE(cursor, seen.end());
  EnableWindow(frame, true);
}

TEST_F(Windows, AModalLoopRunsInsideAHandler) {
  HWND dialog = nullptr;
  bool done = false, returned = false;
  std::u16string typed;
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    // Runs a message loop of its own inside the handler, as a modal dialog does. RunMessages is
    // still waiting for this handler while the text is typed.
    if (s.message == WM_USER) {
      dialog = CreateWindowExW(0, u"TestWindow", u"", WS_POPUP | WS_CAPTION | WS_VISIBLE, 120, 120, 200, 100, frame,
                               nullptr, nullptr);
      HWND edit = CreateWindowExW(0, u"EDIT", u"", WS_CHILD | WS_VISIBLE, 5, 5, 100, 24, dialog, nullptr, nullptr);
      EnableWindow(frame, false);
      SetFocus(edit);
      MSG message;
      while (!done && GetMessage(&message, nullptr, 0, 0)) {
        TranslateMessage(&message);
        DispatchMessage(&message);
      }
      typed = GetWindowTextW(edit);
      // The owner is enabled before the dialog goes. A disabled window could not take over the
      // activation that is checked at the end.
      EnableWindow(frame, true);
      DestroyWindow(dialog);
      returned = true;
      return 0;
    }
    return std::nullopt;
  };
  PostMessage(frame, WM_USER, 0, 0);
  user.Later([&] { user.Type(u"oui"); });
  user.Later([&] {
    // GetMessage sleeps while the queue is empty, so the flag alone would not end the loop. The
    // empty message wakes it, and then the flag is looked at.
    done = true;
    PostMessage(dialog, WM_NULL, 0, 0);
  });
  RunMessages();
  EXPECT_TRUE(returned);
  EXPECT_EQ(typed, u"oui");
  EXPECT_EQ(GetActiveWindow(), frame);
}

TEST_F(Windows, AWindowMayDieInItsOwnMessage) {
  HWND child = MakeChild(u"TestWindow", 20, 30, 100, 50);
  HWND grandchild = CreateWindowExW(0, u"BUTTON", u"", WS_CHILD | WS_VISIBLE, 0, 0, 50, 20, child, nullptr, nullptr);
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    // The button reports its click while it is still handling the release, so it is destroyed
    // along with its parent in the middle of its own work.
    if (s.message == WM_COMMAND) DestroyWindow(child);
    return std::nullopt;
  };
  RunMessages();
  seen.clear();
  user.Click(grandchild);
  RunMessages();
  EXPECT_FALSE(IsWindow(child));
  EXPECT_FALSE(IsWindow(grandchild));
  // One of each, from the child. The button is destroyed too but doesn't report to Procedure.
  EXPECT_EQ(Order({WM_DESTROY, WM_NCDESTROY}), (std::vector<UINT>{WM_DESTROY, WM_NCDESTROY}));
  // A message to a window that is gone returns 0.
  EXPECT_EQ(SendMessage(child, WM_GETTEXTLENGTH, 0, 0), 0);
}

TEST_F(Windows, DrawingOutsideThePaintMessageStays) {
  HDC dc = GetDC(frame);
  RECT area{10, 10, 30, 30};
  HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
  FillRect(dc, &area, red);
  ReleaseDC(frame, dc);
  DeleteObject(red);
  // Paint messages still waiting are handled here, and the red must survive them.
  RunMessages();
  // A screenshot has alpha on top, then red, green and blue, whereas RGB puts red in the lowest
  // byte.
  EXPECT_EQ(TakeScreenshot(frame).At(20, 20), 0xFFFF0000u);
  EXPECT_NE(TakeScreenshot(frame).At(40, 20), 0xFFFF0000u);
}

TEST_F(Windows, OnlyWhatIsInvalidIsPaintedAndWindowsInFrontAreLeftAlone) {
  HWND child = MakeChild(u"TestWindow", 50, 50, 100, 100);
  RunMessages();
  RECT update{};
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    if (s.message != WM_PAINT || s.window != frame) return std::nullopt;
    PAINTSTRUCT paint;
    HDC dc = BeginPaint(frame, &paint);
    update = paint.rcPaint;
    // Covers the whole frame on purpose; the context has to keep the colour to the invalid part.
    RECT all{0, 0, 400, 300};
    HBRUSH green = CreateSolidBrush(RGB(0, 255, 0));
    FillRect(dc, &all, green);
    DeleteObject(green);
    EndPaint(frame, &paint);
    return 0;
  };
  RECT part{0, 0, 100, 100};
  InvalidateRect(frame, &part, false);
  RunMessages();
  EXPECT_EQ(update, part);
  Screenshot shot = TakeScreenshot(frame);
  // The first point lies in the invalid part, the second to the right of it, and the third in the
  // invalid part but under the child, which begins at (50, 50).
  EXPECT_EQ(shot.At(20, 20), 0xFF00FF00u);
  EXPECT_NE(shot.At(120, 20), 0xFF00FF00u);
  EXPECT_NE(shot.At(70, 70), 0xFF00FF00u);
  (void)child;
}

TEST_F(Windows, ScrollingMovesWhatIsShownAndItsChildren) {
  HWND child = MakeChild(u"TestWindow", 50, 50, 20, 20);
  RunMessages();
  HDC dc = GetDC(frame);
  RECT area{10, 100, 30, 120};
  HBRUSH red = CreateSolidBrush(RGB(255, 0, 0));
  FillRect(dc, &area, red);
  ReleaseDC(frame, dc);
  DeleteObject(red);
  RECT uncovered;
  ScrollWindowEx(frame, 0, -40, nullptr, nullptr, nullptr, &uncovered, SW_SCROLLCHILDREN | SW_INVALIDATE | SW_ERASE);
  // Moving up by 40 leaves the lowest 40 of the 300 rows without content.
  EXPECT_EQ(uncovered, (RECT{0, 260, 400, 300}));
  Screenshot shot = TakeScreenshot(frame);
  // The square from row 100 to 120 is now at 60 to 80, so row 70 is red and row 110 no longer is.
  EXPECT_EQ(shot.At(20, 70), 0xFFFF0000u);
  EXPECT_NE(shot.At(20, 110), 0xFFFF0000u);
  RECT moved;
  GetWindowRect(child, &moved);
  // In screen coordinates: the frame's 100 plus 50 across, and 100 + 50 - 40 = 110 down.
  EXPECT_EQ(moved, (RECT{150, 110, 170, 130}));
}

TEST_F(Windows, AQuickTimerLeavesRoomForIdleWork) {
  int ticks = 0, idle = 0;
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    if (s.message == WM_TIMER) ++ticks;
    return std::nullopt;
  };
  SetTimer(frame, 1, 1, nullptr);
  MSG message;
  while (ticks < 5) {
    // The queue must be found empty between ticks for the idle branch to run. Were a due timer to
    // refill it at once, idle would stay below the five ticks.
    if (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) {
      DispatchMessage(&message);
    } else {
      ++idle;
      WaitMessage();
    }
  }
  KillTimer(frame, 1);
  EXPECT_GE(idle, 5);
}

TEST_F(Windows, PaintingGetsItsTurnUnderKeysThatNeverRest) {
  // An upper limit, so that the test ends with a failure and not in an endless loop if painting
  // doesn't get its turn.
  constexpr int Endless = 300'000;
  TestDriver user;
  int keys = 0;
  bool painted = false;
  answer = [&](const Seen& now) -> std::optional<LRESULT> {
    painted |= now.message == WM_PAINT;
    // Pressing the next key while one is handled keeps the queue from running dry until the window
    // has painted.
    if (now.message == WM_KEYDOWN && !painted && ++keys < Endless) user.Key(VK_SHIFT);
    // Keeps the record from growing with thousands of keys. It comes last because now refers to an
    // entry of it.
    seen.clear();
    return std::nullopt;
  };
  SetFocus(frame);
  InvalidateRect(frame, nullptr, true);
  user.Key(VK_SHIFT);
  RunMessages();
  EXPECT_TRUE(painted);
  // Some key must have come first, or the painting would not have had to compete. A count below
  // the limit shows that it was the painting that stopped the keys.
  EXPECT_GT(keys, 0);
  EXPECT_LT(keys, Endless);
}

TEST_F(Windows, MessagesOfOtherThreadsAreAnsweredHere) {
  answer = [&](const Seen& s) -> std::optional<LRESULT> {
    if (s.message == WM_APP) return static_cast<LRESULT>(s.wParam * 2);
    return std::nullopt;
  };
  LRESULT result = 0;
  std::thread other([&] {
    // Waits until the frame's thread has answered, so the message posted next can't overtake it.
    result = SendMessage(frame, WM_APP, 21, 0);
    PostMessage(frame, WM_APP + 1, 0, 0);
  });
  MSG message;
  // GetMessage answers sent messages itself while it waits and returns with posted ones, so
  // nothing has to be dispatched. The posted message tells that the answer has been given.
  do GetMessage(&message, nullptr, 0, 0);
  while (message.message != WM_APP + 1);
  // The result is read only after the other thread has ended: 21 * 2 = 42.
  other.join();
  EXPECT_EQ(result, 42);
}
