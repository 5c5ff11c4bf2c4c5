// Bookmarks: named ranges, and the ways to them.
#pragma once

#include <string_view>

class TDocEditing;
class TField;

// False when there is none, or the caret can't go there. link: what led there.
bool GoToBookmark(TDocEditing& doc, std::u16string_view name, bool select, const TField* link = nullptr);
void GoToNextBookmark(TDocEditing& doc, bool forward);  // or the previous one; from the last to the first
