// The room for pictures in the text, in twips.
#pragma once

#include <vector>

#include "platform/Types.h"

class TDocEditing;
class TSection;

SIZE GetPictureRoom(TDocEditing& doc, int par);  // that of its column or cell, between its indents

std::vector<int32_t> GetColumnWidths(const TSection& section);

// The columns of a section have been wider or narrower before. Pictures that had room there shrink, as those that are
// pasted, and those that filled their column grow with it, up to their full size.
void FitPictures(TDocEditing& doc, const TSection& section, const std::vector<int32_t>& before);
