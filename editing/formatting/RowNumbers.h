// Which numbers count the rows of a table?
#pragma once

#include <functional>

#include "editing/formatting/PastedLists.h"

// A number that has a cell for itself counts with those of its column, if they are of one list: that is their place,
// also when the next table or the text has such numbers nearer. Empty where cells have lists of their own. Rows may
// have come that are still to find theirs.
TPlaceInList FindNumbersOfRows(TDocEditing& doc, int par, const std::function<bool(int par)>& isNew);
