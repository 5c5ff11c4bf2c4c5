/*
 * Calls the installers of the board's commands and of its pages one after another, in a fixed
 * order.
 */
#include "ui/board/InstallBoard.h"

#include "ui/board/ControlBoard.h"
#include "ui/board/FormatPalettePage.h"

void InstallBoard() {
  AddBoardCommands();
  InstallDocMap();
  InstallFormatPalettePage();
  AddBoardTextCommands();
  InstallBookmarkPage();
  InstallIndexPage();
  InstallSectionsPage();
  InstallStylesPage();
  InstallListsPage();
  InstallRevealPage();
  InstallSelectionsPage();
  InstallFindPage();
  InstallClipLibraryPage();
}
