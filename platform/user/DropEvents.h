// What the desktop drags over a window, handed to the window's drop target.
#pragma once

#include "platform/Types.h"

class QEvent;
void HandleDropEvent(HWND window, QEvent& event);
