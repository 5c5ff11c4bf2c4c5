// The room for pictures in the text, in twips.
#pragma once

#include "platform/Types.h"

class TDocEditing;
class TSection;

SIZE GetPictureRoom(TDocEditing& doc, int par);  // that of its column or cell, between its indents

// The text of a section has become narrower: pictures that had room there shrink, as those that are pasted.
void FitPictures(TDocEditing& doc, const TSection& section, int32_t widthBefore);
