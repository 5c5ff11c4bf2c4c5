// The rows of a table that are titles. They have fewer cells than others, and not more than are given; or, above the
// headings, a single text and several empty cells.
#pragma once

#include <climits>

#include "document/model/DocModel.h"

struct TRowsBetweenTitles {
  size_t First, Behind;
};
TRowsBetweenTitles FindRowsBetweenTitles(TDocModel& doc, const TTable& table, int atMost = INT_MAX);

bool IsEmptyCell(TDocModel& doc, const TTable::TCell& cell);
