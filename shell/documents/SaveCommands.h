// Saves documents, once nothing stands in the way.
#pragma once

#include "commands/CommandHost.h"

// Saves under the document's own name, or one that the user gives. False when he gave up.
bool SaveDocument(TDoc& doc, TSaveKind kind);
