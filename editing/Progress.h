// The progress bar of the main window, for as long as a long edit lasts.
#pragma once

#include "foundation/core/Host.h"

class TProgressScope {
 public:
  TProgressScope(bool shown, int64_t maximum, std::u16string_view text) : shown_(shown) {
    if (shown_) Host().BeginProgress(maximum, text);
  }
  ~TProgressScope() {
    if (shown_) Host().EndProgress(false);
  }
  TProgressScope(const TProgressScope&) = delete;
  TProgressScope& operator=(const TProgressScope&) = delete;

  void Set(int64_t done) {
    if (shown_) Host().SetProgress(done);
  }

 private:
  bool shown_;
};
