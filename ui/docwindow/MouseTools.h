// What the left button does in a document, chosen by command for the whole program.
#pragma once

#include <cstdint>

class TDoc;
enum TMouseTool : uint8_t;  // ViewOptions.h

TMouseTool GetMouseTool();
void SetMouseTool(TMouseTool tool);
// Print preview has a tool of its own. Takes up the one that belongs to the mode of the active document, if any.
void ApplyDocViewControls(const TDoc* doc);
// The tools that change the text that is dragged over.
bool IsPaintingTool(TMouseTool tool);
