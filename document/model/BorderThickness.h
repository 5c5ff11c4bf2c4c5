// Borders of several lines. A border's width is that of a line, as Word has it; other formats name the whole.
#pragma once

#include <array>

#include "document/model/Borders.h"

// The widths of its lines and of the gaps between them, in turn, from outside. A wave counts as one line.
struct TBorderParts {
  std::array<int32_t, 5> Widths{};
  int Count = 0;
};
TBorderParts GetBorderParts(const TBorder& border);

int32_t BorderThickness(const TBorder& border);
// Not for thin and thick lines together: some of these have widths of their own.
void SetBorderThickness(TBorder& border, int32_t thickness);
