// Hooks of the message queue for the other files of this folder.
#pragma once

#include <functional>

// Lets the desktop's events in, waiting for one when `wait` is above 0 (milliseconds; below 0: as long as it takes).
void PumpDesktop(int wait);

// Marks a call of the desktop's library that our code runs inside of: its objects must not be cleared away meanwhile.
struct DesktopCall {
  DesktopCall() { ++Depth; }
  ~DesktopCall() { --Depth; }
  static inline int Depth = 0;
};

// Called when the queue has become empty; true when that made new messages. The test driver's steps run from here.
extern std::function<bool()> WhenQueueIsEmpty;
