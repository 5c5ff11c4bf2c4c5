// What the window framework costs: a message on its way to a control, and a form with many controls.
#include <benchmark/benchmark.h>

#include "platform/TestDriver.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/Menus.h"

static void Start() {
  // The library can call a benchmark function several times, and each one here calls Start. The
  // static lets the three steps run once per process.
  static const bool started = [] {
    StartGraphics();
    StartControls();
    StartMenus();
    return true;
  }();
  (void)started;
}

static void SendAMessage(benchmark::State& state) {
  Start();
  TForm form;
  const HWND window = form.GetHandle();
  for (auto _ : state) SendMessage(window, WM_NULL, 0, 0);
}
BENCHMARK(SendAMessage);

static void OpenAForm(benchmark::State& state) {
  Start();
  for (auto _ : state) {
    // The form lives inside the loop, so its destruction is measured along with its creation.
    TForm form;
    for (int i = 0; i < 100; ++i) {
      auto* control = CreateControl<TCustomControl>(&form);
      // Ten controls to a row: number 37 stands in column 7 of row 3, at left 210 and top 60.
      control->SetBounds(i % 10 * 30, i / 10 * 20, 28, 18);
      control->SetCaption("Texte");
    }
    form.Show();
    RunMessages();
  }
}
BENCHMARK(OpenAForm)->Unit(benchmark::kMillisecond);

static void StartTheFramework(benchmark::State& state) {
  Start();
  for (auto _ : state) {
    // Stopped in the reverse order of starting. Each round ends with the framework running, as the
    // next round and the other benchmarks need it.
    StopMenus();
    StopControls();
    StartControls();
    StartMenus();
  }
}
BENCHMARK(StartTheFramework)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
