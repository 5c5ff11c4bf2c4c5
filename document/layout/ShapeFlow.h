// Floating shapes while a page is laid out: where they stand, and what they leave of the lines beside them.
#pragma once

#include "document/layout/DocLayout.h"

// The areas of a line box that its next lines must leave free, from its inner top left corner. For a paragraph in a
// table, only the shapes of its cell count, and bottom becomes the bottom of the lowest.
std::vector<RECT> GetFlowAreas(TBox& box, int par, int32_t& bottom);

// Keeps a shape within the width and height of what it stands on, as far as it fits.
void KeepInside(RECT& rect, int32_t width, int32_t height);

// Shapes of a cell count in the cell only, until its row has left them on the page.
bool CountsInCell(const TShape& shape, const TPage& page);
// The row of a paragraph goes to the next page, since its shapes leave it no room. They stay.
void LeaveRowShapes(TPage& page, int par);

// Places the shapes anchored in a line that is about to stand in the box. True when there were new ones.
bool PlaceShapes(TBox& box, const TLine& line);

// The places that were given on the page count from the text where it now stands: it may have gone to the next column.
void SettleStoredPlaces(TPage& page);

// The top of a line's paragraph as a shape in that line was placed by it: the shape may have pushed the line down
// since. Unset for a later line, which doesn't change it.
int32_t GetTopBeforeShapes(const TLine& line);
