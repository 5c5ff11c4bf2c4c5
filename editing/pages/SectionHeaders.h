#pragma once

#include "editing/DocEditing.h"

// Its only paragraph, which has no text.
TParList EmptyHeader(TDocModel& doc, const TField& header);

// The section gets headers and footers of its own that look like those it shows, whatever comes before it.
void KeepShownHeaders(TDocEditing& doc, TSection& section);
