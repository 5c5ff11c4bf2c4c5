// What a style gives, and how it takes over the look of text.
#pragma once

#include "foundation/managers/Styles.h"

// The style keeps what differs from its base, and goes on following it in the rest.
void SetStyleLook(TStyleList& styles, int index, const TCharFormat& chars, const TParFormat& pars);

int32_t GetOutlineLevel(const TStyle& style);  // its own, or the one that it inherits
