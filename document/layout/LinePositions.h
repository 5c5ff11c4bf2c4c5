// Where the character boundaries of a line stand. They are most of the memory that a laid-out document takes, and
// nearly all of them fit in 16 bits: the upper halves are kept only for a line that has any.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

class TLinePositions {
 public:
  void Assign(std::span<const int32_t> positions) {
    count_ = positions.size();
    low_ = std::make_unique_for_overwrite<uint16_t[]>(count_);
    high_.reset();
    for (size_t n = 0; n < count_; n++) Set(static_cast<int32_t>(n), positions[n]);
  }

  int32_t operator[](int32_t n) const { return high_ ? high_[n] * 0x10000 + low_[n] : low_[n]; }

  void Set(int32_t n, int32_t x) {
    low_[n] = static_cast<uint16_t>(x);
    if (x != low_[n] && !high_) high_ = std::make_unique<int16_t[]>(count_);
    if (high_) high_[n] = static_cast<int16_t>(x >> 16);
  }
  void Move(int32_t n, int32_t distance) { Set(n, (*this)[n] + distance); }

 private:
  std::unique_ptr<uint16_t[]> low_;
  std::unique_ptr<int16_t[]> high_;
  size_t count_ = 0;
};
