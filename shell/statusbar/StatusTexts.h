// What the panels of the status bar say about a document (StatusBar.h).
#pragma once

#include <string>
#include <vector>

class TDoc;
class TTextCounter;

std::string GetStatusText(TDoc& doc, int panel, const TTextCounter& counter);  // empty: nothing to say
std::string GetStatusHint(TDoc& doc, int panel, const TTextCounter& counter);
std::vector<int> ListStateIcons(const TDoc& doc);  // numbers in StateIcons
bool OffersBookmarks(TDoc& doc);
int GetSpellingGlyph(TDoc& doc);
