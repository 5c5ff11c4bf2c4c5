// What changes the table at the caret, or the selected cells. Most of it goes through a TTableDraft.
#pragma once

#include <vector>

class TDocEditing;
struct TCellRef;
struct TDocPos;
struct TPageSetup;
struct TSectionFormat;
struct TTableInsertMarker;

void AppendTableRow(TDocEditing& doc, int par);
void InsertRows(TDocEditing& doc, bool above);
bool InsertColumns(TDocEditing& doc, bool left);  // false, with a message, when a row would get too many cells
void InsertCells(TDocEditing& doc, bool shiftDown);
void InsertAtTableMarker(TDocEditing& doc, int par, const TTableInsertMarker& marker);
void MergeCells(TDocEditing& doc);
void SplitCells(TDocEditing& doc, int columns, int rows);
void SplitTable(TDocEditing& doc);
void EqualizeRows(TDocEditing& doc);
void EqualizeColumns(TDocEditing& doc);
void AlignJoinedTable(TDocEditing& doc, int par);  // the rows from there on take the columns of the row above
// Text went from the caret's place, and two tables that it had parted have become one: whether this is to be done.
bool AlignsJoinedTables(const TDocEditing& doc);
void TableToText(TDocEditing& doc, char16_t separator);

// Before these paragraphs get other pages or columns: tables that had room there, and won't have any more, share the
// width of the text from now on, as new ones do.
void LetWideTablesFollow(TDocEditing& doc, int first, int last, const TSectionFormat& columns, const TPageSetup& pages);

// New cells beside numbered ones have no number, lest they be counted among those.
void LeaveUncounted(TDocEditing& doc, int par, const std::vector<TCellRef>& cells);

void InsertParMark(TDocEditing& doc, const TDocPos& pos);
