// How long a window takes to be painted whole, to scroll by a line, and to show another selection; and a page to be
// printed.
#include <benchmark/benchmark.h>

#include <filesystem>

#include "document/printing/PrintJob.h"
#include "foundation/core/StartStop.h"
#include "tests/helpers/PictureWindow.h"
#include "tests/helpers/Prose.h"

namespace {

// A document view is painted into a picture window of 1600 by 900: whole at three zooms, whole
// with all selected, after a small scroll, and after a change of the selection. The last benchmark
// prints to a PDF file instead. Each makes a document of its own, and the window is declared after
// it, so that it is destroyed before the document it was given.
void Repaint(benchmark::State& state) {
  const auto doc = MakeProse<TDocView>(10);
  TPictureWindow window(*doc, 1600, 900);
  doc->SetZoom(static_cast<int>(state.range(0)));
  for (auto _ : state) doc->Repaint();
}
BENCHMARK(Repaint)->Arg(50)->Arg(100)->Arg(200)->Unit(benchmark::kMillisecond);

void RepaintAllSelected(benchmark::State& state) {
  const auto doc = MakeProse<TDocView>(10);
  TPictureWindow window(*doc, 1600, 900);
  doc->SelectStory();
  for (auto _ : state) doc->Repaint();
}
BENCHMARK(RepaintAllSelected)->Unit(benchmark::kMillisecond);

void ScrollByALine(benchmark::State& state) {
  const auto doc = MakeProse<TDocView>(10);
  TPictureWindow window(*doc, 1600, 900);
  // One whole painting comes first, so that the loop times the scrolling alone.
  doc->Repaint();
  int y = 0;
  // After 4986 comes 5004 % 5000 = 4, a long jump back among some 277 steps of 18.
  for (auto _ : state) doc->ScrollToY(y = (y + 18) % 5000);
}
BENCHMARK(ScrollByALine)->Unit(benchmark::kMillisecond);

void ExtendSelection(benchmark::State& state) {
  const auto doc = MakeProse<TDocView>(10);
  TPictureWindow window(*doc, 1600, 900);
  doc->Repaint();
  int to = 0;
  // The end runs from 1 to 300 and then returns to 1. It is never 0, which would leave the
  // selection empty.
  for (auto _ : state) doc->Select(1, 0, 1, to = to % 300 + 1);
}
BENCHMARK(ExtendSelection)->Unit(benchmark::kMillisecond);

void PrintPages(benchmark::State& state) {
  const auto doc = MakeProse<TDocView>(100);
  const std::filesystem::path file = std::filesystem::temp_directory_path() / "bench-painting.pdf";
  doc->PaginateAll();
  // An iteration prints all the pages, so the time has to be divided by the counter below to get
  // that of one.
  for (auto _ : state) PrintDocument(*doc, {.Printer = file.u16string()});
  state.counters["pages"] = doc->PageCount();
  std::filesystem::remove(file);
}
BENCHMARK(PrintPages)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** words) {
  StartGraphics();
  InitGuiManagers();
  StartDocument();
  benchmark::Initialize(&count, words);
  benchmark::RunSpecifiedBenchmarks();
  return 0;
}
