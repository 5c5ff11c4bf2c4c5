/*
 * Packs boundary positions into one block, anchors first and byte steps behind them, and unpacks
 * them again. Assign builds the block, and must come before anything else, since the number of
 * anchors that locates the steps is stored in it.
 */
#include "document/layout/LinePositions.h"

#include <algorithm>
#include <numeric>

void TLinePositions::Assign(std::span<const int32_t> positions) {
  constexpr size_t Farthest = 128;
  const auto isAnchor = [&](size_t n, size_t last) {
    return n - last == Farthest || static_cast<uint32_t>(positions[n] - positions[n - 1]) >= Wide;
  };
  // Counts the anchors first, because their number fixes the size of the block; positions must
  // hold at least one boundary.
  size_t count = 1;
  for (size_t n = 1, last = 0; n < positions.size(); n++) {
    if (isAnchor(n, last)) {
      last = n;
      count++;
    }
  }
  anchors_ =
      std::make_unique_for_overwrite<TAnchor[]>(count + (positions.size() + sizeof(TAnchor) - 2) / sizeof(TAnchor));
  anchors_[0] = {static_cast<int32_t>(count), positions[0]};
  uint8_t* const steps = Steps();
  for (size_t n = 1, last = 0, anchor = 1; n < positions.size(); n++) {
    const int32_t step = positions[n] - positions[n - 1];
    // A step backwards turns into a huge unsigned number, so it's marked wide too and gets an
    // anchor.
    steps[n - 1] = static_cast<uint32_t>(step) < Wide ? static_cast<uint8_t>(step) : Wide;
    if (isAnchor(n, last)) {
      last = n;
      anchors_[anchor++] = {static_cast<int32_t>(n), positions[n]};
    }
  }
}

int32_t TLinePositions::operator[](int32_t n) const {
  const TAnchor* const first = anchors_.get();
  // The search skips the first anchor, whose N is a count.
  const TAnchor* const anchor =
      std::upper_bound(first + 1, first + AnchorCount(), n, [](int32_t at, const TAnchor& a) { return at < a.N; }) - 1;
  const uint8_t* const steps = Steps();
  return std::accumulate(steps + (anchor == first ? 0 : anchor->N), steps + n, anchor->X);
}

void TLinePositions::Read(std::span<int32_t> positions) const {
  const uint8_t* const steps = Steps();
  int32_t x = anchors_[0].X;
  for (int32_t n = 0, anchor = 1; n < std::ssize(positions); n++) {
    if (n > 0) x += steps[n - 1];
    // The anchor replaces the sum, which is wrong after a wide step.
    if (anchor < AnchorCount() && anchors_[anchor].N == n) x = anchors_[anchor++].X;
    positions[n] = x;
  }
}

void TLinePositions::Move(int32_t distance) {
  // Steps are distances, so they stay.
  for (int32_t i = 0; i < AnchorCount(); i++) anchors_[i].X += distance;
}
