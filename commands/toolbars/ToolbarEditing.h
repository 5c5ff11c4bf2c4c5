// What the mouse does to the toolbars while they are being customised (CustomizingToolbars): a click chooses a bar; the
// chosen one takes buttons from the list of commands, lets its own be moved or dragged off, and has edges to drag.
// All of it changes the current layout only; the dialog has the bars built anew when their handlers have returned.
#pragma once

#include <functional>

#include "platform/Types.h"

class TCommandBar;

struct TToolbarEditing {
  int Toolbar = -1;  // the chosen one, if any
  std::function<void(int toolbar)> OnChoose;
  std::function<void()> OnChange;
};
extern TToolbarEditing ToolbarEditing;

// Gives a bar of the band with its overflow, or the list of commands, what it needs for that.
void PrepareForEditing(TCommandBar& bar);
void PaintEditingMarks(TCommandBar& bar);      // the frame of the chosen bar, and where a button would be dropped
bool IsOnRowGrip(TCommandBar& bar, POINT at);  // the lower edge of the chosen bar, at a side
bool CanResizeToolbar(int toolbar);
