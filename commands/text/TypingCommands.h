// For commands that delete as a part of something else.
#pragma once

#include "editing/DocEditing.h"

class TDoc;

void DeleteSelection(TDoc& doc, TDeleteFlags how);
