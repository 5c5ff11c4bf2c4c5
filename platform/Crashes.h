// The end of the program by an error of its own: memory that isn't there, a stack that is full, an exception that
// nobody caught.
#pragma once

// Calls rescue(0), rescue(1) ... until one answers false, and then lets the program die. Each runs in a copy of the
// process: whatever state the program is in, one that fails or hangs harms neither the others nor the end. The copies
// have no other threads, and must leave the screen alone.
void RescueBeforeCrash(bool (*rescue)(int index));
