// From a key to the screen, in a document of a thousand pages.
#include <benchmark/benchmark.h>

#include "foundation/core/StartStop.h"
#include "platform/TestDriver.h"
#include "tests/helpers/DocBuilder.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/Menus.h"

namespace {

// Keys go through a test driver to a real document window, and an iteration ends when the message
// queue is empty, so whatever the key sets off in messages is in its time. The window and its
// document are built once, at the first call of ThousandPages, and later runs share them with the
// letters typed so far. PressKeys does the common work for the three benchmarks, which differ in
// the key.
constexpr int Pars = 6000;  // of about 8 lines

TDocForm& ThousandPages() {
  static TDocForm* form = [] {
    StartGraphics();
    InitGuiManagers();
    StartDocument();
    StartControls();
    StartMenus();
    std::u16string text;
    for (int i = 0; i < 7; i++)
      text += u"Le vent soufflait sur la colline et personne n’osait plus sortir depuis que l’été finissait. ";
    auto* doc = new TDoc;
    TDocBuilder(*doc).Pars(Pars, text, {{ppAlignment, paJustify}, {ppSpaceAfter, 120}});
    auto* window = new TDocForm(nullptr, *doc);
    window->SetBounds(0, 0, 1600, 900);
    window->Show();
    doc->PaginateAll();
    return window;
  }();
  return *form;
}

void PressKeys(benchmark::State& state, int key) {
  TDocForm& form = ThousandPages();
  TestDriver user;
  user.Activate(form.GetHandle());
  form.Doc.SetCaretAt(static_cast<int>(state.range(0)), 100, INT32_MAX, cfClearSelection);
  // Activation and the new caret leave messages behind, which would otherwise be charged to the
  // first key.
  while (App->ProcessMessage()) {
  }
  for (auto _ : state) {
    user.Key(key);
    while (App->ProcessMessage()) {
    }
  }
}

void TypeLetter(benchmark::State& state) { PressKeys(state, 'E'); }
void CaretDown(benchmark::State& state) { PressKeys(state, VK_DOWN); }
void TurnPage(benchmark::State& state) { PressKeys(state, VK_NEXT); }
// The caret starts in the first, the middle and the last paragraph: 0, 3000 and 5999.
BENCHMARK(TypeLetter)->Arg(0)->Arg(Pars / 2)->Arg(Pars - 1)->Unit(benchmark::kMillisecond);
BENCHMARK(CaretDown)->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK(TurnPage)->Arg(0)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
