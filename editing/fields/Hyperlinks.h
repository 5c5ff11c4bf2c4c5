// Making and unmaking links: parts of an action. Following them: LinkHistory.h.
#pragma once

#include <set>
#include <string_view>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;
class TField;

void InsertHyperlink(TDocEditing& doc, std::u16string_view code, std::u16string_view text);
// Files know no fields that overlap. What reaches into one is parted at its edge: each part can be a link.
std::vector<TFragment> PartAtFields(TDocEditing& doc, const TFragment& range);
// A link over paragraphs that part becomes several: it would reach over what comes between them, and into other links.
// heads: the first paragraph of each part.
void PartLink(TDocEditing& doc, TField& link, const std::set<int>& heads);
void RemoveHyperlink(TDocEditing& doc, TField& link);
void CheckBrokenHyperlinks(TDocEditing& doc);  // offers to select those whose bookmarks are gone
