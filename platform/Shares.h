// Drives of other machines.
#pragma once

#include <string_view>

// The table of mounts tells it: the share itself is not touched, nor woken.
bool IsOnNetworkShare(std::u16string_view path);
