// What a style gives, and how it takes over the look of text.
#pragma once

#include "document/model/Fragments.h"
#include "foundation/managers/Styles.h"

class TDocEditing;

// The style comes to look like the caret or selection. It keeps what differs from its base, and goes on following it in
// the rest.
void SetStyleLook(TStyleList& styles, int index, TDocEditing& doc);

// The paragraphs change over to the style as if theirs had become that one: what they have by hand stays, also where
// all of their text has it.
void ExchangeStyle(TDocEditing& doc, const TFragment& range, int index);

// The same for its text alone, of a paragraph that is about to get the style.
void LetTextFollow(TDocEditing& doc, int par, int style);

int32_t GetOutlineLevel(const TStyle& style);  // its own, or the one that it inherits
