// The connection to the desktop.
#pragma once

// Windows make it when they need it. Until then the screen counts as one of 96 pixels per inch: a program with windows
// calls this before it measures anything. False when there is no screen, and nobody would see the windows.
bool ConnectToDesktop();
// For a run that shows nothing, and does so before anything else of the desktop.
void DoWithoutScreen();
// True when the user has chosen another scale since it was last read: the screen counts as finer or coarser from then
// on.
bool ReadDesktopScale();
