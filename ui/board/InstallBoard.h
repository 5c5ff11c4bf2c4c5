// What InstallBoard calls: each page announces itself and adds its commands.
#pragma once

void AddBoardCommands();
void InstallDocMap();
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
