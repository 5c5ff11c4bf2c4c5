// The lines of which a border is drawn, of paragraphs and cells alike.
#pragma once

#include <array>

#include "document/layout/DocLayout.h"
#include "document/model/Borders.h"

// Counted from outside, with the gaps between them. Pixels from the border's outer edge.
struct TBorderLines {
  std::array<int, 5> Parts{};
  int Count = 0;  // of the lines
  int Outer(int i) const;
  int Inner(int i) const { return Outer(i) + Parts[2 * static_cast<size_t>(i)]; }
  int Thickness() const { return Count > 0 ? Inner(Count - 1) : 0; }
};
TBorderLines MeasureBorder(const TDocLayout& doc, const TBorder& border);

bool HasPattern(int32_t style);  // is more than a filled line
