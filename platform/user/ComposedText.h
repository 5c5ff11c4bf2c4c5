// Text that an input method has composed, such as a letter with the accent of a dead key. On X11 it is reported at
// once, while the keys pressed before it may still wait in the desktop library's queue; so it is held until they have
// passed.
#pragma once

#include "platform/user/Input.h"

void ListenToKeyTimes();  // once, at the start
void AddComposedText(InputRecord record);
// Called before a key or click that the desktop saw at this time is recorded.
void ReleaseComposedText(uint32_t desktopTime);
