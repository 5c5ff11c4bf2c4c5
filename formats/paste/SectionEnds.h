// The breaks with which sections end, in text that comes and where it comes: they are made, stay, or come back.
#pragma once

#include "formats/paste/FilePages.h"

// The text ends with a break, and nothing behind it.
void EndWithBreak(TDoc& content, TBreakKind kind);
// Perhaps with an empty paragraph behind it, which has no mark.
bool EndsWithBreak(const TDoc& content);
bool HasEmptyEnd(const TDoc& content);

void DeleteSelection(TDocFiles& doc);
// The last text of a section is selected, but not its end. Null: there is none.
const TSection* FindEndThatStays(TDocFiles& doc);

// What was cut a moment ago, or is selected, held the end of the section that begins in front of it, and the content
// brings it back: the sections are as before.
bool BringsSectionEndBack(TDocFiles& doc, TDoc& content);
TPagesAround TakeSectionEndBack(TDocFiles& doc, TDoc& content);
