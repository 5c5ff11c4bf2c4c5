// For other commands that cut.
#pragma once

class TDoc;

// Whole rows and columns go themselves; of anything else the content goes.
void DeleteCopiedSelection(TDoc& doc);
