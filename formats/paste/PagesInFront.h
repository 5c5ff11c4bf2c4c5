// A chapter without pages of its own that comes to the end of the text goes on with that, and not with what only stands
// behind it there:
//   - annexes: sections that were pasted at its end, with their pages (TSection::IsAnnex), unless the chapter is from
//   one;
//   - a sheet that lies the other way than the chapter.
// It has the last pages in front of them that lie as it does. Where these show a header for each chapter, none is that
// of the text, and the chapter stays with the annexes.
#pragma once

class TDocEditing;
class TDocModel;
class TSection;

// Null where it has the pages of the place.
const TSection* FindPagesInFront(TDocEditing& doc, TDocModel& chapter);
