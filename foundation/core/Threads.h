// Worker threads: derive from TThread, put the work into Execute, look at Terminated now and then, and call Resume once
// the object is complete. Everything else of the program belongs to the user-interface thread: reach it through
// RunInMainThread.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

class TThread {
 public:
  std::function<void(TThread&)> OnTerminate;  // on the user-interface thread, after Execute, also when that failed
  // Set these before Resume. A thread that frees itself belongs to nobody else from then on; one that does not has an
  // owner, who may wait for it and must call Destroy.
  bool FreeOnTerminate = true;
  int ReturnValue = 0;

  TThread() = default;
  TThread(const TThread&) = delete;
  void Resume();                            // starts the work; later calls do nothing
  void Terminate() { terminated_ = true; }  // asks the work to stop
  int WaitFor();                            // until it has ended; serves RunInMainThread meanwhile. Answers ReturnValue
  void Destroy();                           // asks it to stop, waits, and deletes the object; also before Resume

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
