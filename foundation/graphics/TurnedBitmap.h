// Pictures that are turned and mirrored. There are eight ways, numbered as cameras note them: 1 leaves a picture as it
// is.
#pragma once

#include <memory>

class TBitmap;

// What has to be done with a picture that is first mirrored, left to right, and then turned clockwise.
constexpr int OrientationOf(bool mirrored, int quarterTurns) {
  constexpr int plain[] = {1, 6, 3, 8}, mirror[] = {2, 7, 4, 5};
  return (mirrored ? mirror : plain)[quarterTurns & 3];
}
constexpr bool SwapsSides(int orientation) { return orientation >= 5; }

std::unique_ptr<TBitmap> TurnedBitmap(const TBitmap& bitmap, int orientation);  // with 24 bits
