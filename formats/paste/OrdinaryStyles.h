// Some programs write ordinary text in the style Normal, others in Body Text. What comes in takes that of the document.
// Items that have the style of the text, and stand close to each other, do so here in List Paragraph, if need be.
#pragma once

#include <optional>
#include <string>

#include "formats/Document.h"

bool IsOfOrdinaryText(const TStyle& style);
bool HasBodyText(const TDocFiles& doc);

// choseNormal: text in Normal stood beside some in Body Text where it comes from, and stays what it is. Where nobody
// knows, it does so if the document has both. isCollected: in the clip notes, which hold texts of many documents.
// Answers the style whose text is to become Normal, if there is one: see FollowStyles.
std::u16string TakeOrdinaryStyles(TDocFiles& doc, TDoc& content, std::optional<bool> choseNormal, bool isCollected);
