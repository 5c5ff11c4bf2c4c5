// The queue of messages: posted ones, input, painting and timers, and the waiting for them.
#include "platform/user/Queue.h"

#include <QAbstractEventDispatcher>
#include <QGuiApplication>
#include <QTimer>
#include <algorithm>
#include <cstdio>
#include <deque>
#include <mutex>

#include "platform/System.h"
#include "platform/user/Application.h"
#include "platform/user/Desktop.h"
#include "platform/user/Input.h"

// While this is set, WaitMessage also limits its waits and watches for a loop that hangs.
std::function<bool()> WhenQueueIsEmpty;

namespace {

// The lock guards the posted messages alone. The quit code, the pending input and the timers are
// used without it and belong to the main thread.
std::mutex postedLock;  // other threads post too
std::deque<MSG> posted;
std::optional<int> quitCode;
std::optional<MSG> input;  // made from a record, but not taken yet

// Times are in milliseconds of GetTickCount64. Window and id together name a timer.
struct Timer {
  HWND window;
  uintptr_t id;
  uint64_t period, due;
  TIMERPROC procedure;
  bool rests;  // has fired since the queue was last empty
};
std::vector<Timer> timers;
uint64_t lastPump = 0;

bool Wanted(const MSG& message, HWND window, UINT first, UINT last) {
  // A filter window also accepts messages for the windows inside it. Messages without a window, or
  // for one that is gone, do not pass such a filter.
  if (window && message.hwnd != window) {
    Window* filter = FindWindow(window);
    Window* target = FindWindow(message.hwnd);
    if (!filter || !target || !filter->Contains(*target)) return false;
  }
  return (!first && !last) || (message.message >= first && message.message <= last);
}

MSG Stamped(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
  // Taken apart as signed numbers, since monitors left of or above the main one have negative
  // coordinates.
  DWORD position = GetMessagePos();
  return {window,
          message,
          wParam,
          lParam,
          static_cast<DWORD>(GetTickCount64()),
          {GET_X_LPARAM(position), GET_Y_LPARAM(position)}};
}

// A timer that has fired rests until the queue was empty once: however short the periods and long the work, idle work
// and everything else get their turn.
Timer* DueTimer() {
  uint64_t now = GetTickCount64();
  Timer* due = nullptr;
  // Of several due timers the one that has waited longest comes first.
  for (Timer& timer : timers)
    if (!timer.rests && timer.due <= now && (!due || timer.due < due->due)) due = &timer;
  return due;
}

int TimeToNextTimer() {
  uint64_t now = GetTickCount64(), next = UINT64_MAX;
  for (const Timer& timer : timers) next = std::min(next, timer.due);
  // Below 0 means there is no timer, 0 that one is overdue. A timer due at 1040 gives 40 when it
  // is 1000.
  return next == UINT64_MAX ? -1 : next <= now ? 0 : static_cast<int>(std::min<uint64_t>(next - now, INT32_MAX));
}

bool HasPosted() {
  std::lock_guard lock(postedLock);
  return !posted.empty();
}

void WakeDesktop() {
  // PostMessage calls this from other threads too, possibly before there is an application or an
  // event dispatcher.
  if (qGuiApp)
    if (auto* dispatcher = QAbstractEventDispatcher::instance(qGuiApp->thread())) dispatcher->wakeUp();
}

bool TakePosted(MSG& message, HWND window, UINT first, UINT last, bool remove) {
  std::lock_guard lock(postedLock);
  // The oldest matching message is taken; those that do not match keep their order.
  for (auto it = posted.begin(); it != posted.end(); ++it)
    if (Wanted(*it, window, first, last)) {
      message = *it;
      if (remove) posted.erase(it);
      return true;
    }
  return false;
}

// Input comes before painting. Under keys that never rest, painting gets its turn after so many milliseconds, and then
// as many for itself.
constexpr uint64_t PaintingsTurn = 50;
std::optional<uint64_t> paintingWaitsSince, paintsSince;

// Suppose painting has waited since 0 while keys keep coming. At 51 its turn begins and this
// returns true; at 102 the turn is over, input goes first again and the waiting is counted anew.
bool IsPaintingsTurn() {
  if (!FindWindowToPaint()) {
    paintingWaitsSince = paintsSince = std::nullopt;
    PresentWhileBusy();
    return false;
  }
  const uint64_t now = GetTickCount64();
  if (!paintingWaitsSince) paintingWaitsSince = now;
  if (!paintsSince && now - *paintingWaitsSince > PaintingsTurn) {
    paintsSince = now;
  } else if (paintsSince && now - *paintsSince > PaintingsTurn) {
    paintsSince = std::nullopt;
    paintingWaitsSince = now;
  }
  return paintsSince.has_value();
}

}  // namespace

