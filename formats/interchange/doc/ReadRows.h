// The geometry and the look of a table's row, from the sprms of the paragraph that ends it.
#pragma once

#include "document/model/Tables.h"
#include "formats/interchange/doc/Sprms.h"

namespace worddoc {

// Of more cells than a row can have, the last one takes the width of the others.
TRowFormat ReadRow(const TSprms& sprms, bool old);

}  // namespace worddoc
