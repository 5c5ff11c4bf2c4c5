// Lists the messages that can be switched off, and lets those come again that were.
#pragma once

#include <bitset>

#include "foundation/core/OptionalMessages.h"

using TMessageSet = std::bitset<OptionalMessageCount>;
// Adds the user's choice to `reset`; the answers in the options stay as they are. True for OK.
bool ExecuteOptionalMessagesDialog(TMessageSet& reset);
