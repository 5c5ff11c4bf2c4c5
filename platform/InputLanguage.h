// The language that the user types in, and the switches of the keyboard that the program may throw for him. Where the
// desktop refuses, nothing happens.
#pragma once

#include <string>

#include "platform/Keys.h"

std::string GetKeyboardLayoutName(HKL layout);  // as the desktop calls it: "fr", "us (intl)"
void ActivateKeyboardLayout(HKL layout);

bool IsCapsLockOn();
void SwitchCapsLockOff();
