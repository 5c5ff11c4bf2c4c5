// What commands ask of the main window and of the list of documents (commands/CommandHost.h).
#pragma once

#include "commands/CommandHost.h"
#include "commands/CommandTable.h"
#include "shell/documents/SaveCommands.h"

void InstallShellCommands();
void AddDocumentCommands();  // DocumentCommands.cpp

// --- ProjectCommands.cpp
void AddProjectCommands();
std::string GetProjectName();
void AfterClose();  // of a project's last document: offers to close the project too

// Where new documents are expected to be kept: the folder of the last one, at first that of the user's documents.
std::u16string GetDocumentFolder();
TDisabledReason NeedsSelectedDocuments(const TCommandCall& call);  // on the document bar
