#include "formats/builder/DrawingGroups.h"

#include <algorithm>
#include <cmath>

RECT PlaceInGroup(const RECT& member, const RECT& units, const RECT& place) {
  if (units.left >= units.right || units.top >= units.bottom) return place;
  const auto along = [](double at, double from, double to, double start, double end) {
    constexpr double farthest = 1 << 20;
    const double found = start + (at - from) * (end - start) / (to - from);
    return static_cast<int32_t>(std::lround(std::clamp(found, -farthest, farthest)));
  };
  const auto across = [&](int32_t x) { return along(x, units.left, units.right, place.left, place.right); };
  const auto down = [&](int32_t y) { return along(y, units.top, units.bottom, place.top, place.bottom); };
  return {across(member.left), down(member.top), across(member.right), down(member.bottom)};
}
