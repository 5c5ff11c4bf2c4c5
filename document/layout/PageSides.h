// Which pages lie on the left in an open book: those with even numbers, whatever sheet they stand on.
#pragma once

#include "document/layout/DocLayout.h"

bool IsLeftPage(const TPage& page);
TSideMargins GetSideMargins(const TPage& page);  // exchanged on left pages when they are mirrored
