// Runs a function when its block ends, however it ends.
#pragma once

#include <utility>

template <class TWork>
class TScopeExit {
 public:
  explicit TScopeExit(TWork work) : work_(std::move(work)) {}
  ~TScopeExit() { work_(); }
  TScopeExit(const TScopeExit&) = delete;
  TScopeExit& operator=(const TScopeExit&) = delete;

 private:
  TWork work_;
};
