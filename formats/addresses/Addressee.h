// Finds out to whom a letter goes.
#pragma once

#include <string>
#include <string_view>

class TDocModel;

// The address at the head of a letter that stands below that of its sender, or to the right of it. Empty when there is
// none but the user's own.
std::u16string FindAddressee(TDocModel& doc, std::u16string_view own);
