// What the operations on tables take and answer. Lengths are twips.
#pragma once

#include <utility>
#include <vector>

#include "document/model/Tables.h"

constexpr int32_t FullTableWidth = 5000;  // as TRowFormat::PreferredWidth

inline constexpr const char* TooManyColumns =
    "Cette opération dépasserait le nombre maximal de colonnes autorisé dans une ligne de tableau.";

struct TCellRef {
  int Row, Index;
  auto operator<=>(const TCellRef&) const = default;
};

// What a selection in a table amounts to. Copied text remembers the number.
enum TTableSelType : int { tsCells, tsColumns, tsRows, tsTable };  // tsCells: also part of one, or no table at all

enum TDeleteCells : int { dcShiftUp, dcShiftLeft, dcRows, dcTable };
using TRowFormats = std::vector<std::pair<TTableRow*, TRowFormat>>;  // rows, and what they are to become

struct TMergeCellsInfo {
  enum { Possible, OneCell, OnlyRowEnds, NoRectangle } Verdict;
  int FirstRow = 0, LastRow = 0;
  int32_t LeftEdge = 0, RightEdge = 0;
  bool CanMerge() const { return Verdict == Possible; }
};

// The heights of a row as it is laid out, summed over the pages on which it stands.
struct TRowHeights {
  int32_t Total = 0, Content = 0, Pieces = 0;
  int32_t Mean() const { return Pieces > 0 ? Total / Pieces : 0; }
};

// Between the cells of a row in a text stands a character, or else each cell is a paragraph.
constexpr char16_t ParagraphSeparator = 0;
bool IsCellSeparator(char16_t character, char16_t separator);  // all dashes count as one

// The edges of a row, measured from left, grow as one width to another.
void ScaleRow(TRowFormat& row, int32_t left, int32_t from, int32_t to);
