// The end of the desktop's session, also when it comes as a signal. Every top-level window is asked
// (WM_QUERYENDSESSION). Another program may still refuse, so the session ends only with WM_ENDSESSION, which may never
// come.
#pragma once

#include "platform/Types.h"

// In the question: there is no time to ask the user. In WM_ENDSESSION: the screen is gone, nothing can be shown any
// more, and the program ends when the message has been handled.
constexpr LPARAM ENDSESSION_CRITICAL = 0x40000000;
