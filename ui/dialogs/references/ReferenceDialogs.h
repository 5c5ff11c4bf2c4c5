// The dialogs of notes, tables of contents, indexes, envelopes and address books. Each file adds the commands that open
// its own.
#pragma once

void AddNotesDialogCommands();
void AddTocDialogCommands();
void AddIndexDialogCommands();
void AddEnvelopeCommands();
void AddAddressCommands();
