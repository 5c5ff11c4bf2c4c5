// What stands in a group of drawings says where in units of the group's own.
#pragma once

#include "platform/Types.h"

// units, place: the whole group in its own units, and in those that are wanted. In one without units a member fills it.
RECT PlaceInGroup(const RECT& member, const RECT& units, const RECT& place);
