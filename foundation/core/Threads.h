// Worker threads: derive from TThread, put the work into Execute, look at Terminated now and then, and call Resume once
// the object is complete. Everything else of the program belongs to the user-interface thread: reach it through
// RunInMainThread.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

class TThread {
 public:
  std::function<void(TThread&)> OnTerminate;  // on the user-interface thread, after Execute, also when Execute failed
  bool FreeOnTerminate = true;                // the object deletes itself at the end; nobody may wait for it then
  int ReturnValue = 0;

  TThread() = default;
  TThread(const TThread&) = delete;
  void Resume();                            // starts the work; later calls do nothing
  void Terminate() { terminated_ = true; }  // asks the work to stop
  int WaitFor();  // until the work has ended; serves RunInMainThread meanwhile. Answers ReturnValue
  // How an owner gets rid of a thread, at any time: asks it to stop, waits, and deletes it.
  void Destroy();

  bool IsTerminated() const { return terminated_; }
  bool IsFinished() const { return finished_; }

 protected:
  virtual ~TThread();
  virtual void Execute() = 0;
  void RunInMainThread(const std::function<void()>& method);  // returns when it has run; what it throws is dropped

 private:
  void Run();
  std::thread thread_;
  std::atomic<bool> terminated_ = false, finished_ = false;
  bool started_ = false;
};
