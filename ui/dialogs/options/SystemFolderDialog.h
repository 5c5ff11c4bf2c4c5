// Asks what is to become of the files in one of the program's folders when the user gives it another place.
#pragma once

#include <string_view>

#include "foundation/core/Host.h"

// mode and overwrite are proposed, then chosen. False when the user gave up.
bool AskSystemFolderChange(TFolderChange& mode, bool& overwrite, std::string_view caption);
