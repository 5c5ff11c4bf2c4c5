// Rows that other programs bring look like those of the table that have such cells: titles like titles, sums like sums.
#pragma once

#include "formats/paste/PastedContent.h"

// New rows wait for the copied ones, from the cell of a paragraph on. A row of a kind that the table doesn't have yet
// gets the cells and the alignment that it came with.
void LookLikeOthers(TDocFiles& doc, const TPastedContent& content, int par);
