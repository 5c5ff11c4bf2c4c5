// Which pages lie on the left in an open book: those with even numbers, whatever sheet they stand on.
#pragma once

#include "document/layout/DocLayout.h"

bool IsLeftPage(const TPage& page);

struct TSideMargins {
  int32_t Left = 0, Right = 0;
};
TSideMargins GetSideMargins(const TPage& page);  // exchanged on left pages when they are mirrored
