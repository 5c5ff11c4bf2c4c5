// What is selected in a table. Rows and cells are indexes in TTable::Rows and TTable::Cells.
#pragma once

#include <vector>

#include "editing/DocEditing.h"

// Rows of two tables that have become one rarely share their columns to the hair. By so many twips they differ unseen.
constexpr int32_t LargestMisfit = 300;

const TTable& GetFittedTable(TDocEditing& doc, int par);      // its cells have edges, even if it was never laid out
std::vector<int> GetSelectedRows(TDocEditing& doc);           // of the table of the selection or caret
std::vector<int> GetTouchedCells(TDocEditing& doc);           // with the ends of the rows
std::vector<int> GetSelectedCells(TDocEditing& doc);          // without them
std::vector<TCellRef> GetSelectedCellRefs(TDocEditing& doc);  // the same by row and place in it
std::vector<int> GetColumnCells(TDocEditing& doc, int par, int32_t left,
                                int32_t right);  // all that reach between two edges
// The left and right edges of what is selected in the row where that is narrowest: others may hold cells that go
// across.
std::vector<std::pair<int32_t, int32_t>> GetSelectedColumns(TDocEditing& doc);
// By their left and right edges: whether a cell, such as a title, stands across a column and others.
bool GoesAcross(const std::pair<int32_t, int32_t>& cell, const std::pair<int32_t, int32_t>& column);
// How much of its width lies in some columns, and whether it belongs to others too.
int32_t GetWidthIn(const std::pair<int32_t, int32_t>& cell, const std::vector<std::pair<int32_t, int32_t>>& columns);
bool GoesBeyond(const std::pair<int32_t, int32_t>& cell, const std::vector<std::pair<int32_t, int32_t>>& columns);
TCompoundFragment GetCellFragments(TDocEditing& doc, int par, const std::vector<int>& cells);
TTableSelType GetTableSelType(TDocEditing& doc);
// The selection, but of columns without the cells that go across others too, such as a title. When it moves, those that
// lie only partly in the columns stay as well.
TCompoundFragment GetOwnCellsOfColumns(TDocEditing& doc, bool moves = false);
// Of columns that are selected with or without the cells that go across others too: all, with these.
std::vector<TCellRef> GetCellsOfWholeColumns(TDocEditing& doc);
TMergeCellsInfo CanMergeCells(TDocEditing& doc);
std::vector<int> GetEqualizableBlock(TDocEditing& doc);  // none when the selected cells form no block
