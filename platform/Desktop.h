// The connection to the desktop.
#pragma once

// Windows make it when they need it. Until then the screen counts as one of 96 pixels per inch: a program with windows
// calls this before it measures anything.
void ConnectToDesktop();
// True when the user has chosen another scale since it was last read: the screen counts as finer or coarser from then
// on.
bool ReadDesktopScale();
