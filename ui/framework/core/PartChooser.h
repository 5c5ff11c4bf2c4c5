// A control in which one chooses a part. Where a dialog is too small for the control, that part stays in sight: the
// control calls NotifyChanged when a key has chosen another.
#pragma once

#include "platform/Types.h"

class TPartChooser {
 public:
  virtual RECT GetChosenPart() = 0;  // in its client area

 protected:
  ~TPartChooser() = default;
};
