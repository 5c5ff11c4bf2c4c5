// The properties of a table, of its selected rows and of its selected cells, as a user sees and sets them. What differs
// among them is unset; a request changes only what it sets to something else. Lengths are twips.
#pragma once

#include <array>
#include <vector>

#include "editing/tables/TableEditing.h"

class TDocEditing;

// The lines of a block of cells: its sides as in TBorderSide, and those inside. A style that is unset is mixed.
enum TBlockLine { blBetweenRows = 4, blBetweenColumns, BlockLineCount };
struct TBlockLook {
  std::array<TBorder, BlockLineCount> Lines;
  std::array<bool, BlockLineCount> Has = {};  // a single row has no line between rows
  TDocColor Shading = AutoColor;
};

enum THeightRule : int32_t { hrAutomatic, hrAtLeast, hrExactly };

struct TTableProps {
  int32_t Alignment, LeftEdge, Width;
  int32_t PreferredWidth;  // 0: Width counts
  std::array<int32_t, 4> Padding;
  TBlockLook TableLook;

  int32_t HeightRule, Height, KeepTogether, HeaderRow;
  bool CanBeHeader;

  int32_t ColumnWidth, VertAlign;
  std::array<int32_t, 4> CellPadding;
  TBlockLook CellsLook;
};

TTableProps GetTableProps(TDocEditing& doc);                       // of the selection or the caret, which is in a table
void SetTableProps(TDocEditing& doc, const TTableProps& request);  // as one step of the history

// The rows that a selection means as the header of its table. Of a whole column, these are the ones that are it, or
// else the first: a table that is all header repeats nothing.
std::vector<int> GetRowsToHead(TDocEditing& doc);
// They can head the table when they are its first ones, or follow those that do, and leave others below them.
bool CanBecomeHeaderRows(TDocEditing& doc);
