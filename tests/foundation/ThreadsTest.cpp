/*
 * Checks that worker threads can call into the main thread, end, be stopped and free themselves.
 * Calls made with RunInMainThread are carried out while the main thread sits in WaitFor or
 * ServeMainThreadUntil; if those merely blocked, both sides would wait for each other. A TWorker
 * stays alive after its work until Destroy, so its result can still be read.
 */
#include "foundation/core/Threads.h"

#include <gtest/gtest.h>

#include "platform/System.h"

namespace {

struct TWorker : TThread {
  // Without this a finished thread would free itself, and the later WaitFor, IsFinished and
  // Destroy would use a dead object.
  explicit TWorker(std::function<void(TWorker&)> work) : Work(std::move(work)) { FreeOnTerminate = false; }
  void Execute() override { Work(*this); }
  using TThread::RunInMainThread;
  std::function<void(TWorker&)> Work;
};

TEST(Threads, ReachTheMainThreadWhileItWaits) {
  bool onMain = false, atEnd = false;
  auto* worker = new TWorker([&](TWorker& self) {
    self.RunInMainThread([&] {
      onMain = IsMainThread();
      throw 1;  // stays there
    });
    // Reached although the call above threw: the exception does not cross back into the worker.
    self.ReturnValue = 7;
    throw 2;  // ends the work; the end is told all the same
  });
  worker->OnTerminate = [&](TThread& thread) { atEnd = IsMainThread() && &thread == worker; };
  worker->Resume();
  // A second Resume must do no harm to a thread that is already started.
  worker->Resume();
  EXPECT_EQ(worker->WaitFor(), 7);
  EXPECT_TRUE(onMain && atEnd && worker->IsFinished());
  worker->Destroy();
}

TEST(Threads, DestroyStopsTheWork) {
  std::atomic<bool> stopped = false;
  auto* worker = new TWorker([&](TWorker& self) {
    while (!self.IsTerminated()) Sleep(1);
    stopped = true;
  });
  worker->Resume();
  worker->Destroy();
  // Holds only if Destroy both asks the thread to end and waits for it, which the captured local
  // variable needs as well.
  EXPECT_TRUE(stopped);
  (new TWorker([](TWorker&) { FAIL(); }))->Destroy();  // never started
}

TEST(Threads, FreeThemselves) {
  struct TSelfFreeing : TThread {
    explicit TSelfFreeing(std::atomic<int>& count) : Count(count) {}
    ~TSelfFreeing() override {
      ++Count;
      // The main thread may be asleep when the count reaches 40, so it has to be woken to look at
      // the condition again.
      WakeMainThread();
    }
    void Execute() override { ++Count; }
    std::atomic<int>& Count;
  };
  std::atomic<int> count = 0;
  for (int i = 0; i < 20; ++i) (new TSelfFreeing(count))->Resume();
  // 20 runs and 20 destructors make 40. Waiting for that also keeps count alive as long as the
  // threads refer to it.
  ServeMainThreadUntil([&] { return count == 40; });
}

TEST(Threads, ManyCallsAtOnce) {
  // A plain int is enough, since the increments run one after another on the main thread: 8
  // workers with 100 calls make 800.
  int sum = 0;
  std::vector<TWorker*> workers;
  for (int i = 0; i < 8; ++i) {
    workers.push_back(new TWorker([&](TWorker& self) {
      for (int j = 0; j < 100; ++j) self.RunInMainThread([&] { ++sum; });
    }));
    workers.back()->Resume();
  }
  for (TWorker* worker : workers) worker->WaitFor();
  EXPECT_EQ(sum, 800);
  for (TWorker* worker : workers) worker->Destroy();
}

}  // namespace
