#include "foundation/core/Threads.h"

#include "platform/System.h"

void TThread::Resume() {
  if (started_) return;
  started_ = true;
  // A thread that frees itself may be gone before this function returns.
  const bool freeItself = FreeOnTerminate;
  std::thread thread([this, freeItself] {
    Run();
    if (freeItself) delete this;
  });
  if (freeItself) {
    thread.detach();
  } else {
    thread_ = std::move(thread);
  }
}

void TThread::Run() {
  try {
    Execute();
  } catch (...) {
    // The end is told all the same; what went wrong is for Execute to report.
  }
  if (OnTerminate) RunInMainThread([this] { OnTerminate(*this); });
  finished_ = true;
  WakeMainThread();
}

void TThread::RunInMainThread(const std::function<void()>& method) { CallMainThread(method); }

int TThread::WaitFor() {
  if (started_ && IsMainThread()) ServeMainThreadUntil([this] { return finished_.load(); });
  if (thread_.joinable()) thread_.join();
  return ReturnValue;
}

void TThread::Destroy() {
  Terminate();
  WaitFor();
  delete this;
}

TThread::~TThread() {
  if (thread_.joinable()) thread_.join();
}
