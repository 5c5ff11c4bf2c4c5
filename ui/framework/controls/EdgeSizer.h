// Dragging the inner edge of a left- or right-aligned control to change its width: side panels use it.
#pragma once

#include "ui/framework/forms/Hints.h"

class TEdgeSizer {
 public:
  bool Enabled = false;
  TAlign AlignOverride = alNone;  // the side, when it is not the control's own alignment
  int MinWidth = 0;
  int MaxWidth = 0;
  int ExtraWidth = 0;             // wider than the usual strip of 2 pixels
  int BarTop = 0, BarBottom = 0;  // on the screen; equal: as high as the control
  bool HintAtCursor = false;      // the size hint follows the mouse
  std::function<void(TControl* control)> OnDblClick;
  std::function<std::string(int pixels)> OnSizeText;                 // the size hint; none without it
  std::function<void(TControl* control, int& width)> OnAdjustWidth;  // while dragging
  std::function<void(TControl* control, int width)> OnResized;       // instead of SetWidth
  bool IsDragging() const { return dragging_; }

  // Called by the control for its mouse messages, with client points. Press answers whether the drag has begun.
  bool Press(TControl& control, int x);
  void Move(TControl& control, int x, int y);
  void Release(TControl& control, int x);
  void Cancel(TControl& control);
  void DoubleClick(TControl& control, int x);

 private:
  TAlign GetSide(const TControl& control) const;
  bool IsOnStrip(const TControl& control, int x) const;
  int WidthAt(const TControl& control, int x) const;
  void ShowBar(TControl& control, int width);
  void End(TControl& control);

  bool dragging_ = false;
  int startX_ = 0;
  // Owned by the control: they end with the drag, or with it.
  TWinControl* bar_ = nullptr;
  THintWindow* hint_ = nullptr;
};