void PumpDesktop(int wait) {
  QGuiApplication& application = Application();
  lastPump = GetTickCount64();
  // Inside a call of the desktop's library the objects to delete may still be in use further up
  // the stack, so they wait until Depth is back at 0.
  if (!DesktopCall::Depth) QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  if (wait == 0) {
    application.processEvents();
    return;
  }
  // This timer has no handler; its event merely ends the waiting in processEvents after the given
  // time. Below 0 it is not started, and only another event ends the wait.
  static QTimer alarm;
  alarm.setSingleShot(true);
  alarm.setTimerType(Qt::PreciseTimer);
  if (wait > 0) alarm.start(wait);
  application.processEvents(QEventLoop::WaitForMoreEvents);
  // If something else ended the wait, the alarm must not cut short a later one.
  alarm.stop();
}

// Sources are asked in a fixed order: posted messages, quit, input, painting, timers, and last the
// hook for an empty queue. Whenever a step may have produced messages, the loop starts again from
// the top.
bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
  bool take = remove & PM_REMOVE;
  const bool takesAll = !window && !first && !last;
  const bool onlyPaints = first == WM_PAINT && last == WM_PAINT;  // such a wait is not for the user
  bool pumped = false;
  for (;;) {
    ServeMainThreadCalls();
    if (TakePosted(*message, window, first, last, take)) return true;
    // Quitting comes after the posted messages that match, and is delivered whatever the filter
    // says.
    if (quitCode) {
      *message = Stamped(nullptr, WM_QUIT, static_cast<WPARAM>(*quitCode));
      if (take) quitCode.reset();
      return true;
    }
    // The desktop is let in at most once per call. With input already waiting, it is skipped if
    // the last time was no more than 2 ms ago.
    if (!pumped && (qGuiApp || !TopLevels.empty()) && (!HasInput() || GetTickCount64() - lastPump > 2)) {
      PumpDesktop(0);
      pumped = true;
      continue;
    }
    if (!input && HasInput() && !(onlyPaints && NextInputIsUsers())) {
      input = TakeInput();
      continue;  // what was done on the way may have posted messages
    }
    // Input that does not match the filter, or has to give way to painting, stays in `input` for a
    // later call.
    if (input && Wanted(*input, window, first, last) && !(takesAll && IsPaintingsTurn())) {
      *message = *input;
      if (take) input.reset();
      return true;
    }
    if (!input) paintingWaitsSince = paintsSince = std::nullopt;
    // WM_PAINT is not taken from a list but made as long as a window needs painting, so a handler
    // that does not paint gets it again.
    if (Window* painted = FindWindowToPaint()) {
      *message = Stamped(painted->Handle, WM_PAINT);
      if (Wanted(*message, window, first, last)) return true;
    }
    PresentWindows();
    if (Timer* timer = DueTimer()) {
      *message = Stamped(timer->window, WM_TIMER, timer->id, reinterpret_cast<LPARAM>(timer->procedure));
      if (Wanted(*message, window, first, last)) {
        if (take) {
          timer->rests = true;
          // Counted from now, so missed ticks are not made up: a timer with period 10, due at 100
          // and taken at 135, is next due at 145.
          timer->due = GetTickCount64() + timer->period;
        }
        return true;
      }
    }
    if (WhenQueueIsEmpty && !onlyPaints && WhenQueueIsEmpty()) continue;
    // The queue was empty, so timers that have fired may do so again.
    for (Timer& timer : timers) timer.rests = false;
    return false;
  }
}

