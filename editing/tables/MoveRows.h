// Rows of a table change places with the next ones, above or below. No merged cell is torn by that.
#pragma once

#include <utility>

#include "document/model/Positions.h"

class TDocEditing;

// The rows from one paragraph to another. The answer is where they are then.
TFragment MoveRows(TDocEditing& doc, const std::pair<int, int>& pars, bool up);
