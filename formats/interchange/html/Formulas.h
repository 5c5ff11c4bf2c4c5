// Formulas of a page, as a line of text says them: "1/2", "√(a+b)", and powers as raised text.
#pragma once

#include "formats/interchange/html/Tree.h"

namespace html {

void WriteFormulasInLines(TNode& root);

}  // namespace html
