// What starts when the program has ended: the program again, or an installer. Ask for it, then close the main window
// (CommandHost.Quit); when the user refuses that, the request is forgotten.
#pragma once

#include <string>
#include <vector>

void SaveCommandLineForRestart();                          // the program as it was started
void RequestRestart(std::vector<std::u16string> command);  // a program, then its arguments: {ProgramPath, u"-dls"}
void CancelRestart();
const std::vector<std::u16string>& GetRestartCommand();  // empty for none
void RestartIfRequested();                               // at the very end

// Asks the user to agree to a restart after a change that needs one; true when the program should close now.
bool AskRestartAfterChange();

// The settings file holds what the next run is to use: this one doesn't write its own at its end.
extern bool SettingsReplaced;
