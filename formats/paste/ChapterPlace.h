// Which pages a chapter has that comes without any of its own, and where it then stands:
//   - those of the place: of the section in front of which it comes, unless only the one before lies as it does;
//   - a whole text with a header of its own keeps that beside a chapter that also has one, and becomes a section like
//     it, in front, behind or between two. All other text shows the header of the place;
//   - where each chapter is a section, it becomes one;
//   - a part of a chapter belongs to the one in front, and goes on with the text of that, not with its sheets;
//   - an empty section is a place that somebody has prepared: what comes fills it, and has its header and pages. Only a
//     file that lies the other way keeps its own where the section looks like the one in front.
#pragma once

#include <optional>

#include "formats/Document.h"

struct TPagesOrigin;

struct TModel {
  const TSection* Section = nullptr;  // null: the chapter is text like any other
  bool GoesOn = false;                // behind the text of that section
};
TModel FindModel(TDocFiles& doc, TDoc& content, const TPagesOrigin& origin);
// The caret stood at the end of the chapter in front: what becomes a section there is one like that, if it lies so.
void PreferPagesInFront(TDocFiles& doc, const TDoc& content, int place, TModel& model);
// The only section with pages like those that the chapter had, if it comes from this text. Else it is at home in its
// model.
const TSection& FindHome(TDocFiles& doc, const TDoc& content, const TSection& model);

// Chapters have different headers here, or footers; that of the only one so far may name it.
bool HasHeadersOfItsOwn(TDocFiles& doc, const TSection& chapter);

// The caret stands in an empty section that begins a page. An empty line behind the text of a section is none.
bool IsInEmptySection(TDocFiles& doc);
// Of the lines of that section, the caret stands on the only one left. Not where a picture, say, belongs to one.
bool LeaveOneLine(TDocFiles& doc);

// Where the next section begins, if the caret is behind the last text of one, perhaps on a line made for what comes.
std::optional<int> FindNextSection(TDocFiles& doc);
// A chapter like that with which the next section begins, or a part of one, comes in front of it. An empty line that
// was made for it goes. Whether it did so.
bool LeaveSectionBefore(TDocFiles& doc, TDoc& content);
// Whole sections come behind one. The empty line at its end was made for them, and goes.
void LeaveLineAtEnd(TDocFiles& doc);
// The caret goes on a line of its own there. The empty one below a table goes on parting that from what follows, unless
// it only stands there because the table came to the end of the section.
void PlaceCaretAtEnd(TDocFiles& doc, const TSection& section);
// Text with a sheet behind it comes to the end of a section: nothing of that is left behind the sheet.
void GoOnAtEnd(TDocFiles& doc);

// The longest of the sections in which a chapter goes on on its pages: its title may stand above columns.
const TSection& FindMainPart(const TDocFiles& doc, const TSection& chapter);

// A whole chapter with a header of its own takes the place of another that had one, or any chapter that of one with its
// title above columns: its sections go, too. Says how that began.
std::optional<TBreakKind> RemoveReplacedChapter(TDocFiles& doc, TDoc& content);
