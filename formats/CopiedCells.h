// What was selected in the table that something was copied from.
#pragma once

#include <cstdint>

enum TCopiedCells : uint8_t { ccSomeCells, ccColumns, ccRows, ccTable, ccNone = 255 };
