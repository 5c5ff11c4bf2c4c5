// The cells of a row lie between edges. Rows of one table may have others than each other, and than what is pasted over
// them.
#pragma once

#include <cstdint>
#include <vector>

#include "editing/tables/TableDraft.h"
#include "formats/CopiedCells.h"

// The first cell that reaches beyond an edge; behind the last one when none does.
int CellBehind(const TRowFormat& row, int32_t edge);

int32_t CellWidth(const TRowFormat& row, int index);
int32_t WidthOf(const TRowFormat& row);

// Copied rows are as wide as the copied columns. Of a cell that went on beyond these, only the part in them is left:
// the answer is which one, or -1.
int NarrowRow(TRowFormat& row, int32_t width);

// The cell looks like another one, and keeps its place.
void TakeLook(TTableCell& cell, const TTableCell& other);

// A cell becomes two; the text stays in the first.
void PartCell(TTableDraft::TRow& row, int index, int32_t edge);
// If one lies across the place.
void PartCellAt(TTableDraft::TRow& row, int32_t edge);

// The columns from an edge on: those of the caret's row, unless another one has more and all are needed.
TRowFormat ColumnsOf(const TTable& table, size_t row, int32_t edge, int count);

// The right edge of so many columns from another edge on.
int32_t EdgeBehind(const TRowFormat& columns, int32_t edge, int count);

// A title, say, stands across the columns between two edges and others.
bool HasCellAcross(const TRowFormat& row, int32_t left, int32_t right);

using TEdges = std::vector<int32_t>;  // of columns, or of a row's cells
TEdges EdgesFrom(const TRowFormat& row, int first, int count);
// A row laid over columns: by edge, how many of them lie before it. A cell has those whose middle it covers, but one
// at least.
std::vector<int> LayOver(const TEdges& columns, const TEdges& row);

// The cells that begin in so many columns from an edge on. Where others have more there, some are merged.
int CountCellsIn(const TRowFormat& row, int32_t edge, int32_t right, int count);

// Where some rows go on beyond the edge at which the table ended, the others get the same columns.
void WidenRows(TTableDraft& draft, int32_t edge);

// Cells come into the text, as a table of their own. Titles that stood over other columns, too, become as wide as those
// that came, and where the lines round the cells were those of others, they get their own.
void StandAlone(const TList<TTableRow*>& copied, TCopiedCells kind);

// Empty ones, until there are so many: some before the others, the rest behind. Titles over all go on over them.
void AddColumns(TDocEditing& doc, int par, int count, int before = 0);

// Where the caret can stand: not in a cell that goes on from the row above.
int FirstOpenPar(const TTable& table, size_t row);
