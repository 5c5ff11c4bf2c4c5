// Fields that name a style or a bookmark follow it to its new name.
#pragma once

#include <set>
#include <string>

class TDocEditing;
class TField;
class TStyleList;
struct TStyleChange;

void RenameStylesInFields(TDocEditing& doc, const TStyleList& old, const TStyleChange& change);
void RenameBookmarkInFields(TDocEditing& doc, const std::u16string& old, const std::u16string& name);  // but not links
// A table of contents, an index or one of its entries is about all text in the bookmark. Others only lead to it.
bool IsRangeOfField(TDocEditing& doc, const std::u16string& bookmark);

std::u16string GetTargetName(const TField& field);  // the bookmark that a field, a link or a picture names; or nothing
std::u16string CodeWithTarget(const TField& field, const std::u16string& name);  // of one that names any

// All that the fields and links of a document lead to, in small letters.
std::set<std::u16string> CollectBookmarksInFields(TDocEditing& doc);
