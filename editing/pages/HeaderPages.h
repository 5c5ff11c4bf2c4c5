// Headers and footers are edited on a page that shows them.
#pragma once

#include "editing/DocEditing.h"

// Opens one on the first page that shows it; false when none does.
bool OpenHeaderFooter(TDocEditing& doc, TField& header);
