// How many keys have been pressed so far. One that is held counts once, Shift, Ctrl and Alt don't.
#pragma once

unsigned CountKeyPresses();
