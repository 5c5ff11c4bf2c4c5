// Making and unmaking links: parts of an action. Following them: LinkHistory.h.
#pragma once

#include <string_view>

class TDocEditing;
class TField;

void InsertHyperlink(TDocEditing& doc, std::u16string_view code, std::u16string_view text);
void RemoveHyperlink(TDocEditing& doc, TField& link);
void CheckBrokenHyperlinks(TDocEditing& doc);  // offers to select those whose bookmarks are gone
