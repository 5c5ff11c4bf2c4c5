// Whole rows of one table come among, or below, those of another.
#pragma once

#include "formats/paste/PastedContent.h"

void PasteRows(TDocFiles& doc, TPastedContent& content, size_t replaced = 0);  // at the caret; how many below will go

// Rows that come right below a table become its last ones. Much wider or narrower ones keep their width.
void JoinTableAbove(TDocFiles& doc, TDoc& content, int par, const TPasteData& data);

// For the table at the caret: in a column of the page, it is less than the page has.
int32_t GetRoomForTable(TDocFiles& doc);
