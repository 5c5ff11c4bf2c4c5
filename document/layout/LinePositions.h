// Where the character boundaries of a line stand. They are most of the memory that a laid-out document takes, and
// nearly all of them stand a little to the right of the one before: only that distance is kept, in a byte. Anchors are
// the boundaries whose position is kept: the first one, those behind a wide character, and others so that none is far
// away.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

class TLinePositions {
 public:
  void Assign(std::span<const int32_t> positions);
  void Read(std::span<int32_t> positions) const;  // as many as there is room for
  void Move(int32_t distance);                    // all of them

  int32_t operator[](int32_t n) const;
  int32_t WidthAt(int32_t n) const {  // from that boundary to the next
    const uint8_t step = Steps()[n];
    return step != Wide ? step : (*this)[n + 1] - (*this)[n];
  }

 private:
  struct TAnchor {
    int32_t N;  // of the boundary; the first anchor, which needs none, has the number of anchors
    int32_t X;
  };
  static constexpr uint8_t Wide = 255;

  int32_t AnchorCount() const { return anchors_[0].N; }
  uint8_t* Steps() const { return reinterpret_cast<uint8_t*>(anchors_.get() + AnchorCount()); }

  std::unique_ptr<TAnchor[]> anchors_;  // and behind them the steps
};
