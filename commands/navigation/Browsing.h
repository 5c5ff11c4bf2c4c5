// From one object of a kind to the next: pages, headings, pictures ... and straight to a page, a section or a line.
#pragma once

#include <functional>

class TDoc;

// LastChoices.NavObjType
enum TBrowseKind : int {
  brSearch,
  brPicture,
  brHeading,
  brSection,
  brPage,
  brField,
  brHyperlink,
  brBookmark,
  brFootnote,
  brEndnote,
  brTable,
  BrowseKindCount
};

// Behind the last one the caret stays. extend: the selection grows to the page.
void BrowseObject(TDoc& doc, TBrowseKind kind, bool forward, bool extend = false);
extern std::function<void(bool forward)> BrowseSearch;  // the find dialog's

// Numbers count from 0. One that doesn't exist stands for the nearest end; the answer is the one that was reached.
int GoToPage(TDoc& doc, int page, bool extend = false);
int GoToSection(TDoc& doc, int section);
int GoToLine(TDoc& doc, int line);  // of the main text
int GetCaretSection(TDoc& doc);
int GetCaretLine(TDoc& doc);
