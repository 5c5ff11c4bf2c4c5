#include "ui/board/InstallBoard.h"

#include "ui/board/ControlBoard.h"

void InstallBoard() {
  AddBoardCommands();
  InstallDocMap();
}
