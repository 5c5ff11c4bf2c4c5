// What a command has found in a text, and is to be selected.
#pragma once

#include "document/view/DocView.h"

// A selection holds whole cells, or text in one cell without its mark.
TCompoundFragment AsSelection(TDocView& doc, TCompoundFragment found);
