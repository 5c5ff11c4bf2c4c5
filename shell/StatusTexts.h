// What the panels of the status bar say about a document (StatusBar.h).
#pragma once

#include <string>

class TDoc;
struct TDocStats;

std::string GetStatusText(TDoc& doc, int panel, const TDocStats& counts);  // empty: nothing to say
std::string GetStatusHint(const TDoc& doc, int panel);
bool HasStateIcon(const TDoc& doc, int icon);  // in the order of StateIcons
