// The room for a picture in a paragraph, in twips: that of its column or cell, between its indents.
#pragma once

#include "platform/Types.h"

class TDocEditing;

SIZE GetPictureRoom(TDocEditing& doc, int par);
