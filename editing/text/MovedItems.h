// Items that keys move, and those that they pass, count with the ones among which they stand in the end, whatever stood
// beside them on the way there.
#pragma once

#include <cstdint>
#include <vector>

#include "editing/text/ParagraphMoves.h"

// Those of the text's items before the first key, which each key hands on to the next one by Remember.
struct TFirstLists {
  size_t Moved = 0;
  std::vector<int32_t> Lists;  // of the moved items, then of the others: both keep their order
};

// The paragraphs have come to their place, and so has what they have passed.
void CountMovedItems(TDocEditing& doc, const TParBlock& moved, const TParBlock& passed, TFirstLists first);
