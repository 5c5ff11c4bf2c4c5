// Colours an area of the screen's back buffer as if a highlighter had gone over it: white paper takes the tint, dark
// text stays readable. On a dark tint the text becomes light.
#pragma once

#include "foundation/graphics/ServiceBitmap.h"

enum TTintPattern { tpSolid, tpStripes, tpDots };

// The pattern hangs on the document's surface, not on the window: origin is the surface's place in it.
void TintRegion(TServiceBitmap& screen, HRGN region, COLORREF tint, TTintPattern pattern = tpSolid, POINT origin = {});
COLORREF LighterTint(COLORREF tint);  // for what is found, beside what is selected
std::vector<RECT> GetRegionRects(HRGN region);

// Outside the band everything becomes darker, or blurred, as the options of the spotlight say (Spot.cpp).
void DimOutside(TServiceBitmap& screen, const RECT& area, const RECT& band);
