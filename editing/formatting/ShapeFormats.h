// Preparing the properties that FormatShape is given, and moving anchors.
#pragma once

#include "document/model/Fragments.h"
#include "document/model/Shapes.h"
#include "foundation/containers/List.h"

class TDocEditing;

// Sets all that follows from it, too: a shape that leaves the text or returns to it keeps its place and size, and text
// that is to hug it gets its outline. behind: of the text, when that doesn't flow round it.
void SetWrapKind(TShape& shape, TShapeProps& props, TWrapKind kind, bool behind = false);

// The shape stays where it is, but is placed by something else from now on. origin: spPosRelH or spPosRelV.
void SetPlacedBy(TShape& shape, TShapeProps& props, TShapeProp origin, int32_t value);

// What every horizontal rule has.
void InitHorizRuleProps(TShapeProps& props);

// The places of the shapes, which count from their anchors, are not changed.
void MoveShapeAnchors(TDocEditing& doc, const TList<TShape*>& shapes, const TDocPos& anchor);
