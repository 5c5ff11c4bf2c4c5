// Dates as files hold them: 2024-03-05T07:08:09Z. No time zone is applied: what is written is the time itself.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/core/System.h"

std::string DateTimeToIsoText(TDateTime value);
// Dashes and colons may be missing; fractions of a second are dropped. Nothing for any other text.
std::optional<TDateTime> IsoTextToDateTime(std::string_view text);

// Tells days apart and puts them in order within a year, as settings keep them; it is no count of days.
int DateToDayNumber(const SYSTEMTIME& date);
