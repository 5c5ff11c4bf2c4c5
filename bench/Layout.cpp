// How long it takes to lay out a document that is already in memory, and to type into the middle of it.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "bench/Main.h"
#include "document/layout/DocLayout.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"
#include "tests/helpers/Prose.h"

namespace {

// Two costs of layout are measured on generated prose without a window: all pages from nothing,
// and one paragraph after a letter is put in or taken out. Each run makes its own document, and
// only the layout calls and the edit itself are timed.
constexpr int ParsPerPage = ProseParsPerPage;

double UsedMegabytes() { return static_cast<double>(mallinfo2().uordblks) / 1e6; }

void PaginateProse(benchmark::State& state) {
  const auto doc = MakeProse<TDocLayout>(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
    // Dropping the old layout, with the clock stopped, makes every round start from nothing.
    doc->FreeLayout();
    state.ResumeTiming();
    doc->PaginateAll();
  }
  int lines = 0;
  for (int i = 0; i < doc->Pars.Count(); i++) lines += doc->Pars[i]->GetLineCount();
  state.counters["pages"] = doc->PageCount();
  state.counters["lines"] = lines;
  state.counters["MB"] = UsedMegabytes();
}
BENCHMARK(PaginateProse)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

void TypeInTheMiddle(benchmark::State& state) {
  const auto doc = MakeProse<TDocLayout>(static_cast<int>(state.range(0)));
  doc->PaginateAll();
  TPar& par = *doc->Pars[doc->Pars.Count() / 2];
  const int32_t unit = par.CharToUnit(par.Lines.Last()->FirstChar + 2);  // the last line has room for another letter
  TContent letter;
  letter.AddText(u"i");
  bool typed = false;
  for (auto _ : state) {
    // Putting in and taking out take turns, so the paragraph keeps its length and unit stays the
    // right place however many rounds there are.
    if (typed) {
      par.Content.Delete(unit, 1);
    } else {
      par.Content.Insert(unit, letter);
    }
    typed = !typed;
    doc->ParChanged(par);
    // A first page here means that later pages have to be laid out too. The time would then no
    // longer be that of one paragraph, so the run is reported as failed.
    if (doc->PostActions.FirstPage != TPostActions::None) state.SkipWithError("more than the paragraph was laid out");
    doc->PostActions.Reset();
  }
}
BENCHMARK(TypeInTheMiddle)->Arg(10)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) { RunBenchmarks(argc, argv); }
