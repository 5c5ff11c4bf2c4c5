// The notes of one text look alike, wherever its parts come from.
#pragma once

class TDocFiles;

// Text is about to come in at the caret, or in the place of the selection: its sections number and place their notes as
// the one there does.
void NumberNotesAlike(TDocFiles& doc, TDocFiles& content);
