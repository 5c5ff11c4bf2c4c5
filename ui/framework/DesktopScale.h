// The user may choose another scale for the desktop while the program runs.
#pragma once

#include "platform/Gdi.h"

// Gives all controls their size and fonts at the new scale, and the look this colour. What is painted in them, and
// documents, are the caller's. False when the scale is the same.
bool FollowDesktopScale(COLORREF interfaceColor);
