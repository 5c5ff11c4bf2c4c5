// Borders of several lines. A border's width is that of each line, as Word has it; other formats name the whole.
#pragma once

#include "document/model/Borders.h"

// Its lines and the gaps between them, all equally wide. A wave needs as much as two lines.
int BorderParts(const TBorder& border);
inline int32_t BorderThickness(const TBorder& border) { return border.Width * BorderParts(border); }
inline void SetBorderThickness(TBorder& border, int32_t thickness) { border.Width = thickness / BorderParts(border); }
