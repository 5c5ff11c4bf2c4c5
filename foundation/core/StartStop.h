// What the foundation does when the program starts and ends. The main block calls these in the order in which they
// stand here; StartWindowsUnit and StartSysUtils (System.h) come first, StopWindowsUnit last.
#pragma once

void InitSettings();     // the options holder, the colour modes and the recent lists
void InitGuiManagers();  // fonts, colours, styles, tabs, keyboard layouts: everything shared that draws

void DoneGuiManagers();
void DoneSettings();
