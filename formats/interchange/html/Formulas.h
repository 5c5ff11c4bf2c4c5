// Formulas of a page, as a line of text says them: "1/2", "√(a+b)", and powers as raised text. Sounds above a word
// follow it: "東 (tō)".
#pragma once

#include "formats/interchange/html/Tree.h"

namespace html {

void WriteInLines(TNode& root);

}  // namespace html
