// The lines round a table, where they are heavier than those between its cells: they stay outside when rows or columns
// come in.
#pragma once

#include <array>

#include "document/model/Borders.h"

class TTableDraft;

class TTableFrame {
 public:
  explicit TTableFrame(const TTableDraft& table);  // before they come
  void Settle(TTableDraft& table) const;           // after
  void Close(TTableDraft& table, int row) const;   // round two tables, the second from the row on
  void Leave(TTableDraft& table) const;            // its rows go elsewhere: their ends have the lines between the cells

 private:
  struct TSide {
    TBorder Outer, Inner;
    bool IsHeavier = false;  // all along the side
    bool IsAlone = false;    // no cell inside has such a line
  };
  std::array<TSide, 4> sides_;  // by TBorderSide
};
