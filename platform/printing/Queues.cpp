#include "platform/printing/Queues.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace {

constexpr double PerMillimetre = 100;  // the system counts in hundredths

QSizeF SizeOf(const cups_size_t& paper) { return QSizeF(paper.width, paper.length) / PerMillimetre; }

}  // namespace

const TCups& Cups() {
  static const TCups cups;
  return cups;
}

PrintQueue::PrintQueue(const cups_dest_t& destination) {
  Cups().cupsCopyDest(const_cast<cups_dest_t*>(&destination), 0, &destination_);
}

PrintQueue::~PrintQueue() {
  if (info_) Cups().cupsFreeDestInfo(info_);
  Cups().cupsFreeDests(1, destination_);
}

std::vector<std::shared_ptr<const PrintQueue>> PrintQueue::All() {
  std::vector<std::shared_ptr<const PrintQueue>> queues;
  if (!Cups().IsWhole()) return queues;
  cups_dest_t* destinations = nullptr;
  const int count = Cups().cupsGetDests(&destinations);
  for (int i = 0; i < count; i++) queues.push_back(std::make_shared<PrintQueue>(destinations[i]));
  Cups().cupsFreeDests(count, destinations);
  return queues;
}

std::string PrintQueue::Name() const {
  const std::string name = destination_->name;
  return destination_->instance ? name + '/' + destination_->instance : name;
}

std::string PrintQueue::Option(const char* name) const {
  const char* value = Cups().cupsGetOption(name, destination_->num_options, destination_->options);
  return value ? value : "";
}

ipp_pstate_t PrintQueue::State() const {
  const std::string state = Option("printer-state");
  return state.empty() ? IPP_PSTATE_IDLE : static_cast<ipp_pstate_t>(std::atoi(state.c_str()));
}

cups_dinfo_t* PrintQueue::Info() const {
  if (!info_) info_ = Cups().cupsCopyDestInfo(CUPS_HTTP_DEFAULT, destination_);
  return info_;
}

bool PrintQueue::Can(const char* option, const char* value) const {
  return Info() && Cups().cupsCheckDestSupported(CUPS_HTTP_DEFAULT, destination_, info_, option, value);
}

bool PrintQueue::CanPrintOn(QSizeF size) const {
  return Can("media", QString("custom_sheet_%1x%2mm").arg(size.width()).arg(size.height()).toLatin1());
}

std::vector<QSizeF> PrintQueue::Papers() const {
  std::vector<QSizeF> papers;
  const int count = Info() ? Cups().cupsGetDestMediaCount(CUPS_HTTP_DEFAULT, destination_, info_, 0) : 0;
  for (int i = 0; i < count; i++) {
    cups_size_t paper;
    if (!Cups().cupsGetDestMediaByIndex(CUPS_HTTP_DEFAULT, destination_, info_, i, 0, &paper)) continue;
    const bool limit = std::string_view(paper.media).starts_with("custom_");  // of what can be set freely
    if (!limit && std::ranges::count(papers, SizeOf(paper)) == 0) papers.push_back(SizeOf(paper));
  }
  return papers;
}

QSizeF PrintQueue::UsualPaper() const {
  cups_size_t paper;
  const bool found = Info() && Cups().cupsGetDestMediaDefault(CUPS_HTTP_DEFAULT, destination_, info_, 0, &paper);
  return found ? SizeOf(paper) : QSizeF();
}

QMarginsF PrintQueue::BordersOf(QSizeF size) const {
  const auto hundredths = [](double millimetres) { return static_cast<int>(std::lround(millimetres * PerMillimetre)); };
  cups_size_t paper;
  const bool found =
      Info() && (Cups().cupsGetDestMediaBySize(CUPS_HTTP_DEFAULT, destination_, info_, hundredths(size.width()),
                                               hundredths(size.height()), 0, &paper) ||
                 Cups().cupsGetDestMediaDefault(CUPS_HTTP_DEFAULT, destination_, info_, 0, &paper));
  return found ? QMarginsF(paper.left, paper.top, paper.right, paper.bottom) / PerMillimetre : QMarginsF();
}
