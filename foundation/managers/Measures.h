// The unit in which lines are measured: a sixteenth of a pixel at 100 %, or, while a document measures at its zoom (a
// percentage, else 0), one pixel at that zoom. Values convert there and back without loss.
#pragma once

#include <cstdint>

constexpr int MeasuringDpi = 96;  // on every screen: a document has the same lines and pages wherever it is opened

int32_t DocToMeasure(int32_t value, int zoom = 0);
int32_t MeasureToDoc(int32_t measure, int zoom = 0);
int32_t RoundSixteenths(int32_t value);
