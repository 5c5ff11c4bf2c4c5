// Where the sizes of the screen (Graphics.h) come from.
#pragma once

void MeasureScreen();  // at the start, and after a change of the desktop's scale
