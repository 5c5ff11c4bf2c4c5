// Full-screen mode, and what stays round the text while it lasts. Whoever shows a bar asks here.
#pragma once

#include "foundation/settings/Options.h"

enum TFullScreenElement : uint8_t {  // View.FS_GUI: those that stay
  feMenuBar = 0x1,
  feToolbars = 0x2,
  feRulers = 0x4,
  feScrollBars = 0x8,
  feControlBoard = 0x10,
  feDocBar = 0x20,
  feStatusBar = 0x40,
  feDesktopPanels = 0x80,
};

inline bool FullScreenMode = false;  // switched by shell/window/FullScreen.h

inline bool HiddenByFullScreen(TFullScreenElement element) { return FullScreenMode && !(ViewOptions.FS_GUI & element); }
