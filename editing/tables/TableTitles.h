// The rows of a table that are titles. They have fewer cells than others; or, above the headings, a single text and
// several empty cells.
#pragma once

#include "document/model/DocModel.h"

struct TRowsBetweenTitles {
  size_t First, Behind;
};
TRowsBetweenTitles FindRowsBetweenTitles(TDocModel& doc, const TTable& table);

bool IsEmptyCell(TDocModel& doc, const TTable::TCell& cell);
