// Tests refuse mistakes with which the program would go on.
#include <gtest/gtest.h>

#include "foundation/core/Mistakes.h"

[[maybe_unused]] static const bool refused = (
    OnMistake = [](const char* what) { ADD_FAILURE() << what; }, true);
