// Word processors that run in the browser write each item of a list as a list of its own, one beside the other, with
// its level and a bullet or number that they draw themselves.
#pragma once

#include "formats/interchange/html/Tree.h"

namespace html {

void JoinSplitLists(TNode& root);

}  // namespace html
