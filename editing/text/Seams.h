// Where two texts meet that did not before. Words join the text there, and look like it. Paragraphs stay paragraphs:
// put behind the last word of another they stand below it, put before its first word above it, and neither changes its
// look.
#pragma once

#include "document/model/ParKinds.h"

// Pasted, dropped, inserted from a file. Whether the last of several has its mark makes no difference: nobody sees
// marks.
struct TComingText {
  bool IsSingle;  // one paragraph, or less
  bool HasMark;   // its end was selected, too
  TParKind Kind;  // of the first paragraph
};
struct TPlaceForText {
  bool HasTextBefore, HasTextBehind;  // in the same paragraph
  bool IsBehindBlank;                 // where somebody is writing on
};
bool AreWords(const TComingText& text, const TPlaceForText& place);

// Where a text goes, and those round it become one paragraph: whether that looks as the one behind did. An item whose
// text is deleted gives its number to text, but neither to a heading nor to a break.
bool LooksAsBehind(TParKind before, bool hasTextBefore, TParKind behind);
