#pragma once

#include <map>

#include "editing/DocEditing.h"

// Its only paragraph, which has no text.
TParList EmptyHeader(TDocModel& doc, const TField& header);

// The section gets headers and footers of its own that look like those it shows, whatever comes before it.
void KeepShownHeaders(TDocEditing& doc, TSection& section);

using TShownHeaders = std::map<const TSection*, TDocEditing::THeaderFooters>;
TShownHeaders GetShownHeaders(TDocEditing& doc);
// Sections have come behind others: they get headers and footers of their own where they would show those.
void KeepShownHeaders(TDocEditing& doc, const TShownHeaders& before);
