// Long work, and who watches it. What works on a document says between its steps how far it is, and doesn't care for
// whom. Whoever began the work decides what follows: it shows in the main window and can be given up, or it gives way
// to the user's keys.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/core/Errors.h"

// Said again and again; the innermost watch hears it. May raise EStopped: what is half done must be able to bear that.
void ReportProgress(int64_t done);

// The user has given the work up. Nobody tells him so.
class EStopped : public EAbort {};

class TProgressWatch {
 public:
  TProgressWatch();
  virtual ~TProgressWatch();
  TProgressWatch(const TProgressWatch&) = delete;
  TProgressWatch& operator=(const TProgressWatch&) = delete;
  virtual void Reached(int64_t done) {}

 protected:
  TProgressWatch* const Outer;
};

// What happens meanwhile is no part of the work that waits for it: a dialog, a message.
class TProgressPause : public TProgressWatch {
 public:
  ~TProgressPause() override;
};

// For as long as it lives the main window shows the work, and Escape stops it. Work of less than half a second shows
// nothing, and leaves Escape to what comes after it. A part of other work lasts as long as that has lasted. Work that
// gives way to the user does so in all its parts.
class TProgressScope : public TProgressWatch {
 public:
  TProgressScope(int64_t maximum, std::u16string text);
  ~TProgressScope() override;
  void Reached(int64_t done) override;

 private:
  TProgressScope* const work_;  // that this is a part of
  const int64_t maximum_;
  const std::u16string text_;
  uint64_t nextLook_;
  bool shown_ = false;
  const int failures_;  // exceptions under way when it began
};

extern uint64_t (*ProgressClock)();  // milliseconds
