// Which elements of a page begin lines, which only stand apart on theirs, and which show nothing.
#pragma once

#include "formats/interchange/html/Css.h"

namespace html {

void ResolveDisplay(TNode& root, const TCssRules& rules);

// Of a piece of one paragraph, Chromium gives the heading or list round it too. It becomes text, unless its end was
// copied as well. Call it after ResolveDisplay.
void OpenLoneParagraph(TNode& root);

}  // namespace html
