// A selection that runs over a collapsed heading: what hides under that is no part of it, and parts it into ranges.
#pragma once

#include "document/model/Fragments.h"

class TDocView;

// Whether both were selected in one go, over the text that a collapsed heading hides.
bool GoesOnBehindHeading(TDocView& doc, const TFragment& before, const TFragment& range);

// What comes in the place of headings leaves what hides under them: their marks stay.
void LeaveFoldedText(TDocView& doc, TCompoundFragment& ranges);

// All that was selected in one go with the range of this index.
TFragment GetSelectionAcrossHeadings(TDocView& doc, int index);
