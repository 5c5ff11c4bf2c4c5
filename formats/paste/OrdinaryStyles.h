// Some programs write ordinary text in the style Normal, others in Body Text, and its items in the same or in List
// Paragraph. What comes in takes the styles that these have in the document.
#pragma once

#include "formats/Document.h"

bool IsOfOrdinaryText(const TStyle& style);
bool HasBodyText(const TDocFiles& doc);

// Text that knows both styles has chosen, and keeps its own. isPart: the rest of it may have used what it doesn't.
void TakeOrdinaryStyles(TDocFiles& doc, TDoc& content, bool isPart);
