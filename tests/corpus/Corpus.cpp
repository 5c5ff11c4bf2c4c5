// ./test --corpus FOLDER: opens every document of a folder in a window, as the program does, lays it out and shows
// its first and last page, saves it as RTF, opens that, and compares.
// Each file has a process of its own, so that a crash or an endless loop ends only that one. Prints a line for each
// file that is not equal or came with a message (with -v for all, and the first difference), then the totals.
// With --as EXT it saves in the format of that extension. With -o FOLDER the saved files are left there, for other
// programs to be tried on: named like their sources, and with --as that extension behind. With -d FOLDER the two
// descriptions of each document that came back different are left there, to be compared in full.
// With --as htm and --as epub they are exported, and only compared with themselves.
// With --tour each document is shown whole, zoomed, and saved in every format, and nothing is compared: what counts are
// the reports of the sanitizers. With --part 2/5 only the second of every five documents is taken.
// With --fields it opens them as for printing, and shows what printing would change in their text: only page numbers
// may, and dates that are today's.
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <vector>

#include "document/layout/FieldResults.h"
#include "document/model/StateFlags.h"
#include "editing/generated/StaleTables.h"
#include "formats/Document.h"
#include "formats/Exports.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/text/Encoding.h"
#include "shell/Program.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "tests/helpers/DescribeDocument.h"
#include "ui/framework/App.h"

namespace {

constexpr int SlowSeconds = 10;
int limitSeconds = 60;
bool tours = false;
constexpr const char* Told = "\n    told: ";

std::filesystem::path outputFolder, descriptionFolder;
const TExport* exportedAs = nullptr;
const TDocFormatFacts* savedAs = nullptr;  // null: RTF, and no extension is added
bool showsFieldChanges = false;

// Remembers what a user would have been told, and cancels every question.
struct TListener : THost {
  std::string Message;
  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    Message += text;
    return IDCANCEL;
  }
  int ShowOptionalMessageBox(TOptionalMessage message, std::string_view text, TMessageKind kind,
                             TMessageButtons buttons) override {
    return ShowMessageBox(text, kind, buttons);
  }
  void CancelDialogs() {
    for (TForm* form : App->Forms) {
      if (!form->IsModal()) continue;
      Message += "[" + WideToUtf8(form->GetTextW()) + "]";
      form->ModalResult = mrCancel;
      PostMessage(form->GetHandle(), WM_NULL, 0, 0);
    }
  }
};

// Reads from a file, as a user would get it back; from memory, as the clipboard gives it.
bool Reopen(TDoc& from, const TDocSavingOptions& options, TDoc& into, std::string& bytes) {
  bytes = from.WriteDocument(options);
  into.StateFlags.set(sfEndWithParMark);
  if (options.ToMemory) return into.LoadBytes(bytes);
  const std::u16string file = MakeTempFileNameOfKind(0);
  SaveFileBytes(file, bytes);
  into.Password = from.Password;
  TDocOpeningOptions opening{.FileName = file, .Format = options.Format, .Flags = ofReadOnly};
  const bool loaded = into.Load(opening);
  into.Props.Auto = from.Props.Auto;  // the dates are those of another file
  return loaded;
}

std::string Compare(TDoc& doc) {
  const std::string pages =
      std::to_string(doc.PageCount()) + " pages" + (doc.LostContent ? ", not all understood" : "");
  const std::u16string name = std::filesystem::path(doc.FileName).filename().u16string();
  const TDocFormat format = savedAs ? savedAs->Id : dfRTF;
  if (format == dfCOD) doc.Password = EncryptString("corpus");
  if (!outputFolder.empty()) {
    doc.SaveCopy((outputFolder / name).u16string() + std::u16string(savedAs ? savedAs->Extension() : u""), format);
  }
  // We write two kinds of RTF: that of files, and that of the clipboard.
  for (const bool toMemory : {false, true}) {
    if (toMemory && format != dfRTF) break;
    const TDocSavingOptions options{.Format = format, .ToMemory = toMemory};
    TDoc again, third;
    std::string first, second;
    if (!Reopen(doc, options, again, first)) return "different: " + pages + ", not readable again";
    const std::string before = DescribeDocument(doc), after = DescribeDocument(again);
    if (before != after && !descriptionFolder.empty()) {
      SaveFileBytes((descriptionFolder / name).u16string() + u".before", before);
      SaveFileBytes((descriptionFolder / name).u16string() + u".after", after);
    }
    if (savedAs && again.LostContent) return "different: " + pages + ", our own file is not all understood";
    if (!Reopen(again, options, third, second) || (format != dfCOD && third.WriteDocument(options) != second)) {
      return "different: " + pages + ", the third save is not the second";
    }
    if (before != after) return "different: " + pages + "\n" + FirstDifference(before, after);
  }
  return "equal: " + pages;
}

