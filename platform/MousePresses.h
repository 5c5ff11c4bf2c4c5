// A press may change what lies below the mouse, as one that closes a menu does.
#pragma once

// The last one goes on to the program's window that is there now, if any.
void RepeatLastPress();
