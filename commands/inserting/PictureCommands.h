// The selected pictures and horizontal rules, for all commands and menus that are about them.
#pragma once

#include "commands/CommandTable.h"
#include "foundation/containers/List.h"

class TDoc;
class TShape;

TList<TShape*> GetSelectedPictures(TDoc& doc);
TList<TShape*> GetSelectedRules(TDoc& doc);

// These and nothing else: those in the text as characters, floating ones as objects. With none, nothing happens.
void SelectShapes(TDoc& doc, const TList<TShape*>& shapes);
void DeleteShapes(TDoc& doc, const TList<TShape*>& shapes);

TDisabledReason NeedsPictures(const TCommandCall& call);  // at least one is selected
