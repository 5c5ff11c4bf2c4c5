// Which of the two control boards has each pane. All of it stands in the view options.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/settings/BoardPanes.h"

enum TBoardMode : uint8_t { bmLeft, bmRight, bmBoth };  // ViewOptions.BoardMode

// Boards are numbered: 0 is the only one or the left one, 1 the right one of two.
constexpr int NoBoard = -1;
int BoardOfPane(TPane pane);  // NoBoard for one that is switched off
std::vector<TPane> PanesOfBoard(int board);
bool IsBoardOnTheRight(int board);

void TogglePane(TPane pane, int board);  // brings it there; when it is there already, switches it off
void SetBoardMode(TBoardMode mode);
void CloseOneOfTwoBoards(int board);
