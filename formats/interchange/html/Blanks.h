// What a browser shows of the blanks and the line ends in a page's source.
#pragma once

#include "formats/interchange/html/Css.h"

namespace html {

// Runs of blanks become one, unless an element keeps them. Line ends that are kept are "\r" within "pre", where lines
// are paragraphs, and "\n" elsewhere.
void ReduceBlanks(TNode& root, const TCssRules& rules);

}  // namespace html
