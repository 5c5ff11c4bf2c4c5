// The printers there are, the paper they take, and how a job on one of them is to look.
#pragma once

#include <QMarginsF>
#include <QSizeF>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/Printing.h"

class PrintQueue;

// A sheet as it lies in front of the reader, in millimetres.
struct Sheet {
  QSizeF size;
  QMarginsF margins;  // that the printer can't reach
};

class Printer {
 public:
  enum Kind { AskedFile, NamedFile, Real };

  // Nothing for a name that no printer has.
  static std::optional<Printer> Find(std::u16string_view name);
  static std::vector<Printer> All();  // the default one first

  std::u16string name, comment, location;
  Kind kind = Real;
  bool isDefault = false;
  std::shared_ptr<const PrintQueue> queue;  // of a real one

  DEVMODEW Defaults() const;
  // The printer's defaults, changed as far as it can.
  DEVMODEW Merged(const DEVMODEW& wanted) const;
  Sheet SheetFor(const DEVMODEW& mode) const;

  struct Paper {
    int code;   // DMPAPER_; 0 has none
    SIZE size;  // 0.1 mm, upright
    std::u16string name;
  };
  std::vector<Paper> Papers() const;
  bool HasDuplex() const;
  bool HasColor() const;
};
