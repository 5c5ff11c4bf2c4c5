#include "platform/printing/Spooler.h"

#include <QDeadlineTimer>
#include <QPageSize>
#include <QSizeF>
#include <future>
#include <thread>

#include "platform/User.h"
#include "platform/printing/Cups.h"

namespace {

using namespace std::chrono_literals;
constexpr auto Pause = 20s;  // until a silent server is tried again

// The thread is left behind when nobody waits for it any more.
std::future<bool> Start(std::function<bool()> work) {
  std::packaged_task<bool()> task(std::move(work));
  std::future<bool> result = task.get_future();
  std::thread(std::move(task)).detach();
  return result;
}

bool EndsInTime(const std::future<bool>& result) {
  for (const QDeadlineTimer limit(SpoolerPatience); result.wait_for(50ms) != std::future_status::ready;) {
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

std::chrono::milliseconds SpoolerPatience = 4s;

bool SpoolerAnswers() {
  static QDeadlineTimer silent(0);
  if (!Cups().IsWhole()) return true;
  if (!silent.hasExpired()) return false;
  const bool answers = EndsInTime(Start([] {
    Cups().ippDelete(Cups().cupsDoRequest(CUPS_HTTP_DEFAULT, Cups().ippNewRequest(IPP_OP_CUPS_GET_DEFAULT), "/"));
    return true;
  }));
  if (!answers) silent = QDeadlineTimer(Pause);
  return answers;
}

bool SendToPrinter(const SpoolJob& job) {
  if (!Cups().IsWhole()) return false;
  std::future<bool> sent =
      Start([wanted = OptionsOf(job), file = job.file, queue = QString::fromStdU16String(job.queue).toStdString(),
             title = QString::fromStdU16String(job.title).toStdString()] {
        cups_option_t* options = nullptr;
        int count = 0;
        for (const auto& [name, value] : wanted) count = Cups().cupsAddOption(name, value.c_str(), count, &options);
        const int number = Cups().cupsPrintFile(queue.c_str(), file.c_str(), title.c_str(), count, options);
        Cups().cupsFreeOptions(count, options);
        return number > 0;
      });
  // A long job takes its time, as long as the server is alive.
  while (!EndsInTime(sent)) {
    if (!SpoolerAnswers()) return false;
  }
  return sent.get();
}
