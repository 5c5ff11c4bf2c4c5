// The outline of what a picture shows, round which text can flow.
#pragma once

#include <vector>

#include "platform/Types.h"

class TBitmap;

// Vertices in 1/21600 of the picture's width and height; its whole rectangle when nothing stands out from the paper.
std::vector<POINT> TraceWrapPolygon(const TBitmap& bitmap);
