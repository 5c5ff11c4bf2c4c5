// How the spotlight shows the text at the caret.
#pragma once

#include "foundation/settings/ViewOptions.h"

// The level runs from 0, not at all, to 4.
constexpr int SpotDimLevel(uint16_t flags) {
  return flags & soDim4 ? 4 : flags & soDim3 ? 3 : flags & soDim2 ? 2 : flags & soDim1 ? 1 : 0;
}
