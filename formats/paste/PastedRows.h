// Whole rows of one table come among those of another: above that of the caret; at its end, below it. In the middle of
// merged cells they belong to these, or go on to where they end if they have another text there. Beside merged cells,
// or cells of the same text, they stay what they were, with two exceptions: what was cut from a merged cell is part of
// it again where it comes back to it; and rows without the name of their group, which wasn't copied or stayed with the
// others, belong to the group at the caret.
#pragma once

#include "editing/tables/TableBands.h"
#include "editing/tables/TableFrame.h"
#include "formats/paste/PastedContent.h"

void PasteRows(TDocFiles& doc, TPastedContent& content, size_t replaced = 0);  // how many below will go

// Copied rows on their way into a table, and what that was like without them.
struct TJoiningRows {
  int Table;  // its first paragraph, which none of this moves
  int Count, Columns;
  int InFront;    // columns of the table, before those copied
  int Replaced;   // rows below that will go
  bool AreBelow;  // the row at whose end the caret is, or the table
  bool ArePart;
  uint32_t RowBelow;  // the handle of the one with which they shared merged cells, when they were cut; 0 for none
  TTableBands Bands;
  TTableFrame Frame;
};
// They take the columns of the table that is there. What one of the two lacks is added to it.
TJoiningRows FitToTable(TDocFiles& doc, int par, TDoc& copy, const TPasteData& data, size_t replaced = 0);
// They are there, from a paragraph on. Answers where the caret goes that follows them.
TDocPos SettleInTable(TDocFiles& doc, const TJoiningRows& rows, int par);

// They come right below a table, which stays as it is.
void FitRowsBelow(TDocFiles& doc, int par, TDoc& copy);

// For the table at the caret: in a column of the page, it is less than the page has.
int32_t GetRoomForTable(TDocFiles& doc);
