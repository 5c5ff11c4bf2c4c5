// A typed letter in a thousand pages, with the update of the whole main window, beside each pane of the control board.
#include "bench/ShellMain.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"
#include "platform/TestDriver.h"
#include "ui/board/BoardPage.h"
#include "ui/dialogs/finding/FindForm.h"

namespace {

constexpr int Chapters = 700, ParsOfChapter = 10;  // of about 8 lines

// Each chapter has a heading, a bookmark, an index entry and an item of a list.
std::string ThousandPages() {
  std::string text;
  for (int i = 0; i < 7; i++)
    text += "Le vent soufflait sur la colline et {\\i personne} ne sortait plus de la maison depuis hier. ";
  std::string rtf = R"({\rtf1{\stylesheet{\s0 Normal;}{\s1\b\outlinelevel0 heading 1;}})";
  for (int chapter = 0; chapter < Chapters; chapter++) {
    const std::string name = "c" + std::to_string(chapter);
    rtf += R"(\pard\s1\outlinelevel0{\*\bkmkstart )" + name + R"(}Titre{\*\bkmkend )" + name + R"(}{\xe\v )" + name +
           "}\\par";
    rtf += R"(\pard{\*\pn\pnlvlbody\pndec{\pntxta .}}Un point\par\pard )";
    for (int i = 0; i < ParsOfChapter; i++) rtf += text + "\\par ";
  }
  return rtf + "}";
}

void TypeBesidePane(benchmark::State& state) {
  TestDriver user;
  user.Activate(MainForm().GetHandle());
  ShowPaneOnItsBoard(TPane(state.range(0)));
  TDoc& doc = *ActiveDocument();
  doc.SetCaretAt(doc.StoryCounts[stMainText] / 2 + 2 + 12 * static_cast<int>(state.range(0)), 100, INT32_MAX,
                 cfClearSelection);
  FocusDocument();
  const auto type = [&] {
    user.Type(u"e");
    App->ProcessMessages();
    App->OnIdle();
    App->ProcessMessages();
  };
  type();
  for (auto _ : state) type();
}
BENCHMARK(TypeBesidePane)->DenseRange(0, PaneCount - 1)->Iterations(100)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  RunShellBenchmarks(argc, argv, [](const std::filesystem::path& folder) {
    const std::u16string file = PathFromNative((folder / "long.rtf").string());
    SaveFileBytes(file, ThousandPages());
    DocDispatcher().OpenFile(file);
    ActiveDocument()->PaginateAll();
    benchmark::AddCustomContext("pages", std::to_string(ActiveDocument()->PageCount()));
    TFindReplaceForm::Get().SetText(fsFind, u"colline");
  });
}
