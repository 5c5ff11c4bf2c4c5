// Headers and footers are edited on a page that shows them.
#pragma once

#include "editing/DocEditing.h"

int FindPageShowing(const TDocEditing& doc, const TField* header);  // the first one so far, -1 for none

// Opens one on the first page that shows it; false when none does.
bool OpenHeaderFooter(TDocEditing& doc, TField& header);

// Brings the user to the text in which the range stands: opens its header or footer, or leaves the one being edited.
// The document may get more headers by it, and the range moves with its text. False when no page shows it.
bool OpenStoryOf(TDocEditing& doc, TFragment& range);
