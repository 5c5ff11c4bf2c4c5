// Drives of other machines.
#pragma once

#include <string_view>

// By the table of mounts: the share itself is not touched, nor woken.
bool IsOnNetworkShare(std::u16string_view path);
