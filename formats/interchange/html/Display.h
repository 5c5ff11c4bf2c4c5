// Which elements of a page begin lines, which only stand apart on theirs, and which show nothing.
#pragma once

#include "formats/interchange/html/Css.h"

namespace html {

void ResolveDisplay(TNode& root, const TCssRules& rules);

bool HoldsParagraphs(const TNode& node, bool preformatted = false);

// So Chromium says that the end of the last paragraph was copied too.
bool IsEndOfCopy(const TNode& node);

// Chromium gives the outermost elements their look in full, also what the page doesn't say.
bool IsCopiedLook(const TNode& node);

// Of a piece of one paragraph, Chromium gives the heading or list round it too. It becomes text, unless its end was
// copied as well. Where it joins text, or for a cell of a table, so does a paragraph of text that stands alone. Call it
// after ResolveDisplay.
void OpenLoneParagraph(TNode& root, bool joinsText);

}  // namespace html
