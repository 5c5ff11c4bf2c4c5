// The picture of the caret: a bar as high as the letters, slanted among italics, if wanted with a ball at each end. The
// window draws it by inverting what lies under it, so white stands for "the opposite".
#pragma once

#include "foundation/graphics/Bitmap.h"

struct TCaretOptions;

struct TCaretShape {
  int Width = 1, Height = 1;
  int XOffset = 0;     // how far the picture begins left of the insertion point
  int BallOffset = 0;  // how far the bar begins below the picture's top
};

struct TCaretFont {
  int Height = 0, Descent = 0;  // pixels
  bool Italic = false;
};

enum TCaretLook { clOvertype = 1, clHighlighted = 2 };  // the latter for a moment after a jump

// The picture is only drawn when there is a bitmap to take it.
TCaretShape DrawCaret(const TCaretOptions& options, const TCaretFont& font, int look, TBitmap* picture);
