// Text that was typed under the wrong keyboard layout becomes what the same keys give under another.
#pragma once

#include "platform/Keys.h"

class TDocEditing;

// The selection, or the word at the caret. It takes the language of the second layout, which is then made the one in
// use.
void ConvertKeyboardLayout(TDocEditing& doc, HKL from, HKL to);
