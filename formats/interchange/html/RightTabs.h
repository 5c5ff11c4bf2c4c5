// Prices and page numbers, which tabs put at the right or below each other. A page keeps them there, however wide it
// and its letters are, while other tabs become as many blanks as are as wide on paper.
#pragma once

#include <vector>

#include "formats/Document.h"

namespace html {

struct TRightTab {
  int32_t Offset;  // in the paragraph
  int32_t Width;   // twips: from the stop before it, or from the left edge to the last one; 0: up to the right edge
  uint8_t Leader;  // as in TTabStop
  bool First;      // of its line
};

// In the order of the text. Behind them, a line has no other tabs.
std::vector<TRightTab> FindRightTabs(TDoc& doc, int par);

// In a cell an amount stands at its comma without a tab: how far its line is moved for that.
int32_t GetAmountShift(TDoc& doc, int par);

// The line that holds this character; the paragraph is laid out if need be.
const TLine& LineOfChar(TDoc& doc, int par, int32_t offset);

}  // namespace html
