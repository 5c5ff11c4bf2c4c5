// Pictures of the kinds that the program doesn't read itself: WebP, AVIF, TIFF, SVG and what else the system knows.
#pragma once

#include <string>
#include <string_view>

struct TImportedPicture {
  std::string Png;            // with the density that the bytes state; empty when they are no picture
  int Width = 0, Height = 0;  // as it is meant to be shown; a drawing has more pixels, so that it prints sharply
};

// Any thread may call it.
TImportedPicture ImportPicture(std::string_view bytes);
