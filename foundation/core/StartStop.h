// What the foundation does when the program starts and ends. The main block calls these in the order in which they
// stand here, with CheckUserFolderChange (files/Environment.h) after the first and DeleteTempFiles at the very end.
// Everything else is ready by itself.
#pragma once

void StartWindowsUnit();  // the command line, the program's place, the system data file, the interface's scale
void InitSettings();      // the options holder
void InitGuiManagers();   // fonts, colours, styles, tabs: everything shared that draws

void DoneGuiManagers();
void DoneSettings();
