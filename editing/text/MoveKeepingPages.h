// Paragraphs go to another place, and all text keeps its pages: theirs, and that which stays.
#pragma once

#include "editing/text/ParagraphMoves.h"

// In front of another paragraph. With `endsPart` they end the part of the text in front of it, as the last section of a
// chapter does: the break with which that paragraph begins comes behind them. The caret goes to their beginning.
void MoveKeepingPages(TDocEditing& doc, TParBlock pars, int before, bool endsPart = false);

// Text can adapt to other margins and columns, but a wide table needs its wide page.
bool SharePaper(TDocEditing& doc, int par, int other);
