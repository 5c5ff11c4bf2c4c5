// Plain text that is pasted: its lines become some of the place, and look like the text there.
#pragma once

#include "formats/paste/PastedContent.h"

// Before it goes to the caret, or the place of the selection: the caret and the ends of the text are made to fit.
void FitLines(TDocFiles& doc, TPastedContent& content);
void PasteLines(TDocFiles& doc, const TPasteData& data, TInsertFlags flags);
