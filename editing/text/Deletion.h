// What goes when text does. To delete it, call TDocEditing::DeleteText, which uses these.
#pragma once

#include "editing/DocEditing.h"

// Whether nothing beside a table is selected. Its cells stay then, whatever takes the place of their text; else rows
// go.
bool HoldsCellsAlone(TDocEditing& doc, const TFragment& range);
// Whether more than cells goes, and rows follow: the caret then stands in their first cell.
bool EndsAboveRows(TDocEditing& doc, const TFragment& range);
// The floating pictures of whole cells, which go with these. Says whether there were any.
bool DeletePicturesBeside(TDocEditing& doc, const TFragment& range);
// Makes of a range what really goes; false for nothing.
bool FitRangeToDelete(TDocEditing& doc, TFragment& range, TDeleteFlags flags);
// The mark in front of a table can't join its text to a row that stays below the range. Cuts the rows off such a range,
// which keeps that mark; gives an empty one where there are none.
TFragment CutOffRows(TDocEditing& doc, TFragment& range);
// The range was fitted, and the marks that outlive it are lifted. The caret goes to where it was. Says by how many
// paragraphs that place has moved: in front of it sections may have joined, or a page break have come.
int RemoveRange(TDocEditing& doc, const TFragment& range, TDeleteFlags flags);
// Marks that reach beyond the paragraphs stay, at the place where these were.
void DeletePars(TDocEditing& doc, int first, int last);
