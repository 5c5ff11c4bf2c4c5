// From word to word, as the caret goes: through what shows of its story.
#pragma once

#include <string_view>

#include "document/view/DocView.h"

TDocPos GetPrevWordStart(TDocView& doc, const TDocPos& pos);
TDocPos GetNextWordStart(TDocView& doc, const TDocPos& pos);

// Whether a sign stands within a number: "12,8", "1'500", "1 250", "12.03.2026".
bool IsWithinNumber(std::u16string_view text, int32_t at);
