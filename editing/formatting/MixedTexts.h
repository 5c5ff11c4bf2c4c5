// A whole text that came into the document counts for itself as long as it stands there as one. Once chapters have
// moved between it and another text, neither is one any more: their headings go on with the row in front, unless
// something parts them from it, such as a title.
#pragma once

#include <map>
#include <vector>

#include "editing/formatting/ItemHabits.h"

// Numbered headings, each with the list that it has before it finds its place.
using TListsOfHeadings = std::map<int, const TAutoList*>;
TListsOfHeadings ListComingHeadings(const TDocEditing& doc, const TComers& comers);

// Texts that keep their numbers have found their place.
void RememberWholeTexts(TDocEditing& doc, const TListsOfHeadings& came, const TComers& comers);

// Chapters have found theirs: what is left of the texts that this has mixed, with the row in front of it.
std::vector<TComers> FindMixedTexts(const TDocEditing& doc, const TListsOfHeadings& moved);
