#include "platform/printing/Spooler.h"

#include <dlfcn.h>

#include <QDeadlineTimer>
#include <QPageSize>
#include <QSizeF>
#include <future>
#include <thread>

#include "platform/User.h"

namespace {

using namespace std::chrono_literals;
constexpr auto Patience = 4s, Pause = 20s;  // for an answer; until a silent server is tried again

// What we call of its library, which Qt's printing brings along.
struct Cups {
  struct Option;
  struct Message;
  void* const library = dlopen("libcups.so.2", RTLD_NOW);
  template <class Function>
  Function* Find(const char* name) const {
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
  }
  using AddOption = int(const char* name, const char* value, int count, Option** options);
  using PrintFile = int(const char* queue, const char* file, const char* title, int count, Option* options);
  AddOption* const addOption = Find<AddOption>("cupsAddOption");
  PrintFile* const printFile = Find<PrintFile>("cupsPrintFile");
  void (*const freeOptions)(int, Option*) = Find<void(int, Option*)>("cupsFreeOptions");
  Message* (*const newRequest)(int) = Find<Message*(int)>("ippNewRequest");
  Message* (*const doRequest)(void*, Message*,
                              const char*) = Find<Message*(void*, Message*, const char*)>("cupsDoRequest");
  void (*const deleteMessage)(Message*) = Find<void(Message*)>("ippDelete");
};

const Cups& Library() {
  static const Cups cups;
  return cups;
}

// The thread is left behind when nobody waits for it any more.
std::future<bool> Start(std::function<bool()> work) {
  std::packaged_task<bool()> task(std::move(work));
  std::future<bool> result = task.get_future();
  std::thread(std::move(task)).detach();
  return result;
}

bool EndsInTime(const std::future<bool>& result) {
  for (const QDeadlineTimer limit(Patience); result.wait_for(50ms) != std::future_status::ready;) {
    if (limit.hasExpired()) return false;
    if (MSG message; PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE)) DispatchMessage(&message);
  }
  return true;
}

std::vector<std::pair<const char*, std::string>> OptionsOf(const SpoolJob& job) {
  const DEVMODEW& mode = job.mode;
  const QSizeF size(mode.dmPaperWidth / 10.0, mode.dmPaperLength / 10.0);
  const QPageSize paper(size, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
  const QString custom = QString("Custom.%1x%2mm").arg(size.width()).arg(size.height());
  std::vector<std::pair<const char*, std::string>> options = {
      {"media", (paper.id() == QPageSize::Custom ? custom : paper.key()).toStdString()},
      {"print-scaling", "none"},
      {"copies", std::to_string(std::max<int>(1, mode.dmCopies))},
      {"collate", mode.dmCollate ? "true" : "false"},
      {"print-color-mode", mode.dmColor == DMCOLOR_MONOCHROME ? "monochrome" : "color"}};
  constexpr const char* sides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};
  if (mode.dmDuplex >= DMDUP_SIMPLEX && mode.dmDuplex <= DMDUP_HORIZONTAL) {
    options.emplace_back("sides", sides[mode.dmDuplex - DMDUP_SIMPLEX]);
  }
  if (job.keepOrder) options.emplace_back("outputorder", "normal");
  return options;
}

}  // namespace

bool SpoolerAnswers() {
  static QDeadlineTimer silent(0);
  if (!Library().library) return true;
  if (!silent.hasExpired()) return false;
  const bool answers = EndsInTime(Start([] {
    constexpr int getDefault = 0x4001;
    Library().deleteMessage(Library().doRequest(nullptr, Library().newRequest(getDefault), "/"));
    return true;
  }));
  if (!answers) silent = QDeadlineTimer(Pause);
  return answers;
}

bool SendToPrinter(const SpoolJob& job) {
  if (!Library().library) return false;
  std::future<bool> sent =
      Start([wanted = OptionsOf(job), file = job.file, queue = QString::fromStdU16String(job.queue).toStdString(),
             title = QString::fromStdU16String(job.title).toStdString()] {
        const Cups& cups = Library();
        Cups::Option* options = nullptr;
        int count = 0;
        for (const auto& [name, value] : wanted) count = cups.addOption(name, value.c_str(), count, &options);
        const int number = cups.printFile(queue.c_str(), file.c_str(), title.c_str(), count, options);
        cups.freeOptions(count, options);
        return number > 0;
      });
  // A long job takes its time, as long as the server is alive.
  while (!EndsInTime(sent)) {
    if (!SpoolerAnswers()) return false;
  }
  return sent.get();
}
