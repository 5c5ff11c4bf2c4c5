// How long a key waits at worst in a heading of 10,000 letters, while twenty other documents are being copied.
#define QT_NO_KEYWORDS  // "slots" is a word of ours
#include <QCoreApplication>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

#include "bench/ShellMain.h"
#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "platform/Files.h"
#include "platform/System.h"
#include "tests/helpers/Prose.h"

namespace {

using namespace std::chrono_literals;
using TClock = std::chrono::steady_clock;

// A second thread plays the user and posts keys, while the main thread handles messages until each
// letter is in the heading. The other documents are typed into again as soon as they no longer
// count as changed, so copying goes on during the whole run. The two threads share pressed, the
// time of a key that is still unanswered or zero, and done, which ends the user. The longest wait
// comes out as worst_ms.
constexpr int Others = 20, PagesOfEach = 100, Letters = 10'000;

void TypeWhileOthersAreCopied(benchmark::State& state) {
  MainForm().Background.Clock = [] { return 60 * GetTickCount64(); };  // a minute lasts a second
  LoadSaveOptions.AutoSave = 1;
  TDoc& doc = *DocDispatcher().NewDocument();
  doc.Do.ApplyStyle(doc.Styles.IndexOfId(siHeading1));
  std::u16string text;
  while (text.size() < Letters) text += u"Le vent soufflait sur la colline ";
  doc.Do.TypeText(text);
  doc.SetCaretAt(0, Letters / 2, INT32_MAX, cfClearSelection);
  App->ProcessMessages();

  // The user presses the next key a moment after the last one has come into the text.
  std::atomic<TClock::rep> pressed = 0;
  std::atomic<bool> done = false;
  QWindow* window = QGuiApplication::focusWindow();
  std::thread user([&] {
    for (int key = 0; !done; key++) {
      // The pauses run from 30 to 179 ms and vary from key to key, 30, 67, 104, 141, 178, 65, so
      // that the keys fall at different moments of the copying.
      std::this_thread::sleep_for(std::chrono::milliseconds(30 + key * 37 % 150));
      // The time is stored before the key is posted. The other way round, the letter could arrive
      // while pressed is still zero, and the wait would be nonsense.
      pressed = TClock::now().time_since_epoch().count();
      for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(window, new QKeyEvent(type, Qt::Key_E, Qt::NoModifier, "e"));
      while (pressed && !done) std::this_thread::sleep_for(100us);
    }
  });
  TClock::duration worst{};
  int copies = 0;
  for (auto _ : state) {
    // The paragraph grows only when the letter has really been put in, so a change of its length
    // marks the end of the wait.
    for (const int32_t length = doc.GetParLength(0); doc.GetParLength(0) == length;) App->HandleMessage();
    // The exchange reads the time of the press and, with the zero, lets the user go on to the next
    // key.
    worst = std::max(worst, TClock::now().time_since_epoch() - TClock::duration(pressed.exchange(0)));
    for (TDoc* other : DocDispatcher().Docs) {
      // A set flag means that the last change has not been copied yet. Where it is clear, a new
      // letter makes the document due again, and counts as one copy.
      if (other == &doc || other->StateFlags[sfChangedSinceRecovery]) continue;
      other->Do.TypeText(u"e");
      copies++;
    }
  }
  // The user looks at done in both of its loops. Without it join would wait for ever.
  done = true;
  user.join();
  state.counters["copies"] = copies;
  state.counters["worst_ms"] = std::chrono::duration<double, std::milli>(worst).count();
}
BENCHMARK(TypeWhileOthersAreCopied)->Iterations(500)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  RunShellBenchmarks(argc, argv, [](const std::filesystem::path& folder) {
    const std::string text = MakeProse<TDoc>(PagesOfEach)->WriteBytes(dfRTF);
    for (int i = 0; i < Others; i++) {
      const std::u16string file = PathFromNative((folder / (std::to_string(i) + ".rtf")).string());
      SaveFileBytes(file, text);
      DocDispatcher().OpenFile(file);
      // The letter makes each document a changed one, so that there is something to copy when the
      // run begins.
      ActiveDocument()->Do.TypeText(u"e");
    }
  });
}
