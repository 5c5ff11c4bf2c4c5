// A selection that runs over a collapsed heading: what hides under that is no part of it, and parts it into ranges.
#pragma once

#include "document/model/Fragments.h"

class TDocView;

// Whether both were selected in one go, over the text that a collapsed heading hides.
bool GoesOnBehindHeading(TDocView& doc, const TFragment& before, const TFragment& range);

// All of the main text that is shown, which means the hidden text too.
bool IsAllShownSelected(TDocView& doc);

// What comes in the place of headings leaves what hides under them: their marks stay.
void LeaveFoldedText(TDocView& doc, TCompoundFragment& ranges);

// All that was selected in one go with the range of this index.
TFragment GetSelectionAcrossHeadings(TDocView& doc, int index);
