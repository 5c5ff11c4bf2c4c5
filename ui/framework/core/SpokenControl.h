// Buttons without a window derive from this too, so that screen readers are told of them. They never have the focus,
// but a window may have it for their sake.
#pragma once

#include "platform/Accessibility.h"

class TSpokenControl {
 public:
  virtual ~TSpokenControl() = default;
  // The rest is known: its place, and whether it is enabled. Without a name it isn't told of.
  virtual void DescribeTo(SpokenButton& button) = 0;
  virtual void SetFocused(bool value) = 0;  // drawn so
};

std::vector<SpokenButton> FindSpokenButtons(HWND window);
