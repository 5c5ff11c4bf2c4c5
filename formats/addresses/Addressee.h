// Finds out to whom a letter goes.
#pragma once

#include <string>
#include <string_view>

class TDocModel;
struct TDocPos;

// The address at the head of the letter round the place that stands below that of its sender, or to the right of it.
// Pages without one, as those that are enclosed, belong to the only addressee of the document. Empty when there is none
// but the user's own.
std::u16string FindAddressee(TDocModel& doc, const TDocPos& place, std::u16string_view own);
