// Where two texts meet that did not before. Words, and what else is less than a paragraph, join the text there, and
// look like it. Paragraphs stay paragraphs: put behind the last word of another they stand below it, put before its
// first word above it, and neither changes its look.
#pragma once

#include "document/model/ParKinds.h"
#include "editing/text/TextBlock.h"

// Pasted, dropped, inserted from a file. Whether the last of several has its mark makes no difference: nobody sees
// marks.
struct TComingText {
  bool IsSingle;                                 // one paragraph, or less
  bool HasMark;                                  // its end was selected, too
  bool IsFromElsewhere;                          // other programs end a few words with a mark, too
  TParKind Kind;                                 // of the first paragraph
  bool FirstIsPart = false, LastIsPart = false;  // the rest of it stayed where it was
  bool BeginsWithTable = false;                  // not rows alone, which go on with the table above them
  bool IsMark = false;                           // with no text: one break, wherever it comes
  bool EndsWithEmptyLine = false;                // which parts it from what comes behind it
};
struct TPlaceForText {
  bool HasTextBefore, HasTextBehind;  // in the same paragraph
  bool IsBehindBlank;                 // where somebody is writing on
  bool WasText;                       // which goes for what comes
  bool WasInSeveral = false;          // that text began in one paragraph and ended in another
};
bool AreWords(const TComingText& text, const TPlaceForText& place);

// What is but a part of a paragraph is words, too, where it meets other words.
struct TJoinedEnds {
  bool Before, Behind;
};
TJoinedEnds FindJoinedEnds(const TComingText& text, const TPlaceForText& place);

// Makes paragraphs of a block, the last one with this format. That may end with the mark that is there, and does if the
// answer is true: a table or a section has an end of its own.
bool FitBlock(TTextBlock& block, const TParFormat& last, bool takesMark);

// Where a text goes, and those round it become one paragraph: whether that looks as the one behind did. An item whose
// text is deleted gives its number to text, but neither to a heading nor to a break.
bool LooksAsBehind(TParKind before, bool hasTextBefore, TParKind behind);

// Which of the lines that are replaced a new one looks like: the last like the last, which may have the space behind
// them all. What stands behind the new ones goes on with what stood behind the others.
int FindReplacedLine(int line, int lines, int replaced);
