// Mistakes of the program itself, with which it can go on. Users need not know of them, but tests fail.
#pragma once

inline void (*OnMistake)(const char* what) = nullptr;
