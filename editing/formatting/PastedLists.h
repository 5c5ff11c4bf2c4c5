// To which list do items belong that come from elsewhere, or to another place? To the one in which a reader would count
// them, in whatever order they came:
// 1. Those that say the same are of one row: "Décision 3" goes on behind "Décision 2", whichever list, style or level
//    gave it that number. But where entries have a "1.", and the examples below them, too, these are two lists: an item
//    belongs to the one that stands where it stood, or has its style.
// 2. A row runs on past what such numbers run past elsewhere in the text, and ends where they begin anew. They do so
//    where a number comes a second time, not where another list goes on with the next one. Minutes that begin anew with
//    each meeting say nothing of the chapters of a report around them: TextsBeside.h.
//    Where the text no longer shows what it does, it does as before chapters moved: FormerHabits.h. Behind a heading
//    of which nothing was seen, plain numbers begin anew, and those with words go on.
// 3. What stands below an item of its list, or below a decision, begins anew with that. "1.1" counts below the chapter
//    in which it stands, whichever list that has.
// 4. Where there is no row, one begins: with 1, though the decisions of that meeting began with 19. What comes in front
//    of a row is its first item, also when its own list goes on further down, and changes nothing of where that begins.
// 5. Whole texts keep the numbers that they have, and so do decisions that come with their chapter. Where these are the
// next ones of a row, they are of that row. Once chapters have mixed two texts, neither is whole: MixedTexts.h.
// 6. What comes together goes on together or not at all: the examples of a letter, a chapter's title and its parts.
// 7. Among headings of their style that have another number, headings take that first: NeighbourHeadings.h.
// What a text does with its numbers is read in ItemHabits.h.
#pragma once

#include <vector>

#include "editing/text/ParagraphMoves.h"

class TAutoList;
class TDocEditing;
struct TPastedLists;

struct TPlaceInList {
  TAutoList* List = nullptr;
  int Level = 0;
};

// Those that come in an action join the lists of their place when it ends: MergePastedLists.
void AddPastedLists(TDocEditing& doc, const TPastedLists& came);
void MergePastedLists(TDocEditing& doc);

// So do lists of items that were moved within the document, at once.
void MergeMovedLists(TDocEditing& doc, const std::vector<TPastedLists>& moved);

// Paragraphs have moved here: their items find their place as pasted ones do.
void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar);

// Others have moved past these, which may stand on the other side of a heading now. Items that moved count later.
void CountPassedItems(TDocEditing& doc, const TParBlock& passed, const TParBlock& moved);
