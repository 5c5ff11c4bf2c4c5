// Copying what is selected, and pasting it elsewhere or in the same document. What changes a document is one action.
#pragma once

#include <string>

#include "document/model/Fragments.h"
#include "formats/PasteData.h"

class TDocFiles;

TCompoundFragment GetCopiedRanges(TDocFiles& doc);  // a block of cells row by row
TPasteData CopySelection(TDocFiles& doc);
std::u16string CopySelectionAsText(TDocFiles& doc, bool withNumbers = true);

// At the caret, or in the place of the selection; false when it can't be read.
bool Paste(TDocFiles& doc, TPasteData data);

enum TPasted : uint8_t {
  ptNothing,  // it can't be read
  ptAll,
  ptWithoutHeaders,  // of a file: see TPagesAround
};
TPasted PasteInto(TDocFiles& doc, TPasteData data);  // the same, and what became of it

void CopySelectionTo(TDocFiles& doc, const TDocPos& place, bool move);
void DeleteMovedSelection(TDocFiles& doc);  // inside of an action, when a copy of it has gone elsewhere
void DuplicateSelection(TDocFiles& doc);
