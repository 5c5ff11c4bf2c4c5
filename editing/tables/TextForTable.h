// Which text becomes a table.
#pragma once

#include "document/model/Fragments.h"

class TDocModel;

// A piece of one paragraph, but several whole, wherever in the first and the last one the range ends.
TFragment FindTextForTable(const TDocModel& doc, TFragment range);
