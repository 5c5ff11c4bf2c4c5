// What the program opens when it starts: recovery copies of a run that ended badly, the documents of the last session,
// the files of the command line, or else a new document. Files that were given to be printed are printed.
#pragma once

struct TCommandLine;

void OpenStartupDocuments(const TCommandLine& commandLine);

// The open documents, their windows' places and the one in front join the settings, for the next start.
void RememberSession();
