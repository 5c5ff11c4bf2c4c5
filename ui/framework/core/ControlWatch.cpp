// Apart from Control.cpp: where the compiler sees both ends, it takes a watch in its control's list for the address of
// a local variable that was forgotten there.
#include "ui/framework/core/Control.h"

TControlWatch::TControlWatch(TControl* control) : control_(control) {
  if (control) next_ = std::exchange(control->watches_, this);
}

TControlWatch::~TControlWatch() {
  if (!control_) return;
  TControlWatch** link = &control_->watches_;
  while (*link != this) link = &(*link)->next_;
  *link = next_;
}
