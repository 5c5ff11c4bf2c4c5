// What a key costs in the middle of a long document with fields, tables and lists, a style given to all of it, and the
// memory of the history. The second argument says whether a window shows the document, and is painted.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "bench/Main.h"
#include "document/model/FieldTypes.h"
#include "document/model/Words.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"
#include "proofing/Occurrences.h"
#include "tests/helpers/PictureWindow.h"
#include "tests/helpers/Prose.h"

namespace {

// The text has five fields, two tables and an item of a list for every ten pages.
struct TLongDoc {
  explicit TLongDoc(const benchmark::State& state) {
    const auto pages = static_cast<int>(state.range(0));
    const auto prose = MakeProse<TDocModel>(pages);
    TAutoList* list = Doc.NewAutoList();
    list->Levels[0].NumberText = {0, u'.'};
    TDocBuilder text(Doc);
    for (int par = 0; par < prose->Pars.Count(); par++) {
      if (par % (2 * ProseParsPerPage) == 0) text.Text(u"Voir ").Field(fkField, ftTitle, u"TITLE", u"titre").Text(u" ");
      for (const TContentItem& item : prose->Pars[par]->Content) {
        if (item.IsText())
          text.Text(item.Text);
        else
          text.Tag(item.Kind, item.Value);
      }
      text.Close(prose->Pars[par]->Format);
      if (par % (10 * ProseParsPerPage) == 2) text.Par(u"Point", {{ppList, static_cast<int32_t>(list->Handle())}});
      if (par % (5 * ProseParsPerPage) != 3) continue;
      for (int row = 0; row < 3; row++) text.Row({u"un", u"deux", u"trois", u"quatre"});
    }
    for (const int id : {siNormal, siHeading1}) Doc.EnsureBuiltinStyle(id);
    if (state.range(1)) Window.emplace(Doc, 1000, 800);
    Doc.PaginateAll();
    Doc.UpdateFieldIndex();
    Field = Doc.GetFieldRange(*Doc.Fields[Doc.Fields.Count() / 2]);
    Doc.SetCaretAt(Field.End.Par + 1, 40);
  }
  TDocEditing Doc;
  std::optional<TPictureWindow> Window;
  TFragment Field;  // one in the middle
};

// The edit or its undoing is timed. The first round, after which the later pages are made in the background, is not.
void TimeEdit(benchmark::State& state, bool undo, void (*edit)(TLongDoc&)) {
  TLongDoc text(state);
  state.counters["pages"] = text.Doc.PageCount();
  edit(text);
  text.Doc.Undo();
  for (auto _ : state) {
    if (undo) state.PauseTiming();
    edit(text);
    if (undo)
      state.ResumeTiming();
    else
      state.PauseTiming();
    text.Doc.Undo();
    if (!undo) state.ResumeTiming();
  }
}

void TypeLetter(TLongDoc& text) { text.Doc.Do.TypeText(u"e"); }
void PressEnter(TLongDoc& text) { text.Doc.Do.TypeText(u"\r"); }
void DeleteWord(TLongDoc& text) {
  text.Doc.Do.DeleteText(MakeFragmentFromSpan(GetWordAt(text.Doc, text.Doc.Caret)), dfAdjustSpaces);
}
void DeleteBeforeField(TLongDoc& text) {
  text.Doc.Do.DeleteText(TFragment{{text.Field.Start.Par, 2}, text.Field.Start});
}

void Sizes(benchmark::internal::Benchmark* b) {
  b->Args({10, 0})->Args({1000, 0})->Args({1000, 1})->Iterations(300)->Unit(benchmark::kMicrosecond);
}
BENCHMARK_CAPTURE(TimeEdit, letter, false, TypeLetter)->Apply(Sizes);
BENCHMARK_CAPTURE(TimeEdit, undo_letter, true, TypeLetter)->Apply(Sizes);
BENCHMARK_CAPTURE(TimeEdit, word, false, DeleteWord)->Apply(Sizes);
BENCHMARK_CAPTURE(TimeEdit, undo_word, true, DeleteWord)->Apply(Sizes);
BENCHMARK_CAPTURE(TimeEdit, before_field, false, DeleteBeforeField)->Apply(Sizes);
BENCHMARK_CAPTURE(TimeEdit, enter, false, PressEnter)->Apply(Sizes);

// Typing as it happens: lines fill up, and the first new one makes the pages behind it useless.
void TypeOn(benchmark::State& state) {
  TLongDoc text(state);
  int typed = 0;
  for (auto _ : state) text.Doc.Do.TypeText(++typed % 6 ? u"e" : u" ");
}
BENCHMARK(TypeOn)->Args({10, 0})->Args({1000, 0})->Args({1000, 1})->Iterations(1000)->Unit(benchmark::kMicrosecond);

void StyleEverything(benchmark::State& state) {
  TLongDoc text(state);
  text.Doc.SetCaretAt(0, 0);
  text.Doc.SelectStory();
  for (auto _ : state) text.Doc.Do.ApplyStyle(text.Doc.Styles.IndexOfId(siHeading1));
}
BENCHMARK(StyleEverything)->Args({1000, 1})->Iterations(1)->Unit(benchmark::kMillisecond);

void RememberTyping(benchmark::State& state) {
  TLongDoc text(state);
  for (auto _ : state) {
    for (int key = 1; key <= 10000; key++) text.Doc.Do.TypeText(key % 400 == 0 ? u"\r" : key % 6 ? u"e" : u" ");
  }
  const auto used = mallinfo2().uordblks;
  text.Doc.ClearUndo();
  state.counters["MB"] = static_cast<double>(used - mallinfo2().uordblks) / 1e6;
}
BENCHMARK(RememberTyping)->Args({1000, 0})->Iterations(1)->Unit(benchmark::kMillisecond);

// One step of the count of occurrences: all that a key may have to wait for.
void CountOccurrencesStep(benchmark::State& state) {
  TLongDoc text(state);
  text.Doc.Select(MakeFragmentFromSpan(GetWordAt(text.Doc, {1, 1})));
  for (auto _ : state) {
    if (!CountOccurrences(text.Doc)) text.Doc.StartOccurrenceCount();
  }
}
BENCHMARK(CountOccurrencesStep)->Args({1000, 0})->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) { RunBenchmarks(argc, argv); }
