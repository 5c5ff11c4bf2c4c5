// The dialogs for one style, without the list of all round them. Each changes the document itself, in one action.
#pragma once

#include <functional>
#include <string>
#include <vector>

class TDoc;

bool ExecuteNewStyleDialog(TDoc& doc, int basedOn);  // true: it is the last of the document's styles now
void ExecuteStyleDialog(TDoc& doc, int index);
void AskAndDeleteStyle(TDoc& doc, int index);

void ExecuteImportStylesDialog(TDoc& doc);                             // asks for a source, and which of its styles
inline std::function<std::vector<std::u16string>()> ListStyleSources;  // that it offers: templates and open documents
