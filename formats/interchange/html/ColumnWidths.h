// How wide the columns of a table become: as the page says, and where it says nothing as their content needs, much as
// in a browser.
#pragma once

#include <vector>

#include "document/model/Par.h"

namespace html {

// A width that a page states: twips, a negative percentage, or Unset.
int32_t StatedTwips(int32_t stated, int32_t whole);

struct TTextWidth {
  int32_t Word = 0, Line = 0;  // of the longest word, and of the longest line when none wraps; twips
};
TTextWidth MeasureText(const TPar& par);

struct TCellWidth {
  size_t First, End;  // its columns
  int32_t Stated;
  TTextWidth Content;  // with all that stands round it
};

struct TColumnWidths {
  std::vector<int32_t> Columns;
  bool Fixed = true;  // by lengths alone
};
// stated: what the page says of the columns themselves, which counts first. width: that of the table, which only what
// is stated exceeds, up to the room.
TColumnWidths FitColumns(std::vector<int32_t> stated, const std::vector<TCellWidth>& cells, int32_t width,
                         int32_t room);

}  // namespace html
