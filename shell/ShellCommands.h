// What commands ask of the main window and of the list of documents (commands/CommandHost.h).
#pragma once

#include "commands/CommandHost.h"

void InstallShellCommands();

// Under its own name, or one that the user gives. False when he gave up; an exception when it failed.
bool SaveDocument(TDoc& doc, TSaveKind kind);
