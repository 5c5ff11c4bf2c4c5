// Typing with all proofing tools on, and the passes, in a document of a thousand pages.
#include <benchmark/benchmark.h>

#include "editing/Actions.h"
#include "foundation/core/StartStop.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "platform/TestDriver.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/spelling/Spellchecker.h"
#include "shell/Program.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/framework/App.h"

namespace {

// main starts the program, fills one French document and lets all the benchmarks work on it:
// typing with the checks on or off, a whole spelling pass, and a whole pass of corrections. Since
// they share the document, their order counts: the corrections come last and run once, as a second
// pass would meet a text already gone through.
constexpr int Pars = 6000;  // of about 8 lines
constexpr int32_t French = 1036;

// state.range(0): whether anything is checked and corrected. An iteration is one key.
void TypeKey(benchmark::State& state) {
  // An argument of 0 clears all the flags, and 1 keeps them as the settings have them.
  const TValueScope checks(GeneralOptions.SCFlags, static_cast<uint16_t>(state.range(0) ? GeneralOptions.SCFlags : 0));
  const TValueScope corrects(AutocorrectOptions.Flags,
                             static_cast<uint16_t>(state.range(0) ? AutocorrectOptions.Flags : 0));
  constexpr std::u16string_view text = u"il dit \"oui\" à l'ami, parmis les anticonstitutionnels de coeur. une fôte. ";
  TestDriver user;
  user.Activate(MainForm().GetHandle());
  size_t keys = 0;
  for (auto _ : state) {
    // The text has 74 letters, so this happens every 296 keys. It also happens at key 0, which is
    // what first puts the caret in its place.
    if (keys % (4 * text.size()) == 0) {  // a paragraph must not grow for ever
      state.PauseTiming();
      ActiveDocument()->UndoAll();
      ActiveDocument()->SetCaretAt(Pars / 2, 92, INT32_MAX, cfClearSelection);
      state.ResumeTiming();
    }
    user.Type(text.substr(keys++ % text.size(), 1));
    App->ProcessMessages();
  }
}

void SpellingPass(benchmark::State& state) {
  for (auto _ : state) {
    // Without this, the second round would find the results of the first and have nothing to
    // check.
    GetSpellcheckManager().InvalidateResults();
    while (BackgroundSpelling().Step(*ActiveDocument()) != TBackgroundSpelling::Done) {
    }
  }
}

// Every question of the pass gets the answer to go on by itself, so nothing waits for a user.
void AutocorrectPass(benchmark::State& state) {
  struct : TPassQuestions {
    TPassAnswer Ask(const std::string&, const std::u16string&) override { return paAutomatic; }
  } user;
  for (auto _ : state) AutoCorrectDocument(*ActiveDocument(), user);
}

BENCHMARK(TypeKey)->Arg(0)->Arg(1)->Iterations(1200)->Unit(benchmark::kMillisecond);
BENCHMARK(SpellingPass)->Unit(benchmark::kMillisecond);
BENCHMARK(AutocorrectPass)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  StartWindowsUnit();
  StartProgram();
  // The checker is fetched here, so that the cost of getting it does not fall on the first key.
  GetSpellcheckManager().GetChecker(French);
  TDocDispatcher documents;
  TMainForm form;
  form.StartupEnded();
  TDoc& doc = *documents.NewDocument();
  std::u16string par, text;
  for (int i = 0; i < 7; i++)
    par += u"Le vent soufflait sur la colline et personne n’osait plus sortir depuis que l’été finissait. ";
  // The last blank becomes the end of the paragraph.
  par.back() = u'\r';
  for (int i = 0; i < Pars; i++) text += par;
  doc.Do.SetDefaultLanguage(French);
  doc.Do.TypeText(text);
  // TypeKey undoes everything it can. With this typing still in the history, it would take away
  // the whole document.
  doc.ClearUndo();
  doc.PaginateAll();
  benchmark::RunSpecifiedBenchmarks();
  // _Exit runs no destructors and does not flush the streams, so the results must be written out
  // first. fflush returns 0 when that works, which then is the exit code.
  std::_Exit(std::fflush(stdout));  // nothing of this is to be kept
}