std::string Export(TDoc& doc) {
  const std::u16string file =
      (outputFolder / std::filesystem::path(doc.FileName).filename()).u16string().append(exportedAs->Extension);
  const std::string before = DescribeDocument(doc);
  exportedAs->Write(doc, file);
  return DescribeDocument(doc) == before ? "equal: exported" : "different: the export has changed it";
}

std::string Tour(TDoc& doc) {
  for (const int32_t zoom : {100, 37, 250}) {
    doc.SetZoom(zoom);
    doc.PaginateAll();
    constexpr int mostScreens = 12;
    const int32_t screens = std::min(doc.ViewHeight / 800 + 1, mostScreens);
    for (int32_t screen = 0; screen < screens; screen++) {
      doc.ScrollToY(static_cast<int32_t>(int64_t{doc.ViewHeight} * screen / screens));
      App->ProcessMessages();
      App->OnIdle();
    }
  }
  doc.Password = EncryptString("corpus");
  for (const TDocFormatFacts& format : DocFormats) {
    if (!IsSavableFormat(format.Id)) continue;
    const std::string bytes = doc.WriteDocument({.Format = format.Id, .ToMemory = false});
    TDoc again;
    again.Password = doc.Password;
    if (format.Id != dfCOD && again.LoadBytes(bytes, format.Id)) again.PaginateAll();
  }
  for (const TExport& each : Exports) {
    exportedAs = &each;
    Export(doc);
  }
  return "equal: toured";
}

std::vector<std::u16string> TextsOf(TDoc& doc) {
  std::vector<std::u16string> texts;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    texts.push_back(doc.GetText(MakeParFragment(par, 0, doc.GetParLength(par) - 1), stPlain));
  }
  return texts;
}

// "…on 1 May 2020 → …on 2 May 2020": from the last common word on.
std::string DescribeChange(std::u16string_view before, std::u16string_view after) {
  const auto common = std::ranges::mismatch(before, after).in1 - before.begin();
  const size_t word = before.substr(0, static_cast<size_t>(common)).find_last_of(u" \t");
  const size_t from = word == before.npos || word == 0 ? 0 : before.find_last_of(u" \t", word - 1) + 1;
  const auto shown = [&](std::u16string_view text) { return WideToUtf8(text.substr(from, 80)); };
  return "\n    " + shown(before) + " → " + shown(after);
}

std::string FindFieldChanges(const std::filesystem::path& path) {
  TDoc doc;
  doc.StateFlags.set(sfQuietLoad);
  if (!doc.LoadFile(path.u16string())) return "refused: by the reader";
  const std::vector<std::u16string> before = TextsOf(doc);
  UpdateAllForPrinting(doc);
  doc.PaginateAll();
  UpdatePageFields(doc);
  const std::vector<std::u16string> after = TextsOf(doc);
  if (before.size() != after.size()) return "different: in the number of paragraphs";
  std::string changes;
  for (size_t i = 0; i < before.size(); i++) {
    if (before[i] != after[i]) changes += DescribeChange(before[i], after[i]);
  }
  return changes.empty() ? "equal: printed" : "different:" + changes;
}

// Runs in a process that ends without tidying up.
std::string Try(const std::filesystem::path& path) {
  StartWindowsUnit();
  StartProgram();
  static TListener listener;
  SetHost(&listener);
  if (showsFieldChanges) return FindFieldChanges(path);
  TDocDispatcher& documents = *new TDocDispatcher;
  TMainForm& form = *new TMainForm;
  form.StartupEnded();
  App->OnIdle = [idle = App->OnIdle] {
    listener.CancelDialogs();
    idle();
  };
  if (!documents.OpenFile(path.u16string()) || !documents.Active) return "refused: " + listener.Message;
  TDoc& doc = *documents.Active;
  doc.PaginateAll();
  for (const int32_t top : {0, doc.ViewHeight}) {
    doc.ScrollToY(top);
    App->ProcessMessages();
    App->OnIdle();
  }
  const std::string result = tours ? Tour(doc) : exportedAs ? Export(doc) : Compare(doc);
  return listener.Message.empty() ? result : result + Told + listener.Message;
}

