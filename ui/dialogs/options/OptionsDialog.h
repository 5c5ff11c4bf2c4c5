// "Outils | Options", and the commands that concern the settings as a whole.
#pragma once

#include <functional>
#include <string_view>

struct TGlobalDynamicOptions;

enum TOptionsPage : int { opLastShown = -1, opGeneral, opView, opEdit, opFiles, opColors, opSpelling };
bool ExecuteOptionsDialog(int page = opLastShown);  // true for OK

// After a change of GlobalOptions or ColorModes(): the whole program follows.
void ApplyOptionsToUI();
extern std::function<void()> OnOptionsApplied;  // for the main window's share of that

// --- Settings as files (SettingsCommands.cpp). Failures are told to the user.
bool ExportSettings(const TGlobalDynamicOptions& options, std::u16string_view fileName);
bool CheckSettingsFile(std::u16string_view fileName);
// Ends the program, which starts again with these settings. When the user refuses that, nothing changes.
bool ImportSettings(std::u16string_view fileName);

void AddOptionsCommands();
