// The end of the desktop's session. Every top-level window is asked (WM_QUERYENDSESSION). Another program may still
// refuse, so the session ends only with WM_ENDSESSION, which may never come.
#pragma once

#include "platform/Types.h"

constexpr LPARAM ENDSESSION_CRITICAL = 0x40000000;  // in the question: there is no time to ask the user
