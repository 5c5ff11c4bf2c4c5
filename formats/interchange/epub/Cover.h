// Which picture of a document is the cover of its e-book. The user's choice is kept in a bookmark; without one, a large
// picture at the very start is.
#pragma once

#include <string>
#include <vector>

#include "formats/DocFiles.h"

TShape* FindCover(TDocFiles& doc);                         // null when there is none
std::vector<TShape*> ListAvailableCovers(TDocFiles& doc);  // the first large pictures, and the cover

// Each is one action.
void ChooseCover(TDocFiles& doc, const TShape* picture);  // null: none
void InsertCover(TDocFiles& doc,
                 const std::u16string& pictureFile);  // as a new first paragraph; EAbort when it is none

// It gives its chapter a title, but is not shown.
bool IsStruckHeading(TDocFiles& doc, int par);
