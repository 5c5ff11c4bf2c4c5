// Which picture of a document is the cover of its e-book. The user's choice is kept in a bookmark; without one, a large
// picture at the very start is.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "formats/DocFiles.h"

std::optional<TDocPos> FindCover(TDocFiles& doc);
std::vector<TDocPos> ListAvailableCovers(TDocFiles& doc);  // the first large pictures, and the cover

// Each is one action.
void ChooseCover(TDocFiles& doc, std::optional<TDocPos> picture);
void InsertCover(TDocFiles& doc,
                 const std::u16string& pictureFile);  // as a new first paragraph; EAbort when it is none

// It gives its chapter a title, but is not shown.
bool IsStruckHeading(TDocFiles& doc, int par);
