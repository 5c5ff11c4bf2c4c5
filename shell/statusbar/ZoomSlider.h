// The shape of the status bar's zoom slider: a button at each end, and 100 % in the middle of the track between them.
#pragma once

#include "foundation/graphics/Canvas.h"

struct TZoomSlider {
  static constexpr int Least = 10, Most = 500, Step = 10;  // percent
  enum TPart : uint8_t { None, Out, Track, Thumb, In };

  RECT Rect;
  int Zoom;

  TPart PartAt(int x) const;
  int ZoomAt(int x) const;
  void Paint(TCanvas& canvas, TPart hot, TPart pressed) const;

 private:
  int GetMiddle() const { return (Rect.left + Rect.right) / 2; }
  int GetHalfTrack() const;
  int GetThumbX() const;
};
