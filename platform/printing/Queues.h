// The queues of the desktop's printing system, and what their printers can do.
#pragma once

#include <QMarginsF>
#include <QSizeF>
#include <memory>
#include <string>
#include <vector>

#include "platform/printing/Cups.h"

class PrintQueue {
 public:
  explicit PrintQueue(const cups_dest_t& destination);
  ~PrintQueue();
  PrintQueue(const PrintQueue&) = delete;
  PrintQueue& operator=(const PrintQueue&) = delete;

  static std::vector<std::shared_ptr<const PrintQueue>> All();

  std::string Name() const;  // "printer", or "printer/instance"
  std::string Description() const { return Option("printer-info"); }
  std::string Location() const { return Option("printer-location"); }
  std::string Model() const { return Option("printer-make-and-model"); }
  bool IsDefault() const { return destination_->is_default; }
  ipp_pstate_t State() const;

  // Asks the printer; sizes are in millimetres.
  bool Can(const char* option, const char* value) const;
  bool CanPrintOn(QSizeF size) const;
  std::vector<QSizeF> Papers() const;
  QSizeF UsualPaper() const;               // empty when it has none
  QMarginsF BordersOf(QSizeF size) const;  // what it can't reach

 private:
  std::string Option(const char* name) const;
  cups_dinfo_t* Info() const;

  cups_dest_t* destination_ = nullptr;
  mutable cups_dinfo_t* info_ = nullptr;
};
