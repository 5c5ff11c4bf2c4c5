/*
 * Registers TProgram, which starts the framework before the first test.
 */
#include "tests/framework/Program.h"

static const testing::Environment* program = testing::AddGlobalTestEnvironment(new TProgram);
