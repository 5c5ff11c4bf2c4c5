// What a style gives, and how it takes over the look of text.
#pragma once

#include "foundation/managers/Styles.h"

class TDocEditing;

// The style comes to look like the caret or selection. It keeps what differs from its base, and goes on following it in
// the rest.
void SetStyleLook(TStyleList& styles, int index, TDocEditing& doc);

int32_t GetOutlineLevel(const TStyle& style);  // its own, or the one that it inherits
