// The main window fills the screen with the document, and comes back with every window where it was.
#pragma once

void SetFullScreen(bool on);
