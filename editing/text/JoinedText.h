// Numbers, names and addresses that an edit goes on with: no space comes into them.
#pragma once

#include "editing/DocEditing.h"

// More flags for an insertion with ifAdjustSpaces: where the text that it replaces had a space, and that a number
// beside it is another one.
constexpr TInsertFlag ifSpaceBefore = TInsertFlag{0x100}, ifSpaceBehind = TInsertFlag{0x200},
                      ifNumbersApart = TInsertFlag{0x400};
// Or where it touched a sign, as "mot" in "mot(s)": so does what comes in its place.
constexpr TInsertFlag ifTouchesBefore = TInsertFlag{0x800}, ifTouchesBehind = TInsertFlag{0x1000};

// The first two, for a range that begins or ends with a blank or a paragraph's end.
TInsertFlags FindSpacesAtEnds(const TDocModel& doc, const TFragment& range);

TInsertFlags FindTouchedEnds(const TDocModel& doc, const TFragment& range);
// For a range that is about to be deleted: the next thing that comes to its place may be the same text.
void RememberTouchedEnds(TDocEditing& doc, const TFragment& range);
TInsertFlags FindTouchedEndsOfCut(const TDocEditing& doc);  // of what the last step deleted at the caret

// Whether what stands on the two sides of a place belongs together.
bool IsJoined(const TDocModel& doc, const TDocPos& pos, TInsertFlags flags = {});

// Whether the text of the range, which was put there, goes on with a web or e-mail address that stands in front of it.
bool GoesOnWithAddress(const TDocModel& doc, const TFragment& range);
