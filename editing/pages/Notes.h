// The texts of footnotes and endnotes.
#pragma once

#include "document/model/Positions.h"

class TDocView;

// The text of a note without the number in front of it, which stays with the note. A range of nothing else is as it
// was.
TFragment LeaveNoteMark(TDocView& doc, const TFragment& range);
