// The dialog that chooses any colour. The user's own sixteen colours are the same in all of them, and are kept with the
// settings.
#pragma once

#include "foundation/graphics/Graphics.h"

class TColorDialog {
 public:
  TColor Color = Black;  // proposed (a system colour too), then chosen
  bool Execute();        // false when the user gave up
};
