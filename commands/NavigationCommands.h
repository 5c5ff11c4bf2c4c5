// For commands that lead somewhere.
#pragma once

#include "document/model/Positions.h"

class TDoc;

void GoTo(TDoc& doc, const TDocPos& pos);  // the caret, and the middle of the window
