// The format painter gives the selection what it carries: a style, or formats of characters (TypingTool), of paragraphs
// (ParFormatClipboard) and of the cells of a table.
#pragma once

class TDocEditing;

void LoadPainterCells(TDocEditing& doc);  // the selected ones; none when the selection is not made of cells
void DropPainterCells();
void ApplyFormatPainter(TDocEditing& doc, int style = -1);  // within an action; with a style, nothing else
