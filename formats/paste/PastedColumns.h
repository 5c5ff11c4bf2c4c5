#pragma once

#include "formats/paste/PastedContent.h"

class TPaster;

// Copied columns as new ones. They go through the whole table, whichever row the caret is in. Lower ones begin in this
// row.
void PasteNewColumns(TDocFiles& doc, TPastedContent& content, TPaster& paster);
