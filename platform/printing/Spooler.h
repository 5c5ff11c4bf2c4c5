// The desktop's printing system (CUPS). It is asked on a thread of its own while the windows go on painting themselves,
// so that a server which doesn't answer costs a few seconds and freezes nothing.
#pragma once

#include <chrono>
#include <string>

#include "platform/Printing.h"

extern std::chrono::milliseconds SpoolerPatience;  // with a server that doesn't answer
// False when the server stays silent: don't ask it anything then. One that isn't running answers at once, with nothing.
bool SpoolerAnswers();

struct SpoolJob {
  std::u16string queue, title;
  std::string file;  // a finished PDF, all on one kind of paper
  DEVMODEW mode;
  bool keepOrder = false;  // also on a queue that prints its last page first
};
bool SendToPrinter(const SpoolJob& job);
