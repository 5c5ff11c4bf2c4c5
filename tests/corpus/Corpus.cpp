// ./test --corpus FOLDER: opens every document of a folder, lays it out, saves it as RTF, opens that, and compares.
// Each file has a process of its own, so that a crash or an endless loop ends only that one. Prints a line for each
// file that is not equal (with -v for all, and the first difference), then the totals.
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <vector>

#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/DescribeDocument.h"

namespace {

constexpr int SlowSeconds = 10, LimitSeconds = 60;

// Remembers what a user would have been told.
struct TListener : THost {
  std::string Message;
  int ShowMessageBox(std::string_view text, int kind, int buttons) override {
    Message = text;
    return 2;
  }
};

std::string Try(const std::filesystem::path& path) {
  TListener listener;
  SetHost(&listener);
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  if (!doc.LoadFile(path.u16string())) return "refused: " + listener.Message;
  doc.PaginateAll();
  const std::string pages =
      std::to_string(doc.PageCount()) + " pages" + (doc.LostContent ? ", not all understood" : "");
  // Both kinds of RTF that we write: that of files, and that of the clipboard.
  for (const bool toMemory : {false, true}) {
    const TDocSavingOptions options{.ToMemory = toMemory};
    TDoc again, third;
    for (TDoc* each : {&again, &third}) each->StateFlags.set(sfEndWithParMark);
    if (!again.LoadBytes(doc.WriteDocument(options))) return "different: " + pages + ", not readable again";
    const std::string second = again.WriteDocument(options);
    if (!third.LoadBytes(second) || third.WriteDocument(options) != second) {
      return "different: " + pages + ", the third save is not the second";
    }
    again.PaginateAll();
    const std::string difference = FirstDifference(DescribeDocument(doc), DescribeDocument(again));
    if (!difference.empty()) return "different: " + pages + "\n" + difference;
  }
  return "equal: " + pages;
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
  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(LimitSeconds);
  pollfd reading{ends[0], POLLIN, 0};
  for (;;) {
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(limit - std::chrono::steady_clock::now());
    char buffer[4096];
    if (left.count() <= 0 || poll(&reading, 1, static_cast<int>(left.count())) <= 0) {
      kill(child, SIGKILL);
      result = "slow: no end after " + std::to_string(LimitSeconds) + " seconds";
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
  const bool all = argc > 2 && std::string_view(argv[2]) == "-v";
  if (argc < 2) return 2;
  StartGraphics();
  InitGuiManagers();
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(argv[1])) {
    if (entry.is_regular_file()) files.push_back(entry.path());
  }
  std::sort(files.begin(), files.end());
  std::map<std::string, int> totals;
  for (const auto& file : files) {
    const auto start = std::chrono::steady_clock::now();
    const std::string result = Run(file);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const std::string kind = result.substr(0, result.find(':'));
    totals[kind]++;
    if (seconds > SlowSeconds && kind != "slow") totals["over 10 seconds"]++;
    if (all || kind != "equal" || seconds > SlowSeconds) {
      std::printf("%s: %s (%.2f s)\n", file.filename().c_str(), result.c_str(), seconds);
    }
  }
  std::printf("%zu files", files.size());
  for (const auto& [kind, count] : totals) std::printf(", %d %s", count, kind.c_str());
  std::printf("\n");
  return totals.contains("crashed") || totals.contains("slow");
}
