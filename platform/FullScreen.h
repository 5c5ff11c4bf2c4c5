// A top-level window that fills the screen without a frame. It counts as maximized.
#pragma once

#include "platform/Types.h"

void EnterFullScreen(HWND window, bool coversPanels);  // else the desktop's panels keep their room
void LeaveFullScreen(HWND window);                     // it stays maximized

// A hidden menu bar shows only while the keyboard uses it.
void HideMenuBar(HWND window, bool hidden);
