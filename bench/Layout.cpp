// How long it takes to lay out a document that is already in memory, and to type into the middle of it.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <random>

#include "document/layout/DocLayout.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"
#include "tests/helpers/DocBuilder.h"

namespace {

constexpr int ParsPerPage = 6;  // of about 8 lines each

// Prose with a bold or slanted passage now and then, always the same.
std::unique_ptr<TDocLayout> MakeProse(int pages) {
  static const std::u16string_view words[] = {
      u"le",   u"vent",   u"soufflait", u"sur",       u"la",       u"colline",   u"et",    u"personne",  u"n’osait",
      u"plus", u"sortir", u"depuis",    u"que",       u"l’été",    u"finissait", u"dans",  u"une",       u"lumière",
      u"où",   u"tout",   u"semblait",  u"d’automne", u"attendre", u"quelque",   u"chose", u"viendrait", u"jamais"};
  std::mt19937 random(1);
  auto doc = std::make_unique<TDocLayout>();
  TDocBuilder b(*doc);
  for (int i = 0; i < pages * ParsPerPage; i++) {
    for (int sentence = 0; sentence < 7; sentence++) {
      std::u16string text;
      while (text.size() < 95) text.append(words[random() % std::size(words)]).append(u" ");
      text.back() = u'.';
      const TCharProp prop = random() % 2 ? cpBold : cpItalic;
      const bool styled = random() % 4 == 0;
      if (styled) b.Format({{prop, 1}});
      b.Text(text);
      if (styled) b.Format({{prop, 0}});
      b.Text(u" ");
    }
    b.Par({}, {{ppAlignment, paJustify}, {ppFirstIndent, 340}, {ppSpaceAfter, 120}, {ppWidowControl, 1}});
  }
  return doc;
}

double UsedMegabytes() { return static_cast<double>(mallinfo2().uordblks) / 1e6; }

void PaginateProse(benchmark::State& state) {
  const auto doc = MakeProse(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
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
  const auto doc = MakeProse(static_cast<int>(state.range(0)));
  doc->PaginateAll();
  TPar& par = *doc->Pars[doc->Pars.Count() / 2];
  const int32_t unit = par.CharToUnit(par.Lines.Last()->FirstChar + 2);  // the last line has room for another letter
  TContent letter;
  letter.AddText(u"i");
  bool typed = false;
  for (auto _ : state) {
    if (typed) {
      par.Content.Delete(unit, 1);
    } else {
      par.Content.Insert(unit, letter);
    }
    typed = !typed;
    doc->ParChanged(par);
    if (doc->PostActions.FirstPage != TPostActions::None) state.SkipWithError("more than the paragraph was laid out");
    doc->PostActions.Reset();
  }
}
BENCHMARK(TypeInTheMiddle)->Arg(10)->Arg(1000)->Unit(benchmark::kMicrosecond);

}  // namespace

int main(int argc, char** argv) {
  StartGraphics();
  InitGuiManagers();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
  DoneGuiManagers();
  StopGraphics();
}
