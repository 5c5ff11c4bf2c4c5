// How the columns of a table share its width when the page says nothing: by what they hold, as in a browser.
#pragma once

#include <vector>

#include "document/model/Par.h"

namespace html {

struct TTextWidth {
  int32_t Word = 0, Line = 0;  // of the longest word, and of the longest line when none wraps; twips
};
TTextWidth MeasureText(const TPar& par);

// Columns that hold about the same get the same, and no word breaks where there is room. The widths may come to more
// than the given one, never to less.
std::vector<int32_t> ShareWidth(std::vector<TTextWidth> columns, int32_t width);

}  // namespace html
