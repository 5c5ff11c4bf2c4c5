// Calls from other threads into the main one.
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "platform/System.h"

namespace {

struct TCall {
  const std::function<void()>* Work;
  bool Done = false;
};

const std::thread::id mainThread = std::this_thread::get_id();
std::mutex mutex;
std::condition_variable changed;  // something was asked for, something was done, or somebody woke us
std::deque<TCall*> waiting;
std::function<void()> waker;

// Called with the lock held, which is given up while the work runs.
void ServeAll(std::unique_lock<std::mutex>& lock) {
  while (!waiting.empty()) {
    TCall* call = waiting.front();
    waiting.pop_front();
    lock.unlock();
    try {
      (*call->Work)();
    } catch (...) {
      // The thread that asked knows nothing of what went wrong here.
    }
    lock.lock();
    call->Done = true;
    changed.notify_all();
  }
}

}  // namespace

bool IsMainThread() { return std::this_thread::get_id() == mainThread; }

void CallMainThread(const std::function<void()>& work) {
  TCall call{&work};
  std::unique_lock lock(mutex);
  waiting.push_back(&call);
  if (IsMainThread()) return ServeAll(lock);
  changed.notify_all();
  if (waker) waker();
  changed.wait(lock, [&] { return call.Done; });
}

void ServeMainThreadCalls() {
  std::unique_lock lock(mutex);
  ServeAll(lock);
}

void ServeMainThreadUntil(const std::function<bool()>& done) {
  std::unique_lock lock(mutex);
  for (;;) {
    ServeAll(lock);
    if (done()) return;
    changed.wait(lock);
  }
}

void WakeMainThread() {
  const std::lock_guard lock(mutex);
  changed.notify_all();
  if (waker) waker();
}

void SetMainThreadWaker(std::function<void()> wake) {
  const std::lock_guard lock(mutex);
  waker = std::move(wake);
}
