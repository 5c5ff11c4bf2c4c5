// The geometry and the look of a table's row, from the sprms of the paragraph that ends it.
#pragma once

#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/doc/Sprms.h"

namespace worddoc {

// Of more cells than a row can have, the last one takes the width of the others.
TLoadBuilder::TRow ReadRow(const TSprms& sprms, bool old);

}  // namespace worddoc
