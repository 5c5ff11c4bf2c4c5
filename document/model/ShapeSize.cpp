/*
 * Splits each shown length into a natural length and a whole percentage whose rounded product is
 * exactly that length.
 */
#include "document/model/ShapeSize.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t LargestScale = 1000;

// The nearest percentage of which some whole length gives this one.
void SetSide(int32_t& natural, int32_t& scale, int32_t length, double wanted) {
  const auto nearest = static_cast<int32_t>(std::lround(std::clamp<double>(wanted, 1, LargestScale)));
  const auto gives = [&](int32_t percent) {
    if (percent < 1 || percent > LargestScale) return false;
    // A natural 10000 shown at 3333 asks for 33 %, which gives 3300; so the natural length becomes
    // 10100, of which 33 % is 3333.
    const int32_t whole = MulDiv(natural, percent, 100) == length ? natural : MulDiv(length, 100, percent);
    if (MulDiv(whole, percent, 100) != length) return false;
    natural = whole;
    scale = percent;
    return true;
  };
  // Ends at 100 % at the latest, where the natural length can be the length itself.
  for (int32_t step = 0; !gives(nearest + step) && !gives(nearest - step);) step++;
}

}  // namespace

void SetShownSize(TShapeProps& props, int32_t width, int32_t height) {
  width = std::max(1, width);
  height = std::max(1, height);
  const double x = 100.0 * width / std::max(1, props.NaturalWidth);
  const double y = 100.0 * height / std::max(1, props.NaturalHeight);
  // A shorter side rounded by one twip still counts as proportional, and both searches then start
  // from the same percentage.
  const bool inProportion = std::abs(x - y) * std::min(width, height) <= std::max(x, y);  // but for a twip
  SetSide(props.NaturalWidth, props.ScaleX, width, x);
  SetSide(props.NaturalHeight, props.ScaleY, height, inProportion ? x : y);
  props.UniformScaleValue = props.ScaleX;
}
