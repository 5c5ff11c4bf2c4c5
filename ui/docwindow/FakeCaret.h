// While a dialog has the keyboard, a still caret shows where in the document its work will go.
#pragma once

#include "platform/Types.h"

class TDocForm;

void UpdateFakeCaret(TDocForm* active);  // when the program is idle
void PaintFakeCaret(const TDocForm& form, HDC dc);
