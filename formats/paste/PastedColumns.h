#pragma once

#include "formats/paste/PastedContent.h"

class TPaster;

// Copied columns as new ones. They go through the whole table below its titles, whichever row the caret is in; what is
// longer gets new rows. Lower ones begin in the caret's row, and those that were cut from this table where they stood.
void PasteNewColumns(TDocFiles& doc, TPastedContent& content, TPaster& paster);
