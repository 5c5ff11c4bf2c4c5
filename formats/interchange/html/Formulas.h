// Formulas of a page (MathML) as a line of text. Sounds above a word follow it: "東 (tō)".
#pragma once

#include "formats/builder/Formula.h"
#include "formats/interchange/html/Tree.h"

namespace html {

TFormula FormulaOf(const TNode& node);

void WriteInLines(TTree& tree);  // all that the page has

}  // namespace html
