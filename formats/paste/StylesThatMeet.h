// Text comes into a document that has styles of the same names: which of the two say how it looks.
#pragma once

#include <functional>
#include <string>

#include "formats/Document.h"

using TChosenStyles = std::function<bool(const TStyle&)>;

// In a document that is empty still, those that look as its template says: nobody has chosen them for this text. Of
// several that become one, also those without any text yet.
TChosenStyles FindOpenStyles(TDocFiles& doc, bool oneOfSeveral);

// Where paragraphs begin new pages as their styles say, those styles hold as they are here. One whose text isn't seen
// to go on with a page here takes no page break away.
void FollowPageBreaks(const TDocFiles& doc, TDoc& content);
void StayOnPage(TDoc& content);  // a heading that is put into a cell begins none

// Font and size in which ordinary text is seen where none looks as its style says: somebody has formatted all of it by
// hand. Else nothing. isText: also a single line is known to be some, and no title.
TCharFormat FindLettersByHand(const TDocFiles& doc, bool isText = false);
bool HasLettersByHand(const TDocFiles& doc, const TCompoundFragment& ranges);
// Such letters, which count as those of the styles from now on. Headings keep theirs.
void SayLetters(TStyleList& styles, const TCharFormat& letters);

// The text of a note is ordinary text elsewhere, and in the notes of a document that has no style for them.
void LeaveNote(const TDocFiles& doc, TDoc& content, bool inNote);

// What comes in looks as text of its styles is seen in the document, but for what was formatted by hand. ordinary: a
// style whose text becomes Normal. place: the paragraph there, if that is a cell, a note or a header.
void FollowStyles(TDocFiles& doc, TDoc& content, bool oneOfSeveral, const TPar* place, const std::u16string& ordinary);

// The first text of an empty document says how its styles look and count, with the levels that it doesn't use itself.
// It says so of ordinary text, too, unless all of its own was formatted by hand: for all that comes in behind it.
void TakeLooks(TDocFiles& doc, const TDoc& content, bool oneOfSeveral);

// The ordinary text of a prepared item or for a note, and what its other styles take from that, is written as the text
// at its place.
void TakeLettersOfPlace(TDoc& content, const TCharFormat& place);

// Text from a document that doesn't hyphenate says nothing about it. It takes what the styles say here; said otherwise,
// it would be hyphenated by programs that look at paragraphs only.
void KeepWordsWhole(const TStyleList& styles, TDoc& content, bool always);
