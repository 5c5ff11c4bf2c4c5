#pragma once

#include "document/model/Tables.h"

// A table has one padding, that of its first row. The cells of a row that came with another keep it as their own.
void TakeCellPadding(TRowFormat& row, const TRowFormat& first);
