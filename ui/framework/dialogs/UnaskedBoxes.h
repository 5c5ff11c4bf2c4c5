// Message boxes that nobody asked for.
#pragma once

#include <cstdint>

// Set while the program works by itself. A box that opens then takes no keys until none has come for a second: the user
// may be writing. The clock counts milliseconds.
extern uint64_t (*UnaskedBoxClock)();
