// Who may end the program: the desktop at the end of its session, a signal, and the loss of the screen.
#pragma once

// From now on the program's windows are told; see Session.h.
void ListenToSessionEnd();
