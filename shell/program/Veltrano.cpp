// The program's entry.
#include "shell/Program.h"

int main() { return RunProgram(); }
