// The largest size of letters that users can choose, and files bring.
#pragma once

#include <cstdint>

constexpr int32_t LargestFontSize = 3276;  // half points
