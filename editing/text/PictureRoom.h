// The room for pictures in the text, in twips.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "platform/Types.h"

class TDocEditing;
class TSection;
class TShape;
class TShapeProps;

int32_t GetLineRoom(TDocEditing& doc, int par);  // the width of its column or cell
SIZE GetPictureRoom(TDocEditing& doc, int par);  // between its indents

// Pictures of some paragraphs, and the widths of the columns among which they stand.
using TPictureColumns = std::vector<std::pair<TShape*, std::vector<int32_t>>>;
TPictureColumns GetPictureColumns(TDocEditing& doc, int first, int last);
TPictureColumns GetPictureColumns(TDocEditing& doc, const TSection& section);

// Their columns were wider or narrower before, or they have come from others. Pictures that had room there shrink, as
// those that are pasted, and those that filled their column grow with it, up to the size that they had before they were
// shrunk. Those that float stay at their side of the text.
void FitPictures(TDocEditing& doc, const TPictureColumns& before);

// Pictures of a table, and the widths of the room that each had in its cell; or those of other paragraphs, between
// their indents. They shrink and grow with this room in the same way.
using TPictureRooms = std::vector<std::pair<TShape*, int32_t>>;
TPictureRooms GetPictureRooms(TDocEditing& doc, int par);
TPictureRooms GetPictureRooms(TDocEditing& doc, const std::set<int>& pars);
void FitPictures(TDocEditing& doc, const TPictureRooms& before);

// Those that are larger than the room where they stand now shrink into it; the others keep their scale.
void ShrinkPictures(TDocEditing& doc, const std::vector<TShape*>& pictures);

// One that is about to be inserted: it grows later, as those that were shrunk in the text.
void FitNewPicture(TShape& shape, SIZE room);
// The same for one that a reader has made smaller than it was before.
void RememberSize(TShapeProps& props, const TShapeProps& before);
