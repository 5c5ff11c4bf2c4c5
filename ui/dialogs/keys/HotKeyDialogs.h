// The dialogs in which the user changes the keys of commands, fonts, sizes and colours, and looks over all keys.
#pragma once

#include "commands/keys/HotKeys.h"

void AddHotKeysCommand();
void ShowHotKeysDialog();  // after "Annuler" every key is where it was
void ShowAssignedHotKeys();
bool ExecuteChooseHotKeyDialog(TKeyWord& key, bool withChords);  // among those that are free
