#include "foundation/core/Progress.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "foundation/core/Host.h"
#include "platform/System.h"
#include "platform/User.h"

namespace {

constexpr uint64_t ShownAfter = 500, LookEvery = 50;  // milliseconds

thread_local TProgressWatch* innermost = nullptr;
uint64_t pauseEnded = 0;

}  // namespace

uint64_t (*ProgressClock)() = GetTickCount64;

void ReportProgress(int64_t done) {
  if (innermost) innermost->Reached(done);
}

TProgressWatch::TProgressWatch() : Outer(std::exchange(innermost, this)) {}
TProgressWatch::~TProgressWatch() { innermost = Outer; }

TProgressPause::~TProgressPause() { pauseEnded = ProgressClock(); }

TProgressScope::TProgressScope(int64_t maximum, std::u16string text)
    : work_(dynamic_cast<TProgressScope*>(Outer)),
      maximum_(maximum),
      text_(std::move(text)),
      nextLook_(work_ ? work_->nextLook_ : ProgressClock() + ShownAfter),
      failures_(std::uncaught_exceptions()) {}

TProgressScope::~TProgressScope() {
  if (work_) work_->nextLook_ = nextLook_;
  if (shown_) Host().EndProgress(std::uncaught_exceptions() == failures_);
}

void TProgressScope::Reached(int64_t done) {
  if (Outer && !work_) Outer->Reached(done);
  const uint64_t now = ProgressClock();
  if (now < std::max(nextLook_, pauseEnded + ShownAfter)) return;
  nextLook_ = now + LookEvery;
  if (!std::exchange(shown_, true)) Host().BeginProgress(maximum_, text_);
  Host().SetProgress(done);
  if (TakeEscapeKey()) throw EStopped();
}
