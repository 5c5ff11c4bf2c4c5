// Texts that stand beside each other, such as the minutes of several months in a report.
#pragma once

#include <map>

#include "document/model/DocModel.h"

// Their chapters have the same titles, but for dates: each month's "Présences" and "Décisions", or "Séance
// du 14 janvier" and "Séance du 8 avril". Of each heading, the number of its text among those below the heading above
// it; 0 for chapters of the report itself. Headings are given with their levels.
std::map<int, int> FindTextsBeside(const TDocModel& doc, const std::map<int, int>& headings);
