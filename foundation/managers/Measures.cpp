#include "foundation/managers/Measures.h"

namespace {

// A sixteenth of a pixel is a pixel at this zoom.
constexpr int SixteenthsZoom = 1600;

// Halves are rounded up. Negative values are mirrored round 1, so that one converted there and back returns itself.
int32_t Scale(int32_t value, int64_t numerator, int64_t denominator) {
  if (value < 0) return 1 - Scale(1 - value, numerator, denominator);
  return static_cast<int32_t>((value * numerator + denominator / 2) / denominator);
}

}  // namespace

int32_t DocToMeasure(int32_t value, int zoom) { return Scale(value, zoom > 0 ? zoom : SixteenthsZoom, 100); }
int32_t MeasureToDoc(int32_t measure, int zoom) { return Scale(measure, 100, zoom > 0 ? zoom : SixteenthsZoom); }
int32_t RoundSixteenths(int32_t value) { return value >= 0 ? (value + 8) / 16 : -RoundSixteenths(-value); }
