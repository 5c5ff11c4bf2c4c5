// Each page announces itself and adds its commands, in a function of its file.
#pragma once

void AddBoardCommands();
void InstallHeadingsPage();
void InstallFormatPalettePage();
void AddBoardTextCommands();
void InstallBookmarksPage();
void InstallIndexPage();
void InstallSectionsPage();
void InstallStylesPage();
void InstallListsPage();
void InstallRevealPage();
void InstallSelectionsPage();
void InstallFindPage();
void InstallClipLibraryPage();

// A new page needs its installer declared above and called here. As InstallClipLibraryPage shows,
// it is this call that registers the page for its pane, with the commands of its bar, and adds
// commands to the table.
inline void InstallBoard() {
  AddBoardCommands();
  InstallHeadingsPage();
  InstallFormatPalettePage();
  AddBoardTextCommands();
  InstallBookmarksPage();
  InstallIndexPage();
  InstallSectionsPage();
  InstallStylesPage();
  InstallListsPage();
  InstallRevealPage();
  InstallSelectionsPage();
  InstallFindPage();
  InstallClipLibraryPage();
}
