// What screen readers can't find out by themselves.
#pragma once

#include "platform/Types.h"

// Of a field without a caption beside it.
void SetSpokenName(HWND window, const std::u16string& name);
