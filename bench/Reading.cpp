// How long it takes to open a document in RTF.
#include <benchmark/benchmark.h>

#include <random>

#include "formats/Document.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"

namespace {

// French prose with a bold passage now and then, about 5,000 bytes a page.
std::string MakeProse(int pages) {
  static const std::string_view words[] = {"le ",     "vent ",    "soufflait ",    "sur ",
                                           "la ",     "colline ", "l\\'e9t\\'e9 ", "{\\b lumi\\'e8re} ",
                                           "o\\'f9 ", "jamais ",  "tout "};
  std::mt19937 random(1);
  std::string text = "{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0\\fcharset0 Times New Roman;}}\n";
  for (int par = 0; par < pages * 7; par++) {
    text += "\\pard\\qj\\fi340\\sa120 ";
    for (int word = 0; word < 100; word++) text += words[random() % std::size(words)];
    text += "\\par\n";
  }
  return text + "}";
}

void ReadProse(benchmark::State& state) {
  const std::string text = MakeProse(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    TDoc doc;
    doc.LoadBytes(text);
    benchmark::DoNotOptimize(doc.Pars.Count());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(ReadProse)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** words) {
  StartGraphics();
  InitGuiManagers();
  benchmark::Initialize(&count, words);
  benchmark::RunSpecifiedBenchmarks();
}
