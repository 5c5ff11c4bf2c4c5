// Each page announces itself and adds its commands, in a function of its file.
#pragma once

void AddBoardCommands();
void InstallDocMap();
void InstallFormatPalettePage();
void AddBoardTextCommands();
void InstallBookmarkPage();
void InstallIndexPage();
void InstallSectionsPage();
void InstallStylesPage();
void InstallListsPage();
void InstallRevealPage();
void InstallSelectionsPage();
void InstallFindPage();
void InstallClipLibraryPage();

inline void InstallBoard() {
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
