// From word to word, as the caret goes: through what shows of its story.
#pragma once

#include "document/view/DocView.h"

TDocPos GetPrevWordStart(TDocView& doc, const TDocPos& pos);
TDocPos GetNextWordStart(TDocView& doc, const TDocPos& pos);
