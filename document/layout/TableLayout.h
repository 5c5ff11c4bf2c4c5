// Lays out the part of a table that fits in a box: row after row, each cell by the same means as a page. A row that
// finds no room moves on whole or is divided; what an earlier part left over continues under the repeated header rows.
#pragma once

#include "document/layout/RangeLayout.h"

// The border widths of a whole table, once its rows are fitted to a width.
struct TTableEdges {
  int32_t Width = 0;
  int32_t Left = INT_MAX, Right = INT_MIN;  // of the widest row
  std::vector<TCellEdges> Cells;            // as in TTable::Cells
};

class TTableLayout {
 public:
  explicit TTableLayout(TRangeLayout& outer);
  bool Run();  // true when the table ends here and the layout goes on behind it

  // Whether the marks in the text and the records of the rows say the same. Other tables are laid out as ordinary text.
  static bool IsSound(const TTable& table);
  // Closes the table below its last row and puts it in its place.
  static void Finish(TTableBox& table);

 private:
  using TCells = TTableBox::TCells;
  enum class TOutcome { Done, Divided, Moved };  // all of the row stands here, or a part, or nothing

  TTableBox* FindLastPart() const;
  void MakeTable(TTableBox* lastPart);
  int32_t TextWidth() const;
  TOutcome PlaceRow(int row);
  void MakeCells(int row, TCells& cells);
  TCellBox* MakeCell(int row, int index, const TCellBox* above);
  void PlaceHidden(int row, int index);
  TCellBox* MakeRowEnd(int row, const TCells& cells);
  void PlaceRowEnd(TCellBox& end, int row, const TCells& cells);
  bool PlaceCell(TCellBox& cell);
  bool IsTooHigh(const TCells& cells) const;
  bool CutAtPlacedShapes(TFragment& rest) const;
  TFragment GetRest(const TFragment& range) const;
  bool IsDone(const TCells& cells, int row) const;
  int32_t RowTop(int row) const;
  static void EvenOut(TTableBox& table, bool all);

  int CellCount(int row) const;  // without the row's end
  const TTable::TRow& MapRow(int row) const { return map_.Rows[static_cast<size_t>(row)]; }
  const TTable::TCell& MapCell(int row, int index) const {
    return map_.Cells[static_cast<size_t>(MapRow(row).FirstCell + index)];
  }
  const TCellEdges& EdgesOf(int row, int index) const {
    return map_.Edges->Cells[static_cast<size_t>(MapRow(row).FirstCell + index)];
  }

  TRangeLayout& outer_;
  TDocLayout& doc_;
  TPage& page_;
  TBox& box_;
  const TTable& map_;
  const bool mustStay_;
  bool beginsPage_ = false;  // at its top, or below what keeps with it there
  TTableBox* table_ = nullptr;
  TCells above_;  // the cells of the row before, perhaps on an earlier page
  int aboveRow_ = -1;
};
