// Paragraphs go to another place, and all text keeps its pages: theirs, and that which stays.
#pragma once

#include <cstdint>

#include "editing/text/ParagraphMoves.h"

// What becomes of text in front of a paragraph with which a section may begin.
enum class TMeeting : uint8_t {
  Text,      // it begins that section
  EndsPart,  // it ends the part of the text in front, as the last section of a chapter does: the break comes behind it
  Title,     // it stands above the parts that begin that section, on their pages
  OwnSection,  // it becomes a section like that one, which goes on beginning as it did
};

// In front of another paragraph. The caret goes to their beginning.
void MoveKeepingPages(TDocEditing& doc, TParBlock pars, int before, TMeeting meeting = TMeeting::Text);

// Text can adapt to other margins and columns, but a wide table needs its wide page.
bool SharePaper(TDocEditing& doc, int par, int other);
