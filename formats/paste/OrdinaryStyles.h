// Some programs write ordinary text in the style Normal, others in Body Text, and its items in the same or in List
// Paragraph. What comes in takes the styles that these have in the document.
#pragma once

#include <optional>

#include "formats/Document.h"

bool IsOfOrdinaryText(const TStyle& style);
bool HasBodyText(const TDocFiles& doc);

// choseNormal: text in Normal stood beside some in Body Text where it comes from, and stays what it is. Where nobody
// knows, it does so if the document has both. isCollected: in the clip notes, which hold texts of many documents.
void TakeOrdinaryStyles(TDocFiles& doc, TDoc& content, std::optional<bool> choseNormal, bool isCollected);
