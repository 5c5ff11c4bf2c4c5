// Saved searches and batches of replacements: their commands, their entries in menus, and the dialogs that edit them.
#pragma once

void AddSavedSearchCommands();
