// The command that inserts a table, or makes one of the selected text, and the document that says how new tables look.
#pragma once

#include "commands/CommandTable.h"

TDisabledReason CanInsertTable(const TCommandCall& call);
void InsertTable(const TCommandCall& call);
void ConvertToTable(TDoc& doc, const std::u16string& design);  // the selected text; it looks like the table of a file

// The first table of the user's default table file, as it is open or else as it is stored; without rows when there is
// none.
TTableTemplate LoadTableTemplates();
