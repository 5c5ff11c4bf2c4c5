// Texts that stand beside each other, such as the minutes of several months in a report.
#pragma once

#include <map>

#include "document/model/DocModel.h"

// A text begins where chapters repeat the titles of others, as each month's "Présences" and "Décisions" do, or "Séance
// du 8 avril" behind "Séance du 14 janvier"; chapters without such titles are of another one. Of each heading, the
// number of its text, counted from 0 below the heading above it; they are given with their levels.
std::map<int, int> FindTextsBeside(const TDocModel& doc, const std::map<int, int>& headings);
