// Where something is pasted: the caret is put there, and what makes way for it goes.
#pragma once

#include "editing/text/Seams.h"
#include "formats/DocFiles.h"

void PlaceCaret(TDocFiles& doc, const TDocPos& pos);  // nothing is selected any more
void Choose(TDocFiles& doc, const TFragment& range);

// Rows and sections that are pasted over go first: only then is it known what kind of place remains.
void ClearPlace(TDocFiles& doc);

// What comes in whole paragraphs comes in front of the drop cap before the caret, and behind the text that is hidden
// under the heading there.
void PlaceCaretForPars(TDocFiles& doc);

bool HasTextBehind(const TPar& par, int32_t offset);  // but for the mark, and the breaks before it
TPlaceForText DescribePlace(const TDocFiles& doc, bool wasText = false);
