/*
 * Keeps two sets of bits in which bit n stands for pane n: the panes switched off, and those of
 * the second board. A pane in neither belongs to board 0, and being switched off wins over the
 * other. The functions that change the sets also look after the current panes and the mode.
 */
#include "ui/board/Panes.h"

#include "foundation/settings/ViewOptions.h"

namespace {

constexpr int PanesForNewBoard = 5;

void Put(uint16_t& panes, int pane, bool in) {
  panes = static_cast<uint16_t>(in ? panes | 1 << pane : panes & ~(1 << pane));
}

void KeepOnlySecondBoard() {
  TViewOptions& view = ViewOptions;
  view.BoardMode = bmRight;
  // What the second board had is what remains; the panes of the first are switched off. The
  // survivor is board 0 from now on, so it takes over the current pane and the width.
  view.DisabledPanes = AllPanes & ~std::exchange(view.SecondBoardPanes, 0);
  view.CurrentPanes[0] = view.CurrentPanes[1];
  view.BoardExtraWidths[0] = view.BoardExtraWidths[1];
}

}  // namespace

int BoardOfPane(TPane pane) {
  return ViewOptions.DisabledPanes >> pane & 1 ? NoBoard : ViewOptions.SecondBoardPanes >> pane & 1;
}

std::vector<TPane> PanesOfBoard(int board) {
  std::vector<TPane> panes;
  for (int pane = 0; pane < PaneCount; pane++) {
    if (BoardOfPane(TPane(pane)) == board) panes.push_back(TPane(pane));
  }
  return panes;
}

bool IsBoardOnTheRight(int board) { return board == 1 || ViewOptions.BoardMode == bmRight; }

void TogglePane(TPane pane, int board) {
  TViewOptions& view = ViewOptions;
  const bool comes = BoardOfPane(pane) != board;
  Put(view.DisabledPanes, pane, !comes);
  Put(view.SecondBoardPanes, pane, comes && board == 1);
  if (comes) view.CurrentPanes[board] = pane;
  const std::vector<TPane> first = PanesOfBoard(0);
  if (view.BoardMode == bmBoth && first.empty()) {
    KeepOnlySecondBoard();
  } else if (!first.empty() && BoardOfPane(TPane(view.CurrentPanes[0])) != 0) {
    // The current pane has just left the first board, so the last of those remaining takes its
    // place.
    view.CurrentPanes[0] = first.back();
  }
  view.NormalizePanes();
}

void SetBoardMode(TBoardMode mode) {
  TViewOptions& view = ViewOptions;
  view.BoardMode = mode;
  // Panes that were switched off go to the new second board. With one board the set is emptied,
  // which returns its panes to board 0.
  view.SecondBoardPanes = mode == bmBoth ? std::exchange(view.DisabledPanes, 0) : 0;
  if (mode == bmBoth && !view.SecondBoardPanes) {
    // Takes five panes from the end, passing over the one the first board shows. The loop stops by
    // its count alone, so there must be at least six panes.
    for (int pane = PaneCount - 1, wanted = PanesForNewBoard; wanted > 0; pane--) {
      if (pane == view.CurrentPanes[0]) continue;
      Put(view.SecondBoardPanes, pane, true);
      wanted--;
    }
  }
  view.NormalizePanes();
}

void CloseOneOfTwoBoards(int board) {
  if (board == 0) return KeepOnlySecondBoard();
  ViewOptions.BoardMode = bmLeft;
  ViewOptions.DisabledPanes |= std::exchange(ViewOptions.SecondBoardPanes, 0);
}
