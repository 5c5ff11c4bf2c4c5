// The text round a drop cap.
#pragma once

#include "editing/DocEditing.h"
#include "editing/text/TextBlock.h"

// Makes an existing one as high as its lines are now.
void FitDropCap(TDocEditing& doc, int par);

// Letters join it. A picture or break can't: it gets a paragraph of its own, above. All paragraphs above look like the
// text behind the drop cap, where they would have its large letters.
void KeepDropCapBehind(TDocEditing& doc, int par, TTextBlock& block);

// The first line is selected without its drop cap, which is a letter of the first word all the same.
TFragment WithDropCap(TDocEditing& doc, TFragment range);
