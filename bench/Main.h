// The main function of the benchmarks that need graphics and the managers, and nothing else.
#pragma once

#include <benchmark/benchmark.h>

#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"

inline void RunBenchmarks(int argc, char** argv) {
  StartGraphics();
  InitGuiManagers();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  DoneGuiManagers();
  StopGraphics();
}
