// A numbered heading that comes among others of its level and style has their number, wherever it comes from: also out
// of minutes that came in whole and kept theirs, and back among these. Beside one that looks like it, it stays as it
// is.
#pragma once

#include "editing/formatting/ItemHabits.h"

// What counts below it in its list goes along. Their lists join the comers, and find their place among the others then.
void CountAsNeighbourHeadings(TDocEditing& doc, TComers& comers);
