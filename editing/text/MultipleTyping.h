// Typing over a selection of several ranges or cells: the text goes into each of them, and so does what is typed next
// (TDocView::OvertypePlaces).
#pragma once

#include <string_view>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;

std::vector<TFragment> CollectTypingPlaces(TDocEditing& doc);  // in the order of the text; none for a mere caret

// Not the ends of rows, nor cells that others cover. They may be selected together with text, and are left then.
bool TakesText(TDocEditing& doc, int par);
void LeaveWhatTakesNoText(TDocEditing& doc);

// One step of the history. False, and nothing is done, where there is only one place.
bool TypeAtAllPlaces(TDocEditing& doc, std::u16string_view text);

// What Backspace and Suppr do at the places of typing, each within its paragraph. False where there are none.
bool DeleteAtAllPlaces(TDocEditing& doc, bool forward);

// What is typed next goes to the ends of these ranges, also when the last step has been undone and redone.
void TypeNextAt(TDocEditing& doc, const std::vector<TFragment>& places);
