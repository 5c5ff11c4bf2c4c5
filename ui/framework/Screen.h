// The monitor on which the program's main window stands, and the font of the interface.
#pragma once

#include "foundation/graphics/Graphics.h"
#include "platform/User.h"

RECT GetScreenRect();
RECT GetWorkArea();    // without the desktop's panels
RECT GetDialogArea();  // nor the title bar, which the desktop puts above the bounds of a dialog
// Moves rect into area; what is larger than it keeps its left and top inside.
void MoveInto(RECT& rect, const RECT& area);
void CenterWindowOnScreen(HWND window);

TFontDescription GetInterfaceFont();  // at the user's scale: menus, hints and controls alike
