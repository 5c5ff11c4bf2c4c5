// What the left button does in a document, chosen by command for the whole program.
#pragma once

#include <cstdint>

enum TMouseTool : uint8_t { mtNone, mtHand, mtFormatPainter, mtMagnifier, mtHighlighter, mtFontColor, mtFormatPick };

TMouseTool GetMouseTool();
void SetMouseTool(TMouseTool tool);
// The tools that change the text that is dragged over.
inline bool IsPaintingTool(TMouseTool tool) {
  return tool == mtFormatPainter || tool == mtHighlighter || tool == mtFontColor;
}
