// What the left button does in a document, chosen by command for the whole program.
#pragma once

#include "foundation/settings/Options.h"

class TDoc;

TMouseTool GetMouseTool();
void SetMouseTool(TMouseTool tool);
// Print preview has a tool of its own. Takes up the one that belongs to the mode of the active document, if any.
void ApplyDocViewControls(const TDoc* doc);
// The tools that change the text that is dragged over.
inline bool IsPaintingTool(TMouseTool tool) {
  return tool == mtFormatPainter || tool == mtHighlighter || tool == mtFontColor;
}
