// "Personnaliser les barres d'outils": while this dialog is open no command runs, and the mouse edits the bars
// (commands/toolbars/ToolbarEditing.h). Every change shows at once; only "OK" keeps them.
#pragma once

void AddCustomizeToolbarsCommands();

// While it lives, the settings are as they were before the dialog: for whoever writes them meanwhile.
class TConfirmedToolbars {
 public:
  TConfirmedToolbars();
  ~TConfirmedToolbars();
  TConfirmedToolbars(const TConfirmedToolbars&) = delete;
  TConfirmedToolbars& operator=(const TConfirmedToolbars&) = delete;
};
