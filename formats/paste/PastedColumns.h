#pragma once

#include <optional>

#include "formats/paste/PastedContent.h"

class TPaster;

// Copied columns as new ones. They go through the whole table from its headings to its sums, whichever row the caret is
// in; for what is longer, rows come in above the sums. Columns as long as the table meet it row by row, whichever cells
// are merged here or there: only rows of one cell are titles, which take none of theirs. Titles that they bring come
// beside those there. Lower ones begin in the caret's row, and those that were cut from this table where they stood.
void PasteNewColumns(TDocFiles& doc, TPastedContent& content, TPaster& paster);

// The row where columns stood that were cut from this table.
std::optional<size_t> FindFormerRow(const TTable& table, const TPasteData& data);
