// Hearing of it when the user changes the desktop's colours (DesktopIsDark in System.h) or its scale (Desktop.h).
#pragma once

#include "platform/Types.h"

void WatchDesktopColors(HWND window);  // it gets WM_SETTINGCHANGE when they may have changed; null ends the watch
