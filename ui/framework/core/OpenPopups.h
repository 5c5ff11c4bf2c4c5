// Whether something that is open or dragged has mouse and keys for itself. A box that nobody asked for waits for its
// end: over it, it couldn't be answered.
#pragma once

bool IsInputTaken();

// Menus, lists and dragging are known by their capture of the mouse. What does without it makes one of these for as
// long as it is open.
class TInputTaken {
 public:
  TInputTaken();
  ~TInputTaken();
  TInputTaken(const TInputTaken&) = delete;
};
