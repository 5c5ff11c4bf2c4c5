// What stands in a group of drawings says where in units of the group's own.
#pragma once

#include "platform/Types.h"

class TShapeProps;
struct TPageSetup;

// units, place: the whole group in its own units, and in those that are wanted. In one without units a member fills it.
RECT PlaceInGroup(const RECT& member, const RECT& units, const RECT& place);

// A group that is aligned, in the middle of the page for example, takes along what stands in it, which would otherwise
// be aligned for itself, one over the other. group: the place of the group, from the same corner as that of its member;
// textWidth: of its column or cell.
void AlignWithGroup(TShapeProps& member, const RECT& group, const TPageSetup& page, int32_t textWidth);
