// The connection to the desktop.
#pragma once

// Windows make it when they need it. Until then the screen counts as one of 96 pixels per inch: a program with windows
// calls this before it measures anything.
void ConnectToDesktop();
