// Pasting into tables: as new rows or columns, over the cells from the caret on, or into those that are selected.
#pragma once

#include "formats/paste/PastedContent.h"

class TPaster;

void PasteAtCell(TDocFiles& doc, TPastedContent& content, TPaster& paster, TPasteMode mode);  // where the caret is
void PasteOverCells(TDocFiles& doc, TPastedContent& content, TPaster& paster);                // that are selected

// Several are selected, or so many have no text from the caret on.
bool HasCellsForLine(TDocFiles& doc, int count);
