// For commands that lead to a place, or select fields.
#pragma once

#include "document/model/Fragments.h"
#include "foundation/containers/List.h"

class TDoc;
class TField;

void GoTo(TDoc& doc, const TDocPos& pos);  // the caret, and the middle of the window

TCompoundFragment RangesOfFields(TDoc& doc, const TList<TField*>& fields);
void SelectFieldList(TDoc& doc, const TList<TField*>& fields);  // and brings them into view
