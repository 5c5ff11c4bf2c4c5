// The rows of tables. A table is a run of paragraphs with ppInTable: each cell ends with a cell mark, each row with a
// paragraph that holds nothing but the row's mark, and the mark names the TTableRow with the geometry.
// Lengths are twips.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "document/model/Borders.h"
#include "document/model/Objects.h"
#include "document/model/Positions.h"
#include "foundation/containers/Handles.h"
#include "foundation/containers/List.h"

struct TTableCell {
  int32_t RightEdge = Unset;                                      // unset until it was fitted to the page
  std::array<int32_t, 4> Padding = {Unset, Unset, Unset, Unset};  // left, top, right, bottom; unset: the row's
  bool RelativeWidth = false;
  uint8_t VertAlign = 0;           // 0 top, 1 centre, 2 bottom
  bool VMergeFirst = false;        // the origin of a vertical merge
  bool VMerged = false;            // belongs to one
  std::array<TBorder, 4> Borders;  // by TBorderSide
  TDocColor Shading = AutoColor;
  TDocColor PatternColor = AutoColor;
  int16_t ShadingPercent = -1;  // hundredths of a percent, -1 none

  bool IsMergeContinuation() const { return VMerged && !VMergeFirst; }
  bool operator==(const TTableCell&) const = default;
};

// What table operations copy, compare and exchange.
struct TRowFormat {
  static constexpr int MaxCells = 63;

  int32_t Alignment = 0;  // 0 left, 1 centre, 2 right
  int32_t LeftEdge = 0;
  int32_t Height = 0;          // 0 automatic, positive at least, negative exactly
  int32_t PreferredWidth = 0;  // of the available width, in fiftieths of a percent; 0 none
  std::array<int32_t, 4> CellPadding = {0, 0, 0, 0};
  std::array<TBorder, 6> TableBorders;  // left, top, right, bottom, between rows, between columns
  TDocColor TableShading = AutoColor;
  TDocColor TablePatternColor = AutoColor;
  int32_t TableShadingPercent = 0;
  std::vector<TTableCell> Cells;  // at most MaxCells
  bool KeepTogether = false;
  bool HeaderRow = false;  // repeated at the top of each page

  int CellCount() const { return static_cast<int>(Cells.size()); }
  int32_t CellLeft(int index) const { return index == 0 ? LeftEdge : Cells[static_cast<size_t>(index) - 1].RightEdge; }
  int32_t CellRight(int index) const { return Cells[static_cast<size_t>(index)].RightEdge; }
  int32_t CellPaddingAt(int index, TBorderSide side) const;  // the cell's own or the row's
  // The cell of the same column as one of another row, that is with the same right edge; -1 when none.
  int FindColumn(int32_t rightEdge) const;
  bool operator==(const TRowFormat&) const = default;
};

class TTableRow : public TRowFormat, public THandled<TTableRow>, public TDocObject {
 public:
  TTableRow() = default;
  explicit TTableRow(const TRowFormat& format) : TRowFormat(format) {}

  // Kept by the layout.
  int32_t RowNumber = 0;
  TFragment RowRange;
  int32_t AvailableWidth = 0, TargetWidth = 0;  // of the last fit

  TFragment WriteRange;  // scratch of the writers
};

// Widths read from files and dragged with the mouse differ by a hair: less than 4 twips count as none.
constexpr bool SameWidth(int32_t a, int32_t b) { return int64_t{a} - b < 4 && int64_t{b} - a < 4; }
constexpr int32_t WidthDiff(int32_t a, int32_t b) { return SameWidth(a, b) ? 0 : a - b; }
// The last of the edges at the same place, else the value itself.
int32_t SnapToColumnEdge(int32_t value, const TList<int32_t>& edges);
// A position dragged on a ruler: the nearest of the edges, or of the ruler's grid. Another edge (Unset for none) counts
// first.
int32_t SnapRulerPos(int32_t pos, int32_t extra, const TList<int32_t>& edges);

// Cells without edges are spread evenly over the width; rows with a preferred width are scaled to it.
void FitTableRowsToWidth(const TList<TTableRow*>& rows, int32_t width, bool scale = true);

// What a new table can take from an existing one.
struct TTableTemplate {
  struct TRow {
    TRowFormat Format;
    std::vector<std::pair<TParFormat, TCharFormat>> Cells;  // how their texts begin
  };
  std::vector<TRow> Rows;
};

// Where the cells of one table stand, worked out once and kept until something changes: TDocModel::GetTable.
struct TTable {
  struct TCell {
    int First, Last;    // paragraphs; a row's end is a cell of its own, behind the others
    int Row, Index;     // in Rows; in the row
    int Origin;         // the cell where its vertical merge begins, itself when it is in none
    bool Continuation;  // hidden under that one
  };
  struct TRow {
    int First, Last;  // paragraphs, the row end included
    int FirstCell;    // in Cells
    TTableRow* Row;
  };
  int First = 0, Last = -1;
  std::vector<TRow> Rows;
  std::vector<TCell> Cells;
  mutable std::shared_ptr<struct TTableEdges> Edges;  // widths of the borders, worked out by the layout

  const TCell& CellAt(int par) const;

 private:
  mutable size_t lastAsked_ = 0;  // in Cells: mostly the next question is about the same cell or the one behind it
};
