// Which elements of a page begin lines, which only stand apart on theirs, and which show nothing.
#pragma once

#include "formats/interchange/html/Css.h"

namespace html {

void ResolveDisplay(TNode& root, const TCssRules& rules);

bool HoldsParagraphs(const TNode& node, bool preformatted = false);

// Of a piece of one paragraph, Chromium gives the heading or list round it too. It becomes text, unless its end was
// copied as well. For a cell of a table, so does a paragraph of text that stands alone. Call it after ResolveDisplay.
void OpenLoneParagraph(TNode& root, bool forCell);

}  // namespace html
