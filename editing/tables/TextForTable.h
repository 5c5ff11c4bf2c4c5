// Text that becomes a table, and back.
#pragma once

#include "document/model/Fragments.h"
#include "document/model/Tables.h"
#include "foundation/managers/Tabs.h"

class TDocModel;

// A piece of one paragraph, but several whole, wherever in the first and the last one the range ends.
TFragment FindTextForTable(const TDocModel& doc, TFragment range);

// The stops that keep the cells of a row in their columns when it becomes a line, and amounts under each other.
TTabTable StopsOfCells(const TDocModel& doc, const TTable& table, const TTable::TRow& row);
