// The panes of the control boards, in their order on the tabs and in the sets of the view options.
#pragma once

#include <cstdint>

#include "foundation/core/EnumTable.h"

enum TPane : uint8_t {
  pnHeadings,
  pnBookmarks,
  pnIndex,
  pnSections,
  pnStyles,
  pnLists,
  pnReveal,
  pnSelections,
  pnFind,
  pnFormatPalette,
  pnClipLibrary,
  PaneCount
};

struct TPaneFacts {
  TPane Id;
  uint8_t StoredCode;  // its number in the settings, from 0 to PaneCount - 1
};

inline constexpr TPaneFacts Panes[] = {
    {pnHeadings, 0}, {pnBookmarks, 1},  {pnIndex, 7}, {pnSections, 2},      {pnStyles, 3},      {pnLists, 4},
    {pnReveal, 9},   {pnSelections, 8}, {pnFind, 10}, {pnFormatPalette, 5}, {pnClipLibrary, 6},
};
static_assert(HasRowForEach(Panes, PaneCount));
static_assert(PaneCount <= 16, "the view options keep sets of panes in 16 bits");

constexpr uint16_t AllPanes = (1 << PaneCount) - 1;
static_assert(
    [] {
      int codes = 0;
      for (const TPaneFacts& pane : Panes) codes |= 1 << pane.StoredCode;
      return codes;
    }() == AllPanes,
    "each pane has a stored code of its own");
