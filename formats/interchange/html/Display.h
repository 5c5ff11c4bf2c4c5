// Which elements of a page begin lines, which only stand apart on theirs, and which show nothing.
#pragma once

#include "formats/interchange/html/Css.h"

namespace html {

void ResolveDisplay(TNode& root, const TCssRules& rules);

}  // namespace html
