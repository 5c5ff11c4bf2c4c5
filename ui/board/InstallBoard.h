// What InstallBoard calls: each page announces itself and adds its commands.
#pragma once

void AddBoardCommands();
void InstallDocMap();
