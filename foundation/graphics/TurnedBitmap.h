// Pictures that are turned and mirrored. There are eight ways, numbered as cameras note them: 1 leaves a picture as it
// is.
#pragma once

#include <memory>

class TBitmap;

// What has to be done with a picture that is first mirrored, left to right or upside down, and then turned clockwise.
constexpr int OrientationOf(bool leftToRight, bool upsideDown, int quarterTurns) {
  constexpr int plain[] = {1, 6, 3, 8}, mirrored[] = {2, 7, 4, 5};
  return (leftToRight != upsideDown ? mirrored : plain)[(quarterTurns + (upsideDown ? 2 : 0)) & 3];
}
constexpr bool SwapsSides(int orientation) { return orientation >= 5; }

std::unique_ptr<TBitmap> TurnedBitmap(const TBitmap& bitmap, int orientation);  // with 24 bits
