// Giving a picture the size that was asked for.
#pragma once

#include "document/model/Shapes.h"

// Twips. Scales are whole percents, which few sizes of a large picture are: the natural size yields a little, so that
// one of them gives the size exactly. It keeps its proportions when the new size does.
void SetShownSize(TShapeProps& props, int32_t width, int32_t height);
