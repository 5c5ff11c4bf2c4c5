// An off-screen picture, a little larger than the screen, on which views and bars are composed before they are shown.
// Solid areas, frames and dotted lines are written straight into its pixels. Everything is clipped to Bounds.
#pragma once

#include <vector>

#include "foundation/graphics/Graphics.h"

class TServiceBitmap {
 public:
  TServiceBitmap();  // of the screen's size and a margin
  ~TServiceBitmap();
  TServiceBitmap(const TServiceBitmap&) = delete;
  TServiceBitmap& operator=(const TServiceBitmap&) = delete;

  // Makes it at least this large; the picture is lost when it grows.
  void EnsureSize(int width, int height);

  HDC DC = nullptr;          // transparent background mode
  uint32_t* Bits = nullptr;  // rows from top to bottom: 0x00RRGGBB
  int Width = 0, Height = 0;
  RECT Bounds;  // painting may narrow it, and puts it back

  RECT ClipRect(const RECT& rect) const;  // empty when nothing is left
  void FillRect(const RECT& rect, TColor color);
  void FillArea(int left, int top, int right, int bottom, TColor color) { FillRect({left, top, right, bottom}, color); }
  void FillBox(int x, int y, int width, int height, TColor color) { FillRect({x, y, x + width, y + height}, color); }
  void FrameRect(const RECT& rect, TColor color);       // one pixel
  void FrameRectThick(const RECT& rect, TColor color);  // as thick as the interface's lines
  void SetPixel(int x, int y, TColor color);
  // Steps and thickness grow with the interface's lines; the end is drawn too.
  enum TPattern { Dots, SparseDots, FarDots, DotPairs, DashDot };
  void DrawPatternHLine(int startX, int endX, int y, TPattern pattern, TColor color);
  void DrawPatternVLine(int x, int startY, int endY, TPattern pattern, TColor color);

 private:
  void DrawPattern(const RECT& line, bool vertical, TPattern pattern, TColor color);
  HBITMAP bitmap_ = nullptr;
  HGDIOBJ oldBitmap_ = nullptr;
};

extern TServiceBitmap* ServiceBitmap;  // the shared one
