// For other commands: what of a table is selected.
#pragma once

#include "editing/DocEditing.h"

// dcShiftUp stands for some cells, or none; dcShiftLeft for whole columns.
TDeleteCells GetTableSelectionKind(TDocEditing& doc);
