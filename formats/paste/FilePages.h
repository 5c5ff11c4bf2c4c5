// A file that is inserted with pages of its own.
#pragma once

#include "formats/Document.h"

// Where its first or last pages don't fit those at the caret, the file gets sections of its own there, and the text
// round it keeps its pages. Answers whether nothing follows: then the document is to end as the file does.
bool KeepPagesApart(TDocFiles& doc, TDoc& file);
