// Lengths on the screen: between twips and pixels, and sizes of dialogs, which are designed for an interface font 13
// pixels high.
#pragma once

#include "foundation/graphics/Graphics.h"

int PixelsToTwips(int pixels, int dpi = ScreenPixelsPerInch);
int TwipsToPixels(int twips, int dpi = ScreenPixelsPerInch);
int TwipsToPixelsZoom(int twips, int percent);
// Negative: what a font description takes.
int HalfPointsToFontHeight(int halfPoints, int dpi = ScreenPixelsPerInch);

int GetInterfaceFontUnit();  // height of the interface's font in pixels, 13 at the standard size
int ScaleDialogUnit(int value);
inline int DefaultRowHeight() { return ScaleDialogUnit(18); }  // of a list
inline int ScaledUnit17() { return ScaleDialogUnit(17); }      // a check box with the space before its text
int ScalePercent(int value, int percent);
