// Sections that are pasted at the end of a text end it with their pages. The next chapter that comes there is no part
// of them: it goes on with the pages in front of them. The history knows which these are; without it, sheets that lie
// the other way tell.
#pragma once

class TDocEditing;
class TDocModel;
class TSection;

void RememberPagesInFront(TDocEditing& doc, const TSection& last, const TSection& front);
// For a chapter with no pages of its own that comes to the caret; null where it has those of the place.
const TSection* FindPagesInFront(TDocEditing& doc, TDocModel& chapter);
