// Files and copied text that come with pages of their own.
#pragma once

#include "formats/Document.h"

// Where its first or last pages don't fit those at the caret, the file gets sections of its own there, and the text
// round it keeps its pages. Answers whether nothing follows: then the document is to end as the file does.
bool KeepPagesApart(TDocFiles& doc, TDoc& file);

// Copied text that ends a section with other pages gets it for itself: the text in front of it keeps its own.
void KeepPagesInFront(TDocFiles& doc, TDoc& pasted);
