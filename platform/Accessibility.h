// What screen readers can't find out by themselves.
#pragma once

#include <vector>

#include "platform/Types.h"

// Names a field that has no caption beside it.
void SetSpokenName(HWND window, const std::u16string& name);

// A button that is drawn in a window and has none of its own, as those of toolbars.
struct SpokenButton {
  std::u16string Name, Key;  // "Gras", "Ctrl+G"
  RECT Area{};               // in its window; a click there presses it
  bool Enabled = true, Checked = false, Mixed = false, OpensMenu = false;
};
// Tells of those in a window of the program's own classes, each time that somebody wants to know.
void SetSpokenButtons(std::vector<SpokenButton> (*buttonsOf)(HWND window));
