// The program's course: everything is made ready, the main window opens, the message loop runs, and all is put away.
#pragma once

int RunProgram();  // the exit status

// All that the main window needs, in its order, after StartWindowsUnit; and the end of it. False, with nothing started,
// when there is no screen.
bool StartProgram();
void StopProgram();

// Unless the command line forbids it, they were replaced, or the drive that the program ran from is gone. False when
// writing failed.
bool SaveSettings();
