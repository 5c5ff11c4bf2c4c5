// Items that come right to others, in their place or between two, are of that list, whatever a reader would count
// elsewhere.
#pragma once

#include "editing/formatting/PastedLists.h"

// Who replaces some steps of a list means steps of this list, whatever their numbers looked like.
void TakePlaceOfItem(TDocEditing& doc, const TPastedLists& came, const TPlaceInList& item);
// So do steps that come between two of a list, of which they touch one, and parts of steps behind others, if these look
// different. Empty when they don't.
TPlaceInList FindPlaceBetweenItems(TDocEditing& doc, const TPastedLists& came);
