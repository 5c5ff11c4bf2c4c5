// What commands ask of the main window and of the list of documents (commands/CommandHost.h).
#pragma once

#include "commands/CommandHost.h"

void InstallShellCommands();
void AddProjectCommands();  // ProjectCommands.cpp

// Where new documents are expected to be kept: the folder of the last one, at first that of the user's documents.
std::u16string GetDocumentFolder();

// Under its own name, or one that the user gives. False when he gave up.
bool SaveDocument(TDoc& doc, TSaveKind kind);
