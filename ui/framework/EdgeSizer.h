// Dragging the inner edge of a left- or right-aligned control to change its width: side panels use it.
#pragma once

#include "ui/framework/CustomControl.h"

class THintWindow;

struct TEdgeSizer {
  bool Enabled = false;
  TAlign AlignOverride = alNone;  // the side, when it is not the control's own alignment
  int MinWidth = 0;
  int MaxWidth = 0;
  int ExtraWidth = 0;             // wider than the usual strip of 2 pixels
  int BarTop = 0, BarBottom = 0;  // on the screen; equal: as high as the control
  bool ShowSizeHint = false;      // needs OnSizeText
  bool HintAtCursor = false;
  std::function<void(TControl* control)> OnDblClick;
  std::function<std::string(int pixels)> OnSizeText;
  std::function<void(TControl* control, int& width)> OnAdjustWidth;  // while dragging
  std::function<void(TControl* control, int width)> OnResized;       // instead of SetWidth

  bool Dragging = false;
};
