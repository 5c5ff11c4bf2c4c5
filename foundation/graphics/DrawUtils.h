// Geometry, regions and lines for everything that paints by hand: the document, the rulers, toolbars and dialogs.
// Lengths are pixels; a unit is one pixel at the interface scale of 100 %.
#pragma once

#include "foundation/graphics/Canvas.h"

bool IntersectRectInPlace(RECT& rect, const RECT& clip);  // false when nothing is left
bool IsPointNearSegment(POINT point, POINT a, POINT b, int tolerance);

void AddPixelToRegion(int x, int y, HRGN region);
void AddRectToRegion(const RECT& rect, HRGN region);
void ExcludeRectFromRegion(const RECT& rect, HRGN region);

void FillRectWithColor(HDC dc, const RECT& rect, COLORREF color);
void DrawEtchedHLine(TCanvas& canvas, int x1, int x2, int y);
void DrawTwoColorFrame(TCanvas& canvas, const RECT& rect, TColor topLeft, TColor bottomRight);
void DrawDottedHLine(HDC dc, int x1, int x2, COLORREF color, int y);
void DrawDottedVLine(HDC dc, int x, int y1, int y2, COLORREF color);

struct TWave {
  int Thickness = 1, Amplitude = 1, Period = 6;
  int PhaseOrigin = 0;  // x of a trough: waves with the same origin join
  bool Down = false;    // along the y axis: x and y change places
};
void DrawWaveLine(HDC dc, int x1, int x2, int y, COLORREF color, const TWave& wave);

// A sample of an underline kind (TUnderline) inside rect, in the colours of the canvas.
void DrawUnderlinePreview(TCanvas& canvas, const RECT& rect, int kind, bool centred);
