#pragma once

#include <functional>
#include <map>

#include "editing/DocEditing.h"

// Its only paragraph, which has no text. It looks like the document's style for headers, or for footers.
TParList EmptyHeader(TDocModel& doc, const TField& header, size_t slot);

// Other headers and footers will come before the section, in these slots: it gets some of its own there, which look
// like those it shows. The others it goes on inheriting.
void KeepShownHeaders(TDocEditing& doc, TSection& section, const std::function<bool(size_t)>& comes);

using TShownHeaders = std::map<const TSection*, TDocEditing::THeaderFooters>;
TShownHeaders GetShownHeaders(TDocEditing& doc);
// Sections have come behind others: they get headers and footers of their own where they would show those.
void KeepShownHeaders(TDocEditing& doc, const TShownHeaders& before);
