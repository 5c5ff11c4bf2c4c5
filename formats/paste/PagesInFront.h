// Sections that are pasted at the end of a text end it with their pages, as annexes. The next chapter that comes there
// is no part of them: it goes on with the pages in front of them. So it does behind a sheet that lies the other way.
#pragma once

class TDocEditing;
class TDocModel;
class TSection;

// For a chapter with no pages of its own that comes to the caret; null where it has those of the place.
const TSection* FindPagesInFront(TDocEditing& doc, TDocModel& chapter);
