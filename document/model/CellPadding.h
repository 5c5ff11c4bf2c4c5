#pragma once

#include <span>

#include "document/model/Tables.h"

// A table has one padding, that of its first row. The cells of a row that came with another keep it as their own.
void TakeCellPadding(TRowFormat& row, const TRowFormat& first);

// Cells of another table come in beside a row of this, or from its given cell on: they take the padding of their
// columns, but for what they say themselves.
void JoinCellPadding(TRowFormat& row, const TRowFormat& beside, int from = 0);

// What most cells of a table say of their padding becomes that of the table.
void GatherCellPadding(std::span<TTableRow* const> rows);