bool GetMessage(MSG* message, HWND window, UINT first, UINT last) {
  while (!PeekMessage(message, window, first, last, PM_REMOVE)) WaitMessage();
  return message->message != WM_QUIT;
}

void WaitMessage() {
  SetMainThreadWaker(WakeDesktop);
  // A test whose steps are over while a loop still waits would hang; better it says so.
  constexpr uint64_t patience = 20000;
  uint64_t start = GetTickCount64();
  for (;;) {
    if (WhenQueueIsEmpty && IsHeadless() && timers.empty() && GetTickCount64() - start > patience) {
      std::fputs("TestDriver: a message loop waits for the user, but no step is left.\n", stderr);
      std::abort();
    }
    ServeMainThreadCalls();
    if (HasPosted() || quitCode || HasInput() || FindWindowToPaint() || DueTimer()) return;
    int wait = TimeToNextTimer(), blink = CaretWait();
    if (blink >= 0 && (wait < 0 || blink < wait)) wait = blink;
    PresentWindows();
    // Without this, a wait with no end would not come back to the check for a hang above.
    if (wait < 0 && WhenQueueIsEmpty) wait = patience + 100;
    // 0 would make PumpDesktop return without waiting, and this loop would spin.
    PumpDesktop(wait < 0 ? -1 : std::max(wait, 1));
    BlinkCaret();
  }
}

bool TranslateMessage(const MSG* message) { return PostCharacters(*message); }

LRESULT DispatchMessage(const MSG* message) {
  // A timer with a procedure goes straight to it and needs no window.
  if (message->message == WM_TIMER && message->lParam) {
    auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
    procedure(message->hwnd, WM_TIMER, message->wParam, message->time);
    return 0;
  }
  Window* window = FindWindow(message->hwnd);
  return window ? Call(*window, message->message, message->wParam, message->lParam) : 0;
}

LRESULT SendMessage(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  if (!IsMainThread()) {
    LRESULT result = 0;
    // The lambda writes into this stack frame, so CallMainThread must not return before it has
    // run.
    CallMainThread([&] { result = SendMessage(handle, message, wParam, lParam); });
    return result;
  }
  Window* window = FindWindow(handle);
  return window ? Call(*window, message, wParam, lParam) : 0;
}

bool PostMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  bool here = IsMainThread();
  // Windows are looked up only on the main thread. From elsewhere the message is queued unchecked,
  // and DispatchMessage drops it if the window is unknown by then.
  if (here && window && !FindWindow(window)) return false;
  {
    std::lock_guard lock(postedLock);
    posted.push_back({window, message, wParam, lParam, static_cast<DWORD>(GetTickCount64()), {}});
  }
  // The main thread may be asleep in the desktop's event loop, so both are woken, after the lock
  // has been released.
  if (!here) {
    WakeMainThread();
    WakeDesktop();
  }
  return true;
}

// Kept apart from the posted messages, so those still waiting are delivered first.
void PostQuitMessage(int exitCode) { quitCode = exitCode; }

void ForgetMessagesOf(HWND window) {
  std::lock_guard lock(postedLock);
  std::erase_if(posted, [window](const MSG& message) { return message.hwnd == window; });
  if (input && input->hwnd == window) input.reset();
}

uintptr_t SetTimer(HWND window, uintptr_t id, UINT milliseconds, TIMERPROC procedure) {
  if (!window) {
    // Without a window the given id is ignored and a new one is handed out, beginning at 0x8000.
    // The caller must keep the result to recognize or stop the timer.
    static uintptr_t lastId = 0x7FFF;
    id = ++lastId;
  }
  // Setting a timer that exists replaces it and starts its period anew.
  std::erase_if(timers, [&](const Timer& timer) { return timer.window == window && timer.id == id; });
  uint64_t period = std::max(milliseconds, 10u);  // no shorter: a program must not spend its time on clocks
  timers.push_back({window, id, period, GetTickCount64() + period, procedure, false});
  return id;
}

bool KillTimer(HWND window, uintptr_t id) {
  return std::erase_if(timers, [&](const Timer& t) { return t.window == window && t.id == id; }) > 0;
}

void KillTimersOf(HWND window) {
  std::erase_if(timers, [window](const Timer& timer) { return timer.window == window; });
}
