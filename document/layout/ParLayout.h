// What the layout keeps about a paragraph for the time of a page or of an edit.
#pragma once

#include <climits>

#include "document/layout/DocLayout.h"

// What lines that flow round floating shapes leave free. Twips, from the inner top left corner of their line box.
struct TPar::TWrapState {
  std::vector<RECT> Exclusions;
  int32_t Top = 0;  // where the next line will stand

  std::vector<RECT> Pieces;  // of the row being filled: text without gaps for shapes or tabs
  int32_t RightLimit = 0;
  int32_t RowHeight = 0;
  int32_t NextX = 0;  // where the next piece may start

  const RECT* Hit(const RECT& rect) const;  // an exclusion that the rectangle meets, or null
  int32_t NextBottom(int32_t y) const;      // of the exclusions that reach below y; INT_MAX for none
};

struct TPar::TSavedLayout {
  TOwningList<TLine> Lines;
  TContent Content;
  uint32_t Flags = 0;
};
