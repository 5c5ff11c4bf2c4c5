// How long it takes to open and to save a Word binary file, beside the same document in RTF.
#include "bench/Main.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "tests/helpers/Prose.h"

namespace {

void Read(benchmark::State& state, TDocFormat format) {
  const std::string bytes = MakeProse<TDoc>(1000)->WriteBytes(format);
  for (auto _ : state) {
    TDoc doc;
    if (!doc.LoadBytes(bytes, format)) state.SkipWithError("not read");
  }
}
BENCHMARK_CAPTURE(Read, Doc1000Pages, dfDOC)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Read, Rtf1000Pages, dfRTF)->Unit(benchmark::kMillisecond);

void Write(benchmark::State& state, TDocFormat format) {
  const auto doc = MakeProse<TDoc>(1000);
  for (auto _ : state) benchmark::DoNotOptimize(doc->WriteBytes(format));
}
BENCHMARK_CAPTURE(Write, Doc1000Pages, dfDOC)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Write, Rtf1000Pages, dfRTF)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { RunBenchmarks(argc, argv); }
