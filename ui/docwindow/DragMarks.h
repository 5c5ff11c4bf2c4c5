// What a drag shows over the text. Pixels are inverted: drawn twice the marks vanish, and nothing is painted anew.
#pragma once

#include <vector>

#include "platform/Types.h"

// All places are on the document's surface.
struct TDragMarks {
  struct TGuide {  // dotted, across the whole view
    bool Vertical;
    int At;
    bool Sparse = false;
  };
  std::vector<RECT> Frames;
  std::vector<TGuide> Lines;
  RECT Caret{};  // where text would be dropped

  bool IsEmpty() const { return Frames.empty() && Lines.empty() && Caret.left == Caret.right; }
  void Invert(HDC dc, const RECT& view, POINT origin) const;  // origin: of the surface in the window
};
