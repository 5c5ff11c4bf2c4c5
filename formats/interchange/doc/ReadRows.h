// The geometry and the look of a table's row, from the sprms of the paragraph that ends it.
#pragma once

#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/doc/Sprms.h"

namespace worddoc {

// If there are more cells than a row can have, the last one takes the width of the others.
// margin: the page's, for a table that floats at a distance from the page's edge.
TLoadBuilder::TRow ReadRow(const TSprms& sprms, bool old, int32_t margin);

// Whether a cell has text that runs up or down.
bool HasTurnedText(const TSprms& sprms);
bool HasDiagonals(const TSprms& sprms);

}  // namespace worddoc
