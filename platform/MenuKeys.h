// A running menu takes all keys. This lets the program have one of its own meanwhile.
#pragma once

#include <functional>

#include "platform/User.h"

// Sees each key that goes down before the menu does; true closes the menu without a choice.
inline std::function<bool(const MSG& message)> MenuKeyFilter;
