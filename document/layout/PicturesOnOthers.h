// Pictures that lie on others, as an arrow does on a screenshot.
#pragma once

#include <vector>

#include "platform/Types.h"

class TDocLayout;
class TShape;

// On its page, also of one that stands in the text. The layout has to be complete.
RECT GetPictureRect(TShape& picture);

struct TPictureOnAnother {
  TShape *Picture, *Below;
};

// In front of the text or behind it, but not in headers and footers; each with the one that it covers most. The lowest
// first. Those that have not been laid out are not found.
std::vector<TPictureOnAnother> FindPicturesOnOthers(TDocLayout& doc);
