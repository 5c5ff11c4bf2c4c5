// Into the selected cells of a table. When there are more of them than pieces, the pieces begin again; of paragraphs
// that are more than the cells, the last cell takes the rest.
#pragma once

#include <vector>

#include "formats/paste/PastedContent.h"

class TPaster;

void FillSelectedWithCells(TDocFiles& doc, TPastedContent& content, TPaster& paster);
void FillSelectedWithParagraphs(TDocFiles& doc, TPastedContent& content, TPaster& paster);

// Those that no merge hides.
std::vector<TTable::TCell> GetOpenCells(TDocFiles& doc);
