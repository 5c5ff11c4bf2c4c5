// Pictures and rules as they appear on a page, and the frames and handles round them.
#pragma once

#include <vector>

#include "document/model/Shapes.h"
#include "platform/Gdi.h"

// Into a rectangle of device pixels. On a background other than AutoColor the colours are not adapted to the paper.
// On the screen a picture is only a frame when the user wants it so.
void DrawShape(TShape& shape, HDC dc, const RECT& rect, bool onScreen, bool dimmed, TDocColor background = AutoColor);

// What is added to the selection when an inline shape in this rectangle is selected.
std::vector<RECT> GetSelectionFrame(const TShape& shape, const RECT& rect);

// The handles by which a floating shape is sized: 1 to 8, from the top left corner, row by row.
struct TShapeHandle {
  int Number;
  RECT Rect;
};
std::vector<TShapeHandle> GetShapeHandles(const RECT& pixelRect);
// A rectangle in twips while one of them is dragged: the factors are the dragged width and height by those at the
// start.
RECT GetResizedRect(const TShape& shape, const RECT& start, int handle, double widthFactor, double heightFactor);

std::vector<POINT> GetWrapPolygon(const TShape& shape);  // its own, or else its corners
// The polygon of a shape drawn in this rectangle; the last point repeats the first.
std::vector<POINT> GetWrapPolygonPixels(std::vector<POINT> polygon, const RECT& pixelRect);
