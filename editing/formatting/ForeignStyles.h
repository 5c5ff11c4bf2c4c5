// Styles that come from another document.
#pragma once

#include "foundation/managers/Styles.h"

class TDocModel;

// A copy that can become the document's, or be imported into it: its styles have lists of that document in place of
// their own, which end with the document that they come from.
TStyleList WithOwnLists(TDocModel& doc, const TStyleList& foreign);

// Of a document that will be gone, and its lists with it.
TStyleList WithoutLists(TStyleList foreign);
