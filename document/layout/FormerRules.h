// A flag of the document like those in StateFlags.h. It stands apart, as few places ask for it.
#pragma once

#include "document/model/StateFlags.h"

// The file was made for word processors before 2013, and keeps their rules: text may stand behind a left tab stop
// beyond the right indent. Else it goes to the next line.
constexpr auto sfFormerRules = static_cast<TDocStateFlag>(StateFlagCount);
static_assert(sfFormerRules < TStateFlags().size());
