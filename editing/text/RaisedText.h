#pragma once

#include "editing/DocEditing.h"

// What is raised or lowered in a word, such as an exponent, the end of "1er" or the figures of "1/2", ends with it:
// other text that begins at the caret is ordinary, unless the user has chosen its format.
void LeaveRaisedWord(TDocEditing& doc, std::u16string_view text, TCharFormat& format);

// For a range that is about to be deleted: another figure that is typed in the place of a raised one is raised too.
void RememberRaisedFigure(TDocEditing& doc, const TFragment& range);
