// What bookmarks may be called, and the dialogs that name and choose one.
#pragma once

#include <string>

class TDoc;
class TField;

// Both tell the user what is wrong with a name, and ask before that of another bookmark is taken.
bool AskBookmarkName(TDoc& doc, std::u16string& name);
bool AskNewBookmarkName(TDoc& doc, const TField& bookmark, std::u16string& name);

bool ShowBookmarkChooser(TDoc& doc, std::u16string& name);  // one that exists
void ShowBookmarks(TDoc& doc);                              // a list that pops up; choosing one goes there