// What the child for one file says, or how it ended.
std::string Run(const std::filesystem::path& path) {
  int ends[2];
  if (pipe(ends) != 0) return "refused: no pipe";
  const pid_t child = fork();
  if (child == 0) {
    const std::string result = Try(path);
    if (write(ends[1], result.data(), result.size()) < 0) _exit(1);
    _exit(0);
  }
  close(ends[1]);
  std::string result;
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(limitSeconds);
  pollfd reading{ends[0], POLLIN, 0};
  for (;;) {
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(limit - std::chrono::steady_clock::now());
    char buffer[4096];
    if (left.count() <= 0 || poll(&reading, 1, static_cast<int>(left.count())) <= 0) {
      kill(child, SIGKILL);
      result = "slow: no end after " + std::to_string(limitSeconds) + " seconds";
      break;
    }
    const ssize_t count = read(ends[0], buffer, sizeof(buffer));
    if (count <= 0) break;
    result.append(buffer, static_cast<size_t>(count));
  }
  close(ends[0]);
  int status = 0;
  waitpid(child, &status, 0);
  if (result.empty()) result = "crashed: signal " + std::to_string(WIFSIGNALED(status) ? WTERMSIG(status) : 0);
  return result;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return 2;
  std::setvbuf(stdout, nullptr, _IOLBF, 0);  // a long run is followed while it goes on
  bool all = false;
  size_t part = 1, parts = 1;
  for (int i = 2; i < argc; i++) {
    const std::string_view option = argv[i];
    all |= option == "-v";
    showsFieldChanges |= option == "--fields";
    if (option == "-o" && ++i < argc) std::filesystem::create_directories(outputFolder = argv[i]);
    if (option == "-d" && ++i < argc) std::filesystem::create_directories(descriptionFolder = argv[i]);
    if (option == "--tour") tours = true, limitSeconds *= 10;
    if (option == "--part" && ++i < argc) std::sscanf(argv[i], "%zu/%zu", &part, &parts);
    if (option != "--as") continue;
    const std::u16string extension = ++i < argc ? u"." + Utf8ToWide(argv[i]) : u"";
    const auto* const exported = std::ranges::find(Exports, extension, &TExport::Extension);
    if (exported != std::end(Exports)) {
      exportedAs = exported;
      continue;
    }
    savedAs = std::ranges::find(DocFormats, extension, &TDocFormatFacts::Extension);
    if (savedAs == std::end(DocFormats) || !IsSavableFormat(savedAs->Id)) {
      std::fputs("--as wants the extension of a format that can be saved, such as rtf\n", stderr);
      return 2;
    }
  }
  // The user's own settings and files have no part in it.
  const std::filesystem::path home =
      std::filesystem::temp_directory_path() / ("veltrano-corpus-" + std::to_string(getpid()));
  std::filesystem::create_directory(home);
  std::filesystem::permissions(home, std::filesystem::perms::owner_all);
  if ((tours || exportedAs) && outputFolder.empty()) outputFolder = home;
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR", "TMPDIR"})
    setenv(name, home.c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(argv[1])) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  std::sort(files.begin(), files.end());
  size_t number = 0;
  std::erase_if(files, [&](const auto&) { return number++ % parts + 1 != part; });
  std::map<std::string, int> totals;
  for (const auto& file : files) {
    const auto start = std::chrono::steady_clock::now();
    const std::string result = Run(file);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const std::string kind = result.substr(0, result.find(':'));
    totals[kind]++;
    if (seconds > SlowSeconds && kind != "slow") totals["over 10 seconds"]++;
    const bool told = result.find(Told) != std::string::npos;
    if (told) totals["with a message"]++;
    if (all || told || kind != "equal" || seconds > SlowSeconds) {
      std::printf("%s: %s (%.2f s)\n", file.filename().c_str(), result.c_str(), seconds);
    }
  }
  std::filesystem::remove_all(home);
  std::printf("%zu files", files.size());
  for (const auto& [kind, count] : totals) std::printf(", %d %s", count, kind.c_str());
  std::printf("\n");
  return totals.contains("crashed") || totals.contains("slow");
}
