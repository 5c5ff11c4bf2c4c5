// "Personnaliser les barres d'outils": while this dialog is open no command runs, and the mouse edits the bars
// (commands/toolbars/ToolbarEditing.h). Every change shows at once; only "OK" keeps them.
#pragma once

void AddCustomizeToolbarsCommands();
