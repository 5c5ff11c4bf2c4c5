// Rows that go or move tear no merged cell.
#pragma once

#include "document/model/Positions.h"

class TDocEditing;
struct TParBlock;

// For a range that is about to be deleted: its rows leave their merged cells to those below.
void LeaveMergedCells(TDocEditing& doc, TFragment& range);
// With the rows above and below that share a merged cell with the first or the last one.
TParBlock WithMergedRows(TDocEditing& doc, TParBlock pars);
// The rows from one paragraph to another change places with the next ones, above or below. The answer is where they are
// then.
TFragment MoveRows(TDocEditing& doc, TParBlock pars, bool up);
// Those at the top of the table there, which are repeated on each page. Outside tables there are none.
int CountHeaderRows(TDocEditing& doc, int par);
void SetHeaderRows(TDocEditing& doc, int par, int count);
