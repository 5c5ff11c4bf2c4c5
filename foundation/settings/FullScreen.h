// Full-screen mode, and what stays round the text while it lasts. Whoever shows a bar asks here.
#pragma once

#include "foundation/settings/ViewOptions.h"

inline bool FullScreenMode = false;  // switched by shell/window/FullScreen.h

inline bool HiddenByFullScreen(TFullScreenElement element) { return FullScreenMode && !(ViewOptions.FS_GUI & element); }
