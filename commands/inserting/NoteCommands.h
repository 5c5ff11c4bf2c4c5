// What the dialog of notes shares with their commands.
#pragma once

#include "commands/CommandTable.h"

TDisabledReason CanEditNotes(const TCommandCall& call);  // anywhere but in headers and footers
